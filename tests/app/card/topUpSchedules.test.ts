/*
 * Plays random schedules of open windows, crashes, lost answers and passing time against the real
 * store, bookings, top-up and card tab, and looks for money sent without need or beyond the daily
 * cap. A `Device` holds what its windows share, such as storage, lock, clock, card and exchange. A
 * `Window` wires the real code to it, and calls to the outside wait in `step` until `play` lets
 * one go on. `Device.move` judges a payment at the moment it is carried out and notes faults. The
 * random draws come from the seed, so the seed named in a fault plays the same schedule again.
 */
import { expect, test } from 'vitest';
import { createBookings } from '../../../app/card/bookings.ts';
import { readAndNoteArrivals } from '../../../app/card/cardReading.ts';
import { createCardStore } from '../../../app/card/cardStore.ts';
import { createCardTab } from '../../../app/card/cardTab.ts';
import type { TopUpHistory } from '../../../app/card/history.ts';
import { createTopUp } from '../../../app/card/topUp.ts';
import type { WithdrawResult } from '../../../app/card/withdrawal.ts';
import type { CardAddresses } from '../../../app/engine/records.ts';

const runs = 3000;
const minuteMs = 60_000;
const rate = 1.16;
const address = '0x52908400098527886E0F7030069857D2E4169EE7';
/**
 * In USDC the minimum is 116 and the daily cap 580. From 80 € a top-up debits 255.7, so two fit
 * into a day (511.4) and a third does not.
 */
const config = { soll: 300, mindest: 100, maxJeAuszahlung: 350, maxProTag: 500, sperrfristMin: 30 };

const connections = [
  { id: 'c', exchange: 'bybit', label: 'Bybit', apiKey: 'key', apiSecret: 'secret', createdAt: '' },
];
const row = { asset: 'USDC', free: 1e6, locked: 0, total: 1e6, walletType: 'futures' as const };
const balances = [{ connectionId: 'c', exchange: 'bybit', fetchedAt: '', balances: [row] }];

/** One opened page. Whatever it was doing when it closes stays undone. */
interface Session {
  isOpen: boolean;
}

/** A device with its browser, an exchange and a card. Every outside step waits until the schedule lets it go on. */
class Device {
  /** What the browser holds, and what of it has reached the disk. */
  texts = new Map<string, string>();
  written = new Map<string, string>();
  disk: TopUpHistory | undefined;
  isFull = false;
  lockedBy: Session | undefined;
  areNodesDown = false;
  isRough: boolean;
  /** The exchange looks at payments for hours. Only the automation pays then: the user may do so again. */
  isSlow: boolean;
  euros = 80;
  unconverted = 0;
  underway: { amount: number; arrival: number }[] = [];
  spentPerDay = new Map<string, number>();
  sent = 0;
  faults: string[] = [];
  waiting: { session: Session; goOn: () => void }[] = [];
  windows: Window[];
  #time: number;
  #seed: number;

  constructor(seed: number) {
    this.#seed = seed;
    this.isRough = seed % 5 > 0;
    this.isSlow = seed % 4 === 0;
    // In some of them midnight passes.
    this.#time = Date.UTC(2026, 0, 1, 23, seed % 3 ? 0 : 59);
    const stored = { bleap_cfg: JSON.stringify(config), bleap_auto: '1', bleap_trocken: '0' };
    for (const [key, text] of Object.entries(stored)) this.texts.set(key, text);
    this.written = new Map(this.texts);
    // One to three windows, opened last, because opening one copies `texts` and already draws
    // random numbers.
    this.windows = Array.from({ length: 1 + this.random(3) }, () => new Window(this));
  }

  /**
   * A seeded generator with 32 bits of state. `>>> 0` makes the mixed number unsigned, so the
   * result lies between 0 and `below` − 1.
   */
  random(below: number): number {
    this.#seed = (this.#seed + 0x6d2b79f5) | 0;
    let mixed = Math.imul(this.#seed ^ (this.#seed >>> 15), 1 | this.#seed);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) % below;
  }

  pick<T>(items: readonly T[]): T {
    return items[this.random(items.length)]!;
  }

  now = (): number => this.#time;

  /** Money that is due arrives. */
  pass(minutes: number): void {
    this.#time += minutes * minuteMs;
    for (const { amount } of this.underway.filter(({ arrival }) => arrival <= this.#time)) {
      this.unconverted += amount;
    }
    this.underway = this.underway.filter(({ arrival }) => arrival > this.#time);
  }

  /**
   * In two of three cases the caller is put into `waiting`; otherwise it goes straight on. With a
   * closed session it waits for good, since `letOneGoOn` drops such entries: that is how the work
   * of a closed page stops midway.
   */
  async step(session: Session): Promise<void> {
    if (!session.isOpen || this.random(3)) {
      await new Promise<void>((goOn) => this.waiting.push({ session, goOn }));
    }
  }

  fails = (oneIn: number): boolean => this.isRough && this.random(oneIn) === 0;

  letOneGoOn(): void {
    this.waiting = this.waiting.filter(({ session }) => session.isOpen);
    // With nothing waiting, `random(0)` gives NaN, which `splice` takes as 0, and `next` is
    // undefined.
    const [next] = this.waiting.splice(this.random(this.waiting.length), 1);
    next?.goOn();
  }

  async readCard(session: Session) {
    const fehler: string[] = [];
    await this.step(session);
    const usdc = this.areNodesDown ? 0 : this.unconverted;
    if (this.areNodesDown) fehler.push('base: no answer');
    // The user may convert money between the two readings. As the USDC are read first, converted
    // money may be counted twice but is not missed; the other order could make a full card look
    // empty.
    await this.step(session);
    const areEurosKnown = !this.areNodesDown;
    if (!areEurosKnown) fehler.push('arbitrum: no answer');
    const eure = areEurosKnown ? this.euros : 0;
    return { eure, eurePerChain: {}, usdc, fehler, areEurosKnown };
  }

  /** The exchange carries a request out. All that is the card's or on its way to it must leave it in need. */
  move(amount: number, requestedAt: number): void {
    // With 80 € the card counts 92.8 USDC, which is below 116, so a payment is right. Once 255.2
    // are under way the total is 348, and a second payment is a fault.
    const total =
      this.euros * rate + this.unconverted + this.underway.reduce((sum, one) => sum + one.amount, 0);
    if (total >= config.mindest * rate) this.faults.push(`${amount} sent to a card that has ${total}`);
    const day = new Date(requestedAt).toISOString().slice(0, 10);
    const spent = (this.spentPerDay.get(day) ?? 0) + amount + 0.5;
    if (spent > config.maxProTag * rate) this.faults.push(`${spent} sent on ${day}`);
    this.spentPerDay.set(day, spent);
    // Within the cool-down, which may have begun two minutes before the request, or within the automation's wait.
    const longest = this.isSlow ? 23 * 60 : 27;
    // Gives 1 to 27 minutes, or up to 23 hours on a slow device. 27 and the two minutes of
    // preparation stay below the cool-down of 30, so the money has arrived when the next payment
    // by hand becomes possible.
    this.underway.push({ amount, arrival: requestedAt + (1 + this.random(longest)) * minuteMs });
    this.pass(0);
    this.sent += 1;
  }

  /**
   * In rough schedules one call in six is refused up front. The others draw one of six outcomes: 1
   * is unclear and moves nothing, 2 is unclear and may move the money later, 3 moves it but
   * reports an unclear result, and the rest succeed.
   */
  async withdraw(session: Session, amount: number, latest: number): Promise<WithdrawResult> {
    await this.step(session);
    if (this.now() > latest || this.fails(6)) return { ok: false, fehler: 'refused' };
    const requestedAt = this.now();
    const outcome = this.isRough ? this.random(6) : 0;
    const unclear = { ok: false, fehler: 'timed out', roh: 'timed out', isUnclear: true } as const;
    if (outcome === 1) return unclear;
    if (outcome === 2) {
      // The browser gives up before the exchange begins.
      const relay = { isOpen: true };
      // The request has a session of its own, so closing the window does not stop it. If it is
      // held up for a minute or more, it lapses.
      void this.step(relay).then(() => {
        if (this.now() - requestedAt < minuteMs) this.move(amount, requestedAt);
      });
      return unclear;
    }
    this.move(amount, requestedAt);
    await this.step(session);
    return outcome === 3 ? unclear : { ok: true, id: '1' };
  }

  /** The browser is killed: what it had not brought to the disk yet is lost. */
  crash(): void {
    // `disk` is not rolled back, so after a crash the bookings can meet a store that knows less
    // than the disk does.
    this.texts = new Map(this.written);
    for (const window of this.windows) window.reload();
  }
}

class Window {
  device: Device;
  /** Other windows' writes arrive late. */
  late: [key: string, text: string][] = [];
  session!: Session;
  tab!: ReturnType<typeof createCardTab>;
  #texts!: Map<string, string>;
  #store!: ReturnType<typeof createCardStore>;
  #openTab!: () => void;
  showDashboard!: () => void;

  constructor(device: Device) {
    this.device = device;
    this.open();
  }

  open(): void {
    const { device } = this;
    const session = { isOpen: true };
    this.session = session;
    // A copy, so this window's store sees what others write only once `hear` brings it. Nothing is
    // late at first, as the copy holds what was written so far.
    this.#texts = new Map(device.texts);
    this.late = [];
    const store = createCardStore({
      getItem: (key) => this.#texts.get(key) ?? null,
      setItem: (key, text) => {
        if (device.isFull) throw new Error('full');
        this.#texts.set(key, text);
        device.texts.set(key, text);
        // The window's own write is newer than what is still late for the same key; hearing the
        // older text afterwards would undo it in this window alone.
        this.late = this.late.filter(([other]) => other !== key);
        for (const other of device.windows) if (other !== this) other.late.push([key, text]);
      },
    });
    this.#store = store;
    const disk = {
      read: async () => {
        await device.step(session);
        return device.disk;
      },
      write: async (history: TopUpHistory) => {
        await device.step(session);
        if (device.isFull || device.fails(30)) throw new Error('full');
        device.disk = history;
        await device.step(session);
      },
    };
    const bookings = createBookings(store, disk);
    const { now } = device;
    const readCard = () => device.readCard(session);
    const topUp = createTopUp({
      store,
      bookings,
      exclusively: (_isDryRun, work) => this.#lock(work),
      readCard,
      withdraw: (_connection, _asset, amount, _address, _network, latest) =>
        device.withdraw(session, amount, latest!),
      now,
    });
    const addresses = { read: (): CardAddresses => ({ evm: address }), store: () => true };
    const fetchRate = async () => (device.fails(10) ? undefined : { rate, source: 'Binance' });
    this.showDashboard = () => void readAndNoteArrivals({ store, bookings, readCard, now }, addresses.read());
    // Shares store, bookings and session with the former tab, whose unfinished work therefore runs
    // on beside the new one.
    this.#openTab = () => {
      this.tab = createCardTab({ store, bookings, topUp, readCard, fetchRate, addresses, now });
      this.tab.setPortfolio({ balances, connections });
      store.refresh();
      this.tab.refreshRate();
      void this.tab.runAutoCheck();
    };
    this.#openTab();
  }

  async #lock(work: () => Promise<void>): Promise<void> {
    const { device, session } = this;
    // A top-up that finds the lock taken is dropped, not queued.
    if (device.lockedBy) return;
    device.lockedBy = session;
    await work();
    if (device.lockedBy === session) device.lockedBy = undefined;
  }

  changeTab(): void {
    this.#openTab();
  }

  reload(): void {
    const { device, session } = this;
    // Closing the session first makes its pending steps stay undone; then its lock is freed, and
    // `open` begins a new session with a fresh copy of the storage.
    session.isOpen = false;
    if (device.lockedBy === session) device.lockedBy = undefined;
    this.open();
  }

  hear(): void {
    // One write at a time, oldest first, so a window may have to act while it knows just a part of
    // what another one has stored.
    const [write] = this.late.splice(0, 1);
    if (!write) return;
    this.#texts.set(...write);
    this.#store.refresh();
  }
}

type Action = (window: Window, device: Device) => void;

const calmActions: Action[] = [
  ({ tab }) => void tab.runAutoCheck(),
  ({ tab }, { isSlow }) => void (isSlow || tab.topUpNow(tab.plan())),
  (window) => window.changeTab(),
  (window) => window.showDashboard(),
  (window) => window.hear(),
  (_, device) => device.pass(device.pick([0.2, 2, 10, 31])),
  (_, device) => device.pass(device.pick([0.2, 2, 10, device.isSlow ? 300 : 31])),
  (_, device) => void (device.written = new Map(device.texts)),
  // The user converts what has arrived, and spends it.
  (_, device) => {
    device.euros += device.unconverted / rate;
    device.unconverted = 0;
  },
  (_, device) => void (device.euros *= device.random(10) / 10),
];
/**
 * The calm actions are in here twice, so 4 of the 24 entries are disturbances. A full disk or dead
 * nodes last until a later draw ends them.
 */
const roughActions: Action[] = [
  ...calmActions,
  ...calmActions,
  (window) => window.reload(),
  (_, device) => device.crash(),
  (_, device) => void (device.isFull = device.random(3) === 0),
  (_, device) => void (device.areNodesDown = device.random(3) === 0),
];

/** Plays one schedule; gives what went wrong and how often money was sent. */
async function play(seed: number) {
  const device = new Device(seed);
  for (let turns = 60 + device.random(80); turns > 0; turns -= 1) {
    if (device.random(3) === 0) {
      device.pick(device.isRough ? roughActions : calmActions)(device.pick(device.windows), device);
    } else device.letOneGoOn();
    // Zero to eleven microtask turns pass before the next move, so actions meet the running
    // promise chains at different depths.
    for (let ticks = device.random(12); ticks > 0; ticks -= 1) await Promise.resolve();
  }
  return device;
}

test(`in ${runs} random schedules no due top-up is paid twice, and the daily cap holds`, async () => {
  const faults: string[] = [];
  let sent = 0;
  for (let seed = 0; seed < runs && faults.length < 5; seed += 1) {
    const device = await play(seed);
    sent += device.sent;
    faults.push(...device.faults.map((fault) => `${seed}: ${fault}`));
  }
  expect(faults).toEqual([]);
  // Without this, code that pays nothing at all would pass the test.
  expect(sent).toBeGreaterThan(runs / 2);
}, 60_000);
