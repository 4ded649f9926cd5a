import {
  AuthenticationError,
  BaseError,
  InvalidOrder,
  OperationFailed,
  type ErrorClass,
} from '../../errors.ts';
import type { Dict, Num, Order, OrderSide, OrderType, Str } from '../../records.ts';
import { givenParameters } from '../../givenParameters.ts';
import { knownOrderParams } from '../../rateLimits.ts';
import { wasTurnedAway } from '../../refusals.ts';
import { isDictionary } from '../../support/index.ts';
import { harmlessParams } from '../transport/retries.ts';
import { OrderParametersLink } from './orderParameters.ts';

/** The words by which exchanges and we call orders that wait for a price, and what these wait for. */
const ofWaiting = /stop|trigger|trail|profit|touch|condition|activat/i;
/** Such a field does not make an order wait; a mere "condition" says how long it stands. */
const isDetail = /(direction|type|by|mode|^condition)$/i;
const isTypeField = /(^|order|ord)_?type$/i;

const triggerFeatures = ['triggerPrice', 'stopLossPrice', 'takeProfitPrice', 'trailing'];
const triggerOperations = ['createStopOrder', 'createTriggerOrder', 'createStopLossOrder'];

/**
 * What an order stays when it is replaced, each with the parameters by which the caller says himself what the new one
 * is to be, in our words or the exchange's.
 */
const lastingTerms = {
  reduceOnly: /reduce_?only|^(is_?)?close|^(side|pos(ition)?_?side|action|open|offset)$/i,
  postOnly: /post_?only|maker|time_?in_?force|^(tif|force|options?|exec_?inst|ord(er)?_?type)$/i,
};
/** Types that are post-only by themselves. */
const ofMakers = /post_?only|maker/i;
type LastingTerm = keyof typeof lastingTerms;
const termNames = Object.keys(lastingTerms) as LastingTerm[];

/** The parameters that attach exits to an order, each with the field by which the order tells its price. */
const attachedExits = { stopLoss: 'stopLossPrice', takeProfit: 'takeProfitPrice' } as const;
type AttachedExit = keyof typeof attachedExits;
const exitNames = Object.keys(attachedExits) as AttachedExit[];

/** Those that an order has. */
export type LastingTerms = { [Term in LastingTerm]?: true } & {
  /** Whether it buys or sells: what closes a position on one side would close another on the other. */
  side?: Str;
  /** Where there are positions on both sides, the parameter that names the order's. */
  position?: Dict;
};

/** So many orders are remembered: a market maker changes each of them again and again. */
const MOST_PLAIN_ORDERS = 10_000;

type NewOrder = Parameters<OrderParametersLink['createOrder']>;

/** An order that is to be replaced, and what the caller says of the new one. */
export interface ReplacedOrder {
  id: string;
  symbol: Str;
  type: Str;
  /** That of the new one. */
  side?: Str;
  /** Where there is no id, their `clientOrderId` names the old order. */
  params: Dict;
  /** Where `params` do not tell it: the exits that hang on the new one. */
  exits?: { [Exit in AttachedExit]?: unknown };
  /** What else `fetchOrder` needs to find it, such as its account. */
  query?: Dict;
}

/** Orders that are cancelled and placed anew: a stop must not become a plain order, which might be filled at once. */
export class ReplacedOrdersLink extends OrderParametersLink {
  /** By id: those that have no trigger and no exits. An id may stand for others in other markets. */
  readonly #plainOrders = new Map<string, { symbol: Str; terms: LastingTerms }>();

  /**
   * Units and parameters are those of {@link createOrder}. Where the exchange cannot change an order, it is canceled
   * and a new one placed: if that fails, the old one is gone, and the error says so. Go on with the `id` of the result.
   * An order that waits for its trigger is changed only where the new trigger is named, and one with an attached
   * `stopLoss` or `takeProfit` only where these are named again. On most exchanges, what was `postOnly` stays so, and on
   * the same side also what was `reduceOnly`, unless the parameters say otherwise.
   */
  async editOrder(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    this.checkReplacement('editOrder', { type, side, amount, price, params });
    const terms = await this.termsOfNewOrder('editOrder', id, [symbol, type, side, amount!, price, params]);
    await (id
      ? this.cancelOrder(id, symbol)
      : this.cancelOrderWithClientOrderId(params.clientOrderId, symbol));
    await this.requireCancel('editOrder', id, symbol, params.clientOrderId);
    const order = await this.createOrder(symbol, type, side, amount!, price, terms).catch((error) => {
      throw this.lostOrderError('editOrder', error);
    });
    return this.notePlainOrder(order, type, terms, symbol, side);
  }

  /** Behaves like {@link editOrder}. */
  async editOrderWs(
    id: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    this.checkReplacement('editOrderWs', { type, side, amount, price, params });
    const terms = await this.termsOfNewOrder('editOrderWs', id, [symbol, type, side, amount!, price, params]);
    await this.cancelOrderWs(id, symbol);
    await this.requireCancel('editOrderWs', id, symbol);
    const order = await this.createOrderWs(symbol, type, side, amount!, price, terms).catch((error) => {
      throw this.lostOrderError('editOrderWs', error);
    });
    return this.notePlainOrder(order, type, terms, symbol, side);
  }

  /** Raises what `createOrder` would raise before it sends anything, where its request is built apart. */
  protected async checkNewOrder(...[symbol, type, side, amount, price, params]: NewOrder): Promise<void> {
    await this.loadMarkets();
    const { createOrderRequest } = this as Dict;
    // Some adapters would send a price of null, and only the exchange refuse it.
    const known = price ?? undefined;
    if (createOrderRequest) createOrderRequest.call(this, symbol, type, side, amount, known, params);
    else this.requirePrice('editOrder', type, known);
  }

  /** The failure of a new order that was to take the place of one that is gone. */
  protected lostOrderError(methodName: string, error: unknown): unknown {
    if (!(error instanceof BaseError)) return error;
    const isRefused = !(error instanceof OperationFailed) || wasTurnedAway(error);
    const outcome = isRefused ? 'was refused' : 'may not have been placed';
    return sayBefore(
      error,
      `${this.id} ${methodName}() has cancelled the old order, and the new one ${outcome}`,
    );
  }

  /** Some exchanges only take note of a cancel: what was filled before it came must not be placed again. */
  private async requireCancel(methodName: string, id: string, symbol: string, clientOrderId?: Str) {
    if (!this.offers('fetchOrder')) return;
    const name = id || clientOrderId!;
    // Its cancel has left, so it has, too.
    const lookUp = () => this.lookUpOrder(id, symbol, clientOrderId, knownOrderParams);
    const pausesMs = [250, 250, 500, 1000, 1000, 0];
    const end = this.milliseconds() + pausesMs.reduce((sum, ms) => sum + ms);
    let answer: Order | OperationFailed | undefined;
    for (const pauseMs of pausesMs) {
      // Many exchanges do not list a cancelled order.
      answer = await this.unlessRefused(lookUp()).catch(returnPassing);
      if (answer instanceof OperationFailed) {
        if (this.milliseconds() >= end) break;
      } else {
        if (answer !== undefined && isFilled(answer)) {
          throw new InvalidOrder(
            `${this.id} ${methodName}() places no new order: ${name} was filled already`,
          );
        }
        if (!standing.has(answer?.status)) return;
      }
      await this.sleep(pauseMs);
    }
    if (answer instanceof OperationFailed) {
      throw sayBefore(
        answer,
        `${this.id} ${methodName}() places no new order: nothing confirms that ${name} is cancelled`,
      );
    }
    throw new InvalidOrder(
      `${this.id} ${methodName}() places no new order: the exchange has not cancelled ${name} yet`,
    );
  }

  async editOrderWithClientOrderId(
    clientOrderId: string,
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount?: Num,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    return this.editOrder('', symbol, type, side, amount, price, { ...params, clientOrderId });
  }

  async editLimitOrder(
    id: string,
    symbol: string,
    side: OrderSide,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    return this.editOrder(id, symbol, 'limit', side, amount, price, params);
  }

  async editLimitBuyOrder(
    id: string,
    symbol: string,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    return this.editLimitOrder(id, symbol, 'buy', amount, price, params);
  }

  async editLimitSellOrder(
    id: string,
    symbol: string,
    amount: number,
    price?: Num,
    params: Dict = {},
  ): Promise<Order> {
    return this.editLimitOrder(id, symbol, 'sell', amount, price, params);
  }

  /** The new order's parameters, with what the old one was and they do not speak of. Both are checked. */
  private async termsOfNewOrder(methodName: string, id: string, order: NewOrder): Promise<Dict> {
    const [symbol, type, side, amount, price, params = {}] = order;
    await this.checkNewOrder(...order);
    const lasting = await this.requirePlainOrder(methodName, { id, symbol, type, side, params });
    const terms = this.withLastingTerms(type, params, lasting);
    if (terms !== params) await this.checkNewOrder(symbol, type, side, amount, price, terms);
    return terms;
  }

  /**
   * The parameters of a new order, with those terms of the old one that they do not speak of; the same object if there
   * are none.
   */
  protected withLastingTerms(type: Str, params: Dict, terms: LastingTerms): Dict {
    const given = givenParameters(params);
    const namesPosition = this.orderRules.positionParameters?.some((name) => name in given);
    // It tells by itself what the order closes.
    if (terms.position && !namesPosition) {
      return this.withLastingTerms(type, { ...params, ...terms.position }, { postOnly: terms.postOnly });
    }
    const lasting = termNames.filter((term) => {
      // Only what rests on the book can be post-only. Some exchanges number their types.
      if (!terms[term] || (term === 'postOnly' && String(type).toLowerCase() !== 'limit')) return false;
      return !(term in given) && !namesOtherwise(term, params);
    });
    return lasting.length === 0
      ? params
      : { ...params, ...Object.fromEntries(lasting.map((term) => [term, true])) };
  }

  /**
   * Refuses to replace an order that waits for its trigger, where the caller names none for the new one, and one with
   * exits that he does not name again. Call it before anything is cancelled, and `notePlainOrder` with the new order.
   * Tells which terms of the old one the new one keeps, if it was looked at.
   */
  protected async requirePlainOrder(methodName: string, old: ReplacedOrder): Promise<LastingTerms> {
    const { id, symbol, type, side, params, exits = params } = old;
    const { clientOrderId } = params;
    const name = String(id || clientOrderId);
    const isNamed =
      id || (clientOrderId && this.orderRules.idParameters?.cancelOrder?.includes('clientOrderId'));
    if (!isNamed || !this.canWait() || namesTrigger(type, params)) return {};
    const known = this.#plainOrders.get(name);
    if (known && known.symbol === this.#symbolOf(symbol)) return termsOnSide(known.terms, side);
    const order = await this.findReplacedOrder(methodName, old);
    // One that the exchange does not find is no stop that a cancel would reach.
    if (order === undefined) return {};
    if (this.isWaitingOrder(order)) {
      const advice = 'name its trigger, or cancel it and place a new one';
      throw new InvalidOrder(
        `${this.id} ${methodName}() would make a plain order of ${name}, which waits for its trigger: ${advice}`,
      );
    }
    const terms = { ...termsOf(order), side: order.side, position: this.#positionOf(order) };
    const attached = exitNames.filter((exit) => order[attachedExits[exit]]! > 0);
    const named = givenParameters(exits);
    const lost = attached.filter((exit) => !(exit in named));
    if (lost.length > 0) {
      const advice = `name ${lost.join(' and ')} again, or cancel it and place a new one`;
      throw new InvalidOrder(
        `${this.id} ${methodName}() would take away exits that are attached to ${name}: ${advice}`,
      );
    }
    if (attached.length === 0) this.#notePlain(name, symbol, terms);
    return termsOnSide(terms, side);
  }

  /**
   * The order that is to be replaced, if the exchange finds it. After a passing failure, it is asked for once more. Who
   * may not see his orders may have a stop there.
   */
  protected async findReplacedOrder(
    methodName: string,
    { id, symbol, params: { clientOrderId }, query }: ReplacedOrder,
  ): Promise<Order | undefined> {
    const lookUp = () =>
      this.unlessRefused(this.lookUpOrder(id, symbol, clientOrderId, query).catch(returnUnclear));
    const first = await lookUp();
    const order = first instanceof OperationFailed ? await lookUp() : first;
    if (!(order instanceof BaseError)) return order;
    const text = `${this.id} ${methodName}() places no new order: nothing confirms that ${id || clientOrderId} has no trigger`;
    throw sayBefore(order, text);
  }

  /** Whether the order waits for its trigger. Its type may be that of the order that it will place; the exchange's word tells. */
  protected isWaitingOrder({ triggerPrice, type, info }: Order): boolean {
    return Boolean(triggerPrice) || ofWaiting.test(type ?? '') || hasWaitingType(info);
  }

  /**
   * The new order, if it has no trigger and no exits, and nothing but our own words tells its terms, so that its next
   * change needs no look.
   */
  protected notePlainOrder(
    order: Order,
    type: Str,
    params: Dict,
    symbol = order.symbol,
    side: Str = order.side,
  ): Order {
    const isTold = !params.hedged && !termNames.some((term) => namesOtherwise(term, params));
    const given = givenParameters(params);
    const hasExits = exitNames.some((exit) => exit in given);
    if (namesTrigger(type, params) || hasExits || !isTold) return order;
    const terms = { ...termsOf(ofMakers.test(type ?? '') ? { ...params, postOnly: true } : params), side };
    for (const name of [order.id, params.clientOrderId]) {
      if (name) this.#notePlain(String(name), symbol, terms);
    }
    return order;
  }

  /**
   * Before an order is placed or changed: the new one may bear the client id of an old one, whatever the exchange calls
   * the parameter. A change to a plain order may name the old one by it.
   */
  forgetPlainOrders(operation: string, type: Str, params: Dict): void {
    if (operation.startsWith('edit') && !namesTrigger(type, params)) return;
    for (const value of Object.values(params)) {
      if (typeof value === 'string' || typeof value === 'number') this.#plainOrders.delete(String(value));
    }
  }

  /** The order that a change is about. */
  protected async lookUpOrder(
    id: string,
    symbol: Str,
    clientOrderId: Str,
    query: Dict = {},
  ): Promise<Order | undefined> {
    const params = { ...query, ...harmlessParams(), ...(id && knownOrderParams) };
    if (this.offers('fetchOrder')) {
      return id
        ? this.fetchOrder(id, symbol, params)
        : this.fetchOrderWithClientOrderId(clientOrderId!, symbol, params);
    }
    if (!this.offers('fetchOpenOrders')) return undefined;
    const orders = await this.fetchOpenOrders(symbol, undefined, undefined, params);
    return orders.find((order) =>
      id ? isSameText(order.id, id) : isSameText(order.clientOrderId, clientOrderId),
    );
  }

  /** Whether the exchange has orders with a trigger. */
  private canWait(): boolean {
    const { types = [], wait } = this.orderRules;
    if (wait !== undefined) return wait;
    return (
      types === 'any' ||
      types.some((type) => ofWaiting.test(type)) ||
      triggerOperations.some((operation) => this.has[operation] === true) ||
      offersTrigger(this.features)
    );
  }

  /** A slip must not cost the old order, and nothing that is missing is taken from that. */
  private checkReplacement(operation: string, { type, side, amount, price, params }: Dict): void {
    this.checkRequiredArgument(operation, side, 'side', ['buy', 'sell']);
    this.checkRequiredArgument(operation, type, 'type');
    const { cost, closePosition } = params ?? {};
    const isSized = closePosition === true || (type === 'market' && this.valueIsDefined(cost));
    if (!isSized) this.checkRequiredArgument(operation, amount, 'amount');
    if (this.isEmpty(params)) this.requirePrice(operation, type, price);
  }

  private requirePrice(operation: string, type: OrderType, price: Num): void {
    if (type === 'limit') this.checkRequiredArgument(operation, price, 'price');
  }

  /** The side of the order's position, where there may be one on either. */
  #positionOf({ info }: Order): Dict | undefined {
    const [name = ''] = this.orderRules.positionParameters ?? [];
    return /^(long|short)$/i.test(info?.[name]) ? { [name]: info[name] } : undefined;
  }

  #notePlain(name: string, symbol: Str, terms: LastingTerms): void {
    const [oldest] = this.#plainOrders.keys();
    if (this.#plainOrders.size >= MOST_PLAIN_ORDERS) this.#plainOrders.delete(oldest!);
    this.#plainOrders.set(name, { symbol: this.#symbolOf(symbol), terms });
  }

  /** Callers may name a market by its id. */
  #symbolOf(symbol: Str): Str {
    if (symbol === undefined || this.markets?.[symbol]) return symbol;
    try {
      return this.market(symbol).symbol;
    } catch {
      // An order may be in a market that is not listed yet.
      return symbol;
    }
  }
}

/** Callers may give an id as a number. */
const isSameText = (one: unknown, other: unknown): boolean => String(one) === String(other);

/** The states of an order that may still be filled. */
const standing = new Set<Str>(['open', 'pending', 'canceling']);

/** The side of a position that is the only one in its market: an order there may open or close. */
const ofOnlyPosition = /^(both|net)$/i;

/** Whether the parameters speak of the term in other words than its name. */
const namesOtherwise = (term: LastingTerm, params: Dict): boolean =>
  Object.entries(givenParameters(params)).some(
    ([name, value]) => name !== term && lastingTerms[term].test(name) && !ofOnlyPosition.test(String(value)),
  );

const termsOf = (order: Dict): LastingTerms =>
  Object.fromEntries(termNames.filter((term) => String(order[term]) === 'true').map((term) => [term, true]));

/** What an order on this side keeps of them. */
const termsOnSide = (terms: LastingTerms, side: Str): LastingTerms =>
  !side || !terms.side || terms.side === side ? terms : { postOnly: terms.postOnly };

const offersTrigger = (features: unknown): boolean =>
  isDictionary(features) &&
  Object.entries(features).some(
    ([name, value]) => (value && triggerFeatures.includes(name)) || offersTrigger(value),
  );

/** Whether the type or a parameter, be it ours or the exchange's, has the order wait. Exits attached to it do not. */
function namesTrigger(type: Str, params: Dict): boolean {
  if (ofWaiting.test(type ?? '') || hasWaitingType(params)) return true;
  return Object.entries(params).some(([name, value]) => {
    if (typeof value !== 'string' && typeof value !== 'number') return false;
    return value !== '' && ofWaiting.test(name) && !isDetail.test(name);
  });
}

/** Whether the exchange's own word for the type, in a request or a record, is that of an order that waits. */
const hasWaitingType = (fields: Dict): boolean =>
  Object.entries(fields ?? {}).some(
    ([name, value]) => typeof value === 'string' && isTypeField.test(name) && ofWaiting.test(value),
  );

/** The same kind of failure, with more to tell. */
const sayBefore = (error: BaseError, text: string): BaseError =>
  new (error.constructor as ErrorClass)(`${text}: ${error.message}`, { cause: error });

/** A failure that may pass, as a result; any other is raised. */
function returnPassing(error: unknown): OperationFailed {
  if (error instanceof OperationFailed) return error;
  throw error;
}

/** The same, or a refusal to show the order: neither tells whether there is one. */
const returnUnclear = (error: unknown): BaseError =>
  error instanceof AuthenticationError ? error : returnPassing(error);

const isFilled = ({ status, filled = 0, amount, remaining }: Order): boolean =>
  status === 'closed' ? !remaining : filled > 0 && filled >= (amount ?? Infinity);
