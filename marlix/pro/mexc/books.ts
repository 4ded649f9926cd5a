import type { Dict, Int } from '../../base/records.ts';
import type { BookSnapshot, BookUpdate } from '../../base/ws/bookUpdates.ts';
import type { MarketFeed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { MexcStreamMarketData } from './marketData.ts';

/** How many levels the book of a pair begins with; without a limit there would be a tenth. */
const PAIR_LEVELS = 1000;

/** Order books: the stream brings only changes, which join a snapshot over REST. */
export class MexcStreamBooks extends MexcStreamMarketData {
  /** `frequency` is the pace of a pair's updates ("100ms"). */
  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    const subscribe = ([feed]: MarketFeed[]) => this.subscribeBook(feed!, params);
    return this.watchBooks('orderbook', symbol, limit, subscribe, params);
  }

  private subscribeBook(feed: MarketFeed, params: Dict) {
    const [frequency, rest] = this.handleOptionAndParams(params, 'watchOrderBook', 'frequency', '100ms');
    const channelOf = (id: string) => `spot@public.aggre.depth.v3.api.pb@${frequency}@${id}`;
    const delay = this.handleOption('watchOrderBook', 'snapshotDelay', 25);
    const limit = feed.market.spot ? PAIR_LEVELS : undefined;
    const topic = { ...feed, snapshot: { delay, limit, levels: limit } };
    return this.watchMarket(topic, channelOf, 'sub.depth', rest);
  }

  /** Ends the book as it was subscribed, whatever its frequency was. */
  override async unWatchOrderBook(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    return this.unWatchFeeds(this.marketFeedsOf('orderbook', [symbol]), this.omit(params, 'frequency'));
  }

  handleOrderBook(client: StreamClient, message: Dict) {
    const raw = this.safeDictN(message, ['d', 'data', 'publicAggreDepths']);
    const { symbol } = this.marketOfFrame(message);
    if (raw === undefined || symbol === undefined) return;
    this.updateBook(client, 'orderbook', symbol, {
      bids: raw.bids,
      asks: raw.asks,
      keys: keysOf(raw.bids?.[0] ?? raw.asks?.[0]),
      timestamp: this.safeIntegerN(message, ['t', 'ts', 'sendTime']),
      ...this.versionsOf(raw),
    });
  }

  /** Only an update that names all the versions that it spans can show a gap. */
  private versionsOf(raw: Dict): BookUpdate {
    const version = this.safeInteger2(raw, 'r', 'version');
    return version === undefined
      ? { first: this.safeInteger(raw, 'fromVersion'), last: this.safeInteger(raw, 'toVersion') }
      : { first: version, follows: (nonce) => (version < nonce ? 'stale' : 'next') };
  }

  /** Even a book that is not checked later must not begin with a gap. */
  override getCacheIndex(snapshot: BookSnapshot, parked: BookUpdate[]): number {
    const isTooOld = this.followSequence(snapshot.nonce, parked[0]?.first) === 'gap';
    return isTooOld ? -1 : super.getCacheIndex(snapshot, parked);
  }
}

function keysOf(level: Dict = []): NonNullable<BookUpdate['keys']> {
  if (Array.isArray(level)) return [0, 1];
  return level.p === undefined ? ['price', 'quantity'] : ['p', 'v'];
}
