/*
 * Builds, sends and reads orders of the Extended exchange. Creating and replacing share one path:
 * the parent class builds a request, a single step posts it, and the short answer is joined with
 * the request so that both can be parsed as one order. Replacing first settles each open term,
 * reading the old order when the caller has not given them all, because the new order has to carry
 * its terms itself. The old order is named in the new request by its client id, so no separate
 * call cancels it.
 */
import { ArgumentsRequired, InvalidOrder, NotSupported, OrderNotFound } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Market, Num, Order, OrderSide, OrderType, Str } from '../../base/records.ts';
import { withoutMarks } from '../../base/support/index.ts';
import { ExtendedOrderRequests } from './orderRequests.ts';

/**
 * Several raw states share one unified status: a conditional order counts as open both before and
 * after its trigger, and so does a partly filled one.
 */
const orderStatuses = {
  NEW: 'open',
  PARTIALLY_FILLED: 'open',
  UNTRIGGERED: 'open',
  TRIGGERED: 'open',
  FILLED: 'closed',
  CANCELLED: 'canceled',
  REJECTED: 'rejected',
  EXPIRED: 'expired',
};

/**
 * A raw order and a request use the same three names for these nested records, so one name can be
 * looked up in both.
 */
const conditionNames = ['trigger', 'stopLoss', 'takeProfit'];

/** Places and replaces orders, and reads what the exchange tells of them. */
export class ExtendedOrders extends ExtendedOrderRequests {
  /** An order ends after 28 days, or at the parameter `expiryEpochMillis`. */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    this.checkRequiredCredentials();
    return this.sendOrder(
      'createOrder',
      await this.createExtendedOrderRequest(symbol, type, side, amount, price, params),
    );
  }

  /**
   * A new order takes the place of the old one, which lends it the terms that the call leaves open; of the amount, what
   * is not filled yet. A trigger, stop loss or take profit must be given again.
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
    if (!id) throw new ArgumentsRequired(`${this.id} editOrder() requires an id argument`);
    this.checkRequiredArgument('editOrder', type, 'type');
    this.checkRequiredArgument('editOrder', side, 'side', ['buy', 'sell']);
    this.checkRequiredCredentials();
    // Read apart from `params` so that a given `false` stays different from nothing given: the
    // `??` fallbacks further down turn to the old order only for undefined or null.
    const given = {
      expiry: this.safeInteger(params, 'expiryEpochMillis'),
      postOnly: this.safeBool2(params, 'postOnly', 'post_only'),
      reduceOnly: params.reduceOnly ?? params.reduce_only,
      cancelId: this.safeString2(params, 'cancelId', 'previousOrderId'),
    };
    // One open term is enough to fetch the old order. With amount, price and all four terms given,
    // that call is saved and `old` stays empty, so the fallbacks have nothing to add.
    const isWhole = [amount, price, ...Object.values(given)].every((value) => this.valueIsDefined(value));
    const old = isWhole ? {} : this.recordOf((await this.v1PrivateGetUserOrdersId({ id })).data);
    // A given amount is used as it stands; only an amount taken from the old order is reduced by
    // what was filled.
    const newAmount = amount ?? this.unfilledAmount(id, old);
    if (newAmount === undefined) {
      throw new ArgumentsRequired(
        `${this.id} editOrder() requires an amount argument or an existing order with qty`,
      );
    }
    const newPrice = price ?? this.safeNumber(old, 'price');
    if (newPrice === undefined) {
      throw new ArgumentsRequired(
        `${this.id} editOrder() requires a price argument or an existing order with price`,
      );
    }
    // The order to replace is named by its client id and not by `id`, hence `externalId`.
    const cancelId = given.cancelId ?? this.safeText(old, 'externalId');
    // Without it the new order would stand beside the old one.
    if (cancelId === undefined)
      throw new OrderNotFound(`${this.id} editOrder() could not find the order ${id}`);
    // `params` is spread first, so the terms settled here win over entries of the same name in it.
    const built = await this.createExtendedOrderRequest(symbol, type, side, newAmount, newPrice, {
      ...params,
      postOnly: given.postOnly ?? this.safeBool(old, 'postOnly', false),
      reduceOnly: given.reduceOnly ?? this.safeBool(old, 'reduceOnly', false),
      cancelId,
      expiryEpochMillis: given.expiry ?? this.safeInteger(old, 'expireTime'),
    });
    // Checks the built request, since that is what would be sent, and does so before posting,
    // while the old order still stands.
    this.refuseLostConditions(old, built.request);
    return this.sendOrder('editOrder', built);
  }

  /**
   * With `qty` "10" and `filledQty` "4" the result is 6; a missing `filledQty` counts as 0. An
   * undefined difference is passed on for the caller to report as a missing amount, while zero or
   * less throws.
   */
  private unfilledAmount(id: string, raw: Dict): Num {
    const amount = Precise.stringSub(this.safeText(raw, 'qty'), this.safeText(raw, 'filledQty') ?? '0');
    if (amount === undefined || Precise.stringGt(amount, '0')) return this.parseNumber(amount);
    throw new InvalidOrder(`${this.id} editOrder() places no new order: ${id} was filled already`);
  }

  /** A waiting order would be filled at once, and a position would be left without its exit. */
  private refuseLostConditions(old: Dict, request: Dict): void {
    // A condition counts as lost when the old order has it with a trigger price and the request
    // has nothing under that name. Only the first one found is reported.
    const lost = conditionNames.find((name) => this.safeText(old[name], 'triggerPrice') && !request[name]);
    if (lost === undefined) return;
    throw new NotSupported(`${this.id} editOrder() would lose the ${lost} of the order: give it again`);
  }

  /** The answer holds only the ids. */
  private async sendOrder(
    methodName: string,
    { request, market, timestamp }: { request: Dict; market: Market; timestamp: number },
  ): Promise<Order> {
    const response = await this.v1PrivatePostUserOrder(request);
    const raw = this.recordOf(response.data);
    const id = this.safeString2(raw, 'id', 'externalId');
    this.requireOrderProof(id, methodName);
    // Later spreads win: fields of the answer replace those of the request, and the id, time and
    // status set here replace both. `NEW` is then read as "open".
    return this.parseOrder({ ...withoutMarks(request), ...raw, id, timestamp, status: 'NEW' }, market);
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  /**
   * Takes raw orders of the exchange as well as the record joined in `sendOrder`, which has
   * `timestamp` in place of `createdTime`.
   */
  override parseOrder(raw: Dict, market?: Market): Order {
    // Needed for the symbol and for the currency of the fee, which is the one the market settles
    // in.
    const own = this.safeMarket(this.safeString(raw, 'market'), market);
    return this.safeOrder(
      {
        id: this.safeString(raw, 'id'),
        clientOrderId: this.safeString(raw, 'externalId'),
        timestamp: this.safeInteger2(raw, 'createdTime', 'timestamp'),
        lastUpdateTimestamp: this.safeInteger(raw, 'updatedTime'),
        status: this.parseOrderStatus(this.safeString(raw, 'status')),
        symbol: own.symbol,
        type: this.safeStringLower(raw, 'type'),
        side: this.safeStringLower(raw, 'side'),
        timeInForce: this.safeText(raw, 'timeInForce'),
        postOnly: this.safeBool(raw, 'postOnly'),
        reduceOnly: this.safeBool(raw, 'reduceOnly'),
        price: this.safeString(raw, 'price'),
        triggerPrice: this.safeString(raw.trigger, 'triggerPrice'),
        takeProfitPrice: this.safeString(raw.takeProfit, 'triggerPrice'),
        stopLossPrice: this.safeString(raw.stopLoss, 'triggerPrice'),
        amount: this.safeString(raw, 'qty'),
        filled: this.safeString(raw, 'filledQty'),
        average: this.safeString(raw, 'averagePrice'),
        fee: { cost: this.safeString(raw, 'payedFee'), currency: own.settle },
        info: raw,
      },
      own,
    );
  }
}
