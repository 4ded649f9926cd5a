/*
 * Handles money entering and leaving the account: it gives the deposit address, signs and sends
 * withdrawals, and turns the exchange's payment and trade records into transactions and ledger
 * entries. A withdrawal passes its coin, address and fee checks before anything is signed, because
 * amount, highest fee and address all go into the signed bytes. Deposits, withdrawals and the
 * ledger read the same capital history; the first two pick out their own type, while the ledger
 * keeps every type and adds the trading history. Small tables translate the raw types and
 * statuses.
 */
import { BadResponse, InvalidAddress, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import { DECIMAL_PLACES, TRUNCATE } from '../../base/precision.ts';
import type { Currency, Dict, Int, LedgerEntry, Str, Transaction } from '../../base/records.ts';
import { HibachiBalance } from './balance.ts';
import { COIN, NETWORK } from './tables.ts';

/**
 * The signed message names the coin by this number, while the request body names it by its text.
 */
const COIN_NUMBER = 1;
/**
 * Amounts are cut to this many places and also scaled by it for signing, so both uses must keep
 * the same value.
 */
const COIN_DECIMALS = 6;

const transactionTypes = {
  deposit: 'transaction',
  withdrawal: 'transaction',
  'transfer-in': 'transfer',
  'transfer-out': 'transfer',
};
const typesOfPayments = { fetchDeposits: 'deposit', fetchWithdrawals: 'withdrawal' };
const transactionStatuses = { pending: 'pending', claimable: 'pending', completed: 'ok', failed: 'canceled' };
/**
 * The field that names the other side of a transfer: the sender for an incoming one, the receiver
 * for an outgoing one. Deposits and withdrawals have no entry.
 */
const otherAccountKeys = { 'transfer-in': 'srcAccountId', 'transfer-out': 'receivingAccountId' };

/** Money that comes or goes. */
export class HibachiFunds extends HibachiBalance {
  /** USDT on ARBITRUM only. The parameter `publicKey` is that of the account. */
  override async fetchDepositAddress(code: string, params: Dict = {}) {
    this.checkCoin('fetchDepositAddress', code);
    // The network is taken out of the parameters here, so it is not sent; it is only handed to the
    // check of the finished address below.
    const [network, { publicKey, ...query }] = this.handleNetworkCodeAndParams(params);
    const response = await this.privateGetCapitalDepositInfo({ publicKey, ...this.withAccount(query) });
    const address = this.checkAddress(this.safeString(response, 'depositAddressEvm'));
    return this.checkDepositNetwork({ info: response, currency: COIN, network: NETWORK, address }, network);
  }

  /**
   * The comparison is exact, so "usdt" is refused as well.
   */
  private checkCoin(methodName: string, code: Str): void {
    this.checkRequiredArgument(methodName, code, 'code');
    if (code !== COIN) throw new NotSupported(`${this.id} ${methodName}() supports ${COIN} only`);
  }

  /** USDT on ARBITRUM only; the exchange gives no id. General retry settings never repeat it. */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ): Promise<Transaction> {
    this.checkCoin('withdraw', code);
    // Takes the address with or without "0x" and in either case, but captures only the 40 digits,
    // because the message and the request both use them bare. The anchors refuse anything longer
    // or shorter.
    const withdrawAddress = /^(?:0x)?([\da-f]{40})$/i.exec(address)?.[1];
    if (withdrawAddress === undefined) {
      throw new InvalidAddress(`${this.id} withdraw() requires an address of 40 hexadecimal digits`);
    }
    const accountId = this.getAccountId();
    const { query } = await this.prepareWithdrawal(code, address, tag, params, { network: [NETWORK] });
    // The fee is asked for at each withdrawal because it is signed as the highest fee allowed.
    const fee = this.safeText((await this.publicGetMarketExchangeInfo(query)).feeConfig, 'withdrawalFees');
    if (fee === undefined)
      throw new BadResponse(`${this.id} withdraw() was not told the fee, and has sent nothing`);
    // Both are cut once, and the same strings go into the message and the body, so the signature
    // matches what is sent. An amount of 1.2345678 becomes "1.234567".
    const [quantity, maxFees] = [this.cutToCoin(amount), this.cutToCoin(fee)];
    const message = this.encodeWithdrawMessage(quantity, maxFees, withdrawAddress);
    const signature = this.signMessage(message, this.privateKey);
    // The first object holds what belongs to the signature, the second what it does not cover. The
    // caller's remaining parameters come last there, so they replace the values before them.
    const response = await this.privatePostCapitalWithdraw(
      this.withUnsigned(
        { coin: COIN, withdrawAddress, quantity, maxFees, signature },
        { accountId, network: NETWORK.toLowerCase(), selfWithdrawal: false, ...query },
      ),
    );
    // Built from what was sent: the amount is the cut one, the fee is the highest one signed for,
    // and the time is the local clock after the answer.
    return this.withDatetimes({
      info: response,
      type: 'withdrawal',
      timestamp: this.milliseconds(),
      currency: code,
      amount: this.parseNumber(quantity),
      network: NETWORK,
      addressTo: withdrawAddress,
      status: 'pending',
      fee: { currency: COIN, cost: this.parseNumber(maxFees) },
    });
  }

  /**
   * Truncates instead of rounding, so a withdrawal never exceeds the amount asked for: 0.9999999
   * gives "0.999999", not 1.
   */
  private cutToCoin(amount: number | string): string {
    return this.decimalToPrecision(amount, TRUNCATE, COIN_DECIMALS, DECIMAL_PLACES);
  }

  /** The address comes without "0x". */
  encodeWithdrawMessage(amount: number | string, maxFees: number | string, address: string): Uint8Array {
    // The layout is fixed at 40 bytes: 4 for the coin, 8 for the amount, 8 for the fee and 20 for
    // the address, numbers big-endian. An amount of 2.5 is written as 2500000. Another order or
    // width would be another message, and the signature would no longer fit the request.
    return this.binaryConcat(
      this.numberToBE(COIN_NUMBER, 4),
      this.numberToBE(this.scaledInteger(amount, COIN_DECIMALS), 8),
      this.numberToBE(this.scaledInteger(maxFees, COIN_DECIMALS), 8),
      this.base16ToBinary(address),
    );
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionsOf('fetchDeposits', code, since, limit, params);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionsOf('fetchWithdrawals', code, since, limit, params);
  }

  private async fetchTransactionsOf(
    methodName: keyof typeof typesOfPayments,
    code: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ) {
    const response = await this.privateGetCapitalHistory(this.withAccount(params));
    const payments = this.safeRecords(response, 'transactions');
    // The type is filtered before the limit is applied, so payments of other types cannot use up
    // the limit.
    const wanted = this.filterBy(payments, 'transactionType', typesOfPayments[methodName]);
    return this.parseTransactions(
      wanted,
      this.safeCurrency(code),
      this.startOfAnswer(methodName, params, since),
      limit,
    );
  }

  /** Of a whole list, entries from before its start are left out once they have shown that the answer reaches back to it. */
  private startOfAnswer(methodName: string, params: Dict, since: Int): Int {
    return this.wantsPages(methodName, params) ? undefined : since;
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const type = this.safeString(raw, 'transactionType');
    const address = this.safeString(raw, 'withdrawalAddress');
    // Deposits and withdrawals keep their own type, since the table would make both "transaction";
    // other types go through it, so "transfer-in" becomes "transfer". The one address in the
    // record fills both address fields.
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'id'),
      txid: this.safeString(raw, 'transactionHash'),
      timestamp: this.safeTimestamp2(raw, 'timestamp', 'timestampSec'),
      type: type === 'deposit' || type === 'withdrawal' ? type : this.parseTransactionType(type),
      currency: COIN,
      amount: this.safeNumber(raw, 'quantity'),
      network: NETWORK,
      address,
      addressTo: address,
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
    });
  }

  parseTransactionType(type: Str): Str {
    return this.translate(transactionTypes, type);
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const request = this.withAccount(params);
    // Both histories are asked for at once, and if either request fails the whole call fails, so
    // half a ledger is not returned as a full one.
    const [capital, trading] = await Promise.all([
      this.privateGetCapitalHistory(request),
      this.privateGetTradeAccountTradingHistory(request),
    ]);
    const items = [
      ...this.safeRecords(capital, 'transactions'),
      ...this.safeRecords(trading, 'tradingHistory'),
    ];
    const start = this.startOfAnswer('fetchLedger', params, since);
    return this.parseLedger(items, this.currency(COIN), start, limit);
  }

  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    const type = this.safeText(raw, 'transactionType');
    // A record without a transaction type comes from a trade; this is the only thing that tells
    // the two kinds apart once the lists are joined.
    const details = type === undefined ? this.tradeInLedger(raw) : this.paymentInLedger(raw, type);
    const entry = { info: raw, id: this.safeString(raw, 'id'), account: this.accountId, currency: COIN };
    return this.safeLedgerEntry({ ...entry, ...details }, currency);
  }

  private tradeInLedger(raw: Dict): Dict {
    const profit = this.safeString(raw, 'realizedPnl');
    // The amount has no sign, and the direction carries it: a profit of "-1.5" becomes "out" with
    // "1.5", while "0" counts as "in". The fee is given beside the amount and is not subtracted
    // from it.
    return {
      timestamp: this.safeTimestamp(raw, 'timestamp'),
      type: 'trade',
      direction: Precise.stringLt(profit, '0') ? 'out' : 'in',
      amount: Precise.stringAbs(profit),
      fee: { currency: COIN, cost: this.safeString(raw, 'fee') },
      status: 'ok',
    };
  }

  private paymentInLedger(raw: Dict, type: string): Dict {
    // Only the two incoming types give "in"; every other type counts as "out". A "transfer-in" of
    // 10 becomes a "transfer" going "in" with amount "10", and its other account is read from
    // srcAccountId.
    return {
      timestamp: this.safeTimestamp2(raw, 'timestamp', 'timestampSec'),
      type: this.parseTransactionType(type),
      direction: type === 'deposit' || type === 'transfer-in' ? 'in' : 'out',
      amount: this.safeString(raw, 'quantity'),
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      referenceAccount: this.safeString(raw, this.safeString(otherAccountKeys, type, '')),
      referenceId: this.safeString(raw, 'transactionHash'),
    };
  }
}
