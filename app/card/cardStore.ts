import type { TopUpConfig } from './decision.ts';
import { emptyHistory, type TopUpHistory } from './history.ts';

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
}

export type TextStore = Pick<Storage, 'getItem' | 'setItem'>;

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
  read: (text: string | null) => Value;
}

const fields: { [Name in keyof CardRecords]: Field<CardRecords[Name]> } = {
  config: { key: 'bleap_cfg', read: (text) => parseRecord(text, defaultConfig) },
  history: { key: 'bleap_verlauf', read: (text) => parseRecord(text, emptyHistory) },
  log: { key: 'bleap_log', read: parseLog },
  isAutomatic: { key: 'bleap_auto', read: (text) => text === '1' },
  isDryRun: { key: 'bleap_trocken', read: (text) => text !== '0' },
  isGuideHidden: { key: 'tl_karte_erledigt', read: (text) => text === '1' },
  isGuideOpen: { key: 'tl_karte_offen', read: (text) => text !== '0' },
};
const names = Object.keys(fields) as (keyof CardRecords)[];
const settingNames = ['config', 'isAutomatic', 'isDryRun'] as const;

/** The card's entries in the local store, and what the screen shows of them, also when the store takes nothing. */
export function createCardStore(texts: TextStore) {
  let state: CardState = { ...parse(() => null), isBusy: false };
  const listeners = new Set<() => void>();

  function show(changes: Partial<CardState>): void {
    state = { ...state, ...changes };
    for (const listener of listeners) listener();
  }

  /** What is stored now, whichever window wrote it. Raises when the store fails. */
  const read = (): CardRecords => parse((key) => texts.getItem(key));

  /** Whether the store took it. */
  function write<Name extends keyof CardRecords>(name: Name, value: CardRecords[Name]): boolean {
    const text = typeof value === 'boolean' ? String(Number(value)) : JSON.stringify(value);
    const { key } = fields[name];
    try {
      texts.setItem(key, text);
      return texts.getItem(key) === text;
    } catch {
      return false;
    }
  }

  return {
    getState: () => state,
    subscribe: (listener: () => void) => {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    read,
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
      const log = [{ ts, text, gut }, ...newestLog()].slice(0, logLength);
      show({ log });
      // In a full store an old line has to make room.
      for (let kept = log.length; kept > 0 && !write('log', log.slice(0, kept)); kept -= 1);
    },
  };

  function newestLog(): TopUpLogEntry[] {
    try {
      return read().log;
    } catch {
      return state.log;
    }
  }
}

export type CardStore = ReturnType<typeof createCardStore>;

/** Reaches for the browser's store only when it is used: a browser that blocks it raises then. */
export const cardStore = createCardStore({
  getItem: (key) => localStorage.getItem(key),
  setItem: (key, text) => localStorage.setItem(key, text),
});

function parse(readText: (key: string) => string | null): CardRecords {
  const entries = names.map((name) => [name, fields[name].read(readText(fields[name].key))]);
  return Object.fromEntries(entries);
}

/** The default's fields overlaid by the stored ones that have the same type. */
function parseRecord<Fields extends object>(text: string | null, defaults: Fields): Fields {
  const stored = parseJson(text);
  if (typeof stored !== 'object' || stored === null) return defaults;
  const usable = Object.entries(stored).filter(
    ([name, value]) => typeof value === typeof defaults[name as keyof Fields],
  );
  return { ...defaults, ...Object.fromEntries(usable) };
}

function parseLog(text: string | null): TopUpLogEntry[] {
  const log = parseJson(text);
  if (!Array.isArray(log)) return [];
  return log.filter((entry) => Number.isFinite(entry?.ts) && typeof entry.text === 'string');
}

function parseJson(text: string | null): unknown {
  try {
    return JSON.parse(text ?? '');
  } catch {
    return undefined;
  }
}
