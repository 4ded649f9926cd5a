/*
 * Reads the wallet's balances and its history of deposits and withdrawals. The balance covers the
 * whole wallet and needs its address, while the histories belong to one subaccount. Both histories
 * run through one private method, which picks the endpoint from a table by the name of the calling
 * method.
 */
import type { Currency, Dict, Int, Str, Transaction } from '../../base/records.ts';
import { DeriveOrderQueries } from './orderQueries.ts';

/**
 * Kept `as const` so that the values stay exact operation names; as plain strings they couldn't
 * index `this` with a known type.
 */
const histories = {
  fetchDeposits: 'privatePostGetDepositHistory',
  fetchWithdrawals: 'privatePostGetWithdrawalHistory',
} as const;

const transactionStatuses = { requested: 'pending', settled: 'ok', reverted: 'failed' };

/** What the wallet holds, and what has come and gone. */
export class DeriveFunds extends DeriveOrderQueries {
  /** Totals only, summed over all subaccounts of the wallet. */
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [wallet, query] = this.handleDeriveWalletAddress('fetchBalance', params);
    const response = await this.privatePostGetAllPortfolios({ wallet, ...query });
    return this.parseBalance(this.safeList(response, 'result', response));
  }

  override parseBalance(portfolios: Dict[]) {
    const balance = { info: portfolios };
    for (const portfolio of this.recordsOf(portfolios)) {
      // A portfolio belongs to one subaccount, so the same currency can turn up several times: 2
      // in one and 3 in another make a total of 5.
      for (const raw of this.safeRecords(portfolio, 'collaterals')) {
        const code = this.safeCurrencyCode(this.safeString(raw, 'currency'));
        // The amount is passed as text. No free or used part is given, so there is nothing here to
        // tell how much is tied up in orders.
        this.addBalanceEntry(balance, code, { total: this.safeString(raw, 'amount') });
      }
    }
    return this.safeBalance(balance);
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionHistory('fetchDeposits', code, since, limit, params);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionHistory('fetchWithdrawals', code, since, limit, params);
  }

  /**
   * The method name also serves to look up the subaccount, so it must be the public method's name
   * and not this one's.
   */
  private async fetchTransactionHistory(
    methodName: keyof typeof histories,
    code: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<Transaction[]> {
    await this.loadMarkets();
    const [subaccountId, query] = this.handleDeriveSubaccountId(methodName, params);
    // `since` is sent as the start, but `limit` is no part of the request and only goes to the
    // parser below. `query` comes last and can replace the start.
    const request = { subaccount_id: subaccountId, start_timestamp: since, ...query };
    const response = await this[histories[methodName]](request);
    const events = this.safeList(response.result, 'events');
    return this.parseTransactions(events, this.safeCurrency(code), since, limit, query);
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    // The text `0x0` gives no `txid`, so that callers don't take it for the hash of a real
    // transaction.
    const txid = this.safeString(raw, 'tx_hash');
    return this.withDatetimes({
      txid: txid === '0x0' ? undefined : txid,
      timestamp: this.safeInteger(raw, 'timestamp'),
      amount: this.safeNumber(raw, 'amount'),
      currency: this.safeString(raw, 'asset'),
      status: this.parseTransactionStatus(this.safeString(raw, 'tx_status')),
      info: raw,
    });
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }
}
