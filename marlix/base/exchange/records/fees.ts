import { ArgumentsRequired } from '../../errors.ts';
import { Precise } from '../../precise.ts';
import type {
  Dict,
  Fee,
  Market,
  Num,
  OrderSide,
  OrderType,
  Str,
  TradingFee,
  TradingFees,
} from '../../records.ts';
import { ParsingLink } from './parsing.ts';

type TakerOrMaker = 'taker' | 'maker' | (string & {});

/** Fees of trades and orders, reported or estimated. */
export class FeesLink extends ParsingLink {
  /** Turns the amounts of a fee into numbers, in place. */
  parseFeeNumeric(fee: Dict): Fee {
    fee.cost = this.parseNumber(fee.cost);
    if ('rate' in fee) fee.rate = this.parseNumber(fee.rate);
    return fee;
  }

  /** One fee for each currency and rate; fees without a currency stay apart. Costs stay text. */
  reduceFeesByCurrency(fees: readonly Dict[]): Dict[] {
    const reduced: Dict[] = [];
    for (const fee of fees) {
      const cost = this.safeDecimal(fee, 'cost');
      if (cost === undefined) continue;
      const currency = this.safeDecimal(fee, 'currency');
      const rate = this.safeDecimal(fee, 'rate');
      const isOfCurrency = (other: Dict) => currency !== undefined && other.currency === currency;
      const same = reduced.find((other) => isOfCurrency(other) && other.rate === rate);
      if (same) {
        same.cost = Precise.stringAdd(same.cost, cost);
        continue;
      }
      const last = reduced.findLastIndex(isOfCurrency);
      const entry = rate === undefined ? { currency, cost } : { currency, cost, rate };
      reduced.splice(last < 0 ? reduced.length : last + 1, 0, entry);
    }
    return reduced;
  }

  /** The one fee and the list of all fees, whichever of them the exchange reported. */
  parsedFeeAndFees(container: Dict): [Fee, Fee[]] {
    const own = this.safeDict(container, 'fee');
    const listed = this.safeList(container, 'fees');
    const given: Dict[] = listed?.length ? listed : own ? [own] : [];
    const merged = this.reduceFees ? this.reduceFeesByCurrency(given) : given;
    const fees = merged.map((fee) => this.parseFeeNumeric(fee));
    const fee = fees.length > 1 ? own && this.parseFeeNumeric(own) : fees[0];
    return [fee ?? { cost: undefined, currency: undefined }, fees];
  }

  /** What an amount is worth at a price; contracts count with their size, and without one nobody can tell. */
  protected worthOf(amount: Str, price: Str, market?: Market): Str {
    // Only that nothing costs nothing.
    if (this.isOfUnknownSize(market)) return Precise.stringEquals(amount, '0') ? '0' : undefined;
    const contractSize = this.safeDecimal(market, 'contractSize');
    const quantity = contractSize === undefined ? amount : Precise.stringMul(amount, contractSize);
    return this.hasInversePrice(market)
      ? Precise.stringDiv(quantity, price)
      : Precise.stringMul(quantity, price);
  }

  /** Inverse options, unlike futures, are priced in the currency that settles them. */
  protected hasInversePrice(market?: Market): boolean {
    return Boolean(market?.inverse && !market.option);
  }

  calculateFee(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price: Num,
    takerOrMaker: TakerOrMaker = 'taker',
    params: Dict = {},
  ): Fee {
    return this.calculateFeeWithRate(symbol, type, side, amount, price, takerOrMaker, undefined, params);
  }

  /** Estimates the fee of an order from the given rate or the one of its market. */
  calculateFeeWithRate(
    symbol: string,
    type: OrderType,
    side: OrderSide,
    amount: number,
    price: Num,
    takerOrMaker: TakerOrMaker = 'taker',
    feeRate?: Num,
    params: Dict = {},
  ): Fee {
    if (type === 'market' && takerOrMaker === 'maker') {
      throw new ArgumentsRequired(
        `${this.id} calculateFee() - you have provided incompatible arguments - "market" type order can not be "maker". Change either the "type" or the "takerOrMaker" argument to calculate the fee.`,
      );
    }
    const market = this.market(symbol);
    const isOnBase = market.spot && !isChargedOnQuote(market, side);
    const amountText = this.numberToString(amount);
    const base = isOnBase ? amountText : this.worthOf(amountText, this.numberToString(price), market);
    const rate = this.numberToString(feeRate ?? (market[takerOrMaker] as Num));
    return {
      type: takerOrMaker,
      currency: market.spot ? market[isOnBase ? 'base' : 'quote'] : market.settle,
      rate: this.parseNumber(rate),
      cost: this.parseNumber(Precise.stringMul(base, rate)),
    };
  }

  /** A trading fee for every loaded symbol, except where the callback gives none. */
  tradingFeesOfMarkets(feeOf: (market: Market) => Omit<TradingFee, 'symbol'> | undefined): TradingFees {
    const fees: TradingFees = {};
    for (const [symbol, market] of Object.entries(this.markets ?? {})) {
      const fee = feeOf(market);
      if (fee) fees[symbol] = { ...fee, symbol };
    }
    return fees;
  }
}

/** "get" and "give" name the side of the trade that the exchange charges. */
function isChargedOnQuote(market: Market, side: OrderSide): boolean {
  const feeSide = market.feeSide ?? 'quote';
  return (
    feeSide === 'quote' || (feeSide === 'get' && side === 'sell') || (feeSide === 'give' && side === 'buy')
  );
}
