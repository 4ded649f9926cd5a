/*
 * Reads BitMEX positions and what can be derived from them, and sends changes of leverage and
 * margin mode. Positions and ADL ranks come from the same private request, parsed in two ways.
 * Leverages take a longer path: fetchPositions runs first, and its finished records, not the raw
 * ones, go to parseLeverage. Both setters check their arguments before markets are loaded, then
 * refuse a market that is no contract before anything is posted.
 */
import { BadRequest, BadSymbol } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { ADLRank, Dict, Leverage, Market, Position, Str, Strings } from '../../base/records.ts';
import { BitmexFunds } from './funds.ts';

/** Positions, their leverage and their margin mode. */
export class BitmexPositions extends BitmexFunds {
  /**
   * The symbols are not part of the request; they go to parsePositions together with the whole
   * answer.
   */
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    return this.parsePositions(await this.privateGetPosition(params), symbols);
  }

  override parsePosition(raw: Dict, market?: Market): Position {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    const moneyOf = (key: string) => this.parseNumber(this.safeRealAmount(raw, key, own.settle));
    // Takes the first of the keys that has a value and drops its sign, as the direction is told by
    // `side`: a currentQty of -300 gives 300 contracts.
    const sizeOf = (...keys: string[]) => this.parseNumber(Precise.stringAbs(this.safeStringN(raw, keys)));
    // The sign of homeNotional decides the side: "-0.5" is short, "0.5" is long. Without the field
    // no side is claimed.
    const homeNotional = this.safeText(raw, 'homeNotional');
    return this.safePosition({
      info: raw,
      id: this.safeString(raw, 'account'),
      symbol: own.symbol,
      timestamp: this.parse8601(raw.timestamp),
      datetime: this.safeString(raw, 'timestamp'),
      side: homeNotional && (homeNotional.startsWith('-') ? 'short' : 'long'),
      contracts: sizeOf('currentQty'),
      contractSize: own.contractSize,
      entryPrice: this.safeNumber(raw, 'avgEntryPrice'),
      markPrice: this.safeNumber(raw, 'markPrice'),
      notional: sizeOf('foreignNotional', 'homeNotional'),
      leverage: this.safeNumber(raw, 'leverage'),
      initialMargin: moneyOf('initMargin'),
      initialMarginPercentage: this.safeNumber(raw, 'initMarginReq'),
      maintenanceMargin: moneyOf('maintMargin'),
      maintenanceMarginPercentage: this.safeNumber(raw, 'maintMarginReq'),
      unrealizedPnl: moneyOf('unrealisedPnl'),
      liquidationPrice: this.safeNumber(raw, 'liquidationPrice'),
      marginMode: raw.crossMargin === true ? 'cross' : 'isolated',
      percentage: this.safeNumber(raw, 'unrealisedPnlPcnt'),
    });
  }

  override async fetchLeverages(symbols?: Strings, params: Dict = {}) {
    // No symbols are passed on here, since fetchPositions has already been given them.
    return this.parseLeverages(await this.fetchPositions(symbols, params), undefined, 'symbol');
  }

  /** Reads a finished position. */
  override parseLeverage(position: Dict, market?: Market): Leverage {
    // A position carries one leverage figure, so the long and the short side both report it.
    const leverage = this.safeNumber(position, 'leverage');
    return {
      info: position,
      symbol: this.safeSymbol(this.safeString(position, 'symbol'), market),
      marginMode: this.safeStringLower(position, 'marginMode'),
      longLeverage: leverage,
      shortLeverage: leverage,
    };
  }

  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setLeverage', symbol, 'symbol');
    // Written as a negation so that NaN, which fails both comparisons, is refused too. Both bounds
    // are themselves allowed.
    if (!(leverage >= 0.01 && leverage <= 100)) {
      throw new BadRequest(`${this.id} leverage should be between 0.01 and 100`);
    }
    await this.loadMarkets();
    const market = this.market(symbol);
    if (!market.contract)
      throw new BadSymbol(`${this.id} setLeverage() supports future and swap contracts only`);
    // The caller's parameters come last, so one of the same name replaces the value set here.
    return this.privatePostPositionLeverage({ symbol: market.id, leverage, ...params });
  }

  override async setMarginMode(marginMode: string, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setMarginMode', symbol, 'symbol');
    // Lowered before the check, so "Cross" is accepted as well as "cross".
    const mode = marginMode.toLowerCase();
    if (mode !== 'isolated' && mode !== 'cross') {
      throw new BadRequest(`${this.id} setMarginMode() marginMode argument should be isolated or cross`);
    }
    await this.loadMarkets();
    const market = this.market(symbol);
    if (!market.contract)
      throw new BadSymbol(`${this.id} setMarginMode() supports swap and future contracts only`);
    // One endpoint serves both modes: "isolated" sends `enabled` as true, "cross" as false.
    return this.privatePostPositionIsolate({ symbol: market.id, enabled: mode === 'isolated', ...params });
  }

  override async fetchPositionsADLRank(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols, undefined, true, true, true);
    return this.parseADLRanks(await this.privateGetPosition(params), wanted);
  }

  override parseADLRank(raw: Dict, market?: Market): ADLRank {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, undefined, 'contract'),
      rank: this.safeInteger(raw, 'deleveragePercentile'),
      timestamp: this.parse8601(raw.timestamp),
      datetime: this.safeString(raw, 'timestamp'),
    });
  }
}
