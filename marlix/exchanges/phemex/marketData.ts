/*
 * Fetches public market data and turns it into the library's common records, and also parses the
 * user's own trades. The exchange has two number formats: scaled integers for spot and some swaps,
 * plain decimals for the others. So each fetch method first finds the market, picks the endpoint
 * that fits its format, and passes the market on to the parser. The parsers need that market to
 * undo the scaling; with the wrong one, prices and amounts would be off by powers of ten.
 */
import { ArgumentsRequired } from '../../base/errors.ts';
import type {
  BookLevel,
  Dict,
  Int,
  Market,
  OHLCV,
  OrderBook,
  Str,
  Strings,
  Trade,
} from '../../base/records.ts';
import { PhemexMarkets } from './markets.ts';

/**
 * Several of the exchange's types share one common name, so the table cannot be read backwards: 1,
 * 5, 7, 8 and 10 all become market.
 */
const orderTypes = {
  '1': 'market',
  '2': 'limit',
  '3': 'stop',
  '4': 'stopLimit',
  '5': 'market',
  '6': 'limit',
  '7': 'market',
  '8': 'market',
  '9': 'stopLimit',
  '10': 'market',
  Limit: 'limit',
  Market: 'market',
};

/**
 * Shorter than the table above: a plain fill with type 5 gets no type at all, while a scaled one
 * becomes market.
 */
const typesOfPlainFills = { '1': 'market', '2': 'limit', Market: 'market', Limit: 'limit' };

/** The deepest book that the short endpoint gives. */
const SHORT_BOOK = 30;

/** How many of the newest candles the exchange gives, and how many of a range. */
const newestCandles = [5, 10, 50, 100, 500, 1000];
/**
 * Caps both the number of candles asked for and the length of the time span in candleRange.
 */
const MOST_IN_RANGE = 2000;

/** Tickers, order books, candles and trades. */
export class PhemexMarketData extends PhemexMarkets {
  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Inverse swaps and those settled in USD have scaled numbers and use the first endpoint; other
    // swaps use the second. Spot has its own and ignores this choice.
    const ofSwap = market.inverse || market.settle === 'USD' ? 'v1GetMdTicker24hr' : 'v2GetMdV2Ticker24hr';
    const response = await this[market.swap ? ofSwap : 'v1GetMdSpotTicker24hr']({
      symbol: market.id,
      ...params,
    });
    return this.parseTicker(this.recordOf(response.result), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.getMarketFromSymbols(symbols);
    const [type, others] = this.handleMarketTypeAndParams('fetchTickers', market, params);
    const [subType, query] = this.handleSubTypeAndParams('fetchTickers', market, others);
    // Without symbols there is no market to look at, so the subtype alone decides. One endpoint is
    // chosen for the whole call.
    const isScaled = subType === 'inverse' || market?.settle === 'USD';
    const ofSwaps = isScaled ? 'v1GetMdTicker24hrAll' : 'v2GetMdV2Ticker24hrAll';
    const response = await this[type === 'spot' ? 'v1GetMdSpotTicker24hrAll' : ofSwaps](query);
    return this.parseTickers(this.safeList(response, 'result'), symbols);
  }

  /**
   * Takes all ticker formats. The keys differ between them, so each value is read from the scaled
   * field first and then from the plain one; bid and ask are read only in scaled form.
   */
  override parseTicker(raw: Dict, market?: Market) {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    const scaled = this.scaledFields(raw, own);
    const ticker = {
      symbol: own.symbol,
      timestamp: this.timeOf(raw, 'timestamp'),
      last: scaled.price('lastEp') ?? this.safeString(raw, 'closeRp'),
      open: scaled.price('openEp') ?? this.safeString(raw, 'openRp'),
      high: scaled.price('highEp') ?? this.safeString(raw, 'highRp'),
      low: scaled.price('lowEp') ?? this.safeString(raw, 'lowRp'),
      bid: scaled.price('bidEp'),
      ask: scaled.price('askEp'),
      ...this.volumesOf(
        this.safeText(raw, 'volume') ?? scaled.value('volumeEv') ?? this.safeString(raw, 'volumeRq'),
        scaled.ratio('turnoverEv') ?? this.safeString(raw, 'turnoverRv'),
        own,
      ),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  /** Only inverse contracts are counted by their number. */
  protected volumesOf(volume: Str, turnover: Str, market: Market) {
    // For the others, the volume is already an amount of the base currency and the turnover one of
    // the quote currency.
    return market.inverse
      ? this.volumesOfContracts(volume, turnover, market)
      : { baseVolume: volume, quoteVolume: turnover };
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}): Promise<OrderBook> {
    await this.loadMarkets();
    const market = this.market(symbol);
    // A limit of 30 takes the short book; 31, or no limit, takes the full one. The limit only
    // makes this choice: it is not sent, and the levels are not cut to it here.
    const ofScaled = (limit ?? Infinity) <= SHORT_BOOK ? 'v1GetMdOrderbook' : 'v1GetMdFullbook';
    const method = this.hasPlainNumbers(market) ? 'v2GetMdV2Orderbook' : ofScaled;
    const { result } = await this[method]({ symbol: market.id, ...params });
    // The key depends on the endpoint. If neither is there, an empty dictionary stands in and both
    // sides are read from that.
    const book = this.safeDict2(result, 'book', 'orderbook_p', {});
    const timestamp = this.timeOf(result, 'timestamp');
    return {
      ...this.customParseOrderBook(book, market.symbol, timestamp, 'bids', 'asks', 0, 1, market),
      nonce: this.safeInteger(result, 'sequence'),
    };
  }

  customParseOrderBook(
    book: Dict,
    symbol: string,
    timestamp?: Int,
    bidsKey = 'bids',
    asksKey = 'asks',
    priceKey = 0,
    amountKey = 1,
    market?: Market,
  ): OrderBook {
    // Levels are converted to real numbers here, one by one, before parseOrderBook puts the book
    // together; scaling them again later would spoil them.
    const levels = (side: string) =>
      this.parseEach(this.safeList(book, side), (level) =>
        this.customParseBidAsk(level, priceKey, amountKey, market),
      );
    return this.parseOrderBook({ bids: levels(bidsKey), asks: levels(asksKey) }, symbol, timestamp);
  }

  customParseBidAsk(level: unknown[], priceKey = 0, amountKey = 1, market?: Market): BookLevel {
    // Without a market there is no telling whether the numbers are scaled, so this throws instead
    // of returning raw integers as prices.
    if (market === undefined) {
      throw new ArgumentsRequired(`${this.id} customParseBidAsk() requires a market argument`);
    }
    const price = this.priceInRow(level, priceKey, market);
    return [this.parseNumber(price)!, this.parseNumber(this.amountInRow(level, amountKey, market))!];
  }

  /**
   * Shared by order books, candles and public trades, so a change to the scaling of prices affects
   * all three.
   */
  private priceInRow(row: unknown[], index: number, market?: Market): Str {
    const price = this.safeString(row, index);
    return this.hasPlainNumbers(market) ? price : this.fromEp(price, market);
  }

  /** Contracts are counted as they are. */
  private amountInRow(row: unknown[], index: number, market?: Market): Str {
    // Only spot amounts are scaled.
    const amount = this.safeString(row, index);
    return market?.spot ? this.fromEv(amount, market) : amount;
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Markets that take no range keep "until" and "to" among their params, which are sent on
    // untouched.
    const takesRange = market.linear || this.hasPlainNumbers(market);
    const [last, query] = takesRange ? this.handleParamInteger2(params, 'until', 'to') : [undefined, params];
    // The exchange leaves out the end, and counts whole seconds.
    const until = last && !this.isOneOfPages(params) ? (Math.floor(last / 1000) + 1) * 1000 : last;
    if (takesRange && this.wantsPages('fetchOHLCV', params)) {
      // The end is moved by one second once for the whole range, for the same reason as above.
      const range = { ...query, until: last && last + 1000 };
      return this.fetchPaginatedCallDeterministic('fetchOHLCV', symbol, since, limit, timeframe, range);
    }
    const isRange = takesRange && (since ?? until) !== undefined;
    // A range takes any count up to 2000, so a limit of 5000 is cut to 2000. Without a range the
    // count has to be one of newestCandles, and the caller's limit is applied again when the rows
    // are parsed.
    const count = isRange
      ? Math.min(limit ?? MOST_IN_RANGE, MOST_IN_RANGE)
      : this.findNearestCeiling(newestCandles, limit ?? Infinity);
    // If there is no range, false is spread here, which adds nothing.
    const request = {
      symbol: market.id,
      resolution: this.translate(this.timeframes, timeframe),
      limit: count,
      ...(isRange && this.candleRange(timeframe, since, until, count!)),
    };
    const ofLinear = isRange ? 'publicGetMdV2KlineList' : 'publicGetMdV2KlineLast';
    const response = await this[takesRange ? ofLinear : 'publicGetMdV2Kline']({ ...request, ...query });
    return this.parseOHLCVs(this.rowsOf(response), market, timeframe, since, limit);
  }

  /**
   * Works in seconds, while since and until arrive in milliseconds. Without an end, the range runs
   * up to now.
   */
  private candleRange(timeframe: string, since: Int, until: Int, count: number) {
    const length = this.parseTimeframe(timeframe);
    const now = this.seconds();
    const end = until === undefined ? now : Math.round(until / 1000);
    if (since === undefined) {
      // The newest candles before an end that is still to come are the newest of all.
      const to = Math.min(end, now + 1);
      // Counts back from the end: 100 candles of one minute start 6000 seconds earlier. The start
      // never falls below 0.
      return { from: Math.max(to - count * length, 0), to };
    }
    const from = Math.round(since / 1000);
    // The exchange gives no longer range.
    return { from, to: Math.min(from + MOST_IN_RANGE * length, end) };
  }

  /**
   * Opening, highest, lowest and closing price stand at places 3 to 6 and the volume at 7; places
   * 1 and 2 are passed over. The time is in seconds and becomes milliseconds.
   */
  override parseOHLCV(row: unknown[], market?: Market): OHLCV {
    const price = (index: number) => this.parseNumber(this.priceInRow(row, index, market));
    const volume = this.parseNumber(this.amountInRow(row, 7, market));
    return [this.safeTimestamp(row, 0), price(3), price(4), price(5), price(6), volume];
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const method = this.hasPlainNumbers(market) ? 'v2GetMdV2Trade' : 'v1GetMdTrade';
    const { result } = await this[method]({ symbol: market.id, ...params });
    // The two endpoints name their list differently. Start and limit are not sent, but applied to
    // the trades that came back.
    return this.parseTrades(this.safeList2(result, 'trades', 'trades_p'), market, since, limit);
  }

  /** A public trade is a row; one of the user's own is a dictionary. */
  override parseTrade(raw: any, market?: Market): Trade {
    // A public row has no symbol field, so the market that was passed in is used.
    const own = this.safeNamedMarket(this.safeString(raw, 'symbol'), market);
    const terms = Array.isArray(raw) ? this.publicTradeTerms(raw, own) : this.ownTradeTerms(raw, own);
    return this.safeTrade({ symbol: own.symbol, ...terms, info: raw }, own);
  }

  /** The row ends in side, price and amount; a long one has the id before them. */
  private publicTradeTerms(row: unknown[], market: Market) {
    // Counting from the end suits both lengths: in a row of four the side is at place 1, in a row
    // of five it is at place 2 and the id at place 1.
    const end = row.length;
    // The type of the price tells the format for price and amount together: numbers are scaled
    // integers, texts are plain decimals.
    const isScaled = typeof row[end - 2] === 'number';
    return {
      id: end > 4 ? this.safeString(row, end - 4) : undefined,
      timestamp: this.timeOf(row, 0),
      side: this.safeStringLower(row, end - 3),
      price: isScaled ? this.priceInRow(row, end - 2, market) : this.safeString(row, end - 2),
      amount: isScaled ? this.amountInRow(row, end - 1, market) : this.safeString(row, end - 1),
    };
  }

  /**
   * Prefers the precise time of the transaction and falls back on the time of creation. The
   * market's format decides which of the two fill readers is used.
   */
  private ownTradeTerms(raw: Dict, market: Market) {
    return {
      id: this.safeString2(raw, 'execId', 'execID'),
      order: this.safeString(raw, 'orderID'),
      timestamp: this.timeOf(raw, 'transactTimeNs') ?? this.safeInteger(raw, 'createdAt'),
      ...(this.hasPlainNumbers(market) ? this.plainFill(raw) : this.scaledFill(raw, market)),
    };
  }

  private plainFill(raw: Dict) {
    const side = this.safeStringLower(raw, 'side');
    // Sides come as words or numbers. Whatever is neither "buy" nor "1" counts as a sale, but a
    // missing side stays missing.
    return {
      side: side && (side === 'buy' || side === '1' ? 'buy' : 'sell'),
      type: this.safeString(typesOfPlainFills, this.safeString(raw, 'ordType', '')),
      price: this.safeString(raw, 'execPriceRp'),
      amount: this.safeString(raw, 'execQtyRq'),
      cost: this.safeString(raw, 'execValueRv'),
      fee: {
        ...this.plainFee(raw, this.safeCurrencyCode(this.safeString(raw, 'currency'))),
        rate: this.safeString(raw, 'feeRateRr'),
      },
    };
  }

  /** A fee is paid in the given currency, or in the exchange's own token. */
  protected plainFee(raw: Dict, currency: Str): Dict | undefined {
    // A zero counts as no fee here, so that a fee paid in tokens is not hidden behind it. If both
    // are zero or missing, there is no cost and the caller adds only the rate.
    const cost = this.omitZero(this.safeText(raw, 'execFeeRv'));
    if (cost !== undefined) return { cost, currency };
    const inTokens = this.omitZero(this.safeText(raw, 'ptFeeRv'));
    return inTokens === undefined ? undefined : { cost: inTokens, currency: 'PT' };
  }

  private scaledFill(raw: Dict, market: Market) {
    const scaled = this.scaledFields(raw, market);
    // Reads the first of the given keys that is present; despite the name, nothing is added up.
    const sum = (...keys: string[]) => this.fromEn(this.safeStringN(raw, keys), this.scaleOfSums(market));
    const fee = this.omitZero(sum('execFeeEv'));
    // A spot fill names the currency of its fee, while a contract's fee is in the currency that
    // settles it.
    const feeCurrency = market.spot
      ? this.safeCurrencyCode(this.safeString(raw, 'feeCurrency'))
      : market.settle;
    // Only a maker's fill is recognised; any other status leaves takerOrMaker undefined instead of
    // guessing taker. If the normal fee is zero or missing, the token fee takes its place, and PT
    // is named only when that field has a value.
    return {
      side: this.safeStringLower(raw, 'side'),
      type: this.parseOrderType(this.safeString(raw, 'ordType')),
      takerOrMaker: raw.execStatus === 'MakerFill' ? 'maker' : undefined,
      price: scaled.price('execPriceEp'),
      amount: this.safeText(raw, 'execQty') ?? scaled.value('execBaseQtyEv'),
      cost: sum('execQuoteQtyEv', 'execValueEv'),
      fee: fee
        ? { cost: fee, rate: scaled.ratio('feeRateEr'), currency: feeCurrency }
        : { cost: this.safeString(raw, 'ptFeeRv'), currency: this.safeText(raw, 'ptFeeRv') && 'PT' },
    };
  }

  /** A contract's sums have the scale of the currency that settles it. */
  private scaleOfSums(market: Market): Int {
    // Needs the loaded currencies. Spot, or a currency without a scale, falls back on the market's
    // ratioScale.
    const currency = market.swap ? this.safeDict(this.currencies, market.settle!) : undefined;
    return this.safeInteger(currency, 'valueScale') ?? this.safeInteger(market, 'ratioScale');
  }

  parseOrderType(type: Str): Str {
    return this.translate(orderTypes, type);
  }
}
