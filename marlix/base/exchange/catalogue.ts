/*
 * Loads the markets of an exchange, fills the gaps in their records and keeps lookup tables for
 * markets and currencies on the instance. loadMarkets hands out one promise per load; behind it
 * loadMarketsHelper fetches the currencies, if the exchange offers them, and then the markets.
 * Both go to setMarkets, which lays each market over the exchange's defaults, builds the tables
 * and merges the currencies into those already held. Without fetched currencies, they are worked
 * out from the markets. Trading limits and accounts are loaded separately, on demand.
 */
import { ArgumentsRequired, ExchangeError } from '../errors.ts';
import { DECIMAL_PLACES, TICK_SIZE } from '../precision.ts';
import type { Account, Currencies, Currency, Dict, Market, Markets, MinMax, Strings } from '../records.ts';
import { NetworksLink } from './networks.ts';

/**
 * A market that does not say whether it is spot counts as spot.
 */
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
/**
 * Taken from marketFields itself, so a field added there is not copied a second time as an extra.
 */
const fieldNames = new Set(Object.keys(marketFields({})));

/** A record of all fields, with a value or without, and of whatever else the adapter put into the market. */
function marketRecord(market: Dict): Dict {
  const record = marketFields(market);
  for (const key of Object.keys(market)) if (!fieldNames.has(key)) record[key] = market[key];
  return record;
}

const precisionFields = {
  amount: undefined,
  price: undefined,
  cost: undefined,
  base: undefined,
  quote: undefined,
};
/**
 * Templates like this one are shared by the whole module, so they are spread into new objects and
 * not handed out themselves.
 */
const rangeFields: MinMax = { min: undefined, max: undefined };
const marginModeFields = { cross: undefined, isolated: undefined };
/**
 * A function, because the ranges are nested: spreading one constant would leave all records
 * sharing the same four range objects.
 */
const emptyLimits = () => ({
  leverage: { ...rangeFields },
  amount: { ...rangeFields },
  price: { ...rangeFields },
  cost: { ...rangeFields },
});

/** The given values, and the defaults in place of those that are missing. */
function withDefaults(given: Dict | undefined, defaults: Dict, names: string[]): Dict {
  // The spread also copies keys that are present but undefined, which would hide a default; the
  // loop puts it back. Given { min: undefined, max: 5 } over { min: 1, max: 10 }, the spread
  // yields min undefined and max 5, the loop then sets min to 1. A given 0 stays.
  const record: Dict = { ...defaults, ...given };
  for (const name of names) record[name] ??= defaults[name];
  return record;
}

/** Holds what the exchange trades: loads it once, completes the records and indexes them. */
export class CatalogueLink extends NetworksLink {
  /** A full record of the given fields. */
  safeMarketStructure(market: Partial<Market> = {}): Market {
    const record = marketRecord(market);
    record.precision ??= { ...precisionFields };
    record.limits ??= emptyLimits();
    record.marginModes ??= { ...marginModeFields };
    // Only an explicit true settles the other kinds. Where spot is missing they stay undefined,
    // even though isSpot would count such a market as spot.
    if (record.spot === true) {
      record.contract ??= false;
      record.swap ??= false;
      record.future ??= false;
      record.option ??= false;
      record.index ??= false;
    }
    return record as Market;
  }

  /**
   * Makes no request here: it gives back the markets that are already held, as a list.
   */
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
    // A settled promise stays in place and answers later calls. A reload asked for while a load is
    // running joins that load, and its params are then not used.
    if (this.marketsLoading === undefined || (reload && !this.reloadingMarkets)) {
      this.reloadingMarkets = true;
      this.marketsLoading = this.settleLoad(this.loadMarketsHelper(reload, params));
    }
    return this.marketsLoading;
  }

  private settleLoad(load: Promise<Markets>): Promise<Markets> {
    // The callbacks can refer to this promise because they run only after the assignment is done.
    const settled = load.then(
      (markets) => {
        // A reload may have taken this load's place; the flag then belongs to the newer one and
        // must stay set.
        if (this.marketsLoading === settled) this.reloadingMarkets = false;
        return markets;
      },
      (error) => {
        // Cleaning up may have made room for another load in the meantime.
        if (this.marketsLoading === settled) {
          this.reloadingMarkets = false;
          // With the failed promise kept, every later plain call would get the same error.
          this.marketsLoading = undefined;
        }
        throw error;
      },
    );
    return settled;
  }

  async loadMarketsHelper(reload = false, params: Dict = {}): Promise<Markets> {
    // Markets that are present are not fetched again. If they lack the index by id, setMarkets
    // completes and indexes them first.
    if (!reload && this.markets !== undefined) {
      return this.markets_by_id === undefined ? this.setMarkets(this.markets) : this.markets;
    }
    let currencies: Currencies | undefined;
    if (this.has.fetchCurrencies === true) {
      currencies = await this.fetchCurrencies();
      // Stands in the options while the markets are fetched and set, and is removed afterwards
      // even if that fails, so no stale copy outlives the load.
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
    // Symbols of different kinds can share an id. Grouping in this order puts the spot market
    // first among them; within each half the given order is kept.
    const spotFirst = [...given.filter(isSpot), ...given.filter((market) => !isSpot(market))];
    const completed = this.completeMarkets(spotFirst);
    this.markets_by_id = this.groupBy(spotFirst, 'id');
    this.markets = this.indexBy(completed, 'symbol');
    this.ids = Object.keys(this.markets_by_id).toSorted();
    this.symbols = Object.keys(this.markets).toSorted();
    // Runs last, since deriving needs the completed precisions. With given currencies nothing is
    // derived, and baseCurrencies and quoteCurrencies stay as they were.
    this.addCurrencies(this.isEmpty(currencies) ? this.deriveCurrencies(completed) : currencies!);
    return this.markets;
  }

  /** Lays each market over what holds for the whole exchange. */
  private completeMarkets(markets: Market[]): Market[] {
    // Precision and limits are split off because they are merged field by field below; the rest of
    // the trading fees serve as plain defaults.
    const { precision: precisions, limits: ranges, ...trading } = this.safeDict(this.fees, 'trading', {});
    const tradingKeys = Object.keys(trading);
    const tables = tradingKeys.filter((key) => this.isDictionary(trading[key]));
    const precision = this.deepExtend(precisionFields, this.precision, precisions);
    const limits = this.deepExtend(emptyLimits(), this.limits, ranges);
    const precisionNames = Object.keys(precision);
    const kinds = Object.keys(limits);
    const rangeNames = Object.keys(rangeFields);
    return markets.map((market) => {
      const ownLimits: Dict = { ...limits, ...market.limits };
      // Fills each range by its ends. A market with amount { min: 0.1 } on an exchange with amount
      // { min: 0.001, max: 100 } gets { min: 0.1, max: 100 }.
      for (const kind of kinds) ownLimits[kind] = withDefaults(ownLimits[kind], limits[kind], rangeNames);
      const record = marketRecord(market);
      // Fills only what is null or undefined: a maker fee of 0 stays 0 even if the exchange
      // usually takes 0.001.
      for (const key of tradingKeys) record[key] ??= trading[key];
      record.precision = withDefaults(market.precision, precision, precisionNames);
      record.limits = ownLimits;
      record.marginModes = { ...marginModeFields, ...market.marginModes };
      // Worked out anew from the two flags, so a subType given by the market is replaced. If both
      // flags are set, linear counts.
      record.subType = market.linear ? 'linear' : market.inverse ? 'inverse' : undefined;
      for (const key of tables) {
        // The defaults above leave a market's own table as it is, without the exchange's entries.
        // Merging brings them in: { a: 1, b: 2 } under { b: 3 } becomes { a: 1, b: 3 }.
        if (this.isDictionary(market[key])) record[key] = this.deepExtend(trading[key], market[key]);
      }
      return record as Market;
    });
  }

  /** The currencies that the markets name, each at the finest precision that a market gives it. */
  private deriveCurrencies(markets: Market[]): Currencies {
    // The same fineness in two notations: a count of eight decimal places, or a step of
    // 0.00000001.
    const defaultPrecision = this.precisionMode === DECIMAL_PLACES ? 8 : 1e-8;
    // Amounts are counted in the base currency, so their precision stands in when the market gives
    // none for the base itself.
    const bases = markets.map(({ base, baseId, baseNumericId, precision }) => ({
      id: baseId || base,
      numericId: baseNumericId,
      code: base,
      precision: precision.base ?? precision.amount ?? defaultPrecision,
    }));
    // Prices are expressed in the quote currency, hence the fallback to the price precision.
    const quotes = markets.map(({ quote, quoteId, quoteNumericId, precision }) => ({
      id: quoteId || quote,
      numericId: quoteNumericId,
      code: quote,
      precision: precision.quote ?? precision.price ?? defaultPrecision,
    }));
    this.baseCurrencies = this.structuresByCode(bases);
    this.quoteCurrencies = this.structuresByCode(quotes);
    // With tick sizes the smaller number is finer, 0.001 before 0.01; with decimal places the
    // larger one, 8 before 2. Number() keeps values held as text from being compared letter by
    // letter.
    const isFiner = (precision: any, than: any) =>
      this.precisionMode === TICK_SIZE ? Number(precision) < Number(than) : Number(precision) > Number(than);
    const finest = new Map<string, Partial<Currency>>();
    for (const entry of [...bases, ...quotes]) {
      const best = finest.get(entry.code);
      // On equal precision the earlier entry stays, so a base entry goes before a quote entry of
      // the same code.
      if (best === undefined || isFiner(entry.precision, best.precision)) finest.set(entry.code, entry);
    }
    const derived = this.structuresByCode([...finest.values()]);
    // What else is known of a currency already must not get lost.
    for (const [code, currency] of Object.entries(this.currencies ?? {})) {
      const entry = finest.get(code);
      if (!entry) continue;
      // The order matters: defaults first, then what was known, then id, code and precision from
      // the markets. The entry has a numericId key even without a value, which would wipe out the
      // known one, so that field is chosen separately.
      derived[code] = {
        ...derived[code],
        ...currency,
        ...entry,
        numericId: entry.numericId ?? currency.numericId,
      };
    }
    return derived;
  }

  private structuresByCode(entries: Partial<Currency>[]): Currencies {
    // Indexing comes first so that a currency named by hundreds of markets is completed only once.
    const byCode = this.indexBy(entries, 'code');
    for (const code of Object.keys(byCode)) byCode[code] = this.safeCurrencyStructure(byCode[code]);
    return byCode as Currencies;
  }

  private addCurrencies(currencies: Currencies): void {
    const held = this.currencies ?? {};
    const all = Object.entries(currencies).map(([code, currency]): [string, Currency] => [
      code,
      Object.hasOwn(held, code) ? (this.deepExtend(held[code], currency) as Currency) : currency,
    ]);
    // Later pairs replace earlier ones, so merged currencies take the place of the held ones, and
    // held currencies missing from the new set remain. The result is a new object; an instance
    // that shares the previous table keeps it unchanged.
    this.currencies = Object.fromEntries([...Object.entries(held), ...all]);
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
    // These are references, not copies: a change made inside one of the tables shows in both
    // instances, while a later setMarkets on either gives that instance tables of its own.
    this.markets = other.markets;
    this.markets_by_id = other.markets_by_id;
    this.symbols = other.symbols;
    this.ids = other.ids;
    this.currencies = other.currencies;
    this.currencies_by_id = other.currencies_by_id;
    this.baseCurrencies = other.baseCurrencies;
    this.quoteCurrencies = other.quoteCurrencies;
    this.codes = other.codes;
    // The source's options name which further options go along with its markets. Undefined ones
    // are skipped, so they do not overwrite a value set here.
    for (const name of this.safeList(other.options, 'marketHelperProps', [])) {
      const value = this.safeValue(other.options, name);
      if (value !== undefined) this.options[name] = value;
    }
    return this;
  }

  async loadTradingLimits(symbols?: Strings, reload = false, params: Dict = {}): Promise<Markets> {
    const markets = await this.loadMarkets();
    // Here reload concerns the limits alone; the markets come from the usual shared load.
    if (this.offers('fetchTradingLimits') && (reload || this.options.limitsLoaded === undefined)) {
      const limits = await this.fetchTradingLimits(symbols);
      for (const symbol of Object.keys(limits)) {
        // Limits for symbols that are not among the loaded markets are ignored, so no partial
        // market records arise.
        if (!Object.hasOwn(markets, symbol)) continue;
        markets[symbol] = this.deepExtend(markets[symbol], limits[symbol]) as Market;
      }
      // Set only after success, so a failed request is tried again by the next call. The check
      // above asks only whether a time is there, not how old it is.
      this.options.limitsLoaded = this.milliseconds();
    }
    return markets;
  }

  async loadAccounts(reload = false, params: Dict = {}): Promise<Account[]> {
    if (reload || this.accounts === undefined) {
      // Assigned only once the request has succeeded; a failed reload leaves the earlier accounts
      // in place.
      this.accounts = await this.fetchAccounts(params);
      this.accountsById = this.indexBy(this.accounts, 'id');
    }
    return this.accounts;
  }

  parseAccounts(rawAccounts: Dict[] | Dict, params: Dict = {}): Account[] {
    // The params are laid over each parsed account, so they win where both have the same field.
    return this.toArray<Dict>(rawAccounts).map((raw) => this.extend(this.parseAccount(raw), params));
  }
}
