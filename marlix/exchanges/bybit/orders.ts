/*
 * Turns unified order arguments into the exchange's fields, to place or change orders singly or in
 * batches, and turns raw orders back into unified ones. orderEndpoint decides whether a call is an
 * order or sets the exits of an open position; createOrderRequest gathers the arguments in a Draft
 * and merges the fields that the private helpers derive from it. Parameters that no helper has
 * read go through refuseUnreadParameters, so the lists of known names have to keep step with the
 * helpers. The request builders are synchronous and need loaded markets. Batch answers pass
 * through batchEntries, whose merged codes steer parseOrder.
 */
import { ArgumentsRequired, InvalidOrder, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  EditOrderRequest,
  Market,
  Num,
  Order,
  OrderRequest,
  OrderSide,
  OrderType,
  Str,
} from '../../base/records.ts';
import { givenParameters } from '../../base/givenParameters.ts';
import { BybitMarketData } from './marketData.ts';

/**
 * The keys come in capitals and in mixed case, and both spellings need an entry of their own. A
 * cancellation that is still pending counts as open, because the order can be filled until it is
 * carried out.
 */
const orderStatuses = {
  NEW: 'open',
  PARTIALLY_FILLED: 'open',
  FILLED: 'closed',
  CANCELED: 'canceled',
  PENDING_CANCEL: 'open',
  PENDING_NEW: 'open',
  REJECTED: 'rejected',
  PARTIALLY_FILLED_CANCELLED: 'closed',
  Created: 'open',
  New: 'open',
  Rejected: 'rejected',
  PartiallyFilled: 'open',
  PartiallyFilledCanceled: 'closed',
  Filled: 'closed',
  PendingCancel: 'open',
  Cancelled: 'canceled',
  Untriggered: 'open',
  Deactivated: 'canceled',
  Triggered: 'open',
  Active: 'open',
};

/** What a market order cannot spend is cancelled, and yet it was carried out; the rest of a limit order is missing. */
const limitOrderStatuses = {
  ...orderStatuses,
  PARTIALLY_FILLED_CANCELLED: 'canceled',
  PartiallyFilledCanceled: 'canceled',
};

/**
 * Used for reading alone. Going out, orderFields sends GTC, IOC and FOK as they are and just
 * 'PostOnly' in the long form.
 */
const timesInForce = {
  GoodTillCancel: 'GTC',
  ImmediateOrCancel: 'IOC',
  FillOrKill: 'FOK',
  PostOnly: 'PO',
};

/** The two exits by their unified names, and how the exchange's fields about them begin. */
const exits = [
  { name: 'stopLoss', prefix: 'sl' },
  { name: 'takeProfit', prefix: 'tp' },
] as const;

const triggerSources = { last: 'LastPrice', mark: 'MarkPrice', index: 'IndexPrice' };

/**
 * These strings are the names of the methods that createOrder calls as this[endpoint], so they
 * have to match them letter for letter.
 */
const createEndpoint = 'privatePostV5OrderCreate';
const exitEndpoint = 'privatePostV5PositionTradingStop';

/**
 * editOrderRequest leaves these names out of what it checks as unread, and new orders do so
 * through orderParameters. A name added here without code that reads it would vanish without an
 * error.
 */
const triggerParameters = [
  'triggerPrice',
  'stopPrice',
  'stopLossPrice',
  'takeProfitPrice',
  'stopLoss',
  'takeProfit',
];

/** Unified parameters of new orders, which become fields of other names. */
const orderParameters = [
  ...triggerParameters,
  'clientOrderId',
  'createMarketBuyOrderRequiresPrice',
  'defaultMethod',
  'hedged',
  'method',
  'postOnly',
  'stopLossLimitPrice',
  'takeProfitLimitPrice',
  'timeInForce',
  'tradingStopEndpoint',
  'trailingAmount',
  'trailingStop',
  'triggerPriceType',
];

/** An order at the market's precision; an amount that is not above zero is none. */
interface Draft {
  market: Market;
  type: string;
  side: OrderSide;
  /**
   * Undefined also stands for zero; an exit of a position then covers the whole of it.
   */
  amount: Str;
  price: Str;
  triggerPrice: Str;
  trailingAmount: Str;
  /** It goes to the endpoint for exits of an open position. */
  isPositionExit: boolean;
  /**
   * The whole set of given parameters, not the shrinking rest, so each helper can read what it
   * needs.
   */
  params: Dict;
}

/** Places and changes orders, and reads them. */
export class BybitOrders extends BybitMarketData {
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
    const [, isUnifiedAccount] = await this.isUnifiedEnabled();
    const request = this.createOrderRequest(symbol, type, side, amount, price, params, isUnifiedAccount);
    const endpoint = this.orderEndpoint(params);
    const response = await this[endpoint](request);
    const order = this.parseOrder(this.safeDict(response, 'result', {}), market);
    // Exits of a position have no id.
    return endpoint === exitEndpoint ? order : this.requireOrderId(order);
  }

  /** Exits of an open position have an endpoint of their own. */
  protected orderEndpoint(params: Dict): typeof createEndpoint | typeof exitEndpoint {
    // Both exit prices together mean a position exit, one alone does not: { stopLossPrice: 90,
    // takeProfitPrice: 110 } goes to the trading stop, { stopLossPrice: 90 } becomes a trigger
    // order. A trailing stop or tradingStopEndpoint: true is enough by itself.
    const isExit =
      this.safeString2(params, 'trailingAmount', 'trailingStop') !== undefined ||
      exits.every(({ name }) => this.safeString(params, `${name}Price`)) ||
      params.tradingStopEndpoint === true;
    const fitting = isExit ? exitEndpoint : createEndpoint;
    const [chosen] = this.handleOptionAndParams(params, 'createOrder', 'method', fitting);
    // A method named in the params or options replaces the fitting one. Any value but the exit
    // endpoint falls back to creating an order, so no unknown name is ever called.
    return chosen === exitEndpoint ? exitEndpoint : createEndpoint;
  }

  /** Batches and the socket know only orders. */
  protected refusePositionExits(operation: string, params: Dict = {}): void {
    if (this.orderEndpoint(params) !== exitEndpoint) return;
    throw new NotSupported(
      `${this.id} ${operation}() cannot set the trailing stop or both exits of a position: use createOrder()`,
    );
  }

  createOrderRequest(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    given: Dict = {},
    isUnifiedAccount = true,
  ): Dict {
    const params = givenParameters(given);
    const market = this.market(symbol);
    const [category, afterCategory] = this.categoryOfOrder(market, params);
    const [isLeverage, others] = this.spotMarginAndParams(market, afterCategory);
    // The exchange would ignore it there: what is to close a short would buy its whole amount.
    if (isLeverage) this.refuseUnreadParameters('createOrder', { reduceOnly: params.reduceOnly });
    // Zero and a missing amount both become undefined, which keeps a qty of 0 out of the request.
    const hasAmount = Precise.stringGt(this.numberToString(amount), '0');
    const draft: Draft = {
      market,
      type: type.toLowerCase(),
      side,
      amount: hasAmount ? this.getAmount(symbol, amount!) : undefined,
      price: this.getPrice(symbol, this.numberToString(price)),
      triggerPrice: this.safeString2(params, 'triggerPrice', 'stopPrice'),
      trailingAmount: this.safeString2(params, 'trailingAmount', 'trailingStop'),
      isPositionExit: this.orderEndpoint(params) === exitEndpoint,
      params,
    };
    // An exit of a position gets neither side nor order type, client id or price from orderFields,
    // since its endpoint takes other fields. The category and isLeverage stand last, so no helper
    // can replace them.
    const request: Dict = {
      symbol: market.id,
      ...(draft.isPositionExit
        ? this.positionExitFields(draft)
        : { ...this.orderFields(draft), ...this.triggerFields(draft), ...this.attachedExitFields(draft) }),
      ...this.trailingFields(draft),
      ...this.quantityFields(draft, isUnifiedAccount),
      category,
      isLeverage,
    };
    // Some names count as read just where a helper reads them. An activePrice without a trailing
    // amount, for one, stays in and comes before refuseUnreadParameters instead of being lost.
    const unread = this.omit(
      others,
      orderParameters,
      draft.triggerPrice === undefined ? [] : 'triggerDirection',
      draft.trailingAmount === undefined ? [] : ['trailingTriggerPrice', 'activePrice'],
      market.spot && type === 'market' ? 'cost' : [],
    );
    const query = this.refuseUnreadParameters('createOrder', unread, 'reduceOnly', 'triggerDirection');
    if (params.hedged !== true || market.spot) return { ...request, ...query };
    // What closes a position belongs to the side that is held, not to the side of the order.
    const isClosing = draft.isPositionExit || params.reduceOnly === true || request.reduceOnly === true;
    // 1 is the long side and 2 the short one. A buy that opens gives 1 and a sell that opens gives
    // 2; a sell that closes gives 1 and a buy that closes gives 2.
    const positionIdx = (side === 'buy') === isClosing ? 2 : 1;
    return { ...request, positionIdx, ...this.omit(query, params.reduceOnly === true ? 'reduceOnly' : []) };
  }

  /** A spot order on margin says that it may borrow. Contracts go by the mode that is set at the exchange. */
  private spotMarginAndParams({ spot }: Market, params: Dict): [isLeverage: 1 | undefined, params: Dict] {
    const { marginMode, ...query } = params;
    if (!spot || !this.valueIsDefined(marginMode)) return [undefined, params];
    if (marginMode === 'cross') return [1, query];
    throw new NotSupported(`${this.id} spot orders know the marginMode "cross" alone, not "${marginMode}"`);
  }

  private orderFields({ market, type, side, price, triggerPrice, params }: Draft): Dict {
    if (type === 'limit' && price === undefined) {
      throw new ArgumentsRequired(`${this.id} createOrder requires a price argument for limit orders`);
    }
    const timeInForce = this.safeStringUpper(params, 'timeInForce', '');
    const [isPostOnly] = this.handlePostOnly(type === 'market', timeInForce === 'POSTONLY', params);
    const isKnown = isPostOnly || ['GTC', 'FOK', 'IOC'].includes(timeInForce);
    if (!isKnown) this.refuseUnreadParameters('createOrder', { timeInForce });
    this.refuseSeveralTriggers('createOrder', params);
    const isExit = this.safeString2(params, 'stopLossPrice', 'takeProfitPrice') !== undefined;
    // A triggerPrice goes before an exit price. The two filters are the two lists in which waiting
    // spot orders are later found, so a change here has to reach the queries as well.
    const spotFilter = triggerPrice !== undefined ? 'StopOrder' : isExit ? 'tpslOrder' : undefined;
    // An option without a client id gets a fresh one. The price of a market order is not sent; on
    // spot it may have served to work out the sum to spend.
    return {
      side: this.capitalize(side),
      orderType: this.capitalize(type),
      timeInForce: isPostOnly ? 'PostOnly' : timeInForce || undefined,
      orderFilter: market.spot ? spotFilter : undefined,
      orderLinkId: params.clientOrderId ?? (market.option ? this.uuid16() : undefined),
      price: type === 'limit' ? price : undefined,
    };
  }

  private quantityFields(draft: Draft, isUnifiedAccount: boolean): Dict {
    const { market, type, amount, trailingAmount, isPositionExit } = draft;
    if (market.spot && type === 'market') return this.spotMarketSize(draft, isUnifiedAccount);
    // An exit of a position closes all of it, or names its size in fields of its own.
    return isPositionExit || trailingAmount !== undefined ? {} : { qty: amount };
  }

  /** A market order on spot may be sized in money: by its `cost`, and a purchase by the price of the amount, too. */
  private spotMarketSize({ market, side, amount, price, params }: Draft, isUnifiedAccount: boolean): Dict {
    const cost = this.safeString(params, 'cost');
    if (side === 'buy') {
      // A buy of 2 with a price of 50 is sized in money; with marketUnit: 'baseCoin' on a unified
      // account the 2 itself is the qty.
      const namesSum = cost !== undefined || (price !== undefined && params.marketUnit !== 'baseCoin');
      const option = 'createMarketBuyOrderRequiresPrice';
      const [requiresPrice] = this.handleOptionAndParams(params, 'createOrder', option, false);
      if (namesSum || (requiresPrice && !isUnifiedAccount)) {
        const [total] = this.marketBuyCost(amount, price, { cost, [option]: true });
        return { qty: this.getCost(market.symbol, total) };
      }
    } else if (cost !== undefined) {
      // Unified accounts can sell for a sum; on others the cost cannot be sent, so it is handed
      // over as unread.
      if (!isUnifiedAccount) this.refuseUnreadParameters('createOrder', { cost });
      return { marketUnit: 'quoteCoin', qty: this.getCost(market.symbol, cost) };
    }
    // marketUnit says that qty counts coins and not money. Accounts that are not unified are sent
    // no such field.
    return isUnifiedAccount ? { marketUnit: 'baseCoin', qty: amount } : { qty: amount };
  }

  private trailingFields({ market, price, trailingAmount, params }: Draft): Dict {
    if (trailingAmount === undefined) return {};
    // The price argument serves as the activation price when no parameter names one.
    const activePrice = this.safeString2(params, 'trailingTriggerPrice', 'activePrice') ?? price;
    return { activePrice: this.getPrice(market.symbol, activePrice), trailingStop: trailingAmount };
  }

  private triggerFields({ market, side, triggerPrice, trailingAmount, params }: Draft): Dict {
    if (trailingAmount !== undefined) return {};
    const stopLossPrice = this.safeString(params, 'stopLossPrice');
    const exitPrice = stopLossPrice ?? this.safeString(params, 'takeProfitPrice');
    this.refuseWaitingOption('createOrder', market, triggerPrice ?? exitPrice);
    if (triggerPrice !== undefined) {
      return {
        triggerDirection: this.triggerDirectionOf(market, params),
        triggerPrice: this.getPrice(market.symbol, triggerPrice),
        triggerBy: this.triggerSourceOf(market, params),
      };
    }
    if (exitPrice === undefined) return {};
    // 1 waits for a rising price and 2 for a falling one. A stop loss gives 1 for a buy and 2 for
    // a sell, a take profit 2 for a buy and 1 for a sell. The reduceOnly set here also tells
    // createOrderRequest that the order closes a position.
    return {
      // Who buys to get out loses while the price rises.
      triggerDirection: (side === 'buy') === (stopLossPrice !== undefined) ? 1 : 2,
      triggerPrice: this.getPrice(market.symbol, exitPrice),
      triggerBy: this.triggerSourceOf(market, params),
      reduceOnly: true,
    };
  }

  /** Which price a trigger watches; on spot markets there is only one. */
  private triggerSourceOf(market: Market, params: Dict): Str {
    return market.spot ? undefined : this.translate(triggerSources, params.triggerPriceType);
  }

  private triggerDirectionOf(market: Market, params: Dict): number | undefined {
    const direction = this.safeString(params, 'triggerDirection');
    if (market.spot) {
      if (direction === undefined) return undefined;
      throw new NotSupported(
        `${this.id} createOrder() : trigger order does not support triggerDirection for spot markets yet`,
      );
    }
    if (direction === undefined) {
      throw new ArgumentsRequired(
        `${this.id} stop/trigger orders require a triggerDirection parameter, either "ascending" or "descending" to determine the direction of the trigger.`,
      );
    }
    // 1 means rising. Any word outside this list gives 2, so a new synonym for rising has to be
    // added here.
    return ['ascending', 'above', 'up', '1'].includes(direction) ? 1 : 2;
  }

  /** The exits that the exchange sets once the order is filled. */
  private attachedExitFields({ market, type, params }: Draft): Dict {
    const fields: Dict = {};
    for (const { name, prefix } of exits) {
      const exit = params[name];
      if (!this.valueIsDefined(exit)) continue;
      if (market.spot && type === 'market') {
        throw new InvalidOrder(
          `${this.id} createOrder(): attached ${name} is not supported for spot market orders`,
        );
      }
      // The exit may be a bare price or a dictionary; for a bare price the reads of
      // triggerPriceType and price below find nothing.
      fields[name] = this.getPrice(market.symbol, this.exitTrigger(name, exit));
      fields[`${prefix}TriggerBy`] = this.triggerSourceOf(market, exit);
      const limitPrice = this.safeString(exit, 'price');
      this.refuseLimitOfExit('createOrder', market, limitPrice);
      // A stopLoss of { triggerPrice: 90, price: 89 } gives stopLoss 90, slOrderType 'Limit' and
      // slLimitPrice 89. tpslMode is one field for both exits, so a limit price on either makes it
      // 'Partial'.
      if (limitPrice !== undefined) {
        fields.tpslMode = 'Partial';
        fields[`${prefix}OrderType`] = 'Limit';
        fields[`${prefix}LimitPrice`] = this.getPrice(market.symbol, limitPrice);
      } else if (market.spot) {
        fields[`${prefix}OrderType`] = 'Market';
      }
    }
    return fields;
  }

  /** The exchange would drop the trigger, and might fill the order at once. */
  private refuseWaitingOption(operation: string, { option }: Market, trigger: Str): void {
    if (!option || trigger === undefined) return;
    throw new NotSupported(
      `${this.id} ${operation}() orders for options cannot wait for a price: set the exits of a position, with tradingStopEndpoint: true`,
    );
  }

  /** Options are only left at the market. */
  private refuseLimitOfExit(operation: string, { option }: Market, limitPrice: Str): void {
    if (!option || limitPrice === undefined) return;
    throw new InvalidOrder(`${this.id} ${operation}() exits of options close at the market, not at a price`);
  }

  /** An attached exit is a price, or a dictionary with more about it. */
  private exitTrigger(name: string, exit: any): Str {
    if (!this.isDictionary(exit)) return this.numberToString(exit);
    const trigger = this.safeString2(exit, 'triggerPrice', 'stopPrice');
    if (trigger !== undefined) return trigger;
    throw new ArgumentsRequired(`${this.id} an attached ${name} requires a triggerPrice`);
  }

  private positionExitFields({ market, type, amount, price: limit, triggerPrice, params }: Draft): Dict {
    if (market.spot || triggerPrice !== undefined || this.safeValue2(params, 'stopLoss', 'takeProfit')) {
      throw new InvalidOrder(
        `${this.id} the API endpoint used only supports contract trailingAmount, stopLossPrice and takeProfitPrice orders`,
      );
    }
    const { postOnly, timeInForce } = params;
    // orderParameters counts both names as read, so createOrderRequest would drop them silently;
    // they are handed over here because this endpoint gets no field for them.
    this.refuseUnreadParameters('createOrder', { postOnly, timeInForce });
    const fields: Dict = {};
    const modes = new Set<string>();
    for (const { name, prefix } of exits) {
      const price = this.safeString(params, `${name}Price`);
      if (price === undefined) continue;
      const limitPrice = this.safeString2(params, `${name}LimitPrice`, `${prefix}LimitPrice`);
      this.refuseLimitOfExit('createOrder', market, limitPrice ?? (type === 'limit' ? limit : undefined));
      if (market.option && amount !== undefined) {
        throw new InvalidOrder(
          `${this.id} createOrder() exits of options close the whole position: give them the amount 0`,
        );
      }
      fields[name] = this.getPrice(market.symbol, price);
      fields[`${prefix}OrderType`] = limitPrice === undefined ? 'Market' : 'Limit';
      fields[`${prefix}LimitPrice`] = limitPrice;
      fields[`${prefix}Size`] = amount;
      fields[`${prefix}TriggerBy`] = this.triggerSourceOf(market, params);
      // 'Full' needs both the limit price and the amount to be missing. stopLossPrice 90 and
      // takeProfitPrice 110 with takeProfitLimitPrice 109 and no amount give 'Full' and 'Partial',
      // which is refused below; with an amount of 2 both are 'Partial'.
      modes.add(limitPrice === undefined && amount === undefined ? 'Full' : 'Partial');
    }
    if (modes.size > 1) {
      throw new InvalidOrder(
        `${this.id} createOrder() requires both stopLoss and takeProfit to be full or partial when using as OCO combination`,
      );
    }
    // Without an exit price, as for a trailing stop alone, no mode was gathered and 'Full' stands
    // in. createOrderRequest replaces the 0 when params.hedged is true.
    return { ...fields, tpslMode: [...modes][0] ?? 'Full', positionIdx: 0 };
  }

  override async createMarketBuyOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    return this.createSpotOrderWithCost(symbol, 'buy', cost, params);
  }

  override async createMarketSellOrderWithCost(symbol: string, cost: number, params: Dict = {}) {
    await this.loadMarkets();
    const [, isUnifiedAccount] = await this.isUnifiedEnabled();
    // A sell sized by cost works on unified accounts alone, see spotMarketSize, so it is refused
    // before a request is built. A buy needs no such check.
    if (!isUnifiedAccount) {
      throw new NotSupported(`${this.id} createMarketSellOrderWithCost() supports UTA accounts only`);
    }
    return this.createSpotOrderWithCost(symbol, 'sell', cost, params);
  }

  override async createOrders(orders: OrderRequest[], params: Dict = {}) {
    await this.loadMarkets();
    const [, isUnifiedAccount] = await this.isUnifiedEnabled();
    const requests = orders.map(({ symbol, type, side, amount, price, params: own }) => {
      // A batch has one endpoint, that of orders, so an item that would set position exits is
      // refused before it is built.
      this.refusePositionExits('createOrders', own);
      return this.createOrderRequest(symbol, type, side, amount, price, own, isUnifiedAccount);
    });
    const batch = this.batchOf('createOrders', orders, requests, params);
    const response = await this.privatePostV5OrderCreateBatch(batch);
    return this.requireOrderIds(this.parseOrders(this.batchEntries(response)));
  }

  override async editOrders(orders: EditOrderRequest[], params: Dict = {}) {
    await this.loadMarkets();
    const requests = orders.map(({ id, symbol, type, side, amount, price, params: own }) =>
      this.editOrderRequest(id, symbol, type, side, amount, price, own),
    );
    const batch = this.batchOf('editOrders', orders, requests, params);
    const response = await this.privatePostV5OrderAmendBatch(batch);
    return this.requireOrderIds(this.parseOrders(this.batchEntries(response)), 'editOrders');
  }

  private batchOf(operation: string, orders: OrderRequest[], requests: Dict[], params: Dict): Dict {
    const symbols = orders.map(({ symbol }) => symbol);
    const [first] = this.marketSymbols(symbols, undefined, false, true, true);
    const shared = this.refuseUnreadParameters(operation, params);
    const [category, others] = this.categoryOfOrder(this.market(first), shared);
    const [, query] = this.spotMarginAndParams(this.market(first), others);
    if (category === 'inverse' && this.keepsInverseApart()) {
      throw new NotSupported(`${this.id} ${operation} does not allow inverse orders for non UTA2.0 account`);
    }
    // The category stands once beside the list, so it is taken out of the entries, which
    // createOrderRequest and editOrderRequest built with one.
    return { category, request: requests.map((request) => this.omit(request, 'category')), ...query };
  }

  /** The entries of a batch answer; refused ones carry the code and the reason, which stand apart. */
  protected batchEntries(response: Dict): Dict[] {
    const entries: Dict[] = this.safeList(response.result, 'list', []);
    // Verdicts and entries are matched by position, so neither list may be filtered or sorted
    // before. A missing verdict counts as '0', accepted. The code merged into a refused entry is
    // what sends parseOrder to rejectedOrder.
    const verdicts: Dict[] = this.safeList(response.retExtInfo, 'list', []);
    return entries.map((entry, index) => {
      const isRefused = this.safeString(verdicts[index], 'code', '0') !== '0';
      return isRefused ? { ...entry, ...verdicts[index] } : entry;
    });
  }

  /** Names an order by the caller's own id, if there is one, else by the exchange's. */
  protected orderIdentity(id: Str, params: Dict): [identity: Dict, params: Dict] {
    const orderLinkId = this.safeString2(params, 'orderLinkId', 'clientOrderId');
    // The client id displaces the exchange's id and is not sent beside it. An empty id becomes
    // undefined.
    const identity = orderLinkId === undefined ? { orderId: id || undefined } : { orderLinkId };
    return [identity, this.omit(params, 'orderLinkId', 'clientOrderId')];
  }

  editOrderRequest(
    id: Str,
    symbol: string,
    type?: OrderType,
    side?: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): Dict {
    const market = this.market(symbol);
    const [identity, others] = this.orderIdentity(id, givenParameters(params));
    const [category, afterCategory] = this.categoryOfOrder(market, others);
    const [, query] = this.spotMarginAndParams(market, afterCategory);
    // What the caller leaves out becomes undefined here, so a change of price alone names no qty.
    const request: Dict = {
      symbol: market.id,
      ...identity,
      category,
      qty: this.valueIsDefined(amount) ? this.getAmount(symbol, amount!) : undefined,
      price: this.getPrice(symbol, this.numberToString(price)),
    };
    // Writes a trigger and its source into `request`. Undefined leaves the order's trigger alone,
    // '0.0' is sent as '0', other values go through getPrice.
    const setTrigger = (trigger: Str, priceField: string, kindField: string, terms: Dict) => {
      if (trigger === undefined) return;
      // A zero takes the trigger away.
      request[priceField] = Number(trigger) === 0 ? '0' : this.getPrice(symbol, trigger);
      // The exchange's own field from the caller comes first, then the unified triggerPriceType.
      // On spot triggerSourceOf gives undefined, so 'LastPrice' is used if the caller names none.
      request[kindField] = query[kindField] ?? this.triggerSourceOf(market, terms) ?? 'LastPrice';
    };
    this.refuseSeveralTriggers('editOrder', query);
    const ownTrigger = this.safeStringN(query, [
      'stopLossPrice',
      'takeProfitPrice',
      'triggerPrice',
      'stopPrice',
    ]);
    this.refuseWaitingOption('editOrder', market, ownTrigger);
    setTrigger(ownTrigger, 'triggerPrice', 'triggerBy', query);
    for (const { name, prefix } of exits) {
      const exit = query[name];
      // The exit is spread over the query, so its own triggerPriceType wins over that of the
      // order. A bare number adds nothing to the spread.
      setTrigger(this.exitTrigger(name, exit), name, `${prefix}TriggerBy`, { ...query, ...exit });
      const limitPrice = this.safeString(exit, 'price');
      this.refuseLimitOfExit('editOrder', market, limitPrice);
      request[`${prefix}LimitPrice`] = this.getPrice(symbol, limitPrice);
    }
    const unread = this.omit(query, triggerParameters, 'triggerPriceType');
    return { ...request, ...this.refuseUnreadParameters('editOrder', unread) };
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
    this.checkRequiredArgument('editOrder', symbol, 'symbol');
    await this.loadMarkets();
    const request = this.editOrderRequest(id, symbol, type, side, amount, price, params);
    const response = await this.privatePostV5OrderAmend(request);
    const order = {
      info: response,
      id: this.safeString(response.result, 'orderId'),
      clientOrderId: this.safeString(response.result, 'orderLinkId'),
    };
    return this.requireOrderId(this.safeOrder(order, this.market(symbol)), 'editOrder');
  }

  override parseOrder(raw: Dict, market?: Market): Order {
    const id = this.safeString(raw, 'orderId');
    const clientOrderId = this.safeString(raw, 'orderLinkId') || undefined;
    const code = this.safeString(raw, 'code', '0');
    // An entry that does not name its category is taken for linear if it was refused or has a
    // tpslMode field, else for spot. A market from the caller goes before this guess.
    const category = this.safeString(raw, 'category', code !== '0' || 'tpslMode' in raw ? 'linear' : 'spot');
    const marketType = market?.type ?? (category === 'spot' ? 'spot' : 'contract');
    const ofOrder = this.safeMarket(this.safeString(raw, 'symbol'), market, undefined, marketType);
    // A refused entry leaves here, before the fields below are read, since it stands for no placed
    // order.
    if (code !== '0') return this.rejectedOrder(raw, ofOrder, id, clientOrderId);
    const updated = this.safeInteger2(raw, 'updatedTime', 'updatedAt');
    const type = this.safeStringLower(raw, 'orderType');
    const side = this.safeStringLower(raw, 'side');
    const triggerPrice = this.omitZero(this.safeString(raw, 'triggerPrice'));
    const reduceOnly = this.safeBool(raw, 'reduceOnly');
    const exitPrices: Dict = {};
    if (triggerPrice !== undefined && reduceOnly) {
      const isRising = this.safeString(raw, 'triggerDirection') === '1';
      // Reverses the rule of triggerFields. A buy that waits for a rise is a stop loss and a sell
      // that waits for a rise a take profit; a sell that waits for a fall is a stop loss again.
      exitPrices[(side === 'buy') === isRising ? 'stopLoss' : 'takeProfit'] = triggerPrice;
    }
    // An empty object leaves feeCurrency undefined, and with it the fee.
    const [feeCurrency] = Object.keys(this.safeDict(raw, 'cumFeeDetail', {}));
    // With marketUnit 'quoteCoin' qty is money, so it is not given as the amount. Exits attached
    // to the order go before those derived from its trigger.
    return this.safeOrder(
      {
        info: raw,
        id,
        clientOrderId,
        timestamp: this.safeInteger2(raw, 'createdTime', 'createdAt'),
        lastTradeTimestamp: updated,
        lastUpdateTimestamp: updated,
        symbol: ofOrder.symbol,
        type,
        timeInForce: this.parseTimeInForce(this.safeString(raw, 'timeInForce')),
        reduceOnly,
        side,
        price: this.safeString(raw, 'price'),
        triggerPrice,
        takeProfitPrice: this.omitZero(this.safeString(raw, 'takeProfit')) ?? exitPrices.takeProfit,
        stopLossPrice: this.omitZero(this.safeString(raw, 'stopLoss')) ?? exitPrices.stopLoss,
        amount: raw.marketUnit === 'quoteCoin' ? undefined : this.safeString(raw, 'qty'),
        cost: this.safeString(raw, 'cumExecValue'),
        average: this.safeString(raw, 'avgPrice'),
        filled: this.safeString(raw, 'cumExecQty'),
        remaining: this.safeString(raw, 'leavesQty'),
        status: this.parseOrderStatus(this.safeString(raw, 'orderStatus'), type),
        fee: feeCurrency && { cost: raw.cumFeeDetail[feeCurrency], currency: feeCurrency },
      },
      ofOrder,
    );
  }

  parseOrderStatus(status: Str, type?: Str): Str {
    // 'PartiallyFilledCanceled' is 'canceled' for a limit order and 'closed' for others, also when
    // the type is unknown.
    return this.translate(type === 'limit' ? limitOrderStatuses : orderStatuses, status);
  }

  parseTimeInForce(timeInForce: Str): Str {
    return this.translate(timesInForce, timeInForce);
  }
}
