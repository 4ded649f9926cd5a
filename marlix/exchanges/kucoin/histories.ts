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
    // The kind of account is known with the markets. Of unified ones, no document tells how long a range may be.
    if (isUta !== false || !this.markets) return {};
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
}
