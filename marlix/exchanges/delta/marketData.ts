/*
 * Fetches and parses the public data: server time and status, tickers, order books, trades and
 * candles. Methods that take a symbol load the markets, send the market's id and pass the
 * unwrapped answer to a parser. fetchRawTicker() is shared with the derivatives class, which reads
 * other fields of the same record. Most times arrive in microseconds and go through timeOf(), but
 * candles count in seconds.
 */
import type { Dict, Int, Market, OHLCV, Str, Strings, Trade } from '../../base/records.ts';
import { DeltaMarkets } from './markets.ts';

/** A trade's side is that of its taker. */
const sidesBySellerRole = { taker: 'sell', maker: 'buy' };

/** Time, status, tickers, books, trades and candles. */
export class DeltaMarketData extends DeltaMarkets {
  override async fetchTime(params: Dict = {}) {
    return this.timeOf(this.resultOf(await this.publicGetSettings(params)), 'server_time');
  }

  override async fetchStatus(params: Dict = {}) {
    // The whole answer is kept because it becomes `info`, while the fields are read from its
    // `result`.
    const response: Dict = await this.publicGetSettings(params);
    const raw = this.resultOf(response);
    // The flag is compared as text, so anything but 'true', a missing flag too, reads as 'ok'.
    // Without a server time the local clock dates the status.
    return {
      status: this.safeString(raw, 'under_maintenance') === 'true' ? 'maintenance' : 'ok',
      updated: this.timeOf(raw, 'server_time') ?? this.milliseconds(),
      eta: undefined,
      url: undefined,
      info: response,
    };
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    return this.parseTicker(await this.fetchRawTicker(market, params), market);
  }

  /** It also tells the funding rate, the open interest and the greeks. */
  protected async fetchRawTicker(market: Market, params: Dict): Promise<Dict> {
    // A `symbol` in the params would override the market's id, since they are spread last.
    return this.resultOf(await this.publicGetTickersSymbol({ symbol: market.id, ...params }));
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    return this.parseTickers(this.resultsOf(await this.publicGetTickers(params)), wanted);
  }

  override parseTicker(raw: Dict, market?: Market) {
    // Best prices and their sizes come from the nested `quotes`, the rest from the ticker itself.
    // Figures stay strings, so safeTicker() gets them without rounding.
    const ticker = {
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      timestamp: this.timeOf(raw),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      bid: this.safeString(raw.quotes, 'best_bid'),
      bidVolume: this.safeString(raw.quotes, 'bid_size'),
      ask: this.safeString(raw.quotes, 'best_ask'),
      askVolume: this.safeString(raw.quotes, 'ask_size'),
      open: this.safeString(raw, 'open'),
      close: this.safeString(raw, 'close'),
      baseVolume: this.safeString(raw, 'volume'),
      quoteVolume: this.safeString(raw, 'turnover'),
      markPrice: this.safeString(raw, 'mark_price'),
      indexPrice: this.safeString(raw, 'spot_price'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetL2orderbookSymbol({ symbol: market.id, depth: limit, ...params });
    // The book calls its sides `buy` and `sell`, and its levels are records with `price` and
    // `size` rather than pairs, so the names are given. No time is passed on, hence the undefined.
    return this.parseOrderBook(
      this.resultOf(response),
      market.symbol,
      undefined,
      'buy',
      'sell',
      'price',
      'size',
    );
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetTradesSymbol({ symbol: market.id, ...params });
    // The request carries neither `since` nor `limit`; both are applied to the parsed trades.
    return this.parseTrades(this.resultsOf(response), market, since, limit);
  }

  /**
   * Takes public trades as well as the account's own fills, which differ in fields. That is why
   * market, time, side and settle currency each have a second source.
   */
  override parseTrade(raw: Dict, market?: Market): Trade {
    const marketId = this.safeString(raw.product, 'symbol') ?? this.safeString(raw, 'product_symbol');
    const own = this.safeNamedMarket(marketId, market);
    const settleId = this.safeString(raw, 'settling_asset_symbol');
    // The nested product is asked first, then the flat `settling_asset_symbol`. The result names
    // the currency of the fee, which is set only if there is a commission.
    const settle = this.settleCodeOf(raw.product) ?? this.safeCurrencyCode(settleId);
    const commission = this.safeText(raw, 'commission');
    // A public trade has no side of its own, so the seller's role gives it: a seller who is the
    // taker makes it 'sell', and a seller who is the maker means that the taker bought, so 'buy'.
    // An order type like 'limit_order' is cut to 'limit'.
    return this.safeTrade(
      {
        id: this.safeString(raw, 'id'),
        order: this.safeString(raw, 'order_id'),
        timestamp: this.timeOf(raw) ?? this.parse8601(raw.created_at),
        symbol: own.symbol,
        type: this.safeString(raw.meta_data, 'order_type')?.replace('_order', ''),
        side: this.safeText(raw, 'side') ?? this.safeString(sidesBySellerRole, raw.seller_role),
        takerOrMaker: this.safeString(raw, 'role'),
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'size'),
        fee: commission && { cost: commission, currency: settle },
        info: raw,
      },
      own,
    );
  }

  /**
   * Accepts an unknown value because some records carry no product.
   */
  protected settleCodeOf(product: unknown): Str {
    return this.safeCurrencyCode(this.safeString(this.safeDict(product, 'settling_asset'), 'symbol'));
  }

  override async fetchOHLCV(
    symbol: string,
    timeframe = '1m',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<OHLCV[]> {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Paging hands the whole job to the base helper, which works through windows of 2000 candles.
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic(
        'fetchOHLCV',
        symbol,
        since,
        limit,
        timeframe,
        params,
        2000,
      );
    }
    // `price` only selects the series below, so it is taken out and not sent.
    const { price, ...rest } = params;
    const terms = { defaultLimit: 2000, inSeconds: true };
    // A limit of 0 counts as none and falls back to 2000. The window's bounds come out in seconds,
    // as the endpoint expects.
    const { start, end, count, query } = this.candleWindow(timeframe, since, limit || undefined, rest, terms);
    const indexId = this.safeString(this.safeDict(market.info, 'spot_index'), 'symbol');
    // For a market with the id BTCUSDT, 'mark' asks for MARK:BTCUSDT, 'index' for the symbol of
    // the spot index in the raw product, and anything else for BTCUSDT.
    const request = {
      resolution: this.translate(this.timeframes, timeframe),
      start,
      end,
      symbol: price === 'index' ? indexId : price === 'mark' ? `MARK:${market.id}` : market.id,
    };
    const response = await this.publicGetHistoryCandles({ ...request, ...query });
    // Cuts to `count`, the number settled with the window, and not to the caller's `limit`, which
    // may be missing.
    return this.parseOHLCVs(this.resultsOf(response), market, timeframe, since, count);
  }

  /**
   * The order of the items is fixed: time, open, high, low, close, volume. `time` is in seconds,
   * so safeTimestamp() is used and not timeOf().
   */
  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    return [
      this.safeTimestamp(raw, 'time'),
      this.safeNumber(raw, 'open'),
      this.safeNumber(raw, 'high'),
      this.safeNumber(raw, 'low'),
      this.safeNumber(raw, 'close'),
      this.safeNumber(raw, 'volume'),
    ];
  }
}
