/*
 * Runs the btcturk adapter against scripted HTTP replies and checks its requests, results and
 * errors. The first run builds a market from a reply; the others start with BTC/TRY in place.
 * Where one call sends several orders to the same route, `inTurn` supplies the replies in
 * sequence, and the entry's own `body` describes the last request. Times are milliseconds towards
 * the caller but seconds in the candle routes.
 */
import { createHmac } from 'node:crypto';
import {
  ArgumentsRequired,
  BadRequest,
  ExchangeError,
  InsufficientFunds,
  NotSupported,
  RateLimitExceeded,
} from '../../../marlix/base/errors.ts';
import { btcturk } from '../../../marlix/exchanges/btcturk.ts';
import { inTurn, now, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: Buffer.from('secret').toString('base64') };
const markets = [{ id: 'BTCTRY', symbol: 'BTC/TRY' }];
const seconds = Math.floor(now / 1000);
const candles = 'GET /v1/klines/history?symbol=BTCTRY&resolution=60';

testAdapter(btcturk, credentials, undefined, {
  'the limits of a market stand in its price filter': {
    // Scales count decimals, so 8 gives a step of 1e-8 and 0 gives a step of 1, not a missing
    // precision. The filter has to be found by its `filterType`, as others in the list carry no
    // limits.
    call: (exchange) => exchange.loadMarkets(),
    dialogue: {
      'GET /api/v2/server/exchangeinfo': {
        code: 0,
        data: {
          symbols: [
            {
              name: 'BTCTRY',
              numerator: 'BTC',
              denominator: 'TRY',
              status: 'TRADING',
              numeratorScale: 8,
              denominatorScale: 0,
              filters: [
                { filterType: 'PRICE_FILTER', maxPrice: '900', minExchangeValue: '99.91' },
                { filterType: 'OTHER' },
              ],
            },
          ],
        },
      },
    },
    returns: {
      'BTC/TRY': {
        active: true,
        precision: { amount: 1e-8, price: 1 },
        limits: { price: { max: 900 }, cost: { min: 99.91 } },
      },
    },
  },
});

testAdapter(btcturk, credentials, markets, {
  'only the key and the time are signed': {
    // Neither path nor body enters the signature: the decoded secret signs just the key followed
    // by the same time that goes out in `x-stamp`.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      'GET /api/v1/users/balances': { data: [{ asset: 'BTC', balance: '3', free: '2', locked: '1' }] },
    },
    headers: {
      'x-pck': 'key',
      'x-stamp': `${now}`,
      'x-signature': createHmac('sha256', 'secret').update(`key${now}`).digest('base64'),
    },
    returns: { BTC: { free: 2, used: 1, total: 3 } },
  },
  'the side of an order is its type here, and its type its method': {
    // A sell comes back with the quantity -2, so the sign is dropped from the amount. The price of
    // 100 is not sent for a market order.
    call: (exchange) => exchange.createOrder('BTC/TRY', 'market', 'sell', 2, 100, { clientOrderId: 'c1' }),
    dialogue: {
      'POST /api/v1/order': {
        code: 'SUCCESS',
        data: { id: 7, type: 'sell', method: 'market', quantity: '-2' },
      },
    },
    body: {
      orderType: 'sell',
      orderMethod: 'market',
      pairSymbol: 'BTCTRY',
      quantity: '2',
      newOrderClientId: 'c1',
    },
    returns: { id: '7', side: 'sell', type: 'market', amount: 2 },
  },
  'a market buy names what it spends': {
    // The quantity of a market buy is in TRY: 2 * 100 = 200, while an explicit `cost` of 300 takes
    // precedence. For the same reason the 200 in the reply must not be returned as an amount of
    // BTC, which is left undefined.
    call: async (exchange) => [
      await exchange.createOrder('BTC/TRY', 'market', 'buy', 2, 100),
      await exchange.createOrder('BTC/TRY', 'market', 'buy', 2, undefined, { cost: 300 }),
    ],
    dialogue: {
      'POST /api/v1/order': inTurn(
        reply({
          expects: { body: /"quantity":"200"/ },
          body: { data: { id: 7, type: 'Buy', method: 'Market', quantity: '200' } },
        }),
        reply({
          expects: { body: /"quantity":"300"/ },
          body: { data: { id: 8, type: 'Buy', method: 'Market', quantity: '300' } },
        }),
      ),
    },
    returns: [{ id: '7', amount: undefined }, { id: '8' }],
  },
  "the exchange's own stops name what they wait for": {
    // `triggerPrice` and `stopPrice` both end up as `stopPrice` on the wire. A stopMarket order
    // sends that alone, without a `price`.
    call: async (exchange) => [
      await exchange.createOrder('BTC/TRY', 'stopLimit', 'buy', 2, 100, { triggerPrice: 99 }),
      await exchange.createOrder('BTC/TRY', 'stopMarket', 'sell', 2, undefined, {
        stopPrice: 95,
        clientOrderId: 'c1',
      }),
    ],
    dialogue: {
      'POST /api/v1/order': inTurn(
        reply({ expects: { body: /"price":"100","stopPrice":"99"/ }, body: { data: { id: 7 } } }),
        { data: { id: 8 } },
      ),
    },
    body: {
      orderType: 'sell',
      orderMethod: 'stopMarket',
      pairSymbol: 'BTCTRY',
      quantity: '2',
      stopPrice: '95',
      newOrderClientId: 'c1',
    },
    returns: [{ id: '7' }, { id: '8' }],
  },
  'stops that cannot be placed do not cost the order that they were to replace': {
    // Editing replaces an order, so the new one must be checked before the old one is given up;
    // the empty dialogue leaves no room for a cancel. In turn the cases lack a trigger, lack a
    // price, add a price to a stopMarket, buy with a stopMarket, and put a stop on a plain limit
    // order. Each error is caught as its class, so one rejection does not hide the rest.
    call: (exchange) =>
      Promise.all(
        (
          [
            ['stopLimit', 'sell', 100, {}],
            ['stopLimit', 'sell', undefined, { stopPrice: 95 }],
            ['stopMarket', 'sell', 100, { stopPrice: 95 }],
            ['stopMarket', 'buy', undefined, { stopPrice: 95 }],
            ['limit', 'sell', 100, { stopPrice: 95 }],
          ] as const
        ).map(([type, side, price, params]) =>
          exchange
            .editOrder('7', 'BTC/TRY', type, side, 2, price, params)
            .catch((error) => error.constructor),
        ),
      ),
    dialogue: {},
    returns: [ArgumentsRequired, ArgumentsRequired, NotSupported, NotSupported, NotSupported],
  },
  'own trades of a market that is no longer listed do not pass for those of another': {
    // Records 1 and 3 belong to unknown pairs, named in two different ways, and must be dropped
    // rather than labelled with the requested symbol. Fee and tax are added without their signs:
    // 0.5 + 0.1 = 0.6.
    call: (exchange) => exchange.fetchMyTrades('BTC/TRY'),
    dialogue: {
      'GET /api/v1/users/transactions/trade': {
        data: [
          { id: 1, pair: 'OLDTRY', amount: '5' },
          {
            id: 2,
            numeratorSymbol: 'BTC',
            denominatorSymbol: 'TRY',
            orderType: 'sell',
            amount: '-2',
            fee: '-0.5',
            tax: '-0.1',
          },
          { id: 3, numeratorSymbol: 'OLD', denominatorSymbol: 'TRY', amount: '5' },
        ],
      },
    },
    returns: [{ id: '2', symbol: 'BTC/TRY', amount: 2, fee: { cost: 0.6, currency: 'TRY' } }],
  },
  'open orders write their market, side and type in their own way': {
    call: (exchange) => exchange.fetchOpenOrders(),
    dialogue: {
      'GET /api/v1/openOrders': {
        data: { bids: [], asks: [{ id: 4, pairsymbol: 'BTCTRY', type: 'Sell', method: 'Limit' }] },
      },
    },
    returns: [{ id: '4', symbol: 'BTC/TRY', side: 'sell', type: 'limit' }],
  },
  'the newest candles come as one list for each value': {
    // With both ends included, 99 hours between them make 100 hourly candles. The entries at the
    // same index of the six lists form one candle, its time goes from 3600 seconds to 3600000
    // milliseconds, and the rows are sorted oldest first.
    call: (exchange) => exchange.fetchOHLCV('BTC/TRY'),
    dialogue: {
      [`${candles}&to=${seconds}&from=${seconds - 99 * 3600}`]: {
        t: [7200, 3600],
        o: [2, 1],
        h: [5, 4],
        l: [1, 0.5],
        c: [3, 2],
        v: [8, 7],
      },
    },
    returns: [
      [3600000, 1, 4, 0.5, 2, 7],
      [7200000, 2, 5, 1, 3, 8],
    ],
  },
  'candles since a time reach as far as the limit, else until the end that was asked for': {
    // The limit of 20000 is cut to 11000 candles, so the end lies 10999 hours after the start at
    // second 1. Without a limit the end is `until` in seconds, 9000000. An empty reply counts as
    // no candles, not as an error.
    call: async (exchange) => {
      await exchange.fetchOHLCV('BTC/TRY', '1h', 1000, 20000);
      await exchange.fetchOHLCV('BTC/TRY', '1h', 1000, undefined, { until: 9_000_000_000 });
    },
    dialogue: { [`${candles}&to=${1 + 10999 * 3600}&from=1`]: {}, [`${candles}&to=9000000&from=1`]: {} },
  },
  'years cannot be counted back': {
    // Even without a limit from the caller a start has to be counted back from now, which needs a
    // timeframe of fixed length, so this fails before any request.
    call: (exchange) => exchange.fetchOHLCV('BTC/TRY', '1y'),
    dialogue: {},
    throws: new BadRequest('btcturk fetchOHLCV () does not accept a limit parameter when timeframe == "1y"'),
  },
  'a known message raises whatever its code': {
    // The code 0 also accompanies successful replies, so the message has to be looked up on its
    // own.
    call: (exchange) => exchange.createOrder('BTC/TRY', 'limit', 'buy', 2, 100),
    dialogue: { 'POST /api/v1/order': { code: 0, message: 'FAILED_ORDER_WITH_OPEN_ORDERS' } },
    throws: new InsufficientFunds('btcturk FAILED_ORDER_WITH_OPEN_ORDERS'),
  },
  'too many requests are told by the status': {
    // The status of 429 decides the class here, ahead of the code 502 in the body.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'GET /api/v1/users/balances': reply({ status: 429, body: { code: 502, message: 'NO' } }) },
    throws: new RateLimitExceeded(),
  },
  'a cancel without success was refused, also without a code': {
    // Here `success: false` must be enough, because a code of 0 would otherwise pass as a
    // completed cancel.
    call: (exchange) => exchange.cancelOrder('7'),
    dialogue: { 'DELETE /api/v1/order?id=7': { success: false, message: 'NO', code: 0, data: null } },
    throws: new ExchangeError('btcturk NO'),
  },
  'so does any code but that of success': {
    // This reply has no `success` field at all, so the code 1037 alone marks the refusal.
    call: (exchange) => exchange.cancelOrder('7'),
    dialogue: { 'DELETE /api/v1/order?id=7': { code: 1037, message: 'NO_SUCH' } },
    throws: new ExchangeError('btcturk NO_SUCH'),
  },
});
