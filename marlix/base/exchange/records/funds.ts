import { BadResponse } from '../../errors.ts';
import { Precise } from '../../precise.ts';
import type {
  Bool,
  BorrowRate,
  Conversion,
  Currency,
  DepositAddress,
  DepositAddresses,
  DepositWithdrawFee,
  DepositWithdrawFees,
  Dict,
  Int,
  LedgerEntry,
  Num,
  Str,
  Strings,
  Transaction,
  Transfer,
} from '../../records.ts';
import { withoutEmptyTexts } from '../../support/completion.ts';
import { CandlesLink } from './candles.ts';
import type { Items } from './parsing.ts';

/** What a withdrawal costs on one chain. */
interface ChainFee {
  /** The unified code. */
  network: Str;
  fee: Num;
  /** False unless it is given. */
  percentage?: Bool;
  /** Its fee is also that of the currency. */
  isDefault?: Bool;
}

/** By the exchange's item. */
const otherSides = new WeakMap<object, LedgerEntry | undefined>();

/** Money that comes, goes or is exchanged: ledger, transactions, transfers, conversions and their fees. */
export class FundsLink extends CandlesLink {
  /** Derives the balance before or after the entry, and whether it came in or went out. */
  safeLedgerEntry(entry: Dict, currency?: Currency): LedgerEntry {
    let amount = this.safeDecimal(entry, 'amount');
    let before = this.safeDecimal(entry, 'before');
    let after = this.safeDecimal(entry, 'after');
    let direction = this.safeDecimal(entry, 'direction');
    const isNegative = Precise.stringLt(amount, '0');
    const change = direction === 'out' && !isNegative ? Precise.stringNeg(amount) : amount;
    before ??= Precise.stringSub(after, change);
    after ??= Precise.stringAdd(before, change);
    if (direction === undefined && Precise.stringGt(before, after)) direction = 'out';
    if (direction === undefined && Precise.stringGt(after, before)) direction = 'in';
    if (isNegative) [direction, amount] = ['out', Precise.stringAbs(amount)];
    const timestamp = this.safeInteger(entry, 'timestamp');
    const fee = this.safeDict(entry, 'fee');
    return withoutEmptyTexts({
      id: this.safeString(entry, 'id'),
      timestamp,
      datetime: this.iso8601(timestamp),
      direction,
      account: this.safeString(entry, 'account'),
      referenceId: this.safeString(entry, 'referenceId'),
      referenceAccount: this.safeString(entry, 'referenceAccount'),
      type: this.safeString(entry, 'type'),
      currency: currency?.code ?? this.safeString(entry, 'currency'),
      amount: this.parseNumber(amount),
      before: this.parseNumber(before),
      after: this.parseNumber(after),
      status: this.safeString(entry, 'status'),
      fee: fee && this.parseFeeNumeric(fee),
      info: entry.info ?? {},
    });
  }

  /** One item of the exchange may hold several entries. Of a trade, the other side waits for `withOtherSides`. */
  parseLedger(data: Items, currency?: Currency, since?: Int, limit?: Int, params: Dict = {}): LedgerEntry[] {
    const entries = this.itemsOf(data).flatMap((raw) => {
      const entry = this.parseLedgerEntry(raw, currency);
      const other = this.parseOtherSide(raw);
      if (other === undefined) return entry;
      if (currency !== undefined) return entry.currency === currency.code ? entry : other;
      otherSides.set(raw, other);
      return entry;
    });
    return this.cutToCurrency(
      this.parseEach(entries, (entry) => entry, params),
      currency?.code,
      since,
      limit,
    );
  }

  /** What was given or got for the money of `parseLedgerEntry`, where the item tells both: with its id, without its fee. */
  protected parseOtherSide(raw: Dict): LedgerEntry | undefined {
    return undefined;
  }

  /** The finished ledger. Until then limits and pages count the exchange's items, not the entries made of them. */
  withOtherSides(entries: LedgerEntry[]): LedgerEntry[] {
    return entries.flatMap((entry) => {
      const other = otherSides.get(entry.info);
      if (other === undefined) return entry;
      otherSides.set(entry.info, undefined);
      return [entry, other];
    });
  }

  /** Of a ledger that is finished already, as a subclass gets it from its parent: other sides wait once more. */
  withoutOtherSides(entries: LedgerEntry[]): LedgerEntry[] {
    const seen = new Set<object>();
    return entries.filter((entry) => {
      const isSecond = otherSides.has(entry.info) && seen.has(entry.info);
      if (isSecond) otherSides.set(entry.info, entry);
      seen.add(entry.info);
      return !isSecond;
    });
  }

  parseTransactions(
    transactions: Items,
    currency?: Currency,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Transaction[] {
    const records = this.parseEach(transactions, (raw) => this.parseTransaction(raw, currency), params);
    return this.cutToCurrency(records, currency?.code, since, limit);
  }

  /** The record of a withdrawal just asked for. Without an id it must not pass for one that was sent. */
  requireWithdrawalId(withdrawal: Transaction): Transaction {
    return this.requireId(withdrawal, 'withdraw', 'withdrawal');
  }

  /** The same for a transfer. */
  requireTransferId(transfer: Transfer): Transfer {
    return this.requireId(transfer, 'transfer', 'transfer');
  }

  private requireId<Entry extends { id?: Str }>(record: Entry, methodName: string, kind: string): Entry {
    if (record.id) return record;
    throw new BadResponse(
      `${this.id} ${methodName}() got no ${kind} id in return. The money may be on its way: see the ${kind} history before trying again`,
    );
  }

  /** The same for whatever else shows that money has moved: the id of a loan, or the exchange's word of success. */
  requireProof(methodName: string, proof: Str | boolean): void {
    if (proof) return;
    throw new BadResponse(
      `${this.id} ${methodName}() got no confirmation in return. The money may have moved: see the account before trying again`,
    );
  }

  /** Lays what was asked for over the record of the answer, unless the option `fillResponseFromRequest` is off. */
  fillFromRequest<Entry extends object>(methodName: string, record: Entry, asked: Partial<Entry>): Entry {
    if (this.handleOption(methodName, 'fillResponseFromRequest') === false) return record;
    const given = Object.entries(asked).filter(([, value]) => value !== undefined);
    const timestamp = this.safeInteger(asked, 'timestamp');
    return {
      ...record,
      ...Object.fromEntries(given),
      ...(timestamp && { datetime: this.iso8601(timestamp) }),
    };
  }

  parseTransfers(
    transfers: Items,
    currency?: Currency,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Transfer[] {
    const records = this.parseEach(transfers, (raw) => this.parseTransfer(raw, currency), params);
    return this.cutToCurrency(records, currency?.code, since, limit);
  }

  parseBorrowRateHistory(response: Items, code?: Str, since?: Int, limit?: Int): BorrowRate[] {
    const rates = this.parseEach(response, (raw) => this.parseBorrowRate(raw));
    return this.cutToCurrency(rates, code, since, limit);
  }

  /** By currency, or as a list when `indexed` is false. */
  parseDepositAddresses(addresses: Items, codes?: Strings, indexed?: true, params?: Dict): DepositAddresses;
  parseDepositAddresses(addresses: Items, codes: Strings, indexed: false, params?: Dict): DepositAddress[];
  parseDepositAddresses(
    addresses: Items,
    codes?: Strings,
    indexed = true,
    params: Dict = {},
  ): DepositAddresses | DepositAddress[] {
    const records = this.parseEach(addresses, (raw) => this.parseDepositAddress(raw), params);
    const wanted = codes ? records.filter(({ currency }) => codes.includes(currency)) : records;
    return indexed ? this.indexBy(wanted, 'currency') : wanted;
  }

  depositWithdrawFee(info: any): DepositWithdrawFee {
    const unknown = { fee: undefined, percentage: undefined };
    return { info, withdraw: { ...unknown }, deposit: { ...unknown }, networks: {} };
  }

  /** The cost of a withdrawal: where nothing but a share is charged, that share, as a fraction. */
  protected feeOrShare(fixed: Num, share: Num): { fee: Num; percentage: boolean } {
    return fixed || !share ? { fee: fixed, percentage: false } : { fee: share, percentage: true };
  }

  /** The record of a currency whose withdrawals cost by chain; its own fee is that of the default or the only chain. */
  feesOfChains(info: any, chains: ChainFee[]): DepositWithdrawFee {
    const record = this.depositWithdrawFee(info);
    for (const { network, isDefault, ...terms } of chains) {
      const withdraw = { percentage: false, ...terms };
      if (network) record.networks[network] = { withdraw, deposit: { ...record.deposit } };
      if (isDefault || chains.length === 1) record.withdraw = { ...withdraw };
    }
    return record;
  }

  /** By currency code; in a dictionary the keys are currency ids. */
  parseDepositWithdrawFees(response: Items, codes?: Strings, currencyIdKey?: Str): DepositWithdrawFees {
    const fees: DepositWithdrawFees = {};
    for (const [id, raw] of this.itemsWithIds(response, currencyIdKey)) {
      if (!id) continue;
      const currency = this.safeCurrency(id);
      if (codes === undefined || codes.includes(currency.code)) {
        fees[currency.code] = this.parseDepositWithdrawFee(raw, currency);
      }
    }
    return fees;
  }

  /** Takes the fees of the only network, or of the currency's own one, as those of the currency. */
  assignDefaultDepositWithdrawFees(fee: DepositWithdrawFee, currency?: Currency): DepositWithdrawFee {
    const codes = Object.keys(fee.networks);
    const code = codes.length === 1 ? codes[0] : currency?.code;
    const network = code !== undefined && codes.includes(code) ? fee.networks[code] : undefined;
    if (network) {
      fee.withdraw = network.withdraw;
      fee.deposit = network.deposit;
    }
    return fee;
  }

  parseConversions(
    conversions: Items,
    code: Str,
    fromCurrencyKey: string,
    toCurrencyKey: string,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Conversion[] {
    const currencyOf = (raw: any, key: string) => {
      const id = this.safeString(raw, key);
      return id === undefined ? undefined : this.safeCurrency(id);
    };
    const parse = (raw: any) =>
      this.parseConversion(raw, currencyOf(raw, fromCurrencyKey), currencyOf(raw, toCurrencyKey));
    const sorted = this.sortBy(this.parseEach(conversions, parse, params), 'timestamp');
    const wanted = code === undefined ? undefined : this.safeCurrency(code).code;
    const records = sorted.filter(
      ({ fromCurrency, toCurrency }) =>
        wanted === undefined || fromCurrency === wanted || toCurrency === wanted,
    );
    return this.filterBySinceLimit(records, since, limit);
  }
}
