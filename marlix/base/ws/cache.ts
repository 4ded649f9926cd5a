import type { Dict, Int, OHLCV, Str, Trade } from '../records.ts';
import { isEmpty, isPlain } from '../support/dictionaries.ts';
import { MovingList, setHidden } from './movingList.ts';

type Table<Value> = { [key: string]: Value };
const table = <Value>(): Table<Value> => Object.create(null);

/** How many records a caller gets now. */
const atMost = (count: number, limit: Int) => Math.min(count, limit ?? count);

/** Which arrivals a reader was last given, and in which round. */
interface Reading {
  after: number;
  upTo: number;
  round: number;
}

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

  /** Makes room for one more record and returns what had to go. */
  protected dropOldest(): Item[] {
    if (!this.maxSize || this.length < this.maxSize) return [];
    const oldest = this.slice(0, this.length - this.maxSize + 1);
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
  /** Beside each record, the number of its latest arrival. */
  declare arrivals: number[];
  declare lastArrival: number;
  /** By symbol; under "" that of all symbols. */
  declare readings: Map<string, Reading>;

  constructor(maxSize?: Int) {
    super(maxSize);
    setHidden<RecordCache>(this, {
      newUpdatesBySymbol: table(),
      clearUpdatesBySymbol: table(),
      allNewUpdates: 0,
      clearAllUpdates: false,
      nestedNewUpdatesBySymbol: false,
      hashmap: table(),
      arrivals: [],
      lastArrival: 0,
      readings: new Map(),
    });
  }

  append(record: Item): void {
    this.dropOldest();
    this.addNewest(record);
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

  /**
   * The records that came since these symbols, or all, were last read; readers of other symbols take none away. All
   * who read in one round were woken together, and get the same.
   */
  unread(round: number, symbols?: readonly string[]): Item[] {
    const ofAll = symbols ? Infinity : this.startReading('', round);
    const starts = symbols && new Map(symbols.map((symbol) => [symbol, this.startReading(symbol, round)]));
    const earliest = starts ? Math.min(...starts.values()) : ofAll;
    let position = this.length;
    while (position > 0 && this.arrivals[position - 1]! > earliest) position--;
    const found: Item[] = [];
    for (; position < this.length; position++) {
      const record = this[position]!;
      if (this.arrivals[position]! > (starts?.get(record.symbol) ?? ofAll)) found.push(record);
    }
    return found;
  }

  override clear(): void {
    super.clear();
    this.arrivals = [];
    this.hashmap = table();
    this.forgetAllUpdates();
  }

  protected addNewest(record: Item): void {
    this.push(record);
    this.arrivals.push(++this.lastArrival);
  }

  protected override removeAt(position: number, count = 1): void {
    super.removeAt(position, count);
    this.arrivals.splice(position, count);
  }

  private startReading(symbol: string, round: number): number {
    const last = this.readings.get(symbol);
    const after = (last?.round === round ? last.after : last?.upTo) ?? 0;
    this.readings.set(symbol, { after, upTo: this.lastArrival, round });
    return after;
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

/**
 * Public trades. There are many, and all others move up when the oldest goes: so the list first grows a little beyond
 * its size, and then lets several go at once. Readers get no more than its size.
 */
export class TradeCache extends RecordCache<Trade> {
  protected override dropOldest(): Trade[] {
    const { maxSize = 0 } = this;
    return this.length < maxSize + (maxSize >> 6) ? [] : super.dropOldest();
  }
}

/** Whether a member tells nothing: it is missing, an empty list, or a fee without any value. */
const isAbsent = (value: unknown) =>
  isEmpty(value) || (isPlain(value) && Object.values(value).every((member) => member === undefined));

/** One record per symbol and key: an update changes the record in place and makes it the newest. */
abstract class KeyedCache<Item extends Dict> extends RecordCache<Item> {
  /** A record without a key is like no other. */
  protected abstract keyOf(record: Item): Str;

  constructor(maxSize?: Int) {
    super(maxSize);
    setHidden<RecordCache>(this, { nestedNewUpdatesBySymbol: true });
  }

  /** What an update leaves out stays as it was. */
  override append(record: Item): void {
    const held: Dict | undefined = this.heldFor(record);
    if (held) {
      for (const name of Object.keys(record)) if (!isAbsent(record[name])) held[name] = record[name];
    }
    this.replace((held as Item) ?? record);
  }

  /** Nothing stays of the record that was held under the same key. */
  replace(record: Item): void {
    const { symbol } = record;
    const key = this.keyOf(record);
    const held = this.heldFor(record);
    if (held) this.removeAt(this.positionOf(held));
    else for (const oldest of this.dropOldest()) this.forget(oldest);
    if (key !== undefined) (this.hashmap[symbol] ??= table())[key] = record;
    this.addNewest(record);
    this.forgetReadUpdates(symbol);
    const updates: Set<unknown> = (this.newUpdatesBySymbol[symbol] ??= new Set());
    const counted = updates.size;
    updates.add(key ?? record);
    this.allNewUpdates += updates.size - counted;
  }

  protected heldFor(record: Item): Item | undefined {
    const key = this.keyOf(record);
    return key === undefined ? undefined : this.hashmap[record.symbol]?.[key];
  }

  protected forget(record: Item): void {
    const key = this.keyOf(record);
    if (key !== undefined) delete this.hashmap[record.symbol]?.[key];
    if (this.newUpdatesBySymbol[record.symbol]?.delete(key ?? record)) this.allNewUpdates--;
  }
}

/** Orders and own trades. */
export class SymbolIdCache<Item extends Dict = Dict> extends KeyedCache<Item> {
  protected keyOf({ id }: Item): Str {
    return id === null || id === '' ? undefined : id;
  }
}

/** More than any exchange gives at the beginning of a subscription. */
const MOST_KNOWN_TRADES = 10_000;

/**
 * Own trades. A trade with oneself is two of them, with one id. Some exchanges begin each subscription with the last
 * trades: those that an earlier connection has brought keep their old place, so that who has read them is not told
 * again.
 */
export class OwnTradeCache extends SymbolIdCache<Trade> {
  /** What each trade is kept under: its id or, for the other side of a trade with oneself, also its order. */
  declare keptUnder: WeakMap<Trade, string>;
  /** By symbol, id and order, also of those that the list had no room for. */
  declare known: Map<string, { arrival: number; connection: object }>;

  constructor(maxSize?: Int) {
    super(maxSize);
    setHidden<OwnTradeCache>(this, { keptUnder: new WeakMap(), known: new Map() });
  }

  /** Takes over what the readers of the list have read. */
  goOnAfter({ known, readings, lastArrival }: OwnTradeCache): void {
    Object.assign(this, { known: new Map(known), readings: new Map(readings), lastArrival });
  }

  bring(trade: Trade, connection: object): void {
    const name = [trade.symbol, trade.id, trade.order].join(' ');
    const before = trade.id ? this.known.get(name) : undefined;
    if (before && before.connection !== connection) {
      this.restore(trade, before.arrival);
      return;
    }
    this.replace(trade);
    if (!trade.id) return;
    this.known.delete(name);
    this.known.set(name, { arrival: this.lastArrival, connection });
    if (this.known.size > MOST_KNOWN_TRADES) this.known.delete(this.known.keys().next().value!);
  }

  protected override keyOf(trade: Trade): Str {
    const id = super.keyOf(trade);
    if (id === undefined) return undefined;
    let key = this.keptUnder.get(trade);
    if (key === undefined) {
      const first = this.hashmap[trade.symbol!]?.[id];
      const isOther = first?.order && trade.order && first.order !== trade.order;
      this.keptUnder.set(trade, (key = isOther ? `${id} ${trade.order}` : id));
    }
    return key;
  }

  /** Puts the trade where it was among the others. */
  private restore(trade: Trade, arrival: number): void {
    const held = this.heldFor(trade);
    if (held) {
      this[this.positionOf(held)] = trade;
    } else {
      const isFull = this.maxSize !== undefined && this.length >= this.maxSize;
      if (isFull && arrival < this.arrivals[0]!) return;
      for (const oldest of this.dropOldest()) this.forget(oldest);
      let position = this.length;
      while (position > 0 && this.arrivals[position - 1]! > arrival) position--;
      this.insertAt(position, trade);
      this.arrivals.splice(position, 0, arrival);
    }
    (this.hashmap[trade.symbol!] ??= table())[this.keyOf(trade)!] = trade;
  }
}

/** Positions; none is ever dropped. */
export class SymbolSideCache<Item extends Dict = Dict> extends KeyedCache<Item> {
  constructor() {
    super(undefined);
  }

  keyOf({ side }: Item): string {
    return side ?? '';
  }
}

/** Positions of which a symbol can have several on one side. */
export class PositionIdCache<Item extends Dict = Dict> extends SymbolSideCache<Item> {
  override keyOf(position: Item): string {
    return position.id || super.keyOf(position);
  }
}

/** Positions of which a symbol can have a cross and an isolated one at once. */
export class PositionModeCache<Item extends Dict = Dict> extends SymbolSideCache<Item> {
  override keyOf(position: Item): string {
    return `${position.marginMode} ${super.keyOf(position)}`;
  }
}

/** Candles by their opening time. */
export class CandleCache extends BoundedList<OHLCV> {
  declare hashmap: Table<OHLCV>;
  /** The opening times touched since the last read. */
  declare sizeTracker: Set<number>;
  declare newUpdates: number;
  declare clearUpdates: boolean;
  declare roundRead: Int;

  constructor(maxSize?: Int) {
    super(maxSize);
    setHidden<CandleCache>(this, {
      hashmap: table(),
      sizeTracker: new Set(),
      newUpdates: 0,
      clearUpdates: false,
      roundRead: undefined,
    });
  }

  append(candle: OHLCV): void {
    const time = candle[0]!;
    const held = this.hashmap[time];
    if (held) {
      for (const [place, value] of candle.entries()) held[place] = value ?? held[place];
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

  /** The candles touched since the last read, oldest first; all who read in one round get the same. */
  unread(round: number): OHLCV[] {
    if (this.clearUpdates && round !== this.roundRead) return [];
    this.clearUpdates = true;
    this.roundRead = round;
    const times = [...this.sizeTracker].toSorted((a, b) => a - b);
    return times.map((time) => this.hashmap[time]).filter((candle) => candle !== undefined);
  }

  override clear(): void {
    super.clear();
    this.hashmap = table();
    this.sizeTracker.clear();
    this.newUpdates = 0;
  }
}
