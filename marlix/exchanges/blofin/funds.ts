/*
 * Reads balances, trading fees, deposits, withdrawals and ledger entries of an account, and moves
 * money between accounts. The fetch methods load the markets first, since accounts and currencies
 * are resolved from loaded data, then build a request, send it and hand the raw records to the
 * parse methods. Histories share one pattern: the start of the range goes out as `before`, its end
 * as `after`, and a call that wants pages goes to a paginating helper instead. The tables at the
 * top turn the exchange's numeric codes into unified words.
 */
import { Precise } from '../../base/precise.ts';
import { DECIMAL_PLACES, ROUND } from '../../base/precision.ts';
import type {
  Balance,
  Currency,
  Dict,
  Int,
  LedgerEntry,
  Market,
  Str,
  TradingFee,
  Transaction,
  Transfer,
} from '../../base/records.ts';
import { BlofinMarketData } from './marketData.ts';

/**
 * Deposits and withdrawals need separate tables because the same code means different things: 3 is
 * still pending for a deposit but done for a withdrawal.
 */
const depositStates = { 0: 'pending', 1: 'ok', 2: 'failed', 3: 'pending' };
const withdrawalStates = { 0: 'pending', 2: 'failed', 3: 'ok', 4: 'failed', 6: 'pending', 7: 'pending' };

const ledgerTypes = {
  1: 'transfer',
  2: 'trade',
  3: 'trade',
  4: 'rebate',
  5: 'trade',
  6: 'transfer',
  7: 'trade',
  8: 'fee',
  9: 'trade',
  10: 'trade',
  11: 'trade',
};

/**
 * The keys serve as operation names for paging, the values as the names of the methods called on
 * `this`. `as const` keeps both literal, so that the lookup by operation stays typed.
 */
const histories = {
  fetchDeposits: 'privateGetAssetDepositHistory',
  fetchWithdrawals: 'privateGetAssetWithdrawalHistory',
} as const;

/** Balances, and money that comes, goes or changes accounts. */
export class BlofinFunds extends BlofinMarketData {
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    // Without an account in the parameters or options, the swap account is read, which has an
    // endpoint of its own. The other accounts share one endpoint and are told apart by
    // `accountType`.
    const [account = 'swap', query] = this.handleOptionAndParams2(
      params,
      'fetchBalance',
      'accountType',
      'type',
    );
    if (account === 'swap') return this.parseBalanceByType(await this.privateGetAccountBalance(query));
    const accountType = this.translate(this.options.accountsByType, account);
    return this.parseBalanceByType(await this.privateGetAssetBalances({ accountType, ...query }));
  }

  /**
   * The shape of `data` decides, not the account asked for: a list holds one record per currency,
   * while an object keeps its currencies under `details`.
   */
  parseBalanceByType(response: Dict): Balance {
    return Array.isArray(response.data) ? this.parseFundingBalance(response) : this.parseBalance(response);
  }

  /** Reads the account that contracts are traded in. */
  override parseBalance(response: Dict) {
    const balance = { info: response, timestamp: this.safeInteger(response.data, 'ts') };
    for (const raw of this.safeRecords(response.data, 'details')) {
      const total = this.safeText(raw, 'equity');
      const free = this.safeText(raw, 'available');
      // The pair of total and free is used only when both are there. These are strings, so an
      // equity of '0' still counts as present. Otherwise the entry falls back to `availableEquity`
      // and `frozen`.
      this.addBalanceEntry(
        balance,
        this.safeCurrencyCode(this.safeString(raw, 'currency')),
        total && free
          ? { total, free }
          : { free: this.safeString(raw, 'availableEquity'), used: this.safeString(raw, 'frozen') },
      );
    }
    return this.safeBalance(balance);
  }

  parseFundingBalance(response: Dict): Balance {
    const balance = { info: response };
    for (const raw of this.safeRecords(response, 'data')) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'currency')), {
        total: this.safeString(raw, 'balance'),
        free: this.safeString(raw, 'available'),
        used: this.safeString(raw, 'frozen'),
      });
    }
    return this.safeBalance(balance);
  }

  /** The exchange writes what it charges below zero. */
  parseTradingFee(raw: Dict, market?: Market): TradingFee {
    // A charge of '-0.0006' becomes 0.0006, and a rebate, which is positive in the record, becomes
    // negative. `makerU` and `takerU` are read only when the plain fields give nothing.
    return {
      info: raw,
      symbol: this.safeSymbol(undefined, market),
      maker: this.parseNumber(Precise.stringNeg(this.safeString2(raw, 'maker', 'makerU'))),
      taker: this.parseNumber(Precise.stringNeg(this.safeString2(raw, 'taker', 'takerU'))),
    };
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionHistory('fetchDeposits', code, since, limit, params);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionHistory('fetchWithdrawals', code, since, limit, params);
  }

  private async fetchTransactionHistory(
    operation: keyof typeof histories,
    code: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<Transaction[]> {
    await this.loadMarkets();
    if (this.wantsPages(operation, params)) {
      return this.fetchPaginatedCallDynamic(operation, code, since, limit, params);
    }
    const currency = this.currencyOrNull(code);
    const terms = { currency: currency?.id, before: this.justBefore(since), limit };
    // `paginate` is taken out here, so that an explicit `paginate: false` is not sent to the
    // exchange as a filter.
    const [request, query] = this.handleUntilOption('after', terms, this.omit(params, 'paginate'));
    const response = await this[histories[operation]]({ ...request, ...query });
    // The exchange's own `type` and `currency` must not take the place of ours.
    return this.parseTransactions(
      response.data,
      currency,
      since,
      limit,
      this.omit(query, 'type', 'currency'),
    );
  }

  /**
   * The presence of `withdrawId` decides everything that differs: the id, the type and the table
   * of states. So state '3' gives 'ok' on a record with a `withdrawId` and 'pending' on one
   * without.
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const withdrawalId = this.safeText(raw, 'withdrawId');
    const address = this.safeString(raw, 'address');
    const tag = this.safeString(raw, 'tag');
    return this.withDatetimes({
      info: raw,
      id: withdrawalId ?? this.safeString(raw, 'depositId'),
      type: withdrawalId ? 'withdrawal' : 'deposit',
      status: this.translate(withdrawalId ? withdrawalStates : depositStates, this.safeString(raw, 'state')),
      currency: this.safeCurrencyCode(this.safeString(raw, 'currency'), currency),
      amount: this.safeNumber(raw, 'amount'),
      txid: this.safeString(raw, 'txId'),
      timestamp: this.safeInteger(raw, 'ts'),
      address,
      addressTo: address,
      tag,
      tagTo: tag,
      fee: {
        currency: this.safeCurrencyCode(this.safeString(raw, 'feeCurrency')),
        cost: this.safeNumber(raw, 'fee'),
      },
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
      return this.fetchPaginatedCallDynamic('fetchLedger', code, since, limit, params);
    }
    const currency = this.currencyOrNull(code);
    const terms = { limit, currency: currency?.id, before: this.justBefore(since) };
    const [request, query] = this.handleUntilOption('after', terms, params);
    const response = await this.privateGetAssetBills({ ...request, ...query });
    return this.parseLedger(response.data, currency, since, limit);
  }

  /**
   * The record's own `type` code is looked up in `ledgerTypes`, so 1 and 6 both give 'transfer'
   * and 8 gives 'fee'. No status is read from the record: each entry counts as 'ok'.
   */
  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    return this.safeLedgerEntry(
      {
        info: raw,
        id: this.safeString(raw, 'transferId'),
        referenceId: this.safeString(raw, 'clientId'),
        type: this.translate(ledgerTypes, this.safeString(raw, 'type')),
        amount: this.safeString(raw, 'amount'),
        timestamp: this.safeInteger(raw, 'ts'),
        status: 'ok',
      },
      this.safeCurrency(this.safeString(raw, 'currency'), currency),
    );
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
    // Rounding to eight decimals turns 0.123456789 into 0.12345679. `params` come last, so a field
    // given there replaces the one built here.
    const response = await this.privatePostAssetTransfer({
      currency: currency.id,
      // The precision of a currency stems from the markets here, whose steps count contracts, not coins.
      amount: this.decimalToPrecision(amount, ROUND, 8, DECIMAL_PLACES),
      fromAccount: this.translate(this.options.accountsByType, fromAccount),
      toAccount: this.translate(this.options.accountsByType, toAccount),
      ...params,
    });
    return this.requireTransferId(this.parseTransfer(this.recordOf(response.data), currency));
  }

  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    return { info: raw, id: this.safeText(raw, 'transferId') };
  }
}
