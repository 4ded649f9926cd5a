/*
 * Runs a rate-limited venue under fake timers and records the path of each fetch, to show in which
 * order book snapshots and a cancel get their turn, and what is still asked once the stream has
 * closed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { completeMarket } from '../harness.ts';
import { venue } from '../venue.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test("a book's snapshot lets other requests go first, and is not asked for once the book has ended", async () => {
  const exchange = new venue({
    enableRateLimit: true,
    rateLimit: 1000,
    options: { bookSnapshot: {}, maxRetriesOnFailure: 9 },
  });
  const symbols = ['A/EUR', 'B/EUR', 'C/EUR', 'D/EUR'];
  exchange.setMarkets(symbols.map((symbol) => completeMarket({ id: symbol, symbol }, exchange)));
  const asked: string[] = [];
  exchange.fetch = async (address) => {
    asked.push(new URL(address).pathname);
    // Nothing resolves this future, so the third request hangs until onClose fails it. `client` is
    // declared further down, which is fine because it is read only when a fetch runs.
    if (asked.length === 3) await client.future('the end of the connection, which ends this request too');
    return { last: 1 };
  };
  const client = exchange.client(exchange.urls.api.ws);
  client.connect = () => client.connected;
  for (const symbol of symbols) exchange.watchOrderBook(symbol).catch(() => {});
  await vi.advanceTimersByTimeAsync(1);
  for (const symbol of symbols) exchange.updateBook(client, 'orderbook', symbol, { first: 2 });
  await vi.advanceTimersByTimeAsync(1);
  const cancel = exchange.request('cancel', 'rest', 'POST');
  await vi.advanceTimersByTimeAsync(1010);
  await cancel;
  expect(asked).toEqual(['/depth', '/cancel']);
  await vi.advanceTimersByTimeAsync(1010);
  client.onClose({ code: 1006 });
  await vi.advanceTimersByTimeAsync(10_000);
  // Neither the books still queued nor the retries that the options allow add a fourth path.
  expect(asked).toEqual(['/depth', '/cancel', '/depth']);
});
