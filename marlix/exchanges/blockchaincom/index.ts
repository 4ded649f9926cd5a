/*
 * Adapts the spot exchange of Blockchain.com to the common exchange interface. A call usually
 * loads the markets, sends one request through an operation such as `privateGetOrders`, and hands
 * the raw answer to a parser like `parseOrder` or `parseTransaction`, which renames the fields and
 * translates states by the tables in tables.ts. Markets have to be loaded before symbols, ids and
 * precisions can be looked up in them. `sign` lays out the requests, and `checkResponse` turns
 * refusals in an answer into typed errors.
 */
import { lacks, spotOnly, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import {
  ArgumentsRequired,
  AuthenticationError,
  ExchangeError,
  InsufficientFunds,
  InvalidOrder,
  OrderNotFound,
} from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Currency,
  DepositAddress,
  Dict,
  Int,
  Market,
  Num,
  OrderSide,
  OrderType,
  Str,
  Strings,
  Transaction,
} from '../../base/records.ts';
import { splitTaggedAddress } from '../../protocols/records/taggedAddress.ts';
import { api, features, networks, orderStates, stopTypes, tradingFees, transactionStates } from './tables.ts';

/**
 * The names under which a caller may give the trigger. `createOrderRequest` reads them and, for a
 * stop order, removes all three from the remaining parameters, so a new name added here is covered
 * in both places.
 */
const triggerKeys = ['triggerPrice', 'stopPx', 'stopPrice'];

/**
 * A change here reaches every entry of `listRules` except `fetchMyTrades`, which has its own cap
 * of 1000.
 */
const ofAnyLength = { most: Infinity, picks: 'until' };
/** Payments come all at once. */
const payments = { ...ofAnyLength, page: Infinity };
/** We always ask for so many. */
const pastOrders = { ...ofAnyLength, usual: 100 };

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface BlockchaincomApi extends Endpoints<typeof api> {}
/**
 * Merges with the interface of the same name, so calls like `this.publicGetSymbols` type-check
 * although the body is empty. The two names must stay equal.
 */
export class BlockchaincomApi extends Exchange {}

/** Blockchain.com: spot markets; the `secret` alone is the login, and nothing is signed. */
export class blockchaincom extends BlockchaincomApi {
  override describe(): Dict {
    const host = 'https://api.blockchain.com/v3/exchange';
    // Inside `has`, later spreads win, so `margin: undefined` replaces whatever `spotOnly()` says
    // about margin. The keys 401 and 404 under `exceptions` are compared with the `status` field
    // that `checkResponse` reads from an answer.
    return this.deepExtend(super.describe(), {
      id: 'blockchaincom',
      name: 'Blockchain.com',
      countries: ['LX'],
      version: 'v3',
      rateLimit: 500,
      pro: true,
      orderRules: { types: 'any' },
      listRules: {
        fetchCanceledOrders: pastOrders,
        fetchClosedOrders: pastOrders,
        fetchDeposits: payments,
        fetchMyTrades: { most: 1000, picks: 'since until' },
        fetchOpenOrders: ofAnyLength,
        fetchWithdrawals: payments,
      },
      has: {
        ...spotOnly(),
        margin: undefined,
        ...supports(`
          cancelAllOrders cancelOrder createOrder createStopLimitOrder createStopMarketOrder createStopOrder
          fetchBalance fetchCanceledOrders fetchClosedOrders fetchDeposit fetchDepositAddress fetchDeposits
          fetchL2OrderBook fetchL3OrderBook fetchMarkets fetchMyTrades fetchOpenOrders fetchOrder fetchOrderBook
          fetchTicker fetchTickers fetchTradingFees fetchWithdrawal fetchWithdrawals fetchWithdrawalWhitelist
          withdraw`),
        ...lacks(`
          CORS fetchCurrencies fetchDepositAddresses fetchDepositAddressesByNetwork fetchLedger fetchOHLCV
          fetchTrades fetchTradingFee fetchTransfer fetchTransfers transfer`),
      },
      urls: {
        api: { public: host, private: host },
        www: 'https://blockchain.com',
        doc: 'https://api.blockchain.com/v3',
        fees: 'https://exchange.blockchain.com/fees',
      },
      api,
      requiredCredentials: { apiKey: false, secret: true },
      fees: { trading: tradingFees },
      options: { networks },
      features,
      exceptions: { exact: { 401: AuthenticationError, 404: OrderNotFound }, broad: {} },
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    const response = await this.publicGetSymbols(params);
    // Each pair arrives as id and record, while `parseMarket` takes the record first. The id must
    // be passed along, because `parseMarket` does not look for it in the record.
    return this.parseMarkets(this.entriesOf(response), ([id, raw]) => this.parseMarket(raw, id));
  }

  /** The id of a market is its key in the answer. */
  override parseMarket(raw: Dict, id?: string): Market {
    // A size comes as a whole number beside its count of decimals.
    const scaled = (key: string) =>
      Precise.stringMul(this.safeString(raw, key), this.parsePrecision(this.safeText(raw, `${key}_scale`)));
    // With `min_order_size` 50 and `min_order_size_scale` 2, `scaled` gives 50 × 0.01 = 0.5 as the
    // smallest amount. The lot size and the maximum pass through `omitZero`, since a maximum of 0
    // taken literally would forbid every order.
    return this.buildMarket({
      id,
      numericId: this.safeNumber(raw, 'id'),
      baseId: this.safeString(raw, 'base_currency'),
      quoteId: this.safeString(raw, 'counter_currency'),
      active: this.safeString(raw, 'status') === 'open',
      precision: {
        // 0 means that there is none.
        amount: this.parseNumber(this.omitZero(scaled('lot_size'))),
        price: this.parseNumber(scaled('min_price_increment')),
      },
      limits: {
        amount: {
          min: this.parseNumber(scaled('min_order_size')),
          max: this.parseNumber(this.omitZero(scaled('max_order_size'))),
        },
      },
      info: raw,
    });
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // `params` is spread last, so a caller's own `symbol` there replaces the market id. Most
    // requests in this class let the caller override fields in the same way.
    return this.parseTicker(
      this.recordOf(await this.publicGetTickersSymbol({ symbol: market.id, ...params })),
      market,
    );
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The symbols are not sent: the request asks for all tickers, and `parseTickers` gets the
    // wanted symbols afterwards.
    return this.parseTickers(await this.publicGetTickers(params), symbols);
  }

  override parseTicker(raw: Dict, market?: Market) {
    // `open` is taken from the price of 24 hours ago, not from the start of a calendar day, so it
    // moves along with the time of the request.
    const ticker = {
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, '-'),
      last: this.safeString(raw, 'last_trade_price'),
      open: this.safeString(raw, 'price_24h'),
      baseVolume: this.safeString(raw, 'volume_24h'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  /** Has one level per order; `fetchL2OrderBook` has one per price. */
  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    return this.fetchL3OrderBook(symbol, limit, params);
  }

  override async fetchL3OrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    return this.fetchBookFrom('publicGetL3Symbol', symbol, limit, params);
  }

  override async fetchL2OrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    return this.fetchBookFrom('publicGetL2Symbol', symbol, limit, params);
  }

  /**
   * Both books differ only in their endpoint. The template type admits just the two operation
   * names, which keeps `this[endpoint]` typed. The caller's `limit` travels as `depth`.
   */
  private async fetchBookFrom(
    endpoint: `publicGetL${2 | 3}Symbol`,
    symbol: string,
    limit: Int,
    params: Dict,
  ) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this[endpoint]({ symbol: market.id, depth: limit, ...params });
    return this.parseOrderBook(response, market.symbol, undefined, 'bids', 'asks', 'px', 'qty');
  }

  /** The parameter `account` names another account than "primary". */
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    // Takes `account` out of the parameters, so that `query` holds only what is left. The name is
    // needed again below, because the answer is keyed by account.
    const [account, query] = this.handleParamString(params, 'account', 'primary');
    const response = await this.privateGetAccounts({ account, ...query });
    // A missing key raises an error instead of returning an empty balance, which would look like
    // an account without funds. An account that is present with an empty list passes this check
    // and simply yields no currencies.
    if (this.safeList(response, account) === undefined) {
      throw new ExchangeError(`${this.id} fetchBalance() could not find the "${account}" account`);
    }
    const balance = { info: response };
    for (const raw of this.safeRecords(response, account)) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'currency')), {
        free: this.safeString(raw, 'available'),
        total: this.safeString(raw, 'balance'),
      });
    }
    return this.safeBalance(balance);
  }

  override async fetchTradingFees(params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetFees(params);
    const maker = this.safeNumber(response, 'makerRate');
    const taker = this.safeNumber(response, 'takerRate');
    // The answer holds a single pair of rates for the whole login, so the callback ignores which
    // market it is called for and gives the same maker and taker rate to all of them.
    return this.tradingFeesOfMarkets(() => ({ maker, taker, info: response }));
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
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    const response = await this.privatePostOrders(request);
    const order = this.parseOrder(response, this.market(symbol));
    // A rejection can come as an ordinary answer whose state is REJECTED. This check must stay
    // ahead of `requireOrderId`: a rejected order may have the id "-1" or "0", which `orderIdOf`
    // turns into undefined, and the caller would then hear of a missing id instead of the
    // rejection.
    if (order.status === 'rejected') throw new InvalidOrder(`${this.id} ${this.json(response)}`);
    return this.requireOrderId(order);
  }

  /**
   * Builds the body for `createOrder` without sending anything. The markets must be loaded
   * already, because the market id and the rounding of amount and prices depend on them.
   */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    // Each step hands on the parameters without the ones it has read: `afterType` lacks `ordType`,
    // and `afterId` lacks the client order id as well. An `ordType` among the parameters takes
    // precedence over the `type` argument.
    const [givenType, afterType] = this.handleParamString(params, 'ordType', type);
    const [clientOrderId, afterId] = this.handleParamString2(afterType, 'clientOrderId', 'clOrdId');
    const triggerPrice = this.safeStringN(params, triggerKeys);
    // A trigger turns the type into its stop form: "limit" with a `stopPrice` of 95 becomes LIMIT
    // and then STOPLIMIT, and "market" becomes STOP. Without a trigger the table is empty, so
    // LIMIT stays LIMIT.
    const ordType = this.translate(triggerPrice ? stopTypes : {}, givenType.toUpperCase());
    const isStop = ordType === 'STOP' || ordType === 'STOPLIMIT';
    const hasLimit = ordType === 'LIMIT' || ordType === 'STOPLIMIT';
    // Reached when the caller names STOP or STOPLIMIT directly but gives no trigger. It fails
    // here, before anything is sent.
    if (isStop && !triggerPrice) {
      throw new ArgumentsRequired(
        `${this.id} createOrder() requires a stopPx or triggerPrice param for a ${ordType} order`,
      );
    }
    // LIMIT and STOPLIMIT cannot do without a price. For other types the request leaves the price
    // out, so a given one is handed to `refuseUnsentPrice` rather than dropped silently.
    if (hasLimit) this.checkRequiredArgument('createOrder', price, 'price');
    else this.refuseUnsentPrice('createOrder', givenType.toLowerCase(), price);
    // For a stop order the trigger has been used, so its names are taken out. Otherwise it stays
    // under `triggerPrice`, so that a trigger on a type without a stop form still reaches
    // `refuseUnreadParameters` below.
    const rest = isStop ? this.omit(afterId, triggerKeys) : { ...afterId, triggerPrice };
    // The exchange has a `timeInForce` of its own, but post-only is none of its values.
    const known = this.safeStringUpper(params, 'timeInForce') === 'PO' ? [] : ['timeInForce'];
    // The request always carries a client order id: the caller's own if there is one, else a
    // generated one.
    return {
      ordType,
      symbol: this.marketId(symbol),
      side: side.toUpperCase(),
      orderQty: this.amountToPrecision(symbol, amount),
      clOrdId: clientOrderId ?? this.uuid16(),
      price: hasLimit ? this.priceToPrecision(symbol, price) : undefined,
      stopPx: this.priceToPrecision(symbol, triggerPrice),
      ...this.refuseUnreadParameters('createOrder', rest, ...known),
    };
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    // Needs no loaded markets, as the order id alone goes into the path. `symbol` is accepted for
    // the common signature and not used.
    const response = await this.privateDeleteOrdersOrderId({ orderId: id, ...params });
    return this.safeOrder({ id, info: response });
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    // Without a symbol the field is undefined, and the cancellation then covers the orders of all
    // markets. `sign` repeats the symbol in the URL for this call.
    const response = await this.privateDeleteOrders({ symbol: this.marketOrNull(symbol)?.id, ...params });
    // The list has a single entry that only carries the raw answer; it does not name the orders
    // that were cancelled.
    return [this.safeOrder({ info: response })];
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    return this.parseFoundOrder(await this.privateGetOrdersOrderId({ orderId: id, ...params }));
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersByState('OPEN', symbol, since, limit, params);
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersByState('FILLED', symbol, since, limit, params);
  }

  override async fetchCanceledOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersByState('CANCELED', symbol, since, limit, params);
  }

  /**
   * Backs the open, closed and cancelled lists, which differ only in `state`. That is the
   * exchange's own word, such as FILLED, not the unified one, so it must be a key of
   * `orderStates`.
   */
  async fetchOrdersByState(state: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // The caller's `limit` is not sent. With a limit of 5, 100 orders are still requested, and
    // `parseOrders` applies `since` and `limit` to what arrives. The number matches `usual` in
    // `pastOrders`, so change both together.
    const response = await this.privateGetOrders({
      status: state,
      limit: 100,
      symbol: market?.id,
      ...params,
    });
    return this.parseOrders(response, market, since, limit);
  }

  parseOrderState(state: Str): Str {
    return this.translate(orderStates, state);
  }

  /** An order that was never placed has the id "-1" or "0". */
  protected orderIdOf(raw: Dict, key: string): Str {
    const id = this.safeString(raw, key);
    return id === '-1' || id === '0' ? undefined : id;
  }

  /** A rejected order has filled nothing, although all of it may count as done. */
  protected quantitiesOf(raw: Dict, status: Str): Dict {
    const filled = this.safeString(raw, 'cumQty');
    const remaining = this.safeString(raw, 'leavesQty');
    // A rejected order with `cumQty` 2 and `leavesQty` 0 becomes filled 0 and remaining 2. The sum
    // of both stays 2, so the ordered amount is kept.
    if (status !== 'rejected') return { filled, remaining };
    return { filled: '0', remaining: Precise.stringAdd(filled, remaining) };
  }

  override parseOrder(raw: Dict, market?: Market) {
    const type = this.safeStringLower(raw, 'ordType');
    // Translated before the record is built, because `quantitiesOf` compares with the unified
    // "rejected", not with the exchange's REJECTED.
    const status = this.parseOrderState(this.safeString(raw, 'ordStatus'));
    // The price of a market order is left out even if the exchange sends one, since no limit was
    // set. What was really paid is in `average`.
    return this.safeOrder({
      id: this.orderIdOf(raw, 'exOrdId'),
      clientOrderId: this.safeString(raw, 'clOrdId'),
      timestamp: this.safeInteger(raw, 'timestamp'),
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, '-'),
      type,
      side: this.safeStringLower(raw, 'side'),
      status,
      price: type === 'market' ? undefined : this.safeString(raw, 'price'),
      average: this.safeString(raw, 'avgPx'),
      ...this.quantitiesOf(raw, status),
      info: raw,
    });
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // The caller's own trades come from `fills`. Here `limit` is sent but `since` is not, so
    // `since` only takes effect in `parseTrades`, on the records that arrived.
    const response = await this.privateGetFills({ limit, symbol: market?.id, ...params });
    return this.parseTrades(response, market, since, limit);
  }

  override parseTrade(raw: Dict, market?: Market) {
    // The market is resolved before the trade is built, because its quote currency is also the
    // currency of the fee. A fee of "0.45" on a market quoted in USD becomes a cost of 0.45 USD.
    // The text "0" is truthy, so a zero fee is still recorded, while a missing one stays
    // undefined.
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market, '-');
    const fee = this.safeString(raw, 'fee');
    return this.safeTrade(
      {
        id: this.safeString(raw, 'tradeId'),
        order: this.safeString(raw, 'exOrdId'),
        timestamp: this.safeInteger(raw, 'timestamp'),
        symbol: own.symbol,
        side: this.safeStringLower(raw, 'side'),
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'qty'),
        fee: fee && { cost: fee, currency: own.quote },
        info: raw,
      },
      own,
    );
  }

  override async fetchDepositAddress(code: string, params: Dict = {}): Promise<DepositAddress> {
    await this.loadMarkets();
    const currency = this.currency(code);
    const query = this.withoutNetwork('fetchDepositAddress', currency, params);
    const response = await this.privatePostDepositsCurrency({ currency: currency.id, ...query });
    // The address and its tag can come joined in one string. They are split first, so that
    // `checkAddress` sees the bare address.
    const [address, tag] = splitTaggedAddress(this.safeString(response, 'address'));
    return { currency: code, network: undefined, address: this.checkAddress(address), tag, info: response };
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // `since` is sent as `from`, but neither the currency nor the limit is, so those two are left
    // to `parseTransactions`. `fetchWithdrawals` works the same way.
    return this.parseTransactions(
      await this.privateGetDeposits({ from: since, ...params }),
      currency,
      since,
      limit,
    );
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    return this.parseTransactions(
      await this.privateGetWithdrawals({ from: since, ...params }),
      currency,
      since,
      limit,
    );
  }

  override async fetchDeposit(id: string, code?: Str, params: Dict = {}) {
    await this.loadMarkets();
    // `code` is not used: the currency is read from the record itself.
    return this.parseTransaction(
      this.recordOf(await this.privateGetDepositsDepositId({ depositId: id, ...params })),
    );
  }

  override async fetchWithdrawal(id: string, code?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetWithdrawalsWithdrawalId({ withdrawalId: id, ...params });
    return this.parseTransaction(this.recordOf(response));
  }

  /** The destinations that money may go to, in the exchange's own form. */
  override async fetchWithdrawalWhitelist(params: Dict = {}): Promise<Dict[]> {
    return this.recordsOf(await this.privateGetWhitelist(params));
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const { currency, query } = await this.prepareWithdrawal(code, address, tag, params);
    // `query` is spread after these fields, so a caller can replace any of them, `sendMax`
    // included.
    const request = { amount, currency: currency.id, beneficiary: address, sendMax: false };
    const response = await this.privatePostWithdrawals({ ...request, ...query });
    // `parseTransaction` finds the id under `withdrawalId`, which also marks the record as a
    // withdrawal.
    return this.requireWithdrawalId(this.parseTransaction(response, currency));
  }

  parseTransactionState(state: Str): Str {
    return this.translate(transactionStates, state);
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const id = this.safeString2(raw, 'depositId', 'withdrawalId');
    // The record does not state its kind; the name of its id field tells. With `depositId` it is a
    // deposit, with only `withdrawalId` a withdrawal, and with neither the type stays undefined.
    const type = id && (this.safeText(raw, 'depositId') ? 'deposit' : 'withdrawal');
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency'), currency);
    // Depends on the type found above. A fee is reported for withdrawals only, and a fee of 0 is
    // kept, because the test further down is against undefined.
    const fee = type === 'withdrawal' ? this.safeNumber(raw, 'fee') : undefined;
    const [address, tag] = splitTaggedAddress(this.safeString(raw, 'address'));
    return this.withDatetimes({
      id,
      txid: this.safeString(raw, 'txhash'),
      timestamp: this.safeInteger(raw, 'timestamp'),
      type,
      currency: code,
      amount: this.safeNumber(raw, 'amount'),
      address,
      addressTo: address,
      tag,
      tagTo: tag,
      status: this.parseTransactionState(this.safeString(raw, 'state')),
      fee: fee === undefined ? undefined : { currency: code, cost: fee },
      info: raw,
    });
  }

  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}) {
    // Fills the placeholders of the path and returns the fields that are left. For `l3/{symbol}`
    // with symbol BTC-USD and depth 10, the public URL ends in `/l3/BTC-USD?depth=10`.
    const [filledPath, fields] = this.resolvePath(path, params);
    const url = `${this.urls.api[group]}/${filledPath}`;
    if (group === 'public') return { url: this.withQuery(url, fields), method };
    this.checkRequiredCredentials();
    const headers = { 'X-API-Token': this.secret };
    // Only GET puts all its fields into the query. POST and DELETE send them as a JSON body.
    if (method === 'GET') return { url: this.withQuery(url, fields), method, headers };
    return {
      // Were the body of a DELETE ignored, the orders of all markets would go.
      url: method === 'DELETE' ? this.withQuery(url, { symbol: fields.symbol }) : url,
      method,
      headers: { ...headers, 'Content-Type': 'application/json' },
      body: this.json(fields),
    };
  }

  override checkResponse(response: Dict, message: string) {
    // Tested ahead of the table so that a lack of funds gets its own error type, which callers can
    // tell from the general `InvalidOrder` that `createOrder` raises for a rejection.
    if (response.text === 'Insufficient Balance') throw new InsufficientFunds(message);
    const keys = { exact: this.safeString(response, 'status'), broad: this.safeString(response, 'error') };
    this.throwMatchedException(message, keys, null);
  }
}
