/*
 * Reads balances, deposits, withdrawals, withdrawal fees and transfers, and sends withdrawals and
 * transfers. The methods that call the exchange load the markets first, because currencies are
 * looked up there, then build a request and hand the answer to a parser. Balances come from spot,
 * `fapi` or `dapi` by account type, whereas transfers go through `fapi` in both directions.
 * Parameters of the caller are spread last into the requests and so win over the defaults.
 */
import type { Currency, Dict, Int, Str, Strings, Transaction, Transfer } from '../../base/records.ts';
import { BitrueOrders } from './orders.ts';

/**
 * The finished status differs by type, 1 for deposits and 5 for withdrawals. The two list methods
 * ask for these same numbers by default.
 */
const statusesByType = {
  deposit: { '0': 'pending', '1': 'ok' },
  withdrawal: { '0': 'pending', '5': 'ok', '6': 'canceled' },
};

const transferStatuses = { '0': 'pending', '1': 'ok', '2': 'failed' };

/** Each has a list of its own. */
const transferTypes = ['wallet_to_contract', 'contract_to_wallet'];

/** What transfers call the spot account. */
const namesOfWallet = ['wallet', 'funding', 'fund'];

/** Balances, and money that comes, goes or changes accounts. */
export class BitrueFunds extends BitrueOrders {
  /** With `params.type` "swap" that of the linear perpetuals, or of the inverse ones by `subType`. */
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    // Type and subtype are taken out one after the other, and only what remains in `query` is
    // sent.
    const [type, others] = this.handleMarketTypeAndParams('fetchBalance', undefined, params);
    const [subType, query] = this.handleSubTypeAndParams('fetchBalance', undefined, others);
    // Whatever isn't `swap` is read as spot below, so the type has to be checked before that
    // branch.
    this.checkAccountType('fetchBalance', type, ...namesOfWallet);
    if (type !== 'swap') return this.parseBalance(await this.spotV1PrivateGetAccount(query));
    // Only "inverse" leads to `dapi`; a missing subtype means the linear account.
    const response = await this[`${subType === 'inverse' ? 'dapi' : 'fapi'}V2PrivateGetAccount`](query);
    // Perpetuals wrap the account in `data`, while spot answers with the account itself. The empty
    // default spares `parseBalance` from reading fields of undefined.
    return this.parseBalance(this.safeDict(this.recordOf(response), 'data', {}));
  }

  /**
   * Reads two shapes. Spot lists `balances` with `free` and `locked`, perpetuals list `account`
   * with `accountLock` and `accountNormal`. Either way two of the three amounts are known and the
   * third stays undefined when it reaches `safeBalance`.
   */
  override parseBalance(account: Dict) {
    const balance = { info: account, timestamp: this.safeInteger(account, 'updateTime') };
    for (const raw of this.recordsOf(this.safeList2(account, 'balances', 'account'))) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString2(raw, 'asset', 'marginCoin')), {
        free: this.safeString(raw, 'free'),
        used: this.safeString2(raw, 'locked', 'accountLock'),
        // What is locked is a part of it.
        total: this.safeString(raw, 'accountNormal'),
      });
    }
    return this.safeBalance(balance);
  }

  /** Requires a code. Only finished ones, unless `params.status` asks for others. */
  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    this.checkRequiredArgument('fetchDeposits', code, 'code');
    await this.loadMarkets();
    const currency = this.currency(code);
    const terms = { coin: currency.id, status: 1, startTime: since, limit };
    // An `until` among the parameters goes out as `endTime`.
    const [request, query] = this.handleUntilOption('endTime', terms, params);
    const response = await this.spotV1PrivateGetDepositHistory({ ...request, ...query });
    return this.parseTransactions(this.safeList(response, 'data'), currency, since, limit);
  }

  /** Requires a code. Only finished ones, unless `params.status` asks for others. */
  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    this.checkRequiredArgument('fetchWithdrawals', code, 'code');
    await this.loadMarkets();
    const currency = this.currency(code);
    const terms = { coin: currency.id, status: 5, startTime: since, limit };
    const [request, query] = this.handleUntilOption('endTime', terms, params);
    const response = await this.spotV1PrivateGetWithdrawHistory({ ...request, ...query });
    return this.parseTransactions(this.safeList(response, 'data'), currency);
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const sends = { tag: true, network: true };
    const { currency, memo, networkId, query } = await this.prepareWithdrawal(
      code,
      address,
      tag,
      params,
      sends,
    );
    // A network chosen by the caller comes first; the currency's sole one is looked up only
    // without it.
    const chainName = networkId ?? this.soleNetworkId(currency);
    const request = { coin: currency.id, amount, addressTo: address, chainName, tag: memo };
    const response = await this.spotV1PrivatePostWithdrawCommit({ ...request, ...query });
    const withdrawal = this.parseTransaction(this.recordOf(response.data), currency);
    // A short answer without `payAmount` and `ctime` would be taken for a deposit by
    // `parseTransaction`, so the type is set here. A withdrawal without an id can't be followed
    // up, hence the last check.
    return this.requireWithdrawalId({ ...withdrawal, type: 'withdrawal' });
  }

  /**
   * The type picks the table, so it must be settled first: '5' gives `ok` for a withdrawal but has
   * no entry for a deposit.
   */
  parseTransactionStatusByType(status: Str, type?: Str): Str {
    return this.translate(this.safeDict(statusesByType, type ?? ''), status);
  }

  /** An underscore joins address and tag where there is a `tagType`, and likewise currency and chain. */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const addressAndTag = (key: string): Str[] => {
      const text = this.safeString(raw, key);
      // Splits at the first underscore only: "abc_12_3" gives "abc" and "12_3". Without a
      // `tagType` the text stays whole, since an underscore may then belong to the address, and
      // the tag is undefined.
      return (this.safeText(raw, 'tagType') && text?.split(/_(.*)/s)) || [text];
    };
    const [address, tag] = addressAndTag('addressTo');
    const [addressFrom, tagFrom] = addressAndTag('addressFrom');
    // "usdt_erc20" gives the currency id "usdt" and the chain "erc20", reported as ERC20. Without
    // an underscore the network stays undefined.
    const [currencyId, chain] = this.safeString2(raw, 'symbol', 'coin')?.split('_') ?? [];
    const code = this.safeCurrencyCode(currencyId, currency);
    // Records don't name their type. One of the two fields is enough to make it a withdrawal.
    const type = raw.payAmount === undefined && raw.ctime === undefined ? 'deposit' : 'withdrawal';
    // Compared with undefined further down, so a fee of 0 still gets its record.
    const fee = this.safeNumber(raw, 'fee');
    return this.withDatetimes({
      id: this.safeString2(raw, 'id', 'withdrawId'),
      txid: this.safeString(raw, 'txid'),
      timestamp: this.safeInteger(raw, 'createdAt'),
      updated: this.safeInteger(raw, 'updatedAt'),
      network: chain?.toUpperCase(),
      address,
      addressTo: address,
      addressFrom,
      tag,
      tagTo: tag,
      tagFrom,
      type,
      amount: this.safeNumber(raw, 'amount'),
      currency: code,
      status: this.parseTransactionStatusByType(this.safeString(raw, 'status'), type),
      internal: false,
      comment: undefined,
      fee: fee === undefined ? undefined : { currency: code, cost: fee },
      info: raw,
    });
  }

  override async fetchDepositWithdrawFees(codes?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The fees come with the general exchange information, in its list of `coins`.
    const response = await this.spotV1PublicGetExchangeInfo(params);
    return this.parseDepositWithdrawFees(this.safeList(response, 'coins'), codes, 'coin');
  }

  override parseDepositWithdrawFee(raw: Dict, currency?: Currency) {
    // One coin can have several chains, each with its own withdrawal fee; `feesOfChains` joins
    // them into one entry.
    const chains = this.safeRecords(raw, 'chainDetail').map((chain) => ({
      network: this.networkIdToCode(this.safeString(chain, 'chain'), currency?.code),
      fee: this.safeNumber(chain, 'withdrawFee'),
    }));
    return this.feesOfChains(raw, chains);
  }

  /** Between "spot" and "swap". The result has no id, and the exchange's names for both: "wallet" and "contract". */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [from, to] = [fromAccount, toAccount].map((name) =>
      this.translate(this.options.accountsByType, name),
    );
    // From "spot" to "swap" the type becomes "wallet_to_contract". If either name is missing, no
    // type is made up from the other.
    const request = {
      coinSymbol: currency.id,
      amount: this.currencyToPrecision(currency.code, amount),
      transferType: from && to && `${from}_to_${to}`,
      ...params,
    };
    const response = await this.fapiV2PrivatePostFuturesTransfer(request);
    // Must come before parsing: `parseTransfer` reports `ok` where a record has no status, so
    // success has to be proved by the code first.
    this.requireProof('transfer', this.isSuccess(response));
    // The answer need not repeat what was asked for.
    const info = this.recordOf(response.data);
    // Fields of the answer win over those of the request. The outer `info` then replaces the
    // merged record, so the caller sees only what the exchange sent.
    return { ...this.parseTransfer({ ...request, ...info }, currency), info };
  }

  /** `params.type` is "wallet_to_contract" or "contract_to_wallet"; without it both come. Also reads `until`. */
  override async fetchTransfers(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const [type, others] = this.handleParamString2(params, 'type', 'transferType');
    const terms = { coinSymbol: currency?.id, beginTime: since, limit };
    const [request, query] = this.handleUntilOption('endTime', terms, others);
    // One request for each type, all started at once. If one fails, the whole call fails.
    const lists = (type ? [type] : transferTypes).map(async (transferType) => {
      const ofWay = { transferType, ...request, ...query };
      const response = await this.fapiV2PrivateGetFuturesTransferHistory(ofWay);
      return this.parseTransfers(this.safeList(response, 'data'), currency, since, limit);
    });
    // The joined lists follow one another by type, so they have to be sorted by time again.
    return this.sortBy((await Promise.all(lists)).flat(), 'timestamp');
  }

  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    // "contract_to_wallet" gives "contract" and "wallet". Without a type both accounts stay
    // undefined.
    const [fromAccount, toAccount] = this.safeString(raw, 'transferType')?.split('_to_') ?? [];
    return this.withDatetimes({
      id: undefined,
      timestamp: this.safeInteger(raw, 'ctime'),
      currency: currency?.code,
      amount: this.safeNumber(raw, 'amount'),
      fromAccount,
      toAccount,
      status: this.translate(transferStatuses, this.safeString(raw, 'status')) ?? 'ok',
      info: raw,
    });
  }
}
