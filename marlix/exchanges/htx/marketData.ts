/*
 * Fetches tickers, order books, trades and candles, and brings them to unified records. A method
 * resolves the market, takes its own options out of the params, picks an endpoint by family or by
 * type and kind, and passes the answer to a parse method. The endpoint tables are keyed by what
 * familyOf returns, and marketField names the market in the way that family expects. Readers
 * imported from the spot protocol do part of the parsing, while contract volumes, fees and costs
 * are adjusted here. Candles take the most care: candleRange turns since, until and limit into the
 * terms each endpoint understands.
 */
import { BadRequest, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, LastPrice, Market, OHLCV, Str, Strings, Ticker, Trade } from '../../base/records.ts';
import {
  feeOfTrade,
  readCandle,
  readOrderBook,
  sideAndType,
  tickerTerms,
  tradesOfBatches,
} from '../../protocols/htx/spot.ts';
import { HtxPages } from './pages.ts';

/**
 * One entry per family, as in the tables below. Linear swaps and futures share an endpoint,
 * whereas inverse ones have one each, so a new family needs an entry in every table.
 */
const tickerEndpoints = {
  spot: 'spotPublicGetMarketDetailMerged',
  linear: 'contractPublicGetLinearSwapExMarketDetailMerged',
  inverseSwap: 'contractPublicGetSwapExMarketDetailMerged',
  inverseFuture: 'contractPublicGetMarketDetailMerged',
} as const;

const orderBookEndpoints = {
  spot: 'spotPublicGetMarketDepth',
  linear: 'contractPublicGetLinearSwapExMarketDepth',
  inverseSwap: 'contractPublicGetSwapExMarketDepth',
  inverseFuture: 'contractPublicGetMarketDepth',
} as const;

const tradeEndpoints = {
  spot: 'spotPublicGetMarketHistoryTrade',
  linear: 'contractPublicGetLinearSwapExMarketHistoryTrade',
  inverseSwap: 'contractPublicGetSwapExMarketHistoryTrade',
  inverseFuture: 'contractPublicGetMarketHistoryTrade',
} as const;

/** By kind of price. Spot has candles of trades only: any since a time, or the newest. */
const candleEndpoints = {
  spot: {
    history: 'spotPublicGetMarketHistoryCandles',
    newest: 'spotPublicGetMarketHistoryKline',
  },
  linear: {
    trades: 'contractPublicGetLinearSwapExMarketHistoryKline',
    mark: 'contractPublicGetIndexMarketHistoryLinearSwapMarkPriceKline',
    premiumIndex: 'contractPublicGetIndexMarketHistoryLinearSwapPremiumIndexKline',
  },
  inverseSwap: {
    trades: 'contractPublicGetSwapExMarketHistoryKline',
    mark: 'contractPublicGetIndexMarketHistorySwapMarkPriceKline',
    premiumIndex: 'contractPublicGetIndexMarketHistorySwapPremiumIndexKline',
  },
  inverseFuture: {
    trades: 'contractPublicGetMarketHistoryKline',
    mark: 'contractPublicGetIndexMarketHistoryMarkPriceKline',
    index: 'contractPublicGetIndexMarketHistoryIndex',
  },
} as const;

/** Prices, order books, candles and trades. */
export class HtxMarketData extends HtxPages {
  /** How public requests name a market. */
  protected marketField(market: Market): Dict {
    const family = this.familyOf(market);
    return family === 'spot' || family === 'inverseFuture'
      ? { symbol: market.id }
      : { contract_code: market.id };
  }

  override async fetchTicker(symbol: string, params: Dict = {}): Promise<Ticker> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const endpoint = tickerEndpoints[this.familyOf(market)];
    const response = await this[endpoint]({ ...this.marketField(market), ...params });
    const ticker = this.parseTicker(this.safeDict(response, 'tick', {}), market);
    const timestamp = this.safeInteger(response, 'ts');
    // The time of the answer stands outside the tick, so it replaces whatever parseTicker found
    // inside.
    return { ...ticker, timestamp, datetime: this.iso8601(timestamp) };
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.getMarketFromSymbols(symbols);
    // Read from the untouched params, before the calls below take the keys out. It lets a caller
    // who names only a subType reach contracts even when the default type is spot.
    const asksForContracts = params.subType !== undefined || params.business_type !== undefined;
    const [type, afterType] = this.handleMarketTypeAndParams('fetchTickers', market, params);
    const [subType, query] = this.handleSubTypeAndParams('fetchTickers', market, afterType);
    let response: Dict;
    if (type === 'spot' && !asksForContracts) {
      response = await this.spotPublicGetMarketTickers(query);
    } else if (subType === 'linear') {
      // One endpoint serves all linear contracts. A type of swap or future narrows it, anything
      // else asks for all: subType linear with a default type of spot sends all. A business_type
      // in the params wins, as the query is spread later.
      const businessType = this.safeString({ future: 'futures', swap: 'swap' }, type, 'all');
      const request = { business_type: businessType, ...query };
      response = await this.contractPublicGetLinearSwapExMarketDetailBatchMerged(request);
    } else if (subType !== 'inverse') {
      throw new NotSupported(
        `${this.id} fetchTickers() you have to set params["subType"] to either "linear" or "inverse" for contracts`,
      );
    } else if (type === 'future') {
      response = await this.contractPublicGetMarketDetailBatchMerged(query);
    } else if (type === 'swap') {
      response = await this.contractPublicGetSwapExMarketDetailBatchMerged(query);
    } else {
      throw new NotSupported(
        `${this.id} fetchTickers() you have to set params["type"] to either "swap" or "future" for inverse contracts`,
      );
    }
    // Inverse and linear answers may list their quotes under data or under ticks.
    return this.parseTickers(this.safeList2(response, 'data', 'ticks', []), symbols, query);
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    const ticker = tickerTerms(raw);
    ticker.symbol = this.quotedSymbol(raw, market);
    ticker.timestamp = this.safeInteger2(raw, 'ts', 'quoteTime');
    // The quote's own market is preferred over the one passed in, since a batch mixes markets. The
    // optional access keeps this working while no markets are loaded.
    const quoted: Market | undefined = this.markets?.[ticker.symbol] ?? market;
    if (quoted?.contract) {
      // The base volume is in coins on both kinds; the other one counts contracts.
      const turnover = this.safeString(raw, 'trade_turnover');
      // Only the quote volume is replaced; the base volume from tickerTerms stays.
      ticker.quoteVolume = this.volumesOfContracts(ticker.quoteVolume, turnover, quoted).quoteVolume;
    }
    return this.safeTicker(ticker, market);
  }

  /** Quotes of inverse futures name the contract by its term. */
  private quotedSymbol(raw: Dict, market?: Market): string {
    const marketId = this.safeString2(raw, 'symbol', 'contract_code');
    return this.tryGetSymbolFromFutureMarkets(this.safeSymbol(marketId, market));
  }

  /**
   * Linear contracts of both types share one endpoint, inverse swaps and futures have their own.
   * Spot has none here and is refused before a request is made.
   */
  override async fetchLastPrices(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.getMarketFromSymbols(symbols);
    const [subType, afterSubType] = this.handleSubTypeAndParams('fetchLastPrices', market, params);
    const [type, query] = this.handleMarketTypeAndParams('fetchLastPrices', market, afterSubType);
    const isContract = type === 'swap' || type === 'future';
    let response: Dict;
    if (isContract && subType === 'linear') {
      response = await this.contractPublicGetLinearSwapExMarketTrade(query);
    } else if (type === 'swap' && subType === 'inverse') {
      response = await this.contractPublicGetSwapExMarketTrade(query);
    } else if (type === 'future' && subType === 'inverse') {
      response = await this.contractPublicGetMarketTrade(query);
    } else {
      throw new NotSupported(`${this.id} fetchLastPrices() does not support ${type} markets yet`);
    }
    // The prices are nested as data inside tick, and the symbols filter is applied after the
    // fetch.
    return this.parseLastPrices(this.safeList(this.safeDict(response, 'tick'), 'data', []), symbols);
  }

  override parseLastPrice(raw: Dict, market?: Market): LastPrice {
    return {
      symbol: this.quotedSymbol(raw, market),
      price: this.safeNumber(raw, 'price'),
      side: this.safeString(raw, 'direction'),
      info: raw,
    };
  }

  /**
   * The limit matters on spot only. On contracts it is neither sent nor used to cut the book, so
   * the caller gets as many levels as the exchange returns.
   */
  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request: Dict = { type: 'step0', ...this.marketField(market) };
    if (market.spot && limit !== undefined) {
      if (![5, 10, 20, 150].includes(limit)) {
        throw new BadRequest(
          `${this.id} fetchOrderBook() limit argument must be undefined, 5, 10, 20, or 150, default is 150`,
        );
      }
      // 150 is what comes without a depth, so it is expressed by leaving the field out.
      if (limit !== 150) request.depth = limit;
    }
    const response = await this[orderBookEndpoints[this.familyOf(market)]]({
      ...request,
      ...this.withoutMarketType(params),
    });
    return readOrderBook(this, response, market);
  }

  /**
   * No start can be sent, so since only filters the newest trades and cannot reach further back
   * than they do.
   */
  override async fetchTrades(symbol: string, since?: Int, limit: Int = 1000, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // A limit of 3000 asks for 2000. A limit of 0 is passed on as it is.
    const request = { ...this.marketField(market), size: limit && Math.min(limit, 2000) };
    const response = await this[tradeEndpoints[this.familyOf(market)]]({ ...request, ...params });
    // The exchange groups trades in batches, and these are flattened first so that since and limit
    // count single trades.
    return this.parseTrades(tradesOfBatches(response), market, since, limit);
  }

  /**
   * Spot can be read across markets, but contracts need a symbol, because the request and the
   * endpoint depend on the market.
   */
  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const [paginates, afterPaginate] = this.handleOptionAndParams(params, 'fetchMyTrades', 'paginate');
    if (paginates) {
      return this.fetchPaginatedCallDynamic('fetchMyTrades', symbol, since, limit, afterPaginate, 100);
    }
    const market = this.marketOrNull(symbol);
    const [type, afterType] = this.handleMarketTypeAndParams('fetchMyTrades', market, afterPaginate);
    let response: Dict;
    if (type === 'spot') {
      const [end, query] = this.handleEndOfWindow(since, 2, afterType);
      const request = { symbol: market?.id, size: limit, 'start-time': since, 'end-time': end };
      response = await this.spotPrivateGetV1OrderMatchresults({ ...request, ...query });
    } else {
      this.checkRequiredArgument('fetchMyTrades', market, 'symbol');
      // Linear contracts have no bound on the window between start and end; inverse ones have the
      // same window as spot.
      const [end, query] = this.handleEndOfWindow(since, market.linear ? Infinity : 2, afterType);
      const range = { start_time: since, end_time: end };
      // The largest page is 50 on inverse contracts and 100 on linear ones, and a missing limit is
      // left to the exchange.
      const page_size = limit && Math.min(limit, 50);
      const inverseRequest = { ...range, page_size, contract: market.id, trade_type: 0, ...query };
      // Tested before the type, since linear swaps and futures share one endpoint. The branches
      // after it therefore deal with inverse contracts only.
      if (market.linear) {
        const size = limit && Math.min(limit, 100);
        const request = { ...range, contract_code: market.id, limit: size, ...query };
        response = await this.contractPrivateGetV5TradeOrderDetails(request);
      } else if (type === 'future') {
        const request = { symbol: market.settleId, ...inverseRequest };
        response = await this.contractPrivatePostApiV3ContractMatchresultsExact(request);
      } else if (type === 'swap') {
        response = await this.contractPrivatePostSwapApiV3SwapMatchresultsExact(inverseRequest);
      } else {
        throw new NotSupported(`${this.id} fetchMyTrades() does not support ${type} markets`);
      }
    }
    // When the caller turns the pages, the rows are left uncut, so none is lost between one page
    // and the next.
    const count = this.turnsPages(params) ? undefined : limit;
    return this.parseTrades(this.listIn(response, 'trades'), market, since, count);
  }

  /** The records of an answer: its `data`, or what stands in there under the key. */
  protected listIn(response: Dict, key: string): Dict[] {
    return this.safeList(response, 'data') ?? this.safeList(this.safeDict(response, 'data'), key, []);
  }

  override async fetchOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [type, query] = this.handleMarketTypeAndParams('fetchOrderTrades', market, params);
    if (type === 'spot') return this.fetchSpotOrderTrades(id, symbol, since, limit, query);
    throw new NotSupported(`${this.id} fetchOrderTrades() is only supported for spot markets`);
  }

  /**
   * The rows are parsed without a market, so each finds its symbol in its own fields.
   */
  async fetchSpotOrderTrades(id: string, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const request = { 'order-id': id, ...params };
    const response = await this.spotPrivateGetV1OrderOrdersOrderIdMatchresults(request);
    return this.parseTrades(this.safeList(response, 'data'), undefined, since, limit);
  }

  /** What was paid. On inverse contracts the exchange tells their face value in its place. */
  protected turnoverOf(raw: Dict, market: Market): Str {
    return market.inverse ? undefined : this.safeString(raw, 'trade_turnover');
  }

  /**
   * Reads public trades, own spot trades and own contract trades, whose fields have different
   * names. Where several names are tried, the first one present decides, so their order matters.
   */
  override parseTrade(raw: Dict, market?: Market): Trade {
    const tradeMarket = this.safeMarket(this.safeString2(raw, 'contract_code', 'symbol'), market);
    const timestamp = this.safeIntegerN(raw, [
      'ts',
      'created-at',
      'created_at',
      'create_date',
      'created_time',
    ]);
    const id = this.safeString(raw, 'id');
    const ofContract = this.safeString(raw, 'trade_fee');
    // Spot states the fee in filled-fees. Contracts show a paid fee below zero: a trade_fee of
    // -0.02 becomes a cost of 0.02 on both kinds. For inverse contracts the sign is turned, so
    // 0.02 received becomes -0.02; for linear ones it is dropped.
    const feeCost =
      this.safeString(raw, 'filled-fees') ??
      (tradeMarket.linear ? Precise.stringAbs(ofContract) : Precise.stringNeg(ofContract));
    const feeCurrencyId = this.safeStringN(raw, ['fee-currency', 'fee_asset', 'fee_currency']);
    return this.safeTrade(
      {
        id: id?.includes('-') ? id : this.safeStringN(raw, ['trade_id', 'trade-id', 'id']),
        order: this.safeString2(raw, 'order-id', 'order_id'),
        timestamp,
        symbol: tradeMarket.symbol,
        ...sideAndType(raw),
        takerOrMaker: this.safeStringLower(raw, 'role'),
        price: this.safeString2(raw, 'price', 'trade_price'),
        amount: this.safeStringN(raw, ['trade_volume', 'filled-amount', 'amount']),
        cost: this.turnoverOf(raw, tradeMarket),
        fee: feeOfTrade(this, raw, feeCost, feeCurrencyId),
        info: raw,
      },
      tradeMarket,
    );
  }

  /**
   * Candles come from several endpoints that take different terms. The kind of price picks the
   * endpoint, candleRange writes its terms, and the result is trimmed to until, since and limit.
   */
  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const [paginates, afterPaginate] = this.handleOptionAndParams(params, 'fetchOHLCV', 'paginate');
    if (paginates) {
      return this.fetchPaginatedCallDeterministic(
        'fetchOHLCV',
        symbol,
        since,
        limit,
        timeframe,
        afterPaginate,
        1000,
      );
    }
    const market = this.market(symbol);
    const [priceKind, afterKind] = this.handleParamString2(afterPaginate, 'priceType', 'price', 'trades');
    const [until, afterUntil] = this.handleParamInteger(afterKind, 'until');
    const [hasHistory, query] = this.handleOptionAndParams(
      afterUntil,
      'fetchOHLCV',
      'useHistoricalEndpointForSpot',
      true,
    );
    // Spot ignores the kind of price asked for and chooses between its two endpoints by the option
    // alone.
    const kind = market.spot ? (hasHistory ? 'history' : 'newest') : priceKind;
    const endpoint = this.safeString(candleEndpoints[this.familyOf(market)], kind);
    // Not every family has every kind: premiumIndex on inverse futures, or index on linear
    // contracts, ends here before any request.
    if (endpoint === undefined) {
      throw new BadRequest(`${this.id} ${market.type} has no api endpoint for ${kind} kline data`);
    }
    // Pages of a longer history must keep the start they were given, so rounding is left out for
    // them. This looks at the original params, as the mark of a page may be gone from the query.
    const roundsStartUp = market.contract && !this.isOneOfPages(params);
    const request = {
      period: this.translate(this.timeframes, timeframe),
      ...this.marketField(market),
      ...this.candleRange(kind, timeframe, since, until, limit, roundsStartUp),
    };
    const response = await (this as Dict)[endpoint]({ ...request, ...query });
    const rawCandles: Dict[] = this.safeList(response, 'data', []);
    // Some endpoints take no end, so candles that opened after until are removed here. The id of a
    // candle is its opening time in seconds, which safeTimestamp turns into milliseconds to match
    // until.
    const wanted = rawCandles.filter(
      (raw) => until === undefined || this.safeTimestamp(raw, 'id', 0) <= until,
    );
    return this.parseOHLCVs(wanted, market, timeframe, since, limit);
  }

  /** Which candles a request names: between two opening times in seconds, or only how many from now back. */
  private candleRange(
    kind: string,
    timeframe: string,
    since: Int,
    until: Int,
    limit: Int,
    roundsStartUp: boolean,
  ): Dict {
    const maxSize = kind === 'history' ? 1000 : 2000;
    const terms = {
      defaultLimit: maxSize,
      maxLimit: maxSize,
      inSeconds: true,
      roundsStartUp,
      endsAtLastOpen: true,
    };
    const window = this.candleWindow(timeframe, since, limit, { until }, terms);
    const { start: from, end: to, count } = window;
    // Stays undefined without a limit, even though count has a default by then, so that no size is
    // sent that the caller did not ask for.
    const size = limit && count;
    const interval = this.parseTimeframe(timeframe);
    // With no end, a start and a size are enough for the history endpoint, and with no since the
    // start is left out as well.
    if (kind === 'history' && until === undefined)
      return { size, from: since === undefined ? undefined : from };
    // So many intervals hold as many openings.
    const spanOf = (candles: number) => candles * interval - 1;
    // With an end but no start, the start is counted back. For three candles of one minute up to
    // 1200, spanOf gives 3 * 60 - 1 = 179 and from is 1021, which covers the openings 1080, 1140
    // and 1200 but not 1020.
    if (kind === 'history') {
      return { size, from: since === undefined && size ? to - spanOf(size) : from, to };
    }
    if (kind === 'trades') {
      // Beside a size, the times would be ignored.
      if (since === undefined) return { from: to - spanOf(count), to };
      // The end is until or, without it, so far on that count candles fit, but never beyond 2000
      // candles. From 600 with a count of three at one minute, to is 779 and the openings are 600,
      // 660 and 720. With until given, the limit is applied only in parseOHLCVs.
      return { from, to: Math.min(window.until ?? from + spanOf(count), from + spanOf(maxSize)) };
    }
    // The remaining endpoints only count back from now, so the size must reach the start. From 600
    // to a present of 790 at one minute, 190 / 60 rounds up to 4, and one more makes 5, enough for
    // the openings 600 to 780.
    const sinceStart = Math.ceil((this.seconds() - from) / interval) + 1;
    // A start in the future would give zero or less, so at least one candle is asked for. A start
    // more than 2000 candles back cannot be reached this way.
    return { size: Math.max(1, Math.min(sinceStart, maxSize)) };
  }

  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    return readCandle(this, raw);
  }
}
