/*
 * Builds the lists of markets and currencies from one answer of the exchange, and looks up single
 * currencies. fetchMarkets and fetchCurrencies both go through fetchMarketsFromCache, so two calls
 * in quick succession cost one request. The cache lives in `options.fetchMarkets` beside its own
 * expiry time. Each raw market describes two currencies, base and counter, which currencyOfSide
 * tells apart by the prefix of the keys.
 */
import type { Currencies, Currency, Dict, Int, Market, Num, Str } from '../../base/records.ts';
import { BitstampCore } from './core.ts';
import { coinIds } from './endpoints.ts';

/**
 * These codes take the way of a bank: withdraw() sends them to another endpoint and
 * fetchDepositAddress() refuses them.
 */
const fiatCodes = ['USD', 'EUR', 'GBP'];

/** Markets and currencies, which one answer of the exchange tells both. */
export class BitstampMarkets extends BitstampCore {
  /** Asks at most once in `options.fetchMarkets.expires` milliseconds. */
  async fetchMarketsFromCache(params: Dict = {}): Promise<Dict[]> {
    const cache = this.safeDict(this.options, 'fetchMarkets', {});
    const now = this.milliseconds();
    // With nothing cached the age is Infinity, which exceeds any finite expiry. With the usual
    // 1000 ms a second call after 800 ms gets the stored answer, whatever its `params` are.
    const age = now - this.safeInteger(cache, 'timestamp', -Infinity);
    if (age <= this.safeInteger(cache, 'expires', 1000)) return cache.response;
    const response = await this.publicGetMarkets(params);
    // Spreading the old cache keeps `expires`; without it a setting of the user would be lost
    // after the first request.
    this.options.fetchMarkets = { ...cache, response, timestamp: now };
    return response;
  }

  override async fetchMarkets(params: Dict = {}) {
    const markets = this.parseMarkets(await this.fetchMarketsFromCache(params));
    // parseMarket leaves `type` undefined for a kind that is neither SPOT nor PERPETUAL, and this
    // test tells such markets from the rest.
    return this.withoutSpotLookalikes(markets, ({ type }) => type !== undefined);
  }

  /**
   * The contract fields are spread in for kinds other than SPOT; for SPOT the spread of false adds
   * nothing. A perpetual settles in its quote currency and takes its price step from `tick_size`,
   * falling back on the decimals of the counter currency.
   */
  override parseMarket(raw: Dict): Market {
    const quoteId = this.safeString(raw, 'counter_currency');
    const kind = this.safeString(raw, 'market_type');
    const payoff = this.safeStringLower(raw, 'payoff_type');
    const isPerpetual = kind === 'PERPETUAL';
    return this.buildMarket({
      id: this.safeString(raw, 'market_symbol'),
      baseId: this.safeString(raw, 'base_currency'),
      quoteId,
      ...(kind !== 'SPOT' && {
        type: isPerpetual ? 'swap' : undefined,
        settleId: isPerpetual ? quoteId : undefined,
        contractSize: this.safeNumber(raw, 'contract_size'),
        spot: false,
        swap: true,
        contract: true,
        linear: payoff === 'linear',
        inverse: payoff === 'inverse',
        subType: ['linear', 'inverse'].find((name) => name === payoff),
      }),
      active: this.safeString(raw, 'trading') === 'Enabled',
      precision: {
        amount: this.safeTickSize(raw, 'base_decimals'),
        price:
          (isPerpetual ? this.safeNumber(raw, 'tick_size') : undefined) ??
          this.safeTickSize(raw, 'counter_decimals'),
      },
      limits: {
        amount: {
          min: this.safeNumber(raw, 'minimum_order_amount'),
          max: this.safeNumber(raw, 'maximum_order_amount'),
        },
        cost: { min: this.minimumCostOf(raw), max: this.safeNumber(raw, 'maximum_order_value') },
      },
      info: raw,
    });
  }

  /** The currency may stand behind the number: "10.0 USD". */
  private minimumCostOf(raw: Dict): Num {
    // "10.0 USD" gives 10, and a bare "10.0" gives the same. A missing field stays undefined.
    return this.parseNumber(this.safeString(raw, 'minimum_order_value')?.split(' ')[0]);
  }

  /** The first market that names a currency describes it. */
  override async fetchCurrencies(params: Dict = {}) {
    const currencies: Currencies = {};
    for (const raw of this.recordsOf(await this.fetchMarketsFromCache(params))) {
      // If BTC/USD comes before BTC/EUR, BTC keeps the record built from BTC/USD, since `??=`
      // fills only empty places. The raw market in `info` is then that first one too.
      for (const currency of [this.currencyOfSide(raw, 'base'), this.parseCurrency(raw)]) {
        if (currency.code) currencies[currency.code] ??= currency;
      }
    }
    return currencies;
  }

  /** The quote currency of a raw market. */
  override parseCurrency(raw: Dict): Currency {
    return this.currencyOfSide(raw, 'counter');
  }

  private currencyOfSide(raw: Dict, side: 'base' | 'counter'): Currency {
    const id = this.safeString(raw, `${side}_currency`);
    // A description "Bitcoin / Euro" names the base first: index 0 gives "Bitcoin", index 1
    // "Euro".
    const name = this.safeString(raw, 'description')?.split(' / ')[side === 'base' ? 0 : 1];
    const decimals = this.safeInteger(raw, `${side}_decimals`);
    // The minimum cost of an order is counted in quote money, so it says nothing about the base
    // currency.
    const minimumCost = side === 'base' ? undefined : this.minimumCostOf(raw);
    return this.constructCurrencyObject(id, this.safeCurrencyCode(id), name, decimals, minimumCost, raw);
  }

  constructCurrencyObject(
    id: Str,
    code: string,
    name: Str,
    decimals: Int,
    minimumCost: Num,
    raw: Dict,
  ): Currency {
    // The smallest step also serves as the lowest amount and price, for the raw market gives no
    // separate minimum for a currency.
    const precision = this.safeTickSize({ decimals }, 'decimals');
    return this.safeCurrencyStructure({
      id,
      code,
      name,
      type: this.isFiat(code) ? 'fiat' : 'crypto',
      active: true,
      fee: this.safeNumber(this.fees.funding.withdraw, code),
      precision,
      limits: {
        amount: { min: precision, max: undefined },
        price: { min: precision, max: undefined },
        cost: { min: minimumCost, max: undefined },
      },
      info: raw,
    });
  }

  /** A coin whose markets have closed is listed no more, but can still be withdrawn. */
  override currency(code: string): Currency {
    // The test for a string comes first because getCurrencyName calls a string method. A
    // lower-case code of a known coin can get here as well, hence the upper case in the result.
    const isDelisted =
      this.isString(code) &&
      !this.safeDict(this.currencies, code) &&
      coinIds.includes(this.getCurrencyName(code));
    return isDelisted ? this.safeCurrency(code.toUpperCase()) : super.currency(code);
  }

  isFiat(code: string): boolean {
    return fiatCodes.includes(code);
  }

  /** How the paths of endpoints name a coin. */
  getCurrencyName(code: string): string {
    return code === 'USTC' ? 'ust' : code.toLowerCase();
  }
}
