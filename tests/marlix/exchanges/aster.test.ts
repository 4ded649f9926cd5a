/*
 * Checks an adapter that talks to two services, one for spot and one for perpetuals, and signs
 * private requests with a wallet key. Expected signatures are fixed texts where the exact fields
 * matter; elsewhere `signed` checks the fields and only the shape of the signature. The first
 * table loads both catalogues, the second starts with `markets`, and most of its cases have no
 * builder, so no approval comes before an order. The last test works without the harness and
 * watches in which order waiting requests leave.
 */
import { expect, test, vi } from 'vitest';
import {
  ArgumentsRequired,
  AuthenticationError,
  BadRequest,
  InsufficientFunds,
  NotSupported,
} from '../../../marlix/base/errors.ts';
import { aster } from '../../../marlix/exchanges/aster/index.ts';
import { now, reply, testAdapter } from '../harness.ts';

/**
 * Sixteen hex digits repeated four times give the 64 digits of a 32-byte key. The fixed signatures
 * below hold for this key only.
 */
const credentials = { privateKey: `0x${'0123456789abcdef'.repeat(4)}` };
/**
 * The address that belongs to the key above. It is the signer in the signed requests, and the user
 * too unless a wallet address is set.
 */
const user = '0xfcad0b19bb29d4674531d6f115237e16afce377c';
/**
 * Four digits repeated ten times give the 40 of an address. It serves as builder, as main wallet
 * and as receiver of a withdrawal.
 */
const other = `0x${'ab12'.repeat(10)}`;
/**
 * The clock in milliseconds times 1000; a later request at the same moment gets the next number,
 * as the approval below shows with `nonce + 1`.
 */
const nonce = now * 1000;
/**
 * These fields keep this order because the fixed bodies and addresses are compared as text.
 */
const front = `nonce=${nonce}&user=${user}&signer=${user}`;

// From ethers 6, `Wallet.signTypedData`.
const signatures = {
  bare: '0xe80188c7efa7b707473f82ae50dcf84c3efcfbd377830ba7daca09de9af2a6db75d6fe3e323db2c8435e3387d374c114fc7a5f0b26c8daa00d7d4626a25121a11b',
  list: '0xb6144a161452eb909fdab371de99c5afbd2d772d38e5c7e85f5811ee2b55b76f1d795a08e4c636a5fe099421b620595b3f642fb9d34a9f64c0a98b8c1d887f051c',
  approval:
    '0x3f4b720aa73e2548052a659291dc437a796d1b234e1a1d5d10e9c35585d6763c5b10d351df2326643fd4f6ef253ffcbad8376185371d35dbc9986e437cbc97461b',
  withdrawal:
    '0xaf7c6cec19d8c2516f3425e02b4e7b2e29fefb91e546eb09a847117d4b5649247c8364925b8812eb2f0a501508ddbbf98c51e31b0a529e34465b74e2ebbcb3da1b',
};

const spot = 'BTC/USDT';
const swap = 'BTC/USDT:USDT';
/**
 * Spot and perpetual share the id `BTCUSDT`, so an id alone never tells which market is meant; the
 * service that was asked has to decide.
 */
const markets = [spot, swap].map((symbol) => ({
  id: 'BTCUSDT',
  symbol,
  precision: { amount: 0.001, price: 0.01 },
}));
const withBuilder = { options: { builder: other } };

/** Exactly these fields between the three that every request begins with and the signature. */
const signed = (fields: string) =>
  new RegExp(`^nonce=\\d+&user=${user}&signer=${user}&${fields}&signature=0x[\\da-f]{130}$`);

const pair = { symbol: 'BTCUSDT', baseAsset: 'BTC', quoteAsset: 'USDT', status: 'TRADING' };
/**
 * The spot symbol states its amount step as a number of decimals, 4 for 0.0001, but its price step
 * as a tick size. The second futures entry has no contract type and no base, and must not become a
 * market.
 */
const catalogues = {
  'GET https://sapi.asterdex.com/api/v3/exchangeInfo': {
    assets: [{ asset: 'USDT' }],
    symbols: [{ ...pair, quantityPrecision: 4, filters: [{ filterType: 'PRICE_FILTER', tickSize: '0.1' }] }],
  },
  'GET https://fapi.asterdex.com/fapi/v3/exchangeInfo': {
    symbols: [
      { ...pair, contractType: 'PERPETUAL', marginAsset: 'USDT' },
      { ...pair, contractType: '', marginAsset: 'USDT', baseAsset: '' },
    ],
  },
};

testAdapter(aster, credentials, undefined, {
  'markets of both services load without a key': {
    // The key is empty although a builder is set, so loading public data must not try to sign or
    // to approve anything.
    call: async (exchange) => Object.values(await exchange.loadMarkets()),
    settings: { privateKey: '', ...withBuilder },
    dialogue: catalogues,
    returns: [
      { symbol: spot, precision: { amount: 0.0001, price: 0.1 }, active: true },
      { symbol: swap, linear: true, contractSize: 1, taker: 0.00035 },
    ],
  },
  'the sign-ins of a first call share one approval, and the builder gets a fee on perpetuals': {
    // Nothing is loaded yet, so this one call asks for both catalogues, finds no approved builder
    // and approves it before the order. The approval is signed with the second nonce, as the
    // signed question before it uses one too. The rate 0.001 appears both as the approved maximum
    // and as the fee of the order.
    call: (exchange) => exchange.createOrder(swap, 'market', 'buy', 1),
    settings: withBuilder,
    dialogue: {
      ...catalogues,
      'GET /fapi/v3/builder?*': [],
      'POST /fapi/v3/approveBuilder': reply({
        expects: {
          body: `nonce=${nonce + 1}&user=${user}&builder=${other}&builderName=marlix&maxFeeRate=0.001&signatureChainId=1666&asterChain=Mainnet&signature=${signatures.approval}`,
        },
        body: { code: 200 },
      }),
      'POST /fapi/v3/order': { orderId: 1 },
    },
    body: signed(`symbol=BTCUSDT&side=BUY&type=MARKET&quantity=1&builder=${other}&feeRate=0.001`),
  },
});

testAdapter(aster, credentials, markets, {
  'a balance is signed in the address, and without a builder nothing is approved': {
    // A GET carries the signed fields and the signature in its query, not in a body. With no other
    // parameters the signature covers the three opening fields alone. Used is 100 - 60 = 40.
    call: (exchange) => exchange.fetchBalance({ type: 'swap' }),
    dialogue: {
      [`GET /fapi/v3/balance?${front}&signature=${signatures.bare}`]: [
        { asset: 'USDT', balance: '100', availableBalance: '60' },
      ],
    },
    returns: { USDT: { free: 60, used: 40, total: 100 } },
  },
  'an API wallet signs for the wallet of the main account': {
    // `user` becomes the configured main wallet while `signer` stays the address of the key.
    // Swapping them would ask for the wrong account.
    call: (exchange) => exchange.cancelOrder('7', swap),
    settings: { walletAddress: other },
    dialogue: { 'DELETE /fapi/v3/order': { orderId: 7 } },
    body: new RegExp(`^nonce=${nonce}&user=${other}&signer=${user}&symbol=BTCUSDT&orderId=7&signature=`),
  },
  'a key that cannot be read is a wrong login': {
    // The key is read before anything is sent, and a failure there is raised as a login error and
    // not as an internal one of the signing code.
    call: (exchange) => exchange.fetchBalance(),
    settings: { privateKey: '0xnot-a-key' },
    dialogue: {},
    throws: new AuthenticationError(),
  },
  'the option builderFee stops approval and fee': {
    // The dialogue contains neither the builder question nor an approval, although a builder is
    // set.
    call: (exchange) => exchange.createOrder(swap, 'market', 'buy', 1),
    settings: { options: { builder: other, builderFee: false } },
    dialogue: { 'POST /fapi/v3/order': { orderId: 1 } },
    body: signed('symbol=BTCUSDT&side=BUY&type=MARKET&quantity=1'),
  },
  'after a refused approval the order goes without the fee': {
    // The approval's error must not reach the caller: the order matters more than the fee. Builder
    // and rate are then left out, since the exchange has not accepted them.
    call: (exchange) => exchange.createOrder(swap, 'market', 'buy', 1),
    settings: withBuilder,
    dialogue: {
      'GET /fapi/v3/builder?*': [],
      'POST /fapi/v3/approveBuilder': { code: -1000, msg: 'No.' },
      'POST /fapi/v3/order': { orderId: 1 },
    },
    body: signed('symbol=BTCUSDT&side=BUY&type=MARKET&quantity=1'),
  },
  'a post-only stop order': {
    // The price is rounded to the nearest step, 99.999 to 100, while the amount is cut, 1.2345 to
    // 1.234. Post-only wins over the given `GTC` and is sent as `GTX`. The type `STOP` means a
    // limit order behind a trigger, so it is read back as `limit`.
    call: (exchange) =>
      exchange.createOrder(swap, 'limit', 'sell', 1.2345, 99.999, {
        triggerPrice: 100.004,
        postOnly: true,
        timeInForce: 'GTC',
        clientOrderId: 'c1',
        reduceOnly: true,
      }),
    dialogue: {
      'POST /fapi/v3/order': {
        orderId: 7,
        symbol: 'BTCUSDT',
        positionSide: 'BOTH',
        type: 'STOP',
        timeInForce: 'GTX',
        status: 'NEW',
      },
    },
    body: signed(
      'symbol=BTCUSDT&side=SELL&newClientOrderId=c1&type=STOP&stopPrice=100&quantity=1.234&price=100&timeInForce=GTX&reduceOnly=true',
    ),
    returns: { id: '7', symbol: swap, type: 'limit', postOnly: true, status: 'open' },
  },
  'a spot market purchase with a price is sized by what it costs': {
    // The cost is 0.7 * 10.019 = 7.0133, cut to 7.01 on the price step, and it replaces the
    // quantity in the request.
    call: (exchange) => exchange.createOrder(spot, 'market', 'buy', 0.7, 10.019),
    dialogue: { 'POST /api/v3/order': { orderId: 1, symbol: 'BTCUSDT' } },
    body: signed('symbol=BTCUSDT&side=BUY&type=MARKET&quoteOrderQty=7.01'),
    returns: { symbol: spot },
  },
  'a sale by its amount': {
    // The same price is given as for the purchase, but a sale ignores it and sends the quantity.
    call: (exchange) => exchange.createOrder(spot, 'market', 'sell', 0.7, 10.019),
    dialogue: { 'POST /api/v3/order': { orderId: 1 } },
    body: signed('symbol=BTCUSDT&side=SELL&type=MARKET&quantity=0.7'),
  },
  'a trailing stop waits for its activation price': {
    // Both prices are present in the answer, and for a trailing type the activation price of 80
    // goes before the stop price of 90.
    call: (exchange) => exchange.fetchOrder('1', swap),
    dialogue: {
      'GET /fapi/v3/order?*': {
        orderId: 1,
        type: 'TRAILING_STOP_MARKET',
        stopPrice: '90',
        activatePrice: '80',
      },
    },
    returns: { triggerPrice: 80 },
  },
  'a trailing stop would lose a limit price': {
    // The order is refused before sending, because going on without the 100 would drop a limit
    // that the caller set.
    call: (exchange) => exchange.createOrder(swap, 'limit', 'sell', 1, 100, { trailingPercent: 1 }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a list is signed as JSON, and a refused entry keeps its place': {
    // The ids are sent as JSON texts, percent-encoded in the body. Answers come in the order of
    // the ids, so the refused first entry stays in the result as `rejected` and the second still
    // lines up with id 2.
    call: (exchange) => exchange.cancelOrders(['1', '2'], swap),
    dialogue: {
      'DELETE /fapi/v3/batchOrders': [
        { code: -2011, msg: 'Unknown order sent.' },
        { orderId: 2, status: 'CANCELED' },
      ],
    },
    body: `${front}&symbol=BTCUSDT&orderIdList=%5B%221%22%2C%222%22%5D&signature=${signatures.list}`,
    returns: [
      { status: 'rejected', symbol: swap },
      { id: '2', status: 'canceled' },
    ],
  },
  'an empty list must not cancel every spot order': {
    // Spot uses the address `allOpenOrders` for lists as well, where a request without a list
    // would cancel everything for the symbol. The empty list in the parameters must not get past
    // the check either.
    call: (exchange) => exchange.cancelOrders([], spot, { origClientOrderIdList: [] }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'nor may a parameter take the list away': {
    // An undefined parameter that overwrote the list would leave only the symbol in the request,
    // which at this address means all orders.
    call: (exchange) => exchange.cancelOrders(['1'], spot, { orderIdList: undefined }),
    dialogue: { 'DELETE /api/v3/allOpenOrders': { code: 200 } },
    body: signed('symbol=BTCUSDT&orderIdList=%5B%221%22%5D'),
  },
  'a last price keeps its unified symbol although the parameters name its id': {
    // The raw id in the parameters goes into the query, but the result is still keyed by the
    // perpetual's symbol, which the shared id could not tell apart from spot.
    call: (exchange) => exchange.fetchLastPrices([swap], { symbol: 'BTCUSDT' }),
    dialogue: { 'GET /fapi/v3/ticker/price?symbol=BTCUSDT': { symbol: 'BTCUSDT', price: '100' } },
    returns: { [swap]: { symbol: swap, price: 100 } },
  },
  ...Object.fromEntries(
    [{ chainId: 42161 }, { network: 'ARBONE' }, { network: 'arbitrum', chainId: '42161' }].map((chain) => [
      `a withdrawal signs name and id of its chain, given ${JSON.stringify(chain)}`,
      {
        // Name, id, or both with the id as text must lead to the same chain 42161 and so to the
        // same inner signature. That signature is one field of a request which is then signed as a
        // whole. Each title includes its chain as JSON, because equal keys would overwrite each
        // other in `fromEntries`.
        call: (exchange: aster) => exchange.withdraw('USDT', 12.5, other, undefined, { ...chain, fee: 0.5 }),
        dialogue: { 'POST /api/v3/aster/user-withdraw': { withdrawId: 'w1', hash: '0x1' } },
        body: signed(
          `asset=USDT&receiver=${other}&userNonce=${nonce}&chainId=42161&fee=0.5&amount=12.5&userSignature=${signatures.withdrawal}`,
        ),
        returns: { id: 'w1', txid: '0x1' },
      },
    ]),
  ),
  ...Object.fromEntries(
    [{ chainId: 10 }, { network: 'ERC20', chainId: 56 }, { network: 'SOL', chainId: 1 }].map((chain) => [
      `a withdrawal is refused for ${JSON.stringify(chain)}`,
      {
        // Where name and id are both given and disagree, as with `ERC20` and 56, neither is
        // preferred. Nothing is sent, since the wrong choice would move money on another chain.
        call: (exchange: aster) => exchange.withdraw('USDT', 1, other, undefined, { ...chain, fee: 1 }),
        dialogue: {},
        throws: new BadRequest(),
      },
    ]),
  ),
  'a transfer names its direction, and its word of success is no currency': {
    // The direction is one word, `FUTURE_SPOT`, built from both accounts. In the answer `SUCCESS`
    // becomes the status `ok`, and the currency is still the one from the call.
    call: (exchange) => exchange.transfer('USDT', 5, 'swap', 'spot'),
    dialogue: { 'POST /api/v3/asset/wallet/transfer': { code: 200, tranId: 9, status: 'SUCCESS' } },
    body: signed(`asset=USDT&amount=5&kindType=FUTURE_SPOT&clientTranId=${now}`),
    returns: { id: '9', currency: 'USDT', status: 'ok' },
  },
  'margin is money, and not cut to the step of contracts': {
    call: (exchange) => {
      // The amount step is raised to 1 before the call, so that a wrongly applied step would show
      // as 2 instead of 2.75.
      exchange.market(swap).precision.amount = 1;
      return exchange.reduceMargin(swap, 2.75);
    },
    dialogue: { 'POST /fapi/v3/positionMargin': { code: 200, amount: 2.75, type: 2 } },
    body: signed('type=2&symbol=BTCUSDT&amount=2.75'),
    returns: { type: 'reduce', amount: 2.75, code: 'USDT', status: 'ok' },
  },
  'best prices belong to the market of the service that told them': {
    // The entry gives only the shared id, so the perpetual follows from the address that answered.
    call: (exchange) => exchange.fetchBidsAsks([swap]),
    dialogue: { 'GET /fapi/v3/ticker/bookTicker': [{ symbol: 'BTCUSDT', bidPrice: '100' }] },
    returns: { [swap]: { symbol: swap, bid: 100 } },
  },
  'a public spot trade counts quote money first': {
    // `qty` holds the quote money here, 20000, and `baseQty` the amount: 0.5 * 40000 = 20000.
    // Reading `qty` as the amount would be wrong by the factor of the price.
    call: (exchange) => exchange.fetchTrades(spot),
    dialogue: {
      'GET /api/v3/trades?symbol=BTCUSDT': [{ id: 1, price: '40000', qty: '20000', baseQty: '0.5' }],
    },
    returns: [{ amount: 0.5, cost: 20000 }],
  },
  'of a long time only its start is sent, and later trades are left out': {
    // The span is a full hour, and no end time is sent for it. The adapter therefore filters the
    // answer itself: a trade exactly at `until` stays, one a millisecond later goes.
    call: (exchange) => exchange.fetchTrades(swap, 0, 5, { until: 3_600_000 }),
    dialogue: {
      'GET /fapi/v3/aggTrades?symbol=BTCUSDT&startTime=0&limit=5': [
        { a: 1, p: '10', q: '2', T: 3_600_000 },
        { a: 2, p: '10', q: '2', T: 3_600_001 },
      ],
    },
    returns: [{ id: '1' }],
  },
  'a whole history of trades goes on by the ids of the aggregated ones': {
    // The first page is found by time, the next by `fromId`, starting with the last id already
    // seen. Trade 2 therefore arrives twice and must appear once. Going on by id loses no trades
    // that share a millisecond, and a page shorter than 2 is the last.
    call: (exchange) =>
      exchange.fetchTrades(swap, 1690000000001, undefined, { paginate: true, maxEntriesPerRequest: 2 }),
    dialogue: {
      'GET /fapi/v3/aggTrades?symbol=BTCUSDT&startTime=1690000000001&limit=2': [
        { a: 1, p: '10', q: '2', T: 1690000000001 },
        { a: 2, p: '10', q: '2', T: 1690000000002 },
      ],
      'GET /fapi/v3/aggTrades?symbol=BTCUSDT&limit=2&fromId=2': [{ a: 2, p: '10', q: '2', T: 1690000000002 }],
    },
    returns: [{ id: '1' }, { id: '2' }],
  },
  'positions take their maintenance rate from the brackets': {
    // The bracket follows the size of the notional: 60000 lies above the floor of 50000, so 60000
    // * 0.005 = 300, and at leverage 20 the initial margin is 3000. A position of 0 is left out.
    // Without a notional it is 2 * 20000 = 40000, giving 40000 * 0.004 = 160. With no mark price
    // either, no bracket can be chosen and the rate stays undefined.
    call: (exchange) => exchange.fetchPositions(undefined, { symbol: 'BTCUSDT' }),
    dialogue: {
      [`GET /fapi/v3/leverageBracket?${front}&signature=*`]: [
        {
          symbol: 'BTCUSDT',
          brackets: [
            { notionalFloor: 0, maintMarginRatio: '0.004' },
            { notionalFloor: 50000, maintMarginRatio: '0.005' },
          ],
        },
      ],
      'GET /fapi/v3/positionRisk?*&symbol=BTCUSDT&*': [
        { symbol: 'BTCUSDT', entryPrice: '30000', positionAmt: '-2', notional: '-60000', leverage: '20' },
        { symbol: 'BTCUSDT', entryPrice: '0', positionAmt: '0' },
        { symbol: 'BTCUSDT', entryPrice: '30000', positionAmt: '-2', markPrice: '20000' },
        { symbol: 'BTCUSDT', entryPrice: '30000', positionAmt: '-2' },
      ],
    },
    returns: [
      { symbol: swap, side: 'short', contracts: 2, maintenanceMargin: 300, initialMargin: 3000 },
      { side: 'short', notional: 40000, maintenanceMargin: 160 },
      { side: 'short', maintenanceMarginPercentage: undefined },
    ],
  },
  'a refusal raises the class of its code': {
    // The HTTP status 400 alone would say little; the code in the body decides the class.
    call: (exchange) => exchange.createOrder(swap, 'market', 'buy', 1),
    dialogue: { 'POST /fapi/v3/order': reply({ status: 400, body: { code: -2019, msg: 'Margin' } }) },
    throws: new InsufficientFunds('aster {"code":-2019,"msg":"Margin"}'),
  },
});

test('no order waits for what is read', async () => {
  // The fake clock must be in place before the exchange is created, so that its waiting runs on
  // time that the test can advance.
  vi.useFakeTimers();
  const exchange = new aster(credentials);
  const sent: string[] = [];
  // Records method and path in place of any network traffic. The requests below are started with
  // `void`, as they are meant to wait together and not one after another.
  exchange.fetch = async (address, method) => void sent.push(`${method} ${new URL(address).pathname}`);
  for (let count = 0; count < 2; count++) void exchange.fapiPublicGetV3Ticker24hr();
  void exchange.sapiPrivateGetV3Account();
  // An order waits for this answer.
  void exchange.fapiPrivateGetV3Builder();
  // The two orders are called last, after three reads and the builder question, so anything sent
  // ahead of its turn can be told from the list.
  void exchange.fapiPrivatePostV3Order();
  void exchange.sapiPrivateDeleteV3Order();
  await vi.advanceTimersByTimeAsync(1000);
  // The first ticker had already left when the others came. After it go the builder question and
  // the orders, in the order of their calls, while the second ticker and the account still wait.
  expect(sent).toEqual([
    'GET /fapi/v3/ticker/24hr',
    'GET /fapi/v3/builder',
    'POST /fapi/v3/order',
    'DELETE /api/v3/order',
  ]);
  // Running the clock out shows that the overtaken reads are only delayed: they follow in the
  // order in which they were called.
  await vi.runAllTimersAsync();
  expect(sent.slice(4)).toEqual(['GET /fapi/v3/ticker/24hr', 'GET /api/v3/account']);
  vi.useRealTimers();
});
