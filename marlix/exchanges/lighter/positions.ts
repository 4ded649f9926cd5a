/*
 * Reads positions from the account details and changes their leverage, margin mode and margin.
 * setLeverage and setMarginMode each demand the value that the other one sets, and both end in
 * modifyLeverageAndMarginMode, since one transaction carries the two. addMargin and reduceMargin
 * differ in the direction they hand to setMargin. The changes go through transact, which resolves
 * the key and account, loads the signer, takes a nonce and then has the completed request signed
 * by the given callback.
 */
import { ArgumentsRequired, BadRequest } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, MarginModification, Market, Position, Str, Strings } from '../../base/records.ts';
import { LighterFunds } from './funds.ts';

/** In the order of their codes. */
const marginModes = ['cross', 'isolated'];

/** Positions and their margin. Leverage and margin mode are set together. */
export class LighterPositions extends LighterFunds {
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    // The reply is a list of accounts with positions in each, so they are flattened into one list
    // before parsing.
    const accounts = this.listOf(await this.fetchAccountDetails('fetchPositions', params), 'accounts');
    return this.parsePositions(
      accounts.flatMap((account) => this.safeRecords(account, 'positions')),
      symbols,
    );
  }

  override async fetchPosition(symbol: string, params: Dict = {}) {
    this.checkRequiredArgument('fetchPosition', symbol, 'symbol');
    // Without a match the result is an empty object, not undefined, whatever its type says: test a
    // field such as symbol before relying on it.
    const [position = {} as Position] = await this.fetchPositions([symbol], params);
    return position;
  }

  override parsePosition(raw: Dict, market?: Market): Position {
    const sign = this.safeInteger(raw, 'sign');
    // The code is a position in marginModes. An unknown mode stays undefined in marginMode, while
    // isolated is false then.
    const modeCode = this.safeInteger(raw, 'margin_mode');
    const marginMode = modeCode === undefined ? undefined : modeCode === 0 ? 'cross' : 'isolated';
    // In percent here, but in ten-thousandths when it is set.
    const fraction = this.safeString(raw, 'initial_margin_fraction');
    // Leverage is the inverse of the margin fraction: 5 percent gives 100 / 5 = 20. A fraction of
    // 0 leaves it undefined instead of dividing by zero. The size is made absolute, so the
    // direction of a position is told by side alone.
    return this.safePosition({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'market_id'), market),
      side: sign === undefined ? undefined : sign === 1 ? 'long' : 'short',
      marginMode,
      isolated: marginMode === 'isolated',
      leverage: Precise.stringGt(fraction, '0')
        ? this.parseNumber(Precise.stringDiv('100', fraction))
        : undefined,
      contracts: this.parseNumber(Precise.stringAbs(this.safeString(raw, 'position'))),
      entryPrice: this.safeNumber(raw, 'avg_entry_price'),
      notional: this.safeNumber(raw, 'position_value'),
      collateral: this.safeNumber(raw, 'allocated_margin'),
      unrealizedPnl: this.safeNumber(raw, 'unrealized_pnl'),
      liquidationPrice: this.safeNumber(raw, 'liquidation_price'),
    });
  }

  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setLeverage', symbol, 'symbol');
    // The mode may come from the parameters or an option. It is required, because the transaction
    // would set some mode in any case and the current one is not looked up here.
    const [marginMode, query] = this.handleOptionAndParams2(
      params,
      'setLeverage',
      'marginMode',
      'margin_mode',
    );
    if (marginMode === undefined)
      throw new ArgumentsRequired(`${this.id} setLeverage() requires an marginMode parameter`);
    return this.modifyLeverageAndMarginMode(leverage, marginMode, symbol, query);
  }

  override async setMarginMode(marginMode: string, symbol?: Str, params: Dict = {}): Promise<Dict> {
    // The leverage named here is applied along with the mode; the position's present leverage is
    // not read or kept.
    const [leverage, query] = this.handleOptionAndParams(params, 'setMarginMode', 'leverage');
    if (leverage === undefined)
      throw new ArgumentsRequired(`${this.id} setMarginMode() requires an leverage parameter`);
    return this.modifyLeverageAndMarginMode(leverage, marginMode, symbol, query);
  }

  async modifyLeverageAndMarginMode(
    leverage: number,
    marginMode: string,
    symbol?: Str,
    params: Dict = {},
  ): Promise<Dict> {
    // The match is exact, so "Cross" is refused. Without this check, indexOf() below would turn an
    // unknown mode into -1.
    if (!marginModes.includes(marginMode)) {
      throw new BadRequest(
        `${this.id} modifyLeverageAndMarginMode() requires a marginMode parameter that must be either cross or isolated`,
      );
    }
    this.checkRequiredArgument('modifyLeverageAndMarginMode', symbol, 'symbol');
    await this.loadMarkets();
    // The fraction is in ten-thousandths: leverage 20 gives 500, which is the 5 percent that
    // parsePosition turns back into 20. The rest is cut off, so leverage 3 gives 3333 and the
    // result is a trace above 3.
    const fields = {
      market_index: this.wholeNumber(this.marketId(symbol)),
      initial_margin_fraction: this.wholeNumber(Math.trunc(10000 / leverage)),
      margin_mode: marginModes.indexOf(marginMode),
    };
    // A leftover parameter named like one of the fields replaces it, as transact spreads the
    // parameters after them.
    return this.transact('modifyLeverageAndMarginMode', fields, params, (signer, request) =>
      this.lighterSignUpdateLeverage(signer, request),
    );
  }

  override async addMargin(symbol: string, amount: number, params: Dict = {}) {
    // The direction travels as a parameter, and setMargin takes it out again before the request is
    // put together.
    return this.setMargin(symbol, amount, { direction: 1, ...params });
  }

  override async reduceMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.setMargin(symbol, amount, { direction: 0, ...params });
  }

  /** Changes the margin by the amount, not to it: the parameter `direction` is 1 to add and 0 to remove. */
  override async setMargin(symbol: string, amount: number, params: Dict = {}) {
    const [direction, query] = this.handleParamInteger(params, 'direction');
    // Compared with both values because 0 is a valid direction: a test for truthiness would refuse
    // every removal. A missing direction ends here too.
    if (direction !== 0 && direction !== 1) {
      throw new ArgumentsRequired(
        `${this.id} setMargin() requires a direction parameter either 1 (increase margin) or 0 (decrease margin)`,
      );
    }
    const market = await this.requiredMarket('setMargin', symbol);
    const fields = {
      market_index: this.wholeNumber(market.id),
      usdc_amount: this.unitsOf('setMargin', 'USDC', amount),
      direction,
    };
    const response = await this.transact('setMargin', fields, query, (signer, request) =>
      this.lighterSignUpdateMargin(signer, request),
    );
    // Must precede the parsing, which fills in symbol and code whatever the reply says.
    this.requireProof('setMargin', this.isAccepted(response));
    return this.parseMarginModification(response, market);
  }

  /**
   * The reply is read for its time alone, which is already in milliseconds. The symbol comes from
   * the market passed in, and amount and direction are not repeated in the result.
   */
  override parseMarginModification(raw: Dict, market?: Market): MarginModification {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(undefined, market),
      code: 'USDC',
      timestamp: this.safeInteger(raw, 'predicted_execution_time_ms'),
    });
  }
}
