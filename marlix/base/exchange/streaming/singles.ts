/*
 * Answers watch and unwatch calls for one symbol through the matching call for several, given a
 * list of one. Each method first asks `offersBoth`; unless both forms are offered, the call goes
 * on unchanged to the parent class. Otherwise the answer of the form for several is handed on as
 * it is, or the one record is picked out of it. No state is kept here. A form for several must not
 * call the single form of this class in turn, or the two would call each other without end.
 */
import type {
  Dict,
  FundingRate,
  Int,
  OHLCV,
  OrderBook,
  Position,
  Str,
  Ticker,
  Trade,
} from '../../records.ts';
import { LiveAccountsLink } from './liveAccounts.ts';

/** An adapter that claims a stream for one symbol and for several writes only the form for several. */
export class SinglesLink extends LiveAccountsLink {
  override async watchTicker(symbol: string, params: Dict = {}): Promise<Ticker> {
    if (!offersBoth(this, 'watchTicker', 'watchTickers')) return super.watchTicker(symbol, params);
    // The answer is keyed by symbol, so it is read under the name that `symbol` returns, not under
    // the caller's own spelling. That lookup runs after the await, once the call for several has
    // settled.
    return (await this.watchTickers([symbol], params))[this.symbol(symbol)]!;
  }

  override async watchMarkPrice(symbol: string, params: Dict = {}): Promise<Ticker> {
    if (!offersBoth(this, 'watchMarkPrice', 'watchMarkPrices')) return super.watchMarkPrice(symbol, params);
    return (await this.watchMarkPrices([symbol], params))[this.symbol(symbol)]!;
  }

  override async watchFundingRate(symbol: string, params: Dict = {}): Promise<FundingRate> {
    if (!offersBoth(this, 'watchFundingRate', 'watchFundingRates'))
      return super.watchFundingRate(symbol, params);
    return (await this.watchFundingRates([symbol], params))[this.symbol(symbol)]!;
  }

  override watchOrderBook(symbol: string, limit?: Int, params: Dict = {}): Promise<OrderBook> {
    if (!offersBoth(this, 'watchOrderBook', 'watchOrderBookForSymbols'))
      return super.watchOrderBook(symbol, limit, params);
    // One book comes back whichever symbols were asked for, so there is nothing to pick out.
    return this.watchOrderBookForSymbols([symbol], limit, params);
  }

  override watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    if (!offersBoth(this, 'watchTrades', 'watchTradesForSymbols'))
      return super.watchTrades(symbol, since, limit, params);
    return this.watchTradesForSymbols([symbol], since, limit, params);
  }

  override async watchOHLCV(
    symbol: string,
    timeframe = '1m',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<OHLCV[]> {
    if (!offersBoth(this, 'watchOHLCV', 'watchOHLCVForSymbols'))
      return super.watchOHLCV(symbol, timeframe, since, limit, params);
    const candles = await this.watchOHLCVForSymbols([[symbol, timeframe]], since, limit, params);
    // The candles are nested by symbol, then by timeframe: for '5m' the list is under
    // `[symbol]['5m']`.
    return candles[this.symbol(symbol)]![timeframe]!;
  }

  /** Where one frame closes a position and opens another, it gives the open one. */
  override async watchPosition(symbol?: Str, params: Dict = {}): Promise<Position> {
    if (!offersBoth(this, 'watchPosition', 'watchPositions')) return super.watchPosition(symbol, params);
    // The symbol is optional in the signature, but the list of one below needs it.
    this.checkRequiredArgument('watchPosition', symbol, 'symbol');
    for (;;) {
      const positions = await this.watchPositions([symbol], undefined, undefined, params);
      // Contracts of 5, then 0, give the 5; 0 and 0 give the last. Missing contracts become NaN,
      // which is not 0, so such a position counts as open. An empty list gives undefined, and the
      // loop asks again.
      const position = positions.findLast(({ contracts }) => Number(contracts) !== 0) ?? positions.at(-1);
      if (position) return position;
    }
  }

  override unWatchTicker(symbol: string, params: Dict = {}) {
    if (!offersBoth(this, 'unWatchTicker', 'unWatchTickers')) return super.unWatchTicker(symbol, params);
    return this.unWatchTickers([symbol], params);
  }

  override unWatchMarkPrice(symbol: string, params: Dict = {}) {
    if (!offersBoth(this, 'unWatchMarkPrice', 'unWatchMarkPrices'))
      return super.unWatchMarkPrice(symbol, params);
    return this.unWatchMarkPrices([symbol], params);
  }

  override unWatchFundingRate(symbol: string, params: Dict = {}) {
    if (!offersBoth(this, 'unWatchFundingRate', 'unWatchFundingRates'))
      return super.unWatchFundingRate(symbol, params);
    return this.unWatchFundingRates([symbol], params);
  }

  override unWatchOrderBook(symbol: string, params: Dict = {}) {
    if (!offersBoth(this, 'unWatchOrderBook', 'unWatchOrderBookForSymbols'))
      return super.unWatchOrderBook(symbol, params);
    return this.unWatchOrderBookForSymbols([symbol], params);
  }

  override unWatchTrades(symbol: string, params: Dict = {}) {
    if (!offersBoth(this, 'unWatchTrades', 'unWatchTradesForSymbols'))
      return super.unWatchTrades(symbol, params);
    return this.unWatchTradesForSymbols([symbol], params);
  }

  /**
   * The default timeframe equals that of `watchOHLCV`, so both calls without one mean the same
   * candles.
   */
  override unWatchOHLCV(symbol: string, timeframe = '1m', params: Dict = {}) {
    if (!offersBoth(this, 'unWatchOHLCV', 'unWatchOHLCVForSymbols'))
      return super.unWatchOHLCV(symbol, timeframe, params);
    return this.unWatchOHLCVForSymbols([[symbol, timeframe]], params);
  }
}

/**
 * A constant below the class is enough, as the methods read it only when called, after the module
 * has loaded.
 */
const offersBoth = (exchange: SinglesLink, single: string, plural: string) =>
  exchange.offers(single) && exchange.offers(plural);
