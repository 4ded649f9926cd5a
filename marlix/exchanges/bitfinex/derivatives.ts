/*
 * Fetches funding rates, open interest and liquidations from public endpoints and turns their rows
 * into records. The present status of a market and its history share one layout, except that
 * history rows lack the market id in front. The parsers put an empty place there, so one set of
 * indexes serves both. The three history methods can also hand the work to a paginated call, and
 * this choice is made before a request of their own is built.
 */
import { ArgumentsRequired } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  FundingRate,
  FundingRateHistoryEntry,
  Int,
  Liquidation,
  Market,
  OpenInterest,
  Str,
  Strings,
} from '../../base/records.ts';
import { BitfinexPositions } from './positions.ts';

/** Funding rates, open interest and liquidations. */
export class BitfinexDerivatives extends BitfinexPositions {
  override async fetchFundingRates(symbols?: Strings, params: Dict = {}) {
    // An empty list is refused like a missing one, before the markets are loaded or a request is
    // sent.
    if (!symbols?.length)
      throw new ArgumentsRequired(`${this.id} fetchFundingRates() requires a symbols argument`);
    await this.loadMarkets();
    const response = await this.publicGetStatusDeriv({ keys: this.marketIds(symbols).join(','), ...params });
    return this.parseFundingRates(this.rowsOf(response), this.marketSymbols(symbols));
  }

  /**
   * The indexes count from a row that starts with the market id. Changing them affects the history
   * too, for parseFundingRateHistory() passes its rows through here.
   */
  override parseFundingRate(row: any[], market?: Market): FundingRate {
    return this.withDatetimes({
      info: row,
      symbol: this.safeSymbol(this.safeString(row, 0), market),
      timestamp: this.safeInteger(row, 1),
      indexPrice: this.safeNumber(row, 4),
      nextFundingTimestamp: this.safeInteger(row, 8),
      nextFundingRate: this.safeNumber(row, 9),
      fundingRate: this.safeNumber(row, 12),
      markPrice: this.safeNumber(row, 15),
    });
  }

  override async fetchFundingRateHistory(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<FundingRateHistoryEntry[]> {
    this.checkRequiredArgument('fetchFundingRateHistory', symbol, 'symbol');
    await this.loadMarkets();
    if (this.wantsPages('fetchFundingRateHistory', params)) {
      // The pages are asked for with a step of "8h" and up to 5000 entries each.
      return this.fetchPaginatedCallDeterministic(
        'fetchFundingRateHistory',
        symbol,
        since,
        limit,
        '8h',
        params,
        5000,
      );
    }
    const market = this.market(symbol);
    const request = this.historyRequest(market, since, limit, params);
    const response = await this.publicGetStatusDerivSymbolHist(request);
    return this.parseFundingRateHistories(this.rowsOf(response), market, since, limit);
  }

  override parseFundingRateHistory(row: any[], market?: Market): FundingRateHistoryEntry {
    // The empty first place moves each field up by one: the time goes from 0 to 1 and the rate
    // from 11 to 12. The symbol then has to come from `market`, and `info` is set last so that it
    // keeps the row as received.
    return { ...this.parseFundingRate([undefined, ...row], market), info: row };
  }

  override async fetchOpenInterest(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetStatusDeriv({ keys: market.id, ...params });
    // If the answer holds no row, an empty list is parsed, and the fields read from it stay
    // undefined.
    return this.parseOpenInterest(this.safeList(response, 0, []), market);
  }

  override async fetchOpenInterests(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // Both a missing and an empty list of symbols end up as "ALL", since an empty joined string
    // counts as false.
    const response = await this.publicGetStatusDeriv({
      keys: this.marketIds(symbols)?.join(',') || 'ALL',
      ...params,
    });
    return this.parseOpenInterests(this.rowsOf(response), this.marketSymbols(symbols));
  }

  /** The exchange chooses the step between entries: `timeframe` has no effect. */
  override async fetchOpenInterestHistory(
    symbol: string,
    timeframe = '1m',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<OpenInterest[]> {
    await this.loadMarkets();
    if (this.wantsPages('fetchOpenInterestHistory', params)) {
      return this.fetchPaginatedCallDeterministic(
        'fetchOpenInterestHistory',
        symbol,
        since,
        limit,
        '8h',
        params,
        5000,
      );
    }
    const market = this.market(symbol);
    const request = this.historyRequest(market, since, limit, params);
    const response = await this.publicGetStatusDerivSymbolHist(request);
    return this.parseOpenInterestsHistory(this.rowsOf(response), market, since, limit);
  }

  /** A row of the history is that of the present without the market id in front. */
  override parseOpenInterest(row: any[], market?: Market): OpenInterest {
    // A history row starts with its time, a number, and a present row with a text id. After the
    // shift, the open interest at 17 of a history row is found at 18, as in a present one.
    const status = this.isNumber(row[0]) ? [undefined, ...row] : row;
    const interest = {
      info: row,
      symbol: this.safeSymbol(this.safeString(status, 0), market, undefined, 'swap'),
      timestamp: this.safeInteger(status, 1),
      openInterestAmount: this.safeString(status, 18),
    };
    return this.safeOpenInterest(interest, market);
  }

  override async fetchLiquidations(
    symbol: string,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Liquidation[]> {
    await this.loadMarkets();
    if (this.wantsPages('fetchLiquidations', params)) {
      return this.fetchPaginatedCallDeterministic(
        'fetchLiquidations',
        symbol,
        since,
        limit,
        '8h',
        params,
        500,
      );
    }
    const market = this.market(symbol);
    // The request names no market. The wanted one goes to parseLiquidations() below instead.
    const request = this.historyRequest(undefined, since, limit, params);
    const response = await this.publicGetLiquidationsHist(request);
    return this.parseLiquidations(this.rowsOf(response), market, since, limit);
  }

  override parseLiquidation(entry: Dict, market?: Market): Liquidation {
    // An entry is a list that wraps the actual row, so the fields lie one level deeper than in the
    // other answers here.
    const row = this.safeList(entry, 0, []);
    const own = this.safeNamedMarket(this.safeText(row, 4), market);
    const [held, contracts] = this.positionSideAndSize(this.safeString(row, 5));
    // The side is that of the closing trade: a long position is closed by a sale, a short one by a
    // purchase. The base value is the number of contracts times the contract size, so 3 contracts
    // of size 0.1 give 0.3.
    const liquidation = {
      info: row,
      symbol: own.symbol,
      timestamp: this.safeInteger(row, 2),
      side: held === 'long' ? 'sell' : 'buy',
      contracts,
      price: this.safeString(row, 11),
      baseValue: Precise.stringMul(contracts, this.safeString(own, 'contractSize')),
    };
    return this.safeLiquidation(liquidation, own);
  }
}
