/*
 * Fetches public market data and parses it, together with the trades of the account, into common
 * shapes. Methods for one symbol take the endpoint family from the market; those for many take it
 * from the symbols or parameters. Spot and contracts share market ids but not field names, so the
 * parsers must know the kind of a record, either from the market they are given or from fields
 * that mark it as spot.
 */
import { NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, OHLCV, Str, Strings, Ticker, Trade } from '../../base/records.ts';
import { XtMarkets } from './markets.ts';

/** Tickers, order books, candles and trades. */
export class XtMarketData extends XtMarkets {
  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const family = this.familyOfMarket(market);
    const request = { symbol: market.id, ...params };
    const response =
      family === 'Spot'
        ? await this.publicSpotGetTicker24h(request)
        : await this[`public${family}GetFutureMarketV1PublicQAggTicker`](request);
    return this.parseTicker(this.recordOf(this.resultOf(response)), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    // One call reaches one family only. A market found from the wanted symbols decides it; without
    // symbols, type and subType do.
    const [family, query] = this.familyOf('fetchTickers', this.getMarketFromSymbols(wanted), params);
    const response =
      family === 'Spot'
        ? await this.publicSpotGetTicker24h(query)
        : await this[`public${family}GetFutureMarketV1PublicQAggTickers`](query);
    // The id alone could mean a spot market or a contract, so the kind of the endpoint that
    // answered settles which market each row gets.
    const kind = family === 'Spot' ? 'spot' : 'contract';
    const tickers = this.parseEach(this.resultOf(response), (raw) =>
      this.parseTicker(raw, this.safeMarket(this.safeString(raw, 's'), undefined, '_', kind)),
    );
    return this.filterByArrayTickers(tickers, 'symbol', wanted);
  }

  override async fetchBidsAsks(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const markets = this.marketsForSymbols(symbols) ?? [];
    const [subType, query] = this.handleSubTypeAndParams('fetchBidsAsks', undefined, params);
    // When symbols are given, they alone decide, and a single contract among spot markets is
    // enough to refuse. Without symbols, a subType is taken as a wish for contracts.
    if (markets.length > 0 ? markets.some((market) => market.contract) : subType) {
      throw new NotSupported(
        `${this.id} fetchBidsAsks() is not available for swap and future markets, only spot markets are supported`,
      );
    }
    return this.parseTickers(
      this.recordsOf(this.resultOf(await this.publicSpotGetTickerBook(query))),
      symbols,
    );
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    // Without a market, the presence of `cv` or `aq` marks the ticker as spot. This choice also
    // decides below which field holds the base volume: `q` for spot, `a` for contracts.
    const own = this.marketOfRecord(this.safeString(raw, 's'), market, raw, ['cv', 'aq']);
    // The change comes as a ratio and is multiplied by 100: a `cr` of "0.0123" gives a percentage
    // of "1.23".
    return this.safeTicker(
      {
        symbol: own.symbol,
        timestamp: this.safeInteger(raw, 't'),
        high: this.safeString(raw, 'h'),
        low: this.safeString(raw, 'l'),
        bid: this.safeString(raw, 'bp'),
        bidVolume: this.safeString(raw, 'bq'),
        ask: this.safeString(raw, 'ap'),
        askVolume: this.safeString(raw, 'aq'),
        open: this.safeString(raw, 'o'),
        last: this.safeString(raw, 'c'),
        change: this.safeString(raw, 'cv'),
        percentage: Precise.stringMul(this.safeString2(raw, 'cr', 'r'), '100'),
        baseVolume: this.safeString(raw, own.spot ? 'q' : 'a'),
        quoteVolume: this.safeString(raw, 'v'),
        info: raw,
      },
      own,
    );
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const family = this.familyOfMarket(market);
    // The families name and cap the depth differently. A limit of 1000 becomes 500 for spot and 50
    // for contracts; with none, spot sends no limit while contracts ask for 50. `params` is spread
    // later and can override either.
    const depth = market.spot
      ? { limit: limit && Math.min(limit, 500) }
      : { level: Math.min(limit ?? 50, 50) };
    const request = { symbol: market.id, ...depth, ...params };
    const book = this.resultOf(
      family === 'Spot'
        ? await this.publicSpotGetDepth(request)
        : await this[`public${family}GetFutureMarketV1PublicQDepth`](request),
    );
    const timestamp = this.safeInteger2(book, 'timestamp', 't');
    const [bidsKey, asksKey] = market.spot ? ['bids', 'asks'] : ['b', 'a'];
    // The nonce stands after the spread so that it replaces any that parseOrderBook sets. `u` is
    // preferred to lastUpdateId.
    return {
      ...this.parseOrderBook(book, market.symbol, timestamp, bidsKey, asksKey),
      nonce: this.safeInteger2(book, 'u', 'lastUpdateId'),
    };
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Pages hold 1000 candles, which is within the cap of both families below.
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic(
        'fetchOHLCV',
        symbol,
        since,
        limit,
        timeframe,
        params,
        1000,
      );
    }
    const market = this.market(symbol);
    const family = this.familyOfMarket(market);
    // A limit of 1500 is cut to 1000 for spot and kept for contracts. Without a limit both ask for
    // 1000.
    const terms = {
      symbol: market.id,
      interval: this.translate(this.timeframes, timeframe),
      startTime: since,
      limit: Math.min(limit ?? 1000, market.spot ? 1000 : 1500),
    };
    const [request, query] = this.handleUntilOption('endTime', terms, params);
    const response =
      family === 'Spot'
        ? await this.publicSpotGetKline({ ...request, ...query })
        : await this[`public${family}GetFutureMarketV1PublicQKline`]({ ...request, ...query });
    return this.parseOHLCVs(this.resultOf(response), market, timeframe, since, limit);
  }

  /**
   * The volume is `q` where the candle has it. Otherwise inverse markets use `v` and the others
   * `a`: with `a` 12 and `v` 340000, a linear candle has the volume 12 and an inverse one 340000.
   */
  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    return [
      this.safeInteger(raw, 't'),
      this.safeNumber(raw, 'o'),
      this.safeNumber(raw, 'h'),
      this.safeNumber(raw, 'l'),
      this.safeNumber(raw, 'c'),
      this.safeNumber2(raw, 'q', market?.inverse ? 'v' : 'a'),
    ];
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const family = this.familyOfMarket(market);
    // The older ones have an address of their own, which begins at an id.
    const isOlder = this.isPartOfHistory(params) && params.fromId !== undefined;
    // The count is called `limit` for spot and `num` for contracts, and 5000 is cut to 1000 for
    // both. `params` comes last and carries `fromId` along when older trades are read.
    const request = {
      symbol: market.id,
      [market.spot ? 'limit' : 'num']: limit && Math.min(limit, 1000),
      direction: isOlder ? 'NEXT' : undefined,
      ...params,
    };
    // Only spot has a second endpoint for older trades. A history read without `fromId`, such as
    // its first page, starts from the recent ones.
    const response =
      family === 'Spot'
        ? await this[isOlder ? 'publicSpotGetTradeHistory' : 'publicSpotGetTradeRecent'](request)
        : await this[`public${family}GetFutureMarketV1PublicQDeal`](request);
    return this.parseTrades(this.resultOf(response), market);
  }

  override parseTrade(raw: Dict, market?: Market): Trade {
    // Takes public and own trades alike. Without a market, any one of these three fields marks the
    // trade as spot.
    const isSpot = market?.spot ?? ['b', 'bizType', 'oi'].some((key) => raw[key] !== undefined);
    const id = this.safeString2(raw, 's', 'symbol');
    // A trade whose id is listed only as the other kind is not given that market.
    const own = this.marketOfKind(id, isSpot ? 'spot' : 'contract', market, '_');
    // For contracts the amount may also come from `a`, tried last; for spot that field is never
    // read as an amount.
    return this.safeTrade(
      {
        id: this.safeStringN(raw, ['i', 'tradeId', 'execId']),
        order: this.safeString2(raw, 'orderId', 'oi'),
        timestamp: this.safeIntegerN(raw, ['t', 'time', 'timestamp']),
        symbol: own.symbol,
        type: this.safeStringLower(raw, 'orderType'),
        ...this.sideAndRole(raw),
        price: this.safeString2(raw, 'p', 'price'),
        amount: this.safeStringN(raw, own.spot ? ['q', 'quantity'] : ['q', 'quantity', 'a']),
        fee: {
          cost: this.safeString(raw, 'fee'),
          currency: this.safeCurrencyCode(this.safeString2(raw, 'feeCurrency', 'feeCoin')),
        },
        info: raw,
      },
      own,
    );
  }

  /**
   * Works out the side and the role together, since with a boolean `b` each depends on who was the
   * maker. Other records state them in fields of their own.
   */
  private sideAndRole(raw: Dict): { side: Str; takerOrMaker: Str } {
    const isBuyerMaker = this.safeBool(raw, 'b');
    if (isBuyerMaker !== undefined) {
      // An own trade tells whether one was the taker (1) or the maker (2). A public one is the taker's.
      const isOwnMaker = this.safeString(raw, 'tm') === '2';
      // With `b` true the buyer was the maker. If `tm` is "2" the account was that maker, so true
      // equals true and the side is "buy"; without `tm` the taker is meant, true differs from
      // false, and the side is "sell".
      return {
        side: isBuyerMaker === isOwnMaker ? 'buy' : 'sell',
        takerOrMaker: isOwnMaker ? 'maker' : 'taker',
      };
    }
    // BID gives "buy" and any other text "sell", while a missing value leaves the side undefined.
    // It counts only when `orderSide` is missing or empty.
    const bookSide = this.safeText(raw, 'm');
    const isMaker = this.safeBool(raw, 'isMaker');
    const role = isMaker === undefined ? undefined : isMaker ? 'maker' : 'taker';
    return {
      side: this.safeStringLower(raw, 'orderSide') || (bookSide && (bookSide === 'BID' ? 'buy' : 'sell')),
      takerOrMaker: this.safeStringLower(raw, 'takerMaker') || role,
    };
  }
}
