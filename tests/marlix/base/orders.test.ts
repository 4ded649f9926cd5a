/*
 * Checks how incomplete orders, trades and fees are filled in and brought into one form. Shop
 * translates the short raw keys and leaves the derivation to safeTrade and safeOrder, which is
 * where the expected numbers come from. The tests share one instance, and the fee estimates
 * replace its markets before they calculate. The last test covers the checks that an order passes
 * before it is sent.
 */
import { expect, test } from 'vitest';
import { ArgumentsRequired, ExchangeError } from '../../../marlix/base/errors.ts';
import { Exchange } from '../../../marlix/base/exchange.ts';
import type { Dict, Market, Trade } from '../../../marlix/base/records.ts';

class Shop extends Exchange {
  override parseTrade(raw: Dict, market?: Market) {
    const trade = {
      info: raw,
      id: raw.i,
      timestamp: raw.t,
      side: raw.s,
      amount: raw.q,
      cost: raw.c,
      fee: raw.f,
    };
    // The fills name no order, so they all get O1, which is how an order built from them finds its
    // id.
    return this.safeTrade({ symbol: market?.symbol, order: 'O1', ...trade }, market);
  }

  override parseOrder(raw: Dict, market?: Market) {
    // The raw fields come last, so a symbol of their own replaces A/B; the listing test needs this
    // to filter out C/D.
    return this.safeOrder({ info: raw, symbol: 'A/B', ...raw }, market);
  }
}

/**
 * Only IOC has a translation, so another time in force is refused. The pattern tells by the id
 * alone that an unlisted market traded contracts.
 */
const shop = new Shop({ options: { timeInForce: { IOC: 'immediate' } }, contractName: /^PERP-/ });
/**
 * The newer fill comes first on purpose, so that sorting by time becomes visible.
 */
const fills = [
  { i: '2', t: 2000, s: 'buy', q: '2', c: '210', f: { currency: 'USDT', cost: '0.2' } },
  { i: '1', t: 1000, s: 'buy', q: '1', c: '100', f: { currency: 'USDT', cost: '0.1' } },
];
const linear = { symbol: 'A/B:B', contractSize: 0.1, linear: true } as Market;
const inverse = { symbol: 'A/B:A', contractSize: 10, inverse: true } as Market;
/**
 * Stands for a market known only by its id, with no contract size to calculate with.
 */
const unlisted = (marketId: string) => ({ symbol: marketId, marketId }) as unknown as Market;

// Linear cost is filled × average × contract size: 2 × 50 × 0.1 = 10. Inverse cost divides by the
// price: 100 × 10 / 20000 = 0.05, and the average is found the other way round. An inverse option
// is multiplied again: 2 × 0.05 × 10 = 1. If the id looks like a contract but the size is unknown,
// cost and average stay undefined rather than wrong by that factor; only with nothing filled is
// the cost surely 0.
test.each<[string, Dict, Dict, Market?]>([
  ['what remains', { amount: '10', filled: '4' }, { remaining: 6 }],
  ['the amount of a closed order', { filled: '5', status: 'closed' }, { amount: 5, remaining: 0 }],
  ['what was filled', { amount: '10', remaining: '4', status: 'open' }, { filled: 6 }],
  [
    'nothing from an amount alone',
    { amount: '10', status: 'open' },
    { filled: undefined, remaining: undefined },
  ],
  ['nothing from empty texts', { amount: '10', filled: '', remaining: '' }, { filled: undefined }],
  ['the cost of contracts', { filled: '2', average: '50' }, { cost: 10 }, linear],
  ['the cost of inverse contracts', { filled: '100', average: '20000' }, { cost: 0.05 }, inverse],
  [
    'the cost of an inverse option',
    { filled: '2', average: '0.05' },
    { cost: 1 },
    { ...inverse, option: true },
  ],
  [
    'the cost of a pair that is no longer listed',
    { filled: '2', average: '50' },
    { cost: 100 },
    unlisted('A-B'),
  ],
  [
    'no cost of contracts whose size nobody knows any more',
    { filled: '2', average: '50' },
    { cost: undefined },
    unlisted('PERP-A'),
  ],
  [
    'no cost of such contracts where nothing is filled',
    { filled: '0', price: '50' },
    { cost: 0 },
    unlisted('PERP-A'),
  ],
  [
    'no average from what such contracts have cost',
    { filled: '2', cost: '10' },
    { cost: 10, average: undefined },
    unlisted('PERP-A'),
  ],
  ['the average of inverse contracts', { filled: '100', cost: '0.05' }, { average: 20000 }, inverse],
  [
    'the price of a market order',
    { type: 'market', price: '0', average: '7' },
    { price: 7, timeInForce: 'IOC' },
  ],
  ['no price of a limit order', { type: 'limit', price: '0', average: '7' }, { price: undefined }],
  [
    'no time in force of a trigger order',
    { type: 'market', triggerPrice: '9' },
    { timeInForce: undefined, stopPrice: 9 },
  ],
  ['post-only as a time in force', { type: 'limit', postOnly: true }, { timeInForce: 'PO' }],
  ['post-only from the time in force', { timeInForce: 'PO' }, { postOnly: true }],
  ['the list of fees', { fee: { cost: '1', currency: 'USDT' } }, { fees: [{ cost: 1, currency: 'USDT' }] }],
])('an order gets %s', (_, order, expected, market) => {
  // Only the listed fields are compared. A price of '0' means no price: a market order takes its
  // average of 7 instead, while a limit order is left without one.
  expect(shop.safeOrder(order, market)).toMatchObject(expected);
});

test('an order is completed from its trades', () => {
  const order = shop.safeOrder({ info: {}, trades: fills, extra: 1 });
  // The fills add up to 1 + 2 = 3 for 100 + 210 = 310, so the average is 310 / 3.
  expect(order).toMatchObject({ id: 'O1', side: 'buy', filled: 3, cost: 310, average: 103.33333333333333 });
  // The fee must be exactly 0.3; adding 0.1 and 0.2 as binary floats would give
  // 0.30000000000000004.
  expect(order).toMatchObject({ lastTradeTimestamp: 2000, extra: 1, fee: { currency: 'USDT', cost: 0.3 } });
  expect(order.trades.map(({ id, amount }) => [id, amount])).toEqual([
    ['1', 1],
    ['2', 2],
  ]);
});

test('the fees that the order itself reports are not counted again from its trades', () => {
  // The fills carry the same 0.3 in fees, so counting both sources would double it to 0.6.
  const fees = [{ currency: 'USDT', cost: '0.3' }];
  const reported = { info: {}, filled: '3', cost: '310', fees, trades: fills };
  const order = shop.safeOrder(reported);
  expect(order.fees).toEqual([{ currency: 'USDT', cost: 0.3 }]);
  // A finished order may be passed through again without changing.
  expect(shop.safeOrder(order)).toEqual(order);
});

test('orders are listed by time, also from a dictionary by id', () => {
  // A key becomes the id only where the record has none, so Y keeps 'own'. Z belongs to another
  // symbol and drops out, and the last argument adds the type to what remains.
  const raw = { X: { timestamp: 2 }, Y: { timestamp: 1, id: 'own' }, Z: { timestamp: 3, symbol: 'C/D' } };
  const orders = shop.parseOrders(raw, { symbol: 'A/B' } as Market, undefined, undefined, { type: 'limit' });
  expect(orders.map(({ id, type }) => [id, type])).toEqual([
    ['own', 'limit'],
    ['X', 'limit'],
  ]);
});

test('fees of one currency and rate are added up', () => {
  // Only entries with the same currency and rate merge: 1 + 2 = 3 at 0.001, while 5 at 0.002 stays
  // apart. Fees without a currency cannot be known to match and are kept separately, and EUR has
  // no cost to add.
  const fees = [
    { currency: 'USDT', cost: '1', rate: '0.001' },
    { currency: 'BNB', cost: '0.1' },
    { currency: 'USDT', cost: '2', rate: '0.001' },
    { currency: 'USDT', cost: '5', rate: '0.002' },
    { cost: '7' },
    { cost: '8' },
    { currency: 'EUR' },
  ];
  expect(shop.reduceFeesByCurrency(fees)).toEqual([
    { currency: 'USDT', cost: '3', rate: '0.001' },
    { currency: 'USDT', cost: '5', rate: '0.002' },
    { currency: 'BNB', cost: '0.1' },
    { cost: '7' },
    { cost: '8' },
  ]);
});

test('a trade gets its cost and its fees in both forms', () => {
  const market = { contractSize: 100, inverse: true } as Market;
  const fee = { currency: 'BTC', cost: '0.001' };
  // The inverse cost is 3 × 100 / 20000 = 0.015. The empty fees list does not hide the single fee,
  // which is copied into it.
  const trade = shop.safeTrade({ info: {}, price: '20000', amount: '3', fee, fees: [] }, market);
  expect(trade).toMatchObject({
    cost: 0.015,
    fee: { cost: 0.001 },
    fees: [{ currency: 'BTC', cost: 0.001 }],
  });
  expect(shop.safeTrade({ price: '2', amount: '0.1' })).toMatchObject({ cost: 0.2, fee: {}, fees: [] });
});

test('the first of repeated trades stays', () => {
  // The second 'a' goes although its content differs, because the id decides. Without ids the time
  // and the other terms are compared, so buy and sell at the same time are two trades. Entries
  // with neither id nor time are both kept.
  const trades = [
    { id: 'a', price: 1 },
    { id: 'a' },
    { timestamp: 1, side: 'buy' },
    { timestamp: 1, side: 'sell' },
  ];
  const unknown = [{ price: 1 }, { price: 1 }];
  const list = [...trades, { timestamp: 1, side: 'buy' }, ...unknown] as Trade[];
  expect(shop.removeRepeatedTradesFromArray(list)).toEqual([trades[0], trades[2], trades[3], ...unknown]);
  // The amount is written out without an exponent, and the undefined term is left out of the id.
  expect(shop.createMarlixTradeId(5, 'buy', 1e-7, undefined, 'taker')).toBe('5-buy-0.0000001-taker');
});

const spot = { base: 'A', quote: 'B', spot: true, taker: 0.001, maker: 0.0005 };
// Amount 2 at price 10 is worth 20, so 0.001 of it is 0.02 in the quote currency, or 0.002 of the
// base amount. The contract size enters too: 2 × 10 × 0.1 × 0.001 for linear and 2 × 10 / 10 ×
// 0.001 for inverse contracts both give 0.002, in the settlement currency.
test.each<[string, Dict, string, Dict]>([
  ['on the quote amount', spot, 'buy', { type: 'taker', currency: 'B', rate: 0.001, cost: 0.02 }],
  ['on the base amount', { ...spot, feeSide: 'base' }, 'buy', { currency: 'A', cost: 0.002 }],
  ['on what a sale gives', { ...spot, feeSide: 'get' }, 'sell', { currency: 'B', cost: 0.02 }],
  ['on what a purchase gives', { ...spot, feeSide: 'get' }, 'buy', { currency: 'A', cost: 0.002 }],
  ['on contracts', { ...linear, taker: 0.001, settle: 'B' }, 'buy', { currency: 'B', cost: 0.002 }],
  ['on inverse contracts', { ...inverse, taker: 0.001, settle: 'A' }, 'buy', { currency: 'A', cost: 0.002 }],
])('a fee is estimated %s', (_, market, side, expected) => {
  shop.markets = { M: market as Market };
  expect(shop.calculateFee('M', 'limit', side, 2, 10)).toMatchObject(expected);
  // A market order takes what is in the book, so a maker fee for it is a contradiction.
  expect(() => shop.calculateFee('M', 'market', side, 2, 10, 'maker')).toThrow(ArgumentsRequired);
});

test('orders that cannot work are refused', () => {
  // Returns a function instead of calling at once, so that expect can catch what it throws.
  const check = (type: string, amount: number, price?: number) => () =>
    shop.checkOrderArguments(undefined, type, 'buy', amount, price);
  expect(check('limit', 1)).toThrow('Exchange createOrder() requires a price argument for a limit order');
  expect(check('limit', 0, 1)).toThrow('Exchange createOrder() amount should be above 0');
  expect(check('market', 1)).not.toThrow();
  // The lookup ignores case: 'ioc' finds the entry for IOC in the options above.
  expect(shop.handleTimeInForce({ timeInForce: 'ioc' })).toBe('immediate');
  expect(() => shop.handleTimeInForce({ timeInForce: 'fok' })).toThrow(
    new ExchangeError('Exchange does not support timeInForce "FOK"'),
  );
});
