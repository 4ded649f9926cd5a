/*
 * Reads and changes derivative positions on BingX, together with the position mode, leverage and
 * margin behind them. Apart from a few shared endpoints, a call chooses between a `cswap`
 * operation for inverse contracts and a `swap` one for the others, and its answer goes through a
 * parse method that keeps the raw record in `info`. Closing is the path to handle with most care.
 * It checks the other side first, raises when some positions stay open, and relies on
 * `onRestResponse` to quote the position ids while the answer is still text.
 */
import { ArgumentsRequired, BadRequest, ExchangeError, NotSupported } from '../../base/errors.ts';
import type {
  Dict,
  Int,
  Leverage,
  LeverageTier,
  MarginMode,
  MarginModification,
  Market,
  Order,
  OrderSide,
  Position,
  PositionMode,
  Str,
  Strings,
} from '../../base/records.ts';
import { BingxFunds } from './funds.ts';

/**
 * Accepts the words for orders as well as those for positions. The keys double as the list of
 * allowed values in `refuseOtherSide`, so a new key widens what `closePosition` takes.
 */
const positionSides = { buy: 'long', sell: 'short', long: 'long', short: 'short' };
/**
 * The keys are text because `parseMarginModification` looks them up with text. `setMargin` indexes
 * with the number 1 or 2, which JavaScript turns into the same key.
 */
const marginChanges = { '1': 'add', '2': 'reduce' };

/** The ids of positions that were closed, or could not be: bare numbers, too long for a double. */
const closedIds = /(?<="(success|failed)":\s*\[)[\d,\s]+(?=\])/g;

/** Positions, and the leverage and margin that they are held with. */
export class BingxPositions extends BingxFunds {
  /** The parameter or option `standard` asks for the standard contracts. */
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    const [isStandard, rest] = this.handleOptionAndParams(params, 'fetchPositions', 'standard');
    // One call reads one family of contracts, inverse or not, so symbols of both families cannot
    // be answered together.
    const [isInverse, query] = this.handleInverseAndParams(
      'fetchPositions',
      this.getMarketFromSymbols(wanted),
      rest,
    );
    const response = isStandard
      ? await this.contractV1PrivateGetAllPosition(query)
      : await this.fetchSwapPositions(isInverse, query);
    // The request names no market of its own, so `wanted` goes to the parser to narrow the result.
    return this.parsePositions(response.data, wanted);
  }

  override async fetchPosition(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (!market.swap) throw new BadRequest(`${this.id} fetchPosition() supports swap markets only`);
    const response = await this.fetchSwapPositions(market.inverse, { symbol: market.id, ...params });
    return this.parsePosition(this.recordOf(response.data), market);
  }

  /**
   * An undefined `isInverse` counts as not inverse and reads the `swapV2` endpoint.
   */
  private fetchSwapPositions(isInverse: boolean | undefined, request: Dict): Promise<Dict> {
    return isInverse
      ? this.cswapV1PrivateGetUserPositions(request)
      : this.swapV2PrivateGetUserPositions(request);
  }

  /**
   * Anything but a linear market is refused before a request goes out. The end of the range comes
   * from the caller's parameters and is sent as `endTs`, next to the start and the page size.
   */
  override async fetchPositionHistory(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (!market.linear) {
      throw new NotSupported(`${this.id} fetchPositionHistory() is not supported for inverse swap positions`);
    }
    const [request, query] = this.handleUntilOption(
      'endTs',
      { symbol: market.id, pageSize: limit, startTs: since },
      params,
    );
    const response = await this.swapV1PrivateGetTradePositionHistory({ ...request, ...query });
    const positions = this.parsePositions(this.safeList(response.data, 'positionHistory'));
    // Symbol, start and limit are applied once more to the parsed records, so the result keeps to
    // them whatever the page held.
    return this.filterBySymbolSinceLimit(positions, market.symbol, this.startOfCaller(params, since), limit);
  }

  /**
   * Serves open swap positions, standard contracts, history records and the bare `{ positionId }`
   * that `closeAllPositions` passes in. The fields differ between them, so a missing one must stay
   * undefined and not raise.
   */
  override parsePosition(raw: Dict, market?: Market): Position {
    // Three outcomes are kept apart: true is isolated, false is cross, and a record without the
    // field gets no margin mode instead of a wrong "cross".
    const isIsolated = this.safeBool(raw, 'isolated');
    // "BTC/USDT" becomes "BTC-USDT", which matches the "-" that `safeMarket` is given as
    // delimiter. An id that has the dash already passes unchanged.
    const id = this.safeString(raw, 'symbol')?.replace('/', '-');
    return this.safePosition({
      info: raw,
      id: this.safeString(raw, 'positionId'),
      symbol: this.symbolOfPosition(this.safeMarket(id, market, '-', 'swap')),
      timestamp: this.safeInteger(raw, 'openTime'),
      lastUpdateTimestamp: this.safeInteger(raw, 'updateTime'),
      side: this.safeStringLower(raw, 'positionSide'),
      marginMode: isIsolated === undefined ? undefined : isIsolated ? 'isolated' : 'cross',
      contracts: this.safeNumber(raw, 'positionAmt'),
      notional: this.safeNumber(raw, 'positionValue'),
      entryPrice: this.safeNumber2(raw, 'avgPrice', 'entryPrice'),
      markPrice: this.safeNumber(raw, 'markPrice'),
      liquidationPrice: this.safeNumberOmitZero(raw, 'liquidationPrice'),
      unrealizedPnl: this.safeNumber(raw, 'unrealizedProfit'),
      realizedPnl: this.safeNumber(raw, 'realisedProfit'),
      initialMargin: this.safeNumber(raw, 'initialMargin'),
      leverage: this.safeNumber(raw, 'leverage'),
    });
  }

  /**
   * Closes the position of the parameter `positionId`, else all of the market. `side` is that of the position ("long"
   * or "buy", "short" or "sell"): with it, the call is refused while one of the other side is open.
   */
  override async closePosition(symbol: string, side?: OrderSide, params: Dict = {}): Promise<Order> {
    await this.loadMarkets();
    const market = this.swapOf(symbol);
    const { positionId, ...query } = params;
    // Without `positionId` the request names only the market and would close both sides of it, so
    // the check has to come before the closing call. With an id just one position is meant and the
    // extra request is saved.
    if (side && !positionId) await this.refuseOtherSide(market, side);
    // The first branch sends `params` whole, because `positionId` has to be in it. `side` is sent
    // in neither branch; it serves the check above only.
    const response = positionId
      ? await this.swapV1PrivatePostTradeClosePosition(params)
      : await this.closeSwapPositions(market.inverse, { symbol: market.id, ...query });
    const order = this.parseOrder(this.recordOf(response.data), market);
    // For an inverse swap, an empty answer without an error says that it is done.
    const isEmpty = response.data === '' || this.isEmpty(response.data);
    const isClosed = market.inverse && this.safeText(response, 'code') === '0' && isEmpty;
    // One proof is enough: the empty inverse answer, an order id, or at least one id under
    // `success`. A list of one id gives length 1 and passes, while an empty list gives 0 and
    // proves nothing.
    this.requireOrderProof(
      isClosed || order.id || this.safeList(response.data, 'success')?.length,
      'closePosition',
    );
    return order;
  }

  /**
   * Reads the open positions of the market and raises when one of them has a size and lies on the
   * side that the caller did not name.
   */
  private async refuseOtherSide(market: Market, side: OrderSide): Promise<void> {
    this.checkRequiredArgument('closePosition', side.toLowerCase(), 'side', Object.keys(positionSides));
    // Case does not matter: "BUY" is lowered to "buy" and then becomes "long", the word that
    // parsed positions use.
    const wanted = this.translate(positionSides, side.toLowerCase());
    const response = await this.fetchSwapPositions(market.inverse, { symbol: market.id });
    const isOther = (raw: Dict) => {
      const position = this.parsePosition(raw, market);
      // The side taken from the sign is a fallback. A `positionSide` such as "BOTH" is neither
      // long nor short, so `held` then takes `signedSide`.
      const [signedSide, size] = this.positionSideAndSize(this.safeString(raw, 'positionAmt'));
      // In one-way mode only the sign may tell the side.
      const held = position.side === 'long' || position.side === 'short' ? position.side : signedSide;
      // A record of size zero holds nothing that could be closed by mistake, so it does not block
      // the call.
      return position.symbol === market.symbol && Number(size) !== 0 && held !== wanted;
    };
    // With no position at all the closing call goes ahead too, and the exchange gives the answer.
    if (!this.safeRecords(response, 'data').some(isOther)) return;
    throw new NotSupported(
      `${this.id} closePosition() would also close the position of the other side, use the positionId parameter`,
    );
  }

  override async closeAllPositions(params: Dict = {}) {
    await this.loadMarkets();
    const [type, rest] = this.handleMarketTypeAndParams('closeAllPositions', undefined, params);
    if (type === 'margin')
      throw new BadRequest(`${this.id} closePositions () cannot be used for ${type} markets`);
    const [isInverse, query] = this.handleInverseAndParams('closeAllPositions', undefined, rest);
    // `recvWindow` stands before the query, so a caller's own value wins over the option.
    const response = await this.closeSwapPositions(isInverse, {
      recvWindow: this.options.recvWindow,
      ...query,
    });
    // The answer lists ids alone, so the returned positions carry an id and hardly anything else;
    // symbol, side and size have to come from an earlier `fetchPositions`.
    return this.parseEach(this.safeList(response.data, 'success'), (positionId) =>
      this.parsePosition({ positionId }),
    );
  }

  /** Raises when one of them stays open, though others may be closed by then. */
  private async closeSwapPositions(isInverse: boolean | undefined, request: Dict): Promise<Dict> {
    const response = isInverse
      ? await this.cswapV1PrivatePostTradeCloseAllPositions(request)
      : await this.swapV2PrivatePostTradeCloseAllPositions(request);
    // A missing or empty `failed` list counts as success. Otherwise the error text holds the whole
    // answer, from which a caller can still learn which ids were closed.
    if (!this.safeList(response.data, 'failed')?.length) return response;
    throw new ExchangeError(`${this.id} positions could not be closed: ${this.json(response)}`);
  }

  /**
   * Works on the text because the digits would be gone after JSON parsing: above 2^53 a double
   * cannot hold every integer, so 9007199254740993 would be read as 9007199254740992.
   */
  override onRestResponse(
    status: number,
    reason: string,
    url: string,
    method: string,
    headers: Dict,
    body: string,
  ) {
    const text = super.onRestResponse(status, reason, url, method, headers, body);
    // The outer pattern finds the inside of a `success` or `failed` list and the inner one quotes
    // each run of digits, so `"success":[12,34]` becomes `"success":["12","34"]`. Empty lists and
    // ids in quotes do not match and stay as they are. Closing is done by POST, so other answers
    // are left alone.
    return method === 'POST' ? text.replace(closedIds, (ids) => ids.replace(/\d+/g, '"$&"')) : text;
  }

  /**
   * The mode is asked without a market, so `symbol` has no effect. A missing field reads as not
   * hedged.
   */
  override async fetchPositionMode(symbol?: Str, params: Dict = {}): Promise<PositionMode> {
    const response = await this.swapV1PrivateGetPositionSideDual(params);
    return { info: response, hedged: this.safeString(response.data, 'dualSidePosition') === 'true' };
  }

  /**
   * The flag is sent as the text "true" or "false", the form that `fetchPositionMode` compares
   * with. `symbol` is not sent.
   */
  override async setPositionMode(hedged: boolean, symbol?: Str, params: Dict = {}): Promise<Dict> {
    return this.swapV1PrivatePostPositionSideDual({ dualSidePosition: hedged ? 'true' : 'false', ...params });
  }

  override async fetchLeverage(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { symbol: market.id, ...params };
    const response = market.inverse
      ? await this.cswapV1PrivateGetTradeLeverage(request)
      : await this.swapV2PrivateGetTradeLeverage(request);
    return this.parseLeverage(this.recordOf(response.data), market);
  }

  override parseLeverage(raw: Dict, market?: Market): Leverage {
    return {
      info: raw,
      symbol: this.safeSwap(raw, market).symbol,
      marginMode: undefined,
      longLeverage: this.safeInteger(raw, 'longLeverage'),
      shortLeverage: this.safeInteger(raw, 'shortLeverage'),
    };
  }

  /** Needs the parameter `side`: "LONG" or "SHORT" in hedge mode, else "BOTH". */
  override async setLeverage(leverage: number, symbol?: Str, params: Dict = {}): Promise<Dict> {
    // Symbol and side are checked before the markets are loaded, so a faulty call costs no
    // request.
    this.checkRequiredArgument('setLeverage', symbol, 'symbol');
    const side = this.safeStringUpper(params, 'side');
    this.checkRequiredArgument('setLeverage', side, 'side', ['LONG', 'SHORT', 'BOTH']);
    await this.loadMarkets();
    const market = this.market(symbol);
    // `side` stands after `params` on purpose: a caller's "long" is replaced by the checked
    // "LONG". `leverage` stands before them and can be overridden.
    const request = { symbol: market.id, leverage, ...params, side };
    return market.inverse
      ? this.cswapV1PrivatePostTradeLeverage(request)
      : this.swapV2PrivatePostTradeLeverage(request);
  }

  override async fetchMarketLeverageTiers(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (!market.swap)
      throw new BadRequest(`${this.id} fetchMarketLeverageTiers() supports swap markets only`);
    const response = await this.swapV1PrivateGetMaintMarginRatio({ symbol: market.id, ...params });
    return this.parseMarketLeverageTiers(response.data, market);
  }

  /**
   * The tier number is the second word of its label, so a label of one word leaves it undefined.
   */
  override parseMarketLeverageTiers(tiers: Dict[], market?: Market): LeverageTier[] {
    return this.recordsOf(tiers).map((raw) => {
      const own = this.safeSwap(raw, market);
      return {
        // "Tier 2"
        tier: this.safeNumber(this.safeString(raw, 'tier')?.split(' '), 1),
        symbol: own.symbol,
        currency: own.settle,
        minNotional: this.safeNumber(raw, 'minPositionVal'),
        maxNotional: this.safeNumber(raw, 'maxPositionVal'),
        maintenanceMarginRate: this.safeNumber(raw, 'maintMarginRatio'),
        maxLeverage: undefined,
        info: raw,
      };
    });
  }

  override async fetchMarginMode(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [isInverse, query] = this.handleInverseAndParams('fetchMarginMode', market, params);
    const request = { symbol: market.id, ...query };
    const response = isInverse
      ? await this.cswapV1PrivateGetTradeMarginType(request)
      : await this.swapV2PrivateGetTradeMarginType(request);
    return this.parseMarginMode(this.recordOf(response.data), market);
  }

  override parseMarginMode(raw: Dict, market?: Market): MarginMode {
    // "CROSSED" is lowered to "crossed" and becomes "cross"; "ISOLATED" just becomes "isolated".
    // `setMarginMode` goes the opposite way.
    const marginMode = this.translate({ crossed: 'cross' }, this.safeStringLower(raw, 'marginType'));
    return { info: raw, symbol: this.safeSwap(raw, market).symbol, marginMode };
  }

  override async setMarginMode(marginMode: string, symbol?: Str, params: Dict = {}): Promise<Dict> {
    this.checkRequiredArgument('setMarginMode', symbol, 'symbol');
    await this.loadMarkets();
    const market = this.swapMarket('setMarginMode', symbol);
    // "cross" turns into "CROSS" and then "CROSSED". The exchange's own "crossed" is accepted as
    // well, since it passes the translation unchanged.
    const marginType = this.translate({ CROSS: 'CROSSED' }, marginMode.toUpperCase());
    if (marginType !== 'ISOLATED' && marginType !== 'CROSSED') {
      throw new BadRequest(`${this.id} setMarginMode() marginMode argument should be isolated or cross`);
    }
    const [isInverse, query] = this.handleInverseAndParams('setMarginMode', market, params);
    const request = { symbol: market.id, marginType, ...query };
    return isInverse
      ? this.cswapV1PrivatePostTradeMarginType(request)
      : this.swapV2PrivatePostTradeMarginType(request);
  }

  /**
   * `type` stands before `params`, so a `type` given by the caller would replace the 1, and
   * likewise the 2 in `reduceMargin`.
   */
  override async addMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.setMargin(symbol, amount, { type: 1, ...params });
  }

  override async reduceMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.setMargin(symbol, amount, { type: 2, ...params });
  }

  /**
   * Changes the margin by `amount`, in its currency: the parameter `type` is 1 to add it and 2 to take it out. That of
   * an inverse swap needs the parameter `positionSide`, "LONG" or "SHORT".
   */
  override async setMargin(symbol: string, amount: number, params: Dict = {}): Promise<MarginModification> {
    const [type, query] = this.handleParamInteger(params, 'type');
    // A missing `type` is refused here as well, because nothing else says in which direction the
    // margin should move.
    if (type !== 1 && type !== 2) {
      throw new ArgumentsRequired(
        `${this.id} setMargin() requires a type parameter either 1 (increase margin) or 2 (decrease margin)`,
      );
    }
    await this.loadMarkets();
    const market = this.swapOf(symbol);
    const request = { symbol: market.id, amount, type, ...query };
    // The check precedes the request, so an inverse call without a side changes nothing. Linear
    // swaps may leave the side out.
    if (market.inverse) {
      this.checkRequiredArgument('setMargin', query.positionSide, 'positionSide', ['LONG', 'SHORT']);
    }
    const response = market.inverse
      ? await this.cswapV1PrivatePostTradePositionMargin(request)
      : await this.swapV2PrivatePostTradePositionMargin(request);
    const change = this.parseMarginModification(response, market);
    // Either the code "0" or an amount in the answer proves the change; an answer with neither is
    // not passed on as done.
    this.requireProof('setMargin', this.safeString(response, 'code') === '0' || change.amount !== undefined);
    // When the answer does not repeat the type, the requested one is used: 2 gives "reduce".
    return { ...change, type: change.type ?? marginChanges[type] };
  }

  /**
   * Reads the top level of the answer, not its `data`. The type stays undefined when the record
   * has none, which lets `setMargin` fill it in.
   */
  override parseMarginModification(raw: Dict, market?: Market): MarginModification {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(undefined, market),
      type: this.safeString(marginChanges, this.safeString(raw, 'type', '')),
      marginMode: 'isolated',
      amount: this.safeNumber(raw, 'amount'),
      total: this.safeNumber(raw, 'margin'),
      code: market?.settle,
      status: undefined,
      timestamp: undefined,
    });
  }
}
