import type { Dict, Int, OrderBook as BookRecord, Str } from '../records.ts';
import { iso8601 } from '../support/time.ts';
import {
  AskSide,
  BidSide,
  CountedAskSide,
  CountedBidSide,
  IndexedAskSide,
  IndexedBidSide,
  type IndexedOrderBookSide,
  type Level,
  type OrderBookSide,
} from './orderBookSide.ts';
import { setHidden } from './movingList.ts';

type Side = OrderBookSide | IndexedOrderBookSide;
type SideClass = new (levels?: Level[], depth?: number) => Side;

/** A live order book: updates go into its sides, and callers get the book itself. */
export class OrderBook {
  asks!: Side;
  bids!: Side;
  timestamp: Int;
  datetime: Str;
  nonce: Int;
  symbol: Str;
  /** Updates that arrived before the snapshot they belong to. */
  declare cache: any[];

  constructor(snapshot: Dict = {}, depth?: number) {
    setHidden<OrderBook>(this, { cache: [] });
    const { asks, bids, ...fields } = snapshot;
    Object.assign(this, fields);
    const [AskSideClass, BidSideClass] = this.sideClasses;
    this.asks = asks instanceof AskSideClass ? asks : new AskSideClass(asks, depth);
    this.bids = bids instanceof BidSideClass ? bids : new BidSideClass(bids, depth);
    if (this.timestamp) this.datetime = iso8601(this.timestamp);
  }

  /** Cuts both sides to the depth of the book. */
  limit(): this {
    this.asks.limit();
    this.bids.limit();
    return this;
  }

  /** The book for a caller who wants so many levels: a copy where it has more, for the stream sends none again. */
  top(limit?: Int): BookRecord {
    if (!limit || (this.asks.length <= limit && this.bids.length <= limit)) return this;
    const { symbol, timestamp, datetime, nonce } = this;
    return { asks: best(this.asks, limit), bids: best(this.bids, limit), timestamp, datetime, nonce, symbol };
  }

  /** Takes over a snapshot unless it is older than the book. */
  update(snapshot: Dict): this {
    const isOld = snapshot.nonce !== undefined && this.nonce !== undefined && snapshot.nonce <= this.nonce;
    return isOld ? this : this.reset(snapshot);
  }

  /** Starts anew from the snapshot. */
  reset(snapshot: Dict = {}): this {
    for (const name of ['asks', 'bids'] as const) {
      this[name].clear();
      for (const level of snapshot[name] ?? []) this[name].storeArray(level);
    }
    this.nonce = snapshot.nonce;
    this.timestamp = snapshot.timestamp;
    this.datetime = iso8601(snapshot.timestamp);
    this.symbol = snapshot.symbol;
    return this;
  }

  protected get sideClasses(): [SideClass, SideClass] {
    return [AskSide, BidSide];
  }
}

/** With a third element in every level: the number of orders, or what else the exchange's checksum needs. */
export class CountedOrderBook extends OrderBook {
  protected override get sideClasses(): [SideClass, SideClass] {
    return [CountedAskSide, CountedBidSide];
  }
}

/** Order by order. */
export class IndexedOrderBook extends OrderBook {
  protected override get sideClasses(): [SideClass, SideClass] {
    return [IndexedAskSide, IndexedBidSide];
  }
}

function best(side: Side, limit: number): Level[] {
  const levels = [];
  for (let i = 0; i < limit && i < side.length; i++) levels.push(side[i]!.slice());
  return levels;
}
