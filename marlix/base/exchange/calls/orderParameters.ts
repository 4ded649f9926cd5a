import { ArgumentsRequired, BadRequest, InvalidOrder, NotSupported } from '../../errors.ts';
import { Precise } from '../../precise.ts';
import type { Dict, Market, Num, OrderRequest, OrderSide, OrderType, Str } from '../../records.ts';
import { EmulationLink } from './emulation.ts';

/** What the guard (orderGuard.ts) lets through beyond limit and market orders with a side, and cancels with an id. */
export interface OrderRules {
  /** The order types, in any letter case; "any" where every type goes out as it was given. */
  types?: string[] | 'any';
  /** Whether its orders can wait for a trigger, where neither the types nor the features tell. */
  wait?: boolean;
  /** The kinds of market that the parameter `type` names in place of what the options say, also where the symbol does. */
  overrulingTypes?: string[];
  /** A new order needs no side while one of these parameters is true: it closes a position. */
  sidelessWith?: string[];
  /** `cancelAllOrders` reads the parameter `trigger`, and then leaves the plain orders alone. */
  cancelsTriggersApart?: boolean;
  /**
   * Where there may be positions on both sides, the parameters that tell the one of an order. The first is also the field
   * of its record: a changed order stays with its position.
   */
  positionParameters?: string[];
  /** The parameters that an operation reads in place of ids; of `cancelOrdersForSymbols`, the fields of an entry. */
  idParameters?: { cancelOrder?: string[]; cancelOrders?: string[]; cancelOrdersForSymbols?: string[] };
}

type Direction = 'ascending' | 'descending';

const directions: { [name: string]: Direction } = {
  ascending: 'ascending',
  up: 'ascending',
  above: 'ascending',
  descending: 'descending',
  down: 'descending',
  below: 'descending',
};

/** They decide whether an order waits, lasts or is real at all, what it spends, and what it does to a position. */
const decisiveParameters = [
  'triggerPrice',
  'stopPrice',
  'stopLossPrice',
  'takeProfitPrice',
  'stopLoss',
  'takeProfit',
  'trailingAmount',
  'trailingPercent',
  'trailingTriggerPrice',
  'triggerDirection',
  'cost',
  'test',
  'postOnly',
  'reduceOnly',
  'timeInForce',
];

/** What an order can wait for, each with its names. */
const triggerKinds = [
  ['triggerPrice', 'stopPrice'],
  ['stopLossPrice'],
  ['takeProfitPrice'],
  ['trailingAmount'],
  ['trailingPercent'],
];

/** Whether the value asks for more than an order is anyway. */
function isAsked(name: string, value: unknown): boolean {
  if (value === undefined || value === null || value === false || value === '') return false;
  return name !== 'timeInForce' || typeof value !== 'string' || value.toUpperCase() !== 'GTC';
}

/** Reads the unified order parameters; adapters call this while they build a request. */
export class OrderParametersLink extends EmulationLink {
  orderRules: OrderRules = {};

  setTakeProfitAndStopLossParams(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price?: Num,
    takeProfit?: Num,
    stopLoss?: Num,
    params: Dict = {},
  ): Dict {
    if (takeProfit === undefined && stopLoss === undefined) {
      throw new ArgumentsRequired(
        `${this.id} createOrderWithTakeProfitAndStopLoss() requires either a takeProfit or stopLoss argument`,
      );
    }
    const attached: Dict = {};
    if (takeProfit !== undefined) attached.takeProfit = this.attachedOrder('takeProfit', takeProfit, params);
    if (stopLoss !== undefined) attached.stopLoss = this.attachedOrder('stopLoss', stopLoss, params);
    const consumed = ['takeProfit', 'stopLoss'].flatMap((name) =>
      ['Type', 'PriceType', 'LimitPrice', 'Amount'].map((detail) => name + detail),
    );
    return { ...this.omit(params, consumed), ...attached };
  }

  private attachedOrder(name: string, triggerPrice: number, params: Dict): Dict {
    const details = {
      type: this.safeString(params, `${name}Type`),
      priceType: this.safeString(params, `${name}PriceType`),
      price: this.numeric(params, `${name}LimitPrice`),
      amount: this.numeric(params, `${name}Amount`),
    };
    const given = Object.entries(details).filter(([, value]) => value !== undefined);
    return { triggerPrice, ...Object.fromEntries(given) };
  }

  private numeric(params: Dict, key: string): Num {
    const text = this.safeString(params, key);
    return text === undefined ? undefined : this.parseToNumeric(text);
  }

  /** Trigger, stop-loss and take-profit price at the market's precision, and the parameters without them. */
  handleTriggerPricesAndParams(symbol: string, params: Dict, omitParams = true): [Str, Str, Str, Dict] {
    const prices = [['triggerPrice', 'stopPrice'], ['stopLossPrice'], ['takeProfitPrice']].map((keys) => {
      const price = this.safeStringN(params, keys);
      if (price === undefined) return undefined;
      if (omitParams) params = this.omit(params, keys);
      return this.priceToPrecision(symbol, price);
    });
    return [prices[0], prices[1], prices[2], params];
  }

  /**
   * "ascending" when the order waits for the price to rise, "descending" when it waits for it to fall. The exchange's
   * own parameters may tell it too; `allowEmpty` where the order needs no word about it.
   */
  handleTriggerDirectionAndParams(
    params: Dict,
    exchangeSpecificKeys: string | string[] = [],
    allowEmpty = false,
  ): [Direction | undefined, Dict] {
    const given = this.safeString(params, 'triggerDirection');
    const direction = given !== undefined && Object.hasOwn(directions, given) ? directions[given] : undefined;
    const hasOwnKey = [exchangeSpecificKeys].flat().some((key) => params[key] !== undefined);
    if (direction === undefined && !hasOwnKey && !allowEmpty) {
      throw new ArgumentsRequired(
        `${this.id} createOrder() : trigger orders require params["triggerDirection"] to be either "ascending" or "descending"`,
      );
    }
    return [direction, given === undefined ? params : this.omit(params, 'triggerDirection')];
  }

  /**
   * Raises when the parameters that an adapter leaves unread would have made another order of it: exchanges ignore
   * names that are not theirs, and what should have waited would be filled at once. Gives the parameters to send:
   * without those that ask for nothing (false, "GTC"). The `known` names are the exchange's too, and pass as they are.
   */
  refuseUnreadParameters(methodName: string, params: Dict, ...known: string[]): Dict {
    const names = decisiveParameters.filter((name) => !known.includes(name));
    const unread = names.find((name) => isAsked(name, params[name]));
    if (unread === undefined) return this.omit(params, names);
    throw new NotSupported(
      `${this.id} ${methodName}() does not support the parameter ${unread} for this order`,
    );
  }

  /** For orders that wait for one thing only: of a stop loss and a take profit, one would be lost. */
  refuseSeveralTriggers(methodName: string, params: Dict): void {
    const [first, second] = triggerKinds.flatMap(
      (names) => names.find((name) => isAsked(name, params[name])) ?? [],
    );
    if (second === undefined) return;
    throw new NotSupported(`${this.id} ${methodName}() does not support ${first} together with ${second}`);
  }

  /** For a request without a price: an order of the exchange's own type must not lose the limit that it was given. */
  refuseUnsentPrice(methodName: string, type: OrderType, price: Num): void {
    if (type === 'market' || !this.valueIsDefined(price)) return;
    throw new NotSupported(`${this.id} ${methodName}() cannot send a price with a ${type} order`);
  }

  /** For requests that cancel the orders of all markets, whatever they are told. */
  refuseCancelBySymbol(methodName: string, symbol: Str): void {
    if (!this.valueIsDefined(symbol)) return;
    throw new NotSupported(
      `${this.id} ${methodName}() does not support a symbol: it would cancel the orders of all markets`,
    );
  }

  /** For requests that cancel the plain orders, whatever they are told. */
  refuseCancelOfTriggers(methodName: string, params: Dict = {}): void {
    if (!this.handleTriggerAndParams(params)[0]) return;
    throw new NotSupported(`${this.id} ${methodName}() cannot cancel trigger orders alone`);
  }

  /** For exchanges that want an order's id as a number. Rounded, or read as hexadecimal, it would name another order. */
  orderIdAsNumber(methodName: string, id: string | number | undefined): number {
    if (this.isEmptyString(id))
      throw new ArgumentsRequired(`${this.id} ${methodName}() requires an id argument`);
    if (/^\d+$/.test(String(id)) && Number.isSafeInteger(Number(id))) return Number(id);
    throw new BadRequest(`${this.id} ${methodName}() cannot send the order id ${id} as a number`);
  }

  /** The one market of a batch, where the exchange takes no more. Markets must be loaded. */
  marketOfBatch(methodName: string, orders: readonly { symbol: string }[]): Market {
    const [market, ...others] = orders.map(({ symbol }) => this.market(symbol));
    if (market === undefined) {
      throw new ArgumentsRequired(`${this.id} ${methodName}() requires at least one order`);
    }
    if (others.every(({ symbol }) => symbol === market.symbol)) return market;
    throw new BadRequest(`${this.id} ${methodName}() requires all orders to have the same symbol`);
  }

  /** The one margin mode of those orders of a batch that have one. */
  marginModeOfBatch(methodName: string, orders: readonly OrderRequest[]): Str {
    const modes = orders.flatMap(({ params }) => this.handleMarginModeAndParams(methodName, params)[0] ?? []);
    if (new Set(modes).size <= 1) return modes[0];
    throw new BadRequest(
      `${this.id} ${methodName}() requires all orders to have the same margin mode (isolated or cross)`,
    );
  }

  /** For waiting orders that the exchange only knows without such terms. */
  checkTriggerTerms(isPostOnly: boolean, timeInForce: Str, refusedTimes = ['IOC', 'FOK']): void {
    const refused = isPostOnly ? 'post-only' : refusedTimes.find((name) => name === timeInForce);
    if (refused) throw new InvalidOrder(`${this.id} createOrder() trigger orders cannot be ${refused}`);
  }

  /**
   * For market orders, where the exchange takes `price` as the worst that they may get: once one has waited for its
   * trigger, it is filled only if that price lies beyond it.
   */
  checkWorstPrice(methodName: string, side: Str, price: Str, triggerPrice: Str): void {
    if (!side || !price || !triggerPrice) return;
    const isBuy = side.toLowerCase() === 'buy';
    const isBeyond = isBuy ? Precise.stringGt(price, triggerPrice) : Precise.stringLt(price, triggerPrice);
    if (isBeyond) return;
    throw new InvalidOrder(
      `${this.id} ${methodName}() requires a price ${isBuy ? 'above' : 'below'} the trigger ${triggerPrice} for a market order: it is the worst that the order may get`,
    );
  }

  /** Whether waiting orders are meant, and the parameters without the word for it. Any value but a "no" means them. */
  handleTriggerAndParams(given: Dict | null): [boolean, Dict] {
    const params = given ?? {};
    const names = ['trigger', 'stop'];
    const isMeant = names.some((name) => Boolean(params[name]) && params[name] !== 'false');
    return [isMeant, this.omit(params, names)];
  }

  isTriggerOrder(params: Dict): [boolean, Dict] {
    return this.handleTriggerAndParams(params);
  }

  /**
   * The price that a trigger watches, in the exchange's own words. Its own field wins; without either there is nothing
   * to send. A price that the exchange does not watch is refused.
   */
  handleTriggerPriceType<Word extends string | number>(
    methodName: string,
    params: Dict,
    ownField: string,
    words: { last?: Word; mark?: Word; index?: Word },
  ): [Word | undefined, Dict] {
    const { triggerPriceType: given } = params;
    const query = this.omit(params, 'triggerPriceType', ownField);
    if (ownField !== 'triggerPriceType' && this.valueIsDefined(params[ownField])) {
      return [params[ownField], query];
    }
    if (!this.valueIsDefined(given)) return [undefined, query];
    const word = this.safeValue(words, given) ?? Object.values(words).find((own) => own === given);
    if (word !== undefined) return [word, query];
    throw new NotSupported(`${this.id} ${methodName}() does not support the triggerPriceType ${given}`);
  }

  isPostOnly(isMarketOrder: boolean, exchangeSpecificParam?: unknown, params: Dict = {}): boolean {
    const asked = this.safeBool2(params, 'postOnly', 'post_only', false);
    return this.checkPostOnly(isMarketOrder, asked || Boolean(exchangeSpecificParam), params);
  }

  handlePostOnly(
    isMarketOrder: boolean,
    exchangeSpecificPostOnlyOption?: unknown,
    params: Dict = {},
  ): [boolean, Dict] {
    const asked = this.safeBool(params, 'postOnly', false) || Boolean(exchangeSpecificPostOnlyOption);
    if (!this.checkPostOnly(isMarketOrder, asked, params)) return [false, params];
    const isNamed = this.safeStringUpper(params, 'timeInForce') === 'PO';
    return [true, this.omit(params, isNamed ? ['postOnly', 'timeInForce'] : 'postOnly')];
  }

  /**
   * The exchange's word for how long an order stands, and the parameters without it. A time that the words lack stays
   * among them, and is refused as unread.
   */
  takeOwnTimeInForce<Word>(
    words: { [time: string]: Word | undefined },
    params: Dict,
  ): [Word | undefined, Dict] {
    const time = this.safeStringUpper(params, 'timeInForce', '');
    if (!Object.hasOwn(words, time)) return [undefined, params];
    return [words[time], this.omit(params, 'timeInForce')];
  }

  private checkPostOnly(isMarketOrder: boolean, asked: boolean, params: Dict): boolean {
    const timeInForce = this.safeStringUpper(params, 'timeInForce');
    if (!asked && timeInForce !== 'PO') return false;
    if (timeInForce === 'IOC' || timeInForce === 'FOK') {
      throw new InvalidOrder(`${this.id} postOnly orders cannot have timeInForce equal to ${timeInForce}`);
    }
    if (isMarketOrder) throw new InvalidOrder(`${this.id} market orders cannot be postOnly`);
    return true;
  }
}
