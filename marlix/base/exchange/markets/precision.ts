import { InvalidOrder } from '../../errors.ts';
import { Precise } from '../../precise.ts';
import { DECIMAL_PLACES, ROUND, SIGNIFICANT_DIGITS, TICK_SIZE, TRUNCATE } from '../../precision.ts';
import type { Dict, Num, OrderRequest, OrderSide, Str } from '../../records.ts';
import { MarketsLink } from './markets.ts';

type Amount = string | number;

interface MarketBuyTerms {
  /** The parameters that may name the cost; the first given one wins. */
  costKeys?: string[];
  /** The operation whose options are asked. */
  methodName?: string;
  /** Whether a price is needed when neither parameters nor options say so. */
  requiresPrice?: boolean;
  /** Where else the caller can put the cost, in the words of the refusal. */
  costPlace?: string;
  /** The exchange's own words for that refusal, without the id. */
  refusal?: string;
}

/** Brings prices and amounts to the precision of their market. */
export class PrecisionLink extends MarketsLink {
  priceToPrecision(symbol: string, price: Amount): string;
  priceToPrecision(symbol: string, price?: Amount): Str;
  priceToPrecision(symbol: string, price?: Amount): Str {
    if (isMissing(price)) return undefined;
    const step = this.market(symbol).precision.price;
    const text = this.atPrecision(price, ROUND, step);
    if (Number(text) !== 0) return text;
    throw new InvalidOrder(
      `${this.id} price of ${symbol} must be greater than minimum price precision of ${this.numberToString(step)}`,
    );
  }

  amountToPrecision(symbol: string, amount: Amount): string;
  amountToPrecision(symbol: string, amount?: Amount): Str;
  amountToPrecision(symbol: string, amount?: Amount): Str {
    if (isMissing(amount)) return undefined;
    const step = this.market(symbol).precision.amount;
    const text = this.atPrecision(amount, TRUNCATE, step);
    if (Number(text) !== 0) return text;
    throw new InvalidOrder(
      `${this.id} amount of ${symbol} must be greater than minimum amount precision of ${this.numberToString(step)}`,
    );
  }

  costToPrecision(symbol: string, cost: Amount): string;
  costToPrecision(symbol: string, cost?: Amount): Str;
  costToPrecision(symbol: string, cost?: Amount): Str {
    if (isMissing(cost)) return undefined;
    const { precision } = this.market(symbol);
    return this.atPrecision(cost, TRUNCATE, precision.cost ?? precision.price);
  }

  feeToPrecision(symbol: string, fee: Amount): string;
  feeToPrecision(symbol: string, fee?: Amount): Str;
  feeToPrecision(symbol: string, fee?: Amount): Str {
    return isMissing(fee) ? undefined : this.atPrecision(fee, ROUND, this.market(symbol).precision.price);
  }

  /**
   * An amount of a currency at the precision of the currency or, if it has one, of the network. It is cut, for it may be
   * all that is there, unless a mode is given or the option `currencyToPrecisionRoundingMode` names another one.
   */
  currencyToPrecision(code: string, fee: Amount, networkCode?: Str, roundingMode?: number): string;
  currencyToPrecision(code: string, fee?: Amount, networkCode?: Str, roundingMode?: number): Str;
  currencyToPrecision(
    code: string,
    fee?: Amount,
    networkCode?: Str,
    roundingMode = this.safeInteger(this.options, 'currencyToPrecisionRoundingMode', TRUNCATE),
  ): Str {
    if (isMissing(fee)) return undefined;
    const currency = this.safeDict(this.currencies, code);
    const network = networkCode && this.safeDict(this.safeDict(currency, 'networks'), networkCode);
    const precision = this.safeValue(network, 'precision') ?? this.safeValue(currency, 'precision');
    return this.atPrecision(fee, roundingMode, precision);
  }

  private atPrecision(value: Amount, roundingMode: number, precision: Num): string {
    return precision === undefined || precision === null
      ? this.forceString(value)
      : this.decimalToPrecision(value, roundingMode, precision, this.precisionMode, this.paddingMode);
  }

  forceString(value: Amount): string;
  forceString(value?: Amount): Str;
  forceString(value?: Amount): Str {
    return this.numberToString(value);
  }

  isTickPrecision(): boolean {
    return this.precisionMode === TICK_SIZE;
  }

  isDecimalPrecision(): boolean {
    return this.precisionMode === DECIMAL_PLACES;
  }

  isSignificantPrecision(): boolean {
    return this.precisionMode === SIGNIFICANT_DIGITS;
  }

  /** The value times ten to the power of `places`, cut toward zero, as integer text: "570" for 0.57 and 3. */
  scaledInteger(value: Amount, places: number): string;
  scaledInteger(value: Amount | undefined, places: number): Str;
  scaledInteger(value: Amount | undefined, places: number): Str {
    if (isMissing(value)) return undefined;
    const exact = new Precise(this.numberToString(value));
    exact.decimals -= places;
    return exact.div(new Precise(1n, 0), 0).toString();
  }

  /**
   * What a market order spends or brings in, for exchanges that take that sum or the amount: the given cost, else the
   * worth of a purchase that names its price. A sale is sized by its amount, whatever price is given.
   */
  marketOrderCost(side: OrderSide, amount?: Amount, price?: Amount, cost?: Str): Str {
    if (cost !== undefined || side !== 'buy') return cost;
    return Precise.stringMul(this.numberToString(amount), this.numberToString(price));
  }

  /**
   * What a market buy may spend, for exchanges that take it instead of the amount, and the parameters without
   * what was read. Not yet at the market's precision.
   */
  marketBuyCost(
    amount: Amount | undefined,
    price: Amount | undefined,
    params: Dict = {},
    terms: MarketBuyTerms = {},
  ): [cost: string, params: Dict] {
    const { costKeys = ['cost'], methodName = 'createOrder', requiresPrice = true } = terms;
    const option = 'createMarketBuyOrderRequiresPrice';
    const [needsPrice, query] = this.handleOptionAndParams(params, methodName, option, requiresPrice);
    const size = this.numberToString(amount);
    const total = needsPrice ? Precise.stringMul(size, this.numberToString(price)) : size;
    const cost = this.safeStringN(query, costKeys) ?? total;
    if (cost !== undefined) return [cost, this.omit(query, costKeys)];
    if (terms.refusal) throw new InvalidOrder(`${this.id} ${terms.refusal}`);
    throw new InvalidOrder(
      `${this.id} createOrder() requires the price argument for market buy orders to calculate the total cost to spend (amount * price), alternatively set the ${option} option or param to false and pass the cost to spend ${terms.costPlace ?? 'in the amount argument'}`,
    );
  }

  /**
   * The amount that was asked for, for exchanges that do not repeat it. A market buy has none if it names what it may
   * spend; the terms are those of `marketBuyCost`.
   */
  protected askedAmount(
    { symbol, type, side, amount, params = {} }: OrderRequest,
    { costKeys = ['cost'], methodName = 'createOrder', requiresPrice = true }: MarketBuyTerms = {},
  ): Num {
    if (type !== 'market' || side !== 'buy' || !this.market(symbol).spot) return amount;
    const option = 'createMarketBuyOrderRequiresPrice';
    const [needsPrice, query] = this.handleOptionAndParams(params, methodName, option, requiresPrice);
    return needsPrice && this.safeStringN(query, costKeys) === undefined ? amount : undefined;
  }
}

function isMissing(value: Amount | undefined): value is undefined {
  return value === undefined || value === null || value === '';
}
