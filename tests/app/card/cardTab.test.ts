import { expect, test } from 'vitest';
import { createBookings } from '../../../app/card/bookings.ts';
import { createCardStore } from '../../../app/card/cardStore.ts';
import { createCardTab } from '../../../app/card/cardTab.ts';
import { connection } from '../engine/localStorage.ts';

const evm = '0x52908400098527886E0F7030069857D2E4169EE7';
const usdc = { asset: 'USDC', free: 600, locked: 0, total: 600, walletType: 'spot' as const };

test('after a sleep of the device, the check asks for the rate again before it tops up', async () => {
  let now = Date.UTC(2026, 0, 1, 12);
  const texts = new Map([
    ['bleap_auto', '1'],
    ['bleap_trocken', '0'],
  ]);
  const store = createCardStore({
    getItem: (key) => texts.get(key) ?? null,
    setItem: (key, text) => void texts.set(key, text),
  });
  let rate = 1.16;
  const used: number[] = [];
  const tab = createCardTab({
    store,
    bookings: createBookings(store, { read: async () => undefined, write: async () => {} }),
    topUp: async (order) => void used.push(order.rate.rate),
    readCard: async () => ({ eure: 80, eurePerChain: {}, usdc: 0, fehler: [], areEurosKnown: true }),
    fetchRate: async () => ({ rate, source: 'Binance' }),
    addresses: { read: () => ({ evm }), store: () => true },
    now: () => now,
  });
  tab.setPortfolio({
    connections: [connection('c', { exchange: 'bybit' })],
    balances: [{ connectionId: 'c', exchange: 'bybit', fetchedAt: '', balances: [usdc] }],
  });
  store.refresh();
  tab.refreshRate();
  await tab.runAutoCheck();
  rate = 1.2;
  now += 8 * 3_600_000;
  await tab.runAutoCheck();
  expect(used).toEqual([1.16, 1.2]);
});
