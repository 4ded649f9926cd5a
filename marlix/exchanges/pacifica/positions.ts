/*
 * Reads an account's positions, leverage and margin mode, and changes the last two. Both setting
 * reads go through `settingOf`, which pairs a market with its entry in the account settings;
 * without an entry they fall back to the market's limits or a default option. The own wallet's
 * settings are shared through `this.options.settings`, and both setters drop them once their
 * signed request has settled.
 */
import { Precise } from '../../base/precise.ts';
import type { Dict, Leverage, MarginMode, Market, Position, Str, Strings } from '../../base/records.ts';
import { PacificaFunds } from './funds.ts';

/** Positions, their leverage and their margin mode. */
export class PacificaPositions extends PacificaFunds {
  override async fetchPosition(symbol: string, params: Dict = {}) {
    const [position] = await this.fetchPositions([symbol], params);
    // Without a position in this market the result is an empty object, not undefined, so callers
    // must test a field of it.
    return position ?? ({} as Position);
  }

  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The request names no market: the account's positions come together, and `symbols` narrows
    // them only while they are parsed.
    const response = await this.publicGetPositions(this.accountRequest('fetchPositions', params));
    return this.parsePositions(this.safeRecords(response, 'data'), symbols);
  }

  override parsePosition(raw: Dict, market?: Market): Position {
    const margin = this.safeNumber(raw, 'margin');
    // The mode is read off the margin: 25 means isolated, while zero counts as absent and means
    // cross. `collateral` still reports that zero.
    const isolated = this.omitZero(margin) !== undefined;
    // A missing side stays missing instead of turning into short. The side alone carries the
    // direction, so the amount loses its sign: `-2` gives 2 contracts.
    const side = this.safeText(raw, 'side');
    return this.safePosition({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      timestamp: this.safeInteger(raw, 'created_at'),
      isolated,
      marginMode: isolated ? 'isolated' : 'cross',
      side: side && (side === 'bid' ? 'long' : 'short'),
      contracts: this.parseNumber(Precise.stringAbs(this.safeString(raw, 'amount'))),
      entryPrice: this.safeNumber(raw, 'entry_price'),
      collateral: margin,
    });
  }

  override async fetchLeverage(symbol: string, params: Dict = {}) {
    const [market, setting] = await this.settingOf('fetchLeverage', symbol, params);
    return setting
      ? this.parseLeverageFromSetting(market.symbol, setting)
      : this.parseLeverageFromMarket(market);
  }

  override async fetchMarginMode(symbol: string, params: Dict = {}): Promise<MarginMode> {
    const [market, setting] = await this.settingOf('fetchMarginMode', symbol, params);
    if (setting) return this.parseMarginModeFromSetting(market.symbol, setting);
    const marginMode = this.handleOption('fetchMarginMode', 'defaultMarginMode', 'cross');
    return { info: undefined, symbol: market.symbol, marginMode };
  }

  /** The own wallet's settings are kept; those of another account are asked for each time. */
  private async settingOf(
    methodName: string,
    symbol: string,
    params: Dict,
  ): Promise<[Market, Dict | undefined]> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = this.accountRequest(methodName, params);
    const isOwn = request.account === this.walletAddress;
    if (isOwn) await this.loadAccountSettings();
    // Settings of another account serve this call alone. Stored in the same option, they would
    // later be read as the own wallet's.
    const settings = isOwn
      ? this.handleOption(methodName, 'settings')
      : await this.fetchAccountSettings(request);
    // Undefined is no failure here: it tells the callers that this market has no setting of its
    // own and that their defaults apply.
    return [market, this.safeDict(settings, market.symbol)];
  }

  parseLeverageFromSetting(symbol: string, setting: Dict): Leverage {
    // One leverage holds for both directions: a setting of 10 is reported as 10 for long and for
    // short.
    const leverage = this.safeInteger(setting, 'leverage');
    return {
      ...this.parseMarginModeFromSetting(symbol, setting),
      longLeverage: leverage,
      shortLeverage: leverage,
    };
  }

  /** Until it is changed, the leverage is the highest that the market allows. */
  parseLeverageFromMarket(market: Market): Leverage {
    const leverage = this.safeInteger(market.limits.leverage, 'max');
    return {
      info: market,
      symbol: market.symbol,
      marginMode: this.handleOption('fetchLeverage', 'defaultMarginMode', 'cross'),
      longLeverage: leverage,
      shortLeverage: leverage,
    };
  }

  parseMarginModeFromSetting(symbol: string, setting: Dict): MarginMode {
    // A setting without the flag counts as cross.
    return { info: setting, symbol, marginMode: this.safeBool(setting, 'isolated') ? 'isolated' : 'cross' };
  }

  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setLeverage', symbol, 'symbol');
    await this.loadMarkets();
    const request = this.actionRequest(
      'update_leverage',
      { symbol: this.marketId(symbol), leverage },
      params,
    );
    // The kept settings go only after the request has settled; dropped earlier, a read made
    // meanwhile could store the old leverage again. `finally` passes the answer or the error on
    // unchanged.
    return this.privatePostAccountLeverage(request).finally(() => this.forgetSettings());
  }

  override async setMarginMode(marginMode: string, symbol?: Str, params: Dict = {}): Promise<Dict> {
    // Lowered before the check, so that `ISOLATED` is accepted and the comparison below still
    // holds.
    const mode = marginMode.toLowerCase();
    this.checkRequiredArgument('setMarginMode', symbol, 'symbol');
    this.checkRequiredArgument('setMarginMode', mode, 'marginMode', ['cross', 'isolated']);
    await this.loadMarkets();
    const fields = { symbol: this.marketId(symbol), is_isolated: mode === 'isolated' };
    const request = this.actionRequest('update_margin_mode', fields, params);
    return this.privatePostAccountMargin(request).finally(() => this.forgetSettings());
  }

  /** Also after a failure: the change may have been made although its answer was lost. */
  private forgetSettings(): void {
    delete this.options.settings;
  }
}
