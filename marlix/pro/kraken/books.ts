import { NotSupported } from '../../base/errors.ts';
import type { Dict, Int } from '../../base/records.ts';
import type { BookSnapshot } from '../../base/ws/bookUpdates.ts';
import type { MarketFeed } from '../../base/ws/feeds.ts';
import type { OrderBook } from '../../base/ws/orderBook.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { KrakenStreamMarketData } from './marketData.ts';

const depths = [10, 25, 100, 500, 1000];
const LEAST_DEPTH = 10;
const CHECKED_LEVELS = 10;

const keys = ['price', 'qty'] as const;

/** Order books. The exchange does not remove levels that fall below the depth, and sends a checksum of the best. */
export class KrakenStreamBooks extends KrakenStreamMarketData {
  override async watchOrderBookForSymbols(symbols: string[], limit?: Int, params: Dict = {}) {
    if (limit !== undefined && !depths.includes(limit)) {
      throw new NotSupported(
        `${this.id} watchOrderBook accepts limit values of 10, 25, 100, 500 and 1000 only`,
      );
    }
    const subscribe = (feeds: MarketFeed[]) => {
      const depth = limit ?? this.safeInteger(params, 'depth');
      const ofDepth = feeds.map((feed) => ({ ...feed, depth }));
      return this.watchMultiHelper(ofDepth, 'book', { ...params, depth });
    };
    return this.watchBooks('orderbook', symbols, limit, subscribe, params);
  }

  handleOrderBook(client: StreamClient, message: Dict) {
    for (const { symbol, bids, asks, checksum, timestamp } of this.safeRecords(message, 'data')) {
      const topic = this.topicOf(client, 'orderbook', symbol);
      if (!topic) continue;
      const update: BookSnapshot = { bids, asks, keys, timestamp: this.parse8601(timestamp) };
      if (this.handleOption('watchOrderBook', 'checksum', false)) {
        const { pair_decimals: ofPrice, lot_decimals: ofSize } = topic.market!.info ?? {};
        update.textOf = ({ price, qty }) =>
          this.formatNumber(price, ofPrice) + this.formatNumber(qty, ofSize);
        update.isIntact = (book) => this.fitsChecksum(book, checksum);
      }
      if (message.type === 'update') {
        this.updateBook(client, 'orderbook', symbol, update);
      } else {
        const depth = topic.depth ?? Math.max(LEAST_DEPTH, bids?.length ?? 0, asks?.length ?? 0);
        this.replaceBook(client, 'orderbook', symbol, { ...update, depth });
      }
    }
  }

  /** Zeros at the end of a number count, and parsing loses them: it has all of its market's decimals, or else none. */
  private fitsChecksum({ asks, bids }: OrderBook, checksum: unknown): boolean {
    const padded =
      asks.texts.slice(0, CHECKED_LEVELS).join('') + bids.texts.slice(0, CHECKED_LEVELS).join('');
    if (this.crc32(padded) === checksum) return true;
    const values = [...asks.slice(0, CHECKED_LEVELS), ...bids.slice(0, CHECKED_LEVELS)].flat();
    return this.crc32(values.map((value) => this.formatNumber(value)).join('')) === checksum;
  }

  /** The digits of a number without its point and the zeros before them, with at least so many decimals. */
  formatNumber(value: string | number, decimals = 0): string {
    const [whole, fraction = ''] = this.numberToString(value).split('.');
    return (whole + fraction.padEnd(decimals, '0')).replace(/^0+/, '');
  }
}
