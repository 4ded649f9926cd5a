/*
 * Connects the common exchange interface to BtcBox, for spot limit orders. Three groups of
 * endpoints exist, and `sign` picks the host and the form of a request by group: plain queries for
 * public data, signed forms for private calls, and a bare address for the website's document.
 * `fetchMarkets` joins the traded pairs with the terms from that document, and the later calls
 * await `loadMarkets` because they look up coins there. Failures are caught at two places,
 * `request` for plain text and `checkResponse` for records. Rows that pass both are turned into
 * common records by the parse methods, mostly as strings so that no digits are lost.
 */
import { lacks, spotOnly, supports } from '../base/capabilities.ts';
import type { Endpoints } from '../base/endpoints.ts';
import { ExchangeError, NotSupported } from '../base/errors.ts';
import { errorTable } from '../base/errorTable.ts';
import { Exchange } from '../base/exchange.ts';
import { spotOnlyFeatures } from '../base/features.ts';
import { Precise } from '../base/precise.ts';
import type { Dict, Int, Market, Num, Order, OrderSide, OrderType, Str, Strings } from '../base/records.ts';

/**
 * The names of the operations follow from group, verb and path: "ajax/coin/coinInfo" under
 * `webApi` and `get` is called as `webApiGetAjaxCoinCoinInfo`. Renaming a path here therefore
 * renames the method, and `as const` keeps the literal texts for the types.
 */
const api = {
  public: { get: ['depth', 'orders', 'ticker', 'tickers'] },
  private: { post: ['balance', 'trade_add', 'trade_cancel', 'trade_list', 'trade_view', 'wallet'] },
  webApi: { get: ['ajax/coin/coinInfo'] },
} as const;

/**
 * A text may hold several codes with spaces between them, so 107, 201 and 202 stand for the same
 * error class. `checkResponse` looks codes up here by way of `exceptions`.
 */
const errorCodes = errorTable({
  AuthenticationError: '104',
  PermissionDenied: '105',
  InvalidNonce: '106',
  InvalidOrder: '107 201 202',
  InsufficientFunds: '200',
  OrderNotFound: '203 401',
  DDoSProtection: '402',
});

const features = spotOnlyFeatures({
  createOrder: {},
  fetchOrder: { symbolRequired: true },
  fetchOpenOrders: { limit: 100, symbolRequired: true },
  fetchOrders: { limit: 100, symbolRequired: true },
});

/**
 * A partly filled order ("part") still counts as open, since the rest of it can trade.
 */
const orderStatuses = {
  no: 'open',
  wait: 'open',
  part: 'open',
  all: 'closed',
  closed: 'closed',
  cancelled: 'canceled',
};

/** The market of an order that is named by its id alone. */
const USUAL_SYMBOL = 'BTC/JPY';

/**
 * Shared by the three lists below, so that a change here reaches them together.
 */
const ofAnyLength = { most: Infinity, picks: 'until' };

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface BtcboxApi extends Endpoints<typeof api> {}
export class BtcboxApi extends Exchange {}

/** BtcBox: limit orders against the yen; a market is named by its coin, and its terms stand on the website. */
export class btcbox extends BtcboxApi {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'btcbox',
      name: 'BtcBox',
      countries: ['JP'],
      version: 'v1',
      rateLimit: 1000,
      orderRules: { types: ['limit'] },
      listRules: {
        fetchOpenOrders: ofAnyLength,
        fetchOrders: ofAnyLength,
        fetchTrades: ofAnyLength,
      },
      has: {
        ...spotOnly(),
        ...supports(`
          cancelOrder createOrder fetchBalance fetchOpenOrders fetchOrder fetchOrderBook fetchOrders fetchTicker
          fetchTickers fetchTrades`),
        ...lacks(`
          createMarketOrder createMarketOrderWs createOrderWithTakeProfitAndStopLoss
          createOrderWithTakeProfitAndStopLossWs createPostOnlyOrder fetchCurrencies fetchTransfer fetchTransfers
          fetchVolatilityHistory fetchWithdrawal fetchWithdrawals repayMargin transfer withdraw ws`),
      },
      urls: {
        api: { rest: 'https://www.btcbox.co.jp/api' },
        www: 'https://www.btcbox.co.jp',
        doc: 'https://blog.btcbox.jp/en/archives/8762',
      },
      api,
      options: { fetchMarkets: { webApiEnable: true, webApiRetries: 3 }, amountPrecision: '0.0001' },
      features,
      exceptions: errorCodes,
    });
  }

  /** Without the website's document no market is known to be active. */
  override async fetchMarkets(params: Dict = {}) {
    // The two requests do not depend on each other and run side by side. The tickers decide which
    // markets exist; the document only adds terms to them, which is why it is read with `?.`
    // below.
    const [tickers, document] = await Promise.all([
      this.publicGetTickers(),
      this.fetchWebEndpoint('fetchMarkets', 'webApiGetAjaxCoinCoinInfo', true),
    ]);
    return this.parseMarkets(this.entriesOf(tickers), ([pair, ticker]: [string, Dict]) => {
      // The pair "ETH_JPY" gives the base "ETH" and the quote "JPY". The market id is the coin
      // alone in lower case, "eth", and this same id finds the terms under `data.eth.trade`.
      const [base, quote] = pair.split('_');
      const id = base?.toLowerCase();
      const terms = this.safeDict(this.safeDict(document?.data, id ?? ''), 'trade');
      // The rates are fixed here and not read from the exchange: 0.05% for BTC and 0.1% for other
      // coins, alike for maker and taker.
      const fee = base === 'BTC' ? 0.0005 : 0.001;
      // A market is active only if its terms say "1". With missing terms the comparison fails, and
      // the price step has no `pricedecimal` to come from.
      return this.buildMarket({
        id,
        base,
        quote,
        baseId: id,
        quoteId: quote?.toLowerCase(),
        active: this.safeString(terms, 'enable') === '1',
        taker: fee,
        maker: fee,
        precision: { price: this.safeTickSize(terms, 'pricedecimal') },
        info: ticker,
      });
    });
  }

  /**
   * Reads a record that names its own base, quote, precisions and limits. `fetchMarkets` does not
   * come through here, because it passes its own function to `parseMarkets`.
   */
  override parseMarket(raw: Dict): Market {
    return this.buildMarket({
      id: this.safeString(raw, 'symbol'),
      baseId: this.safeString(raw, 'base'),
      quoteId: this.safeString(raw, 'quote'),
      precision: {
        amount: this.safeTickSize(raw, 'basePrecision'),
        price: this.safeTickSize(raw, 'quotePrecision'),
      },
      limits: {
        amount: {
          min: this.safeNumber(raw, 'minLimitBaseAmount'),
          max: this.safeNumber(raw, 'maxLimitBaseAmount'),
        },
      },
      info: raw,
    });
  }

  /** While there is only one market, public requests do not name it. */
  private publicRequest(market: Market, params: Dict): Dict {
    // The symbols have to be loaded before this runs, or reading their length fails. With two or
    // more markets the coin is sent, such as "eth"; a `coin` in the params replaces it either way.
    return { coin: this.symbols!.length > 1 ? market.baseId : undefined, ...params };
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    return this.parseTicker(
      this.recordOf(await this.publicGetTicker(this.publicRequest(market, params))),
      market,
    );
  }

  /** The keys of the answer are pairs, "ETH_JPY", and no market ids. */
  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The key "ETH_JPY" becomes "ETH/JPY", which is how loaded markets are keyed. A pair that is
    // not among them still gets a market made from its two halves, so its ticker is not lost.
    const tickers = this.entriesOf(await this.publicGetTickers(params)).map(([pair, raw]) =>
      this.parseTicker(raw, this.markets![pair.replace('_', '/')] ?? this.safeMarket(pair, undefined, '_')),
    );
    // The request asks for the tickers of the whole exchange; the wanted symbols are picked out
    // here.
    return this.filterByArrayTickers(tickers, 'symbol', this.marketSymbols(symbols));
  }

  override parseTicker(raw: Dict, market?: Market) {
    // `buy` is the best price of the buyers and so the bid, `sell` the ask. The two volumes are
    // easily mixed up: `vol` counts the coin, `volume` the quote money.
    const ticker = {
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      bid: this.safeString(raw, 'buy'),
      ask: this.safeString(raw, 'sell'),
      last: this.safeString(raw, 'last'),
      baseVolume: this.safeString(raw, 'vol'),
      quoteVolume: this.safeString(raw, 'volume'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    return this.parseOrderBook(await this.publicGetDepth(this.publicRequest(market, params)), market.symbol);
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // `since` and `limit` are not part of the request; they cut the list while it is parsed.
    return this.parseTrades(
      await this.publicGetOrders(this.publicRequest(market, params)),
      market,
      since,
      limit,
    );
  }

  override parseTrade(raw: Dict, market?: Market) {
    // The row names no market that is read here, so the symbol comes from the caller's market.
    return this.safeTrade(
      {
        id: this.safeString(raw, 'tid'),
        timestamp: this.safeTimestamp(raw, 'date'),
        symbol: market?.symbol,
        side: this.safeString(raw, 'type'),
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'amount'),
        info: raw,
      },
      market,
    );
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.privatePostBalance(params));
  }

  override parseBalance(response: Dict) {
    const balance = { info: response };
    // The answer is flat, with the currency's id in its keys: for the id "btc" the free amount is
    // `btc_balance` and the locked one `btc_lock`. The loop goes over the known currencies, so the
    // markets have to be loaded first, and a coin the exchange adds later does not show up until
    // they are loaded again.
    for (const { id, code } of Object.values(this.currencies)) {
      const free = this.safeText(response, `${id}_balance`);
      // The test is made on text, so a currency is left out when it has no free amount to read,
      // even if it has a locked one.
      if (free) this.addBalanceEntry(balance, code, { free, used: this.safeString(response, `${id}_lock`) });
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
    await this.loadMarkets();
    // The request is built and checked before anything is sent, so a refused order type or a
    // missing price costs no call to the order endpoint.
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    // An answer without an order id is not accepted as a placed order.
    return this.requireOrderId(this.parseOrder(await this.privatePostTradeAdd(request), this.market(symbol)));
  }

  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    // The type is refused here because the request has no field for it; a market order would
    // otherwise go out looking like a limit order.
    if (type !== 'limit') throw new NotSupported(`${this.id} createOrder() allows limit orders only`);
    this.checkRequiredArgument('createOrder', price, 'price');
    const query = this.refuseUnreadParameters('createOrder', params);
    // The exchange's field `type` holds the side, "buy" or "sell", and not the kind of order.
    return { amount, price, type: side, coin: this.market(symbol).baseId, ...query };
  }

  /** Without a symbol the order is one of BTC/JPY. */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    // The exchange wants the coin along with the id, so a market is needed even when the caller
    // names none. An order in another coin has to be cancelled with its symbol.
    const market = this.market(symbol ?? USUAL_SYMBOL);
    const response = await this.privatePostTradeCancel({ id, coin: market.baseId, ...params });
    return this.requireOrderId(this.parseOrder(response, market), 'cancelOrder');
  }

  /** Without a symbol the order is one of BTC/JPY. */
  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    // The same default as in `cancelOrder`. The market also gives the parsed order its symbol, so
    // a wrong one would mislabel it.
    const market = this.market(symbol ?? USUAL_SYMBOL);
    return this.parseFoundOrder(
      await this.privatePostTradeView({ id, coin: market.baseId, ...params }),
      market,
    );
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // "all" and "open" are the exchange's own words for the two lists; the shared method sends
    // them as they are.
    return this.fetchOrdersByType('all', symbol, since, limit, params);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersByType('open', symbol, since, limit, params);
  }

  async fetchOrdersByType(
    type: string,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Order[]> {
    await this.loadMarkets();
    // The list is kept by coin, so one call covers one market.
    const market = this.market(symbol);
    const query = this.withoutMarketType(params);
    const response = await this.privatePostTradeList({ type, coin: market.baseId, ...query });
    // For the open list the status "open" is handed along with the rows; for "all" the status is
    // left to `parseOrder`.
    return this.parseOrders(response, market, since, limit, type === 'open' ? { status: 'open' } : {});
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  override parseOrder(raw: Dict, market?: Market) {
    // The exchange writes Japanese time without an offset. Text such as "09:00:00" gets "+09:00"
    // and so becomes 00:00:00 UTC; without the offset the order would appear at another moment. A
    // missing time stays undefined.
    const timeInJapan = this.safeText(raw, 'datetime')?.replace(' ', 'T');
    const remaining = this.safeString(raw, 'amount_outstanding');
    // Where the row gives no known status, the remaining amount decides: "0" means closed, while
    // "0.5" leaves the status undefined, since a rest can belong to an open or a cancelled order.
    const status = this.parseOrderStatus(this.safeString(raw, 'status'));
    return this.safeOrder(
      {
        id: this.safeString(raw, 'id'),
        timestamp: this.parse8601(timeInJapan && `${timeInJapan}+09:00`),
        symbol: market?.symbol,
        side: this.safeString(raw, 'type'),
        status: status ?? (Precise.stringEquals(remaining, '0') ? 'closed' : undefined),
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'amount_original'),
        remaining,
        info: raw,
      },
      market,
    );
  }

  override nonce(): number {
    // Milliseconds let calls that follow each other within one second still have different
    // numbers.
    return this.milliseconds();
  }

  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}) {
    // The website's document lies outside the versioned API, so it gets no version, query or
    // signature.
    if (group === 'webApi') return { url: `${this.urls.www}/${path}`, method };
    const url = `${this.urls.api.rest}/${this.version}/${path}`;
    // Public calls leave before the credentials are checked and so work without an API key.
    if (group === 'public') return { url: this.withQuery(url, params), method };
    this.checkRequiredCredentials();
    // This one string is both signed and sent. Encoding the fields a second time, or in another
    // order, could give a body that no longer matches its signature.
    const form = this.urlencode({ key: this.apiKey, nonce: this.nextNonce(), ...params });
    // The key is the digest as text, not its bytes.
    const signature = this.hmac(form, this.hash(this.secret!, this.md5), this.sha256);
    const headers = { 'Content-Type': 'application/x-www-form-urlencoded' };
    // The signature is added after signing, as it cannot be part of the text it covers.
    return { url, method, headers, body: `${form}&signature=${signature}` };
  }

  /** Some failures come as plain text, with the status of a success. */
  override async request(...values: Parameters<Exchange['request']>) {
    const response = await super.request(...values);
    // Parsed records give false here and pass through, and so does text of nothing but blanks. Any
    // other text is taken as a refusal, and goes through `redact` before it lands in an error
    // message.
    const refusal = typeof response === 'string' && response.trim();
    if (refusal) throw this.refusalError(this.redact(`${this.id} ${refusal}`));
    return response;
  }

  override checkResponse(response: Dict, message: string, httpCode: number) {
    // Statuses listed in `httpExceptions` are left to the handling by status. Otherwise a missing
    // or null `result` counts as success, because many answers, such as tickers, have none; any
    // other value than true is a failure.
    const isLeftToStatus = httpCode in this.httpExceptions;
    if (isLeftToStatus || (response.result ?? true) === true) return;
    // The code is tried first so that known failures get their own class: "200" becomes
    // InsufficientFunds. An unlisted code falls through to the general error, so a failed answer
    // does not get past this method.
    this.throwExactlyMatchedException(this.exceptions, this.safeString(response, 'code'), message);
    throw new ExchangeError(message);
  }
}
