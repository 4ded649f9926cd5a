/*
 * Fetches public market data and turns the exchange's short records into common structures. Each
 * fetch method loads the markets first, because ids and symbols are resolved through them, then
 * makes one request or hands over to a paging helper, and parses the answer. Candles, funding
 * rates and open interest share historyWindow(), which works out the start, end and count of a
 * range from the timeframe, `since`, the limit and the parameters. parseTrade() serves the
 * account's own trades as well as public ones.
 */
import { BadRequest } from '../../base/errors.ts';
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
  Ticker,
  Trade,
} from '../../base/records.ts';
import { ExtendedMarkets } from './markets.ts';
import { MOST_RECORDS } from './tables.ts';

/**
 * The number of entries a history window spans when the caller gives no limit.
 */
const DEFAULT_LIMIT = 100;

/**
 * Values of the `price` parameter; with any other value, or none, fetchOHLCV() asks for candles of
 * trades.
 */
const candleTypes = { mark: 'mark-prices', index: 'index-prices' };
/**
 * ISO 8601 durations. A timeframe that is not a key here is refused before any history is
 * requested.
 */
const openInterestIntervals = { '1h': 'PT1H', '1d': 'P1D' };

/** Tickers, books, trades, candles, and the histories of funding rates and open interest. */
export class ExtendedMarketData extends ExtendedMarkets {
  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.v1PublicGetInfoMarketsMarketStats({ market: market.id, ...params });
    // A single market's statistics are the `data` itself, so the market has to be passed along for
    // the symbol.
    return this.parseTicker(this.recordOf(response.data), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.v1PublicGetInfoMarkets({ market: this.marketIds(symbols), ...params });
    // In the list, the statistics lie one level down and the market's name stays on the outer
    // record, so the market is looked up here. A market without statistics is parsed from an empty
    // record.
    const tickers = this.dataOf(response).map((raw) =>
      this.parseTicker(this.safeDict(raw, 'marketStats', {}), this.safeMarket(this.safeString(raw, 'name'))),
    );
    return this.filterByArrayTickers(tickers, 'symbol', this.marketSymbols(symbols));
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    // The daily change comes as a fraction and is multiplied by 100: "0.025" becomes "2.5"
    // percent. The products and prices stay strings so that no digits are lost before
    // safeTicker().
    const ticker = {
      last: this.safeString(raw, 'lastPrice'),
      high: this.safeString(raw, 'dailyHigh'),
      low: this.safeString(raw, 'dailyLow'),
      bid: this.safeString(raw, 'bidPrice'),
      ask: this.safeString(raw, 'askPrice'),
      change: this.safeString(raw, 'dailyPriceChange'),
      percentage: Precise.stringMul(this.safeString(raw, 'dailyPriceChangePercentage'), '100'),
      baseVolume: this.safeString(raw, 'dailyVolumeBase'),
      quoteVolume: this.safeString(raw, 'dailyVolume'),
      markPrice: this.safeString(raw, 'markPrice'),
      indexPrice: this.safeString(raw, 'indexPrice'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.v1PublicGetInfoMarketsMarketOrderbook({ market: market.id, ...params });
    // The book is stamped with the local clock at parsing. The limit is not sent; cutOrderBook()
    // applies it afterwards.
    const book = this.parseOrderBook(
      response.data,
      market.symbol,
      this.milliseconds(),
      'bid',
      'ask',
      'price',
      'qty',
    );
    return this.cutOrderBook(book, limit);
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.v1PublicGetInfoMarketsMarketTrades({ market: market.id, ...params });
    // Neither `since` nor the limit is in the request; both are applied to the trades that came
    // back.
    return this.parseTrades(this.dataOf(response), market, since, limit);
  }

  /** Public trades have keys of one letter, own trades whole words. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    // The market named in the record comes first and the one passed in is the fallback. It gives
    // both the symbol and the fee's currency.
    const own = this.safeMarket(this.safeString2(raw, 'm', 'market'), market);
    // Kept apart from false: a record without the flag leaves takerOrMaker undefined, where a
    // plain truth test would call it a maker.
    const isTaker = this.safeBool(raw, 'isTaker');
    const fee = this.safeText(raw, 'fee');
    return this.safeTrade(
      {
        id: this.safeString2(raw, 'i', 'id'),
        order: this.safeString(raw, 'orderId'),
        timestamp: this.safeInteger2(raw, 'T', 'createdTime'),
        symbol: own.symbol,
        side: this.safeStringLower2(raw, 'S', 'side'),
        takerOrMaker: isTaker === undefined ? undefined : isTaker ? 'taker' : 'maker',
        price: this.safeString2(raw, 'p', 'price'),
        amount: this.safeString2(raw, 'q', 'qty'),
        cost: this.safeString(raw, 'value'),
        fee: fee && { cost: fee, currency: own.settle },
        info: raw,
      },
      own,
    );
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The whole `params` go on, with `candleType` and `price` still in them, so each page asks for
    // the same kind of candles.
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic(
        'fetchOHLCV',
        symbol,
        since,
        limit,
        timeframe,
        params,
        MOST_RECORDS,
      );
    }
    // Both names are taken out, since they choose the candle type in the request and are not sent
    // as further parameters. An explicit candleType wins over `price`: { price: 'mark' } gives
    // "mark-prices".
    const { candleType, price, ...rest } = params;
    const { end, count, until, query } = this.historyWindow(timeframe, since, limit, rest);
    // Without `since` only an end named by the caller is sent, so the latest candles can be asked
    // for with no end at all. With `since` the computed end is needed, because the exchange counts
    // back from it.
    const response = await this.v1PublicGetInfoCandlesMarketCandleType({
      market: market.id,
      candleType: candleType ?? this.safeString(candleTypes, price, 'trades'),
      interval: this.translate(this.timeframes, timeframe),
      limit: count,
      endTime: since === undefined ? until : end,
      ...query,
    });
    return this.parseOHLCVs(this.dataOf(response), market, timeframe, since, limit);
  }

  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    // The order of the places is fixed: time, open, high, low, close, volume.
    return [
      this.safeInteger(raw, 'T'),
      this.safeNumber(raw, 'o'),
      this.safeNumber(raw, 'h'),
      this.safeNumber(raw, 'l'),
      this.safeNumber(raw, 'c'),
      this.safeNumber(raw, 'v'),
    ];
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    this.checkRequiredArgument('fetchFundingRateHistory', symbol, 'symbol');
    await this.loadMarkets();
    if (this.wantsPages('fetchFundingRateHistory', params)) {
      // The pages go back from here to `since`.
      const query = { endTime: params.until ?? this.milliseconds(), ...params };
      return this.fetchPagesByCursor('fetchFundingRateHistory', symbol, since, limit, query);
    }
    const market = this.market(symbol);
    // The window is measured in steps of one hour for each entry.
    const request = { market: market.id, ...this.rangeRequest('1h', since, limit, params) };
    const response = await this.v1PublicGetInfoMarketFunding(request);
    // The start and limit are read back from the request, after the parameters were merged into
    // it, so the entries are cut by the same values that were sent.
    return this.parseFundingRateHistories(this.dataOf(response), market, request.startTime, request.limit);
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'm'), market),
      fundingRate: this.safeNumber(raw, 'f'),
      timestamp: this.safeInteger(raw, 'T'),
    });
  }

  override async fetchOpenInterestHistory(
    symbol: string,
    timeframe = '1h',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const interval = this.safeString(openInterestIntervals, timeframe);
    if (interval === undefined) {
      throw new BadRequest(`${this.id} fetchOpenInterestHistory() supports 1h and 1d timeframes only`);
    }
    // The exchange gets the duration from the table, while the window is computed from the
    // timeframe itself.
    const request = { market: market.id, interval, ...this.rangeRequest(timeframe, since, limit, params) };
    const response = await this.v1PublicGetInfoMarketOpenInterests(request);
    return this.parseOpenInterestsHistory(this.dataOf(response), market, request.startTime, request.limit);
  }

  override parseOpenInterest(raw: Dict, market?: Market): OpenInterest {
    // The two keys differ only in case: `I` is the amount in the base currency and `i` its value
    // in the quote currency. Exchanging them would swap amount and value without any error.
    const [amount, value] = [this.safeString(raw, 'I'), this.safeString(raw, 'i')];
    const interest = {
      openInterestAmount: amount,
      baseVolume: amount,
      openInterestValue: value,
      quoteVolume: value,
      timestamp: this.safeInteger(raw, 't'),
      info: raw,
    };
    return this.safeOpenInterest(interest, market);
  }

  /** The histories want both ends; without `since` they reach back one timeframe for each entry. */
  private rangeRequest(timeframe: string, since: Int, limit: Int, params: Dict) {
    const { start, end, count, query } = this.historyWindow(timeframe, since, limit, params);
    // The remaining parameters come last, so a startTime or limit given in the exchange's own
    // names replaces the computed one.
    return { startTime: start, endTime: end, limit: count, ...query };
  }

  /**
   * The exchange gives the newest entries before the end: it has to lie where the wanted ones end. Only its own
   * `endTime` stays as it is.
   */
  private historyWindow(timeframe: string, since: Int, limit: Int, params: Dict) {
    // endTime is looked for before until. Whichever is found becomes the end of the window.
    const [until, query] = this.handleParamInteger2(params, 'endTime', 'until');
    const isOfLongerRange = this.isPartOfHistory(params);
    // A long range is cut only when the caller left the exact end open and this call is not one
    // piece of a longer history. { until } still allows the cut, { endTime } forbids it.
    const terms = {
      defaultLimit: DEFAULT_LIMIT,
      endsInLastCandle: since !== undefined,
      stopsAtNow: true,
      cutsLongRange: params.endTime === undefined && !isOfLongerRange,
    };
    return { ...this.candleWindow(timeframe, since, limit, { until }, terms), query };
  }
}
