/*
 * Turns the unified arguments of an order, edit or cancel into the signed body that the exchange
 * expects. For a new order, the arguments first decide which of four actions applies; exits are
 * then added and the whole is signed under that action's name. Terms that the chosen action cannot
 * carry are refused rather than dropped, so a caller does not get an order with weaker conditions
 * than asked. Batches reuse the single builders and wrap their bodies in a list, whose order
 * matches the input.
 */
import { ArgumentsRequired, ExchangeError, NotSupported } from '../../base/errors.ts';
import { givenParameters } from '../../base/givenParameters.ts';
import type { Dict, Market, Num, OrderRequest, OrderSide, OrderType, Str } from '../../base/records.ts';
import { PacificaMarketData } from './marketData.ts';

/**
 * The word is signed with the body and also picks the endpoint in orders.ts, so a new action needs
 * an entry in that table too.
 */
export type OrderAction = 'create_order' | 'create_market_order' | 'create_stop_order' | 'set_position_tpsl';

const sides = { buy: 'bid', sell: 'ask' };
/**
 * The exchange's own words map to themselves, so callers may use either form. A word that is not
 * listed, such as FOK, is refused by timeInForceOf.
 */
const ownTimesInForce = {
  GTC: 'GTC',
  IOC: 'IOC',
  PO: 'ALO',
  POST_ONLY: 'ALO',
  ALO: 'ALO',
  PO_TOB: 'TOB',
  TOB: 'TOB',
};

/** The exits that have parameters of their own, in place of `stopLoss` and `takeProfit`. */
const exitParameters = ['stopLoss', 'takeProfit'].flatMap((name) =>
  ['Price', 'LimitPrice', 'Cloid'].map((detail) => name + detail),
);

/**
 * Names that the builders handle themselves; anything else in the parameters is passed on with the
 * request. Without `trim`, the leading line break would add an empty name.
 */
const orderParameters = `
  clientOrderId postOnly post_only reduceOnly reduce_only slippage slippage_percent stopLimitPrice stopLoss stopPrice
  takeProfit timeInForce triggerPrice`
  .trim()
  .split(/\s+/)
  .concat(exitParameters);

/** Builds and signs orders, edits and cancels, and sends nothing. */
export class PacificaOrderRequests extends PacificaMarketData {
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): [body: Dict, action: OrderAction] {
    const market = this.market(symbol);
    // Called for its refusal alone, before anything is signed. The sending methods call it again
    // to get the remaining parameters.
    this.unreadOrderParameters('createOrder', params);
    const [action, terms] = this.termsOfOrder(symbol, type.toLowerCase() === 'market', amount, price, params);
    // An attached exit comes first, then the flat parameters. A take profit without a limit of its
    // own uses the order's price: a buy at 100 with `takeProfitPrice` 110 gets the trigger 110 and
    // the limit 100.
    const fields = {
      symbol: market.id,
      side: this.mapSide(side),
      ...terms,
      take_profit:
        this.attachedExit(symbol, 'takeProfit', amount, params) ??
        this.exitOf(symbol, 'takeProfit', price, params),
      // At the order's own price, a stop loss could not be filled.
      stop_loss:
        this.attachedExit(symbol, 'stopLoss', amount, params) ??
        this.exitOf(symbol, 'stopLoss', undefined, params),
    };
    return [this.postActionRequest(action, fields, params), action];
  }

  /** What is left to send beside an order; it raises for a term that would be lost. */
  unreadOrderParameters(methodName: string, params: Dict): Dict {
    if (params.stopLimitPrice) {
      throw new NotSupported(
        `${this.id} ${methodName}() does not support stopLimitPrice: give it as the price`,
      );
    }
    return this.refuseUnreadParameters(methodName, this.unreadParameters(params, ...orderParameters));
  }

  /**
   * Picks the action and its terms. The tests run in a fixed order: exits for a position, market
   * order, stop order, plain limit order. A later branch relies on the earlier ones having
   * returned.
   */
  private termsOfOrder(
    symbol: string,
    isMarket: boolean,
    amount: Num,
    price: Num,
    params: Dict,
  ): [OrderAction, Dict] {
    const client_order_id = this.safeText(params, 'clientOrderId');
    const triggerPrice = this.safeString2(params, 'triggerPrice', 'stopPrice');
    const tif = this.timeInForceOf(isMarket, params);
    const refuse = (terms: Dict) => this.refuseUnreadParameters('createOrder', terms);
    const { stopLoss, takeProfit, stopLossPrice, takeProfitPrice } = params;
    // The flat and the attached form of an exit cannot be mixed, since only one of them would be
    // sent.
    if (this.safeStringN(params, exitParameters) !== undefined) refuse({ stopLoss, takeProfit });
    const hasExit = this.safeString2(params, 'stopLossPrice', 'takeProfitPrice') !== undefined;
    // A limit order with no price but with an exit price is no order at all: it sets exits on the
    // position. It returns before the amount is checked, because its body carries none.
    if (!isMarket && hasExit && this.isEmptyString(price)) {
      refuse({ triggerPrice, timeInForce: tif });
      return ['set_position_tpsl', { client_order_id }];
    }

    this.checkRequiredArgument('createOrder', amount, 'amount');
    const size = this.amountToPrecision(symbol, amount);
    const reduce_only = Boolean(this.safeValue2(params, 'reduceOnly', 'reduce_only'));
    if (isMarket) {
      // IOC is accepted though it is not sent, as a market order executes at once anyway.
      refuse({ triggerPrice, timeInForce: tif === 'IOC' ? undefined : tif });
      // The caller's value wins, then the option `defaultSlippage`, then 0.5. The result is sent
      // as a string.
      const slippage = this.safeString2(params, 'slippage', 'slippage_percent');
      const slippage_percent =
        slippage ?? this.numberToString(this.handleOption('createOrder', 'defaultSlippage', '0.5'));
      return ['create_market_order', { reduce_only, slippage_percent, amount: size, client_order_id }];
    }
    const limitPrice = this.priceToPrecision(symbol, price);
    // An empty price without any exit price gets past the first branch and is refused here.
    this.checkRequiredArgument('createOrder', limitPrice, 'price');
    if (triggerPrice !== undefined) {
      // A stop order has no room for exits.
      refuse({ timeInForce: tif, stopLoss, takeProfit, stopLossPrice, takeProfitPrice });
      // The order's price becomes the limit that applies once the trigger is reached. Amount,
      // prices and client id go inside `stop_order`, while `reduce_only` stays beside it.
      const stop_price = this.priceToPrecision(symbol, triggerPrice);
      const stop_order = { amount: size, stop_price, client_order_id, limit_price: limitPrice };
      return ['create_stop_order', { reduce_only, stop_order }];
    }
    return ['create_order', { reduce_only, tif, price: limitPrice, amount: size, client_order_id }];
  }

  /**
   * Without a trigger price there is no exit, and the field stays undefined. `usualLimit` steps in
   * only when the parameters give no limit.
   */
  private exitOf(symbol: string, name: string, usualLimit: Num, params: Dict): Dict | undefined {
    const trigger = this.safeText(params, `${name}Price`);
    if (trigger === undefined) return undefined;
    return {
      stop_price: this.priceToPrecision(symbol, trigger),
      limit_price: this.priceToPrecision(symbol, this.safeText(params, `${name}LimitPrice`) ?? usualLimit),
    };
  }

  /** An exit in the form `{ triggerPrice, price }`, for the whole order. */
  private attachedExit(symbol: string, name: string, amount: Num, params: Dict): Dict | undefined {
    const exit = this.safeDict(params, name);
    if (exit === undefined) {
      // A value that is not an object, such as `stopLoss: 90`, ends up here and is refused instead
      // of being ignored.
      this.refuseUnreadParameters('createOrder', { [name]: params[name] });
      return undefined;
    }
    const { triggerPrice, price, ...others } = givenParameters(exit);
    this.checkRequiredArgument('createOrder', triggerPrice, `${name}.triggerPrice`);
    // An exit covers the whole order, so its amount may be given only if it equals the order's.
    // Both are compared as numbers: '2' matches 2, but 1 on an order of 2 is refused as
    // `stopLoss.amount`.
    const isWhole = Number(others.amount) === Number(amount);
    const unread = Object.keys(others).find((term) => term !== 'amount' || !isWhole);
    if (unread !== undefined) {
      throw new NotSupported(`${this.id} createOrder() does not support ${name}.${unread}`);
    }
    return {
      stop_price: this.priceToPrecision(symbol, triggerPrice),
      limit_price: this.priceToPrecision(symbol, price),
    };
  }

  /**
   * Post-only turns GTC, which is also the default, into ALO. A listed word other than GTC is
   * returned as it was mapped.
   */
  private timeInForceOf(isMarket: boolean, params: Dict): string {
    const asked = this.safeText(params, 'timeInForce') ?? 'GTC';
    const word = this.mapTimeInForce(asked);
    if (word === undefined) {
      throw new NotSupported(`${this.id} createOrder() does not support the timeInForce ${asked}`);
    }
    return this.isPostOnly(isMarket, false, params) && word === 'GTC' ? 'ALO' : word;
  }

  mapSide(side: string): string {
    return this.translate(sides, side);
  }

  mapTimeInForce(timeInForce: Str): Str {
    // Case does not matter: `post_only` gives `ALO`. An unknown word gives undefined, which the
    // caller must handle.
    return this.safeString(ownTimesInForce, timeInForce?.toUpperCase() ?? '');
  }

  /** The parameters hold for every order, unless it has its own. */
  createOrdersRequest(orders: OrderRequest[], params: Dict = {}): Dict {
    // One time is taken for the whole batch. It is spread last, so it replaces a `timestamp` from
    // the parameters; among the others, an order's own value beats the shared one.
    const timestamp = this.milliseconds();
    const actions = orders.map(({ symbol, type, side, amount, price, params: own }) => {
      if (type !== 'limit') {
        throw new NotSupported(
          `${this.id} createOrders() supports only type = "limit"! Your value type=${type}`,
        );
      }
      const [data] = this.createOrderRequest(symbol, type, side, amount, price, {
        ...params,
        ...own,
        timestamp,
      });
      return { type: 'Create', data };
    });
    return this.batchOrdersRequest(actions);
  }

  batchOrdersRequest(actions: Dict[]): Dict {
    // Without the option there is no cap. The cap itself is allowed: with 10, ten actions pass and
    // eleven raise an error before anything is sent.
    const most = this.handleOption('batchOrdersRequest', 'batchOrdersMax');
    if (most === undefined || actions.length <= most) return { actions };
    throw new ExchangeError(
      `${this.id} batchOrdersRequest() too many orders to create/cancel. Limit is ${most}`,
    );
  }

  /** Only amount and price can change. */
  editOrderRequest(
    id: Str,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price: Num,
    market: Market,
    params: Dict = {},
  ): Dict {
    if (this.isEmptyString(amount)) throw new ArgumentsRequired(`${this.id} editOrder() requires an amount!`);
    if (this.isEmptyString(price)) throw new ArgumentsRequired(`${this.id} editOrder() requires a price`);
    if (!id && !params.clientOrderId) {
      throw new ArgumentsRequired(`${this.id} editOrder() requires either "id" or "clientOrderId"`);
    }
    // Type and side are not sent, and terms that an edit cannot carry are refused here before the
    // body is signed.
    this.refuseUnreadParameters('editOrder', params);
    const fields = {
      symbol: market.id,
      price: this.priceToPrecision(symbol, price),
      amount: this.amountToPrecision(symbol, amount),
      ...this.nameOfOrder('editOrder', id, params),
    };
    return this.postActionRequest('edit_order', fields, params);
  }

  /**
   * A client id takes precedence: if both are given, `order_id` is left out. Otherwise the id has
   * to be convertible to a number.
   */
  private nameOfOrder(methodName: string, id: Str, params: Dict): Dict {
    const clientOrderId = this.safeText(params, 'clientOrderId');
    return clientOrderId
      ? { client_order_id: clientOrderId }
      : { order_id: this.orderIdAsNumber(methodName, id) };
  }

  cancelOrderRequest(id: Str, symbol: Str, params: Dict = {}): Dict {
    // Stops are canceled under an action of their own. The sender picks its endpoint by the same
    // flag, so the two must agree.
    const [isTrigger] = this.handleTriggerAndParams(params);
    const fields = { symbol: this.market(symbol).id, ...this.nameOfOrder('cancelOrder', id, params) };
    return this.postActionRequest(isTrigger ? 'cancel_stop_order' : 'cancel_order', fields, params);
  }

  /** The ids, then the parameter `clientOrderIds`. */
  cancelOrdersRequest(ids: string[], symbol: Str, params: Dict = {}): Dict {
    // One id or a list both work: 'a' and ['a'] each become ['a'].
    const clientIds = [this.safeValue2(params, 'clientOrderIds', 'clientOrderId', [])].flat();
    // The client ids must go from the shared parameters. Otherwise nameOfOrder would prefer them
    // for every entry of `ids`, and the orders meant by id would not be canceled.
    const rest = this.omit(params, 'clientOrderIds', 'clientOrderId');
    const bodies = [
      ...ids.map((id) => this.cancelOrderRequest(id, symbol, rest)),
      ...clientIds.map((clientOrderId) =>
        this.cancelOrderRequest(undefined, symbol, { ...rest, clientOrderId }),
      ),
    ];
    // sendBatch matches results to actions by place, so the order of `bodies` has to be kept.
    return this.batchOrdersRequest(bodies.map((data) => ({ type: 'Cancel', data })));
  }

  cancelAllOrdersRequest(symbol: Str, params: Dict = {}): Dict {
    const market = this.marketOrNull(symbol);
    // Without a symbol the cancel covers all markets: `all_symbols` is true and `symbol` stays
    // undefined.
    const fields = {
      exclude_reduce_only: this.safeBool(params, 'excludeReduceOnly', false),
      all_symbols: market === undefined,
      symbol: market?.id,
    };
    return this.postActionRequest('cancel_all_orders', fields, params);
  }
}
