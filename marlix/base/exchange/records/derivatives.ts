import { Precise } from '../../precise.ts';
import type {
  ADLRank,
  BorrowInterest,
  Dict,
  FundingHistoryEntry,
  FundingRateHistoryEntry,
  FundingRates,
  Int,
  IsolatedBorrowRate,
  IsolatedBorrowRates,
  Leverage,
  Leverages,
  LeverageTiers,
  Liquidation,
  LongShortRatio,
  MarginMode,
  MarginModes,
  MarginModification,
  Market,
  OpenInterest,
  OpenInterests,
  OptionChain,
  Position,
  Settlement,
  Str,
  Strings,
} from '../../records.ts';
import { withDatetimes, withOthers } from '../../support/completion.ts';
import { FundsLink } from './funds.ts';
import type { Items } from './parsing.ts';

/** Completes what contracts and margin bring along: positions, liquidations, rates, leverage. */
export class DerivativesLink extends FundsLink {
  /** Adds the profit in percent and the contract size, in place. */
  safePosition(position: Dict): Position {
    const profit = Precise.stringDiv(
      this.safeString(position, 'unrealizedPnl'),
      this.safeString(position, 'initialMargin'),
      4,
    );
    position.percentage ??= this.parseNumber(Precise.stringMul(profit, '100'));
    const market = this.safeDict(this.markets, position.symbol);
    position.contractSize ??= this.safeNumber(market, 'contractSize');
    return withDatetimes(position) as Position;
  }

  /**
   * The symbol of a contract position. If only a pair has its id, or no market at all, the contract is newer than the
   * markets: who then closed a position of that pair would sell coins. Orders for this symbol are refused until the
   * markets are loaded anew.
   */
  symbolOfPosition({ symbol, quote }: Market): string {
    const isOfPair = quote !== undefined && !symbol.includes(':');
    return isOfPair ? `${symbol}:${quote}` : symbol;
  }

  /** Adds the values in base and quote currency, in place. */
  safeLiquidation(liquidation: Dict, market?: Market): Liquidation {
    const contracts = this.safeDecimal(liquidation, 'contracts');
    const contractSize =
      this.safeDecimal(liquidation, 'contractSize') ?? this.safeDecimal(market, 'contractSize');
    const price = this.safeDecimal(liquidation, 'price');
    const size = Precise.stringMul(contracts, contractSize);
    let baseValue = this.safeDecimal(liquidation, 'baseValue');
    let quoteValue = this.safeDecimal(liquidation, 'quoteValue');
    if (baseValue === undefined && quoteValue === undefined && this.hasInversePrice(market)) {
      // A contract stands for an amount of the quote currency.
      quoteValue = size;
      baseValue = Precise.stringDiv(size, price);
    } else {
      baseValue ??= price === undefined ? undefined : size;
      quoteValue ??= Precise.stringMul(baseValue, price);
    }
    liquidation.contracts = this.parseNumber(contracts);
    liquidation.contractSize = this.parseNumber(contractSize);
    liquidation.price = this.parseNumber(price);
    liquidation.baseValue = this.parseNumber(baseValue);
    liquidation.quoteValue = this.parseNumber(quoteValue);
    return withDatetimes(liquidation) as Liquidation;
  }

  safeOpenInterest(interest: Dict, market?: Market): OpenInterest {
    const record: OpenInterest = {
      symbol: (this.safeString(interest, 'symbol') ?? market?.symbol)!,
      baseVolume: this.parseNumber(interest.baseVolume),
      quoteVolume: this.parseNumber(interest.quoteVolume),
      openInterestAmount: this.parseNumber(interest.openInterestAmount),
      openInterestValue: this.parseNumber(interest.openInterestValue),
      timestamp: this.safeInteger(interest, 'timestamp'),
      datetime: this.safeString(interest, 'datetime'),
      info: interest.info,
    };
    return withDatetimes(withOthers(record, interest)) as OpenInterest;
  }

  parsePositions(positions: Items, symbols?: Strings, params: Dict = {}): Position[] {
    const records = this.parseEach(positions, (raw) => this.parsePosition(raw), params);
    return this.filterByArrayPositions(records, 'symbol', this.marketSymbols(symbols), false);
  }

  parseADLRanks(ranks: Items, symbols?: Strings, params: Dict = {}): ADLRank[] {
    const records = this.parseEach(ranks, (raw) => this.parseADLRank(raw), params);
    return this.filterByArrayADLRanks(records, 'symbol', this.marketSymbols(symbols), false);
  }

  parseLiquidations(liquidations: Items, market?: Market, since?: Int, limit?: Int): Liquidation[] {
    const records = this.parseEach(liquidations, (raw) => this.parseLiquidation(raw, market));
    return this.cutToMarket(records, market, since, limit);
  }

  parseFundingRates(response: Items, symbols?: Strings): FundingRates {
    const rates = this.parseEach(response, (raw) => this.parseFundingRate(raw));
    return this.filterByArray(rates, 'symbol', symbols);
  }

  parseFundingRateHistories(
    response: Items,
    market?: Market,
    since?: Int,
    limit?: Int,
  ): FundingRateHistoryEntry[] {
    const rates = this.parseEach(response, (raw) => this.parseFundingRateHistory(raw, market));
    return this.cutToMarket(rates, market, since, limit);
  }

  parseIncomes(incomes: Items, market?: Market, since?: Int, limit?: Int): FundingHistoryEntry[] {
    const records = this.parseEach(incomes, (raw) => this.parseIncome(raw, market));
    return this.cutToMarket(records, market, since, limit);
  }

  parseOpenInterests(response: Items, symbols?: Strings): OpenInterests {
    const interests = this.parseEach(response, (raw) => this.parseOpenInterest(raw));
    return this.filterByArray(interests, 'symbol', symbols);
  }

  parseOpenInterestsHistory(response: Items, market?: Market, since?: Int, limit?: Int): OpenInterest[] {
    const interests = this.parseEach(response, (raw) => this.parseOpenInterest(raw, market));
    return this.cutToMarket(interests, market, since, limit);
  }

  parseLongShortRatioHistory(response: Items, market?: Market, since?: Int, limit?: Int): LongShortRatio[] {
    const ratios = this.parseEach(response, (raw) => this.parseLongShortRatio(raw, market));
    return this.cutToMarket(ratios, market, since, limit);
  }

  parseSettlements(settlements: Items, market?: Market, since?: Int, limit?: Int): Settlement[] {
    const records = this.parseEach(settlements, (raw) => this.parseSettlement(raw, market));
    return this.cutToMarket(records, market, since, limit);
  }

  /** "8h" for a number of milliseconds; what is no number of whole hours stays as it is. */
  parseFundingInterval(milliseconds: Str): Str {
    const hours = Number(milliseconds) / 3_600_000;
    return Number.isInteger(hours) && hours > 0 ? `${hours}h` : milliseconds;
  }

  /** The tiers of contract markets by symbol; in a dictionary the keys are market ids. */
  parseLeverageTiers(response: Items, symbols?: Strings, marketIdKey?: Str): LeverageTiers {
    const wanted = this.marketSymbols(symbols);
    const tiers: LeverageTiers = {};
    for (const [id, raw] of this.itemsWithIds(response, marketIdKey)) {
      const market = this.safeMarket(id, undefined, undefined, 'swap');
      if (market.contract && (!wanted?.length || wanted.includes(market.symbol))) {
        tiers[market.symbol] = this.parseMarketLeverageTiers(raw, market);
      }
    }
    return tiers;
  }

  /** The first of the ascending values that reaches the target, else the last. */
  findNearestCeiling(values: readonly number[], target: number): number | undefined {
    return values.find((value) => value >= target) ?? values.at(-1);
  }

  parseLeverages(response: Items, symbols?: Strings, symbolKey?: Str, marketType = 'swap'): Leverages {
    const parse = (raw: any, market: Market): Leverage => this.parseLeverage(raw, market);
    return bySymbol(this.parseByMarket(response, parse, symbols, symbolKey, marketType));
  }

  parseMarginModes(response: Items, symbols?: Strings, symbolKey?: Str, marketType = 'swap'): MarginModes {
    const parse = (raw: any, market: Market): MarginMode => this.parseMarginMode(raw, market);
    return bySymbol(this.parseByMarket(response, parse, symbols, symbolKey, marketType));
  }

  parseMarginModifications(
    response: Items,
    symbols?: Strings,
    symbolKey?: Str,
    marketType?: Str,
  ): MarginModification[] {
    const parse = (raw: any, market: Market) => this.parseMarginModification(raw, market);
    return this.parseByMarket(response, parse, symbols, symbolKey, marketType).map(([, record]) => record);
  }

  parseOptionChain(response: Items, currencyKey: Str, symbolKey: Str): OptionChain {
    const parse = (raw: any, market: Market) =>
      this.parseOption(raw, this.safeCurrency(this.safeString(raw, currencyKey!)), market);
    return bySymbol(this.parseByMarket(response, parse, undefined, symbolKey, 'option'));
  }

  parseBorrowInterests(response: Items, market?: Market): BorrowInterest[] {
    return this.parseEach(response, (raw) => this.parseBorrowInterest(raw, market));
  }

  parseIsolatedBorrowRates(response: Items): IsolatedBorrowRates {
    const rates: IsolatedBorrowRate[] = this.parseEach(response, (raw) => this.parseIsolatedBorrowRate(raw));
    return this.indexBy(rates, 'symbol');
  }

  /** Parses each item with the market that it names, leaving out markets that were not asked for. */
  private parseByMarket<Entry>(
    response: Items,
    parse: (raw: any, market: Market) => Entry,
    symbols: Strings,
    symbolKey: Str,
    marketType: Str,
  ): [symbol: Str, record: Entry][] {
    return this.itemsOf(response)
      .map((raw) => {
        const id = symbolKey === undefined ? undefined : this.safeString(raw, symbolKey);
        return [raw, this.safeMarket(id, undefined, undefined, marketType)] as const;
      })
      .filter(([, market]) => symbols === undefined || symbols.includes(market.symbol))
      .map(([raw, market]) => [market.symbol, parse(raw, market)]);
  }
}

/** What names no market has no place among them. */
const bySymbol = <Entry>(entries: [symbol: Str, record: Entry][]): { [symbol: string]: Entry } =>
  Object.fromEntries(entries.filter(([symbol]) => symbol !== undefined));
