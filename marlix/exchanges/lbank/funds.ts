/*
 * Asks for deposit addresses, withdrawals, transaction history and fee tables, and turns the
 * replies into the base library's records. Network names are translated in both directions:
 * ownNetworkName for what is sent, networkIdToCode for what is received. The general address and
 * fee methods only choose a concrete method and pass the remaining parameters on to it. Public fee
 * entries, one for each chain, go through openChains, while private ones are read by
 * parseDepositWithdrawFee. Markets are loaded before a currency is looked up, because its id is
 * needed in the request.
 */
import type {
  Currency,
  DepositAddress,
  DepositWithdrawFee,
  DepositWithdrawFees,
  Dict,
  Int,
  Str,
  Strings,
  Transaction,
} from '../../base/records.ts';
import { LbankOrders } from './orders.ts';

/**
 * The same number means different things in the two directions: 2 is 'ok' for a deposit but
 * 'canceled' for a withdrawal, and 4 is the reverse. A status can therefore be read only once the
 * type is known.
 */
const transactionStatuses = {
  deposit: { 1: 'pending', 2: 'ok', 3: 'failed', 4: 'canceled', 5: 'transfer' },
  withdrawal: { 1: 'pending', 2: 'canceled', 3: 'failed', 4: 'ok' },
};

/** Deposits, withdrawals and their fees. */
export class LbankFunds extends LbankOrders {
  /**
   * Upper-cases the name first, so that "trc20" and "TRC20" find the same entry of the options. An
   * undefined network is looked up as undefined.
   */
  private ownNetworkName(network: Str): Str {
    return this.translate(this.options.networks, network?.toUpperCase());
  }

  /** The exchange's name of the network that the parameters ask for, or of the currency's default one. */
  getNetworkCodeForCurrency(code: string, params: Dict): Str {
    // The destructuring default applies only when the parameters give no network, so an explicit
    // choice wins over the currency's entry in defaultNetworks.
    const [network = this.safeString(this.options.defaultNetworks, code)] =
      this.handleNetworkCodeAndParams(params);
    return this.ownNetworkName(network);
  }

  override async fetchDepositAddress(code: string, params: Dict = {}): Promise<DepositAddress> {
    // With `as const` the names stay literal types, which lets `this[method]` be checked as a call
    // of one of these two methods.
    const sources = ['fetchDepositAddressDefault', 'fetchDepositAddressSupplement'] as const;
    const [method, query] = this.handleMethodAndParams(params, 'fetchDepositAddress', sources, {
      otherwise: sources[0],
    });
    return this[method](code, query);
  }

  async fetchDepositAddressDefault(code: string, params: Dict = {}): Promise<DepositAddress> {
    await this.loadMarkets();
    const currency = this.currency(code);
    // The network is taken out of `query` here, while getNetworkCodeForCurrency below gets the
    // untouched `params`, where it can still be found.
    const [, query] = this.handleNetworkCodeAndParams(params);
    const request = {
      assetCode: currency.id,
      netWork: this.getNetworkCodeForCurrency(code, params),
      ...query,
    };
    const address = this.parseDepositAddress(await this.spotPrivatePostGetDepositAddress(request), currency);
    // The name is read back from the request, because a raw `netWork` in the parameters replaces
    // the computed one.
    return this.checkDepositNetwork(address, request.netWork);
  }

  /**
   * Unlike fetchDepositAddressDefault, this one does not consult defaultNetworks: the network
   * comes from the parameters or is left to the lookup of undefined.
   */
  async fetchDepositAddressSupplement(code: string, params: Dict = {}): Promise<DepositAddress> {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [network, query] = this.handleNetworkCodeAndParams(params);
    const request = { coin: currency.id, networkName: this.ownNetworkName(network), ...query };
    const address = this.parseDepositAddress(
      await this.spotPrivatePostSupplementGetDepositAddress(request),
      currency,
    );
    return this.checkDepositNetwork(address, request.networkName);
  }

  /**
   * The currency comes from the caller, as no currency id is read from the reply. Its code is
   * worked out first because the network id is translated with it.
   */
  override parseDepositAddress(response: Dict, currency?: Currency): DepositAddress {
    const code = this.safeCurrencyCode(undefined, currency);
    return {
      currency: code,
      network: this.networkIdToCode(this.safeString(response.data, 'netWork'), code),
      address: this.checkAddress(this.safeString(response.data, 'address')),
      tag: this.safeText(response.data, 'memo'),
      info: response,
    };
  }

  /** The parameter `fee` is required; `network` chooses the chain. General retry settings never repeat it. */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const sends = { tag: true, network: true };
    const { currency, memo, network, query } = await this.prepareWithdrawal(
      code,
      address,
      tag,
      params,
      sends,
    );
    // The raw `networkName` is taken out of `rest`, since the spread at the end of the request
    // would otherwise overwrite the translated name. It counts only when `network` is null or
    // undefined.
    const { networkName, ...rest } = query;
    // The fee stays in `rest` and is sent by the spread. The check stands before the request so
    // that a missing fee is noticed before a withdrawal is asked for.
    this.checkRequiredArgument('withdraw', this.safeText(rest, 'fee'), 'fee');
    const response = await this.spotPrivatePostSupplementWithdraw({
      address,
      coin: currency.id,
      amount,
      memo,
      networkName: this.ownNetworkName(network ?? networkName),
      ...rest,
    });
    return this.requireWithdrawalId({
      id: this.safeString(response.data, 'withdrawId'),
      info: response.data,
    });
  }

  /**
   * Without a code the request names no currency. `since` is sent as `startTime` and also given to
   * parseTransactions, whereas `limit` is not sent and serves only there.
   */
  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const response = await this.spotPrivatePostSupplementDepositHistory({
      coin: currency?.id,
      startTime: since,
      ...params,
    });
    return this.parseTransactions(this.safeRecords(response.data, 'depositOrders'), currency, since, limit);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const response = await this.spotPrivatePostSupplementWithdraws({
      coin: currency?.id,
      startTime: since,
      ...params,
    });
    return this.parseTransactions(this.safeRecords(response.data, 'withdraws'), currency, since, limit);
  }

  /** Only withdrawals have an id. */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const id = this.safeText(raw, 'id');
    // The type is derived because it decides which status table applies: a record with an id and
    // status 4 is an 'ok' withdrawal, and one without an id and status 4 is a 'canceled' deposit.
    const type = id === undefined ? 'deposit' : 'withdrawal';
    const code = this.safeCurrencyCode(this.safeString2(raw, 'coin', 'coid'), currency);
    const address = this.safeString(raw, 'address');
    const status = this.parseTransactionStatus(this.safeString(raw, 'status'), type);
    const fee = this.safeNumber(raw, 'fee');
    // A deposit with raw status 5 becomes 'transfer' and so sets `internal`. A fee of 0 is kept as
    // a cost of 0; only an undefined one leaves the fee out.
    return this.withDatetimes({
      id,
      type,
      txid: this.safeString(raw, 'txId'),
      timestamp: this.safeInteger2(raw, 'insertTime', 'applyTime'),
      address,
      addressFrom: type === 'deposit' ? address : undefined,
      addressTo: type === 'withdrawal' ? address : undefined,
      amount: this.safeNumber(raw, 'amount'),
      currency: code,
      network: this.networkIdToCode(this.safeString(raw, 'networkName'), code),
      status,
      internal: status === 'transfer',
      fee: fee === undefined ? undefined : { cost: fee, currency: code },
      info: raw,
    });
  }

  parseTransactionStatus(status: Str, type: 'deposit' | 'withdrawal'): Str {
    return this.translate(transactionStatuses[type], status);
  }

  /** Without credentials the fees come from the public list, whatever `method` says. */
  private feeSource<const Name extends string>(
    methodName: string,
    sources: [own: Name, listed: Name],
    params: Dict,
  ) {
    // The choice is taken out of the parameters even when it is overruled below, so `query` is the
    // same for both sources.
    const [method, query] = this.handleMethodAndParams(params, methodName, sources, {
      otherwise: sources[0],
    });
    // `as const` returns a tuple instead of an array, so callers can destructure it and still
    // index `this` with the method name.
    return [this.checkRequiredCredentials(false) ? method : sources[1], query] as const;
  }

  /** By currency code and network; of all currencies. */
  override async fetchTransactionFees(codes?: Strings, params: Dict = {}): Promise<Dict> {
    const [method, query] = this.feeSource(
      'fetchTransactionFees',
      ['fetchPrivateTransactionFees', 'fetchPublicTransactionFees'],
      params,
    );
    return this[method](query);
  }

  async fetchPrivateTransactionFees(params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    const response = await this.spotPrivatePostSupplementUserInfo();
    // Passing undefined for the codes sets no filter. The full fee records are then cut down to
    // bare numbers: networks of { TRC20: { withdraw: { fee: 1 } } } become { TRC20: 1 }.
    const byCode = this.parseDepositWithdrawFees(this.safeRecords(response, 'data'), undefined, 'coin');
    const withdraw = Object.entries(byCode).map(([code, { networks }]) => [
      code,
      Object.fromEntries(Object.entries(networks).map(([network, fees]) => [network, fees.withdraw.fee])),
    ]);
    return { withdraw: Object.fromEntries(withdraw), deposit: {}, info: response };
  }

  async fetchPublicTransactionFees(params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    // Takes a currency code under either name and sends the exchange's id for it. With neither,
    // `assetCode` is undefined and the request names no currency.
    const [wanted, query] = this.handleParamString2(params, 'coin', 'assetCode');
    const response = await this.spotPublicGetWithdrawConfigs({
      assetCode: this.currencyOrNull(wanted)?.id,
      ...query,
    });
    const withdraw: Dict = {};
    // An entry whose network is undefined is filed under the currency's own code. If two entries
    // share a code and network, the later fee replaces the earlier one.
    for (const { code, network = code, fee } of this.openChains(this.safeRecords(response, 'data'))) {
      (withdraw[code] ??= {})[network] = fee;
    }
    return { withdraw, deposit: {}, info: response };
  }

  /** The entries of the public list by which one can withdraw. */
  private openChains(entries: Dict[]) {
    // Returning a list of one or none filters and maps in one step, and lets the type of `code`
    // exclude undefined. The comparison with true also drops entries where the flag is absent.
    return entries.flatMap((raw) => {
      const code = this.safeCurrencyCode(this.safeString(raw, 'assetCode'));
      const network: Str = this.networkIdToCode(this.safeString(raw, 'chain'), code);
      return code && raw.canWithDraw === true
        ? [{ raw, code, network, fee: this.safeNumber(raw, 'fee') }]
        : [];
    });
  }

  override async fetchDepositWithdrawFees(codes?: Strings, params: Dict = {}): Promise<DepositWithdrawFees> {
    const [method, query] = this.feeSource(
      'fetchDepositWithdrawFees',
      ['fetchPrivateDepositWithdrawFees', 'fetchPublicDepositWithdrawFees'],
      params,
    );
    return this[method](codes, query);
  }

  async fetchPrivateDepositWithdrawFees(codes?: Strings, params: Dict = {}): Promise<DepositWithdrawFees> {
    await this.loadMarkets();
    const response = await this.spotPrivatePostSupplementUserInfo(params);
    return this.parseDepositWithdrawFees(this.safeRecords(response, 'data'), codes, 'coin');
  }

  /**
   * Reads the private form, where one record holds the list of its chains. Chains without a
   * withdrawal fee are dropped, but a fee of 0 stays.
   */
  override parseDepositWithdrawFee(raw: Dict, currency?: Currency): DepositWithdrawFee {
    const chains = this.safeRecords(raw, 'networkList').map((chain) => ({
      network: this.networkIdToCode(this.safeString(chain, 'name'), currency?.code),
      fee: this.safeNumber(chain, 'withdrawFee'),
      percentage: undefined,
      isDefault: this.safeBool(chain, 'isDefault'),
    }));
    return this.feesOfChains(
      raw,
      chains.filter(({ fee }) => fee !== undefined),
    );
  }

  async fetchPublicDepositWithdrawFees(codes?: Strings, params: Dict = {}): Promise<DepositWithdrawFees> {
    await this.loadMarkets();
    const response = await this.spotPublicGetWithdrawConfigs(params);
    return this.parsePublicDepositWithdrawFees(this.safeRecords(response, 'data'), codes);
  }

  /**
   * Gathers the entries, one for each chain, into one record for each currency, and keeps their
   * raw forms together in `info`.
   */
  parsePublicDepositWithdrawFees(entries: Dict[], codes?: Strings): DepositWithdrawFees {
    const fees: DepositWithdrawFees = {};
    for (const { raw, code, network, fee } of this.openChains(entries)) {
      // Undefined `codes` lets every currency through, while an empty list lets none through. A
      // fee of 0 is not skipped, as only undefined is tested.
      if (fee === undefined || (codes && !codes.includes(code))) continue;
      // Each currency needs a fresh array here, since the raw entries are pushed into it.
      const record = (fees[code] ??= this.depositWithdrawFee([]));
      record.info.push(raw);
      const withdraw = { fee, percentage: undefined };
      // The deposit part is copied so that networks do not share one object. Without a network,
      // the fee belongs to the currency itself.
      if (network) record.networks[network] = { withdraw, deposit: { ...record.deposit } };
      else record.withdraw = withdraw;
    }
    return fees;
  }
}
