/*
 * Connects the common exchange interface to the REST services of BTCTurk. A typical call loads the
 * markets, builds a request in the exchange's own names, sends it through an operation named after
 * an entry of `api`, and hands the answer to a parse method. On the way, `sign` shapes the
 * outgoing request and `checkResponse` judges what comes back. The loaded markets are the shared
 * state: symbols, ids and precision depend on them, so methods that translate a symbol wait for
 * `loadMarkets` first.
 */
import { lacks, spotOnly, supports } from '../base/capabilities.ts';
import type { Endpoints } from '../base/endpoints.ts';
import { BadRequest, ExchangeError, NotSupported } from '../base/errors.ts';
import { errorTable } from '../base/errorTable.ts';
import { Exchange } from '../base/exchange.ts';
import { spotOnlyFeatures } from '../base/features.ts';
import { Precise } from '../base/precise.ts';
import type {
  Dict,
  Int,
  Market,
  Num,
  OHLCV,
  OrderSide,
  OrderType,
  Str,
  Strings,
  Ticker,
} from '../base/records.ts';

/**
 * Group, verb and path make up the name of an operation: 'server/exchangeinfo' under public get is
 * called as publicGetServerExchangeinfo. The group names must also match the keys of `urls.api`,
 * because `sign` looks up the host by group.
 */
const api = {
  public: { get: { orderbook: 1, ticker: 0.1, trades: 1, ohlc: 1, 'server/exchangeinfo': 1 } },
  private: {
    get: ['users/balances', 'openOrders', 'allOrders', 'users/transactions/trade'],
    post: ['users/transactions/crypto', 'users/transactions/fiat', 'order', 'cancelOrder'],
    delete: ['order'],
  },
  graph: { get: ['ohlcs', 'klines/history'] },
} as const;

/**
 * These are compared with the `message` of an answer, not with its `code`; see `checkResponse`.
 */
const errorTexts = errorTable({
  InsufficientFunds:
    'FAILED_ORDER_WITH_OPEN_ORDERS BALANCE_NOT_ENOUGH BALANCE_NOT_ENOUGH_WITHOUT_OPEN_ORDERS',
  InvalidOrder: 'FAILED_LIMIT_ORDER FAILED_MARKET_ORDER',
});

const history = { daysBack: 100000, untilDays: 30, symbolRequired: true };
const features = spotOnlyFeatures({
  createOrder: { marketBuyByCost: true, marketBuyRequiresPrice: true },
  fetchMyTrades: { ...history, limit: 100 },
  fetchOpenOrders: { symbolRequired: true },
  fetchOrders: { ...history, limit: 1000 },
  fetchOHLCV: {},
});

/** The exchange's own types of orders that wait for a price. */
const stopTypes = ['stoplimit', 'stopmarket'];

const orderStatuses = { Untouched: 'open', Partial: 'open', Canceled: 'canceled', Closed: 'closed' };

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface BtcturkApi extends Endpoints<typeof api> {}
/**
 * Merges with the interface of the same name, which is why the two names must stay equal. The body
 * is empty, so the operations themselves have to come from `Exchange` at run time; the interface
 * only lets calls to them compile.
 */
export class BtcturkApi extends Exchange {}

/** BTCTurk: Turkish spot markets; candles come from a service of their own. */
export class btcturk extends BtcturkApi {
  /**
   * Lays this exchange's settings over those of the base class, so whatever is not named here
   * keeps its inherited value. The values of `timeframes` are sent as they stand as the
   * `resolution` of a candle request: numbers of minutes up to four hours, and texts such as '1 d'
   * from a day upward.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'btcturk',
      name: 'BTCTurk',
      countries: ['TR'],
      rateLimit: 100,
      orderRules: { types: 'any' },
      listPlaces: ['orderId'],
      listRules: {
        fetchMyTrades: { days: Infinity },
        // They are chosen by another time than that of their last change.
        fetchOrders: { most: 1000, picks: 'since', days: Infinity, ofChanges: true },
        fetchOpenOrders: { most: Infinity, picks: 'until' },
        fetchTrades: { most: 1000, picks: 'since until' },
      },
      has: {
        ...spotOnly(),
        ...supports(`
          CORS cancelOrder createOrder fetchBalance fetchMarkets fetchMyTrades fetchOHLCV fetchOpenOrders
          fetchOrderBook fetchOrders fetchTicker fetchTickers fetchTrades`),
        ...lacks(`
          createDepositAddress createOrderWithTakeProfitAndStopLoss createOrderWithTakeProfitAndStopLossWs
          createPostOnlyOrder fetchCurrencies fetchDepositAddress fetchDepositAddresses
          fetchDepositAddressesByNetwork fetchVolatilityHistory repayMargin ws`),
      },
      timeframes: {
        '1m': 1,
        '15m': 15,
        '30m': 30,
        '1h': 60,
        '4h': 240,
        '1d': '1 d',
        '1w': '1 w',
        '1y': '1 y',
      },
      urls: {
        api: {
          public: 'https://api.btcturk.com/api/v2',
          private: 'https://api.btcturk.com/api/v1',
          graph: 'https://graph-api.btcturk.com/v1',
        },
        www: 'https://www.btcturk.com',
        doc: 'https://docs.btcturk.com',
      },
      api,
      fees: { trading: { maker: 0.0005, taker: 0.0009 } },
      features,
      exceptions: { exact: errorTexts },
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    const response = await this.publicGetServerExchangeinfo(params);
    return this.parseMarkets(this.safeList(response.data, 'symbols'));
  }

  /**
   * A market is active only when its status is exactly 'TRADING'; any other status, or none, makes
   * it inactive.
   */
  override parseMarket(raw: Dict): Market {
    // The limits for price, amount and cost are all read from this one filter. If several match,
    // the last one counts; if none does, `filter` is undefined.
    const filter = this.safeRecords(raw, 'filters').findLast(
      ({ filterType }) => filterType === 'PRICE_FILTER',
    );
    return this.buildMarket({
      id: this.safeString(raw, 'name'),
      baseId: this.safeString(raw, 'numerator'),
      quoteId: this.safeString(raw, 'denominator'),
      active: this.safeString(raw, 'status') === 'TRADING',
      precision: {
        amount: this.safeTickSize(raw, 'numeratorScale'),
        price: this.safeTickSize(raw, 'denominatorScale'),
      },
      limits: {
        price: { min: this.safeNumber(filter, 'minPrice'), max: this.safeNumber(filter, 'maxPrice') },
        amount: { min: this.safeNumber(filter, 'minAmount'), max: this.safeNumber(filter, 'maxAmount') },
        cost: { min: this.safeNumber(filter, 'minExchangeValue') },
      },
      info: raw,
    });
  }

  /** Gives nothing for a market that the exchange leaves out of its list. */
  override async fetchTicker(symbol: string, params: Dict = {}): Promise<Ticker> {
    await this.loadMarkets();
    // The tickers come back keyed by the unified symbol, so the argument is brought into that form
    // before it serves as the key.
    const known = this.symbol(symbol);
    return (await this.fetchTickers([known], params))[known]!;
  }

  /**
   * The request names no market: the exchange is asked for its tickers as a whole and `symbols`
   * picks from the answer. Asking for one ticker therefore costs the same request as asking for
   * many.
   */
  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.publicGetTicker(params);
    return this.parseTickers(response.data, symbols);
  }

  override parseTicker(raw: Dict, market?: Market) {
    const ticker = {
      timestamp: this.safeInteger(raw, 'timestamp'),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      bid: this.safeString(raw, 'bid'),
      ask: this.safeString(raw, 'ask'),
      open: this.safeString(raw, 'open'),
      last: this.safeString(raw, 'last'),
      change: this.safeString(raw, 'daily'),
      percentage: this.safeString(raw, 'dailyPercent'),
      average: this.safeString(raw, 'average'),
      baseVolume: this.safeString(raw, 'volume'),
      info: raw,
    };
    return this.safeTicker(ticker, this.safeMarket(this.safeString(raw, 'pair'), market));
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // `params` is spread last, so a caller's own `pairSymbol` would replace the one derived from
    // the symbol.
    const { data } = await this.publicGetOrderbook({ pairSymbol: market.id, ...params });
    return this.parseOrderBook(data, market.symbol, this.safeInteger(data, 'timestamp'));
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Only the count is sent. `since` is applied to the answer afterwards, so fewer than `limit`
    // trades can remain even when older ones would match.
    const response = await this.publicGetTrades({ pairSymbol: market.id, last: limit, ...params });
    return this.parseTrades(response.data, market, since, limit);
  }

  /** The request names only a time: symbol and count cut the answer. */
  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // Moves the caller's end time into `endDate` and returns the other parameters apart, so that
    // it is not sent a second time under its common name.
    const [request, query] = this.handleUntilOption('endDate', { startDate: since }, params);
    const response = await this.privateGetUsersTransactionsTrade({ ...request, ...query });
    return this.parseTrades(response.data, market, since, limit);
  }

  /**
   * Reads both public trades and the account's own, which name the same things differently; hence
   * the pairs of keys for id, time and side. Fee and tax are added with their signs and the sign
   * is dropped afterwards: a fee of -0.50 and a tax of -0.09 give a cost of 0.59. The amount loses
   * its sign too, since `side` already tells the direction.
   */
  override parseTrade(raw: Dict, market?: Market) {
    // The tax comes on top of the fee.
    const fee = Precise.stringAbs(
      Precise.stringAdd(this.safeString(raw, 'fee'), this.safeString(raw, 'tax', '0')),
    );
    const [base, quote] = [this.safeText(raw, 'numeratorSymbol'), this.safeText(raw, 'denominatorSymbol')];
    // Without a `pair`, the id is joined from both currencies, 'BTC' and 'TRY' giving 'BTCTRY'. If
    // either is absent no id is made up, and the market passed in has to serve.
    const pair = this.safeText(raw, 'pair') ?? (base && quote && base + quote);
    // The fee is counted in the quote currency. A cost of '0' is a non-empty string and so still
    // yields a fee record.
    return this.safeTrade(
      {
        id: this.safeString2(raw, 'tid', 'id'),
        order: this.safeString(raw, 'orderId'),
        timestamp: this.safeInteger2(raw, 'date', 'timestamp'),
        symbol: this.safeNamedMarket(pair, market).symbol,
        side: this.safeString2(raw, 'side', 'orderType'),
        price: this.safeString(raw, 'price'),
        amount: Precise.stringAbs(this.safeString(raw, 'amount')),
        fee: fee && { cost: fee, currency: this.safeCurrencyCode(quote) },
        info: raw,
      },
      market,
    );
  }

  /**
   * Turns the requested range into seconds, asks the separate candle service, and lets
   * `parseOHLCVs` turn its columns into rows.
   */
  override async fetchOHLCV(symbol: string, timeframe = '1h', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const terms = {
      defaultLimit: 100,
      maxLimit: 11000,
      inSeconds: true,
      endsAtLastOpen: true,
      cutsLongRange: true,
    };
    const { start, end, count, until, query } = this.candleWindow(timeframe, since, limit, params, terms);
    // False only when `since` comes without a `limit`. Then the range runs on to `until` or to
    // now, and the answer is not cut to a count.
    const isCounted = limit !== undefined || since === undefined;
    // Yearly candles can be asked for only with `since` and without `limit`. A call with neither
    // is refused as well, because it would rest on a default count.
    if (isCounted && timeframe === '1y') {
      throw new BadRequest(
        `${this.id} fetchOHLCV () does not accept a limit parameter when timeframe == "1y"`,
      );
    }
    // The end is the earlier of two bounds: the caller's `until`, or now, and the end of the
    // counted window. With now at 5000 and a window ending at 4200, `to` is 4200; in an uncounted
    // request Infinity drops the second bound and `to` is 5000. Both bounds must be in seconds for
    // the comparison to hold.
    const request = {
      symbol: market.id,
      resolution: this.translate(this.timeframes, timeframe),
      to: Math.min(until ?? this.seconds(), isCounted ? end : Infinity),
      from: start,
    };
    const response = await this.graphGetKlinesHistory({ ...request, ...query });
    return this.parseOHLCVs(response, market, timeframe, since, isCounted ? count : undefined);
  }

  /** The answer holds one list for each value of the candles. */
  override parseOHLCVs(
    response: Dict,
    market?: Market,
    timeframe = '1m',
    since?: Int,
    limit?: Int,
    tail = false,
  ) {
    // Picks one value out of one column. With t = [10, 20] and o = [1, 2], index 1 gives the row
    // with timestamp 20 and open 2.
    const at = (key: string, index: number) => this.safeString(this.safeList(response, key), index);
    // The column of times decides how many rows there are, so an answer without `t` gives no
    // candles.
    const candles = this.safeList(response, 't', []).map((_, index) => ({
      timestamp: at('t', index),
      open: at('o', index),
      high: at('h', index),
      low: at('l', index),
      close: at('c', index),
      volume: at('v', index),
    }));
    return super.parseOHLCVs(candles, market, timeframe, since, limit, tail);
  }

  /**
   * Expects the keyed rows built by `parseOHLCVs`, not the exchange's own columns. The order of
   * the result is fixed by position: time, open, high, low, close, volume.
   */
  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    const values = ['open', 'high', 'low', 'close', 'volume'].map((key) => this.safeNumber(raw, key));
    return [this.safeTimestamp(raw, 'timestamp'), ...values] as OHLCV;
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.privateGetUsersBalances(params));
  }

  override parseBalance(response: Dict) {
    const balance = { info: response };
    for (const raw of this.safeRecords(response, 'data')) {
      // Adds to `balance` in place, one currency at a time; `locked` is the part held back and
      // `balance` the total.
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'asset')), {
        free: this.safeString(raw, 'free'),
        used: this.safeString(raw, 'locked'),
        total: this.safeString(raw, 'balance'),
      });
    }
    return this.safeBalance(balance);
  }

  /**
   * A market buy spends the amount times the price, or the parameter `cost`. An order with a `triggerPrice` has the type
   * `stopLimit` or `stopMarket`.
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
    // Building the request needs the ids and precision of the loaded markets and does not wait for
    // anything itself, so the markets must be there already.
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    const response = await this.privatePostOrder(request);
    return this.requireOrderId(this.parseOrder(this.recordOf(response.data), this.market(symbol)));
  }

  /**
   * The parameters pass through a chain in which each step takes out what it understands and hands
   * on the rest. Every step must work on the remainder of the one before; otherwise a parameter
   * already used would reach `refuseUnreadParameters` as unread.
   */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const isMarketBuy = type === 'market' && side === 'buy';
    // For a market buy `cost` is money, not coins: an amount of 2 at a price of 100 makes it 200.
    // For other orders it stays undefined.
    const [cost, afterCost] = isMarketBuy ? this.marketBuyCost(amount, price, params) : [undefined, params];
    const [stopPrice, afterStop] = this.stopPriceAndParams(type, side, price, afterCost);
    const [clientOrderId, rest] = this.handleParamString2(afterStop, 'clientOrderId', 'newClientOrderId');
    const query = this.refuseUnreadParameters('createOrder', rest);
    // Covers plain limit orders only; `stopPriceAndParams` has already checked the price of the
    // stop types.
    if (type === 'limit') this.checkRequiredArgument('createOrder', price, 'price');
    // The exchange calls the side `orderType` and the type `orderMethod`. `quantity` falls back to
    // the amount when there is no cost, so a limit buy of 2 at 100 sends 2 while a market buy
    // sends 200. A market order sends no price, as that served only to work out the cost. An order
    // without a client id gets a fresh one.
    return {
      orderType: side,
      orderMethod: type,
      pairSymbol: this.marketId(symbol),
      quantity: this.costToPrecision(symbol, cost) ?? this.amountToPrecision(symbol, amount),
      price: type === 'market' ? undefined : this.priceToPrecision(symbol, price),
      stopPrice: this.priceToPrecision(symbol, stopPrice),
      newOrderClientId: clientOrderId ?? this.uuid(),
      ...query,
    };
  }

  /** What a stop waits for, and the parameters without it. Other orders wait for nothing. */
  private stopPriceAndParams(type: OrderType, side: OrderSide, price: Num, params: Dict): [Str, Dict] {
    // Letter case is ignored only for this check; the request still carries the type as the caller
    // wrote it.
    const ownType = String(type).toLowerCase();
    // The parameters go back untouched, so a `triggerPrice` given with a plain limit or market
    // order is still there for `refuseUnreadParameters` to meet.
    if (!stopTypes.includes(ownType)) return [undefined, params];
    const [stopPrice, rest] = this.handleParamString2(params, 'triggerPrice', 'stopPrice');
    this.checkRequiredArgument('createOrder', stopPrice, 'triggerPrice');
    // A stop limit order cannot do without a price, whereas a stop market order must not bring
    // one, since it would have no effect.
    if (ownType === 'stoplimit') this.checkRequiredArgument('createOrder', price, 'price');
    else this.refuseUnsentPrice('createOrder', type, price);
    // No document says whether its quantity would count coins or money.
    if (ownType === 'stopmarket' && side === 'buy') {
      throw new NotSupported(`${this.id} createOrder() does not support ${type} orders that buy`);
    }
    return [stopPrice, rest];
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    // As a DELETE request this carries its parameters in the URL, not in a body; see `sign`.
    const response = await this.privateDeleteOrder({ id, ...params });
    // Any refusal has raised its error by now.
    this.requireOrderProof(this.safeText(response, 'code') ?? response.success, 'cancelOrder');
    // The result holds only the raw answer, so callers must fetch the order again to learn its
    // state.
    return this.safeOrder({ info: response });
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // Without a symbol `pairSymbol` is undefined and the orders are not narrowed to one market.
    // `since` and `limit` are not sent and only cut the answer.
    const { data } = await this.privateGetOpenOrders({ pairSymbol: market?.id, ...params });
    // The exchange returns buys and sells as two lists, which are joined so that both sides are
    // cut together.
    return this.parseOrders(
      [...this.safeRecords(data, 'bids'), ...this.safeRecords(data, 'asks')],
      market,
      since,
      limit,
    );
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Unlike `fetchOpenOrders`, this needs a symbol, because the market's id always goes into the
    // request.
    const market = this.market(symbol);
    const range = { pairSymbol: market.id, startTime: since, limit };
    const [request, query] = this.handleUntilOption('endTime', range, params);
    const response = await this.privateGetAllOrders({ ...request, ...query });
    return this.parseOrders(response.data, market, since, limit);
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  override parseOrder(raw: Dict, market?: Market) {
    // The names are crossed: the exchange's `method` is the order type here, and its `type` is the
    // side.
    const type = this.safeStringLower(raw, 'method');
    const side = this.safeStringLower(raw, 'type');
    // The quantity of a market buy is what it may spend.
    const size = type === 'market' && side === 'buy' ? undefined : this.safeString(raw, 'quantity');
    // Different answers spell the same field differently, hence the paired keys. The time of the
    // last update is preferred over `datetime`. `amount` wins over `quantity`, which for a market
    // buy is left out: a quantity of 200 there means 200 of the quote currency, and reporting it
    // as 200 coins would be wrong.
    return this.safeOrder(
      {
        id: this.safeString(raw, 'id'),
        clientOrderId: this.safeString2(raw, 'newOrderClientId', 'orderClientId'),
        timestamp: this.safeInteger2(raw, 'updateTime', 'datetime'),
        symbol: this.safeSymbol(this.safeString2(raw, 'pairSymbol', 'pairsymbol'), market),
        type,
        side,
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        price: this.safeString(raw, 'price'),
        amount: Precise.stringAbs(this.safeString(raw, 'amount', size)),
        remaining: this.safeString(raw, 'leftAmount'),
        info: raw,
      },
      market,
    );
  }

  override nonce(): number {
    return this.milliseconds();
  }

  /**
   * GET and DELETE put their parameters in the URL, other verbs send them as JSON in the body.
   * Groups other than private return early, without credentials or headers.
   */
  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}) {
    const hasQuery = method === 'GET' || method === 'DELETE';
    const url = this.withQuery(`${this.urls.api[group]}/${path}`, hasQuery ? params : {});
    const body = hasQuery ? undefined : this.json(params);
    if (group !== 'private') return { url, method, body };
    this.checkRequiredCredentials();
    // Taken once and kept, because the header and the signature must hold the same stamp; a second
    // call to `nonce` could already be a millisecond later.
    const stamp = String(this.nonce());
    // The secret is base64 text and has to be decoded to bytes first; using the text itself as the
    // key would give a different signature.
    const key = this.signWithKey(() => this.base64ToBinary(this.secret!));
    const headers = {
      'X-PCK': this.apiKey,
      'X-Stamp': stamp,
      // Nothing of the request itself is signed.
      'X-Signature': this.hmac(this.apiKey + stamp, key, this.sha256, 'base64'),
      'Content-Type': 'application/json',
    };
    return { url, method, headers, body };
  }

  override checkResponse(response: Dict, message: string, httpCode: number) {
    // That status counts whatever the body says.
    if (httpCode === 429) return;
    const text = this.safeText(response, 'message');
    // An answer without a code counts as '0', so it passes unless `success` is false. Candle
    // answers, which carry their columns at the top level, depend on this leniency.
    const code = this.safeText(response, 'code') ?? '0';
    // Both signs must agree: `success` true with a code of '1001' is still a failure, and so is
    // `success` false with a code of '0'.
    const isDone = response.success !== false && (code === '0' || code === 'SUCCESS');
    // A listed message selects its own error class. ExchangeError is the fallback for other
    // failures, and null means that a finished request has no fallback error.
    this.throwMatchedException(
      text ? `${this.id} ${text}` : message,
      { exact: text },
      isDone ? null : ExchangeError,
    );
  }
}
