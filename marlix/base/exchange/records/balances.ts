import { NotSupported } from '../../errors.ts';
import { Precise } from '../../precise.ts';
import type { BalanceEntry, Balance, Dict, Num, Str } from '../../records.ts';
import { pageError } from '../../refusals.ts';
import { withDatetimes } from '../../support/completion.ts';
import { typesOfMarkets } from '../setup/settings.ts';
import { OrdersLink } from './orders.ts';

const notCurrencies = new Set(['info', 'timestamp', 'datetime', 'free', 'used', 'total', 'debt']);

/** Completes balances. */
export class BalancesLink extends OrdersLink {
  account(): BalanceEntry {
    return { free: undefined, used: undefined, total: undefined };
  }

  /** Puts an entry under its code, for `safeBalance` to finish; one that stands there already is added to it. */
  addBalanceEntry(balance: Dict, code: Str, entry: Dict): void {
    if (code === undefined) return;
    const present = this.safeDict(balance, code);
    if (present === undefined) {
      balance[code] = entry;
      return;
    }
    const first = this.balanceAmounts(present);
    const second = this.balanceAmounts(entry);
    const sum: Dict = {
      free: Precise.stringAdd(first.free, second.free),
      used: Precise.stringAdd(first.used, second.used),
      total: Precise.stringAdd(first.total, second.total),
    };
    const debt = Precise.stringAdd(first.debt, second.debt) ?? first.debt ?? second.debt;
    if (debt !== undefined) sum.debt = debt;
    balance[code] = sum;
  }

  /**
   * Refuses an account that the exchange does not have: the main one would take its place, and be counted twice. The
   * types of markets pass, and the names that the adapter knows.
   */
  protected checkAccountType(methodName: string, type: Str, ...known: string[]): void {
    if (!type || typesOfMarkets.has(type.toLowerCase()) || known.includes(type.toLowerCase())) return;
    throw new NotSupported(`${this.id} ${methodName}() does not support the type ${type}`);
  }

  /** Completes every entry, in place, and adds the maps from code to amount. */
  safeBalance(balance: Dict): Balance {
    // An answer that stayed text, such as a proxy's page, would pass for an empty account.
    if (typeof balance.info === 'string') {
      throw pageError(
        `${this.id} got an answer that is no balance: ${this.redact(balance.info).slice(0, 200)}`,
      );
    }
    const free: Dict = {};
    const used: Dict = {};
    const total: Dict = {};
    const debts: { [code: string]: Num } = {};
    for (const code of Object.keys(balance)) {
      const entry = notCurrencies.has(code) ? undefined : this.safeDict(balance, code);
      if (entry === undefined) continue;
      const amounts = this.balanceAmounts(entry);
      free[code] = entry.free = this.parseNumber(amounts.free);
      used[code] = entry.used = this.parseNumber(amounts.used);
      total[code] = entry.total = this.parseNumber(amounts.total);
      if (amounts.debt !== undefined) debts[code] = entry.debt = this.parseNumber(amounts.debt);
    }
    Object.assign(balance, { free, used, total });
    if (!this.isEmpty(debts)) balance.debt = debts;
    return withDatetimes(balance) as Balance;
  }

  /** Of free, used and total, any two give the third. */
  private balanceAmounts(entry: Dict) {
    let total = this.safeDecimal(entry, 'total');
    let free = this.safeDecimal(entry, 'free');
    let used = this.safeDecimal(entry, 'used');
    total ??= Precise.stringAdd(free, used);
    free ??= Precise.stringSub(total, used);
    used ??= Precise.stringSub(total, free);
    return { free, used, total, debt: this.safeDecimal(entry, 'debt') };
  }
}
