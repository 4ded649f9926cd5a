/*
 * Moves money into and out of Coinbase accounts, converts one currency into another, and turns the
 * raw replies into common records. Most requests concern a single account, so inherited helpers
 * first settle its id and hand back the remaining params, which are then spread over the request.
 * The list methods filter by the type that parseTransaction works out, so its rules on signs
 * decide what they return. Conversions go from a quote to a trade by way of the trade id. The
 * class adds no fields of its own and leans on the markets, currencies and accounts loaded by its
 * base.
 */
import { ArgumentsRequired, BadResponse, ExchangeError } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Conversion,
  Currency,
  DepositAddress,
  Dict,
  Int,
  Num,
  Str,
  Strings,
  Transaction,
} from '../../base/records.ts';
import { CoinbaseAccounts } from './accounts.ts';

/** What stands among the transactions of a coin, but neither came from outside nor went there. */
const innerTypes = ['advanced_trade_fill', 'buy', 'sell', 'trade', 'staking_transfer', 'unstaking_transfer'];

const transactionStatuses = { created: 'pending', completed: 'ok', canceled: 'canceled' };

interface DepositMethod {
  info: Dict;
  id: Str;
  currency: Str;
  verified: boolean | undefined;
  /**
   * Holds the `name` of the payment method, not the tag of an address.
   */
  tag: Str;
}

/** Deposits and withdrawals, deposit addresses, payment methods and conversions. */
export class CoinbaseFunds extends CoinbaseAccounts {
  /**
   * `method` is the name of an endpoint method, looked up on the instance at run time. The cast to
   * Dict switches off type checking here, so the compiler will not notice a misspelt name.
   */
  async fetchTransactionsWithMethod(
    method: string,
    code?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Transaction[]> {
    const [request, query] = await this.prepareAccountRequestWithCurrencyCode(code, limit, params);
    await this.loadMarkets();
    const response = await (this as Dict)[method]({ ...request, ...query });
    // `since` is not put into the request by this method; it takes effect here, on the rows
    // already received.
    return this.parseTransactions(response.data, undefined, since, limit);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOfType(
      'withdrawal',
      'v2PrivateGetAccountsAccountIdWithdrawals',
      code,
      since,
      limit,
      params,
    );
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchOfType('deposit', 'v2PrivateGetAccountsAccountIdDeposits', code, since, limit, params);
  }

  /** Ordinary money has lists of its own; coins stand among all transactions. `currencyType` may choose otherwise. */
  private async fetchOfType(
    type: string,
    method: string,
    code: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<Transaction[]> {
    // The default for `currencyType` reads `this.currencies`, so loading has to come first.
    await this.loadMarkets();
    const [currencyType, query] = this.handleOptionAndParams(
      params,
      'fetchWithdrawals',
      'currencyType',
      code && this.currencies[code]?.type,
    );
    // A call without a code has no type to go by and, unless `currencyType` is set, takes this
    // branch to the separate lists.
    if (currencyType !== 'crypto') {
      return this.fetchTransactionsWithMethod(method, code, since, limit, query);
    }
    // The limit is spent on the mixed list, before the filter by type: of ten rows asked for, four
    // may be withdrawals, and then four come back.
    const transactions = await this.fetchDepositsWithdrawals(code, since, limit, query);
    return this.filterByArray(transactions, 'type', [type], false);
  }

  override async fetchDepositsWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const method = 'v2PrivateGetAccountsAccountIdTransactions';
    const transactions = await this.fetchTransactionsWithMethod(method, code, since, limit, params);
    // The raw type has to be checked through `info`, because the parsed type tells only a
    // direction: a raw `buy` with the amount 0.5 may well be parsed as a deposit.
    const outer = transactions.filter(({ info }) => !innerTypes.includes(this.safeString(info, 'type', '')));
    // Rows whose direction stayed open, such as those with an amount of zero, still carry their
    // resource name as type and drop out here.
    return this.filterByArray(outer, 'type', ['deposit', 'withdrawal'], false);
  }

  override async fetchDeposit(id: string, code?: Str, params: Dict = {}) {
    const [accountId, query] = await this.handleAccountAndParams('fetchDeposit', code, params);
    await this.loadMarkets();
    const request = { account_id: accountId, deposit_id: id, ...query };
    // The record may stand under `data` or under `transfer`; with neither, the parser gets an
    // empty record.
    const response = await this.v2PrivateGetAccountsAccountIdDepositsDepositId(request);
    return this.parseTransaction(this.safeDict2(response, 'data', 'transfer', {}));
  }

  /** Pays in from a payment method, whose id is given. */
  async deposit(code: string, amount: number, id: string, params: Dict = {}): Promise<Transaction> {
    const [accountId, query] = await this.handleAccountAndParams('deposit', code, params);
    await this.loadMarkets();
    // The params are spread over these fields when the request is sent, so a caller can replace
    // even `commit`.
    const request = {
      account_id: accountId,
      amount: this.numberToString(amount),
      currency: code.toUpperCase(),
      payment_method: id,
      commit: true,
    };
    const response = await this.v2PrivatePostAccountsAccountIdDeposits({ ...request, ...query });
    const transaction = this.parseTransaction(this.safeDict2(response, 'data', 'transfer', {}));
    // A reply without a usable record parses into a transaction without an id. It is reported as
    // an error, so that a caller does not take it for a deposit that was made.
    if (transaction.id) return transaction;
    throw new BadResponse(`${this.id} deposit() got no deposit id in return`);
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const { currency, memo, networkId, query } = await this.prepareWithdrawal(code, address, tag, params, {
      tag: true,
      network: true,
    });
    // Works on the params left over by the step above. What is still left in `rest` is spread last
    // and wins over the fields built below.
    const [accountId, rest] = await this.handleAccountAndParams('withdraw', code, query);
    const request = {
      account_id: accountId,
      type: 'send',
      to: address,
      amount: this.numberToString(amount),
      currency: currency.id,
      destination_tag: memo,
      network: networkId,
    };
    const response = await this.v2PrivatePostAccountsAccountIdTransactions({ ...request, ...rest });
    return this.requireWithdrawalId(this.parseTransaction(this.safeDict(response, 'data', {}), currency));
  }

  /**
   * Sends keep their amount and fee under `network`, other transfers under `subtotal` and `fee`.
   * For a send with a total of -1.01, a network amount of 1 and a network fee of 0.01, the result
   * is a withdrawal of 1 with a fee of 0.01: the size comes from the network, the direction from
   * the total.
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const isSend = this.safeString(raw, 'type') === 'send';
    const network = this.safeDict(raw, 'network');
    const total = this.safeDict(raw, 'amount');
    const moved = isSend ? this.safeDict(network, 'transaction_amount') : this.safeDict(raw, 'subtotal');
    const fee = isSend ? this.safeDict(network, 'transaction_fee') : this.safeDict(raw, 'fee');
    // Amount and currency are both read from this one object, so falling back to the total cannot
    // pair a number with the currency of another field.
    const money = moved ?? total;
    const amount = this.safeString(money, 'amount');
    // What the network moved may stand there without the sign that tells its direction.
    const change = (isSend && this.safeString(total, 'amount')) || amount;
    const code = this.codeOf(money, currency);
    const id = this.safeString(raw, 'id');
    const receiver = this.safeString(this.safeDict(raw, 'to'), 'address');
    const createdAt = this.safeString(raw, 'created_at');
    // The amount loses its sign because `type` already tells the direction. Without a network hash
    // the transaction's own id serves as `txid`. Where the status cannot be translated, the
    // `committed` flag decides between ok and pending.
    return {
      info: raw,
      id,
      txid: this.safeString(network, 'hash', id),
      timestamp: this.parse8601(createdAt),
      datetime: createdAt,
      network: this.networkIdToCode(this.safeString(network, 'network_name'), code),
      address: receiver,
      addressTo: receiver,
      type: this.directionOf(this.safeString(raw, 'resource'), change),
      amount: this.parseNumber(Precise.stringAbs(amount)),
      currency: code,
      status:
        this.parseTransactionStatus(this.safeString(raw, 'status')) ?? (raw.committed ? 'ok' : 'pending'),
      updated: this.parse8601(this.safeString(raw, 'updated_at')),
      fee: { cost: this.safeNumber(fee, 'amount'), currency: this.codeOf(fee) },
    };
  }

  /**
   * A resource that already names the direction wins over the sign. Otherwise 0.2 gives a deposit
   * and -0.2 a withdrawal, while zero hands back the resource name unchanged.
   */
  private directionOf(resource: Str, change: Str): Str {
    if (resource === 'deposit' || resource === 'withdrawal') return resource;
    if (Precise.stringGt(change, '0')) return 'deposit';
    return Precise.stringLt(change, '0') ? 'withdrawal' : resource;
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  override async createDepositAddress(code: string, params: Dict = {}): Promise<DepositAddress> {
    const [given, rest] = this.handleParamString(params, 'account_id');
    const [network, query] = this.handleNetworkCodeAndParams(rest);
    // The wallet is looked up only if no `account_id` was given, which spares loading the
    // accounts.
    const response = await this.v2PrivatePostAccountsAccountIdAddresses({
      account_id: given ?? (await this.findWalletId(code)),
      network: this.networkCodeToId(network, code),
      ...query,
    });
    const data = this.safeDict(response, 'data');
    // The tag is looked for in `address_info` first, then beside the address itself.
    const address = {
      currency: code,
      tag: this.safeText(data?.address_info, 'destination_tag') ?? this.safeString(data, 'destination_tag'),
      address: this.checkAddress(this.safeString(data, 'address')),
      network: this.networkIdToCode(this.safeString(data, 'network'), code),
      info: response,
    };
    return this.checkDepositNetwork(address, network);
  }

  /**
   * Both the code and the type must match, since an account of the same currency may be of another
   * type; the first match is taken. Pages are asked for because the wallet may lie beyond the
   * first one. Without a match it throws, and the message names the param that avoids this search.
   */
  private async findWalletId(code: string): Promise<Str> {
    const accounts = await this.loadAccounts(false, { paginate: true });
    const wallet = accounts.find((account) => account.code === code && account.type === 'wallet');
    if (wallet) return wallet.id;
    throw new ExchangeError(
      `${this.id} createDepositAddress() could not find the account with matching currency code ${code}, specify an \`account_id\` extra param to target specific wallet`,
    );
  }

  override async fetchDepositAddress(code: string, params: Dict = {}) {
    const [accountId, query] = await this.handleAccountAndParams('fetchDepositAddress', code, params);
    // The settled account id goes in last, so nothing left in the params can replace it.
    return super.fetchDepositAddress(code, { ...query, account_id: accountId });
  }

  /**
   * Lists the addresses of one account, whose id comes from the params. The steps depend on their
   * order: filter by network, fill in missing currencies, and only then pick by currency.
   */
  override async fetchDepositAddresses(codes?: Strings, params: Dict = {}) {
    const request = this.prepareAccountRequest(undefined, params);
    await this.loadMarkets();
    // The request already carries the account id, so both spellings are taken out before the rest
    // is spread over it.
    const others = this.omit(params, 'account_id', 'accountId');
    const [networkCode, query] = this.handleNetworkCodeAndParams(others);
    const response = await this.v2PrivateGetAccountsAccountIdAddresses({ ...request, ...query });
    // Stays undefined if no network was asked for, and then the filter lets every address through.
    const networkId = this.networkCodeToId(networkCode);
    // Of several addresses of a currency only one is returned: never that of another network.
    const addresses = this.safeRecords(response, 'data')
      .filter(({ network }) => !networkId || network === networkId)
      .map((raw) => this.parseDepositAddress(raw));
    // One that names no currency has that of its account.
    if (addresses.some(({ currency }) => !currency)) {
      // The accounts are loaded only when some address lacks a currency. If the account is not
      // among them, the currency stays undefined despite the `!`.
      const accounts = await this.loadAccounts(false, { paginate: true });
      const code = accounts.find(({ id }) => id === request.account_id)?.code;
      // Fills gaps only; a currency read from the address itself is kept.
      for (const address of addresses) address.currency ||= code!;
    }
    return this.filterByArray(addresses, 'currency', codes);
  }

  override async fetchDepositAddressesByNetwork(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [request, query] = await this.prepareAccountRequestWithCurrencyCode(
      currency.code,
      undefined,
      params,
    );
    const response = await this.v2PrivateGetAccountsAccountIdAddresses({ ...request, ...query });
    const addresses = this.safeList(response, 'data', []).map((raw: Dict) =>
      this.parseDepositAddress(raw, currency),
    );
    // Keyed by network, so the result holds at most one address for each network.
    return this.indexBy(addresses, 'network');
  }

  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    // "BTC address"
    const [labelledId] = this.safeString(raw, 'address_label', '').split(' ');
    // The first word of the label is preferred as the currency, giving BTC in the example above;
    // without a label the `currency` field is read.
    return {
      info: raw,
      currency: this.safeCurrencyCode(labelledId || this.safeString(raw, 'currency'), currency),
      network: this.networkIdToCode(this.safeString(raw, 'network'), currency?.code),
      address: this.checkAddress(this.safeString(raw, 'address')),
      tag: this.safeString(this.safeDict(raw, 'address_info'), 'destination_tag'),
    };
  }

  async fetchDepositMethodIds(params: Dict = {}): Promise<DepositMethod[]> {
    await this.loadMarkets();
    const response = await this.v3PrivateGetBrokeragePaymentMethods(params);
    return this.parseDepositMethodIds(this.safeList(response, 'payment_methods', []));
  }

  async fetchDepositMethodId(id: string, params: Dict = {}): Promise<DepositMethod> {
    await this.loadMarkets();
    const request = { payment_method_id: id, ...params };
    const response = await this.v3PrivateGetBrokeragePaymentMethodsPaymentMethodId(request);
    return this.parseDepositMethodId(this.safeDict(response, 'payment_method', {}));
  }

  /**
   * The extra `params` are laid over each parsed method and replace fields of the same name. They
   * shape the result and are not sent anywhere.
   */
  parseDepositMethodIds(ids: Dict[], params: Dict = {}): DepositMethod[] {
    return ids.map((raw) => ({ ...this.parseDepositMethodId(raw), ...params }));
  }

  parseDepositMethodId(raw: Dict): DepositMethod {
    return {
      info: raw,
      id: this.safeString(raw, 'id'),
      currency: this.safeString(raw, 'currency'),
      verified: this.safeBool(raw, 'verified'),
      tag: this.safeString(raw, 'name'),
    };
  }

  /**
   * The fields named for accounts are filled with currency codes. The id in the returned
   * conversion is the one createConvertTrade takes to carry out the quote.
   */
  override async fetchConvertQuote(fromCode: string, toCode: string, amount?: Num, params: Dict = {}) {
    await this.loadMarkets();
    const request = { from_account: fromCode, to_account: toCode, amount: this.numberToString(amount) };
    return this.parseTradeOf(await this.v3PrivatePostBrokerageConvertQuote({ ...request, ...params }));
  }

  override async createConvertTrade(
    id: string,
    fromCode: string,
    toCode: string,
    amount?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const request = { trade_id: id, from_account: fromCode, to_account: toCode, ...params };
    const conversion = this.parseTradeOf(await this.v3PrivatePostBrokerageConvertTradeTradeId(request));
    // Matches any status containing "cancel", in upper or lower case. This comes before the check
    // of the id, because a canceled trade may well have one. A missing status is tested as the
    // text "undefined", passes, and is left to that check.
    if (/cancel/i.test(conversion.info.status)) {
      // The reason alone, for the record holds personal data. Its metadata may name a card or a bank account.
      const reason = this.omit(this.safeDict(conversion.info, 'cancellation_reason', {}), 'error_metadata');
      throw new ExchangeError(`${this.id} createConvertTrade() was canceled: ${this.json(reason)}`);
    }
    this.requireProof('createConvertTrade', conversion.id);
    return conversion;
  }

  override async fetchConvertTrade(id: string, code?: Str, params: Dict = {}) {
    // Source and target are both needed. The signature has no place for the target, so it comes in
    // as `toCode`; both are checked before anything is requested.
    this.checkRequiredArgument('fetchConvertTrade', code, 'code');
    const [toCode, query] = this.handleParamString(params, 'toCode');
    if (toCode === undefined) {
      throw new ArgumentsRequired(`${this.id} fetchConvertTrade() requires a toCode parameter`);
    }
    await this.loadMarkets();
    const request = { trade_id: id, from_account: code, to_account: toCode, ...query };
    return this.parseTradeOf(await this.v3PrivateGetBrokerageConvertTradeTradeId(request));
  }

  /**
   * Quotes, new trades and fetched trades all arrive under `trade`, so one reader serves the three
   * calls.
   */
  private parseTradeOf(response: Dict): Conversion {
    return this.parseConversion(this.safeDict(response, 'trade', {}));
  }

  override parseConversion(raw: Dict, fromCurrency?: Currency, toCurrency?: Currency): Conversion {
    // The fee lies two levels deep: a `total_fee` whose `amount` has the `value` 0.5 gives a fee
    // of 0.5.
    const fee = this.safeDict(this.safeDict(raw, 'total_fee'), 'amount');
    return {
      info: raw,
      id: this.safeText(raw, 'id'),
      fromCurrency: this.safeCurrencyCode(this.safeString(raw, 'source_currency'), fromCurrency),
      fromAmount: this.safeNumber(this.safeDict(raw, 'user_entered_amount'), 'value'),
      toCurrency: this.safeCurrencyCode(this.safeString(raw, 'target_currency'), toCurrency),
      fee: this.safeNumber(fee, 'value'),
    };
  }
}
