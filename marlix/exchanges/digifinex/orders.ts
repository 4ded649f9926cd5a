/*
 * Places single orders and batches, and turns raw order records of pairs and swaps into unified
 * orders. Both ways of placing load the markets, split the margin mode off the parameters and let
 * createOrderRequest build each request before an endpoint is chosen. Their results take amount
 * and price from what the caller asked, and the id from the answer. parseOrder serves these paths
 * and the order queries alike, branching where swaps and pairs use different fields.
 */
import { BadRequest, NotSupported } from '../../base/errors.ts';
import type {
  Dict,
  Market,
  Num,
  Order,
  OrderRequest,
  OrderSide,
  OrderType,
  Str,
} from '../../base/records.ts';
import { swapSides } from './marketData.ts';
import { DigifinexOrderRequests, marketBuyTerms } from './orderRequests.ts';

const orderStatuses = { '0': 'open', '1': 'open', '2': 'closed', '3': 'canceled', '4': 'canceled' };

/** What the `order_type` of a swap order tells. */
const limitCodes = [0, 1, 4, 5, 9, 10];
/**
 * Read together with limitCodes: 9 is in both, so it is a limit order with FOK, while 13 is only
 * here and so is a market order with IOC.
 */
const codesByTimeInForce = { FOK: [9, 10, 11, 12, 15], IOC: [1, 2, 3, 4, 13], GTC: [6, 7, 8, 14] };

/** Places orders, and reads what the exchange tells of them. */
export class DigifinexOrders extends DigifinexOrderRequests {
  /** Only orders on swaps know `reduceOnly` and the times in force "IOC" and "FOK". */
  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [marginMode, query] = this.handleMarginModeAndParams('createOrder', params);
    // The margin mode goes back in under its plain name, after the other parameters, so that
    // routeOf inside createOrderRequest can tell margin from spot.
    const request = this.createOrderRequest(symbol, type, side, amount, price, { ...query, marginMode });
    let response;
    // A swap request has no `market` field, so swaps are told by the market itself. For pairs that
    // field holds the family that createOrderRequest settled on.
    if (market.swap) response = await this.privateSwapPostTradeOrderPlace(request);
    else if (request.market === 'margin') response = await this.privateSpotPostMarginOrderNew(request);
    else response = await this.privateSpotPostSpotOrderNew(request);
    // The id must be there before anything is returned. The fields after the spread replace
    // whatever parseOrder made of the answer, and askedAmount gets the caller's untouched
    // parameters because it has to see the market buy option.
    return {
      ...this.requireOrderId(this.parseOrder(response, market)),
      symbol: market.symbol,
      type,
      side,
      amount: this.askedAmount({ symbol, type, side, amount, params }, marketBuyTerms),
      price,
    };
  }

  /** All on one market, and all on margin or none. `params` hold for each order. */
  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOfBatch('createOrders', orders);
    const requests = orders.map(({ symbol, type, side, amount, price, params: own }) => {
      // An order's own parameters win over the shared ones: postOnly true for the batch and false
      // on one order gives false for that order.
      const [marginMode, query] = this.handleMarginModeAndParams('createOrders', { ...params, ...own });
      return this.createOrderRequest(symbol, type, side, amount!, price, { ...query, marginMode });
    });
    // A batch on pairs names its account once, so spot and margin orders cannot be mixed. Swap
    // requests have no `market`, which leaves the set with the single value undefined, and the
    // check passes.
    const [account, ...otherAccounts] = new Set(requests.map((request) => request.market));
    if (otherAccounts.length > 0) {
      throw new BadRequest(
        `${this.id} createOrders() requires all orders to have the same margin mode (isolated or cross)`,
      );
    }
    // The swap endpoint takes the bare array. The one for pairs takes account and symbol once,
    // with the orders as JSON text in `list`.
    const response = market.swap
      ? await this.privateSwapPostTradeBatchOrder(requests)
      : await this.privateSpotPostMarketOrderBatchNew({
          market: account,
          symbol: market.id,
          list: this.json(requests),
        });
    const list = this.safeList(response, market.swap ? 'data' : 'order_ids');
    // Ids are matched to orders by position, so the requests must keep the order of the argument.
    const ids = orders.map((_, index) => this.safeText(list, index));
    // One id is enough to go on. With three orders and an id missing for the second, the first and
    // third are parsed and the second becomes a rejected order at its own place.
    this.requireOrderProof(ids.some(Boolean), 'createOrders');
    return orders.map((order, index) => {
      if (ids[index] === undefined) return this.rejectedOrder(response, market);
      const asked = { ...order, params: { ...params, ...order.params } };
      const amount = this.askedAmount(asked, marketBuyTerms);
      // Built with field names that parseOrder reads for both kinds of market, so one record
      // serves swaps and pairs.
      const raw = { order_id: ids[index], instrument_id: market.id, amount, price: order.price };
      return this.parseOrder(raw, market);
    });
  }

  override async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    await this.loadMarkets();
    if (!this.market(symbol).spot) {
      throw new NotSupported(`${this.id} createMarketBuyOrderWithCost() supports spot orders only`);
    }
    // The cost travels in the place of the amount. The option comes after the caller's parameters,
    // so they cannot turn it back on and have the cost multiplied by a price.
    return this.createOrder(symbol, 'market', 'buy', cost, undefined, {
      ...params,
      createMarketBuyOrderRequiresPrice: false,
    });
  }

  /**
   * Accepts the field names of both families, and also the short answer to a placement, where the
   * id may stand under `data`. The market passed in is what the symbol falls back on when the
   * record names none.
   */
  override parseOrder(raw: Dict, market?: Market): Order {
    const own = this.safeMarket(this.safeString2(raw, 'symbol', 'instrument_id'), market);
    const terms = own.swap
      ? this.swapTermsOf(raw)
      : {
          timestamp: this.safeTimestamp(raw, 'created_date'),
          lastTradeTimestamp: this.safeTimestamp(raw, 'finished_date'),
          ...this.sideAndTypeOf(this.safeString(raw, 'type')),
        };
    return this.safeOrder(
      {
        id: this.safeString2(raw, 'order_id', 'data'),
        symbol: own.symbol,
        ...terms,
        price: this.safeString(raw, 'price'),
        amount: this.safeString2(raw, 'amount', 'size'),
        filled: this.safeString2(raw, 'executed_amount', 'filled_qty'),
        average: this.safeString2(raw, 'avg_price', 'price_avg'),
        status: this.parseOrderStatus(this.safeString2(raw, 'status', 'state')),
        fee: { cost: this.safeString(raw, 'fee') },
        info: raw,
      },
      own,
    );
  }

  /**
   * Types 3 and 4 are the closing directions that createOrderRequest writes for `reduceOnly`. A
   * record with type 4 and order_type 9 reads as reduceOnly, limit and FOK. Without an order_type
   * the spread adds nothing, so an unknown type is left out and not reported as "market".
   */
  private swapTermsOf(raw: Dict): Dict {
    const direction = this.safeText(raw, 'type');
    const code = this.safeInteger(raw, 'order_type');
    return {
      timestamp: this.safeInteger(raw, 'insert_time'),
      lastTradeTimestamp: this.safeInteger(raw, 'time_stamp'),
      side: this.translate(swapSides, direction),
      reduceOnly: direction && ['3', '4'].includes(direction),
      ...(code !== undefined && {
        type: limitCodes.includes(code) ? 'limit' : 'market',
        timeInForce: Object.entries(codesByTimeInForce).find(([, codes]) => codes.includes(code))?.[0],
      }),
    };
  }

  parseOrderStatus(status: Str): Str {
    return this.translate(orderStatuses, status);
  }
}
