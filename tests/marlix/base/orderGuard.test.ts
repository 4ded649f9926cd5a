/*
 * Pins down the checks between a caller and the order methods of an adapter. The adapter methods
 * here return their own arguments, so a test sees either the cleaned terms or the error that
 * stopped the call. The first tables run against an adapter with declared order rules, and a later
 * test shows what changes when nothing is declared. The remaining tests call the helpers for
 * parameters, triggers, batches and signed quantities directly.
 */
import { expect, test } from 'vitest';
import {
  ArgumentsRequired,
  BadRequest,
  InvalidOrder,
  NotSupported,
  OrderNotFound,
} from '../../../marlix/base/errors.ts';
import { Exchange } from '../../../marlix/base/exchange.ts';
import type { OrderRules } from '../../../marlix/base/exchange/calls/orderParameters.ts';
import type { Dict, Market } from '../../../marlix/base/records.ts';
import { withoutMarks } from '../harness.ts';

/** Answers with what an adapter gets to see. */
class venue extends Exchange {
  override parseOrder(raw: Dict) {
    // An entry with an error becomes a rejected order instead of an exception, which lets the
    // batch test below keep it in the list.
    return raw.error ? this.rejectedOrder(raw) : this.safeOrder(raw);
  }
}
// The echoes are put on the prototype, so they are in place before an instance is built and
// subvenue inherits them. The array they return is what the last column of the first table
// describes.
for (const name of [
  'createOrder',
  'createOrders',
  'editOrder',
  'cancelOrder',
  'cancelOrders',
  'cancelAllOrders',
]) {
  for (const twin of [name, `${name}Ws`])
    (venue.prototype as Dict)[twin] = async (...terms: unknown[]) => terms;
}
(venue.prototype as Dict).cancelOrdersForSymbols = async (...terms: unknown[]) => terms;

class subvenue extends venue {
  override describe() {
    // An empty side is accepted only when close is set. The id parameters may replace the id
    // argument of the method they are listed under: link works for cancelOrder and its Ws twin,
    // but not for cancelOrders.
    const orderRules: OrderRules = {
      types: ['limit', 'market', 'stop_limit'],
      sidelessWith: ['close'],
      idParameters: { cancelOrder: ['clientOrderId', 'link'], cancelOrders: ['clientOrderIds'] },
    };
    return { ...super.describe(), orderRules };
  }
}

/**
 * The type passes although the rules spell it in lower case. The expected entries keep its
 * capitals, while the side comes out as 'sell'.
 */
const order = { symbol: 'A/B', type: 'STOP_LIMIT', side: 'SELL', amount: 1 };

// Columns are the operation, the caller's arguments and what the adapter receives. Batch
// parameters that belong to an order move into the entries, where an entry's own value wins:
// shared leverage 2 becomes 3 for the entry that asks for 3, but its empty marginMode gives way to
// 'cross'. The null hedged vanishes and deadline stays with the batch. A market type is removed
// only if it agrees with the symbol, as 'swap' does with A/B:B. In a batch of A/B and A/B:B,
// 'spot' fits just one symbol, so it stays in both places.
test.each<[string, unknown[], unknown[]]>([
  ['createOrder', ['A/B', 'LIMIT', 'Sell', 1, 2], ['A/B', 'limit', 'sell', 1, 2, {}]],
  [
    'createOrderWs',
    ['A/B', 'Market', '', 0, 2, { close: true }],
    ['A/B', 'market', '', 0, 2, { close: true }],
  ],
  ['createOrders', [[order]], [[{ ...order, side: 'sell', params: {} }], {}]],
  [
    'createOrders',
    [[{ ...order, params: { marginMode: undefined, test: false } }]],
    [[{ ...order, side: 'sell', params: { test: false } }], {}],
  ],
  [
    'createOrdersWs',
    [
      [order, { ...order, params: { leverage: 3, marginMode: '' } }],
      { marginMode: 'cross', leverage: 2, hedged: null, deadline: 5 },
    ],
    [
      [
        { ...order, side: 'sell', params: { marginMode: 'cross', leverage: 2 } },
        { ...order, side: 'sell', params: { marginMode: 'cross', leverage: 3 } },
      ],
      { deadline: 5 },
    ],
  ],
  ...[
    ['A/B', 'spot'],
    ['A/B:B', 'swap'],
    ['A/B:B', 'linear'],
    ['A/B:A-301227', 'future'],
    ['A/B:B-301227-9-C', 'option'],
  ].map(([symbol, type]): [string, unknown[], unknown[]] => [
    'createOrder',
    [symbol, 'limit', 'buy', 1, 2, { type, own: 3 }],
    [symbol, 'limit', 'buy', 1, 2, { own: 3 }],
  ]),
  ...[
    ['A/B', 'margin'],
    ['A/B', 'swap'],
    ['A/B:B', 'future'],
    ['A/B:B', 'inverse'],
    ['AB', 'spot'],
    ['A/B:B', false],
  ].map(([symbol, type]): [string, unknown[], unknown[]] => [
    'editOrder',
    ['X', symbol, 'limit', 'buy', 1, 2, { type }],
    ['X', symbol, 'limit', 'buy', 1, 2, { type }],
  ]),
  [
    'createOrders',
    [
      [
        { ...order, params: { type: 'spot' } },
        { ...order, symbol: 'C/B' },
      ],
      { type: 'spot' },
    ],
    [
      [
        { ...order, side: 'sell', params: {} },
        { ...order, side: 'sell', symbol: 'C/B' },
      ],
      {},
    ],
  ],
  [
    'createOrders',
    [
      [
        { ...order, params: { type: 'spot' } },
        { ...order, symbol: 'A/B:B' },
      ],
      { type: 'spot' },
    ],
    [
      [
        { ...order, side: 'sell', params: { type: 'spot' } },
        { ...order, side: 'sell', symbol: 'A/B:B' },
      ],
      { type: 'spot' },
    ],
  ],
  ['editOrder', ['X', 'A/B', 'Market', 'BUY', 1], ['X', 'A/B', 'market', 'buy', 1, undefined, {}]],
  ['createOrder', ['A/B', 'limit', 'buy', 1, ''], ['A/B', 'limit', 'buy', 1, undefined, {}]],
  [
    'createOrders',
    [[{ ...order, price: '' }]],
    [[{ ...order, side: 'sell', price: undefined, params: {} }], {}],
  ],
  ['editOrder', ['X', 'A/B', 'limit', 'buy', '', ''], ['X', 'A/B', 'limit', 'buy', undefined, undefined, {}]],
  ['editOrder', ['X', 'A/B', undefined, '', 1], ['X', 'A/B', undefined, undefined, 1, undefined, {}]],
  ['cancelOrder', [7, 'A/B', { clientOrderId: '', stop: true }], [7, 'A/B', { stop: true }]],
  ['cancelOrderWs', [undefined, 'A/B', { link: 'c1' }], ['', 'A/B', { link: 'c1' }]],
  ['cancelOrders', ['1,2', 'A/B', { clientOrderIds: [] }], [['1', '2'], 'A/B', {}]],
  ['cancelOrders', [undefined, 'A/B', { clientOrderIds: ['c1'] }], [[], 'A/B', { clientOrderIds: ['c1'] }]],
])('adapters get plain arguments: %s %j', async (operation, given, plain) => {
  const terms: unknown[] = await (new subvenue() as Dict)[operation](...given);
  // toEqual treats an undefined property as absent, but an undefined term still counts towards the
  // length of the list, so the position of params is checked too.
  expect(terms.map(withoutMarks)).toEqual(plain);
});

// Near misses of the accepted rows above. With close: false an empty side is missing again, a
// blank client id does not replace an id, and a list of ids does not excuse an undefined client id
// beside it. A stop loss for 1 of an order of 2 is refused as unsupported. No id parameters are
// declared for cancelOrdersForSymbols, so the entry with only a clientOrderId fails.
test.each<[string, unknown[], typeof ArgumentsRequired]>([
  ['createOrder', ['A/B', 'market', 'sell'], ArgumentsRequired],
  ['createOrder', ['A/B', 'limit', 'short', 1, 2], ArgumentsRequired],
  ['createOrder', ['A/B', 'limit', '', 1, 2], ArgumentsRequired],
  ['createOrderWs', ['A/B', 'market', '', 1, 2, { close: false }], ArgumentsRequired],
  ['createOrder', ['A/B', undefined, 'buy', 1, 2], ArgumentsRequired],
  ['createOrder', ['A/B', 'limt', 'buy', 1, 2], NotSupported],
  ['createOrder', ['A/B', 'limit', 'buy', -1, 2], InvalidOrder],
  ['createOrder', ['A/B', 'limit', 'buy', 1, Number.NaN], InvalidOrder],
  ['createOrder', ['A/B', 'market', 'sell', 1, undefined, { trailingAmount: Number.NaN }], InvalidOrder],
  ['createOrder', ['A/B', 'limit', 'buy', 2, 9, { stopLoss: { triggerPrice: 7, amount: 1 } }], NotSupported],
  ['createOrdersWs', [[{ ...order, side: undefined }]], ArgumentsRequired],
  ['cancelAllOrders', ['A/B', { stop: true }], NotSupported],
  ['cancelOrder', [''], ArgumentsRequired],
  ['cancelOrder', ['..'], ArgumentsRequired],
  ['cancelOrderWs', [null, 'A/B', { clientOrderId: ' ' }], ArgumentsRequired],
  ['cancelOrders', [[], 'A/B', { link: 'c1' }], ArgumentsRequired],
  ['cancelOrdersWs', [['1', '']], ArgumentsRequired],
  ['cancelOrders', [['1'], 'A/B', { clientOrderIds: [undefined] }], ArgumentsRequired],
  ['cancelOrdersForSymbols', [[{ id: '1' }, { clientOrderId: 'c1' }]], ArgumentsRequired],
])('%s %j is refused', async (operation, given, Refusal) => {
  // The refusal has to arrive as a rejected promise; a synchronous throw would escape before
  // expect could receive it.
  await expect((new subvenue() as Dict)[operation](...given)).rejects.toThrow(Refusal);
});

test('an adapter that declares nothing gets neither own types nor a cancel by a client id that it may not read', async () => {
  // The same STOP_LIMIT order passes in subvenue, which declares that type.
  await expect(new venue().createOrders([order])).rejects.toThrow(NotSupported);
  await expect(new venue().cancelOrderWithClientOrderId('c1')).rejects.toThrow(ArgumentsRequired);
});

/**
 * The names after params are those the exchange reads itself; the result is the parameters that
 * are left to pass on.
 */
const unread = (params: Dict, ...known: string[]) =>
  new venue().refuseUnreadParameters('createOrder', params, ...known);

test('unread terms are refused, unless they ask for nothing or the exchange knows their names', () => {
  // Here the terms hold values that ask for nothing: the usual time in force, flags that are off
  // and an undefined trigger.
  const idle = { timeInForce: 'gtc', postOnly: false, reduceOnly: false, triggerPrice: undefined };
  // The idle terms are removed, while own stays because it is not one of the guarded names.
  // toStrictEqual matters here: a leftover triggerPrice holding undefined would fail the test.
  expect(unread({ ...idle, own: false })).toStrictEqual({ own: false });
  expect(unread({ ...idle, reduceOnly: true }, 'reduceOnly', 'postOnly')).toStrictEqual({
    postOnly: false,
    reduceOnly: true,
  });
  // A trigger price of 0 counts as a request although it is falsy, so the check cannot rest on
  // truthiness.
  for (const params of [{ timeInForce: 'IOC' }, { postOnly: true }, { cost: 5 }, { triggerPrice: 0 }]) {
    expect(() => unread(params, 'reduceOnly')).toThrow(NotSupported);
  }
});

test('one trigger may come under both its names, but not beside another', () => {
  const exchange = new venue();
  // Both names hold the same value, so this is one trigger, and the undefined stop loss does not
  // count as a second.
  const oneTrigger = { triggerPrice: 1, stopPrice: 1, stopLossPrice: undefined };
  expect(() => exchange.refuseSeveralTriggers('createOrder', oneTrigger)).not.toThrow();
  const bothExits = { stopLossPrice: 1, takeProfitPrice: 2 };
  expect(() => exchange.refuseSeveralTriggers('createOrder', bothExits)).toThrow(NotSupported);
});

test('a batch has one market, under whichever name, and keeps its refused entries', () => {
  const exchange = new venue();
  exchange.setMarkets(
    ['A', 'C'].map((baseId) => exchange.buildMarket({ id: `${baseId}B`, baseId, quoteId: 'B' })),
  );
  // Runs bare symbols through the batch check and returns the one market they share.
  const batch = (...symbols: string[]): Market =>
    exchange.marketOfBatch(
      'createOrders',
      symbols.map((symbol) => ({ symbol })),
    );
  expect(() => batch('A/B', 'C/B')).toThrow(BadRequest);
  expect(() => batch()).toThrow(ArgumentsRequired);
  // The refused entry has neither id nor symbol. It takes the symbol of the batch market and
  // stays, while order 2 is filtered out because it names C/B. The batch itself mixes the symbol
  // A/B with the market id AB, which lead to the same market.
  const answer = [{ id: '1', symbol: 'A/B' }, { error: 'too small' }, { id: '2', symbol: 'C/B' }];
  expect(exchange.parseOrders(answer, batch('A/B', 'AB'))).toMatchObject([
    { id: '1' },
    { status: 'rejected', symbol: 'A/B', info: { error: 'too small' } },
  ]);
});

test('a cancel of all markets takes no symbol, and an answer without an order is none', () => {
  const exchange = new venue();
  expect(() => exchange.refuseCancelBySymbol('cancelAllOrders', undefined)).not.toThrow();
  expect(() => exchange.refuseCancelBySymbol('cancelAllOrders', 'A/B')).toThrow(NotSupported);
  // No answer, an empty answer and an empty id mean the same: there is no order.
  for (const raw of [undefined, {}, { id: '' }])
    expect(() => exchange.parseFoundOrder(raw)).toThrow(OrderNotFound);
});

// The sign gives the side and is cut off the size, whose text keeps its digits, so '-0.50' becomes
// '0.50'. Zero has a size but no side, even with a minus, and an unreadable text has neither.
test.each([
  ['-0.50', 'sell', 'short', '0.50'],
  ['+3', 'buy', 'long', '3'],
  ['-0', undefined, undefined, '0'],
  ['', undefined, undefined, undefined],
  ['n/a', undefined, undefined, undefined],
])('the signed quantity "%s"', (signed, side, held, size) => {
  const exchange: Dict = new venue();
  expect([...exchange.sideAndSize(signed), ...exchange.positionSideAndSize(signed)]).toEqual([
    side,
    size,
    held,
    size,
  ]);
});
