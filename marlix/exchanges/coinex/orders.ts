/*
 * Turns order calls into CoinEx v2 private requests and the answers back into orders. The request
 * bodies come from the inherited builders, while the code here picks the endpoint: its name is put
 * together from the market type and from whether the order has a trigger price, or is a fixed
 * position endpoint. Answers then pass through the parsers and a check that an order id came back.
 * Markets must be loaded before a symbol can be resolved.
 */
import { NotSupported } from '../../base/errors.ts';
import type {
  Dict,
  EditOrderRequest,
  Market,
  Num,
  Order,
  OrderRequest,
  OrderSide,
  OrderType,
} from '../../base/records.ts';
import { familyOf, kindOf } from './orderQueries.ts';
import { CoinexOrderRequests } from './orderRequests.ts';

/**
 * `editOrder` accepts a trigger price under any of these names and strips them all from the
 * parameters, so none is passed on a second time beside the trigger it has read.
 */
const triggerNames = ['stopPrice', 'triggerPrice', 'trigger_price'];

/** Places and changes orders. */
export class CoinexOrders extends CoinexOrderRequests {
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
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    const response = await this[this.endpointOfOrder(market, params)](request);
    return this.requireOrderId(this.parseOrder(this.recordOf(response.data), market));
  }

  /**
   * The order of the tests decides: a stop loss that is also reduce-only goes to the stop-loss
   * endpoint, as that test comes first. `as const` keeps the built name a literal type, so
   * indexing `this` with it stays type-checked.
   */
  private endpointOfOrder(market: Market, params: Dict) {
    const { trigger, stopLoss, takeProfit, isReduceOnly } = this.demandsOf(params);
    if (stopLoss) return 'v2PrivatePostFuturesSetPositionStopLoss';
    if (takeProfit) return 'v2PrivatePostFuturesSetPositionTakeProfit';
    if (isReduceOnly) return 'v2PrivatePostFuturesClosePosition';
    return `v2PrivatePost${familyOf(market.type)}${kindOf(trigger !== undefined)}` as const;
  }

  override async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createSpotOrderWithCost(symbol, 'buy', cost, params);
  }

  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOfBatch('createOrders', orders);
    // Parameters of the whole batch are not put in the request. They go through this check only,
    // so options for an order belong in that order's own `params`.
    this.refuseUnreadParameters('createOrders', params);
    if (params.margin) {
      throw new NotSupported(
        `${this.id} createOrders() reads the margin mode of a batch from marginMode only`,
      );
    }
    // Each order is checked before anything is sent, so one unsuitable order refuses the whole
    // batch.
    for (const order of orders) this.checkBatchOrder(market, order);
    const requests = orders.map(({ symbol, type, side, amount, price, params: own }) =>
      this.createOrderRequest(symbol, type, side, amount, price, own),
    );
    // One endpoint serves the whole batch, so the count must be 0 or all. With 3 orders, 0 or 3
    // triggers pass and 2 are refused.
    const triggerOrders = orders.filter((order) => this.demandsOf(order.params).trigger).length;
    if (triggerOrders > 0 && triggerOrders < orders.length) {
      throw new NotSupported(
        `${this.id} createOrders() does not support trigger and plain orders in one batch`,
      );
    }
    const endpoint = `v2PrivatePost${familyOf(market.type)}Batch${kindOf(triggerOrders > 0)}` as const;
    const response = await this[endpoint]({ market: market.id, orders: requests });
    const entries = this.safeRecords(response, 'data');
    return this.requireOrderIds(
      entries.map((entry): Order => {
        const order = this.parseBatchEntry(entry, market);
        // An accepted entry is reported as open whatever status the parser gave it; the others
        // keep their parsed status.
        return this.hasSuccessCode(entry) ? { ...order, status: 'open' } : order;
      }),
    );
  }

  private checkBatchOrder(market: Market, { type, params }: OrderRequest): void {
    const refusal = (what: string) => new NotSupported(`${this.id} createOrders() does not support ${what}`);
    if (type !== 'limit') throw refusal(`${type} orders, only limit orders are accepted`);
    // The demands refused below concern positions, which have endpoints of their own in
    // `endpointOfOrder`, so spot orders are done here.
    if (market.spot) return;
    const { stopLoss, takeProfit, isReduceOnly } = this.demandsOf(params);
    if (stopLoss || takeProfit) throw refusal('stopLossPrice or takeProfitPrice orders');
    if (isReduceOnly) throw refusal('reduceOnly orders');
  }

  override async closePosition(symbol: string, side?: OrderSide, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // `reduceOnly` is taken out because closing a position implies it; left in `rest`, it would
    // reach the check for unread parameters.
    const { clientOrderId, reduceOnly, ...rest } = params;
    const response = await this.v2PrivatePostFuturesClosePosition({
      market: market.id,
      market_type: 'FUTURES',
      type: 'market',
      client_id: clientOrderId,
      ...this.refuseUnreadParameters('closePosition', this.withoutMarketType(rest)),
    });
    return this.requireOrderId(this.parseOrder(this.recordOf(response.data), market), 'closePosition');
  }

  override async editOrder(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ) {
    const market = await this.requiredMarket('editOrder', symbol);
    const trigger = this.safeStringN(params, triggerNames);
    const rest = this.omit(params, triggerNames);
    const request = this.editOrderRequest('editOrder', id, market, { amount, price, trigger }, rest);
    // The trigger price alone selects the kind of endpoint. Without one, the id is sent to the
    // endpoint for plain orders.
    const endpoint = `v2PrivatePost${familyOf(market.type)}Modify${kindOf(trigger !== undefined)}` as const;
    const response = await this[endpoint](request);
    return this.requireOrderId(this.parseOrder(this.recordOf(response.data), market), 'editOrder');
  }

  override async editOrders(orders: EditOrderRequest[], params: Dict = {}) {
    await this.loadMarkets();
    const symbols = orders.map(({ symbol }) => symbol);
    // Requests, markets and answers are matched by index from here on, so the order of the list
    // must not change. The endpoint follows the first market, so the others must be of the same
    // type.
    const markets = this.marketsForSymbols(this.marketSymbols(symbols, undefined, false, true, true));
    const requests = orders.map(({ id, amount, price, params: own }, index) =>
      this.editOrderRequest('editOrders', id, markets[index]!, { amount, price }, own),
    );
    const response = await this[`v2PrivatePost${familyOf(markets[0]!.type)}BatchModifyOrder`]({
      orders: requests,
      ...this.refuseUnreadParameters('editOrders', params),
    });
    const edited = this.safeRecords(response, 'data').map((entry, index) =>
      this.parseBatchEntry(entry, markets[index], orders[index]?.id),
    );
    return this.requireOrderIds(edited, 'editOrders');
  }
}
