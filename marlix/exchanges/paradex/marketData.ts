/*
 * Fetches and parses public market data: tickers, order books, trades, candles, open interest,
 * greeks and funding rates. Tickers, open interest and greeks come from the same summary endpoint
 * through `fetchSummaries` and differ only in the parser. Each fetch method gets its market or
 * symbols ready first, since requests use the exchange's ids while results carry unified symbols.
 * Trades and funding rates build their range with `historyRequest`, whereas candles work out start
 * and end themselves.
 */
import { BadRequest } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  FundingRateHistoryEntry,
  Greeks,
  Int,
  Market,
  OpenInterest,
  Str,
  Strings,
  Ticker,
  Trade,
} from '../../base/records.ts';
import { PAGE_SIZE } from './core.ts';
import { ParadexMarkets } from './markets.ts';

/**
 * Translates the `price` parameter of `fetchOHLCV`: candles of the index price are asked for as
 * `underlying`.
 */
const priceKinds = { index: 'underlying' };

/** Public data. One summary of a market holds its ticker, its open interest and its greeks. */
export class ParadexMarketData extends ParadexMarkets {
  private async fetchSummaries(marketId: string, params: Dict): Promise<Dict[]> {
    // The endpoint answers with a list even for one market, so single reads take their record out
    // of it with `recordOf`. The id `ALL` asks for every market.
    return this.resultsOf(await this.publicGetMarketsSummary({ market: marketId, ...params }));
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    return this.parseTicker(this.recordOf(await this.fetchSummaries(market.id, params)), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    // The markets are asked for together and the wanted symbols are picked out while parsing,
    // which costs one request however many are named.
    return this.parseTickers(await this.fetchSummaries('ALL', params), wanted);
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    const ticker = {
      timestamp: this.safeInteger(raw, 'created_at'),
      bid: this.safeString(raw, 'bid'),
      ask: this.safeString(raw, 'ask'),
      last: this.safeString(raw, 'last_traded_price'),
      percentage: Precise.stringMul(this.safeString(raw, 'price_change_rate_24h'), '100'),
      quoteVolume: this.safeString(raw, 'volume_24h'),
      markPrice: this.safeString(raw, 'mark_price'),
      info: raw,
    };
    // The record's own symbol decides the market; a list read through `ALL` passes none along.
    return this.safeTicker(ticker, this.safeMarket(this.safeString(raw, 'symbol'), market));
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetOrderbookMarket({ market: market.id, depth: limit, ...params });
    const book = this.parseOrderBook(response, market.symbol, this.safeInteger(response, 'last_updated_at'));
    // The exchange's sequence number becomes the `nonce`, by which states of the book can be put
    // in order.
    return { ...book, nonce: this.safeInteger(response, 'seq_no') };
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Must come before the single request: with paging, the whole job goes to the page reader,
    // which gets this method's name to read the pages with.
    if (this.wantsPages('fetchTrades', params))
      return this.fetchPagesByCursor('fetchTrades', symbol, since, limit, params, PAGE_SIZE);
    const request = this.historyRequest(market.id, since, limit, params);
    return this.parseTrades(this.resultsOf(await this.publicGetTrades(request)), market, since, limit);
  }

  override parseTrade(raw: Dict, market?: Market): Trade {
    const own = this.safeMarket(this.safeString(raw, 'market'), market);
    return this.safeTrade(
      {
        id: this.safeString(raw, 'id'),
        order: this.safeString(raw, 'order_id'),
        timestamp: this.safeInteger(raw, 'created_at'),
        symbol: own.symbol,
        side: this.safeStringLower(raw, 'side'),
        takerOrMaker: (this.safeStringLower(raw, 'liquidity') || 'taker') === 'taker' ? 'taker' : 'maker',
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'size'),
        fee: {
          cost: this.safeString(raw, 'fee'),
          currency: this.safeCurrencyCode(this.safeString(raw, 'fee_currency')),
        },
        info: raw,
      },
      own,
    );
  }

  /**
   * The endpoint takes a time range and no count, so a limit has to be turned into a range. With a
   * start and a limit the end is computed, with a start alone the range runs to `until` or now,
   * and without a start it is counted back from the end.
   */
  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // These three are taken out because the endpoint knows them under other names. What remains in
    // `query` is spread last and replaces a computed field of the same name.
    const [until, { price, ...query }] = this.handleParamInteger2(params, 'until', 'till');
    // A part of a history is chosen by its range alone.
    const most = this.isPartOfHistory(params) ? undefined : limit;
    // The span covers one candle more than the limit, less a millisecond to stay short of the next
    // opening. At `1m` and a limit of 10 it is 60 × 1000 × 11 − 1 = 659999 ms. The 100 matters
    // only without a start; otherwise a missing limit leaves the span unused.
    const span = this.parseTimeframe(timeframe) * 1000 * ((most ?? 100) + 1) - 1;
    const isCounted = since !== undefined && most !== undefined;
    const now = this.milliseconds();
    // The newest candles before an end that is still to come are the newest of all.
    const last = since === undefined ? Math.min(until ?? now, now) : (until ?? now);
    // An earlier `until` wins over the computed end; `Infinity` stands for none, so that the
    // minimum is then the computed end.
    const end = isCounted ? Math.min(since + span, until ?? Infinity) : last;
    const response = await this.publicGetMarketsKlines({
      resolution: this.translate(this.timeframes, timeframe),
      symbol: market.id,
      price_kind: this.translate(priceKinds, price),
      start_at: since ?? end - span,
      end_at: end,
      ...query,
    });
    return this.parseOHLCVs(this.safeList(response, 'results'), market, timeframe, since, most);
  }

  override async fetchOpenInterest(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Refused before anything is requested, as open interest exists for contracts only.
    if (!market.contract)
      throw new BadRequest(`${this.id} fetchOpenInterest() supports contract markets only`);
    return this.parseOpenInterest(this.recordOf(await this.fetchSummaries(market.id, params)), market);
  }

  override parseOpenInterest(raw: Dict, market?: Market): OpenInterest {
    return this.safeOpenInterest({
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      openInterestAmount: this.safeString(raw, 'open_interest'),
      timestamp: this.safeInteger(raw, 'created_at'),
      info: raw,
    });
  }

  override async fetchGreeks(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    return this.parseGreeks(this.recordOf(await this.fetchSummaries(market.id, params)), market);
  }

  override async fetchAllGreeks(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols, undefined, true, true, true);
    return this.parseAllGreeks(await this.fetchSummaries('ALL', params), wanted);
  }

  override parseGreeks(raw: Dict, market?: Market): Greeks & Dict {
    // The sensitivities lie in the nested `greeks`, while volatilities and prices stand beside it
    // in the summary. `option` tells `safeSymbol` which type of market the id belongs to.
    return this.withDatetimes({
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, undefined, 'option'),
      timestamp: this.safeInteger(raw, 'created_at'),
      delta: this.safeNumber(raw.greeks, 'delta'),
      gamma: this.safeNumber(raw.greeks, 'gamma'),
      vega: this.safeNumber(raw.greeks, 'vega'),
      rho: this.safeNumber(raw.greeks, 'rho'),
      vanna: this.safeNumber(raw.greeks, 'vanna'),
      volga: this.safeNumber(raw.greeks, 'volga'),
      bidImpliedVolatility: this.safeNumber(raw, 'bid_iv'),
      askImpliedVolatility: this.safeNumber(raw, 'ask_iv'),
      markImpliedVolatility: this.safeNumber(raw, 'mark_iv'),
      bidPrice: this.safeNumber(raw, 'bid'),
      askPrice: this.safeNumber(raw, 'ask'),
      markPrice: this.safeNumber(raw, 'mark_price'),
      lastPrice: this.safeNumber(raw, 'last_traded_price'),
      underlyingPrice: this.safeNumber(raw, 'underlying_price'),
      info: raw,
    });
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchFundingRateHistory', symbol);
    // Without a limit 1000 records are asked for, but the parser below still gets the caller's own
    // limit, so the default does not act as a cut there.
    const request = this.historyRequest(market.id, since, limit ?? 1000, params);
    return this.parseFundingRateHistories(
      this.resultsOf(await this.publicGetFundingData(request)),
      market,
      since,
      limit,
    );
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(undefined, market),
      fundingRate: this.safeNumber(raw, 'funding_rate'),
      timestamp: this.safeInteger(raw, 'created_at'),
    });
  }
}
