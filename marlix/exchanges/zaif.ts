/*
 * Maps calls for markets, prices, trades, balances, orders and withdrawals onto Zaif's REST
 * endpoints and turns the answers into common records. The `api` table names the endpoints, and
 * operations such as `publicGetTickerPair` follow from it. A typical call loads the markets, swaps
 * the symbol for the market's id, runs an operation and hands the raw answer to a `parse…` method.
 * `sign` shapes the outgoing request and `checkResponse` turns a refusal into an error. Answers to
 * private calls carry their content under `return`, so the methods unwrap that first.
 */
import { lacks, spotOnly, supports } from '../base/capabilities.ts';
import type { Endpoints } from '../base/endpoints.ts';
import { BadRequest, ExchangeError, OrderNotFound } from '../base/errors.ts';
import { Exchange } from '../base/exchange.ts';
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

const api = {
  public: {
    get: [
      'depth/{pair}',
      'currencies/{pair}',
      'currencies/all',
      'currency_pairs/{pair}',
      'currency_pairs/all',
      'last_price/{pair}',
      'ticker/{pair}',
      'trades/{pair}',
    ],
  },
  private: {
    post: {
      active_orders: 5,
      cancel_order: 5,
      deposit_history: 5,
      get_id_info: 5,
      get_info: 10,
      get_info2: 5,
      get_personal_info: 5,
      trade: 5,
      trade_history: 50,
      withdraw: 5,
      withdraw_history: 5,
    },
  },
  ecapi: { post: ['createInvoice', 'getInvoice', 'getInvoiceIdsByOrderNumber', 'cancelInvoice'] },
  tlapi: {
    post: {
      get_positions: 66,
      position_history: 66,
      active_positions: 5,
      create_position: 33,
      change_position: 33,
      cancel_position: 33,
    },
  },
  fapi: {
    get: [
      'groups/{group_id}',
      'last_price/{group_id}/{pair}',
      'ticker/{group_id}/{pair}',
      'trades/{group_id}/{pair}',
      'depth/{group_id}/{pair}',
    ],
  },
} as const;

/** What a group is called in the address, where that is not its name. */
const segments = { public: 'api', private: 'tapi' };

/** By the side of the book. A trade with oneself ("both") has none. */
const sides = { bid: 'buy', ask: 'sell' };

/**
 * Shared by three list methods, so a change here changes all of them. None of the three sends
 * `since` or `limit` to the exchange: the answer comes as long as it is and is cut afterwards.
 */
const ofAnyLength = { least: Infinity, most: Infinity, picks: 'until' };

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface ZaifApi extends Endpoints<typeof api> {}
/**
 * Merges with the interface of the same name, which is why an operation such as `privatePostTrade`
 * type-checks on `this` although no body for it is written here.
 */
export class ZaifApi extends Exchange {}

/** Zaif: spot markets with limit orders only. Private requests name their endpoint in the form that they post. */
export class zaif extends ZaifApi {
  /**
   * The settings are laid over those of the base class, so a key left out here keeps its inherited
   * value. Inside `has`, later spreads win over earlier ones: `margin: undefined` replaces what
   * `spotOnly()` says of it.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'zaif',
      name: 'Zaif',
      countries: ['JP'],
      version: '1',
      rateLimit: 100,
      orderRules: { types: 'any', wait: false },
      listPlaces: ['from'],
      listRules: {
        fetchClosedOrders: ofAnyLength,
        fetchOpenOrders: ofAnyLength,
        fetchTrades: ofAnyLength,
      },
      has: {
        ...spotOnly(),
        margin: undefined,
        ...supports(`
          cancelOrder createOrder fetchBalance fetchClosedOrders fetchMarkets fetchOpenOrders fetchOrderBook
          fetchTicker fetchTrades withdraw`),
        ...lacks(`
          createMarketOrder createStopLossOrder createTakeProfitOrder fetchAllGreeks fetchCurrencies
          fetchMarkPrice fetchTradingFee fetchTradingFees fetchUnderlyingAssets fetchVolatilityHistory`),
      },
      urls: {
        api: { rest: 'https://api.zaif.jp' },
        www: 'https://zaif.jp',
        doc: ['https://zaif-api-document.readthedocs.io'],
        fees: 'https://zaif.jp/fee',
      },
      api,
      fees: { trading: { percentage: true, taker: 0.001, maker: 0 } },
      features: spotOnlyFeatures({
        createOrder: {},
        fetchOpenOrders: {},
        fetchClosedOrders: { limit: 1000, daysBack: 100000, daysBackCanceled: 1, untilDays: 100000 },
      }),
      exceptions: {
        exact: { 'unsupported currency_pair': BadRequest, 'order not found': OrderNotFound },
        broad: {},
      },
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    return this.parseMarkets(await this.publicGetCurrencyPairsAll(params));
  }

  /**
   * Both precisions are step sizes, not counts of decimals. The price step is `aux_unit_step`
   * where the record has one, and otherwise comes from `aux_unit_point`.
   */
  override parseMarket(raw: Dict): Market {
    // The currencies are read from the name, not from the id: "BTC/JPY" gives the base "BTC" and
    // the quote "JPY". Without a name the empty list leaves both undefined instead of raising a
    // TypeError.
    const [baseId, quoteId] = this.safeString(raw, 'name')?.split('/') ?? [];
    return this.buildMarket({
      id: this.safeString(raw, 'currency_pair'),
      baseId,
      quoteId,
      margin: undefined,
      precision: {
        amount: this.safeNumber(raw, 'item_unit_step'),
        price: this.safeNumber(raw, 'aux_unit_step') ?? this.safeTickSize(raw, 'aux_unit_point'),
      },
      limits: {
        amount: { min: this.safeNumber(raw, 'item_unit_min') },
        price: { min: this.safeNumber(raw, 'aux_unit_min') },
      },
      info: raw,
    });
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetTickerPair({ pair: market.id, ...params });
    return this.parseTicker(this.recordOf(response), market);
  }

  /**
   * The exchange gives no volume in the quote currency, so it is the base volume times the average
   * price: 2 at a `vwap` of 5000000 makes 10000000. The factors stay text, which keeps
   * floating-point rounding out of the product.
   */
  override parseTicker(raw: Dict, market?: Market): Ticker {
    const vwap = this.safeString(raw, 'vwap');
    const baseVolume = this.safeString(raw, 'volume');
    const ticker = {
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      bid: this.safeString(raw, 'bid'),
      ask: this.safeString(raw, 'ask'),
      last: this.safeString(raw, 'last'),
      vwap,
      baseVolume,
      quoteVolume: Precise.stringMul(baseVolume, vwap),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  /**
   * The request names the pair alone; `limit` is not passed on.
   */
  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    return this.parseOrderBook(await this.publicGetDepthPair({ pair: market.id, ...params }), market.symbol);
  }

  /**
   * `params` is spread after `pair`, so a `pair` given there wins over the symbol's. `since` and
   * `limit` act on the downloaded trades, not on the request.
   */
  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetTradesPair({ pair: market.id, ...params });
    // A market without trades has one empty record.
    const trades = this.recordsOf(response).filter((raw) => !this.isEmpty(raw));
    return this.parseTrades(trades, market, since, limit);
  }

  /**
   * `date` is in seconds and becomes milliseconds. `trade_type` is looked up in `sides`: "bid"
   * gives "buy", while "both" or a missing value finds nothing and leaves the side undefined.
   */
  override parseTrade(raw: Dict, market?: Market): Trade {
    return this.safeTrade(
      {
        id: this.safeString2(raw, 'id', 'tid'),
        timestamp: this.safeTimestamp(raw, 'date'),
        symbol: this.safeSymbol(this.safeString(raw, 'currency_pair'), market, '_'),
        side: this.safeString(sides, this.safeString(raw, 'trade_type', '')),
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'amount'),
        info: raw,
      },
      market,
    );
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.privatePostGetInfo(params));
  }

  /**
   * `funds` decides which currencies are listed and gives the free amounts; `deposit` gives the
   * totals. With 1 in `funds` and 1.5 in `deposit`, 1 is free of 1.5. A currency that `deposit`
   * lacks gets its free amount as the total.
   */
  override parseBalance(response: Dict) {
    const { funds, deposit } = this.recordOf(response.return);
    const balance = { info: response };
    for (const [id, free] of this.entriesOf(funds)) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(id), {
        free,
        total: this.safeText(deposit, id) ?? free,
      });
    }
    return this.safeBalance(balance);
  }

  /** Limit orders only. `amount` is in the base currency; it and the `price` go out as given, without rounding. */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    // Has to come before `createOrderRequest`, which looks the market up without waiting for a
    // load.
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.privatePostTrade(
      this.createOrderRequest(symbol, type, side, amount, price, params),
    );
    // Of the answer just the order's id is read; the terms of the order are not copied from the
    // arguments into the result.
    const id = this.safeString(response.return, 'order_id');
    return this.requireOrderId(this.safeOrder({ info: response, id, symbol: market.symbol }, market));
  }

  /**
   * Builds the form without sending it, so the checks run before a request is made. The action is
   * the reverse of the `sides` table: "buy" goes out as "bid", "sell" as "ask". No key of `params`
   * is read here, so all of them go to `refuseUnreadParameters`.
   */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    if (type !== 'limit') throw new ExchangeError(`${this.id} createOrder() allows limit orders only`);
    const market = this.market(symbol);
    this.checkOrderArguments(market, type, side, amount, price);
    return {
      currency_pair: market.id,
      action: side === 'buy' ? 'bid' : 'ask',
      amount,
      price,
      ...this.refuseUnreadParameters('createOrder', params),
    };
  }

  /**
   * The id alone names the order, so `symbol` is not used. The status has to be passed in, because
   * `parseOrder` would otherwise call the cancelled order open.
   */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    const response = await this.privatePostCancelOrder({ order_id: id, ...params });
    const order = this.parseOrder(this.recordOf(response.return), undefined, 'canceled');
    return this.requireOrderId(order, 'cancelOrder');
  }

  /**
   * Without a symbol `currency_pair` is undefined and the request is not tied to a market. These
   * orders rely on the default status "open" of `parseOrder`.
   */
  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.privatePostActiveOrders({ currency_pair: market?.id, ...params });
    return this.parseOrders(response.return, market, since, limit);
  }

  /**
   * Each order is parsed by hand here so that it gets the status "closed" instead of the default.
   * `cutToMarket` then applies the market, `since` and `limit`.
   */
  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.privatePostTradeHistory({ currency_pair: market?.id, ...params });
    // The answer is keyed by id, as in { "184": { … } }, and the key is copied into the record
    // before parsing. A record with an `id` of its own keeps it, since `raw` is spread last.
    // Entries that are not objects are dropped first.
    const orders = this.itemsWithIds(response.return)
      .filter(([, raw]) => this.isDictionary(raw))
      .map(([id, raw]) => this.parseOrder({ id, ...raw }, market, 'closed'));
    return this.cutToMarket(orders, market, since, limit);
  }

  /** An order does not tell its status: that follows from where it was found. */
  override parseOrder(raw: Dict, market?: Market, status = 'open'): Order {
    // The type is fixed because `createOrderRequest` lets nothing but limit orders through.
    // `your_action` goes before `action`: with "ask" in the first and "bid" in the second, the
    // side is "sell".
    return this.safeOrder(
      {
        id: this.safeString2(raw, 'id', 'order_id'),
        timestamp: this.safeTimestamp(raw, 'timestamp'),
        status,
        symbol: this.safeSymbol(this.safeString(raw, 'currency_pair'), market, '_'),
        type: 'limit',
        side: this.safeString(sides, this.safeString2(raw, 'your_action', 'action', '')),
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'amount'),
        info: raw,
      },
      market,
    );
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    // Yields the currency, the memo taken from `tag` or `params`, and the parameters that are
    // left. The currency is then checked before anything is posted, so a withdrawal of JPY fails
    // without reaching the exchange.
    const { currency, memo, query } = await this.prepareWithdrawal(code, address, tag, params, { tag: true });
    if (currency.code === 'JPY')
      throw new ExchangeError(`${this.id} withdraw() does not allow ${code} withdrawals`);
    const response = await this.privatePostWithdraw({
      currency: currency.id,
      amount,
      address,
      message: memo,
      ...query,
    });
    return this.requireWithdrawalId(this.parseTransaction(this.recordOf(response.return), currency));
  }

  /**
   * The record's fee is taken to be in the currency withdrawn. A fee of 0 is kept as a cost of 0;
   * a missing one leaves `fee` undefined.
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const fee = this.safeNumber(raw, 'fee');
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'id'),
      txid: this.safeString(raw, 'txid'),
      timestamp: undefined,
      currency: currency?.code,
      fee: fee === undefined ? undefined : { cost: fee, currency: currency?.code },
    });
  }

  /** Seconds with eight decimals. */
  customNonce(): string {
    // A value of 1700000000500 becomes "1700000000.50000000". `toFixed` keeps the number of
    // decimals constant and the text free of an exponent.
    return (this.nextNonce(this.milliseconds()) / 1000).toFixed(8);
  }

  /**
   * Public and `fapi` calls carry everything in the path, as in `/api/1/ticker/btc_jpy`;
   * parameters that fill no placeholder are not sent. The other groups post to a single address
   * per group, `/tapi` for private calls, where the form field `method` selects the endpoint.
   */
  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}): SignedRequest {
    const url = `${this.urls.api.rest}/${this.translate(segments, group)}`;
    if (group === 'public' || group === 'fapi') {
      return { url: `${url}/${this.version}/${this.resolvePath(path, params)[0]}`, method };
    }
    this.checkRequiredCredentials();
    // A parameter `method` could turn any call into a withdrawal.
    const body = this.urlencode({ method: path, nonce: this.customNonce(), ...this.omit(params, 'method') });
    // The signature covers the exact text of `body`. That text is therefore encoded once and the
    // same string is sent; encoding it again would give another nonce and a signature that no
    // longer fits.
    const headers = {
      'Content-Type': 'application/x-www-form-urlencoded',
      Key: this.apiKey,
      Sign: this.hmac(body, this.secret!, this.sha512),
    };
    return { url, method, headers, body };
  }

  /**
   * An `error` text or a `success` of false or 0 counts as a refusal. A missing `success` is read
   * as empty text and passes, so answers without that field are accepted. The error "order not
   * found" is raised as `OrderNotFound`.
   */
  override checkResponse(response: Dict, message: string) {
    const error = this.safeText(response, 'error');
    const isRefused = ['false', '0'].includes(this.safeString(response, 'success', ''));
    if (error !== undefined || isRefused) this.throwMatchedException(message, { exact: error, broad: error });
  }
}
