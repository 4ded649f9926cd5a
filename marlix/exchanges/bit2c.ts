/*
 * Trades on Bit2C, whose markets are written into the description instead of being fetched. Each
 * call fills an endpoint path, `sign` turns it into a plain `.json` address or a signed form, and
 * a parse method maps the answer to the common records. Trades and orders each come in two shapes,
 * told apart by the fields `reference` and `NewOrder`. Prices and amounts stay text while they are
 * parsed, so no digits are lost on the way.
 */
import { lacks, spotOnly, supports } from '../base/capabilities.ts';
import type { Endpoints } from '../base/endpoints.ts';
import { errorTable } from '../base/errorTable.ts';
import { ExchangeError, NotSupported } from '../base/errors.ts';
import { Exchange } from '../base/exchange.ts';
import { spotOnlyFeatures } from '../base/features.ts';
import { feeTiers } from '../base/feeTiers.ts';
import { Precise } from '../base/precise.ts';
import type {
  Balance,
  Currency,
  DepositAddress,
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
  TradingFees,
} from '../base/records.ts';

/**
 * Each path gives an operation named after group, method and path: 'Order/AddOrder' under
 * `private` and `post` is called as `privatePostOrderAddOrder`. Renaming a path therefore breaks
 * its callers. Names in braces are filled from the request, and `as const` keeps the literal paths
 * for the types.
 */
const api = {
  public: {
    get: [
      'Exchanges/{pair}/Ticker',
      'Exchanges/{pair}/orderbook',
      'Exchanges/{pair}/trades',
      'Exchanges/{pair}/lasttrades',
    ],
  },
  private: {
    get: [
      'Account/Balance',
      'Account/Balance/v2',
      'Order/MyOrders',
      'Order/GetById',
      'Order/AccountHistory',
      'Order/OrderHistory',
    ],
    post: {
      'Merchant/CreateCheckout': 1,
      'Funds/AddCoinFundsRequest': 1,
      'Order/AddFund': 1,
      'Order/AddOrder': 1,
      'Order/GetById': 1,
      'Order/AddOrderMarketPriceBuy': 1,
      'Order/AddOrderMarketPriceSell': 1,
      'Order/CancelOrder': 1,
      'Order/AddCoinFundsRequest': 1,
      'Order/AddStopOrder': 1,
      'Payment/GetMyId': 1,
      'Payment/Send': { cost: 1, movesMoney: true },
      'Payment/Pay': { cost: 1, movesMoney: true },
    },
  },
} as const;

/**
 * `checkResponse` tries the same text against both tables: `exact` needs the whole message,
 * `broad` only a part of it.
 */
const exceptions = {
  exact: errorTable({
    AuthenticationError: ['Please provide valid APIkey'],
    OrderNotFound: ['No order found.'],
  }),
  broad: errorTable({
    InvalidNonce: ['Please provide valid nonce'],
    PermissionDenied: ['please approve new terms of use on site'],
  }),
};

/**
 * The second number of a row is the taker rate and the third the maker rate. The first row repeats
 * the defaults under `fees.trading` in `describe`, so both have to change together.
 */
const tiers = feeTiers([
  [0, 0.03, 0.025],
  [20_000, 0.0275, 0.0225],
  [50_000, 0.025, 0.02],
  [75_000, 0.0225, 0.0175],
  [100_000, 0.02, 0.015],
  [250_000, 0.015, 0.01],
  [500_000, 0.0125, 0.0075],
  [750_000, 0.01, 0.005],
  [1_000_000, 0.008, 0.004],
  [2_000_000, 0.006, 0.003],
  [3_000_000, 0.004, 0.002],
  [4_000_000, 0.002, 0.001],
]);

/**
 * An answer to placing an order gives its state as a number in `status_type`, while an order read
 * later has a word in `status`. `parseOrder` picks the table to match, and a state in neither
 * table stays undefined.
 */
const newOrderStatuses = { '0': 'open', '1': 'open', '5': 'closed' };
const orderStatuses = { New: 'open', Open: 'open', Completed: 'closed' };
const orderTypes = { '0': 'limit', '1': 'market' };
const orderSides = { '0': 'buy', '1': 'sell' };

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface Bit2cApi extends Endpoints<typeof api> {}
/**
 * Class and interface of one name merge in TypeScript, which is how the endpoint operations become
 * visible to the compiler without being written out.
 */
export class Bit2cApi extends Exchange {}

/** Bit2C: four fixed spot markets against the new shekel. */
export class bit2c extends Bit2cApi {
  override describe(): Dict {
    // An id is the two currency ids joined, such as "BtcNis". The same ids appear as keys in
    // answers, so their letter case matters.
    const markets = ['Btc', 'Eth', 'Ltc', 'Usdc'].map((baseId) =>
      this.buildMarket({ id: `${baseId}Nis`, baseId, quoteId: 'Nis' }),
    );
    return this.deepExtend(super.describe(), {
      id: 'bit2c',
      name: 'Bit2C',
      countries: ['IL'],
      rateLimit: 3000,
      listRules: {
        fetchMyTrades: { usual: 100, picks: 'since until' },
        fetchOpenOrders: { most: Infinity, picks: 'until' },
      },
      pro: false,
      has: {
        ...spotOnly(),
        ...supports(`
          cancelOrder createOrder fetchBalance fetchDepositAddress fetchMyTrades fetchOpenOrders fetchOrder
          fetchOrderBook fetchTicker fetchTrades fetchTradingFees`),
        ...lacks(`
          cancelAllOrders createOrderWithTakeProfitAndStopLoss createOrderWithTakeProfitAndStopLossWs
          fetchDepositAddresses fetchDepositAddressesByNetwork fetchTradingFee fetchTransfer fetchTransfers
          fetchUnderlyingAssets fetchVolatilityHistory repayMargin transfer ws`),
      },
      urls: {
        api: { rest: 'https://bit2c.co.il' },
        www: 'https://bit2c.co.il',
        doc: 'https://bit2c.co.il/home/api',
      },
      api,
      markets: this.indexBy(markets, 'symbol'),
      fees: {
        trading: { tierBased: true, percentage: true, maker: 0.025, taker: 0.03, tiers },
      },
      options: { fetchTradesMethod: 'public_get_exchanges_pair_trades' },
      features: spotOnlyFeatures({
        createOrder: {},
        fetchMyTrades: { limit: 100, daysBack: 30, untilDays: 30 },
        fetchOrder: {},
        fetchOpenOrders: { symbolRequired: true },
      }),
      exceptions,
    });
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    return this.parseTicker(await this.publicGetExchangesPairTicker({ pair: market.id, ...params }), market);
  }

  /**
   * No time is read from the record. High and low are left out, because the fields `h` and `l`
   * serve as bid and ask.
   */
  override parseTicker(raw: Dict, market?: Market): Ticker {
    const ticker = {
      // The highest bid and the lowest ask.
      bid: this.safeString(raw, 'h'),
      ask: this.safeString(raw, 'l'),
      last: this.safeString(raw, 'll'),
      average: this.safeString(raw, 'av'),
      baseVolume: this.safeString(raw, 'a'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  /**
   * `limit` has no effect: it is neither sent nor used to cut the book.
   */
  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetExchangesPairOrderbook({ pair: market.id, ...params });
    return this.parseOrderBook(response, market.symbol);
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The exchange takes seconds: a start of 1700000000500 is sent as 1700000000. Without a start,
    // `date` stays undefined.
    const request = { pair: market.id, date: since && this.parseToInt(since / 1000), limit, ...params };
    // Any value of the option other than the default one leads to the `lasttrades` endpoint.
    const response =
      this.options.fetchTradesMethod === 'public_get_exchanges_pair_trades'
        ? await this.publicGetExchangesPairTrades(request)
        : await this.publicGetExchangesPairLasttrades(request);
    // A plain text in place of a list is a message from the exchange, so it is raised before the
    // parser tries to read it as trades.
    if (typeof response === 'string') throw new ExchangeError(response);
    return this.parseTrades(response, market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // The range is sent only when a start is given, since spreading `false` adds no fields. It
    // consists of dates such as "2024.01.31" without a time of day, so trades from earlier on the
    // first day may come back, and the parser needs `since` to drop them.
    const response = await this.privateGetOrderOrderHistory({
      take: limit,
      ...(since !== undefined && {
        fromTime: this.yyyymmdd(since, '.'),
        toTime: this.yyyymmdd(this.milliseconds(), '.'),
      }),
      pair: market?.id,
      ...params,
    });
    return this.parseTrades(response, market, since, limit);
  }

  override parseTrade(raw: Dict, market?: Market): Trade {
    const reference = this.safeText(raw, 'reference');
    // Only trades of the account are expected to carry a `reference`; they have other field names
    // and go to their own parser. Everything below reads public trades.
    if (reference !== undefined) return this.parseOwnTrade(raw, reference, market);
    // A record without `isBid` gets no side, instead of passing for a sale.
    const isBid = this.safeBool(raw, 'isBid');
    const trade = {
      id: this.safeString(raw, 'tid'),
      timestamp: this.safeTimestamp(raw, 'date'),
      symbol: market?.symbol,
      side: isBid === undefined ? undefined : isBid ? 'buy' : 'sell',
      price: this.safeString(raw, 'price'),
      amount: this.safeString(raw, 'amount'),
      info: raw,
    };
    return this.safeTrade(trade, market);
  }

  private parseOwnTrade(raw: Dict, reference: string, market?: Market): Trade {
    // The reference holds three parts: "BtcNis|111|222" names the market, the taker's order 111
    // and the maker's order 222. The account's own order is 222 when it was the maker, else 111.
    const [marketId, takerOrder, makerOrder] = reference.split('|');
    // The market in the reference comes first, then the field `pair`, then the market that the
    // caller asked for.
    const own = this.safeMarket(marketId, this.safeMarket(this.safeString(raw, 'pair'), market));
    // Only a real `true` makes a maker; a missing flag counts as taker.
    const isMaker = raw.isMaker === true;
    // Read as text, so that "0" for a purchase is truthy and survives the `&&` below; the number 0
    // would be lost there. The same holds for a fee of "0".
    const action = this.safeText(raw, 'action');
    const fee = this.safeText(raw, 'feeAmount');
    return this.safeTrade(
      {
        id: reference,
        order: isMaker ? makerOrder : takerOrder,
        timestamp: this.safeTimestamp(raw, 'ticks'),
        symbol: own.symbol,
        side: action && (action === '0' ? 'buy' : 'sell'),
        takerOrMaker: isMaker ? 'maker' : 'taker',
        price: this.removeCommaFromValue(this.safeString(raw, 'price', '')),
        amount: this.safeString(raw, 'firstAmount'),
        fee: fee && { cost: fee, currency: 'NIS' },
        info: raw,
      },
      own,
    );
  }

  /**
   * Turns "1,234.50" into "1234.50", since text with thousands separators cannot be calculated
   * with. The argument has to be a string, which is why the caller gives a default for a missing
   * price.
   */
  removeCommaFromValue(text: string): string {
    return text.replaceAll(',', '');
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.privateGetAccountBalanceV2(params));
  }

  /**
   * The answer is flat, with the currency as part of the field name. The loop therefore runs over
   * the known currencies: "Btc" is looked up as "BTC" for the total and "AVAILABLE_BTC" for the
   * free part. Without a total the free part is skipped too.
   */
  override parseBalance(response: Dict): Balance {
    const balance = { info: response };
    for (const { id, code } of Object.values(this.currencies)) {
      const total = this.safeString(response, id.toUpperCase());
      this.addBalanceEntry(balance, code, {
        total,
        free: total && this.safeString(response, `AVAILABLE_${id.toUpperCase()}`),
      });
    }
    return this.safeBalance(balance);
  }

  /**
   * The rates stand in `Fees`, keyed by market id, and are read from `Account/Balance`, not from
   * the `v2` endpoint that `fetchBalance` uses.
   */
  override async fetchTradingFees(params: Dict = {}): Promise<TradingFees> {
    await this.loadMarkets();
    const response = await this.privateGetAccountBalance(params);
    const fees = this.entriesOf(response.Fees).map(([marketId, raw]) => ({
      info: raw,
      symbol: this.safeSymbol(marketId),
      maker: this.safeFraction(raw, 'FeeMaker'),
      taker: this.safeFraction(raw, 'FeeTaker'),
      percentage: true,
      tierBased: true,
    }));
    return this.indexBy(fees, 'symbol');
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
    // The request is built first, so a refused argument raises before anything reaches the
    // exchange.
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    const endpointAtMarket =
      side === 'buy' ? 'privatePostOrderAddOrderMarketPriceBuy' : 'privatePostOrderAddOrderMarketPriceSell';
    // Every type but "limit" goes to a market endpoint. The side is then told by the endpoint
    // alone, because the request carries `IsBid` for limit orders only.
    const response = await this[type === 'limit' ? 'privatePostOrderAddOrder' : endpointAtMarket](request);
    return this.requireOrderId(this.parseOrder(response, this.market(symbol)));
  }

  /**
   * Needs loaded markets, which `createOrder` sees to. Calling it sends nothing.
   */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    const query = this.refuseUnreadParameters('createOrder', params);
    this.checkOrderArguments(market, type, side, amount, price);
    // A limit order also states its total: 0.5 at 200000 gives "100000". It is multiplied as text,
    // because doubles would turn 0.1 times 3 into 0.30000000000000004.
    return {
      Amount: amount,
      Pair: market.id,
      ...(type === 'limit' && {
        Price: price,
        Total: Precise.stringMul(this.numberToString(amount), this.numberToString(price)),
        IsBid: side === 'buy',
      }),
      ...query,
    };
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    const response = await this.privatePostOrderCancelOrder({ id, ...params });
    const order = this.parseOrder(response);
    // Without an order id, only an explicit `HasError` of false proves the cancellation. A missing
    // flag does not, since undefined is not false.
    this.requireOrderProof(
      order.id ?? this.safeBool(response.OrderResponse, 'HasError') === false,
      'cancelOrder',
    );
    return order;
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    // The order record is not searched for its market, so without `symbol` the result has no
    // symbol either.
    const market = this.marketOrNull(symbol);
    return this.parseFoundOrder(await this.privateGetOrderGetById({ id, ...params }), market);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOpenOrders', symbol);
    const response = await this.privateGetOrderMyOrders({ pair: market.id, ...params });
    // The answer is nested by market id and then by side, so both lists are joined into one before
    // parsing.
    const orders = ['ask', 'bid'].flatMap((side) => this.safeRecords(response[market.id], side));
    return this.parseOrders(orders, market, since, limit);
  }

  /** Reads an order as it stands, or the answer to placing it, which names status and amount otherwise. */
  override parseOrder(raw: Dict, market?: Market): Order {
    const placed = this.safeDict(raw, 'NewOrder');
    // The field `amount` changes its meaning. In an answer to placing it is the full size; in an
    // order read later it is what remains, and `initialAmount` is the full size. An order with
    // `initialAmount` 2 and `amount` 0.5 thus has 1.5 filled. An id of zero counts as none, so
    // that `createOrder` does not take it for a placed order.
    const order = placed ?? raw;
    return this.safeOrder(
      {
        id: this.omitZero(this.safeString(order, 'id')),
        symbol: market?.symbol,
        timestamp: this.safeTimestamp(order, 'created'),
        status: placed
          ? this.safeString(newOrderStatuses, this.safeString(order, 'status_type', ''))
          : this.safeString(orderStatuses, this.safeString(order, 'status', '')),
        type: this.translate(orderTypes, this.safeString(order, 'order_type')),
        side: this.translate(orderSides, this.safeString(order, 'type')),
        price: this.safeString(order, 'price'),
        amount: this.safeString(order, placed ? 'amount' : 'initialAmount'),
        remaining: this.safeString(order, 'amount'),
        info: raw,
      },
      market,
    );
  }

  override async fetchDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    // The only fiat currency here is the shekel, and it is refused before a request is made for
    // it.
    if (this.isFiat(currency.code))
      throw new NotSupported(`${this.id} fetchDepositAddress() does not support fiat currencies`);
    const query = this.withoutNetwork('fetchDepositAddress', currency, params, 'sole');
    const response = await this.privatePostFundsAddCoinFundsRequest({ Coin: currency.id, ...query });
    return this.parseDepositAddress(response, currency);
  }

  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    return {
      info: raw,
      currency: this.safeCurrencyCode(undefined, currency),
      network: undefined,
      address: this.checkAddress(this.safeText(raw, 'address')),
      tag: undefined,
    };
  }

  /**
   * Expects the common currency code, "NIS" in capitals, not the exchange's own "Nis".
   */
  isFiat(code: string): boolean {
    return code === 'NIS';
  }

  /**
   * Clock time keeps rising across restarts, which a counter that starts anew would not.
   */
  override nonce(): number {
    return this.milliseconds();
  }

  override sign(path: string, group: string, method: string, params: Dict) {
    const [filledPath, fields] = this.resolvePath(path, params);
    const url = `${this.urls.api.rest}/${filledPath}`;
    // Public paths end in ".json", as in "Exchanges/BtcNis/Ticker.json". They return before the
    // credentials are checked, so they work without keys.
    if (group === 'public') return { url: this.withQuery(`${url}.json`, fields), method };
    this.checkRequiredCredentials();
    // The signature covers exactly this text. It is built once and sent unchanged, as the query of
    // a GET or the body of a POST; encoding it again could change the order or the nonce and spoil
    // the signature.
    const form = this.urlencode({ nonce: this.nextNonce(), ...fields });
    const headers = {
      'Content-Type': 'application/x-www-form-urlencoded',
      key: this.apiKey,
      sign: this.hmac(form, this.secret!, this.sha512, 'base64'),
    };
    return method === 'GET'
      ? { url: `${url}?${form}`, method, headers }
      : { url, method, headers, body: form };
  }

  /**
   * Errors stand in two places: inside `OrderResponse` when its `HasError` is true, otherwise at
   * the top under `error` or `Error`. A refused order raises even when no text comes with it.
   */
  override checkResponse(response: Dict, message: string) {
    const isRefused = this.safeBool(response.OrderResponse, 'HasError');
    const text = this.safeString2(isRefused ? response.OrderResponse : response, 'error', 'Error');
    if (isRefused || text !== undefined) this.throwMatchedException(message, { exact: text, broad: text });
  }
}
