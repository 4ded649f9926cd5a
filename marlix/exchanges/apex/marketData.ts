/*
 * Fetches and parses public market data, and gives own fills their parser as well. A fetch method
 * loads the markets where it needs one, asks by the market's name and hands the raw record to the
 * matching parser. Ticker, depth, candle and trade requests go by `id2`, the id without a hyphen,
 * while the funding history goes by `id`. Numbers mostly stay strings until the base class's
 * `safe` methods complete the structure.
 */
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  FundingRateHistoryEntry,
  Int,
  Market,
  OHLCV,
  OpenInterest,
  Str,
  Strings,
  Trade,
} from '../../base/records.ts';
import { ApexMarkets } from './markets.ts';

/** What anybody may know of the markets. Tickers and books tell no time, and get ours. */
export class ApexMarketData extends ApexMarkets {
  override async fetchTime(params: Dict = {}) {
    const response = await this.publicGetV3Time(params);
    return this.safeInteger(response.data, 'time');
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The caller's parameters come last and can replace the symbol, here and in the other requests
    // below.
    const response = await this.publicGetV3Ticker({ symbol: market.id2, ...params });
    return this.parseTicker(this.recordOf(response.data), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.publicGetV3DataAllTickerInfo(params);
    return this.parseTickers(this.safeList(response, 'data'), symbols);
  }

  /**
   * The record's own symbol picks the market and the passed one is the fallback, so the same
   * parser serves a single ticker and the whole list.
   */
  override parseTicker(raw: Dict, market?: Market) {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    // The change arrives as a fraction: '0.0123' times 100 gives 1.23 percent. The multiplication
    // is done on strings to avoid binary rounding.
    const ticker = {
      symbol: own.symbol,
      timestamp: this.milliseconds(),
      last: this.safeString(raw, 'lastPrice'),
      percentage: Precise.stringMul(this.safeString(raw, 'price24hPcnt'), '100'),
      high: this.safeString(raw, 'highPrice24h'),
      low: this.safeString(raw, 'lowPrice24h'),
      baseVolume: this.safeString(raw, 'volume24h'),
      quoteVolume: this.safeString(raw, 'turnover24h'),
      markPrice: this.safeString(raw, 'markPrice'),
      indexPrice: this.safeString(raw, 'indexPrice'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Without a limit, 100 levels are asked for.
    const { data } = await this.publicGetV3Depth({ symbol: market.id2, limit: limit ?? 100, ...params });
    // The last two arguments are the keys under which the response holds its two sides.
    const book = this.parseOrderBook(data, market.symbol, this.milliseconds(), 'b', 'a');
    return { ...book, nonce: this.safeInteger(data, 'u') };
  }

  /**
   * The endpoint counts in seconds and callers in milliseconds, so both ends of the range are
   * converted here. The parser still gets the original `since` and `limit`.
   */
  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // A request for several pages leaves here, before any single request is built.
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic('fetchOHLCV', symbol, since, limit, timeframe, params);
    }
    const market = this.market(symbol);
    const terms = {
      interval: this.translate(this.timeframes, timeframe),
      symbol: market.id2,
      limit: limit ?? 200,
    };
    // The factor turns the caller's end into seconds: 1700000000000 becomes 1700000000. `query`
    // holds what is left of the parameters.
    const [request, query] = this.handleUntilOption('end', terms, params, 0.001);
    // Of a start between two seconds, the earlier one may be the opening of a candle that began before it.
    const keepsEarlier = this.isOneOfPages(params) || Math.ceil(since! / 1000) > request.end;
    // A start of 1700000000500 is rounded up to 1700000001, so that no candle from before it is
    // asked for. If the end is 1700000000, rounding up would put the start behind the end, so it
    // is rounded down instead. Without `since` the comparison is with NaN and false, and `start`
    // stays undefined.
    const start = since && (keepsEarlier ? Math.floor(since / 1000) : Math.ceil(since / 1000));
    const response = await this.publicGetV3Klines({ ...request, start, ...query });
    // The candles sit in `data` under the market's `id2`, so a different symbol in the parameters
    // would not be found here.
    return this.parseOHLCVs(this.safeList(response.data, market.id2), market, timeframe, since, limit);
  }

  /**
   * Accepts candles with full names and those with one-letter keys; the full name is tried first.
   */
  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    return [
      this.safeInteger2(raw, 'start', 't'),
      this.safeNumber2(raw, 'open', 'o'),
      this.safeNumber2(raw, 'high', 'h'),
      this.safeNumber2(raw, 'low', 'l'),
      this.safeNumber2(raw, 'close', 'c'),
      this.safeNumber2(raw, 'volume', 'v'),
    ];
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // `since` is not sent; it is applied by `parseTrades` to the records that come back.
    const response = await this.publicGetV3Trades({ symbol: market.id2, limit: limit ?? 500, ...params });
    return this.parseTrades(response.data, market, since, limit);
  }

  /** Reads a public trade, with its short keys, or an own fill. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    const own = this.safeMarket(this.safeString2(raw, 's', 'symbol'), market);
    // Case matters in the short keys: `s` is the symbol and `S` the side, `t` or `T` the time. A
    // record without `orderId`, `liquidity` or `fee` leaves those fields undefined. A fee is
    // counted in the currency that the market settles in.
    return this.safeTrade(
      {
        id: this.safeString2(raw, 'i', 'id'),
        order: this.safeString(raw, 'orderId'),
        timestamp: this.safeIntegerN(raw, ['t', 'T', 'createdAt']),
        symbol: own.symbol,
        type: this.safeString(raw, 'type'),
        side: this.safeStringLower2(raw, 'S', 'side'),
        takerOrMaker: this.safeStringLower(raw, 'liquidity'),
        price: this.safeString2(raw, 'p', 'price'),
        amount: this.safeString2(raw, 'v', 'size'),
        fee: { cost: this.safeString(raw, 'fee'), currency: own.settleId },
        info: raw,
      },
      own,
    );
  }

  /**
   * Open interest is a field of the ticker, so this asks the same endpoint as `fetchTicker`.
   */
  override async fetchOpenInterest(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetV3Ticker({ symbol: market.id2, ...params });
    return this.parseOpenInterest(this.recordOf(response.data), market);
  }

  /**
   * The record brings no time that is read here, so the local clock stamps it.
   */
  override parseOpenInterest(raw: Dict, market?: Market): OpenInterest {
    return this.safeOpenInterest({
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      openInterestAmount: this.safeString(raw, 'openInterest'),
      timestamp: this.milliseconds(),
      info: raw,
    });
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchFundingRateHistory', symbol);
    const response = await this.publicGetV3HistoryFunding(this.historyRequest(market, since, limit, params));
    // The range has already been sent with the request; `since` and `limit` are passed again for
    // the parser to apply to the result.
    return this.parseFundingRateHistories(this.safeList(response.data, 'historyFunds'), market, since, limit);
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.withDatetimes({
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      fundingRate: this.safeNumber(raw, 'rate'),
      timestamp: this.safeInteger(raw, 'fundingTimestamp'),
      info: raw,
    });
  }
}
