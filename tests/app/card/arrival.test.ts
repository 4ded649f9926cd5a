/*
 * Checks that the automation pays a card once and then holds back until the money was seen on that
 * card or a day has passed. openBrowser simulates a browser whose windows have stores of their own
 * but share the saved texts and the disk, while its outside object holds the clock, the card and
 * the count of payments. Each case pays once, changes something, moves the clock on and checks
 * again from an old and a new window, so the count tells whether the wait ended.
 */
import { expect, test } from 'vitest';
import { createBookings, type Disk } from '../../../app/card/bookings.ts';
import { readAndNoteArrivals } from '../../../app/card/cardReading.ts';
import { createCardStore } from '../../../app/card/cardStore.ts';
import { createCardTab } from '../../../app/card/cardTab.ts';
import { createTopUp } from '../../../app/card/topUp.ts';
import { waitText } from '../../../app/card/topUpTexts.ts';
import type { WithdrawResult } from '../../../app/card/withdrawal.ts';
import { connection } from '../engine/localStorage.ts';

const evm = '0x52908400098527886E0F7030069857D2E4169EE7';
/**
 * Replaces only the first match, which gives an address of the same length that differs in one
 * digit.
 */
const otherCard = evm.replace('0x5', '0x6');
const minuteMs = 60_000;
const usdc = { asset: 'USDC', free: 9000, locked: 0, total: 9000, walletType: 'spot' as const };
const portfolio = {
  connections: [connection('c', { exchange: 'bybit' })],
  balances: [{ connectionId: 'c', exchange: 'bybit', fetchedAt: '', balances: [usdc] }],
};

/** A browser with the automation on, and what is outside of it. */
function openBrowser() {
  // Stands in for localStorage and is shared by all windows of this browser. With the dry run off,
  // a check really calls withdraw.
  const texts = new Map([
    ['bleap_auto', '1'],
    ['bleap_trocken', '0'],
  ]);
  // Undefined until the first write, as on a disk that holds no history yet.
  let stored: Awaited<ReturnType<Disk['read']>>;
  const disk: Disk = { read: async () => stored, write: async (history) => void (stored = history) };
  const outside = {
    now: new Date(2026, 0, 1, 16, 5).getTime(),
    card: { eure: 80, usdc: 0 },
    answer: { ok: true } as WithdrawResult,
    payments: 0,
    address: evm,
    /** Runs while the card is read, once the dollars are known and the euros are not. */
    duringReading: async () => {},
  };
  const now = () => outside.now;

  async function readCard() {
    const dollars = outside.card.usdc;
    const { duringReading } = outside;
    // Reset before it runs, because the hook may start a check that reads the card again and would
    // otherwise call it without end.
    outside.duringReading = async () => {};
    const { eure } = outside.card;
    await duringReading();
    // The higher of the amounts before and after the hook, so a card that is emptied meanwhile
    // still shows its old euros.
    const euros = Math.max(eure, outside.card.eure);
    return { eure: euros, usdc: dollars, eurePerChain: {}, fehler: [], areEurosKnown: true };
  }

  /** A page that was just loaded. */
  function loadPage() {
    // A new store each time, so a page knows of other pages only what they left in the texts or on
    // the disk.
    const store = createCardStore({
      getItem: (key) => texts.get(key) ?? null,
      setItem: (key, text) => void texts.set(key, text),
    });
    return { store, bookings: createBookings(store, disk), readCard, now };
  }

  function openWindow() {
    const { store, bookings } = loadPage();
    const topUp = createTopUp({
      store,
      bookings,
      // Starts the work at once, without a lock between windows. The tests await each check before
      // they start the next.
      exclusively: (_isDryRun, work) => work(),
      readCard,
      withdraw: async () => {
        // Counts every call, also one that is then answered as refused or unclear.
        outside.payments += 1;
        outside.now += 1000;
        return outside.answer;
      },
      now,
    });
    const tab = createCardTab({
      store,
      bookings,
      topUp,
      readCard,
      // Dollars are divided by this rate. On top of 80 euros, 24 dollars make 100.69 and 23 make
      // 99.83, just above and just below a minimum of 100.
      fetchRate: async () => ({ rate: 1.16, source: 'Binance' }),
      addresses: { read: () => ({ evm: outside.address }), store: () => true },
      now,
    });
    tab.setPortfolio(portfolio);
    store.refresh();
    tab.refreshRate();
    return { store, tab, bookings };
  }

  const first = openWindow();
  return {
    ...first,
    outside,
    openWindow,
    /** The browser was killed, and has lost its last writes. */
    forget: () => void texts.delete('bleap_verlauf'),
    // Reads through a freshly loaded page without a card tab. The open windows can learn of an
    // arrival only from what this page saves.
    showOnDashboard: async (card: Partial<typeof outside.card>) => {
      Object.assign(outside.card, card);
      // The space in front must not make this look like another card.
      await readAndNoteArrivals(loadPage(), { evm: ` ${outside.address}` });
    },
    setStored: (history: typeof stored) => void (stored = history),
    readWith: async (card: Partial<typeof outside.card>) => {
      Object.assign(outside.card, card);
      await first.tab.readNow();
    },
    setConfig: (changes: object) =>
      first.store.save({ config: { ...first.store.getState().config, ...changes } }),
  };
}

type Browser = ReturnType<typeof openBrowser>;
/**
 * The money may have left all the same, so such a payment has to be waited for like a successful
 * one.
 */
const unclear = { ok: false, fehler: 'timed out', isUnclear: true } as const;

/** What happens between the first payment and a check 40 minutes later, and how many payments there are then. */
const cases: [what: string, payments: number, happens: (browser: Browser) => unknown][] = [
  ['nothing', 1, () => {}],
  [
    'the card was filled, and spent',
    2,
    (browser) => browser.readWith({ eure: 100 }).then(() => browser.readWith({ eure: 80 })),
  ],
  [
    'only the dashboard showed the filled card',
    2,
    ({ showOnDashboard, outside }) =>
      showOnDashboard({ eure: 100 }).then(() => void (outside.card.eure = 80)),
  ],
  [
    'the same in a browser that was killed',
    2,
    ({ forget, showOnDashboard, outside }) => {
      // Only the saved text is lost. The copy on the disk remains, and from it the dashboard can
      // still learn of the payment.
      forget();
      return showOnDashboard({ eure: 100 }).then(() => void (outside.card.eure = 80));
    },
  ],
  [
    'a second one that only the dashboard showed',
    3,
    async ({ outside, readWith, showOnDashboard, tab }) => {
      // This ends the first wait, so the check below makes the second payment. The dashboard alone
      // ends that wait, which allows the third.
      await readWith({ eure: 100 });
      await readWith({ eure: 80 });
      outside.now += 40 * minuteMs;
      await tab.runAutoCheck();
      await showOnDashboard({ eure: 100 });
      outside.card.eure = 80;
    },
  ],
  [
    'dollars filled it',
    2,
    (browser) => browser.readWith({ usdc: 24 }).then(() => browser.readWith({ usdc: 0 })),
  ],
  [
    'too few dollars came',
    1,
    (browser) => browser.readWith({ usdc: 23 }).then(() => browser.readWith({ usdc: 0 })),
  ],
  [
    'less was enough for a while',
    1,
    async ({ setConfig, readWith }) => {
      // 80 euros satisfy the lowered minimum without any money having come, so this reading must
      // not end the wait.
      setConfig({ mindest: 70 });
      await readWith({ eure: 80 });
      setConfig({ mindest: 100 });
    },
  ],
  [
    'the card was filled, but more is wanted now',
    2,
    async ({ setConfig, readWith }) => {
      // 120 euros miss the new minimum, yet they show that the payment arrived. The later check
      // pays again because 120 is below 200.
      setConfig({ mindest: 200 });
      await readWith({ eure: 120 });
    },
  ],
  [
    'another card was looked at',
    1,
    async ({ outside, readWith }) => {
      // The 500 euros belong to the other card and say nothing about the payment to the first one.
      outside.address = otherCard;
      await readWith({ eure: 500 });
      outside.address = evm;
      await readWith({ eure: 80 });
    },
  ],
  [
    'dollars were converted during a reading',
    1,
    async ({ outside, readWith }) => {
      // The card is worth 95 euros throughout, as 17.4 dollars are 15 euros. The reading joins the
      // old dollars to the new 95 euros and gets 110, which must not pass for an arrival.
      outside.duringReading = async () => void (outside.card = { eure: 95, usdc: 0 });
      await readWith({ eure: 80, usdc: 17.4 });
    },
  ],
  [
    'a dry run',
    1,
    async ({ store, tab, outside }) => {
      // A dry run neither calls withdraw nor ends the wait for the real payment, so the count
      // stays at 1.
      outside.now += 31 * minuteMs;
      store.save({ isDryRun: true });
      await tab.topUpNow(tab.plan());
      expect(store.getState().log[0]!.text).toMatch('TROCKENLAUF');
      store.save({ isDryRun: false });
    },
  ],
  [
    'a second payment by hand',
    2,
    async ({ tab, outside }) => {
      // The wait holds back the automation only. A payment by hand goes through, and the later
      // checks add no third.
      outside.now += 31 * minuteMs;
      await tab.topUpNow(tab.plan());
    },
  ],
  ['a day', 2, ({ outside }) => void (outside.now += 24 * 60 * minuteMs)],
  ['a clock that is set back', 1, ({ outside }) => void (outside.now -= 3 * 24 * 60 * minuteMs)],
];

test.each(cases)('after a payment and %s, there are %i', async (_what, payments, happens) => {
  // An unclear answer must lead to the same counts as a successful one in every case.
  for (const answer of [{ ok: true }, unclear] as const) {
    const browser = openBrowser();
    const { outside, tab } = browser;
    outside.answer = answer;
    await tab.runAutoCheck();
    expect(outside.payments).toBe(1);
    await happens(browser);
    outside.now += 40 * minuteMs;
    // The window may be another one, or new.
    await tab.runAutoCheck();
    await browser.openWindow().tab.runAutoCheck();
    expect(outside.payments).toBe(payments);
  }
});

test('a card that is read while a payment is made does not show it', async () => {
  const { outside, tab, openWindow } = openBrowser();
  const other = openWindow();
  outside.card.eure = 120;
  // The other window began its reading at 120 euros. While it is under way, the card drops to 80
  // and this window pays, so the 120 reported at the end are older than the payment.
  outside.duringReading = async () => {
    outside.card.eure = 80;
    await tab.runAutoCheck();
    // Lets the other window know of the payment before its own reading ends.
    other.store.refresh();
  };
  await other.tab.readNow();
  expect(outside.payments).toBe(1);
  outside.now += 40 * minuteMs;
  await other.tab.runAutoCheck();
  expect(outside.payments).toBe(1);
});

test('neither a refused payment nor a dry run is waited for, but one that an earlier version made', async () => {
  const { outside, tab, store, bookings, setStored } = openBrowser();
  outside.answer = { ok: false, fehler: 'refused' };
  await tab.runAutoCheck();
  // Still due at this point, since the refused payment is not waited for. The dry run leaves the
  // count alone, so the next real check brings it to 2.
  store.save({ isDryRun: true });
  await tab.runAutoCheck();
  store.save({ isDryRun: false });
  outside.now += 40 * minuteMs;
  outside.answer = { ok: true };
  await tab.runAutoCheck();
  expect(outside.payments).toBe(2);

  // Takes the list of awaited payments out of the history: the disk copy lacks the field, and the
  // saved one has it empty. The check must still find the last payment and wait.
  const { unterwegs: _, ...earlier } = store.getState().history;
  store.save({ history: { ...earlier, unterwegs: [] } });
  setStored(earlier);
  outside.now += 40 * minuteMs;
  await tab.runAutoCheck();
  expect(outside.payments).toBe(2);
  // Recovering after that check must leave the payment in the list exactly once.
  await bookings.recover();
  expect(store.getState().history.unterwegs).toHaveLength(1);
});

test('the text names the time at which the wait ends', async () => {
  const { outside, tab, store } = openBrowser();
  const textAfter = (hours: number) => waitText(store.getState(), outside.now + hours * 60 * minuteMs);
  expect(textAfter(0)).toBeUndefined();
  await tab.runAutoCheck();
  const text =
    'Die App hat die letzte Aufbuchung noch nicht auf der Karte gesehen. Die Automatik wartet darauf, höchstens bis';
  const advice = 'Ist das Geld schon ausgegeben, buche von Hand auf.';
  // The payment was made on 1 January at 16:05, so the wait ends a day later. That is tomorrow at
  // first, today after 20 hours, and over after 24.
  expect([0, 20, 24].map(textAfter)).toEqual([
    `${text} morgen um 16:05 Uhr. ${advice}`,
    `${text} heute um 16:05 Uhr. ${advice}`,
    undefined,
  ]);
});
