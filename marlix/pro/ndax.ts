import { lacks, supports } from '../base/capabilities.ts';
import { BadRequest } from '../base/errors.ts';
import { Precise } from '../base/precise.ts';
import type { Dict, Int, OHLCV } from '../base/records.ts';
import type { MarketFeed, Topic } from '../base/ws/feeds.ts';
import { decodeFrame } from '../base/ws/frames.ts';
import type { OrderBook } from '../base/ws/orderBook.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { ndax as ndaxRest } from '../exchanges/ndax/index.ts';

/** The kinds of frame, under "m". */
const REQUEST = 0;
const ERROR = 5;

/** So many trades or candles of the past come with the answer to a subscription. */
const history = { IncludeLastCount: 100 };

/** The answer to a subscription has its name, and holds the first records. */
const handlers = {
  SubscribeLevel1: 'handleTicker',
  Level1UpdateEvent: 'handleTicker',
  SubscribeTrades: 'handleTrades',
  TradeDataUpdateEvent: 'handleTrades',
  SubscribeTicker: 'handleOHLCV',
  TickerDataUpdateEvent: 'handleOHLCV',
  SubscribeLevel2: 'handleOrderBookSubscription',
  Level2UpdateEvent: 'handleOrderBook',
} as const;

/** NDAX streams market data over one connection. A frame has an id "i", a name "n", and as "o" a text of JSON. */
export class ndax extends ndaxRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports('ws watchOHLCV watchOrderBook watchTicker watchTrades'),
        ...lacks('watchTradesForSymbols'),
      },
      urls: {
        api: { ws: 'wss://api.ndax.io/WSGateway' },
        test: { ws: 'wss://ndaxmarginstaging.cdnhop.net:10456/WSAdminGatewa/' },
      },
    });
  }

  override async watchTicker(symbol: string, params: Dict = {}) {
    return this.watchLatest('ticker', symbol, ([feed]) =>
      this.watchPublic('SubscribeLevel1', feed!, {}, params),
    );
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbol, since, limit, ([feed]) =>
      this.watchPublic('SubscribeTrades', feed!, history, params),
    );
  }

  /** Candles do not name their interval, so a market can have only one timeframe on a connection. */
  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    const Interval = this.safeInteger(this.timeframes, timeframe);
    if (Interval === undefined) {
      throw new BadRequest(`${this.id} watchOHLCV() does not support the timeframe ${timeframe}`);
    }
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, ([feed]) =>
      this.watchPublic('SubscribeTicker', { ...feed!, only: timeframe }, { Interval, ...history }, params),
    );
  }

  /** A running book keeps the depth with which it began. */
  override watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    const depth = limit ?? 100;
    const subscribe = ([feed]: MarketFeed[]) =>
      this.watchPublic('SubscribeLevel2', { ...feed!, depth }, { Depth: depth }, params);
    return this.watchBooks('orderbook', symbol, depth, subscribe, params);
  }

  private watchPublic(name: string, feed: MarketFeed & Partial<Topic>, fields: Dict, params: Dict) {
    const { id } = feed.market;
    return this.subscribeTopics(this.urls.api.ws, [{ ...feed, name: `${name}:${id}` }], (_added, i) => ({
      m: REQUEST,
      i,
      n: name,
      o: this.json({ OMSId: this.omsId(), InstrumentId: Number(id), ...fields }),
      ...params,
    }));
  }

  override handleMessage(client: StreamClient, frame: Dict) {
    if (!this.isDictionary(frame)) return;
    const payload = typeof frame.o === 'string' ? decodeFrame(frame.o, client) : undefined;
    const reason = this.safeText(payload, 'errormsg');
    if (reason !== undefined || frame.m === ERROR) return this.handleErrorMessage(client, frame, reason);
    const handler = handlers[frame.n as keyof typeof handlers];
    if (!handler || !this.isObject(payload)) return;
    if (frame.n.startsWith('Subscribe')) this.answerRequest(client, frame.i);
    this[handler](client, { ...frame, o: payload });
  }

  /** An error that answers no subscription fails everybody who waits. */
  handleErrorMessage(client: StreamClient, frame: Dict, reason = this.safeString(frame, 'o')) {
    const body = this.safeText(frame, 'o') ?? this.json(frame);
    const error = this.matchedError(`${this.id} ${body}`, { exact: reason, broad: body });
    if (!this.failRequest(client, frame.i, error)) throw error;
  }

  handleTicker(client: StreamClient, { o }: Dict) {
    this.keepLatest(client, 'ticker', [this.parseTicker(o)]);
  }

  handleTrades(client: StreamClient, { o }: Dict) {
    const trades = this.itemsOf(o)
      .filter(this.isObject)
      .map((raw) => this.parseTrade(raw));
    this.keepRecords(client, 'trades', trades);
  }

  /** Each row is a piece of a candle, and goes into those of all timeframes. */
  handleOHLCV(client: StreamClient, { n, o }: Dict) {
    const piecesBySymbol: { [symbol: string]: OHLCV[] } = {};
    for (const row of rowsOf(o)) {
      (piecesBySymbol[this.safeSymbol(this.safeString(row, 8))] ??= []).push(this.parseOHLCV(row));
    }
    for (const [symbol, pieces] of Object.entries(piecesBySymbol)) {
      // The answer tells again of pieces that an earlier connection has brought.
      if (n === 'SubscribeTicker') delete this.ohlcvs[symbol];
      for (const [timeframe, seconds] of Object.entries(this.timeframes)) {
        const candles = joinPieces(pieces, Number(seconds) * 1000, this.ohlcvs[symbol]?.[timeframe]?.at(-1));
        this.keepCandles(client, 'ohlcv', symbol, timeframe, candles);
      }
    }
  }

  /** An empty book has no row that would name its market: the id of the request does. */
  handleOrderBookSubscription(client: StreamClient, { i, o }: Dict) {
    const topic = client.topics.subscribedAs(i)[0]?.topic;
    if (topic?.stream !== 'orderbook' || !Array.isArray(o)) return;
    this.replaceBook(client, 'orderbook', topic.symbol!, this.parseOrderBook(o, topic.symbol));
  }

  /** Of a row, 0 is the number of the update, 2 its time and 7 its market. The numbers are not checked. */
  handleOrderBook(client: StreamClient, { o }: Dict) {
    const rows = rowsOf(o);
    const largest = (place: number) => Math.max(...rows.map((row) => this.safeInteger(row, place, 0)));
    const update = { changes: rows, nonce: largest(0), timestamp: largest(2) };
    if (rows.length > 0)
      this.updateBook(client, 'orderbook', this.safeSymbol(this.safeString(rows[0], 7)), update);
  }

  /** The action, at 3, is 0 for a new level, 1 for a change and 2 for a removal; 9 is zero for a bid. */
  override handleDelta(book: OrderBook, row: unknown[]) {
    const action = this.safeInteger(row, 3);
    if (action !== 0 && action !== 1 && action !== 2) return;
    const side = this.safeInteger(row, 9) ? book.asks : book.bids;
    side.storeArray([this.safeNumber(row, 6), action === 2 ? 0 : this.safeNumber(row, 8)]);
  }
}

const rowsOf = (payload: unknown): unknown[][] =>
  Array.isArray(payload) ? payload.filter(Array.isArray) : [];

/** The candles that the pieces begin or change, after the last one so far. A piece of an older one is passed over. */
function joinPieces(pieces: OHLCV[], intervalMs: number, lastSoFar: OHLCV | undefined): OHLCV[] {
  const changed = new Map<number, OHLCV>();
  let last = lastSoFar;
  for (const [time, ...values] of pieces) {
    if (time === undefined) continue;
    const start = time - (time % intervalMs);
    if (last && start < last[0]!) continue;
    const piece: OHLCV = [start, ...values];
    last = last?.[0] === start ? joinCandles(last, piece) : piece;
    changed.set(start, last);
  }
  return [...changed.values()];
}

function joinCandles([time, open, high, low, , volume]: OHLCV, later: OHLCV): OHLCV {
  const sum = Precise.stringAdd(String(volume ?? 0), String(later[5] ?? 0));
  return [time, open, Math.max(high!, later[2]!), Math.min(low!, later[3]!), later[4], Number(sum)];
}
