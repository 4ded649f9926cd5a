/*
 * Reads open positions from Deepcoin's account endpoint, closes them and sets their leverage. Each
 * call to the exchange loads the markets first, since symbols have to become instrument ids. The
 * reader for one symbol goes through the general one, which filters the parsed rows by the wanted
 * symbols. Closing and leverage check their arguments and throw before the request that would
 * change something on the account.
 */
import { BadRequest, NotSupported } from '../../base/errors.ts';
import type { Dict, Market, OrderSide, Position, Str, Strings } from '../../base/records.ts';
import { DeepcoinFunds } from './funds.ts';

/** Positions and their leverage. */
export class DeepcoinPositions extends DeepcoinFunds {
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols, undefined, true, true);
    const market = this.getMarketFromSymbols(wanted);
    // The market found from the wanted symbols helps to settle `instType`, with 'swap' as the
    // fallback. What is left in `query` is spread last and can replace a field.
    const [instType, query] = this.instrumentTypeAndParams('fetchPositions', market, params, 'swap');
    const response = await this.privateGetDeepcoinAccountPositions({ instType, ...query });
    return this.parsePositions(this.safeRecords(response, 'data'), wanted);
  }

  override async fetchPositionsForSymbol(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    // The id narrows the request, and the list of one symbol narrows the parsed answer. An
    // `instId` given by the caller comes later in the spread and wins.
    return this.fetchPositions([symbol], { instId: this.marketId(symbol), ...params });
  }

  override parsePosition(raw: Dict, market?: Market): Position {
    return this.safePosition({
      info: raw,
      id: this.safeString(raw, 'posId'),
      symbol: this.safeSymbol(this.safeString(raw, 'instId'), market),
      timestamp: this.safeInteger(raw, 'cTime'),
      lastUpdateTimestamp: this.safeInteger(raw, 'uTime'),
      contracts: this.safeNumber(raw, 'pos'),
      side: this.safeString(raw, 'posSide'),
      leverage: this.safeNumberOmitZero(raw, 'lever'),
      entryPrice: this.safeNumber(raw, 'avgPx'),
      liquidationPrice: this.safeNumber(raw, 'liqPx'),
      marginMode: this.safeString(raw, 'mgnMode'),
      maintenanceMargin: this.safeNumber(raw, 'useMargin'),
      hedged: true,
    });
  }

  /** Closes both sides of the market, or the positions in the parameter `positionId` or `positionIds`. */
  override async closePosition(symbol: string, side?: OrderSide, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const { positionId, positionIds, ...rest } = params;
    // A defined `positionId` wins over `positionIds` and becomes a list of one: 'a1' gives ['a1'].
    // With neither, `ids` stays undefined and the batch endpoint below is chosen.
    const ids = this.valueIsDefined(positionId) ? [positionId] : positionIds;
    // Together with ids a side is let through but not sent, because the ids already settle which
    // positions close.
    if (side && !ids) {
      throw new NotSupported(
        `${this.id} closePosition() does not support a side: it would close both. Name the position by the parameter positionId`,
      );
    }
    const request = {
      instId: market.id,
      productGroup: this.getProductGroupFromMarket(market),
      positionIds: ids,
      ...rest,
    };
    const response = ids
      ? await this.privatePostDeepcoinTradeClosePositionByIds(request)
      : await this.privatePostDeepcoinTradeBatchClosePosition(request);
    this.requireOrderProof(this.safeString(response, 'code') === '0', 'closePosition');
    return this.safeOrder({ info: response.data, symbol: market.symbol }, market);
  }

  /** Parameters: `marginMode` ("cross", "isolated") and `mrgPosition` ("merge", "split"). */
  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setLeverage', symbol, 'symbol');
    // A leverage of 0.5 is refused here, before the markets are loaded, while 1 passes.
    if (leverage < 1) throw new BadRequest(`${this.id} setLeverage() leverage should be minimum 1`);
    await this.loadMarkets();
    const [mgnMode, others] = this.handleMarginModeAndParams('setLeverage', params, 'cross');
    if (mgnMode !== 'cross' && mgnMode !== 'isolated') {
      throw new BadRequest(
        `${this.id} setLeverage() requires a marginMode parameter that must be either cross or isolated`,
      );
    }
    // Each setting is taken out of the parameters in turn, with 'cross' and 'merge' as fallbacks,
    // and only the remainder goes out as extra fields.
    const [mrgPosition, query] = this.handleOptionAndParams(others, 'setLeverage', 'mrgPosition', 'merge');
    if (mrgPosition !== 'merge' && mrgPosition !== 'split') {
      throw new BadRequest(`${this.id} setLeverage() mrgPosition parameter must be either merge or split`);
    }
    const request = { lever: leverage, mgnMode, instId: this.marketId(symbol), mrgPosition };
    return this.privatePostDeepcoinAccountSetLeverage({ ...request, ...query });
  }
}
