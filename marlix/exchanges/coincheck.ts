/*
 * Connects the unified calls to coincheck's REST interface for a fixed set of spot markets.
 * `describe` supplies the markets, endpoints and paging rules, and the other methods build
 * requests and parse answers from them. A private call passes through `sign`, which orders the
 * fields, takes a nonce and signs the exact address and body that go out. Several endpoints cannot
 * filter by market, time or count, so parsing narrows their lists afterwards. Records of one kind
 * differ in shape between endpoints, and `parseOrder` and `parseTrade` tell them apart by the
 * fields present.
 */
import { lacks, spotOnly, supports } from '../base/capabilities.ts';
import type { Endpoints } from '../base/endpoints.ts';
import { ArgumentsRequired, AuthenticationError, BadSymbol } from '../base/errors.ts';
import { Exchange } from '../base/exchange.ts';
import type { ListRule } from '../base/exchange/calls/pages.ts';
import type { SignedRequest } from '../base/exchange/transport/requests.ts';
import { spotOnlyFeatures } from '../base/features.ts';
import { Precise } from '../base/precise.ts';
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
  Ticker,
  Trade,
  Transaction,
} from '../base/records.ts';

/**
 * Paths become operation names: a private GET of `exchange/orders/opens` is called as
 * `privateGetExchangeOrdersOpens`. The group also decides whether `sign` adds credentials.
 */
const api = {
  public: {
    get: ['exchange/orders/rate', 'order_books', 'rate/{pair}', 'ticker', 'trades'],
  },
  private: {
    get: [
      'accounts',
      'accounts/balance',
      'accounts/leverage_balance',
      'bank_accounts',
      'deposit_money',
      'exchange/orders/{id}',
      'exchange/orders/opens',
      'exchange/orders/transactions',
      'exchange/orders/transactions_pagination',
      'exchange/leverage/positions',
      'lending/borrows/matches',
      'send_money',
      'withdraws',
    ],
    post: [
      'bank_accounts',
      'deposit_money/{id}/fast',
      'exchange/orders',
      'exchange/transfers/to_leverage',
      'exchange/transfers/from_leverage',
      'lending/borrows',
      'lending/borrows/{id}/repay',
      'send_money',
      'withdraws',
    ],
    delete: ['bank_accounts/{id}', 'exchange/orders/{id}', 'withdraws/{id}'],
  },
} as const;

/**
 * The ids are split at the underscore into base and quote, so "etc_btc" becomes the market
 * ETC/BTC. No request fetches this list; a new market has to be added here.
 */
const marketIds = ['btc_jpy', 'etc_jpy', 'fct_jpy', 'mona_jpy', 'etc_btc'];

/**
 * Keys are the values of `liquidity` in own trades. Another value gives undefined.
 */
const roles = { T: 'taker', M: 'maker' };

/** By how long an order stands, whether it is post-only. */
const postOnlyTimes = { good_til_cancelled: false, post_only: true };

/**
 * A partly filled order that was canceled or has expired counts as canceled or expired, not as
 * closed; what was filled shows in the amounts.
 */
const orderStatuses = {
  NEW: 'open',
  WAITING_FOR_TRIGGER: 'open',
  PARTIALLY_FILLED: 'open',
  FILLED: 'closed',
  CANCELED: 'canceled',
  PARTIALLY_FILLED_CANCELED: 'canceled',
  EXPIRED: 'expired',
  PARTIALLY_FILLED_EXPIRED: 'expired',
};

/**
 * Covers deposits and both kinds of withdrawals. "confirmed" is still pending; "finished" and
 * "received" count as done.
 */
const transactionStatuses = {
  pending: 'pending',
  processing: 'pending',
  confirmed: 'pending',
  finished: 'ok',
  received: 'ok',
  canceled: 'canceled',
};

const PAGE_SIZE = 25;
/** No time can be chosen: whole histories are read from the first record on. */
const onward = {
  usual: PAGE_SIZE,
  using: { order: 'asc' },
  turns: { cursor: 'starting_after', from: 'id', isOnward: true },
};

/**
 * Yen and coins are withdrawn through different endpoints, and this decides between them. A
 * missing code is no coin, so it leads to the yen list.
 */
const isCoin = (code: Str): boolean => Boolean(code) && code !== 'JPY';

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface CoincheckApi extends Endpoints<typeof api> {}
/**
 * Merges with the interface of the same name, so operations such as `publicGetTicker` are known to
 * the compiler without being declared one by one.
 */
export class CoincheckApi extends Exchange {}

/** coincheck: five fixed spot markets. Amounts and prices go out as they are given. */
export class coincheck extends CoincheckApi {
  override describe(): Dict {
    const markets = marketIds.map((id) => {
      const [baseId, quoteId] = id.split('_');
      return this.buildMarket({ id, baseId, quoteId });
    });
    return this.deepExtend(super.describe(), {
      id: 'coincheck',
      name: 'coincheck',
      countries: ['JP', 'ID'],
      rateLimit: 1500,
      pro: true,
      // The exchange's own parameter `stop_loss_rate` makes an order wait.
      orderRules: { wait: true },
      listRules: {
        // No document tells how many come.
        fetchDeposits: { most: Infinity, usual: PAGE_SIZE, picks: 'since until' },
        fetchMyTrades: { ...onward, picks: 'symbol since until' },
        fetchOpenOrders: { most: Infinity, picks: 'until' },
        fetchTrades: { usual: 100, picks: 'since until' },
        fetchWithdrawals: { ...onward, picks: 'code since until' },
      },
      has: {
        ...spotOnly(),
        ...supports(`
          cancelOrder createOrder fetchBalance fetchDeposits fetchMyTrades fetchOpenOrders fetchOrder
          fetchOrderBook fetchTicker fetchTrades fetchTradingFees fetchWithdrawals ws`),
        ...lacks(`
          createOrderWithTakeProfitAndStopLoss createOrderWithTakeProfitAndStopLossWs createPostOnlyOrder
          fetchTradingFee fetchVolatilityHistory repayMargin`),
      },
      urls: {
        api: { rest: 'https://coincheck.com/api' },
        www: 'https://coincheck.com',
        doc: 'https://coincheck.com/documents/exchange/api',
        fees: 'https://coincheck.com/exchange/fee',
      },
      api,
      markets: this.indexBy(markets, 'symbol'),
      fees: { trading: { tierBased: false, percentage: true, maker: 0, taker: 0 } },
      features: spotOnlyFeatures({
        createOrder: { timeInForce: { PO: true } },
        fetchMyTrades: { symbolRequired: true },
        fetchOrder: {},
        fetchOpenOrders: {},
      }),
      exceptions: {
        exact: { 'disabled API Key': AuthenticationError, 'invalid authentication': AuthenticationError },
        broad: {},
      },
    });
  }

  /** What was sent in one coin comes as a whole list, without pages. */
  override historyRuleOf(method: string, subject: Str, params: Dict): ListRule {
    // Has to agree with the branch in `fetchWithdrawals`: both use `isCoin`, and the list of a
    // coin is read there without a limit or a cursor.
    const isOfCoin = method === 'fetchWithdrawals' && isCoin(subject);
    return isOfCoin ? {} : super.historyRuleOf(method, subject, params);
  }

  /** Of BTC/JPY only. */
  override async fetchTicker(symbol: string, params: Dict = {}) {
    this.checkRequiredArgument('fetchTicker', symbol, 'symbol');
    // Checked before the markets load, so that a wrong symbol fails without a request. Without
    // this check another market could be given the BTC/JPY figures.
    if (symbol !== 'BTC/JPY') throw new BadSymbol(`${this.id} fetchTicker() supports BTC/JPY only`);
    await this.loadMarkets();
    const market = this.market(symbol);
    return this.parseTicker(
      this.recordOf(await this.publicGetTicker({ pair: market.id, ...params })),
      market,
    );
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    const ticker = {
      timestamp: this.safeTimestamp(raw, 'timestamp'),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      bid: this.safeString(raw, 'bid'),
      ask: this.safeString(raw, 'ask'),
      last: this.safeString(raw, 'last'),
      baseVolume: this.safeString(raw, 'volume'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The request has no field for a depth, so `limit` is not sent.
    return this.parseOrderBook(await this.publicGetOrderBooks({ pair: market.id, ...params }), market.symbol);
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // `params` comes last, so a `limit` or `pair` given there replaces the one from the arguments.
    const response = await this.publicGetTrades({ pair: market.id, limit, ...params });
    return this.parseTrades(response.data, market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Uses `market`, not `marketOrNull`, since this call needs a symbol, as `features` declares
    // with `symbolRequired`.
    const market = this.market(symbol);
    const response = await this.privateGetExchangeOrdersTransactionsPagination({ limit, ...params });
    // The request names no pair, so the answer can mix markets. The symbol is applied here, and
    // fewer than `limit` trades may be left.
    return this.parseTrades(response.data, market, since, limit);
  }

  /** An own trade tells its `liquidity`, and by currency what came in and, below 0, what went out. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    const own = this.safeMarket(this.safeString(raw, 'pair'), market, '_');
    // Public and own trades name their side differently. In an own trade the amount is the entry
    // of `funds` for the base currency without its sign: a sale on BTC/JPY with `btc` at "-0.1"
    // has the amount "0.1".
    const terms =
      raw.liquidity === undefined
        ? { side: this.safeString(raw, 'order_type'), amount: this.safeString(raw, 'amount') }
        : {
            order: this.safeString(raw, 'order_id'),
            side: this.safeString(raw, 'side'),
            takerOrMaker: this.safeString(roles, raw.liquidity),
            amount: Precise.stringAbs(this.safeString(raw.funds, own.baseId)),
            fee: { cost: this.safeString(raw, 'fee'), currency: this.safeText(raw, 'fee_currency') },
          };
    const trade = {
      id: this.safeString(raw, 'id'),
      timestamp: this.parse8601(raw.created_at),
      symbol: own.symbol,
      price: this.safeString(raw, 'rate'),
      ...terms,
      info: raw,
    };
    return this.safeTrade(trade, own);
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    // The markets must be loaded by now, because `parseBalance` recognises currencies by their
    // ids.
    return this.parseBalance(await this.privateGetAccountsBalance(params));
  }

  override parseBalance(response: Dict) {
    const balance = { info: response };
    for (const id of Object.keys(response)) {
      const used = this.safeString(response, `${id}_reserved`);
      // The answer is flat and mixes balances with other keys. In `{ success: true, jpy: "1000",
      // jpy_reserved: "200" }`, `jpy` gives 1000 free and 200 used. `success` and `jpy_reserved`
      // are skipped, being neither a known currency nor a key with a `_reserved` partner. A known
      // currency without such a partner is still listed, with `used` undefined.
      if (used === undefined && !this.currencies_by_id?.[id]) continue;
      const free = this.safeString(response, id);
      this.addBalanceEntry(balance, this.safeCurrencyCode(id), { free, used });
    }
    return this.safeBalance(balance);
  }

  override async fetchTradingFees(params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetAccounts(params);
    return this.tradingFeesOfMarkets((market) => {
      // A market that the answer does not list gets an empty record, and so undefined fees instead
      // of an error.
      const raw = this.safeDict(response.exchange_fees, market.id, {});
      return {
        info: raw,
        maker: this.safeFraction(raw, 'maker_fee_rate') ?? this.safeNumber(raw, 'maker_fee'),
        taker: this.safeFraction(raw, 'taker_fee_rate') ?? this.safeNumber(raw, 'taker_fee'),
        percentage: true,
        tierBased: false,
      };
    });
  }

  /** `amount` is in the base currency. A market buy needs the parameter `cost` in its place, in the quote currency. */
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
    const response = await this.privatePostExchangeOrders(request);
    const order = {
      id: this.safeString(response, 'id'),
      postOnly: this.safeBool(postOnlyTimes, response.time_in_force),
      info: response,
    };
    return this.requireOrderId(this.safeOrder(order, this.market(symbol)));
  }

  /**
   * Builds one of two shapes. Limit orders and market sales send `amount` in the base currency; a
   * market buy sends `market_buy_amount` in the quote currency. It needs loaded markets for the
   * pair id.
   */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const isLimit = type === 'limit';
    // The exchange folds type and side into one field: a limit buy is "buy", a market buy is
    // "market_buy". `parseOrder` takes it apart again.
    const request = { pair: this.marketId(symbol), order_type: isLimit ? side : `market_${side}` };
    const [isPostOnly, rest] = this.handlePostOnly(!isLimit, undefined, params);
    if (isLimit) this.checkRequiredArgument('createOrder', price, 'price');
    if (isLimit || side === 'sell') {
      const query = this.refuseUnreadParameters('createOrder', rest);
      const duration = isPostOnly && { time_in_force: 'post_only' };
      // The order of the spreads matters: a post-only request comes last and wins over a
      // `time_in_force` among the parameters. When it is not post-only, `duration` is false, and
      // spreading false adds nothing.
      return { ...request, amount, rate: isLimit ? price : undefined, ...query, ...duration };
    }
    const cost = this.safeNumber(rest, 'cost');
    if (cost === undefined) {
      throw new ArgumentsRequired(
        `${this.id} createOrder() : you should use "cost" parameter instead of "amount" argument to create market buy orders`,
      );
    }
    const query = this.refuseUnreadParameters('createOrder', this.omit(rest, 'cost'));
    // A `cost` of 10000 on BTC/JPY gives `pair` "btc_jpy", `order_type` "market_buy" and
    // `market_buy_amount` 10000. `cost` itself was removed before, because the exchange's field
    // has another name.
    return { ...request, market_buy_amount: cost, ...query };
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    const raw = this.recordOf(await this.privateDeleteExchangeOrdersId({ id, ...params }));
    // Either an id or an explicit `success` of true counts as proof of the cancellation. An answer
    // with neither must not pass for a canceled order.
    this.requireOrderProof(raw.id || raw.success === true, 'cancelOrder');
    return this.parseOrder(raw);
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetExchangeOrdersId({ id, ...params });
    return this.parseFoundOrder(response, this.marketOrNull(symbol));
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.privateGetExchangeOrdersOpens(params);
    // The symbol, `since` and `limit` are applied here, as the request carries nothing but
    // `params`. The status is added because the records have none of their own.
    return this.parseOrders(this.safeList(response, 'orders'), market, since, limit, { status: 'open' });
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  /** The list of open orders has no status, tells only what is left, and calls a market order "buy" or "sell", too. */
  override parseOrder(raw: Dict, market?: Market): Order {
    const status = this.parseOrderStatus(this.safeString(raw, 'status'));
    // Reversing puts the side first whatever the number of parts: "market_buy" gives "buy" and
    // "market", while "buy" gives "buy" and undefined.
    const [side, isMarketOrder] = this.safeString(raw, 'order_type', '').split('_').toReversed();
    return this.safeOrder(
      {
        id: this.safeString(raw, 'id'),
        timestamp: this.parse8601(raw.created_at),
        status,
        symbol: this.safeSymbol(this.safeString(raw, 'pair'), market, '_'),
        type: status && (isMarketOrder ? 'market' : 'limit'),
        side,
        postOnly: this.safeBool(postOnlyTimes, raw.time_in_force),
        price: this.safeString(raw, 'rate'),
        triggerPrice: this.safeString(raw, 'stop_loss_rate'),
        amount: this.safeString(raw, 'amount'),
        filled: this.safeString(raw, 'executed_amount'),
        remaining: this.safeString(raw, 'pending_amount'),
        cost: this.safeString(raw, 'executed_market_buy_amount'),
        info: raw,
      },
      market,
    );
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const response = await this.privateGetDepositMoney({ currency: currency?.id, ...params });
    // The limit is not sent to the exchange; what this helper returns is what cuts the parsed
    // list.
    const page = this.limitOfAnswer('fetchDeposits', params, limit);
    return this.parseTransactions(response.deposits, currency, since, page, { type: 'deposit' });
  }

  /** Those of a coin come with its code alone, else those of yen. */
  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    if (isCoin(currency?.code)) {
      // `currency` is known here, because `isCoin` refuses a missing code. The limit is neither
      // sent nor applied at this point, in keeping with the empty rule from `historyRuleOf`.
      const { sends } = await this.privateGetSendMoney({ currency: currency!.id, ...params });
      return this.parseTransactions(sends, currency, since, undefined, { type: 'withdrawal' });
    }
    // Reached for yen and also when no code is given, so a call without a code does not include
    // coins that were sent.
    const response = await this.privateGetWithdraws({ limit, ...params });
    return this.parseTransactions(response.data, currency, since, limit, { type: 'withdrawal' });
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  /**
   * Serves deposits, sent coins and yen withdrawals alike, so a field that one kind lacks stays
   * undefined. The currency passed in stands in where the record names none.
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency'), currency);
    const address = this.safeString(raw, 'address');
    const fee = this.safeNumber(raw, 'fee');
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'id'),
      timestamp: this.parse8601(raw.created_at),
      updated: this.parse8601(raw.confirmed_at),
      currency: code,
      address,
      addressTo: address,
      amount: this.safeNumber(raw, 'amount'),
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      fee: fee === undefined ? undefined : { cost: fee, currency: code },
    });
  }

  /**
   * Counts in milliseconds. `sign` does not call this directly but takes its number from
   * `nextNonce`.
   */
  override nonce(): number {
    return this.milliseconds();
  }

  /** The signature covers the whole address, with its host. */
  override sign(path: string, group: string, method: string, params: Dict): SignedRequest {
    // Parameters named in the path are put into it, and the remaining ones come back as `fields`:
    // for `exchange/orders/{id}` the id ends up in the address.
    const [filledPath, fields] = this.resolvePath(path, params);
    const address = `${this.urls.api.rest}/${filledPath}`;
    if (group === 'public') return { url: this.withQuery(address, fields), method };
    // Has to come before the signature, which uses the secret without checking that it is there.
    this.checkRequiredCredentials();
    const sorted = this.keysort(fields);
    // A GET carries its fields in the address and signs an empty body; other methods carry them in
    // the body and leave the address bare. The same strings are signed and sent, so a later change
    // to either would break the signature.
    const url = this.withQuery(address, method === 'GET' ? sorted : {});
    const body = method === 'GET' ? '' : this.urlencode(sorted);
    // Taken once and used twice: the header and the signed text must hold the same number, and a
    // second call could give another.
    const nonce = String(this.nextNonce());
    const headers = {
      'Content-Type': 'application/x-www-form-urlencoded',
      'ACCESS-KEY': this.apiKey,
      'ACCESS-NONCE': nonce,
      'ACCESS-SIGNATURE': this.hmac(nonce + url + body, this.secret!, this.sha256),
    };
    // An empty body is signed as empty text but sent as no body at all.
    return { url, method, body: body || undefined, headers };
  }

  override checkResponse(response: Dict, message: string) {
    // Compared with false exactly, because an answer without a `success` field is not a failure.
    if (response.success !== false) return;
    // The `error` field is matched as a whole against the exact table, so "invalid authentication"
    // raises an `AuthenticationError`.
    this.throwMatchedException(message, { exact: this.safeString(response, 'error'), broad: message });
  }
}
