import { ArgumentsRequired, BadRequest, BadSymbol, ExchangeError, NotSupported } from '../../errors.ts';
import type { Market, MarketType, Str, Strings, SubType } from '../../records.ts';
import { MarketTermsLink, type MarketTerms } from './marketTerms.ts';

const months = ['JAN', 'FEB', 'MAR', 'APR', 'MAY', 'JUN', 'JUL', 'AUG', 'SEP', 'OCT', 'NOV', 'DEC'];
const subTypes = ['linear', 'inverse', 'quanto'];
const optionId = /^[CP]-|-[CP]$/;

const sizesOfOptions = new WeakMap<object, Map<string, number>>();
const kinOf = ({ base, quote, settle }: Market): string => `${base}/${quote}:${settle}`;

/** Finds markets by unified symbol or by the exchange's own id. */
export class MarketsLink extends MarketTermsLink {
  /** The form of an option's id. Options leave the exchange's lists when they expire, but not the user's history. */
  optionName: RegExp | undefined;
  /**
   * The form of the ids of contracts that do not count coins. They leave the lists, too, and nobody knows then how much
   * one of them counts.
   */
  contractName: RegExp | undefined;

  /** The market of a unified symbol or an exchange id. */
  market(symbol: Str): Market {
    if (this.markets === undefined) throw new ExchangeError(`${this.id} markets not loaded`);
    const market = this.safeDict(this.markets, symbol!);
    if (market !== undefined) return market as Market;
    const sameId: Market[] | undefined = this.safeList(this.markets_by_id, symbol!);
    if (sameId !== undefined) {
      const type = this.safeString2(this.options, 'defaultType', 'defaultSubType', 'spot');
      return sameId.find((candidate) => candidate[type] === true) ?? sameId[0]!;
    }
    if (symbol === undefined || symbol === null)
      throw new ArgumentsRequired(`${this.id} requires a symbol argument`);
    if (optionId.test(symbol)) return this.createExpiredOptionMarket(symbol);
    throw new BadSymbol(`${this.id} does not have market symbol ${symbol}`);
  }

  /** The market of an option that the exchange no longer lists, made of its id. */
  createExpiredOptionMarket(symbol: string): Market {
    throw new NotSupported(`${this.id} createExpiredOptionMarket () is not supported yet`);
  }

  /**
   * For `createExpiredOptionMarket`: the option of a date as in "240329", a strike, and the letter "C" or "P". It may also
   * be newer than the loaded markets: unless the terms name its size, that is the one of its listed kin.
   */
  protected buildExpiredOption(date: string, strike: Str, letter: Str, terms: MarketTerms): Market {
    const market = this.buildMarket({
      expiry: this.parse8601(this.convertExpireDate(date)),
      strike: this.parseNumber(strike),
      optionType: letter === 'C' ? 'call' : 'put',
      active: false,
      linear: undefined,
      inverse: undefined,
      contractSize: 1,
      ...terms,
    });
    const size = 'contractSize' in terms ? undefined : this.optionSizes().get(kinOf(market));
    return size === undefined ? market : { ...market, contractSize: size };
  }

  /** By kin, what the listed options count: worked out once for each loaded list. */
  private optionSizes(): Map<string, number> {
    const { markets = {} } = this;
    let sizes = sizesOfOptions.get(markets);
    if (sizes === undefined) {
      sizes = new Map();
      for (const market of Object.values(markets)) {
        const isFirst = market.option && market.contractSize !== undefined && !sizes.has(kinOf(market));
        if (isFirst) sizes.set(kinOf(market), market.contractSize!);
      }
      sizesOfOptions.set(markets, sizes);
    }
    return sizes;
  }

  marketOrNull(symbol?: Str): Market | undefined {
    return this.valueIsDefined(symbol) ? this.market(symbol) : undefined;
  }

  /** For an operation that cannot do without its symbol; loads the markets. */
  protected async requiredMarket(methodName: string, symbol: Str): Promise<Market> {
    this.checkRequiredArgument(methodName, symbol, 'symbol');
    await this.loadMarkets();
    return this.market(symbol);
  }

  protected swapMarket(methodName: string, symbol: Str): Market {
    const market = this.market(symbol);
    if (market.swap) return market;
    throw new BadSymbol(`${this.id} ${methodName}() supports swap contracts only`);
  }

  getMarketFromSymbols(symbols?: Strings): Market | undefined {
    return this.marketOrNull(symbols?.[0]);
  }

  marketId(symbol: string): string {
    return this.market(symbol).id;
  }

  /** For a request that names one market or none: for several, all are asked for. */
  soleMarketId(symbols: Strings): Str {
    return symbols?.length === 1 ? this.marketId(symbols[0]!) : undefined;
  }

  symbol(symbolOrId: string): string {
    return this.market(symbolOrId).symbol;
  }

  marketIds(symbols: string[]): string[];
  marketIds(symbols?: Strings): Strings;
  marketIds(symbols?: Strings): Strings {
    return symbols?.map((symbol) => this.marketId(symbol));
  }

  marketsForSymbols(symbols: string[]): Market[];
  marketsForSymbols(symbols?: Strings): Market[] | undefined;
  marketsForSymbols(symbols?: Strings): Market[] | undefined {
    return symbols?.map((symbol) => this.market(symbol));
  }

  /** The unified symbols of a caller's list, checked for one type and one sub-type where asked. */
  marketSymbols(
    symbols: string[],
    type?: Str,
    allowEmpty?: boolean,
    sameTypeOnly?: boolean,
    sameSubTypeOnly?: boolean,
  ): string[];
  marketSymbols(
    symbols?: Strings,
    type?: Str,
    allowEmpty?: boolean,
    sameTypeOnly?: boolean,
    sameSubTypeOnly?: boolean,
  ): Strings;
  marketSymbols(
    symbols?: Strings,
    type?: Str,
    allowEmpty = true,
    sameTypeOnly = false,
    sameSubTypeOnly = false,
  ): Strings {
    if (!symbols?.length) {
      if (allowEmpty) return symbols;
      throw new ArgumentsRequired(`${this.id} empty list of symbols is not supported`);
    }
    let previous: Market | undefined;
    let previousContract: Market | undefined;
    return symbols.map((symbol) => {
      const market = this.market(symbol);
      if (sameTypeOnly && previous !== undefined && market.type !== previous.type) {
        throw new BadRequest(
          `${this.id} symbols must be of the same type, either ${previous.type} or ${market.type}.`,
        );
      }
      if (sameSubTypeOnly && previousContract !== undefined && market.linear !== previousContract.linear) {
        throw new BadRequest(`${this.id} symbols must be of the same subType, either linear or inverse.`);
      }
      if (type !== undefined && market.type !== type) {
        throw new BadRequest(
          `${this.id} symbols must be of the same type ${type}. If the type is incorrect you can change it in options or the params of the request`,
        );
      }
      previous = market;
      if (!market.spot) previousContract = market;
      return market.symbol ?? symbol;
    });
  }

  /**
   * The market of an exchange id in a payload. For an unknown id: the expired option that it names, or one made of its
   * two parts, if there is a delimiter, else the given market.
   */
  safeMarket(marketId?: Str, market?: Market, delimiter?: Str, marketType?: MarketType): Market {
    if (marketId) {
      const sameId: Market[] | undefined = this.safeList(this.markets_by_id, marketId);
      if (sameId?.length === 1) return sameId[0]!;
      if (sameId !== undefined) {
        const type = marketType ?? market?.type;
        if (type === undefined) {
          throw new ArgumentsRequired(
            `${this.id} safeMarket() requires a fourth argument for ${marketId} to disambiguate between different markets with the same market id`,
          );
        }
        const match = sameId.find((candidate) => candidate[type]);
        if (match !== undefined) return match;
      } else if (this.optionName?.test(marketId)) {
        return this.createExpiredOptionMarket(marketId);
      } else if (delimiter) {
        return this.marketOfParts(marketId, delimiter);
      }
    }
    return market ?? this.safeMarketStructure({ symbol: marketId || undefined, marketId });
  }

  /**
   * For lists that hold the records of all markets. The given market counts only where no id is named: else the
   * records of a market that is no longer listed would pass for its own.
   */
  safeNamedMarket(marketId: Str, market?: Market): Market {
    return this.safeMarket(marketId, marketId ? undefined : market);
  }

  /** Whether amounts count contracts that the exchange no longer lists. */
  protected isOfUnknownSize(market?: Market): boolean {
    if (market === undefined || market.spot || market.contractSize !== undefined) return false;
    const isNamed = this.contractName?.test(market.marketId ?? market.id ?? '') ?? false;
    // Most options count one coin.
    const isContract = isNamed || (market.contract && !market.option);
    return isContract && this.markets?.[market.symbol] === undefined;
  }

  private marketOfParts(marketId: string, delimiter: string): Market {
    const [baseId, quoteId, ...more] = marketId.split(delimiter);
    if (baseId === undefined || quoteId === undefined || more.length > 0) {
      return this.safeMarketStructure({ symbol: marketId, marketId });
    }
    const base = this.safeCurrencyCode(baseId);
    const quote = this.safeCurrencyCode(quoteId);
    return this.safeMarketStructure({ symbol: `${base}/${quote}`, marketId, base, quote, baseId, quoteId });
  }

  /** The unified symbol of an exchange id in a payload, found as `safeMarket` finds the market. */
  safeSymbol(marketId?: Str, market?: Market, delimiter?: Str, marketType?: MarketType): string {
    return this.safeMarket(marketId, market, delimiter, marketType).symbol;
  }

  getSymbolsForMarketType(
    marketType?: MarketType,
    subType?: SubType,
    symbolWithActiveStatus = true,
    symbolWithUnknownStatus = true,
  ): string[] {
    if (subType !== undefined) {
      this.checkRequiredArgument('getSymbolsForMarketType', subType, 'subType', subTypes);
    }
    const isWanted = (market: Market) =>
      (marketType === undefined || market.type === marketType) &&
      (subType === undefined || market.subType === subType) &&
      ((symbolWithActiveStatus && market.active === true) ||
        (symbolWithUnknownStatus && !this.valueIsDefined(market.active)));
    return this.toArray<Market>(this.markets)
      .filter(isWanted)
      .map((market) => market.symbol);
  }

  /** What the exchange's features say about one parameter of an operation on this market. */
  featureValue(symbol: string, methodName?: Str, paramName?: Str, defaultValue?: any): any {
    const market = this.market(symbol);
    return this.featureValueByType(market.type, market.subType, methodName, paramName, defaultValue);
  }

  /** The exchange's name of an account; the id of a market whose isolated account is meant. */
  convertTypeToAccount(account: string): string {
    if (!this.valueIsDefined(account)) throw new ArgumentsRequired(`${this.id} requires an account argument`);
    const accountsByType = this.safeDict(this.options, 'accountsByType');
    const name = this.safeString(accountsByType, account.toLowerCase());
    if (name !== undefined) return name;
    const isMarket =
      this.safeDict(this.markets, account) !== undefined ||
      this.safeList(this.markets_by_id, account) !== undefined;
    return isMarket ? this.market(account).id : account;
  }

  /** "240329" as "2024-03-29T00:00:00Z". */
  convertExpireDate(date: string): string {
    return `20${date.slice(0, 2)}-${date.slice(2, 4)}-${date.slice(4, 6)}T00:00:00Z`;
  }

  /** "240329" as "29MAR24". */
  convertExpireDateToMarketIdDate(date: string): string {
    const month = months[Number(date.slice(2, 4)) - 1] ?? '';
    return `${date.slice(4, 6)}${month}${date.slice(0, 2)}`;
  }

  /** "29MAR24" as "240329". */
  convertMarketIdExpireDate(date: string): string {
    const text = date.padStart(7, '0');
    // An unknown month gives 00, which no date reader accepts.
    const month = String(months.indexOf(text.slice(2, 5)) + 1).padStart(2, '0');
    return `${text.slice(5, 7)}${month}${text.slice(0, 2)}`;
  }
}
