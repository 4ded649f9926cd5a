/*
 * Reads balances and moves money: deposit addresses, withdrawals, transaction lists, transfers
 * between accounts and conversion of USDT between networks. Account names pass through accountOf,
 * and the network of an address or withdrawal request for USDT through listedNetworkId, so
 * requests carry the exchange's own names. Answers then go through the parse methods. Where a
 * method looks up a currency itself, loadMarkets comes first.
 */
import { ArgumentsRequired, BadRequest, ExchangeError, NotSupported } from '../../base/errors.ts';
import type {
  Currency,
  DepositAddress,
  DepositWithdrawFee,
  Dict,
  Int,
  Str,
  Strings,
  Transaction,
  Transfer,
} from '../../base/records.ts';
import { HitbtcOrders } from './orders.ts';

/**
 * The keys are the exchange's account names, as accountOf gives them, and the values are
 * operations called by name. `as const` keeps the names literal, so the call in fetchBalance stays
 * typed.
 */
const balanceMethods = {
  wallet: 'privateGetWalletBalance',
  spot: 'privateGetSpotBalance',
  derivatives: 'privateGetFuturesBalance',
} as const;

/**
 * The keys are also the words that fetchTransactionsHelper sends as `types`.
 */
const transactionTypes = { DEPOSIT: 'deposit', WITHDRAW: 'withdrawal' };
const transactionStatuses = {
  CREATED: 'pending',
  PENDING: 'pending',
  FAILED: 'failed',
  ROLLED_BACK: 'failed',
  SUCCESS: 'ok',
};

/** The only currency whose network can be chosen. */
const TETHER = 'USDT';

/** Balances, and money that comes, goes or changes accounts. */
export class HitbtcFunds extends HitbtcOrders {
  override async fetchBalance(params: Dict = {}) {
    const [type, query] = this.handleParamString(params, 'type', 'spot');
    const account = this.accountOf(type);
    // Checked before the name picks a method. Own keys only, so a word such as "constructor",
    // which every object inherits, is refused too.
    if (!Object.hasOwn(balanceMethods, account)) {
      // The message lists the names a caller may give, not the exchange's account names they lead
      // to.
      const names = Object.keys(this.options.accountsByType).join(', ');
      throw new BadRequest(`${this.id} fetchBalance() type parameter must be one of ${names}`);
    }
    return this.parseBalance(await this[balanceMethods[account as keyof typeof balanceMethods]](query));
  }

  /**
   * Lower case comes first, so "Spot" and "spot" lead to the same account; the keys of
   * `accountsByType` must therefore be in lower case.
   */
  private accountOf(name: string): string {
    return this.translate(this.options.accountsByType, name?.toLowerCase());
  }

  override parseBalance(response: Dict[]) {
    const balance = { info: response };
    for (const raw of this.recordsOf(response)) {
      // No total is set here: an entry gives only its free and its reserved part, both kept as
      // strings.
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'currency')), {
        free: this.safeString(raw, 'available'),
        used: this.safeString(raw, 'reserved'),
      });
    }
    return this.safeBalance(balance);
  }

  override async createDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const request = this.addressRequest('createDepositAddress', currency, params);
    // addressIn gets the caller's params and not the request, because it must read the wanted
    // network again after addressRequest has translated or removed it.
    return this.addressIn(await this.privatePostWalletCryptoAddress(request), currency, params);
  }

  override async fetchDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const request = this.addressRequest('fetchDepositAddress', currency, params);
    return this.addressIn(await this.privateGetWalletCryptoAddress(request), currency, params);
  }

  /** The answer may hold addresses on other networks than the one that was asked for, where coins would be lost. */
  private addressIn(response: Dict, currency: Currency, params: Dict): DepositAddress {
    // Takes one record as well as a list: a record becomes a list of one, and a list is unwrapped
    // again by the flattening.
    const entries = this.recordsOf([response].flat());
    // The unified `network` goes first; the raw `network_code` counts only when that is undefined.
    const [name = this.safeText(params, 'network_code')] = this.handleNetworkCodeAndParams(params);
    const network = this.networkOfProtocol(name, currency) ?? name;
    // With no network asked for, the first entry is taken. Otherwise an entry of that network is
    // preferred, and then one that names no network at all.
    const raw =
      network === undefined
        ? entries[0]
        : (entries.find((entry) => this.isSameNetwork(entry.network_code, network, currency.code)) ??
          entries.find((entry) => !entry.network_code));
    // When nothing fits, an empty record is parsed, so that an address on a different network is
    // not passed off as the wanted one.
    return { ...this.parseDepositAddress(raw ?? {}, currency), info: response };
  }

  /** A currency may list its only network by a protocol, such as "SPL", that is no network's code. Addresses do not. */
  private networkOfProtocol(name: Str, { info }: Currency): Str {
    // With a single entry whose protocol is "SPL", the name "spl" matches and gives that entry's
    // `network`. A second entry fills `others` and the result is undefined.
    const [network, ...others] = this.safeRecords(info, 'networks');
    const protocol = this.safeStringUpper(network, 'protocol');
    // The test for undefined matters: without it, a missing protocol and a missing name would
    // count as equal.
    const isOnly = others.length === 0 && protocol !== undefined && protocol === name?.toUpperCase();
    // A protocol that is also a key of `networks` is a network code in its own right, so the name
    // is left as it was given.
    return isOnly && !Object.hasOwn(this.options.networks, protocol)
      ? this.safeString(network, 'network')
      : undefined;
  }

  private addressRequest(methodName: string, currency: Currency, params: Dict): Dict {
    if (currency.code !== TETHER) {
      return { currency: currency.id, ...this.withoutNetwork(methodName, currency, params, 'sole') };
    }
    const [network, query] = this.handleNetworkCodeAndParams(params);
    // `query` is spread last, so a raw `network_code` from the caller still takes effect when no
    // unified `network` was given.
    return { currency: currency.id, network_code: this.listedNetworkId(methodName, network), ...query };
  }

  /** These requests want it in capitals. */
  private listedNetworkId(methodName: string, network: Str): Str {
    // Asking for no network is no error; the request then names none.
    if (network === undefined) return undefined;
    // The name is put in capitals for the lookup and the id found is put in capitals for the
    // request, so "trc20" and "TRC20" are treated alike.
    const id = this.safeStringUpper(this.options.networks, network.toUpperCase());
    if (id !== undefined) return id;
    throw new NotSupported(`${this.id} ${methodName}() cannot choose the network ${network} for ${TETHER}`);
  }

  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    return {
      info: raw,
      currency: this.safeCurrencyCode(this.safeString(raw, 'currency'), currency),
      network: undefined,
      address: this.checkAddress(this.safeText(raw, 'address')),
      tag: this.safeText(raw, 'payment_id'),
    };
  }

  /**
   * Only USDT has a choice of `network`. The setting `includeFee` goes out as `include_fee`. With `auto_commit: false` the
   * withdrawal waits until the caller commits it, and is taken back after an hour.
   */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    // The `network` rule becomes `true` for USDT and 'sole' for other currencies, the same split
    // that addressRequest makes.
    const { currency, memo, network, query } = await this.prepareWithdrawal(code, address, tag, params, {
      tag: true,
      network: code === TETHER || 'sole',
    });
    // Taken out of the query so that the setting does not also go out under its unified name.
    const [includesFee, rest] = this.handleOptionAndParams(query, 'withdraw', 'includeFee');
    // `include_fee` is either true or undefined: a setting of false is not sent as false. `rest`
    // comes last, which is what lets a caller's `auto_commit: false` replace the default.
    const response = await this.privatePostWalletCryptoWithdraw({
      currency: currency.id,
      amount,
      address,
      payment_id: memo,
      network_code: this.listedNetworkId('withdraw', network),
      include_fee: includesFee === true || undefined,
      auto_commit: true,
      ...rest,
    });
    return this.requireWithdrawalId(this.parseTransaction(response, currency));
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionsHelper('DEPOSIT', code, since, limit, params);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionsHelper('WITHDRAW', code, since, limit, params);
  }

  override async fetchDepositsWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionsHelper('DEPOSIT,WITHDRAW', code, since, limit, params);
  }

  /**
   * `types` is one word or several joined by commas, as in "DEPOSIT,WITHDRAW", so one request can
   * bring both kinds.
   */
  async fetchTransactionsHelper(
    types: string,
    code?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Transaction[]> {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const terms = { types, currencies: currency?.id, from: this.iso8601(since), limit };
    const [request, query] = this.handleUntilOption('till', terms, params);
    // The end time can be turned into text only after handleUntilOption has put it into the
    // request; `from` was converted when the terms were built.
    request.till = this.iso8601(request.till);
    const response = await this.privateGetWalletTransactions({ ...request, ...query });
    return this.parseTransactions(response, currency, since, limit, query);
  }

  parseTransactionType(type: Str): Str {
    return this.translate(transactionTypes, type);
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  /**
   * Ids, times, type and status stand at the top of the record, while currency, amount, fee, hash
   * and addresses stand under `native`. The fee names a currency only when there is a cost. The
   * first of the `senders` becomes `addressFrom`.
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const native = this.safeDict(raw, 'native');
    const code = this.safeCurrencyCode(this.safeString(native, 'currency'), currency);
    const address = this.safeString(native, 'address');
    const tag = this.safeString(native, 'payment_id');
    const fee = this.safeNumber(native, 'fee');
    return this.withDatetimes({
      info: raw,
      id: this.safeString2(raw, 'operation_id', 'id'),
      timestamp: this.parse8601(raw.created_at),
      updated: this.parse8601(raw.updated_at),
      type: this.parseTransactionType(this.safeString(raw, 'type')),
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      currency: code,
      txid: this.safeString(native, 'hash'),
      address,
      addressTo: address,
      addressFrom: this.safeString(this.safeList(native, 'senders'), 0),
      tag,
      tagTo: tag,
      amount: this.safeNumber(native, 'amount'),
      internal: raw.subtype === 'OFFCHAIN',
      fee: { currency: fee === undefined ? undefined : code, cost: fee, rate: undefined },
    });
  }

  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const request = {
      currency: currency.id,
      amount: this.currencyToPrecision(code, amount),
      source: this.accountOf(fromAccount),
      destination: this.accountOf(toAccount),
      ...params,
    };
    // Compared after translation and after the params are merged in, so two names for one account
    // are caught, and so is a `source` or `destination` given in the params.
    if (request.source === request.destination) {
      throw new BadRequest(
        `${this.id} transfer() fromAccount and toAccount arguments cannot be the same account`,
      );
    }
    return this.requireTransferId(
      this.parseTransfer(await this.privatePostWalletTransfer(request), currency),
    );
  }

  /** The answer is a list of ids. */
  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    // Index 0 reads the first id of the list. The amount and the accounts are not in such an
    // answer and are left out.
    return { info: raw, id: this.safeText(raw, 0), currency: currency?.code };
  }

  /** Moves USDT from one network ("ERC20", "TRC20" ...) to another. General retry settings never repeat it. */
  async convertCurrencyNetwork(
    code: string,
    amount: number,
    fromNetwork: string,
    toNetwork: string,
    params: Dict = {},
  ): Promise<Dict> {
    await this.loadMarkets();
    if (code !== TETHER)
      throw new ExchangeError(`${this.id} convertCurrencyNetwork() only supports USDT currently`);
    const { networks } = this.options;
    // Both names go through the same table in capitals, so "erc20" finds the key "ERC20"; an
    // unknown or missing name gives undefined and is refused below.
    const [from, to] = [fromNetwork, toNetwork].map((network) =>
      this.safeString(networks, network?.toUpperCase()),
    );
    if (from === undefined || to === undefined) {
      throw new ArgumentsRequired(
        `${this.id} convertCurrencyNetwork() requires a fromNetwork parameter and a toNetwork parameter, supported networks are ${Object.keys(networks).join(', ')}`,
      );
    }
    // These are ids from the table, so two names that lead to the same network count as equal.
    if (from === to) {
      throw new BadRequest(`${this.id} convertCurrencyNetwork() fromNetwork cannot be the same as toNetwork`);
    }
    this.checkRequiredArgument('convertCurrencyNetwork', amount, 'amount');
    // The endpoint treats each network's USDT as a currency, so the network ids stand in the
    // currency fields.
    const request = { from_currency: from, to_currency: to, amount: this.currencyToPrecision(code, amount) };
    return { info: await this.privatePostWalletConvert({ ...request, ...params }) };
  }

  override async fetchDepositWithdrawFees(codes?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // `codes` narrows only the parsed result; it is not part of the request.
    return this.parseDepositWithdrawFees(await this.publicGetPublicCurrency(params), codes);
  }

  override parseDepositWithdrawFee(raw: Dict, currency?: Currency): DepositWithdrawFee {
    const chains = this.safeRecords(raw, 'networks').map((chain) => {
      const fee = this.safeNumber(chain, 'payout_fee');
      // `percentage: false` marks the fee as a fixed amount. Without a fee it is undefined, as
      // nothing is known of its kind.
      return {
        network: this.networkIdToCode(this.safeString(chain, 'network'), currency?.code)?.toUpperCase(),
        fee,
        percentage: fee === undefined ? undefined : false,
        isDefault: this.safeBool(chain, 'default'),
      };
    });
    return this.feesOfChains(raw, chains);
  }
}
