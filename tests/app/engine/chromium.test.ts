/*
 * Runs the engine's modules inside a real Chromium, for behaviour that depends on several windows
 * or on the phone's bridge. A Vite server delivers the modules together with an empty page, and
 * the tests hand that page code as text, which imports the modules by path. Server and browser
 * start once and serve both tests. The second test also starts the app's server on a simulated
 * world and leads the phone's requests there.
 */
import { type Browser, chromium, type Page } from 'playwright-core';
import { createServer, type ViteDevServer } from 'vite';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { chromiumPath } from '../../../scripts/chromium.mjs';
import { services } from '../../../server/services.ts';
import { startApp } from '../../world/app.ts';
import { connectionOf } from '../../world/engine.ts';
import { startWorld } from '../../world/world.ts';

const relayOrigin = 'https://relay.test';
const blankPage = {
  name: 'blank-page',
  // Replaces the app's HTML as a whole, so the app does not start by itself and the storage holds
  // what the test puts there.
  transformIndexHtml: () => '<!doctype html><title>blank</title>',
};
let pages: ViteDevServer;
let browser: Browser;

/** A page without content, which can import the engine's modules. */
const openBlankPage = (page: Page) => page.goto(pages.resolvedUrls!.local[0]!);

beforeAll(async () => {
  // Set before the server is created, because Vite takes up VITE_ variables from the environment
  // when it resolves its configuration.
  process.env.VITE_RELAY_ORIGIN = relayOrigin;
  process.env.VITE_SYNC_SERVICE_URL = `${relayOrigin}/functions/v1/tallora-sync`;
  // Port 0 lets the system pick a free one, which is why openBlankPage asks for the resolved
  // address. Without hot reload and file watching, no page is reloaded in the middle of a test.
  pages = await createServer({
    configFile: false,
    root: 'app',
    logLevel: 'error',
    server: { port: 0, host: '127.0.0.1', hmr: false, watch: null },
    plugins: [blankPage],
  });
  await pages.listen();
  browser = await chromium.launch({ executablePath: chromiumPath() });
}, 120_000);
afterAll(async () => {
  // Either may be unset if the setup failed halfway.
  await browser?.close();
  await pages?.close();
});

// As text: the test runner would rewrite the import of a function.
const addConnections = (window: string) => `(async () => {
  const { connectionStore } = await import('/engine/connectionStore.ts');
  for (let number = 0; number < 8; number += 1) await connectionStore.add({ id: '${window}' + number });
})()`;

test('windows that add connections at the same time lose none', async () => {
  // Pages of one context share their localStorage, as windows of one browser do; separate contexts
  // would have nothing to compete for.
  const context = await browser.newContext();
  const windows = await Promise.all([1, 2, 3].map(() => context.newPage()));
  await Promise.all(windows.map(openBlankPage));
  // The index keeps the ids apart, from "window 0, 0" to "window 2, 7". With 3 windows of 8
  // connections each, a write that was overwritten shows as fewer than 24.
  await Promise.all(windows.map((window, index) => window.evaluate(addConnections(`window ${index}, `))));
  // A window sees what others wrote a little late.
  const stored = () => windows[0]!.evaluate(`JSON.parse(localStorage.getItem('tallora_connections'))`);
  await expect.poll(stored, { timeout: 20_000 }).toHaveLength(24);
}, 60_000);

/**
 * The phone's bridge with its HTTP client in place of `fetch`. That one sends a given text as it stands, but reads the
 * JSON of a ready `Request` and writes it anew, with its members in any order.
 */
const phoneBridge = `
  const texts = new Map();
  const secureStore = {
    keys: () => ({ value: [...texts.keys()] }),
    get: ({ key }) => (texts.has(key) ? { value: texts.get(key) } : Promise.reject(new Error('no such key'))),
    set: ({ key, value }) => void texts.set(key, value),
  };
  const methods = Object.keys(secureStore).map((name) => ({ name, rtype: 'promise' }));
  window.androidBridge = {};
  window.Capacitor = {
    PluginHeaders: [{ name: 'SecureStoragePlugin', methods }],
    nativePromise: async (plugin, method, options) => secureStore[method](options),
  };
  const reordered = (text) => text && JSON.stringify(Object.fromEntries(Object.entries(JSON.parse(text)).reverse()));
  const webFetch = window.fetch;
  window.fetch = async (resource, options = {}) => {
    const request = new Request(resource, options);
    if (request.url.startsWith(location.origin)) return webFetch(resource, options);
    const { url, method, headers } = request;
    const body = options.body ?? (reordered(await request.text()) || undefined);
    const { status, text } = await sendNatively({ url, method, headers: Object.fromEntries(headers), body });
    return new Response(text, { status });
  };
`;

test('the phone reads, shares and withdraws through its own HTTP client', async () => {
  const world = await startWorld();
  const app = await startApp(world, { pagesFolder: 'app' });
  const page = await browser.newPage();
  const usedHosts = new Set<string>();
  // Pairs of a public origin and its local address. The relay maps to the app's server itself, and
  // a service to the proxy path that bears its name.
  const replacements = [
    [relayOrigin, app.url],
    ...Object.entries(services).map(([name, origin]) => [origin, `${app.url}/proxy/${name}`]),
  ] as [string, string][];
  // Runs in the test's process, where the page calls it like a function of its own. It notes the
  // origin that was asked for before swapping it for the local address.
  await page.exposeFunction('sendNatively', async ({ url, ...request }: RequestInit & { url: string }) => {
    const { origin } = new URL(url);
    usedHosts.add(origin);
    // An origin that is not in the list makes this line throw, so a request to an unexpected host
    // fails instead of leaving the machine.
    const [, replacement] = replacements.find(([host]) => host === origin)!;
    const response = await fetch(url.replace(origin, replacement), request);
    return { status: response.status, text: await response.text() };
  });
  // Has to be registered before the page is opened, so that the bridge exists when the engine's
  // modules are loaded.
  await page.addInitScript(phoneBridge);
  await openBlankPage(page);

  const { accounts, card, withdrawals } = world.state;
  // Goes as text, with the two connections and the card's address written into it. The last member
  // tells whether the keys landed in the page's storage instead of the bridge's secure store.
  const outcome = await page.evaluate(`(async () => {
    const [{ testConnection }, { connectAdapter }, { connectionStore }, { deviceSync }] = await Promise.all(
      ['snapshots', 'adapters', 'connectionStore', 'deviceSync'].map((name) => import('/engine/' + name + '.ts')),
    );
    const [binance, bybit] = ${JSON.stringify([accounts.binance!, accounts.bybit!].map(connectionOf))};
    await connectionStore.add(binance);
    const { ok } = await testConnection(binance);
    const { status } = await deviceSync.enable('Mulde-Fichtena-Dienstag-4');
    const adapter = await connectAdapter(bybit);
    const { id } = await adapter.withdraw('USDC', 20, '${card.evm}', undefined, { network: 'BASE' });
    return { ok, status, id, isStoredInPage: Boolean(localStorage.getItem('tallora_connections')) };
  })()`);
  expect(outcome).toEqual({ ok: true, status: 'pushed', id: 'withdrawal-1', isStoredInPage: false });
  expect(withdrawals).toMatchObject([{ asset: 'USDC', amount: 20, address: card.evm }]);
  // Both binance hosts are reached directly. Sync and the withdrawal from bybit show up under the
  // relay's origin.
  expect([...usedHosts].toSorted()).toEqual([services.binance, services['binance-fapi'], relayOrigin]);
  await page.close();
  app.close();
  world.close();
}, 60_000);
