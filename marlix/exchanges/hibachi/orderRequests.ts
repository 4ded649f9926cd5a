/*
 * Turns orders, edits and cancels into request bodies signed with the private key. For a new or
 * changed order, the body and the signed bytes are made from the same nonce and the same rounded
 * values, and the signature comes back together with the fee limit it covers. The caller supplies
 * the nonce and must have loaded the markets, except for a cancel, which needs neither. Parameters
 * that the code does not use itself go through a refusal check before they join the body.
 */
import { BadSymbol, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Market, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { HibachiMarketData } from './marketData.ts';
import { tradingFees } from './tables.ts';

/** Prices are signed as fixed-point numbers with 32 bits behind the point. */
const PRICE_FACTOR = String(2 ** 32);
/**
 * A fee rate of 0.00045 is signed as 45000.
 */
const FEE_DECIMALS = 8;

/** Builds and signs orders, edits and cancels, and sends nothing. */
export class HibachiOrderRequests extends HibachiMarketData {
  /** What is signed of a new or a changed order. Only a limit order has a price in it. */
  orderMessage(
    market: Market,
    nonce: number,
    feeRate: number | string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
  ): Uint8Array {
    const baseDecimals = this.safeInteger(market.info, 'underlyingDecimals');
    const settleDecimals = this.safeInteger(market.info, 'settlementDecimals');
    // Zero decimals are valid, so only a missing value is refused. Without both numbers the amount
    // and the price could not be scaled.
    if (baseDecimals === undefined || settleDecimals === undefined) {
      throw new BadSymbol(
        `${this.id} cannot sign for ${market.symbol}: the exchange did not tell its decimals`,
      );
    }
    // Scales a value to a whole number and writes it as 8 big-endian bytes.
    const field = (value: number | string, places: number) =>
      this.numberToBE(this.scaledInteger(value, places), 8);
    // A function, so that a market order, which may have no price, never computes one. The price
    // is multiplied by 2^32 and then shifted by the difference of the decimals, which may be
    // negative. With 6 settlement and 5 base decimals, a price of 2 gives 8589934592 and then
    // 85899345920.
    const priceField = () => {
      const fixedPoint = Precise.stringMul(this.priceToPrecision(market.symbol, price!), PRICE_FACTOR);
      return field(fixedPoint, settleDecimals - baseDecimals);
    };
    // The order and widths are part of what is signed: nonce 8 bytes, market 4, amount 8, side 4,
    // price 8 if there is one, fee 8. That makes 32 bytes for a market order and 40 for a limit
    // order.
    return this.binaryConcat(
      this.numberToBE(nonce, 8),
      this.numberToBE(market.numericId, 4),
      field(this.amountToPrecision(market.symbol, amount), baseDecimals),
      this.numberToBE(side === 'buy' ? 1 : 0, 4),
      ...(type === 'limit' ? [priceField()] : []),
      field(feeRate, FEE_DECIMALS),
    );
  }

  /** The signature of an order, and the highest fee that it allows. */
  private signOrder(methodName: string, nonce: number, order: Dict) {
    const { market, type, side, amount, price } = order;
    this.checkRequiredCredentials();
    this.checkRequiredArgument(methodName, type, 'type');
    // This check matters for the encoding, where anything other than "buy" would be written as a
    // sell.
    this.checkRequiredArgument(methodName, side, 'side', ['buy', 'sell']);
    this.checkRequiredArgument(methodName, amount, 'amount');
    if (type === 'limit') this.checkRequiredArgument(methodName, price, 'price');
    // The market's rate comes first, then the option, then the table. A rate of zero counts as
    // known and is kept.
    const taker = market.taker ?? this.safeNumber(this.options, 'defaultTakerFee', tradingFees.taker);
    const maker = market.maker ?? this.safeNumber(this.options, 'defaultMakerFee', tradingFees.maker);
    // The higher rate is signed because one limit covers the order whether it makes or takes:
    // 0.00015 and 0.00045 give 0.00045.
    const maxFeesPercent = this.numberToString(Math.max(taker, maker));
    const message = this.orderMessage(market, nonce, maxFeesPercent, type, side, amount, price);
    return { signature: this.signMessage(message, this.privateKey), maxFeesPercent };
  }

  createOrderRequest(
    nonce: number,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    // The names picked out are handled by this method or by flagOf; whatever is left in query goes
    // to the refusal check.
    const { reduceOnly, reduce_only, postOnly, post_only, timeInForce, orderFlags, clientOrderId, ...query } =
      params;
    // The quantity is rounded by the same helper as in the signed message, so the two agree.
    const signed = {
      symbol: market.id,
      nonce,
      side: side === 'buy' ? 'BID' : 'ASK',
      orderType: type.toUpperCase(),
      quantity: this.amountToPrecision(symbol, amount),
      price: price ? this.priceToPrecision(symbol, price) : '',
      ...this.signOrder('createOrder', nonce, { market, type, side, amount, price }),
    };
    return this.withUnsigned(signed, {
      orderFlags: this.flagOf(type === 'market', params),
      clientId: clientOrderId,
      ...this.refuseUnreadParameters('createOrder', query),
    });
  }

  /** An order has room for one flag. */
  private flagOf(isMarket: boolean, params: Dict): Str {
    const isPostOnly = this.isPostOnly(isMarket, undefined, params);
    const timeInForce = this.safeStringUpper(params, 'timeInForce');
    if (timeInForce !== 'PO' && timeInForce !== 'IOC')
      this.refuseUnreadParameters('createOrder', { timeInForce });
    // Each entry is a flag name or a falsy value that is filtered out. The same flag asked for
    // twice counts once, so postOnly with orderFlags "POST_ONLY" passes, while reduceOnly with
    // "IOC" leaves two and throws. With none, the result is undefined.
    const asked = [
      this.safeValue2(params, 'reduceOnly', 'reduce_only') && 'REDUCE_ONLY',
      isPostOnly && 'POST_ONLY',
      timeInForce === 'IOC' && 'IOC',
      params.orderFlags,
    ];
    const [flag, second] = this.unique(asked.filter(Boolean));
    if (second === undefined) return flag;
    throw new NotSupported(`${this.id} createOrder() does not support ${flag} together with ${second}`);
  }

  editOrderRequest(
    nonce: number,
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    this.checkRequiredArgument('editOrder', id || undefined, 'id');
    const market = this.market(symbol);
    // Type and side do not appear as fields of this body, but they are needed for the signed
    // message.
    const signed = {
      orderId: id,
      nonce,
      updatedQuantity: this.amountToPrecision(symbol, amount),
      updatedPrice: this.priceToPrecision(symbol, price),
      ...this.signOrder('editOrder', nonce, { market, type, side, amount, price }),
    };
    return this.withUnsigned(signed, this.refuseUnreadParameters('editOrder', params));
  }

  cancelOrderRequest(id: string): Dict {
    this.checkRequiredCredentials();
    // Only the id is signed, as an 8-byte number, so it must be the text of a whole number.
    return { orderId: id, signature: this.signMessage(this.numberToBE(id, 8), this.privateKey) };
  }
}
