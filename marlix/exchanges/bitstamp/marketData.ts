/*
 * Fetches order books, tickers, public trades, candles and funding rates, and turns the raw
 * records into the common shapes. The public methods load the markets, take the market's id for
 * the request and pass the market on to a parser. Trades are the hard part, since their amounts
 * can stand under the ids of currencies: marketAndPriceKey finds the market from the keys, and
 * parseTrade then reads amount, cost and price with it. The order and funds classes build on this
 * parser for own trades and ledger entries. Long ranges of candles and funding rates are split
 * into pages.
 */
import { ExchangeError } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  FundingRate,
  FundingRateHistoryEntry,
  Int,
  Market,
  OHLCV,
  Str,
  Strings,
  Trade,
} from '../../base/records.ts';
import { BitstampMarkets } from './markets.ts';

/**
 * Serves as the size of a page and as the count when the caller names none.
 */
const MOST_CANDLES = 1000;
const HOUR_MS = 3_600_000;

/** What a trade holds beside the amounts of its two currencies. */
const plainTradeKeys = ['fee', 'price', 'datetime', 'tid', 'type', 'order_id', 'side'];

/** The keys of a trade's amounts and, in own trades, of its price; the marks of a trade with oneself are none. */
const amountKeysOf = (raw: Dict) =>
  Object.keys(raw).filter((key) => !plainTradeKeys.includes(key) && !key.startsWith('self_trade'));

/**
 * For trades without an `id` only. In own trades `type` tells the kind of movement, so it says
 * nothing about the side.
 */
const tradeSides = { '0': 'buy', '1': 'sell' };

/** Prices, books, trades, candles and funding rates. */
export class BitstampMarketData extends BitstampMarkets {
  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetOrderBookPair({ pair: market.id, ...params });
    // The exchange counts in microseconds: 1700000000123456 becomes the timestamp 1700000000123 in
    // milliseconds. The nonce keeps the full number, which is finer for ordering books and still
    // fits a JavaScript integer.
    const timestamp = this.safeIntegerProduct(response, 'microtimestamp', 0.001);
    const book = this.parseOrderBook(response, market.symbol, timestamp);
    return { ...book, nonce: this.safeInteger(response, 'microtimestamp') };
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    return this.parseTicker(
      this.recordOf(await this.publicGetTickerPair({ pair: market.id, ...params })),
      market,
    );
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    return this.parseTickers(await this.publicGetTicker(params), symbols);
  }

  /**
   * The quote volume is derived as volume times average price, so 10 BTC at a vwap of 20000 give
   * 200000. Numbers stay strings up to safeTicker, which spares them the rounding of floats.
   */
  override parseTicker(raw: Dict, market?: Market) {
    const vwap = this.safeString(raw, 'vwap');
    const baseVolume = this.safeString(raw, 'volume');
    const ticker = {
      symbol: this.safeSymbol(this.safeString(raw, 'pair'), market),
      timestamp: this.safeTimestamp(raw, 'timestamp'),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      bid: this.safeString(raw, 'bid'),
      ask: this.safeString(raw, 'ask'),
      // The other one is the first price since midnight.
      open: this.safeString2(raw, 'open_24', 'open'),
      last: this.safeString(raw, 'last'),
      vwap,
      baseVolume,
      quoteVolume: Precise.stringMul(baseVolume, vwap),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The exchange is asked for a span, not for a start. A `since` of three hours ago needs "day",
    // while one of ten minutes ago, or none, does with "hour". An end from `params` decides only
    // if there is no `since`.
    const earliest = since ?? this.safeInteger2(params, 'until', 'till');
    const isLongAgo = earliest && earliest < this.milliseconds() - HOUR_MS;
    const request = { pair: market.id, time: isLongAgo ? 'day' : 'hour' };
    const response = await this.publicGetTransactionsPair({ ...request, ...params });
    // The span usually holds more than was asked for, so `since` and `limit` are applied to the
    // parsed trades.
    return this.parseTrades(response, market, since, limit);
  }

  /** The market whose two currencies name the amounts of the trade. */
  getMarketFromTrade(raw: Dict): Market | undefined {
    const ids = amountKeysOf(raw);
    // More than two keys mean that some field is unknown and might be taken for a currency, so
    // this throws instead of guessing a market.
    if (ids.length > 2) {
      const amounts = this.json(this.omit(raw, plainTradeKeys));
      throw new ExchangeError(
        `${this.id} getMarketFromTrade() too many keys: ${this.json(ids)} in the trade: ${amounts}`,
      );
    }
    // The order of the keys says nothing about base and quote, so both are tried: usd and btc give
    // "usdbtc", then "btcusd", and the first that is a listed id wins. With fewer than two keys
    // there is no market.
    const pairs = ids.length === 2 ? [ids.join(''), ids.toReversed().join('')] : [];
    const marketId = pairs.find((pair) => this.safeList(this.markets_by_id, pair));
    return marketId === undefined ? undefined : this.safeMarket(marketId);
  }

  /** The market of a trade, and the key of its price: own trades hold it under the pair, "btc_usd". */
  protected marketAndPriceKey(raw: Dict, market?: Market): [Market | undefined, Str] {
    // A known market spares the search. Otherwise a key with an underscore, "btc_usd", names both
    // the market and the price; failing that, the market comes from the two amounts and its id
    // serves as the key.
    if (market !== undefined) return [market, market.id];
    const pair = amountKeysOf(raw).findLast((key) => key.includes('_'));
    const own = pair === undefined ? this.getMarketFromTrade(raw) : this.safeMarket(pair, undefined, '_');
    return [own, pair ?? own?.id];
  }

  /** Reads a public trade, a fill of an order, or an own trade, which has an `id` and signed amounts. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    // The market has to be settled first, because the keys of amount, cost and price are built
    // from its currencies.
    const [own, priceKey] = this.marketAndPriceKey(this.recordOf(raw), market);
    // Reads the first key that has a value. Keys are undefined when no market was found, so those
    // are dropped before the lookup.
    const read = (...keys: Str[]) => this.safeStringN(raw, keys.filter(this.isString));
    const [baseKey, quoteKey] = [own?.baseId?.toLowerCase(), own?.quoteId?.toLowerCase()];
    const amount = read(own?.baseId, 'amount', baseKey);
    const isOwn = this.safeValue(raw, 'id') !== undefined;
    // An own trade with btc '-0.5', usd '10000' and btc_usd '20000' is a sale: amount 0.5, cost
    // 10000, price 20000. The sign is the only mark of the side, so it must be read before the
    // amount is made absolute.
    const ownSide = amount && (Precise.stringLt(amount, '0') ? 'sell' : 'buy');
    const fee = read('fee');
    return this.safeTrade(
      {
        id: read('id', 'tid'),
        order: read('order_id'),
        timestamp: this.parse8601(read('date', 'datetime')) ?? this.safeTimestamp2(raw, 'date', 'datetime'),
        symbol: own?.symbol,
        side: isOwn ? ownSide : this.safeString(tradeSides, read('type') ?? ''),
        price: read(priceKey, 'price', `${baseKey}_${quoteKey}`),
        amount: isOwn ? Precise.stringAbs(amount) : amount,
        cost: Precise.stringAbs(read(own?.quoteId, 'cost', quoteKey)),
        fee: fee && { cost: fee, currency: own?.quote },
        info: raw,
      },
      own,
    );
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Comes before the window is worked out, as each page calls for a window of its own.
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic(
        'fetchOHLCV',
        symbol,
        since,
        limit,
        timeframe,
        params,
        MOST_CANDLES,
      );
    }
    const market = this.market(symbol);
    // Of a start and an end only the end counts.
    const terms = {
      defaultLimit: MOST_CANDLES,
      inSeconds: true,
      roundsStartUp: !this.isOneOfPages(params),
      endsInLastCandle: true,
      cutsLongRange: true,
    };
    // `count` is the number of candles settled for this request, and it replaces `limit` both in
    // the request and in the final cut.
    const { start, end, count, until, query } = this.candleWindow(timeframe, since, limit, params, terms);
    // Without `since` no start is sent, only the caller's end, if there is one. With it both ends
    // go out, so the range is fixed. The step is in seconds: "1h" is sent as "3600".
    const request = {
      pair: market.id,
      step: this.translate(this.timeframes, timeframe),
      start: since === undefined ? undefined : start,
      end: since === undefined ? until : end,
      limit: count,
    };
    const response = await this.publicGetOhlcPair({ ...request, ...query });
    return this.parseOHLCVs(this.safeList(response.data, 'ohlc'), market, timeframe, since, count);
  }

  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    return [
      this.safeTimestamp(raw, 'timestamp'),
      this.safeNumber(raw, 'open'),
      this.safeNumber(raw, 'high'),
      this.safeNumber(raw, 'low'),
      this.safeNumber(raw, 'close'),
      this.safeNumber(raw, 'volume'),
    ];
  }

  override async fetchFundingRate(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetFundingRateMarketSymbol({ market_symbol: market.id, ...params });
    return this.parseFundingRate(this.recordOf(response), market);
  }

  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    return this.withDatetimes({
      symbol: this.safeSymbol(this.safeString(raw, 'market'), market),
      timestamp: this.safeTimestamp(raw, 'timestamp'),
      fundingRate: this.safeNumber(raw, 'funding_rate'),
      fundingTimestamp: this.safeTimestamp(raw, 'next_funding_time'),
      info: raw,
    });
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // A history belongs to one market, so a missing symbol is refused before pages or markets are
    // asked for.
    this.checkRequiredArgument('fetchFundingRateHistory', symbol, 'symbol');
    if (this.wantsPages('fetchFundingRateHistory', params)) {
      // The spacing of "8h" lets the pages be computed from times alone.
      return this.fetchPaginatedCallDeterministic(
        'fetchFundingRateHistory',
        symbol,
        since,
        limit,
        '8h',
        params,
      );
    }
    await this.loadMarkets();
    const market = this.market(symbol);
    // The exchange wants seconds where callers give milliseconds: 1700000000000 becomes
    // 1700000000. The factor 0.001 does the same for the end.
    const terms = { pair: market.id, since_timestamp: since && Math.round(since / 1000), limit };
    const [request, query] = this.handleUntilOption('until_timestamp', terms, params, 0.001);
    const response = await this.publicGetFundingRateHistoryPair({ ...request, ...query });
    return this.parseFundingRateHistories(response.funding_rate_history, market, since, limit);
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    // The symbol is taken from the market that was asked for; no id is read from the entry.
    return this.withDatetimes({
      symbol: this.safeSymbol(undefined, market),
      timestamp: this.safeTimestamp(raw, 'timestamp'),
      fundingRate: this.safeNumber(raw, 'funding_rate'),
      info: raw,
    });
  }
}
