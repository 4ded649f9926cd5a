import { ArgumentsRequired, InvalidOrder, NotSupported } from '../../errors.ts';
import type { Bool, Dict, Num, OrderSide, OrderType, Str } from '../../records.ts';
import { EmulationLink } from './emulation.ts';

type Direction = 'ascending' | 'descending';

const directions: { [name: string]: Direction } = {
  ascending: 'ascending',
  up: 'ascending',
  above: 'ascending',
  descending: 'descending',
  down: 'descending',
  below: 'descending',
};

/** They decide whether an order waits or is real at all, and whether the position that it opens is protected. */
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
  'test',
];

/** Reads the unified order parameters; adapters call this while they build a request. */
export class OrderParametersLink extends EmulationLink {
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

  /** "ascending" when the order waits for the price to rise, "descending" when it waits for it to fall. */
  handleTriggerDirectionAndParams(
    params: Dict,
    exchangeSpecificKey?: Str,
    allowEmpty = false,
  ): [Direction | undefined, Dict] {
    const given = this.safeString(params, 'triggerDirection');
    const direction = given !== undefined && Object.hasOwn(directions, given) ? directions[given] : undefined;
    const hasOwnKey = exchangeSpecificKey !== undefined && params[exchangeSpecificKey] !== undefined;
    if (direction === undefined && !hasOwnKey && !allowEmpty) {
      throw new ArgumentsRequired(
        `${this.id} createOrder() : trigger orders require params["triggerDirection"] to be either "ascending" or "descending"`,
      );
    }
    return [direction, given === undefined ? params : this.omit(params, 'triggerDirection')];
  }

  /**
   * Raises when the parameters that an adapter leaves unread would have made another order of it: exchanges ignore
   * names that are not theirs, and what should have waited would be filled at once.
   */
  refuseUnreadParameters(
    methodName: string,
    type: OrderType | undefined,
    params: Dict,
    ...others: string[]
  ): void {
    const names = [
      ...decisiveParameters,
      ...others,
      ...(String(type).toLowerCase() === 'market' ? ['cost'] : []),
    ];
    const unread = names.find((name) => this.valueIsDefined(params[name]) && params[name] !== false);
    if (unread === undefined) return;
    throw new NotSupported(
      `${this.id} ${methodName}() does not support the parameter ${unread} for this order`,
    );
  }

  /** The same for what all orders of a batch share, where only each order's own parameters are read. */
  refuseSharedParameters(params: Dict): void {
    this.refuseUnreadParameters('createOrders', undefined, params, 'reduceOnly', 'postOnly', 'timeInForce');
  }

  /** For waiting orders that the exchange only knows without such terms. */
  checkTriggerTerms(isPostOnly: boolean, timeInForce: Str, refusedTimes = ['IOC', 'FOK']): void {
    const refused = isPostOnly ? 'post-only' : refusedTimes.find((name) => name === timeInForce);
    if (refused) throw new InvalidOrder(`${this.id} createOrder() trigger orders cannot be ${refused}`);
  }

  handleTriggerAndParams(params: Dict): [Bool, Dict] {
    const isTrigger = this.safeBool2(params, 'trigger', 'stop');
    return [isTrigger, isTrigger ? this.omit(params, ['trigger', 'stop']) : params];
  }

  isTriggerOrder(params: Dict): [Bool, Dict] {
    return this.handleTriggerAndParams(params);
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
