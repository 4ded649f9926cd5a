/*
 * Handles deposit addresses, deposits, withdrawals and transfers between accounts. Deposits and
 * withdrawals share one fetch method and one parser, which also reads the answer to a new
 * withdrawal. Transfers that touch the swap account go to the swap API and the others to the spot
 * API, yet one parser reads both answers and the swap account's transfer history. Markets are
 * loaded before a currency code is resolved, because the requests carry the exchange's own
 * currency id.
 */
import { ExchangeError, InvalidAddress } from '../../base/errors.ts';
import type { Currency, DepositAddress, Dict, Int, Str, Transaction, Transfer } from '../../base/records.ts';
import { DigifinexBalance } from './balance.ts';

/**
 * The keys are text because the state is read as a string before it is looked up; two of the
 * exchange's states count as pending.
 */
const transactionStatuses = { '1': 'pending', '2': 'pending', '3': 'ok', '4': 'failed' };

/** The `type` of a transfer that concerns the swap account. */
const swapTransfers = {
  '1': { fromAccount: 'spot', toAccount: 'swap' },
  '2': { fromAccount: 'swap', toAccount: 'spot' },
};

/** Money that comes, goes or changes accounts. */
export class DigifinexFunds extends DigifinexBalance {
  override async fetchDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [network, query] = this.handleNetworkCodeAndParams(params);
    const response = await this.privateSpotGetDepositAddress({ currency: currency.id, ...query });
    // Entries without an address are dropped first, so a currency whose address was not created
    // yet ends in the error below and not in a record with an empty address.
    const entries = this.listOf(response).filter((raw) => this.safeText(raw, 'address'));
    const addresses = this.parseDepositAddresses(entries, [currency.code], false);
    // The list is turned round so that the exchange's last entry stands first when one is picked;
    // toReversed makes a copy and leaves `addresses` as it was.
    if (addresses.length > 0) return this.pickDepositAddress(addresses.toReversed(), currency.code, network);
    throw new InvalidAddress(
      `${this.id} fetchDepositAddress() did not return an address for ${code} - create the deposit address in the user settings on the exchange website first.`,
    );
  }

  /**
   * The address is asserted to exist, which holds for fetchDepositAddress because it filters the
   * entries beforehand; another caller has to do the same.
   */
  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    const code = this.safeCurrencyCode(this.safeStringUpper(raw, 'currency'), currency);
    return {
      info: raw,
      currency: code,
      network: this.networkIdToCode(this.safeString(raw, 'chain'), code),
      address: this.safeText(raw, 'address')!,
      tag: this.safeText(raw, 'addressTag'),
    };
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionsByType('deposit', code, since, limit, params);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionsByType('withdrawal', code, since, limit, params);
  }

  async fetchTransactionsByType(type: string, code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // `since` is not part of the request: it is applied only to the parsed records, after `limit`
    // has gone out as `size`.
    const request = {
      currency: currency?.id,
      size: limit,
      direct: 'next',
      ...params,
    };
    const response =
      type === 'deposit'
        ? await this.privateSpotGetDepositHistory(request)
        : await this.privateSpotGetWithdrawHistory(request);
    // parseTransaction sets no `type`, so it is supplied here for the whole list.
    return this.parseTransactions(this.listOf(response), currency, since, limit, { type });
  }

  /** The parameter `network` is refused; the exchange's own parameters pass. */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const { currency, memo, query } = await this.prepareWithdrawal(code, address, tag, params, { tag: true });
    // The amount is sent after currencyToPrecision has fitted it to the currency, not as the
    // number the caller gave.
    const request = { address, amount: this.currencyToPrecision(code, amount), currency: currency.id, memo };
    const response = await this.privateSpotPostWithdrawNew({ ...request, ...query });
    // The answer is read like an entry of the history; parseTransaction looks for `withdraw_id`
    // when there is no `id`.
    return this.requireWithdrawalId(this.parseTransaction(response, currency));
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeStringUpper(raw, 'currency'), currency);
    const address = this.safeString(raw, 'address');
    const tag = this.safeString(raw, 'memo');
    // The comparison with undefined further down keeps a fee of zero as a cost of 0; only a
    // missing fee leaves the field undefined.
    const fee = this.safeNumber(raw, 'fee');
    // The exchange tells one address and one memo, so each fills both the plain field and the one
    // for the receiver. `finished_date` goes before `update_date` as the time of the last change.
    return this.withDatetimes({
      info: raw,
      id: this.safeString2(raw, 'id', 'withdraw_id'),
      txid: this.safeString2(raw, 'hash', 'hashId'),
      timestamp: this.parse8601(raw.created_date),
      updated: this.parse8601(this.safeString2(raw, 'finished_date', 'update_date')),
      network: this.safeString(raw, 'chain'),
      address,
      addressTo: address,
      tag,
      tagTo: tag,
      amount: this.safeNumber(raw, 'amount'),
      currency: code,
      status: this.parseTransactionStatus(this.safeString(raw, 'state')),
      fee: fee === undefined ? undefined : { currency: code, cost: fee },
    });
  }

  parseTransactionStatus(state: Str): Str {
    return this.translate(transactionStatuses, state);
  }

  /** Between "spot" and one of "margin", "swap" and "OTC", which is written in upper case. */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const currency = this.currency(code);
    // From here on `from` and `to` are the exchange's account numbers, while `fromAccount` and
    // `toAccount` stay the caller's names; the lines below use both.
    const [from, to] = [fromAccount, toAccount].map((name) =>
      this.translate(this.options.accountsByType, name),
    );
    const size = this.currencyToPrecision(code, amount);
    const concernsSwap = fromAccount === 'swap' || toAccount === 'swap';
    // A transfer with the swap account needs account "1" on the other side: spot to swap passes,
    // while margin to swap has it on neither side and is refused.
    if (concernsSwap && from !== '1' && to !== '1') {
      throw new ExchangeError(
        `${this.id} transfer() supports transferring between spot and swap, spot and margin, spot and OTC only`,
      );
    }
    // The swap API takes the direction as one number and no account names: spot to swap is 1, swap
    // to spot is 2. `swapTransfers` turns the same numbers back into accounts when a record is
    // read, so the two must agree.
    const response = concernsSwap
      ? await this.privateSwapPostAccountTransfer({
          type: toAccount === 'swap' ? 1 : 2,
          currency: currency.id,
          transfer_amount: size,
          ...params,
        })
      : await this.privateSpotPostTransfer({ currency_mark: currency.id, num: size, from, to, ...params });
    // Success has to be shown before parsing, so that an unconfirmed answer is not handed on as a
    // transfer.
    this.requireProof('transfer', this.isSuccess(response));
    return this.parseTransfer(response, currency);
  }

  /** Only those of the swap account. */
  override async fetchTransfers(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // `since` and `limit` go out with the request and are applied once more to the parsed records.
    const response = await this.privateSwapGetAccountTransferRecord({
      currency: currency?.id,
      start_timestamp: since,
      limit,
      ...params,
    });
    return this.parseTransfers(this.listOf(response), currency, since, limit);
  }

  /** Reads an entry of the history, or the whole answer to a transfer. */
  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    // The answer to a transfer may hold its details under `data`, while an entry of the history is
    // flat and serves as its own details. The id, time and code are read from the outer record in
    // both cases.
    const details = this.safeDict(raw, 'data', raw);
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'transfer_id'),
      timestamp: this.safeInteger(raw, 'timestamp'),
      currency: this.safeCurrencyCode(this.safeString(details, 'currency'), currency),
      amount: this.safeNumber2(details, 'amount', 'transfer_amount'),
      ...this.safeDict(swapTransfers, this.safeString(details, 'type', '')),
      status: this.parseTransferStatus(this.safeString(raw, 'code')),
    });
  }

  /**
   * Only "0" is translated; another code comes back unchanged, and a record without a code has an
   * undefined status.
   */
  parseTransferStatus(code: Str): Str {
    return code === '0' ? 'ok' : code;
  }
}
