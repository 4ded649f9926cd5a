/*
 * Builds the body of a new or changed order from the caller's arguments, in the field names that
 * spot or contract markets use. orderRequest() takes the parameters it understands out of
 * `params`, lets ownOrderType() and marginModeOfOrder() check and translate them, and passes the
 * rest through refuseUnreadParameters(). It looks the market up by symbol, so the markets must be
 * loaded before. Nothing is sent here: the caller gets the request and the leftover parameters and
 * makes the call.
 */
import { ArgumentsRequired, InvalidOrder, NotSupported } from '../../base/errors.ts';
import type { Dict, Market, Num, OrderSide, OrderType } from '../../base/records.ts';
import { PoloniexBalance } from './balance.ts';

/** What each type becomes with a trigger, and as post-only. Other types cannot be either. */
const triggerTypes = { MARKET: 'STOP', STOP: 'STOP', LIMIT: 'STOP_LIMIT', STOP_LIMIT: 'STOP_LIMIT' };
/**
 * A type that is missing here makes ownOrderType() throw, as MARKET does when it is asked for as
 * post-only.
 */
const postOnlyTypes = { LIMIT: 'LIMIT_MAKER', LIMIT_MAKER: 'LIMIT_MAKER' };

/** Builds the requests for new and changed orders. */
export class PoloniexOrderRequests extends PoloniexBalance {
  /** Completes the request that names the order, and gives the parameters that are left. */
  orderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    request: Dict,
    price?: Num,
    params: Dict = {},
  ): [request: Dict, params: Dict] {
    const market = this.market(symbol);
    const upperType = type.toUpperCase();
    const isMarket = upperType === 'MARKET';
    const isPostOnly = this.isPostOnly(isMarket, upperType === 'LIMIT_MAKER', params);
    const trigger = this.safeValue2(params, 'stopPrice', 'triggerPrice');
    // These names are dealt with in this method, so they are split off and do not reach the check
    // for unread parameters at the end.
    const { stopPrice, triggerPrice, postOnly, post_only, timeInForce, marginMode, hedged, ...rest } = params;
    const { posSide, clientOrderId, ...others } = rest;
    const mgnMode = this.marginModeOfOrder(market, params);
    if (upperType === 'STOP') this.refuseUnsentPrice('createOrder', type, price);
    // `posSide` falls back to "BOTH" when there is a margin mode and otherwise stays unset. A
    // timeInForce of "PO" is not sent, because post-only is told by the type: LIMIT goes out as
    // LIMIT_MAKER.
    const terms = {
      mgnMode,
      posSide: posSide || (mgnMode && 'BOTH'),
      [market.spot ? 'clientOrderId' : 'clOrdId']: clientOrderId,
      type: this.ownOrderType(market, upperType, trigger !== undefined, isPostOnly),
      stopPrice: trigger,
      timeInForce: this.safeStringUpper(params, 'timeInForce') === 'PO' ? undefined : timeInForce,
    };
    // A spot market buy is sized by what it spends in the quote currency, sent as `amount` in
    // place of `quantity`. The test uses the caller's type, so a market buy with a trigger, whose
    // type goes out as STOP, is sized this way too.
    if (market.spot && isMarket && side === 'buy') {
      const costPlace = '(quote quantity) in the amount argument';
      const [cost, query] = this.marketBuyCost(amount, price, others, { costPlace });
      const sum = { amount: this.costToPrecision(symbol, cost) };
      return [{ ...request, ...terms, ...sum }, this.refuseUnreadParameters('createOrder', query)];
    }
    const size = {
      [market.spot ? 'quantity' : 'sz']: this.amountToPrecision(symbol, amount),
      [market.spot ? 'price' : 'px']: isMarket ? undefined : this.priceToPrecision(symbol, price),
    };
    // This switch concerns market buys alone. It is dropped here, or it would be left among the
    // parameters to be checked.
    const query = this.omit(others, 'createMarketBuyOrderRequiresPrice');
    const known = market.spot ? [] : ['reduceOnly'];
    return [{ ...request, ...terms, ...size }, this.refuseUnreadParameters('createOrder', query, ...known)];
  }

  private ownOrderType(market: Market, type: string, isTrigger: boolean, isPostOnly: boolean): string {
    if (isTrigger && !market.spot) {
      throw new InvalidOrder(
        `${this.id} createOrder() does not support trigger orders for ${market.type} markets`,
      );
    }
    if (!isTrigger && !isPostOnly) return type;
    // One type cannot say both, so the post-only flag of a trigger order is handed to the check
    // for unread parameters.
    if (isTrigger) this.refuseUnreadParameters('createOrder', { postOnly: isPostOnly });
    const own = this.safeString(isTrigger ? triggerTypes : postOnlyTypes, type);
    if (own !== undefined) return own;
    const term = isTrigger ? 'with a trigger' : 'as post-only';
    throw new NotSupported(`${this.id} createOrder() cannot place a ${type} order ${term}`);
  }

  private marginModeOfOrder(market: Market, params: Dict) {
    const marginMode = this.safeText(params, 'marginMode');
    if (market.spot) {
      if (marginMode === undefined) return undefined;
      throw new NotSupported(`${this.id} createOrder() does not support a marginMode on spot markets`);
    }
    if (marginMode)
      this.checkRequiredArgument('createOrder', marginMode, 'marginMode', ['cross', 'isolated']);
    // The value is read as text, so a missing `hedged` and the text "false" both skip the two
    // checks for hedged orders.
    const isHedged = (this.safeText(params, 'hedged') ?? 'false') !== 'false';
    if (isHedged && marginMode === undefined) {
      throw new ArgumentsRequired(
        `${this.id} createOrder() requires a marginMode parameter "cross" or "isolated" for hedged orders`,
      );
    }
    if (isHedged && !params.posSide) {
      throw new ArgumentsRequired(
        `${this.id} createOrder() requires a posSide parameter "LONG" or "SHORT" for hedged orders`,
      );
    }
    // Undefined for a contract order without a margin mode, which also leaves `posSide` without
    // its default.
    return marginMode?.toUpperCase();
  }
}
