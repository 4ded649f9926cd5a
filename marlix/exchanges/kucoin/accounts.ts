import { ExchangeError } from '../../base/errors.ts';
import type {
  Account,
  Currency,
  DepositAddress,
  DepositWithdrawFee,
  Dict,
  Int,
  Str,
  Strings,
} from '../../base/records.ts';
import { KucoinBalance } from './balance.ts';

/** Accounts, withdrawal fees, deposit addresses and past transfers. */
export class KucoinAccounts extends KucoinBalance {
  override async fetchAccounts(params: Dict = {}) {
    const [isUta, query] = await this.handleUtaAndParams('fetchAccounts', params);
    const { data } = isUta
      ? await this.utaPrivateGetAccountModeAccountOverview({ ...query, accountMode: 'unified' })
      : await this.privateGetAccounts(query);
    return this.parseAccounts([data].flat());
  }

  override parseAccount(raw: Dict): Account {
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency'));
    return {
      id: this.safeString(raw, 'id'),
      type: this.safeStringLower2(raw, 'type', 'accountType'),
      currency: code,
      code,
      info: raw,
    } as Account;
  }

  override async fetchTransactionFee(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetWithdrawalsQuotas(this.chainRequest(code, params));
    return {
      info: response,
      withdraw: { [code]: this.safeNumber(response.data, 'withdrawMinFee') },
      deposit: {},
    };
  }

  override async fetchDepositWithdrawFee(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const { data } = await this.privateGetWithdrawalsQuotas(this.chainRequest(code, params));
    return this.parseDepositWithdrawFee(data, this.currency(code));
  }

  override async fetchDepositWithdrawFees(codes?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const { data } = await this.publicGetCurrencies(params);
    return this.parseDepositWithdrawFees(data, codes, 'currency');
  }

  /** Reads an entry of the currency list, or a withdrawal quota, which names one chain. */
  override parseDepositWithdrawFee(raw: Dict, currency?: Currency): DepositWithdrawFee {
    const fee = this.safeNumber(raw, 'withdrawMinFee');
    const chains = this.safeList(raw, 'chains', []).map((chain) => {
      const network = this.networkIdToCode(this.safeString(chain, 'chainId'), currency?.code);
      const fixed = this.safeNumber2(chain, 'withdrawalMinFee', 'withdrawMinFee');
      return { network, ...this.feeOrShare(fixed, this.safeNumber(chain, 'withdrawFeeRate')) };
    });
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency'), currency);
    const ofQuota = { network: this.networkIdToCode(this.safeString(raw, 'chain'), code), fee };
    return { ...this.feesOfChains(raw, [...chains, ofQuota]), withdraw: { fee, percentage: false } };
  }

  override async createDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [request, query] = this.handleRequestNetwork(params, { currency: currency.id }, 'chain', code);
    const { data } = await this.privatePostDepositAddressCreate({ ...request, ...query });
    const [network] = this.handleNetworkCodeAndParams(params);
    return this.checkDepositNetwork(this.parseDepositAddress(data, currency), network);
  }

  override async fetchDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const [name, afterName] = this.handleOptionAndParams(
      params,
      'fetchDepositAddress',
      'accountType',
      'main',
    );
    const accountType = this.translate(this.options.accountsByType, name);
    if (accountType === 'contract') return this.fetchContractDepositAddress(code, afterName);
    const [isUta, query] = await this.handleUtaAndParams('fetchDepositAddress', afterName);
    if (isUta || accountType === 'unified') return this.fetchUtaDepositAddress(code, query);
    const response = await this.privateGetDepositAddresses({
      version: 'v1',
      ...this.chainRequest(code, query),
    });
    if (!response.data) throw this.noAddress();
    const [network] = this.handleNetworkCodeAndParams(query);
    return this.checkDepositNetwork(this.parseDepositAddress(response.data, this.currency(code)), network);
  }

  private async fetchUtaDepositAddress(code: string, params: Dict): Promise<DepositAddress> {
    const [network, query] = this.handleNetworkCodeAndParams(params);
    const addresses = Object.values(await this.fetchDepositAddressesByNetwork(code, { ...query, uta: true }));
    if (addresses.length === 0) throw this.noAddress();
    return this.pickDepositAddress(addresses, code, network);
  }

  private noAddress(): ExchangeError {
    return new ExchangeError(
      `${this.id} fetchDepositAddress() returned an empty response, you might try to run createDepositAddress() first and try again`,
    );
  }

  override async fetchContractDepositAddress(code: string, params: Dict = {}): Promise<DepositAddress> {
    await this.loadMarkets();
    const { id } = this.currency(code);
    const [network, query] = this.handleNetworkCodeAndParams(params);
    const response = await this.futuresPrivateGetDepositAddress({ currency: id, ...query });
    const address = this.safeString(response.data, 'address');
    const record = {
      info: response,
      currency: id,
      network: this.safeString(response.data, 'chain'),
      address: id === 'NIM' ? address! : this.checkAddress(address),
      tag: this.safeString(response.data, 'memo'),
    };
    return this.pickDepositAddress([record], code, network);
  }

  override async fetchDepositAddressesByNetwork(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [isUta, query] = await this.handleUtaAndParams('fetchDepositAddressesByNetwork', params);
    const request = this.chainRequest(code, query);
    const { data } = isUta
      ? await this.utaPrivateGetAssetDepositAddress(request)
      : await this.privateGetDepositAddresses({ version: 'v2', ...request });
    const addresses = this.parseDepositAddresses(data, undefined, false, { currency: currency.code });
    return this.indexBy(addresses, 'network');
  }

  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    const code = currency && this.safeCurrencyCode(currency.id);
    const address = this.safeString(raw, 'address')?.replace('bitcoincash:', '');
    if (code !== undefined && code !== 'NIM') this.checkAddress(address);
    return {
      info: raw,
      currency: code!,
      network: this.networkIdToCode(this.safeString2(raw, 'chainId', 'chain'), code),
      address: address!,
      tag: this.safeString(raw, 'memo'),
    };
  }

  /** Names the currency and, if one is wanted, its chain. */
  private chainRequest(code: string, params: Dict): Dict {
    const [network, query] = this.handleNetworkCodeAndParams(params);
    const chain = this.networkCodeToId(network, code)?.toLowerCase();
    return { currency: this.currencyId(code), chain, ...query };
  }

  override async fetchTransfers(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const [paginates, rest] = this.handleOptionAndParams(params, 'fetchTransfers', 'paginate', false);
    if (paginates) return this.fetchPaginatedCallDynamic('fetchTransfers', code, since, limit, rest, 500);
    const currency = this.currencyOrNull(code);
    const [request, query] = this.handleUntilOption(
      'endAt',
      { bizType: 'TRANSFER', currency: currency?.id, startAt: since, pageSize: limit ?? 500 },
      rest,
    );
    const response = await this.privateGetAccountsLedgers({ ...request, ...query });
    return this.parseTransfers(this.rowsOf(response), currency, since, limit);
  }
}
