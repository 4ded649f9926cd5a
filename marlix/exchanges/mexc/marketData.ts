/*
 * Reads public market data from the spot and contract interfaces and turns it into unified books,
 * trades, candles and tickers. A fetch method loads the markets first, because the market it then
 * looks up decides the endpoint, the page size and the units of the request. Raw trades and
 * tickers come in several shapes. parseTrade and parseTicker tell the shapes apart by the keys
 * that are present, have a private helper read the terms of that shape, and add the fields that
 * the shapes share. No state is kept here beyond the loaded markets and the options.
 */
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, OHLCV, OrderBook, Strings, Ticker, Trade } from '../../base/records.ts';
import { isSpotType } from './core.ts';
import { MexcMarkets } from './markets.ts';

const tradeEndpoints = [
  'spotPublicGetAggTrades',
  'spotPublicGetHistoricalTrades',
  'spotPublicGetTrades',
] as const;

/** Contracts have candles of three prices. */
const candleEndpoints = {
  default: 'contractPublicGetKlineSymbol',
  index: 'contractPublicGetKlineIndexPriceSymbol',
  mark: 'contractPublicGetKlineFairPriceSymbol',
} as const;

/** Here a 2 sells, while in own deals it buys back. */
const publicDealSides = { 1: 'buy', 2: 'sell' };

/** Order books, trades, candles and tickers. */
export class MexcMarketData extends MexcMarkets {
  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}): Promise<OrderBook> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { symbol: market.id, limit, ...params };
    // The spot answer is the book itself, while contracts wrap it in `data`. Both must be
    // unwrapped to the same level before the update number is read below.
    const raw = market.spot
      ? await this.spotPublicGetDepth(request)
      : (await this.contractPublicGetDepthSymbol(request)).data;
    return {
      ...this.parseOrderBook(raw, market.symbol, this.safeInteger(raw, 'timestamp')),
      nonce: this.safeInteger2(raw, 'lastUpdateId', 'version'),
    };
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The request is held to the page size, while parseTrades still gets the caller's own limit:
    // 5000 asks for 1000 trades on spot and for 100 on contracts. An undefined limit stays
    // undefined.
    const request = { symbol: market.id, limit: limit && Math.min(limit, market.spot ? 1000 : 100) };
    if (!market.spot) {
      // For contracts `since` is not part of the request. It goes to parseTrades alone, which
      // works on the deals that this one answer holds.
      const response = await this.contractPublicGetDealsSymbol({ ...request, ...params });
      return this.parseTrades(this.safeList(response, 'data', []), market, since, limit);
    }
    // On spot a range needs both ends, so one end without the other is refused before anything is
    // sent.
    const until = this.safeInteger2(params, 'endTime', 'until');
    if (since !== undefined && until === undefined) {
      throw new ArgumentsRequired(
        `${this.id} fetchTrades() requires an until parameter when since is provided`,
      );
    }
    if (since === undefined && until !== undefined) {
      throw new ArgumentsRequired(
        `${this.id} fetchTrades() requires a since parameter when until is provided`,
      );
    }
    const [endpoint, query] = this.handleMethodAndParams(params, 'fetchTrades', tradeEndpoints, {
      usual: this.safeString(this.options, 'fetchTradesMethod'),
      refusal: 'fetchTrades() not support this method',
    });
    const range = { startTime: since, endTime: until };
    // `until` is left out because its value already goes as `endTime`. The caller's other
    // parameters are spread last, so a raw `startTime` among them replaces the one from `since`.
    const trades = await this[endpoint]({ ...request, ...range, ...this.omit(query, 'until') });
    return this.parseTrades(trades, market, since, limit);
  }

  /** Reads a public contract deal, an own one, or a trade of the spot market. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    // The key `v` marks a public contract deal, whose market is taken from the caller. Other
    // records name their symbol themselves, with the caller's market as a fallback.
    const isPublicDeal = 'v' in raw;
    const tradeMarket = isPublicDeal ? market : this.safeMarket(this.safeString(raw, 'symbol'), market);
    const price = this.safeString2(raw, 'price', 'p');
    // The order of the tests matters: `v` first, then `vol` for an own contract deal, and what has
    // neither is read as a spot trade. Whatever a shape has beyond the four named terms, such as a
    // fee or a cost, stays in `terms` and is spread into the trade.
    const { timestamp, side, amount, takerOrMaker, ...terms } = isPublicDeal
      ? this.termsOfPublicDeal(raw)
      : 'vol' in raw
        ? this.termsOfOwnDeal(raw)
        : this.termsOfSpotTrade(raw);
    // Stands in where the raw trade has neither `id` nor `a`. With the option switched off, such a
    // trade is left without an id.
    const ownId = this.safeBool(this.options, 'useMarlixTradeId', true)
      ? this.createMarlixTradeId(timestamp, side, amount, price, takerOrMaker)
      : undefined;
    const trade = {
      id: this.safeString2(raw, 'id', 'a') ?? ownId,
      order: this.safeString(raw, 'orderId'),
      timestamp,
      symbol: tradeMarket?.symbol,
      type: undefined,
      side,
      takerOrMaker,
      price,
      amount,
      ...terms,
      info: raw,
    };
    return this.safeTrade(trade, tradeMarket);
  }

  /**
   * A `T` of 2 gives 'sell' through the table; a value that the table lacks gets what
   * parseOrderSide makes of it.
   */
  private termsOfPublicDeal(raw: Dict) {
    const side = this.safeString(raw, 'T', '');
    return {
      timestamp: this.safeInteger(raw, 't'),
      amount: this.safeString(raw, 'v'),
      side: this.safeString(publicDealSides, side, this.parseOrderSide(side)),
      takerOrMaker: 'taker',
    };
  }

  /**
   * The side must go through parseOrderSide: with publicDealSides, a 2 that closes a short would
   * come out as a sale. A deal with neither `taker` nor `isTaker` set counts as 'maker'.
   */
  private termsOfOwnDeal(raw: Dict) {
    return {
      timestamp: this.safeInteger(raw, 'timestamp'),
      amount: this.safeString(raw, 'vol'),
      side: this.parseOrderSide(this.safeString(raw, 'side')),
      takerOrMaker: raw.taker || raw.isTaker ? 'taker' : 'maker',
      fee: {
        cost: this.safeString(raw, 'fee'),
        currency: this.safeCurrencyCode(this.safeString(raw, 'feeCurrency')),
      },
    };
  }

  /**
   * Public trades tell who rested on the book, and the trade is seen from the taker: with
   * `isBuyerMaker` true the buyer waited, so the side is 'sell' and the role 'taker'. Without that
   * flag, `isBuyer` and `isMaker` are read as the account's own side and role, and each one that
   * is missing leaves its term undefined.
   */
  private termsOfSpotTrade(raw: Dict) {
    const isBuyerMaker = this.safeBool2(raw, 'isBuyerMaker', 'm');
    const isBuyer = isBuyerMaker === undefined ? this.safeBool(raw, 'isBuyer') : !isBuyerMaker;
    const isMaker = isBuyerMaker === undefined ? this.safeBool(raw, 'isMaker') : false;
    const feeCurrencyId = this.safeString(raw, 'commissionAsset');
    return {
      timestamp: this.safeInteger2(raw, 'time', 'T'),
      amount: this.safeString2(raw, 'qty', 'q'),
      cost: this.safeString(raw, 'quoteQty'),
      side: isBuyer === undefined ? undefined : isBuyer ? 'buy' : 'sell',
      takerOrMaker: isMaker === undefined ? undefined : isMaker ? 'maker' : 'taker',
      fee: feeCurrencyId && {
        cost: this.safeString(raw, 'commission'),
        currency: this.safeCurrencyCode(feeCurrencyId),
      },
    };
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Serves as the step of the paginated calls, and as the number of candles to reach back when
    // no limit is given.
    const pageSize = market.spot ? 500 : 2000;
    const [paginates, afterPaginate] = this.handleOptionAndParams(params, 'fetchOHLCV', 'paginate', false);
    if (paginates) {
      return this.fetchPaginatedCallDeterministic(
        'fetchOHLCV',
        symbol,
        since,
        limit,
        timeframe,
        afterPaginate,
        pageSize,
      );
    }
    if (market.spot && ['index', 'mark'].includes(afterPaginate.price)) {
      throw new NotSupported(`${this.id} fetchOHLCV() has candles of other prices for contracts only`);
    }
    const interval = this.getSupportedMapping(timeframe, this.options.timeframes[market.type]);
    const length = this.parseTimeframe(timeframe) * 1000;
    // A future end is dropped just where `since` is missing; with a `since` it is kept. An
    // undefined `given` compares as false and so stays undefined.
    const [given, query] = this.handleParamInteger(afterPaginate, 'until');
    // The newest candles before an end that is still to come are the newest of all.
    const until = since === undefined && given! > this.milliseconds() ? undefined : given;
    const end = until ?? this.safeInteger(query, 'endTime');
    // Without `since`, the start is counted back from the end: 100 candles of 1m begin 100 * 60000
    // = 6000000 ms before it. With neither `since` nor an end, the start stays undefined.
    const start = since ?? (end === undefined ? undefined : end - (limit ?? pageSize) * length);
    const request = { symbol: market.id, interval };
    let candles;
    if (market.spot) {
      // A start without an end gets one a page later, but no later than now: for 1m candles that
      // is 500 * 60000 = 30000000 ms after the start.
      const lastOfPage =
        start === undefined ? undefined : Math.min(start + pageSize * length, this.milliseconds());
      // A given end is sent one millisecond later, which puts a candle that opens exactly at `end`
      // inside the range.
      const endTime = end === undefined ? lastOfPage : end + 1;
      // The candle that opens at that end may come, too, and take the place of a wanted one.
      const count = until === undefined ? limit : (limit ?? pageSize) + 1;
      // With `until` and a limit of 100 this asks for 101, with `until` alone for 501, and a limit
      // of 1000 stays at 1000 because of the cap.
      const range = { startTime: start, endTime, limit: count && Math.min(count, 1000) };
      candles = await this.spotPublicGetKlines({ ...request, ...range, ...query });
    } else {
      // Contracts count time in seconds, so the milliseconds are divided by 1000 and made whole.
      // No limit is sent: without `since` it has already shaped `start`, and with `since` it is
      // applied when the candles are parsed.
      const range = {
        start: start && this.parseToInt(start / 1000),
        end: end && this.parseToInt(end / 1000),
      };
      candles = await this.fetchContractCandles({ ...request, ...range, ...query });
    }
    // The newest ones are picked out after the cut at `until`.
    return this.parseOHLCVs(candles, market, timeframe, since, since === undefined ? undefined : limit);
  }

  private async fetchContractCandles(params: Dict): Promise<OHLCV[]> {
    const [price, request] = this.handleParamString(params, 'price', 'default');
    // Object.hasOwn looks at the table's own keys, so an inherited name such as 'toString' is
    // refused as well.
    if (!Object.hasOwn(candleEndpoints, price)) {
      throw new NotSupported(`${this.id} fetchOHLCV() not support this price type, [default, index, mark]`);
    }
    // The answer is not a list of candles but has a list for each column; the key names tell the
    // converter which column is which.
    const { data } = await this[candleEndpoints[price as keyof typeof candleEndpoints]](request);
    return this.convertTradingViewToOHLCV(data, 'time', 'open', 'high', 'low', 'close', 'vol');
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.getMarketFromSymbols(symbols);
    const [type, query] = this.handleMarketTypeAndParams('fetchTickers', market, params);
    // For several symbols the request names none, and parseTickers gets the symbols to choose from
    // the whole list.
    const request = { ...this.onlyMarket(market, symbols), ...query };
    const tickers = isSpotType(type)
      ? await this.spotPublicGetTicker24hr(request)
      : (await this.contractPublicGetTicker(request)).data;
    return this.parseTickers(this.listOf(tickers), symbols);
  }

  override async fetchBidsAsks(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.getMarketFromSymbols(symbols);
    const [type, query] = this.handleMarketTypeAndParams('fetchBidsAsks', market, params);
    if (!isSpotType(type)) {
      throw new NotSupported(`${this.id} fetchBidsAsks() is not available for ${type} markets`);
    }
    const request = { ...this.onlyMarket(market, symbols), ...query };
    return this.parseTickers(this.listOf(await this.spotPublicGetTickerBookTicker(request)), symbols);
  }

  /** The exchange answers for one market or for all. */
  private onlyMarket(market?: Market, symbols?: Strings): Dict {
    return symbols?.length === 1 ? { symbol: market?.id } : {};
  }

  /** For one market, the ticker comes without a list around it. */
  private listOf(tickers: Dict | Dict[] = []): Dict[] {
    // `[tickers].flat()` removes one level: a bare ticker becomes a list of one, a list stays as
    // it was, and an undefined answer ends as an empty list.
    return this.recordsOf([tickers].flat());
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    const tickerMarket = this.safeMarket(this.safeString(raw, 'symbol'), market);
    // A raw `timestamp` marks a contract ticker even if the market found is not a swap; the spot
    // reader takes its time from `closeTime`.
    const isContract = tickerMarket.swap || 'timestamp' in raw;
    const terms = isContract ? this.termsOfContractTicker(raw, tickerMarket) : this.termsOfSpotTicker(raw);
    // `percentage` has to follow the spread, as it replaces the raw fraction from `terms`:
    // '0.0123' becomes '1.23'.
    const ticker = {
      symbol: tickerMarket.symbol,
      datetime: this.iso8601(terms.timestamp),
      close: this.safeString(raw, 'lastPrice'),
      ...terms,
      percentage: Precise.stringMul(terms.percentage, '100'),
      info: raw,
    };
    return this.safeTicker(ticker, tickerMarket);
  }

  /**
   * The volume of linear markets is a number of contracts and is turned into base currency: 5000
   * contracts of 0.0001 make 0.5. For the others it is passed on as it came.
   */
  private termsOfContractTicker(raw: Dict, { linear, contractSize }: Market) {
    const volume = this.safeString(raw, 'volume24');
    return {
      timestamp: this.safeInteger(raw, 'timestamp'),
      bid: this.safeString(raw, 'bid1'),
      ask: this.safeString(raw, 'ask1'),
      baseVolume: linear ? Precise.stringMul(volume, this.numberToString(contractSize)) : volume,
      quoteVolume: this.safeString(raw, 'amount24'),
      high: this.safeString(raw, 'high24Price'),
      low: this.safeString(raw, 'lower24Price'),
      change: this.safeString(raw, 'riseFallValue'),
      percentage: this.safeString(raw, 'riseFallRate'),
    };
  }

  /**
   * A size of zero at the best bid or ask becomes undefined, so it reads as unknown and not as an
   * amount.
   */
  private termsOfSpotTicker(raw: Dict) {
    return {
      timestamp: this.safeInteger(raw, 'closeTime'),
      bid: this.safeString(raw, 'bidPrice'),
      bidVolume: this.omitZero(this.safeString(raw, 'bidQty')),
      ask: this.safeString(raw, 'askPrice'),
      askVolume: this.omitZero(this.safeString(raw, 'askQty')),
      baseVolume: this.safeString(raw, 'volume'),
      quoteVolume: this.safeString(raw, 'quoteVolume'),
      open: this.safeString(raw, 'openPrice'),
      high: this.safeString(raw, 'highPrice'),
      low: this.safeString(raw, 'lowPrice'),
      previousClose: this.safeString(raw, 'prevClosePrice'),
      change: this.safeString(raw, 'priceChange'),
      percentage: this.safeString(raw, 'priceChangePercent'),
    };
  }
}
