import { ArgumentsRequired, InvalidOrder, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Dict, Market, Num, Order, OrderRequest, OrderSide, OrderType } from '../../base/records.ts';
import { HtxOrderQueries, marketOrderTypes } from './orderQueries.ts';

/** What a margin order names as its origin. */
const marginSources = { cross: 'super-margin-api', isolated: 'margin-api', c2c: 'c2c-margin-api' };

type Condition = 'trigger' | 'stopLoss' | 'takeProfit' | 'trailing';

/** The parameters that make a contract order wait. */
const conditionKeys: { [condition in Condition]: string[] } = {
  trigger: ['triggerPrice', 'stopPrice', 'trigger_price'],
  stopLoss: ['stopLossPrice', 'sl_trigger_price'],
  takeProfit: ['takeProfitPrice', 'tp_trigger_price'],
  trailing: ['trailingPercent', 'callback_rate'],
};

const inverseOrderEndpoints = {
  swap: {
    ordinary: 'contractPrivatePostSwapApiV1SwapOrder',
    trigger: 'contractPrivatePostSwapApiV1SwapTriggerOrder',
    stopLoss: 'contractPrivatePostSwapApiV1SwapTpslOrder',
    takeProfit: 'contractPrivatePostSwapApiV1SwapTpslOrder',
    trailing: 'contractPrivatePostSwapApiV1SwapTrackOrder',
  },
  future: {
    ordinary: 'contractPrivatePostApiV1ContractOrder',
    trigger: 'contractPrivatePostApiV1ContractTriggerOrder',
    stopLoss: 'contractPrivatePostApiV1ContractTpslOrder',
    takeProfit: 'contractPrivatePostApiV1ContractTpslOrder',
    trailing: 'contractPrivatePostApiV1ContractTrackOrder',
  },
} as const;

const conditions = Object.keys(conditionKeys) as Condition[];
const clientOrderIdKeys = ['client_order_id', 'clientOrderId', 'algo_client_order_id'];

/** What a contract order says in other words. */
const consumedKeys = [
  'reduceOnly',
  'triggerPrice',
  'triggerDirection',
  'stopPrice',
  'stopLossPrice',
  'takeProfitPrice',
  'stopLoss',
  'takeProfit',
  'triggerType',
  'leverRate',
  'timeInForce',
  'leverage',
  'trailingPercent',
  'hedged',
  'subType',
  'defaultSubType',
];

const isAttached = (params: Dict) => params.stopLoss !== undefined || params.takeProfit !== undefined;

/** Order entry. */
export class HtxOrders extends HtxOrderQueries {
  async createSpotOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Dict> {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (params.trailingPercent !== undefined) {
      throw new NotSupported(`${this.id} createOrder() does not support trailing orders for spot markets`);
    }
    if (isAttached(params) || params.stopLossPrice !== undefined || params.takeProfitPrice !== undefined) {
      throw new NotSupported(
        `${this.id} createOrder() does not support stop-loss and take-profit orders for spot markets`,
      );
    }
    const [marginMode, afterMode] = this.handleMarginModeAndParams('createOrder', params);
    const [orderType, trigger, afterType] = this.spotOrderType(symbol, type, side, afterMode);
    const isMarketBuy = orderType === 'market' && side === 'buy';
    const [cost, afterCost] = isMarketBuy
      ? this.marketBuyCost(amount, price, afterType)
      : [undefined, afterType];
    const isLimit = this.safeBool(this.options.spot.limitOrderTypes, orderType);
    if (isLimit) this.checkRequiredArgument('createOrder', price ?? params.price, 'price');
    const query = this.refuseUnreadParameters('createOrder', afterCost);
    const clientOrderId = this.safeString2(query, 'clientOrderId', 'client-order-id');
    return {
      'account-id': await this.fetchAccountIdByType(market.type, marginMode, symbol, query),
      symbol: market.id,
      type: `${side}-${orderType}`,
      'client-order-id': clientOrderId ?? this.brokerId() + this.uuid(),
      source: this.safeString(marginSources, marginMode ?? ''),
      amount: isMarketBuy ? this.costToPrecision(symbol, cost) : this.amountToPrecision(symbol, amount),
      price: isLimit ? this.priceToPrecision(symbol, price) : undefined,
      ...trigger,
      ...this.omit(query, 'accountId', 'clientOrderId', 'client-order-id'),
    };
  }

  /** The exchange's order type behind the side, the fields of a trigger, and the parameters without both. */
  private spotOrderType(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    params: Dict,
  ): [type: string, trigger: Dict, params: Dict] {
    const ownType = type.replace('buy-', '').replace('sell-', '');
    const isMarket = ownType === 'market';
    const [isPostOnly, afterPostOnly] = this.handlePostOnly(isMarket, ownType === 'limit-maker', params);
    const [direction, afterDirection] = this.handleTriggerDirectionAndParams(afterPostOnly, undefined, true);
    const timeInForce = this.safeStringUpper(afterDirection, 'timeInForce', 'GTC');
    const triggerKeys = ['triggerPrice', 'stopPrice', 'stop-price'];
    const triggerPrice = this.safeStringN(params, triggerKeys);
    const rest = this.omit(afterDirection, [...triggerKeys, 'operator', 'timeInForce']);
    const isStop = this.safeBool(this.options.spot.stopOrderTypes, ownType, false);
    const ending = timeInForce === 'FOK' && !ownType.endsWith('-fok') ? '-fok' : '';
    // Post-only and IOC are types here, and would replace any other.
    const replacement = isPostOnly ? 'limit-maker' : timeInForce === 'IOC' && !isMarket ? 'ioc' : undefined;
    if (replacement && !isStop && ownType !== 'limit' && ownType !== replacement) {
      throw new NotSupported(`${this.id} createOrder() cannot place a ${type} order as ${replacement}`);
    }
    if (!['IOC', 'FOK'].includes(timeInForce)) this.refuseUnreadParameters('createOrder', { timeInForce });

    if (triggerPrice === undefined) {
      if (isStop) {
        throw new ArgumentsRequired(`${this.id} createOrder() requires a triggerPrice for a trigger order`);
      }
      return [replacement ?? ownType + ending, {}, rest];
    }
    if (!isStop && ownType !== 'limit' && ownType !== 'limit-fok') {
      throw new NotSupported(`${this.id} createOrder() does not support ${type} orders`);
    }
    this.checkTriggerTerms(isPostOnly, timeInForce, ['IOC']);
    const isAbove = direction === undefined ? side === 'buy' : direction === 'ascending';
    const trigger = {
      'stop-price': this.priceToPrecision(symbol, triggerPrice),
      operator: this.safeString(params, 'operator', isAbove ? 'gte' : 'lte'),
    };
    return [(isStop ? ownType : `stop-${ownType}`) + ending, trigger, rest];
  }

  /** Which kind of waiting order the parameters make of a contract order, if any. */
  private conditionOf(params: Dict): Condition | undefined {
    const [condition, other] = conditions.filter(
      (name) => this.safeValueN(params, conditionKeys[name]) !== undefined,
    );
    if (other === undefined) return condition;
    throw new NotSupported(
      `${this.id} createOrder() does not support a ${condition} together with a ${other}`,
    );
  }

  createContractOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    const condition = this.conditionOf(params);
    const isMarket = type === 'market';
    const [isPostOnly, afterPostOnly] = this.handlePostOnly(isMarket, type === 'post_only', params);
    const given = this.safeStringLower2(afterPostOnly, 'timeInForce', 'time_in_force', 'gtc');
    if (condition) {
      this.checkTriggerTerms(isPostOnly, given.toUpperCase(), condition === 'trigger' ? ['IOC'] : []);
    }
    // A market order never waits in the book anyway.
    const timeInForce = isMarket && given === 'ioc' ? 'gtc' : given;
    const ownType = isPostOnly ? 'post_only' : type;
    // Inverse markets take the time in force for a type.
    const orderType = !market.linear && ['ioc', 'fok'].includes(timeInForce) ? timeInForce : ownType;
    const isOfType = orderType === timeInForce && condition !== 'trailing';
    if (!market.linear && !isOfType) this.refuseUnreadParameters('createOrder', { timeInForce });
    if (type !== 'limit' && type !== orderType) {
      throw new NotSupported(`${this.id} createOrder() cannot place a ${type} order as ${orderType}`);
    }

    const [marginMode, afterMode] = this.handleMarginModeAndParams('createOrder', afterPostOnly, 'cross');
    // Conditional orders in inverse markets have no such id.
    const clientOrderId = market.linear || !condition ? this.contractClientOrderId(params) : undefined;
    const isReduceOnly = this.safeBool2(params, 'reduceOnly', 'reduce_only', false);
    const isStop = condition === 'stopLoss' || condition === 'takeProfit';
    const isHedged = this.safeBool(params, 'hedged', false);
    const isClosing = isReduceOnly || isStop;
    const opensLong = (side === 'buy') !== isClosing;
    if (!market.linear && isAttached(params)) {
      throw new NotSupported(`${this.id} createOrder() cannot attach stops to orders in inverse markets`);
    }
    // A stop order has its own prices in the fields of attached stops.
    if (isStop)
      this.refuseUnreadParameters('createOrder', {
        stopLoss: params.stopLoss,
        takeProfit: params.takeProfit,
      });
    const ofMarket = market.linear
      ? {
          side,
          margin_mode: marginMode,
          lever_rate: this.safeInteger2(params, 'leverRate', 'leverage'),
          time_in_force: timeInForce,
          position_side: isHedged ? (opensLong ? 'long' : 'short') : undefined,
          [condition ? 'algo_client_order_id' : 'client_order_id']: clientOrderId,
          ...this.attachedFields(symbol, 'sl', params.stopLoss),
          ...this.attachedFields(symbol, 'tp', params.takeProfit),
        }
      : {
          direction: side,
          offset: isHedged ? (isClosing ? 'close' : 'open') : undefined,
          client_order_id: clientOrderId,
          ...(!isStop && {
            lever_rate: this.safeIntegerN(params, ['leverRate', 'lever_rate', 'leverage'], 1),
          }),
        };
    const unread = this.omit(
      afterMode,
      consumedKeys,
      clientOrderId === undefined ? [] : clientOrderIdKeys,
      condition === 'trailing' ? 'trailingTriggerPrice' : [],
    );
    const rest = this.refuseUnreadParameters('createOrder', unread);
    return {
      contract_code: market.id,
      volume: this.amountToPrecision(symbol, amount),
      ...ofMarket,
      reduce_only: isReduceOnly && !isStop ? 1 : undefined,
      ...this.conditionFields(market, condition, orderType, side, price, params),
      channel_code: this.brokerId(),
      ...rest,
    };
  }

  /** Contract orders take only integers for an id; under another one the caller would never find the order. */
  private contractClientOrderId(params: Dict): number | undefined {
    const given = this.safeStringN(params, clientOrderIdKeys);
    const id = this.safeIntegerN(params, clientOrderIdKeys);
    if (given === undefined || given === this.numberToString(id)) return id;
    throw new InvalidOrder(`${this.id} createOrder() clientOrderId must be an integer of at most 15 digits`);
  }

  /** A stop that starts to wait when its order is filled. Without a type the exchange sends it to the market. */
  private attachedFields(symbol: string, prefix: string, stop?: Dict): Dict {
    if (stop) this.checkRequiredArgument('createOrder', stop.triggerPrice, 'triggerPrice');
    const limitPrice = this.priceToPrecision(symbol, stop?.price);
    return {
      [`${prefix}_trigger_price`]: this.priceToPrecision(symbol, stop?.triggerPrice),
      [`${prefix}_order_price`]: limitPrice,
      [`${prefix}_type`]: stop?.type ?? (limitPrice && 'limit'),
    };
  }

  /** Type and prices, which every kind of contract order names in its own way. */
  private conditionFields(
    market: Market,
    condition: Condition | undefined,
    orderType: string,
    side: OrderSide,
    price: Num,
    params: Dict,
  ): Dict {
    const { symbol, linear } = market;
    const isInverseMarket = !linear && orderType === 'market';
    const ownType = isInverseMarket ? marketOrderTypes[condition ? 'waiting' : 'immediate'] : orderType;
    const limitPrice = orderType === 'market' ? undefined : this.priceToPrecision(symbol, price);
    const trigger = condition && this.safeStringN(params, conditionKeys[condition]);
    if (condition === undefined) {
      const isLimit = ['limit', 'ioc', 'fok', 'post_only'].includes(orderType);
      // An order may take a place in the book instead, such as "opponent".
      const anyPrice = limitPrice ?? this.safeStringN(params, ['price', 'price_match', 'order_price_type']);
      if (isLimit) this.checkRequiredArgument('createOrder', anyPrice, 'price');
      return { [linear ? 'type' : 'order_price_type']: ownType, price: isLimit ? limitPrice : undefined };
    }
    if (condition === 'trailing') {
      return {
        callback_rate: this.parseToNumeric(Precise.stringDiv(trigger, '100')!),
        order_price_type: this.safeString(params, 'order_price_type', 'formula_price'),
        active_price: this.safeValue(params, 'trailingTriggerPrice', price),
        type: linear ? 'trailing_stop' : undefined,
      };
    }
    // In linear markets only its price tells a waiting limit order from one at the market.
    if (orderType === 'limit') this.checkRequiredArgument('createOrder', limitPrice, 'price');
    const triggerPrice = this.priceToPrecision(symbol, trigger);
    if (condition === 'trigger') {
      const ownKeys = ['triggerType', 'trigger_type'];
      const [direction] = this.handleTriggerDirectionAndParams(params, ownKeys, linear || side === 'sell');
      const triggerType = direction && (direction === 'ascending' ? 'ge' : 'le');
      return linear
        ? { type: 'trigger', trigger_price: triggerPrice, trigger_type: triggerType, price: limitPrice }
        : {
            order_price_type: ownType,
            trigger_price: triggerPrice,
            trigger_type: this.safeString2(params, 'triggerType', 'trigger_type', triggerType ?? 'le'),
            order_price: limitPrice,
          };
    }
    const prefix = condition === 'stopLoss' ? 'sl' : 'tp';
    return {
      [linear ? 'type' : `${prefix}_order_price_type`]: linear ? prefix : ownType,
      [`${prefix}_trigger_price`]: triggerPrice,
      [`${prefix}_order_price`]: limitPrice,
    };
  }

  override async createOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const market = this.market(symbol);
    if (market.spot) return this.createSpotOrder(market, type, side, amount, price, params);
    const condition = this.conditionOf(params);
    const request = this.createContractOrderRequest(symbol, type, side, amount, price, params);
    if (market.linear) {
      const { data } = condition
        ? await this.contractPrivatePostV5AlgoOrder(request)
        : await this.contractPrivatePostV5TradeOrder(request);
      const order = this.requireOrderId(
        this.parseOrder((Array.isArray(data) ? data[0] : data) ?? {}, market),
      );
      return { ...order, type, side, price, amount };
    }
    if (request.offset === undefined) {
      throw new ArgumentsRequired(
        `${this.id} createOrder () requires an extra parameter params["offset"] to be set to "open" or "close" when placing orders in inverse markets`,
      );
    }
    const endpoints = inverseOrderEndpoints[market.future ? 'future' : 'swap'];
    const { data = {} } = await this[endpoints[condition ?? 'ordinary']](request);
    const ofCondition = { stopLoss: data.sl_order, takeProfit: data.tp_order };
    const order = this.parseOrder(this.safeDict(ofCondition, condition ?? '', data), market);
    return this.requireOrderId(order);
  }

  private async createSpotOrder(
    market: Market,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price: Num,
    params: Dict,
  ): Promise<Order> {
    const { symbol } = market;
    const request = await this.createSpotOrderRequest(symbol, type, side, amount, price, params);
    const response = await this.spotPrivatePostV1OrderOrdersPlace(request);
    const size = request.type === 'buy-market' ? { cost: request.amount } : { amount };
    const id = this.safeString(response, 'data');
    const order = this.safeOrder({ info: response, id, symbol, type, side, price, ...size }, market);
    return this.requireOrderId(order);
  }

  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    this.refuseUnreadParameters('createOrders', params);
    await this.loadMarkets();
    if (orders.length === 0) return [];
    const market = this.marketOfBatch('createOrders', orders);
    this.marginModeOfBatch('createOrders', orders);
    const requests: Dict[] = [];
    for (const { symbol, type, side, amount, price, params: own = {} } of orders) {
      if (market.contract && this.conditionOf(own)) {
        throw new NotSupported(`${this.id} createOrders() does not support conditional orders for contracts`);
      }
      const request = market.spot
        ? await this.createSpotOrderRequest(symbol, type, side, amount!, price, own)
        : this.createContractOrderRequest(symbol, type, side, amount!, price, own);
      requests.push(request);
    }
    let response: Dict;
    if (market.spot) response = await this.privatePostOrderBatchOrders(requests);
    else if (market.linear) response = await this.contractPrivatePostV5TradeBatchOrders(requests);
    else if (market.swap) {
      response = await this.contractPrivatePostSwapApiV1SwapBatchorder({ orders_data: requests });
    } else response = await this.contractPrivatePostApiV1ContractBatchorder({ orders_data: requests });
    const { data } = response;
    const results = Array.isArray(data) ? data : [...(data?.success ?? []), ...(data?.errors ?? [])];
    return this.requireOrderIds(this.parseOrders(results, market));
  }

  override async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createSpotOrderWithCost(symbol, 'buy', cost, params);
  }

  override async createTrailingPercentOrder(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    trailingPercent?: Num,
    trailingTriggerPrice?: Num,
    params: Dict = {},
  ) {
    const method = 'createTrailingPercentOrder';
    this.checkRequiredArgument(method, trailingPercent, 'trailingPercent');
    this.checkRequiredArgument(method, trailingTriggerPrice, 'trailingTriggerPrice');
    const query = { ...params, trailingPercent, trailingTriggerPrice };
    return this.createOrder(symbol, type, side, amount, price, query);
  }
}
