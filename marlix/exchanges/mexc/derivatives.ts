/*
 * Changes and reads leverage, margin, positions and funding through the contract endpoints, and
 * turns raw answers into the library's common records. Where a request is built from arguments,
 * `params` is spread last, so a caller's key wins over the derived one. Fetched lists and records
 * are unwrapped from `data` and handed to a parse method. Leverage tiers are either copied from
 * the contract's own list or computed step by step.
 */
import { ArgumentsRequired, BadRequest, BadSymbol } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  FundingHistoryEntry,
  FundingRate,
  FundingRateHistoryEntry,
  Int,
  Leverage,
  LeverageTier,
  Market,
  Position,
  PositionMode,
  Str,
  Strings,
} from '../../base/records.ts';
import { openTypes } from './core.ts';
import { MexcOrders } from './orders.ts';

/** All that the exchange answers to a change of margin. */
export type Acknowledgement = { success?: boolean; code?: string };

/** Leverage, margin, positions and funding of perpetual contracts. */
export class MexcDerivatives extends MexcOrders {
  /**
   * A position is named either by `positionId` alone or by symbol, `openType` and `positionType`
   * together. With an id the symbol argument is neither looked up nor sent; without one, a gap in
   * the other three stops the call before the change is posted.
   */
  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    const request: Dict = { leverage };
    if (this.safeInteger(params, 'positionId') === undefined) {
      const openType = this.safeNumber(params, 'openType');
      const positionType = this.safeNumber(params, 'positionType');
      const market = this.marketOrNull(symbol);
      if (openType === undefined || positionType === undefined || market === undefined) {
        throw new ArgumentsRequired(
          `${this.id} setLeverage() requires a positionId parameter or a symbol argument with openType and positionType parameters, use openType 1 or 2 for isolated or cross margin respectively, use positionType 1 or 2 for long or short positions`,
        );
      }
      Object.assign(request, { openType, symbol: market.id, positionType });
    }
    return this.contractPrivatePostPositionChangeLeverage({ ...request, ...params });
  }

  override async fetchLeverage(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.contractPrivateGetPositionLeverage({ symbol: market.id, ...params });
    return this.parseLeverage(this.safeList(response, 'data', []), market);
  }

  /** The exchange lists long and short apart; the answer to a change lists nothing. */
  override parseLeverage(raw: Dict | Dict[], market?: Market): Leverage {
    // `fetchLeverage` passes a list, `setMarginMode` the whole answer. An answer that is an object
    // counts as no entries, so both leverages and the margin mode stay undefined.
    const entries = Array.isArray(raw) ? raw : [];
    const leverageOf = (positionType: number) => {
      // Of several entries for one side the last wins. Leverage 20 under `positionType` 1 and 10
      // under 2 give long 20 and short 10; a side without an entry stays undefined.
      const entry = entries.findLast((item) => this.safeInteger(item, 'positionType') === positionType);
      return this.safeInteger(entry, 'leverage');
    };
    // One mode stands for the whole record, taken from the last entry even if an earlier one
    // differs.
    const last = entries.at(-1);
    return {
      symbol: market!.symbol,
      marginMode: last && this.marginModeOf(last),
      longLeverage: leverageOf(1),
      shortLeverage: leverageOf(2),
      info: raw,
    };
  }

  /**
   * Only the isolated code is tested, so a missing or unknown value comes out as 'cross'.
   */
  private marginModeOf(raw: Dict): string {
    const openType = this.safeInteger2(raw, 'margin_mode', 'openType');
    return openType === openTypes.isolated ? 'isolated' : 'cross';
  }

  /**
   * The mode travels as `openType` to the endpoint that `setLeverage` also uses, so `params` must
   * bring a leverage even when only the mode is to change.
   */
  override async setMarginMode(marginMode: string, symbol?: Str, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (market.spot) throw new BadSymbol(`${this.id} setMarginMode() supports contract markets only`);
    const openType = this.safeInteger(openTypes, marginMode.toLowerCase());
    if (openType === undefined) {
      throw new BadRequest(`${this.id} setMarginMode() marginMode argument should be isolated or cross`);
    }
    const leverage = this.safeInteger(params, 'leverage');
    if (leverage === undefined) {
      throw new ArgumentsRequired(`${this.id} setMarginMode() requires a leverage parameter`);
    }
    const direction = this.safeStringLower2(params, 'direction', 'positionId');
    // 'short' becomes 2 and another given value 1. Without one, `positionType` stays undefined
    // unless `params` carries it.
    const positionType = direction === undefined ? undefined : direction === 'short' ? 2 : 1;
    const request = { leverage, openType, symbol: market.id, positionType };
    const response = await this.contractPrivatePostPositionChangeLeverage({
      ...request,
      ...this.omit(params, 'direction'),
    });
    return this.parseLeverage(response, market);
  }

  override async addMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.modifyMarginHelper(symbol, amount, 'ADD', params);
  }

  override async reduceMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.modifyMarginHelper(symbol, amount, 'SUB', params);
  }

  /**
   * Adding and reducing both end here, told apart by `type`. The position is found by `positionId`
   * alone, and a missing id fails before markets are loaded or a request is sent.
   */
  async modifyMarginHelper(
    _symbol: string,
    amount: number,
    type: string,
    params: Dict = {},
  ): Promise<Acknowledgement> {
    const positionId = this.safeInteger(params, 'positionId');
    if (positionId === undefined) {
      throw new ArgumentsRequired(`${this.id} modifyMarginHelper() requires a positionId parameter`);
    }
    await this.loadMarkets();
    return this.contractPrivatePostPositionChangeMargin({ positionId, amount, type, ...params });
  }

  override async setPositionMode(hedged: boolean, symbol?: Str, params: Dict = {}): Promise<Dict> {
    const request = { positionMode: hedged ? 1 : 2, ...params };
    return this.contractPrivatePostPositionChangePositionMode(request);
  }

  /**
   * Reads back the coding that `setPositionMode` writes: 1 is hedged, while 2 or a missing value
   * gives false.
   */
  override async fetchPositionMode(symbol?: Str, params: Dict = {}): Promise<PositionMode> {
    const response = await this.contractPrivateGetPositionPositionMode(params);
    return { hedged: this.safeInteger(response, 'data') === 1, info: response };
  }

  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.contractPrivateGetPositionOpenPositions(params);
    return this.parsePositions(this.safeList(response, 'data', []), symbols);
  }

  /**
   * The request is narrowed to one contract and the first entry is returned. The `!` has no effect
   * at run time: with no open position the caller gets undefined.
   */
  override async fetchPosition(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const [position] = await this.fetchPositions(undefined, { symbol: this.marketId(symbol), ...params });
    return position!;
  }

  override async fetchPositionsHistory(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Only a single symbol can be sent. With none or several the request names no contract, and
    // the selection is left to `parsePositions`.
    const [symbol] = symbols?.length === 1 ? symbols : [];
    const request = { symbol: this.marketOrNull(symbol)?.id, page_size: limit, ...params };
    const response = await this.contractPrivateGetPositionListHistoryPositions(request);
    const positions = this.parsePositions(this.safeList(response, 'data', []), symbols);
    // `since` is not in the request, so it can only thin out the page just fetched, and fewer than
    // `limit` records may remain.
    return this.filterBySinceLimit(positions, since, limit);
  }

  override parsePosition(raw: Dict, market?: Market): Position {
    return this.safePosition({
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, undefined, 'swap'),
      timestamp: this.safeInteger(raw, 'updateTime'),
      side: this.safeString(raw, 'positionType') === '1' ? 'long' : 'short',
      contracts: this.safeNumber(raw, 'holdVol'),
      entryPrice: this.safeNumber(raw, 'openAvgPrice'),
      initialMargin: this.safeNumber(raw, 'im'),
      leverage: this.safeNumber(raw, 'leverage'),
      liquidationPrice: this.safeNumber(raw, 'liquidatePrice'),
      marginMode: this.marginModeOf(raw),
      info: raw,
    });
  }

  override async fetchFundingRate(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.contractPublicGetFundingRateSymbol({ symbol: market.id, ...params });
    return this.parseFundingRate(this.safeDict(response, 'data', {}), market);
  }

  /**
   * The interval arrives with the funding rate, so the whole rate record is returned and callers
   * read its `interval` field.
   */
  override async fetchFundingInterval(symbol: string, params: Dict = {}) {
    return this.fetchFundingRate(symbol, params);
  }

  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    // A cycle of 8 becomes '8h'. A missing cycle leaves `interval` undefined instead of producing
    // the text 'undefinedh'.
    const hours = this.safeString(raw, 'collectCycle');
    return this.withDatetimes({
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, undefined, 'contract'),
      fundingRate: this.safeNumber2(raw, 'fundingRate', 'rate'),
      fundingTimestamp: this.safeInteger(raw, 'nextSettleTime'),
      interval: hours && `${hours}h`,
      timestamp: this.safeInteger(raw, 'timestamp'),
      info: raw,
    });
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchFundingRateHistory', symbol);
    // `limit` goes out as the page size, while `since` is handed only to the parse step. An older
    // `since` therefore does not make the exchange send older records.
    const request = { symbol: market.id, page_size: limit, ...params };
    const { data } = await this.contractPublicGetFundingRateHistory(request);
    return this.parseFundingRateHistories(this.safeList(data, 'resultList', []), market, since, limit);
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.withDatetimes({
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, undefined, 'swap'),
      fundingRate: this.safeNumber(raw, 'fundingRate'),
      timestamp: this.safeInteger(raw, 'settleTime'),
      info: raw,
    });
  }

  override async fetchFundingHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const request = { symbol: market?.id, page_size: limit, ...params };
    const { data } = await this.contractPrivateGetPositionFundingRecords(request);
    return this.parseIncomes(this.safeList(data, 'resultList', []), market, since, limit);
  }

  override parseIncome(raw: Dict, market?: Market): FundingHistoryEntry {
    return this.withDatetimes({
      id: this.safeString(raw, 'id'),
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, undefined, 'swap'),
      amount: this.safeNumber(raw, 'funding'),
      timestamp: this.safeInteger(raw, 'settleTime'),
      info: raw,
    });
  }

  override async fetchLeverageTiers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols, 'swap', true, true);
    const response = await this.contractPublicGetDetail(params);
    return this.parseLeverageTiers(this.safeList(response, 'data', []), wanted, 'symbol');
  }

  /** A contract lists its tiers, or every step of the position's size raises both margin rates by the same amount. */
  override parseMarketLeverageTiers(raw: Dict, market?: Market): LeverageTier[] {
    const common = {
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, undefined, 'contract'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'quoteCoin')),
      info: raw,
    };
    // A contract in 'CUSTOM' mode whose list is empty falls through to the stepwise calculation,
    // like one in another mode.
    const listed = raw.riskLimitMode === 'CUSTOM' ? this.safeRecords(raw, 'riskLimitCustom') : [];
    if (listed.length > 0) {
      // A tier starts where the one before it ends: `maxVol` of 100 and then 500 gives 0 to 100
      // and 100 to 500. For the first, `listed[-1]` is undefined and the default 0 applies.
      // Nothing sorts the list here, so the bounds rely on it arriving in rising order.
      return listed.map((entry, place) => ({
        tier: this.safeInteger(entry, 'level'),
        ...common,
        minNotional: this.safeNumber(listed[place - 1], 'maxVol', 0),
        maxNotional: this.safeNumber(entry, 'maxVol'),
        maintenanceMarginRate: this.safeNumber(entry, 'mmr'),
        maxLeverage: this.safeNumber(entry, 'maxLeverage'),
      }));
    }
    const step = this.safeString(raw, 'riskIncrVol');
    // Without a positive step there is one tier, numbered 0 and carrying just the maximum
    // leverage. The test also guards the loop below, which would never end if a step of 0 left
    // `floor` in place.
    if (!Precise.stringGt(step, '0')) {
      return [{ tier: 0, ...common, maxLeverage: this.safeNumber(raw, 'maxLeverage') }];
    }
    const largest = this.safeString(raw, 'maxVol');
    // Both rates stay decimal strings through the additions, so binary rounding errors do not pile
    // up from tier to tier.
    let maintenanceRate = this.safeString(raw, 'maintenanceMarginRate');
    let initialRate = this.safeString(raw, 'initialMarginRate');
    const tiers: LeverageTier[] = [];
    // Runs while the lower bound is below `maxVol`, so the last cap may pass it: `maxVol` 250 and
    // step 100 give 0 to 100, 100 to 200 and 200 to 300. Maximum leverage is the inverse of the
    // initial rate: 0.01 gives 100, and after one raise of 0.01 it is 50.
    for (let floor: Str = '0'; Precise.stringLt(floor, largest);) {
      const cap: Str = Precise.stringAdd(floor, step);
      tiers.push({
        tier: tiers.length + 1,
        ...common,
        minNotional: this.parseNumber(floor),
        maxNotional: this.parseNumber(cap),
        maintenanceMarginRate: this.parseNumber(maintenanceRate),
        maxLeverage: this.parseNumber(Precise.stringDiv('1', initialRate)),
      });
      // Raised only after the push, so the first tier carries the contract's base rates.
      initialRate = Precise.stringAdd(initialRate, this.safeString(raw, 'riskIncrImr'));
      maintenanceRate = Precise.stringAdd(maintenanceRate, this.safeString(raw, 'riskIncrMmr'));
      floor = cap;
    }
    return tiers;
  }
}
