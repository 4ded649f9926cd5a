/*
 * Reads the account's asset operations and presents them as ledger entries, transactions or
 * transfers. The public fetch methods differ in the type they ask for and in the parser they name;
 * fetchAssetOperations() does the request for them, either once or page by page. The parsers share
 * the helpers for status, type, size and fee, so one raw record reads alike in each view. The sign
 * of the raw amount is the only mark of direction, so it has to be read before the size drops it.
 */
import { Precise } from '../../base/precise.ts';
import type {
  Currency,
  Dict,
  Fee,
  Int,
  LedgerEntry,
  Str,
  Transaction,
  Transfer,
} from '../../base/records.ts';
import { ExtendedOrderQueries } from './orderQueries.ts';

/**
 * CREATED and IN_PROGRESS both become pending, so a caller cannot tell them apart without looking
 * into `info`.
 */
const statuses = { CREATED: 'pending', IN_PROGRESS: 'pending', COMPLETED: 'ok', REJECTED: 'failed' };
const types = { DEPOSIT: 'deposit', WITHDRAWAL: 'withdrawal', TRANSFER: 'transfer', CLAIM: 'claim' };

/** One history holds all deposits, withdrawals and transfers; an amount below zero has left the account. */
export class ExtendedLedger extends ExtendedOrderQueries {
  override async fetchLedger(
    code?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<LedgerEntry[]> {
    return this.fetchAssetOperations('fetchLedger', 'parseLedger', code, since, limit, params);
  }

  override async fetchTransactions(
    code?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Transaction[]> {
    return this.fetchAssetOperations('fetchTransactions', 'parseTransactions', code, since, limit, params);
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The type comes before the parameters, so a `type` from the caller replaces it. It travels
    // inside the parameters, which keeps it in force when fetchTransactions() goes through pages.
    return this.fetchTransactions(code, since, limit, { type: 'DEPOSIT', ...params });
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactions(code, since, limit, { type: 'WITHDRAWAL', ...params });
  }

  override async fetchTransfers(
    code?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Transfer[]> {
    const query = { type: 'TRANSFER', ...params };
    return this.fetchAssetOperations('fetchTransfers', 'parseTransfers', code, since, limit, query);
  }

  /**
   * The parser is named by a string and called on `this`, so an override in a subclass is the one
   * that runs.
   */
  private async fetchAssetOperations(
    method: string,
    parser: 'parseLedger' | 'parseTransactions' | 'parseTransfers',
    code: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<any[]> {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // The paged way asks for neither the currency nor the limit: entries of all currencies are
    // gathered first, then cut to the wanted currency, and only then to the caller's limit. With a
    // limit of 10, entries in other currencies therefore do not use up places.
    if (this.wantsPages(method, params)) {
      // Pages mix all currencies: cut to one of them, a page could lose its cursor or pass for the end.
      const entries = await this.fetchPagesByCursor(method, undefined, since, undefined, params);
      return this.filterByCurrencySinceLimit(
        entries,
        currency?.code,
        since,
        this.limitOfCaller(params, limit),
      );
    }
    // Here `since` and the currency go to the parser and not to the exchange. A `limit` in the
    // parameters overrides the argument in the request, but the parser still gets the argument.
    const response = await this.v1PrivateGetUserAssetOperations({ limit, ...params });
    return this[parser](this.dataOf(response), currency, since, limit);
  }

  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    const code = this.getExtendedCurrencyCodeById(this.safeString(raw, 'asset'), currency);
    const amount = this.safeString(raw, 'amount');
    // The sign moves into `direction` and the amount becomes absolute: "-12.5" gives "out" with
    // "12.5", while "0" counts as "in".
    return this.safeLedgerEntry({
      info: raw,
      id: this.safeString(raw, 'id'),
      timestamp: this.safeInteger(raw, 'time'),
      direction: Precise.stringLt(amount, '0') ? 'out' : 'in',
      account: this.safeString(raw, 'accountId'),
      referenceId: this.safeString(raw, 'transactionHash'),
      referenceAccount: this.safeString(raw, 'counterpartyAccountId'),
      type: this.parseTransactionType(this.safeString(raw, 'type')),
      currency: code,
      amount: Precise.stringAbs(amount),
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      fee: this.feeOf(raw, code),
    });
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.getExtendedCurrencyCodeById(this.safeString(raw, 'asset'), currency);
    const type = this.parseTransactionType(this.safeString(raw, 'type'));
    const timestamp = this.safeInteger(raw, 'time');
    // The record is read for a single time, which serves as both creation and update. Only a
    // transfer is marked internal.
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'id'),
      txid: this.safeString(raw, 'transactionHash'),
      timestamp,
      updated: timestamp,
      type,
      amount: this.sizeOf(raw, 'amount'),
      currency: code,
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      fee: this.feeOf(raw, code),
      network: this.safeString(raw, 'chain'),
      internal: type === 'transfer',
    });
  }

  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    const own = this.safeString(raw, 'accountId');
    const other = this.safeString(raw, 'counterpartyAccountId');
    // The record names the own account and the other party but not who paid. An amount of "-5"
    // makes the own account the sender, and "5" or "0" makes it the receiver.
    const isIncoming = Precise.stringGe(this.safeString(raw, 'amount'), '0');
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'id'),
      timestamp: this.safeInteger(raw, 'time'),
      currency: this.getExtendedCurrencyCodeById(this.safeString(raw, 'asset'), currency),
      amount: this.sizeOf(raw, 'amount'),
      fromAccount: isIncoming ? other : own,
      toAccount: isIncoming ? own : other,
      status: this.statusOfSignature(raw) ?? this.parseTransactionStatus(this.safeString(raw, 'status')),
    });
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(statuses, status);
  }

  parseTransactionType(type: Str): Str {
    return this.translate(types, type);
  }

  /**
   * Gives undefined when the record holds no verdict, so that callers can fall back with `??`:
   * parseTransfer() to the record's status, and transfer() in the funds class to pending.
   */
  protected statusOfSignature(raw: Dict): Str {
    const isValid = this.safeBool(raw, 'validSignature');
    return isValid === undefined ? undefined : isValid ? 'ok' : 'failed';
  }

  /**
   * Drops the sign, which the callers report in other ways: "-0.25" becomes 0.25.
   */
  protected sizeOf(raw: Dict, key: string) {
    return this.parseNumber(Precise.stringAbs(this.safeString(raw, key)));
  }

  private feeOf(raw: Dict, currency: Str): Fee | undefined {
    const cost = this.sizeOf(raw, 'fee');
    // Only a missing fee gives no fee at all; a cost of 0 is still reported with its currency.
    return cost === undefined ? undefined : { currency, cost };
  }
}
