import type { Int } from '../records.ts';
import type { Key } from '../support/readers.ts';
import type { Stream } from './feeds.ts';
import type { OrderBook } from './orderBook.ts';
import { CountedOrderBookSide, IndexedOrderBookSide } from './orderBookSide.ts';

/** How an update stands to a book: already in it, the one to apply, or beyond updates that were lost. */
export type Succession = 'stale' | 'next' | 'gap';

/** What a frame says about a book. */
export interface BookUpdate {
  /** Levels in the exchange's own form, with texts or numbers; a size of 0 removes one. */
  bids?: readonly any[] | undefined;
  asks?: readonly any[] | undefined;
  /** Where a level keeps price, size and, in counted and indexed books, the count or id; usually 0, 1 and 2. */
  keys?: readonly [price: Key, size: Key, countOrId?: Key];
  /** Changes in any other form; each goes to `handleDelta` with the book. */
  changes?: any[];
  timestamp?: Int;
  /** The sequence numbers that it spans. With only `last`, no gap can be seen. */
  first?: Int;
  last?: Int;
  /** The book's nonce after it, where `last` is not given: nothing is checked. */
  nonce?: Int;
  /** The exchange's own rule, in place of `followSequence`. */
  follows?: (nonce: number) => Succession;
  /** What a level adds to the text of a checksum; the sides keep it in `texts`. */
  textOf?: ((level: any) => string) | undefined;
  /** Checks the book once the update is in it. */
  isIntact?: ((book: OrderBook) => boolean) | undefined;
}

/** A frame with a whole book; the record of `parseOrderBook` is one too. */
export interface BookSnapshot extends BookUpdate {
  kind?: 'counted' | 'indexed';
  /** In place of the topic's. */
  depth?: Int;
}

/** A book on its connection. */
export interface LiveBook {
  hash: string;
  stream: Stream;
  symbol: string;
  book: OrderBook;
  /** It has had its snapshot, and every update since. */
  isWhole: boolean;
  isLoading: boolean;
  /** How often it was started again, silently, without becoming whole. */
  restarts: number;
  /** Where it began with a list of levels: how far that went on each side. */
  reaches?: Reach[] | undefined;
  /** How many updates in a row were older than the book. */
  olderUpdates: number;
  /** The stream may lag behind a snapshot: until then, or until an update follows it, older ones are no sign of a fault. */
  mayLagUntil: number;
}

/** What a list of levels tells of a side: nothing of what lies behind its last price. */
interface Reach {
  side: OrderBook['asks'];
  last: number;
  /** The place of the level that must not lie there. */
  place: number;
}

/** So many of the best levels are to be known; of a list that is not five times as long, a fifth. */
const KNOWN_LEVELS = 20;

/**
 * Where nobody knows how many levels a list can have: without so many it is the whole side, and so is a short one of an
 * odd length, for lists are cut to round ones.
 */
const mayBeCut = (length: number): boolean =>
  length >= 5 * KNOWN_LEVELS || (length >= KNOWN_LEVELS && length % 5 === 0);

/** How far the list reaches that the book has just been filled with. `most` levels are in one that was cut. */
export const reachesOf = ({ asks, bids }: OrderBook, most: Int): Reach[] =>
  [asks, bids]
    .filter(({ length }) => (most === undefined ? mayBeCut(length) : length > 0 && length >= most))
    .map((side) => ({
      side,
      last: side.at(-1)![0],
      place: Math.max(1, Math.min(KNOWN_LEVELS, Math.floor(side.length / 5))) - 1,
    }));

/** Whether the price has gone so far that levels may be missing which the stream does not tell again. */
export const isBehind = ({ side, last, place }: Reach): boolean => {
  const price = side[place]?.[0];
  return price === undefined || (side.side ? price < last : price > last);
};

/** How an update that spans these numbers stands to a book with that nonce; without numbers every one is the next. */
export function followSequence(nonce: Int, first: Int, last: Int = first): Succession {
  if (nonce === undefined || last === undefined) return 'next';
  if (last <= nonce) return 'stale';
  return first !== undefined && first > nonce + 1 ? 'gap' : 'next';
}

/** Whether the update ends before the book's number. One that ends there may only come twice. */
export const isOlder = (nonce: Int, { first, last = first }: BookUpdate): boolean =>
  nonce !== undefined && last !== undefined && last < nonce;

export function successionOf(nonce: Int, { first, last, follows }: BookUpdate): Succession {
  return follows && nonce !== undefined ? follows(nonce) : followSequence(nonce, first, last);
}

export function storeLevels(
  side: OrderBook['asks'],
  levels: BookUpdate['asks'],
  { keys, textOf }: BookUpdate,
): void {
  if (levels === undefined || levels === null) return;
  const priceKey = keys?.[0] ?? 0;
  const sizeKey = keys?.[1] ?? 1;
  const isIndexed = side instanceof IndexedOrderBookSide;
  const isCounted = side instanceof CountedOrderBookSide;
  for (const raw of levels) {
    const level: any[] = [priceOf(raw[priceKey]), numberOf(raw[sizeKey])];
    // Only a single order may change without naming its price.
    if (isIndexed) level.push(raw[keys?.[2] ?? 2]);
    else if (!Number.isFinite(level[0])) throw new TypeError(`the level ${JSON.stringify(raw)} has no price`);
    else if (isCounted) level.push(Number(raw[keys?.[2] ?? 2]));
    side.storeArray(level, textOf?.(raw));
  }
}

/** NaN for anything else than a number; `Number` would make 0 of an empty text or null, which is the best ask. */
function priceOf(value: unknown): number {
  if (typeof value !== 'string') return typeof value === 'number' ? value : NaN;
  const price = numberOf(value);
  return price === 0 && value.trim() === '' ? NaN : price;
}

const ZERO = '0'.charCodeAt(0);
const POINT = '.'.charCodeAt(0) - ZERO;

/** What `Number` gives, in a third of its time: up to 15 digits, and their power of ten, are exact as they are. */
export function numberOf(value: unknown): number {
  if (typeof value !== 'string' || value.length > 15) return Number(value);
  let digits = 0;
  let scale = 0;
  for (let i = 0; i < value.length; i++) {
    const digit = value.charCodeAt(i) - ZERO;
    if (digit >= 0 && digit <= 9) {
      digits = digits * 10 + digit;
      scale *= 10;
    } else if (digit === POINT && scale === 0 && i > 0) {
      scale = 1;
    } else {
      return Number(value);
    }
  }
  return scale === 0 ? digits : digits / scale;
}
