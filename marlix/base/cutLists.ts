import { EARLIEST, type ListRule } from './exchange/calls/pages.ts';
import { listIn, timeIn, type ListCall } from './exchange/transport/listCalls.ts';
import type { Dict, Int } from './records.ts';
import { isDictionary } from './support/index.ts';
import { prop, safeInteger } from './support/readers.ts';

/** What belongs to the market or to a single order. All other lists hold what the account has done. */
const isOfOthers =
  /^fetch(BorrowRateHistory|FundingRateHistory|Liquidations|LongShortRatioHistory|OHLCV|OpenInterestHistory|OpenOrders|OrderTrades|SettlementHistory|Trades)$/;

export const holdsOwnRecords = (operation: string): boolean => !isOfOthers.test(operation);

/** Where nobody knows how long a full page is, one of these looks like it. */
const usualLengths = [50, 100, 200, 500, 1000];

const isTimeKey = /[Tt]ime|[Dd]ate|[Tt]icks|created|updated|^ts$|_at$|At$/;
/** Nothing has happened then. */
const isExpiryKey = /expir|exp_?time|good_?til/i;

interface Terms {
  since: number;
  now: number;
  /** The length of the largest page, if that is known. */
  most: Int;
  /** Else the usual length; a shorter page is whole. */
  usual: number;
  /** How many records were asked for. */
  asked: Int;
  reach: ListRule['reach'];
  total: ListRule['total'];
}

/** Why records may be missing between the start and those that came; nothing if none can be. */
export function reasonOfGap(
  { answers = [], turning }: ListCall,
  records: Dict[],
  { since, now, most, usual, asked, reach, total }: Terms,
): string | undefined {
  if (turning?.hasEnded) return undefined;
  const looksFull = (length: number) =>
    usualLengths.includes(length) ? usual === 0 || length <= asked! : length === usual && asked === Infinity;
  // Where more have come than were asked for, they were not cut off there, unless others stand among them.
  const isFull = ({ length }: unknown[]) =>
    length > 0 &&
    (most === undefined
      ? length === asked || (length >= usual && (reach !== undefined || looksFull(length)))
      : length >= most);
  const reachesBack = (list: unknown[]) => {
    const telling = reach === 'last' ? list.slice(-1) : list;
    const times = telling.map((raw) => newestTimeIn(raw, now)).filter((time) => time !== undefined);
    // Records without names for their values, for instance.
    const known = times.length > 0 ? times : records.map(({ timestamp }) => timestamp);
    return known.some((time) => time <= since);
  };
  const lists = answers.flatMap((answer) => {
    const list = listIn(answer);
    const isPart = total !== undefined && countIn(answer, total) > list.length;
    const parts = typeof reach === 'object' ? wantedKinds(list, records, reach.kind) : [list];
    return parts.map((part) => ({ part, isPart })).filter(({ part }) => part.length > 0);
  });
  const told = lists.length > 0 ? lists : [{ part: records, isPart: false }];
  const isCut = told.some(({ part, isPart }) => (isPart || isFull(part)) && !reachesBack(part));
  if (!isCut) return undefined;
  return turning
    ? `does not reach back to its start: raise paginationCalls (${turning.calls})`
    : 'gives a single page, which does not reach back to its start: set paginate to false to get it';
}

/** How many records there are by an answer, which may hold the count beside its list; 0 if it does not tell. */
function countIn(answer: unknown, field: string): number {
  if (!isDictionary(answer)) return 0;
  const inner = Object.values(answer).map((value) => countIn(value, field));
  return Math.max(safeInteger(answer, field, 0), ...inner);
}

/** The exchange's records by their kind, without the kinds of which none was wanted. */
function wantedKinds(list: unknown[], records: Dict[], field: string): unknown[][] {
  const wanted = new Set(records.map(({ info }) => prop(info, field)));
  return [...wanted].map((kind) => list.filter((raw) => prop(raw, field) === kind));
}

/** The last time at which something happened to a record, whatever the exchange calls that. */
function newestTimeIn(raw: unknown, now: number): Int {
  if (typeof raw !== 'object' || raw === null) return undefined;
  const times = Object.entries(raw).flatMap(([name, value]) => {
    if (typeof value === 'object') return newestTimeIn(value, now) ?? [];
    const time = isTimeKey.test(name) && !isExpiryKey.test(name) ? timeIn(value) : 0;
    return time >= EARLIEST && time <= now ? time : [];
  });
  return times.length > 0 ? Math.max(...times) : undefined;
}
