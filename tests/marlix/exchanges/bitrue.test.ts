/*
 * Checks the bitrue adapter against written dialogues, and its request pacing in a test of its
 * own. The spot service signs a query or form that carries its own signature, while the two
 * perpetual services sign time, method, path and body in headers, so the cases rebuild both forms
 * with signed() and hmac(). The first table loads the markets of all three services; the second is
 * handed one market of each, and the host path shows which service a symbol led to. The last test
 * replaces fetch and runs on a faked clock.
 */
import { createHmac } from 'node:crypto';
import { afterEach, expect, test, vi } from 'vitest';
import {
  BadResponse,
  DDoSProtection,
  InvalidOrder,
  NotSupported,
  OrderNotFound,
  RateLimitExceeded,
} from '../../../marlix/base/errors.ts';
import { bitrue } from '../../../marlix/exchanges/bitrue/index.ts';
import { inTurn, now, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
/**
 * The secret is the one in credentials, so the two must change together.
 */
const hmac = (text: string) => createHmac('sha256', 'secret').update(text).digest('hex');

/**
 * The signature covers everything in front of it, in this order. The extra fields must be empty or
 * begin with an ampersand, and the result serves as a query as well as a form body.
 */
function signed(fields: string): string {
  const query = `timestamp=${now}&recvWindow=5000${fields}`;
  return `${query}&signature=${hmac(query)}`;
}

const spot = 'BTC/USDT';
const linear = 'BTC/USDT:USDT';
const inverse = 'BTC/USD:BTC';
/**
 * Just the spot market has precisions, which is what cuts the quantity of the stop order below to
 * steps of 0.001.
 */
const markets = [
  { id: 'BTCUSDT', symbol: spot, precision: { amount: 0.001, price: 0.01 } },
  { id: 'E-BTC-USDT', symbol: linear },
  { id: 'E-BTC-USD', symbol: inverse },
];
/**
 * Cancels are answered with this too, which is why a cancelled order comes back with the id 7,
 * whatever its own id was.
 */
const placed = { code: '0', msg: 'Success', data: { orderId: 7 } };
/**
 * The refusal of a cancel for an order that is already over; cancelAllOrders() has to pass over
 * it.
 */
const ended = { code: '-1145', msg: 'Order status does not allow cancellation' };
/**
 * Orders are numbered from 1, and terms come last so that they can add to a row or override its
 * status.
 */
const openOrders = (count: number, terms = {}) => ({
  code: '0',
  data: Array.from({ length: count }, (_, index) => ({ orderId: index + 1, status: 'NEW', ...terms })),
});
/**
 * Gives one row for each time, so a time passed twice makes two rows that are equal in every
 * field.
 */
const transfers = (transferType: string, ...times: number[]) => ({
  code: '0',
  data: times.map((ctime) => ({ transferType, symbol: 'USDT', amount: 1, status: 1, ctime })),
});
/**
 * What a perpetual order carries when its call says nothing else: it opens a position with
 * leverage 1. The cases spread this and override single fields.
 */
const swapOrder = {
  recvWindow: 5000,
  contractName: 'E-BTC-USDT',
  positionType: 1,
  open: 'OPEN',
  leverage: 1,
};
const closing = (status: string) => ({ code: 0, data: [{ orderId: 1, status, action: 'CLOSE' }] });
/**
 * Kept as text because the header signature covers these very characters; the same fields in
 * another order would sign differently.
 */
const closingBody =
  '{"recvWindow":5000,"side":"SELL","type":"POST_ONLY","price":"100","contractName":"E-BTC-USD","amount":2,"volume":2,"positionType":1,"open":"CLOSE","leverage":5}';

testAdapter(bitrue, credentials, undefined, {
  'markets of all three services load, and a coin has its own name for a network': {
    // A volumeScale of 4 becomes a step of 0.0001, and a pricePrecision of 1 a step of 0.1. The
    // multiplier of the inverse contract is negative, so its size is the absolute value, 100; it
    // has no status and counts as inactive. BEP20 resolves to BSC because that is what the chain
    // list of USDT calls it.
    call: async (exchange) => [await exchange.loadMarkets(), exchange.networkCodeToId('BEP20', 'USDT')],
    dialogue: {
      'GET https://openapi.bitrue.com/api/v1/exchangeInfo': {
        coins: [{ coin: 'usdt', chainDetail: [{ chain: 'TRX', withdrawFee: '1' }, { chain: 'BSC' }] }],
        symbols: [
          {
            symbol: 'BTCUSDT',
            baseAsset: 'btc',
            quoteAsset: 'usdt',
            status: 'TRADING',
            filters: [{ filterType: 'LOT_SIZE', volumeScale: 4, minVal: '10' }],
          },
        ],
      },
      'GET /fapi/v1/contracts': [
        {
          symbol: 'E-BTC-USDT',
          side: 1,
          status: 1,
          multiplier: 0.0001,
          pricePrecision: 1,
          minOrderVolume: 1,
          maxLimitVolume: 1000000,
          maxValidOrder: 20,
        },
      ],
      'GET /dapi/v1/contracts': [
        { symbol: 'E-BTC-USD', type: 'E', side: 0, multiplier: -100 },
        // A test contract.
        { symbol: 'S-BTC-USD', type: 'S', side: 0, multiplier: -1 },
      ],
    },
    returns: [
      {
        [spot]: { active: true, precision: { amount: 0.0001 }, limits: { cost: { min: 10 } } },
        [linear]: {
          linear: true,
          active: true,
          contractSize: 0.0001,
          precision: { price: 0.1 },
          limits: { amount: { min: 1, max: 1000000 } },
        },
        [inverse]: { id: 'E-BTC-USD', inverse: true, active: false, contractSize: 100 },
      },
      'BSC',
    ],
  },
});

testAdapter(bitrue, credentials, markets, {
  'the spot balance is signed in the query': {
    // The total is not in the answer and is derived: 1 + 0.5 = 1.5.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: {
      [`GET /api/v1/account?${signed('')}`]: { balances: [{ asset: 'btc', free: '1', locked: '0.5' }] },
    },
    headers: { 'x-mbx-apikey': 'key' },
    returns: { BTC: { free: 1, used: 0.5, total: 1.5 } },
  },
  'that of perpetuals in headers, without a question mark': {
    // The signed text ends with the bare path, since a question mark without a query would change
    // the signature. accountNormal includes the locked part, so free is 2 - 1 = 1.
    call: (exchange) => exchange.fetchBalance({ type: 'swap', subType: 'inverse' }),
    dialogue: {
      'GET /dapi/v2/account*': {
        code: '0',
        data: { account: [{ marginCoin: 'BTC', accountNormal: 2, accountLock: 1 }] },
      },
    },
    headers: { 'x-ch-apikey': 'key', 'x-ch-ts': String(now), 'x-ch-sign': hmac(`${now}GET/dapi/v2/account`) },
    returns: { BTC: { free: 1, used: 1, total: 2 } },
  },
  'a query is signed with the path, and an empty answer is no order': {
    // Here the question mark and the query belong to the signed text. Code 0 means success, yet
    // data is null, so the order has to be reported as not found.
    call: (exchange) => exchange.fetchOrder('', linear, { clientOrderId: 'c1' }),
    dialogue: { 'GET /fapi/v2/order?clientOrderId=c1&contractName=E-BTC-USDT': { code: '0', data: null } },
    headers: { 'x-ch-sign': hmac(`${now}GET/fapi/v2/order?clientOrderId=c1&contractName=E-BTC-USDT`) },
    throws: new OrderNotFound(),
  },
  'a post-only order that closes is signed with its body': {
    // postOnly turns the type into POST_ONLY, reduceOnly turns open into CLOSE, and the leverage
    // given as text goes out as a number. The signed text has the body directly behind the path.
    call: (exchange) =>
      exchange.createOrder(inverse, 'limit', 'sell', 2, 100, {
        postOnly: true,
        reduceOnly: true,
        leverage: '5',
      }),
    dialogue: { 'POST /dapi/v2/order': placed },
    body: closingBody,
    headers: { 'x-ch-sign': hmac(`${now}POST/dapi/v2/order${closingBody}`) },
    returns: { id: '7', symbol: inverse },
  },
  'a market buy of a perpetual is sized by its cost, and stays a market order with IOC': {
    // The cost is 0.7 * 10.019 = 7.0133, cut to 7.01 and sent as both amount and volume. Isolated
    // margin is positionType 2. IOC must not replace the type, or the order would no longer be a
    // market order.
    call: (exchange) =>
      exchange.createOrder(linear, 'market', 'buy', 0.7, 10.019, {
        timeInForce: 'IOC',
        marginMode: 'isolated',
      }),
    dialogue: { 'POST /fapi/v2/order': placed },
    body: { ...swapOrder, positionType: 2, side: 'BUY', type: 'MARKET', amount: '7.01', volume: '7.01' },
  },
  'a market order cannot be FOK': {
    call: (exchange) => exchange.createOrder(linear, 'market', 'sell', 1, undefined, { timeInForce: 'FOK' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a spot stop order': {
    // The quantity 1.2345 is cut to 1.234 and not rounded up. The type stays LIMIT; stopPrice
    // alone makes the order wait.
    call: (exchange) =>
      exchange.createOrder(spot, 'limit', 'buy', 1.2345, 100, { triggerPrice: 99, clientOrderId: 'c1' }),
    dialogue: { 'POST /api/v1/order': { orderId: 7, symbol: 'BTCUSDT', transactTime: now } },
    body: signed(
      '&side=BUY&type=LIMIT&price=100&symbol=BTCUSDT&quantity=1.234&newClientOrderId=c1&stopPrice=99',
    ),
    returns: { id: '7', timestamp: now },
  },
  'closed orders are found behind the open ones, from a time on': {
    // If the limit of 1 were sent, a single open order could take up the answer and hide the
    // closed ones. So 1000 are asked for, and the earliest closed order from the time 1 on is
    // picked.
    call: (exchange) => exchange.fetchClosedOrders(spot, 1, 1, { until: 3 }),
    dialogue: {
      [`GET /api/v1/allOrders?${signed('&symbol=BTCUSDT&startTime=1&limit=1000&endTime=3')}`]: [
        { orderId: 3, status: 'NEW', time: 3 },
        { orderId: 2, status: 'CANCELED', time: 2 },
        { orderId: 1, status: 'FILLED', time: 1 },
      ],
    },
    returns: [{ id: '1', status: 'closed' }],
  },
  'a candle of a perpetual may count in seconds, and that of an hour has 60 minutes': {
    // The time 1594640340 is in seconds and has to be multiplied by 1000.
    call: (exchange) => exchange.fetchOHLCV(linear, '1h'),
    dialogue: {
      'GET /fapi/v1/klines?contractName=E-BTC-USDT&interval=60min': [
        { idx: 1594640340, open: '1', high: '4', low: '1', close: '2', vol: '9' },
      ],
    },
    returns: [[1594640340000, 1, 4, 1, 2, 9]],
  },
  'the fee of a trade stands under one name on spot, and under another on perpetuals': {
    // The perpetual answer names no currency for its fee, so just the cost is checked there.
    call: async (exchange) => [await exchange.fetchMyTrades(spot), await exchange.fetchMyTrades(linear)],
    dialogue: {
      'GET /api/v2/myTrades?*': [{ id: 1, commission: '0.1', commissionAsset: 'BNB' }],
      'GET /fapi/v2/myTrades?*': { code: '0', data: [{ tradeId: 2, fee: '0.2' }] },
    },
    returns: [[{ fee: { cost: 0.1, currency: 'BNB' } }], [{ fee: { cost: 0.2 } }]],
  },
  'a timeframe that perpetuals lack gives no minute candles': {
    call: (exchange) => exchange.fetchOHLCV(linear, '2h'),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a withdrawal names chain and tag, and its answer joins them to coin and address': {
    // The answer joins coin and chain as usdt_trx, and address and tag as TAddress_memo. Both are
    // split again, the address because tagType says that there is a tag.
    call: (exchange) => exchange.withdraw('USDT', 5, 'TAddress', 'memo', { network: 'TRC20' }),
    dialogue: {
      'POST /api/v1/withdraw/commit': {
        code: 200,
        data: { withdrawId: 3, coin: 'usdt_trx', addressTo: 'TAddress_memo', tagType: 'Memo', ctime: null },
      },
    },
    body: signed('&coin=USDT&amount=5&addressTo=TAddress&chainName=TRX&tag=memo'),
    returns: {
      id: '3',
      type: 'withdrawal',
      currency: 'USDT',
      network: 'TRX',
      address: 'TAddress',
      tag: 'memo',
    },
  },
  'the only chain of a coin needs no choice, and goes by the name that the coin gives it': {
    // The currency has a single network, so its id becomes the chainName although the call names
    // none.
    call: (exchange) => exchange.withdraw('SOL', 5, 'address'),
    settings: { currencies: { SOL: { id: 'SOL', code: 'SOL', networks: { SOL: { id: 'SOL' } } } } },
    dialogue: { 'POST /api/v1/withdraw/commit': { code: 200, data: { withdrawId: 3 } } },
    body: signed('&coin=SOL&amount=5&addressTo=address&chainName=SOL'),
  },
  'without a kind of tag, an underscore is part of the address': {
    // Splitting at the underscore here would return a wrong address, and a tag that was never set.
    call: (exchange) => exchange.fetchDeposits('USDT'),
    dialogue: {
      'GET /api/v1/deposit/history?*': {
        code: 200,
        data: [{ addressTo: 'UQa_b', tagType: null, status: 1 }],
      },
    },
    returns: [{ address: 'UQa_b', tag: undefined, type: 'deposit', status: 'ok' }],
  },
  'the code of success proves a transfer': {
    // The answer has no data, so amount and accounts are taken from the request, and the status
    // from the code 0 alone. The amount 10.019 is cut to 10.01 before it is sent.
    call: (exchange) => exchange.transfer('USDT', 10.019, 'spot', 'swap'),
    dialogue: { 'POST /fapi/v2/futures_transfer': { code: '0', data: null } },
    body: { recvWindow: 5000, coinSymbol: 'USDT', amount: '10.01', transferType: 'wallet_to_contract' },
    returns: { status: 'ok', amount: 10.01, fromAccount: 'wallet', toAccount: 'contract' },
  },
  'an answer without it proves none': {
    call: (exchange) => exchange.transfer('USDT', 10, 'spot', 'swap'),
    dialogue: { 'POST /fapi/v2/futures_transfer': {} },
    throws: new BadResponse(),
  },
  'nor that all orders were cancelled': {
    // Reading the empty answer as an empty list would report success while orders may still be
    // open.
    call: (exchange) => exchange.cancelAllOrders(linear),
    dialogue: { 'GET /fapi/v2/openOrders?contractName=E-BTC-USDT': {} },
    throws: new BadResponse(),
  },
  'the waiting orders of a contract are cancelled as such, and one that has ended needs no cancel': {
    // Two orders are found and two cancels sent. The first is answered with ended and left out of
    // the result, so one order is returned. The pattern checks that the conditionOrder mark is
    // carried over from the order to its cancel.
    call: (exchange) => exchange.cancelAllOrders(inverse),
    dialogue: {
      'GET /dapi/v2/openOrders?*': openOrders(2, { conditionOrder: true }),
      'POST /dapi/v2/cancel': inTurn(ended, placed),
    },
    body: /"contractName":"E-BTC-USD","conditionOrder":true\}$/,
    returns: [{ id: '7', symbol: inverse }],
  },
  'a cancel that fails is told when all orders have been tried': {
    // The first cancel fails, but the other two still go out. The error is thrown afterwards, and
    // the order that had ended does not count as a failure.
    call: (exchange) => exchange.cancelAllOrders(linear),
    dialogue: {
      'GET /fapi/v2/openOrders?*': openOrders(3),
      'POST /fapi/v2/cancel': inTurn({ code: '-1015', msg: 'Too many' }, ended, placed),
    },
    throws: new RateLimitExceeded(),
  },
  'a waiting order of a contract is not replaced by a plain one': {
    // The dialogue has no cancel in it: the edit must be refused before the old order is touched,
    // as the new one would have no trigger.
    call: (exchange) => exchange.editOrder('1', linear, 'limit', 'sell', 1, 100),
    dialogue: {
      'GET /fapi/v2/order?*': { code: 0, data: [{ orderId: 1, status: 'INIT', triggerPrice: 90 }] },
    },
    throws: new InvalidOrder(),
  },
  'one that closes a position goes on closing it': {
    // The order is read, cancelled and read again, and the new one is placed once the status is
    // CANCELED. Its action CLOSE becomes open CLOSE; with the default OPEN the new order would
    // start a position instead of reducing one.
    call: (exchange) => exchange.editOrder('1', linear, 'limit', 'sell', 1, 100),
    dialogue: {
      'GET /fapi/v2/order?*': inTurn(closing('NEW'), closing('CANCELED')),
      'POST /fapi/v2/cancel': placed,
      'POST /fapi/v2/order': placed,
    },
    body: { ...swapOrder, side: 'SELL', type: 'LIMIT', price: '100', amount: 1, volume: 1, open: 'CLOSE' },
  },
  'without a kind, transfers of both ways come, equal ones too': {
    // Each way is asked for with the full limit of 3. Merged, the times are 1, 2, 3 and 3, and the
    // latest three remain. The two rows of time 3 are equal, yet both must stay, since they are
    // two transfers.
    call: (exchange) => exchange.fetchTransfers('USDT', undefined, 3),
    dialogue: {
      'GET /fapi/v2/futures_transfer_history?transferType=wallet_to_contract&coinSymbol=USDT&limit=3':
        transfers('wallet_to_contract', 1, 3, 3),
      'GET /fapi/v2/futures_transfer_history?transferType=contract_to_wallet&coinSymbol=USDT&limit=3':
        transfers('contract_to_wallet', 2),
    },
    returns: [{ fromAccount: 'contract' }, { timestamp: 3 }, { timestamp: 3 }],
  },
  'an account that nobody knows is not the spot account': {
    // Falling back to spot would return the balance of another account than the one asked for.
    call: (exchange) => exchange.fetchBalance({ type: 'earn' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a refusal may be wrapped in another as text': {
    // The outer object has no code, so the text in msg has to be parsed to find -2011, the code
    // that decides the error.
    call: (exchange) => exchange.cancelOrder('1', spot),
    dialogue: { 'DELETE /api/v1/order?*': { success: false, msg: '{"code":-2011,"msg":"Unknown"}' } },
    throws: new OrderNotFound(),
  },
  'an order that is told to be done and to have failed goes out once, whatever its call asks for': {
    // There are three answers for three calls. If a call were sent again after its error, it would
    // use up the answer meant for the next one, and the third call would have none left. A repeat
    // could also place the order twice.
    call: async (exchange) => {
      const place = () => exchange.createOrder(spot, 'limit', 'buy', 1, 100, { maxRetriesOnFailure: 1 });
      // The errors are turned into text so that a failed call does not end the sequence.
      return [await place().catch(String), await place().catch(String), await place()];
    },
    dialogue: {
      'POST /api/v1/order': inTurn(
        { code: 0, msg: 'System abnormality' },
        { success: true, msg: 'System abnormality' },
        { symbol: 'BTCUSDT', orderId: 7 },
      ),
    },
    returns: [
      expect.stringContaining('System abnormality'),
      expect.stringContaining('System abnormality'),
      { id: '7' },
    ],
  },
  'a key that has worked is banned, not wrong': {
    // The option stands in for an earlier request that succeeded. With it, -2015 is read as a
    // temporary ban instead of wrong credentials.
    call: (exchange) => exchange.fetchBalance(),
    settings: { options: { hasAlreadyAuthenticatedSuccessfully: true } },
    dialogue: { 'GET /api/v1/account?*': { code: -2015 } },
    throws: new DDoSProtection('bitrue temporary banned: {"code":-2015}'),
  },
});

// Runs even when a test fails, so that the faked clock does not reach the next one.
afterEach(() => void vi.useRealTimers());

test('on spot, orders and cancels leave 100 a minute and in their order, and wait for nothing that is read', async () => {
  // Comes before the adapter is created and before begun is read, so that all times are taken from
  // the faked clock.
  vi.useFakeTimers();
  const exchange = new bitrue(credentials);
  const sent: { [minute: string]: string[] } = { first: [], second: [] };
  const begun = performance.now();
  exchange.fetch = async (address, method) => {
    // Keeps the method and the last part of the path, such as GET 24hr; the query is dropped,
    // since it varies with time and signature.
    const line = `${method} ${new URL(address).pathname.split('/').at(-1)}`;
    // Whatever leaves after 60 seconds counts as second, however late it is.
    sent[performance.now() - begun < 60_000 ? 'first' : 'second']!.push(line);
  };
  // One read and one order more than a minute allows, so that both limits are reached, followed by
  // a cancel that has to queue behind the last order.
  for (let count = 1; count <= 28; count++) void exchange.spotV1PublicGetTicker24hr();
  for (let count = 1; count <= 101; count++) void exchange.spotV1PrivatePostOrder();
  void exchange.spotV1PrivateDeleteOrder();
  await vi.advanceTimersByTimeAsync(100);
  // The 100 orders leave although a read is still held back, which shows that reads and orders are
  // counted apart.
  expect(sent.first).toEqual([...Array(27).fill('GET 24hr'), ...Array(100).fill('POST order')]);
  await vi.runAllTimersAsync();
  // Sorted because the place of the late read among the others is left open; the next check fixes
  // the order of the two that matter.
  expect(sent.second!.toSorted()).toEqual(['DELETE order', 'GET 24hr', 'POST order']);
  // A cancel that overtook the order could arrive before there is anything to cancel.
  expect(sent.second!.indexOf('DELETE order')).toBeGreaterThan(sent.second!.indexOf('POST order'));
});
