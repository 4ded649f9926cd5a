/*
 * Checks the arguments of an order and shapes them into the request body for the spot, stop or
 * margin endpoint, without sending anything. The three create methods share orderTerms, which
 * validates amount, price and client id and returns the common fields apart from the remaining
 * parameters. Each method then adds its own type and trigger fields and spreads the remaining
 * parameters last, so these win over a built field of the same name. Markets must be loaded
 * before, since symbols are looked up here.
 */
import { ArgumentsRequired, BadRequest, InvalidOrder, NotSupported } from '../../base/errors.ts';
import type { Dict, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { ExmoMarketData } from './marketData.ts';

/**
 * The same list serves for reading and for leaving out, so a name added here is understood as a
 * trigger price and also kept from being sent under its own name.
 */
const triggerNames = ['triggerPrice', 'stopPrice', 'stop_price'];
const clientIdNames = ['client_id', 'clientOrderId'];

/** Margin orders have their side in their type. */
const typeWithSide = /^(?:(?:limit|market|stop|stop_limit|trailing_stop|stop_market)_)?(buy|sell)$/;

/** Builds the requests of spot, stop and margin orders, which each have an endpoint of their own. */
export class ExmoOrderRequests extends ExmoMarketData {
  createSpotOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    if (type !== 'limit' && type !== 'market') {
      throw new NotSupported(`${this.id} createOrder() does not support ${type} orders for spot`);
    }
    const isMarket = type === 'market';
    // timeInForce and exec_type are taken out here so that they do not travel on in `rest`; they
    // come back merged as exec_type below.
    const [isPostOnly, { timeInForce, exec_type, ...rest }] = this.handlePostOnly(
      isMarket,
      params.exec_type === 'post_only',
      params,
    );
    // Only market orders take a cost. On a limit order it stays among the parameters that
    // orderTerms checks.
    const [cost, others] = isMarket ? this.handleParamString(rest, 'cost') : [undefined, rest];
    const [terms, query] = this.orderTerms(symbol, type, amount, price, others, cost);
    // A market buy with a cost becomes "market_buy_total", without one "market_buy", while a limit
    // buy is just "buy". A missing price is sent as 0. An explicit exec_type goes before
    // post-only, and that before timeInForce.
    return {
      ...terms,
      price: terms.price ?? 0,
      type: isMarket ? `market_${side}${cost ? '_total' : ''}` : side,
      exec_type: exec_type ?? (isPostOnly ? 'post_only' : timeInForce || undefined),
      ...query,
    };
  }

  createStopOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    if (type !== 'market') {
      throw new BadRequest(
        `${this.id} createOrder () cannot create stop limit orders for spot, only stop market`,
      );
    }
    const [terms, query] = this.orderTerms(symbol, type, amount, price, params);
    // The trigger is read from `params`, because orderTerms has already removed its names from
    // `query`.
    return { ...terms, type: side, trigger_price: this.triggerPriceOf(symbol, params), ...query };
  }

  createMarginOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const [terms, query] = this.orderTerms(symbol, type, amount, price, params);
    if (this.safeText(query, 'leverage') === undefined) {
      throw new ArgumentsRequired(
        `${this.id} createOrder requires an extra param params["leverage"] for margin orders`,
      );
    }
    // Catches a side that contradicts the type, such as buying with "stop_sell". A plain "limit"
    // comes back from parseSide unchanged, equals neither side and passes.
    if (this.parseSide(type) === (side === 'buy' ? 'sell' : 'buy')) {
      throw new InvalidOrder(`${this.id} createOrder() cannot ${side} with a ${type} order`);
    }
    const trigger = this.triggerPriceOf(symbol, params);
    // With a trigger, a limit sell becomes "stop_limit_sell" and a market sell "stop_sell";
    // without one they are "limit_sell" and "market_sell".
    const ownTypes = trigger
      ? { limit: `stop_limit_${side}`, market: `stop_${side}` }
      : { limit: `limit_${side}`, market: `market_${side}` };
    return { ...terms, stop_price: trigger, type: this.translate(ownTypes, type), ...query };
  }

  editOrderRequest(id: string, symbol: string, amount?: Num, price?: Num, params: Dict = {}): Dict {
    // An empty id is turned into undefined so that it counts as missing.
    this.checkRequiredArgument('editOrder', id || undefined, 'id');
    return {
      order_id: id,
      quantity: amount,
      price: this.priceToPrecision(symbol, price),
      stop_price: this.triggerPriceOf(symbol, params),
      ...this.refuseUnreadParameters('editOrder', this.omit(params, triggerNames)),
    };
  }

  protected triggerPriceOf(symbol: string, params: Dict): Str {
    return this.priceToPrecision(symbol, this.safeStringN(params, triggerNames));
  }

  /** What every order has, and the parameters that are left to send. A cost takes the place of the quantity. */
  private orderTerms(
    symbol: string,
    type: OrderType,
    amount: Num,
    price: Num,
    params: Dict,
    cost?: Str,
  ): [terms: Dict, params: Dict] {
    const market = this.market(symbol);
    // Names that this class reads itself are left out first, so the check for unread parameters
    // does not stumble over them.
    const query = this.refuseUnreadParameters('createOrder', this.omit(params, triggerNames, clientIdNames));
    if (!cost) this.checkRequiredArgument('createOrder', amount, 'amount');
    if (type === 'limit') this.checkRequiredArgument('createOrder', price, 'price');
    const clientId = this.safeStringN(params, clientIdNames);
    // Ids beyond 9007199254740991 are refused because a number could no longer hold them exactly;
    // "12.5" and "abc" fail as well.
    if (clientId !== undefined && !Number.isSafeInteger(Number(clientId))) {
      throw new BadRequest(`${this.id} createOrder() client order id must be an integer / numeric literal`);
    }
    const terms = {
      pair: market.id,
      quantity: cost ? this.costToPrecision(symbol, cost) : this.amountToPrecision(symbol, amount),
      client_id: clientId && Number(clientId),
      price: this.priceToPrecision(symbol, price),
    };
    return [terms, query];
  }

  /**
   * "stop_limit_sell" gives "sell" and a bare "buy" gives "buy". Text that does not fit the
   * pattern, and undefined, come back unchanged.
   */
  parseSide(type: Str): Str {
    return typeWithSide.exec(type ?? '')?.[1] ?? type;
  }
}
