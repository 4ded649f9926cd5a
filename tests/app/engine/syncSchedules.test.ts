/*
 * Plays pseudo-random schedules in which several devices share their connections through one
 * service, then checks that nothing was lost and that the devices agree. The real store and sync
 * run on storage kept in memory; reads, writes, pulls and pushes pass through `World.step`, which
 * may hold them back or make them fail. Actions are started without being awaited, so they overlap
 * in many orders. Before the comparison, failures are switched off, open work is finished and the
 * devices sync in turn. The choices of a schedule derive from its seed, which each fault names.
 */
import { expect, test } from 'vitest';
import { restoreState } from '../../../app/engine/backup.ts';
import { connectionsKey, createConnectionStore } from '../../../app/engine/connectionStore.ts';
import { createDeviceSync } from '../../../app/engine/deviceSync.ts';
import type { CardAddresses, ConnectionRecord, SyncPayload } from '../../../app/engine/records.ts';
import type { SecureStorage } from '../../../app/engine/storage.ts';
import { type PulledState, SyncConflict } from '../../../app/engine/syncProtocol.ts';

const runs = 10_000;
const passwords = ['Mulde-Fichtena-Dienstag-4', 'Amsel-Kupfer-Leiter-7'] as const;

/** One opened page. Whatever it was doing when it closes stays undone. */
interface Session {
  /**
   * Goes from true to false once. A reopened page gets a new session object, so tasks of the old
   * page cannot come back to life.
   */
  isOpen: boolean;
}

/** Several devices and one service. Every storage and network step waits until the schedule lets it go on. */
class World {
  /** The service keeps one state for each password. */
  states = new Map<string, PulledState>();
  /** Uploads that arrive after their sender has given up. */
  late: (() => void)[] = [];
  waiting: { session: Session; goOn: () => void }[] = [];
  /**
   * Tasks that were started and have not ended. `finishAll` runs until this is empty, so a task
   * that can no longer end must be taken out.
   */
  running = new Set<{ session: Session }>();
  /** The API key stands for the connection: ids may differ after a sign-in. */
  added = new Set<string>();
  /**
   * Counts removals by API key. A key with a count above zero may be missing at the end.
   */
  removals = new Map<string, number>();
  isRough: boolean;
  #seed: number;
  #time = Date.UTC(2026, 0, 1);
  #uploads = 0;

  constructor(seed: number) {
    this.#seed = seed;
    // Seeds divisible by three play a calm world, without failures; the other two thirds are
    // rough.
    this.isRough = seed % 3 > 0;
  }

  /**
   * Gives a whole number from 0 to `below` - 1; `>>> 0` keeps it from being negative. Each call
   * moves the seed on, so one call more or less changes the rest of the schedule.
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

  now(): number {
    // Moves on by 0, 400 or 800 ms for each call, so two events can bear the same time.
    return (this.#time += this.random(3) * 400);
  }

  /** In a rough world one step in `oneIn` fails. */
  async step(session: Session, oneIn = 40): Promise<void> {
    // An open page waits about half the time. A closed one always waits, and `letOneGoOn` throws
    // its entry away, so its task stops here for good.
    if (!session.isOpen || this.random(2)) {
      await new Promise<void>((goOn) => this.waiting.push({ session, goOn }));
    }
    if (this.isRough && this.random(oneIn) === 0) throw new Error('failed');
  }

  letOneGoOn(): void {
    this.waiting = this.waiting.filter(({ session }) => session.isOpen);
    // With nothing waiting, `random(0)` is NaN, which `splice` treats as 0. `next` is then
    // undefined and nothing happens.
    const [next] = this.waiting.splice(this.random(this.waiting.length), 1);
    next?.goOn();
  }

  async finishAll(): Promise<void> {
    while (this.running.size) {
      this.letOneGoOn();
      // Gives the released task a chance to run to its next step or its end. Without this pause
      // the loop would never see `running` shrink.
      await Promise.resolve();
    }
  }

  stateOf(password: string): PulledState {
    return this.states.get(password) ?? { found: false };
  }

  async pull(session: Session, password: string): Promise<PulledState> {
    await this.step(session, 8);
    // The state is read between two steps, so another device may replace it before the caller gets
    // it.
    const state = this.stateOf(password);
    await this.step(session);
    return state;
  }

  async push(session: Session, password: string, payload: SyncPayload, vorher: string): Promise<void> {
    const upload = () => {
      const state = this.stateOf(password);
      // An upload must name the `iv` of the state it replaces, or an empty string if there is
      // none. If two devices have both pulled `iv` 4, the first upload makes it 5 and the second,
      // still naming 4, is a conflict.
      if ((state.found ? state.iv : '') !== vorher) throw new SyncConflict('409');
      this.states.set(password, { found: true, ...payload, iv: String((this.#uploads += 1)) });
    };
    await this.step(session, 8);
    if (this.isRough && this.random(8) === 0) {
      // The sender sees a failure, yet the upload may still arrive. It is compared with the state
      // that lies there then, not with the present one.
      this.late.push(upload);
      throw new Error('timed out');
    }
    upload();
    // A failure here comes after the state was stored: the sender takes a successful upload for a
    // failed one.
    await this.step(session, 6);
  }
}

class Device {
  /**
   * What outlasts a page: `open` replaces the session, store and sync, but leaves these texts
   * alone.
   */
  texts = new Map<string, string>();
  addresses: CardAddresses = {};
  backups: SyncPayload[] = [];
  world: World;
  #clockError: number;
  session: Session = { isOpen: true };
  store!: ReturnType<typeof createConnectionStore>;
  sync!: ReturnType<typeof createDeviceSync>;
  #storage!: SecureStorage;

  constructor(world: World) {
    this.world = world;
    // Each device's clock is wrong by a fixed -2 to 2 hours; a draw of 0 gives -2 hours.
    this.#clockError = (world.random(5) - 2) * 3_600_000;
    this.open();
  }

  open(): void {
    const { world, texts } = this;
    const session = { isOpen: true };
    // Belongs to one page. Shared with the next page, it would make new tasks wait for old ones
    // that never end.
    const lastTasks = new Map<string, Promise<unknown>>();
    const read = async (key: string) => {
      await world.step(session);
      return texts.get(key);
    };
    this.session = session;
    this.#storage = {
      get: read,
      read,
      set: async (key, text) => {
        await world.step(session);
        // The page may have closed since the step was passed. The write is then left out, and the
        // promise never settles, so the old task neither goes on nor reports an error.
        if (!session.isOpen) return new Promise(() => {});
        texts.set(key, text);
      },
      remove: async (key) => void texts.delete(key),
      inOrder: (name, task) => {
        const result = (lastTasks.get(name) ?? Promise.resolve()).then(task);
        // The queue keeps a version that swallows the error, so a failed task does not stop the
        // next one. The caller still gets the failure through `result`.
        lastTasks.set(
          name,
          result.catch(() => {}),
        );
        return result;
      },
    };
    this.store = createConnectionStore(this.#storage);
    this.sync = createDeviceSync({
      storage: this.#storage,
      cardAddresses: {
        read: () => this.addresses,
        store: (addresses) => (this.addresses = { ...this.addresses, ...addresses }),
      },
      now: () => this.now(),
      pull: (password) => world.pull(session, password),
      push: (password, state, vorher) => world.push(session, password, state, vorher),
    });
  }

  close(): void {
    const { world, session } = this;
    session.isOpen = false;
    // The steps of a closed page are never released, so its tasks would keep `finishAll` waiting
    // for ever.
    for (const task of world.running) if (task.session === session) world.running.delete(task);
    this.open();
  }

  now(): number {
    return this.world.now() + this.#clockError;
  }

  get list(): ConnectionRecord[] {
    // Reads the stored text directly, without a step, so looking at the list neither waits nor
    // fails.
    return JSON.parse(this.texts.get(connectionsKey) ?? '[]');
  }

  start(task: () => Promise<unknown>): void {
    const entry = { session: this.session };
    // Success and failure both end the task, as failed steps are part of a rough schedule.
    const end = () => this.world.running.delete(entry);
    this.world.running.add(entry);
    task().then(end, end);
  }

  async add(): Promise<void> {
    const { world } = this;
    const isDouble = world.isRough && world.added.size > 0 && world.random(6) === 0;
    const number = world.now() + world.random(1e9);
    const apiKey = isDouble ? world.pick([...world.added]) : `key-${number}`;
    await this.store.add({
      id: `c-${number}`,
      exchange: 'kraken',
      label: 'Kraken',
      apiKey,
      apiSecret: 'secret',
      createdAt: '',
    });
    // Noted only once the store has accepted it: a connection whose adding failed need not be
    // there at the end.
    world.added.add(apiKey);
    await this.sync.pushLocal();
  }

  async remove(): Promise<void> {
    if (!this.list.length) return;
    const { removals } = this.world;
    const { id, apiKey } = this.world.pick(this.list);
    // Counted before the store is asked. If the page closes during the removal, the code after it
    // never runs, though the connection may already be gone.
    removals.set(apiKey, (removals.get(apiKey) ?? 0) + 1);
    try {
      await this.store.remove(id);
    } catch {
      // The user sees it stay, so stay it must.
      removals.set(apiKey, removals.get(apiKey)! - 1);
    }
    await this.sync.pushLocal();
  }

  async retest(): Promise<void> {
    if (!this.list.length) return;
    const { id } = this.world.pick(this.list);
    const lastTestAt = new Date(this.now()).toISOString();
    await this.store.update(id, { lastTestStatus: this.world.pick(['ok', 'error']), lastTestAt });
    await this.sync.pushLocal();
  }

  async restore(): Promise<void> {
    const backup = this.backups.pop();
    if (backup) await restoreState(this.#storage, backup);
  }
}

type Action = (device: Device) => void;

const calmActions: Action[] = [
  (device) => device.start(() => device.add()),
  (device) => device.start(() => device.remove()),
  (device) => device.start(() => device.retest()),
  (device) => device.start(() => device.sync.syncNow()),
  (device) => void (device.addresses = { ...device.addresses, evm: `0x${device.now()}` }),
];

/**
 * The five calm actions are listed twice, which makes 10 of 18 entries: each comes up twice as
 * often as each of the eight others.
 */
const roughActions: Action[] = [
  ...calmActions,
  ...calmActions,
  (device) => device.start(() => device.sync.disable()),
  (device) => device.start(() => device.sync.enable(device.world.pick(passwords))),
  (device) => device.close(),
  (device) =>
    device.backups.push({ connections: device.list, revision: new Date(device.now()).toISOString() }),
  (device) => device.start(() => device.restore()),
  // An update from a version that did not keep this key.
  (device) => device.texts.delete('tallora_sync_ids'),
  ({ world }) => deliverLateUpload(world),
  // The service loses its data.
  ({ world }) => world.states.clear(),
];

function deliverLateUpload(world: World): void {
  try {
    // `shift` takes the upload off the list before it runs, so even a refused one is used up and
    // loops over `late` come to an end.
    world.late.shift()?.();
  } catch {
    // Refused: another state lies there.
  }
}

/** Plays one schedule; the answer names what went wrong. */
async function play(seed: number): Promise<string | undefined> {
  const world = new World(seed);
  const devices = Array.from({ length: 2 + world.random(2) }, () => new Device(world));
  // Remembered here, because `world.isRough` is set to false before the final checks, which still
  // have to know the kind of world.
  const { isRough } = world;
  for (const device of devices) {
    device.start(() => device.add());
    if (!isRough) await world.finishAll();
    device.start(() => device.sync.enable(passwords[0]));
    if (!isRough) await world.finishAll();
  }

  for (let turns = 40 + world.random(60); turns > 0; turns -= 1) {
    if (world.random(4) === 0) world.pick(isRough ? roughActions : calmActions)(world.pick(devices));
    else world.letOneGoOn();
    // Between 0 and 11 promise turns, so that the next action meets running tasks at different
    // depths.
    for (let ticks = world.random(12); ticks > 0; ticks -= 1) await Promise.resolve();
  }

  // The order matters: failures stop first, then open tasks end, then late uploads arrive. None of
  // them can disturb the rounds that follow.
  world.isRough = false;
  await world.finishAll();
  while (world.late.length) deliverLateUpload(world);
  // What the last device uploads in one round reaches the first device only in the next, so a
  // single round would not do.
  for (let round = 1; round <= 3; round += 1) {
    for (const device of devices) {
      const isSignedIn = device.texts.get('tallora_sync_pass') === passwords[0];
      device.start(() => (isSignedIn ? device.sync.syncNow() : device.sync.enable(passwords[0])));
      await world.finishAll();
    }
  }

  const state = world.stateOf(passwords[0]);
  const shared = state.found ? state : undefined;
  const keys = new Set(shared?.connections.map(({ apiKey }) => apiKey));
  for (const key of world.added) {
    const isRemoved = Boolean(world.removals.get(key));
    if (!keys.has(key) && !isRemoved) return `${seed}: ${key} is lost`;
    // Checked in calm worlds only. In rough ones a restored backup or a second adding of the same
    // key may rightly bring it back.
    if (keys.has(key) && isRemoved && !isRough) return `${seed}: ${key} came back`;
  }
  for (const { list, addresses } of devices) {
    // Compares the texts, so the order of the connections and their fields must agree as well.
    if (JSON.stringify(list) !== JSON.stringify(shared?.connections ?? []))
      return `${seed}: the lists differ`;
    if (shared && addresses.evm !== shared.bleap?.evm) return `${seed}: the card addresses differ`;
  }
  return undefined;
}

test(`in ${runs} random schedules no connection is lost and all devices agree`, async () => {
  const faults: string[] = [];
  // Stops after five faults, which keeps a broken run short and its report readable.
  for (let seed = 0; seed < runs && faults.length < 5; seed += 1) {
    const fault = await play(seed);
    if (fault) faults.push(fault);
  }
  expect(faults).toEqual([]);
}, 60_000);
