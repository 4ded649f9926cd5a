/*
 * Fetches candles, trades, order books and prices and turns them into unified records. The public
 * calls load the markets first, because the market decides which endpoint is asked and how
 * quantities are read. For candles, books and tickers the endpoint's name comes from a table keyed
 * by family: spot, linear or inverse. parseTrade also reads the account's own fills and
 * parseTicker also reads mark price answers, so a change to either reaches several calls.
 */
import { NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, OHLCV, OrderBook, Str, Strings, Ticker, Trade } from '../../base/records.ts';
import { BingxMarkets } from './markets.ts';

/**
 * The values are names of methods that are looked up on `this`. With `as const` they keep their
 * literal types, so the compiler can check such a call.
 */
const candleEndpoints = {
  spot: 'spotV1PublicGetMarketKline',
  linear: 'swapV3PublicGetQuoteKlines',
  inverse: 'cswapV1PublicGetMarketKlines',
} as const;

const bookEndpoints = {
  spot: 'spotV1PublicGetMarketDepth',
  linear: 'swapV2PublicGetQuoteDepth',
  inverse: 'cswapV1PublicGetMarketDepth',
} as const;

const tickerEndpoints = {
  spot: 'spotV1PublicGetTicker24hr',
  linear: 'swapV2PublicGetQuoteTicker',
  inverse: 'cswapV1PublicGetMarketTicker',
} as const;

/** The depths that the books of swaps have. */
const swapDepths = [5, 10, 20, 50, 100, 500, 1000];

/**
 * One table for the words of orders, positions and books, so that parseOrderSide can read a side
 * from either source.
 */
const orderSides = { BUY: 'buy', SELL: 'sell', SHORT: 'sell', LONG: 'buy', ask: 'sell', bid: 'buy' };

/** Candles, trades, books and prices. */
export class BingxMarketData extends BingxMarkets {
  override async fetchOHLCV(
    symbol: string,
    timeframe = '1m',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<OHLCV[]> {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Serves both as the step of the paging and as the cap on a single request: a limit of 2000 on
    // a linear swap is sent as 1440, on an inverse one as 1000.
    const pageSize = market.inverse ? 1000 : 1440;
    if (this.wantsPages('fetchOHLCV', params)) {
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
    // Both are taken out of what is sent: `price` chooses the endpoint, and `until` goes out as
    // endTime.
    const { price, until, ...query } = params;
    // Of inverse swaps, the end is left out, and a candle that opens just before `since` takes a place.
    const isTight = market.inverse && !this.isOneOfPages(params);
    // The extra place makes up for that earlier candle: a limit of 100 asks for 101, and
    // parseOHLCVs still gets the caller's 100.
    const count = limit && isTight && since !== undefined ? limit + 1 : limit;
    // Refused before any request, since the mark price endpoint below is that of linear swaps.
    if (price === 'mark' && !market.linear) {
      throw new NotSupported(`${this.id} fetchOHLCV() has mark prices for linear swaps only`);
    }
    const endpoint =
      price === 'mark' ? 'swapV1PublicGetMarketMarkPriceKlines' : candleEndpoints[this.familyOf(market)];
    // The start is moved one millisecond back but not below zero: 5000 is sent as 4999, and 0
    // stays 0. For a tight request an `until` of 9000 is sent as 9001, so that a candle opening at
    // 9000 is still inside. Without a limit none is sent.
    const { data } = await this[endpoint]({
      symbol: market.id,
      interval: this.translate(this.timeframes, timeframe),
      startTime: since === undefined ? undefined : Math.max(since - 1, 0),
      limit: count && Math.min(count, pageSize),
      endTime: isTight && until ? Number(until) + 1 : until,
      ...query,
    });
    // A single candle comes without a list around it.
    const candles = this.isDictionary(data) && !this.isEmpty(data) ? [data] : data;
    // The caller's own start and limit are applied here, because the request may have asked for
    // slightly more.
    return this.parseOHLCVs(candles, market, timeframe, since, limit);
  }

  override parseOHLCV(raw: any, market?: Market): OHLCV {
    // Candles come as lists or as records with named fields. Lists are left to the base class; in
    // a record, `closeTime` serves only where `time` is absent.
    if (Array.isArray(raw)) return super.parseOHLCV(raw, market);
    return [
      this.safeInteger2(raw, 'time', 'closeTime'),
      this.safeNumber(raw, 'open'),
      this.safeNumber(raw, 'high'),
      this.safeNumber(raw, 'low'),
      this.safeNumber(raw, 'close'),
      this.safeNumber(raw, 'volume'),
    ];
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [type, query] = this.handleMarketTypeAndParams('fetchTrades', market, params);
    // Only the latest can be had: who wants them all gets the largest page.
    const largest = type === 'spot' ? 500 : 1000;
    // An ordinary limit is capped at 100, so 300 asks for 100, and no limit stays undefined. A
    // call that wants pages makes one request of 500 for spot or 1000 otherwise.
    const page = this.wantsPages('fetchTrades', params) ? largest : limit && Math.min(limit, 100);
    const request = { symbol: market.id, limit: page, ...query };
    const response =
      type === 'spot'
        ? await this.spotV1PublicGetMarketTrades(request)
        : await this.swapV2PublicGetQuoteTrades(request);
    // The request carries no start time, so `since` can take effect only on the trades that came
    // back.
    return this.parseTrades(response.data, market, since, this.limitOfCaller(params, limit));
  }

  /** Reads public and own trades. The keys of one letter are those of the stream: "l" and "L" tell of a fill. */
  override parseTrade(raw: Dict, market?: Market, volumeUnit = 'CONT'): Trade {
    // Settled first, because both the field that holds the amount and the size of a lot depend on
    // the market.
    const own = this.safeMarketOfOrder(raw, market);
    const filledAt = this.safeText(raw, 'filledTm');
    // `filledTm` is parsed as a date text and wins over the numeric times.
    const time = filledAt ? this.parse8601(filledAt) : this.safeIntegerN(raw, ['time', 'T', 'tradeTime']);
    // Left undefined outside swaps, so that the amount falls through to the keys after `??` below.
    const volume = own.swap ? this.safeString(raw, 'volume') : undefined;
    // In "CONT", a linear swap's volume counts the smallest quantity that the market trades.
    const isCounted = volumeUnit === 'CONT' && !own.inverse;
    // With a tradeMinQuantity of 0.01, a volume of 3 becomes an amount of 0.03. For an inverse
    // swap or another unit the factor is 1 and the volume stands.
    const lotSize = isCounted ? this.safeString(own.info, 'tradeMinQuantity') : '1';
    // A time of 0 counts as none. The sign of the commission is dropped, so a cost of -0.5 is
    // passed on as 0.5.
    return this.safeTrade(
      {
        id: this.safeStringN(raw, ['id', 'tradeId', 't']),
        order: this.safeString2(raw, 'orderId', 'i'),
        timestamp: time || undefined,
        symbol: own.symbol,
        type: this.safeStringLower(raw, 'o'),
        ...this.sideAndRoleOf(raw),
        price: this.safeStringN(raw, ['price', 'L', 'p', 'tradePrice']),
        amount: Precise.stringMul(volume, lotSize) ?? this.safeStringN(raw, ['qty', 'amount', 'l', 'q']),
        cost: this.safeString(raw, 'quoteQty'),
        fee: {
          cost: Precise.stringAbs(this.safeString2(raw, 'commission', 'n')),
          currency: this.safeCurrencyCode(this.safeStringN(raw, ['currency', 'N', 'commissionAsset'])),
        },
        info: raw,
      },
      own,
    );
  }

  private sideAndRoleOf(raw: Dict): { side: Str; takerOrMaker: Str } {
    const flags = [this.safeBoolN(raw, ['buyerMaker', 'isBuyerMaker', 'maker']), this.safeBool(raw, 'm')];
    // True in either place wins. Otherwise a false is kept, and the result is undefined only when
    // neither flag is there, which matters below, where undefined means that nothing is known.
    const makerFlag = flags.includes(true) || (flags[0] ?? flags[1]);
    const side = this.safeStringLower2(raw, 'side', 'S');
    // A trade without a side is the taker's, and the flag tells whether the buyer made it.
    const isPublic = side === undefined && makerFlag !== undefined;
    // A public trade with buyerMaker true has isBuyer false and isMaker false: the taker sold. An
    // own trade with side "BUY" and maker true keeps its side and is the maker's. An explicit
    // isBuyer or isMaker overrules both readings.
    const isBuyer = this.safeBool(raw, 'isBuyer') ?? (isPublic ? !makerFlag : undefined);
    const isMaker = this.safeBool(raw, 'isMaker') ?? (isPublic ? false : makerFlag);
    return {
      side: isBuyer === undefined ? this.parseOrderSide(side) : isBuyer ? 'buy' : 'sell',
      takerOrMaker: isMaker === undefined ? undefined : isMaker ? 'maker' : 'taker',
    };
  }

  parseOrderSide(side: Str): Str {
    return this.translate(orderSides, side);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}): Promise<OrderBook> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [type, query] = this.handleMarketTypeAndParams('fetchOrderBook', market, params);
    const swapFamily = market.inverse ? 'inverse' : 'linear';
    const endpoint = bookEndpoints[type === 'spot' ? 'spot' : swapFamily];
    // A swap's book comes only in set depths, so a limit of 30 asks for 50 and the book is cut to
    // 30 afterwards. Spot gets the limit as given.
    const depth = limit && !market.spot ? this.findNearestCeiling(swapDepths, limit) : limit;
    const { data } = await this[endpoint]({ symbol: market.id, limit: depth, ...query });
    // The plain lists of linear swaps count lots; orders, trades and streamed books count coins.
    const unit = data?.bidsCoin || data?.asksCoin ? 'Coin' : '';
    const time = this.safeInteger2(data, 'T', 'ts');
    const book = this.parseOrderBook(data, market.symbol, time, `bids${unit}`, `asks${unit}`);
    return { ...this.cutOrderBook(book, limit), nonce: this.safeInteger(data, 'lastUpdateId') };
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this[tickerEndpoints[this.familyOf(market)]]({ symbol: market.id, ...params });
    return this.parseTicker(this.recordOf(response.data), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    // One request covers one family. It names no symbols, so the wanted ones are picked out of the
    // answer by parseTickers.
    const [family, query] = this.handleFamilyAndParams(
      'fetchTickers',
      this.getMarketFromSymbols(wanted),
      params,
    );
    const response = await this[tickerEndpoints[family]](query);
    return this.parseTickers(this.safeRecords(response, 'data'), wanted);
  }

  override async fetchMarkPrice(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.swapOf(symbol);
    const [isInverse, query] = this.handleInverseAndParams('fetchMarkPrice', market, params);
    const response = await this.fetchPremiumIndex(isInverse, { symbol: market.id, ...query });
    // The answer has no last price to show, but its markPrice field is enough for parseTicker to
    // take it for a swap.
    return this.parseTicker(this.recordOf(response.data), market);
  }

  override async fetchMarkPrices(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = symbols?.map((symbol) => this.swapOf(symbol).symbol);
    const [isInverse, query] = this.handleInverseAndParams(
      'fetchMarkPrices',
      this.getMarketFromSymbols(wanted),
      params,
    );
    const response = await this.fetchPremiumIndex(isInverse, query);
    return this.parseTickers(this.safeRecords(response, 'data'), wanted);
  }

  /** Mark prices and funding rates come in one answer. */
  protected fetchPremiumIndex(isInverse: boolean, request: Dict): Promise<Dict> {
    return isInverse
      ? this.cswapV1PublicGetMarketPremiumIndex(request)
      : this.swapV2PublicGetQuotePremiumIndex(request);
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    // Spot and swap ids have the same form, base and quote joined by a hyphen, so the id alone
    // does not settle the market. Any one of these three fields marks the record as a swap's.
    const isSwap = this.safeStringN(raw, ['lastQty', 'markPrice', 'indexPrice']) !== undefined;
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market, undefined, isSwap ? 'swap' : 'spot');
    const [volume, turnover] = [this.safeString(raw, 'volume'), this.safeString(raw, 'quoteVolume')];
    // A closeTime of 0 counts as none, and a percentage such as '1.5%' loses its sign to become
    // '1.5'. Volumes of inverse swaps go through volumesOfContracts instead of being passed on
    // directly as base and quote volume.
    return this.safeTicker(
      {
        symbol: own.symbol,
        timestamp: this.safeIntegerOmitZero(raw, 'closeTime'),
        open: this.safeString(raw, 'openPrice'),
        high: this.safeString(raw, 'highPrice'),
        low: this.safeString(raw, 'lowPrice'),
        close: this.safeString(raw, 'lastPrice'),
        bid: this.safeString(raw, 'bidPrice'),
        bidVolume: this.safeString(raw, 'bidQty'),
        ask: this.safeString(raw, 'askPrice'),
        askVolume: this.safeString(raw, 'askQty'),
        // Of pairs, it would be the way from the day's low to its high.
        ...(isSwap && {
          change: this.safeString(raw, 'priceChange'),
          percentage: this.safeString(raw, 'priceChangePercent')?.replace('%', ''),
        }),
        ...(own.inverse
          ? this.volumesOfContracts(volume, turnover, own)
          : { baseVolume: volume, quoteVolume: turnover }),
        markPrice: this.safeString(raw, 'markPrice'),
        indexPrice: this.safeString(raw, 'indexPrice'),
        info: raw,
      },
      own,
    );
  }
}
