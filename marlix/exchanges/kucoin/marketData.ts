import { BadRequest, ExchangeError } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, OHLCV, OrderBook, Strings, Ticker } from '../../base/records.ts';
import { isSpotType } from './core.ts';
import { KucoinMarkets } from './markets.ts';

type CandleArguments = [symbol: string, timeframe?: string, since?: Int, limit?: Int, params?: Dict];
type AskForCandles = (
  market: Market,
  timeframe: string,
  start: Int,
  end: number,
  query: Dict,
) => Promise<Dict>;

/** Tickers, candles and order books. */
export class KucoinMarketData extends KucoinMarkets {
  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols, undefined, true, true);
    const [isUta, afterUta] = this.handleOptionAndParams(params, 'fetchTickers', 'uta', false);
    const market = this.getMarketFromSymbols(wanted);
    const [type, query] = this.handleMarketTypeAndParams('fetchTickers', market, afterUta);
    let response: Dict;
    if (isUta || this.safeString(query, 'tradeType') !== undefined) {
      response = await this.utaGetMarketTicker({ tradeType: this.typeToTradeType(type), ...query });
    } else if (isSpotType(type)) {
      response = await this.publicGetMarketAllTickers(query);
    } else {
      return this.fetchContractTickers(wanted, query);
    }
    const time = this.timeOf(response.data, 'time', 'ts');
    const rows: Dict[] = this.safeList2(response.data, 'ticker', 'list', []);
    const tickers = rows.map((row) => this.parseSpotOrUtaTicker({ ...row, time }));
    return this.filterByArrayTickers(tickers, 'symbol', wanted);
  }

  override async fetchContractTickers(symbols?: Strings, params: Dict = {}) {
    const [method, query] = this.handleMethodAndParams(
      params,
      'fetchTickers',
      ['futuresPublicGetContractsActive', 'futuresPublicGetAllTickers'],
      { otherwise: 'futuresPublicGetContractsActive' },
    );
    const response = await this[method](query);
    return this.parseTickers(response.data, symbols);
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [isUta, afterUta] = this.handleOptionAndParams(params, 'fetchTicker', 'uta', false);
    const [type, query] = this.handleMarketTypeAndParams('fetchTicker', market, afterUta);
    const request = { symbol: market.id, ...query };
    if (isUta) {
      const response = await this.utaGetMarketTicker({ tradeType: this.typeToTradeType(type), ...request });
      return this.parseSpotOrUtaTicker(this.rowsOf(response)[0], market);
    }
    if (market.contract) {
      return this.parseTicker((await this.futuresPublicGetTicker(request)).data, market);
    }
    return this.parseSpotOrUtaTicker((await this.publicGetMarketStats(request)).data, market);
  }

  override async fetchMarkPrice(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { symbol: market.id, ...params };
    if (market.contract) {
      return this.parseTicker((await this.futuresPublicGetMarkPriceSymbolCurrent(request)).data, market);
    }
    return this.parseSpotOrUtaTicker((await this.publicGetMarkPriceSymbolCurrent(request)).data, market);
  }

  override async fetchMarkPrices(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const { data } = await this.publicGetMarkPriceAllSymbols(params);
    return this.parseTickers(data, symbols);
  }

  parseSpotOrUtaTicker(raw: Dict | undefined, market?: Market): Ticker {
    const ticker = {
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, '-'),
      timestamp: this.timeOf(raw, 'time', 'datetime', 'timePoint'),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      bid: this.safeStringN(raw, ['buy', 'bestBid', 'bestBidPrice']),
      bidVolume: this.safeString(raw, 'bestBidSize'),
      ask: this.safeStringN(raw, ['sell', 'bestAsk', 'bestAskPrice']),
      askVolume: this.safeString(raw, 'bestAskSize'),
      open: this.safeString(raw, 'open'),
      last: this.safeStringN(raw, ['price', 'last', 'lastTradedPrice', 'lastPrice']),
      change: this.safeString(raw, 'changePrice'),
      percentage: Precise.stringMul(this.safeString(raw, 'changeRate'), '100'),
      average: this.safeString(raw, 'averagePrice'),
      baseVolume: this.safeString2(raw, 'vol', 'baseVolume'),
      quoteVolume: this.safeString2(raw, 'volValue', 'quoteVolume'),
      markPrice: this.safeString(raw, 'value'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  parseContractTicker(raw: Dict, market?: Market): Ticker {
    const ticker = {
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, '-'),
      timestamp: this.timeOf(raw, 'ts', 'timePoint'),
      high: this.safeString(raw, 'highPrice'),
      low: this.safeString(raw, 'lowPrice'),
      bid: this.safeString(raw, 'bestBidPrice'),
      bidVolume: this.safeString(raw, 'bestBidSize'),
      ask: this.safeString(raw, 'bestAskPrice'),
      askVolume: this.safeString(raw, 'bestAskSize'),
      last: this.safeString2(raw, 'price', 'lastTradePrice'),
      // The percentage follows from the change.
      change: this.safeString(raw, 'priceChg'),
      baseVolume: this.safeString(raw, 'volumeOf24h'),
      quoteVolume: this.safeString(raw, 'turnoverOf24h'),
      markPrice: this.safeString2(raw, 'markPrice', 'value'),
      indexPrice: this.safeString(raw, 'indexPrice'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    return this.parseContractTicker(raw, market);
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const [isUta, query] = this.handleOptionAndParams(params, 'fetchOHLCV', 'uta', false);
    if (isUta) return this.fetchUTAOHLCV(symbol, timeframe, since, limit, query);
    return this.market(symbol).contract
      ? this.fetchContractOHLCV(symbol, timeframe, since, limit, query)
      : this.fetchSpotOHLCV(symbol, timeframe, since, limit, query);
  }

  override async fetchSpotOHLCV(...wanted: CandleArguments) {
    return this.fetchCandles('fetchSpotOHLCV', 1500, wanted, (market, timeframe, start, end, query) =>
      this.publicGetMarketCandles({
        symbol: market.id,
        type: this.translate(this.timeframes, timeframe),
        startAt: inSeconds(start),
        endAt: inSeconds(end),
        ...query,
      }),
    );
  }

  async fetchUTAOHLCV(...wanted: CandleArguments): Promise<OHLCV[]> {
    await this.loadMarkets();
    const pageSize = this.market(wanted[0]).contract ? 200 : 1500;
    const ask: AskForCandles = async (market, timeframe, start, end, params) => {
      const [type, query] = this.handleMarketTypeAndParams('fetchOHLCV', market, params);
      const response = await this.utaGetMarketKline({
        symbol: market.id,
        tradeType: isSpotType(type) ? 'SPOT' : 'FUTURES',
        interval: this.translate(this.timeframes, timeframe),
        startAt: inSeconds(start),
        endAt: inSeconds(end),
        ...query,
      });
      // The close stands in the fifth place here, as in rows with milliseconds.
      return { data: this.rowsOf(response).map((row) => ({ ...row, 0: this.safeTimestamp(row, 0) })) };
    };
    return this.fetchCandles('fetchUTAOHLCV', pageSize, wanted, ask, pageSize);
  }

  override async fetchContractOHLCV(...wanted: CandleArguments) {
    return this.fetchCandles('fetchContractOHLCV', 200, wanted, (market, timeframe, from, to, query) => {
      const granularity = this.translate(this.options.timeframes.swap, timeframe);
      return this.futuresPublicGetKlineQuery({ symbol: market.id, granularity, from, to, ...query });
    });
  }

  private async fetchCandles(
    method: string,
    pageSize: number,
    [symbol, timeframe = '1m', since, limit, params = {}]: CandleArguments,
    ask: AskForCandles,
    maxLimit?: number,
  ): Promise<OHLCV[]> {
    await this.loadMarkets();
    const [paginates, rest] = this.handleOptionAndParams(params, 'fetchOHLCV', 'paginate', false);
    if (paginates) {
      return this.fetchPaginatedCallDeterministic(method, symbol, since, limit, timeframe, rest, pageSize);
    }
    const market = this.market(symbol);
    const { start, end, query } = this.candleWindow(timeframe, since, limit, rest, {
      defaultLimit: this.safeInteger(this.options, 'fetchOHLCVLimit', pageSize),
      maxLimit,
      cutsLongRange: true,
    });
    const hasStart = since !== undefined || limit !== undefined;
    const response = await ask(market, timeframe, hasStart ? start : undefined, end, query);
    return this.parseOHLCVs(this.rowsOf(response), market, timeframe, since, limit);
  }

  /** Rows with a time in seconds have the close in the third place, others in the fifth. */
  override parseOHLCV(row: Dict, market?: Market): OHLCV {
    const isInSeconds = this.safeString(row, 0, '').length <= 10;
    const [open, high, low, close] = isInSeconds ? [1, 3, 4, 2] : [1, 2, 3, 4];
    return [
      isInSeconds ? this.safeTimestamp(row, 0) : this.safeInteger(row, 0),
      this.safeNumber(row, open),
      this.safeNumber(row, high),
      this.safeNumber(row, low),
      this.safeNumber(row, close),
      this.safeNumber(row, 5),
    ];
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const level = this.safeInteger(params, 'level', 2);
    const [isUta, afterUta] = this.handleOptionAndParams(params, 'fetchOrderBook', 'uta', false);
    const [type, query] = this.handleMarketTypeAndParams('fetchOrderBook', market, afterUta);
    const isSpot = isSpotType(type);
    if (level !== 2 && (isUta || !isSpot)) {
      throw new BadRequest(`${this.id} fetchOrderBook() can only return level 2`);
    }
    const request = { symbol: market.id, ...query };
    const { data } = isUta
      ? await this.fetchUtaBook(isSpot ? 'SPOT' : 'FUTURES', limit, request)
      : isSpot
        ? await this.fetchSpotBook(level, limit, request)
        : await this.fetchContractBook(limit, request);
    return this.parseNumberedBook(data, market.symbol, level);
  }

  /** Rows of single orders, level 3, begin with the order's id. */
  protected parseNumberedBook(data: Dict, symbol: string, level = 2): OrderBook {
    const [priceKey, amountKey, noKey] = [level - 2, level - 1, -1];
    const time = this.timeOf(data, 'time', 'ts');
    const book = this.parseOrderBook(data, symbol, time, 'bids', 'asks', priceKey, amountKey, noKey);
    book.nonce = this.safeInteger(data, 'sequence');
    return book;
  }

  /** Every single order of a spot market. */
  override async fetchL3OrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    return this.fetchOrderBook(symbol, limit, { ...params, level: 3 });
  }

  private fetchUtaBook(tradeType: string, depth: Int, request: Dict): Promise<Dict> {
    const limit = depth === undefined ? 'FULL' : depth <= 20 ? 20 : Math.max(depth, 100);
    return this.utaPrivateGetMarketOrderbook({ tradeType, limit, ...request });
  }

  private fetchContractBook(limit: Int, request: Dict): Promise<Dict> {
    if (limit === undefined || limit === 20) return this.futuresPublicGetLevel2Depth20(request);
    if (limit === 100) return this.futuresPublicGetLevel2Depth100(request);
    throw new BadRequest(`${this.id} fetchOrderBook() limit argument must be 20 or 100`);
  }

  /** Only customers see the whole book and single orders. */
  private fetchSpotBook(level: number, limit: Int, request: Dict): Promise<Dict> {
    if (level !== 2 || (limit === undefined && this.checkRequiredCredentials(false))) {
      return this.privateGetMarketOrderbookLevelLevel({ ...request, level });
    }
    if (limit !== undefined && limit !== 20 && limit !== 100) {
      throw new ExchangeError(`${this.id} fetchOrderBook() limit argument must be 20 or 100`);
    }
    return this.publicGetMarketOrderbookLevelLevelLimit({ level, limit: limit ?? 100, ...request });
  }
}

const inSeconds = (time: Int): Int => (time === undefined ? undefined : Math.floor(time / 1000));
