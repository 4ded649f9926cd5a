/*
 * Reads the exchange's time, tickers, order books, trades and candles through public endpoints.
 * Apart from the time, each call loads the markets first, since symbols must become the exchange's
 * ids, and then hands the answer to a parser. Answers are wrapped, some of them twice, so the
 * outer layer is taken off before parsing. Candles can also be collected over several requests.
 */
import type { Dict, Int, Market, OHLCV, Strings, Ticker, Trade } from '../../base/records.ts';
import { AscendexMarkets } from './markets.ts';

/** The time, tickers, books, trades and candles. */
export class AscendexMarketData extends AscendexMarkets {
  override async fetchTime(params: Dict = {}) {
    const response = await this.v1PublicGetExchangeInfo({ requestTime: this.milliseconds(), ...params });
    // The time returned is when the exchange received the request, not when it answered.
    return this.safeInteger(this.dataOf(response), 'requestReceiveAt');
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.v1PublicGetTicker({ symbol: market.id, ...params });
    return this.parseTicker(this.recordOf(this.dataOf(response)), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The symbols help to decide the market type, which selects the endpoint: spot has one, and
    // other types go to that of futures. One call therefore covers one kind of market.
    const [type, query] = this.handleMarketTypeAndParams(
      'fetchTickers',
      this.getMarketFromSymbols(symbols),
      params,
    );
    // An empty list would join to an empty text; `||` turns that into undefined, as if no symbols
    // were given.
    const request = { symbol: this.marketIds(symbols)?.join(',') || undefined, ...query };
    const data = this.dataOf(
      await this[type === 'spot' ? 'v1PublicGetTicker' : 'v2PublicGetFuturesTicker'](request),
    );
    // The ticker of a single symbol comes without a list.
    return this.parseTickers(this.isDictionary(data) ? [data] : data, symbols);
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    // The "/" is passed only for spot tickers, whose ids are split at it into base and quote. Bid
    // and ask are pairs of price and volume, and the base volume is named `volume` or `baseVol`.
    const ticker = {
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, raw.type === 'spot' ? '/' : undefined),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      open: this.safeString(raw, 'open'),
      close: this.safeString(raw, 'close'),
      bid: this.safeString(raw.bid, 0),
      bidVolume: this.safeString(raw.bid, 1),
      ask: this.safeString(raw.ask, 0),
      askVolume: this.safeString(raw.ask, 1),
      baseVolume: this.safeString2(raw, 'volume', 'baseVol'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  /** The exchange has one depth: `limit` has no effect. */
  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The book lies one level deeper than usual, in `data` within the answer's `data`.
    const raw = this.safeDict(
      this.dataOf(await this.v1PublicGetDepth({ symbol: market.id, ...params })),
      'data',
    );
    const book = this.parseOrderBook(raw, market.symbol, this.safeInteger(raw, 'ts'));
    // The exchange's sequence number is set after the spread, so it replaces any nonce from the
    // parser.
    return { ...book, nonce: this.safeInteger(raw, 'seqnum') };
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // `since` is not sent, so it can only cut the trades that the exchange returns, at most `n` of
    // them when a limit is given.
    const response = await this.v1PublicGetTrades({ symbol: market.id, n: limit, ...params });
    return this.parseTrades(this.safeList(this.dataOf(response), 'data'), market, since, limit);
  }

  /** `bm` tells that the buyer was the maker, so that the taker sold. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    // The symbol comes from the market alone, so a caller without one gets a trade without a
    // symbol. A record that lacks `bm` counts as a buy.
    const trade = {
      id: undefined,
      timestamp: this.safeInteger(raw, 'ts'),
      symbol: market?.symbol,
      side: raw.bm === true ? 'sell' : 'buy',
      price: this.safeString2(raw, 'price', 'p'),
      amount: this.safeString(raw, 'q'),
      info: raw,
    };
    return this.safeTrade(trade, market);
  }

  /** Reads `params.until`. A window holds 500 candles at most, or the option `fetchOHLCV.limit`. */
  override async fetchOHLCV(
    symbol: string,
    timeframe = '1m',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<OHLCV[]> {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The same number bounds a single window and the size of each page, so changing the option
    // alters both.
    const most = this.safeInteger(this.options.fetchOHLCV, 'limit', 500);
    // Paging is settled before the window is computed, because each page becomes a window of its
    // own.
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic(
        'fetchOHLCV',
        symbol,
        since,
        limit,
        timeframe,
        params,
        most,
      );
    }
    const terms = { defaultLimit: most, maxLimit: most, cutsLongRange: true };
    const { start, end, count, until, query } = this.candleWindow(timeframe, since, limit, params, terms);
    // Either bound calls for a window with both ends. With a limit of 100 and no bounds, only `n`
    // = 100 is sent and the exchange picks the newest.
    const hasWindow = since !== undefined || until !== undefined;
    const response = await this.v1PublicGetBarhist({
      symbol: market.id,
      interval: this.translate(this.timeframes, timeframe),
      ...(hasWindow ? { from: start, to: end + 1 } : { n: limit }),
      ...query,
    });
    // The newest are counted after those beyond `until` are gone.
    const wanted = since === undefined ? undefined : count;
    return this.parseOHLCVs(this.dataOf(response), market, timeframe, since, wanted);
  }

  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    // The values lie under `data` in each record. Their order is fixed, as readers go by position:
    // time, open, high, low, close, volume.
    return [
      this.safeInteger(raw.data, 'ts'),
      this.safeNumber(raw.data, 'o'),
      this.safeNumber(raw.data, 'h'),
      this.safeNumber(raw.data, 'l'),
      this.safeNumber(raw.data, 'c'),
      this.safeNumber(raw.data, 'v'),
    ];
  }
}
