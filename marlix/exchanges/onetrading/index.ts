/*
 * Adapts the One Trading REST API to the shared Exchange interface. Calls that deal in symbols
 * first load the markets, then build the request fields, send them through an endpoint operation
 * and hand the reply to a parse method. The sign method shapes what goes out, and checkResponse
 * looks at what comes back for an error. Orders and trades arrive either bare or wrapped in a
 * history entry, so their parse methods read both forms. The tables of words, codes and paths
 * stand in tables.ts.
 */
import { spotOnly, supports, lacks } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ArgumentsRequired, BadRequest, NotSupported, OrderNotFound } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import { harmlessParams } from '../../base/exchange/transport/retries.ts';
import type {
  Currency,
  Dict,
  Int,
  Market,
  Num,
  OHLCV,
  OrderSide,
  OrderType,
  Str,
  Strings,
  Trade,
  TradingFees,
} from '../../base/records.ts';
import {
  api,
  bookDepths,
  errorCodes,
  listRules,
  orderStatuses,
  ownTimesInForce,
  spotFeatures,
  timeframeLetters,
  timeframes,
  timesInForce,
  tradingFees,
} from './tables.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface OnetradingApi extends Endpoints<typeof api> {}
/**
 * TypeScript merges this class with the interface of the same name, which is why a subclass can
 * call this.publicGetTime and the like. The class body adds nothing, so the operations themselves
 * have to come from the base class at run time.
 */
export class OnetradingApi extends Exchange {}

/** One Trading: spot and perpetual markets; the API key alone is the login. */
export class onetrading extends OnetradingApi {
  /**
   * What is given here is merged over the base description. In `has` the order of the three
   * spreads counts: where two of them name the same method, the later one decides.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'onetrading',
      name: 'One Trading',
      countries: ['AT'],
      version: 'v1',
      rateLimit: 300,
      pro: true,
      orderRules: {
        types: ['limit', 'market', 'stop'],
        idParameters: { cancelOrder: ['clientOrderId', 'client_id'] },
      },
      listRules,
      has: {
        ...spotOnly(),
        ...supports(`
          cancelAllOrders cancelOrder cancelOrders createOrder createStopLimitOrder createStopOrder fetchBalance
          fetchClosedOrders fetchCurrencies fetchMarkets fetchMyTrades fetchOHLCV fetchOpenOrders fetchOrder
          fetchOrderBook fetchOrderTrades fetchTicker fetchTickers fetchTime fetchTradingFees`),
        ...lacks(`
          createDepositAddress createStopMarketOrder fetchDepositAddress fetchDeposits fetchLedger fetchOrders
          fetchTrades fetchTradingFee fetchWithdrawals transfer withdraw`),
      },
      timeframes,
      urls: {
        api: {
          public: 'https://api.onetrading.com/fast',
          private: 'https://api.onetrading.com/fast',
        },
        www: 'https://onetrading.com',
        doc: 'https://docs.onetrading.com',
        fees: 'https://onetrading.com/fees',
      },
      api,
      requiredCredentials: { apiKey: true, secret: false },
      fees: { trading: tradingFees },
      commonCurrencies: { MIOTA: 'IOTA' },
      options: { fetchTradingFees: { method: 'fetchPrivateTradingFees' } },
      features: {
        spot: spotFeatures,
        swap: { linear: undefined, inverse: undefined },
        future: { linear: undefined, inverse: undefined },
      },
      exceptions: { exact: errorCodes, broad: { 'Order not found.': OrderNotFound } },
    });
  }

  override async fetchTime(params: Dict = {}) {
    const response = await this.publicGetTime(params);
    return this.safeInteger(response, 'epoch_millis');
  }

  override async fetchCurrencies(params: Dict = {}) {
    return this.parseCurrencies(await this.publicGetCurrencies(params));
  }

  /**
   * The exchange's code doubles as the id, and the unified code is derived from it, so renames
   * such as MIOTA to IOTA in commonCurrencies change the code but leave the id as the exchange
   * knows it.
   */
  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'code');
    return this.safeCurrencyStructure({
      id,
      code: this.safeCurrencyCode(id),
      name: this.safeString(raw, 'name'),
      precision: this.safeTickSize(raw, 'precision'),
      info: raw,
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    return this.parseMarkets(await this.publicGetInstruments(params));
  }

  /**
   * A type of PERP makes the instrument a swap that settles in its quote currency with contracts
   * of size 1; for other types the spread of false adds no fields. A PERP quoted in EUR thus gets
   * EUR as both quoteId and settleId. The minimum size is stored as a limit of cost, not of
   * amount. States other than ACTIVE make the market inactive.
   */
  override parseMarket(raw: Dict): Market {
    const quoteId = this.safeString(raw.quote, 'code');
    const isSwap = this.safeString(raw, 'type') === 'PERP';
    return this.buildMarket({
      id: this.safeString(raw, 'id'),
      baseId: this.safeString(raw.base, 'code'),
      quoteId,
      ...(isSwap && { settleId: quoteId, contractSize: 1 }),
      active: this.safeString(raw, 'state') === 'ACTIVE',
      precision: {
        amount: this.safeTickSize(raw, 'amount_precision'),
        price: this.safeTickSize(raw, 'market_precision'),
      },
      limits: { cost: { min: this.safeNumber(raw, 'min_size') } },
      info: raw,
    });
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Params are spread last here and in most requests below, so a field the caller gives under
    // the exchange's own name replaces the derived one.
    const response = await this.publicGetMarketTickerInstrumentCode({
      instrument_code: market.id,
      ...params,
    });
    return this.parseTicker(response, market);
  }

  /**
   * The symbols do not go into the request. They are handed to parseTickers together with the
   * whole reply.
   */
  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.publicGetMarketTicker(params);
    return this.parseTickers(response, this.marketSymbols(symbols));
  }

  /**
   * Bid and ask are looked for under two names each, highest_bid before best_bid and lowest_ask
   * before best_ask. The underscore tells safeSymbol where an instrument code such as BTC_EUR
   * parts into base and quote. Numbers are passed on as strings, so no digits are lost before
   * safeTicker works on them.
   */
  override parseTicker(raw: Dict, market?: Market) {
    const ticker = {
      symbol: this.safeSymbol(this.safeString(raw, 'instrument_code'), market, '_'),
      timestamp: this.parse8601(this.safeString(raw, 'time')),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      bid: this.safeString2(raw, 'highest_bid', 'best_bid'),
      ask: this.safeString2(raw, 'lowest_ask', 'best_ask'),
      last: this.safeString(raw, 'last_price'),
      change: this.safeString(raw, 'price_change'),
      percentage: this.safeString(raw, 'price_change_percentage'),
      baseVolume: this.safeString(raw, 'base_volume'),
      quoteVolume: this.safeString(raw, 'quote_volume'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The depth has to be one of the offered steps, so a limit is raised to the next one: 5 asks
    // for 8 levels, and 8 stays 8. A limit of undefined or 0 stops at the && and is passed on as
    // it is.
    const depth = limit && this.findNearestCeiling(bookDepths, limit);
    const request = { instrument_code: market.id, depth };
    const response = await this.publicGetOrderBookInstrumentCode({ ...request, ...params });
    const timestamp = this.timeOf(response);
    return this.parseOrderBook(response, market.symbol, timestamp, 'bids', 'asks', 'price', 'amount');
  }

  /** A date, or nanoseconds. */
  protected timeOf(raw: Dict): Int {
    // The date is tried first, and the second reading counts only when the first yields nothing.
    // It scales nanoseconds to milliseconds, so 1700000000000000000 becomes 1700000000000.
    return this.parse8601(this.safeString(raw, 'time')) ?? this.safeIntegerProduct(raw, 'time', 0.000001);
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Pages are counted from a starting point, so without `since` a wish for them is passed over
    // and a single window is fetched.
    if (since !== undefined && this.wantsPages('fetchOHLCV', params)) {
      // A request may span 5000 candles, and counts both its ends.
      return this.fetchPaginatedCallDeterministic(
        'fetchOHLCV',
        symbol,
        since,
        limit,
        timeframe,
        params,
        4999,
      );
    }
    // The table stores both parts of a timeframe in one string: '4h' is '4/HOURS', which gives the
    // period 4 and the unit HOURS.
    const [period, unit] = this.getSupportedMapping(timeframe, this.timeframes).split('/');
    // The endpoint takes a range of time and no count, so `since` and `limit` are turned into a
    // start and an end, with 1500 candles assumed when there is no limit. What is left of the
    // params comes back as `query`.
    const { start, end, query } = this.candleWindow(timeframe, since, limit, params, { defaultLimit: 1500 });
    const request = {
      instrument_code: market.id,
      period,
      unit,
      from: this.iso8601(start),
      to: this.iso8601(end),
    };
    const response = await this.publicGetCandlesticksInstrumentCode({ ...request, ...query });
    return this.parseOHLCVs(this.safeList(response, 'candlesticks'), market, timeframe, since, limit);
  }

  /**
   * A candle has to be stamped with its opening time. That is start_time where given; otherwise
   * `time` is rounded by the timeframe rebuilt from the candle's own granularity, where 4 and
   * HOURS make '4h'. Which field counts as the volume can be set by the option `volume` of
   * fetchOHLCV, and is total_amount by default.
   */
  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    const period = this.safeString(raw.granularity, 'period');
    const letter = this.safeString(timeframeLetters, this.safeString(raw.granularity, 'unit', ''));
    const time = this.parse8601(this.safeString(raw, 'time'));
    const start = this.parse8601(this.safeString(raw, 'start_time'));
    // Rounding needs the time, the period and a known unit. If one of them is missing, the time is
    // passed on unrounded, which may mean undefined.
    const isReadable = time !== undefined && period !== undefined && letter !== undefined;
    return [
      start ?? (isReadable ? this.roundTimeframe(period + letter, time) : time),
      this.safeNumber(raw, 'open'),
      this.safeNumber(raw, 'high'),
      this.safeNumber(raw, 'low'),
      this.safeNumber(raw, 'close'),
      this.safeNumber(raw, this.handleOption('fetchOHLCV', 'volume', 'total_amount')),
    ];
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.privateGetAccountBalances(params));
  }

  /**
   * Reads available as free and locked as used, and leaves the total to safeBalance. A reply
   * without a list of balances gives a result that holds no entries besides the raw reply.
   */
  override parseBalance(response: Dict) {
    const balance = { info: response };
    for (const raw of this.safeList(response, 'balances', [])) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'currency_code')), {
        free: this.safeString(raw, 'available'),
        used: this.safeString(raw, 'locked'),
      });
    }
    return this.safeBalance(balance);
  }

  /**
   * Both sources are methods of this class, so the chosen name is called directly, and `as const`
   * keeps the names literal so that this[method] passes the type check. The option in describe()
   * names the private source, which needs an API key; the public one does not.
   */
  override async fetchTradingFees(params: Dict = {}) {
    const sources = ['fetchPrivateTradingFees', 'fetchPublicTradingFees'] as const;
    const [method, query] = this.handleMethodAndParams(params, 'fetchTradingFees', sources);
    return this[method](query);
  }

  async fetchPublicTradingFees(params: Dict = {}): Promise<TradingFees> {
    await this.loadMarkets();
    const response = await this.publicGetFees(params);
    // The reply is read by position: the first group holds the tiers of spot markets, the second
    // those of contracts. A group without fee_tiers gives empty lists.
    const [spotTiers, contractTiers] = [0, 1].map((group) =>
      this.parseFeeTiers(this.safeList(response[group], 'fee_tiers', [])),
    );
    return this.tradingFeesOfMarkets((market) => {
      // The rate shown for a market is that of the first tier. Index 1 picks the rate out of a
      // pair of volume and rate, and with no tiers the optional access leaves maker and taker
      // undefined.
      const { maker, taker } = market.spot ? spotTiers! : contractTiers!;
      return {
        info: response[0],
        maker: maker[0]?.[1],
        taker: taker[0]?.[1],
        percentage: true,
        tierBased: true,
        tiers: spotTiers!,
      };
    });
  }

  /**
   * Gives the rates now active for the account, not a whole table of tiers. As in the public reply
   * the place in the list decides, spot before contracts, so the two must not be swapped.
   */
  async fetchPrivateTradingFees(params: Dict = {}): Promise<TradingFees> {
    await this.loadMarkets();
    const response = await this.privateGetAccountFees(params);
    const [spotTier, contractTier] = this.safeList(response, 'active_fee_tiers', []);
    return this.tradingFeesOfMarkets((market) => ({
      info: response,
      maker: this.safeFraction(market.spot ? spotTier : contractTier, 'maker_fee'),
      taker: this.safeFraction(market.spot ? spotTier : contractTier, 'taker_fee'),
      percentage: true,
      tierBased: true,
    }));
  }

  /**
   * Splits one list of tiers into two of equal length, in the order of the reply. A tier with the
   * volume 100 adds one pair starting with 100 to the maker list and one to the taker list.
   */
  parseFeeTiers(tiers: Dict[], market?: Market) {
    const ratesOf = (key: string) =>
      tiers.map((tier): [Num, Num] => [this.safeNumber(tier, 'volume'), this.safeFraction(tier, key)]);
    return { maker: ratesOf('maker_fee'), taker: ratesOf('taker_fee') };
  }

  /**
   * The markets have to be loaded before createOrderRequest runs, since that method is synchronous
   * and looks up the market id and the precisions by symbol.
   */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    const response = await this.privatePostAccountOrders(request);
    return this.requireOrderId(this.parseOrder(response, this.market(symbol)));
  }

  /**
   * Builds the body of an order without sending it. The params are peeled in stages, each taking
   * out the fields it understands, so that `rest` ends up with those that have no reader here and
   * are put before refuseUnreadParameters. Several fields may be given under a unified name or
   * under the exchange's own, as clientOrderId or client_id; where both are given, the order of
   * the ?? operators decides.
   */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const upperType = type.toUpperCase();
    const { is_post_only, time_in_force, ...terms } = params;
    // The exchange's own spelling is put into the unified one first, so that handlePostOnly sees a
    // single form: POST_ONLY arrives there as PO. It wins over a timeInForce given beside it. The
    // object `terms` is a fresh copy, so writing to it leaves the caller's params as they were.
    terms.timeInForce = this.parseTimeInForce(time_in_force) ?? terms.timeInForce;
    const [isPostOnly, query] = this.handlePostOnly(upperType === 'MARKET', is_post_only, terms);
    // The direction has no field in the request. It is taken out of the params here and serves
    // only the check of the side below.
    const [direction, afterDirection] = this.handleTriggerDirectionAndParams(query, undefined, true);
    const { triggerPrice, trigger_price, stopPrice, clientOrderId, client_id, timeInForce, ...rest } =
      afterDirection;
    // Being post-only is a time in force here, beside which there is no other.
    const others = this.refuseUnreadParameters('createOrder', isPostOnly ? { timeInForce, ...rest } : rest);
    // A buy has to go with ascending and a sell with descending. A sell with ascending compares
    // false with true and is refused; without a direction the check is skipped.
    if (direction !== undefined && (side === 'buy') !== (direction === 'ascending')) {
      throw new NotSupported(
        `${this.id} createOrder() stop orders buy when the price has risen and sell when it has fallen`,
      );
    }
    // Stop orders are stop limit orders here and so need a price as well. One given among the
    // params satisfies the check too.
    if (upperType !== 'MARKET') this.checkRequiredArgument('createOrder', price ?? rest.price, 'price');
    const trigger = triggerPrice ?? trigger_price ?? stopPrice;
    // A trigger price turns the order into a STOP with a limit price, which a market order does
    // not have.
    if (trigger !== undefined && upperType === 'MARKET') {
      throw new BadRequest(`${this.id} createOrder() cannot place stop market orders, only stop limit`);
    }
    // The reverse case: the type stop says nothing about when to fire. After both checks the type
    // sent is STOP exactly when there is a trigger price, so a limit order with a trigger of 100
    // goes out as STOP and one without as LIMIT.
    if (trigger === undefined && upperType === 'STOP') {
      throw new ArgumentsRequired(
        `${this.id} createOrder() requires a triggerPrice param for ${type} orders`,
      );
    }
    // For the time in force being post-only comes first, then the caller's choice, then GTC, and
    // the result is translated back into the exchange's words: PO to POST_ONLY, GTC to
    // GOOD_TILL_CANCELLED. A market order carries no price even if the caller gave one as an
    // argument. The remaining fields are spread last and would replace those above them.
    return {
      instrument_code: this.marketId(symbol),
      type: trigger === undefined ? upperType : 'STOP',
      side: side.toUpperCase(),
      amount: this.amountToPrecision(symbol, amount),
      price: upperType === 'MARKET' ? undefined : this.priceToPrecision(symbol, price),
      trigger_price: this.priceToPrecision(symbol, trigger),
      client_id: clientOrderId ?? client_id,
      time_in_force: this.translate(ownTimesInForce, isPostOnly ? 'PO' : (timeInForce ?? 'GTC')),
      ...others,
    };
  }

  /**
   * A client's id in the params takes precedence, and the argument `id` is then not used. Since
   * clientOrderId is merely the default of client_id, the latter wins when both are given. Each
   * kind of id has its own path.
   */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const { clientOrderId, client_id = clientOrderId, ...rest } = params;
    if (client_id) {
      return this.parseOrder(await this.privateDeleteAccountOrdersClientClientId({ client_id, ...rest }));
    }
    return this.parseOrder(await this.privateDeleteAccountOrdersOrderId({ order_id: id, ...rest }));
  }

  /**
   * Without a symbol the instrument stays undefined, so the request names none. The reply is not
   * read as a list of orders: the result is a single order that holds just the raw reply.
   */
  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const request = { instrument_code: symbol === undefined ? undefined : this.marketId(symbol) };
    const response = await this.privateDeleteAccountOrders({ ...request, ...params });
    return [this.safeOrder({ info: response })];
  }

  /**
   * Shares the endpoint of cancelAllOrders and narrows it by ids joined with commas, so ['a', 'b']
   * is sent as 'a,b'. The symbol has no part in the request.
   */
  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateDeleteAccountOrders({ ids: ids.join(','), ...params });
    return [this.safeOrder({ info: response })];
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    return this.parseFoundOrder(await this.privateGetAccountOrdersOrderId({ order_id: id, ...params }));
  }

  /** Only the exchange's own id leads to a single order. One of the client's is looked for among the open ones. */
  protected override async lookUpOrder(id: string, symbol: Str, clientOrderId: Str, query: Dict = {}) {
    // With an id of the exchange the base class does the work. Below this line the symbol is taken
    // as given, and harmlessParams() is spread last so that the query cannot override it.
    if (id) return super.lookUpOrder(id, symbol, clientOrderId, query);
    const request = { instrument_code: this.marketId(symbol!), ...query, ...harmlessParams() };
    for (let cursor: Str; ;) {
      const response = await this.privateGetAccountOrders({ ...request, cursor });
      const orders = this.parseOrders(this.safeList(response, 'order_history'));
      // Parsed ids are strings, so the sought one is made a string too; a client id given as the
      // number 42 would otherwise never equal '42'.
      const order = orders.find((each) => each.clientOrderId === String(clientOrderId));
      const next = this.safeString(response, 'cursor');
      // The search ends with a match, an empty page, a missing cursor or a cursor that repeats
      // itself. Without that last condition a repeated cursor would ask for the same page forever.
      // If nothing matched, undefined is returned.
      if (order || orders.length === 0 || !next || next === cursor) return order;
      cursor = next;
    }
  }

  /**
   * Also does the work of fetchClosedOrders. The start for cutting the result comes from
   * startOfCaller, while the request itself carries `since`.
   */
  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const request = this.historyRequest('fetchOpenOrders', market, since, limit, params);
    const response = await this.privateGetAccountOrders(request);
    const start = this.startOfCaller(params, since);
    return this.parseOrders(this.safeList(response, 'order_history'), market, start, limit);
  }

  /**
   * The flag stands before the params, so a caller can still override it. Everything else,
   * including the need for an end beside `since`, is as in fetchOpenOrders.
   */
  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOpenOrders(symbol, since, limit, { with_cancelled_and_rejected: true, ...params });
  }

  /**
   * The limit is sent as the page size. `since` is not sent and only takes effect when the reply
   * is parsed.
   */
  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const request = { order_id: id, max_page_size: limit };
    const response = await this.privateGetAccountOrdersOrderIdTrades({ ...request, ...params });
    return this.parseTrades(this.safeList(response, 'trade_history'), market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const request = this.historyRequest('fetchMyTrades', market, since, limit, params);
    const response = await this.privateGetAccountTrades(request);
    return this.parseTrades(this.safeList(response, 'trade_history'), market, since, limit);
  }

  /**
   * Builds the request shared by the lists of orders and of trades. Times go out as ISO 8601 text,
   * so a `since` of 1700000000000 becomes 2023-11-14T22:13:20.000Z. The end may be given as until
   * or till, or directly as `to` among the params, which replaces the derived one.
   */
  private historyRequest(methodName: string, market?: Market, since?: Int, limit?: Int, params: Dict = {}) {
    const [until, query] = this.handleParamInteger2(params, 'until', 'till');
    const range = { from: this.iso8601(since), max_page_size: limit, to: this.iso8601(until) };
    const request = { instrument_code: market?.id, ...range, ...query };
    // Checked on the finished request, so that an end counts whichever way it was given. Without
    // `since` no end is asked for.
    if (since !== undefined && this.safeString(request, 'to') === undefined) {
      throw new ArgumentsRequired(
        `${this.id} ${methodName}() requires a "to" iso8601 string param with the since argument is specified, max range is 100 days`,
      );
    }
    return request;
  }

  /** Reads an order as it stands, or an entry of the history, which holds it beside its trades. */
  override parseOrder(raw: Dict, market?: Market) {
    const order = this.safeDict(raw, 'order', raw);
    // Translated ahead of the object because two fields depend on it: POST_ONLY becomes PO, which
    // also makes the order post-only. With another time in force the flag is_post_only decides.
    const timeInForce = this.parseTimeInForce(this.safeString(order, 'time_in_force'));
    return this.safeOrder(
      {
        id: this.safeString(order, 'order_id'),
        clientOrderId: this.safeString(order, 'client_id'),
        timestamp: this.parse8601(this.safeString(order, 'time')),
        status: this.parseOrderStatus(this.safeString(order, 'status')),
        symbol: this.safeSymbol(this.safeString(order, 'instrument_code'), market, '_'),
        type: this.parseOrderType(this.safeStringLower(order, 'type')),
        timeInForce,
        postOnly: timeInForce === 'PO' || this.safeBool(order, 'is_post_only'),
        side: this.safeStringLower(order, 'side'),
        price: this.safeString(order, 'price'),
        triggerPrice: this.safeString(order, 'trigger_price'),
        amount: this.safeString(order, 'amount'),
        filled: this.safeString(order, 'filled_amount'),
        trades: this.safeList(raw, 'trades', []),
        info: raw,
      },
      market,
    );
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  /**
   * Expects lower case, which parseOrder sees to. A booked order is reported as a limit order;
   * other types, and undefined, pass through unchanged.
   */
  parseOrderType(type: Str): Str {
    return type === 'booked' ? 'limit' : type;
  }

  /**
   * Serves the replies as well as the caller's time_in_force. createOrderRequest relies on a
   * missing value staying missing here, as its fallback to timeInForce would not take hold
   * otherwise.
   */
  parseTimeInForce(timeInForce: Str): Str {
    return this.translate(timesInForce, timeInForce);
  }

  /** Reads a trade as it stands, or an entry of the history, which holds it beside its fee. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    const trade = this.safeDict(raw, 'trade', raw);
    // The empty default lets the fee fields below be read from a bare trade too. They are then
    // undefined, and so is the whole fee.
    const fee = this.safeDict(raw, 'fee', {});
    const feeAmount = this.safeString(fee, 'fee_amount');
    // The numeric timestamp is preferred, and the date in `time` is parsed only when that is
    // absent.
    const timestamp =
      this.safeInteger(trade, 'trade_timestamp') ?? this.parse8601(this.safeString(trade, 'time'));
    // Where two fields can answer, the order matters: the trade's own side goes before taker_side,
    // and the fee's fee_type before matched_as. The cost is read from `volume` and is not computed
    // from price and amount here.
    return this.safeTrade(
      {
        id: this.safeString2(trade, 'trade_id', 'sequence'),
        order: this.safeString(trade, 'order_id'),
        timestamp,
        symbol: this.safeSymbol(this.safeString(trade, 'instrument_code'), market, '_'),
        side: this.safeStringLower2(trade, 'side', 'taker_side'),
        takerOrMaker: this.safeStringLower(fee, 'fee_type') ?? this.safeStringLower(trade, 'matched_as'),
        price: this.safeString(trade, 'price'),
        amount: this.safeString(trade, 'amount'),
        cost: this.safeString(trade, 'volume'),
        fee: feeAmount && {
          cost: feeAmount,
          currency: this.safeCurrencyCode(this.safeString(fee, 'fee_currency')),
          rate: this.safeString(fee, 'fee_percentage'),
        },
        info: raw,
      },
      market,
    );
  }

  /**
   * Fields named in the path are filled into it, so 'account/orders/{order_id}' with the id abc
   * ends in account/orders/abc. What remains goes into the query of a GET or DELETE and into the
   * JSON body of a POST, which alone gets a content type. No signature or nonce is made; the API
   * key is sent as a bearer token.
   */
  override sign(path: string, group: string, method: string, params: Dict) {
    const [filledPath, fields] = this.resolvePath(path, params);
    const url = `${this.urls.api[group]}/${this.version}/${filledPath}`;
    // Returning before the check of credentials lets public calls work without an API key.
    if (group === 'public') return { url: this.withQuery(url, fields), method };
    this.checkRequiredCredentials();
    const headers = { Accept: 'application/json', Authorization: `Bearer ${this.apiKey}` };
    if (method !== 'POST') return { url: this.withQuery(url, fields), method, headers };
    return {
      url,
      method,
      headers: { ...headers, 'Content-Type': 'application/json' },
      body: this.json(fields),
    };
  }

  /**
   * Replies without an error field pass. Otherwise the same text is offered twice, as an exact
   * code for errorCodes and as free text in which 'Order not found.' may occur.
   */
  override checkResponse(response: Dict, message: string) {
    const error = this.safeString(response, 'error');
    if (error !== undefined) this.throwMatchedException(message, { exact: error, broad: error });
  }
}
