import type { Dict, Int } from '../../base/records.ts';
import type { Succession } from '../../base/ws/bookUpdates.ts';
import type { MarketFeed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { BinanceStreamCore } from './core.ts';

/** The only rate at which the books with retail price improvement come. */
const RPI_RATE = 500;

/** A side of the list with which a book begins. */
const MOST_LEVELS = { pair: 5000, contract: 1000 };

/** Order books: the stream brings only changes, which are laid over a snapshot from the REST interface. */
export class BinanceStreamBooks extends BinanceStreamCore {
  /**
   * Reads `watchOrderBookRate` (milliseconds between updates) and, for linear contracts, `rpi`. A running book keeps
   * those that it began with.
   */
  override watchOrderBookForSymbols(symbols: string[], limit?: Int, params: Dict = {}) {
    const usualDepth = this.safeInteger(this.options, 'watchOrderBookLimit', 1000);
    // A level that the snapshot lacks comes only when it changes, so the caller's limit must not make it smaller.
    const subscribe = (feeds: MarketFeed[]) =>
      this.watchDepth(feeds, Math.max(limit ?? 0, usualDepth), params);
    return this.watchBooks('orderbook', symbols, limit ?? usualDepth, subscribe, params);
  }

  private watchDepth(feeds: MarketFeed[], limit: number, params: Dict) {
    const operation = 'watchOrderBookForSymbols';
    const symbols = this.symbolsOfBundle(
      operation,
      feeds.map(({ symbol }) => symbol),
    );
    const type = this.streamTypeOf(operation, feeds[0]!.market);
    const [usualRate, others] = this.handleOptionAndParams(params, operation, 'watchOrderBookRate', 100);
    const [wantsRpi, query] = this.handleOptionAndParams(others, operation, 'rpi', false);
    const rpi = Boolean(wantsRpi) && type === 'future';
    const [channel, rate] = rpi ? ['rpiDepth', RPI_RATE] : ['depth', usualRate];
    const asked = this.safeInteger(query, 'limit', limit);
    const levels = Math.min(asked, type === 'spot' ? MOST_LEVELS.pair : MOST_LEVELS.contract);
    const snapshot = { limit, levels, params: { ...this.withoutRouting(query), rpi } };
    const topics = feeds.map((feed) => ({
      ...feed,
      type,
      snapshot,
      name: `${this.lowercaseIdOf(feed.market)}@${channel}@${rate}ms`,
    }));
    const hash = `multipleOrderbook::${symbols.join(',')}`;
    return this.watchStreams(topics, { channel, hash, weight: topics.length }, query);
  }

  override async unWatchOrderBookForSymbols(symbols: string[], params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    const feeds = this.feedsOf('orderbook', this.marketSymbols(symbols, undefined, false, true, true));
    return this.unWatchStreams(feeds, this.omit(params, 'watchOrderBookRate', 'rpi'));
  }

  handleOrderBook(client: StreamClient, { s, U, u, pu, E, a, b }: Dict) {
    const { symbol } = this.marketOn(client, s);
    const last = Number(u);
    // A spot snapshot has no time: with one, the book has had its first update.
    const hasBegun = pu === undefined && this.bookOf(client, 'orderbook', symbol)?.timestamp !== undefined;
    this.updateBook(client, 'orderbook', symbol, {
      bids: b,
      asks: a,
      timestamp: E,
      last,
      follows: (nonce) =>
        pu === undefined
          ? followSpot(nonce, Number(U), last, hasBegun)
          : followFutures(nonce, Number(U), last, Number(pu)),
    });
  }
}

/** Only the first update may overlap what the book has. */
function followSpot(nonce: number, first: number, last: number, hasBegun: boolean): Succession {
  if (last <= nonce) return 'stale';
  return (hasBegun ? first - 1 === nonce : first - 1 <= nonce) ? 'next' : 'gap';
}

/** Here the numbers leap, so each update names the last of the one before. */
function followFutures(nonce: number, first: number, last: number, previous: number): Succession {
  if (last < nonce) return 'stale';
  return first <= nonce || previous === nonce ? 'next' : 'gap';
}
