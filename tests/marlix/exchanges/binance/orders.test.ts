import { expect, test } from 'vitest';
import {
  ArgumentsRequired,
  BadResponse,
  InvalidOrder,
  NotSupported,
} from '../../../../marlix/base/errors.ts';
import type { Dict, Num } from '../../../../marlix/base/records.ts';
import { binance } from '../../../../marlix/exchanges/binance/index.ts';
import { completeMarket, inTurn, reply, testAdapter } from '../../harness.ts';
import { credentials, dated, inverse, linear, markets, option, signed, signedBody, spot } from './samples.ts';

function offline(options: Dict = {}): binance {
  const exchange = new binance({ ...credentials, options, fetch: () => Promise.reject(new Error('sent')) });
  exchange.setMarkets(markets.map((market) => completeMarket(market, exchange)));
  return exchange;
}

const gtc = { timeInForce: 'GTC' };
const sized = { quantity: '2', price: '100' };

test.each<[symbol: string, type: string, price: Num, params: Dict, fields: Dict]>([
  [spot, 'market', 3.009, {}, { type: 'MARKET', quantity: '2' }],
  [spot, 'market', 3.009, { cost: 6.018 }, { type: 'MARKET', quoteOrderQty: '6.01' }],
  [spot, 'limit', 100, { postOnly: true, ...gtc }, { type: 'LIMIT_MAKER', ...sized }],
  [spot, 'limit', 100, { triggerPrice: 90 }, { type: 'STOP_LOSS_LIMIT', ...sized, ...gtc, stopPrice: '90' }],
  [
    spot,
    'market',
    undefined,
    { trailingPercent: 0.5, trailingTriggerPrice: 110, stopLossOrTakeProfit: 'takeProfit' },
    { type: 'TAKE_PROFIT', quantity: '2', trailingDelta: '50', stopPrice: '110' },
  ],
  [
    spot,
    'stop_loss',
    undefined,
    { trailingDelta: 50 },
    { type: 'STOP_LOSS', quantity: '2', trailingDelta: '50' },
  ],
  [
    spot,
    'limit',
    100,
    { marginMode: 'isolated', reduceOnly: true },
    { type: 'LIMIT', ...sized, ...gtc, isIsolated: 'TRUE', sideEffectType: 'AUTO_REPAY' },
  ],
  [
    spot,
    'limit',
    100,
    { portfolioMargin: true, stopLossPrice: 90, reduceOnly: true },
    {
      type: 'STOP_LOSS_LIMIT',
      ...sized,
      ...gtc,
      stopPrice: '90',
      sideEffectType: 'AUTO_REPAY',
      newOrderRespType: 'RESULT',
    },
  ],
  [linear, 'limit', 100, { postOnly: true, ...gtc }, { type: 'LIMIT', ...sized, timeInForce: 'GTX' }],
  [
    linear,
    'limit',
    undefined,
    { priceMatch: 'QUEUE' },
    { type: 'LIMIT', quantity: '2', ...gtc, priceMatch: 'QUEUE' },
  ],
  [
    linear,
    'market',
    100,
    { hedged: true, reduceOnly: true },
    { type: 'MARKET', quantity: '2', positionSide: 'LONG' },
  ],
  [
    linear,
    'market',
    100,
    { type: 'margin', reduceOnly: true },
    { type: 'MARKET', quantity: '2', reduceOnly: true },
  ],
  [
    inverse,
    'market',
    undefined,
    { stopLossPrice: 90, closePosition: true },
    { type: 'STOP_MARKET', triggerPrice: '90', closePosition: true },
  ],
  [inverse, 'limit', 100, { takeProfitPrice: 110 }, { type: 'TAKE_PROFIT', ...sized, triggerPrice: '110' }],
  [
    inverse,
    'limit',
    100,
    { stopLossPrice: 90, triggerPriceType: 'mark', hedged: true },
    { type: 'STOP', ...sized, triggerPrice: '90', workingType: 'MARK_PRICE', positionSide: 'LONG' },
  ],
  [
    inverse,
    'limit',
    100,
    { triggerPrice: 90, hedged: true },
    { type: 'STOP', ...sized, triggerPrice: '90', positionSide: 'SHORT' },
  ],
  [
    inverse,
    'market',
    undefined,
    { trailingPercent: 1, activationPrice: 110.04 },
    { type: 'TRAILING_STOP_MARKET', quantity: '2', callbackRate: '1', activatePrice: '110' },
  ],
])('a sale of %s, %s at %s with %j', (symbol, type, price, params, fields) => {
  expect(offline().createOrderRequest(symbol, type, 'sell', 2, price, params)).toStrictEqual({
    symbol: symbol === inverse ? 'BTCUSD_PERP' : 'BTCUSDT',
    side: 'SELL',
    [symbol === inverse ? 'clientAlgoId' : 'newClientOrderId']: expect.stringMatching(/^[0-9a-f]{22}$/),
    newOrderRespType: symbol === spot ? 'FULL' : 'RESULT',
    ...fields,
  });
});

const entry = { symbol: linear, type: 'limit', side: 'buy', amount: 2, price: 100 };
const buy = (symbol: string, type: string, params: Dict) => (exchange: binance) =>
  exchange.createOrder(symbol, type, 'buy', 2, 100, params);
const edit = (symbol: string, params: Dict) => (exchange: binance) =>
  exchange.editOrder('1', symbol, 'limit', 'buy', 2, 100, params);

test.each<[name: string, call: (exchange: binance) => Promise<unknown>, options?: Dict]>([
  ['a test of a contract order', buy(linear, 'limit', { test: true })],
  ['a test on margin by the options', buy(spot, 'limit', { test: true }), { defaultType: 'margin' }],
  ['smart routing of a contract order', buy(linear, 'limit', { sor: true })],
  ['a cost with a trigger', buy(spot, 'market', { cost: 50, triggerPrice: 90 })],
  ['post-only with a trigger on spot', buy(spot, 'limit', { postOnly: true, triggerPrice: 90 })],
  ['the same in an edit', edit(spot, { postOnly: true, triggerPrice: 90 })],
  ['a trailing limit order on a perpetual', buy(linear, 'limit', { trailingPercent: 1 })],
  ["spot's trailing unit on a perpetual", buy(linear, 'market', { trailingDelta: 100 })],
  ['a limit price on a type that fills at the market', buy(spot, 'take_profit', { triggerPrice: 90 })],
  ['a hedged order whose reduceOnly cannot be read', buy(linear, 'market', { hedged: true, reduceOnly: 1 })],
  ['a stop that watches the index', buy(linear, 'limit', { triggerPrice: 90, triggerPriceType: 'index' })],
  [
    'self-trade prevention where the exchange has no field for it',
    buy(inverse, 'limit', { selfTradePrevention: 'expire_taker', portfolioMargin: true }),
  ],
  ['an edit of a margin order', edit(spot, {}), { defaultMarginMode: 'cross' }],
  ['an edit of the trigger of a contract order', edit(linear, { triggerPrice: 90 })],
  [
    'a linear batch in which one order waits for a price',
    (exchange) => exchange.createOrders([entry, { ...entry, side: 'sell', params: { stopLossPrice: 90 } }]),
  ],
  [
    'a batch under portfolio margin',
    (exchange) => exchange.createOrders([entry]),
    { createOrder: { papi: true } },
  ],
  ['a batch of cancels there', (exchange) => exchange.cancelOrders(['1'], linear), { portfolioMargin: true }],
  ['one of options', (exchange) => exchange.cancelOrders(['1'], option)],
  ['one of trigger orders', (exchange) => exchange.cancelOrders(['1'], linear, { trigger: true })],
  ['cancelling only the spot trigger orders', (exchange) => exchange.cancelAllOrders(spot, { stop: true })],
])('%s is refused before anything is sent', async (_name, call, options) => {
  await expect(call(offline(options))).rejects.toThrow(NotSupported);
});

test('a trigger that is no number is refused before anything is sent', async () => {
  await expect(buy(spot, 'market', { triggerPrice: NaN })(offline())).rejects.toThrow(InvalidOrder);
});

test('a type that the market does not list is refused, in words that name the cause', () => {
  const exchange = offline();
  exchange.market(spot).info = { orderTypes: ['LIMIT', 'MARKET'] };
  expect(() => exchange.createOrderRequest(spot, 'market', 'buy', 2, undefined, { stopPrice: 90 })).toThrow(
    new InvalidOrder('binance triggerPrice parameter is not allowed for BTC/USDT market orders'),
  );
  expect(() => exchange.createOrderRequest(spot, 'stop', 'buy', 2, 100)).toThrow(
    new InvalidOrder('binance stop is not a valid order type for the BTC/USDT market'),
  );
});

const stop = { symbol: 'BTCUSDT', side: 'SELL', quantity: '2', newOrderRespType: 'RESULT' };
const eightDaysAgo = 1735095845678;
const tradesOf = (...ids: number[]) =>
  ids.map((id) => ({ id, symbol: 'BTCUSDT', time: eightDaysAgo + id, isMaker: true }));
const ordersOf = (...ids: number[]) =>
  ids.map((orderId) => ({ orderId, symbol: 'BTCUSDT', status: 'FILLED', time: eightDaysAgo + orderId }));
const placed = { orderId: 1, symbol: 'BTCUSDT', status: 'NEW' };
const filled = {
  ...placed,
  status: 'FILLED',
  price: '100',
  origQty: '2',
  executedQty: '2',
  positionSide: 'BOTH',
};
const fill = { id: 3, symbol: 'BTCUSDT', price: '90', qty: '2' };
const canceledReport = (orderId: number) => ({
  symbol: 'BTCUSDT',
  orderId,
  strategyId: 9,
  origClientOrderId: `c${orderId}`,
  clientOrderId: 'of the cancel',
  executedQty: '1',
  cummulativeQuoteQty: '-1',
  workingTime: -1,
  transactTime: orderId,
  status: 'CANCELED',
});
const canceledList = { orderListId: 4, symbol: 'BTCUSDT', orderReports: [1, 2].map(canceledReport) };

testAdapter(binance, credentials, markets, {
  'a linear stop is an algo order': {
    call: (exchange) =>
      exchange.createOrder(linear, 'market', 'sell', 2, undefined, { triggerPrice: 90, clientOrderId: 'c' }),
    dialogue: {
      'POST /fapi/v1/algoOrder': {
        algoId: 7,
        clientAlgoId: 'c',
        symbol: 'BTCUSDT',
        orderType: 'STOP_MARKET',
        algoStatus: 'NEW',
        triggerPrice: '90',
      },
    },
    body: signedBody({
      ...stop,
      type: 'STOP_MARKET',
      triggerPrice: '90',
      clientAlgoId: 'c',
      algoType: 'CONDITIONAL',
    }),
    returns: { id: '7', symbol: linear, type: 'market', status: 'open', triggerPrice: 90 },
  },
  'so is one on a dated future, which trails as perpetuals do': {
    call: (exchange) =>
      exchange.createOrder(dated, 'market', 'sell', 2, undefined, {
        trailingPercent: 1,
        trailingTriggerPrice: 110,
        clientOrderId: 'c',
      }),
    dialogue: { 'POST /fapi/v1/algoOrder': { algoId: 7 } },
    body: signedBody({
      ...stop,
      symbol: 'BTCUSDT_250328',
      type: 'TRAILING_STOP_MARKET',
      callbackRate: '1',
      activatePrice: '110',
      clientAlgoId: 'c',
      algoType: 'CONDITIONAL',
    }),
  },
  'under the portfolio margin of the options, too': {
    settings: { options: { createOrder: { portfolioMargin: true } } },
    call: (exchange) =>
      exchange.createOrder(linear, 'market', 'sell', 2, undefined, { triggerPrice: 90, clientOrderId: 'c' }),
    dialogue: { 'POST https://papi.binance.com/papi/v1/um/algo/order': { algoId: 8 } },
    body: signedBody({
      ...stop,
      type: 'STOP_MARKET',
      triggerPrice: '90',
      clientAlgoId: 'c',
      algoType: 'CONDITIONAL',
    }),
    returns: { id: '8' },
  },
  'and so is an inverse one': {
    call: (exchange) =>
      exchange.createOrder(inverse, 'market', 'sell', 2, undefined, {
        triggerPrice: 90,
        clientOrderId: 'c',
        portfolioMargin: true,
      }),
    dialogue: { 'POST https://papi.binance.com/papi/v1/cm/algo/order': { algoId: 8 } },
    body: signedBody({
      ...stop,
      symbol: 'BTCUSD_PERP',
      type: 'STOP_MARKET',
      triggerPrice: '90',
      clientAlgoId: 'c',
      algoType: 'CONDITIONAL',
    }),
    returns: { id: '8' },
  },
  'a market order brings its fills': {
    call: (exchange) => exchange.createMarketBuyOrderWithCost(spot, 50),
    dialogue: {
      'POST /api/v3/order': {
        ...placed,
        status: 'FILLED',
        type: 'MARKET',
        transactTime: 5,
        origQty: '0.5',
        executedQty: '0.5',
        cummulativeQuoteQty: '50',
        fills: [{ price: '100', qty: '0.5', commission: '0.001', commissionAsset: 'BNB', tradeId: 3 }],
      },
    },
    body: /&type=MARKET&quoteOrderQty=50&newClientOrderId=/,
    returns: {
      symbol: spot,
      status: 'closed',
      average: 100,
      lastTradeTimestamp: 5,
      fee: { cost: 0.001, currency: 'BNB' },
      trades: [{ id: '3', symbol: spot }],
    },
  },
  'a test needs no id in its answer': {
    call: buy(spot, 'limit', { test: true, sor: true }),
    dialogue: { 'POST /api/v3/sor/order/test': {} },
    returns: { symbol: spot },
  },
  'the default type "margin" holds for every call on a spot market that does not say otherwise': {
    settings: { options: { defaultType: 'margin' } },
    call: async (exchange) => {
      await exchange.createOrder(spot, 'limit', 'buy', 2, 100);
      await exchange.fetchOpenOrders(spot);
      await exchange.fetchMyTrades(spot);
      await exchange.cancelOrder('1', spot, { marginMode: 'isolated' });
      await exchange.cancelAllOrders(spot);
      await exchange.createOrder(spot, 'limit', 'buy', 2, 100, { type: 'spot' });
    },
    dialogue: {
      'POST /sapi/v1/margin/order': placed,
      'POST /api/v3/order': placed,
      [signed('GET /sapi/v1/margin/openOrders', 'symbol=BTCUSDT')]: [],
      [signed('GET /sapi/v1/margin/myTrades', 'symbol=BTCUSDT')]: [],
      [signed('DELETE /sapi/v1/margin/order', 'symbol=BTCUSDT&orderId=1&isIsolated=TRUE')]: placed,
      [signed('DELETE /sapi/v1/margin/openOrders', 'symbol=BTCUSDT')]: [],
    },
  },
  'trigger orders are named as their keeper names them': {
    call: async (exchange) => {
      await exchange.fetchOrder('', linear, { trigger: true, clientOrderId: 'c' });
      await exchange.cancelOrder('7', dated, { conditional: 'true' });
      await exchange.cancelOrder('9', spot, { trigger: true, portfolioMargin: true });
      await exchange.fetchClosedOrders(spot, undefined, undefined, { trigger: true, portfolioMargin: true });
    },
    dialogue: {
      [signed('GET /fapi/v1/algoOrder', 'symbol=BTCUSDT&clientAlgoId=c')]: { algoId: 7 },
      [signed('DELETE /fapi/v1/algoOrder', 'symbol=BTCUSDT_250328&algoId=7')]: {
        algoId: 7,
        code: '200',
        msg: 'success',
      },
      [signed('DELETE /papi/v1/margin/order', 'symbol=BTCUSDT&orderId=9')]: { orderId: 9 },
      [signed('GET /papi/v1/margin/allOrders', 'symbol=BTCUSDT&limit=500')]: [],
    },
  },
  'under portfolio margin, a word proves that a conditional order is cancelled': {
    call: async (exchange) => {
      const portfolio = { conditional: true, portfolioMargin: true };
      return [
        await exchange.cancelOrder('8', inverse, portfolio),
        await exchange.cancelOrder('', linear, { ...portfolio, clientOrderId: 'c' }),
        await exchange.cancelOrder('8', linear, portfolio).catch((error) => error.constructor.name),
        await exchange.cancelAllOrders(linear, portfolio),
        await exchange.cancelAllOrders(inverse, portfolio).catch((error) => error.constructor.name),
      ];
    },
    dialogue: {
      [signed('DELETE /papi/v1/cm/algo/order', 'symbol=BTCUSD_PERP&algoId=8')]: { complete: true },
      [signed('DELETE /papi/v1/um/algo/order', 'symbol=BTCUSDT&clientAlgoId=c')]: { complete: true },
      [signed('DELETE /papi/v1/um/algo/order', 'symbol=BTCUSDT&algoId=8')]: { complete: false },
      [signed('DELETE /papi/v1/um/algo/allOpenOrders', 'symbol=BTCUSDT')]: { complete: true },
      [signed('DELETE /papi/v1/cm/algo/allOpenOrders', 'symbol=BTCUSD_PERP')]: { complete: false },
    },
    returns: [
      { id: '8', symbol: inverse, status: 'canceled' },
      { id: undefined, clientOrderId: 'c', symbol: linear, status: 'canceled' },
      'BadResponse',
      [{ info: { complete: true } }],
      'BadResponse',
    ],
  },
  'an open order may stand in a list': {
    call: (exchange) => exchange.fetchOpenOrder('7', inverse, { portfolioMargin: true }),
    dialogue: {
      [signed('GET /papi/v1/cm/openOrder', 'symbol=BTCUSD_PERP&orderId=7')]: [{ orderId: 7, status: 'NEW' }],
    },
    returns: { id: '7', symbol: inverse, status: 'open' },
  },
  'a conditional order tells no fill of the one that it has placed, and is not open any more': {
    call: async (exchange) => [
      await exchange.fetchOrder('7', inverse, { trigger: true }),
      await exchange.fetchOpenOrder('7', inverse, { trigger: true }).catch((error) => error.constructor.name),
    ],
    dialogue: {
      [signed('GET /dapi/v1/algoOrder', 'symbol=BTCUSD_PERP&algoId=7')]: {
        algoId: 7,
        orderType: 'TRAILING_STOP_MARKET',
        algoStatus: 'FINISHED',
        quantity: '2',
        triggerPrice: '90',
      },
    },
    returns: [
      {
        id: '7',
        status: 'closed',
        amount: 2,
        filled: undefined,
        remaining: undefined,
        triggerPrice: undefined,
      },
      'OrderNotFound',
    ],
  },
  'a trailing stop there has no trigger price, also when it tells the type of the order that it has placed': {
    call: (exchange) =>
      exchange.fetchOrders(inverse, undefined, undefined, { trigger: true, portfolioMargin: true }),
    dialogue: {
      'GET /papi/v1/cm/algo/allAlgoOrders?*': [
        { algoId: 8, orderType: 'TRAILING_STOP_MARKET', type: 'MARKET', triggerPrice: '9300' },
      ],
    },
    returns: [{ id: '8', type: 'market', triggerPrice: undefined }],
  },
  'a linear order costs quote money and an inverse one coins, whatever else a list tells': {
    settings: { options: { warnOnFetchOpenOrdersWithoutSymbol: false } },
    call: async (exchange) => [
      ...(await exchange.fetchOrders(linear)),
      ...(await exchange.fetchOrders(inverse)),
      ...(await exchange.fetchOpenOrders(undefined, undefined, undefined, { type: 'delivery' })),
      ...(await exchange.fetchMyTrades(linear)),
      ...(await exchange.fetchMyTrades(inverse)),
    ],
    dialogue: {
      'GET /fapi/v1/allOrders?*': [{ ...filled, avgPrice: '90', cumQuote: '180', cumBase: '0' }],
      'GET /dapi/v1/allOrders?*': [
        { ...filled, symbol: 'BTCUSD_PERP', avgPrice: '90', cumQuote: '0', cumBase: '2.22222222' },
      ],
      // Its market was listed after ours were loaded.
      'GET /dapi/v1/openOrders?*': [
        { ...filled, symbol: 'BTCUSD_250328', avgPrice: '90', cumQuote: '0', cumBase: '2.22222222' },
      ],
      'GET /fapi/v1/userTrades?*': [{ ...fill, quoteQty: '180', baseQty: '0' }],
      'GET /dapi/v1/userTrades?*': [{ ...fill, symbol: 'BTCUSD_PERP', quoteQty: '0', baseQty: '2.22222222' }],
    },
    returns: [180, 2.22222222, 2.22222222, 180, 2.22222222].map((cost) => ({ cost })),
  },
  'what was paid is not guessed from the limit where an answer does not tell it': {
    call: async (exchange) => [
      await exchange.createOrder(linear, 'limit', 'buy', 2, 100),
      await exchange.cancelOrder('1', inverse),
      await exchange.createOrder(linear, 'limit', 'buy', 2, 100),
    ],
    dialogue: {
      'POST /fapi/v1/order': inTurn(filled, { ...filled, status: 'NEW', executedQty: '0' }),
      'DELETE /dapi/v1/order?*': { ...filled, symbol: 'BTCUSD_PERP', status: 'CANCELED' },
    },
    returns: [
      { filled: 2, price: 100, cost: undefined, average: undefined },
      { filled: 2, cost: undefined },
      { filled: 0, cost: 0 },
    ],
  },
  'options have names of their own for a batch, client ids and post-only': {
    call: (exchange) =>
      exchange.createOrders([
        { ...entry, symbol: option, params: { postOnly: true, timeInForce: 'PO', clientOrderId: 'c' } },
      ]),
    dialogue: { 'POST /eapi/v1/batchOrders': [{ ...placed, postOnly: true }] },
    body: /&orders=\[\{[^}]+,"timeInForce":"GTC","postOnly":true,"clientOrderId":"c","newOrderRespType":"RESULT"\}\]&/,
    returns: [{ id: '1', postOnly: true }],
  },
  'a refused entry keeps its place in a batch, and one that may have been placed is not refused': {
    call: (exchange) => exchange.createOrders([entry, entry, entry]),
    dialogue: {
      'POST /fapi/v1/batchOrders': [
        { ...placed, updateTime: 5, timeInForce: 'GTX' },
        { code: -2019, msg: 'Margin is insufficient.' },
        { code: -1007, msg: 'Timeout waiting for response from backend server.' },
      ],
    },
    body: /&batchOrders=\[\{"symbol":"BTCUSDT","side":"BUY","type":"LIMIT","quantity":"2","price":"100",/,
    returns: [
      { id: '1', symbol: linear, timeInForce: 'PO', postOnly: true },
      { status: 'rejected', symbol: linear },
      { status: undefined, symbol: linear },
    ],
  },
  'and in a batch of cancels, whose ids go as JSON lists': {
    call: async (exchange) => {
      await exchange.cancelOrders([], inverse, { clientOrderIds: ['a', 'b'] });
      return exchange.cancelOrders(['1', '2'], linear);
    },
    dialogue: {
      'DELETE /dapi/v1/batchOrders?*&symbol=BTCUSD_PERP&recvWindow=10000&origclientorderidlist=%5B%22a%22%2C%22b%22%5D&signature=*':
        [{ orderId: 3 }, { orderId: 4 }],
      'DELETE /fapi/v1/batchOrders?*&symbol=BTCUSDT&recvWindow=10000&orderidlist=%5B1%2C2%5D&signature=*': [
        { ...placed, status: 'CANCELED' },
        { code: -2011, msg: 'Unknown order sent.' },
      ],
    },
    returns: [{ id: '1', status: 'canceled' }, { status: 'rejected' }],
  },
  'a cancel within an order list gives the order that was asked for, a cancel of all gives each': {
    call: async (exchange) => [
      await exchange.cancelOrder('2', spot),
      await exchange.cancelOrder('', spot, { clientOrderId: 'c1' }),
      ...(await exchange.cancelAllOrders(spot)),
    ],
    dialogue: {
      'DELETE /api/v3/order?*': canceledList,
      'DELETE /api/v3/openOrders?*': [canceledReport(3), canceledList],
    },
    returns: [
      { id: '2', clientOrderId: 'c2', status: 'canceled' },
      { id: '1' },
      { id: '1' },
      { id: '2' },
      { id: '3', timestamp: 3, cost: undefined },
    ],
  },
  'contracts are not all cancelled without a word of success': {
    call: async (exchange) => {
      await exchange.cancelAllOrders(linear);
      await exchange.cancelAllOrders(inverse);
    },
    dialogue: {
      'DELETE /fapi/v1/allOpenOrders?*': {
        code: 200,
        msg: 'The operation of cancel all open order is done.',
      },
      'DELETE /dapi/v1/allOpenOrders?*': {},
    },
    throws: new BadResponse(),
  },
  'a type that leads to the other market of an id gives the symbol of that one': {
    call: async (exchange) => [
      ...(await exchange.fetchOpenOrders(spot, undefined, undefined, { type: 'future' })),
      ...(await exchange.fetchMyTrades(linear, undefined, undefined, { type: 'spot' })),
    ],
    dialogue: {
      'GET /fapi/v1/openOrders?*': [placed],
      'GET /api/v3/myTrades?*': [{ id: 1, symbol: 'BTCUSDT' }],
    },
    returns: [{ symbol: linear }, { symbol: spot }],
  },
  'a spot order is replaced': {
    call: edit(spot, { triggerPrice: 90, cancelNewClientOrderId: 'label' }),
    dialogue: {
      'GET /api/v3/order?*': { ...placed, type: 'LIMIT' },
      'POST /api/v3/order/cancelReplace': { newOrderResponse: { ...placed, orderId: 2 } },
    },
    body: signedBody({
      symbol: 'BTCUSDT',
      side: 'BUY',
      type: 'STOP_LOSS_LIMIT',
      ...sized,
      ...gtc,
      stopPrice: '90',
      newOrderRespType: 'FULL',
      cancelReplaceMode: 'STOP_ON_FAILURE',
      cancelOrderId: '1',
      cancelNewClientOrderId: 'label',
    }),
    returns: { id: '2' },
  },
  'a stop is no plain order until it has triggered, and a take profit stays one': {
    call: async (exchange) => [
      await edit(spot, {})(exchange).catch((error) => error.constructor.name),
      await edit(spot, {})(exchange),
      await edit(spot, { cancelOrigClientOrderId: 'a', triggerPrice: 90 })(exchange),
    ],
    dialogue: {
      // One that trails may have no stop price.
      'GET /api/v3/order?*orderId=1&*': inTurn(
        { ...placed, type: 'STOP_LOSS_LIMIT', isWorking: false },
        { ...placed, type: 'STOP_LOSS_LIMIT', stopPrice: '90', isWorking: true },
      ),
      'GET /api/v3/order?*origClientOrderId=a&*': {
        ...placed,
        type: 'TAKE_PROFIT_LIMIT',
        stopPrice: '95',
        isWorking: false,
      },
      'POST /api/v3/order/cancelReplace': inTurn(
        ...['LIMIT', 'TAKE_PROFIT_LIMIT'].map((type) =>
          reply({
            expects: { body: expect.objectContaining({ type }) },
            body: { newOrderResponse: { ...placed, orderId: 2 } },
          }),
        ),
      ),
    },
    returns: ['InvalidOrder', { id: '2' }, { id: '2' }],
  },
  'a post-only order stays one until the call says otherwise, and one look serves all edits': {
    call: async (exchange) => {
      const move = (id: string, type = 'limit', params = {}) =>
        exchange.editOrder(id, spot, type, 'buy', 2, 100, params);
      await move('1');
      await move('2', 'LIMIT_MAKER');
      await move('2');
      return move('2', 'limit', { postOnly: false });
    },
    dialogue: {
      'GET /api/v3/order?*orderId=1&*': { ...placed, type: 'LIMIT_MAKER' },
      'POST /api/v3/order/cancelReplace': inTurn(
        ...['LIMIT_MAKER', 'LIMIT_MAKER', 'LIMIT_MAKER', 'LIMIT'].map((type) =>
          reply({
            expects: { body: expect.objectContaining({ type }) },
            body: { newOrderResponse: { ...placed, orderId: 2 } },
          }),
        ),
      ),
    },
    returns: { id: '2' },
  },
  'a stop that has taken over the client id of a plain order is looked up': {
    call: async (exchange) => {
      const old = { cancelOrigClientOrderId: 'a' };
      await edit(spot, old)(exchange);
      await edit(spot, { ...old, newClientOrderId: 'a', triggerPrice: 90 })(exchange);
      await edit(spot, old)(exchange);
    },
    dialogue: {
      'GET /api/v3/order?*origClientOrderId=a&*': inTurn(
        { ...placed, type: 'LIMIT' },
        { ...placed, type: 'LIMIT' },
        { ...placed, type: 'STOP_LOSS_LIMIT', stopPrice: '90', isWorking: false },
      ),
      'POST /api/v3/order/cancelReplace': { newOrderResponse: { ...placed, orderId: 2 } },
    },
    throws: new InvalidOrder(),
  },
  'if the new order is refused, the error tells that the old one is gone': {
    call: (exchange) => edit(spot, {})(exchange).catch((error) => [error.constructor.name, error.message]),
    dialogue: {
      'GET /api/v3/order?*': { ...placed, type: 'LIMIT' },
      'POST /api/v3/order/cancelReplace': reply({
        status: 409,
        body: {
          code: -2021,
          msg: 'Order cancel-replace partially failed.',
          data: {
            cancelResult: 'SUCCESS',
            newOrderResult: 'FAILURE',
            cancelResponse: canceledReport(1),
            newOrderResponse: { code: -1013, msg: 'Filter failure: LOT_SIZE' },
          },
        },
      }),
    },
    returns: [
      'InvalidOrder',
      expect.stringMatching(
        /^binance editOrder\(\) has cancelled the old order, and the new one was refused: .*lot size/,
      ),
    ],
  },
  'a new order is given back, though the old one could not be cancelled': {
    call: edit(spot, { cancelReplaceMode: 'ALLOW_FAILURE' }),
    dialogue: {
      'GET /api/v3/order?*': { ...placed, type: 'LIMIT' },
      'POST /api/v3/order/cancelReplace': reply({
        status: 409,
        body: {
          code: -2021,
          msg: 'Order cancel-replace partially failed.',
          data: {
            cancelResult: 'FAILURE',
            newOrderResult: 'SUCCESS',
            cancelResponse: { code: -2011, msg: 'Unknown order sent.' },
            newOrderResponse: { ...placed, orderId: 2 },
          },
        },
      }),
    },
    returns: { id: '2' },
  },
  'only of linear contracts are own trades since long ago asked for by weeks, and not of options': {
    call: async (exchange) => {
      await exchange.fetchMyTrades(linear, eightDaysAgo);
      await exchange.fetchMyTrades(option, eightDaysAgo);
    },
    dialogue: {
      [signed('GET /fapi/v1/userTrades', 'symbol=BTCUSDT&startTime=1735095845678&endTime=1735700645678')]: [],
      [signed('GET /eapi/v1/userTrades', 'symbol=BTC-250328-60000-C&startTime=1735095845678')]: [],
    },
  },
  'whole histories go on by ids on spot and margin, and by ranges of contracts': {
    call: async (exchange) => {
      const pages = { paginate: true, maxEntriesPerRequest: 2 };
      const read = (symbol: string, params = {}) =>
        exchange.fetchMyTrades(symbol, eightDaysAgo, undefined, { ...pages, ...params });
      return [await read(spot), await read(linear), await read(spot, { type: 'margin' })].map((trades) =>
        trades.map(({ id }) => id),
      );
    },
    dialogue: {
      // From a start on, the newest trades would come: an id from before it leads on.
      [signed('GET /api/v3/myTrades', 'symbol=BTCUSDT&endTime=1735095845677&limit=1')]: [],
      [signed('GET /api/v3/myTrades', 'symbol=BTCUSDT&limit=2&fromId=1')]: tradesOf(1, 2),
      [signed('GET /api/v3/myTrades', 'symbol=BTCUSDT&limit=2&fromId=2')]: tradesOf(2, 3),
      [signed('GET /api/v3/myTrades', 'symbol=BTCUSDT&limit=2&fromId=3')]: tradesOf(3),
      [signed(
        'GET /fapi/v1/userTrades',
        'symbol=BTCUSDT&startTime=1735095845677&endTime=1735700645677&limit=2',
      )]: tradesOf(4),
      [signed(
        'GET /fapi/v1/userTrades',
        'symbol=BTCUSDT&startTime=1735700645676&endTime=1735787045678&limit=2',
      )]: [],
      [signed('GET /sapi/v1/margin/myTrades', 'symbol=BTCUSDT&endTime=1735095845677&limit=1')]: tradesOf(-4),
      [signed('GET /sapi/v1/margin/myTrades', 'symbol=BTCUSDT&limit=2&fromId=-4')]: tradesOf(-4, 5),
      [signed('GET /sapi/v1/margin/myTrades', 'symbol=BTCUSDT&limit=2&fromId=5')]: tradesOf(5),
    },
    returns: [['1', '2', '3'], ['4'], ['5']],
  },
  'whole histories have the orders that ended long after they were made': {
    call: async (exchange) => {
      const pages = { paginate: true, maxEntriesPerRequest: 2 };
      const read = (symbol: string) => exchange.fetchClosedOrders(symbol, eightDaysAgo, undefined, pages);
      return [await read(spot), await read(linear)].map((orders) => orders.map(({ id }) => id));
    },
    dialogue: {
      [signed('GET /api/v3/allOrders', 'symbol=BTCUSDT&limit=1&endTime=1735095845677')]: [],
      [signed('GET /api/v3/allOrders', 'symbol=BTCUSDT&limit=2&orderId=1')]: ordersOf(1, 2),
      [signed('GET /api/v3/allOrders', 'symbol=BTCUSDT&limit=2&orderId=2')]: ordersOf(2),
      [signed(
        'GET /fapi/v1/allOrders',
        'symbol=BTCUSDT&startTime=1735095845677&limit=2&endTime=1735699781677',
      )]: [],
      [signed(
        'GET /fapi/v1/allOrders',
        'symbol=BTCUSDT&startTime=1735699781676&limit=2&endTime=1735787045678',
      )]: ordersOf(3),
    },
    returns: [['1', '2'], ['3']],
  },
  'a linear order is changed in place, and not without a price': {
    call: async (exchange) => {
      await exchange.editOrder('', linear, 'limit', 'buy', 2, 100, { clientOrderId: 'c' });
      await exchange.editOrder('1', linear, 'limit', 'buy', 2);
    },
    dialogue: { 'PUT /fapi/v1/order': placed },
    body: signedBody({ symbol: 'BTCUSDT', side: 'BUY', ...sized, origClientOrderId: 'c' }),
    throws: new ArgumentsRequired(),
  },
  'old linear trades are asked for one week': {
    call: (exchange) => exchange.fetchMyTrades(linear, 1000, 5000),
    dialogue: {
      [signed('GET /fapi/v1/userTrades', 'symbol=BTCUSDT&startTime=1000&endTime=604801000&limit=1000')]: [
        { id: 1, symbol: 'BTCUSDT', side: 'SELL', maker: true, price: '10', qty: '1', time: 2000 },
      ],
    },
    returns: [{ symbol: linear, side: 'sell', takerOrMaker: 'maker' }],
  },
});
