/*
 * Moves money between accounts and out of the exchange, and reads the records of such movements:
 * transfers, ledger entries, deposits and withdrawals. Each method that sends a request loads the
 * markets first, because currency codes are then resolved to the exchange's ids. Replies go
 * through parsers that translate statuses and types with the tables below. Deposits, withdrawals
 * and the reply to a new withdrawal share one parser, and a ledger item of a trade is parsed
 * twice, once for each side.
 */
import { ArgumentsRequired } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Account,
  Currency,
  DepositAddress,
  DepositWithdrawFee,
  Dict,
  Int,
  LedgerEntry,
  Str,
  Strings,
  Transaction,
  Transfer,
} from '../../base/records.ts';
import { BitvavoOrders } from './orders.ts';

const transferStatuses = { completed: 'ok', pending: 'pending', failed: 'failed' };

const ledgerTypes = {
  buy: 'trade',
  sell: 'trade',
  deposit: 'transaction',
  withdrawal: 'transaction',
  withdrawal_cancelled: 'transaction',
  internal_transfer: 'transaction',
  external_transferred_funds: 'transaction',
};

/**
 * Steps such as `approved` and `processed` still count as pending; `completed` alone gives "ok".
 */
const transactionStatuses = {
  awaiting_processing: 'pending',
  awaiting_email_confirmation: 'pending',
  awaiting_bitvavo_inspection: 'pending',
  approved: 'pending',
  sending: 'pending',
  in_mempool: 'pending',
  processed: 'pending',
  completed: 'ok',
  canceled: 'canceled',
};

/** Sub-accounts, and money that comes, goes or changes accounts. */
export class BitvavoFunds extends BitvavoOrders {
  override async fetchAccounts(params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetSubaccounts(params);
    return this.parseAccounts(response.items);
  }

  override parseAccount(raw: Dict): Account {
    return { id: this.safeString(raw, 'id'), type: this.safeString(raw, 'type'), code: undefined, info: raw };
  }

  /** One of the accounts is "master", the other the id of a sub-account; the parameter `subaccountId` may name it. */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const isFromMaster = fromAccount === 'master';
    // This check and the next leave exactly one side as "master", which the choice of id and
    // direction below relies on.
    if (isFromMaster && toAccount === 'master') {
      throw new ArgumentsRequired(
        `${this.id} transfer() requires fromAccount and toAccount to be different (one master and one subaccount id)`,
      );
    }
    if (!isFromMaster && toAccount !== 'master') {
      throw new ArgumentsRequired(
        `${this.id} transfer() requires either fromAccount or toAccount to be master`,
      );
    }
    // The parameter wins over the account that is not "master". From "master" to "abc" gives "abc"
    // with direction `masterToSub`. An empty account name is caught by the check that follows.
    const subaccountId = this.safeText(params, 'subaccountId') ?? (isFromMaster ? toAccount : fromAccount);
    if (!subaccountId) {
      throw new ArgumentsRequired(
        `${this.id} transfer() requires a subaccount id (provide it as fromAccount/toAccount or params.subaccountId)`,
      );
    }
    // `subaccountId` is taken out of the parameters because it is already set above; the other
    // parameters come last and may replace the fields before them.
    const response = await this.privatePostSubaccountsTransfers({
      subaccountId,
      direction: isFromMaster ? 'masterToSub' : 'subToMaster',
      symbol: currency.id,
      amount: this.currencyToPrecision(currency.code, amount),
      ...this.omit(params, 'subaccountId'),
    });
    return this.requireTransferId(this.parseTransfer(response, currency));
  }

  /** Needs the parameter `subaccountId`. */
  override async fetchTransfers(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // The id is not copied into the request by name; it stays among `params`, which are handed on
    // below.
    if (this.safeText(params, 'subaccountId') === undefined) {
      throw new ArgumentsRequired(`${this.id} fetchTransfers() requires a subaccountId parameter`);
    }
    const request = this.withEnd({ symbol: currency?.id, start: since, limit }, params);
    const response = await this.privateGetSubaccountsTransfers(request);
    return this.parseTransfers(response.items, currency, since, limit);
  }

  override async fetchTransfer(id: string, code?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // The request needs the transfer's id alone; `code` serves just to parse the reply.
    const response = await this.privateGetSubaccountsTransfersTransferId({ transferId: id, ...params });
    return this.parseTransfer(this.recordOf(response), currency);
  }

  parseTransferStatus(status: Str): Str {
    return this.translate(transferStatuses, status);
  }

  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    const subaccountId = this.safeString(raw, 'subaccountId');
    // The reverse of the choice in `transfer()`: `masterToSub` with sub-account "abc" gives from
    // "master" to "abc". An unlisted direction yields the empty list, so both accounts are left
    // undefined instead of the destructuring failing.
    const routes = { masterToSub: ['master', subaccountId], subToMaster: [subaccountId, 'master'] };
    const [fromAccount, toAccount] = this.safeList(routes, this.safeString(raw, 'direction', ''), []);
    // `createdAt` is tried as an ISO 8601 date first, then as an integer.
    return this.withDatetimes({
      id: this.safeString(raw, 'transferId'),
      timestamp: this.parse8601(this.safeString(raw, 'createdAt')) ?? this.safeInteger(raw, 'createdAt'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'symbol'), currency),
      amount: this.safeNumber(raw, 'amount'),
      fromAccount,
      toAccount,
      status: this.parseTransferStatus(this.safeString(raw, 'status')),
      info: raw,
    });
  }

  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // This endpoint names its range differently from the deposit and transfer histories, so the
    // name of the end field, `toDate`, is passed too.
    const terms = { fromDate: since, maxItems: limit };
    const response = await this.privateGetAccountHistory(this.withEnd(terms, params, 'toDate'));
    return this.parseLedger(response.items, currency, since, limit);
  }

  parseLedgerEntryType(type: Str): Str {
    return this.translate(ledgerTypes, type);
  }

  /** Of a trade, the entry tells what was received. */
  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    // A trade that sent 100 EUR for 0.002 BTC keeps 0.002 as received. A withdrawal that sent 5
    // and reports 0 received drops that 0, and so becomes an outgoing entry of 5.
    const [sent, got] = [this.safeText(raw, 'sentAmount'), this.safeText(raw, 'receivedAmount')];
    // What was only sent may tell that 0 was received.
    const received = this.omitZero(sent) && !this.omitZero(got) ? undefined : got;
    const id = this.safeString(raw, 'transactionId');
    const fee = this.safeString(raw, 'feesAmount');
    // Direction, amount and currency all depend on `received` and must switch together, or an
    // amount would be paired with the other side's currency.
    return this.safeLedgerEntry(
      {
        id,
        referenceId: id,
        referenceAccount: this.safeString(raw, 'address'),
        timestamp: this.parse8601(this.safeString(raw, 'executedAt')),
        type: this.parseLedgerEntryType(this.safeString(raw, 'type')),
        direction: received ? 'in' : 'out',
        amount: received ?? this.safeString(raw, 'sentAmount'),
        status: 'ok',
        fee: fee && { cost: fee, currency: this.safeCurrencyCode(this.safeString(raw, 'feesCurrency')) },
        info: raw,
      },
      this.safeCurrency(this.safeString(raw, received ? 'receivedCurrency' : 'sentCurrency'), currency),
    );
  }

  /** What was sent for it. */
  protected override parseOtherSide(raw: Dict): LedgerEntry | undefined {
    // A side counts when it has both a currency and an amount above zero.
    const isNamed = (side: string) =>
      this.safeText(raw, `${side}Currency`) && Precise.stringGt(this.safeString(raw, `${side}Amount`), '0');
    // A deposit or withdrawal names one side, which `parseLedgerEntry` already covers, so it gets
    // no second entry.
    if (!isNamed('sent') || !isNamed('received')) return undefined;
    // Without `receivedAmount` the parser falls back to the sent side: in the trade of 100 EUR for
    // 0.002 BTC, this entry is 100 EUR going out. Without `feesAmount` the fee is not repeated, as
    // the received side already carries it.
    const sent = { ...raw, receivedAmount: undefined, feesAmount: undefined };
    // `info` is set back to the untouched item, since the parser stored the trimmed copy. Both
    // entries keep the same transaction id.
    return { ...this.parseLedgerEntry(sent), info: raw };
  }

  /** No request names a network: a caller may name the coin's only one, its "Mainnet" also by the coin's code. */
  private withoutOwnNetwork(methodName: string, currency: Currency, params: Dict): Dict {
    // True when "Mainnet" is the coin's single network: keys "Mainnet" and "X" would join to
    // "Mainnet,X", and a coin without networks gives an empty string.
    const isNative = Object.keys(currency.networks).join() === 'Mainnet';
    return this.withoutNetwork(methodName, currency, params, isNative ? ['Mainnet', currency.code] : 'sole');
  }

  override async fetchDepositAddress(code: string, params: Dict = {}): Promise<DepositAddress> {
    await this.loadMarkets();
    const currency = this.currency(code);
    // The network is settled before the request goes out, and what is left of the parameters is
    // spread into it.
    const query = this.withoutOwnNetwork('fetchDepositAddress', currency, params);
    const response = await this.privateGetDeposit({ symbol: currency.id, ...query });
    return {
      currency: code,
      network: undefined,
      address: this.checkAddress(this.safeString(response, 'address')),
      // The exchange's documents spell it both ways.
      tag: this.safeText(response, 'paymentId') ?? this.safeText(response, 'paymentid'),
      info: response,
    };
  }

  fetchDepositsRequest(code?: Str, since?: Int, limit?: Int, params: Dict = {}): Dict {
    // Without a code, `symbol` is undefined and the request is not tied to one coin. The code is
    // looked up here, so the markets must be loaded before this is called.
    return this.withEnd({ symbol: this.currencyOrNull(code)?.id, start: since, limit }, params);
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetDepositHistory(
      this.fetchDepositsRequest(code, since, limit, params),
    );
    // The endpoint tells the type for certain, so it is passed along; `parseTransaction` by itself
    // can judge only by which fields are there.
    return this.parseTransactions(response, this.currencyOrNull(code), since, limit, { type: 'deposit' });
  }

  fetchWithdrawalsRequest(code?: Str, since?: Int, limit?: Int, params: Dict = {}): Dict {
    return this.withEnd({ symbol: this.currencyOrNull(code)?.id, start: since, limit }, params);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetWithdrawalHistory(
      this.fetchWithdrawalsRequest(code, since, limit, params),
    );
    return this.parseTransactions(response, this.currencyOrNull(code), since, limit, { type: 'withdrawal' });
  }

  /**
   * The parameters are spread last, after the network check, so they may replace the amount, the
   * address or `paymentId`.
   */
  withdrawRequest(code: string, amount: number, address: string, tag?: Str, params: Dict = {}): Dict {
    const currency = this.currency(code);
    return {
      symbol: currency.id,
      amount: this.currencyToPrecision(currency.code, amount),
      address,
      paymentId: tag,
      ...this.withoutOwnNetwork('withdraw', currency, params),
    };
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    // The network is checked where the request is built.
    const sends = { tag: true, network: true };
    // `tag` may be a text or an object of parameters, so `memo` and `query` are used from here on
    // instead of `tag` and `params`.
    const { currency, memo, network, query } = await this.prepareWithdrawal(
      code,
      address,
      tag,
      params,
      sends,
    );
    // `network` was split off from the other parameters and is put back, because `withdrawRequest`
    // checks it through `withoutOwnNetwork`.
    const response = await this.privatePostWithdrawal(
      this.withdrawRequest(code, amount, address, memo, { ...query, network }),
    );
    // The reply must hold the boolean true; a missing field or the text "true" does not count as
    // proof.
    this.requireProof('withdraw', response.success === true);
    return this.parseTransaction(response, currency);
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  /**
   * The type is inferred from the fields: the reply to `withdraw()` has `success` and a withdrawal
   * has an `address`, while an item with neither is taken for a deposit. No id is read, so a
   * transaction is known by its `txid` at best. The currency passed in helps where the item has no
   * `symbol`.
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString(raw, 'symbol'), currency);
    const address = this.safeString(raw, 'address');
    const tag = this.safeString(raw, 'paymentId');
    const fee = this.safeNumber(raw, 'fee');
    // The fee is in the coin itself. It is compared with undefined, so a fee of 0 is still
    // reported as a cost of 0.
    return this.withDatetimes({
      id: undefined,
      txid: this.safeString(raw, 'txId'),
      timestamp: this.safeInteger(raw, 'timestamp'),
      type: raw.success === undefined && raw.address === undefined ? 'deposit' : 'withdrawal',
      currency: code,
      amount: this.safeNumber(raw, 'amount'),
      address,
      addressTo: address,
      tag,
      tagTo: tag,
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      fee: fee === undefined ? undefined : { cost: fee, currency: code },
      info: raw,
    });
  }

  override async fetchDepositWithdrawFees(codes?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // One request for the assets covers all coins; `symbol` names the field that holds each one's
    // id.
    return this.parseDepositWithdrawFees(this.recordsOf(await this.publicGetAssets(params)), codes, 'symbol');
  }

  override parseDepositWithdrawFee(raw: Dict, currency?: Currency): DepositWithdrawFee {
    const withdraw = { fee: this.safeNumber(raw, 'withdrawalFee'), percentage: false };
    const deposit = { fee: this.safeNumber(raw, 'depositFee'), percentage: false };
    // The first network alone is used. "Mainnet" is replaced by the coin's own code, so BTC on
    // "Mainnet" is looked up as "BTC".
    const [networkId] = this.networkIdsOf(raw);
    const network = this.networkIdToCode(
      networkId === 'Mainnet' ? currency?.code : networkId,
      currency?.code,
    );
    // The same two fee objects appear at the top and under the network, so changing one in place
    // changes both. Without a network, `networks` is empty.
    return { withdraw, deposit, networks: network ? { [network]: { withdraw, deposit } } : {}, info: raw };
  }
}
