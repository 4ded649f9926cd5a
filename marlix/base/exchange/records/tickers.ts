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
    const baseVolume = this.safeDecimal(ticker, 'baseVolume');
    const quoteVolume = this.safeDecimal(ticker, 'quoteVolume');
    const vwap =
      this.safeDecimal(ticker, 'vwap') ?? Precise.stringDiv(this.omitZero(quoteVolume), baseVolume);
    let open = this.nonZeroText(ticker.open);
    let close = this.nonZeroText(ticker.close) ?? this.nonZeroText(ticker.last);
    let change = this.nonZeroText(ticker.change);
    let percentage = this.nonZeroText(ticker.percentage);
    let average = this.nonZeroText(ticker.average);

    if (change !== undefined) {
      close ??= Precise.stringAdd(average, Precise.stringMul(change, '0.5'));
      open ??= Precise.stringSub(close, change);
    } else if (percentage !== undefined) {
      const growth = Precise.stringAdd('1', Precise.stringMul(percentage, '0.01'));
      close ??= Precise.stringMul(open ?? openOf(average, growth), growth);
      open ??= Precise.stringDiv(close, growth);
    }
    change ??=
      Precise.stringSub(close, open) ?? Precise.stringMul(Precise.stringMul(open, percentage), '0.01');
    percentage ??= Precise.stringMul(Precise.stringDiv(change, open), '100');
    close ??= Precise.stringAdd(open, change) ?? Precise.stringSub(Precise.stringMul(average, '2'), open);
    average ??= Precise.stringDiv(Precise.stringAdd(open, close), '2', this.decimalsOfAverage(market));

    const last = this.priceOf(close);
    const record: Ticker = {
      symbol: ticker.symbol ?? market?.symbol,
      timestamp: ticker.timestamp,
      datetime: ticker.datetime || this.iso8601(ticker.timestamp),
      high: this.priceOf(ticker.high),
      low: this.priceOf(ticker.low),
      bid: this.priceOf(ticker.bid),
      bidVolume: this.parseNumber(ticker.bidVolume),
      ask: this.priceOf(ticker.ask),
      askVolume: this.parseNumber(ticker.askVolume),
      vwap: this.parseNumber(vwap),
      open: this.priceOf(open),
      close: last,
      last,
      previousClose: this.parseNumber(ticker.previousClose),
      change: this.parseNumber(change),
      percentage: this.parseNumber(percentage),
      average: this.parseNumber(average),
      baseVolume: this.parseNumber(baseVolume),
      quoteVolume: this.parseNumber(quoteVolume),
      markPrice: this.parseNumber(ticker.markPrice),
      indexPrice: this.parseNumber(ticker.indexPrice),
      info: ticker.info,
    };
    return withOthers(record, ticker);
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
    const parseItem = ([id, raw]: [Str, any]) =>
      parse(raw, id === undefined ? undefined : this.safeMarket(id));
    const quotes = this.parseEach(this.itemsWithIds(response), parseItem, params);
    return this.filterByArray(quotes, 'symbol', this.marketSymbols(symbols));
  }

  private nonZeroText(value: unknown): Str {
    if (value === undefined) return undefined;
    return this.omitZero(typeof value === 'string' ? value : this.safeString([value], 0));
  }

  /** Many exchanges write 0 for a price that they do not know. */
  private priceOf(value: unknown): Num {
    const price = this.parseNumber(value);
    return Number(price) === 0 ? undefined : price;
  }

  private decimalsOfAverage(market?: Market): number {
    const tick = this.precisionMode === TICK_SIZE ? this.safeString(market?.precision, 'price') : undefined;
    return tick === undefined ? 18 : (this.precisionFromString(tick) ?? 18);
  }
}

/** The opening price of which the average and the growth until the close are known. */
const openOf = (average: Str, growth: string): Str =>
  Precise.stringDiv(Precise.stringMul(average, '2'), Precise.stringAdd('1', growth));
