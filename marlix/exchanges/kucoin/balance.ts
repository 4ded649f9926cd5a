import { ExchangeError } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import { TRUNCATE } from '../../base/precision.ts';
import type { Balance, Currency, Dict, Int, LedgerEntry, Str, Transfer } from '../../base/records.ts';
import { ledgerTypes } from './ledgerTypes.ts';
import { KucoinMarketData } from './marketData.ts';

const ledgerDirections = {
  in: 'in',
  IN: 'in',
  TransferIn: 'in',
  Deposit: 'in',
  out: 'out',
  OUT: 'out',
  TransferOut: 'out',
  Withdrawal: 'out',
};

/** All names of accounts: those of callers and the exchange's own. */
const namesIn = (accounts: Dict): string[] =>
  Object.entries(accounts)
    .flat()
    .map((name) => name.toLowerCase());

/** Balances of all accounts, transfers between them, and their ledgers. */
export class KucoinBalance extends KucoinMarketData {
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [isUta, afterUta] = await this.handleUtaAndParams('fetchBalance', params);
    if (isUta) return this.fetchUtaBalance(afterUta);
    const [type, afterType] = this.handleMarketTypeAndParams('fetchBalance', undefined, afterUta);
    this.checkAccountType('fetchBalance', type, ...namesIn(this.options.accountsByType));
    const accountType = this.translate(this.options.accountsByType, type);
    if (accountType === 'contract') return this.fetchContractBalance(afterType);
    const [marginMode, query] = this.handleMarginModeAndParams('fetchBalance', afterType);
    return this.fetchAccountBalance(accountType, query, marginMode);
  }

  /** One account of a classic user, unless a margin mode names another. */
  protected async fetchAccountBalance(accountType: string, params: Dict = {}, marginMode?: Str) {
    if (accountType === 'contract') return this.fetchContractBalance(params);
    const [isHf, afterHf] = this.handleHfAndParams(params);
    const [code, query] = this.handleParamString(afterHf, 'code');
    const currency = code && this.currencyId(code);
    if (marginMode === 'isolated' || accountType === 'isolated') {
      const request = { balanceCurrency: currency, queryType: 'ALL', ...query };
      const response = await this.privateGetIsolatedAccounts(request);
      return this.parseIsolatedBalances(response);
    }
    if (marginMode === 'cross' || accountType === 'margin') {
      const response = await this.privateGetMarginAccounts({ queryType: 'ALL', ...query });
      return this.parseCurrencyBalances(this.safeList(response.data, 'accounts', []), { info: response });
    }
    return this.fetchClassicBalance(
      isHf && accountType === 'trade' ? 'trade_hf' : accountType,
      currency,
      query,
    );
  }

  private async fetchClassicBalance(type: string, currency: Str, params: Dict): Promise<Balance> {
    // Accounts that have moved to high-frequency trading may be shown under either name.
    const isHf = type === 'trade_hf';
    const request = { type: isHf ? undefined : type, currency, ...params };
    const response = await this.privateGetAccounts(request);
    const rows = this.rowsOf(response);
    let ofType = rows.filter((row) => row.type === type);
    if (ofType.length === 0 && isHf) ofType = rows.filter((row) => row.type === 'trade');
    const balance = { info: response };
    for (const raw of ofType) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'currency')), {
        total: this.safeString(raw, 'balance'),
        free: this.safeString(raw, 'available'),
        used: this.safeString(raw, 'holds'),
      });
    }
    return this.safeBalance(balance);
  }

  /** A balance for each market, under its symbol. */
  private parseIsolatedBalances(response: Dict): Balance {
    const balances: Dict = { info: response };
    for (const raw of this.toArray<Dict>(this.safeList(response.data, 'assets', response.data))) {
      const symbol = this.safeSymbol(this.safeString(raw, 'symbol'), undefined, '-');
      balances[symbol] = this.parseCurrencyBalances([raw.baseAsset, raw.quoteAsset]);
    }
    return balances as Balance;
  }

  private parseCurrencyBalances(entries: Dict[], balance: Dict = {}): Balance {
    for (const entry of entries) {
      const code = this.safeCurrencyCode(this.safeString(entry, 'currency'));
      this.addBalanceEntry(balance, code, this.parseBalanceHelper(entry));
    }
    return this.safeBalance(balance);
  }

  parseBalanceHelper(entry: Dict): Dict {
    const interest = this.safeString(entry, 'interest', '0');
    const debt = Precise.stringAdd(this.safeString(entry, 'liability'), interest);
    return {
      used: this.safeStringN(entry, ['holdBalance', 'hold', 'locked']),
      free: this.safeString2(entry, 'availableBalance', 'available'),
      total: this.safeString2(entry, 'totalBalance', 'total'),
      ...(debt !== undefined && { debt }),
    };
  }

  async fetchContractBalance(params: Dict = {}): Promise<Balance> {
    await this.loadMarkets();
    const [code, query] = this.handleOptionAndParams(params, 'fetchBalance', 'code', 'USDT');
    const currency = this.currency(code);
    const response = await this.futuresPrivateGetAccountOverview({ currency: currency.id, ...query });
    const balance = { info: response };
    this.addBalanceEntry(
      balance,
      this.safeCurrencyCode(this.safeString(response.data, 'currency'), currency),
      {
        free: this.safeString(response.data, 'availableBalance'),
        total: this.safeString(response.data, 'accountEquity'),
      },
    );
    return this.safeBalance(balance);
  }

  async fetchUtaBalance(params: Dict = {}): Promise<Balance> {
    await this.loadMarkets();
    const [type, afterType] = this.handleParamString2(params, 'type', 'defaultType', 'unified');
    this.checkAccountType('fetchBalance', type, ...namesIn(this.options.utaAccountsByType));
    const [marginMode, query] = this.handleMarginModeAndParams('fetchUtaBalance', afterType, 'cross');
    const name = type === 'margin' ? marginMode : type;
    const accountType = this.safeString(this.options.utaAccountsByType, name!, name);
    const response =
      accountType === 'unified'
        ? await this.utaPrivateGetAccountModeAccountBalance({ accountMode: 'unified', ...query })
        : await this.utaPrivateGetAccountBalance({ accountType, ...query });
    const timestamp = this.timeOf(response.data, 'ts');
    const balance: Dict = { info: response, timestamp, datetime: this.iso8601(timestamp) };
    const accounts: Dict[] = this.safeList(response.data, 'accounts', []);
    if (accountType !== 'ISOLATED') {
      return this.parseCurrencyBalances(this.safeList(accounts[0], 'currencies', []), balance);
    }
    for (const account of accounts) {
      const symbol = this.safeSymbol(this.safeString(account, 'accountSubtype'), undefined, '-');
      balance[symbol] = this.parseCurrencyBalances(this.safeList(account, 'currencies', []));
    }
    return balance as Balance;
  }

  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const [isUta, query] = await this.handleUtaAndParams('transfer', params);
    return isUta
      ? this.transferUta(code, amount, fromAccount, toAccount, query)
      : this.transferClassic(code, amount, fromAccount, toAccount, query);
  }

  async transferUta(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ): Promise<Transfer> {
    await this.loadMarkets();
    const { type, currency, order, rest } = this.transferOrder(code, amount, params);
    const [fromUid, afterFrom] = this.handleParamString2(rest, 'fromUserId', 'fromUid');
    const [toUid, query] = this.handleParamString2(afterFrom, 'toUserId', 'toUid');
    const isToSub = type === 'PARENT_TO_SUB' || type === 'SUB_TO_SUB';
    const isFromSub = type === 'SUB_TO_PARENT' || type === 'SUB_TO_SUB';
    if (isToSub && toUid === undefined) {
      throw new ExchangeError(
        `${this.id} transfer() requires a toUserId param for PARENT_TO_SUB or SUB_TO_SUB transfers`,
      );
    }
    if (isFromSub && fromUid === undefined) {
      throw new ExchangeError(
        `${this.id} transfer() requires a fromUserId param for SUB_TO_PARENT or SUB_TO_SUB transfers`,
      );
    }
    const utaAccountOf = (account: string) =>
      this.translate(this.options.utaAccountsByType, account).toUpperCase();
    const from = this.transferAccount(fromAccount);
    const to = this.transferAccount(toAccount);
    const request = {
      ...order,
      toUid: isToSub ? toUid : undefined,
      fromUid: isFromSub ? fromUid : undefined,
      fromAccountTag: from.marketId,
      fromAccountType: utaAccountOf(from.account),
      toAccountTag: to.marketId,
      toAccountType: utaAccountOf(to.account),
      transferType: type,
    };
    const { data } = await this.utaPrivatePostAccountTransfer({ ...request, ...query });
    return this.filledTransfer(this.parseTransfer(data, currency), order.amount, fromAccount, toAccount);
  }

  async transferClassic(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ): Promise<Transfer> {
    await this.loadMarkets();
    const { type, currency, order, rest: query } = this.transferOrder(code, amount, params);
    const neededUser = { PARENT_TO_SUB: 'toUserId', SUB_TO_PARENT: 'fromUserId' }[type];
    if (neededUser && query[neededUser] === undefined) {
      throw new ExchangeError(`${this.id} transfer() requires a ${neededUser} param for ${type} transfers`);
    }
    const from = this.transferAccount(fromAccount);
    const to = this.transferAccount(toAccount);
    const { data } = this.isHfOrMining(from.account, to.account)
      ? await this.privatePostAccountsInnerTransfer({
          ...order,
          from: from.account,
          fromTag: from.marketId,
          to: to.account,
          toTag: to.marketId,
          ...query,
        })
      : await this.privatePostAccountsUniversalTransfer({
          ...order,
          type,
          fromAccountType: from.account.toUpperCase(),
          fromAccountTag: from.marketId,
          toAccountType: to.account.toUpperCase(),
          toAccountTag: to.marketId,
          ...query,
        });
    return this.filledTransfer(this.parseTransfer(data, currency), order.amount, fromAccount, toAccount);
  }

  private transferOrder(code: string, amount: number, params: Dict) {
    const [type, afterType] = this.handleParamString2(params, 'transferType', 'type', 'INTERNAL');
    const [clientOid = this.uuid(), rest] = this.handleParamString2(afterType, 'clientOid', 'clientOrderId');
    const currency = this.currency(code);
    const amountText = this.currencyToPrecision(code, amount, undefined, TRUNCATE);
    const order = { currency: currency.id, amount: amountText, clientOid };
    return { type, currency, order, rest };
  }

  /** A market in the place of an account means its isolated margin. */
  private transferAccount(name: string): { account: string; marketId?: string } {
    const account = this.convertTypeToAccount(name);
    const isMarket = this.safeList(this.markets_by_id, account) !== undefined;
    return isMarket ? { account: 'isolated', marketId: account } : { account };
  }

  isHfOrMining(fromId: string, toId: string): boolean {
    return [fromId, toId].some((account) => account === 'trade_hf' || account === 'pool');
  }

  /** The exchange answers with an id alone. */
  private filledTransfer(
    transfer: Transfer,
    amount: string,
    fromAccount: string,
    toAccount: string,
  ): Transfer {
    const asked = { amount: this.parseNumber(amount), fromAccount, toAccount, status: 'ok' };
    return this.fillFromRequest('transfer', this.requireTransferId(transfer), asked);
  }

  /** Reads the answer to a transfer, or its entry in the ledger. */
  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    const account = this.safeStringLower(raw, 'accountType');
    const isEntry = this.safeString(raw, 'bizType') !== undefined;
    const from = isEntry ? raw.direction === 'out' && account : this.safeStringLower(raw, 'payAccountType');
    const to = isEntry ? raw.direction === 'in' && account : this.safeStringLower(raw, 'recAccountType');
    const nameOf = (type: string | false | undefined) =>
      type ? this.translate(this.options.accountsByType, type) : undefined;
    return this.withDatetimes({
      id: this.safeStringN(raw, ['id', 'applyId', 'orderId']),
      timestamp: this.safeInteger2(raw, 'createdAt', 'time'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'currency'), currency),
      amount: this.safeNumber(raw, 'amount'),
      fromAccount: nameOf(from),
      toAccount: nameOf(to),
      status: this.parseTransferStatus(this.safeString(raw, 'status')),
      info: raw,
    });
  }

  parseTransferStatus(status: Str): Str {
    return status === 'PROCESSING' ? 'pending' : status;
  }

  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Callers look the accounts of the entries up in `accounts`.
    await this.loadAccounts();
    const [paginates, rest] = this.handleOptionAndParams(params, 'fetchLedger', 'paginate', false);
    const [isUta, afterUta] = await this.handleUtaAndParams('fetchLedger', rest);
    const defaultType = isUta ? 'UNIFIED' : undefined;
    const [type, afterType] = this.handleMarketTypeAndParams('fetchLedger', undefined, afterUta, defaultType);
    const [marginMode, afterMode] = this.handleMarginModeAndParams('fetchLedger', afterType);
    const [isHf, query] = this.handleHfAndParams(afterMode);
    const { kind, accountType, limitKey, pageSize } = this.ledgerOf(type, marginMode, isUta, isHf);
    if (paginates) return this.fetchPaginatedCallDynamic('fetchLedger', code, since, limit, rest, pageSize);

    const currency = this.currencyOrNull(code);
    // For contracts the exchange names no longest page, only the usual one.
    const wanted = kind === 'contract' ? this.limitOfCaller(params, limit) : undefined;
    const longestPage = Math.max(pageSize, wanted ?? 0);
    const [request, others] = this.handleUntilOption(
      'endAt',
      { startAt: since, currency: currency?.id, [limitKey]: limit && Math.min(limit, longestPage) },
      query,
    );
    const fields = { ...request, ...others };
    const response = await {
      unified: () => this.utaPrivateGetAccountLedger({ accountType, ...fields }),
      contract: () => this.futuresPrivateGetTransactionHistory(fields),
      hf: () => this.privateGetHfAccountsLedgers(fields),
      hfMargin: () => this.privateGetHfMarginAccountLedgers(fields),
      classic: () => this.privateGetAccountsLedgers(fields),
    }[kind]();
    return this.parseLedger(this.rowsOf(response), currency, since, limit);
  }

  /** Which ledger holds the entries of an account, and how many of them a request may name. */
  protected ledgerOf(type: string, marginMode: Str, isUta: boolean, isHf: boolean) {
    if (isUta) {
      const name = type === 'margin' ? (marginMode ?? 'cross') : type;
      const accountType = this.translate(this.options.utaAccountsByType, name).toUpperCase();
      const pageSize = this.safeInteger({ UNIFIED: 200, SPOT: 200, FUTURES: 100 }, accountType, 500);
      return { kind: 'unified', accountType, limitKey: 'pageSize', pageSize } as const;
    }
    const accountType = this.translate(this.options.accountsByType, type);
    if (accountType === 'contract') return { kind: 'contract', limitKey: 'maxCount', pageSize: 50 } as const;
    const isTrading = accountType !== 'main' && accountType !== 'pool';
    const isMargin = marginMode !== undefined || accountType === 'margin' || accountType === 'isolated';
    if (isTrading && isMargin) return { kind: 'hfMargin', limitKey: 'limit', pageSize: 200 } as const;
    if (isTrading && isHf) return { kind: 'hf', limitKey: 'limit', pageSize: 200 } as const;
    return { kind: 'classic', limitKey: 'pageSize', pageSize: 500 } as const;
  }

  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    const entryCurrency = this.safeCurrency(this.safeString(raw, 'currency'), currency);
    const signedAmount = this.safeString(raw, 'amount');
    const type = this.safeStringN(raw, ['bizType', 'businessType', 'type']);
    const isOfContracts = raw.createdAt === undefined && raw.time !== undefined;
    const account = isOfContracts ? 'CONTRACT' : this.safeString(raw, 'accountType');
    const fee = this.safeNumberOmitZero(raw, 'fee');
    return this.safeLedgerEntry(
      {
        id: this.safeString(raw, 'id'),
        currency: entryCurrency.code,
        amount: Precise.stringAbs(signedAmount),
        after: this.omitZero(this.safeString(raw, 'balance')),
        type: this.parseLedgerEntryType(type),
        // The ledger of contracts has no directions: some kinds tell them, the others have a sign.
        direction:
          this.parseLedgerDirection(this.safeString(raw, 'direction')) ??
          this.safeString(ledgerDirections, type ?? '') ??
          (signedAmount && (signedAmount.startsWith('-') ? 'out' : 'in')),
        account,
        timestamp: this.timeOf(raw, 'createdAt', 'time', 'ts'),
        referenceId: this.referenceIn(this.safeString(raw, 'context')),
        referenceAccount: account,
        fee: fee === undefined ? undefined : { cost: fee, currency: entryCurrency.code },
        status: this.parseLedgerStatus(this.safeString(raw, 'status')),
        info: raw,
      },
      entryCurrency,
    );
  }

  /** The trade or order that an entry belongs to, often told in a JSON text. */
  private referenceIn(context: Str): Str {
    const reference = this.parseJson(context);
    return reference ? this.safeString2(reference, 'tradeId', 'orderId') : context || undefined;
  }

  parseLedgerEntryType(type: Str): Str {
    return this.translate(ledgerTypes, type);
  }

  parseLedgerDirection(direction: Str): Str {
    return this.translate(ledgerDirections, direction);
  }

  parseLedgerStatus(status: Str): Str {
    return this.translate({ Completed: 'ok', Pending: 'pending' }, status);
  }
}
