import { NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Leverage, LeverageTier, Market, Position, Str, Strings } from '../../base/records.ts';
import { KrakenfuturesFunds } from './funds.ts';

/** Positions and their leverage. */
export class KrakenfuturesPositions extends KrakenfuturesFunds {
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    return this.parsePositions(await this.privateGetOpenpositions(), symbols);
  }

  /** Takes the whole answer. */
  override parsePositions(response: Dict | undefined, symbols?: Strings, params: Dict = {}): Position[] {
    return super.parsePositions(this.safeRecords(response, 'openPositions'), symbols, params);
  }

  override parsePosition(raw: Dict, market?: Market): Position {
    const leverage = this.safeNumber(raw, 'maxFixedLeverage');
    const marginMode = leverage === undefined ? 'cross' : 'isolated';
    return this.safePosition({
      symbol: this.marketOf(this.safeString(raw, 'symbol'), market).symbol,
      timestamp: this.timeOf(raw, 'fillTime'),
      datetime: this.safeString(raw, 'fillTime'),
      side: this.safeString(raw, 'side'),
      contracts: this.safeNumber(raw, 'size'),
      entryPrice: this.safeNumber(raw, 'price'),
      leverage,
      marginMode,
      marginType: marginMode,
      info: raw,
    });
  }

  override async fetchLeverageTiers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.publicGetInstruments(params);
    return this.parseLeverageTiers(this.safeRecords(response, 'instruments'), symbols, 'symbol');
  }

  override parseMarketLeverageTiers(raw: Dict, market?: Market): LeverageTier[] {
    const own = this.marketOf(this.safeString(raw, 'symbol'), market);
    const startOf = (level: Dict | undefined) => this.safeNumber2(level, 'numNonContractUnits', 'contracts');
    return this.safeRecords(raw, 'marginLevels').map((level, index, levels) => ({
      tier: index + 1,
      symbol: own.symbol,
      currency: own.quote,
      minNotional: startOf(level),
      maxNotional: startOf(levels[index + 1]),
      maintenanceMarginRate: this.safeNumber(level, 'maintenanceMargin'),
      maxLeverage: this.parseNumber(Precise.stringDiv('1', this.safeString(level, 'initialMargin'))),
      info: level,
    }));
  }

  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setLeverage', symbol, 'symbol');
    const [marginMode] = this.handleMarginModeAndParams('setLeverage', params);
    if (marginMode === 'cross') {
      throw new NotSupported(
        `${this.id} setLeverage() would make the margin isolated: there is no leverage for cross margin`,
      );
    }
    await this.loadMarkets();
    const request = { maxLeverage: leverage, symbol: this.marketId(symbol).toUpperCase() };
    return this.privatePutLeveragepreferences({ ...request, ...params });
  }

  override async fetchLeverages(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetLeveragepreferences(params);
    return this.parseLeverages(this.safeRecords(response, 'leveragePreferences'), symbols, 'symbol');
  }

  override async fetchLeverage(symbol: string, params: Dict = {}) {
    const market = await this.requiredMarket('fetchLeverage', symbol);
    const response = await this.privateGetLeveragepreferences({ symbol: market.id.toUpperCase(), ...params });
    // It lists every leverage that was ever set.
    const preference = this.safeRecords(response, 'leveragePreferences').find(
      (raw) => this.marketOf(this.safeString(raw, 'symbol'), market).symbol === market.symbol,
    );
    return this.parseLeverage(preference ?? {}, market);
  }

  override parseLeverage(raw: Dict, market?: Market): Leverage {
    const leverage = this.safeInteger(raw, 'maxLeverage');
    return {
      symbol: this.marketOf(this.safeString(raw, 'symbol'), market).symbol,
      marginMode: undefined,
      longLeverage: leverage,
      shortLeverage: leverage,
      info: raw,
    };
  }
}
