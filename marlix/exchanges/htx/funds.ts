/*
 * Moves money into, out of and between accounts, and reads the records of those moves, the ledger
 * and the fees. A call turns unified codes into the exchange's ids, sends the request with the
 * caller's params spread late so that they can override it, and gives the raw rows to a parse
 * method. The same parsers also read the short answers to a withdrawal or a transfer, which is why
 * they look for an id in more than one field. Markets must be loaded before a currency is looked
 * up. Withdrawing with the fee included also renews the shared currencies.
 */
import { ArgumentsRequired, BadRequest } from '../../base/errors.ts';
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
import { transactionStatuses as commonStatuses } from '../../protocols/htx/spot.ts';
import { HtxPositions } from './positions.ts';

/**
 * The entries added here come after the spread, so they win over a common status of the same name.
 */
const transactionStatuses = { ...commonStatuses, verifying: 'pending', 'risk-action-fail': 'failed' };

const transferStatuses = { success: 'ok', pending: 'pending', failed: 'failed' };

/**
 * Many types of the exchange fold into few unified ones: an entry of type etf or liquidation, for
 * example, is reported as a trade.
 */
const ledgerTypes = {
  trade: 'trade',
  etf: 'trade',
  liquidation: 'trade',
  'transact-fee': 'fee',
  'fee-deduction': 'fee',
  'withdraw-fee': 'fee',
  transfer: 'transfer',
  'other-types': 'transfer',
  credit: 'credit',
  interest: 'credit',
  deposit: 'deposit',
  withdraw: 'withdrawal',
  exchange: 'exchange',
  rebate: 'rebate',
};

/** Deposits, withdrawals, transfers, the ledger and fees. */
export class HtxFunds extends HtxPositions {
  /**
   * Returns one address per network code, because the list is indexed by network.
   * fetchDepositAddress builds on this and picks one entry from the result.
   */
  override async fetchDepositAddressesByNetwork(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const request = { currency: currency.id, ...params };
    const response = await this.spotPrivateGetV2AccountDepositAddress(request);
    const addresses = this.parseDepositAddresses(this.safeList(response, 'data', []), [currency.code], false);
    return this.indexBy(addresses, 'network');
  }

  override async fetchDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    // The network is taken out of params before the query is passed on, as the request asks for
    // the addresses of all chains and the choice is made afterwards.
    const [given, query] = this.handleNetworkCodeAndParams(params);
    const addresses = await this.fetchDepositAddressesByNetwork(code, query);
    // A network the caller names comes first, the default of the currency second. knownNetworkCode
    // brings either to the spelling under which the addresses are indexed.
    const wanted = this.knownNetworkCode(given ?? this.defaultNetworkCode(currency.code), currency.code);
    // A coin's own chain goes by the coin's name.
    const usual = [wanted, currency.code].find((name) => addresses[name!] !== undefined);
    // A network the caller asked for is passed on even when it has no address, so it is not
    // quietly replaced by another chain. Only a default may give way: if the default network has
    // no address but the BTC entry exists for BTC, BTC is used.
    const network = given === undefined ? usual : wanted;
    return addresses[this.selectNetworkCodeFromUnifiedNetworks(currency.code, network, addresses)]!;
  }

  /**
   * The request names the currency only. Note and network are matched here, exactly and each only
   * if given; with both given, an address must satisfy both.
   */
  override async fetchWithdrawAddresses(code: string, note?: Str, networkCode?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const request = { currency: currency.id, ...params };
    const response = await this.spotPrivateGetV2AccountWithdrawAddress(request);
    const addresses = this.parseDepositAddresses(this.safeList(response, 'data', []), [currency.code], false);
    const network = this.knownNetworkCode(networkCode, currency.code);
    return addresses.filter(
      (address) =>
        (note === undefined || (address as Dict).note === note) &&
        (network === undefined || address.network === network),
    );
  }

  /**
   * Serves deposit and withdrawal addresses alike. The network code depends on the currency as
   * well as on the chain id, so the code is worked out first.
   */
  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress & { note: Str } {
    const address = this.safeString(raw, 'address');
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency'), currency);
    return {
      info: raw,
      currency: code,
      network: this.networkIdToCode(this.safeString(raw, 'chain'), code),
      address: this.checkAddress(address),
      tag: this.safeString(raw, 'addressTag'),
      note: this.safeString(raw, 'note'),
    };
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionsOfType('deposit', code, since, limit, params);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionsOfType('withdraw', code, since, limit, params);
  }

  /**
   * Deposits and withdrawals come from one endpoint and differ only in the type sent, which is the
   * exchange's word: withdraw, not withdrawal.
   */
  private async fetchTransactionsOfType(
    type: string,
    code: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<Transaction[]> {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // The start time is not part of the request. It is applied to the rows in parseTransactions,
    // so rows older than since still take up places among the 100, or the limit, that are asked
    // for.
    const request = { type, direct: 'next', from: 0, currency: currency?.id, size: limit ?? 100, ...params };
    const response = await this.spotPrivateGetV1QueryDepositWithdraw(request);
    return this.parseTransactions(this.safeList(response, 'data', []), currency, since, limit);
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  /**
   * Reads rows of the history as well as the bare answer to a withdrawal, in which case the fields
   * other than the id stay undefined. The fee is reported without its sign, so -0.5 becomes 0.5.
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency'), currency);
    const type = this.safeString(raw, 'type');
    const chain = this.safeString(raw, 'chain');
    const hash = this.safeString(raw, 'tx-hash');
    // Hashes on the ETH chain can come without their prefix: ab12 becomes 0xab12, while 0xab12, a
    // missing hash and hashes of other chains are left as they are.
    const isBareHash = chain === 'ETH' && hash !== undefined && !hash.includes('0x');
    return this.withDatetimes({
      info: raw,
      // The answer to a withdrawal holds nothing but the new id.
      id: this.safeString2(raw, 'id', 'data'),
      txid: isBareHash ? `0x${hash}` : hash,
      timestamp: this.safeInteger(raw, 'created-at'),
      network: this.networkIdToCode(chain, code),
      address: this.safeString(raw, 'address'),
      tag: this.safeString(raw, 'address-tag'),
      type: type === 'withdraw' ? 'withdrawal' : type,
      amount: this.safeNumber(raw, 'amount'),
      currency: code,
      status: this.parseTransactionStatus(this.safeString(raw, 'state')),
      updated: this.safeInteger(raw, 'updated-at'),
      internal: this.safeString(raw, 'sub-type') === 'FAST',
      fee: {
        currency: code,
        cost: this.parseNumber(Precise.stringAbs(this.safeString(raw, 'fee'))),
      },
    });
  }

  /**
   * The amount is what the receiver gets, unless includeFee is set; then it is the whole sum, from
   * which the fee is taken before sending.
   */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const { currency, memo, network, networkId, query } = await this.prepareWithdrawal(
      code,
      address,
      tag,
      params,
      { tag: true, network: true },
    );
    // The network is needed in two forms: the code for precision and the fee lookup here, the id
    // for the chain field of the request.
    const networkCode = this.knownNetworkCode(network, currency.code);
    const toPrecision = (value: string | number) =>
      this.currencyToPrecision(currency.code, value, networkCode);
    const request: Dict = {
      address,
      currency: currency.id.toLowerCase(),
      'addr-tag': memo,
      chain: networkId,
    };
    let total = toPrecision(amount);
    // Without includeFee, a fee in the params stays in rest and reaches the request just as the
    // caller gave it.
    let [includesFee, rest] = this.handleOptionAndParams(query, 'withdraw', 'includeFee', false);
    if (includesFee) {
      // A fee given by the caller spares the request for the currencies. Both numbers are rounded
      // for the same network: with an amount of 100 and a fee of 1.5, the request carries an
      // amount of 98.5 and a fee of 1.5. The raw fee is then dropped from rest, as it would
      // otherwise overwrite the rounded one when the two are merged.
      const fee = toPrecision(rest.fee ?? (await this.currentWithdrawalFee(currency.code, networkCode)));
      total = toPrecision(Precise.stringSub(total, fee));
      request.fee = this.parseToNumeric(fee);
      rest = this.omit(rest, 'fee');
    }
    request.amount = this.parseToNumeric(total);
    const response = await this.spotPrivatePostV1DwWithdrawApiCreate({ ...request, ...rest });
    // parseTransaction finds the new id under data, and requireWithdrawalId checks it before the
    // withdrawal is reported to the caller.
    return this.requireWithdrawalId(this.parseTransaction(response, currency));
  }

  /**
   * Fetches the currencies anew, so that the fee is the present one and not that of the last load,
   * and merges them into the shared currencies.
   */
  private async currentWithdrawalFee(code: string, networkCode: Str): Promise<number> {
    const currencies = await this.fetchCurrencies();
    this.currencies = this.deepExtend(this.currencies, currencies);
    const fee = networkCode && this.currencies[code]?.networks[networkCode]?.fee;
    // The test is for a number, not for truth, so a fee of 0 is accepted. Without a network code
    // there is nothing to look up and the error below follows.
    if (typeof fee === 'number') return fee;
    throw new ArgumentsRequired(
      `${this.id} withdraw() function can not find withdraw fee for chosen network. You need to re-load markets with "exchange.loadMarkets(true)", or provide the "fee" parameter`,
    );
  }

  /**
   * The pair of accounts decides the endpoint. Both names are first brought to the exchange's own,
   * such as pro and futures, since the comparisons rely on these.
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
    const [subType, query] = this.handleSubTypeAndParams('transfer', undefined, params);
    const from = this.convertTypeToAccount(fromAccount);
    const to = this.convertTypeToAccount(toAccount);
    const request = {
      currency: currency.id,
      // All that is free must not become more than there is.
      amount: this.parseToNumeric(this.currencyToPrecision(currency.code, amount, undefined, TRUNCATE)),
    };
    // An isolated margin account goes by the id of its market, so an account counts as isolated
    // when a market has that id. This needs the markets to be loaded.
    const isIsolated = (account: string) => this.safeList(this.markets_by_id, account) !== undefined;
    // The first branch that fits wins. A transfer with futures on either side goes out before
    // cross or isolated margin is considered, and pairs that fit no branch fall to the general
    // transfer at the end.
    let response: Dict;
    if (from === 'pro' && to === 'pro') {
      throw new BadRequest(
        `${this.id} transfer () cannot make a transfer between ${fromAccount} and ${toAccount}`,
      );
    } else if (from === 'futures' || to === 'futures') {
      // From pro to futures this gives pro-to-futures.
      const type = `${from}-to-${to}`;
      response = await this.spotPrivatePostV1FuturesTransfer({ ...request, type, ...query });
    } else if (from === 'pro' && to === 'cross') {
      response = await this.privatePostCrossMarginTransferIn({ ...request, ...query });
    } else if (from === 'cross' && to === 'pro') {
      response = await this.privatePostCrossMarginTransferOut({ ...request, ...query });
    } else if (from === 'pro' && isIsolated(to)) {
      response = await this.privatePostDwTransferInMargin({ ...request, symbol: to, ...query });
    } else if (isIsolated(from) && to === 'pro') {
      response = await this.privatePostDwTransferOutMargin({ ...request, symbol: from, ...query });
    } else {
      const accounts = this.transferAccounts(from, to, subType, query);
      // The query is already inside accounts, so it is not spread a second time; doing so would
      // send a symbol that was used up there.
      response = await this.v2PrivatePostAccountTransfer({ ...request, ...accounts });
    }
    const transfer = this.parseTransfer(response, currency);
    // Not every one of these answers carries an id, and their envelopes differ.
    const isConfirmed =
      this.safeString(response, 'status') === 'ok' ||
      this.safeString(response, 'code') === '200' ||
      this.safeBool(response, 'success');
    // A confirmed transfer is returned even if its id is undefined. Without a sign of success, the
    // id is the only proof and is demanded.
    return isConfirmed ? transfer : this.requireTransferId(transfer);
  }

  /** Both sides as the general transfer calls them; the account of linear contracts has one part per market. */
  private transferAccounts(from: string, to: string, subType: Str, params: Dict): Dict {
    // Anything but linear, an undefined kind included, means the swap account of inverse
    // contracts.
    const swap = subType === 'linear' ? 'linear-swap' : 'swap';
    const names = { pro: 'spot', swap };
    const accounts = { from: this.translate(names, from), to: this.translate(names, to) };
    if (!Object.values(accounts).includes('linear-swap')) return { ...accounts, ...params };
    const { symbol, ...query } = params;
    // From pro to swap with linear contracts, this gives spot, linear-swap and the margin account
    // USDT. A symbol in the params puts the id of its market there instead and is itself kept out
    // of the request.
    return { ...accounts, 'margin-account': this.marketOrNull(symbol)?.id ?? 'USDT', ...query };
  }

  /**
   * An until in the params is sent as end_time and since as start_time; since and limit are
   * applied once more when the rows are parsed.
   */
  override async fetchTransfers(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const [request, query] = this.handleUntilOption(
      'end_time',
      { currency: currency?.id, start_time: since, limit },
      params,
    );
    const response = await this.spotPrivateGetV5AccountUniversalTransferRecords({ ...request, ...query });
    return this.parseTransfers(this.safeList(response, 'data', []), currency, since, limit);
  }

  /**
   * Reads both the rows of fetchTransfers, with their transfer_id, and the answers to transfer,
   * where the id is under data.
   */
  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    const accountOf = (key: string) => {
      const name = this.safeString(raw, key);
      return this.translate(this.options.accountsById, name);
    };
    return this.withDatetimes({
      info: raw,
      id: this.safeString2(raw, 'transfer_id', 'data'),
      timestamp: this.safeInteger(raw, 'transfer_time'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'currency'), currency),
      amount: this.safeNumber(raw, 'amount'),
      fromAccount: accountOf('from_account_type'),
      toAccount: accountOf('to_account_type'),
      status: this.safeString(transferStatuses, this.safeString(raw, 'status', '')),
    });
  }

  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const [paginates, afterPaginate] = this.handleOptionAndParams(params, 'fetchLedger', 'paginate');
    // With paginate set, the helper calls this same method by name for pages of 500. It gets the
    // params without the flag, so that a page does not start paging itself.
    if (paginates) {
      return this.fetchPaginatedCallDynamic('fetchLedger', code, since, limit, afterPaginate, 500);
    }
    const currency = this.currencyOrNull(code);
    // The ledger belongs to one account, and it is the spot account that is looked up here.
    const accountId = await this.fetchAccountIdByType('spot', undefined, undefined, afterPaginate);
    const [endTime, query] = this.handleEndOfWindow(since, 10, afterPaginate);
    const request = { accountId, currency: currency?.id, startTime: since, endTime, limit };
    const response = await this.spotPrivateGetV2AccountLedger({ ...request, ...query });
    return this.parseLedger(this.safeList(response, 'data', []), currency, since, limit);
  }

  parseLedgerEntryType(type: Str): Str {
    return this.translate(ledgerTypes, type);
  }

  /**
   * Amounts stay strings until safeLedgerEntry. A row with no direction and an amount of -5 is
   * passed on as in with its sign kept; a row with neither has no direction.
   */
  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    const currencyId = this.safeString(raw, 'currency');
    const id = this.safeString(raw, 'transactId');
    const account = this.safeString(raw, 'accountId');
    const amount = this.safeString(raw, 'transactAmt');
    const entry = {
      info: raw,
      id,
      // What left stands below zero.
      direction: this.safeString(raw, 'direction') ?? (amount && 'in'),
      account,
      referenceId: id,
      referenceAccount: account,
      type: this.parseLedgerEntryType(this.safeString(raw, 'transferType')),
      currency: this.safeCurrencyCode(currencyId, currency),
      amount,
      timestamp: this.safeInteger(raw, 'transactTime'),
    };
    return this.safeLedgerEntry(entry, this.safeCurrency(currencyId, currency));
  }

  override async fetchDepositWithdrawFees(codes?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.spotPublicGetV2ReferenceCurrencies(params);
    return this.parseDepositWithdrawFees(this.safeList(response, 'data', []), codes, 'currency');
  }

  /**
   * A fixed fee is an amount and any other type is a rate, so percentage tells the caller how to
   * read the number. A fixed chain with a transactFeeWithdraw of 5 gives a fee of 5 and percentage
   * false.
   */
  override parseDepositWithdrawFee(raw: Dict, currency?: Currency): DepositWithdrawFee {
    const chains = this.safeList(raw, 'chains', []).map((chain) => {
      const isFixed = this.safeString(chain, 'withdrawFeeType') === 'fixed';
      return {
        network: this.networkIdToCode(this.safeString(chain, 'chain'), currency?.code),
        fee: this.safeNumber(chain, isFixed ? 'transactFeeWithdraw' : 'transactFeeRateWithdraw'),
        percentage: !isFixed,
      };
    });
    return this.assignDefaultDepositWithdrawFees(this.feesOfChains(raw, chains), currency);
  }
}
