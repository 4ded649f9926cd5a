/*
 * Sends order requests over the trade connection and returns the orders parsed from the answers.
 * Each public method loads the markets, builds its request and passes it to askTrade, which logs
 * in, sends it and waits for the answer with the same id. The result then goes through
 * requireOrderId under the name of the calling method.
 */
import type { Dict, Num, Order, OrderSide, OrderType, Str } from '../../base/records.ts';
import { BybitStreamAccount } from './account.ts';

/** Places, changes and cancels orders over a connection of their own. */
export class BybitStreamOrders extends BybitStreamAccount {
  override async createOrderWs(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    this.refusePositionExits('createOrderWs', params);
    const request = this.createOrderRequest(symbol, type, side, amount, price, params, true);
    return this.requireOrderId(await this.askTrade('order.create', request, symbol), 'createOrderWs');
  }

  override async editOrderWs(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const request = this.editOrderRequest(id, symbol, type, side, amount, price, params);
    return this.requireOrderId(await this.askTrade('order.amend', request, symbol), 'editOrderWs');
  }

  override async cancelOrderWs(id: string, symbol?: Str, params: Dict = {}) {
    // The symbol is optional in the signature but needed here, so its absence is reported before
    // the markets are loaded.
    this.checkRequiredArgument('cancelOrderWs', symbol, 'symbol');
    await this.loadMarkets();
    const order = await this.cancelInAnyList(id, symbol, params, (request) => {
      // The filter 'Order' is left out of the message; any other value is sent along.
      const isPlain = request.orderFilter === 'Order';
      return this.askTrade('order.cancel', this.omit(request, isPlain ? 'orderFilter' : []), symbol);
    });
    return this.requireOrderId(order, 'cancelOrderWs');
  }

  /**
   * The login must be finished on this same address before the order is sent. handleAnswer
   * completes the wait by the id in `reqId`, and handleErrorMessage makes it fail if the order is
   * refused.
   */
  private async askTrade(op: string, request: Dict, symbol: string): Promise<Order> {
    const url = this.urls.api.ws.private.trade;
    await this.authenticate(url);
    // The message is built in a callback because it needs the id assigned to the request.
    const answer = await this.ask(url, (id) => ({
      op,
      reqId: String(id),
      args: [request],
      header: {
        'X-BAPI-TIMESTAMP': String(this.milliseconds()),
        'X-BAPI-RECV-WINDOW': String(this.options.recvWindow),
      },
    }));
    return this.parseOrder(this.safeDict(answer, 'data', {}), this.market(symbol));
  }
}
