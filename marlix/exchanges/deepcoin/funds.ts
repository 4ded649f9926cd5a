/*
 * Reads balances, ledger entries, deposits, withdrawals and deposit addresses, and moves money
 * between the user's accounts. Markets are loaded before a currency is looked up, then one request
 * goes out and the raw records pass through the parse methods, which send nothing themselves.
 * Deposits and withdrawals share one private path that a small table steers. Amounts in the ledger
 * and the balance stay strings, so that no digits are lost on the way. Transfers are the one
 * operation here that changes something on the exchange, and they need a success code in the
 * answer.
 */
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Currency,
  DepositAddress,
  Dict,
  Int,
  LedgerEntry,
  Str,
  Strings,
  Transaction,
  Transfer,
} from '../../base/records.ts';
import { DeepcoinOrderQueries } from './orderQueries.ts';

/**
 * Several raw codes fold into one type, "1" and "2" both giving "trade", so the table only serves
 * for reading and cannot be turned round to build a request.
 */
const ledgerTypes = { '1': 'trade', '2': 'trade', '3': 'transfer', '4': 'transfer', '5': 'fee' };
/**
 * Both stages before the end count as pending; only "succeed" gives "ok".
 */
const transactionStatuses = { auditing: 'pending', confirming: 'pending', succeed: 'ok', rejected: 'failed' };

/**
 * The keys are the names of the public methods, because the same string also tells the paging
 * helpers which method to call again. `as const` keeps the endpoint names as literal types, which
 * lets `this[endpoint]` be type-checked.
 */
const histories = {
  fetchDeposits: { type: 'deposit', endpoint: 'privateGetDeepcoinAssetDepositList' },
  fetchWithdrawals: { type: 'withdrawal', endpoint: 'privateGetDeepcoinAssetWithdrawList' },
} as const;

/** The balance, and money that comes, goes or changes accounts. */
export class DeepcoinFunds extends DeepcoinOrderQueries {
  /**
   * No fallback for the account type is given here, unlike in `fetchLedger`, which passes "spot".
   * What remains of `params` is spread last and so wins over `instType`.
   */
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [instType, query] = this.instrumentTypeAndParams('fetchBalance', undefined, params);
    return this.parseBalance(await this.privateGetDeepcoinAccountBalances({ instType, ...query }));
  }

  /**
   * Works on the whole response rather than on its data, so that `info` keeps the full answer.
   * Each record adds one currency to the same `balance` object, which `safeBalance` then
   * completes.
   */
  override parseBalance(response: Dict) {
    const balance = { info: response };
    for (const raw of this.safeRecords(response, 'data')) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'ccy')), {
        total: this.safeString(raw, 'bal'),
        used: this.safeString(raw, 'frozenBal'),
        free: this.safeString(raw, 'availBal'),
      });
    }
    return this.safeBalance(balance);
  }

  /**
   * `since` is not part of the request: it goes to `parseLedger` alone and is applied to the
   * records that came back. The exchange is told only of the currency, the limit and an end time.
   */
  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const [instType, others] = this.instrumentTypeAndParams('fetchLedger', undefined, params, 'spot');
    const terms = { instType, ccy: currency?.id, limit };
    // The end time is sent as `before`. The same helper serves `fetchTransactionHistory` and
    // `fetchMyTrades`, where the field has other names.
    const [request, query] = this.handleUntilOption('before', terms, others);
    const response = await this.privateGetDeepcoinAccountBills({ ...request, ...query });
    return this.parseLedger(this.safeRecords(response, 'data'), currency, since, limit);
  }

  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    // The sign of the change carries the direction, and the amount is given without it: "-2.5"
    // becomes direction "out" with amount "2.5", and "2.5" becomes "in" with the same amount. A
    // change of "0" counts as "in".
    const change = this.safeString(raw, 'balChg');
    const entry = {
      info: raw,
      id: this.safeString(raw, 'billId'),
      timestamp: this.safeInteger(raw, 'ts'),
      direction: Precise.stringLt(change, '0') ? 'out' : 'in',
      type: this.parseLedgerEntryType(this.safeString(raw, 'type')),
      amount: Precise.stringAbs(change),
      after: this.safeString(raw, 'bal'),
    };
    return this.safeLedgerEntry(entry, this.safeCurrency(this.safeString(raw, 'ccy'), currency));
  }

  parseLedgerEntryType(type: Str): Str {
    return this.translate(ledgerTypes, type);
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionHistory('fetchDeposits', code, since, limit, params);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionHistory('fetchWithdrawals', code, since, limit, params);
  }

  /**
   * Common path of `fetchDeposits` and `fetchWithdrawals`. The operation name selects the row of
   * `histories`, and with it the endpoint and the type given to the results.
   */
  private async fetchTransactionHistory(
    operation: keyof typeof histories,
    code: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<Transaction[]> {
    await this.loadMarkets();
    // Must come before the request is built, since a paged call is handed over whole, with the
    // caller's own `params`, and collects its results through the public method.
    if (this.wantsPages(operation, params)) {
      return this.fetchPaginatedCallIncremental(operation, code, since, limit, params);
    }
    const { type, endpoint } = histories[operation];
    const currency = this.currencyOrNull(code);
    const terms = { coin: currency?.id, startTime: since, size: limit };
    const [request, query] = this.handleUntilOption('endTime', terms, params);
    const response = await this[endpoint]({ ...request, ...query });
    // The list lies one level deeper than in the ledger, at `data.data`. The raw records are not
    // asked whether they are deposits or withdrawals, so the type is added from the table.
    return this.parseTransactions(this.safeRecords(response.data, 'data'), currency, since, limit, { type });
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString(raw, 'coin'), currency);
    // `createTime` is in seconds, unlike the millisecond `ts` of the ledger, so 1700000000 becomes
    // 1700000000000. The fee is left undefined instead of zero, because nothing here reads a fee
    // from the record.
    return this.withDatetimes({
      info: raw,
      txid: this.safeString(raw, 'txHash'),
      timestamp: this.safeTimestamp(raw, 'createTime'),
      currency: code,
      amount: this.safeNumber(raw, 'amount'),
      network: this.networkIdToCode(this.safeString(raw, 'chainName'), code),
      address: this.safeString(raw, 'address'),
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      fee: { currency: undefined, cost: undefined },
    });
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  /** Of one currency: a list with the address of each network, or of that in the parameter `network`. */
  override async fetchDepositAddresses(codes?: Strings, params: Dict = {}): Promise<DepositAddress[]> {
    // No list at all is a missing argument, while an empty list or one with two codes is
    // unsupported. The test runs before the markets are loaded, so a wrong call costs no request.
    if (codes?.length !== 1) {
      const Refusal = codes ? NotSupported : ArgumentsRequired;
      throw new Refusal(`${this.id} fetchDepositAddresses requires a list with one currency code`);
    }
    await this.loadMarkets();
    const { id, code } = this.currency(codes[0]!);
    // The network is taken out of the parameters because it is not sent: the exchange lists all
    // chains of the currency, and the choice is made on the parsed result below.
    const [network, query] = this.handleNetworkCodeAndParams(params);
    const response = await this.privateGetDeepcoinAssetRechargeChainList({
      currency_id: id,
      lang: 'en',
      ...query,
    });
    // Chains without an address are dropped before parsing, so that `checkAddress` never meets an
    // empty one and a single unused chain does not spoil the whole list.
    const chains = this.safeRecords(response.data, 'list').filter((raw) => this.safeText(raw, 'address'));
    // The currency code is merged into each result here, since `parseDepositAddress` reads none
    // from the raw record and is given no currency by this call.
    const addresses = this.parseDepositAddresses(chains, undefined, false, { currency: code });
    return network === undefined
      ? addresses
      : [this.pickDepositAddress(addresses.toReversed(), code, network)];
  }

  /**
   * Prefers the currency's default network and leaves the choice to `pickDepositAddress` if no
   * address is on it. Where two addresses are on that network, `findLast` takes the later one. A
   * `network` parameter has already narrowed the list to one entry.
   */
  override async fetchDepositAddress(code: string, params: Dict = {}) {
    const addresses = await this.fetchDepositAddresses([code], params);
    const usual = this.defaultNetworkCode(code);
    const onUsual = addresses.findLast(({ network }) => this.isSameNetwork(network, usual, code));
    return onUsual ?? this.pickDepositAddress(addresses, code);
  }

  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    return {
      info: raw,
      currency: this.safeCurrencyCode(undefined, currency),
      network: this.networkIdToCode(this.safeString(raw, 'chain')),
      address: this.checkAddress(this.safeString(raw, 'address')),
      tag: this.safeText(raw, 'memo'),
    };
  }

  /** The accounts are "spot", "fund", "rebate", "inverse", "linear" and "demo". It needs the parameter `userId`. */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    // A `uid` among the parameters wins over `userId`: with `userId` "7" and `uid` "9", "9" is
    // sent. Both names are removed from `rest`, so neither is sent twice.
    const [userId, { uid = userId, ...rest }] = this.handleOptionAndParams(params, 'transfer', 'userId');
    if (!uid) throw new ArgumentsRequired(`${this.id} transfer() requires a userId parameter`);
    await this.loadMarkets();
    const currency = this.currency(code);
    // The account names are translated to the exchange's ids through the options, so a new account
    // type belongs in `accountsByType` and not here.
    const response = await this.privatePostDeepcoinAssetTransfer({
      currency_id: currency.id,
      // The currency's precision is only a market's step: rounding to it could move more than asked.
      amount: this.numberToString(amount),
      from_id: this.translate(this.options.accountsByType, fromAccount),
      to_id: this.translate(this.options.accountsByType, toAccount),
      uid,
      ...rest,
    });
    const transfer = this.parseTransfer(this.recordOf(response.data), currency);
    // Runs before the request's values are filled in, so that a transfer without proof is not
    // dressed up with accounts and an amount. A missing `retCode` leaves the status undefined and
    // counts as no proof, just as a failed one does.
    this.requireProof('transfer', transfer.status === 'ok');
    // `parseTransfer` reads neither accounts nor amount from the answer, so they come from the
    // arguments.
    return this.fillFromRequest('transfer', transfer, { fromAccount, toAccount, amount });
  }

  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    return {
      info: raw,
      currency: currency?.code,
      status: this.parseTransferStatus(this.safeText(raw, 'retCode')),
    };
  }

  /**
   * A missing code stays undefined instead of becoming "failed". The string "0" is truthy in
   * JavaScript, so it does reach the comparison and gives "ok", while "51" gives "failed".
   */
  parseTransferStatus(retCode: Str): Str {
    return retCode && (retCode === '0' ? 'ok' : 'failed');
  }
}
