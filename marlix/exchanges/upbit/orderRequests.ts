import { ArgumentsRequired, ExchangeError, InvalidOrder } from '../../base/errors.ts';
import type { Dict, Num, OrderSide, OrderType } from '../../base/records.ts';
import { UpbitMarketData } from './marketData.ts';

/** Placing and replacing an order differ in the names of fields and parameters, and in the words of refusals. */
const creation = {
  methodName: 'createOrder',
  prefix: '',
  typeNames: ['ordType', 'ord_type'],
  clientIdName: 'clientOrderId',
  timeNames: ['timeInForce', 'time_in_force'],
  lacksLimit: 'the limit type order in createOrder() is required price and amount.',
  lacksAmount: 'the market sell type order in createOrder() is required amount.',
  lacksBestAmount: 'the best sell type order in createOrder() is required amount.',
};

const replacement: typeof creation = {
  methodName: 'editOrder',
  prefix: 'new_',
  typeNames: ['newOrdType', 'new_ord_type', 'ordType'],
  clientIdName: 'newClientOrderId',
  timeNames: ['newTimeInForce', 'new_time_in_force', 'timeInForce'],
  lacksLimit: 'editOrder() is required price and amount to create limit type order.',
  lacksAmount: 'editOrder() is required amount to create market sell type order.',
  lacksBestAmount: 'editOrder() is required amount to create best sell order.',
};

type Wording = typeof creation;
type Terms = [symbol: string, type: OrderType, side: OrderSide, amount: Num, price: Num, params: Dict];

/** Builds the requests that place and replace orders. */
export class UpbitOrderRequests extends UpbitMarketData {
  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    return {
      market: this.marketId(symbol),
      side: side === 'buy' ? 'bid' : 'ask',
      ...this.newOrder(creation, symbol, type, side, amount, price, params),
    };
  }

  /** The new order has the market and the side of the old one; `side` only tells how it is sized. */
  editOrderRequest(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const { clientOrderId, ...rest } = params;
    if (!id && !clientOrderId) {
      throw new ArgumentsRequired(`${this.id} editOrder() is required id or clientOrderId.`);
    }
    return {
      ...(id ? { prev_order_uuid: id } : { prev_order_identifier: clientOrderId }),
      ...this.newOrder(replacement, this.symbol(symbol), type, side, amount, price, rest),
    };
  }

  /** What a market buy spends, at the precision of the market. */
  calcOrderPrice(symbol: string, amount: Num, price?: Num, params: Dict = {}): string {
    const [needsPrice] = this.handleOptionAndParams(
      params,
      'createOrder',
      'createMarketBuyOrderRequiresPrice',
    );
    if (needsPrice === false && !this.valueIsDefined(amount ?? params.cost)) {
      throw new ArgumentsRequired(
        `${this.id} When createMarketBuyOrderRequiresPrice is false, "amount" is required and should be the total quote amount to spend.`,
      );
    }
    const [cost] = this.marketBuyCost(amount, price, params, {
      refusal:
        'createOrder() requires the price and amount argument for market buy orders to calculate the total cost to spend (amount * price), alternatively set the createMarketBuyOrderRequiresPrice option or param to false and pass the cost to spend (quote quantity) in the amount argument',
    });
    return this.costToPrecision(symbol, cost);
  }

  private newOrder(wording: Wording, ...order: Terms): Dict {
    const [, type, side, , , params] = order;
    const { methodName, prefix, typeNames, clientIdName, timeNames } = wording;
    const isBest = this.safeStringN(params, typeNames) === 'best';
    const preventionNames = ['selfTradePrevention', `${prefix}smp_type`];
    const prevention = this.safeStringN(params, preventionNames);
    const timeInForce = this.timeInForceOf(wording, type, isBest, params);
    if (timeInForce === 'post_only' && prevention !== undefined) {
      throw new ExchangeError(
        `${this.id} ${methodName}() does not support post_only and selfTradePrevention simultaneously.`,
      );
    }
    const fields = {
      ...this.sizeOfOrder(wording, isBest, ...order),
      identifier: this.safeText(params, clientIdName),
      smp_type: prevention,
      time_in_force: timeInForce,
    };
    const isByCost = side === 'buy' && (isBest || type === 'market');
    const rest = this.omit(
      params,
      [
        clientIdName,
        'postOnly',
        'post_only',
        'createMarketBuyOrderRequiresPrice',
        ...timeNames,
        ...preventionNames,
      ],
      isBest ? typeNames : [],
      isByCost ? 'cost' : [],
    );
    return {
      ...Object.fromEntries(Object.entries(fields).map(([name, value]) => [prefix + name, value])),
      ...this.refuseUnreadParameters(methodName, rest),
    };
  }

  private timeInForceOf({ methodName, timeNames }: Wording, type: OrderType, isBest: boolean, params: Dict) {
    const timeInForce = this.safeStringLowerN(params, timeNames);
    if (this.isPostOnly(type === 'market', timeInForce === 'post_only', { ...params, timeInForce })) {
      if (isBest) throw new InvalidOrder(`${this.id} postOnly orders are only supported for limit orders`);
      return 'post_only';
    }
    if (timeInForce === 'ioc' || timeInForce === 'fok') return timeInForce;
    this.refuseUnreadParameters(methodName, { timeInForce });
    if (!isBest) return undefined;
    throw new ArgumentsRequired(
      `${this.id} ${methodName}() requires a timeInForce parameter for best type orders`,
    );
  }

  /** A purchase at the market or at the best price has what it spends in `price`. */
  private sizeOfOrder(wording: Wording, isBest: boolean, ...order: Terms): Dict {
    const [symbol, type, side, amount, price, params] = order;
    const { methodName } = wording;
    const lacking = (text: string) => new ArgumentsRequired(`${this.id} ${text}`);
    if (type !== 'limit' && type !== 'market') {
      throw new InvalidOrder(
        `${this.id} ${methodName}() supports only limit or market types in the type argument.`,
      );
    }
    if (type === 'limit' && (!this.valueIsDefined(price) || !this.valueIsDefined(amount))) {
      throw lacking(wording.lacksLimit);
    }
    if (type === 'limit' && !isBest) {
      return {
        ord_type: type,
        price: this.priceToPrecision(symbol, price),
        volume: this.amountToPrecision(symbol, amount),
      };
    }
    this.checkRequiredArgument(methodName, side, 'side', ['buy', 'sell']);
    if (side === 'buy') {
      const cost = this.calcOrderPrice(symbol, amount, price, params);
      return { ord_type: isBest ? 'best' : 'price', price: cost };
    }
    if (!this.valueIsDefined(amount)) throw lacking(isBest ? wording.lacksBestAmount : wording.lacksAmount);
    return { ord_type: isBest ? 'best' : type, volume: this.amountToPrecision(symbol, amount) };
  }
}
