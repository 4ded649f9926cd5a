/*
 * Reads balances, sends transfers and withdrawals, and lists past movements of money. Both sending
 * methods build a request, let the caller's parameters override its fields, sign it, and parse the
 * answer once it is acknowledged. Deposits, withdrawals and transfers can all come from one
 * transfer history: `filterTransfersByType` tells them apart by their accounts and by the
 * direction in their metadata. Account ids come from `options`, so the private calls sign in
 * before they build a request.
 */
import { ArgumentsRequired, BadRequest, PermissionDenied } from '../../base/errors.ts';
import { DECIMAL_PLACES, TRUNCATE } from '../../base/precision.ts';
import type { Currency, Dict, Int, Market, Str, Transaction, Transfer } from '../../base/records.ts';
import { GrvtOrders } from './orders.ts';
import { TOKEN_DECIMALS } from './signing.ts';

/**
 * Kept as text because `parseTransfer` reads account ids as strings and the filter compares them
 * strictly.
 */
const MAIN_ACCOUNT = '0';
const accountKinds = ['trading', 'funding'];

/** The balance, and money that comes, goes or changes accounts. */
export class GrvtFunds extends GrvtOrders {
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarketsAndSignIn();
    const response = await this.privateTradingPostFullV1AccountSummary(this.withSubAccount(params));
    return this.parseBalance(this.safeDict(response, 'result', response));
  }

  override parseBalance(summary: Dict) {
    const balance = { info: summary, timestamp: this.timeOf(summary, 'event_time') };
    // The set is drawn from the loaded markets, so they must be there before a balance is parsed;
    // `fetchBalance` sees to that.
    const settleCodes = new Set(this.toArray<Market>(this.markets).map((market) => market.settle));
    for (const raw of this.safeRecords(summary, 'spot_balances')) {
      const code = this.safeCurrencyCode(this.safeString(raw, 'currency'));
      // A currency's own transferable figure wins. If it is missing and markets settle in that
      // currency, the account-wide `available_balance` stands in; for any other currency `free`
      // stays undefined, since that figure says nothing about it.
      this.addBalanceEntry(balance, code, {
        total: this.safeString(raw, 'balance'),
        // The account's own figure counts unrealized profit too, in the currency that the markets settle in.
        free:
          this.safeString(raw, 'available_to_transfer') ??
          (settleCodes.has(code) ? this.safeString(summary, 'available_balance') : undefined),
      });
    }
    return this.safeBalance(balance);
  }

  /**
   * Between the ids of two sub-accounts ("0" is the main account), or between "trading" and "funding", whose ids are
   * the settings `tradingAccountId` and `fundingAccountId`. General retry settings never repeat it.
   */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    await this.loadMarketsAndSignIn();
    const currency = this.currency(code);
    const [from, to, query] = this.subAccountsOf(fromAccount, toAccount, params);
    // The query is spread last and before signing, so a field the caller overrides is also the one
    // that gets signed. Adding fields after the signature would leave them uncovered by it.
    const request = {
      from_account_id: this.options.userMainAccountId,
      from_sub_account_id: from,
      to_account_id: this.options.userMainAccountId,
      to_sub_account_id: to,
      ...this.tokensOf(currency, amount),
      signature: this.defaultSignature(),
      transfer_type: 'STANDARD',
      transfer_metadata: null,
      ...query,
    };
    const signed = this.createSignedRequest(request, 'EIP712_TRANSFER_TYPE', currency);
    // The clearer error appears just when the caller named the account "funding" and the exchange
    // refused authorization. Any other failure, including one for an account given by its id, is
    // rethrown unchanged.
    const response = await this.privateTradingPostFullV1Transfer(signed).catch((error) => {
      const text = this.exceptionMessage(error, false);
      if (fromAccount !== 'funding' || !text.includes('You are not authorized')) throw error;
      throw new PermissionDenied(
        `${this.id} transfer() failed. Ensure you use funding api-keys when trying to transfer from Funding accounts: ${text}`,
      );
    });
    // The acknowledgement is checked before parsing, so a refused transfer is not returned as if
    // it had been made.
    this.requireProof('transfer', this.isAcknowledged(response));
    return this.parseTransfer(response.result, currency);
  }

  private subAccountsOf(from: string, to: string, params: Dict): [from: Str, to: Str, params: Dict] {
    // Both settings are taken out of the parameters even when plain ids are given, so that they do
    // not end up in the signed request.
    const [trading, rest] = this.handleOptionAndParams(params, 'transfer', 'tradingAccountId');
    const [funding, query] = this.handleOptionAndParams(rest, 'transfer', 'fundingAccountId');
    // Names are looked up when both sides are account kinds; otherwise both values are used as
    // they were passed.
    if (!accountKinds.includes(from) || !accountKinds.includes(to)) return [from, to, query];
    if (trading === undefined || funding === undefined) {
      throw new ArgumentsRequired(
        `${this.id} transfer(): you should set (in the options or params) "tradingAccountId" and "fundingAccountId" (you can use "0" as a main funding account id)`,
      );
    }
    // With `trading` set to "123" and `funding` to "0", a transfer from "funding" to "trading"
    // yields the pair "0" and "123".
    return [this.safeString({ trading, funding }, from), this.safeString({ trading, funding }, to), query];
  }

  /** No more decimals are sent than the signature covers. */
  private tokensOf(currency: Currency, amount: number): Dict {
    const rounded = this.currencyToPrecision(currency.code, amount);
    // The second step cuts and does not round, so it cannot raise the amount. If the currency kept
    // 1.23456789 and the signature covered six decimals, 1.234567 would be sent.
    const cut = this.decimalToPrecision(rounded, TRUNCATE, TOKEN_DECIMALS, DECIMAL_PLACES);
    return { currency: currency.id, num_tokens: cut };
  }

  /** The parameter `network` is required, and can only be Ethereum. General retry settings never repeat it. */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    // This reads the network just to refuse a call without one; the untouched parameters go on to
    // `prepareWithdrawal`, which gets the list of permitted networks.
    const [network] = this.handleNetworkCodeAndParams(params);
    if (network === undefined) throw new BadRequest(`${this.id} withdraw() requires a network parameter`);
    const { currency, query } = await this.prepareWithdrawal(code, address, tag, params, {
      network: ['ERC20'],
    });
    // Signing in waits until the arguments have been checked, so a bad network fails without a
    // login.
    await this.signIn();
    const request = {
      to_eth_address: address,
      from_account_id: this.options.userMainAccountId,
      ...this.tokensOf(currency, amount),
      signature: this.defaultSignature(),
      ...query,
    };
    const signed = this.createSignedRequest(request, 'EIP712_WITHDRAWAL_TYPE', currency);
    const response = await this.privateTradingPostFullV1Withdrawal(signed);
    this.requireProof('withdraw', this.isAcknowledged(response));
    return this.parseTransaction(response.result, currency);
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionsOf('deposit', code, since, limit, params);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionsOf('withdrawal', code, since, limit, params);
  }

  private async fetchTransactionsOf(direction: string, code: Str, since: Int, limit: Int, params: Dict) {
    await this.loadMarketsAndSignIn();
    const currency = this.currencyOrNull(code);
    const isDeposit = direction === 'deposit';
    // With no currency chosen, a deposit query leaves the filter undefined while a withdrawal
    // query sets it to null.
    const anyCurrency = isDeposit ? undefined : null;
    const request = this.historyRequest(
      { currency: currency ? [currency.code] : anyCurrency },
      since,
      limit,
      params,
    );
    // Unless the option is turned off, the transfer history is the source. The transfers are
    // parsed once to be sorted by account and direction, then their raw records in `info` are
    // parsed again as transactions.
    if (this.safeBool(this.options, 'useTransfersEndpointForDepositsWithdrawals', true)) {
      const transfers = await this.internalFetchTransfers(request, currency, since, limit);
      const [matching] = this.filterTransfersByType(transfers, direction);
      return this.parseTransactions(this.pluck(matching, 'info'), currency, since, limit);
    }
    const response = isDeposit
      ? await this.privateTradingPostFullV1DepositHistory(request)
      : await this.privateTradingPostFullV1WithdrawalHistory(request);
    return this.parseTransactions(response.result, currency, since, limit);
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency'), currency);
    const metadata = this.metadataOf(raw);
    // The direction and the outside address are found in the metadata alone; without it the type
    // is undefined and both addresses fall back to account ids.
    const type = this.safeStringLower(metadata, 'direction');
    const endpoint = this.safeString(metadata, 'endpoint');
    // The outside endpoint belongs on one side: it is the sender of a deposit and the receiver of
    // a withdrawal. The opposite side is the exchange's account id. Records without `event_time`
    // are dated by `initiated_time`.
    return this.withDatetimes({
      info: raw,
      txid: this.safeString(metadata, 'provider_tx_id'),
      timestamp: this.timeOf(raw, 'event_time') ?? this.timeOf(raw, 'initiated_time'),
      type,
      currency: code,
      amount: this.safeNumber(raw, 'num_tokens'),
      network: this.networkIdToCode(this.safeString(metadata, 'chainid'), code),
      addressFrom: type === 'deposit' ? endpoint : this.safeString(raw, 'from_account_id'),
      addressTo: type === 'withdrawal' ? endpoint : this.safeString(raw, 'to_account_id'),
    });
  }

  /**
   * The metadata arrives as JSON text inside the record, so it has to be parsed before its fields
   * can be read.
   */
  private metadataOf(raw: Dict): Dict | undefined {
    return this.parseJson(this.safeString(raw, 'transfer_metadata'));
  }

  override async fetchTransfers(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // The code is checked first, so a call without it fails before markets are loaded or a login
    // is made.
    this.checkRequiredArgument('fetchTransfers', code, 'code');
    await this.loadMarketsAndSignIn();
    const currency = this.currency(code);
    if (this.wantsPages('fetchTransfers', params)) {
      return this.fetchPaginatedCallDynamic('fetchTransfers', code, since, limit, params);
    }
    const request = this.historyRequest({ currency: [currency.code] }, since, limit, params);
    const transfers = await this.internalFetchTransfers(request, currency, since, limit);
    // The second list is wanted here: it holds the transfers whose direction is not "internal".
    // Those sent by `transfer` carry null metadata and so have no direction, which puts them in
    // it.
    return this.filterTransfersByType(transfers, 'internal', false)[1];
  }

  async internalFetchTransfers(
    request: Dict,
    currency?: Currency,
    since?: Int,
    limit?: Int,
  ): Promise<Transfer[]> {
    const response = await this.privateTradingPostFullV1TransferHistory(request);
    return this.parseTransfers(response.result, currency, since, limit);
  }

  /**
   * Deposits and withdrawals are transfers from the main account to itself. Splits either those or all the rest by
   * their direction.
   */
  filterTransfersByType(
    transfers: Transfer[],
    direction: string,
    mainOnly = true,
  ): [matching: Transfer[], others: Transfer[]] {
    // The comparison works both ways. A transfer from "0" to "0" passes when `mainOnly` is true;
    // one from "0" to "123" passes when it is false.
    const chosen = transfers.filter(
      ({ fromAccount, toAccount }) =>
        mainOnly === (fromAccount === MAIN_ACCOUNT && toAccount === MAIN_ACCOUNT),
    );
    // The direction is read from the raw record, because the parsed transfer does not carry it.
    const isMatch = ({ info }: Transfer) =>
      this.safeStringLower(this.metadataOf(info), 'direction') === direction;
    // A transfer with no direction matches nothing and lands in the second list, so no chosen
    // transfer is lost between the two.
    return [chosen.filter(isMatch), chosen.filter((transfer) => !isMatch(transfer))];
  }

  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'tx_id'),
      timestamp: this.timeOf(raw, 'event_time'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'currency'), currency),
      amount: this.safeNumber2(raw, 'amount', 'num_tokens'),
      fromAccount: this.safeString(raw, 'from_sub_account_id'),
      toAccount: this.safeString(raw, 'to_sub_account_id'),
    });
  }
}
