/*
 * Streams public trades, order books and candles from the dYdX indexer. A topic is identified by
 * its channel and id joined into one name, which watchChannel gives it and handleMessage rebuilds
 * from the answer. The answer to a subscription also carries data, so it first settles the request
 * and then runs through the same handler as later frames. Books need the most care: changes left
 * over from an ended subscription are skipped, and prices that cross are cleared after each
 * update.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { ExchangeError } from '../base/errors.ts';
import { Precise } from '../base/precise.ts';
import type { Dict, Int, Market, Trade } from '../base/records.ts';
import type { Feed, MarketFeed } from '../base/ws/feeds.ts';
import type { OrderBook } from '../base/ws/orderBook.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import type { HeldTopic } from '../base/ws/topicTable.ts';
import { dydx as dydxRest } from '../exchanges/dydx/index.ts';

/**
 * Keyed by the channel's name as it stands in messages; frames of other channels are dropped.
 */
const handlers = {
  v4_trades: 'handleTrades',
  v4_orderbook: 'handleOrderBook',
  v4_candles: 'handleOHLCV',
} as const;

type Channel = keyof typeof handlers;

/** The indexer of dYdX streams trades, books and candles; a subscription's answer brings their first state. */
export class dydx extends dydxRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports('ws unWatchOHLCV unWatchOrderBook unWatchTrades watchOHLCV watchOrderBook watchTrades'),
        ...lacks('watchBalance watchTicker watchTickers'),
      },
      urls: {
        api: { ws: 'wss://indexer.dydx.trade/v4/ws' },
        test: { ws: 'wss://indexer.v4testnet.dydx.exchange/v4/ws' },
      },
    });
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbol, since, limit, ([feed]) =>
      this.watchChannel('v4_trades', feed!.market.id, feed!, params),
    );
  }

  override watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    const subscribe = ([feed]: MarketFeed[]) => {
      // Remembers whether this book was already subscribed and ended on the same connection. If
      // so, late changes of the old subscription may arrive, and handleOrderBook must not start a
      // book from them.
      const isRepeated = this.client(this.urls.api.ws).topics.hasEnded(feed!.hash, 'orderbook');
      return this.watchChannel('v4_orderbook', feed!.market.id, { ...feed!, isRepeated }, params);
    };
    return this.watchBooks('orderbook', symbol, limit, subscribe, params);
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    const resolution = this.translate(this.timeframes, timeframe);
    // For candles the id is the market and the resolution, joined by a slash, so each timeframe is
    // a topic of its own.
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, ([feed]) =>
      this.watchChannel('v4_candles', `${feed!.market.id}/${resolution}`, feed!, params),
    );
  }

  override async unWatchTrades(symbol: string, params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    return this.unWatchChannel(this.marketFeedsOf('trades', symbol), params);
  }

  override async unWatchOrderBook(symbol: string, params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    return this.unWatchChannel(this.marketFeedsOf('orderbook', symbol), params);
  }

  override async unWatchOHLCV(symbol: string, timeframe = '1m', params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    // The timeframe has to be the one that was watched, because it is part of what identifies the
    // feed.
    return this.unWatchChannel(this.candleFeedsOf('ohlcv', [[symbol, timeframe]]), params);
  }

  private watchChannel(channel: Channel, id: string, feed: Feed & Dict, params: Dict) {
    // The topic keeps `channel` and `id` beside its name, as the later unsubscribe message is
    // built from them.
    const topic = { ...feed, channel, id, name: nameOf({ channel, id }) };
    return this.subscribeTopics(this.urls.api.ws, [topic], () => channelMessage('subscribe', topic, params));
  }

  private unWatchChannel(feeds: Feed[], params: Dict) {
    // With `isConfirmed` false the call does not depend on an answer from the exchange;
    // handleMessage has no branch that would settle one.
    return this.unsubscribeTopics(feeds, ([topic]) => channelMessage('unsubscribe', topic!, params), {
      isConfirmed: false,
    });
  }

  /** Only a new subscription brings the whole book, and that needs the end of the old one. */
  override onBookDropped(client: StreamClient, topic: HeldTopic) {
    // Sent directly to the client, using the channel and id stored in the topic.
    client.send(channelMessage('unsubscribe', topic));
  }

  override handleMessage(client: StreamClient, message: Dict) {
    if (!message?.type) return;
    if (message.type === 'error') return this.handleErrorMessage(client, message);
    // There is no return after this, because the same message holds the first state for the
    // handler.
    if (message.type === 'subscribed') this.answerRequest(client, nameOf(message));
    const handler = handlers[message.channel as Channel];
    // Messages without contents, such as a bare confirmation, stop here.
    if (handler && this.isDictionary(message.contents)) this[handler](client, message);
  }

  /** An error does not tell what it answers, so it fails everybody who waits. */
  handleErrorMessage(_client: StreamClient, message: Dict) {
    throw new ExchangeError(`${this.id} ${message.message ?? this.json(message)}`);
  }

  handleTrades(client: StreamClient, { id, contents }: Dict) {
    this.keepRecords(
      client,
      'trades',
      this.parseTrades(this.safeRecords(contents, 'trades'), this.safeMarket(id)),
    );
  }

  override parseWsTrade(raw: Dict, market?: Market): Trade {
    // Puts the order type in small letters, so `LIMIT` becomes `limit`.
    return { ...this.parseTrade(raw, market), type: this.safeStringLower(raw, 'type') };
  }

  /** The first frame of a subscription is the whole book; changes of an earlier one may still come before it. */
  handleOrderBook(client: StreamClient, message: Dict) {
    const { type, id, contents } = message;
    const symbol = this.safeSymbol(id);
    const nonce = this.safeInteger(message, 'message_id');
    const update = {
      bids: contents.bids?.map(asLevel),
      asks: contents.asks?.map(asLevel),
      // Each level keeps the number of the message that told it last.
      textOf: () => String(nonce ?? 0),
      nonce,
    };
    let book: OrderBook | undefined;
    // A change is applied when a book is held, and a subscription's answer replaces whatever is
    // there. A change without a book starts one on a first subscription but is skipped on a
    // repeated one.
    if (type !== 'subscribed' && this.bookOf(client, 'orderbook', symbol)) {
      book = this.updateBook(client, 'orderbook', symbol, update);
    } else if (type !== 'channel_data' || !this.topicOf(client, 'orderbook', symbol)?.isRepeated) {
      book = this.replaceBook(client, 'orderbook', symbol, update);
    }
    // Nothing to clear when the frame was skipped.
    if (book) this.uncross(book);
  }

  /**
   * No place holds the one true book, so a bid may stand above an ask. The level that was told earlier goes; of two from
   * one message, what is left of the larger one stays.
   */
  private uncross({ bids, asks }: OrderBook) {
    // Each pass takes away at least one of the two best levels completely, so the loop ends.
    while (bids.length > 0 && asks.length > 0 && bids[0]![0] >= asks[0]![0]) {
      const [bidPrice, bidSize] = bids[0]!;
      const [askPrice, askSize] = asks[0]!;
      // Negative when the bid was told earlier, positive when the ask was, and zero when both came
      // in one message.
      const lead = Number(bids.texts[0]) - Number(asks.texts[0]);
      // Take a bid of 3 at 101 and an ask of 5 at 100. If the bid is older, all 3 of it go and the
      // ask stays whole. If both are from one message, 3 go from each side, which leaves an ask of
      // 2.
      const gone = lead === 0 ? Math.min(bidSize, askSize) : lead < 0 ? bidSize : askSize;
      if (lead <= 0) bids.store(bidPrice, this.difference(bidSize, gone));
      if (lead >= 0) asks.store(askPrice, this.difference(askSize, gone));
    }
  }

  private difference(size: number, gone: number): number {
    // Subtracts in decimal strings, since 0.3 - 0.1 in floating point gives 0.19999999999999998
    // and would leave odd sizes in the book.
    return Number(Precise.stringSub(this.numberToString(size), this.numberToString(gone)));
  }

  /** Of a list of candles only the first counts. */
  handleOHLCV(client: StreamClient, message: Dict) {
    // The frame gives just the channel and id; symbol and timeframe come from the subscription,
    // and without one the candle is dropped.
    const topic = client.subscriptions[nameOf(message)];
    // The first state has a list under `candles`, while a later frame is itself the candle, which
    // the default covers.
    const [raw = message.contents] = this.safeRecords(message.contents, 'candles');
    if (topic) this.keepCandles(client, 'ohlcv', topic.symbol, topic.timeframe, [this.parseOHLCV(raw)]);
  }
}

/**
 * Topics and messages must give the same text, for example `v4_trades BTC-USD`, or answers and
 * candles would not find their topic.
 */
const nameOf = ({ channel, id }: Dict) => `${channel} ${id}`;

/**
 * Picks just the channel and id from a topic, so its internal fields are not sent; extra
 * parameters come last and can replace the others.
 */
const channelMessage = (type: string, { channel, id }: Dict, params: Dict = {}) => ({
  type,
  channel,
  id,
  ...params,
});

/**
 * Accepts both forms of a level: a pair stays as it is, and an object with `price` and `size`
 * becomes one.
 */
const asLevel = (level: Dict) => (Array.isArray(level) ? level : [level?.price, level?.size]);
