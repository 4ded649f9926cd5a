/*
 * Plays scripted conversations with the `deribit` adapter: a case calls methods on an exchange,
 * `dialogue` maps the request lines it sends to the answers it gets, and `returns` or `throws`
 * holds the outcome. Orders and withdrawals go out as GET too, so amounts, prices and flags are
 * checked in the query string of a key. An empty dialogue means that the outcome comes without a
 * request. The first group loads its markets through the dialogue, while the second is handed
 * `markets`. Signatures depend on the harness clock, so `authorization` computes them from the
 * same `now`.
 */
import { createHmac } from 'node:crypto';
import { vi } from 'vitest';
import {
  BadRequest,
  ExchangeNotAvailable,
  InsufficientFunds,
  InvalidOrder,
  NotSupported,
} from '../../../marlix/base/errors.ts';
import { deribit } from '../../../marlix/exchanges/deribit/index.ts';
import { now, reply, testAdapter } from '../harness.ts';

/**
 * Both values return in `authorization`, as the id in the header and as the key of the HMAC;
 * change them together.
 */
const credentials = { apiKey: 'key', secret: 'secret' };
const swap = 'BTC/USD:BTC';
/**
 * The symbol writes the expiry as year, month and day, 250328, where the exchange's id has
 * 28MAR25.
 */
const option = 'BTC/USD:BTC-250328-60000-C';
/**
 * The swap has plain steps, 10 for amounts and 0.5 for prices. The option's step of 0.0001 holds
 * for low prices, and `tick_size_steps` widens it above 0.005 and again above 1. The two USDC
 * markets have no precision, as the cases that use them round nothing.
 */
const markets = [
  { id: 'BTC-PERPETUAL', symbol: swap, precision: { amount: 10, price: 0.5 } },
  {
    id: 'BTC-28MAR25-60000-C',
    symbol: option,
    precision: { price: 0.0001 },
    info: {
      tick_size_steps: [
        { above_price: 0.005, tick_size: 0.0005 },
        { above_price: 1, tick_size: 0.01 },
      ],
    },
  },
  { id: 'BTC_USDC-PERPETUAL', symbol: 'BTC/USDC:USDC' },
  { id: 'ETH_USDC', symbol: 'ETH/USDC' },
];
/**
 * The least answer to a placed order, for cases that check the request and not the parsed order.
 */
const placed = { result: { order: { order_id: 'o1' }, trades: [] } };
const HOUR = 3_600_000;
/**
 * One candle that opens at hour 5, counted from the epoch, and so covers the sixth hour. The
 * exchange answers in columns, so index 0 of each array belongs to the same candle.
 */
const sixthHour = {
  result: { ticks: [5 * HOUR], open: [1], high: [4], low: [0.5], close: [2], volume: [7] },
};
/**
 * None of these names is in `markets`, so the adapter has to work from the name alone. The order
 * matters: `costs` lists the expected results in the same one.
 */
const unlisted = ['BTC-27OCT23', 'BTC-FS-27OCT23_PERP', 'XRP_USDC-27OCT23', 'GONE_USDC'].map(
  (instrument_name) => ({ instrument_name }),
);
/**
 * The first two names carry no USDC and get no cost. The last two count coins: 1000 * 50 = 50,000.
 */
const costs = [{ cost: undefined }, { cost: undefined }, { cost: 50_000 }, { cost: 50_000 }];

/**
 * Builds the header expected for a GET request. `address` must include the query string exactly as
 * it is sent, since it is part of the signed text.
 */
function authorization(address: string, nonce: number) {
  // Timestamp, nonce, method, address and body each end in a newline. The body of a GET is empty,
  // which leaves two newlines at the end.
  const signature = createHmac('sha256', 'secret')
    .update(`${now}\n${nonce}\nGET\n${address}\n\n`)
    .digest('hex');
  // The timestamp and nonce stand here in the clear and must equal those in the signed text, or
  // the signature does not belong to the header.
  return { authorization: `deri-hmac-sha256 id=key,ts=${now},sig=${signature},nonce=${nonce}` };
}

/**
 * Describes an inverse BTC contract unless told otherwise. `more` is spread last, so it overrides
 * the defaults, and an explicit `undefined` there removes one, as the spot instrument does with
 * its settlement currency. Months count from zero in `Date.UTC`, so 2 is March and the expiry is
 * 28 March 2025, 08:00 UTC.
 */
const instrument = (instrument_name: string, kind: string, more = {}) => ({
  instrument_name,
  kind,
  base_currency: 'BTC',
  counter_currency: 'USD',
  settlement_currency: 'BTC',
  expiration_timestamp: Date.UTC(2025, 2, 28, 8),
  ...more,
});

// The third argument is undefined where the second group passes `markets`, so this exchange has to
// ask for its instruments.
testAdapter(deribit, credentials, undefined, {
  'markets of every kind; of two with one symbol the first stays': {
    // Six instruments give five markets: BTC-28MAR25 and its twin both become BTC/USD:BTC-250328,
    // and the later one is dropped. The swap gets a contract size of 1 although the exchange says
    // 10, while its amount step of 10 comes from `min_trade_amount`. A combo has no symbol of its
    // own kind, so it keeps its id, and `linear` stays undefined.
    call: async (exchange) => Object.values(await exchange.loadMarkets()),
    dialogue: {
      'GET /api/v2/public/get_currencies': { result: [{ currency: 'BTC' }] },
      'GET /api/v2/public/get_instruments?currency=any': {
        result: [
          instrument('BTC_USDC', 'spot', { counter_currency: 'USDC', settlement_currency: undefined }),
          instrument('BTC-PERPETUAL', 'future', {
            settlement_period: 'perpetual',
            min_trade_amount: 10,
            contract_size: 10,
          }),
          instrument('BTC-28MAR25', 'future'),
          instrument('BTC-28MAR25-TWIN', 'future'),
          instrument('BTC-28MAR25-60000-P', 'option', { strike: 60000, option_type: 'put' }),
          instrument('BTC-CS-28MAR25-60000_70000', 'option_combo'),
        ],
      },
    },
    returns: [
      { symbol: 'BTC/USDC', spot: true, inverse: undefined, contractSize: undefined },
      {
        symbol: swap,
        type: 'swap',
        future: false,
        inverse: true,
        contractSize: 1,
        precision: { amount: 10 },
      },
      { symbol: 'BTC/USD:BTC-250328', id: 'BTC-28MAR25', type: 'future' },
      { symbol: 'BTC/USD:BTC-250328-60000-P', strike: 60000, optionType: 'put' },
      { symbol: 'BTC-CS-28MAR25-60000_70000', type: 'option', linear: undefined },
    ],
  },
});

// With the markets given, the dialogues below hold no instrument requests.
testAdapter(deribit, credentials, markets, {
  'requests of one millisecond are signed with nonces that grow': {
    // The first request is signed with nonce `now`, the second with `now + 1`, because the clock
    // does not move between them; the case's own `headers` belong to the second. A code switches
    // from the summaries of the account to the summary of one currency. The total is the equity,
    // 1.5, and not the sum of free and used, which would be 1.2.
    call: async (exchange) => [await exchange.fetchBalance(), await exchange.fetchBalance({ code: 'ETH' })],
    dialogue: {
      'GET /api/v2/private/get_account_summaries': reply({
        expects: { headers: authorization('/api/v2/private/get_account_summaries', now) },
        body: {
          result: {
            summaries: [{ currency: 'BTC', available_funds: 1, maintenance_margin: 0.2, equity: 1.5 }],
          },
        },
      }),
      'GET /api/v2/private/get_account_summary?currency=ETH': { result: { currency: 'ETH', equity: 3 } },
    },
    headers: authorization('/api/v2/private/get_account_summary?currency=ETH', now + 1),
    returns: [{ BTC: { free: 1, used: 0.2, total: 1.5 } }, { ETH: { total: 3 } }],
  },
  'triggers, exits and trailing amounts choose the type': {
    call: async (exchange) => {
      // The amount is cut to its step, 25 to 20, while prices go to the nearest step of 0.5: 100.3
      // becomes 100.5 and the trigger 99.9 becomes 100. With no trigger kind named, the last price
      // is watched.
      await exchange.createStopLimitOrder(swap, 'sell', 25, 100.3, 99.9, { timeInForce: 'ioc' });
      // A take-profit price turns `market` into `take_market`. The price of 100 is not sent, as
      // the order goes at the market once it is triggered.
      await exchange.createOrder(swap, 'market', 'sell', 20, 100, {
        takeProfitPrice: 120,
        triggerPriceType: 'mark',
        reduceOnly: true,
      });
      // The distance is sent as `trigger_offset`, without a trigger price. `trigger` is already in
      // the exchange's own words and passes unchanged.
      await exchange.createOrder(swap, 'market', 'buy', 20, undefined, {
        trailingAmount: '50',
        trigger: 'mark_price',
      });
      // PO is sent as two flags instead of a `time_in_force`. With `reject_post_only` the exchange
      // refuses an order that would take, rather than moving its price.
      await exchange.createOrder(swap, 'limit', 'buy', 20, 100, { timeInForce: 'PO', clientOrderId: 'mine' });
    },
    dialogue: {
      'GET /api/v2/private/sell?instrument_name=BTC-PERPETUAL&amount=20&type=stop_limit&price=100.5&trigger_price=100&trigger=last_price&time_in_force=immediate_or_cancel':
        placed,
      'GET /api/v2/private/sell?instrument_name=BTC-PERPETUAL&amount=20&type=take_market&trigger_price=120&trigger=mark_price&reduce_only=true':
        placed,
      'GET /api/v2/private/buy?instrument_name=BTC-PERPETUAL&amount=20&type=trailing_stop&trigger=mark_price&trigger_offset=50':
        placed,
      'GET /api/v2/private/buy?instrument_name=BTC-PERPETUAL&amount=20&type=limit&price=100&post_only=true&reject_post_only=true&label=mine':
        placed,
    },
  },
  'an edit can keep an order from taking': {
    // Both spellings must end in the same two flags. The order id alone names the order, so
    // symbol, type and side do not appear in the query.
    call: async (exchange) => {
      await exchange.editOrder('E1', 'BTC/USD:BTC', 'limit', 'buy', 10, 100, { postOnly: true });
      await exchange.editOrder('E2', 'BTC/USD:BTC', 'limit', 'buy', 10, 100, { timeInForce: 'PO' });
    },
    dialogue: {
      'GET /api/v2/private/edit?order_id=E1&amount=10&price=100&post_only=true&reject_post_only=true': {
        result: { order: { order_id: 'E1' } },
      },
      'GET /api/v2/private/edit?order_id=E2&amount=10&price=100&post_only=true&reject_post_only=true': {
        result: { order: { order_id: 'E2' } },
      },
    },
  },
  'the steps of a price widen with it': {
    // The step follows from the price itself. 0.00123 and 0.00499 use 0.0001 and give 0.0012 and
    // 0.005; 0.01234 lies above 0.005, so it uses 0.0005 and gives 0.0125; 1.234 lies above 1 and
    // goes to 1.23 by steps of 0.01.
    call: async (exchange) =>
      [0.00123, 0.00499, 0.005, 0.01234, 1.234].map((price) => exchange.priceToPrecision(option, price)),
    dialogue: {},
    returns: ['0.0012', '0.005', '0.005', '0.0125', '1.23'],
  },
  'an order is a stop loss or a take profit': {
    // The type says take profit and the parameter says stop loss. The contradiction is refused
    // before a request, since either reading could be the wrong one.
    call: (exchange) => exchange.createOrder(swap, 'take_limit', 'sell', 20, 100, { stopLossPrice: 90 }),
    dialogue: {},
    throws: new InvalidOrder(),
  },
  'an order good till a date is not placed as one that stays': {
    // Dropping the unknown value would leave an order on the book past the date the caller had in
    // mind, so it raises instead.
    call: (exchange) => exchange.createOrder(swap, 'limit', 'buy', 20, 100, { timeInForce: 'GTD' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'general retries do not repeat an order, although it is a GET': {
    // The nonce serves as a counter: the one request took `now`, so the next nonce is `now + 1`
    // and the difference is 1. Signed repeats would have raised it further. After a 503 nobody can
    // tell whether the order was placed, and a repeat could place it twice.
    call: (exchange) =>
      exchange
        .createOrder(swap, 'market', 'buy', 20)
        .catch((error) => [error.constructor, exchange.nextNonce() - now]),
    settings: { options: { maxRetriesOnFailure: 2 } },
    dialogue: { 'GET /api/v2/private/buy?*': reply({ status: 503 }) },
    returns: [ExchangeNotAvailable, 1],
  },
  'an order costs what its filled part is worth, options at amount times price; a rebate stays below zero': {
    // The inverse swap counts dollars, so its cost is 500 / 50000 = 0.01 BTC, and 1000 - 500
    // remain. The option costs 2 * 0.05 = 0.1, and the linear swap 0.1 * 50000 = 5000 USDC. The
    // fee keeps the sign of the commission, here -0.001. `market_price` is a word in place of a
    // number and gives no price, and an order with nothing filled costs 0.
    call: (exchange) =>
      exchange.fetchClosedOrders(undefined, undefined, undefined, { code: 'BTC', historical: true }),
    dialogue: {
      'GET /api/v2/private/get_order_history_by_currency?currency=BTC&count=1000&historical=true': {
        result: [
          {
            instrument_name: 'BTC-PERPETUAL',
            amount: 1000,
            filled_amount: 500,
            average_price: 50000,
            commission: -0.001,
          },
          { instrument_name: 'BTC-28MAR25-60000-C', amount: 3, filled_amount: 2, average_price: 0.05 },
          {
            instrument_name: 'BTC-5APR24-60000-P',
            price: 'market_price',
            filled_amount: 0,
            average_price: 0,
          },
          {
            instrument_name: 'BTC_USDC-PERPETUAL',
            filled_amount: 0.1,
            average_price: 50000,
            commission: 2.5,
          },
        ],
      },
    },
    returns: [
      { symbol: swap, cost: 0.01, remaining: 500, fee: { cost: -0.001, currency: 'BTC' } },
      { symbol: option, cost: 0.1 },
      { symbol: 'BTC/USD:BTC-240405-60000-P', price: undefined, cost: 0 },
      { symbol: 'BTC/USDC:USDC', cost: 5000, fee: { cost: 2.5, currency: 'USDC' } },
    ],
  },
  'nobody knows the cost of an inverse contract that is no longer listed; others count coins': {
    // Orders bring `filled_amount` and `average_price`, trades `amount` and `price`, and both must
    // reach the same costs. Passing `historical` asks for one kind of record, so a call makes a
    // single request here.
    call: async (exchange) => [
      await exchange.fetchClosedOrders(undefined, undefined, undefined, { historical: true }),
      await exchange.fetchMyTrades(undefined, undefined, undefined, { historical: true }),
    ],
    dialogue: {
      'GET /api/v2/private/get_order_history_by_currency?*': {
        result: unlisted.map((record) => ({ ...record, filled_amount: 1000, average_price: 50 })),
      },
      'GET /api/v2/private/get_user_trades_by_currency?*': {
        result: { trades: unlisted.map((record) => ({ ...record, amount: 1000, price: 50 })) },
      },
    },
    returns: [costs, costs],
  },
  'an expired option that is settled in USDC is asked for by its id': {
    // The symbol is not in `markets`, so the id is built from its parts: USDC moves behind the
    // base, and 240329 becomes 29MAR24. The start is sent as given, the missing limit becomes a
    // count of 1000, and the cost is 2 * 30 = 60.
    call: (exchange) =>
      exchange.fetchMyTrades('ETH/USDC:USDC-240329-3000-C', 5, undefined, { historical: true }),
    dialogue: {
      'GET /api/v2/private/get_user_trades_by_instrument_and_time?include_old=true&count=1000&instrument_name=ETH_USDC-29MAR24-3000-C&start_timestamp=5&historical=true':
        {
          result: {
            trades: [
              {
                instrument_name: 'ETH_USDC-29MAR24-3000-C',
                timestamp: 6,
                amount: 2,
                price: 30,
                liquidity: 'M',
              },
            ],
          },
        },
    },
    returns: [{ symbol: 'ETH/USDC:USDC-240329-3000-C', cost: 60, takerOrMaker: 'maker' }],
  },
  'an option that is not listed has one name, whose day has no zero and whose strike a letter for the point':
    {
      // Symbol and id lead to the same market, in both directions: 240405 and 5APR24, 0.625 and
      // 0d625. An option settled in BTC has no settlement currency in its id, so
      // BTC-5APR24-60000-P stands for BTC/USD:BTC.
      call: (exchange) =>
        ['XRP/USDC:USDC-240405-0.625-C', 'XRP_USDC-5APR24-0d625-C', 'BTC/USD:BTC-240405-60000-P'].map(
          (name) => exchange.market(name),
        ),
      dialogue: {},
      returns: [
        { id: 'XRP_USDC-5APR24-0d625-C', symbol: 'XRP/USDC:USDC-240405-0.625-C', strike: 0.625 },
        { id: 'XRP_USDC-5APR24-0d625-C', symbol: 'XRP/USDC:USDC-240405-0.625-C', strike: 0.625 },
        { id: 'BTC-5APR24-60000-P', symbol: 'BTC/USD:BTC-240405-60000-P' },
      ],
    },
  'trades come by the thousand, also from a given number on': {
    // `start_seq` goes to the exchange untouched, and without a limit the count is 1000.
    call: (exchange) => exchange.fetchTrades(swap, undefined, undefined, { start_seq: 7 }),
    dialogue: {
      'GET /api/v2/public/get_last_trades_by_instrument?instrument_name=BTC-PERPETUAL&include_old=true&count=1000&start_seq=7':
        { result: { trades: [{ trade_id: 'a', timestamp: 6 }] } },
    },
    returns: [{ id: 'a' }],
  },
  'old records are asked for apart, unless the first answer is cut off': {
    // The first call makes two requests and merges them by time; trade `a` is in both answers and
    // comes out once. In the second `has_more` is true, so newer records are still left and the
    // old ones are not asked for. Order history has no such flag, so a page counts as cut off when
    // it is full: 1 of 1000 leads to the second request, 1 of 1 does not. With an offset the old
    // records are asked for even after a full page.
    call: async (exchange) => [
      await exchange.fetchMyTrades(swap, 5),
      await exchange.fetchMyTrades(swap, undefined, 1, { until: 9 }),
      await exchange.fetchClosedOrders(swap),
      await exchange.fetchClosedOrders(swap, undefined, 1),
      await exchange.fetchClosedOrders(swap, undefined, 1, { offset: 1 }),
    ],
    dialogue: {
      'GET /api/v2/private/get_user_trades_by_instrument_and_time?include_old=true&count=1000&instrument_name=BTC-PERPETUAL&start_timestamp=5&historical=true':
        { result: { trades: [{ trade_id: 'a', timestamp: 6 }], has_more: false } },
      'GET /api/v2/private/get_user_trades_by_instrument_and_time?include_old=true&count=1000&instrument_name=BTC-PERPETUAL&start_timestamp=5':
        {
          result: {
            trades: [
              { trade_id: 'b', timestamp: 8 },
              { trade_id: 'a', timestamp: 6 },
            ],
          },
        },
      'GET /api/v2/private/get_user_trades_by_instrument_and_time?include_old=true&count=1&instrument_name=BTC-PERPETUAL&end_timestamp=9':
        { result: { trades: [{ trade_id: 'b', timestamp: 8 }], has_more: true } },
      'GET /api/v2/private/get_order_history_by_instrument?instrument_name=BTC-PERPETUAL&count=1000': {
        result: [{ order_id: 'new', creation_timestamp: 9 }],
      },
      'GET /api/v2/private/get_order_history_by_instrument?include_old=true&instrument_name=BTC-PERPETUAL&count=1000&historical=true':
        { result: [{ order_id: 'old', creation_timestamp: 1 }] },
      'GET /api/v2/private/get_order_history_by_instrument?instrument_name=BTC-PERPETUAL&count=1': {
        result: [{ order_id: 'new', creation_timestamp: 9 }],
      },
      'GET /api/v2/private/get_order_history_by_instrument?instrument_name=BTC-PERPETUAL&count=1&offset=1': {
        result: [{ order_id: 'second', creation_timestamp: 8 }],
      },
      'GET /api/v2/private/get_order_history_by_instrument?include_old=true&instrument_name=BTC-PERPETUAL&count=1&offset=1&historical=true':
        { result: [{ order_id: 'older', creation_timestamp: 0 }] },
    },
    returns: [
      [{ id: 'a' }, { id: 'b' }],
      [{ id: 'b' }],
      [{ id: 'old' }, { id: 'new' }],
      [{ id: 'new' }],
      [{ id: 'older' }, { id: 'second' }],
    ],
  },
  'tickers of an option and a swap are asked for without a kind': {
    // One request for the base currency covers both kinds; naming a kind would shut one of them
    // out. The option is missing from the answer and so from the result.
    call: (exchange) => exchange.fetchTickers([option, swap]),
    dialogue: {
      'GET /api/v2/public/get_book_summary_by_currency?currency=BTC': {
        result: [{ instrument_name: 'BTC-PERPETUAL', last: 50000, volume: 2, volume_usd: 100000 }],
      },
    },
    returns: { [swap]: { last: 50000, baseVolume: 2, quoteVolume: 100000 } },
  },
  'tickers are of one base currency': {
    // The request takes a single currency, and these symbols have BTC and ETH as their bases.
    call: (exchange) => exchange.fetchTickers([swap, 'ETH/USDC']),
    dialogue: {},
    throws: new BadRequest(),
  },
  'candles reach back from their end, or on from just before their start': {
    call: async (exchange) => {
      // Without a start, the window is counted back from the end: from hour 1 to hour 1000 there
      // are 1000 openings, both ends included. The empty answer must not raise.
      await exchange.fetchOHLCV(swap, '1h', undefined, undefined, { until: 1000 * HOUR });
      // Two candles from hour 1 open at hours 1 and 2. The window runs from one millisecond before
      // hour 1 to one before hour 3, so a third candle stays out.
      return exchange.fetchOHLCV(swap, '1h', HOUR, 2);
    },
    dialogue: {
      [`GET /api/v2/public/get_tradingview_chart_data?*&resolution=60&start_timestamp=${HOUR}&end_timestamp=${1000 * HOUR}`]:
        {},
      [`GET /api/v2/public/get_tradingview_chart_data?*&start_timestamp=${HOUR - 1}&end_timestamp=${3 * HOUR - 1}`]:
        {
          result: { ticks: [HOUR], open: [1], high: [4], low: [0.5], close: [2], volume: [7] },
        },
    },
    returns: [[HOUR, 1, 4, 0.5, 2, 7]],
  },
  'the last candle before an end comes, and none that opened before the start': {
    // The first window ends a millisecond before hour 6 and holds the candle that opened at hour
    // 5. In the second the request starts a millisecond early, at exactly hour 5, so the same
    // candle arrives, but it opened before the start of 5 * HOUR + 1 and is dropped. Without an
    // end or a limit, the window reaches to `now`.
    call: async (exchange) => [
      await exchange.fetchOHLCV(swap, '1h', undefined, 1, { until: 6 * HOUR - 1 }),
      await exchange.fetchOHLCV(swap, '1h', 5 * HOUR + 1),
    ],
    dialogue: {
      [`GET /api/v2/public/get_tradingview_chart_data?*&start_timestamp=${5 * HOUR}&end_timestamp=${6 * HOUR - 1}`]:
        sixthHour,
      [`GET /api/v2/public/get_tradingview_chart_data?*&start_timestamp=${5 * HOUR}&end_timestamp=${now}`]:
        sixthHour,
    },
    returns: [[[5 * HOUR, 1, 4, 0.5, 2, 7]], []],
  },
  'a page of funding rates reaches to the start of the next': {
    // One page spans 744 hours, which are 31 days, and ends at `now - 1`. Its start lies one
    // further millisecond back, so that a rate on the border between two pages is not lost.
    // `paginationCalls` stops after this page, which is why one request is enough.
    call: (exchange) =>
      exchange.fetchFundingRateHistory(swap, undefined, undefined, { paginate: true, paginationCalls: 1 }),
    dialogue: {
      [`GET /api/v2/public/get_funding_rate_history?instrument_name=BTC-PERPETUAL&start_timestamp=${now - 744 * HOUR - 2}&end_timestamp=${now - 1}`]:
        {
          result: [{ timestamp: now - HOUR, interest_8h: 0.0001 }],
        },
    },
    returns: [{ symbol: swap, fundingRate: 0.0001, interval: '8h' }],
  },
  'a withdrawal carries the one-time code': {
    // The secret and the code at second 59 are those of RFC 6238.
    call: (exchange) => {
      // The one-time code depends on the clock, so the time is set before `withdraw` runs. Steps
      // last 30 seconds, and second 59 is the last one of step 1.
      vi.setSystemTime(59_000);
      return exchange.withdraw('BTC', 0.5, 'bc1qaddress');
    },
    settings: { twofa: 'GEZDGNBVGY3TQOJQGEZDGNBVGY3TQOJQ' },
    dialogue: {
      'GET /api/v2/private/withdraw?currency=BTC&address=bc1qaddress&amount=0.5&tfa=287082': {
        result: { id: 4, fee: 0.0001, state: 'unconfirmed' },
      },
    },
    returns: { id: '4', type: 'withdrawal', status: 'pending', fee: { cost: 0.0001, currency: 'BTC' } },
  },
  'a transfer is paid by the account that was named': {
    // The sender picks the endpoint. `main` is the account that signs, so no source is sent; the
    // number 20 is sent as `source`; `savings` is neither and raises without a request, instead of
    // being paid by the main account. An answer with an id can still be a failure, so the status
    // is read from `state`.
    call: async (exchange) => [
      await exchange.transfer('BTC', 1, 'main', '30'),
      await exchange.transfer('BTC', 1, '20', '30'),
      await exchange.transfer('BTC', 1, 'savings', '30').catch((error) => error.constructor),
    ],
    dialogue: {
      'GET /api/v2/private/submit_transfer_to_subaccount?amount=1&currency=BTC&destination=30': {
        result: { id: 1, state: 'confirmed' },
      },
      'GET /api/v2/private/submit_transfer_between_subaccounts?source=20&amount=1&currency=BTC&destination=30':
        { result: { id: 2, state: 'insufficient_funds' } },
    },
    returns: [{ status: 'ok' }, { status: 'failed' }, NotSupported],
  },
  'fees are those of the price index, fixed or a part of what the market takes': {
    call: async (exchange) => {
      const info = { price_index: 'btc_usd' };
      // The markets are changed in place, and `fetchTradingFees` works on the same records. Their
      // own rates, 0.0003 and 0.0004, are what a relative fee is a part of.
      for (const symbol of [swap, option])
        Object.assign(exchange.market(symbol), { info, maker: 0.0003, taker: 0.0004 });
      // The price index and the kind of market lead to the fee entry. A fixed fee replaces the
      // market's rate, even with a rebate or zero; a relative one multiplies it: 0.5 * 0.0003 =
      // 0.00015 and 1 * 0.0004 = 0.0004.
      return exchange.fetchTradingFees();
    },
    dialogue: {
      'GET /api/v2/private/get_account_summary?currency=BTC&extended=true': {
        result: {
          fees: {
            btc_usd: {
              perpetual: { default: { type: 'fixed', maker: -0.0001, taker: 0 } },
              option: { default: { type: 'relative', maker: 0.5, taker: 1 } },
            },
          },
        },
      },
    },
    returns: { [swap]: { maker: -0.0001, taker: 0 }, [option]: { maker: 0.00015, taker: 0.0004 } },
  },
  'transfers tell their time in seconds or in milliseconds': {
    // 1700000000 is too small for a present-day time in milliseconds and is multiplied by 1000,
    // while the thirteen-digit value stays. The direction decides whether the other side received
    // the money or sent it.
    call: (exchange) => exchange.fetchTransfers('BTC'),
    dialogue: {
      'GET /api/v2/private/get_transfers?currency=BTC': {
        result: {
          data: [
            { id: 1, created_timestamp: 1700000000, direction: 'payment', other_side: 'sub' },
            { id: 2, created_timestamp: 1700000000001, direction: 'income', other_side: 'sub' },
          ],
        },
      },
    },
    returns: [
      { timestamp: 1700000000000, toAccount: 'sub' },
      { timestamp: 1700000000001, fromAccount: 'sub' },
    ],
  },
  'a position is as large as the order that closes it; a closed one has no side': {
    // Orders for the inverse swap count dollars, so `size` gives 60 contracts and `size_currency`
    // a notional of 2 BTC. For the linear swap it is the other way round: 0.1 contracts, worth
    // 4000 USDC. The margin is then 0.04 / 2 and 80 / 4000, both 2 percent. The closed position
    // has no notional to divide by and gets no percentage.
    call: (exchange) => exchange.fetchPositions(),
    dialogue: {
      'GET /api/v2/private/get_positions': {
        result: [
          {
            instrument_name: 'BTC-PERPETUAL',
            direction: 'sell',
            size: -60,
            size_currency: -2,
            initial_margin: 0.04,
          },
          {
            instrument_name: 'BTC_USDC-PERPETUAL',
            direction: 'sell',
            size: -4000,
            size_currency: -0.1,
            mark_price: 40000,
            initial_margin: 80,
          },
          { instrument_name: 'BTC-28MAR25-60000-C', direction: 'zero', size_currency: 0, initial_margin: 0 },
        ],
      },
    },
    returns: [
      { side: 'short', contracts: 60, notional: 2, initialMarginPercentage: 2 },
      { side: 'short', contracts: 0.1, notional: 4000, initialMarginPercentage: 2 },
      { side: undefined, initialMarginPercentage: undefined },
    ],
  },
  'a book has one of the depths that exist, cut to the one that was asked for': {
    // A depth of 2 is raised to 5, and the third bid is cut off after the answer has come.
    // `change_id` becomes the nonce.
    call: (exchange) => exchange.fetchOrderBook(swap, 2),
    dialogue: {
      'GET /api/v2/public/get_order_book?instrument_name=BTC-PERPETUAL&depth=5': {
        result: { bids: [3, 2, 1].map((price) => [price, 10]), asks: [], change_id: 7 },
      },
    },
    returns: {
      bids: [
        [3, 10],
        [2, 10],
      ],
      nonce: 7,
    },
  },
  'orders since a time are picked out of a whole page, for the exchange knows no times there': {
    // The count is 1000 although the limit is 1, because filtering comes after the answer. Times
    // from 5 to 8 leave 7 and 6, and with a start the limit keeps the oldest, 6. Sending the limit
    // would have brought just 9, which lies outside.
    call: (exchange) => exchange.fetchClosedOrders(swap, 5, 1, { until: 8, historical: true }),
    dialogue: {
      'GET /api/v2/private/get_order_history_by_instrument?instrument_name=BTC-PERPETUAL&count=1000&historical=true':
        { result: [9, 7, 6, 4].map((time) => ({ order_id: `o${time}`, creation_timestamp: time })) },
    },
    returns: [{ id: 'o6' }],
  },
  'a refusal raises the class of its code': {
    // The code in the body counts for more than the status: a bare 400 would not tell that the
    // funds are short. The message keeps the body as the exchange sent it.
    call: (exchange) => exchange.createOrder(swap, 'market', 'buy', 20),
    dialogue: { 'GET /api/v2/private/buy?*': reply({ status: 400, body: { error: { code: 10009 } } }) },
    throws: new InsufficientFunds('deribit {"error":{"code":10009}}'),
  },
});
