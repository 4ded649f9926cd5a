/*
 * Builds unified tickers and other per-market quotes. `safeTicker` does its arithmetic on
 * `Precise` values, where a zero counts as unknown, and turns them into the user's number form
 * only when it fills the record. The list parsers share `parseQuotes`, which parses every item
 * first and then picks the wanted symbols.
 */
import { Precise } from '../../precise.ts';
import { TICK_SIZE } from '../../precision.ts';
import type {
  AllGreeks,
  Dict,
  LastPrices,
  Market,
  Num,
  Str,
  Strings,
  Ticker,
  Tickers,
} from '../../records.ts';
import { withOthers } from '../../support/completion.ts';
import { BalancesLink } from './balances.ts';
import type { Items } from './parsing.ts';

/** Completes tickers and other quotes of many markets. */
export class TickersLink extends BalancesLink {
  /** Derives what the exchange left out of open, close, change, percentage, average and vwap. */
  safeTicker(ticker: Dict, market?: Market): Ticker {
    let open = this.nonZero(ticker.open);
    let close = this.nonZero(ticker.close) ?? this.nonZero(ticker.last);
    let change = this.nonZero(ticker.change);
    let percentage = this.nonZero(ticker.percentage);
    let average = this.nonZero(ticker.average);

    // The average is the midpoint of open and close, so half the change leads from it to the
    // close: average 105 and change 10 give close 110, then open 100. Close must come first, as
    // open is taken from it.
    if (change) {
      close ??= average?.add(change.mul(half));
      open ??= close?.sub(change);
    } else if (percentage) {
      // Growth is close divided by open: 1.1 for 10 percent. With only an average of 105, open is
      // 2 × 105 / 2.1 = 100 and close 110. At -100 percent growth is zero, and `quotient` leaves
      // open undefined.
      const growth = one.add(percentage.mul(hundredth));
      close ??= (open ?? quotient(average?.mul(two), one.add(growth)))?.mul(growth);
      open ??= quotient(close, growth);
    }
    // Equal open and close give a `Precise` zero here, which is still a truthy object, so a
    // derived change of 0 is kept.
    change ??= open && (close ? close.sub(open) : percentage && open.mul(percentage).mul(hundredth));
    percentage ??= quotient(change, open)?.mul(hundred);
    // Reached without a close when open came with a change or an average only: 100 and 10 give
    // 110, as do 100 and an average of 105.
    close ??= open && (change ? open.add(change) : average?.mul(two).sub(open));
    average ??= open && quotient(close?.add(open), two, this.decimalsOfAverage(market));

    const last =
      this.nonZeroNumber(ticker.close) ??
      this.nonZeroNumber(ticker.last) ??
      this.nonZeroNumber(this.numeralOf(close));
    // Reported values win over derived ones. Derived change, percentage and average go through
    // `parseNumber`, so that a real 0 in an unchanged market survives.
    const record: Ticker = {
      symbol: ticker.symbol ?? market?.symbol,
      timestamp: ticker.timestamp,
      datetime: ticker.datetime || this.iso8601(ticker.timestamp),
      high: this.nonZeroNumber(ticker.high),
      low: this.nonZeroNumber(ticker.low),
      bid: this.nonZeroNumber(ticker.bid),
      bidVolume: this.parseNumber(ticker.bidVolume),
      ask: this.nonZeroNumber(ticker.ask),
      askVolume: this.parseNumber(ticker.askVolume),
      vwap: this.safeNumber(ticker, 'vwap') ?? this.parseNumber(this.numeralOf(this.vwapOf(ticker))),
      open: this.nonZeroNumber(ticker.open) ?? this.nonZeroNumber(this.numeralOf(open)),
      close: last,
      last,
      previousClose: this.parseNumber(ticker.previousClose),
      change: this.nonZeroNumber(ticker.change) ?? this.parseNumber(this.numeralOf(change)),
      percentage: this.nonZeroNumber(ticker.percentage) ?? this.parseNumber(this.numeralOf(percentage)),
      average: this.nonZeroNumber(ticker.average) ?? this.parseNumber(this.numeralOf(average)),
      baseVolume: this.safeNumber(ticker, 'baseVolume'),
      quoteVolume: this.safeNumber(ticker, 'quoteVolume'),
      markPrice: this.parseNumber(ticker.markPrice),
      indexPrice: this.parseNumber(ticker.indexPrice),
      info: ticker.info,
    };
    // A copy, for the engine soon puts what a literal makes by the thousand where it seldom collects garbage.
    return withOthers({ ...record }, ticker);
  }

  /** A contract's volumes, by the number of contracts and the turnover. Inverse contracts turn over coins. */
  protected volumesOfContracts(contracts: Str, turnover: Str, market?: Market) {
    // 50 contracts of size 0.01 are worth 0.5 of the base currency; for an inverse market the size
    // counts in the quote currency instead.
    const worth = Precise.stringMul(contracts, this.safeDecimal(market, 'contractSize'));
    return market?.inverse
      ? { baseVolume: turnover, quoteVolume: worth }
      : { baseVolume: worth, quoteVolume: turnover };
  }

  parseTickers(response: Items, symbols?: Strings, params: Dict = {}): Tickers {
    return this.parseQuotes(response, (raw, market) => this.parseTicker(raw, market), symbols, params);
  }

  parseLastPrices(response: Items, symbols?: Strings, params: Dict = {}): LastPrices {
    return this.parseQuotes(response, (raw, market) => this.parseLastPrice(raw, market), symbols, params);
  }

  parseAllGreeks(response: Items, symbols?: Strings, params: Dict = {}): AllGreeks {
    return this.parseQuotes(response, (raw, market) => this.parseGreeks(raw, market), symbols, params);
  }

  /** By symbol; in a dictionary the keys are market ids. */
  private parseQuotes<Quote>(
    response: Items,
    parse: (raw: any, market?: Market) => Quote,
    symbols: Strings,
    params: Dict,
  ): { [symbol: string]: Quote } {
    // Items of a list carry no id from outside, so their parser gets no market and must find it in
    // the item itself.
    const quotes = Array.isArray(response)
      ? this.parseEach(response, (raw) => parse(raw), params)
      : this.parseEach(this.entriesOf(response), ([id, raw]) => parse(raw, this.safeMarket(id)), params);
    return this.filterByArray(quotes, 'symbol', this.marketSymbols(symbols));
  }

  /**
   * A quote volume of 5000 over a base volume of 50 gives 100; if either is zero or missing, there
   * is no vwap.
   */
  private vwapOf({ quoteVolume, baseVolume }: Dict): Precise | undefined {
    return quotient(this.nonZero(quoteVolume), this.nonZero(baseVolume));
  }

  private nonZero(value: unknown): Precise | undefined {
    if (value === undefined) return undefined;
    // Values other than text pass through `safeString` in a one-item list, to become text that
    // `Precise` can parse.
    const number = Precise.parse(typeof value === 'string' ? value : this.safeString([value], 0));
    return number?.integer ? number : undefined;
  }

  /** For `parseNumber`, which gives it the form that the user chose for numbers. */
  private numeralOf(value?: Precise): number | string | undefined {
    return this.number === Number ? value?.toNumber() : value?.toString();
  }

  /** Many exchanges write 0 for what they do not know. */
  private nonZeroNumber(value: unknown): Num {
    const number = this.parseNumber(value);
    // A missing number becomes NaN here, not 0, and so is returned as it is.
    return Number(number) === 0 ? undefined : number;
  }

  private decimalsOfAverage(market?: Market): number {
    // Only in tick size mode is the precision a price step from which decimals can be read;
    // otherwise the average gets 18.
    const tick = this.precisionMode === TICK_SIZE ? this.safeString(market?.precision, 'price') : undefined;
    return tick === undefined ? 18 : (this.precisionFromString(tick) ?? 18);
  }
}

/**
 * These constants stand below the class but are read only when its methods run, after the module
 * has loaded.
 */
const one = new Precise('1');
const two = new Precise('2');
const half = new Precise('0.5');
const hundred = new Precise('100');
const hundredth = new Precise('0.01');

/** Nothing where a value is missing or the divisor is zero. */
const quotient = (dividend?: Precise, divisor?: Precise, decimals?: number) =>
  divisor?.integer ? dividend?.div(divisor, decimals) : undefined;
