/*
 * Reads balances, positions, deposit addresses and the histories of money movements, and sends
 * withdrawals and transfers. Calls that act on one trading account begin with `withAccount`, which
 * loads markets and token and puts the account's id among the parameters; the others load markets
 * and token without choosing an account. Responses then go through the parse methods, which
 * translate the exchange's words with the tables at the top. Paged histories pass through `pageOf`
 * first, which takes the records out of their envelope and leaves the next cursor on the response.
 */
import { ArgumentsRequired } from '../../base/errors.ts';
import type {
  Account,
  Balance,
  BorrowRate,
  Currency,
  DepositAddress,
  Dict,
  Int,
  Market,
  Position,
  Str,
  Strings,
  Transaction,
  Transfer,
} from '../../base/records.ts';
import { DAY, HISTORY_SPAN } from './core.ts';
import { BullishOrders } from './orders.ts';

/**
 * Two spellings of a withdrawal end as the same type.
 */
const transactionTypes = { DEPOSIT: 'deposit', WITHDRAW: 'withdrawal', WITHDRAWAL: 'withdrawal' };
const transactionStatuses = { COMPLETE: 'ok', FAILED: 'failed', PENDING: 'pending', CANCELLED: 'canceled' };
/**
 * The last key is the message of an acknowledgement, not a status. `parseTransfer` falls back to
 * the message when a response has no status, so a transfer just accepted counts as pending.
 */
const transferStatuses = {
  CLOSED: 'ok',
  OPEN: 'pending',
  REJECTED: 'failed',
  'Command acknowledged - TransferAsset': 'pending',
};
const positionSides = { BUY: 'long', SELL: 'short' };

/** The trading accounts: what they hold, and money that comes, goes or changes between them. */
export class BullishFunds extends BullishOrders {
  override async fetchAccounts(params: Dict = {}) {
    // No account is chosen here, so the list can be had even when `loadAccount` would find no
    // primary account and throw.
    await this.loadMarketsAndToken();
    return this.parseAccounts(await this.privateGetV1AccountsTradingAccounts(params), params);
  }

  override parseAccount(raw: Dict): Account {
    return { id: this.safeString(raw, 'tradingAccountId'), type: undefined, code: undefined, info: raw };
  }

  /** The parameter `code` asks for one currency only, `tradingAccountId` for another account than the usual one. */
  override async fetchBalance(params: Dict = {}) {
    // `code` is taken out of the query because it is a unified code; the exchange gets the
    // currency's own id instead.
    const [code, query] = this.handleParamString(await this.withAccount(params), 'code');
    if (code === undefined) return this.parseBalance(await this.privateGetV1AccountsAsset(query));
    const currency = this.currency(code);
    // This endpoint answers with a single record rather than a list, hence the separate parser.
    const response = await this.privateGetV1AccountsAssetSymbol({ symbol: currency.id, ...query });
    return this.parseBalanceForSingleCurrency(response, currency.code);
  }

  /**
   * Each record becomes one currency's entry, and `safeBalance` completes the result once all of
   * them are in.
   */
  override parseBalance(response: Dict[]) {
    const balance = { info: response };
    for (const raw of this.recordsOf(response)) {
      this.addBalanceEntry(
        balance,
        this.safeCurrencyCode(this.safeString(raw, 'assetSymbol')),
        this.amountsOf(raw),
      );
    }
    return this.safeBalance(balance);
  }

  /**
   * Files the one record under the code that was asked for, without reading the symbol in the
   * response.
   */
  parseBalanceForSingleCurrency(response: Dict, code: string): Balance {
    return this.safeBalance({ info: response, [code]: this.amountsOf(response) });
  }

  /**
   * Shared by both balance parsers, so a currency reads the same whether asked for alone or with
   * the others. Quantities stay strings, which avoids floating-point rounding at this step.
   */
  private amountsOf(raw: Dict) {
    return {
      free: this.safeString(raw, 'availableQuantity'),
      used: this.safeString(raw, 'lockedQuantity'),
      debt: this.safeString(raw, 'borrowedQuantity'),
    };
  }

  /**
   * The request covers the whole trading account; `symbols` is not sent and is applied only while
   * parsing.
   */
  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    const query = await this.withAccount(params);
    return this.parsePositions(await this.privateGetV1DerivativesPositions(query), symbols);
  }

  /**
   * The exchange names a position by the side of its order: BUY becomes long and SELL becomes
   * short.
   */
  parsePositionSide(side: Str): Str {
    return this.translate(positionSides, side);
  }

  override parsePosition(raw: Dict, market?: Market): Position {
    return this.safePosition({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      timestamp: this.safeInteger(raw, 'createdAtTimestamp'),
      lastUpdateTimestamp: this.safeInteger(raw, 'updatedAtTimestamp'),
      side: this.parsePositionSide(this.safeString(raw, 'side')),
      contracts: this.safeNumber(raw, 'quantity'),
      notional: this.safeNumber(raw, 'notional'),
    });
  }

  override async fetchDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarketsAndToken();
    const currency = this.currency(code);
    // The network is removed from the query and used below to choose among the addresses returned.
    const [network, query] = this.handleNetworkCodeAndParams(params);
    const response = await this.privateGetV1WalletsDepositInstructionsCryptoSymbol({
      symbol: currency.id,
      ...query,
    });
    // Entries without an address are dropped before the choice, so that none of them can be
    // picked.
    const addresses = this.parseEach(response, (raw) => this.parseDepositAddress(raw, currency)).filter(
      ({ address }) => address,
    );
    // A network asked for comes first. Otherwise the currency's default is used, but only if an
    // address exists on it: for USDC the default is ERC20, and if the response has addresses on
    // other networks only, `undefined` is passed and no network is imposed on the choice.
    const usual = this.defaultNetworkCode(currency.code);
    const hasUsual = addresses.some((address) => this.isSameNetwork(address.network, usual, currency.code));
    return this.pickDepositAddress(addresses, currency.code, network ?? (hasUsual ? usual : undefined));
  }

  /**
   * The address can be missing in spite of the assertion; `fetchDepositAddress` filters such
   * entries out. `memo` becomes the tag.
   */
  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    const code = this.safeCurrencyCode(this.safeString(raw, 'symbol'), currency);
    return {
      info: raw,
      currency: code,
      network: this.networkIdToCode(this.safeString(raw, 'network'), code),
      address: this.safeText(raw, 'address')!,
      tag: this.safeText(raw, 'memo'),
    };
  }

  /**
   * Wallet transactions are asked for without a trading account. Unlike the other histories, the
   * time range is not narrowed to a week: `since` and `until` are sent as they stand, which
   * matches the `days: Infinity` rule in core.ts.
   */
  override async fetchDepositsWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarketsAndToken();
    const currency = this.currencyOrNull(code);
    const [until, query] = this.handleParamInteger2(params, 'until', 'till');
    const response = await this.privateGetV1WalletsTransactions({
      _pageSize: this.getClosestLimit(limit),
      'createdAtDatetime[gte]': this.iso8601(since),
      'createdAtDatetime[lte]': this.iso8601(until),
      ...query,
    });
    // `pageOf` must see the whole response, since the link to the next page stands beside the
    // records.
    return this.parseTransactions(this.pageOf(response), currency, since, limit);
  }

  /** `address` is the id of a destination that the exchange has on file. The parameter `network` is required. */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    // The currency, the network's id and the remaining parameters come out of this step, before
    // anything is sent.
    const { currency, networkId, query } = await this.prepareWithdrawal(code, address, tag, params, {
      network: true,
    });
    if (networkId === undefined)
      throw new ArgumentsRequired(`${this.id} withdraw() requires a network parameter`);
    // Must come before the request is built. `sign` refuses private calls without a token, and
    // logging in is also what stores `options.authorizer`, which the body below reads.
    await this.handleToken();
    // `sign` adds a timestamp and a nonce to this body, as it does for this path alone. `query` is
    // spread last, so a `command` among the parameters replaces the whole command built here.
    const response = await this.privatePostV1WalletsWithdrawal({
      command: {
        commandType: 'V1Withdrawal',
        destinationId: address,
        symbol: currency.id,
        network: networkId,
        quantity: this.currencyToPrecision(code, amount),
      },
      authorizer: this.options.authorizer,
      ...query,
    });
    return this.requireWithdrawalId(this.parseTransaction(response, currency));
  }

  parseTransactionType(type: Str): Str {
    return this.translate(transactionTypes, type);
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  /**
   * Serves both the history and the answer to a withdrawal. The code given by the currency is the
   * fallback when the record has no symbol of its own.
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString(raw, 'symbol'), currency);
    const details = this.safeDict(raw, 'transactionDetails');
    // The address in the details is taken as the destination for deposits and withdrawals alike.
    // Where the money came from is read from the first of the `sources` only.
    const address = this.safeString(details, 'address');
    // Looked up first because the fee's currency is given only when there is a fee. A fee of 0
    // still counts as one.
    const fee = this.safeNumber(raw, 'fee');
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'custodyTransactionId'),
      type: this.parseTransactionType(this.safeString(raw, 'direction')),
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      timestamp: this.parse8601(raw.createdAtDateTime),
      updated: this.parse8601(raw.updatedAtDateTime),
      currency: code,
      amount: this.safeNumber(raw, 'quantity'),
      network: this.networkIdToCode(this.safeString(raw, 'network'), code),
      txid: this.safeString(details, 'blockchainTxId'),
      address,
      addressTo: address,
      addressFrom: this.safeString(this.safeRecords(details, 'sources')[0], 'address'),
      fee: { currency: fee === undefined ? undefined : code, cost: fee, rate: undefined },
    });
  }

  /** The accounts are ids of trading accounts, as `fetchAccounts` gives them. */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    // Both accounts are named by the caller, so no usual account has to be looked up.
    await this.loadMarketsAndToken();
    const currency = this.currency(code);
    // `params` comes last and can override any field of the command. A `rateLimitToken` among them
    // is moved by `sign` from the body to a header.
    const response = await this.privatePostV2Command({
      commandType: 'V2TransferAsset',
      assetSymbol: currency.id,
      quantity: this.currencyToPrecision(code, amount),
      fromTradingAccountId: fromAccount,
      toTradingAccountId: toAccount,
      ...params,
    });
    // An acknowledgement has no final status, so its message makes the transfer pending, and the
    // id is then not demanded. With any other status, an unknown one included, it is.
    const transfer = this.parseTransfer(response, currency);
    // The acknowledgement may come without an id.
    if (transfer.status !== 'pending') this.requireTransferId(transfer);
    // The acknowledgement need not repeat the accounts, amount or currency, so the values of the
    // request are supplied for them.
    return this.fillFromRequest('transfer', transfer, {
      fromAccount,
      toAccount,
      amount,
      currency: currency.code,
    });
  }

  /** Without `since` and `until`: those of the last seven days. */
  override async fetchTransfers(
    code?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Transfer[]> {
    // Done before paging, so that the account's id is among the parameters of every page and need
    // not be looked up again.
    const query = await this.withAccount(params);
    const currency = this.currencyOrNull(code);
    if (this.wantsPages('fetchTransfers', query))
      return this.fetchBackward('fetchTransfers', code, since, limit, query);
    // With neither end given, `until` becomes now and `handleSinceAndUntil` puts the start seven
    // days earlier. With only `since`, it stays open: a start ten days ago ends three days ago,
    // and a start two days ago ends now.
    const until = query.until ?? (since === undefined ? this.milliseconds() : undefined);
    const request = { assetSymbol: currency?.id, ...this.historyQuery(since, limit, { ...query, until }) };
    const response = await this.privateGetV1HistoryTransfer(request);
    return this.parseTransfers(this.pageOf(response), currency, since, limit);
  }

  parseTransferStatus(status: Str): Str {
    return this.translate(transferStatuses, status);
  }

  /**
   * Reads history records and the answer to `transfer`. `status` has precedence over `message`,
   * which matters only for an answer without a status.
   */
  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'requestId'),
      timestamp: this.safeInteger(raw, 'createdAtTimestamp'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'assetSymbol'), currency),
      amount: this.safeNumber(raw, 'quantity'),
      fromAccount: this.safeString(raw, 'fromTradingAccountId'),
      toAccount: this.safeString(raw, 'toTradingAccountId'),
      status: this.parseTransferStatus(this.safeString2(raw, 'status', 'message')),
    });
  }

  /** The exchange tells no rate: what was borrowed stands in `info`, as `borrowedQuantity`. */
  override async fetchBorrowRateHistory(code: string, since?: Int, limit?: Int, params: Dict = {}) {
    // Both names of the end are taken out of the query, so neither reaches the exchange as an
    // unknown field.
    const [until, query] = this.handleParamInteger2(await this.withAccount(params), 'until', 'till');
    const currency = this.currency(code);
    // Read once, so that the default range is exactly `HISTORY_SPAN` long: from 90 days ago to
    // this moment.
    const now = this.milliseconds();
    const response = await this.privateGetV1HistoryBorrowInterest({
      assetSymbol: currency.id,
      _pageSize: this.getClosestLimit(limit),
      'createdAtDatetime[gte]': this.iso8601(since ?? now - HISTORY_SPAN),
      'createdAtDatetime[lte]': this.iso8601(until ?? now),
      ...query,
    });
    return this.parseBorrowRateHistory(this.pageOf(response), currency.code, since, limit);
  }

  /**
   * The rate stays undefined rather than 0, which would read as free borrowing. The period is one
   * day in milliseconds.
   */
  override parseBorrowRate(raw: Dict, currency?: Currency): BorrowRate {
    return this.withDatetimes({
      info: raw,
      currency: this.safeCurrencyCode(this.safeString(raw, 'assetSymbol'), currency),
      rate: undefined,
      period: DAY,
      timestamp: this.safeInteger(raw, 'createdAtTimestamp'),
    });
  }
}
