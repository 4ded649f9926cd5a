/*
 * Fetches funding rates, funding payments, open interest and long/short ratios, and turns the
 * answers into unified records. Apart from the ratio call, routeOf picks the account and the
 * product type of a request; the payload is then unwrapped by firstOf or listOf and handed to a
 * parser. Calls about the rate or interval of one market share fetchFundingTerms, and both funding
 * histories can pass their work to a paging helper before sending a request themselves. The
 * parsers take their symbol from the given market where there is one, because spot and perpetual
 * share ids.
 */
import { BadRequest } from '../../base/errors.ts';
import type {
  Dict,
  FundingHistoryEntry,
  FundingRate,
  FundingRateHistoryEntry,
  Int,
  LongShortRatio,
  Market,
  OpenInterest,
  Str,
  Strings,
} from '../../base/records.ts';
import { BitgetConversions } from './conversions.ts';

/**
 * Caps the page size of a classic rate history and is also handed to the paging helper. A limit of
 * 250 is sent as 100, one of 30 stays 30.
 */
const MOST_RATES = 100;

/**
 * This and the next constant are names of operations on `this`. Being constants they keep their
 * literal types, so that `this[classicMethod]` stays typed in fetchFundingTerms.
 */
const CURRENT_RATE = 'publicMixGetV2MixMarketCurrentFundRate';
const FUNDING_TIME = 'publicMixGetV2MixMarketFundingTime';

/** What the unified account calls funding payments among its financial records. */
const fundingTypes = new Set([
  'CONTRACT_MAIN_SETTLE_FEE_USER_IN',
  'CONTRACT_MAIN_SETTLE_FEE_USER_OUT',
  // Those of isolated positions.
  'MARGIN_SETTLE_FEE_USER_IN',
  'MARGIN_SETTLE_FEE_USER_OUT',
]);

/** Funding, open interest, and how many accounts are long or short. */
export class BitgetDerivatives extends BitgetConversions {
  override async fetchFundingRate(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.swapMarket('fetchFundingRate', symbol);
    const [method, query] = this.handleMethodAndParams(params, 'fetchFundingRate', [
      CURRENT_RATE,
      FUNDING_TIME,
    ]);
    // The chosen method matters for the classic account only: fetchFundingTerms ignores it once
    // the route is unified.
    return this.fetchFundingTerms('fetchFundingRate', method, market, query);
  }

  override async fetchFundingInterval(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    return this.fetchFundingTerms('fetchFundingInterval', FUNDING_TIME, this.market(symbol), params);
  }

  private async fetchFundingTerms(
    methodName: string,
    classicMethod: typeof CURRENT_RATE | typeof FUNDING_TIME,
    market: Market,
    params: Dict,
  ): Promise<FundingRate> {
    const { isUta, productType, query } = this.routeOf(methodName, market, params);
    // `query` is spread last, so a parameter of the caller replaces a field set here. The product
    // type is no longer in it, since routeOf took it out: the classic request names it again, the
    // unified one goes without.
    const response = isUta
      ? await this.publicUtaGetV3MarketCurrentFundRate({ symbol: market.id, ...query })
      : await this[classicMethod]({ symbol: market.id, productType, ...query });
    return this.parseFundingRate(this.firstOf(response), market);
  }

  /** Those of one product. */
  override async fetchFundingRates(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // With no market to go by, the product has to come from a parameter or the sub-type, else
    // handleProductTypeAndParams throws ArgumentsRequired.
    const { productType, query: rest } = this.routeOf(
      'fetchFundingRates',
      this.getMarketFromSymbols(symbols),
      params,
    );
    const sources = ['publicMixGetV2MixMarketTickers', CURRENT_RATE] as const;
    const [method, query] = this.handleMethodAndParams(rest, 'fetchFundingRates', sources);
    const response = await this[method]({ productType, ...query });
    return this.parseFundingRates(this.listOf(response), this.marketSymbols(symbols));
  }

  override async fetchFundingIntervals(symbols?: Strings, params: Dict = {}) {
    // The method stands before the spread, so one that the caller names still wins.
    return this.fetchFundingRates(symbols, { method: CURRENT_RATE, ...params });
  }

  /**
   * One parser serves the tickers, both classic rate endpoints and the unified answer, hence the
   * pairs of field names.
   */
  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    // A count of hours such as "8" becomes "8h" below; without one the interval stays undefined.
    const hours = this.safeString2(raw, 'ratePeriod', 'fundingRateInterval');
    return this.withDatetimes({
      info: raw,
      symbol: this.contractSymbolOf(raw, market),
      markPrice: this.safeNumber(raw, 'markPrice'),
      indexPrice: this.safeNumber(raw, 'indexPrice'),
      timestamp: this.safeInteger(raw, 'ts'),
      fundingRate: this.safeNumber(raw, 'fundingRate'),
      fundingTimestamp: this.safeInteger2(raw, 'nextFundingTime', 'nextUpdate'),
      interval: hours && `${hours}h`,
    });
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const operation = 'fetchFundingRateHistory';
    this.checkRequiredArgument(operation, symbol, 'symbol');
    await this.loadMarkets();
    const market = this.market(symbol);
    const { isUta, productType, query } = this.routeOf(operation, market, params);
    if (this.wantsPages(operation, params)) {
      // The helper gets the untouched `params`, not `query`: routeOf has already taken the account
      // choice and the product type out of the latter, and the pages need them too.
      const rates = await this.fetchPaginatedCallIncremental(
        operation,
        symbol,
        since,
        limit,
        params,
        isUta ? 'cursor' : 'pageNo',
        MOST_RATES,
      );
      return isUta ? this.sortBy(rates, 'timestamp') : rates;
    }
    // Neither request carries `since`; it reaches only the parser, together with the limit as the
    // caller gave it.
    const response = isUta
      ? await this.publicUtaGetV3MarketHistoryFundRate({
          symbol: market.id,
          limit,
          category: productType,
          ...query,
        })
      : await this.publicMixGetV2MixMarketHistoryFundRate({
          symbol: market.id,
          pageSize: limit && Math.min(limit, MOST_RATES),
          productType,
          ...query,
        });
    return this.parseFundingRateHistories(this.listOf(response, 'resultList'), market, since, limit);
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.withDatetimes({
      info: raw,
      symbol: this.contractSymbolOf(raw, market),
      fundingRate: this.safeNumber(raw, 'fundingRate'),
      timestamp: this.safeInteger2(raw, 'fundingTime', 'fundingRateTimestamp'),
    });
  }

  override async fetchFundingHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    this.checkRequiredArgument('fetchFundingHistory', symbol, 'symbol');
    await this.loadMarkets();
    const market = this.swapMarket('fetchFundingHistory', symbol);
    const route = this.routeOf('fetchFundingHistory', market, params);
    if (this.wantsPages('fetchFundingHistory', params)) {
      // A classic contract list gives "endId" and is asked on with "idLessThan"; the unified one
      // uses "cursor" both ways. listOf copies the received field onto each record, which is how
      // it survives the sorting out further down.
      const [received, sent] = this.cursorFieldsOf(route, false);
      return this.fetchPaginatedCallCursor(
        'fetchFundingHistory',
        symbol,
        since,
        limit,
        params,
        received,
        sent,
      );
    }
    const { isUta, productType } = route;
    const [range, query] = this.handleUntilOption('endTime', { startTime: since, limit }, route.query);
    if (!isUta) {
      // The business type narrows the classic bills to funding on the exchange's side, so this
      // branch needs no filter of its own.
      const request = { ...range, ...this.nameOf(market), businessType: 'contract_settle_fee', productType };
      const response = await this.privateMixGetV2MixAccountBill({ ...request, ...query });
      return this.parseFundingHistories(this.listOf(response, 'bills', 'list'), market, since, limit);
    }
    // The unified request names a coin and a category but no market, so other kinds of records and
    // other markets with the same settle coin come along. The type filter drops the first,
    // recordsOfMarket the second, though it keeps a record that has no symbol. The limit counts
    // records before this, so fewer payments may be left.
    const request = { ...range, coin: market.settleId, category: productType };
    const response = await this.privateUtaGetV3AccountFinancialRecords({ ...request, ...query });
    const payments = this.listOf(response, 'bills', 'list').filter((raw) => fundingTypes.has(raw.type));
    return this.parseFundingHistories(this.recordsOfMarket(payments, market), market, since, limit);
  }

  parseFundingHistories(payments: Dict[], market?: Market, since?: Int, limit?: Int): FundingHistoryEntry[] {
    const entries = this.parseEach(payments, (raw) => this.parseFundingHistory(raw, market));
    return this.cutToMarket(entries, market, since, limit);
  }

  /**
   * The amount keeps the sign it arrives with; the record's type is not used to tell paid from
   * received.
   */
  parseFundingHistory(raw: Dict, market?: Market): FundingHistoryEntry {
    return this.withDatetimes({
      info: raw,
      symbol: this.contractSymbolOf(raw, market),
      timestamp: this.safeInteger2(raw, 'cTime', 'ts'),
      code: this.safeCurrencyCode(this.safeString(raw, 'coin')),
      amount: this.safeNumber(raw, 'amount'),
      id: this.safeString2(raw, 'billId', 'id'),
    });
  }

  override async fetchOpenInterest(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Checked before routing, because a spot market would otherwise get the product type "SPOT" or
    // "MARGIN" and be sent on.
    if (!market.contract)
      throw new BadRequest(`${this.id} fetchOpenInterest() supports contract markets only`);
    const { isUta, productType, query } = this.routeOf('fetchOpenInterest', market, params);
    const response = isUta
      ? await this.publicUtaGetV3MarketOpenInterest({ symbol: market.id, category: productType, ...query })
      : await this.publicMixGetV2MixMarketOpenInterest({ symbol: market.id, productType, ...query });
    return this.parseOpenInterest(this.firstOf(response), market);
  }

  override parseOpenInterest(data: Dict, market?: Market): OpenInterest {
    // The size is in a record of the inner list, but the time stands beside that list, so `ts` is
    // read from `data`.
    const raw = this.recordOf(this.safeList2(data, 'openInterestList', 'list'));
    const interest = {
      symbol: this.contractSymbolOf(raw, market),
      openInterestAmount: this.safeString2(raw, 'size', 'openInterest'),
      timestamp: this.safeInteger(data, 'ts'),
      info: data,
    };
    return this.safeOpenInterest(interest, market);
  }

  /** Of a spot market, that of margin trading. */
  override async fetchLongShortRatioHistory(
    symbol?: Str,
    timeframe?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ) {
    const market = await this.requiredMarket('fetchLongShortRatioHistory', symbol);
    // The timeframe is sent as it is, and a `period` among the parameters replaces it. `since` and
    // `limit` are left to the parser.
    const request = { symbol: market.id, period: timeframe, ...params };
    const response =
      market.swap || market.future
        ? await this.publicMixGetV2MixMarketAccountLongShort(request)
        : await this.publicMarginGetV2MarginMarketLongShortRatio(request);
    return this.parseLongShortRatioHistory(this.listOf(response), market, since, limit);
  }

  /**
   * A zero time is treated as missing, and the ratio is taken from whichever of its two field
   * names the record has.
   */
  override parseLongShortRatio(raw: Dict, market?: Market): LongShortRatio {
    return this.withDatetimes({
      info: raw,
      symbol: this.contractSymbolOf(raw, market),
      timestamp: this.safeIntegerOmitZero(raw, 'ts'),
      longShortRatio: this.safeNumber2(raw, 'longShortRatio', 'longShortAccountRatio'),
    });
  }

  /**
   * "contract" is only the last resort: the type of a given market comes first, then the record's
   * category. So the ratio of a spot market keeps its spot symbol.
   */
  private contractSymbolOf(raw: Dict, market?: Market): string {
    return this.marketOfRecord(raw, market, 'contract').symbol;
  }
}
