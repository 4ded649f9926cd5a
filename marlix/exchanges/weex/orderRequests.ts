/*
 * Turns the arguments of an order into the request body that the exchange expects, for spot and
 * for contract markets. Both builders first turn away arguments they cannot express, then assemble
 * the body, and finally pass the leftover parameters through `refuseUnreadParameters`. A contract
 * order takes one of two forms: a plain one, which may carry attached exits, or a conditional one
 * that waits for a trigger price. The `exits` table supplies the differing field names, so stop
 * loss and take profit share the same code. Nothing is posted here, so the builders also serve to
 * check an order beforehand.
 */
import { BadRequest, NotSupported } from '../../base/errors.ts';
import type { Dict, Num, OrderSide, OrderType, Str } from '../../base/records.ts';
import { defaultPartner } from './options.ts';
import { WeexOrderQueries } from './orderQueries.ts';

const triggerPriceTypes = { mark: 'MARK_PRICE', last: 'CONTRACT_PRICE' };

/** How each exit is written: as the type of an order of its own, and attached to another order. */
const exits = {
  stopLoss: { type: 'STOP', priceField: 'slTriggerPrice', priceTypeField: 'SlWorkingType' },
  takeProfit: { type: 'TAKE_PROFIT', priceField: 'tpTriggerPrice', priceTypeField: 'TpWorkingType' },
};

type Exit = keyof typeof exits;

const namingParameters = ['clientOrderId', 'partner', 'callerMethodName'];
const contractParameters = ['timeInForce', 'triggerPriceType', 'stopLossPriceType', 'takeProfitPriceType'];

/** Builds the requests of new orders, without sending them. */
export class WeexOrderRequests extends WeexOrderQueries {
  /**
   * A `clientOrderId` from the caller is used as it stands, without the partner prefix. Otherwise
   * each call makes a new id from the partner and `uuid22()`, so building the same order twice
   * gives two different ids.
   */
  private clientOrderIdOf(params: Dict): string {
    const partner = this.safeString(params, 'partner', defaultPartner);
    return this.safeText(params, 'clientOrderId') ?? `${partner}-${this.uuid22()}`;
  }

  /** Only under its own name, "POST_ONLY", does the exchange know such orders. */
  private refusePostOnly({ timeInForce }: Dict): void {
    // The pattern is anchored and ignores case: "PO" and "po" match, while "POST_ONLY" and "GTC"
    // do not. A missing value is tested as the text "undefined" and does not match either.
    if (/^po$/i.test(timeInForce)) this.refuseUnreadParameters('createOrder', { timeInForce });
  }

  createSpotOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    this.refusePostOnly(params);
    // A limit order needs a price, as the argument or in `params`. For other types a price given
    // as the argument goes to `refuseUnsentPrice`, because the body below carries one for limit
    // orders alone.
    if (type === 'limit') this.checkRequiredArgument('createOrder', price ?? params.price, 'price');
    else this.refuseUnsentPrice('createOrder', type, price);
    // A limit order without a `timeInForce` gets "GTC"; a market order gets none unless the caller
    // names one. The parameters already read are omitted before the rest is checked, or they would
    // count as unread.
    return {
      symbol: this.marketId(symbol),
      side: side.toUpperCase(),
      type: type.toUpperCase(),
      quantity: this.amountToPrecision(symbol, amount),
      price: type === 'limit' ? this.priceToPrecision(symbol, price) : undefined,
      timeInForce: params.timeInForce ?? (type === 'limit' ? 'GTC' : undefined),
      newClientOrderId: this.clientOrderIdOf(params),
      ...this.refuseUnreadParameters('createOrder', this.omit(params, namingParameters, 'timeInForce')),
    };
  }

  /** With `stopLossPrice` or `takeProfitPrice` it is a conditional order, and has a `triggerPrice`. */
  createContractOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    this.refusePostOnly(params);
    // This tests for "market" and not for "limit" as the spot builder does, because types such as
    // "stop" also reach this point and need a price.
    if (type !== 'market') this.checkRequiredArgument('createOrder', price ?? params.price, 'price');
    const [trigger, stopLossPrice, takeProfitPrice, afterPrices] = this.handleTriggerPricesAndParams(
      symbol,
      params,
    );
    if (trigger !== undefined)
      throw new NotSupported(`${this.id} createOrder() does not support the triggerPrice parameter`);
    // `stopLoss` and `takeProfit` are taken out here because they are objects describing attached
    // exits. Left in `rest`, they would land in the body in the caller's own form.
    const [reduceOnly, { stopLoss, takeProfit, ...rest }] = this.handleParamBool(afterPrices, 'reduceOnly');
    const triggerPrice = stopLossPrice ?? takeProfitPrice;
    // An order closes a position when it is reduce-only or has a trigger price, even if the caller
    // did not set `reduceOnly`. The choice of `positionSide` below depends on this.
    const isClosing = Boolean(reduceOnly || triggerPrice);
    // The conditional branch gets the original `params`, since its checks look at the prices and
    // objects that were already split off above. The two branches also name the client id
    // differently: `clientAlgoId` for a conditional order, `newClientOrderId` for a plain one.
    const terms = triggerPrice
      ? { triggerPrice, ...this.conditionalTerms(stopLossPrice ? 'stopLoss' : 'takeProfit', type, params) }
      : {
          timeInForce: params.timeInForce ?? (type === 'market' ? undefined : 'GTC'),
          newClientOrderId: this.clientOrderIdOf(params),
          ...this.attachedExit(symbol, 'stopLoss', stopLoss),
          ...this.attachedExit(symbol, 'takeProfit', takeProfit),
        };
    // The position side follows from side and purpose: a buy that opens is LONG, a buy that closes
    // is SHORT, a sell that opens is SHORT, and a sell that closes is LONG. `terms` must be spread
    // after `type`, because a conditional order replaces it there: "MARKET" becomes "STOP_MARKET"
    // for a stop loss.
    return {
      symbol: this.marketId(symbol),
      side: side.toUpperCase(),
      quantity: this.amountToPrecision(symbol, amount),
      type: type.toUpperCase(),
      price: type === 'market' ? undefined : this.priceToPrecision(symbol, price),
      positionSide: (side === 'buy') === isClosing ? 'SHORT' : 'LONG',
      reduceOnly,
      ...terms,
      ...this.refuseUnreadParameters('createOrder', this.omit(rest, namingParameters, contractParameters)),
    };
  }

  private conditionalTerms(exit: Exit, type: OrderType, params: Dict): Dict {
    this.checkConditionalOrder(params);
    // With a stop loss, "market" gives "STOP_MARKET" and "limit" gives "STOP". Any other type must
    // already equal the name built here, so "stop" passes with `stopLossPrice` but is refused with
    // `takeProfitPrice`.
    const ownType = exits[exit].type + (type === 'market' ? '_MARKET' : '');
    if (type !== 'limit' && type !== 'market' && type.toUpperCase() !== ownType) {
      throw new NotSupported(`${this.id} createOrder() does not support ${exit}Price with ${type} orders`);
    }
    // The price type meant for this exit wins over the general one: `stopLossPriceType` is read
    // before `triggerPriceType`.
    const priceType = this.safeString2(params, `${exit}PriceType`, 'triggerPriceType');
    return {
      type: ownType,
      clientAlgoId: this.clientOrderIdOf(params),
      [exits[exit].priceTypeField]: this.encodeTriggerPriceType(priceType),
    };
  }

  private checkConditionalOrder({ callerMethodName, timeInForce, ...params }: Dict): void {
    if (callerMethodName === 'createOrders') {
      throw new NotSupported(`${this.id} createOrders() does not support stop loss and take profit orders`);
    }
    if (timeInForce) {
      throw new BadRequest(
        `${this.id} createOrder() cannot use timeInForce parameter with stopLoss and takeProfit orders`,
      );
    }
    if (params.stopLoss || params.takeProfit) {
      throw new BadRequest(
        `${this.id} createOrder() cannot use both stopLossPrice/takeProfitPrice parameters and stopLoss/takeProfit objects in params at the same time`,
      );
    }
    // Without this check the stop loss would win silently, since the builder takes `stopLossPrice
    // ?? takeProfitPrice` as its single trigger price.
    if (params.stopLossPrice && params.takeProfitPrice) {
      throw new BadRequest(
        `${this.id} createOrder() cannot use both stopLossPrice and takeProfitPrice parameters at the same time`,
      );
    }
  }

  /** It closes the whole order's amount at the market. */
  private attachedExit(symbol: string, exit: Exit, terms: Dict | undefined): Dict {
    // Spreading an empty object adds no fields, so the caller can ask for both exits without
    // testing which were given.
    if (!terms) return {};
    const triggerPrice = this.safeText(terms, 'triggerPrice');
    if (triggerPrice === undefined || this.safeText(terms, 'price') !== undefined) {
      throw new NotSupported(
        `${this.id} createOrder() takes ${exit} with a triggerPrice, and without a price`,
      );
    }
    // A stop loss of `{ triggerPrice: 90, triggerPriceType: 'mark' }` becomes `slTriggerPrice`,
    // holding 90 at the market's precision, and `SlWorkingType`, holding "MARK_PRICE".
    return {
      [exits[exit].priceField]: this.priceToPrecision(symbol, triggerPrice),
      [exits[exit].priceTypeField]: this.encodeTriggerPriceType(
        this.safeString2(terms, 'triggerPriceType', 'priceType'),
      ),
    };
  }

  encodeTriggerPriceType(priceType: Str): Str {
    return this.translate(triggerPriceTypes, priceType);
  }
}
