/*
 * Reads swap positions, leverage and the leverage tiers of contracts, and sets leverage. The list
 * form of the position query accepts exactly one symbol and hands it to the single-symbol method,
 * which makes the request. Reading and setting leverage share one parser, so both return the same
 * shape. The tiers come from the public exchange information and not from the account.
 */
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Leverage, LeverageTier, Market, Position, Str, Strings } from '../../base/records.ts';
import { positionTerms } from '../../protocols/toobit/records.ts';
import { HashkeyFunds } from './funds.ts';

/** Positions and their leverage. */
export class HashkeyPositions extends HashkeyFunds {
  /** The exchange tells them for one symbol at a time. */
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    if (!symbols) {
      throw new ArgumentsRequired(
        `${this.id} fetchPositions() requires a symbol argument with one single market symbol`,
      );
    }
    // An empty list ends up here too, so it raises NotSupported, whereas a missing list raises
    // ArgumentsRequired above.
    if (symbols.length !== 1) {
      throw new NotSupported(
        `${this.id} fetchPositions() is supported for a symbol argument with one single market symbol only`,
      );
    }
    // The method name travels with the parameters so that an error names the method the caller
    // used.
    return this.fetchPositionsForSymbol(symbols[0]!, { methodName: 'fetchPositions', ...params });
  }

  override async fetchPositionsForSymbol(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Takes the name out again, so it is not sent to the exchange. A direct call without one
    // reports itself as fetchPosition.
    const { methodName = 'fetchPosition', ...query } = params;
    if (!market.swap) throw new NotSupported(`${this.id} ${methodName}() supports swap markets only`);
    const response = await this.privateGetApiV1FuturesPositions({ symbol: market.id, ...query });
    return this.parsePositions(response, [symbol]);
  }

  /**
   * Margin mode and hedging are fixed values here, not read from the record. A liquidation price
   * of zero is treated as absent.
   */
  override parsePosition(raw: Dict, market?: Market): Position {
    return this.safePosition({
      ...positionTerms(this, raw, market),
      liquidationPrice: this.safeNumberOmitZero(raw, 'liquidationPrice'),
      maintenanceMargin: this.safeNumber(raw, 'minMargin'),
      marginMode: 'cross',
      hedged: true,
    });
  }

  override async fetchLeverage(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.privateGetApiV1FuturesLeverage({ symbol: market.id, ...params });
    // This answer goes through `recordOf` first, while setLeverage hands its response to the
    // parser as it comes.
    return this.parseLeverage(this.recordOf(response), market);
  }

  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Leverage> {
    const market = await this.requiredMarket('setLeverage', symbol);
    const response = await this.privatePostApiV1FuturesLeverage({ leverage, symbol: market.id, ...params });
    return this.parseLeverage(response, market);
  }

  /**
   * The record holds a single leverage, which is reported for both long and short. The symbol
   * comes from the market passed in, not from the record, so callers must supply it.
   */
  override parseLeverage(raw: Dict, market?: Market): Leverage {
    const leverage = this.safeNumber(raw, 'leverage');
    return this.withDatetimes({
      symbol: this.safeSymbol(undefined, market),
      marginMode: this.safeStringLower(raw, 'marginType'),
      longLeverage: leverage,
      shortLeverage: leverage,
      info: raw,
    });
  }

  override async fetchLeverageTiers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.publicGetApiV1ExchangeInfo(params);
    return this.parseLeverageTiers(this.safeRecords(response, 'contracts'), symbols, 'symbol');
  }

  /**
   * Tiers are numbered from 1 in the order received. The highest leverage is the inverse of the
   * initial margin rate: a rate of 0.05 gives 1 / 0.05 = 20. The lower bound is left undefined,
   * and `quantity` serves as the upper one.
   */
  override parseMarketLeverageTiers(raw: Dict, market?: Market): LeverageTier[] {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    return this.safeRecords(raw, 'riskLimits').map((tier, index) => ({
      tier: index + 1,
      symbol: own.symbol,
      currency: own.settle,
      minNotional: undefined,
      maxNotional: this.safeNumber(tier, 'quantity'),
      maintenanceMarginRate: this.safeNumber(tier, 'maintMargin'),
      maxLeverage: this.parseNumber(Precise.stringDiv('1', this.safeString(tier, 'initialMargin'))),
      info: tier,
    }));
  }
}
