/*
 * Fetches the server's time and status, tickers, order books, trades and candles, and turns them
 * into common records. Pairs and swaps are served by separate APIs, so the methods that take a
 * symbol resolve its market first and branch on `market.swap`. The two APIs differ in field names,
 * in nesting and in the unit of time: pairs give seconds and swaps milliseconds. The parsers find
 * the market of an entry themselves where they can and choose fields and units by it. Candles need
 * the most care, since a range must not hold more of them than one request may return.
 */
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, OHLCV, Str, Strings, Trade } from '../../base/records.ts';
import { SWAP_LIMIT } from './core.ts';
import { DigifinexMarkets } from './markets.ts';

/** Open long, open short, close long, close short. */
export const swapSides = { '1': 'buy', '2': 'sell', '3': 'sell', '4': 'buy' };
const matchRoles = { '1': 'taker', '2': 'maker' };

/** The latest candles of a swap, and those of a range. */
const swapCandles = ['publicSwapGetPublicCandles', 'publicSwapGetPublicCandlesHistory'] as const;
/**
 * The most candles of a pair that one request is planned to cover; when paging, the page size is
 * one less.
 */
const MOST_CANDLES = 500;

/** Time, status, tickers, books, trades and candles. */
export class DigifinexMarketData extends DigifinexMarkets {
  /**
   * The server tells seconds, which safeTimestamp turns into milliseconds: 1700000000 becomes
   * 1700000000000.
   */
  override async fetchTime(params: Dict = {}) {
    return this.safeTimestamp(await this.publicSpotGetTime(params), 'server_time');
  }

  override async fetchStatus(params: Dict = {}) {
    const response: Dict = await this.publicSpotGetPing(params);
    // Only code 0 counts as working; an answer without a code is reported as maintenance too.
    const status = this.safeInteger(response, 'code') === 0 ? 'ok' : 'maintenance';
    return { status, updated: undefined, eta: undefined, url: undefined, info: response };
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (market.swap) {
      const response = await this.publicSwapGetPublicTicker({ instrument_id: market.id, ...params });
      return this.parseTicker(this.recordOf(response.data), market);
    }
    const response = await this.publicSpotGetTicker({ symbol: market.id, ...params });
    // The time stands beside the list of tickers and not in the entry, so it is copied in for
    // parseTicker to find.
    return this.parseTicker({ date: response.date, ...this.listOf(response, 'ticker')[0] }, market);
  }

  /** Of the pairs or of the swaps: the first symbol decides, or the parameter `type`. */
  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    const [type, query] = this.handleMarketTypeAndParams(
      'fetchTickers',
      this.getMarketFromSymbols(wanted),
      params,
    );
    const response =
      type === 'swap' ? await this.publicSwapGetPublicTickers(query) : await this.publicSpotGetTicker(query);
    // Pairs come under `ticker` and swaps under `data`. The outer `date` is merged into the
    // entries below because parseTicker needs it for pairs; for swaps it reads their own
    // `timestamp`.
    const entries = this.listOf(response, response.ticker ? 'ticker' : 'data');
    return this.parseTickers(
      entries.map((raw) => ({ date: response.date, ...raw })),
      wanted,
    );
  }

  override parseTicker(raw: Dict, market?: Market) {
    // An index price marks the entry of a swap. It tells safeMarket which kind of market to look
    // for, which matters in fetchTickers, where no market is passed along.
    const indexPrice = this.safeText(raw, 'index_price');
    const id = this.safeStringUpper2(raw, 'symbol', 'instrument_id');
    const own = this.safeMarket(id, market, undefined, indexPrice === undefined ? 'spot' : 'contract');
    // Prices and volumes stay text until safeTicker completes the record. For a swap, a
    // `price_change_percent` of "0.025" becomes 2.5 percent, while the `change` of a pair is taken
    // as it is.
    const ticker = {
      timestamp: own.swap ? this.safeInteger(raw, 'timestamp') : this.safeTimestamp(raw, 'date'),
      high: this.safeString2(raw, 'high', 'high_24h'),
      low: this.safeString2(raw, 'low', 'low_24h'),
      bid: this.safeString2(raw, 'buy', 'best_bid'),
      bidVolume: this.safeString(raw, 'best_bid_size'),
      ask: this.safeString2(raw, 'sell', 'best_ask'),
      askVolume: this.safeString(raw, 'best_ask_size'),
      open: this.safeString(raw, 'open_24h'),
      last: this.safeString(raw, 'last'),
      // A swap's change is a fraction.
      percentage:
        this.safeText(raw, 'change') ??
        Precise.stringMul(this.safeString(raw, 'price_change_percent'), '100'),
      baseVolume: this.safeString2(raw, 'vol', 'volume_24h'),
      // The exchange calls the quote currency "base" here.
      quoteVolume: this.safeString(raw, 'base_vol'),
      markPrice: this.safeString(raw, 'mark_price'),
      indexPrice,
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [type, query] = this.handleMarketTypeAndParams('fetchOrderBook', market, params);
    if (market.swap || type === 'swap') {
      const response = await this.publicSwapGetPublicDepth({ instrument_id: market.id, limit, ...query });
      // The book of a swap lies under `data` with its time in milliseconds; that of a pair is the
      // answer itself, with a time in seconds.
      const { data } = this.recordOf(response);
      return this.parseOrderBook(data, market.symbol, this.safeInteger(data, 'timestamp'));
    }
    const book = this.recordOf(await this.publicSpotGetOrderBook({ symbol: market.id, limit, ...query }));
    return this.parseOrderBook(book, market.symbol, this.safeTimestamp(book, 'date'));
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // For swaps the limit sent is capped, and an undefined limit stays undefined. The caller's own
    // limit is applied when the trades are parsed.
    const response = market.swap
      ? await this.publicSwapGetPublicTrades({
          instrument_id: market.id,
          limit: limit && Math.min(limit, SWAP_LIMIT),
          ...params,
        })
      : await this.publicSpotGetTrades({ symbol: market.id, limit, ...params });
    return this.parseTrades(this.listOf(response), market, since, limit);
  }

  override parseTrade(raw: Dict, market?: Market): Trade {
    const own = this.safeMarket(this.safeStringUpper2(raw, 'symbol', 'instrument_id'), market);
    const sideText = this.safeString2(raw, 'type', 'side');
    // Kept as text, so that a fee of "0" is still truthy below and is recorded; only a missing fee
    // yields none.
    const fee = this.safeText(raw, 'fee');
    // The side of a swap trade is looked up by number, first from `type` or `side`, then from
    // `direction`: "3", which closes a long, gives "sell". Text that is no key of the table, such
    // as "buy", is kept when `direction` yields nothing either. For a pair, one text holds both
    // side and order type.
    const terms = own.swap
      ? {
          timestamp: this.safeInteger(raw, 'trade_time'),
          type: this.safeString(raw, 'order_type') === '0' ? 'limit' : undefined,
          side:
            this.safeStringN(swapSides, [sideText ?? '', this.safeString(raw, 'direction', '')]) ?? sideText,
          takerOrMaker: this.safeString(matchRoles, this.safeString(raw, 'match_role', '')),
        }
      : {
          timestamp: this.safeTimestamp2(raw, 'date', 'timestamp'),
          ...this.sideAndTypeOf(sideText),
          takerOrMaker: this.isTrue(raw, 'is_maker') ? 'maker' : 'taker',
        };
    return this.safeTrade(
      {
        id: this.safeString2(raw, 'id', 'trade_id'),
        order: this.safeString(raw, 'order_id'),
        symbol: own.symbol,
        ...terms,
        price: this.safeString(raw, 'price'),
        amount: this.safeStringN(raw, ['amount', 'volume', 'size']),
        fee: fee && { cost: fee, currency: this.safeCurrencyCode(this.safeString(raw, 'fee_currency')) },
        info: raw,
      },
      own,
    );
  }

  /** On pairs "sell" is a limit order, and "sell_market" one at the market. */
  protected sideAndTypeOf(text: Str): { side: Str; type: Str } {
    // "buy_market" splits into "buy" and "market"; "sell" has no second part and gets "limit".
    // Without text there is no side, so the default for the type stays undefined as well.
    const [side, type = side && 'limit'] = text?.split('_') ?? [];
    return { side, type };
  }

  /** Of swaps only the latest are to be had. */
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
      // Pages of swaps use the history method, as only that one is sent a range; a `method` given
      // by the caller comes later in the spread and wins. A page of a pair is 499 candles, because
      // a range of 499 periods holds 500 with both ends counted.
      const [pageSize, query] = market.swap
        ? [SWAP_LIMIT, { method: swapCandles[1], ...params }]
        : [MOST_CANDLES - 1, params];
      return this.fetchPaginatedCallDeterministic(
        'fetchOHLCV',
        symbol,
        since,
        limit,
        timeframe,
        query,
        pageSize,
      );
    }
    if (market.swap) return this.fetchSwapCandles(market, timeframe, since, limit, params);
    const ownLimit = this.isOneOfPages(params) ? limit : this.limitOfCaller(params, limit);
    // With `since` but no limit a full 500 candles are planned; with neither, the count stays
    // open.
    const count = ownLimit ?? (since === undefined ? undefined : MOST_CANDLES);
    // From candle to candle, so many periods hold one more than the exchange gives: a second at one end is left out.
    const isFull = count !== undefined && count >= MOST_CANDLES;
    // 500 periods of one minute span 30000 seconds and, with both ends, hold 501 candles. Without
    // `since`, or with one that is not on a whole second, the start moves on by a second. With a
    // `since` on a whole second the candle that opens there must stay, so the end gives way
    // through `endsInLastCandle`.
    const beginsLater = isFull && (since === undefined || since % 1000 > 0);
    const terms = {
      defaultLimit: 200,
      maxLimit: MOST_CANDLES,
      inSeconds: true,
      endsInLastCandle: isFull && !beginsLater,
      cutsLongRange: true,
    };
    const { start, end, until, query } = this.candleWindow(timeframe, since, count, params, terms);
    // Without a limit, a `since` or an end time no range is sent, and the exchange chooses which
    // candles to give.
    const hasRange = count !== undefined || until !== undefined;
    const request = {
      symbol: market.id,
      period: this.translate(this.timeframes, timeframe),
      start_time: hasRange ? start + (beginsLater ? 1 : 0) : undefined,
      end_time: hasRange ? end : undefined,
    };
    const { data } = this.recordOf(await this.publicSpotGetKline({ ...request, ...query }));
    // The caller's `limit` is applied here, not `count`, which only served to plan the range.
    return this.parseOHLCVs(data, market, timeframe, since, limit);
  }

  private async fetchSwapCandles(market: Market, timeframe: string, since: Int, limit: Int, params: Dict) {
    const [method, rest] = this.handleMethodAndParams(params, 'fetchOHLCV', swapCandles);
    const count = limit && Math.min(limit, SWAP_LIMIT);
    const request = { instrument_id: market.id, granularity: timeframe, limit: count };
    const terms = { defaultLimit: SWAP_LIMIT };
    const { start, end, query } = this.candleWindow(timeframe, since, count, rest, terms);
    const range = { start_timestamp: start, end_timestamp: end };
    // Only the history request is sent the range; with the latest candles, `since` takes effect
    // when they are parsed.
    const response =
      method === swapCandles[0]
        ? await this.publicSwapGetPublicCandles({ ...request, ...rest })
        : await this.publicSwapGetPublicCandlesHistory({ ...request, ...range, ...query });
    const candles = this.safeList(this.recordOf(response).data, 'candles');
    return this.parseOHLCVs(candles, market, timeframe, since, limit);
  }

  /** A pair's row is time in seconds, volume, close, high, low, open. */
  override parseOHLCV(row: unknown[], market?: Market): OHLCV {
    // The places are listed in the order open, high, low, close, volume. The pair row [1700000000,
    // 12, 105, 110, 95, 100] becomes [1700000000000, 100, 110, 95, 105, 12]. Without a market the
    // row is read as that of a pair.
    const [time, places] = market?.swap
      ? [this.safeInteger(row, 0), [1, 2, 3, 4, 5]]
      : [this.safeTimestamp(row, 0), [5, 3, 4, 2, 1]];
    return [time, ...places.map((place) => this.safeNumber(row, place))] as OHLCV;
  }
}
