/*
 * Connects the unified exchange interface to Foxbit's REST API for spot trading. A typical method
 * loads the markets, turns unified arguments into a request, calls an operation that belongs to
 * the table of paths and hands the answer to a parser. `sign` makes the address of a call and, for
 * private endpoints, its signature, while `checkResponse` turns an error in the answer into an
 * exception. New orders and replacements have separate request builders, which settle the order
 * type first because price and size depend on it. The builders look up market ids and precisions
 * without waiting, so the markets must be loaded before they run.
 */
import { lacks, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { InvalidOrder } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import { Precise } from '../../base/precise.ts';
import { DECIMAL_PLACES } from '../../base/precision.ts';
import type {
  Currency,
  DepositAddress,
  Dict,
  ExchangeStatus,
  Int,
  LedgerEntry,
  Market,
  Num,
  OHLCV,
  Order,
  OrderRequest,
  OrderSide,
  OrderType,
  Str,
  Strings,
  Ticker,
  Trade,
  TradingFee,
  TradingFees,
  Transaction,
} from '../../base/records.ts';
import {
  api,
  editableTypes,
  errorCodes,
  features,
  ledgerTypes,
  listRules,
  networks,
  orderStatuses,
  orderTypes,
  serviceStatuses,
  timeframes,
  transactionStatuses,
  waitingTypes,
} from './tables.ts';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface FoxbitApi extends Endpoints<typeof api> {}
/**
 * Empty on purpose of typing: it merges with the interface of the same name, so operations such as
 * `v3PublicGetCurrencies` can be called on `this` with their types although no method is written
 * out.
 */
export class FoxbitApi extends Exchange {}

/** Foxbit: Brazilian spot markets; precisions are counts of decimal places. */
export class foxbit extends FoxbitApi {
  override describe(): Dict {
    // Merged over the general description, so a key left out here keeps the value from `Exchange`.
    // Within `has`, `lacks` is spread after `supports` and wins if a name stands in both.
    return this.deepExtend(super.describe(), {
      id: 'foxbit',
      name: 'Foxbit',
      comment: 'Foxbit Exchange',
      countries: ['pt-BR'],
      version: '1',
      rateLimit: 33.334,
      precisionMode: DECIMAL_PLACES,
      orderRules: { types: 'any' },
      listRules,
      has: {
        ...supports(`
          CORS spot cancelAllOrders cancelOrder createLimitBuyOrder createLimitSellOrder createMarketBuyOrder
          createMarketSellOrder createOrder createOrders editOrder fetchBalance fetchCanceledOrders
          fetchClosedOrders fetchCurrencies fetchDepositAddress fetchDeposits fetchL2OrderBook fetchLedger
          fetchMarkets fetchMyTrades fetchOHLCV fetchOpenOrders fetchOrder fetchOrderBook fetchOrders
          fetchOrdersByStatus fetchStatus fetchTicker fetchTickers fetchTrades fetchTradingFee fetchTradingFees
          fetchTransactions fetchWithdrawals loadMarkets withdraw`),
        ...lacks('sandbox', 'ws'),
      },
      timeframes,
      urls: {
        api: {
          public: 'https://api.foxbit.com.br',
          private: 'https://api.foxbit.com.br',
          status: 'https://metadata-v2.foxbit.com.br/api',
        },
        www: 'https://app.foxbit.com.br',
        doc: 'https://docs.foxbit.com.br',
      },
      api,
      fees: { trading: { feeSide: 'get', tierBased: false, percentage: true, taker: 0.005, maker: 0.0025 } },
      options: { sandboxMode: false, networks },
      features,
      exceptions: { exact: errorCodes, broad: {} },
    });
  }

  /** `updated` is the exchange's own text of a date. */
  override async fetchStatus(params: Dict = {}): Promise<ExchangeStatus> {
    // The status comes from a host of its own; `sign` recognises the version "status" and picks
    // that address.
    const response = await this.statusPublicGetStatus(params);
    // The empty default lets `attributes.updatedAt` be read when the answer has no attributes; the
    // date is then undefined.
    const attributes = this.safeDict(response.data, 'attributes', {});
    return {
      status: this.translate(serviceStatuses, this.safeString(attributes, 'status')),
      updated: attributes.updatedAt || undefined,
      eta: undefined,
      url: undefined,
      info: response,
    };
  }

  override async fetchCurrencies(params: Dict = {}) {
    const response = await this.v3PublicGetCurrencies(params);
    return this.parseCurrencies(response.data);
  }

  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString(raw, 'symbol');
    const code = this.safeCurrencyCode(id);
    const precision = this.safeInteger(raw, 'precision');
    // The same object is handed to the currency and to each of its networks, as the minimums are
    // read from the currency's record and not from the single chain.
    const limits = {
      amount: { min: undefined, max: undefined },
      deposit: { min: this.safeNumber(raw.deposit_info, 'min_amount'), max: undefined },
      withdraw: { min: this.safeNumber(raw.withdraw_info, 'min_amount'), max: undefined },
    };
    // A network is open for deposits or withdrawals only if its own `status` is exactly "ENABLED",
    // so a missing status counts as closed.
    const chains = this.safeRecords(raw, 'networks').map((chain) =>
      this.safeNetwork({
        id: chain.code,
        network: this.networkIdToCode(this.safeString(chain, 'code'), code),
        name: chain.name,
        active: true,
        deposit: this.safeString(chain.deposit_info, 'status') === 'ENABLED',
        withdraw: this.safeString(chain.withdraw_info, 'status') === 'ENABLED',
        fee: this.safeString(chain.withdraw_info, 'fee'),
        precision,
        limits,
        info: raw,
      }),
    );
    // For the currency as a whole the flags are booleans named `enabled`, unlike the status words
    // of the networks, and a missing one counts as false. The networks are keyed by their unified
    // code.
    return this.safeCurrencyStructure({
      id,
      code,
      name: this.safeString(raw, 'name'),
      type: this.safeStringLower(raw, 'type'),
      active: true,
      deposit: this.safeBool(raw.deposit_info, 'enabled', false),
      withdraw: this.safeBool(raw.withdraw_info, 'enabled', false),
      fee: this.safeNumber(raw.withdraw_info, 'fee'),
      precision,
      limits,
      networks: this.indexBy(chains, 'network'),
      info: raw,
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    const response = await this.v3PublicGetMarkets(params);
    return this.parseMarkets(response.data);
  }

  override parseMarket(raw: Dict): Market {
    // Serves for both price and cost, since both are counted in the quote currency. With a
    // precision of 2, 12.34 fits and 12.345 does not.
    const quoteDecimals = this.safeInteger(raw.quote, 'precision');
    return this.buildMarket({
      id: this.safeString(raw, 'symbol'),
      baseId: this.safeString(raw.base, 'symbol'),
      quoteId: this.safeString(raw.quote, 'symbol'),
      active: true,
      taker: this.safeNumber(raw.default_fees, 'taker'),
      maker: this.safeNumber(raw.default_fees, 'maker'),
      percentage: true,
      tierBased: false,
      feeSide: 'get',
      precision: {
        amount: this.safeInteger(raw.base, 'precision'),
        price: quoteDecimals,
        cost: quoteDecimals,
      },
      limits: {
        amount: { min: this.safeNumber(raw, 'quantity_min') },
        price: { min: this.safeNumber(raw, 'price_min') },
      },
      info: raw,
    });
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.v3PublicGetMarketsMarketTicker24hr({ market: market.id, ...params });
    return this.parseTicker(this.recordOf(response.data), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    // No symbols are sent: the tickers of all markets are asked for, and `wanted` comes into play
    // when the answer is parsed.
    const response = await this.v3PublicGetMarketsTicker24hr(params);
    return this.parseTickers(this.safeList(response, 'data'), wanted);
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    const day = this.safeDict(raw, 'rolling_24h');
    // Without the empty default, taking `bid` and `ask` out of a missing `best` would throw.
    const { bid, ask } = this.safeDict(raw, 'best', {});
    // The time is that of the last trade, not of the answer, so it can be old in a quiet market.
    // Prices and volumes are read as text and become numbers later.
    const ticker = {
      symbol: this.safeSymbol(this.safeString(raw, 'market_symbol'), market, undefined, 'spot'),
      timestamp: this.parseDate(this.safeString(raw.last_trade, 'date')),
      high: this.safeString(day, 'high'),
      low: this.safeString(day, 'low'),
      bid: this.safeString(bid, 'price'),
      bidVolume: this.safeString(bid, 'volume'),
      ask: this.safeString(ask, 'price'),
      askVolume: this.safeString(ask, 'volume'),
      open: this.safeString(day, 'open'),
      last: this.safeString(raw.last_trade, 'price'),
      change: this.safeString(day, 'price_change'),
      percentage: this.safeString(day, 'price_change_percent'),
      baseVolume: this.safeString(day, 'volume'),
      quoteVolume: this.safeString(day, 'quote_volume'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Without a limit a depth of 20 is asked for. A limit of 0 is sent as it is, since `??`
    // replaces only undefined and null.
    const request = { market: market.id, depth: limit ?? 20 };
    const response = await this.v3PublicGetMarketsMarketOrderbook({ ...request, ...params });
    return this.parseOrderBook(response, market.symbol, this.safeInteger(response, 'timestamp'));
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The end of the range is taken out of `params` here, or it would also be sent under its
    // unified name beside `end_time`.
    const [range, query] = this.rangeAndParams(since, params);
    const request = { market: market.id, ...range, page_size: limit };
    const response = await this.v3PublicGetMarketsMarketTradesHistory({ ...request, ...query });
    return this.parseTrades(response.data, market, since, limit);
  }

  /**
   * Public trades and the account's own both come here, so side and amount are looked up under two
   * names each. The symbol is taken from `market` alone, so a caller has to pass it; both callers
   * do.
   */
  override parseTrade(raw: Dict, market?: Market): Trade {
    return this.safeTrade(
      {
        id: this.safeString(raw, 'id'),
        timestamp: this.parseDate(raw.created_at),
        symbol: market?.symbol,
        side: this.safeStringLower2(raw, 'taker_side', 'side'),
        price: this.safeString(raw, 'price'),
        amount: this.safeString2(raw, 'volume', 'quantity'),
        fee: {
          cost: this.safeString(raw, 'fee'),
          currency: this.safeCurrencyCode(this.safeString(raw, 'fee_currency_symbol')),
        },
        info: raw,
      },
      market,
    );
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Decided before a request is built, because the paging helper makes its own calls and the
    // code below covers a single one.
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic('fetchOHLCV', symbol, since, limit, timeframe, params);
    }
    const market = this.market(symbol);
    const [range, query] = this.rangeAndParams(since, params);
    const interval = this.translate(this.timeframes, timeframe);
    const request = { market: market.id, interval, ...range, limit };
    const response = await this.v3PublicGetMarketsMarketCandlesticks({ ...request, ...query });
    // The rows are the answer itself, not a `data` field within it as with most of the other
    // lists.
    return this.parseOHLCVs(response, market, timeframe, since, limit);
  }

  /**
   * Returns the range in the exchange's names together with the parameters that remain. Times go
   * out as ISO 8601 text: 1700000000000 becomes 2023-11-14T22:13:20.000Z.
   */
  private rangeAndParams(since: Int, params: Dict): [range: Dict, params: Dict] {
    const [until, query] = this.handleParamInteger2(params, 'until', 'till');
    return [{ start_time: this.iso8601(since), end_time: this.iso8601(until) }, query];
  }

  /**
   * A row is an array read by position: 0 is the time, 1 to 4 are open, high, low and close, and 6
   * is the volume. Index 5 is passed over, so the indexes do not simply count on.
   */
  override parseOHLCV(row: unknown[], market?: Market): OHLCV {
    return [
      this.safeInteger(row, 0),
      this.safeNumber(row, 1),
      this.safeNumber(row, 2),
      this.safeNumber(row, 3),
      this.safeNumber(row, 4),
      this.safeNumber(row, 6),
    ];
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.v3PrivateGetAccounts(params));
  }

  override parseBalance(response: Dict) {
    const balance = { info: response };
    // A currency is added under its unified code. All three amounts come from the exchange, so
    // none is worked out from the other two here.
    for (const raw of this.safeRecords(response, 'data')) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'currency_symbol')), {
        free: this.safeString(raw, 'balance_available'),
        used: this.safeString(raw, 'balance_locked'),
        total: this.safeString(raw, 'balance'),
      });
    }
    return this.safeBalance(balance);
  }

  override async fetchTradingFees(params: Dict = {}): Promise<TradingFees> {
    await this.loadMarkets();
    const response = await this.v3PrivateGetMeFeesTrading(params);
    const fees = this.parseEach(response.data, (raw) => this.parseTradingFee(raw));
    // Keyed by unified symbol, so a caller finds a fee as `fees['BTC/BRL']`.
    return this.indexBy(fees, 'symbol');
  }

  parseTradingFee(raw: Dict, market?: Market): TradingFee {
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'market_symbol'), market),
      maker: this.safeNumber(raw, 'maker'),
      taker: this.safeNumber(raw, 'taker'),
      percentage: true,
      tierBased: true,
    };
  }

  /**
   * `amount` is in the base currency, but for the type "instant", which counts like a price. Parameters:
   * `triggerPrice`, `timeInForce`, `postOnly`, `clientOrderId`.
   */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    // Has to finish before the request is built, since `createOrderRequest` looks up the market id
    // and the precisions without waiting for them.
    await this.loadMarkets();
    const response = await this.v3PrivatePostOrders(
      this.createOrderRequest(symbol, type, side, amount, price, params),
    );
    // The order stands at the top level of this answer. The market is passed along for a record
    // that does not name its own.
    return this.requireOrderId(this.parseOrder(response, this.market(symbol)));
  }

  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    await this.loadMarkets();
    // All requests are built before the batch is sent, so one order with bad arguments throws and
    // none of them is placed. Each order brings its own parameters; those of the call belong to
    // the batch as a whole.
    const data = orders.map(({ symbol, type, side, amount, price, params: own }) =>
      this.createOrderRequest(symbol, type, side, amount, price, own),
    );
    const query = this.refuseUnreadParameters('createOrders', params);
    const response = await this.v3PrivatePostOrdersBatch({ data, ...query });
    // No market is passed, as the orders may belong to different ones and each record is read by
    // its own `market_symbol`.
    return this.requireOrderIds(this.parseOrders(this.safeList(response, 'data')));
  }

  /**
   * Shared by the single and the batch call. The type is settled first, because it decides whether
   * a price is required, whether a trigger is, and under which name the size goes out.
   */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const givenType = this.typeAmong(orderTypes, type, orderTypes.join(', ').toLowerCase());
    const trigger = this.priceToPrecision(symbol, params.triggerPrice);
    // A trigger price swaps the given type for the one that `waitingTypes` assigns to it; without
    // a trigger the type stays as given.
    const ownType = trigger ? this.translate(waitingTypes, givenType) : givenType;
    const isStop = ownType.startsWith('STOP');
    // Reached when a stop type was asked for by name but `triggerPrice` is missing: such an order
    // would go out without its `stop_price`.
    if (isStop && !trigger) throw new InvalidOrder(`Invalid order type: ${ownType}. Must have triggerPrice.`);
    // Tested by the ending, so a stop type that ends in "LIMIT" needs a price just as a plain
    // "LIMIT" does.
    const isLimit = ownType.endsWith('LIMIT');
    if (isLimit) this.checkRequiredArgument('createOrder', price, 'price');
    else this.refuseUnsentPrice('createOrder', type, price);
    // Every type that is not a limit is passed on as a market order here. `terms` holds the
    // parameters that remain once post-only is settled.
    const [isPostOnly, terms] = this.handlePostOnly(!isLimit, false, params);
    // Takes out what the request below sends under names of its own. For an order that does not
    // wait, `triggerPrice` is left in, so it reaches the check for unread parameters and is not
    // dropped silently.
    const rest = this.omit(terms, 'timeInForce', 'clientOrderId', isStop ? 'triggerPrice' : []);
    // Terms that were not given stay undefined: `post_only` is either true or undefined, not
    // false. The remaining parameters are spread last and so win over fields of the same name.
    return {
      market_symbol: this.marketId(symbol),
      side: side.toUpperCase(),
      type: ownType,
      time_in_force: this.safeStringUpper(terms, 'timeInForce') || undefined,
      post_only: isPostOnly || undefined,
      stop_price: trigger,
      ...this.sizeOfOrder('createOrder', symbol, ownType, amount),
      price: isLimit ? this.priceToPrecision(symbol, price) : undefined,
      client_order_id: this.safeText(terms, 'clientOrderId'),
      ...this.refuseUnreadParameters('createOrder', this.withoutMarketType(rest)),
    };
  }

  /** Cancels the order and places a new one in one request. The `price` of a "stop_market" order is its trigger. */
  override async editOrder(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ) {
    // Checked before anything is loaded, as both the market id and the precisions of the new order
    // depend on the symbol.
    this.checkRequiredArgument('editOrder', symbol, 'symbol');
    await this.loadMarkets();
    // Built before the check that follows, which needs the type in the exchange's spelling. Bad
    // arguments also fail here, while the old order is still untouched.
    const request = this.editOrderRequest(id, symbol, type, side, amount, price, params);
    // A `stop_price` among the parameters would stay outside of the new order: only its type makes it wait.
    const ownType = request.create.type;
    await this.requirePlainOrder('editOrder', { id, symbol, type: ownType, params: {} });
    const response = await this.v3PrivatePostOrdersCancelReplace(request);
    // Only the `create` part of the answer describes the new order, so the id handed back is the
    // new one and not the `id` argument.
    const order = this.parseOrder(this.recordOf(response.create), this.market(symbol));
    return this.notePlainOrder(this.requireOrderId(order, 'editOrder'), ownType, {});
  }

  editOrderRequest(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    this.checkRequiredArgument('editOrder', type, 'type');
    this.checkRequiredArgument('editOrder', side, 'side', ['buy', 'sell']);
    const ownType = this.typeAmong(editableTypes, type);
    // The one price argument goes out under a name that depends on the type: 100 becomes `price`
    // for "LIMIT" and `stop_price` for "STOP_MARKET". Other types have no key, and a price given
    // with them goes to `refuseUnsentPrice`.
    const priceKey = this.safeString({ LIMIT: 'price', STOP_MARKET: 'stop_price' }, ownType);
    if (priceKey) this.checkRequiredArgument('editOrder', price, 'price');
    else this.refuseUnsentPrice('editOrder', type, price);
    // `cancel` names the old order and `create` holds the whole new one, so nothing is carried
    // over from the old order here. Without a `priceKey` the last spread in `create` adds nothing.
    return {
      mode: 'ALLOW_FAILURE',
      cancel: { type: 'ID', id: this.orderIdAsNumber('editOrder', id) },
      create: {
        type: ownType,
        side: side.toUpperCase(),
        market_symbol: this.marketId(symbol),
        ...this.sizeOfOrder('editOrder', symbol, ownType, amount),
        ...(priceKey && { [priceKey]: this.priceToPrecision(symbol, price) }),
      },
      ...this.refuseUnreadParameters('editOrder', params),
    };
  }

  /**
   * Compares in upper case, so "limit" and "LIMIT" are the same, and returns the upper-case form
   * on which the later tests for "STOP" and "LIMIT" rely. `choice` only changes the list shown in
   * the message.
   */
  private typeAmong(types: string[], type: OrderType, choice = types.join(', ')): string {
    const ownType = type.toUpperCase();
    if (types.includes(ownType)) return ownType;
    throw new InvalidOrder(`Invalid order type: ${ownType}. Must be one of: ${choice}.`);
  }

  /**
   * Picks both the field and the rounding by type: 25.5 goes out as `amount` with the decimals of
   * a price for "INSTANT", and as `quantity` with the decimals of an amount for the others.
   */
  private sizeOfOrder(methodName: string, symbol: string, ownType: string, amount: Num): Dict {
    this.checkRequiredArgument(methodName, amount, 'amount');
    return ownType === 'INSTANT'
      ? { amount: this.priceToPrecision(symbol, amount) }
      : { quantity: this.amountToPrecision(symbol, amount) };
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    // `type` tells the endpoint what the request selects. "ID" means this one order;
    // `cancelAllOrders` uses the same endpoint with "MARKET" or "ALL".
    const request = { id: this.orderIdAsNumber('cancelOrder', id), type: 'ID' };
    const response = await this.v3PrivatePutOrdersCancel({ ...request, ...this.withoutMarketType(params) });
    return this.requireOrderId(this.parseOrder(this.recordOf(response.data)), 'cancelOrder');
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // With a symbol only the orders of that market are canceled, without one those of all markets.
    const request = { type: market ? 'MARKET' : 'ALL', market_symbol: market?.id };
    // The list has a single record that carries the raw answer in `info`, so its length does not
    // tell how many orders were canceled.
    return [
      this.safeOrder({
        info: await this.v3PrivatePutOrdersCancel({ ...request, ...this.withoutMarketType(params) }),
      }),
    ];
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    return this.parseFoundOrder(await this.v3PrivateGetOrdersByOrderIdId({ id, ...params }));
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // Without a symbol `market_symbol` is undefined and the orders of all markets are asked for.
    const request = { market_symbol: market?.id, ...this.pageOf(since, limit) };
    const response = await this.v3PrivateGetOrders({ ...request, ...params });
    return this.parseOrders(this.safeList(response, 'data'), market, since, limit);
  }

  /** `status` is the exchange's own word, such as "ACTIVE". `since` is in epoch milliseconds. */
  override async fetchOrdersByStatus(
    status: string,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const request = {
      state: status,
      market_symbol: this.marketOrNull(symbol)?.id,
      ...this.pageOf(since, limit),
    };
    const response = await this.v3PrivateGetOrders({ ...request, ...params });
    // State, market and range travel in the request alone and are not applied again here. Each
    // record is read by the market that it names.
    return this.parseOrders(this.safeList(response, 'data'));
  }

  /**
   * This method and the two after it differ only in the state word they ask for; request and
   * parsing are those of `fetchOrdersByStatus`.
   */
  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersByStatus('ACTIVE', symbol, since, limit, params);
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersByStatus('FILLED', symbol, since, limit, params);
  }

  override async fetchCanceledOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersByStatus('CANCELED', symbol, since, limit, params);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The symbol is required, and the market is also what gives the parsed trades their symbol.
    const market = await this.requiredMarket('fetchMyTrades', symbol);
    const request = { market_symbol: market.id, ...this.pageOf(since, limit) };
    const response = await this.v3PrivateGetTrades({ ...request, ...params });
    return this.parseTrades(response.data, market, since, limit);
  }

  /**
   * The paging fields that the account's lists share: `since` as ISO 8601 text and `limit` as the
   * page size. No end time and no page number are set; callers spread `params` after these fields,
   * so it can replace them.
   */
  private pageOf(since: Int, limit: Int): Dict {
    return { start_time: this.iso8601(since), page_size: limit };
  }

  parseOrderStatus(state: Str): Str {
    return this.translate(orderStatuses, state);
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    const own = this.safeNamedMarket(this.safeString(raw, 'market_symbol'), market);
    const id = this.safeString(raw, 'id');
    const clientOrderId = this.safeString(raw, 'client_order_id');
    // An entry without an id but with an error, as a batch can contain, becomes a rejected order,
    // so one refusal does not hide the orders that were placed. This has to come before the normal
    // reading, which expects a placed order.
    if (!id && this.isDictionary(raw.error)) return this.rejectedOrder(raw, own, id, clientOrderId);
    const side = this.safeStringLower(raw, 'side');
    // `amount` is not set, because the total follows from the two parts: 0.3 executed and 0.7
    // still open make 1. The fee is taken from what the order receives, so it is in the base
    // currency for a buy and in the quote currency for a sell.
    return this.safeOrder({
      id,
      clientOrderId,
      timestamp: this.parseDate(raw.created_at),
      status: this.parseOrderStatus(this.safeString(raw, 'state')),
      symbol: own.symbol,
      type: this.safeString(raw, 'type'),
      timeInForce: this.safeText(raw, 'time_in_force'),
      postOnly: this.safeBool(raw, 'post_only'),
      side,
      price: this.safeString(raw, 'price'),
      triggerPrice: this.safeString(raw, 'stop_price'),
      average: this.safeString(raw, 'price_avg'),
      filled: this.safeString(raw, 'quantity_executed'),
      // The quantity is only what is still open.
      remaining: this.safeString(raw, 'quantity'),
      cost: this.safeString(raw, 'funds_received'),
      fee: {
        cost: this.safeString(raw, 'fee_paid'),
        currency: this.safeStringUpper(own, side === 'buy' ? 'baseId' : 'quoteId'),
      },
      info: raw,
    });
  }

  override async fetchDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [network, query] = this.handleNetworkCodeAndParams(params);
    const request = {
      currency_symbol: currency.id,
      network_code: this.networkCodeToId(network, currency.code),
    };
    const response = await this.v3PrivateGetDepositsAddress({ ...request, ...query });
    // Coins sent over the wrong network can be lost, so the parsed address is held against the
    // network that was asked for before it is returned.
    return this.checkDepositNetwork(this.parseDepositAddress(response, currency), network);
  }

  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    // The code comes from the `currency` argument alone; no currency is read from the record.
    const code = this.safeCurrencyCode(undefined, currency);
    return {
      info: raw,
      currency: code,
      network: this.networkIdToCode(this.safeString(raw.network, 'code'), code),
      address: this.checkAddress(this.safeText(raw, 'address')),
      tag: this.safeText(raw, 'tag'),
    };
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    // Tells `prepareWithdrawal` that both a tag and a network have a field in the request below.
    const sends = { tag: true, network: true };
    const { currency, memo, networkId, query } = await this.prepareWithdrawal(
      code,
      address,
      tag,
      params,
      sends,
    );
    // The amount goes out as text. `query` is what the preparation left of the parameters, and
    // being spread last it wins over the fields above it.
    const response = await this.v3PrivatePostWithdrawals({
      currency_symbol: currency.id,
      amount: this.numberToString(amount),
      destination_address: address,
      destination_tag: memo,
      network_code: networkId,
      ...query,
    });
    return this.requireWithdrawalId(this.parseTransaction(response, currency));
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // The currency is not sent, so a page can hold several currencies. The choice is made when the
    // answer is parsed, which can leave fewer entries than `limit`.
    const response = await this.v3PrivateGetDeposits({ ...this.pageOf(since, limit), ...params });
    return this.parseTransactions(response.data, currency, since, limit);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const response = await this.v3PrivateGetWithdrawals({ ...this.pageOf(since, limit), ...params });
    return this.parseTransactions(response.data, currency, since, limit);
  }

  /** Withdrawals and deposits in one list. `since` is in epoch milliseconds. */
  override async fetchTransactions(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The two lists are fetched one after the other with the same arguments, and `limit` holds for
    // each: a limit of 10 can give up to 20 entries.
    const withdrawals = await this.fetchWithdrawals(code, since, limit, params);
    const deposits = await this.fetchDeposits(code, since, limit, params);
    // Sorted again after joining, since each list has only its own order.
    return this.sortBy([...withdrawals, ...deposits], 'timestamp');
  }

  parseTransactionStatus(state: Str): Str {
    return this.translate(transactionStatuses, state);
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    // The first letter of this number tells the kind: one that starts with "D" is a deposit, and
    // everything else, a missing number included, is read as a withdrawal.
    const id = this.safeString(raw, 'sn');
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency_symbol'), currency);
    const address = this.safeString2(raw.details_crypto, 'receiving_address', 'destination_address');
    const tag = this.safeString(raw, 'destination_tag');
    const amount = this.safeString(raw, 'amount');
    // A missing fee counts as zero, so the subtraction and the division below have a number to
    // work with.
    const fee = this.safeText(raw, 'fee') ?? '0';
    // The rate is measured against the amount without the fee: an amount of 101 with a fee of 1
    // gives 1 / 100, which is 0.01.
    const rate = Precise.stringDiv(fee, Precise.stringSub(amount, fee));
    return this.withDatetimes({
      info: raw,
      id,
      txid: this.safeString(raw.details_crypto, 'transaction_id'),
      type: id?.startsWith('D') ? 'deposit' : 'withdrawal',
      timestamp: this.parseDate(raw.created_at),
      currency: code,
      network: this.safeString(raw, 'network_code'),
      address,
      addressTo: address,
      tag,
      tagTo: tag,
      amount: this.parseNumber(amount),
      status: this.parseTransactionStatus(this.safeString(raw, 'state')),
      fee: { cost: this.parseNumber(fee), currency: code, rate: this.parseNumber(rate) },
    });
  }

  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // The signature leaves `code` optional, but the currency is part of this endpoint's path, so
    // the call cannot be made without it.
    this.checkRequiredArgument('fetchLedger', code, 'code');
    const currency = this.currency(code);
    const request = { symbol: currency.id, ...this.pageOf(since, limit) };
    const response = await this.v3PrivateGetAccountsSymbolTransactions({ ...request, ...params });
    return this.parseLedger(response.data, currency, since, limit);
  }

  parseLedgerEntryType(type: Str): Str {
    return this.translate(ledgerTypes, type);
  }

  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    const own = this.safeCurrency(this.safeString(raw, 'currency_symbol'), currency);
    // Signed: "-5" gives the direction "out" and the amount 5. Zero is not below zero and so
    // counts as "in".
    const change = this.safeString(raw, 'amount');
    return this.safeLedgerEntry(
      {
        info: raw,
        id: this.safeString(raw, 'uuid'),
        timestamp: this.parse8601(raw.created_at),
        type: this.parseLedgerEntryType(this.safeString(raw, 'reason_type')),
        direction: Precise.stringLt(change, '0') ? 'out' : 'in',
        amount: Precise.stringAbs(change),
        after: this.safeString(raw, 'balance'),
        status: 'ok',
        fee: { cost: this.safeString(raw, 'fee'), currency: own.code },
      },
      own,
    );
  }

  override sign(path: string, [version, access]: string[], method = 'GET', params: Dict = {}): SignedRequest {
    // Placeholders in the path are filled from the parameters; `fields` is what is left for the
    // query or the body.
    const [filledPath, fields] = this.resolvePath(path, params);
    const isStatus = version === 'status';
    // Kept apart from the host because this part also enters the signature. The path `orders` of
    // version v3 becomes `/rest/v3/orders`.
    const endpoint = isStatus ? `/${filledPath}` : `/rest/${version}/${filledPath}`;
    const address = this.urls.api[isStatus ? 'status' : access!] + endpoint;
    // A GET request carries its fields in the query, every other method as JSON in the body. An
    // undefined body is what later tells the two cases apart.
    const body = method === 'GET' ? undefined : this.json(fields);
    const url = body === undefined ? this.withQuery(address, fields) : address;
    const headers = { 'Content-Type': 'application/json' };
    // Public and status calls end here, so they need no credentials.
    if (access !== 'private') return { url, method, headers, body };

    this.checkRequiredCredentials();
    // Read once, because the signed text and the header must hold the same time. For a GET the
    // signed text runs together as time, "GET", path and query, such as `page_size=10`, with no
    // question mark between path and query.
    const timestamp = String(this.milliseconds());
    // The query is signed without its escapes.
    const payload = timestamp + method + endpoint + (body ?? this.rawencode(fields));
    return {
      url,
      method,
      body,
      headers: {
        ...headers,
        'X-FB-ACCESS-KEY': this.apiKey,
        'X-FB-ACCESS-TIMESTAMP': timestamp,
        'X-FB-ACCESS-SIGNATURE': this.hmac(payload, this.secret!, this.sha256),
      },
    };
  }

  override checkResponse(response: Dict) {
    const error = this.safeDict(response, 'error');
    // Only an error at the top level counts. Errors inside the entries of a batch pass through and
    // become rejected orders in `parseOrder`.
    if (error === undefined) return;
    const text = this.safeString(error, 'message', '');
    // Objects are written as JSON, as they would otherwise show as "[object Object]". A space
    // follows each detail, the last one included: "a" and "b" give "a b ".
    const details = this.safeList(error, 'details', [])
      .map((detail) => `${this.isObject(detail) ? this.json(detail) : detail} `)
      .join('');
    // The code decides the exception through the exact table. The broad table in `describe` is
    // empty, so the text and the details serve the message.
    this.throwMatchedException(`${this.id} ${text} details: ${details}`, {
      broad: [text, details],
      exact: this.safeString(error, 'code'),
    });
  }
}
