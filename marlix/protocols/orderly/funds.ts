// Balances, fees, withdrawals and the ledger on the Orderly network: modetrade and woofipro.
import { BadRequest, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Currency, Dict, Int, LedgerEntry, Num, Str, Transaction } from '../../base/records.ts';
import { readAccountFees, rowsOf } from '../woo/rowsAndAlgoOrders.ts';
import { OrderlyOrderQueries } from './orderQueries.ts';

/**
 * The EIP-712 layout of the signed withdrawal. Names, types and order of the fields all enter the
 * hash, so a change to any of them yields another signature. The message built in withdraw() has
 * to carry exactly these fields.
 */
const withdrawalTypes = {
  Withdraw: [
    { name: 'brokerId', type: 'string' },
    { name: 'chainId', type: 'uint256' },
    { name: 'receiver', type: 'address' },
    { name: 'token', type: 'string' },
    { name: 'amount', type: 'uint256' },
    { name: 'withdrawNonce', type: 'uint64' },
    { name: 'timestamp', type: 'uint64' },
  ],
};

/**
 * Both words mean pending in our records. parseTransactionStatus looks them up here before the
 * general parser sees the status.
 */
const transactionStatuses = { PENDING: 'pending', PENDING_REBALANCE: 'pending' };

/** Filters of the history whose names our records have too, with other words in them. */
const ownFilters = ['type', 'status'];

/** Without a token of its own, a fee is in that of its record. */
const feeTokenKeys = ['fee_token', 'token'];
const feeCostKeys = ['fee_amount', 'fee'];

/** What the account holds and pays, and money that comes and goes. */
export class OrderlyFunds extends OrderlyOrderQueries {
  /**
   * The holdings are read from `data` if the answer has it, otherwise from the answer itself.
   */
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.v1PrivateGetClientHolding(params);
    return this.parseBalance(response.data ?? response);
  }

  /**
   * `holding` names the list and, inside each row, the total amount too. The frozen part is given
   * as used, and the free amount is left for safeBalance to settle.
   */
  override parseBalance(data: Dict) {
    const balance = { info: data };
    for (const raw of this.safeRecords(data, 'holding')) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'token')), {
        total: this.safeString(raw, 'holding'),
        used: this.safeString(raw, 'frozen'),
      });
    }
    return this.safeBalance(balance);
  }

  override async fetchTradingFees(params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.v1PrivateGetClientInfo(params);
    return readAccountFees(this, response, 'futures_maker_fee_rate', 'futures_taker_fee_rate');
  }

  /**
   * The ledger and the lists of deposits and withdrawals all read this one history. The currency
   * is returned beside the rows so that callers parse them with the one that was used in the
   * request; it is undefined without a code.
   */
  async getAssetHistoryRows(
    code?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<[Currency | undefined, Dict[]]> {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const terms = { token: currency?.id, start_t: since, size: limit };
    const [request, query] = this.handleUntilOption('end_t', terms, params);
    return [currency, rowsOf(await this.v1PrivateGetAssetHistory({ ...request, ...query }))];
  }

  /**
   * `type` and `status` do reach the endpoint inside params, but are kept from the parser: a
   * caller filters by PENDING, while the finished record says pending.
   */
  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [currency, rows] = await this.getAssetHistoryRows(code, since, limit, params);
    return this.parseLedger(rows, currency, since, limit, this.omit(params, ownFilters));
  }

  /**
   * Only the exact word DEPOSIT counts as incoming. Any other side, or none, makes the entry
   * outgoing.
   */
  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    return this.safeLedgerEntry(
      {
        info: raw,
        id: this.safeString(raw, 'id'),
        timestamp: this.safeInteger(raw, 'created_time'),
        account: this.safeString(raw, 'account'),
        referenceId: this.safeString(raw, 'tx_id'),
        type: this.parseLedgerEntryType(this.safeString(raw, 'type')),
        direction: this.safeString2(raw, 'side', 'token_side') === 'DEPOSIT' ? 'in' : 'out',
        amount: this.safeString(raw, 'amount'),
        status: this.parseTransactionStatus(this.safeString2(raw, 'trans_status', 'status')),
        fee: this.parseTokenAndFeeTemp(raw, feeTokenKeys, feeCostKeys),
      },
      this.safeCurrency(this.safeString(raw, 'token'), currency),
    );
  }

  /**
   * The side comes before params, so a `side` given by the caller wins.
   */
  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchDepositsWithdrawals(code, since, limit, { side: 'DEPOSIT', ...params });
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchDepositsWithdrawals(code, since, limit, { side: 'WITHDRAW', ...params });
  }

  override async fetchDepositsWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [currency, rows] = await this.getAssetHistoryRows(code, since, limit, params);
    return this.parseTransactions(rows, currency, since, limit, this.omit(params, ownFilters));
  }

  /**
   * Serves rows of the history and also the answer to withdraw(), whose id may come as
   * `withdraw_id`. A side of WITHDRAW is put in lower case and then becomes 'withdrawal'. The
   * token of the row goes before the currency handed in, and a record without a fee keeps it
   * undefined.
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const fee = this.parseTokenAndFeeTemp(raw, feeTokenKeys, feeCostKeys);
    return this.withDatetimes({
      info: raw,
      id: this.safeString2(raw, 'id', 'withdraw_id'),
      txid: this.safeString(raw, 'tx_id'),
      timestamp: this.safeInteger(raw, 'created_time'),
      addressFrom: this.safeString(raw, 'source_address'),
      addressTo: this.safeString(raw, 'target_address'),
      tag: this.safeString(raw, 'extra'),
      type: this.translate({ withdraw: 'withdrawal' }, this.safeStringLower2(raw, 'side', 'token_side')),
      amount: this.safeNumber(raw, 'amount'),
      currency: this.safeText(raw, 'token') ?? currency?.code,
      status: this.parseTransactionStatus(this.safeString2(raw, 'trans_status', 'status')),
      updated: this.safeInteger(raw, 'updated_time'),
      fee: fee && this.parseFeeNumeric(fee),
    });
  }

  override parseTransactionStatus(status: Str): Str {
    return super.parseTransactionStatus(this.translate(transactionStatuses, status));
  }

  /**
   * USDC only, signed with the wallet's `privateKey`. The parameter `chainId` is required. `amount` has at most six
   * decimals. General retry settings never repeat it.
   */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const token = code?.toUpperCase();
    if (token && token !== 'USDC') throw new NotSupported(`${this.id} withdraw() only support USDC`);
    const terms = await this.prepareWithdrawal(token, address, tag, params, { network: true });
    const { currency, network } = terms;
    const [chainId, query] = this.handleParamString(terms.query, 'chainId');
    // The caller gives the id of a chain, while networks are keyed by code, so the code is looked
    // up by id. A missing chainId could match a network that has no id, which is why the next test
    // checks both values.
    const chainCode = Object.keys(currency.networks).find((key) => currency.networks[key]!.id === chainId);
    if (chainId === undefined || chainCode === undefined) {
      throw new BadRequest(`${this.id} withdraw() require chainId parameter`);
    }
    this.withoutNetwork('withdraw', currency, { network }, [chainCode]);
    const amountText = this.numberToString(amount);
    // The contract counts in whole millionths of USDC. The product is taken on text to keep
    // floating point out: 12.5 becomes 12500000, while 1.2345678 becomes 1234567.8 and is refused
    // rather than rounded. The pattern refuses a minus sign too.
    const millionths = Precise.stringMul(amountText, '1000000');
    if (!/^\d+$/.test(millionths)) {
      throw new BadRequest(`${this.id} withdraw() can only sign six decimals of the amount ${amountText}`);
    }
    // Asked for ahead of the withdrawal nonce, so a missing key ends the call before that request.
    const privateKey = this.requirePrivateKey(this.privateKey);

    const withdrawNonce = await this.getWithdrawNonce(terms.query);
    // The contract is part of the signed domain, so a signature made for the sandbox does not fit
    // the main network.
    const contractOption = this.options.sandboxMode
      ? 'sandboxVerifyingContractAddress'
      : 'verifyingContractAddress';
    const verifyingContract = this.safeString(this.options, contractOption);
    // This same object is signed and then sent, so the signature and the body cannot differ in
    // nonce or timestamp. `withdrawNonce` comes from the network, whereas `timestamp` is the local
    // clock in milliseconds.
    const message = {
      brokerId: this.brokerIdOf('keyBrokerId'),
      chainId: this.parseToInt(chainId),
      receiver: address,
      token,
      amount: millionths,
      withdrawNonce,
      timestamp: this.nonce(),
    };
    const domain = { name: 'Orderly', version: '1', chainId, verifyingContract };
    const response = await this.v1PrivatePostWithdrawRequest({
      signature: this.signMessage(this.ethEncodeStructuredData(domain, withdrawalTypes, message), privateKey),
      userAddress: address,
      verifyingContract,
      message,
      ...query,
    });
    // The currency is passed along to fill in the code when the answer names no token.
    return this.requireWithdrawalId(this.parseTransaction(this.recordOf(response.data), currency));
  }

  /**
   * Numbers withdrawals only; the nonce() that stamps each private request is a separate value.
   * The result is undefined if the answer holds no number.
   */
  async getWithdrawNonce(params: Dict = {}): Promise<Num> {
    const response = await this.v1PrivateGetWithdrawNonce(params);
    return this.safeInteger(response.data, 'withdraw_nonce');
  }

  hashMessage(message: Uint8Array): string {
    return this.ethHash(message);
  }

  signHash(hash: string, privateKey: string): string {
    return this.signWithKey(() => this.ethSignHash(hash, privateKey));
  }

  /**
   * Hashes first, because signHash expects a finished hash. withdraw() passes the encoded
   * structured data here, not plain text.
   */
  signMessage(message: Uint8Array, privateKey: string): string {
    return this.signHash(this.hashMessage(message), privateKey);
  }
}
