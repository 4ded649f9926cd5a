import { ArgumentsRequired, ExchangeError } from '../../errors.ts';
import type { Currencies, Currency, Dict, MinMax, Network, Str, Strings } from '../../records.ts';
import { withOthers, withoutEmptyTexts } from '../../support/completion.ts';
import { FiltersLink } from './filters.ts';

const leveragedEndings = ['2L', '2S', '3L', '3S', '4L', '4S', '5L', '5S', 'UP', 'DOWN', 'BULL', 'BEAR'];

// Instances may keep their numbers as text, which would compare letter by letter.
const isLower = (value: any, than: any): boolean =>
  value !== undefined && (than === undefined || Number(value) < Number(than));
const isHigher = (value: any, than: any): boolean =>
  value !== undefined && (than === undefined || Number(value) > Number(than));

const emptyRange = (): MinMax => ({ min: undefined, max: undefined });

const currencyFields = (currency: Partial<Currency>) =>
  ({
    info: currency.info,
    id: currency.id,
    numericId: currency.numericId,
    code: currency.code,
    precision: currency.precision,
    type: currency.type,
    name: currency.name,
    active: currency.active,
    deposit: currency.deposit,
    withdraw: currency.withdraw,
    fee: currency.fee,
    fees: currency.fees ?? {},
    networks: currency.networks ?? {},
    limits: { deposit: emptyRange(), withdraw: emptyRange(), ...currency.limits },
  }) as Currency;

/** Finds currencies by unified code or by the exchange's own id, and completes their records. */
export class CurrenciesLink extends FiltersLink {
  /** A full record of the given fields; what all networks have in common is read from them. */
  safeCurrencyStructure(currency: Partial<Currency> = {}): Currency {
    const record = currencyFields(currency);
    withoutEmptyTexts(withOthers(record, currency));
    const networks = Object.values(record.networks ?? {}).filter(this.isDictionary);
    if (networks.length > 0) this.foldNetworks(record, networks);
    return record;
  }

  private foldNetworks(record: Currency, networks: Network[]): void {
    const deposit: MinMax = { ...record.limits?.deposit };
    const withdraw: MinMax = { ...record.limits?.withdraw };
    record.limits = { ...record.limits, deposit, withdraw };
    for (const network of networks) {
      for (const flag of ['deposit', 'withdraw'] as const) {
        const isEnabled = this.safeBool(network, flag);
        if (isEnabled || typeof record[flag] !== 'boolean') record[flag] = isEnabled;
      }
      const fee = this.safeNumber(network, 'fee');
      if (isLower(fee, record.fee)) record.fee = fee;
      const precision = this.safeNumber(network, 'precision');
      if (isHigher(precision, record.precision)) record.precision = precision;
      this.widenLimits(deposit, network.limits?.deposit);
      this.widenLimits(withdraw, network.limits?.withdraw);
    }
  }

  private widenLimits(limits: MinMax, other: MinMax | undefined): void {
    const min = this.safeNumber(other, 'min');
    const max = this.safeNumber(other, 'max');
    if (isLower(min, limits.min)) limits.min = min;
    if (isHigher(max, limits.max)) limits.max = max;
  }

  async fetchCurrencies(params: Dict = {}): Promise<Currencies> {
    return this.currencies;
  }

  async fetchCurrenciesWs(params: Dict = {}): Promise<Currencies> {
    return this.currencies;
  }

  parseCurrencies(rawCurrencies: Dict[] | Dict | undefined): Currencies {
    const currencies = this.itemsOf(rawCurrencies).map((raw) => this.parseCurrency(raw));
    return this.indexBy(
      currencies.filter((currency) => currency !== undefined),
      'code',
    );
  }

  /** The currency of a unified code or an exchange id. */
  currency(code: string): Currency {
    if (typeof code === 'string') {
      const currency = this.safeDict(this.currencies, code) ?? this.safeDict(this.currencies_by_id, code);
      if (currency !== undefined) return currency as Currency;
    }
    if (!this.valueIsDefined(code)) throw new ArgumentsRequired(`${this.id} requires a code argument`);
    const isLoaded = !this.isEmpty(this.currencies);
    throw new ExchangeError(
      `${this.id} ${isLoaded ? `does not have currency code ${code}` : 'currencies not loaded'}`,
    );
  }

  currencyOrNull(code?: Str): Currency | undefined {
    return this.valueIsDefined(code) ? this.currency(code!) : undefined;
  }

  /** The currency of an exchange id; for an unknown id, one made of the id. */
  safeCurrency(currencyId: Str, currency?: Currency): Currency {
    if (!currencyId) return currency ?? this.safeCurrencyStructure();
    const known = this.safeDict(this.currencies_by_id, currencyId);
    if (known !== undefined) return known as Currency;
    return this.safeCurrencyStructure({
      id: currencyId,
      code: this.commonCurrencyCode(currencyId.toUpperCase()),
    });
  }

  /** The unified code of an exchange id; none only without an id and a currency. */
  safeCurrencyCode(currencyId: Str, currency?: Currency): string {
    if (!currencyId) return currency?.code as string;
    const known = this.safeDict(this.currencies_by_id, currencyId);
    return known === undefined ? this.commonCurrencyCode(currencyId.toUpperCase()) : known.code;
  }

  currencyId(code: string): string {
    return (this.safeDict(this.currencies, code) ?? this.safeCurrency(code)).id;
  }

  currencyIds(codes: string[]): string[];
  currencyIds(codes?: Strings): Strings;
  currencyIds(codes?: Strings): Strings {
    return codes?.map((code) => this.currencyId(code));
  }

  /** The unified code where the exchange has a name of its own for a currency. */
  commonCurrencyCode(code: string): string {
    return this.substituteCommonCurrencyCodes ? this.safeString(this.commonCurrencies, code, code) : code;
  }

  marketCodes(codes: string[]): string[];
  marketCodes(codes?: Strings): Strings;
  marketCodes(codes?: Strings): Strings {
    return codes?.map((code) => this.commonCurrencyCode(code));
  }

  /** Whether the code names a leveraged token; with `checkBaseCoin` only if what it leverages exists. */
  isLeveragedCurrency(code: string, checkBaseCoin = false, existingCurrencies: Dict = {}): boolean {
    return leveragedEndings.some(
      (ending) =>
        code.endsWith(ending) &&
        (!checkBaseCoin || Object.hasOwn(existingCurrencies, code.slice(0, -ending.length))),
    );
  }

  /** Callers may pass the parameters in the place of the tag. An empty tag is none. */
  handleWithdrawTagAndParams(tag: Str | Dict, params: Dict = {}): [Str, Dict] {
    const query = this.isDictionary(tag) ? this.extend(tag, params) : params;
    // Destination tags are often written as numbers.
    const argument = this.safeString({ tag }, 'tag');
    if (argument) return [argument, query];
    return [this.safeString(query, 'tag') || undefined, this.omit(query, 'tag')];
  }
}
