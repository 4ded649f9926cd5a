/*
 * Fetches market-wide records of BitMEX derivatives and parses them: funding, open interest,
 * liquidations and settlements. Markets are loaded first in each fetch, because ids in requests
 * and symbols in results are resolved through them. Funding and settlement histories share the
 * inherited request builder and, with current funding rates, one helper for symbol and time.
 * Liquidations take their own path, since their records carry no time to filter or page by.
 */
import type {
  Dict,
  FundingRate,
  FundingRateHistoryEntry,
  Int,
  Liquidation,
  Market,
  OpenInterest,
  Settlement,
  Str,
  Strings,
} from '../../base/records.ts';
import { BitmexPositions } from './positions.ts';

/** "BTC:perpetual" names the contracts of a currency by how long they last. */
const series = /^([^:]+):(nearest|daily|weekly|monthly|quarterly|biquarterly|perpetual)(?::|$)/;

/** Funding, open interest, liquidations and settlements. */
export class BitmexDerivatives extends BitmexPositions {
  override async fetchFundingRates(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const instruments = this.recordsOf(await this.publicGetInstrumentActiveAndIndices(params));
    // The endpoint also returns instruments that are not swaps; they are dropped before parsing.
    const swaps = instruments.filter((raw) => this.safeMarket(this.safeString(raw, 'symbol')).swap);
    return this.parseFundingRates(swaps, this.marketSymbols(symbols));
  }

  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    // The funding time is given twice, parsed to a number and as the exchange's own text.
    return this.withDatetimes({
      ...this.reportOf(raw, market),
      markPrice: this.safeNumber(raw, 'markPrice'),
      estimatedSettlePrice: this.safeNumber(raw, 'indicativeSettlePrice'),
      fundingRate: this.safeNumber(raw, 'fundingRate'),
      fundingTimestamp: this.parse8601(raw.fundingTimestamp),
      fundingDatetime: this.safeString(raw, 'fundingTimestamp'),
      nextFundingRate: this.safeNumber(raw, 'indicativeFundingRate'),
    });
  }

  /** In place of a symbol it takes a currency code, for all its contracts, or a series such as "BTC:perpetual". */
  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // A missing symbol or one that does not fit gives an empty list, so both parts are undefined.
    // "BTC:quarterly" gives BTC and quarterly, while "BTC/USDT:USDT" does not match, as USDT is no
    // term.
    const [, code, term] = series.exec(symbol ?? '') ?? [];
    // A series becomes the currency's exchange id, a colon and the term. Otherwise the whole
    // argument is tried as a currency code, which leaves a market symbol without a group.
    const groupId = code
      ? `${this.currency(code).id}:${term}`
      : this.safeDict(this.currencies, symbol ?? '')?.id;
    // For a group the market stays undefined, because its records belong to several contracts and
    // each has to name its own.
    const market = groupId === undefined ? this.marketOrNull(symbol) : undefined;
    const request = this.historyRequest(groupId ?? market?.id, since, limit, params);
    return this.parseFundingRateHistories(await this.publicGetFunding(request), market, since, limit);
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return { ...this.reportOf(raw, market), fundingRate: this.safeNumber(raw, 'fundingRate') };
  }

  override async fetchOpenInterests(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    return this.parseOpenInterests(await this.publicGetStats(params), this.marketSymbols(symbols));
  }

  override parseOpenInterest(raw: Dict, market?: Market): OpenInterest {
    const base = this.safeCurrencyCode(this.safeString(raw, 'rootSymbol'));
    const quote = this.safeCurrencyCode(this.safeString(raw, 'currency'));
    const amount = this.safeString(raw, 'openInterest');
    const value = this.safeString(raw, 'openValue');
    // A root of BTC with the currency USDT gives "BTC/USDT:USDT". If either code is missing, the
    // symbol is just the base, which may itself be undefined.
    const interest = {
      symbol: base && quote ? `${base}/${quote}:${quote}` : base,
      baseVolume: amount,
      quoteVolume: value,
      openInterestAmount: amount,
      openInterestValue: value,
      info: raw,
    };
    return this.safeOpenInterest(interest, market);
  }

  /** Liquidations have no time here, so only the exchange can choose by `since`. */
  override async fetchLiquidations(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (this.wantsPages('fetchLiquidations', params)) {
      // The start moves into the parameters and `since` is passed as undefined, so that records
      // without a time are not filtered by it. A caller's own `startTime` comes later in the
      // spread and wins.
      const range = { startTime: this.iso8601(since), ...params };
      return this.fetchPaginatedCallDynamic('fetchLiquidations', symbol, undefined, limit, range);
    }
    const [endTime, query] = this.endTimeAndParams(params);
    const request = { symbol: market.id, startTime: this.iso8601(since), count: limit, endTime };
    // Passes undefined for `since` for the same reason; the start has already gone out in the
    // request. A `startTime` among the parameters overrides the one built from `since`.
    return this.parseLiquidations(
      await this.publicGetLiquidation({ ...request, ...query }),
      market,
      undefined,
      limit,
    );
  }

  override parseLiquidation(raw: Dict, market?: Market): Liquidation {
    // The time is set to undefined openly, as the record offers none.
    const liquidation = {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      price: this.safeString(raw, 'price'),
      side: this.safeStringLower(raw, 'side'),
      timestamp: undefined,
    };
    return this.safeLiquidation(liquidation, market);
  }

  override async fetchSettlementHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Without a symbol the request names no market, and each settlement takes its symbol from its
    // own record.
    const market = this.marketOrNull(symbol);
    const request = this.historyRequest(market?.id, since, limit, params);
    return this.parseSettlements(await this.publicGetSettlement(request), market, since, limit);
  }

  override parseSettlement(raw: Dict, market?: Market): Settlement {
    return { ...this.reportOf(raw, market), price: this.safeNumber(raw, 'settledPrice') };
  }

  /** Of which market a record tells, and when. */
  private reportOf(raw: Dict, market?: Market) {
    // The record's own symbol is looked up first, with the market as support. The time appears as
    // a number and as the original text, which saves formatting it again.
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      timestamp: this.parse8601(raw.timestamp),
      datetime: this.safeText(raw, 'timestamp'),
    };
  }
}
