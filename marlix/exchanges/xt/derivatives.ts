/*
 * Reads funding rates, current and past, and the funding payments of the account, for one swap
 * market at a time. Each request first goes through swapRouteOf, which turns the symbol into a
 * market and an endpoint family; the family is then built into the name of the operation. The
 * parsers take single records and give them the common shape.
 */
import type {
  Dict,
  FundingHistoryEntry,
  FundingRate,
  FundingRateHistoryEntry,
  Int,
  Market,
  Str,
} from '../../base/records.ts';
import { XtPositions } from './positions.ts';

/**
 * Serves both as the default limit of a single request and as the page size when paging.
 */
const RATES_PER_PAGE = 200;

/** Funding: its rates, and what the account has paid and received. */
export class XtDerivatives extends XtPositions {
  /**
   * The symbol is checked before the markets are loaded, so a call without one fails before it
   * costs a request. The markets must be loaded before swapMarket can look the symbol up.
   */
  private async swapRouteOf(methodName: string, symbol: Str, params: Dict) {
    this.checkRequiredArgument(methodName, symbol, 'symbol');
    await this.loadMarkets();
    const market = this.swapMarket(methodName, symbol);
    const [family, query] = this.contractFamilyOf(methodName, market, params);
    return { market, family, query };
  }

  override async fetchFundingRate(symbol: string, params: Dict = {}) {
    const { market, family, query } = await this.swapRouteOf('fetchFundingRate', symbol, params);
    const response = await this[`public${family}GetFutureMarketV1PublicQFundingRate`]({
      symbol: market.id,
      ...query,
    });
    return this.parseFundingRate(this.recordOf(this.resultOf(response)), market);
  }

  /**
   * The interval is a field of the funding rate record, so the same request answers both.
   */
  override async fetchFundingInterval(symbol: string, params: Dict = {}) {
    return this.fetchFundingRate(symbol, params);
  }

  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    // A value of 8 becomes "8h"; a missing one stays undefined instead of turning into the text
    // "undefinedh".
    const hours = this.safeText(raw, 'collectionInternal');
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, '_', 'swap'),
      fundingRate: this.safeNumber(raw, 'fundingRate'),
      fundingTimestamp: this.safeInteger(raw, 'nextCollectionTime'),
      interval: hours && `${hours}h`,
    });
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const operation = 'fetchFundingRateHistory';
    const { market, family, query } = await this.swapRouteOf(operation, symbol, params);
    // Stands after swapRouteOf, so a missing or unfit symbol fails before the first page is asked
    // for.
    if (this.wantsPages(operation, params)) {
      return this.fetchPaginatedCallCursor(
        operation,
        symbol,
        since,
        limit,
        params,
        'id',
        'id',
        1,
        RATES_PER_PAGE,
      );
    }
    // The request carries no start time: `since` goes only to the parsing step below.
    const request = { symbol: market.id, limit: limit ?? RATES_PER_PAGE, ...query };
    const response = await this[`public${family}GetFutureMarketV1PublicQFundingRateRecord`](request);
    return this.parseFundingRateHistories(this.pageOf(response), market, since, limit);
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, undefined, 'swap'),
      fundingRate: this.safeNumber(raw, 'fundingRate'),
      timestamp: this.safeInteger(raw, 'createdTime'),
    });
  }

  override async fetchFundingHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const { market, family, query } = await this.swapRouteOf('fetchFundingHistory', symbol, params);
    // The `until` of a caller becomes endTime only while a whole history is read; otherwise
    // withEnd merely lays the query over these terms.
    const request = this.withEnd(family, { symbol: market.id, startTime: since, limit }, query);
    const response = await this[`private${family}GetFutureUserV1BalanceFundingRateList`](request);
    const payments = this.parseEach(this.pageOf(response), (raw) => this.parseFundingHistory(raw, market));
    // No symbol is given to cut by, because the request already names the market.
    return this.cutToMarket(payments, undefined, since, limit);
  }

  parseFundingHistory(raw: Dict, market?: Market): FundingHistoryEntry {
    // The amount keeps the sign it has in `cast`; no other field here tells a payment from a
    // receipt.
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, '_', 'swap'),
      code: this.safeCurrencyCode(this.safeString(raw, 'coin')),
      timestamp: this.safeInteger(raw, 'createdTime'),
      id: this.safeString(raw, 'id'),
      amount: this.safeNumber(raw, 'cast'),
    });
  }
}
