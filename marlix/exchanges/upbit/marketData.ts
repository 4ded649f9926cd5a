/*
 * Fetches order books, tickers, trades and candles, and reads the raw records into the common
 * form. Large requests are split in different ways: tickers go out as parallel requests with a
 * bounded list of ids, trades by day one request after another until there are enough, and candles
 * in pages. The parsers accept alternative field names, since the same kind of record comes from
 * several sources.
 */
import { NullResponse } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  Int,
  Market,
  OHLCV,
  OrderBook,
  OrderBooks,
  Strings,
  Ticker,
  Trade,
} from '../../base/records.ts';
import { UpbitMarkets } from './markets.ts';
import { sides } from './tables.ts';

const DAY_MS = 86_400_000;
/**
 * Serves as the default limit of trades and candles, and as the most candles one request asks for.
 */
const PAGE_SIZE = 200;
/** Trades are kept for so long. */
const MOST_DAYS = 7;
/** An address with more characters of market ids is refused. */
const LONGEST_LIST_OF_IDS = 6400;

/** Books, tickers, trades and candles. Streamed frames have the same fields, with `code` for `market`. */
export class UpbitMarketData extends UpbitMarkets {
  override async fetchOrderBooks(symbols?: Strings, limit?: Int, params: Dict = {}): Promise<OrderBooks> {
    await this.loadMarkets();
    // Without symbols all known ids are asked for; they exist only once the markets are loaded.
    const markets = (this.marketIds(symbols) ?? this.ids!).join(',');
    const response = await this.publicGetOrderbook({ markets, count: limit, ...params });
    return this.indexBy(
      this.parseEach(response, (raw) => this.parseBook(raw)),
      'symbol',
    );
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    const books = await this.fetchOrderBooks([symbol], limit, params);
    // The books are keyed by symbol, so the argument is brought to that form before the lookup.
    const book = books[this.symbol(symbol)];
    if (book !== undefined) return book;
    throw new NullResponse(`${this.id} fetchOrderBooks() could not find an order book for ${symbol}`);
  }

  /** Each unit holds one level of each side. */
  private parseBook(raw: Dict): OrderBook {
    // A unit with bid_price 99, bid_size 2, ask_price 101 and ask_size 1 adds [99, 2] to the bids
    // and [101, 1] to the asks.
    const levels = (side: string) =>
      this.safeRecords(raw, 'orderbook_units').map((unit) => [unit[`${side}_price`], unit[`${side}_size`]]);
    const symbol = this.safeSymbol(this.safeString(raw, 'market'), undefined, '-');
    const book = { bids: levels('bid'), asks: levels('ask') };
    return this.parseOrderBook(book, symbol, this.safeInteger(raw, 'timestamp'));
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    const lists = this.idsQueryStrings(this.marketIds(wanted) ?? this.ids!, LONGEST_LIST_OF_IDS);
    // The requests run side by side, and a single failure rejects the whole call, so no partial
    // list is returned.
    const responses = await Promise.all(lists.map((markets) => this.publicGetTicker({ markets, ...params })));
    return this.parseTickers(
      responses.flatMap((response) => this.itemsOf(response)),
      wanted,
    );
  }

  /** The ids joined by commas, in texts that end with the id by which they reach the length. */
  idsQueryStrings(ids: string[], maxLength: number): string[] {
    const texts: string[] = [];
    for (const id of ids) {
      const last = texts.at(-1);
      // The length is tested before an id is added, so a text may exceed it by one id. With a
      // length of 10, KRW-BTC (7) still takes KRW-ETH and reaches 15, and KRW-XRP starts a new
      // text. No ids give no texts, and so no request.
      if (last === undefined || last.length >= maxLength) texts.push(id);
      else texts[texts.length - 1] = `${last},${id}`;
    }
    return texts;
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    // The change rate is a fraction: "0.0123" becomes 1.23 percent, multiplied as text to avoid
    // rounding errors of floating point.
    const ticker = {
      timestamp: this.safeInteger(raw, 'trade_timestamp'),
      high: this.safeString(raw, 'high_price'),
      low: this.safeString(raw, 'low_price'),
      open: this.safeString(raw, 'opening_price'),
      last: this.safeString(raw, 'trade_price'),
      previousClose: this.safeString(raw, 'prev_closing_price'),
      change: this.safeString(raw, 'signed_change_price'),
      percentage: Precise.stringMul(this.safeString(raw, 'signed_change_rate'), '100'),
      baseVolume: this.safeString(raw, 'acc_trade_volume_24h'),
      quoteVolume: this.safeString(raw, 'acc_trade_price_24h'),
      info: raw,
    };
    return this.safeTicker(ticker, this.safeMarket(this.safeString2(raw, 'market', 'code'), market, '-'));
  }

  override async fetchTrades(symbol: string, since?: Int, limit: Int = PAGE_SIZE, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // `isByDay` is a switch for this method and is taken out so that it is not sent.
    const { isByDay, ...query } = params;
    const request = { market: market.id, count: limit, ...query };
    const response = isByDay
      ? await this.tradesByDay(limit, request)
      : await this.publicGetTradesTicks(request);
    // Days are added page by page, so the list may be longer than `limit`; the limit is passed on
    // here to cut it.
    return this.parseTrades(response, market, since, limit);
  }

  /** The newest trades before `until`. A request is for a single day, and names it by its distance from today. */
  private async tradesByDay(limit: number, params: Dict): Promise<Dict[]> {
    const [until, request] = this.handleParamInteger(params, 'until');
    const now = this.milliseconds();
    // Counts calendar days in UTC, not spans of 24 hours: at 10:00, a time of 23:00 the evening
    // before is one day ago.
    const daysAgo = (time: number) => Math.floor(now / DAY_MS) - Math.floor(time / DAY_MS);
    // The oldest day to ask for; a start 12 days back is cut to 7.
    const first = Math.min(daysAgo(this.startOfCaller(params, now)!), MOST_DAYS);
    // The time of a day is told in whole seconds, and left out itself.
    const end = until && Math.ceil(until / 1000) * 1000;
    // An `until` of 12:00:00.500 is rounded up to 12:00:01, so that the trades of its last second
    // are included. At exactly midnight no time is sent, since the day before is then wanted
    // whole.
    let to = end && end % DAY_MS ? this.iso8601(end)!.slice(11, 19) : undefined;
    const trades: Dict[] = [];
    // Goes from the newest day to older ones and stops once there are enough trades. The 1 ms
    // taken off puts an end at midnight into the day before. If the start lies on a later day than
    // the end, nothing is requested.
    for (let day = daysAgo((end ?? now) - 1); day <= first && trades.length < limit; day++) {
      const page = await this.publicGetTradesTicks({ ...request, days_ago: day || undefined, to });
      trades.push(...this.recordsOf(page));
      // The time of day bounds only the newest day; kept on, it would cut off the evening of every
      // older day.
      to = undefined;
    }
    return trades;
  }

  override parseTrade(raw: Dict, market?: Market): Trade {
    const own = this.safeMarket(this.safeString2(raw, 'market', 'code'), market, '-');
    const ownSide = this.safeStringLower2(raw, 'ask_bid', 'side', '');
    // The side is part of the field's name: for "bid" the fee is in `bid_fee`. A trade without
    // that field gets no fee; otherwise the fee is in the quote currency.
    const fee = this.safeText(raw, `${ownSide}_fee`);
    return this.safeTrade(
      {
        id: this.safeString2(raw, 'sequential_id', 'uuid'),
        timestamp: this.safeInteger(raw, 'timestamp') ?? this.parse8601(raw.created_at),
        symbol: own.symbol,
        side: this.safeString(sides, ownSide),
        price: this.safeString2(raw, 'trade_price', 'price'),
        amount: this.safeString2(raw, 'trade_volume', 'volume'),
        cost: this.safeString(raw, 'funds'),
        fee: fee && { cost: fee, currency: own.quote },
        info: raw,
      },
      own,
    );
  }

  override async fetchOHLCV(
    symbol: string,
    timeframe = '1m',
    since?: Int,
    limit: Int = PAGE_SIZE,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    // An `until` of 1000 goes on as 1001, so a candle at 1000 is still included. A call for one
    // page keeps its parameters, as the first call has already moved the end and would otherwise
    // move it twice.
    const [lastTime, others] = this.handleParamInteger2(params, 'until', 'till');
    // The exchange leaves out the end.
    const range = this.isOneOfPages(params) ? params : { ...others, until: lastTime && lastTime + 1 };
    // The paging calls this method again for each page, so the check comes before any request is
    // built.
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic('fetchOHLCV', symbol, since, limit, timeframe, range);
    }
    const market = this.market(symbol);
    const { end, count, until, query } = this.candleWindow(timeframe, since, limit, range, {
      defaultLimit: PAGE_SIZE,
      maxLimit: PAGE_SIZE,
      cutsLongRange: true,
    });
    const request = {
      market: market.id,
      timeframe: this.translate(this.timeframes, timeframe),
      count,
      // The exchange counts back from the end.
      to: this.iso8601(this.valueIsDefined(since) ? end : until),
      ...query,
    };
    // Minute candles have an endpoint of their own that takes the number of minutes: "5m" is 300
    // seconds and gives unit 5.
    const response =
      request.timeframe === 'minutes'
        ? await this.publicGetCandlesTimeframeUnit({
            unit: Math.round(this.parseTimeframe(timeframe) / 60),
            ...request,
          })
        : await this.publicGetCandlesTimeframe(request);
    return this.parseOHLCVs(response, market, timeframe, since, limit);
  }

  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    // The order is fixed: time, open, high, low, close, volume. The last trade price serves as the
    // close.
    return [
      this.parse8601(raw.candle_date_time_utc),
      this.safeNumber(raw, 'opening_price'),
      this.safeNumber(raw, 'high_price'),
      this.safeNumber(raw, 'low_price'),
      this.safeNumber(raw, 'trade_price'),
      this.safeNumber(raw, 'candle_acc_trade_volume'),
    ];
  }
}
