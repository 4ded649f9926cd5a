import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  Market,
  Num,
  Order,
  OrderRequest,
  OrderSide,
  OrderType,
  Str,
} from '../../base/records.ts';
import { BitfinexOrderRequests, orderFlags } from './orderRequests.ts';

const orderStatuses = {
  ACTIVE: 'open',
  PARTIALLY: 'open',
  EXECUTED: 'closed',
  'FORCED EXECUTED': 'closed',
  CANCELED: 'canceled',
  INSUFFICIENT: 'canceled',
  'POSTONLY CANCELED': 'canceled',
  RSN_DUST: 'rejected',
  RSN_PAUSE: 'rejected',
  RSN_BOOK_SLIP: 'canceled',
  RSN_POS_REDUCE_INCR: 'canceled',
  RSN_POS_REDUCE_FLIP: 'canceled',
  RSN_POS_NOTFOUND: 'canceled',
  'IOC CANCELED': 'canceled',
  'FILLORKILL CANCELED': 'canceled',
};

/** The size of a fill behind its price, as in "PARTIALLY FILLED @ 29000.0(-0.05)". */
const fillInStatus = /\([+-]?([\d.]+(?:e[+-]?\d+)?)\)/i;

const withoutWallet = (type: Str) => type?.replace(/^EXCHANGE /, '');

/** Places and changes orders, and reads what the exchange tells of them. */
export class BitfinexOrders extends BitfinexOrderRequests {
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.loadMarkets();
    const response = await this.privatePostAuthWOrderSubmit(
      this.createOrderRequest(symbol, type, side, amount, price, params),
    );
    const result = this.safeList(this.confirmedData('createOrder', response), 0);
    return this.requireOrderId(this.parseOrder({ result }, this.market(symbol)));
  }

  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    await this.loadMarkets();
    this.refuseUnreadParameters('createOrders', params);
    const requests = orders.map(({ symbol, type, side, amount, price, params: own }) =>
      this.createOrderRequest(symbol, type, side, amount, price, own),
    );
    const response = await this.privatePostAuthWOrderMulti({
      ops: requests.map((request) => ['on', request]),
    });
    // Each entry is answered by an envelope of its own.
    const results = this.rowsOf(this.confirmedData('createOrders', response)).map((envelope, index) => {
      const market = this.marketOrNull(orders[index]?.symbol);
      if (this.isSuccess(envelope)) return this.parseOrder({ result: this.safeList(envelope[4], 0) }, market);
      const order = this.rejectedOrder(envelope, market, undefined, this.safeString(requests[index], 'cid'));
      return { ...order, status: this.statusOfRefusal({ code: envelope[5], message: envelope[7] }) };
    });
    return this.requireOrderIds(results);
  }

  /** An `amount` needs its `side`. The parameter `leverage` changes that of an order for a swap. */
  override async editOrder(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = this.editOrderRequest(id, symbol, type, side, amount, price, params);
    // Of a stop order, the price is the trigger: a new limit alone would move it.
    const { cid = params.clientOrderId, price_aux_limit: ownLimit } = params;
    if (type !== 'market' && this.valueIsDefined(price) && !this.valueIsDefined(ownLimit)) {
      const terms = { ...params, clientOrderId: cid };
      await this.requirePlainOrder('editOrder', { id, symbol, type, params: terms });
    }
    const response = await this.privatePostAuthWOrderUpdate(request);
    return this.requireOrderId(
      this.parseOrder({ result: this.confirmedData('editOrder', response) }, market),
      'editOrder',
    );
  }

  /** The data of an envelope that reports success. */
  protected confirmedData(methodName: string, envelope: unknown): any[] {
    this.checkEnvelope(envelope);
    this.requireOrderProof(this.isSuccess(envelope), methodName);
    return this.safeList(envelope, 4, []);
  }

  /** The fills and the former status may follow: "IOC CANCELED was: PARTIALLY FILLED @ 100(1)". */
  parseOrderStatus(text: Str): Str {
    const status = text?.split(/ @ | was:/)[0];
    return status && this.safeString2(orderStatuses, status.split(' ')[0]!, status, status);
  }

  /** An order that is no longer active may be told with its last status: the rest of it is cancelled. */
  protected endedOrder(order: Order): Order {
    return order.status === 'open' ? { ...order, status: 'canceled' } : order;
  }

  parseOrderFlags(flags: Str): string[] | undefined {
    const names = Object.entries(orderFlags).flatMap(([name, bit]) => (Number(flags) & bit ? name : []));
    return names.length > 0 ? names : undefined;
  }

  parseTimeInForce(type: Str): string {
    const word = withoutWallet(type);
    return word === 'IOC' || word === 'FOK' ? word : 'GTC';
  }

  /** The original amount is that from before the change, and of several fills the status may name a single one. */
  private changedAmount(original: Str, remaining: Str, status: Str): Str {
    const filled = status?.match(fillInStatus)?.[1] ?? '0';
    return Precise.stringMax(original, Precise.stringAdd(remaining, filled)) ?? original;
  }

  /** Takes the row under `result`. */
  override parseOrder(raw: Dict, market?: Market): Order {
    const row = this.safeList(raw, 'result', []);
    const own = this.safeNamedMarket(this.safeText(row, 3), market);
    const type = this.safeString(row, 8);
    const [side, placed] = this.sideAndSize(this.safeString(row, 7));
    const [, remaining] = this.sideAndSize(this.safeString(row, 6));
    const status = this.safeString(row, 13);
    const isChanged = this.safeText(row, 9) !== undefined;
    const amount = isChanged ? this.changedAmount(placed, remaining, status) : placed;
    const price = this.safeString(row, 16);
    const average = this.safeString(row, 17);
    const isStopLimit = withoutWallet(type) === 'STOP LIMIT';
    const isStop = isStopLimit || withoutWallet(type) === 'STOP';
    const stopLimit = isStopLimit ? this.safeString(row, 19) : undefined;
    return this.safeOrder(
      {
        id: this.safeString(row, 0),
        clientOrderId: this.safeString(row, 2),
        symbol: own.symbol,
        timestamp: this.safeInteger2(row, 4, 5),
        type: this.parseOrderType(type),
        timeInForce: this.parseTimeInForce(type),
        postOnly: this.parseOrderFlags(this.safeString(row, 12))?.includes('postOnly') ?? false,
        side,
        price: isStop ? stopLimit : price,
        triggerPrice: isStop ? price : undefined,
        average,
        // Without a fill, what is left is all of it: the amount may have been changed.
        amount: Number(average) === 0 ? remaining : amount,
        remaining,
        status: this.parseOrderStatus(status),
        info: row,
      },
      own,
    );
  }
}
