/*
 * Reads balances and ledger entries for the spot, margin and swap accounts. `routeOf` picks the
 * family, which selects the endpoint from one of the two tables and tells where the answer keeps
 * its records. The parsing methods serve all three families by trying the field names of both
 * APIs.
 */
import type { Currency, Dict, Int, LedgerEntry, Str } from '../../base/records.ts';
import { DigifinexOrderQueries } from './orderQueries.ts';

/**
 * The keys must cover every `Family`, because the result of `routeOf` is used as the index without
 * a check.
 */
const balanceEndpoints = {
  spot: 'privateSpotGetSpotAssets',
  margin: 'privateSpotGetMarginAssets',
  swap: 'privateSwapGetAccountBalance',
} as const;

const ledgerEndpoints = {
  spot: 'privateSpotGetSpotFinancelog',
  margin: 'privateSpotGetMarginFinancelog',
  swap: 'privateSwapGetAccountFinanceRecord',
} as const;

/** The balance and the ledger of each account. */
export class DigifinexBalance extends DigifinexOrderQueries {
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    // With no market, the parameters and options alone decide: type "spot" with `margin: true`
    // gives the margin family.
    const { family, query } = this.routeOf('fetchBalance', undefined, params);
    const response = await this[balanceEndpoints[family]](query);
    return this.parseBalance(this.listOf(response, family === 'swap' ? 'data' : 'list'));
  }

  override parseBalance(entries: Dict[]) {
    const balance = { info: entries };
    for (const raw of entries) {
      // The second key of each pair is read when the first is missing.
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'currency')), {
        free: this.safeString2(raw, 'free', 'avail_balance'),
        total: this.safeString2(raw, 'total', 'equity'),
      });
    }
    return this.safeBalance(balance);
  }

  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const { family, marketType, query } = this.routeOf('fetchLedger', undefined, params);
    const isSwap = family === 'swap';
    // Pairs take seconds and swaps milliseconds: a `since` of 1700000000999 becomes a `start_time`
    // of 1700000000, but stays whole as `start_timestamp`. For swaps a limit of 250 is cut to 100.
    const [range, rest] = this.rangeOf(family, undefined, since, limit, query);
    const request = {
      ...range,
      market: marketType,
      [isSwap ? 'currency' : 'currency_mark']: currency?.id,
    };
    const { data } = this.recordOf(await this[ledgerEndpoints[family]]({ ...request, ...rest }));
    // For swaps `data` is itself the list; the other two hold it under `finance`.
    return this.parseLedger(isSwap ? data : this.safeRecords(data, 'finance'), currency, since, limit);
  }

  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    // `time` is in seconds and is scaled to milliseconds, while `timestamp` is taken as it is.
    const entry = {
      info: raw,
      timestamp: this.safeTimestamp(raw, 'time') ?? this.safeInteger(raw, 'timestamp'),
      type: this.parseLedgerEntryType(this.safeString2(raw, 'type', 'finance_type')),
      amount: this.safeString2(raw, 'num', 'change'),
      after: this.safeString(raw, 'balance'),
    };
    return this.safeLedgerEntry(
      entry,
      this.safeCurrency(this.safeString2(raw, 'currency_mark', 'currency'), currency),
    );
  }

  /** None of the exchange's types has a unified name. */
  parseLedgerEntryType(type: Str): Str {
    return type;
  }
}
