/*
 * Fetches public market data and turns it into unified books, candles, tickers and trades. Each
 * fetch method loads the markets, resolves symbols to the exchange's ids, sends one request and
 * hands the raw records to a parser. Candles can also be collected over several pages. The ticker
 * and trade parsers resolve the market from the record itself, with the passed market as a help,
 * and the trade parser also serves the user's own trades in the classes built on this one.
 */
import type { Dict, Int, Market, OHLCV, Str, Strings, Trade } from '../../base/records.ts';
import { DeepcoinMarkets } from './markets.ts';

/**
 * Serves both as the page size of paged calls and as the default length of a single window; the
 * two should stay equal, or pages and windows would no longer match.
 */
const MOST_CANDLES = 300;

const liquidityRoles = { T: 'taker', M: 'maker' };

/** Books, candles, tickers and trades. */
export class DeepcoinMarketData extends DeepcoinMarkets {
  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Asks for 400 levels if no limit is given. A `sz` in `params` overrides both, as it is spread
    // last.
    const response = await this.publicGetDeepcoinMarketBooks({
      instId: market.id,
      sz: limit ?? 400,
      ...params,
    });
    return this.parseOrderBook(response.data, market.symbol);
  }

  /** The exchange gives the newest candles before an end, which follows from `since`. */
  override async fetchOHLCV(
    symbol: string,
    timeframe = '1m',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<OHLCV[]> {
    await this.loadMarkets();
    // Paging comes first because each page is a separate call with its own window; the window
    // below is for a single request only.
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
    // `price` chooses the endpoint and is no field of the exchange, so it is left out of the
    // request below.
    const { price } = params;
    const terms = { defaultLimit: MOST_CANDLES, stopsAtNow: true, cutsLongRange: true };
    const { end, count, until, query } = this.candleWindow(timeframe, since, limit, params, terms);
    // Without `since`, the caller's own limit and end are sent, and either may be undefined. With
    // `since`, the end and the count worked out by `candleWindow` are sent instead, because the
    // request carries no start: the exchange counts back from `after`.
    const range = since === undefined ? { limit, after: until } : { limit: count, after: end };
    const request = {
      instId: market.id,
      bar: this.translate(this.timeframes, timeframe),
      ...range,
      ...this.omit(query, 'price', 'calculateUntil'),
    };
    let response;
    // Any other value of `price`, and none at all, gives the ordinary candles. The three endpoints
    // take the same request.
    if (price === 'mark') response = await this.publicGetDeepcoinMarketMarkPriceCandles(request);
    else if (price === 'index') response = await this.publicGetDeepcoinMarketIndexCandles(request);
    else response = await this.publicGetDeepcoinMarketCandles(request);
    // `since` and `limit` are applied once more to the answer, as the exchange was only told an
    // end and a count.
    return this.parseOHLCVs(this.safeList(response, 'data'), market, timeframe, since, limit);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    // One request covers one instrument type, which is derived from the wanted symbols or the
    // parameters. The symbols themselves are not sent; `parseTickers` uses them to pick from the
    // answer.
    const [instType, query] = this.instrumentTypeAndParams(
      'fetchTickers',
      this.getMarketFromSymbols(wanted),
      params,
    );
    const response = await this.publicGetDeepcoinMarketTickers({ instType, ...query });
    return this.parseTickers(this.safeRecords(response, 'data'), wanted);
  }

  override parseTicker(raw: Dict, market?: Market) {
    const own = this.safeMarket(this.safeString(raw, 'instId'), market, '-');
    // On inverse markets the two volume fields change places. With `vol24h` "5000" and `volCcy24h`
    // "2", an inverse swap has base volume 2 and quote volume 5000, and any other market the
    // reverse.
    const ticker = {
      timestamp: this.safeInteger(raw, 'ts'),
      last: this.safeString(raw, 'last'),
      open: this.safeString(raw, 'open24h'),
      high: this.safeString(raw, 'high24h'),
      low: this.safeString(raw, 'low24h'),
      bid: this.safeString(raw, 'bidPx'),
      bidVolume: this.safeString(raw, 'bidSz'),
      ask: this.safeString(raw, 'askPx'),
      askVolume: this.safeString(raw, 'askSz'),
      baseVolume: this.safeString(raw, own.inverse ? 'volCcy24h' : 'vol24h'),
      quoteVolume: this.safeString(raw, own.inverse ? 'vol24h' : 'volCcy24h'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  /**
   * `since` is not sent, so it can only narrow the trades that the exchange returned and cannot
   * reach further back.
   */
  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = {
      instId: market.id,
      productGroup: this.getProductGroupFromMarket(market),
      limit,
    };
    const response = await this.publicGetDeepcoinMarketTrades({ ...request, ...params });
    return this.parseTrades(this.safeRecords(response, 'data'), market, since, limit);
  }

  /**
   * Reads two shapes of record: price and size are taken from `fillPx` and `fillSz` if present,
   * otherwise from `px` and `sz`.
   */
  override parseTrade(raw: Dict, market?: Market): Trade {
    const own = this.safeMarket(this.safeString(raw, 'instId'), market);
    // A record without a fee gives an undefined fee, not a fee of zero, so that unknown costs are
    // not taken for none.
    const fee = this.safeText(raw, 'fee');
    return this.safeTrade(
      {
        id: this.safeString(raw, 'tradeId'),
        order: this.safeString(raw, 'ordId'),
        timestamp: this.safeInteger(raw, 'ts'),
        symbol: own.symbol,
        side: this.safeString(raw, 'side'),
        takerOrMaker: this.parseTakerOrMaker(this.safeString(raw, 'execType')),
        price: this.safeString2(raw, 'fillPx', 'px'),
        amount: this.safeString2(raw, 'fillSz', 'sz'),
        fee: fee && { cost: fee, currency: this.safeCurrencyCode(this.safeString(raw, 'feeCcy')) },
        info: raw,
      },
      own,
    );
  }

  parseTakerOrMaker(execType: Str): Str {
    return this.translate(liquidityRoles, execType);
  }
}
