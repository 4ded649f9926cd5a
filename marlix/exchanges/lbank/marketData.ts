/*
 * Fetches the exchange's clock, tickers, order books, trades, candles and funding rates, and maps
 * them to the base library's records. Where both spot and contract endpoints exist, the market
 * type from the parameters or the market itself decides between them. Apart from fetchTime, the
 * fetching methods load the markets first, since symbols and ids are matched through them. The
 * parsers try several field names in turn, so that one parser can read the replies of different
 * endpoints.
 */
import type { Dict, FundingRate, Int, Market, OHLCV, Strings, Ticker, Trade } from '../../base/records.ts';
import { LbankMarkets, linearSwaps } from './markets.ts';

/**
 * Both the size asked for when the caller gives no limit and the cap on a larger one.
 */
const MOST_TRADES = 600;
const MOST_CANDLES = 2000;

/** Time, tickers, books, trades, candles and funding rates. */
export class LbankMarketData extends LbankMarkets {
  override async fetchTime(params: Dict = {}) {
    const [type, query] = this.handleMarketTypeAndParams('fetchTime', undefined, params);
    const response =
      type === 'swap'
        ? await this.contractPublicGetCfdOpenApiV1PubGetTime(query)
        : await this.spotPublicGetTimestamp(query);
    return this.safeInteger(response, 'data');
  }

  override async fetchTicker(symbol: string, params: Dict = {}): Promise<Ticker> {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The request below is for spot only, so a swap is left to the base class.
    if (market.swap) return super.fetchTicker(symbol, params);
    const response = await this.spotPublicGetTicker24hr({ symbol: market.id, ...params });
    return this.parseTicker(this.recordOf(response.data), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The symbols help to choose between spot and swap, but are not sent: either request asks for
    // a whole list, and parseTickers gets `wanted` to pick from it.
    const wanted = this.marketSymbols(symbols);
    const [type, query] = this.handleMarketTypeAndParams(
      'fetchTickers',
      this.getMarketFromSymbols(wanted),
      params,
    );
    const response =
      type === 'swap'
        ? await this.contractPublicGetCfdOpenApiV1PubMarketData({ ...linearSwaps, ...query })
        : await this.spotPublicGetTicker24hr({ symbol: 'all', ...query });
    return this.parseTickers(this.safeRecords(response, 'data'), wanted);
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    // The market must be settled first, because it tells where the figures are: directly in a
    // contract's record, but under `ticker` in a spot one. The symbol and timestamp are read from
    // the outer record in both cases.
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    const figures = own.contract ? raw : raw.ticker;
    return this.safeTicker(
      {
        symbol: own.symbol,
        timestamp: this.safeInteger(raw, 'timestamp'),
        high: this.safeString2(figures, 'high', 'highestPrice'),
        low: this.safeString2(figures, 'low', 'lowestPrice'),
        open: this.safeString(figures, 'openPrice'),
        last: this.safeString2(figures, 'latest', 'lastPrice'),
        percentage: this.safeString(figures, 'change'),
        baseVolume: this.safeString2(figures, 'vol', 'volume'),
        quoteVolume: this.safeString(figures, 'turnover'),
        info: raw,
      },
      own,
    );
  }

  override async fetchOrderBook(symbol: string, limit: Int = 60, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [type, query] = this.handleMarketTypeAndParams('fetchOrderBook', market, params);
    const response =
      type === 'swap'
        ? await this.contractPublicGetCfdOpenApiV1PubMarketOrder({
            symbol: market.id,
            depth: limit,
            ...query,
          })
        : await this.spotPublicGetDepth({ symbol: market.id, size: limit, ...query });
    // A contract's levels are objects with named fields, while spot levels are pairs of price and
    // amount.
    const [priceKey, amountKey] = market.swap ? ['price', 'volume'] : [0, 1];
    // The book is stamped with the time of parsing, not with one from the reply.
    return this.parseOrderBook(
      response.data,
      market.symbol,
      this.milliseconds(),
      'bids',
      'asks',
      priceKey,
      amountKey,
    );
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const sources = ['spotPublicGetTrades', 'spotPublicGetSupplementTrades'] as const;
    const [method, query] = this.handleMethodAndParams(params, 'fetchTrades', sources, {
      otherwise: sources[0],
    });
    // No limit gives 600, a limit of 50 stays 50, and 1000 is cut to 600.
    const size = Math.min(limit ?? MOST_TRADES, MOST_TRADES);
    const response = await this[method]({ symbol: market.id, time: since, size, ...query });
    const trades = this.safeRecords(response, 'data');
    // While a whole history is being read, the newest time of the page is attached as its cursor.
    // This happens on the raw trades, before parseTrades applies `since` and `limit`, so it covers
    // the full page. A trade without a time counts as 0, which keeps the maximum a number.
    if (this.isPartOfHistory(params)) {
      const times = trades.map((raw) => this.safeInteger2(raw, 'date_ms', 'time', 0));
      this.withPageCursor(trades, 'newestTime', String(Math.max(...times)));
    }
    return this.parseTrades(trades, market, since, limit);
  }

  /** Reads public and own trades. Their type is the side, alone or as in "buy_market" and "sell_maker". */
  override parseTrade(raw: Dict, market?: Market): Trade {
    // "buy_market" gives a market buy as taker, "sell_maker" a limit sell as maker, and plain
    // "buy" a limit buy as taker. Without a type, the side is undefined, and so are the order type
    // and the taker or maker role.
    const [side, kind] = this.safeString2(raw, 'tradeType', 'type')?.split('_') ?? [];
    // The fee is in the currency received: the base for a buy, the quote for a sell. It is tested
    // as text, so "0" still counts as a fee.
    const fee = this.safeText(raw, 'tradeFee');
    return this.safeTrade(
      {
        id: this.safeStringN(raw, ['tid', 'id', 'txUuid']),
        order: this.safeString(raw, 'orderUuid'),
        timestamp: this.safeIntegerN(raw, ['date_ms', 'time', 'dealTime']),
        symbol: market?.symbol,
        side,
        type: side && (kind === 'market' ? 'market' : 'limit'),
        takerOrMaker: side && (kind === 'maker' ? 'maker' : 'taker'),
        price: this.safeString2(raw, 'price', 'dealPrice'),
        amount: this.safeStringN(raw, ['amount', 'qty', 'dealQuantity']),
        cost: this.safeString2(raw, 'quoteQty', 'dealVolumePrice'),
        fee: fee && {
          cost: fee,
          currency: side === 'buy' ? market?.base : market?.quote,
          rate: this.safeString(raw, 'tradeFeeRate'),
        },
        info: raw,
      },
      market,
    );
  }

  /**
   * Works out a window of candles, asks for slightly more than it holds, and trims the result.
   * When pages are wanted, the base class takes over, with 1999 candles as the most for one page.
   */
  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic(
        'fetchOHLCV',
        symbol,
        since,
        limit,
        timeframe,
        params,
        // In whole seconds, a page may begin with the candle before its range.
        MOST_CANDLES - 1,
      );
    }
    const market = this.market(symbol);
    const terms = { defaultLimit: 100, maxLimit: MOST_CANDLES };
    // `start` is in milliseconds and `count` in candles. Both are used twice: to build the request
    // and to trim its result.
    const { start, count, until, query } = this.candleWindow(timeframe, since, limit, params, terms);
    // Counted back from its end, the range would begin and end on a candle, and hold one too many.
    const isBeforeEnd = since === undefined && until !== undefined;
    // The request takes whole seconds, so a start of 60500 is sent as 60, which may let in a
    // candle from before the range. One candle more is therefore asked for, 101 for a count of
    // 100, but never more than 2000.
    const response = await this.spotPublicGetKline({
      symbol: market.id,
      type: this.translate(this.timeframes, timeframe),
      time: Math.trunc(start / 1000) + (isBeforeEnd ? 1 : 0),
      size: Math.min(count + 1, MOST_CANDLES),
      ...query,
    });
    const candles = this.parseOHLCVs(this.safeList(response, 'data'), market, timeframe, start, count);
    // `until` is inclusive: a candle that opens exactly then is kept.
    return candles.filter(([time]) => until === undefined || time! <= until);
  }

  /**
   * The first element is in seconds and becomes milliseconds. The others are already in the order
   * of the record: open, high, low, close, volume.
   */
  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    return [
      this.safeTimestamp(raw, 0),
      this.safeNumber(raw, 1),
      this.safeNumber(raw, 2),
      this.safeNumber(raw, 3),
      this.safeNumber(raw, 4),
      this.safeNumber(raw, 5),
    ];
  }

  /**
   * Uses the same request as the swap tickers, since its records carry the funding figures too. A
   * `productGroup` in the parameters replaces the linear one.
   */
  override async fetchFundingRates(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    const response = await this.contractPublicGetCfdOpenApiV1PubMarketData({ ...linearSwaps, ...params });
    return this.parseFundingRates(this.safeRecords(response, 'data'), wanted);
  }

  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    // The interval is cut to whole hours: 28800 seconds give "8h", and 5400 give "1h".
    const seconds = this.safeInteger(raw, 'positionFeeTime');
    return this.withDatetimes({
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      markPrice: this.safeNumber(raw, 'markedPrice'),
      indexPrice: this.safeNumber(raw, 'underlyingPrice'),
      fundingRate: this.safeNumber(raw, 'fundingRate'),
      fundingTimestamp: this.safeInteger(raw, 'nextFeeTime'),
      interval: seconds === undefined ? undefined : `${Math.trunc(seconds / 3600)}h`,
      info: raw,
    });
  }
}
