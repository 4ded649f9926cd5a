/*
 * Handles deposit addresses, transfers between accounts, withdrawals, the history of payments and
 * the fees of each chain. Both address methods share one preparation step and one parser. The
 * three history methods go through `fetchActivity`, which makes one request for all payments and
 * picks the wanted lists out of the answer. `parseTransaction` reads the items of that history as
 * well as the answer to a new withdrawal, so a change to it affects both.
 */
import { ArgumentsRequired, BadSymbol, ExchangeError, InvalidAddress } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Currency,
  DepositAddress,
  DepositWithdrawFee,
  DepositWithdrawFees,
  Dict,
  Int,
  Network,
  Str,
  Strings,
  Transaction,
  Transfer,
} from '../../base/records.ts';
import { PoloniexOrderQueries } from './orderQueries.ts';

/**
 * Statuses of two words are listed both with a space and with an underscore. COMPLETE ERROR starts
 * like COMPLETE but means the opposite, so a status has to be matched whole.
 */
const transactionStatuses = {
  COMPLETE: 'ok',
  COMPLETED: 'ok',
  'AWAITING APPROVAL': 'pending',
  AWAITING_APPROVAL: 'pending',
  PENDING: 'pending',
  PROCESSING: 'pending',
  'COMPLETE ERROR': 'failed',
  COMPLETE_ERROR: 'failed',
};

/** The answer to a withdrawal has the first, the history the second. */
const withdrawalIds = ['withdrawalRequestsId', 'withdrawalNumber'];

/** How far the history reaches back without `since`: ten times 360 days. */
const HISTORY_SECONDS = 10 * 31104000;

/** Money that comes, goes or changes accounts. */
export class PoloniexFunds extends PoloniexOrderQueries {
  override async createDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const [request, query, currency, network] = this.prepareRequestForDepositAddress(code, params);
    // `query` is spread over `request`, so a caller's own `currency` parameter would replace the
    // network's id.
    const response = await this.privatePostWalletsAddress({ ...request, ...query });
    return this.parseDepositAddressSpecial(response, currency, network);
  }

  override async fetchDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const [request, query, currency, network] = this.prepareRequestForDepositAddress(code, params);
    const response = await this.privateGetWalletsAddresses({ ...request, ...query });
    // An empty answer means that no address exists yet. Without this check the parser would look
    // for an address in nothing, and the user would miss the hint to create one first.
    if (this.isEmpty(response)) {
      throw new ExchangeError(
        `${this.id} fetchDepositAddress() returned an empty response, you might need to try "createDepositAddress" at first and then use "fetchDepositAddress"`,
      );
    }
    return this.parseDepositAddressSpecial(response, currency, network);
  }

  /**
   * Checks the code and the network before any address is asked for, and returns the request, the
   * remaining parameters and the currency and network for the parser. The markets must be loaded
   * first, because the code is looked up in `this.currencies`.
   */
  prepareRequestForDepositAddress(
    code: string,
    params: Dict = {},
  ): [request: Dict, params: Dict, Currency, Network] {
    this.checkRequiredArgument('fetchDepositAddress', code, 'code');
    if (!Object.hasOwn(this.currencies, code)) {
      throw new BadSymbol(
        `${this.id} fetchDepositAddress(): can not recognize ${code} currency, you might try using unified currency-code and add provide specific "network" parameter, like: fetchDepositAddress("USDT", { "network": "TRC20" })`,
      );
    }
    const currency = this.currency(code);
    const [wanted, query] = this.handleNetworkCodeAndParams(params);
    if (wanted === undefined) {
      throw new ArgumentsRequired(`${this.id} fetchDepositAddress requires a network parameter for ${code}.`);
    }
    // The networks of a currency are keyed by unified network code, so the caller's value is
    // translated before the lookup.
    const network = this.safeDict(currency.networks, this.networkIdToCode(wanted, code)) as
      | Network
      | undefined;
    // The request names only the network, so the answer would be an address for that network's own coin.
    if (network === undefined) {
      throw new InvalidAddress(`${this.id} fetchDepositAddress() knows no network ${wanted} for ${code}`);
    }
    // The field called `currency` carries the id of the network, not that of the currency.
    return [{ currency: network.id }, query, currency, network];
  }

  parseDepositAddressSpecial(response: Dict, currency: Currency, network?: Network): DepositAddress {
    // An answer holds the address either under `address` or under the id of the network that was
    // asked for, so both are tried in that order.
    const own = this.checkAddress(
      this.safeText(response, 'address') ?? this.safeText(response, network?.id ?? ''),
    );
    // Where all users deposit to one address, what the exchange gives each of them is the tag.
    const shared = this.safeText(network?.info, 'depositAddress');
    // If the network has the shared address A and the exchange answers 123, the result is address
    // A with tag 123. Without a shared address, 123 itself is the address and the tag is
    // undefined.
    return {
      info: response,
      currency: currency.code,
      network: undefined,
      address: shared ?? own,
      tag: shared && own,
    };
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
    // Account names are translated from the unified ones to the exchange's own, and the amount is
    // brought to the currency's precision. `params` comes last and can replace any of these
    // fields.
    const response = await this.privatePostAccountsTransfer({
      amount: this.currencyToPrecision(currency.code, amount),
      currency: currency.id,
      fromAccount: this.translate(this.options.accountsByType, fromAccount),
      toAccount: this.translate(this.options.accountsByType, toAccount),
      ...params,
    });
    return this.requireTransferId(this.parseTransfer(response, currency));
  }

  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    return { info: raw, id: this.safeText(raw, 'transferId'), currency: currency?.code };
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const { currency, memo, networkId, query } = await this.prepareWithdrawal(code, address, tag, params, {
      tag: true,
      network: true,
    });
    // Checked before the request is sent, so a withdrawal without a network fails here and no
    // money moves.
    if (networkId === undefined) {
      throw new ArgumentsRequired(`${this.id} withdraw requires a network parameter for ${code}.`);
    }
    // The memo goes out under two names, `addressTag` and `paymentId`; both are undefined when
    // there is no tag.
    const response = await this.privatePostV2WalletsWithdraw({
      coin: currency.id,
      amount: this.currencyToPrecision(currency.code, amount),
      address,
      network: networkId,
      addressTag: memo,
      paymentId: memo,
      ...query,
    });
    // The `withdrawalRequestsId` in the answer both marks the record as a withdrawal and becomes
    // its id, which is then required to be present.
    return this.requireWithdrawalId(this.parseTransaction(this.recordOf(response), currency));
  }

  /** The exchange's answer, with the lists `deposits` and `withdrawals` of all currencies. */
  async fetchTransactionsHelper(code?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    const end = this.seconds();
    // The endpoint counts in seconds while `since` is in milliseconds: 1700000000000 becomes
    // 1700000000.
    const start = since === undefined ? end - HISTORY_SECONDS : this.parseToInt(since / 1000);
    // `end` is the present unless the caller gives `until`, which the factor 0.001 turns from
    // milliseconds into seconds.
    const [request, query] = this.handleUntilOption('end', { start, end }, params, 0.001);
    return this.privateGetWalletsActivity({ ...request, ...query });
  }

  private async fetchActivity(lists: string[], code: Str, since: Int, limit: Int, params: Dict) {
    const response = await this.fetchTransactionsHelper(code, since, limit, params);
    // The lists are joined before parsing, so currency, `since` and `limit` apply to deposits and
    // withdrawals together and not to each list alone.
    const records = lists.flatMap((list) => this.safeRecords(response, list));
    return this.parseTransactions(records, this.currencyOrNull(code), since, limit);
  }

  override async fetchDepositsWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchActivity(['deposits', 'withdrawals'], code, since, limit, params);
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchActivity(['deposits'], code, since, limit, params);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchActivity(['withdrawals'], code, since, limit, params);
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  override parseTransaction(item: Dict, currency?: Currency): Transaction {
    // Some items wrap the actual record in `response`; they are known by their
    // `withdrawNetworkEntry` key. From here on only the inner record is read, and it is also what
    // ends up in `info`.
    const raw = Object.hasOwn(item, 'withdrawNetworkEntry') ? this.recordOf(item.response) : item;
    // Nothing in the record states its type, so the presence of either withdrawal id decides;
    // everything else counts as a deposit.
    const isWithdrawal = withdrawalIds.some((key) => Object.hasOwn(raw, key));
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency'), currency);
    const amount = this.safeString(raw, 'amount');
    const fee = this.safeString(raw, 'fee');
    // A withdrawal with amount 10 and fee 1 is reported as 9, and a missing fee counts as 0. The
    // amount of a deposit is left as it is. When no status can be read, the transaction counts as
    // pending.
    return this.withDatetimes({
      info: raw,
      id: this.safeStringN(raw, [...withdrawalIds, 'depositNumber']),
      txid: this.safeString(raw, 'txid'),
      timestamp: this.safeTimestamp(raw, 'timestamp'),
      type: isWithdrawal ? 'withdrawal' : 'deposit',
      currency: code,
      // The exchange counts the fee of a withdrawal into its amount.
      amount: this.parseNumber(isWithdrawal ? Precise.stringSub(amount, fee ?? '0') : amount),
      address: this.safeString(raw, 'address'),
      tag: this.safeString(raw, 'paymentID'),
      status: this.parseTransactionStatus(this.safeText(raw, 'status')) ?? 'pending',
      fee: { currency: code, cost: this.parseNumber(fee) },
    });
  }

  override async fetchDepositWithdrawFees(codes?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // `includeMultiChainCurrencies` follows `params`, so a caller cannot switch it off; the parser
    // needs the child chains as entries of their own.
    const response = await this.publicGetCurrencies({ ...params, includeMultiChainCurrencies: true });
    // The answer is a list of records keyed by currency id. They are merged into one dictionary so
    // that a child chain can be found by its id.
    return this.parseDepositWithdrawFees(Object.assign({}, ...this.recordsOf(response)), codes);
  }

  /** The exchange lists each further chain of a currency like a currency: USDTTRON is a child of USDT. */
  override parseDepositWithdrawFees(response: Dict, codes?: Strings): DepositWithdrawFees {
    const wanted = this.marketCodes(codes);
    const entries = this.entriesOf(response).filter(([, raw]) => this.isDictionary(raw));
    const childrenOf = (raw: Dict) => this.itemsOf(this.safeList(raw, 'childChains')).map(String);
    // Collected from all entries before the main loop, because a child may be listed ahead of its
    // parent.
    const children = new Set(entries.flatMap(([, raw]) => childrenOf(raw)));
    const fees: DepositWithdrawFees = {};
    for (const [id, raw] of entries) {
      const currency = this.safeCurrency(id);
      const { code } = currency;
      // A child is skipped once its code has a record, so it cannot overwrite the parent's. If the
      // child comes first it makes a record of its own, which the parent later replaces. A child
      // with a code that no other entry has keeps its record.
      if (!code || (wanted && !wanted.includes(code)) || (children.has(id) && fees[code])) continue;
      const record = this.parseDepositWithdrawFee(raw, currency);
      for (const childId of childrenOf(raw)) {
        // Removing the currency code from the child's id leaves the name of the chain: USDTTRON
        // without USDT is TRON, which is then translated to a network code. A chain without a code
        // is left out.
        const network = this.networkIdToCode(childId.replace(code, ''), code);
        if (network) record.networks[network] = this.feesOfChain(response[childId]);
      }
      fees[code] = record;
    }
    return fees;
  }

  override parseDepositWithdrawFee(raw: Dict, currency?: Currency): DepositWithdrawFee {
    const network = this.networkIdToCode(this.safeString(raw, 'blockchain'), currency?.code);
    // The currency's own chain appears twice: at the top level and, if its network is known, under
    // `networks`. `parseDepositWithdrawFees` adds the child chains to that same `networks` object.
    return {
      info: currency ? { [currency.code]: raw } : raw,
      ...this.feesOfChain(raw),
      networks: network ? { [network]: this.feesOfChain(raw) } : {},
    };
  }

  private feesOfChain(raw: unknown) {
    const fee = this.safeNumber(raw, 'withdrawalFee');
    // `percentage` is false only when there is a fee, which is then a fixed amount; without a fee
    // it stays undefined, as do both deposit fields.
    return {
      withdraw: { fee, percentage: fee === undefined ? undefined : false },
      deposit: { fee: undefined, percentage: undefined },
    };
  }
}
