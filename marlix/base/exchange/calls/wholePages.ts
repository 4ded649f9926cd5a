import { isDictionary } from '../../support/index.ts';
import { listIn, timeIn } from '../transport/listCalls.ts';
import { endsOf, lengthOf, textOf, type HistoryTerms, type Page } from './historyPages.ts';

/** Records that lie less than so many units of time apart cannot be told apart by the ends of two ranges. */
const NARROW = 3;

interface Doubt {
  page: Page;
  /** The range that the page was asked for, in epoch milliseconds. */
  start: number;
  end: number;
  terms: HistoryTerms;
  /** Reads all records of a short range without this question. */
  readClosely: (since: number, until: number) => Promise<any[] | undefined>;
  /** Turns the pages of a moment, where the exchange has them. */
  turnMoment: (time: number) => Promise<unknown>;
}

/**
 * Whether a page with a round number of records is all that there is, although an exchange might cut there. It is held
 * against its older and its newer half: each leaves out some of its records, so if neither brings another one nor as
 * many again, nothing was cut off.
 */
export async function isWholePage(doubt: Doubt): Promise<boolean> {
  const { page, terms, readClosely, turnMoment } = doubt;
  const { unit = 1 } = terms.rule;
  for (const times of timesOf(page, doubt)) {
    const [oldest, newest] = endsOf(times.map((time) => Math.floor(time / unit)));
    const outcome = await askHalves(doubt, oldest, newest);
    if (outcome === 'more') return false;
    // The exchange chooses by another time.
    if (outcome === 'full') continue;
    if (newest - oldest >= NARROW) return true;
    if (newest === oldest) {
      await turnMoment(oldest * unit);
      return true;
    }
    const records = await readClosely((oldest - NARROW) * unit, (newest + NARROW) * unit);
    return records !== undefined && records.length <= page.records.length;
  }
  return false;
}

type Outcome = 'known' | 'more' | 'full';

/**
 * All numbers are in the exchange's unit of time. Where the page cannot be parted, neither half may hold any of it, and
 * what lies between them is left to the caller. An end of a range may count in or not, and adapters may add to it: the
 * first one that leaves out a moment reaches up to it.
 */
async function askHalves(
  { page, start, end, terms }: Doubt,
  oldest: number,
  newest: number,
): Promise<Outcome> {
  const { ask, rule } = terms;
  const { unit = 1, endsOnly = false } = rule;
  const [first, last] = [Math.floor(start / unit) - 1, Math.floor(end / unit) + 1];
  const middle = Math.floor((oldest + newest) / 2);
  const isWide = newest - oldest >= NARROW;
  const most = isWide ? lengthOf(page) : 1;
  const ends = isWide ? [middle + 1] : [oldest, oldest - 1, oldest - 2];
  const starts = isWide ? [middle] : [newest, newest + 1, newest + 2];
  const older = ends.map((to) => [first, to] as const);
  const newer = endsOnly ? [] : starts.map((from) => [from, last] as const);
  for (const ranges of [older, newer]) {
    let outcome: Outcome = 'known';
    for (const [from, to] of ranges) {
      outcome = 'known';
      if (from > to) break;
      const half = await ask(endsOnly ? undefined : from * unit, to * unit, {});
      outcome = bringsAnother(page, half) ? 'more' : lengthOf(half) >= most ? 'full' : 'known';
      if (outcome !== 'full') break;
    }
    if (outcome !== 'known') return outcome;
  }
  return 'known';
}

/** Of records that are not wanted, too, another one shows that the page was cut off. */
function bringsAnother(page: Page, half: Page): boolean {
  const known = new Set(page.records.map(textOf));
  if (half.records.some((record) => !known.has(textOf(record)))) return true;
  const wanted = new Set(half.records.map((record) => record.info));
  const others = half.answers.flatMap((answer) => listIn(answer)).filter((raw) => !wanted.has(raw));
  const all = page.answers.flatMap((answer) => listIn(answer));
  const texts = new Set(all.map((raw) => JSON.stringify(raw)));
  return others.some((raw) => !texts.has(JSON.stringify(raw)) && !all.some((one) => agree(raw, one)));
}

/** Adapters leave the cursor of the next page in the last record, so one may have a member more. */
function agree(one: unknown, other: unknown): boolean {
  if (!isDictionary(one) || !isDictionary(other)) return JSON.stringify(one) === JSON.stringify(other);
  return Object.keys(one).every(
    (name) => !(name in other) || JSON.stringify(one[name]) === JSON.stringify(other[name]),
  );
}

/**
 * The times of the longest list, by which the exchange may choose: those of its records, and the last and the first one
 * of the range that each of its own records tells under whatever name.
 */
function timesOf({ answers, records }: Page, { start, end, terms }: Doubt): number[][] {
  const lists = answers.map((answer) => listIn(answer));
  const longest = lists.reduce((longer, list) => (list.length > longer.length ? list : longer), []);
  const own = lists.length > 1 ? records.filter(({ info }) => longest.includes(info)) : records;
  const told = longest.map((raw) => timesIn(raw).filter((time) => time >= start && time <= end));
  const known = told.filter((times) => times.length > 0).map(endsOf);
  const [first, last] = [known.map(([oldest]) => oldest), known.map(([, newest]) => newest)];
  const created = own.map(terms.timeOf);
  const all = terms.rule.ofChanges ? [last, created, first] : [created, last, first];
  // Those of some of them do not tell where the others lie.
  return all.filter((times) => times.length > 0 && times.length >= longest.length);
}

const timesIn = (value: unknown): number[] =>
  typeof value === 'object' && value !== null ? Object.values(value).flatMap(timesIn) : [timeIn(value)];
