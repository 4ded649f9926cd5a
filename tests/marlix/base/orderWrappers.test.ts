/*
 * Checks that the convenience order methods come down to one createOrder or createOrderWs call
 * with the right terms. Desk replaces both with echoes that name the road taken, so nothing is
 * sent and the complete argument list can be compared. Whether a method is offered depends on the
 * has flags given to the constructor. The later groups cover market orders by cost and the readers
 * that take trigger, post-only and address values out of what a caller passes.
 */
import { describe, expect, test } from 'vitest';
import {
  ArgumentsRequired,
  ExchangeError,
  InvalidAddress,
  InvalidOrder,
  NotSupported,
} from '../../../marlix/base/errors.ts';
import { Exchange } from '../../../marlix/base/exchange.ts';
import type { Dict, Market } from '../../../marlix/base/records.ts';

/** Shows what would be ordered: by REST or over the streaming connection. */
class Desk extends Exchange {
  /**
   * These are instance fields, which are set after the base constructor has run, so they replace
   * whatever it left under these names.
   */
  override createOrder = async (...order: unknown[]): Promise<any> => ['rest', ...order];
  override createOrderWs = async (...order: unknown[]): Promise<any> => ['ws', ...order];
}

/**
 * Calling through the object keeps this bound to the exchange, which a method taken out first
 * would lose.
 */
const call = (exchange: Exchange, operation: string, values: unknown[]) =>
  (exchange as Dict)[operation](...values);
/**
 * Switches on just the named operations; without names the desk declares no offer of its own.
 */
const deskWith = (...operations: string[]) =>
  new Desk({ has: Object.fromEntries(operations.map((operation) => [operation, true])) });

/**
 * Symbol, type, side, amount and price, in the order createOrder takes them.
 */
const order = ['X', 'limit', 'buy', 1, 9];
const none = undefined;
const extra = { a: 1 };

// A market order has no price, but its place is still filled with undefined so that params stay
// the sixth term. Params left out by the caller arrive as an empty object.
test.each<[string, unknown[], unknown[]]>([
  ['createLimitOrder', ['X', 'sell', 1, 9, extra], ['X', 'limit', 'sell', 1, 9, extra]],
  ['createMarketOrder', ['X', 'sell', 1], ['X', 'market', 'sell', 1, none, {}]],
  ['createLimitBuyOrder', ['X', 1, 9, extra], ['X', 'limit', 'buy', 1, 9, extra]],
  ['createLimitSellOrder', ['X', 1, 9, extra], ['X', 'limit', 'sell', 1, 9, extra]],
  ['createMarketBuyOrder', ['X', 1, extra], ['X', 'market', 'buy', 1, none, extra]],
  ['createMarketSellOrder', ['X', 1, extra], ['X', 'market', 'sell', 1, none, extra]],
])('%s is a plain order, on both roads', async (operation, values, expected) => {
  // The desk declares no offers, so these short forms must work without a flag.
  expect(await call(deskWith(), operation, values)).toEqual(['rest', ...expected]);
  expect(await call(deskWith(), `${operation}Ws`, values)).toEqual(['ws', ...expected]);
});

const attached = {
  ...extra,
  takeProfit: { triggerPrice: 12, type: 'limit', price: 12.5 },
  stopLoss: { triggerPrice: 7, amount: 2 },
};
/**
 * The flat names are the caller's form of the nested objects above. takeProfitLimitPrice '12.5'
 * turns into the number 12.5 under takeProfit.price, and the trigger prices 12 and 7 come from the
 * positional arguments. The flat names must not remain beside the nested ones.
 */
const details = { takeProfitType: 'limit', takeProfitLimitPrice: '12.5', stopLossAmount: 2, ...extra };

// The additional price moves from its position into a named parameter, so the 8 in
// createStopMarketOrder becomes stopPrice and not the price of the order.
test.each<[string, unknown[], unknown[]]>([
  ['createPostOnlyOrder', [...order, extra], [...order, { a: 1, postOnly: true }]],
  ['createReduceOnlyOrder', [...order, extra], [...order, { a: 1, reduceOnly: true }]],
  ['createStopOrder', [...order, 8, extra], [...order, { a: 1, stopPrice: 8 }]],
  ['createStopLimitOrder', ['X', 'buy', 1, 9, 8, extra], [...order, { a: 1, stopPrice: 8 }]],
  ['createStopMarketOrder', ['X', 'buy', 1, 8], ['X', 'market', 'buy', 1, none, { stopPrice: 8 }]],
  ['createTriggerOrder', [...order, 8, extra], [...order, { a: 1, triggerPrice: 8 }]],
  ['createStopLossOrder', [...order, 8], [...order, { stopLossPrice: 8 }]],
  ['createTakeProfitOrder', [...order, 8], [...order, { takeProfitPrice: 8 }]],
  ['createTrailingAmountOrder', [...order, 2], [...order, { trailingAmount: 2 }]],
  [
    'createTrailingPercentOrder',
    [...order, 2, 8],
    [...order, { trailingPercent: 2, trailingTriggerPrice: 8 }],
  ],
  ['createOrderWithTakeProfitAndStopLoss', [...order, 12, 7, details], [...order, attached]],
])(
  '%s is an order with more parameters, where the exchange offers it',
  async (operation, values, expected) => {
    // Each road needs its own flag: the desk is built with the exact name under test, and the
    // error for a desk without it repeats that name.
    for (const [name, road] of [
      [operation, 'rest'],
      [`${operation}Ws`, 'ws'],
    ] as const) {
      expect(await call(deskWith(name), name, values)).toEqual([road, ...expected]);
      await expect(call(deskWith(), name, values)).rejects.toThrow(
        new NotSupported(`Exchange ${name}() is not supported yet`),
      );
    }
  },
);

// The texts are compared as written, including how the operation is spelled, so a change of
// wording shows up here.
test.each([
  ['createStopOrder', order, 'create_stop_order() requires a stopPrice argument'],
  ['createStopOrderWs', order, 'createStopOrderWs() requires a stopPrice argument'],
  ['createStopLimitOrder', ['X', 'buy', 1, 9], 'createStopLimitOrder() requires a triggerPrice argument'],
  ['createStopMarketOrder', ['X', 'buy', 1], 'createStopMarketOrder() requires a triggerPrice argument'],
  ['createTriggerOrder', order, 'createTriggerOrder() requires a triggerPrice argument'],
  ['createTrailingAmountOrderWs', order, 'createTrailingAmountOrderWs() requires a trailingAmount argument'],
  [
    'createOrderWithTakeProfitAndStopLossWs',
    order,
    'createOrderWithTakeProfitAndStopLoss() requires either a takeProfit or stopLoss argument',
  ],
])('%s without its price never becomes a plain order', async (operation, values, text) => {
  // The operation is offered here, which leaves the missing price as the only reason to fail.
  await expect(call(deskWith(operation), operation, values)).rejects.toThrow(
    new ArgumentsRequired(`Exchange ${text}`),
  );
});

// With both faults at once the error shows which check runs first: the offer for createStopOrder,
// the price for createTriggerOrder.
test.each([
  ['createStopOrder', NotSupported],
  ['createTriggerOrder', ArgumentsRequired],
])('%s without price and offer fails with %o', async (operation, expected) => {
  await expect(call(deskWith(), operation, order)).rejects.toThrow(expected);
});

describe('market orders by cost', () => {
  const bothSides = ['createMarketBuyOrderWithCost', 'createMarketSellOrderWithCost'];

  test('go through the form for their side', async () => {
    const desk = deskWith(...bothSides);
    // Only the sell form is replaced, so a sale shows the hand-over to the form for its side,
    // while a purchase runs through the base form to createOrder.
    desk.createMarketSellOrderWithCost = async (...values: unknown[]): Promise<any> => ['own', ...values];
    for (const side of ['buy', 'BUY']) {
      const buy = await desk.createMarketOrderWithCost('X', side, 100, extra);
      // The cost of 100 travels as the amount with a price of 1, so amount times price is still
      // 100.
      expect(buy).toEqual(['rest', 'X', 'market', 'buy', 100, 1, extra]);
    }
    expect(await desk.createMarketOrderWithCost('X', 'sell', 100)).toEqual(['own', 'X', 100, {}]);
    await expect(desk.createMarketOrderWithCost('X', 'purchase', 100)).rejects.toThrow(ArgumentsRequired);
  });

  test('are refused where the cost would pass for an amount', async () => {
    // The general form is offered, but a sale also needs the sell form. Without it, 100 would be
    // read as 100 units to sell instead of a cost.
    const desk = deskWith('createMarketOrderWithCost', 'createMarketBuyOrderWithCost');
    await expect(desk.createMarketOrderWithCost('X', 'sell', 100)).rejects.toThrow(NotSupported);
    await expect(deskWith().createMarketBuyOrderWithCost('X', 100)).rejects.toThrow(NotSupported);
    // This option permits the buy form without a has flag.
    const priced = new Desk({ options: { createMarketBuyOrderRequiresPrice: true } });
    expect(await priced.createMarketBuyOrderWithCost('X', 100)).toContain(100);
  });
});

describe('order parameters', () => {
  const desk = new Desk();
  // A price step of 0.1 is what turns 1.26 into 1.3 and 2.34 into 2.3 below.
  desk.setMarkets([{ id: 'x', symbol: 'X', precision: { price: 0.1 } } as unknown as Market]);

  const readPriceType = (params: Dict, field = 'source') =>
    desk.handleTriggerPriceType('createOrder', params, field, { last: 'LAST', mark: 'MARK' });

  test('trigger prices come at the precision of the market', () => {
    const params = { stopPrice: '1.26', takeProfitPrice: 2.34, a: 1 };
    expect(desk.handleTriggerPricesAndParams('X', params)).toEqual(['1.3', none, '2.3', extra]);
    // With false the caller gets the very same params object back, trigger names included.
    expect(desk.handleTriggerPricesAndParams('X', params, false)[3]).toBe(params);
    expect(() => desk.handleTriggerPricesAndParams('X', { triggerPrice: 'abc' })).toThrow(ExchangeError);
  });

  test('a trigger needs a direction, unless the exchange has a word of its own', () => {
    expect(desk.handleTriggerDirectionAndParams({ triggerDirection: 'above', a: 1 })).toEqual([
      'ascending',
      extra,
    ]);
    // A field of the exchange's own, given as one name or a list of names, excuses the missing
    // direction and stays in params for the request.
    expect(desk.handleTriggerDirectionAndParams({ rule: 2 }, 'rule')).toEqual([none, { rule: 2 }]);
    expect(desk.handleTriggerDirectionAndParams({ rule: 2 }, ['way', 'rule'])).toEqual([none, { rule: 2 }]);
    // Every plain object inherits a constructor, so a careless lookup in a table of directions
    // would find something under this word.
    expect(() => desk.handleTriggerDirectionAndParams({ triggerDirection: 'constructor' })).toThrow(
      ArgumentsRequired,
    );
    expect(desk.isTriggerOrder({ stop: true, a: 1 })).toEqual([true, extra]);
    // One of the two flags is enough, and both are removed from params, also when they are false.
    expect(desk.isTriggerOrder({ stop: true, trigger: false })).toEqual([true, {}]);
    expect(desk.isTriggerOrder({ stop: false })).toEqual([false, {}]);
  });

  test('a trigger watches the price that the caller names, in the words of the exchange', () => {
    expect(readPriceType({ triggerPriceType: 'mark', a: 1 })).toEqual(['MARK', extra]);
    // The exchange's own field wins over the unified one, and both are taken out of params.
    expect(readPriceType({ triggerPriceType: 'mark', source: 'OTHER' })).toEqual(['OTHER', {}]);
    // Here both names are the same field, so a word that is already the exchange's passes
    // unchanged.
    expect(readPriceType({ triggerPriceType: 'LAST' }, 'triggerPriceType')).toEqual(['LAST', {}]);
    expect(readPriceType({ a: 1 })).toEqual([none, extra]);
    expect(() => readPriceType({ triggerPriceType: 'index' })).toThrow(NotSupported);
  });

  // The columns after the title are whether it is a market order, the exchange's own post-only
  // flag, the params and the result. A flag or time in force that means post-only is used up,
  // while GTC and IOC stay for the request.
  test.each<[string, boolean, unknown, Dict, [boolean, Dict]]>([
    ['the flag', false, none, { postOnly: true, a: 1 }, [true, extra]],
    ['the time in force', false, none, { timeInForce: 'po', a: 1 }, [true, extra]],
    ['the word of the exchange', false, true, { timeInForce: 'GTC' }, [true, { timeInForce: 'GTC' }]],
    ['nothing', true, false, { timeInForce: 'IOC' }, [false, { timeInForce: 'IOC' }]],
  ])('post-only is read from %s', (_, isMarketOrder, own, params, expected) => {
    expect(desk.handlePostOnly(isMarketOrder, own, params)).toEqual(expected);
    expect(desk.isPostOnly(isMarketOrder, own, params)).toBe(expected[0]);
  });

  test('post-only orders must be able to wait', () => {
    for (const timeInForce of ['ioc', 'FOK']) {
      // Both times in force end an order at once, which contradicts waiting in the book. The
      // message shows them in capitals however they were written.
      expect(() => desk.handlePostOnly(false, none, { postOnly: true, timeInForce })).toThrow(
        new InvalidOrder(
          `Exchange postOnly orders cannot have timeInForce equal to ${timeInForce.toUpperCase()}`,
        ),
      );
    }
    expect(() => desk.isPostOnly(true, none, { post_only: true })).toThrow(
      new InvalidOrder('Exchange market orders cannot be postOnly'),
    );
  });

  // Besides a missing address, this covers a single character, one character repeated and a text
  // with a space inside.
  test.each([undefined, '', 'a', '0000', 'bc1 qxy'])('%j is no address to send money to', (address) => {
    expect(() => desk.checkAddress(address)).toThrow(InvalidAddress);
    expect(desk.checkAddress('bc1qxy')).toBe('bc1qxy');
  });
});
