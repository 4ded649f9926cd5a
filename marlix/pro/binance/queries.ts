/*
 * Asks single questions over a websocket and provides the base on which the order requests are
 * sent. A question goes through `socketCall`, which settles the market type and refuses those
 * outside its scope, then through `resultOf` and `askSocket`, which send it, signed unless told
 * otherwise, and last to a parser. Questions about an account start with `accountCall`, which
 * wraps `socketCall` and also refuses margin and portfolio accounts. Parameters meant for this
 * side alone must be taken out before the call is built, because those left in `query` are laid
 * over the request.
 */
import { BadRequest, BadResponse, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, OHLCV, Str, Strings } from '../../base/records.ts';
import { BinanceStreamAccount } from './account.ts';
import { lines } from './core.ts';

/** A request on its way to the connection of a type of market. */
export interface SocketCall {
  operation: string;
  /**
   * One of "spot", "future" and "delivery"; it picks the connection in `askSocket` and the
   * account's line in `lines`.
   */
  type: string;
  returnRateLimits: boolean;
  /** The parameters that are left. */
  query: Dict;
}

/** The types of market that an operation serves, and what it says to the others. */
type Scope = { types: string[]; refusal: (type: string) => string };

const only = (words: string, ...types: string[]): Scope => ({
  types,
  // The refused type is not used: the words are the same for each of them.
  refusal: () => `only supports ${words} markets`,
});

/**
 * Among the types "future" means linear contracts and "delivery" inverse ones, while the messages
 * call both "swap". `linear` therefore lets through only the former.
 */
export const scopes = {
  all: only('spot or swap', 'spot', 'future', 'delivery'),
  spot: only('spot', 'spot'),
  futures: only('swap', 'future', 'delivery'),
  linear: only('swap', 'future'),
  candles: only('spot or swap', 'spot', 'future'),
  trades: { types: ['spot', 'future'], refusal: (type: string) => `does not support ${type} markets` },
};

const balanceMethods = ['account.status', 'account.balance', 'v2/account.status', 'v2/account.balance'];
const positionMethods = ['account.position', 'v2/account.position'];
const tickerMethods = ['ticker.book', 'ticker.price'];

/** Questions over the connection for requests: market data, balances, positions and own trades. */
export class BinanceStreamQueries extends BinanceStreamAccount {
  /**
   * Settles the type before anything is sent, and checks that a given market is of that type.
   * `returnRateLimits` and the routing parameters are removed, so `query` holds just what may go
   * into the request.
   */
  protected socketCall(
    operation: string,
    scope: Scope,
    market: Market | undefined,
    params: Dict,
  ): SocketCall {
    const type = this.getMarketType(operation, market, params);
    if (!scope.types.includes(type)) throw new BadRequest(`${this.id} ${operation} ${scope.refusal(type)}`);
    if (market) this.checkTypeOfMarket(operation, market, type);
    const [returnRateLimits, query] = this.handleOptionAndParams(
      params,
      operation,
      'returnRateLimits',
      false,
    );
    return { operation, type, returnRateLimits, query: this.withoutRouting(query) };
  }

  /** The socket knows only the plain accounts: what the REST side would take to another must not end up in them. */
  protected accountCall(
    operation: string,
    scope: Scope,
    market: Market | undefined,
    params: Dict,
    restOperation = operation.replace(/Ws$/, ''),
  ): SocketCall {
    const call = this.socketCall(operation, scope, market, params);
    const line = lines[call.type as keyof typeof lines];
    // Both names are checked because the route may be set for either: "createOrderWs" is also
    // checked as "createOrder". A margin route under the REST name is thus refused here too,
    // instead of the order landing in the plain account.
    for (const name of [operation, restOperation]) {
      const { account, isPortfolio } = market
        ? this.orderRoute(name, market, params)
        : this.routeOfLine(name, line, call.type, params);
      // The plain account of a type is its line itself, so any other value means margin or
      // portfolio.
      if (account === line) continue;
      throw new NotSupported(
        `${this.id} ${operation}() does not support ${isPortfolio ? 'portfolio ' : ''}margin`,
      );
    }
    // The routing runs once more over the parameters left by `socketCall`; only its `query` is
    // kept, as the account is already known to be the plain one.
    return { ...call, query: this.routeOfLine(operation, line, call.type, call.query).query };
  }

  /** Gives the whole answer; the time in a signature is that at which the request goes out. */
  protected askSocket(
    { type, returnRateLimits }: SocketCall,
    method: string,
    request: Dict,
    isSigned = true,
  ) {
    const url = this.getApiWsUrl(type);
    // Missing keys fail here, before the request is handed to the connection.
    if (isSigned) this.checkRequiredCredentials();
    // Set last, so it wins over a field of the same name, and set before signing, so the signature
    // covers it.
    const fields = { ...request, returnRateLimits };
    return this.ask<Dict>(url, (id) => ({
      id: String(id),
      method,
      params: isSigned ? this.signParams(fields) : fields,
    }));
  }

  /** The result of a question, over whose request the parameters that are left are laid. */
  protected async resultOf(call: SocketCall, method: string, request: Dict, isSigned = true): Promise<any> {
    // `call.query` comes second: a caller's parameter replaces the field that the method worked
    // out.
    const { result } = await this.askSocket(call, method, { ...request, ...call.query }, isSigned);
    // A missing result becomes an error here, so the parsers do not turn it into an empty answer.
    if (this.isObject(result)) return result;
    throw new BadResponse(`${this.id} ${call.operation}() got an answer without a result`);
  }

  protected async requiredSocketMarket(operation: string, symbol: Str): Promise<Market> {
    // Checked first, so that a missing symbol fails without loading the markets.
    if (!symbol) throw new BadRequest(`${this.id} ${operation} requires a symbol`);
    await this.loadMarkets();
    return this.market(symbol);
  }

  override async fetchOrderBookWs(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // `test` is taken out because it would otherwise be sent along with the question.
    const call = this.socketCall('fetchOrderBookWs', scopes.linear, market, this.omit(params, 'test'));
    // The request carries the depth that `depthOf` picks, while the parser gets the caller's own
    // `limit`.
    const request = { symbol: market.id, limit: this.depthOf('linear', limit) };
    return this.parseBookOfDepth(await this.resultOf(call, 'depth', request), market, limit);
  }

  /** The best prices or, with `params.method` "ticker.price", the last one. */
  override async fetchTickerWs(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [method, others] = this.handleMethodAndParams(params, 'fetchTickerWs', tickerMethods);
    const call = this.socketCall('fetchTickerWs', scopes.linear, market, this.omit(others, 'test'));
    const result = await this.resultOf(call, method, { symbol: market.id });
    // The symbol is set again from the market that was asked for, whatever the parser made of the
    // id. Reading it as "contract" fits because the scope admits linear contracts only.
    return { ...this.parseWsTicker(result, 'contract'), symbol: market.symbol };
  }

  /** Reads `params.until`. */
  override async fetchOHLCVWs(
    symbol: string,
    timeframe = '1m',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<OHLCV[]> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [endTime, others] = this.handleParamInteger(params, 'until');
    const call = this.socketCall('fetchOHLCVWs', scopes.candles, market, others);
    const interval = this.translate(this.timeframes, timeframe);
    const request = { symbol: market.id, interval, startTime: since, endTime, limit };
    // Candles are public: `false` leaves out the signature, so no keys are needed.
    return this.parseOHLCVs(await this.resultOf(call, 'klines', request, false), market, timeframe);
  }

  override async fetchTradesWs(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const call = this.socketCall('fetchTradesWs', scopes.trades, market, params);
    const result = await this.resultOf(call, 'trades.historical', { symbol: market.id, limit }, false);
    // `since` is not part of the request and only filters the trades that came back, so fewer than
    // `limit` can remain.
    return this.parseTrades(result, market, since, limit);
  }

  override async fetchMyTradesWs(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredSocketMarket('fetchMyTradesWs', symbol);
    const call = this.accountCall('fetchMyTradesWs', scopes.trades, market, params);
    // `fromId` stays among the parameters and would go out beside the `startTime` made from
    // `since`.
    if (since !== undefined && params.fromId !== undefined) {
      throw new BadRequest(
        `${this.id} fetchMyTradesWs does not support fetching by both fromId and since parameters at the same time`,
      );
    }
    const result = await this.resultOf(call, 'myTrades', { symbol: market.id, startTime: since, limit });
    return this.parseTrades(result, market, since, limit);
  }

  /** `params.method` is "account.status" or, for futures, "account.balance"; there both also have a "v2/" form. */
  override async fetchBalanceWs(params: Dict = {}) {
    await this.loadMarkets();
    const [method, others] = this.handleMethodAndParams(params, 'fetchBalanceWs', balanceMethods);
    // There is no market to tell the type, so it comes from the parameters or the settings alone.
    const call = this.accountCall('fetchBalanceWs', scopes.all, undefined, others);
    const result = await this.resultOf(call, method, {});
    return this.parseBalanceCustom(result, lines[call.type as keyof typeof lines]);
  }

  override async fetchPositionWs(symbol: string, params: Dict = {}) {
    return this.fetchPositionsWs(symbol ? [symbol] : undefined, params);
  }

  /** `params.method` is "account.position" or "v2/account.position". */
  override async fetchPositionsWs(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const operation = 'fetchPositionsWs';
    // An empty list counts as no symbols and asks for all positions.
    const wanted = symbols?.length ? this.marketSymbols(symbols, 'swap', true, true, true) : undefined;
    const market = this.getMarketFromSymbols(wanted);
    const [method, others] = this.handleMethodAndParams(params, operation, positionMethods);
    // Without symbols the type can turn out to be "spot", which has no positions and is outside
    // the scope. Linear futures are asked for instead; the old routing is cleared first so that it
    // cannot overrule the new type.
    const isUnchosen = !market && this.getMarketType(operation, market, others) === 'spot';
    const chosen = isUnchosen ? { ...this.withoutRouting(others), type: 'future' } : others;
    const call = this.accountCall(operation, scopes.futures, market, chosen);
    const result = await this.resultOf(call, method, {
      symbol: wanted?.length === 1 ? market!.id : undefined,
    });
    // An entry price of zero marks a record without an open position, and such records are left
    // out. Where several symbols were wanted the request named none, so the filter at the end
    // picks them out.
    const positions = this.recordsOf(result)
      .filter((raw) => !Precise.stringEq(this.safeString(raw, 'entryPrice'), '0'))
      .map((raw) => this.parsePositionRisk(raw));
    return this.filterByArrayPositions(positions, 'symbol', wanted, false);
  }
}
