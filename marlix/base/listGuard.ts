import { holdsOwnRecords, reasonOfGap } from './cutLists.ts';
import { BadRequest, NotSupported } from './errors.ts';
import type { SinglesLink } from './exchange/streaming/singles.ts';
import { timeKeyOf } from './exchange/calls/pages.ts';
import { asListCall, endOf, listCallOf, type ListCall } from './exchange/transport/listCalls.ts';
import type { Dict, Int } from './records.ts';
import { isPlain } from './support/index.ts';
import { prop } from './support/readers.ts';
import { wrapOperation } from './wrapping.ts';

/** The arguments of the operations that give lists, before their `params`. */
const signatures: { [operation: string]: string } = {
  fetchBorrowInterest: 'code symbol since limit',
  fetchBorrowRateHistory: 'code since limit',
  fetchCanceledAndClosedOrders: 'symbol since limit',
  fetchCanceledOrders: 'symbol since limit',
  fetchClosedOrders: 'symbol since limit',
  fetchConvertTradeHistory: 'code since limit',
  fetchDeposits: 'code since limit',
  fetchDepositsWithdrawals: 'code since limit',
  fetchFundingHistory: 'symbol since limit',
  fetchFundingRateHistory: 'symbol since limit',
  fetchLedger: 'code since limit',
  fetchLiquidations: 'symbol since limit',
  fetchLongShortRatioHistory: 'symbol timeframe since limit',
  fetchMarginAdjustmentHistory: 'symbol type since limit',
  fetchMyLiquidations: 'symbol since limit',
  fetchMySettlementHistory: 'symbol since limit',
  fetchMyTrades: 'symbol since limit',
  fetchOHLCV: 'symbol timeframe since limit',
  fetchOpenInterestHistory: 'symbol timeframe since limit',
  fetchOpenOrders: 'symbol since limit',
  fetchOrders: 'symbol since limit',
  fetchOrdersByStatus: 'status symbol since limit',
  fetchOrderTrades: 'id symbol since limit',
  fetchPositionHistory: 'symbol since limit',
  fetchPositionsHistory: 'symbols since limit',
  fetchSettlementHistory: 'symbol since limit',
  fetchTrades: 'symbol since limit',
  fetchTransactions: 'code since limit',
  fetchTransfers: 'code since limit',
  fetchWithdrawals: 'code since limit',
};

/** The operations for candles of other prices than that of the last trade. */
const candlesOf: { [price: string]: string } = {
  mark: 'fetchMarkOHLCV',
  index: 'fetchIndexOHLCV',
  premiumIndex: 'fetchPremiumIndexOHLCV',
};

/** The base makes them of all orders. */
const listsByState = new Set(['fetchOpenOrders', 'fetchClosedOrders']);

/** The exchanges' words for a page, an offset, a cursor, or an id to go on from, without their separators. */
const placeNames = [
  /^(current|next|prev|previous)?page(no|num|number|index|token|key|id)?$/,
  /(offset|cursor|marker)$/,
  /^(ofs|continuation|startindex)$/,
  /^(after|before|startingafter|endingbefore)(seq)?$/,
  /^(from|to|last|start|end|begin|since|till|min|max|before|after)(order|trade|fill|bill|record|end)?id$/,
  /id(from|to|lessthan|greaterthan)$/,
];

const isGiven = (value: unknown): boolean => value !== undefined && value !== null;

const isOfClosedPositions = /^fetchPositions?History$/;

/**
 * With `since`, a list holds the oldest `limit` records from then on, else the newest; none is later than `until`.
 * Few exchanges can choose by all of that. So a class gets its list operations wrapped: what its `listRules` leave to
 * us is picked out of a whole page. A list that is read for another one, or as one page of many, passes untouched. Who
 * names a place in the exchange's list turns the pages himself: what was cut off would be missing from his next one.
 */
export function guardLists(prototype: Dict, base: Dict): void {
  for (const [name, signature] of Object.entries(signatures)) {
    const isOfBase = prototype[name] === base[name];
    if (isOfBase && !listsByState.has(name)) continue;
    const names = signature.split(' ');
    wrapOperation(prototype, name, signatures, async function (this: SinglesLink, operation, values) {
      const params = values[names.length] ?? {};
      if (name === 'fetchOHLCV') refuseMissingCandles(this, params.price);
      if (listCallOf(values) || !isPlain(params)) return operation.apply(this, values);
      // Adapters would take a start of null for 1970.
      const terms: Dict = Object.fromEntries(names.map((word, place) => [word, values[place] ?? undefined]));
      const { since, limit } = terms;
      const until = endOf(params);
      const { most, refusal, usual, least, picks, page, reach, total, asksMost, isKnown } = ruleOf(
        this,
        name,
        isOfBase,
      );
      if (refusal && limit > most! && !this.wantsPages(name, params)) {
        throw new BadRequest(`${this.id} ${name}() ${refusal}`);
      }
      const isOnePage = isGiven(limit) && namesPlace(this, params);
      const mayAskMost =
        name === 'fetchOpenOrders' ||
        ((asksMost || name === 'fetchOrderTrades') && !namesPlace(this, params));
      const isWhole = !isOnePage && isGiven(since) && this.wantsPages(name, params);
      const mustReachBack = isWhole && holdsOwnRecords(name) && page !== Infinity;
      // Of such a list the adapter keeps the newest, which may all be later than the end.
      const endsHere = !isKnown && mayAskMost && !isOnePage && !isGiven(since) && until !== undefined;
      const longest = most ?? (Math.max(usual, limit ?? 0) || undefined);
      const askOnce = async (hasNoHistory?: boolean) => {
        const call: ListCall = { hasUnreadEnd: false, limit: isOnePage ? undefined : limit, hasNoHistory };
        if (mustReachBack) call.answers = [];
        const isPicked = picks.some(
          (word) => word === 'kind' || isGiven(word === 'until' ? until : terms[word]),
        );
        const isOfWholePage = isPicked || (mayAskMost && !isGiven(limit));
        if (endsHere) {
          terms.limit = undefined;
        } else if (!isOnePage && (isOfWholePage || mustReachBack)) {
          terms.limit = longest;
        } else if (isGiven(limit)) {
          terms.limit = Math.min(Math.max(limit, least), most ?? Infinity);
        }

        const given = await operation.apply(this, [...Object.values(terms), asListCall(params, call)]);
        if (!Array.isArray(given)) return given;
        const answer = name === 'fetchLedger' ? this.withoutOtherSides(given) : given;
        if (mustReachBack) {
          const gap = reasonOfGap(call, answer, {
            since,
            now: this.milliseconds(),
            // An adapter that names no length gets all that the exchange gives by itself, which may be a page.
            most: most === Infinity ? undefined : most,
            usual,
            asked: terms.limit,
            reach,
            total,
          });
          if (gap) throw new BadRequest(`${this.id} ${name}() ${gap}`);
        }
        const timeKey = timeKeyOf(name);
        const isUntilOurs =
          until !== undefined && (name === 'fetchOHLCV' || call.hasUnreadEnd || picks.includes('until'));
        const records = isUntilOurs ? answer.filter((record) => !(prop(record, timeKey) > until)) : answer;
        // An exchange that was told the start may count by another time.
        const recent = picks.includes('since')
          ? this.filterBySinceLimit(records, since, undefined, timeKey)
          : records;
        return isOfClosedPositions.test(name)
          ? chosenPositions(this, recent, since, call.limit)
          : this.filterByLimit(recent, call.limit, timeKey, isGiven(since));
      };
      const [subject] = Object.values(terms);
      const finish = (records: any) =>
        name === 'fetchLedger' && Array.isArray(records) ? this.withOtherSides(records) : records;
      // What is open now is no history, also where it is picked out of one.
      if (name === 'fetchOpenOrders') return askOnce(true);
      // What is known of a list may depend on the market.
      if (isWhole) await this.loadMarkets();
      if (!isWhole || !this.hasHistory(name, subject, params)) {
        const records = await askOnce();
        const isEmpty = name === 'fetchOHLCV' && records?.length === 0;
        if (!isEmpty || until !== undefined || isOnePage || isWhole || namesEnd(params))
          return finish(records);
        const first = firstCandleOf(this, terms);
        if (!(since < first)) return records;
        terms.since = first;
        return askOnce();
      }
      const readAsEver = async () => this.sortBy(await askOnce(true), timeKeyOf(name));
      const call: ListCall = { hasUnreadEnd: false, limit, otherwise: readAsEver };
      const others = { ...this.omit(terms, names[0]!, 'since', 'limit'), ...params };
      return finish(
        await this.fetchPaginatedCallDynamic(name, subject, since, limit, asListCall(others, call)),
      );
    });
  }
}

function ruleOf({ listRules }: SinglesLink, name: string, isOfBase: boolean) {
  const rule = { ...(isOfBase && listRules.fetchOrders), ...listRules[name] };
  const { usual = 0, least = 0, picks = '' } = rule;
  const isKnown = Object.keys(rule).length > 0;
  return { ...rule, isKnown, usual, least, picks: [...picks.split(' '), ...(isOfBase ? ['kind'] : [])] };
}

/** Exchanges list them by their closing, but their time is that of their opening: the latest ones closed last. */
function chosenPositions(exchange: SinglesLink, positions: Dict[], since: Int, limit: Int): Dict[] {
  if (!isGiven(limit)) return positions;
  const isLatest = !isGiven(since);
  const tellsChange = isLatest && positions.some((position) => isGiven(position.lastUpdateTimestamp));
  const inOrder = exchange.sortBy(positions, tellsChange ? 'lastUpdateTimestamp' : 'timestamp', isLatest);
  const chosen = new Set(inOrder.slice(0, limit));
  return positions.filter((position) => chosen.has(position));
}

/** From when on the first candle of a market opens, which is before its first trade; never, if that is not known. */
function firstCandleOf(exchange: SinglesLink, { symbol, timeframe = '1m' }: Dict): number {
  const created = exchange.markets && exchange.market(symbol).created;
  // The exchange's own words for a timeframe may not tell how long it is.
  const isKnown = isGiven(created) && /^\d+[smhdwMy]$/.test(timeframe);
  if (!isKnown || created! > exchange.milliseconds()) return -Infinity;
  return created! - exchange.parseTimeframe(timeframe) * 1000 + 1;
}

/** Whether the caller has given the end of a range in the exchange's own words. */
const namesEnd = (params: Dict): boolean =>
  Object.keys(params).some((name) => /^(end|to$|to_|before|after)/i.test(name));

function namesPlace({ pageCursor, listPlaces }: SinglesLink, params: Dict): boolean {
  const own = [pageCursor.sent, ...listPlaces];
  return Object.keys(params).some((name) => {
    if (!isGiven(params[name])) return false;
    const word = name.replace(/[_-]/g, '').toLowerCase();
    return own.includes(name) || placeNames.some((names) => names.test(word));
  });
}

/** Else those of the last price would come. */
function refuseMissingCandles(exchange: SinglesLink, price: unknown): void {
  const operation = candlesOf[String(price)];
  if (operation === undefined || exchange.offers(operation)) return;
  throw new NotSupported(`${exchange.id} fetchOHLCV() does not support the price "${String(price)}"`);
}
