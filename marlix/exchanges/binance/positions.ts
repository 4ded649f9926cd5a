/*
 * Fetches open futures and options positions, and the leverage tiers of futures. A call for
 * positions first settles on a method; both futures methods then share one path that checks the
 * symbols, finds the account, makes sure of the leverage brackets, and sends the request to the
 * endpoint that a table holds for that account. The brackets live in `options.leverageBrackets`,
 * one map by symbol for both sides, and are in place before a futures response is parsed. Options
 * skip the account tables and the brackets. At the end, each list of positions is narrowed to the
 * wanted symbols.
 */
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, LeverageTier, Market, Position, Strings } from '../../base/records.ts';
import {
  accountEntries,
  parseAccountEntry,
  parseLeverageBrackets,
  parseRiskEntry,
  type LeverageBrackets,
} from '../../protocols/binance/bracketPositions.ts';
import { optionName, type EndpointName } from './core.ts';
import { BinanceLedger } from './ledger.ts';
import type { FuturesAccount, Routes } from './routing.ts';

/**
 * `linearV2` is no account that routing can return. It is a second endpoint for plain linear
 * futures, reached by the parameter or option `useV2`.
 */
type Source = Routes<FuturesAccount> & { linearV2: EndpointName };

/**
 * The keys have to match the account names of the routing, since `fetchFromSource` indexes the
 * table with the account it was given.
 */
const risks: Source = {
  linear: 'fapiPrivateV3GetPositionRisk',
  linearV2: 'fapiPrivateV2GetPositionRisk',
  inverse: 'dapiPrivateGetPositionRisk',
  portfolioLinear: 'papiGetUmPositionRisk',
  portfolioInverse: 'papiGetCmPositionRisk',
};

const accounts: Source = {
  linear: 'fapiPrivateV3GetAccount',
  linearV2: 'fapiPrivateV2GetAccount',
  inverse: 'dapiPrivateGetAccount',
  portfolioLinear: 'papiV2GetUmAccount',
  portfolioInverse: 'papiGetCmAccount',
};

/**
 * There is no `linearV2` here, so `useV2` has no bearing on brackets. Both the kept brackets and
 * `fetchLeverageTiers` read from these endpoints.
 */
const brackets: Routes<FuturesAccount> = {
  linear: 'fapiPrivateGetLeverageBracket',
  inverse: 'dapiPrivateV2GetLeverageBracket',
  portfolioLinear: 'papiGetUmLeverageBracket',
  portfolioInverse: 'papiGetCmLeverageBracket',
};

/** Open positions, and the brackets from which their margins follow. */
export class BinancePositions extends BinanceLedger {
  /**
   * Linear ones, unless the first symbol or `params.subType` is inverse, or the first symbol or `params.type` means
   * options. `params.method` chooses the source: "positionRisk", "account" or "option".
   */
  override async fetchPositions(symbols?: Strings, params: Dict = {}): Promise<Position[]> {
    // The option `fetchPositions` may itself be the name of a method; without one, "positionRisk"
    // is usual.
    const usual = this.safeString(this.options, 'fetchPositions', 'positionRisk');
    // Only the first symbol is tested, so a mixed list goes as a whole where its first entry
    // points.
    const meansOptions = params.type === 'option' || optionName.test(symbols?.[0] ?? '');
    // A method that the caller names outranks the guess: `{ type: 'option', method: 'account' }`
    // still reads the account. The copy leaves the caller's object as it was.
    const terms = meansOptions ? { ...params, method: params.method ?? 'option' } : params;
    const [method, query] = this.handleOptionAndParams(terms, 'fetchPositions', 'method', usual);
    if (method === 'positionRisk') return this.fetchPositionsRisk(symbols, query);
    if (method === 'account') return this.fetchAccountPositions(symbols, query);
    if (method === 'option') return this.fetchOptionPositions(symbols, query);
    throw new NotSupported(
      `${this.id}.options["fetchPositions"]["method"] or params["method"] = "${method}" is invalid, please choose between "account", "positionRisk" and "option"`,
    );
  }

  override async fetchPositionsRisk(symbols?: Strings, params: Dict = {}): Promise<Position[]> {
    const response = await this.fetchFromSource(
      'fetchPositionsRisk',
      'fetchPositionsRisk',
      risks,
      symbols,
      params,
    );
    // The test is on the entry price and not on the amount, so short positions stay: a price of
    // "0.0" drops the record, "27000.5" keeps it.
    const positions = this.recordsOf(response)
      .filter((raw) => Precise.stringGt(this.safeString(raw, 'entryPrice'), '0'))
      .map((raw) => this.parsePositionRisk(raw));
    return this.positionsOf(positions, symbols);
  }

  /** The account also lists markets without a position, unless `params.filterClosed` is true. */
  async fetchAccountPositions(symbols?: Strings, params: Dict = {}): Promise<Position[]> {
    const operation = 'fetchAccountPositions';
    const [filterClosed, query] = this.handleOptionAndParams(params, operation, 'filterClosed', false);
    // The options are looked up under `fetchAccountPositions`, while error messages show
    // `fetchPositions`.
    const response = await this.fetchFromSource(operation, 'fetchPositions', accounts, symbols, query);
    return this.positionsOf(this.parseAccountPositions(this.recordOf(response), filterClosed), symbols);
  }

  private async fetchFromSource(
    operation: string,
    shownName: string,
    source: Source,
    symbols: Strings,
    params: Dict,
  ): Promise<unknown> {
    // A bare text can be indexed like a list: "BTC/USDT" would give "B" as its first symbol. It is
    // refused before anything is loaded.
    if (this.valueIsDefined(symbols) && !Array.isArray(symbols)) {
      throw new ArgumentsRequired(`${this.id} ${shownName}() requires an array argument for symbols`);
    }
    await this.loadMarkets();
    // The flag is taken out of the parameters whatever the account, but it matters for plain
    // linear futures alone. With `useV2` and the account `portfolioLinear`, the entry
    // `portfolioLinear` is still used.
    const [useV2, others] = this.handleOptionAndParams(params, operation, 'useV2', false);
    const refusal = `${shownName}() supports linear and inverse contracts only`;
    const { account, query } = await this.routeWithBrackets(operation, symbols, others, refusal);
    return this[source[useV2 && account === 'linear' ? 'linearV2' : account]](query);
  }

  /**
   * An empty list means the same as none: nothing is filtered out. Other symbols are first brought
   * to their unified form, because the positions carry that form.
   */
  private positionsOf(positions: Position[], symbols: Strings): Position[] {
    const wanted = symbols?.length ? this.marketSymbols(symbols) : undefined;
    return this.filterByArrayPositions(positions, 'symbol', wanted, false);
  }

  /** The account that the call means, once the brackets of its side are loaded. */
  protected async routeWithBrackets(operation: string, symbols: Strings, params: Dict, refusal?: string) {
    const route = this.contractRoute(operation, this.getMarketFromSymbols(symbols), params, refusal);
    // The brackets are kept: a filter of this call must not leave gaps in them.
    const { symbol, pair, ...query } = route.query;
    // Side and portfolio flag are passed on explicitly, so that the loader arrives at the same
    // account: `linear` with `papi` true leads to `portfolioLinear` again. Only this request goes
    // without `symbol` and `pair`; the returned route still has them.
    await this.loadLeverageBrackets(false, { ...query, subType: route.side, papi: route.isPortfolio });
    return route;
  }

  /** Loads those of one side into the option `leverageBrackets`, once unless asked to reload. The other side's stay. */
  async loadLeverageBrackets(reload = false, params: Dict = {}): Promise<LeverageBrackets> {
    await this.loadMarkets();
    const { side, account, query } = this.contractRoute('loadLeverageBrackets', undefined, params);
    // A function and not a value, because a load puts a new object into the option and a reference
    // taken earlier would be stale.
    const held = (): LeverageBrackets | undefined => this.options.leverageBrackets;
    const isOfSide = (symbol: string) => this.safeDict(this.markets, symbol)?.[side] === true;
    // One symbol of the side is taken as proof that the whole side is there. Plain and portfolio
    // accounts are not told apart: brackets loaded for `linear` also serve `portfolioLinear`.
    if (!reload && Object.keys(held() ?? {}).some(isOfSide)) return held()!;
    const load = async () => {
      const loaded = parseLeverageBrackets(this, this.listOf(await this[brackets[account]](query)));
      // This is read after the response has arrived, so entries that a load of the other side
      // stored meanwhile survive. Reloading linear brackets keeps the inverse ones and drops
      // linear symbols that the response no longer lists. A failed request leaves the option
      // untouched.
      const kept = Object.entries(held() ?? {}).filter(([symbol]) => !isOfSide(symbol));
      this.options.leverageBrackets = { ...Object.fromEntries(kept), ...loaded };
    };

    await this.setUpOnce(`${side} brackets`, load, () => !reload && held() !== undefined);
    return held()!;
  }

  parsePositionRisk(raw: Dict, market?: Market): Position {
    const position = parseRiskEntry(this, raw, market);
    // The same value is given under two names, and added to the parsed object itself rather than
    // to a copy.
    return Object.assign(position, { marginType: position.marginMode });
  }

  parseAccountPositions(account: Dict, filterClosed = false): Position[] {
    // Each entry comes paired with its market. Going through the method, and not straight to
    // `parseAccountEntry`, lets a subclass that overrides it take effect here too.
    return accountEntries(this, account, filterClosed).map(([raw, market]) =>
      this.parseAccountPosition(raw, market),
    );
  }

  parseAccountPosition(raw: Dict, market?: Market): Position {
    return parseAccountEntry(this, raw, market);
  }

  async fetchOptionPositions(symbols?: Strings, params: Dict = {}): Promise<Position[]> {
    // `type` has done its work in choosing this method and is not sent.
    const { type, ...query } = params;
    await this.loadMarkets();
    // Several are picked out of all.
    const market = symbols?.length === 1 ? this.getMarketFromSymbols(symbols) : undefined;
    // For none or several symbols the request names no market. The parameters come last, so a
    // `symbol` among them outranks the market's id.
    const response = await this.eapiPrivateGetPosition({ symbol: market?.id, ...query });
    const positions = this.recordsOf(response).map((raw) => this.parseOptionPosition(raw, market));
    return this.positionsOf(positions, symbols);
  }

  /** Of an option. Without a position the record holds no more than the market tells. */
  override async fetchPosition(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (!market.option) throw new NotSupported(`${this.id} fetchPosition() supports option markets only`);
    const response = await this.eapiPrivateGetPosition({ symbol: market.id, ...params });
    return this.parseOptionPosition(this.recordOf(response), market);
  }

  /**
   * The contracts are a count without sign, and the direction is told by `side` alone: a quantity
   * of "-0.5" with the side "SHORT" becomes 0.5 contracts, "short".
   */
  parseOptionPosition(raw: Dict, market?: Market): Position {
    return this.safePosition({
      info: raw,
      symbol: this.marketOf(raw, market, 'option').symbol,
      entryPrice: this.safeNumber(raw, 'entryPrice'),
      markPrice: this.safeNumber(raw, 'markPrice'),
      notional: this.safeNumber(raw, 'markValue'),
      collateral: this.safeNumber(raw, 'positionCost'),
      unrealizedPnl: this.safeNumber(raw, 'unrealizedPNL'),
      side: this.safeStringLower(raw, 'side'),
      contracts: this.parseNumber(Precise.stringAbs(this.safeString(raw, 'quantity'))),
      timestamp: this.safeInteger(raw, 'time'),
    });
  }

  /**
   * Asks the exchange on every call and neither reads nor fills `options.leverageBrackets`. One
   * request covers one side, the one that the market found from the symbols belongs to.
   */
  override async fetchLeverageTiers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const { account, query } = this.contractRoute(
      'fetchLeverageTiers',
      this.getMarketFromSymbols(symbols),
      params,
    );
    return this.parseLeverageTiers(this.listOf(await this[brackets[account]](query)), symbols, 'symbol');
  }

  /**
   * Turns the record of one market into a tier for each bracket. A bracket numbered 1 with a floor
   * of 0, a cap of 10000 and an initial leverage of 75 gives tier 1, from 0 to 10000, at most 75
   * times. Floor and cap are looked for under several names, as notional or as quantity.
   */
  override parseMarketLeverageTiers(raw: Dict, market?: Market): LeverageTier[] {
    // The kind "contract" matters because a spot market can have the same id.
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market, undefined, 'contract');
    return this.safeRecords(raw, 'brackets').map((bracket) => ({
      tier: this.safeNumber(bracket, 'bracket'),
      symbol: own.symbol,
      // The limits of inverse contracts count coins.
      currency: own.inverse ? own.base : own.quote,
      minNotional: this.safeNumberN(bracket, ['notionalFloor', 'qtyFloor', 'qtylFloor']),
      maxNotional: this.safeNumber2(bracket, 'notionalCap', 'qtyCap'),
      maintenanceMarginRate: this.safeNumber(bracket, 'maintMarginRatio'),
      maxLeverage: this.safeNumber(bracket, 'initialLeverage'),
      info: bracket,
    }));
  }
}
