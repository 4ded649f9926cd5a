/*
 * Reads public market data from Binance: system status, order books, tickers, prices, candles and
 * trades. A request is routed by product line (spot, linear, inverse or option): a method finds
 * the line of its market or symbols, looks up the endpoint in one of the tables below, and passes
 * the answer to a parser. The tables also define support, since a line missing from the table
 * given to `lineOfSymbols` is refused. Parsers must cope with different field names per line, and
 * where ids are shared between spot and contracts, the known line settles the symbol. Markets must
 * be loaded before any symbol is resolved.
 */
import { NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  ExchangeStatus,
  Int,
  LastPrice,
  Market,
  OHLCV,
  OrderBook,
  Str,
  Strings,
  Ticker,
  Tickers,
  Trade,
} from '../../base/records.ts';
import { BinanceBalance } from './balance.ts';
import type { ProductLine, Routes, Side } from './routing.ts';

/**
 * The span asked for on spot after `since`, and the limit below which futures take both a start
 * and an end.
 */
const HOUR = 3_600_000;
/**
 * Caps the count of a single request and, together with the longest range, the size of a page.
 */
const MOST_CANDLES = 1000;
/** Of inverse contracts. Only the candles of their premium index may span any time. */
const LONGEST_CANDLE_RANGE = 200 * 24 * HOUR;
/**
 * Also the page size when option trades of a certain time are wanted.
 */
const MOST_OPTION_TRADES = 500;

const books: Routes<ProductLine> = {
  spot: 'publicGetDepth',
  linear: 'fapiPublicGetDepth',
  inverse: 'dapiPublicGetDepth',
  option: 'eapiPublicGetDepth',
};

const tickers: Routes<ProductLine> = {
  spot: 'publicGetTicker24hr',
  linear: 'fapiPublicGetTicker24hr',
  inverse: 'dapiPublicGetTicker24hr',
  option: 'eapiPublicGetTicker',
};

/**
 * Options have no entry, and that is what makes `fetchBidsAsks` refuse them with NotSupported.
 */
const bestQuotes: Routes<Side | 'spot'> = {
  spot: 'publicGetTickerBookTicker',
  linear: 'fapiPublicGetTickerBookTicker',
  inverse: 'dapiPublicGetTickerBookTicker',
};

/**
 * A limit between two of these is rounded up and the surplus levels are cut off after parsing.
 */
const depthsOfFutures = [5, 10, 20, 50, 100, 500, 1000];
/** On spot, any depth will do. */
const depths: { [Line in ProductLine]?: number[] } = {
  linear: depthsOfFutures,
  inverse: depthsOfFutures,
  option: [10, 20, 50, 100, 500, 1000],
};

const lastPrices: Routes<Side | 'spot'> = {
  spot: 'publicGetTickerPrice',
  linear: 'fapiPublicV2GetTickerPrice',
  inverse: 'dapiPublicGetTickerPrice',
};

/**
 * Serves `fetchMarkPrice` and `fetchMarkPrices`, whose records are read by the ordinary ticker
 * parser.
 */
export const premiumIndexes: Routes<Side> = {
  linear: 'fapiPublicGetPremiumIndex',
  inverse: 'dapiPublicGetPremiumIndex',
};

const candles: Routes<ProductLine> = {
  spot: 'publicGetKlines',
  linear: 'fapiPublicGetKlines',
  inverse: 'dapiPublicGetKlines',
  option: 'eapiPublicGetKlines',
};

/**
 * Keyed by `params.price`. A missing or unknown value finds nothing here, and the plain candles
 * are used instead.
 */
const candlesByPrice = new Map<unknown, Routes<Side>>([
  ['mark', { linear: 'fapiPublicGetMarkPriceKlines', inverse: 'dapiPublicGetMarkPriceKlines' }],
  ['index', { linear: 'fapiPublicGetIndexPriceKlines', inverse: 'dapiPublicGetIndexPriceKlines' }],
  ['premiumIndex', { linear: 'fapiPublicGetPremiumIndexKlines', inverse: 'dapiPublicGetPremiumIndexKlines' }],
]);

/** The first that is the market's own, or that the setting `method` names, is asked. */
const contractTrades = [
  ['option', 'eapiPublicGetTrades'],
  ['linear', 'fapiPublicGetAggTrades'],
  ['inverse', 'dapiPublicGetAggTrades'],
] as const;

/** Only the trades of spot markets have one of these. */
const spotTradeKeys = ['isIsolated', 'M', 'orderListId', 'isMaker'];

/** Books, tickers, candles and trades. */
export class BinanceMarketData extends BinanceBalance {
  override async fetchStatus(params: Dict = {}): Promise<ExchangeStatus> {
    const response = await this.sapiGetSystemStatus(params);
    // The status code is read as a string, because the keys of the table are strings.
    const status = this.translate({ '0': 'ok', '1': 'maintenance' }, this.safeString(response, 'status'));
    return { status, updated: undefined, eta: undefined, url: undefined, info: response };
  }

  /** With `params.rpi` the book of a linear contract includes the orders of retail price improvement. */
  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const line = this.lineOf(market);
    // `rpi` is a switch of this method, not a parameter of the exchange, so it is kept out of the
    // request. On lines other than linear it has no effect.
    const { rpi, ...query } = params;
    const response =
      rpi === true && line === 'linear'
        ? await this.fapiPublicGetRpiDepth({ symbol: market.id, limit: 1000, ...query })
        : await this[books[line]]({ symbol: market.id, limit: this.depthOf(line, limit), ...query });
    // The answer may be deeper than wanted, above all the fixed 1000 levels of the `rpi` request,
    // so the caller's limit goes along for the cut.
    return this.parseBookOfDepth(response, market, limit);
  }

  /** The smallest that the exchange lists, and that holds all the wanted levels. */
  protected depthOf(line: ProductLine, limit: Int): Int {
    const listed = depths[line];
    // On linear contracts a limit of 30 becomes 50, and `parseBookOfDepth` later cuts the book
    // back to 30. Spot lists no depths, so its limit passes unchanged, as does a missing or zero
    // limit on any line.
    return listed && limit ? this.findNearestCeiling(listed, limit) : limit;
  }

  protected parseBookOfDepth(response: unknown, { symbol }: Market, limit: Int): OrderBook {
    const book = this.parseOrderBook(response, symbol, this.safeInteger(response, 'T'));
    // The sequence number of the book has one of two names, depending on which endpoint answered.
    book.nonce = this.safeInteger2(response, 'lastUpdateId', 'u');
    return this.cutOrderBook(book, limit);
  }

  /** With `params.rolling` a spot ticker covers the exchange's `windowSize`, not 24 hours. */
  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const line = this.lineOf(market);
    const { rolling, ...query } = params;
    // For other lines `rolling` is dropped and the usual ticker is fetched.
    const endpoint = rolling === true && line === 'spot' ? 'publicGetTicker' : tickers[line];
    const response = await this[endpoint]({ symbol: market.id, ...query });
    return this.tickerOfLine(line, this.recordOf(response), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // Taken out first, so that neither the choice of the line nor the request sees it.
    const { rolling, ...others } = params;
    const [line, query] = this.lineOfSymbols('fetchTickers', tickers, symbols, others);
    // Spot is asked for just the wanted markets. For other lines `symbols` is undefined here, and
    // the answer is narrowed down after parsing.
    const request = { symbols: this.spotIdList(line, symbols), ...query };
    if (rolling === true && line === 'spot') {
      return this.parseTickersForRolling(await this.publicGetTicker(request), symbols);
    }
    return this.tickersOfLine(line, await this[tickers[line]](request), symbols);
  }

  override async fetchBidsAsks(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const [line, query] = this.lineOfSymbols('fetchBidsAsks', bestQuotes, symbols, params);
    // Follows the same path as `fetchTickers`: spot gets a list of ids, and `tickersOfLine`
    // filters the answer for every line.
    const response = await this[bestQuotes[line]]({ symbols: this.spotIdList(line, symbols), ...query });
    return this.tickersOfLine(line, response, symbols);
  }

  override async fetchLastPrices(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const [line, query] = this.lineOfSymbols('fetchLastPrices', lastPrices, symbols, params);
    // No ids are sent, even on spot, so the narrowing to `symbols` is left to the parser.
    return this.parseLastPrices(this.listOf(await this[lastPrices[line]](query)), symbols);
  }

  override async fetchMarkPrice(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The side picks the endpoint and also goes to `tickerOfLine`, which then resolves the id as
    // that of a contract.
    const [side, query] = this.markPriceSide('fetchMarkPrice', market, params);
    const response = await this[premiumIndexes[side]]({ symbol: market.id, ...query });
    return this.tickerOfLine(side, this.recordOf(response), market);
  }

  override async fetchMarkPrices(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The first market stands for the whole list, as one request goes to a single endpoint.
    // Without symbols there is no market, and the type comes from the params or the defaults.
    const [side, query] = this.markPriceSide('fetchMarkPrices', this.firstOfAlike(symbols), params);
    return this.tickersOfLine(side, await this[premiumIndexes[side]](query), symbols);
  }

  private markPriceSide(operation: string, market: Market | undefined, params: Dict): [Side, Dict] {
    // "swap" is the type to fall back on, as mark prices belong to contracts. The type that was
    // found is also needed for the error text below.
    const [type, others] = this.handleMarketTypeAndParams(operation, market, params, 'swap');
    return this.contractSide(
      operation,
      market,
      others,
      `${operation}() does not support ${type} markets yet`,
    );
  }

  /** The first market of a list in which all must be of one type and sub-type. */
  protected firstOfAlike(symbols: Strings): Market | undefined {
    // Resolves symbols through the loaded markets, so callers must load these first.
    return this.getMarketFromSymbols(this.marketSymbols(symbols, undefined, true, true, true));
  }

  /**
   * Finds the product line for a list of symbols and returns it with the params that remain. An
   * option market comes first, then a linear or inverse side, then the bare type "spot" or
   * "option". Anything else gives an empty string, which is a key of no table and so ends in the
   * error.
   */
  private lineOfSymbols<Line extends ProductLine>(
    operation: string,
    routes: Routes<Line>,
    symbols: Strings,
    params: Dict,
  ): [Line, Dict] {
    const market = this.firstOfAlike(symbols);
    const [type, others] = this.handleMarketTypeAndParams(operation, market, params);
    const [side, query] = this.handleSide(operation, market, type, others);
    // An option is linear, but the futures know nothing of it.
    const line = market?.option ? 'option' : (side ?? (type === 'spot' || type === 'option' ? type : ''));
    // The table of the calling method decides: an option symbol passes for `fetchTickers`, whose
    // table has that line, but fails for `fetchLastPrices`, whose table does not. This check is
    // also what justifies the cast to `Line`.
    if (Object.hasOwn(routes, line)) return [line as Line, query];
    throw new NotSupported(`${this.id} ${operation}() does not support ${type} markets yet`);
  }

  /** Only the spot endpoints can be asked for some markets. */
  private spotIdList(line: ProductLine, symbols: Strings): Str {
    // An empty list counts as none, so the exchange is not sent an empty array. Otherwise the ids
    // go as one JSON string, such as ["BTCUSDT","ETHUSDT"].
    return line === 'spot' && symbols?.length ? this.json(this.marketIds(symbols)) : undefined;
  }

  /** The endpoints for all markets answer with a bare record when the exchange's own `symbol` is given. */
  protected listOf(response: unknown): Dict[] {
    // Wrapping the bare record lets callers map over the answer in both cases.
    return this.isDictionary(response) ? [response] : this.recordsOf(response);
  }

  /**
   * Rolling tickers exist for spot alone, so the line is fixed.
   */
  parseTickersForRolling(response: Dict[], symbols?: Strings): Tickers {
    return this.tickersOfLine('spot', response, symbols);
  }

  /**
   * No market is passed to the parser, since each record names its own. The symbols are brought
   * into unified form before the filter compares them with the parsed ones.
   */
  private tickersOfLine(line: ProductLine, response: unknown, symbols: Strings): Tickers {
    const parsed = this.listOf(response).map((raw) => this.tickerOfLine(line, raw));
    return this.filterByArrayTickers(parsed, 'symbol', this.marketSymbols(symbols));
  }

  /** The shorter forms of a ticker do not show whether they are of spot or of the contract with the same id. */
  private tickerOfLine(line: ProductLine, raw: Dict, market?: Market): Ticker {
    // `parseTicker` has to guess the kind from the fields, while here the line is known. A spot
    // record without `bidQty` would be guessed to be a contract, so the symbol is resolved again
    // and overwritten. Keep this order: parse first, then correct.
    const ticker = this.parseTicker(raw, market);
    const kind = line === 'spot' ? 'spot' : 'contract';
    ticker.symbol = this.safeSymbol(this.safeString(raw, 'symbol'), market, undefined, kind);
    return ticker;
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    // A guess from the shape of the record: quantities of the best quotes without a `time` mean
    // spot, all else a contract. Callers that know the line go through `tickerOfLine`, which
    // replaces the resulting symbol.
    const kind = raw.time === undefined && raw.bidQty !== undefined ? 'spot' : 'contract';
    const vwap = this.safeString(raw, 'weightedAvgPrice');
    // Inverse contracts count their `volume` in contracts.
    const coins = this.safeText(raw, 'baseVolume');
    // Options give the change as a fraction and the other lines as a percentage. For an option
    // "0.05" is therefore multiplied by 100 to give "5".
    const change = this.safeString(raw, 'priceChangePercent');
    // Tickers parsed from a list come without a market, so `strikePrice` marks the option there.
    const isOfOption = market?.option || raw.strikePrice !== undefined;
    // Values stay strings so that no digits are lost before `safeTicker`. Where `baseVolume` is
    // present, the quote volume is computed: "20" coins at an average of "50000" give "1000000".
    // Otherwise `volume` and the exchange's own quote figure are taken.
    const ticker = {
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, undefined, kind),
      timestamp: this.safeInteger2(raw, 'closeTime', 'time'),
      high: this.safeString2(raw, 'highPrice', 'high'),
      low: this.safeString2(raw, 'lowPrice', 'low'),
      bid: this.safeString(raw, 'bidPrice'),
      bidVolume: this.safeString(raw, 'bidQty'),
      ask: this.safeString(raw, 'askPrice'),
      askVolume: this.safeString(raw, 'askQty'),
      vwap,
      open: this.safeString2(raw, 'openPrice', 'open'),
      last: this.safeString(raw, 'lastPrice'),
      previousClose: this.safeString(raw, 'prevClosePrice'),
      change: this.safeString(raw, 'priceChange'),
      percentage: isOfOption ? Precise.stringMul(change, '100') : change,
      baseVolume: coins ?? this.safeString(raw, 'volume'),
      quoteVolume: coins ? Precise.stringMul(coins, vwap) : this.safeString2(raw, 'quoteVolume', 'amount'),
      markPrice: this.safeString(raw, 'markPrice'),
      indexPrice: this.safeString(raw, 'indexPrice'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  /**
   * The presence of `time` tells the kind: a record without it is resolved as spot, one with it as
   * a contract. A price of zero is treated as missing.
   */
  override parseLastPrice(raw: Dict, market?: Market): LastPrice {
    const timestamp = this.safeInteger(raw, 'time');
    return this.withDatetimes({
      symbol: this.marketOf(raw, market, timestamp === undefined ? 'spot' : 'swap').symbol,
      timestamp,
      price: this.safeNumberOmitZero(raw, 'price'),
      side: undefined,
      info: raw,
    });
  }

  /** Reads `params.price` ("mark", "index", "premiumIndex"), `until` and `paginate`. */
  override async fetchOHLCV(
    symbol: string,
    timeframe = '1m',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<OHLCV[]> {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Worked out before paging, since it bounds the page size as well as the range of a single
    // request.
    const most = this.mostCandlesOf(market, timeframe, params.price);
    if (this.wantsPages('fetchOHLCV', params)) {
      const [wanted, others] = this.handleMaxEntriesPerRequestAndParams('fetchOHLCV', most, params);
      // A page may be smaller than the caller wished but never larger than one request can cover,
      // as a page that came back short would leave gaps between it and the next.
      const terms = { ...others, maxEntriesPerRequest: Math.min(wanted, most) };
      return this.fetchPaginatedCallDeterministic('fetchOHLCV', symbol, since, limit, timeframe, terms);
    }
    const [until, { price, ...query }] = this.handleParamInteger(params, 'until');
    // With both ends given the caller wants what lies between them, so the default count rises
    // from 500 to 1000. A larger limit is cut to 1000 in either case.
    const isRange = since !== undefined && until !== undefined;
    const count = Math.min(limit ?? (isRange ? MOST_CANDLES : 500), MOST_CANDLES);
    // Of an inverse contract the latest candles before the end would come.
    const reach =
      market.inverse && since
        ? Math.min(
            this.milliseconds(),
            since + Math.min(count, most) * this.parseTimeframe(timeframe) * 1000 - 1,
            until ?? Infinity,
          )
        : undefined;
    // Index prices belong to a pair, not to a contract, so "BTCUSD_PERP" is cut to "BTCUSD"; an id
    // without an underscore stays whole. For an inverse contract with a start, the end is the
    // computed one: 100 candles of "1h" end at `since` + 359,999,999 ms, unless `until` or the
    // present comes sooner.
    const request = {
      interval: this.safeString(this.timeframes, timeframe, timeframe),
      limit: count,
      ...(price === 'index' ? { pair: market.id.split('_')[0] } : { symbol: market.id }),
      startTime: since,
      endTime: reach ?? until,
    };
    // Options have no candles by price, so `params.price` does not change their endpoint.
    const ofPrice = market.option ? undefined : candlesByPrice.get(price);
    const endpoint = ofPrice?.[market.inverse ? 'inverse' : 'linear'] ?? candles[this.lineOf(market)];
    // The capped count, not the caller's limit, goes to the parser, so both request and result
    // keep to the same number.
    return this.parseOHLCVs(await this[endpoint]({ ...request, ...query }), market, timeframe, since, count);
  }

  /** How many candles the range of a request may hold. */
  private mostCandlesOf({ inverse }: Market, timeframe: string, price: unknown): number {
    // Other contracts, spot and the premium index are bound by the count alone.
    if (!inverse || price === 'premiumIndex') return MOST_CANDLES;
    // Long candles reach the limit of 200 days before that of 1000 entries: "1d" allows 200 and
    // "1w" 28, while "1h" would allow 4800 and is cut to 1000. Rounding down keeps the range
    // within the limit.
    return Math.min(MOST_CANDLES, Math.floor(LONGEST_CANDLE_RANGE / (this.parseTimeframe(timeframe) * 1000)));
  }

  /** Options name the values of a candle. */
  override parseOHLCV(raw: any, market?: Market): OHLCV {
    // Arrays are read by position and the records of options by name, which is why both keys are
    // tried. For inverse contracts position 5 counts contracts, so the volume in coins is taken
    // from position 7.
    return [
      this.safeInteger2(raw, 0, 'openTime'),
      this.safeNumber2(raw, 1, 'open'),
      this.safeNumber2(raw, 2, 'high'),
      this.safeNumber2(raw, 3, 'low'),
      this.safeNumber2(raw, 4, 'close'),
      this.safeNumber2(raw, market?.inverse ? 7 : 5, 'volume'),
    ];
  }

  /** On spot, one hour from `since` on is asked for, unless `params.until` ends it. */
  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    await this.loadMarkets();
    if (this.wantsPages('fetchTrades', params)) {
      return this.fetchPaginatedCallDynamic('fetchTrades', symbol, since, limit, params);
    }
    const market = this.market(symbol);
    // Options leave here, before the handling of start and end times, as their endpoint takes
    // neither.
    if (market.option) return this.fetchOptionTrades(market, since, limit, params);
    const isOfFutures = market.contract;
    // Futures take both times only if they lie less than an hour apart: else later trades are cut from the answer.
    const isOpenEnded =
      isOfFutures && since !== undefined && this.safeInteger(params, 'until', Infinity) - since >= HOUR;
    const [until, others] = isOpenEnded ? [undefined, params] : this.handleParamInteger(params, 'until');
    // The empty string as default lets `includes` be called below when no method is set.
    const usualMethod = this.safeString(this.options, 'fetchTradesMethod', '');
    const [method, query] = this.handleParamString2(others, 'fetchTradesMethod', 'method', usualMethod);
    const mostOfFutures = method.includes('GetHistoricalTrades') ? 500 : 1000;
    // In effect this serves spot: a futures request with a start is either open-ended or has an
    // `until` of its own.
    const usualEnd = since === undefined || isOpenEnded ? undefined : since + HOUR;
    const range = { startTime: since, endTime: until ?? usualEnd };
    const request = {
      symbol: market.id,
      ...range,
      limit: limit && isOfFutures ? Math.min(limit, mostOfFutures) : limit,
    };
    // A linear market matches the second entry by its own flag. A spot market matches none unless
    // `method` names one; the empty array then leaves the endpoint undefined, and the spot one is
    // used.
    const [, endpoint] = contractTrades.find(([line, name]) => market[line] || method === name) ?? [];
    const response = await this[endpoint ?? 'publicGetAggTrades']({ ...request, ...query });
    return this.parseTrades(response, market, since, limit);
  }

  /** The exchange gives only the latest ones: those of a certain time are picked out of the largest page. */
  private async fetchOptionTrades(market: Market, since: Int, limit: Int, params: Dict): Promise<Trade[]> {
    const [until, query] = this.handleParamInteger(params, 'until');
    // Either bound is enough to ask for the full page. With the caller's limit of 10, the exchange
    // would return the 10 latest trades, which may all lie after `until`.
    const isTimed = since !== undefined || until !== undefined;
    const request = {
      symbol: market.id,
      limit: isTimed ? MOST_OPTION_TRADES : limit && Math.min(limit, MOST_OPTION_TRADES),
    };
    const response = await this.eapiPublicGetTrades({ ...request, ...query });
    // Neither `since` nor the limit is passed to the parser, because the limit must count just the
    // trades that remain after this filter. The negated comparison keeps a trade without a
    // timestamp, and a missing `until` keeps them all.
    const trades = this.parseTrades(response, market).filter(
      ({ timestamp }) => !(timestamp! > (until ?? Infinity)),
    );
    return this.filterBySinceLimit(trades, since, limit);
  }

  /** Reads public, aggregated and own trades of every product line. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    // Must come first: these records have quite different fields and would yield an almost empty
    // trade below.
    if (raw.isDustTrade !== undefined) return this.parseDustTrade(raw, market);
    // The kind matters because spot and contract may share an id. One spot key is enough to settle
    // it, whatever its value, even false.
    const own = this.marketOf(
      raw,
      market,
      spotTradeKeys.some((key) => raw[key] !== undefined) ? 'spot' : 'contract',
    );
    const isMaker = this.safeBool2(raw, 'maker', 'isMaker');
    const commission = this.safeText(raw, 'commission');
    // The field names of all endpoints are tried in turn, the short ones being those of aggregated
    // trades. The cost of an inverse contract is in the base coin, hence `baseQty`. Without a
    // commission the fee stays undefined.
    const trade: Dict = {
      info: raw,
      id: this.safeStringN(raw, ['t', 'a', 'tradeId', 'id']),
      order: this.safeString(raw, 'orderId'),
      timestamp: this.safeInteger2(raw, 'T', 'time'),
      symbol: own.symbol,
      type: this.safeStringLower(raw, 'type'),
      side: this.sideOfTrade(raw),
      takerOrMaker: isMaker === undefined ? undefined : isMaker ? 'maker' : 'taker',
      price: this.safeString2(raw, 'p', 'price'),
      amount: this.safeStringN(raw, ['quantity', 'q', 'qty']),
      cost: this.safeString(raw, own.inverse ? 'baseQty' : 'quoteQty'),
      fee: commission && {
        cost: commission,
        currency: this.safeCurrencyCode(this.safeString(raw, 'commissionAsset')),
      },
    };
    // `optionSide` marks the option when no option market was found. The conversion must run
    // before `safeTrade`, so that this gets amounts without a sign.
    const isOption = own.option || raw.optionSide !== undefined;
    return this.safeTrade(isOption ? this.asOptionTrade(trade, raw) : trade, own);
  }

  /** A public trade has the side of its taker. */
  private sideOfTrade(raw: Dict): Str {
    // If the buyer was the maker, the taker sold, so true means "sell". This flag is checked
    // first, and own trades without it fall through to `side` and then to `isBuyer`.
    const isBuyerMaker = this.safeBool2(raw, 'm', 'isBuyerMaker');
    if (isBuyerMaker !== undefined) return isBuyerMaker ? 'sell' : 'buy';
    const isBuyer = this.safeBool(raw, 'isBuyer');
    return (
      this.safeStringLower(raw, 'side') || (isBuyer === undefined ? undefined : isBuyer ? 'buy' : 'sell')
    );
  }

  /** The side of an option's trade may be 1 or -1. The amounts of a sale, and a fee that was paid, are below zero. */
  private asOptionTrade(trade: Dict, raw: Dict): Dict {
    // The sign is turned round, so a paid fee of "-0.5" becomes a cost of "0.5" and a rebate
    // becomes negative.
    const fee = Precise.stringNeg(this.safeText(raw, 'fee'));
    const currency = this.safeCurrencyCode(this.safeText(raw, 'quoteAsset') ?? 'USDT');
    // Any side other than "buy" or "1" becomes "sell", so "-1" needs no case of its own. The
    // direction is thus kept in `side` when an amount of "-2" becomes "2". Without a `fee` field,
    // the fee already read from the commission remains.
    return {
      ...trade,
      side: trade.side === 'buy' || trade.side === '1' ? 'buy' : 'sell',
      takerOrMaker: this.safeStringLower(raw, 'liquidity'),
      amount: Precise.stringAbs(trade.amount),
      cost: Precise.stringAbs(trade.cost),
      fee: fee ? { cost: fee, currency } : trade.fee,
    };
  }

  /** Small remains are turned into one coin: a purchase where that is traded in the asset, else a sale of the asset. */
  parseDustTrade(raw: Dict, market?: Market): Trade {
    const target = this.safeCurrencyCode(this.safeText(raw, 'targetAsset') ?? 'BNB');
    const code = this.safeCurrencyCode(this.safeString(raw, 'fromAsset'));
    // The loaded markets decide the direction. If BNB/USDT is listed, turning USDT into BNB is a
    // purchase on it; if BNB/ADA is not, turning ADA into BNB is a sale on ADA/BNB.
    const isBuy = this.safeDict(this.markets, `${target}/${code}`) !== undefined;
    const given = this.safeString(raw, 'amount');
    const received = this.safeString(raw, 'transferedAmount');
    // The amount must be in the base and the cost in the quote, so the two swap with the
    // direction. Giving 5 USDT for 0.01 BNB is a purchase of 0.01 at a price of 500; giving 100
    // ADA for 0.05 BNB is a sale of 100 at 0.0005.
    const [amount, cost] = isBuy ? [received, given] : [given, received];
    // The service charge is counted in the coin received, whichever direction the trade has.
    const fee = { currency: target, cost: this.safeNumber(raw, 'serviceChargeAmount') };
    // The result is built directly, without `safeTrade`, so the numbers are parsed and `fees` is
    // filled here. The price is divided as strings to avoid rounding errors of floating point.
    return this.withDatetimes({
      id: undefined,
      timestamp: this.safeInteger(raw, 'operateTime'),
      symbol: code && (isBuy ? `${target}/${code}` : `${code}/${target}`),
      order: this.safeString(raw, 'transId'),
      type: undefined,
      takerOrMaker: undefined,
      side: isBuy ? 'buy' : 'sell',
      amount: this.parseNumber(amount),
      price: this.parseNumber(Precise.stringDiv(cost, amount)),
      cost: this.parseNumber(cost),
      fee,
      fees: [fee],
      info: raw,
    });
  }
}
