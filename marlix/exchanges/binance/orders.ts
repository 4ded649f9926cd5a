import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import type { LastingTerms } from '../../base/exchange/calls/replacedOrders.ts';
import type {
  Dict,
  EditOrderRequest,
  Market,
  Num,
  Order,
  OrderRequest,
  OrderSide,
  OrderType,
} from '../../base/records.ts';
import { BinanceOrderRequests } from './orderRequests.ts';
import { editing, endpointOf, keeperOf, placing } from './orderRoutes.ts';
import type { ProductLine, Routes } from './routing.ts';

const batches: Routes<Exclude<ProductLine, 'spot'>> = {
  option: 'eapiPrivatePostBatchOrders',
  linear: 'fapiPrivatePostBatchOrders',
  inverse: 'dapiPrivatePostBatchOrders',
};

/** Keeps what follows from reading options that the call has overruled. */
export const plainAccount = { type: 'spot', portfolioMargin: false };

/** Places and changes orders. */
export class BinanceOrders extends BinanceOrderRequests {
  /**
   * Reads `triggerPrice`, `stopLossPrice`, `takeProfitPrice`, `trailingPercent` (on spot with `stopLossOrTakeProfit`),
   * `trailingTriggerPrice`, `postOnly`, `reduceOnly`, `timeInForce`, `hedged`, `clientOrderId`, `selfTradePrevention`,
   * `marginMode` and `portfolioMargin`; on contracts also `triggerPriceType` ("mark" or "last"), on spot `cost`,
   * `icebergAmount`, `sor` and `test`. A spot market purchase that is given a price spends amount times price.
   */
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
    const { test, sor, SOR, ...query } = params;
    const isSmart = (sor ?? SOR) === true;
    const { account } = this.orderRoute('createOrder', market, query);
    if (account !== 'spot' && (test || isSmart)) {
      throw new NotSupported(
        `${this.id} createOrder() supports the parameter ${test ? 'test' : 'sor'} for plain spot orders only`,
      );
    }
    const request = this.createOrderRequest(symbol, type, side, amount, price, query);
    if (test) {
      const response = await this[isSmart ? 'privatePostSorOrderTest' : 'privatePostOrderTest'](request);
      return this.parseOrder(this.recordOf(response), market);
    }
    const isConditional = this.isConditionalOrder(query);
    if (keeperOf(account, isConditional) === 'algo') request.algoType = 'CONDITIONAL';
    const endpoint = isSmart ? 'privatePostSorOrder' : endpointOf(placing, account, isConditional);
    return this.requireOrderId(this.parseOrder(this.recordOf(await this[endpoint](request)), market));
  }

  /** Contracts of one type and sub-type. The result keeps their order; one that was refused is "rejected". */
  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    await this.loadMarkets();
    const markets = this.marketsOfBatch(orders);
    const line = this.lineOf(markets[0]!);
    if (line === 'spot') {
      throw new NotSupported(`${this.id} createOrders() does not support ${markets[0]!.type} orders`);
    }
    const [isPortfolio, query] = this.handlePortfolioMargin('createOrders', params);
    const hasPortfolioEntry = orders.some(
      (order) => this.handlePortfolioMargin('createOrder', order.params ?? {})[0],
    );
    if (line !== 'option' && (isPortfolio || hasPortfolioEntry)) {
      throw new NotSupported(`${this.id} createOrders() does not support portfolio margin orders`);
    }
    if (orders.some((order) => keeperOf(line, this.isConditionalOrder(order.params ?? {})) === 'algo')) {
      throw new NotSupported(
        `${this.id} createOrders() does not support futures orders that wait for a price: place them one by one`,
      );
    }
    const requests = orders.map(({ symbol, type, side, amount, price, params: own }) =>
      this.createOrderRequest(symbol, type, side, amount, price, own ?? {}),
    );
    const others = this.refuseUnreadParameters('createOrders', query);
    const batch = { [line === 'option' ? 'orders' : 'batchOrders']: requests };
    const response = await this[batches[line]]({ ...batch, ...others });
    return this.parseBatch('createOrders', response, (place) => markets[place]);
  }

  private marketsOfBatch(orders: OrderRequest[]): Market[] {
    const symbols = orders.map(({ symbol }) => symbol);
    return this.marketsForSymbols(this.marketSymbols(symbols, undefined, false, true, true));
  }

  override async createMarketOrderWithCost(symbol: string, side: OrderSide, cost: number, params: Dict = {}) {
    await this.loadMarkets();
    if (this.market(symbol).spot) return this.createSpotOrderWithCost(symbol, side, cost, params);
    throw new NotSupported(`${this.id} createMarketOrderWithCost() supports spot orders only`);
  }

  override async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createSpotOrderWithCost(symbol, 'buy', cost, params);
  }

  override async createMarketSellOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createSpotOrderWithCost(symbol, 'sell', cost, this.omit(params, 'quoteOrderQty'));
  }

  /** A spot order is replaced by a new one; of a futures order, quantity and price change in place. */
  override async editOrder(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (market.option)
      throw new NotSupported(`${this.id} editOrder() does not support ${market.type} orders`);
    return this[market.spot ? 'editSpotOrder' : 'editContractOrder'](
      id,
      symbol,
      type,
      side,
      amount,
      price,
      params,
    );
  }

  async editSpotOrder(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (!market.spot)
      throw new NotSupported(`${this.id} editSpotOrder() does not support ${market.type} orders`);
    const terms = [id, symbol, type, side, amount, price] as const;
    const [request, lasting] = await this.replacementRequest('editOrder', terms, params);
    const response = await this.privatePostOrderCancelReplace(request);
    const result = this.hasNewOrder(response) ? response.data : response;
    const order = this.parseOrder(this.safeDict(result, 'newOrderResponse', {}), market);
    return this.notePlainOrder(this.requireOrderId(order, 'editOrder'), request.type, lasting);
  }

  /** The request that replaces an order, and the parameters with what the old one was and they do not speak of. */
  protected async replacementRequest(
    methodName: string,
    terms: readonly [id: string, symbol: string, type: OrderType, side: OrderSide, amount: Num, price: Num],
    params: Dict,
  ): Promise<[request: Dict, params: Dict]> {
    const [, symbol, type] = terms;
    const request = this.editSpotOrderRequest(...terms, params);
    const lasting = this.withLastingTerms(
      type,
      params,
      await this.keepTrigger(methodName, symbol, type, request),
    );
    return [lasting === params ? request : this.editSpotOrderRequest(...terms, lasting), lasting];
  }

  /**
   * Before an order is replaced: a stop does not become a plain order. A take profit stays one, for the new trigger alone
   * would mean a stop loss.
   */
  private async keepTrigger(
    methodName: string,
    symbol: string,
    givenType: OrderType,
    request: Dict,
  ): Promise<LastingTerms> {
    const old = {
      id: request.cancelOrderId ?? '',
      symbol,
      type: request.type,
      params: { clientOrderId: request.cancelOrigClientOrderId },
      query: plainAccount,
    };
    const terms = await this.requirePlainOrder(methodName, old);
    if (!request.stopPrice || !/^(limit|market)$/i.test(givenType)) return terms;
    const order = await this.findReplacedOrder(methodName, old);
    if (order?.info.type?.startsWith('TAKE_PROFIT')) {
      request.type = request.type.replace('STOP_LOSS', 'TAKE_PROFIT');
    }
    return terms;
  }

  /** Once it has triggered, a stop rests on the book like any other order. */
  protected override isWaitingOrder(order: Order): boolean {
    return order.info.isWorking !== true && super.isWaitingOrder(order);
  }

  async editContractOrder(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    await this.loadMarkets();
    const market = this.market(symbol);
    const line = this.lineOf(market);
    if (line === 'spot' || line === 'option') {
      throw new NotSupported(`${this.id} editContractOrder() does not support ${market.type} orders`);
    }
    const { account, query } = this.futuresRoute('editContractOrder', line, params);
    if (account !== 'inverse' && !this.valueIsDefined(price) && query.priceMatch === undefined) {
      throw new ArgumentsRequired(
        `${this.id} editOrder() requires a price argument for portfolio margin and linear orders`,
      );
    }
    const request = this.editContractOrderRequest(id, symbol, type, side, amount, price, query);
    const { clientOrderId, newClientOrderId, origClientOrderId, ...rest } = query;
    const response = await this[editing[account]]({
      ...request,
      ...this.refuseUnreadParameters('editOrder', rest),
    });
    return this.requireOrderId(this.parseOrder(this.recordOf(response), market), 'editOrder');
  }

  /** Futures orders of one type and sub-type. Of an entry's parameters only its client order id is sent. */
  override async editOrders(orders: EditOrderRequest[], params: Dict = {}) {
    await this.loadMarkets();
    const withoutPortfolio = (given: Dict) => {
      const [isPortfolio, query] = this.handlePortfolioMargin('editOrders', given);
      if (!isPortfolio) return query;
      throw new NotSupported(`${this.id} editOrders() does not support portfolio margin orders`);
    };
    const batchOrders = orders.map(({ id, symbol, type, side, amount, price, params: own }) =>
      this.editContractOrderRequest(id, symbol, type, side, amount, price, withoutPortfolio(own ?? {})),
    );
    const markets = this.marketsOfBatch(orders);
    const { option, linear, type } = markets[0]!;
    if (option) throw new NotSupported(`${this.id} editOrders() does not support ${type} orders`);
    const others = this.refuseUnreadParameters('editOrders', withoutPortfolio(params));
    const endpoint = linear ? 'fapiPrivatePutBatchOrders' : 'dapiPrivatePutBatchOrders';
    return this.parseBatch(
      'editOrders',
      await this[endpoint]({ batchOrders, ...others }),
      (place) => markets[place],
    );
  }
}
