/*
 * Fetches public market data and turns the exchange's records into unified markets, tickers, order
 * books, trades, candles and funding rates. A typical fetch loads the markets, resolves the symbol
 * to an `instId`, calls one endpoint with the caller's parameters spread last so that they win,
 * and passes the answer to the matching parse method. Trades, candles and funding rate histories
 * can also go through paging helpers. The rate history goes further and joins several pages by
 * itself when a start is given.
 */
import { ExchangeError } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  FundingRate,
  FundingRateHistoryEntry,
  Int,
  Market,
  OHLCV,
  Str,
  Strings,
  Trade,
} from '../../base/records.ts';
import { BlofinCore } from './core.ts';

/** The usual one. */
const FUNDING_INTERVAL = '8h';
/**
 * The size of a full page of rates. `fetchRatesOfRange` takes a shorter page for the last one, so
 * a value above what the exchange really returns would end the reading too early.
 */
const MOST_RATES = 100;

/** Markets, prices, trades, candles and funding rates. */
export class BlofinMarketData extends BlofinCore {
  override async fetchMarkets(params: Dict = {}) {
    const response = await this.publicGetMarketInstruments(params);
    return this.withoutSpotLookalikes(this.parseMarkets(response.data), ({ spot, swap }) => spot || swap);
  }

  override parseMarket(raw: Dict): Market {
    const type = this.safeStringLower(raw, 'instType');
    const quoteId = this.safeString(raw, 'quoteCurrency');
    const isInverse = this.safeString(raw, 'contractType') === 'inverse';
    // Fees are looked up under the type of the market, such as 'swap', and fall back to the
    // general 'trading' entry when the type is missing or has none of its own.
    const fees = this.safeDict2(this.fees, type ?? 'trading', 'trading');
    // A missing leverage counts as '100', and anything below '1' is raised to '1', so the upper
    // limit never falls under the lower limit of 1 set below.
    const maxLeverage = Precise.stringMax(this.safeText(raw, 'maxLeverage') ?? '100', '1');
    const isContract = type === 'swap' || type === 'future';
    // The settle currency is the quote currency unless the contract is inverse and names another.
    // A contract size is set for swaps and futures alone. Spot markets allow margin only when
    // their leverage is above 1.
    const market = this.buildMarket({
      id: this.safeString(raw, 'instId'),
      baseId: this.safeString(raw, 'baseCurrency'),
      quoteId,
      settleId: (isInverse ? this.safeText(raw, 'settleCurrency') : undefined) ?? quoteId,
      type: type || 'spot',
      margin: type === 'spot' && Precise.stringGt(maxLeverage, '1'),
      active: this.safeString(raw, 'state') === 'live',
      taker: this.safeNumber(fees, 'taker'),
      maker: this.safeNumber(fees, 'maker'),
      contractSize: isContract ? this.safeNumber(raw, 'contractValue') : undefined,
      created: this.safeInteger(raw, 'listTime'),
      precision: { amount: this.safeNumber(raw, 'lotSize'), price: this.safeNumber(raw, 'tickSize') },
      limits: {
        leverage: { min: 1, max: this.parseNumber(maxLeverage) },
        amount: { min: this.safeNumber(raw, 'minSize') },
      },
      info: raw,
    });
    // No expiry is told, so with its settle currency a future would take the symbol of the swap.
    return market.future && market.symbol ? { ...market, symbol: `${market.base}/${market.quote}` } : market;
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetMarketTickers({ instId: market.id, ...params });
    return this.parseTicker(this.recordOf(response.data), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    // The request names no instrument, so the answer covers more than was asked for, and the
    // choice by `wanted` happens in `parseTickers`.
    const response = await this.publicGetMarketTickers(params);
    return this.parseTickers(response.data, wanted);
  }

  override async fetchMarkPrice(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetMarketMarkPrice({ instId: market.id, ...params });
    // `data` may be one record or a list of them; wrapping and flattening gives a list in both
    // cases.
    const prices = this.recordsOf([response.data].flat());
    // A record without an `instId` is taken to belong to the market asked for, through the default
    // in the pattern. If none matches, the empty record yields a ticker without prices rather than
    // the prices of another market.
    return this.parseTicker(prices.find(({ instId = market.id }) => instId === market.id) ?? {}, market);
  }

  override parseTicker(raw: Dict, given?: Market) {
    const market = this.safeMarket(this.safeString(raw, 'instId'), given, '-');
    // The volume fields change meaning with the market. For spot, `vol24h` is the base volume and
    // `volCurrency24h` the quote volume. For contracts, `volCurrency24h` is the base volume, and
    // the quote volume stays undefined.
    const ticker = {
      symbol: market.symbol,
      timestamp: this.safeInteger(raw, 'ts'),
      last: this.safeString(raw, 'last'),
      open: this.safeString(raw, 'open24h'),
      high: this.safeString(raw, 'high24h'),
      low: this.safeString(raw, 'low24h'),
      bid: this.safeString(raw, 'bidPrice'),
      bidVolume: this.safeString(raw, 'bidSize'),
      ask: this.safeString(raw, 'askPrice'),
      askVolume: this.safeString(raw, 'askSize'),
      baseVolume: this.safeString(raw, market.spot ? 'vol24h' : 'volCurrency24h'),
      quoteVolume: market.spot ? this.safeString(raw, 'volCurrency24h') : undefined,
      indexPrice: this.safeString(raw, 'indexPrice'),
      markPrice: this.safeString(raw, 'markPrice'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetMarketBooks({ instId: market.id, size: limit ?? 50, ...params });
    const book = this.recordOf(response.data);
    return this.parseOrderBook(book, market.symbol, this.safeInteger(book, 'ts'));
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [method, query] = this.handleMethodAndParams(params, 'fetchTrades', ['publicGetMarketTrades']);
    if (this.wantsPages('fetchTrades', query)) {
      // The untouched `params` go on, not `query`, so that a method chosen there still holds for
      // the calls that fetch the pages.
      return this.fetchPagesByCursor('fetchTrades', symbol, since, limit, params);
    }
    const response = await this[method]({ instId: market.id, limit, ...query });
    // `after` leads to older trades, but parsing puts the newest one last.
    const page = this.recordsOf(response.data);
    // The id must be taken from the raw page, where the oldest trade comes last. `withPageCursor`
    // then attaches it to the page, so that the next request can continue from there.
    const oldestId = this.safeString(page.at(-1), 'tradeId');
    return this.parseTrades(this.withPageCursor(page, 'oldestId', oldestId), market, since, limit);
  }

  override parseTrade(raw: Dict, given?: Market): Trade {
    const market = this.safeMarket(this.safeString(raw, 'instId'), given, '-');
    const feeCurrency = this.safeText(raw, 'feeCurrency');
    // Only spot fills name the currency of their fee. Their instrument has the id of the swap.
    const isSpotFill = feeCurrency !== undefined;
    // A spot fill names its fee currency by role: on a BTC/USDT market 'quote_currency' becomes
    // USDT. Fills without a fee currency are charged in the settle currency of the market.
    const sides = { base_currency: market.base, quote_currency: market.quote };
    const fee = this.safeText(raw, 'fee');
    // For a spot fill the part after the colon is cut off, so 'BTC/USDT:USDT' becomes 'BTC/USDT'.
    // The market is withheld from `safeTrade` as well, because it describes the swap and not the
    // spot pair.
    return this.safeTrade(
      {
        id: this.safeString(raw, 'tradeId'),
        order: this.safeString(raw, 'orderId'),
        timestamp: this.safeInteger(raw, 'ts'),
        symbol: isSpotFill ? market.symbol?.split(':')[0] : market.symbol,
        side: this.safeString(raw, 'side'),
        price: this.safeString2(raw, 'price', 'fillPrice'),
        amount: this.safeString2(raw, 'size', 'fillSize'),
        fee: fee && { cost: fee, currency: this.translate(sides, feeCurrency) ?? market.settle },
        info: raw,
      },
      isSpotFill ? undefined : market,
    );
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
      return this.fetchPaginatedCallDeterministic('fetchOHLCV', symbol, since, limit, timeframe, params, 100);
    }
    // `until` includes its own moment for the caller, so one millisecond is added: 3000000 is sent
    // as 3000001, and the candle that opens at 3000000 stays in.
    const [last, query] = this.handleParamInteger(params, 'until');
    // The exchange leaves out the end.
    const until = last && last + 1;
    const count = limit ?? 100;
    // The exchange gives the latest candles before `after`.
    const end = since === undefined ? undefined : since + count * this.parseTimeframe(timeframe) * 1000;
    // The earlier of two ends wins. With `since` 0, '1m' and a count of 100, the end is 6000000,
    // so exactly the candles from `since` on fit into the page; an `until` of 3000000 lowers it to
    // 3000001. Without `since` only `until` bounds the request, and without both the newest
    // candles come.
    const request = {
      instId: market.id,
      bar: this.translate(this.timeframes, timeframe),
      limit: count,
      after: end === undefined ? until : Math.min(end, until ?? end),
    };
    const response = await this.publicGetMarketCandles({ ...request, ...query });
    return this.parseOHLCVs(response.data, market, timeframe, since, count);
  }

  /** The volume is the seventh value, not the sixth. */
  override parseOHLCV(raw: any, market?: Market): OHLCV {
    return [
      this.safeInteger(raw, 0),
      this.safeNumber(raw, 1),
      this.safeNumber(raw, 2),
      this.safeNumber(raw, 3),
      this.safeNumber(raw, 4),
      this.safeNumber(raw, 6),
    ];
  }

  override async fetchFundingRate(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The check needs the loaded market, and it stops the call before a request for an instrument
    // without funding is sent.
    if (!market.swap) throw new ExchangeError(`${this.id} fetchFundingRate() is only valid for swap markets`);
    const response = await this.publicGetMarketFundingRate({ instId: market.id, ...params });
    return this.parseFundingRate(this.recordOf(response.data), market);
  }

  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'instId'), market),
      interestRate: 0,
      fundingRate: this.safeNumber(raw, 'fundingRate'),
      fundingTimestamp: this.safeInteger(raw, 'fundingTime'),
    });
  }

  override async fetchFundingRateHistory(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<FundingRateHistoryEntry[]> {
    this.checkRequiredArgument('fetchFundingRateHistory', symbol, 'symbol');
    await this.loadMarkets();
    const market = this.market(symbol);
    if (this.wantsPages('fetchFundingRateHistory', params)) {
      return this.fetchPaginatedCallDynamic(
        'fetchFundingRateHistory',
        symbol,
        since,
        limit,
        params,
        MOST_RATES,
      );
    }
    if (this.isPartOfHistory(params)) {
      // Whoever reads a whole history has chosen the range.
      const range = { instId: market.id, before: this.justBefore(since), limit };
      const [request, query] = this.handleUntilOption('after', range, params);
      const response = await this.publicGetMarketFundingRateHistory({ ...request, ...query });
      // `limit` is left out here on purpose of the range: the page keeps all its rates from
      // `since` on, and whoever joins the pages can cut the whole.
      return this.parseFundingRateHistories(response.data, market, since);
    }
    const terms = { defaultLimit: MOST_RATES, cutsLongRange: true };
    const { end, until, query } = this.candleWindow(FUNDING_INTERVAL, since, limit, params, terms);
    // A range needs a start and no cursor from the caller. With `before` or `after` given in the
    // parameters, the caller steers the paging, and a single request is sent.
    const isRange = this.valueIsDefined(since) && (query.before ?? query.after) === undefined;
    // A range asks for full pages whatever `limit` says. The exchange returns the newest rates
    // first, so a small limit here would lose the oldest ones, which the caller wants first.
    // `limit` is applied only when the joined rates are parsed.
    const request = {
      instId: market.id,
      before: this.justBefore(since),
      limit: isRange ? MOST_RATES : limit,
      // With a start alone the exchange would give the newest rates.
      after: since === undefined ? until : end,
      ...query,
    };
    const rates = isRange
      ? await this.fetchRatesOfRange(request)
      : (await this.publicGetMarketFundingRateHistory(request)).data;
    return this.parseFundingRateHistories(rates, market, since, limit);
  }

  /** Markets that pay more often have more rates in a range than a page holds, and it holds the newest. */
  private async fetchRatesOfRange(request: Dict): Promise<Dict[]> {
    const page = this.recordsOf((await this.publicGetMarketFundingRateHistory(request)).data);
    // The last record of a page is its oldest, and its time becomes the end of the next request. A
    // range of 250 rates thus takes three requests, with 100, 100 and 50 rates.
    const after = this.safeInteger(page.at(-1), 'fundingTime');
    // A page that is not full ends the reading. So does an oldest time that is not earlier than
    // the present end, or is missing, as comparing with undefined gives false. Without this second
    // test, a repeated page would be requested forever.
    if (page.length < MOST_RATES || !(after! < request.after)) return page;
    return [...page, ...(await this.fetchRatesOfRange({ ...request, after }))];
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(undefined, market),
      fundingRate: this.safeNumber(raw, 'fundingRate'),
      timestamp: this.safeInteger(raw, 'fundingTime'),
    });
  }
}
