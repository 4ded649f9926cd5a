/*
 * Runs the app's engine against played services and compares what it reports with the state those
 * services answer from. The first group shares one world, while the later tests start their own
 * because they change card tokens or faults. The last table leaves the engine out: it sets a fault
 * through the control path, sends one plain request, and checks both the answer and what the world
 * did.
 */
import { afterAll, beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest';
import { readTokenAcrossChains } from '../../app/engine/chainBalances.ts';
import { fetchEurUsdtRate, fetchFurtherRates } from '../../app/engine/exchangeRates.ts';
import { collectQuotes } from '../../app/engine/quotes.ts';
import { fetchConnectionSnapshot, testConnection } from '../../app/engine/snapshots.ts';
import { connectionOf, startWorldForEngine } from './engine.ts';
import { exchanges } from './services/index.ts';
import { balancesOf, type Fault } from './state.ts';
import { startWorld, type World } from './world.ts';

beforeAll(() => {
  vi.spyOn(console, 'debug').mockReturnValue();
  vi.spyOn(console, 'error').mockReturnValue();
});

// Side by side, because every adapter keeps to its exchange's rate limit.
describe.concurrent('through the whole app', () => {
  // The tests in this group overlap in time, so none may change this state: a fault set for one
  // could hit another.
  let world: World;
  beforeAll(async () => {
    world = await startWorldForEngine();
  });
  afterAll(() => world.close());

  test.each(Object.keys(exchanges))('%s is connected, read and priced', async (exchange) => {
    const account = world.state.accounts[exchange]!;
    const connection = connectionOf(account);
    const snapshot = await fetchConnectionSnapshot(connection);
    expect(snapshot.errors).toBeUndefined();
    const held = balancesOf(account).map(({ asset, total }) =>
      expect.objectContaining({ asset, total: Number(total) }),
    );
    expect(snapshot.balances).toEqual(expect.arrayContaining(held));

    const { quotes, failed, unpriced } = await collectQuotes([snapshot]);
    expect({ failed, unpriced }).toEqual({ failed: [], unpriced: [] });
    // At 1.16 to the euro, 60,000 becomes about 51,724.14, and the precision of 1 allows a
    // difference below 0.05.
    expect(quotes.find(({ asset }) => asset === 'BTC')).toMatchObject({
      priceUsd: expect.closeTo(60_000, 1),
      priceEur: expect.closeTo(60_000 / 1.16, 1),
      changePct24h: expect.closeTo(2.5, 1),
      source: `exchange:${exchange}`,
    });
  });

  test.each(Object.keys(exchanges))('%s refuses a login that is not quite right', async (exchange) => {
    const account = world.state.accounts[exchange]!;
    // The change goes into a copy, so the shared account keeps its login. An account without a
    // secret gets a wrong key instead.
    const login = account.secret ? { secret: changed(account.secret) } : { key: changed(account.key) };
    expect(await testConnection(connectionOf({ ...account, ...login }))).toMatchObject({ ok: false });
  });
});

test('the card is read from three chains, and the currencies from both rate sources', async () => {
  const world = await startWorldForEngine();
  onTestFinished(() => world.close());
  const { card, faults } = world.state;
  card.tokens = { base: { USDC: 1.5 }, arbitrum: { EURE: 80.25, USDC: 2 }, solana: { USDC: 4 } };
  const owners = { base: card.evm, arbitrum: card.evm, solana: card.solana };
  expect(await readTokenAcrossChains('USDC', owners)).toEqual({
    total: 7.5,
    perChain: { base: 1.5, arbitrum: 2, solana: 4 },
    errors: [],
  });
  expect(await readTokenAcrossChains('EURE', owners)).toMatchObject({ total: 80.25 });

  expect(await fetchEurUsdtRate()).toEqual({ rate: 1.16, source: 'Binance' });
  // The block page comes with status 403 and no rate, so the next source has to supply it.
  faults.binance = { instead: 'html' };
  expect(await fetchEurUsdtRate()).toEqual({ rate: expect.closeTo(1.16), source: 'CoinGecko' });
  expect(await fetchFurtherRates()).toEqual({ CHF: expect.closeTo(1.25), GBP: expect.closeTo(1.35) });
});

// The number of suggestions tells whether the work was done, which the answer alone can't: drop
// and lose both give no answer, but only lose leaves a suggestion. The requested path does not
// contain wacht, so that fault is passed over. The long delay outlasts the 500 ms limit, and the
// state is read before it ends.
test.each<[Fault, answer: unknown, suggestions: number]>([
  [{}, 200, 1],
  [{ instead: 401 }, 401, 0],
  [{ instead: 'html' }, 403, 0],
  [{ instead: 'drop' }, 'no answer', 0],
  [{ instead: 'lose' }, 'no answer', 1],
  [{ instead: 'drop', path: 'wacht' }, 200, 1],
  [{ delayMs: 10_000 }, 'no answer', 0],
])('a request that meets the fault %j', async (fault, answer, suggestions) => {
  const world = await startWorld();
  onTestFinished(() => world.close());
  const control = (options?: RequestInit) => fetch(`${world.url}/control`, options);
  await control({ method: 'PATCH', body: JSON.stringify({ faults: { maker: fault } }) });

  const request = fetch(`${world.url}/maker/api/tallora/request-exchange`, {
    method: 'POST',
    body: JSON.stringify({ token: 'device', exchange: 'Another' }),
    signal: AbortSignal.timeout(500),
  });
  expect(
    await request.then(
      ({ status }) => status,
      () => 'no answer',
    ),
  ).toBe(answer);
  const state = await (await control()).json();
  expect(state.suggestions).toHaveLength(suggestions);
});

/**
 * Swaps the first word character for a different one and keeps the length: x9 becomes A9, and A9
 * becomes B9.
 */
const changed = (text: string) => text.replace(/\w/, (letter) => (letter === 'A' ? 'B' : 'A'));
