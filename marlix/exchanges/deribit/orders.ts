/*
 * Turns unified order arguments into requests of the exchange and its answers back into unified
 * orders. `createOrder` and `editOrder` send the request, then pass the answer through
 * `parseOrderWithTrades` to `parseOrder`. The tables above the class translate the exchange's
 * words for status, type, trigger and time in force; the last is also inverted for the way out.
 * Symbols, ids and precisions depend on loaded markets, so both calls load them before they build
 * anything.
 */
import { ArgumentsRequired, InvalidOrder, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Market, Num, Order, OrderSide, OrderType, Str } from '../../base/records.ts';
import { invertFlatStringDictionary } from '../../base/support/index.ts';
import { DeribitMarketData } from './marketData.ts';

/**
 * An order that still waits for its trigger counts as open. The unified status therefore can't
 * tell it from one in the book; the raw state stays in `info`.
 */
const orderStatuses = {
  open: 'open',
  cancelled: 'canceled',
  filled: 'closed',
  rejected: 'rejected',
  untriggered: 'open',
  // For its first ten milliseconds.
  speed_bumped: 'open',
};

/**
 * Only the way of execution survives: a `stop_limit` and a `take_limit` both read as `limit`.
 */
const orderTypes = { stop_limit: 'limit', take_limit: 'limit', stop_market: 'market', take_market: 'market' };

/** The price that a waiting order watches. */
const triggers = { last: 'last_price', mark: 'mark_price', index: 'index_price' };

const timesInForce = { good_til_cancelled: 'GTC', fill_or_kill: 'FOK', immediate_or_cancel: 'IOC' };
/**
 * The same table read backwards, for requests: `GTC` gives `good_til_cancelled`.
 */
const ownTimesInForce = invertFlatStringDictionary(timesInForce);

/** Places and changes orders, and reads what the exchange tells of them. */
export class DeribitOrders extends DeribitMarketData {
  /**
   * The `amount` of inverse swaps and futures is in USD. `triggerPrice` acts as `stopLossPrice`; `triggerPriceType`
   * names the price that is watched: "last", "mark" or "index".
   */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const request = this.createOrderRequest(symbol, type, amount, price, params);
    const response = side === 'buy' ? await this.privateGetBuy(request) : await this.privateGetSell(request);
    return this.requireOrderId(this.parseOrderWithTrades(response, this.market(symbol)));
  }

  /** The side is no part of the request: each has an endpoint of its own. */
  createOrderRequest(symbol: string, type: OrderType, amount: number, price?: Num, params: Dict = {}): Dict {
    // The tests below compare lower-case prefixes and suffixes, so `STOP_LIMIT` must be lowered
    // first.
    const givenType = type.toLowerCase();
    // What doesn't end in `limit` executes at the market, `trailing_stop` included.
    const execution = givenType.endsWith('limit') ? 'limit' : 'market';
    const [triggerPrice, stopLossPrice, takeProfitPrice, others] = this.handleTriggerPricesAndParams(
      symbol,
      params,
    );
    // Takes out the keys that are read here, so that `rest` keeps just the ones nobody knows,
    // which go to `refuseUnreadParameters` below. `trailingAmount` and `trigger_offset` are taken
    // out for that reason alone; `trailingOffsetOf` reads their value from `params`. A newly
    // supported key must be listed here too.
    const {
      clientOrderId,
      trailingAmount,
      trigger_offset,
      trigger,
      triggerPriceType = 'last',
      timeInForce,
      postOnly,
      post_only,
      reduceOnly,
      reduce_only,
      ...rest
    } = others;
    const lossPrice = stopLossPrice ?? triggerPrice;
    // Either the type or a price is enough: `stop_limit` is a stop by its name, and a plain
    // `limit` becomes one through `stopLossPrice`.
    const isStop = givenType.startsWith('stop_') || lossPrice !== undefined;
    const isTake = givenType.startsWith('take_') || takeProfitPrice !== undefined;
    // Also catches a mix of type and price, such as `take_limit` with a `stopLossPrice`.
    if (isStop && isTake) {
      throw new InvalidOrder(
        `${this.id} createOrder () only allows one of stopLossPrice or takeProfitPrice to be specified`,
      );
    }
    this.refuseSeveralTriggers('createOrder', params);
    // A `limit` order with `stopLossPrice` gives `stop_limit`, a `market` order with
    // `takeProfitPrice` gives `take_market`. Without a trigger price, `trailing_stop` matches
    // neither prefix and leaves this undefined.
    const exit = isStop ? `stop_${execution}` : isTake ? `take_${execution}` : undefined;
    const offset = this.trailingOffsetOf(params);
    // The request has one `type` field, and an offset would replace the stop or take type there,
    // so the two can't be combined.
    if (exit !== undefined && offset !== undefined) {
      throw new NotSupported(`${this.id} createOrder() does not support trailing ${exit} orders`);
    }
    // Without an offset or a trigger price, a `trailing_stop` would fall through to the plain type
    // `market` and execute at once.
    if (givenType === 'trailing_stop') this.checkRequiredArgument('createOrder', offset, 'trailingAmount');
    if (execution === 'limit') this.checkRequiredArgument('createOrder', price, 'price');
    // An offset makes the order trailing whatever type was given: `market` with `trailingAmount`
    // goes out as `trailing_stop`.
    const waitingType = offset === undefined ? exit : 'trailing_stop';
    const isPostOnly = this.isPostOnly(execution === 'market', post_only, params);
    const lifetime = this.safeStringUpper(params, 'timeInForce', '');
    const ownLifetime = this.safeString(ownTimesInForce, lifetime);
    // `PO` means post-only and has no entry in the table, so it is let through here and leaves
    // `time_in_force` undefined. Other unlisted values are handed on as unread. This is also
    // reached when no time in force was given, then with an undefined value.
    if (ownLifetime === undefined && lifetime !== 'PO')
      this.refuseUnreadParameters('createOrder', { timeInForce });
    // A waiting order without `trigger` or `triggerPriceType` watches `last`, sent as
    // `last_price`; an order that doesn't wait gets no trigger by default. The caller's own
    // `trigger` is sent as it stands.
    return {
      instrument_name: this.marketId(symbol),
      amount: this.amountToPrecision(symbol, amount),
      type: waitingType ?? execution,
      price: execution === 'limit' ? this.priceToPrecision(symbol, price) : undefined,
      trigger_price: lossPrice ?? takeProfitPrice,
      trigger: trigger ?? (waitingType && this.translate(triggers, triggerPriceType)),
      trigger_offset: offset,
      reduce_only: reduceOnly ? true : reduce_only,
      post_only: isPostOnly || post_only,
      reject_post_only: isPostOnly || undefined,
      time_in_force: ownLifetime,
      label: clientOrderId,
      ...this.refuseUnreadParameters('createOrder', rest),
    };
  }

  /**
   * Shared by new and changed orders. The offset may come under the unified or the exchange's own
   * name, and goes out as a number: the text "50" becomes 50.
   */
  private trailingOffsetOf(params: Dict): Num {
    const offset = this.safeString2(params, 'trailingAmount', 'trigger_offset');
    return offset ? this.parseToNumeric(offset) : undefined;
  }

  /**
   * Changes an order in place, found by its id. The amount is required even if only the price is
   * to change, and both checks come before anything is sent.
   */
  override async editOrder(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ) {
    if (amount === undefined)
      throw new ArgumentsRequired(`${this.id} editOrder() requires an amount argument`);
    if (!id) throw new ArgumentsRequired(`${this.id} editOrder() requires an id argument`);
    await this.loadMarkets();
    // The pattern looks at the end and ignores case, so `stop_market` and `Market` both count as
    // market orders.
    const [isPostOnly, query] = this.handlePostOnly(/market$/i.test(type), false, params);
    // The two offset keys were already read through `trailingOffsetOf`, so they are left out of
    // what is checked for unread parameters.
    const response = await this.privateGetEdit({
      order_id: id,
      amount: this.amountToPrecision(symbol, amount),
      price: this.priceToPrecision(symbol, price),
      trigger_offset: this.trailingOffsetOf(params),
      post_only: isPostOnly || undefined,
      reject_post_only: isPostOnly || undefined,
      ...this.refuseUnreadParameters('editOrder', this.omit(query, 'trailingAmount', 'trigger_offset')),
    });
    // No market is passed on; `parseOrder` finds it by the `instrument_name` in the answer.
    return this.requireOrderId(this.parseOrderWithTrades(response), 'editOrder');
  }

  /**
   * The answer holds the order and its trades side by side. The trades are moved into the order,
   * since `parseOrder` looks for them there.
   */
  private parseOrderWithTrades(response: Dict, market?: Market): Order {
    const result = this.resultOf(response);
    const trades = this.safeList(result, 'trades', []);
    return this.parseOrder({ ...this.safeDict(result, 'order'), trades }, market);
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'instrument_name'), market);
    const price = this.safeString(raw, 'price');
    const average = this.safeString(raw, 'average_price');
    const filled = this.safeString(raw, 'filled_amount');
    const commission = this.safeText(raw, 'commission');
    // The time of the last update can also be that of a change without a trade, so it serves as
    // `lastTradeTimestamp` only if something was filled.
    const hasTraded = Precise.stringGt(filled, '0');
    // `price` can hold the word `market_price` instead of a number, which must not reach the
    // unified order. The fee is in the settlement currency for contracts and in the base currency
    // for spot, and is left out if there is no commission.
    return this.safeOrder(
      {
        id: this.safeString(raw, 'order_id'),
        clientOrderId: this.safeText(raw, 'label'),
        timestamp: this.safeInteger(raw, 'creation_timestamp'),
        lastTradeTimestamp: hasTraded ? this.safeInteger(raw, 'last_update_timestamp') : undefined,
        symbol: own.symbol,
        type: this.parseOrderType(this.safeString(raw, 'order_type')),
        timeInForce: this.parseTimeInForce(this.safeString(raw, 'time_in_force')),
        postOnly: this.safeBool(raw, 'post_only'),
        side: this.safeStringLower(raw, 'direction'),
        price: price === 'market_price' ? undefined : price,
        triggerPrice: this.safeString2(raw, 'trigger_price', 'stop_price'),
        amount: this.safeString(raw, 'amount'),
        cost: this.costOf(filled, average, own),
        average,
        filled,
        status: this.parseOrderStatus(this.safeString(raw, 'order_state')),
        fee: commission && { cost: commission, currency: own.contract ? own.settle : own.base },
        trades: this.safeList(raw, 'trades'),
        info: raw,
      },
      own,
    );
  }

  parseOrderStatus(state: Str): Str {
    return this.translate(orderStatuses, state);
  }

  parseOrderType(type: Str): Str {
    return this.translate(orderTypes, type);
  }

  parseTimeInForce(timeInForce: Str): Str {
    return this.translate(timesInForce, timeInForce);
  }
}
