/*
 * Follows exchange adapters from addresses and credentials to the rows and messages that a user
 * gets to read. The first tests put a local relay, a bare object or a fake exchange class behind
 * the engine. The later ones start the simulated world, plant a fault for one exchange and read
 * the resulting text. Where the last balance matters, a good snapshot is taken before the fault is
 * planted. What the tests swap in shared objects is put back when they finish.
 */
import http from 'node:http';
import { Capacitor } from '@capacitor/core';
import { expect, onTestFinished, test, vi } from 'vitest';
import { keepLast } from '../../../app/engine/keptBalances.ts';
import { connectionNotices } from '../../../app/engine/notices.ts';
import { collectQuotes } from '../../../app/engine/quotes.ts';
import { rewriteApiUrlsToProxy } from '../../../app/engine/adapters.ts';
import { phone } from '../../../app/engine/settings.ts';
import {
  fetchAdapterSnapshot,
  fetchConnectionSnapshot,
  testConnection,
} from '../../../app/engine/snapshots.ts';
import { Exchange } from '../../../marlix/base/exchange.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { exchangeAdapters } from '../../../server/exchangeAdapters.ts';
import { listen } from '../../server/loopback.ts';
import { connectionOf, startWorldForEngine } from '../../world/engine.ts';
import type { Fault } from '../../world/state.ts';
import { connectionTo } from './services.ts';

test('a real adapter reaches its exchange through the relay that the phone was built for', async () => {
  // Keyed by the part of the path behind the relay's prefix. A request for anything else gets a
  // 404 with an empty object.
  const answers: Record<string, unknown> = {
    currencies: [{ code: 'BTC', precision: 8 }],
    instruments: [
      {
        id: 'BTC_EUR',
        state: 'ACTIVE',
        type: 'SPOT',
        base: { code: 'BTC', precision: 8 },
        quote: { code: 'EUR', precision: 2 },
      },
    ],
    'market-ticker': [{ instrument_code: 'BTC_EUR', last_price: '50000', price_change_percentage: '2.5' }],
    'account/balances': { balances: [{ currency_code: 'BTC', available: '1.5', locked: '0.5' }] },
  };
  const logins: unknown[] = [];
  const relay = http.createServer((request, response) => {
    const path = request.url!.replace('/proxy/bitpanda/fast/v1/', '');
    // Recorded for the balance request alone, so the check below also proves that it was sent
    // exactly once.
    if (path === 'account/balances') logins.push(request.headers.authorization);
    response.statusCode = path in answers ? 200 : 404;
    response.end(JSON.stringify(answers[path] ?? {}));
  });
  const { relayOrigin } = phone;
  // The relay's origin and the native platform both have to be set before the snapshot is fetched,
  // since they decide where the adapter's requests go.
  phone.relayOrigin = await listen(relay);
  vi.spyOn(Capacitor, 'isNativePlatform').mockReturnValue(true);
  onTestFinished(() => {
    phone.relayOrigin = relayOrigin;
    vi.restoreAllMocks();
  });

  const snapshot = await fetchConnectionSnapshot(connectionTo('bitpanda'));
  expect(snapshot).toMatchObject({
    exchange: 'bitpanda',
    balances: [{ asset: 'BTC', free: 1.5, locked: 0.5, total: 2, walletType: 'spot' }],
  });
  expect(logins).toEqual(['Bearer the-api-key']);
  // Without a rate for the euro the only pair prices nothing.
  expect(await collectQuotes([snapshot])).toEqual({ quotes: [], failed: [], unpriced: ['BTC'] });
});

/**
 * Runs the rewrite on a throwaway adapter and returns what became of its API addresses. The
 * rewrite changes the object in place, and the www address beside them has to survive it.
 */
const rewritten = (api: unknown): unknown => {
  const adapter: { urls: Dict } = { urls: { api, www: 'https://www.test' } };
  rewriteApiUrlsToProxy(adapter, 'gateio');
  expect(adapter.urls.www).toBe('https://www.test');
  return adapter.urls.api;
};

test('only scheme and host of the API addresses change, two levels deep', () => {
  // An upper-case scheme is recognised, and a host that is still a placeholder goes as well; the
  // path /0 stays.
  expect(rewritten('HTTPS://{hostname}/0')).toBe('/proxy/gateio/0');
  // The port goes together with the host. The address under deep lies one level too far down and
  // stays as it is, and so does the wss address.
  expect(
    rewritten({
      public: { spot: 'https://api.test:1/api/v4', deep: { er: 'https://api.test' } },
      ws: 'wss://ws.test/',
    }),
  ).toEqual({
    public: { spot: '/proxy/gateio/api/v4', deep: { er: 'https://api.test' } },
    ws: 'wss://ws.test/',
  });
});

test('an adapter gets the credentials, and its totals become rows', async () => {
  const adapters: Exchange[] = [];
  class FakeExchange extends Exchange {
    /**
     * The funding query gets one coin. Other queries also register the adapter that asked, so that
     * its credentials and options can be inspected afterwards.
     */
    override async fetchBalance({ type }: Dict = {}): Promise<any> {
      if (type === 'funding') return { total: { A: 1 }, free: { A: 1 } };
      adapters.push(this);
      return {
        total: { GONE: 0, ODD: undefined, A: 5, B: 5, C: -3, D: 5, E: 5, F: 4 },
        free: { A: 2, B: 7, C: 0, D: 2, F: 1 },
        used: { D: 1, F: null },
      };
    }
  }
  const original = exchangeAdapters.bybit;
  // An entry of this table is an async function that yields a class, so the fake has to be wrapped
  // the same way.
  exchangeAdapters.bybit = async () => FakeExchange;
  onTestFinished(() => {
    // The table is shared with other code, so an entry that was not there before is deleted rather
    // than left as undefined.
    if (original) exchangeAdapters.bybit = original;
    else delete exchangeAdapters.bybit;
  });

  const { balances } = await fetchAdapterSnapshot({ ...connectionTo('bybit'), passphrase: '' });
  // GONE and ODD have no total to show and get no row. Without a used amount, locked is derived: A
  // has 5 - 2 = 3, E without a free amount has all 5 locked, and B, with more free than its total,
  // gets 0. A used amount that is given wins even if the sum does not fit, as for D with 2 + 1
  // against 5, and the null of F counts as 0. The last row is the coin from the funding query.
  expect(balances.map(({ asset, free, locked, total }) => [asset, free, locked, total])).toEqual([
    ['A', 2, 3, 5],
    ['B', 7, 0, 5],
    ['C', 0, -3, -3],
    ['D', 2, 1, 5],
    ['E', 0, 5, 5],
    ['F', 1, 0, 4],
    ['A', 1, 0, 1],
  ]);
  expect(balances.map(({ walletType }) => walletType)).toEqual([...Array(6).fill('futures'), 'funding']);
  expect(adapters[0]).toMatchObject({
    apiKey: 'the-api-key',
    secret: 'the-api-secret',
    password: undefined,
    timeout: 45_000,
    options: { fetchMarkets: ['spot', 'linear'] },
  });
  // An exchange that this path does not support gives an error text and no rows instead of an
  // exception.
  expect(await fetchAdapterSnapshot(connectionTo('binance'))).toMatchObject({
    balances: [],
    errors: ['binance nicht unterstützt'],
  });
});

test.each([
  ['okx', { code: '50119', msg: "API key doesn't exist", data: [] }, true],
  ['okx', { code: '50113', msg: 'Invalid Sign', data: [] }, false],
  ['bybit', { retCode: 10003, retMsg: 'API key is invalid.', result: {} }, true],
  ['bybit', { retCode: 10004, retMsg: 'error sign!', result: {} }, false],
])('%s, %j: a key that may be a European one is told so: %s', async (exchange, refusal, isTold) => {
  const world = await startWorldForEngine();
  onTestFinished(() => world.close());
  // The planted answer takes the place of the exchange's own one, so the account behind it plays
  // no part in the refusal.
  world.state.faults[exchange] = { instead: refusal };
  const { message } = await testConnection(connectionOf(world.state.accounts[exchange]!));
  // The second member of each refusal is the exchange's own wording, whatever its name;
  // Object.values keeps the order in which the members are written.
  const words = Object.values(refusal)[1] as string;
  expect(message).toContain(words);
  // Looks at what follows the exchange's wording. With a bad signature the message ends at the
  // brace of the quoted JSON, while for an unknown key the advice about European accounts comes
  // after it.
  expect(message.split(words)[1]).toMatch(
    isTold ? /}\. Konten der europäischen Seite .* im README\.$/ : /}$/,
  );
});

test.each([
  [
    'gateio',
    { label: 'REQUEST_EXPIRED', message: 'gap between request Timestamp and server time exceeds 60' },
  ],
  ['cryptocom', { code: 40102, message: 'INVALID_NONCE' }],
  ['kucoin', { code: '400002', msg: 'Invalid KC-API-TIMESTAMP' }],
])('%s, %j: the clock is wrong, not the key', async (exchange, refusal) => {
  const world = await startWorldForEngine();
  onTestFinished(() => world.close());
  world.state.faults[exchange] = { instead: refusal };
  const { message } = await testConnection(connectionOf(world.state.accounts[exchange]!));
  // Three differently built refusals have to lead to the same opening sentence, so the pattern is
  // anchored at the start.
  expect(message).toMatch(/^Die Uhr dieses Geräts geht wohl falsch\. /);
});

const unsendable = 'enthält ein Zeichen, das nicht gesendet werden kann.';

// Each reason ends with the first letter of "angezeigt", because the check below goes on with
// "ngezeigt". The letter is a capital after a full stop and small after a dash. The same
// passphrase is refused in the app's own words for bitget, even though the connection would be
// dropped, whereas for kucoin an answer in JSON is quoted.
test.each([
  ['kraken', {}, { instead: 'html' }, '403 Forbidden: keine lesbare Antwort der Börse — a'],
  ['binance', { apiKey: 'abcdef…wxyz' }, undefined, `Schlüssel abgelehnt: Der API-Key ${unsendable} A`],
  [
    'bitget',
    { passphrase: '10 €' },
    { instead: 'drop' },
    `Schlüssel abgelehnt: Die API-Passphrase ${unsendable} A`,
  ],
  [
    'kucoin',
    { passphrase: '10 €' },
    undefined,
    'Schlüssel abgelehnt: {"code":"400004","msg":"Invalid KC-API-PASSPHRASE"} — a',
  ],
  ['kraken', {}, { instead: 'drop' }, 'nicht erreichbar — a'],
] as const)(
  '%s, %j, %j: the reason is told beside the last balance',
  async (exchange, changes, fault, reason) => {
    const world = await startWorldForEngine();
    onTestFinished(() => world.close());
    const connection = connectionOf(world.state.accounts[exchange]!);
    // Has to come before the fault, because this is the state that keepLast falls back on.
    const last = await fetchConnectionSnapshot(connection);
    world.state.faults[exchange] = fault;
    const balances = keepLast([await fetchConnectionSnapshot({ ...connection, ...changes })], [last]);
    expect(balances[0]!.balances).toEqual(last.balances);
    const [notice] = connectionNotices(balances, []);
    // Given a string, toMatch looks for it as plain text, so the braces and dots in the reason
    // need no escaping.
    expect(notice!.text).toMatch(`${exchange}: ${reason}ngezeigt wird der Stand v`);
  },
);

const permissionDenied = { retCode: 10005, retMsg: 'Permission denied.', result: {} };
const keptFunding = 'Funding nicht erreichbar — angezeigt wird der Stand v';

// A 503 or a parameter error counts as passing, so the USDC of the last snapshot stays in the
// list. A denied permission does not: the coin goes, and the notice says that the account cannot
// be read.
test.each<[fault: Fault, assets: string[], notice: string]>([
  [{ instead: 503 }, ['BTC', 'USDC'], keptFunding],
  [{ instead: { retCode: 10001, retMsg: 'Request parameter error.' } }, ['BTC', 'USDC'], keptFunding],
  [
    { instead: permissionDenied },
    ['BTC'],
    `Funding nicht lesbar (nur wichtig, wenn du dort Geld hast): bybit ${JSON.stringify(permissionDenied)}.`,
  ],
])('%j from the account for deposits: the main account counts all the same', async (fault, assets, text) => {
  const world = await startWorldForEngine();
  onTestFinished(() => world.close());
  const account = world.state.accounts.bybit!;
  account.wallets = { ...account.wallets, spot: { BTC: 1 }, funding: { USDC: 2 } };
  const last = await fetchConnectionSnapshot(connectionOf(account));
  // The path limits the fault to the request for the deposit account; the main account goes on
  // answering.
  world.state.faults.bybit = { ...fault, path: 'query-account-coins-balance' };
  const balances = keepLast([await fetchConnectionSnapshot(connectionOf(account))], [last]);
  expect(balances[0]!.balances.map(({ asset }) => asset)).toEqual(assets);
  expect(connectionNotices(balances, [])[0]!.text).toContain(`bybit: ${text}`);
  // The fault is still in place here, and the connection passes its test nevertheless.
  expect(await testConnection(connectionOf(account))).toMatchObject({ ok: true });
});
