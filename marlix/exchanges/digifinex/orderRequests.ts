/*
 * Turns the arguments of a new order into the request for the exchange, without sending it.
 * routeOf settles the family, and from there swaps get numeric codes out of two tables, while spot
 * and margin get a worded type and a quantity rounded to the market's precision. A market buy on a
 * pair is measured by the money it spends and so takes its own path through marketBuyCost.
 * Parameters that no step has used end up in refuseUnreadParameters.
 */
import type { Dict, Num, OrderSide, OrderType } from '../../base/records.ts';
import { DigifinexMarketData } from './marketData.ts';

/** The `order_type` of a swap order, by its type and its time in force. */
const swapOrderTypes = {
  limit: { GTC: 0, IOC: 4, FOK: 9 },
  market: { GTC: 14, IOC: 13, FOK: 15 },
};

/** The `type` of a swap order: whether it opens or closes, and which position. */
const swapDirections = { opens: { buy: 1, sell: 2 }, closes: { buy: 4, sell: 3 } };

/**
 * Exported because createOrder and createOrders work out the amount they report with these same
 * terms, which keeps it in step with the request.
 */
export const marketBuyTerms = {
  methodName: 'createOrderRequest',
  refusal:
    'createOrder() requires a price argument for market buy orders on spot markets to calculate the total amount to spend (amount * price), alternatively set the createMarketBuyOrderRequiresPrice option or param to false and pass the cost to spend in the amount argument',
};

/** Builds the requests for new orders. Markets must be loaded. */
export class DigifinexOrderRequests extends DigifinexMarketData {
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    const { family, query } = this.routeOf('createOrderRequest', market, params);
    const isPostOnly = this.isPostOnly(type === 'market', false, query);
    // "PO" is no key of swapOrderTypes, so it is taken out here once isPostOnly has seen it. A
    // swap limit order with "PO" then falls back to GTC, which is code 0.
    const isNamed = this.safeStringUpper(query, 'timeInForce') === 'PO';
    const others = this.omit(query, 'postOnly', 'post_only', isNamed ? ['timeInForce'] : []);
    if (type === 'limit') this.checkRequiredArgument('createOrder', price, 'price');
    if (family === 'swap') {
      const { reduceOnly, timeInForce, ...rest } = others;
      const lifetime = this.safeStringUpper(others, 'timeInForce') || 'GTC';
      // A limit order with "ioc" is read as IOC and gets 4. Code 0 is a valid result, hence the
      // comparison with undefined below and not a test for falsy. A time in force outside the
      // table, such as "GTD", finds no code and is handed to refuseUnreadParameters.
      const orderType = this.safeInteger(this.safeDict(swapOrderTypes, type), lifetime);
      if (orderType === undefined) this.refuseUnreadParameters('createOrder', { timeInForce });
      return {
        instrument_id: market.id,
        type: this.safeInteger(swapDirections[reduceOnly ? 'closes' : 'opens'], side),
        order_type: orderType,
        price: this.priceToPrecision(symbol, price),
        size: amount,
        post_only: isPostOnly || undefined,
        ...this.refuseUnreadParameters('createOrder', rest),
      };
    }
    const [quantity, rest] = this.spotQuantityAndParams(
      symbol,
      type === 'market' && side === 'buy',
      amount,
      price,
      others,
    );
    // The side is part of the type: a market sell is "sell_market", a limit sell plain "sell". A
    // market order sends no price. `timeInForce` and `reduceOnly` are not picked out on this path,
    // so they reach refuseUnreadParameters.
    return {
      symbol: market.id,
      market: family,
      type: type === 'market' ? `${side}_market` : side,
      price: type === 'market' ? undefined : this.priceToPrecision(symbol, price),
      amount: quantity,
      post_only: isPostOnly ? 1 : undefined,
      ...this.refuseUnreadParameters('createOrder', rest),
    };
  }

  /** A market buy names what it spends. */
  private spotQuantityAndParams(
    symbol: string,
    isMarketBuy: boolean,
    amount: number,
    price: Num,
    params: Dict,
  ): [string, Dict] {
    // The option means nothing outside market buys, but it is dropped so that it does not count as
    // an unread parameter.
    if (!isMarketBuy) {
      return [this.amountToPrecision(symbol, amount), this.omit(params, 'createMarketBuyOrderRequiresPrice')];
    }
    // With amount 2 and price 30 the cost is 60. With the option set to false the amount is
    // already the cost, and no price is needed.
    const [cost, query] = this.marketBuyCost(amount, price, params, marketBuyTerms);
    return [this.costToPrecision(symbol, cost), query];
  }
}
