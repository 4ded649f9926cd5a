/*
 * Feeds odd answers and missing arguments to a minimal exchange and pins down what the shared
 * parsing and argument checks make of them. The subclass only copies raw fields into the base
 * builders, so the cleaning that the assertions see happens in the base class.
 */
import { expect, test } from 'vitest';
import { ArgumentsRequired, BadResponse } from '../../../marlix/base/errors.ts';
import { Exchange } from '../../../marlix/base/exchange.ts';
import type { Dict, Str } from '../../../marlix/base/records.ts';

class sample extends Exchange {
  override describe(): Dict {
    return this.deepExtend(super.describe(), { id: 'sample' });
  }

  override parseMarket(raw: Dict) {
    return this.buildMarket({ id: raw.id, baseId: raw.base, quoteId: raw.quote, info: raw });
  }

  override parseOrder(raw: Dict) {
    return this.safeOrder({ id: raw.id, clientOrderId: raw.label, info: raw });
  }

  override parseTrade(raw: Dict) {
    return this.safeTrade({ id: raw.id, order: raw.order, info: raw });
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    return this.parseOrder({ id, ...params });
  }

  override async setPositionMode(hedged: boolean, symbol?: Str, params: Dict = {}) {
    return { hedged };
  }
}

const exchange = new sample();

test('an odd item costs neither the list nor its sound items', () => {
  // Null and the empty text are dropped from the list. The trade stays, with its empty order read
  // as undefined, while info keeps the raw text.
  const trades = exchange.parseTrades([null, { id: '1', order: '' }, '']);
  expect(trades).toMatchObject([{ id: '1', order: undefined, info: { order: '' } }]);
  // In a dictionary, values that are no objects are skipped, and the key a1 serves as the id that
  // the record lacks.
  const orders = exchange.parseOrders({ count: 1, status: 'ok', gone: null, a1: { label: '' } });
  expect(orders).toMatchObject([{ id: 'a1', clientOrderId: undefined }]);
  const markets = exchange.parseMarkets([
    { id: 'x', base: 'btc', quote: '' },
    { id: 'y', base: 'btc', quote: 'eur' },
  ]);
  expect(markets).toMatchObject([{ symbol: 'BTC/EUR' }]);
  const book = exchange.parseOrderBook({ bids: [null, [], ['2', '3']], asks: 'none' }, 'BTC/EUR');
  expect([book.bids, book.asks]).toEqual([[[2, 3]], []]);
});

test('a word in place of a list is no records, but a page is a failure', () => {
  expect(exchange.parseTrades('success' as never)).toEqual([]);
  expect(() => exchange.parseMarkets('<html>' as never)).toThrow(BadResponse);
  expect(() => exchange.parseTickers('\n<html>' as never)).toThrow(BadResponse);
});

test('a missing argument is refused, unless the params may stand for it', async () => {
  await expect(exchange.fetchOrder('')).rejects.toThrow(
    new ArgumentsRequired('sample fetchOrder() requires an id argument'),
  );
  // The empty id passes because params carry something that may stand for it; fetchOrder spreads
  // them into the raw order.
  expect(await exchange.fetchOrder('', undefined, { label: 'mine' })).toMatchObject({
    clientOrderId: 'mine',
  });
  // Params do not excuse a missing hedged, yet false below must pass, so a plain truth test would
  // not do.
  await expect(exchange.setPositionMode(undefined!, undefined, { any: 1 })).rejects.toThrow(
    ArgumentsRequired,
  );
  expect(await exchange.setPositionMode(false)).toEqual({ hedged: false });
});
