import type { Dict } from '../../records.ts';
import { isDictionary } from '../../support/index.ts';
import { prop } from '../../support/readers.ts';
import { listIn, timeIn } from '../transport/listCalls.ts';
import { endsOf, lengthOf, textOf, type HistoryTerms, type Page } from './historyPages.ts';
import type { Turning } from './pages.ts';
import { isWholePage } from './wholePages.ts';

const DAY = 86_400_000;

/** How full a page is to be: where records lie closer together than before, it would else overflow. */
const FILLING = 0.7;

/** By so much a range grows or shrinks at once, where nothing better is known. */
const STEP = 10;

/** Where pages go on and on, the exchange ignores the moment that it is asked for. */
const MOST_PAGES_OF_A_MOMENT = 50;

/** A few units of time fit into far fewer. */
const MOST_CLOSE_PAGES = 1000;

/** Reads a history so that nothing is missing before the last record that it gives. */
export class HistoryReader {
  readonly #terms: HistoryTerms;
  /** Pages overlap, but what stands twice in one of them did happen twice. */
  readonly #found = new Map<string, any[]>();
  #pagesWithRecords = 0;
  #longestPage = 0;
  /** The lengths at which the exchange was seen to cut, although its pages can be longer. */
  readonly #cutLengths = new Set<number>();
  #wanted = 0;
  /** Whether a page with a round number of records is held against its halves. */
  readonly #asksBack: boolean;
  /** Whether a record is later than the start: who goes on from the last one has that one already. */
  #isFurther = false;

  constructor(terms: HistoryTerms, asksBack = true) {
    this.#terms = terms;
    this.#asksBack = asksBack;
  }

  /** What was found, in no order; nothing where the exchange ignores which records it is asked for. */
  async read(): Promise<any[] | undefined> {
    const { days, turns } = this.#terms.rule;
    const isRead = days === undefined ? await this.#turnPages(turns!) : await this.#readRanges(days);
    return isRead ? [...this.#found.values()].flat() : undefined;
  }

  /**
   * Asks for one range after another. Of a page that may have been cut off, nobody knows which end of the range is
   * missing: it is kept until all before it is known, and what comes behind it is asked for anew.
   */
  async #readRanges(days: number): Promise<boolean> {
    const { since, now, calls, pageSize, rule, ask, timeOf, keyOf, fail } = this.#terms;
    const { unit = 1, endsOnly = false, ofChanges = false } = rule;
    // What was there before the end may have changed later.
    const until = ofChanges ? now : this.#terms.until;
    const longest = days * DAY - 2 * unit;
    let [start, length] = [since, longest];
    /** Whether records have come behind others that are newer. */
    let isMixed = false;
    /** The nearest is the last. */
    const ahead: { records: any[]; oldest: number; newest: number }[] = [];
    while (start <= until && !this.#hasEnough()) {
      const end = Math.floor(Math.min(start + length, ahead.at(-1)?.oldest ?? until));
      const page = await ask(endsOnly ? undefined : before(start, unit), after(end, unit), {});
      const { records } = page;
      const times = records.map(timeOf);
      const [oldest, newest] = endsOf(times);
      // What was chosen by another time may well be later.
      const isOutside = !ofChanges && times.length > 0 && oldest >= after(end, unit) + unit;
      if (page.ignoresEnd || isOutside) return false;
      const looksWhole = !this.#mayBeCut(page) || (endsOnly && oldest < start);
      // Of two lists that the adapter has joined, one may be cut off where the other goes on.
      const isWithoutGaps = !ofChanges && page.answers.length < 2;
      // What is known already shows that the page begins there.
      const isJoined = isWithoutGaps && newest > start && records.some((record) => this.#has(record));
      const isOfMoment = end < after(start, unit);
      const isWhole = looksWhole || (!isJoined && !isOfMoment && (await this.#isWhole(page, start, end)));
      // Such a moment is rare where no record is wanted, or where the list goes by changes, whose time the records need
      // not tell: the exchange may have been told another range, or ignore it. Open orders that a call of its own brings
      // come with every page, and are no sign of that.
      const isOfOneAnswer = page.answers.length === 1 && listIn(page.answers[0]).length >= times.length;
      const isDoubtful = times.length === 0 || (ofChanges && isOfOneAnswer);
      const isOdd = isOfMoment && !isWhole && isDoubtful;
      if (isOdd && (await this.#comesAgain(page, start))) return false;
      if (isWhole || isJoined || isOfMoment) {
        isMixed ||= ofChanges && records.some((one) => timeOf(one) < start && !this.#found.has(keyOf(one)));
        this.#add(records);
        if (!isWhole && !isJoined) await this.#readMoment(start, page);
        const size = endsOnly ? times.filter((time) => time >= start).length : lengthOf(page);
        const growth = Math.min((FILLING * pageSize) / size, STEP);
        length = Math.min(Math.max((end - start) * growth, length, STEP * unit), longest);
        start = isWhole ? after(end, unit) : isJoined ? newest : after(start, unit);
        // A page that is kept may lack records of its oldest moment, unless that is known by now.
        let known = isWhole || !isJoined ? start - 1 : start;
        while (ahead.length > 0 && ahead.at(-1)!.oldest <= known) {
          const next = ahead.pop()!;
          this.#add(next.records);
          known = Math.max(known, next.newest);
          start = Math.max(start, next.newest);
        }
      } else if (
        isWithoutGaps &&
        oldest >= start &&
        oldest < end &&
        oldest - start < (newest - oldest) * this.#pagesLeft()
      ) {
        ahead.push({ records, oldest, newest });
      } else {
        const fitting = newest > oldest ? (newest - oldest) * this.#pagesLeft() * FILLING : Infinity;
        length = Math.min(fitting, (end - start) / 2);
      }
    }
    // What changes later may be older than all that has come, and who goes on from there would never see it.
    if ((isMixed || ofChanges === 'always') && start <= until)
      throw fail(`must be read to its end: raise paginationCalls (${calls})`);
    return true;
  }

  /** Whether a page that is not full is all that there is, though its length is one at which exchanges cut. */
  async #isWhole(page: Page, start: number, end: number): Promise<boolean> {
    const terms = this.#terms;
    const length = lengthOf(page);
    const isFull = Math.max(length, page.records.length) >= terms.pageSize;
    if (!this.#asksBack || isFull || this.#cutLengths.has(length)) return false;
    const readClosely = (since: number, until: number) =>
      new HistoryReader({ ...terms, since, until, limit: undefined, calls: MOST_CLOSE_PAGES }, false).read();
    const { turns } = terms.rule;
    // What the page holds of the moment is known, so the next one is asked for, unless its cursor is that of another range.
    const isOfRange = turns?.cursor && valueBeside(page.answers.at(-1), turns.from ?? '') !== undefined;
    const second = turns && !isOfRange ? placeAfter(turns, {}, page, true) : {};
    const turnMoment = async (time: number) => turns && this.#turnPages(turns, time, second);
    const isWhole = await isWholePage({ page, start, end, terms, readClosely, turnMoment });
    if (!isWhole) this.#cutLengths.add(length);
    return isWhole;
  }

  /** Whether the exchange gives records of a moment for another one, too, that has nothing in common with it. */
  async #comesAgain(page: Page, time: number): Promise<boolean> {
    const { rule, ask } = this.#terms;
    const { unit = 1, endsOnly } = rule;
    const earlier = time - 4 * unit;
    const other = await ask(endsOnly ? undefined : before(earlier, unit), after(earlier, unit), {});
    const known = new Set(listIn(page.answers.at(-1)).map((raw) => JSON.stringify(raw)));
    return listIn(other.answers.at(-1)).some((raw) => known.has(JSON.stringify(raw)));
  }

  /** Reads on where one moment has more records than a page holds. */
  async #readMoment(time: number, page: Page): Promise<void> {
    const { pageSize, rule } = this.#terms;
    if (rule.turns && (await this.#turnPages(rule.turns, time))) return;
    if (lengthOf(page) >= pageSize) throw this.#crowded(time);
  }

  /** Turns the pages of the whole list, or those of a moment. */
  async #turnPages(turns: Turning, moment?: number, begin: Dict = {}): Promise<boolean> {
    const { since, until, calls, pageSize, rule, ask, timeOf, changeOf, fail } = this.#terms;
    const { unit = 1 } = rule;
    const isOfMoment = moment !== undefined;
    const leadsByTime = turns.isOnward || (turns.time !== undefined && turns.time === turns.from);
    const start = turns.isOnward ? since : undefined;
    const end = turns.isAlone ? Infinity : after(until, unit);
    const [from, to] = isOfMoment ? [before(moment, unit), after(moment, unit)] : [start, end];
    // A moment may be a whole day, of which only the end is wanted: its pages can begin with what lies before that.
    const oldestOfPages = isOfMoment ? Math.min(since, before(moment, unit)) : since;
    let place: Dict | undefined = begin;
    let first = '';
    const places = new Set<string>();
    for (let call = 1; place && !(turns.isOnward && this.#hasEnough()); call++) {
      if (isOfMoment && call > MOST_PAGES_OF_A_MOMENT) return false;
      if (call > calls && !isOfMoment && !turns.isOnward) {
        throw fail(`does not reach back to its start: raise paginationCalls (${calls})`);
      }
      const page = await ask(turns.isAlone && call > 1 ? undefined : from, to, place);
      const previous = first;
      const list = listIn(page.answers.at(-1));
      first = textOfPage(page);
      const isFull = lengthOf(page) >= pageSize;
      // Some exchanges name a next page behind the last one, too.
      if (first === previous && !(turns.time && leadsByTime && isFull)) return lengthOf(page) === 0;
      this.#add(page.records);
      const times = page.records.map(timeOf);
      const [oldest, newest] = endsOf(times);
      const latest = turns.time
        ? timeIn(prop(list[0], turns.time))
        : Math.max(newest, endsOf(page.records.map(changeOf))[1]);
      const isPast = turns.isOnward ? oldest > until : latest < oldestOfPages;
      // Without a start, a moment is followed by all that is older, which the adapter cuts away.
      if ((times.length > 0 || rule.endsOnly || turns.time) && isPast) break;
      const next: Dict | undefined = placeAfter(turns, place, page, this.#mayBeCut(page));
      const isStuck: boolean = next !== undefined && places.has(JSON.stringify(next));
      // Its times lead on, and are all the same.
      if (isStuck && leadsByTime && isFull) throw this.#crowded(latest);
      places.add(JSON.stringify(next));
      place = isStuck ? undefined : next;
    }
    return true;
  }

  #crowded(time: number): Error {
    const moment = new Date(time).toISOString();
    return this.#terms.fail(`has more records at ${moment} than the exchange gives at once`);
  }

  /** Exchanges cut at round numbers, and now and then at smaller ones than they tell. */
  #mayBeCut(page: Page): boolean {
    const { pageSize } = this.#terms;
    const size = lengthOf(page);
    const isLongest = size > 0 && size >= this.#longestPage;
    this.#longestPage = Math.max(size, this.#longestPage);
    // Candles follow each other without gaps, so any number of them is as likely as another.
    const step = Array.isArray(page.records[0]) && size >= 50 ? 50 : 5;
    return Math.max(size, page.records.length) >= pageSize || (isLongest && size % step === 0);
  }

  #hasEnough(): boolean {
    const { calls, limit, rule } = this.#terms;
    // Of changes, the oldest records may be the last to come.
    const most = rule.ofChanges ? Infinity : (limit ?? Infinity);
    return this.#wanted >= most || (this.#pagesWithRecords >= calls && this.#isFurther);
  }

  /** How many more pages are wanted, at least one. */
  #pagesLeft(): number {
    const { calls, limit = Infinity, pageSize } = this.#terms;
    return Math.max(1, Math.min(calls - this.#pagesWithRecords, (limit - this.#wanted) / pageSize));
  }

  #has(record: any): boolean {
    const text = textOf(record);
    return (this.#found.get(this.#terms.keyOf(record)) ?? []).some((known) => textOf(known) === text);
  }

  #add(page: any[]): void {
    const { since, until, keyOf, timeOf } = this.#terms;
    const copies = new Map<string, any[]>();
    for (const record of page) {
      const key = keyOf(record);
      copies.set(key, [...(copies.get(key) ?? []), record]);
    }
    let news = 0;
    for (const [key, records] of copies) {
      const known = this.#found.get(key)?.length ?? 0;
      if (records.length < known) continue;
      this.#found.set(key, records);
      const time = timeOf(records[0]);
      if (time < since || time > until) continue;
      news += records.length - known;
      if (time > since) this.#isFurther = true;
    }
    this.#wanted += news;
    if (news > 0) this.#pagesWithRecords++;
  }
}

// Some exchanges leave out an end of the range, or drop the fractions of a second.
const before = (time: number, unit: number) => (Math.floor(time / unit) - 1) * unit;
const after = (time: number, unit: number) => (Math.floor(time / unit) + 1) * unit;

/** Tells a page from others: where a time leads on, two may begin with the same record. */
function textOfPage({ answers, records }: Page): string {
  const list = listIn(answers.at(-1));
  return JSON.stringify(list.length > 0 ? [list[0], list.at(-1), list.length] : records);
}

/** The value in the record that leads on. It may stand first, where pages lead onward but begin with their newest. */
function lastOf(list: unknown[], name: string, isOnward: boolean): unknown {
  const [first, last] = [prop(list[0], name), prop(list.at(-1), name)];
  return isOnward && Number(first) > Number(last) ? first : last;
}

/** The parameters that lead to the next page, if there is one. */
function placeAfter(turns: Turning, place: Dict, page: Page, isCut: boolean): Dict | undefined {
  const { offset, page: number, first = 1, cursor, from = '', isOnward = false } = turns;
  if (cursor) {
    const answer = page.answers.at(-1);
    const next = valueBeside(answer, from) ?? (isCut ? lastOf(listIn(answer), from, isOnward) : undefined);
    return next ? { [cursor]: next } : undefined;
  }
  if (!isCut) return undefined;
  return offset
    ? { [offset]: (place[offset] ?? 0) + lengthOf(page) }
    : { [number!]: (place[number!] ?? first) + 1 };
}

/** What an answer tells under the name, outside its lists. */
function valueBeside(answer: unknown, name: string): unknown {
  if (!isDictionary(answer)) return undefined;
  if (answer[name] !== undefined) return answer[name];
  return Object.values(answer)
    .map((value) => valueBeside(value, name))
    .find((value) => value !== undefined);
}
