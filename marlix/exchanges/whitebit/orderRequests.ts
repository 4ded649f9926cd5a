/*
 * Checks the arguments for new and changed orders and turns them into request bodies, without
 * sending anything. For a new order it also picks the endpoint, and returns the method name with
 * the body so that the caller can invoke one with the other. Parameters are consumed step by step,
 * and what no step has read ends in `refuseUnreadParameters`. The markets must be loaded
 * beforehand, because symbols and precisions are looked up without waiting.
 */
import { ArgumentsRequired, InvalidOrder, NotSupported } from '../../base/errors.ts';
import { givenParameters } from '../../base/givenParameters.ts';
import type { Dict, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { WhitebitBalance } from './balance.ts';

/** What chooses the endpoint of a new order: its request names no type. */
interface OrderKind {
  isLimit: boolean;
  isBuy: boolean;
  isTrigger: boolean;
  isCollateral: boolean;
  hasCost: boolean;
}

/** Builds the requests for new and changed orders. */
export class WhitebitOrderRequests extends WhitebitBalance {
  /** The endpoint operation that takes the order, and its request. */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    const market = this.market(symbol);
    const isLimit = type === 'limit';
    const cost = this.safeText(params, 'cost');
    // A cost takes the place of the amount in the request below, so it is refused wherever the
    // amount cannot mean money: on limit orders and on sales.
    if (cost !== undefined && (isLimit || side !== 'buy')) {
      throw new InvalidOrder(`${this.id} createOrder() cost is only supported for market buy orders`);
    }
    if (isLimit) this.checkRequiredArgument('createOrder', price, 'price');
    const [isPostOnly, afterPostOnly] = this.handlePostOnly(!isLimit, params.post_only, params);
    const [marginMode, others] = this.handleMarginModeAndParams('createOrder', afterPostOnly);
    // Past this check the margin mode is either "cross" or absent, so its presence alone marks a
    // spot order as one on margin.
    if (marginMode !== undefined && marginMode !== 'cross') {
      throw new NotSupported(`${this.id} createOrder() is only available for cross margin`);
    }
    const triggerKeys = ['triggerPrice', 'stopPrice', 'activation_price'];
    // The three names mean the same trigger, and the first one present in this order is used. All
    // three are omitted from the rest later.
    const trigger = this.safeStringN(params, triggerKeys);
    const isCollateral = marginMode !== undefined || market.swap;
    const method = this.orderEndpoint({
      isLimit,
      isBuy: side === 'buy',
      isTrigger: trigger !== undefined,
      isCollateral,
      hasCost: cost !== undefined,
    });
    // Whether other orders can end at once, the exchange's documents tell in different ways.
    const canEndAtOnce = method === 'v4PrivatePostOrderNew';
    const [ioc, afterTime] = this.takeOwnTimeInForce(canEndAtOnce ? { IOC: true } : {}, others);
    const terms = isCollateral ? this.collateralTerms(symbol, params) : {};
    // Removes what has been read already. On a spot order `terms` is empty, so `reduceOnly`,
    // `stopLoss` and `takeProfit` stay in the rest and reach `refuseUnreadParameters`.
    const query = this.omit(
      afterTime,
      [...triggerKeys, 'cost', 'post_only', 'clOrdId', 'clientOrderId'],
      ioc ? 'ioc' : [],
      Object.keys(terms),
    );
    // A cost wins over the amount in the one field `amount`. A market buy with a cost of 50 and an
    // amount of 0 sends 50, rounded as a cost.
    const request: Dict = {
      market: market.id,
      side,
      amount: this.costToPrecision(symbol, cost) ?? this.amountToPrecision(symbol, amount),
      clientOrderId: this.safeString2(params, 'clOrdId', 'clientOrderId') ?? this.newClientOrderId(),
      postOnly: isPostOnly || undefined,
      ioc,
      activation_price: this.priceToPrecision(symbol, trigger),
      price: isLimit ? this.priceToPrecision(symbol, price) : undefined,
      ...terms,
      ...this.refuseUnreadParameters('createOrder', query),
    };
    return [method, request] as const;
  }

  /** What only orders on margin and on swaps have. Their exits are plain prices: any other form stays unread. */
  private collateralTerms(symbol: string, params: Dict): Dict {
    return givenParameters({
      reduceOnly: params.reduceOnly === true || undefined,
      stopLoss: this.priceToPrecision(symbol, this.safeNumber(params, 'stopLoss')),
      takeProfit: this.priceToPrecision(symbol, this.safeNumber(params, 'takeProfit')),
    });
  }

  /**
   * Maps the traits of an order to the name of the method that `createOrder` calls. Limit orders
   * return first, so the steps after them deal with market orders only, and those after the
   * collateral branch with spot ones only.
   */
  private orderEndpoint({ isLimit, isBuy, isTrigger, isCollateral, hasCost }: OrderKind) {
    const refusal = (order: string) => new NotSupported(`${this.id} createOrder() does not support ${order}`);
    if (isLimit && isTrigger) {
      return isCollateral ? 'v4PrivatePostOrderCollateralStopLimit' : 'v4PrivatePostOrderStopLimit';
    }
    if (isLimit) return isCollateral ? 'v4PrivatePostOrderCollateralLimit' : 'v4PrivatePostOrderNew';
    if (isCollateral) {
      // The request would carry the cost in `amount`, which is a number of coins on these orders.
      if (hasCost) throw refusal('a cost on margin or on swaps');
      return isTrigger ? 'v4PrivatePostOrderCollateralTriggerMarket' : 'v4PrivatePostOrderCollateralMarket';
    }
    // Two endpoints tell apart what `amount` means: a spot buy with a cost of 50 goes to the
    // first, while a buy or sale of 2 coins goes to the second.
    if (!isTrigger) return hasCost ? 'v4PrivatePostOrderMarket' : 'v4PrivatePostOrderStockMarket';
    // This endpoint reads the amount of a purchase as the sum to spend.
    if (isBuy && !hasCost) throw refusal('a market buy with a trigger but without a cost parameter');
    return 'v4PrivatePostOrderStopMarket';
  }

  /**
   * Without a broker id in the options no id is made up, and the order goes out without a client
   * id unless the caller gave one.
   */
  private newClientOrderId(): Str {
    const brokerId = this.safeText(this.options, 'brokerId');
    return brokerId && brokerId + this.uuid16();
  }

  /**
   * Needs an id or a `clientOrderId`, and at least one change. The type and the side are only
   * checked and are not sent.
   */
  editOrderRequest(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    // The trigger names are taken out here only to keep them from `others`; their value is read
    // from `params` below.
    const { clientOrderId, triggerPrice, stopPrice, activationPrice, total, ...others } = params;
    if (!id && !clientOrderId) throw new ArgumentsRequired(`${this.id} editOrder() requires an id argument`);
    const trigger = this.safeStringN(params, ['triggerPrice', 'stopPrice', 'activationPrice']);
    const sum = this.costToPrecision(symbol, total as Num);
    // A sum that rounds down to nothing is refused. A missing total passes, as `Number(undefined)`
    // is NaN and not 0.
    if (Number(sum) === 0) throw new InvalidOrder(`${this.id} editOrder() total is too small for ${symbol}`);
    // A total displaces the amount. An edit with amount 2 and total 100 sends only the total, and
    // so passes the check for market buys below; with amount 2 alone, a market buy is refused.
    const changes = {
      activationPrice: this.priceToPrecision(symbol, trigger),
      total: sum,
      amount: sum === undefined ? this.amountToPrecision(symbol, amount) : undefined,
      price: this.priceToPrecision(symbol, price),
    };
    if (changes.amount !== undefined && type === 'market' && side !== 'sell') {
      throw new NotSupported(
        `${this.id} editOrder() cannot change the amount of a market buy, pass the sum to spend as the total parameter`,
      );
    }
    const query = this.refuseUnreadParameters('editOrder', others);
    if (Object.values(changes).every((value) => value === undefined)) {
      throw new ArgumentsRequired(
        `${this.id} editOrder() requires at least one of: amount, price, activationPrice, or total parameters`,
      );
    }
    // The client id wins if both are given, so the request names the order in one way only.
    const order = clientOrderId ? { clientOrderId } : { orderId: id };
    return { market: this.marketId(symbol), ...order, ...changes, ...query };
  }
}
