/*
 * Tests the bingx adapter from its calls down to the exact requests, and from the raw answers back
 * to unified results. A case names a call, the dialogue of requests it may send with their
 * answers, and often the result or error expected. The helper signed rebuilds a complete request
 * with its signature, so such a case fails on a field that is missing, added or renamed; a pattern
 * with a star checks just the part that is written out. The first table loads its markets from
 * answers, while the second is given the four markets below.
 */
import { createHmac } from 'node:crypto';
import {
  BadRequest,
  BadResponse,
  ExchangeError,
  ExchangeNotAvailable,
  InsufficientFunds,
  InvalidAddress,
  InvalidOrder,
  NotSupported,
  OrderNotFound,
} from '../../../marlix/base/errors.ts';
import { bingx } from '../../../marlix/exchanges/bingx/index.ts';
import { now, testAdapter } from '../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
const day = 86_400_000;
/**
 * Steps, not counts of digits: an amount of 2.0009 is cut to 2 and a price of 100.04 becomes 100
 * in the cases below.
 */
const precision = { amount: 0.001, price: 0.1 };
const [spot, linear, inverse] = ['BTC/USDT', 'BTC/USDT:USDT', 'BTC/USD:BTC'];
/**
 * Spot and linear share the id BTC-USDT, so an answer can be given its symbol only by knowing
 * which kind of market was asked. The tradeMinQuantity of 0.001 is the lot size for own trades,
 * and the contractSize of 100 is the worth of an inverse contract in dollars.
 */
const markets = [
  { id: 'BTC-USDT', symbol: spot, precision },
  { id: 'BTC-USDT', symbol: linear, precision, info: { tradeMinQuantity: '0.001' } },
  { id: 'BTC-USD', symbol: inverse, precision, contractSize: 100 },
  { id: 'WETH-USDT', symbol: 'WETH/USDT', precision },
];

/**
 * The usual envelope of an answer; code 0 marks success.
 */
const ok = (data: unknown) => ({ code: 0, msg: '', data });
const signatureOf = (text: string) => createHmac('sha256', 'secret').update(text).digest('hex');

/** The whole request: its fields are signed as they are, in the order of their names, and sent encoded. */
function signed(method: string, path: string, fields: object = {}): string {
  // The time is spread in last, so it would replace a field of that name, and is then sorted in
  // with the others. Names are compared by character code, which puts capitals before small
  // letters. A field set to undefined would be written out as that word, so cases leave such
  // fields out.
  const pairs = Object.entries({ ...fields, timestamp: now }).toSorted(([a], [b]) => (a < b ? -1 : 1));
  // Written once and used twice, so that the signed and the sent text differ in encoding alone.
  // The list [1,2] is signed as it stands but sent as %5B1%2C2%5D.
  const query = (encode: (text: string) => string) =>
    pairs.map(([key, value]) => `${key}=${encode(String(value))}`).join('&');
  return `${method} /openApi/${path}?${query(encodeURIComponent)}&signature=${signatureOf(query(String))}`;
}
/**
 * Fields given by a case are spread last and may replace the symbol or the quantity.
 */
const swapOrder = (fields: object) =>
  signed('POST', 'swap/v2/trade/order', { symbol: 'BTC-USDT', quantity: 2, ...fields });
/**
 * The part shared by replacements of a linear order by a limit sale of 2 at 110; a case adds the
 * id to cancel and whatever the position side or exits require.
 */
const replaced = (fields: object) =>
  signed('POST', 'swap/v1/trade/cancelReplace', {
    symbol: 'BTC-USDT',
    type: 'LIMIT',
    side: 'SELL',
    quantity: 2,
    price: 110,
    cancelReplaceMode: 'STOP_ON_FAILURE',
    ...fields,
  });
/**
 * The limit of 1000 goes out even when a caller wants fewer, unless the page starts at an id; that
 * case overrides it.
 */
const pastOrders = (fields: object) =>
  signed('GET', 'swap/v2/trade/allOrders', { symbol: 'BTC-USDT', limit: 1000, ...fields });
/**
 * Each order's time equals its id, so sorting by time leaves the page in the order 5, 6.
 */
const pageOfOrders = [5, 6].map((orderId) => ({
  symbol: 'BTC-USDT',
  orderId,
  status: 'FILLED',
  time: orderId,
}));
const placed = ok({ order: { orderId: 7, symbol: 'BTC-USDT', positionSide: 'BOTH' } });
/**
 * For calls that must fail before sending: the dialogue has no request to answer.
 */
const refusal = (call: (exchange: bingx) => unknown) => ({ call, dialogue: {}, throws: new NotSupported() });

// No markets are passed here, so loadMarkets has to build them from the answers.
testAdapter(bingx, credentials, undefined, {
  'three lists of markets, two of which share ids, and the currencies with their networks': {
    // A quantityPrecision of 4 becomes a step of 0.0001, and a withdrawPrecision of 6 a step of
    // 0.000001. The linear swap is inactive because apiStateClose is the text 'false', which a
    // plain truth test would take as true. A timeOnline of 0 means no creation time, the minQty of
    // spot is not taken over as a limit, and the minTickSize of the inverse swap is its contract
    // size.
    call: async (exchange) => ({ ...(await exchange.loadMarkets()), USDT: exchange.currency('USDT') }),
    dialogue: {
      [signed('GET', 'wallets/v1/capital/config/getall')]: ok([
        {
          coin: 'USDT',
          networkList: [{ network: 'ARB', withdrawFee: '0.8', withdrawPrecision: 6, depositEnable: true }],
        },
      ]),
      [`GET /openApi/spot/v1/common/symbols?timestamp=${now}`]: ok({
        symbols: [
          {
            symbol: 'BTC-USDT',
            minQty: 1,
            stepSize: 0.01,
            status: 1,
            apiStateBuy: true,
            apiStateSell: true,
            timeOnline: 0,
          },
        ],
      }),
      'GET /openApi/swap/v2/quote/contracts?*': ok([
        {
          symbol: 'BTC-USDT',
          currency: 'USDT',
          quantityPrecision: 4,
          tradeMinQuantity: 0.0001,
          apiStateOpen: 'true',
          apiStateClose: 'false',
        },
      ]),
      'GET /openApi/cswap/v1/market/contracts?*': ok([{ symbol: 'BTC-USD', minTickSize: '100', status: 1 }]),
    },
    returns: {
      [spot]: {
        active: true,
        taker: 0.001,
        created: undefined,
        precision: { amount: 0.01 },
        limits: { amount: { min: undefined } },
      },
      [linear]: {
        linear: true,
        active: false,
        taker: 0.0005,
        precision: { amount: 0.0001 },
        limits: { amount: { min: 0.0001 } },
      },
      [inverse]: { inverse: true, settleId: 'BTC', contractSize: 100, active: true },
      USDT: { fee: 0.8, networks: { ARBITRUM: { id: 'ARB', deposit: true, precision: 0.000001 } } },
    },
  },
  'the sandbox has linear swaps only, and no group for agents': {
    settings: { sandbox: true },
    // The markets are loaded first and ask for the linear contracts alone; a request for spot,
    // inverse swaps or currencies would find no answer in the dialogue. The error must then come
    // from the agent call.
    call: async (exchange) => [
      await exchange.loadMarkets(),
      await exchange.agentV1PrivateGetAssetPartnerData(),
    ],
    dialogue: { 'GET https://open-api-vst.bingx.com/openApi/swap/v2/quote/contracts?*': ok([]) },
    throws: new NotSupported('bingx does not have a testnet/sandbox URL for agent endpoints'),
  },
});

testAdapter(bingx, credentials, markets, {
  'a POST for sub-accounts is JSON, whose lists of texts are signed with their quotes': {
    // Lists are written as JSON inside the signed text, so texts keep their quotes and numbers
    // have none. The fields are signed in the order of their names, and the signature travels in
    // the body beside them.
    call: (exchange) =>
      exchange.subAccountV1PrivatePostApiKeyCreate({ permissions: [1, 2], ipAddresses: ['a b'] }),
    dialogue: { 'POST /openApi/subAccount/v1/apiKey/create': ok({}) },
    headers: { 'x-bx-apikey': 'key', 'x-source-key': 'MARLIX', 'content-type': 'application/json' },
    body: {
      ipAddresses: ['a b'],
      permissions: [1, 2],
      timestamp: now,
      signature: signatureOf(`ipAddresses=["a b"]&permissions=[1,2]&timestamp=${now}`),
    },
  },
  'both shapes of a balance; an entry without an asset does not hide the later ones': {
    // On swaps the used part is the sum of usedMargin 1 and freezedMargin 2, which with 5
    // available makes a total of 8. The empty entry stands first on purpose: stopping at it would
    // lose USDT.
    call: async (exchange) => [
      await exchange.fetchBalance({ type: 'funding' }),
      await exchange.fetchBalance({ type: 'swap' }),
    ],
    dialogue: {
      [signed('GET', 'fund/v1/account/balance')]: ok({ assets: [{ asset: 'BTC', free: '1', locked: '2' }] }),
      [signed('GET', 'swap/v3/user/balance')]: ok([
        {},
        { asset: 'USDT', availableMargin: '5', usedMargin: '1', freezedMargin: '2' },
      ]),
    },
    returns: [{ BTC: { free: 1, used: 2, total: 3 } }, { USDT: { free: 5, used: 3, total: 8 } }],
  },
  'mark prices belong to the swap, not to the spot market of the same id': {
    call: (exchange) => exchange.fetchMarkPrices(),
    dialogue: { 'GET /openApi/swap/v2/quote/premiumIndex?*': ok([{ symbol: 'BTC-USDT', markPrice: '100' }]) },
    returns: { [linear]: { markPrice: 100 } },
  },
  'candles of an inverse swap lack neither the next one after a start nor that at the end': {
    // The request is one millisecond wider than asked at both ends, 60,000 to 120,001, and its
    // limit is one higher to make room for the extra candle. The candle at 60,000 lies before the
    // start of 60,001 and must be dropped again, which leaves the one at 120,000.
    call: async (exchange) => {
      const candles = await exchange.fetchOHLCV(inverse, '1m', 60_001, 1, { until: 120_000 });
      return candles.map(([time]) => time);
    },
    dialogue: {
      'GET /openApi/cswap/v1/market/klines?endTime=120001&interval=1m&limit=2&startTime=60000&symbol=BTC-USD&*':
        ok([{ time: 120_000 }, { time: 60_000 }]),
    },
    returns: [120_000],
  },
  'own swap trades count lots, and a public trade has the side of its taker': {
    // A volume of 3 lots at 0.001 each gives an amount of 0.003, and the commission of -0.1 turns
    // into a cost of 0.1. In the public trade the buyer was the maker, so the taker sold. Without
    // a start, own trades are asked for over the last 30 days, and the 500 wanted on spot are
    // lowered to 100.
    call: async (exchange) => [
      ...(await exchange.fetchMyTrades(linear)),
      ...(await exchange.fetchTrades(spot, undefined, 500)),
    ],
    dialogue: {
      [signed('GET', 'swap/v2/trade/allFillOrders', {
        symbol: 'BTC-USDT',
        startTs: now - 30 * day,
        endTs: now,
        tradingUnit: 'CONT',
      })]: ok({
        fill_orders: [
          {
            symbol: 'BTC-USDT',
            side: 'BUY',
            volume: '3',
            filledTm: '2025-01-01T00:00:00Z',
            commission: '-0.1',
          },
        ],
      }),
      'GET /openApi/spot/v1/market/trades?limit=100&*': ok([{ qty: 1, price: 2, buyerMaker: true }]),
    },
    returns: [
      { symbol: linear, side: 'buy', amount: 0.003, timestamp: Date.UTC(2025, 0, 1), fee: { cost: 0.1 } },
      { symbol: spot, side: 'sell', takerOrMaker: 'taker', cost: 2 },
    ],
  },
  'attached exits travel as JSON text, and come back so': {
    // A bare number is a market exit watched by the mark price, while one with a price becomes a
    // limit exit, and 'last' selects CONTRACT_PRICE. postOnly wins over the timeInForce of GTC. In
    // the answer an empty text stands for no exit and must not become a price.
    call: (exchange) =>
      exchange.createOrder(linear, 'limit', 'buy', 2.0009, 100.04, {
        stopLoss: 90,
        takeProfit: { triggerPrice: 120, price: 121, triggerPriceType: 'last' },
        clientOrderId: 'mine',
        postOnly: true,
        timeInForce: 'GTC',
      }),
    dialogue: {
      [swapOrder({
        type: 'LIMIT',
        side: 'BUY',
        price: 100,
        positionSide: 'BOTH',
        timeInForce: 'PostOnly',
        clientOrderId: 'mine',
        stopLoss: '{"stopPrice":90,"workingType":"MARK_PRICE","type":"STOP_MARKET"}',
        takeProfit: '{"stopPrice":120,"workingType":"CONTRACT_PRICE","type":"TAKE_PROFIT","price":121}',
      })]: ok({
        order: {
          orderId: 7,
          type: 'LIMIT',
          timeInForce: 'PostOnly',
          stopLoss: '{"stopPrice":90,"type":"STOP_MARKET"}',
          takeProfit: '',
        },
      }),
    },
    returns: { id: '7', symbol: linear, postOnly: true, stopLossPrice: 90, takeProfitPrice: undefined },
  },
  'an attached exit for a part of the order would close all of it': refusal((exchange) =>
    exchange.createOrder(linear, 'limit', 'buy', 2, 100, { stopLoss: { triggerPrice: 90, quantity: 1 } }),
  ),
  'an exit cannot open a position: reduce-only in one-way mode, the other side in hedge mode': {
    // The first order gets reduceOnly although the caller did not ask for it. With hedged set, the
    // sale names the LONG side instead, since selling there can only close. For the same reason
    // the third order drops the caller's reduceOnly once the side is named.
    call: async (exchange) => [
      await exchange.createOrder(linear, 'market', 'sell', 2, undefined, {
        stopLossPrice: 90,
        triggerPriceType: 'last',
      }),
      await exchange.createOrder(linear, 'market', 'sell', 2, undefined, {
        takeProfitPrice: 120,
        hedged: true,
      }),
      await exchange.createOrder(linear, 'market', 'sell', 2, undefined, {
        reduceOnly: true,
        positionSide: 'LONG',
      }),
    ],
    dialogue: {
      [swapOrder({
        type: 'STOP_MARKET',
        side: 'SELL',
        stopPrice: 90,
        workingType: 'CONTRACT_PRICE',
        positionSide: 'BOTH',
        reduceOnly: true,
      })]: placed,
      [swapOrder({ type: 'TAKE_PROFIT_MARKET', side: 'SELL', stopPrice: 120, positionSide: 'LONG' })]: placed,
      [swapOrder({ type: 'MARKET', side: 'SELL', positionSide: 'LONG' })]: placed,
    },
  },
  'no swap order watches the price of the index': refusal((exchange) =>
    exchange.createOrder(linear, 'market', 'sell', 2, undefined, {
      stopLossPrice: 90,
      triggerPriceType: 'index',
    }),
  ),
  'nor may a reduce-only order': {
    // Selling on the SHORT side enlarges a short position, which contradicts reduceOnly, so the
    // order is refused before it is sent.
    call: (exchange) =>
      exchange.createOrder(linear, 'market', 'sell', 2, undefined, {
        hedged: true,
        reduceOnly: true,
        positionSide: 'SHORT',
      }),
    dialogue: {},
    throws: new InvalidOrder(),
  },
  'nor an exit whose position the caller names': {
    // Buying on the LONG side would add to the position that the stop is meant to close.
    call: (exchange) =>
      exchange.createOrder(linear, 'market', 'buy', 2, undefined, {
        stopLossPrice: 120,
        positionSide: 'LONG',
      }),
    dialogue: {},
    throws: new InvalidOrder(),
  },
  'a trailing percentage goes out as a fraction; a test needs no id': {
    // 5 percent goes out as 0.05. The orderId of 0 in the answer to a test means that no order
    // exists, so it must not come back as the id '0'.
    call: (exchange) =>
      exchange.createOrder(linear, 'market', 'sell', 2, undefined, { trailingPercent: 5, test: true }),
    dialogue: {
      [signed('POST', 'swap/v2/trade/order/test', {
        symbol: 'BTC-USDT',
        type: 'TRAILING_STOP_MARKET',
        side: 'SELL',
        priceRate: 0.05,
        positionSide: 'BOTH',
        quantity: 2,
      })]: ok({ order: { orderId: 0 } }),
    },
    returns: { id: undefined },
  },
  'a TWAP order in any letter case': {
    // The amount travels as totalAmount, the trigger price is rounded to 100, and a sale that is
    // not a closing one names the SHORT side. The id comes from mainOrderId.
    call: (exchange) => exchange.createOrder(linear, 'TWAP', 'sell', 2, undefined, { triggerPrice: 100.04 }),
    dialogue: {
      [signed('POST', 'swap/v1/twap/order', {
        symbol: 'BTC-USDT',
        side: 'SELL',
        positionSide: 'SHORT',
        triggerPrice: 100,
        totalAmount: 2,
      })]: ok({ mainOrderId: '9' }),
    },
    returns: { id: '9' },
  },
  'a test on spot would be a real order': refusal((exchange) =>
    exchange.createOrder(spot, 'limit', 'buy', 2, 100, { test: true }),
  ),
  'a TWAP order on an inverse swap': refusal((exchange) =>
    exchange.createOrder(inverse, 'twap', 'buy', 2, undefined, { triggerPrice: 1 }),
  ),
  'a TWAP order would lose its limit': refusal((exchange) =>
    exchange.createOrder(linear, 'twap', 'buy', 2, 100, { triggerPrice: 1 }),
  ),
  'cancelling all TWAP orders would cancel all others': refusal((exchange) =>
    exchange.cancelAllOrders(linear, { twap: true }),
  ),
  'a trailing order would lose its limit': refusal((exchange) =>
    exchange.createOrder(linear, 'limit', 'buy', 2, 100, { trailingAmount: 5 }),
  ),
  'a batch keeps the orders of all its markets; a market sale is sized in coins, also with a price': {
    // The purchase is sized by its cost, 2 times 30 making a quoteOrderQty of 60. The sale sends
    // its quantity of 1 and leaves the price of 5 out. Each result must get the symbol of its own
    // market, not that of the first order.
    call: (exchange) =>
      exchange.createOrders([
        { symbol: spot, type: 'market', side: 'buy', amount: 2, price: 30 },
        { symbol: 'WETH/USDT', type: 'market', side: 'sell', amount: 1, price: 5 },
      ]),
    dialogue: {
      [signed('POST', 'spot/v1/trade/batchOrders', {
        data: JSON.stringify([
          { symbol: 'BTC-USDT', side: 'BUY', type: 'MARKET', quoteOrderQty: 60 },
          { symbol: 'WETH-USDT', side: 'SELL', type: 'MARKET', quantity: 1 },
        ]),
      })]: ok({
        orders: [
          { symbol: 'BTC-USDT', orderId: 1 },
          { symbol: 'WETH-USDT', orderId: 2 },
        ],
      }),
    },
    returns: [
      { id: '1', symbol: spot },
      { id: '2', symbol: 'WETH/USDT' },
    ],
  },
  "a caller's own list of orders goes out, and is signed, as JSON": {
    // The caller hands over a real list, not text; it must be turned into JSON before signing, so
    // that the signature covers the text that is sent.
    call: (exchange) =>
      exchange.swapV2PrivatePostTradeBatchOrders({ batchOrders: [{ symbol: 'BTC-USDT', quantity: 1 }] }),
    dialogue: {
      [signed('POST', 'swap/v2/trade/batchOrders', {
        batchOrders: '[{"symbol":"BTC-USDT","quantity":1}]',
      })]: ok({}),
    },
  },
  'in a batch, the exchange that was busy may have placed an order all the same': {
    // The three results keep the order of the request. The busy error leaves open whether the
    // order exists, so its status stays undefined: 'rejected' could lead a caller to place it
    // twice. Insufficient margin is a clear refusal.
    call: (exchange) =>
      exchange.createOrders(
        [100, 101, 102].map((price) => ({ symbol: linear, type: 'limit', side: 'buy', amount: 1, price })),
      ),
    dialogue: {
      'POST /openApi/swap/v2/trade/batchOrders?*': ok({
        orders: [
          { symbol: 'BTC-USDT', orderId: 1 },
          { symbol: 'BTC-USDT', errorCode: 110500, errorMsg: 'Order system busy. Please retry later.' },
          { symbol: 'BTC-USDT', errorCode: 101204, errorMsg: 'Insufficient margin' },
        ],
      }),
    },
    returns: [{ id: '1' }, { status: undefined }, { status: 'rejected' }],
  },
  'a replacement sends no unified name, and is not done while the new order lacks its id': {
    // The triggerPrice turns into stopPrice and the type into TRIGGER_LIMIT, while clientOrderId
    // goes out as newClientOrderId. An orderId of 0 in the answer is no id, so the call fails
    // rather than report a replacement that cannot be found again.
    call: (exchange) =>
      exchange.editOrder('1', spot, 'limit', 'buy', 2, 100, { triggerPrice: 99, clientOrderId: 'c' }),
    dialogue: {
      [signed('POST', 'spot/v1/trade/order/cancelReplace', {
        symbol: 'BTC-USDT',
        type: 'TRIGGER_LIMIT',
        side: 'BUY',
        quantity: 2,
        price: 100,
        stopPrice: 99,
        newClientOrderId: 'c',
        cancelOrderId: 1,
        cancelReplaceMode: 'STOP_ON_FAILURE',
      })]: ok({ orderOpenResponse: { orderId: 0, clientOrderID: 'c' } }),
    },
    throws: new BadResponse(),
  },
  'a stop is found by the id that names it, and is not replaced by a plain order': {
    // The id is empty, so the old order is looked up by its client id, which is spelled
    // clientOrderID on spot and clientOrderId on swaps. Both answers show a stop, and the dialogue
    // holds no request to replace it.
    call: async (exchange) => {
      const outcomes = [spot, linear].map((symbol) => {
        const edit = exchange.editOrder('', symbol, 'limit', 'sell', 2, 100, { cancelClientOrderId: 'c' });
        // Each edit is caught on its own; otherwise Promise.all would fail with the first error
        // and hide the second outcome.
        return edit.catch((error) => error.constructor.name);
      });
      return Promise.all(outcomes);
    },
    dialogue: {
      [signed('GET', 'spot/v1/trade/query', { symbol: 'BTC-USDT', clientOrderID: 'c' })]: ok({
        orderId: 1,
        type: 'TAKE_STOP_LIMIT',
      }),
      [signed('GET', 'swap/v2/trade/order', { symbol: 'BTC-USDT', clientOrderId: 'c' })]: ok({
        order: { orderId: 2, type: 'STOP_MARKET', stopPrice: '90' },
      }),
    },
    returns: ['InvalidOrder', 'InvalidOrder'],
  },
  'attached exits must be named again in a replacement': {
    // The old order has a stop loss of 120, which a replacement without it would silently lose, so
    // the first edit is refused. The second names the stop again and goes through with it as JSON
    // text.
    call: async (exchange) => {
      const edit = (params?: object) => exchange.editOrder('1', linear, 'limit', 'sell', 2, 110, params);
      const outcome = await edit().catch((error) => error.constructor.name);
      return [outcome, await edit({ stopLoss: 120 })];
    },
    dialogue: {
      [signed('GET', 'swap/v2/trade/order', { symbol: 'BTC-USDT', orderId: 1 })]: ok({
        order: { orderId: 1, type: 'LIMIT', stopLoss: { stopPrice: 120 }, takeProfit: { stopPrice: 0 } },
      }),
      [replaced({
        cancelOrderId: 1,
        positionSide: 'BOTH',
        stopLoss: '{"stopPrice":120,"workingType":"MARK_PRICE","type":"STOP_MARKET"}',
      })]: ok({ newOrderResponse: { orderId: 2 } }),
    },
    returns: ['InvalidOrder', { id: '2' }],
  },
  'what closes a position, or only rests, stays so when it is replaced, unless the caller says otherwise': {
    // Order 1 sells from the LONG side, so the replacement keeps that side, sends no reduceOnly,
    // and is still reported as reduce-only. Order 2 carries over both its reduceOnly, which
    // arrives as the text 'true', and its PostOnly. The last edit sets both to false: reduceOnly
    // then goes out as false and the timeInForce is left out.
    call: async (exchange) => {
      const edit = (id: string, params?: object) =>
        exchange.editOrder(id, linear, 'limit', 'sell', 2, 110, params);
      const closing = await edit('1', { hedged: true });
      return [closing, await edit('2'), await edit('2', { reduceOnly: false, postOnly: false })];
    },
    dialogue: {
      [signed('GET', 'swap/v2/trade/order', { symbol: 'BTC-USDT', orderId: 1 })]: ok({
        order: { orderId: 1, side: 'SELL', positionSide: 'LONG', reduceOnly: false },
      }),
      [signed('GET', 'swap/v2/trade/order', { symbol: 'BTC-USDT', orderId: 2 })]: ok({
        order: { orderId: 2, positionSide: 'BOTH', reduceOnly: 'true', timeInForce: 'PostOnly' },
      }),
      [replaced({ cancelOrderId: 1, positionSide: 'LONG' })]: ok({
        newOrderResponse: { orderId: 3, side: 'SELL', positionSide: 'LONG' },
      }),
      [replaced({ cancelOrderId: 2, positionSide: 'BOTH', reduceOnly: true, timeInForce: 'PostOnly' })]: ok({
        newOrderResponse: { orderId: 4 },
      }),
      [replaced({ cancelOrderId: 2, positionSide: 'BOTH', reduceOnly: false })]: ok({
        newOrderResponse: { orderId: 5 },
      }),
    },
    returns: [{ id: '3', reduceOnly: true }, { id: '4' }, { id: '5' }],
  },
  'a list of ids is sent in brackets, and a cancel that failed stays in the result': {
    // The ids go out as numbers without quotes. An entry under failed comes back as rejected, so
    // the caller can see which cancel did not work.
    call: (exchange) => exchange.cancelOrders(['1', '2'], linear),
    dialogue: {
      [signed('DELETE', 'swap/v2/trade/batchOrders', { symbol: 'BTC-USDT', orderIdList: '[1,2]' })]: ok({
        success: [{ orderId: 1, symbol: 'BTC-USDT', status: 'CANCELLED' }],
        failed: [{ orderId: 2 }],
      }),
    },
    returns: [
      { id: '1', symbol: linear, status: 'canceled' },
      { id: '2', status: 'rejected' },
    ],
  },
  'a client id has another name on swaps than on spot': {
    // Each call gets the spelling of the other service or its own, and the request must use the
    // one its service knows. The empty id is not sent at all. Spot also cancels by POST, swaps by
    // DELETE.
    call: async (exchange) => [
      await exchange.cancelOrder('', linear, { clientOrderID: 'mine' }),
      await exchange.cancelOrder('', spot, { clientOrderId: 'mine' }),
    ],
    dialogue: {
      [signed('DELETE', 'swap/v2/trade/order', { symbol: 'BTC-USDT', clientOrderId: 'mine' })]: placed,
      [signed('POST', 'spot/v1/trade/cancel', { symbol: 'BTC-USDT', clientOrderID: 'mine' })]: placed,
    },
  },
  'past swap orders are asked for a week at a time': {
    // A start of 0 is a real start and must not be taken for a missing one. Without a start the
    // week is counted back from until. The caller's limit of 5 does not reach the request, which
    // still asks for 1000.
    call: async (exchange) => [
      ...(await exchange.fetchClosedOrders(linear, 0)),
      ...(await exchange.fetchClosedOrders(linear, undefined, 5, { until: now })),
    ],
    dialogue: {
      [pastOrders({ startTime: 0, endTime: 7 * day })]: ok({ orders: [] }),
      [pastOrders({ startTime: now - 7 * day, endTime: now })]: ok({ orders: [] }),
    },
  },
  'the whole history of swap orders has one that was open for longer than a week': {
    // The first window begins a millisecond before the start and spans exactly seven days; the
    // second begins a millisecond before the first one ends, so nothing falls between them. The
    // order dates from nine days ago but is found in the last window, and must not be dropped for
    // lying outside it.
    call: (exchange) => exchange.fetchClosedOrders(linear, now - 10 * day, undefined, { paginate: true }),
    dialogue: {
      [pastOrders({ startTime: now - 10 * day - 1, endTime: now - 3 * day - 1 })]: ok({ orders: [] }),
      [pastOrders({ startTime: now - 3 * day - 2, endTime: now })]: ok({
        orders: [{ orderId: 7, status: 'FILLED', time: now - 9 * day }],
      }),
    },
    returns: [{ id: '7' }],
  },
  'trades until a time are those of the month before it': {
    // The start is 30 days before until, so 100 days gives 70; counting back from the present
    // would put the start after the end.
    call: (exchange) => exchange.fetchMyTrades(linear, undefined, undefined, { until: 100 * day }),
    dialogue: {
      [signed('GET', 'swap/v2/trade/allFillOrders', {
        symbol: 'BTC-USDT',
        startTs: 70 * day,
        endTs: 100 * day,
        tradingUnit: 'CONT',
      })]: ok({ fill_orders: [] }),
    },
  },
  'fills of a contract come at once, however many they are': {
    // The dialogue hands out all 1200 fills in one answer, one per second going back in time, and
    // without a limit none may be cut off. With a start and a limit of 1 the oldest fill is
    // wanted, which is number 1199.
    call: async (exchange) => {
      const trades = await exchange.fetchMyTrades(linear, now - day);
      return [trades.length, ...(await exchange.fetchMyTrades(linear, now - day, 1))];
    },
    dialogue: {
      'GET /openApi/swap/v2/trade/allFillOrders?*': ok({
        fill_orders: Array.from({ length: 1200 }, (_, id) => ({
          symbol: 'BTC-USDT',
          orderId: id,
          filledTm: new Date(now - id * 1000).toISOString(),
        })),
      }),
    },
    returns: [1200, { order: '1199' }],
  },
  "an order's trades since a time are the oldest from then on": {
    // The limit of 1 is applied after the answer, while the request asks for 1000. The fills
    // arrive newest first, so cutting before sorting would return 3 instead of 2.
    call: (exchange) => exchange.fetchMyTrades(spot, 1, 1, { orderId: 5 }),
    dialogue: {
      [signed('GET', 'spot/v1/trade/myTrades', {
        symbol: 'BTC-USDT',
        startTime: 1,
        limit: 1000,
        orderId: 5,
      })]: ok({ fills: [3, 2].map((id) => ({ id, orderId: 5, time: id })) }),
    },
    returns: [{ id: '2' }],
  },
  'a page of orders that begins at an id has the length that was asked for, and comes whole': {
    // Here the limit of 2 goes out unchanged, as limit on swaps and as pageSize on spot, and both
    // orders come back.
    call: async (exchange) => [
      await exchange.fetchClosedOrders(linear, undefined, 2, { orderId: 5 }),
      await exchange.fetchClosedOrders(spot, undefined, 2, { orderId: 5 }),
    ],
    dialogue: {
      [pastOrders({ limit: 2, orderId: 5 })]: ok({ orders: pageOfOrders }),
      [signed('GET', 'spot/v1/trade/historyOrders', {
        symbol: 'BTC-USDT',
        pageSize: 2,
        orderId: 5,
        status: 'FILLED',
      })]: ok({ orders: pageOfOrders }),
    },
    returns: [
      [{ id: '5' }, { id: '6' }],
      [{ id: '5' }, { id: '6' }],
    ],
  },
  'closed orders, transfers of one coin and shallow books are picked out of more': {
    // More is requested than wanted, and the rest is cut afterwards. The BTC transfer is the newer
    // one, so applying the limit before the filter on USDT would leave nothing. The book is asked
    // for five levels and cut to one, with its amounts from bidsCoin: 1000 coins, not 1 contract.
    call: async (exchange) => {
      const accounts = { fromAccount: 'spot', toAccount: 'swap' };
      return [
        await exchange.fetchClosedOrders(spot, undefined, 1),
        await exchange.fetchTransfers('USDT', undefined, 1, accounts),
        (await exchange.fetchOrderBook(linear, 1)).bids,
      ];
    },
    dialogue: {
      [signed('GET', 'spot/v1/trade/historyOrders', { symbol: 'BTC-USDT', pageSize: 100, status: 'FILLED' })]:
        ok({ orders: [2, 1].map((time) => ({ orderId: time, status: 'FILLED', time })) }),
      'GET /openApi/api/v3/asset/transferRecord?fromAccount=spot&pageSize=100&*': {
        rows: ['BTC', 'USDT'].map((asset, id) => ({ transferId: id + 1, asset, timestamp: 2 - id })),
      },
      'GET /openApi/swap/v2/quote/depth?limit=5&*': ok({
        bids: [
          ['99', '1'],
          ['98', '1'],
        ],
        asks: [],
        bidsCoin: [
          ['99', '1000'],
          ['98', '1000'],
        ],
        asksCoin: [],
      }),
    },
    returns: [[{ id: '2' }], [{ id: '2' }], [[99, 1000]]],
  },
  "a pair's change counts from its first price, not from its lowest": {
    // From 200 to 195 the change is -5, or -2.5 percent. The priceChange of 20 and the 10% that
    // spot reports must therefore be ignored, while the swap's own -2.51 is kept as sent.
    call: async (exchange) => [await exchange.fetchTicker(spot), await exchange.fetchTicker(linear)],
    dialogue: {
      'GET /openApi/spot/v1/ticker/24hr?*': ok([
        { symbol: 'BTC-USDT', openPrice: 200, lastPrice: 195, priceChange: 20, priceChangePercent: '10%' },
      ]),
      'GET /openApi/swap/v2/quote/ticker?*': ok({
        symbol: 'BTC-USDT',
        openPrice: '200',
        lastPrice: '195',
        lastQty: '1',
        priceChange: '-5',
        priceChangePercent: '-2.51',
      }),
    },
    returns: [
      { change: -5, percentage: -2.5 },
      { change: -5, percentage: -2.51 },
    ],
  },
  'the text of an error tells more than its code, which has several meanings': {
    // Each cancel is caught separately and reduced to its class, so the three outcomes can be
    // compared in one list.
    call: (exchange) =>
      Promise.all(
        [1, 2, 3].map((id) => exchange.cancelOrder(`${id}`, spot).catch((error) => error.constructor)),
      ),
    dialogue: {
      'POST /openApi/spot/v1/trade/cancel?orderId=1&*': { code: 100400, msg: 'Insufficient assets' },
      'POST /openApi/spot/v1/trade/cancel?orderId=2&*': { code: 100404, msg: 'Order does not exist' },
      'POST /openApi/spot/v1/trade/cancel?orderId=3&*': {
        code: 100202,
        msg: 'The current system is busy, please try again later',
      },
    },
    returns: [InsufficientFunds, OrderNotFound, ExchangeNotAvailable],
  },
  'a withdrawal is paid from the wallet that the call names': {
    // The unified name 'funding' becomes walletType 1, and the network 'arbitrum' goes out under
    // its own id, ARB.
    call: (exchange) =>
      exchange.withdraw('USDT', 10, 'address', 'memo', { walletType: 'funding', network: 'arbitrum' }),
    dialogue: {
      [signed('POST', 'wallets/v1/capital/withdraw/apply', {
        coin: 'USDT',
        amount: 10,
        address: 'address',
        addressTag: 'memo',
        network: 'ARB',
        walletType: 1,
      })]: ok({ id: 'w1' }),
    },
    returns: { id: 'w1', type: 'withdrawal' },
  },
  'and never from the spot wallet in place of an unknown one': {
    // A number that matches no known wallet is refused before sending, since money would otherwise
    // leave an account the caller did not choose.
    call: (exchange) => exchange.withdraw('USDT', 10, 'address', undefined, { walletType: 4 }),
    dialogue: {},
    throws: new BadRequest(),
  },
  'the network is cut out of a joined code, not out of a currency that holds its name': {
    // USDTTRC20 ends in its network TRC20 and is cut to USDT. WETH also ends in its network, ETH,
    // but is a currency itself; cutting it would leave W.
    call: (exchange) => exchange.fetchDeposits(undefined, undefined, undefined, { until: now }),
    dialogue: {
      [signed('GET', 'api/v3/capital/deposit/hisrec', { endTime: now })]: [
        { coin: 'USDTTRC20', network: 'TRC20', insertTime: 1, status: 1 },
        { coin: 'WETH', network: 'ETH', insertTime: 2, status: 0 },
      ],
    },
    returns: [
      { currency: 'USDT', type: 'deposit', status: 'ok' },
      { currency: 'WETH', status: 'pending' },
    ],
  },
  'no address of another network than the default is given out': {
    // The caller names no network and the answer offers just TRC20. An error is better than that
    // address, because coins sent to it over a different network could be lost.
    call: (exchange) => exchange.fetchDepositAddress('USDT'),
    dialogue: {
      'GET /openApi/wallets/v1/capital/deposit/address?*': ok({
        data: [{ coin: 'USDT', network: 'TRC20', addressWithPrefix: 'Tabc' }],
      }),
    },
    throws: new InvalidAddress(),
  },
  'the contracts of an inverse swap are worth dollars: its volume is in coins, its turnover in dollars': {
    // The 3000 contracts at 100 dollars each make a quoteVolume of 300,000, while the raw field
    // called quoteVolume holds coins and becomes the baseVolume. In the liquidation, 2 contracts
    // are worth 200 dollars, which at 50,000 is 0.004 BTC.
    call: async (exchange) => [
      await exchange.fetchTicker(inverse),
      ...(await exchange.fetchMyLiquidations(inverse)),
    ],
    dialogue: {
      'GET /openApi/cswap/v1/market/ticker?symbol=BTC-USD&*': ok([
        { symbol: 'BTC-USD', lastPrice: '50000', lastQty: '38', volume: '3000.00', quoteVolume: '6.1' },
      ]),
      'GET /openApi/cswap/v1/trade/forceOrders?*': ok([
        { symbol: 'BTC-USD', executedQty: '2', avgPrice: '50000', time: 5 },
      ]),
    },
    returns: [
      { baseVolume: 6.1, quoteVolume: 300_000 },
      { contracts: 2, baseValue: 0.004, quoteValue: 200 },
    ],
  },
  'a position that cannot be liquidated has no price for it; one newer than the markets is not its pair': {
    // A liquidation price of 0 means there is none. WETH-USDT is known here as a spot market only
    // and NEW-USDT not at all, yet both must come back as swaps, with symbols built from their
    // ids.
    call: (exchange) => exchange.fetchPositions(),
    dialogue: {
      'GET /openApi/swap/v2/user/positions?*': ok([
        { symbol: 'BTC-USDT', positionAmt: '1', liquidationPrice: 294.17 },
        { symbol: 'WETH-USDT', positionAmt: '1', liquidationPrice: 0 },
        { symbol: 'NEW-USDT', positionAmt: '1' },
      ]),
    },
    returns: [
      { symbol: linear, liquidationPrice: 294.17 },
      { symbol: 'WETH/USDT:USDT', liquidationPrice: undefined },
      { symbol: 'NEW/USDT:USDT' },
    ],
  },
  'closing one side is refused while the other is open': {
    // The request to close takes a symbol but no side, so it would also close the short position
    // that is still open.
    call: (exchange) => exchange.closePosition(linear, 'long'),
    dialogue: {
      'GET /openApi/swap/v2/user/positions?*': ok([
        { symbol: 'BTC-USDT', positionSide: 'SHORT', positionAmt: '1' },
      ]),
    },
    throws: new NotSupported(),
  },
  'and goes ahead when it is not': {
    // The short entry is listed with an amount of 0, which counts as not open.
    call: (exchange) => exchange.closePosition(linear, 'long'),
    dialogue: {
      'GET /openApi/swap/v2/user/positions?*': ok([
        { symbol: 'BTC-USDT', positionSide: 'LONG', positionAmt: '1' },
        { symbol: 'BTC-USDT', positionSide: 'SHORT', positionAmt: '0' },
      ]),
      [signed('POST', 'swap/v2/trade/closeAllPositions', { symbol: 'BTC-USDT' })]: ok({ success: [1] }),
    },
    returns: { symbol: linear },
  },
  'an inverse position is closed by an answer without data': {
    // The data is an empty text, not an object, and the call must still return the symbol it was
    // asked for.
    call: (exchange) => exchange.closePosition(inverse),
    dialogue: { 'POST /openApi/cswap/v1/trade/closeAllPositions?*': ok('') },
    returns: { symbol: inverse },
  },
  'the ids of closed positions keep every digit': {
    // The answer is given as raw text because a JavaScript number holds whole values exactly only
    // up to 9007199254740991. This id has 19 digits and would already be rounded if it were
    // written as a number here.
    call: (exchange) => exchange.closeAllPositions(),
    dialogue: {
      'POST /openApi/swap/v2/trade/closeAllPositions?*':
        '{"code":0,"data":{"success":[1727686766700486657]}}',
    },
    returns: [{ id: '1727686766700486657' }],
  },
  'a position that could not be closed is told, though others were': {
    // One id under failed is enough to raise an error, even beside a success. The message repeats
    // the answer with its numbers as texts, so the ids in it stay exact too.
    call: (exchange) => exchange.closeAllPositions(),
    dialogue: {
      'POST /openApi/swap/v2/trade/closeAllPositions?*':
        '{"code":0,"data":{"success":[1727686766700486657],"failed":[1727686766700486659]}}',
    },
    throws: new ExchangeError(
      'bingx positions could not be closed: {"code":"0","data":{"success":["1727686766700486657"],"failed":["1727686766700486659"]}}',
    ),
  },
  'margin is money, which the step of amounts does not cut': {
    // The amount step of 0.001 would cut 5.0005 to 5; margin is an amount of USDT, so it goes out
    // untouched. Type 1 adds.
    call: (exchange) => exchange.addMargin(linear, 5.0005),
    dialogue: {
      [signed('POST', 'swap/v2/trade/positionMargin', { symbol: 'BTC-USDT', amount: 5.0005, type: 1 })]: {
        code: 0,
        amount: 5.0005,
        type: 1,
      },
    },
    returns: { type: 'add', amount: 5.0005, code: 'USDT' },
  },
  'that of an inverse swap belongs to one side': {
    // Type 2 takes margin away. The answer holds no fields, so the type and the currency in the
    // result have to come from the call and its market, which settles in BTC.
    call: (exchange) => exchange.reduceMargin(inverse, 0.1, { positionSide: 'LONG' }),
    dialogue: {
      [signed('POST', 'cswap/v1/trade/positionMargin', {
        symbol: 'BTC-USD',
        amount: 0.1,
        type: 2,
        positionSide: 'LONG',
      })]: ok({}),
    },
    returns: { type: 'reduce', code: 'BTC' },
  },
});
