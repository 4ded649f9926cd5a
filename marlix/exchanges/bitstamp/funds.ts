/*
 * Reads deposits, withdrawals, ledger entries and withdrawal fees, and sends withdrawals and
 * transfers between the main account and sub-accounts. Deposits and ledger entries come from the
 * one list of movements that movementsRequest asks for, while fetchWithdrawals asks a list of
 * withdrawal requests. A movement can keep its amount under the id of its currency, so parsing
 * looks for the key with a nonzero amount and takes currency and sign from it. Ledger entries of
 * trades go through parseTrade, the others through parseTransaction. The methods that read lists
 * load the markets before they look up a currency.
 */
import type { Endpoint } from '../../base/endpoints.ts';
import { BadRequest, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import { TRUNCATE } from '../../base/precision.ts';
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
  Transfer,
} from '../../base/records.ts';
import { coinIds } from './endpoints.ts';
import { BitstampOrders } from './orders.ts';

/**
 * Of these only '2' takes the way through parseTrade in parseLedgerEntry; the others are read as
 * transactions.
 */
const ledgerTypes = { '0': 'transaction', '1': 'transaction', '2': 'trade', '14': 'transfer' };
/** Market trades, simple purchases and conversions of small balances. */
const typesWithTwoSides = new Set(['2', '36', '53', '55']);
/**
 * In parseTransaction a record without a type counts as '1', and a type outside this table gives
 * undefined.
 */
const transactionTypes = { '0': 'deposit', '1': 'withdrawal' };
/**
 * Several codes share one status, so the code cannot be told back from the result; `info` still
 * holds it.
 */
const transactionStatuses = {
  '0': 'pending',
  '1': 'pending',
  '2': 'ok',
  '3': 'canceled',
  '4': 'failed',
  '11': 'failed',
};
const transferStatuses = { ok: 'ok', error: 'failed' };

/** The coins whose withdrawals take a tag, each with its field. */
const tagFields = { XRP: 'destination_tag', XLM: 'memo_id', HBAR: 'memo_id' };

/** In seconds. */
const LONGEST_TIMEDELTA = 50_000_000;

/** What a movement holds beside the amounts under the ids of currencies. */
const plainMovementKeys = ['fee', 'price', 'datetime', 'type', 'status', 'id', 'amount', 'address'];

/** Money that comes, goes or changes accounts. */
export class BitstampFunds extends BitstampOrders {
  override async fetchDepositsWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const response = await this.privatePostUserTransactions(this.movementsRequest(since, limit, params));
    // The limit sent with the request counts movements of other types too, trades for example, so
    // fewer than `limit` may be left after this filter.
    return this.parseTransactions(this.movementsOfTypes(response, '0', '1'), currency, since, limit);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // Whole seconds since a time, rounded up so that the window does not open after it: 90,500 ms
    // ago gives 91. No time counts as endlessly long ago and is cut to the longest span further
    // down.
    const ageOf = (time: Int) =>
      time === undefined ? Infinity : Math.ceil((this.milliseconds() - time) / 1000);
    // A part of a longer history is refused when its start lies more than 50,000,000 seconds back,
    // about 578 days. Were it shortened like a plain call, the caller would take the gap for a
    // time without withdrawals.
    if (this.isPartOfHistory(params) && ageOf(this.startOfCaller(params, since)) > LONGEST_TIMEDELTA) {
      throw new BadRequest(
        `${this.id} fetchWithdrawals() reaches back 578 days: use fetchDepositsWithdrawals() for older ones`,
      );
    }
    // The parts of a history have no start here: counted back from when the request arrives, it would come too late.
    const timedelta = Math.min(ageOf(since), LONGEST_TIMEDELTA);
    // `params` come last, so a `timedelta` given by the caller wins over the computed one.
    const response = await this.privatePostWithdrawalRequests({ timedelta, ...params });
    // The `type` of such a request is not that of a movement.
    const withdrawals = this.parseEach(response, (raw) => this.parseTransaction(raw), { type: 'withdrawal' });
    // The request names neither a currency nor a limit, so both are applied here, as is the exact
    // `since` in milliseconds.
    return this.cutToCurrency(withdrawals, currency?.code, since, limit);
  }

  /** A movement that does not name its currency lists many, all but one with the amount zero. */
  getCurrencyIdFromTransaction(raw: Dict): Str {
    // With { usd: '0.00', btc: '0.5', eur: '0.00' } the result is "btc". A record with no nonzero
    // amount gives undefined, which callers have to expect.
    return this.safeText(raw, 'currency')?.toLowerCase() ?? this.currencyIdsWithAmounts(raw)[0];
  }

  /**
   * What is left after three sieves: no plain key, no key with an underscore such as "btc_usd" or
   * "order_id", and no zero. { id: 7, usd: '-10', btc: '0.001', btc_usd: '10000', eur: '0' } gives
   * usd and btc. A new plain field without an underscore must join plainMovementKeys, or a number
   * in it would pass for an amount.
   */
  private currencyIdsWithAmounts(raw: Dict): string[] {
    return Object.keys(this.recordOf(raw)).filter(
      (key) =>
        !plainMovementKeys.includes(key) &&
        !key.includes('_') &&
        this.safeNumberOmitZero(raw, key) !== undefined,
    );
  }

  /** Below zero for what left the account. */
  private signedAmountOf(raw: Dict): Str {
    // An `amount` field is preferred to the key of the currency. When no currency is found the
    // second key is "amount" again, so that the lookup still has a name to read.
    return this.safeString2(raw, 'amount', this.getCurrencyIdFromTransaction(raw) ?? 'amount');
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  /**
   * Serves movements, withdrawal requests and the answer to a new withdrawal, which differ in
   * their keys. The amount loses its sign here, so whoever needs the direction must ask
   * signedAmountOf.
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.getCurrencyIdFromTransaction(raw), currency);
    // A tag can hang on the address: "rAbc?dt=123" gives the address "rAbc" and the tag "123".
    // Without that mark the tag stays undefined, and without an address both do.
    const [address, tag] = this.safeString(raw, 'address')?.split('?dt=') ?? [];
    const feeCost = this.safeNumber(raw, 'fee');
    // Movements have no status, for they are done. A withdrawal that was just asked for has no time either.
    const usualStatus = raw.datetime === undefined ? 'pending' : 'ok';
    // The fee gets a currency only if it has a cost and the amount stands under the id of a
    // currency; a record with a plain `amount` leaves the fee's currency open.
    const hasFeeCurrency = feeCost !== undefined && raw.amount === undefined;
    return this.withDatetimes({
      id: this.safeString2(raw, 'id', 'withdrawal_id'),
      txid: this.safeString(raw, 'transaction_id'),
      timestamp: this.parse8601(this.safeString(raw, 'datetime')),
      type: this.safeString(transactionTypes, this.safeText(raw, 'type') ?? '1'),
      currency: code,
      amount: this.parseNumber(Precise.stringAbs(this.signedAmountOf(raw))),
      status: this.parseTransactionStatus(this.safeString(raw, 'status', usualStatus)),
      address,
      addressTo: address,
      tag,
      tagTo: tag,
      fee: { currency: hasFeeCurrency ? code : undefined, cost: feeCost, rate: undefined },
      info: raw,
    });
  }

  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const response = await this.privatePostUserTransactions(this.movementsRequest(since, limit, params));
    // No filter by type here, unlike in fetchDepositsWithdrawals: the ledger takes trades and
    // transfers as well.
    return this.parseLedger(this.recordsOf(response), currency, since, limit);
  }

  parseLedgerEntryType(type: Str): Str {
    return this.translate(ledgerTypes, type);
  }

  /**
   * A trade yields the entry of its base currency, and parseOtherSide adds the one of the quote
   * currency. For a purchase of 0.5 BTC at 20000 USD this is 0.5 BTC "in", with the order as
   * reference.
   */
  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    const type = this.parseLedgerEntryType(this.safeString(raw, 'type'));
    if (type === 'trade') {
      const { id, timestamp, side, order, amount, fee } = this.parseTrade(raw);
      // parseTrade returns a symbol but no base currency, so the market is looked up once more
      // from the same keys.
      const [market] = this.marketAndPriceKey(raw);
      const direction = side === 'buy' ? 'in' : 'out';
      const entry = { id, timestamp, type, direction, amount, fee, referenceId: order };
      return this.safeLedgerEntry({ ...entry, currency: market?.base, status: 'ok', info: raw });
    }
    const { id, timestamp, txid, currency: code, amount, status, fee } = this.parseTransaction(raw, currency);
    const signedAmount = this.signedAmountOf(raw);
    // The sign has to come from the raw record, since `amount` is absolute by now. A missing
    // amount leaves the direction undefined instead of calling it "out".
    const direction = signedAmount && (Precise.stringGt(signedAmount, '0') ? 'in' : 'out');
    const entry = { id, timestamp, type, direction, amount, fee, referenceId: txid };
    return this.safeLedgerEntry({ ...entry, currency: code, status, info: raw });
  }

  /** Trades, purchases and conversions hold the amounts of two currencies. */
  protected override parseOtherSide(raw: Dict): LedgerEntry | undefined {
    // Other types move one currency, so they have no second entry.
    if (!typesWithTwoSides.has(this.safeString(raw, 'type', ''))) return undefined;
    const entry = this.parseLedgerEntry(raw);
    const codeOf = (id: string) => this.safeCurrencyCode(id);
    // The other side is the first nonzero amount whose code differs from that of the main entry.
    // With btc '0.5' and usd '-10000' the main entry is BTC, so "usd" is found and gives 10000 USD
    // "out". Codes are compared, not ids, because the entry holds a code.
    const otherId = this.currencyIdsWithAmounts(raw).find((id) => codeOf(id) !== entry.currency);
    if (!entry.currency || !otherId) return undefined;
    const amount = this.safeString(raw, otherId);
    // Id, time and reference are those of the main entry. The fee is taken out, or it would be
    // counted twice over the two entries.
    return {
      ...entry,
      currency: codeOf(otherId),
      direction: Precise.stringGt(amount, '0') ? 'in' : 'out',
      amount: this.parseNumber(Precise.stringAbs(amount)),
      fee: undefined,
    };
  }

  override async fetchTransactionFees(codes?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    return this.parseTransactionFees(await this.privatePostFeesWithdrawal(params), codes);
  }

  /** Of a currency with several networks the last one counts. */
  parseTransactionFees(response: Dict[], codes?: Strings): Dict {
    const fees: Dict = {};
    for (const raw of this.recordsOf(response)) {
      const code = this.safeCurrencyCode(this.safeString(raw, 'currency'));
      // Without `codes` no currency is skipped; an empty list skips them all.
      if (!code || (codes && !codes.includes(code))) continue;
      fees[code] = { withdraw_fee: this.safeNumber(raw, 'fee'), deposit: {}, info: raw };
    }
    return fees;
  }

  override async fetchDepositWithdrawFees(codes?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privatePostFeesWithdrawal(params);
    // The answer has one record for each network, so the records are grouped by currency before
    // they are parsed.
    return this.parseDepositWithdrawFees(this.groupBy(this.recordsOf(response), 'currency'), codes);
  }

  override parseDepositWithdrawFee(rawChains: Dict[], currency?: Currency): DepositWithdrawFee {
    // The last network is marked as the default, in line with parseTransactionFees, where the last
    // one overwrites those before it. The comparison is by identity, so two networks with equal
    // fields are still told apart.
    const chains = rawChains.map((raw) => ({
      network: this.networkIdToCode(this.safeString(raw, 'network'), currency?.code),
      fee: this.safeNumber(raw, 'fee'),
      percentage: undefined,
      isDefault: raw === rawChains.at(-1),
    }));
    return this.feesOfChains(rawChains, chains);
  }

  /**
   * Each coin has methods of its own, whose names are put together here: "BTC" with "Address"
   * gives privatePostBtcAddress. The list is checked first, for a missing method would fail with a
   * plain TypeError. The binding is needed because callers hold the method apart from its object.
   */
  private endpointOfCoin(methodName: string, code: string, kind: 'Address' | 'Withdrawal'): Endpoint {
    const id = this.getCurrencyName(code);
    if (coinIds.includes(id)) return (this as Dict)[`privatePost${this.capitalize(id)}${kind}`].bind(this);
    throw new NotSupported(`${this.id} ${methodName}() does not support ${code}`);
  }

  override async fetchDepositAddress(code: string, params: Dict = {}): Promise<DepositAddress> {
    this.checkRequiredArgument('fetchDepositAddress', code, 'code');
    // Fiat is turned away with a message of its own before the list of coins is asked.
    if (this.isFiat(code)) {
      throw new NotSupported(`${this.id} fiat fetchDepositAddress() for ${code} is not supported!`);
    }
    // This goes before currency(): once the coin is known to be in coinIds, currency() has an
    // answer even if no market lists it.
    const ask = this.endpointOfCoin('fetchDepositAddress', code, 'Address');
    const response = await ask(this.withoutNetwork('fetchDepositAddress', this.currency(code), params));
    return {
      currency: code,
      network: undefined,
      address: this.checkAddress(this.safeString(response, 'address')),
      tag: this.safeStringN(response, ['memo_id', 'destination_tag', 'transfer_id']),
      info: response,
    };
  }

  /**
   * For USD, EUR and GBP the address is the IBAN; the other details of the bank go into `params`. The `network` of coins
   * is the exchange's own word, such as "ethereum".
   */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ): Promise<Transaction> {
    this.checkRequiredArgument('withdraw', code, 'code');
    // Left undefined for fiat, which decides the rest of the method. A coin without an endpoint
    // throws here, before anything is sent.
    const sendCoins = this.isFiat(code) ? undefined : this.endpointOfCoin('withdraw', code, 'Withdrawal');
    const tagField = this.safeString(tagFields, code);
    // Tells prepareWithdrawal what the endpoint can take, a tag only for the coins in tagFields
    // and a network only for coins.
    const sends = { tag: tagField !== undefined, network: sendCoins !== undefined };
    const { currency, memo, network, query } = await this.prepareWithdrawal(
      code,
      address,
      tag,
      params,
      sends,
    );
    // For XRP the memo goes out as `destination_tag`, for XLM and HBAR as `memo_id`. Other coins
    // have no tag field, and spreading undefined adds none.
    const response = sendCoins
      ? await sendCoins({ amount, ...(tagField && { [tagField]: memo }), address, network, ...query })
      : await this.privatePostWithdrawalOpen({
          amount,
          iban: address,
          account_currency: currency.id,
          ...query,
        });
    const withdrawal = this.requireWithdrawalId(this.parseTransaction(this.recordOf(response), currency));
    return { ...withdrawal, type: 'withdrawal' };
  }

  /** One of the accounts is "main", the other the id of a sub-account. */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ): Promise<Transfer> {
    await this.loadMarkets();
    const currency = this.currency(code);
    const isFromMain = fromAccount === 'main';
    // Money cannot go straight from one sub-account to another; this is checked before any amount
    // is prepared.
    if (!isFromMain && toAccount !== 'main') {
      throw new BadRequest(`${this.id} transfer() only supports from or to main`);
    }
    // The amount is cut, not rounded, so no more leaves than was asked for: with two decimals
    // 1.239 becomes 1.23. The sub-account is whichever side is not "main", and the endpoint
    // carries the direction.
    const request = {
      amount: this.parseToNumeric(this.currencyToPrecision(code, amount, undefined, TRUNCATE)),
      currency: currency.id.toUpperCase(),
      subAccount: isFromMain ? toAccount : fromAccount,
    };
    const endpoint = isFromMain ? 'privatePostTransferFromMain' : 'privatePostTransferToMain';
    const transfer = this.parseTransfer(await this[endpoint]({ ...request, ...params }), currency);
    // An answer can arrive and still report an error, so only the status "ok" counts as proof that
    // the money moved.
    this.requireProof('transfer', transfer.status === 'ok');
    return { ...transfer, amount, fromAccount, toAccount };
  }

  parseTransferStatus(status: Str): Str {
    return this.translate(transferStatuses, status);
  }

  /**
   * Holds just the currency, the status and the raw answer; transfer() adds the amount and both
   * accounts from its arguments.
   */
  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    return {
      currency: currency?.code,
      status: this.parseTransferStatus(this.safeString(raw, 'status')),
      info: raw,
    };
  }
}
