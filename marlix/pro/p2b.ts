/*
 * Streams the public data of p2b: tickers, trades, candles and books. Tickers and trades are
 * subscribed as sets of markets through joinMarketSet and watchTickersOfSet, while a candle or
 * book feed goes through subscribeApart. Pushed frames come in at handleMessage, which raises
 * errors first and then picks a handler by the frame's method. The handlers keep the data under
 * the stream names that the watch methods wait on, so the names on both sides have to agree.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { BadRequest, ExchangeError } from '../base/errors.ts';
import type { Dict, Int, Strings } from '../base/records.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { p2b as p2bRest } from '../exchanges/p2b.ts';
import {
  joinMarketSet,
  keepCandleRows,
  keepPushedTrades,
  subscribeApart,
  watchTickersOfSet,
} from '../protocols/streams/methodCalls.ts';

const handlers = {
  'depth.update': 'handleOrderBook',
  'price.update': 'handleTicker',
  'state.update': 'handleTicker',
  'kline.update': 'handleOHLCV',
  'deals.update': 'handleTrade',
} as const;

const CANDLES = 'kline.subscribe';
/**
 * Sent as the depth of a book when the caller gives no limit.
 */
const USUAL_DEPTH = 100;

/** p2b streams only public data. A connection may hold only one subscription of candles, and one of a book. */
export class p2b extends p2bRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(
          'ws watchOHLCV watchOrderBook watchTicker watchTickers watchTrades watchTradesForSymbols',
        ),
        ...lacks(`
          cancelAllOrdersWs cancelOrdersWs cancelOrderWs createOrderWs editOrderWs fetchBalanceWs
          fetchOpenOrdersWs fetchOrderWs fetchTradesWs watchBalance watchMyTrades watchOrders`),
      },
      urls: { api: { ws: 'wss://apiws.p2pb2b.com/' } },
      options: {
        OHLCVLimit: 1000,
        tradesLimit: 1000,
        timeframes: { '15m': 900, '30m': 1800, '1h': 3600, '1d': 86400 },
        watchTicker: { name: 'state' },
        watchTickers: { name: 'state' },
      },
    });
  }

  /** With the parameter `name` "price" the ticker holds only the last price. */
  override async watchTicker(symbol: string, params: Dict = {}) {
    const { stream, set, rest } = this.tickerChannel('watchTicker', params);
    return this.watchLatest(stream, symbol, (feeds) => joinMarketSet(this, feeds, set, rest));
  }

  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    const { stream, set, rest } = this.tickerChannel('watchTickers', params);
    return watchTickersOfSet(this, stream, symbols, set, rest);
  }

  private tickerChannel(methodName: string, params: Dict) {
    const usual = this.safeString(this.options[methodName], 'name', 'state');
    const [name, rest] = this.handleOptionAndParams(params, 'method', 'name', usual);
    // The one name makes both the method and the stream: "price" gives "price.subscribe" here and
    // the stream "ticker/price". handleTicker gets the same stream from "price.update", so the
    // tickers of the two kinds are kept apart.
    const set = { method: `${name}.subscribe`, name: 'tickers' };
    return { stream: `ticker/${name as string}` as const, set, rest };
  }

  override async watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbols, since, limit, (feeds) =>
      joinMarketSet(this, feeds, { method: 'deals.subscribe' }, params),
    );
  }

  override async watchOHLCV(symbol: string, timeframe = '15m', since?: Int, limit?: Int, params: Dict = {}) {
    // The exchange takes a timeframe in seconds, so "1h" is sent as 3600. A timeframe missing from
    // the options is refused before anything is subscribed.
    const seconds = this.safeInteger(this.options.timeframes, timeframe);
    if (seconds === undefined) {
      throw new BadRequest(`${this.id} watchOHLCV cannot take a timeframe of ${timeframe}`);
    }
    // One symbol makes one feed, hence only the first is taken. The values go by position: the
    // market's id, then the seconds.
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, ([feed]) =>
      subscribeApart(this, feed!, CANDLES, [feed!.market.id, seconds], params),
    );
  }

  /** `limit` tells the exchange how deep to send, the parameter `interval` by what step to group the prices. */
  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    return this.watchBooks('orderbook', symbol, limit, ([feed]) => {
      // The order of the values matters: market, depth, price step. Without a limit or an interval
      // they end in 100 and "0".
      const values = [feed!.market.id, limit ?? USUAL_DEPTH, this.safeString(params, 'interval', '0')];
      return subscribeApart(this, feed!, 'depth.subscribe', values, params);
    });
  }

  override streamRequestId() {
    return this.milliseconds();
  }

  override ping() {
    return { method: 'server.ping', params: [], id: this.milliseconds() };
  }

  override handleMessage(client: StreamClient, message: Dict) {
    // This has to come first: it throws on an error, so such a frame never reaches a handler.
    // Frames whose method is not in the table, or that have none, are dropped after it.
    this.handleErrorMessage(client, message);
    const handler = handlers[message.method as keyof typeof handlers];
    if (handler) this[handler](client, message);
  }

  /** Requests of one millisecond share their id, so an error fails everybody who waits. */
  handleErrorMessage(_client: StreamClient, { error }: Dict) {
    if (error) throw new ExchangeError(`${this.id} error: ${this.json(error)}`);
  }

  handleTicker(client: StreamClient, message: Dict) {
    const [marketId, raw] = message.params;
    const market = this.safeMarket(marketId);
    const name: string = message.method.split('.')[0];
    // A price frame carries the bare last price in place of an object, so it cannot go through
    // parseTicker, and the whole message serves as its `info`.
    const ticker =
      name === 'price'
        ? this.safeTicker({ last: raw, info: message }, market)
        : this.parseTicker(raw, market);
    this.keepLatest(client, `ticker/${name}`, [ticker]);
  }

  handleTrade(client: StreamClient, message: Dict) {
    keepPushedTrades(this, client, message.params);
  }

  handleOHLCV(client: StreamClient, message: Dict) {
    keepCandleRows(this, client, CANDLES, message.params);
  }

  /** A frame that says so is the whole book; others are merged into it, or begin it. */
  handleOrderBook(client: StreamClient, message: Dict) {
    const [isWhole, { bids, asks }, marketId] = message.params;
    const symbol = this.safeSymbol(marketId);
    // A change needs a book to be merged into. If the first frame says false, no book is held and
    // it is stored as the beginning; the next one that says false is merged. Only a strict true
    // replaces a book that is already there.
    const isChange = isWhole !== true && this.bookOf(client, 'orderbook', symbol) !== undefined;
    this[isChange ? 'updateBook' : 'replaceBook'](client, 'orderbook', symbol, { bids, asks });
  }

  /** On the old connection, a change that is still on its way would pass for the beginning of the book. */
  override onBookDropped(client: StreamClient, _topic: Dict, error: Error) {
    client.onError(error);
  }
}
