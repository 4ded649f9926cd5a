/*
 * Reads accounts, balances and the ledger through two generations of the exchange's interface.
 * accountPage brings an answer of either one to the same shape, records plus a cursor, so that
 * paging and parsing need not know which was asked. Balances collect all pages first and are then
 * added up by currency. Ledger requests need an account id, taken from the params or looked up
 * among the loaded accounts. Which interface and which account types count is read from the shared
 * options.
 */
import { ArgumentsRequired, BadResponse, ExchangeError } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Account, Balance, Currency, Dict, Int, LedgerEntry, Str } from '../../base/records.ts';
import { CoinbaseMarketData } from './marketData.ts';

/**
 * Deposits, withdrawals and sends all become 'transaction'; which way the money went is told by
 * the sign of the amount, not by this type.
 */
const ledgerTypes = {
  buy: 'trade',
  sell: 'trade',
  fiat_deposit: 'transaction',
  fiat_withdrawal: 'transaction',
  exchange_deposit: 'transaction',
  exchange_withdrawal: 'transaction',
  send: 'transaction',
  pro_deposit: 'transaction',
  pro_withdrawal: 'transaction',
};

/** Every currency has an account of its own, whose id most requests need. */
export class CoinbaseAccounts extends CoinbaseMarketData {
  /**
   * Only the exact option value 'fetchAccountsV3' picks the newer interface; any other value, or
   * none, leads to the older one.
   */
  override async fetchAccounts(params: Dict = {}) {
    return this.options.fetchAccounts === 'fetchAccountsV3'
      ? this.fetchAccountsV3(params)
      : this.fetchAccountsV2(params);
  }

  async fetchAccountsV2(params: Dict = {}): Promise<Account[]> {
    await this.loadMarkets();
    if (this.wantsPages('fetchAccounts', params)) {
      return this.fetchAccountPages(params, 'next_starting_after', 'starting_after', 100);
    }
    // The paginate flag is meant for this library, so it is taken out before the rest goes to the
    // exchange.
    const query = this.omit(params, 'paginate');
    // The params are spread last, so a limit given by the caller replaces the 100.
    const response = await this.v2PrivateGetAccounts({ limit: 100, ...query });
    const { records, cursor } = this.accountPage(response);
    // The cursor is stored with the records under the same name that fetchAccountPages is given as
    // cursorReceived. Change one and the paging no longer finds it.
    return this.parseAccounts(this.withPageCursor(records, 'next_starting_after', cursor), query);
  }

  async fetchAccountsV3(params: Dict = {}): Promise<Account[]> {
    await this.loadMarkets();
    if (this.wantsPages('fetchAccounts', params)) {
      return this.fetchAccountPages(params, 'cursor', 'cursor', 250);
    }
    const query = this.omit(params, 'paginate');
    // Pages hold up to 250 accounts here, against 100 in the older interface; keep this in step
    // with the page size given to fetchAccountPages above.
    const response = await this.v3PrivateGetBrokerageAccounts({ limit: 250, ...query });
    const { records, cursor } = this.accountPage(response);
    return this.parseAccounts(this.withPageCursor(records, 'cursor', cursor), query);
  }

  /**
   * The three undefined values after the name stand where fetchLedger passes code, since and
   * limit; accounts are filtered by none of these.
   */
  private fetchAccountPages(params: Dict, cursorReceived: string, cursorSent: string, pageSize: number) {
    return this.fetchPaginatedCallCursor(
      'fetchAccounts',
      undefined,
      undefined,
      undefined,
      params,
      cursorReceived,
      cursorSent,
      undefined,
      pageSize,
    );
  }

  /** One page of accounts, of the older or the newer interface, and where the next one begins. */
  private accountPage(response: Dict): { records: Dict[]; cursor: Str } {
    // A page of text, as networks put in the way, must not pass for an empty wallet.
    if (!this.isDictionary(response)) throw new BadResponse(`${this.id} got no accounts in return`);
    // The older interface lists under 'data', the newer under 'accounts'. A dictionary with
    // neither counts as an empty page, not as an error. The cursor is sought in the pagination
    // block first, then at the top level.
    return {
      records: this.safeList2(response, 'data', 'accounts', []),
      cursor: this.nextStart(response) ?? this.safeString(response, 'cursor'),
    };
  }

  /** Accounts have no time, and stay in the exchange's order: the first one of a currency is used. */
  override sortCursorPaginatedResult<Entry>(list: Entry[]): Entry[] {
    // Judged by the first entry alone: parsed accounts have no timestamp and keep their order,
    // while ledger entries have one and are sorted by the base class.
    const hasTime = this.safeInteger(list[0], 'timestamp') !== undefined;
    return hasTime ? super.sortCursorPaginatedResult(list) : list;
  }

  /** Where the next page begins, which may be told only within the address of that page. */
  protected nextStart(response: Dict): Str {
    const pagination = this.safeDict(response, 'pagination');
    // From '/v2/accounts?limit=100&starting_after=abc' this keeps 'limit=100&starting_after=abc',
    // from which 'abc' is read below. Without a question mark the query is undefined and yields no
    // cursor; the last fallback turns the null of URLSearchParams into undefined, which callers
    // test for.
    const [, query] = this.safeString(pagination, 'next_uri', '').split('?');
    return (
      this.safeText(pagination, 'next_starting_after') ??
      new URLSearchParams(query).get('starting_after') ??
      undefined
    );
  }

  override parseAccount(raw: Dict): Account {
    // The older interface sends the currency as an object with a code, the newer as plain text,
    // which is the fallback below.
    const currencyId = this.safeString(this.safeDict(raw, 'currency'), 'code');
    // The mere presence of 'active' marks the newer interface, so an account with active set to
    // false is recognised too. Its type is the second word of the name: 'BTC Wallet' gives
    // 'wallet'.
    const isV3 = this.safeBool(raw, 'active') !== undefined;
    return {
      id: this.safeString2(raw, 'id', 'uuid'),
      // "BTC Wallet"
      type: isV3
        ? this.safeStringLower(this.safeString(raw, 'name', '').split(' '), 1)
        : this.safeString(raw, 'type'),
      code: this.safeCurrencyCode(currencyId ?? this.safeString(raw, 'currency')),
      info: raw,
    };
  }

  /**
   * A portfolio isn't tied to one currency, so its code stays undefined, and no markets need to be
   * loaded to translate one.
   */
  async fetchPortfolios(params: Dict = {}): Promise<Account[]> {
    const response = await this.v3PrivateGetBrokeragePortfolios(params);
    return this.safeList(response, 'portfolios', []).map((portfolio: Dict) => ({
      id: this.safeString(portfolio, 'uuid'),
      type: this.safeString(portfolio, 'type'),
      code: undefined,
      info: portfolio,
    }));
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [isV3, rest] = this.handleParamBool(params, 'v3', false);
    // The option named after the operation holds an endpoint, not a type.
    const defaultType = this.safeString2(this.options, 'defaultType', 'type', 'spot');
    const [type, query] = this.handleMarketTypeAndParams('fetchBalance', undefined, rest, defaultType);
    this.checkAccountType('fetchBalance', type, 'wallet');
    // Futures money comes as one summary, so there are no pages to collect.
    if (type === 'future') {
      return this.parseCustomBalance(await this.v3PrivateGetBrokerageCfmBalanceSummary(query));
    }
    const endpoint = this.safeString(this.options, 'fetchBalance', 'v3PrivateGetBrokerageAccounts');
    // Either the v3 param or the endpoint option suffices. Passing v3 as false doesn't force the
    // older interface while the option still names the newer endpoint.
    const usesV3 = isV3 || endpoint === 'v3PrivateGetBrokerageAccounts';
    // The page is spread last, so the cursor of the loop replaces one that the caller passed. No
    // params reach the parser here, so the options decide which account types count.
    return this.parseCustomBalance(
      usesV3
        ? await this.collectAccounts('cursor', (page) =>
            this.v3PrivateGetBrokerageAccounts({ limit: 250, ...query, ...page }),
          )
        : await this.collectAccounts('starting_after', (page) =>
            this.v2PrivateGetAccounts({ limit: 100, ...query, ...page }),
          ),
    );
  }

  /** The first answer with the accounts of all pages in it. */
  private async collectAccounts(cursorSent: string, fetchPage: (page: Dict) => Promise<Dict>): Promise<Dict> {
    const response = await fetchPage({});
    let { records, cursor } = this.accountPage(response);
    const all = [...records];
    // The two values that mean "no further page" count as seen from the start, so one test covers
    // both the end of the list and a cursor that comes back, which would otherwise loop forever.
    const seen = new Set<Str>([undefined, '']);
    // With the cursors 'a', 'b' and '' in turn, three requests are made. An empty page ends the
    // loop even if it names a cursor.
    while (records.length > 0 && !seen.has(cursor)) {
      seen.add(cursor);
      // Each page is checked as the first one was, so a bad answer midway raises an error instead
      // of passing off part of the wallet as the whole.
      ({ records, cursor } = this.accountPage(await fetchPage({ [cursorSent]: cursor })));
      all.push(...records);
    }
    // The full list goes back under the key that accountPage will read it from again. The other
    // fields, the cursor among them, are those of the first answer.
    return { ...response, [response.data ? 'data' : 'accounts']: all };
  }

  /** Adds up the accounts whose type, as the params or the options say, counts. */
  parseCustomBalance(response: Dict, params: Dict = {}): Balance {
    // A list of types in the params replaces both option lists at once, whichever interface
    // answered.
    const types = this.safeList(params, 'type');
    const v2Types: string[] = types ?? this.options.accounts;
    const v3Types: string[] = types ?? this.options.v3Accounts;
    const result: Dict = { info: response };
    // The account for futures has one sum, and no list.
    const futuresMoney = this.safeDict(this.safeDict(response, 'balance_summary'), 'cfm_usd_balance');
    // Only the total is known here. The loop below then finds no records in such an answer and
    // adds nothing.
    if (futuresMoney) this.addBalanceEntry(result, 'USD', { total: this.safeString(futuresMoney, 'value') });
    for (const raw of this.accountPage(response).records) {
      const balance = this.safeDict(raw, 'balance');
      const available = this.safeDict(raw, 'available_balance');
      const hold = this.safeDict(raw, 'hold');
      // The fields tell the interfaces apart: 'balance' belongs to the older, 'available_balance'
      // with 'hold' to the newer. Accounts whose type isn't listed are skipped silently.
      if (balance && v2Types.includes(raw.type)) {
        // The older interface reports one sum without holds, so free and total are the same.
        const total = this.safeString(balance, 'amount');
        this.addBalanceEntry(result, this.codeOf(balance), { free: total, total });
      } else if (available && hold && v3Types.includes(raw.type)) {
        const entry = { free: this.safeString(available, 'value'), used: this.safeString(hold, 'value') };
        this.addBalanceEntry(result, this.codeOf(available), entry);
      }
    }
    return this.safeBalance(result);
  }

  /** The unified code of a sum of money, as the exchange writes it. */
  protected codeOf(money: Dict | undefined, currency?: Currency): string {
    return this.safeCurrencyCode(this.safeString(money, 'currency'), currency);
  }

  /** The account that holds a currency: its wallet, where it has a vault, too. */
  async findAccountId(code: string, params: Dict = {}): Promise<Str> {
    await this.loadMarkets();
    // All pages are asked for, since the wanted currency may lie beyond the first. The caller's
    // params can override this.
    const accounts = await this.loadAccounts(false, { paginate: true, ...params });
    const ofCode = accounts.filter((account) => account.code === code);
    const isVault = ({ info, type }: Account) => /vault/i.test(this.safeString(info, 'type') ?? type ?? '');
    // A vault is used only if the currency has no other account. Without any account the result is
    // undefined, and the caller must handle that.
    return (ofCode.find((account) => !isVault(account)) ?? ofCode[0])?.id;
  }

  /** The account that the params name, or else the one of the currency, and the params without it. */
  protected async handleAccountAndParams(
    methodName: string,
    code: Str,
    params: Dict,
    whereToFind = '',
  ): Promise<[accountId: string, params: Dict]> {
    const [given, query] = this.handleParamString2(params, 'account_id', 'accountId');
    // A given id needs no lookup, so a currency code isn't required then.
    if (given !== undefined) return [given, query];
    if (code === undefined) {
      throw new ArgumentsRequired(
        `${this.id} ${methodName}() requires an account_id (or accountId) parameter OR a currency code argument`,
      );
    }
    // The params are not passed on, so fields meant for the actual request don't leak into the
    // account lookup.
    const accountId = await this.findAccountId(code);
    if (accountId !== undefined) return [accountId, query];
    throw new ExchangeError(`${this.id} ${methodName}() could not find account id for ${code}${whereToFind}`);
  }

  /**
   * Works without a lookup, so the id must be in the params. They are not returned and still hold
   * the id, unlike in the variant below.
   */
  prepareAccountRequest(limit?: Int, params: Dict = {}): Dict {
    const accountId = this.safeString2(params, 'account_id', 'accountId');
    if (accountId !== undefined) return { account_id: accountId, limit };
    throw new ArgumentsRequired(
      `${this.id} prepareAccountRequest() method requires an account_id (or accountId) parameter`,
    );
  }

  async prepareAccountRequestWithCurrencyCode(
    code?: Str,
    limit?: Int,
    params: Dict = {},
  ): Promise<[request: Dict, params: Dict]> {
    const [accountId, query] = await this.handleAccountAndParams(
      'prepareAccountRequestWithCurrencyCode',
      code,
      params,
      '. You might try to generate the deposit address in the website for that coin first.',
    );
    return [{ account_id: accountId, limit }, query];
  }

  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchLedger', params)) {
      return this.fetchPaginatedCallCursor(
        'fetchLedger',
        code,
        since,
        limit,
        params,
        'next_starting_after',
        'starting_after',
        undefined,
        100,
      );
    }
    const currency = this.currencyOrNull(code);
    const [request, query] = await this.prepareAccountRequestWithCurrencyCode(code, limit, params);
    const response = await this.v2PrivateGetAccountsAccountIdTransactions({ ...request, ...query });
    const items = this.safeList(response, 'data', []);
    // The result is ignored because the items themselves are changed. This must come before
    // parsing, so that the cursor is in the raw records that the entries keep as info.
    this.withPageCursor(items, 'next_starting_after', this.nextStart(response));
    // The since value isn't part of the request; it goes only to the parser, with the page already
    // fetched.
    return this.parseLedger(items, currency, since, limit);
  }

  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    const money = this.safeDict(raw, 'amount');
    const amount = this.safeString(money, 'amount');
    const fee = this.safeDict(this.safeDict(raw, 'network'), 'transaction_fee');
    // The sign becomes the direction: '-0.5' gives 'out' and an amount of '0.5'. The resource path
    // starts with a slash, so its first part is empty and the account id is at index 3. Without a
    // network fee, fee stays undefined.
    const entry = {
      info: raw,
      id: this.safeString(raw, 'id'),
      timestamp: this.parse8601(this.safeString(raw, 'created_at')),
      direction: Precise.stringLt(amount, '0') ? 'out' : 'in',
      // "/v2/accounts/ID/transactions/ID"
      account: this.safeString(this.safeString(raw, 'resource_path', '').split('/'), 3),
      type: this.parseLedgerEntryType(this.safeString(raw, 'type')),
      amount: Precise.stringAbs(amount),
      status: this.parseLedgerEntryStatus(this.safeString(raw, 'status')),
      fee: fee && { cost: this.safeNumber(fee, 'amount'), currency: this.codeOf(fee) },
    };
    // The currency named in the entry wins; the requested one is only the fallback.
    return this.safeLedgerEntry(entry, this.safeCurrency(this.safeString(money, 'currency'), currency));
  }

  parseLedgerEntryType(type: Str): Str {
    return this.translate(ledgerTypes, type);
  }

  parseLedgerEntryStatus(status: Str): Str {
    // Only 'completed' is renamed; any other status passes through unchanged.
    return status === 'completed' ? 'ok' : status;
  }
}
