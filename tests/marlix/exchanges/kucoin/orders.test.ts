/*
 * Checks the order, position and funding calls of the kucoin adapter against scripted answers. A
 * case makes its call on the adapter; the dialogue gives the answers by method and path, and body,
 * headers, returns or throws state what must come of it. Where a refusal goes with an empty
 * dialogue, it has to come before a request is made. Settings and parameters steer a call to the
 * classic, high-frequency, margin or unified endpoints. The test at the end stands apart, because
 * it measures on a fake clock when requests leave.
 */
import { expect, test, vi } from 'vitest';
import {
  ArgumentsRequired,
  AuthenticationError,
  BadRequest,
  CancelPending,
  InsufficientFunds,
  InvalidOrder,
  NotSupported,
  OrderNotFound,
} from '../../../../marlix/base/errors.ts';
import { kucoin } from '../../../../marlix/exchanges/kucoin/index.ts';
import { inTurn, outcomeOf, reply, testAdapter } from '../../harness.ts';
import { credentials, highFrequency, markets, success, unified } from './fixtures.ts';

/**
 * Spread into the parameters so that the expected bodies can hold a known clientOid.
 */
const id = { clientOrderId: 'c1' };
const placed = success({ orderId: 'o1' });
/**
 * Makes the items of a full page: numbered(3, 'id') gives the ids '0', '1' and '2', as strings.
 */
const numbered = (count: number, key: string) =>
  Array.from({ length: count }, (_, index) => ({ [key]: `${index}` }));
/**
 * The part that the contract bodies below share. Leverage 1 is expected even where the call names
 * none. It is spread first, so a case can override a field, as the batch with leverage 7 does.
 */
const contractOrder = { clientOid: 'c1', symbol: 'XBTUSDTM', type: 'market', leverage: 1, size: 2 };

testAdapter(kucoin, credentials, markets, {
  'a limit order is signed with its body, and the partner signs too': {
    // The body is given as text because the signature covers its exact characters: another order
    // of the keys would change kc-api-sign. The price 60000.123 is brought to two decimals before
    // signing.
    call: (exchange) =>
      exchange.createOrder('BTC/USDT', 'limit', 'buy', 0.5, 60000.123, { ...id, timeInForce: 'GTC' }),
    settings: { options: { uta: false, hf: true, partner: { spot: { key: 'partner-key' } } } },
    dialogue: { 'POST /api/v1/hf/orders': placed },
    headers: {
      'content-type': 'application/json',
      'kc-api-sign': 'iiPpSDSdmv3aQFidhT9sUozHWsU0RkXy8uhYX/YvuT8=',
      'kc-api-partner': 'marlix',
      'kc-api-partner-sign': 'COdNNIAZ7oqxqo/ouIVFMR1jru78ONuUhq9j8jHWFrs=',
    },
    body: '{"clientOid":"c1","side":"buy","symbol":"BTC-USDT","type":"limit","size":"0.5","price":"60000.12","timeInForce":"GTC"}',
    returns: { id: 'o1', symbol: 'BTC/USDT' },
  },
  'it may have its price among the parameters': {
    // The price argument is undefined, and the one in the parameters fills its place. Without the
    // hf option the order goes to /api/v1/orders.
    call: (exchange) =>
      exchange.createOrder('BTC/USDT', 'limit', 'buy', 0.5, undefined, { ...id, price: '60000' }),
    dialogue: { 'POST /api/v1/orders': placed },
    body: { clientOid: 'c1', side: 'buy', symbol: 'BTC-USDT', type: 'limit', size: '0.5', price: '60000' },
  },
  'a market order may name its cost': {
    // The cost goes out as funds, and no size is sent. It is cut, not rounded: 10.019 becomes
    // 10.01, where the nearest step would be 10.02 and more than the caller agreed to spend.
    call: (exchange) => exchange.createMarketBuyOrderWithCost('BTC/USDT', 10.019, id),
    dialogue: { 'POST /api/v1/orders': placed },
    body: { clientOid: 'c1', side: 'buy', symbol: 'BTC-USDT', type: 'market', funds: '10.01' },
  },
  'a cost below the step is not sent': {
    // Cutting 0.001 to two decimals leaves nothing, so the order is refused here instead of being
    // sent with zero funds.
    call: (exchange) => exchange.createMarketBuyOrderWithCost('BTC/USDT', 0.001, id),
    dialogue: {},
    throws: new InvalidOrder(),
  },
  'contracts cannot be bought whole or not at all': {
    // FOK is refused for the contract instead of being dropped, which would leave an order that
    // can fill in part.
    call: (exchange) => exchange.createOrder('BTC/USDT:USDT', 'limit', 'buy', 1, 9, { timeInForce: 'FOK' }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'inverse contracts have no cost': {
    // The contract settles in BTC, and the call is refused rather than the cost of 10 being turned
    // into a number of contracts.
    call: (exchange) => exchange.createMarketBuyOrderWithCost('BTC/USD:BTC', 10, id),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a margin order is always a high-frequency one': {
    // No hf option is set, yet the margin mode alone leads to the hf margin path. The isolated
    // mode is expressed as isIsolated.
    call: (exchange) =>
      exchange.createOrder('BTC/USDT', 'limit', 'sell', 1, 9, { ...id, marginMode: 'isolated' }),
    dialogue: { 'POST /api/v3/hf/margin/order': placed },
    body: {
      clientOid: 'c1',
      side: 'sell',
      symbol: 'BTC-USDT',
      type: 'limit',
      size: '1',
      price: '9',
      isIsolated: true,
    },
  },
  'a spot buy that limits a loss waits for a rise': {
    // A buy limits the loss of having sold before, and that loss grows as the price rises. So
    // stopLossPrice becomes stop 'entry' here, while a sell with a stop loss waits for a fall.
    call: (exchange) =>
      exchange.createOrder('BTC/USDT', 'market', 'buy', 1, undefined, { ...id, stopLossPrice: 110 }),
    dialogue: { 'POST /api/v1/stop-order': placed },
    body: {
      clientOid: 'c1',
      side: 'buy',
      symbol: 'BTC-USDT',
      type: 'market',
      size: '1',
      stopPrice: '110',
      stop: 'entry',
    },
  },
  'a spot buy with a trigger price alone may mean a rise or a fall': {
    // With 109 as trigger and no direction, the adapter must not guess between the two; a wrong
    // guess could fire the order at once.
    call: (exchange) => exchange.createOrder('BTC/USDT', 'limit', 'buy', 1, 110, { triggerPrice: 109 }),
    dialogue: {},
    throws: new ArgumentsRequired(),
  },
  'a hedged stop-loss order closes the position of the other side': {
    // The size 2.7 is cut to 2 whole contracts. Selling with a stop loss at 90 means that a long
    // position is being protected, hence stop 'down', positionSide 'LONG' and reduceOnly, though
    // the caller names none of these. The mark price, 'MP', is the default trigger.
    call: (exchange) =>
      exchange.createOrder('BTC/USDT:USDT', 'market', 'sell', 2.7, undefined, {
        ...id,
        stopLossPrice: 90,
        hedged: true,
      }),
    dialogue: { 'POST https://api-futures.kucoin.com/api/v1/orders': placed },
    body: {
      ...contractOrder,
      side: 'sell',
      stop: 'down',
      stopPrice: '90',
      stopPriceType: 'MP',
      reduceOnly: true,
      positionSide: 'LONG',
    },
  },
  'a position is closed in its own margin mode': {
    // No side or size is sent, because closeOrder leaves both to the exchange. The margin mode has
    // to go along in capitals.
    call: (exchange) => exchange.closePosition('BTC/USDT:USDT', undefined, { ...id, marginMode: 'isolated' }),
    dialogue: { 'POST https://api-futures.kucoin.com/api/v1/orders': placed },
    body: { symbol: 'XBTUSDTM', closeOrder: true, clientOid: 'c1', type: 'market', marginMode: 'ISOLATED' },
  },
  'the caller decides which way the price must go': {
    // A buy can wait for a fall when 'descending' says so. Unlike stopLossPrice, a plain
    // triggerPrice adds no reduceOnly, so the order may open a position. The type 'last' is sent
    // as 'TP'.
    call: (exchange) =>
      exchange.createOrder('BTC/USDT:USDT', 'market', 'buy', 2, undefined, {
        ...id,
        triggerPrice: 90,
        triggerDirection: 'descending',
        triggerPriceType: 'last',
      }),
    dialogue: { 'POST /api/v1/orders': placed },
    body: { ...contractOrder, side: 'buy', stop: 'down', stopPrice: '90', stopPriceType: 'TP' },
  },
  'stop-loss and take-profit can be attached': {
    // The prices are told apart by field: for this buy the stop loss of 90 lies below and the take
    // profit of 110 above. The body has one stopPriceType for both, so the 'last' given with the
    // take profit alone applies to the stop loss too.
    call: (exchange) =>
      exchange.createOrder('BTC/USDT:USDT', 'market', 'buy', 2, undefined, {
        ...id,
        stopLoss: { triggerPrice: 90 },
        takeProfit: { triggerPrice: 110, triggerPriceType: 'last' },
      }),
    dialogue: { 'POST /api/v1/st-orders': placed },
    body: {
      ...contractOrder,
      side: 'buy',
      triggerStopDownPrice: '90',
      triggerStopUpPrice: '110',
      stopPriceType: 'TP',
    },
  },
  'a unified account takes its own form': {
    // The unified interface wants capitals, the size as a string with its unit, and GTT for GTD. A
    // buy that takes profit closes a short position, which gains as the price falls; so 90
    // triggers 'DOWN' and the order is reduceOnly.
    call: (exchange) =>
      exchange.createOrder('BTC/USDT:USDT', 'limit', 'buy', 2, 100, {
        ...id,
        timeInForce: 'GTD',
        takeProfitPrice: 90,
      }),
    settings: unified,
    dialogue: { 'POST /api/ua/v2/unified/order/place': placed },
    body: {
      tradeType: 'FUTURES',
      clientOid: 'c1',
      symbol: 'XBTUSDTM',
      side: 'BUY',
      orderType: 'LIMIT',
      sizeUnit: 'UNIT',
      size: '2',
      price: '100',
      timeInForce: 'GTT',
      triggerDirection: 'DOWN',
      triggerPrice: '90',
      triggerPriceType: 'MP',
      reduceOnly: true,
    },
  },
  'a trial does not become a real order where the exchange has no trials': {
    // Dropping the test flag and sending the order anyway would trade with real money, so the call
    // has to fail.
    call: (exchange) => exchange.createOrder('BTC/USDT', 'limit', 'buy', 1, 9, { test: true }),
    settings: unified,
    dialogue: {},
    throws: new NotSupported(),
  },
  'a refused order has the class of its code': {
    // The class follows from code 200004 in the body, not from HTTP status 400. The message keeps
    // the raw answer behind the name of the exchange.
    call: (exchange) => exchange.createOrder('BTC/USDT', 'limit', 'buy', 1, 9),
    dialogue: {
      'POST /api/v1/orders': reply({ status: 400, body: { code: '200004', msg: 'Balance insufficient!' } }),
    },
    throws: new InsufficientFunds('kucoin {"code":"200004","msg":"Balance insufficient!"}'),
  },
  'a batch keeps what it accepted': {
    // With hf left open, the adapter first asks whether the account is a high-frequency one, and
    // the answer true selects the hf batch path. One refused order must not raise, or the caller
    // would lose the id of the accepted one. The refused entry has no symbol of its own and still
    // gets that of the request.
    call: (exchange) =>
      exchange.createOrders([
        { symbol: 'BTC/USDT', type: 'limit', side: 'buy', amount: 1, price: 9 },
        { symbol: 'BTC/USDT', type: 'limit', side: 'buy', amount: 1, price: 8 },
      ]),
    settings: { options: { uta: false } },
    dialogue: {
      'GET /api/v1/hf/accounts/opened': success(true),
      'POST /api/v1/hf/orders/multi': success([
        { orderId: 'o1', success: true },
        { success: false, failMsg: 'Exceeded the access frequency' },
      ]),
    },
    returns: [
      { id: 'o1', symbol: 'BTC/USDT', status: undefined },
      { symbol: 'BTC/USDT', status: 'rejected' },
    ],
  },
  'the older batch has its list one level deeper': {
    // The success wrapper already has a data field, so the list sits in data.data. An entry with
    // status 'fail' is rejected even though it carries an id.
    call: (exchange) =>
      exchange.createOrders([{ symbol: 'BTC/USDT', type: 'limit', side: 'buy', amount: 1, price: 9 }]),
    dialogue: { 'POST /api/v1/orders/multi': success({ data: [{ id: 'o1', status: 'fail' }] }) },
    returns: [{ id: 'o1', status: 'rejected' }],
  },
  'a batch on margin would trade with the own money of the account': {
    // The margin mode is among the common parameters. Ignoring it would place plain spot orders,
    // so the whole batch is refused.
    call: (exchange) =>
      exchange.createOrders([{ symbol: 'BTC/USDT', type: 'limit', side: 'buy', amount: 1, price: 9 }], {
        marginMode: 'cross',
      }),
    dialogue: {},
    throws: new NotSupported(),
  },
  'a batch that would place a waiting order at once': {
    // The stop price sits in the parameters of a single order, so these have to be looked at one
    // by one, not just the common ones.
    call: (exchange) => {
      const params = { stopLossPrice: 8 };
      return exchange.createOrders([
        { symbol: 'BTC/USDT', type: 'limit', side: 'sell', amount: 1, price: 7, params },
      ]);
    },
    settings: highFrequency,
    dialogue: {},
    throws: new NotSupported(),
  },
  'a batch of contract orders is a bare list, and each has the terms of all': {
    // The common parameters are merged into the order, so 7 replaces the leverage of 1. Results
    // are read entry by entry from the answer: code 300003 means rejected even beside an orderId,
    // while 500000 leaves the status undefined, since it does not tell whether the order was
    // placed.
    call: (exchange) =>
      exchange.createOrders(
        [{ symbol: 'BTC/USDT:USDT', type: 'market', side: 'buy', amount: 2, params: { clientOid: 'c1' } }],
        { leverage: 7, marginMode: 'cross' },
      ),
    dialogue: {
      'POST https://api-futures.kucoin.com/api/v1/orders/multi': success([
        { symbol: 'XBTUSDTM', orderId: 'o1', code: '300003', msg: 'Balance insufficient' },
        { symbol: 'XBTUSDTM', clientOid: 'c2', code: '500000' },
      ]),
    },
    body: [{ ...contractOrder, side: 'buy', leverage: 7, marginMode: 'CROSS' }],
    returns: [
      { id: 'o1', symbol: 'BTC/USDT:USDT', status: 'rejected' },
      { clientOrderId: 'c2', status: undefined },
    ],
  },
  'a batch does not mix spot and contracts': {
    // The two kinds go to different endpoints, so one request cannot carry both. Nothing is sent,
    // not even the spot half.
    call: (exchange) =>
      exchange.createOrders([
        { symbol: 'BTC/USDT', type: 'limit', side: 'buy', amount: 1, price: 9 },
        { symbol: 'BTC/USDT:USDT', type: 'limit', side: 'buy', amount: 1, price: 9 },
      ]),
    dialogue: {},
    throws: new BadRequest('kucoin createOrders() requires all orders to be either spot or contract'),
  },
  'a cancellation needs something to cancel': {
    // An empty id would leave a path that ends at the collection of orders, so it counts as
    // missing.
    call: (exchange) => exchange.cancelOrder('', 'BTC/USDT'),
    dialogue: {},
    throws: new ArgumentsRequired('kucoin cancelOrder() requires an id argument or clientOrderId parameter'),
  },
  'an id in the address is escaped, and the answer names it in a list': {
    // Unescaped, the slash would add a path segment and the question mark would start a query. The
    // result holds the id as the caller wrote it.
    call: (exchange) => exchange.cancelOrder('o/1?'),
    dialogue: { 'DELETE /api/v1/orders/o%2F1%3F': success({ cancelledOrderIds: ['o/1?'] }) },
    returns: { id: 'o/1?' },
  },
  'spot orders of a classic account are cancelled side by side, and one that has ended is told': {
    // One request goes out per order. The results begin with the client ids and then follow the
    // ids as given. Code 400100 means that the order can no longer be cancelled, which becomes a
    // rejected entry instead of an error, so the other results survive.
    call: (exchange) => exchange.cancelOrders(['o1', 'o2'], 'BTC/USDT', { clientOrderIds: ['c3'] }),
    settings: highFrequency,
    dialogue: {
      'DELETE /api/v1/hf/orders/client-order/c3?symbol=BTC-USDT': success({ clientOid: 'c3' }),
      'DELETE /api/v1/hf/orders/o1?symbol=BTC-USDT': {
        code: '400100',
        msg: 'order_not_exist_or_not_allow_to_cancel',
      },
      'DELETE /api/v1/hf/orders/o2?symbol=BTC-USDT': success({ orderId: 'o2' }),
    },
    returns: [{ clientOrderId: 'c3' }, { id: 'o1', symbol: 'BTC/USDT', status: 'rejected' }, { id: 'o2' }],
  },
  'so are those that wait, and any other failure is raised once all were sent': {
    // The first request fails with 400007, and o2 must still be sent before the
    // AuthenticationError is raised. Otherwise an early failure would leave the later orders
    // waiting.
    call: (exchange) => exchange.cancelOrders(['o1', 'o2'], 'BTC/USDT', { trigger: true }),
    dialogue: {
      'DELETE /api/v1/stop-order/o1': { code: '400007' },
      'DELETE /api/v1/stop-order/o2': success({ cancelledOrderIds: ['o2'] }),
    },
    throws: new AuthenticationError(),
  },
  'and those on margin, in the words of either interface': {
    // The unified marginMode and the exchange's own tradeType have to reach the same path. If the
    // second were overlooked, o2 would be sought among the spot orders.
    call: async (exchange) => [
      ...(await exchange.cancelOrders(['o1'], 'BTC/USDT', { marginMode: 'cross' })),
      ...(await exchange.cancelOrders(['o2'], 'BTC/USDT', { tradeType: 'ISOLATED' })),
    ],
    dialogue: {
      'DELETE /api/v3/hf/margin/orders/o1?symbol=BTC-USDT': success({ orderId: 'o1' }),
      'DELETE /api/v3/hf/margin/orders/o2?symbol=BTC-USDT': success({ orderId: 'o2' }),
    },
    returns: [{ id: 'o1' }, { id: 'o2' }],
  },
  'an order of a contract is not looked for on spot to be changed': {
    // Refused by symbol alone; sending o1 to a spot endpoint could at best report an order that is
    // not found.
    call: (exchange) => exchange.editOrder('o1', 'BTC/USDT:USDT', 'limit', 'buy', 2, 9),
    dialogue: {},
    throws: new NotSupported('kucoin editOrder() supports spot orders only'),
  },
  'contract orders are cancelled together with a body': {
    // Without a symbol the ids are taken for contract orders. These go out in one request with a
    // list, not one by one as on spot.
    call: (exchange) => exchange.cancelOrders(['o1']),
    dialogue: {
      'DELETE https://api-futures.kucoin.com/api/v1/orders/multi-cancel': success([
        { orderId: 'o1', code: '200' },
      ]),
    },
    body: { orderIdsList: ['o1'] },
    returns: [{ id: 'o1' }],
  },
  'orders of contracts do not wait for what is asked about spot': {
    // The batch case with the same settings first asks for accounts/opened. That request is absent
    // from this dialogue, so none of the five calls may depend on it. With a symbol, cancelling
    // all uses v3; for type 'swap' without one it uses v1.
    call: async (exchange) => [
      await exchange.createOrder('BTC/USDT:USDT', 'limit', 'buy', 2, 9),
      await exchange.cancelOrder('o1', 'BTC/USDT:USDT'),
      ...(await exchange.cancelOrders(['o1'])),
      ...(await exchange.cancelAllOrders('BTC/USDT:USDT')),
      ...(await exchange.cancelAllOrders(undefined, { type: 'swap' })),
    ],
    settings: { options: { uta: false } },
    dialogue: {
      'POST https://api-futures.kucoin.com/api/v1/orders': placed,
      'DELETE https://api-futures.kucoin.com/api/v1/orders/o1': success({ cancelledOrderIds: ['o1'] }),
      'DELETE https://api-futures.kucoin.com/api/v1/orders/multi-cancel': success([
        { orderId: 'o1', code: '200' },
      ]),
      'DELETE https://api-futures.kucoin.com/api/v3/orders?symbol=XBTUSDTM': success({
        cancelledOrderIds: ['o1'],
      }),
      'DELETE https://api-futures.kucoin.com/api/v1/orders': success({ cancelledOrderIds: ['o1'] }),
    },
    returns: [{ id: 'o1' }, { id: 'o1' }, { id: 'o1' }, {}, {}],
  },
  'closed high-frequency orders are limited, and an empty stop makes no stop order': {
    // The limit of 5 is sent as 10. For o1 the empty stop counts as none, so the inactive order is
    // closed, with an average of 9 / 1 = 9. The stop of o2 ended without having triggered, so it
    // is canceled although its status says DONE.
    call: (exchange) => exchange.fetchClosedOrders('BTC/USDT', undefined, 5),
    settings: highFrequency,
    dialogue: {
      'GET /api/v1/hf/orders/done?symbol=BTC-USDT&tradeType=TRADE&status=done&limit=10': success({
        items: [
          { id: 'o1', stop: '', active: false, size: '1', dealSize: '1', dealFunds: '9', createdAt: 1 },
          { id: 'o2', stop: 'loss', status: 'DONE', isActive: false, stopTriggered: false, createdAt: 2 },
        ],
      }),
    },
    returns: [
      { id: 'o1', status: 'closed', average: 9 },
      { id: 'o2', status: 'canceled' },
    ],
  },
  'stops are listed only while they wait': {
    // Asking for closed stops is refused instead of answered with an empty list, which would look
    // like a history without any.
    call: (exchange) => exchange.fetchClosedOrders('BTC/USDT', undefined, undefined, { trigger: true }),
    dialogue: {},
    throws: new BadRequest('kucoin fetchOrdersByStatus() can only fetch untriggered stop orders'),
  },
  "the exchange's own word for isolated margin leads to the orders of that margin": {
    // The parameter is named like the one that spot queries carry, but its value has to change the
    // path as well. The answer is a bare list without items.
    call: (exchange) =>
      exchange.fetchOpenOrders('BTC/USDT', undefined, undefined, { tradeType: 'MARGIN_ISOLATED_TRADE' }),
    dialogue: {
      'GET /api/v3/hf/margin/orders/active?symbol=BTC-USDT&tradeType=MARGIN_ISOLATED_TRADE': success([]),
    },
    returns: [],
  },
  'cancelling all margin orders of a unified account leaves its spot orders alone': {
    // Cross margin becomes tradeType 'MARGIN' in the body. Without it, the same request could
    // reach the spot orders of that symbol.
    call: (exchange) => exchange.cancelAllOrders('BTC/USDT', { marginMode: 'cross' }),
    settings: unified,
    dialogue: { 'POST /api/ua/v2/unified/order/cancel-all': success({ items: [{ orderId: 'o1' }] }) },
    body: { symbol: 'BTC-USDT', orderFilter: 'NORMAL', tradeType: 'MARGIN' },
    returns: [{ id: 'o1', status: 'canceled' }],
  },
  'orders on margin are cancelled in the mode that is named, and without one no others in their place': {
    // Five calls must be refused: two settings of uta times two symbols make four, and the fifth
    // names a tradeType without a marginMode. The dialogue holds just the request of the isolated
    // call, which is the one that may go through.
    call: async (exchange) => {
      const refusals = [];
      // outcomeOf turns a thrown error into a value, so the loop goes on and the refusals can be
      // compared as a list.
      for (const uta of [true, false])
        for (const symbol of ['BTC/USDT', undefined])
          refusals.push(await outcomeOf(() => exchange.cancelAllOrders(symbol, { type: 'margin', uta })));
      const ofUnified = { type: 'margin', tradeType: 'MARGIN' };
      refusals.push(await outcomeOf(() => exchange.cancelAllOrders('BTC/USDT', ofUnified)));
      await exchange.cancelAllOrders('BTC/USDT', { type: 'margin', marginMode: 'isolated' });
      return refusals;
    },
    dialogue: {
      'DELETE /api/v3/hf/margin/orders?symbol=BTC-USDT&tradeType=MARGIN_ISOLATED_TRADE': success({}),
    },
    returns: Array.from({ length: 5 }, () => ({ error: expect.any(NotSupported) })),
  },
  'cancelling goes on while a full hundred was cancelled': {
    // A page of 100 may hide more orders, so the same request is repeated. The second answer has
    // one order and ends the loop: 100 + 1 = 101 results.
    call: async (exchange) => {
      const orders = await exchange.cancelAllOrders('BTC/USDT');
      return [orders.length, orders.at(-1)];
    },
    settings: unified,
    dialogue: {
      'POST /api/ua/v2/unified/order/cancel-all': inTurn(
        success({ items: numbered(100, 'orderId') }),
        success({ items: [{ orderId: 'last' }] }),
      ),
    },
    returns: [101, { id: 'last', status: 'canceled' }],
  },
  'but not while all of it was refused': {
    // The page is full here too, but every entry carries an error code. Repeating the request
    // would meet the same refusals, so the call ends with its 100 results and does not throw.
    call: async (exchange) => (await exchange.cancelAllOrders('BTC/USDT')).length,
    settings: unified,
    dialogue: {
      'POST /api/ua/v2/unified/order/cancel-all': success({
        items: numbered(100, 'orderId').map((order) => ({ ...order, code: '400100' })),
      }),
    },
    returns: 100,
  },
  'nor while the same ones come for ever': {
    // These entries have no error code and look cancelled, yet the next answer brings the same ids
    // again. The loop has to notice the repetition and give up with CancelPending.
    call: (exchange) => exchange.cancelAllOrders('BTC/USDT'),
    settings: unified,
    dialogue: {
      'POST /api/ua/v2/unified/order/cancel-all': success({ items: numbered(100, 'orderId') }),
    },
    throws: new CancelPending(),
  },
  'an unknown order is no empty one': {
    // The answer succeeds with null as data. Parsing it would yield an order without fields, so it
    // is raised as not found.
    call: (exchange) => exchange.fetchOrder('o9', 'BTC/USDT'),
    settings: highFrequency,
    dialogue: { 'GET /api/v1/hf/orders/o9?symbol=BTC-USDT': success(null) },
    throws: new OrderNotFound(),
  },
  'an order that was cancelled in part is still open': {
    // isActive outweighs cancelExist, on spot as on contracts: part of the order is gone, but the
    // rest can still fill.
    call: async (exchange) => [
      ...(await exchange.fetchOpenOrders('BTC/USDT')),
      ...(await exchange.fetchOpenOrders('BTC/USDT:USDT')),
    ],
    dialogue: {
      'GET /api/v1/orders?symbol=BTC-USDT&tradeType=TRADE&status=active&pageSize=500': success({
        items: [{ id: 'o1', isActive: true, cancelExist: true }],
      }),
      'GET /api/v1/orders?symbol=XBTUSDTM&pageSize=1000&status=active': success({
        items: [{ id: 'o2', symbol: 'XBTUSDTM', isActive: true, cancelExist: true }],
      }),
    },
    returns: [{ status: 'open' }, { status: 'open' }],
  },
  'all pages of closed orders are asked for with their status': {
    // The next page ends one millisecond before the oldest order seen, 2000 - 1 = 1999, and keeps
    // status=done; the empty page ends the loop. At 0.001 BTC a contract, the average is 0.2 / (2
    // * 0.001) = 100.
    call: (exchange) => exchange.fetchClosedOrders('BTC/USDT:USDT', undefined, undefined, { paginate: true }),
    dialogue: {
      'GET /api/v1/orders?symbol=XBTUSDTM&pageSize=100&status=done': success({
        items: [{ id: 'o2', symbol: 'XBTUSDTM', createdAt: 2000, filledSize: 2, filledValue: '0.2' }],
      }),
      'GET /api/v1/orders?symbol=XBTUSDTM&pageSize=100&status=done&endAt=1999': success({ items: [] }),
    },
    returns: [{ id: 'o2', average: 100 }],
  },
  'an order by cost tells what was bought for it': {
    // With sizeUnit QUOTECCY the filled size is in USDT and has to be divided by the average
    // price: 0.000500003 / 50000.3 = 1e-8 BTC. The time comes in nanoseconds and is cut to
    // milliseconds. GTT is translated back to GTD.
    call: (exchange) => exchange.fetchOrder('o1', 'BTC/USDT'),
    settings: unified,
    dialogue: {
      'GET /api/ua/v2/unified/order/detail?symbol=BTC-USDT&orderId=o1&tradeType=SPOT': success({
        orderId: 'o1',
        symbol: 'BTC-USDT',
        sizeUnit: 'QUOTECCY',
        filledSize: '0.000500003',
        avgPrice: '50000.3',
        status: 3,
        timeInForce: 'GTT',
        orderTime: '1735787045123456789',
      }),
    },
    returns: { filled: 1e-8, status: 'closed', timeInForce: 'GTD', timestamp: 1735787045123 },
  },
  'a fee without a currency is taken from what was received': {
    // A sell receives the quote currency, so the fee is in USDT. The cost is 9 * 2 = 18.
    call: (exchange) => exchange.fetchMyTrades('BTC/USDT'),
    dialogue: {
      'GET /api/v1/fills?symbol=BTC-USDT': success({
        items: [{ tradeId: 't1', side: 'sell', price: '9', size: '2', fee: '0.1', createdAt: 7 }],
      }),
    },
    returns: [{ id: 't1', cost: 18, timestamp: 7, fee: { cost: 0.1, currency: 'USDT' } }],
  },
  'a contract trade without a value costs what its contracts hold': {
    // Price times size alone would give 100000. A contract holds 0.001 BTC, so the cost is 50000 *
    // 2 * 0.001 = 100.
    call: (exchange) => exchange.fetchMyTrades('BTC/USDT:USDT'),
    dialogue: {
      'GET /api/v1/fills?symbol=XBTUSDTM': success({
        items: [{ tradeId: 't1', orderType: 'market', price: '50000', size: 2, ts: '1735787045123456789' }],
      }),
    },
    returns: [{ type: 'market', cost: 100, timestamp: 1735787045123 }],
  },
  'the next page of the trades of an order is as long as the first': {
    // The caller names a page but no limit. The page size must be sent all the same, 500 on spot
    // and 1000 on contracts, because page 2 begins where a first page of that size ends.
    call: async (exchange) => {
      for (const symbol of ['BTC/USDT', 'BTC/USDT:USDT']) {
        await exchange.fetchOrderTrades('o1', symbol, undefined, undefined, { currentPage: 2 });
      }
    },
    dialogue: {
      'GET /api/v1/fills?symbol=BTC-USDT&pageSize=500&orderId=o1&currentPage=2': success({ items: [] }),
      'GET /api/v1/fills?symbol=XBTUSDTM&pageSize=1000&orderId=o1&currentPage=2': success({ items: [] }),
    },
  },
  'margin is added at the precision of the currency, not of the contracts': {
    // Contract sizes are whole numbers, so their precision would cut 1.5 to 1 and add less margin
    // than was asked for.
    call: (exchange) => exchange.addMargin('BTC/USDT:USDT', 1.5, { bizNo: 'b1' }),
    dialogue: { 'POST /api/v1/position/margin/deposit-margin': success({ settleCurrency: 'USDT' }) },
    body: { symbol: 'XBTUSDTM', margin: '1.5', bizNo: 'b1' },
    returns: { amount: 1.5, code: 'USDT', direction: 'in' },
  },
  'the side of a position shows in the sign of its size, and no position has none': {
    // A size of -3 means 3 contracts short, and the notional drops its sign as well. The margin
    // share is 30 / 300 = 0.1. The entry with size zero stays in the list, but without a side.
    call: (exchange) => exchange.fetchPositions(),
    dialogue: {
      'GET /api/v1/positions': success([
        { symbol: 'XBTUSDTM', currentQty: -3, posCost: '-300', posInit: '30', crossMode: false },
        { symbol: 'XBTUSDTM', currentQty: 0 },
      ]),
    },
    returns: [
      { side: 'short', contracts: 3, notional: 300, initialMarginPercentage: 0.1, marginMode: 'isolated' },
      { side: undefined, contracts: 0 },
    ],
  },
  'positions of a unified account come in pages, with their margin beside its share': {
    // A full page of 50 leads to the next, and the page with one entry ends the loop. If the
    // caller names a page, just that one is fetched. The exchange's initialMargin is the share,
    // 12.6 / 126 = 0.1, while positionMargin holds the amount.
    call: async (exchange) => {
      const positions = await exchange.fetchPositions();
      const ofOnePage = await exchange.fetchPositions(undefined, { pageNumber: 1 });
      return [positions.length, positions.at(-1), ofOnePage.length];
    },
    settings: unified,
    dialogue: {
      'GET /api/ua/v2/unified/position/open-list?pageNumber=1&pageSize=50': success(numbered(50, 'id')),
      'GET /api/ua/v2/unified/position/open-list?pageNumber=2&pageSize=50': success([
        { id: 'last', positionValue: '-126', positionMargin: '12.6', initialMargin: '0.1' },
      ]),
    },
    returns: [51, { id: 'last', initialMargin: 12.6, initialMarginPercentage: 0.1 }, 50],
  },
  'the present rate of funding may come in a list, and with no other interval to come': {
    // The field nextFundingRate fills the present fundingRate. The interval is 28800000 ms, or 8
    // hours. A start time of 0 means no change is planned and must not become a timestamp.
    call: (exchange) => exchange.fetchFundingRate('BTC/USDT:USDT', { uta: true }),
    dialogue: {
      'GET /api/ua/v2/market/funding-rate?symbol=XBTUSDTM': success([
        { nextFundingRate: '0.0001', currentGranularity: 28800000, newGranularityStartTime: 0 },
      ]),
    },
    returns: { fundingRate: 0.0001, interval: '8h', nextFundingTimestamp: undefined },
  },
  'payments of funding since a time are picked out of a whole page': {
    // The answer begins with the newest payment, so asking for one could bring 3 instead of 2. A
    // page of 100 is requested, and the limit of 1 is applied afterwards, counting from the start
    // time.
    call: (exchange) => exchange.fetchFundingHistory('BTC/USDT:USDT', 2, 1),
    dialogue: {
      'GET /api/v1/funding-history?symbol=XBTUSDTM&startAt=2&maxCount=100': success({
        dataList: [3, 2].map((timePoint) => ({ id: timePoint, timePoint })),
      }),
    },
    returns: [{ id: '2' }],
  },
  'a risk limit is in the currency that settles': {
    // The tier in the answer names no currency, so USDT has to come from the market.
    call: (exchange) => exchange.fetchMarketLeverageTiers('BTC/USDT:USDT'),
    dialogue: {
      'GET /api/v1/contracts/risk-limit/XBTUSDTM': success([{ level: 1, maxRiskLimit: 100000 }]),
    },
    returns: [{ tier: 1, currency: 'USDT', maxNotional: 100000 }],
  },
  'leverage of a contract is set for cross margin': {
    // The answer has one leverage for the contract, which is reported for both sides.
    call: (exchange) => exchange.setLeverage(5, 'BTC/USDT:USDT'),
    dialogue: { 'POST /api/v2/changeCrossUserLeverage': success({ symbol: 'XBTUSDTM', leverage: '5' }) },
    body: { symbol: 'XBTUSDTM', leverage: '5' },
    returns: { longLeverage: 5, shortLeverage: 5 },
  },
});

test('all orders of contracts are cancelled twice in 30 seconds, and spot orders do not wait for that', async () => {
  // The clock is replaced before the exchange is created and start is read, so the limiter and the
  // measurement share the same time.
  vi.useFakeTimers();
  const exchange = new kucoin({ ...credentials, rateLimiterAlgorithm: 'rollingWindow' });
  const start = Date.now();
  const departures: string[] = [];
  // Stands in for the network: it notes the method, path and whole seconds since the start, and
  // answers nothing.
  exchange.fetch = async (url, method) => {
    const seconds = Math.floor((Date.now() - start) / 1000);
    departures.push(`${method} ${new URL(url).pathname} ${seconds}`);
  };
  // The calls are not awaited, so they all stand in the queue at once. The spot order comes last
  // to show that it overtakes a waiting cancellation.
  void exchange.futuresPrivateDeleteOrders({ version: 'v3', symbol: 'XBTUSDTM' });
  for (let count = 0; count < 3; count++) void exchange.futuresPrivateDeleteOrders();
  void exchange.privatePostHfOrders();
  // Runs the limiter's waits without real delay and lets the promises between them proceed.
  await vi.runAllTimersAsync();
  // Restored before the comparison, so a failure there does not leave the fake clock running.
  vi.useRealTimers();
  // Two v1 cancellations leave at once, and the third waits until the window has passed, at second
  // 31. The v3 cancellation of one symbol does not use up that allowance.
  expect(departures).toEqual([
    'DELETE /api/v3/orders 0',
    'DELETE /api/v1/orders 0',
    'DELETE /api/v1/orders 0',
    'POST /api/v1/hf/orders 0',
    'DELETE /api/v1/orders 31',
  ]);
});
