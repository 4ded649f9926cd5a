/*
 * Reads an account's positions and changes their collateral and leverage. Rows from one private
 * call become position records in `parsePosition`. A change gathers an account id, a market id and
 * the new value into a request, which `transact` carries out under the name of the action. Markets
 * are loaded before symbols are turned into ids.
 */
import { Precise } from '../../base/precise.ts';
import type { Dict, MarginModification, Market, Position, Str, Strings } from '../../base/records.ts';
import { AftermathFunds } from './funds.ts';

/**
 * The rows are joined with a space, or `leverage` and `unrealizedPnl` would run together into one
 * unknown name.
 */
const positionNumbers = [
  'initialMargin initialMarginPercentage maintenanceMargin maintenanceMarginPercentage entryPrice notional leverage',
  'unrealizedPnl realizedPnl contractSize marginRatio liquidationPrice markPrice lastPrice collateral percentage',
  'stopLossPrice takeProfitPrice',
].join(' ');

/** Positions, with their collateral and leverage. */
export class AftermathPositions extends AftermathFunds {
  /**
   * Without a matching position the result is an empty record, not undefined.
   */
  override async fetchPosition(symbol: string, params: Dict = {}): Promise<Position> {
    const [position] = await this.fetchPositions([symbol], params);
    return position ?? ({} as Position);
  }

  /** Needs the parameter or option `accountNumber`. */
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const [accountNumber, query] = this.handleAccountNumberAndParams('fetchPositions', params);
    return this.parsePositions(await this.privatePostPositions({ accountNumber, ...query }), symbols);
  }

  /**
   * The raw fields are spread first, so the converted ones replace those of the same name. The
   * contract count loses its sign: `-3` becomes 3.
   */
  override parsePosition(raw: Dict, market?: Market): Position {
    return this.safePosition({
      ...raw,
      ...this.readFields(raw, positionNumbers, 'safeNumber'),
      contracts: this.parseNumber(Precise.stringAbs(this.safeString(raw, 'contracts'))),
      timestamp: this.safeInteger(raw, 'timestamp'),
      lastUpdateTimestamp: this.safeInteger(raw, 'lastUpdateTimestamp'),
      info: raw,
    });
  }

  override async addMargin(
    symbol: string,
    amount: number,
    params: Dict = {},
  ): Promise<Partial<MarginModification>> {
    return this.transact('Allocate', await this.marginRequest('addMargin', symbol, amount, params));
  }

  override async reduceMargin(
    symbol: string,
    amount: number,
    params: Dict = {},
  ): Promise<Partial<MarginModification>> {
    return this.transact('Deallocate', await this.marginRequest('reduceMargin', symbol, amount, params));
  }

  /**
   * Serves both directions. The amount is not negated for a reduction, since the action name given
   * to `transact` alone tells the two apart. It is cut to the precision of the market's settle
   * currency, then made numeric again.
   */
  private async marginRequest(
    methodName: string,
    symbol: string,
    amount: number,
    params: Dict,
  ): Promise<Dict> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const collateral = this.parseToNumeric(this.currencyToPrecision(market.settle!, amount));
    const [accountId] = this.handleAccountIdAndParams(methodName, params);
    return { accountId, chId: market.id, amount: collateral };
  }

  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    // The signature leaves the symbol optional, but the request needs a market id, so it is
    // checked before anything is loaded.
    this.checkRequiredArgument('setLeverage', symbol, 'symbol');
    await this.loadMarkets();
    const [accountId] = this.handleAccountIdAndParams('setLeverage', params);
    return this.transact('SetLeverage', { accountId, chId: this.marketId(symbol), leverage });
  }
}
