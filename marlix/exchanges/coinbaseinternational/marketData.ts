/*
 * Fetches public market data and turns it into unified records. `fetchCurrencies` and
 * `fetchMarkets` supply the base data; the other fetch methods first wait for `loadMarkets`,
 * because they need a market to get the exchange's id for a symbol. One instruments endpoint
 * serves both markets and tickers, since each instrument carries its quote. The long histories can
 * be read page by page, and `timesOf` gives this class and its subclasses one way to read times.
 */
import type {
  Currency,
  Dict,
  FundingRate,
  FundingRateHistoryEntry,
  Int,
  Market,
  OHLCV,
  Str,
  Strings,
  Ticker,
} from '../../base/records.ts';
import { CoinbaseinternationalCore } from './core.ts';

/** Currencies, markets, quotes, candles and funding rates. */
export class CoinbaseinternationalMarketData extends CoinbaseinternationalCore {
  override async fetchCurrencies(params: Dict = {}) {
    return this.parseCurrencies(await this.v1PublicGetAssets(params));
  }

  /** Its networks come with the first need of them: see `loadCurrencyNetworks`. */
  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'asset_name');
    const code = this.safeCurrencyCode(id);
    // Any status other than exactly `ACTIVE`, even a missing one, makes the currency inactive.
    return this.safeCurrencyStructure({ id, code, name: code, active: raw.status === 'ACTIVE', info: raw });
  }

  override async fetchMarkets(params: Dict = {}) {
    return this.parseMarkets(await this.v1PublicGetInstruments(params));
  }

  override parseMarket(raw: Dict): Market {
    const id = this.safeString(raw, 'symbol');
    const base = this.safeText(raw, 'base_asset_name');
    const quote = this.safeText(raw, 'quote_asset_name');
    // Everything that is not spot is treated as a swap, including an instrument without a type.
    const isSwap = raw.type !== 'SPOT';
    const priceStep = this.safeNumber(raw, 'quote_increment');
    // Spreading `false` adds nothing, so spot markets get no settlement fields at all. Swaps
    // settle in the quote currency with a contract size of 1, so an amount of 2 means two units of
    // the base currency. The position limit caps amounts for swaps only.
    return this.buildMarket({
      id,
      lowercaseId: id?.toLowerCase(),
      base,
      quote,
      baseId: base,
      quoteId: quote,
      ...(isSwap && { settle: quote, settleId: quote, contractSize: 1 }),
      active: raw.trading_state === 'TRADING',
      taker: this.fees.trading.taker,
      maker: this.fees.trading.maker,
      precision: { amount: this.safeNumber(raw, 'base_increment'), price: priceStep, cost: priceStep },
      limits: {
        leverage: { max: this.safeNumber(raw, 'base_imf') },
        amount: { max: isSwap ? this.safeNumber(raw, 'position_limit_qty') : undefined },
        cost: { min: this.safeNumber(raw, 'min_notional_value') },
      },
      info: raw,
    });
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.v1PublicGetInstrumentsInstrumentQuote({ instrument: market.id, ...params });
    return this.parseTicker(this.recordOf(response), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    // The quote sits inside the instrument and the symbol outside it, so the market is looked up
    // from the outer record and passed along. An instrument without a quote still gives a ticker,
    // only without prices.
    const tickers = this.recordsOf(await this.v1PublicGetInstruments(params)).map((raw) =>
      this.parseTicker(this.safeDict(raw, 'quote', {}), this.safeMarket(this.safeString(raw, 'symbol'))),
    );
    return this.filterByArray(tickers, 'symbol', wanted);
  }

  /** A quote has no last price. */
  override parseTicker(raw: Dict, market?: Market): Ticker {
    const ticker = {
      ...this.timesOf(raw, 'timestamp'),
      bid: this.safeString(raw, 'best_bid_price'),
      bidVolume: this.safeString(raw, 'best_bid_size'),
      ask: this.safeString(raw, 'best_ask_price'),
      askVolume: this.safeString(raw, 'best_ask_size'),
      markPrice: this.safeString(raw, 'mark_price'),
      indexPrice: this.safeString(raw, 'index_price'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  /** The time under the first of the keys; its readable form stays the exchange's text, with all its digits. */
  protected timesOf(raw: Dict, ...keys: string[]): { timestamp: Int; datetime: Str } {
    // The text is returned as received, because a timestamp counts whole milliseconds and a date
    // rebuilt from it would lose finer digits. Later keys are used only if earlier ones are
    // missing.
    const datetime = this.safeStringN(raw, keys);
    return { timestamp: this.parse8601(datetime), datetime };
  }

  /** Needs `since`, in epoch milliseconds, unless `paginate` is set. Without a limit it gives 100 candles at most. */
  override async fetchOHLCV(
    symbol: string,
    timeframe = '1m',
    since?: Int,
    limit: Int = 100,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    // Comes before the check of `since`, which is what allows a paged call to leave it out.
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic(
        'fetchOHLCV',
        symbol,
        since,
        limit,
        timeframe,
        params,
        10000,
      );
    }
    const market = this.market(symbol);
    this.checkRequiredArgument('fetchOHLCV', since, 'since');
    // Taken out of the parameters so that it is sent as `end` and not a second time under its own
    // name.
    const [until, query] = this.handleParamInteger(params, 'until');
    // The timeframe is sent as the exchange's word, `1h` as `ONE_HOUR`. No limit is sent, so the
    // range alone sets how many candles come: five days of hourly candles are 120, and the default
    // limit of 100 is applied only while parsing.
    const response = await this.v1PublicGetInstrumentsInstrumentCandles({
      instrument: market.id,
      granularity: this.translate(this.timeframes, timeframe),
      start: this.iso8601(since),
      end: this.iso8601(until),
      ...query,
    });
    return this.parseOHLCVs(response.aggregations, market, timeframe, since, limit);
  }

  /**
   * Callers read these values by position, so the order of time, open, high, low, close and volume
   * must not change.
   */
  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    return [
      this.parse8601(this.safeString2(raw, 'start', 'time')),
      this.safeNumber(raw, 'open'),
      this.safeNumber(raw, 'high'),
      this.safeNumber(raw, 'low'),
      this.safeNumber(raw, 'close'),
      this.safeNumber(raw, 'volume'),
    ];
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // Checked before the markets are loaded, so a missing symbol fails without any request.
    this.checkRequiredArgument('fetchFundingRateHistory', symbol, 'symbol');
    await this.loadMarkets();
    if (this.wantsPages('fetchFundingRateHistory', params)) {
      return this.fetchByOffset('fetchFundingRateHistory', symbol, since, limit, params);
    }
    const market = this.market(symbol);
    const [offset, query] = this.offsetAndParams('fetchFundingRateHistory', params);
    // `since` is not part of the request; it only sifts the records of the page that came back.
    // Reaching far into the past therefore takes an offset or paging.
    const request = { instrument: market.id, result_offset: offset, result_limit: limit, ...query };
    const response = await this.v1PublicGetInstrumentsInstrumentFunding(request);
    return this.parseFundingRateHistories(response.results, market, since, limit);
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.parseFundingRate(raw, market);
  }

  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    const { timestamp, datetime } = this.timesOf(raw, 'event_time', 'time');
    // The symbol comes from the market alone, as nothing in the raw record is read for it. The
    // time of the event is also the time of the funding, so both pairs of time fields hold the
    // same values.
    return {
      info: raw,
      symbol: this.safeSymbol(undefined, market),
      markPrice: this.safeNumber(raw, 'mark_price'),
      fundingRate: this.safeNumber(raw, 'funding_rate'),
      timestamp,
      datetime,
      fundingTimestamp: timestamp,
      fundingDatetime: datetime,
    };
  }
}
