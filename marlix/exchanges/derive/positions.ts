/*
 * Reads the positions and the funding payments of one subaccount and turns the raw records into
 * unified ones. Both fetch methods load the markets first, since symbols and instrument names are
 * looked up there, then split the subaccount id from the parameters and send what is left with the
 * request. The parsing methods keep the raw record under `info`.
 */
import { Precise } from '../../base/precise.ts';
import type { Dict, FundingHistoryEntry, Int, Market, Position, Str, Strings } from '../../base/records.ts';
import { DeriveFunds } from './funds.ts';
import { COIN, PAGE_SIZE } from './tables.ts';

/** Positions, and the funding that they pay and receive. */
export class DerivePositions extends DeriveFunds {
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const [subaccountId, query] = this.handleDeriveSubaccountId('fetchPositions', params);
    const response = await this.privatePostGetPositions({ subaccount_id: subaccountId, ...query });
    return this.parsePositions(this.safeList(response.result, 'positions'), symbols);
  }

  override parsePosition(raw: Dict, market?: Market): Position {
    // 'short' fills in when the helper gives no side, and `size && side` below drops it again when
    // there is no size. A size of "0" is a non-empty string, so it keeps its side.
    const [side = 'short', size] = this.positionSideAndSize(this.safeString(raw, 'amount'));
    const markPrice = this.safeString(raw, 'mark_price');
    // The notional is multiplied as decimal strings, which avoids float rounding: "0.5" at a mark
    // price of "3000" gives 1500.
    return this.safePosition({
      symbol: this.safeSymbol(this.safeString(raw, 'instrument_name'), market),
      timestamp: this.safeInteger(raw, 'creation_timestamp'),
      side: size && side,
      contracts: this.parseNumber(size),
      entryPrice: this.safeNumber(raw, 'average_price'),
      notional: this.parseNumber(Precise.stringMul(size, markPrice)),
      markPrice: this.parseNumber(markPrice),
      unrealizedPnl: this.safeNumber(raw, 'unrealized_pnl'),
      initialMargin: this.safeNumber(raw, 'initial_margin'),
      maintenanceMargin: this.safeNumber(raw, 'maintenance_margin'),
      leverage: this.safeNumber(raw, 'leverage'),
      liquidationPrice: this.safeNumber(raw, 'liquidation_price'),
      info: raw,
    });
  }

  override async fetchFundingHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const methodName = 'fetchFundingHistory';
    // The paging helper gets `params` untouched, so a subaccount id given there is not lost to it.
    if (this.wantsPages(methodName, params)) {
      return this.fetchPaginatedCallIncremental(methodName, symbol, since, limit, params, 'page', PAGE_SIZE);
    }
    const market = this.marketOrNull(symbol);
    const [subaccountId, query] = this.handleDeriveSubaccountId(methodName, params);
    // `query` is spread last, so a caller's own `page_size` or `start_timestamp` replaces the one
    // from `limit` or `since`.
    const response = await this.privatePostGetFundingHistory({
      subaccount_id: subaccountId,
      instrument_name: market?.id,
      start_timestamp: since,
      page_size: limit,
      ...query,
    });
    return this.parseIncomes(this.entriesOfPage(response, 'events', query), market, since, limit);
  }

  override parseIncome(raw: Dict, market?: Market): FundingHistoryEntry {
    return this.withDatetimes({
      symbol: this.safeSymbol(this.safeString(raw, 'instrument_name'), market),
      code: this.safeCurrencyCode(COIN),
      timestamp: this.safeInteger(raw, 'timestamp'),
      amount: this.safeNumber(raw, 'funding'),
      info: raw,
    });
  }
}
