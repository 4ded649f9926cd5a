/*
 * Checks the operations that Exchange puts together from others: one entry picked from a plural
 * call, orders sorted by status, an edit made of a cancel and a new order, candles of other prices
 * and an aggregated book. The helper venueWith lays stub operations over a real Exchange and logs
 * what reaches them, so that a test can compare the answer and also the exact sequence of
 * requests. A stub may be a plain answer, an error to throw, or a function that gives a new answer
 * at each call. In the edit tests an exchange remembers what earlier edits told it about an order,
 * so their statements depend on their order.
 */
import { expect, test } from 'vitest';
import {
  BadSymbol,
  ExchangeError,
  InsufficientFunds,
  InvalidAddress,
  InvalidOrder,
  NotSupported,
  NullResponse,
  OrderNotFound,
  PermissionDenied,
  RateLimitExceeded,
  RequestTimeout,
} from '../../../marlix/base/errors.ts';
import { Exchange } from '../../../marlix/base/exchange.ts';
import type { Dict, Market } from '../../../marlix/base/records.ts';
import { outcomeOf, withoutMarks } from '../harness.ts';

/**
 * Just the fields that these tests need are given, hence the cast through unknown. One market is
 * spot and the other a contract, which lets an operation for contracts be tried on both.
 */
const markets = [
  { id: 'spot', symbol: 'A/B', spot: true, contract: false },
  { id: 'swap', symbol: 'A/B:B', spot: false, contract: true },
] as unknown as Market[];

/** Offers the given operations, each with its answer; `calls` tells how they were called. */
function venueWith(answers: Dict) {
  // One entry per call, in the order of the calls: the operation's name first, then its arguments.
  const calls: unknown[][] = [];
  const exchange = new Exchange({
    markets,
    has: Object.fromEntries(Object.keys(answers).map((operation) => [operation, true])),
  });
  // Set on the instance, a stub hides the inherited method of that name. Operations that are not
  // named keep what Exchange itself does, and that is what the tests examine.
  for (const [operation, answer] of Object.entries(answers)) {
    (exchange as Dict)[operation] = async (...values: unknown[]) => {
      // Logged before the answer is worked out, so a call that ends in an error is counted too.
      calls.push([operation, ...values.map(withoutMarks)]);
      // A function is asked anew at each call, which lets a test change its answer between two
      // looks at the same order.
      const outcome = typeof answer === 'function' ? answer() : answer;
      // An error given as an answer is thrown inside an async function, so the caller sees a
      // rejected promise, as from a request that failed.
      if (outcome instanceof Error) throw outcome;
      return outcome;
    };
  }
  // Calling by name lets the table below run the same test over many operations.
  const call = (operation: string, ...values: unknown[]): Promise<unknown> =>
    (exchange as Dict)[operation](...values);
  return { exchange, calls, call };
}

/**
 * Compared by identity with toBe, so the entry has to come back as the same object and not as a
 * copy.
 */
const record = { info: 1 };

const noRate = 'could not find the borrow rate for';

// The last column is left out where a missing entry gives undefined instead of an error. The texts
// are compared in full, so the space before the brackets in the one of fetchFundingRate counts.
test.each<[single: string, plural: string, key: string, textWhenMissing?: string]>([
  ['fetchTicker', 'fetchTickers', 'A/B', 'fetchTickers() could not find a ticker for A/B'],
  ['fetchTickerWs', 'fetchTickersWs', 'A/B', 'fetchTickerWs() could not find a ticker for A/B'],
  ['fetchMarkPrice', 'fetchMarkPrices', 'A/B', 'fetchMarkPrices() could not find a ticker for A/B'],
  ['fetchFundingRate', 'fetchFundingRates', 'A/B:B', 'fetchFundingRate () returned no data for A/B:B'],
  [
    'fetchFundingInterval',
    'fetchFundingIntervals',
    'A/B:B',
    'fetchFundingInterval() returned no data for A/B:B',
  ],
  ['fetchMarketLeverageTiers', 'fetchLeverageTiers', 'A/B:B'],
  ['fetchLeverage', 'fetchLeverages', 'A/B:B'],
  ['fetchMarginMode', 'fetchMarginModes', 'A/B:B'],
  ['fetchOpenInterest', 'fetchOpenInterests', 'A/B:B'],
  ['fetchDepositWithdrawFee', 'fetchDepositWithdrawFees', 'A'],
  ['fetchTradingFee', 'fetchTradingFees', 'A/B'],
  ['fetchCrossBorrowRate', 'fetchCrossBorrowRates', 'A', `fetchCrossBorrowRate() ${noRate} currency code A`],
  [
    'fetchIsolatedBorrowRate',
    'fetchIsolatedBorrowRates',
    'A/B',
    `fetchIsolatedBorrowRate() ${noRate} market symbol A/B`,
  ],
])('%s takes its entry from %s', async (single, plural, key, textWhenMissing) => {
  const { call, calls } = venueWith({ [plural]: { [key]: record } });
  expect(await call(single, key, { a: 1 })).toBe(record);
  // The plural calls for borrow rates and trading fees get the parameters alone. So fetchTickers
  // is called with ['A/B'] and { a: 1 }, but fetchTradingFees just with { a: 1 }.
  const takesNoList = /BorrowRates|TradingFees/.test(plural);
  expect(calls).toEqual([takesNoList ? [plural, { a: 1 }] : [plural, [key], { a: 1 }]]);
  const missing = await outcomeOf(() => venueWith({ [plural]: {} }).call(single, key));
  expect(missing.result).toBeUndefined();
  // Without an expected text both sides are undefined, so the same line also checks that no error
  // was raised.
  expect(missing.error?.message).toBe(textWhenMissing && `Exchange ${textWhenMissing}`);
  // Where the plural operation is not offered either, there is nothing to take the entry from.
  await expect(venueWith({}).call(single, key)).rejects.toThrow(NotSupported);
});

test('an exchange id leads to the unified symbol, and a missing ticker is no lasting failure', async () => {
  const { call, calls } = venueWith({ fetchTickers: {} });
  await expect(call('fetchTicker', 'spot')).rejects.toThrow(NullResponse);
  // The id 'spot' has become the symbol 'A/B' before the request is made, and parameters that were
  // left out arrive as an empty dictionary.
  expect(calls).toEqual([['fetchTickers', ['A/B'], {}]]);
});

test('what only contracts have is not asked for spot markets', async () => {
  // The plural operations are all on offer here, so a refusal can come from the kind of market
  // alone and not from a lack of support.
  const { call, calls } = venueWith({
    fetchFundingRates: {},
    fetchFundingIntervals: {},
    fetchLeverageTiers: {},
  });
  for (const operation of ['fetchFundingRate', 'fetchFundingInterval', 'fetchMarketLeverageTiers']) {
    await expect(call(operation, 'A/B')).rejects.toThrow(
      new BadSymbol(`Exchange ${operation}() supports contract markets only`),
    );
  }
  // The refusal comes before any request. Otherwise an empty answer would be taken for missing
  // data.
  expect(calls).toEqual([]);
});

test('a deposit address is found by currency or by network', async () => {
  const listed = venueWith({ fetchDepositAddresses: { A: record } });
  expect(await listed.call('fetchDepositAddress', 'A')).toBe(record);
  await expect(listed.call('fetchDepositAddress', 'B')).rejects.toThrow(InvalidAddress);
  // The record found for A names no network. It must not be handed out for SOL, since coins sent
  // over another network than the address belongs to may be lost.
  await expect(listed.call('fetchDepositAddress', 'A', { network: 'SOL' })).rejects.toThrow(InvalidAddress);
  const [first, second] = [{ network: 'ERC20' }, { network: 'TRC20' }];
  const { call, calls } = venueWith({ fetchDepositAddressesByNetwork: { ERC20: first, TRC20: second } });
  // With no network named, the ERC20 entry is taken, which is also the first one here.
  expect(await call('fetchDepositAddress', 'A')).toBe(first);
  // TRX finds the entry that stands under TRC20, so the two names count as one network.
  expect(await call('fetchDepositAddress', 'A', { network: 'TRX', a: 1 })).toBe(second);
  // The network has served to choose the entry and is taken out of the parameters; the rest goes
  // on to the request.
  expect(calls.at(-1)).toEqual(['fetchDepositAddressesByNetwork', 'A', { a: 1 }]);
  await expect(call('fetchDepositAddress', 'A', { network: 'SOL' })).rejects.toThrow(InvalidAddress);
});

test('orders are told apart by status', async () => {
  // The third order has no status. It belongs neither to the open nor to the closed ones, and both
  // results below leave it out.
  const orders = [{ id: 1, status: 'open' }, { id: 2, status: 'closed' }, { id: 3 }];
  const { call, calls } = venueWith({ fetchOrders: orders, fetchOrdersWs: orders });
  expect(await call('fetchOpenOrders', 'A/B', 5, 6, { a: 1 })).toEqual([orders[0]]);
  expect(await call('fetchClosedOrdersWs')).toEqual([orders[1]]);
  // The start 5 and the limit 6 are handed on as they came, along with the parameters.
  expect(calls[0]).toEqual(['fetchOrders', 'A/B', 5, 6, { a: 1 }]);
  await expect(venueWith({}).call('fetchClosedOrders')).rejects.toThrow(NotSupported);
});

test('an edited order is placed only after the old one was cancelled', async () => {
  const { call, calls } = venueWith({ cancelOrder: {}, createOrder: record });
  expect(await call('editLimitBuyOrder', 'id', 'A/B', 1, 9, { a: 1 })).toBe(record);
  // The name of the method supplies 'limit' and 'buy'. The cancel has to stand first: with both
  // orders alive for a moment, both could be filled.
  expect(calls).toEqual([
    ['cancelOrder', 'id', 'A/B'],
    ['createOrder', 'A/B', 'limit', 'buy', 1, 9, { a: 1 }],
  ]);
  await call('editOrderWithClientOrderId', 'c1', 'A/B', 'limit', 'buy', 1, 9);
  // An order known by its client id is cancelled by that id, which travels in the parameters.
  expect(calls[2]).toEqual(['cancelOrder', '', 'A/B', { clientOrderId: 'c1' }]);
  const failing = venueWith({ cancelOrder: new ExchangeError('filled'), createOrder: record });
  await expect(failing.call('editOrder', 'id', 'A/B', 'limit', 'buy', 1, 9)).rejects.toThrow('filled');
  // The arguments from the order type on, each row with a slip that makes the new order
  // impossible. A limit order needs its amount and price even where the parameters hold a
  // clientOrderId or a cost.
  const slips: [slip: unknown[], refusal: string][] = [
    [['limit', 'sel', 1, 9], 'one of (buy, sell)'],
    [['limit', undefined, 1], 'one of (buy, sell)'],
    [['limit', 'buy', undefined, 9], 'amount argument'],
    [['limit', 'buy', 1], 'price argument'],
    [['limit', 'buy', undefined, 9, { clientOrderId: 'c' }], 'amount argument'],
    [['limit', 'buy', undefined, 9, { cost: 5 }], 'amount argument'],
    [['limit', 'buy', 1, undefined, { clientOrderId: 'c' }], 'price argument'],
  ];
  for (const [slip, refusal] of slips) {
    await expect(failing.call('editOrder', 'id', 'A/B', ...slip)).rejects.toThrow(refusal);
  }
  // The one call is the cancel that failed above. The slips were refused before anything was
  // cancelled, so none of them costs the caller the old order.
  expect(failing.calls).toHaveLength(1);
  // A market order may do without an amount when a cost or closePosition says how much is meant.
  // It is enough here that neither call throws.
  await call('editOrder', 'id', 'A/B', 'market', 'buy', undefined, undefined, { cost: 5 });
  await call('editOrder', 'id', 'A/B', 'market', 'sell', undefined, undefined, { closePosition: true });
});

/** What an edit comes to, and how many orders it places, when the old order is seen in these states. */
const editAfter = async (...states: Dict[]) => {
  // The states are handed out in turn and the last one stays. With open and closed given, the
  // first look sees open and later looks see closed, however many there are.
  const fetchOrder = () => (states.length > 1 ? states.shift() : states[0]);
  const { exchange, calls, call } = venueWith({ cancelOrder: {}, createOrder: record, fetchOrder });
  // Pauses between two looks take no time in the test.
  exchange.sleep = async () => {};
  const { error } = await outcomeOf(() => call('editOrder', 'id', 'A/B', 'limit', 'buy', 1, 9));
  // The pair holds the name of the error, undefined if there was none, and the number of new
  // orders.
  return [error?.constructor.name, calls.filter(([operation]) => operation === 'createOrder').length];
};

test('an order that was filled before its cancel came is not placed again', async () => {
  const placed = [undefined, 1];
  const refused = ['InvalidOrder', 0];
  const open = { status: 'open', filled: 0, amount: 1, remaining: 1 };
  expect(await editAfter({ status: 'closed', filled: 1, amount: 1, remaining: 0 })).toEqual(refused);
  // A status of closed is enough for a refusal, even without the filled amount.
  expect(await editAfter(open, { status: 'closed' })).toEqual(refused);
  // An order that goes on being open may still be filled, so a second one beside it could double
  // the trade.
  expect(await editAfter(open)).toEqual(refused);
  // Half of the old order was filled, but it ended as canceled, so the rest can no longer trade
  // and the new order may be placed.
  expect(await editAfter(open, { status: 'canceled', filled: 0.5, amount: 1, remaining: 0.5 })).toEqual(
    placed,
  );
  // An order that cannot be found counts as gone, while a look that keeps timing out tells
  // nothing, so in that case no order is placed.
  expect(await editAfter(new OrderNotFound('gone'))).toEqual(placed);
  expect(await editAfter(new RequestTimeout('late'))).toEqual(['RequestTimeout', 0]);
  // A rate limit passes: it does not end the edit, and the later answer decides.
  expect(await editAfter(new RateLimitExceeded('busy'), new OrderNotFound('gone'))).toEqual(placed);
});

test('a stop is not replaced by a plain order, which might be filled at once', async () => {
  const states: (Dict | Error)[] = [];
  // Once the queue is empty the order is not found, which is what a look after the cancel should
  // meet.
  const fetchOrder = () => states.shift() ?? new OrderNotFound('gone');
  const { exchange, calls, call } = venueWith({
    cancelOrder: {},
    createOrder: { ...record, id: '2' },
    fetchOrder,
  });
  // Says that the exchange offers trigger orders, so the old order could be a stop.
  exchange.has.createTriggerOrder = true;
  const edit = (id: string, params = {}) => call('editOrder', id, 'A/B', 'limit', 'sell', 1, 9, params);
  // Empties the log while reading it, so each check sees just the calls made since the one before.
  const asked = () => calls.splice(0).map(([operation]) => operation);
  const anew = ['fetchOrder', 'cancelOrder', 'fetchOrder', 'createOrder'];
  // The timeout is followed by a second look. That one shows a trigger price, and the edit stops
  // with no cancel sent.
  states.push(new RequestTimeout('late'), { type: 'limit', triggerPrice: 8 });
  await expect(edit('1')).rejects.toThrow(InvalidOrder);
  expect(asked()).toEqual(['fetchOrder', 'fetchOrder']);
  // A trigger price that is present but undefined makes no stop, so this edit runs through.
  states.push({ type: 'limit', triggerPrice: undefined });
  await edit('1');
  expect(asked()).toEqual(anew);
  // The new order is known to be plain, and an edit that names a trigger needs no look.
  await edit('2');
  // The trigger is recognised in this spelling too, and as text.
  await edit('3', { stop_price: '8' });
  expect(asked()).toEqual([...anew.slice(1), ...anew.slice(1)]);
  // An exit that is attached, and a detail, name no trigger.
  const details = { stopLoss: { triggerPrice: 8 }, triggerPriceType: 'last', condition: 'FILL_OR_KILL' };
  // Here the type alone gives the stop away, for the order has no trigger price. The details in
  // the call do not lift the refusal, though one of them holds a triggerPrice inside stopLoss.
  states.push({ type: 'stop_limit' });
  await expect(edit('4', details)).rejects.toThrow(InvalidOrder);
});

test('an order loses no attached exit that is not named again, nor at a later change', async () => {
  const stopLoss = { triggerPrice: 8 };
  const takeProfit = { triggerPrice: 12 };
  // The new order gets the id of the old one, so the following edits can go on with '1' while the
  // exchange remembers what was placed under it.
  const { exchange, calls, call } = venueWith({
    cancelOrder: {},
    createOrder: { id: '1' },
    fetchOpenOrders: [{ id: '1', type: 'limit', stopLossPrice: 8, takeProfitPrice: 12 }],
  });
  exchange.has.createTriggerOrder = true;
  const edit = (params = {}) => call('editOrder', '1', 'A/B', 'limit', 'buy', 1, 9, params);
  // Traced in order: nothing named asks for both exits, stopLoss alone asks for takeProfit, both
  // together are placed. The fourth is refused again, because the order just placed has exits as
  // well.
  const refusals = [{}, { stopLoss }, { stopLoss, takeProfit }, {}, { stopLoss, takeProfit: '' }];
  const outcomes = [];
  for (const params of refusals)
    outcomes.push(
      await edit(params).then(
        () => 'placed',
        (error) => error.message,
      ),
    );
  const both = expect.stringContaining('name stopLoss and takeProfit again');
  const one = expect.stringContaining('name takeProfit again');
  expect(outcomes).toEqual([both, one, 'placed', both, one]);
  // Of the five edits one was placed, and the four refusals left the old order in its place.
  expect(calls.filter(([operation]) => operation === 'cancelOrder')).toHaveLength(1);
});

test('a replaced order stays what it was, unless the call says otherwise, and one look serves many edits', async () => {
  let id = 1;
  const { exchange, calls, call } = venueWith({
    cancelOrder: {},
    // The counter is raised first, so the order that replaces 1 becomes '2', and the next edit
    // asks for that one.
    createOrder: () => ({ id: String(++id) }),
    // A number as id is the same one.
    fetchOpenOrders: [{ id: '1', type: 'limit', reduceOnly: true, postOnly: true }],
  });
  exchange.has.createTriggerOrder = true;
  const edit = async (params = {}, type = 'limit', symbol = 'A/B') => {
    calls.length = 0;
    await call('editOrder', id, symbol, type, 'sell', 1, 9, params);
    const placed = calls.find(([operation]) => operation === 'createOrder')!;
    // The result tells whether the list of open orders was read, and the parameters of the new
    // order. Those stand at index 6, behind the operation, symbol, type, side, amount and price.
    return [calls.some(([operation]) => operation === 'fetchOpenOrders'), placed[6]];
  };
  const both = { reduceOnly: true, postOnly: true };
  expect(await edit()).toEqual([true, both]);
  // The second edit needs no look: what the first one placed is remembered and carried on.
  expect(await edit()).toEqual([false, both]);
  // A value from the caller is passed as it was written, and the other property is still added.
  expect(await edit({ reduceOnly: 'true' })).toEqual([false, { reduceOnly: 'true', postOnly: true }]);
  expect(await edit({ postOnly: false })).toEqual([false, { reduceOnly: true, postOnly: false }]);
  const oneWay = { positionSide: 'BOTH' };
  // The edit before switched postOnly off, and it stays off. The side BOTH does not replace
  // reduceOnly, which is therefore kept.
  expect(await edit(oneWay)).toEqual([false, { ...oneWay, reduceOnly: true }]);
  expect(await edit({}, 'market')).toEqual([false, { reduceOnly: true }]);
  expect(await edit({ reduce_only: 0 })).toEqual([false, { reduce_only: 0 }]);
  // Nobody knows what those words mean, and an id may stand for another order elsewhere.
  expect(await edit()).toEqual([true, {}]);
  // The same id under another symbol is looked up afresh, and since it is not listed nothing is
  // carried over.
  expect(await edit({}, 'limit', 'A/B:B')).toEqual([true, {}]);
});

test('a replaced order that turns its side closes no other position, and one in hedge mode stays with its own', async () => {
  let id = 1;
  let old: Dict = { id: '1', type: 'limit', side: 'sell', reduceOnly: true, postOnly: true };
  const { exchange, calls, call } = venueWith({
    cancelOrder: {},
    createOrder: () => ({ id: String(++id) }),
    // Read at each call, so that next can put another old order in place further down.
    fetchOpenOrders: () => [old],
  });
  exchange.has.createTriggerOrder = true;
  // Names the parameters that speak of a position. Both are used below, in the calls and in the
  // raw data of the old order.
  exchange.orderRules = { positionParameters: ['posSide', 'hedged'] };
  const edit = async (side: string, params = {}) => {
    calls.length = 0;
    await call('editOrder', id, 'A/B', 'limit', side, 1, 9, params);
    const placed = calls.find(([operation]) => operation === 'createOrder')!;
    return [calls.some(([operation]) => operation === 'fetchOpenOrders'), placed[6]];
  };
  expect(await edit('sell')).toEqual([true, { reduceOnly: true, postOnly: true }]);
  // A sell that only reduces closes a long position, while a buy that only reduces would close a
  // short one. So reduceOnly is dropped when the side turns, and postOnly stays.
  expect(await edit('buy')).toEqual([false, { postOnly: true }]);
  // When the caller asks for it, reduceOnly holds for the new side too.
  expect(await edit('buy', { reduceOnly: true })).toEqual([false, { reduceOnly: true, postOnly: true }]);
  expect(await edit('sell')).toEqual([false, { postOnly: true }]);
  // What is said of the position is not remembered.
  expect(await edit('sell', { hedged: true })).toEqual([false, { hedged: true, postOnly: true }]);
  // Gives the listed order the current id, as otherwise the next look would not find it.
  const next = (info: Dict) => (old = { ...old, id: String(id), info });
  next({ posSide: 'LONG' });
  // The side of the position is read from the raw data and handed on. It takes the place of
  // reduceOnly, which is not sent with it.
  expect(await edit('sell')).toEqual([true, { posSide: 'LONG', postOnly: true }]);
  next({ posSide: 'LONG' });
  // After a turn the old order's position is no longer meant, so neither posSide nor reduceOnly is
  // taken over.
  expect(await edit('buy')).toEqual([true, { postOnly: true }]);
  next({ posSide: 'both' });
  expect(await edit('sell', { hedged: false })).toEqual([false, { hedged: false, postOnly: true }]);
});

test('who may not see an order hears that before it is replaced', async () => {
  const { exchange, calls, call } = venueWith({
    cancelOrder: {},
    createOrder: record,
    fetchOrder: new PermissionDenied('no rights'),
  });
  exchange.has.createTriggerOrder = true;
  // The class of the error is kept for callers who catch by class, and the text says what the
  // failed look means for the edit.
  await expect(call('editOrder', '1', 'A/B', 'limit', 'sell', 1, 9)).rejects.toThrow(
    new PermissionDenied(
      'Exchange editOrder() places no new order: nothing confirms that 1 has no trigger: no rights',
    ),
  );
  // Missing rights do not change by asking again, so there is one look and no cancel.
  expect(calls.map(([operation]) => operation)).toEqual(['fetchOrder']);
});

test('an edit tells that the old order is gone, and refuses before that what cannot be had', async () => {
  const lost = venueWith({ cancelOrder: {}, createOrder: new InsufficientFunds('Exchange too little') });
  const edit = (call: typeof lost.call) => call('editOrder', 'id', 'A/B', 'limit', 'buy', 1, 9);
  // The caller has to learn that no order is left. The class and the whole text of the refusal are
  // kept behind that news.
  await expect(edit(lost.call)).rejects.toThrow(
    new InsufficientFunds(
      'Exchange editOrder() has cancelled the old order, and the new one was refused: Exchange too little',
    ),
  );
  const { exchange, call, calls } = venueWith({ cancelOrder: {}, createOrder: record });
  // The request for the new order is put together before the cancel, so an order that cannot be
  // built is refused while the old one still stands.
  (exchange as Dict).createOrderRequest = () => {
    throw new NotSupported('no stops');
  };
  await expect(edit(call)).rejects.toThrow('no stops');
  expect(calls).toEqual([]);
});

test('candles of other prices are candles with a parameter more', async () => {
  const { exchange, calls } = venueWith({ fetchOHLCV: [] });
  // The operation has to be switched on; fetchMarkOHLCV is not and is refused below, although
  // fetchOHLCV could serve it as well.
  exchange.has.fetchIndexOHLCV = true;
  await exchange.fetchIndexOHLCV('A/B', '1h', 5, 6, { a: 1 });
  expect(calls).toEqual([['fetchOHLCV', 'A/B', '1h', 5, 6, { price: 'index', a: 1 }]]);
  await expect(exchange.fetchMarkOHLCV('A/B')).rejects.toThrow(
    new NotSupported('Exchange fetchMarkOHLCV () is not supported yet'),
  );
});

test('a book has one level per price, the best first', async () => {
  const book = {
    bids: [
      [1, 1],
      [2, 1],
      [1, 2],
    ],
    asks: [
      [4, 1],
      [3, 0],
      [4, 1.5],
      [3.5, 1],
    ],
    nonce: 7,
  };
  // Amounts at one price are added up: the bids at 1 give 1 + 2 = 3, the asks at 4 give 1 + 1.5 =
  // 2.5. The ask at 3 has amount 0 and vanishes. Bids fall and asks rise, and other fields such as
  // nonce stay.
  expect(await venueWith({ fetchOrderBook: book }).call('fetchL2OrderBook', 'A/B')).toEqual({
    bids: [
      [2, 1],
      [1, 3],
    ],
    asks: [
      [3.5, 1],
      [4, 2.5],
    ],
    nonce: 7,
  });
});

test('a book is asked for again as often as the options say', async () => {
  const { exchange, calls } = venueWith({ fetchOrderBook: new ExchangeError('down') });
  await expect(exchange.fetchRestOrderBookSafe('A/B')).rejects.toThrow('down');
  // Without an option there are three tries, and then the last error is raised.
  expect(calls).toHaveLength(3);
  exchange.options.watchOrderBook = { maxRetries: 0 };
  // With 0 tries no request is made, and the result is undefined instead of an error.
  expect(await exchange.fetchRestOrderBookSafe('A/B')).toBeUndefined();
  expect(calls).toHaveLength(3);
});
