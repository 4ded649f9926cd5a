/*
 * Loads the built page at phone width with a simulated Capacitor bridge whose secure store already
 * holds one Binance connection. Requests to the exchange are answered from the test's own world,
 * so a wallet changed there changes the total after the next refresh.
 */
import { expect, test } from 'vitest';
import { connectionOf, shareBrowser, shown, startTallora } from './tallora.ts';

shareBrowser();

/** The phone's side of the bridge: a secure store, and notices about the app, which `returnToApp` sends. */
const phone = (connections: string) => `
  const store = new Map([['tallora_connections', ${JSON.stringify(connections)}]]);
  const secureStore = {
    keys: () => ({ value: [...store.keys()] }),
    get: ({ key }) => (store.has(key) ? { value: store.get(key) } : Promise.reject(new Error('no such key'))),
    set: ({ key, value }) => void store.set(key, value),
  };
  const methods = (...names) => names.map((name) => ({ name, rtype: 'promise' }));
  window.androidBridge = {};
  window.Capacitor = {
    PluginHeaders: [
      { name: 'SecureStoragePlugin', methods: methods('keys', 'get', 'set') },
      { name: 'App', methods: [{ name: 'addListener' }, ...methods('removeListener')] },
    ],
    nativePromise: async (plugin, method, options) => secureStore[method]?.(options),
    async nativeCallback(plugin, method, { eventName }, callBack) {
      if (eventName === 'appStateChange') window.returnToApp = () => callBack({ isActive: true });
      return 'a listener';
    },
  };
`;

test('the phone keeps connections in its secure store, and refreshes when the user returns', async ({
  onTestFinished,
}) => {
  const { world, url, open } = await startTallora(onTestFinished);
  const binance = world.state.accounts.binance!;
  binance.wallets = { spot: { BTC: 1 }, funding: {}, futures: {}, earn: {}, margin: {} };
  // This first load has no bridge, and open leaves an empty list in localStorage. The init script
  // added next takes effect only when the page is loaded again below.
  const page = await open([], 390);
  await page.addInitScript(phone(JSON.stringify([connectionOf(binance)])));
  await page.route('https://*.binance.com/**', async (route) => {
    const { pathname, search } = new URL(route.request().url());
    const response = await route.fetch({ url: `${world.url}/binance${pathname}${search}` });
    await route.fulfill({ response, headers: { 'access-control-allow-origin': '*' } });
  });
  await page.goto(url);
  await shown(page, '51.724,14 €');
  // Still the empty list that open stored, so the connection came from the secure store and was
  // not copied here.
  expect(await page.evaluate(`localStorage.getItem('tallora_connections')`)).toBe('[]');

  binance.wallets.spot.BTC = 2;
  // returnToApp exists only once the page listens for appStateChange, so this throws if it never
  // subscribed.
  await page.evaluate(`returnToApp()`);
  await shown(page, '103.448,28 €');
}, 60_000);
