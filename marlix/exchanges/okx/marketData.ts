/*
 * Asks public endpoints for order books, tickers, mark prices, trades, candles and funding rates,
 * and turns the raw records into unified ones. A fetch loads the markets before it looks up a
 * symbol, picks an endpoint where there are several, by depth, age or kind of market, and passes
 * the data to a parser. The helpers for time bounds, page cursors and unknown contract sizes are
 * protected, so that subclasses can use them for their own lists.
 */
import { ArgumentsRequired } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  FundingRateHistoryEntry,
  Int,
  Market,
  OHLCV,
  Order,
  Str,
  Strings,
  Ticker,
  Trade,
} from '../../base/records.ts';
import type { ListRule } from '../../base/exchange/calls/pages.ts';
import { OkxMarkets } from './markets.ts';

const liquidityRoles = { T: 'taker', M: 'maker' };
/** Older candles are kept on endpoints of their own. */
const RECENT_CANDLES = 1439;
const USUAL_CANDLES = 100;
/**
 * In seconds, as `parseTimeframe` counts: 6 × 3600.
 */
const SIX_HOURS = 21600;
const MOST_OLD_TRADES = 100;
const HISTORY_OF_TRADES = 'publicGetMarketHistoryTrades';

/** Prices, books, trades and candles. */
export class OkxMarketData extends OkxMarkets {
  /** The exchange leaves out the record at the time itself. */
  protected justBefore(since: Int): Int {
    // A `since` of 1000 is sent as 999, so that a record at 1000 is included. Zero stays 0 rather
    // than becoming negative, and undefined stays undefined, which sets no bound.
    return since === undefined ? undefined : Math.max(since - 1, 0);
  }

  /** The exchange goes on from the oldest id of a page, where `fetchPagesByCursor` finds it then. */
  protected markOldest(records: Dict[], ...idKeys: string[]): Dict[] {
    // Relies on the list coming newest first, as the last record is taken for the oldest. Several
    // keys may be given, for records that name their id differently.
    return this.withPageCursor(records, 'oldestId', this.textOf(records.at(-1), ...idKeys));
  }

  /** Options have no history of trades, and callers may choose the list of the latest. */
  override historyRuleOf(method: string, symbol: Str, params: Dict): ListRule {
    const rule = super.historyRuleOf(method, symbol, params);
    if (method !== 'fetchTrades') return rule;
    // `fetchTrades` cannot do without a symbol, but other methods may have none, so this test must
    // stay below the early return.
    const isOption = this.optionName!.test(symbol!);
    return isOption || (params.method ?? HISTORY_OF_TRADES) !== HISTORY_OF_TRADES ? {} : rule;
  }

  /** How much a contract counts that is no longer listed is unknown: its number then tells no cost. */
  protected withKnownCost<Found extends Order | Trade>(record: Found): Found {
    const id = this.safeString(record.info, 'instId', '');
    // Spot ids have two parts, as in `BTC-USDT`; a third, as in `BTC-USDT-SWAP`, marks a contract.
    const isContract = id.split('-').length > 2;
    return isContract && !this.safeList(this.markets_by_id, id) ? { ...record, cost: undefined } : record;
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [method, query] = this.handleOptionAndParams(params, 'fetchOrderBook', 'method');
    const isFullWanted = method === 'publicGetMarketBooksFull';
    const depth = limit ?? (isFullWanted ? 5000 : 100);
    const request = { instId: market.id, sz: depth, ...query };
    // A depth of 400 still uses the usual book, while 401 switches to the full one even if that
    // was not asked for. An `sz` in the parameters changes the request but not this choice.
    const response =
      isFullWanted || depth > 400
        ? await this.publicGetMarketBooksFull(request)
        : await this.publicGetMarketBooks(request);
    const book = this.firstOf(response);
    return this.parseOrderBook(book, market.symbol, this.safeInteger(book, 'ts'));
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetMarketTicker({ instId: market.id, ...params });
    return this.parseTicker(this.firstOf(response), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const request = this.quotesRequest('fetchTickers', symbols, params);
    return this.parseTickers(this.dataOf(await this.publicGetMarketTickers(request)), symbols);
  }

  override async fetchMarkPrice(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { instType: this.marginTypeOf(market.type), instId: market.id, ...params };
    const response = await this.publicGetPublicMarkPrice(request);
    // `parseTicker` reads `markPx` as well, so mark prices need no parser of their own.
    return this.parseTicker(this.firstOf(response), market);
  }

  override async fetchMarkPrices(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const request = this.quotesRequest('fetchMarkPrices', symbols, params, 'swap');
    // Comes after `quotesRequest`, which has to see the plain type to recognise options.
    request.instType = this.marginTypeOf(request.instType);
    return this.parseTickers(this.dataOf(await this.publicGetPublicMarkPrice(request)), symbols);
  }

  /** Asks for all markets of one type; options by their underlying. */
  private quotesRequest(methodName: string, symbols: Strings, params: Dict, defaultType?: string): Dict {
    const market = this.getMarketFromSymbols(this.marketSymbols(symbols));
    const [type, query] = this.handleMarketTypeAndParams(methodName, market, params, defaultType);
    const request = { instType: this.convertToInstrumentType(type) };
    if (request.instType !== 'OPTION') return { ...request, ...query };
    // The setting may be one text or a list: `flat` makes a list of either, and the first entry is
    // used.
    const usual = [this.safeValue(this.options, 'defaultUnderlying', 'BTC-USD')].flat()[0];
    const underlying = this.underlyingOf(query, { uly: query.marketId }, market?.info, { uly: usual });
    if (underlying.instFamily) return { ...request, ...underlying, ...query };
    throw new ArgumentsRequired(
      `${this.id} ${methodName}() requires an underlying uly or marketId parameter for options markets`,
    );
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    const instrumentType = this.textOf(raw, 'instType');
    // Serves to tell spot from contracts: `MARGIN` shares the spot markets, and other types,
    // `FUTURES` and `OPTION` included, go as `swap`. Without `instType` it stays undefined.
    const type = instrumentType && (['SPOT', 'MARGIN'].includes(instrumentType) ? 'spot' : 'swap');
    const own = this.safeMarket(this.safeString(raw, 'instId'), market, '-', type);
    // `volCcy24h` changes its meaning with the market: for spot it is the volume in the quote
    // currency, for contracts that in the base currency. Hence contracts get no quote volume.
    const ticker = {
      symbol: own.symbol,
      timestamp: this.safeInteger(raw, 'ts'),
      high: this.safeString(raw, 'high24h'),
      low: this.safeString(raw, 'low24h'),
      bid: this.safeString(raw, 'bidPx'),
      bidVolume: this.safeString(raw, 'bidSz'),
      ask: this.safeString(raw, 'askPx'),
      askVolume: this.safeString(raw, 'askSz'),
      open: this.safeString(raw, 'open24h'),
      last: this.safeString(raw, 'last'),
      // Of contracts, the one is their number and the other the volume in the base currency.
      baseVolume: this.safeString(raw, own.contract || type === 'swap' ? 'volCcy24h' : 'vol24h'),
      quoteVolume: own.spot ? this.safeString(raw, 'volCcy24h') : undefined,
      markPrice: this.safeString(raw, 'markPx'),
      indexPrice: this.safeString(raw, 'idxPx'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (this.wantsPages('fetchTrades', params)) {
      // Only the history can be read page by page.
      const query = { method: HISTORY_OF_TRADES, ...params };
      return this.fetchPagesByCursor('fetchTrades', symbol, since, limit, query, MOST_OLD_TRADES);
    }
    const [method, others] = this.handleOptionAndParams(
      params,
      'fetchTrades',
      'method',
      'publicGetMarketTrades',
    );
    const isHistory = method === HISTORY_OF_TRADES;
    // A limit of 250 becomes 100 for the history; without a limit the number is left to the
    // exchange.
    const count = isHistory && limit !== undefined ? Math.min(limit, MOST_OLD_TRADES) : limit;
    // A history is read by time, and by id where one moment has more trades than a page.
    const query = others.after && this.isPartOfHistory(params) ? { ...others, type: '1' } : others;
    const terms = { instId: market.id, limit: market.option ? undefined : count };
    // `until` goes into `after` only with type `2`, where `after` is a time. With type `1` it
    // holds a trade id, and a time there would point to the wrong place.
    const [range, rest] = query.type === '2' ? this.handleUntilOption('after', terms, query) : [terms, query];
    const request = { ...range, ...rest };
    const response = market.option
      ? await this.publicGetPublicOptionTrades(request)
      : isHistory
        ? await this.publicGetMarketHistoryTrades(request)
        : await this.publicGetMarketTrades(request);
    // The cursor is set on the raw records before parsing, while their ids still stand under the
    // exchange's own key.
    return this.parseTrades(this.markOldest(this.dataOf(response), 'tradeId'), market, since, limit);
  }

  /** Reads public trades and the fills of own orders. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    const role = this.textOf(raw, 'execType');
    const fee = this.textOf(raw, 'fee');
    const own = this.safeMarket(this.safeString(raw, 'instId'), market, '-');
    // The keys of a fill, `fillPx` and `fillSz`, are tried before the `px` and `sz` of public
    // trades. A fee of `-0.05` becomes a cost of `0.05`, and a rebate of `0.01` a cost of `-0.01`.
    const trade = this.safeTrade(
      {
        info: raw,
        timestamp: this.safeInteger(raw, 'ts'),
        symbol: own.symbol,
        id: this.textOf(raw, 'tradeId'),
        order: this.textOf(raw, 'ordId'),
        type: undefined,
        takerOrMaker: this.translate(liquidityRoles, role),
        side: this.textOf(raw, 'side'),
        price: this.textOf(raw, 'fillPx', 'px'),
        amount: this.textOf(raw, 'fillSz', 'sz'),
        cost: undefined,
        // The exchange writes what it takes as a negative number.
        fee: fee && {
          cost: Precise.stringNeg(fee),
          currency: this.safeCurrencyCode(this.textOf(raw, 'feeCcy')),
        },
      },
      own,
    );
    // Has to follow `safeTrade`, since it clears the cost on the finished trade.
    return this.withKnownCost(trade);
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const { price, until: last, type, ...query } = params;
    // The exchange leaves out the end.
    const until = last ? Number(last) + 1 : last;
    const isOfPrice = price === 'mark' || price === 'index';
    const mostCandles = isOfPrice ? 100 : 300;
    if (this.wantsPages('fetchOHLCV', params)) {
      const pageSize = Math.min(200, mostCandles);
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
    const duration = this.parseTimeframe(timeframe) * 1000;
    const wanted = Math.min(limit ?? USUAL_CANDLES, mostCandles);
    const now = this.milliseconds();
    const oldest = since ?? (until ?? now) - wanted * duration;
    const settings = this.safeDict(this.options, 'fetchOHLCV');
    // With `1m` the reach is 1439 minutes, just short of a day: a start two days back uses the
    // history, one an hour back the recent list.
    const isOld = oldest < now - RECENT_CANDLES * duration;
    // A type named by the caller comes first, then the one in the settings; the age decides if
    // neither is there.
    const kind = type ?? this.safeString(settings, 'type', isOld ? 'HistoryCandles' : 'Candles');
    const isHistory = kind === 'HistoryCandles';
    // With no limit the history gives a full page, 300 or 100 by the kind of price, while the
    // recent list gives 100. A limit of 500 is cut to the same maximum in both.
    const count = isHistory ? Math.min(limit ?? mostCandles, mostCandles) : wanted;
    // With `1h` candles, a count of 100 and a `since`, `after` is 100 hours past `since`, or
    // `until` if that is earlier. Without `since`, `before` stays undefined and `until` alone
    // bounds the range.
    const request = {
      // An index has the name of its instrument family.
      instId: price === 'index' ? (this.textOf(market.info, 'instFamily') ?? market.id) : market.id,
      bar: this.barOf(timeframe),
      limit: count,
      before: this.justBefore(since),
      // Of a longer range the exchange would give the newest candles.
      after: this.valueIsDefined(since) ? Math.min(since! + duration * count, until ?? Infinity) : until,
      ...query,
    };
    const response = await this.candlesOf(price, isHistory, request);
    return this.parseOHLCVs(this.dataOf(response), market, timeframe, since, count);
  }

  /** The exchange's days begin at 16:00 UTC unless they are asked for as those of UTC. */
  protected barOf(timeframe: string): string {
    const bar = this.timeframes[timeframe];
    if (bar === undefined) return timeframe;
    const isUtc = this.safeString(this.options.fetchOHLCV, 'timezone', 'UTC') === 'UTC';
    // `1d` is 86400 seconds and gets the `utc` ending; `4h` is 14400 and does not. A `timezone`
    // setting other than `UTC` turns the ending off.
    return isUtc && this.parseTimeframe(timeframe) >= SIX_HOURS ? `${bar}utc` : bar;
  }

  private candlesOf(price: Str, isHistory: boolean, request: Dict): Promise<any> {
    if (price === 'mark') {
      return isHistory
        ? this.publicGetMarketHistoryMarkPriceCandles(request)
        : this.publicGetMarketMarkPriceCandles(request);
    }
    if (price === 'index') {
      return isHistory
        ? this.publicGetMarketHistoryIndexCandles(request)
        : this.publicGetMarketIndexCandles(request);
    }
    return isHistory ? this.publicGetMarketHistoryCandles(request) : this.publicGetMarketCandles(request);
  }

  override parseOHLCV(raw: any[], market?: Market): OHLCV {
    const [type] = this.handleMarketTypeAndParams('fetchOHLCV', market);
    // The volume of contracts follows in the base currency; candles of mark and index prices have none.
    const volumeKey = type === 'spot' ? 5 : 6;
    // A row needs more than six fields for its volume to count; a shorter one gets undefined, so
    // that no other field is taken for a volume.
    return [
      this.safeInteger(raw, 0),
      this.safeNumber(raw, 1),
      this.safeNumber(raw, 2),
      this.safeNumber(raw, 3),
      this.safeNumber(raw, 4),
      raw.length > 6 ? this.safeNumber(raw, volumeKey) : undefined,
    ];
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // Checked before the markets are loaded, so a missing symbol fails without a request.
    this.checkRequiredArgument('fetchFundingRateHistory', symbol, 'symbol');
    await this.loadMarkets();
    if (this.wantsPages('fetchFundingRateHistory', params)) {
      return this.fetchPaginatedCallDynamic('fetchFundingRateHistory', symbol, since, limit, params, 100);
    }
    const market = this.market(symbol);
    const [request, query] = this.handleUntilOption(
      'after',
      { instId: market.id, before: this.justBefore(since), limit },
      params,
    );
    const response = await this.publicGetPublicFundingRateHistory({ ...request, ...query });
    return this.parseFundingRateHistories(this.dataOf(response), market, since, limit);
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'instId'), market),
      fundingRate: this.safeNumber(raw, 'realizedRate'),
      timestamp: this.safeInteger(raw, 'fundingTime'),
    });
  }
}
