/*
 * Runs the adapter against scripted dialogues: each case names a call, the requests with their
 * answers, and the result or error it should give. Where a case lists a body or headers, those of
 * the request are compared as well. The first group starts without markets, so the call has to
 * load them; the second gets one pair and can script its own request alone. Expected signatures
 * are computed here from the same key, secret and time.
 */
import { createHash, createHmac } from 'node:crypto';
import {
  ArgumentsRequired,
  ExchangeError,
  InsufficientFunds,
  InvalidOrder,
  OrderNotFound,
} from '../../../marlix/base/errors.ts';
import { novadax } from '../../../marlix/exchanges/novadax/index.ts';
import { now, testAdapter } from '../harness.ts';

/**
 * The secret is repeated in signed(), so both must change together.
 */
const credentials = { apiKey: 'key', secret: 'secret' };
const markets = [{ id: 'BTC_BRL', symbol: 'BTC/BRL' }];
const ok = (data: unknown) => ({ code: 'A10000', data, message: 'Success' });
/**
 * The time is joined on as the last line, after the method, the path and a third line that is the
 * query or the digest of the body.
 */
const signed = (...lines: string[]) => ({
  'x-nova-access-key': 'key',
  'x-nova-timestamp': String(now),
  'x-nova-signature': createHmac('sha256', 'secret')
    .update([...lines, now].join('\n'))
    .digest('hex'),
});
/**
 * This endpoint takes whole seconds, while now counts milliseconds.
 */
const second = Math.floor(now / 1000);
/** Those of 3000 minutes. */
const candlesFrom = (from: number) =>
  `GET /v1/market/kline/history?symbol=BTC_BRL&unit=ONE_MIN&from=${from}&to=${from + 180_000}`;
/**
 * The commas stay encoded in the signed text too, so one constant serves both the address and the
 * signature.
 */
const closed = 'FILLED%2CCANCELED%2CREJECTED%2CPARTIAL_CANCELED%2CPARTIAL_REJECTED';
const placed = { 'POST /v1/orders/create': ok({ id: '7' }) };
/**
 * Kept as text because the digest covers these exact characters; another order of fields would
 * give another signature.
 */
const orderBody =
  '{"symbol":"BTC_BRL","side":"BUY","operator":"LTE","stopPrice":"9","price":"10.13","amount":"2","type":"STOP_LIMIT"}';

testAdapter(novadax, credentials, undefined, {
  'markets and a balance; an empty query is signed as an empty line': {
    // The spread reads the markets after the await, when fetchBalance has loaded them. A count of
    // decimals becomes a step: 4 gives 0.0001.
    call: async (exchange) => ({ balance: await exchange.fetchBalance(), ...exchange.markets }),
    dialogue: {
      'GET https://api.novadax.com/v1/common/symbols': ok([
        {
          symbol: 'BTC_BRL',
          baseCurrency: 'BTC',
          quoteCurrency: 'BRL',
          status: 'ONLINE',
          amountPrecision: 4,
          pricePrecision: 5,
          valuePrecision: 2,
          minOrderValue: '25',
        },
      ]),
      'GET /v1/account/getBalance': ok([{ currency: 'BTC', balance: '3', available: '2', hold: '1' }]),
    },
    headers: signed('GET', '/v1/account/getBalance', ''),
    returns: {
      'BTC/BRL': {
        active: true,
        precision: { amount: 0.0001, price: 0.00001, cost: 0.01 },
        limits: { cost: { min: 25 } },
      },
      balance: { BTC: { free: 2, used: 1, total: 3 } },
    },
  },
});

testAdapter(novadax, credentials, markets, {
  'a buy with a trigger waits for the fall that was asked for; a body is signed by its digest': {
    // LTE is sent as given, and 10.126 goes out rounded to 10.13.
    call: (exchange) =>
      exchange.createOrder('BTC/BRL', 'limit', 'buy', 2, 10.126, { triggerPrice: 9, operator: 'LTE' }),
    dialogue: placed,
    body: orderBody,
    headers: signed('POST', '/v1/orders/create', createHash('md5').update(orderBody).digest('hex')),
    returns: { id: '7', symbol: 'BTC/BRL' },
  },
  'a direction may say so too, and a market buy names what it spends': {
    // Two at 10.129 cost 20.258, which is cut to 20.25 and not rounded up to 20.26. Ascending
    // becomes GTE.
    call: (exchange) =>
      exchange.createOrder('BTC/BRL', 'market', 'buy', 2, 10.129, {
        stopPrice: 9,
        triggerDirection: 'ascending',
      }),
    dialogue: placed,
    body: {
      symbol: 'BTC_BRL',
      side: 'BUY',
      operator: 'GTE',
      stopPrice: '9',
      value: '20.25',
      type: 'STOP_MARKET',
    },
  },
  'a trigger without a direction might fill at once': {
    // The empty dialogue leaves no room for a request: the refusal comes first.
    call: (exchange) => exchange.createOrder('BTC/BRL', 'limit', 'sell', 2, 89, { triggerPrice: 90 }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'an unknown direction': {
    call: (exchange) =>
      exchange.createOrder('BTC/BRL', 'market', 'sell', 2, undefined, {
        stopPrice: 9,
        triggerDirection: 'left',
      }),
    dialogue: {},
    throws: new InvalidOrder(),
  },
  'a type that waits needs a trigger': {
    // An empty stopPrice counts as missing.
    call: (exchange) =>
      exchange.createOrder('BTC/BRL', 'stop_market', 'sell', 2, undefined, { stopPrice: '' }),
    dialogue: {},
    throws: new ArgumentsRequired(
      'novadax createOrder() requires a stopPrice parameter for STOP_MARKET orders',
    ),
  },
  'a query is signed in sorted order; an order that ended after a partial fill is a closed one': {
    // The address keeps symbol first, while the signed text is sorted by name. The cost is the
    // filled 20, not the ordered 21, and 20 / 2 gives the average of 10.
    call: (exchange) => exchange.fetchClosedOrders('BTC/BRL', undefined, 10),
    dialogue: {
      [`GET /v1/orders/list?symbol=BTC_BRL&limit=10&status=${closed}`]: ok([
        { id: '7', symbol: 'BTC_BRL', status: 'FILLED', value: '21', filledValue: '20', filledAmount: '2' },
        { id: '8', symbol: 'BTC_BRL', status: 'PARTIAL_CANCELED' },
        { id: '9', symbol: 'BTC_BRL', status: 'PARTIAL_REJECTED' },
      ]),
    },
    headers: signed('GET', '/v1/orders/list', `limit=10&status=${closed}&symbol=BTC_BRL`),
    returns: [{ status: 'closed', cost: 20, average: 10 }, { status: 'canceled' }, { status: 'canceled' }],
  },
  'candles come page by page': {
    // The first page covers 4000 to 1000 minutes ago. It is empty, yet the second is still asked
    // for, so an empty page does not end the walk.
    call: (exchange) =>
      exchange.fetchOHLCV('BTC/BRL', '1m', now - 4000 * 60_000, undefined, { paginate: true }),
    dialogue: {
      [candlesFrom(second - 4000 * 60)]: ok([]),
      [candlesFrom(second - 1000 * 60)]: ok([]),
    },
    returns: [],
  },
  'a transfer to the main account names the other one, and its amount is not rounded': {
    // Seen from the main account the money comes in, so the type is master-transfer-in and subId
    // is the sender.
    call: (exchange) => exchange.transfer('BRL', 1.006, 'CA1', 'main'),
    dialogue: { 'POST /v1/account/subs/transfer': ok(40) },
    body: { transferAmount: '1.006', currency: 'BRL', subId: 'CA1', transferType: 'master-transfer-in' },
    returns: { id: '40', status: 'ok', amount: 1.006, fromAccount: 'CA1', toAccount: 'main' },
  },
  'sub-accounts cannot pay each other': {
    call: (exchange) => exchange.transfer('BRL', 1, 'CA1', 'CA2'),
    dialogue: {},
    throws: new ExchangeError(),
  },
  'the amount of a withdrawal is not rounded': {
    // JavaScript prints this number as 1.6e-8, so it has to be written out in plain decimals.
    call: (exchange) => exchange.withdraw('BTC', 0.000000016, '1abc', '77', { network: 'Lightning' }),
    dialogue: { 'POST /v1/account/withdraw/coin': ok('DR1') },
    body: { code: 'BTC', amount: '0.000000016', wallet: '1abc', tag: '77', chainAlias: 'Lightning' },
    returns: { id: 'DR1', currency: 'BTC', status: undefined },
  },
  'the state of a withdrawal may begin with a count': {
    call: (exchange) => exchange.fetchWithdrawals('BTC'),
    dialogue: {
      'GET /v1/wallet/query/deposit-withdraw?currency=BTC&direct=desc&type=coin_out': ok([
        { id: 'DR1', type: 'COIN_OUT', currency: 'BTC', state: '1/12 confirming' },
      ]),
    },
    returns: [{ type: 'withdrawal', status: 'pending' }],
  },
  'an error is known by its code': {
    // The message carries the whole answer after the name of the exchange.
    call: (exchange) => exchange.createOrder('BTC/BRL', 'market', 'sell', 2),
    dialogue: { 'POST /v1/orders/create': { code: 'A30007' } },
    throws: new InsufficientFunds('novadax {"code":"A30007"}'),
  },
  'a cancel that the exchange did not do': {
    // The code reports success here, so result has to be read as well.
    call: (exchange) => exchange.cancelOrder('7'),
    dialogue: { 'POST /v1/orders/cancel': ok({ result: false }) },
    throws: new ExchangeError(),
  },
  'an order that is closed already cannot be cancelled any more': {
    call: (exchange) => exchange.cancelOrder('7'),
    dialogue: { 'POST /v1/orders/cancel': { code: 'A30008', message: 'Order was closed' } },
    throws: new OrderNotFound(),
  },
  'an answer without a code is no success': {
    call: (exchange) => exchange.cancelOrder('7'),
    dialogue: { 'POST /v1/orders/cancel': { data: {} } },
    throws: new ExchangeError(),
  },
});
