import type { Dict, Int, Market, OHLCV, OHLCVC, Trade } from '../../records.ts';
import { listCallOf } from '../transport/listCalls.ts';
import { OrderBooksLink } from './orderBooks.ts';
import type { Items } from './parsing.ts';

interface WindowTerms {
  /** The number of candles without a limit. */
  defaultLimit: number;
  maxLimit?: number;
  /** Times come in whole seconds, not in milliseconds. */
  inSeconds?: boolean;
  /** A start between two seconds is the later one: the earlier one may be the opening of a candle that began before it. */
  roundsStartUp?: boolean;
  /** The end is the opening of the last candle, not its close. */
  endsAtLastOpen?: boolean;
  /** A start that is worked out is an opening, counted from that of the candle in which the range ends. */
  startsAtOpening?: boolean;
  /** An end that is worked out lies just before the candle after the last one. */
  endsInLastCandle?: boolean;
  /** An end that is worked out does not lie in the future. */
  stopsAtNow?: boolean;
  /** An `until` beyond so many candles is moved closer; not where a history is read, which needs all of its range. */
  cutsLongRange?: boolean;
}

interface CandleWindow {
  start: number;
  end: number;
  /** The limit that holds. */
  count: number;
  /** The end that the caller gave, in the unit of the others. */
  until: Int;
  /** The parameters without that end, and without our word for a kind of market. */
  query: Dict;
}

/** Reads candles and builds them from trades. */
export class CandlesLink extends OrderBooksLink {
  /** The time to ask for: an end that the caller leaves open lies `count` candles from the other, or is now. */
  candleWindow(timeframe: string, since: Int, limit: Int, params: Dict, terms: WindowTerms): CandleWindow {
    const inUnit = (time: number) => (terms.inSeconds ? Math.floor(time / 1000) : time);
    const [untilMs, query] = this.handleParamInteger2(params, 'until', 'till');
    const now = inUnit(this.milliseconds());
    const isFromStart = this.valueIsDefined(since);
    const given = untilMs === undefined ? undefined : inUnit(untilMs);
    // The newest candles before an end that is still to come are the newest of all.
    const until = !isFromStart && given! > now ? undefined : given;
    const count = Math.min(limit ?? terms.defaultLimit, terms.maxLimit ?? Infinity);
    const length = inUnit(this.parseTimeframe(timeframe) * 1000);
    const span = length * (terms.endsAtLastOpen ? count - 1 : count);
    const last = until ?? now;
    const lead = terms.startsAtOpening ? last % length : 0;
    const isRoundedUp = terms.roundsStartUp && terms.inSeconds;
    const first = isRoundedUp ? Math.min(Math.ceil(since! / 1000), until ?? Infinity) : inUnit(since!);
    const start = isFromStart ? first : last - lead - span;
    const reach = Math.min(
      (isFromStart ? start + span : last) - (terms.endsInLastCandle ? 1 : 0),
      terms.stopsAtNow ? now : Infinity,
    );
    const cutsRange = terms.cutsLongRange && listCallOf([params])?.since === undefined;
    const end = cutsRange ? Math.min(reach, until ?? Infinity) : (until ?? reach);
    return { start, end, count, until, query: this.withoutMarketType(query) };
  }

  /** Expects the exchange's candle in our own order: time, open, high, low, close, volume. */
  parseOHLCV(candle: any, market?: Market): OHLCV {
    if (!Array.isArray(candle)) return candle;
    const [, open, high, low, close, volume] = candle;
    return [
      this.safeInteger(candle, 0),
      this.parseNumber(open),
      this.parseNumber(high),
      this.parseNumber(low),
      this.parseNumber(close),
      this.parseNumber(volume),
    ];
  }

  parseWsOHLCV(candle: any, market?: Market): OHLCV {
    return this.parseOHLCV(candle, market);
  }

  parseOHLCVs(
    candles: Items,
    market?: Market,
    timeframe = '1m',
    since?: Int,
    limit?: Int,
    tail = false,
  ): OHLCV[] {
    const parsed = this.parseEach(candles, (candle) => this.parseOHLCV(candle, market));
    return this.filterBySinceLimit(this.sortBy(parsed, 0), since, limit, 0, tail);
  }

  /** In the order in which they came, unfiltered. */
  parseWsOHLCVs(candles: Items, market?: Market, timeframe = '1m', since?: Int, limit?: Int): OHLCV[] {
    return this.parseEach(candles, (candle) => this.parseWsOHLCV(candle, market));
  }

  /** Reads the TradingView form: one list each for times (in seconds), opens, highs, lows, closes, volumes. */
  convertTradingViewToOHLCV(
    data: Dict,
    t = 't',
    o = 'o',
    h = 'h',
    l = 'l',
    c = 'c',
    v = 'v',
    ms = false,
  ): OHLCV[] {
    const [times = [], ...columns] = [t, o, h, l, c, v].map((key) => this.safeList(data, key, []));
    return times.map((_, index) => [
      ms ? this.safeInteger(times, index) : this.safeTimestamp(times, index),
      ...columns.map((column) => column[index]),
    ]) as OHLCV[];
  }

  convertOHLCVToTradingView(
    candles: readonly OHLCV[],
    t = 't',
    o = 'o',
    h = 'h',
    l = 'l',
    c = 'c',
    v = 'v',
    ms = false,
  ): Dict {
    const time = ([open]: OHLCV) => (ms || open === undefined ? open : this.parseToInt(open / 1000));
    return {
      [t]: candles.map(time),
      [o]: candles.map((candle) => candle[1]),
      [h]: candles.map((candle) => candle[2]),
      [l]: candles.map((candle) => candle[3]),
      [c]: candles.map((candle) => candle[4]),
      [v]: candles.map((candle) => candle[5]),
    };
  }

  parseTradingViewOHLCV(data: Dict, market?: Market, timeframe = '1m', since?: Int, limit?: Int): OHLCV[] {
    return this.parseOHLCVs(this.convertTradingViewToOHLCV(data), market, timeframe, since, limit);
  }

  createOHLCVObject<Candles>(
    symbol: string,
    timeframe: string,
    data: Candles,
  ): { [symbol: string]: { [timeframe: string]: Candles } } {
    return { [symbol]: { [timeframe]: data } };
  }

  /** Builds candles from the first trades, so many as `limit` says, given in order of time. */
  buildOHLCVC(trades: readonly Trade[], timeframe = '1m', since = 0, limit = 2147483647): OHLCVC[] {
    const length = this.parseTimeframe(timeframe) * 1000;
    const skipsZeroPrices = this.safeBool(this.safeDict(this.options, 'buildOHLCVC'), 'skipZeroPrices', true);
    const candles: [number, number, number, number, number, number, number][] = [];
    for (const { timestamp = NaN, price = NaN, amount = 0 } of trades.slice(0, limit)) {
      const start = Math.floor(timestamp / length) * length;
      const isWanted = start >= since && ((price !== 0 && !Number.isNaN(price)) || !skipsZeroPrices);
      if (!isWanted) continue;
      const candle = candles.at(-1);
      if (candle === undefined || start >= candle[0] + length) {
        candles.push([start, price, price, price, price, amount, 1]);
        continue;
      }
      candle[2] = Math.max(candle[2], price);
      candle[3] = Math.min(candle[3], price);
      candle[4] = price;
      candle[5] += amount;
      candle[6]++;
    }
    return candles;
  }
}
