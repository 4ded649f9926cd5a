import { MovingList, setHidden } from './movingList.ts';

/** Price, size and, in counted and indexed books, a count or an order id. */
export type Level = any[];

const FREE = Number.MAX_VALUE;
const FIRST_SLOTS = 1024;

/**
 * The price levels of one side, the best first. Beside them stands an array of their keys, the price or on the bid
 * side the negated price, in which a level is found by binary search.
 */
abstract class SortedSide extends MovingList<Level> {
  /** The key of each level, with free slots at the end. */
  declare index: Float64Array;
  /** The most levels that `limit` keeps. */
  declare depth: number;
  /** Beside each level, what it adds to the text of the exchange's checksum; empty where none is kept. */
  declare texts: string[];

  constructor(levels: Level[] = [], depth?: number) {
    super();
    setHidden<SortedSide>(this, {
      index: new Float64Array(FIRST_SLOTS).fill(FREE),
      depth: depth || Number.MAX_SAFE_INTEGER,
      texts: [],
    });
    this.prepare();
    for (const level of levels) this.storeArray([...level]);
  }

  /** Whether these are bids. */
  abstract get side(): boolean;

  /** Adds, changes or, with a size of 0, removes one level; the list given becomes the level. */
  abstract storeArray(level: Level, text?: string): void;

  /** Drops what lies deeper than the book is to be. */
  limit(): void {
    if (this.length > this.depth) this.cut(this.depth);
  }

  clear(): void {
    this.cut(0);
  }

  /** Sets up what a kind of side needs beyond the keys. */
  protected prepare(): void {}

  protected keyOf(price: number): number {
    return this.side ? -price : price;
  }

  /** The place of the key, or where it belongs. */
  protected search(key: number): number {
    const { index } = this;
    let low = 0;
    let high = this.length;
    while (low < high) {
      const middle = (low + high) >>> 1;
      if (index[middle]! < key) low = middle + 1;
      else high = middle;
    }
    return low;
  }

  protected insert(position: number, key: number, level: Level, text?: string): void {
    if (text !== undefined) this.texts.splice(position, 0, text);
    this.index.copyWithin(position + 1, position, this.length);
    this.index[position] = key;
    this.insertAt(position, level);
    if (this.length < this.index.length) return;
    const grown = new Float64Array(this.length * 2).fill(FREE);
    grown.set(this.index);
    this.index = grown;
  }

  protected drop(position: number): void {
    if (this.texts.length > 0) this.texts.splice(position, 1);
    this.index.copyWithin(position, position + 1, this.length);
    this.index[this.length - 1] = FREE;
    this.removeAt(position);
  }

  protected cut(depth: number): void {
    this.index.fill(FREE, depth, this.length);
    this.length = depth;
    if (this.texts.length > depth) this.texts.length = depth;
  }
}

/** One level a price: price and size. */
export abstract class OrderBookSide extends SortedSide {
  storeArray(level: Level, text?: string): void {
    // A level without a price would put the order of all others at risk.
    if (!Number.isFinite(level[0])) return;
    const key = this.keyOf(level[0]);
    const position = this.search(key);
    const isKnown = this.index[position] === key;
    if (!this.isFilled(level)) {
      if (isKnown) this.drop(position);
    } else if (isKnown) {
      this.change(this[position]!, level);
      if (text !== undefined) this.texts[position] = text;
    } else {
      this.insert(position, key, level, text);
    }
  }

  store(price: number, size: number): void {
    this.storeArray([price, size]);
  }

  protected isFilled(level: Level): boolean {
    return Boolean(level[1]);
  }

  protected change(held: Level, level: Level): void {
    held[1] = level[1];
  }
}

export class AskSide extends OrderBookSide {
  get side() {
    return false;
  }
}

export class BidSide extends OrderBookSide {
  get side() {
    return true;
  }
}

/** Price, size and a third element, usually the number of orders: without it there is no level. */
export abstract class CountedOrderBookSide extends OrderBookSide {
  override store(_price: number, _size: number): void {
    throw new Error(
      'CountedOrderBookSide.store() is not supported, use storeArray([price, size, count]) instead',
    );
  }

  protected override isFilled(level: Level): boolean {
    return Boolean(level[1] && level[2]);
  }

  protected override change(held: Level, level: Level): void {
    held[1] = level[1];
    held[2] = level[2];
  }
}

export class CountedAskSide extends CountedOrderBookSide {
  get side() {
    return false;
  }
}

export class CountedBidSide extends CountedOrderBookSide {
  get side() {
    return true;
  }
}

/** Single orders: price, size and id, within one price in the order of their ids. */
export abstract class IndexedOrderBookSide extends SortedSide {
  /** From an order's id to the key of its level. */
  declare hashmap: Map<unknown, number>;

  storeArray(level: Level, text?: string): void {
    const [price, size, id] = level;
    const heldKey = this.hashmap.get(id);
    if (!size) {
      if (heldKey === undefined) return;
      this.drop(this.placeOf(heldKey, id));
      this.hashmap.delete(id);
      return;
    }
    // An update without a price leaves the order where it is.
    const key = price ? this.keyOf(price) : heldKey;
    if (key === undefined || !Number.isFinite(price || key)) return;
    level[0] = Math.abs(key);
    if (heldKey !== undefined) {
      const position = this.placeOf(heldKey, id);
      if (key === heldKey) {
        this[position] = level;
        if (text !== undefined) this.texts[position] = text;
        return;
      }
      this.drop(position);
    }
    this.hashmap.set(id, key);
    let position = this.search(key);
    while (this.index[position] === key && this[position]![2] < id) position++;
    this.insert(position, key, level, text);
  }

  store(_price: number, _size: number): void {
    throw new Error('IndexedOrderBook.store() is not supported, use storeArray([price, size, id]) instead');
  }

  /** The level of the order with this id, if it is on this side. */
  levelOf(id: unknown): Level | undefined {
    const key = this.hashmap.get(id);
    return key === undefined ? undefined : this[this.placeOf(key, id)];
  }

  protected override prepare(): void {
    setHidden<IndexedOrderBookSide>(this, { hashmap: new Map() });
  }

  protected override cut(depth: number): void {
    for (let i = depth; i < this.length; i++) this.hashmap.delete(this[i]![2]);
    super.cut(depth);
  }

  private placeOf(key: number, id: unknown): number {
    let position = this.search(key);
    while (this[position]![2] !== id) position++;
    return position;
  }
}

export class IndexedAskSide extends IndexedOrderBookSide {
  get side() {
    return false;
  }
}

export class IndexedBidSide extends IndexedOrderBookSide {
  get side() {
    return true;
  }
}
