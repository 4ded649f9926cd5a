/*
 * Reads order books, tickers, trades, candles, fee rates and leverage tiers. A request method
 * loads the markets, lets `routeOf` or `typedRouteOf` split the parameters into account, product
 * and the rest, and then picks the endpoint for the unified account, for spot or for contracts.
 * The answers name their fields differently, so the parsers try several names in turn and use
 * telltale fields to tell contracts from spot. Candles take the longest path: `candleRange`
 * settles the time range and whether the history endpoint is needed before `fetchOHLCV` builds its
 * request.
 */
import type { ListRule } from '../../base/exchange/calls/pages.ts';
import { ArgumentsRequired, BadRequest, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  Int,
  LeverageTier,
  Market,
  Num,
  OHLCV,
  Str,
  Strings,
  Ticker,
  Trade,
  TradingFee,
  TradingFees,
} from '../../base/records.ts';
import { DAY_MS, NINETY_DAYS_MS } from './core.ts';
import { BitgetMarkets } from './markets.ts';

/** Books of contracts come so many levels deep, or whole. */
const contractDepths = [1, 5, 15, 50];
/**
 * Upper bounds that `depthFor` applies where any depth up to a maximum may be asked for.
 */
const MOST_SPOT_LEVELS = 150;
const MOST_UTA_LEVELS = 200;

/**
 * The first is the size assumed when the caller gives no limit; the other two are the most that
 * one request asks for, the last of them on history endpoints.
 */
const USUAL_CANDLES = 100;
const MOST_CANDLES = 1000;
const MOST_HISTORY_CANDLES = 200;
/** So many weeks and months of a contract fit into the longest range that a request may name, 90 days. */
const longestRanges: { [timeframe: string]: number } = { '1w': 12, '1M': 3 };

/** Only the first of each takes a range of time. */
const tradeMethods = {
  spot: ['publicSpotGetV2SpotMarketFillsHistory', 'publicSpotGetV2SpotMarketFills'],
  swap: ['publicMixGetV2MixMarketFillsHistory', 'publicMixGetV2MixMarketFills'],
} as const;

/**
 * Chosen by the `price` parameter; "last" stands for ordinary candles.
 */
const contractHistoryMethods = {
  last: 'publicMixGetV2MixMarketHistoryCandles',
  mark: 'publicMixGetV2MixMarketHistoryMarkCandles',
  index: 'publicMixGetV2MixMarketHistoryIndexCandles',
} as const;

/** Prices, trades, fees and tiers of markets. */
export class BitgetMarketData extends BitgetMarkets {
  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const { isUta, productType, query } = this.routeOf('fetchOrderBook', market, params);
    const request = { symbol: market.id, limit: this.depthFor(limit, market, isUta) };
    let response;
    if (isUta)
      response = await this.publicUtaGetV3MarketOrderbook({ ...request, category: productType, ...query });
    else if (market.spot) response = await this.publicSpotGetV2SpotMarketOrderbook({ ...request, ...query });
    else response = await this.publicMixGetV2MixMarketMergeDepth({ ...request, productType, ...query });
    const raw = this.firstOf(response);
    // The unified account shortens the names of both sides of the book.
    const [bidsKey, asksKey] = isUta ? ['b', 'a'] : ['bids', 'asks'];
    const book = this.parseOrderBook(raw, market.symbol, this.safeInteger(raw, 'ts'), bidsKey, asksKey);
    // A contract book can be deeper than wanted: a limit of 20 is asked for as 50 levels and cut
    // back to 20 here.
    return this.cutOrderBook(book, limit);
  }

  /**
   * A limit that is undefined or zero is not sent at all. The unified account is tested before the
   * market type, since its bound holds for spot and contracts alike.
   */
  private depthFor(limit: Int, market: Market, isUta: boolean): number | 'max' | undefined {
    if (!limit) return undefined;
    if (isUta) return Math.min(limit, MOST_UTA_LEVELS);
    if (market.spot) return Math.min(limit, MOST_SPOT_LEVELS);
    // Picks the smallest depth that covers the limit, so the list must stay in ascending order: 10
    // gives 15, and 60 exceeds them all and gives "max".
    return contractDepths.find((depth) => depth >= limit) ?? 'max';
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const { isUta, productType, query } = this.routeOf('fetchTicker', market, params);
    const request = { symbol: market.id };
    let response;
    if (isUta)
      response = await this.publicUtaGetV3MarketTickers({ ...request, category: productType, ...query });
    else if (market.spot) response = await this.publicSpotGetV2SpotMarketTickers({ ...request, ...query });
    else response = await this.publicMixGetV2MixMarketTicker({ ...request, productType, ...query });
    return this.parseTicker(this.firstOf(response), market);
  }

  override async fetchMarkPrice(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Turned away before routing, as the endpoint below serves contracts alone.
    if (market.spot) throw new NotSupported(`${this.id} fetchMarkPrice() is not supported for spot markets`);
    const { productType, query } = this.routeOf('fetchMarkPrice', market, params);
    const response = await this.publicMixGetV2MixMarketSymbolPrice({
      symbol: market.id,
      productType,
      ...query,
    });
    return this.parseTicker(this.firstOf(response), market);
  }

  /** The tickers of one product: that of the first symbol, or the one that `type` and `subType` or `productType` name. */
  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // With several symbols the market found here decides the product for the whole request.
    const market = this.getMarketFromSymbols(symbols);
    const { isUta, type, productType, query } = this.typedRouteOf('fetchTickers', market, params);
    let response;
    if (isUta) {
      // One symbol can be asked for by its id. With more, or none, the whole category is fetched
      // and the wanted symbols are picked out at the end.
      const request = { symbol: symbols?.length === 1 ? market?.id : undefined, category: productType };
      response = await this.publicUtaGetV3MarketTickers({ ...request, ...query });
    } else if (type === 'spot' && params.subType === undefined) {
      // A `subType` speaks of contracts, so when one is given even the type "spot" goes to the
      // contract endpoint below.
      response = await this.publicSpotGetV2SpotMarketTickers(query);
    } else {
      response = await this.publicMixGetV2MixMarketTickers({ productType, ...query });
    }
    // No market is passed, so `parseTicker` has to find one for every record.
    return this.parseTickers(this.listOf(response), symbols);
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    // A mark price is the sign of a contract. It decides in which kind of market the record's id
    // is looked up.
    const markPrice = this.safeText(raw, 'markPrice');
    // Where two names are tried, they belong to different answers for the same value. The change
    // of the day comes as a share and is multiplied by 100, so 0.025 becomes 2.5 percent. A time
    // of zero counts as none.
    const ticker = {
      symbol: this.marketOfRecord(raw, market, markPrice === undefined ? 'spot' : 'contract').symbol,
      timestamp: this.safeIntegerOmitZero(raw, 'ts'),
      high: this.safeString2(raw, 'high24h', 'highPrice24h'),
      low: this.safeString2(raw, 'low24h', 'lowPrice24h'),
      bid: this.safeString2(raw, 'bidPr', 'bid1Price'),
      bidVolume: this.safeString2(raw, 'bidSz', 'bid1Size'),
      ask: this.safeString2(raw, 'askPr', 'ask1Price'),
      askVolume: this.safeString2(raw, 'askSz', 'ask1Size'),
      open: this.safeStringN(raw, ['open', 'open24h', 'openPrice24h']),
      last: this.safeString2(raw, 'lastPr', 'lastPrice'),
      percentage: Precise.stringMul(this.safeString2(raw, 'price24hPcnt', 'change24h'), '100'),
      baseVolume: this.safeString2(raw, 'baseVolume', 'volume24h'),
      quoteVolume: this.safeString2(raw, 'quoteVolume', 'turnover24h'),
      indexPrice: this.safeString(raw, 'indexPrice'),
      markPrice,
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  /** The unified account tells only the latest trades, as does the other list of the classic one. */
  override historyRuleOf(method: string, subject: Str, params: Dict): ListRule {
    const rule = super.historyRuleOf(method, subject, params);
    if (method !== 'fetchTrades') return rule;
    // A unified contract symbol names its settlement coin after a colon, as in "BTC/USDT:USDT",
    // while "BTC/USDT" is spot.
    const kind = subject?.includes(':') ? 'swap' : 'spot';
    const usual = this.options.fetchTrades[kind]?.method;
    // A method in the parameters or the options wins; the setting for this kind of market is the
    // fallback.
    const [chosen = usual] = this.handleOptionAndParams(params, method, 'method');
    const isLatest = chosen === tradeMethods[kind][1];
    // An empty rule replaces the inherited one, because a list of the latest trades cannot be
    // walked back through time.
    return isLatest || this.handleOptionAndParams(params, method, 'uta', false)[0] ? {} : rule;
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchTrades', params)) {
      return this.fetchPaginatedCallCursor(
        'fetchTrades',
        symbol,
        since,
        limit,
        params,
        'oldestId',
        'idLessThan',
      );
    }
    const market = this.market(symbol);
    const { isUta, productType, category, query: rest } = this.routeOf('fetchTrades', market, params);
    // The unified account is tested first, so its bound also holds for contracts: a limit of 500
    // is sent as 100 there and unchanged on the classic account. Classic spot has no bound here.
    const mostTrades = isUta ? 100 : market.contract ? 1000 : Infinity;
    const request = { symbol: market.id, limit: limit && Math.min(limit, mostTrades) };
    // The range is kept apart from the request because, on the classic account, only the history
    // endpoint may receive it.
    const [range, others] = this.handleUntilOption('endTime', { startTime: since }, rest);
    let response;
    if (isUta) {
      response = await this.publicUtaGetV3MarketFills({ ...request, category, ...others });
    } else {
      const kind = market.spot ? 'spot' : 'swap';
      const usual = this.safeString(this.safeDict(this.options.fetchTrades, kind), 'method');
      // The endpoint comes from the caller or else from the options, and the table lists the
      // choices for this kind of market.
      const [method, query] = this.handleMethodAndParams(others, 'fetchTrades', tradeMethods[kind], {
        usual,
      });
      // For the list of latest trades the condition is false and spreads nothing; `since` then
      // acts only as a filter in `parseTrades`.
      response = await this[method]({
        ...request,
        productType: market.spot ? undefined : productType,
        ...(method === tradeMethods[kind][0] && range),
        ...query,
      });
      // Only this list is documented to go on from the id of a trade.
      if (method === tradeMethods.spot[0]) this.markOldest(this.listOf(response), 'tradeId');
    }
    // The list is read from the same answer again, so what was marked on its records reaches the
    // parsed trades through `info`.
    return this.parseTrades(this.listOf(response), market, since, limit);
  }

  /** Reads public trades and the fills of both accounts. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    // Contracts and the unified account put the detail into a list.
    const detail = this.recordOf(raw.feeDetail);
    const fee = this.feeOfFill(detail);
    // A position mode appears on fills of contracts, so it decides where the market is looked up.
    const own = this.marketOfRecord(raw, market, raw.posMode ? 'contract' : 'spot');
    // The names of a fill are tried before those of public trades: `priceAvg` comes ahead of
    // `price`. Without a fee the field stays undefined and does not become an empty record.
    return this.safeTrade(
      {
        id: this.safeString2(raw, 'tradeId', 'execId'),
        order: this.safeString(raw, 'orderId'),
        symbol: own.symbol,
        timestamp: this.safeIntegerN(raw, ['cTime', 'ts', 'createdTime']),
        side: this.sideOf(raw),
        type: this.safeString(raw, 'orderType'),
        takerOrMaker: this.safeString(raw, 'tradeScope'),
        price: this.safeStringN(raw, ['priceAvg', 'price', 'execPrice']),
        amount: this.safeStringN(raw, ['baseVolume', 'size', 'execQty']),
        cost: this.safeStringN(raw, ['quoteVolume', 'amount', 'execValue']),
        fee: fee && {
          currency: this.safeCurrencyCode(this.safeString(detail, 'feeCoin')),
          cost: fee,
        },
        info: raw,
      },
      own,
    );
  }

  /** A paid fee is below zero on the classic account; one that another coin covered may have either sign. */
  private feeOfFill(detail: Dict): Str {
    const total = this.safeText(detail, 'totalFee');
    // Without `totalFee` the plain `fee` is passed on with its sign unchanged.
    if (total === undefined) return this.safeText(detail, 'fee');
    // A `totalFee` of -0.03 becomes a cost of 0.03, and a rebate of 0.01 becomes -0.01. With a
    // deduction the sign says nothing, so the absolute value is used.
    return detail.deduction === 'yes' ? Precise.stringAbs(total) : Precise.stringNeg(total);
  }

  /** `useHistoryEndpoint` asks the history for recent candles too; it gives at most 200 at a time. */
  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (this.wantsPages('fetchOHLCV', params)) {
      // Pages are sized for the history endpoint, 200 candles, unless the caller rules that
      // endpoint out; then they may hold up to 1000.
      const usualSize =
        params.useHistoryEndpointForPagination === false ? MOST_CANDLES : MOST_HISTORY_CANDLES;
      // A page that spans more than one request gives would leave a gap before the next.
      const pageSize = Math.min(
        usualSize,
        this.mostCandles(market, timeframe),
        this.longestRange(market, timeframe),
      );
      // For weeks of a contract the page holds at most 12 candles, whatever the usual size is.
      return this.fetchPaginatedCallDeterministic(
        'fetchOHLCV',
        symbol,
        since,
        limit,
        timeframe,
        params,
        pageSize,
      );
    }
    const { isUta, productType, query: rest } = this.routeOf('fetchOHLCV', market, params);
    // Gets the parameters before the next step removes from them the end of the range and the wish
    // for history.
    const { isHistory, ...range } = this.candleRange(market, timeframe, since, limit, rest);
    // These options have been read or are read from `rest` below. They must not remain, because
    // `query` is spread into the request and would send them to the exchange.
    const query = this.omit(
      this.withoutMarketType(rest),
      'price',
      'until',
      'till',
      'useHistoryEndpoint',
      'useHistoryEndpointForPagination',
    );
    // Any other value, or none, leaves the price undefined, which means ordinary candles.
    const price = (['mark', 'index'] as const).find((name) => name === rest.price);
    // The same timeframe can be spelled differently for the unified account, spot and contracts,
    // so each has its own table.
    const period = this.translate(
      this.options.timeframes[isUta ? 'uta' : market.spot ? 'spot' : 'swap'],
      timeframe,
    );
    // From the start of January in a common year, 90 days reach the start of April, so four
    // monthly candles can begin within the range.
    const isOfMonths = market.contract && timeframe === '1M' && since !== undefined;
    // Four may begin in the 90 days that stand for three, and the first would be missing.
    if (isOfMonths) range.limit += 1;
    // Without a limit the recent endpoints of the classic account are asked for 1000 candles. This
    // replaces the count from `candleRange`, which the unified account and the history endpoints
    // keep.
    if (!isUta && !isHistory && limit === undefined) range.limit = MOST_CANDLES;
    const request = { symbol: market.id, [isUta ? 'interval' : 'granularity']: period, ...range };
    let response;
    if (isUta) {
      // The unified account expects the kind of price in capitals, "MARK" for "mark", and leaves
      // it out for ordinary candles.
      const terms = { type: price?.toUpperCase(), category: productType };
      response = await this.publicUtaGetV3MarketCandles({ ...request, ...terms, ...query });
    } else if (market.spot) {
      const method = isHistory
        ? 'publicSpotGetV2SpotMarketHistoryCandles'
        : 'publicSpotGetV2SpotMarketCandles';
      response = await this[method]({ ...request, ...query });
    } else if (isHistory) {
      // History has an endpoint for each kind of price, whereas the recent endpoint below takes
      // the kind as a field.
      response = await this[contractHistoryMethods[price ?? 'last']]({ ...request, productType, ...query });
    } else {
      response = await this.publicMixGetV2MixMarketCandles({
        ...request,
        productType,
        kLineType: price,
        ...query,
      });
    }
    // What is too much for the caller is cut off outside; a page of a longer list needs it.
    const count = isOfMonths ? undefined : range.limit;
    return this.parseOHLCVs(this.dataOf(response), market, timeframe, since, count);
  }

  /**
   * The options may lower the bound for single timeframes but cannot raise it above 1000.
   */
  private mostCandles(market: Market, timeframe: string): number {
    const settings = this.safeDict(this.options.fetchOHLCV, market.spot ? 'spot' : 'swap');
    return Math.min(MOST_CANDLES, this.safeInteger(settings?.maxLimitPerTimeframe, timeframe, Infinity));
  }

  /** In candles, where a request names a start. */
  private longestRange(market: Market, timeframe: string): number {
    // Gives 12 for "1w" on a contract; on spot, or for a timeframe outside the table, there is no
    // bound.
    return (market.contract && longestRanges[timeframe]) || Infinity;
  }

  /**
   * Works out the range and count of one request and whether it needs the history endpoint. The
   * result is spread into the request once `isHistory` has been taken out.
   */
  private candleRange(market: Market, timeframe: string, since: Int, limit: Int, params: Dict) {
    const longestRange = this.longestRange(market, timeframe);
    const most = limit === undefined ? USUAL_CANDLES : this.mostCandles(market, timeframe);
    // The longest range limits the count only when a start is given. A window that is too long may
    // be cut if the caller set a limit or if the timeframe has such a bound.
    const { start, end, count, until } = this.candleWindow(timeframe, since, limit, params, {
      defaultLimit: USUAL_CANDLES,
      maxLimit: since === undefined ? most : Math.min(most, longestRange),
      cutsLongRange: limit !== undefined || longestRange < Infinity,
    });
    const now = this.milliseconds();
    // A window that runs past the present ends now.
    const last = Math.min(end, now);
    const hasRange = since !== undefined || until !== undefined;
    // A timeframe without an entry counts as recent for ever: with Infinity the comparison below
    // cannot hold.
    const recentDays = this.safeInteger(
      this.options.fetchOHLCV?.maxRecentDaysPerTimeframe,
      timeframe,
      Infinity,
    );
    // One day is taken off as a margin: with 30 recent days, a range that starts 29 days ago or
    // earlier goes to the history. A request without start and end goes there only when asked to.
    const isHistory =
      params.useHistoryEndpoint === true || (hasRange && start <= now - (recentDays - 1) * DAY_MS);
    // Without a range no end is sent either, so the exchange returns its latest candles.
    if (!isHistory)
      return { isHistory, startTime: since, endTime: hasRange ? last : undefined, limit: count };

    const historyCount = Math.min(count, MOST_HISTORY_CANDLES, longestRange);
    const longest = market.contract ? NINETY_DAYS_MS : Infinity;
    // `parseTimeframe` counts in seconds, hence the factor 1000. For 200 hourly candles the span
    // is 200 hours; for 200 daily candles of a contract it is cut to 90 days.
    const span = Math.min(historyCount * this.parseTimeframe(timeframe) * 1000, longest);
    // Without a start the span is counted back from the end.
    const startTime = since ?? last - span;
    // A given start is kept and the end moves instead, so the span holds in both cases.
    return { isHistory, startTime, endTime: Math.min(last, startTime + span), limit: historyCount };
  }

  /**
   * A row is read by position: time, open, high, low, close and volume. Any further columns are
   * ignored.
   */
  override parseOHLCV(row: any[]): OHLCV {
    return [
      this.safeInteger(row, 0),
      this.safeNumber(row, 1),
      this.safeNumber(row, 2),
      this.safeNumber(row, 3),
      this.safeNumber(row, 4),
      this.safeNumber(row, 5),
    ];
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const { marginMode, query } = this.routeOf('fetchTradingFee', market, params);
    // Contracts share one business type whatever their margin mode; on spot a margin mode asks for
    // the margin rates.
    const businessType = market.spot ? (marginMode ? 'margin' : 'spot') : 'mix';
    const response = await this.privateCommonGetV2CommonTradeRate({
      symbol: market.id,
      businessType,
      ...query,
    });
    return this.parseTradingFee(this.firstOf(response), market);
  }

  /** The public rates of one product; `margin` or a `marginMode` asks for those of margin trading. */
  override async fetchTradingFees(params: Dict = {}): Promise<TradingFees> {
    await this.loadMarkets();
    // `margin` only steers the choice of endpoint below, so it is kept out of the query.
    const { margin, ...rest } = params;
    const { type, marginMode, productType, query } = this.typedRouteOf('fetchTradingFees', undefined, rest);
    let response;
    if (type === 'swap' || type === 'future') {
      response = await this.publicMixGetV2MixMarketContracts({ productType, ...query });
    } else if (type !== 'spot') {
      throw new NotSupported(`${this.id} does not support ${type} market`);
    } else if (marginMode || margin === true) {
      response = await this.publicMarginGetV2MarginCurrencies(query);
    } else {
      response = await this.publicSpotGetV2SpotPublicSymbols(query);
    }
    // The rates are read from lists of markets, one record each. Returning an empty list from
    // `flatMap` drops a record whose market is unknown.
    const fees = this.listOf(response).flatMap((raw) => {
      const market = this.marketOfRecord(raw, undefined, type === 'spot' ? 'spot' : 'contract');
      // It may have been listed since the markets were loaded.
      return market.id === undefined ? [] : this.parseTradingFee(raw, market);
    });
    return this.indexBy(fees, 'symbol');
  }

  /**
   * Reads both the account's own rates and the public lists; a `symbolType` marks a record as that
   * of a contract.
   */
  parseTradingFee(raw: Dict, market?: Market): TradingFee {
    return {
      info: raw,
      symbol: this.marketOfRecord(raw, market, raw.symbolType ? 'contract' : 'spot').symbol,
      maker: this.safeNumber(raw, 'makerFeeRate'),
      taker: this.safeNumber(raw, 'takerFeeRate'),
      percentage: undefined,
      tierBased: undefined,
    };
  }

  /** On a spot market those of isolated margin, or with `marginMode` "cross" those of the currency in `code`. */
  override async fetchMarketLeverageTiers(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Applies to spot alone, where the mode selects the endpoint. No mode counts as "isolated",
    // and "crossed" is accepted beside "cross".
    if (market.spot && !['isolated', 'cross', 'crossed'].includes(params.marginMode ?? 'isolated')) {
      throw new BadRequest(`${this.id} fetchMarketLeverageTiers() symbol does not support market ${symbol}`);
    }
    const route = this.routeOf('fetchMarketLeverageTiers', market, params, 'isolated');
    const { isUta, marginMode, productType, category, query } = route;
    let response;
    if (isUta) {
      response = await this.publicUtaGetV3MarketPositionTier({ symbol: market.id, category, ...query });
    } else if (!market.spot) {
      response = await this.publicMixGetV2MixMarketQueryPositionLever({
        productType,
        symbol: market.id,
        ...query,
      });
    } else if (marginMode === 'isolated') {
      response = await this.privateMarginGetV2MarginIsolatedTierData({ symbol: market.id, ...query });
    } else {
      // Cross tiers belong to a currency and not to a market, so `code` is taken out and sent as
      // the id of its coin.
      const { code, ...others } = query;
      if (!code)
        throw new ArgumentsRequired(`${this.id} fetchMarketLeverageTiers() requires a code argument`);
      response = await this.privateMarginGetV2MarginCrossedTierData({
        coin: this.currency(code).id,
        ...others,
      });
    }
    return this.parseMarketLeverageTiers(this.listOf(response), market);
  }

  /** A tier that names no lower bound begins where the one before it ends. */
  override parseMarketLeverageTiers(tiers: Dict[], market?: Market): LeverageTier[] {
    // Carried from one tier to the next, which requires the tiers to arrive in ascending order.
    let maxNotional: Num = 0;
    return this.recordsOf(tiers).map((raw) => {
      // Tiers that name just their ends, 1000 and 5000, become 0 to 1000 and 1000 to 5000. A
      // stated lower bound of zero is kept, since `??` replaces only what is absent.
      const minNotional = this.safeNumber2(raw, 'startUnit', 'minTierValue') ?? maxNotional;
      // Must be set after the lower bound is read, or a tier would begin at its own end.
      maxNotional = this.safeNumberN(raw, [
        'endUnit',
        'maxBorrowableAmount',
        'baseMaxBorrowableAmount',
        'maxTierValue',
      ]);
      // The currency is the coin that the tier names, else the one in which the market settles,
      // else the base of the market.
      return {
        tier: this.safeInteger2(raw, 'level', 'tier'),
        symbol: this.marketOfRecord(raw, market, 'contract').symbol,
        currency:
          this.safeCurrencyCode(this.safeString2(raw, 'coin', 'baseCoin')) ?? market?.settle ?? market?.base,
        minNotional,
        maxNotional,
        maintenanceMarginRate: this.safeNumberN(raw, ['keepMarginRate', 'maintainMarginRate', 'mmr']),
        maxLeverage: this.safeNumber(raw, 'leverage'),
        info: raw,
      };
    });
  }
}
