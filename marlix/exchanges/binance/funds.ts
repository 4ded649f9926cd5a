/*
 * Reads deposits, withdrawals, deposit addresses and transfers between wallets, and starts
 * withdrawals and transfers. The public methods load the markets, turn unified codes and account
 * names into the exchange's own, and hand the answers to parseTransaction, parseDepositAddress or
 * parseTransfer. Deposits and withdrawals share one path, which marks each raw record with its
 * type before parsing, because a status number means different things for the two. Transfers
 * depend on account tables kept in the options, read in one direction to build a request and in
 * the other to parse an answer.
 */
import { ArgumentsRequired, BadRequest, ExchangeError } from '../../base/errors.ts';
import type { Currency, DepositAddress, Dict, Int, Str, Transaction, Transfer } from '../../base/records.ts';
import { BinanceOrders } from './orders.ts';

/**
 * 90 days are 7,776,000,000 milliseconds.
 */
const LONGEST_HISTORY_MS = 90 * 86_400_000;

/**
 * The keys are method names, because the paging helper is given the operation by name. The type
 * marks the raw records, transactionType tells the direction to the fiat endpoint, and the
 * endpoint serves the other currencies.
 */
const histories = {
  fetchDeposits: { type: 'deposit', transactionType: 0, endpoint: 'sapiGetCapitalDepositHisrec' },
  fetchWithdrawals: { type: 'withdrawal', transactionType: 1, endpoint: 'sapiGetCapitalWithdrawHistory' },
} as const;

/**
 * Fiat orders tell their status in words. These are spread into both tables below, so one lookup
 * serves words and numbers alike.
 */
const fiatStatuses = {
  Processing: 'pending',
  Failed: 'failed',
  Successful: 'ok',
  Finished: 'ok',
  Refunding: 'canceled',
  Refunded: 'canceled',
  'Refund Failed': 'failed',
  Expired: 'canceled',
};

/**
 * The type must be known before a number can be read: '1' is a finished deposit but a canceled
 * withdrawal, and '2' is a failed deposit but a pending withdrawal.
 */
const statusesByType: Dict = {
  deposit: {
    '0': 'pending',
    '1': 'ok',
    '2': 'failed',
    '6': 'ok',
    '7': 'failed',
    '8': 'pending',
    ...fiatStatuses,
  },
  withdrawal: {
    '0': 'pending',
    '1': 'canceled',
    '2': 'pending',
    '3': 'failed',
    '4': 'pending',
    '5': 'failed',
    '6': 'ok',
    ...fiatStatuses,
  },
};

const transferStatuses = { CONFIRMED: 'ok', PENDING: 'pending', FAILED: 'failed' };

/** No transfer leads from these to isolated margin, or back. */
const farFromIsolated = new Set(['UMFUTURE', 'CMFUTURE', 'FUNDING', 'OPTION']);

/** Money that comes, goes or changes accounts. */
export class BinanceFunds extends BinanceOrders {
  /** Those of a fiat currency, or all of them with `params.fiat`, are listed apart. */
  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionHistory('fetchDeposits', code, since, limit, params);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionHistory('fetchWithdrawals', code, since, limit, params);
  }

  /**
   * Pages are dealt with first; otherwise one request goes either to the fiat orders or to the
   * endpoint of the operation. Both kinds of answer then meet in parseTransactions.
   */
  private async fetchTransactionHistory(
    operation: keyof typeof histories,
    code: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<Transaction[]> {
    await this.loadMarkets();
    if (this.wantsPages(operation, params)) {
      return this.fetchPaginatedCallDynamic(operation, code, since, limit, params);
    }
    const { type, transactionType, endpoint } = histories[operation];
    const currency = this.currencyOrNull(code);
    // The flags fiat and fiatOnly are taken out so that they are not sent to the exchange. That is
    // why isOfFiat below is given the untouched params.
    const [until, { fiat: _fiat, fiatOnly, ...query }] = this.handleParamInteger(params, 'until');
    let records;
    if (this.isOfFiat(currency?.code, params)) {
      // The limit is not sent with fiat orders; it takes effect only when parseTransactions gets
      // it.
      const request = { transactionType, beginTime: since, endTime: until };
      records = await this.loadFiatOrders(operation, { ...request, ...query });
    } else {
      // Without a start, the exchange would count it from now. The range must be shorter than the longest one.
      const startTime = since ?? (until ? until - LONGEST_HISTORY_MS + 1 : undefined);
      // With a start, the end is at most 90 days later: since 0 and until at 200 days gives an end
      // at day 90, and later records need another call. With only an end, the start lies one
      // millisecond less than 90 days before it.
      const endTime = since === undefined ? until : Math.min(since + LONGEST_HISTORY_MS, until ?? Infinity);
      records = await this[endpoint]({ coin: currency?.id, startTime, endTime, limit, ...query });
    }
    // The type is written last, so it replaces one that the record may bring. parseTransaction
    // then need not derive it from transactionType.
    const typed = this.recordsOf(records).map((raw) => ({ ...raw, type }));
    return this.parseTransactions(typed, currency, since, limit);
  }

  protected async loadFiatOrders(operation: string, request: Dict): Promise<Dict[] | undefined> {
    return this.safeList(await this.sapiGetFiatOrders(request), 'data');
  }

  /**
   * Only the exact value true counts as the flag. Without a code, the flag alone decides.
   */
  protected isOfFiat(code: Str, { fiat }: Dict): boolean {
    return fiat === true || Boolean(code && this.safeValue(this.options.legalMoney, code));
  }

  parseTransactionStatusByType(status: Str, type?: Str): Str {
    return this.translate(this.safeDict(statusesByType, type ?? ''), status);
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const givenType = this.safeText(raw, 'type');
    const direction = this.safeText(raw, 'transactionType');
    // A type given by the caller wins. Otherwise transactionType '0' means a deposit and another
    // value a withdrawal; if that is absent too, the type stays undefined.
    const type = givenType ?? (direction && (direction === '0' ? 'deposit' : 'withdrawal'));
    const ownCode = this.safeCurrencyCode(this.safeString2(raw, 'coin', 'fiatCurrency'), currency);
    const isFiatOrder = givenType === undefined && direction !== undefined;
    // Only a record without a type of its own, but with a transactionType, has its currency
    // translated as legal money. Records that fetchTransactionHistory has marked keep their code.
    const code = isFiatOrder ? this.translate(this.options.legalMoneyCurrenciesById, ownCode) : ownCode;
    const address = this.safeString(raw, 'address');
    const tag = this.safeString(raw, 'addressTag');
    const transferType = this.safeInteger(raw, 'transferType');
    const fee = this.safeNumber2(raw, 'transactionFee', 'totalFee');
    // A txid "Internal transfer 123" becomes "123". The time is taken from the numeric fields
    // first and parsed from applyTime only if they are missing. A transferType of 0 gives internal
    // false, another number true, and none leaves it undefined. A missing fee gives no fee object
    // rather than one without a cost.
    return this.withDatetimes({
      info: raw,
      id: this.safeString2(raw, 'id', 'orderNo'),
      txid: this.safeString(raw, 'txId')?.replace('Internal transfer ', ''),
      timestamp: this.safeInteger2(raw, 'insertTime', 'createTime') ?? this.parse8601(raw.applyTime),
      network: this.networkIdToCode(this.safeString(raw, 'network'), code),
      address,
      addressTo: address,
      addressFrom: undefined,
      tag,
      tagTo: tag,
      tagFrom: undefined,
      type,
      amount: this.safeNumber(raw, 'amount'),
      currency: code,
      status: this.parseTransactionStatusByType(this.safeString(raw, 'status'), type),
      updated: this.safeInteger2(raw, 'successTime', 'updateTime'),
      internal: transferType === undefined ? undefined : transferType !== 0,
      comment: undefined,
      fee: fee === undefined ? undefined : { currency: code, cost: fee },
    });
  }

  /** The amount is cut to the precision of `params.network`, else of the currency. */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const { currency, memo, network, networkId, query } = await this.prepareWithdrawal(
      code,
      address,
      tag,
      params,
      {
        tag: true,
        network: true,
      },
    );
    // The remaining params are spread last, so a field given there replaces the one worked out
    // here.
    const response = await this.sapiPostCapitalWithdrawApply({
      coin: currency.id,
      address,
      addressTag: memo,
      network: networkId,
      amount: this.currencyToPrecision(currency.code, amount, this.knownNetworkCode(network, currency.code)),
      ...query,
    });
    return this.requireWithdrawalId(this.parseTransaction(this.recordOf(response), currency));
  }

  override async fetchDepositAddress(code: string, params: Dict = {}): Promise<DepositAddress> {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [network, query] = this.handleNetworkCodeAndParams(params);
    const request = { coin: currency.id, network: this.networkCodeToId(network, currency.code) };
    const response = await this.sapiGetCapitalDepositAddress({ ...request, ...query });
    const address = this.parseDepositAddress(this.recordOf(response), currency);
    // The network asked for is preferred, as parseDepositAddress can only infer one from the
    // explorer link.
    return { ...address, network: this.knownNetworkCode(network, currency.code) ?? address.network };
  }

  /** The answer does not name its network, but links to the address in that network's explorer. */
  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency'), currency);
    return {
      info: raw,
      currency: code,
      network: this.getNetworkCodeByNetworkUrl(code, this.safeText(raw, 'url')),
      address: this.checkAddress(this.safeText(raw, 'address')),
      tag: this.safeText(raw, 'tag'),
    };
  }

  /** The last network of the currency whose explorer the link leads to. */
  getNetworkCodeByNetworkUrl(code: string, url?: Str): Str {
    if (url === undefined) return undefined;
    // Networks without a contractAddressUrl have no explorer to compare and are passed over. The
    // base ends in a slash, so a host that merely begins with the same letters does not match.
    return this.entriesOf(this.currency(code).networks).findLast(([, { info }]) => {
      const explorer = this.getBaseDomainFromUrl(this.safeString(info, 'contractAddressUrl'));
      return explorer !== undefined && url.startsWith(explorer);
    })?.[0];
  }

  /** "https://host/" of "https://host/path". */
  getBaseDomainFromUrl(url: Str): Str {
    // Splitting at slashes gives the scheme, an empty piece, the host and then the path, hence the
    // skipped second item. Text with fewer than two slashes has no host and gives undefined.
    const [scheme, , host] = url?.split('/') ?? [];
    return host === undefined ? undefined : `${scheme}//${host}/`;
  }

  /**
   * An isolated margin account is named by its symbol, or by "isolated" and `params.symbol`. `params.type` is the
   * exchange's own name of a transfer, such as "MAIN_FUNDING", and stands for both accounts.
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
    // With params.type the two account names are not looked at, so params must then also bring
    // fromSymbol or toSymbol where the transfer needs them.
    const response = await this.sapiPostAssetTransfer({
      asset: currency.id,
      amount: this.currencyToPrecision(currency.code, amount),
      ...(params.type ? params : this.transferFields(fromAccount, toAccount, params)),
    });
    return this.requireTransferId(this.parseTransfer(this.recordOf(response), currency));
  }

  /**
   * Builds the exchange's transfer name and the symbols of isolated accounts. The symbol is taken
   * out of params because it is sent only as fromSymbol or toSymbol.
   */
  private transferFields(fromAccount: string, toAccount: string, params: Dict): Dict {
    const { symbol, type, ...query } = params;
    const marketId = this.marketOrNull(symbol)?.id;
    // The bare word "isolated" does not say which market's account is meant, so it is refused
    // unless params.symbol names one.
    const walletOf = (account: string, role: string) => {
      const wallet = this.convertTypeToAccount(account).toUpperCase();
      if (wallet !== 'ISOLATED' || marketId !== undefined) return wallet;
      throw new ArgumentsRequired(
        `${this.id} transfer () requires params["symbol"] when ${role} is ${account}`,
      );
    };
    const wallets = [walletOf(fromAccount, 'fromAccount'), walletOf(toAccount, 'toAccount')];
    // Whatever is not a key of accountsById counts as isolated, which is how a market id given as
    // an account is recognised. An ordinary wallet must therefore be listed there, or it would be
    // taken for a symbol.
    const isIsolated = (wallet: string) => !Object.hasOwn(this.options.accountsById, wallet);
    if (wallets.some(isIsolated) && wallets.some((wallet) => farFromIsolated.has(wallet))) {
      throw new BadRequest(
        `${this.id} transfer () does not allow transfers between ${fromAccount} and ${toAccount}`,
      );
    }
    // The exchange spells it one way beside the spot wallet, and another beside margin accounts.
    const isolated = wallets.includes('MAIN') ? 'ISOLATED_MARGIN' : 'ISOLATEDMARGIN';
    // Between two isolated accounts each keeps its own symbol, and only the bare word takes that
    // of params. Beside an ordinary wallet, params.symbol goes before the account's own name. From
    // MAIN to ISOLATED with the market id BTCUSDT, this gives the type MAIN_ISOLATED_MARGIN, no
    // fromSymbol and the toSymbol BTCUSDT.
    const [fromSymbol, toSymbol] = wallets.map((wallet) => {
      if (!isIsolated(wallet)) return undefined;
      return wallets.every(isIsolated) && wallet !== 'ISOLATED' ? wallet : (marketId ?? wallet);
    });
    const names = wallets.map((wallet) => (isIsolated(wallet) ? isolated : wallet));
    return { type: names.join('_'), fromSymbol, toSymbol, ...query };
  }

  /** The type 1 leads from spot into USDⓈ-M futures and 2 back; 3 leads into COIN-M futures and 4 back. */
  async futuresTransfer(code: string, amount: number, type: number, params: Dict = {}): Promise<Transfer> {
    // Written as a negation so that NaN and undefined are refused too, as every comparison with
    // them is false.
    if (!(type >= 1 && type <= 4)) throw new ArgumentsRequired(`${this.id} type must be between 1 and 4`);
    this.checkRequiredArgument('futuresTransfer', amount, 'amount');
    await this.loadMarkets();
    const currency = this.currency(code);
    // The amount goes out as given, whereas transfer cuts it to the precision of the currency.
    const response = await this.sapiPostFuturesTransfer({ asset: currency.id, amount, type, ...params });
    return this.requireTransferId(this.parseTransfer(this.recordOf(response), currency));
  }

  /** One direction at a time: `params.fromAccount` and `toAccount`. With `params.internal`, those of Binance Pay. */
  override async fetchTransfers(
    code?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Transfer[]> {
    await this.loadMarkets();
    const { internal, ...others } = params;
    // Payments with internal set to true are not paged here; they go straight to a single request.
    if (internal !== true && this.wantsPages('fetchTransfers', others)) {
      return this.fetchPaginatedCallDynamic('fetchTransfers', code, since, limit, others);
    }
    const currency = this.currencyOrNull(code);
    const [endTime, { type, fromAccount, toAccount, ...query }] = this.handleParamInteger(others, 'until');
    // The two endpoints name the limit differently: limit for payments, size for wallet transfers.
    // The account names are checked only when no type is given, because transferTypeOf runs only
    // then.
    const response =
      internal === true
        ? await this.sapiGetPayTransactions({ startTime: since, endTime, limit, ...query })
        : await this.sapiGetAssetTransfer({
            type: type ?? this.transferTypeOf(fromAccount, toAccount),
            startTime: since,
            endTime,
            size: limit,
            ...query,
          });
    return this.parseTransfers(this.safeList2(response, 'rows', 'data'), currency, since, limit);
  }

  /**
   * Joins the wallets of both accounts with an underscore. An account missing from accountsByType
   * raises an error that lists the accepted names.
   */
  private transferTypeOf(fromAccount: Str, toAccount: Str): string {
    const { accountsByType } = this.options;
    const walletOf = (account: string, role: string) => {
      const wallet = this.safeString(accountsByType, account);
      if (wallet !== undefined) return wallet;
      throw new ExchangeError(
        `${this.id} ${role} parameter must be one of ${Object.keys(accountsByType).join(', ')}`,
      );
    };
    const from = walletOf(fromAccount ?? this.handleType('fetchTransfers', {})[0], 'fromAccount');
    // Without a destination, money is taken to go from the futures wallet to spot, and from
    // elsewhere to futures.
    const to = toAccount ?? (from === accountsByType.future ? 'spot' : 'future');
    return `${from}_${walletOf(to, 'toAccount')}`;
  }

  parseTransferStatus(status: Str): Str {
    return this.translate(transferStatuses, status);
  }

  /** A payment of Binance Pay goes from user to user, not from wallet to wallet. */
  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    const wallets = this.safeString(raw, 'type')?.split('_') ?? [];
    // The presence of walletType marks a payment, whose parties are account ids. Otherwise the
    // type is split, so "MAIN_FUNDING" gives the names for MAIN and FUNDING; a record without a
    // type leaves both accounts undefined.
    const [fromAccount, toAccount] =
      this.safeInteger(raw, 'walletType') === undefined
        ? wallets.map((wallet) => this.translate(this.options.accountsById, wallet))
        : [raw.payerInfo, raw.receiverInfo].map((user) => this.safeString(user, 'accountId'));
    return this.withDatetimes({
      info: raw,
      id: this.safeString2(raw, 'tranId', 'transactionId'),
      timestamp: this.safeInteger2(raw, 'timestamp', 'transactionTime'),
      currency: this.safeCurrencyCode(this.safeString2(raw, 'asset', 'currency'), currency),
      amount: this.safeNumber(raw, 'amount'),
      fromAccount,
      toAccount,
      status: this.parseTransferStatus(this.safeString(raw, 'status')),
    });
  }
}
