/*
 * Reads current and past positions, and reads or sets leverage, margin mode and position mode.
 * Both kinds of position share one parser, which copes with records that have a position side and
 * records that have none. The reads for a single symbol put the market id into the parameters and
 * hand over to the list reads. Margin mode is set for one market, but position mode for a whole
 * settle currency, so the two setters treat a symbol in opposite ways.
 */
import { BadRequest, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  Int,
  Leverage,
  MarginMode,
  Market,
  Position,
  PositionMode,
  Str,
  Strings,
} from '../../base/records.ts';
import { BydfiOrders } from './orders.ts';

/**
 * Used when a record does not itself name a long or short side: BUY then means a long position and
 * SELL a short one.
 */
const positionSides = { BUY: 'long', SELL: 'short' };

/** Positions, and the leverage and modes that hold for them. */
export class BydfiPositions extends BydfiOrders {
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const request = this.withSettings('fetchPositions', params, 'contractType');
    const response = await this.privateGetV1FapiTradePositions(request);
    return this.parsePositions(response.data, symbols);
  }

  override async fetchPositionsForSymbol(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    // The id narrows the request, while the symbol list is still applied to the answer. `params`
    // follows the id and can replace it.
    return this.fetchPositions([symbol], { symbol: this.marketId(symbol), ...params });
  }

  override async fetchPositionsHistory(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // No market is passed, so the request names no symbol unless `params` holds one, as it does
    // when `fetchPositionHistory` calls.
    const request = this.historyRequest('fetchPositionsHistory', undefined, since, limit, params);
    const response = await this.privateGetV1FapiTradePositionHistory(request);
    // The start for filtering is taken from the caller's parameters and `since`, apart from the
    // range that `historyRequest` worked out for the request.
    const start = this.startOfCaller(params, since);
    return this.filterBySinceLimit(this.parsePositions(response.data, symbols), start, limit);
  }

  override async fetchPositionHistory(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    return this.fetchPositionsHistory([symbol], since, limit, { symbol: this.marketId(symbol), ...params });
  }

  parsePositionSide(side: Str): Str {
    return this.translate(positionSides, side);
  }

  override parsePosition(raw: Dict, market?: Market): Position {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    const positionSide = this.safeText(raw, 'positionSide')?.toLowerCase();
    // There are three outcomes: no position side leaves this undefined, 'both' gives false, and
    // 'long' or 'short' gives true. Only in the last case does `positionSide` itself name the
    // side; otherwise BUY or SELL decides.
    const hedged = positionSide === undefined ? undefined : positionSide !== 'both';
    // The size may stand under either name, and its unit depends on the position side. Without
    // one, a volume of 0.5 at a contract size of 0.001 becomes 500 contracts; with one, the volume
    // already is the number of contracts.
    const volume = this.safeString2(raw, 'volume', 'openPositionVolume');
    // Records without a position side count in the base currency.
    const contracts = positionSide ? volume : Precise.stringDiv(volume, this.safeString(own, 'contractSize'));
    return this.safePosition({
      info: raw,
      id: this.safeString(raw, 'id'),
      symbol: own.symbol,
      timestamp: this.safeInteger(raw, 'createTime'),
      lastUpdateTimestamp: this.safeInteger(raw, 'updateTime'),
      side: hedged ? positionSide : this.parsePositionSide(this.safeString(raw, 'side')),
      hedged,
      contracts: this.parseNumber(contracts),
      contractSize: own.contractSize,
      entryPrice: this.safeNumber2(raw, 'avgOpenPositionPrice', 'avgPrice'),
      markPrice: this.safeNumber(raw, 'markPrice'),
      lastPrice: this.safeNumber(raw, 'avgClosePositionPrice'),
      notional: this.safeNumber(raw, 'closePositionCost'),
      unrealizedPnl: this.safeNumber(raw, 'unPnl'),
      realizedPnl: this.safeNumber(raw, 'positionProfits'),
      maintenanceMargin: this.safeNumber(raw, 'mm'),
      initialMargin: this.safeNumber(raw, 'im'),
      leverage: this.safeNumber(raw, 'leverage'),
      liquidationPrice: this.safeNumber(raw, 'liqPrice'),
    });
  }

  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    const market = await this.requiredMarket('setLeverage', symbol);
    const request = this.withSettings('setLeverage', { symbol: market.id, leverage, ...params }, 'wallet');
    return this.safeDict(await this.privatePostV1FapiTradeLeverage(request), 'data', {});
  }

  override async fetchLeverage(symbol: string, params: Dict = {}) {
    const market = await this.requiredMarket('fetchLeverage', symbol);
    const request = this.withSettings('fetchLeverage', { symbol: market.id, ...params }, 'wallet');
    const response = await this.privateGetV1FapiTradeLeverage(request);
    return this.parseLeverage(this.recordOf(response.data), market);
  }

  override parseLeverage(raw: Dict, market?: Market): Leverage {
    // One figure serves both directions: a leverage of 10 is reported as 10 for long and 10 for
    // short. The margin mode stays undefined here, as `fetchMarginMode` reads it from another
    // endpoint.
    const leverage = this.safeInteger(raw, 'leverage');
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      marginMode: undefined,
      longLeverage: leverage,
      shortLeverage: leverage,
    };
  }

  override async fetchMarginMode(symbol: string, params: Dict = {}) {
    const market = await this.requiredMarket('fetchMarginMode', symbol);
    const request = this.withSettings(
      'fetchMarginMode',
      { symbol: market.id, ...params },
      'contractType',
      'wallet',
    );
    const response = await this.privateGetV1FapiUserDataAssetsMargin(request);
    return this.parseMarginMode(this.recordOf(response.data), market);
  }

  override parseMarginMode(raw: Dict, market?: Market): MarginMode {
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      marginMode: this.safeText(raw, 'marginType')?.toLowerCase(),
    };
  }

  override async setMarginMode(marginMode: string, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setMarginMode', symbol, 'symbol');
    // Upper-casing lets a caller write 'isolated' or 'Cross'. Any word but these two, 'crossed'
    // for example, is refused before a request is made.
    const marginType = marginMode.toUpperCase();
    if (marginType !== 'ISOLATED' && marginType !== 'CROSS') {
      throw new BadRequest(`${this.id} setMarginMode() marginMode argument should be isolated or cross`);
    }
    await this.loadMarkets();
    const request = { symbol: this.marketId(symbol), marginType, ...params };
    // It is set in the wallet from which it is read.
    return this.privatePostV1FapiUserDataMarginType(
      this.withSettings('fetchMarginMode', request, 'contractType', 'wallet'),
    );
  }

  override async setPositionMode(hedged: boolean, symbol?: Str, params: Dict = {}): Promise<Dict> {
    // A symbol is refused and not ignored, because the change would reach more markets than the
    // one named.
    if (this.valueIsDefined(symbol)) {
      throw new NotSupported(
        `${this.id} setPositionMode() does not support a symbol argument. The position mode is set identically for all markets with same settle currency`,
      );
    }
    await this.loadMarkets();
    const request = { positionType: hedged ? 'HEDGE' : 'ONEWAY', ...params };
    return this.privatePostV1FapiUserDataPositionSideDual(
      this.withSettings('setPositionMode', request, 'contractType', 'wallet', 'settleCoin'),
    );
  }

  override async fetchPositionMode(symbol?: Str, params: Dict = {}): Promise<PositionMode> {
    await this.loadMarkets();
    // The symbol serves only to find the settle currency; without a symbol, `settleCoin` starts
    // out undefined.
    const request = { settleCoin: this.marketOrNull(symbol)?.settleId, ...params };
    const response = await this.privateGetV1FapiUserDataPositionSideDual(
      this.withSettings('fetchPositionMode', request, 'contractType', 'wallet', 'settleCoin'),
    );
    // Any value other than HEDGE, a missing one included, reads as not hedged.
    return { info: response, hedged: this.safeString(response.data, 'positionType') === 'HEDGE' };
  }
}
