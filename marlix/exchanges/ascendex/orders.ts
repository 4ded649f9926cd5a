/*
 * Builds and sends new orders, singly or as a spot batch. createOrderRequest is the shared core:
 * it turns the unified arguments into the exchange's fields, using the inherited orderRoute, and
 * sends nothing itself. Because it is synchronous, the methods that use it wait for loadGroup
 * first. The answers are read by the inherited parsers, and the orders must then pass a check of
 * their ids.
 */
import { NotSupported } from '../../base/errors.ts';
import type { Dict, Num, OrderRequest, OrderSide, OrderType } from '../../base/records.ts';
import { AscendexOrderQueries } from './orderQueries.ts';

const triggeredTypes = { limit: 'stop_limit', market: 'stop_market' };

/** Places orders. */
export class AscendexOrders extends AscendexOrderQueries {
  /**
   * Reads `triggerPrice`, `postOnly`, `timeInForce` and `clientOrderId`; on spot also `marginMode` ("cross"), on
   * perpetuals `reduceOnly`.
   */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadGroup();
    const market = this.market(symbol);
    // The request is built before anything is sent, so a missing price or a refused parameter
    // stops the call here.
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    const endpoint = market.swap
      ? 'v2PrivateAccountGroupPostFuturesOrder'
      : 'v1PrivateAccountCategoryPostOrder';
    return this.requireOrderId(this.parseAcknowledgement(await this[endpoint](request), market));
  }

  protected override async checkNewOrder(...order: Parameters<AscendexOrders['createOrder']>) {
    await this.loadGroup();
    // The built request is thrown away. Only the errors matter, and they are the same ones
    // createOrder would raise while building.
    this.createOrderRequest(...order);
  }

  /** Of one spot market. If one of them is on margin, all are. Of `params`, only `marginMode` counts. */
  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    const group = await this.loadGroup();
    const market = this.marketOfBatch('createOrders', orders);
    const marginMode = this.marginModeOfBatch('createOrders', orders);
    if (market.swap) {
      throw new NotSupported(
        `${this.id} createOrders() is not currently supported for swap markets on ascendex`,
      );
    }
    this.refuseUnreadParameters('createOrders', params);
    if (params.defaultMarginMode || params.type === 'margin') {
      throw new NotSupported(
        `${this.id} createOrders() reads the margin mode of a batch from marginMode only`,
      );
    }
    // Each order brings its own params. All requests are built before the batch goes out, so one
    // bad order stops them all.
    const requests = orders.map(({ symbol, type, side, amount, price, params: own }) =>
      this.createOrderRequest(symbol, type, side, amount, price, own ?? {}),
    );
    // The builder sets category on spot requests, and swaps were refused above, so each request
    // can be asked. With categories "cash" and "margin" in one batch, the batch goes to margin.
    const isOnMargin = marginMode !== undefined || requests.some(({ category }) => category === 'margin');
    const response = await this.v1PrivateAccountCategoryPostOrderBatch({
      ...group,
      'account-category': this.categoryOf('createOrders', isOnMargin ? 'margin' : market.type, marginMode),
      orders: requests,
    });
    return this.requireOrderIds(this.parseOrders(this.safeList(this.dataOf(response), 'info'), market));
  }

  /** The parameters that are not read are laid over it. Markets and accounts must be loaded. */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    const { category, account, query } = this.orderRoute('createOrder', market, params);
    const [clientOrderId, afterId] = this.handleParamString2(query, 'clientOrderId', 'id');
    const [triggerPrice, others] = this.handleParamString2(afterId, 'triggerPrice', 'stopPrice');
    // These names are taken out so that they do not reach the request unchanged. isPostOnly still
    // gets them, because it reads others and not rest.
    const { reduceOnly, postOnly, post_only, timeInForce, ...rest } = others;
    // Case and a "stop_" prefix do not matter: "STOP_MARKET" counts as a market order.
    const isAtMarket = /^(stop_)?market$/i.test(type);
    const isLimit = /^(stop_)?limit$/i.test(type);
    const isPostOnly = this.isPostOnly(isAtMarket, undefined, others);
    // The conversion lets the string "true" count as well as the boolean.
    const isReducing = String(reduceOnly) === 'true';
    if (market.spot) this.refuseUnreadParameters('createOrder', { reduceOnly });
    // On perpetuals both wishes travel in the single field execInst, which holds one word.
    if (isPostOnly && isReducing) {
      throw new NotSupported(`${this.id} createOrder() does not support postOnly together with reduceOnly`);
    }
    this.checkRequiredArgument('createOrder', amount, 'amount');
    if (isLimit) this.checkRequiredArgument('createOrder', price, 'price');
    else if (!isAtMarket) this.refuseUnsentPrice('createOrder', type, price);
    // "PO" is not sent as a duration, since postOnly expresses it. An empty string counts as no
    // duration.
    const duration = this.safeStringUpper(others, 'timeInForce') || undefined;
    // A "limit" order with a trigger of 100 goes out as "stop_limit" with stopPrice 100; without a
    // trigger the type is sent as given. The unread parameters come last and so replace fields of
    // the same name.
    return {
      ...account,
      symbol: market.id,
      time: this.milliseconds(),
      orderQty: this.amountToPrecision(symbol, amount),
      orderType: triggerPrice === undefined ? type : this.translate(triggeredTypes, type),
      side,
      orderPrice: isLimit ? this.priceToPrecision(symbol, price) : undefined,
      timeInForce: duration === 'PO' ? undefined : duration,
      postOnly: isPostOnly || undefined,
      stopPrice: this.priceToPrecision(symbol, triggerPrice),
      id: clientOrderId,
      ...(market.spot
        ? { category }
        : { execInst: isPostOnly ? 'Post' : isReducing ? 'ReduceOnly' : undefined }),
      ...this.refuseUnreadParameters('createOrder', rest),
    };
  }
}
