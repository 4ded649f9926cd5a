/*
 * Drives the adapter through scripted exchanges of requests and answers and checks what it sends,
 * returns and throws. In a case, `call` uses the adapter, `dialogue` maps an expected request to
 * its answer, and `body`, `headers`, `returns` or `throws` state the outcome. The first group
 * loads its markets from a scripted answer, the second starts from the fixed `markets` list.
 * Signed requests are compared as text, so `signed` rebuilds them from the same secret and the
 * harness's `now`, and the order of the fields counts.
 */
import { createHmac } from 'node:crypto';
import {
  ExchangeNotAvailable,
  InsufficientFunds,
  InvalidAddress,
  InvalidOrder,
  NotSupported,
  OrderNotFound,
} from '../../../marlix/base/errors.ts';
import { tokocrypto } from '../../../marlix/exchanges/tokocrypto/index.ts';
import { now, testAdapter } from '../harness.ts';

const day = 86_400_000;
/**
 * The opening time lies `days` after the start of the 170-day history below, so `candle(1)` is 169
 * days old and `candle(168)` two.
 */
const candle = (days: number) => [now - 170 * day + days * day, '1', '2', '1', '2', '5'];
const credentials = { apiKey: 'key', secret: 'secret' };

/**
 * `fields` brings its own leading `&`, which lets an empty string stand for a request without
 * parameters. The signature covers the text exactly as sent and therefore comes last.
 */
function signed(fields: string): string {
  const query = `timestamp=${now}${fields}&recvWindow=5000`;
  return `${query}&signature=${createHmac('sha256', 'secret').update(query).digest('hex')}`;
}

/**
 * The entries differ in what decides a route or an order type: no info at all, a list of order
 * types without stops, and types 1 and 3.
 */
const markets = [
  { id: 'BTC_USDT', symbol: 'BTC/USDT', precision: { amount: 0.001, price: 0.01 } },
  { id: 'BTC_IDR', symbol: 'BTC/IDR', info: { orderTypes: ['LIMIT', 'MARKET'] } },
  { id: 'ADA_BNB', symbol: 'ADA/BNB', info: { type: 1 } },
  { id: 'TKO_USDT', symbol: 'TKO/USDT', info: { type: 3 } },
];
/**
 * Code 0 with the text 'Success' is the plain good answer; the last case keeps the code and
 * changes the text.
 */
const answer = (data: unknown) => ({ code: 0, msg: 'Success', data });
const pair = { symbol: 'BTC_USDT', baseAsset: 'BTC', quoteAsset: 'USDT', spotTradingEnable: 1 };

testAdapter(tokocrypto, credentials, undefined, {
  'a margin currency leaves a market spot, and a restricted one is not active': {
    // Both markets have `spotTradingEnable` 1, so what makes ETH/USDT inactive is its
    // `permissions` list, which holds a group and no spot entry.
    call: (exchange) => exchange.loadMarkets(),
    dialogue: {
      'GET https://www.tokocrypto.com/open/v1/common/symbols': answer({
        list: [
          { ...pair, marginAsset: 'USDT', filters: [{ filterType: 'LOT_SIZE', stepSize: '0.001' }] },
          { ...pair, symbol: 'ETH_USDT', baseAsset: 'ETH', permissions: ['TRD_GRP_003'] },
        ],
      }),
    },
    returns: {
      'BTC/USDT': { spot: true, active: true, precision: { amount: 0.001 } },
      'ETH/USDT': { active: false },
    },
  },
});

testAdapter(tokocrypto, credentials, markets, {
  'a balance is signed in the query': {
    // With no fields to send, the signed text is just the timestamp and the window. The total is
    // derived: 1 free + 0.5 locked = 1.5.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      [`GET /open/v1/account/spot?${signed('')}`]: answer({
        accountAssets: [{ asset: 'BTC', free: '1', locked: '0.5' }],
      }),
    },
    headers: { 'x-mbx-apikey': 'key' },
    returns: { BTC: { free: 1, used: 0.5, total: 1.5 } },
  },
  'tickers find their markets by the joined ids, and those of others are left out': {
    // The market id `BTC_USDT` has to match `BTCUSDT` here. ETHBTC has no counterpart in
    // `markets`, so the list holds one ticker.
    call: async (exchange) => Object.values(await exchange.fetchTickers()),
    dialogue: {
      'GET https://api.binance.com/api/v3/ticker/24hr': [
        { symbol: 'ETHBTC', lastPrice: '0.03' },
        { symbol: 'BTCUSDT', lastPrice: '100' },
      ],
    },
    returns: [{ symbol: 'BTC/USDT', last: 100 }],
  },
  'the type of a market decides where a book is read, and without one its quote currency': {
    // BTC/USDT and BTC/IDR have no type and are routed by quote currency. TKO/USDT has type 3,
    // which outweighs its USDT quote. The host also decides the spelling of the id, joined or with
    // an underscore, and a book is read with or without the envelope around it.
    call: (exchange) =>
      Promise.all(
        ['BTC/USDT', 'BTC/IDR', 'ADA/BNB', 'TKO/USDT'].map((symbol) => exchange.fetchOrderBook(symbol)),
      ),
    dialogue: {
      'GET https://api.binance.com/api/v3/depth?symbol=BTCUSDT': { lastUpdateId: 1, bids: [['1', '2']] },
      'GET https://cloudme-toko.2meta.app/api/v1/depth?symbol=BTC_IDR': answer({
        lastUpdateId: 2,
        asks: [['3', '4']],
      }),
      'GET https://api.binance.com/api/v3/depth?symbol=ADABNB': { lastUpdateId: 3 },
      'GET https://cloudme-toko.2meta.app/api/v1/depth?symbol=TKO_USDT': { lastUpdateId: 4 },
    },
    returns: [{ nonce: 1, bids: [[1, 2]] }, { nonce: 2, asks: [[3, 4]] }, { nonce: 3 }, { nonce: 4 }],
  },
  'a market buy is sized by its cost': {
    // The cost is 0.7 * 10.019 = 7.0133, cut to the price step of 0.01, which gives 7.01. No
    // quantity is sent beside it.
    call: (exchange) => exchange.createOrder('BTC/USDT', 'market', 'buy', 0.7, 10.019),
    dialogue: { 'POST /open/v1/orders': answer({ orderId: 7, side: 0, type: 2, status: 2 }) },
    body: signed('&symbol=BTC_USDT&type=2&side=0&quoteOrderQty=7.01'),
    returns: { id: '7', side: 'buy', type: 'market', status: 'closed' },
  },
  'a limit order with a trigger becomes a stop loss': {
    // A trigger turns the limit type 1 into type 4. The amount 1.2345 is cut down to the step of
    // 0.001, not rounded up to 1.235.
    call: (exchange) =>
      exchange.createOrder('BTC/USDT', 'limit', 'sell', 1.2345, 99, {
        triggerPrice: 100,
        clientOrderId: 'c1',
      }),
    dialogue: { 'POST /open/v1/orders': answer({ orderId: 7 }) },
    body: signed('&symbol=BTC_USDT&type=4&side=1&clientId=c1&quantity=1.234&price=99&stopPrice=100'),
  },
  'unless its market lists no such type': {
    // The `orderTypes` of BTC/IDR hold LIMIT and MARKET alone. The dialogue is empty because the
    // refusal comes before a request is made.
    call: (exchange) => exchange.createOrder('BTC/IDR', 'limit', 'sell', 1, 99, { triggerPrice: 100 }),
    dialogue: {},
    throws: new InvalidOrder('tokocrypto triggerPrice parameter is not allowed for BTC/IDR limit orders'),
  },
  'post-only is a type of its own, and reads back so': {
    // Type 7 replaces type 1 and no time in force goes along, so on the way back the type alone
    // has to yield both `limit` and `postOnly`.
    call: (exchange) => exchange.createOrder('BTC/USDT', 'limit', 'buy', 1, 99, { postOnly: true }),
    dialogue: { 'POST /open/v1/orders': answer({ orderId: 7, type: 7 }) },
    body: signed('&symbol=BTC_USDT&type=7&side=0&quantity=1&price=99'),
    returns: { type: 'limit', postOnly: true },
  },
  'which knows no trigger': {
    // `stopPrice` counts as a trigger just like `triggerPrice`. Post-only and trigger both claim
    // the single `type` field, so the pair is refused before sending.
    call: (exchange) =>
      exchange.createOrder('BTC/USDT', 'limit', 'buy', 1, 99, { postOnly: true, stopPrice: 98 }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'the time in force travels as a number': {
    // IOC is 2 in both directions: written into the request and read from the answer.
    call: (exchange) => exchange.createOrder('BTC/USDT', 'limit', 'buy', 1, 99, { timeInForce: 'IOC' }),
    dialogue: { 'POST /open/v1/orders': answer({ orderId: 7, timeInForce: 2 }) },
    body: signed('&symbol=BTC_USDT&type=1&side=0&quantity=1&price=99&timeInForce=2'),
    returns: { timeInForce: 'IOC' },
  },
  'an answer without an order finds none': {
    // The envelope reports success, so the missing data is what has to raise the error; otherwise
    // the caller would get an empty order.
    call: (exchange) => exchange.fetchOrder('7'),
    dialogue: { [`GET /open/v1/orders/detail?${signed('&orderId=7')}`]: answer(null) },
    throws: new OrderNotFound(),
  },
  'deposits end at until, and one that names its type keeps its time': {
    // The second record names neither asset nor type and is taken as a BTC deposit, as asked for.
    // The third lies within the time range but is dropped for its USDT. The txid keeps just the
    // number behind 'Internal transfer'.
    call: (exchange) => exchange.fetchDeposits('BTC', 1000, undefined, { until: 5000 }),
    dialogue: {
      [`GET /open/v1/deposits?${signed('&asset=BTC&startTime=1000&endTime=5000')}`]: answer({
        list: [
          { id: 1, type: 'deposit', insertTime: 2000, status: 1, txId: 'Internal transfer 123' },
          { insertTime: 3000, status: 0 },
          { asset: 'USDT', insertTime: 4000 },
        ],
      }),
    },
    returns: [
      { timestamp: 2000, status: 'ok', txid: '123' },
      { type: 'deposit', status: 'pending' },
    ],
  },
  'whole histories take several windows of candles, and of payments': {
    call: async (exchange) => {
      // 170 days exceed both windows: 1000 candles of 4h span about 166.7 days, and a payment
      // window spans 89.
      const since = now - 170 * day;
      // The first window ends one millisecond short of 1000 candles, and the next starts on that
      // same millisecond. It would reach past `now`, so it carries no `endTime`.
      const candles = await exchange.fetchOHLCV('BTC/USDT', '4h', since, undefined, { paginate: true });
      // Windows start one millisecond early: the first at `since` - 1, the second one before the
      // end of the first. A payment exactly on the border, like the second one here, is thus not
      // lost.
      const payments = await exchange.fetchWithdrawals('BTC', since, undefined, { paginate: true });
      return [candles.length, payments.length];
    },
    dialogue: {
      'GET /api/v3/klines?interval=4h&limit=1000&symbol=BTCUSDT&startTime=1721099045678&endTime=1735499045677':
        [candle(1)],
      'GET /api/v3/klines?interval=4h&limit=1000&symbol=BTCUSDT&startTime=1735499045677': [candle(168)],
      [`GET /open/v1/withdraws?${signed('&asset=BTC&startTime=1721099045677&endTime=1728788645677&limit=1000')}`]:
        answer({ list: [{ id: 1, createTime: 1721099045678 }] }),
      [`GET /open/v1/withdraws?${signed('&asset=BTC&startTime=1728788645676&endTime=1735787045678&limit=1000')}`]:
        answer({ list: [{ id: 2, createTime: 1728788645677 }] }),
    },
    returns: [2, 2],
  },
  'an address of another network is never returned': {
    // The lower-case `trc20` is understood and sent as TRX. The answer is for ETH, and coins sent
    // to an address on the wrong network may be lost, so the adapter throws instead of returning
    // it.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'trc20' }),
    dialogue: {
      [`GET /open/v1/deposits/address?${signed('&asset=USDT&network=TRX')}`]: answer({
        address: '0xab12',
        network: 'ETH',
      }),
    },
    throws: new InvalidAddress(),
  },
  'a withdrawal names network and tag': {
    // JavaScript prints 1e-7 in exponent form by default, so the amount must be written out as a
    // decimal. The currency in the result comes from the request, since the answer holds an id
    // alone.
    call: (exchange) => exchange.withdraw('USDT', 1e-7, 'TAddress', 'memo', { network: 'TRC20' }),
    dialogue: { 'POST /open/v1/withdraws': answer({ withdrawId: 'w1' }) },
    body: signed('&asset=USDT&address=TAddress&amount=0.0000001&addressTag=memo&network=TRX'),
    returns: { id: 'w1', type: 'withdrawal', currency: 'USDT' },
  },
  'a refusal raises the class of its code': {
    call: (exchange) => exchange.cancelOrder('7'),
    dialogue: { 'POST /open/v1/orders/cancel': { code: 2202, msg: 'Insufficient balance' } },
    throws: new InsufficientFunds(),
  },
  'also behind the code of success': {
    // Code 0 is not enough to accept an answer: the message is examined too. The `*` leaves the
    // query unchecked, as the error is the point here.
    call: (exchange) => exchange.fetchOpenOrders('BTC/USDT'),
    dialogue: { 'GET /open/v1/orders?*': { code: 0, msg: 'System abnormality' } },
    throws: new ExchangeNotAvailable(),
  },
});
