/*
 * Reads public market data and shapes it into tickers, order books, trades and candles. Each fetch
 * loads the markets first, because the parsers look up a row's market to learn its symbol and
 * whether its quantities must be scaled. Prices are taken as sent, while sizes and candle volumes
 * pass through `convertFromRawQuantity`. `parseTrade` serves the user's executions as well as
 * public trades. Candle times are moved from close to open, and the start and end of a request are
 * moved the opposite way to match.
 */
import { BadSymbol } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, OHLCV, Str, Strings, Trade } from '../../base/records.ts';
import { BitmexMarkets } from './markets.ts';

/** Tickers, books, trades and candles. */
export class BitmexMarketData extends BitmexMarkets {
  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The answer is a list even for one symbol; an empty one leaves `raw` undefined and leads to
    // the error below.
    const [raw] = this.recordsOf(await this.publicGetInstrument({ symbol: market.id, ...params }));
    if (raw === undefined) throw new BadSymbol(`${this.id} fetchTicker() symbol ${symbol} not found`);
    return this.parseTicker(raw, market);
  }

  /** Indices are no markets, and stand under the exchange's own ids. */
  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    return this.parseTickers(await this.publicGetInstrumentActiveAndIndices(params), wanted);
  }

  /**
   * `open` is the price of 24 hours ago, not that of a calendar day. The two volumes are taken as
   * sent, without the scaling that sizes in books and trades get.
   */
  override parseTicker(raw: Dict, market?: Market) {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    const ticker = {
      symbol: own.symbol,
      timestamp: this.parse8601(raw.timestamp),
      high: this.safeString(raw, 'highPrice'),
      low: this.safeString(raw, 'lowPrice'),
      bid: this.safeString(raw, 'bidPrice'),
      ask: this.safeString(raw, 'askPrice'),
      vwap: this.safeString(raw, 'vwap'),
      open: this.safeString(raw, 'prevPrice24h'),
      last: this.safeString(raw, 'lastPrice'),
      baseVolume: this.safeString(raw, 'homeNotional24h'),
      quoteVolume: this.safeString(raw, 'foreignNotional24h'),
      markPrice: this.safeString(raw, 'markPrice'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Bids and asks come in one flat list, which is split by side below.
    const levels = this.recordsOf(
      await this.publicGetOrderBookL2({ symbol: market.id, depth: limit, ...params }),
    );
    // One comparison serves both sides: with `isAsk` true it keeps the "Sell" rows, with false all
    // the others.
    const sideOf = (isAsk: boolean) =>
      levels
        .filter((raw) => (raw.side === 'Sell') === isAsk)
        .map((raw) => [raw.price, this.convertFromRawQuantity(market.symbol, this.safeString(raw, 'size'))]);
    return this.parseOrderBook({ bids: sideOf(false), asks: sideOf(true) }, market.symbol);
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (this.wantsPages('fetchTrades', params)) {
      return this.fetchPaginatedCallDynamic('fetchTrades', symbol, since, limit, params);
    }
    // One request asks for at most 1000 trades, so a limit of 2500 sends 1000. A missing limit
    // stays undefined, since `&&` stops before `Math.min` could turn it into NaN.
    const request = this.historyRequest(market.id, since, limit && Math.min(limit, 1000), params);
    return this.parseTrades(await this.publicGetTrade(request), market, since, limit);
  }

  /** Reads a public trade or one of the user's executions. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    const feeCode = this.safeCurrencyCode(this.safeString2(raw, 'settlCurrency', 'currency'));
    // Spot sums are counted in smallest units of the quote currency, contract sums in those of the
    // settlement currency, or of the fee's currency if the market has none. The spot branch yields
    // a number, which is made a string again for the comparisons in `Precise`.
    const moneyOf = (key: string): Str =>
      own.spot
        ? this.numberToString(this.convertFromRawCost(own.symbol, this.safeText(raw, key)))
        : this.safeRealAmount(raw, key, own.settle ?? feeCode);
    const fee = moneyOf('execComm');
    // A negative commission is a rebate, which marks the maker. The role is worked out for every
    // row but used only where there is a fee and `execType` is "Trade", so funding rows and public
    // trades without a commission get none.
    const role = Precise.stringLt(fee, '0') ? 'maker' : 'taker';
    return this.safeTrade(
      {
        id: this.safeString(raw, 'trdMatchID'),
        order: this.safeString(raw, 'orderID'),
        timestamp: this.parse8601(raw.timestamp),
        symbol: own.symbol,
        type: this.safeStringLower(raw, 'ordType'),
        side: this.safeStringLower(raw, 'side'),
        takerOrMaker: fee && raw.execType === 'Trade' ? role : undefined,
        price: this.safeStringN(raw, ['lastPx', 'avgPx', 'price']),
        amount: this.convertFromRawQuantity(own.symbol, this.safeString2(raw, 'size', 'lastQty')),
        cost: Precise.stringAbs(moneyOf('execCost')),
        fee: fee && { cost: fee, currency: feeCode, rate: this.safeText(raw, 'commission') },
        info: raw,
      },
      own,
    );
  }

  /** The exchange stamps a candle with its close; the option `fetchOHLCVOpenTimestamp: false` leaves it so. */
  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic('fetchOHLCV', symbol, since, limit, timeframe, params);
    }
    const shiftMs = this.candleShiftMs(timeframe);
    const [endTime, query] = this.endTimeAndParams(params);
    // The exchange compares `startTime` with the close of a candle. For hourly candles since 10:00
    // the request therefore starts at 11:00, the stamp of the candle that opened at 10:00. Without
    // `since`, `reverse` asks for the newest candles first, so that `count` does not pick the
    // oldest in the history.
    const request = {
      symbol: market.id,
      binSize: this.translate(this.timeframes, timeframe),
      partial: true,
      count: limit,
      endTime,
      ...(since === undefined ? { reverse: true } : { startTime: this.iso8601(since + shiftMs) }),
    };
    const response = await this.publicGetTradeBucketed({ ...request, ...query });
    // The shift back comes last, so `parseOHLCVs` still works on closing times. A candle without a
    // time keeps it undefined instead of becoming NaN.
    return this.parseOHLCVs(response, market, timeframe, since, limit).map(([time, ...values]): OHLCV => [
      time && time - shiftMs,
      ...values,
    ]);
  }

  /** A page ends before its last candle closes, and the next one begins after it has opened: both would lack it. */
  override async safeDeterministicCall(
    method: string,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    timeframe = '1m',
    params: Dict = {},
  ) {
    // The end moves one candle later, like the start in `fetchOHLCV`: for hourly candles, an end
    // of 10:00 becomes 11:00. A missing `until` stays undefined.
    const until = params.until && params.until + this.candleShiftMs(timeframe);
    return super.safeDeterministicCall(method, symbol, since, limit, timeframe, { ...params, until });
  }

  /**
   * The length of one candle in milliseconds, 3600000 for "1h", or 0 when candles keep their
   * closing time. Request and answer must use the same value, or candles are lost or misdated.
   */
  private candleShiftMs(timeframe: string): number {
    return this.options.fetchOHLCVOpenTimestamp ? this.parseTimeframe(timeframe) * 1000 : 0;
  }

  /**
   * The time here is still the close; `fetchOHLCV` moves it. The volume is scaled on spot markets
   * only.
   */
  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    const symbol = this.safeSymbol(this.safeString(raw, 'symbol'), market);
    return [
      this.parse8601(raw.timestamp),
      this.safeNumber(raw, 'open'),
      this.safeNumber(raw, 'high'),
      this.safeNumber(raw, 'low'),
      this.safeNumber(raw, 'close'),
      this.convertFromRawQuantity(symbol, this.safeString(raw, 'volume')),
    ];
  }
}
