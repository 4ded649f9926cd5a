/*
 * Turns the unified arguments of an order into the exchange's request. `createOrderRequest` first
 * settles the trigger, then the type that follows from it, then whether a price is needed, and
 * last the time in force. At each step the parameters that were understood are taken out, and the
 * remainder goes on to the next one. What is left at the end is checked before it joins the
 * request. The markets must be loaded beforehand.
 */
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { invertFlatStringDictionary } from '../../base/support/index.ts';
import { ApexBalance } from './balance.ts';

/**
 * The keys are the unified words, the values those the exchange takes.
 */
export const ownTimesInForce = {
  GTC: 'GOOD_TIL_CANCEL',
  FOK: 'FILL_OR_KILL',
  IOC: 'IMMEDIATE_OR_CANCEL',
  PO: 'POST_ONLY',
};
/**
 * The way back, so that a caller's 'POST_ONLY' is read as 'PO'.
 */
const timesInForce = invertFlatStringDictionary(ownTimesInForce);

/**
 * In seconds: 30 × 86,400.
 */
const THIRTY_DAYS = 2_592_000;

/** Builds orders without asking anybody; their client id and signature are still to come. */
export class ApexOrderRequests extends ApexBalance {
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    this.checkRequiredArgument('createOrder', amount, 'amount');
    const [kind, triggerPrice, afterTrigger] = this.handleTriggerKindAndParams(symbol, type, side, params);
    const ownType = this.ownOrderType(type, kind);
    // True for 'MARKET' as well as for 'STOP_MARKET' and 'TAKE_PROFIT_MARKET'.
    const isMarketOrder = ownType.endsWith('MARKET');
    const limitPrice = this.priceToPrecision(symbol, price);
    // The price is the worst that the order may get. A sale that waits, and then goes at the market, takes any.
    const takesAnyPrice = side === 'sell' && ownType.endsWith('_MARKET');
    // A plain 'MARKET' sale lacks the underscore and so still needs a price, as does every
    // purchase.
    if (limitPrice === undefined && !takesAnyPrice) {
      throw new ArgumentsRequired(
        `${this.id} createOrder() requires a price argument for ${isMarketOrder ? 'market' : 'limit'} orders`,
      );
    }
    const [timeInForce, rest] = this.handleTimeInForceAndParams(isMarketOrder, afterTrigger);
    if (isMarketOrder) this.checkWorstPrice('createOrder', side, limitPrice, triggerPrice);
    const size = this.amountToPrecision(symbol, amount);
    // The highest fee the order allows: at a price of 30000, a size of 0.1 and a rate of 0.0005 it
    // is 1.5, and a tick of 0.1 makes it 1.6. Without a price the fee is 0 and only the tick
    // remains.
    const fee = Precise.stringMul(Precise.stringMul(limitPrice ?? '0', size), this.feeRate('taker'));
    const tick = this.safeString(market.precision, 'price', '0');
    return {
      symbol: market.id,
      side: side.toUpperCase(),
      type: ownType,
      size,
      price: limitPrice ?? '0',
      limitFee: this.costToPrecision(symbol, Precise.stringAdd(fee, tick)),
      expiration: this.seconds() + THIRTY_DAYS,
      timeInForce,
      brokerId: this.safeText(this.options, 'brokerId'),
      triggerPrice,
      ...this.refuseUnreadParameters('createOrder', rest, 'reduceOnly'),
    };
  }

  /** Whether the order waits as a stop or to take a profit, and for which price. */
  private handleTriggerKindAndParams(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    params: Dict,
  ): [kind: Str, triggerPrice: Str, params: Dict] {
    this.refuseSeveralTriggers('createOrder', params);
    const [trigger, stopLoss, takeProfit, rest] = this.handleTriggerPricesAndParams(symbol, params);
    // A stop loss or take profit price names the kind by itself, so no direction is needed.
    if (stopLoss) return ['STOP', stopLoss, rest];
    if (takeProfit) return ['TAKE_PROFIT', takeProfit, rest];
    if (!trigger) return [undefined, undefined, rest];
    // Another type is the exchange's own, and tells the direction itself.
    const isOwnType = !['LIMIT', 'MARKET'].includes(type.toUpperCase());
    const [direction, query] = this.handleTriggerDirectionAndParams(rest, undefined, isOwnType);
    // A purchase on a rising price and a sale on a falling one are stops; the other two
    // combinations take profit.
    const isStop = (side === 'buy') === (direction === 'ascending');
    // Without a direction the kind stays undefined, and `ownOrderType` then keeps the caller's
    // type as it is.
    return [direction && (isStop ? 'STOP' : 'TAKE_PROFIT'), trigger, query];
  }

  private ownOrderType(type: OrderType, kind: Str): string {
    const given = type.toUpperCase();
    if (!kind) return given;
    // With the kind 'STOP', 'limit' becomes 'STOP_LIMIT' and 'STOP_MARKET' stays.
    // 'TAKE_PROFIT_MARKET' contradicts the kind and is refused.
    const ofKind = `${kind}_${given.endsWith('MARKET') ? 'MARKET' : 'LIMIT'}`;
    if (['LIMIT', 'MARKET', ofKind].includes(given)) return ofKind;
    throw new NotSupported(`${this.id} createOrder() cannot make a ${ofKind} order of the type ${type}`);
  }

  /** Takes the unified words and the exchange's own. */
  private handleTimeInForceAndParams(isMarketOrder: boolean, params: Dict): [Str, Dict] {
    // The word is brought to its unified form first, because `handlePostOnly` is given that one. A
    // missing or empty word means 'GTC'.
    const timeInForce = this.translate(timesInForce, this.safeStringUpper(params, 'timeInForce') || 'GTC');
    const [isPostOnly, rest] = this.handlePostOnly(isMarketOrder, params.post_only === true, {
      ...this.omit(params, 'post_only'),
      timeInForce,
    });
    const own = this.safeString(ownTimesInForce, timeInForce);
    // A word that is in neither vocabulary is refused by name instead of being sent.
    if (own === undefined) this.refuseUnreadParameters('createOrder', { timeInForce });
    // `timeInForce` is removed from the rest, which is spread last into the request and would
    // otherwise overwrite the exchange's word.
    return [isPostOnly ? ownTimesInForce.PO : own, this.omit(rest, 'timeInForce')];
  }

  /**
   * Given as a string, since the fee is worked out with `Precise`.
   */
  protected feeRate(role: 'maker' | 'taker'): Str {
    return this.safeString(this.fees.swap, role);
  }
}
