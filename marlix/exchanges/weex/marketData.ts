/*
 * Serves public market data from two hosts: a call finds out whether it is about spot or
 * contracts, picks the matching endpoint and gives the answer to a parser shared by both. As a
 * spot market and a swap can carry the same id, the type is passed along when raw records are
 * matched to markets. Where a parser gets no market, it infers the kind from fields that tell the
 * two apart. Candles take separate paths, since the contract host splits them into a recent and a
 * historical endpoint with different limits.
 */
import type {
  Dict,
  ExchangeStatus,
  Int,
  Market,
  OHLCV,
  Str,
  Strings,
  Ticker,
  Tickers,
  Trade,
} from '../../base/records.ts';
import { WeexMarkets } from './markets.ts';

/**
 * The cap for public trades and for the latest contract candles.
 */
const MOST_ENTRIES = 1000;
/**
 * The cap for the history of contract candles, and thus the page size when they are paged.
 */
const CANDLES_PER_PAGE = 100;

/** Time, tickers, books, candles and trades. */
export class WeexMarketData extends WeexMarkets {
  /**
   * The status is not read from the answer: a ping that succeeds stands for "ok", and one that
   * fails raises its error to the caller.
   */
  override async fetchStatus(params: Dict = {}): Promise<ExchangeStatus> {
    const response = await this.publicGetApiV3Ping(params);
    return { status: 'ok', updated: undefined, eta: undefined, url: undefined, info: response };
  }

  override async fetchTime(params: Dict = {}) {
    const [type, query] = this.handleMarketTypeAndParams('fetchTime', undefined, params);
    // Any type other than "spot" asks the contract host, so the time comes from the clock of the
    // host that the caller will use.
    const response =
      type === 'spot' ? await this.publicGetApiV3Time(query) : await this.contractGetCapiV3MarketTime(query);
    return this.safeInteger(response, 'serverTime');
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols, undefined, true, true);
    // The type is settled with the help of the wanted symbols, so they have to be resolved to
    // markets first.
    const [type, query] = this.handleMarketTypeAndParams(
      'fetchTickers',
      this.getMarketFromSymbols(wanted),
      params,
    );
    const request = { symbol: this.soleMarketId(wanted), ...query };
    const response =
      type === 'spot'
        ? await this.publicGetApiV3MarketTicker24hr(request)
        : await this.contractGetCapiV3MarketTicker24hr(request);
    return this.parseTickersIn(type, response, wanted);
  }

  override async fetchBidsAsks(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols, undefined, true, true);
    const [type, query] = this.handleMarketTypeAndParams(
      'fetchTickers',
      this.getMarketFromSymbols(wanted),
      params,
    );
    // The wanted symbols are not part of this request; parseTickersIn() picks them out of the
    // answer.
    const response =
      type === 'spot'
        ? await this.publicGetApiV3MarketTickerBookTicker(query)
        : await this.contractGetCapiV3MarketTickerBookTicker(query);
    return this.parseTickersIn(type, response, wanted);
  }

  /**
   * The type has to come from the request, as the id in a raw ticker may stand for a spot market
   * and a swap alike.
   */
  private parseTickersIn(type: string, response: any, symbols: Strings): Tickers {
    // A single ticker may come as a bare record. It is wrapped in a list, so that one path handles
    // both shapes.
    const list = this.isDictionary(response) ? [response] : response;
    const tickers = this.parseEach(list, (raw) => this.parseTicker(raw, this.marketIn(type, raw)));
    return this.filterByArrayTickers(tickers, 'symbol', symbols);
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    const markPrice = this.safeText(raw, 'markPrice');
    // Without a market, a mark price is taken as the sign of a swap and its absence as that of a
    // spot market. Callers that know the type should pass the market, as parseTickersIn() does.
    const own = market ?? this.marketIn(markPrice === undefined ? 'spot' : 'swap', raw);
    return this.safeTicker(
      {
        symbol: own.symbol,
        timestamp: this.safeInteger2(raw, 'closeTime', 'time'),
        high: this.safeString(raw, 'highPrice'),
        low: this.safeString(raw, 'lowPrice'),
        bid: this.safeString(raw, 'bidPrice'),
        bidVolume: this.safeString(raw, 'bidQty'),
        ask: this.safeString(raw, 'askPrice'),
        askVolume: this.safeString(raw, 'askQty'),
        open: this.safeString(raw, 'openPrice'),
        last: this.safeString(raw, 'lastPrice'),
        change: this.safeString(raw, 'priceChange'),
        baseVolume: this.safeString(raw, 'volume'),
        quoteVolume: this.safeString(raw, 'quoteVolume'),
        markPrice,
        indexPrice: this.safeString(raw, 'indexPrice'),
        info: raw,
      },
      own,
    );
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Books come 15 or 200 levels deep.
    const request = { symbol: market.id, limit: Number(limit) > 15 ? 200 : undefined, ...params };
    // A limit of 20 asks for 200 levels, while 15 or less, or no limit, leaves the depth to the
    // exchange's default. An undefined limit becomes NaN, which is not above 15.
    const response = market.spot
      ? await this.publicGetApiV3MarketDepth(request)
      : await this.contractGetCapiV3MarketDepth(request);
    // The depth that was asked for can exceed the wish of the caller, so the book is cut to
    // `limit` here: 200 levels come down to 20.
    const book = this.cutOrderBook(this.parseOrderBook(response, market.symbol), limit);
    return { ...book, nonce: this.safeInteger(response, 'lastUpdateId') };
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    return this.market(symbol).spot
      ? this.fetchSpotOHLCV(symbol, timeframe, since, limit, params)
      : this.fetchContractOHLCV(symbol, timeframe, since, limit, params);
  }

  /**
   * `since` and `limit` do not reach the request. They are applied to the candles that come back,
   * so the result can reach no further than what the endpoint returns.
   */
  override async fetchSpotOHLCV(
    symbol: string,
    timeframe = '1m',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { symbol: market.id, interval: this.translate(this.timeframes, timeframe), ...params };
    const response = await this.publicGetApiV3MarketKlines(request);
    // The exchange knows no end: what is later goes before the newest are chosen.
    const until = this.safeInteger2(params, 'until', 'till') ?? Infinity;
    // Suppose candles open at minutes 1 to 4, `until` is minute 2 and `limit` is 2. Dropping the
    // later ones first leaves minutes 1 and 2; choosing the newest two first would have left
    // nothing. A candle that opens exactly at `until` stays, and without `until` the comparison
    // with Infinity drops none.
    const candles = this.parseOHLCVs(response, market, timeframe, since).filter(
      (candle) => !(candle[0]! > until),
    );
    return this.filterBySinceLimit(candles, since, limit, 0);
  }

  /** The parameter `historical` asks the history for recent candles, too. */
  override async fetchContractOHLCV(
    symbol: string,
    timeframe = '1m',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<OHLCV[]> {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (this.wantsPages('fetchOHLCV', params)) {
      // Forces the history endpoint for the pages, so that they have the same cap of 100 candles
      // as the page size given below, even where a page carries no times.
      const ofPages = { ...params, historical: true };
      return this.fetchPaginatedCallDeterministic(
        'fetchOHLCV',
        symbol,
        since,
        limit,
        timeframe,
        ofPages,
        CANDLES_PER_PAGE,
      );
    }
    // Own parameters are peeled off in turn, here and in the next step, so that `rest` holds none
    // of them when the window is computed.
    const [isAskedFor, afterHistorical] = this.handleOptionAndParams(params, 'fetchOHLCV', 'historical');
    const [price, rest] = this.handleParamString(afterHistorical, 'price');
    // Uppercase is what requestLatestCandles() compares with, so "mark" and "MARK" work alike.
    const priceType = price?.toUpperCase();
    // Only the history takes times.
    const isHistorical = isAskedFor || (since ?? this.safeInteger2(rest, 'until', 'till')) !== undefined;
    // Works out the range and the number of candles. The cap depends on the endpoint chosen above:
    // 100 for the history and 1000 for the latest candles, so `isHistorical` has to be known
    // first.
    const { start, end, count, query } = this.candleWindow(timeframe, since, limit, rest, {
      defaultLimit: CANDLES_PER_PAGE,
      maxLimit: isHistorical ? CANDLES_PER_PAGE : MOST_ENTRIES,
      endsInLastCandle: since !== undefined,
      stopsAtNow: true,
      cutsLongRange: true,
    });
    // Without a limit from the caller none is sent and the parsed candles are not cut; otherwise
    // the count of the window takes the place of the wish.
    const cappedLimit = limit === undefined ? undefined : count;
    const request = {
      symbol: market.id,
      interval: this.translate(this.options.timeframes.contract, timeframe),
    };
    // The history takes the kind of price as a parameter and the length through its two times. The
    // latest candles take a limit instead, and the kind of price selects the endpoint.
    const response = isHistorical
      ? await this.contractGetCapiV3MarketHistoryKlines({
          ...request,
          priceType,
          // It may be that of the next candle.
          startTime: Math.min(start, end),
          endTime: end,
          ...query,
        })
      : await this.requestLatestCandles(priceType, { ...request, limit: cappedLimit, ...query });
    return this.parseOHLCVs(response, market, timeframe, since, cappedLimit);
  }

  /**
   * Mark and index prices have endpoints of their own. Any other kind, or none, gets the ordinary
   * candles.
   */
  private requestLatestCandles(priceType: Str, request: Dict) {
    if (priceType === 'MARK') return this.contractGetCapiV3MarketMarkPriceKlines(request);
    if (priceType === 'INDEX') return this.contractGetCapiV3MarketIndexPriceKlines(request);
    return this.contractGetCapiV3MarketKlines(request);
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // A limit of 5000 goes out as 1000, and an undefined one stays undefined instead of becoming
    // NaN.
    const request = { symbol: market.id, limit: limit && Math.min(limit, MOST_ENTRIES), ...params };
    const response = market.spot
      ? await this.publicGetApiV3MarketTrades(request)
      : await this.contractGetCapiV3MarketTrades(request);
    return this.parseTrades(response, market, since, limit);
  }

  /** Reads public and own trades. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    // A realized profit field marks a trade as one on a swap. This guess is used when no market is
    // passed.
    const own =
      market ?? this.marketIn(this.safeText(raw, 'realizedPnl') === undefined ? 'spot' : 'swap', raw);
    // The presence of this field, not its value, tells a public trade from an own one.
    const isBuyerMaker = this.safeBool(raw, 'isBuyerMaker');
    const isPublic = isBuyerMaker !== undefined;
    // A public trade is told from the taker's side: if the buyer was the maker, the taker sold, so
    // `isBuyerMaker: true` gives "sell". An `isBuyer` field comes first where there is one, and
    // the plain `side` is the last resort.
    const isBuy = this.safeBool(raw, 'isBuyer', isPublic ? !isBuyerMaker : undefined);
    const side = isBuy === undefined ? this.safeStringLower(raw, 'side') : isBuy ? 'buy' : 'sell';
    // Follows from the side chosen above: a public trade is described as the taker's, so it counts
    // as "taker" unless the record says otherwise.
    const isMaker = this.safeBool(raw, 'maker', isPublic ? false : undefined);
    const fee = this.safeText(raw, 'commission');
    // On spot the fee is booked in the coin received: buying BTC/USDT costs BTC, selling it costs
    // USDT. Contracts name their fee coin in `commissionAsset`.
    const received = side === 'buy' ? own.base : own.quote;
    return this.safeTrade(
      {
        id: this.safeString(raw, 'id'),
        order: this.safeString(raw, 'orderId'),
        timestamp: this.safeInteger(raw, 'time'),
        symbol: own.symbol,
        side,
        takerOrMaker: isMaker === undefined ? undefined : isMaker ? 'maker' : 'taker',
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'qty'),
        cost: this.safeString(raw, 'quoteQty'),
        fee: fee && {
          cost: fee,
          currency: own.spot ? received : this.safeCurrencyCode(this.safeString(raw, 'commissionAsset')),
        },
        info: raw,
      },
      own,
    );
  }
}
