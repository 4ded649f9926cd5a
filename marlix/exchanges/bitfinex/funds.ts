/*
 * Moves funds between wallets, gives deposit addresses, withdraws, and reads the history of
 * movements and the ledger. Writes are answered by an envelope whose status and data sit at fixed
 * places, and it is checked before its result is returned. Reads choose an endpoint by whether a
 * currency is given and pass their rows to a parser. Account names must be keys of the wallet
 * table in the options, and deposits and withdrawals share one way of finding the network.
 */
import { ArgumentsRequired } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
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
import { BitfinexOrderQueries } from './orderQueries.ts';

/**
 * The transaction statuses below take these entries in, so a change here reaches both tables.
 */
const transferStatuses = { SUCCESS: 'ok', ERROR: 'failed', FAILURE: 'failed' };

/**
 * The various stages of waiting all become "pending", so callers can't tell an approval from a
 * sending by the status. The original word stays in `info`.
 */
const transactionStatuses = {
  ...transferStatuses,
  COMPLETED: 'ok',
  CANCELED: 'canceled',
  'PENDING APPROVAL': 'pending',
  PENDING: 'pending',
  'PENDING REVIEW': 'pending',
  'PENDING CANCELLATION': 'pending',
  SENDING: 'pending',
  'USER APPROVED': 'pending',
};

/** The first of these words that the description of an entry holds tells its type. */
const ledgerTypes = {
  fee: 'fee',
  charged: 'fee',
  rebate: 'rebate',
  deposit: 'transaction',
  withdrawal: 'transaction',
  transfer: 'transfer',
  payment: 'payout',
  exchange: 'trade',
  position: 'trade',
};

/** Money that comes, goes or changes wallets. */
export class BitfinexFunds extends BitfinexOrderQueries {
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    // Both names are resolved before the request, so an unknown account fails without moving
    // anything.
    const from = this.walletOf(fromAccount, 'fromAccount');
    const to = this.walletOf(toAccount, 'toAccount');
    const currency = this.currency(code);
    // The currency is converted once for each side, because the id of the same currency can depend
    // on the account that holds it. Entries of `params` come last and replace the fields above
    // them.
    const response = await this.privatePostAuthWTransfer({
      amount: this.numberToString(amount),
      currency: this.convertDerivativesId(currency, fromAccount),
      currency_to: this.convertDerivativesId(currency, toAccount),
      from,
      to,
      ...params,
    });
    this.checkEnvelope(response);
    // checkEnvelope() raises a reported refusal with its text but lets an envelope without a
    // status pass. This line covers that case by asking for success itself.
    this.requireProof('transfer', this.isSuccess(response));
    return this.parseTransfer({ result: response }, currency);
  }

  /**
   * The name must match a key of the table exactly, for it isn't put in lower case here. The error
   * lists the accepted names.
   */
  private walletOf(account: string, argumentName: string): string {
    const wallets = this.options.v2AccountsByType;
    const wallet = this.safeString(wallets, account);
    if (wallet !== undefined) return wallet;
    throw new ArgumentsRequired(
      `${this.id} transfer() ${argumentName} must be one of ${Object.keys(wallets).join(', ')}`,
    );
  }

  parseTransferStatus(status: Str): Str {
    return this.translate(transferStatuses, status);
  }

  /** Takes the envelope under `result`. */
  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    // The time and the status belong to the envelope, the amount and the wallets to the list at
    // place 4. The wallets are given as the answer names them, not as the caller did.
    const envelope = this.safeList(raw, 'result');
    const data = this.safeList(envelope, 4);
    return this.withDatetimes({
      info: envelope,
      id: undefined,
      timestamp: this.safeInteger(envelope, 0),
      status: this.parseTransferStatus(this.safeString(envelope, 6)),
      amount: this.safeNumber(data, 7),
      currency: this.safeCurrencyCode(this.safeString(data, 5), currency),
      fromAccount: this.safeString(data, 1),
      toAccount: this.safeString(data, 2),
    });
  }

  override async createDepositAddress(code: string, params: Dict = {}) {
    // This goes the same way as reading an address, but with op_renew set to 1. It works because
    // fetchDepositAddress() spreads the parameters after its own default of 0.
    return this.fetchDepositAddress(code, { op_renew: 1, ...params });
  }

  /** Parameters: `network` (else the currency's own or only one), `wallet` (else "exchange"). */
  override async fetchDepositAddress(code: string, params: Dict = {}): Promise<DepositAddress> {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [network, query] = this.handleNetworkCodeAndParams(params);
    const method = this.methodOf('fetchDepositAddress', currency, network);
    const response = await this.privatePostAuthWDepositAddress({
      method,
      wallet: 'exchange',
      op_renew: 0,
      ...query,
    });
    const data = this.safeList(response, 4);
    // Where all users share the address of a pool, the user's own one is the tag.
    const [own, pool] = [this.safeText(data, 4), this.safeText(data, 5)];
    // With "123" at place 4 and a pool address at 5, the pool becomes the address and "123" the
    // tag. Without a pool, the value at 4 is the address and there is no tag.
    const address: DepositAddress = {
      info: response,
      currency: currency.code,
      network: undefined,
      address: this.checkAddress(pool ?? own),
      tag: pool && own,
    };
    return this.addressOnNetwork(address, network);
  }

  /** A method names the currency and its network at once. */
  private methodOf(methodName: string, currency: Currency, network: Str): string {
    const { code, networks } = currency;
    // Without a network, the code of the currency is looked up as the name of its own network.
    const names = this.prioritizedNetworkAliases(network ?? code, code);
    const ownMethod = this.safeString(this.safeDictN(networks, names), 'id');
    // The sole network is a fallback only when the caller named none. A named network that isn't
    // found leads to the error, so funds aren't sent over a different one.
    const method = ownMethod ?? (network ? undefined : this.soleNetworkId(currency));
    if (method !== undefined) return method;
    throw new ArgumentsRequired(
      `${this.id} ${methodName}() could not find a network for '${code}'. You can specify it by providing the 'network' value inside params`,
    );
  }

  /** Parameters: `network` (else the currency's own or only one), `wallet` (else "exchange"). */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const { currency, memo, network, query } = await this.prepareWithdrawal(code, address, tag, params, {
      tag: true,
      network: true,
    });
    // The option includeFee sets fee_deduct to 1, and otherwise the field is undefined. `query` is
    // spread last, so a `wallet` given by the caller replaces "exchange".
    const response = await this.privatePostAuthWWithdraw({
      method: this.methodOf('withdraw', currency, network),
      wallet: 'exchange',
      amount: this.numberToString(amount),
      address,
      payment_id: memo,
      fee_deduct: this.safeBool(this.options.withdraw, 'includeFee') ? 1 : undefined,
      ...query,
    });
    const text = this.safeString(response, 7, '');
    // The text is matched first, since it can tell the reason for a refusal more exactly than the
    // status. Without a match, the status is checked next and the parsed result last.
    this.throwMatchedException(text, { broad: text }, null);
    this.checkEnvelope(response);
    const withdrawal = this.parseTransaction(response, currency);
    // A refusal comes under the status of success too.
    if (withdrawal.status === 'failed') throw this.refusalError(`${this.id} withdraw() failed: ${text}`);
    return this.requireWithdrawalId(withdrawal);
  }

  override async fetchDepositsWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // The currency is part of the first endpoint's path, so that endpoint can be used only when a
    // code is given.
    const endpoint = currency ? 'privatePostAuthRMovementsCurrencyHist' : 'privatePostAuthRMovementsHist';
    const terms = { currency: currency?.id, start: since, limit };
    const [request, query] = this.handleUntilOption('end', terms, params);
    const response = await this[endpoint]({ ...request, ...query });
    const start = this.startOfCaller(params, since);
    return this.parseTransactions(this.rowsOf(response), currency, start, limit);
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  /** Its length tells a row of the history from the answer to a withdrawal. Either may get more fields at its end. */
  override parseTransaction(row: Dict, currency?: Currency): Transaction {
    // The longer form must be tested first, because a row of 22 fields also passes the test for 8.
    // The movement parser reads up to place 21 and so needs all 22. A shorter row than 8 gives a
    // record with little more than `info`.
    if (row.length >= 22) return this.parseMovement(row, currency);
    if (row.length >= 8) return this.parseWithdrawalEnvelope(row, currency);
    return { info: row, fee: { currency: undefined, cost: undefined, rate: undefined } };
  }

  private parseWithdrawalEnvelope(envelope: Dict, currency?: Currency): Transaction {
    const data = this.safeList(envelope, 4);
    const id = this.safeString(data, 0);
    // An id of 0 or null marks a refusal, and withdraw() raises an error on the status "failed"
    // that follows from it. A missing data list isn't counted as one: the status is then "pending"
    // and the id undefined.
    const isRefused = id === '0' || data?.[0] === null;
    const tag = this.safeString(data, 3);
    return this.withDatetimes({
      info: envelope,
      id: this.omitZero(id),
      type: 'withdrawal',
      currency: currency?.code,
      network: this.networkIdToCode(this.safeStringUpper(data, 2), currency?.code),
      amount: this.safeNumber(data, 5),
      status: isRefused ? 'failed' : 'pending',
      timestamp: this.safeInteger(envelope, 0),
      tag,
      tagTo: tag,
      fee: { currency: currency?.code, cost: this.parseNumber(Precise.stringAbs(this.safeString(data, 8))) },
    });
  }

  private parseMovement(row: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString(row, 1), currency);
    // The direction is taken from the amount: the side "sell" means money going out, so it becomes
    // a withdrawal. Without an amount the type stays undefined too, rather than being taken for a
    // deposit.
    const [side, amount] = this.sideAndSize(this.safeString(row, 12));
    const address = this.safeString(row, 16);
    return this.withDatetimes({
      info: row,
      id: this.safeString(row, 0),
      txid: this.safeString(row, 20),
      type: amount && (side === 'sell' ? 'withdrawal' : 'deposit'),
      currency: code,
      network: this.networkIdToCode(this.safeString(row, 2), code),
      amount: this.parseNumber(amount),
      status: this.parseTransactionStatus(this.safeString(row, 9)),
      timestamp: this.safeInteger(row, 5),
      updated: this.safeInteger(row, 6),
      address,
      addressTo: address,
      comment: this.safeString(row, 21),
      fee: { currency: code, cost: this.parseNumber(Precise.stringAbs(this.safeString(row, 13))) },
    });
  }

  override async fetchLedger(
    code?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<LedgerEntry[]> {
    await this.loadMarkets();
    if (this.wantsPages('fetchLedger', params)) {
      // Pages of the ledger use the dynamic call, with up to 2500 entries each, and take no time
      // step.
      return this.fetchPaginatedCallDynamic('fetchLedger', code, since, limit, params, 2500);
    }
    const currency = this.currencyOrNull(code);
    const [request, query] = this.handleUntilOption(
      'end',
      { currency: currency?.id, start: since, limit },
      params,
    );
    const endpoint = currency ? 'privatePostAuthRLedgersCurrencyHist' : 'privatePostAuthRLedgersHist';
    const response = await this[endpoint]({ ...request, ...query });
    // The rows are wrapped here because parseLedgerEntry() expects each one under `result`.
    return this.parseLedger(this.wrappedRowsOf(response), currency, since, limit);
  }

  parseLedgerEntryType(description: Str): Str {
    // The order of the table decides when several words occur: "deposit fee" is a fee, because
    // that word stands before "deposit". A description with none of the words is passed to
    // translate() itself.
    return this.translate(ledgerTypes, this.findBroadlyMatchedKey(ledgerTypes, description) ?? description);
  }

  /** Takes the row under `result`. */
  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    const row = this.safeList(raw, 'result', []);
    const id = this.safeString(row, 0);
    // The description is put in lower case to match the table and cut at " @ ", so that words
    // after it don't count. "Exchange 1 BTC for USD @ 100 on wallet margin" is reduced to
    // "exchange 1 btc for usd" and becomes a trade.
    return this.safeLedgerEntry(
      {
        info: raw,
        id,
        referenceId: id,
        timestamp: this.safeInteger(row, 3),
        type: this.parseLedgerEntryType(this.safeStringLower(row, 8)?.split(' @ ')[0]),
        amount: this.safeString(row, 5),
        after: this.safeString(row, 6),
      },
      this.safeCurrency(this.safeString(row, 1), currency),
    );
  }
}
