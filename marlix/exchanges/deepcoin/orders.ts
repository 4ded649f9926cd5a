/*
 * Sends new and changed orders and turns the exchange's order records into unified ones. Creation
 * goes through the inherited request builder, which must find the markets loaded, and the shape of
 * the request picks the endpoint. Editing has two exclusive modes, one for price and amount and
 * one for the exits, each with its own endpoint. The one order parser serves regular and trigger
 * orders alike, and infers a status for the latter, whose records carry no state.
 */
import { ArgumentsRequired, BadRequest, NotSupported } from '../../base/errors.ts';
import type { Dict, Market, Num, Order, OrderSide, OrderType, Str } from '../../base/records.ts';
import { DeepcoinOrderRequests } from './orderRequests.ts';

/**
 * A partly filled order is still open; how much was filled is told by `filled`, not by the status.
 */
const orderStatuses = { live: 'open', partially_filled: 'open', filled: 'closed', canceled: 'canceled' };
const orderTypes = { limit: 'limit', market: 'market', post_only: 'limit', ioc: 'market', TPSL: 'market' };
const timesInForce = { limit: 'GTC', market: 'GTC', post_only: 'PO', ioc: 'IOC' };

/** Places and changes orders, and reads what the exchange tells of them. */
export class DeepcoinOrders extends DeepcoinOrderRequests {
  /** A market order takes no `price`. On swaps, the parameter `mrgPosition` is "merge" or "split". */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    // The builder throws on arguments that do not fit together, so a wrong order stops before any
    // request.
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    const response = request.triggerPrice
      ? await this.privatePostDeepcoinTradeTriggerOrder(request)
      : await this.privatePostDeepcoinTradeOrder(request);
    // An answer without an order id is not accepted as a placed order, because the caller could
    // neither follow nor cancel it.
    return this.requireOrderId(this.parseOrder(this.recordOf(response.data), this.market(symbol)));
  }

  override async createMarketOrderWithCost(symbol: string, side: OrderSide, cost: number, params: Dict = {}) {
    // The amount 0 is only a filler: with a cost present, the builder takes the size from the cost
    // and does not read the amount.
    return this.createOrder(symbol, 'market', side, 0, undefined, { ...params, cost });
  }

  override async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createMarketOrderWithCost(symbol, 'buy', cost, params);
  }

  override async createMarketSellOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createMarketOrderWithCost(symbol, 'sell', cost, params);
  }

  /**
   * Swaps only. Changes either price and amount, or the order's exits: `stopLossPrice` and `takeProfitPrice`, of which
   * 0 means none.
   */
  override async editOrder(
    id: string,
    symbol: Str,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ) {
    if (!id) throw new ArgumentsRequired(`${this.id} editOrder() requires an id argument`);
    await this.loadMarkets();
    // Undefined without a symbol, in which case the price and amount below are sent as given, with
    // no rounding to the market's steps.
    const market = this.swapMarketOf('editOrder', symbol);
    const priceOf = (value: Num | Str) =>
      market ? this.priceToPrecision(market.symbol, value) : this.numberToString(value);
    const stopLoss = this.safeText(params, 'stopLossPrice');
    const takeProfit = this.safeText(params, 'takeProfitPrice');
    const rest = this.omit(params, 'stopLossPrice', 'takeProfitPrice');
    const query = this.refuseUnreadParameters('editOrder', rest);
    // "0" counts as given, since `??` passes over undefined only. So a stop loss of 0 alone is
    // still an edit of the exits and calls for a take profit too.
    const changesExits = (stopLoss ?? takeProfit) !== undefined;
    // The exchange removes an exit that it is not told.
    if (changesExits && (stopLoss === undefined || takeProfit === undefined)) {
      throw new ArgumentsRequired(
        `${this.id} editOrder() requires both stopLossPrice and takeProfitPrice, give 0 for none`,
      );
    }
    // The two modes go to different endpoints, so a mixed edit could not be done in one request.
    if (changesExits && this.valueIsDefined(price ?? amount)) {
      throw new BadRequest(
        `${this.id} editOrder() with stopLossPrice or takeProfitPrice cannot have price or amount. Either use stopLossPrice/takeProfitPrice or price/amount to edit order.`,
      );
    }
    // Zero skips the rounding and is sent as 0, which means no exit. A missing exit also passes
    // through unchanged and stays undefined, as happens when price or amount is edited.
    const exitOf = (trigger: Str) => (this.omitZero(trigger) ? priceOf(trigger) : trigger);
    const request = {
      OrderSysID: id,
      slTriggerPx: this.parseNumber(exitOf(stopLoss)),
      tpTriggerPx: this.parseNumber(exitOf(takeProfit)),
      price: this.parseNumber(priceOf(price)),
      volume: this.parseNumber(market ? this.amountToPrecision(market.symbol, amount) : amount),
      ...query,
    };
    const response = changesExits
      ? await this.privatePostDeepcoinTradeReplaceOrderSltp(request)
      : await this.privatePostDeepcoinTradeReplaceOrder(request);
    // The order keeps its id, which the answer need not repeat.
    this.requireOrderProof(this.safeString(response, 'code') === '0', 'editOrder');
    return this.parseOrder(this.recordOf(response.data));
  }

  /** The market of an operation that serves swaps only, if a symbol is given. */
  protected swapMarketOf(methodName: string, symbol: Str): Market | undefined {
    // No symbol gives undefined and no error, so callers that need a market must require the
    // symbol themselves, as `cancelAllOrders` does.
    const market = this.marketOrNull(symbol);
    if (market?.spot) throw new NotSupported(`${this.id} ${methodName}() is not supported for spot markets`);
    return market;
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'instId'), market);
    const ordType = this.safeText(raw, 'ordType');
    const feeCode = this.safeCurrencyCode(this.safeString(raw, 'feeCcy'));
    // The exchange gives `cTime` in either unit, and the length tells which: "1700000000" has 10
    // digits and is in seconds, "1700000000000" has 13 and is in milliseconds. A missing time
    // becomes an empty string, which takes the seconds path.
    const isInSeconds = this.safeString(raw, 'cTime', '').length < 13;
    // Kept apart from the final status because its absence marks a trigger order. A "closed" that
    // was inferred for one says only that the trigger fired, so `withoutFill` is applied to it at
    // the end.
    const state = this.parseOrderStatus(this.safeText(raw, 'state'));
    // For a market order by cost, `sz` is an amount of quote currency, so `amount` is left
    // undefined instead of showing 50 USDT as 50 coins. Pairs of field names cover the different
    // records of regular and trigger orders.
    const order = this.safeOrder(
      {
        id: this.safeString(raw, 'ordId'),
        clientOrderId: this.safeString(raw, 'clOrdId'),
        timestamp: isInSeconds ? this.safeTimestamp(raw, 'cTime') : this.safeInteger(raw, 'cTime'),
        lastUpdateTimestamp: this.safeInteger(raw, 'uTime'),
        status: state ?? this.statusOfTrigger(raw),
        symbol: own.symbol,
        type: this.parseOrderType(ordType),
        timeInForce: this.parseOrderTimeInForce(ordType),
        postOnly: ordType === undefined ? undefined : ordType === 'post_only',
        side: this.safeString(raw, 'side'),
        price: this.safeString2(raw, 'px', 'ordPx'),
        average: this.safeString(raw, 'avgPx'),
        amount: raw.tgtCcy === 'quote_ccy' ? undefined : this.safeString(raw, 'sz'),
        filled: this.safeString(raw, 'accFillSz'),
        triggerPrice: this.omitZero(this.safeString(raw, 'triggerPx')),
        takeProfitPrice: this.safeString2(raw, 'tpTriggerPx', 'tpTriggerPrice'),
        stopLossPrice: this.safeString2(raw, 'slTriggerPx', 'slTriggerPrice'),
        fee: feeCode && { cost: this.safeString(raw, 'fee'), currency: feeCode },
        info: raw,
      },
      own,
    );
    // Only those of triggers tell no state.
    return state === undefined && order.status === 'closed' ? this.withoutFill(order) : order;
  }

  /** Trigger orders have no state, but those that were triggered a time. */
  private statusOfTrigger(raw: Dict): Str {
    // A time of "0" or none means that the trigger still waits. The status stays undefined here,
    // and `fetchOpenOrders` supplies "open" for its own list.
    if (this.omitZero(this.safeString(raw, 'triggerTime')) === undefined) return undefined;
    // Once triggered, only error code "0" means that the order went through; another code, or
    // none, gives "rejected".
    return this.safeString(raw, 'errorCode') === '0' ? 'closed' : 'rejected';
  }

  parseOrderStatus(state: Str): Str {
    return this.translate(orderStatuses, state);
  }

  parseOrderType(ordType: Str): Str {
    return this.translate(orderTypes, ordType);
  }

  /**
   * Works from the same raw `ordType` as `parseOrderType`, since the exchange keeps both in one
   * field: "post_only" reads as a limit order with time in force "PO".
   */
  parseOrderTimeInForce(ordType: Str): Str {
    return this.translate(timesInForce, ordType);
  }
}
