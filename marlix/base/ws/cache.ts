import type { Dict, Int, OHLCV, Str } from '../records.ts';
import { MovingList, setHidden } from './movingList.ts';

type Table<Value> = { [key: string]: Value };
const table = <Value>(): Table<Value> => Object.create(null);

/** How many records a caller gets now. */
const atMost = (count: number, limit: Int) => Math.min(count, limit ?? count);

/** Records in the order of their arrival; with a maximal size the oldest give way. */
export class BoundedList<Item = any> extends MovingList<Item> {
  declare maxSize: Int;

  constructor(maxSize?: Int) {
    super();
    setHidden<BoundedList>(this, { maxSize });
  }

  clear(): void {
    this.length = 0;
  }

  /**
   * Makes room for one more record and returns what had to go. As all others move up each time, a long list lets
   * the oldest go a few at a time.
   */
  protected dropOldest(): Item[] {
    if (!this.maxSize || this.length < this.maxSize) return [];
    const oldest = this.slice(0, Math.max(1, this.maxSize >> 6));
    this.removeAt(0, oldest.length);
    return oldest;
  }
}

/** Knows how many records are new since a symbol, or the whole cache, was last read. */
export class RecordCache<Item extends Dict = Dict> extends BoundedList<Item> {
  /** By symbol the number of new records; where records are keyed, the set of their keys. */
  declare newUpdatesBySymbol: Table<any>;
  declare clearUpdatesBySymbol: Table<boolean>;
  declare allNewUpdates: number;
  declare clearAllUpdates: boolean;
  declare nestedNewUpdatesBySymbol: boolean;
  declare hashmap: Table<Table<Item>>;

  constructor(maxSize?: Int) {
    super(maxSize);
    setHidden<RecordCache>(this, {
      newUpdatesBySymbol: table(),
      clearUpdatesBySymbol: table(),
      allNewUpdates: 0,
      clearAllUpdates: false,
      nestedNewUpdatesBySymbol: false,
      hashmap: table(),
    });
  }

  append(record: Item): void {
    this.dropOldest();
    this.push(record);
    this.forgetReadUpdates(record.symbol);
    this.newUpdatesBySymbol[record.symbol] = (this.newUpdatesBySymbol[record.symbol] ?? 0) + 1;
    this.allNewUpdates++;
  }

  /** The number of records that are new to the caller, whose next call starts from zero. */
  getLimit(symbol?: Str, limit?: Int): Int {
    if (symbol === undefined) {
      this.clearAllUpdates = true;
      return atMost(this.allNewUpdates, limit);
    }
    this.clearUpdatesBySymbol[symbol] = true;
    const updates = this.newUpdatesBySymbol[symbol];
    if (updates === undefined) return limit;
    return atMost(this.nestedNewUpdatesBySymbol ? updates.size : updates, limit);
  }

  override clear(): void {
    super.clear();
    this.hashmap = table();
    this.forgetAllUpdates();
  }

  protected forgetReadUpdates(symbol: string): void {
    if (this.clearAllUpdates) this.forgetAllUpdates();
    if (!this.clearUpdatesBySymbol[symbol]) return;
    this.clearUpdatesBySymbol[symbol] = false;
    delete this.newUpdatesBySymbol[symbol];
  }

  private forgetAllUpdates(): void {
    this.clearAllUpdates = false;
    this.clearUpdatesBySymbol = table();
    this.newUpdatesBySymbol = table();
    this.allNewUpdates = 0;
  }
}

/** One record per symbol and key: an update changes the record in place and makes it the newest. */
abstract class KeyedCache<Item extends Dict> extends RecordCache<Item> {
  protected abstract get key(): string;

  constructor(maxSize?: Int) {
    super(maxSize);
    setHidden<RecordCache>(this, { nestedNewUpdatesBySymbol: true });
  }

  override append(record: Item): void {
    const { symbol, [this.key]: key } = record;
    const records = (this.hashmap[symbol] ??= table());
    const held = records[key];
    if (held) {
      this.remove(held);
      if (held !== record) Object.assign(held, record);
    } else {
      records[key] = record;
      for (const oldest of this.dropOldest()) this.forget(oldest);
    }
    this.push(held ?? record);
    this.forgetReadUpdates(symbol);
    const updates: Set<string> = (this.newUpdatesBySymbol[symbol] ??= new Set());
    const counted = updates.size;
    updates.add(key);
    this.allNewUpdates += updates.size - counted;
  }

  private forget(record: Item): void {
    const { symbol, [this.key]: key } = record;
    delete this.hashmap[symbol]?.[key];
    if (this.newUpdatesBySymbol[symbol]?.delete(key)) this.allNewUpdates--;
  }
}

/** Orders and own trades. */
export class SymbolIdCache<Item extends Dict = Dict> extends KeyedCache<Item> {
  protected get key() {
    return 'id';
  }
}

/** Positions; none is ever dropped. */
export class SymbolSideCache<Item extends Dict = Dict> extends KeyedCache<Item> {
  constructor() {
    super(undefined);
  }

  protected get key() {
    return 'side';
  }
}

/** Candles by their opening time. */
export class CandleCache extends BoundedList<OHLCV> {
  declare hashmap: Table<OHLCV>;
  /** The opening times touched since the last read. */
  declare sizeTracker: Set<number>;
  declare newUpdates: number;
  declare clearUpdates: boolean;

  constructor(maxSize?: Int) {
    super(maxSize);
    setHidden<CandleCache>(this, {
      hashmap: table(),
      sizeTracker: new Set(),
      newUpdates: 0,
      clearUpdates: false,
    });
  }

  append(candle: OHLCV): void {
    const time = candle[0]!;
    const held = this.hashmap[time];
    if (held) {
      Object.assign(held, candle);
    } else {
      this.hashmap[time] = candle;
      for (const [oldest] of this.dropOldest()) delete this.hashmap[oldest!];
      this.push(candle);
    }
    if (this.clearUpdates) this.sizeTracker.clear();
    this.clearUpdates = false;
    this.sizeTracker.add(time);
    this.newUpdates = this.sizeTracker.size;
  }

  getLimit(_symbol?: Str, limit?: Int): number {
    this.clearUpdates = true;
    return atMost(this.newUpdates, limit);
  }

  override clear(): void {
    super.clear();
    this.hashmap = table();
    this.sizeTracker.clear();
    this.newUpdates = 0;
  }
}
