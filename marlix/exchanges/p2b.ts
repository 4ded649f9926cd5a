/*
 * Adapts the p2b REST API to the shared Exchange interface, for spot markets and limit orders.
 * Public calls are plain queries, while private ones are signed posts that carry the path and a
 * nonce in their payload. Replies wrap their data in a `result`, which the calls take out before a
 * parse method reads it, and checkResponse looks for failures beside it. The dayWindow method
 * gives the histories of orders and trades their range of at most a day. The exchange counts time
 * in seconds, callers in milliseconds, so times are converted both ways.
 */
import { lacks, spotOnly, supports } from '../base/capabilities.ts';
import type { Endpoints } from '../base/endpoints.ts';
import { ArgumentsRequired, BadRequest, ExchangeError } from '../base/errors.ts';
import { errorTable } from '../base/errorTable.ts';
import { Exchange } from '../base/exchange.ts';
import type { ListRule } from '../base/exchange/calls/pages.ts';
import type { SignedRequest } from '../base/exchange/transport/requests.ts';
import { spotOnlyFeatures } from '../base/features.ts';
import { feeTiers } from '../base/feeTiers.ts';
import type {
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
  Ticker,
  Trade,
} from '../base/records.ts';
import { signedPayloadRequest } from '../protocols/signatures/payload.ts';

/**
 * Private calls are posts even where they only read, such as orders or account/balances. The names
 * of the operations follow from the paths, so order/new is called as privatePostOrderNew.
 */
const api = {
  public: {
    get: ['markets', 'market', 'tickers', 'ticker', 'book', 'history', 'depth/result', 'market/kline'],
  },
  private: {
    post: [
      'account/balances',
      'account/balance',
      'order/new',
      'order/cancel',
      'orders',
      'account/market_order_history',
      'account/market_deal_history',
      'account/order',
      'account/order_history',
      'account/executed_history',
    ],
  },
} as const;

/**
 * Codes are grouped by the error class they lead to. They are compared as text, which is how
 * checkResponse reads them.
 */
const errorCodes = errorTable({
  AuthenticationError: '1001 1002 1003 1004 1005 1006 1007 1008 1009 1010 1011 1012 1014 1015 1016',
  BadRequest: `
    2010 2020 2021 2050 2051 2052 2060 2061 2062 2070 3001 3020 3030 3040 3050 3060 3070 3080 3090 3100
    3110`,
  InsufficientFunds: '2040 6010',
  OrderNotFound: '2030',
  RateLimitExceeded: '1013',
});

const tiers = feeTiers([
  [0, 0.2, 0.2],
  [1, 0.19, 0.18],
  [5, 0.18, 0.16],
  [10, 0.17, 0.14],
  [25, 0.16, 0.12],
  [75, 0.15, 0.1],
  [100, 0.14, 0.08],
  [150, 0.13, 0.06],
  [300, 0.12, 0.04],
  [450, 0.11, 0.02],
  [500, 0.1, 0.01],
]);

/**
 * The single day of untilDays agrees with the widest range that dayWindow lets through.
 */
const history = { limit: 100, daysBack: 100000, untilDays: 1 };
const features = spotOnlyFeatures({
  createOrder: {},
  fetchMyTrades: { ...history, symbolRequired: true },
  fetchOpenOrders: { limit: 100, symbolRequired: true },
  fetchClosedOrders: { ...history, daysBackCanceled: 1 / 12 },
  fetchOHLCV: { limit: 500 },
});

/**
 * The keys are strings because parseTrade reads the role as text: a role of 2 makes the account
 * the taker.
 */
const roles = { '1': 'maker', '2': 'taker' };

/**
 * Serves both as the widest range allowed and as the length assumed when one end of a range is not
 * given.
 */
const DAY_MS = 86400000;

/**
 * For the lists that can be continued by an offset. The rules of fetchOpenOrders and fetchTrades
 * go without it.
 */
const turns = { offset: 'offset' };
/** Those of three months are kept. */
const ofDays = { most: 100, picks: 'since', days: 1, kept: 92, unit: 1000, turns };

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface P2bApi extends Endpoints<typeof api> {}
/**
 * Merged by TypeScript with the interface above it, so the operations exist as types here while
 * the base class has to supply them at run time.
 */
export class P2bApi extends Exchange {}

/** p2b: spot markets with limit orders only; histories come one day at a time. */
export class p2b extends P2bApi {
  /**
   * The error codes are stored flat under `exceptions`, without a division into exact and broad.
   * checkResponse depends on that shape and wraps the table itself.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'p2b',
      name: 'p2b',
      countries: ['LT'],
      version: 'v2',
      rateLimit: 100,
      pro: true,
      listRules: {
        // It is not told by which of their times orders are chosen.
        fetchClosedOrders: { ...ofDays, ofChanges: true },
        fetchMyTrades: ofDays,
        fetchOHLCV: { most: 500, picks: 'since until', turns },
        fetchOpenOrders: { most: 100, picks: 'since until' },
        fetchOrderTrades: { most: 100, picks: 'since until', turns },
        fetchTrades: { most: 100, picks: 'since until' },
      },
      has: {
        ...spotOnly(),
        ...supports(`
          cancelOrder createOrder fetchBalance fetchClosedOrders fetchMarkets fetchMyTrades fetchOHLCV
          fetchOpenOrders fetchOrderBook fetchOrderTrades fetchTicker fetchTickers fetchTrades`),
        ...lacks(`
          cancelAllOrders cancelOrders createDepositAddress createMarketOrder createOrders createPostOnlyOrder
          createStopLimitOrder createStopMarketOrder createStopOrder fetchAccounts fetchAllGreeks fetchDeposit
          fetchDepositAddress fetchDepositAddresses fetchDepositAddressesByNetwork fetchDeposits
          fetchDepositsWithdrawals fetchLedger fetchLedgerEntry fetchMarkPrice fetchOrderBooks fetchOrders
          fetchTradingLimits fetchTransactionFee fetchTransactionFees fetchTransactions fetchTransfers
          fetchUnderlyingAssets fetchVolatilityHistory fetchWithdrawAddresses fetchWithdrawal fetchWithdrawals
          signIn transfer withdraw`),
      },
      timeframes: { '1m': '1m', '1h': '1h', '1d': '1d' },
      urls: {
        api: { public: 'https://api.p2pb2b.com/api/v2/public', private: 'https://api.p2pb2b.com/api/v2' },
        www: 'https://p2pb2b.com',
        doc: 'https://github.com/P2B-team/p2b-api-docs',
        fees: 'https://p2pb2b.com/fee-schedule',
      },
      api,
      fees: { trading: { tierBased: true, percentage: true, tiers } },
      features,
      exceptions: errorCodes,
    });
  }

  /** Without a market the exchange takes no range. */
  override historyRuleOf(method: string, symbol: Str, params: Dict): ListRule {
    // With an empty rule the call for the closed orders of all markets is not bound to the day
    // ranges and offsets of listRules. Other methods, and the same one with a symbol, keep the
    // rule of the base class.
    const isOfAll = method === 'fetchClosedOrders' && !symbol;
    return isOfAll ? {} : super.historyRuleOf(method, symbol, params);
  }

  override async fetchMarkets(params: Dict = {}) {
    const response = await this.publicGetMarkets(params);
    return this.parseMarkets(response.result);
  }

  /**
   * Here `stock` is the base currency and `money` the quote. The precisions are taken as step
   * sizes just as they come. A maximum of zero is dropped, so that it does not read as a limit of
   * nothing, while a minimum of zero is kept. Each listed market counts as active.
   */
  override parseMarket(raw: Dict): Market {
    const { limits } = raw;
    return this.buildMarket({
      id: this.safeString(raw, 'name'),
      baseId: this.safeString(raw, 'stock'),
      quoteId: this.safeString(raw, 'money'),
      active: true,
      precision: {
        amount: this.safeNumber(limits, 'step_size'),
        price: this.safeNumber(limits, 'tick_size'),
      },
      limits: {
        amount: {
          min: this.safeNumber(limits, 'min_amount'),
          max: this.safeNumberOmitZero(limits, 'max_amount'),
        },
        price: {
          min: this.safeNumber(limits, 'min_price'),
          max: this.safeNumberOmitZero(limits, 'max_price'),
        },
      },
      info: raw,
    });
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.publicGetTickers(params);
    return this.parseTickers(response.result, symbols);
  }

  override async fetchTicker(symbol: string, params: Dict = {}): Promise<Ticker> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetTicker({ market: market.id, ...params });
    const ticker = this.parseTicker(this.recordOf(response.result), market);
    // A single ticker may come without a time of its own; the cache_time beside the result then
    // takes its place. The dates are added after that, so that they fit the timestamp finally
    // chosen.
    return this.withDatetimes({
      ...ticker,
      timestamp: ticker.timestamp ?? this.safeTimestamp(response, 'cache_time'),
    });
  }

  /** Reads a ticker as it stands, or an entry of the list, which holds it beside its time. */
  override parseTicker(entry: Dict, market?: Market) {
    // An entry without a `ticker` field is taken to be the ticker itself. The time is read from
    // the entry and not from the inner record, since it stands outside of it in the list. No
    // symbol is read here; it has to come from the market passed along.
    const raw = this.safeDict(entry, 'ticker', entry);
    const ticker = {
      timestamp: this.safeTimestamp(entry, 'at'),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      bid: this.safeString(raw, 'bid'),
      ask: this.safeString(raw, 'ask'),
      open: this.safeString(raw, 'open'),
      last: this.safeString(raw, 'last'),
      percentage: this.safeString(raw, 'change'),
      baseVolume: this.safeString2(raw, 'vol', 'volume'),
      quoteVolume: this.safeString(raw, 'deal'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  /**
   * The limit is sent as given, without rounding to set depths. The time of the book is taken from
   * current_time, which stands beside the result and not in it.
   */
  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetDepthResult({ market: market.id, limit, ...params });
    return this.parseOrderBook(response.result, market.symbol, this.safeTimestamp(response, 'current_time'));
  }

  /** Needs the parameter `lastId`: the id of a trade, from which the list goes on. */
  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Checked before the request is made. Only a missing or unreadable number is refused, so an id
    // of 0 or one given as the text '123' passes. `since` cannot replace it, because that is
    // applied only to the trades already received.
    if (this.safeInteger(params, 'lastId') === undefined) {
      throw new ArgumentsRequired(`${this.id} fetchTrades () requires an extra parameter params["lastId"]`);
    }
    const response = await this.publicGetHistory({ market: market.id, limit, ...params });
    return this.parseTrades(response.result, market, since, limit);
  }

  /**
   * Serves the public trades, the trades of one order and the account's own deals, which name the
   * same things differently; hence the pairs of field names. The records are not asked for their
   * market, so the symbol and the fee's currency, which is the quote currency, depend on the
   * market passed in. Without one both are undefined.
   */
  override parseTrade(raw: Dict, market?: Market): Trade {
    return this.safeTrade(
      {
        id: this.safeString2(raw, 'id', 'deal_id'),
        order: this.safeString2(raw, 'dealOrderId', 'deal_order_id'),
        timestamp: this.safeTimestamp2(raw, 'time', 'deal_time'),
        symbol: market?.symbol,
        side: this.safeString2(raw, 'type', 'side'),
        takerOrMaker: this.translate(roles, this.safeString(raw, 'role')),
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'amount'),
        cost: this.safeString(raw, 'deal'),
        fee: { currency: market?.quote, cost: this.safeString2(raw, 'fee', 'deal_fee') },
        info: raw,
      },
      market,
    );
  }

  /**
   * `since` is not sent. It takes effect on the candles received, so it cannot reach further back
   * than the reply does. The timeframe goes out unchanged, as both sides use the same names for
   * the three on offer.
   */
  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetMarketKline({
      market: market.id,
      interval: timeframe,
      limit,
      ...params,
    });
    return this.parseOHLCVs(response.result, market, timeframe, since, limit);
  }

  /** The close comes before the high and the low. */
  override parseOHLCV(row: unknown[], market?: Market): OHLCV {
    const at = (index: number) => this.safeNumber(row, index);
    // Puts the fields into the unified order and the time into milliseconds: the row [1700000000,
    // 10, 12, 13, 9, 5] becomes [1700000000000, 10, 13, 9, 12, 5].
    return [this.safeTimestamp(row, 0), at(1), at(3), at(4), at(2), at(5)];
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privatePostAccountBalances(params);
    // A dictionary is unwrapped, and one without a result counts as having no balances. Anything
    // else, such as a bare list, is passed on as it is.
    return this.parseBalance(this.isDictionary(response) ? this.safeDict(response, 'result', {}) : response);
  }

  /**
   * Expects a mapping from currency id to amounts: BTC with available 1 and freeze 0.5 gives a
   * free balance of 1 and a used one of 0.5.
   */
  override parseBalance(balances: Dict) {
    const balance = { info: balances };
    for (const [id, raw] of this.entriesOf(balances)) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(id), {
        free: this.safeString(raw, 'available'),
        used: this.safeString(raw, 'freeze'),
      });
    }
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
    // Has to come first, since createOrderRequest reads the market and its precisions without
    // waiting for them.
    await this.loadMarkets();
    const response = await this.privatePostOrderNew(
      this.createOrderRequest(symbol, type, side, amount, price, params),
    );
    return this.requireOrderId(this.parseOrder(this.recordOf(response.result), this.market(symbol)));
  }

  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    // The request has no field for the type, so without this check a market order would go out
    // looking just like a limit order.
    if (type !== 'limit')
      throw new BadRequest(`${this.id} createOrder () can only accept orders with type "limit"`);
    this.checkOrderArguments(market, type, side, amount, price);
    // Amount and price are rounded to the market's steps. Params without a reader here go through
    // refuseUnreadParameters first, and what it returns is spread last.
    return {
      market: market.id,
      side,
      amount: this.amountToPrecision(symbol, amount),
      price: this.priceToPrecision(symbol, price),
      ...this.refuseUnreadParameters('createOrder', params),
    };
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    // Checked before the markets are loaded, so that a missing symbol fails without any request.
    // The exchange is told the market as well as the order id.
    this.checkRequiredArgument('cancelOrder', symbol, 'symbol');
    await this.loadMarkets();
    const response = await this.privatePostOrderCancel({
      market: this.marketId(symbol),
      orderId: id,
      ...params,
    });
    return this.requireOrderId(this.parseOrder(this.recordOf(response.result)), 'cancelOrder');
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    if (!symbol) throw new ArgumentsRequired(`${this.id} fetchOpenOrders () requires the symbol argument`);
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.privatePostOrders({ market: market.id, limit, ...params });
    // The records are given the status here, because parseOrder reads none from them; that they
    // came from the list of open orders is what tells it.
    return this.parseOrders(this.safeList(response, 'result'), market, since, limit, { status: 'open' });
  }

  /** Of 24 hours at most, between `since` and the parameter `until`. */
  override async fetchClosedOrders(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Order[]> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // The range comes back in seconds, and `query` holds the params without `until`. Spread last
    // into the request, they let a caller set startTime or endTime directly.
    const [range, query] = this.dayWindow('fetchClosedOrders', since, params);
    const request = { ...range, market: market?.id, limit, ...query };
    // The two endpoints answer in different shapes. For one market the orders stand in a flat list
    // under `orders`; without a market the result maps each market id to its own list.
    if (market) {
      const response = await this.privatePostAccountMarketOrderHistory(request);
      return this.cutToMarket(
        this.parsePastOrders(this.safeList(response.result, 'orders'), market),
        market,
        this.startOfCaller(params, since),
        limit,
      );
    }
    const response = await this.privatePostAccountOrderHistory(request);
    // The key of each list tells the market of its orders, so it is resolved here and passed down.
    // The lists are then joined into one.
    const orders = this.entriesOf(response.result).flatMap(([id, list]) =>
      this.parsePastOrders(list, this.safeMarket(id)),
    );
    // The cut comes after the join, so that `since` and `limit` apply to the orders of all markets
    // together and not to each list.
    return this.cutToMarket(orders, undefined, since, limit);
  }

  /** They have no status: one that was not filled wholly was cancelled. */
  private parsePastOrders(list: unknown, market: Market): Order[] {
    // Has to run before the loop, which compares the numbers of the parsed orders and sets the
    // status on them in place. Of an amount of 2, a fill of 2 gives closed and a fill of 1.5 gives
    // canceled. If either number is missing the comparison is false, and the order counts as
    // canceled.
    const orders = this.parseOrders(this.recordsOf(list), market);
    for (const order of orders) order.status = order.filled! >= order.amount! ? 'closed' : 'canceled';
    return orders;
  }

  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // The id is read back from this object further down instead of from the argument, because
    // params may have replaced it.
    const request = { orderId: id, limit, ...params };
    const response = await this.privatePostAccountOrder(request);
    // Each deal names the order of the other side.
    const order = this.safeString(request, 'orderId');
    const records = this.safeList(response.result, 'records');
    // The id of the order asked for is passed along for the trades, in place of what parseTrade
    // reads from dealOrderId.
    return this.parseTrades(records, this.safeMarket(symbol), since, limit, { order });
  }

  /** Of 24 hours at most, between `since` and the parameter `until`. */
  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // There is no call of loadMarkets here as in the other methods; requiredMarket is awaited in
    // its place and yields the market for the request.
    const market = await this.requiredMarket('fetchMyTrades', symbol);
    const [range, query] = this.dayWindow('fetchMyTrades', since, params);
    const request = { market: market.id, ...range, limit };
    const response = await this.privatePostAccountMarketDealHistory({ ...request, ...query });
    return this.parseTrades(this.safeList(response.result, 'deals'), market, since, limit);
  }

  /**
   * Completes a range from whichever end is given. With `since` alone it runs a day forward, with
   * `until` alone a day back, and with neither it covers the last 24 hours. An `until` of
   * 1700086400000 by itself gives startTime 1700000000 and endTime 1700086400. The second value
   * returned is the params without `until`.
   */
  private dayWindow(methodName: string, since: Int, params: Dict) {
    const [until, query] = this.handleParamInteger(params, 'until');
    const start = since ?? (until ?? this.milliseconds()) - DAY_MS;
    const end = until ?? start + DAY_MS;
    // Only a range with both ends given by the caller can be too long, as a derived end lies
    // exactly one day off. A span of just 24 hours passes.
    if (end - start > DAY_MS) {
      throw new BadRequest(
        `${this.id} ${methodName} () the time between since and params["until"] cannot be greater than 24 hours`,
      );
    }
    // The exchange takes whole seconds, so the milliseconds are cut off: 1700000000999 becomes
    // 1700000000.
    const range = { startTime: this.parseToInt(start / 1000), endTime: this.parseToInt(end / 1000) };
    return [range, query] as const;
  }

  override parseOrder(raw: Dict, market?: Market) {
    // The market is settled first, from the record's own name with the passed one to fall back on,
    // because the symbol, the currency of the fee and safeOrder all depend on it.
    const own = this.safeMarket(this.safeString(raw, 'market'), market);
    // The reply to a new order and the entries of the lists differ in the names of the id and the
    // time, hence the pairs. In the amounts, dealStock is what was filled, dealMoney what that
    // came to and `left` what remains. No status is set here; the methods that fetch lists add it.
    return this.safeOrder(
      {
        id: this.safeString2(raw, 'id', 'orderId'),
        timestamp: this.safeTimestamp2(raw, 'timestamp', 'ctime'),
        symbol: own.symbol,
        type: this.safeString(raw, 'type'),
        side: this.safeString(raw, 'side'),
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'amount'),
        filled: this.safeString(raw, 'dealStock'),
        remaining: this.safeString(raw, 'left'),
        cost: this.safeString(raw, 'dealMoney'),
        fee: { currency: own.quote, cost: this.safeString(raw, 'dealFee') },
        info: raw,
      },
      own,
    );
  }

  override sign(
    path: string,
    group = 'public',
    method = 'GET',
    params: Dict = {},
    headers?: Dict,
  ): SignedRequest {
    const [filledPath, fields] = this.resolvePath(path, params);
    // The version is already part of the base addresses, so it is not added here. The payload
    // below spells out /api/v2 once more, and the two have to be changed together.
    const url = `${this.urls.api[group]}/${filledPath}`;
    // Public calls leave here, before the credentials are checked, and so need no keys.
    if (group === 'public') return { url: this.withQuery(url, fields), method, headers };
    this.checkRequiredCredentials();
    // The signed payload repeats the path, so order/new is named as /api/v2/order/new, and carries
    // a new nonce as text. Both stand after the fields, so that a parameter of the same name
    // cannot replace them.
    const signed = { ...fields, request: `/api/v2/${filledPath}`, nonce: String(this.nextNonce()) };
    return signedPayloadRequest(url, signed, this.apiKey!, this.secret!);
  }

  override checkResponse(response: Dict, message: string) {
    // A failure is told in one of two ways: by a code within `error`, or by errorCode at the top,
    // where zero means that there was none and is dropped.
    const code = this.safeText(response.error, 'code') ?? this.omitZero(this.safeText(response, 'errorCode'));
    // A reply passes only if it has no code and does not say that it failed; one without a
    // `success` field counts as passed. A reply with success false and no code goes on, with
    // ExchangeError as the class to fall back on.
    if (code === undefined && response.success !== false) return;
    this.throwMatchedException(message, { exact: code }, ExchangeError, { exact: this.exceptions });
  }
}
