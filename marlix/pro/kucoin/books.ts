import { ExchangeError } from '../../base/errors.ts';
import type { Dict, Int, Market } from '../../base/records.ts';
import type { BookUpdate } from '../../base/ws/bookUpdates.ts';
import type { BookSource, MarketFeed, Stream, Topic } from '../../base/ws/feeds.ts';
import type { OrderBook } from '../../base/ws/orderBook.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import type { HeldTopic } from '../../base/ws/topicTable.ts';
import { partsOfTopic } from './core.ts';
import { KucoinStreamMarketData } from './marketData.ts';

const offeredLimits = new Set([undefined, 5, 20, 50, 100]);

/** The feed of a unified account that begins with a snapshot, and how many levels a side it keeps. */
const WHOLE_FEED = 'increment@10ms';
const WHOLE_FEED_DEPTH = 500;

/** Order books. Channels of a fixed depth send the whole book each time; the others begin with one over REST. */
export class KucoinStreamBooks extends KucoinStreamMarketData {
  /**
   * On the unified streams the setting `utaDepth` is "increment@10ms", a number of levels, or "increment": the older feed,
   * which the exchange is retiring.
   */
  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    const [isUta, afterUta] = this.handleOptionAndParams(params, 'watchOrderBook', 'uta', false);
    if (!isUta) return this.watchOrderBookForSymbols([symbol], limit, afterUta);
    const [depth, rest] = this.handleOptionAndParams(afterUta, 'watchOrderBook', 'utaDepth', WHOLE_FEED);
    const subscribe = ([feed]: MarketFeed[]) =>
      this.subscribePublicUta({ ...feed!, ...this.utaBookTerms(depth) }, 'obu', rest, { depth });
    return this.watchBooks(utaBooks(depth), symbol, limit, subscribe, rest);
  }

  /** Always on the classic streams. */
  override async watchOrderBookForSymbols(symbols: string[], limit?: Int, params: Dict = {}) {
    this.requireSymbols('watchOrderBookForSymbols', symbols);
    if (!offeredLimits.has(limit)) {
      throw new ExchangeError(
        `${this.id} watchOrderBook 'limit' argument must be undefined, 5, 20, 50 or 100`,
      );
    }
    const subscribe = (feeds: MarketFeed[]) => {
      const [channel, rest] = this.bookChannel(feeds[0]!.market.contract, limit, params);
      const snapshotOf = ({ market }: MarketFeed) => {
        if (channel.includes('Depth')) return 'always';
        return market.contract ? this.contractSource(market) : this.restSource(false);
      };
      const books = feeds.map((feed) => ({
        ...feed,
        snapshot: snapshotOf(feed),
        // The book of a contract begins whole: behind its last level lies nothing that the stream does not tell.
        depth: feed.market.contract ? Infinity : undefined,
      }));
      return this.subscribeMultiple(channel, books, rest);
    };
    return this.watchBooks('orderbook', symbols, limit, subscribe, params);
  }

  private utaBookTerms(depth: string | number): Partial<Topic> {
    if (depth === WHOLE_FEED) return { snapshot: 'pushed', depth: WHOLE_FEED_DEPTH };
    return { snapshot: depth === 'increment' ? this.restSource(true) : 'always' };
  }

  /** Only a new subscription is sure to begin with a snapshot. */
  override onBookDropped(client: StreamClient, { snapshot, fields }: HeldTopic) {
    if (snapshot !== 'pushed') return;
    client.send({ id: this.streamRequestId(), action: 'unsubscribe', ...fields });
  }

  private bookChannel(isContract: boolean, limit: Int, params: Dict): [channel: string, params: Dict] {
    const [channel, rest] = this.handleOptionAndParams2(
      params,
      'watchOrderBook',
      isContract ? 'contractMethod' : 'spotMethod',
      'method',
      isContract ? '/contractMarket/level2' : '/market/level2',
    );
    if (channel.includes('Depth') || (limit !== 5 && limit !== 50)) return [channel, rest];
    return [`${isContract ? channel : '/spotMarket/level2'}Depth${limit}`, rest];
  }

  /** The snapshot comes from the interface that numbers the updates, whatever kind the account is of. */
  private restSource(uta: boolean): BookSource {
    const delay = this.handleOption('watchOrderBook', 'snapshotDelay', 5);
    const isWhole = uta || this.checkRequiredCredentials(false);
    return { delay, levels: isWhole ? Infinity : 100, params: { uta } };
  }

  /** The whole book: a level that `fetchOrderBook` leaves out would come only when it changes. */
  private contractSource({ id, symbol }: Market): BookSource {
    const load = async (params: Dict) => {
      const { data } = await this.futuresPublicGetLevel2Snapshot({ symbol: id, ...params });
      return this.parseNumberedBook(data, symbol);
    };
    return { delay: this.handleOption('watchOrderBook', 'snapshotDelay', 5), load };
  }

  override async unWatchOrderBook(symbol: string, params: Dict = {}): Promise<unknown> {
    return this.unWatchBooks('unWatchOrderBook', [symbol], params);
  }

  override async unWatchOrderBookForSymbols(symbols: string[], params: Dict = {}): Promise<unknown> {
    return this.unWatchBooks('unWatchOrderBookForSymbols', symbols, params);
  }

  /** With the parameter `limit` or `utaDepth`, only books on the channel that it stands for end. */
  private async unWatchBooks(methodName: string, symbols: string[], params: Dict) {
    await this.loadMarkets();
    const feeds = this.ofOneType(this.marketFeedsOf('orderbook/*', symbols));
    const limit = this.safeInteger(params, 'limit');
    const utaDepth = this.safeString(params, 'utaDepth');
    const [channel, rest] = this.bookChannel(
      feeds[0]!.market.contract,
      limit,
      this.omit(params, 'limit', 'utaDepth'),
    );
    const isMeant = (topic: HeldTopic) =>
      topic.stream === 'orderbook'
        ? limit === undefined || topic.channel === channel
        : utaDepth === undefined || topic.stream === utaBooks(utaDepth);
    return this.unSubscribe(methodName, feeds, rest, isMeant);
  }

  handleOrderBook(client: StreamClient, message: Dict) {
    const { data } = message;
    const [channel, item] = partsOfTopic(message);
    const symbol = this.safeSymbol(data.symbol ?? item, undefined, '-');
    // Frames of another depth may still be on their way.
    if (this.topicOf(client, 'orderbook', symbol)?.channel !== channel) return;
    const update = this.parseBookUpdate(data);
    if (channel.includes('Depth')) {
      this.replaceBook(client, 'orderbook', symbol, { ...update, nonce: update.timestamp });
    } else {
      this.updateBook(client, 'orderbook', symbol, update);
    }
  }

  private parseBookUpdate(data: Dict): BookUpdate {
    const update: BookUpdate = {
      timestamp: this.safeInteger2(data, 'time', 'timestamp'),
      first: this.safeInteger2(data, 'sequenceStart', 'sequence'),
      last: this.safeInteger2(data, 'sequenceEnd', 'sequence'),
    };
    if (typeof data.change === 'string') {
      const [price, side, size] = data.change.split(',');
      update[side === 'buy' ? 'bids' : 'asks'] = [[price, size]];
    } else if (data.changes) {
      update.changes = [data.changes];
    } else {
      update.bids = data.bids;
      update.asks = data.asks;
    }
    return update;
  }

  /** The changes of a pair; each level carries the number of its change. */
  override handleDelta(book: OrderBook, { bids = [], asks = [] }: Dict) {
    this.handleDeltasWithKeys(book.bids, bids);
    this.handleDeltasWithKeys(book.asks, asks);
  }

  handleUtaOrderBook(client: StreamClient, { t, dp, d }: Dict) {
    const stream = utaBooks(dp);
    const symbol = this.safeSymbol(d.s);
    if (!this.topicOf(client, stream, symbol)) return;
    this[t === 'snapshot' ? 'replaceBook' : 'updateBook'](client, stream, symbol, {
      bids: d.b,
      asks: d.a,
      timestamp: this.timeOf(d, 'M'),
      first: this.safeInteger(d, 'O'),
      last: this.safeInteger2(d, 'C', 'O'),
    });
  }
}

/** Each depth of the unified streams has a book of its own. */
const utaBooks = (depth: string | number): Stream<'orderbook'> => `orderbook/uta-${depth}`;
