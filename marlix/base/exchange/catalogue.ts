import { ArgumentsRequired, ExchangeError } from '../errors.ts';
import { DECIMAL_PLACES, TICK_SIZE } from '../precision.ts';
import type { Account, Currencies, Currency, Dict, Market, Markets, MinMax, Strings } from '../records.ts';
import { NetworksLink } from './networks.ts';

const noRange = (): MinMax => ({ min: undefined, max: undefined });

const isSpot = (market: Market): boolean => market.spot ?? true;

const emptyMarket = () => ({
  id: undefined,
  lowercaseId: undefined,
  symbol: undefined,
  base: undefined,
  quote: undefined,
  settle: undefined,
  baseId: undefined,
  quoteId: undefined,
  settleId: undefined,
  type: undefined,
  spot: undefined,
  margin: undefined,
  swap: undefined,
  future: undefined,
  option: undefined,
  index: undefined,
  active: undefined,
  contract: undefined,
  linear: undefined,
  inverse: undefined,
  subType: undefined,
  taker: undefined,
  maker: undefined,
  contractSize: undefined,
  expiry: undefined,
  expiryDatetime: undefined,
  strike: undefined,
  optionType: undefined,
  precision: { amount: undefined, price: undefined, cost: undefined, base: undefined, quote: undefined },
  limits: { leverage: noRange(), amount: noRange(), price: noRange(), cost: noRange() },
  marginModes: { cross: undefined, isolated: undefined },
  created: undefined,
  info: undefined,
});

/** Holds what the exchange trades: loads it once, completes the records and indexes them. */
export class CatalogueLink extends NetworksLink {
  /** A full record of the given fields. */
  safeMarketStructure(market: Partial<Market> = {}): Market {
    const record: Dict = { ...emptyMarket(), ...market };
    if (record.spot === true) {
      for (const flag of ['contract', 'swap', 'future', 'option', 'index']) record[flag] ??= false;
    }
    return record as Market;
  }

  async fetchMarkets(params: Dict = {}): Promise<Market[]> {
    return this.toArray(this.markets);
  }

  async fetchMarketsWs(params: Dict = {}): Promise<Market[]> {
    return this.toArray(this.markets);
  }

  parseMarkets(rawMarkets: Dict[] | Dict): Market[] {
    return this.toArray<Dict>(rawMarkets).map((raw) => this.parseMarket(raw));
  }

  /** The markets by symbol. All callers share one load; after a failure the next call loads again. */
  loadMarkets(reload = false, params: Dict = {}): Promise<Markets> {
    if (this.marketsLoading === undefined || (reload && !this.reloadingMarkets)) {
      this.reloadingMarkets = true;
      const loading = this.loadMarketsHelper(reload, params).then(
        (markets) => {
          this.reloadingMarkets = false;
          return markets;
        },
        (error) => {
          this.reloadingMarkets = false;
          this.marketsLoading = undefined;
          throw error;
        },
      );
      this.marketsLoading = loading;
    }
    return this.marketsLoading;
  }

  async loadMarketsHelper(reload = false, params: Dict = {}): Promise<Markets> {
    if (!reload && this.markets !== undefined) {
      return this.markets_by_id === undefined ? this.setMarkets(this.markets) : this.markets;
    }
    let currencies: Currencies | undefined;
    if (this.has.fetchCurrencies === true) {
      currencies = await this.fetchCurrencies();
      this.options.cachedCurrencies = currencies;
    }
    try {
      return this.setMarkets(await this.fetchMarkets(params), currencies);
    } finally {
      delete this.options.cachedCurrencies;
    }
  }

  async loadMarketsAndSignIn(): Promise<void> {
    await Promise.all([this.loadMarkets(), this.signIn()]);
  }

  setMarkets(markets: Market[] | Markets, currencies?: Currencies): Markets {
    const given = this.toArray<Market>(markets).filter(this.isDictionary);
    const spotFirst = [...given.filter(isSpot), ...given.filter((market) => !isSpot(market))];
    const completed = this.completeMarkets(spotFirst);
    this.markets_by_id = this.groupBy(spotFirst, 'id');
    this.markets = this.indexBy(completed, 'symbol');
    this.ids = Object.keys(this.markets_by_id).toSorted();
    this.symbols = Object.keys(this.markets).toSorted();
    this.addCurrencies(this.isEmpty(currencies) ? this.deriveCurrencies(completed) : currencies!);
    return this.markets;
  }

  /** Lays each market over what holds for the whole exchange. */
  private completeMarkets(markets: Market[]): Market[] {
    const { precision, limits, marginModes, ...general } = this.deepExtend(
      emptyMarket(),
      { precision: this.precision ?? {}, limits: this.limits ?? {} },
      this.fees.trading,
    );
    const kinds = Object.keys(limits);
    const tables = Object.keys(general).filter((key) => this.isDictionary(general[key]));
    return markets.map((market) => {
      const record: Dict = { ...general, ...market };
      record.precision = { ...precision, ...market.precision };
      record.marginModes = { ...marginModes, ...market.marginModes };
      record.limits = { ...limits, ...market.limits };
      for (const kind of kinds) record.limits[kind] = { ...limits[kind], ...record.limits[kind] };
      for (const key of tables) {
        if (this.isDictionary(market[key])) record[key] = this.deepExtend(general[key], market[key]);
      }
      record.subType = market.linear ? 'linear' : market.inverse ? 'inverse' : undefined;
      return record as Market;
    });
  }

  /** The currencies that the markets name, each at the finest precision that a market gives it. */
  private deriveCurrencies(markets: Market[]): Currencies {
    const defaultPrecision = this.precisionMode === DECIMAL_PLACES ? 8 : 1e-8;
    const bases = markets.map(({ base, baseId, baseNumericId, precision }) => ({
      id: baseId || base,
      numericId: baseNumericId,
      code: base,
      precision: precision.base ?? precision.amount ?? defaultPrecision,
    }));
    const quotes = markets.map(({ quote, quoteId, quoteNumericId, precision }) => ({
      id: quoteId || quote,
      numericId: quoteNumericId,
      code: quote,
      precision: precision.quote ?? precision.price ?? defaultPrecision,
    }));
    this.baseCurrencies = this.structuresByCode(this.indexBy(bases, 'code'));
    this.quoteCurrencies = this.structuresByCode(this.indexBy(quotes, 'code'));
    const isFiner = (precision: any, than: any) =>
      this.precisionMode === TICK_SIZE ? Number(precision) < Number(than) : Number(precision) > Number(than);
    const finest: { [code: string]: Partial<Currency> } = {};
    for (const [code, entries] of Object.entries(this.groupBy([...bases, ...quotes], 'code'))) {
      finest[code] = entries.reduce((best, entry) =>
        isFiner(entry.precision, best.precision) ? entry : best,
      );
    }
    return this.structuresByCode(finest);
  }

  private structuresByCode(entries: { [code: string]: Partial<Currency> }): Currencies {
    const codes = Object.keys(entries).toSorted();
    return Object.fromEntries(codes.map((code) => [code, this.safeCurrencyStructure(entries[code])]));
  }

  private addCurrencies(currencies: Currencies): void {
    const all: Currencies = { ...this.currencies };
    for (const [code, currency] of Object.entries(currencies)) {
      all[code] = Object.hasOwn(all, code) ? (this.deepExtend(all[code], currency) as Currency) : currency;
    }
    this.currencies = all;
    this.currencies_by_id = this.indexBy(all, 'id');
    this.codes = Object.keys(all).toSorted();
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
        markets[symbol] = this.deepExtend(markets[symbol], limits[symbol]) as Market;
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

  parseAccounts(rawAccounts: Dict[] | Dict, params: Dict = {}): Account[] {
    return this.toArray<Dict>(rawAccounts).map((raw) => this.extend(this.parseAccount(raw), params));
  }
}
