// Streams without a login, on channels that name an account by its address: hyperliquid and pacifica.
import { lacks, supports } from '../../base/capabilities.ts';
import { NotSupported } from '../../base/errors.ts';
import type { Exchange } from '../../base/exchange.ts';
import type { Dict, Int, Order, Str } from '../../base/records.ts';
import type { Deferred } from '../../base/ws/deferred.ts';
import type { CandleFeed, Ending, Feed, Stream, Topic } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import type { HeldTopic } from '../../base/ws/topicTable.ts';

/** What is subscribed for a feed. */
export interface Channel extends Pick<Topic, 'name' | 'only' | 'snapshot'> {
  /** The subscription as the exchange wants it. */
  terms: Dict;
  /** The address whose records it brings. */
  account?: string;
}

export type AnyFeed = Feed & Partial<CandleFeed>;
export type Method = 'subscribe' | 'unsubscribe';

/** What {@link withChannelStreams} adds to a REST adapter, and what it wants from the exchange. */
export declare abstract class ChannelStreams {
  protected abstract streamUrl(): string;
  /** The channel of a book, of trades or candles, of orders or own trades; and the parameters that are left. */
  protected abstract channelOf(feed: AnyFeed, methodName: string, params: Dict): [Channel, Dict];
  protected abstract channelMessage(method: Method, topic: HeldTopic): Dict;

  constructor(...settings: any[]);
  protected watchChannels(topics: (Feed & Channel)[], params: Dict): Deferred;
  protected unWatchChannels(
    feeds: Ending[],
    params: Dict,
    where?: (topic: HeldTopic) => boolean,
  ): Promise<true>;
  /** The exchange has confirmed that the channel of this name has begun or ended. */
  protected confirmChannel(client: StreamClient, method: Str, name: string): void;
  handleOrder(client: StreamClient, message: Dict): void;
}

/**
 * The streams that hyperliquid and pacifica have alike. All goes over one connection without a login: a message has a
 * `method` and names one channel, a frame has a `channel` and its `data`, and an account is named by its address.
 */
export function withChannelStreams<Rest extends new (...settings: any[]) => Exchange>(
  RestAdapter: Rest,
): Rest & typeof ChannelStreams {
  abstract class Streams extends RestAdapter {
    protected abstract streamUrl(): string;
    protected abstract channelOf(feed: AnyFeed, methodName: string, params: Dict): [Channel, Dict];
    protected abstract channelMessage(method: Method, topic: HeldTopic): Dict;

    override describe(): Dict {
      return this.deepExtend(super.describe(), {
        has: {
          ...supports(`
            ws cancelOrdersWs cancelOrderWs createOrderWs editOrderWs unWatchMyTrades unWatchOHLCV
            unWatchOrderBook unWatchOrders unWatchTickers unWatchTrades watchMyTrades watchOHLCV watchOrderBook
            watchOrders watchTicker watchTickers watchTrades`),
          ...lacks('watchPosition watchTradesForSymbols'),
        },
        streaming: { keepAlive: 20_000 },
      });
    }

    /** Every frame is a whole book. */
    override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
      return this.watchBooks('orderbook', symbol, limit, ([feed]) => {
        const [channel, rest] = this.channelOf(feed!, 'watchOrderBook', params);
        return this.watchChannels([{ ...feed!, ...channel, snapshot: 'always' }], rest);
      });
    }

    override async unWatchOrderBook(symbol: string, params: Dict = {}): Promise<unknown> {
      await this.loadMarkets();
      return this.unWatchFeed('unWatchOrderBook', this.marketFeedsOf('orderbook', symbol), params);
    }

    /** The next call subscribes again, which the exchange may refuse while the channel runs. */
    override onBookDropped(client: StreamClient, topic: HeldTopic) {
      client.send(this.channelMessage('unsubscribe', topic));
    }

    override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
      return this.watchRecords('trades', symbol, since, limit, (feeds) =>
        this.watchFeed('watchTrades', feeds, params),
      );
    }

    override async unWatchTrades(symbol: string, params: Dict = {}): Promise<unknown> {
      await this.loadMarkets();
      return this.unWatchFeed('unWatchTrades', this.marketFeedsOf('trades', symbol), params);
    }

    override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
      return this.watchCandles('ohlcv', symbol, timeframe, since, limit, (feeds) =>
        this.watchFeed('watchOHLCV', feeds, params),
      );
    }

    override async unWatchOHLCV(symbol: string, timeframe = '1m', params: Dict = {}): Promise<unknown> {
      await this.loadMarkets();
      return this.unWatchFeed('unWatchOHLCV', this.candleFeedsOf('ohlcv', [[symbol, timeframe]]), params);
    }

    override async watchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
      return this.watchRecords<Order>('orders', symbol, since, limit, (feeds) =>
        this.watchFeed('watchOrders', feeds, params),
      );
    }

    override async unWatchOrders(symbol?: Str, params: Dict = {}): Promise<unknown> {
      if (symbol) throw this.endsOnlyAll('unWatchOrders()');
      return this.unWatchAccount('unWatchOrders', 'orders', params);
    }

    handleOrder(client: StreamClient, message: Dict) {
      const orders = this.safeRecords(message, 'data').map((raw) => this.parseOrder(raw));
      this.keepRecords(
        client,
        'orders',
        orders.filter(({ symbol }) => symbol),
      );
    }

    override async watchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
      return this.watchRecords('myTrades', symbol, since, limit, (feeds) =>
        this.watchFeed('watchMyTrades', feeds, params),
      );
    }

    override async unWatchMyTrades(symbol?: Str, params: Dict = {}): Promise<unknown> {
      if (symbol) throw this.endsOnlyAll('unWatchMyTrades');
      return this.unWatchAccount('unWatchMyTrades', 'myTrades', params);
    }

    override ping() {
      return { method: 'ping' };
    }

    protected watchChannels(topics: (Feed & Channel)[], params: Dict) {
      const build = ([topic]: HeldTopic[]) => ({ ...this.channelMessage('subscribe', topic!), ...params });
      return this.subscribeTopics(this.streamUrl(), topics, build, { perMessage: 1 });
    }

    protected unWatchChannels(feeds: Ending[], params: Dict, where?: (topic: HeldTopic) => boolean) {
      const build = ([topic]: HeldTopic[]) => ({ ...this.channelMessage('unsubscribe', topic!), ...params });
      return this.unsubscribeTopics(feeds, build, { perMessage: 1, where });
    }

    protected confirmChannel(client: StreamClient, method: Str, name: string) {
      if (method === 'unsubscribe') this.confirmUnsubscription(client, name);
      else this.answerRequest(client, name);
    }

    private watchFeed(methodName: string, [feed]: AnyFeed[], params: Dict) {
      const [channel, rest] = this.channelOf(feed!, methodName, params);
      return this.watchChannels([{ ...feed!, ...channel }], rest);
    }

    private unWatchFeed(methodName: string, feeds: AnyFeed[], params: Dict) {
      const [{ account }, rest] = this.channelOf(feeds[0]!, methodName, params);
      return this.unWatchChannels(feeds, rest, (topic) => topic.account === account);
    }

    private async unWatchAccount(methodName: string, stream: Stream, params: Dict) {
      await this.loadMarkets();
      return this.unWatchFeed(methodName, this.feedsOf(stream), params);
    }

    private endsOnlyAll(call: string): NotSupported {
      return new NotSupported(
        `${this.id} ${call} does not support a symbol argument, unWatch from all markets only`,
      );
    }
  }
  return Streams as unknown as Rest & typeof ChannelStreams;
}

/** The handler of a frame's channel: the entry that is equal to it, else the first that it contains. */
export function handlerOf<Handler>(
  handlers: { [channel: string]: Handler },
  channel: unknown,
): Handler | undefined {
  if (typeof channel !== 'string') return undefined;
  if (Object.hasOwn(handlers, channel)) return handlers[channel];
  return Object.entries(handlers).find(([name]) => channel.includes(name))?.[1];
}
