/*
 * Reads balances, moves money between the user's accounts, and reads deposit addresses, deposits,
 * withdrawals and their fees. Balances of the three account types take different endpoints and
 * parsers but meet in one builder, which differs only in how an entry's amounts are read. Private
 * balance and transfer calls load the account group first; wallet calls need the markets alone,
 * since their addresses carry no group.
 */
import { ArgumentsRequired, ExchangeError } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Balance,
  Currency,
  DepositAddress,
  Dict,
  Int,
  Str,
  Strings,
  Transaction,
  Transfer,
} from '../../base/records.ts';
import { AscendexOrders } from './orders.ts';

/**
 * Both early stages are pending; only a confirmed transaction counts as done.
 */
const transactionStatuses = {
  reviewing: 'pending',
  pending: 'pending',
  confirmed: 'ok',
  rejected: 'failed',
};

/** Balances, and money that came, went or changes accounts. */
export class AscendexFunds extends AscendexOrders {
  /** `params.type` is "spot", "margin" or "swap"; `margin` true and the `marginMode` "cross" mean "margin" too. */
  override async fetchBalance(params: Dict = {}) {
    const group = await this.loadGroup();
    const [givenType, others] = this.handleMarketTypeAndParams('fetchBalance', undefined, params);
    // `margin` is taken out here because it only steers the choice below and is not a field of the
    // exchange.
    const [marginMode, { margin, ...query }] = this.handleMarginModeAndParams('fetchBalance', others);
    // The margin hints outrank the type: `{ type: 'swap', margin: true }` reads the margin
    // account.
    const type = margin === true || marginMode === 'cross' ? 'margin' : givenType;
    // The category is checked while the request is built, so an unsupported type or isolated
    // margin outside swaps fails before anything is sent.
    const request = {
      ...group,
      'account-category': this.categoryOf('fetchBalance', type, marginMode),
      ...query,
    };
    // Swap balances come from the endpoint for futures positions, which lists collaterals beside
    // them, so they need a parser of their own.
    if (type === 'swap')
      return this.parseSwapBalance(await this.v2PrivateAccountGroupGetFuturesPosition(request));
    const response = await this.v1PrivateAccountCategoryGetBalance(request);
    return type === 'margin' ? this.parseMarginBalance(response) : this.parseBalance(response);
  }

  override parseBalance(response: Dict) {
    return this.balanceOf(response, response.data, (raw) => this.cashAmounts(raw));
  }

  parseMarginBalance(response: Dict) {
    // Debt includes the interest: 10 borrowed with 0.02 interest gives 10.02.
    return this.balanceOf(response, response.data, (raw) => ({
      ...this.cashAmounts(raw),
      debt: Precise.stringAdd(this.safeString(raw, 'borrowed'), this.safeString(raw, 'interest')),
    }));
  }

  parseSwapBalance(response: Dict) {
    const collaterals = this.safeList(response.data, 'collaterals');
    // A collateral entry is read for its total alone; no free or used amount is given.
    return this.balanceOf(response, collaterals, (raw) => ({ total: this.safeString(raw, 'balance') }));
  }

  private cashAmounts(raw: Dict): Dict {
    return { free: this.safeString(raw, 'availableBalance'), total: this.safeString(raw, 'totalBalance') };
  }

  private balanceOf(response: Dict, entries: unknown, amountsOf: (raw: Dict) => Dict): Balance {
    const balance = { info: response, timestamp: undefined };
    // `amountsOf` supplies what differs between account types; the currency comes from `asset` in
    // each case.
    for (const raw of this.recordsOf(entries)) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'asset')), amountsOf(raw));
    }
    return this.safeBalance(balance);
  }

  /** Between "spot" and either "swap" or "margin". The result has no id. */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    const group = await this.loadGroup();
    const currency = this.currency(code);
    // The names become the exchange's own account ids first, since both the check below and the
    // request work with those.
    const [from, to] = [fromAccount, toAccount].map((name) =>
      this.translate(this.options.accountsByType, name),
    );
    // One side has to be "cash". A move from swap to margin is refused here, without a request,
    // and needs two transfers by way of spot.
    if (from !== 'cash' && to !== 'cash') {
      throw new ExchangeError(
        `${this.id} transfer() only supports direct balance transfer between spot and swap, spot and margin`,
      );
    }
    const response = await this.v1PrivateAccountGroupPostTransfer({
      ...group,
      amount: this.currencyToPrecision(currency.code, amount),
      asset: currency.id,
      fromAccount: from,
      toAccount: to,
      ...params,
    });
    const transfer = this.parseTransfer(response, currency);
    // A status other than "ok" is not returned as a transfer; the proof is demanded before the
    // result is filled in.
    this.requireProof('transfer', transfer.status === 'ok');
    // The answer holds neither amount nor accounts, so they come from the arguments, under the
    // caller's account names and not the exchange's ids.
    return this.fillFromRequest('transfer', transfer, { fromAccount, toAccount, amount });
  }

  parseTransferStatus(code: Str): string {
    // A missing code counts as failed too.
    return code === '0' ? 'ok' : 'failed';
  }

  override parseTransfer(response: Dict, currency?: Currency): Transfer {
    return this.withDatetimes({
      id: undefined,
      timestamp: undefined,
      currency: currency?.code,
      status: this.parseTransferStatus(this.safeString(response, 'code')),
      info: response,
    });
  }

  /** A currency with several chains needs `params.network`, or `chainName`. */
  override async fetchDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [networkCode, { chainName, ...query }] = this.handleNetworkCodeAndParams(params);
    // The unified network wins over the exchange's `chainName`. Either is removed from the query,
    // and `blockchain` is sent in its place.
    const network = networkCode ?? chainName;
    const request = {
      asset: currency.id,
      blockchain: this.networkCodeToId(network, currency.code),
      ...query,
    };
    const response = await this.v1PrivateGetWalletDepositAddress(request);
    const entries = this.safeRecords(this.dataOf(response), 'address');
    // With several addresses and no chosen network, picking one could send money over the wrong
    // chain, so the caller gets the names to choose from.
    if (entries.length > 1 && !network) {
      const names = entries.map((raw) => this.chainOf(raw)).join(', ');
      throw new ArgumentsRequired(
        `${this.id} fetchDepositAddress() returned more than one address, a chainName parameter is required, one of ${names}`,
      );
    }
    // A single address is taken without comparing its chain here; the network goes on to the check
    // below. With several, the chain must match, and `entry` stays undefined if none does.
    const entry =
      entries.length > 1
        ? entries.find((raw) => this.isSameNetwork(this.chainOf(raw), network, currency.code))
        : entries[0];
    // The empty record lets a missing entry run through the same parsing and checks. `info`
    // becomes the whole answer instead of the one entry.
    return this.checkDepositNetwork(
      { ...this.parseDepositAddress(entry ?? {}, currency), info: response },
      network,
    );
  }

  private chainOf(raw: Dict): Str {
    // Entries may name their chain in either field, and the choice, the error text and the parser
    // must all read it the same way.
    return this.safeString2(raw, 'chainName', 'blockchain');
  }

  /** `tagId` may name the field that holds the tag. */
  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    return {
      currency: currency?.code as string,
      network: this.networkIdToCode(this.chainOf(raw), currency?.code),
      address: this.checkAddress(this.safeText(raw, 'address')),
      tag: this.safeText(raw, this.safeString(raw, 'tagId', '')) ?? this.safeText(raw, 'destTag'),
      info: raw,
    };
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // `txType` stands before `params`, so a caller can still replace it.
    return this.fetchTransactions(code, since, limit, { txType: 'deposit', ...params });
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactions(code, since, limit, { txType: 'withdrawal', ...params });
  }

  override async fetchDepositsWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // Without a code `asset` is undefined and no currency narrows the request. `since` is sent as
    // well as applied again to the parsed list.
    const request = { asset: currency?.id, startTs: since, pageSize: limit, ...params };
    const response = await this.v1PrivateGetWalletTransactions(request);
    return this.parseTransactions(this.safeList(this.dataOf(response), 'data'), currency, since, limit);
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString(raw, 'asset'), currency);
    const address = this.safeString(raw.destAddress, 'address');
    const tag = this.safeString(raw.destAddress, 'destTag');
    const fee = this.safeString(raw, 'commission');
    // The amount is what remains after the commission: 100 with a commission of 1 gives an amount
    // of 99 and a fee of 1. The one known address is the destination, so it fills both `address`
    // and `addressTo`, and the tag likewise.
    return this.withDatetimes({
      id: this.safeString(raw, 'requestId'),
      txid: this.safeString(raw, 'networkTransactionId'),
      type: this.safeString(raw, 'transactionType'),
      currency: code,
      network: undefined,
      amount: this.parseNumber(Precise.stringSub(this.safeString(raw, 'amount'), fee)),
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      timestamp: this.safeInteger(raw, 'time'),
      address,
      addressTo: address,
      addressFrom: undefined,
      tag,
      tagTo: tag,
      tagFrom: undefined,
      updated: undefined,
      comment: undefined,
      fee: { currency: code, cost: this.parseNumber(fee), rate: undefined },
      internal: false,
      info: raw,
    });
  }

  override async fetchDepositWithdrawFees(codes?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const assets = this.recordsOf(this.dataOf(await this.v2PublicGetAssets(params)));
    // `assetCode` is the field by which each asset's currency is found.
    return this.parseDepositWithdrawFees(assets, codes, 'assetCode');
  }

  override parseDepositWithdrawFee(raw: Dict, currency?: Currency) {
    // Each chain has its own withdrawal fee; no deposit fee is read.
    const chains = this.safeRecords(raw, 'blockChain').map((chain) => ({
      network: this.networkIdToCode(this.safeString(chain, 'chainName'), currency?.code),
      fee: this.safeNumber(chain, 'withdrawFee'),
    }));
    return this.feesOfChains(raw, chains);
  }
}
