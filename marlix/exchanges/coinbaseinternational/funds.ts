/*
 * Reads balances, creates deposit addresses, sends withdrawals, moves money between portfolios and
 * lists all these movements. `createDepositAddress` and `withdraw` settle the endpoint first, then
 * the portfolio, then the network id. Network ids come from the currency's networks, which are
 * fetched on first need and kept on the currency itself. The histories all read one list of the
 * exchange through `fetchTransferList` and differ in the type they ask for and in how they sift
 * and parse the records.
 */
import { BadRequest, NotSupported } from '../../base/errors.ts';
import type {
  Currency,
  DepositAddress,
  Dict,
  Int,
  Network,
  Str,
  Transaction,
  Transfer,
} from '../../base/records.ts';
import { CoinbaseinternationalOrders } from './orders.ts';
import { PAGE_SIZE } from './tables.ts';

type Networks = Currency['networks'];

/**
 * `as const` keeps the names as literals, so that the call `this[method]` below is typed as one of
 * these endpoints and not as an arbitrary member.
 */
const addressEndpoints = [
  'v1PrivatePostTransfersAddress',
  'v1PrivatePostTransfersCreateCounterpartyId',
] as const;
const withdrawalEndpoints = [
  'v1PrivatePostTransfersWithdraw',
  'v1PrivatePostTransfersWithdrawCounterparty',
] as const;

const transferStatuses = { PROCESSED: 'ok', NEW: 'pending', STARTED: 'pending', FAILED: 'failed' };
/**
 * Only FAILED differs: a failed deposit or withdrawal reads as `canceled`, a failed transfer
 * between portfolios as `failed`. The override has to follow the spread to take effect.
 */
const transactionStatuses = { ...transferStatuses, FAILED: 'canceled' };
/**
 * Also serves as a filter: `fetchDepositsWithdrawals` drops records whose type is not a key here,
 * so a new entry would let another kind of transfer into that list.
 */
const transactionTypes = { DEPOSIT: 'deposit', WITHDRAW: 'withdrawal' };

/** The balance, and money that comes, goes or changes portfolios. */
export class CoinbaseinternationalFunds extends CoinbaseinternationalOrders {
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const request = await this.inPortfolio('fetchBalance', params);
    return this.parseBalance(await this.v1PrivateGetPortfoliosPortfolioBalances(request));
  }

  /**
   * Only the total and the held part are set. The free amount is what remains: a quantity of 10
   * with a hold of 3 leaves 7. The amounts stay strings, so no digits are lost to floating point.
   */
  override parseBalance(response: Dict[]) {
    const balance = { info: response };
    for (const raw of this.recordsOf(response)) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'asset_name')), {
        total: this.safeString(raw, 'quantity'),
        used: this.safeString(raw, 'hold'),
      });
    }
    return this.safeBalance(balance);
  }

  /** Gives a currency its networks, unless it has them; tells whether they were asked for. */
  async loadCurrencyNetworks(code: string, params: Dict = {}): Promise<boolean> {
    const currency = this.currency(code);
    // Networks that are already there are kept, so each currency costs one request. An empty list
    // does not count as loaded and is asked for again next time.
    if (!this.isEmpty(currency.networks)) return false;
    // Written onto the currency object itself, because `handleNetworkIdAndParams` reads the
    // currency again after this call and expects to find the networks there.
    currency.networks = this.parseNetworks(await this.v1PublicGetAssetsAssetNetworks({ asset: currency.id }));
    return true;
  }

  /**
   * The keys are the unified network codes, which is what `listedNetwork` compares a caller's wish
   * with.
   */
  parseNetworks(response: Dict[], params: Dict = {}): Networks {
    return this.indexBy(
      this.parseEach(response, (raw) => this.parseNetwork(raw), params),
      'network',
    );
  }

  parseNetwork(raw: Dict): Network {
    // The first name present decides the network code, with the exchange's id as last resort. The
    // currency goes along as context for the translation.
    const name = this.safeStringN(raw, ['network_name', 'display_name', 'network_arn_id']);
    return this.safeNetwork({
      id: raw.network_arn_id,
      name: raw.display_name,
      network: this.networkIdToCode(name, this.safeCurrencyCode(this.safeString(raw, 'asset_name'))),
      limits: { withdraw: { min: raw.min_withdrawal_amt, max: raw.max_withdrawal_amt } },
      info: raw,
    });
  }

  /**
   * Falls back to the first network listed when none is marked as default. A currency without
   * networks gives undefined, which the caller turns into an error.
   */
  findDefaultNetwork(networks: Networks): Network | undefined {
    const all = Object.values(networks);
    return all.find(({ info }) => this.safeBool(info, 'is_default')) ?? all[0];
  }

  /** The exchange's id of the parameter `network`, else the setting `network_arn_id`, else the default network. */
  async handleNetworkIdAndParams(
    code: string,
    methodName: string,
    params: Dict,
  ): Promise<[id: string, params: Dict]> {
    const [givenId, rest] = this.handleOptionAndParams(params, methodName, 'network_arn_id');
    const [wanted, query] = this.handleNetworkCodeAndParams(rest);
    // An id without a network name is taken as it stands, with no request and no check against the
    // currency's networks. If both are given, the name decides and the id is compared further
    // down.
    if (givenId && !wanted) return [givenId, query];
    await this.loadCurrencyNetworks(code);
    const currency = this.currency(code);
    // A network that was asked for but is not listed throws inside `listedNetwork`. The check
    // below therefore catches a currency without any networks, or a chosen network that has no id.
    const id = (
      wanted ? this.listedNetwork(methodName, currency, wanted) : this.findDefaultNetwork(currency.networks)
    )?.id;
    if (id === undefined) {
      throw new BadRequest(
        `${this.id} createDepositAddress network not found for currency ${code} please specify networkId in params`,
      );
    }
    // Compares the id from the call's own parameters, not one from the settings. A call that names
    // one network and the id of another is refused, since money could otherwise go to the wrong
    // chain; a differing id from the settings simply gives way to the name.
    if (params.network_arn_id && params.network_arn_id !== id) {
      throw new BadRequest(
        `${this.id} ${methodName}() got a network_arn_id that is not that of the network ${wanted}`,
      );
    }
    return [id, query];
  }

  private listedNetwork(methodName: string, { code, networks }: Currency, wanted: string): Network {
    const listed = Object.keys(networks);
    // The exact key is tried first, so that a merely equivalent name earlier in the list cannot
    // take its place.
    const key = listed.includes(wanted)
      ? wanted
      : listed.find((own) => this.isSameNetwork(own, wanted, code));
    // The key was taken from `networks` itself, which justifies the `!`.
    if (key !== undefined) return networks[key]!;
    throw new NotSupported(
      `${this.id} ${methodName}() cannot choose the network ${wanted} for ${code}, use one of ${listed.join(', ')}`,
    );
  }

  /** With the setting `method` "v1PrivatePostTransfersCreateCounterpartyId" the address is a counterparty id. */
  override async createDepositAddress(code: string, params: Dict = {}): Promise<DepositAddress> {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [method, afterMethod] = this.handleMethodAndParams(
      params,
      'createDepositAddress',
      addressEndpoints,
    );
    const [portfolio, rest] = await this.handlePortfolioAndParams('createDepositAddress', afterMethod);
    const isOnChain = method === 'v1PrivatePostTransfersAddress';
    // Only an on-chain address needs a network id. The counterparty way skips the lookup and hands
    // the parameters to `withoutNetwork`.
    const [networkId, query] = isOnChain
      ? await this.handleNetworkIdAndParams(code, 'createDepositAddress', rest)
      : [undefined, this.withoutNetwork('createDepositAddress', currency, rest)];
    // A counterparty id is requested for a portfolio alone, so asset and network stay undefined
    // there. The caller's remaining parameters are spread afterwards and can override these
    // fields.
    const request = { portfolio, asset: isOnChain ? currency.id : undefined, network_arn_id: networkId };
    const response = await this[method]({ ...request, ...query });
    return {
      info: response,
      currency: currency.code,
      network: undefined,
      address: this.checkAddress(this.safeString2(response, 'address', 'counterparty_id')),
      tag: this.safeText(response, 'destination_tag'),
    };
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ): Promise<Transaction> {
    // `network` comes back apart from the other parameters and is added again below, where
    // `handleNetworkIdAndParams` translates it into the exchange's id. If the caller named none,
    // the configured id or the currency's default network is used.
    const { currency, network, query } = await this.prepareWithdrawal(code, address, tag, params, {
      network: true,
    });
    const [method, afterMethod] = this.handleMethodAndParams(query, 'withdraw', withdrawalEndpoints);
    const [portfolio, afterPortfolio] = await this.handlePortfolioAndParams('withdraw', afterMethod);
    const [networkId, rest] = await this.handleNetworkIdAndParams(code, 'withdraw', {
      ...afterPortfolio,
      network,
    });
    // Each call takes a new nonce. Since `rest` comes last, a caller can replace it or any other
    // field.
    const response = await this[method]({
      portfolio,
      type: 'send',
      asset: currency.id,
      address,
      amount,
      currency: currency.id,
      network_arn_id: networkId,
      nonce: this.nextNonce(),
      ...rest,
    });
    const withdrawal = this.parseTransaction(this.recordOf(response), currency);
    // The answer may lack a `transfer_uuid`, in which case `idem` serves as the id. The type is
    // set by hand below, because the parsed one depends on fields that this answer need not have.
    const id = withdrawal.id ?? this.safeText(response, 'idem');
    return this.requireWithdrawalId({ ...withdrawal, id, type: 'withdrawal' });
  }

  override async fetchDeposits(
    code?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Transaction[]> {
    // The type follows the spread, so a caller's own `type` cannot turn this into another list.
    const deposits = await this.fetchDepositsWithdrawals(code, since, limit, { ...params, type: 'DEPOSIT' });
    // Set again because a record without a `transfer_type` passes the filter of
    // `fetchDepositsWithdrawals`, and its parsed type may then be something else.
    return deposits.map((deposit) => ({ ...deposit, type: 'deposit' }));
  }

  override async fetchWithdrawals(
    code?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Transaction[]> {
    const withdrawals = await this.fetchDepositsWithdrawals(code, since, limit, {
      ...params,
      type: 'WITHDRAW',
    });
    return withdrawals.map((withdrawal) => ({ ...withdrawal, type: 'withdrawal' }));
  }

  override async fetchDepositsWithdrawals(
    code?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Transaction[]> {
    // Pages hold transfers of all kinds and currencies: one without those that are wanted is not the last.
    if ('marlixPageKey' in params) return this.fetchTransactionPage(since, limit, params);
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // Paging gets no limit, because it would count raw records: if 6 of the first 10 were internal
    // transfers, a limit of 10 would yield 4. The limit is applied after the filter instead.
    // Without paging it does go to the exchange, so fewer records than asked for may remain.
    const all: Transaction[] = this.wantsPages('fetchDepositsWithdrawals', params)
      ? await this.fetchByOffset('fetchDepositsWithdrawals', undefined, since, undefined, params)
      : await this.fetchTransactionPage(since, limit, params);
    // Records without a type are kept; internal transfers and other kinds are dropped.
    // `Object.hasOwn` ignores inherited names such as `toString`, which `in` would accept.
    const moved = all.filter(
      ({ info }) => !info.transfer_type || Object.hasOwn(transactionTypes, info.transfer_type),
    );
    return this.filterByCurrencySinceLimit(moved, currency?.code, since, this.limitOfCaller(params, limit));
  }

  /**
   * Returns one page unsifted. While paging, the engine comes back through
   * `fetchDepositsWithdrawals` with a page key, which becomes `result_offset` here: page 2 with
   * 100 records each starts at 100.
   */
  private async fetchTransactionPage(since: Int, limit: Int, params: Dict): Promise<Transaction[]> {
    const [offset, afterOffset] = this.offsetAndParams('fetchDepositsWithdrawals', params);
    const [until, query] = this.handleOptionAndParams(afterOffset, 'fetchDepositsWithdrawals', 'until');
    const results = await this.fetchTransferList('fetchDepositsWithdrawals', since, {
      result_offset: offset,
      result_limit: limit,
      time_to: this.iso8601(until),
      ...query,
    });
    return this.parseTransactions(results);
  }

  /** One list holds deposits, withdrawals, transfers and funding payments, of the setting `portfolios` or of all. */
  protected async fetchTransferList(methodName: string, since: Int, request: Dict): Promise<Dict[]> {
    const [portfolios, fields] = this.handleOptionAndParams(request, methodName, 'portfolios');
    // `until` is set apart because the exchange knows it as `time_to`. `fetchTransactionPage` has
    // already translated it, while `fetchTransfers` passes it on untouched. In the history case
    // `ofRange` is spread last, so a `time_to` that is already there wins over the one made here.
    const { until, ...ofRange } = fields;
    const isOfHistory = this.isPartOfHistory(request);
    const response = await this.v1PrivateGetTransfers({
      time_from: this.iso8601(since),
      portfolios,
      ...(isOfHistory ? { time_to: this.iso8601(until), ...ofRange } : fields),
    });
    return this.safeRecords(response, 'results');
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString(raw, 'asset'), currency);
    // The time is that of the last update, so a record's timestamp can move while its status
    // changes. `parseTransfer` uses the time of creation instead.
    const { timestamp, datetime } = this.timesOf(raw, 'updated_at');
    // Finds either end of the movement by trying an address, a Coinbase account, a portfolio and a
    // counterparty id in turn. One helper for both ends keeps that order the same for sender and
    // receiver.
    const partyAt = (end: 'from' | 'to') =>
      this.safeString2(raw, `${end}_address`, `${end}_cb_account`) ??
      this.safeStringN(raw[`${end}_portfolio`], ['id', 'uuid', 'name']) ??
      this.safeString(raw, `${end}_counterparty_id`);
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'transfer_uuid'),
      txid: this.safeString2(raw, 'txn_hash', 'transaction_uuid'),
      timestamp,
      datetime,
      updated: timestamp,
      type: this.translate(transactionTypes, this.safeString2(raw, 'transfer_type', 'resource')),
      currency: code,
      network: this.networkIdToCode(this.safeString(raw, 'network_name'), code),
      addressFrom: partyAt('from'),
      addressTo: partyAt('to'),
      amount: this.safeNumber(raw, 'amount'),
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      fee: { cost: undefined, currency: undefined },
    });
  }

  /** The accounts are portfolio ids. `amount` is in the currency `code`. General retry settings never repeat it. */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ): Promise<Transfer> {
    await this.loadMarkets();
    const currency = this.currency(code);
    const request = { asset: currency.id, amount, from: fromAccount, to: toAccount, ...params };
    const response = await this.v1PrivatePostPortfoliosTransfer(request);
    const isDone = this.safeBool(response, 'success');
    // Without a yes or a no, "failed" would invite a second transfer.
    this.requireProof('transfer', isDone !== undefined);
    // Only `success` is read from the answer, so amount and accounts repeat the arguments, and
    // there is no id to look the transfer up by.
    return this.withDatetimes({
      info: response,
      id: undefined,
      timestamp: undefined,
      currency: currency.code,
      amount,
      fromAccount,
      toAccount,
      status: isDone ? 'ok' : 'failed',
    });
  }

  override async fetchTransfers(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // Here the caller's parameters come last, so they can replace the type and the page size,
    // unlike in `fetchDeposits`, where the type is fixed.
    const request = { type: 'INTERNAL', result_limit: limit ?? PAGE_SIZE, ...params };
    return this.parseTransfers(
      await this.fetchTransferList('fetchTransfers', since, request),
      currency,
      this.startOfCaller(params, since),
      limit,
    );
  }

  parseTransferStatus(status: Str): Str {
    return this.translate(transferStatuses, status);
  }

  /**
   * Both accounts are given as portfolio ids, the same form that `transfer` accepts, so a listed
   * transfer can be sent back by swapping them.
   */
  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'transfer_uuid'),
      timestamp: this.parse8601(raw.created_at),
      currency: this.safeCurrencyCode(this.safeString(raw, 'asset')),
      amount: this.safeNumber(raw, 'amount'),
      fromAccount: this.safeString(raw.from_portfolio, 'id'),
      toAccount: this.safeString(raw.to_portfolio, 'id'),
      status: this.parseTransferStatus(this.safeString(raw, 'status')),
    });
  }
}
