/*
 * Tests how a portfolio keeps its balances right while fetches overlap and connections come and
 * go. The portfolio tests write connections to the store, let `reloadConnections` start the
 * fetches, and then answer these by index in the order under test. `fetches` and `browser` are
 * replaced before each test, so an index counts from the test's own first fetch. The last test
 * goes round the portfolio and feeds damaged texts to the recall functions.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { connectionStore } from '../../../app/engine/connectionStore.ts';
import { createPortfolio } from '../../../app/engine/portfolio.ts';
import type { BalanceSnapshot, ConnectionRecord } from '../../../app/engine/records.ts';
import { fetchConnectionSnapshot } from '../../../app/engine/snapshots.ts';
import { recallBalances, recallCurrency, recallQuotes } from '../../../app/engine/viewMemory.ts';
import { Browser, connection } from './localStorage.ts';

// Without a factory the module's functions become empty mocks, so `beforeEach` has to supply the
// behaviour before a portfolio asks for anything.
vi.mock('../../../app/engine/snapshots.ts');

const snapshotOf = ({ id, exchange }: ConnectionRecord, holding: string): BalanceSnapshot => ({
  connectionId: id,
  exchange,
  fetchedAt: '2026-01-01T00:00:00.000Z',
  balances: [{ asset: holding, free: 1, locked: 0, total: 1, walletType: 'spot' }],
});

/** Fetches that wait until the test answers them, in the order in which they were made. */
let fetches: { id: string; answer: (holding: string) => Promise<void> }[];
let browser: Browser;

beforeEach(() => {
  fetches = [];
  browser = new Browser();
  browser.use();
  vi.mocked(fetchConnectionSnapshot).mockImplementation(
    (record) =>
      new Promise((resolve) => {
        const answer = async (holding: string) => {
          resolve(snapshotOf(record, holding));
          // `setImmediate` fires after the pending promise callbacks, so the portfolio has taken
          // in the snapshot by the time `answer` returns and the test can check at once.
          await new Promise(setImmediate);
        };
        // The promise executor runs synchronously, so the position in the list is the order of the
        // calls, not of the answers.
        fetches.push({ id: record.id, answer });
      }),
  );
});

const shown = ({ getState }: ReturnType<typeof createPortfolio>) =>
  getState().balances.map(({ connectionId, balances }) => `${connectionId}: ${balances[0]!.asset}`);

test('an older refresh never replaces what a later one has delivered', async () => {
  await connectionStore.add(connection('a'));
  const portfolio = createPortfolio();
  await portfolio.reloadConnections();
  void portfolio.refreshBalances();
  void portfolio.refreshBalances();
  // Index 0 belongs to `reloadConnections`, 1 and 2 to the two refreshes. Answering 1 first makes
  // fetch 0 outdated while fetch 2 is still open, hence `isRefreshing` stays true.
  await fetches[1]!.answer('second');
  expect(shown(portfolio)).toEqual(['a: second']);
  expect(portfolio.getState().isRefreshing).toBe(true);
  await fetches[0]!.answer('first');
  expect(shown(portfolio)).toEqual(['a: second']);
  await fetches[2]!.answer('third');
  expect(portfolio.getState()).toMatchObject({ isRefreshing: false, balances: recallBalances() });
  expect(shown(portfolio)).toEqual(['a: third']);
});

test('a removed connection is gone at once, and no running refresh brings it back', async () => {
  await connectionStore.save([connection('a'), connection('b')]);
  const portfolio = createPortfolio();
  await portfolio.reloadConnections();
  await connectionStore.remove('b');
  await portfolio.reloadConnections();
  // Both fetches started before `b` was removed. The answer for `b` still arrives, and has to be
  // dropped.
  await fetches[0]!.answer('old');
  await fetches[1]!.answer('old');
  expect(shown(portfolio)).toEqual(['a: old']);
  await connectionStore.remove('a');
  await portfolio.reloadConnections();
  expect(portfolio.getState()).toMatchObject({ balances: [], isRefreshing: false });
  // The second `reloadConnections` made this request for `a`, which has been removed since. The
  // late answer may change neither the state nor the remembered balances.
  await fetches[2]!.answer('new');
  expect(shown(portfolio)).toEqual([]);
  expect(recallBalances()).toEqual([]);
});

test('a key that was entered twice is asked and counted once, and goes on when one of the two is removed', async () => {
  const key = { apiKey: 'key', apiSecret: 'secret' };
  await connectionStore.save([
    connection('a', key),
    connection('b', key),
    connection('c', { ...key, exchange: 'htx' }),
    connection('d', { ...key, exchange: 'bitpanda' }),
    connection('e', { ...key, exchange: 'bitpanda', apiSecret: 'any text' }),
  ]);
  const portfolio = createPortfolio();
  await portfolio.reloadConnections();
  // `b` repeats the exchange and key of `a`. `c` has the same key on another exchange and is
  // asked. `e` differs from `d` in its secret alone and still counts as the same. `splice` empties
  // the list, so the next check sees new fetches only.
  expect(fetches.splice(0).map(({ id }) => id)).toEqual(['a', 'c', 'd']);
  await connectionStore.remove('a');
  await portfolio.reloadConnections();
  expect(fetches.map(({ id }) => id)).toEqual(['b', 'c', 'd']);
  expect(portfolio.getState().connections).toHaveLength(4);
});

test('of a key that was entered twice, the other one takes the last balance over', async () => {
  const key = { apiKey: 'key', apiSecret: 'secret' };
  await connectionStore.save([connection('a', key), connection('b', key), connection('c')]);
  const portfolio = createPortfolio();
  await portfolio.reloadConnections();
  for (const { answer } of fetches.splice(0)) await answer('old');
  // Keeps the very object held for `c`: the `toBe` below checks that handing over the balance of
  // `a` leaves other snapshots uncopied.
  const [, untouched] = portfolio.getState().balances;
  void portfolio.refreshBalances();
  await connectionStore.remove('a');
  await portfolio.reloadConnections();
  expect(shown(portfolio)).toEqual(['b: old', 'c: old']);
  expect(portfolio.getState().balances[1]).toBe(untouched);
  // The page may be closed now.
  expect(recallBalances()).toEqual(portfolio.getState().balances);
  // So does it with what was asked for before.
  for (const { answer } of fetches.splice(0, 2)) await answer('new');
  // The first of these two fetches was made for `a`. Its answer now lands on `b`, which has the
  // same key.
  expect(shown(portfolio)).toEqual(['b: new', 'c: new']);
});

test('a damaged memory costs only its damaged entries', () => {
  const whole = snapshotOf(connection('a'), 'BTC');
  const rows = [{ asset: 'BTC' }, { asset: 'BTC', total: 1, readAt: 'once' }];
  const damaged = [
    null,
    7,
    {},
    ...rows.map((row) => ({ ...whole, balances: [row] })),
    { ...whole, errors: [{}] },
  ];
  // The whole entry stands last, so the reader has to get past each damaged one to find it.
  browser.texts.set('tl_letzte_bestaende', JSON.stringify([...damaged, whole]));
  // This text breaks off in the middle, so it cannot be parsed at all and gives an empty list, not
  // its first entry.
  browser.texts.set('tl_letzte_kurse', '[{"asset":"BTC","priceUsd":"1"},{"asset":"BTC"');
  browser.texts.set('tallora_currency', 'DM');
  expect([recallBalances(), recallQuotes(), recallCurrency()]).toEqual([[whole], [], 'EUR']);
});
