/*
 * Reads open interest, funding rates and the user's funding payments for contract markets. A fetch
 * method has the markets loaded, resolves the symbol, calls its endpoint and hands the answer to
 * the matching parse method, which maps the exchange's field names to the common ones. The
 * resolved market travels along so that the record's symbol can be read in its context. Funding
 * payments come out of the general transaction history, through a request builder that the ledger
 * in the funds class uses too.
 */
import { BadRequest } from '../../base/errors.ts';
import type {
  Dict,
  FundingHistoryEntry,
  FundingRate,
  FundingRateHistoryEntry,
  Int,
  Market,
  OpenInterest,
  Str,
} from '../../base/records.ts';
import { BitmartPositions } from './positions.ts';

/**
 * Sent as `flow_type` to narrow the transaction history, which otherwise mixes several kinds of
 * entry.
 */
const FUNDING_FLOW = 3;

/** Open interest and funding. */
export class BitmartDerivatives extends BitmartPositions {
  override async fetchOpenInterest(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The check stands before the request, so a spot symbol fails here without a call to the
    // exchange.
    if (!market.contract)
      throw new BadRequest(`${this.id} fetchOpenInterest() supports contract markets only`);
    const response = await this.publicGetContractPublicOpenInterest({ symbol: market.id, ...params });
    return this.parseOpenInterest(this.recordOf(response.data), market);
  }

  override parseOpenInterest(raw: Dict, market?: Market): OpenInterest {
    const interest = {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      openInterestAmount: this.safeString(raw, 'open_interest'),
      openInterestValue: this.safeString(raw, 'open_interest_value'),
      timestamp: this.safeInteger(raw, 'timestamp'),
    };
    return this.safeOpenInterest(interest, market);
  }

  override async fetchFundingRate(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.swapMarket('fetchFundingRate', symbol);
    const response = await this.publicGetContractPublicFundingRate({ symbol: market.id, ...params });
    return this.parseFundingRate(this.recordOf(response.data), market);
  }

  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    // Two spellings are accepted for several fields, with the snake case one tried first where
    // both exist. `rate_value` is the rate of the previous period, while `expected_rate` fills the
    // current one.
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      timestamp: this.safeInteger2(raw, 'timestamp', 'ts'),
      fundingRate: this.safeNumber2(raw, 'expected_rate', 'fundingRate'),
      fundingTimestamp: this.safeInteger2(raw, 'funding_time', 'fundingTime'),
      nextFundingRate: this.safeNumber(raw, 'nextFundingRate'),
      nextFundingTimestamp: this.safeInteger(raw, 'nextFundingTime'),
      previousFundingRate: this.safeNumber(raw, 'rate_value'),
    });
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchFundingRateHistory', symbol);
    const response = await this.publicGetContractPublicFundingRateHistory({
      symbol: market.id,
      limit,
      ...params,
    });
    // `since` is not part of the request and only filters what came back, so an early `since` does
    // not reach further into the past.
    return this.parseFundingRateHistories(this.safeRecords(response.data, 'list'), market, since, limit);
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, '-', 'swap'),
      fundingRate: this.safeNumber(raw, 'funding_rate'),
      timestamp: this.safeInteger(raw, 'funding_time'),
    });
  }

  override async fetchFundingHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // The request builder looks up the market id, so the markets must be loaded before this line.
    const request = this.fetchTransactionsRequest(FUNDING_FLOW, symbol, since, limit, params);
    const response = await this.privateGetContractPrivateTransactionHistory(request);
    return this.parseFundingHistories(response.data, this.marketOrNull(symbol), since, limit);
  }

  parseFundingHistories(
    payments: Dict[] | undefined,
    market?: Market,
    since?: Int,
    limit?: Int,
  ): FundingHistoryEntry[] {
    const entries = this.parseEach(payments, (raw) => this.parseFundingHistory(raw, market));
    // Sorting comes before the cut, so that `since` and `limit` work on entries in order of time,
    // whatever order the exchange sent.
    return this.filterBySinceLimit(this.sortBy(entries, 'timestamp'), since, limit);
  }

  parseFundingHistory(raw: Dict, market?: Market): FundingHistoryEntry {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, undefined, 'swap'),
      code: this.safeCurrencyCode(this.safeString(raw, 'asset')),
      timestamp: this.safeInteger(raw, 'time'),
      id: this.safeString(raw, 'tran_id'),
      amount: this.safeNumber(raw, 'amount'),
    });
  }
}
