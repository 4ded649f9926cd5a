/*
 * Fetches funding rates, open interest, option summaries, greeks and past volatility from public
 * endpoints and reads them into unified records. Each fetch loads the markets, translates the
 * symbol or currency code into the exchange's id and hands the answer to a parse method. Open
 * interest and single options come from the same book summary and differ in the fields read. The
 * history of funding rates is the one with a time window to work out, and it can call itself again
 * for pages.
 */
import { BadRequest } from '../../base/errors.ts';
import type {
  Currency,
  Dict,
  FundingRate,
  Greeks,
  Int,
  Market,
  Option,
  Str,
  VolatilityPoint,
} from '../../base/records.ts';
import { DeribitPositions } from './positions.ts';

/**
 * In milliseconds, as are the timestamps: an hour is 3,600,000, and thirty days are 2,592,000,000.
 */
const HOUR = 60 * 60 * 1000;
const THIRTY_DAYS = 30 * 24 * HOUR;

/** Funding rates, open interest and options. */
export class DeribitDerivatives extends DeribitPositions {
  override async fetchFundingRate(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Read once, so that the window is exactly eight hours long, the span of the rate that
    // `parseFundingRate` reports as its interval.
    const now = this.milliseconds();
    const request = { instrument_name: market.id, start_timestamp: now - 8 * HOUR, end_timestamp: now };
    const response = await this.publicGetGetFundingRateValue({ ...request, ...params });
    // The whole answer is passed on, not its payload: `result` is the bare rate here, and the
    // parser looks for it by that name.
    return this.parseFundingRate(this.recordOf(response), market);
  }

  override async fetchFundingRateHistory(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<FundingRate[]> {
    const operation = 'fetchFundingRateHistory';
    this.checkRequiredArgument(operation, symbol, 'symbol');
    await this.loadMarkets();
    const market = this.market(symbol);
    if (this.wantsPages(operation, params)) {
      // The paging helper gets the name of this operation and calls it for the single pages. The
      // mark travels along in the parameters and tells those calls to work out their end from
      // `limit`. The last argument is the size of a page, 31 days of 24 hourly entries.
      const marked = { ...params, isDeribitPaginationCall: true };
      return this.fetchPaginatedCallDeterministic(operation, symbol, since, limit, '1h', marked, 744);
    }
    // The mark is taken out here, so it does not reach the exchange. Both names for the end are
    // accepted.
    const [until, { isDeribitPaginationCall, ...query }] = this.handleParamInteger2(
      params,
      'until',
      'end_timestamp',
    );
    // Without `since` the window starts 30 days before `until`, or before now. Without `until` it
    // ends 30 days after its start, so an old `since` yields the days that follow it and not the
    // latest. A page of 744 entries ends 744 hours after its start, or at `until` if that is
    // earlier.
    const start = since ?? (until ?? this.milliseconds()) - THIRTY_DAYS;
    // A page holds 31 days, and must reach to the start of the next.
    const end =
      isDeribitPaginationCall && limit !== undefined
        ? Math.min(until ?? Infinity, start + limit * HOUR)
        : (until ?? start + THIRTY_DAYS);
    // Asking from one millisecond earlier gets an entry exactly at `start`, whether or not the
    // exchange counts the bound itself.
    const request = { instrument_name: market.id, start_timestamp: start - 1, end_timestamp: end };
    const response = await this.publicGetGetFundingRateHistory({ ...request, ...query });
    const rates = this.parseEach(this.resultOf(response), (raw) => this.parseFundingRate(raw, market));
    // Filters by `start` and not by `since`, so the default start holds too, and an entry from the
    // extra millisecond is dropped.
    return this.filterBySymbolSinceLimit(rates, market.symbol, start, limit);
  }

  /** Reads an entry of the history, or the whole answer whose result is the present rate. */
  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(undefined, market),
      indexPrice: this.safeNumber(raw, 'index_price'),
      timestamp: this.safeInteger(raw, 'timestamp'),
      fundingRate: this.safeNumber2(raw, 'result', 'interest_8h'),
      interval: '8h',
    });
  }

  override async fetchOpenInterest(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Refused before the summary is asked for, since a spot market has no open interest.
    if (!market.contract)
      throw new BadRequest(`${this.id} fetchOpenInterest() supports contract markets only`);
    return this.parseOpenInterest(await this.fetchBookSummary(market, params), market);
  }

  override parseOpenInterest(raw: Dict, market?: Market) {
    const own = this.safeMarket(this.safeString(raw, 'instrument_name'), market);
    // The same field counts different things. For options and linear futures it is an amount,
    // otherwise a value: 5000 on an inverse perpetual becomes `openInterestValue`, 12 on an option
    // `openInterestAmount`. The market named in the answer decides, with the one passed in as a
    // fallback.
    const isAmount = own.option || (own.future && own.linear);
    const interest = {
      [isAmount ? 'openInterestAmount' : 'openInterestValue']: this.safeString(raw, 'open_interest'),
      timestamp: this.safeInteger(raw, 'creation_timestamp'),
      info: raw,
    };
    return this.safeOpenInterest(interest, own);
  }

  /**
   * Serves both `fetchOpenInterest` and `fetchOption`. It takes a market already looked up, so its
   * callers load the markets.
   */
  private async fetchBookSummary(market: Market, params: Dict): Promise<Dict> {
    const response = await this.publicGetGetBookSummaryByInstrument({
      instrument_name: market.id,
      ...params,
    });
    return this.recordOf(this.resultOf(response));
  }

  override async fetchOption(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    return this.parseOption(await this.fetchBookSummary(market, params), undefined, market);
  }

  override async fetchOptionChain(code: string, params: Dict = {}) {
    await this.loadMarkets();
    // `kind` narrows the summaries to options; the currency alone would bring in its other
    // instruments.
    const request = { currency: this.currency(code).id, kind: 'option' };
    const response = await this.publicGetGetBookSummaryByCurrency({ ...request, ...params });
    // The two names tell the base class in which fields of an entry to find the currency and the
    // symbol.
    return this.parseOptionChain(this.resultOf(response), 'base_currency', 'instrument_name');
  }

  override parseOption(raw: Dict, currency?: Currency, market?: Market): Option {
    // `quoteVolume` is filled from the volume in dollars, whatever the quote currency of the
    // market.
    return this.withDatetimes({
      info: raw,
      currency: this.safeCurrencyCode(this.safeString(raw, 'base_currency'), currency),
      symbol: this.safeSymbol(this.safeString(raw, 'instrument_name'), market),
      timestamp: this.safeInteger(raw, 'timestamp'),
      openInterest: this.safeNumber(raw, 'open_interest'),
      bidPrice: this.safeNumber(raw, 'bid_price'),
      askPrice: this.safeNumber(raw, 'ask_price'),
      midPrice: this.safeNumber(raw, 'mid_price'),
      markPrice: this.safeNumber(raw, 'mark_price'),
      lastPrice: this.safeNumber(raw, 'last'),
      underlyingPrice: this.safeNumber(raw, 'underlying_price'),
      percentage: this.safeNumber(raw, 'price_change'),
      baseVolume: this.safeNumber(raw, 'volume'),
      quoteVolume: this.safeNumber(raw, 'volume_usd'),
    });
  }

  override async fetchGreeks(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetTicker({ instrument_name: market.id, ...params });
    // The whole ticker is passed on because the parser needs both levels: the greeks lie in a
    // nested object, while prices, sizes and volatilities lie beside it.
    return this.parseGreeks(this.recordOf(this.resultOf(response)), market);
  }

  override parseGreeks(raw: Dict, market?: Market): Greeks {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'instrument_name'), market),
      timestamp: this.safeInteger(raw, 'timestamp'),
      delta: this.safeNumber(raw.greeks, 'delta'),
      gamma: this.safeNumber(raw.greeks, 'gamma'),
      theta: this.safeNumber(raw.greeks, 'theta'),
      vega: this.safeNumber(raw.greeks, 'vega'),
      rho: this.safeNumber(raw.greeks, 'rho'),
      bidSize: this.safeNumber(raw, 'best_bid_amount'),
      askSize: this.safeNumber(raw, 'best_ask_amount'),
      bidImpliedVolatility: this.safeNumber(raw, 'bid_iv'),
      askImpliedVolatility: this.safeNumber(raw, 'ask_iv'),
      markImpliedVolatility: this.safeNumber(raw, 'mark_iv'),
      bidPrice: this.safeNumber(raw, 'best_bid_price'),
      askPrice: this.safeNumber(raw, 'best_ask_price'),
      markPrice: this.safeNumber(raw, 'mark_price'),
      lastPrice: this.safeNumber(raw, 'last_price'),
      underlyingPrice: this.safeNumber(raw, 'underlying_price'),
    });
  }

  override async fetchVolatilityHistory(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const request = { currency: this.currency(code).id };
    return this.parseVolatilityHistory(
      await this.publicGetGetHistoricalVolatility({ ...request, ...params }),
    );
  }

  parseVolatilityHistory(response: Dict): VolatilityPoint[] {
    // A row is a pair without names, time first: `[1000, 54.2]` gives the timestamp 1000 and the
    // volatility 54.2. `info` holds that second number, not the row.
    return this.parseEach(this.resultOf(response), (row) => {
      const volatility = this.safeNumber(row, 1);
      return this.withDatetimes<VolatilityPoint>({
        info: volatility,
        timestamp: this.safeInteger(row, 0),
        volatility,
      });
    });
  }
}
