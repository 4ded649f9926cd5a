import { afterEach, describe, expect, test, vi } from 'vitest';
import {
  ArgumentsRequired,
  BadRequest,
  BadResponse,
  ExchangeError,
  InvalidOrder,
  NotSupported,
  RequestTimeout,
} from '../../../../marlix/base/errors.ts';
import type { Dict } from '../../../../marlix/base/records.ts';
import { okx } from '../../../../marlix/exchanges/okx/index.ts';
import { completeMarket, inTurn, now, outcomeOf, reply, testAdapter } from '../../harness.ts';
import { credentials, markets, success } from './fixtures.ts';

const exchange = new okx({ uuid16: () => '1' });
exchange.setMarkets(markets.map((market) => completeMarket(market, exchange)));
const ids = { clOrdId: 'c', algoClOrdId: 'c' };

type Order = [symbol: string, type: string, side: string, amount: number, price?: number, params?: Dict];
const spot = 'BTC/USDT';
const swap = 'BTC/USDT:USDT';

/** The requests without `instId` and `side`; all orders have the client id "c". */
describe('what is asked of the exchange', () => {
  test.each<[string, Order, Dict]>([
    [
      'the cost of a purchase at the market',
      [spot, 'market', 'buy', 1, undefined, { cost: 99.99 }],
      { ordType: 'market', sz: '99.9', tgtCcy: 'quote_ccy', tdMode: 'cash' },
    ],
    [
      'the cost made of amount and price',
      [spot, 'market', 'buy', 2, 50.05, { tgtCcy: 'quote_ccy', createMarketBuyOrderRequiresPrice: true }],
      { ordType: 'market', sz: '100.1', tgtCcy: 'quote_ccy', tdMode: 'cash' },
    ],
    ...[undefined, null, ''].map((none): [string, Order, Dict] => [
      `an amount of coins, which a parameter that is ${none === '' ? 'empty' : none} does not change`,
      [spot, 'market', 'buy', 0.5, undefined, { tgtCcy: none, tdMode: none, sz: none }],
      { ordType: 'market', sz: '0.5', tgtCcy: 'base_ccy', tdMode: 'cash' },
    ]),
    [
      'a sale on margin, which borrows the base currency',
      [spot, 'limit', 'sell', 1, 100, { marginMode: 'isolated', timeInForce: 'IOC' }],
      { ordType: 'ioc', px: '100', sz: '1', tdMode: 'isolated', ccy: 'BTC' },
    ],
    [
      'a contract at the market or not at all',
      [swap, 'market', 'buy', 1, undefined, { timeInForce: 'IOC' }],
      { ordType: 'optimal_limit_ioc', sz: '1', tdMode: 'cross' },
    ],
    [
      'the end of a hedged short position',
      [swap, 'limit', 'buy', 1, 100, { hedged: true, reduceOnly: true }],
      { ordType: 'limit', px: '100', sz: '1', tdMode: 'cross', posSide: 'short' },
    ],
    [
      'a trigger with a limit',
      [swap, 'limit', 'buy', 1, 100, { triggerPrice: 95.04, triggerPriceType: 'mark' }],
      {
        ...ids,
        ordType: 'trigger',
        triggerPx: '95',
        triggerPxType: 'mark',
        orderPx: '100',
        sz: '1',
        tdMode: 'cross',
      },
    ],
    [
      "a trigger with a limit under the exchange's own name",
      [swap, 'limit', 'buy', 1, undefined, { triggerPrice: 95, orderPx: '96' }],
      { ...ids, ordType: 'trigger', triggerPx: '95', orderPx: '96', sz: '1', tdMode: 'cross' },
    ],
    [
      'the cost of a purchase on margin, named as such',
      [spot, 'market', 'buy', 1, undefined, { cost: 50, marginMode: 'cross' }],
      { ordType: 'market', sz: '50', tgtCcy: 'quote_ccy', tdMode: 'cross', ccy: 'USDT' },
    ],
    [
      'the same cost made of amount and price',
      [spot, 'market', 'buy', 2, 25, { marginMode: 'cross' }],
      { ordType: 'market', sz: '50', tgtCcy: 'quote_ccy', tdMode: 'cross', ccy: 'USDT' },
    ],
    [
      'a stop that closes a short on margin, counted in quote money too, with the currency of the short',
      [spot, 'market', 'buy', 2, 25, { marginMode: 'cross', stopLossPrice: 30 }],
      {
        ...ids,
        ordType: 'conditional',
        slTriggerPx: '30',
        slOrdPx: '-1',
        slTriggerPxType: 'last',
        sz: '50',
        tgtCcy: 'quote_ccy',
        tdMode: 'cross',
        ccy: 'BTC',
      },
    ],
    [
      'one with a limit, counted in coins',
      [spot, 'limit', 'buy', 2, 25, { marginMode: 'cross', triggerPrice: 30, reduceOnly: true }],
      {
        ...ids,
        ordType: 'trigger',
        triggerPx: '30',
        orderPx: '25',
        sz: '2',
        tdMode: 'cross',
        ccy: 'BTC',
        reduceOnly: true,
      },
    ],
    [
      "one whose limit is told in the exchange's words, too",
      [spot, 'market', 'buy', 2, 25, { marginMode: 'cross', triggerPrice: 30, orderPx: '31' }],
      {
        ...ids,
        ordType: 'trigger',
        triggerPx: '30',
        orderPx: '31',
        sz: '2',
        tdMode: 'cross',
        ccy: 'USDT',
      },
    ],
    [
      'a stop at the market, whatever price comes along',
      [spot, 'market', 'sell', 1, 100, { stopLossPrice: 90 }],
      {
        ...ids,
        ordType: 'conditional',
        slTriggerPx: '90',
        slOrdPx: '-1',
        slTriggerPxType: 'last',
        sz: '1',
        tdMode: 'cash',
      },
    ],
    [
      'whichever of two stops comes first, for all of the position',
      [swap, 'limit', 'sell', 1, 100, { stopLossPrice: 90, takeProfitPrice: 110, closeFraction: '1' }],
      {
        ...ids,
        ordType: 'oco',
        slTriggerPx: '90',
        slOrdPx: '100',
        slTriggerPxType: 'last',
        tpTriggerPx: '110',
        tpOrdPx: '100',
        tpTriggerPxType: 'last',
        closeFraction: '1',
        tdMode: 'cross',
      },
    ],
    [
      'the stop loss of a hedged long position',
      [swap, 'market', 'sell', 1, undefined, { stopLossPrice: 90, hedged: true }],
      {
        ...ids,
        ordType: 'conditional',
        slTriggerPx: '90',
        slOrdPx: '-1',
        slTriggerPxType: 'last',
        sz: '1',
        tdMode: 'cross',
        posSide: 'long',
      },
    ],
    [
      'an order that follows the price from a certain one on',
      [swap, 'market', 'sell', 1, undefined, { trailingPercent: 1.5, trailingTriggerPrice: 120 }],
      {
        ...ids,
        ordType: 'move_order_stop',
        callbackRatio: '0.015',
        activePx: '120',
        sz: '1',
        tdMode: 'cross',
      },
    ],
    [
      'stops that begin with the order',
      [
        swap,
        'limit',
        'buy',
        1,
        100,
        {
          stopLoss: { triggerPrice: 90, priceType: 'mark' },
          takeProfit: { triggerPrice: 110, price: 111, type: 'limit' },
        },
      ],
      {
        ordType: 'limit',
        px: '100',
        sz: '1',
        tdMode: 'cross',
        attachAlgoOrds: [
          {
            slTriggerPx: '90',
            slOrdPx: '-1',
            slTriggerPxType: 'mark',
            tpTriggerPx: '110',
            tpOrdPx: '111',
            tpTriggerPxType: 'last',
          },
        ],
      },
    ],
    [
      'the cost of a purchase with a take profit, which does not wait only where that is asked for',
      [spot, 'market', 'buy', 2, 100, { takeProfit: { triggerPrice: 110, price: 111, tpOrdKind: 'limit' } }],
      {
        ordType: 'market',
        sz: '200',
        tgtCcy: 'quote_ccy',
        tdMode: 'cash',
        attachAlgoOrds: [{ tpTriggerPx: '110', tpOrdKind: 'limit', tpOrdPx: '111', tpTriggerPxType: 'last' }],
      },
    ],
  ])('%s', (_name, [symbol, type, side, amount, price, params], expected) => {
    const order = { clientOrderId: 'c', ...params };
    const {
      instId,
      side: sentSide,
      ...request
    } = exchange.createOrderRequest(symbol, type, side, amount, price, order);
    expect([instId, sentSide]).toEqual([exchange.marketId(symbol), side]);
    expect(request).toEqual({ clOrdId: 'c', ...expected });
  });

  test.each<[Order, Error]>([
    [
      [spot, 'market', 'buy', 1, undefined, { postOnly: true }],
      new InvalidOrder('okx market orders cannot be postOnly'),
    ],
    [
      [spot, 'limit', 'buy', 1, 100, { stopLoss: { price: 90 } }],
      new InvalidOrder(
        'okx createOrder() requires a trigger price in params["stopLoss"]["triggerPrice"], or params["stopLoss"]["stopPrice"], or params["stopLoss"]["slTriggerPx"] for a stop loss order',
      ),
    ],
    [
      [spot, 'limit', 'buy', 1, 100, { takeProfit: { triggerPrice: 110, type: 'limit' } }],
      new InvalidOrder(
        'okx createOrder() requires a limit price in params["takeProfit"]["price"] or params["takeProfit"]["tpOrdPx"] for a take profit limit order',
      ),
    ],
    ...[
      { marginMode: 'cross' },
      { marginMode: 'cross', trailingPercent: 1 },
      { stopLoss: { triggerPrice: 90 } },
    ].map((terms): [Order, Error] => [
      [spot, 'market', 'buy', 1, undefined, terms],
      new InvalidOrder(
        'okx createOrder() counts a market buy on margin or with attached exits in quote money: it requires a price, or the parameter cost',
      ),
    ]),
    [
      [spot, 'market', 'buy', 1, 25, { margin: true, stopLossPrice: 30, takeProfitPrice: 20, tpOrdPx: 20 }],
      new NotSupported(
        'okx createOrder() cannot buy on margin with one exit at the market and another one at a limit: they count their size in different money',
      ),
    ],
    [
      [spot, 'limit', 'buy', 1, 25, { triggerPrice: 30, expTime: now }],
      new NotSupported('okx createOrder() does not support expTime for orders that wait'),
    ],
    [
      [swap, 'limit', 'buy', 1, undefined, { triggerPrice: 95 }],
      new ArgumentsRequired('okx createOrder() requires a price argument'),
    ],
    [
      [swap, 'market', 'sell', 1, undefined, { callbackRatio: '0.01', stopLossPrice: 90 }],
      new NotSupported('okx createOrder() does not support the parameter stopLossPrice for this order'),
    ],
    ...[{ marginMode: 'cross' }, { stopLossPrice: 90 }, { stopLoss: { triggerPrice: 90 } }].map(
      (terms): [Order, Error] => [
        [spot, 'market', 'sell', 0, undefined, { cost: 100, ...terms }],
        new NotSupported(
          'okx createOrder() can only count a sale on margin, with a trigger or with attached exits in the base currency, not by its cost',
        ),
      ],
    ),
  ])('%j is refused', (order, error) => {
    expect(() => exchange.createOrderRequest(...order)).toThrow(error);
  });
});

const DAY = 86_400_000;
const lastDay = `begin=${now - DAY - 1}&end=${now}`;
const fill = { tradeId: '1', fillPx: '100', fillSz: '2', side: 'buy' };
const limitOrder = (clOrdId: string, params: Dict = {}) => ({
  symbol: spot,
  type: 'limit',
  side: 'buy',
  amount: 1,
  price: 1,
  params: { clOrdId, ...params },
});

/** The request that moves a stop which buys at the market. */
const changedStop = (newSz: string) => ({
  instId: 'BTC-USDT',
  algoId: '7',
  newSz,
  newSlTriggerPx: '30',
  newSlOrdPx: '-1',
  newSlTriggerPxType: 'last',
});

testAdapter(okx, credentials, markets, {
  'a limit order travels in a batch of one': {
    call: (instance) =>
      instance.createOrder('BTC/USDT', 'limit', 'buy', 0.001, 60000.12, { clientOrderId: 'mine' }),
    dialogue: {
      'POST /api/v5/trade/batch-orders': success({ ordId: '7', clOrdId: 'mine', tag: '', sCode: '0' }),
    },
    headers: { 'ok-access-sign': 'BklS9P7p2OldffMQ+90trP03eUQ7HsvTWOzE65K8sIE=' },
    returns: { id: '7', clientOrderId: 'mine', symbol: 'BTC/USDT', type: 'limit', side: 'buy' },
  },
  'a sale may name what it shall bring': {
    call: (instance) => instance.createMarketSellOrderWithCost('BTC/USDT', 99.99),
    settings: { uuid16: () => '1', options: { brokerId: 'tag' } },
    dialogue: { 'POST /api/v5/trade/batch-orders': success({ ordId: '7' }) },
    body: [
      {
        instId: 'BTC-USDT',
        side: 'sell',
        ordType: 'market',
        sz: '99.9',
        tgtCcy: 'quote_ccy',
        tdMode: 'cash',
        clOrdId: 'tag1',
        tag: 'tag',
      },
    ],
  },
  'one refused order of a batch stands beside the accepted one, and one that may have been placed': {
    call: (instance) =>
      instance.createOrders([
        { symbol: 'BTC/USDT', type: 'limit', side: 'buy', amount: 1, price: 1, params: { clOrdId: 'a' } },
        {
          symbol: 'BTC/USDT:USDT',
          type: 'limit',
          side: 'buy',
          amount: 1,
          price: 1,
          params: { clOrdId: 'b' },
        },
        { symbol: 'BTC/USDT', type: 'limit', side: 'buy', amount: 1, price: 1, params: { clOrdId: 'c' } },
      ]),
    dialogue: {
      'POST /api/v5/trade/batch-orders': {
        code: '2',
        data: [
          { clOrdId: 'b', ordId: '', sCode: '51008', sMsg: 'Insufficient balance' },
          { clOrdId: 'a', ordId: '7', sCode: '0' },
          { clOrdId: 'c', ordId: '', sCode: '51149', sMsg: 'Timed out' },
        ],
      },
    },
    returns: [
      { clientOrderId: 'b', symbol: 'BTC/USDT:USDT', status: 'rejected' },
      { clientOrderId: 'a', symbol: 'BTC/USDT', id: '7' },
      { clientOrderId: 'c', symbol: 'BTC/USDT', status: undefined },
    ],
  },
  'a parameter without a value leaves the orders of a batch as they are': {
    call: (instance) =>
      instance.createOrders(
        [
          {
            symbol: 'BTC/USDT',
            type: 'market',
            side: 'buy',
            amount: 50,
            params: { clOrdId: 'a', tgtCcy: 'quote_ccy' },
          },
        ],
        { tgtCcy: undefined },
      ),
    dialogue: { 'POST /api/v5/trade/batch-orders': success({ clOrdId: 'a', ordId: '7', sCode: '0' }) },
    body: [
      {
        instId: 'BTC-USDT',
        side: 'buy',
        ordType: 'market',
        sz: '50',
        tgtCcy: 'quote_ccy',
        tdMode: 'cash',
        clOrdId: 'a',
      },
    ],
  },
  'orders have one deadline, which stands beside them': {
    call: (instance) =>
      instance.createOrders([limitOrder('a', { expTime: now }), limitOrder('b', { expTime: String(now) })]),
    dialogue: {
      'POST /api/v5/trade/batch-orders': success({ clOrdId: 'a', ordId: '7' }, { clOrdId: 'b', ordId: '8' }),
    },
    headers: { exptime: String(now) },
    body: ['a', 'b'].map((clOrdId) => ({
      instId: 'BTC-USDT',
      side: 'buy',
      ordType: 'limit',
      px: '1',
      sz: '1',
      tgtCcy: 'base_ccy',
      tdMode: 'cash',
      clOrdId,
    })),
    returns: [{ id: '7' }, { id: '8' }],
  },
  'a batch with another deadline for some is not sent': {
    call: (instance) => instance.createOrders([limitOrder('a', { expTime: now }), limitOrder('b')]),
    dialogue: {},
    throws: new BadRequest('okx takes one expTime for all orders of a batch'),
  },
  'an answer without a word does not say that nothing was placed': {
    call: async (instance) => {
      const { symbol, type, side, amount, price } = limitOrder('a');
      return Promise.all(
        [1, 2].map(() => outcomeOf(() => instance.createOrder(symbol, type, side, amount, price))),
      );
    },
    dialogue: { 'POST /api/v5/trade/batch-orders': inTurn({}, { msg: 'Unwanted' }) },
    returns: [{ error: expect.any(BadResponse) }, { error: expect.any(ExchangeError) }],
  },
  'orders that wait cannot be placed in a batch': {
    call: (instance) =>
      instance.createOrders([
        { symbol: 'BTC/USDT', type: 'limit', side: 'buy', amount: 1, price: 1 },
        { symbol: 'BTC/USDT', type: 'market', side: 'sell', amount: 1, params: { triggerPrice: 90 } },
      ]),
    dialogue: {},
    throws: new NotSupported('okx createOrders() does not support trigger orders'),
  },
  'no refusal hides that another order of the batch may have been placed': {
    call: (instance) =>
      instance.createOrders([{ symbol: 'BTC/USDT', type: 'market', side: 'sell', amount: 1 }]),
    dialogue: {
      'POST /api/v5/trade/batch-orders': { code: '1', data: [{ sCode: '51008' }, { sCode: '51054' }] },
    },
    throws: new RequestTimeout(),
  },
  'the exits of a plain order cannot be changed with it': {
    call: (instance) =>
      instance.editOrder('7', 'BTC/USDT', 'limit', 'buy', undefined, 61000, {
        stopLoss: { triggerPrice: 9 },
      }),
    dialogue: {},
    throws: new NotSupported('okx editOrder() does not support the parameter stopLoss for this order'),
  },
  'a stop is changed at the endpoint of its own kind': {
    call: (instance) =>
      instance.editOrder('7', 'BTC/USDT', 'conditional', 'sell', 1, undefined, {
        takeProfitPrice: 70000.04,
        newTpOrdPx: -1,
      }),
    dialogue: { 'POST /api/v5/trade/amend-algos': success({ algoId: '7' }) },
    body: {
      instId: 'BTC-USDT',
      algoId: '7',
      newSz: '1',
      newTpTriggerPx: '70000',
      newTpOrdPx: '-1',
      newTpTriggerPxType: 'last',
    },
  },
  'one that buys on margin goes on being counted in quote money': {
    call: (instance) =>
      instance.editOrder('7', 'BTC/USDT', 'conditional', 'buy', 2, 25, {
        margin: true,
        stopLossPrice: 30,
        newSlOrdPx: -1,
      }),
    dialogue: { 'POST /api/v5/trade/amend-algos': success({ algoId: '7' }) },
    body: changedStop('50'),
  },
  'where the caller does not name the money it trades on, the order does': {
    call: async (instance) => {
      const move = (price?: number) =>
        instance.editOrder('7', spot, 'conditional', 'buy', 2, price, { stopLossPrice: 30, newSlOrdPx: -1 });
      return [await move(25), await outcomeOf(() => move()), await move(25), await move(25)];
    },
    dialogue: {
      'GET /api/v5/trade/order-algo?algoId=7&instId=BTC-USDT': inTurn(
        ...[
          { tdMode: 'cross' },
          { tdMode: 'cross' },
          { tdMode: 'cash' },
          // Of an account that margins all currencies together.
          { tdMode: 'cross', instType: 'SPOT', tgtCcy: 'base_ccy' },
        ].map((terms) => success({ algoId: '7', ordType: 'conditional', ...terms })),
      ),
      'POST /api/v5/trade/amend-algos': inTurn(
        ...['50', '2', '2'].map((size) =>
          reply({ body: success({ algoId: '7' }), expects: { body: changedStop(size) } }),
        ),
      ),
    },
    returns: [{ id: '7' }, { error: expect.any(InvalidOrder) }, { id: '7' }, { id: '7' }],
  },
  "a stop to change is found by the exchange's own parameters, too": {
    call: (instance) =>
      instance.editOrder('', spot, 'conditional', 'buy', 2, 25, {
        algoClOrdId: 'mine',
        stopLossPrice: 30,
        newSlOrdPx: -1,
      }),
    dialogue: {
      'GET /api/v5/trade/order-algo?algoId=&instId=BTC-USDT&algoClOrdId=mine': success({
        algoId: '7',
        ordType: 'conditional',
        tdMode: 'cross',
      }),
      'POST /api/v5/trade/amend-algos': success({ algoId: '7' }),
    },
    body: expect.objectContaining({ algoClOrdId: 'mine', newSz: '50' }),
    returns: { id: '7' },
  },
  'a stop of its own is changed with its order price': {
    call: (instance) =>
      instance.editOrder('7', 'BTC/USDT', 'conditional', 'sell', 1, undefined, { stopLossPrice: 9 }),
    dialogue: {},
    throws: new BadRequest('okx editOrder() requires a newSlOrdPx parameter for editing an algo order'),
  },
  'a triggered order is cancelled where such orders wait': {
    call: (instance) => instance.cancelOrder('7', 'BTC/USDT', { trigger: true }),
    dialogue: {
      'POST /api/v5/trade/cancel-algos': { code: '2', data: [{ algoId: '7', sCode: '51400' }] },
    },
    body: [{ instId: 'BTC-USDT', algoId: '7' }],
    returns: { id: '7', symbol: 'BTC/USDT', status: 'rejected' },
  },
  'so is one that is named as such': {
    call: (instance) => instance.cancelOrders([], 'BTC/USDT', { algoId: '7' }),
    dialogue: { 'POST /api/v5/trade/cancel-algos': success({ algoId: '7', sCode: '0' }) },
    body: [{ instId: 'BTC-USDT', algoId: '7' }],
    returns: [{ id: '7' }],
  },
  'orders known by their client ids alone': {
    call: (instance) => instance.cancelOrdersWithClientOrderIds(['a', 'b'], 'BTC/USDT'),
    dialogue: { 'POST /api/v5/trade/cancel-batch-orders': success({ clOrdId: 'a' }, { clOrdId: 'b' }) },
    body: [
      { instId: 'BTC-USDT', clOrdId: 'a' },
      { instId: 'BTC-USDT', clOrdId: 'b' },
    ],
    returns: [{ clientOrderId: 'a' }, { clientOrderId: 'b' }],
  },
  'nothing to cancel': {
    call: (instance) => instance.cancelOrders([], 'BTC/USDT'),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'a short countdown does not end it': {
    call: (instance) => instance.cancelAllOrdersAfter(500),
    dialogue: { 'POST /api/v5/trade/cancel-all-after': success() },
    body: { timeOut: 1 },
  },
  'a trailing order is found by its own kind of id, and having triggered it tells nothing of fills': {
    call: (instance) => instance.fetchOrder('7', 'BTC/USDT:USDT', { trailing: true }),
    dialogue: {
      'GET /api/v5/trade/order-algo?algoId=7&instId=BTC-USDT-SWAP': success({
        instId: 'BTC-USDT-SWAP',
        algoId: '7',
        ordId: '8',
        algoClOrdId: 'c',
        ordType: 'move_order_stop',
        ordPx: '-1',
        sz: '2',
        state: 'effective',
      }),
    },
    returns: {
      id: '7',
      clientOrderId: 'c',
      price: undefined,
      status: 'closed',
      amount: 2,
      filled: undefined,
      remaining: undefined,
    },
  },
  'a purchase for a cost, of which only a part was spent': {
    call: (instance) => instance.fetchOrder('8', 'BTC/USDT'),
    dialogue: {
      'GET /api/v5/trade/order?ordId=8&instId=BTC-USDT': success({
        instId: 'BTC-USDT',
        instType: 'SPOT',
        ordId: '8',
        algoId: '7',
        ordType: 'market',
        side: 'buy',
        tgtCcy: 'quote_ccy',
        sz: '500',
        accFillSz: '0.002',
        avgPx: '50000',
        px: '',
        fee: '-0.000002',
        feeCcy: 'BTC',
        reduceOnly: 'false',
        state: 'filled',
        cTime: '5',
      }),
    },
    returns: {
      id: '8',
      cost: 100,
      amount: 0.002,
      average: 50000,
      fee: { cost: 0.000002, currency: 'BTC' },
      reduceOnly: false,
      status: 'closed',
    },
  },
  'a purchase on margin is counted in quote money too': {
    call: (instance) => instance.fetchOrder('8', 'BTC/USDT'),
    dialogue: {
      'GET /api/v5/trade/order?ordId=8&instId=BTC-USDT': success({
        instId: 'BTC-USDT',
        instType: 'MARGIN',
        ordId: '8',
        ordType: 'market',
        side: 'buy',
        tgtCcy: '',
        sz: '100',
        accFillSz: '0.002',
        avgPx: '50000',
        state: 'mmp_canceled',
      }),
    },
    returns: { id: '8', cost: 100, filled: 0.002, status: 'canceled' },
  },
  'and so it is while it waits': {
    call: (instance) => instance.fetchOrder('7', 'BTC/USDT', { trigger: true }),
    dialogue: {
      'GET /api/v5/trade/order-algo?algoId=7&instId=BTC-USDT': success({
        instId: 'BTC-USDT',
        instType: 'MARGIN',
        algoId: '7',
        ordType: 'conditional',
        side: 'buy',
        tgtCcy: '',
        slTriggerPx: '50000',
        slOrdPx: '-1',
        sz: '100',
        state: 'live',
      }),
    },
    returns: { id: '7', amount: undefined, stopLossPrice: 50000, status: 'open' },
  },
  'pages of open orders go back from the oldest id': {
    call: (instance) => instance.fetchOpenOrders(undefined, undefined, undefined, { paginate: true }),
    dialogue: {
      'GET /api/v5/trade/orders-pending?limit=100': success({ ordId: '9', cTime: '9', ordType: 'fok' }),
      'GET /api/v5/trade/orders-pending?limit=100&after=9': success(),
    },
    returns: [{ id: '9', type: 'limit', timeInForce: 'FOK' }],
  },
  'orders that wait are listed by their kind, stops apart from the others': {
    call: (instance) => instance.fetchOpenOrders('BTC/USDT', undefined, 2, { trigger: true }),
    dialogue: {
      'GET /api/v5/trade/orders-algo-pending?instId=BTC-USDT&limit=2&ordType=trigger': success(
        { algoId: '9', cTime: '9' },
        { algoId: '7', cTime: '7' },
      ),
      'GET /api/v5/trade/orders-algo-pending?instId=BTC-USDT&limit=2&ordType=conditional%2Coco': success({
        algoId: '8',
        cTime: '8',
      }),
    },
    returns: [{ id: '8' }, { id: '9' }],
  },
  'without a limit, none of them is left out': {
    call: async (instance) =>
      (await instance.fetchOpenOrders('BTC/USDT', undefined, undefined, { trigger: true })).length,
    dialogue: {
      'GET /api/v5/trade/orders-algo-pending?instId=BTC-USDT&limit=100&ordType=trigger': success(
        ...Array.from({ length: 100 }, (_, index) => ({ algoId: String(index + 1) })),
      ),
      'GET /api/v5/trade/orders-algo-pending?instId=BTC-USDT&limit=100&ordType=conditional%2Coco': success({
        algoId: '101',
      }),
    },
    returns: 101,
  },
  'closed orders of a waiting kind have no time range': {
    call: (instance) => instance.fetchClosedOrders(undefined, 5, 500, { ordType: 'conditional', until: 9 }),
    dialogue: {
      'GET /api/v5/trade/orders-algo-history?instType=SPOT&limit=100&state=effective&ordType=conditional':
        success(),
    },
    returns: [],
  },
  'cancelled ones need their kind': {
    call: (instance) => instance.fetchCanceledOrders('BTC/USDT', undefined, undefined, { trigger: true }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'own trades of an order': {
    call: (instance) => instance.fetchOrderTrades('8', 'BTC/USDT', undefined, 50),
    dialogue: {
      'GET /api/v5/trade/fills-history?instId=BTC-USDT&instType=SPOT&limit=50&ordId=8': success({
        instId: 'BTC-USDT',
        tradeId: '1',
        fillPx: '100',
        fillSz: '2',
        fee: '-0.1',
        feeCcy: 'USDT',
        execType: 'M',
      }),
    },
    returns: [{ id: '1', cost: 200, takerOrMaker: 'maker', fee: { cost: 0.1, currency: 'USDT' } }],
  },
  'a history of cancelled orders holds those without any fill, which the archive leaves out': {
    call: (instance) => instance.fetchCanceledOrders('BTC/USDT', now - DAY, undefined, { paginate: true }),
    dialogue: {
      [`GET /api/v5/trade/orders-history?instId=BTC-USDT&instType=SPOT&limit=100&state=canceled&${lastDay}`]:
        success({ ordId: '2', cTime: String(now - 5) }, { ordId: '1', cTime: String(now - 9) }),
      [`GET /api/v5/trade/orders-history-archive?instId=BTC-USDT&instType=SPOT&limit=100&state=canceled&${lastDay}`]:
        success({ ordId: '1', cTime: String(now - 9) }, { ordId: '0', cTime: String(now - DAY) }),
    },
    returns: [{ id: '0' }, { id: '1' }, { id: '2' }],
  },
  'within a moment, a history of trades goes on by id': {
    call: async (instance) =>
      (await instance.fetchTrades('BTC/USDT', now - 5, undefined, { until: now - 5, paginate: true })).length,
    dialogue: {
      [`GET /api/v5/market/history-trades?instId=BTC-USDT&limit=100&after=${now - 4}&type=2`]: success(
        ...Array.from({ length: 100 }, (_, index) => ({ tradeId: String(200 - index), ts: String(now - 5) })),
      ),
      'GET /api/v5/market/history-trades?instId=BTC-USDT&limit=100&type=1&after=101': success({
        tradeId: '100',
        ts: String(now - 5),
      }),
    },
    returns: 101,
  },
  'a contract that is no longer listed has no cost, as its size is unknown': {
    call: async (instance) => [
      ...(await instance.fetchMyTrades(undefined, undefined, undefined, { type: 'future' })),
      await instance.fetchOrder('8', 'BTC/USD:BTC'),
    ],
    dialogue: {
      'GET /api/v5/trade/fills-history?instType=FUTURES': success(
        { ...fill, instId: 'BTC-USD-250328' },
        { ...fill, instId: 'BTC-USD-231229' },
        { ...fill, instId: 'BTC-USD-231229-60000-C' },
        { ...fill, instId: 'OLD-USDT' },
      ),
      'GET /api/v5/trade/order?ordId=8&instId=BTC-USD-SWAP': success({
        instId: 'BTC-USD-231229',
        ordId: '8',
        avgPx: '100',
        accFillSz: '2',
      }),
    },
    returns: [
      { cost: 2 },
      { amount: 2, cost: undefined },
      { cost: undefined },
      { cost: 200 },
      { filled: 2, cost: undefined },
    ],
  },
});

afterEach(() => void vi.useRealTimers());

test('each order of a list counts in its market; what names a waiting one by its client id stays behind it', async () => {
  vi.useFakeTimers();
  const instance = new okx(credentials);
  instance.setMarkets(markets.map((market) => completeMarket(market, instance)));
  const sent: string[] = [];
  instance.fetch = async (_, __, ___, body) => {
    const orders = [JSON.parse(body)].flat();
    sent.push(`${orders.length} ${orders[0].instId}`);
    return success(...orders.map(() => ({ ordId: '1' })));
  };
  const place = (count: number, symbol = spot) => {
    const quote = { symbol, type: 'limit', side: 'buy', amount: 1, price: 9 } as const;
    void instance.createOrders(Array.from({ length: count }, () => quote));
  };
  for (let list = 0; list < 15; list++) place(20);
  place(2);
  place(1);
  place(3, 'BTC/USD:BTC-250328-60000-C');
  void instance.cancelOrder('1', swap, { clientOrderId: 'c' });
  void instance.cancelOrder('1', spot);
  void instance.cancelOrders(['1', '2', '3', '4'], spot, { clientOrderIds: ['a', 'b', 'c', 'd'] });
  await vi.advanceTimersByTimeAsync(2000);
  expect(sent.slice(15)).toEqual(['1 BTC-USDT', '3 BTC-USD-250328-60000-C', '1 BTC-USDT-SWAP', '1 BTC-USDT']);
  await vi.advanceTimersByTimeAsync(500);
  expect(sent.slice(19)).toEqual(['2 BTC-USDT', '4 BTC-USDT']);
});
