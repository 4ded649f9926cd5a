/*
 * Turns the exchange's wallet answers into balances, ledger entries and transactions, and sends
 * withdrawals. Amounts arrive counted in smallest units, so the markets are loaded first and
 * `safeRealAmount` then scales each sum by its currency's precision. The ledger and the list of
 * deposits and withdrawals read the same wallet history, the latter keeping two kinds of row. A
 * withdrawal goes the other way, from a real amount to smallest units, and its answer passes
 * through the same `parseTransaction` as the history. Network fees are scaled by the asset list's
 * own unit instead.
 */
import { ArgumentsRequired } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Currency,
  DepositAddress,
  DepositWithdrawFee,
  Dict,
  Int,
  LedgerEntry,
  Str,
  Strings,
  Transaction,
} from '../../base/records.ts';
import { BitmexOrders } from './orders.ts';

const ledgerTypes = {
  Withdrawal: 'transaction',
  RealisedPNL: 'margin',
  UnrealisedPNL: 'margin',
  Deposit: 'transaction',
  Transfer: 'transfer',
  AffiliatePayout: 'referral',
  SpotTrade: 'trade',
};

/**
 * Confirmed still counts as pending; Completed alone gives "ok". Ledger entries and transactions
 * share this table.
 */
const transactionStatuses = {
  Confirmed: 'pending',
  Canceled: 'canceled',
  Completed: 'ok',
  Pending: 'pending',
};

/** The wallet: its balance, its history, and money that comes or goes. */
export class BitmexFunds extends BitmexOrders {
  /**
   * The caller's params are spread after `currency: 'all'`, so they can narrow the answer to one
   * currency.
   */
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.privateGetUserMargin({ currency: 'all', ...params }));
  }

  /**
   * Each row is one currency. A currency that is not listed gets undefined sums rather than a raw
   * count that would look like a huge balance.
   */
  override parseBalance(response: Dict[]) {
    const balance = { info: response };
    for (const raw of this.recordsOf(response)) {
      const code = this.safeCurrencyCode(this.safeString(raw, 'currency'));
      this.addBalanceEntry(balance, code, {
        free: this.safeRealAmount(raw, 'availableMargin', code),
        total: this.safeRealAmount(raw, 'marginBalance', code),
      });
    }
    return this.safeBalance(balance);
  }

  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const response = await this.privateGetUserWalletHistory({
      count: limit,
      currency: currency?.id ?? 'all',
      ...params,
    });
    // No start time is put in the request; `since` goes to the parser alone, so it works on the
    // rows that `count` let through.
    return this.parseLedger(response, currency, since, limit);
  }

  parseLedgerEntryType(type: Str): Str {
    return this.translate(ledgerTypes, type);
  }

  /**
   * The direction is read from the sign of the raw amount, and the sign is then dropped. With a
   * precision of 0.00000001, a raw amount of -150000 becomes direction "out" and amount 0.0015.
   */
  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    const own = this.safeCurrency(this.safeString(raw, 'currency'), currency);
    // Undefined when the row has no fee or its currency is not listed, and the entry then has no
    // fee object. A fee of "0" is a non-empty string, so it is kept.
    const fee = this.safeRealAmount(raw, 'fee', own.code);
    return this.safeLedgerEntry(
      {
        info: raw,
        id: this.safeString(raw, 'transactID'),
        // Profit that is not yet realised has no time.
        timestamp: this.parse8601(raw.transactTime) ?? 0,
        direction: Precise.stringLt(this.safeString(raw, 'amount'), '0') ? 'out' : 'in',
        account: this.safeString(raw, 'account'),
        referenceId: this.safeString(raw, 'tx'),
        type: this.parseLedgerEntryType(this.safeString(raw, 'transactType')),
        amount: Precise.stringAbs(this.safeRealAmount(raw, 'amount', own.code)),
        after: this.safeRealAmount(raw, 'walletBalance', own.code),
        status: this.parseTransactionStatus(this.safeString(raw, 'transactStatus')),
        fee: fee && { cost: fee, currency: own.code },
      },
      own,
    );
  }

  override async fetchDepositsWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const response = await this.privateGetUserWalletHistory({
      currency: currency?.id ?? 'all',
      count: limit,
      ...params,
    });
    // The history mixes in profits, transfers and other rows, and they are dropped after `count`
    // has been applied. A limit of 10 can thus give 3 results if the other 7 rows were of
    // different kinds.
    const entries = this.filterByArray(
      this.recordsOf(response),
      'transactType',
      ['Withdrawal', 'Deposit'],
      false,
    );
    return this.parseTransactions(entries, currency, since, limit);
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  /**
   * Reads rows of the wallet history as well as the answer to a withdrawal. `currency` is the
   * fallback for a row that names none.
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency'), currency);
    const type = this.safeStringLower(raw, 'transactType');
    // Other kinds of row get no address at all. A deposit shows its address as `addressTo` only, a
    // withdrawal as both `address` and `addressTo`.
    const address = type === 'withdrawal' || type === 'deposit' ? this.safeString(raw, 'address') : undefined;
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'transactID'),
      txid: this.safeString(raw, 'tx'),
      type,
      currency: code,
      network: this.networkIdToCode(this.safeString(raw, 'network'), code),
      amount: this.parseNumber(Precise.stringAbs(this.safeRealAmount(raw, 'amount', code))),
      status: this.parseTransactionStatus(this.safeString(raw, 'transactStatus')),
      timestamp: this.parse8601(raw.transactTime),
      updated: this.parse8601(raw.timestamp),
      address: type === 'withdrawal' ? address : undefined,
      addressTo: address,
      fee: { currency: code, cost: this.parseNumber(this.safeRealAmount(raw, 'fee', code)) },
    });
  }

  /** With the credential `twofa` the request carries the one-time code. */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const { currency, networkId, query } = await this.prepareWithdrawal(code, address, tag, params, {
      network: true,
    });
    // The exchange takes whole smallest units, so a finer fraction is cut off and never rounded
    // up: with a unit of 0.00000001, 0.123456789 becomes 12345678.9 and then 12345678. `query`
    // comes last and can override the fields before it.
    const response = await this.privatePostUserRequestWithdrawal({
      currency: currency.id,
      amount: Math.trunc(this.convertFromRealAmount(currency.code, amount)),
      address,
      network: networkId ?? this.soleNetworkId(currency),
      otpToken: this.twofa ? this.oath() : undefined,
      ...query,
    });
    return this.requireWithdrawalId(this.parseTransaction(response, currency));
  }

  override async fetchDepositAddress(code: string, params: Dict = {}): Promise<DepositAddress> {
    await this.loadMarkets();
    const [network, query] = this.handleNetworkCodeAndParams(params);
    // Checked before the request is built, as there is no default network to fall back on.
    if (network === undefined)
      throw new ArgumentsRequired(`${this.id} fetchDepositAddress requires params["network"]`);
    const currency = this.currency(code);
    // The network id is looked up together with the currency. The result returns the caller's own
    // network code, not this id.
    const request = { currency: currency.id, network: this.networkCodeToId(network, currency.code) };
    const response = await this.privateGetUserDepositAddressInformation({ ...request, ...query });
    return {
      info: response,
      currency: code,
      network,
      address: this.checkAddress(this.safeText(response, 'address')),
      tag: this.safeText(response, 'memo'),
    };
  }

  override async fetchDepositWithdrawFees(codes?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    return this.parseDepositWithdrawFees(await this.publicGetWalletAssets(params), codes, 'asset');
  }

  /**
   * The fee stands in the network's record but its scale in the asset's, so both records are
   * handed to `scaledByAsset`.
   */
  override parseDepositWithdrawFee(raw: Dict, currency?: Currency): DepositWithdrawFee {
    const chains = this.safeRecords(raw, 'networks').map((chain) => ({
      network: this.networkIdToCode(this.safeString(chain, 'asset'), currency?.code),
      fee: this.scaledByAsset(raw, chain, 'withdrawalFee'),
    }));
    return this.feesOfChains(raw, chains);
  }
}
