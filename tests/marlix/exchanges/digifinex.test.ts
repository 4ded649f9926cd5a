/*
 * Checks the digifinex adapter against scripted HTTP dialogues: a case calls the adapter, its
 * dialogue pairs requests with their answers, and returns or throws holds the expected outcome.
 * The first testAdapter call passes no markets, so its case builds them from the exchange's own
 * lists, while the second works on two fixed ones. Two families of endpoints run through the
 * cases: /v3 for spot and margin, which counts time in seconds, and /swap/v2, which counts in
 * milliseconds. They also differ in what a request signs, so a case must pair the right text with
 * the right clock.
 */
import { createHmac } from 'node:crypto';
import {
  BadRequest,
  BadResponse,
  ExchangeNotAvailable,
  InsufficientFunds,
  InvalidAddress,
  NotSupported,
  OrderNotFound,
} from '../../../marlix/base/errors.ts';
import { digifinex } from '../../../marlix/exchanges/digifinex/index.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
const swap = 'BTC/USDT:USDT';
const markets = [
  { id: 'BTC_USDT', symbol: 'BTC/USDT' },
  { id: 'BTCUSDTPERP', symbol: swap },
];
/**
 * The signed text differs by family: the parameter string alone under /v3, but time, method, path
 * and body joined without separators under /swap/v2.
 */
const signed = (text: string, time: number) => ({
  'access-key': 'key',
  'access-sign': createHmac('sha256', 'secret').update(text).digest('hex'),
  'access-timestamp': String(time),
});
const seconds = Math.floor(now / 1000);
const buy = { symbol: 'BTC/USDT', type: 'limit', side: 'buy', amount: 1, price: 100 };
const onMargin = { ...buy, params: { marginMode: 'cross' } };
const addresses = {
  'GET /v3/deposit/address?currency=USDT': {
    code: 200,
    data: [
      { currency: 'usdt', chain: 'ERC20', address: '0xabc', addressTag: '' },
      { currency: 'usdt', chain: 'TRC20', address: 'Tabc' },
    ],
  },
};

testAdapter(digifinex, credentials, undefined, {
  'markets and fees load, although the margin mode for leverage is "isolated"': {
    // USDT sits on two chains, so the first result has no single withdrawal fee at its top, while
    // the currency itself gets 1. Chain TRX comes back as network TRC20, and an amount_precision
    // of 4 becomes a step of 0.0001. Both 200 and 0 count as success codes.
    call: async (exchange) => [
      await exchange.fetchDepositWithdrawFee('USDT'),
      Object.values(exchange.markets!),
      exchange.currency('USDT'),
    ],
    settings: { options: { marginMode: 'isolated' } },
    dialogue: {
      'GET /v3/currencies': {
        code: 200,
        data: [
          { currency: 'USDT', chain: 'TRX', withdraw_status: 1, min_withdraw_fee: 1 },
          { currency: 'USDT', chain: 'ERC20', withdraw_status: 0, min_withdraw_fee: 5 },
        ],
      },
      'GET /v3/trades/symbols': {
        code: 0,
        symbol_list: [
          { symbol: 'BTC_USDT', base_asset: 'BTC', quote_asset: 'USDT', amount_precision: 4, is_allow: 1 },
        ],
      },
      'GET /swap/v2/public/instruments': {
        code: 0,
        data: [
          {
            instrument_id: 'BTCPERP',
            base_currency: 'BTC',
            quote_currency: 'USD',
            clear_currency: 'BTC',
            is_inverse: true,
            is_trading: false,
          },
        ],
      },
    },
    returns: [
      {
        withdraw: { fee: undefined },
        networks: { TRC20: { withdraw: { fee: 1 } }, ERC20: { withdraw: { fee: 5 } } },
      },
      [
        { symbol: 'BTC/USDT', active: true, precision: { amount: 0.0001 } },
        { symbol: 'BTC/USD:BTC', active: false, inverse: true, linear: false },
      ],
      { withdraw: true, fee: 1 },
    ],
  },
});

/**
 * The signature covers this exact text, so key order and number formats matter: price is a string,
 * size a number. Type 3 is a sell that reduces, and 100.011 goes out as 100.01.
 */
const swapOrder = '{"instrument_id":"BTCUSDTPERP","type":3,"order_type":0,"price":"100.01","size":2}';
/**
 * For a market buy the amount is money to spend: 2 at a price of 100 gives 200, the same as a cost
 * of 200.
 */
const marketBuy = 'amount=200&market=margin&symbol=BTC_USDT&type=buy_market';

testAdapter(digifinex, credentials, markets, {
  'each account has its own balance': {
    call: async (exchange) => [
      await exchange.fetchBalance({ margin: true }),
      await exchange.fetchBalance({ type: 'swap', currency: 'USDT' }),
    ],
    dialogue: {
      'GET /v3/margin/assets': reply({
        expects: { headers: signed('', seconds) },
        body: { code: 0, list: [{ currency: 'BTC', free: 1, total: 1.5 }] },
      }),
      'GET /swap/v2/account/balance?currency=USDT': {
        code: 0,
        data: [{ currency: 'USDT', avail_balance: '7', equity: '10' }],
      },
    },
    headers: signed(`${now}GET/swap/v2/account/balance?currency=USDT`, now),
    returns: [{ BTC: { free: 1, used: 0.5 } }, { USDT: { used: 3, total: 10 } }],
  },
  'all payments of a swap come by a range': {
    // The start goes out one millisecond before the asked time, now - 1001 for now - 1000.
    call: (exchange) => exchange.fetchFundingHistory(swap, now - 1000, undefined, { paginate: true }),
    dialogue: {
      [`GET /swap/v2/account/funding_fee?end_timestamp=${now}&*&limit=100&start_timestamp=${now - 1001}`]: {
        code: 0,
        data: [{ timestamp: now - 1, amount: '0.5' }],
      },
    },
    returns: [{ amount: 0.5 }],
  },
  'joined pages of a swap come from the list that knows times': {
    call: (exchange) =>
      exchange.fetchOHLCV(swap, '1h', 3_600_000, undefined, { paginate: true, until: 7_200_000 }),
    dialogue: {
      'GET /swap/v2/public/candles_history?end_timestamp=7200000&granularity=1h&instrument_id=BTCUSDTPERP&limit=100&start_timestamp=3600000':
        { code: 0, data: { candles: [[3_600_000, '1', '3', '1', '2', '5']] } },
    },
    returns: [[3_600_000, 1, 3, 1, 2, 5]],
  },
  'a swap order stays one under a margin mode, and a limit order stays one with "GTC"': {
    call: (exchange) =>
      exchange.createOrder(swap, 'limit', 'sell', 2, 100.011, {
        reduceOnly: true,
        timeInForce: 'GTC',
        marginMode: 'cross',
      }),
    dialogue: { 'POST /swap/v2/trade/order_place': { code: 0, data: 'o1' } },
    body: swapOrder,
    headers: {
      ...signed(`${now}POST/swap/v2/trade/order_place${swapOrder}`, now),
      'content-type': 'application/json',
    },
    returns: { id: 'o1', symbol: swap, side: 'sell', amount: 2 },
  },
  'a market buy names what it spends, and a cost leaves the parameters as they were': {
    call: async (exchange) => {
      // Both calls share this object, so a setting that the first wrote into it would also steer
      // the second.
      const params = { type: 'margin' };
      const byCost = await exchange.createMarketBuyOrderWithCost('BTC/USDT', 200, params);
      const byPrice = await exchange.createOrder('BTC/USDT', 'market', 'buy', 2, 100, params);
      return [byCost.amount, byPrice.amount];
    },
    dialogue: {
      'POST /v3/margin/order/new': reply({ expects: { body: marketBuy }, body: { code: 0, order_id: 'o1' } }),
    },
    headers: { ...signed(marketBuy, seconds), 'content-type': 'application/x-www-form-urlencoded' },
    returns: [undefined, 2],
  },
  'an order of a batch that got no id stays in the result': {
    // The answer holds bare ids, which are matched to the orders by position; dropping the second
    // place would give o3 to the wrong order. Without the price requirement 50 is a cost, so the
    // third result has no amount.
    call: (exchange) =>
      exchange.createOrders([onMargin, onMargin, { ...onMargin, type: 'market', amount: 50 }], {
        createMarketBuyOrderRequiresPrice: false,
      }),
    dialogue: { 'POST /v3/margin/order/batch_new': { code: 0, order_ids: ['o1', '', 'o3'] } },
    returns: [{ id: 'o1', amount: 1, price: 100 }, { status: 'rejected' }, { id: 'o3', amount: undefined }],
  },
  'a spot order does not go on margin with the rest of its batch': {
    call: (exchange) => exchange.createOrders([onMargin, buy]),
    dialogue: {},
    throws: new BadRequest(),
  },
  'orders on margin are cancelled there, those of swaps not together': {
    // The answer sorts the ids into two lists, and both must reach the result with a status.
    call: async (exchange) => [
      await exchange.cancelOrders(['o1', 'o2'], 'BTC/USDT', { marginMode: 'cross' }),
      await exchange.cancelOrders(['o3'], swap).catch((error) => error.constructor),
    ],
    dialogue: { 'POST /v3/margin/order/cancel': { code: 0, success: ['o1'], error: ['o2'] } },
    returns: [
      [
        { id: 'o1', status: 'canceled' },
        { id: 'o2', status: 'failed' },
      ],
      NotSupported,
    ],
  },
  'a cancel that names no order as done has found none': {
    // Code 0 reports success even here; the empty success list is what shows that nothing was
    // cancelled.
    call: (exchange) => exchange.cancelOrder('o1'),
    dialogue: { 'POST /v3/spot/order/cancel': { code: 0, success: [], error: ['o1'] } },
    throws: new OrderNotFound('digifinex cancelOrder() o1 not found'),
  },
  'orders of swaps tell their side and type in codes, those of pairs in one word': {
    // The same since of 1500 is sent as 1500 to the swap endpoint and as 1 to /v3, rounded down to
    // seconds; created_date 2 returns as 2000. Type 4 is a buy that reduces, order_type 13 a
    // market order with IOC. GONE_USDT is in neither market, so its id serves as the symbol.
    call: async (exchange) => [
      await exchange.fetchOrders(swap, 1500),
      await exchange.fetchOrders(undefined, 1500),
    ],
    dialogue: {
      'GET /swap/v2/trade/history_orders?instrument_id=BTCUSDTPERP&limit=100&start_timestamp=1500': {
        code: 0,
        data: [{ order_id: 'o1', type: 4, order_type: 13, insert_time: 2000, state: 2 }],
      },
      'GET /v3/spot/order/history?limit=100&market=spot&start_time=1': {
        code: 0,
        data: [{ order_id: 'o2', symbol: 'GONE_USDT', type: 'sell_market', created_date: 2, status: 3 }],
      },
    },
    returns: [
      [{ side: 'buy', reduceOnly: true, type: 'market', timeInForce: 'IOC', status: 'closed' }],
      [{ symbol: 'GONE_USDT', side: 'sell', type: 'market', timestamp: 2000, status: 'canceled' }],
    ],
  },
  'nobody knows the cost of a swap that is no longer listed, but that of a pair': {
    // Size counts contracts, whose worth stands in the market and is unknown for an unlisted one.
    // A pair's amount is in coins, so 50 * 2 = 100 needs no market.
    call: async (exchange) => [
      await exchange.fetchMyTrades(undefined, undefined, undefined, { type: 'swap' }),
      await exchange.fetchMyTrades(),
    ],
    dialogue: {
      'GET /swap/v2/trade/history_trades': {
        code: 0,
        data: [{ trade_id: 't1', instrument_id: 'GONEUSDTPERP', price: '50', size: '2' }],
      },
      'GET /v3/spot/mytrades?market=spot': {
        code: 0,
        list: [{ id: 't2', symbol: 'GONE_USDT', price: '50', amount: '2' }],
      },
    },
    returns: [[{ amount: 2, cost: undefined }], [{ cost: 100 }]],
  },
  'closed orders are picked out of the last ones up to a time; those of swaps come in pages': {
    // The end is 259204 seconds, and the start lies 259200 seconds, three days, before it: 4. The
    // caller's limit of 1 is not sent but applied after the filter, since otherwise the single
    // order fetched could be one that is not closed. Status is time - 1, so o3 alone has the 2
    // that means closed.
    call: async (exchange) => [
      await exchange.fetchClosedOrders('BTC/USDT', undefined, 1, { until: 259_204_500 }),
      await exchange.fetchOpenOrders(swap),
    ],
    dialogue: {
      'GET /v3/spot/order/history?end_time=259204&limit=100&market=spot&start_time=4&symbol=BTC_USDT': {
        code: 0,
        data: [3, 2, 1].map((time) => ({ order_id: `o${time}`, created_date: time, status: time - 1 })),
      },
      'GET /swap/v2/trade/open_orders?instrument_id=BTCUSDTPERP&limit=100': { code: 0, data: [] },
    },
    returns: [[{ id: 'o3', status: 'closed' }], []],
  },
  'candles of pairs come in seconds and backwards': {
    // Ten candles of 3600 seconds make the span of 36000. A row holds time, volume, close, high,
    // low, open and is put into the order time, open, high, low, close, volume.
    call: (exchange) => exchange.fetchOHLCV('BTC/USDT', '1h', undefined, 10),
    dialogue: {
      [`GET /v3/kline?end_time=${seconds}&period=60&start_time=${seconds - 36000}&symbol=BTC_USDT`]: {
        code: 0,
        data: [[6, 7, 2, 4, 0.5, 1]],
      },
    },
    returns: [[6000, 1, 4, 0.5, 2, 7]],
  },
  'no page of candles is cut: the longest one keeps clear of the next candle, joined ones are shorter': {
    call: async (exchange) => {
      const [since, until] = [3_600_000, 7_200_000_000];
      const read = (start?: number, limit?: number, params = {}) =>
        exchange.fetchOHLCV('BTC/USDT', '1h', start, limit, params);
      // 500 candles span 1800000 seconds; from 3600 the end would be 1803600, where the next
      // candle opens, so it is 1803599.
      await read(since, 500, { until });
      // Counted back from the end, 7200000 - 1800000 is 5400000, and the start moves one second
      // past it.
      await read(undefined, 500, { until });
      // Without a limit the span is 720000 seconds, which is 200 candles.
      await read(undefined, undefined, { until });
      // This makes two pages of 499 candles: the first ends at 3600 + 499 * 3600 - 1 = 1799999,
      // and the second starts at that same second and runs 1796400 more, to 3596399.
      await read(since, undefined, { until: since + 998 * 3_600_000 - 2, paginate: true });
    },
    dialogue: {
      'GET /v3/kline?end_time=1803599&period=60&start_time=3600&symbol=BTC_USDT': { code: 0, data: [] },
      'GET /v3/kline?end_time=7200000&period=60&start_time=5400001&symbol=BTC_USDT': { code: 0, data: [] },
      'GET /v3/kline?end_time=7200000&period=60&start_time=6480000&symbol=BTC_USDT': { code: 0, data: [] },
      'GET /v3/kline?end_time=1799999&period=60&start_time=3600&symbol=BTC_USDT': { code: 0, data: [] },
      'GET /v3/kline?end_time=3596399&period=60&start_time=1799999&symbol=BTC_USDT': { code: 0, data: [] },
    },
  },
  'a deposit address is that of the asked network': {
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'ETH' }),
    dialogue: addresses,
    returns: { address: '0xabc', network: 'ERC20', tag: undefined },
  },
  'and never that of another': {
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'BEP20' }),
    dialogue: addresses,
    throws: new InvalidAddress(),
  },
  'transfers need no id, and those of the swap account have their own endpoint': {
    // The first answer has nothing but a code, so success rests on that. Accounts are numbers
    // under /v3, 2 for margin and 3 for OTC, while the swap endpoint takes one type for the
    // direction, 2 for swap to spot.
    call: async (exchange) => [
      await exchange.transfer('USDT', 5, 'margin', 'OTC'),
      await exchange.transfer('USDT', 5, 'swap', 'spot'),
    ],
    dialogue: {
      'POST /v3/transfer': reply({
        expects: { body: 'currency_mark=USDT&from=2&num=5&to=3' },
        body: { code: 0 },
      }),
      'POST /swap/v2/account/transfer': { code: 0, data: { type: 2, transfer_amount: '5' } },
    },
    body: { type: 2, currency: 'USDT', transfer_amount: '5' },
    returns: [{ status: 'ok' }, { fromAccount: 'swap', amount: 5 }],
  },
  'a known code has a text of its own, and an answer without a code is no answer': {
    call: async (exchange) => {
      const failureOf = () => exchange.fetchBalance().catch((error) => [error.constructor, error.message]);
      // The calls must run one after another, because inTurn hands out its answers in order.
      return [await failureOf(), await failureOf(), await failureOf()];
    },
    dialogue: { 'GET /v3/spot/assets': inTurn({ code: 20011 }, { list: [] }, { code: 50000 }) },
    returns: [
      [InsufficientFunds, 'Insufficient balance'],
      [BadResponse, 'digifinex {"list":[]}'],
      [ExchangeNotAvailable, 'Exception error'],
    ],
  },
});
