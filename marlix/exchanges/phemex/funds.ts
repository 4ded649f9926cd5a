/*
 * Moves the user's money and reports on it: deposits, withdrawals, transfers and conversions. Each
 * public method loads the markets or prepares the withdrawal first, sends one request, and hands
 * the answer to a parser that turns it into the library's common record. The parsers serve both
 * single answers and lists, so they read several key names and fall back on the currency the
 * caller asked for. Scaled amounts can be read only with the right currency, which is why the
 * currency travels along to every parser. Actions that move money also look for proof in the
 * answer before they return.
 */
import { ArgumentsRequired, ExchangeError } from '../../base/errors.ts';
import type {
  Conversion,
  Currency,
  DepositAddress,
  Dict,
  Int,
  Num,
  Str,
  Transaction,
  Transfer,
} from '../../base/records.ts';
import { PhemexOrderQueries } from './orderQueries.ts';

/**
 * Several states stand in two spellings, with and without spaces, because a key has to match the
 * text exactly. Confirmed still counts as pending; only Success and Succeed are final successes.
 */
const transactionStatuses = {
  Success: 'ok',
  Succeed: 'ok',
  Rejected: 'failed',
  'Security check failed': 'failed',
  SecurityCheckFailed: 'failed',
  Expired: 'failed',
  'Address Risk': 'failed',
  'Security Checking': 'pending',
  SecurityChecking: 'pending',
  'Pending Review': 'pending',
  'Pending Transfer': 'pending',
  AmlCsApporve: 'pending',
  New: 'pending',
  Confirmed: 'pending',
  Cancelled: 'canceled',
};

/**
 * Keys are in lower case because parseTransaction lowers the type before it looks here.
 */
const kindsOfDeposit = { compensatedeposit: 'deposit' };

/** All others are under way. */
const endedTransfers = { '3': 'failed', '10': 'ok', '11': 'failed' };

/** The exchange's numbers for the two ways between the user's own accounts. */
const moves = { 'future to spot': 1, 'spot to future': 2 };
/**
 * Side 1 is the same direction as move 1, from swap to spot. These are the names callers use,
 * while the keys of moves hold the names after translation, with "future" for "swap".
 */
const accountsOfSides = { '1': ['swap', 'spot'], '2': ['spot', 'swap'] };

/** The usual lists of payments need a currency; newer ones give those of all. */
const namesCurrency = (currency: Currency | undefined, params: Dict): boolean =>
  Boolean(currency ?? params.currency);

/** Money that comes, goes, changes accounts or is converted. */
export class PhemexFunds extends PhemexOrderQueries {
  override async fetchDepositAddress(code: string, params: Dict = {}): Promise<DepositAddress> {
    await this.loadMarkets();
    const currency = this.currency(code);
    // Taking chainName out of the query matters: the query is spread last into the request and
    // would otherwise overwrite the translated chain.
    const [wanted, { chainName, ...query }] = this.handleNetworkCodeAndParams(params);
    // The caller's network wins over chainName, and that over the currency's default. If none is
    // found, the method throws before it asks the exchange.
    const network: Str = (wanted ?? chainName ?? this.defaultNetworkCode(currency.code))?.toUpperCase();
    if (!network)
      throw new ArgumentsRequired(`${this.id} fetchDepositAddress() requires a network parameter`);
    const chain = this.translate(this.options.networks, network);
    const response = await this.privateGetExchangeWalletsV2DepositAddress({
      currency: currency.id,
      chainName: chain,
      ...query,
    });
    // A network the caller named is given back in upper case as named; one from chainName or the
    // default is turned from the chain's id into a code.
    return {
      info: response,
      currency: currency.code,
      network: wanted ? network : this.networkIdToCode(chain, currency.code),
      address: this.checkAddress(this.safeString(response.data, 'address')),
      tag: this.safeText(response.data, 'tag'),
    };
  }

  /**
   * If only params.currency is given, the currency object is undefined, but the spread of params
   * still puts the currency into the request. The start time is not sent; it takes effect only in
   * parseTransactions, on the rows that came back.
   */
  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const response = namesCurrency(currency, params)
      ? await this.privateGetExchangeWalletsDepositList({ currency: currency?.id, limit, ...params })
      : await this.privateGetPhemexDepositWalletsApiDepositHist({ limit, ...params });
    return this.parseTransactions(this.rowsOf(response), currency, since, limit);
  }

  /**
   * Chooses between two lists as fetchDeposits does, and likewise applies the start time only to
   * the rows received.
   */
  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const response = namesCurrency(currency, params)
      ? await this.privateGetExchangeWalletsWithdrawList({ currency: currency?.id, limit, ...params })
      : await this.privateGetPhemexWithdrawWalletsApiWithdrawHist({ limit, ...params });
    return this.parseTransactions(this.rowsOf(response), currency, since, limit);
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    // The tag may be a dictionary of params instead of a text, so currency, memo, network and
    // remaining query are sorted out together here.
    const { currency, memo, networkId, query } = await this.prepareWithdrawal(code, address, tag, params, {
      tag: true,
      network: true,
    });
    // Without a network the request below uses the currency's own id as the chain. That cannot
    // name a chain for a stablecoin, which lives on several, so the caller has to choose.
    if (networkId === undefined && this.inArray(currency.code, this.options.stableCoins)) {
      throw new ArgumentsRequired(`${this.id} withdraw () requires an extra argument params["network"]`);
    }
    // The amount goes out as a plain number here, unlike in transfers and conversions, which send
    // scaled integers. Params come last and can replace any field.
    const response = await this.privatePostPhemexWithdrawWalletsApiCreateWithdraw({
      currency: currency.id,
      address,
      amount,
      chainName: (networkId ?? currency.id).toUpperCase(),
      addressTag: memo,
      ...query,
    });
    return this.requireWithdrawalId(this.parseTransaction(this.recordOf(response.data), currency));
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  /**
   * Reads rows of both kinds of list, deposits as well as withdrawals, and the answer to a new
   * withdrawal.
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const own = this.safeCurrency(this.safeString(raw, 'currency'), currency);
    // The scaled field is tried first and converted with the row's own currency; the plain field
    // is taken as it stands.
    const amountOf = (scaledKey: string, plainKey: string) =>
      this.parseNumber(this.fromEv(this.safeString(raw, scaledKey), own) ?? this.safeString(raw, plainKey));
    // The fee also decides the type below. The test there is for undefined, so a fee of 0 still
    // marks a withdrawal.
    const fee = amountOf('feeEv', 'feeRv');
    const address = this.safeString(raw, 'address');
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'id'),
      txid: this.safeString(raw, 'txHash'),
      timestamp: this.safeIntegerN(raw, ['createdAt', 'submitedAt', 'submittedAt']),
      network: this.networkIdToCode(this.safeString(raw, 'chainName'), own.code),
      address,
      addressTo: address,
      // Only withdrawals tell a fee.
      type:
        fee === undefined ? this.translate(kindsOfDeposit, this.safeStringLower(raw, 'type')) : 'withdrawal',
      amount: amountOf('amountEv', 'amountRv'),
      currency: own.code,
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      fee: fee === undefined ? undefined : { cost: fee, currency: own.code },
    });
  }

  /** Between "spot" and "swap"; any other two accounts are the ids of users. */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const from = this.translate(this.options.accountsByType, fromAccount);
    const to = this.translate(this.options.accountsByType, toAccount);
    // With "swap" translated to "future", a transfer from swap to spot looks up "future to spot"
    // and gets 1. Any other pair finds nothing, and since neither move is 0, a plain truth test
    // tells the two cases apart.
    const moveOp = this.safeInteger(moves, `${from} to ${to}`);
    const request = { currency: currency.id, amountEv: this.toEv(amount, currency) };
    const transfer = moveOp
      ? await this.moveBetweenAccounts({ ...request, moveOp, ...params }, currency)
      : await this.moveBetweenUsers(
          { fromUserId: from, toUserId: to, ...request, bizType: 'SPOT', ...params },
          currency,
        );
    // Values in the exchange's answer win, and the caller's arguments fill the gaps. An answer
    // without a side has no accounts, so here the result gets those the caller passed.
    return this.fillFromRequest('transfer', transfer, {
      amount: transfer.amount ?? amount,
      fromAccount: transfer.fromAccount ?? fromAccount,
      toAccount: transfer.toAccount ?? toAccount,
    });
  }

  private async moveBetweenAccounts(request: Dict, currency: Currency): Promise<Transfer> {
    const response = await this.privatePostAssetsTransfer(request);
    return this.requireTransferId(this.parseTransfer(this.recordOf(response.data), currency));
  }

  /**
   * Here the answer itself is parsed, not a record within it, because its data can be a bare text
   * that serves as the id. An empty text counts as no id.
   */
  private async moveBetweenUsers(request: Dict, currency: Currency): Promise<Transfer> {
    const response = await this.privatePostAssetsUniversalTransfer(request);
    const transfer = this.parseTransfer(response, currency);
    const id = transfer.id ?? ((typeof response.data === 'string' && response.data) || undefined);
    // An id is proof enough; without one, the answer has to carry code 0.
    this.requireProof('transfer', id ?? this.safeString(response, 'code') === '0');
    return { ...transfer, id };
  }

  override async fetchTransfers(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // Checked before the markets are loaded, so a call without a code fails early.
    this.checkRequiredArgument('fetchTransfers', code, 'code');
    await this.loadMarkets();
    const currency = this.currency(code);
    const terms = { currency: currency.id, start: since, limit };
    const [request, query] = this.handleUntilOption('end', terms, params);
    const response = await this.privateGetAssetsTransfer({ ...request, ...query });
    return this.parseTransfers(this.rowsOf(response), currency, since, limit);
  }

  /**
   * A missing status stays undefined, while an unknown one becomes pending: "10" gives ok, "3"
   * gives failed, and "7" gives pending.
   */
  parseTransferStatus(status: Str): Str {
    return status && this.safeString(endedTransfers, status, 'pending');
  }

  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    const own = this.safeCurrency(this.safeString(raw, 'currency'), currency);
    // A missing or unknown side yields an empty list, which leaves both accounts undefined.
    const [fromAccount, toAccount] = this.safeList(accountsOfSides, this.safeString(raw, 'side', ''), []);
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'linkKey'),
      timestamp: this.safeInteger(raw, 'createTime'),
      currency: own.code,
      amount: this.parseNumber(this.fromEv(this.safeString(raw, 'amountEv'), own)),
      fromAccount,
      toAccount,
      status: this.parseTransferStatus(this.safeString(raw, 'status')),
    });
  }

  /**
   * The id of the result is the quote's code, which createConvertTrade needs as its quoteId. The
   * amount is scaled by the currency that is given away.
   */
  override async fetchConvertQuote(fromCode: string, toCode: string, amount?: Num, params: Dict = {}) {
    await this.loadMarkets();
    const [from, to] = [this.currency(fromCode), this.currency(toCode)];
    const request = { fromCurrency: fromCode, toCurrency: toCode, fromAmountEv: this.toEv(amount, from) };
    const response = await this.privateGetAssetsQuote({ ...request, ...params });
    return this.parseConversion(this.recordOf(response.data), from, to);
  }

  override async createConvertTrade(
    quoteId: string,
    fromCode: string,
    toCode: string,
    amount?: Num,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const [from, to] = [this.currency(fromCode), this.currency(toCode)];
    const response = await this.privatePostAssetsConvert({
      code: quoteId,
      fromCurrency: fromCode,
      toCurrency: toCode,
      fromAmountEv: this.toEv(amount, from),
      ...params,
    });
    const raw = this.recordOf(response.data);
    // A conversion can be refused inside an answer that otherwise arrived normally, so its status
    // is checked before anything is parsed.
    if (this.hasFailed(raw)) throw new ExchangeError(`${this.id} ${this.json(response)}`);
    const conversion = this.parseConversion(raw, from, to);
    // Either a received amount or code 0 proves that the conversion took place.
    const isDone = conversion.toAmount !== undefined || this.safeString(response, 'code') === '0';
    this.requireProof('createConvertTrade', isDone);
    return conversion;
  }

  /** Without those that have failed. */
  override async fetchConvertTradeHistory(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // The limit counts those that have not failed, unless it is the length of a page.
    const { most } = this.listRules.fetchConvertTradeHistory!;
    // If a limit of 10 were sent and 3 of those rows had failed, only 7 would be left. So a larger
    // count is asked for, and the caller's limit is applied at the end.
    const count = this.limitOfCaller(params, limit) === undefined ? limit : most;
    const terms = { fromCurrency: code, startTime: since, limit: count };
    const [request, query] = this.handleUntilOption('endTime', terms, params);
    const response = await this.privateGetAssetsConvert({ ...request, ...query });
    // This has to happen on the raw rows, because a parsed conversion has no status of its own.
    const conversions = this.rowsOf(response).filter((raw) => !this.hasFailed(raw));
    return this.parseConversions(conversions, code, 'fromCurrency', 'toCurrency', since, limit);
  }

  /** Conversions and transfers have the same states. */
  private hasFailed(conversion: unknown): boolean {
    // True for states 3 and 11; a record without a status does not count as failed, so quotes and
    // sparse answers pass.
    return this.parseTransferStatus(this.safeString(conversion, 'status')) === 'failed';
  }

  /**
   * Serves quotes, new conversions and the history alike, whose amounts stand either at the top or
   * within quoteArgs.
   */
  override parseConversion(raw: Dict, fromCurrency?: Currency, toCurrency?: Currency): Conversion {
    const quote = this.safeDict(raw, 'quoteArgs');
    const from = this.safeCurrency(this.safeString(raw, 'fromCurrency'), fromCurrency);
    const to = this.safeCurrency(this.safeString(raw, 'toCurrency'), toCurrency);
    // Both sources are scaled integers. The given amount is converted with the scale of the source
    // currency and the received one with that of the target, so the two must not be swapped.
    const given = this.safeText(raw, 'fromAmountEv') ?? this.safeString(quote, 'origin');
    const received = this.safeText(raw, 'toAmountEv') ?? this.safeString(quote, 'proceeds');
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'code'),
      timestamp: this.safeInteger(raw, 'createTime') ?? this.safeInteger(quote, 'requestAt'),
      fromCurrency: from.code,
      fromAmount: this.parseNumber(this.fromEv(given, from)),
      toCurrency: to.code,
      toAmount: this.parseNumber(this.fromEv(received, to)),
      price: this.safeNumber(quote, 'price'),
    });
  }
}
