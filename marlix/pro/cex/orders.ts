/*
 * Handles limit orders through private socket requests: create, replace, cancel one or many, find
 * one, list the open ones. Argument checks come first where a method has them, then the markets
 * are loaded, and only then does `askPrivately` log in and send the event with its data. The
 * answer is parsed with inherited helpers, and the calls that change orders pass the result
 * through an id check as well. The class itself keeps no state.
 */
import { ArgumentsRequired, BadRequest, NotSupported } from '../../base/errors.ts';
import type { Dict, Int, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { CexStreamAccount } from './account.ts';
import { pairOf } from './core.ts';

/** Places, replaces, cancels and finds orders over the socket, which knows limit orders only. */
export class CexStreamOrders extends CexStreamAccount {
  override async createOrderWs(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    // The check gives back the parameters to merge into the request, and runs before anything is
    // loaded or sent.
    const query = this.checkLimitOrder('createOrderWs', type, params);
    if (!this.valueIsDefined(price))
      throw new BadRequest(`${this.id} createOrderWs requires a price argument`);
    this.checkRequiredArgument('createOrderWs', amount, 'amount');
    await this.loadMarkets();
    const market = this.market(symbol);
    // The field `type` carries the side, not the order type: a limit buy of 0.1 at 50000 goes out
    // with type "buy", amount 0.1 and price 50000.
    const request = { pair: pairOf(market), amount, price, type: side, ...query };
    const response = await this.askPrivately('place-order', request);
    return this.requireOrderId(this.parseOrder(this.recordOf(response), market), 'createOrderWs');
  }

  /** Cancels the order and places another, so side, amount and price are all needed. */
  override async editOrderWs(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ) {
    const query = this.checkLimitOrder('editOrderWs', type, params);
    // An empty id is turned into undefined so that it counts as missing. The entries are checked
    // in the order written, so with several missing the amount is reported before the price.
    for (const [name, value] of Object.entries({ amount, price, side, id: id || undefined })) {
      this.checkRequiredArgument('editOrder', value, name);
    }
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { pair: pairOf(market), type: side, amount, price, order_id: id, ...query };
    const response = await this.askPrivately('cancel-replace-order', request);
    return this.requireOrderId(this.parseOrder(this.recordOf(response), market), 'editOrderWs');
  }

  /** No request carries the type or any further term. Gives the parameters to send. */
  private checkLimitOrder(methodName: string, type: OrderType, params: Dict): Dict {
    if (type === 'limit') return this.refuseUnreadParameters(methodName, params);
    throw new NotSupported(`${this.id} ${methodName}() supports limit orders only`);
  }

  override async cancelOrderWs(id: string, symbol?: Str, params: Dict = {}) {
    await this.loadMarkets();
    // The order is cancelled by its id alone. The symbol is optional and only helps to parse the
    // answer.
    const market = this.marketOrNull(symbol);
    const response = await this.askPrivately('cancel-order', { order_id: id, ...params });
    return this.requireOrderId(this.parseOrder(this.recordOf(response), market), 'cancelOrderWs');
  }

  override async cancelOrdersWs(ids: string[], symbol?: Str, params: Dict = {}) {
    // The request lists bare ids and has no field for a pair, so a symbol is refused instead of
    // being silently ignored.
    if (symbol) throw new BadRequest(`${this.id} cancelOrderWs does not allow filtering by symbol`);
    await this.loadMarkets();
    const response = await this.askPrivately('mass-cancel-place-orders', { 'cancel-orders': ids, ...params });
    return this.requireOrderIds(
      this.parseOrders(this.safeRecords(response, 'cancel-orders')),
      'cancelOrdersWs',
    );
  }

  override async fetchOrderWs(id: string, symbol?: Str, params: Dict = {}) {
    this.checkRequiredArgument('fetchOrderWs', id || undefined, 'id');
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const response = await this.askPrivately('get-order', { order_id: this.numberToString(id), ...params });
    return this.parseFoundOrder(response, market);
  }

  override async fetchOpenOrdersWs(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The request names exactly one pair, so there is no way to ask for all markets.
    if (!symbol) throw new ArgumentsRequired(`${this.id} fetchOpenOrdersWs requires a symbol.`);
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.askPrivately('open-orders', { pair: pairOf(market), ...params });
    // `since` and `limit` are not part of the request; they are only handed to the parser of the
    // answer.
    return this.parseOrders(response, market, since, limit, params);
  }

  /**
   * The login is awaited before every request, so callers need not log in themselves. If it fails,
   * nothing is sent.
   */
  private async askPrivately(e: string, data: Dict) {
    await this.authenticate();
    return this.askFor({ e, data });
  }
}
