/*
 * Fetches tickers, trades, order books and candles from public endpoints and gives them unified
 * shapes. A call for one symbol knows its market beforehand and passes it to the parser; trades
 * and order books of several markets come keyed by market id, and the market is found from the
 * key. Markets are loaded first, since ids are needed for the request and again to read the
 * answer.
 */
import type {
  Dict,
  Int,
  Market,
  OHLCV,
  OrderBook,
  OrderBooks,
  Str,
  Strings,
  Trade,
} from '../../base/records.ts';
import { MOST_RECORDS } from './core.ts';
import { HitbtcMarkets } from './markets.ts';

/** By the parameter `price`. */
const candleSeries = {
  mark: 'publicGetPublicFuturesCandlesMarkPriceSymbol',
  index: 'publicGetPublicFuturesCandlesIndexPriceSymbol',
  premiumIndex: 'publicGetPublicFuturesCandlesPremiumIndexSymbol',
} as const;

/** Prices, trades, order books and candles. */
export class HitbtcMarketData extends HitbtcMarkets {
  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    return this.parseTicker(await this.publicGetPublicTickerSymbol({ symbol: market.id, ...params }), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.publicGetPublicTicker({ symbols: this.joinedIds(symbols), ...params });
    return this.parseTickers(response, symbols);
  }

  /**
   * Prices and volumes are handed to safeTicker as strings, so no digits are lost to floating
   * point on the way there.
   */
  override parseTicker(raw: Dict, market?: Market) {
    const ticker = {
      timestamp: this.parse8601(raw.timestamp),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      bid: this.safeString(raw, 'bid'),
      ask: this.safeString(raw, 'ask'),
      open: this.safeString(raw, 'open'),
      last: this.safeString(raw, 'last'),
      baseVolume: this.safeString(raw, 'volume'),
      quoteVolume: this.safeString(raw, 'volume_quote'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  /** Without a symbol: the trades of all markets. */
  override async fetchTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [range, query] = this.handleUntilOption('till', { from: since, limit }, params);
    const request = { symbol: market?.id, ...range, ...query };
    // The answer for one market is a plain list; the one below, for several, is keyed by market
    // id.
    if (market) return this.parseTrades(await this.publicGetPublicTradesSymbol(request), market);
    const response = await this.publicGetPublicTrades(request);
    const trades = this.entriesOf(response).flatMap(([id, list]) =>
      this.parseTrades(list, this.safeMarket(id)),
    );
    // Flattening leaves the trades grouped by market. Times 10 and 30 of one market and 20 of
    // another come out as 10, 20, 30.
    return this.sortBy(trades, 'timestamp');
  }

  /**
   * Two spellings of the amount and of the client's order id are read, so one parser serves
   * records of either form. A record without `taker` counts as a taker's trade. Without a fee the
   * field stays empty instead of holding a currency with no cost; the currency comes from the
   * market, as the record's own fee is a bare number.
   */
  override parseTrade(raw: Dict, given?: Market): Trade {
    const market = this.safeMarket(this.safeString(raw, 'symbol'), given);
    const fee = this.safeText(raw, 'fee');
    return this.safeTrade(
      {
        id: this.safeString(raw, 'id'),
        order: this.safeString2(raw, 'clientOrderId', 'client_order_id'),
        timestamp: this.parse8601(raw.timestamp),
        symbol: market.symbol,
        side: this.safeString(raw, 'side'),
        takerOrMaker: this.safeBool(raw, 'taker', true) ? 'taker' : 'maker',
        price: this.safeString(raw, 'price'),
        amount: this.safeString2(raw, 'quantity', 'qty'),
        fee: fee && {
          cost: fee,
          currency: this.safeCurrencyCode(this.safeString(market.info, 'fee_currency')),
        },
        info: raw,
      },
      market,
    );
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetPublicOrderbookSymbol({
      symbol: market.id,
      depth: limit,
      ...params,
    });
    return this.parseBook(response, market.symbol);
  }

  override async fetchOrderBooks(symbols?: Strings, limit?: Int, params: Dict = {}): Promise<OrderBooks> {
    await this.loadMarkets();
    const response = await this.publicGetPublicOrderbook({
      symbols: this.joinedIds(symbols),
      depth: limit,
      ...params,
    });
    // The id is turned into a symbol before parsing, because the books are then indexed by that
    // field.
    const books = this.entriesOf(response).map(([id, raw]) => this.parseBook(raw, this.safeSymbol(id)));
    return this.indexBy(books, 'symbol');
  }

  /**
   * The sides are named 'bid' and 'ask' in the raw book, so both keys are passed on explicitly.
   */
  private parseBook(raw: Dict, symbol: string): OrderBook {
    return this.parseOrderBook(raw, symbol, this.parse8601(raw.timestamp), 'bid', 'ask');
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
    if (this.wantsPages('fetchOHLCV', params)) {
      // The timeframe sets how much time a page covers: 1000 candles of '1m' span 16 hours and 40
      // minutes.
      return this.fetchPaginatedCallDeterministic(
        'fetchOHLCV',
        symbol,
        since,
        limit,
        timeframe,
        params,
        MOST_RECORDS,
      );
    }
    // `price` only selects the endpoint, so it is taken out and not sent.
    const { price, ...others } = params;
    // The period is the exchange's word from `timeframes`: '1h' becomes 'H1' and '1w' becomes
    // 'D7'.
    const terms = {
      symbol: market.id,
      period: this.translate(this.timeframes, timeframe),
      from: this.iso8601(since),
      limit,
    };
    const [request, query] = this.handleUntilOption('till', terms, others);
    // A missing or unknown `price` is no own key of the table and leads to the ordinary candles.
    const method = Object.hasOwn(candleSeries, price)
      ? candleSeries[price as keyof typeof candleSeries]
      : 'publicGetPublicCandlesSymbol';
    return this.parseOHLCVs(await this[method]({ ...request, ...query }), market, timeframe, since, limit);
  }

  /**
   * The positions are fixed: time, open, high, low, close, volume. The exchange calls the high
   * `max` and the low `min`.
   */
  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    return [
      this.parse8601(raw.timestamp),
      this.safeNumber(raw, 'open'),
      this.safeNumber(raw, 'max'),
      this.safeNumber(raw, 'min'),
      this.safeNumber(raw, 'close'),
      this.safeNumber(raw, 'volume'),
    ];
  }
}
