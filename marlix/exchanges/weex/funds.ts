/*
 * Reads account ledgers and transfers and maps them to unified entries. A ledger call resolves the
 * account from the market type, asks that account's own endpoint and passes the raw bills to one
 * parser that understands the field names of the different accounts. Transfers have a single
 * endpoint and a parser of their own. Both fetching methods turn to the shared paging helper when
 * the caller wants pages.
 */
import { Precise } from '../../base/precise.ts';
import type { Currency, Dict, Int, LedgerEntry, Str, Transfer } from '../../base/records.ts';
import { WeexOrders } from './orders.ts';

/**
 * Serves as the page size for paging, and as the fixed length asked of the spot and funding
 * ledgers.
 */
const PAGE_SIZE = 100;

/**
 * Several kinds of bill fall together here: opening or closing a position counts as a trade, just
 * as `trade_in` and `trade_out` do.
 */
const ledgerTypes = {
  transfer_in: 'transfer',
  transfer_out: 'transfer',
  deposit: 'deposit',
  withdraw: 'withdrawal',
  trade_in: 'trade',
  trade_out: 'trade',
  position_open_long: 'trade',
  position_open_short: 'trade',
  position_close_long: 'trade',
  position_close_short: 'trade',
};

/** The ledgers of the three accounts, and the transfers between them. */
export class WeexFunds extends WeexOrders {
  /** The parameter `type` ("spot", "funding", "swap") chooses the account; `until` is in epoch milliseconds. */
  override async fetchLedger(
    code?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<LedgerEntry[]> {
    await this.loadMarkets();
    // Paging has to be settled before any bills are requested, as the helper makes the requests
    // itself under the method name it is given.
    if (this.wantsPages('fetchLedger', params)) {
      return this.fetchPaginatedCallDynamic('fetchLedger', code, since, limit, params, PAGE_SIZE);
    }
    const currency = this.currencyOrNull(code);
    // Most pages have a fixed length. They are cut to the limit afterwards, but for those that callers turn to.
    return this.parseLedger(await this.fetchBills(currency, since, limit, params), currency, since);
  }

  private async fetchBills(
    currency: Currency | undefined,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<Dict[]> {
    // The type and `until` are taken out of the parameters one after the other, so that what is
    // left in `query` can be spread into a request without sending them twice.
    const [type, rest] = this.handleMarketTypeAndParams('fetchLedger', undefined, params);
    const [until, query] = this.handleParamInteger2(rest, 'until', 'till');
    // Different types may lead to one account: "swap" and "futures" both give "contract". What is
    // neither "contract" nor "funding" falls through to the spot bills at the end.
    const account = this.translate(this.options.accountsByType, type);
    if (account === 'contract') {
      // The contract ledger is the one that is sent the caller's `limit`; the other two ask for
      // PAGE_SIZE entries.
      const request = { asset: currency?.id, startTime: since, limit, endTime: until, ...query };
      return this.safeRecords(await this.contractPrivatePostCapiV3AccountIncome(request), 'items');
    }
    if (account === 'funding') {
      const request = { startTime: since, pageSize: PAGE_SIZE, endTime: until, ...query };
      return this.safeRecords(await this.privatePostApiV3AccountFundingBills(request), 'items');
    }
    // The spot ledger names its time bounds `after` and `before`, and its answer is used as the
    // list itself, without an `items` field around it.
    return this.privatePostApiV3AccountBills({ after: since, limit: PAGE_SIZE, before: until, ...query });
  }

  /**
   * Accepts the field names of the different accounts by reading pairs of keys, such as
   * `deltaAmount` or else `income`. An entry's own coin decides its currency, with the requested
   * currency handed along.
   */
  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    const own = this.safeCurrency(this.safeString2(raw, 'coinName', 'asset'), currency);
    const change = this.safeString2(raw, 'deltaAmount', 'income');
    const type = this.safeString2(raw, 'bizType', 'incomeType');
    // The contract account calls what comes from or goes to another account a deposit or a withdrawal.
    const isTransfer =
      this.safeText(raw, 'transferReason') !== undefined && (type === 'withdraw' || type === 'deposit');
    // The sign moves from the amount into the direction: "-2.5" becomes the amount "2.5" with
    // "out", and "2.5" becomes "2.5" with "in". A zero counts as "in", and a missing change leaves
    // the direction undefined.
    return this.safeLedgerEntry(
      {
        id: this.safeString(raw, 'billId'),
        timestamp: this.safeInteger2(raw, 'cTime', 'time'),
        type: isTransfer ? 'transfer' : this.parseLedgerType(type),
        amount: Precise.stringAbs(change),
        direction: change && (change.startsWith('-') ? 'out' : 'in'),
        after: this.safeString2(raw, 'afterAmount', 'balance'),
        fee: { currency: own.code, cost: this.safeString2(raw, 'fees', 'fillFee') },
        info: raw,
      },
      own,
    );
  }

  /**
   * Turns for example "position_open_long" into "trade" and "withdraw" into "withdrawal".
   * Transfers of the contract account are recognised before this is called, as the table would
   * make them deposits or withdrawals.
   */
  parseLedgerType(type: Str): Str {
    return this.translate(ledgerTypes, type);
  }

  override async fetchTransfers(
    code?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Transfer[]> {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    if (this.wantsPages('fetchTransfers', params)) {
      return this.fetchPaginatedCallDynamic('fetchTransfers', code, since, limit, params, PAGE_SIZE);
    }
    // The end of the range goes out as `before`, the start as `after`. `query` holds the
    // parameters that remain.
    const [request, query] = this.handleUntilOption('before', { after: since, limit }, params);
    const response = await this.privateGetApiV3AccountTransferRecords({ ...request, ...query });
    return this.parseTransfers(response, currency, since, limit);
  }

  /**
   * A transfer gets no id. The account names are lowercased as the exchange gives them and are not
   * translated to the names of `accountsByType`.
   */
  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    return this.withDatetimes({
      id: undefined,
      timestamp: this.safeInteger(raw, 'tradeTime'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'coinName'), currency),
      amount: this.safeNumber(raw, 'amount'),
      fromAccount: this.safeStringLower(raw, 'fromType'),
      toAccount: this.safeStringLower(raw, 'toType'),
      status: this.parseTransferStatus(this.safeString(raw, 'status')),
      info: raw,
    });
  }

  parseTransferStatus(status: Str): Str {
    return this.translate({ Successful: 'ok' }, status);
  }
}
