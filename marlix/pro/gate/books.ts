import type { Dict, Int, Market } from '../../base/records.ts';
import type { BookUpdate } from '../../base/ws/bookUpdates.ts';
import type { MarketFeed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import type { HeldTopic } from '../../base/ws/topicTable.ts';
import { GateStreamMarketData } from './marketData.ts';

const SPOT_BOOKS = 'spot.obu';

/** The numbers of levels that updates can be had of. */
const depths: { [type: string]: number[] } = {
  swap: [20, 50, 100],
  future: [5, 10, 20, 50, 100],
  option: [5, 10, 20, 50],
};

/** Order books. Those of pairs begin with a whole book in the stream, those of contracts with one over REST. */
export class GateStreamBooks extends GateStreamMarketData {
  /** `interval` is the pace of a contract's updates ("100ms"), and the number of a pair's levels ("50"). */
  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    return this.watchBooks('orderbook', symbol, limit, ([feed]) => this.subscribeBook(feed!, limit, params));
  }

  private subscribeBook(feed: MarketFeed, limit: Int, params: Dict) {
    const { market } = feed;
    const usualInterval = market.spot ? '50' : '100ms';
    const [interval, query] = this.handleOptionAndParams(params, 'watchOrderBook', 'interval', usualInterval);
    const wanted = limit ?? (market.spot || market.option ? 50 : 100);
    const depth = this.findNearestCeiling(depths[market.type] ?? [wanted], wanted)!;
    const { channel, payload, ...rest } = { ...this.bookChannelOf(market, interval, depth), ...query };
    const delay = market.spot ? this.handleOption('watchOrderBook', 'snapshotDelay', 10) : 0;
    const start =
      channel === SPOT_BOOKS ? { depth: levelsOf(payload) } : { depth, snapshot: { delay, limit: depth } };
    return this.subscribe(this.getUrlByMarket(market), channel, [{ ...feed, ...start, payload }], rest);
  }

  private bookChannelOf(market: Market, interval: string, depth: number) {
    if (market.spot) {
      return { channel: SPOT_BOOKS, payload: [`ob.${market.id}.${depth === 400 ? depth : interval}`] };
    }
    const channel = `${this.getTypeByMarket(market)}.order_book_update`;
    return { channel, payload: [market.id, interval, String(depth)] };
  }

  /** Ends the book as it was subscribed, whatever its limit and interval were. */
  override async unWatchOrderBook(symbol: string, params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    return this.unsubscribe(
      this.marketFeedsOf('orderbook', [symbol]),
      this.omit(params, 'limit', 'interval'),
    );
  }

  handleNewSpotOrderBook(client: StreamClient, { channel, result }: Dict) {
    const name = this.safeString(result, 's', '');
    const { symbol } = this.marketOn(channel, name.slice('ob.'.length, name.lastIndexOf('.')));
    // Frames of another number of levels may still be on their way.
    if (symbol === undefined || this.topicOf(client, 'orderbook', symbol)?.payload[0] !== name) return;
    this[result.full ? 'replaceBook' : 'updateBook'](
      client,
      'orderbook',
      symbol,
      this.parseBookUpdate(result),
    );
  }

  handleOrderBook(client: StreamClient, { channel, result }: Dict) {
    const { symbol } = this.marketOn(channel, this.safeString(result, 's'));
    if (symbol === undefined) return;
    // A whole book takes the place of ours, once that has begun.
    const isNewStart = result.full && this.bookOf(client, 'orderbook', symbol);
    const step = isNewStart ? 'replaceBook' : 'updateBook';
    this[step](client, 'orderbook', symbol, this.parseBookUpdate(result));
  }

  /** Only a new subscription brings a pair's whole book, and that needs the end of the old one. */
  override onBookDropped(client: StreamClient, topic: HeldTopic) {
    if (topic.channel !== SPOT_BOOKS) return;
    client.send({ ...this.messageAbout('unsubscribe', [topic]), id: this.streamRequestId(client.url) });
  }

  private parseBookUpdate(raw: Dict): BookUpdate {
    return {
      bids: raw.b,
      asks: raw.a,
      keys: Array.isArray(raw.b?.[0] ?? raw.a?.[0]) ? [0, 1] : ['p', 's'],
      timestamp: this.safeInteger(raw, 't'),
      first: this.safeInteger(raw, 'U'),
      last: this.safeInteger(raw, 'u'),
    };
  }
}

/** "ob.BTC_USDT.50" has 50 levels. */
const levelsOf = ([name = '']: string[]) => Number(name.slice(name.lastIndexOf('.') + 1)) || undefined;
