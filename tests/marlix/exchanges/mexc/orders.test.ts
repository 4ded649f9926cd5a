import {
  ArgumentsRequired,
  BadRequest,
  ExchangeNotAvailable,
  InvalidOrder,
  NotSupported,
  OrderNotFound,
} from '../../../../marlix/base/errors.ts';
import type { OrderRequest } from '../../../../marlix/base/records.ts';
import { mexc } from '../../../../marlix/exchanges/mexc/index.ts';
import { inTurn, outcomeOf, reply, testAdapter } from '../../harness.ts';

const credentials = { apiKey: 'key', secret: 'secret' };
const markets = [
  { id: 'BTCUSDT', symbol: 'BTC/USDT' },
  { id: 'ETHUSDT', symbol: 'ETH/USDT' },
  { id: 'BTC_USDT', symbol: 'BTC/USDT:USDT', precision: { amount: 1, price: 0.1 } },
  { id: 'ETH_USDT', symbol: 'ETH/USDT:USDT' },
];
const swap = 'BTC/USDT:USDT';
const noCrossMargin = {
  error: { message: 'mexc createOrder() does not support marginMode cross for spot-margin trading' },
};
const closing = (state: number) => ({
  success: true,
  data: { orderId: 'o1', symbol: 'BTC_USDT', side: 4, orderType: 2, state },
});
const changed = {
  dialogue: {
    'GET /api/v1/private/order/get/o1?*': inTurn(closing(2), closing(4)),
    'POST /api/v1/private/order/cancel': { success: true, data: [{ orderId: 'o1', errorMsg: 'success' }] },
    'POST /api/v1/private/order/create': { success: true, data: { orderId: 'o2' } },
  },
  body: { symbol: 'BTC_USDT', vol: 3, type: 2, openType: 2, price: 100, side: 4 },
  returns: { id: 'o2' },
};
const isolated = { marginMode: 'isolated', leverage: 20 };

const warned = { success: false, code: 6008, message: 'Order placed successfully' };

testAdapter(mexc, credentials, markets, {
  'a limit order travels in the signed query': {
    call: (exchange) =>
      exchange.createOrder('BTC/USDT', 'limit', 'buy', 1.5, 100.5, { clientOrderId: 'c 1', postOnly: true }),
    dialogue: {
      'POST /api/v3/order?symbol=BTCUSDT&side=BUY&type=LIMIT_MAKER&quantity=1.5&price=100.5&newClientOrderId=c%201&timestamp=1735787045678&recvWindow=5000&signature=aeb7736fecda193fe7c933168662a1a6013a36250b864ea5c5147f8b4b86c2d7':
        { symbol: 'BTCUSDT', orderId: 'o1', type: 'LIMIT_MAKER', transactTime: 5 },
    },
    headers: { 'content-type': 'application/json' },
    body: '',
    returns: {
      id: 'o1',
      timestamp: 5,
      type: 'limit',
      side: 'buy',
      price: 100.5,
      amount: 1.5,
      postOnly: true,
      timeInForce: 'POST_ONLY',
    },
  },
  'what spot orders become': {
    call: (exchange) => {
      const orders: [type: string, side: string, price?: number, params?: object][] = [
        ['market', 'buy', 1.5],
        ['market', 'sell', 1.5],
        ['market', 'sell', 1.5, { cost: 50 }],
        ['market', 'buy', undefined, { cost: 50 }],
        ['market', 'buy', undefined, { timeInForce: 'IOC' }],
        ['limit', 'buy', 1.5, { timeInForce: 'IOC' }],
        ['limit', 'buy', undefined, { price: 1.5 }],
      ];
      return orders.map(([type, side, price, params]) =>
        exchange.omit(
          exchange.createSpotOrderRequest(
            exchange.market('BTC/USDT'),
            type,
            side,
            2,
            price,
            undefined,
            params,
          ),
          'symbol',
          'side',
        ),
      );
    },
    dialogue: {},
    returns: [
      { type: 'MARKET', quoteOrderQty: '3', price: '1.5', quantity: undefined },
      { type: 'MARKET', quoteOrderQty: undefined, quantity: '2' },
      { type: 'MARKET', quoteOrderQty: '50', quantity: undefined },
      { type: 'MARKET', quoteOrderQty: '50', price: undefined, quantity: undefined },
      { type: 'MARKET', quoteOrderQty: undefined, quantity: '2' },
      { type: 'IMMEDIATE_OR_CANCEL', price: '1.5', quantity: '2' },
      { type: 'LIMIT', price: 1.5, quantity: '2' },
    ],
  },
  'a purchase at the market by its cost alone': {
    call: (exchange) =>
      exchange.createOrder('BTC/USDT', 'market', 'buy', undefined!, undefined, { cost: 50 }),
    dialogue: {
      'POST /api/v3/order?symbol=BTCUSDT&side=BUY&type=MARKET&quoteOrderQty=50&timestamp=*': {
        orderId: 'o1',
      },
    },
    returns: { id: 'o1' },
  },
  'no order goes out without its size, and none is cancelled for such a one': {
    call: (exchange) => {
      const named = { clientOrderId: 'a' };
      const orders: [symbol: string, type: string, side: string, price?: number, params?: object][] = [
        ['BTC/USDT', 'limit', 'buy', 100, named],
        ['BTC/USDT', 'market', 'sell', undefined, { cost: 50 }],
        [swap, 'limit', 'buy', 100, named],
        [swap, 'market', 'sell', undefined, { reduceOnly: true }],
        [swap, 'market', 'sell', undefined, { closePosition: true }],
        [swap, 'market', 'buy', undefined, { triggerPrice: 90, triggerDirection: 'up' }],
      ];
      const placings = orders.flatMap(([symbol, type, side, price, params]) => [
        exchange.createOrder(symbol, type, side, undefined!, price, params),
        exchange.editOrder('o1', symbol, type, side, undefined, price, params),
      ]);
      const batch = [{ symbol: 'BTC/USDT', type: 'limit', side: 'buy', price: 100 }] as OrderRequest[];
      return Promise.all(
        [...placings, exchange.createOrders(batch)].map((placing) =>
          placing.then(
            () => 'sent',
            (error) => error.constructor.name,
          ),
        ),
      );
    },
    dialogue: {},
    returns: Array(13).fill('ArgumentsRequired'),
  },
  'a spot order that should wait for a price is not carried out at once': {
    call: (exchange) => exchange.createStopLimitOrder('BTC/USDT', 'sell', 1, 89, 90),
    dialogue: {},
    throws: new NotSupported('mexc createOrder() supports trigger orders for contracts only'),
  },
  'the refused order of a batch stays in the result, and so does one whose fate is open': {
    call: (exchange) =>
      exchange.createOrders([
        { symbol: 'BTC/USDT', type: 'limit', side: 'buy', amount: 1, price: 100 },
        { symbol: 'BTC/USDT', type: 'limit', side: 'sell', amount: 2, price: 200 },
        { symbol: 'BTC/USDT', type: 'limit', side: 'sell', amount: 3, price: 300 },
        { symbol: 'BTC/USDT', type: 'limit', side: 'buy', amount: 4, price: 100 },
      ]),
    dialogue: {
      'POST /api/v3/batchOrders?batchOrders=%5B%7B%22symbol%22%3A%22BTCUSDT%22%2C%22side%22%3A%22BUY%22*': [
        { symbol: 'BTCUSDT', orderId: 'o1', newClientOrderId: 'a' },
        { newClientOrderId: 'b', msg: 'Insufficient position', code: 30004 },
        { newClientOrderId: 'c', msg: '系统内部错误', code: 500 },
        { newClientOrderId: 'd', msg: 'Insufficient balance!', code: 500 },
      ],
    },
    returns: [
      { id: 'o1', clientOrderId: 'a', status: undefined },
      { clientOrderId: 'b', status: 'rejected', symbol: 'BTC/USDT' },
      { clientOrderId: 'c', status: undefined },
      { clientOrderId: 'd', status: 'rejected' },
    ],
  },
  'a failure of the exchange is no refusal, also without words': {
    call: (exchange) => exchange.createOrder('BTC/USDT', 'limit', 'buy', 1, 100),
    dialogue: { 'POST /api/v3/order?*': { code: 500, msg: '系统内部错误' } },
    throws: new ExchangeNotAvailable(),
  },
  'a batch goes out with the recvWindow that it names, else with the usual one behind its time': {
    call: async (exchange) => {
      const batch = [{ symbol: 'BTC/USDT', type: 'limit', side: 'buy', amount: 1, price: 100 }] as const;
      const named = await exchange.createOrders([...batch], { recvWindow: 800 });
      return [...named, ...(await exchange.createOrders([...batch]))];
    },
    dialogue: {
      'POST /api/v3/batchOrders?batchOrders=*&recvWindow=800&timestamp=*': [{ orderId: 'o1' }],
      'POST /api/v3/batchOrders?batchOrders=*&timestamp=1735787045678&recvWindow=5000&signature=*': [
        { orderId: 'o2' },
      ],
    },
    returns: [{ id: 'o1' }, { id: 'o2' }],
  },
  'a batch has no cross margin either, whoever names it': {
    call: async (exchange) => {
      const order = { symbol: 'BTC/USDT', type: 'limit', side: 'buy', amount: 1, price: 1 } as const;
      return [
        await outcomeOf(() => exchange.createOrders([{ ...order, params: { marginMode: 'cross' } }])),
        await outcomeOf(() => exchange.createOrders([order], { defaultMarginMode: 'cross' })),
      ];
    },
    settings: { options: { defaultMarginMode: 'isolated' } },
    dialogue: {},
    returns: [noCrossMargin, noCrossMargin],
  },
  'a batch is for one symbol': {
    call: (exchange) =>
      exchange.createOrders(
        ['BTC/USDT', 'ETH/USDT'].map((symbol) => ({
          symbol,
          type: 'limit',
          side: 'buy',
          amount: 1,
          price: 1,
        })),
      ),
    dialogue: {},
    throws: new BadRequest('mexc createOrders() requires all orders to have the same symbol'),
  },
  'a contract order signs its body; closing a long position in hedged mode is a 4': {
    call: (exchange) =>
      exchange.createOrder(swap, 'market', 'sell', 3, undefined, {
        ...isolated,
        hedged: true,
        reduceOnly: true,
      }),
    dialogue: { 'POST /api/v1/private/order/create': { success: true, data: { orderId: 'o2', ts: 5 } } },
    headers: {
      apikey: 'key',
      'request-time': '1735787045678',
      signature: '38842663fff5104b100b48eca6c1688ea8d47834f7cdde20a6ac02a5b05d1723',
    },
    body: '{"symbol":"BTC_USDT","vol":3,"type":6,"openType":1,"positionMode":1,"side":4,"leverage":20}',
    returns: { id: 'o2', timestamp: 5, symbol: swap },
  },
  'a market order that waits for the price to fall': {
    call: (exchange) =>
      exchange.createOrder(swap, 'market', 'sell', 3, undefined, {
        triggerPrice: 90,
        triggerDirection: 'down',
        triggerPriceType: 'mark',
      }),
    dialogue: { 'POST /api/v1/private/planorder/place/v2': { success: true, data: 77 } },
    body: {
      symbol: 'BTC_USDT',
      vol: 3,
      type: 6,
      openType: 2,
      side: 3,
      triggerPrice: '90',
      triggerType: 2,
      executeCycle: 2,
      trend: 2,
      orderType: 5,
    },
    returns: { id: '77' },
  },
  'an order that was placed with a warning is no refusal, and goes out once': {
    call: async (exchange) => {
      const place = () => exchange.createOrder(swap, 'limit', 'buy', 3, 100);
      return [await place(), await outcomeOf(place)];
    },
    settings: { options: { maxRetriesOnFailure: 2 } },
    dialogue: {
      'POST /api/v1/private/order/create': inTurn(
        reply({ status: 400, body: { ...warned, data: { orderId: 'o2', ts: 5 } } }),
        warned,
      ),
    },
    returns: [{ id: 'o2', timestamp: 5 }, { error: { name: 'BadResponse' } }],
  },
  'a sale does not wait for a rise unless it says so': {
    call: (exchange) => exchange.createOrder(swap, 'market', 'sell', 3, undefined, { triggerPrice: 90 }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'a contract order that must be filled at once': {
    call: (exchange) => exchange.createOrder(swap, 'limit', 'buy', 3, 100.04, { timeInForce: 'FOK' }),
    dialogue: { 'POST /api/v1/private/order/create': { success: true, data: { orderId: 'o3' } } },
    body: { symbol: 'BTC_USDT', vol: 3, type: 4, openType: 2, price: 100, side: 1 },
    returns: { id: 'o3' },
  },
  'a contract order that closes and only rests stays so when it is changed': {
    call: (exchange) => exchange.editOrder('o1', swap, 'limit', 'sell', 3, 100),
    ...changed,
  },
  'also where its type is named by the number': {
    call: (exchange) => exchange.editOrder('o1', swap, 2 as never, 'sell', 3, 100),
    ...changed,
  },
  'isolated margin needs a leverage': {
    call: (exchange) => exchange.createOrder(swap, 'limit', 'buy', 3, 100, { marginMode: 'isolated' }),
    dialogue: {},
    throws: new ArgumentsRequired(
      'mexc createSwapOrder() requires a leverage parameter for isolated margin orders',
    ),
  },
  'a single spot order has a name of its own for the amount': {
    call: (exchange) => exchange.fetchOrder('o1', 'BTC/USDT'),
    dialogue: {
      'GET /api/v3/order?symbol=BTCUSDT&orderId=o1&*': {
        symbol: 'BTCUSDT',
        orderId: 'o1',
        Qty: '1.0',
        executedQty: '0.4',
        status: 'PARTIALLY_FILLED',
      },
    },
    returns: { id: 'o1', amount: 1, filled: 0.4, remaining: 0.6 },
  },
  'closed contract orders; the sorted query is signed': {
    call: (exchange) => exchange.fetchClosedOrders(swap, undefined, 5),
    dialogue: {
      'GET /api/v1/private/order/list/history_orders?page_size=5&states=3&symbol=BTC_USDT': {
        success: true,
        data: [
          {
            orderId: 'o1',
            symbol: 'BTC_USDT',
            side: 2,
            state: 3,
            vol: 4,
            dealVol: 4,
            dealAvgPrice: 100,
            feeCurrency: 'USDT',
            takerFee: 0.1,
            makerFee: 0,
          },
        ],
      },
    },
    headers: { signature: 'ffba5b8e1055597bfaf217a97a096b2bdafb3148b192cc8c2cbbf63e92b66d55' },
    returns: [{ id: 'o1', side: 'buy', status: 'closed', filled: 4, cost: 400, fee: { cost: 0.1 } }],
  },
  'the size of a contract that is no longer listed is unknown, and so is its cost': {
    call: (exchange) => exchange.fetchClosedOrders(undefined, undefined, undefined, { type: 'swap' }),
    dialogue: {
      'GET /api/v1/private/order/list/history_orders?states=3': {
        success: true,
        data: [
          { orderId: 'o1', symbol: 'ABC_USDT', side: 1, state: 3, vol: 4, dealVol: 4, dealAvgPrice: 100 },
        ],
      },
    },
    returns: [{ symbol: 'ABC_USDT', filled: 4, average: 100, cost: undefined }],
  },
  'closed spot orders cannot be asked for': {
    call: (exchange) => exchange.fetchClosedOrders('BTC/USDT'),
    dialogue: {},
    throws: new NotSupported('mexc fetchOrdersByState() is not supported for spot'),
  },
  'the history of contracts spans 90 days': {
    call: (exchange) => exchange.fetchOrders(swap, 1, undefined, { end_time: 91 * 86400000 }),
    dialogue: {},
    throws: new BadRequest('mexc end is invalid, i.e. exceeds allowed 90 days.'),
  },
  'a history of contracts comes in one range, and one of spot orders from the last week alone': {
    call: (exchange) => {
      const start = exchange.milliseconds() - 10 * 86400000;
      const read = (symbol: string) => exchange.fetchOrders(symbol, start, undefined, { paginate: true });
      return Promise.all([swap, 'BTC/USDT'].map(read));
    },
    dialogue: {
      'GET /api/v1/private/order/list/history_orders?end_time=1735787045678&page_size=100&start_time=1734923045677&*':
        { success: true, data: [{ orderId: 'o1', createTime: 1735000000000 }] },
      'GET /api/v3/allOrders?symbol=BTCUSDT&startTime=1735182305677&limit=1000&endTime=1735787045678&*': [],
    },
    returns: [[{ id: 'o1' }], []],
  },
  'the whole history of contract orders has one that was open for longer than a range': {
    call: (exchange) =>
      exchange.fetchClosedOrders(swap, exchange.milliseconds() - 100 * 86400000, undefined, {
        paginate: true,
      }),
    dialogue: {
      'GET /api/v1/private/order/list/history_orders?end_time=1734836645677&page_size=100&start_time=1727147045677&*':
        { success: true, data: [] },
      'GET /api/v1/private/order/list/history_orders?end_time=1735787045678&page_size=100&start_time=1734836645676&*':
        { success: true, data: [{ orderId: 'o1', createTime: 1728000000000 }] },
    },
    returns: [{ id: 'o1' }],
  },
  'open contract orders come together, and are cut to the symbol here': {
    call: (exchange) => exchange.fetchOpenOrders(swap, undefined, 1, { trigger: false }),
    dialogue: {
      'GET /api/v1/private/order/list/open_orders?page_size=100': {
        success: true,
        data: [
          { orderId: 'o1', symbol: 'BTC_USDT', state: 2, createTime: 1 },
          { orderId: 'o2', symbol: 'ETH_USDT', state: 2, createTime: 2 },
        ],
      },
    },
    returns: [{ id: 'o1', status: 'open' }],
  },
  'an open order of a contract that is newer than the list is not one of the market that was asked for': {
    call: (exchange) => exchange.fetchOpenOrders(swap),
    dialogue: {
      'GET /api/v1/private/order/list/open_orders?page_size=100': {
        success: true,
        data: [{ orderId: 'o1', symbol: 'NEW_USDT', state: 2, createTime: 1 }],
      },
    },
    returns: [],
  },
  'one refused cancel of several': {
    call: (exchange) => exchange.cancelOrders(['1', '2'], swap),
    dialogue: {
      'POST /api/v1/private/order/cancel': {
        success: true,
        data: [
          { orderId: 1, errorCode: 0, errorMsg: 'success' },
          { orderId: 2, errorCode: 2041, errorMsg: 'order state cannot be cancelled' },
        ],
      },
    },
    body: ['1', '2'],
    returns: [
      { id: '1', status: undefined },
      { id: '2', status: 'rejected' },
    ],
  },
  'a refused cancel': {
    call: (exchange) => exchange.cancelOrder('2', swap),
    dialogue: {
      'POST /api/v1/private/order/cancel': { success: true, data: [{ orderId: 2, errorMsg: 'too late' }] },
    },
    throws: new InvalidOrder('mexc cancelOrder() the order with id 2 cannot be cancelled: too late'),
  },
  'a cancel of an order that is gone': {
    call: (exchange) => exchange.cancelOrder('2', swap),
    dialogue: {
      'POST /api/v1/private/order/cancel': {
        success: true,
        data: [{ orderId: 2, errorCode: 2040, errorMsg: 'order not exist' }],
      },
    },
    throws: new OrderNotFound(),
  },
  'trigger orders have lists, numbers of states and cancels of their own': {
    call: async (exchange) => {
      const trigger = { trigger: true };
      const open = await exchange.fetchOpenOrders(swap, undefined, undefined, trigger);
      const canceled = await exchange.fetchCanceledOrders(swap, undefined, undefined, trigger);
      return [...open, ...canceled, await exchange.cancelOrder('1', swap, trigger)];
    },
    dialogue: {
      'GET /api/v1/private/planorder/list/orders?page_size=100&states=1&symbol=BTC_USDT': {
        success: true,
        data: [{ id: 1, symbol: 'BTC_USDT', side: 3, state: 1, executeCycle: 1, triggerPrice: 90 }],
      },
      'GET /api/v1/private/planorder/list/orders?states=2&symbol=BTC_USDT': {
        success: true,
        data: [{ id: 2, symbol: 'BTC_USDT', side: 1, state: 2, executeCycle: 1 }],
      },
      'POST /api/v1/private/planorder/cancel': { success: true, code: 0 },
    },
    body: [{ symbol: 'BTC_USDT', orderId: '1' }],
    returns: [
      { id: '1', status: 'open', side: 'sell', triggerPrice: 90 },
      { id: '2', status: 'canceled', side: 'buy' },
      { id: '1', symbol: swap },
    ],
  },
  'a stop that has triggered keeps its own id, and does not tell what was filled': {
    call: async (exchange) => {
      const [order] = await exchange.fetchClosedOrders(swap, undefined, undefined, { trigger: true });
      const { id, status, amount, filled, remaining, cost } = order!;
      return [id, status, amount, filled, remaining, cost];
    },
    dialogue: {
      'GET /api/v1/private/planorder/list/orders?states=3&symbol=BTC_USDT': {
        success: true,
        data: [
          { id: 3, orderId: 9, symbol: 'BTC_USDT', side: 4, price: 80, vol: 2, state: 3, executeCycle: 168 },
        ],
      },
    },
    returns: ['3', 'closed', 2, undefined, undefined, undefined],
  },
  'a stop that waits is not looked for among the plain orders': {
    call: (exchange) => exchange.fetchOrder('1', swap, { trigger: true }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'several trigger orders are not cancelled without their contract': {
    call: (exchange) => exchange.cancelOrders(['1', '2'], undefined, { type: 'swap', trigger: true }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'spot orders are found where they were placed, whatever the options say of margin': {
    call: async (exchange) => {
      const found = await exchange.fetchOpenOrders();
      return [...found, await exchange.cancelOrder('o1', 'BTC/USDT', { recvWindow: 800 })];
    },
    settings: { options: { defaultType: 'margin', defaultMarginMode: 'cross' } },
    dialogue: {
      'GET /api/v3/openOrders?*': [{ orderId: 'o1', status: 'NEW' }],
      'DELETE /api/v3/order?symbol=BTCUSDT&orderId=o1&recvWindow=800&timestamp=*': {
        orderId: 'o1',
        status: 'CANCELED',
      },
    },
    returns: [
      { id: 'o1', status: 'open' },
      { id: 'o1', status: 'canceled' },
    ],
  },
  'orders of isolated margin are cancelled on the spot interface': {
    call: (exchange) => exchange.cancelAllOrders('BTC/USDT', { type: 'margin' }),
    dialogue: {
      'DELETE /api/v3/margin/openOrders?symbol=BTCUSDT&*': [{ orderId: 'o1', status: 'CANCELED' }],
    },
    returns: [{ id: 'o1', status: 'canceled' }],
  },
});
