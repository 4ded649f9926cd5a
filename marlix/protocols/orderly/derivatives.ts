// Funding on the Orderly network: modetrade and woofipro.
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
import { rowsOf } from '../woo/rowsAndAlgoOrders.ts';
import { OrderlyPositions } from './positions.ts';

/** Funding: its rates, and what the account has paid and received. */
export class OrderlyDerivatives extends OrderlyPositions {
  /**
   * The symbol is resolved to a market only after loadMarkets, and the market's id goes into the
   * request. Since params are spread last, a caller's own `symbol` there replaces that id in the
   * request, while the parser still gets the market of the argument.
   */
  override async fetchFundingRate(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.v1PublicGetPublicFundingRateSymbol({ symbol: market.id, ...params });
    return this.parseFundingRate(this.recordOf(response.data), market);
  }

  /**
   * No symbol is sent: the endpoint is asked for its whole list, and `wanted` goes to the parser
   * to narrow the rows to the symbols that were asked for.
   */
  override async fetchFundingRates(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    return this.parseFundingRates(rowsOf(await this.v1PublicGetPublicFundingRates(params)), wanted);
  }

  /**
   * The interval comes from the distance between the last and the next funding time, which are
   * read as text for Precise. With 1700000000000 as the last and 1700028800000 as the next,
   * parseFundingInterval gets 28800000, which is eight hours in milliseconds. `timestamp` is that
   * of the estimate, not of a settlement.
   */
  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    const next = this.safeText(raw, 'next_funding_time');
    const last = this.safeText(raw, 'last_funding_rate_timestamp');
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      timestamp: this.safeInteger(raw, 'est_funding_rate_timestamp'),
      interestRate: 0,
      fundingRate: this.safeNumber(raw, 'est_funding_rate'),
      fundingTimestamp: this.safeInteger(raw, 'next_funding_time'),
      previousFundingRate: this.safeNumber(raw, 'last_funding_rate'),
      previousFundingTimestamp: this.safeInteger(raw, 'last_funding_rate_timestamp'),
      interval: this.parseFundingInterval(Precise.stringSub(next, last)),
    });
  }

  /**
   * With pagination the work goes to the incremental helper, which gets this method's name and
   * 'page' as the parameter to count up. Otherwise one request is made. `limit` is not part of it
   * and is applied only when the rows are parsed.
   */
  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const operation = 'fetchFundingRateHistory';
    if (this.wantsPages(operation, params)) {
      return this.fetchPaginatedCallIncremental(operation, symbol, since, limit, params, 'page', 25);
    }
    const market = this.marketOrNull(symbol);
    const terms = { symbol: market?.id, start_t: since };
    const [request, query] = this.handleUntilOption('end_t', terms, params);
    const response = await this.v1PublicGetPublicFundingRateHistory({ ...request, ...query });
    return this.parseFundingRateHistories(rowsOf(response), market, since, limit);
  }

  /**
   * Without a symbol the request covers all markets, and each row then names its own. Unlike in
   * the rate history, `limit` is sent too, as `size`.
   */
  override async fetchFundingHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const operation = 'fetchFundingHistory';
    if (this.wantsPages(operation, params)) {
      return this.fetchPaginatedCallIncremental(operation, symbol, since, limit, params, 'page', 500);
    }
    const market = this.marketOrNull(symbol);
    const terms = { symbol: market?.id, start_t: since, size: limit };
    const [request, query] = this.handleUntilOption('end_t', terms, params);
    const response = await this.v1PrivateGetFundingFeeHistory({ ...request, ...query });
    return this.parseIncomes(rowsOf(response), market, since, limit);
  }

  /**
   * The sign follows `payment_type`, not the sign of the raw fee: a fee of 0.5 or -0.5 becomes
   * -0.5 for Pay and 0.5 for Receive. With another or no payment type the fee keeps the sign it
   * came with. The currency is fixed, as it is not read from the row.
   */
  override parseIncome(raw: Dict, market?: Market): FundingHistoryEntry {
    const fee = this.safeString(raw, 'funding_fee');
    const size = Precise.stringAbs(fee);
    const amounts: Dict = { Pay: Precise.stringNeg(size), Receive: size };
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      code: this.safeCurrencyCode('USDC'),
      timestamp: this.safeInteger(raw, 'updated_time'),
      id: undefined,
      amount: this.parseNumber(this.safeString(amounts, raw.payment_type, fee)),
      rate: this.safeNumber(raw, 'funding_rate'),
    });
  }
}
