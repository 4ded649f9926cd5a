import { NotSupported } from '../../base/errors.ts';
import type { Dict, Market, MarketType, Str } from '../../base/records.ts';
import { BinanceCore, type EndpointName } from './core.ts';

/** USDⓈ-M or COIN-M futures. */
export type Side = 'linear' | 'inverse';
export type ProductLine = Side | 'spot' | 'option';

/** Under portfolio margin both sides have other endpoints: `um/...` and `cm/...`. */
export type FuturesAccount = Side | 'portfolioLinear' | 'portfolioInverse';
export type Account = FuturesAccount | 'spot' | 'margin' | 'portfolioMargin' | 'option';

/** The endpoint of an operation for each of its accounts. */
export type Routes<Accounts extends Account = Account> = { [Name in Accounts]: EndpointName };

export interface FuturesRoute {
  side: Side;
  account: FuturesAccount;
  isPortfolio: boolean;
  /** The parameters that are left. */
  query: Dict;
}

export interface OrderRoute {
  account: Account;
  isPortfolio: boolean;
  /** A spot market is traded on margin by the type "margin", by a margin mode, and always under portfolio margin. */
  isOnMargin: boolean;
  /** The request's field of this name. */
  isIsolated: 'TRUE' | undefined;
  query: Dict;
}

const portfolioAccounts = {
  linear: 'portfolioLinear',
  inverse: 'portfolioInverse',
  spot: 'portfolioMargin',
} as const;

/** The order calls whose own option may name the type even though they are given a market. */
const typedByOwnOption = new Set(['fetchOrder', 'fetchOrders', 'cancelOrder']);

/** Chooses the account, and with it the host and endpoint, that a call is meant for. */
export class BinanceRouting extends BinanceCore {
  /** A sub-type outranks the type. */
  isLinear(type: Str, subType?: Str): boolean {
    return subType === undefined ? type === 'future' || type === 'swap' : subType === 'linear';
  }

  isInverse(type: Str, subType?: Str): boolean {
    return subType === undefined ? type === 'delivery' : subType === 'inverse';
  }

  protected sideOf(type: Str, subType?: Str): Side | undefined {
    if (this.isLinear(type, subType)) return 'linear';
    return this.isInverse(type, subType) ? 'inverse' : undefined;
  }

  /** Options are linear too. */
  protected sideOfMarket(market: Market): Side | undefined {
    return market.linear ? 'linear' : market.inverse ? 'inverse' : undefined;
  }

  protected lineOf(market: Market): ProductLine {
    return market.option ? 'option' : (this.sideOfMarket(market) ?? 'spot');
  }

  /** Of the codes that mean something else on another line, those of this one count. */
  protected override errorTables(market?: Market): Dict {
    const { exact, broad } = this.exceptions;
    const own = market && this.exceptions[this.lineOf(market)];
    return { exact: { ...exact, ...own?.exact }, broad };
  }

  /** The parameter `type`, else the option of the operation where that is a text, else `defaultType`. */
  protected handleType(operation: string, params: Dict, usual = 'spot'): [type: string, params: Dict] {
    const own = this.options[operation];
    const fallback = typeof own === 'string' ? own : this.safeString(this.options, 'defaultType', usual);
    return [this.safeString(params, 'type', fallback), this.omit(params, 'type')];
  }

  /** The side that type and sub-type choose. The options' sub-type does not make a contract of a spot market. */
  protected handleSide(
    operation: string,
    market: Market | undefined,
    type: Str,
    params: Dict,
  ): [side: Side | undefined, params: Dict] {
    const [subType, query] = market?.spot
      ? this.handleParamString2(params, 'subType', 'defaultSubType')
      : this.handleSubTypeAndParams(operation, market, params);
    return [this.sideOf(type, subType), query];
  }

  protected handlePortfolioMargin(operation: string, params: Dict): [isPortfolio: boolean, params: Dict] {
    const [value, query] = this.handleOptionAndParams2(params, operation, 'papi', 'portfolioMargin', false);
    return [Boolean(value), query];
  }

  /** The side of a call that only contracts have: linear, unless its market or a sub-type says otherwise. */
  protected contractSide(
    operation: string,
    market: Market | undefined,
    params: Dict,
    refusal = `${operation}() supports linear and inverse contracts only`,
  ): [side: Side, params: Dict] {
    const others = this.omit(params, 'type', 'defaultType');
    const [subType, query] = this.handleSubTypeAndParams(operation, market, others, 'linear');
    const side = this.sideOf(undefined, subType);
    if (side === undefined) throw new NotSupported(`${this.id} ${refusal}`);
    return [side, query];
  }

  protected futuresRoute(operation: string, side: Side, params: Dict): FuturesRoute {
    const [isPortfolio, query] = this.handlePortfolioMargin(operation, params);
    return { side, account: isPortfolio ? portfolioAccounts[side] : side, isPortfolio, query };
  }

  /** Both steps in one. */
  protected contractRoute(
    operation: string,
    market: Market | undefined,
    params: Dict,
    refusal?: string,
  ): FuturesRoute {
    return this.futuresRoute(operation, ...this.contractSide(operation, market, params, refusal));
  }

  /** Where the orders and trades of a market are. */
  protected orderRoute(operation: string, market: Market, params: Dict): OrderRoute {
    const [type, query] = typedByOwnOption.has(operation)
      ? this.handleType(operation, params)
      : this.handleParamString(params, 'type', this.options.defaultType);
    return this.routeOfLine(operation, this.lineOf(market), type, query);
  }

  /** The same where the caller has chosen the product line. Portfolio margin plays no part in options. */
  protected routeOfLine(operation: string, line: ProductLine, type: Str, params: Dict): OrderRoute {
    const [wantsPortfolio, others] = this.handlePortfolioMargin(operation, params);
    const [marginMode, query] = this.handleMarginModeAndParams(operation, others);
    const isPortfolio = wantsPortfolio && line !== 'option';
    const isOnMargin = line === 'spot' && (isPortfolio || type === 'margin' || marginMode !== undefined);
    const account = isPortfolio ? portfolioAccounts[line] : isOnMargin ? 'margin' : line;
    const isIsolated = account === 'margin' && marginMode === 'isolated' ? 'TRUE' : undefined;
    return { account, isPortfolio, isOnMargin, isIsolated, query };
  }

  /** The parameters may send a call to another product line than its market's, where the id is another market's. */
  protected marketOnLine(line: ProductLine, market: Market | undefined): Market | undefined {
    return market && this.safeMarket(market.id, market, undefined, line);
  }

  /** The market that a record names. Spot and contracts share ids: the market that was asked for, else the kind, decides. */
  protected marketOf(raw: Dict, market: Market | undefined, kind: MarketType): Market {
    const id = this.safeText(raw, 'symbol');
    return market !== undefined && market.id === id ? market : this.safeMarket(id, market, undefined, kind);
  }
}
