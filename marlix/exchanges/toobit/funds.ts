/*
 * Moves money between the user's accounts, withdraws it, and reads the ledger, the deposits, the
 * withdrawals and deposit addresses. The methods load the markets first or leave the preparation
 * to the base class, turn codes and networks into the exchange's ids, and parse the answer. The
 * three histories share one request builder, and `parseTransaction` serves both the transaction
 * histories and the answer to a new withdrawal. Both calls that need a network refuse to go on
 * without one.
 */
import { ArgumentsRequired } from '../../base/errors.ts';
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
import { ledgerTerms } from '../../protocols/toobit/records.ts';
import { ToobitOrders } from './orders.ts';

const ledgerTypes = { USER_ACCOUNT_TRANSFER: 'transfer', AIRDROP: 'rebate' };
/**
 * The same number can mean different things by direction: status 2 is "ok" for a deposit but
 * "pending" for a withdrawal. The type must therefore be settled before the status is translated.
 */
const transactionStatuses = {
  deposit: { 2: 'ok', 3: 'ok', 11: 'failed', 12: 'pending' },
  withdrawal: { 2: 'pending', 3: 'ok', 11: 'failed', 12: 'pending', PROCESSING_STATUS: 'pending' },
};

/** Money that comes, goes or changes accounts. */
export class ToobitFunds extends ToobitOrders {
  /** Between "spot" and "swap". The exchange wants the user's own id: give it as the setting `uid`. */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const currency = this.currency(code);
    // An empty setting becomes undefined here. Both ends of the transfer get the same id, since
    // the money stays with one user and just the account type differs.
    const ownUid = this.uid || undefined;
    // Account names go through `accountsByType`: from "spot" to "swap" is sent as MAIN to FUTURES.
    // `params` is spread last and can replace the ids as well.
    const response = await this.privatePostApiV1SubAccountTransfer({
      fromUid: ownUid,
      toUid: ownUid,
      asset: currency.id,
      quantity: this.currencyToPrecision(code, amount),
      fromAccountType: this.translate(this.options.accountsByType, fromAccount),
      toAccountType: this.translate(this.options.accountsByType, toAccount),
      ...params,
    });
    // The exchange gives no id: an answer without an error is all.
    this.requireProof('transfer', this.isObject(response));
    return this.parseTransfer(response, currency);
  }

  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    return { info: raw };
  }

  /**
   * Gives a pair: the request, and the parameters left over after the end time was taken out.
   * Without a currency, `coin` is undefined and the history isn't narrowed to one coin.
   */
  private historyRequest(currency: Currency | undefined, since: Int, limit: Int, params: Dict) {
    return this.handleUntilOption('endTime', { coin: currency?.id, startTime: since, limit }, params);
  }

  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const [type, rest] = this.handleMarketTypeAndParams('fetchLedger', undefined, params);
    const [request, query] = this.historyRequest(currency, since, limit, rest);
    // What isn't "spot" reads the contract account's flow. `query` comes last, so the caller's
    // exchange-specific parameters win.
    const response =
      type === 'spot'
        ? await this.privateGetApiV1AccountBalanceFlow({ ...request, ...query })
        : await this.privateGetApiV1FuturesBalanceFlow({ ...request, ...query });
    return this.parseLedger(response, currency, since, limit);
  }

  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    // `type` follows the spread so that the translated flow type replaces one that the shared
    // terms may hold.
    const entry = { ...ledgerTerms(this, raw), type: this.parseLedgerType(this.safeString(raw, 'flowType')) };
    return this.safeLedgerEntry(entry, this.safeCurrency(this.safeString(raw, 'coinId'), currency));
  }

  parseLedgerType(type: Str): Str {
    return this.translate(ledgerTypes, type);
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchDepositsOrWithdrawalsHelper('deposits', code, since, limit, params);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchDepositsOrWithdrawalsHelper('withdrawals', code, since, limit, params);
  }

  /**
   * Deposits and withdrawals differ in endpoint and in the type passed to the parser; the request
   * is built alike for both.
   */
  async fetchDepositsOrWithdrawalsHelper(
    kind: 'deposits' | 'withdrawals',
    code?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Transaction[]> {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const [request, query] = this.historyRequest(currency, since, limit, params);
    if (kind === 'deposits') {
      const response = await this.privateGetApiV1AccountDepositOrders({ ...request, ...query });
      return this.parseTransactions(response, currency, since, limit, query);
    }
    const response = await this.privateGetApiV1AccountWithdrawOrders({ ...request, ...query });
    // The type is stated outright in the extra fields for withdrawals. Deposits pass just the
    // leftover parameters.
    return this.parseTransactions(response, currency, since, limit, { ...query, type: 'withdrawal' });
  }

  /** In a history, only withdrawals have an `arriveQuantity`. */
  override parseTransaction(
    raw: Dict,
    currency?: Currency,
    type: keyof typeof transactionStatuses = raw.arriveQuantity === undefined ? 'deposit' : 'withdrawal',
  ): Transaction {
    // A missing fee must stay apart from a fee of 0: the first leaves `fee` undefined below, the
    // second gives a record with cost 0.
    const fee = this.safeNumber(raw, 'fee');
    // While a withdrawal is under way, its status may be that of one that is done.
    const status = this.safeString(raw, raw.statusCode === 'PROCESSING_STATUS' ? 'statusCode' : 'status');
    const feeCurrency = this.safeCurrencyCode(this.safeString(raw, 'feeCoinName'));
    return this.withDatetimes({
      id: this.safeString(raw, 'id'),
      txid: this.safeString(raw, 'txId'),
      timestamp: this.safeInteger(raw, 'time'),
      type,
      currency: this.safeCurrencyCode(this.safeString2(raw, 'coin', 'coinId'), currency),
      amount: this.safeNumber(raw, 'quantity'),
      addressTo: this.safeString(raw, 'address'),
      addressFrom: this.safeString(raw, 'fromAddress'),
      tagTo: this.safeString2(raw, 'addressTag', 'addressExt'),
      tagFrom: this.safeString(raw, 'fromAddressTag'),
      status: this.parseTransactionStatus(status, type),
      fee: fee === undefined ? undefined : { cost: fee, currency: feeCurrency },
      info: raw,
    });
  }

  /**
   * A withdrawal with `statusCode` PROCESSING_STATUS and `status` 3 arrives here as
   * "PROCESSING_STATUS" and becomes "pending"; by its number it would have been "ok".
   */
  parseTransactionStatus(status: Str, type: keyof typeof transactionStatuses): Str {
    return this.translate(transactionStatuses[type], status);
  }

  /**
   * Checked before the request is sent, so that a missing network ends in an exception here and
   * not in a call without a chain.
   */
  private requireNetwork(methodName: string, network: Str): string {
    if (network) return network;
    throw new ArgumentsRequired(`${this.id} ${methodName}() : param["network"] is required`);
  }

  /** The name under which the coin lists the network. */
  private listedChain({ code, networks }: Currency, network: string): Str {
    // A currency without networks gives an empty list, so the search finds nothing and the result
    // is undefined. The callers then choose their own fallback.
    const chains = Object.values<Dict>(networks ?? {});
    return chains.find(({ id }) => this.isSameNetwork(id, network, code))?.id;
  }

  override async fetchDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [given, query] = this.handleNetworkCodeAndParams(params);
    const network = this.requireNetwork('fetchDepositAddress', given);
    // The coin's own listed name goes first, as it is the one the exchange gave for this coin.
    // Failing that, the code is translated to an id, unlike in `withdraw`, which sends the text as
    // given.
    const response = await this.privateGetApiV1AccountDepositAddress({
      coin: currency.id,
      chainType: this.listedChain(currency, network) ?? this.networkCodeToId(network, code),
      ...query,
    });
    // A caller's own `chainType` takes the place of ours, and the address is then of that chain.
    const asked = query.chainType ? this.networkIdToCode(query.chainType, code) : network;
    return this.addressOnNetwork(this.parseDepositAddress(response, currency), asked);
  }

  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    // The network stays undefined because it isn't read from the answer; `fetchDepositAddress`
    // adds the one that was asked for.
    return {
      currency: this.safeCurrencyCode(undefined, currency),
      network: undefined,
      address: this.checkAddress(this.safeString(raw, 'address')),
      tag: this.safeText(raw, 'addressExt'),
      info: raw,
    };
  }

  /**
   * The parameter `network` is required; one that the coin does not list goes out as it is written. General retry
   * settings never repeat it.
   */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const sends = { tag: true, network: true };
    const prepared = await this.prepareWithdrawal(code, address, tag, params, sends);
    const { currency, memo, query } = prepared;
    const network = this.requireNetwork('withdraw', prepared.network);
    // The order id is drawn from the clock through `nextNonce`, and a `clientOrderId` left in
    // `query` replaces it. The amount is cut to the currency's precision first.
    const response = await this.privatePostApiV1AccountWithdraw({
      coin: currency.id,
      address,
      quantity: this.currencyToPrecision(code, amount),
      chainType: this.listedChain(currency, network) ?? network,
      clientOrderId: this.nextNonce(this.milliseconds()),
      addressExt: memo,
      ...query,
    });
    // The type has to be passed here: the default would take an answer without `arriveQuantity`
    // for a deposit and read its status from the wrong table.
    return this.requireWithdrawalId(this.parseTransaction(response, currency, 'withdrawal'));
  }
}
