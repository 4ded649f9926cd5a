/*
 * Sends new orders to the exchange and turns its order records into the common order form.
 * `createOrder` picks the spot or the contract path by the market, and each path builds its body
 * with the inherited builder, posts it, parses the answer and insists on an order id.
 * `checkNewOrder` runs the same builders but stops before posting. Spot, contract and conditional
 * orders are all read by the one `parseOrder`, which therefore looks for each value under several
 * field names.
 */
import type { LastingTerms } from '../../base/exchange/calls/replacedOrders.ts';
import type { Dict, Market, Num, Order, OrderSide, OrderType, Str } from '../../base/records.ts';
import { WeexOrderRequests } from './orderRequests.ts';

/**
 * The keys are in lower case because `parseOrder` lowers the status before looking it up. Several
 * spellings share one meaning, such as "partial_fill" and "partially_filled".
 */
const orderStatuses = {
  new: 'open',
  untriggered: 'open',
  partial_fill: 'open',
  partially_filled: 'open',
  full_fill: 'closed',
  filled: 'closed',
  cancelled: 'canceled',
  canceled: 'canceled',
  rejected: 'rejected',
};

/**
 * A conditional type maps to the kind of order it places once triggered, so "STOP" reads as
 * "limit" and "STOP_MARKET" as "market". That it was conditional shows only in the trigger, stop
 * loss and take profit prices.
 */
const orderTypes = {
  LIMIT: 'limit',
  MARKET: 'market',
  STOP_LOSS: 'limit',
  STOP: 'limit',
  STOP_MARKET: 'market',
  TAKE_PROFIT: 'limit',
  TAKE_PROFIT_MARKET: 'market',
};

/**
 * These two lists decide whether a trigger price is also reported as `stopLossPrice` or as
 * `takeProfitPrice`. A conditional type missing from both would keep only its `triggerPrice`.
 */
export const stopLossTypes = ['STOP_LOSS', 'STOP', 'STOP_MARKET'];
export const takeProfitTypes = ['TAKE_PROFIT', 'TAKE_PROFIT_MARKET'];

/** Each contract order names the side of its position: what closes it. */
const closingSides = { LONG: 'sell', SHORT: 'buy' };

/** The exchange knows post-only orders by this time in force alone. */
const POST_ONLY = 'POST_ONLY';

/** Places orders, and reads what the exchange tells of them. */
export class WeexOrders extends WeexOrderRequests {
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    // The markets must be loaded before `market()` can tell whether the symbol is a contract.
    await this.loadMarkets();
    return this.market(symbol).contract
      ? this.createContractOrder(symbol, type, side, amount, price, params)
      : this.createSpotOrder(symbol, type, side, amount, price, params);
  }

  /**
   * The built request is thrown away: what counts is that the builder throws for an order it
   * cannot express. It must choose between the builders just as `createOrder` does, or the check
   * would not match what is sent later.
   */
  protected override async checkNewOrder(...order: Parameters<WeexOrders['createOrder']>) {
    await this.loadMarkets();
    if (this.market(order[0]).contract) this.createContractOrderRequest(...order);
    else this.createSpotOrderRequest(...order);
  }

  async createSpotOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.loadMarkets();
    const request = this.createSpotOrderRequest(symbol, type, side, amount, price, params);
    return this.requireOrderId(
      this.parseOrder(await this.privatePostApiV3Order(request), this.market(symbol)),
    );
  }

  async createContractOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.loadMarkets();
    const request = this.createContractOrderRequest(symbol, type, side, amount, price, params);
    // The builder sets `triggerPrice` for conditional orders alone, so its presence selects the
    // algo order endpoint. Plain orders with attached exits have no such field and go to the
    // ordinary one.
    const response = request.triggerPrice
      ? await this.contractPrivatePostCapiV3AlgoOrder(request)
      : await this.contractPrivatePostCapiV3Order(request);
    return this.requireOrderId(this.parseOrder(response, this.market(symbol)));
  }

  protected override withLastingTerms(type: Str, params: Dict, lasting: LastingTerms): Dict {
    const terms = super.withLastingTerms(type, params, lasting);
    // The builders refuse "PO" and know no `postOnly` flag, so the flag is exchanged for the time
    // in force. That is written last and so replaces any `timeInForce` already among the terms.
    return terms.postOnly ? { ...this.omit(terms, 'postOnly'), timeInForce: POST_ONLY } : terms;
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    this.checkEntry(raw);
    // Without a given market, the presence of `positionSide` decides where the symbol is looked
    // up: with it among swaps, without it among spot markets.
    const own =
      market ?? this.marketIn(this.safeText(raw, 'positionSide') === undefined ? 'spot' : 'swap', raw);
    // The empty default keeps `type` a string, so the list lookups below simply find nothing when
    // the exchange names no type.
    const type = this.safeStringUpper2(raw, 'type', 'orderType', '');
    const triggerPrice = this.omitZero(this.safeString2(raw, 'triggerPrice', 'stopPrice'));
    const side = this.safeStringLower(raw, 'side');
    // A "STOP_MARKET" record with a trigger price of 90 gives type "market", `triggerPrice` and
    // `stopLossPrice` of 90, and no `takeProfitPrice`.
    return this.safeOrder(
      {
        id: this.safeStringN(raw, ['orderId', 'algoId', 'successOrderId']),
        clientOrderId: this.safeStringN(raw, ['clientOrderId', 'origClientOrderId', 'clientAlgoId']),
        timestamp: this.safeIntegerN(raw, ['transactTime', 'time', 'createTime']),
        lastUpdateTimestamp: this.safeInteger(raw, 'updateTime'),
        status: this.parseOrderStatus(this.safeStringLower(raw, 'status')),
        symbol: own.symbol,
        type: this.parseOrderType(type),
        ...this.lastingTermsOf(raw, side),
        side,
        price: this.safeString(raw, 'price'),
        triggerPrice,
        stopLossPrice: stopLossTypes.includes(type) ? triggerPrice : undefined,
        takeProfitPrice: takeProfitTypes.includes(type) ? triggerPrice : undefined,
        amount: this.safeString2(raw, 'origQty', 'quantity'),
        filled: this.safeString(raw, 'executedQty'),
        cost: this.safeString2(raw, 'cummulativeQuoteQty', 'cumQuote'),
        average: this.safeString(raw, 'avgPrice'),
        info: raw,
      },
      own,
    );
  }

  /** What an order stays when it is replaced. */
  protected lastingTermsOf(raw: Dict, side: Str) {
    const timeInForce = this.safeText(raw, 'timeInForce');
    // A sell on a LONG position or a buy on a SHORT one reduces it, which mirrors how the contract
    // builder chooses `positionSide`. When either side is unknown, the record's own `reduceOnly`
    // flag is used instead.
    const closingSide = this.safeString(closingSides, this.safeStringUpper(raw, 'positionSide', ''));
    return {
      timeInForce,
      postOnly: timeInForce === POST_ONLY || undefined,
      reduceOnly: side && closingSide ? side === closingSide : this.safeBool(raw, 'reduceOnly'),
    };
  }

  /** Takes the status in lower case. */
  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  parseOrderType(type: Str): Str {
    return this.translate(orderTypes, type);
  }
}
