/*
 * Checks the adapter's addresses, signatures, order bodies and reading of answers against prepared
 * dialogues. The first table passes no markets and builds them from four lists. The second has
 * markets but no account group, so the adapter must ask for it before it can address an account.
 * The third sets the group to 4 in its options; its account addresses begin with `/4`, and no case
 * there expects a question about the group.
 */
import { createHmac } from 'node:crypto';
import {
  ArgumentsRequired,
  BadRequest,
  BadResponse,
  InsufficientFunds,
  InvalidAddress,
  OrderNotFound,
  NotSupported,
} from '../../../marlix/base/errors.ts';
import { ascendex } from '../../../marlix/exchanges/ascendex/index.ts';
import { now, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
/**
 * The signed text is the timestamp, a literal plus sign and a path. That path is just the part
 * which the endpoint wants signed, such as `balance` or `v2/futures/order`; query and body stay
 * out of it.
 */
const signedAs = (path: string) => ({
  'x-auth-key': 'key',
  'x-auth-timestamp': String(now),
  'x-auth-signature': createHmac('sha256', 'secret').update(`${now}+${path}`).digest('base64'),
});

const spot = 'BTC/USDT';
const swap = 'BTC/USDT:USDT';
/**
 * The steps matter below: spot amounts are cut to 0.001, and contracts come in whole numbers,
 * which must not be applied to margin money.
 */
const markets = [
  { id: 'BTC/USDT', symbol: spot, precision: { amount: 0.001, price: 0.01 } },
  { id: 'BTC-PERP', symbol: swap, precision: { amount: 1, price: 1 } },
];
/**
 * The code 0 marks success, and cases that need a refusal or a missing code write their answers
 * out instead.
 */
const answer = (data: unknown) => ({ code: 0, data });
const addresses = (...address: unknown[]) => answer({ address });
/**
 * `tagId` does not hold the tag but names the field that does: here `memo`, so the tag is 5. The
 * chain may stand under `chainName`, as here, or under `blockchain`, as in the next constant.
 */
const onSolana = { chainName: 'Solana', address: 'SolAddress', tagId: 'memo', memo: '5' };
const onEthereum = { blockchain: 'ERC20', address: '0xab12' };

testAdapter(ascendex, credentials, undefined, {
  'both lists of products are joined, and perpetuals come from their own': {
    // BTC/USDT appears in two lists and must give one market: status and margin come from the
    // first, the tick size 0.01 from the cash list replaces 1. `BTC-PERP` is also in the first
    // list, yet is built from the futures contracts, with their lot size. The leveraged product is
    // inactive despite its status `Normal`.
    call: async (exchange) => Object.values(await exchange.loadMarkets()),
    dialogue: {
      'GET /api/pro/v2/assets': answer([{ assetCode: 'USDT', blockChain: [{ chainName: 'Solana' }] }]),
      'GET /api/pro/v1/products': answer([
        { symbol: 'BTC/USDT', status: 'Normal', marginTradable: true, tickSize: '1' },
        { symbol: 'BTC-PERP', underlying: 'BTC/USDT' },
      ]),
      'GET /api/pro/v1/cash/products': answer([
        { symbol: 'BTC/USDT', tickSize: '0.01' },
        { symbol: 'BTC3L/USDT', status: 'Normal', domain: 'LeveragedETF' },
      ]),
      'GET /api/pro/v2/futures/contract': answer([
        {
          symbol: 'BTC-PERP',
          underlying: 'BTC/USDT',
          settlementAsset: 'USDT',
          lotSizeFilter: { lotSize: '0.1' },
        },
      ]),
    },
    returns: [
      { symbol: spot, active: true, margin: true, precision: { price: 0.01 } },
      { symbol: 'BTC3L/USDT', active: false },
      { symbol: swap, linear: true, precision: { amount: 0.1 } },
    ],
  },
});

testAdapter(ascendex, credentials, markets, {
  'the group is asked for first, and a margin balance has debts': {
    // The group from the first answer becomes the start of the second address. Debt is borrowed
    // plus interest, 0.1 + 0.2, which plain floating-point addition would turn into
    // 0.30000000000000004. Used is 3 - 2 = 1.
    call: (exchange) => exchange.fetchBalance({ marginMode: 'cross' }),
    dialogue: {
      'GET /api/pro/v1/info': answer({ accountGroup: 4 }),
      'GET /4/api/pro/v1/margin/balance': answer([
        { asset: 'BTC', totalBalance: '3', availableBalance: '2', borrowed: '0.1', interest: '0.2' },
      ]),
    },
    headers: signedAs('balance'),
    returns: { BTC: { free: 2, used: 1, total: 3, debt: 0.3 } },
  },
  'without a group nothing can be addressed': {
    // The answer counts as a success by its code but names no group, so it must fail here before
    // an address is built from a missing value.
    call: (exchange) => exchange.fetchBalance(),
    dialogue: { 'GET /api/pro/v1/info': answer({}) },
    throws: new BadResponse(),
  },
});

// With the group set in the options, the cases below can leave the info request out of their
// dialogues.
testAdapter(ascendex, { ...credentials, options: { 'account-group': 4 } }, markets, {
  'of some paths only the last word is signed': {
    // The address ends in `spot/fee`, but only `fee` enters the signature.
    call: (exchange) => exchange.fetchTradingFees(),
    dialogue: {
      'GET /4/api/pro/v1/spot/fee': answer({
        productFee: [{ symbol: 'BTC/USDT', fee: { maker: '0.001', taker: '0.002' } }],
      }),
    },
    headers: signedAs('fee'),
    returns: { [spot]: { maker: 0.001, taker: 0.002 } },
  },
  'the history of spot orders stands outside the group': {
    // The margin mode becomes `account=margin` in the query, as there is no group or account in
    // the path. In the answer an empty `id` and a stop price of 0 mean absent, so both come back
    // as undefined and not as an empty text or a trigger at 0.
    call: (exchange) => exchange.fetchClosedOrders(spot, 1, 5, { until: 9, marginMode: 'cross' }),
    dialogue: {
      'GET /api/pro/data/v2/order/hist?symbol=BTC%2FUSDT&startTime=1&endTime=9&account=margin&limit=5':
        answer([
          {
            orderId: 'o1',
            id: '',
            symbol: 'BTC/USDT',
            orderType: 'StopLimit',
            stopPrice: '0',
            status: 'Filled',
            lastExecTime: 2,
          },
        ]),
    },
    headers: signedAs('data/v2/order/hist'),
    returns: [
      { id: 'o1', clientOrderId: undefined, type: 'limit', triggerPrice: undefined, status: 'closed' },
    ],
  },
  'a stop order on margin': {
    // The amount 1.2345 is cut to 1.234, where rounding up would order more than was asked for,
    // and the stop 99.004 becomes 99. A stop price turns `limit` into `stop_limit`, `PO` becomes
    // the flag `postOnly`, and the margin mode sets both path and category.
    call: (exchange) =>
      exchange.createOrder(spot, 'limit', 'buy', 1.2345, 100, {
        stopPrice: 99.004,
        marginMode: 'cross',
        timeInForce: 'PO',
        clientOrderId: 'c1',
      }),
    dialogue: { 'POST /4/api/pro/v1/margin/order': answer({ info: { orderId: 'o1', id: 'c1' } }) },
    headers: signedAs('order'),
    body: {
      symbol: 'BTC/USDT',
      time: now,
      orderQty: '1.234',
      orderType: 'stop_limit',
      side: 'buy',
      orderPrice: '100',
      postOnly: true,
      stopPrice: '99',
      id: 'c1',
      category: 'margin',
    },
    returns: { id: 'o1', clientOrderId: 'c1', symbol: spot },
  },
  'an order that reduces a perpetual': {
    // Futures have no flag for reducing: the wish travels as `execInst` and is read back from the
    // same field of the answer. The order stands under `order` here, while spot answers put it
    // under `info`.
    call: (exchange) => exchange.createOrder(swap, 'market', 'sell', 2, undefined, { reduceOnly: true }),
    dialogue: {
      'POST /4/api/pro/v2/futures/order': answer({ order: { orderId: 'o1', execInst: 'ReduceOnly' } }),
    },
    headers: signedAs('v2/futures/order'),
    body: {
      symbol: 'BTC-PERP',
      time: now,
      orderQty: '2',
      orderType: 'market',
      side: 'sell',
      execInst: 'ReduceOnly',
    },
    returns: { reduceOnly: true },
  },
  'cannot be post-only too': {
    // The conflict is raised before any request, because sending just one of the two wishes would
    // place a different order from the one asked for.
    call: (exchange) =>
      exchange.createOrder(swap, 'limit', 'sell', 2, 100, { reduceOnly: true, postOnly: true }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a margin mode holds for the whole batch': {
    // The mode is given once beside the list and not in its entry, yet it must move the whole
    // batch to the margin address.
    call: (exchange) =>
      exchange.createOrders([{ symbol: spot, type: 'market', side: 'buy', amount: 1 }], {
        marginMode: 'cross',
      }),
    dialogue: {
      'POST /4/api/pro/v1/margin/order/batch': answer({ info: [{ orderId: 'o1' }] }),
    },
    returns: [{ id: 'o1' }],
  },
  "a batch's own type would be lost": {
    // A shared `type` is refused with an error, since dropping it silently would send the batch to
    // an account that the caller did not mean.
    call: (exchange) =>
      exchange.createOrders([{ symbol: spot, type: 'market', side: 'buy', amount: 1 }], { type: 'margin' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a margin mode chooses the account of a cancel': {
    // The field `id` is filled even when the caller gives no client id; `foobar` is the filler
    // that the adapter sends. The order is found by `orderId`.
    call: (exchange) => exchange.cancelOrder('o1', spot, { marginMode: 'cross' }),
    dialogue: { 'DELETE /4/api/pro/v1/margin/order': answer({ info: { orderId: 'o1' } }) },
    body: { symbol: 'BTC/USDT', time: now, id: 'foobar', orderId: 'o1' },
  },
  "a client id goes beside the exchange's own, and not in its place": {
    // The client id takes the place of the filler, while `orderId` still names the order.
    call: (exchange) => exchange.cancelOrder('o1', spot, { clientOrderId: 'c1' }),
    dialogue: { 'DELETE /4/api/pro/v1/cash/order': answer({ info: { orderId: 'o1' } }) },
    body: { symbol: 'BTC/USDT', time: now, id: 'c1', orderId: 'o1' },
  },
  'so that it cancels nothing alone': {
    // Without an order id there is nothing in the request that names the order, so none is sent.
    call: (exchange) => exchange.cancelOrder('', spot, { clientOrderId: 'c1' }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'only the code 0 proves a cancel of all orders': {
    // An empty answer has no error in it but no code either. Taking it for success would report
    // orders as cancelled that may still be open.
    call: (exchange) => exchange.cancelAllOrders(swap),
    dialogue: { 'DELETE /4/api/pro/v2/futures/order/all': {} },
    body: { time: now, symbol: 'BTC-PERP' },
    throws: new BadResponse(),
  },
  'spot has no isolated margin': {
    call: (exchange) => exchange.cancelAllOrders(spot, { marginMode: 'isolated' }),
    dialogue: {},
    throws: new BadRequest('ascendex does not supported isolated margin trading'),
  },
  'a position is worth its size, without the open orders': {
    // The notional is 2 * 100 = 200; the 50 of open orders is not added. Size is reported without
    // its sign, and the side tells the direction.
    call: (exchange) => exchange.fetchPositions(),
    dialogue: {
      'GET /4/api/pro/v2/futures/position': answer({
        contracts: [
          { symbol: 'BTC-PERP', side: 'SHORT', position: '-2', markPrice: '100', buyOpenOrderNotional: '50' },
        ],
      }),
    },
    returns: [{ symbol: swap, side: 'short', contracts: 2, notional: 200 }],
  },
  'margin is reduced whatever the sign, and not cut to the step of contracts': {
    // The endpoint expects removed margin as a negative amount, while the result reports it as
    // positive. The contract step of 1 would cut 2.75 to 2, so it must not be applied.
    call: (exchange) => exchange.reduceMargin(swap, -2.75),
    dialogue: { 'POST /4/api/pro/v2/futures/isolated-position-margin': { code: 0 } },
    body: { symbol: 'BTC-PERP', amount: '-2.75' },
    returns: { type: 'reduce', amount: 2.75, code: 'USDT', status: 'ok' },
  },
  'the code 0 proves a transfer': {
    // The body uses the exchange's account names, `cash` and `futures`, while the result keeps the
    // caller's. As the answer holds nothing but its code, the amount and accounts come from the
    // call.
    call: (exchange) => exchange.transfer('USDT', 10, 'spot', 'swap'),
    dialogue: { 'POST /4/api/pro/v1/transfer': { code: 0 } },
    body: { amount: '10', asset: 'USDT', fromAccount: 'cash', toAccount: 'futures' },
    returns: { status: 'ok', amount: 10, fromAccount: 'spot', toAccount: 'swap' },
  },
  'a deposit address is that of the chain asked for': {
    // `SOL` is translated to the exchange's `Solana` for the query. The answer still lists
    // Ethereum first, so the adapter has to pick by chain and not by position.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'SOL' }),
    dialogue: {
      'GET /api/pro/v1/wallet/deposit/address?asset=USDT&blockchain=Solana': addresses(onEthereum, onSolana),
    },
    returns: { network: 'SOL', address: 'SolAddress', tag: '5' },
  },
  'its tag may stand under a name of its own': {
    // An empty `tagId` points to no field, and the tag is then taken from `destTag`. A single
    // address needs no choice of network.
    call: (exchange) => exchange.fetchDepositAddress('USDT'),
    dialogue: {
      'GET /api/pro/v1/wallet/deposit/address?asset=USDT': addresses({
        ...onEthereum,
        tagId: '',
        destTag: '7',
      }),
    },
    returns: { address: '0xab12', tag: '7' },
  },
  'even the only one must not be of another': {
    // The query asks for Solana and the one address returned is on Ethereum. Handing it out could
    // send a deposit to the wrong chain.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { chainName: 'Solana' }),
    dialogue: {
      'GET /api/pro/v1/wallet/deposit/address?asset=USDT&blockchain=Solana': addresses(onEthereum),
    },
    throws: new InvalidAddress(),
  },
  'and of several none is chosen for the caller': {
    // With two chains in the answer and no network given, picking the first would be a guess about
    // where money is sent.
    call: (exchange) => exchange.fetchDepositAddress('USDT'),
    dialogue: { 'GET /api/pro/v1/wallet/deposit/address?asset=USDT': addresses(onEthereum, onSolana) },
    throws: new ArgumentsRequired(),
  },
  'a window of candles ends at its limit, or at until if that is earlier': {
    // The end is sent one millisecond later than the last time wanted. A limit of 1000 is held to
    // 500 candles: 500 * 60000 + 1 = 30000001. In the second call `until` lies before the end of
    // that window, which gives 60001.
    call: async (exchange) => {
      await exchange.fetchOHLCV(spot, '1m', 0, 1000);
      return exchange.fetchOHLCV(spot, '1m', 0, undefined, { until: 60000 });
    },
    dialogue: {
      'GET /api/pro/v1/barhist?symbol=BTC%2FUSDT&interval=1&from=0&to=30000001': answer([]),
      'GET /api/pro/v1/barhist?symbol=BTC%2FUSDT&interval=1&from=0&to=60001': answer([
        { data: { ts: 60000, o: '1', h: '4', l: '0.5', c: '2', v: '7' } },
      ]),
    },
    returns: [[60000, 1, 4, 0.5, 2, 7]],
  },
  'the last candle before a time is not pushed out by the next one': {
    // The window is 59999 to 120000, and the answer includes the candle that opens at 120000,
    // after `until`. It must be dropped before the limit of 1 is applied, or the later candle
    // would be the one kept.
    call: (exchange) => exchange.fetchOHLCV(spot, '1m', undefined, 1, { until: 119_999 }),
    dialogue: {
      'GET /api/pro/v1/barhist?symbol=BTC%2FUSDT&interval=1&from=59999&to=120000': answer([
        { data: { ts: 60_000, c: '2' } },
        { data: { ts: 120_000, c: '3' } },
      ]),
    },
    returns: [{ 0: 60_000 }],
  },
  'a cancel tells by its message whether the order is gone': {
    call: (exchange) => exchange.cancelOrder('o1', spot),
    dialogue: {
      'DELETE /4/api/pro/v1/cash/order': { code: 300019, message: 'Trying to cancel non-open order' },
    },
    throws: new OrderNotFound(),
  },
  'a refusal raises the class of its code': {
    // The code 300011 alone picks the class here; the message keeps the whole raw answer.
    call: (exchange) => exchange.createOrder(spot, 'market', 'buy', 1),
    dialogue: { 'POST /4/api/pro/v1/cash/order': { code: 300011, message: 'Not enough.' } },
    throws: new InsufficientFunds('ascendex {"code":300011,"message":"Not enough."}'),
  },
});
