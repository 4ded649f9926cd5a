// The requests for orders on the Orderly network: modetrade and woofipro.
import { ArgumentsRequired } from '../../base/errors.ts';
import type { Dict, Market, Num, OrderSide, OrderType } from '../../base/records.ts';
import {
  checkLimitPrice,
  editedTriggerNames,
  exitsOf,
  takeClientId,
  takeOrderType,
} from '../woo/rowsAndAlgoOrders.ts';
import { OrderlyMarketData } from './marketData.ts';

/** Builds the requests for orders. Plain orders and algo orders have other names for type, price and amount. */
export class OrderlyOrderRequests extends OrderlyMarketData {
  protected isAlgoOrder(params: Dict = {}): boolean {
    const hasTrigger = this.safeString2(params, 'triggerPrice', 'stopPrice') !== undefined;
    return hasTrigger || Boolean(params.stopLoss || params.takeProfit || params.childOrders);
  }

  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    const isAlgo = this.isAlgoOrder(params);
    const [marginMode, afterMode] = this.handleMarginModeAndParams('createOrder', params);
    const [orderType, afterType] = takeOrderType(this, 'createOrder', type, isAlgo, afterMode);
    const [clientOrderId, afterId] = takeClientId(afterType);
    const { reduceOnly, reduce_only, triggerPrice, stopPrice, stopLoss, takeProfit, ...rest } = afterId;
    const query = this.refuseUnreadParameters('createOrder', rest);
    const trigger = this.priceToPrecision(symbol, this.safeString2(params, 'triggerPrice', 'stopPrice'));
    if (trigger !== undefined) this.refuseUnreadParameters('createOrder', { stopLoss, takeProfit });
    const closesPosition = params.algoType === 'POSITIONAL_TP_SL' && (isAlgo || orderType !== 'MARKET');
    const prefix = isAlgo ? '' : 'order_';
    if (!closesPosition) checkLimitPrice(this, orderType, price ?? query[`${prefix}price`]);
    return {
      symbol: market.id,
      side: side.toUpperCase(),
      [`${prefix}type`]: orderType,
      margin_mode: this.encodeMarginMode(marginMode),
      reduce_only: Boolean(reduceOnly ?? reduce_only) || undefined,
      [`${prefix}price`]: this.priceToPrecision(symbol, price),
      [`${prefix}quantity`]: closesPosition ? undefined : this.amountToPrecision(symbol, amount),
      client_order_id: clientOrderId,
      ...(trigger && { trigger_price: trigger, algo_type: 'STOP' }),
      ...this.attachedExits(market, side, params),
      ...query,
    };
  }

  /** The exits are the children of one child that stands for the position. */
  private attachedExits(market: Market, side: OrderSide, params: Dict): Dict | undefined {
    const exits = exitsOf(this, market, side, params).map((exit) => ({
      symbol: market.id,
      side: exit.side,
      algo_type: exit.kind,
      trigger_price: exit.triggerPrice,
      type: 'CLOSE_POSITION',
      reduce_only: true,
    }));
    if (exits.length === 0) return undefined;
    return {
      algo_type: 'BRACKET',
      child_orders: [
        { symbol: market.id, reduce_only: false, algo_type: 'POSITIONAL_TP_SL', child_orders: exits },
      ],
    };
  }

  protected isAlgoEdit(params: Dict): boolean {
    return this.safeValueN(params, [...editedTriggerNames, 'childOrders']) !== undefined;
  }

  editOrderRequest(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    const [clientOrderId, afterId] = takeClientId(this.omit(params, editedTriggerNames));
    if (!id && !clientOrderId) throw new ArgumentsRequired(`${this.id} editOrder() requires an id argument`);
    const ids = { order_id: id || undefined, client_order_id: clientOrderId };
    if (this.isAlgoEdit(params)) {
      this.refuseSeveralTriggers('editOrder', params);
      return {
        ...ids,
        trigger_price: this.priceToPrecision(symbol, this.safeStringN(params, editedTriggerNames)),
        price: this.priceToPrecision(symbol, price),
        quantity: this.amountToPrecision(symbol, amount),
        ...this.refuseUnreadParameters('editOrder', afterId),
      };
    }
    this.checkRequiredArgument('editOrder', side, 'side', ['buy', 'sell']);
    this.checkRequiredArgument('editOrder', type, 'type');
    const [orderType, rest] = takeOrderType(this, 'editOrder', type, false, afterId);
    return {
      ...ids,
      symbol: market.id,
      side: side.toUpperCase(),
      order_type: orderType,
      order_price: this.priceToPrecision(symbol, price),
      order_quantity: this.amountToPrecision(symbol, amount),
      ...this.refuseUnreadParameters('editOrder', rest),
    };
  }
}
