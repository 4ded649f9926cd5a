/*
 * Reads and closes positions, and reads or sets leverage, margin mode and position mode through
 * the private account and trade endpoints. Methods that need market ids or records await
 * `loadMarkets` first, and where a request is built the caller's params are spread last, so they
 * can replace its fields. Most answers go through a parse method to become a common record, while
 * the setters of leverage and position mode and `closePosition` hand back the exchange's own data.
 * Open positions and those of the history share `parsePosition`, which therefore has to cope with
 * both shapes. The class keeps no state of its own.
 */
import { BadRequest } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  ADLRank,
  Dict,
  Int,
  Leverage,
  MarginMode,
  Market,
  Order,
  OrderSide,
  Position,
  PositionMode,
  Str,
  Strings,
} from '../../base/records.ts';
import { positionMargins } from '../../protocols/records/positionMargins.ts';
import { BlofinOrders } from './orders.ts';

/**
 * Gives the side of a closed position from `raw.side`: a row with "buy" was a long, one with
 * "sell" a short. Open positions take their side from the sign of their size instead.
 */
const closedSides = { buy: 'long', sell: 'short' };

/** Positions, leverage, and the modes of margin and positions, which hold for the whole account. */
export class BlofinPositions extends BlofinOrders {
  override async fetchPosition(symbol: string, params: Dict = {}): Promise<Position> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.privateGetAccountPositions({ instId: market.id, ...params });
    // The first row is taken and further ones are ignored. An empty list gives undefined in spite
    // of the return type, so callers have to allow for that.
    const [raw] = this.safeRecords(response, 'data');
    return (raw && this.parsePosition(raw, market))!;
  }

  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The request names no markets, so the choice by symbols is made while the answer is parsed.
    const wanted = this.marketSymbols(symbols);
    const response = await this.privateGetAccountPositions(params);
    return this.parsePositions(response.data, wanted);
  }

  override async fetchPositionsHistory(symbols?: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // `since` goes out under the exchange's name `begin`, while the end of the range is taken from
    // the caller's params and goes out as `end`.
    const terms = { instId: this.soleMarketId(symbols), limit, begin: since };
    const [request, query] = this.handleUntilOption('end', terms, params);
    const response = await this.privateGetAccountPositionsHistory({ ...request, ...query });
    // `since` and `limit` are applied once more to the parsed rows, so the result keeps to them
    // even if the exchange sends more.
    return this.filterBySinceLimit(this.parsePositions(response.data, symbols, query), since, limit);
  }

  override parsePosition(raw: Dict, given?: Market): Position {
    const market = this.safeMarket(this.safeString(raw, 'instId'), given);
    // An undefined `openSize` marks a closed position for the lines below: the size then comes
    // from `closePositions` and the side from `closedSides`.
    const [openSide, openSize] = this.positionSideAndSize(this.safeString(raw, 'positions'));
    // A closed position has its size without a sign.
    const contracts = openSize ?? this.safeString(raw, 'closePositions');
    const netSide = openSize === undefined ? this.safeString(closedSides, raw.side) : openSide;
    // In net mode this text is "net" and tells no direction, so `netSide` is used. Any other value
    // is taken as the side itself and marks the position as hedged.
    const side = this.safeString(raw, 'positionSide');
    const markPrice = this.safeText(raw, 'markPrice');
    // Contracts times contract size: 10 contracts of 0.001 make 0.01. The sums run on strings,
    // which avoids the rounding of binary floats.
    const size = Precise.stringMul(contracts, this.numberToString(market.contractSize));
    // For an inverse contract the value in coin is size over mark price: 100 contracts of 10 at
    // 50000 give 1000 / 50000 = 0.02. Otherwise the exchange's `notionalUsd` is preferred, and
    // size times mark price, such as 0.01 * 60000 = 600, stands in where it is absent.
    const notional = market.inverse
      ? Precise.stringDiv(size, markPrice)
      : (this.safeText(raw, 'notionalUsd') ?? Precise.stringMul(size, markPrice));
    const marginMode = this.safeString(raw, 'marginMode');
    // The profit ratio is turned into a percentage, so 0.05 becomes 5. The result of
    // `positionMargins` is spread last and would win over a field of the same name above it; it
    // gets amounts as text, not as numbers.
    return this.safePosition({
      info: raw,
      symbol: market.symbol,
      timestamp: this.safeInteger(raw, 'updateTime'),
      side: side === 'net' ? netSide : side,
      hedged: side !== 'net',
      contracts: this.parseNumber(contracts),
      contractSize: market.contractSize,
      notional: this.parseNumber(notional),
      markPrice: this.parseNumber(markPrice),
      entryPrice: this.safeNumber2(raw, 'averagePrice', 'openAveragePrice'),
      exitPrice: this.safeNumber(raw, 'closeAveragePrice'),
      liquidationPrice: this.safeNumber(raw, 'liquidationPrice'),
      unrealizedPnl: this.safeNumber(raw, 'unrealizedPnl'),
      realizedPnl: this.safeNumber(raw, 'realizedPnl'),
      percentage: this.parseNumber(Precise.stringMul(this.safeText(raw, 'unrealizedPnlRatio'), '100')),
      leverage: this.safeNumber(raw, 'leverage'),
      marginMode,
      ...positionMargins(this, {
        isCross: marginMode === 'cross',
        notional,
        leverage: this.safeText(raw, 'leverage'),
        unrealizedPnl: this.safeText(raw, 'unrealizedPnl'),
        crossMargin: this.safeText(raw, 'initialMargin'),
        isolatedMargin: this.safeText(raw, 'margin'),
        maintenanceMargin: this.safeText(raw, 'maintenanceMargin'),
      }),
    });
  }

  /** Gives the exchange's answer in its own form. `side` is not used. */
  override async closePosition(symbol: string, side?: OrderSide, params: Dict = {}): Promise<Order> {
    await this.loadMarkets();
    // "cross" is the mode handed in as the default, for callers whose params name none.
    const [marginMode, query] = this.handleMarginModeAndParams('closePosition', params, 'cross');
    const response = await this.privatePostTradeClosePosition({
      instId: this.marketId(symbol),
      marginMode,
      ...query,
    });
    // This stands before the data is read, so that an answer whose code is not "0" is not returned
    // as if the position had been closed.
    this.requireOrderProof(this.safeString(response, 'code') === '0', 'closePosition');
    return this.recordOf(response.data) as Order;
  }

  override async fetchPositionsADLRank(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols, undefined, true, true, true);
    const response = await this.privateGetAccountPositions(params);
    return this.parseADLRanks(response.data, wanted);
  }

  override parseADLRank(raw: Dict, market?: Market): ADLRank {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'instId'), market, undefined, 'contract'),
      rank: this.safeInteger(raw, 'adl'),
      timestamp: this.safeIntegerOmitZero(raw, 'createTime'),
    });
  }

  override async fetchLeverage(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [marginMode, query] = this.checkedMarginMode('fetchLeverage', params);
    const response = await this.privateGetAccountLeverageInfo({ instId: market.id, marginMode, ...query });
    return this.parseLeverage(this.recordOf(response.data), market);
  }

  override async fetchLeverages(symbols?: Strings, params: Dict = {}) {
    // Checked before the markets are loaded, so a call without symbols fails without any request.
    this.checkRequiredArgument('fetchLeverages', symbols, 'symbols');
    await this.loadMarkets();
    const [marginMode, query] = this.checkedMarginMode('fetchLeverages', params);
    const wanted = this.marketSymbols(symbols);
    // One request serves several markets: the ids "A" and "B" go out as "A,B".
    const request = { instId: this.marketIds(wanted).join(','), marginMode };
    const response = await this.privateGetAccountBatchLeverageInfo({ ...request, ...query });
    return this.parseLeverages(response.data, wanted, 'instId');
  }

  override parseLeverage(raw: Dict, market?: Market): Leverage {
    // The exchange gives one figure per row, which is reported for both the long and the short
    // side.
    const leverage = this.safeInteger(raw, 'leverage');
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'instId'), market),
      marginMode: this.safeStringLower(raw, 'marginMode'),
      longLeverage: leverage,
      shortLeverage: leverage,
    });
  }

  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setLeverage', symbol, 'symbol');
    // Both ends are allowed: 1 and 125 pass, 0.5 and 126 are refused. This happens before any
    // request is made.
    if (leverage < 1 || leverage > 125) {
      throw new BadRequest(`${this.id} setLeverage() leverage should be between 1 and 125`);
    }
    await this.loadMarkets();
    const [marginMode, query] = this.checkedMarginMode('setLeverage', params);
    return this.privatePostAccountSetLeverage({
      leverage,
      marginMode,
      instId: this.marketId(symbol),
      ...query,
    });
  }

  override async fetchMarginMode(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    // The market only labels the result with its symbol; the request does not carry it.
    const market = this.market(symbol);
    const response = await this.privateGetAccountMarginMode(params);
    return this.parseMarginMode(this.recordOf(response.data), market);
  }

  /** Holds for all markets, whatever the symbol. */
  override async setMarginMode(marginMode: string, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setMarginMode', marginMode, 'marginMode', ['cross', 'isolated']);
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.privatePostAccountSetMarginMode({ marginMode, ...params });
    return this.parseMarginMode(this.recordOf(response.data), market);
  }

  override parseMarginMode(raw: Dict, market?: Market): MarginMode {
    // No market id is read from the answer, so the symbol rests on the market that was passed in,
    // if there was one.
    return {
      info: raw,
      symbol: this.safeSymbol(undefined, market),
      marginMode: this.safeText(raw, 'marginMode'),
    };
  }

  override async fetchPositionMode(symbol?: Str, params: Dict = {}): Promise<PositionMode> {
    const response = await this.privateGetAccountPositionMode(params);
    const info = this.recordOf(response.data);
    // Any mode other than "long_short_mode" is reported as not hedged.
    return { info, hedged: info.positionMode === 'long_short_mode' };
  }

  override async setPositionMode(hedged: boolean, symbol?: Str, params: Dict = {}): Promise<Dict> {
    // The same two-way split as in `fetchPositionMode`: true asks for separate long and short
    // positions, false for one net position per market.
    const positionMode = hedged ? 'long_short_mode' : 'net_mode';
    return this.privatePostAccountSetPositionMode({ positionMode, ...params });
  }
}
