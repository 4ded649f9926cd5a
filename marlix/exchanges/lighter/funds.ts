/*
 * Moves money by signed transactions and reads back what has moved. Transfers and withdrawals
 * first turn the amount into whole units, then hand their fields to `transact` with a callback
 * that signs them, and have the answer's acceptance checked before it is parsed. The histories get
 * their account index from `authorized` and either follow cursors over many pages or read a single
 * one. Transfers, deposits and withdrawals share the fields built by `movementOf`.
 */
import { ArgumentsRequired, BadRequest, ExchangeError } from '../../base/errors.ts';
import type { Currency, Dict, Int, Str, Transaction, Transfer } from '../../base/records.ts';
import { LighterBalance } from './balance.ts';

const EMPTY_MEMO = '0x000000000000000000000000000000';

/** The currencies that can move, with the decimals in which transactions count them. */
const unitDecimals = { USDC: 6, ETH: 8 };
/**
 * "perp" and "swap" are two names of the same route.
 */
const routes = { perp: 0, swap: 0, spot: 1 };
/**
 * A refunded movement counts as failed, and a claimable one is still pending because the money has
 * not arrived yet.
 */
const statuses = {
  failed: 'failed',
  refunded: 'failed',
  pending: 'pending',
  claimable: 'pending',
  completed: 'ok',
};

/** Transfers, withdrawals and their histories. */
export class LighterFunds extends LighterBalance {
  /** Between "swap" (or "perp") and "spot". The parameter `toAccountIndex` names another account as the receiver. */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const currency = this.currency(code);
    // The memo is taken out of the query because it goes into the signed fields in its own form,
    // with a default.
    const [receiver, { memo, ...query }] = this.handleOptionAndParams2(
      params,
      'transfer',
      'toAccountIndex',
      'to_account_index',
    );
    // The receiver is compared with undefined, so account 0 can be named. The currency's id and
    // the receiver must be whole numbers, or `wholeNumber` raises before anything is signed.
    const fields = {
      to_account_index: receiver === undefined ? undefined : this.wholeNumber(receiver),
      amount: this.unitsOf('transfer', currency.code, amount),
      asset_index: this.wholeNumber(currency.id),
      from_route_type: this.routeOf(fromAccount),
      to_route_type: this.routeOf(toAccount),
      usdc_fee: 0,
      memo: this.numberToString(memo) ?? EMPTY_MEMO,
    };
    // Without a receiver the money stays in the sending account and only changes its route. The
    // sender's index is first at hand in the finished request, so the gap is filled inside the
    // callback.
    const response = await this.transact('transfer', fields, query, (signer, request) =>
      this.lighterSignTransfer(signer, {
        ...request,
        to_account_index: request.to_account_index ?? request.account_index,
      }),
    );
    // `checkResponse` lets an answer without any code pass, but `isAccepted` is false for it, so
    // such an answer does not count as proof of the transfer.
    this.requireProof('transfer', this.isAccepted(response));
    return this.parseTransfer(response, currency);
  }

  private routeOf(account: Str): number {
    const route = this.safeInteger(routes, account ?? '');
    // Route 0 is a valid result, hence the comparison with undefined. A missing account finds no
    // route and raises like an unknown one.
    if (route !== undefined) return route;
    throw new BadRequest(`${this.id} transfer() supports the accounts swap, perp and spot only`);
  }

  /** The money always goes to the account's own wallet: name that one, or none. */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    // The address is not among the signed fields. Without this check a foreign address would be
    // ignored silently and the money would go to the own wallet.
    if (address) this.checkOwnAddress(address, this.ownAddress());
    const { currency, query } = await this.prepareWithdrawal(code, address, tag, params, { address: false });
    // `routeType` is a number here, not a name such as "spot", and is 0 when the caller gives
    // none.
    const { routeType, ...rest } = query;
    const fields = {
      amount: this.unitsOf('withdraw', currency.code, amount),
      asset_index: this.wholeNumber(currency.id),
      route_type: this.wholeNumber(routeType ?? 0),
    };
    const response = await this.transact('withdraw', fields, rest, (signer, request) =>
      this.lighterSignWithdraw(signer, request),
    );
    this.requireProof('withdraw', this.isAccepted(response));
    // `parseTransaction` calls a record without a type a deposit, so the type is set after the
    // spread to replace that.
    return { ...this.parseTransaction(response, currency), type: 'withdrawal' };
  }

  /**
   * Rounds the amount to the currency's precision, then counts it in the smallest unit of
   * `unitDecimals`: 1.5 USDC becomes 1500000 and 0.25 ETH becomes 25000000. A currency without an
   * entry there raises, as its unit is not known.
   */
  protected unitsOf(methodName: string, code: string, amount: number): number {
    const decimals = this.safeInteger(unitDecimals, code);
    if (decimals !== undefined) return this.inUnits(this.currencyToPrecision(code, amount), decimals);
    throw new ExchangeError(`${this.id} ${methodName}() only supports USDC and ETH transfers`);
  }

  override async fetchTransfers(
    code?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Transfer[]> {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    if (this.wantsPages('fetchTransfers', params)) {
      // Pages mix all currencies: cut to one of them, a page could pass for the end.
      const transfers = await this.fetchPagesByCursor('fetchTransfers', undefined, since, undefined, params);
      // The currency and the limit held back from the paging are applied here, to the joined list.
      // Without a code there is no currency to filter by.
      return this.filterByCurrencySinceLimit(
        transfers,
        currency?.code,
        since,
        this.limitOfCaller(params, limit),
      );
    }
    // Neither currency, `since` nor limit is sent; they cut the one page that comes back. The
    // result can thus be shorter than the limit while further pages hold more matches.
    const response = await this.privateGetTransferHistory(await this.authorized('fetchTransfers', params));
    return this.parseTransfers(this.listOf(response, 'transfers'), currency, since, limit);
  }

  /**
   * Sender and receiver stand in the nested records `from` and `to`, unlike the other fields.
   */
  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    return this.withDatetimes({
      ...this.movementOf(raw, currency),
      fromAccount: this.safeString(raw.from, 'from_account_index'),
      toAccount: this.safeString(raw.to, 'to_account_index'),
    });
  }

  /** Requires the wallet's address as the parameter or option `address`. */
  override async fetchDeposits(
    code?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Transaction[]> {
    const [address, terms] = this.handleOptionAndParams2(params, 'fetchDeposits', 'address', 'l1_address');
    if (address === undefined)
      throw new ArgumentsRequired(`${this.id} fetchDeposits() requires an address parameter`);
    await this.loadMarkets();
    // The pages get `params` and not `terms`, because the method named here asks for the address
    // again on its next call.
    if (this.wantsPages('fetchDeposits', params))
      return this.fetchPagesByCursor('fetchDeposits', code, since, limit, params);
    const currency = this.currencyOrNull(code);
    const { account_index, ...query } = await this.authorized('fetchDeposits', terms);
    // The coin is named by the currency's id, not its code, and stays undefined when no code is
    // given.
    const request = { account_index, l1_address: address, coin: currency?.id };
    const response = await this.privateGetDepositHistory({ ...request, ...query });
    return this.parseTransactions(this.listOf(response, 'deposits'), currency, since, limit);
  }

  override async fetchWithdrawals(
    code?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Transaction[]> {
    await this.loadMarkets();
    if (this.wantsPages('fetchWithdrawals', params))
      return this.fetchPagesByCursor('fetchWithdrawals', code, since, limit, params);
    const currency = this.currencyOrNull(code);
    const { account_index, ...query } = await this.authorized('fetchWithdrawals', params);
    // The caller's own parameters come last, so a `coin` among them wins over the one derived from
    // the code.
    const response = await this.privateGetWithdrawHistory({ account_index, coin: currency?.id, ...query });
    return this.parseTransactions(this.listOf(response, 'withdraws'), currency, since, limit);
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(statuses, status);
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    return this.withDatetimes({
      ...this.movementOf(raw, currency),
      // Only withdrawals come in several types.
      type: this.valueIsDefined(raw.type) ? 'withdrawal' : 'deposit',
      txid: this.safeString(raw, 'l1_tx_hash'),
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
    });
  }

  /**
   * The asset is told by its number, so its code has to be looked up; the currency the caller
   * asked for is passed along for that.
   */
  private movementOf(raw: Dict, currency?: Currency) {
    return {
      info: raw,
      id: this.safeString(raw, 'id'),
      timestamp: this.safeInteger(raw, 'timestamp'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'asset_id'), currency),
      amount: this.safeNumber(raw, 'amount'),
    };
  }
}
