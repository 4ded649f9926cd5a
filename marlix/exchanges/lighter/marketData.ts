/*
 * Reads tickers, order books, candles and funding rates from public endpoints. The markets are
 * loaded before each symbol is resolved, because requests and answers name a market by its number.
 * Tickers have no request of their own: they are parsed from the same market details that the
 * market list is built from. Each fetch method passes raw records to the parser for its kind,
 * which turns them into the common structure.
 */
import type { Dict, FundingRate, Int, Market, OHLCV, Strings, Ticker } from '../../base/records.ts';
import { LighterMarkets } from './markets.ts';

/** Tickers, books, candles and funding rates. */
export class LighterMarketData extends LighterMarkets {
  override async fetchTicker(symbol: string, params: Dict = {}) {
    const market = await this.requiredMarket('fetchTicker', symbol);
    // If no record comes back, the empty default yields a ticker for the market without prices
    // instead of a failure.
    const [raw = {}] = await this.fetchMarketDetails({ market_id: market.id, ...params });
    return this.parseTicker(raw, market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    // The details of all markets are requested whatever the symbols are; the list is cut to the
    // wanted ones while parsing.
    return this.parseTickers(await this.fetchMarketDetails(params), wanted);
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    const ticker = {
      last: this.safeString(raw, 'last_trade_price'),
      high: this.safeString(raw, 'daily_price_high'),
      low: this.safeString(raw, 'daily_price_low'),
      baseVolume: this.safeString(raw, 'daily_base_token_volume'),
      quoteVolume: this.safeString(raw, 'daily_quote_token_volume'),
      percentage: this.safeString(raw, 'daily_price_change'),
      markPrice: this.safeString(raw, 'mark_price'),
      indexPrice: this.safeString(raw, 'index_price'),
      openInterest: this.safeText(raw, 'open_interest'),
      info: raw,
    };
    // The record's own market number decides the symbol, which matters in `fetchTickers`, where no
    // single market is known beforehand.
    return this.safeTicker(ticker, this.safeMarket(this.safeString(raw, 'market_id'), market));
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOrderBook', symbol);
    // Without a limit, or with one above 100, the request asks for 100 entries: 20 stays 20, and
    // 250 becomes 100.
    const request = { market_id: market.id, limit: this.cappedLimit(limit) };
    const response = await this.publicGetOrderBookOrders({ ...request, ...params });
    // The amount of a level is what remains of the order, not its original size. No timestamp is
    // handed over.
    return this.parseOrderBook(
      response,
      market.symbol,
      undefined,
      'bids',
      'asks',
      'price',
      'remaining_base_amount',
    );
  }

  override async fetchOHLCV(symbol: string, timeframe = '1h', since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOHLCV', symbol);
    // Paging counts forward from `since`, so without it a single request is made even if pages are
    // wanted.
    if (since !== undefined && this.wantsPages('fetchOHLCV', params)) {
      // A request gives 500 candles at most, and counts both its ends.
      return this.fetchPaginatedCallDeterministic('fetchOHLCV', symbol, since, limit, timeframe, params, 499);
    }
    const { start, end, until, query } = this.candleWindow(timeframe, since, limit, params, {
      defaultLimit: 100,
    });
    // The end computed for the window is used only with a limit. Without one the request runs from
    // the start to `until`, or to the present moment if that is missing too.
    const response = await this.publicGetCandles({
      market_id: market.id,
      count_back: 0,
      resolution: this.translate(this.timeframes, timeframe),
      start_timestamp: start,
      end_timestamp: limit === undefined ? (until ?? this.milliseconds()) : end,
      ...query,
    });
    // The key `c` has two meanings: in the response it is the list of candles, inside one candle
    // it is the closing price.
    return this.parseOHLCVs(this.listOf(response, 'c'), market, timeframe, since, limit);
  }

  /**
   * The values are told apart by position alone: time, open, high, low, close, volume.
   */
  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    return [
      this.safeInteger(raw, 't'),
      this.safeNumber(raw, 'o'),
      this.safeNumber(raw, 'h'),
      this.safeNumber(raw, 'l'),
      this.safeNumber(raw, 'c'),
      this.safeNumber(raw, 'v'),
    ];
  }

  override async fetchFundingRates(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The answer also lists the rates of other exchanges.
    const rates = this.listOf(await this.publicGetFundingRates(params), 'funding_rates');
    // The filter has to come before parsing, because a parsed rate keeps its exchange only in
    // `info` and a foreign one would pass for this exchange's.
    return this.parseFundingRates(this.filterBy(rates, 'exchange', 'lighter'), this.marketSymbols(symbols));
  }

  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'market_id'), market),
      fundingRate: this.safeNumber(raw, 'rate'),
    };
  }
}
