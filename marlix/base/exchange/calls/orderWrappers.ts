import { ArgumentsRequired, NotSupported } from '../../errors.ts';
import type { Dict, Num, Order, OrderSide, OrderType } from '../../records.ts';
import { capitalize } from '../../support/index.ts';
import { ReplacedOrdersLink } from './replacedOrders.ts';

type Terms = [symbol: string, type: OrderType, side: OrderSide, amount: number, price?: Num];
type PlainOrder = [...Terms, params?: Dict];
type PricedOrder = [...Terms, triggerPrice?: Num, params?: Dict];

/** Orders of special kinds, each a plain order with more parameters. */
interface SpecialOrders {
  /** `amount` is in the base currency, or in contracts. */
  createLimitOrder(
    ...order: [symbol: string, side: OrderSide, amount: number, price: number, params?: Dict]
  ): Promise<Order>;
  /** `amount` is in the base currency, or in contracts. */
  createLimitBuyOrder(symbol: string, amount: number, price: number, params?: Dict): Promise<Order>;
  /** `amount` is in the base currency, or in contracts. */
  createLimitSellOrder(symbol: string, amount: number, price: number, params?: Dict): Promise<Order>;
  /**
   * `amount` is in the base currency, or in contracts. Exchanges that take a spot market buy by what it spends need the
   * `price` to work that out.
   */
  createMarketOrder(
    ...order: [symbol: string, side: OrderSide, amount: number, price?: Num, params?: Dict]
  ): Promise<Order>;
  /**
   * `amount` is in the base currency, or in contracts. Exchanges that take a spot market buy by what it spends refuse
   * this, or read `amount` as that cost: use `createMarketBuyOrderWithCost` there.
   */
  createMarketBuyOrder(symbol: string, amount: number, params?: Dict): Promise<Order>;
  /** `amount` is in the base currency, or in contracts. */
  createMarketSellOrder(symbol: string, amount: number, params?: Dict): Promise<Order>;
  /** Only rests in the book: it never takes what is there. `amount` is in the base currency, or in contracts. */
  createPostOnlyOrder(...order: PlainOrder): Promise<Order>;
  /** Can only make a position smaller. `amount` is in the base currency, or in contracts. */
  createReduceOnlyOrder(...order: PlainOrder): Promise<Order>;
  /** Waits for `triggerPrice`, which is required. `amount` is in the base currency, or in contracts. */
  createStopOrder(...order: PricedOrder): Promise<Order>;
  /** Waits for `triggerPrice`, which is required. `amount` is in the base currency, or in contracts. */
  createStopLimitOrder(
    ...order: [
      symbol: string,
      side: OrderSide,
      amount: number,
      price: number,
      triggerPrice?: Num,
      params?: Dict,
    ]
  ): Promise<Order>;
  /** Waits for `triggerPrice`, which is required. `amount` is in the base currency, or in contracts. */
  createStopMarketOrder(
    ...order: [symbol: string, side: OrderSide, amount: number, triggerPrice?: Num, params?: Dict]
  ): Promise<Order>;
  /**
   * Waits for `triggerPrice`, which is required; some exchanges need the parameter `triggerDirection` ("ascending",
   * "descending"). `amount` is in the base currency, or in contracts.
   */
  createTriggerOrder(...order: PricedOrder): Promise<Order>;
  /** An exit that waits for `stopLossPrice`, which is required. `amount` is in the base currency, or in contracts. */
  createStopLossOrder(...order: [...Terms, stopLossPrice?: Num, params?: Dict]): Promise<Order>;
  /** An exit that waits for `takeProfitPrice`, which is required. `amount` is in the base currency, or in contracts. */
  createTakeProfitOrder(...order: [...Terms, takeProfitPrice?: Num, params?: Dict]): Promise<Order>;
  /**
   * Follows the price at the distance `trailingAmount`, in the quote currency, from `trailingTriggerPrice` on if that
   * is given.
   */
  createTrailingAmountOrder(
    ...order: [...Terms, trailingAmount?: Num, trailingTriggerPrice?: Num, params?: Dict]
  ): Promise<Order>;
  /**
   * Follows the price at the distance `trailingPercent` (1 is 1 %), from `trailingTriggerPrice` on if that is given.
   */
  createTrailingPercentOrder(
    ...order: [...Terms, trailingPercent?: Num, trailingTriggerPrice?: Num, params?: Dict]
  ): Promise<Order>;
  /**
   * `takeProfit` and `stopLoss` are the trigger prices of exits attached to the order; one is required. Parameters,
   * where the exchange has them: `takeProfitType`, `takeProfitPriceType`, `takeProfitLimitPrice`, `takeProfitAmount`,
   * and the same for `stopLoss`.
   */
  createOrderWithTakeProfitAndStopLoss(
    ...order: [...Terms, takeProfit?: Num, stopLoss?: Num, params?: Dict]
  ): Promise<Order>;
}

/** Every operation has a twin, ending in "Ws", that sends the order over the streaming connection. */
type StreamedOrders = { [Name in keyof SpecialOrders as `${Name}Ws`]: SpecialOrders[Name] };

const withFlag =
  (name: string) =>
  (...[symbol, type, side, amount, price, params]: PlainOrder): PlainOrder => [
    symbol,
    type,
    side,
    amount,
    price,
    { ...params, [name]: true },
  ];

const withPrice =
  (name: string) =>
  (...[symbol, type, side, amount, price, triggerPrice, params]: PricedOrder): PlainOrder => [
    symbol,
    type,
    side,
    amount,
    price,
    { ...params, [name]: triggerPrice },
  ];

const withTrailing =
  (name: string) =>
  (
    ...[symbol, type, side, amount, price, distance, start, params]: [...Terms, Num?, Num?, Dict?]
  ): PlainOrder => {
    const trigger = start === undefined ? {} : { trailingTriggerPrice: start };
    return [symbol, type, side, amount, price, { ...params, [name]: distance, ...trigger }];
  };

/** The plain order that each of them stands for. */
const plainOrders: {
  [Name in keyof SpecialOrders]: (
    this: ReplacedOrdersLink,
    ...order: Parameters<SpecialOrders[Name]>
  ) => PlainOrder;
} = {
  createLimitOrder: (symbol, side, amount, price, params) => [symbol, 'limit', side, amount, price, params],
  createLimitBuyOrder: (symbol, amount, price, params) => [symbol, 'limit', 'buy', amount, price, params],
  createLimitSellOrder: (symbol, amount, price, params) => [symbol, 'limit', 'sell', amount, price, params],
  createMarketOrder: (symbol, side, amount, price, params) => [symbol, 'market', side, amount, price, params],
  createMarketBuyOrder: (symbol, amount, params) => [symbol, 'market', 'buy', amount, undefined, params],
  createMarketSellOrder: (symbol, amount, params) => [symbol, 'market', 'sell', amount, undefined, params],
  createPostOnlyOrder: withFlag('postOnly'),
  createReduceOnlyOrder: withFlag('reduceOnly'),
  createStopOrder: withPrice('stopPrice'),
  createStopLimitOrder: (symbol, side, amount, price, stopPrice, params) => [
    ...([symbol, 'limit', side, amount, price] as Terms),
    { ...params, stopPrice },
  ],
  createStopMarketOrder: (symbol, side, amount, stopPrice, params) => [
    ...([symbol, 'market', side, amount, undefined] as Terms),
    { ...params, stopPrice },
  ],
  createTriggerOrder: withPrice('triggerPrice'),
  createStopLossOrder: withPrice('stopLossPrice'),
  createTakeProfitOrder: withPrice('takeProfitPrice'),
  createTrailingAmountOrder: withTrailing('trailingAmount'),
  createTrailingPercentOrder: withTrailing('trailingPercent'),
  createOrderWithTakeProfitAndStopLoss(symbol, type, side, amount, price, ...exits) {
    const params = this.setTakeProfitAndStopLossParams(symbol, type, side, amount, price, ...exits);
    return [symbol, type, side, amount, price, params];
  },
};

/** The parameter without which an order would be carried out at once, and what the caller knows it as. */
const neededPrices: { [operation: string]: [parameter: string, argument?: string] } = {
  createStopOrder: ['stopPrice'],
  createStopLimitOrder: ['stopPrice', 'triggerPrice'],
  createStopMarketOrder: ['stopPrice', 'triggerPrice'],
  createTriggerOrder: ['triggerPrice'],
  createStopLossOrder: ['stopLossPrice'],
  createTakeProfitOrder: ['takeProfitPrice'],
  createTrailingAmountOrder: ['trailingAmount'],
  createTrailingPercentOrder: ['trailingPercent'],
};

export interface OrderWrappersLink extends SpecialOrders, StreamedOrders {}

/** Places orders of special kinds, and market orders by what they cost. */
export class OrderWrappersLink extends ReplacedOrdersLink {
  /** `cost` is what the order spends or brings in, in the quote currency. */
  async createMarketOrderWithCost(
    symbol: string,
    side: OrderSide,
    cost: number,
    params: Dict = {},
  ): Promise<Order> {
    // Never sends the cost as an amount: the form for the side decides how the exchange takes it.
    const plainSide = String(side).toLowerCase();
    this.checkRequiredArgument('createMarketOrderWithCost', plainSide, 'side', ['buy', 'sell']);
    const hasBothSides =
      this.offers('createMarketBuyOrderWithCost') && this.offers('createMarketSellOrderWithCost');
    if (!hasBothSides) this.requireOffer('createMarketOrderWithCost', 'createMarketOrderWithCost()');
    return plainSide === 'buy'
      ? this.createMarketBuyOrderWithCost(symbol, cost, params)
      : this.createMarketSellOrderWithCost(symbol, cost, params);
  }

  /** `cost` is what the order spends, in the quote currency. */
  async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}): Promise<Order> {
    if (!this.options.createMarketBuyOrderRequiresPrice) {
      this.requireOffer('createMarketBuyOrderWithCost', 'createMarketBuyOrderWithCost()');
    }
    return this.createOrder(symbol, 'market', 'buy', cost, 1, params);
  }

  /** `cost` is what the order brings in, in the quote currency. */
  async createMarketSellOrderWithCost(symbol: string, cost: number, params: Dict = {}): Promise<Order> {
    if (!this.options.createMarketSellOrderRequiresPrice) {
      this.requireOffer('createMarketSellOrderWithCost', 'createMarketSellOrderWithCost()');
    }
    return this.createOrder(symbol, 'market', 'sell', cost, 1, params);
  }

  /** The form for exchanges whose `createOrder` reads what a market order spends or brings in from `cost`. */
  protected async createSpotOrderWithCost(symbol: string, side: OrderSide, cost: number, params: Dict) {
    await this.loadMarkets();
    if (this.market(symbol).spot) {
      return this.createOrder(symbol, 'market', side, 0, undefined, { ...params, cost });
    }
    const operation = `createMarket${capitalize(side)}OrderWithCost`;
    throw new NotSupported(`${this.id} ${operation}() supports spot orders only`);
  }

  /** `cost` is what the order spends or brings in, in the quote currency. */
  async createMarketOrderWithCostWs(
    symbol: string,
    side: OrderSide,
    cost: number,
    params: Dict = {},
  ): Promise<Order> {
    const hasBothSides =
      this.offers('createMarketBuyOrderWithCostWs') && this.offers('createMarketSellOrderWithCostWs');
    if (!hasBothSides) this.requireOffer('createMarketOrderWithCostWs', 'createMarketOrderWithCostWs()');
    return this.createOrderWs(symbol, 'market', side, cost, 1, params);
  }
}

function define(kind: string, ending: '' | 'Ws', toPlain: (...order: any[]) => PlainOrder): void {
  const operation = kind + ending;
  const isSimple = /^create(Limit|Market)/.test(kind);
  const [parameter, argument = parameter] = neededPrices[kind] ?? [];
  const place = async function (this: OrderWrappersLink, ...values: unknown[]): Promise<Order> {
    const [symbol, type, side, amount, price, params = {}] = toPlain.apply(this, values);
    // Whether the exchange offers it at all: stop orders tell that first, the others what they lack.
    if (parameter === 'stopPrice') this.requireOffer(operation, `${operation}()`);
    if (parameter !== undefined && params[parameter] === undefined) {
      const name = operation === 'createStopOrder' ? 'create_stop_order' : operation;
      throw new ArgumentsRequired(`${this.id} ${name}() requires a ${argument} argument`);
    }
    if (!isSimple) this.requireOffer(operation, `${operation}()`);
    return this[`createOrder${ending}`](symbol, type, side, amount, price, params);
  };
  Object.defineProperty(OrderWrappersLink.prototype, operation, {
    value: place,
    writable: true,
    configurable: true,
  });
}

for (const [kind, toPlain] of Object.entries(plainOrders)) {
  define(kind, '', toPlain);
  define(kind, 'Ws', toPlain);
}
