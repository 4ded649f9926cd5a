/*
 * Moves money and reads its records: transfers between accounts, deposit addresses, withdrawals,
 * the histories of both directions and network fees. A call turns unified codes and names into
 * ids, spreads the caller's remaining parameters last into the request so that they overrule it,
 * and hands the raw answer to a parse method. Deposits and withdrawals share one parser and one
 * table of statuses, so a change there touches both.
 */
import { BadRequest, ExchangeError } from '../../base/errors.ts';
import type {
  Currency,
  DepositAddress,
  DepositWithdrawFee,
  DepositWithdrawFees,
  Dict,
  Int,
  Str,
  Strings,
  Transaction,
  Transfer,
} from '../../base/records.ts';
import { BingxOrderQueries } from './orderQueries.ts';

/**
 * `funding` and `fund` share the number 1 and choose the same wallet. walletTypeOf takes a name or
 * a number from this table, and its error message lists the names.
 */
const walletTypes = { funding: 1, fund: 1, standard: 2, perpetual: 3, spot: 15 };

/**
 * Filled by the loops below. Object keys are strings, so the number 10 is stored as '10' and
 * matches the text that parseTransaction reads from a record.
 */
const transactionStatuses: { [status: string]: string } = {};
for (const status of [0, 2, 4, 10, 60]) transactionStatuses[status] = 'pending';
for (const status of [1, 6, 30, 50]) transactionStatuses[status] = 'ok';
for (const status of [3, 20, 40, 70]) transactionStatuses[status] = 'rejected';
transactionStatuses[5] = 'failed';

/** Money that comes, goes or changes accounts. */
export class BingxFunds extends BingxOrderQueries {
  /** The account "swap" is the inverse one where the parameter or option `subType` says so. */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ): Promise<Transfer> {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [isInverse, query] = this.handleInverseAndParams('transfer', undefined, params);
    // Only "swap" is redirected: with isInverse true it is looked up as 'inverse', while "spot" is
    // looked up under its own name either way.
    const idOf = (account: string) =>
      this.translate(this.options.accountsByType, account === 'swap' && isInverse ? 'inverse' : account);
    const response = await this.apiAssetV1PrivatePostTransfer({
      fromAccount: idOf(fromAccount),
      toAccount: idOf(toAccount),
      asset: currency.id,
      amount: this.currencyToPrecision(currency.code, amount),
      ...query,
    });
    // The id may stand at the top of the answer or inside `data` under one of two names; the first
    // that is found counts.
    const id =
      this.safeText(response, 'transferId') ??
      this.safeText(response.data, 'transferId') ??
      this.safeText(response.data, 'tranId');
    // The time and the status stay undefined here; amount and accounts are those the caller gave,
    // not values read from the answer.
    return this.requireTransferId(
      this.withDatetimes({
        info: response,
        id,
        timestamp: undefined,
        currency: currency.code,
        amount,
        fromAccount,
        toAccount,
        status: undefined,
      }),
    );
  }

  /** Needs the parameters `fromAccount` and `toAccount`. */
  override async fetchTransfers(
    code?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Transfer[]> {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // Both names are taken out because they are sent as translated ids. Left in `rest`, they would
    // overwrite those ids when the query is spread last.
    const { fromAccount, toAccount, ...rest } = params;
    if (!fromAccount || !toAccount)
      throw new ExchangeError(`${this.id} fromAccount & toAccount parameters are required`);
    // The pages get the full parameters, both accounts included, because this same method is named
    // for fetching them and refuses a call without the accounts.
    if (this.wantsPages('fetchTransfers', params)) {
      // A page without this currency must not end the paging.
      const all = await this.fetchPaginatedCallDynamic(
        'fetchTransfers',
        undefined,
        since,
        undefined,
        params,
        100,
      );
      // The currency and the limit were withheld from the pages, so they are applied here to the
      // joined list.
      return this.filterByCurrencySinceLimit(all, currency?.code, since, this.limitOfCaller(params, limit));
    }
    const terms = {
      fromAccount: this.translate(this.options.accountsByType, fromAccount),
      toAccount: this.translate(this.options.accountsByType, toAccount),
      startTime: since,
      pageSize: limit,
    };
    const [request, query] = this.handleUntilOption('endTime', terms, rest);
    const response = await this.apiV3PrivateGetAssetTransferRecord({ ...request, ...query });
    // The request names no currency; it comes into play only here, after the page has been
    // fetched.
    return this.parseTransfers(response.rows, currency, since, limit);
  }

  parseTransferStatus(status: Str): Str {
    // Only CONFIRMED is translated. Another status passes through unchanged, and undefined stays
    // undefined.
    return status === 'CONFIRMED' ? 'ok' : status;
  }

  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    // Accounts arrive as ids here, so they go through accountsById, the way back from the
    // accountsByType that the requests use.
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'transferId'),
      timestamp: this.safeInteger(raw, 'timestamp'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'asset'), currency),
      amount: this.safeNumber(raw, 'amount'),
      fromAccount: this.translate(this.options.accountsById, this.safeString(raw, 'fromAccount')),
      toAccount: this.translate(this.options.accountsById, this.safeString(raw, 'toAccount')),
      status: this.parseTransferStatus(this.safeString(raw, 'status')),
    });
  }

  override async fetchDepositAddressesByNetwork(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const request = { coin: currency.id, offset: 0, limit: 1000, recvWindow: this.options.recvWindow };
    const response = await this.walletsV1PrivateGetCapitalDepositAddress({ ...request, ...params });
    // Records without `addressWithPrefix` are dropped first, because parseDepositAddress takes the
    // address from that field and passes it to checkAddress.
    const usable = this.safeRecords(response.data, 'data').filter((raw) => raw.addressWithPrefix);
    // Keyed by the unified network code, which fetchDepositAddress needs to pick one address.
    return this.indexBy(this.parseDepositAddresses(usable, [currency.code], false), 'network');
  }

  override async fetchDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    // The network is taken out of the parameters, so the request covers the currency's networks
    // together and the choice is made below. Without one, the default network of the currency is
    // used.
    const [network, query] = this.handleNetworkCodeAndParams(params);
    const addresses = await this.fetchDepositAddressesByNetwork(code, query);
    return this.pickDepositAddress(addresses, code, network ?? this.defaultNetworkCode(code));
  }

  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    const code = this.safeCurrencyCode(this.safeString(raw, 'coin'), currency);
    return {
      info: raw,
      currency: code,
      network: this.networkIdToCode(this.safeString(raw, 'network'), code),
      address: this.checkAddress(this.safeText(raw, 'addressWithPrefix')),
      tag: this.safeText(raw, 'tag'),
    };
  }

  /** The parameter `walletType` ("funding", "standard", "perpetual", "spot") names the wallet that pays. */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const { currency, memo, network, query } = await this.prepareWithdrawal(code, address, tag, params, {
      tag: true,
      network: true,
    });
    // `type` wins over `walletType`, and `defaultType` stands in for a missing `type`: "spot" as
    // type with "fund" as walletType pays from spot, number 15. All three leave `rest`, since a
    // walletType left there would replace the number worked out below.
    const { defaultType, type = defaultType, walletType, ...rest } = query;
    const response = await this.walletsV1PrivatePostCapitalWithdrawApply({
      coin: currency.id,
      address,
      addressTag: memo,
      amount: this.currencyToPrecision(currency.code, amount),
      walletType: this.walletTypeOf(type ?? walletType),
      network: this.networkCodeToId(network?.toUpperCase(), currency.code),
      ...rest,
    });
    // The type is set after the spread, so it holds whatever transferType the answer has or lacks.
    return this.requireWithdrawalId({
      ...this.parseTransaction(this.recordOf(response.data), currency),
      type: 'withdrawal',
    });
  }

  private walletTypeOf(given: string | number | undefined): number {
    // With nothing given, only the options can answer, as the parameters passed here are empty.
    const wanted = given ?? this.handleOptionAndParams2({}, 'withdraw', 'type', 'walletType')[0];
    // A name must match exactly, while a number may come as text: 2 and '2' both give 2, and
    // 'fund' gives 1. An undefined value becomes NaN, which equals no number, and so finds
    // nothing.
    const known = Object.entries(walletTypes).find(
      ([name, number]) => wanted === name || Number(wanted) === number,
    );
    if (known) return known[1];
    // Among the options the type is mostly that of the markets, which says nothing of wallets.
    if (given === undefined) return walletTypes.spot;
    // Reached only when the caller named the wallet. An unknown one is refused before any request
    // is sent, whereas an unknown one from the options has already fallen back to spot.
    throw new BadRequest(
      `${this.id} withdraw() does not know the wallet ${given}, use one of ${Object.keys(walletTypes).join(', ')}`,
    );
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const terms = { coin: currency?.id, startTime: since, limit };
    const [request, query] = this.handleUntilOption('endTime', terms, params);
    const response = await this.spotV3PrivateGetCapitalDepositHisrec({ ...request, ...query });
    // The call itself tells that these are deposits, so the type is handed over with the records.
    // fetchWithdrawals does the same with its own type.
    return this.parseTransactions(response, currency, since, limit, { type: 'deposit' });
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const terms = { coin: currency?.id, startTime: since, limit };
    const [request, query] = this.handleUntilOption('endTime', terms, params);
    const response = await this.spotV3PrivateGetCapitalWithdrawHistory({ ...request, ...query });
    return this.parseTransactions(response, currency, since, limit, { type: 'withdrawal' });
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const networkId = this.safeText(raw, 'network');
    // The raw network id is compared with the code here, before it is turned into a unified
    // network further down.
    const code = this.codeWithoutNetwork(
      this.safeCurrencyCode(this.safeString(raw, 'coin'), currency),
      networkId,
    );
    const timestamp = this.safeInteger2(raw, 'insertTime', 'timestamp');
    // Read only where the record has neither numeric time. This one is text: it is parsed for the
    // timestamp and kept as it is for the datetime. With a numeric time, the datetime is handed on
    // as undefined.
    const appliedAt = timestamp === undefined ? this.safeText(raw, 'applyTime') : undefined;
    const address = this.safeString(raw, 'address');
    const tag = this.safeString(raw, 'addressTag');
    // The id may lie one level down in `data`. Only a transferType of '0' makes a deposit; a
    // missing one counts as a withdrawal, so callers that know the type state it themselves.
    return this.withDatetimes({
      info: raw,
      id: this.safeText(raw, 'id') ?? this.safeText(raw.data, 'id'),
      txid: this.safeString(raw, 'txId'),
      type: this.safeString(raw, 'transferType') === '0' ? 'deposit' : 'withdrawal',
      currency: code,
      network: this.networkIdToCode(networkId, code),
      amount: this.safeNumber(raw, 'amount'),
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      timestamp: timestamp ?? this.parse8601(appliedAt),
      datetime: appliedAt,
      address,
      addressTo: address,
      tag,
      tagFrom: tag,
      comment: this.safeString(raw, 'info'),
      fee: { currency: code, cost: this.safeNumber(raw, 'transactionFee') },
    });
  }

  /** Some records join coin and network, as in USDTTRC20. WETH on ETH only looks so. */
  private codeWithoutNetwork(code: Str, networkId: Str): Str {
    // USDTTRC20 on the network TRC20 contains the network's id, and cutting it leaves USDT. A code
    // equal to its network is left alone, as cutting would leave nothing of it.
    const isJoined = networkId !== undefined && code !== networkId && code?.includes(networkId);
    // A code that is itself a listed currency is real and stays whole, which is what keeps WETH
    // from becoming W. The code is defined wherever the lookup runs, because isJoined cannot be
    // true without one.
    if (!isJoined || this.safeDict(this.currencies, code!)) return code;
    return this.safeCurrencyCode(code!.replace(networkId, ''));
  }

  override async fetchDepositWithdrawFees(codes?: Strings, params: Dict = {}): Promise<DepositWithdrawFees> {
    await this.loadMarkets();
    // The fees are part of the currency records. Without credentials or in the sandbox
    // fetchCurrencies gives an empty record, so there are no fees to tell.
    const currencies = this.filterByArray(await this.fetchCurrencies(params), 'code', codes, false);
    return Object.fromEntries(
      currencies.map((currency) => [currency.code, this.parseDepositWithdrawFee(currency)]),
    );
  }

  /** Takes the unified record of a currency. */
  override parseDepositWithdrawFee({ networks }: Currency): DepositWithdrawFee {
    // The networks are keyed by unified code, so the key serves as the name and only the fee is
    // taken from each record.
    return this.feesOfChains(
      networks,
      this.entriesOf(networks).map(([network, { fee }]) => ({ network, fee })),
    );
  }
}
