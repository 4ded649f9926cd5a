import { Precise } from '../../precise.ts';
import type { Dict, Int, Market, Num, Str } from '../../records.ts';
import { withDatetimes } from '../../support/completion.ts';
import type { Key } from '../../support/readers.ts';
import { PrecisionLink } from '../markets/precision.ts';
import { termsOfCaller } from '../transport/listCalls.ts';

/** A list, or a dictionary that stands for the list of its values. */
export type Items = readonly any[] | Dict | undefined;

/** The steps that the parsers of all records share. */
export class ParsingLink extends PrecisionLink {
  /** What a table makes of the exchange's own word; a word that the table lacks stays as it is. */
  protected translate(table: Dict | undefined, word: string): string;
  protected translate(table: Dict | undefined, word: Str): Str;
  protected translate(table: Dict | undefined, word: Str): Str {
    return word === undefined ? undefined : this.safeString(table, word, word || undefined);
  }

  /** Finishes a record that needs no more: its times in readable form as well, its empty texts absent. */
  protected withDatetimes<Entry extends object>(record: NoInfer<Entry>): Entry {
    return withDatetimes(record) as Entry;
  }

  /** The decimal text of a field; an empty one counts as missing. */
  protected safeDecimal(record: any, key: string): Str {
    return this.safeText(record, key);
  }

  /** The fraction that a percentage stands for: 0.0026 for "0.26". */
  protected safeFraction(record: any, key: Key): Num {
    return this.parseNumber(Precise.stringDiv(this.safeString(record, key), '100'));
  }

  /** The side and the size of a quantity that is below zero for a sale. Zero has no side. */
  protected sideAndSize(signed: Str): [side: 'buy' | 'sell' | undefined, size: Str] {
    const sign = Math.sign(Number(signed || undefined));
    if (Number.isNaN(sign)) return [undefined, undefined];
    return [sign > 0 ? 'buy' : sign < 0 ? 'sell' : undefined, signed!.replace(/^[+-]/, '')];
  }

  /** The same for a position, which is short below zero. */
  protected positionSideAndSize(signed: Str): [side: 'long' | 'short' | undefined, size: Str] {
    const [side, size] = this.sideAndSize(signed);
    return [side && (side === 'buy' ? 'long' : 'short'), size];
  }

  /** The items with their ids: the keys of a dictionary, or what the items of a list hold under the key. */
  protected itemsWithIds(items: Items, idKey?: Str): [id: Str, item: any][] {
    if (!Array.isArray(items)) return this.entriesOf(items);
    return this.itemsOf(items).map((item) => [
      idKey === undefined ? undefined : this.safeText(item, idKey),
      item,
    ]);
  }

  /** Parses every item and adds the caller's entries to each record. */
  protected parseEach<Entry>(items: Items, parse: (item: any) => Entry, params: Dict = {}): Entry[] {
    const records = this.itemsOf(items).map((item) => parse(item));
    return this.isEmpty(params)
      ? records
      : records.map((record) => Object.assign(record as object, termsOfCaller(params)) as Entry);
  }

  /** In order of time, only what was asked for. */
  protected cutToMarket<Entry>(records: Entry[], market?: Market, since?: Int, limit?: Int): Entry[] {
    return this.filterBySymbolSinceLimit(this.sortBy(records, 'timestamp'), market?.symbol, since, limit);
  }

  /** The same for records of a currency. */
  protected cutToCurrency<Entry>(records: Entry[], code?: Str, since?: Int, limit?: Int): Entry[] {
    return this.filterByCurrencySinceLimit(this.sortBy(records, 'timestamp'), code, since, limit);
  }
}
