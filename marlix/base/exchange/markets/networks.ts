import { ArgumentsRequired, NotSupported } from '../../errors.ts';
import type { Currency, Dict, Network, Str } from '../../records.ts';
import { CurrenciesLink } from './currencies.ts';

/** Chains that have one name on some exchanges and the other on the rest. No other names are as sure to mean the same. */
const doubleNames = [
  ['ARBONE', 'ARBITRUM'],
  ['OP', 'OPTIMISM'],
  ['MATIC', 'POLYGON'],
  ['BEP20', 'BSC'],
];

/** Translates between unified network codes and the exchange's own names for networks. */
export class NetworksLink extends CurrenciesLink {
  safeNetwork(network: Dict): Network {
    const withdraw = this.safeBool(network, 'withdraw');
    const deposit = this.safeBool(network, 'deposit');
    const limits = this.safeDict(network, 'limits');
    const range = (kind: string) => ({
      min: this.safeNumber(this.safeDict(limits, kind), 'min'),
      max: this.safeNumber(this.safeDict(limits, kind), 'max'),
    });
    return {
      info: network.info,
      id: this.safeText(network, 'id'),
      name: this.safeText(network, 'name'),
      network: this.safeText(network, 'network'),
      active: this.safeBool(network, 'active') ?? (withdraw && deposit),
      deposit,
      withdraw,
      fee: this.safeNumber(network, 'fee'),
      precision: this.safeNumber(network, 'precision'),
      limits: { withdraw: range('withdraw'), deposit: range('deposit') },
    };
  }

  /** Fills the option `networksById` from the option `networks`; entries that it already has stay. */
  createNetworksByIdObject(): void {
    const byId = this.invertFlatStringDictionary(this.safeDict(this.options, 'networks', {}));
    this.options.networksById = this.extend(byId, this.safeDict(this.options, 'networksById', {}));
  }

  /** A network with two codes, such as ETH and ERC20: both, in the order that suits the currency. */
  prioritizedNetworkAliases(
    networkCode: string,
    currencyCode?: Str,
    preferDefault?: boolean,
  ): [string, string];
  prioritizedNetworkAliases(
    networkCode: Str,
    currencyCode?: Str,
    preferDefault?: boolean,
  ): [string, string] | undefined;
  prioritizedNetworkAliases(
    networkCode: Str,
    currencyCode?: Str,
    preferDefault = false,
  ): [string, string] | undefined {
    if (!networkCode) return undefined;
    const pairs: Dict = this.safeDict(this.options, 'defaultNetworkCodeReplacements', {});
    for (const [nativeCode, pair] of Object.entries(pairs)) {
      const { primary, secondary } = pair;
      if (networkCode !== primary && networkCode !== secondary) continue;
      const isPrimaryByDefault = preferDefault ? pair.default === 'primary' : networkCode === primary;
      const isPrimaryFirst = currencyCode ? currencyCode === nativeCode : isPrimaryByDefault;
      return isPrimaryFirst ? [primary, secondary] : [secondary, primary];
    }
    return [networkCode, networkCode];
  }

  /** The exchange's id of a unified network code; none only without a code. */
  networkCodeToId(networkCode: Str, currencyCode?: Str): string {
    if (!networkCode) return undefined!;
    const networks = this.safeDict(this.options, 'networks');
    const id = this.safeStringN(networks, this.prioritizedNetworkAliases(networkCode, currencyCode));
    return id ?? this.networkIdOfCurrency(networkCode, currencyCode) ?? networkCode;
  }

  private networkIdOfCurrency(networkCode: string, currencyCode: Str): Str {
    const networkIn = (currency: unknown) => this.safeDict(this.safeDict(currency, 'networks'), networkCode);
    if (currencyCode) return this.safeString(networkIn(this.safeDict(this.currencies, currencyCode)), 'id');
    for (const currency of Object.values(this.currencies ?? {})) {
      const network = networkIn(currency);
      if (network !== undefined) return this.safeString(network, 'id');
    }
    return undefined;
  }

  /** The unified code of an exchange's network id; none only without an id. */
  networkIdToCode(networkId: Str, currencyCode?: Str): string {
    if (!networkId) return undefined!;
    const code = this.safeString(this.safeDict(this.options, 'networksById'), networkId, networkId);
    const aliases = this.prioritizedNetworkAliases(code, currencyCode, true);
    const networks = this.safeDict(this.options, 'networks', {});
    const hasBoth = aliases.every((alias) => Object.hasOwn(networks, alias));
    return !currencyCode && hasBoth ? code : aliases[0];
  }

  /** The code under which a currency lists a network that the caller may call by another one. */
  protected knownNetworkCode(networkCode: Str, currencyCode: string): Str {
    return this.networkIdToCode(this.networkCodeToId(networkCode, currencyCode), currencyCode);
  }

  /** Whether two names mean one network of the currency: each a unified code in any case, or the exchange's id. */
  isSameNetwork(one: Str, other: Str, currencyCode: string): boolean {
    if (!one || !other) return false;
    const idOf = (name: string) => {
      const spellings = [name, name.toUpperCase()];
      // A word that is both one network's code and another one's id counts as the code.
      const asCodes = spellings.flatMap((word) => this.prioritizedNetworkAliases(word, currencyCode));
      const asIds = spellings.map((word) => this.networkIdToCode(word, currencyCode));
      const code =
        asCodes.find((word) => this.networkCodeToId(word, currencyCode) !== word) ??
        asIds.find((word) => !spellings.includes(word)) ??
        name;
      return this.networkCodeToId(code, currencyCode).toUpperCase();
    };
    return idOf(one) === idOf(other);
  }

  defaultNetworkCode(currencyCode: string): Str {
    const byCurrency = this.safeDict(this.options, 'defaultNetworks');
    return this.safeString(byCurrency, currencyCode) ?? this.safeString(this.options, 'defaultNetwork');
  }

  /** The unified network code among the parameters, and the parameters without it. The markets should be loaded. */
  handleNetworkCodeAndParams(params: Dict): [Str, Dict] {
    const given = this.safeString2(params, 'networkCode', 'network');
    return [this.withKnownName(given), this.omit(params, 'networkCode', 'network')];
  }

  /** The other name of a network that the exchange knows by that alone. */
  private withKnownName(network: Str): Str {
    const names = doubleNames.find((pair) => pair.includes(network!));
    const other = names?.find((name) => name !== network);
    return other && !this.knowsNetwork(network!) && this.knowsNetwork(other) ? other : network;
  }

  /** Whether the name is a code or an id of the exchange, be it for a single currency. */
  private knowsNetwork(name: string): boolean {
    const { networks, networksById } = this.options;
    const tables = [
      networks,
      networksById,
      ...Object.values(this.currencies ?? {}).map((one) => one.networks),
    ];
    return tables.some((table: Dict | undefined) =>
      Object.entries(table ?? {}).some(
        ([key, value]) => key === name || value === name || value?.id === name,
      ),
    );
  }

  /** Writes the network that the parameters name into the request, as the exchange calls it. */
  handleRequestNetwork(
    params: Dict,
    request: Dict,
    networkIdKey: string,
    currencyCode?: Str,
    isRequired = false,
  ): [request: Dict, params: Dict] {
    const [networkCode, query] = this.handleNetworkCodeAndParams(params);
    if (networkCode !== undefined) {
      request[networkIdKey] = this.networkCodeToId(networkCode, currencyCode);
    } else if (isRequired) {
      throw new ArgumentsRequired(`${this.id} - "network" param is required for this request`);
    }
    return [request, query];
  }

  /**
   * The key of the wanted network among entries by network. Where none is named, it is that of the default network, of
   * the currency's own chain, or of its only one.
   */
  selectNetworkKeyFromNetworks(
    currencyCode: string,
    networkCode: Str,
    entries: Dict | undefined,
    isIndexedByUnifiedNetworkCode = false,
  ): string {
    const keys = Object.keys(entries ?? {});
    if (keys.length === 0) {
      throw new NotSupported(
        networkCode
          ? `${this.id} - ${networkCode} network did not return any result for ${currencyCode}`
          : `${this.id} - no networks were returned for ${currencyCode}`,
      );
    }
    const code = networkCode || this.defaultNetworkCode(currencyCode);
    const key = isIndexedByUnifiedNetworkCode ? code : this.networkCodeToId(code, currencyCode);
    if (key !== undefined && keys.includes(key)) return key;
    const own = networkCode
      ? undefined
      : this.ownNetworkKey(currencyCode, keys, isIndexedByUnifiedNetworkCode);
    if (own !== undefined) return own;
    throw new NotSupported(
      networkCode
        ? `${this.id} - ${key} network was not found for ${currencyCode}, use one of ${keys.join(', ')}`
        : `${this.id} - can not determine the default network, please pass param["network"] one from : ${keys.join(', ')}`,
    );
  }

  /** The key of the chain that is called like the currency, else of the only network that the currency has. */
  private ownNetworkKey(currencyCode: string, keys: string[], areCodes: boolean): Str {
    const networks: Dict = this.safeDict(this.safeDict(this.currencies, currencyCode), 'networks', {});
    const listed = Object.entries(networks);
    const codeOf = (key: string) =>
      areCodes
        ? key
        : (listed.find(([, { id }]) => id === key)?.[0] ?? this.networkIdToCode(key, currencyCode));
    const isOwn = (key: string) =>
      Boolean(codeOf(key)) &&
      this.prioritizedNetworkAliases(codeOf(key), currencyCode).includes(currencyCode);
    return (
      keys.find((key) => codeOf(key) === currencyCode) ??
      keys.find(isOwn) ??
      (listed.length === 1 ? keys.find((key) => codeOf(key) === listed[0]![0]) : undefined)
    );
  }

  /** The only network that the currency lists, as the exchange calls it: with several, the caller has to choose. */
  protected soleNetworkId({ networks }: Currency): Str {
    const [network, ...others] = Object.values(networks ?? {});
    return others.length === 0 ? network?.id : undefined;
  }

  selectNetworkCodeFromUnifiedNetworks(currencyCode: string, networkCode: Str, entries?: Dict): string {
    return this.selectNetworkKeyFromNetworks(currencyCode, networkCode, entries, true);
  }

  selectNetworkIdFromRawNetworks(currencyCode: string, networkCode: Str, entries?: Dict): string {
    return this.selectNetworkKeyFromNetworks(currencyCode, networkCode, entries, false);
  }
}
