/*
 * Runs the delta adapter against scripted HTTP dialogues and compares what it sends, returns or
 * raises. The first suite starts with no markets and reads assets and products from the exchange;
 * the second is given a spot pair and a swap, whose numeric ids the order requests carry. Two
 * tables drive the order cases: one maps parameters to the terms they are sent as, the other turns
 * into one refusal case per row. Several cases use an expired option that is missing from the
 * markets, which the adapter has to recognise by its name alone.
 */
import { createHmac } from 'node:crypto';
import {
  ArgumentsRequired,
  BadSymbol,
  InsufficientFunds,
  InvalidAddress,
  InvalidOrder,
  NotSupported,
} from '../../../marlix/base/errors.ts';
import { delta } from '../../../marlix/exchanges/delta/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
/**
 * The numericId is what requests carry as product_id, while the id is a name used in paths and
 * answers. The swap's spot_index is needed by the case on index candles.
 */
const markets = [
  { id: 'BTC_USDT', numericId: 8, symbol: 'BTC/USDT' },
  { id: 'BTCUSDT', numericId: 139, symbol: 'BTC/USDT:USDT', info: { spot_index: { symbol: '.DEXBTUSDT' } } },
];
/**
 * The exchange writes this option as C-BTC-60000-290324, with the day first; the symbol puts the
 * year first, as 240329.
 */
const expired = 'BTC/USDT:USDT-240329-60000-C';
/**
 * The rows are matched with the costs below by position, so both lists must change together.
 */
const unlisted = ['GONEUSDT', 'BTCUSDT_29Mar', 'C-BTC-60000-290324', 'GONE_USDT', 'C-ETH-3000-290324'].map(
  (product_symbol) => ({
    product_symbol,
  }),
);
/**
 * Each record has a size of 10 at a price of 50. The pair costs 10 * 50 = 500, and the BTC option
 * a thousandth of that, 0.5, for its contract size. The two futures and the ETH option have no
 * known size here, so their cost stays undefined.
 */
const costs = [undefined, undefined, 0.5, 500, undefined].map((cost) => ({ cost }));
const seconds = Math.floor(now / 1000);
/**
 * The method, the time in whole seconds and the path with query or body are joined without
 * separators. The timestamp header must repeat the very seconds that were signed.
 */
const signed = (method: string, rest: string) => ({
  'api-key': 'key',
  timestamp: String(seconds),
  signature: createHmac('sha256', 'secret').update(`${method}${seconds}${rest}`).digest('hex'),
});
/**
 * The extra fields are spread last, so a case can replace a default such as the settling asset.
 */
const product = (id: number, contract_type: string, more = {}) => ({
  id,
  symbol: `product${id}`,
  contract_type,
  underlying_asset: { symbol: 'BTC' },
  quoting_asset: { symbol: 'USDT' },
  settling_asset: { symbol: 'USDT' },
  ...more,
});
const everything = { close_all_portfolio: true, close_all_isolated: true };
const dated = { settlement_time: '2025-03-28T12:00:00Z', strike_price: '60000' };

testAdapter(delta, credentials, undefined, {
  'markets of known kinds are loaded from all pages, and a balance finds its currencies by their numbers': {
    // The balance is awaited first because the markets are read from the exchange right after it.
    // A cursor of 'a' leads to the second page and null ends the reading. The product of kind
    // 'spreads' is left out, and asset 9, which the asset list lacks, keeps its number as its key.
    call: async (exchange) => [await exchange.fetchBalance(), Object.values(exchange.markets!)],
    dialogue: {
      'GET /v2/assets': { result: [{ id: 5, symbol: 'USDT' }] },
      'GET /v2/products': {
        result: [product(1, 'spot', { product_specs: { underlying_precision: 4 } }), product(2, 'spreads')],
        meta: { after: 'a' },
      },
      'GET /v2/products?after=a': {
        result: [
          product(3, 'perpetual_futures', { settling_asset: { symbol: 'ETH' } }),
          product(4, 'put_options', dated),
          product(5, 'move_options', dated),
        ],
        meta: { after: null, before: 'b' },
      },
      'GET /v2/wallet/balances': {
        result: [
          { asset_id: 5, balance: '10', available_balance: '7' },
          { asset_id: 9, balance: '1' },
        ],
      },
    },
    headers: signed('GET', '/v2/wallet/balances'),
    returns: [
      { USDT: { free: 7, used: 3, total: 10 }, 9: { total: 1 } },
      [
        { symbol: 'BTC/USDT', numericId: 1, precision: { amount: 0.0001 } },
        { symbol: 'BTC/USDT:ETH', linear: false, inverse: true, precision: { amount: 1 } },
        { symbol: 'BTC/USDT:USDT-250328-60000-P' },
        { symbol: 'BTC/USDT:USDT-250328-60000-M', optionType: 'move' },
      ],
    ],
  },
});

const swap = 'BTC/USDT:USDT';
/**
 * This serves both as the terms expected in a request and, in the refusals, as parameters a caller
 * passes in the exchange's own names.
 */
const stopTerms = { stop_order_type: 'stop_loss_order', stop_price: '90' };
const exits = { stopLoss: { triggerPrice: 80, price: 79 }, takeProfit: { triggerPrice: 110 } };
/**
 * These are the exits above under the exchange's own names. The refusals also use them as input,
 * so that a clash is noticed in either spelling.
 */
const exitTerms = {
  bracket_stop_loss_price: '80',
  bracket_stop_loss_limit_price: '79',
  bracket_take_profit_price: '110',
};
/** What the parameters of a limit order become. */
const orderTerms: [params: object, sent: object][] = [
  [{ triggerPrice: 90.001 }, stopTerms],
  [
    { stopPrice: '90', triggerPriceType: 'last' },
    { ...stopTerms, stop_trigger_method: 'last_traded_price' },
  ],
  [
    { triggerPrice: 90, triggerPriceType: 'mark' },
    { ...stopTerms, stop_trigger_method: 'mark_price' },
  ],
  [
    { triggerPrice: 90, triggerPriceType: 'index' },
    { ...stopTerms, stop_trigger_method: 'spot_price' },
  ],
  [exits, exitTerms],
  [{ postOnly: true }, { post_only: true }],
  [{ timeInForce: 'PO' }, { post_only: true }],
  [{ timeInForce: 'IOC' }, { time_in_force: 'ioc' }],
];
/**
 * A trigger price and exits cannot go together, whichever of the two spellings is used for them. A
 * trigger type needs a trigger price, an exit needs one too, and resting only contradicts 'IOC'.
 */
const refusedTerms: [params: object, throws: Error][] = [
  [{ timeInForce: 'FOK' }, new NotSupported()],
  [{ triggerPriceType: 'mark' }, new NotSupported()],
  [{ triggerPrice: 90, triggerPriceType: 'bid' }, new NotSupported()],
  [{ triggerPrice: 90, ...exits }, new NotSupported()],
  [{ triggerPrice: 90, ...exitTerms }, new NotSupported()],
  [{ ...stopTerms, ...exits }, new NotSupported()],
  [{ ...exits, triggerPriceType: 'mark' }, new NotSupported()],
  [{ stopLoss: { triggerPrice: 80, priceType: 'mark' } }, new NotSupported()],
  [{ stopLoss: { price: 80 } }, new ArgumentsRequired()],
  [{ postOnly: true, timeInForce: 'IOC' }, new InvalidOrder()],
];

/**
 * The text is fixed down to the order of its keys because the signature covers it as it stands.
 * The price of 100.011 is sent as '100.01'.
 */
const order =
  '{"product_id":139,"size":"2","side":"sell","order_type":"limit_order","limit_price":"100.01","reduce_only":true}';

testAdapter(delta, credentials, markets, {
  'an order signs its body': {
    // The state 'pending' must read as open, and the filled amount is the size less the unfilled
    // size, 2 - 2 = 0.
    call: (exchange) =>
      exchange.createOrder('BTC/USDT:USDT', 'limit', 'sell', 2, 100.011, { reduceOnly: true }),
    dialogue: {
      'POST /v2/orders': { result: { id: 7, product_id: 139, size: 2, unfilled_size: 2, state: 'pending' } },
    },
    body: order,
    headers: signed('POST', `/v2/orders${order}`),
    returns: { id: '7', status: 'open', filled: 0 },
  },
  'an order waits, brings its exits along, only rests or is filled at once': {
    call: async (exchange) => {
      // The orders are awaited one by one, since the scripted replies are handed out in the order
      // of the table and each checks the body of its own row.
      for (const [params] of orderTerms) await exchange.createOrder(swap, 'limit', 'sell', 2, 89, params);
    },
    dialogue: {
      'POST /v2/orders': inTurn(
        ...orderTerms.map(([, terms]) =>
          reply({
            expects: {
              body: {
                product_id: 139,
                size: '2',
                side: 'sell',
                order_type: 'limit_order',
                limit_price: '89',
                ...terms,
              },
            },
            body: { result: { id: 7 } },
          }),
        ),
      ),
    },
  },
  ...Object.fromEntries(
    refusedTerms.map(([params, throws]) => [
      `${JSON.stringify(params)} is refused`,
      {
        // The parameter is typed by hand because these cases pass through Object.fromEntries,
        // where testAdapter gives them no type. The empty dialogue means that the refusal must
        // come before any request.
        call: (exchange: delta) => exchange.createOrder(swap, 'limit', 'sell', 2, 89, params),
        dialogue: {},
        throws,
      },
    ]),
  ),
  'a changed order may take what is in the book': {
    // The false must be sent and not dropped as an empty value. An edit sends its size as a
    // number, unlike a new order, and the text 'true' in the answer has to become a boolean.
    call: (exchange) => exchange.editOrder('7', swap, 'limit', 'buy', 2, 100, { postOnly: false }),
    dialogue: {
      'PUT /v2/orders': { result: { id: 7, stop_price: '90', post_only: false, reduce_only: 'true' } },
    },
    body: { id: 7, product_id: 139, size: 2, limit_price: '100', post_only: false },
    returns: { triggerPrice: 90, postOnly: false, reduceOnly: true },
  },
  'a list signs its query, and tells times in two forms': {
    // Times are sent in microseconds, a thousand times the milliseconds given. An answer may hold
    // microseconds or an ISO date, and 1700000000001999 is cut down to 1700000000001. Product 77
    // comes without a name, so its number serves as symbol.
    call: (exchange) =>
      exchange.fetchClosedOrders(undefined, 1700000000000, undefined, { until: 1800000000000 }),
    dialogue: {
      'GET /v2/orders/history?start_time=1700000000000000&page_size=50&end_time=1800000000000000': {
        result: [
          { id: 1, product_id: 139, created_at: '1700000000001999' },
          { id: 2, product_id: 77, created_at: '2024-01-01T00:00:00Z' },
          {
            id: 3,
            product_id: 78,
            product_symbol: 'C-BTC-60000-290324',
            paid_commission: '0.1',
            created_at: '2024-01-02T00:00:00Z',
          },
        ],
      },
    },
    headers: signed(
      'GET',
      '/v2/orders/history?start_time=1700000000000000&page_size=50&end_time=1800000000000000',
    ),
    returns: [
      { symbol: 'BTC/USDT:USDT', timestamp: 1700000000001 },
      { symbol: '77', timestamp: Date.UTC(2024, 0, 1) },
      { symbol: expired, fee: { cost: 0.1, currency: 'USDT' } },
    ],
  },
  'nobody knows the cost of a contract that is no longer listed, but that of an option or a pair': {
    // The last call asks for an option that has no market, so the request cannot name a product.
    // All five fills come back and just the matching one may be returned.
    call: async (exchange) => [
      await exchange.fetchClosedOrders(),
      await exchange.fetchMyTrades(),
      await exchange.fetchMyTrades(expired),
    ],
    dialogue: {
      'GET /v2/orders/history': {
        result: [{}, ...unlisted].map((record) => ({
          ...record,
          product_id: 77,
          size: 10,
          unfilled_size: 0,
          average_fill_price: '50',
        })),
      },
      'GET /v2/fills': { result: unlisted.map((record) => ({ ...record, size: 10, price: '50' })) },
      'GET /v2/fills?page_size=50': {
        result: unlisted.map((record) => ({ ...record, size: 10, price: '50' })),
      },
    },
    returns: [
      [{ symbol: '77', cost: undefined }, ...costs],
      costs,
      [{ symbol: expired, amount: 10, cost: 0.5 }],
    ],
  },
  'open interest is told in contracts and in dollars': {
    call: (exchange) => exchange.fetchOpenInterest('BTC/USDT:USDT'),
    dialogue: {
      'GET /v2/tickers/BTCUSDT': { result: { oi: '15000', oi_contracts: '15000', oi_value_usd: '1050000' } },
    },
    returns: { openInterestAmount: 15_000, openInterestValue: 1_050_000 },
  },
  'an edit keeps the fraction of a spot amount': {
    // Unlike contracts, a spot amount may have a fraction, so 1.5 must not be cut to 1. The price
    // was not given and is absent from the body.
    call: (exchange) => exchange.editOrder('7', 'BTC/USDT', 'limit', 'buy', 1.5),
    dialogue: { 'PUT /v2/orders': { result: { id: 7 } } },
    body: { id: 7, product_id: 8, size: 1.5 },
  },
  'cancelling the orders of an expired option must not cancel those of all products': {
    // An expired option has no numeric id to narrow the request with, so the call must raise
    // before anything is sent.
    call: (exchange) => exchange.cancelAllOrders(expired),
    dialogue: {},
    throws: new BadSymbol(),
  },
  'settlements of other products do not pass for those of the asked option': {
    // The request asks for expired products in general, so the answer must be filtered by symbol
    // once the names are translated.
    call: (exchange) => exchange.fetchSettlementHistory(expired),
    dialogue: {
      'GET /v2/products?states=expired&page_size=100': {
        result: [
          { symbol: 'C-BTC-60000-290324', settlement_price: '9' },
          { symbol: 'BTCUSDT_29Mar', settlement_price: '70000' },
        ],
      },
    },
    returns: [{ symbol: expired, price: 9 }],
  },
  'candles of the index are asked for by its own symbol': {
    // The start of 5500 ms is cut to 5 seconds, and two weeks of 604800 seconds make the end 5 +
    // 1209600 = 1209605.
    call: (exchange) => exchange.fetchIndexOHLCV('BTC/USDT:USDT', '1w', 5500, 2),
    dialogue: {
      'GET /v2/history/candles?resolution=1w&start=5&end=1209605&symbol=.DEXBTUSDT': {
        result: [{ time: 6, open: 1, high: 4, low: 0.5, close: 2, volume: 7 }],
      },
    },
    returns: [[6000, 1, 4, 0.5, 2, 7]],
  },
  'a loss goes out of the account': {
    // The sign of the amount gives the direction, and the balance before is the one after less the
    // signed amount: 8 + 2 = 10 and 100 - 40 = 60.
    call: (exchange) => exchange.fetchLedger(),
    dialogue: {
      'GET /v2/wallet/transactions': {
        result: [
          { transaction_type: 'pnl', amount: '-2', balance: '8' },
          { transaction_type: 'conversion', amount: '40', balance: '100' },
        ],
      },
    },
    returns: [
      { direction: 'out', before: 10, after: 8 },
      { direction: 'in', before: 60, after: 100 },
    ],
  },
  'all positions are closed by the id of the user, and also if that cannot be read': {
    call: async (exchange) => {
      // The profile's id is text and must be sent as a number. On the second call the profile
      // fails with 502, yet the positions are still closed, with a body that lacks the user id.
      await exchange.closeAllPositions();
      await exchange.closeAllPositions();
    },
    dialogue: {
      'GET /v2/profile': inTurn({ result: { id: '98765432' } }, reply({ status: 502 })),
      'POST /v2/positions/close_all': inTurn(
        reply({ expects: { body: { ...everything, user_id: 98_765_432 } }, body: { success: true } }),
        reply({ expects: { body: everything }, body: { success: true } }),
      ),
    },
  },
  'margin is taken out with a minus': {
    // The caller gives a positive amount and the adapter adds the sign; without it the margin
    // would grow.
    call: (exchange) => exchange.reduceMargin('BTC/USDT:USDT', 2.5),
    dialogue: { 'POST /v2/positions/change_margin': { result: { margin: '4' } } },
    body: { product_id: 139, delta_margin: '-2.5' },
    returns: { total: 4 },
  },
  'a deposit address of another network is refused': {
    // 'trc20' is sent under the exchange's own name for the network. The answer names another one,
    // so its address must not be returned.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'trc20' }),
    dialogue: {
      'GET /v2/deposits/address?asset_symbol=USDT&network=TRC20%28TRON%29': {
        result: { address: '0xabc', network: 'BEP20(BSC)' },
      },
    },
    throws: new InvalidAddress(),
  },
  'a refusal raises the class of its code': {
    // The status 400 is too general to choose an error by, so the code in the body decides the
    // class.
    call: (exchange) => exchange.createOrder('BTC/USDT', 'market', 'buy', 1),
    dialogue: {
      'POST /v2/orders': reply({
        status: 400,
        body: { success: false, error: { code: 'insufficient_margin' } },
      }),
    },
    throws: new InsufficientFunds(),
  },
});
