/*
 * Reads deposit addresses, deposits, withdrawals and transfers from Deribit and sends withdrawals
 * and transfers, giving them back as unified records. The two address methods share one helper and
 * the three lists another; each public method hands its helper the endpoint to call. A currency
 * code turns into the exchange's id through the loaded markets, so both helpers and `transfer`
 * load these before they look the code up. Rows of a list and the answer to a sent request go
 * through the same parsers, which read their status from the two tables below.
 */
import type { Endpoint } from '../../base/endpoints.ts';
import { NotSupported } from '../../base/errors.ts';
import type { Currency, DepositAddress, Dict, Int, Str, Transaction, Transfer } from '../../base/records.ts';
import { DeribitBalance } from './balance.ts';

/**
 * `confirmed` is still pending here, but "ok" in the table of transfers, so the two tables cannot
 * be merged.
 */
const transactionStatuses = {
  completed: 'ok',
  unconfirmed: 'pending',
  confirmed: 'pending',
  rejected: 'failed',
  cancelled: 'canceled',
};

/**
 * A state that is not in this table becomes "failed" in `parseTransferStatus`, so a new state that
 * is not a refusal needs its own entry here.
 */
const transferStatuses = {
  prepared: 'pending',
  confirmed: 'ok',
  cancelled: 'canceled',
  waiting_for_admin: 'pending',
};

/**
 * The first entry is the default of `transfer`, so the order matters. The names are kept as
 * literal types because `transfer` calls the chosen one as `this[method]`.
 */
const transferMethods = ['privateGetSubmitTransferToSubaccount', 'privateGetSubmitTransferToUser'] as const;

/** Money that comes, goes or changes accounts. */
export class DeribitFunds extends DeribitBalance {
  override async createDepositAddress(code: string, params: Dict = {}) {
    return this.askForAddress('createDepositAddress', this.privateGetCreateDepositAddress, code, params);
  }

  override async fetchDepositAddress(code: string, params: Dict = {}) {
    return this.askForAddress('fetchDepositAddress', this.privateGetGetCurrentDepositAddress, code, params);
  }

  private async askForAddress(
    operation: string,
    endpoint: Endpoint,
    code: string,
    params: Dict,
  ): Promise<DepositAddress> {
    await this.loadMarkets();
    const currency = this.currency(code);
    const query = this.withoutNetwork(operation, currency, params);
    // The endpoint arrives as a bare function, so it needs `call` to get its instance back. The
    // query is spread last: a `currency` in the caller's parameters would win.
    const response = await endpoint.call(this, { currency: currency.id, ...query });
    const address = this.checkAddress(this.safeString(this.resultOf(response), 'address'));
    return { info: response, currency: code, network: undefined, address, tag: undefined };
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [list, currency] = await this.listFunds(
      'fetchDeposits',
      this.privateGetGetDeposits,
      code,
      limit,
      params,
    );
    // `since` is not part of the request: it is applied here, to rows that have already arrived.
    // `limit` is used twice, as the `count` of the request and again here.
    return this.parseTransactions(list, currency, since, limit, params);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [list, currency] = await this.listFunds(
      'fetchWithdrawals',
      this.privateGetGetWithdrawals,
      code,
      limit,
      params,
    );
    return this.parseTransactions(list, currency, since, limit, params);
  }

  override async fetchTransfers(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [list, currency] = await this.listFunds(
      'fetchTransfers',
      this.privateGetGetTransfers,
      code,
      limit,
      params,
    );
    return this.parseTransfers(list, currency, since, limit, params);
  }

  /**
   * Gives back the currency along with the rows, so that the callers can hand it to the parsers
   * without looking it up again.
   */
  private async listFunds(
    operation: string,
    endpoint: Endpoint,
    code: Str,
    limit: Int,
    params: Dict,
  ): Promise<[Dict[], Currency]> {
    // The request names exactly one currency, so unlike `since` and `limit` the code cannot be
    // left out, although its type allows it.
    this.checkRequiredArgument(operation, code, 'currency code');
    await this.loadMarkets();
    const currency = this.currency(code);
    const response = await endpoint.call(this, { currency: currency.id, count: limit, ...params });
    return [this.safeRecords(this.resultOf(response), 'data'), currency];
  }

  /** With the credential `twofa`, the one-time code is sent along. */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const { currency, query } = await this.prepareWithdrawal(code, address, tag, params);
    // A one-time code is valid for a short time, so it is made just before the request and after
    // the preparation. Without the credential `tfa` is undefined. The query is spread over this
    // request, so a `tfa` given by the caller wins.
    const request = { currency: currency.id, address, amount, tfa: this.twofa ? this.oath() : undefined };
    const response = await this.privateGetWithdraw({ ...request, ...query });
    return this.requireWithdrawalId(this.parseTransaction(this.recordOf(response.result), currency));
  }

  /**
   * Serves both lists and the answer to `withdraw`. The test on the fee is against undefined, not
   * against zero: a row with fee 0 is still a withdrawal, with a fee of cost 0, and a row without
   * the field is a deposit.
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency'), currency);
    const address = this.safeString(raw, 'address');
    // Only its fee tells a withdrawal from a deposit.
    const fee = this.safeNumber(raw, 'fee');
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'id'),
      txid: this.safeString(raw, 'transaction_id'),
      timestamp: this.safeInteger2(raw, 'created_timestamp', 'received_timestamp'),
      updated: this.safeInteger(raw, 'updated_timestamp'),
      address,
      addressTo: address,
      type: fee === undefined ? 'deposit' : 'withdrawal',
      amount: this.safeNumber(raw, 'amount'),
      currency: code,
      status: this.parseTransactionStatus(this.safeString(raw, 'state')),
      fee: fee === undefined ? undefined : { cost: fee, currency: code },
    });
  }

  parseTransactionStatus(state: Str): Str {
    return this.translate(transactionStatuses, state);
  }

  /**
   * From the account of the API key, "main", or from the sub-account whose id is `fromAccount`. `toAccount` is the id of
   * a sub-account or, with the parameter `method` "privateGetSubmitTransferToUser", the address of another user, who is
   * always paid from "main".
   */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const choice = { otherwise: transferMethods[0] };
    const [method, query] = this.handleMethodAndParams(params, 'transfer', transferMethods, choice);
    const request = { amount, currency: currency.id, destination: toAccount, ...query };
    // An empty or missing `fromAccount` counts as "main". With the method that pays a user,
    // `fromAccount` is not looked at, so the check below does not apply to it.
    const isFromMain =
      ['', 'main'].includes(fromAccount ?? '') || method === 'privateGetSubmitTransferToUser';
    // Runs before anything is sent, so a refused name moves no money. With the default method, "7"
    // passes and becomes the `source`, while "spot" throws.
    if (!isFromMain && !/^\d+$/.test(fromAccount)) {
      throw new NotSupported(
        `${this.id} transfer() takes "main" or the id of a sub-account, not ${fromAccount}`,
      );
    }
    // From a sub-account the chosen `method` plays no part: there is one endpoint for it, and it
    // needs a `source` besides the request.
    const response = isFromMain
      ? await this[method](request)
      : await this.privateGetSubmitTransferBetweenSubaccounts({ source: fromAccount, ...request });
    return this.requireTransferId(this.parseTransfer(this.recordOf(response.result), currency));
  }

  /**
   * `other_side` is the counterpart, and the own account is not filled in. For a "payment" the
   * counterpart received the money and becomes `toAccount`; for any other direction it becomes
   * `fromAccount`.
   */
  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    const otherSide = this.safeString(raw, 'other_side');
    const isPayment = this.safeString(raw, 'direction') === 'payment';
    const created = this.safeInteger(raw, 'created_timestamp');
    // Present-day times have 13 digits in milliseconds and 10 in seconds: 1700000000 is taken for
    // seconds and goes through `safeTimestamp`, while 1700000000000 is used as it is. A missing
    // time also takes the first way, as the text "undefined" has 9 characters.
    const isInSeconds = String(created).length < 13;
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'id'),
      status: this.parseTransferStatus(this.safeString(raw, 'state')),
      amount: this.safeNumber(raw, 'amount'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'currency'), currency),
      fromAccount: isPayment ? undefined : otherSide,
      toAccount: isPayment ? otherSide : undefined,
      timestamp: isInSeconds ? this.safeTimestamp(raw, 'created_timestamp') : created,
    });
  }

  /** Any other state is the reason of a refusal, such as "insufficient_funds". */
  parseTransferStatus(state: Str): Str {
    // A missing or empty state is given back as it is, so that "failed" is said just of rows that
    // do name a state.
    return state && this.safeString(transferStatuses, state, 'failed');
  }
}
