/*
 * Fetches public market data from both services and parses it, together with the user's own
 * trades, into common records. The market or type picks the service, whose prefix completes the
 * name of the endpoint method. Tickers, best prices and last prices run through one private fetch
 * that also returns the type, because an id alone may mean a spot market or a perpetual. Markets
 * must be loaded before a symbol can be resolved, so each fetch does that itself or through that
 * shared step.
 */
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  Int,
  LastPrice,
  Market,
  MarketType,
  Str,
  Strings,
  Ticker,
  Tickers,
  Trade,
} from '../../base/records.ts';
import { AsterMarkets } from './markets.ts';

/**
 * The book sizes that are requested; other limits are raised to one of these and the book is cut
 * afterwards.
 */
const depths = [5, 10, 20, 50, 100, 500, 1000];
/**
 * Serves both as the page size of long histories and as the cap on a single request.
 */
const MOST_CANDLES = 1500;
/**
 * In milliseconds, like the times it is compared with in fetchTrades().
 */
const HOUR = 3_600_000;

/** Tickers, books, trades and candles. */
export class AsterMarketData extends AsterMarkets {
  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { symbol: market.id, ...params };
    // For a perpetual this calls fapiPublicGetV3Ticker24hr, for other markets the same name with
    // sapi. Renaming an endpoint therefore breaks this call without the full name appearing here.
    const response = await this[`${this.serviceOf(market)}PublicGetV3Ticker24hr`](request);
    return this.parseTicker(this.recordOf(response), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    return this.tickersOf(await this.fetchQuotes('fetchTickers', '24hr', symbols, params), symbols);
  }

  override async fetchBidsAsks(symbols?: Strings, params: Dict = {}) {
    return this.tickersOf(await this.fetchQuotes('fetchBidsAsks', 'BookTicker', symbols, params), symbols);
  }

  override async fetchLastPrices(symbols?: Strings, params: Dict = {}) {
    const { entries, type, query } = await this.fetchQuotes('fetchLastPrices', 'Price', symbols, params);
    // The type of the request is passed along so that an id used by both services finds the right
    // market.
    const parse = (raw: Dict) => this.parseLastPrice(raw, this.marketOf(raw, undefined, type));
    // A `symbol` in the query is the exchange's id, not a common symbol, so it is kept apart from
    // the parsed prices.
    const prices = this.parseEach(entries, parse, this.omit(query, 'symbol'));
    return this.filterByArray(prices, 'symbol', this.marketSymbols(symbols));
  }

  /** Those of all markets of one type, whatever the symbols. */
  private async fetchQuotes(
    operation: string,
    kind: '24hr' | 'BookTicker' | 'Price',
    symbols: Strings,
    params: Dict,
  ) {
    await this.loadMarkets();
    // The symbols help only to choose the type. They are not sent, and the callers filter the full
    // answer by them.
    const market = this.getMarketFromSymbols(this.marketSymbols(symbols, undefined, true, true, true));
    const [type, query] = this.handleKnownType(operation, market, params);
    const response = await this[`${this.serviceOf({ type })}PublicGetV3Ticker${kind}`](query);
    // With a parameter `symbol` the one entry comes without a list.
    return { entries: this.isDictionary(response) ? [response] : this.recordsOf(response), type, query };
  }

  private tickersOf({ entries, type }: { entries: Dict[]; type: MarketType }, symbols: Strings): Tickers {
    // Every entry is parsed before filtering, since the filter compares common symbols, which the
    // raw entries do not have.
    const tickers = entries.map((raw) => this.parseTicker(raw, this.marketOf(raw, undefined, type)));
    return this.filterByArray(tickers, 'symbol', this.marketSymbols(symbols));
  }

  /** Reads the figures of a day, or the best prices. */
  override parseTicker(raw: Dict, market?: Market): Ticker {
    const own = this.marketOf(raw, market);
    const ticker = {
      symbol: own.symbol,
      timestamp: this.safeInteger(raw, 'closeTime'),
      high: this.safeString(raw, 'highPrice'),
      low: this.safeString(raw, 'lowPrice'),
      bid: this.safeString(raw, 'bidPrice'),
      bidVolume: this.safeString(raw, 'bidQty'),
      ask: this.safeString(raw, 'askPrice'),
      askVolume: this.safeString(raw, 'askQty'),
      open: this.safeString(raw, 'openPrice'),
      last: this.safeString(raw, 'lastPrice'),
      percentage: this.safeString(raw, 'priceChangePercent'),
      baseVolume: this.safeString(raw, 'volume'),
      quoteVolume: this.safeString(raw, 'quoteVolume'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  /**
   * The symbol comes only from the market passed in, not from the raw entry, so callers have to
   * resolve it first. A price of zero is treated as no price.
   */
  override parseLastPrice(raw: Dict, market?: Market): LastPrice {
    return this.withDatetimes({
      symbol: market?.symbol as string,
      timestamp: this.safeInteger(raw, 'time'),
      price: this.safeNumberOmitZero(raw, 'price'),
      side: undefined,
      info: raw,
    });
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // A limit of 7 asks for 10 levels, and cutOrderBook() gets the 7 again at the end. Without a
    // limit none is chosen here.
    const request = { symbol: market.id, limit: limit && this.findNearestCeiling(depths, limit), ...params };
    const response = await this[`${this.serviceOf(market)}PublicGetV3Depth`](request);
    const book = this.parseOrderBook(response, market.symbol, this.safeInteger(response, 'T'));
    return this.cutOrderBook(book, limit);
  }

  /** Reads `params.price` ("mark", "index") and `until`. */
  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Paging is decided before anything else is built. With 1m candles a page of 1500 spans 25
    // hours.
    if (this.wantsPages('fetchOHLCV', params)) {
      const terms = [symbol, since, limit, timeframe, params, MOST_CANDLES] as const;
      return this.fetchPaginatedCallDeterministic('fetchOHLCV', ...terms);
    }
    const market = this.market(symbol);
    // `price` only selects the endpoint and is held back from the request.
    const { price, ...rest } = params;
    // Mark and index candles come from the perpetuals service whatever the type of the market;
    // only ordinary candles follow the market. The index endpoint also wants the id under `pair`
    // instead of `symbol`.
    const endpoint =
      price === 'mark'
        ? 'fapiPublicGetV3MarkPriceKlines'
        : price === 'index'
          ? 'fapiPublicGetV3IndexPriceKlines'
          : (`${this.serviceOf(market)}PublicGetV3Klines` as const);
    const response = await this[endpoint]({
      [price === 'index' ? 'pair' : 'symbol']: market.id,
      interval: this.translate(this.timeframes, timeframe),
      ...this.rangeQuery(since, limit, rest, MOST_CANDLES),
    });
    return this.parseOHLCVs(response, market, timeframe, since, limit);
  }

  /** With `since` or `params.until`, the trades of one order at one price come as one. */
  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const until = this.safeInteger2(params, 'until', 'till');
    // An end alone is enough to count as timed. The start is asked through startOfCaller(), which
    // sees the parameters as well as `since`.
    const isTimed = this.startOfCaller(params, since) !== undefined || until !== undefined;
    const kind = isTimed ? 'AggTrades' : 'Trades';
    // Both times are taken only if they lie less than an hour apart: else later trades are cut from the answer.
    const isOpenEnded = since !== undefined && until !== undefined && until - since >= HOUR;
    // With exactly 3,600,000 ms between the times only `startTime` is set here; with 3,599,999 ms
    // rangeQuery() sets `endTime` too.
    const range = isOpenEnded
      ? { startTime: since, limit, ...params }
      : this.rangeQuery(since, limit, params);
    const request = { symbol: market.id, ...range };
    const response = await this[`${this.serviceOf(market)}PublicGetV3${kind}`](request);
    return this.parseTrades(response, market, since, limit);
  }

  /** Reads public, aggregated and own trades. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    // A position side marks an own trade of a perpetual, and its absence suggests spot. This
    // matters when the raw id alone could mean either market.
    const own = this.marketOf(raw, market, raw.positionSide === undefined ? 'spot' : 'swap');
    const isMaker = this.safeBool(raw, 'maker');
    // Of a public spot trade, `qty` counts quote money.
    const isInQuote = own.spot && raw.baseQty !== undefined && raw.orderId === undefined;
    // For a public spot trade with `qty` 100 and `baseQty` 2, the amount is 2 and the cost 100. In
    // other trades `qty` is the amount and the cost comes from `quoteQty`, or else `baseQty`. The
    // one-letter names are the fallback for aggregated trades.
    const trade = {
      id: this.safeString2(raw, 'id', 'a'),
      order: this.safeString(raw, 'orderId'),
      timestamp: this.safeInteger2(raw, 'time', 'T'),
      symbol: own.symbol,
      type: undefined,
      side: this.sideOfTrade(raw),
      takerOrMaker: isMaker === undefined ? undefined : isMaker ? 'maker' : 'taker',
      price: this.safeString2(raw, 'price', 'p'),
      amount: isInQuote ? this.safeString(raw, 'baseQty') : this.safeString2(raw, 'qty', 'q'),
      cost: isInQuote ? this.safeString(raw, 'qty') : this.safeString2(raw, 'quoteQty', 'baseQty'),
      fee: {
        cost: Precise.stringAbs(this.safeText(raw, 'commission')),
        currency: this.safeCurrencyCode(this.safeString2(raw, 'commissionAsset', 'marginAsset')),
      },
      info: raw,
    };
    return this.safeTrade(trade, own);
  }

  /** A public trade has the side of its taker. */
  private sideOfTrade(raw: Dict): Str {
    // If the buyer was the maker, the taker sold, so the side is "sell". Own trades without this
    // flag use their `side` in lower case, then the `buyer` flag; with none of these the side is
    // undefined.
    const isBuyerMaker = this.safeBool2(raw, 'isBuyerMaker', 'm');
    if (isBuyerMaker !== undefined) return isBuyerMaker ? 'sell' : 'buy';
    const isBuyer = this.safeBool(raw, 'buyer');
    return (
      this.safeStringLower(raw, 'side') || (isBuyer === undefined ? undefined : isBuyer ? 'buy' : 'sell')
    );
  }
}
