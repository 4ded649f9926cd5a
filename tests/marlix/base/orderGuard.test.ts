import { expect, test } from 'vitest';
import { Exchange } from '../../../marlix/base/exchange.ts';

/** Answers with what an adapter gets to see. */
class venue extends Exchange {
  override async createOrder(...terms: unknown[]): Promise<any> {
    return terms;
  }
  override async createOrders(...terms: unknown[]): Promise<any> {
    return terms;
  }
  override async editOrder(...terms: unknown[]): Promise<any> {
    return terms;
  }
}
class subvenue extends venue {}

test.each([venue, subvenue])('adapters get the words that they compare with: %o', async (Venue) => {
  const exchange = new Venue();
  const params = { clientOrderId: 'SELL' };
  const plain = ['A/B', 'limit', 'sell', 1, 2, params];
  expect(await exchange.createOrder('A/B', 'LIMIT', 'Sell', 1, 2, params)).toEqual(plain);
  const order = { symbol: 'A/B', type: 'STOP_LIMIT', side: 'SELL', amount: 1, params };
  expect(await exchange.createOrders([order])).toEqual([[{ ...order, side: 'sell' }]]);
  expect(await exchange.editOrder('X', 'A/B', 'Market', 'BUY', 1, 2)).toEqual([
    'X',
    'A/B',
    'market',
    'buy',
    1,
    2,
  ]);
});

test.each([
  ['short', 1, 2, 'createOrder() requires a side argument, one of (buy, sell)'],
  [undefined, 1, 2, 'createOrder() requires a side argument, one of (buy, sell)'],
  ['buy', -1, 2, 'createOrder() cannot place an order with the amount -1'],
  ['buy', 1, Number.NaN, 'createOrder() cannot place an order with the price NaN'],
])('an order to %s %d at %d is refused', async (side, amount, price, message) => {
  const order = new venue().createOrder('A/B', 'limit', side!, amount, price);
  await expect(order).rejects.toThrow(`Exchange ${message}`);
});
