import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import type { Dict, Market, Num, Order, OrderSide, OrderType, Str } from '../../base/records.ts';
import { XtOrderRequests } from './orderRequests.ts';

const creations = { plain: 'OrderCreate', plan: 'EntrustCreatePlan', profit: 'EntrustCreateProfit' } as const;

/** The state of a stop that has placed its order. */
export const TRIGGERED = 'TRIGGERED';

const orderStatuses = {
  NEW: 'open',
  PARTIALLY_FILLED: 'open',
  UNFINISHED: 'open',
  NOT_TRIGGERED: 'open',
  TRIGGERING: 'open',
  FILLED: 'closed',
  [TRIGGERED]: 'closed',
  CANCELED: 'canceled',
  PARTIALLY_CANCELED: 'canceled',
  USER_REVOCATION: 'canceled',
  REJECTED: 'rejected',
  PLATFORM_REVOCATION: 'rejected',
  EXPIRED: 'expired',
  HISTORY: 'expired',
};

/** Places and changes orders, and reads what the exchange tells of them. */
export class XtOrders extends XtOrderRequests {
  /**
   * `amount` is in the base currency, or in contracts. A spot market buy needs a `price` or the parameter `cost`.
   *
   * Further parameters: `clientOrderId`, `timeInForce`; on spot `marginMode`; on contracts `reduceOnly`, and one of
   * `triggerPrice`, `stopLossPrice` and `takeProfitPrice`, of which the last two close a position. With a price as
   * `stopLoss` or `takeProfit`, the order is no entry but that exit of the position which such an order would open or
   * reduce; its `price` is not sent.
   */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.loadMarkets();
    const market = this.market(symbol);
    return market.spot
      ? this.createSpotOrder(market.symbol, type, side, amount, price, params)
      : this.createContractOrder(market.symbol, type, side, amount, price, params);
  }

  override async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createSpotOrderWithCost(symbol, 'buy', cost, params);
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
    const market = this.market(symbol);
    if (!market.spot) throw new NotSupported(`${this.id} createSpotOrder() supports spot orders only`);
    const request = this.createSpotOrderRequest(market, type, side, amount, price, params);
    const response = await this.privateSpotPostOrder(request);
    return this.requireOrderId(this.parseOrder(this.recordOf(this.resultOf(response)), market));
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
    const market = this.market(symbol);
    const [family] = this.contractFamilyOf('createContractOrder', market, {});
    const [kind, request] = this.createContractOrderRequest(market, type, side, amount, price, params);
    const response = this.recordOf(
      await this[`private${family}PostFutureTradeV1${creations[kind]}`](request),
    );
    const order = this.parseOrder(response, market);
    return response.result === true ? order : this.requireOrderId(order);
  }

  /**
   * `amount` is required; `type` and `side` stay as they are. With a price as the parameter `stopLoss` or `takeProfit`,
   * the id is that of such an exit, and only that price changes.
   */
  override async editOrder(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    if (!this.valueIsDefined(amount))
      throw new ArgumentsRequired(`${this.id} editOrder() requires an amount argument`);
    if (!id) throw new ArgumentsRequired(`${this.id} editOrder() requires an id argument`);
    await this.loadMarkets();
    const market = this.market(symbol);
    const [exit, rest] = this.takeExit('editOrder', market, params);
    const others = this.refuseUnreadParameters('editOrder', rest);
    const change = () => ({
      orderId: id,
      price: this.priceToPrecision(symbol, price),
      [market.spot ? 'quantity' : 'origQty']: this.amountToPrecision(symbol, amount),
    });
    if (market.spot) {
      if (exit) throw new NotSupported(`${this.id} editOrder() supports exits on contract markets only`);
      const response = await this.privateSpotPutOrderOrderId({ ...change(), ...others });
      return this.parseChangedOrder('editOrder', response, true, id, market);
    }
    const [family, query] = this.contractFamilyOf('editOrder', market, others);
    const response = exit
      ? await this[`private${family}PostFutureTradeV1EntrustUpdateProfitStop`]({
          profitId: id,
          ...exit,
          ...query,
        })
      : await this[`private${family}PostFutureTradeV1OrderUpdate`]({ ...change(), ...query });
    return this.parseChangedOrder('editOrder', response, false, id, market);
  }

  /** The answer to an edit or a cancel. Its `result` is a record on spot, and no more than an id on contracts. */
  protected parseChangedOrder(
    methodName: string,
    response: Dict,
    isSpot: boolean,
    id: string,
    market?: Market,
  ): Order {
    const order = this.parseOrder(
      this.recordOf(isSpot ? this.safeDict(response, 'result') : response),
      market,
    );
    this.requireOrderProof(order.id || this.isConfirmed(response), methodName);
    return { ...order, id: order.id ?? id };
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    const isContract = market?.contract ?? (raw.result !== undefined || raw.positionSide !== undefined);
    const own = this.marketOfKind(this.safeString(raw, 'symbol'), isContract ? 'contract' : 'spot', market);
    // In place of an id, `result` may only say yes or no.
    const idKeys = ['orderId', 'result', 'cancelId', 'entrustId', 'profitId'].filter(
      (key) => typeof raw[key] !== 'boolean',
    );
    const updated = this.safeInteger(raw, 'updatedTime');
    const feeCost = this.safeText(raw, 'fee');
    const filled = this.safeString(raw, 'executedQty');
    const state = this.safeString(raw, 'state');
    const order = this.safeOrder(
      {
        id: this.safeStringN(raw, idKeys),
        clientOrderId: this.safeString2(raw, 'clientOrderId', 'clientModifyId'),
        timestamp: this.safeInteger2(raw, 'time', 'createdTime'),
        lastTradeTimestamp: updated,
        lastUpdateTimestamp: updated,
        status: this.parseOrderStatus(state),
        symbol: own.symbol,
        type: this.safeStringLower2(raw, 'type', 'orderType'),
        timeInForce: this.safeText(raw, 'timeInForce'),
        side: this.safeStringLower2(raw, 'side', 'orderSide'),
        price: this.safeString(raw, 'price'),
        triggerPrice: this.safeNumber(raw, 'stopPrice'),
        stopLoss: this.safeNumber(raw, 'triggerStopPrice'),
        takeProfit: this.safeNumber(raw, 'triggerProfitPrice'),
        average: this.safeString(raw, 'avgPrice'),
        amount: this.safeString(raw, 'origQty'),
        filled,
        remaining: this.safeString(raw, 'leavingQty'),
        fee: feeCost && {
          cost: feeCost,
          currency: this.safeCurrencyCode(this.safeString(raw, 'feeCurrency')),
        },
        info: raw,
      },
      own,
    );
    return state === TRIGGERED ? this.withoutFill(order, filled) : order;
  }

  parseOrderStatus(state: Str): Str {
    return this.translate(orderStatuses, state);
  }
}
