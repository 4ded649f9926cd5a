/*
 * Connects the common exchange interface to Alpaca's trading and market data endpoints. A typical
 * method loads the markets, builds a request with the caller's leftover parameters spread last,
 * calls an endpoint method typed from the `api` table and hands the reply to a parse method.
 * `sign` turns such a call into a URL, headers and body, and `checkResponse` matches error codes
 * and texts to exceptions. New and changed orders share their terms through `orderTerms`, while
 * open and closed orders are both read through `fetchOrders`.
 */
import { lacks, spotOnly, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { NotSupported } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Currency,
  DepositAddress,
  Dict,
  Int,
  Market,
  Num,
  OHLCV,
  Order,
  OrderSide,
  OrderType,
  Str,
  Strings,
  Trade,
  Transaction,
} from '../../base/records.ts';
import { taggedAddress } from '../../protocols/records/taggedAddress.ts';
import {
  api,
  exceptions,
  features,
  listRules,
  options,
  orderStatuses,
  takerSides,
  timeframes,
  knownTimesInForce,
  tradingFees,
  transactionStatuses,
  transactionTypes,
} from './tables.ts';

/** The feed of market data, unless the parameter `loc` names another. */
const loc = 'us';

/** Market data begin with the oldest record, and a limit would cut off the latest. */
const latestFirst = (since: Int) => (since === undefined ? 'desc' : undefined);

/** Lists of the account begin with the latest one, and a limit would cut off those from `since` on. */
const oldestFirst = (since: Int) => (since === undefined ? undefined : 'asc');

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface AlpacaApi extends Endpoints<typeof api> {}
/**
 * The class merges with the interface of the same name, so the endpoint methods exist here as
 * types alone. Their implementations have to be in place at run time.
 */
export class AlpacaApi extends Exchange {}

/** Alpaca: a broker's crypto markets. Key and secret travel as they are, and even the list of markets needs them. */
export class alpaca extends AlpacaApi {
  /**
   * Later entries win over earlier ones: the listed capabilities replace those of `spotOnly()`,
   * and this whole record is laid over that of the base class. `{hostname}` stays a placeholder
   * until `sign` fills it. The sandbox has its own broker and trader hosts but shares the host of
   * market data.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'alpaca',
      name: 'Alpaca',
      countries: ['US'],
      rateLimit: 333,
      hostname: 'alpaca.markets',
      pro: true,
      orderRules: { types: 'any' },
      listRules,
      has: {
        ...spotOnly(),
        ...supports(`
          cancelAllOrders cancelOrder createMarketBuyOrder createMarketBuyOrderWithCost createMarketOrderWithCost
          createMarketSellOrderWithCost createOrder createStopOrder createTriggerOrder editOrder fetchBalance
          fetchClosedOrders fetchDepositAddress fetchDeposits fetchDepositsWithdrawals fetchMarkets
          fetchMyTrades fetchOHLCV fetchOpenOrders fetchOrder fetchOrderBook fetchOrders fetchTicker fetchTickers
          fetchTime fetchTrades fetchWithdrawals sandbox withdraw`),
        ...lacks('CORS fetchCurrencies fetchL1OrderBook transfer'),
      },
      timeframes,
      urls: {
        api: {
          broker: 'https://broker-api.{hostname}',
          trader: 'https://api.{hostname}',
          market: 'https://data.{hostname}',
        },
        test: {
          broker: 'https://broker-api.sandbox.{hostname}',
          trader: 'https://paper-api.{hostname}',
          market: 'https://data.{hostname}',
        },
        www: 'https://alpaca.markets',
        doc: 'https://docs.alpaca.markets',
      },
      api,
      headers: { 'APCA-PARTNER-ID': 'marlix' },
      fees: { trading: tradingFees },
      options,
      features,
      exceptions,
    });
  }

  /**
   * Digits after the third decimal are cut and the zone is kept: `10:00:00.123456789-05:00`
   * becomes `10:00:00.123-05:00`. A missing timestamp skips the cut and reaches `parse8601` as
   * undefined.
   */
  override async fetchTime(params: Dict = {}) {
    const response = await this.traderPrivateGetV2Clock(params);
    // The clock has nanoseconds, and not every runtime reads those.
    return this.parse8601(this.safeString(response, 'timestamp')?.replace(/(\.\d{3})\d+/, '$1'));
  }

  /**
   * The filter for active crypto assets is a default that `params` can replace, for instance with
   * another `asset_class`; `parseMarket` can read shares as well.
   */
  override async fetchMarkets(params: Dict = {}) {
    return this.parseMarkets(
      await this.traderPrivateGetV2Assets({ asset_class: 'crypto', status: 'active', ...params }),
    );
  }

  override parseMarket(raw: Dict): Market {
    const id = this.safeString(raw, 'symbol');
    // `BTC/USD` gives the base `BTC` and the quote `USD`. An id without a slash leaves `quoteId`
    // undefined, and for a `us_equity` the quote is then set to USD below. A missing id leaves
    // both undefined.
    const [baseId, quoteId] = id?.split('/') ?? [];
    return this.buildMarket({
      id,
      baseId,
      quoteId,
      ...(!quoteId && raw.class === 'us_equity' && { quote: 'USD' }),
      margin: undefined,
      active: raw.status === 'active',
      precision: {
        amount: this.safeNumber(raw, 'min_trade_increment'),
        price: this.safeNumber(raw, 'price_increment'),
      },
      limits: { amount: { min: this.safeNumber(raw, 'min_order_size') } },
      info: raw,
    });
  }

  /** Gives nothing for a market of which the exchange has no snapshot. */
  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    // The symbol is resolved first, because the same spelling must serve both as the request and
    // as the key into the result.
    const known = this.symbol(symbol);
    return (await this.fetchTickers([known], params))[known]!;
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    // Testing the first element refuses an empty list as well as a missing one.
    this.checkRequiredArgument('fetchTickers', symbols?.[0], 'symbols');
    await this.loadMarkets();
    const request = { loc, symbols: this.marketIds(symbols) };
    const response = await this.marketPublicGetV1beta3CryptoLocSnapshots({ ...request, ...params });
    // The snapshots are keyed by market id, and that key is the one place where the market is
    // named.
    return this.parseTickers(response.snapshots, symbols);
  }

  /** A snapshot does not name its market. */
  override parseTicker(raw: Dict, market?: Market) {
    const { dailyBar, prevDailyBar, latestQuote, latestTrade } = raw;
    // `close` comes from the current daily bar and `last` from the latest trade, so the two can
    // differ. The ticker's time is that of the latest quote, not of the trade.
    const ticker = {
      ...this.timeOf(latestQuote, 't'),
      high: this.safeString(dailyBar, 'h'),
      low: this.safeString(dailyBar, 'l'),
      bid: this.safeString(latestQuote, 'bp'),
      bidVolume: this.safeString(latestQuote, 'bs'),
      ask: this.safeString(latestQuote, 'ap'),
      askVolume: this.safeString(latestQuote, 'as'),
      vwap: this.safeString(dailyBar, 'vw'),
      open: this.safeString(dailyBar, 'o'),
      close: this.safeString(dailyBar, 'c'),
      last: this.safeString(latestTrade, 'p'),
      previousClose: this.safeString(prevDailyBar, 'c'),
      baseVolume: this.safeString(dailyBar, 'v'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  /**
   * Gives the time both as a number and as the exchange's own text, so that spreading the result
   * fills both fields of a record. `raw` may be undefined, as for a snapshot without a quote.
   */
  protected timeOf(raw: Dict | undefined, key: string) {
    const datetime = this.safeText(raw, key);
    return { timestamp: this.parse8601(datetime), datetime };
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.marketPublicGetV1beta3CryptoLocLatestOrderbooks({
      loc,
      symbols: market.id,
      ...params,
    });
    // The reply holds books by market id. Within a book, `b` and `a` are the sides, and `p` and
    // `s` are the price and size of a level.
    const raw = this.safeDict(response.orderbooks, market.id);
    return this.parseOrderBook(raw, market.symbol, this.timeOf(raw, 't').timestamp, 'b', 'a', 'p', 's');
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The history comes first and the latest record second. The test against `sources[0]` below
    // depends on this order.
    const sources = [
      'marketPublicGetV1beta3CryptoLocTrades',
      'marketPublicGetV1beta3CryptoLocLatestTrades',
    ] as const;
    const [method, given] = this.handleMethodAndParams(params, 'fetchTrades', sources);
    const [until, query] = this.handleParamInteger2(given, 'until', 'till');
    // Without a start the range begins at midnight, which may lie after its end.
    const times = { start: this.iso8601(since ?? 0), end: this.iso8601(until) };
    // The endpoint for the latest trade gets no range: `range` is then false, and spreading false
    // adds nothing. For the history, a missing `since` means a start at 1970 with descending
    // order, so a limit of 10 keeps the ten newest trades.
    const range = method === sources[0] && { ...times, limit, sort: latestFirst(since) };
    // `loc` and the market id go in first and `query` last, so a caller can name another feed or
    // set `start`, `end` or `sort` directly.
    const response = await this[method]({ loc, symbols: market.id, ...range, ...query });
    return this.parseTrades(this.recordsOfMarket(response.trades, market), market, since, limit);
  }

  /** Under a market's id stands its history, or the latest record alone. */
  private recordsOfMarket(byMarket: Dict | undefined, market: Market): Dict[] {
    // A history is already an array and a latest record is a single object. Wrapping and then
    // flattening by one level makes a list of either: `[[x, y]]` becomes `[x, y]`, and `[x]` stays
    // `[x]`.
    return this.recordsOf([this.safeValue(byMarket, market.id)].flat());
  }

  /** Reads a public trade, whose keys are letters, or one of the account's fills. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    // The account also trades shares, and their fills must not pass for those of the market that was asked for.
    const own = this.safeNamedMarket(this.safeString2(raw, 'S', 'symbol'), market);
    // A public trade carries its side as a letter in `tks`, so `B` becomes `buy`. A fill has no
    // such letter: the lookup with an empty key finds nothing, and its own `side` is used.
    return this.safeTrade(
      {
        id: this.safeString2(raw, 'i', 'id'),
        order: this.safeString(raw, 'order_id'),
        timestamp: this.parse8601(this.safeString2(raw, 't', 'transaction_time')),
        symbol: own.symbol,
        side: this.safeString(takerSides, this.safeString(raw, 'tks', '')) ?? this.safeString(raw, 'side'),
        takerOrMaker: 'taker',
        price: this.safeString2(raw, 'p', 'price'),
        amount: this.safeString2(raw, 's', 'qty'),
        info: raw,
      },
      own,
    );
  }

  override async fetchOHLCV(
    symbol: string,
    timeframe = '1m',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<OHLCV[]> {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Paging is decided before the parameters are taken apart, so the paginating helper receives
    // them whole, including any choice of method.
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic('fetchOHLCV', symbol, since, limit, timeframe, params);
    }
    const sources = [
      'marketPublicGetV1beta3CryptoLocBars',
      'marketPublicGetV1beta3CryptoLocLatestBars',
    ] as const;
    // The chosen method and `until` are taken out of the parameters here, and what remains in
    // `query` goes to the exchange.
    const [method, given] = this.handleMethodAndParams(params, 'fetchOHLCV', sources);
    const [until, query] = this.handleParamInteger2(given, 'until', 'till');
    // A date alone is one, too.
    const end = Date.parse(query.end) || until;
    // The window is reckoned back from its end, so a caller's own `end` has to count here too.
    // `2024-01-01` parses to 1704067200000; a missing or unreadable date gives NaN, and `until`
    // takes its place.
    const { start } = this.candleWindow(timeframe, since, limit, { until: end }, { defaultLimit: 1000 });
    const range = method === sources[0] && {
      limit,
      // A thousand months reach back before 1970.
      start: this.iso8601(Math.max(start, 0)),
      end: this.iso8601(until),
      sort: latestFirst(since),
      timeframe: this.translate(this.timeframes, timeframe),
    };
    // `query` is spread after the range, so a caller's `end` is sent as it was written and
    // replaces the one made from `until`.
    const response = await this[method]({ loc, symbols: market.id, ...range, ...query });
    return this.parseOHLCVs(this.recordsOfMarket(response.bars, market), market, timeframe, since, limit);
  }

  /**
   * The positions in the array carry the meaning: time, open, high, low, close, volume.
   */
  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    return [
      this.parse8601(raw.t),
      this.safeNumber(raw, 'o'),
      this.safeNumber(raw, 'h'),
      this.safeNumber(raw, 'l'),
      this.safeNumber(raw, 'c'),
      this.safeNumber(raw, 'v'),
    ];
  }

  /** The account in its own currency; coins are not listed. */
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.traderPrivateGetV2Account(params));
  }

  /**
   * `cash` is what is free and `equity` the total. With cash of 400 and equity of 1000, the other
   * 600 is value not held as cash. One entry is added, under the account's currency.
   */
  override parseBalance(response: Dict) {
    const balance = { info: response };
    this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(response, 'currency')), {
      free: this.safeString(response, 'cash'),
      total: this.safeString(response, 'equity'),
    });
    return this.safeBalance(balance);
  }

  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    // Building the request looks up the market id and precision without waiting, so the markets
    // have to be there first.
    await this.loadMarkets();
    const response = await this.traderPrivatePostV2Orders(
      this.createOrderRequest(symbol, type, side, amount, price, params),
    );
    return this.requireOrderId(this.parseOrder(response, this.market(symbol)));
  }

  /**
   * Builds the body of a new order without sending it. The markets must be loaded already. The
   * quantity is given either as `amount` or as `params.cost`, and a limit order may carry a
   * trigger price.
   */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    // `cost` is taken out before the terms are read, because `orderTerms` hands what it does not
    // know to `refuseUnreadParameters`.
    const { cost, ...others } = params;
    const [terms, query] = this.orderTerms('createOrder', symbol, others);
    // A trigger price needs a limit price beside it. A `market` order with `triggerPrice`
    // therefore throws, while a `limit` order with one is sent as `stop_limit` below.
    if (terms.stop_price && type !== 'limit' && type !== 'stop_limit') {
      throw new NotSupported(
        `${this.id} createOrder() does not support stop orders for ${type} orders, only stop_limit orders are supported`,
      );
    }
    // Matches both `limit` and `stop_limit`. These need a price; for other types no limit price is
    // sent, so a given price goes to `refuseUnsentPrice` instead of being dropped silently.
    const isLimit = type.includes('limit');
    if (isLimit) this.checkRequiredArgument('createOrder', price, 'price');
    else this.refuseUnsentPrice('createOrder', type, price);
    const notional = this.costToPrecision(symbol, cost);
    // An order states its size once. A cost of 50 sends `notional` and leaves out `qty`, whatever
    // `amount` says; without a cost, `qty` is sent. `terms` and then `query` come last and win
    // over the same keys above.
    return {
      symbol: this.marketId(symbol),
      side,
      type: terms.stop_price ? 'stop_limit' : type,
      limit_price: isLimit ? this.priceToPrecision(symbol, price) : undefined,
      ...(notional === undefined ? { qty: this.amountToPrecision(symbol, amount) } : { notional }),
      ...terms,
      ...query,
    };
  }

  /** What a new and a changed order read alike from their parameters, and those that are left to be sent. */
  private orderTerms(methodName: string, symbol: string, params: Dict): [terms: Dict, params: Dict] {
    // The time in force may come from the parameters or from an option of the calling method,
    // hence the method name.
    const [timeInForce, others] = this.handleOptionAndParams(params, methodName, 'timeInForce');
    // The three spellings of the trigger price are taken out so that just `stop_price` is sent.
    // `clientOrderId` is removed as well, since it goes out as `client_order_id`.
    const { triggerPrice, stop_price, stopPrice, ...rest } = this.omit(others, 'clientOrderId');
    const ownTimeInForce = timeInForce?.toLowerCase();
    // The check is made on the lower-case form: `IOC` passes as `ioc`, while `FOK` is not in the
    // list and is reported in the caller's spelling.
    if (!knownTimesInForce.includes(ownTimeInForce)) this.refuseUnreadParameters(methodName, { timeInForce });
    // If several spellings of the trigger price are given, `triggerPrice` wins, then `stop_price`,
    // then `stopPrice`. The id is read from the untouched `params`, because `others` may have lost
    // keys by now.
    const terms = {
      stop_price: this.priceToPrecision(symbol, triggerPrice ?? stop_price ?? stopPrice),
      time_in_force: ownTimeInForce,
      client_order_id: this.generateClientOrderId(params),
    };
    // The leftovers are checked before they are returned, so both callers can spread them into the
    // request.
    return [terms, this.refuseUnreadParameters(methodName, rest)];
  }

  /** The caller's id, else a new one after the pattern of the option `clientOrderId`. */
  generateClientOrderId(params: Dict = {}): string {
    // The instance's option comes first, and the table's pattern steps in when that is unset. With
    // `marlix_{id}`, the result is `marlix_` followed by a UUID without its dashes.
    const pattern = this.safeString(this.options, 'clientOrderId', options.clientOrderId);
    return (
      this.safeText(params, 'clientOrderId') ??
      this.implodeParams(pattern, { id: this.uuid().replaceAll('-', '') })
    );
  }

  override async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createSpotOrderWithCost(symbol, 'buy', cost, params);
  }

  override async createMarketSellOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createSpotOrderWithCost(symbol, 'sell', cost, params);
  }

  /**
   * Sends quantity, limit price and the shared terms. `type` and `side` are accepted for the
   * common signature but do not enter the request. Unless the caller names a client order id, the
   * edit carries a newly made one.
   */
  override async editOrder(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const [terms, query] = this.orderTerms('editOrder', symbol, params);
    const request = {
      order_id: id,
      qty: this.amountToPrecision(symbol, amount),
      limit_price: this.priceToPrecision(symbol, price),
    };
    const response = await this.traderPrivatePatchV2OrdersOrderId({ ...request, ...terms, ...query });
    // The reply is read as an order that must have an id, which may differ from the `id` passed
    // in. Callers should go on with the returned one.
    return this.requireOrderId(this.parseOrder(response, this.marketOrNull(symbol)), 'editOrder');
  }

  /** The exchange confirms by its status alone, so the result is usually empty. */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    return this.parseOrder(await this.traderPrivateDeleteV2OrdersOrderId({ order_id: id, ...params }));
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    // The request has no field for a market, so with a symbol it would cancel the orders of other
    // markets too.
    this.refuseCancelBySymbol('cancelAllOrders', symbol);
    await this.loadMarkets();
    const response = await this.traderPrivateDeleteV2Orders(params);
    // A reply that is not a list still gives one order, holding just the raw reply under `info`.
    if (!Array.isArray(response)) return [this.safeOrder({ info: response })];
    // The status of an entry is the HTTP status of its cancel.
    return this.parseOrders(response, undefined, undefined, undefined, { status: undefined });
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    return this.parseFoundOrder(await this.traderPrivateGetV2OrdersOrderId({ order_id: id, ...params }));
  }

  /**
   * Also serves open and closed orders, which pass their `status` through `params`. Since `query`
   * is spread last, that status replaces `all`.
   */
  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [until, query] = this.handleParamInteger(params, 'until');
    // With `since`, the order is ascending, so a limit of 50 gives the first fifty orders from
    // that time. Without it no direction is sent, and the exchange's own order holds.
    const request = {
      status: 'all',
      symbols: market?.id,
      until: this.iso8601(until),
      after: this.iso8601(since),
      direction: oldestFirst(since),
      limit,
    };
    return this.parseOrders(
      await this.traderPrivateGetV2Orders({ ...request, ...query }),
      market,
      since,
      limit,
    );
  }

  /**
   * `status` stands before `params`, so a caller's own status would win over `open`.
   */
  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrders(symbol, since, limit, { status: 'open', ...params });
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrders(symbol, since, limit, { status: 'closed', ...params });
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [until, query] = this.handleParamInteger2(params, 'until', 'till');
    // `activity_type` fills the placeholder in the path. No market is sent, so `page_size` counts
    // fills of all symbols, and picking one market can leave fewer than `limit`.
    const request = {
      activity_type: 'FILL',
      until: this.iso8601(until),
      after: this.iso8601(since),
      direction: oldestFirst(since),
      page_size: limit,
    };
    const response = await this.traderPrivateGetV2AccountActivitiesActivityType({ ...request, ...query });
    return this.parseTrades(response, market, since, limit);
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  /**
   * Respells `day` alone; `gtc` and `ioc` pass unchanged.
   */
  parseTimeInForce(timeInForce: Str): Str {
    return timeInForce === 'day' ? 'Day' : timeInForce;
  }

  /**
   * Reads orders from new, changed, cancelled and listed replies alike. A `stop_limit` order is
   * reported as `limit`, and its `triggerPrice` is what still tells it from a plain one.
   */
  override parseOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    const type = this.safeString(raw, 'order_type');
    // Without a commission the order gets no fee at all, rather than a fee with an undefined cost.
    // A commission is always given in USD.
    const commission = this.safeText(raw, 'commission');
    return this.safeOrder(
      {
        id: this.safeString(raw, 'id'),
        clientOrderId: this.safeString(raw, 'client_order_id'),
        ...this.timeOf(raw, 'submitted_at'),
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        symbol: own.symbol,
        type: type?.includes('limit') ? 'limit' : type,
        timeInForce: this.parseTimeInForce(this.safeText(raw, 'time_in_force')),
        side: this.safeString(raw, 'side'),
        price: this.safeString(raw, 'limit_price'),
        triggerPrice: this.safeString(raw, 'stop_price'),
        average: this.safeString(raw, 'filled_avg_price'),
        amount: this.safeString(raw, 'qty'),
        filled: this.safeString(raw, 'filled_qty'),
        fee: commission && { cost: commission, currency: 'USD' },
        info: raw,
      },
      own,
    );
  }

  override async fetchDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    // The wallet is asked for by asset alone, and `parseDepositAddress` accordingly leaves the
    // network undefined.
    const query = this.withoutNetwork('fetchDepositAddress', currency, params);
    return this.parseDepositAddress(
      await this.traderPrivateGetV2Wallets({ asset: currency.id, ...query }),
      currency,
    );
  }

  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    const address = this.checkAddress(this.safeString(raw, 'address'));
    return { info: raw, currency: currency?.id as string, network: undefined, address, tag: undefined };
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const { currency, memo, query } = await this.prepareWithdrawal(code, address, tag, params, { tag: true });
    // The request has no field for a memo, so address and memo are joined into one. The amount is
    // sent as text.
    const request = {
      asset: currency.id,
      address: taggedAddress(address, memo),
      amount: this.numberToString(amount),
    };
    const response = await this.traderPrivatePostV2WalletsTransfers({ ...request, ...query });
    return this.requireWithdrawalId(this.parseTransaction(response, currency));
  }

  override async fetchDepositsWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionsHelper('BOTH', code, since, limit, params);
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionsHelper('INCOMING', code, since, limit, params);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionsHelper('OUTGOING', code, since, limit, params);
  }

  /**
   * Only `params` reach the exchange. Direction, currency, `since` and `limit` are applied here to
   * the transfers that come back.
   */
  async fetchTransactionsHelper(
    direction: 'INCOMING' | 'OUTGOING' | 'BOTH',
    code?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Transaction[]> {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const transfers = this.recordsOf(await this.traderPrivateGetV2WalletsTransfers(params));
    // The filter works on the raw records, so it compares the exchange's words, `INCOMING` or
    // `OUTGOING`, before they are translated to deposit or withdrawal.
    const wanted = direction === 'BOTH' ? transfers : this.filterBy(transfers, 'direction', direction);
    return this.parseTransactions(wanted, currency, since, limit);
  }

  parseTransactionType(direction: Str): Str {
    return this.translate(transactionTypes, direction);
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString(raw, 'asset'), currency);
    const address = this.safeString(raw, 'to_address');
    // The cost has two parts, the exchange's and the network's. They are added as decimal strings:
    // `0.1` and `0.2` make `0.3`, where floating point gives 0.30000000000000004.
    const fee = Precise.stringAdd(this.safeString(raw, 'fees'), this.safeString(raw, 'network_fee'));
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'id'),
      txid: this.safeString(raw, 'tx_hash'),
      ...this.timeOf(raw, 'created_at'),
      network: this.safeString(raw, 'chain'),
      address,
      addressTo: address,
      addressFrom: this.safeString(raw, 'from_address'),
      type: this.parseTransactionType(this.safeString(raw, 'direction')),
      amount: this.safeNumber(raw, 'amount'),
      currency: code,
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      fee: { cost: this.parseNumber(fee), currency: code },
    });
  }

  /**
   * Turns an endpoint call into a request. `group` picks the host and `section` decides whether
   * the keys are sent. Nothing is computed from the parameters, so there is no signature that
   * depends on their order.
   */
  override sign(
    path: string,
    [group, section]: [string, string],
    method: string,
    params: Dict,
    given?: Dict,
  ): SignedRequest {
    // Parameters named in the path move into it, and `fields` keeps the rest.
    // `v2/orders/{order_id}` with an `order_id` of `7` becomes `v2/orders/7`, and the id is not
    // sent a second time.
    const [filledPath, fields] = this.resolvePath(path, params);
    const url = `${this.implodeHostname(this.urls.api[group])}/${filledPath}`;
    const isPrivate = section === 'private' && this.checkRequiredCredentials();
    // The keys are spread after the given headers, so a header passed in cannot replace them. For
    // a public endpoint `isPrivate` is false and adds nothing.
    const headers = {
      ...given,
      ...(isPrivate && { 'APCA-API-KEY-ID': this.apiKey, 'APCA-API-SECRET-KEY': this.secret }),
    };
    // DELETE carries its fields in the query, as GET does. A call without fields also ends here,
    // so an empty POST has neither a body nor a content type.
    if (method === 'GET' || method === 'DELETE' || this.isEmpty(fields)) {
      return { url: this.withQuery(url, fields), method, headers };
    }
    return {
      url,
      method,
      headers: { ...headers, 'Content-Type': 'application/json' },
      body: this.json(fields),
    };
  }

  override checkResponse(response: Dict, message: string) {
    // The code is tried before the text because it is the more definite sign. Reading it as a
    // string lets a numeric 40310000 meet the table's key `40310000`.
    this.throwMatchedException(message, { exact: this.safeString(response, 'code') }, null);
    const text = this.safeText(response, 'message');
    // The same text is looked up as a whole message and as a fragment, so `forbidden.` and a
    // longer text containing `Invalid symbol` can both be matched.
    if (text !== undefined) this.throwMatchedException(message, { exact: text, broad: text });
  }
}
