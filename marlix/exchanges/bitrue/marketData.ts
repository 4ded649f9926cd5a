/*
 * Fetches order books, tickers, candles and public trades, and turns them into common records. The
 * methods find the market first and let its kind decide between the spot endpoint and that of
 * `fapi` or `dapi`; the tickers of many markets and the public trades are for spot alone.
 * `fetchTicker` and `fetchBidsAsks` share `fetchQuote`. The parsers read both shapes of an answer,
 * trying one field name and then the other.
 */
import { NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, OHLCV, Strings, Ticker, Trade } from '../../base/records.ts';
import { BitrueMarkets } from './markets.ts';

/** Tickers, books, candles and trades. */
export class BitrueMarketData extends BitrueMarkets {
  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    const market = await this.loadMarket('fetchOrderBook', symbol);
    // A limit above the maximum is lowered: 500 becomes 100 for a perpetual and stays 500 on spot.
    // Without a limit the field stays undefined, and the exchange decides.
    const request = {
      ...this.marketField(market),
      limit: limit && Math.min(limit, market.swap ? 100 : 1000),
    };
    // The group is the first part of the operation's name: `fapi` leads to `fapiV1PublicGetDepth`.
    const group = market.swap ? this.futuresGroupOf(market) : 'spot';
    const response = await this[`${group}V1PublicGetDepth`]({ ...request, ...params });
    // Where the answer has no `time`, `lastUpdateId` takes its place. It also becomes the `nonce`,
    // which is added afterwards.
    const book = this.parseOrderBook(
      response,
      market.symbol,
      this.safeInteger2(response, 'time', 'lastUpdateId'),
    );
    return { ...book, nonce: this.safeInteger(response, 'lastUpdateId') };
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    const market = await this.loadMarket('fetchTicker', symbol);
    return this.fetchQuote(market, 'spotV1PublicGetTicker24hr', params);
  }

  /** Of the first symbol only. */
  override async fetchBidsAsks(symbols?: Strings, params: Dict = {}) {
    // The symbols are resolved before `loadMarket` starts, as they are its argument, so the
    // markets have to be there already.
    await this.loadMarkets();
    const market = await this.loadMarket('fetchBidsAsks', this.marketSymbols(symbols, undefined, false)![0]);
    return { [market.symbol]: await this.fetchQuote(market, 'spotV1PublicGetTickerBookTicker', params) };
  }

  /**
   * `ofSpot` matters for spot markets only. Perpetuals have a single ticker endpoint, which serves
   * both callers.
   */
  private async fetchQuote(
    market: Market,
    ofSpot: `spotV1PublicGetTicker${'24hr' | 'BookTicker'}`,
    params: Dict,
  ): Promise<Ticker> {
    const endpoint = market.swap ? (`${this.futuresGroupOf(market)}V1PublicGetTicker` as const) : ofSpot;
    const response = await this[endpoint]({ ...this.marketField(market), ...params });
    return this.parseTicker(this.recordOf(response), market);
  }

  /** Of spot markets only. */
  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const [first] = this.marketSymbols(symbols) ?? [];
    const market = first === undefined ? undefined : await this.loadMarket('fetchTickers', first);
    // The first symbol alone decides here, before any request is sent.
    if (market?.swap) {
      throw new NotSupported(
        `${this.id} fetchTickers does not support swap markets, please use fetchTicker instead`,
      );
    }
    const [type, query] = this.handleMarketTypeAndParams('fetchTickers', market, params);
    // Without symbols there is no market to judge by, so the type from the parameters or options
    // has to be spot.
    if (market === undefined && type !== 'spot') {
      throw new NotSupported(`${this.id} fetchTickers only support spot when symbols are not proved`);
    }
    // No symbol is added, so all tickers come at once, at the cost of 40 in the endpoint table
    // instead of 1. The choice of symbols follows when the answer is parsed.
    const response = await this.spotV1PublicGetTicker24hr(query);
    return this.parseTickers(this.indexBy(this.recordsOf(response), 'symbol'), symbols);
  }

  /** The tickers of perpetuals do not name their market: it must be given. */
  override parseTicker(raw: Dict, market?: Market): Ticker {
    // `rose` is a fraction, so 0.0123 becomes 1.23 percent, multiplied as text to avoid rounding
    // errors. Spot gives percent already. Without a market the record is read like one of spot.
    const ticker = {
      timestamp: this.safeInteger(raw, 'time'),
      last: this.safeString2(raw, 'lastPrice', 'last'),
      high: this.safeString2(raw, 'highPrice', 'high'),
      low: this.safeString2(raw, 'lowPrice', 'low'),
      bid: this.safeString2(raw, 'bidPrice', 'buy'),
      bidVolume: this.safeString(raw, 'bidQty'),
      ask: this.safeString2(raw, 'askPrice', 'sell'),
      askVolume: this.safeString(raw, 'askQty'),
      vwap: this.safeString(raw, 'weightedAvgPrice'),
      open: this.safeString(raw, 'openPrice'),
      change: this.safeString(raw, 'priceChange'),
      percentage: market?.swap
        ? Precise.stringMul(this.safeString(raw, 'rose'), '100')
        : this.safeString(raw, 'priceChangePercent'),
      baseVolume: this.safeString2(raw, 'volume', 'vol'),
      quoteVolume: this.safeString(raw, 'quoteVolume'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  /** The exchange has no start for candles, and an end on spot alone. The option `timeframes` has those of each kind. */
  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.loadMarket('fetchOHLCV', symbol);
    // `period` is the name the exchange uses, while the parsers below still get the unified
    // `timeframe`.
    const period = this.getSupportedMapping(
      timeframe,
      this.options.timeframes[market.swap ? 'future' : 'spot'],
    );
    if (market.swap) {
      // A limit of 1000 goes out as 300. `since` isn't sent, only handed to the parser with the
      // candles received.
      const request = { contractName: market.id, interval: period, limit: limit && Math.min(limit, 300) };
      const candles = await this[`${this.futuresGroupOf(market)}V1PublicGetKlines`]({
        ...request,
        ...params,
      });
      return this.parseOHLCVs(candles, market, timeframe, since, limit);
    }
    // `fromIdx` marks the end of the span despite its name, so `until` is sent in it.
    const [request, query] = this.handleUntilOption(
      'fromIdx',
      { symbol: market.id, scale: period, limit },
      params,
    );
    const response = await this.spotV1PublicGetMarketKline({ ...request, ...query });
    // Spot wraps its candles in `data`, whereas those of perpetuals are the answer itself.
    return this.parseOHLCVs(this.safeList(response, 'data'), market, timeframe, since, limit);
  }

  /** An `idx` may be in seconds. */
  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    // Ten digits mean seconds: 1700000000 becomes 1700000000000. A value of thirteen digits is
    // taken as milliseconds and left as it is.
    const isInSeconds = this.safeString(raw, 'idx')?.length === 10;
    // `i` comes first and is read as seconds; `idx` counts only where it's missing.
    return [
      this.safeTimestamp(raw, 'i') ?? this[isInSeconds ? 'safeTimestamp' : 'safeInteger'](raw, 'idx'),
      this.safeNumber2(raw, 'o', 'open'),
      this.safeNumber2(raw, 'h', 'high'),
      this.safeNumber2(raw, 'l', 'low'),
      this.safeNumber2(raw, 'c', 'close'),
      this.safeNumber2(raw, 'v', 'vol'),
    ];
  }

  /** Of spot markets only. */
  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // `loadMarket` would let perpetuals pass, hence a check of its own.
    if (!market.spot) throw new NotSupported(`${this.id} fetchTrades only support spot markets`);
    const response = await this.spotV1PublicGetTrades({ symbol: market.id, limit, ...params });
    return this.parseTrades(response, market, since, limit);
  }

  /** Reads public and own trades. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    // A market named in the record comes before the given one, which helps out where no name is
    // found.
    const own = this.safeMarket(this.safeString2(raw, 'symbol', 'contractName'), market);
    const isBuyerMaker = this.safeBool(raw, 'isBuyerMaker');
    // Own trades say directly whether the user bought. Public ones take the side of the taker: if
    // the buyer was the maker, the taker sold, and the side is "sell". `??` lets a plain false
    // from `isBuyer` stand.
    const isBuy = this.safeBool(raw, 'isBuyer') ?? (isBuyerMaker === undefined ? undefined : !isBuyerMaker);
    // Missing in a record, it leaves `takerOrMaker` undefined instead of claiming "taker".
    const isMaker = this.safeBool(raw, 'isMaker');
    // Kept as text, so a fee of "0" still counts as present and gets its record below.
    const feeCost = this.safeString2(raw, 'commission', 'fee');
    const trade = {
      id: this.safeString2(raw, 'id', 'tradeId'),
      order: this.safeString(raw, 'orderId'),
      timestamp: this.safeInteger2(raw, 'ctime', 'time'),
      symbol: own.symbol,
      type: undefined,
      side: isBuy === undefined ? undefined : isBuy ? 'buy' : 'sell',
      takerOrMaker: isMaker === undefined ? undefined : isMaker ? 'maker' : 'taker',
      price: this.safeString(raw, 'price'),
      amount: this.safeString(raw, 'qty'),
      fee: feeCost && {
        cost: feeCost,
        // The exchange spells it in both ways.
        currency: this.safeCurrencyCode(this.safeString2(raw, 'commissionAsset', 'commissionAssert')),
      },
      info: raw,
    };
    return this.safeTrade(trade, own);
  }
}
