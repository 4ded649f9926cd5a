import type { ListRule } from '../../base/exchange/calls/pages.ts';
import type { Dict, Str } from '../../base/records.ts';
import { classicLedger, isSpotType, pages } from './core.ts';
import { KucoinMargin } from './margin.ts';

const pagesById = { turns: { cursor: 'lastId', from: 'id' } };

/** How the pages of the ledgers are turned. */
const ledgers: { [kind: string]: ListRule } = {
  contract: { page: 50, turns: { cursor: 'offset', from: 'offset' } },
  hf: { page: 200, ...pagesById },
  hfMargin: { page: 200, ...pagesById },
  classic: classicLedger,
};

/**
 * The lists of unified accounts. But for orders, nobody tells how long a range may be, nor how long a page of payments or
 * positions; and of orders and positions, by which of their times they are chosen.
 */
const unifiedLists: { [method: string]: ListRule } = {
  fetchClosedOrders: { days: 7, ofChanges: true, page: 200, turns: { cursor: 'lastId', from: 'lastId' } },
  fetchFundingHistory: { days: 1, page: 50 },
  fetchLedger: { days: 1 },
  fetchMyTrades: { days: 1, page: 100 },
  fetchPositionsHistory: { days: 1, ofChanges: true, page: 50, timeKey: 'lastUpdateTimestamp' },
};
/** There were no such accounts before, and each day costs a request, also without any record. */
const START_OF_UNIFIED = Date.UTC(2025, 0);
const DAY = 86_400_000;

const listsOfAccounts = new Set([
  'fetchClosedOrders',
  'fetchFundingHistory',
  'fetchLedger',
  'fetchMyTrades',
  'fetchPositionsHistory',
]);

/** Tells how whole histories are read, where that depends on the account. */
export class KucoinHistories extends KucoinMargin {
  override historyRuleOf(method: string, symbol: Str, params: Dict): ListRule {
    const rule = super.historyRuleOf(method, symbol, params);
    if (!listsOfAccounts.has(method)) return rule;
    const [isUta] = this.handleOptionAndParams(params, method, 'uta');
    // The kind of account is known with the markets, or else the operation asks for it.
    if (isUta === undefined || !this.markets) return {};
    if (isUta) return this.unifiedRuleOf(method, params);
    if (this.options.hf === undefined) return {};
    if (method === 'fetchPositionsHistory') return rule;
    const market = symbol === undefined ? undefined : this.markets[symbol];
    const [type] = this.handleMarketTypeAndParams(method, market, params);
    const [marginMode] = this.handleMarginModeAndParams(method, params);
    const [isHf] = this.handleHfAndParams(params);
    if (method === 'fetchLedger')
      return { ...rule, ...ledgers[this.ledgerOf(type, marginMode, false, isHf).kind] };
    if (method === 'fetchFundingHistory') return { ...rule, turns: { cursor: 'offset', from: 'id' } };
    const isById = isSpotType(type) && (isHf || marginMode !== undefined);
    if (!isById) return { ...rule, ...pages };
    // Also trades stand in the order in which their orders have changed.
    return { ...rule, ofChanges: true, page: 100, turns: { cursor: 'lastId', from: 'lastId' } };
  }

  private unifiedRuleOf(method: string, params: Dict): ListRule {
    const rule = unifiedLists[method]!;
    if (method === 'fetchClosedOrders') return rule;
    const kept = (this.milliseconds() - START_OF_UNIFIED) / DAY;
    if (method !== 'fetchLedger') return { ...rule, kept };
    const [type] = this.handleMarketTypeAndParams(method, undefined, params, 'UNIFIED');
    const [marginMode] = this.handleMarginModeAndParams(method, params);
    return { ...rule, kept, page: this.ledgerOf(type, marginMode, true, false).pageSize };
  }
}
