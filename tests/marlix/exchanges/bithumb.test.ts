/*
 * Drives the bithumb adapter through scripted exchanges of requests and replies. Each case pairs a
 * call with the requests it may make, then states the body, the headers and the result or error
 * that should follow. The first table passes no markets, so its cases load them from ticker
 * replies; the second passes ready ones and scripts only the request under test. Where a case
 * sends several requests, its body and headers describe the last one.
 */
import { createHmac } from 'node:crypto';
import {
  ArgumentsRequired,
  AuthenticationError,
  BadResponse,
  ExchangeError,
  ExchangeNotAvailable,
  OrderNotFound,
  RateLimitExceeded,
} from '../../../marlix/base/errors.ts';
import { bithumb } from '../../../marlix/exchanges/bithumb.ts';
import { inTurn, now, outcomeOf, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
const markets = [
  { id: 'ALT', baseId: 'ALT', symbol: 'ArchLoot/KRW' },
  { id: 'XRP', symbol: 'XRP/KRW' },
];
/**
 * The exchange calls this coin ALT while its code is ArchLoot, so the symbol must be turned back
 * into the id in each request.
 */
const renamed = 'ArchLoot/KRW';
const pair = { order_currency: 'ALT', payment_currency: 'KRW' };
/**
 * With no argument `data` is undefined, which suits replies that carry an order_id beside the
 * status.
 */
const ok = (data?: unknown) => ({ status: '0000', data });
/**
 * The same status 5600 also comes with quite different failures, so it takes the message to
 * recognise this reply.
 */
const noOrders = { status: '5600', message: '거래 진행중인 내역이 존재하지 않습니다.' };

/**
 * The list supplies both the replies and the expected classes of one case below, so the two stay
 * in the same order.
 */
const messages: [message: string, errorClass: unknown][] = [
  ['Please try again', RateLimitExceeded],
  ['시스템이 원활하지 않습니다. 잠시 후 다시 시도해 주세요.', ExchangeNotAvailable],
  ['매수금액이 사용가능 KRW 를 초과하였습니다.', ExchangeError],
];

/**
 * The empty ALT entry makes an inactive BTC market. `date` stands among the coins but is a time,
 * not a coin.
 */
const tickers = {
  'GET https://api.bithumb.com/public/ticker/ALL_BTC': ok({ ALT: [], date: '5' }),
  'GET /public/ticker/ALL_KRW': ok({ ALT: { opening_price: '100', closing_price: '110' }, date: '7' }),
};
const balanceBody = 'endpoint=%2Finfo%2Fbalance&currency=ALL';
/**
 * The signed text is path, body and nonce with a NUL between them. The hex digest is itself
 * encoded as base64 text later, not the raw bytes it stands for.
 */
const digest = createHmac('sha512', 'secret').update(`/info/balance\0${balanceBody}\0${now}`).digest('hex');

testAdapter(bithumb, credentials, undefined, {
  'markets come from the tickers of each quote currency, and share the id of their base': {
    // Both markets have the id ALT, and a lookup without a quote gives the BTC one. Amounts keep
    // four decimals, so 0.00001 becomes '0'. The percentage is (110 - 100) / 100, or 10.
    call: async (exchange) => ({
      ...(await exchange.loadMarkets()),
      byId: exchange.safeMarket('ALT').symbol,
      amounts: [12345.67891, 0.00001].map((amount) => exchange.amountToPrecision(renamed, amount)),
      tickers: await exchange.fetchTickers([renamed]),
    }),
    dialogue: tickers,
    returns: {
      'ArchLoot/BTC': { id: 'ALT', active: false, limits: { cost: { min: 0.0002 } } },
      [renamed]: { id: 'ALT', active: true, limits: { cost: { min: 5000 } } },
      byId: 'ArchLoot/BTC',
      amounts: ['12345.6789', '0'],
      tickers: { [renamed]: { last: 110, percentage: 10, timestamp: 7 } },
    },
  },
  'the balance is signed, and has three fields for each currency': {
    // The markets load first, since the lower-case suffix alt must be mapped back to ArchLoot.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      ...tickers,
      'POST /info/balance': ok({ total_alt: '3', in_use_alt: '1', available_alt: '2' }),
    },
    body: balanceBody,
    headers: {
      'api-key': 'key',
      'api-nonce': String(now),
      'api-sign': Buffer.from(digest).toString('base64'),
    },
    returns: { ArchLoot: { free: 2, used: 1, total: 3 } },
  },
});

testAdapter(bithumb, credentials, markets, {
  'trades have Korean time, and commas in their amounts': {
    // Korea is nine hours ahead of UTC, so 9:30 becomes 00:30, even with a one-digit hour. The
    // cost is 1000.5 * 2 = 2001 once the comma is gone.
    call: (exchange) => exchange.fetchTrades(renamed),
    dialogue: {
      'GET /public/transaction_history/ALT_KRW': ok([
        { transaction_date: '2025-01-02 9:30:00', type: 'ask', units_traded: '1,000.5', price: '2' },
      ]),
    },
    returns: [{ datetime: '2025-01-02T00:30:00.000Z', side: 'sell', amount: 1000.5, cost: 2001 }],
  },
  'candles have their close before high and low': {
    call: (exchange) => exchange.fetchOHLCV(renamed, '1d'),
    dialogue: { 'GET /public/candlestick/ALT_KRW/24h': ok([[1000, '1', '2', '4', '0.5', '7']]) },
    returns: [[1000, 1, 4, 0.5, 2, 7]],
  },
  'a limit order names its side, a market order has an endpoint for each': {
    // Two requests at the same time still need different nonces, hence now + 1 for the second. The
    // units must not be written as 1e-7, which is how JavaScript prints that number.
    call: async (exchange) => [
      await exchange.createOrder(renamed, 'market', 'buy', 1, 100),
      await exchange.createOrder(renamed, 'limit', 'sell', 0.0000001, 100),
    ],
    dialogue: {
      'POST /trade/market_buy': { ...ok(), order_id: '1' },
      'POST /trade/place': { ...ok(), order_id: '2' },
    },
    body: { endpoint: '/trade/place', ...pair, units: '0.0000001', price: '100', type: 'ask' },
    headers: { 'api-nonce': String(now + 1) },
    returns: [{ id: '1' }, { id: '2' }],
  },
  'fills take the side of their order, and count against what remains': {
    // The fill has no side of its own and takes 'ask' from the order. Times are in microseconds,
    // and 1,000 - 400 leaves 600.
    call: (exchange) => exchange.fetchOrder('1', renamed),
    dialogue: {
      'POST /info/order_detail': ok({
        ...pair,
        type: 'ask',
        order_status: 'Pending',
        order_price: '100',
        order_qty: '1,000',
        order_date: '1735787045000000',
        contract: [
          {
            transaction_date: '1735787046000000',
            price: '100',
            units: '400',
            total: '40000',
            fee: '4',
            fee_currency: 'KRW',
          },
        ],
      }),
    },
    body: { endpoint: '/info/order_detail', order_id: '1', count: '1', ...pair },
    returns: {
      id: '1',
      symbol: renamed,
      timestamp: 1735787045000,
      lastTradeTimestamp: 1735787046000,
      status: 'open',
      filled: 400,
      remaining: 600,
      fee: { cost: 4 },
      trades: [{ side: 'sell', symbol: renamed }],
    },
  },
  'having no open orders is no error': {
    call: (exchange) => exchange.fetchOpenOrders(renamed),
    dialogue: { 'POST /info/orders': noOrders },
    returns: [],
  },
  'but a cancel that finds none has failed': {
    // The unified side is accepted in capitals and sent as 'bid'. The reply that means an empty
    // list for open orders is an error here.
    call: (exchange) => exchange.cancelUnifiedOrder({ id: '1', symbol: renamed, side: 'BUY' }),
    dialogue: { 'POST /trade/cancel': noOrders },
    body: { endpoint: '/trade/cancel', order_id: '1', type: 'bid', ...pair },
    throws: new OrderNotFound(`bithumb ${noOrders.message}`),
  },
  'a cancel with an unknown side is not sent': {
    // 'bid' is the word the exchange uses, but callers must say buy or sell; the empty dialogue
    // allows no request.
    call: (exchange) => exchange.cancelOrder('1', renamed, { side: 'bid' }),
    dialogue: {},
    throws: new ArgumentsRequired('bithumb cancelOrder() requires a `side` parameter (sell or buy)'),
  },
  'a tag goes out for every coin, also beside an empty destination; only the status proves a withdrawal': {
    // The empty destination must not displace the tag '77'. A reply without a status is not taken
    // as success.
    call: (exchange) => exchange.withdraw('ArchLoot', 2, '0xabc', '77', { destination: '' }),
    dialogue: { 'POST /trade/btc_withdrawal': {} },
    body: {
      endpoint: '/trade/btc_withdrawal',
      units: '2',
      address: '0xabc',
      currency: 'ALT',
      destination: '77',
    },
    throws: new BadResponse(),
  },
  'some coins need one': {
    call: (exchange) => exchange.withdraw('XRP', 2, 'rabc'),
    dialogue: {},
    throws: new ArgumentsRequired(
      'bithumb XRP withdraw() requires a tag argument or an extra destination param',
    ),
  },
  'at the code 5600, only the message tells whether an order may have been placed': {
    // All calls start together and take their replies in turn, so the outcomes line up with the
    // messages. Returning the constructor shows the exact class, where instanceof would also
    // accept a subclass.
    call: async (exchange) => {
      const outcomes = messages.map(() =>
        outcomeOf(() => exchange.createOrder(renamed, 'limit', 'buy', 1, 5)),
      );
      return (await Promise.all(outcomes)).map(({ error }) => error?.constructor);
    },
    dialogue: {
      'POST /trade/place': inTurn(...messages.map(([message]) => ({ status: '5600', message }))),
    },
    returns: messages.map(([, errorClass]) => errorClass),
  },
  'an order without an id may have been placed': {
    // The status says success, yet without an id the caller could not follow the order, so the
    // call raises.
    call: (exchange) => exchange.createOrder(renamed, 'limit', 'buy', 1, 5),
    dialogue: { 'POST /trade/place': ok() },
    throws: new BadResponse(),
  },
  'an error is known by its message': {
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'POST /info/balance': { status: '5300', message: 'Invalid Apikey' } },
    throws: new AuthenticationError('bithumb Invalid Apikey'),
  },
});
