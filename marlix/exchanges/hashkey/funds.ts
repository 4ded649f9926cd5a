/*
 * Finds deposit addresses, lists deposits and withdrawals, sends withdrawals and transfers, and
 * reads the ledger. Deposits and withdrawals share one private history method and one parser, and
 * the type handed along decides how a status number is read. Requests are built with the caller's
 * remaining parameters last, so these win over the computed fields. Names and numbers of ledger
 * and account types are translated in both directions through the tables at the top.
 */
import { ArgumentsRequired } from '../../base/errors.ts';
import type { Endpoint } from '../../base/endpoints.ts';
import type {
  Currency,
  DepositAddress,
  Dict,
  Int,
  LedgerEntry,
  Str,
  Transaction,
  Transfer,
} from '../../base/records.ts';
import { invertFlatStringDictionary } from '../../base/support/index.ts';
import { ledgerTerms } from '../../protocols/toobit/records.ts';
import { HashkeyOrders } from './orders.ts';

/**
 * Answers carry a status as a number or as a word, and both are looked up here. Number keys are
 * strings at run time, so the text "4" finds its entry.
 */
const transactionStatuses = {
  1: 'pending',
  2: 'pending',
  3: 'failed',
  4: 'ok',
  5: 'pending',
  6: 'ok',
  7: 'failed',
  8: 'canceled',
  9: 'failed',
  10: 'failed',
  successful: 'ok',
  success: 'ok',
};

/** Two numbers mean something else where money comes in. */
const depositStatuses = { ...transactionStatuses, 6: 'canceled', 8: 'pending' };

/**
 * Runs from name to number, because it encodes a request and does not read an answer.
 */
const ownAccountTypes = { spot: 1, swap: 3, custody: 5 };

const ledgerTypes = { 1: 'trade', 2: 'fee', 51: 'transfer', 900: 'deposit', 904: 'withdraw' };
/**
 * Turns the table round for requests: "fee" leads to "2", still as text, which `encodeFlowType`
 * makes a number.
 */
const ownFlowTypes = invertFlatStringDictionary(ledgerTypes);

/** Money that comes, goes or changes accounts. */
export class HashkeyFunds extends HashkeyOrders {
  override async fetchDepositAddress(code: string, params: Dict = {}): Promise<DepositAddress> {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [given, query] = this.handleNetworkCodeAndParams(params);
    // Either a network or a raw `chainType` counts as a choice, and then the coin's own list of
    // networks is not consulted.
    const isChosen = given || query.chainType;
    const [network, chainType] = isChosen
      ? [given, this.networkCodeToId(given, code)]
      : this.chainWithoutChoice(currency);
    const request = { coin: currency.id, chainType, ...query };
    const address = this.parseDepositAddress(
      await this.privateGetApiV1AccountDepositAddress(request),
      currency,
    );
    // A caller's own `chainType` takes the place of ours, and the address is then of that chain.
    return { ...address, network: query.chainType ? this.networkIdToCode(query.chainType, code) : network };
  }

  /** The default network counts only where the coin has it. */
  private chainWithoutChoice({ code, networks }: Currency): [network: Str, chainType: Str] {
    // If the coin lists no networks there is nothing to check against, and the default is used as
    // it is. If it lists some without the default, one of the listed networks is selected and its
    // id is read from that record.
    const usual = this.defaultNetworkCode(code);
    const listed = Object.keys(networks ?? {});
    const isUsual = listed.length === 0 || listed.some((network) => this.isSameNetwork(network, usual, code));
    if (isUsual) return [usual, this.networkCodeToId(usual, code)];
    const network = this.selectNetworkCodeFromUnifiedNetworks(code, undefined, networks);
    return [network, networks[network]!.id];
  }

  /**
   * The network stays undefined here, since the raw record is not asked for it;
   * `fetchDepositAddress` fills it in from the chain it requested.
   */
  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    return {
      currency: this.safeCurrencyCode(undefined, currency),
      network: undefined,
      address: this.checkAddress(this.safeString(raw, 'address')),
      tag: this.safeText(raw, 'addressExt'),
      info: raw,
    };
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The arrow lets the shared history method call the endpoint while `this` stays bound.
    const send: Endpoint = (request) => this.privateGetApiV1AccountDepositOrders(request);
    return this.fetchTransactionHistory('deposit', send, code, since, limit, params);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const send: Endpoint = (request) => this.privateGetApiV1AccountWithdrawOrders(request);
    return this.fetchTransactionHistory('withdrawal', send, code, since, limit, params);
  }

  /**
   * The type does two jobs: "deposit" becomes the method name "fetchDeposits", under which options
   * are looked up, and it also selects the status table in the parser.
   */
  private async fetchTransactionHistory(
    type: string,
    send: Endpoint,
    code: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const [range, query] = this.historyRange(`fetch${this.capitalize(type)}s`, since, limit, params);
    const response = await send({ coin: currency?.id, ...range, ...query });
    const transactions = this.parseEach(response, (raw) => this.parseTransaction(raw, currency, type));
    // The code and `since` are applied again to the parsed list, whatever the exchange returned
    // for the request.
    return this.cutToCurrency(transactions, currency?.code, since, limit);
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const sends = { tag: true, network: true };
    const { currency, memo, networkId, query } = await this.prepareWithdrawal(
      code,
      address,
      tag,
      params,
      sends,
    );
    const request = { coin: currency.id, address, quantity: amount, addressExt: memo, chainType: networkId };
    const response = await this.privatePostApiV1AccountWithdraw({ ...request, ...query });
    // No type is passed, so a status in this answer would be read by the general table and not by
    // the one for deposits.
    return this.requireWithdrawalId(this.parseTransaction(response, currency));
  }

  /**
   * Serves history records and the answer to a withdrawal, which name their id differently. The
   * raw status comes first; only where it yields nothing does a `success` flag or an `addressUrl`
   * make the transaction "ok".
   */
  override parseTransaction(raw: Dict, currency?: Currency, type?: Str): Transaction {
    const code = this.safeCurrencyCode(this.safeString(raw, 'coin'), currency);
    // The answer to a withdrawal has no status.
    const isTaken = this.safeBool(raw, 'success') || this.safeString(raw, 'addressUrl') !== undefined;
    // A fee of zero is kept as a cost of 0; only a missing fee leaves the field undefined.
    const fee = this.safeNumber(raw, 'fee');
    return this.withDatetimes({
      id: this.safeStringN(raw, ['depositOrderId', 'id', 'orderId']),
      type,
      txid: this.safeString(raw, 'txId'),
      timestamp: this.safeInteger(raw, 'time'),
      address: this.safeString(raw, 'address'),
      amount: this.safeNumber(raw, 'quantity'),
      currency: code,
      status:
        this.parseTransactionStatus(this.safeString(raw, 'status'), type) ?? (isTaken ? 'ok' : undefined),
      fee: fee === undefined ? undefined : { cost: fee, currency: code },
      info: raw,
    });
  }

  /**
   * The number 6 means "canceled" for a deposit but "ok" for a withdrawal, and 8 means "pending"
   * for the one and "canceled" for the other.
   */
  parseTransactionStatus(status: Str, type?: Str): Str {
    return this.translate(type === 'deposit' ? depositStatuses : transactionStatuses, status);
  }

  /** The accounts are ids, as `fetchAccounts` gives them. General retry settings never repeat it. */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const currency = this.currency(code);
    // The amount is first brought to the currency's precision, which needs the markets loaded
    // above.
    const response = await this.privatePostApiV1AccountAssetTransfer({
      coin: currency.id,
      quantity: this.currencyToPrecision(code, amount),
      fromAccountId: fromAccount,
      toAccountId: toAccount,
      ...params,
    });
    return this.requireTransferId(this.parseTransfer(response, currency));
  }

  /**
   * Without a true `success` the status stays undefined, so a missing flag is not passed off as a
   * failure.
   */
  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    return this.withDatetimes({
      id: this.safeString(raw, 'orderId'),
      timestamp: this.safeInteger(raw, 'timestamp'),
      currency: currency?.code,
      status: this.safeBool(raw, 'success') ? 'ok' : undefined,
      info: raw,
    });
  }

  /** Needs the code, `since` and the parameter `until`; `flowType` and `accountType` narrow it. */
  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // Both ends of the range are checked before the markets are loaded, so a call that lacks one
    // fails without a request.
    this.checkRequiredArgument('fetchLedger', since, 'since');
    const [range, afterRange] = this.historyRange('fetchLedger', since, limit, params);
    if (range.endTime === undefined)
      throw new ArgumentsRequired(`${this.id} fetchLedger() requires an until argument`);
    await this.loadMarkets();
    const currency = this.currency(code!);
    // Each step takes its field out of what remains. Were `flowType` or `accountType` left in
    // `query`, its plain name would overwrite the encoded number when `query` is spread last.
    const [flowType, afterFlow] = this.handleOptionAndParams(afterRange, 'fetchLedger', 'flowType');
    const [accountType, query] = this.handleOptionAndParams(afterFlow, 'fetchLedger', 'accountType');
    const response = await this.privateGetApiV1AccountBalanceFlow({
      ...range,
      flowType: this.encodeFlowType(flowType),
      accountType: this.encodeAccountType(accountType),
      ...query,
    });
    return this.parseLedger(response, currency, since, limit);
  }

  /**
   * The name "transfer" becomes 51. A value that is no known name, such as the number itself, goes
   * through unchanged, and undefined stays undefined.
   */
  encodeFlowType(type: Str): Str | number {
    return this.safeInteger(ownFlowTypes, type ?? '') ?? type;
  }

  /**
   * Works like `encodeFlowType`: "swap" becomes 3, and anything else is sent as the caller gave
   * it.
   */
  encodeAccountType(type: Str): Str | number {
    return this.safeInteger(ownAccountTypes, type ?? '') ?? type;
  }

  /**
   * The type comes from the number in `flowTypeValue`, the reverse of what `encodeFlowType` does:
   * 904 reads as "withdraw". The raw coin names the currency, with the requested one as fallback.
   */
  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    const entry = {
      ...ledgerTerms(this, raw),
      account: this.safeString(raw, 'accountId'),
      type: this.parseLedgerEntryType(this.safeString(raw, 'flowTypeValue')),
      status: 'ok',
    };
    return this.safeLedgerEntry(entry, this.safeCurrency(this.safeString(raw, 'coin'), currency));
  }

  parseLedgerEntryType(type: Str): Str {
    return this.translate(ledgerTypes, type);
  }
}
