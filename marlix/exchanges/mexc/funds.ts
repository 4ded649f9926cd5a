/*
 * Handles deposit addresses, deposits, withdrawals, transfers between accounts and their fees,
 * mostly through spot endpoints, with contract transfer history as the exception. Requests turn
 * the caller's network and account names into the exchange's ids, and the parse methods turn them
 * back. Several endpoints share one parser, which tells the shapes apart by the fields present.
 * Sending methods parse the answer and then pass it through a check for its id before returning
 * it.
 */
import { ArgumentsRequired, BadRequest, ExchangeError, InvalidAddress } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Currency,
  DepositAddress,
  DepositWithdrawFee,
  Dict,
  Int,
  Str,
  Strings,
  Transaction,
  Transfer,
} from '../../base/records.ts';
import { isSpotType } from './core.ts';
import { MexcDerivatives } from './derivatives.ts';

/**
 * Property names are strings, so a status of '5' finds the key 5. The numbers are not
 * interchangeable with those of withdrawals: 7 is 'failed' here but 'ok' there.
 */
const depositStatuses = {
  1: 'failed',
  2: 'pending',
  3: 'pending',
  4: 'pending',
  5: 'ok',
  6: 'pending',
  7: 'failed',
  8: 'failed',
  9: 'pending',
  10: 'failed',
  11: 'pending',
  12: 'ok',
};

const withdrawalStatuses = {
  1: 'pending',
  2: 'pending',
  3: 'pending',
  4: 'pending',
  5: 'pending',
  6: 'pending',
  7: 'ok',
  8: 'failed',
  9: 'canceled',
  10: 'pending',
};

const transferStatuses = { SUCCESS: 'ok', FAILED: 'failed', WAIT: 'pending' };

/**
 * Used for reading answers, where several ids fold into one name: SPOT and MAIN are both 'spot',
 * FUTURES and CONTRACT both 'swap'.
 */
const accountsById = { SPOT: 'spot', MAIN: 'spot', FUTURES: 'swap', CONTRACT: 'swap' };
/**
 * Used for sending a transfer. 'swap' and 'future' share one id, so a transfer read back later
 * shows 'swap' for either.
 */
const accountIds = { spot: 'SPOT', swap: 'FUTURES', future: 'FUTURES' };
/**
 * The transfer history takes two more names than `transfer` has in its table: 'futures', and
 * 'margin', which is looked up as SPOT.
 */
const accountIdsOfHistory = { ...accountIds, futures: 'FUTURES', margin: 'SPOT' };

/** Deposits, withdrawals, transfers and their fees. */
export class MexcFunds extends MexcDerivatives {
  /**
   * Without a network in `params` the request names none. The result is keyed by unified network
   * code, which `fetchDepositAddress` relies on for its lookup.
   */
  override async fetchDepositAddressesByNetwork(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [networkCode, query] = this.handleNetworkCodeAndParams(params);
    const network = networkCode && this.networkNameOf(networkCode, currency);
    const response = await this.spotPrivateGetCapitalDepositAddress({ coin: currency.id, network, ...query });
    return this.indexBy(this.parseDepositAddresses(response, undefined, false), 'network');
  }

  /** Deposit addresses go by the network's name, not by the short id that withdrawals take. */
  private networkNameOf(network: string, currency: Currency): string {
    // The currency's own network entry is preferred, because its raw `info` holds the name. If the
    // currency lists no such network, or the entry lacks a name, the general code-to-id table
    // steps in.
    const known = this.safeDict(currency.networks, this.networkIdToCode(network, currency.code));
    return this.safeString(known?.info, 'network') ?? this.networkCodeToId(network, currency.code);
  }

  override async fetchDepositAddress(code: string, params: Dict = {}) {
    const addresses = await this.fetchDepositAddressesByNetwork(code, params);
    const [network] = this.handleNetworkCodeAndParams(params);
    // The network is chosen in this order: the caller's, the configured default for the currency,
    // then the first one answered.
    const usual = this.safeString(this.options.defaultNetworks, code, Object.keys(addresses)[0]!);
    // The choice is turned into a unified code first, since the addresses are keyed by code. A
    // network without an address ends in `InvalidAddress`; none is created here.
    const address = this.safeDict(addresses, this.networkIdToCode(network ?? usual, code));
    if (address !== undefined) return address as DepositAddress;
    throw new InvalidAddress(
      `${this.id} fetchDepositAddress() cannot find a deposit address for ${code}, and network${network ?? ''}consider creating one using .createDepositAddress() method or in MEXC website`,
    );
  }

  override async createDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [networkCode, query] = this.handleNetworkCodeAndParams(params);
    // Unlike `fetchDepositAddress`, creation falls back on no default network: the caller must
    // name one.
    if (networkCode === undefined) {
      throw new ArgumentsRequired(`${this.id} createDepositAddress requires a \`network\` parameter`);
    }
    const request = { coin: currency.id, network: this.networkNameOf(networkCode, currency), ...query };
    const response = await this.spotPrivatePostCapitalDepositAddress(request);
    return this.checkDepositNetwork(
      this.parseDepositAddress(this.onlyRecordOf(response), currency),
      networkCode,
    );
  }

  /** Some answers come as a record or as a list of one. */
  private onlyRecordOf(response: Dict | Dict[]): Dict {
    // An empty list becomes an empty record, so the parsers find missing fields instead of failing
    // on undefined.
    return Array.isArray(response) ? (response[0] ?? {}) : response;
  }

  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    const code = this.safeCurrencyCode(this.safeString(raw, 'coin'), currency);
    return {
      currency: code,
      network: this.networkCodeOf(raw, code),
      address: this.safeText(raw, 'address')!,
      tag: this.safeText(raw, 'memo'),
      info: raw,
    };
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const terms = { coin: currency?.id, startTime: since, limit };
    const [request, rest] = this.handleUntilOption('endTime', terms, params);
    // The network is taken out of the params only when a currency is given, because it is sent as
    // part of the coin. Without a currency it stays in `rest` and goes out under its own name.
    const [network, query] = currency ? this.handleNetworkCodeAndParams(rest) : [undefined, rest];
    // Coin USDT with network id TRX is sent as 'USDT-TRX', the same joined form that
    // `parseTransaction` splits again.
    if (network !== undefined) request.coin += `-${this.networkCodeToId(network, currency?.code)}`;
    const deposits = await this.spotPrivateGetCapitalDepositHisrec({ ...request, ...query });
    return this.parseTransactions(deposits, currency, since, limit);
  }

  /**
   * Here the network is not joined to the coin as in `fetchDeposits`; if given, it simply travels
   * along with the other params.
   */
  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const terms = { coin: currency?.id, startTime: since, limit };
    const [request, query] = this.handleUntilOption('endTime', terms, params);
    const withdrawals = await this.spotPrivateGetCapitalWithdrawHistory({ ...request, ...query });
    return this.parseTransactions(withdrawals, currency, since, limit);
  }

  /** Only withdrawals have an id. Their amount includes the fee. */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    // The presence of an id decides the type, and the type in turn decides the status table and
    // how the amount is calculated. An answer with neither `id` nor `tranId` is treated as a
    // deposit.
    const id = this.safeString2(raw, 'id', 'tranId');
    const type = id === undefined ? 'deposit' : 'withdrawal';
    // The exchange writes coin and network as one: USDT-TRX.
    const [currencyId] = this.safeString(raw, 'coin')?.split('-') ?? [];
    const code = this.safeCurrencyCode(currencyId, currency);
    // Kept as text so that the fee can be subtracted exactly. A withdrawal of '10' with a fee of
    // '1' is reported as amount 9 and fee cost 1, while a deposit's amount stands as sent.
    const amount = this.safeString(raw, 'amount');
    const fee = this.safeString(raw, 'transactionFee');
    const address = this.safeString(raw, 'address');
    return this.withDatetimes({
      id,
      txid: this.safeString2(raw, 'transHash', 'txId'),
      timestamp: this.safeInteger2(raw, 'insertTime', 'applyTime'),
      network: this.networkCodeOf(raw, code),
      address,
      addressTo: address,
      tag: this.safeString(raw, 'memo'),
      type,
      amount: this.parseNumber(id === undefined ? amount : Precise.stringSub(amount, fee)),
      currency: code,
      status: this.parseTransactionStatusByType(this.safeString(raw, 'status'), type),
      updated: this.safeInteger(raw, 'updateTime'),
      comment: this.safeString(raw, 'remark'),
      fee: fee === undefined ? undefined : { cost: this.parseNumber(fee), currency: code },
      info: raw,
    });
  }

  /**
   * The type must be right, since the same number can mean opposite things: '7' is 'failed' for a
   * deposit and 'ok' for a withdrawal. Any type other than 'deposit' uses the withdrawal table.
   */
  parseTransactionStatusByType(status: Str, type: Str): Str {
    const statuses = type === 'deposit' ? depositStatuses : withdrawalStatuses;
    return this.translate(statuses, status);
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    // `internal` and `netWork` are taken out here so that neither reaches the exchange as a
    // leftover param.
    const [givenTag, { internal, netWork, ...given }] = this.handleWithdrawTagAndParams(tag, params);
    // Only the boolean true chooses the internal route; a text such as 'true' goes on as a network
    // withdrawal.
    if (internal === true) return this.withdrawToUser(code, amount, address, givenTag, given);
    // Both spellings of the network are accepted, and `network` wins if the two are given. The
    // request below uses the exchange's spelling, `netWork`.
    const { currency, memo, networkId, query } = await this.prepareWithdrawal(
      code,
      address,
      givenTag,
      { ...given, network: given.network ?? netWork },
      { tag: true, network: true },
    );
    const request = { coin: currency.id, address, amount, memo, netWork: networkId };
    const response = await this.spotPrivatePostCapitalWithdraw({ ...request, ...query });
    return this.requireWithdrawalId(this.parseTransaction(this.onlyRecordOf(response), currency));
  }

  /** Stays within the exchange, and so on no network. */
  private async withdrawToUser(code: string, amount: number, user: string, tag: Str, params: Dict) {
    // The receiver is a user's e-mail, UID or mobile number rather than a chain address, and the
    // call passes `address: false` where the network route asks for tag and network.
    const { currency, query } = await this.prepareWithdrawal(code, user, tag, params, { address: false });
    // Checked before posting, because the receiver's text alone does not say which kind of account
    // name it is. The value itself reaches the request through `query`.
    if (query.toAccountType === undefined) {
      throw new ArgumentsRequired(
        `${this.id} withdraw() requires a toAccountType parameter for internal transfer to be of: EMAIL | UID | MOBILE`,
      );
    }
    const request = { asset: currency.id, amount, toAccount: user, ...query };
    const response = await this.spotPrivatePostCapitalTransferInternal(request);
    return this.requireWithdrawalId(this.parseTransaction(this.onlyRecordOf(response), currency));
  }

  override async fetchTransfer(id: string, code?: Str, params: Dict = {}) {
    const [type, query] = this.handleMarketTypeAndParams('fetchTransfer', undefined, params);
    await this.loadMarkets();
    // Single transfers can be looked up for spot types only; another type is refused before the
    // lookup is sent.
    if (!isSpotType(type)) {
      throw new BadRequest(`${this.id} fetchTransfer() is not supported for ${type}`);
    }
    const request = { transact_id: id, ...query };
    const response = await this.spotPrivateGetAssetInternalTransferRecord(request);
    return this.parseTransfer(this.safeDict(response, 'data', {}));
  }

  override async fetchTransfers(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [type, afterType] = this.handleMarketTypeAndParams('fetchTransfers', undefined, params);
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // The two calls are chained: each takes its own name out of the params and passes on the rest,
    // so neither account is sent twice. Both accounts are required on the spot and on the contract
    // route alike.
    const [fromAccountType, afterFrom] = this.handleHistoryAccount('fromAccountType', afterType);
    const [toAccountType, query] = this.handleHistoryAccount('toAccountType', afterFrom);
    const accounts = { fromAccountType, toAccountType };
    // The contract history takes a page size but no start time from the arguments, so `since` is
    // handed only to `parseTransfers`. The spot history below sends `startTime` and, when an end
    // is given, `endTime`.
    if (!isSpotType(type)) {
      const request = { currency: currency?.id, page_size: limit, ...accounts, ...query };
      const response = await this.contractPrivateGetAccountTransferRecord(request);
      const transfers = this.safeList(response.data, 'resultList', []);
      return this.parseTransfers(transfers, currency, since, limit);
    }
    const terms = { startTime: since, size: limit, ...accounts };
    const [request, rest] = this.handleUntilOption('endTime', terms, query);
    const response = await this.spotPrivateGetCapitalTransfer({ ...request, ...rest });
    const transfers = this.safeList(this.onlyRecordOf(response), 'rows', []);
    return this.parseTransfers(transfers, currency, since, limit);
  }

  private handleHistoryAccount(name: string, params: Dict): [account: string, params: Dict] {
    const [account, query] = this.handleOptionAndParams(params, 'fetchTransfers', name);
    if (account !== undefined) return [this.translate(accountIdsOfHistory, account), query];
    throw new ArgumentsRequired(
      `${this.id} fetchTransfers() requires a ${name} parameter, one of "SPOT", "FUTURES"`,
    );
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
    // The types already demand both accounts, but a caller in plain JavaScript can leave one out.
    // Only undefined is caught here; the message offers the names spot, swap and future.
    for (const [name, account] of Object.entries({ fromAccount, toAccount })) {
      if (account === undefined) {
        throw new ExchangeError(`${this.id} ${name} must be one of ${Object.keys(accountIds).join(', ')}`);
      }
    }
    const fromAccountType = this.translate(accountIds, fromAccount);
    const toAccountType = this.translate(accountIds, toAccount);
    // `symbol` is separated from the other params because isolated margin needs the exchange's
    // market id in its place. If it stayed in `query`, the spread at the end of the request would
    // put the unified symbol back.
    const { symbol, ...query } = params;
    const isIsolated = [fromAccountType, toAccountType].includes('ISOLATED_MARGIN');
    if (isIsolated && symbol === undefined) {
      throw new ArgumentsRequired(`${this.id} transfer() requires a symbol argument for isolated margin`);
    }
    const response = await this.spotPrivatePostCapitalTransfer({
      asset: currency.id,
      amount,
      fromAccountType,
      toAccountType,
      symbol: isIsolated ? this.marketId(symbol) : symbol,
      ...query,
    });
    const sent = this.requireTransferId(this.parseTransfer(this.onlyRecordOf(response), currency));
    // Amount and accounts come from the arguments and replace what the parser read, so the caller
    // gets back the very names it passed in.
    return { ...sent, amount, fromAccount, toAccount };
  }

  /**
   * Serves the answer to a new transfer, the single lookup and both histories, which name the id,
   * time, currency and status differently. The alternatives are listed in order of preference.
   */
  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    const [fromId, toId] = this.accountsOfTransfer(raw);
    return this.withDatetimes({
      id: this.safeStringN(raw, ['transact_id', 'txid', 'tranId']),
      timestamp: this.safeInteger2(raw, 'createTime', 'timestamp'),
      currency: this.safeCurrencyCode(this.safeString2(raw, 'currency', 'asset'), currency),
      amount: this.safeNumber(raw, 'amount'),
      fromAccount: this.parseAccountId(fromId),
      toAccount: this.parseAccountId(toId),
      status: this.parseTransferStatus(this.safeStringN(raw, ['transact_state', 'state', 'status'])),
      info: raw,
    });
  }

  private accountsOfTransfer(raw: Dict): Str[] {
    const accounts = [this.safeString(raw, 'fromAccountType'), this.safeString(raw, 'toAccountType')];
    // Explicit account types count only as a pair. If one is missing, the other is dropped too and
    // both ends are worked out from `type` or from `from` and `to`.
    if (!accounts.includes(undefined)) return accounts;
    const type = this.safeString(raw, 'type');
    if (type === undefined) return [this.safeString(raw, 'from'), this.safeString(raw, 'to')];
    // Direction is seen from the contract account: 'IN' runs from MAIN to CONTRACT, which
    // `parseAccountId` turns into 'spot' to 'swap'. Any other type counts as the way back.
    return type === 'IN' ? ['MAIN', 'CONTRACT'] : ['CONTRACT', 'MAIN'];
  }

  parseAccountId(account: Str): Str {
    return this.translate(accountsById, account);
  }

  parseTransferStatus(status: Str): Str {
    return this.translate(transferStatuses, status);
  }

  override async fetchTransactionFees(codes?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    return this.parseTransactionFees(await this.spotPrivateGetCapitalConfigGetall(params), codes);
  }

  parseTransactionFees(response: Dict[], codes?: Strings): Dict {
    const withdraw: Dict = {};
    for (const raw of this.recordsOf(response)) {
      const currency = this.safeCurrency(this.safeString(raw, 'coin'));
      // Without `codes` every recognised currency is kept, while an empty list keeps none. Entries
      // whose coin yields no code are skipped, as there would be no key to store them under.
      if (currency.code && (codes === undefined || codes.includes(currency.code))) {
        withdraw[currency.code] = this.parseTransactionFee(raw, currency);
      }
    }
    return { withdraw, deposit: {}, info: response };
  }

  /** What a withdrawal costs on each network. */
  parseTransactionFee(raw: Dict, _currency?: Currency): Dict {
    const fees: Dict = {};
    for (const entry of this.safeRecords(raw, 'networkList')) {
      const network = this.translate(this.options.networks, this.safeString(entry, 'network'));
      // If two entries lead to the same network code, the later fee replaces the earlier one.
      if (network) fees[network] = this.safeNumber(entry, 'withdrawFee');
    }
    return fees;
  }

  /**
   * Asks the same endpoint as `fetchTransactionFees` but returns a fuller record per currency.
   * 'coin' tells the base parser which field holds the currency id.
   */
  override async fetchDepositWithdrawFees(codes?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.spotPrivateGetCapitalConfigGetall(params);
    return this.parseDepositWithdrawFees(response, codes, 'coin');
  }

  override parseDepositWithdrawFee(raw: Dict, currency?: Currency): DepositWithdrawFee {
    // `percentage` is left undefined, so the record does not claim whether the fee is a fixed
    // amount or a share. A coin without a network list gives no chains.
    const chains = this.safeList(raw, 'networkList', []).map((chain) => ({
      network: this.networkCodeOf(chain, currency?.code),
      fee: this.safeNumber(chain, 'withdrawFee'),
      percentage: undefined,
    }));
    return this.feesOfChains(raw, chains);
  }
}
