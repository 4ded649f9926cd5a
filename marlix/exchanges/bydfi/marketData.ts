/*
 * Fetches public market data and turns the exchange's records into unified ones. Apart from
 * `fetchMarkets`, each fetching method makes sure that the markets are loaded, resolves the symbol
 * if it takes one, sends the request and passes `data` to a parser. The parsers do no I/O, and
 * those for tickers and trades accept more than one form of record. Caller parameters are spread
 * last into the requests, so they can override fields that were set here.
 */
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
  Ticker,
  Trade,
} from '../../base/records.ts';
import { BydfiCore } from './core.ts';

/**
 * Serves both as the page size and as the number of candles to reckon with when the caller gives
 * no limit.
 */
const MOST_CANDLES = 500;

/**
 * The depths that a book is requested with; `getClosestLimit` rounds a limit up to one of them.
 */
const bookDepths = [5, 10, 20, 50, 100, 500, 1000];
/**
 * Keys are text because the type is read with `safeString`.
 */
const tradeTypes = { '1': 'limit', '2': 'market', '3': 'liquidation' };

/** Markets, tickers, books, trades, candles and funding rates. */
export class BydfiMarketData extends BydfiCore {
  override async fetchMarkets(params: Dict = {}) {
    // Does not call `loadMarkets` as the other methods do: loading the markets is what calls this
    // method, and it would wait for itself.
    const response = await this.publicGetV1FapiMarketExchangeInfo(params);
    return this.parseMarkets(response.data);
  }

  override parseMarket(raw: Dict): Market {
    // If the flag is missing, `inverse` stays undefined and the market counts as linear.
    const inverse = this.safeBool(raw, 'reverse');
    // Keeps decimals as text, so that `Precise` can calculate without rounding errors; they become
    // numbers only at the end.
    const text = (key: string) => this.safeString(raw, key);
    // A count of decimals turned into a step: '3' gives '0.001'. Dividing by the contract factor
    // below converts that step into contracts, so a factor of '0.001' gives an amount precision of
    // 1.
    const volumeStep = this.parsePrecision(text('volumePrecision'));
    // The amount limits are the loosest of the two order kinds: minimums of 1 for market and 2 for
    // limit orders give 1, and the greater maximum is taken. An amount within them can still be
    // outside the bounds for its own kind.
    return this.buildMarket({
      id: text('symbol'),
      baseId: text('baseAsset'),
      quoteId: text('quoteAsset'),
      settleId: text('marginAsset'),
      type: 'swap',
      margin: undefined,
      linear: !inverse,
      inverse,
      active: raw.status === 'NORMAL',
      contractSize: this.safeNumber(raw, 'contractFactor'),
      taker: this.safeNumber(raw, 'feeRateTaker'),
      maker: this.safeNumber(raw, 'feeRateMaker'),
      precision: {
        amount: this.parseNumber(Precise.stringDiv(volumeStep, text('contractFactor'))),
        price: this.safeTickSize(raw, 'priceOrderPrecision'),
        base: this.safeTickSize(raw, 'basePrecision'),
      },
      limits: {
        leverage: { max: this.safeNumber(raw, 'maxLeverageLevel') },
        amount: {
          min: this.parseNumber(Precise.stringMin(text('marketMinQty'), text('limitMinQty'))),
          max: this.parseNumber(Precise.stringMax(text('marketMaxQty'), text('limitMaxQty'))),
        },
      },
      created: this.parse8601(raw.createdAt),
      info: raw,
    });
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.publicGetV1FapiMarketTicker24hr(params);
    // The symbols are not sent; the request is the same for any selection, which is made here from
    // the answer.
    return this.parseTickers(this.safeList(response, 'data'), symbols);
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The operation of `fetchTickers`, narrowed by a symbol; `recordOf` then gets the single
    // record out of `data`.
    const response = await this.publicGetV1FapiMarketTicker24hr({ symbol: market.id, ...params });
    return this.parseTicker(this.recordOf(response.data), market);
  }

  /** Streamed tickers have keys of one letter. */
  override parseTicker(raw: Dict, market?: Market): Ticker {
    // Each field has a second key for the streamed form, so one parser serves both. Prices are
    // left as text for `safeTicker`.
    const ticker = {
      timestamp: this.safeInteger2(raw, 'time', 'E'),
      last: this.safeString2(raw, 'last', 'c'),
      high: this.safeString2(raw, 'high', 'h'),
      low: this.safeString2(raw, 'low', 'l'),
      open: this.safeString2(raw, 'open', 'o'),
      baseVolume: this.safeString2(raw, 'vol', 'v'),
      info: raw,
    };
    return this.safeTicker(ticker, this.safeMarket(this.safeString2(raw, 'symbol', 's'), market));
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Without a limit the field stays undefined. A limit of 30 is sent as 50, the next depth up.
    const request = { symbol: market.id, limit: limit && this.getClosestLimit(limit), ...params };
    const { data } = await this.publicGetV1FapiMarketDepth(request);
    // The levels are records with named fields, hence the keys for price and amount. The time is
    // that of the local clock.
    const book = this.parseOrderBook(
      data,
      market.symbol,
      this.milliseconds(),
      'bids',
      'asks',
      'price',
      'amount',
    );
    // Cuts the surplus from rounding up, so a caller who asked for 30 levels does not get 50. The
    // nonce is the exchange's update id, which tells the order of books.
    return { ...this.cutOrderBook(book, limit), nonce: this.safeInteger(data, 'lastUpdateId') };
  }

  getClosestLimit(limit: number): number {
    return this.findNearestCeiling(bookDepths, limit)!;
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // `since` is not part of the request. It only filters the trades that come back, so an early
    // `since` does not reach further into the past.
    const request = { symbol: market.id, limit, ...params };
    const response = await this.publicGetV1FapiMarketTrades(request);
    return this.parseTrades(response.data, market, since, limit);
  }

  parseTradeType(type: Str): Str {
    return this.translate(tradeTypes, type);
  }

  /** Only a public trade has a side. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    // An order id marks one of the account's own trades, and the side is then left undefined even
    // if the record has one.
    const order = this.safeText(raw, 'orderId');
    // Kept as text, so a fee of '0' is truthy and still reported; without a fee the whole entry is
    // undefined. The fee is taken to be in the settlement currency.
    const fee = this.safeString(raw, 'fee');
    return this.safeTrade(
      {
        id: this.safeString(raw, 'id'),
        order,
        timestamp: this.safeInteger(raw, 'time'),
        symbol: own.symbol,
        type: this.parseTradeType(this.safeString(raw, 'type')),
        side: order ? undefined : this.safeStringLower(raw, 'side'),
        price: this.safeString2(raw, 'price', 'dealPrice'),
        amount: this.safeString2(raw, 'quantity', 'dealVolume'),
        fee: fee && { cost: fee, currency: own.settle },
        info: raw,
      },
      own,
    );
  }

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
        MOST_CANDLES,
      );
    }
    const market = this.market(symbol);
    // Taken out so that an `until` from the options counts as well, then put back for
    // `candleWindow`, which works out both ends of the window.
    const [until, rest] = this.handleOptionAndParams(params, 'fetchOHLCV', 'until');
    const terms = { defaultLimit: MOST_CANDLES, stopsAtNow: true };
    const { start, end, query } = this.candleWindow(timeframe, since, limit, { ...rest, until }, terms);
    const response = await this.publicGetV1FapiMarketKlines({
      symbol: market.id,
      interval: this.translate(this.timeframes, timeframe),
      startTime: start,
      endTime: end,
      limit,
      ...query,
    });
    return this.parseOHLCVs(response.data, market, timeframe, since, limit);
  }

  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    // A candle is read by position, so the order of these six values must not change.
    return [
      this.safeInteger(raw, 't'),
      this.safeNumber(raw, 'o'),
      this.safeNumber(raw, 'h'),
      this.safeNumber(raw, 'l'),
      this.safeNumber(raw, 'c'),
      this.safeNumber(raw, 'v'),
    ];
  }

  override async fetchFundingRate(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetV1FapiMarketFundingRate({ symbol: market.id, ...params });
    return this.parseFundingRate(this.recordOf(response.data), market);
  }

  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      timestamp: this.safeInteger(raw, 'time'),
      fundingRate: this.safeNumber(raw, 'lastFundingRate'),
      nextFundingTimestamp: this.safeInteger(raw, 'nextFundingTime'),
    });
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // There is no `loadMarkets` here, so `requiredMarket` has to see to that as well as to a
    // missing symbol, which the signature allows.
    const market = await this.requiredMarket('fetchFundingRateHistory', symbol);
    const [until, query] = this.handleOptionAndParams(params, 'fetchFundingRateHistory', 'until');
    // Open ends are sent as undefined; no week is filled in as `handleSinceAndUntil` would do.
    const request = { symbol: market.id, startTime: since, endTime: until, limit, ...query };
    const response = await this.publicGetV1FapiMarketFundingRateHistory(request);
    return this.parseFundingRateHistories(response.data, market, since, limit);
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      fundingRate: this.safeNumber(raw, 'fundingRate'),
      timestamp: this.safeInteger(raw, 'fundingTime'),
    });
  }
}
