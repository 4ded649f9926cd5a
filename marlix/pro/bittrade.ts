/*
 * Streams BitTrade's public tickers, trades, candles and order books with the helpers of the htx
 * protocol module. The watch methods build a topic with one of them and send it through
 * subscribePublic. handleMessage sorts the incoming frames, and dispatchChannel takes on those
 * that carry channel data. The handlers at the end store the data under the keys that the watch
 * methods read.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { ExchangeError, InvalidNonce } from '../base/errors.ts';
import type { Dict, Int, Trade } from '../base/records.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { bittrade as bittradeRest } from '../exchanges/bittrade/index.ts';
import {
  answerPing,
  candleTopic,
  channelOptions,
  dispatchChannel,
  keepCandle,
  keepTicker,
  keepTrades,
  spotBookTopic,
  spotBookUpdate,
  subscribeChannel,
  TICKER_CHANNEL,
  topicOn,
  TRADE_CHANNEL,
  type MarketTopic,
} from '../protocols/htx/streams.ts';

/**
 * The one depth watchOrderBook accepts, and the depth it subscribes with when no limit is given.
 */
const BOOK_DEPTH = 150;

/** BitTrade streams public data only, all on one connection. */
export class bittrade extends bittradeRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports('ws watchOHLCV watchOrderBook watchTicker watchTrades'),
        ...lacks('watchBalance watchTickers watchTradesForSymbols'),
      },
      urls: { api: { ws: { api: { public: 'wss://{hostname}/ws', private: 'wss://{hostname}/ws/v2' } } } },
      options: channelOptions,
    });
  }

  /**
   * The running number goes out as a string, 7 as "7".
   */
  override streamRequestId(): string {
    return String(this.nextRequestId());
  }

  private publicUrl(): string {
    // The address is put together at each call, so changes to the `api` option or the hostname
    // take effect at the next subscription.
    return this.implodeHostname(this.urls.api.ws[this.options.api].public);
  }

  private subscribePublic(topic: MarketTopic, params: Dict) {
    return subscribeChannel(this, this.publicUrl(), topic, params);
  }

  override async watchTicker(symbol: string, params: Dict = {}) {
    return this.watchLatest('ticker', symbol, ([feed]) =>
      this.subscribePublic(topicOn(TICKER_CHANNEL, feed!), params),
    );
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    return this.watchRecords('trades', symbol, since, limit, ([feed]) =>
      this.subscribePublic(topicOn(TRADE_CHANNEL, feed!), params),
    );
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, ([feed]) =>
      this.subscribePublic(candleTopic(this, feed!), params),
    );
  }

  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    // No limit and 150 both pass; any other number, 0 included, throws before anything is
    // subscribed.
    if ((limit ?? BOOK_DEPTH) !== BOOK_DEPTH) {
      throw new ExchangeError(`${this.id} watchOrderBook accepts limit = 150 only`);
    }
    return this.watchBooks('orderbook', symbol, limit, ([feed]) => {
      // The error is wrapped in a function, so it is created only when it is needed and then names
      // this feed's symbol.
      const attempts = { most: 1, error: () => this.brokenBookError(feed!.symbol) };
      return this.subscribePublic(spotBookTopic(this, this.publicUrl(), feed!, BOOK_DEPTH, attempts), params);
    });
  }

  override brokenBookError(symbol: string): InvalidNonce {
    return new InvalidNonce(`${this.id} ${symbol} : the order book has missed an update`);
  }

  override handleMessage(client: StreamClient, message: Dict) {
    // Errors are tested first because an error frame may carry an id too, and would otherwise be
    // handed to the caller as a good answer. A frame that fits none of the four cases is ignored.
    if (message.status === 'error') this.handleErrorMessage(client, message);
    else if (message.id !== undefined) this.answerRequest(client, message.id, message);
    else if (message.ch !== undefined) dispatchChannel(this, client, message);
    else if (message.ping !== undefined) answerPing(this, client, message);
  }

  handleErrorMessage(client: StreamClient, message: Dict) {
    const error = this.matchedError(this.json(message), { exact: this.safeString(message, 'err-code') });
    // The id sent back with the error picks out the request that failed, so others on the
    // connection can go on waiting.
    this.failRequest(client, message.id, error);
  }

  handleTicker(client: StreamClient, message: Dict, topic: MarketTopic) {
    keepTicker(this, client, message, topic);
  }

  handleTrades(client: StreamClient, message: Dict, topic: MarketTopic) {
    keepTrades(this, client, message, topic);
  }

  handleOHLCV(client: StreamClient, message: Dict, topic: MarketTopic) {
    keepCandle(this, client, message, topic);
  }

  handleOrderBook(client: StreamClient, message: Dict, { symbol }: MarketTopic) {
    // The key 'orderbook' has to be the one given to watchBooks, or the update would reach a book
    // nobody watches.
    this.updateBook(client, 'orderbook', symbol, spotBookUpdate(message, { mayOverlap: true }));
  }
}
