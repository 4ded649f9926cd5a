/*
 * Reads the wallet: balances, the ledger of transactions and deposit addresses. Balance and ledger
 * rows name their asset by number, so assetOf() looks it up in the index that loadMarkets() keeps
 * in the options; that is why the markets are loaded before a row is parsed. Deposit addresses go
 * by the asset's symbol and network instead.
 */
import { Precise } from '../../base/precise.ts';
import type { Currency, DepositAddress, Dict, Int, LedgerEntry, Str } from '../../base/records.ts';
import { DeltaOrders } from './orders.ts';

/**
 * Kinds that only the direction table lists, such as perpetual_futures_funding, have no entry here
 * and are left to translate().
 */
const ledgerTypes = {
  pnl: 'pnl',
  deposit: 'transaction',
  withdrawal: 'transaction',
  commission: 'fee',
  conversion: 'trade',
  referral_bonus: 'referral',
  commission_rebate: 'rebate',
};

/** Of amounts that are not below zero. */
const ledgerDirections = {
  deposit: 'in',
  commission_rebate: 'in',
  referral_bonus: 'in',
  pnl: 'in',
  withdrawal_cancellation: 'in',
  promo_credit: 'in',
  conversion: 'in',
  withdrawal: 'out',
  commission: 'out',
  perpetual_futures_funding: 'out',
};

/** The balance, the ledger and deposit addresses. */
export class DeltaFunds extends DeltaOrders {
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.privateGetWalletBalances(params));
  }

  override parseBalance(response: Dict) {
    const balance = { info: response };
    for (const raw of this.resultsOf(response)) {
      // An asset missing from the index is kept under its number in place of a code, so its
      // balance is not lost.
      this.addBalanceEntry(balance, this.assetOf(raw)?.code ?? this.safeText(raw, 'asset_id'), {
        total: this.safeString(raw, 'balance'),
        free: this.safeString(raw, 'available_balance'),
      });
    }
    return this.safeBalance(balance);
  }

  /**
   * The index is a plain object whose keys are text, so the number is read as a string.
   */
  private assetOf(raw: Dict): Currency | undefined {
    return this.safeValue(this.options.currenciesByNumericId, this.safeString(raw, 'asset_id', ''));
  }

  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // The filter takes the currency's number, not its code. Without a code the currency is empty
    // and `asset_ids` is undefined.
    const request = this.historyRequest({ asset_ids: currency?.numericId }, since, limit, params);
    const response = await this.privateGetWalletTransactions(request);
    return this.parseLedger(this.resultsOf(response), currency, since, limit);
  }

  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    const type = this.safeString(raw, 'transaction_type', '');
    const amount = this.safeString(raw, 'amount');
    const after = this.safeString(raw, 'balance');
    // A negative amount means 'out' whatever the type; otherwise the table decides. The balance
    // before is the one after less the amount, but not below zero: amount -5 and balance 95 give
    // 100, amount 30 and balance 100 give 70, and amount 25 with balance 10 gives 0, not -15.
    const entry = {
      info: raw,
      id: this.safeString(raw, 'uuid'),
      timestamp: this.parse8601(raw.created_at),
      direction: Precise.stringLt(amount, '0') ? 'out' : this.safeString(ledgerDirections, type),
      referenceId: this.safeString(raw.meta_data, 'transaction_id'),
      type: this.parseLedgerEntryType(type),
      amount,
      before: Precise.stringMax('0', Precise.stringSub(after, amount)),
      after,
      status: 'ok',
    };
    // The asset named by the row wins over the currency that was asked for.
    return this.safeLedgerEntry(entry, this.assetOf(raw) ?? currency);
  }

  parseLedgerEntryType(type: Str): Str {
    return this.translate(ledgerTypes, type);
  }

  override async fetchDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [network, query] = this.handleNetworkCodeAndParams(params);
    // The upper-casing lets a caller write trc20; the networks in DeltaCore's options give
    // 'TRC20(TRON)' for TRC20.
    const request = {
      asset_symbol: currency.id,
      network: this.networkCodeToId(network?.toUpperCase(), currency.code),
    };
    const response = await this.privateGetDepositsAddress({ ...request, ...query });
    // The network asked for is handed on, so that the answer's own network can be checked against
    // it.
    return this.checkDepositNetwork(this.parseDepositAddress(this.resultOf(response), currency), network);
  }

  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    const code = this.safeCurrencyCode(this.safeString(raw, 'asset_symbol'), currency);
    return {
      info: raw,
      currency: code,
      network: this.networkIdToCode(this.safeString(raw, 'network'), code),
      address: this.checkAddress(this.safeString(raw, 'address')),
      tag: this.safeText(raw, 'memo'),
    };
  }
}
