/*
 * Checks the coinsph adapter against scripted requests and replies. Parameters travel in the
 * address even for POST and DELETE, so the dialogue is keyed by whole addresses, which `signed`,
 * `order`, `tradePage` and `candlePage` build; a wrong field, order or signature then matches no
 * entry. Where only the reply matters, a `*` replaces the query. The first block loads currencies
 * and markets, the second starts from two given PHP markets, and a table at the end checks the
 * rate-limit cost without any request.
 */
import { createHmac } from 'node:crypto';
import { expect, test } from 'vitest';
import {
  BadRequest,
  ExchangeNotAvailable,
  InvalidOrder,
  NotSupported,
  OrderNotFound,
} from '../../../marlix/base/errors.ts';
import { api } from '../../../marlix/exchanges/coinsph/endpoints.ts';
import { coinsph } from '../../../marlix/exchanges/coinsph/index.ts';
import { now, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
const markets = [
  { id: 'BTCPHP', symbol: 'BTC/PHP' },
  { id: 'USDTPHP', symbol: 'USDT/PHP' },
];
const HOUR = 3_600_000;
/**
 * Candles are public, so this address has neither timestamp nor signature.
 */
const candlePage = (start: number, end: number) =>
  `GET /openapi/quote/v1/klines?symbol=BTCPHP&interval=1h&startTime=${start}&endTime=${end}&limit=1000`;

/**
 * The signature covers the whole query before it: the fields, then the timestamp, then `ending`.
 * Without fields the query begins directly with the timestamp. The order of the fields must be
 * that of the adapter, or the signature differs.
 */
function signed(endpoint: string, fields = '', ending = '') {
  const query = `${fields && `${fields}&`}timestamp=${now}${ending}`;
  return `${endpoint}?${query}&signature=${createHmac('sha256', 'secret').update(query).digest('hex')}`;
}

/**
 * The end follows the limit here, unlike in `candlePage`, and the signed text depends on it.
 */
const tradePage = (start: number, end: number) =>
  signed('GET /openapi/v1/myTrades', `symbol=BTCPHP&startTime=${start}&limit=1000&endTime=${end}`);
/**
 * The response type is expected after all other fields of an order; `path` lets test orders use
 * the same form.
 */
const order = (fields: string, path = 'order') =>
  signed(`POST /openapi/v1/${path}`, `symbol=BTCPHP&${fields}&newOrderRespType=FULL`);

testAdapter(coinsph, credentials, undefined, {
  'currencies are private; markets have filters': {
    // The request for currencies is signed, the one for markets is not. The network TRX is listed
    // under its unified name TRC20 but keeps its own id, and 4 decimals become a step of 0.0001.
    call: async (exchange) => [await exchange.loadMarkets(), exchange.currencies],
    dialogue: {
      [signed('GET https://api.pro.coins.ph/openapi/wallet/v1/config/getall')]: [
        { coin: 'USDT', networkList: [{ network: 'TRX', withdrawEnable: true, withdrawFee: '1' }] },
        { coin: 'PHP', legalMoney: true, transferPrecision: 4 },
      ],
      'GET /openapi/v1/exchangeInfo': {
        symbols: [
          {
            symbol: 'USDTPHP',
            status: 'Trading',
            baseAsset: 'USDT',
            quoteAsset: 'PHP',
            filters: [
              { filterType: 'LOT_SIZE', stepSize: '0.1' },
              { filterType: 'PRICE_FILTER', tickSize: '0.01' },
              { filterType: 'NOTIONAL', minNotional: '50' },
            ],
          },
        ],
      },
    },
    returns: [
      {
        'USDT/PHP': { active: true, precision: { amount: 0.1, price: 0.01 }, limits: { cost: { min: 50 } } },
      },
      { USDT: { networks: { TRC20: { id: 'TRX', fee: 1 } } }, PHP: { type: 'fiat', precision: 0.0001 } },
    ],
  },
});

testAdapter(coinsph, credentials, markets, {
  'a balance; the time window is signed': {
    settings: { options: { recvWindow: 9000 } },
    // The window stands after the timestamp but before the signature, so it is signed as well.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      [signed('GET /openapi/v1/account', '', '&recvWindow=9000')]: {
        balances: [{ asset: 'BTC', free: '2', locked: '1' }],
      },
    },
    headers: { 'x-coins-apikey': 'key' },
    returns: { BTC: { free: 2, used: 1, total: 3 } },
  },
  'each type of order has its own fields, all in the address': {
    // Only the stop-limit order gets a default GTC. The take-profit purchase is sent as a sum, 2 *
    // 50 = 100, without its price, and `triggerPrice` becomes `stopPrice`. A returned stop price
    // of '0.000' means there is no trigger. The fourth order's filled amount, cost 5 * 5 = 25 and
    // fee come from its fills. `test` only changes the path and is not sent as a field.
    call: async (exchange) => [
      await exchange.createOrder('BTC/PHP', 'stop_loss_limit', 'sell', 2, 100.126, { stopPrice: 101 }),
      await exchange.createOrder('BTC/PHP', 'limit_maker', 'buy', 2, 100, { clientOrderId: 'mine' }),
      await exchange.createOrder('BTC/PHP', 'take_profit', 'buy', 2, 50, { triggerPrice: 49 }),
      await exchange.createMarketBuyOrderWithCost('BTC/PHP', 25),
      await exchange.createOrder('BTC/PHP', 'market', 'sell', 2, undefined, { test: true }),
    ],
    dialogue: {
      [order('type=STOP_LOSS_LIMIT&side=SELL&price=100.13&quantity=2&timeInForce=GTC&stopPrice=101')]: {
        orderId: '1',
        type: 'STOP_LOSS_LIMIT',
        stopPrice: '101',
      },
      [order('type=LIMIT_MAKER&side=BUY&price=100&quantity=2&newClientOrderId=mine')]: {
        orderId: '2',
        stopPrice: '0.000',
        status: 'PARTIALLY_CANCELED',
      },
      [order('type=TAKE_PROFIT&side=BUY&quoteOrderQty=100&stopPrice=49')]: { orderId: '3' },
      [order('type=MARKET&side=BUY&quoteOrderQty=25')]: {
        orderId: '4',
        fills: [{ price: '5', qty: '5', commission: '0.1', commissionAsset: 'BTC' }],
      },
      [order('type=MARKET&side=SELL&quantity=2', 'order/test')]: {},
    },
    body: '',
    returns: [
      { type: 'limit', triggerPrice: 101 },
      { status: 'canceled', triggerPrice: undefined },
      { id: '3' },
      { filled: 5, cost: 25, fee: { cost: 0.1, currency: 'BTC' } },
      { id: undefined },
    ],
  },
  'a plain type cannot wait for a trigger': {
    // Without this refusal the sale would be executed at once instead of at 90.
    call: (exchange) => exchange.createOrder('BTC/PHP', 'market', 'sell', 2, undefined, { triggerPrice: 90 }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a stop type must': {
    // A stop type without a trigger price is incomplete and therefore an invalid order.
    call: (exchange) => exchange.createOrder('BTC/PHP', 'stop_loss', 'sell', 2),
    dialogue: {},
    throws: new InvalidOrder(),
  },
  'a stop at the market must not lose a limit': {
    // A `stop_loss` sells at the market once triggered, so the limit of 89 could not be honoured;
    // `stop_loss_limit` is the type that carries a price.
    call: (exchange) => exchange.createOrder('BTC/PHP', 'stop_loss', 'sell', 2, 89, { triggerPrice: 90 }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a cancel prefers the client id': {
    // The order id '1' is not sent when a client id is given.
    call: (exchange) => exchange.cancelOrder('1', undefined, { clientOrderId: 'mine' }),
    dialogue: {
      [signed('DELETE /openapi/v1/order', 'origClientOrderId=mine')]: {
        clientOrderId: 'mine',
        status: 'CANCELED',
      },
    },
    returns: { status: 'canceled' },
  },
  'of orders that share a client id, that of the market is found': {
    // The reply is a list, and its first entry belongs to BTC/PHP. Taking it blindly would report
    // another market's order, so the symbol decides.
    call: (exchange) => exchange.fetchOrder('', 'USDT/PHP', { clientOrderId: 'mine' }),
    dialogue: {
      [signed('GET /openapi/v1/order', 'origClientOrderId=mine')]: [
        { orderId: 1, symbol: 'BTCPHP', status: 'NEW' },
        { orderId: 2, symbol: 'USDTPHP', status: 'EXPIRED' },
      ],
    },
    returns: { id: '2', status: 'expired' },
  },
  'symbols go as a JSON list; the change is a fraction': {
    // Brackets and quotes are percent-encoded while the comma stays plain. The fraction 0.0125 is
    // multiplied by 100 to give 1.25 percent.
    call: (exchange) => exchange.fetchTickers(['BTC/PHP', 'USDT/PHP']),
    dialogue: {
      'GET /openapi/quote/v1/ticker/24hr?symbols=%5B%22BTCPHP%22,%22USDTPHP%22%5D': [
        { symbol: 'BTCPHP', priceChangePercent: '0.0125' },
      ],
    },
    returns: { 'BTC/PHP': { percentage: 1.25 } },
  },
  "a public trade has the taker's side, an own one its own": {
    // The public endpoint is sent no start time, so the trade at 4 is removed afterwards. When the
    // buyer was the maker, the taker sold. The public cost is price times quantity, 2 * 3 = 6, and
    // not the 9 in the reply; the own trade has no price, so there 9 is used.
    call: async (exchange) => [
      await exchange.fetchTrades('BTC/PHP', 5),
      await exchange.fetchMyTrades('BTC/PHP'),
    ],
    dialogue: {
      'GET /openapi/quote/v1/trades?symbol=BTCPHP&limit=1000': [
        { time: 4 },
        { time: 5, isBuyerMaker: true, price: '2', qty: '3', quoteQty: '9' },
      ],
      [signed('GET /openapi/v1/myTrades', 'symbol=BTCPHP')]: [
        { orderId: '1', isBuyer: true, isMaker: true, quoteQty: '9' },
      ],
    },
    returns: [
      [{ side: 'sell', takerOrMaker: undefined, cost: 6 }],
      [{ side: 'buy', takerOrMaker: 'maker', cost: 9 }],
    ],
  },
  'an order that timed out may have been placed': {
    // The error must not say that the order was rejected: a caller who simply repeats it could end
    // up with two orders.
    call: (exchange) => exchange.createOrder('BTC/PHP', 'market', 'sell', 2),
    dialogue: {
      'POST /openapi/v1/order?*': reply({
        status: 400,
        body: { code: -1146, msg: 'Order creation timeout' },
      }),
    },
    throws: new ExchangeNotAvailable(),
  },
  'a cancel of an order that is gone': {
    call: (exchange) => exchange.cancelOrder('7', 'BTC/PHP'),
    dialogue: {
      'DELETE /openapi/v1/order?*': reply({
        status: 400,
        body: { code: -1142, msg: 'Order has been canceled' },
      }),
    },
    throws: new OrderNotFound(),
  },
  'candles reach back from their end': {
    // Without a start, the page begins 999 hours before its end, at 1000 - 999 = 1 hour. With both
    // ends included that makes 1000 candles, exactly the limit.
    call: (exchange) => exchange.fetchOHLCV('BTC/PHP', '1h', undefined, undefined, { until: 1000 * HOUR }),
    dialogue: {
      [candlePage(HOUR, 1000 * HOUR)]: [],
    },
  },
  'pages of candles leave no gap, wherever they start': {
    // The first page ends 1 ms short of 1000 hours, so it spans at most 1000 opening times even
    // when the start is not on a full hour. The next page begins at that same millisecond, leaving
    // nothing between them, and the last one ends at `now`.
    call: (exchange) =>
      exchange.fetchOHLCV('BTC/PHP', '1h', now - 1500 * HOUR, undefined, { paginate: true }),
    dialogue: {
      [candlePage(now - 1500 * HOUR, now - 500 * HOUR - 1)]: [],
      [candlePage(now - 500 * HOUR - 1, now)]: [],
    },
  },
  'own trades come a day at a time': {
    // Each page spans at most 24 hours. The first begins 1 ms before the requested time and ends
    // at `now - 6 * HOUR - 1`; the second begins 1 ms before that end, so the pages overlap
    // slightly instead of leaving a gap.
    call: (exchange) => exchange.fetchMyTrades('BTC/PHP', now - 30 * HOUR, undefined, { paginate: true }),
    dialogue: {
      [tradePage(now - 30 * HOUR - 1, now - 6 * HOUR - 1)]: [{ id: '1', time: now - 29 * HOUR }],
      [tradePage(now - 6 * HOUR - 2, now)]: [{ id: '2', time: now - HOUR }],
    },
    returns: [{ id: '1' }, { id: '2' }],
  },
  'the time of a withdrawal may be a text': {
    // A text without a time zone is read as UTC. The entry w1 is two hours old and lies before the
    // start of one hour ago, so it is dropped.
    call: (exchange) => exchange.fetchWithdrawals('USDT', now - HOUR),
    dialogue: {
      'GET /openapi/wallet/v1/withdraw/history?*': [
        { id: 'w2', applyTime: '2025-01-02 03:00:00' },
        { id: 'w1', applyTime: now - 2 * HOUR },
      ],
    },
    returns: [{ id: 'w2', datetime: '2025-01-02T03:00:00.000Z' }],
  },
  'a withdrawal names its network': {
    // The unified name TRC20 is translated to the exchange's TRX before the query is signed.
    call: (exchange) => exchange.withdraw('USDT', 5, 'Tabc', undefined, { network: 'TRC20' }),
    dialogue: {
      [signed('POST /openapi/wallet/v1/withdraw/apply', 'coin=USDT&amount=5&network=TRX&address=Tabc')]: {
        id: 'w1',
      },
    },
    returns: { id: 'w1', type: 'withdrawal', currency: 'USDT' },
  },
  'an address tells the network that was asked for': {
    // The reply holds only an address, so the network of the result comes from the request.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'TRC20' }),
    dialogue: {
      [signed('GET /openapi/wallet/v1/deposit/address', 'coin=USDT&network=TRX')]: { address: 'Tabc' },
    },
    returns: { address: 'Tabc', network: 'TRC20' },
  },
  'a withdrawal needs one': {
    call: (exchange) => exchange.withdraw('USDT', 5, 'Tabc'),
    dialogue: {},
    throws: new BadRequest('coinsph withdraw() require network parameter'),
  },
  'it carries a tag, which is no id of the withdrawal': {
    // The tag has its own field, `addressTag`, separate from the caller's `withdrawOrderId`. XRP
    // needs no translation.
    call: (exchange) => exchange.withdraw('USDT', 5, 'rabc', '77', { network: 'XRP', withdrawOrderId: 'w7' }),
    dialogue: {
      [signed(
        'POST /openapi/wallet/v1/withdraw/apply',
        'coin=USDT&amount=5&network=XRP&address=rabc&addressTag=77&withdrawOrderId=w7',
      )]: { id: 'w1' },
    },
  },
  "an error's text counts before its code": {
    // The text names the failed price filter, which is more specific than the code, so the caller
    // learns that the order is invalid.
    call: (exchange) => exchange.fetchOpenOrders(),
    dialogue: {
      'GET /openapi/v1/openOrders?*': reply({
        status: 400,
        body: { code: -1100, msg: 'Filter failure: PRICE_FILTER' },
      }),
    },
    throws: new InvalidOrder(),
  },
});

// The limits are tested on both sides: 20 symbols cost 1 and 21 cost 20, a depth of 100 costs 1
// and 101 costs 5. A symbol that is present but undefined counts as not given, since such a
// request covers all markets.
test.each([
  ['openapi/quote/v1/ticker/24hr', {}, 40],
  ['openapi/quote/v1/ticker/24hr', { symbol: 'BTCPHP' }, 1],
  ['openapi/quote/v1/ticker/24hr', { symbols: Array(20).fill('BTCPHP') }, 1],
  ['openapi/quote/v1/ticker/24hr', { symbols: Array(21).fill('BTCPHP') }, 20],
  ['openapi/quote/v1/ticker/price', { symbol: undefined }, 2],
  ['openapi/quote/v1/depth', { limit: 100 }, 1],
  ['openapi/quote/v1/depth', { limit: 101 }, 5],
] as const)('the cost of %s follows what is asked for (%#)', (path, params, cost) => {
  // The endpoint's own cost settings are read from the `api` table, so the row checks those
  // numbers together with the method that chooses among them.
  expect(new coinsph().calculateRateLimiterCost('public', 'GET', path, params, api.public.get[path])).toBe(
    cost,
  );
});
