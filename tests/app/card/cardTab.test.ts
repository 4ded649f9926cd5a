/*
 * Drives the card tab against a store kept in a map and collects the orders it would hand to the
 * top-up, so no payment code runs. `openTab` wires the pieces and returns `outside`, whose clock,
 * rate and stored address the tests change between calls of the tab. The tests then look at which
 * orders came out, with which rate and address. The last test does without a tab and checks the
 * shared `cardStore` together with the functions that store addresses.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { createBookings } from '../../../app/card/bookings.ts';
import { cardStore, createCardStore } from '../../../app/card/cardStore.ts';
import { createCardTab } from '../../../app/card/cardTab.ts';
import type { TopUpOrder } from '../../../app/card/topUp.ts';
import { storeCardAddresses, storeEnteredAddress } from '../../../app/engine/cardAddresses.ts';
import { Browser, connection } from '../engine/localStorage.ts';

const evm = '0x52908400098527886E0F7030069857D2E4169EE7';
const usdc = { asset: 'USDC', free: 600, locked: 0, total: 600, walletType: 'spot' as const };
const portfolio = {
  connections: [connection('c', { exchange: 'bybit' })],
  balances: [{ connectionId: 'c', exchange: 'bybit', fetchedAt: '', balances: [usdc] }],
};

/** A tab with a real top-up due. */
function openTab() {
  const texts = new Map([
    ['bleap_auto', '1'],
    ['bleap_trocken', '0'],
  ]);
  const store = createCardStore({
    getItem: (key) => texts.get(key) ?? null,
    setItem: (key, text) => void texts.set(key, text),
  });
  // The functions below read these fields when they are called, so a test changes the world by
  // assigning to them.
  const outside = { now: Date.UTC(2026, 0, 1, 12), rate: 1.16, evm };
  const orders: TopUpOrder[] = [];
  const tab = createCardTab({
    store,
    bookings: createBookings(store, { read: async () => undefined, write: async () => {} }),
    // Orders are recorded but not booked, so the card still looks short of money at the next check
    // and a further order can follow within one test.
    topUp: async (order) => void orders.push(order),
    readCard: async () => ({ eure: 80, eurePerChain: {}, usdc: 0, fehler: [], areEurosKnown: true }),
    fetchRate: async () => ({ rate: outside.rate, source: 'Binance' }),
    addresses: {
      read: () => ({ evm: outside.evm }),
      store: (address) => {
        outside.evm = address;
        return true;
      },
    },
    now: () => outside.now,
  });
  tab.setPortfolio(portfolio);
  store.refresh();
  tab.refreshRate();
  return { tab, store, outside, orders };
}

test('after a sleep of the device, the check asks for the rate again before it tops up', async () => {
  const { tab, outside, orders } = openTab();
  await tab.runAutoCheck();
  outside.rate = 1.2;
  outside.now += 8 * 3_600_000;
  await tab.runAutoCheck();
  expect(orders.map(({ rate }) => rate.rate)).toEqual([1.16, 1.2]);
});

test('the check waits for the balances that are under way, through a sleep if need be', async () => {
  const { tab, outside, orders } = openTab();
  const [newest] = portfolio.balances;
  // An equal copy: only the identity of the object tells this balance from the one handed over at
  // the end, whose `fetchedAt` is just as empty.
  const remembered = { ...newest! };
  const removed = { ...remembered, connectionId: 'removed' };
  tab.setPortfolio({ ...portfolio, balances: [remembered, removed], isRefreshing: true });
  const check = tab.runAutoCheck();
  // `setImmediate` runs after the pending promise callbacks, so a check that did not wait would
  // have placed its order by now.
  await new Promise(setImmediate);
  // The list changes here because a removed connection drops out. That is no new balance for `c`,
  // so the check has to go on waiting.
  tab.setPortfolio({ ...portfolio, balances: [remembered], isRefreshing: true });
  await new Promise(setImmediate);
  expect(orders).toEqual([]);
  outside.rate = 1.2;
  outside.now += 8 * 3_600_000;
  // `isRefreshing` is still true: the fresh object for `c` is enough to end the wait.
  tab.setPortfolio({ ...portfolio, isRefreshing: true });
  await check;
  expect(orders.map(({ rate }) => rate.rate)).toEqual([1.2]);
});

test('money goes only to an address whose balance was read', async () => {
  const { tab, orders } = openTab();
  await tab.runAutoCheck();
  tab.editAddress(evm.replace('0x5', '0x6'));
  // The user has looked something up in another window, and is not done yet.
  await tab.runAutoCheck();
  // By hand an order does come out, but with an empty address and marked as new, instead of with
  // the typed address or the former one.
  await tab.topUpNow(tab.plan());
  expect(orders.map(({ addresses }) => addresses.evm)).toEqual([evm, '']);
  expect(orders.map(({ isAddressNew }) => isAddressNew)).toEqual([false, true]);
});

test('only who takes a typed address over makes it the card', async () => {
  const { tab, outside, orders } = openTab();
  const other = '0x8617E340B3D01FA5F11F306F4090FD50E238070D';
  await tab.runAutoCheck();
  // One text that is no address and one that is: typing alone may neither get them paid nor
  // replace the stored card.
  for (const typed of [`${evm}x`, other]) {
    tab.editAddress(typed);
    // The payment that is being prepared must not leave beside "nothing is paid".
    expect(orders[0]!.isPaused!()).toBe(true);
    await tab.runAutoCheck();
    expect(await tab.readNow()).toEqual({ text: 'Kartenstand gelesen: 80,00 €.', isError: false });
    expect(tab.getState()).toMatchObject({ address: typed, reading: { addresses: { evm } } });
  }
  expect([outside.evm, orders.length]).toEqual([evm, 1]);
  await tab.takeAddressOver();
  await tab.runAutoCheck();
  expect(orders.map(({ addresses }) => addresses.evm)).toEqual([evm, other]);
  expect(orders[1]!.isPaused!()).toBe(false);
});

test('an open tab shows the address that device sync or another window has stored', () => {
  const { tab, store, outside } = openTab();
  const close = tab.open();
  outside.evm = evm.toLowerCase().replace('0x5', '0x6');
  store.refresh();
  expect(tab.getState().address).toBe(outside.evm);
  // What is typed stays, and counts once it is stored from elsewhere.
  tab.editAddress(evm);
  store.refresh();
  expect(tab.getState()).toMatchObject({ address: evm, isAddressEdited: true });
  outside.evm = evm;
  store.refresh();
  expect(tab.getState().isAddressEdited).toBe(false);
  close();
});

test('another address that sync or a backup brings is not paid without the user', () => {
  const browser = new Browser();
  browser.use();
  onTestFinished(() => void vi.unstubAllGlobals());
  storeEnteredAddress(evm);
  cardStore.save({ isDryRun: false });

  // The same EVM address in small letters is no change, and another Solana address does not end
  // the real run either; nor does an address that the user enters.
  storeCardAddresses({ evm: evm.toLowerCase(), solana: 'another one' });
  storeEnteredAddress(evm.replace('0x5', '0x6'));
  expect(cardStore.getState()).toMatchObject({ isDryRun: false, log: [] });
  // By now the entered address is the stored one, so the former address counts as another one and
  // brings the dry run back.
  storeCardAddresses({ evm });
  const log = [{ text: 'Neue Kartenadresse — wieder Trockenlauf.' }];
  expect(cardStore.getState()).toMatchObject({ isDryRun: true, log });
  expect(browser.texts.get('bleap_trocken')).toBe('1');
  // In the dry run, there is nothing to end.
  storeCardAddresses({ evm: evm.replace('0x5', '0x6') });
  expect(cardStore.getState().log).toHaveLength(1);
});
