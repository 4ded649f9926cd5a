import type { ListRule } from '../../base/exchange/calls/pages.ts';
import type { Dict, Str } from '../../base/records.ts';
import { BinanceDerivatives } from './derivatives.ts';
import { keeperOf } from './orderRoutes.ts';
import type { Account, Side } from './routing.ts';

const DAY = 86_400_000;
/** In days. */
const WEEK = 7;
const FUTURES_BEGAN = Date.UTC(2019, 8);

/** From a start on, ids lead, where only short ranges are allowed. */
const byIds = (cursor: string, from: string): ListRule => ({
  turns: { cursor, from, isOnward: true, isAlone: true },
});

/** Nothing tells what comes from a start on. Before an end, the newest do. */
const beforeEnds: ListRule = { days: Infinity, endsOnly: true };

/** A range must be shorter than a week. */
const contractOrders: ListRule = { days: WEEK - 0.01, kept: 90 };

const ownTrades: Record<Account, ListRule> = {
  spot: byIds('fromId', 'id'),
  margin: beforeEnds,
  portfolioMargin: beforeEnds,
  linear: { days: WEEK, kept: 180 },
  portfolioLinear: { days: WEEK },
  inverse: { days: WEEK },
  portfolioInverse: { days: 1 },
  option: { days: Infinity },
};

const orders: Record<Account, ListRule> = {
  spot: byIds('orderId', 'orderId'),
  margin: { ...beforeEnds, page: 500 },
  portfolioMargin: { ...beforeEnds, page: 500 },
  linear: contractOrders,
  portfolioLinear: contractOrders,
  inverse: { ...contractOrders, page: 100 },
  portfolioInverse: { ...contractOrders, page: 100 },
  option: { days: Infinity },
};

/** A range of futures would have to be shorter than an hour. Of options, only the latest trades come. */
const publicTrades: { [Name in Account]?: ListRule } = {
  spot: { days: Infinity },
  margin: beforeEnds,
  linear: { ...byIds('fromId', 'a'), kept: 365 },
  inverse: { ...byIds('fromId', 'a'), kept: 365 },
  option: {},
};

const marginChanges: Record<Side, ListRule> = {
  linear: { days: 30, kept: 30, page: 500 },
  inverse: { days: Infinity, page: 50 },
};

const fiatPayments: ListRule = { days: Infinity, page: 500, using: { rows: 500 }, turns: { page: 'page' } };
const transfers: ListRule = { days: 30, kept: 180, turns: { page: 'current' } };
/** Those of Binance Pay. */
const userPayments: ListRule = { days: 89, kept: 540 };
const marginLiquidations: ListRule = { days: Infinity, turns: { page: 'current' } };

const ordersOfStates = new Set(['fetchClosedOrders', 'fetchCanceledOrders', 'fetchCanceledAndClosedOrders']);

/** How whole histories are read, where that depends on the market or the account. */
export class BinanceHistories extends BinanceDerivatives {
  override historyRuleOf(method: string, subject: Str, params: Dict): ListRule {
    const rule = super.historyRuleOf(method, subject, params);
    // The fills of one order, and pages by id, are no history.
    if (params.orderId || params.fromId || params.algoId) return rule;
    const own = { ...rule, ...this.ownHistoryRule(method, subject, params) };
    // Only futures have such short ranges: an earlier start would cost hundreds of them.
    return own.days! <= WEEK ? { kept: (this.milliseconds() - FUTURES_BEGAN) / DAY, ...own } : own;
  }

  private ownHistoryRule(method: string, subject: Str, params: Dict): ListRule {
    if (method === 'fetchTransfers') return params.internal === true ? userPayments : transfers;
    if (method === 'fetchDeposits' || method === 'fetchWithdrawals') {
      return this.isOfFiat(subject, params) ? fiatPayments : {};
    }
    if (method === 'fetchMyTrades') {
      return ownTrades[this.historyAccount(this.ownTradesRoute(subject, params).account)];
    }
    if (method === 'fetchMyLiquidations') {
      const [type] = this.handleMarketTypeAndParams(method, this.marketOrNull(subject), params);
      return type === 'spot' ? marginLiquidations : { days: WEEK };
    }
    if (!subject) return {};
    if (method === 'fetchOrders') return this.orderHistoryRule(subject, params);
    if (ordersOfStates.has(method)) {
      const rule = this.orderHistoryRule(subject, params);
      // Among the newest before an end, there may be none of that state: those are picked out of all.
      return rule.endsOnly ? {} : rule;
    }
    if (method === 'fetchTrades') {
      return publicTrades[this.historyAccount(this.lineOf(this.market(subject)))]!;
    }
    if (method === 'fetchMarginAdjustmentHistory') {
      return marginChanges[this.sideOfMarket(this.market(subject))!];
    }
    return {};
  }

  private orderHistoryRule(symbol: string, params: Dict): ListRule {
    const [isTrigger, others] = this.handleTriggerAndParams(params);
    const { account } = this.orderRoute('fetchOrders', this.market(symbol), others);
    return keeperOf(account, isTrigger) === 'algo' ? contractOrders : orders[this.historyAccount(account)];
  }

  /** The account whose rules hold. */
  protected historyAccount(account: Account): Account {
    return account;
  }
}
