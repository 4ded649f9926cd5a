/*
 * Sends orders and changes to the exchange, and turns its answers into unified orders. Placing and
 * changing follow one path: load the markets, let the inherited builder make the request, send it
 * through the table of endpoints, and parse the single record that comes back. Reading first
 * decides between contract and spot, because the two name and scale their numbers differently. The
 * lookups of the derived class use the same table and parsers.
 */
import type { Dict, Market, Num, Order, OrderSide, OrderType, Str } from '../../base/records.ts';
import { timesInForce } from './options.ts';
import { PhemexOrderRequests } from './orderRequests.ts';

/**
 * The exchange states a status as a word or as a digit in text, so both are keys here. An order
 * that is triggered or partly filled still counts as open.
 */
const orderStatuses = {
  Created: 'open',
  Init: 'open',
  Untriggered: 'open',
  Deactivated: 'canceled',
  Triggered: 'open',
  Rejected: 'rejected',
  New: 'open',
  PartiallyFilled: 'open',
  Filled: 'closed',
  Canceled: 'canceled',
  Suspended: 'canceled',
  '0': 'open',
  '1': 'open',
  '2': 'canceled',
  '3': 'open',
  '4': 'rejected',
  '5': 'open',
  '6': 'open',
  '7': 'closed',
  '8': 'canceled',
};

/**
 * Covers the digits only. Sides that come as words are put in lower case by the caller before they
 * get here.
 */
const orderSides = { '1': 'buy', '2': 'sell' };

/** Only the orders of contracts tell a profit. */
const contractKeys = ['closedPnl', 'closedPnlRv', 'totalPnlRv'];

/** The endpoints of each operation: for swaps with plain numbers, for the other swaps, and for spot. */
const routes = {
  createOrder: ['privatePostGOrders', 'privatePostOrders', 'privatePostSpotOrders'],
  editOrder: ['privatePutGOrdersReplace', 'privatePutOrdersReplace', 'privatePutSpotOrders'],
  cancelOrder: ['privateDeleteGOrdersCancel', 'privateDeleteOrdersCancel', 'privateDeleteSpotOrders'],
  cancelAllOrders: ['privateDeleteGOrdersAll', 'privateDeleteOrdersAll', 'privateDeleteSpotOrdersAll'],
  fetchOrder: [
    'privateGetApiDataGFuturesOrdersByOrderId',
    'privateGetExchangeOrder',
    'privateGetApiDataSpotsOrdersByOrderId',
  ],
  fetchOrders: [
    'privateGetExchangeOrderV2OrderList',
    'privateGetExchangeOrderList',
    'privateGetApiDataSpotsOrders',
  ],
  fetchOpenOrders: ['privateGetGOrdersActiveList', 'privateGetOrdersActiveList', 'privateGetSpotOrders'],
} as const;

/** Places and changes orders, and reads what the exchange tells of them. */
export class PhemexOrders extends PhemexOrderRequests {
  protected sendFor(operation: keyof typeof routes, market: Market, request: Dict): Promise<Dict> {
    // The position in each row of `routes` carries the meaning, so a new row must keep the order:
    // plain swap, scaled swap, spot.
    const [ofPlainSwap, ofScaledSwap, ofSpot] = routes[operation];
    // Spot is settled first, so that `hasPlainNumbers` only has to tell the two kinds of swap
    // apart.
    if (market.spot) return this[ofSpot](request);
    return this[this.hasPlainNumbers(market) ? ofPlainSwap : ofScaledSwap](request);
  }

  /**
   * A spot market order with a `cost`, and a purchase with a `price`, is sized in the quote currency. On swaps a
   * trigger needs `triggerDirection`, and `stopLoss` and `takeProfit` attach exits.
   */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    // The request builder looks the market up synchronously, so this has to be finished first.
    await this.loadMarkets();
    const market = this.market(symbol);
    // Bad arguments throw here, before anything is sent.
    const request = this.createOrderRequest(symbol, type, side, amount, price, params);
    const response = await this.sendFor('createOrder', market, request);
    return this.requireOrderId(this.parseOrder(this.recordOf(response.data), market));
  }

  override async editOrder(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Only amount, price and parameters can change the order; what is not given is left for the
    // builder to skip.
    const request = this.editOrderRequest(id, symbol, amount, price, params);
    const response = await this.sendFor('editOrder', market, request);
    return this.requireOrderId(this.parseOrder(this.recordOf(response.data), market), 'editOrder');
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }

  parseOrderSide(side: Str): Str {
    return this.translate(orderSides, side);
  }

  /**
   * "PostOnly" becomes "PO", and both order parsers derive `postOnly` from that short form.
   */
  parseTimeInForce(timeInForce: Str): Str {
    return this.translate(timesInForce, timeInForce);
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    // The keys help where the symbol does not lead to a swap. Their mere presence is enough, even
    // with an empty value.
    const isContract = own.swap || contractKeys.some((key) => Object.hasOwn(raw, key));
    return isContract ? this.parseSwapOrder(raw, market) : this.parseSpotOrder(raw, market);
  }

  parseSpotOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    // Spot answers hold scaled numbers only, and three scales are in play: one for base quantities
    // and fees, one for prices, and one for sums in the quote currency.
    const scaled = this.scaledFields(raw, own);
    const timeInForce = this.parseTimeInForce(this.safeString(raw, 'timeInForce'));
    // Read ahead so that an order without a fee gets no fee record instead of one with an
    // undefined cost.
    const fee = scaled.value('cumFeeEv');
    // Where several names are passed, the answers may use one or another for the same figure. A
    // stop price of 0 means that there is no trigger, so it is dropped. `cost` is read with
    // `ratio` and not with `value`; `quoteSize` refuses to size in the quote currency where those
    // two scales differ.
    return this.safeOrder(
      {
        id: this.safeString(raw, 'orderID'),
        clientOrderId: this.safeString(raw, 'clOrdID'),
        timestamp: this.timeOf(raw, 'actionTimeNs', 'createTimeNs'),
        symbol: own.symbol,
        type: this.parseOrderType(this.safeString(raw, 'ordType')),
        side: this.safeStringLower(raw, 'side'),
        status: this.parseOrderStatus(this.safeString(raw, 'ordStatus')),
        timeInForce,
        postOnly: timeInForce === 'PO',
        price: scaled.price('priceEp'),
        average: scaled.price('avgPriceEp'),
        triggerPrice: this.omitZero(scaled.price('stopPxEp')),
        amount: scaled.value('baseQtyEv'),
        filled: scaled.value('cumBaseQtyEv', 'cumBaseValueEv'),
        remaining: this.omitZero(scaled.value('leavesBaseQtyEv')),
        cost: scaled.ratio('cumQuoteValueEv', 'cumQuoteQtyEv', 'quoteQtyEv'),
        fee: fee && { cost: fee, currency: this.safeCurrencyCode(this.safeString(raw, 'feeCurrency')) },
        info: raw,
      },
      own,
    );
  }

  /** What a waiting order of a swap waits for. */
  protected swapTriggerPrice(raw: Dict, market: Market): Str {
    // Zero counts as absent, so a plain price of "0" does not hide the scaled one that is tried
    // next.
    const plain = this.omitZero(this.safeString2(raw, 'stopPx', 'stopPxRp'));
    return plain ?? this.omitZero(this.fromEp(this.safeString(raw, 'stopPxEp'), market));
  }

  /**
   * Reads both kinds of swap with one mapping, since their fields differ in name: `orderQty`
   * counts contracts of scaled swaps, `orderQtyRq` those with plain numbers.
   */
  parseSwapOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    const timeInForce = this.parseTimeInForce(this.safeString(raw, 'timeInForce'));
    // The creation time falls back to `createdAt` where there is no time in nanoseconds. A last
    // trade at time 0 means that nothing was traded yet and becomes undefined. A plain `priceRp`
    // wins over the scaled price. `reduceOnly` is true if either the instruction or the flag says
    // so.
    return this.safeOrder(
      {
        id: this.safeString2(raw, 'orderID', 'orderId'),
        clientOrderId: this.safeString2(raw, 'clOrdID', 'clOrdId'),
        timestamp: this.timeOf(raw, 'actionTimeNs') ?? this.safeInteger(raw, 'createdAt'),
        lastTradeTimestamp: this.timeOf(raw, 'transactTimeNs') || undefined,
        symbol: own.symbol,
        type: this.parseOrderType(this.safeString2(raw, 'orderType', 'ordType')),
        side: this.parseOrderSide(this.safeStringLower(raw, 'side')),
        status: this.parseOrderStatus(this.safeString(raw, 'ordStatus')),
        timeInForce,
        postOnly: timeInForce === 'PO',
        reduceOnly: raw.execInst === 'ReduceOnly' || this.safeBool(raw, 'reduceOnly'),
        price: this.safeText(raw, 'priceRp') ?? this.fromEp(this.safeString(raw, 'priceEp'), own),
        triggerPrice: this.swapTriggerPrice(raw, own),
        takeProfitPrice: this.safeString(raw, 'takeProfitRp'),
        stopLossPrice: this.safeString(raw, 'stopLossRp'),
        amount: this.safeString2(raw, 'orderQty', 'orderQtyRq'),
        filled: this.safeStringN(raw, ['cumQty', 'cumQtyRq', 'execQtyRq']),
        remaining: this.safeString2(raw, 'leavesQty', 'leavesQtyRq'),
        cost: this.safeString2(raw, 'cumValue', 'cumValueRv'),
        fee: this.plainFee(raw, own.quote),
        info: raw,
      },
      own,
    );
  }
}
