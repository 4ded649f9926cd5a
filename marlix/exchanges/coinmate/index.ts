/*
 * Connects CoinMate's HTTP API to the shared exchange interface. Methods call operations named
 * after the endpoints, such as `publicGetTicker`; `sign` turns each call into a plain query or a
 * signed form, and `checkResponse` raises the errors reported in the answer. The payload sits
 * under `data`, from where the parse methods turn it into markets, trades, orders and
 * transactions. Methods that look up a symbol or a currency need the markets loaded first.
 */
import { emulates, lacks, spotOnly, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ExchangeError, InvalidOrder, NotSupported, OrderNotFound } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type {
  Currency,
  Dict,
  Int,
  Market,
  Num,
  OrderSide,
  OrderType,
  Str,
  Strings,
  TradingFee,
  Transaction,
} from '../../base/records.ts';
import {
  api,
  exceptions,
  features,
  orderStatuses,
  orderTypes,
  tradingFees,
  transactionStatuses,
  withdrawalEndpoints,
  withdrawalMethods,
} from './tables.ts';

/**
 * Serves both as the list size declared in `describe` and as the limit sent when a caller of the
 * history methods gives none, so a change affects both.
 */
const MOST_RECORDS = 1000;

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface CoinmateApi extends Endpoints<typeof api> {}
/**
 * TypeScript merges this empty class with the interface of the same name, which is how `coinmate`
 * inherits typed operations without any code for them here. The two names must stay equal.
 */
export class CoinmateApi extends Exchange {}

/** CoinMate: spot markets; `uid` is the client id. Each coin is withdrawn through an endpoint of its own. */
export class coinmate extends CoinmateApi {
  /**
   * Laid over the description of the base class, so only what differs is stated. `uid` is a
   * required credential because `sign` puts it in both the signature and the body. The `withdraw`
   * option supplies the table from which `withdraw` picks its endpoint.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'coinmate',
      name: 'CoinMate',
      countries: ['GB', 'CZ', 'EU'],
      rateLimit: 600,
      orderRules: { wait: true },
      listRules: {
        fetchOrders: { usual: MOST_RECORDS, picks: 'since until' },
        fetchOpenOrders: { most: Infinity, picks: 'until' },
        fetchMyTrades: {
          most: MOST_RECORDS,
          days: Infinity,
          turns: { cursor: 'lastId', from: 'transactionId' },
        },
        fetchTrades: { most: Infinity, picks: 'until' },
        fetchDepositsWithdrawals: { most: MOST_RECORDS, days: Infinity },
      },
      has: {
        ...spotOnly(),
        ...supports(`
          CORS cancelOrder createOrder fetchBalance fetchDepositsWithdrawals fetchMarkets fetchMyTrades
          fetchOpenOrders fetchOrder fetchOrderBook fetchOrders fetchTicker fetchTickers fetchTime fetchTrades
          fetchTradingFee withdraw`),
        ...emulates('fetchTransactions'),
        ...lacks(`
          createOrderWithTakeProfitAndStopLoss createOrderWithTakeProfitAndStopLossWs createPostOnlyOrder
          fetchTradingFees fetchVolatilityHistory repayMargin transfer`),
      },
      urls: {
        api: { rest: 'https://coinmate.io/api' },
        www: 'https://coinmate.io',
        doc: 'https://coinmate.docs.apiary.io',
        fees: 'https://coinmate.io/fees',
      },
      api,
      requiredCredentials: { apiKey: true, secret: true, uid: true },
      fees: { trading: tradingFees },
      options: { withdraw: { fillResponseFromRequest: true, methods: withdrawalMethods } },
      features,
      exceptions,
    });
  }

  override async fetchTime(params: Dict = {}) {
    // `serverTime` is passed on as it comes, unlike the ticker and order book times, which are
    // converted from seconds.
    return this.safeInteger(await this.publicGetSystemTime(params), 'serverTime');
  }

  override async fetchMarkets(params: Dict = {}) {
    return this.parseMarkets(this.recordOf(await this.publicGetTradingPairs(params)).data);
  }

  /**
   * The exchange gives precision as a number of decimals, while a market holds a tick size:
   * `priceDecimals` of 2 stands for steps of 0.01. Only the least amount is given as a limit.
   */
  override parseMarket(raw: Dict): Market {
    return this.buildMarket({
      id: this.safeString(raw, 'name'),
      baseId: this.safeString(raw, 'firstCurrency'),
      quoteId: this.safeString(raw, 'secondCurrency'),
      precision: {
        amount: this.safeTickSize(raw, 'lotDecimals'),
        price: this.safeTickSize(raw, 'priceDecimals'),
      },
      limits: { amount: { min: this.safeNumber(raw, 'minAmount') } },
      info: raw,
    });
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const { data } = this.recordOf(await this.publicGetTicker({ currencyPair: market.id, ...params }));
    return this.parseTicker(this.recordOf(data), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The request names no symbols; the wanted ones are picked from the full answer when it is
    // parsed.
    const wanted = this.marketSymbols(symbols);
    return this.parseTickers(this.recordOf(await this.publicGetTickerAll(params)).data, wanted);
  }

  override parseTicker(raw: Dict, market?: Market) {
    // Prices stay strings, so no digits are lost before `safeTicker` works on them. The time
    // arrives in seconds: 1700000000 becomes 1700000000000.
    const ticker = {
      timestamp: this.safeTimestamp(raw, 'timestamp'),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      bid: this.safeString(raw, 'bid'),
      ask: this.safeString(raw, 'ask'),
      last: this.safeString(raw, 'last'),
      baseVolume: this.safeString(raw, 'amount'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Grouping by price is turned off with the text `False`, not a boolean. The caller's
    // parameters are spread later and can turn it on.
    const request = { currencyPair: market.id, groupByPriceLimit: 'False' };
    const { data } = this.recordOf(await this.publicGetOrderBook({ ...request, ...params }));
    const timestamp = this.safeTimestamp(data, 'timestamp');
    return this.parseOrderBook(data, market.symbol, timestamp, 'bids', 'asks', 'price', 'amount');
  }

  /** Those of the last ten minutes, unless the parameter `minutesIntoHistory` says otherwise. */
  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // `since` narrows this window but cannot widen it. To get the trades of the last hour, a
    // caller passes `minutesIntoHistory: 60`.
    const request = { currencyPair: market.id, minutesIntoHistory: 10 };
    const { data } = this.recordOf(await this.publicGetTransactions({ ...request, ...params }));
    return this.parseTrades(data, market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Without a symbol the id is undefined, and the history is not restricted to one pair. That is
    // why the trades are parsed below without a market: each takes its pair from its own record.
    const pair = { currencyPair: this.marketOrNull(symbol)?.id };
    const [request, query] = this.historyRequest(pair, since, limit, params);
    const response = await this.privatePostTradeHistory({ ...request, ...query });
    return this.parseTrades(response.data, undefined, since, limit);
  }

  /** The newest come first, unless a start is given. */
  private historyRequest(subject: Dict, since: Int, limit: Int, params: Dict) {
    // With a start, ascending order makes the limit keep the records right after it. Given `since`
    // and a limit of 100, the 100 oldest from that moment are asked for; in descending order they
    // would be the 100 latest.
    const range = { timestampFrom: since, sort: since === undefined ? undefined : 'ASC' };
    const request = { limit: limit ?? MOST_RECORDS, ...subject, ...range };
    // Returns a pair: the request, with the caller's end time placed in `timestampTo`, and the
    // parameters that remain. Callers spread the second over the first.
    return this.handleUntilOption('timestampTo', request, params);
  }

  /**
   * Reads trades from both the public list and the private history, whose field names differ,
   * hence the second names for time and side. A trade not marked `MAKER` counts as a taker's, even
   * if `feeType` is absent. The fee is in the quote currency; a fee of "0" is a non-empty string
   * and is kept, while a missing one leaves the field undefined.
   */
  override parseTrade(raw: Dict, market?: Market) {
    const own = this.safeMarket(this.safeString(raw, 'currencyPair'), market, '_');
    const fee = this.safeString(raw, 'fee');
    const trade = {
      id: this.safeString(raw, 'transactionId'),
      order: this.safeString(raw, 'orderId'),
      timestamp: this.safeInteger2(raw, 'timestamp', 'createdTimestamp'),
      symbol: own.symbol,
      type: this.safeStringLower(raw, 'orderType'),
      side: this.safeStringLower2(raw, 'type', 'tradeType'),
      takerOrMaker: raw.feeType === 'MAKER' ? 'maker' : 'taker',
      price: this.safeString(raw, 'price'),
      amount: this.safeString(raw, 'amount'),
      fee: fee && { cost: fee, currency: own.quote },
      info: raw,
    };
    return this.safeTrade(trade, own);
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.privatePostBalances(params));
  }

  override parseBalance(response: Dict) {
    const balance = { info: response };
    // `data` is keyed by currency id, so the currency comes from the key and not from a field of
    // the entry.
    for (const [currencyId, raw] of this.entriesOf(response.data)) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(currencyId), {
        free: this.safeString(raw, 'available'),
        used: this.safeString(raw, 'reserved'),
        total: this.safeString(raw, 'balance'),
      });
    }
    return this.safeBalance(balance);
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}): Promise<TradingFee> {
    await this.loadMarkets();
    const market = this.market(symbol);
    // This is a private operation, so reading the fee needs credentials. The answer holds no
    // symbol; it is added from the market asked for.
    const { data } = await this.privatePostTraderFees({ currencyPair: market.id, ...params });
    return {
      symbol: market.symbol,
      maker: this.safeFraction(data, 'maker'),
      taker: this.safeFraction(data, 'taker'),
      percentage: true,
      tierBased: true,
      info: data,
    };
  }

  /** The `amount` of a market buy is the sum to spend, in the quote currency; a `price` is refused with it. */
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
    // Side and kind together select one of four endpoints: a market buy goes to
    // `privatePostBuyInstant`, a limit sell to `privatePostSellLimit`.
    const kind = type === 'limit' ? 'Limit' : 'Instant';
    const response = await this[`privatePost${side === 'buy' ? 'Buy' : 'Sell'}${kind}`](request);
    // `data` is the bare order id, so the returned order carries little beyond the id and the
    // symbol. Status and fills have to be read with `fetchOrder`.
    return this.requireOrderId(
      this.safeOrder({ info: response, id: this.safeString(response, 'data') }, this.market(symbol)),
    );
  }

  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const isLimit = type === 'limit';
    const isBuy = side === 'buy';
    // The flags must be taken out first: whatever is left goes to the check for unread parameters,
    // which would otherwise meet `postOnly` and `immediateOrCancel`.
    const [flags, rest] = this.flagsAndParams(isLimit, params);
    const query = this.refuseUnreadParameters('createOrder', rest);
    this.checkRequiredArgument('createOrder', amount, 'amount');
    if (isLimit) this.checkRequiredArgument('createOrder', price, 'price');
    else if (isBuy && this.valueIsDefined(price)) {
      // A price here suggests that the caller meant a quantity in the base currency. Going on
      // would spend `amount` as quote currency, so the order is refused.
      throw new InvalidOrder(
        `${this.id} createOrder() takes no price with a market buy: its amount is the sum to spend, in the quote currency`,
      );
    }
    // Only a market buy uses the field `total`. On a BTC/EUR market, a market buy of 100 sends
    // `total` 100 and spends 100 EUR, whereas a market sell of 0.5 sends `amount` 0.5 and sells
    // 0.5 BTC.
    return {
      currencyPair: this.marketId(symbol),
      [isBuy && !isLimit ? 'total' : 'amount']: this.amountToPrecision(symbol, amount),
      price: isLimit ? this.priceToPrecision(symbol, price) : undefined,
      ...flags,
      ...query,
    };
  }

  /** A limit order can end at once, or only rest in the book. */
  private flagsAndParams(isLimit: boolean, params: Dict): [flags: Dict, params: Dict] {
    // Both flags are removed before the shared helpers see the parameters and are read from the
    // original `params` instead, so their values go through `isFlagSet`.
    const others = this.omit(params, 'immediateOrCancel', 'postOnly');
    const [isPostOnly, rest] = this.handlePostOnly(!isLimit, this.isFlagSet(params, 'postOnly'), others);
    // `IOC` is the one time in force offered to limit orders, and market orders get none. Naming
    // it has the same effect as setting `immediateOrCancel`.
    const [isNamed, query] = this.takeOwnTimeInForce(isLimit ? { IOC: true } : {}, rest);
    const isImmediate = this.isFlagSet(params, 'immediateOrCancel') || isNamed;
    if (isImmediate && isPostOnly) {
      throw new InvalidOrder(`${this.id} createOrder() cannot place an immediateOrCancel order as postOnly`);
    }
    // A flag that is not set is left undefined instead of being sent as 0.
    const flags = { immediateOrCancel: isImmediate ? 1 : undefined, postOnly: isPostOnly ? 1 : undefined };
    return [flags, query];
  }

  /** The exchange reads its flags as 0 or 1 only. */
  private isFlagSet(params: Dict, name: string): boolean {
    // Conversion to text lets `true`, `'true'`, 1 and `'1'` count alike. A missing or null value
    // becomes an empty string, which the second pattern takes as not set. Anything else, such as
    // `yes` or `TRUE`, throws instead of being guessed at.
    const value = String(params[name] ?? '');
    if (/^(1|true)$/.test(value)) return true;
    if (/^(0|false)?$/.test(value)) return false;
    throw new NotSupported(`${this.id} createOrder() does not support the ${name} ${value}`);
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    const response = await this.privatePostCancelOrderWithInfo({ orderId: id, ...params });
    const data = this.recordOf(response.data);
    // Only an explicit `false` means that the order was not found. An answer without `success`
    // goes on to the next check, which refuses empty data so that silence is not taken for a
    // cancellation.
    if (data.success === false) throw new OrderNotFound(`${this.id} ${this.json(response)}`);
    this.requireOrderProof(!this.isEmpty(data), 'cancelOrder');
    return this.parseOrder(data);
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.privatePostOrderById({ orderId: id, ...params });
    return this.parseFoundOrder(response.data, market);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // Markets are needed only to resolve a given symbol; without one, the pair is read from each
    // order's own `currencyPair`.
    if (this.valueIsDefined(symbol)) await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // The answer holds the orders of all markets.
    const response = await this.privatePostOpenOrders(params);
    // Orders are parsed without the requested market, so those of other pairs keep their own
    // symbol and `cutToMarket` can drop them. The status `open` is supplied here for all of them.
    const orders = this.parseEach(response.data, (raw) => this.parseOrder(raw), { status: 'open' });
    return this.cutToMarket(orders, market, since, limit);
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOrders', symbol);
    // The limit is sent as given, without the default that `historyRequest` would add. `since` is
    // not sent at all and is applied to the orders in the answer.
    const response = await this.privatePostOrderHistory({ currencyPair: market.id, limit, ...params });
    return this.parseOrders(response.data, market, since, this.limitOfAnswer('fetchOrders', params, limit));
  }

  /**
   * `originalAmount` is the full size, and what is left comes from `remainingAmount` or else
   * `amount`. So `amount` in a raw order is never read as its size: an original 2 with 0.5 left
   * means that 1.5 is filled. Underscores separate the two currencies in `currencyPair`.
   */
  override parseOrder(raw: Dict, market?: Market) {
    const order = {
      id: this.safeString(raw, 'id'),
      clientOrderId: this.safeString(raw, 'clientOrderId'),
      timestamp: this.safeInteger(raw, 'timestamp'),
      status: this.parseOrderStatus(this.safeString(raw, 'status')),
      symbol: this.safeSymbol(this.safeString(raw, 'currencyPair'), market, '_'),
      type: this.parseOrderType(this.safeString(raw, 'orderTradeType')),
      side: this.safeStringLower(raw, 'type'),
      price: this.safeString(raw, 'price'),
      triggerPrice: this.safeString(raw, 'stopPrice'),
      average: this.safeString(raw, 'avgPrice'),
      amount: this.safeString(raw, 'originalAmount'),
      remaining: this.safeString2(raw, 'remainingAmount', 'amount'),
      info: raw,
    };
    return this.safeOrder(order, market);
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  parseOrderType(type: Str): Str {
    return this.translate(orderTypes, type);
  }

  /** Only the coins of the option `withdraw.methods`, each on its own chain. */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    // The coin's own code is the only network accepted, and a tag is allowed.
    const sends = { tag: true, network: [code] };
    const { currency, memo, query } = await this.prepareWithdrawal(code, address, tag, params, sends);
    const methods = this.safeDict(this.options.withdraw, 'methods', {});
    // The configured name is looked up in the list of known endpoints, which also gives it a
    // literal type. A coin without an entry, or an entry naming something else, ends in the error
    // below before anything is sent.
    const method = withdrawalEndpoints.find((name) => name === methods[code]);
    if (method === undefined) {
      throw new ExchangeError(
        `${this.id} withdraw() only allows withdrawing the following currencies: ${Object.keys(methods).join(', ')}`,
      );
    }
    const request = { amount: this.currencyToPrecision(code, amount), address, destinationTag: memo };
    const { data } = await this[method]({ ...request, ...query });
    // The answer may be a record or a bare id; a `data` of 123 is wrapped as `{ id: 123 }` so that
    // one parser serves both.
    const withdrawal = this.parseTransaction(this.isDictionary(data) ? data : { id: data }, currency);
    // The id is required before the gaps are filled from the request. Otherwise an answer without
    // an id would come back looking like a pending withdrawal.
    return this.fillFromRequest('withdraw', this.requireWithdrawalId(withdrawal), {
      amount,
      currency: code,
      address,
      tag: memo,
      type: 'withdrawal',
      status: 'pending',
    });
  }

  override async fetchDepositsWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = { currency: this.currencyOrNull(code)?.id };
    // Shares the history rules with `fetchMyTrades`, here with a currency as the subject. Without
    // a code, transfers of all currencies are asked for.
    const [request, query] = this.historyRequest(currency, since, limit, params);
    const response = await this.privatePostTransferHistory({ ...request, ...query });
    return this.parseTransactions(response.data, undefined, since, limit);
  }

  /**
   * Serves both the transfer history and the answer to `withdraw`. The id is `transactionId` where
   * present and `id` otherwise, the latter being what `withdraw` supplies for a bare id. The fee
   * is stated in the currency of the transfer itself.
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString(raw, 'amountCurrency'), currency);
    return this.withDatetimes({
      id: this.safeText(raw, 'transactionId') ?? this.safeString(raw, 'id'),
      txid: this.safeString(raw, 'txid'),
      timestamp: this.safeInteger(raw, 'timestamp'),
      type: this.safeStringLower(raw, 'transferType'),
      currency: code,
      network: this.safeString(raw, 'walletType'),
      amount: this.safeNumber(raw, 'amount'),
      address: this.safeString(raw, 'destination'),
      tag: this.safeString(raw, 'destinationTag'),
      status: this.parseTransactionStatus(this.safeString(raw, 'transferStatus')),
      fee: { cost: this.safeNumber(raw, 'fee'), currency: code, rate: undefined },
      info: raw,
    });
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  override nonce(): number {
    // Milliseconds keep nonces rising from one run of the program to the next, as long as the
    // clock is not set back.
    return this.milliseconds();
  }

  override sign(
    path: string,
    group = 'public',
    method = 'GET',
    params: Dict = {},
    headers?: Dict,
  ): SignedRequest {
    const url = `${this.urls.api.rest}/${path}`;
    // Public calls return before the credentials are checked, so market data can be read without
    // keys.
    if (group === 'public') return { url: this.withQuery(url, params), method, headers };

    this.checkRequiredCredentials();
    // Kept in a variable because the signature and the body must carry the same nonce; drawing a
    // second one would make them disagree. The signed text is nonce, client id and public key
    // joined in that order without separators, and the signature is sent in upper case.
    const nonce = String(this.nextNonce());
    // The parameters are not signed.
    const signature = this.hmac(nonce + this.uid + this.apiKey, this.secret!, this.sha256).toUpperCase();
    return {
      url,
      method,
      headers: { 'Content-Type': 'application/x-www-form-urlencoded' },
      body: this.urlencode({ clientId: this.uid, nonce, publicKey: this.apiKey, signature, ...params }),
    };
  }

  /**
   * The text of `errorMessage` is tried both as an exact key and against the broad patterns of the
   * exception table. An answer without that field raises nothing here.
   */
  override checkResponse(response: Dict, message: string) {
    const error = this.safeText(response, 'errorMessage');
    if (error !== undefined) this.throwMatchedException(message, { exact: error, broad: error });
  }
}
