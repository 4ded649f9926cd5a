/*
 * Turns calls for tickers, books, trades and candles into public requests and reads the answers
 * into unified records. Each fetch method awaits `loadMarkets` first, because symbols and market
 * ids are resolved from what it loads. Trades and candles may go to a paging helper before a
 * request is built; otherwise `withEnd` or `candleWindow` sets the time range. The caller's own
 * parameters are spread last, so they replace a term of the same name.
 */
import type { Dict, Int, Market, Strings } from '../../base/records.ts';
import { BitvavoMarkets } from './markets.ts';

const MOST_CANDLES = 1440;

/** Prices, books, trades and candles. */
export class BitvavoMarketData extends BitvavoMarkets {
  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    return this.parseTicker(
      this.recordOf(await this.publicGetTicker24h({ market: market.id, ...params })),
      market,
    );
  }

  /**
   * The symbols are not sent: they only reach `parseTickers`, so the request is the same for one
   * symbol as for none.
   */
  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    return this.parseTickers(await this.publicGetTicker24h(params), symbols);
  }

  override parseTicker(raw: Dict, market?: Market) {
    const ticker = {
      symbol: this.safeSymbol(this.safeString(raw, 'market'), market, '-'),
      timestamp: this.safeInteger(raw, 'timestamp'),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      bid: this.safeString(raw, 'bid'),
      bidVolume: this.safeString(raw, 'bidSize'),
      ask: this.safeString(raw, 'ask'),
      askVolume: this.safeString(raw, 'askSize'),
      open: this.safeString(raw, 'open'),
      last: this.safeString(raw, 'last'),
      baseVolume: this.safeString(raw, 'volume'),
      quoteVolume: this.safeString(raw, 'volumeQuote'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetMarketBook({ market: market.id, depth: limit, ...params });
    // The nonce is set after the spread, so it stands even if the parsed book brings a field of
    // that name.
    return { ...this.parseOrderBook(response, market.symbol), nonce: this.safeInteger(response, 'nonce') };
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // This comes before the request is built, so the helper gets `since`, `limit` and `params` as
    // the caller gave them.
    if (this.wantsPages('fetchTrades', params)) {
      return this.fetchPaginatedCallDynamic('fetchTrades', symbol, since, limit, params);
    }
    const terms = { market: market.id, limit, start: since };
    const response = await this.publicGetMarketTrades(this.withEnd(terms, params));
    return this.parseTrades(response, market, since, limit);
  }

  /** The whole request: its terms, the parameter `until` under the exchange's name, and the other parameters. */
  protected withEnd(terms: Dict, params: Dict, key = 'end'): Dict {
    const [request, query] = this.handleUntilOption(key, terms, params);
    // What is left of the parameters comes last, so a raw parameter under the exchange's own name,
    // such as `end`, wins over the one made from `until`.
    return { ...request, ...query };
  }

  /** Reads a public trade, an own one or a fill of an order. */
  override parseTrade(raw: Dict, market?: Market) {
    // A missing flag stays undefined, so a trade that does not tell its side of the book is not
    // passed off as a maker trade.
    const isTaker = this.safeBool(raw, 'taker');
    // The fee is a string, so "0" is truthy and a zero fee is still reported with its currency;
    // only a missing or empty one gives no fee record.
    const fee = this.safeString(raw, 'fee');
    return this.safeTrade(
      {
        id: this.safeString2(raw, 'id', 'fillId'),
        order: this.safeString(raw, 'orderId'),
        timestamp: this.safeInteger(raw, 'timestamp'),
        symbol: this.safeSymbol(this.safeString(raw, 'market'), market, '-'),
        side: this.safeString(raw, 'side'),
        takerOrMaker: isTaker === undefined ? undefined : isTaker ? 'taker' : 'maker',
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'amount'),
        fee: fee && { cost: fee, currency: this.safeCurrencyCode(this.safeString(raw, 'feeCurrency')) },
        info: raw,
      },
      market,
    );
  }

  /**
   * Works without awaiting anything, so the markets must be loaded before it is called.
   */
  fetchOHLCVRequest(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}): Dict {
    const terms = { market: this.marketId(symbol), interval: this.translate(this.timeframes, timeframe) };
    // Without a start there is no window to compute: `limit` goes out as given, not held to
    // `MOST_CANDLES`, and `until` is handled by `withEnd`.
    if (since === undefined) return this.withEnd({ ...terms, limit }, params);
    // The default and the cap are the same 1440 candles; at '1m' that spans 1440 minutes, one day.
    const window = { defaultLimit: MOST_CANDLES, maxLimit: MOST_CANDLES, cutsLongRange: true };
    const { start, end, count, query } = this.candleWindow(timeframe, since, limit, params, window);
    return { ...terms, start, end, limit: count, ...query };
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Pages are sized by `MOST_CANDLES`, the same cap that a single request uses for its window.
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
    const response = await this.publicGetMarketCandles(
      this.fetchOHLCVRequest(symbol, timeframe, since, limit, params),
    );
    // Entries that are not arrays are dropped first, so `parseOHLCVs` gets only rows.
    return this.parseOHLCVs(this.itemsOf(response).filter(this.isArray), market, timeframe, since, limit);
  }
}
