/*
 * Turns an order given in words and decimal numbers into the integer-coded records that get
 * signed, without sending anything. createOrderRequest takes the known parameters out one after
 * another, finds codes by position in the name tables, scales amount and prices through
 * scaledTerms and spreads the leftover parameters over the record. For an attached stop loss or
 * take profit, attachedExit calls createOrderRequest again with the opposite side and the amount
 * 0. Nothing here waits for the network, so the markets must be loaded before. LighterOrders signs
 * the records and uses scaledTerms and decimalsOf for edits as well.
 */
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import type { Dict, Market, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { LighterMarketData } from './marketData.ts';
import { orderTypeNames, timeInForceNames } from './tables.ts';

/** How far beyond its trigger an attached market exit may be filled, unless the caller names its price. */
const EXIT_SLIPPAGE = 0.05;

/** The exchange's names by ours; a market order is always immediate. */
const ownTimesInForce = { gtt: 'good-till-time', gtc: 'good-till-time', ioc: 'immediate-or-cancel' };

/**
 * Also the order of preference: if both are given, client_order_index is the one used.
 */
export const clientIdNames = ['client_order_index', 'clientOrderId'];
const termNames = [
  'reduceOnly',
  'reduce_only',
  'timeInForce',
  'postOnly',
  'post_only',
  'stopLoss',
  'takeProfit',
];

/** Builds the records of orders, whose amounts and prices are integers. */
export class LighterOrderRequests extends LighterMarketData {
  /**
   * The order, then its attached stop loss and take profit. A market order needs a price too: the worst that it may
   * get, beyond its trigger if it has one. A plain `triggerPrice` is a stop loss.
   */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): [order: Dict, ...exits: Dict[]] {
    this.checkRequiredArgument('createOrder', price, 'price');
    this.checkRequiredArgument('createOrder', amount, 'amount');
    this.refuseSeveralTriggers('createOrder', params);
    const market = this.market(symbol);
    // Each of these reads hands on the parameters without the one it took, and the next must start
    // from that remainder. A name taken from the full params again would end up in query and so in
    // the record.
    const [apiKeyIndex, afterKey] = this.handleApiKeyIndex(params, 'createOrder');
    const [accountIndex, afterAccount] = this.handleOptionAndParams2(
      afterKey,
      'createOrder',
      'accountIndex',
      'account_index',
    );
    // May stay undefined: createOrder then fetches a nonce once the signer is loaded.
    const [nonce, afterNonce] = this.handleOptionAndParams(afterAccount, 'createOrder', 'nonce');
    const [expiry, afterExpiry] = this.handleOptionAndParams(afterNonce, 'createOrder', 'orderExpiry');
    // The default makes a plain triggerPrice count as stopLossPrice, unless a stopLossPrice is
    // given too.
    const [triggerPrice, stopLossPrice = triggerPrice, takeProfitPrice, rest] =
      this.handleTriggerPricesAndParams(symbol, afterExpiry);
    // The omitted names are read from params itself further down, so they must not reach the
    // record under the caller's spelling.
    const query = this.refuseUnreadParameters('createOrder', this.omit(rest, termNames, clientIdNames));
    const isMarket = type.toLowerCase() === 'market';
    const isBuy = side.toLowerCase() === 'buy';
    const exit = stopLossPrice ? 'stop-loss' : takeProfitPrice && 'take-profit';
    // A stop loss with a limit price gives "stop-loss-limit", at market just "stop-loss"; without
    // a trigger it is "limit" or "market". The position of this name in orderTypeNames is the code
    // that is sent.
    const typeName = exit ? `${exit}${isMarket ? '' : '-limit'}` : isMarket ? 'market' : 'limit';
    const timeInForce = this.timeInForceOf(isMarket, params);
    // An immediate limit order gets the expiry 0 even if the caller names another, while a market
    // order keeps a given orderExpiry.
    const isImmediateLimit = timeInForce === 'immediate-or-cancel' && !isMarket;
    const usualExpiry = timeInForce === 'good-till-time' ? -1 : 0;
    const clientId = this.safeStringN(params, clientIdNames);
    const waitsFor = stopLossPrice ?? takeProfitPrice;
    const { size, limit, trigger } = this.scaledTerms(market, amount, price, waitsFor);
    if (isMarket) {
      this.checkWorstPrice('createOrder', side, this.priceToPrecision(symbol, price), waitsFor);
    }
    // The order of the spreads matters: query comes last, so a leftover parameter named like a
    // field replaces the computed value. Without an integrator, integratorFields() is undefined
    // and adds nothing.
    const order = {
      market_index: this.wholeNumber(market.id),
      nonce: nonce === undefined ? undefined : this.wholeNumber(nonce),
      api_key_index: apiKeyIndex,
      account_index: accountIndex === undefined ? undefined : this.wholeNumber(accountIndex),
      is_ask: isBuy ? 0 : 1,
      order_expiry: isImmediateLimit ? 0 : Number(this.integerWithin(expiry ?? usualExpiry, 53, true)),
      order_type: orderTypeNames.indexOf(typeName),
      time_in_force: timeInForceNames.indexOf(timeInForce),
      reduce_only: (params.reduceOnly ?? params.reduce_only) ? 1 : 0,
      client_order_index:
        clientId === undefined ? this.randNumber(9) : this.orderIdAsNumber('createOrder', clientId),
      base_amount: size,
      avg_execution_price: limit,
      trigger_price: trigger,
      ...this.integratorFields(),
      ...query,
    };
    // Exits close what the order opens, hence the opposite side. They get query, from which
    // stopLoss and takeProfit are gone, so the nested createOrderRequest builds no further exits.
    const exits = ['stopLoss', 'takeProfit']
      .filter((name) => params[name])
      .map((name) => this.attachedExit(symbol, isBuy ? 'sell' : 'buy', name, params[name], query));
    // The members of a group have no client ids.
    return exits.length === 0 ? [order] : [{ ...order, client_order_index: 0 }, ...exits];
  }

  private timeInForceOf(isMarket: boolean, params: Dict): string {
    if (this.isPostOnly(isMarket, undefined, params)) return 'post-only';
    const given = this.safeStringLower(params, 'timeInForce') || 'gtt';
    // The lookup comes before the market case, so an unknown timeInForce is refused for market
    // orders too. A known one such as "GTC" is accepted there but still gives immediate-or-cancel.
    const own = this.safeString(ownTimesInForce, given);
    if (own !== undefined) return isMarket ? 'immediate-or-cancel' : own;
    throw new NotSupported(`${this.id} createOrder() does not support the timeInForce ${params.timeInForce}`);
  }

  /** An attached exit has the amount 0: it follows its order. */
  private attachedExit(symbol: string, side: OrderSide, name: string, exit: Dict, params: Dict): Dict {
    // This name has two meanings: inside the exit it is the price to fill at, but in the terms for
    // createOrderRequest it is the trigger.
    const priceName = `${name}Price`;
    const trigger = this.safeNumber2(exit, 'triggerPrice', 'stopPrice');
    if (trigger === undefined) {
      throw new ArgumentsRequired(`${this.id} createOrder() requires a triggerPrice in params["${name}"]`);
    }
    const type = this.safeStringLower(exit, 'type') || 'limit';
    if (type !== 'limit' && type !== 'market') {
      throw new NotSupported(
        `${this.id} createOrder() supports only limit and market orders in params["${name}"]`,
      );
    }
    // The price gives way in the direction that hurts: with the trigger 100, a market exit that
    // sells accepts down to 95 and one that buys up to 105. A limit exit without a price of its
    // own uses the trigger itself.
    const slippage = type === 'limit' ? 0 : side === 'buy' ? EXIT_SLIPPAGE : -EXIT_SLIPPAGE;
    const price = this.safeNumber2(exit, 'price', priceName, trigger * (1 + slippage));
    const terms = { ...params, [priceName]: trigger, reduceOnly: true };
    return { ...this.createOrderRequest(symbol, type, side, 0, price, terms)[0], client_order_index: 0 };
  }

  /** Only an order with a trigger may have the amount 0, and no other amount is cut down to that. */
  protected scaledTerms(market: Market, amount: number, price: number, triggerPrice: Str) {
    const isSizeless = triggerPrice !== undefined && this.parseNumber(amount) === 0;
    // Limit and trigger share one scale: with 2 price decimals, 95.5 becomes 9550. No trigger is
    // sent as 0.
    const priceDecimals = this.decimalsOf(market, 'price_decimals');
    return {
      size: isSizeless
        ? 0
        : this.inUnits(
            this.amountToPrecision(market.symbol, amount),
            this.decimalsOf(market, 'size_decimals'),
          ),
      limit: this.inUnits(this.priceToPrecision(market.symbol, price), priceDecimals),
      trigger: this.inUnits(triggerPrice ?? '0', priceDecimals),
    };
  }

  protected decimalsOf(market: Market, name: 'size_decimals' | 'price_decimals'): number {
    const decimals = this.safeInteger(market.info, name);
    // Zero decimals are valid, so the test is for undefined. There is no default, because a wrong
    // scale would shift a price or size by powers of ten.
    if (decimals !== undefined) return decimals;
    throw new NotSupported(`${this.id} cannot trade ${market.symbol}: the market does not tell its ${name}`);
  }
}
