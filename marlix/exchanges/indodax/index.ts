/*
 * Turns one exchange's raw answers into the common records of the base class, and the common calls
 * into its requests. The methods that need a symbol or currency load the markets first, because
 * pair ids, size fields and precisions hang on them; then an endpoint operation is called and its
 * answer goes through a `parse…` method. `sign` shapes the request for one of three groups of
 * endpoints, and `checkResponse` judges the answer's envelope, so the methods read `return`
 * without testing it for failure. The exchange writes a pair with or without an underscore and
 * names some fields after currencies, and much of the parsing deals with that.
 */
import { emulates, lacks, spotOnly, supports } from '../../base/capabilities.ts';
import type { Endpoints } from '../../base/endpoints.ts';
import { ArgumentsRequired, ExchangeError, InvalidOrder } from '../../base/errors.ts';
import { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Currency,
  DepositAddress,
  DepositAddresses,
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
  Transaction,
} from '../../base/records.ts';
import {
  api,
  exceptions,
  features,
  options,
  orderStatuses,
  timeframes,
  transactionStatuses,
} from './tables.ts';

const DAY_MS = 86_400_000;

/**
 * Spread into the list rules for trades and for deposits and withdrawals; the latter adds its own
 * page size and span of days.
 */
const ofAnyLength = { most: Infinity, picks: 'until' };

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface IndodaxApi extends Endpoints<typeof api> {}
/**
 * Merges with the interface of the same name, so calls such as `this.publicGetApiPairs()`
 * type-check in the class below. The body is empty: an operation that is missing from `api` is
 * caught by the compiler, not here.
 */
export class IndodaxApi extends Exchange {}

/** INDODAX: Indonesian spot markets. Quantities stand in fields that are named after their currency. */
export class indodax extends IndodaxApi {
  /**
   * Lays this exchange's settings over those of the base class, so what is left out here is
   * inherited. The spans in `listRules` have to agree with the arithmetic further down: 7 days
   * with the window in `fetchClosedOrders`, 6 days with the one in `fetchDepositsWithdrawals`.
   * Change both sides together. In `has`, a later spread wins over an earlier one when both name
   * the same method.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'indodax',
      name: 'INDODAX',
      countries: ['ID'],
      version: '2.0',
      rateLimit: 50,
      // Public requests are counted by address, others by account.
      rateLimits: [{ of: /^GET public /, apart: true }],
      listRules: {
        fetchClosedOrders: { days: 7 },
        // Seven dates at the most. They are those when payments were asked for; the records show when they were done.
        fetchDepositsWithdrawals: { ...ofAnyLength, page: 500, days: 6, unit: DAY_MS, ofChanges: true },
        fetchTrades: ofAnyLength,
      },
      has: {
        ...spotOnly(),
        ...supports(`
          cancelOrder createOrder fetchBalance fetchClosedOrders fetchDepositAddresses fetchDepositsWithdrawals
          fetchMarkets fetchOHLCV fetchOpenOrders fetchOrder fetchOrderBook fetchTicker fetchTickers fetchTime
          fetchTrades fetchTransactionFee withdraw`),
        ...emulates('fetchDepositAddress', 'fetchTransactions'),
        ...lacks(`
          cancelAllOrders cancelOrders createDepositAddress createStopLimitOrder createStopMarketOrder
          createStopOrder editOrder fetchAllGreeks fetchCurrencies fetchDeposit fetchDepositAddressesByNetwork
          fetchDeposits fetchMarkPrice fetchOrders fetchPositionForSymbolWs fetchPositionsForSymbolWs fetchTradingFee
          fetchTradingFees fetchTransactionFees fetchTransfer fetchTransfers fetchUnderlyingAssets
          fetchVolatilityHistory fetchWithdrawal fetchWithdrawals transfer`),
      },
      timeframes,
      urls: {
        api: {
          public: 'https://indodax.com',
          private: 'https://indodax.com/tapi',
          v2Private: 'https://tapi.indodax.com/api/v2',
        },
        www: 'https://indodax.com',
        doc: 'https://github.com/btcid/indodax-official-api-docs',
      },
      api,
      fees: { trading: { tierBased: false, percentage: true, maker: 0, taker: 0.003 } },
      commonCurrencies: { STR: 'XLM', BCHABC: 'BCH', BCHSV: 'BSV', DRK: 'DASH', NEM: 'XEM' },
      options,
      features,
      exceptions,
    });
  }

  /**
   * The time is taken as it comes, by `safeInteger`, whereas `parseTicker` and `parseBalance` put
   * a field of the same name through `safeTimestamp`. The two readers are not interchangeable.
   */
  override async fetchTime(params: Dict = {}) {
    return this.safeInteger(await this.publicGetApiServerTime(params), 'server_time');
  }

  override async fetchMarkets(params: Dict = {}) {
    return this.parseMarkets(await this.publicGetApiPairs(params));
  }

  /** What the exchange calls the base currency is the quote. */
  override parseMarket(raw: Dict): Market {
    // The price step is `price_precision`, unless that is missing or zero; then it is worked out
    // from `price_round`. A market counts as active when `is_maintenance` is 0 or absent. The fee
    // read here is per market, while `describe` holds a general one.
    return this.buildMarket({
      id: this.safeString(raw, 'id'),
      baseId: this.safeString(raw, 'traded_currency'),
      quoteId: this.safeString(raw, 'base_currency'),
      active: !this.safeInteger(raw, 'is_maintenance'),
      taker: this.safeFraction(raw, 'trade_fee_percent'),
      percentage: true,
      precision: {
        amount: 1e-8,
        price: this.safeNumberOmitZero(raw, 'price_precision') ?? this.safeTickSize(raw, 'price_round'),
        cost: this.safeTickSize(raw, 'volume_precision'),
      },
      limits: {
        amount: { min: this.safeNumber(raw, 'trade_min_traded_currency') },
        cost: { min: this.safeNumber(raw, 'trade_min_base_currency') },
      },
      info: raw,
    });
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The prices lie one level down, under `ticker`. `params` is spread after `pair`, so a
    // caller's own `pair` would win.
    const { ticker } = this.recordOf(await this.publicGetApiTickerPair({ pair: market.id, ...params }));
    return this.parseTicker(this.recordOf(ticker), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const { tickers } = this.recordOf(await this.publicGetApiTickerAll(params));
    // The keys here have an underscore that the market ids lack, so `btc_idr` becomes `btcidr`
    // before the tickers are matched to markets. With a string pattern, `replace` takes out just
    // the first underscore.
    const byId = this.entriesOf(tickers).map(([pair, raw]) => [pair.replace('_', ''), raw]);
    return this.parseTickers(Object.fromEntries(byId), symbols);
  }

  override parseTicker(raw: Dict, market?: Market) {
    // Volumes are stored under the currency's own id in lower case: for a market of `btc` against
    // `idr` they are `vol_btc` and `vol_idr`. Without a market there is no id to look under, and
    // both volumes stay undefined.
    const volumeOf = (id: Str) => id && this.safeString(raw, `vol_${id.toLowerCase()}`);
    const ticker = {
      timestamp: this.safeTimestamp(raw, 'server_time'),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      bid: this.safeString(raw, 'buy'),
      ask: this.safeString(raw, 'sell'),
      last: this.safeString(raw, 'last'),
      baseVolume: volumeOf(market?.baseId),
      quoteVolume: volumeOf(market?.quoteId),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetApiDepthPair({ pair: market.id, ...params });
    // Bids are listed under `buy` and asks under `sell`. No timestamp is handed on, hence the
    // `undefined`.
    return this.parseOrderBook(response, market.symbol, undefined, 'buy', 'sell');
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The request names just the pair; `since` and `limit` are applied by `parseTrades` to what
    // has come back.
    const response = await this.publicGetApiTradesPair({ pair: market.id, ...params });
    return this.parseTrades(response, market, since, limit);
  }

  /**
   * The symbol is taken from the market that the caller passes, not from the record.
   */
  override parseTrade(raw: Dict, market?: Market) {
    const trade = {
      id: this.safeString(raw, 'tid'),
      timestamp: this.safeTimestamp(raw, 'date'),
      symbol: market?.symbol,
      side: this.safeString(raw, 'type'),
      price: this.safeString(raw, 'price'),
      amount: this.safeString(raw, 'amount'),
      info: raw,
    };
    return this.safeTrade(trade, market);
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Paging is settled before any window is computed, since the paginated call splits the span
    // into windows of its own.
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic('fetchOHLCV', symbol, since, limit, timeframe, params);
    }
    const market = this.market(symbol);
    const terms = { defaultLimit: 1000, inSeconds: true };
    // `inSeconds` makes the window fit this endpoint, which is why the fallback for `to` is
    // `seconds()` and not `milliseconds()`.
    const { start, count, until, query } = this.candleWindow(timeframe, since, limit, params, terms);
    // With a `since`, the range begins exactly at `start`; without one it begins a second earlier,
    // so a `start` of 1700000000 is sent as 1699999999.
    const request = {
      to: until ?? this.seconds(),
      tf: this.translate(this.timeframes, timeframe),
      symbol: market.id,
      from: this.valueIsDefined(since) ? start : start - 1,
    };
    const response = await this.publicGetTradingviewHistoryV2({ ...request, ...query });
    return this.parseOHLCVs(response, market, timeframe, since, count);
  }

  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    // The keys are capitalised, and their order in this list is the order of the resulting tuple:
    // open, high, low, close, volume, after the time.
    const values = ['Open', 'High', 'Low', 'Close', 'Volume'].map((key) => this.safeNumber(raw, key));
    return [this.safeTimestamp(raw, 'Time'), ...values] as OHLCV;
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.privatePostGetInfo(params));
  }

  /**
   * Free and held funds come as two maps with the same currency ids as keys. The loop walks
   * `balance` and looks up each id in `balance_hold`, so the ids in `balance` decide which
   * currencies get an entry.
   */
  override parseBalance(response: Dict) {
    const data = this.recordOf(response.return);
    const balance = { info: response, timestamp: this.safeTimestamp(data, 'server_time') };
    for (const [currencyId] of this.entriesOf(data.balance)) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(currencyId), {
        free: this.safeString(data.balance, currencyId),
        used: this.safeString(data.balance_hold, currencyId),
      });
    }
    return this.safeBalance(balance);
  }

  /** A market buy spends its `cost`, or amount times price. */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    // Has to come before `createOrderRequest`, which is synchronous and looks the market up
    // without loading it.
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    const response = await this.privatePostTrade(request);
    // The id is all that is read from the answer; the rest of the order has to be fetched.
    // `requireOrderId` then stands between an answer without an id and the caller.
    const id = this.safeString(response.return, 'order_id');
    return this.requireOrderId(this.safeOrder({ info: response, id }, market));
  }

  /**
   * Builds the body without sending it; the markets must be loaded already. The size goes into a
   * field whose name is the currency's id. On `btcidr`, a limit buy of 0.5 at 100 gives `price:
   * 100` and `btc: 0.5`, while a market buy of the same size gives `idr: 50` and no price.
   */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const { id, baseId, quoteId } = this.market(symbol);
    // Taken out here because it is sent under another name, and so that `refuseUnreadParameters`
    // does not meet it among the leftovers.
    const { clientOrderId, ...others } = params;
    const isMarketOrder = type === 'market';
    // `type` is the side in the exchange's terms, and `order_type` is the kind of order. The
    // latter is set for buys and for market orders; a limit sell leaves it undefined.
    const request = {
      pair: id,
      type: side,
      order_type: isMarketOrder || side === 'buy' ? type : undefined,
      client_order_id: clientOrderId,
    };
    // This branch returns before `amount` is checked, as a `cost` parameter can stand in for it.
    // `marketBuyCost` gives back the cost along with the parameters it has not used, so `cost` is
    // not sent a second time under its own name.
    if (isMarketOrder && side === 'buy') {
      const [cost, rest] = this.marketBuyCost(amount, price, others, {
        refusal:
          'createOrder() requires the price argument for market buy orders to calculate the total cost to spend (amount * price).',
      });
      const query = this.refuseUnreadParameters('createOrder', rest);
      return { ...request, [quoteId]: this.costToPrecision(symbol, cost), ...query };
    }
    this.checkRequiredArgument('createOrder', amount, 'amount');
    // Stops a limit order without a price before anything is sent.
    if (type === 'limit' && !this.valueIsDefined(price)) {
      throw new InvalidOrder(`${this.id} createOrder() requires a price argument for a limit order`);
    }
    // A price passed with a market sell is dropped, not sent. The computed key `[baseId]` is what
    // tells the exchange that the size is in the base currency.
    return {
      ...request,
      price: isMarketOrder ? undefined : price,
      [baseId]: this.amountToPrecision(symbol, amount),
      ...this.refuseUnreadParameters('createOrder', others),
    };
  }

  /** Needs the symbol, and the order's `side` as a parameter. */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}): Promise<Order> {
    this.checkRequiredArgument('cancelOrder', symbol, 'symbol');
    // `side` is pulled out because the exchange expects it as `type`. Both this check and the one
    // for the symbol run before the markets are loaded, so a call that lacks either makes no
    // request.
    const { side, ...query } = params;
    if (!side) throw new ArgumentsRequired(`${this.id} cancelOrder() requires an extra "side" param`);
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.privatePostCancelOrder({
      order_id: id,
      pair: market.id,
      type: side,
      ...query,
    });
    const raw = this.recordOf(response.return);
    const order = this.parseOrder(raw, market);
    // Either an order id in the answer or a `success` of 1 is enough proof that the cancellation
    // was taken.
    this.requireOrderProof(order.id || this.safeInteger(response, 'success') === 1, 'cancelOrder');
    // An order that tells no status would read as open.
    return raw.status ? order : { ...order, status: 'canceled' };
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}): Promise<Order> {
    const market = await this.requiredMarket('fetchOrder', symbol);
    const { clientOrderId, ...query } = params;
    // The lookup by client id is used only when `id` is empty, and it sends no pair. If both are
    // given, `id` wins and `clientOrderId` is left out of the request.
    const response =
      clientOrderId && !id
        ? await this.privatePostGetOrderByClientOrderId({ client_order_id: clientOrderId, ...query })
        : await this.privatePostGetOrder({ pair: market.id, order_id: id, ...query });
    // `info` is replaced by the whole response, where `parseOrder` had set it to the inner record.
    return { ...this.parseFoundOrder(this.safeDict(response.return, 'order'), market), info: response };
  }

  /** Without a symbol, `since` and `limit` hold for each market apart. */
  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.privatePostOpenOrders({ pair: market?.id, ...params });
    const { orders } = this.recordOf(response.return);
    // `orders` has two shapes. For one pair it is a plain list; without a pair it is a map from
    // pair to list, with keys like `btc_idr` that must lose the underscore to match a market id.
    if (market) return this.parseOrders(orders, market, since, limit);
    return this.entriesOf(orders).flatMap(([pair, list]) =>
      this.parseOrders(list, this.safeMarket(pair.replace('_', '')), since, limit),
    );
  }

  /** Those of seven days: from `since` on, else up to `params.until` or now. */
  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchClosedOrders', symbol);
    const [until, query] = this.handleParamInteger2(params, 'until', 'till');
    const end = until ?? this.milliseconds();
    // The window is at most seven days and does not pass `end`. With `since` on day 0 and `until`
    // on day 10 it runs from day 0 to day 7; with `until` alone it runs from day 3 to day 10.
    const startTime = since ?? end - 7 * DAY_MS;
    const endTime = Math.min(startTime + 7 * DAY_MS, end);
    const request = { symbol: market.id, startTime, endTime, limit: 1000 };
    const response = await this.v2PrivateGetOrderHistories({ ...request, ...query });
    // Parsed without `since` and `limit` on purpose of order: the status filter has to run first.
    // If the list were cut to `limit` before that, orders of other statuses would use up places,
    // and a limit of 10 could yield fewer closed orders than the window holds.
    const orders = this.parseOrders(response.data, market);
    return this.filterBySinceLimit(this.filterBy(orders, 'status', 'closed'), since, limit);
  }

  /**
   * Reads two kinds of record. One with `orderId` comes from the list of past orders and is handed
   * to `parsePastOrder`; the others spell it `order_id` and are read here.
   */
  override parseOrder(raw: Dict, market?: Market) {
    if (raw.orderId !== undefined) return this.parsePastOrder(raw, market);
    const own = this.safeMarket(this.safeString(raw, 'pair'), market);
    // Fields for `idr` may be named with `rp` instead. The `rp` key is chosen only if the probed
    // field is present, so on `btcidr` a record with `order_rp` is read by `order_rp` and
    // `remain_rp`, and one without it by `order_idr` and `remain_idr`.
    const keyOf = (id: string, sign: string) => (id === 'idr' && this.valueIsDefined(raw[sign]) ? 'rp' : id);
    const baseKey = keyOf(own.baseId, 'remain_rp');
    const quoteKey = keyOf(own.quoteId, 'order_rp');
    const price = this.safeString(raw, 'price');
    // Present when the order was stated in the quote currency. It decides below whether sizes are
    // derived through the price or read directly from the fields of the base currency.
    const sum = this.safeText(raw, `order_${quoteKey}`);
    // A record without a status is taken as open. `cancelOrder` relies on knowing this and sets
    // the status itself when the raw answer has none.
    return this.safeOrder({
      id: this.safeString(raw, 'order_id'),
      clientOrderId: this.safeString(raw, 'client_order_id'),
      timestamp: this.safeTimestamp(raw, 'submit_time'),
      status: this.parseOrderStatus(this.safeText(raw, 'status') ?? 'open'),
      symbol: own.symbol,
      type: 'limit',
      side: this.safeString(raw, 'type'),
      price,
      ...(sum
        ? this.sizesOfSum(sum, this.safeText(raw, `remain_${quoteKey}`), price)
        : {
            amount: this.safeString(raw, `order_${baseKey}`),
            remaining: this.safeString(raw, `remain_${baseKey}`),
          }),
      info: raw,
    });
  }

  /** An order that was placed by what it spends has amounts only through its price. */
  private sizesOfSum(sum: string, left: Str, price: Str) {
    // Without a remainder there is nothing to split, so the sum is given as the cost and no
    // amounts are derived.
    if (left === undefined) return { cost: sum };
    const cost = Precise.stringSub(sum, left);
    // What was spent is the sum less what is left, and each part is divided by the price. A sum of
    // 1000 with 400 left at a price of 100 gives a cost of 600, an amount of 10, 4 remaining and 6
    // filled. The values stay strings, so no floating-point error creeps in.
    const [amount, remaining, filled] = [sum, left, cost].map((part) => Precise.stringDiv(part, price));
    return { cost, amount, remaining, filled };
  }

  /** The list of past orders has words and units of its own. */
  private parsePastOrder(raw: Dict, market?: Market) {
    // `submitTime` is read as a plain integer, unlike `submit_time` in `parseOrder`, which goes
    // through `safeTimestamp`. Status, type and side are put in lower case first, so that the
    // status can be looked up in the same table as that of the other records.
    return this.safeOrder({
      id: this.safeString(raw, 'orderId'),
      clientOrderId: this.safeString(raw, 'clientOrderId'),
      timestamp: this.safeInteger(raw, 'submitTime'),
      status: this.parseOrderStatus(this.safeStringLower(raw, 'status')),
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      type: this.safeStringLower(raw, 'type'),
      side: this.safeStringLower(raw, 'side'),
      price: this.safeString(raw, 'price'),
      amount: this.safeString(raw, 'oriQty'),
      filled: this.safeString(raw, 'executedQty'),
      info: raw,
    });
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  override async fetchTransactionFee(code: string, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    const currency = this.currency(code);
    const response = await this.privatePostWithdrawFee({ currency: currency.id, ...params });
    // `rate` holds the exchange's `withdraw_fee` figure unchanged. If the answer names no
    // currency, the requested one is the fallback.
    return {
      info: response,
      rate: this.safeNumber(response.return, 'withdraw_fee'),
      currency: this.safeCurrencyCode(this.safeString(response.return, 'currency'), currency),
    };
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const sends = { tag: true, network: true };
    const { currency, memo, networkId, query } = await this.prepareWithdrawal(
      code,
      address,
      tag,
      params,
      sends,
    );
    // A network id that appears among the values in `options.networks` is sent exactly as written;
    // one that does not is put in lower case. An undefined network stays undefined.
    const isListed = Object.values(this.options.networks).includes(networkId);
    // `request_id` is the local clock in milliseconds, so two withdrawals built within the same
    // millisecond would share it. `query` is spread afterwards, and a `request_id` left in it
    // takes precedence.
    const request = {
      currency: currency.id,
      withdraw_amount: amount,
      withdraw_address: address,
      request_id: String(this.milliseconds()),
      withdraw_memo: memo,
      network: isListed ? networkId : networkId?.toLowerCase(),
    };
    const response = await this.privatePostWithdrawCoin({ ...request, ...query });
    return this.requireWithdrawalId(this.parseTransaction(response, currency));
  }

  override async fetchDepositsWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const [until, query] = this.handleParamInteger2(params, 'until', 'till');
    // With `until` alone, the window reaches six days back from it. With neither bound, `start` is
    // undefined, `days` becomes false, and spreading false adds no dates to the request.
    const start = since ?? (until && until - 6 * DAY_MS);
    // Both dates count, which is why six days are added for a span of seven: a start on the 1st
    // ends on the 7th. The end is held back to `until`, or to now.
    const days = start !== undefined && {
      start: this.yyyymmdd(start),
      end: this.yyyymmdd(Math.min(start + 6 * DAY_MS, until ?? this.milliseconds())),
    };
    const response = await this.privatePostTransHistory({ ...days, ...query });
    const { withdraw, deposit } = this.recordOf(response.return);
    // Withdrawals and deposits each come as a map from currency id to a list. The id exists only
    // as that key as far as the parser is concerned, so it is turned into a currency and passed
    // along.
    const transactions = [...this.entriesOf(withdraw), ...this.entriesOf(deposit)].flatMap(([id, list]) =>
      this.parseTransactions(list, this.safeCurrency(id)),
    );
    // The request names no currency, so narrowing to one has to happen here, after the two maps
    // have been merged.
    return this.cutToCurrency(transactions, currency?.code, since, limit);
  }

  /**
   * Serves both the history and the answer to `withdraw`. A record with a `deposit_id` is a
   * deposit and anything else a withdrawal, which is what makes the answer to `withdraw` come out
   * right. The time of completion is preferred to the time of request.
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const depositId = this.safeText(raw, 'deposit_id');
    // A fee of 0 is kept as a fee; only a missing one leaves `fee` undefined.
    const fee = this.safeNumber(raw, 'fee');
    return this.withDatetimes({
      id: this.safeText(raw, 'withdraw_id') ?? depositId,
      txid: this.safeText(raw, 'txid') ?? this.safeString(raw, 'tx'),
      timestamp: this.safeTimestamp2(raw, 'success_time', 'submit_time'),
      type: depositId ? 'deposit' : 'withdrawal',
      currency: currency?.code,
      amount: this.safeNumberN(raw, ['amount', 'withdraw_amount', 'deposit_amount']),
      address: this.safeString(raw, 'withdraw_address'),
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      comment: this.safeString(raw, 'withdraw_memo'),
      fee: fee === undefined ? undefined : { currency: currency?.code, cost: fee, rate: undefined },
      info: raw,
    });
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  /**
   * Where an address serves several networks, its `network` is the list of them. The exchange does not tell memos, so
   * nothing is given where one is needed. `info` stands beside the codes.
   */
  override async fetchDepositAddresses(codes?: Strings, params: Dict = {}): Promise<DepositAddresses> {
    await this.loadMarkets();
    const data = this.recordOf((await this.privatePostGetInfo(params)).return);
    const addresses: Dict = { info: data };
    for (const [currencyId, address] of this.entriesOf(data.address)) {
      const code = this.safeCurrencyCode(currencyId);
      if (!code || (codes && !codes.includes(code))) continue;
      // Accepts a list, a comma-separated string or nothing at all, and makes one string of it:
      // `['a', 'b']` and `'a,b'` both become `a,b`, and a missing value becomes an empty string.
      // The filter two lines on drops the empty piece that splitting it yields.
      const served = [this.safeValue(data.network, currencyId)].flat().join(',');
      const needsMemo = this.recordOf(this.safeValue(data.memo_is_required, currencyId));
      const networkIds = served.split(',').filter((id) => id && !needsMemo[id]);
      // Skips a currency when no network is left and a memo is required somewhere. If no networks
      // are listed and no memo is required either, the address is still given, with `network`
      // undefined.
      if (networkIds.length === 0 && Object.values(needsMemo).includes(true)) continue;
      const networks = networkIds.map((id) => this.networkIdToCode(id, code).toUpperCase());
      addresses[code] = {
        currency: code,
        network: networks.length > 1 ? networks : networks[0],
        address: this.checkAddress(address),
        tag: undefined,
        info: {},
      };
    }
    return addresses;
  }

  /** The parameter `network` must be one of those that the currency's address serves. */
  override async fetchDepositAddress(code: string, params: Dict = {}): Promise<DepositAddress> {
    await this.loadMarkets();
    // The network is taken out of the parameters before the base method is called, so it is not
    // sent on as a request field.
    const [wanted, query] = this.handleNetworkCodeAndParams(params);
    const address = await super.fetchDepositAddress(code, query);
    if (wanted === undefined) return address;
    // Makes one candidate per network, all with the same address, so that the choice is made among
    // single networks. Wrapping and flattening lets `network` be a list, one code or undefined.
    const byNetwork = [address.network].flat().map((network) => ({ ...address, network }));
    return this.pickDepositAddress(byNetwork, code, wanted);
  }

  /**
   * `sign` sends this as `timestamp`, next to `recvWindow`, so it has to follow the exchange's
   * clock and not be a mere counter.
   */
  override nonce(): number {
    return this.exchangeMilliseconds();
  }

  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}): SignedRequest {
    const url = this.urls.api[group];
    // Public requests return before the credentials are checked and so work without keys.
    // `resolvePath` fills the path from the parameters and hands back the others, which form the
    // query; the question mark is left out when there are none.
    if (group === 'public') {
      const [filledPath, fields] = this.resolvePath(path, params);
      const query = this.urlencodeWithArrayRepeat(fields);
      return { url: `${url}/${filledPath}${query && `?${query}`}`, method };
    }
    this.checkRequiredCredentials();
    // `params` comes last, so a caller can replace `timestamp` or `recvWindow` for a single call.
    const fields = { timestamp: this.nonce(), recvWindow: this.options.recvWindow, ...params };
    const signatureOf = (text: string) => this.hmac(text, this.secret!, this.sha512);
    if (group === 'v2Private') {
      // The text is encoded once, then both signed and sent. Encoding it again or adding a field
      // after signing would make the signature cover something other than what is sent.
      const query = this.urlencode(fields);
      const headers = {
        Accept: 'application/json',
        'Content-Type': 'application/json',
        'X-APIKEY': this.apiKey,
        Sign: signatureOf(query),
      };
      return { url: `${url}/${path}?${query}`, method, headers };
    }
    // Calls of this group share one URL; the operation is named by the `method` field in the body,
    // which is covered by the signature along with the rest.
    const body = this.urlencode({ method: path, ...fields });
    const headers = {
      'Content-Type': 'application/x-www-form-urlencoded',
      Key: this.apiKey,
      Sign: signatureOf(body),
    };
    return { url, method, headers, body };
  }

  override checkResponse(response: Dict, message: string) {
    const { success } = response;
    const error = this.safeText(response, 'error');
    // Lets through answers that have neither `success` nor an error, as well as those whose
    // `success` is the word `approved`.
    if ((success === undefined && !response.error) || success === 'approved') return;
    // Any other value than 1 is matched against the known errors. What gets past this must still
    // carry `return` or a `withdraw_id`: `{ success: 1, return: {} }` passes, while `{ success: 1
    // }` alone ends in the `ExchangeError` below.
    if (this.safeInteger(response, 'success') !== 1) {
      this.throwMatchedException(message, { exact: error, broad: error });
    }
    // A withdrawal is answered without `return`, and the money has left.
    if ('return' in response || this.safeText(response, 'withdraw_id')) return;
    throw new ExchangeError(`${this.id}: malformed response: ${this.json(response)}`);
  }
}
