/*
 * Cancels orders and reads open orders, closed orders and own trades. Cancels go through
 * `transact` with a signing callback, and their acceptance is checked before the answer is used.
 * The reads first wait for `authorized`, which supplies the account index and the terms of the
 * private request. `fetchMyTrades` writes that index into each raw trade, and `parseTrade` depends
 * on it to find the caller's side, role and fee.
 */
import { BadRequest } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Int, Market, Str, Trade } from '../../base/records.ts';
import { clientIdNames } from './orderRequests.ts';
import { LighterOrders } from './orders.ts';

const PAGE_SIZE = 50;
/** Fee rates are told in millionths. */
const FEE_UNIT = '1000000';
/**
 * Both bounds belong to the range: 5 × 60 × 1000 and 15 × 24 × 3600 × 1000 milliseconds.
 */
const SHORTEST_COUNTDOWN_MS = 300_000;
const LONGEST_COUNTDOWN_MS = 1_296_000_000;

/** Cancels, order queries and own trades. */
export class LighterOrderQueries extends LighterOrders {
  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    this.checkRequiredArgument('cancelOrder', symbol, 'symbol');
    // A client id in the parameters wins over `id`. It is taken out of them below, since it
    // already travels as `order_index`.
    const named = this.safeStringN(params, clientIdNames) ?? id;
    await this.loadMarkets();
    const market = this.market(symbol);
    // One field takes either kind of id.
    const fields = {
      market_index: this.wholeNumber(market.id),
      order_index: this.orderIdAsNumber('cancelOrder', named),
    };
    const response = await this.transact(
      'cancelOrder',
      fields,
      this.omit(params, clientIdNames),
      (signer, request) => this.lighterSignCancelOrder(signer, request),
    );
    this.requireOrderProof(this.isAccepted(response), 'cancelOrder');
    return this.parseOrder(response, market);
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    // The signed fields have no place for a market, so the cancel cannot be narrowed to one
    // symbol.
    this.refuseCancelBySymbol('cancelAllOrders', symbol);
    return [
      this.parseOrder(await this.cancelEverything('cancelAllOrders', { time_in_force: 0, time: 0 }, params)),
    ];
  }

  /** From 5 minutes to 15 days; 0 ends the countdown. */
  override async cancelAllOrdersAfter(timeoutMs: number, params: Dict = {}): Promise<Dict> {
    // Zero has to be handled before the range check, which would refuse it.
    if (timeoutMs === 0) {
      return this.cancelEverything('cancelAllOrdersAfter', { time_in_force: 2, time: 0 }, params);
    }
    // Written as a negated range so that NaN, which fails every comparison, is refused too.
    if (!(timeoutMs >= SHORTEST_COUNTDOWN_MS && timeoutMs <= LONGEST_COUNTDOWN_MS)) {
      throw new BadRequest(`${this.id} timeout should be between 5 minutes and 15 days.`);
    }
    // The exchange gets a moment, not a duration: at clock time 1000000 a timeout of 300000 is
    // sent as 1300000.
    const fields = { time_in_force: 1, time: this.milliseconds() + this.parseToInt(timeoutMs) };
    return this.cancelEverything('cancelAllOrdersAfter', fields, params);
  }

  /**
   * The callers choose the kind of cancel by `time_in_force`: 0 cancels at once, 1 at the given
   * time, and 2 ends a running countdown. Only 1 comes with a time other than 0.
   */
  private async cancelEverything(methodName: string, fields: Dict, params: Dict): Promise<Dict> {
    await this.loadMarkets();
    const response = await this.transact(methodName, fields, params, (signer, request) =>
      this.lighterSignCancelAllOrders(signer, request),
    );
    this.requireOrderProof(this.isAccepted(response), methodName);
    return response;
  }

  override async fetchOpenOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOpenOrders', symbol);
    const query = await this.authorized('fetchOpenOrders', params);
    // No limit is sent; `since` and the limit cut the list after it has arrived.
    const response = await this.privateGetAccountActiveOrders({ market_id: market.id, ...query });
    return this.parseOrders(this.listOf(response, 'orders'), market, since, limit);
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchClosedOrders', symbol);
    const query = await this.authorized('fetchClosedOrders', params);
    // `since` is not part of the request. It only filters the page that comes back, which holds
    // 100 orders at most unless the caller's parameters set another limit.
    const request = {
      market_id: market.id,
      account_index: query.account_index,
      limit: this.cappedLimit(limit),
    };
    const response = await this.privateGetAccountInactiveOrders({ ...request, ...query });
    return this.parseOrders(this.listOf(response, 'orders'), market, since, limit);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchMyTrades', params)) {
      // Unlike the other lists, this one does not call it "cursor".
      const terms = ['next_cursor', 'cursor', undefined, PAGE_SIZE] as const;
      return this.fetchPaginatedCallCursor('fetchMyTrades', symbol, since, limit, params, ...terms);
    }
    const market = this.marketOrNull(symbol);
    // The list runs backward from this time.
    const [from, terms] = this.handleOptionAndParams2(params, 'fetchMyTrades', 'until', 'from');
    // The account index is kept apart because it is needed again below to mark the trades.
    const { account_index, ...query } = await this.authorized('fetchMyTrades', terms);
    const request = {
      sort_by: 'timestamp',
      limit: this.cappedLimit(limit),
      account_index,
      from,
      market_id: market?.id,
    };
    const response = await this.privateGetTrades({ ...request, ...query });
    // The raw trade names two accounts but not which one asked, so the index is added for
    // `parseTrade`. The cursor is read under the name `next_cursor`, the one the paging above
    // looks for.
    const trades = this.listOf(response, 'trades', 'next_cursor').map((raw) => ({ ...raw, account_index }));
    return this.parseTrades(trades, market, since, limit);
  }

  /** A trade names both its parties: it has a side only where `account_index` tells whose it is. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    const own = this.safeMarket(this.safeString(raw, 'market_id'), market);
    const account = this.safeText(raw, 'account_index');
    // For account 7, a trade with `ask_account_id` 7 gives the party "ask": the side is sell and
    // the order id is read from `ask_id`. If the account stands on both sides, "ask" is found
    // first and the trade counts as a sell.
    const party =
      account && ['ask', 'bid'].find((name) => this.safeString(raw, `${name}_account_id`) === account);
    const isMakerAsk = this.safeBool(raw, 'is_maker_ask');
    // The caller is the maker if the maker's side is its own: a bid party with `is_maker_ask` true
    // is the taker. Without a party this still yields a role, for instance "maker" when the flag
    // is false, so the value may be used only where `isRoleKnown` holds.
    const role = isMakerAsk === (party === 'ask') ? 'maker' : 'taker';
    const isRoleKnown = Boolean(party) && isMakerAsk !== undefined;
    return this.safeTrade(
      {
        id: this.safeString(raw, 'trade_id'),
        order: party && this.safeString(raw, `${party}_id`),
        timestamp: this.safeInteger(raw, 'timestamp'),
        symbol: own.symbol,
        type: this.safeString(raw, 'type'),
        side: party && (party === 'ask' ? 'sell' : 'buy'),
        takerOrMaker: isRoleKnown ? role : undefined,
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'size'),
        cost: this.safeString(raw, 'usd_amount'),
        fee: isRoleKnown ? this.feeOfTrade(raw, role) : undefined,
        info: raw,
      },
      own,
    );
  }

  /**
   * A `taker_fee` of 200 gives the rate 0.0002, which on a `usd_amount` of 1000 costs 0.2 USDC. A
   * missing fee counts as 0. The sums are done on strings to keep decimals exact.
   */
  protected feeOfTrade(raw: Dict, role: string) {
    const rate = Precise.stringDiv(this.safeString(raw, `${role}_fee`, '0'), FEE_UNIT);
    return { cost: Precise.stringMul(this.safeString(raw, 'usd_amount'), rate), currency: 'USDC', rate };
  }
}
