import type { ListRule } from '../../base/exchange/calls/pages.ts';
import type { Dict, Int, Order, Str, Trade } from '../../base/records.ts';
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

/** A range must be shorter than a week. No document says that orders are chosen by the time when they were made. */
const contractOrders = (id = 'orderId'): ListRule => ({
  days: WEEK - 0.01,
  kept: 90,
  ofChanges: true,
  // Hundreds may be cancelled in one moment.
  turns: { cursor: id, from: id, isOnward: true },
});

const ownTrades: Record<Account, ListRule> = {
  spot: byIds('fromId', 'id'),
  margin: byIds('fromId', 'id'),
  portfolioMargin: byIds('fromId', 'id'),
  linear: { days: WEEK, kept: 90 },
  portfolioLinear: { days: WEEK },
  inverse: { days: WEEK, kept: 90 },
  portfolioInverse: { days: 1 },
  option: { days: Infinity, kept: 89.9 },
};

const orders: Record<Account, ListRule> = {
  spot: byIds('orderId', 'orderId'),
  margin: { ...byIds('orderId', 'orderId'), page: 500 },
  portfolioMargin: { ...byIds('orderId', 'orderId'), page: 500 },
  linear: contractOrders(),
  portfolioLinear: contractOrders(),
  inverse: { ...contractOrders(), page: 100 },
  portfolioInverse: { ...contractOrders(), page: 100 },
  option: { days: Infinity, ofChanges: true },
};

/** A range of futures would have to be shorter than an hour. Of options, only the latest trades come. */
const publicTrades: { [Name in Account]?: ListRule } = {
  spot: { days: Infinity },
  margin: { days: Infinity, endsOnly: true },
  linear: { ...byIds('fromId', 'a'), kept: 1.99 },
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

const orderLists = new Set([
  'fetchOrders',
  'fetchClosedOrders',
  'fetchCanceledOrders',
  'fetchCanceledAndClosedOrders',
]);

/** All records from that time on have higher ids than this one. */
const idBefore = (time: number, [record]: (Order | Trade)[]) =>
  record !== undefined && record.timestamp! < time ? record.id : 1;

/** How whole histories are read, where that depends on the market or the account. */
export class BinanceHistories extends BinanceDerivatives {
  /** From a start on, the orders come that have changed since. So a history by ids begins with one from before. */
  override async fetchOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Order[]> {
    if (!since || !this.isHistoryByIds('fetchOrders', symbol, params)) {
      return super.fetchOrders(symbol, since, limit, params);
    }
    const earlier = await super.fetchOrders(symbol, undefined, 1, { ...params, until: since - 1 });
    return super.fetchOrders(symbol, undefined, limit, { ...params, orderId: idBefore(since, earlier) });
  }

  /** The same for own trades, of which the newest may come from a start on. */
  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    if (!since || !this.isHistoryByIds('fetchMyTrades', symbol, params)) {
      return super.fetchMyTrades(symbol, since, limit, params);
    }
    const earlier = await super.fetchMyTrades(symbol, undefined, 1, { ...params, until: since - 1 });
    return super.fetchMyTrades(symbol, undefined, limit, { ...params, fromId: idBefore(since, earlier) });
  }

  private isHistoryByIds(method: string, symbol: Str, params: Dict): boolean {
    const isPart = this.startOfCaller(params, undefined) !== undefined;
    return isPart && this.historyRuleOf(method, symbol, params).turns?.isAlone === true;
  }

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
      return type === 'spot' ? marginLiquidations : { days: WEEK, kept: 90 };
    }
    if (method === 'fetchBorrowInterest') {
      return this.handlePortfolioMargin(method, params)[0] ? {} : { kept: 90 };
    }
    if (!subject) return {};
    if (orderLists.has(method)) return this.orderHistoryRule(subject, params);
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
    return keeperOf(account, isTrigger) === 'algo'
      ? contractOrders('algoId')
      : orders[this.historyAccount(account)];
  }

  /** The account whose rules hold. */
  protected historyAccount(account: Account): Account {
    return account;
  }
}
