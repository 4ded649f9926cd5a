/*
 * Subscribes to public trades and order books, one channel for each market and kind, without a
 * login. Both watch methods go through `watchChannel`, and replies come back through
 * `handleMessage`, which sorts them by the form of their first entry. Trades are simply added to a
 * list, while changes of a book need a fetched book to be applied to.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { AuthenticationError } from '../base/errors.ts';
import type { Dict, Int, Market, Trade } from '../base/records.ts';
import type { MarketFeed, Topic } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { coincheck as coincheckRest } from '../exchanges/coincheck.ts';

/** Coincheck streams trades and changes of books as bare lists, which only their shape tells apart. */
export class coincheck extends coincheckRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports('ws watchOrderBook watchTrades'),
        ...lacks('watchOHLCV watchOrders watchTicker watchTickers watchTradesForSymbols'),
      },
      urls: { api: { ws: 'wss://ws-api.coincheck.com/' } },
      options: {
        expiresIn: '',
        userId: '',
        wsSessionToken: '',
        watchOrderBook: { snapshotMaxRetries: 3 },
        tradesLimit: 1000,
        OHLCVLimit: 1000,
      },
      exceptions: { exact: { '4009': AuthenticationError } },
    });
  }

  /** The stream has only changes, so the book begins with that of `fetchOrderBook`. */
  override watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    // Only the topic of a book carries `snapshot`; trades need no starting state.
    const subscribe = ([feed]: MarketFeed[]) =>
      this.watchChannel('orderbook', { ...feed!, snapshot: {} }, params);
    return this.watchBooks('orderbook', symbol, limit, subscribe, params);
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbol, since, limit, ([feed]) =>
      this.watchChannel('trades', feed!, params),
    );
  }

  private watchChannel(kind: string, feed: MarketFeed & Partial<Topic>, params: Dict) {
    // One string serves as topic name and as the channel requested, such as "btc_jpy-trades" for
    // the market id "btc_jpy".
    const channel = `${feed.market.id}-${kind}`;
    return this.subscribeTopics(this.urls.api.ws, [{ ...feed, name: channel }], () => ({
      type: 'subscribe',
      channel,
      ...params,
    }));
  }

  override handleMessage(client: StreamClient, message: unknown) {
    if (!Array.isArray(message)) return;
    // Trades come as a list of rows, [[...], [...]], and a book as ["btc_jpy", {...}]. An empty
    // list falls to `handleOrderBook`, which ignores it because it finds no book.
    if (Array.isArray(message[0])) this.handleTrades(client, message);
    else this.handleOrderBook(client, message);
  }

  handleOrderBook(client: StreamClient, [marketId, book]: any[]) {
    // One side is enough, since a change may touch only bids or only asks.
    if (!book?.bids && !book?.asks) return;
    // Seconds become milliseconds here: 5 gives 5000.
    const timestamp = this.safeTimestamp(book, 'last_update_at');
    this.updateBook(client, 'orderbook', this.safeSymbol(marketId), {
      bids: book.bids,
      asks: book.asks,
      timestamp,
    });
  }

  handleTrades(client: StreamClient, rows: unknown[]) {
    // Entries that are not rows are skipped, so one odd entry does not spoil the others.
    this.keepRecords(
      client,
      'trades',
      rows.filter(Array.isArray).map((row) => this.parseWsTrade(row)),
    );
  }

  override parseWsTrade(row: Dict, market?: Market): Trade {
    // The fields of a row are known by position alone: time in seconds, trade id, market id,
    // price, amount, side. Shifting an index would silently mix them up.
    const own = this.safeNamedMarket(this.safeString(row, 2), market);
    const trade = {
      timestamp: this.safeTimestamp(row, 0),
      id: this.safeString(row, 1),
      symbol: own.symbol,
      price: this.safeString(row, 3),
      amount: this.safeString(row, 4),
      side: this.safeString(row, 5),
      info: row,
    };
    return this.safeTrade(trade, own);
  }
}
