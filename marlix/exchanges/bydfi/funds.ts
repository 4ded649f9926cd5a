/*
 * Reads balances, moves money between accounts and lists transfers, deposits and withdrawals. The
 * listing methods insist on a currency code, then either hand over to `fetchBackward` for several
 * pages or make one request and parse its records. Deposits and withdrawals share one helper and
 * one parser, while transfers have their own, which also reads the answer to a new transfer.
 * Account names are translated to the exchange's through `accountsByType` in the options, and back
 * through `accountsById`.
 */
import type { Balance, Currency, Dict, Int, Str, Transaction, Transfer } from '../../base/records.ts';
import { BydfiPositions } from './positions.ts';

/**
 * The page size handed to `fetchBackward`; it equals the `most` of these methods in `listRules`.
 */
const PAGE_SIZE = 50;

/**
 * Keys are upper case because `parseTransfer` raises the text before the lookup.
 */
const transferStatuses = { SUCCESS: 'ok', WAIT: 'pending', FAILED: 'failed' };
/**
 * Lower case here, as `parseTransaction` lowers the status first. The two tables cannot be swapped
 * or merged without changing that.
 */
const transactionStatuses = { success: 'ok', wait: 'pending', failed: 'failed' };

/** Balances, and money that comes, goes or changes accounts. */
export class BydfiFunds extends BydfiPositions {
  /** The parameter `type` ("spot", "swap", "inverse", "funding") chooses an account, the setting `wallet` a futures wallet. */
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [type, rest] = this.handleMarketTypeAndParams('fetchBalance', undefined, params);
    // No usual value is passed, unlike in `withSettings`, so the wallet stays empty unless a
    // parameter or an option names one.
    const [wallet, query] = this.handleOptionAndParams(rest, 'fetchBalance', 'wallet');
    const walletType = this.translate(this.options.accountsByType, type);
    // A wallet takes precedence: once it is set, `walletType` is not sent and the parameter `type`
    // has no effect on the request.
    const response = wallet
      ? await this.privateGetV1FapiAccountBalance({ wallet, ...query })
      : await this.privateGetV1AccountAssets({ walletType, ...query });
    // Where the answer is a page and no JSON, the base refuses it.
    return this.parseBalance(typeof response === 'string' ? response : this.safeList(response, 'data', []));
  }

  /**
   * Serves both answers of `fetchBalance`, whose records name the amounts differently, hence two
   * keys for each. The timestamp is the local clock, and no used amount is read from the records.
   */
  override parseBalance(entries: unknown): Balance {
    const balance = { info: entries, timestamp: this.milliseconds() };
    for (const raw of this.recordsOf(entries)) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'asset')), {
        free: this.safeString2(raw, 'available', 'availableBalance'),
        total: this.safeString2(raw, 'total', 'balance'),
      });
    }
    return this.safeBalance(balance);
  }

  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    // Markets are loaded first because `currency` and `currencyToPrecision` look the code up in
    // what that call brings.
    await this.loadMarkets();
    const currency = this.currency(code);
    const response = await this.privatePostV1AccountTransfer({
      asset: currency.id,
      amount: this.currencyToPrecision(code, amount),
      fromType: this.translate(this.options.accountsByType, fromAccount),
      toType: this.translate(this.options.accountsByType, toAccount),
      ...params,
    });
    // Has to come before parsing: the next step completes the result from the request, so a
    // refused transfer would otherwise look like one that took place.
    this.requireProof('transfer', this.isSuccess(response));
    const asked = { timestamp: this.milliseconds(), currency: currency.code, amount, fromAccount, toAccount };
    return this.fillFromRequest('transfer', this.parseTransfer(response, currency), asked);
  }

  override async fetchTransfers(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    this.checkRequiredArgument('fetchTransfers', code, 'code');
    await this.loadMarkets();
    const currency = this.currency(code);
    if (params.paginate) return this.fetchBackward('fetchTransfers', code, since, limit, params, PAGE_SIZE);
    const [until, query] = this.handleOptionAndParams2(params, 'fetchTransfers', 'until', 'endTime');
    // Open ends are filled with 1 and the present, so without `since` the range reaches back over
    // the whole history instead of a week as for deposits.
    const response = await this.privateGetV1AccountTransferRecords({
      asset: currency.id,
      startTime: since ?? 1,
      endTime: until ?? this.milliseconds(),
      rows: limit,
      ...query,
    });
    return this.parseTransfers(response.data, currency, since, limit);
  }

  paraseTransferStatus(status: Str): Str {
    return this.translate(transferStatuses, status);
  }

  /** Reads a record of the history, or the whole answer to a transfer. */
  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    // Ids are raised to upper case before the lookup, so the keys of `accountsById` have to be
    // upper case too.
    const accountOf = (key: string) =>
      this.translate(this.options.accountsById, this.safeStringUpper(raw, key));
    // For the status, `message` is read before `status`, since the answer to a transfer is parsed
    // here as well: a message "success" becomes SUCCESS and then "ok".
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'txId'),
      timestamp: this.safeInteger(raw, 'timestamp'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'asset'), currency),
      amount: this.safeNumber(raw, 'amount'),
      fromAccount: accountOf('sourceWallet'),
      toAccount: accountOf('targetWallet'),
      status: this.paraseTransferStatus(this.safeStringUpper2(raw, 'message', 'status')),
    });
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionsHelper('deposit', code, since, limit, params);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionsHelper('withdrawal', code, since, limit, params);
  }

  /**
   * The type selects the method name, the endpoint and the label of the results. The name matters
   * for paging, where `fetchBackward` is told by it which method to page.
   */
  async fetchTransactionsHelper(
    type: 'deposit' | 'withdrawal',
    code?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Transaction[]> {
    const methodName = type === 'deposit' ? 'fetchDeposits' : 'fetchWithdrawals';
    this.checkRequiredArgument(methodName, code, 'code');
    await this.loadMarkets();
    const currency = this.currency(code);
    if (params.paginate) return this.fetchBackward(methodName, code, since, limit, params, PAGE_SIZE);
    // With neither `since` nor `until`, this asks for the last seven days only; older records need
    // a `since` or paging.
    const request = {
      asset: currency.id,
      limit,
      ...this.handleSinceAndUntil('fetchTransfers', since, params),
    };
    const endpoint =
      type === 'deposit' ? 'privateGetV1SpotDepositRecords' : 'privateGetV1SpotWithdrawRecords';
    const response = await this[endpoint](request);
    // The start that was filled in for the request stays inside `request`; the filter below gets
    // what `startOfCaller` makes of the caller's own arguments.
    const start = this.startOfCaller(params, since);
    // `parseTransaction` sets no type, so it is supplied here.
    return this.parseTransactions(response.data, currency, start, limit, { type });
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString(raw, 'asset'), currency);
    // Compared with undefined further down, so a fee of 0 is kept as a cost of 0. Its currency is
    // left open.
    const fee = this.safeNumber(raw, 'fee');
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'orderId'),
      txid: this.safeString(raw, 'txId'),
      timestamp: this.safeInteger(raw, 'createTime'),
      updated: this.safeInteger(raw, 'finishTime'),
      currency: code,
      network: this.networkIdToCode(this.safeString(raw, 'network'), code),
      address: this.safeString(raw, 'address'),
      tag: this.safeString(raw, 'addressTag'),
      amount: this.safeNumber(raw, 'amount'),
      status: this.parseTransactionStatus(this.safeStringLower(raw, 'status')),
      fee: fee === undefined ? undefined : { cost: fee, currency: undefined },
      internal: false,
    });
  }
}
