import { dryRunKey, readAddressesFrom, whenCardChanges } from '../engine/cardAddresses.ts';
import type { TopUpConfig } from './decision.ts';
import { emptyHistory, type TopUpHistory } from './history.ts';
import { readStoredJson, type TextStore, writeStoredJson } from './storedJson.ts';

/** One line about a top-up. */
export interface TopUpLogEntry {
  ts: number;
  text: string;
  /** False for a refusal or a failure. */
  gut: boolean;
}

/** Everything about the card that outlives its screen. */
export interface CardRecords {
  config: TopUpConfig;
  history: TopUpHistory;
  /**
   * The names of payments that the card has shown. They stand apart from the history: another window may be writing a
   * payment into that.
   */
  arrived: number[];
  /** Newest first. */
  log: TopUpLogEntry[];
  isAutomatic: boolean;
  isDryRun: boolean;
  isGuideHidden: boolean;
  isGuideOpen: boolean;
}

interface CardState extends CardRecords {
  /** A top-up is running in this window. */
  isBusy: boolean;
  /** The line that stands in the stored log until this window knows the outcome. */
  provisional?: TopUpLogEntry;
}

const defaultConfig: TopUpConfig = {
  soll: 300,
  mindest: 100,
  maxJeAuszahlung: 350,
  maxProTag: 700,
  sperrfristMin: 30,
};
const logLength = 12;

interface Field<Value> {
  key: string;
  read: (key: string, texts: TextStore) => Value;
}

const fields: { [Name in keyof CardRecords]: Field<CardRecords[Name]> } = {
  config: { key: 'bleap_cfg', read: (key, texts) => readStoredJson(key, defaultConfig, texts) },
  history: { key: 'bleap_verlauf', read: (key, texts) => readStoredJson(key, emptyHistory, texts) },
  arrived: { key: 'bleap_angekommen', read: (key, texts) => readStoredJson<number[]>(key, [], texts) },
  log: { key: 'bleap_log', read: readLog },
  isAutomatic: { key: 'bleap_auto', read: (key, texts) => texts.getItem(key) === '1' },
  isDryRun: { key: dryRunKey, read: (key, texts) => texts.getItem(key) !== '0' },
  isGuideHidden: { key: 'tl_karte_erledigt', read: (key, texts) => texts.getItem(key) === '1' },
  isGuideOpen: { key: 'tl_karte_offen', read: (key, texts) => texts.getItem(key) !== '0' },
};
const names = Object.keys(fields) as (keyof CardRecords)[];
const settingNames = ['config', 'isAutomatic', 'isDryRun'] as const;

const emptyTexts: TextStore = { getItem: () => null, setItem: () => {} };

/** The card's entries in the local store, and what the screen shows of them, also when the store takes nothing. */
export function createCardStore(texts: TextStore) {
  let state: CardState = { ...readRecords(emptyTexts), isBusy: false };
  const listeners = new Set<() => void>();

  function show(changes: Partial<CardState>): void {
    state = { ...state, ...changes };
    for (const listener of listeners) listener();
  }

  /** What is stored now, whichever window wrote it. Raises when the store fails. */
  const read = (): CardRecords => readRecords(texts);

  /** The same, or what the screen shows where the store fails. */
  function newest(): CardRecords {
    try {
      return read();
    } catch {
      return state;
    }
  }

  /** Gives whether the store took it. */
  function write<Name extends keyof CardRecords>(name: Name, value: CardRecords[Name]): boolean {
    return writeStoredJson(fields[name].key, typeof value === 'boolean' ? Number(value) : value, texts);
  }

  return {
    getState: () => state,
    subscribe: (listener: () => void) => {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    read,
    /** The card's addresses, likewise. */
    readAddresses: () => readAddressesFrom(texts),
    newest,
    write,
    show,
    /** Shows what other windows have stored. */
    refresh: (): void => {
      try {
        show(read());
      } catch {
        // The screen keeps what it has.
      }
    },
    save(changes: Partial<CardRecords>): void {
      show(changes);
      for (const name of names) if (name in changes) write(name, changes[name]!);
    },
    /** Gives a new installation its settings. */
    storeMissingSettings(): void {
      try {
        for (const name of settingNames) {
          if (texts.getItem(fields[name].key) === null) write(name, state[name]);
        }
      } catch {
        // They are the defaults.
      }
    },
    appendLogEntry(text: string, gut: boolean, ts = Date.now()): void {
      saveLog([{ ts, text, gut }, ...newest().log]);
    },
    /** Stores a line for the case that the page closes. Gives the function that puts the final one in its place. */
    appendProvisionalEntry(provisional: TopUpLogEntry): (final: TopUpLogEntry) => void {
      saveLog([provisional, ...newest().log], { provisional });
      return (final) =>
        saveLog([final, ...withoutEntry(newest().log, provisional)], { provisional: undefined });
    },
    /** A line that the user has not seen yet stays. */
    clearLog(): void {
      const log = state.provisional ? [state.provisional] : [];
      show({ log });
      write('log', log);
    },
  };

  function saveLog(entries: TopUpLogEntry[], changes: Partial<CardState> = {}): void {
    const log = entries.slice(0, logLength);
    show({ ...changes, log });
    // In a full store an old line has to make room.
    for (let kept = log.length; kept > 0 && !write('log', log.slice(0, kept)); kept -= 1);
  }
}

export type CardStore = ReturnType<typeof createCardStore>;

/** Reaches for the browser's store only when it is used: a browser that blocks it raises then. */
export const cardStore = createCardStore({
  getItem: (key) => localStorage.getItem(key),
  setItem: (key, text) => localStorage.setItem(key, text),
});

whenCardChanges((wasArmed) => {
  cardStore.refresh();
  if (wasArmed) cardStore.appendLogEntry('Neue Kartenadresse — wieder Trockenlauf.', false);
});

export const withoutEntry = (log: TopUpLogEntry[], entry: TopUpLogEntry | undefined): TopUpLogEntry[] =>
  log.filter(({ ts, text }) => ts !== entry?.ts || text !== entry.text);

function readRecords(texts: TextStore): CardRecords {
  const entries = names.map((name) => [name, fields[name].read(fields[name].key, texts)]);
  return Object.fromEntries(entries);
}

function readLog(key: string, texts: TextStore): TopUpLogEntry[] {
  const log = readStoredJson<TopUpLogEntry[]>(key, [], texts);
  return log.filter((entry) => Number.isFinite(entry?.ts) && typeof entry.text === 'string');
}
