/*
 * Tests how signed requests are built, addressed, spaced out and repeated, and which error class a
 * refusal becomes. The tables for testAdapter pair a call with a dialogue of requests and answers,
 * and often with the result or error it must end in. The tests between those tables work on bare
 * instances and replace fetch or throttle, or call handleErrors directly, to see cost, time and
 * error class. Signatures are worked out here a second time from the plain query, so a changed
 * field order or encoding makes the addresses differ.
 */
import { createHmac, generateKeyPairSync, sign } from 'node:crypto';
import { expect, test, vi } from 'vitest';
import * as errors from '../../../../marlix/base/errors.ts';
import { binance } from '../../../../marlix/exchanges/binance/index.ts';
import { binancecoinm } from '../../../../marlix/exchanges/binancecoinm.ts';
import { binanceus } from '../../../../marlix/exchanges/binanceus.ts';
import { binanceusdm } from '../../../../marlix/exchanges/binanceusdm.ts';
import { inTurn, now, reply, testAdapter } from '../../harness.ts';
import { credentials, linear, markets, signed, spot } from './samples.ts';

/**
 * The signature covers the query exactly as written, escapes included, and follows it as the last
 * field. The literal secret must stay equal to the one in credentials.
 */
const withHmac = (query: string) =>
  `${query}&signature=${createHmac('sha256', 'secret').update(query).digest('hex')}`;

/**
 * The shortest signed query: no fields of its own, just the time and the default window.
 */
const accountQuery = `timestamp=${now}&recvWindow=10000`;

/**
 * Makes a fresh key, signs the account query with it and puts the base64 signature, escaped for an
 * address, into the expected request. This works because RSA with Node's default padding and
 * Ed25519 both give the same signature for the same key and text; a randomised scheme could not be
 * compared this way.
 */
function signedByKeyFile(type: 'rsa' | 'ed25519', lineEnd: string) {
  const { privateKey } =
    type === 'rsa' ? generateKeyPairSync(type, { modulusLength: 2048 }) : generateKeyPairSync(type);
  // Ed25519 does its own hashing, so Node takes null here instead of the name of a digest.
  const signature = sign(type === 'rsa' ? 'sha256' : null, Buffer.from(accountQuery), privateKey);
  return {
    settings: {
      secret: String(privateKey.export({ type: 'pkcs8', format: 'pem' })).replaceAll('\n', lineEnd),
    },
    call: (exchange: binance) => exchange.privateGetAccount(),
    dialogue: {
      [`GET /api/v3/account?${accountQuery}&signature=${encodeURIComponent(signature.toString('base64'))}`]:
        {},
    },
  };
}

const refusal = (code: number, msg = 'No.') => reply({ status: 400, body: { code, msg } });

testAdapter(binance, credentials, markets, {
  'a query is signed with the time first and its window last, unless the caller places that': {
    // The first call gets the default window appended after its fields, and its slash becomes %2F.
    // In the second, the caller's recvWindow of 5000 stays where the caller put it, before
    // omitZeroBalances, and no second window follows.
    call: async (exchange) => {
      await exchange.privateGetOrder({ symbol: 'BTCUSDT', origClientOrderId: 'a/b' });
      await exchange.privateGetAccount({ recvWindow: 5000, omitZeroBalances: true });
    },
    dialogue: {
      [`GET https://api.binance.com/api/v3/order?${withHmac(`timestamp=${now}&symbol=BTCUSDT&origClientOrderId=a%2Fb&recvWindow=10000`)}`]:
        {},
      [`GET /api/v3/account?${withHmac(`timestamp=${now}&recvWindow=5000&omitZeroBalances=true`)}`]: {},
    },
    headers: { 'x-mbx-apikey': 'key' },
  },
  'an RSA key signs': signedByKeyFile('rsa', '\n'),
  'an Ed25519 key signs': signedByKeyFile('ed25519', '\n'),
  'also when its lines end as on Windows': signedByKeyFile('ed25519', '\r\n'),
  'a withdrawal is signed unencoded, but its tag cannot add a field': {
    // In the tag, the ampersand becomes %26, plus %2B, hash %23, percent %25 and the space %20,
    // while the equals sign stays. A raw ampersand would start a second address field. The colon
    // in T:1x also stays, and TRC20 goes out as TRX.
    call: (exchange) => exchange.withdraw('USDT', 10, 'T:1x', 'a&address=evil+#% é', { network: 'TRC20' }),
    dialogue: { 'POST /sapi/v1/capital/withdraw/apply': { id: 'w1' } },
    body: withHmac(
      `timestamp=${now}&coin=USDT&address=T:1x&addressTag=a%26address=evil%2B%23%25%20%C3%A9&network=TRX&amount=10&recvWindow=10000`,
    ),
    returns: { id: 'w1', currency: 'USDT' },
  },
  'an unencoded address is signed as it travels': {
    // The letter ä and the space are escaped but the @ is not, and the signature is taken over
    // that same text. Signing one form and sending another would give a signature that does not
    // match.
    call: (exchange) => exchange.sapiGetSubAccountList({ email: 'ä b@c.de' }),
    dialogue: {
      [`GET /sapi/v1/sub-account/list?${withHmac(`timestamp=${now}&email=%C3%A4%20b@c.de&recvWindow=10000`)}`]:
        {},
    },
  },
  'dust repeats its key, and the key of a stream is not signed': {
    // The list becomes asset=A&asset=B under one repeated key. The second request has the body
    // listenKey=k and nothing else, with no time or signature, though the API key still goes in
    // the header.
    call: async (exchange) => {
      await exchange.sapiPostAssetDust({ asset: ['A', 'B'] });
      await exchange.fapiPrivatePutListenKey({ listenKey: 'k' });
    },
    dialogue: {
      'POST /sapi/v1/asset/dust': reply({ expects: { body: /&asset=A&asset=B&/ }, body: {} }),
      'PUT https://fapi.binance.com/fapi/v1/listenKey': {},
    },
    body: 'listenKey=k',
    headers: { 'x-mbx-apikey': 'key' },
  },
  'a repeated order keeps the id that signing gave it': {
    settings: { options: { broker: { spot: 'x-ME' } } },
    // The first answer is a 503 and one retry is allowed, so two bodies are recorded. They must be
    // identical, id included: with a new id for the retry, the exchange could take it for a second
    // order.
    call: async (exchange) => {
      const bodies: string[] = [];
      exchange.setLastRequest = ({ body }) => void bodies.push(body);
      await exchange.privatePostOrder({ symbol: 'BTCUSDT', maxRetriesOnFailure: 1 });
      return bodies.length === 2 && bodies[0] === bodies[1];
    },
    dialogue: { 'POST /api/v3/order': inTurn(reply({ status: 503 }), {}) },
    body: /&newClientOrderId=x-ME[0-9a-f]{22}&/,
    returns: true,
  },
  'the sandbox takes no signed futures request': {
    settings: { sandbox: true },
    // The dialogue is empty, so the refusal has to come before a request is sent.
    call: (exchange) => exchange.fetchOpenOrders(linear),
    dialogue: {},
    throws: new errors.NotSupported(),
  },
  'demo trading has hosts of its own, and no wallet': {
    // The order of the calls matters: the open orders must first get through to the demo host,
    // because the deposits then end the call with an error.
    call: async (exchange) => {
      exchange.enableDemoTrading(true);
      await exchange.fetchOpenOrders(linear);
      await exchange.fetchDeposits();
    },
    dialogue: { [signed('GET https://demo-fapi.binance.com/fapi/v1/openOrders', 'symbol=BTCUSDT')]: [] },
    throws: new errors.NotSupported('binance does not have a testnet/sandbox URL for sapi endpoints'),
  },
  'the option for demo trading leads a new instance there': {
    settings: { options: { enableDemoTrading: true } },
    // The same host as in the case above, reached through the option alone, without a call to
    // enableDemoTrading.
    call: (exchange) => exchange.fetchOpenOrders(linear),
    dialogue: { [signed('GET https://demo-fapi.binance.com/fapi/v1/openOrders', 'symbol=BTCUSDT')]: [] },
  },
  'an order does not wait for the payments of fiat money': {
    settings: { enableRateLimit: true },
    // The clock is read after the fiat request has finished, so just the delay of the order itself
    // is measured. If both drew on one allowance, the order could inherit the wait that the fiat
    // request caused; from 10,000 ms on the result is false.
    call: async (exchange) => {
      await exchange.fetchDeposits(undefined, undefined, undefined, { fiat: true });
      const start = performance.now();
      await exchange.createOrder(spot, 'limit', 'buy', 1, 100);
      return performance.now() - start < 10_000;
    },
    dialogue: {
      [signed('GET /sapi/v1/fiat/orders', 'transactionType=0')]: { data: [] },
      'POST /api/v3/order': { symbol: 'BTCUSDT', orderId: 1 },
    },
    returns: true,
  },
  'behind a proxy the table of the service still holds': {
    settings: { proxyUrl: 'https://proxy.test/' },
    // The real address sits escaped inside that of the proxy. The code -2019 must still be looked
    // up as one of the futures service, which fails if the service is recognised by the start of
    // the address.
    call: (exchange) => exchange.fapiPrivateGetOrder({ symbol: 'BTCUSDT' }),
    dialogue: { 'GET https://proxy.test/https%3A%2F%2Ffapi.binance.com*': refusal(-2019) },
    throws: new errors.InsufficientFunds(),
  },
  'a key that is rejected after it has worked counts as banned': {
    // Errors are turned into their class names so that three outcomes fit in one list. The same
    // code -2015 is read in two ways: before a success it means a bad key, after one it means a
    // ban. The calls must therefore run one after the other.
    call: async (exchange) => {
      const ask = () => exchange.fetchOpenOrders(spot).catch((error) => error.constructor.name);
      return [await ask(), await ask(), await ask()];
    },
    dialogue: { 'GET /api/v3/openOrders?*': inTurn(refusal(-2015), [], refusal(-2015)) },
    returns: ['AuthenticationError', [], 'DDoSProtection'],
  },
});

// The class depends on more than the code. The code -1004 gives four different classes for four
// services. A known text wins over its code: -2010 becomes DuplicateOrderId or MarketClosed. For
// -2021 and -2022 the code of the failed half inside data decides, so -1121 there gives BadSymbol.
// Status 200 can still carry a failure, and the last row, a success, must raise nothing.
test.each([
  ['api.binance.com/sapi/v1', 400, { code: -1004 }, errors.OperationFailed],
  ['eapi.binance.com/eapi/v1', 400, { code: -1004 }, errors.ExchangeError],
  ['papi.binance.com/papi/v1', 400, { code: -1004 }, errors.BadRequest],
  ['fapi.binance.com/fapi/v1', 400, { code: -1004 }, errors.OperationRejected],
  ['eapi.binance.com/eapi/v1', 408, { code: -1007 }, errors.RequestTimeout],
  ['api.binance.com/api/v3', 400, { code: -2010, msg: 'Duplicate order sent.' }, errors.DuplicateOrderId],
  ['api.binance.com/api/v3', 400, { code: -1010, msg: 'IcebergQty exceeds QTY.' }, errors.InvalidOrder],
  ['api.binance.com/api/v3', 400, { code: -1010 }, errors.OperationFailed],
  ['testnet.binancefuture.com/dapi/v1', 400, { code: -1109 }, errors.AuthenticationError],
  ['api.binance.com/api/v3', 400, { code: -2010, msg: 'Market is closed.' }, errors.MarketClosed],
  ['api.binance.com/api/v3', 400, { code: -1013, msg: 'Filter failure: LOT_SIZE' }, errors.InvalidOrder],
  [
    'api.binance.com/api/v3',
    409,
    { code: -2021, data: { cancelResponse: { orderId: 1 }, newOrderResponse: { code: -1121 } } },
    errors.BadSymbol,
  ],
  [
    'api.binance.com/api/v3',
    400,
    { code: -2022, data: { cancelResponse: { code: -2011 }, newOrderResponse: null } },
    errors.OrderNotFound,
  ],
  ['api.binance.com/api/v3', 418, {}, errors.DDoSProtection],
  ['api.binance.com/sapi/v1', 200, { success: false, msg: '{"code":-1021}' }, errors.InvalidNonce],
  ['api.binance.com/sapi/v1', 200, { success: false }, errors.ExchangeError],
  ['fapi.binance.com/fapi/v1', 200, [{ code: -2019 }], errors.InsufficientFunds],
  ['api.binance.com/sapi/v1', 200, { code: '000000', success: true }, undefined],
])('%s answers %i with %j', (base, status, answer, ErrorClass) => {
  let error: unknown;
  try {
    new binance().handleErrors(status, '', `https://${base}/x`, 'GET', {}, JSON.stringify(answer), answer);
  } catch (raised) {
    error = raised;
  }
  // When nothing was raised, error is undefined and so is its constructor, which matches the last
  // row. Comparing constructors also rejects a subclass or parent of the expected class.
  expect(error?.constructor).toBe(ErrorClass);
});

// The replaced throttle records the cost of each request instead of waiting. The depth costs 1 up
// to a limit of 100, 5 at 101, 50 at 5000 and 100 at 6000; the daily ticker costs 1 for one symbol
// but 40 for all of them.
test('a request costs by what it asks for', async () => {
  const costs: unknown[] = [];
  const exchange = new binance({
    throttle: async (cost: number) => void costs.push(cost),
    fetch: async () => ({}),
  });
  for (const limit of [undefined, 100, 101, 5000, 6000]) await exchange.publicGetDepth({ limit });
  for (const symbol of ['BTCUSDT', undefined]) await exchange.fapiPublicGetTicker24hr({ symbol });
  await exchange.fapiPublicV2GetTickerPrice();
  expect(costs).toEqual([1, 1, 5, 50, 100, 1, 40, 2]);
});

// 99 long lists at five each make 495, and five short ones bring the count to exactly 500, so the
// funding settings have to wait. After a minute 105 requests are out: those 104 and the one to
// dapi, which was called last but has an allowance of its own.
test('of funding rates and their settings 500 requests go in five minutes, of which a long list counts as five', async () => {
  vi.useFakeTimers();
  const asked: string[] = [];
  const exchange = new binance({ fetch: async (url: string) => void asked.push(new URL(url).pathname) });
  for (let count = 0; count < 99; count++) void exchange.fapiPublicGetFundingRate({ limit: 1000 });
  for (let count = 0; count < 5; count++) void exchange.fapiPublicGetFundingRate({ limit: 200 });
  void exchange.fapiPublicGetFundingInfo();
  void exchange.dapiPublicGetFundingRate();
  await vi.advanceTimersByTimeAsync(60_000);
  expect([asked.length, asked.at(-1)]).toEqual([105, '/dapi/v1/fundingRate']);
  await vi.runAllTimersAsync();
  expect(asked.at(-1)).toBe('/fapi/v1/fundingInfo');
  // Without this, later tests in the file would run on the fake clock.
  vi.useRealTimers();
});

// The calls are not awaited, so they compete for the same room. The orders are called after the
// four reads, yet leave at 0, 0.2 and 0.4 seconds, while the reads leave at 0, 0.5, 0.8 and 1.1.
test('no order for contracts waits for what is read there, but takes some of its room', async () => {
  vi.useFakeTimers();
  const exchange = new binance(credentials);
  const start = Date.now();
  const times: { [request: string]: number[] } = {};
  exchange.fetch = async (address, method) => {
    const request = `${method} ${new URL(address).pathname}`;
    // Times are kept in seconds, rounded to tenths: 480 ms becomes 0.5.
    (times[request] ??= []).push(Math.round((Date.now() - start) / 100) / 10);
  };
  for (let count = 0; count < 2; count++) void exchange.fapiPublicGetDepth();
  void exchange.dapiPrivateGetAccount();
  void exchange.fapiPrivateV3GetBalance();
  for (let count = 0; count < 2; count++) void exchange.fapiPrivatePostOrder();
  void exchange.dapiPrivateDeleteOrder();
  await vi.runAllTimersAsync();
  expect(times).toEqual({
    'GET /fapi/v1/depth': [0, 0.5],
    'POST /fapi/v1/order': [0, 0.2],
    'DELETE /dapi/v1/order': [0.4],
    'GET /dapi/v1/account': [0.8],
    'GET /fapi/v3/balance': [1.1],
  });
  vi.useRealTimers();
});

testAdapter(binanceus, credentials, markets, {
  'the key never goes to the other exchange': {
    call: (exchange) => exchange.fetchBalance({ type: 'future' }),
    dialogue: {},
    throws: new errors.NotSupported(),
  },
  'an id in the path is filled in, and is no field': {
    // The id moves into the path, so the signed query is the bare one with time and window.
    call: (exchange) => exchange.sapiGetOtcOrdersOrderId({ orderId: 7 }),
    dialogue: { [`GET https://api.binance.us/sapi/v1/otc/orders/7?${withHmac(accountQuery)}`]: {} },
  },
  'payments of fiat money are not looked for where the other exchange has them': {
    call: (exchange) => exchange.fetchWithdrawals(undefined, undefined, undefined, { fiat: true }),
    dialogue: {},
    throws: new errors.NotSupported(),
  },
  'a cost does not go out as a quantity': {
    // The 50 is an amount of USDT to spend; sent as a quantity it would order 50 BTC.
    call: (exchange) => exchange.createMarketBuyOrderWithCost(spot, 50),
    dialogue: {},
    throws: new errors.NotSupported(),
  },
});

testAdapter(binanceusdm, credentials, markets, {
  'without parameters the balance is that of the linear futures': {
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { [signed('GET /fapi/v3/account')]: { assets: [{ asset: 'USDT', marginBalance: '5' }] } },
    returns: { total: { USDT: 5 } },
  },
  'money goes into them by the first type of transfer': {
    // The transfer is named by a number here: type 1 is the direction from spot into the linear
    // futures.
    call: (exchange) => exchange.transferIn('USDT', 10),
    dialogue: { 'POST /sapi/v1/futures/transfer': { tranId: 9 } },
    body: /&asset=USDT&amount=10&type=1&/,
    returns: { id: '9' },
  },
  'its transfers lead to spot, unless another account is named': {
    // With no account given, the direction asked for is out of the linear futures into spot.
    call: (exchange) => exchange.fetchTransfers(),
    dialogue: { 'GET /sapi/v1/asset/transfer?*&type=UMFUTURE_MAIN&*': { rows: [] } },
    returns: [],
  },
});

testAdapter(binancecoinm, credentials, markets, {
  'a swap is held in its own wallet': {
    call: (exchange) => exchange.transfer('BTC', 1, 'spot', 'swap'),
    dialogue: { 'POST /sapi/v1/asset/transfer': { tranId: 9 } },
    body: /&type=MAIN_CMFUTURE&/,
    returns: { id: '9' },
  },
  'its transfers lead from there to spot, whatever the wallet is called': {
    // Both names of the wallet must lead to the same type, CMFUTURE_MAIN, so the one dialogue
    // entry serves both calls and its transfer appears twice in the result.
    call: async (exchange) => [
      ...(await exchange.fetchTransfers(undefined, undefined, 1, { fromAccount: 'swap' })),
      ...(await exchange.fetchTransfers(undefined, undefined, 1, { fromAccount: 'inverse' })),
    ],
    dialogue: { 'GET /sapi/v1/asset/transfer?*&type=CMFUTURE_MAIN&*': { rows: [{ tranId: 9 }] } },
    returns: [{ id: '9' }, { id: '9' }],
  },
});
