/*
 * Turns the arguments for placing or editing an order into a request body and refuses combinations
 * that cannot be sent. Each step returns its fields together with the parameters it did not read,
 * and the last remainder goes through `refuseUnreadParameters()`. A new order is checked for
 * conflicts first; then a swap order with a stop loss or take profit takes a short path of its
 * own, while others get the terms of their market type. Symbols are looked up without loading
 * anything, so the markets must be loaded beforehand.
 */
import { InvalidOrder, NotSupported } from '../../base/errors.ts';
import type { Dict, Market, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { CoinexOrderQueries } from './orderQueries.ts';

/** What a step adds to the request, and the parameters that it has left. */
type Step = [fields: Dict, params: Dict];

/**
 * Times in force that the exchange expresses as order types.
 */
const immediateTypes = { IOC: 'ioc', FOK: 'fok' };

/** Builds the requests for orders, without I/O. */
export class CoinexOrderRequests extends CoinexOrderQueries {
  /** What decides the endpoint of an order. */
  protected demandsOf(params: Dict | undefined) {
    // Reads without removing: the parameters still hold these fields afterwards, and whoever
    // builds the request has to take them out.
    return {
      trigger: this.safeString2(params, 'stopPrice', 'triggerPrice'),
      stopLoss: this.safeText(params, 'stopLossPrice'),
      takeProfit: this.safeText(params, 'takeProfitPrice'),
      isReduceOnly: this.safeBool(params, 'reduceOnly', false),
    };
  }

  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    const { trigger, stopLoss, takeProfit, isReduceOnly } = this.demandsOf(params);
    const [ownType, afterType] = this.orderTypeAndParams(type, params);
    if (isReduceOnly && !market.swap) {
      throw new InvalidOrder(
        `${this.id} createOrder() does not support reduceOnly for ${market.type} orders, reduceOnly orders are supported for swap markets only`,
      );
    }
    // Runs before the stop loss and take profit branch, which writes just one of the two prices
    // into its request.
    this.refuseSeveralTriggers('createOrder', params);
    if (isReduceOnly && trigger) {
      throw new NotSupported(
        `${this.id} createOrder() does not support a trigger price together with reduceOnly`,
      );
    }
    const [clientId, afterClientId] = this.handleParamString2(afterType, 'client_id', 'clientOrderId');
    // `demandsOf()` read these but left them in place. They are taken out here so that they do not
    // reach the check for unread parameters.
    const rest = this.omit(afterClientId, 'stopPrice', 'triggerPrice', isReduceOnly ? ['reduceOnly'] : []);
    const request = { market: market.id, client_id: clientId ?? this.newClientOrderId('-') };
    // Leaves before side, amount and price are handled, so an order of this kind needs no amount.
    // It gets the type as the caller gave it, not the translated one.
    if (market.swap && (stopLoss || takeProfit))
      return { ...request, ...this.positionStopTerms(market, type, rest) };

    // Just a spot market buy is sized by its cost; on swaps, market buys are sized by amount like
    // other orders.
    const [terms, others] = market.swap
      ? this.swapTerms(market, amount, trigger, rest)
      : this.spotTerms(market, type === 'market' && side === 'buy', amount, price, rest);
    const query = this.refuseUnreadParameters('createOrder', others);
    // The finished field is checked, not the argument, because for a spot market buy it holds the
    // cost.
    this.checkRequiredArgument('createOrder', terms.amount, 'amount');
    if (type !== 'market') this.checkRequiredArgument('createOrder', price, 'price');
    // The price of a market order is left out of the request even if the caller gave one; on a
    // spot buy it has already gone into the cost. `ownType` can differ from `type`: a post-only
    // limit order is sent as 'maker_only'.
    return {
      ...request,
      // The position decides the side of an order that closes it.
      side: isReduceOnly ? undefined : side,
      type: ownType,
      price: type === 'market' ? undefined : this.priceToPrecision(symbol, price),
      trigger_price: this.priceToPrecision(symbol, trigger),
      ...terms,
      ...query,
    };
  }

  /** Post-only, IOC and FOK are kinds of limit order, each a type of its own. */
  private orderTypeAndParams(type: OrderType, params: Dict): [type: string, params: Dict] {
    const isMakerOnly = params.option === 'maker_only';
    const isPostOnly = this.isPostOnly(type === 'market', isMakerOnly, params);
    // An empty string is treated like a missing value and means GTC.
    const timeInForce = this.safeStringUpper(params, 'timeInForce') || 'GTC';
    const wanted = isPostOnly ? 'maker_only' : this.safeString(immediateTypes, timeInForce);
    // An unknown time in force is handed over as an unread parameter, so it is handled under its
    // own name before the field is dropped below.
    if (!/^(GTC|PO|IOC|FOK)$/.test(timeInForce)) this.refuseUnreadParameters('createOrder', { timeInForce });
    // `option` is removed just when it was read as 'maker_only'; any other value stays for the
    // later check.
    const query = this.omit(params, 'timeInForce', 'postOnly', 'post_only', isMakerOnly ? ['option'] : []);
    // GTC leaves the type alone, and so does IOC on a market order. FOK on a market order gets
    // past this line and the next and is refused, whereas a limit order with FOK is sent as 'fok'.
    if (wanted === undefined || (type === 'market' && wanted === 'ioc')) return [type, query];
    if (type === 'limit' || type === wanted) return [wanted, query];
    throw new NotSupported(`${this.id} createOrder() cannot place a ${type} order as ${wanted}`);
  }

  private spotTerms(market: Market, isMarketBuy: boolean, amount: Num, price: Num, params: Dict): Step {
    const [account, rest] = this.accountAndParams('createOrder', market.type, params);
    if (!isMarketBuy)
      return [{ market_type: account, amount: this.amountToPrecision(market.symbol, amount) }, rest];
    // The cost goes out in the field `amount`, so it is rounded as a cost and not as an amount of
    // the base currency.
    const [cost, query] = this.marketBuyCost(amount, price, rest);
    return [{ market_type: account, amount: this.costToPrecision(market.symbol, cost) }, query];
  }

  private swapTerms(market: Market, amount: Num, trigger: Str, params: Dict): Step {
    if (this.valueIsDefined(params.marginMode)) {
      throw new NotSupported(
        `${this.id} createOrder() does not support the parameter marginMode on swaps, use setMarginMode()`,
      );
    }
    // `stop_type` is taken out even when there is no trigger price, and the field below is then
    // left undefined.
    const [priceType, query] = this.handleParamString(params, 'stop_type', 'latest_price');
    const fields = {
      market_type: 'FUTURES',
      amount: this.amountToPrecision(market.symbol, amount),
      trigger_price_type: trigger && priceType,
    };
    return [fields, query];
  }

  /** A stop loss or take profit belongs to the whole position: it has no side, amount or limit. */
  private positionStopTerms(market: Market, type: OrderType, params: Dict): Dict {
    if (type !== 'market') {
      throw new NotSupported(
        `${this.id} createOrder() supports stopLossPrice and takeProfitPrice with market orders only`,
      );
    }
    const { stopLossPrice, takeProfitPrice, stop_type = 'latest_price', ...rest } = params;
    // The price that is present names both fields: a `takeProfitPrice` of 70000 gives
    // `take_profit_price` and `take_profit_type`, the latter 'latest_price' unless `stop_type`
    // says otherwise.
    const kind = this.isEmptyString(stopLossPrice) ? 'take_profit' : 'stop_loss';
    return {
      market_type: 'FUTURES',
      [`${kind}_price`]: this.priceToPrecision(
        market.symbol,
        kind === 'stop_loss' ? stopLossPrice : takeProfitPrice,
      ),
      [`${kind}_type`]: stop_type,
      ...this.refuseUnreadParameters('createOrder', rest),
    };
  }

  /** With a trigger price the id is that of a stop order. */
  protected editOrderRequest(
    methodName: string,
    id: string,
    market: Market,
    { amount, price, trigger }: { amount?: Num; price?: Num; trigger?: Str },
    params: Dict = {},
  ): Dict {
    // The account is settled first, so that its parameter is gone from `rest` before the unread
    // ones are checked.
    const [account, rest] = this.accountAndParams(methodName, market.type, params);
    // The trigger price does two jobs: it is sent, and it decides how the id is named. Id '42'
    // goes out as `stop_id` with a trigger price and as `order_id` without one, so a stop order
    // cannot be addressed here without its trigger price.
    return {
      [trigger ? 'stop_id' : 'order_id']: this.orderIdAsNumber(methodName, id),
      market: market.id,
      market_type: account,
      amount: this.amountToPrecision(market.symbol, amount),
      price: this.priceToPrecision(market.symbol, price),
      trigger_price: this.priceToPrecision(market.symbol, trigger),
      ...this.refuseUnreadParameters(methodName, rest),
    };
  }
}
