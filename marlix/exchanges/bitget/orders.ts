import { NotSupported } from '../../base/errors.ts';
import type { Dict, Num, Order, OrderRequest, OrderSide, OrderType, Str } from '../../base/records.ts';
import { BitgetOrderRequests } from './orderRequests.ts';

const placeMethods = {
  uta: 'privateUtaPostV3TradePlaceOrder',
  contract: 'privateMixPostV2MixOrderPlaceOrder',
  spot: 'privateSpotPostV2SpotTradePlaceOrder',
  isolated: 'privateMarginPostV2MarginIsolatedPlaceOrder',
  cross: 'privateMarginPostV2MarginCrossedPlaceOrder',
} as const;

const batchMethods = {
  uta: 'privateUtaPostV3TradePlaceBatch',
  contract: 'privateMixPostV2MixOrderBatchPlaceOrder',
  spot: 'privateSpotPostV2SpotTradeBatchOrders',
  isolated: 'privateMarginPostV2MarginIsolatedBatchPlaceOrder',
  cross: 'privateMarginPostV2MarginCrossedBatchPlaceOrder',
} as const;

/** Places and changes orders. */
export class BitgetOrders extends BitgetOrderRequests {
  /** Also reads `marginMode`, and `hedged` for an account that holds long and short positions at once. */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const route = this.routeOf('createOrder', market, params);
    const build = route.isUta ? 'createUtaOrderRequest' : 'createOrderRequest';
    const request = this[build](symbol, type, side, amount, price, params);
    const { isPlan, isExit } = this.kindOfOrder(params, 'callbackRatio');
    const mayLackId = route.isUta ? this.mayReplace(params) : request.reduceOnly === 'YES' && !isPlan;
    if (mayLackId) request.clientOid ??= this.uuid22();
    let response;
    if (isExit && route.isUta) response = await this.privateUtaPostV3TradePlaceStrategyOrder(request);
    else if (isExit) response = await this.privateMixPostV2MixOrderPlaceTpslOrder(request);
    else if (isPlan && market.spot) response = await this.privateSpotPostV2SpotTradePlacePlanOrder(request);
    else if (isPlan) response = await this.privateMixPostV2MixOrderPlacePlanOrder(request);
    else response = await this[placeMethods[this.placeOf(route, market.spot)]](request);
    this.throwFailedEntry(response);
    const order = this.parseOrder(this.firstOf(response), market);
    // One that takes the place of an older order gets its id later.
    if (order.clientOrderId && mayLackId) return order;
    return this.requireOrderId(order);
  }

  override async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createSpotOrderWithCost(symbol, 'buy', cost, params);
  }

  /**
   * Orders of one market that wait for no trigger. On the classic account they share their margin mode; on the unified
   * one they have no exits, `reduceOnly` only with `hedged`, and contracts no isolated margin.
   */
  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOfBatch('createOrders', orders);
    this.refuseUnreadParameters('createOrders', params);
    const sharedMode = this.safeString(params, 'defaultMarginMode');
    const entries = orders.map((order) => ({
      ...order,
      params: { marginMode: sharedMode, ...order.params },
    }));
    const [isUta] = this.handleOptionAndParams(params, 'createOrders', 'uta', false);
    if (isUta && market.contract) this.refuseIsolatedBatch(entries);
    const marginMode =
      this.marginModeOfBatch('createOrders', entries) ?? this.handleMarginModeAndParams('createOrder')[0];
    const route = this.routeOf('createOrders', market, { ...params, marginMode });
    const ownNames = new Set<Str>();
    const requests = entries.map(({ type, side, amount, price, params: own }) => {
      const [triggers] = this.handleTriggers(own, 'callbackRatio');
      const { stopLoss, takeProfit }: Dict = own;
      // The unified account takes these in a batch, but does not carry them out.
      const lost = route.isUta && { stopLoss, takeProfit, reduceOnly: this.mayReplace(own) };
      this.refuseUnreadParameters('createOrders', { ...triggers, ...lost });
      if (route.isUta) {
        const request = this.createUtaOrderRequest(market.symbol, type, side, amount, price, own);
        return this.omit(request, 'marginMode');
      }
      const terms = { ...own, marginMode };
      const request = this.createOrderRequest(market.symbol, type, side, amount, price, terms);
      if (request.clientOid !== undefined) return request;
      // By this, the answer tells which order was refused.
      const clientOid = this.uuid22();
      ownNames.add(clientOid);
      return { ...request, clientOid };
    });
    const ofContracts = !market.spot && {
      marginMode: marginMode === 'isolated' ? 'isolated' : 'crossed',
      marginCoin: market.settleId,
      productType: route.productType,
    };
    const method = batchMethods[this.placeOf(route, market.spot)];
    const response = await this[method](
      route.isUta ? requests : { symbol: market.id, orderList: requests, ...ofContracts },
    );
    const results = this.parseResults(response, market);
    const mayLackId = (name: Str, { errorMsg, errorCode }: Dict) =>
      !(errorMsg || errorCode) &&
      requests.some(({ clientOid, reduceOnly }) => clientOid === name && reduceOnly === 'YES');
    // A failure that leaves the outcome open repeats the name, too: one that nobody else knows is no proof.
    this.requireOrderIds(
      results.filter(
        ({ id, status, clientOrderId, info }) =>
          id || status || !ownNames.has(clientOrderId) || mayLackId(clientOrderId, info),
      ),
    );
    return route.isUta ? results : this.inOrderOf(requests, results);
  }

  /** A batch of the unified account has no field for the margin mode: its contract orders have cross margin. */
  private refuseIsolatedBatch(orders: OrderRequest[]): void {
    const isIsolated = ({ params }: OrderRequest) =>
      ['createOrder', 'createOrders'].some(
        (name) => this.handleMarginModeAndParams(name, params)[0] === 'isolated',
      );
    if (!orders.some(isIsolated)) return;
    throw new NotSupported(
      `${this.id} createOrders() does not support isolated margin on contracts of the unified account, use createOrder()`,
    );
  }

  /** The classic account lists refused orders apart. */
  private inOrderOf(requests: Dict[], results: Order[]): Order[] {
    const left = [...results];
    const named = requests.map(({ clientOid }) => {
      const place = left.findIndex(({ clientOrderId }) => clientOrderId === clientOid);
      return place < 0 ? undefined : left.splice(place, 1)[0];
    });
    // Those that name none of the requests take the places that are free.
    return [...named.flatMap((order) => order ?? left.shift() ?? []), ...left];
  }

  async createUtaOrders(orders: OrderRequest[], params: Dict = {}) {
    return this.createOrders(orders, { ...params, uta: true });
  }

  /**
   * An order that waits is changed with the same parameter that it was placed with; so is one on spot margin of the
   * unified account, with `marginMode`.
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
    await this.loadMarkets();
    const market = this.market(symbol);
    const { isUta } = this.routeOf('editOrder', market, params);
    const request = this.editOrderRequest(id, symbol, type, side, amount, price, params);
    const { isPlan, isExit } = this.kindOfOrder(params, 'newCallbackRatio');
    let response;
    if (isUta && isExit) response = await this.privateUtaPostV3TradeModifyStrategyOrder(request);
    else if (isUta) response = await this.privateUtaPostV3TradeModifyOrder(request);
    else if (market.spot && isPlan) response = await this.privateSpotPostV2SpotTradeModifyPlanOrder(request);
    else if (market.spot) response = await this.privateSpotPostV2SpotTradeCancelReplaceOrder(request);
    else if (isPlan) response = await this.privateMixPostV2MixOrderModifyPlanOrder(request);
    else if (isExit) response = await this.privateMixPostV2MixOrderModifyTpslOrder(request);
    else response = await this.privateMixPostV2MixOrderModifyOrder(request);
    this.throwFailedEntry(response);
    const order = this.requireOrderId(this.parseOrder(this.firstOf(response), market), 'editOrder');
    const { newSize, newPrice, newClientOid } = request;
    if (newClientOid === undefined || (newSize ?? newPrice) === undefined) return order;
    // This has cancelled the order that the answer names. The new one has no id yet.
    return { ...order, id: undefined!, clientOrderId: newClientOid };
  }

  /** A plan waits for a price or trails it; an exit is the stop loss or take profit of a position. */
  private kindOfOrder(params: Dict, ratioKey: string) {
    const [{ triggerPrice, trailingPercent, stopLossPrice, takeProfitPrice }] = this.handleTriggers(
      params,
      ratioKey,
    );
    return {
      isPlan: Boolean(triggerPrice ?? trailingPercent),
      isExit: Boolean(stopLossPrice ?? takeProfitPrice),
    };
  }
}
