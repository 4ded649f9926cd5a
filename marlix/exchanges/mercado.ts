/*
 * Adapts a spot exchange with BRL markets to the common `Exchange` interface. Market data travels
 * as GET requests whose values fill the path, while orders, balances and withdrawals are signed
 * form posts that name their operation in the body. `sign` builds both kinds, and `checkResponse`
 * turns an error reported inside an answer into an exception. Methods that work on a market load
 * the markets first, and `fetchMarkets` takes its minimum amounts from the options in `describe`.
 * Order lists and own trades all come through `listOrders`, so own trades are the operations found
 * inside parsed orders.
 */
import { emulates, lacks, spotOnly, supports } from '../base/capabilities.ts';
import type { Endpoints } from '../base/endpoints.ts';
import { ArgumentsRequired, ExchangeError } from '../base/errors.ts';
import { Exchange } from '../base/exchange.ts';
import type { SignedRequest } from '../base/exchange/transport/requests.ts';
import { spotOnlyFeatures } from '../base/features.ts';
import { Precise } from '../base/precise.ts';
import { DECIMAL_PLACES, PAD_WITH_ZERO, ROUND } from '../base/precision.ts';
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
 * Group, HTTP method and path together give the name of an operation: `{coin}/trades/{from}/{to}`
 * is called as `publicGetCoinTradesFromTo`. Names in braces are filled from the parameters. The
 * private entries are not paths of the address; `sign` sends them as the field `tapi_method`. `as
 * const` keeps the literal strings, from which the operation types are derived.
 */
const api = {
  public: {
    get: [
      'coins',
      '{coin}/orderbook/',
      '{coin}/ticker/',
      '{coin}/trades/',
      '{coin}/trades/{from}/',
      '{coin}/trades/{from}/{to}',
      '{coin}/day-summary/{year}/{month}/{day}/',
    ],
  },
  private: {
    post: [
      'cancel_order',
      'get_account_info',
      'get_order',
      'get_withdrawal',
      'list_system_messages',
      'list_orders',
      'list_orderbook',
      'place_buy_order',
      'place_sell_order',
      'place_market_buy_order',
      'place_market_sell_order',
      'withdraw_coin',
    ],
  },
  v4Public: { get: ['{coin}/candle/'] },
  v4PublicNet: { get: ['candles'] },
} as const;

const history = { daysBack: 100000, untilDays: 100000, symbolRequired: true };
const features = spotOnlyFeatures({
  createOrder: { marketBuyByCost: true, marketBuyRequiresPrice: true },
  fetchMyTrades: history,
  fetchOrder: { symbolRequired: true },
  fetchOpenOrders: { symbolRequired: true },
  fetchOrders: { ...history, limit: 500 },
  fetchOHLCV: { limit: 1000 },
});

/**
 * `as const` keeps each value a literal operation name, so that `this[endpoint]` in `createOrder`
 * stays typed.
 */
const orderEndpoints = {
  limit: { buy: 'privatePostPlaceBuyOrder', sell: 'privatePostPlaceSellOrder' },
  market: { buy: 'privatePostPlaceMarketBuyOrder', sell: 'privatePostPlaceMarketSellOrder' },
} as const;

/**
 * Orders give their side as a number code, public trades as a word; `parseOrder` translates the
 * code before it reaches the trades of the order.
 */
const orderSides = { '1': 'buy', '2': 'sell' };
/**
 * Code 2 is also what `fetchOpenOrders` puts in its `status_list`, so the two must agree.
 */
const orderStatuses = { '2': 'open', '3': 'canceled', '4': 'closed' };

/**
 * The methods under this rule send no `limit` to the exchange; they apply it to the parsed answer.
 */
const ofAnyLength = { least: Infinity, most: Infinity, picks: 'until' };

/** Gives this exchange's endpoint operations their types; adds no members. */
export interface MercadoApi extends Endpoints<typeof api> {}
export class MercadoApi extends Exchange {}

/** Mercado Bitcoin: one market in BRL for each coin; all private calls go to one address. */
export class mercado extends MercadoApi {
  /**
   * The keys of `urls.api` must match the groups in `api`, because `sign` looks the address up by
   * group. `version` enters both the private address and the signed text. In `has`, a later spread
   * wins over an earlier one.
   */
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'mercado',
      name: 'Mercado Bitcoin',
      countries: ['BR'],
      version: 'v3',
      rateLimit: 1000,
      listRules: {
        fetchMyTrades: ofAnyLength,
        fetchOpenOrders: ofAnyLength,
        fetchOrders: ofAnyLength,
        fetchTrades: ofAnyLength,
      },
      has: {
        ...spotOnly(),
        ...supports(`
          CORS cancelOrder createMarketOrder createOrder fetchBalance fetchMarkets fetchOHLCV fetchOpenOrders
          fetchOrder fetchOrderBook fetchOrders fetchTicker fetchTrades withdraw`),
        ...emulates('fetchMyTrades'),
        ...lacks(`
          createStopLimitOrder createStopMarketOrder createStopOrder fetchAllGreeks fetchCurrencies
          fetchDepositAddress fetchDepositAddresses fetchDepositAddressesByNetwork fetchMarkPrice fetchTickers
          fetchTradingFee fetchTradingFees fetchUnderlyingAssets fetchVolatilityHistory`),
      },
      timeframes: { '15m': '15m', '1h': '1h', '3h': '3h', '1d': '1d', '1w': '1w', '1M': '1M' },
      urls: {
        api: {
          public: 'https://www.mercadobitcoin.net/api',
          private: 'https://www.mercadobitcoin.net/tapi',
          v4Public: 'https://www.mercadobitcoin.com.br/v4',
          v4PublicNet: 'https://api.mercadobitcoin.net/api/v4',
        },
        www: 'https://www.mercadobitcoin.com.br',
        doc: ['https://www.mercadobitcoin.com.br/api-doc', 'https://www.mercadobitcoin.com.br/trade-api'],
      },
      api,
      fees: { trading: { maker: 0.003, taker: 0.007 } },
      options: { limits: { BTC: 0.001, BCH: 0.001, ETH: 0.01, LTC: 0.01, XRP: 0.1 } },
      features,
    });
  }

  /**
   * The exchange lists bare coin names, and entries that are not strings are dropped. The coin BTC
   * becomes the market with id `BRLBTC`, quoted in BRL, with a minimum amount of 0.001 from
   * `options.limits`. A coin without an entry there gets no minimum.
   */
  override async fetchMarkets(params: Dict = {}) {
    const coins = this.itemsOf(await this.publicGetCoins(params)).filter(this.isString);
    return this.parseMarkets(coins, (coin) =>
      this.buildMarket({
        id: `BRL${this.safeCurrencyCode(coin)}`,
        baseId: coin,
        quoteId: 'BRL',
        precision: { amount: 1e-8, price: 1e-5 },
        limits: { amount: { min: this.safeNumber(this.options.limits, coin) }, price: { min: 1e-5 } },
        info: coin,
      }),
    );
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The path takes the base currency alone, such as BTC, and not the market id `BRLBTC`.
    // Parameters of the caller are spread last and so can replace it.
    return this.parseOrderBook(
      await this.publicGetCoinOrderbook({ coin: market.base, ...params }),
      market.symbol,
    );
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetCoinTicker({ coin: market.base, ...params });
    return this.parseTicker(this.recordOf(response.ticker), market);
  }

  /**
   * `buy` and `sell` are the best prices offered by each side, hence bid and ask. `date` counts
   * seconds and is turned into milliseconds. Prices stay strings, so that `safeTicker` can derive
   * further values without floating point errors.
   */
  override parseTicker(raw: Dict, market?: Market): Ticker {
    const ticker = {
      timestamp: this.safeTimestamp(raw, 'date'),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      bid: this.safeString(raw, 'buy'),
      ask: this.safeString(raw, 'sell'),
      last: this.safeString(raw, 'last'),
      baseVolume: this.safeString(raw, 'vol'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  /** `since` is in epoch milliseconds. The parameter `to`, in seconds, ends the range and needs a `since`. */
  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [to, query] = this.handleParamInteger(params, 'to');
    // In the path `from` stands before `to`, so an end without a start has no address to go to.
    if (to !== undefined) this.checkRequiredArgument('fetchTrades', since, 'since');
    // The exchange counts in whole seconds: 1700000000999 becomes 1700000000. Rounding down can
    // let in trades from just before `since`, which is why `parseTrades` gets the exact value
    // again.
    const request = { coin: market.base, from: since && this.parseToInt(since / 1000), to, ...query };
    let response;
    // Each path demands the values it names, so the choice depends on which ends of the range are
    // given.
    if (to !== undefined) response = await this.publicGetCoinTradesFromTo(request);
    else if (this.valueIsDefined(since)) response = await this.publicGetCoinTradesFrom(request);
    else response = await this.publicGetCoinTrades(request);
    return this.parseTrades(response, market, since, limit);
  }

  /** Reads a public trade, or an operation of an order: only that has a fee, in percent of what the user gets. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    const side = this.safeString(raw, 'type');
    const price = this.safeString(raw, 'price');
    // Public trades say `amount`, operations of orders say `quantity`; the id and the time below
    // also have two names each.
    const amount = this.safeString2(raw, 'amount', 'quantity');
    // A percentage becomes a fraction: 0.7 gives 0.007. A public trade has no `fee_rate`, so the
    // rate stays undefined and no fee is set.
    const rate = Precise.stringDiv(this.safeString(raw, 'fee_rate'), '100');
    // A buyer receives coins, a seller BRL. At 0.7 percent, selling 0.5 at 200000 brings in 100000
    // BRL and costs 700 BRL; buying the same 0.5 costs 0.0035 of the coin.
    const gain = side === 'buy' ? amount : Precise.stringMul(amount, price);
    return this.safeTrade(
      {
        id: this.safeString2(raw, 'tid', 'operation_id'),
        order: this.safeString(raw, 'order_id'),
        timestamp: this.safeTimestamp2(raw, 'date', 'executed_timestamp'),
        symbol: market?.symbol,
        side,
        price,
        amount,
        fee: rate && { rate, cost: Precise.stringMul(rate, gain), currency: gainedIn(market, side) },
        info: raw,
      },
      market,
    );
  }

  override async fetchOHLCV(symbol: string, timeframe = '15m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Paging steps forward from a known start, so a call without `since` makes a single request
    // even if pages are asked for.
    if (since !== undefined && this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic(
        'fetchOHLCV',
        symbol,
        since,
        limit,
        timeframe,
        params,
        1000,
      );
    }
    const terms = { defaultLimit: 100, inSeconds: true };
    const { start, end, count, query } = this.candleWindow(timeframe, since, limit, params, terms);
    // This interface writes pairs with the base first and a dash, `BTC-BRL`, unlike the market id
    // `BRLBTC`. The range is in seconds, as `terms` asks.
    const request = {
      resolution: this.translate(this.timeframes, timeframe),
      symbol: `${market.base}-${market.quote}`,
      from: start,
      to: end,
    };
    const response = await this.v4PublicNetGetCandles({ ...request, ...query });
    // `count` comes from `candleWindow`, so it replaces the caller's `limit` when the result is
    // cut.
    return this.parseTradingViewOHLCV(response, market, timeframe, since, count);
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.privatePostGetAccountInfo(params));
  }

  /**
   * Balances arrive as an object keyed by currency id, under `response_data`. The used part is not
   * read but left to `safeBalance`: a total of 1.5 with 1.2 free leaves 0.3 used.
   */
  override parseBalance(response: Dict) {
    const balance = { info: response };
    for (const [id, raw] of this.entriesOf(this.safeDict(response.response_data, 'balance'))) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(id), {
        free: this.safeString(raw, 'available'),
        total: this.safeString(raw, 'total'),
      });
    }
    return this.safeBalance(balance);
  }

  /** `amount` is in the base currency. A market buy spends amount times `price`, or the parameter `cost`. */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    // A limit buy resolves to `privatePostPlaceBuyOrder`, a market sell to
    // `privatePostPlaceMarketSellOrder`.
    const endpoint = orderEndpoints[type === 'limit' ? 'limit' : 'market'][side === 'buy' ? 'buy' : 'sell'];
    const response = await this[endpoint](this.createOrderRequest(symbol, type, side, amount, price, params));
    // Only the id is taken from the answer; to learn status or filled amount, a caller has to
    // fetch the order. The full answer stays in `info`.
    const id = this.safeString(this.orderIn(response), 'order_id');
    return this.requireOrderId(this.safeOrder({ info: response, id }, this.market(symbol)));
  }

  /**
   * A market buy is stated as money to spend, every other order as a quantity of the coin. That is
   * why `amount` may be missing here and is checked only after the market buy has returned.
   */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const coin_pair = this.marketId(symbol);
    if (type === 'market' && side === 'buy') {
      // An amount of 0.01 at a price of 200000 gives a cost of 2000 BRL. The refusal text is for a
      // call that leaves the cost unknown.
      const [cost, rest] = this.marketBuyCost(amount, price, params, {
        refusal:
          'createOrder() requires the price argument with market buy orders to calculate total order cost (amount to spend), where cost = amount * price. Supply a price argument to createOrder() call if you want the cost to be calculated for you from price and amount',
      });
      const query = this.refuseUnreadParameters('createOrder', rest);
      // The cost is an amount of BRL, so it is rounded like a price and not like a quantity of
      // coins.
      return { coin_pair, cost: this.priceToPrecision(symbol, cost), ...query };
    }
    this.checkRequiredArgument('createOrder', amount, 'amount');
    // A market sell needs no price, and its `limit_price` stays undefined.
    if (type === 'limit') this.checkRequiredArgument('createOrder', price, 'price');
    // `createMarketBuyOrderRequiresPrice` steers market buys alone, so it is taken out here before
    // the remaining parameters are checked and passed on.
    return {
      coin_pair,
      limit_price: type === 'limit' ? this.priceToPrecision(symbol, price) : undefined,
      quantity: this.amountToPrecision(symbol, amount),
      ...this.refuseUnreadParameters('createOrder', this.omit(params, 'createMarketBuyOrderRequiresPrice')),
    };
  }

  /**
   * The exchange finds an order by pair and id together, so a symbol is required. The answer holds
   * the order itself, which is parsed like a fetched one.
   */
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('cancelOrder', symbol);
    const response = await this.privatePostCancelOrder({ coin_pair: market.id, order_id: id, ...params });
    return this.requireOrderId(this.parseOrder(this.orderIn(response), market), 'cancelOrder');
  }

  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOrder', symbol);
    // The id goes out as a number here, while `cancelOrder` sends it as given.
    const request = { coin_pair: market.id, order_id: this.orderIdAsNumber('fetchOrder', id) };
    return this.parseFoundOrder(
      this.orderIn(await this.privatePostGetOrder({ ...request, ...params })),
      market,
    );
  }

  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOrders', symbol);
    return this.listOrders(market, params, since, limit);
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOpenOrders', symbol);
    // The list is written as text in brackets, with 2 as the code for open. A caller's own
    // `status_list` replaces it.
    return this.listOrders(market, { status_list: '[2]', ...params }, since, limit);
  }

  /**
   * `since` and `limit` are held back from `listOrders`, where they would act on orders. An order
   * created on Monday and filled on Wednesday would be lost with a `since` of Tuesday, although
   * its trade belongs in the result. The cut is therefore made on the trades.
   */
  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchMyTrades', symbol);
    const orders = await this.listOrders(market, { has_fills: true, ...params });
    return this.cutToMarket(this.ordersToTrades(orders), market, since, limit);
  }

  /**
   * The trades were already parsed with their orders, so this only flattens them: orders with two
   * fills and one fill give three trades.
   */
  ordersToTrades(orders: Order[]): Trade[] {
    return orders.flatMap(({ trades }) => trades);
  }

  /**
   * The request carries the pair and the caller's parameters only; `since` and `limit` take effect
   * in `parseOrders`.
   */
  private async listOrders(market: Market, params: Dict, since?: Int, limit?: Int): Promise<Order[]> {
    const response = await this.privatePostListOrders({ coin_pair: market.id, ...params });
    return this.parseOrders(this.safeList(response.response_data, 'orders'), market, since, limit);
  }

  /**
   * An answer without an order gives an empty record, so callers read an undefined id and can test
   * for it instead of failing on a missing object.
   */
  private orderIn(response: Dict): Dict {
    return this.safeDict(response.response_data, 'order', {});
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    // The pair named in the record decides the market; the one passed in is the fallback.
    const own = this.safeMarket(this.safeString(raw, 'coin_pair'), market);
    const id = this.safeString(raw, 'order_id');
    const side = this.safeString(orderSides, this.safeString(raw, 'order_type', ''));
    // Operations carry neither side nor order id, so both are added before they are parsed as
    // trades. Without the side, `parseTrade` would work out every fee in BRL, even for a buy.
    const operations = this.safeRecords(raw, 'operations');
    return this.safeOrder(
      {
        id,
        timestamp: this.safeTimestamp(raw, 'created_timestamp'),
        lastTradeTimestamp: this.safeTimestamp(raw, 'updated_timestamp'),
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        symbol: own.symbol,
        type: 'limit',
        side,
        price: this.safeString(raw, 'limit_price'),
        average: this.safeString(raw, 'executed_price_avg'),
        amount: this.safeString(raw, 'quantity'),
        filled: this.safeString(raw, 'executed_quantity'),
        fee: { cost: this.safeString(raw, 'fee'), currency: gainedIn(own, side) },
        trades: operations.map((operation) => ({ ...operation, type: side, order_id: id })),
        info: raw,
      },
      own,
    );
  }

  /**
   * `amount` is in the currency `code`. BRL needs the parameter `account_ref`, every coin but LTC `tx_fee`. XRP needs a
   * tag, and no other coin takes one. General retry settings never repeat it.
   */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const sends = { tag: code === 'XRP' };
    const { currency, memo, query } = await this.prepareWithdrawal(code, address, tag, params, sends);
    // The quantity has exactly ten decimals, padded with zeros: 0.5 becomes `0.5000000000`.
    // Parameters are spread last, so `destination_tag` can also come from there.
    const request: Dict = {
      coin: currency.id,
      quantity: this.decimalToPrecision(amount, ROUND, 10, DECIMAL_PLACES, PAD_WITH_ZERO),
      address,
      destination_tag: memo,
      ...query,
    };
    // The finished request is examined, not the arguments, so a value counts wherever it came
    // from. These checks run before the post, and nothing is sent if one fails.
    const demand = (key: string, what = `${key} parameter`) => {
      if (this.safeText(request, key) !== undefined) return;
      throw new ArgumentsRequired(`${this.id} withdraw() requires ${what} to withdraw ${currency.code}`);
    };
    if (currency.code === 'BRL') demand('account_ref');
    else if (currency.code !== 'LTC') demand('tx_fee');
    if (currency.code === 'XRP') demand('destination_tag', 'a tag argument or destination_tag parameter');
    const response = await this.privatePostWithdrawCoin(request);
    const withdrawal = this.safeDict(response.response_data, 'withdrawal', {});
    return this.requireWithdrawalId(this.parseTransaction(withdrawal, currency));
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    return { info: raw, id: this.safeText(raw, 'id'), currency: currency?.code };
  }

  override sign(path: string, group = 'public', method = 'GET', params: Dict = {}): SignedRequest {
    // `resolvePath` puts values into the braces and returns the rest as `fields`. With coin BTC,
    // `{coin}/ticker/` becomes `BTC/ticker/`, and the leftover fields go into the query.
    const [filledPath, fields] = this.resolvePath(path, params);
    if (group !== 'private')
      return { url: this.withQuery(`${this.urls.api[group]}/${filledPath}`, fields), method };
    this.checkRequiredCredentials();
    // A parameter of that name could turn any call into a withdrawal.
    const form = this.omit(fields, 'tapi_method');
    // The body is encoded once and used for both signature and request. Encoding it a second time
    // could change the text, and the signature would no longer match.
    const body = this.urlencode({ tapi_method: path, tapi_nonce: this.nextNonce(), ...form });
    // The signed text is the path of the private address, a question mark and the body, hashed
    // with SHA-512 under the secret. Path and version must stay the same as in the address
    // returned below.
    const headers = {
      'Content-Type': 'application/x-www-form-urlencoded',
      'TAPI-ID': this.apiKey,
      'TAPI-MAC': this.hmac(`/tapi/${this.version}/?${body}`, this.secret!, this.sha512),
    };
    return { url: `${this.urls.api.private}/${this.version}/`, method, headers, body };
  }

  override checkResponse(response: Dict) {
    if (response.error_message) throw new ExchangeError(`${this.id} ${this.json(response)}`);
  }
}

/** The currency that a trade brings in, in which its fee is taken. */
const gainedIn = (market: Market | undefined, side: Str): Str =>
  side === 'buy' ? market?.base : market?.quote;
