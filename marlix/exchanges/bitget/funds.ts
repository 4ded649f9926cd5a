/*
 * Reads deposits, withdrawals, transfers and bills, and sends withdrawals and transfers between
 * accounts. A request method turns codes and account names into the exchange's ids, spreads what
 * is left of the caller's `params` last, so that these win over the built fields, and hands the
 * answer to a parse method that makes the unified record. Deposits, withdrawals and bills can also
 * be read page by page, where the id of the oldest record of one page bounds the next. Sending
 * methods check the id of the parsed result before they return it.
 */
import { ArgumentsRequired, BadRequest } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Currency,
  DepositAddress,
  Dict,
  Int,
  LedgerEntry,
  Str,
  Strings,
  Transaction,
  Transfer,
} from '../../base/records.ts';
import { BitgetBalance } from './balance.ts';

/**
 * The largest pages that `fetchLedger` asks for; a greater limit is cut down to these.
 */
const MOST_SPOT_BILLS = 500;
const MOST_CONTRACT_BILLS = 100;

/**
 * The keys are the names of the public methods, which also serve as the operation name for paging;
 * the values are looked up on `this`.
 */
const transactionMethods = {
  fetchDeposits: 'privateSpotGetV2SpotWalletDepositRecords',
  fetchWithdrawals: 'privateSpotGetV2SpotWalletWithdrawalRecords',
} as const;

/**
 * `parseTransactionStatus` passes the status on without changing its case, so the keys must be
 * spelled as the exchange sends them, capital of `Pending` included.
 */
const transactionStatuses = {
  success: 'ok',
  Pending: 'pending',
  pending_review: 'pending',
  pending_review_fail: 'failed',
  fail: 'failed',
  reject: 'failed',
};

/**
 * Grouped by unified type for easy reading and inverted below. A name belongs in one group only,
 * since the inversion would keep just the last group that lists it.
 */
const businessTypes = {
  transfer: `
    trans_to_cross trans_from_cross trans_to_exchange trans_from_exchange trans_to_isolated trans_from_isolated
    trans_to_contract trans_from_contract trans_to_otc trans_from_otc transfer_in transfer_out`,
  trade: `
    open_long close_long open_short close_short force_close_long force_close_short burst_long_loss_query
    burst_short_loss_query force_buy force_sell burst_buy burst_sell buy sell`,
  settlement: 'delivery_long delivery_short',
  fee: 'contract_settle_fee',
  transaction: 'append_margin adjust_down_lever_append_margin reduce_margin auto_append_margin',
  cashback: 'cash_gift_issue cash_gift_recycle',
  rebate: 'bonus_issue bonus_recycle bonus_expired',
  deposit: 'deposit',
  withdrawal: 'withdraw',
};
/**
 * Turns the groups into a lookup from name to type: 'delivery_long delivery_short' gives two
 * entries, both "settlement". Line breaks and indents between names do not matter, but a group
 * without a name would make `match` return null and fail while the module loads.
 */
const ledgerTypes = Object.fromEntries(
  Object.entries(businessTypes).flatMap(([type, names]) => names.match(/\w+/g)!.map((name) => [name, type])),
);

/** Money that comes, goes or changes wallets. Only transfers have an endpoint of the unified account. */
export class BitgetFunds extends BitgetBalance {
  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionHistory('fetchDeposits', code, since, limit, params);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionHistory('fetchWithdrawals', code, since, limit, params);
  }

  /**
   * The shared body of deposits and withdrawals, which differ only in their endpoint.
   */
  private async fetchTransactionHistory(
    operation: keyof typeof transactionMethods,
    code: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<Transaction[]> {
    await this.loadMarkets();
    // This comes before the request terms are worked out, so the pager gets the caller's `since`
    // and `params` as they were given.
    if (this.wantsPages(operation, params)) {
      return this.fetchPaginatedCallCursor(
        operation,
        code,
        since,
        limit,
        params,
        'oldestId',
        'idLessThan',
        undefined,
        100,
      );
    }
    const currency = this.currencyOrNull(code);
    // Serves twice: as the start that is asked for and as the bound by which the parsed records
    // are filtered.
    const startTime = this.startOf(since, params);
    // The end is the present moment unless the next step puts the caller's own end in its place.
    const terms = { startTime, endTime: this.milliseconds(), coin: currency?.id, limit };
    const [request, query] = this.handleUntilOption('endTime', terms, params);
    const response = await this[transactionMethods[operation]]({ ...request, ...query });
    // The pager above looks for its cursor under `oldestId`, which is set here from the order ids.
    // It has to happen before parsing, because the raw record travels on as `info`.
    const records = this.markOldest(this.listOf(response), 'orderId');
    return this.parseTransactions(records, currency, startTime, limit);
  }

  /** Requires the parameter `network`. */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const terms = await this.prepareWithdrawal(code, address, tag, params, { tag: true, network: true });
    const { currency, memo, network, networkId, query } = terms;
    // Stops before anything is sent, so a withdrawal never leaves on a network that the caller did
    // not choose.
    if (network === undefined)
      throw new ArgumentsRequired(`${this.id} withdraw() requires a "network" parameter`);
    // The precision of an amount can depend on the network, so the code is brought to upper case
    // for that lookup; `asked` below keeps the network as `prepareWithdrawal` gave it.
    const listedNetwork = this.knownNetworkCode(network, currency.code)?.toUpperCase();
    const response = await this.privateSpotPostV2SpotWalletWithdrawal({
      coin: currency.id,
      address,
      chain: networkId,
      size: this.currencyToPrecision(currency.code, amount, listedNetwork),
      transferType: 'on_chain',
      tag: memo,
      ...query,
    });
    // The type is set after the spread because it must win over the one that `parseTransaction`
    // reads from the answer.
    const withdrawal = { ...this.parseTransaction(this.firstOf(response), currency), type: 'withdrawal' };
    // These stand in for what the answer leaves open, such as the amount and the address.
    const asked = { currency: currency.code, amount, tag: memo, address, addressTo: address, network };
    // The id is checked on the parsed answer, before the values of the request are filled in.
    return this.fillFromRequest('withdraw', this.requireWithdrawalId(withdrawal), asked);
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  /**
   * Serves the history lists and also the answer to `withdraw`, which may hold far fewer fields; a
   * currency that is passed in helps where the record names no coin.
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString(raw, 'coin'), currency);
    // The sign is dropped so that the fee can be subtracted below: a `size` of 10 with a `fee` of
    // -0.5 gives an amount of 9.5 and a cost of 0.5. Without a fee nothing is subtracted and the
    // unified fee stays undefined.
    const fee = Precise.stringAbs(this.safeString(raw, 'fee'));
    // The receiving address fills both `address` and `addressTo`, and the tag likewise fills both
    // of its fields.
    const address = this.safeString(raw, 'toAddress');
    const tag = this.safeString(raw, 'tag');
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'orderId'),
      txid: this.safeString(raw, 'tradeId'),
      timestamp: this.safeInteger(raw, 'cTime'),
      updated: this.safeInteger(raw, 'uTime'),
      currency: code,
      network: this.networkIdToCode(this.safeString(raw, 'chain'), code),
      addressFrom: this.safeString(raw, 'fromAddress'),
      address,
      addressTo: address,
      tag,
      tagTo: tag,
      type: this.translate({ withdraw: 'withdrawal' }, this.safeString(raw, 'type')),
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      amount: this.parseNumber(Precise.stringSub(this.safeString(raw, 'size'), fee ?? '0')),
      fee: fee === undefined ? undefined : { currency: code, cost: this.parseNumber(fee) },
    });
  }

  override async fetchDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [network, query] = this.handleNetworkCodeAndParams(params);
    const request = { coin: currency.id, chain: this.networkCodeToId(network, currency.code) };
    const response = await this.privateSpotGetV2SpotWalletDepositAddress({ ...request, ...query });
    const raw = this.firstOf(response);
    const address = this.parseDepositAddress(raw, currency);
    // The answer may add a name to the chain that was asked for: "BTC-Bitcoin" for "BTC".
    const isNamed = this.safeString(raw, 'chain', '').startsWith(`${request.chain}-`);
    // A longer name may also be the id of a network of its own. In that case the answer is for
    // another chain and must not pass as the one asked for.
    const isOther = this.toArray(currency.networks).some(({ id }) => id === raw.chain);
    // With "BTC" asked and "BTC-Bitcoin" answered, the network is that of "BTC", provided that no
    // listed network has the id "BTC-Bitcoin".
    if (isNamed && !isOther)
      return { ...address, network: this.networkIdToCode(request.chain, currency.code) };
    // Any other answer is compared with the network that the caller asked for.
    return this.checkDepositNetwork(address, network);
  }

  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    const code = this.safeCurrencyCode(this.safeString(raw, 'coin'), currency);
    return {
      info: raw,
      currency: code,
      network: this.networkIdToCode(this.safeString(raw, 'chain'), code),
      address: this.checkAddress(this.safeString(raw, 'address')),
      tag: this.safeText(raw, 'tag'),
    };
  }

  override async fetchDepositWithdrawFees(codes?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.publicSpotGetV2SpotPublicCoins(params);
    // `coin` names the field by which the records are matched with the wanted codes.
    return this.parseDepositWithdrawFees(this.listOf(response), codes, 'coin');
  }

  override parseDepositWithdrawFee(raw: Dict, currency?: Currency) {
    // A coin has a record for each chain; its two fees go together into `feeOrShare`, which
    // decides on the fee fields of that network.
    const chains = this.safeRecords(raw, 'chains').map((chain) => ({
      network: this.networkIdToCode(this.safeString(chain, 'chain'), currency?.code),
      ...this.feeOrShare(this.safeNumber(chain, 'withdrawFee'), this.safeNumber(chain, 'extraWithdrawFee')),
    }));
    return this.feesOfChains(raw, chains);
  }

  /**
   * The accounts are those of the option `accountsByType`, and with `uta` also "uta"; isolated margin needs the
   * parameter `symbol`.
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
    // `symbol` is taken out because `query` is spread last and would otherwise put the unified
    // symbol back over the market id.
    const [isUta, { symbol, ...query }] = this.handleOptionAndParams(params, 'transfer', 'uta', false);
    // Spreading `false` adds nothing, so the name "uta" is known only when the unified account is
    // in use.
    const accountsByType = { ...this.options.accountsByType, ...(isUta && { uta: 'uta' }) };
    const request = {
      fromType: this.safeString(accountsByType, fromAccount),
      toType: this.safeString(accountsByType, toAccount),
      amount,
      coin: currency.id,
      symbol: this.marketOrNull(symbol)?.id,
      ...query,
    };
    // Checked on the finished request, so a `fromType` or `toType` given in `params` counts as
    // well, even where the account name is unknown.
    if (request.fromType === undefined || request.toType === undefined) {
      const known = Object.keys(accountsByType).join(', ');
      throw new BadRequest(`${this.id} transfer() requires both accounts to be one of ${known}`);
    }
    const response = isUta
      ? await this.privateUtaPostV3AccountTransfer(request)
      : await this.privateSpotPostV2SpotWalletTransfer(request);
    // `parseTransfer` reads its time from `ts`, so the time of the whole answer is put there.
    const raw = { ...this.firstOf(response), ts: response.requestTime };
    return this.requireTransferId(this.parseTransfer(raw, currency));
  }

  /** Those that left one account: `fromAccount`, else `type`. */
  override async fetchTransfers(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    this.checkRequiredArgument('fetchTransfers', code, 'code');
    await this.loadMarkets();
    const currency = this.currency(code);
    // Without `fromAccount` the market type takes its place: type "spot" lists the transfers that
    // left the account stored under `spot`.
    const [type, { fromAccount = type, ...rest }] = this.handleMarketTypeAndParams(
      'fetchTransfers',
      undefined,
      params,
    );
    // Unlike in `transfer`, an unknown name raises no error here; `fromType` is then undefined.
    const fromType = this.safeString(this.options.accountsByType, fromAccount);
    const terms = { coin: currency.id, fromType, startTime: since, limit };
    const [request, query] = this.handleUntilOption('endTime', terms, rest);
    const response = await this.privateSpotGetV2SpotAccountTransferRecords({ ...request, ...query });
    return this.parseTransfers(this.listOf(response), currency, since, limit);
  }

  /**
   * Expects lower case, which `parseTransfer` provides.
   */
  parseTransferStatus(status: Str): Str {
    return this.translate({ successful: 'ok', processing: 'pending' }, status);
  }

  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'transferId'),
      timestamp: this.safeInteger(raw, 'ts'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'coin'), currency),
      amount: this.safeNumber(raw, 'size'),
      fromAccount: this.translate(this.options.accountsById, this.safeString(raw, 'fromType')),
      toAccount: this.translate(this.options.accountsById, this.safeString(raw, 'toType')),
      status: this.parseTransferStatus(this.safeStringLower(raw, 'status')),
    });
  }

  /** The bills of the spot wallet, or of the contracts that `type` or `symbol` names. */
  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Taken out so that the unified symbol does not end up in the request; contracts get the
    // market id instead.
    const { symbol, ...others } = params;
    const market = this.marketOrNull(symbol);
    const { type, productType, query: rest } = this.typedRouteOf('fetchLedger', market, others);
    // The full `params` go to the pager, `symbol` included, since the choice of market depends on
    // it.
    if (this.wantsPages('fetchLedger', params)) {
      // The answer for contracts brings its own cursor, while that for spot is marked with
      // `oldestId` at the end of this method.
      const received = type === 'spot' ? 'oldestId' : 'endId';
      return this.fetchPaginatedCallCursor('fetchLedger', code, since, limit, params, received, 'idLessThan');
    }
    const currency = this.currencyOrNull(code);
    const isSpot = type === 'spot';
    // A limit of 800 becomes 500 for spot and 100 for contracts; an undefined limit stays
    // undefined. The parser below still gets the caller's own limit.
    const page = limit && Math.min(limit, isSpot ? MOST_SPOT_BILLS : MOST_CONTRACT_BILLS);
    const terms = { coin: currency?.id, startTime: since, limit: page };
    const [request, query] = this.handleUntilOption('endTime', terms, rest);
    const response = isSpot
      ? await this.privateSpotGetV2SpotAccountBills({ ...request, ...query })
      : await this.privateMixGetV2MixAccountBill({ ...request, symbol: market?.id, productType, ...query });
    const bills = this.listOf(response, 'bills');
    return this.parseLedger(isSpot ? this.markOldest(bills, 'billId') : bills, currency, since, limit);
  }

  parseLedgerType(businessType: Str): Str {
    return this.translate(ledgerTypes, businessType);
  }

  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    const own = this.safeCurrency(this.safeString(raw, 'coin'), currency);
    // The signed change comes under either name. Its sign gives the direction and is then dropped:
    // "-5" becomes "out" with amount 5, and "5" becomes "in". Without a change the direction is
    // undefined too.
    const change = this.safeString2(raw, 'size', 'amount');
    // A `fees` value is taken as it stands, while a `fee` changes its sign, so -0.1 is reported as
    // a cost of 0.1.
    return this.safeLedgerEntry(
      {
        info: raw,
        id: this.safeString(raw, 'billId'),
        timestamp: this.safeInteger(raw, 'cTime'),
        direction: change && (change.startsWith('-') ? 'out' : 'in'),
        type: this.parseLedgerType(this.safeString(raw, 'businessType')),
        amount: Precise.stringAbs(change),
        after: this.safeString(raw, 'balance'),
        // That of contracts is below zero when it was paid.
        fee: {
          currency: own.code,
          cost: this.safeText(raw, 'fees') ?? Precise.stringNeg(this.safeText(raw, 'fee')),
        },
      },
      own,
    );
  }
}
