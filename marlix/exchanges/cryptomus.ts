/*
 * Connects the shared exchange interface to a spot venue over REST. A fetch method calls an
 * endpoint operation named after its path in `api`, unwraps the reply and hands the raw records to
 * a parse method, which builds the unified structure. Methods that turn a symbol into the
 * exchange's id await loadMarkets() first, since the lookup needs the loaded markets. Requests get
 * their address and signature from sign(), and checkResponse() tells refusals from successes. An
 * order's request is built apart from its sending, so that wrong arguments throw before anything
 * goes out.
 */
import { lacks, spotOnly, supports } from '../base/capabilities.ts';
import type { Endpoints } from '../base/endpoints.ts';
import { errorTable } from '../base/errorTable.ts';
import { ArgumentsRequired } from '../base/errors.ts';
import { Exchange } from '../base/exchange.ts';
import type { SignedRequest } from '../base/exchange/transport/requests.ts';
import type {
  Currency,
  Dict,
  Int,
  Market,
  Num,
  Order,
  OrderSide,
  OrderType,
  Str,
  Strings,
  Trade,
} from '../base/records.ts';

/**
 * The operations called below take their names from access group, HTTP method and path:
 * `v1/exchange/market/trades/{currencyPair}` under public get is called as
 * publicGetV1ExchangeMarketTradesCurrencyPair. Changing a path here therefore renames its
 * operation. `as const` keeps the paths as literal types, which Endpoints needs to derive those
 * names.
 */
const api = {
  public: {
    get: [
      'v2/user-api/exchange/markets',
      'v2/user-api/exchange/market/price',
      'v1/exchange/market/assets',
      'v1/exchange/market/order-book/{currencyPair}',
      'v1/exchange/market/tickers',
      'v1/exchange/market/trades/{currencyPair}',
    ],
  },
  private: {
    get: [
      'v2/user-api/exchange/orders',
      'v2/user-api/exchange/orders/history',
      'v2/user-api/exchange/account/balance',
      'v2/user-api/exchange/account/tariffs',
      'v2/user-api/payment/services',
      'v2/user-api/payout/services',
      'v2/user-api/transaction/list',
    ],
    post: ['v2/user-api/exchange/orders', 'v2/user-api/exchange/orders/market'],
    delete: ['v2/user-api/exchange/orders/{orderId}'],
  },
} as const;

/**
 * Codes and message texts share one table, because checkResponse() offers both for an exact match
 * and cancelOrder() offers only the text. A refusal with the code 6 and one that says
 * "Insufficient funds." both become InsufficientFunds.
 */
const errorCodes = errorTable({
  OrderNotFound: '5',
  InsufficientFunds: ['6', 'Insufficient funds.'],
  InvalidOrder: ['Minimum amount 15 USDT'],
});

/**
 * Unified network codes on the left, the exchange's ids on the right. parseCurrency() needs the
 * opposite direction and asks networkIdToCode() for it, so `tron` is to come out as TRC20.
 */
const networks = {
  BEP20: 'bsc',
  DASH: 'dash',
  POLYGON: 'polygon',
  ARB: 'arbitrum',
  SOL: 'sol',
  TON: 'ton',
  ERC20: 'eth',
  TRC20: 'tron',
  LTC: 'ltc',
  XMR: 'xmr',
  BCH: 'bch',
  DOGE: 'doge',
  AVAX: 'avalanche',
  BTC: 'btc',
  RUB: 'rub',
};

/**
 * A partly completed order counts as open, since only `completed` stands for closed.
 */
const orderStatuses = {
  active: 'open',
  completed: 'closed',
  partially_completed: 'open',
  cancelled: 'canceled',
  expired: 'expired',
  failed: 'failed',
};

/**
 * Serves as the cap on a requested limit, as the step of the offset and as the test for the last
 * page. allOpenOrders() takes a page with fewer records for the end, so a number above what the
 * exchange really returns would stop the reading too early.
 */
const PAGE_SIZE = 100;

const PRICE_REQUIRED =
  'createOrder() requires the price argument for market buy orders to calculate the total cost to spend (amount * price), alternatively set the createMarketBuyOrderRequiresPrice option of param to false and pass the cost to spend in the amount argument';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface CryptomusApi extends Endpoints<typeof api> {}
/**
 * Merges with the interface of the same name, which is how `this.publicGet…` and
 * `this.privatePost…` type-check in the subclass without being declared there.
 */
export class CryptomusApi extends Exchange {}

/** Cryptomus: spot only; the login is `uid` and `secret`. Its trades swap the words "base" and "quote". */
export class cryptomus extends CryptomusApi {
  /**
   * Lays this exchange's settings over those of the base class. Within `has`, later spreads win,
   * so a name listed in both supports() and lacks() would end up as lacking. The credentials match
   * what sign() reads: `uid` goes into a header and the secret into the hash, while no API key is
   * used.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'cryptomus',
      name: 'Cryptomus',
      countries: ['CA'],
      version: 'v2',
      rateLimit: 100,
      orderRules: { types: 'any', wait: false },
      listRules: {
        fetchCanceledAndClosedOrders: { most: PAGE_SIZE, picks: 'since until', turns: { offset: 'offset' } },
        fetchOpenOrders: { most: Infinity, picks: 'until' },
        fetchTrades: { most: Infinity, picks: 'until' },
      },
      has: {
        ...spotOnly(),
        ...supports(`
          cancelOrder createOrder fetchBalance fetchCanceledAndClosedOrders fetchCurrencies fetchMarkets
          fetchOpenOrders fetchOrderBook fetchTickers fetchTrades fetchTradingFees`),
        ...lacks(`
          sandbox cancelAllOrders cancelOrders createConvertTrade createMarketBuyOrderWithCost createMarketOrder
          createMarketOrderWithCost createMarketSellOrderWithCost createOrderWithTakeProfitAndStopLoss
          createPostOnlyOrder createStopLimitOrder createStopLossOrder createStopMarketOrder createStopOrder
          createTakeProfitOrder createTrailingAmountOrder createTrailingPercentOrder createTriggerOrder
          fetchCanceledOrders fetchClosedOrders fetchConvertCurrencies fetchConvertQuote fetchConvertTrade
          fetchConvertTradeHistory fetchDepositAddress fetchDeposits fetchLedger fetchMyTrades fetchOHLCV fetchOrder
          fetchOrders fetchStatus fetchTicker fetchTime fetchTradingFee fetchWithdrawals transfer withdraw`),
      },
      urls: {
        api: { public: 'https://api.cryptomus.com', private: 'https://api.cryptomus.com' },
        www: 'https://cryptomus.com',
        doc: 'https://doc.cryptomus.com/personal',
        fees: 'https://cryptomus.com/tariffs',
      },
      api,
      requiredCredentials: { apiKey: false, uid: true },
      fees: { trading: { percentage: true, feeSide: 'get', maker: 0.02, taker: 0.02 } },
      options: { createMarketBuyOrderRequiresPrice: true, networks, fetchOrderBook: { level: 0 } },
      features: {},
      exceptions: { exact: errorCodes, broad: {} },
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    const { result } = this.recordOf(await this.publicGetV2UserApiExchangeMarkets(params));
    return this.parseMarkets(result);
  }

  /**
   * The id carries both currencies: `BTC_USDT` gives the base id BTC and the quote id USDT, and
   * without a symbol both stay undefined. The fees are the general ones from describe(), not the
   * account's own, which fetchTradingFees() reads. Base fields limit the amount, quote fields the
   * cost.
   */
  override parseMarket(raw: Dict): Market {
    const id = this.safeString(raw, 'symbol');
    const [baseId, quoteId] = id?.split('_') ?? [];
    const { taker, maker, percentage, feeSide } = this.fees.trading;
    return this.buildMarket({
      id,
      baseId,
      quoteId,
      active: true,
      taker,
      maker,
      percentage,
      feeSide,
      precision: { amount: this.safeTickSize(raw, 'basePrec'), price: this.safeTickSize(raw, 'quotePrec') },
      limits: {
        amount: { min: this.safeNumber(raw, 'baseMinSize'), max: this.safeNumber(raw, 'baseMaxSize') },
        cost: { min: this.safeNumber(raw, 'quoteMinSize'), max: this.safeNumber(raw, 'quoteMaxSize') },
      },
      info: raw,
    });
  }

  override async fetchCurrencies(params: Dict = {}) {
    const { result } = this.recordOf(await this.publicGetV1ExchangeMarketAssets(params));
    // The reply has one row for each pair of currency and network, so rows are grouped before
    // parsing. Two rows for USDT, one on `tron` and one on `eth`, become a single currency with
    // two networks.
    return this.parseCurrencies(this.groupBy(this.recordsOf(result), 'currency_code'));
  }

  /** Reads the entries of one currency, one for each network. */
  override parseCurrency(entries: Dict[]): Currency {
    // Grouping has put rows with the same code together, so the first can speak for the whole
    // group.
    const id = this.safeString(entries[0], 'currency_code');
    const code = this.safeCurrencyCode(id);
    const chains = entries.map((raw) => ({
      id: this.safeText(raw, 'network_code'),
      network: this.networkIdToCode(this.safeString(raw, 'network_code'), code),
      deposit: this.safeBool(raw, 'can_deposit'),
      withdraw: this.safeBool(raw, 'can_withdraw'),
      limits: {
        withdraw: { min: this.safeNumber(raw, 'min_withdraw'), max: this.safeNumber(raw, 'max_withdraw') },
        deposit: { min: this.safeNumber(raw, 'min_deposit'), max: this.safeNumber(raw, 'max_deposit') },
      },
      info: raw,
    }));
    // Networks are keyed by the unified code, while the exchange's own id stays inside each entry
    // as `id`.
    return this.safeCurrencyStructure({ id, code, networks: this.indexBy(chains, 'network'), info: entries });
  }

  /** Market data stands under either name. */
  private resultOf(response: unknown) {
    const { result, data } = this.recordOf(response);
    // Only null or undefined falls through to `data`; an empty list under `result` is kept as the
    // answer.
    return result ?? data;
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The symbols are not sent. The request names no pair, and parseTickers() gets the wanted
    // symbols to narrow the reply afterwards.
    const wanted = this.marketSymbols(symbols);
    const response = await this.publicGetV1ExchangeMarketTickers(params);
    return this.parseTickers(this.resultOf(response), wanted);
  }

  override parseTicker(raw: Dict, market?: Market) {
    const own = this.safeMarket(this.safeString(raw, 'currency_pair'), market);
    // The volumes are taken under their own names here, unlike in parseTrade(), where the two
    // words have to be exchanged.
    const ticker = {
      last: this.safeString(raw, 'last_price'),
      baseVolume: this.safeString(raw, 'base_volume'),
      quoteVolume: this.safeString(raw, 'quote_volume'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  /** The parameter `level` groups the prices; there is no depth to ask for. */
  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The level is taken out of the parameters and put into the request by name, with 0 when
    // neither the call nor the options set one. The remaining parameters are spread last and may
    // replace `currencyPair`.
    const [level, query] = this.handleOptionAndParams(params, 'fetchOrderBook', 'level', 0);
    const request = { currencyPair: market.id, level, ...query };
    const book = this.resultOf(await this.publicGetV1ExchangeMarketOrderBookCurrencyPair(request));
    const timestamp = this.safeTimestamp(book, 'timestamp');
    // Bids and asks are records with named fields rather than pairs, so the keys for price and
    // quantity have to be passed along.
    return this.parseOrderBook(book, market.symbol, timestamp, 'bids', 'asks', 'price', 'quantity');
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetV1ExchangeMarketTradesCurrencyPair({
      currencyPair: market.id,
      ...params,
    });
    // The request carries neither `since` nor `limit`; both are left to parseTrades(), working on
    // whatever the exchange returned.
    return this.parseTrades(this.resultOf(response), market, since, limit);
  }

  override parseTrade(raw: Dict, market?: Market): Trade {
    // Amount comes from `quote_volume` and cost from `base_volume`, on purpose. For 0.5 BTC traded
    // at 60000 USDT the record has a `quote_volume` of 0.5 and a `base_volume` of 30000; reading
    // them by name would give an amount of 30000. The symbol comes only from the market passed in,
    // as no pair is read from the record.
    const trade = {
      id: this.safeString(raw, 'trade_id'),
      timestamp: this.safeTimestamp(raw, 'timestamp'),
      symbol: market?.symbol,
      side: this.safeString(raw, 'type'),
      price: this.safeString(raw, 'price'),
      amount: this.safeString(raw, 'quote_volume'),
      cost: this.safeString(raw, 'base_volume'),
      info: raw,
    };
    return this.safeTrade(trade, market);
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const { result } = this.recordOf(await this.privateGetV2UserApiExchangeAccountBalance(params));
    return this.parseBalance(this.recordsOf(result));
  }

  override parseBalance(entries: Dict[]) {
    const balance = { info: entries };
    // Each entry is added to the same `balance` object under its unified code. Only the available
    // and held parts are read; no total is taken from the record.
    for (const raw of entries) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'ticker')), {
        free: this.safeString(raw, 'available'),
        used: this.safeString(raw, 'held'),
      });
    }
    return this.safeBalance(balance);
  }

  /** The account's rates, for each market that is loaded. */
  override async fetchTradingFees(params: Dict = {}) {
    const response = await this.privateGetV2UserApiExchangeAccountTariffs(params);
    const { result } = this.recordOf(response);
    const step = this.safeDict(result, 'current_tariff_step');
    const fee = {
      info: response,
      maker: this.safeFraction(step, 'maker_percent'),
      taker: this.safeFraction(step, 'taker_percent'),
      percentage: true,
      tierBased: true,
      tiers: this.parseFeeTiers(this.safeRecords(result, 'tariff_steps')),
    };
    // The tariff belongs to the account and not to a pair, so the callback ignores its market and
    // gives the same record for each.
    return this.tradingFeesOfMarkets(() => fee);
  }

  parseFeeTiers(steps: Dict[]) {
    // Builds one list of pairs for each side, a turnover and the rate that applies from it, in the
    // order in which the exchange lists the steps.
    const ratesOf = (key: string) =>
      steps.map((step): [Num, Num] => [this.safeNumber(step, 'from_turnover'), this.safeFraction(step, key)]);
    return { maker: ratesOf('maker_percent'), taker: ratesOf('taker_percent') };
  }

  /** Amount, price and cost go out unrounded. A market buy names what it spends. */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    // Must follow loadMarkets(), because the request needs the market id. It also rejects types
    // other than limit and market, which the choice below relies on: whatever is not a limit order
    // goes to the market endpoint.
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    const response =
      type === 'limit'
        ? await this.privatePostV2UserApiExchangeOrders(request)
        : await this.privatePostV2UserApiExchangeOrdersMarket(request);
    return this.requireOrderId(this.parseOrder(response, this.market(symbol)));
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
    if (!isLimit && type !== 'market') {
      throw new ArgumentsRequired(`${this.id} createOrder() requires a type parameter (limit or market)`);
    }
    if (isLimit && price === undefined) {
      throw new ArgumentsRequired(`${this.id} createOrder() requires a price parameter for a limit order`);
    }
    // Taken out here because it is sent under another name; left in `rest`, it would reach
    // refuseUnreadParameters() as a parameter that nobody has read.
    const { clientOrderId, ...rest } = params;
    // A market buy is stated in the quote currency. With the amount 0.5 and the price 60000,
    // `value` is 30000; once the option createMarketBuyOrderRequiresPrice is false, the amount
    // itself is taken as the sum to spend. `others` holds the parameters still unread after that
    // step.
    const [value, others] =
      !isLimit && side === 'buy'
        ? this.marketBuyCost(amount, price, rest, { refusal: PRICE_REQUIRED })
        : [undefined, rest];
    // Only one of `value` and `quantity` is filled: the value for a market buy, the quantity for
    // limit orders and market sells. The price is given for limit orders alone, so one passed with
    // a market buy serves the calculation only.
    return {
      market: this.marketId(symbol),
      direction: side,
      tag: 'marlix',
      client_order_id: clientOrderId,
      value,
      quantity: value === undefined ? this.numberToString(amount) : undefined,
      price: isLimit ? this.numberToString(price) : undefined,
      ...this.refuseUnreadParameters('createOrder', others),
    };
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateDeleteV2UserApiExchangeOrdersOrderId({ orderId: id, ...params });
    // Even beside the state 0, a message tells why the order stays.
    const refusal = this.safeText(response, 'message');
    // checkResponse() lets a reply with the state 0 and no code pass even when it has a message,
    // so the message must be examined here. Without one, the order returned carries just the raw
    // reply.
    if (refusal === undefined) return this.safeOrder({ info: response });
    const message = `${this.id} ${this.json(response)}`;
    // Tries the known message texts first. If none fits and control returns, the general refusal
    // below is thrown, so a cancellation with a message cannot end as a success.
    this.throwMatchedException(message, { exact: refusal }, null);
    throw this.refusalError(message);
  }

  /** Reads all of them; the parameters `limit` and `offset` ask for one page. */
  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // The cap matters for a single page only: a limit of 250 asks for 100, and undefined stays
    // undefined. allOpenOrders() replaces the limit with its page size.
    const request = { market: market?.id, limit: limit && Math.min(limit, PAGE_SIZE), ...params };
    // Looks at `params`, not at the argument `limit`. A call with the argument 5 still reads all
    // pages and leaves the cut to parseOrders(), whereas `{ offset: 100 }` in the parameters
    // fetches one page from there.
    const isOnePage = this.safeValue2(params, 'limit', 'offset') !== undefined;
    const records = await (isOnePage ? this.openOrdersPage(request) : this.allOpenOrders(request));
    const orders = this.parseOrders(records, market, since, limit);
    // The endpoint lists open orders, so a record whose state gave no status is taken as open; a
    // status that was read is kept.
    return orders.map((order) => ({ ...order, status: order.status ?? 'open' }));
  }

  private async openOrdersPage(request: Dict): Promise<Dict[]> {
    const response = await this.privateGetV2UserApiExchangeOrders(request);
    return this.recordsOf(this.recordOf(response).result);
  }

  private async allOpenOrders(request: Dict): Promise<Dict[]> {
    let records: Dict[] = [];
    // With 230 open orders the offsets are 0, 100 and 200, and the third page ends the loop with
    // 30 records. With exactly 200 the third page is empty, which ends it too. The first request
    // leaves the offset undefined instead of sending 0.
    for (let offset = 0; ; offset += PAGE_SIZE) {
      const page = await this.openOrdersPage({ ...request, limit: PAGE_SIZE, offset: offset || undefined });
      // An order that is placed meanwhile moves the others on, so that some come twice.
      const joined = this.removeRepeatedElementsFromArray([...records, ...page]);
      // The second condition stops the loop when a full page brings nothing new. Without it, an
      // exchange that kept repeating a page would be asked forever.
      if (page.length < PAGE_SIZE || joined.length === records.length) return joined;
      records = joined;
    }
  }

  /** In the exchange's order. */
  override async fetchCanceledAndClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.privateGetV2UserApiExchangeOrdersHistory({
      market: market?.id,
      limit,
      ...params,
    });
    return this.parseEach(this.recordOf(response).result, (raw) => this.parseOrder(raw, market));
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    // Serves both the reply to a new order, whose id stands under `order_id`, and listed orders.
    // The record's own symbol is looked up first, with the caller's market as a companion for
    // replies that name none.
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    const fills = this.safeRecords(raw.deal, 'transactions');
    // One fee for each fill. A fill without a fee currency returns an empty list, which flatMap()
    // drops, so no fee without a currency gets into the order.
    const fees = fills.flatMap((fill) => {
      const currency = this.safeCurrencyCode(this.safeString(fill, 'feeCurrency'));
      return currency ? { currency, cost: this.safeString(fill, 'fee') } : [];
    });
    // An order without a price of its own takes that of its first fill, while `average` covers the
    // whole deal. For the cost, the filled value goes before the requested `value`.
    return this.safeOrder(
      {
        id: this.safeString2(raw, 'order_id', 'id'),
        clientOrderId: this.safeString(raw, 'clientOrderId'),
        timestamp: this.parse8601(raw.createdAt),
        symbol: own.symbol,
        type: this.safeString(raw, 'type'),
        side: this.safeString(raw, 'direction'),
        price: this.safeText(raw, 'price') ?? this.safeString(fills[0], 'filledPrice'),
        amount: this.safeString(raw, 'quantity'),
        cost: this.safeString2(raw, 'filledValue', 'value'),
        average: this.safeString(raw.deal, 'averageFilledPrice'),
        filled: this.safeString(raw, 'filledQuantity'),
        status: this.parseOrderStatus(this.safeString(raw, 'state')),
        fees,
        info: raw,
      },
      own,
    );
  }

  parseOrderStatus(state: Str): Str {
    return this.translate(orderStatuses, state);
  }

  override sign(
    path: string,
    group = 'public',
    method = 'GET',
    params: Dict = {},
    headers?: Dict,
  ): SignedRequest {
    // Splits the parameters: those named in braces go into the path, the others come back as
    // `fields`. The id 17 for `orders/{orderId}` gives `orders/17` and does not appear again in
    // the query or the body.
    const [filledPath, fields] = this.resolvePath(path, params);
    const endpoint = `${this.urls.api[group]}/${filledPath}`;
    const url = method === 'GET' ? this.withQuery(endpoint, fields) : endpoint;
    // Returning before the credentials are checked lets market data be read without a login.
    if (group === 'public') return { url, method, headers };
    this.checkRequiredCredentials();
    const body = method === 'GET' ? undefined : this.json(fields);
    // The hash is taken over the very text that is sent, so the body is serialized once and used
    // for both. Serializing again with another key order would break the match.
    const sign = this.hash(this.stringToBase64(body ?? '') + this.secret, this.md5);
    return {
      url,
      method,
      body,
      headers: { userId: this.uid, sign, ...(body && { 'Content-Type': 'application/json' }) },
    };
  }

  /** A refusal has a code, a message or a number as its `state`; there an order has a word, and a success may have 0. */
  override checkResponse(response: Dict, message: string) {
    const state = this.safeNumber(response, 'state');
    const code = this.safeText(response, 'code');
    // With the state 0, only a code other than zero makes a failure. Otherwise success needs the
    // absence of a code, a numeric state and a `message` key. So `{ state: 0 }` passes, `{ state:
    // 0, code: 6 }` and `{ state: 1 }` fail, and an order with the state `active` passes.
    const isSuccess = state === 0 ? !Number(code) : (code ?? state) === undefined && !('message' in response);
    if (isSuccess) return;
    // Read as text, because the table's keys are strings; the state stands in when there is no
    // code.
    const number = code ?? this.safeString(response, 'state');
    const text = this.safeString(response, 'message');
    this.throwMatchedException(message, { exact: [number, text], broad: text });
  }
}
