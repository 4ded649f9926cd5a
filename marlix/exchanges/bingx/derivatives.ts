/*
 * Fetches funding rates, funding payments, open interest and the account's own liquidations, and
 * brings the records into the common shapes. A call resolves its market, moves an `until` option
 * into the request where a time span applies, picks the inverse or linear endpoint where both are
 * used, and passes the reply to the matching parser. Records are read as belonging to swaps,
 * because their ids alone may also fit a spot market.
 */
import type {
  Dict,
  FundingHistoryEntry,
  FundingRate,
  FundingRateHistoryEntry,
  Int,
  Liquidation,
  Market,
  OpenInterest,
  Str,
  Strings,
} from '../../base/records.ts';
import { BingxPositions } from './positions.ts';

/** Funding, open interest and liquidations. */
export class BingxDerivatives extends BingxPositions {
  override async fetchFundingRate(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The strict comparison turns an unset `inverse` into false. `params` comes last and may
    // replace the symbol.
    const response = await this.fetchPremiumIndex(market.inverse === true, { symbol: market.id, ...params });
    return this.parseFundingRate(this.recordOf(response.data), market);
  }

  override async fetchFundingRates(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols, 'swap', true, true, true);
    // One request covers either inverse or linear swaps, not both, so the kind is settled once for
    // the whole call, from the market found for the wanted symbols and from `subType`.
    const [isInverse, query] = this.handleInverseAndParams(
      'fetchFundingRates',
      this.getMarketFromSymbols(wanted),
      params,
    );
    const response = await this.fetchPremiumIndex(isInverse, query);
    return this.parseFundingRates(response.data, wanted);
  }

  /**
   * What the exchange calls `lastFundingRate` is given as the current `fundingRate`, beside the
   * time of the next funding.
   */
  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSwap(raw, market).symbol,
      markPrice: this.safeNumber(raw, 'markPrice'),
      indexPrice: this.safeNumber(raw, 'indexPrice'),
      fundingRate: this.safeNumber(raw, 'lastFundingRate'),
      nextFundingTimestamp: this.safeInteger(raw, 'nextFundingTime'),
    });
  }

  override async fetchFundingRateHistory(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<FundingRateHistoryEntry[]> {
    // Checked before the markets are loaded, so a call without a symbol fails without a request.
    this.checkRequiredArgument('fetchFundingRateHistory', symbol, 'symbol');
    await this.loadMarkets();
    // The paged path gives "8h" as the spacing of the records, from which the time span of a page
    // follows: three records cover one day.
    if (this.wantsPages('fetchFundingRateHistory', params)) {
      return this.fetchPaginatedCallDeterministic(
        'fetchFundingRateHistory',
        symbol,
        since,
        limit,
        '8h',
        params,
      );
    }
    // A spot symbol is accepted too and stands for the swap that shares its id.
    const market = this.swapOf(symbol);
    const [request, query] = this.handleUntilOption(
      'endTime',
      { symbol: market.id, startTime: since, limit },
      params,
    );
    // What is left in `query` is spread last, so a caller's `startTime` or `endTime` wins over the
    // values worked out here.
    const response = await this.swapV2PublicGetQuoteFundingRate({ ...request, ...query });
    return this.parseFundingRateHistories(response.data, market, since, limit);
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSwap(raw, market).symbol,
      fundingRate: this.safeNumber(raw, 'fundingRate'),
      timestamp: this.safeInteger(raw, 'fundingTime'),
    });
  }

  override async fetchFundingHistory(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<FundingHistoryEntry[]> {
    await this.loadMarkets();
    if (this.wantsPages('fetchFundingHistory', params)) {
      // Same paging as for the rates, but spaced by "24h", so 30 records are reckoned as 30 days.
      return this.fetchPaginatedCallDeterministic('fetchFundingHistory', symbol, since, limit, '24h', params);
    }
    const market = symbol ? this.swapOf(symbol) : undefined;
    // The income type keeps other kinds of income out of the reply; `parseIncome` depends on it,
    // as it marks its records "funding" without looking. With no symbol, the payments of the
    // different swaps come together.
    const terms = { incomeType: 'FUNDING_FEE', symbol: market?.id, startTime: since, limit };
    const [request, query] = this.handleUntilOption('endTime', terms, params);
    const response = await this.swapV2PrivateGetUserIncome({ ...request, ...query });
    return this.parseIncomes(response.data, market, since, limit);
  }

  override parseIncome(raw: Dict, market?: Market): FundingHistoryEntry {
    return this.withDatetimes<FundingHistoryEntry & { type: string }>({
      info: raw,
      id: this.safeString(raw, 'tranId'),
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, undefined, 'swap'),
      code: this.safeCurrencyCode(this.safeString(raw, 'asset')),
      timestamp: this.safeInteger(raw, 'time'),
      amount: this.safeNumber(raw, 'income'),
      type: 'funding',
    });
  }

  override async fetchOpenInterest(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { symbol: market.id, ...params };
    // Inverse swaps have an endpoint of their own; any other market goes to the linear one.
    const response = market.inverse
      ? await this.cswapV1PublicGetMarketOpenInterest(request)
      : await this.swapV2PublicGetQuoteOpenInterest(request);
    return this.parseOpenInterest(this.recordOf(response.data), market);
  }

  /**
   * The figure is stored as a value, not as an amount of contracts, and stays a string for
   * `safeOpenInterest`. Its time may stand under either of two keys.
   */
  override parseOpenInterest(raw: Dict, market?: Market): OpenInterest {
    const interest = {
      info: raw,
      symbol: this.safeSwap(raw, market).symbol,
      openInterestValue: this.safeString(raw, 'openInterest'),
      timestamp: this.safeInteger2(raw, 'time', 'timestamp'),
    };
    return this.safeOpenInterest(interest, market);
  }

  override async fetchMyLiquidations(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = symbol ? this.swapOf(symbol) : undefined;
    // Without a symbol only `subType` or the defaults can choose the inverse endpoint; otherwise
    // the linear one is asked. The option is taken out first, and the rest goes on to the handling
    // of `until`.
    const [isInverse, rest] = this.handleInverseAndParams('fetchMyLiquidations', market, params);
    const terms = { autoCloseType: 'LIQUIDATION', symbol: market?.id, startTime: since, limit };
    const [request, query] = this.handleUntilOption('endTime', terms, rest);
    const endpoint = isInverse ? 'cswapV1PrivateGetTradeForceOrders' : 'swapV2PrivateGetTradeForceOrders';
    const { data } = await this[endpoint]({ ...request, ...query });
    // The inverse endpoint answers with the list itself, the linear one with a dictionary that
    // holds it under `orders`.
    return this.parseLiquidations(isInverse ? data : this.safeList(data, 'orders'), market, since, limit);
  }

  override parseLiquidation(raw: Dict, market?: Market): Liquidation {
    // The market found from the record serves both the symbol and `safeLiquidation`, so the two
    // agree even when the call named no symbol.
    const own = this.safeSwap(raw, market);
    const liquidation = {
      info: raw,
      symbol: own.symbol,
      timestamp: this.safeInteger(raw, 'time'),
      contracts: this.safeString(raw, 'executedQty'),
      price: this.safeString(raw, 'avgPrice'),
    };
    return this.safeLiquidation(liquidation, own);
  }
}
