/*
 * Fetches order books, tickers and candles and brings the differing answers of spot, contract and
 * option endpoints into one form. The tables at the top pick the API method by type, and callRoute
 * performs the call. Candles take the longest path: fetchOHLCV aligns the start, turns it into a
 * range or a number of candles, and only then sends the request, while options branch off to a
 * method of their own. The parsers tell the formats apart by the fields or the shape of a record,
 * so they have to cope with every variant.
 */
import { NullResponse } from '../../base/errors.ts';
import { ROUND_UP } from '../../base/precision.ts';
import type { Dict, Int, Market, OHLCV, OrderBook, Str, Strings, Ticker } from '../../base/records.ts';
import { GateBalance } from './balance.ts';
import type { Routes } from './core.ts';

const orderBooks: Routes = {
  spot: 'publicSpotGetOrderBook',
  swap: 'publicFuturesGetSettleOrderBook',
  future: 'publicDeliveryGetSettleOrderBook',
  option: 'publicOptionsGetOrderBook',
};

/**
 * Margin appears here because fetchTickers looks up the resolved account type, which can be
 * margin. Its prices are those of spot.
 */
const tickers: Routes = {
  spot: 'publicSpotGetTickers',
  margin: 'publicSpotGetTickers',
  swap: 'publicFuturesGetSettleTickers',
  future: 'publicDeliveryGetSettleTickers',
  option: 'publicOptionsGetTickers',
};

/**
 * Options are missing on purpose of the flow: fetchOHLCV sends them to fetchOptionOHLCV before
 * this table is consulted.
 */
const candlesticks: Routes = {
  spot: 'publicSpotGetCandlesticks',
  swap: 'publicFuturesGetSettleCandlesticks',
  future: 'publicDeliveryGetSettleCandlesticks',
};

/** To the exchange, these are calendar months. */
const MONTH = '30d';

/** Order books, tickers and candles. */
export class GateMarketData extends GateBalance {
  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}): Promise<OrderBook> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [request] = this.prepareRequest(market);
    // A limit that is too high is lowered, not refused: 5000 becomes 1000 for spot and 300 for the
    // others. Without a limit none is sent.
    if (limit !== undefined) request.limit = Math.min(limit, market.spot ? 1000 : 300);
    // The request for an id is what makes the answer carry one; it ends up as the nonce of the
    // book.
    const response = await this.callRoute(
      orderBooks,
      market.type,
      { ...request, with_id: true, ...params },
      'fetchOrderBook() not support this market type',
    );
    const time = this.safeInteger(response, 'current');
    // Spot gives milliseconds, the others seconds, so a contract time of 1700 becomes 1700000. A
    // missing time stays undefined and is not turned into NaN.
    const timestamp = time === undefined || market.spot ? time : time * 1000;
    // Levels of spot are lists with the price at 0 and the amount at 1; those of the others are
    // objects with the keys p and s.
    const [priceKey, amountKey] = market.spot ? [0, 1] : ['p', 's'];
    const book = this.parseOrderBook(response, symbol, timestamp, 'bids', 'asks', priceKey, amountKey);
    return { ...book, nonce: this.safeInteger(response, 'id') };
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [request] = this.prepareRequest(market);
    if (market.option) request.underlying = this.underlyingOf(market);
    const response = await this.callRoute(
      tickers,
      market.type,
      { ...request, ...params },
      'fetchTicker() not support this market type',
    );
    // For options the answer covers every contract on the pair, so the one with the right name
    // must be found. For other markets the request already names the market, and the first record
    // is taken.
    const ticker = this.recordsOf(response).find(({ name }) => !market.option || name === market.id);
    if (!ticker) throw new NullResponse(`${this.id} fetchTicker() could not find a ticker for ${symbol}`);
    return this.parseTicker(ticker, market);
  }

  /**
   * Options can only be asked for by their underlying, which is taken from the market that the
   * symbols yield. That is why symbols are required for them and optional otherwise.
   */
  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.getMarketFromSymbols(symbols);
    const [type, ofType] = this.handleMarketTypeAndParams('fetchTickers', market, params);
    const [request, query] = this.prepareListRequest(type, ofType, market);
    if (type === 'option') {
      this.checkRequiredArgument('fetchTickers', market, 'symbols');
      request.underlying = this.underlyingOf(market);
    }
    const response = await this.callRoute(
      tickers,
      type,
      { ...request, timezone: 'utc0', ...query },
      'fetchTickers() not support this market type, provide symbols or set params["defaultType"] to one from spot/margin/swap/future/option',
    );
    return this.parseTickers(response, symbols);
  }

  /** Options are asked for by the pair that they are written on, with which their ids begin. */
  protected underlyingOf(market: Market): string {
    // An id starts with the pair, followed by expiry, strike and letter, all joined by hyphens;
    // the part before the first hyphen is for example BTC_USDT. Splitting always yields at least
    // one part, so the assertion holds.
    return market.id.split('-')[0]!;
  }

  /**
   * Takes the tickers of spot, contracts and options alike. Each key list names the variants of
   * one value, and the first one present is used; values that a kind of ticker lacks stay
   * undefined.
   */
  override parseTicker(raw: Dict, market?: Market): Ticker {
    const marketId = this.safeStringN(raw, ['currency_pair', 'contract', 'name']);
    // A spot pair and a contract may share their id; only contracts have a mark price.
    const type = raw.mark_price !== undefined ? 'contract' : 'spot';
    const ticker = {
      symbol: this.safeSymbol(marketId, market, '_', type),
      timestamp: this.safeInteger(raw, 't'),
      high: this.safeString(raw, 'high_24h'),
      low: this.safeString(raw, 'low_24h'),
      bid: this.safeStringN(raw, ['highest_bid', 'b', 'bid1_price']),
      bidVolume: this.safeString2(raw, 'B', 'bid1_size'),
      ask: this.safeStringN(raw, ['lowest_ask', 'a', 'ask1_price']),
      askVolume: this.safeString2(raw, 'A', 'ask1_size'),
      last: this.safeString2(raw, 'last', 'last_price'),
      percentage: this.safeString(raw, 'change_percentage'),
      baseVolume: volumeOf(this.safeString2(raw, 'base_volume', 'volume_24h_base')),
      quoteVolume: volumeOf(this.safeString2(raw, 'quote_volume', 'volume_24h_quote')),
      markPrice: this.safeString(raw, 'mark_price'),
      indexPrice: this.safeString(raw, 'index_price'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  /**
   * The original since is kept for parseOHLCVs, while the request works with an aligned start.
   * Options leave early, as their endpoint takes no range from here.
   */
  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const [paginate, query] = this.handleOptionAndParams(params, 'fetchOHLCV', 'paginate');
    if (paginate) {
      return this.fetchPaginatedCallDeterministic('fetchOHLCV', symbol, since, limit, timeframe, query, 1000);
    }
    const market = this.market(symbol);
    if (market.option) return this.fetchOptionOHLCV(symbol, timeframe, since, limit, query);
    const [base] = this.prepareRequest(market);
    // A higher limit is cut to this maximum, which is also used when no limit is given: for a spot
    // pair, both 5000 and no limit lead to 1000.
    const maximum = market.contract ? 1999 : 1000;
    const start = this.firstOpening(timeframe, since, query);
    const [range, rest] = this.candleRange(timeframe, start, Math.min(limit ?? maximum, maximum), query);
    const request: Dict = { ...base, interval: this.intervalOf(timeframe), ...range };
    // Candles of mark and index prices are requested through a prefix on the contract, such as
    // mark_BTC_USDT. The price parameter is then dropped, since the name already carries it.
    const isOtherPrice = market.contract && ['mark', 'index'].includes(rest.price);
    if (isOtherPrice) request.contract = `${rest.price}_${market.id}`;
    const response = await this.callRoute(
      candlesticks,
      market.type,
      { ...request, ...(isOtherPrice ? this.omit(rest, 'price') : rest) },
      'fetchOHLCV() not support this market type',
    );
    return this.parseOHLCVs(response, market, timeframe, since, limit);
  }

  /**
   * A start may lie somewhere between two candles. Counted from the first one that opens after it, the range holds as many
   * as are wanted, and no more than the exchange gives.
   */
  private firstOpening(timeframe: string, since: Int, params: Dict): Int {
    // Months differ in length, so their openings cannot be found by rounding to a fixed step, and
    // the start is left as it is.
    if (!this.valueIsDefined(since) || timeframe === MONTH) return since;
    // Taking off 1 first keeps a start that is itself an opening: with candles of one minute,
    // 120000 is rounded up from 119999 and remains 120000.
    const firstOpen = this.roundTimeframe(timeframe, since! - 1, ROUND_UP);
    const end = this.safeInteger2(params, 'until', 'till') ?? Infinity;
    // Rounding up may jump past the end of the range or past the present; the earliest of the
    // three keeps the start from lying behind either.
    return Math.min(firstOpen, end, this.milliseconds());
  }

  protected intervalOf(timeframe: string): string {
    return this.translate(this.timeframes, timeframe);
  }

  /** The exchange takes either a range, which must not hold more candles than it gives, or a number. */
  private candleRange(
    timeframe: string,
    since: Int,
    limit: number,
    params: Dict,
  ): [request: Dict, params: Dict] {
    const isOfMonths = timeframe === MONTH;
    // So many of the longest months hold as many candles as are wanted, or one more.
    const length = isOfMonths ? '31d' : timeframe;
    // The window is wanted in seconds. For months, the two settings that rely on evenly spaced
    // openings are switched off.
    const { start, end, until, query } = this.candleWindow(length, since, limit, params, {
      defaultLimit: limit,
      inSeconds: true,
      endsAtLastOpen: !isOfMonths,
      startsAtOpening: !isOfMonths,
      stopsAtNow: true,
      cutsLongRange: true,
    });
    // With neither a start nor an end, only the number is sent. Otherwise the range is sent
    // without a number, and a start before 0 is raised to 0.
    return [
      since === undefined && until === undefined ? { limit } : { from: Math.max(start, 0), to: end },
      query,
    ];
  }

  /** The exchange always gives the latest candles of an option. */
  async fetchOptionOHLCV(
    symbol: string,
    timeframe = '1m',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<OHLCV[]> {
    // Neither since nor limit is part of the request; they are handed to parseOHLCVs, so older
    // candles than the exchange returns cannot be reached through them.
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { contract: market.id, interval: this.intervalOf(timeframe) };
    const response = await this.publicOptionsGetCandlesticks({ ...request, ...params });
    return this.parseOHLCVs(response, market, timeframe, since, limit);
  }

  /**
   * Spot candles are lists in an order of their own, those of contracts dictionaries. In the stream those of spot are,
   * too: there `v` counts quote money, and `a` coins.
   */
  override parseOHLCV(raw: Dict | unknown[], market?: Market): OHLCV {
    const fields = ['o', 'h', 'l', 'c', market?.spot ? 'a' : 'v'];
    // The numbers are positions in a spot list, where close comes before high, low and open. The
    // list 60, 900, 3, 4, 1, 2, 300 gives open 2, high 4, low 1, close 3 and volume 300; the 900
    // at position 1 is not read.
    const [open, high, low, close, volume] = Array.isArray(raw) ? [5, 3, 4, 2, 6] : fields;
    return [
      this.safeTimestamp(raw, Array.isArray(raw) ? 0 : 't'),
      this.safeNumber(raw, open),
      this.safeNumber(raw, high),
      this.safeNumber(raw, low),
      this.safeNumber(raw, close),
      this.safeNumber(raw, volume),
    ];
  }
}

/** The exchange may write "nan" for no volume. */
const volumeOf = (text: Str): Str => (text === 'nan' ? '0' : text);
