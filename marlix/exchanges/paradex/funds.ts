/*
 * Reads the balance and the account's history of deposits, withdrawals and other transfers. The
 * three history methods share `fetchRawTransfers`, which logs in, loads the markets and returns
 * raw records of mixed kinds, from one request or from several pages. Each method then filters by
 * kind if it needs to, parses, and applies currency, start and limit last.
 */
import type { Balance, Currency, Dict, Int, Str, Transaction, Transfer } from '../../base/records.ts';
import { PAGE_SIZE } from './core.ts';
import { ParadexOrderQueries } from './orderQueries.ts';

/**
 * Only COMPLETED counts as done; AVAILABLE is still pending.
 */
const statuses = { PENDING: 'pending', AVAILABLE: 'pending', COMPLETED: 'ok', FAILED: 'failed' };
/**
 * Keyed by the record's `kind`. A kind that is not listed gets no accounts in `parseTransfer`.
 */
const routes = {
  DEPOSIT: { fromAccount: 'external', toAccount: 'account' },
  WITHDRAWAL: { fromAccount: 'account', toAccount: 'external' },
};

/** The balance, and the one history of all that came and went. */
export class ParadexFunds extends ParadexOrderQueries {
  override async fetchBalance(params: Dict = {}) {
    await this.logInAndLoadMarkets();
    return this.parseBalance(this.resultsOf(await this.privateGetBalance()));
  }

  override parseBalance(results: Dict[]): Balance {
    const balance = { info: results };
    for (const raw of this.recordsOf(results)) {
      const code = this.safeCurrencyCode(this.safeString(raw, 'token'));
      // Only the total is known from the answer. It stays a string, so no digits are lost before
      // `safeBalance`.
      this.addBalanceEntry(balance, code, { total: this.safeString(raw, 'size') });
    }
    return this.safeBalance(balance);
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // A single request counts `limit` over all kinds: of 10 records with 4 deposits, 4 remain
    // after the filter.
    const transfers = await this.fetchRawTransfers('fetchDeposits', since, limit, params);
    return this.parseTransactions(
      this.filterBy(transfers, 'kind', 'DEPOSIT'),
      this.namedCurrency(code),
      since,
      this.limitOfCaller(params, limit),
    );
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const transfers = await this.fetchRawTransfers('fetchWithdrawals', since, limit, params);
    return this.parseTransactions(
      this.filterBy(transfers, 'kind', 'WITHDRAWAL'),
      this.namedCurrency(code),
      since,
      this.limitOfCaller(params, limit),
    );
  }

  override async fetchTransfers(
    code?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Transfer[]> {
    const transfers = await this.fetchRawTransfers('fetchTransfers', since, limit, params);
    const wanted = this.limitOfCaller(params, limit);
    return this.parseTransfers(transfers, this.namedCurrency(code), since, wanted);
  }

  /** The exchange lists no currencies, and USDC is neither base nor quote of a market. */
  private namedCurrency(code: Str): Currency | undefined {
    // Without a code the parsers get no currency, and each record is named by its own token.
    return code ? (this.currencies[code] ?? this.safeCurrency(code)) : undefined;
  }

  /** Pages mix all kinds and currencies: cut to one of them, a page could pass for the end. */
  private async fetchRawTransfers(method: string, since: Int, limit: Int, params: Dict): Promise<Dict[]> {
    await this.logInAndLoadMarkets();
    if (!this.wantsPages(method, params)) {
      return this.resultsOf(
        await this.privateGetTransfers(this.historyRequest(undefined, since, limit, params)),
      );
    }
    // The paging settings are looked up under the name of the calling method, although the pages
    // themselves are read through `fetchTransfers`.
    const { calls, retries, pageSize, query } = this.pagingOf(method, params, PAGE_SIZE);
    const paging = { paginationCalls: calls, maxRetries: retries, maxEntriesPerRequest: pageSize };
    // Neither currency nor limit is passed on, so that pages arrive uncut; the calling method
    // applies both to the joined list.
    const transfers = await this.fetchPagesByCursor('fetchTransfers', undefined, since, undefined, {
      ...query,
      ...paging,
    });
    // Pages come back parsed as transfers. The callers filter on `kind` and parse in their own
    // way, so they need the raw records again.
    return transfers.map(({ info }) => info);
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(statuses, status);
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    // Anything but a deposit is taken for a withdrawal, so records must be filtered by kind before
    // they come here.
    const isDeposit = raw.kind === 'DEPOSIT';
    // The address is where the money arrives: the own account for a deposit, the external one for
    // a withdrawal.
    const address = this.safeString(raw, isDeposit ? 'account' : 'external_account');
    return this.withDatetimes({
      ...this.movementOf(raw, currency),
      txid: this.safeString(raw, 'txn_hash'),
      address,
      addressTo: address,
      type: isDeposit ? 'deposit' : 'withdrawal',
      updated: this.safeInteger(raw, 'last_updated_at'),
    });
  }

  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    const route = this.safeDict(routes, this.safeString(raw, 'kind', ''));
    return this.withDatetimes({ ...this.movementOf(raw, currency), ...route });
  }

  /**
   * The fields that transactions and transfers have in common; both parsers add theirs to these.
   */
  private movementOf(raw: Dict, currency?: Currency) {
    return {
      info: raw,
      id: this.safeString(raw, 'id'),
      timestamp: this.safeInteger(raw, 'created_at'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'token'), currency),
      amount: this.safeNumber(raw, 'amount'),
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
    };
  }
}
