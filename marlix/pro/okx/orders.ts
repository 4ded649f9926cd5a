/*
 * Builds order requests for OKX, sends them over the logged-in private connection and turns the
 * replies into orders. Calls about a single order go through askAboutOrder, which lifts the
 * deadline out of the request, and the cancelling ones first pass marketOfCancel, which refuses
 * what they cannot take. All of them end in askPrivately, which logs in before it sends. Replies
 * are checked for order ids, apart from that of the mass cancel, whose data is returned as it
 * came.
 */
import { BadRequest, NotSupported } from '../../base/errors.ts';
import type { Dict, Market, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { modeParameters } from '../../exchanges/okx/orderRequests.ts';
import { OkxStreamAccount } from './account.ts';

const MOST_CANCELS = 20;

/** Places, changes and cancels orders over the private connection; algo orders go over REST only. */
export class OkxStreamOrders extends OkxStreamAccount {
  override async createOrderWs(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const [op, rest] = this.handleOptionAndParams(params, 'createOrderWs', 'op', 'batch-orders');
    const request = this.createOrderRequest(symbol, type, side, amount, price, rest);
    const refusal = `${this.id} createOrderWs() does not support algo trading. this.options["createOrderWs"]["op"] must be either order or`;
    // The type is tested twice, as built and as passed, because the ordType of the finished
    // request need not be the type that the caller gave.
    if (this.isAlgoType(request.ordType) || this.isAlgoType(type))
      throw new BadRequest(`${refusal} batch-order`);
    if (op !== 'order' && op !== 'batch-orders') {
      throw new BadRequest(`${refusal} privatePostTradeOrder or privatePostTradeOrderAlgo`);
    }
    return this.askAboutOrder('createOrderWs', op, this.market(symbol), request);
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
    const [op, rest] = this.handleOptionAndParams(params, 'editOrderWs', 'op', 'amend-order');
    const request = this.editOrderRequest(id, symbol, type, side, amount, price, rest);
    // The request goes inside `args`, while these leftovers land beside `op` in the frame itself,
    // so the mode parameters are taken out of them.
    const others = this.omit(rest, modeParameters);
    return this.askAboutOrder('editOrderWs', op, this.market(symbol), request, others);
  }

  override async cancelOrderWs(id: string, symbol?: Str, params: Dict = {}) {
    const market = await this.marketOfCancel('cancelOrderWs', symbol, params);
    const clOrdId = this.textOf(params, 'clOrdId', 'clientOrderId');
    // A client order id takes the place of `id`: id "1" with clientOrderId "a" sends clOrdId "a"
    // and no ordId. Both spellings are then dropped from the other parameters, or the unified name
    // would be sent along.
    const request = {
      ...(clOrdId === undefined ? { ordId: id } : { clOrdId }),
      ...this.omit(params, 'clOrdId', 'clientOrderId'),
    };
    return this.askAboutOrder('cancelOrderWs', 'cancel-order', market, request);
  }

  /** Gives all the orders; those that could not be cancelled are "rejected". */
  override async cancelOrdersWs(ids: string[], symbol?: Str, params: Dict = {}) {
    // Twenty ids pass; 21 are refused as a whole, before anything is sent.
    if (ids.length > MOST_CANCELS) {
      throw new BadRequest(`${this.id} cancelOrdersWs() accepts up to ${MOST_CANCELS} ids at a time`);
    }
    const market = await this.marketOfCancel('cancelOrdersWs', symbol, params);
    if (this.safeValueN(params, ['clOrdId', 'clientOrderId', 'clientOrderIds']) !== undefined) {
      throw new NotSupported(`${this.id} cancelOrdersWs() does not support client order ids`);
    }
    const requests = ids.map((ordId) => inMarket(market, { ordId }));
    const reply = await this.askPrivately('batch-cancel-orders', requests, params);
    return this.requireOrderIds(this.parseOrders(this.dataOf(reply), market), 'cancelOrdersWs');
  }

  /** Only for options, and for market makers; gives the exchange's answer as it is. */
  override async cancelAllOrdersWs(symbol?: Str, params: Dict = {}): Promise<Dict[]> {
    const market = await this.marketOfCancel('cancelAllOrdersWs', symbol, params);
    if (!market.option) {
      throw new BadRequest(
        `${this.id} cancelAllOrdersWs is only applicable to Option in Portfolio Margin mode, and MMP privilege is required.`,
      );
    }
    if (this.textOf(params, 'instFamily') === undefined) {
      throw new NotSupported(
        `${this.id} cancelAllOrdersWs() cancels the orders of a whole family of options, which the parameter instFamily has to name`,
      );
    }
    const request = { instType: 'OPTION', ...params };
    return this.dataOf(await this.askPrivately('mass-cancel', [request]));
  }

  private async marketOfCancel(methodName: string, symbol: Str, params: Dict): Promise<Market> {
    // These refusals come before the markets are loaded, so a call that cannot work fails early.
    if (!symbol) throw new BadRequest(`${this.id} ${methodName}() requires a symbol argument`);
    const [isTrigger] = this.handleTriggerAndParams(params);
    if (isTrigger || params.trailing || params.algoId) {
      throw new NotSupported(`${this.id} ${methodName}() does not support algo orders`);
    }
    await this.loadMarkets();
    return this.market(symbol);
  }

  private async askAboutOrder(methodName: string, op: string, market: Market, request: Dict, params?: Dict) {
    // The deadline belongs beside `op` and not among the terms of the order, so it moves from the
    // one to the other; without a deadline nothing is added.
    const [expTime, terms] = this.takeDeadline(request);
    const others = { ...params, ...(expTime && { expTime }) };
    const reply = await this.askPrivately(op, [inMarket(market, terms)], others);
    return this.requireOrderId(this.parseOrder(this.firstOf(reply), market), methodName);
  }

  private async askPrivately(op: string, args: Dict[], params: Dict = {}): Promise<Dict> {
    await this.authenticate();
    // The id comes last, so that a parameter named `id` cannot replace the one made for this
    // request.
    return this.ask(this.getUrl('private', 'private'), (id) => ({ op, args, ...params, id }));
  }
}

/** A request names its market by its number, where it has one. */
function inMarket({ id, instIdCode }: Market, { instId = id, ...request }: Dict): Dict {
  // The instId is split off from the request, so a market with an instIdCode sends the code alone:
  // code 7 with { instId: "BTC-USDT", ordId: "1" } gives { instIdCode: 7, ordId: "1" }. Without a
  // code, the request's own instId goes before the id of the market.
  return { ...(instIdCode === undefined ? { instId } : { instIdCode }), ...request };
}
