/*
 * Reads and moves the money of a Kraken account: ledger entries, deposits, withdrawals, transfers
 * to the futures wallet and open margin positions. The markets have to be loaded before currency
 * codes and pair ids can be resolved; then a private endpoint is asked and its raw records go
 * through a parse method. Deposit addresses take the longest way, since Kraken asks for a deposit
 * method by name and the network has to be read out of that name. The tables in `options`
 * translate between the two.
 */
import { BadRequest, ExchangeError, InvalidAddress } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Currency,
  DepositAddress,
  Dict,
  Int,
  LedgerEntry,
  Market,
  Position,
  Str,
  Strings,
  Transaction,
  Transfer,
} from '../../base/records.ts';
import { KrakenOrders } from './orders.ts';

/**
 * Deposits and withdrawals share one type; which of them an entry was can be told from its
 * direction, taken from the sign of the amount.
 */
const ledgerEntryTypes = {
  trade: 'trade',
  withdrawal: 'transaction',
  deposit: 'transaction',
  transfer: 'transfer',
  margin: 'margin',
};

/**
 * `Settled` is still pending here, while `Partial` already counts as ok.
 */
const transactionStatuses = {
  Initial: 'pending',
  Pending: 'pending',
  EarlyConfirmed: 'pending',
  Success: 'ok',
  Settled: 'pending',
  Failure: 'failed',
  Partial: 'ok',
};
/** These hold a transaction back whatever its status. */
const holdingStatuses = new Set(['on-hold', 'onhold', 'cancel-pending']);

/** As many deposits come unasked. */
const DEPOSITS_PAGE = 25;

/**
 * The perpetual and the dated futures share one wallet, so two names lead to the same place.
 */
const accounts = { spot: 'Spot Wallet', swap: 'Futures Wallet', future: 'Futures Wallet' };

/** "Ether - Arbitrum One (Unified)" names the coin, its network and more. */
const partsOfMethod = (method: string): string[] => method.split(/ - |[()]/).map((part) => part.trim());

/** Ledger, deposits, withdrawals, transfers, and the positions that stand on borrowed money. */
export class KrakenFunds extends KrakenOrders {
  /**
   * Without a code the asset stays undefined and the ledger is not narrowed to one currency. The
   * exchange sends entries keyed by their id, which is copied into each one, since
   * parseLedgerEntry() looks for it there.
   */
  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    return this.listFrom(
      'fetchLedger',
      since,
      1,
      { asset: currency?.id, ...params },
      (request) => this.privatePostLedgers(request),
      (entries) => this.parseLedger(this.addKeyInArrayItems(entries, 'id'), currency, since),
    );
  }

  override async fetchLedgerEntry(id: string, code?: Str, params: Dict = {}) {
    const [entry] = await this.fetchLedgerEntriesByIds([id], code, params);
    return entry!;
  }

  async fetchLedgerEntriesByIds(ids: string[], code?: Str, params: Dict = {}): Promise<LedgerEntry[]> {
    await this.loadMarkets();
    // One request serves all ids: "L1" and "L2" are sent as "L1,L2".
    const response = await this.privatePostQueryLedgers({ id: ids.join(','), ...params });
    const entries = this.addKeyInArrayItems(this.safeDict(response, 'result', {}), 'id');
    return entries.map((raw) => this.parseLedgerEntry(raw));
  }

  /**
   * The exchange marks money that leaves with a minus sign. An amount of "-0.5" becomes direction
   * `out` with amount "0.5"; zero counts as `in`. The amounts stay strings, so that no digits are
   * lost on the way.
   */
  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    const code = this.safeCurrencyCode(this.safeString(raw, 'asset'), currency);
    const amount = this.safeString(raw, 'amount');
    return this.safeLedgerEntry({
      id: this.safeString(raw, 'id'),
      referenceId: this.safeString(raw, 'refid'),
      type: this.parseLedgerEntryType(this.safeString(raw, 'type')),
      currency: code,
      direction: Precise.stringLt(amount, '0') ? 'out' : 'in',
      amount: Precise.stringAbs(amount),
      after: this.safeString(raw, 'balance'),
      status: 'ok',
      timestamp: this.safeTimestamp(raw, 'time'),
      fee: { cost: this.safeString(raw, 'fee'), currency: code },
      info: raw,
    });
  }

  parseLedgerEntryType(type: Str): Str {
    return this.translate(ledgerEntryTypes, type);
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // A limit of 10 is not sent, because the usual page already covers it, while one of 100 is.
    // Together with a cursor a given limit is sent whatever its size, as it then sets the size of
    // the page.
    const isLong = limit !== undefined && limit > DEPOSITS_PAGE;
    const request = {
      limit: isLong || params.cursor !== undefined ? limit : undefined,
      ...this.transactionsRequest(code, since, params),
    };
    const { result } = await this.privatePostDepositStatus(request);
    return this.parseTransactionsByType('deposit', this.addPaginationCursorToResult(result), code, since);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchWithdrawals', params)) {
      // The exchange adds a `next_cursor` to its answer only when a cursor was asked for. The
      // paging helper calls this method again by its name and passes that value on as `cursor`.
      const query = { ...params, cursor: true };
      return this.fetchPaginatedCallCursor(
        'fetchWithdrawals',
        code,
        since,
        limit,
        query,
        'next_cursor',
        'cursor',
      );
    }
    const { result } = await this.privatePostWithdrawStatus(this.transactionsRequest(code, since, params));
    return this.parseTransactionsByType('withdrawal', this.addPaginationCursorToResult(result), code, since);
  }

  /** Times with their fraction, unlike those of other histories. */
  private transactionsRequest(code: Str, since: Int, params: Dict): Dict {
    // Division on strings keeps the milliseconds: 1700000000500 becomes "1700000000.5".
    const seconds = (milliseconds: Int) => Precise.stringDiv(this.numberToString(milliseconds), '1000');
    return {
      asset: code && this.currency(code).id,
      start: seconds(since),
      end: Precise.stringAdd(seconds(this.safeInteger2(params, 'until', 'till')), '1'),
      ...this.omit(params, 'until', 'till'),
    };
  }

  /** A page that was asked for by cursor has the next one beside its list. */
  addPaginationCursorToResult(result: Dict | Dict[]): Dict[] {
    // Without a cursor the answer is the bare list and there is no next page to note.
    if (Array.isArray(result)) return result;
    // The list is found by being an array, not by its key, so deposits and withdrawals can share
    // this method. An answer without one gives an empty list.
    const records = this.toArray<unknown>(result).find(this.isArray) ?? [];
    return this.withPageCursor(records, 'next_cursor', this.safeString(result, 'next_cursor'));
  }

  parseTransactionsByType(
    type: string,
    transactions: Dict[],
    code?: Str,
    since?: Int,
    limit?: Int,
  ): Transaction[] {
    // The kind is known from the endpoint that was asked, so it is put into a copy of each record.
    // parseTransaction() reads it there, also to decide what a missing fee means.
    const typed = this.toArray<Dict>(transactions).map((raw) => ({ ...raw, type }));
    return this.parseTransactions(typed, this.currencyOrNull(code), since, limit);
  }

  /** Reads a deposit, a withdrawal or the answer to a request for one, which holds only its id. */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString(raw, 'asset'), currency);
    const type = this.safeString(raw, 'type');
    // The hold stands in a field of its own beside the status. A record with status `Success` and
    // `on-hold` is therefore reported as pending, not as ok.
    const isHeld = holdingStatuses.has(this.safeString(raw, 'status-prop', ''));
    // A deposit without a fee gets a fee of 0. For a withdrawal, or the short answer to a request
    // for one, a missing fee stays undefined, because its cost is not known.
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'refid'),
      txid: this.safeString(raw, 'txid'),
      timestamp: this.safeTimestamp(raw, 'time'),
      network: this.parseNetwork(this.safeString(raw, 'network')),
      // The exchange puts the address there.
      address: this.safeString(raw, 'info'),
      type,
      amount: this.safeNumber(raw, 'amount'),
      currency: code,
      status: isHeld ? 'pending' : this.parseTransactionStatus(this.safeString(raw, 'status')),
      fee: { currency: code, cost: this.safeNumber(raw, 'fee', type === 'deposit' ? 0 : undefined) },
    });
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  /**
   * `withdrawMethods` leads from the exchange's name of a network to its code. Deposit methods use
   * the same names, so networkOfDetail() reads them through this method too.
   */
  parseNetwork(name: Str): Str {
    return this.translate(this.options.withdrawMethods, name);
  }

  /**
   * Finds the deposit method first, then asks for the addresses of that method and returns the
   * first one.
   */
  override async fetchDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [networkCode, rest] = this.handleNetworkCodeAndParams(params);
    const network = networkCode && this.networkWord(networkCode);
    // USDT has a second entry among the known methods, for Tron; other currencies are looked up by
    // their code alone.
    const lookupCode = currency.code === 'USDT' && network === 'TRC20' ? 'USDT-TRC20' : currency.code;
    // The default is worked out only if the caller gave no `method`. A given one is used as it
    // stands and saves the request for the list of methods.
    const { method = await this.depositMethodOf(currency.code, lookupCode, network), ...query } = rest;
    const { result } = await this.privatePostDepositAddresses({ asset: currency.id, method, ...query });
    const [raw] = this.toArray<Dict>(result);
    if (raw === undefined) {
      throw new InvalidAddress(
        `${this.id} privatePostDepositAddresses() returned no addresses for ${lookupCode}`,
      );
    }
    const address = this.parseDepositAddress(raw, currency);
    // The raw address does not name its network. The code the caller asked for is used, or else
    // what the method's name tells, which may be nothing.
    return this.addressOnNetwork(address, networkCode || this.networkOfMethod(method, currency.code));
  }

  /** A method stands for a currency on one network: money sent to the address of another would be lost. */
  private async depositMethodOf(code: string, lookupCode: string, network: Str): Promise<string> {
    // The known method is good enough if no network was asked for, or the currency's own: ETH with
    // the network ERC20 qualifies, since networkWord() turns "ETH" into "ERC20". For a different
    // network its name has to mention that network.
    const known = this.safeString(this.options.depositMethods, lookupCode);
    const isOwnChain = network === undefined || network === this.networkWord(code);
    if (known !== undefined && (isOwnChain || this.isOnNetwork(known, network))) return known;
    // Only now is the exchange asked, so the common case needs no further request.
    const methods = await this.fetchDepositMethods(code);
    const names = methods.map((entry) => this.safeString(entry, 'method', ''));
    // Without a network the first method on the list is taken; with one, the first whose name
    // shows that network.
    const name = names.find((listed) => network === undefined || this.isOnNetwork(listed, network));
    if (name !== undefined) return name;
    // A missing match ends in an error, never in a method of some other network. The message lists
    // the choices, so the caller can pass one of them as `method`.
    throw new InvalidAddress(
      `${this.id} fetchDepositAddress() found no deposit method for ${code}${network ? ` on the network ${network}` : ''}, the exchange offers (choose with the parameter "method"): ${names.join(', ')}`,
    );
  }

  /**
   * Brings the ways to name a network down to one word: "eth" and "ETH" both give "ERC20", "TRX"
   * gives "TRC20". Networks must go through here before they are compared.
   */
  private networkWord(networkCode: string): string {
    const code = networkCode.toUpperCase();
    return this.translate(this.options.networks, code);
  }

  /** Whether a method such as "Tether USD (TRC20)" or "Ether - Arbitrum One (Unified)" is one of the network. */
  private isOnNetwork(method: string, network: string): boolean {
    // The part in front names the currency: "Wrapped Bitcoin" is not on the network of Bitcoin.
    const [, ...details] = partsOfMethod(method);
    // "Ether - Arbitrum One (Unified)" leaves the details "Arbitrum One", "Unified" and an empty
    // one. Each is compared as it stands and as its network code, since some names carry the code
    // itself, as in "Tether USD (TRC20)".
    return details.some((detail) =>
      [detail, this.networkOfDetail(detail)].some((name) => name?.toUpperCase() === network),
    );
  }

  /** Records give Arbitrum Nova the code of Arbitrum One, but it is a network of its own. */
  private networkOfDetail(detail: string): Str {
    // Keeping the name instead of the shared code stops a request for Arbitrum One from ending
    // with an address on Nova.
    return detail === 'Arbitrum Nova' ? detail : this.parseNetwork(detail);
  }

  /** Where the name of the method tells it: that of a token may not. */
  private networkOfMethod(method: string, code: string): Str {
    const { withdrawMethods, depositMethods } = this.options;
    const codes = new Set(Object.values(withdrawMethods));
    const [coin, ...details] = partsOfMethod(method);
    // The details are searched before the coin's name, because that name can be a network as well
    // and would hide the one that is meant. A part counts if it is either a known name or already
    // a code.
    const named = [...details, coin!].find((part) => Object.hasOwn(withdrawMethods, part) || codes.has(part));
    if (named !== undefined) return this.networkOfDetail(named);
    // The usual method of a coin that has a chain is on that, such as "Ether (Hex)".
    const ownNetwork = this.networkWord(code);
    // Other methods without a readable network give undefined: an unknown network is reported as
    // such and not guessed.
    return method === this.safeString(depositMethods, code) && codes.has(ownNetwork) ? ownNetwork : undefined;
  }

  /** A new address instead of the present one. */
  override async createDepositAddress(code: string, params: Dict = {}) {
    // fetchDepositAddress() passes parameters it does not use on to the endpoint, which is how
    // `new` gets there. The network and `method` can be chosen as with an existing address.
    return this.fetchDepositAddress(code, { new: 'true', ...params });
  }

  /** The exchange's own list. */
  async fetchDepositMethods(code: string, params: Dict = {}): Promise<Dict[]> {
    await this.loadMarkets();
    const response = await this.privatePostDepositMethods({ asset: this.currency(code).id, ...params });
    return this.safeList(response, 'result', []);
  }

  /**
   * The network stays undefined here and is filled in by fetchDepositAddress(), which knows the
   * method. The currency comes from the caller, as the record is not asked for one.
   */
  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    return {
      info: raw,
      currency: this.safeCurrencyCode(undefined, currency),
      network: undefined,
      address: this.checkAddress(this.safeString(raw, 'address')),
      // Which of them a coin needs is up to its chain.
      tag: this.safeString2(raw, 'tag', 'memo'),
    };
  }

  /** Sends only to destinations that were saved on the exchange's website; the parameter `key` names one, with its tag and network. */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    // The fourth argument may be a tag or already the parameters, so the key is looked for after
    // both were sorted out. This happens before any request is made.
    if (!this.handleWithdrawTagAndParams(tag, params)[1].key) {
      throw new ExchangeError(
        `${this.id} withdraw() requires a 'key' parameter (withdrawal key name, as set up on your account)`,
      );
    }
    // The key already names the destination, so an address is optional and is checked only when
    // one was given.
    const { currency, query } = await this.prepareWithdrawal(code, address, tag, params, {
      address: Boolean(address),
    });
    const request = { asset: currency.id, amount, address: address || undefined };
    const response = await this.privatePostWithdraw({ ...request, ...query });
    // The answer holds little more than the id, so the other fields of the returned transaction
    // are mostly undefined.
    return this.requireWithdrawalId(this.parseTransaction(this.safeDict(response, 'result', {}), currency));
  }

  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ): Promise<Transfer> {
    await this.loadMarkets();
    const currency = this.currency(code);
    const from = this.parseAccountType(fromAccount);
    const to = this.parseAccountType(toAccount);
    // The names are translated before this check, so "spot" and "Spot Wallet" have to be told
    // apart only once. Money can leave the spot wallet only; the way back belongs to the futures
    // exchange.
    if (from !== accounts.spot) {
      throw new BadRequest(
        `${this.id} transfer cannot transfer from ${from} to ${to}. Use krakenfutures instead to transfer from the futures account.`,
      );
    }
    const request = { amount: this.currencyToPrecision(code, amount), from, to, asset: currency.id };
    const response = await this.privatePostWalletTransfer({ ...request, ...params });
    const transfer = this.requireTransferId(this.parseTransfer(response, currency));
    // The answer repeats neither amount nor accounts, so they are added here. The amount is the
    // caller's own, which can have more digits than the one sent, and the accounts carry the
    // exchange's names: "spot" comes back as "Spot Wallet".
    return { ...transfer, amount, fromAccount: from, toAccount: to };
  }

  /** To the futures wallet. */
  async transferOut(code: string, amount: number, params: Dict = {}): Promise<Transfer> {
    return this.transfer(code, amount, 'spot', 'swap', params);
  }

  parseAccountType(account: string): string {
    return this.translate(accounts, account);
  }

  /**
   * The status can be fixed at ok, because a refused transfer has already thrown in
   * handleErrors().
   */
  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    return {
      info: raw,
      id: this.safeString(this.safeDict(raw, 'result'), 'refid'),
      currency: this.safeCurrencyCode(undefined, currency),
      status: 'ok',
    };
  }

  override async fetchPositions(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // `docalcs` asks for the computed values, among them the `net` that parsePosition() reads as
    // unrealized profit. `consolidation` joins the positions of one market into a single record.
    const request = { docalcs: 'true', consolidation: 'market' };
    const { result } = await this.privatePostOpenPositions({ ...request, ...params });
    return this.parsePositions(result, symbols);
  }

  /**
   * The size is what is still open: a volume of 1.5 with 0.5 closed leaves 1, and a missing closed
   * volume counts as 0. The pair goes through marketOfPair(), so a position in a delisted market
   * still gets a symbol.
   */
  override parsePosition(raw: Dict, market?: Market): Position {
    return this.safePosition({
      info: raw,
      symbol: this.marketOfPair(this.safeString(raw, 'pair'), market)?.symbol,
      side: this.safeString(raw, 'type') === 'buy' ? 'long' : 'short',
      unrealizedPnl: this.safeNumber(raw, 'net'),
      contracts: this.parseNumber(
        Precise.stringSub(this.safeString(raw, 'vol'), this.safeString(raw, 'vol_closed', '0')),
      ),
      initialMargin: this.safeNumber(raw, 'margin'),
      leverage: this.safeNumber(raw, 'leverage'),
    });
  }
}
