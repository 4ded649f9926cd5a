/*
 * Sets and reads leverage, lists positions and reads funding payments. Leverage crosses the border
 * to the exchange as a margin rate, so the same reciprocal serves the way out in the setter and
 * the way back in the position parser. Reading positions also leaves the account id in the
 * options, where a later order can find it.
 */
import { BadRequest } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, FundingHistoryEntry, Int, Market, Position, Str, Strings } from '../../base/records.ts';
import { ApexFunds } from './funds.ts';
import { COIN } from './tables.ts';

/**
 * Stands in for the leverage of a position whose record carries no margin rate.
 */
const USUAL_LEVERAGE = 20;

/** The exchange keeps a leverage as the rate of the initial margin: each is 1 divided by the other. */
const reciprocal = (value: Str): Str => Precise.stringDiv('1', value, 4);

/** Positions, their leverage, and the funding that they pay and receive. */
export class ApexPositions extends ApexFunds {
  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setLeverage', symbol, 'symbol');
    // The rate has four decimals: a leverage of 20 becomes 0.05 and 3 becomes 0.3333. A leverage
    // of 50000 would be 0.00002, which falls to 0 and is refused below, before any request.
    const initialMarginRate = reciprocal(this.numberToString(leverage));
    if (!Precise.stringGt(initialMarginRate, '0')) {
      throw new BadRequest(`${this.id} setLeverage() cannot set the leverage ${leverage}`);
    }
    await this.loadMarkets();
    // `params` come last, so a caller's `initialMarginRate` replaces the computed one.
    const request = { symbol: this.marketId(symbol), initialMarginRate, ...params };
    return this.safeDict(await this.privatePostV3SetInitialMarginRate(request), 'data', {});
  }

  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // Positions are part of the account's answer, and the same answer holds the account id; `??=`
    // leaves an id that is already stored untouched.
    const response = await this.privateGetV3Account(params);
    // The first order needs it, and must not wait for the answer beside a loop over positions.
    this.options.accountId ??= this.safeText(response.data, 'id');
    return this.parsePositions(this.safeList(response.data, 'positions'), symbols);
  }

  override parsePosition(raw: Dict, market?: Market): Position {
    // The rate may stand under either name. 0.05 gives 20; 0.3333 gives 3.0003, which the
    // conversion to an integer below brings back to 3.
    const ownLeverage = reciprocal(this.safeString2(raw, 'customInitialMarginRate', 'customImr'));
    return this.safePosition({
      id: this.safeString(raw, 'id'),
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      timestamp: this.safeInteger(raw, 'updatedTime'),
      side: this.safeStringLower(raw, 'side'),
      contracts: this.parseNumber(Precise.stringAbs(this.safeString(raw, 'size'))),
      entryPrice: this.safeNumber(raw, 'entryPrice'),
      leverage: ownLeverage === undefined ? USUAL_LEVERAGE : this.parseToInt(ownLeverage),
      info: raw,
    });
  }

  override async fetchFundingHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.privateGetV3Funding(this.historyRequest(market, since, limit, params));
    return this.parseIncomes(this.safeList(response.data, 'fundingValues'), market, since, limit);
  }

  override parseIncome(raw: Dict, market?: Market): FundingHistoryEntry {
    // The record names no currency, so the coin is fixed. The "contract" hint tells the symbol
    // lookup which kind of market the id belongs to.
    return this.withDatetimes({
      id: this.safeString(raw, 'id'),
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, undefined, 'contract'),
      code: COIN,
      timestamp: this.safeInteger(raw, 'fundingTime'),
      amount: this.safeNumber(raw, 'fundingValue'),
      rate: this.safeNumber(raw, 'rate'),
      info: raw,
    });
  }
}
