/*
 * Handles deposits, withdrawals, transfers between the user's accounts, fees and limits, and
 * currency conversions. Markets are loaded first, since currency codes are looked up in them; then
 * a request is built, in which the caller's extra parameters usually come last and win, and the
 * answer is parsed. The lists of deposits and withdrawals share one private request, and their
 * records go through one parser; quotes, confirmations and histories of conversions share another.
 * Fiat money needs extra terms, which are checked before the request for an address or a
 * withdrawal is sent.
 */
import { ArgumentsRequired } from '../../base/errors.ts';
import type {
  Conversion,
  Currency,
  DepositAddress,
  DepositWithdrawFees,
  Dict,
  Int,
  Num,
  Str,
  Strings,
  Transaction,
  Transfer,
} from '../../base/records.ts';
import { CONVERSION_RANGE, PAGE_SIZE } from './core.ts';
import { WhitebitOrderQueries } from './orderQueries.ts';

const transactionStatuses: { [status: string]: string } = {
  '3': 'ok',
  '7': 'ok',
  '18': 'ok',
  '4': 'canceled',
  '9': 'canceled',
};
// Runs once, when the module loads. The numbers become text keys, matching the status that
// `parseTransaction` reads as text; none of them is in the table above, so no final state is
// overwritten.
for (const status of [1, 2, 5, 6, 10, 11, 12, 13, 14, 15, 16, 17, 21, 22, 27, 28])
  transactionStatuses[status] = 'pending';

/** What a deposit of fiat money must name, in the words of the refusal. */
const fiatDepositTerms = { provider: 'a provider', amount: 'an amount', uniqueId: 'an uniqueId' };

/** Money that comes, goes, changes accounts or is converted. */
export class WhitebitFunds extends WhitebitOrderQueries {
  isFiat(code: string): boolean {
    return this.inArray(code, this.options.fiatCurrencies);
  }

  /** For fiat money the address is that of a payment page; it needs `provider`, `amount` and `uniqueId`. */
  override async fetchDepositAddress(code: string, params: Dict = {}): Promise<DepositAddress> {
    await this.loadMarkets();
    const currency = this.currency(code);
    const isFiat = this.isFiat(currency.code);
    // For other currencies the loop has nothing to run through. For fiat money the first missing
    // term is named, in the table's order: with only `provider` given, the error asks for an
    // amount.
    for (const [name, words] of isFiat ? Object.entries(fiatDepositTerms) : []) {
      if (this.safeText(params, name) !== undefined) continue;
      throw new ArgumentsRequired(
        `${this.id} fetchDepositAddress() requires ${words} when the ticker is fiat`,
      );
    }
    const method = isFiat ? 'v4PrivatePostMainAccountFiatDepositUrl' : 'v4PrivatePostMainAccountAddress';
    const response = await this[method](this.addressRequest(currency, params));
    // The account's address is taken out, so that the payment page in `url` can take its place
    // when there is none. `info` is set again to the whole answer, because the parser saw only
    // `account`.
    const { address, ...others } = this.parseDepositAddress(this.recordOf(response.account), currency);
    const found = {
      ...others,
      address: this.checkAddress(address ?? this.safeString(response, 'url')),
      info: response,
    };
    return this.addressOnNetwork(found, this.handleNetworkCodeAndParams(params)[0]);
  }

  override async createDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const response = await this.v4PrivatePostMainAccountCreateNewAddress(
      this.addressRequest(currency, params),
    );
    const created = this.parseDepositAddress(this.recordOf(response.account), currency);
    this.checkAddress(created.address);
    return this.addressOnNetwork(created, this.handleNetworkCodeAndParams(params)[0]);
  }

  private addressRequest(currency: Currency, params: Dict): Dict {
    const [request, query] = this.handleRequestNetwork(
      params,
      { ticker: currency.id },
      'network',
      currency.code,
    );
    return { ...request, ...query };
  }

  /**
   * The currency is the one asked for, as no id is read from the record. `network` stays undefined
   * until `addressOnNetwork` gets the code from the caller's parameters.
   */
  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    return {
      info: raw,
      currency: this.safeCurrencyCode(undefined, currency),
      network: undefined,
      address: this.safeText(raw, 'address')!,
      tag: this.safeText(raw, 'memo'),
    };
  }

  /** Between "main" or "funding", "spot" or "trade", and "margin" or "swap". */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const currency = this.currency(code);
    // Account names are mapped by `accountsByType`: 'funding' is sent as 'main' and 'swap' as
    // 'collateral'. Margin and swap share one account, so a transfer between them would name the
    // same one twice.
    const response = await this.v4PrivatePostMainAccountTransfer({
      ticker: currency.id,
      amount: this.currencyToPrecision(currency.code, amount),
      from: this.translate(this.options.accountsByType, fromAccount),
      to: this.translate(this.options.accountsByType, toAccount),
      ...params,
    });
    this.requireProof('transfer', this.isObject(response));
    return this.parseTransfer(response, currency);
  }

  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    return { info: raw, currency: currency?.code };
  }

  /** The id is the parameter `uniqueId`, or one made here: the exchange gives none. Fiat money needs a `provider`. */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ): Promise<Transaction> {
    const sends = { address: !this.isFiat(code), tag: true, network: true };
    const { currency, memo, networkId, query } = await this.prepareWithdrawal(
      code,
      address,
      tag,
      params,
      sends,
    );
    if (this.isFiat(currency.code) && !query.provider) {
      throw new ArgumentsRequired(`${this.id} withdraw() requires a provider when the ticker is fiat`);
    }
    // Settled before the request, because it is both sent and returned. Without a `uniqueId` from
    // the caller a new one is drawn, so repeating a failed call sends a different id.
    const uniqueId = this.safeText(query, 'uniqueId') ?? this.uuid22();
    const response = await this.v4PrivatePostMainAccountWithdraw({
      ticker: currency.id,
      amount: this.currencyToPrecision(currency.code, amount),
      address,
      uniqueId,
      memo,
      network: networkId,
      ...this.omit(query, 'uniqueId'),
    });
    this.requireProof('withdraw', this.isObject(response));
    // The id goes last, over what the parser found. An answer without `method` gets the type
    // 'withdrawal' from the parser, which is what is needed here.
    return { ...this.parseTransaction(response, currency), id: uniqueId };
  }

  override async fetchDeposit(id: string, code?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // The exchange's pages name the id in either way, and a filter that it does not know brings its newest deposit.
    const names = { unique_id: id, uniqueId: id };
    const terms = { transactionMethod: 1, ...names, limit: 1, offset: 0, ticker: currency?.id };
    const request = { ...terms, ...params };
    const response = await this.v4PrivatePostMainAccountHistory(request);
    const found = this.parseTransaction(this.recordOf(response.records), currency);
    const isMeant = found.id === this.safeString2(request, 'unique_id', 'uniqueId');
    // If the ids differ, the result is an empty deposit instead of another one's data. The type is
    // set here because the parser calls a record without `method` a withdrawal.
    return { ...(isMeant ? found : this.parseTransaction({}, currency)), type: 'deposit' };
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // `since` is not sent, so it only filters the page that comes, 100 records by default.
    const request = { transactionMethod: 1, limit: limit ?? PAGE_SIZE, offset: 0 };
    return this.fetchHistory(code, since, limit, { ...request, ...params });
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // Goes through `fetchTransactions`, so that, unlike for deposits, the start is sent as
    // `startDate`.
    return this.fetchTransactions(code, since, limit, { transactionMethod: '2', ...params });
  }

  override async fetchTransactions(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const request = { startDate: this.inSeconds(since), limit: limit ?? PAGE_SIZE };
    return this.fetchHistory(code, since, limit, { ...request, ...params });
  }

  override async fetchDepositsWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchHistory(code, since, limit, { limit, ...params });
  }

  private async fetchHistory(code: Str, since: Int, limit: Int, request: Dict): Promise<Transaction[]> {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // `ticker` stands first, so a caller's own wins; without a code it is undefined. The parser
    // gets `since` and `limit` as well, whether or not they were sent.
    const response = await this.v4PrivatePostMainAccountHistory({ ticker: currency?.id, ...request });
    return this.parseTransactions(this.safeList(response, 'records'), currency, since, limit);
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  /**
   * Only method '1' makes a deposit; anything else, even a missing method, makes a withdrawal,
   * whereas `addressTo` demands '2'. The fee is taken to be in the transaction's currency.
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const method = this.safeString(raw, 'method');
    const address = this.safeString(raw, 'address');
    const code = this.safeCurrencyCode(this.safeString(raw, 'ticker'), currency);
    return this.withDatetimes({
      info: raw,
      id: this.safeString2(raw, 'unique_id', 'uniqueId'),
      txid: this.safeString2(raw, 'transactionHash', 'transactionId'),
      timestamp: this.safeTimestamp(raw, 'createdAt'),
      network: this.safeString(raw, 'network'),
      address,
      addressFrom: method === '1' ? address : undefined,
      addressTo: method === '2' ? address : undefined,
      tag: this.safeString(raw, 'memo'),
      type: method === '1' ? 'deposit' : 'withdrawal',
      amount: this.safeNumber(raw, 'amount'),
      currency: code,
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      comment: this.safeString(raw, 'description'),
      fee: { cost: this.safeNumber(raw, 'fee'), currency: code },
    });
  }

  /** The fixed fees as texts. A currency with several networks has one code for each, such as "USDT (ERC20)". */
  override async fetchTransactionFees(codes?: Strings, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    const response = await this.v4PublicGetFee(params);
    const feesOf = (kind: string) =>
      Object.fromEntries(
        this.entriesOf(response).map(([id, raw]) => [
          this.safeCurrencyCode(id),
          this.safeText(raw[kind], 'fixed'),
        ]),
      );
    return { withdraw: feesOf('withdraw'), deposit: feesOf('deposit'), info: response };
  }

  override async fetchDepositWithdrawFees(codes?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    return this.parseDepositWithdrawFees(await this.v4PublicGetFee(params), codes);
  }

  /** A key is a currency's id, or that and a network: "USDT (ERC20)". */
  override parseDepositWithdrawFees(response: Dict, codes?: Strings): DepositWithdrawFees {
    const wanted = this.marketCodes(codes);
    // `percentage` is false when a fixed fee is known and undefined when not, so that a missing
    // fee does not pass for a fixed one.
    const termsOf = (raw: unknown) => {
      const fee = this.safeNumber(raw, 'fixed');
      return { fee, percentage: fee === undefined ? undefined : false };
    };
    const fees: DepositWithdrawFees = {};
    for (const [key, raw] of this.entriesOf(response)) {
      // 'USDT (ERC20)' splits into 'USDT' and '(ERC20)', and `slice` then takes the parentheses
      // off: 'ERC20'. A plain 'BTC' has no second part, and its terms go to the record itself.
      const [id, inParentheses] = key.split(' ');
      const code = this.safeCurrencyCode(id);
      if (!code || (wanted && !wanted.includes(code))) continue;
      // Several keys may belong to one code, so its record is made once and then filled, with the
      // raw entries collected in `info`.
      const record = (fees[code] ??= this.depositWithdrawFee({}));
      const terms = { withdraw: termsOf(raw.withdraw), deposit: termsOf(raw.deposit) };
      const network = this.networkIdToCode(inParentheses?.slice(1, -1), code);
      record.info[key] = raw;
      if (network) record.networks[network] = terms;
      else Object.assign(record, terms);
    }
    // A second pass, so that the defaults are set only when all networks of a currency are in its
    // record.
    for (const [code, record] of Object.entries(fees)) {
      this.assignDefaultDepositWithdrawFees(record, this.currencies[code]);
    }
    return fees;
  }

  /** By currency code: the least and the most that can be deposited and withdrawn, with the fees. */
  async fetchFundingLimits(codes?: Strings, params: Dict = {}): Promise<{ [code: string]: Dict }> {
    await this.loadMarkets();
    const [currencies, response] = await Promise.all([this.fetchCurrencies(), this.v4PublicGetFee(params)]);
    const allFees = this.recordsOf(response);
    const records: { [code: string]: Dict } = {};
    for (const currency of this.filterByArray<Currency, false>(currencies, 'code', codes, false)) {
      const fees = allFees.find(({ ticker }) => ticker === currency.code);
      // A currency without an entry among the fees keeps its limits: `safeDict` finds nothing, and
      // spreading undefined adds no `fee`.
      const limitsOf = (kind: string) => ({
        ...this.rangeOf(currency.limits[kind]),
        ...(this.safeDict(fees, kind) && { fee: this.parseFundingFee(fees![kind]) }),
      });
      const limits = {
        deposit: limitsOf('deposit'),
        withdraw: limitsOf('withdraw'),
        networks: currency.networks,
      };
      records[currency.code] = { info: currency, limits };
    }
    return records;
  }

  private parseFundingFee(raw: Dict): Dict {
    const flex = this.safeDict(raw, 'flex');
    return {
      fixed: this.safeNumber(raw, 'fixed'),
      ...(flex && {
        flex: { ...this.rangeOf(flex, 'min_fee', 'max_fee'), percent: this.safeNumber(flex, 'percent') },
      }),
    };
  }

  override async fetchConvertQuote(fromCode: string, toCode: string, amount?: Num, params: Dict = {}) {
    await this.loadMarkets();
    const [from, to] = [this.currency(fromCode), this.currency(toCode)];
    // The codes go out as given; looking up the currencies first refuses unknown ones before the
    // request. The amount is text and, by `direction`, counts in the currency given away.
    const request = { from: fromCode, to: toCode, amount: this.numberToString(amount), direction: 'from' };
    return this.parseConversion(await this.v4PrivatePostConvertEstimate({ ...request, ...params }), from, to);
  }

  /** The quote holds the amount. */
  override async createConvertTrade(
    quoteId: string,
    fromCode: string,
    toCode: string,
    amount?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const [from, to] = [this.currency(fromCode), this.currency(toCode)];
    const response = await this.v4PrivatePostConvertConfirm({ quoteId, ...params });
    const conversion = this.parseConversion(response, from, to);
    // An id is proof by itself; `!==` binds tighter than `??`, so only without one does a received
    // amount decide.
    this.requireProof('createConvertTrade', conversion.id ?? conversion.toAmount !== undefined);
    return conversion;
  }

  override async fetchConvertTradeHistory(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Keeps the request within 30 days: with an end 40 days ago and no start, it begins 70 days
    // ago. The start is sent as text in seconds, while the parser still gets the caller's own
    // `since`.
    const [start, range] = this.rangeOfDays(CONVERSION_RANGE, since, params);
    const terms = { fromTicker: code, from: this.numberToString(this.inSeconds(start)), limit };
    const [request, query] = this.handleUntilOption('to', terms, range, 0.001);
    const response = await this.v4PrivatePostConvertHistory({ ...request, ...query });
    const records = this.safeList(response, 'records');
    return this.parseConversions(records, code, 'fromCurrency', 'toCurrency', since, limit);
  }

  /**
   * Reads quotes, confirmations and histories alike, by trying two names for a field. Without a
   * `date`, the timestamp is `expireAt`, the time at which the offer ends.
   */
  override parseConversion(raw: Dict, fromCurrency?: Currency, toCurrency?: Currency): Conversion {
    const [step] = this.safeRecords(raw, 'path');
    // A code comes from the record itself, else from the first step of its `path`, else from the
    // currency passed in.
    const codeOf = (key: string, currency?: Currency) =>
      this.safeCurrencyCode(this.safeText(raw, key) ?? this.safeString(step, key), currency);
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'id'),
      timestamp: this.safeTimestamp2(raw, 'date', 'expireAt'),
      fromCurrency: codeOf('from', fromCurrency),
      fromAmount: this.safeNumber2(raw, 'give', 'finalGive'),
      toCurrency: codeOf('to', toCurrency),
      toAmount: this.safeNumber2(raw, 'receive', 'finalReceive'),
      price: this.safeNumber(raw, 'rate'),
    });
  }
}
