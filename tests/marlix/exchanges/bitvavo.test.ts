/*
 * Checks the bitvavo adapter in two ways. The testAdapter blocks play canned HTTP dialogues: the
 * first loads its currencies and markets from `catalogue`, the second is given a bare BTC/EUR
 * market. The tests after them build an exchange through withMarkets() and look at what a dialogue
 * does not show: the order request before it is sent, the cost handed to the throttle, and the
 * moment at which requests leave. The last of these runs on fake timers, which are put back after
 * every test.
 */
import { createHmac } from 'node:crypto';
import { afterEach, expect, test, vi } from 'vitest';
import { ArgumentsRequired, BadResponse, BadSymbol, NotSupported } from '../../../marlix/base/errors.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { bitvavo } from '../../../marlix/exchanges/bitvavo/index.ts';
import { completeMarket, now, reply, testAdapter } from '../harness.ts';

/**
 * The operator id is given as a string here, while the request bodies below expect the number 42.
 */
const credentials = { apiKey: 'key', secret: 'secret', options: { operatorId: '42' } };
const markets = [{ id: 'BTC-EUR', symbol: 'BTC/EUR' }];
/**
 * The text is the method, the path with its query, and the body, written without separators. The
 * timestamp goes in front, and the digest is hex.
 */
const signature = (text: string) => createHmac('sha256', 'secret').update(`${now}${text}`).digest('hex');

/**
 * EUR has no networks and ETH has one; that difference decides below which of them gets a
 * precision. The three market steps differ from ETH's own 4 decimals, so a mix-up would show.
 */
const catalogue = {
  'GET /v2/assets': [
    { symbol: 'EUR', decimals: 2, networks: [] },
    {
      symbol: 'ETH',
      decimals: 4,
      networks: ['Mainnet'],
      withdrawalFee: '0.001',
      depositStatus: 'OK',
      withdrawalStatus: 'OK',
    },
  ],
  'GET /v2/markets': [
    {
      market: 'ETH-EUR',
      base: 'ETH',
      quote: 'EUR',
      status: 'trading',
      tickSize: '0.5',
      quantityDecimals: 8,
      notionalDecimals: 2,
    },
  ],
};

testAdapter(bitvavo, credentials, undefined, {
  'a currency has the precision of its networks, or none': {
    // Decimals become steps: 8 gives 1e-8, 2 gives 0.01, and ETH's 4 gives 0.0001, while
    // `tickSize` is already a step. EUR says `decimals: 2`, yet its precision stays undefined
    // because it has no networks.
    call: async (exchange) => [await exchange.loadMarkets(), exchange.currencies],
    dialogue: catalogue,
    returns: [
      { 'ETH/EUR': { active: true, precision: { amount: 1e-8, price: 0.5, cost: 0.01 } } },
      { ETH: { active: true, precision: 0.0001, fee: 0.001 }, EUR: { type: 'fiat', precision: undefined } },
    ],
  },
  'a sale by cost is cut to the cost step where the quote currency has no precision': {
    // With no precision for EUR, the market's cost step of 0.01 applies, and 25.129 is cut to
    // 25.12. The returned cost is what was really used: 25.12 − 5 = 20.12. The signature covers
    // the body as text, so the order of its fields matters too.
    call: (exchange) => exchange.createMarketOrderWithCost('ETH/EUR', 'sell', 25.129),
    dialogue: {
      ...catalogue,
      'POST /v2/order': { orderId: 'o1', amountQuote: '25.12', amountQuoteRemaining: '5' },
    },
    headers: {
      'bitvavo-access-window': '10000',
      'bitvavo-access-signature': signature(
        'POST/v2/order{"market":"ETH-EUR","side":"sell","orderType":"market","amountQuote":"25.12","operatorId":42}',
      ),
    },
    returns: { id: 'o1', cost: 20.12 },
  },
  "a withdrawal is cut, not rounded, and may name the coin's own chain": {
    // With a step of 0.0001 the amount 1.23459 becomes 1.2345; rounding would give 1.2346 and take
    // out more than was asked. The network is accepted as ETH's own but does not appear in the
    // body.
    call: (exchange) => exchange.withdraw('ETH', 1.23459, 'wallet', '7', { network: 'ERC20' }),
    dialogue: { ...catalogue, 'POST /v2/withdrawal': { success: true, symbol: 'ETH', amount: '1.2345' } },
    body: { symbol: 'ETH', amount: '1.2345', address: 'wallet', paymentId: '7' },
    returns: { type: 'withdrawal', amount: 1.2345 },
  },
  'but no other': {
    // The request has no field for a network, so ignoring the wish would send the coins over
    // another chain than the caller named. The dialogue therefore holds no withdrawal.
    call: (exchange) => exchange.withdraw('ETH', 1, 'wallet', undefined, { network: 'ARBITRUM' }),
    dialogue: catalogue,
    throws: new NotSupported('bitvavo withdraw() cannot choose the network ARBITRUM for ETH'),
  },
});

testAdapter(bitvavo, credentials, markets, {
  'the query of a GET is signed': {
    // The question mark and the parameters are part of the signed text; signing the bare path
    // would give another digest.
    call: (exchange) => exchange.fetchBalance({ symbol: 'EUR' }),
    dialogue: { 'GET /v2/balance?symbol=EUR': [{ symbol: 'EUR', available: '10', inOrder: '2' }] },
    headers: { 'bitvavo-access-signature': signature('GET/v2/balance?symbol=EUR') },
    returns: { EUR: { free: 10, used: 2, total: 12 } },
  },
  'an order that is changed by its client id sends no id': {
    // The client id alone identifies the order. No `amount` is sent since none was given, and the
    // remaining amount of 2 travels as a string.
    call: (exchange) =>
      exchange.editOrder('', 'BTC/EUR', 'limit', 'buy', undefined, 100, {
        clientOrderId: 'c1',
        amountRemaining: 2,
      }),
    dialogue: { 'PUT /v2/order': { orderId: 'o1' } },
    body: { price: '100', amountRemaining: '2', clientOrderId: 'c1', operatorId: 42, market: 'BTC-EUR' },
  },
  'nothing is cancelled without an operator': {
    // `options: {}` takes the operator id away, and the call must fail before it sends anything.
    call: (exchange) => exchange.cancelAllOrders(),
    settings: { options: {} },
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'a withdrawal is done only on the word of success': {
    // The answer arrives without an HTTP error, so the `success` field has to be checked;
    // otherwise a withdrawal that did not happen would be reported as made.
    call: (exchange) => exchange.withdraw('BTC', 1, 'wallet'),
    dialogue: { 'POST /v2/withdrawal': { success: false } },
    throws: new BadResponse(),
  },
  'an address has its tag under either name': {
    // One answer spells the field `paymentid` and the other `paymentId`; reading only one spelling
    // would drop the tag that a deposit needs.
    call: async (exchange) => [
      await exchange.fetchDepositAddress('BTC'),
      await exchange.fetchDepositAddress('EUR'),
    ],
    dialogue: {
      'GET /v2/deposit?symbol=BTC': { address: 'wallet', paymentid: '7' },
      'GET /v2/deposit?symbol=EUR': { address: 'wallet', paymentId: '8' },
    },
    returns: [{ tag: '7' }, { tag: '8' }],
  },
  'a transfer names its direction and its sub-account': {
    // The body names only the sub-account. Which side it is on follows from `direction`: from `12`
    // to `master` is `subToMaster`, and the answer is turned back into the two accounts in the
    // same way.
    call: (exchange) => exchange.transfer('EUR', 5, '12', 'master'),
    dialogue: {
      'POST /v2/subaccounts/transfers': {
        transferId: 't1',
        direction: 'subToMaster',
        subaccountId: '12',
        createdAt: '2025-01-01T00:00:00Z',
      },
    },
    body: { subaccountId: '12', direction: 'subToMaster', symbol: 'EUR', amount: '5' },
    returns: { id: 't1', fromAccount: '12', toAccount: 'master', timestamp: Date.UTC(2025, 0, 1) },
  },
  'of a trade the ledger tells both sides, and its fee once': {
    // One buy yields two entries with the same id: 0.01 BTC in and 500 EUR out. The fee hangs on
    // the incoming entry alone, so that a sum over the ledger does not count it twice. Asking for
    // EUR filters after this split and leaves just the outgoing side.
    call: async (exchange) => [...(await exchange.fetchLedger()), await exchange.fetchLedger('EUR')],
    dialogue: {
      'GET /v2/account/history*': {
        items: [
          {
            transactionId: 't1',
            executedAt: '2025-01-01T00:00:00Z',
            type: 'buy',
            sentCurrency: 'EUR',
            sentAmount: '500',
            receivedCurrency: 'BTC',
            receivedAmount: '0.01',
            feesCurrency: 'EUR',
            feesAmount: '0.5',
          },
          {
            transactionId: 't2',
            executedAt: '2025-01-01T01:00:00Z',
            type: 'withdrawal',
            sentCurrency: 'BTC',
            sentAmount: '0.002',
            receivedCurrency: '',
            receivedAmount: '0',
          },
        ],
      },
    },
    returns: [
      { id: 't1', currency: 'BTC', direction: 'in', amount: 0.01, fee: { cost: 0.5 } },
      { id: 't1', type: 'trade', currency: 'EUR', direction: 'out', amount: 500, fee: undefined },
      { id: 't2', currency: 'BTC', direction: 'out', amount: 0.002 },
      [{ id: 't1', currency: 'EUR', amount: 500 }],
    ],
  },
  'candles since a time name their end': {
    // The end is the start plus a full page of candles: 1000 + 1440 × 3,600,000 = 5,184,001,000.
    call: (exchange) => exchange.fetchOHLCV('BTC/EUR', '1h', 1000),
    dialogue: {
      'GET /v2/BTC-EUR/candles?interval=1h&start=1000&end=5184001000&limit=1440': [
        [3600000, '1', '4', '0.5', '2', '7'],
      ],
    },
    returns: [[3600000, 1, 4, 0.5, 2, 7]],
  },
  'the text of a refusal counts before its code': {
    // Code 205 comes with a text that names the symbol; the text gives the more exact error class.
    call: (exchange) => exchange.fetchTicker('BTC/EUR'),
    dialogue: {
      'GET /v2/ticker/24h?market=BTC-EUR': reply({
        status: 400,
        body: { errorCode: 205, error: 'symbol parameter is invalid' },
      }),
    },
    throws: new BadSymbol(),
  },
});

/**
 * Builds an exchange outside the harness, with its markets already set, so no test has to answer a
 * market request first. `settings` is spread last and replaces whole credentials entries: passing
 * `options` would drop the operator id.
 */
function withMarkets(settings: Dict = {}) {
  const exchange = new bitvavo({ ...credentials, ...settings });
  exchange.setMarkets(markets.map((market) => completeMarket(market, exchange)));
  return exchange;
}

/**
 * The trigger fields that several rows share. The inputs 90 and 90.001 both have to come out as
 * the string `90`.
 */
const trigger = { triggerAmount: '90', triggerType: 'price', triggerReference: 'lastTrade' };

// A row holds the type, the price, the extra parameters and the expected fields. A bare trigger
// means a stop loss unless the type or `takeProfitPrice` says take profit, and a type in lower
// case is accepted. A price given to a market order is dropped. `PO` turns into `postOnly`, and
// `EXPIRE_BOTH` into the exchange's `cancelBoth`.
test.each<[string, number | undefined, Dict, Dict]>([
  [
    'limit',
    100,
    { triggerAmount: 90.001 },
    { orderType: 'stopLossLimit', price: '100', amount: '2', ...trigger },
  ],
  ['market', undefined, { takeProfitPrice: 90 }, { orderType: 'takeProfit', amount: '2', ...trigger }],
  [
    'takeprofitlimit',
    100,
    { triggerPrice: 90 },
    { orderType: 'takeProfitLimit', price: '100', amount: '2', ...trigger },
  ],
  ['market', 100, {}, { orderType: 'market', amount: '2' }],
  ['market', 100, { stopLossPrice: 90 }, { ...trigger, orderType: 'stopLoss', amount: '2' }],
  [
    'limit',
    100,
    { timeInForce: 'PO', selfTradePrevention: 'EXPIRE_BOTH' },
    { orderType: 'limit', price: '100', amount: '2', postOnly: true, selfTradePrevention: 'cancelBoth' },
  ],
])('builds a %s order at %s with %j', (type, price, params, fields) => {
  // Only the request is built; nothing is sent. The comparison is of the whole object, so a stray
  // price or trigger field fails the row.
  const request = withMarkets().createOrderRequest('BTC/EUR', type, 'sell', 2, price, params);
  expect(request).toEqual({ market: 'BTC-EUR', side: 'sell', operatorId: 42, ...fields });
});

// Each row asks for two things that one order cannot carry: a cost beside an amount and a price,
// two triggers at once, or a stop loss in a take-profit type.
test.each<[string, Dict]>([
  ['market', { cost: 50 }],
  ['limit', { stopLossPrice: 90, takeProfitPrice: 110 }],
  ['takeProfitLimit', { stopLossPrice: 90 }],
])('refuses a priced %s order with %j, which would lose a term', (type, params) => {
  expect(() => withMarkets().createOrderRequest('BTC/EUR', type, 'sell', 2, 100, params)).toThrow(
    NotSupported,
  );
});

// The throttle is replaced by a mock that resolves at once and records its cost: 5 with a market,
// 100 without. A wrong weight would let the client run past the rate limit unnoticed.
test('a request without a market costs more', async () => {
  const throttle = vi.fn<(cost: number) => Promise<void>>();
  const exchange = withMarkets({ throttle, fetch: async () => [] });
  await exchange.fetchOpenOrders('BTC/EUR');
  await exchange.fetchOpenOrders();
  expect(throttle.mock.calls.map(([cost]) => cost)).toEqual([5, 100]);
});

// Runs after a failed test as well, so fake time does not leak into the next one.
afterEach(() => void vi.useRealTimers());

// An order id proves that the exchange already has the order, so such a cancel may overtake the
// queue. A client id may belong to an order that is still queued here, and a cancel that overtook
// it would find nothing. The three cancels sent at 0 still use up their share: `mine` leaves after
// about three shares, and the query after four, 4 × 63 = 252, cut to 250.
test('a cancel waits for nothing, unless its order may still wait; but it counts', async () => {
  vi.useFakeTimers();
  const sent: string[] = [];
  // Must be read after the fake timers are installed, or the differences would mix real and fake
  // time.
  const start = Date.now();
  // Notes the query and the elapsed time, cut down to tens of milliseconds so that a small shift
  // in the timers does not matter.
  const fetch = async (url: string) =>
    void sent.push(`${url.split('?')[1]} ${Math.floor((Date.now() - start) / 10) * 10}`);
  const exchange = withMarkets({ fetch });
  // The calls are not awaited: they have to compete for the throttle together, and their timers do
  // not move until the clock is run below.
  for (const request of [{ orderId: 'o1' }, { orderId: 'o2' }, { clientOrderId: 'mine' }, { orderId: 'o3' }])
    void exchange.privateDeleteOrder(request);
  void exchange.privateGetOrdersOpen({ market: 'BTC-EUR' });
  // Advances the clock through all waiting timers and lets promises settle in between, so the
  // queued requests get sent.
  await vi.runAllTimersAsync();
  // Each counts for 63 ms.
  expect(sent).toEqual([
    'orderId=o1 0',
    'orderId=o2 0',
    'orderId=o3 0',
    'clientOrderId=mine 190',
    'market=BTC-EUR 250',
  ]);
});
