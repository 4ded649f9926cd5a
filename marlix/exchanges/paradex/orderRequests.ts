/*
 * Turns the arguments of an order into the exchange's request and signs it. createOrderRequest
 * settles the type, instruction, flags and size, and needs the markets to be loaded already.
 * signOrderRequest then signs the values exactly as they stand in that finished request, so any
 * change to its market, side, type, size or price has to come before the signature. The same
 * signing serves new orders and edits, which differ in the name of the signed message and in one
 * more member.
 */
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Num, OrderSide, OrderType } from '../../base/records.ts';
import { ParadexMarketData } from './marketData.ts';
import { clientIdNames } from './tables.ts';

/** Builds orders and signs them with the Stark key. */
export class ParadexOrderRequests extends ParadexMarketData {
  /** A stop loss or take profit is an exit of the position: it goes out with the size 0, whatever the amount. */
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    this.refuseSeveralTriggers('createOrder', params);
    const [triggerPrice, stopLossPrice, takeProfitPrice, terms] = this.handleTriggerPricesAndParams(
      symbol,
      params,
    );
    // What is taken out here is read separately, partly from params further down. Only the rest is
    // checked for parameters that cannot be honoured and then joins the request.
    const { reduceOnly, reduce_only, flags, ...rest } = this.omit(
      terms,
      clientIdNames,
      'postOnly',
      'post_only',
      'timeInForce',
    );
    const query = this.refuseUnreadParameters('createOrder', rest);
    // A stop loss goes before a take profit, and both go before a plain trigger. Type "limit" with
    // a stopLossPrice becomes STOP_LOSS_LIMIT, with a triggerPrice STOP_LIMIT, and with neither it
    // stays LIMIT.
    const exit = stopLossPrice ? 'STOP_LOSS' : takeProfitPrice && 'TAKE_PROFIT';
    const ownType = this.typeWithTrigger(type.toUpperCase(), exit ?? (triggerPrice && 'STOP'));
    const isMarket = ownType.includes('MARKET');
    // A price left in the query counts too, because the query is spread last into the request and
    // so supplies it.
    if (!isMarket && !this.valueIsDefined(price ?? query.price)) {
      throw new ArgumentsRequired(`${this.id} createOrder() requires a price argument for a ${type} order`);
    }
    if (!exit) this.checkRequiredArgument('createOrder', amount, 'amount');
    // REDUCE_ONLY joins the caller's flags without doubling: flags ["REDUCE_ONLY"] with reduceOnly
    // true still give one entry. An exit gets the flag even when the caller did not ask for it.
    return {
      market: market.id,
      side: side.toUpperCase(),
      type: ownType,
      instruction: this.instructionOf(type.toUpperCase() === 'MARKET', params),
      price: this.priceToPrecision(symbol, price),
      client_id: this.safeStringN(params, clientIdNames),
      trigger_price: stopLossPrice ?? takeProfitPrice ?? triggerPrice,
      size: exit ? '0' : this.amountToPrecision(symbol, amount),
      flags: exit || (reduceOnly ?? reduce_only) ? this.unique([flags ?? [], 'REDUCE_ONLY'].flat()) : flags,
      ...query,
    };
  }

  /** One of the exchange's own types passes where the trigger would not make another one of it. */
  private typeWithTrigger(type: string, kind: string | undefined): string {
    // With the kind STOP, LIMIT becomes STOP_LIMIT and STOP_LIMIT passes unchanged, but
    // TAKE_PROFIT_LIMIT is refused, since type and trigger contradict each other.
    if (kind === undefined) return type;
    if (type === 'LIMIT' || type === 'MARKET') return `${kind}_${type}`;
    if (type === `${kind}_LIMIT` || type === `${kind}_MARKET`) return type;
    throw new NotSupported(`${this.id} createOrder() cannot send this trigger with a ${type} order`);
  }

  private instructionOf(isMarket: boolean, params: Dict): string {
    if (this.isPostOnly(isMarket, undefined, params)) return 'POST_ONLY';
    const timeInForce = this.safeStringUpper(params, 'timeInForce');
    // A market order with IOC goes out as GTC, a limit order keeps IOC. Any other value is left to
    // the refusal below.
    if (timeInForce === 'IOC') return isMarket ? 'GTC' : 'IOC';
    this.refuseUnreadParameters('createOrder', { timeInForce });
    return 'GTC';
  }

  /** Adds the signature to the request, and returns it. */
  async signOrderRequest(request: Dict, modify = false): Promise<Dict> {
    // As integers: in a text, a fraction would be signed as letters.
    const scaled = (name: string) =>
      this.integerWithin(this.scaleNumber(this.safeString(request, name, '')), 251);
    // The order of these members is part of what is signed, because signStarkMessage builds the
    // type from the keys as they stand. Moving, adding or renaming one changes the signature. A
    // market order is signed with the price 0, and the id comes last, for edits only.
    const message = {
      timestamp: this.nonce() * 1000,
      market: this.stringToBase16(request.market),
      side: request.side === 'BUY' ? '1' : '2',
      orderType: this.stringToBase16(request.type),
      size: scaled('size'),
      price: request.type.includes('MARKET') ? '0' : scaled('price'),
      ...(modify && { id: request.id }),
    };
    const signature = await this.signStarkMessage(modify ? 'ModifyOrder' : 'Order', message);
    // The timestamp sent is the one that was signed: a fresh reading of the clock could differ
    // from it. The given request itself is changed, not a copy.
    return Object.assign(request, { signature, signature_timestamp: message.timestamp });
  }

  /**
   * Shifts a decimal text by eight places: "0.015" becomes "1500000".
   */
  scaleNumber(text: string): string {
    return Precise.stringMul(text, '100000000');
  }
}
