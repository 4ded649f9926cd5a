/*
 * Reads and moves money: ledger entries, deposit addresses, deposits, withdrawals, transfers and
 * network fees. Methods that fetch lists turn `since` and `until` into the exchange's own bounds,
 * send the request and hand the raw records to a parser here. The caller's leftover parameters are
 * spread last, so they can replace what was computed. `withdraw` may also refresh the shared
 * `currencies` to learn a fee.
 */
import { ArgumentsRequired, InvalidAddress, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import { TRUNCATE } from '../../base/precision.ts';
import type {
  Currency,
  DepositAddress,
  DepositWithdrawFees,
  Dict,
  Int,
  LedgerEntry,
  Str,
  Strings,
  Transaction,
  Transfer,
} from '../../base/records.ts';
import type { ListRule } from '../../base/exchange/calls/pages.ts';
import { givenParameters } from '../../base/givenParameters.ts';
import { OkxOrderQueries } from './orderQueries.ts';

/** Of the trading account. */
const ledgerTypes = {
  '1': 'transfer',
  '2': 'trade',
  '3': 'trade',
  '4': 'trade',
  '5': 'trade',
  '6': 'transfer',
  '7': 'fee',
  '8': 'fee',
  '9': 'trade',
  '10': 'trade',
  '11': 'trade',
};

/** By the sign of the change. */
const ledgerDirections: { [sign: number]: Str } = { '-1': 'out', 1: 'in' };

/**
 * Numbered apart from `ledgerTypes`: a `2` here is a withdrawal, while there it is a trade.
 */
const fundingLedgerTypes = { '1': 'deposit', '2': 'withdrawal' };

const fundingLedgers = ['privateGetAssetBills', 'privateGetAssetBillsHistory'];
const ledgers = ['privateGetAccountBills', 'privateGetAccountBillsArchive', ...fundingLedgers];

/** How far back the funding account's usual list goes. */
const MONTH = 30 * 86_400_000;

const transactionStates: { [state: string]: string } = { '-2': 'canceled', '-1': 'failed', '2': 'ok' };
// A number used as a key becomes text, so `-3` is stored under `'-3'` and is found by the textual
// state of a record.
for (const state of [-3, 0, 1, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 19])
  transactionStates[state] = 'pending';

/** Money that comes, goes or changes accounts. */
export class OkxFunds extends OkxOrderQueries {
  /** The funding account's bills are chosen by time alone. */
  override historyRuleOf(method: string, symbol: Str, params: Dict): ListRule {
    // Splits off `turns` and `using` so that the rule for the funding ledger can go without them;
    // for other calls they are put back with the same values.
    const { turns, using, ...rule } = super.historyRuleOf(method, symbol, params);
    const isOfFunding =
      method === 'fetchLedger' &&
      fundingLedgers.includes(this.handleOptionAndParams(params, method, 'method')[0]);
    return isOfFunding ? rule : { ...rule, turns, using };
  }

  /**
   * Settles the method, margin mode and type of market first, then builds bounds in the style of
   * the chosen account and sends to one of four endpoints.
   */
  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchLedger', params)) {
      return this.fetchPaginatedCallDynamic('fetchLedger', code, since, limit, params, 100);
    }
    const currency = this.currencyOrNull(code);
    const [method, afterMethod] = this.handleOptionAndParams(params, 'fetchLedger', 'method');
    // An unknown name would otherwise fall through to the last branch below and read the trading
    // account's recent bills.
    if (!ledgers.includes(method)) {
      throw new NotSupported(`${this.id} fetchLedger() does not support the method ${method}`);
    }
    // A `mgnMode` in the exchange's own words wins over the margin mode found by the helper.
    // Taking it out here also keeps it from the funding requests, which are sent without it.
    const [givenMode, { mgnMode = givenMode, ...afterMode }] = this.handleMarginModeAndParams(
      'fetchLedger',
      afterMethod,
    );
    const [type, others] = this.handleMarketTypeAndParams('fetchLedger', undefined, afterMode);
    // Entries such as transfers and interest belong to no type of market.
    const isTypeNamed = this.textOf(afterMode, 'type', 'defaultType', 'instType') !== undefined;
    // Spot may be no more than the default, and sending it would drop entries that belong to no
    // market. With no type named and `type` at `spot`, `instType` stays undefined; with `type:
    // 'spot'` given, or `swap` from the settings, it is sent.
    const instType = isTypeNamed || type !== 'spot' ? this.convertToInstrumentType(type) : undefined;
    const terms = { instType, limit, ccy: currency?.id };
    const isOfFunding = fundingLedgers.includes(method);
    // The funding account's `before` leaves out its own moment, so it gets `since - 1`, while
    // `begin` takes `since` as it is. The upper bound below is split in the same way, into `after`
    // and `end`.
    const start = isOfFunding ? { before: this.justBefore(since) } : { begin: since };
    const [request, query] = this.handleUntilOption(
      isOfFunding ? 'after' : 'end',
      { ...terms, ...start },
      others,
    );
    let response;
    if (isOfFunding) {
      // Naming the history method reads the history whatever the bounds; naming the usual one
      // still switches to it when `isOlder` finds that the usual list falls short.
      const reachesBack = method === 'privateGetAssetBillsHistory' || this.isOlder(request, params);
      response = reachesBack
        ? await this.privateGetAssetBillsHistory({ ...request, ...query })
        : await this.privateGetAssetBills({ ...request, ...query });
    } else if (method === 'privateGetAccountBillsArchive') {
      response = await this.privateGetAccountBillsArchive({ ...request, mgnMode, ...query });
    } else {
      response = await this.privateGetAccountBills({ ...request, mgnMode, ...query });
    }
    return this.parseLedger(this.dataOf(response), currency, since, limit);
  }

  /** Whether the funding account's usual list lacks what is asked for; of a page, also if that is only a part. */
  private isOlder({ before, after }: Dict, params: Dict): boolean {
    // With `before` 40 days back and `after` 20 days back, a plain call stays on the usual list,
    // while a page, called with `paginate: false`, goes to the history.
    const oldest = this.milliseconds() - MONTH;
    // So the base asks for each of several pages.
    if (params.paginate !== false) return after < oldest;
    // With an upper bound alone, a page counts as reaching back, because nothing limits how old
    // its entries may be. With neither bound it is the newest page, and the usual list serves.
    return before === undefined ? after !== undefined : before < oldest;
  }

  /** The two accounts number their kinds of entries apart; those of the funding account have a `clientId`. */
  parseLedgerEntryType(type: Str, isOfFunding = false): Str {
    return this.translate(isOfFunding ? fundingLedgerTypes : ledgerTypes, type);
  }

  /**
   * A balance change of `-5` gives direction `out` and amount `5`. A change of zero, or one that
   * is no number, has no entry in `ledgerDirections` and leaves the direction undefined. The fee's
   * sign is turned, so a charge written as `-0.1` becomes a cost of `0.1`.
   */
  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    const own = this.safeCurrency(this.textOf(raw, 'ccy'), currency);
    const fee = this.textOf(raw, 'fee');
    const change = this.textOf(raw, 'balChg');
    return this.safeLedgerEntry(
      {
        info: raw,
        id: this.textOf(raw, 'billId'),
        timestamp: this.safeInteger(raw, 'ts'),
        referenceId: this.textOf(raw, 'ordId'),
        type: this.parseLedgerEntryType(this.textOf(raw, 'type'), 'clientId' in raw),
        direction: ledgerDirections[Math.sign(Number(change))],
        amount: Precise.stringAbs(change),
        after: this.textOf(raw, 'bal'),
        status: 'ok',
        fee: fee && { cost: Precise.stringNeg(fee), currency: own.code },
      },
      own,
    );
  }

  override async fetchDepositAddressesByNetwork(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const response = await this.privateGetAssetDepositAddress({ ccy: currency.id, ...params });
    // Addresses not marked `selected` are dropped, and the currency is checked again after
    // parsing, so that a record of another currency cannot take a network's place in the index.
    const addresses = this.dataOf(response)
      .filter((raw) => raw.selected === true)
      .map((raw) => this.parseDepositAddress(raw, currency))
      .filter((address) => address.currency === currency.code);
    return this.indexBy(addresses, 'network');
  }

  /**
   * Picks one entry from the index that `fetchDepositAddressesByNetwork` builds. A named network
   * must be in it or the call throws; without a name, the network called after the currency itself
   * comes first, then the first address found.
   */
  override async fetchDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [wanted, query] = this.handleNetworkCodeAndParams(params);
    const network = this.networkIdToCode(wanted, currency.code);
    const addresses = await this.fetchDepositAddressesByNetwork(code, query);
    const ownNetwork = this.networkIdToCode(currency.code, currency.code);
    const address = wanted ? addresses[network] : (addresses[ownNetwork] ?? Object.values(addresses)[0]);
    if (address) return address;
    throw new InvalidAddress(
      `${this.id} fetchDepositAddress() cannot find ${wanted ? network : 'any'} deposit address for ${currency.code}`,
    );
  }

  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    const own = this.safeCurrency(this.textOf(raw, 'ccy'), currency);
    const chain = this.textOf(raw, 'chain');
    const networks = this.indexBy(own.networks, 'id');
    // The list of currencies has another name for this one.
    const network = (chain === 'USDT-Polygon' && networks['USDT-Polygon-Bridge']) || networks[chain!];
    // A chain that the loaded currency does not list still gets a name through `networkOfChain`.
    // The tag may stand under several keys, and as a last resort in `comment` within `addrEx`.
    return {
      info: raw,
      currency: own.code,
      network: network?.network ?? this.networkOfChain(chain, own.code),
      address: this.checkAddress(this.textOf(raw, 'addr')),
      tag: this.textOf(raw, 'tag', 'pmtId', 'memo') ?? this.textOf(this.safeDict(raw, 'addrEx'), 'comment'),
    };
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const {
      currency,
      memo,
      network: wanted,
      query,
    } = await this.prepareWithdrawal(code, address, tag, givenParameters(params), {
      tag: true,
      network: true,
    });
    const network = wanted && this.safeString(this.options.networks, wanted.toUpperCase(), wanted);
    // Taken out of the rest so that it passes through `numberToString` below; left in, the raw
    // value would replace that text when `rest` is spread. A given fee of 0 is kept, as `??`
    // replaces just null and undefined.
    const { fee: givenFee, ...rest } = query;
    const fee = givenFee ?? (await this.withdrawalFee(currency.code, network));
    // A memo is joined to the address by a colon. The chain joins currency id and network by a
    // dash, as in `USDT-TRC20`, and stays undefined without a network.
    const response = await this.privatePostAssetWithdrawal({
      ccy: currency.id,
      toAddr: memo ? `${address}:${memo}` : address,
      // 3 is a transfer to another user of the exchange.
      dest: '4',
      amt: this.numberToString(amount),
      chain: network && `${currency.id}-${network}`,
      fee: this.numberToString(fee),
      ...rest,
    });
    return this.requireWithdrawalId(this.parseTransaction(this.firstOf(response), currency));
  }

  /** The network's present fee, which the exchange wants to be told. */
  private async withdrawalFee(code: string, network: Str): Promise<number> {
    if (network) {
      // The fee has to be the present one, so the currencies are read anew. They are merged into
      // those already held, and later readers of `this.currencies` see the fresh values too.
      this.currencies = this.deepExtend(this.currencies, await this.fetchCurrencies());
      const networks = this.safeDict(this.currencies[code], 'networks');
      const fee = this.safeNumber(this.safeDict(networks, this.networkIdToCode(network, code)), 'fee');
      if (fee !== undefined) return fee;
    }
    throw new ArgumentsRequired(
      `${this.id} withdraw() requires a "fee" string parameter, network transaction fee must be ≥ 0. Withdrawals to OKCoin or OKX are fee-free, please set "0". Withdrawing to external digital asset address requires network transaction fee.`,
    );
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionHistory(
      'fetchDeposits',
      (request) => this.privateGetAssetDepositHistory(request),
      code,
      since,
      limit,
      params,
    );
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionHistory(
      'fetchWithdrawals',
      (request) => this.privateGetAssetWithdrawalHistory(request),
      code,
      since,
      limit,
      params,
    );
  }

  private async fetchTransactionHistory(
    operation: string,
    send: (request: Dict) => Promise<Dict>,
    code: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<Transaction[]> {
    await this.loadMarkets();
    if (this.wantsPages(operation, params)) {
      return this.fetchPaginatedCallDynamic(operation, code, since, limit, params, 100);
    }
    const currency = this.currencyOrNull(code);
    // `since` goes in one millisecond lower as `before`, and `until` becomes `after`, as for the
    // funding ledger.
    const terms = { ccy: currency?.id, before: this.justBefore(since), limit };
    const [request, query] = this.handleUntilOption('after', terms, params);
    const response = await send({ ...request, ...query });
    // The exchange's own `type` must not take the place of ours.
    const others = this.omit(query, 'type');
    return this.parseTransactions(this.dataOf(response), currency, since, limit, others);
  }

  override async fetchDeposit(id: string, code?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const request = { depId: id, ccy: currency?.id, ...params };
    return this.parseTransaction(this.firstOf(await this.privateGetAssetDepositHistory(request)), currency);
  }

  override async fetchWithdrawal(id: string, code?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const request = { wdId: id, ccy: currency?.id, ...params };
    return this.parseTransaction(
      this.firstOf(await this.privateGetAssetWithdrawalHistory(request)),
      currency,
    );
  }

  parseTransactionStatus(state: Str): Str {
    return this.translate(transactionStates, state);
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const withdrawalId = this.textOf(raw, 'wdId');
    // The presence of `wdId` decides the kind of record, and with it the type and the fee: a
    // deposit is given a cost of 0.
    const isWithdrawal = withdrawalId !== undefined;
    const code = this.safeCurrencyCode(this.textOf(raw, 'ccy'), currency);
    const chain = this.textOf(raw, 'chain');
    const address = this.textOf(raw, 'to');
    const tag =
      this.textOf(raw, 'pmtId', 'tag', 'memo') ?? this.textOf(this.safeDict(raw, 'addrEx'), 'comment');
    return this.withDatetimes({
      info: raw,
      id: withdrawalId ?? this.textOf(raw, 'depId'),
      currency: code,
      amount: this.safeNumber(raw, 'amt'),
      network: chain && this.networkOfChain(chain, code),
      addressFrom: this.textOf(raw, 'from'),
      addressTo: address,
      address,
      tagTo: tag,
      tag,
      status: this.parseTransactionStatus(this.textOf(raw, 'state')),
      type: isWithdrawal ? 'withdrawal' : 'deposit',
      txid: this.textOf(raw, 'txId'),
      timestamp: this.safeInteger(raw, 'ts'),
      fee: {
        currency: this.safeCurrencyCode(this.textOf(raw, 'feeCcy')) ?? code,
        cost: isWithdrawal ? this.safeNumber(raw, 'fee') : 0,
      },
    });
  }

  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const { accountsByType } = this.options;
    const request: Dict = {
      ccy: currency.id,
      // All that is free must not become more than there is.
      amt: this.currencyToPrecision(code, amount, undefined, TRUNCATE),
      type: '0',
      from: this.translate(accountsByType, fromAccount),
      to: this.translate(accountsByType, toAccount),
    };
    const isFromMaster = fromAccount === 'master';
    if (isFromMaster || toAccount === 'master') {
      // Between a sub-account and the main one; the parameters may name the accounts within them.
      Object.assign(request, { type: isFromMaster ? '1' : '2', from: '6', to: '6' });
      // From `master` to `sub1` gives type `1` with `subAcct` at `sub1`; from `sub1` to `master`
      // gives type `2` with the same `subAcct`.
      request.subAcct = isFromMaster ? toAccount : fromAccount;
    }
    const response = await this.privatePostAssetTransfer({ ...request, ...params });
    return this.requireTransferId(this.parseTransfer(this.firstOf(response), currency));
  }

  override async fetchTransfer(id: string, code?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetAssetTransferState({ transId: id, ...params });
    return this.parseTransfer(this.firstOf(response));
  }

  override async fetchTransfers(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // Transfers are read from the trading account's archive of bills, where `1` is the transfer in
    // `ledgerTypes`. These bills take `begin` and `end`, so `since` is not shifted.
    const terms = { type: '1', ccy: currency?.id, begin: since, limit };
    const [request, query] = this.handleUntilOption('end', terms, params);
    const response = await this.privateGetAccountBillsArchive({ ...request, ...query });
    return this.parseTransfers(this.dataOf(response), currency, since, limit, query);
  }

  parseTransferStatus(state: Str): Str {
    return state === 'success' ? 'ok' : state;
  }

  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    // Reads two shapes of record: one gives its size in `sz`, possibly with a sign, the other in
    // `amt`. The sign of `sz` is dropped, so `-5` gives 5.
    const amount = Precise.stringAbs(this.textOf(raw, 'sz')) ?? this.textOf(raw, 'amt');
    const accountOf = (key: string) =>
      this.safeString(this.options.accountsById, this.safeString(raw, key, ''));
    return this.withDatetimes({
      info: raw,
      id: this.textOf(raw, 'transId', 'billId'),
      timestamp: this.safeInteger(raw, 'ts'),
      currency: this.safeCurrencyCode(this.textOf(raw, 'ccy'), currency),
      amount: this.parseNumber(amount),
      fromAccount: accountOf('from'),
      toAccount: accountOf('to'),
      status: this.parseTransferStatus(this.textOf(raw, 'state')),
    });
  }

  override async fetchDepositWithdrawFees(codes?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const request = { ccy: codes && this.currencyIds(codes).join(','), ...params };
    const response = await this.privateGetAssetCurrencies(request);
    return this.parseDepositWithdrawFees(this.dataOf(response), this.marketCodes(codes));
  }

  /** The exchange lists each chain of a currency apart. */
  override parseDepositWithdrawFees(chains: Dict[], codes?: Strings): DepositWithdrawFees {
    // Needs two passes: the first gathers the chains of each currency, and the second sets the
    // defaults, for which the networks must be complete.
    const fees: DepositWithdrawFees = {};
    for (const raw of chains) {
      const id = this.safeString(raw, 'ccy', '');
      const code = this.safeCurrencyCode(id);
      if (!code || (codes && !codes.includes(code))) continue;
      // Created at the first chain of a currency and shared by the later ones, so a currency on
      // three chains gives one entry with three networks.
      const entry = (fees[code] ??= this.depositWithdrawFee({}));
      entry.info[id] = raw;
      const chain = this.textOf(raw, 'chain');
      if (!chain) continue;
      // When `feeOrShare` finds no fee, both fields are set to undefined below, so that no
      // percentage stands there without a fee.
      const withdraw = this.feeOrShare(this.safeNumber(raw, 'fee'), this.safeNumber(raw, 'burningFeeRate'));
      entry.networks[this.networkOfChain(chain, code)] = {
        withdraw: withdraw.fee === undefined ? { fee: undefined, percentage: undefined } : withdraw,
        deposit: { fee: undefined, percentage: undefined },
      };
    }
    for (const [code, entry] of Object.entries(fees)) {
      this.assignDefaultDepositWithdrawFees(entry, this.safeCurrency(code));
    }
    return fees;
  }
}
