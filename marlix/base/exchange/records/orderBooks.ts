/*
 * Turns an exchange's raw book into sorted bids and asks. `parseOrderBook` picks each side by its
 * key, has its levels read into short tuples and sorts them; the key arguments pass down
 * unchanged, so levels may be lists or dictionaries.
 */
import type { BookLevel, Int, OrderBook, Str } from '../../records.ts';
import type { Key } from '../../support/readers.ts';
import type { Items } from './parsing.ts';
import { TickersLink } from './tickers.ts';

/** Reads order books. */
export class OrderBooksLink extends TickersLink {
  /** The best price of each side comes first. */
  parseOrderBook(
    orderbook: any,
    symbol: Str,
    timestamp?: Int,
    bidsKey: Key = 'bids',
    asksKey: Key = 'asks',
    priceKey: Key = 0,
    amountKey: Key = 1,
    countOrIdKey: Key = 2,
  ): OrderBook {
    const levels = (side: Key) =>
      this.parseOrderBookBidsAsks(this.safeValue(orderbook, side), priceKey, amountKey, countOrIdKey);
    return {
      symbol,
      bids: levels(bidsKey).toSorted(([price = 0], [other = 0]) => other - price),
      asks: levels(asksKey).toSorted(([price = 0], [other = 0]) => price - other),
      timestamp,
      datetime: this.iso8601(timestamp),
      nonce: undefined,
    };
  }

  /** For exchanges that send more levels than were asked for. */
  cutOrderBook(book: OrderBook, limit: Int): OrderBook {
    // Relies on both sides being sorted best first. An undefined limit keeps every level, and the
    // given book is left unchanged.
    return { ...book, bids: book.bids.slice(0, limit), asks: book.asks.slice(0, limit) };
  }

  parseOrderBookBidsAsks(
    levels: Items,
    priceKey: Key = 0,
    amountKey: Key = 1,
    countOrIdKey: Key = 2,
  ): BookLevel[] {
    // Dropping levels without a price here keeps the sort from treating them as priced at 0.
    return this.itemsOf(levels)
      .map((level) => this.parseOrderBookBidAsk(level, priceKey, amountKey, countOrIdKey))
      .filter(([price]) => price !== undefined);
  }

  parseOrderBookBidAsk(level: any, priceKey: Key = 0, amountKey: Key = 1, countOrIdKey: Key = 2): BookLevel {
    const parsed = [this.safeFloat(level, priceKey), this.safeFloat(level, amountKey)];
    const countOrId = this.safeInteger(level, countOrIdKey);
    // Appended only when present, so a level has two entries or three, not an undefined third.
    if (countOrId !== undefined) parsed.push(countOrId);
    return parsed as BookLevel;
  }
}
