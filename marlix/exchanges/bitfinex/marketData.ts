/*
 * Requests books, tickers, trades and candles from the public endpoints and turns their rows, in
 * which position gives the meaning, into unified records. Each fetch loads the markets first,
 * because symbols and ids are resolved through them, then builds a request and hands the answer to
 * a parser. Trades and candles get their time range, limit and sort from historyRequest, and
 * parseTrade reads public and own trades alike, so a change to either also reaches the queries for
 * own trades. The caller's params are spread after the computed terms and therefore win over them.
 */
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, OHLCV, OrderBook, Str, Strings, Ticker, Trade } from '../../base/records.ts';
import { BitfinexMarkets } from './markets.ts';
import { MOST_ROWS } from './options.ts';

/**
 * The book is asked for in one of these lengths: a limit of 30 is raised to 100, and cutOrderBook
 * trims the surplus after parsing.
 */
const bookLengths = [1, 25, 100];

/** Where each value stands in a ticker that begins with its id. */
const tradingTicker = { bid: 1, ask: 3, change: 5, percentage: 6, last: 7, baseVolume: 8, high: 9, low: 10 };
/**
 * Compared with the short layout, the bid stands one place later, the ask two and all the rest
 * three.
 */
const longTicker = { bid: 2, ask: 5, change: 8, percentage: 9, last: 10, baseVolume: 11, high: 12, low: 13 };

/** Books, tickers, trades and candles. */
export class BitfinexMarketData extends BitfinexMarkets {
  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}): Promise<OrderBook> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const len = limit && this.findNearestCeiling(bookLengths, limit);
    // The loop reads the precision back from this object, so a `precision` in the caller's params
    // also decides where the price is looked up.
    const request = { symbol: market.id, precision: this.options.precision, len, ...params };
    const response = await this.publicGetBookSymbolPrecision(request);
    const sides: { bids: Str[][]; asks: Str[][] } = { bids: [], asks: [] };
    for (const row of this.rowsOf(response)) {
      // The signed amount is third in both forms of the book; only the place of the price differs.
      const [side, amount] = this.sideAndSize(this.safeString(row, 2));
      // A row of the raw book begins with the id of its order.
      const price = this.safeString(row, request.precision === 'R0' ? 1 : 0);
      sides[side === 'buy' ? 'bids' : 'asks'].push([price, amount]);
    }
    const book = this.parseOrderBook(sides, market.symbol, this.milliseconds());
    return this.cutOrderBook(book, limit);
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    return this.parseTicker(await this.publicGetTickerSymbol({ symbol: market.id, ...params }), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // Without symbols, and with an empty list whose join is an empty string, the request asks for
    // ALL.
    const response = await this.publicGetTickers({
      symbols: this.marketIds(symbols)?.join(',') || 'ALL',
      ...params,
    });
    return this.parseTickers(this.rowsOf(response), symbols);
  }

  override parseTicker(raw: any, market?: Market): Ticker {
    // An answer that is no list becomes an empty row, so the values of the ticker end up undefined
    // instead of the read failing.
    const row = this.isArray(raw) ? raw : [];
    // A text in the first place is the id. Without one every value moves forward by one: `last` of
    // the short layout is read at 7 with an id and at 6 without.
    const hasId = this.isString(row[0]);
    const own = this.safeMarket(hasId ? row[0] : undefined, market);
    const places = row.length >= 17 ? longTicker : tradingTicker;
    const ticker: Dict = { symbol: own.symbol, info: raw };
    for (const [name, place] of Object.entries(places))
      ticker[name] = this.safeString(row, hasId ? place : place - 1);
    // The short layout gives the change as a fraction, so 0.025 becomes 2.5.
    if (places === tradingTicker) ticker.percentage = Precise.stringMul(ticker.percentage, '100');
    return this.safeTicker(ticker, own);
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    await this.loadMarkets();
    if (this.wantsPages('fetchTrades', params)) {
      return this.fetchPaginatedCallDynamic('fetchTrades', symbol, since, limit, params, MOST_ROWS);
    }
    const market = this.market(symbol);
    const response = await this.publicGetTradesSymbolHist(this.historyRequest(market, since, limit, params));
    // `since` has already gone out as `start`, so it is not passed on here; the limit is.
    return this.parseTrades(this.wrappedRowsOf(response), market, undefined, limit);
  }

  /** The oldest rows from `since` on, or without it the newest. */
  protected historyRequest(market: Market | undefined, since: Int, limit: Int, params: Dict): Dict {
    // Under a limit the sort decides which rows come back: with a start and a limit of 100,
    // ascending order gives the first hundred from the start on, descending order the latest
    // hundred.
    const terms = {
      symbol: market?.id,
      start: since,
      limit,
      sort: since === undefined ? -1 : 1,
    };
    const [request, query] = this.handleUntilOption('end', terms, params);
    return { ...request, ...query };
  }

  /** Takes the row under `result`: a public trade, or the longer one of an own trade. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    // A public row is read as id, time, signed amount and price. An own trade has the market id at
    // 1 and the order id at 3, which moves the time to 2, the amount to 4 and the price to 5. A
    // missing list becomes an empty row and counts as public.
    const row = this.safeList(raw, 'result', []);
    const isOwn = row.length > 5;
    const own = isOwn ? this.safeNamedMarket(this.safeText(row, 1), market) : market;
    const [side, amount] = this.sideAndSize(this.safeString(row, isOwn ? 4 : 2));
    return this.safeTrade(
      {
        id: this.safeString(row, 0),
        timestamp: this.safeInteger(row, isOwn ? 2 : 1),
        symbol: own?.symbol,
        side,
        price: this.safeString(row, isOwn ? 5 : 3),
        amount,
        ...(isOwn && {
          order: this.safeString(row, 3),
          type: this.parseOrderType(this.safeString(row, 6)),
          takerOrMaker: this.safeInteger(row, 8) === 1 ? 'maker' : 'taker',
          fee: {
            cost: Precise.stringNeg(this.safeString(row, 9)),
            currency: this.safeCurrencyCode(this.safeString(row, 10)),
          },
        }),
        info: row,
      },
      own,
    );
  }

  /** Orders of the spot wallet have "EXCHANGE " before the type that those on margin have. */
  parseOrderType(type: Str): Str {
    // The type is tried as it stands, then with the prefix: STOP has no entry of its own but finds
    // EXCHANGE STOP and becomes market. TRAILING STOP is listed in neither form and gives
    // undefined.
    return type && this.safeString2(this.options.exchangeTypes, type, `EXCHANGE ${type}`);
  }

  override async fetchOHLCV(
    symbol: string,
    timeframe = '1m',
    since?: Int,
    limit: Int = 100,
    params: Dict = {},
  ): Promise<OHLCV[]> {
    await this.loadMarkets();
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic(
        'fetchOHLCV',
        symbol,
        since,
        limit,
        timeframe,
        params,
        MOST_ROWS,
      );
    }
    const market = this.market(symbol);
    const response = await this.publicGetCandlesTradeTimeframeSymbolHist({
      timeframe: this.translate(this.timeframes, timeframe),
      ...this.historyRequest(market, since, limit, params),
    });
    return this.parseOHLCVs(response, market, timeframe, since, limit);
  }

  /** The close comes before the high and the low. */
  override parseOHLCV(row: any, market?: Market): OHLCV {
    // A row [t, 10, 12, 13, 9, 5] becomes [t, 10, 13, 9, 12, 5]: open, high, low, close, volume.
    const at = (place: number) => this.safeNumber(row, place);
    return [this.safeInteger(row, 0), at(1), at(3), at(4), at(2), at(5)];
  }
}
