/*
 * Reads current funding rates, their history and the account's own funding payments. Each fetch
 * method loads the markets, requests rows and hands them to a parser, which falls back on the
 * requested market where a row's symbol does not settle it. The two histories first ask whether
 * the caller wants several pages; if so, the paging helper takes over under the operation's name
 * and the single request below is not made.
 */
import { NullResponse } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  FundingHistoryEntry,
  FundingRate,
  Int,
  Market,
  Str,
  Strings,
} from '../../base/records.ts';
import { rowsOf } from '../../protocols/woo/rowsAndAlgoOrders.ts';
import { WooPositions } from './positions.ts';

/** Funding: its rates, and what the account has paid and received. */
export class WooDerivatives extends WooPositions {
  override async fetchFundingRate(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Only the first row is used, since the request names one market. An empty list leaves raw
    // undefined, which the next line turns into an error.
    const [raw] = rowsOf(await this.v3PublicGetFundingRate({ symbol: market.id, ...params }));
    if (!raw) throw new NullResponse(`${this.id} fetchFundingRate() returned no data for ${market.symbol}`);
    return this.parseFundingRate(raw, market);
  }

  override async fetchFundingRates(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The symbols do not go into the request; they are handed to the parser together with the
    // rows.
    const wanted = this.marketSymbols(symbols);
    return this.parseFundingRates(rowsOf(await this.v3PublicGetFundingRate(params)), wanted);
  }

  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    // The interval is given in hours: '8' becomes '8h'. A missing value stays undefined instead of
    // becoming 'undefinedh'.
    const hours = this.safeText(raw, 'estFundingIntervalHours');
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      timestamp: this.safeInteger(raw, 'estFundingRateTimestamp'),
      interestRate: 0,
      fundingRate: this.safeNumber2(raw, 'estFundingRate', 'fundingRate'),
      fundingTimestamp: this.safeInteger2(raw, 'nextFundingTime', 'fundingTs'),
      previousFundingRate: this.safeNumber(raw, 'lastFundingRate'),
      previousFundingTimestamp: this.safeInteger(raw, 'lastFundingRateTimestamp'),
      interval: hours && `${hours}h`,
    });
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const operation = 'fetchFundingRateHistory';
    // Checked before the markets are loaded, so a forgotten symbol is reported without a request.
    this.checkRequiredArgument(operation, symbol, 'symbol');
    await this.loadMarkets();
    if (this.wantsPages(operation, params)) {
      // The 25 is the page size, the same as in this operation's list rule in core.ts; the two
      // have to change together.
      return this.fetchPaginatedCallIncremental(operation, symbol, since, limit, params, 'page', 25);
    }
    const market = this.market(symbol);
    // The limit is not among the request's fields. It goes to the parser after the rows have
    // arrived.
    const [request, query] = this.handleUntilOption(
      'endTime',
      { symbol: market.id, startTime: since },
      params,
    );
    const response = await this.v3PublicGetFundingRateHistory({ ...request, ...query });
    return this.parseFundingRateHistories(rowsOf(response), market, since, limit);
  }

  override async fetchFundingHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const operation = 'fetchFundingHistory';
    if (this.wantsPages(operation, params)) {
      return this.fetchPaginatedCallIncremental(operation, symbol, since, limit, params, 'page', 500);
    }
    const market = this.marketOrNull(symbol);
    // Without a symbol there is no market, and the request's symbol is undefined; the rows then
    // name their own.
    const terms = { symbol: market?.id, startTime: since, size: limit };
    const [request, query] = this.handleUntilOption('endTime', terms, params);
    const response = await this.v3PrivateGetFuturesFundingFeeHistory({ ...request, ...query });
    return this.parseIncomes(rowsOf(response), market, since, limit);
  }

  /**
   * The sign of the amount tells the direction: negative for what the account paid, positive for
   * what it received, given an unsigned fee.
   */
  override parseIncome(raw: Dict, market?: Market): FundingHistoryEntry {
    // Kept as a string so that the sign can be turned without floating-point arithmetic. A 'Pay'
    // row with a fee of '1.25' gives -1.25; with another payment type it gives 1.25.
    const fee = this.safeString(raw, 'fundingFee');
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      code: 'USD',
      timestamp: this.safeInteger(raw, 'updatedTime'),
      id: this.safeString(raw, 'id'),
      amount: this.parseNumber(raw.paymentType === 'Pay' ? Precise.stringNeg(fee) : fee),
      rate: this.safeNumber(raw, 'fundingRate'),
    });
  }
}
