/*
 * Fetches tickers, candles, trades and order books and brings them into the common shapes. Ticker
 * calls first choose between the v2 and v3 endpoints by an option; most v3 calls then choose
 * between a public and a private endpoint that take the same request. Replies of quite different
 * form end in one parseTicker, so the v2 methods build small records with the field names it
 * reads. Markets have to be loaded before a symbol can be turned into a product id, which is why
 * the methods load them early.
 */
import { ArgumentsRequired } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, OHLCV, Strings, Ticker, Tickers, Trade } from '../../base/records.ts';
import { CoinbaseMarkets } from './markets.ts';

const MAX_CANDLES = 300;
/**
 * Sent as the limit for trades when the caller names none.
 */
const MAX_TRADES = 1000;

const oppositeSides = { buy: 'sell', sell: 'buy' };

/** Tickers, candles, trades and order books, for everyone or, with the setting `usePrivate`, for members. */
export class CoinbaseMarketData extends CoinbaseMarkets {
  /**
   * Only the exact name of the v3 method selects it; any other value, or none, leads to v2.
   * fetchTicker chooses in the same way.
   */
  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    return this.options.fetchTickers === 'fetchTickersV3'
      ? this.fetchTickersV3(symbols, params)
      : this.fetchTickersV2(symbols, params);
  }

  async fetchTickersV3(symbols?: Strings, params: Dict = {}): Promise<Tickers> {
    await this.loadMarkets();
    const market = this.getMarketFromSymbols(symbols);
    const [type, rest] = this.handleMarketTypeAndParams('fetchTickers', market, params, 'default');
    const [usePrivate, query] = this.handleOptionAndParams(rest, 'fetchTickers', 'usePrivate', false);
    // The type `default` sends no `product_type` at all, since spreading `false` adds nothing.
    // Spot becomes SPOT, and any other type, swap as well as future, becomes FUTURE.
    const request = {
      product_ids: this.marketIds(symbols),
      ...(type !== 'default' && { product_type: type === 'spot' ? 'SPOT' : 'FUTURE' }),
      ...query,
    };
    const response = usePrivate
      ? await this.v3PrivateGetBrokerageProducts(request)
      : await this.v3PublicGetBrokerageMarketProducts(request);
    return this.parseTickers(this.safeList(response, 'products'), symbols);
  }

  /** The last prices, from the rates of all currencies: how much of each one gets for one unit of the main one. */
  async fetchTickersV2(symbols?: Strings, params: Dict = {}): Promise<Tickers> {
    await this.loadMarkets();
    // The main currency is taken from the reply, so the product ids built below fit whatever
    // currency the rates refer to.
    const { currency, rates } = (await this.v2PublicGetExchangeRates(params)).data;
    // A rate has to be turned over to give a price: if one USD gets 0.00002 BTC, then BTC-USD
    // stands at 1 / 0.00002 = 50000. The rows hold only an id and a price, so these tickers have
    // no bid, ask or volume from the exchange.
    const prices = Object.entries<string>(rates).map(([code, rate]) => ({
      product_id: `${code}-${currency}`,
      price: Precise.stringDiv('1', rate),
    }));
    return this.parseTickers(prices, symbols);
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    return this.options.fetchTicker === 'fetchTickerV3'
      ? this.fetchTickerV3(symbol, params)
      : this.fetchTickerV2(symbol, params);
  }

  async fetchTickerV3(symbol: string, params: Dict = {}): Promise<Ticker> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [usePrivate, query] = this.handleOptionAndParams(params, 'fetchTicker', 'usePrivate', false);
    // One trade is enough, as it serves only for the last price; bid and ask stand beside the
    // trades in the reply.
    const request = { product_id: market.id, limit: 1, ...query };
    const response = usePrivate
      ? await this.v3PrivateGetBrokerageProductsProductIdTicker(request)
      : await this.v3PublicGetBrokerageMarketProductsProductIdTicker(request);
    // With no trades an empty record is parsed instead, and the best bid and ask are still
    // returned.
    const lastTrade = this.safeDict(this.safeList(response, 'trades'), 0, {});
    return {
      ...this.parseTicker(lastTrade, market),
      bid: this.safeNumber(response, 'best_bid'),
      ask: this.safeNumber(response, 'best_ask'),
    };
  }

  /**
   * Makes three requests one after another, so the prices may belong to slightly different
   * moments, and a failure of any one fails the whole call.
   */
  async fetchTickerV2(symbol: string, params: Dict = {}): Promise<Ticker> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { symbol: market.id, ...params };
    const spot = await this.v2PublicGetPricesSymbolSpot(request);
    const buy = await this.v2PublicGetPricesSymbolBuy(request);
    const sell = await this.v2PublicGetPricesSymbolSell(request);
    // What a buyer pays is the ask and what a seller gets is the bid: a buy price of 101 and a
    // sell price of 99 give a bid of 99 and an ask of 101.
    const prices = { bid: sell.data.amount, ask: buy.data.amount, price: spot.data.amount };
    return this.parseTicker(prices, market);
  }

  /**
   * Has no `usePrivate` switch, for it uses the private endpoint in every case.
   */
  override async fetchBidsAsks(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const request = { product_ids: this.marketIds(symbols), ...params };
    const response = await this.v3PrivateGetBrokerageBestBidAsk(request);
    return this.parseTickers(this.safeList(response, 'pricebooks'), symbols);
  }

  /** Reads a product, a trade, or the best prices of an order book. */
  override parseTicker(raw: Dict, market?: Market): Ticker {
    // Only the first entry of each list is read, as the best price. Records without lists, such as
    // those fetchTickerV2 builds, fall back to their plain `bid` and `ask`, and then have no
    // volumes.
    const [bid] = this.safeList(raw, 'bids', []);
    const [ask] = this.safeList(raw, 'asks', []);
    const datetime = this.safeString(raw, 'time');
    return this.safeTicker(
      {
        symbol: this.safeSymbol(this.safeString(raw, 'product_id'), market, '-'),
        timestamp: this.parse8601(datetime),
        datetime,
        bid: this.safeString(bid, 'price') ?? this.safeString(raw, 'bid'),
        bidVolume: this.safeString(bid, 'size'),
        ask: this.safeString(ask, 'price') ?? this.safeString(raw, 'ask'),
        askVolume: this.safeString(ask, 'size'),
        last: this.safeString(raw, 'price'),
        percentage: this.safeString(raw, 'price_percentage_change_24h'),
        baseVolume: this.safeString(raw, 'volume_24h'),
        quoteVolume: this.safeString(raw, 'approximate_quote_24h_volume'),
        info: raw,
      },
      market,
    );
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchOHLCV', params)) {
      // Pages ask for 299 candles, one below the cap of 300.
      const pageSize = MAX_CANDLES - 1;
      return this.fetchPaginatedCallDeterministic(
        'fetchOHLCV',
        symbol,
        since,
        limit,
        timeframe,
        params,
        pageSize,
      );
    }
    const market = this.market(symbol);
    const [usePrivate, rest] = this.handleOptionAndParams(params, 'fetchOHLCV', 'usePrivate', false);
    const { start, end, count, query } = this.candleWindow(timeframe, since, limit, rest, {
      defaultLimit: MAX_CANDLES,
      maxLimit: MAX_CANDLES,
      inSeconds: true,
      cutsLongRange: true,
    });
    const request = {
      product_id: market.id,
      granularity: this.translate(this.timeframes, timeframe),
      start,
      end,
      ...query,
    };
    const response = usePrivate
      ? await this.v3PrivateGetBrokerageProductsProductIdCandles(request)
      : await this.v3PublicGetBrokerageMarketProductsProductIdCandles(request);
    // The parser gets the `count` worked out with the window, not the caller's `limit`, which may
    // be missing.
    return this.parseOHLCVs(this.safeList(response, 'candles'), market, timeframe, since, count);
  }

  /**
   * Candles come with named fields and must leave as a list in this fixed order, with the time
   * first.
   */
  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    const [open, high, low, close, volume] = ['open', 'high', 'low', 'close', 'volume'].map((name) =>
      this.safeNumber(raw, name),
    );
    return [this.safeTimestamp(raw, 'start'), open, high, low, close, volume];
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    const [until, rest] = this.handleOptionAndParams(params, 'fetchTrades', 'until');
    // A start without an end is refused before anything is requested; an end alone is accepted.
    if (since !== undefined && until === undefined) {
      throw new ArgumentsRequired(
        `${this.id} fetchTrades() requires a \`until\` parameter when you use \`since\` argument`,
      );
    }
    await this.loadMarkets();
    const market = this.market(symbol);
    const [usePrivate, query] = this.handleOptionAndParams(rest, 'fetchTrades', 'usePrivate', false);
    // Times go out in whole seconds: 1700000000123 is sent as 1700000000. The parser below still
    // gets `since` in milliseconds, and the caller's own limit instead of the default.
    const request = {
      product_id: market.id,
      start: since && this.parseToInt(since / 1000),
      limit: limit ?? MAX_TRADES,
      end: until && this.parseToInt(until / 1000),
      ...query,
    };
    const response = usePrivate
      ? await this.v3PrivateGetBrokerageProductsProductIdTicker(request)
      : await this.v3PublicGetBrokerageMarketProductsProductIdTicker(request);
    const trades = this.parseTrades(this.safeList(response, 'trades'), market, since, limit);
    return trades.map((trade) => this.asTaken(trade));
  }

  /** A public trade names the side of the maker. */
  protected asTaken(trade: Trade): Trade {
    // Returns a copy with the side turned round: where the maker was buying, the taker sold.
    return { ...trade, side: this.translate(oppositeSides, trade.side) };
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [usePrivate, query] = this.handleOptionAndParams(params, 'fetchOrderBook', 'usePrivate', false);
    const request = { product_id: market.id, limit, ...query };
    const { pricebook } = usePrivate
      ? await this.v3PrivateGetBrokerageProductBook(request)
      : await this.v3PublicGetBrokerageMarketProductBook(request);
    const timestamp = this.parse8601(this.safeString(pricebook, 'time'));
    // Each level is an object, so the names of its price and size fields are passed along.
    return this.parseOrderBook(pricebook, market.symbol, timestamp, 'bids', 'asks', 'price', 'size');
  }
}
