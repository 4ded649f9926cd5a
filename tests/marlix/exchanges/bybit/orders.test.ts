/*
 * Checks what the bybit adapter sends when orders are placed, changed, cancelled and looked up,
 * and what it refuses to send. Two helpers build the plain cases: one expects an exact body and
 * the id that comes back, the other an error with no request at all. Longer cases gather several
 * outcomes in one call, so that refusals and a success can be compared side by side. The last test
 * leaves the dialogues behind and watches on a fake clock when requests depart.
 */
import { expect, test, vi } from 'vitest';
import type { Dict } from '../../../../marlix/base/records.ts';
import {
  ArgumentsRequired,
  BadResponse,
  ExchangeError,
  InvalidOrder,
  NotSupported,
  OrderNotFound,
} from '../../../../marlix/base/errors.ts';
import { bybit } from '../../../../marlix/exchanges/bybit/index.ts';
import { bybiteu } from '../../../../marlix/exchanges/bybiteu.ts';
import { inTurn, outcomeOf, testAdapter } from '../../harness.ts';
import { answer, classic, credentials, listed, markets, unified } from './fixtures.ts';

/**
 * Taken from the method itself, so that the cases stop compiling if its parameters change.
 */
type Arguments = Parameters<bybit['createOrder']>;

const option = 'BTC/USDC:USDC-250627-60000-C';
/**
 * One exit lies below and one above the price of 100 used in many cases, so both sides of a
 * trigger are covered.
 */
const bothExits = { stopLossPrice: 90, takeProfitPrice: 110 };
/**
 * The id is shared with the spot market. A body sent to the wrong market would differ in its
 * category alone, so each expected body names it.
 */
const contract = { category: 'linear', symbol: 'BTCUSDT' };
const spot = { category: 'spot', symbol: 'BTCUSDT' };

/**
 * Triggered spot orders are kept apart by orderFilter. The cases append the name of the list, then
 * the limit and cursor.
 */
const waiting = 'GET /v5/order/realtime?symbol=BTCUSDT&category=spot&orderFilter=';
/**
 * The empty cursor by default marks a last page. A case that wants another page passes one.
 */
const page = (order: Dict, nextPageCursor = '') => answer({ list: [{ ...spot, ...order }], nextPageCursor });

/** What must go out for an order, with nothing besides. */
const places = (order: Arguments, body: Dict, settings = unified, path = '/v5/order/create') => ({
  // The answer carries an id and an empty client id, as an acknowledgement and no full order.
  // Exits of an existing position go to another path, which is why the path can be given.
  call: (exchange: bybit) => exchange.createOrder(...order),
  settings,
  dialogue: { [`POST ${path}`]: answer({ orderId: 'o1', orderLinkId: '' }) },
  body,
  returns: { id: 'o1' },
});
/**
 * With an empty dialogue, an order that slipped through would fail for the lack of an answer. The
 * refusal therefore has to happen before sending.
 */
const refuses = (order: Arguments, throws: Error, settings = unified) => ({
  call: (exchange: bybit) => exchange.createOrder(...order),
  settings,
  dialogue: {},
  throws,
});

// Amounts are cut down to their step and prices go to the nearest one: 0.0105 becomes 0.01 and
// 30000.04 becomes 30000. A spot market buy with a price is sent as a sum, 0.5 * 100 = 50, unless
// marketUnit says coins. Direction 1 waits for a rise and 2 for a fall, so a sale at 110 takes
// profit and one at 90 stops a loss. In hedge mode a closing sale belongs to the long side, index
// 1, and a closing buy to the short side, index 2.
testAdapter(bybit, { ...credentials, ...unified }, markets, {
  'a limit order': places(['BTC/USDT:USDT', 'limit', 'buy', 0.0105, 30000.04], {
    ...contract,
    side: 'Buy',
    orderType: 'Limit',
    price: '30000',
    qty: '0.01',
  }),
  'a limit order without a price': refuses(
    ['BTC/USDT', 'limit', 'buy', 1],
    new ArgumentsRequired('bybit createOrder requires a price argument for limit orders'),
  ),
  'a post-only order': places(
    ['BTC/USDT', 'limit', 'sell', 1, 100, { timeInForce: 'PO', clientOrderId: 'c1' }],
    {
      ...spot,
      side: 'Sell',
      orderType: 'Limit',
      timeInForce: 'PostOnly',
      price: '100',
      qty: '1',
      orderLinkId: 'c1',
    },
  ),
  'a spot market buy with a price spends their product': places(['BTC/USDT', 'market', 'buy', 0.5, 100], {
    ...spot,
    side: 'Buy',
    orderType: 'Market',
    qty: '50',
  }),
  'without a price a unified account buys the amount': places(['BTC/USDT', 'market', 'buy', 0.5], {
    ...spot,
    side: 'Buy',
    orderType: 'Market',
    marketUnit: 'baseCoin',
    qty: '0.5',
  }),
  'nor does a price make a cost of an amount that is said to be in coins': places(
    ['BTC/USDT', 'market', 'buy', 0.5, 100, { marketUnit: 'baseCoin' }],
    { ...spot, side: 'Buy', orderType: 'Market', marketUnit: 'baseCoin', qty: '0.5' },
  ),
  'a parameter without a value takes nothing away': places(
    ['BTC/USDT', 'market', 'buy', 0.5, undefined, { marketUnit: undefined, qty: null, clientOrderId: '' }],
    { ...spot, side: 'Buy', orderType: 'Market', marketUnit: 'baseCoin', qty: '0.5' },
  ),
  'nor does it make an exit of a position': places(
    [
      'BTC/USDT:USDT',
      'market',
      'sell',
      1,
      undefined,
      { stopLossPrice: '', takeProfitPrice: 110, reduceOnly: null },
    ],
    {
      ...contract,
      side: 'Sell',
      orderType: 'Market',
      qty: '1',
      triggerDirection: 1,
      triggerPrice: '110',
      reduceOnly: true,
    },
  ),
  'a classic account can be told to insist on the price': refuses(
    ['BTC/USDT', 'market', 'buy', 0.5],
    new InvalidOrder(),
    { options: { ...classic.options, createMarketBuyOrderRequiresPrice: true } as typeof classic.options },
  ),
  'a market sale for a sum': {
    // Sales are counted in coins otherwise. Here marketUnit has to be quoteCoin, or 20 would mean
    // twenty bitcoins instead of twenty dollars.
    call: (exchange) => exchange.createMarketOrderWithCost('BTC/USDT', 'sell', 20),
    dialogue: { 'POST /v5/order/create': answer({ orderId: 'o1' }) },
    body: { ...spot, side: 'Sell', orderType: 'Market', marketUnit: 'quoteCoin', qty: '20' },
  },
  'a market sale sells the amount, whatever price is given': places(['BTC/USDT', 'market', 'sell', 2, 99], {
    ...spot,
    side: 'Sell',
    orderType: 'Market',
    marketUnit: 'baseCoin',
    qty: '2',
  }),
  'an order goes to the market of its symbol, and to no other of the same id': {
    // Parameters that contradict the symbol are refused, not followed. BTCUSDT exists as spot and
    // as contract, so following them would trade on the other market. Eight calls contradict in
    // this way. The ninth names spot for a spot symbol and passes, and isLeverage is no
    // contradiction there. The expected body belongs to it.
    call: (exchange) => {
      // Kept as a tuple, so that it can be spread into the fixed parameters of the method.
      const terms = ['BTC/USDT', 'market', 'buy', 100, undefined] as const;
      const calls = [
        exchange.createOrder(...terms, { type: 'margin' }),
        exchange.createOrder(...terms, { type: 'swap' }),
        exchange.createOrder(...terms, { category: 'linear' }),
        exchange.createOrder('BTC/USDT:USDT', 'market', 'buy', 1, undefined, { subType: 'inverse' }),
        exchange.createOrders([{ symbol: 'BTC/USDT', type: 'market', side: 'buy', amount: 1 }], {
          type: 'swap',
        }),
        exchange.editOrder('o1', 'BTC/USDT', 'limit', 'buy', 1, 100, { type: 'margin' }),
        exchange.cancelOrder('o1', 'BTC/USDT', { type: 'swap' }),
        exchange.cancelAllOrders('BTC/USDT', { category: 'linear' }),
        exchange.createOrder('BTC/USDT', 'limit', 'buy', 1, 100, { type: 'spot', isLeverage: 1 }),
      ];
      // Each rejection is turned into the name of its error before the calls are joined. Otherwise
      // the first refusal would end the whole case and hide the others.
      return Promise.all(calls.map((call) => Promise.resolve(call).catch((error: Error) => error.name)));
    },
    dialogue: { 'POST /v5/order/create': answer({ orderId: 'o1' }) },
    body: { ...spot, side: 'Buy', orderType: 'Limit', price: '100', qty: '1', isLeverage: 1 },
    returns: [...Array.from({ length: 8 }, () => 'NotSupported'), { id: 'o1' }],
  },
  'a trigger order waits for the price to fall': places(
    [
      ...(['BTC/USDT:USDT', 'market', 'sell', 1, undefined] as const),
      { triggerPrice: 90, triggerDirection: 'descending', triggerPriceType: 'mark' },
    ],
    {
      ...contract,
      side: 'Sell',
      orderType: 'Market',
      qty: '1',
      triggerDirection: 2,
      triggerPrice: '90',
      triggerBy: 'MarkPrice',
    },
  ),
  'a trigger order that does not say which way': refuses(
    ['BTC/USDT:USDT', 'market', 'sell', 1, undefined, { triggerPrice: 90 }],
    new ArgumentsRequired(),
  ),
  'a trigger order on a spot market': places(['BTC/USDT', 'limit', 'sell', 1, 89, { triggerPrice: 90 }], {
    ...spot,
    side: 'Sell',
    orderType: 'Limit',
    orderFilter: 'StopOrder',
    price: '89',
    qty: '1',
    triggerPrice: '90',
  }),
  'a stop loss closes the side that is held': places(
    ['BTC/USDT:USDT', 'market', 'sell', 1, undefined, { stopLossPrice: 90, hedged: true }],
    {
      ...contract,
      side: 'Sell',
      orderType: 'Market',
      qty: '1',
      triggerDirection: 2,
      triggerPrice: '90',
      reduceOnly: true,
      positionIdx: 1,
    },
  ),
  'so does a reduce-only order in hedge mode': places(
    ['BTC/USDT:USDT', 'market', 'buy', 1, undefined, { reduceOnly: true, hedged: true }],
    { ...contract, side: 'Buy', orderType: 'Market', qty: '1', positionIdx: 2 },
  ),
  'exits attached to an order': places(
    ['BTC/USDT:USDT', 'limit', 'buy', 1, 100, { stopLoss: { triggerPrice: 90, price: 89 }, takeProfit: 110 }],
    {
      ...contract,
      side: 'Buy',
      orderType: 'Limit',
      price: '100',
      qty: '1',
      stopLoss: '90',
      tpslMode: 'Partial',
      slOrderType: 'Limit',
      slLimitPrice: '89',
      takeProfit: '110',
    },
  ),
  'an attached exit that does not say where': refuses(
    ['BTC/USDT:USDT', 'limit', 'buy', 1, 100, { stopLoss: { price: 89 } }],
    new ArgumentsRequired('bybit an attached stopLoss requires a triggerPrice'),
  ),
  'both exits of a position': places(
    ['BTC/USDT:USDT', 'market', 'sell', 0, undefined, { stopLossPrice: 90, takeProfitPrice: 110 }],
    {
      ...contract,
      stopLoss: '90',
      slOrderType: 'Market',
      takeProfit: '110',
      tpOrderType: 'Market',
      tpslMode: 'Full',
      positionIdx: 0,
    },
    unified,
    '/v5/position/trading-stop',
  ),
  'both exits of a position in options close all of it': places(
    [option, 'market', 'sell', 0, undefined, bothExits],
    {
      category: 'option',
      symbol: 'BTC-27JUN25-60000-C',
      stopLoss: '90',
      slOrderType: 'Market',
      takeProfit: '110',
      tpOrderType: 'Market',
      tpslMode: 'Full',
      positionIdx: 0,
    },
    unified,
    '/v5/position/trading-stop',
  ),
  'an order for options that could not wait, or an exit that could not be as it is meant, is refused': {
    // The first five are refused as NotSupported because they need an order that waits for a
    // price, which options do not have here, whether it is placed alone, in a batch or by a
    // change. The last four could be taken, but not as they are meant: both exits close the whole
    // position, so an amount of 1, a price or a limit price for one exit would be lost. An
    // attached stop with a limit price of 111 is turned down as well.
    call: (exchange) => {
      // The type follows from the price, so a call without one is a market order.
      const place = (amount: number, price: number | undefined, params: Dict) =>
        exchange.createOrder(option, price ? 'limit' : 'market', 'sell', amount, price, params);
      const calls = [
        place(1, undefined, { stopLossPrice: 90 }),
        place(1, 110, { takeProfitPrice: 110 }),
        place(1, 110, { triggerPrice: 110, triggerDirection: 'ascending' }),
        exchange.createOrders([
          { symbol: option, type: 'market', side: 'sell', amount: 1, params: { stopLossPrice: 90 } },
        ]),
        exchange.editOrder('o1', option, 'limit', 'sell', 1, 80, { stopLossPrice: 90 }),
        place(1, undefined, bothExits),
        place(0, 89, bothExits),
        place(0, undefined, { ...bothExits, stopLossLimitPrice: 89 }),
        place(1, 100, { stopLoss: { triggerPrice: 110, price: 111 } }),
      ];
      // The order of the calls is kept, which lets the expected names be listed in two blocks.
      return Promise.all(calls.map((outcome) => outcome.catch((error: Error) => error.name)));
    },
    dialogue: {},
    returns: [
      ...Array.from({ length: 5 }, () => 'NotSupported'),
      ...Array.from({ length: 4 }, () => 'InvalidOrder'),
    ],
  },
  'a spot order on margin says that it may borrow': places(
    ['BTC/USDT', 'limit', 'sell', 1, 100, { marginMode: 'cross' }],
    { ...spot, side: 'Sell', orderType: 'Limit', price: '100', qty: '1', isLeverage: 1 },
  ),
  'so does each of a batch': {
    // The margin mode is given for the batch as a whole and has to reach each entry as isLeverage.
    // The category stands once, outside the entries, and is not repeated in them.
    call: (exchange) =>
      exchange.createOrders([{ symbol: 'BTC/USDT', type: 'limit', side: 'sell', amount: 1, price: 100 }], {
        marginMode: 'cross',
      }),
    dialogue: { 'POST /v5/order/create-batch': listed({ ...spot, orderId: 'o1' }) },
    body: {
      category: 'spot',
      request: [
        { symbol: 'BTCUSDT', side: 'Sell', orderType: 'Limit', price: '100', qty: '1', isLeverage: 1 },
      ],
    },
  },
  'spot knows no isolated margin': refuses(
    ['BTC/USDT', 'limit', 'sell', 1, 100, { marginMode: 'isolated' }],
    new NotSupported(),
  ),
  'on margin, no order can be told to close alone, though a stop goes on saying so by itself': {
    // A stop sets reduceOnly in its body by itself, and the third call shows that this must keep
    // working. The refusal is for callers who pass the flag on a margin order, be it in the order
    // or in one of a batch with the mode given outside. Checking the finished body instead of the
    // parameters would refuse the stop too.
    call: async (exchange) => {
      const place = (params: Dict) => exchange.createOrder('BTC/USDT', 'market', 'buy', 1, 100, params);
      // The constant assertion keeps type and side as literals, which the batch method needs to
      // accept them.
      const closing = { symbol: 'BTC/USDT', type: 'market', side: 'buy', amount: 1, price: 100 } as const;
      // The calls run one after the other. The first two end without a request, so the expected
      // body can be that of the third.
      return [
        await outcomeOf(() => place({ marginMode: 'cross', stopLossPrice: 110, reduceOnly: true })),
        await outcomeOf(() =>
          exchange.createOrders([{ ...closing, params: { reduceOnly: true } }], { marginMode: 'cross' }),
        ),
        await place({ marginMode: 'cross', stopLossPrice: 110 }),
      ];
    },
    dialogue: { 'POST /v5/order/create': answer({ orderId: 'o1' }) },
    body: expect.objectContaining({ isLeverage: 1, orderFilter: 'tpslOrder', reduceOnly: true }),
    returns: [{ error: expect.any(NotSupported) }, { error: expect.any(NotSupported) }, { id: 'o1' }],
  },
  'an empty answer leaves open whether an order was placed': {
    // The answer has no id, but the order may well have gone through. BadResponse tells the caller
    // that the outcome is unknown, while InvalidOrder would invite him to send it again.
    call: (exchange) => exchange.createOrder('BTC/USDT', 'limit', 'buy', 1, 100),
    dialogue: { 'POST /v5/order/create': {} },
    throws: new BadResponse(),
  },
  'a trailing stop is set on the position too, on the side that it closes': places(
    ['BTC/USDT:USDT', 'market', 'sell', 1, 100, { trailingAmount: 5, hedged: true }],
    { ...contract, activePrice: '100', trailingStop: '5', tpslMode: 'Full', positionIdx: 1 },
    unified,
    '/v5/position/trading-stop',
  ),
  'a batch keeps the order that was refused, and the one that may have been placed': {
    // The outcome of each order stands in a second list, retExtInfo, and is matched by position.
    // Code 0 leaves the order as placed. The message no money makes it rejected. After a timeout
    // the order may exist, so its status stays undefined, and its client id is what the caller can
    // look it up by. One failure does not throw, since that would lose the id of the order that
    // was placed.
    call: (exchange) =>
      exchange.createOrders([
        { symbol: 'BTC/USDT:USDT', type: 'limit', side: 'buy', amount: 1, price: 100 },
        { symbol: 'BTC/USDT:USDT', type: 'market', side: 'sell', amount: 2 },
        { symbol: 'BTC/USDT:USDT', type: 'market', side: 'sell', amount: 3 },
      ]),
    dialogue: {
      'POST /v5/order/create-batch': answer(
        {
          list: [
            { category: 'linear', symbol: 'BTCUSDT', orderId: 'o1' },
            { category: 'linear', symbol: 'BTCUSDT', orderId: '', orderLinkId: 'c2' },
            { category: 'linear', symbol: 'BTCUSDT', orderId: '', orderLinkId: 'c3' },
          ],
        },
        {
          retExtInfo: {
            list: [
              { code: 0, msg: 'OK' },
              { code: 110007, msg: 'no money' },
              { code: 10000, msg: 'Server Timeout' },
            ],
          },
        },
      ),
    },
    body: {
      category: 'linear',
      request: [
        { symbol: 'BTCUSDT', side: 'Buy', orderType: 'Limit', price: '100', qty: '1' },
        { symbol: 'BTCUSDT', side: 'Sell', orderType: 'Market', qty: '2' },
        { symbol: 'BTCUSDT', side: 'Sell', orderType: 'Market', qty: '3' },
      ],
    },
    returns: [
      { id: 'o1', symbol: 'BTC/USDT:USDT', status: undefined },
      { clientOrderId: 'c2', symbol: 'BTC/USDT:USDT', status: 'rejected', info: { msg: 'no money' } },
      { clientOrderId: 'c3', symbol: 'BTC/USDT:USDT', status: undefined, info: { msg: 'Server Timeout' } },
    ],
  },
  'and so does a batch of cancellations': {
    // Client ids go first in the request and plain ids after them, so the outcomes have to be read
    // in that order too. Code 170213 belongs to c1, which is returned as rejected, while o1 stands
    // as cancelled.
    call: (exchange) => exchange.cancelOrders(['o1'], 'BTC/USDT', { clientOrderIds: ['c1'] }),
    dialogue: {
      'POST /v5/order/cancel-batch': answer(
        {
          list: [
            { symbol: 'BTCUSDT', orderLinkId: 'c1' },
            { symbol: 'BTCUSDT', orderId: 'o1' },
          ],
        },
        { retExtInfo: { list: [{ code: 170213 }, { code: 0 }] } },
      ),
    },
    body: {
      category: 'spot',
      request: [
        { symbol: 'BTCUSDT', orderLinkId: 'c1' },
        { symbol: 'BTCUSDT', orderId: 'o1' },
      ],
    },
    returns: [{ clientOrderId: 'c1', status: 'rejected' }, { id: 'o1' }],
  },
  'an order is changed by the id that the caller gave it; a zero takes its stop loss away': {
    // The client id takes the place of o1 in the body, and the two are not sent together. A
    // trigger price of 0 is a value here and goes out as the string 0. A check for truth would
    // drop it and leave the old stop in force. The missing price is left out, so that it stays as
    // it is.
    call: (exchange) =>
      exchange.editOrder('o1', 'BTC/USDT:USDT', 'limit', 'buy', 2, undefined, {
        clientOrderId: 'c1',
        stopLoss: { triggerPrice: 0 },
      }),
    dialogue: { 'POST /v5/order/amend': answer({ orderId: 'o1', orderLinkId: 'c1' }) },
    body: { ...contract, orderLinkId: 'c1', qty: '2', stopLoss: '0', slTriggerBy: 'LastPrice' },
    returns: { id: 'o1', clientOrderId: 'c1' },
  },
  'a changed exit keeps its limit price, and the kind of price that it watches': {
    // No amount is given, so the body has no qty. The stop watches the mark price as asked, and
    // the other exit falls back to the last price. Each exit is named apart, since a default for
    // one must not spill over to the other.
    call: (exchange) =>
      exchange.editOrder('o1', 'BTC/USDT:USDT', 'limit', 'buy', undefined, 100, {
        stopLoss: { triggerPrice: 80, price: 79, triggerPriceType: 'mark' },
        takeProfit: { triggerPrice: 120, price: 121 },
      }),
    dialogue: { 'POST /v5/order/amend': answer({ orderId: 'o1' }) },
    body: {
      ...contract,
      orderId: 'o1',
      price: '100',
      stopLoss: '80',
      slLimitPrice: '79',
      slTriggerBy: 'MarkPrice',
      takeProfit: '120',
      tpLimitPrice: '121',
      tpTriggerBy: 'LastPrice',
    },
  },
  'all open contracts of the usual settlement are cancelled at once': {
    // Without a symbol the request covers linear contracts settled in USDT. The row in the answer
    // names no category, yet its id must be read as the contract and not as the spot pair.
    call: (exchange) => exchange.cancelAllOrders(),
    dialogue: { 'POST /v5/order/cancel-all': listed({ symbol: 'BTCUSDT', orderId: 'o1', tpslMode: '' }) },
    body: { category: 'linear', settleCoin: 'USDT' },
    returns: [{ id: 'o1', symbol: 'BTC/USDT:USDT' }],
  },
  'all inverse contracts are only cancelled by a coin': {
    // Inverse contracts settle in their own base coin, as BTC/USD:BTC does. So there is no usual
    // settlement to fall back on, and the caller has to name a coin.
    call: (exchange) => exchange.cancelAllOrders(undefined, { subType: 'inverse' }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  "also where they are named by the exchange's own category": {
    // The check has to look at the category that results, not at the one parameter by which it was
    // chosen.
    call: (exchange) => exchange.cancelAllOrders(undefined, { category: 'inverse' }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'orders on margin cannot be told from others': {
    // Cancelling spot orders takes margin orders and plain ones alike. A request for margin alone
    // would therefore cancel more than was asked, and is refused in each of its forms: as type, as
    // margin mode, with a symbol and as the default type.
    call: async (exchange) => {
      const outcomes = await Promise.all([
        outcomeOf(() => exchange.cancelAllOrders(undefined, { type: 'margin' })),
        outcomeOf(() => exchange.cancelAllOrders(undefined, { marginMode: 'cross' })),
        outcomeOf(() => exchange.cancelAllOrders('BTC/USDT', { marginMode: 'isolated' })),
      ]);
      // The option is shared by the whole instance, so it is set after the first three outcomes
      // are in. Set earlier, it could be the cause of their refusals.
      exchange.options.defaultType = 'margin';
      outcomes.push(await outcomeOf(() => exchange.cancelAllOrders()));
      // An explicit category goes before the default type. Whoever names spot has said that he
      // means all of it, and the one request of this case goes out.
      return [...outcomes, ...(await exchange.cancelAllOrders(undefined, { category: 'spot' }))];
    },
    dialogue: { 'POST /v5/order/cancel-all': listed({ ...spot, orderId: 'o1' }) },
    body: { category: 'spot' },
    returns: [...Array.from({ length: 4 }, () => ({ error: expect.any(NotSupported) })), { id: 'o1' }],
  },
  'waiting spot orders stand in two lists, each with its own pages': {
    // The first list has two pages and the second has one, and a cursor counts in its own list
    // alone. The results are merged by time: o2 from the second list ends up between o1 and o3
    // from the first.
    call: (exchange) =>
      exchange.fetchOpenOrders('BTC/USDT', undefined, undefined, { trigger: true, paginate: true }),
    dialogue: {
      [`${waiting}StopOrder&limit=50`]: page({ orderId: 'o1', createdTime: '1' }, 'p2'),
      [`${waiting}StopOrder&limit=50&cursor=p2`]: page({ orderId: 'o3', createdTime: '3' }),
      [`${waiting}tpslOrder&limit=50`]: page({ orderId: 'o2', createdTime: '2' }),
    },
    returns: [{ id: 'o1' }, { id: 'o2' }, { id: 'o3' }],
  },
  'of two full lists, none is left out': {
    // No limit was asked for, so the page size of 50 must not be used to cut the merged list. 50
    // from each list make 100. The ids carry the name of their list and are all different.
    call: async (exchange) =>
      (await exchange.fetchOpenOrders('BTC/USDT', undefined, undefined, { trigger: true })).length,
    dialogue: Object.fromEntries(
      ['StopOrder', 'tpslOrder'].map((list) => [
        `${waiting}${list}&limit=50`,
        listed(...Array.from({ length: 50 }, (_, index) => ({ ...spot, orderId: `${list}${index}` }))),
      ]),
    ),
    returns: 100,
  },
  'one that the first list lacks is cancelled in the second': {
    // The code 170213 from the first list does not settle the matter, since the order may stand in
    // the other. The second attempt succeeds, and the expected body is the one of that attempt.
    call: (exchange) => exchange.cancelOrder('o1', 'BTC/USDT', { trigger: true }),
    dialogue: { 'POST /v5/order/cancel': inTurn({ retCode: 170213 }, answer({ orderId: 'o1' })) },
    body: { ...spot, orderId: 'o1', orderFilter: 'tpslOrder' },
    returns: { id: 'o1' },
  },
  'one that is listed among the open orders is found in any list': {
    // Without the trigger parameter the plain orders are tried first and then the two waiting
    // lists, so three requests go out. An exchange id belongs to one order, which makes it
    // harmless to try further lists.
    call: (exchange) => exchange.cancelOrder('o1', 'BTC/USDT'),
    dialogue: {
      'POST /v5/order/cancel': inTurn({ retCode: 170213 }, { retCode: 170213 }, answer({ orderId: 'o1' })),
    },
    body: { ...spot, orderId: 'o1', orderFilter: 'tpslOrder' },
    returns: { id: 'o1' },
  },
  'but not by a client id, which an entry and its stop may share': {
    // With a client id the search ends after the plain orders. Going on could cancel the stop that
    // protects a position when the entry is already filled, so the caller gets OrderNotFound
    // instead.
    call: (exchange) => exchange.cancelOrder('', 'BTC/USDT', { clientOrderId: 'c1' }),
    dialogue: { 'POST /v5/order/cancel': { retCode: 170213 } },
    body: { ...spot, orderLinkId: 'c1', orderFilter: 'Order' },
    throws: new OrderNotFound(),
  },
  'orders and cancels of contracts take twice as much of the rate limit as those on spot': {
    // The cost depends on the category in the body, not on the path alone. Placing and cancelling
    // cost 5 for the contract and 2.5 for spot.
    call: async (exchange) => {
      const costs: unknown[] = [];
      // The replacement notes each cost and does not wait. The void is there because push returns
      // a length. The rate limit is turned on in the settings so that throttle is called.
      exchange.throttle = async (cost) => void costs.push(cost);
      for (const symbol of ['BTC/USDT:USDT', 'BTC/USDT']) {
        // Each call is awaited, which fixes the order of the costs: first both of the contract,
        // then both of spot.
        await exchange.createOrder(symbol, 'limit', 'buy', 1, 100);
        await exchange.cancelOrder('o1', symbol);
      }
      return costs;
    },
    settings: { enableRateLimit: true },
    dialogue: {
      'POST /v5/order/create': answer({ orderId: 'o1' }),
      'POST /v5/order/cancel': answer({ orderId: 'o1' }),
    },
    returns: [5, 5, 2.5, 2.5],
  },
  'orders of two categories cannot be cancelled together': {
    // A batch of cancellations carries a single category. Splitting it into two requests could
    // leave one done and the other failed.
    call: (exchange) =>
      exchange.cancelOrdersForSymbols([
        { symbol: 'BTC/USDT', id: 'o1' },
        { symbol: 'BTC/USDT:USDT', id: 'o2' },
      ]),
    dialogue: {},
    throws: new ExchangeError(),
  },
  'an order that is not among the recent ones': {
    // The empty list is a successful answer, so the missing order has to be noticed by the
    // adapter. The parameter acknowledged is for the adapter itself and does not appear in the
    // query.
    call: (exchange) => exchange.fetchOrder('o1', 'BTC/USDT', { acknowledged: true }),
    dialogue: { 'GET /v5/order/realtime?symbol=BTCUSDT&category=spot&orderId=o1': listed() },
    throws: new OrderNotFound(
      'Order o1 was not found. If you are trying to fetch SL/TP conditional order, you might try setting params["trigger"] = true',
    ),
  },
  'without an id the exchange would answer with just any order': {
    // An empty id would drop out as a filter, and the first order of the answer would pass for the
    // one sought.
    call: (exchange) => exchange.fetchOpenOrder('', 'BTC/USDT'),
    dialogue: {},
    throws: new ArgumentsRequired('bybit fetchOpenOrder() requires an id argument'),
  },
  'a classic account finds no spot orders by id': {
    // The settings replace the unified ones of the group, and the same call that works above is
    // refused without a request.
    call: (exchange) => exchange.fetchOrder('o1', 'BTC/USDT'),
    settings: classic,
    dialogue: {},
    throws: new NotSupported('bybit fetchOrder() is not supported for spot markets'),
  },
  'closed orders with all that they tell': {
    // The limit of 10 is not sent; 50 rows are requested for the time from 5 to 9. The sale
    // reduces a position and waits for a rise, direction 1, so its trigger of 104 is a take profit
    // and the stop loss stays undefined. A takeProfit of 0 means none and must not hide it. The
    // average is 210 / 2 = 105, and the coin of the fee is the key in cumFeeDetail.
    call: (exchange) => exchange.fetchClosedOrders('BTC/USDT:USDT', 5, 10, { until: 9 }),
    dialogue: {
      'GET /v5/order/history?symbol=BTCUSDT&category=linear&limit=50&startTime=5&endTime=9&orderStatus=Filled':
        listed({
          symbol: 'BTCUSDT',
          orderId: 'o1',
          orderLinkId: '',
          orderType: 'Market',
          orderStatus: 'Filled',
          side: 'Sell',
          qty: '2',
          cumExecQty: '2',
          cumExecValue: '210',
          avgPrice: '105',
          leavesQty: '0',
          triggerPrice: '104',
          triggerDirection: 1,
          reduceOnly: true,
          timeInForce: 'ImmediateOrCancel',
          createdTime: '6',
          takeProfit: '0',
          cumFeeDetail: { USDT: '0.1' },
        }),
    },
    returns: [
      {
        id: 'o1',
        clientOrderId: undefined,
        status: 'closed',
        timeInForce: 'IOC',
        average: 105,
        cost: 210,
        takeProfitPrice: 104,
        stopLossPrice: undefined,
        fee: { cost: 0.1, currency: 'USDT' },
      },
    ],
  },
  'what a market order could not spend is cancelled, and yet it was carried out': {
    // A market order for 100 dollars spent 99.996, and the rest was too small to buy more. The
    // exchange calls that cancelled, but the order has done its work, so it counts as closed. A
    // limit order with the same status was really ended early and stays canceled. The filled
    // amount is cumExecQty in coins, as qty is a sum of dollars here.
    call: async (exchange) => {
      const orders = await exchange.fetchCanceledAndClosedOrders('BTC/USDT');
      return orders.map(({ type, status, filled }) => [type, status, filled]);
    },
    dialogue: {
      'GET /v5/order/history?symbol=BTCUSDT&category=spot': listed(
        ...['Market', 'Limit'].map((orderType) => ({
          ...spot,
          orderId: orderType,
          orderType,
          orderStatus: 'PartiallyFilledCanceled',
          marketUnit: 'quoteCoin',
          qty: '100',
          cumExecQty: '0.001633',
          cumExecValue: '99.996',
          leavesQty: '0',
        })),
      ),
    },
    returns: [
      ['market', 'closed', 0.001633],
      ['limit', 'canceled', 0.001633],
    ],
  },
  'so it is found as a closed one': {
    // The query has no filter for the status. Asking for filled orders would miss this one, which
    // the exchange lists under another status.
    call: (exchange) => exchange.fetchClosedOrder('o1', 'BTC/USDT'),
    dialogue: {
      'GET /v5/order/history?symbol=BTCUSDT&category=spot&orderId=o1': page({
        orderId: 'o1',
        orderType: 'Market',
        orderStatus: 'PartiallyFilledCanceled',
      }),
    },
    returns: { id: 'o1', status: 'closed' },
  },
  'and so is a cancelled limit order': {
    // The method accepts this order as well, but its status is not changed to closed. The type of
    // the order makes the difference between the two cases.
    call: (exchange) => exchange.fetchClosedOrder('o1', 'BTC/USDT'),
    dialogue: {
      'GET /v5/order/history?symbol=BTCUSDT&category=spot&orderId=o1': page({
        orderId: 'o1',
        orderType: 'Limit',
        orderStatus: 'PartiallyFilledCanceled',
      }),
    },
    returns: { id: 'o1', status: 'canceled' },
  },
  'the trades of an order': {
    // The type Trade in the query keeps funding payments out, which come from the same path. The
    // cost is 100 * 2 = 200.
    call: (exchange) => exchange.fetchOrderTrades('o1', 'BTC/USDT'),
    dialogue: {
      'GET /v5/execution/list?execType=Trade&symbol=BTCUSDT&category=spot&limit=100&orderId=o1': listed({
        execId: 't1',
        symbol: 'BTCUSDT',
        execPrice: '100',
        execQty: '2',
      }),
    },
    returns: [{ id: 't1', cost: 200 }],
  },
});

// Where no symbol is given, this branch falls back to spot, while the main one above turns to
// contracts settled in USDT.
testAdapter(bybiteu, { ...credentials, ...unified }, markets, {
  'without contracts, all orders are those on spot; only positions and fees are still asked of contracts': {
    // A coin of settlement points to contracts and leads back to linear even here. Positions exist
    // on contracts alone, so they keep that category. The inverse request still fails for want of
    // a coin and is not turned into a cancellation of spot orders. Lists of orders are spread into
    // the result, the rest stay as they are, and that explains the two empty lists and the empty
    // object.
    call: async (exchange) => [
      ...(await exchange.fetchOpenOrders()),
      await exchange.fetchOpenOrders(undefined, undefined, undefined, { settleCoin: 'USDC' }),
      await exchange.fetchPositions(),
      await exchange.fetchTradingFees(),
      ...(await exchange.cancelAllOrders()),
      await outcomeOf(() => exchange.cancelAllOrders(undefined, { subType: 'inverse' })),
    ],
    dialogue: {
      'GET /v5/order/realtime?category=spot&limit=50': listed({ ...spot, orderId: 'o1' }),
      'POST /v5/order/cancel-all': listed({ ...spot, orderId: 'o1' }),
      'GET /v5/order/realtime?category=linear&settleCoin=USDC&limit=50': listed(),
      'GET /v5/position/list?settleCoin=USDT&limit=200&category=linear': listed(),
      'GET /v5/account/fee-rate?category=linear': listed(),
    },
    body: { category: 'spot' },
    returns: [{ id: 'o1' }, [], [], {}, { id: 'o1' }, { error: expect.any(ArgumentsRequired) }],
  },
});

/**
 * The entries have no content beyond the symbol, because their number is what the limiter counts.
 * Without a symbol the key vanishes in JSON, and the batch names no market.
 */
const batch = (category: string, count: number, symbol?: string) => ({
  category,
  request: Array.from({ length: count }, () => ({ symbol })),
});

// The calls go straight to the endpoints and skip the checks of createOrder, so that the timing
// alone is tested. They are started without waiting, and the order of departure is left to the
// limiter.
test('each order of a batch counts, and no cancel overtakes the orders that it may be for', async () => {
  // The clock has to be faked before the exchange is made and the start is noted, or the limiter
  // and the test would measure different times.
  vi.useFakeTimers();
  const exchange = new bybit({ ...credentials, rateLimiterAlgorithm: 'rollingWindow' });
  const start = Date.now();
  const departures: string[] = [];
  // Nothing leaves the machine. The replacement is set before the first call and notes each
  // request at the moment it would be sent.
  exchange.fetch = async (url, _method, _headers, body) => {
    // Requests for candles have no body, hence the empty object in its place.
    const { category, symbol } = JSON.parse(body ?? '{}');
    // Whole tenths of a second since the start, rounded down, so a departure after 1.1 seconds is
    // noted as 11.
    const tenths = Math.floor((Date.now() - start) / 100);
    // Fields that are missing are left out. A batch has its symbols inside its entries, so it
    // shows up with its category alone.
    const subject = [new URL(url).pathname.split('/').at(-1), category, symbol].filter(Boolean).join(' ');
    departures.push(`${subject} ${tenths}`);
  };
  // More than fit into the window, if they were not counted apart.
  for (let count = 0; count < 51; count++) void exchange.publicGetV5MarketKline();
  // Twenty orders leave at once. The ten that follow would make thirty in one window, so they wait
  // and depart at 11. Counted as two requests, both would leave at 0.
  void exchange.privatePostV5OrderCreateBatch(batch('linear', 20, 'A'));
  void exchange.privatePostV5OrderCreateBatch(batch('linear', 10, 'B'));
  // The orders for A have gone already, so this can leave at 0. The next one is for B, whose
  // orders are still waiting, and it has to wait with them. Overtaking them, it would cancel
  // nothing, and the orders would be placed afterwards.
  void exchange.privatePostV5OrderCancelAll({ category: 'linear', symbol: 'A' });
  void exchange.privatePostV5OrderCancelAll({ category: 'linear', symbol: 'B' });
  // A base coin does not say which markets it covers. As it may include the waiting orders, it is
  // held back until 11.
  void exchange.privatePostV5OrderCancelAll({ category: 'linear', baseCoin: 'B' });
  // One of the two symbols is B, and that is enough to hold the whole batch. A client id can
  // belong to an order that has not left yet.
  const ofTwoMarkets = ['A', 'B'].map((symbol) => ({ symbol, orderLinkId: 'c1' }));
  void exchange.privatePostV5OrderCancelBatch({ category: 'linear', request: ofTwoMarkets });
  // An exchange id exists only once the order has been placed, so this cannot be meant for a
  // waiting one and leaves at 0, even though it names B.
  void exchange.privatePostV5OrderCancel({ category: 'linear', symbol: 'B', orderId: 'o1' });
  // A single order does not wait behind the full batches: it is counted apart from them and leaves
  // at 0.
  void exchange.privatePostV5OrderCreate({ category: 'linear' });
  // Spot has a count of its own. Two batches of ten leave at 0 although the linear ones are held
  // up, and the cancellation of spot finds nothing waiting that it could overtake.
  void exchange.privatePostV5OrderCreateBatch(batch('spot', 10, 'B'));
  void exchange.privatePostV5OrderCreateBatch(batch('spot', 10, 'B'));
  void exchange.privatePostV5OrderCancelAll({ category: 'spot' });
  // Options are counted apart as well, and three batches with sixty orders fit into one window.
  for (let count = 0; count < 3; count++) void exchange.privatePostV5OrderCreateBatch(batch('option', 20));
  // Moves the fake clock on until no timer is left, so that the requests held back have departed
  // too.
  await vi.runAllTimersAsync();
  // Restored before the comparison, so that a mismatch does not leave the fake clock to later
  // tests.
  vi.useRealTimers();
  // The candles were there to fill their own window and are not compared. The list stands in order
  // of departure, so it shows both the times and that the batch for B leaves before the three
  // cancellations at 11.
  expect(departures.filter((departure) => !departure.startsWith('kline'))).toEqual([
    'create-batch linear 0',
    'cancel-all linear A 0',
    'cancel linear B 0',
    'create linear 0',
    'create-batch spot 0',
    'create-batch spot 0',
    'cancel-all spot 0',
    'create-batch option 0',
    'create-batch option 0',
    'create-batch option 0',
    'create-batch linear 11',
    'cancel-all linear B 11',
    'cancel-all linear 11',
    'cancel-batch linear 11',
  ]);
});
