/*
 * Reads orders and the user's own trades, and cancels orders one by one, in batches or for a whole
 * market. Endpoint names are assembled from the market's family and, where it matters, the list
 * and the kind of order, so one method covers spot and futures. Parameters run through a chain of
 * handlers, each of which takes out what it reads and returns the rest; what is left is spread
 * into the request. Order records are parsed in one place, and answers to cancellations are first
 * unwrapped and checked for a refusal code of their own.
 */
import type { Dict, Int, Market, Order, Str } from '../../base/records.ts';
import { CoinexBalance } from './balance.ts';

/**
 * Several words of the exchange fold into one unified status. A partly filled order is still open,
 * while one canceled after a partial fill is canceled; what was filled shows in the order's
 * amounts.
 */
const orderStatuses = {
  rejected: 'rejected',
  open: 'open',
  not_deal: 'open',
  part_deal: 'open',
  part_filled: 'open',
  done: 'closed',
  filled: 'closed',
  cancel: 'canceled',
  part_canceled: 'canceled',
};

/**
 * Positions are read as orders too, and their side is told as that of the order that opens them.
 */
const orderSides = { long: 'buy', short: 'sell' };

/**
 * Takes the exchange's words as well as the unified ones: 'open' and 'pending' lead to the same
 * list.
 */
const orderLists: { [status: string]: 'Pending' | 'Finished' } = {
  pending: 'Pending',
  open: 'Pending',
  finished: 'Finished',
  closed: 'Finished',
};

/** Most endpoints exist four times: for spot and futures, each for plain and for stop orders. */
export const familyOf = (type: string) => (type === 'swap' ? 'Futures' : 'Spot');
export const kindOf = (isTrigger: boolean) => (isTrigger ? 'StopOrder' : 'Order');

/** Reads and cancels orders, and lists own trades. */
export class CoinexOrderQueries extends CoinexBalance {
  override async fetchOrder(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('fetchOrder', symbol);
    // The exchange wants the id as a number, while callers hold it as a string.
    const request = { market: market.id, order_id: this.orderIdAsNumber('fetchOrder', id), ...params };
    const response = await this[`v2PrivateGet${familyOf(market.type)}OrderStatus`](request);
    return this.parseFoundOrder(response.data, market);
  }

  override async fetchOrdersByStatus(
    status: string,
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // A status without a list, such as 'canceled', gives an empty result without a request for
    // orders. `Object.hasOwn` also keeps inherited names such as 'toString' from passing as a
    // status.
    if (!Object.hasOwn(orderLists, status)) return [];
    // The next three lines belong in this order: each works on what the one before left over, and
    // the account depends on the type. A step that skipped its predecessor's remainder would send
    // parameters that have already been read.
    const [isTrigger, afterTrigger] = this.handleTriggerAndParams(params);
    const [type, afterType] = this.handleMarketTypeAndParams('fetchOrdersByStatus', market, afterTrigger);
    const [account, query] = this.accountAndParams('fetchOrdersByStatus', type, afterType);
    // For a swap, the status 'open' and a trigger flag this becomes
    // `v2PrivateGetFuturesPendingStopOrder`.
    const endpoint = `v2PrivateGet${familyOf(type)}${orderLists[status]!}${kindOf(isTrigger)}` as const;
    const response = await this[endpoint]({
      market: market?.id,
      limit: this.pageLength(limit, query),
      market_type: account,
      ...query,
    });
    return this.parseOrders(this.safeList(response, 'data'), market, since, limit);
  }

  override async fetchOpenOrders(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Order[]> {
    const orders = await this.fetchOrdersByStatus('pending', symbol, since, limit, params);
    // Being in the pending list makes an order open, whatever status its record bears or lacks.
    return orders.map((order) => ({ ...order, status: 'open' }));
  }

  override async fetchClosedOrders(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOrdersByStatus('finished', symbol, since, limit, params);
  }

  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchMyTrades', symbol);
    const [account, rest] = this.accountAndParams('fetchMyTrades', market.type, params);
    const request = this.historyRequest({ market: market.id, market_type: account }, since, limit, rest);
    const response = await this[`v2PrivateGet${familyOf(market.type)}UserDeals`](request);
    return this.parseTrades(response.data, market, since, limit);
  }

  override async cancelOrder(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('cancelOrder', symbol);
    const [isTrigger, afterTrigger] = this.handleTriggerAndParams(params);
    const [clientId, afterClientId] = this.handleParamString2(afterTrigger, 'client_id', 'clientOrderId');
    const [account, query] = this.accountAndParams('cancelOrder', market.type, afterClientId);
    // A client id takes precedence, and `id` is then neither converted nor sent. Otherwise the
    // field's name depends on the kind of order, as stop orders are known by `stop_id`.
    const name = clientId
      ? { client_id: clientId }
      : { [isTrigger ? 'stop_id' : 'order_id']: this.orderIdAsNumber('cancelOrder', id) };
    // A spot stop order named by client id goes to `v2PrivatePostSpotCancelStopOrderByClientId`.
    const endpoint =
      `v2PrivatePost${familyOf(market.type)}Cancel${kindOf(isTrigger)}${clientId ? 'ByClientId' : ''}` as const;
    const response = await this[endpoint]({ market: market.id, market_type: account, ...name, ...query });
    // By client id the answer is that of a batch.
    const entry = this.recordOf(response.data);
    // A batch answer can succeed as a whole while its entry is refused. With a single order to
    // cancel, that refusal has to surface as an error.
    if (this.isRefused(entry)) this.throwRefusal(entry);
    return this.requireOrderId(this.parseOrder(this.orderIn(entry), market), 'cancelOrder');
  }

  override async cancelOrders(ids: string[], symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('cancelOrders', symbol);
    const [isTrigger, query] = this.handleTriggerAndParams(params);
    const response = await this[`v2PrivatePost${familyOf(market.type)}CancelBatch${kindOf(isTrigger)}`]({
      market: market.id,
      market_type: market.spot ? undefined : 'FUTURES',
      [isTrigger ? 'stop_ids' : 'order_ids']: ids.map((id) => this.orderIdAsNumber('cancelOrders', id)),
      ...query,
    });
    // Entries are paired with the ids by position, because a refused entry may not name its order.
    // If '12' is the second id and the second entry is refused, '12' is reported as rejected and
    // the other orders are still returned.
    const orders = this.safeRecords(response, 'data').map((entry, index) =>
      this.parseBatchEntry(entry, market, ids[index]),
    );
    return this.requireOrderIds(orders, 'cancelOrders');
  }

  override async cancelAllOrders(symbol?: Str, params: Dict = {}) {
    const market = await this.requiredMarket('cancelAllOrders', symbol);
    // The same endpoint is called with or without a trigger flag, so the flags are dropped instead
    // of being sent along.
    const rest = this.omit(params, 'stop', 'trigger');
    const [account, query] = this.accountAndParams('cancelAllOrders', market.type, rest);
    const request = { market: market.id, market_type: account, ...query };
    // The answer is not parsed into single orders. The caller gets a list of one order that holds
    // the raw answer in `info`, so its length says nothing about how many were canceled.
    return [
      this.safeOrder({ info: await this[`v2PrivatePost${familyOf(market.type)}CancelAllOrder`](request) }),
    ];
  }

  /**
   * Adds the start time and page length to the given terms, and turns an end time among the
   * parameters into `end_time`. Parameters that remain are spread last and win over the terms.
   */
  protected historyRequest(terms: Dict, since: Int, limit: Int, params: Dict): Dict {
    const [request, query] = this.handleUntilOption(
      'end_time',
      { ...terms, start_time: since, limit: this.pageLength(limit, params) },
      params,
    );
    return { ...request, ...query };
  }

  /** Without a limit, ten records would come. Who turns the pages himself counts on their usual length. */
  protected pageLength(limit: Int, { page }: Dict): Int {
    // No limit and no page gives 100, page 2 without a limit gives undefined, and a limit of 30
    // gives 30 with or without a page. A limit of 0 is kept, as `??` replaces just null and
    // undefined.
    return limit ?? (this.valueIsDefined(page) ? undefined : 100);
  }

  /** The entries of a batch answer in the order of the request, each with a code of its own. */
  protected parseBatchEntry(entry: Dict, market?: Market, id?: Str): Order {
    // A refusal becomes a rejected order instead of an error, so that one bad entry does not hide
    // the outcome of the others.
    if (this.isRefused(entry)) return this.rejectedOrder(entry, market, id);
    return this.parseOrder(this.orderIn(entry), market);
  }

  private isRefused(entry: Dict): boolean {
    // An entry without a code counts as accepted, which lets a plain order record pass through the
    // same check as a batch entry.
    return (this.safeText(entry, 'code') ?? '0') !== '0';
  }

  private orderIn(entry: Dict): Dict {
    // A batch entry wraps its order in `data`; a plain record has no such field and is returned
    // itself.
    return this.safeDict(entry, 'data', entry);
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  /** Also reads the position that comes back when its stop loss or take profit is set. */
  override parseOrder(raw: Dict, market?: Market): Order {
    // The record's own type comes first, then that of the market, then the default.
    const type = this.safeText(raw, 'market_type') ?? market?.type ?? this.options.defaultType;
    // Two vocabularies meet here: the exchange writes 'FUTURES', markets and options say 'swap'.
    // Any other type, such as 'MARGIN', is looked up as spot.
    const isSwap = /^(futures|swap)$/i.test(type);
    const own = this.safeMarket(this.safeString(raw, 'market'), market, undefined, isSwap ? 'swap' : 'spot');
    const timestamp = this.safeInteger(raw, 'created_at');
    const updated = this.safeInteger(raw, 'updated_at');
    // The first id found is used, and that of a position goes before those of plain and stop
    // orders. An update time of 0 is replaced by the creation time, while a missing one stays
    // undefined. The fee counts in the quote currency unless the record names another.
    return this.safeOrder(
      {
        id: this.safeStringN(raw, ['position_id', 'order_id', 'stop_id']),
        clientOrderId: this.safeString(raw, 'client_id'),
        timestamp,
        lastTradeTimestamp: updated === 0 ? timestamp : updated,
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        symbol: own.symbol,
        type: this.safeString(raw, 'type'),
        side: this.translate(orderSides, this.safeString(raw, 'side')),
        price: this.safeString(raw, 'price'),
        triggerPrice: this.safeString(raw, 'trigger_price'),
        takeProfitPrice: this.safeString(raw, 'take_profit_price'),
        stopLossPrice: this.safeString(raw, 'stop_loss_price'),
        cost: this.safeString(raw, 'filled_value'),
        average: this.safeString(raw, 'avg_entry_price'),
        amount: this.safeString(raw, 'amount'),
        filled: this.safeString(raw, 'filled_amount'),
        remaining: this.safeString(raw, 'unfilled_amount'),
        fee: {
          currency: this.safeCurrencyCode(this.safeString(raw, 'fee_ccy')) ?? own.quote,
          cost: this.safeString2(raw, 'quote_fee', 'fee'),
        },
        info: raw,
      },
      own,
    );
  }
}
