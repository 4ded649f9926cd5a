/*
 * Reads positions and past liquidations from BitMart's contract endpoints and sets leverage and
 * position mode there. Fetched records pass through the parse methods, which find the market by
 * the record's own symbol and take the caller's market as a second source. Liquidations have no
 * endpoint of their own here: they are picked out of the order history. In the requests for
 * positions, leverage and mode, the caller's extra parameters are spread last and so override the
 * fields built here.
 */
import { NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Liquidation, Market, Position, Str, Strings } from '../../base/records.ts';
import { BitmartMargin } from './margin.ts';

/** Positions, their leverage and their liquidation. */
export class BitmartPositions extends BitmartMargin {
  override async fetchPosition(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.privateGetContractPrivatePosition({ symbol: market.id, ...params });
    return this.parsePosition(this.recordOf(response.data), market);
  }

  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The request can name one market at most. For two symbols, or none, it goes out without a
    // market and `parsePositions` gets the list to narrow the result.
    const market = symbols?.length === 1 ? this.market(symbols[0]) : undefined;
    const response = await this.privateGetContractPrivatePositionV2({ symbol: market?.id, ...params });
    return this.parsePositions(response.data, symbols);
  }

  override parsePosition(raw: Dict, market?: Market): Position {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    // Divides as decimal strings, which avoids binary rounding. With a maintenance margin of 5, a
    // current value of 1000 gives a percentage of 0.005, and a `position_cross` of 50 gives a
    // margin ratio of 0.1.
    const marginShareOf = (key: string) =>
      this.parseNumber(
        Precise.stringDiv(this.safeString(raw, 'maintenance_margin'), this.safeString(raw, key)),
      );
    // Margin mode and unrealized profit are each looked up under two names, as records may carry
    // either. A liquidation price of zero is left out, so it does not read as a real price.
    return this.safePosition({
      info: raw,
      symbol: own.symbol,
      timestamp: this.safeInteger(raw, 'timestamp'),
      side: this.sideOfPosition(raw),
      contracts: this.safeNumber(raw, 'current_amount'),
      contractSize: own.contractSize,
      entryPrice: this.safeNumber(raw, 'entry_price'),
      markPrice: this.safeNumber(raw, 'mark_price'),
      notional: this.safeNumber(raw, 'current_value'),
      leverage: this.safeNumber(raw, 'leverage'),
      marginMode: this.safeStringLower2(raw, 'open_type', 'margin_type'),
      liquidationPrice: this.safeNumberOmitZero(raw, 'liquidation_price'),
      collateral: this.safeNumber(raw, 'position_cross'),
      initialMargin: this.safeNumber(raw, 'initial_margin'),
      maintenanceMargin: this.safeNumber(raw, 'maintenance_margin'),
      maintenanceMarginPercentage: marginShareOf('current_value'),
      marginRatio: marginShareOf('position_cross'),
      unrealizedPnl: this.safeNumber2(raw, 'unrealized_value', 'unrealized_pnl'),
      realizedPnl: this.safeNumber(raw, 'realized_value'),
    });
  }

  /** Where the side is "both", the sign of the amount tells it. */
  private sideOfPosition(raw: Dict): Str {
    // The numeric type takes precedence: "1" is long and every other value short. The later fields
    // count only when it is absent.
    const type = this.safeText(raw, 'position_type');
    if (type !== undefined) return type === '1' ? 'long' : 'short';
    const side = this.safeText(raw, 'position_side');
    // A side other than "both" is returned as it stands, and so is a missing one, as undefined.
    if (side !== 'both') return side;
    const amount = this.safeString(raw, 'position_amount');
    if (Precise.stringGt(amount, '0')) return 'long';
    // An amount of "3" gives long, "-3" gives short, and "0" leaves the side undefined.
    return Precise.stringLt(amount, '0') ? 'short' : undefined;
  }

  /** Needs the parameter `marginMode`. */
  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setLeverage', symbol, 'symbol');
    const [marginMode, query] = this.handleMarginModeAndParams('setLeverage', params);
    // Checked after the mode has been taken out of the parameters, and before the markets are
    // loaded, so a wrong call fails without a request for the leverage.
    this.checkRequiredArgument('setLeverage', marginMode, 'marginMode', ['isolated', 'cross']);
    await this.loadMarkets();
    const market = this.swapMarket('setLeverage', symbol);
    // Leverage travels as text, 10 as "10", and the margin mode under the name `open_type`.
    const request = { symbol: market.id, leverage: String(leverage), open_type: marginMode };
    return this.privatePostContractPrivateSubmitLeverage({ ...request, ...query });
  }

  override async setPositionMode(hedged: boolean, symbol?: Str, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    // The symbol is not used, so the request names no market.
    const request = { position_mode: hedged ? 'hedge_mode' : 'one_way_mode' };
    return this.privatePostContractPrivateSetPositionMode({ ...request, ...params });
  }

  override async fetchPositionMode(symbol?: Str, params: Dict = {}) {
    const response = await this.privateGetContractPrivateGetPositionMode(params);
    // Any value other than "hedge_mode", a missing one included, reads as not hedged.
    return { info: response, hedged: this.safeString(response.data, 'position_mode') === 'hedge_mode' };
  }

  override async fetchMyLiquidations(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchMyLiquidations', symbol);
    if (!market.swap) throw new NotSupported(`${this.id} fetchMyLiquidations() supports swap markets only`);
    const request = this.contractHistoryRequest('fetchMyLiquidations', market, since, params);
    const orders = this.safeRecords(await this.privateGetContractPrivateOrderHistory(request), 'data');
    // The history mixes all kinds of orders, so the choice is made here. The limit is applied
    // afterwards and thus counts liquidations, not orders; it is not handed to the request
    // builder.
    const liquidations = this.filterBy(orders, 'type', 'liquidate');
    return this.parseLiquidations(liquidations, market, this.startOfCaller(params, since), limit);
  }

  override parseLiquidation(raw: Dict, market?: Market): Liquidation {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    // Size and price are those of the executed deal, with the average price, and the time is that
    // of the last update.
    const liquidation = {
      info: raw,
      symbol: own.symbol,
      timestamp: this.safeInteger(raw, 'update_time'),
      contracts: this.safeString(raw, 'deal_size'),
      price: this.safeString(raw, 'deal_avg_price'),
    };
    // Passes the market found for the record, because the argument may be missing.
    return this.safeLiquidation(liquidation, own);
  }
}
