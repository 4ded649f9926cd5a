import { ArgumentsRequired, ExchangeError } from '../../errors.ts';
import { DECIMAL_PLACES, TICK_SIZE } from '../../precision.ts';
import type { Account, Currencies, Currency, Dict, Market, Markets, Strings } from '../../records.ts';
import { withOthers, withoutEmptyTexts } from '../../support/completion.ts';
import { withoutMarks } from '../../support/index.ts';
import { harmlessParams } from '../transport/retries.ts';
import { NetworksLink } from './networks.ts';

const hasSymbol = (market: Market | undefined): market is Market => Boolean(market?.symbol);
const isSpot = (market: Market): boolean => market.spot ?? true;

/** The fields of a market. Naming them is many times faster than copying whatever is there. */
const marketFields = (market: Dict): Dict => ({
  id: market.id,
  lowercaseId: market.lowercaseId,
  symbol: market.symbol,
  base: market.base,
  quote: market.quote,
  settle: market.settle,
  baseId: market.baseId,
  quoteId: market.quoteId,
  settleId: market.settleId,
  type: market.type,
  spot: market.spot,
  margin: market.margin,
  swap: market.swap,
  future: market.future,
  option: market.option,
  index: market.index,
  active: market.active,
  contract: market.contract,
  linear: market.linear,
  inverse: market.inverse,
  subType: market.subType,
  taker: market.taker,
  maker: market.maker,
  contractSize: market.contractSize,
  expiry: market.expiry,
  expiryDatetime: market.expiryDatetime,
  strike: market.strike,
  optionType: market.optionType,
  precision: market.precision,
  limits: market.limits,
  marginModes: market.marginModes,
  created: market.created,
  info: market.info,
});
const fieldNames = new Set(Object.keys(marketFields({})));

/** A record of all fields, with a value or without, and of whatever else the adapter put into the market. */
function marketRecord(market: Dict): Dict {
  const record = marketFields(market);
  for (const key in market) if (!fieldNames.has(key)) record[key] = market[key];
  return record;
}

/** Of what a market says and what holds for the whole exchange, the former counts. */
type Fields = (own?: Dict, usual?: Dict) => Dict;

const precisionFields: Fields = (own, usual) => ({
  amount: own?.amount ?? usual?.amount,
  price: own?.price ?? usual?.price,
  cost: own?.cost ?? usual?.cost,
  base: own?.base ?? usual?.base,
  quote: own?.quote ?? usual?.quote,
});
const rangeFields: Fields = (own, usual) => ({ min: own?.min ?? usual?.min, max: own?.max ?? usual?.max });
const limitFields: Fields = (own, usual) => ({
  leverage: withUsual(rangeFields, own?.leverage, usual?.leverage),
  amount: withUsual(rangeFields, own?.amount, usual?.amount),
  price: withUsual(rangeFields, own?.price, usual?.price),
  cost: withUsual(rangeFields, own?.cost, usual?.cost),
});
const marginModeFields = { cross: undefined, isolated: undefined };

/** The fields, and whatever else stands in one of the two. */
function withUsual(fields: Fields, own?: Dict, usual?: Dict): Dict {
  return withOthers(withOthers(fields(own, usual), own), usual);
}

/** Holds what the exchange trades: loads it once, completes the records and indexes them. */
export class CatalogueLink extends NetworksLink {
  /** While markets that are there already are loaded anew. */
  #reload: Promise<Markets> | undefined;

  /** A full record of the given fields. */
  safeMarketStructure(market: Partial<Market> = {}): Market {
    const record = marketRecord(market);
    record.precision ??= precisionFields();
    record.limits ??= limitFields();
    record.marginModes ??= { ...marginModeFields };
    if (record.spot === true) {
      record.contract ??= false;
      record.swap ??= false;
      record.future ??= false;
      record.option ??= false;
      record.index ??= false;
    }
    return record as Market;
  }

  async fetchMarkets(params: Dict = {}): Promise<Market[]> {
    return this.toArray(this.markets);
  }

  async fetchMarketsWs(params: Dict = {}): Promise<Market[]> {
    return this.toArray(this.markets);
  }

  /** Leaves out what tells too little to be a market. An exchange with several forms names the parser. */
  parseMarkets(
    rawMarkets: Dict[] | Dict | undefined,
    parse: (raw: any) => Market | undefined = (raw) => this.parseMarket(raw),
  ): Market[] {
    return this.itemsOf(rawMarkets)
      .map((raw) => parse(raw))
      .filter(hasSymbol);
  }

  /**
   * The markets by symbol. All callers share one load; after a failure the next call loads again. Only who asks for a
   * reload waits for it, and hears of its failure: all others go on with the markets that are there.
   */
  loadMarkets(reload = false, params: Dict = {}): Promise<Markets> {
    if (reload && this.markets !== undefined) return (this.#reload ??= this.reloadMarkets(params));
    if (this.marketsLoading === undefined) {
      this.reloadingMarkets = true;
      this.marketsLoading = this.settleLoad(this.loadMarketsHelper(reload, params));
    }
    return this.marketsLoading;
  }

  private async reloadMarkets(params: Dict): Promise<Markets> {
    this.reloadingMarkets = true;
    try {
      const markets = await this.loadMarketsHelper(true, params);
      this.marketsLoading = Promise.resolve(markets);
      return markets;
    } finally {
      this.#reload = undefined;
      this.reloadingMarkets = false;
    }
  }

  private settleLoad(load: Promise<Markets>): Promise<Markets> {
    const settled = load.then(
      (markets) => {
        if (this.marketsLoading === settled) this.reloadingMarkets = false;
        return markets;
      },
      (error) => {
        // Cleaning up may have made room for another load in the meantime.
        if (this.marketsLoading === settled) {
          this.reloadingMarkets = false;
          this.marketsLoading = undefined;
        }
        throw error;
      },
    );
    return settled;
  }

  async loadMarketsHelper(reload = false, params: Dict = {}): Promise<Markets> {
    if (!reload && this.markets !== undefined) {
      return this.markets_by_id === undefined ? this.setMarkets(this.markets) : this.markets;
    }
    // Some exchanges tell their currencies only to users: the first signature needs the right time already.
    if (this.options.adjustForTimeDifference && this.offers('fetchTime')) await this.loadTimeDifference();
    let currencies: Currencies | undefined;
    if (this.has.fetchCurrencies === true) {
      currencies = await this.fetchCurrencies(harmlessParams());
      this.options.cachedCurrencies = currencies;
    }
    try {
      return this.setMarkets(await this.fetchMarkets({ ...params, ...harmlessParams() }), currencies);
    } finally {
      delete this.options.cachedCurrencies;
    }
  }

  async loadMarketsAndSignIn(): Promise<void> {
    await Promise.all([this.loadMarkets(), this.signIn()]);
  }

  setMarkets(markets: Market[] | Markets, currencies?: Currencies): Markets {
    const given = this.toArray<Market>(markets).filter(hasSymbol);
    const spotFirst = [...given.filter(isSpot), ...given.filter((market) => !isSpot(market))];
    const completed = this.completeMarkets(spotFirst);
    this.markets_by_id = this.groupBy(completed, 'id');
    this.markets = this.indexBy(completed, 'symbol');
    this.ids = Object.keys(this.markets_by_id).toSorted();
    this.symbols = Object.keys(this.markets).toSorted();
    this.addCurrencies(this.isEmpty(currencies) ? this.deriveCurrencies(completed) : currencies!);
    return this.markets;
  }

  /** Lays each market over what holds for the whole exchange. */
  private completeMarkets(markets: Market[]): Market[] {
    const { precision: precisions, limits: ranges, ...trading } = this.safeDict(this.fees, 'trading', {});
    const tradingKeys = Object.keys(trading);
    const tables = tradingKeys.filter((key) => this.isDictionary(trading[key]));
    const precision = this.deepExtend(this.precision, precisions);
    const limits = this.deepExtend(this.limits, ranges);
    return markets.map((market) => {
      const record = marketRecord(market);
      for (const key of tradingKeys) record[key] ??= trading[key];
      record.precision = withUsual(precisionFields, market.precision, precision);
      record.limits = withUsual(limitFields, market.limits, limits);
      record.marginModes = { ...marginModeFields, ...market.marginModes };
      record.subType = market.linear ? 'linear' : market.inverse ? 'inverse' : undefined;
      for (const key of tables) {
        if (this.isDictionary(market[key])) record[key] = this.deepExtend(trading[key], market[key]);
      }
      return record as Market;
    });
  }

  /** The currencies that the markets name, each at the finest precision that a market gives it. */
  private deriveCurrencies(markets: Market[]): Currencies {
    const finest = new Map<string, Partial<Currency>>();
    this.baseCurrencies = this.currenciesOnSide(markets, 'base', 'amount', finest);
    this.quoteCurrencies = this.currenciesOnSide(markets, 'quote', 'price', finest);
    const derived = this.structuresByCode([...finest.values()]);
    // What else is known of a currency already must not get lost.
    for (const [code, currency] of Object.entries(this.currencies ?? {})) {
      const entry = finest.get(code);
      if (!entry) continue;
      derived[code] = {
        ...derived[code],
        ...currency,
        ...entry,
        numericId: entry.numericId ?? currency.numericId,
      };
    }
    return derived;
  }

  /** The currencies on one side of the markets, as the last market describes them; notes the finest precisions. */
  private currenciesOnSide(
    markets: Market[],
    side: 'base' | 'quote',
    precisionKey: 'amount' | 'price',
    finest: Map<string, Partial<Currency>>,
  ): Currencies {
    const isTick = this.precisionMode === TICK_SIZE;
    const defaultPrecision = this.precisionMode === DECIMAL_PLACES ? 8 : 1e-8;
    const precisionOf = ({ precision }: Market) =>
      precision[side] ?? precision[precisionKey] ?? defaultPrecision;
    const entryOf = (market: Market): Partial<Currency> => ({
      id: market[`${side}Id`] || market[side],
      numericId: market[`${side}NumericId`],
      code: market[side],
      precision: precisionOf(market),
    });
    const isFiner = (precision: any, than: any) =>
      isTick ? Number(precision) < Number(than) : Number(precision) > Number(than);
    const last = new Map<string, Market>();
    for (const market of markets) {
      const code = market[side];
      last.set(code, market);
      const best = finest.get(code);
      if (best === undefined || isFiner(precisionOf(market), best.precision)) {
        finest.set(code, entryOf(market));
      }
    }
    return this.structuresByCode([...last.values()].map(entryOf));
  }

  private structuresByCode(entries: Partial<Currency>[]): Currencies {
    return this.indexBy(
      entries.map((entry) => this.safeCurrencyStructure(entry)),
      'code',
    );
  }

  private addCurrencies(currencies: Currencies): void {
    const held = this.currencies ?? {};
    const all: Currencies = this.extend(held, currencies);
    for (const code of Object.keys(held)) {
      if (!Object.hasOwn(currencies, code)) continue;
      all[code] = this.deepExtend(held[code], currencies[code]) as Currency;
    }
    this.currencies = all;
    this.currencies_by_id = this.indexBy(this.currencies, 'id');
    this.codes = Object.keys(this.currencies).toSorted();
  }

  /** Shares the loaded markets and currencies of another instance of the same exchange. */
  setMarketsFromExchange(other: CatalogueLink): this {
    if (other.id !== this.id) {
      throw new ArgumentsRequired(
        `${this.id} shareMarkets() can only share markets with exchanges of the same type (got ${other.id})`,
      );
    }
    if (other.markets === undefined) {
      throw new ExchangeError(
        'setMarketsFromExchange() source exchange must have loaded markets first. Can call by using loadMarkets function',
      );
    }
    this.markets = other.markets;
    this.markets_by_id = other.markets_by_id;
    this.symbols = other.symbols;
    this.ids = other.ids;
    this.currencies = other.currencies;
    this.currencies_by_id = other.currencies_by_id;
    this.baseCurrencies = other.baseCurrencies;
    this.quoteCurrencies = other.quoteCurrencies;
    this.codes = other.codes;
    for (const name of this.safeList(other.options, 'marketHelperProps', [])) {
      const value = this.safeValue(other.options, name);
      if (value !== undefined) this.options[name] = value;
    }
    return this;
  }

  async loadTradingLimits(symbols?: Strings, reload = false, params: Dict = {}): Promise<Markets> {
    const markets = await this.loadMarkets();
    if (this.offers('fetchTradingLimits') && (reload || this.options.limitsLoaded === undefined)) {
      const limits = await this.fetchTradingLimits(symbols);
      for (const symbol of Object.keys(limits)) {
        if (!Object.hasOwn(markets, symbol)) continue;
        // In place: the same record is also found by its id.
        Object.assign(markets[symbol]!, this.deepExtend(markets[symbol], limits[symbol]));
      }
      this.options.limitsLoaded = this.milliseconds();
    }
    return markets;
  }

  async loadAccounts(reload = false, params: Dict = {}): Promise<Account[]> {
    if (reload || this.accounts === undefined) {
      this.accounts = await this.fetchAccounts(params);
      this.accountsById = this.indexBy(this.accounts, 'id');
    }
    return this.accounts;
  }

  parseAccounts(rawAccounts: Dict[] | Dict | undefined, params: Dict = {}): Account[] {
    return this.itemsOf(rawAccounts).map((raw) =>
      this.extend(withoutEmptyTexts(this.parseAccount(raw)), withoutMarks(params)),
    );
  }
}
