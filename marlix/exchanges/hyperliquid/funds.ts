/*
 * Moves money and reads the record of such moves. A transfer or withdrawal is checked first, then
 * built either as a user request with its own signature builder or as an L1 request, sent once
 * through the private endpoint and accepted on the status of the answer. Deposits, withdrawals and
 * the ledger share one source, the non-funding ledger updates, which are read page by page if no
 * start is given. The parsers take their figures from the `delta` of each record, where its type
 * decides what it means.
 */
import { ArgumentsRequired, BadRequest, NotSupported } from '../../base/errors.ts';
import type {
  Currency,
  Dict,
  Fee,
  Int,
  LedgerEntry,
  Str,
  Transaction,
  Transfer,
} from '../../base/records.ts';
import { HyperliquidOrderQueries } from './orderQueries.ts';
import { RANGE_PAGE } from './tables.ts';

/**
 * "swap" and "perp" name the same balance: whatever is not "spot" counts as the perpetuals' side.
 */
const ownBalances = ['spot', 'swap', 'perp'];
const ledgerTypes = { internalTransfer: 'transfer', accountClassTransfer: 'transfer' };

/** Of transfers, the answer does not tell whose wallet is asked about. */
const ledgerDirections = {
  deposit: 'in',
  vaultWithdraw: 'in',
  vaultDistribution: 'in',
  vaultLeaderCommission: 'in',
  rewardsClaim: 'in',
  withdraw: 'out',
  vaultCreate: 'out',
  vaultDeposit: 'out',
};

/**
 * A missing code counts as USDC, and case does not matter: "usdc" passes too.
 */
const isUsdc = (code: Str) => (code ?? 'USDC').toUpperCase() === 'USDC';

/** Money that comes, goes or changes accounts. */
export class HyperliquidFunds extends HyperliquidOrderQueries {
  /**
   * USDC between "spot" and "swap", which gives the exchange's answer in its own form; or any token between "main" and
   * the address of a sub-account. General retry settings never repeat it.
   */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ): Promise<Transfer> {
    this.checkRequiredCredentials();
    await this.loadMarkets();
    // The source alone picks the route. From "spot" to an address therefore ends in
    // `classTransferRequest`, which refuses it.
    const isWithinAccount = ownBalances.includes(fromAccount);
    const request = isWithinAccount
      ? this.classTransferRequest(code, amount, fromAccount, toAccount, params)
      : this.subAccountTransferRequest(code, amount, fromAccount, toAccount);
    const response = await this.privatePostExchange(request);
    // The answer carries no id to check, so its status has to serve as proof that the money moved.
    this.requireProof('transfer', this.isConfirmed(response));
    return isWithinAccount ? response : this.parseTransfer(response);
  }

  private classTransferRequest(code: Str, amount: number, from: string, to: string, params: Dict) {
    if (!ownBalances.includes(to)) {
      throw new NotSupported(`${this.id} transfer() only support spot <> swap transfer`);
    }
    const toPerp = to !== 'spot';
    // Exactly one side must be "spot". From "spot" to "swap" both sides of the comparison are
    // true, and from "swap" to "spot" both are false. From "swap" to "perp" they differ, as they
    // do from "spot" to "spot".
    if (toPerp !== (from === 'spot')) {
      throw new BadRequest(
        `${this.id} transfer() cannot move money from ${from} to ${to}: they are one balance`,
      );
    }
    if (!isUsdc(code)) throw new NotSupported(`${this.id} transfer() only moves USDC between spot and swap`);
    // The action has no field for a sub-account, so its address is appended to the amount, as in
    // "12.5 subaccount:" followed by the address without "0x".
    const subAccount = this.formatVaultAddress(this.safeString2(params, 'vaultAddress', 'subAccountAddress'));
    const text = this.numberToString(amount) + (subAccount ? ` subaccount:${subAccount}` : '');
    // Taken once and used twice: the nonce inside the signed action and the one sent with it must
    // be the same.
    const nonce = this.nextNonce();
    return this.userRequest({ type: 'usdClassTransfer', amount: text, toPerp, nonce }, nonce, (message) =>
      this.buildUsdClassSendSig(message),
    );
  }

  private subAccountTransferRequest(code: string, amount: number, from: string, to: string) {
    const isDeposit = from === 'main';
    if (!isDeposit && to !== 'main') {
      throw new NotSupported(`${this.id} transfer() only support main <> subaccount transfer`);
    }
    // The address is that of the sub-account in both directions; `isDeposit` alone tells which way
    // the money goes.
    const way = { subAccountUser: this.checkAddress(isDeposit ? to : from).toLowerCase(), isDeposit };
    // USDC has an action of its own with a converted `usd` figure; other tokens go as decimal text
    // together with their full token name.
    return this.l1Request(
      isUsdc(code)
        ? { type: 'subAccountTransfer', ...way, usd: this.microUsd(amount) }
        : {
            type: 'subAccountSpotTransfer',
            ...way,
            token: this.tokenWithId(code),
            amount: this.numberToString(amount),
          },
    );
  }

  /** As in "PURR:0xc1fb593aeffbeb02f85e0308e9956a90". A bridged token is also found by the coin that it stands for. */
  private tokenWithId(code: string): string {
    const bridged = this.invertFlatStringDictionary(this.options.spotCurrencyMapping);
    // A code that is listed under its own name is taken as it is; the inverted mapping is
    // consulted only for one that is not.
    const isListed = this.safeDict(this.currencies, code) !== undefined;
    const { name, tokenId } = this.currency(isListed ? code : this.translate(bridged, code)).info;
    return `${name}:${tokenId}`;
  }

  /**
   * `transfer` comes here only after `requireProof`, on which the fixed "ok" rests. Amount and
   * currency stay unset.
   */
  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    return { info: raw, status: 'ok' };
  }

  /**
   * USDC only. With the parameter `vaultAddress` it comes out of that vault, and goes to the own wallet. General retry
   * settings never repeat it.
   */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    this.checkRequiredCredentials();
    this.checkRequiredArgument('withdraw', code, 'code');
    if (!isUsdc(code)) throw new NotSupported(`${this.id} withdraw() only support USDC`);
    // The address check is switched off here because it depends on the route: `withdrawalRequest`
    // checks its form, `vaultWithdrawalRequest` compares it with the own wallet.
    const { query } = await this.prepareWithdrawal('USDC', address, tag, params, { address: false });
    // Neither request below has a field for a sub-account, so going on would take the money from
    // somewhere else than the caller named.
    if (query.subAccountAddress) {
      throw new NotSupported(
        `${this.id} withdraw() cannot take from a sub-account: transfer to "main" first`,
      );
    }
    const [vault] = this.handleOptionAndParams(query, 'withdraw', 'vaultAddress');
    const response = await this.privatePostExchange(
      vault ? this.vaultWithdrawalRequest(vault, amount, address) : this.withdrawalRequest(amount, address),
    );
    this.requireProof('withdraw', this.isConfirmed(response));
    return this.parseTransaction(response);
  }

  private withdrawalRequest(amount: number, address: string) {
    const destination = this.checkAddress(address);
    // The time doubles as the nonce, so the value in the signed action is also the one handed to
    // `userRequest`.
    const time = this.nextNonce();
    const action = { destination, amount: this.numberToString(amount), time, type: 'withdraw3' };
    return this.userRequest(action, time, (message) => this.buildWithdrawSig(message));
  }

  private vaultWithdrawalRequest(vault: string, amount: number, address: Str) {
    // The action has no destination, so an address other than the own wallet could not be
    // honoured.
    this.checkOwnAddress(address, this.walletAddress);
    // Stripping the prefix and putting it back accepts an address with or without "0x".
    const vaultAddress = `0x${this.formatVaultAddress(vault)}`.toLowerCase();
    return this.l1Request({
      type: 'vaultTransfer',
      vaultAddress,
      isDeposit: false,
      usd: this.microUsd(amount),
    });
  }

  /** With the parameter `vaultAddress`, the deposits into that vault. `until` needs `since`. */
  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    if (since === undefined && this.safeInteger2(params, 'until', 'till') !== undefined) {
      throw new ArgumentsRequired(`${this.id} fetchDeposits requires since while until is set`);
    }
    return this.fetchTransactionsOf('deposit', 'vaultDeposit', since, limit, params);
  }

  /** With the parameter `vaultAddress`, the withdrawals out of that vault. */
  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionsOf('withdraw', 'vaultWithdraw', since, limit, params);
  }

  private async fetchTransactionsOf(type: string, vaultType: string, since: Int, limit: Int, params: Dict) {
    // Deposits and withdrawals look up their options under this one name, not under that of the
    // method called.
    const methodName = 'fetchDepositsWithdrawals';
    const [vault, query] = this.handleOptionAndParams(params, methodName, 'vaultAddress');
    const records = this.extractTypeFromDelta(await this.fetchLedgerUpdates(methodName, since, query));
    const vaultAddress = `0x${this.formatVaultAddress(vault)}`.toLowerCase();
    // With a vault, both the type and the vault's address must match, the latter in lower case on
    // both sides. Without one, the plain type is enough, so movements of vaults stay out.
    const wanted = records.filter((raw) =>
      vault
        ? raw.type === vaultType && this.safeStringLower(raw.delta, 'vault') === vaultAddress
        : raw.type === type,
    );
    return this.parseTransactions(wanted, undefined, since, limit);
  }

  /**
   * Lifts the type out of `delta` into a copy of each record; the records passed in are not
   * changed.
   */
  extractTypeFromDelta(records: Dict[]): Dict[] {
    return records.map((raw) => ({ ...raw, type: this.safeString(raw.delta, 'type') }));
  }

  /**
   * Serves both ledger records and the answer to a withdrawal, which is where `status` comes from.
   * Without a type, `internal` stays undefined rather than false.
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const type = this.safeText(raw.delta, 'type');
    return this.withDatetimes({
      info: raw,
      txid: this.safeString(raw, 'hash'),
      timestamp: this.safeInteger(raw, 'time'),
      addressFrom: this.safeString(raw.delta, 'user'),
      addressTo: this.safeString(raw.delta, 'destination'),
      amount: this.safeNumber2(raw.delta, 'usdc', 'netWithdrawnUsd'),
      status: this.safeString(raw, 'status'),
      internal: type === undefined ? undefined : type === 'internalTransfer',
      fee: this.feeOf(raw.delta),
    });
  }

  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.parseLedger(
      await this.fetchLedgerUpdates('fetchLedger', since, params),
      undefined,
      since,
      limit,
    );
  }

  private async fetchLedgerUpdates(methodName: string, since: Int, params: Dict): Promise<Dict[]> {
    await this.loadMarkets();
    const request = this.historyRequest(methodName, 'userNonFundingLedgerUpdates', since, params);
    // With a start, one request is made. Without one, reading begins at time zero and goes on to
    // the newest record.
    if (request.startTime !== undefined) return this.recordsOf(await this.publicPostInfo(request));
    return this.readOnward({ ...request, startTime: 0 });
  }

  /** All records of a range. The exchange wants its start, and gives the oldest of it. */
  protected async readOnward(request: Dict): Promise<Dict[]> {
    let records: Dict[] = [];
    for (let { startTime } = request; ;) {
      const page = this.recordsOf(await this.publicPostInfo({ ...request, startTime }));
      // It begins with the last moment of the one before, of which some records may have been missing.
      records = [...records.filter(({ time }) => time < startTime), ...page];
      // A page that is not full is the last one.
      if (page.length < RANGE_PAGE) return records;
      const last = this.safeInteger(page.at(-1), 'time', startTime);
      // If a full page ends at the moment it started from, the next request would be the same
      // again and the loop would never end.
      if (last <= startTime) {
        const moment = this.iso8601(startTime);
        throw new BadRequest(`${this.id} has more records at ${moment} than the exchange gives at once`);
      }
      // Not one millisecond later: if a page ends at 1000 in the midst of several records of that
      // moment, starting at 1001 would lose the rest. Those already held are dropped above when
      // they are read again.
      startTime = last;
    }
  }

  /**
   * A type that is not in `ledgerDirections`, such as "internalTransfer", gets no direction. The
   * amount is the first of the three fields that is present.
   */
  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    const hash = this.safeString(raw, 'hash');
    const type = this.safeString(raw.delta, 'type', '');
    return this.safeLedgerEntry(
      {
        info: raw,
        id: hash,
        referenceId: hash,
        referenceAccount: this.safeString(raw.delta, 'user'),
        type: this.parseLedgerEntryType(type),
        direction: this.safeString(ledgerDirections, type),
        currency: this.updateSpotCurrencyCode(this.safeCurrencyCode(this.safeString(raw.delta, 'token'))),
        amount: this.safeStringN(raw.delta, ['amount', 'usdc', 'netWithdrawnUsd']),
        timestamp: this.safeInteger(raw, 'time'),
        fee: this.feeOf(raw.delta),
      },
      currency,
    );
  }

  parseLedgerEntryType(type: Str): Str {
    return this.translate(ledgerTypes, type);
  }

  private feeOf(delta: Dict): Fee | undefined {
    const cost = this.safeNumber(delta, 'fee');
    // Only a missing fee gives undefined; a fee of zero is kept as a cost of 0.
    return cost === undefined ? undefined : { currency: 'USDC', cost };
  }
}
