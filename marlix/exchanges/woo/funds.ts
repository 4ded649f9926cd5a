/*
 * Handles deposit addresses, the wallet history, withdrawals and transfers between accounts.
 * Ledger, deposits and withdrawals are views of one history endpoint: getAssetHistoryRows makes
 * the request, and the callers differ in the filters they add and the parser they choose. Methods
 * that move money send a single POST, then complete the short answer with what the request already
 * knew. Times in history rows are seconds, while the timestamp of an answer is in milliseconds, so
 * the parsers read the two differently.
 */
import { ArgumentsRequired } from '../../base/errors.ts';
import type {
  Currency,
  DepositAddress,
  Dict,
  Int,
  LedgerEntry,
  Str,
  Transaction,
  Transfer,
} from '../../base/records.ts';
import { rowsOf } from '../../protocols/woo/rowsAndAlgoOrders.ts';
import { WooOrderQueries } from './orderQueries.ts';

/** Filters of the history that are read, or whose names our records have too. */
const ownFilters = ['type', 'status', 'network', 'networkCode'];

/** Money that comes, goes or changes accounts. The histories tell their times in seconds. */
export class WooFunds extends WooOrderQueries {
  override async fetchDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [given, query] = this.handleNetworkCodeAndParams(params);
    // The network the caller names comes first; otherwise the currency's sole network is used.
    const networkId = this.networkCodeToId(given, currency.code) ?? this.soleNetworkId(currency);
    const request = { token: currency.id, network: networkId };
    const response = await this.v3PrivateGetAssetWalletDeposit({ ...request, ...query });
    const address = this.parseDepositAddress(this.recordOf(response.data), currency);
    // The parser leaves the network undefined, so it is filled in here: the code the caller gave,
    // or else the one that belongs to the id that was requested.
    return this.addressOnNetwork(address, given || this.networkIdToCode(networkId, currency.code));
  }

  /**
   * The currency is taken from the argument, not from the row, so callers have to pass it.
   */
  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    return {
      info: raw,
      currency: this.safeCurrencyCode(undefined, currency),
      network: undefined,
      address: this.checkAddress(this.safeString(raw, 'address')),
      tag: this.safeText(raw, 'extra'),
    };
  }

  /**
   * Returns the rows unparsed, with the currency resolved from the code, because the ledger and
   * the transactions need different parsers. Without a code the currency is undefined and the
   * request is not narrowed to a token.
   */
  async getAssetHistoryRows(
    code?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<[Currency | undefined, Dict[]]> {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const [network, rest] = this.handleNetworkCodeAndParams(params);
    const terms = {
      token: currency?.id,
      network: this.networkCodeToId(network, currency?.code),
      startTime: since,
      size: limit,
    };
    const [request, query] = this.handleUntilOption('endTime', terms, rest);
    return [currency, rowsOf(await this.v3PrivateGetAssetWalletHistory({ ...request, ...query }))];
  }

  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [currency, rows] = await this.getAssetHistoryRows(code, since, limit, params);
    // These filters have already gone out with the request. They are kept from the parser because
    // the parsed entries have fields of the same names, with values in other words than the
    // request's.
    return this.parseLedger(rows, currency, since, limit, this.omit(params, ownFilters));
  }

  /**
   * A row counts as incoming only if its tokenSide is exactly 'DEPOSIT'; a missing or different
   * side gives 'out'. The amount stays a string for safeLedgerEntry.
   */
  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    return this.safeLedgerEntry(
      {
        info: raw,
        id: this.safeString(raw, 'id'),
        timestamp: this.safeTimestamp(raw, 'createdTime'),
        account: this.safeString(raw, 'account'),
        referenceId: this.safeString(raw, 'txId'),
        type: this.parseLedgerEntryType(this.safeString(raw, 'type')),
        direction: this.safeString(raw, 'tokenSide') === 'DEPOSIT' ? 'in' : 'out',
        amount: this.safeString(raw, 'amount'),
        status: this.parseTransactionStatus(this.safeString(raw, 'status')),
        fee: this.parseTokenAndFeeTemp(raw, 'feeToken', 'feeAmount'),
      },
      this.safeCurrency(this.safeString(raw, 'token'), currency),
    );
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The side stands before the caller's params, so a tokenSide given there replaces it.
    return this.fetchDepositsWithdrawals(code, since, limit, { tokenSide: 'DEPOSIT', ...params });
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchDepositsWithdrawals(code, since, limit, { tokenSide: 'WITHDRAW', ...params });
  }

  override async fetchDepositsWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // Limits the shared history to rows of type 'BALANCE' unless the caller gives another type.
    // The ledger asks without this filter and so can hold more kinds of rows.
    const [currency, rows] = await this.getAssetHistoryRows(code, since, limit, {
      type: 'BALANCE',
      ...params,
    });
    return this.parseTransactions(rows, currency, since, limit);
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ): Promise<Transaction> {
    const terms = await this.prepareWithdrawal(code, address, tag, params, { tag: true, network: true });
    const { currency, memo, network, networkId, query } = terms;
    // This check has to stay ahead of the POST, so that a withdrawal without a network is refused
    // before money can move.
    if (!network)
      throw new ArgumentsRequired(`${this.id} withdraw() requires a network parameter for ${code}`);
    const request = { token: currency.id, amount, address, extra: memo, network: networkId };
    const response = await this.v3PrivatePostAssetWalletWithdraw({ ...request, ...query });
    // The time stands beside data in the answer, not inside it, so it is copied into the row for
    // parseTransaction to find.
    const raw = { ...this.recordOf(response.data), timestamp: response.timestamp };
    // The fields after the spread override the parsed ones, because the request knows the amount,
    // address, memo and network. The status is 'pending', since the answer marks the start of the
    // withdrawal and not its arrival.
    return {
      ...this.requireWithdrawalId(this.parseTransaction(raw, currency)),
      type: 'withdrawal',
      amount: this.parseNumber(amount),
      addressTo: address,
      tag: memo,
      network,
      status: 'pending',
    };
  }

  /** The currency of a token id that may begin with its chain, as in "ETH_USDT". */
  getCurrencyFromChaincode(tokenId: Str, currency?: Currency): Currency {
    // 'ETH_USDT' splits into 'ETH' and ['USDT'], which gives USDT. A plain 'USDT' leaves the rest
    // empty, so the first part is used. A currency passed in wins over both.
    const [first, ...others] = tokenId?.split('_', 3) ?? [];
    return currency ?? this.safeCurrency(others.join('_') || first);
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const { code } = this.getCurrencyFromChaincode(this.safeString(raw, 'token'), currency);
    // The side is looked up before the type, because a history row of type 'BALANCE' would not
    // tell a deposit from a withdrawal. 'WITHDRAW' is lowered to 'withdraw' and then translated to
    // 'withdrawal'.
    const type = this.safeStringLowerN(raw, ['token_side', 'tokenSide', 'type']);
    const fee = this.parseTokenAndFeeTemp(raw, ['fee_token', 'feeToken'], ['fee_amount', 'feeAmount']);
    // Many fields are read under two spellings, with underscores and in camel case. The creation
    // time is converted from seconds; the fallback 'timestamp', which withdraw adds, is already in
    // milliseconds and is read as it is.
    return this.withDatetimes({
      info: raw,
      id: this.safeStringN(raw, ['id', 'withdraw_id', 'withdrawId']),
      txid: this.safeString2(raw, 'tx_id', 'txId'),
      timestamp:
        this.safeTimestamp2(raw, 'created_time', 'createdTime') ?? this.safeInteger(raw, 'timestamp'),
      network: this.networkIdToCode(this.safeString(raw, 'network'), code),
      addressFrom: this.safeString2(raw, 'source_address', 'sourceAddress'),
      addressTo: this.safeStringN(raw, ['target_address', 'targetAddress', 'addressTo']),
      tag: this.safeString2(raw, 'extra', 'tag'),
      type: this.translate({ withdraw: 'withdrawal' }, type),
      amount: this.safeNumber(raw, 'amount'),
      currency: code,
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      updated: this.safeTimestamp2(raw, 'updated_time', 'updatedTime'),
      fee: fee && this.parseFeeNumeric(fee),
    });
  }

  /**
   * The accounts are named by their application ids, as {@link fetchAccounts} gives them. `amount` is in the currency
   * `code`. General retry settings never repeat it.
   */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const currency = this.currency(code);
    // The accounts are sent as nested objects, the same shape that parseTransfer reads back. The
    // caller's params come last and can replace any of these fields.
    const response = await this.v3PrivatePostAssetTransfer({
      token: currency.id,
      amount: this.parseToNumeric(amount),
      from: { applicationId: fromAccount },
      to: { applicationId: toAccount },
      ...params,
    });
    // The row gets the answer's time and the status 'ok', both of which parseTransfer reads;
    // without them a new transfer would depend on data alone.
    const raw = { ...this.recordOf(response.data), timestamp: response.timestamp, status: 'ok' };
    const transfer = this.requireTransferId(this.parseTransfer(raw, currency));
    // The amount and the accounts of the request are offered for completing the record; the option
    // fillResponseFromRequest in core.ts belongs to this step.
    return this.fillFromRequest('transfer', transfer, { amount, fromAccount, toAccount });
  }

  override async fetchTransfers(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const [request, query] = this.handleUntilOption('endTime', { size: limit, startTime: since }, params);
    const response = await this.v3PrivateGetAssetTransferHistory({ ...request, ...query });
    return this.parseTransfers(rowsOf(response), currency, since, limit);
  }

  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    // True gives 'ok' and false gives 'failed'. A missing flag becomes an empty string, which
    // matches neither and leaves undefined. The result counts only where the row has no status of
    // its own.
    const outcome = this.safeString({ true: 'ok', false: 'failed' }, this.safeString(raw, 'success', ''));
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'id'),
      timestamp: this.safeTimestamp(raw, 'createdTime') ?? this.safeInteger(raw, 'timestamp'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'token'), currency),
      amount: this.safeNumber(raw, 'amount'),
      fromAccount: this.safeString(raw.from, 'applicationId'),
      toAccount: this.safeString(raw.to, 'applicationId'),
      status: this.parseTransferStatus(this.safeString(raw, 'status')) ?? outcome,
    });
  }

  /**
   * Transfers share the status words of deposits and withdrawals, so a change to that mapping
   * reaches both.
   */
  parseTransferStatus(status: Str): Str {
    return this.parseTransactionStatus(status);
  }
}
