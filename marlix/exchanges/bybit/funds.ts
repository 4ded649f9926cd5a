/*
 * Reads and moves the user's money: deposit addresses, deposits, withdrawals, transfers, the
 * ledger, trades and fees. The history methods that page pass the work to fetchPagesByCursor when
 * wantsPages says so; otherwise they build one request with a time range, attach the cursor of the
 * response to its records and parse them. The tables at the top translate the exchange's statuses,
 * types and account names into unified ones. Whether the account is unified decides the account
 * named by withdraw and transfer and the log read by fetchLedger, so those ask for it before
 * building a request.
 */
import { NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import { TRUNCATE } from '../../base/precision.ts';
import type {
  Currency,
  DepositAddress,
  DepositWithdrawFee,
  Dict,
  Int,
  LedgerEntry,
  Market,
  Str,
  Strings,
  TradingFee,
  Transaction,
  Transfer,
} from '../../base/records.ts';
import { BybitOrderQueries } from './orderQueries.ts';

/**
 * Number codes and words stand in one table because parseTransaction reads deposits and
 * withdrawals alike. The codes are string keys, as the status is read as a string: '3' gives ok,
 * and so does success.
 */
const transactionStatuses = {
  '0': 'pending',
  '1': 'pending',
  '2': 'pending',
  '3': 'ok',
  '4': 'failed',
  '7': 'pending',
  '10011': 'pending',
  '10012': 'ok',
  '70011': 'failed',
  '70012': 'ok',
  '70013': 'pending',
  SecurityCheck: 'pending',
  Pending: 'pending',
  MoreInformationRequired: 'pending',
  success: 'ok',
  CancelByUser: 'canceled',
  Reject: 'failed',
  Fail: 'failed',
  BlockchainConfirmed: 'ok',
};

/** The accounts that a unified one has taken the place of. */
const unifiedAccounts = {
  spot: 'UNIFIED',
  margin: 'UNIFIED',
  swap: 'UNIFIED',
  future: 'UNIFIED',
  option: 'UNIFIED',
};

/**
 * '0' and OK are here for the return code and message of a whole response, which transfer falls
 * back on when the record has no status of its own.
 */
const transferStatuses = { '0': 'ok', OK: 'ok', SUCCESS: 'ok', PENDING: 'pending', FAILED: 'failed' };

/**
 * Holds the words of two logs, since fetchLedger may read either: RealisedPNL and TRADE, for
 * example, both become trade.
 */
const ledgerTypes = {
  Deposit: 'transaction',
  Withdraw: 'transaction',
  RealisedPNL: 'trade',
  Commission: 'fee',
  Refund: 'cashback',
  Prize: 'prize',
  ExchangeOrderWithdraw: 'transaction',
  ExchangeOrderDeposit: 'transaction',
  TRANSFER_IN: 'transaction',
  TRANSFER_OUT: 'transaction',
  TRADE: 'trade',
  SETTLEMENT: 'trade',
  DELIVERY: 'trade',
  LIQUIDATION: 'trade',
  BONUS: 'prize',
  FEE_REFUND: 'cashback',
  INTEREST: 'transaction',
  CURRENCY_BUY: 'trade',
  CURRENCY_SELL: 'trade',
};

/** Money that comes, goes and moves between accounts, the user's trades, and what things cost. */
export class BybitFunds extends BybitOrderQueries {
  /**
   * Keeps to real trades by asking for the execution type Trade. Without a symbol the request is
   * not narrowed to a market.
   */
  override async fetchMyTrades(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchMyTrades', params)) {
      return this.fetchPagesByCursor('fetchMyTrades', symbol, since, limit, params);
    }
    const market = this.marketOrNull(symbol);
    const executions = await this.fetchExecutions('fetchMyTrades', 'Trade', market, since, {
      limit,
      ...params,
    });
    return this.parseTrades(executions, market, since, limit);
  }

  /** Trades, liquidations and funding payments stand in one list. */
  protected async fetchExecutions(
    operation: string,
    execType: string,
    market: Market | undefined,
    since: Int,
    params: Dict,
  ): Promise<Dict[]> {
    // The category is taken from the market if there is one, else from the params, and what is
    // left of the params is passed on.
    const [category, others] = this.getBybitType(operation, market, params);
    const request = { execType, symbol: market?.id, category, startTime: since };
    const [ranged, query] = this.handleUntilOption('endTime', request, others);
    // Returns raw records with the cursor attached, leaving the parsing to the caller, since each
    // execution type needs its own.
    return this.addPaginationCursorToResult(await this.privateGetV5ExecutionList({ ...ranged, ...query }));
  }

  /**
   * Gives the addresses of one currency, keyed by network code.
   */
  override async fetchDepositAddressesByNetwork(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const coin = this.currency(code).id;
    // A network named in the params is translated to the exchange's id and sent as chainType;
    // without one, the request is for the coin alone.
    const [request, query] = this.handleRequestNetwork(params, { coin }, 'chainType', code);
    const { result } = await this.privateGetV5AssetDepositQueryAddress({ ...request, ...query });
    const currency = this.currency(this.safeString(result, 'coin', coin));
    // The chain records are parsed without a coin of their own, so the currency is handed in for
    // all of them. The list stays a plain one here because it is keyed by network just below.
    const addresses = this.parseDepositAddresses(
      this.safeList(result, 'chains', []),
      [currency.code],
      false,
      { currency: currency.code },
    );
    return this.indexBy(addresses, 'network');
  }

  override async fetchDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    // The network is taken out of the params, so the request covers the coin's networks and the
    // choice is made afterwards from those that really came back.
    const [networkCode, query] = this.handleNetworkCodeAndParams(params);
    const addresses = await this.fetchDepositAddressesByNetwork(code, query);
    const currency = this.currency(code);
    return addresses[this.selectNetworkCodeFromUnifiedNetworks(currency.code, networkCode, addresses)]!;
  }

  /**
   * The currency comes from the argument alone, as nothing in the record is read for it.
   */
  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    return {
      info: raw,
      currency: currency?.code as string,
      network: this.networkIdToCode(this.safeString(raw, 'chain'), currency?.code),
      address: this.checkAddress(this.safeString(raw, 'addressDeposit')),
      tag: this.safeString(raw, 'tagDeposit'),
    };
  }

  /**
   * Hands over to the method shared with fetchWithdrawals; only the endpoint and the operation
   * name are its own.
   */
  override fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Transaction[]> {
    const endpoint = 'privateGetV5AssetDepositQueryRecord';
    return this.fetchTransactionRecords('fetchDeposits', endpoint, code, since, limit, params);
  }

  override fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Transaction[]> {
    const endpoint = 'privateGetV5AssetWithdrawQueryRecord';
    // Both those on the chain and those that the exchange carried out internally.
    const query = { withdrawType: 2, ...params };
    return this.fetchTransactionRecords('fetchWithdrawals', endpoint, code, since, limit, query);
  }

  /**
   * Does the work for deposits and withdrawals. The operation name must be that of the public
   * method, because the paging helpers receive it to know what to page through.
   */
  private async fetchTransactionRecords(
    operation: string,
    endpoint: 'privateGetV5AssetDepositQueryRecord' | 'privateGetV5AssetWithdrawQueryRecord',
    code: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<Transaction[]> {
    await this.loadMarkets();
    if (this.wantsPages(operation, params)) {
      return this.fetchPagesByCursor(operation, code, since, limit, params);
    }
    // Without a code the currency is undefined, so the request names no coin and is not limited to
    // one.
    const currency = this.currencyOrNull(code);
    const range = { coin: currency?.id, startTime: since, limit };
    const [request, query] = this.handleUntilOption('endTime', range, params);
    const response = await this[endpoint]({ ...request, ...query });
    return this.parseTransactions(this.addPaginationCursorToResult(response), currency, since, limit);
  }

  /** Reads a deposit, a withdrawal or the answer to a request for one, which holds only its id. */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString(raw, 'coin'), currency);
    // A deposit carries depositFee and a withdrawal withdrawFee, so one of the two keys supplies
    // the cost. With neither, fee is left undefined further down and not reported as zero.
    const feeCost = this.safeNumber2(raw, 'depositFee', 'withdrawFee');
    // The type hangs on whether the key depositFee is present, not on its value. The short answer
    // to a withdrawal request lacks that key and is therefore read as a withdrawal, which withdraw
    // relies on.
    return this.withDatetimes({
      info: raw,
      id: this.safeString2(raw, 'id', 'withdrawId'),
      txid: this.safeString(raw, 'txID'),
      timestamp: this.safeInteger2(raw, 'createTime', 'successAt'),
      network: this.networkIdToCode(this.safeString(raw, 'chain'), code),
      addressTo: this.safeString(raw, 'toAddress'),
      tag: this.safeString(raw, 'tag'),
      type: 'depositFee' in raw ? 'deposit' : 'withdrawal',
      amount: this.safeNumber(raw, 'amount'),
      currency: code,
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      updated: this.safeInteger(raw, 'updateTime'),
      fee: feeCost === undefined ? undefined : { cost: feeCost, currency: code },
    });
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  /**
   * Sends a withdrawal and returns a transaction with little more than its id, since the answer
   * holds nothing else.
   */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    // tag may be a dictionary of params given in its place, so tag, address and params are sorted
    // out together before any of them is used.
    const { currency, memo, networkId, query } = await this.prepareWithdrawal(code, address, tag, params, {
      tag: true,
      network: true,
    });
    // Only the second value matters here: whether the account is a unified one.
    const [, isUnifiedAccount] = await this.isUnifiedEnabled();
    const usualAccount = isUnifiedAccount ? 'UTA' : 'SPOT';
    const [accountType, rest] = this.handleOptionAndParams(query, 'withdraw', 'accountType', usualAccount);
    // A user of the exchange is on no chain.
    const isToUser = this.safeInteger(rest, 'forceChain') === 2;
    // chain is chosen in three steps. A network that was named is sent in capitals, so trx becomes
    // TRX. Without one, a forceChain of 2 leaves the chain out, and otherwise the currency's only
    // network is looked up. The amount goes as text, which avoids exponent notation for small
    // numbers.
    const request = {
      coin: currency.id,
      amount: this.numberToString(amount),
      address,
      timestamp: this.nonce(),
      accountType,
      tag: memo,
      chain: networkId?.toUpperCase() ?? (isToUser ? undefined : this.soleNetworkId(currency)),
    };
    const response = await this.privatePostV5AssetWithdrawCreate({ ...request, ...rest });
    return this.requireWithdrawalId(this.parseTransaction(this.safeDict(response, 'result', {}), currency));
  }

  /**
   * Reads one of two transaction logs, depending on the kind of account and on subType.
   */
  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchLedger', params)) {
      return this.fetchPagesByCursor('fetchLedger', code, since, limit, params);
    }
    const [, isUnifiedAccount] = await this.isUnifiedEnabled();
    const currency = this.currencyOrNull(code);
    // subType serves to pick the log further down; it is split from the params before the request
    // is built.
    const [subType, query] = this.handleOptionAndParams(params, 'fetchLedger', 'subType');
    const [ranged, others] = this.handleUntilOption('endTime', { startTime: since, limit }, query);
    // Part of a history: its ends are to be kept.
    const isOfRange = this.isPartOfHistory(params);
    // A unified account, or a call that is part of a longer history, sends currency with startTime
    // and endTime in milliseconds. Otherwise coin and a start_date are sent. A date loses the time
    // of day, so earlier entries of that day can come back; since is therefore passed to
    // parseLedger as well.
    const request =
      isUnifiedAccount || isOfRange
        ? { currency: currency?.id, ...ranged, ...others }
        : {
            coin: currency?.id,
            start_date: since === undefined ? undefined : this.yyyymmdd(since),
            limit,
            ...query,
          };
    // The contract log is read for an account that is not unified, and for a unified one that
    // keeps its inverse contracts apart when inverse is asked for. In the remaining cases the
    // unified log is read.
    const isOfContracts = !isUnifiedAccount || (subType === 'inverse' && this.keepsInverseApart());
    const response = isOfContracts
      ? await this.privateGetV5AccountContractTransactionLog(request)
      : await this.privateGetV5AccountTransactionLog(request);
    return this.parseLedger(this.addPaginationCursorToResult(response), currency, since, limit);
  }

  /**
   * Understands the records of both logs: one has coin, amount, wallet_balance and exec_time, the
   * other currency, change, cashBalance and transactionTime.
   */
  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    const code = this.safeCurrencyCode(this.safeString2(raw, 'coin', 'currency'), currency);
    const change = this.safeString2(raw, 'amount', 'change');
    const after = this.safeString2(raw, 'wallet_balance', 'cashBalance');
    // Change and balance are reported only as a pair. If one is missing, the spread below adds
    // neither key.
    const isComplete = change !== undefined && after !== undefined;
    // The sign moves into direction, and amount keeps the size: a change of "-5" becomes out with
    // amount "5". The time is either ISO text, which is parsed, or a number of milliseconds, which
    // is taken as it is.
    return this.safeLedgerEntry(
      {
        info: raw,
        id: this.safeString(raw, 'id'),
        direction: Precise.stringLt(change, '0') ? 'out' : 'in',
        account: this.safeString(raw, 'wallet_id'),
        referenceId: this.safeString(raw, 'tx_id'),
        type: this.parseLedgerEntryType(this.safeString(raw, 'type')),
        currency: code,
        ...(isComplete && { amount: Precise.stringAbs(change), after }),
        timestamp:
          this.parse8601(this.safeString(raw, 'exec_time')) ?? this.safeInteger(raw, 'transactionTime'),
        status: 'ok',
        fee: { currency: code, cost: this.safeString(raw, 'fee') },
      },
      currency,
    );
  }

  parseLedgerEntryType(type: Str): Str {
    return this.translate(ledgerTypes, type);
  }

  /**
   * Moves money between two accounts of the user, named by unified names such as spot or swap.
   */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ): Promise<Transfer> {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [, isUnifiedAccount] = await this.isUnifiedEnabled();
    // The unified names are spread last and so win over the options: spot, margin, swap, future
    // and option then all lead to UNIFIED, while other names keep their own mapping. For an
    // account that is not unified, the spread of false adds nothing.
    const accountsByType = { ...this.options.accountsByType, ...(isUnifiedAccount && unifiedAccounts) };
    // Cut off and not rounded, so that no more is moved than was asked for: with two decimals,
    // 1.239 becomes 1.23 and not 1.24.
    const amountText = this.currencyToPrecision(code, amount, undefined, TRUNCATE);
    // transferId is made anew on each call, so calling again asks for another transfer. A caller
    // who wants to repeat a request under the same id can pass transferId in the params, which
    // replace this one.
    const request = {
      transferId: this.uuid(),
      fromAccountType: this.translate(accountsByType, fromAccount),
      toAccountType: this.translate(accountsByType, toAccount),
      coin: currency.id,
      amount: amountText,
    };
    const response = await this.privatePostV5AssetTransferInterTransfer({ ...request, ...params });
    const raw = this.safeDict(response, 'result', {});
    // The id is demanded before the result is put together, so an answer without one does not pass
    // for a transfer.
    const transfer = this.requireTransferId(this.parseTransfer(raw, currency));
    const timestamp = this.safeInteger(response, 'time');
    // The answer is filled up with what was requested: the amount as cut off above, and the
    // accounts under the caller's names. Without a status in the record, the return code decides,
    // so '0' gives ok.
    return {
      ...transfer,
      timestamp,
      datetime: this.iso8601(timestamp),
      amount: this.parseNumber(amountText),
      fromAccount,
      toAccount,
      status: transfer.status ?? this.parseTransferStatus(this.safeString2(response, 'retCode', 'retMsg')),
    };
  }

  /**
   * Lists past transfers in the time range, for one currency or, without a code, with no coin
   * named.
   */
  override async fetchTransfers(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchTransfers', params)) {
      return this.fetchPagesByCursor('fetchTransfers', code, since, limit, params);
    }
    const currency = code === undefined ? undefined : this.safeCurrency(code);
    const range = { coin: currency?.id, startTime: since, limit };
    const [request, query] = this.handleUntilOption('endTime', range, params);
    const response = await this.privateGetV5AssetTransferQueryInterTransferList({ ...request, ...query });
    return this.parseTransfers(this.addPaginationCursorToResult(response), currency, since, limit);
  }

  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    // Turns the exchange's account type back into a unified name, the reverse of the mapping in
    // transfer. As several unified names share UNIFIED, the name first used cannot be recovered
    // from it.
    const accountOf = (key: string) => {
      const id = this.safeString(raw, key);
      return this.translate(this.options.accountsById, id);
    };
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'transferId'),
      timestamp: this.safeInteger(raw, 'timestamp'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'coin'), currency),
      amount: this.safeNumber(raw, 'amount'),
      fromAccount: accountOf('fromAccountType'),
      toAccount: accountOf('toAccountType'),
      status: this.parseTransferStatus(this.safeString(raw, 'status')),
    });
  }

  /**
   * Takes either the status of a transfer record or the return code of a response.
   */
  parseTransferStatus(status: Str): Str {
    return this.translate(transferStatuses, status);
  }

  override async fetchDepositWithdrawFees(codes?: Strings, params: Dict = {}) {
    // Checked first, so missing keys are reported before the markets are loaded.
    this.checkRequiredCredentials();
    await this.loadMarkets();
    const response = await this.privateGetV5AssetCoinQueryInfo(params);
    // 'coin' is the raw field that names the currency of each row.
    return this.parseDepositWithdrawFees(this.safeList(response.result, 'rows', []), codes, 'coin');
  }

  override parseDepositWithdrawFee(raw: Dict, currency?: Currency): DepositWithdrawFee {
    // A chain can charge a fixed fee, a percentage or both, so both figures go to feeOrShare,
    // which forms the fee entry for that network.
    const chains = this.safeList(raw, 'chains', []).map((chain) => ({
      network: this.networkIdToCode(this.safeString(chain, 'chain'), currency?.code),
      ...this.feeOrShare(
        this.safeNumber(chain, 'withdrawFee'),
        this.safeNumber(chain, 'withdrawPercentageFee'),
      ),
    }));
    return this.feesOfChains(raw, chains);
  }

  /**
   * The rate of one market. An empty list leaves maker and taker undefined.
   */
  override async fetchTradingFee(symbol: string, params: Dict = {}) {
    const [market, request] = await this.requestForSymbol('fetchTradingFee', symbol, params);
    const response = await this.privateGetV5AccountFeeRate(request);
    return this.parseTradingFee(this.safeList(response.result, 'list', [])[0] ?? {}, market);
  }

  override async fetchTradingFees(params: Dict = {}) {
    await this.loadMarkets();
    // The type falls back to future when neither params nor options set it, so a plain call asks
    // for contract rates.
    const [type, others] = this.handleOptionAndParams(params, 'fetchTradingFees', 'type', 'future');
    if (type === 'spot') {
      throw new NotSupported(`${this.id} fetchTradingFees() is not supported for spot market`);
    }
    // The type was split from the params above and is put back here, because without a market the
    // category has to be worked out from it.
    const [category, query] = this.getBybitType('fetchTradingFees', undefined, { type, ...others });
    const response = await this.privateGetV5AccountFeeRate({ category, ...query });
    const fees = this.safeList(response.result, 'list', []).map((raw) => this.parseTradingFee(raw));
    // Keyed by unified symbol, so two records that resolve to the same symbol would leave only one
    // entry.
    return this.indexBy(fees, 'symbol');
  }

  parseTradingFee(raw: Dict, market?: Market): TradingFee {
    // Spot and contract markets can share an id such as BTCUSDT, so a type is needed to find the
    // right symbol. fetchTradingFees passes no market, and 'contract' fits there because it
    // refuses spot.
    const marketType = market?.type ?? 'contract';
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market, undefined, marketType),
      maker: this.safeNumber(raw, 'makerFeeRate'),
      taker: this.safeNumber(raw, 'takerFeeRate'),
      percentage: undefined,
      tierBased: undefined,
    };
  }
}
