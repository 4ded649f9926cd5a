/*
 * Subscribes to order book topics and turns their frames into kept books and best prices. Requests
 * for either end in watchLevels, which writes the depth into the topic name, and handleOrderBook
 * later reads it back from there. A frame of one level first goes into the book kept under
 * 'bidsasks'; it also reaches the book under 'orderbook' if that one is subscribed by the same
 * topic.
 */
import { BadRequest } from '../../base/errors.ts';
import type { Dict, Int, Market, OrderBook, Strings, Ticker } from '../../base/records.ts';
import type { MarketFeed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { BybitStreamMarketData } from './marketData.ts';

const usualDepths = { offered: [1, 50, 200, 1000], standard: 50 };
const optionDepths = { offered: [25, 100], standard: 100 };

/** Order books, and the best prices, which are a book of one level. Updates apply as they come. */
export class BybitStreamBooks extends BybitStreamMarketData {
  override async watchOrderBookForSymbols(symbols: string[], limit?: Int, params: Dict = {}) {
    this.requireSymbols('watchOrderBookForSymbols', symbols);
    return this.watchBooks(
      'orderbook',
      symbols,
      limit,
      (feeds) => this.watchDepth(feeds, limit, params),
      params,
    );
  }

  /**
   * The first market decides which depths the whole call may use. Without a limit an option gets
   * 100 and other markets 50. A limit of 50 on an option is refused, and so is 0, because only a
   * missing limit falls back to the standard.
   */
  private watchDepth(feeds: MarketFeed[], limit: Int, params: Dict) {
    const { type, option } = feeds[0]!.market;
    const { offered, standard } = option ? optionDepths : usualDepths;
    if (!offered.includes(limit ?? standard)) {
      throw new BadRequest(
        `${this.id} watchOrderBookForSymbols(): for ${type} markets limit can be one of: ${this.json(offered)}`,
      );
    }
    return this.watchLevels('watchOrderBook', feeds, limit ?? standard, params);
  }

  /** With the parameter `limit` it ends only books of that depth. */
  override async unWatchOrderBookForSymbols(symbols: string[], params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    const limit = this.safeInteger(params, 'limit');
    const feeds = this.marketFeedsOf('orderbook', symbols);
    // Without a limit each depth is compared with itself, so the filter lets every topic through.
    return this.unWatchTopics(feeds, this.omit(params, 'limit'), ({ depth }) => depth === (limit ?? depth));
  }

  override async watchBidsAsks(symbols?: Strings, params: Dict = {}) {
    return this.watchLatestForSymbols('bidsasks', symbols, (feeds) =>
      this.watchLevels('watchBidsAsks', feeds, 1, params),
    );
  }

  private watchLevels(methodName: string, feeds: MarketFeed[], depth: number, params: Dict) {
    // The depth stays on the topic, where the filter of unWatchOrderBookForSymbols finds it.
    const terms = { depth, ...(depth === 1 && { snapshot: 'always' }) };
    const ofDepth = feeds.map((feed) => ({ ...feed, ...terms }));
    return this.watchPublic(methodName, ofDepth, `orderbook.${depth}`, params);
  }

  handleOrderBook(client: StreamClient, { topic, type, data, ts }: Dict) {
    if (!data) return;
    const market = this.marketOn(client, data.s);
    const { symbol } = market;
    const step = type === 'snapshot' ? 'replaceBook' : 'updateBook';
    const update = { bids: data.b, asks: data.a, timestamp: ts };
    // The closing dot keeps 'orderbook.1000.' from passing as a book of one level.
    const best = topic.startsWith('orderbook.1.')
      ? this[step](client, 'bidsasks', symbol, update)
      : undefined;
    if (best) this.keepLatest(client, 'bidsasks', [this.parseWsBidAsk(best, market)]);
    // While 'orderbook.50.BTCUSDT' feeds the order book, a frame of 'orderbook.1.BTCUSDT' stops
    // here, having changed only the best prices.
    if (this.topicOf(client, 'orderbook', symbol)?.name !== topic) return;
    // A book of one level may have joined the best prices after their snapshot.
    if (best) this.replaceBook(client, 'orderbook', symbol, best);
    else this[step](client, 'orderbook', symbol, update);
  }

  parseWsBidAsk(book: OrderBook, market: Market): Ticker {
    // An empty side leaves its price and volume undefined instead of failing on the missing level.
    const [bid, bidVolume] = book.bids[0] ?? [];
    const [ask, askVolume] = book.asks[0] ?? [];
    const { timestamp } = book;
    return this.safeTicker(
      { symbol: market.symbol, timestamp, bid, bidVolume, ask, askVolume, info: book },
      market,
    );
  }
}
