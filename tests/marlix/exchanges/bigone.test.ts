/*
 * Checks the bigone adapter on canned answers, from the bearer token it sends to the records it
 * returns or the error it throws. Successful spot and account answers come wrapped in a code and
 * data, which ok() builds, while contract answers arrive bare. The first table loads markets and
 * currencies itself; the second is given three markets, whose contract sizes enter into the
 * expected volumes. Several entries expect an error where a call cannot be carried out as meant.
 */
import { createHmac } from 'node:crypto';
import {
  ArgumentsRequired,
  BadResponse,
  InvalidOrder,
  NotSupported,
  OrderNotFound,
} from '../../../marlix/base/errors.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { bigone } from '../../../marlix/exchanges/bigone/index.ts';
import { now, reply, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
const markets = [
  { id: 'BTC-USDT', symbol: 'BTC/USDT' },
  { id: 'BTCUSDT', symbol: 'BTC/USDT:USDT', contractSize: 0.001 },
  { id: 'BTCUSD', symbol: 'BTC/USD:BTC', contractSize: 1 },
];

/**
 * Makes a JSON Web Token: header and payload as base64url, then an HMAC-SHA256 over both, joined
 * by dots. Key and secret repeat those of credentials, so a change there has to be made here as
 * well.
 */
function tokenOf(nonce: string): string {
  // Field order and the lack of spaces are signed too, so a reordered payload gives another token.
  const parts = ['{"alg":"HS256","typ":"JWT"}', `{"type":"OpenAPIV2","sub":"key","nonce":"${nonce}"}`];
  const text = parts.map((part) => Buffer.from(part).toString('base64url')).join('.');
  return `${text}.${createHmac('sha256', 'secret').update(text).digest('base64url')}`;
}

const ok = (data: unknown) => ({ code: 0, data });
const MINUTE = 60_000;
const candlesUntil = (time: number) =>
  `GET /api/v3/asset_pairs/BTC-USDT/candles?period=min1&limit=500&time=${encodeURIComponent(new Date(time).toISOString())}`;
const sent = { asset_pair_name: 'BTC-USDT', side: 'BID' };
const addresses = ok([
  { chain: 'Ethereum', value: '0xabc', memo: '' },
  { chain: 'Tron', value: 'Tabc' },
]);

testAdapter(bigone, credentials, undefined, {
  'markets load although the website, which has a host of its own, fails': {
    // Keys hold whole URLs here, since the assets come from another host than the markets. Scales
    // are counts of decimals: 2 gives 0.01 and 4 gives 0.0001.
    call: (exchange) => exchange.loadMarkets(),
    dialogue: {
      'GET https://big.one/api//v3/assets': reply({ status: 503 }),
      'GET https://api.big.one/api/v3/asset_pairs': ok([
        {
          name: 'ONE-USDT',
          base_asset: { symbol: 'ONE' },
          quote_asset: { symbol: 'USDT' },
          base_scale: 2,
          quote_scale: 4,
        },
      ]),
      'GET https://api.big.one/api/contract/v2/symbols': [
        {
          symbol: 'BTCUSD',
          baseCurrency: 'BTC',
          quoteCurrency: 'USD',
          settleCurrency: 'BTC',
          isInverse: true,
          multiplier: 10,
        },
      ],
    },
    headers: { 'user-agent': 'marlix/bigone-v3' },
    returns: {
      'BigONE Token/USDT': { precision: { amount: 0.01, price: 0.0001 }, taker: 0.001 },
      'BTC/USD:BTC': { inverse: true, linear: false, contractSize: 10 },
    },
  },
  'currencies have their gateways as networks': {
    // A withdrawal_scale goes before scale: 2 against 8 gives BTC3L a precision of 0.01.
    call: (exchange) => exchange.fetchCurrencies(),
    dialogue: {
      'GET /api//v3/assets': ok([
        {
          symbol: 'USDT',
          scale: 8,
          binding_gateways: [{ gateway_name: 'Tron', withdrawal_fee: '1', is_deposit_enabled: true }],
        },
        { symbol: 'BTC3L', withdrawal_scale: 2, scale: 8 },
      ]),
    },
    returns: {
      USDT: { type: 'crypto', fee: 1, deposit: true, networks: { TRC20: { id: 'Tron' } } },
      BTC3L: { type: 'leveraged', precision: 0.01 },
    },
  },
});

testAdapter(bigone, credentials, markets, {
  'the token holds the time in nanoseconds, a little behind the clock': {
    // The nonce is now - 100 in milliseconds with six zeros appended as text, since nanoseconds
    // exceed the integers that a number holds exactly. The balance includes what is locked, so
    // free is 2 - 0.5 = 1.5.
    call: (exchange) => exchange.fetchBalance({ type: 'funding' }),
    dialogue: {
      'GET /api/v3/viewer/fund/accounts': ok([{ asset_symbol: 'BTC', balance: '2', locked_balance: '0.5' }]),
    },
    headers: { authorization: `Bearer ${tokenOf(`${now - 100}000000`)}` },
    returns: { BTC: { free: 1.5, used: 0.5, total: 2 } },
  },
  'the spot account does not answer for contracts, nor for accounts that there are not': {
    call: async (exchange) => {
      const calls = [
        exchange.fetchBalance({ type: 'swap' }),
        exchange.fetchBalance({ type: 'earn' }),
        exchange.fetchMyTrades('BTC/USDT:USDT'),
        exchange.cancelOrder('1', 'BTC/USDT:USDT'),
      ];
      // Catching per call turns a rejection into its name, so that the four can be compared;
      // Promise.all alone would reject with the first.
      return Promise.all(calls.map((call) => call.catch(({ name }) => name)));
    },
    dialogue: {},
    returns: ['NotSupported', 'NotSupported', 'NotSupported', 'NotSupported'],
  },
  'a given direction decides the operator, and IOC counts in any letter case': {
    // The direction given leads to LTE, while the next entry, also a buy but without one, gets
    // GTE.
    call: (exchange) =>
      exchange.createOrder('BTC/USDT', 'limit', 'buy', 2, 90, {
        triggerPrice: 95,
        triggerDirection: 'descending',
        timeInForce: 'ioc',
        clientOrderId: 'c1',
      }),
    dialogue: {
      'POST /api/v3/viewer/orders': ok({
        id: 1,
        side: 'BID',
        type: 'STOP_LIMIT',
        state: 'PENDING',
        stop_price: '95',
      }),
    },
    body: {
      ...sent,
      type: 'STOP_LIMIT',
      amount: '2',
      price: '90',
      stop_price: '95',
      operator: 'LTE',
      immediate_or_cancel: true,
      client_order_id: 'c1',
    },
    returns: { id: '1', type: 'limit', status: 'open', triggerPrice: 95 },
  },
  'a market buy is sized in coins, and is read back so; an empty trigger hides no other': {
    // The price of 100 must not turn the 2 BTC into an amount of 200. Cost comes from what was
    // filled, 1.5 * 100 = 150. The empty triggerPrice gives way to stopPrice, and a stop_price of
    // '0' in the answer means no trigger.
    call: (exchange) =>
      exchange.createOrder('BTC/USDT', 'market', 'buy', 2, 100, { triggerPrice: '', stopPrice: 105 }),
    dialogue: {
      'POST /api/v3/viewer/orders': ok({
        id: 1,
        side: 'BID',
        type: 'MARKET',
        amount: '2',
        filled_amount: '1.5',
        avg_deal_price: '100',
        stop_price: '0',
      }),
    },
    body: { ...sent, type: 'STOP_MARKET', amount: '2', stop_price: '105', operator: 'GTE' },
    returns: { cost: 150, amount: 2, filled: 1.5, triggerPrice: undefined },
  },
  'a limit order has a price, also while it waits': {
    call: (exchange) => exchange.createOrder('BTC/USDT', 'limit', 'buy', 2, undefined, { triggerPrice: 95 }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'money is never taken for coins': {
    // A buy for 500 USDT taken as an amount would order 500 BTC. Stating the cost by parameter,
    // option or method is therefore expected to be refused, as is a bare amount without a price.
    call: async (exchange) => {
      const option = 'createMarketBuyOrderRequiresPrice';
      const buy = (params: Dict) => exchange.createOrder('BTC/USDT', 'market', 'buy', 500, undefined, params);
      const calls = [() => buy({ cost: 500 }), () => buy({ [option]: false })];
      for (const isRequired of [true, false]) {
        // Kept as a function because the option is state of the shared exchange and has to be set
        // just before its own call.
        calls.push(() => {
          exchange.options[option] = isRequired;
          return exchange.createMarketBuyOrderWithCost('BTC/USDT', 500);
        });
      }
      const names = [];
      // One call at a time, so that no call sees the option of another. The bare buy runs last,
      // when the loop has left the option at false. A call that went through would put its order
      // among the names and spoil the comparison.
      for (const call of [...calls, () => buy({})]) names.push(await call().catch(({ name }) => name));
      return names;
    },
    dialogue: {},
    returns: Array(5).fill('NotSupported'),
  },
  'an order that is missing is no missing market': {
    call: (exchange) => exchange.cancelOrder('mine-9'),
    dialogue: {
      'POST /api/v3/viewer/orders/mine-9/cancel': reply({
        status: 404,
        body: { code: 10013, message: 'No.' },
      }),
    },
    throws: new OrderNotFound('bigone {"code":10013,"message":"No."}'),
  },
  'orders that could not be cancelled are told': {
    // One answer holds both lists. Leaving out the failed one would let a caller believe that
    // order 2 is gone.
    call: (exchange) => exchange.cancelAllOrders('BTC/USDT'),
    dialogue: { 'POST /api/v3/viewer/orders/cancel': ok({ cancelled: [1], failed: [2] }) },
    returns: [
      { id: '1', status: 'canceled' },
      { id: '2', status: 'failed' },
    ],
  },
  'a rejected order and a withdrawal that came to nothing say so': {
    call: async (exchange) => [await exchange.fetchOrder('1'), ...(await exchange.fetchWithdrawals())],
    dialogue: {
      'GET /api/v3/viewer/orders/1': ok({ id: 1, state: 'REJECTED' }),
      'GET /api/v3/viewer/withdrawals': ok([
        { id: 2, state: 'FAILED' },
        { id: 3, state: 'CANCELLED' },
      ]),
    },
    returns: [{ status: 'rejected' }, { status: 'failed' }, { status: 'canceled' }],
  },
  'each party pays its fee in what it receives': {
    // A buyer receives BTC and a seller USDT. In the third trade both sides are the caller's: the
    // taker buys and pays 0.4 BTC, the maker sells and pays 0.3 USDT, so neither role fits and the
    // fees form a list.
    call: (exchange) => exchange.fetchMyTrades('BTC/USDT'),
    dialogue: {
      'GET /api/v3/viewer/trades?asset_pair_name=BTC-USDT': ok([
        {
          id: 1,
          side: 'BID',
          taker_side: 'BID',
          taker_fee: '0.1',
          maker_order_id: 'other',
          taker_order_id: 'own',
        },
        { id: 2, side: 'BID', taker_side: 'ASK', maker_fee: '0.2' },
        { id: 3, side: 'SELF_TRADING', taker_side: 'BID', maker_fee: '0.3', taker_fee: '0.4' },
      ]),
    },
    returns: [
      { order: 'own', side: 'buy', takerOrMaker: 'taker', fee: { cost: 0.1, currency: 'BTC' } },
      { side: 'buy', takerOrMaker: 'maker', fee: { cost: 0.2, currency: 'BTC' } },
      {
        takerOrMaker: undefined,
        fees: [
          { cost: 0.3, currency: 'USDT' },
          { cost: 0.4, currency: 'BTC' },
        ],
      },
    ],
  },
  "a contract's volume is counted in coins": {
    // The inverse contract's turnover is already in BTC and serves as base volume. For the linear
    // one it is 3038595 * 0.001 = 3038.595. Quote volume is volume24hInUsd in both, not the linear
    // turnover of 204000.
    call: (exchange) => exchange.fetchTickers(['BTC/USD:BTC', 'BTC/USDT:USDT']),
    dialogue: {
      'GET /api/contract/v2/instruments': [
        { symbol: 'BTCUSD', volume24h: 8000143, turnover24h: 117.5, volume24hInUsd: 7899323.9 },
        { symbol: 'BTCUSDT', volume24h: 3038595, turnover24h: 204000, volume24hInUsd: 203998.5 },
      ],
    },
    returns: {
      'BTC/USD:BTC': { baseVolume: 117.5, quoteVolume: 7899323.9 },
      'BTC/USDT:USDT': { baseVolume: 3038.595, quoteVolume: 203998.5 },
    },
  },
  "a contract's book is sorted before it is cut": {
    // JavaScript lists whole-number keys in ascending order, so the bids arrive as 99, 100, 101.
    // Cutting to 2 before sorting would lose the best one, 101.
    call: (exchange) => exchange.fetchOrderBook('BTC/USDT:USDT', 2),
    dialogue: {
      'GET /api/contract/v2/depth@BTCUSDT/snapshot': { bids: { 100: 1, 101: 2, 99: 3 }, asks: { 102.5: 4 } },
    },
    returns: {
      bids: [
        [101, 2],
        [100, 1],
      ],
      asks: [[102.5, 4]],
    },
  },
  'candles are asked for by the end of their window': {
    // The last millisecond wanted is until, so the window ends one later: 59_999 + 1 = 60_000,
    // which is 00:01:00.
    call: (exchange) => exchange.fetchOHLCV('BTC/USDT', '1m', 0, undefined, { until: 59_999 }),
    dialogue: {
      'GET /api/v3/asset_pairs/BTC-USDT/candles?period=min1&limit=500&time=1970-01-01T00%3A01%3A00.000Z': ok(
        [],
      ),
    },
  },
  'the running candle takes no place from those that have closed': {
    // The candle that starts at 00:02:00 lies past until and is dropped. Asking for 2 where 1 is
    // wanted leaves a place for it.
    call: async (exchange) => {
      const candles = await exchange.fetchOHLCV('BTC/USDT', '1m', undefined, 1, { until: 119_999 });
      return candles.map(([time]) => time);
    },
    dialogue: {
      'GET /api/v3/asset_pairs/BTC-USDT/candles?period=min1&limit=2&time=1970-01-01T00%3A02%3A00.000Z': ok([
        { time: '1970-01-01T00:02:00Z' },
        { time: '1970-01-01T00:01:00Z' },
      ]),
    },
    returns: [60_000],
  },
  'pages of them leave no gap, whether or not the end is counted': {
    // A page holds 500 candles, but its end moves on by 499 minutes: -600 + 499 = -101, then -101
    // + 499 = 398, less a millisecond. The overlap covers the seam if the exchange leaves out the
    // candle at the end time.
    call: (exchange) =>
      exchange.fetchOHLCV('BTC/USDT', '1m', now - 600 * MINUTE, undefined, { paginate: true }),
    dialogue: {
      [candlesUntil(now - 101 * MINUTE)]: ok([]),
      [candlesUntil(now + 398 * MINUTE - 1)]: ok([]),
    },
  },
  'a deposit address is that of the network asked for, else of the default one': {
    // USDT falls back to TRC20 although Ethereum is listed first. The empty memo becomes an
    // undefined tag.
    call: async (exchange) => [
      await exchange.fetchDepositAddress('USDT', { network: 'ERC20' }),
      await exchange.fetchDepositAddress('USDT'),
    ],
    dialogue: { 'GET /api/v3/viewer/assets/USDT/address': addresses },
    returns: [
      { address: '0xabc', network: 'ERC20', tag: undefined },
      { address: 'Tabc', network: 'TRC20' },
    ],
  },
  'a coin without it comes on its own chain': {
    call: (exchange) => exchange.fetchDepositAddress('BTC'),
    dialogue: {
      'GET /api/v3/viewer/assets/BTC/address': ok([
        { chain: 'BinanceSmartChain', value: '0xabc' },
        { chain: 'Bitcoin', value: '1abc' },
      ]),
    },
    returns: { address: '1abc', network: 'BTC' },
  },
  'and never that of another': {
    // Coins sent to an address on another chain can be lost, so an error is expected rather than
    // one of the two listed.
    call: (exchange) => exchange.fetchDepositAddress('USDT', { network: 'SOL' }),
    dialogue: { 'GET /api/v3/viewer/assets/USDT/address': addresses },
    throws: new NotSupported(),
  },
  'a withdrawal is one, whatever its answer lacks': {
    call: (exchange) => exchange.withdraw('USDT', 5, 'Tabc', 'memo', { network: 'TRC20' }),
    dialogue: { 'POST /api/v3/viewer/withdrawals': ok({ id: 7, state: 'PENDING' }) },
    body: { symbol: 'USDT', target_address: 'Tabc', amount: '5', memo: 'memo', gateway_name: 'Tron' },
    returns: { id: '7', type: 'withdrawal', status: 'pending' },
  },
  'a transfer has the id that we gave it': {
    // The data is null, so the id and the accounts come from the request.
    call: (exchange) => exchange.transfer('USDT', 5, 'spot', 'swap', { guid: 'g1' }),
    dialogue: { 'POST /api/v3/viewer/transfer': ok(null) },
    body: { symbol: 'USDT', amount: '5', from: 'SPOT', to: 'CONTRACT', guid: 'g1' },
    returns: { id: 'g1', status: 'ok', fromAccount: 'spot', toAccount: 'swap' },
  },
  'which is no proof of it': {
    // An empty object has no code of 0, unlike ok(null) above. An id from the request would exist
    // whether or not anything was moved.
    call: (exchange) => exchange.transfer('USDT', 5, 'spot', 'swap'),
    dialogue: { 'POST /api/v3/viewer/transfer': {} },
    throws: new BadResponse(),
  },
  'a change of margin and leverage says which': {
    // The symbol goes into the path, and leverage stays a number, unlike the amounts of orders.
    call: (exchange) =>
      exchange.contractPrivatePutPositionsSymbolMargin({ symbol: 'BTCUSD', leverage: 2, isCross: true }),
    dialogue: { 'PUT /api/contract/v2/positions/BTCUSD/margin': { symbol: 'BTCUSD' } },
    body: { leverage: 2, isCross: true },
  },
  'the message of an error counts before its code': {
    call: (exchange) => exchange.createOrder('BTC/USDT', 'market', 'sell', 2),
    dialogue: {
      'POST /api/v3/viewer/orders': {
        code: 10007,
        message: "Amount's scale must greater than AssetPair's base scale",
      },
    },
    throws: new InvalidOrder(),
  },
});
