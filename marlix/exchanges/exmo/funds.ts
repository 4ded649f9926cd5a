/*
 * Moves and reports money: balances, deposit addresses, withdrawals, the history of transactions,
 * their fees, and the margin of open positions. Transactions reach one parser from the wallet
 * history, the wallet operations and the answer to a withdrawal, so it accepts several field names
 * for one value. The fee table that `fetchTransactionFees` leaves in `options` is shared state:
 * the parser reads it for records without a fee of their own. Results therefore depend on whether
 * that method ran before.
 */
import { ExchangeError } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Currency,
  DepositAddress,
  DepositWithdrawFee,
  Dict,
  Int,
  MarginModification,
  Market,
  Num,
  Str,
  Strings,
  Transaction,
} from '../../base/records.ts';
import { ExmoOrders } from './orders.ts';

/**
 * The keys are in lower case because `parseTransaction` lowers a status before it is looked up.
 * Whoever calls `parseTransactionStatus` directly must do the same.
 */
const transactionStatuses = {
  transferred: 'ok',
  paid: 'ok',
  pending: 'pending',
  processing: 'pending',
  verifying: 'pending',
};

/** What providers and the filter of the history call each type of transaction. */
const directions = { deposit: 'deposit', withdrawal: 'withdraw' };

/** Balances, deposits, withdrawals and their fees, and the margin of positions. */
export class ExmoFunds extends ExmoOrders {
  /** The parameter `marginMode: 'isolated'` means the margin wallet. */
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [isMargin, query] = this.handleIsolatedAndParams(
      'fetchBalance',
      params,
      'does not support cross margin',
    );
    // Both answers go to one parser, which tells them apart by their shape and not by the margin
    // mode.
    return this.parseBalance(
      await (isMargin ? this.privatePostMarginUserWalletList(query) : this.privatePostUserInfo(query)),
    );
  }

  override parseBalance(response: Dict) {
    const balance = { info: response };
    // A margin answer holds one dictionary for each currency, with its own total. A spot answer
    // has no `wallets`, so this loop adds nothing for it.
    for (const [id, wallet] of this.entriesOf(response.wallets)) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(id), {
        free: this.safeString(wallet, 'free'),
        used: this.safeString(wallet, 'used'),
        total: this.safeString(wallet, 'balance'),
      });
    }
    // A spot answer keeps free and reserved amounts in two dictionaries under the same currency
    // ids. No total is given, which leaves it to `safeBalance`. With `wallets` present this loop
    // is skipped, so no currency is entered twice.
    for (const [id] of response.wallets ? [] : this.entriesOf(response.balances)) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(id), {
        free: this.safeString(response.balances, id),
        used: this.safeString(response.reserved, id),
      });
    }
    return this.safeBalance(balance);
  }

  /** In place of a code it also takes any other name under which the exchange lists an address. */
  override async fetchDepositAddress(code: string, params: Dict = {}): Promise<DepositAddress> {
    this.checkRequiredArgument('fetchDepositAddress', code, 'code');
    await this.loadMarkets();
    // A name missing from the loaded currencies still gets a record here, whose id is then the key
    // looked up in the answer.
    const currency = this.currencies[code] ?? this.safeCurrency(code);
    const query = this.withoutNetwork('fetchDepositAddress', currency, params, 'sole');
    const response = await this.privatePostDepositAddress(query);
    // Address and tag come in one text, parted by a comma: "abc,123" gives the address "abc" and
    // the tag "123". Without a comma the tag stays `undefined`, and without an entry for the
    // currency the address does too, which `checkAddress` gets to judge.
    const [address, tag] = this.safeText(response, currency.id)?.split(',') ?? [];
    return this.withDatetimes({
      info: response,
      currency: code,
      network: undefined,
      address: this.checkAddress(address),
      tag,
    });
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const sends = { tag: true, network: true };
    const { currency, memo, network, query } = await this.prepareWithdrawal(
      code,
      address,
      tag,
      params,
      sends,
    );
    // The option's keys are upper case, so the name is raised first: "eth" becomes "ETH" and then
    // "ERC20".
    const transport = this.translate(this.options.networks, network?.toUpperCase());
    // The exchange takes the memo under the name `invoice`. `query` is spread after these fields,
    // so a parameter of the same name replaces them.
    const request = { amount, currency: currency.id, address, invoice: memo, transport };
    const response = await this.privatePostWithdrawCrypt({ ...request, ...query });
    return this.requireWithdrawalId(this.parseTransaction(response, currency));
  }

  override async fetchDepositsWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // The exchange wants whole seconds: a `since` of 1700000000999 is sent as 1700000000. Currency
    // and limit are not sent; `parseTransactions` gets them and applies them to the answer. A
    // `date` in `params` wins over `since`.
    const response = await this.privatePostWalletHistory({
      date: since && this.parseToInt(since / 1000),
      ...params,
    });
    return this.parseTransactions(this.safeList(response, 'history'), currency, since, limit);
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // `limit` goes to the exchange, but `since` does not: it is applied afterwards to the page
    // that came back.
    const [items, currency] = await this.fetchWalletOperations({ type: 'deposit', limit }, code, params);
    const page = this.limitOfAnswer('fetchDeposits', params, limit);
    return this.parseTransactions(items, currency, since, page);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The filter says "withdraw", whereas the records that come back say "withdrawal".
    // `directions` translates between the two.
    const [items, currency] = await this.fetchWalletOperations({ type: 'withdraw', limit }, code, params);
    const page = this.limitOfAnswer('fetchWithdrawals', params, limit);
    return this.parseTransactions(items, currency, since, page);
  }

  override async fetchDeposit(id: string, code?: Str, params: Dict = {}) {
    // The id travels as `order_id`, the field from which `parseTransaction` reads a record's id
    // first. The answer is still a list, so its record has to be taken out.
    const [items, currency] = await this.fetchWalletOperations(
      { order_id: id, type: 'deposit' },
      code,
      params,
    );
    return this.parseTransaction(this.recordOf(items), currency);
  }

  override async fetchWithdrawal(id: string, code?: Str, params: Dict = {}) {
    const [items, currency] = await this.fetchWalletOperations(
      { order_id: id, type: 'withdraw' },
      code,
      params,
    );
    return this.parseTransaction(this.recordOf(items), currency);
  }

  private async fetchWalletOperations(request: Dict, code: Str, params: Dict) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // `params` comes last, so a caller can override the type or the currency. Without a code the
    // currency is left `undefined`.
    const response = await this.privatePostWalletOperations({
      ...request,
      currency: currency?.id,
      ...params,
    });
    // The currency is returned along with the items, so that callers can pass it to the parser
    // without resolving the code again.
    return [this.safeRecords(response, 'items'), currency] as const;
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const type = this.safeString(raw, 'type');
    // A record without a `type` counts as neither direction: its amount stays gross, and it gets
    // neither an address nor a comment.
    const isWithdrawal = type === 'withdrawal';
    const own = this.safeCurrency(this.safeString2(raw, 'curr', 'currency'), currency);
    const account = this.safeString(raw, 'account');
    const address = isWithdrawal ? withoutLabel(account) : undefined;
    // The sign is dropped, since the type already tells the direction. For a withdrawal, the fee
    // is then taken off: "-10" with a fee of "0.5" gives 9.5. A deposit of "10" stays 10 whatever
    // its fee.
    const gross = Precise.stringAbs(this.safeString(raw, 'amount'));
    const fee = this.feeOfTransaction(raw, own);
    // `fee && own.code` works on text, so a fee of "0" still names its currency, and only an
    // unknown fee leaves it out. For a deposit, `account` becomes the comment, because it is not
    // read as an address there.
    return this.withDatetimes({
      info: raw,
      id: this.safeString2(raw, 'order_id', 'task_id'),
      txid: this.safeText(raw, 'txid') ?? this.safeString(raw.extra, 'txid'),
      type,
      currency: own.code,
      network: this.safeString(raw, 'provider'),
      amount: this.parseNumber(isWithdrawal ? Precise.stringSub(gross, fee ?? '0') : gross),
      status: this.parseTransactionStatus(this.safeStringLower(raw, 'status')),
      timestamp: this.safeTimestamp2(raw, 'dt', 'created'),
      updated: this.safeTimestamp(raw, 'updated'),
      address,
      addressTo: address,
      comment: type === 'deposit' ? account : undefined,
      fee: { currency: fee && own.code, cost: this.parseNumber(fee), rate: undefined },
    });
  }

  /** Where the record names no fee, the one that `fetchTransactionFees` has last seen counts. */
  private feeOfTransaction(raw: Dict, currency: Currency): Str {
    if (raw.provider === 'cashback') return '0';
    // The table is keyed by the exchange's ids, while the currency has a unified code, so both are
    // tried. The id GMT has the code "GMT Token": the code finds nothing and the id does. Before
    // `fetchTransactionFees` has run there is no table, and the fee stays unknown.
    const known = this.safeDict2(this.options.transactionFees, currency.code, currency.id);
    const direction = this.safeString(directions, this.safeString(raw, 'type', ''), '');
    return this.safeText(raw, 'commission') ?? this.safeText(known, direction);
  }

  /** By the exchange's currency ids. Of several networks the last one counts. */
  override async fetchTransactionFees(codes?: Strings, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    const fees: Dict = {};
    for (const [id, providers] of this.entriesOf(await this.publicGetPaymentsProvidersCryptoList(params))) {
      // The filter compares with the exchange's ids and not with unified codes, so the currency
      // "GMT Token" has to be asked for as "GMT".
      if (codes && !codes.includes(id)) continue;
      fees[id] = { deposit: undefined, withdraw: undefined, info: providers };
      for (const provider of this.recordsOf(providers)) {
        const { type } = provider;
        if (type !== 'deposit' && type !== 'withdraw') continue;
        // A percentage above zero throws here and ends the whole call, not just this currency.
        fees[id][type] = this.parseFixedFloatValue(this.safeString(provider, 'commission_desc'));
      }
    }
    // Stored only after the loop, so a call that throws leaves the earlier table in place. The
    // table is replaced and not merged: after a call with `codes`, only those currencies are known
    // to `parseTransaction`.
    this.options.transactionFees = fees;
    return fees;
  }

  /** Reads a fee as the website shows it: "0.0005 BTC", "0%", an empty text for none, "-" where it is not known. */
  parseFixedFloatValue(text: Str): Num {
    // Unknown and free are kept apart: `undefined` means that no statement can be made, 0 that
    // nothing is charged.
    if (text === undefined || text === '-') return undefined;
    if (text === '') return 0;
    const fee = this.parseNumber(this.parseToNumeric(text));
    // "0%" passes, since nothing is nothing in either unit, and so does "0.5 BTC". "0.5%" throws,
    // because a bare 0.5 would be taken for an amount of the currency.
    if (!text.includes('%') || !(fee! > 0)) return fee;
    throw new ExchangeError(
      `${this.id} parseFixedFloatValue() detected an unsupported non-zero percentage-based fee ${text}`,
    );
  }

  override async fetchDepositWithdrawFees(codes?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    return this.parseDepositWithdrawFees(await this.publicGetPaymentsProvidersCryptoList(params), codes);
  }

  override parseDepositWithdrawFee(providers: Dict[], currency?: Currency): DepositWithdrawFee {
    const record = this.depositWithdrawFee(providers);
    for (const provider of this.recordsOf(providers)) {
      const code = this.safeCurrencyCode(this.safeString(provider, 'currency_name'), currency);
      const network = this.networkIdToCode(this.safeString(provider, 'name'), code);
      const type = this.safeString(provider, 'type');
      // A provider without a usable network, or of any other type, has no place in the record and
      // is passed over.
      if (!network || (type !== 'deposit' && type !== 'withdraw')) continue;
      const text = this.safeString(provider, 'commission_desc');
      // The first provider of a network creates its entry from copies of the record's two halves.
      // A later one for the other direction finds that entry and fills in its own half.
      const fees = (record.networks[network] ??= {
        withdraw: { ...record.withdraw },
        deposit: { ...record.deposit },
      });
      // The percent sign is cut off before parsing, so percentages do not throw here as they do in
      // `fetchTransactionFees`: "1.5%" gives a fee of 1.5 with `percentage` true, "0.0005 BTC"
      // gives 0.0005 with false.
      fees[type] = { fee: this.parseFixedFloatValue(text?.split('%')[0]), percentage: text?.includes('%') };
    }
    return this.assignDefaultDepositWithdrawFees(record);
  }

  /** Needs the parameter `position_id`: `privatePostMarginUserPositionList` tells the numbers of the positions. */
  override async addMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.modifyMarginHelper(symbol, amount, 'add', params);
  }

  /** Needs the parameter `position_id`, as {@link addMargin} does. */
  override async reduceMargin(symbol: string, amount: number, params: Dict = {}) {
    return this.modifyMarginHelper(symbol, amount, 'reduce', params);
  }

  async modifyMarginHelper(symbol: string, amount: number, type: 'add' | 'reduce', params: Dict = {}) {
    // Checked before the markets are loaded, so a forgotten `position_id` fails without any
    // request.
    this.checkRequiredArgument(`${type}Margin`, params.position_id, 'position_id');
    await this.loadMarkets();
    const market = this.market(symbol);
    // `params` carries `position_id` into the request. The market is not sent; it only labels the
    // result.
    const request = { quantity: amount, ...params };
    const response =
      type === 'add'
        ? await this.privatePostMarginUserPositionMarginAdd(request)
        : await this.privatePostMarginUserPositionMarginRemove(request);
    // A change is confirmed by a dictionary without an error, which may be empty.
    this.requireProof(`${type}Margin`, this.isDictionary(response));
    // The parser leaves type and amount `undefined`, so the values of the call itself are handed
    // over to fill them in.
    return this.fillFromRequest('margin', this.parseMarginModification(response, market), { type, amount });
  }

  override parseMarginModification(raw: Dict, market?: Market): MarginModification {
    // Symbol and code come from the market alone, as nothing is read from the answer. Called
    // without a market, the result names no quote currency.
    return {
      info: raw,
      symbol: this.safeSymbol(undefined, market),
      type: undefined,
      marginMode: 'isolated',
      amount: undefined,
      total: undefined,
      code: market?.quote,
      status: 'ok',
      timestamp: undefined,
      datetime: undefined,
    };
  }
}

/** The account of a withdrawal may read "BTC: <address>". */
function withoutLabel(account: Str): Str {
  // "BTC: abc" splits into two parts and gives "abc", without the space after the colon. An
  // account without a colon, or with more than one, has another number of parts and comes back
  // unchanged, as does `undefined`.
  const parts = account?.split(':') ?? [];
  return parts.length === 2 ? parts[1]!.replace(' ', '') : account;
}
