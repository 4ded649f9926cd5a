/*
 * Moves money and reads its records: the ledger of the contract wallets, deposit addresses,
 * deposits, withdrawals and transfers between accounts. Only the ledger uses the contract
 * endpoints; the rest goes to spot ones. Methods that ask resolve the currency first, because
 * network ids and amount precision depend on it, then send the request and hand the result to a
 * parser. Where money is moved, the parsed reply must also yield an id.
 */
import { NotSupported } from '../../base/errors.ts';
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
import { XtOrderQueries } from './orderQueries.ts';

/**
 * Several types share one name, such as CLOSE_POSITION and MERGE under "trade", so the mapping
 * cannot be turned back. The exchange's own type remains in `info`.
 */
const ledgerTypes = {
  EXCHANGE: 'transfer',
  CLOSE_POSITION: 'trade',
  TAKE_OVER: 'trade',
  MERGE: 'trade',
  QIANG_PING_MANAGER: 'fee',
  FUND: 'fee',
  FEE: 'fee',
  ADL: 'auto-deleveraging',
};

/**
 * AUDITED still counts as pending; of these states only SUCCESS gives "ok".
 */
const transactionStatuses = {
  SUBMIT: 'pending',
  REVIEW: 'pending',
  AUDITED: 'pending',
  AUDITED_AGAIN: 'pending',
  PENDING: 'pending',
  CANCEL: 'canceled',
  FAIL: 'failed',
  SUCCESS: 'ok',
};

/** Money that comes, goes or changes accounts. */
export class XtFunds extends XtOrderQueries {
  /** Of the wallets for contracts only: give the parameter `type` ("swap") or `subType`. `since` is in epoch milliseconds. */
  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const [family, query] = this.familyOf('fetchLedger', undefined, params);
    // familyOf falls back to Spot when neither the parameters nor the defaults point to contracts,
    // so a call without a type can end here too.
    if (family === 'Spot') {
      throw new NotSupported(
        `${this.id} fetchLedger() does not support spot transactions, only swap and future wallet transactions are supported`,
      );
    }
    const request = this.withEnd(family, { startTime: since, limit }, query);
    const response = await this[`private${family}GetFutureUserV1BalanceBills`](request);
    return this.parseLedger(this.pageOf(response), currency, since, limit);
  }

  /**
   * Only a side of ADD counts as incoming; any other value, or none, gives "out". The balance
   * after the change is taken from the record, and the fee is left undefined.
   */
  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    return this.safeLedgerEntry(
      {
        info: raw,
        id: this.safeString(raw, 'id'),
        timestamp: this.safeInteger(raw, 'createdTime'),
        type: this.parseLedgerEntryType(this.safeString(raw, 'type')),
        direction: this.safeString(raw, 'side') === 'ADD' ? 'in' : 'out',
        amount: this.safeString(raw, 'amount'),
        after: this.safeString(raw, 'afterAmount'),
        fee: { currency: undefined, cost: undefined },
      },
      this.safeCurrency(this.safeString(raw, 'coin'), currency),
    );
  }

  parseLedgerEntryType(type: Str): Str {
    return this.translate(ledgerTypes, type);
  }

  override async fetchDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [network, query] = this.handleNetworkCodeAndParams(params);
    // An address belongs to one network, so the call stops here rather than pick a network for the
    // caller.
    this.checkRequiredArgument('fetchDepositAddress', network, 'network');
    const request = { currency: currency.id, chain: this.networkCodeToId(network, currency.code) };
    const response = await this.privateSpotGetDepositAddress({ ...request, ...query });
    const address = this.parseDepositAddress(this.recordOf(this.resultOf(response)), currency);
    // A caller's own `chain` takes the place of ours, and the address is then of that chain.
    const asked = query.chain ? this.networkIdToCode(query.chain, currency.code) : network;
    return this.addressOnNetwork(address, asked);
  }

  /**
   * The network stays undefined here because this parser is not told it; fetchDepositAddress adds
   * it afterwards.
   */
  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    return {
      info: raw,
      currency: this.safeCurrencyCode(undefined, currency),
      network: undefined,
      address: this.checkAddress(this.safeString(raw, 'address')),
      tag: this.safeText(raw, 'memo'),
    };
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionHistory('privateSpotGetDepositHistory', code, since, limit, params);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionHistory('privateSpotGetWithdrawHistory', code, since, limit, params);
  }

  /**
   * Deposits and withdrawals share this path and differ only in the endpoint. Code, network and
   * times are all optional terms of the request.
   */
  private async fetchTransactionHistory(
    endpoint: 'privateSpotGetDepositHistory' | 'privateSpotGetWithdrawHistory',
    code: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<Transaction[]> {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const [network, others] = this.handleNetworkCodeAndParams(params);
    const chain = this.networkCodeToId(network, currency?.code);
    const terms = { currency: currency?.id, chain, startTime: since, limit };
    // Moves `until` into endTime, so `query` holds only what is left to pass on. `others` is kept
    // unchanged for the parsing step.
    const [request, query] = this.handleUntilOption('endTime', terms, others);
    const response = await this[endpoint]({ ...request, ...query });
    // A filter in the exchange's words must not take the place of ours.
    return this.parseTransactions(
      this.pageOf(response),
      currency,
      since,
      limit,
      this.omit(others, 'status', 'currency'),
    );
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    // `tag` may be a string or an object of parameters, so memo, network id and remaining query
    // are all taken from the prepared terms and not from the arguments.
    const terms = await this.prepareWithdrawal(code, address, tag, params, { tag: true, network: true });
    const { currency, memo, networkId, query } = terms;
    // Without a network id the chain is looked up in the network options under the code of the
    // currency itself. The amount is brought to the currency's precision before it is sent, and
    // `query` comes last, so a caller's own `chain` or `amount` wins.
    const response = await this.privateSpotPostWithdraw({
      currency: currency.id,
      chain: networkId ?? this.translate(this.options.networks, currency.code),
      amount: this.currencyToPrecision(currency.code, amount),
      address,
      memo,
      ...query,
    });
    return this.requireWithdrawalId(this.parseTransaction(this.recordOf(this.resultOf(response)), currency));
  }

  /**
   * The direction is read from `fromAddr`: a record without that field is a withdrawal, which also
   * fits the reply to a new withdrawal if it has none. A null `fromAddr` still counts as present
   * and gives "deposit".
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    // The code is needed first, since it goes into the lookup of the network and names the
    // currency of the fee.
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency'), currency);
    const address = this.safeString(raw, 'address');
    const memo = this.safeString(raw, 'memo');
    // A fee of 0 keeps its currency; only a missing fee leaves the currency undefined.
    const fee = this.safeNumber(raw, 'fee');
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'id'),
      txid: this.safeString(raw, 'transactionId'),
      timestamp: this.safeInteger(raw, 'createdTime'),
      network: this.networkIdToCode(this.safeString(raw, 'chain'), code),
      addressFrom: this.safeString(raw, 'fromAddr'),
      addressTo: address,
      address,
      tag: memo,
      comment: memo,
      type: raw.fromAddr === undefined ? 'withdrawal' : 'deposit',
      amount: this.safeNumber(raw, 'amount'),
      currency: code,
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      fee: { cost: fee, currency: fee === undefined ? undefined : code, rate: undefined },
    });
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const currency = this.currency(code);
    // Each call gets a fresh bizId, but `params` comes last, so a caller can set one of their own,
    // for example to repeat a transfer under the same id. Both account names go through the same
    // table of options.
    const response = await this.privateSpotPostBalanceTransfer({
      bizId: this.uuid(),
      currency: currency.id,
      amount: this.currencyToPrecision(currency.code, amount),
      from: this.translate(this.options.accountsById, fromAccount),
      to: this.translate(this.options.accountsById, toAccount),
      ...params,
    });
    return this.requireTransferId(this.parseTransfer(response, currency));
  }

  override parseTransfer(response: Dict, currency?: Currency): Transfer {
    // The id is the bare `result` of the reply. A `result` of false means no transfer, so it must
    // not be read as an id; requireTransferId then receives a transfer without one.
    const id = response.result === false ? undefined : this.safeString(response, 'result');
    return this.withDatetimes({ info: response, id, timestamp: undefined });
  }
}
