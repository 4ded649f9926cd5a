/*
 * Builds markets and currencies from the exchange's lists. An option sends fetchMarkets down one
 * of two ways: V3 reads products and turns each into a spot or contract market, while V2 pairs
 * crypto codes with ordinary currencies. Both ways end in buildMarket. V2 reads through a cache
 * kept in this.options.fetchCurrencies; the fetchCurrencies method asks anew and leaves that cache
 * alone, but writes network names into this.options.
 */
import type { Currency, Dict, Market } from '../../base/records.ts';
import { CoinbaseCore } from './core.ts';

/** What is traded: spot products and, in lists of their own, dated and perpetual futures. */
export class CoinbaseMarkets extends CoinbaseCore {
  /**
   * Any other value of the option, or none, leads to V2.
   */
  override async fetchMarkets(params: Dict = {}) {
    return this.options.fetchMarkets === 'fetchMarketsV3'
      ? this.fetchMarketsV3(params)
      : this.fetchMarketsV2(params);
  }

  async fetchMarketsV3(params: Dict = {}): Promise<Market[]> {
    const [usePrivate, query] = this.handleOptionAndParams(params, 'fetchMarkets', 'usePrivate', false);
    // The requests run together. A failure of the products or the summary rejects the whole call,
    // while fetchFutures answers a failure with an empty list. Without credentials there is no
    // summary, and the spot fees fall back to this.fees.trading.
    const [products, summary, ...futures] = await Promise.all([
      usePrivate ? this.v3PrivateGetBrokerageProducts(query) : this.v3PublicGetBrokerageMarketProducts(query),
      this.checkRequiredCredentials(false) ? this.v3PrivateGetBrokerageTransactionSummary() : undefined,
      this.fetchFutures(query),
      this.fetchFutures({ ...query, contract_expiry_type: 'PERPETUAL' }),
    ]);
    // parseProducts reads products and fee tier from one record, so the tier of the summary is
    // merged in here. The lists of futures are parsed from their own answers, and this tier does
    // not reach them.
    const markets = [...this.parseProducts({ ...products, fee_tier: summary?.fee_tier }), ...futures.flat()];
    // Perpetual futures stand in both lists of futures.
    return this.withOwnSymbols(Object.values(this.indexBy(markets, 'id')));
  }

  /**
   * Some coins have a small and a large contract for the same day, such as 5 and 100 SOL. The smallest keeps the symbol,
   * and the id of a larger one is its symbol.
   */
  private withOwnSymbols(markets: Market[]): Market[] {
    // A market without a contract size counts as infinitely large, so it goes first and never
    // takes a symbol from a sized one. Two such markets give NaN, which the sort treats as equal.
    const sizeOf = (market: Market) => Number(this.safeString(market, 'contractSize', 'Infinity'));
    const largestFirst = markets.toSorted((a, b) => sizeOf(b) - sizeOf(a));
    // The last market with a symbol wins the index, hence the order from large to small: 100 SOL
    // is entered first, then 5 SOL replaces it. The sort works on a copy, so the caller's order
    // stays.
    const smallest: Dict = this.indexBy(largestFirst, 'symbol');
    // The comparison is by identity, so the index must hold the very objects of this list. Spot
    // markets are never renamed.
    return markets.map((market) =>
      market.contract && smallest[market.symbol] !== market ? { ...market, symbol: market.id } : market,
    );
  }

  /** The other markets stay usable while a list of futures fails. */
  private async fetchFutures(params: Dict): Promise<Market[]> {
    try {
      // The product type comes last, so params cannot change it.
      const request = { ...params, product_type: 'FUTURE' };
      // Parsing stands inside the try as well: one record that raises there empties this whole
      // list.
      return this.parseProducts(await this.v3PublicGetBrokerageMarketProducts(request));
    } catch {
      return [];
    }
  }

  private parseProducts(response: Dict): Market[] {
    const feeTier = this.safeDict(response, 'fee_tier', {});
    return this.parseMarkets(this.safeRecords(response, 'products'), (product) =>
      product.product_type === 'FUTURE'
        ? this.parseContractMarket(product, feeTier)
        : this.parseSpotMarket(product, feeTier),
    );
  }

  /**
   * A product without a type counts as spot; any other type keeps its name in lower case, with
   * spot set to false. For stable pairs the fixed fees go before those of the tier.
   */
  parseSpotMarket(product: Dict, feeTier: Dict): Market {
    const isStable = this.options.stablePairs.includes(product.product_id);
    const { taker, maker } = this.fees.trading;
    const type = this.safeStringLower(product, 'product_type', 'spot');
    return this.buildMarket({
      ...this.termsOf(product),
      baseId: this.safeString(product, 'base_currency_id'),
      type,
      spot: type === 'spot',
      active: !this.safeBool(product, 'trading_disabled'),
      taker: isStable ? 0.00001 : this.safeNumber(feeTier, 'taker_fee_rate', taker),
      maker: isStable ? 0 : this.safeNumber(feeTier, 'maker_fee_rate', maker),
    });
  }

  parseContractMarket(product: Dict, feeTier: Dict): Market {
    const details = this.safeDict(product, 'future_product_details');
    const isPerpetual = this.safeString(details, 'contract_expiry_type') === 'PERPETUAL';
    const terms = this.termsOf(product);
    // A contract settles in its quote currency. A perpetual one gets no expiry, even if its
    // details hold a date.
    return this.buildMarket({
      ...terms,
      baseId: this.safeString(details, 'contract_root_unit'),
      settleId: terms.quoteId,
      expiry: isPerpetual ? undefined : this.parse8601(this.safeString(details, 'contract_expiry')),
      type: isPerpetual ? 'swap' : 'future',
      contractSize: this.safeNumber(details, 'contract_size'),
      active: !this.safeBool(product, 'is_disabled'),
      taker: this.safeNumberOmitZero(feeTier, 'taker_fee_rate', 0.0006),
      maker: this.safeNumberOmitZero(feeTier, 'maker_fee_rate', 0.0004),
    });
  }

  private termsOf(product: Dict) {
    // The kind is the first part of the field names: 'base' reads base_min_size and base_max_size.
    const range = (kind: string) => ({
      min: this.safeNumber(product, `${kind}_min_size`),
      max: this.safeNumber(product, `${kind}_max_size`),
    });
    return {
      id: this.safeString(product, 'product_id')!,
      quoteId: this.safeString(product, 'quote_currency_id'),
      precision: {
        amount: this.safeNumber(product, 'base_increment'),
        price: this.safeNumber2(product, 'price_increment', 'quote_increment'),
      },
      limits: { amount: range('base'), cost: range('quote') },
      alias: this.safeString(this.safeList(product, 'alias_to'), 0),
      info: product,
    };
  }

  /** Every crypto currency that has a rate, against every ordinary one. */
  async fetchMarketsV2(params: Dict = {}): Promise<Market[]> {
    const { currencies, exchangeRates } = await this.fetchCurrenciesFromCache(params);
    // Only ordinary currencies have an `id`.
    const quotes: Dict = this.indexBy(currencies, 'id');
    // A code that is also an ordinary currency is no base. With rates for BTC and EUR, and USD and
    // EUR as ordinary currencies, this leaves BTC-USD and BTC-EUR but no EUR-USD.
    const bases = Object.keys(exchangeRates.data.rates).filter((code) => !Object.hasOwn(quotes, code));
    return bases.flatMap((baseId) =>
      Object.entries(quotes).map(([quoteId, currency]) =>
        this.buildMarket({
          id: `${baseId}-${quoteId}`,
          baseId,
          quoteId,
          limits: { cost: { min: this.safeNumber(currency, 'min_size'), max: undefined } },
          info: currency,
        }),
      ),
    );
  }

  /** The currency lists and the rates, which one option keeps for a while. */
  async fetchCurrenciesFromCache(params: Dict = {}): Promise<Dict> {
    const cache = this.safeDict(this.options, 'fetchCurrencies', {});
    const now = this.milliseconds();
    // Without a timestamp the age counts from zero, so the first call asks the exchange. With a
    // timestamp of 10000 and expires at 5000, the record serves until 15000 and is renewed from
    // 15001 on. A fresh record is returned whatever the params are.
    const isFresh = now - this.safeInteger(cache, 'timestamp', 0) <= this.safeInteger(cache, 'expires', 1000);
    if (isFresh) return cache;
    const lists = await Promise.all([
      this.v2PublicGetCurrencies(params),
      this.v2PublicGetCurrenciesCrypto(params),
    ]);
    const exchangeRates = await this.v2PublicGetExchangeRates(params);
    const currencies = lists.flatMap((list) => this.safeList(list, 'data', []));
    // Spreading the old record keeps its expires setting. The time was taken before the requests,
    // so their duration counts towards the age; if one fails, the old record stays.
    this.options.fetchCurrencies = { ...cache, currencies, exchangeRates, timestamp: now };
    return this.options.fetchCurrencies;
  }

  override async fetchCurrencies(params: Dict = {}) {
    const [ordinary, crypto, exchangeRates] = await Promise.all([
      this.v2PublicGetCurrencies(params),
      this.v2PublicGetCurrenciesCrypto(params),
      this.v2PublicGetExchangeRates(params),
    ]);
    const raw: Dict[] = [ordinary, crypto].flatMap((list) => this.safeList(list, 'data', []));
    const currencies = this.parseCurrencies(raw);
    // This needs the parsed names, so it comes before the coins known only by their rate, which
    // have none.
    this.learnNetworks(Object.values(currencies));
    for (const id of Object.keys(this.safeDict(exchangeRates.data, 'rates', {}))) {
      const code = this.safeCurrencyCode(id);
      // A full record is kept; only codes missing from both lists get this bare one.
      currencies[code] ??= this.safeCurrencyStructure({ id, code, type: 'crypto', info: {} });
    }
    return currencies;
  }

  /** The exchange calls a network by the name of its own coin, unless the options know another name. */
  private learnNetworks(currencies: Currency[]): void {
    const codesByName: Dict = {};
    for (const { code, name, type } of currencies) {
      if (!name) continue;
      const networkId = name.toLowerCase();
      // A crypto currency SOL named "Solana" gives networks.SOL = 'solana' and, below,
      // networksById.solana = 'SOL'. Ordinary currencies enter only the first table.
      this.options.networks[code] ??= networkId;
      if (type === 'crypto') codesByName[networkId] = code;
    }
    // Entries already present are spread last and win over the learned ones.
    this.options.networksById = { ...codesByName, ...this.options.networksById };
  }

  /**
   * The id falls back to the code for records without one, and the presence of asset_id alone
   * decides between crypto and fiat.
   */
  override parseCurrency(raw: Dict): Currency {
    const id = this.safeString2(raw, 'id', 'code');
    return this.safeCurrencyStructure({
      id,
      code: this.safeCurrencyCode(id),
      type: this.safeString(raw, 'asset_id') === undefined ? 'fiat' : 'crypto',
      name: this.safeString(raw, 'name'),
      active: true,
      limits: { amount: { min: this.safeNumber(raw, 'min_size'), max: undefined } },
      info: raw,
    });
  }
}
