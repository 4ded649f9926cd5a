/*
 * Runs the btcmarkets adapter against scripted HTTP replies and checks its requests, signatures,
 * results and errors. The first run loads markets from a reply to test fees; the second starts
 * with XRP/AUD in place. The helpers derive paths, ages and signatures from the harness's fixed
 * `now`, 2025-01-02T03:04:05.678Z, which the literal times in the candle routes depend on.
 */
import { createHmac } from 'node:crypto';
import { InsufficientFunds, InvalidAddress, NotSupported } from '../../../marlix/base/errors.ts';
import { btcmarkets } from '../../../marlix/exchanges/btcmarkets/index.ts';
import { now, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: Buffer.from('secret').toString('base64') };
const markets = [{ id: 'XRP-AUD', symbol: 'XRP/AUD' }];
/**
 * The secret is given to the adapter in base64 but keys the HMAC in decoded form, hence the plain
 * 'secret' here. The signed text is method and path, then the time, then the body, with nothing
 * between them.
 */
const signature = (request: string, body = '') => ({
  'bm-auth-signature': createHmac('sha512', 'secret').update(`${request}${now}${body}`).digest('base64'),
});
const candles = '/v3/markets/XRP-AUD/candles';
/**
 * Colons are percent-encoded because the routes are compared with the query as it is sent.
 */
const at = (time: string) => `2025-01-02T${time}Z`.replaceAll(':', '%3A');
const secondsAgo = (seconds: number) => new Date(now - seconds * 1000).toISOString();
const orderOf = (orderId: number, status: string, age: number) => ({
  orderId,
  status,
  creationTime: secondsAgo(age),
});
const listed = { baseAssetName: 'ETH', status: 'Online', amountDecimals: '8' };

testAdapter(btcmarkets, credentials, undefined, {
  'markets in AUD have rates of their own, charged in AUD; others charge in the base': {
    // An AUD market charges on the cost: 2 * 100 * 0.0085 = 1.7 AUD. The BTC market charges on the
    // amount: 2 * 0.002 = 0.004 ETH.
    call: async (exchange) => {
      await exchange.loadMarkets();
      return ['ETH/AUD', 'ETH/BTC'].map((symbol) => exchange.calculateFee(symbol, 'limit', 'buy', 2, 100));
    },
    dialogue: {
      'GET /v3/markets': [
        { ...listed, marketId: 'ETH-AUD', quoteAssetName: 'AUD', priceDecimals: '2' },
        { ...listed, marketId: 'ETH-BTC', quoteAssetName: 'BTC', priceDecimals: '8' },
      ],
    },
    returns: [
      { currency: 'AUD', rate: 0.0085, cost: 1.7 },
      { currency: 'ETH', rate: 0.002, cost: 0.004 },
    ],
  },
});

testAdapter(btcmarkets, credentials, markets, {
  'a query is sorted, but not signed': {
    call: (exchange) => exchange.fetchBalance({ b: 2, a: 1 }),
    dialogue: { 'GET /v3/accounts/me/balances?a=1&b=2': [{ assetName: 'XRP', balance: '3', locked: '1' }] },
    headers: signature('GET/v3/accounts/me/balances'),
    returns: { XRP: { free: 2, used: 1, total: 3 } },
  },
  'candles are asked for by a range or a page size, not both': {
    call: async (exchange) => {
      // The first whole minute after 02:54:05.678 is 02:55, so three candles end with the one that
      // opens at 02:57.
      await exchange.fetchOHLCV('XRP/AUD', '1m', now - 600_000, 3);
      // Three candles would reach 03:06, past the present, so the end is held at the current
      // minute, 03:04.
      await exchange.fetchOHLCV('XRP/AUD', '1m', now - 60_000, 3);
      // A start of 0 is a real time, not a missing one, and a single candle begins and ends the
      // range at the same minute.
      await exchange.fetchOHLCV('XRP/AUD', '1m', 0, 1);
      await exchange.fetchOHLCV('XRP/AUD', '1m', undefined, 3);
      // With only an end, the start is counted back from it: 02:54:05.678 less three minutes is
      // 02:51:05.678.
      await exchange.fetchOHLCV('XRP/AUD', '1m', undefined, 3, { until: now - 600_000 });
    },
    dialogue: {
      [`GET ${candles}?from=${at('02:54:05.678')}&timeWindow=1m&to=${at('02:57:00.000')}`]: [],
      [`GET ${candles}?from=${at('03:03:05.678')}&timeWindow=1m&to=${at('03:04:00.000')}`]: [],
      [`GET ${candles}?from=1970-01-01T00%3A00%3A00.000Z&timeWindow=1m&to=1970-01-01T00%3A00%3A00.000Z`]: [],
      [`GET ${candles}?limit=3&timeWindow=1m`]: [],
      [`GET ${candles}?from=${at('02:51:05.678')}&timeWindow=1m&to=${at('02:54:00.000')}`]: [],
    },
  },
  'more candles than a page holds': {
    call: async (exchange) => {
      // The range of nearly 25 hours needs two pages. The first spans 1000 minutes from 60_000, so
      // the second starts at 60_060_000 less one millisecond, 16:40:59.999, which still takes in
      // the candle of 16:41 without repeating that of 16:40.
      const range = { paginate: true, until: 90_000_000 };
      const found = await exchange.fetchOHLCV('XRP/AUD', '1m', 60_000, undefined, range);
      return found.map(([time]) => time);
    },
    dialogue: {
      [`GET ${candles}?from=1970-01-01T00%3A01%3A00.000Z&*`]: [['1970-01-01T00:01:00Z']],
      [`GET ${candles}?from=1970-01-01T16%3A40%3A59.999Z&*`]: [['1970-01-01T16:41:00Z']],
    },
    returns: [60_000, 60_060_000],
  },
  'of the public trades, as many come as were asked for': {
    call: async (exchange) => (await exchange.fetchTrades('XRP/AUD', undefined, 150)).length,
    dialogue: {
      'GET /v3/markets/XRP-AUD/trades': Array.from({ length: 200 }, (_, id) => ({
        id,
        timestamp: at('03:00:00.000'),
      })),
    },
    returns: 150,
  },
  'a stop limit order signs its body': {
    // The signature covers the JSON text itself, so its alphabetical key order and the rounding of
    // 101.004 to "101" both matter. Filled is what is no longer open: 2 - 1.5 = 0.5.
    call: (exchange) =>
      exchange.createOrder('XRP/AUD', 'stop limit', 'sell', 2, 100, { triggerPrice: 101.004 }),
    dialogue: {
      'POST /v3/orders': {
        orderId: '7',
        side: 'Ask',
        type: 'Stop Limit',
        status: 'Placed',
        amount: '2',
        openAmount: '1.5',
      },
    },
    headers: signature(
      'POST/v3/orders',
      '{"amount":"2","marketId":"XRP-AUD","price":"100","side":"Ask","triggerPrice":"101","type":"Stop Limit"}',
    ),
    returns: { id: '7', side: 'sell', type: 'stop limit', status: 'open', filled: 0.5 },
  },
  'nothing would make a limit order wait for its trigger': {
    call: (exchange) => exchange.createOrder('XRP/AUD', 'limit', 'sell', 2, 100, { triggerPrice: 101 }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a list since a time is picked out of the newest page': {
    // Order 1 is three seconds old, beyond the 2.5 asked for, and 3 is in another currency. What
    // remains is turned round to run from oldest to newest.
    call: (exchange) => exchange.fetchDeposits('XRP', now - 2500, 5),
    dialogue: {
      'GET /v3/deposits?limit=200': [
        { id: '4', assetName: 'XRP', creationTime: secondsAgo(1) },
        { id: '3', assetName: 'BTC', creationTime: secondsAgo(1) },
        { id: '2', assetName: 'XRP', creationTime: secondsAgo(2) },
        { id: '1', assetName: 'XRP', creationTime: secondsAgo(3) },
      ],
    },
    returns: [{ id: '2' }, { id: '4' }],
  },
  'a history is read back, also where `before` leads to newer records': {
    // Asking for records before 8 yields the newer 9, so reading back has to go on with `after=8`.
    // There 7 is Fully Matched, while the page of `before=6` calls it Failed, so its presence in
    // the result shows which page was used. Order 8 was cancelled and 6 failed, and 6 is also
    // older than the four seconds asked for.
    call: (exchange) =>
      exchange.fetchClosedOrders(undefined, now - 4000, undefined, {
        paginate: true,
        maxEntriesPerRequest: 2,
      }),
    dialogue: {
      'GET /v3/orders?before=8&limit=2&status=all': [orderOf(9, 'Fully Matched', 1)],
      'GET /v3/orders?before=6&limit=2&status=all': [orderOf(8, 'Cancelled', 2), orderOf(7, 'Failed', 3)],
      'GET /v3/orders?after=6&limit=2&status=all': [],
      'GET /v3/orders?after=8&limit=2&status=all': [orderOf(7, 'Fully Matched', 3), orderOf(6, 'Failed', 5)],
      'GET /v3/orders?limit=2&status=all': [orderOf(9, 'Fully Matched', 1), orderOf(8, 'Cancelled', 2)],
    },
    returns: [{ id: '7' }, { id: '9' }],
  },
  'a cancelled list keeps long ids whole and tells what was refused': {
    // The first id is 2^53 + 1, which a JavaScript number would round to 9007199254740992, so ids
    // must stay strings. The refused id comes back as a rejected order instead of failing the
    // whole call.
    call: (exchange) => exchange.cancelOrders(['9007199254740993', '2']),
    dialogue: {
      'DELETE /v3/batchorders/9007199254740993,2': {
        cancelOrders: [{ orderId: '9007199254740993' }],
        unprocessedRequests: [{ code: 'OrderAlreadyCancelled', requestId: '2' }],
      },
    },
    headers: signature('DELETE/v3/batchorders/9007199254740993,2'),
    returns: [{ id: '9007199254740993' }, { id: '2', status: 'rejected' }],
  },
  'a tag travels behind the address, and the amount comes back without the fee': {
    // The address and tag are joined as `rWallet?dt=7` on the way out and split again on the way
    // back. The reported amount of 10 includes the fee, so 10 - 0.5 = 9.5 is returned.
    call: (exchange) => exchange.withdraw('XRP', 10, 'rWallet', '7'),
    dialogue: {
      'POST /v3/withdrawals': {
        id: '1',
        assetName: 'XRP',
        type: 'Withdraw',
        amount: '10',
        fee: '0.5',
        paymentDetail: { address: 'rWallet?dt=7' },
      },
    },
    body: { assetName: 'XRP', amount: '10', toAddress: 'rWallet?dt=7' },
    returns: { type: 'withdrawal', amount: 9.5, address: 'rWallet', tag: '7' },
  },
  'AUD needs no address': {
    call: (exchange) => exchange.withdraw('AUD', 10, '', undefined, { accountNumber: '1' }),
    dialogue: { 'POST /v3/withdrawals': { id: '1' } },
    body: { assetName: 'AUD', amount: '10', accountNumber: '1' },
  },
  'unless it has a tag': {
    // A tag has no address to travel behind here, so the call has to fail before a request is
    // sent.
    call: (exchange) => exchange.withdraw('AUD', 10, '', '7'),
    dialogue: {},
    throws: new InvalidAddress(),
  },
  'a refusal raises the class of its code': {
    call: (exchange) => exchange.createOrder('XRP/AUD', 'market', 'buy', 2),
    dialogue: {
      'POST /v3/orders': reply({ status: 400, body: { code: 'InsufficientFund', message: 'no' } }),
    },
    throws: new InsufficientFunds(),
  },
});
