/*
 * Reads positions, leverages, margin modes and funding payments of one trading sub-account and
 * turns the raw records into the unified shapes. Requests go out only after loading the markets
 * and signing in, because the market lookups need the loaded markets and `withSubAccount` needs
 * the account id that the sign-in may fill in. The responses then pass through the parse methods,
 * which take one raw record at a time. Leverages and margin modes come from the same endpoint and
 * differ only in how its records are parsed.
 */
import { BadRequest, OperationRejected } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  FundingHistoryEntry,
  Int,
  Leverage,
  MarginMode,
  Market,
  Position,
  Str,
  Strings,
} from '../../base/records.ts';
import { GrvtFunds } from './funds.ts';

/** Positions, their leverage and the funding that they pay. */
export class GrvtPositions extends GrvtFunds {
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarketsAndSignIn();
    const markets = this.marketsForSymbols(symbols);
    // Checked before anything is requested. If `markets` is undefined, the check passes and the
    // filter below carries no base or quote.
    if (markets?.some((market) => !market.contract)) {
      throw new BadRequest(`${this.id} fetchPositions() supports contract markets only`);
    }
    // The pairs are split into two separate lists, so asking for A/X and B/Y sends bases A, B and
    // quotes X, Y, which also fit A/Y and B/X. That is why the symbols go to `parsePositions` as
    // well.
    const filter = {
      base: markets?.map(({ baseId }) => baseId),
      quote: markets?.map(({ quoteId }) => quoteId),
    };
    const response = await this.privateTradingPostFullV1Positions(
      this.withSubAccount({ ...filter, ...params }),
    );
    return this.parsePositions(response.result, symbols);
  }

  override parsePosition(raw: Dict, market?: Market): Position {
    const [side, size] = this.positionSideAndSize(this.safeString(raw, 'size'));
    const marginMode = this.safeStringLower(raw, 'margin_type');
    // Undefined for other margin types, so the three `isolated_` figures below are read from
    // isolated positions alone.
    const isolated = marginMode === 'isolated' ? raw : undefined;
    // A size without a side counts as long, while a missing size leaves the side undefined too.
    // The notional loses its sign, so the direction shows in `side` alone.
    return this.safePosition({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'instrument'), market),
      timestamp: this.timeOf(raw, 'event_time'),
      lastUpdateTimestamp: this.safeInteger(raw, 'lastUpdateTime'),
      side: size && (side ?? 'long'),
      contracts: this.parseNumber(size),
      notional: this.parseNumber(Precise.stringAbs(this.safeString(raw, 'notional'))),
      entryPrice: this.safeNumber(raw, 'entry_price'),
      markPrice: this.safeNumber(raw, 'mark_price'),
      liquidationPrice: this.safeNumber(raw, 'est_liquidation_price'),
      unrealizedPnl: this.safeNumber(raw, 'unrealized_pnl'),
      realizedPnl: this.safeNumber(raw, 'realized_pnl'),
      marginMode,
      maintenanceMargin: this.safeNumber(isolated, 'isolated_mm'),
      initialMargin: this.safeNumber(isolated, 'isolated_im'),
      collateral: this.safeNumber(isolated, 'isolated_balance'),
      leverage: this.safeNumber(raw, 'leverage'),
    });
  }

  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Leverage> {
    this.checkRequiredArgument('setLeverage', symbol, 'symbol');
    await this.loadMarketsAndSignIn();
    const market = this.market(symbol);
    // Since `params` comes last, a caller can override both fields. An `accountId` among them is
    // still there for `withSubAccount`, which takes it out again.
    const request = { instrument: market.id, leverage: this.numberToString(leverage), ...params };
    const response = await this.privateTradingPostFullV1SetInitialLeverage(this.withSubAccount(request));
    // A refusal can arrive as an ordinary response, so it has to be turned into an error here
    // before the leverage is parsed.
    if (this.safeString(response, 'success') === 'false') {
      throw new OperationRejected(`${this.id} setLeverage() failed: ${this.json(response)}`);
    }
    return this.parseLeverage(response, market);
  }

  override async fetchLeverages(symbols?: Strings, params: Dict = {}) {
    const entries = await this.fetchInitialLeverages(params);
    // The symbols are resolved after the request on purpose: `fetchInitialLeverages` is what loads
    // the markets. The request names no symbols, so choosing among the entries is left to this
    // step.
    return this.parseLeverages(entries, this.marketSymbols(symbols), 'instrument');
  }

  override async fetchMarginModes(symbols?: Strings, params: Dict = {}) {
    const entries = await this.fetchInitialLeverages(params);
    return this.parseMarginModes(entries, this.marketSymbols(symbols), 'instrument');
  }

  private async fetchInitialLeverages(params: Dict): Promise<Dict[]> {
    await this.loadMarketsAndSignIn();
    const response = await this.privateTradingPostFullV1GetAllInitialLeverage(this.withSubAccount(params));
    return this.safeRecords(response, 'results');
  }

  override parseLeverage(raw: Dict, market?: Market): Leverage {
    // The exchange gives one figure for both directions, so a leverage of 10 is reported as 10
    // long and 10 short.
    const leverage = this.safeNumber(raw, 'leverage');
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'instrument'), market),
      marginMode: this.safeStringLower(raw, 'margin_type'),
      longLeverage: leverage,
      shortLeverage: leverage,
    });
  }

  override parseMarginMode(raw: Dict, market?: Market): MarginMode {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      marginMode: this.safeStringLower(raw, 'margin_type'),
    });
  }

  override async fetchFundingHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarketsAndSignIn();
    // With paging, the arguments are handed on as they came and no request is built here.
    if (this.wantsPages('fetchFundingHistory', params)) {
      return this.fetchPaginatedCallDynamic('fetchFundingHistory', symbol, since, limit, params);
    }
    const market = this.marketOrNull(symbol);
    const request = this.historyRequest(this.marketFilter(market), since, limit, params);
    const response = await this.privateTradingPostFullV1FundingPaymentHistory(this.withSubAccount(request));
    return this.parseIncomes(response.result, market, since, limit);
  }

  /** The exchange tells what was paid as a positive amount. */
  override parseIncome(raw: Dict, market?: Market): FundingHistoryEntry {
    // Flipping the sign makes received funding positive: '0.25' becomes -0.25 and '-0.1' becomes
    // 0.1. It is done on the text, before the conversion to a number.
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'tx_id'),
      symbol: this.safeSymbol(this.safeString(raw, 'instrument'), market),
      code: this.safeCurrencyCode(this.safeString(raw, 'currency')),
      timestamp: this.timeOf(raw, 'event_time'),
      amount: this.parseNumber(Precise.stringNeg(this.safeString(raw, 'amount'))),
    });
  }
}
