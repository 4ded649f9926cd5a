/*
 * Asks whether operations that join several pages hand all records back. For each list that an
 * exchange offers, on each of its markets, joinedBy() swaps the functions that join pages for ones
 * that give 12,000 made-up records, calls the operation with `paginate` and returns what comes
 * out. A shorter list means that the operation cut the joined pages. The losses of one exchange
 * are gathered and told together.
 */
import { describe, expect, test } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import type { Probe } from '../probe.ts';
import { now } from '../harness.ts';
import { probesOf } from '../registries.ts';
import { signatures, type RestOperation } from './operationCalls.ts';
import { argumentsOf } from './operationFaults.ts';

/** More records than the longest page of any exchange has. */
const count = 12_000;

const engines = ['Dynamic', 'Cursor', 'Deterministic', 'Incremental'].map(
  (name) => `fetchPaginatedCall${name}`,
);

const lists = (Object.keys(signatures) as RestOperation[]).filter((name) =>
  /since.* limit/.test(signatures[name]),
);

/** What else tells one kind of record from another in a list that holds several. */
const kinds: Dict = {
  fetchCanceledOrders: { status: 'canceled' },
  fetchOpenOrders: { status: 'open' },
  fetchDeposits: { info: { kind: 'DEPOSIT' } },
  fetchWithdrawals: { type: 'withdrawal', info: { kind: 'WITHDRAWAL' } },
};

/** Calls the operation while every way to join pages gives so many records; nothing if it joins none. */
async function joinedBy(probe: Probe, operation: RestOperation, values: unknown[], symbol: string) {
  let isJoined = false;
  const [currency] = probe.exchange.codes!;
  // One record a minute, oldest first: index 0 lies 12,000 minutes before `now`, the last one a
  // minute before it. The entry of `kinds` is spread last, so it overrides `type`, `status` and
  // `info`.
  const records = Array.from({ length: count }, (_, index) => ({
    id: `${index}`,
    timestamp: now - (count - index) * 60_000,
    symbol,
    currency,
    code: currency,
    fromCurrency: currency,
    order: '1001',
    type: 'deposit',
    status: 'closed',
    info: {},
    ...kinds[operation],
  }));
  const { result } = await probe.run((exchange) => {
    for (const engine of engines) {
      const join: Function = (exchange as Dict)[engine];
      (exchange as Dict)[engine] = async (method: string, ...terms: unknown[]) => {
        // On the way to some lists the account is looked up.
        if (method === 'fetchAccounts') return join.call(exchange, method, ...terms);
        isJoined = true;
        // Candles are rows that begin with the time, not dictionaries.
        return method.endsWith('OHLCV')
          ? records.map(({ timestamp }) => [timestamp, 1, 1, 1, 1, 1])
          : records;
      };
    }
    const params = probe.paramsOf(operation, { paginate: true });
    return (exchange as Dict)[operation](...values, params);
  });
  // Undefined means that no pages were joined, and the caller skips it; an empty list would count
  // as a loss of all records.
  return isJoined ? (result as unknown[] | undefined) : undefined;
}

describe.each(await probesOf('exchanges'))('%s', (_id, probe) => {
  test('keeps every record of the pages that it joins', async () => {
    const losses = [];
    for (const operation of lists.filter((name) => probe.exchange.offers(name))) {
      for (const market of probe.markets) {
        // `since` and `limit` are left out, as either could rightly shorten the list.
        const values = argumentsOf(probe, operation, market, (name) => /^(since|limit)/.test(name));
        const list = await joinedBy(probe, operation, values, market.symbol);
        if (list && list.length < count) losses.push(`${operation} ${market.symbol}: ${list.length}`);
      }
    }
    expect(
      losses,
      'cut joined pages by limitOfCaller(), not by the limit: that may be the length of a page',
    ).toEqual([]);
  });
});
