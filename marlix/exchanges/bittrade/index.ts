/*
 * Connects the base class to a spot exchange whose answers follow a protocol that
 * `protocols/htx/spot.ts` can read. The class chooses the endpoint, fills in the market and
 * account, and leaves much of the reading to those shared functions. Balances and new orders need
 * an account id, which spotAccountId() looks up. Some operations have several endpoints, and
 * chosenMethod() picks one by option or parameter. sign() derives the version prefix and the need
 * for a signature from the endpoint's group.
 */
import { lacks, spotOnly, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ExchangeError, NetworkError } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import { Precise } from '../../base/precise.ts';
import { TRUNCATE } from '../../base/precision.ts';
import type {
  Account,
  Currency,
  DepositAddress,
  Dict,
  Int,
  Market,
  Num,
  Order,
  OrderSide,
  OrderType,
  Str,
  Strings,
  Ticker,
  Transaction,
} from '../../base/records.ts';
import {
  allOrderStates,
  checkCancelCounts,
  checkEnvelope,
  checkOrderOfRefusal,
  feeOfTrade,
  fillOfOrder,
  foldBalanceParts,
  readCancelResults,
  readCandle,
  readOrderBook,
  readTradingLimits,
  sideAndType,
  signInQuery,
  spotErrorCodes,
  spotErrorTexts,
  spotMarketTerms,
  spotOrderStatuses,
  tickerTerms,
  timeframes,
  tradesOfBatches,
  transactionStatuses,
} from '../../protocols/htx/spot.ts';
import { api, commonCurrencies, features, methodChoices, options, pricedOrderTypes } from './tables.ts';

/**
 * Taken from the table itself, so that `this[method]` is checked against the operations listed
 * there.
 */
type Choices = typeof methodChoices;

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface BittradeApi extends Endpoints<typeof api> {}
/**
 * Merges with the interface of the same name, which is what lets the calls of endpoint operations
 * type-check without bodies.
 */
export class BittradeApi extends Exchange {}

/** BitTrade: Japanese spot markets; balance and orders belong to one of the user's accounts. */
export class bittrade extends BittradeApi {
  override describe(): Dict {
    // A placeholder that sign() fills from `hostname`, so setting that one property moves the five
    // groups together. The groups share a host but differ in prefix and signature.
    const host = 'https://{hostname}';
    return this.deepExtend(super.describe(), {
      id: 'bittrade',
      name: 'BitTrade',
      countries: ['JP'],
      version: 'v1',
      rateLimit: 100,
      userAgent: this.userAgents.chrome39,
      hostname: 'api-cloud.bittrade.co.jp',
      pro: true,
      orderRules: { types: 'any', idParameters: { cancelOrders: ['clientOrderIds', 'client-order-ids'] } },
      listRules: {
        fetchTrades: { most: 2000, picks: 'since until' },
        fetchOHLCV: { most: 2000, picks: 'since until' },
        // How long a range may be is not documented.
        fetchMyTrades: { most: 100, picks: 'since until', days: 2, kept: 180 },
        fetchOrders: { least: 100, most: 100, picks: 'since until' },
        fetchClosedOrders: { least: 100, most: 100, picks: 'since until' },
        fetchOpenOrders: { least: 100, most: 500, picks: 'since until' },
        fetchDeposits: { most: 100, picks: 'since until' },
        fetchWithdrawals: { most: 100, picks: 'since until' },
      },
      listPlaces: ['from'],
      has: {
        ...spotOnly(),
        margin: undefined,
        ...supports(`
          cancelAllOrders cancelOrder cancelOrders createMarketBuyOrderWithCost createOrder fetchAccounts
          fetchBalance fetchClosedOrders fetchCurrencies fetchDeposits fetchMarkets fetchMyTrades fetchOHLCV
          fetchOpenOrders fetchOrder fetchOrderBook fetchOrders fetchOrderTrades fetchTicker fetchTickers
          fetchTime fetchTrades fetchTradingLimits fetchWithdrawals withdraw`),
        ...lacks(`
          createMarketOrderWithCost createMarketSellOrderWithCost createStopLimitOrder createStopMarketOrder
          createStopOrder fetchDepositAddress fetchDepositAddressesByNetwork`),
      },
      timeframes,
      urls: {
        api: { market: host, public: host, private: host, v2Public: host, v2Private: host },
        www: 'https://www.bittrade.co.jp',
        doc: 'https://api-doc.bittrade.co.jp',
      },
      api,
      fees: { trading: { feeSide: 'get', tierBased: false, percentage: true, maker: 0.002, taker: 0.002 } },
      commonCurrencies,
      options,
      features,
      exceptions: { exact: spotErrorCodes, broad: spotErrorTexts },
    });
  }

  /** What the option `<operation>Method` names. */
  private chosenMethod<Operation extends keyof Choices>(operation: Operation, params: Dict) {
    // Returns the chosen operation together with the parameters that are left. For "fetchBalance"
    // the default comes from the option `fetchBalanceMethod`, and `methodChoices` lists the names
    // that may be chosen. Callers have to send the returned parameters and not the original ones,
    // or the choice itself would go to the exchange.
    const usual = this.safeString(this.options, `${operation}Method`);
    return this.handleMethodAndParams<Choices[Operation][number]>(
      params,
      operation,
      methodChoices[operation],
      { usual },
    );
  }

  override async fetchTime(params: Dict = {}) {
    return this.safeInteger(await this.publicGetCommonTimestamp(params), 'data');
  }

  override async fetchMarkets(params: Dict = {}) {
    const [method, query] = this.chosenMethod('fetchMarkets', params);
    const rawMarkets = this.safeList(await this[method](query), 'data', []);
    // An empty list is treated as a failed answer and not as an exchange without markets;
    // otherwise every later lookup of a symbol would fail with a misleading error.
    if (rawMarkets.length > 0) return this.parseMarkets(rawMarkets);
    throw new NetworkError(`${this.id} fetchMarkets() returned empty response: ${this.json(rawMarkets)}`);
  }

  override parseMarket(raw: Dict): Market {
    const terms = spotMarketTerms(this, raw);
    // An absent ratio counts as 1, which means no leverage. A ratio of 4 makes `margin` true; two
    // absent ones make it false.
    const max = this.safeNumber(raw, 'leverage-ratio', 1);
    const superMax = this.safeNumber(raw, 'super-margin-leverage-ratio', 1);
    // The order of the spreads matters. The zero fees for OMG have to follow the shared terms to
    // replace them, and for other currencies the condition is false, which spreads nothing.
    // `limits` is rebuilt from the shared limits, because setting it to the leverage alone would
    // lose them.
    return this.buildMarket({
      ...terms,
      ...(this.safeCurrencyCode(terms.baseId) === 'OMG' && { maker: 0, taker: 0 }),
      margin: max > 1 || superMax > 1,
      limits: { ...terms.limits, leverage: { min: 1, max, superMax } as Dict },
      info: raw,
    });
  }

  /**
   * The language comes from the options and can be replaced through `params`.
   */
  override async fetchCurrencies(params: Dict = {}) {
    const response = await this.publicGetSettingsCurrencys({ language: this.options.language, ...params });
    return this.parseCurrencies(response.data);
  }

  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'name');
    const deposit = this.safeBool(raw, 'deposit-enabled');
    const withdraw = this.safeBool(raw, 'withdraw-enabled');
    // `visible` and `state` must match exactly, so an absent field counts as not offered.
    // `country-disabled` works the other way: absent means allowed.
    const isOffered = raw.visible === true && raw.state === 'online' && !raw['country-disabled'];
    const precision = this.safeTickSize(raw, 'withdraw-precision');
    // A currency is active when it is offered and can be both deposited and withdrawn; Boolean()
    // turns an unknown flag into false. The withdrawal step doubles as the least amount.
    return this.safeCurrencyStructure({
      id,
      code: this.safeCurrencyCode(id),
      name: this.safeString(raw, 'display-name'),
      type: 'crypto',
      active: Boolean(isOffered && deposit && withdraw),
      deposit,
      withdraw,
      precision,
      limits: {
        amount: { min: precision, max: undefined },
        deposit: { min: this.safeNumber(raw, 'deposit-min-amount'), max: undefined },
        withdraw: { min: this.safeNumber(raw, 'withdraw-min-amount'), max: undefined },
      },
      info: raw,
    });
  }

  /**
   * The endpoint answers for one market, so this sends a request per symbol, one after another.
   * Without `symbols` it goes through all loaded markets, which can take long.
   */
  override async fetchTradingLimits(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const limits: { [symbol: string]: Dict } = {};
    for (const symbol of symbols ?? this.symbols!) {
      limits[symbol] = await this.fetchTradingLimitsById(this.marketId(symbol), params);
    }
    return limits;
  }

  /**
   * Takes the exchange's own market id, not a symbol, and so does not need the markets to be
   * loaded.
   */
  async fetchTradingLimitsById(marketId: string, params: Dict = {}): Promise<Dict> {
    const response = await this.publicGetCommonExchange({ symbol: marketId, ...params });
    return this.parseTradingLimits(this.safeDict(response, 'data', {}));
  }

  parseTradingLimits(raw: Dict, symbol?: Str): Dict {
    return readTradingLimits(this, raw);
  }

  /** The step of prices says nothing about costs here. */
  override costToPrecision(symbol: string, cost: string | number): string;
  override costToPrecision(symbol: string, cost?: string | number): Str;
  override costToPrecision(symbol: string, cost?: string | number): Str {
    // A cost is cut and not rounded, so it does not exceed what the caller named: with a step of
    // 0.01, 12.349 becomes "12.34". Without a known step it is written out unchanged.
    const step = this.market(symbol).precision.cost;
    if (cost === undefined || step === undefined) return this.numberToString(cost);
    return this.decimalToPrecision(cost, TRUNCATE, step, this.precisionMode);
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.marketGetDetailMerged({ symbol: market.id, ...params });
    // The ticker lies under `tick`, but its time is taken from the envelope around it.
    return this.atTimeOf(response, this.parseTicker(this.recordOf(response.tick), market));
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // Resolved before the request, and used after it to filter the answer, which covers the
    // markets in one list.
    const wanted = this.marketSymbols(symbols);
    const response = await this.marketGetTickers(params);
    const tickers = this.recordsOf(response.data).map((raw) =>
      this.atTimeOf(response, this.parseTicker(raw, this.safeMarket(this.safeString(raw, 'symbol')))),
    );
    return this.filterByArrayTickers(tickers, 'symbol', wanted);
  }

  /**
   * Replaces both forms of the time in a copy of the ticker. They have to be set together, as
   * `datetime` was already derived from the earlier timestamp.
   */
  private atTimeOf(response: Dict, ticker: Ticker): Ticker {
    const timestamp = this.safeInteger(response, 'ts');
    return { ...ticker, timestamp, datetime: this.iso8601(timestamp) };
  }

  override parseTicker(raw: Dict, market?: Market) {
    return this.safeTicker({ ...tickerTerms(raw), timestamp: this.safeInteger(raw, 'ts') }, market);
  }

  /**
   * The request uses `type` for the depth step. A market type under the same key in `params` would
   * overwrite "step0", as the parameters are spread last, so it is taken out first.
   */
  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    return readOrderBook(
      this,
      await this.marketGetDepth({ symbol: market.id, type: 'step0', ...this.withoutMarketType(params) }),
      market,
    );
  }

  override async fetchTrades(symbol: string, since?: Int, limit: Int = 1000, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // A limit of 5000 is sent as 2000 and one of 50 as 50. The default of 1000 applies when
    // `limit` is undefined; a null passes through `limit &&` as null, whereas Math.min() would
    // turn it into 0.
    const request = { symbol: market.id, size: limit && Math.min(limit, 2000) };
    const response = await this.marketGetHistoryTrade({ ...request, ...params });
    // The trades come grouped in batches and are laid out as one list before they are parsed.
    return this.parseTrades(tradesOfBatches(response), market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // Both the size and the start are sent, so the exchange narrows the list itself; parseTrades()
    // applies them once more to the answer.
    const start = { symbol: market?.id, size: limit, 'start-time': since };
    // The range of a caller may be too long.
    const [request, query] = this.isPartOfHistory(params)
      ? this.handleUntilOption('end-time', start, params)
      : [start, params];
    const response = await this.privateGetOrderMatchresults({ ...request, ...query });
    return this.parseTrades(response.data, market, since, limit);
  }

  /**
   * No market is handed to the parser, since a trade names its own symbol.
   */
  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetOrderOrdersIdMatchresults({ id, ...params });
    return this.parseTrades(response.data, undefined, since, limit);
  }

  /**
   * Reads public trades and the user's own alike, so several fields have more than one key and the
   * first one present is taken. `filled-amount` comes before `amount`, because an own trade tells
   * what was filled.
   */
  override parseTrade(raw: Dict, market?: Market) {
    return this.safeTrade({
      id: this.safeStringN(raw, ['id', 'trade-id', 'tradeId']),
      order: this.safeString(raw, 'order-id'),
      timestamp: this.safeInteger2(raw, 'ts', 'created-at'),
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      ...sideAndType(raw),
      takerOrMaker: this.safeString(raw, 'role'),
      price: this.safeString(raw, 'price'),
      amount: this.safeString2(raw, 'filled-amount', 'amount'),
      fee: feeOfTrade(this, raw, this.safeText(raw, 'filled-fees'), this.safeString(raw, 'fee-currency')),
      info: raw,
    });
  }

  override async fetchOHLCV(
    symbol: string,
    timeframe = '1m',
    since?: Int,
    limit: Int = 1000,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const period = this.translate(this.timeframes, timeframe);
    // Follows the same rule as the public trades: at most 2000 are asked for, and 1000 by default.
    const request = { symbol: market.id, period, size: limit && Math.min(limit, 2000) };
    const response = await this.marketGetHistoryKline({ ...request, ...params });
    return this.parseOHLCVs(response.data, market, timeframe, since, limit);
  }

  override parseOHLCV(raw: Dict, market?: Market) {
    return readCandle(this, raw);
  }

  /**
   * The entries keep their raw fields, since parseAccount() spreads them before it sets `id` and
   * `type` as strings.
   */
  override async fetchAccounts(params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetAccountAccounts(params);
    return this.parseAccounts(this.safeRecords(response, 'data'));
  }

  override parseAccount(raw: Dict): Account {
    return { ...raw, id: this.safeString(raw, 'id'), type: this.safeString(raw, 'type'), info: raw };
  }

  /**
   * Accounts without an id are dropped first, as the id is what the callers need. Of a margin
   * account "1" and a spot account "2" it returns "2"; with no spot account it falls back to the
   * first one left. It throws when none remain, before a request goes out without an account.
   */
  private async spotAccountId(): Promise<string> {
    const accounts = (await this.loadAccounts()).filter(({ id }) => id !== undefined);
    const account = accounts.find(({ type }) => type === 'spot') ?? accounts[0];
    if (account === undefined) throw new ExchangeError(`${this.id} could not find a spot account`);
    return account.id!;
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [method, query] = this.chosenMethod('fetchBalance', params);
    // The account id fills {id} of the path. It is placed before the query, so a caller's own `id`
    // takes its place.
    return this.parseBalance(await this[method]({ id: await this.spotAccountId(), ...query }));
  }

  override parseBalance(response: Dict) {
    return this.safeBalance({ info: response, ...foldBalanceParts(this, response.data) });
  }

  /**
   * The request is built before the account is looked up, so wrong arguments fail without asking
   * for it. Both steps come before the order is sent.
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
    const market = this.market(symbol);
    // The name of the endpoint is needed here; createOrderRequest() gets the untouched `params`
    // and takes the choice out itself.
    const [method] = this.chosenMethod('createOrder', params);
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    const response = await this[method]({ 'account-id': await this.spotAccountId(), ...request });
    // When a market buy was given by cost, the `amount` argument is money to spend and not a
    // quantity of the base currency, so the order is returned without an amount.
    const isMarketBuy = type === 'market' && side === 'buy';
    const order = {
      id: this.safeString(response, 'data'),
      symbol: market.symbol,
      type,
      side,
      price,
      amount: isMarketBuy && this.buysByCost(params) ? undefined : amount,
      info: response,
    };
    return this.requireOrderId(this.safeOrder(order, market));
  }

  /** All but the account, which has to be asked for. */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    // The parameters are used up step by step: first the choice of endpoint, then the cost, then
    // the client id. Each step hands on the rest, and what remains at the end is checked. Reading
    // from `params` again would bring back keys that were already consumed.
    const [, afterMethod] = this.chosenMethod('createOrder', params);
    const isMarketBuy = type === 'market' && side === 'buy';
    // For a market buy the size is what to spend; for other orders it is the amount as given.
    const [size, afterCost] = isMarketBuy
      ? this.marketBuyCost(amount, price, afterMethod)
      : [amount, afterMethod];
    const [clientOrderId, rest] = this.handleParamString2(afterCost, 'clientOrderId', 'client-order-id');
    const query = this.refuseUnreadParameters('createOrder', rest);
    // Whether a type needs a price is decided by the table alone. Those types fail without one,
    // and the others refuse one, as it would not be sent.
    const hasPrice = pricedOrderTypes.includes(type);
    if (hasPrice) this.checkRequiredArgument('createOrder', price, 'price');
    else this.refuseUnsentPrice('createOrder', type, price);
    // Side and type go out as one word such as "buy-limit", which sideAndType() takes apart again
    // when an order is read. The plus binds tighter than `??`, so the broker's prefix goes before
    // a generated id and not before one the caller chose.
    return {
      symbol: this.marketId(symbol),
      type: `${side}-${type}`,
      'client-order-id': clientOrderId ?? this.safeString(this.options.broker, 'id', '') + this.uuid(),
      // A market buy names what it spends here, at the step of amounts.
      amount: this.amountToPrecision(symbol, size),
      price: hasPrice ? this.priceToPrecision(symbol, price) : undefined,
      ...query,
    };
  }

  /** Whether the caller of a market buy named what to spend, and no amount. */
  private buysByCost(params: Dict): boolean {
    // By default the option is true: amount 2 at price 100 then counts as an order by amount, and
    // this returns false. It returns true if the caller turned the option off or gave a `cost`. It
    // must agree with how marketBuyCost() reads the same parameters.
    const [needsPrice] = this.handleOptionAndParams(
      params,
      'createOrder',
      'createMarketBuyOrderRequiresPrice',
      true,
    );
    return !needsPrice || this.safeText(params, 'cost') !== undefined;
  }

  /**
   * The cost is in the quote currency.
   */
  override async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createSpotOrderWithCost(symbol, 'buy', cost, params);
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}): Promise<Order> {
    const response = await this.privatePostOrderOrdersIdSubmitcancel({ id });
    // The answer has to say "ok" before the order may be reported as canceled below.
    this.requireOrderProof(response.status === 'ok', 'cancelOrder');
    // The answer is an envelope and not an order, so id and status are filled in from what is
    // known. They must follow the spread, or the parsed values would replace them.
    return { ...this.parseOrder(response), id, status: 'canceled' };
  }

  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    // Accepts both spellings of the client ids and prefers `clientOrderIds`. The default refers to
    // `ownIds`, so that name has to be bound earlier in the pattern.
    const { 'client-order-ids': ownIds, clientOrderIds = ownIds, ...query } = params;
    // Client ids take the place of `ids`; the two are not sent together by this request.
    const request =
      clientOrderIds === undefined ? { 'order-ids': ids } : { 'client-order-ids': clientOrderIds };
    const response = await this.privatePostOrderOrdersBatchcancel({ ...request, ...query });
    return this.requireOrderIds(this.parseCancelOrders(response), 'cancelOrders');
  }

  parseCancelOrders(response: Dict): Order[] {
    // Results are read from the envelope and from its `data` and joined into one list.
    return [...readCancelResults(this, response), ...readCancelResults(this, response.data)];
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    // The default of a destructured name is evaluated when the value is undefined, so the account
    // is not looked up if the caller passed `account-id`.
    const { 'account-id': accountId = await this.spotAccountId(), ...query } = params;
    const request = { symbol: this.marketOrNull(symbol)?.id, 'account-id': accountId };
    const response = await this.privatePostOrderOrdersBatchCancelOpenOrders({ ...request, ...query });
    const counts = this.safeDict(response, 'data', {});
    // The answer holds counts and no orders. They are checked before a result is returned, and
    // then kept in the `info` of a single order.
    checkCancelCounts(this, counts);
    return [this.safeOrder({ info: counts })];
  }

  /**
   * `symbol` is not needed, because the order names its own market and parseOrder() finds it.
   */
  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetOrderOrdersId({ id, ...params });
    return this.parseFoundOrder(response.data);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersByStates(allOrderStates, symbol, since, limit, params);
  }

  /**
   * Closed orders include the canceled ones, also those that were partly filled before.
   */
  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersByStates('filled,partial-canceled,canceled', symbol, since, limit, params);
  }

  /** Needs a symbol, unless the option `fetchOpenOrdersMethod` is "fetchOpenOrdersV2". */
  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The choices are two methods of this class and not endpoints, so both must keep the same
    // parameters. The choice is taken out of `params` before the call.
    const [method, query] = this.chosenMethod('fetchOpenOrders', params);
    return this[method](symbol, since, limit, query);
  }

  async fetchOpenOrdersV1(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // Checked before any request, since this variant lists orders by state for one market.
    this.checkRequiredArgument('fetchOpenOrdersV1', symbol, 'symbol');
    return this.fetchOrdersByStates('pre-submitted,submitted,partial-filled', symbol, since, limit, params);
  }

  /**
   * Asks for the open orders of an account, so a symbol may be left out. The limit is sent as
   * `size`.
   */
  async fetchOpenOrdersV2(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const { 'account-id': accountId, ...query } = params;
    const request = {
      symbol: market?.id,
      'account-id': accountId ?? (await this.spotAccountId()),
      size: limit,
    };
    const response = await this.privateGetOrderOpenOrders({ ...request, ...query });
    return this.parseOrders(response.data, market, since, limit);
  }

  /**
   * The shared way behind the listings by state. `states` is a list joined by commas. Neither
   * `since` nor `limit` is put into the request; they are applied to the orders that came back.
   */
  async fetchOrdersByStates(states: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [method, query] = this.chosenMethod('fetchOrdersByStates', params);
    const response = await this[method]({ states, symbol: market?.id, ...query });
    return this.parseOrders(response.data, market, since, limit);
  }

  parseOrderStatus(state: Str): Str {
    return this.translate(spotOrderStatuses, state);
  }

  override parseOrder(raw: Dict, market?: Market) {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    const { side, type } = sideAndType(raw);
    // What was filled, what it cost and the fee are worked out by one shared function, which deals
    // with the field names.
    const { filled, cost, feeCost } = fillOfOrder(raw);
    // The state is read if a type is present; the answer to a cancel has none and so gets no
    // status here. The fee is taken from what the user receives: for BTC/JPY a sale pays it in JPY
    // and a purchase in BTC.
    return this.safeOrder(
      {
        id: this.safeString(raw, 'id'),
        clientOrderId: this.safeString(raw, 'client-order-id'),
        timestamp: this.safeInteger(raw, 'created-at'),
        symbol: own.symbol,
        type,
        side,
        status: type && this.parseOrderStatus(this.safeString(raw, 'state')),
        price: this.safeString(raw, 'price'),
        // A market buy names what it may spend in the place of the amount.
        amount: type === 'market' && side === 'buy' ? undefined : this.safeString(raw, 'amount'),
        filled,
        cost,
        fee: feeCost && { cost: feeCost, currency: side === 'sell' ? own.quote : own.base },
        info: raw,
      },
      own,
    );
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionsOfType('deposit', code, since, limit, params);
  }

  /**
   * Sends "withdraw", the word of the exchange, which parseTransaction() later turns into
   * "withdrawal".
   */
  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionsOfType('withdraw', code, since, limit, params);
  }

  private async fetchTransactionsOfType(type: string, code: Str, since: Int, limit: Int, params: Dict) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // No limit gives 100, 500 is lowered to 100, and 20 stays 20. The same size is used again when
    // the answer is parsed.
    const size = Math.min(limit ?? 100, 100);
    const request = { type, from: 0, currency: currency?.id, size };
    const response = await this.privateGetQueryDepositWithdraw({ ...request, ...params });
    return this.parseTransactions(response.data, currency, since, size);
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    // Tells prepareWithdrawal() that this request can carry both a tag and a network.
    const sends = { tag: true, network: true };
    const { currency, memo, network, query } = await this.prepareWithdrawal(
      code,
      address,
      tag,
      params,
      sends,
    );
    // Without a network `chain` stays undefined, so the request names none.
    const chain = network && this.chainOf(currency, network);
    const request = { address, amount, currency: currency.id.toLowerCase(), 'addr-tag': memo, chain };
    const response = await this.privatePostDwWithdrawApiCreate({ ...request, ...query });
    // The answer is wrapped as a transaction so that its id can be checked; parseTransaction()
    // finds that id under `data`.
    return this.requireWithdrawalId(this.parseTransaction(this.recordOf(response), currency));
  }

  /** "usdterc20", but "trc20usdt". */
  private chainOf(currency: Currency, network: string): string {
    // The network is raised for the lookup and lowered for the request, so "trc20" and "TRC20"
    // lead to the same chain.
    const name = this.networkCodeToId(network.toUpperCase(), currency.code).toLowerCase();
    return name === 'erc20' ? currency.id + name : name + currency.id;
  }

  parseTransactionStatus(state: Str): Str {
    return this.translate(transactionStatuses, state);
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency'));
    const type = this.safeString(raw, 'type');
    // The fee loses its sign, so -0.5 is told as 0.5, and it is counted in the currency that was
    // moved. A type other than "withdraw" is kept as it is.
    return this.withDatetimes({
      // The answer to a withdrawal holds nothing but the new id.
      id: this.safeString2(raw, 'id', 'data'),
      txid: this.safeString(raw, 'tx-hash'),
      timestamp: this.safeInteger(raw, 'created-at'),
      updated: this.safeInteger(raw, 'updated-at'),
      type: type === 'withdraw' ? 'withdrawal' : type,
      currency: code,
      network: this.safeStringUpper(raw, 'chain'),
      address: this.safeString(raw, 'address'),
      tag: this.safeString(raw, 'address-tag'),
      amount: this.safeNumber(raw, 'amount'),
      status: this.parseTransactionStatus(this.safeString(raw, 'state')),
      fee: { currency: code, cost: this.parseNumber(Precise.stringAbs(this.safeString(raw, 'fee'))) },
      info: raw,
    });
  }

  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    const own = this.safeCurrency(this.safeString(raw, 'currency'), currency);
    const chain = this.safeString(raw, 'chain');
    return {
      currency: own.code,
      network: Object.values(own.networks).find(({ id }) => id === chain)?.network,
      address: this.checkAddress(this.safeString(raw, 'address')),
      tag: this.safeText(raw, 'addressTag'),
      info: raw,
    };
  }

  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}) {
    const [filledPath, fields] = this.resolvePath(path, params);
    // The group decides the prefix: "market" gives /market/, "v2Public" and "v2Private" give /v2/,
    // and the others the version, /v1/.
    const prefix = group === 'market' ? group : group.startsWith('v2') ? 'v2' : this.version;
    const fullPath = `/${prefix}/${filledPath}`;
    const url = this.implodeHostname(this.urls.api[group]) + fullPath;
    // Matches "private" and "v2Private" alike; without the `i` flag the second would go out
    // unsigned.
    if (!/private$/i.test(group)) return { url: this.withQuery(url, fields), method };
    const timestamp = this.milliseconds();
    // The signature gets the path with its prefix and the bare host. These have to be the same as
    // in the URL, so a change to the prefix must happen before this line.
    return signInQuery(this, { method, url, host: this.hostname!, path: fullPath, fields, timestamp });
  }

  override handleErrors(...answer: Parameters<BittradeApi['handleErrors']>) {
    const [, , url, , , body, response] = answer;
    // Runs before the general handling, so that a refusal concerning an order can raise its own
    // error first. The holes in the pattern above skip arguments by position: the URL is the
    // third, the body the sixth and the parsed answer the seventh.
    checkOrderOfRefusal(url, response, `${this.id} ${body}`);
    return super.handleErrors(...answer);
  }

  override checkResponse(response: Dict, message: string) {
    checkEnvelope(this, response, message);
  }
}
