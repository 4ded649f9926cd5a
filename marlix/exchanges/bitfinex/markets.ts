/*
 * Builds the markets and currencies from the public configuration of the exchange and converts
 * currency ids for its wallets. Each fetch joins several configuration keys into one request and
 * reads the answer by place, so a list of keys and the places read from it must change together.
 * Pairs go straight through parsePair, whereas the currency lists are first indexed by id and the
 * transfer methods grouped by currency, before each currency is put together. The `info` of a
 * currency is a list with a fixed order, which convertDerivativesId reads later.
 */
import { NotSupported } from '../../base/errors.ts';
import type { Currencies, Currency, Dict, Market, Network } from '../../base/records.ts';
import { BitfinexCore } from './core.ts';
import { derivativesAccounts } from './options.ts';

/**
 * Places 0 and 1 of the answer hold rows of pairs, 2 the securities and 3 the margin pairs. A key
 * inserted in between would shift what fetchMarkets reads.
 */
const marketConfig = [
  'pub:info:pair',
  'pub:info:pair:futures',
  'pub:list:pair:securities',
  'pub:list:pair:margin',
];

/**
 * fetchCurrencies reads places 0, 8 and 10 as plain lists and the others as rows indexed by their
 * first value.
 */
const currencyConfig = [
  'pub:list:currency',
  'pub:map:currency:sym',
  'pub:map:currency:label',
  'pub:map:currency:unit',
  'pub:map:currency:undl',
  'pub:map:currency:pool',
  'pub:map:currency:explorer',
  'pub:map:currency:tx:fee',
  'pub:map:tx:method',
  'pub:info:tx:status',
  'pub:list:currency:margin',
];

/** The ids of the ways in and out, which are the networks, by currency id. */
type MethodsByCurrency = { [currencyId: string]: string[] };

/** What the exchange lists. The ids of the derivatives platform end in "F0". */
export class BitfinexMarkets extends BitfinexCore {
  override async fetchMarkets(params: Dict = {}): Promise<Market[]> {
    const response = await this.publicGetConfConfig({ config: marketConfig.join(','), ...params });
    const pairs = [0, 1].flatMap((place) => this.rowsOf(this.safeList(response, place)));
    const securities = this.safeList(response, 2, []);
    const marginPairs = this.safeList(response, 3, []);
    return this.parseMarkets(pairs, (row) => this.parsePair(row, securities, marginPairs));
  }

  private parsePair(row: any[], securities: string[], marginPairs: string[]): Market | undefined {
    const pair = this.safeStringUpper(row, 0, '');
    const info = this.safeValue(row, 1, {});
    // BTCF0:USTF0 splits at the colon, while BTCUSD is cut into BTC and USD. Without a colon only
    // the first six letters count, and a name too short for two ids yields no market.
    const [baseId, quoteId] = pair.includes(':') ? pair.split(':') : [pair.slice(0, 3), pair.slice(3, 6)];
    if (!baseId || !quoteId) return undefined;
    // The suffix is cut after the lookup of the code, so BTCF0 gives the base BTC while `baseId`
    // keeps the full id.
    const [base, quote] = [baseId, quoteId].map((id) => this.safeCurrencyCode(id).split('F0')[0]);
    const isSwap = pair.includes('F0');
    // Only the id gets the "t" in front; the lists of securities and margin pairs are searched for
    // the bare pair.
    return this.buildMarket({
      id: `t${pair}`,
      base,
      quote,
      baseId,
      quoteId,
      ...(isSwap && { settle: quote, settleId: quote, contractSize: 1, linear: true, inverse: false }),
      margin: !isSwap && marginPairs.includes(pair),
      tradfi: securities.includes(pair),
      active: true,
      precision: { amount: 8, price: 5 },
      limits: {
        amount: { min: this.safeNumber(info, 3), max: this.safeNumber(info, 4) },
        price: { min: 1e-8 },
      },
      info,
    });
  }

  override async fetchCurrencies(params: Dict = {}): Promise<Currencies> {
    const response = await this.publicGetConfConfig({ config: currencyConfig.join(','), ...params });
    const listAt = (place: number) => this.itemsOf(this.safeList(response, place));
    const indexAt = (place: number) => this.indexBy(this.rowsOf(listAt(place)), 0);
    const indexes = {
      sym: indexAt(1),
      label: indexAt(2),
      unit: indexAt(3),
      undl: indexAt(4),
      pool: indexAt(5),
      explorer: indexAt(6),
      fees: indexAt(7),
      networks: listAt(8),
      statuses: indexAt(9),
      marginables: listAt(10),
    };
    // Without a prototype, an id that equals the name of an inherited property cannot be mistaken
    // for an existing list by `??=` below.
    const methodsByCurrency: MethodsByCurrency = Object.create(null);
    for (const row of indexes.networks) {
      const method = this.safeText(row, 0);
      // A row such as ['BITCOIN', ['BTC']] puts BITCOIN under BTC. Of several currencies in a row
      // only the first is taken, while several rows for one currency add up.
      const currencyId = this.safeText(this.safeList(row, 1), 0);
      if (method && currencyId) (methodsByCurrency[currencyId] ??= []).push(method);
    }
    return this.parseCurrenciesCustom(listAt(0).filter(this.isString), indexes, methodsByCurrency);
  }

  parseCurrenciesCustom(
    currencyIds: string[],
    indexes: Dict,
    methodsByCurrency: MethodsByCurrency,
  ): Currencies {
    // Ids of the derivatives platform get no currency of their own; convertDerivativesId appends
    // the suffix again where an account needs it.
    const ownIds = currencyIds.filter((id) => !id.endsWith('F0'));
    return this.indexBy(
      ownIds.map((id) => this.parseCurrencyCustom(id, indexes, methodsByCurrency)),
      'code',
    );
  }

  parseCurrencyCustom(id: string, indexes: Dict, methodsByCurrency: MethodsByCurrency): Currency {
    const code = this.safeCurrencyCode(id);
    const [label, pool, fees, underlying] = ['label', 'pool', 'fees', 'undl'].map((name) =>
      this.safeList(indexes[name], id, []),
    );
    // The fee is the second value of the nested list: ['BTC', [0, 0.0004]] gives 0.0004. It also
    // becomes the smallest withdrawal below.
    const fee = this.safeNumber(this.safeList(fees, 1), 1);
    // A pool or an explorer marks a currency as crypto. Lacking both, its type stays undefined and
    // is not assumed to be fiat.
    const isCrypto =
      this.safeText(pool, 1) !== undefined || this.safeList(indexes.explorer, id) !== undefined;
    // Networks are keyed by their unified code, so of two methods with the same code the later one
    // remains.
    const networks = this.safeList(methodsByCurrency, id, []).map((method) => [
      this.networkIdToCode(method, code),
      this.parseMethod(method, this.safeList(indexes.statuses, method, [])),
    ]);
    // In `info`, place 0 must stay the id and place 4 the underlying row, because
    // convertDerivativesId reads them there.
    return this.safeCurrencyStructure({
      id,
      code,
      info: [id, label, pool, fees, underlying],
      type: isCrypto ? 'crypto' : undefined,
      name: this.safeString(label, 1),
      active: true,
      fee,
      precision: this.safeInteger(this.options, 'defaultCurrencyPrecision', 8),
      limits: { amount: { min: undefined, max: undefined }, withdraw: { min: fee, max: undefined } },
      margin: this.inArray(id, indexes.marginables),
      networks: Object.fromEntries(networks),
    });
  }

  /**
   * A method without a status arrives with an empty list, so deposit and withdraw are then false,
   * not undefined.
   */
  private parseMethod(method: string, status: unknown[]): Network {
    return {
      info: method,
      id: method.toLowerCase(),
      network: method,
      active: undefined,
      deposit: this.safeInteger(status, 1) === 1,
      withdraw: this.safeInteger(status, 2) === 1,
      fee: undefined,
      precision: undefined,
      limits: { withdraw: { min: undefined, max: undefined } },
    };
  }

  /** The id under which an account holds the currency. */
  convertDerivativesId(currency: Currency, accountName: string): string {
    const id = this.safeString(currency.info, 0, currency.id);
    // For the swap wallet UST becomes USTF0, and an id that already has the suffix is not given a
    // second one.
    if (derivativesAccounts.has(accountName)) return id.endsWith('F0') ? id : `${id}F0`;
    // Margin keeps the id as it is. Other accounts get the underlying id from the second value of
    // that row, or the id itself if there is no such row.
    return accountName === 'margin' ? id : this.safeString(this.safeList(currency.info, 4), 1, id);
  }

  isFiat(code: string): boolean {
    return Object.hasOwn(this.options.fiat, code);
  }

  getCurrencyName(code: string): string {
    const name = this.safeString(this.options.currencyNames, code);
    if (name === undefined) throw new NotSupported(`${this.id} ${code} not supported for withdrawal`);
    return name;
  }
}
