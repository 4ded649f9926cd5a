/*
 * Moves money into and out of the account and between its parts, borrows and repays, and reads the
 * fees of trades and withdrawals. The public calls turn codes and symbols into the exchange's ids,
 * send one request and hand the raw answer to a parse method. Deposits and withdrawals share one
 * reader; borrowing and repaying share one sender for cross and one for isolated margin. The
 * lookups need loaded markets, so loading comes first. Where a request is built here, the caller's
 * remaining params are spread last and replace built fields of the same name.
 */
import { ArgumentsRequired, BadRequest } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  BorrowInterest,
  Currency,
  DepositAddress,
  DepositWithdrawFee,
  Dict,
  Int,
  MarginLoan,
  Market,
  Num,
  Str,
  Strings,
  TradingFee,
  TradingFees,
  Transaction,
  Transfer,
} from '../../base/records.ts';
import { GatePositions } from './positions.ts';

const transactionStatuses = {
  PEND: 'pending',
  REQUEST: 'pending',
  DMOVE: 'pending',
  MANUAL: 'pending',
  VERIFY: 'pending',
  CANCELPEND: 'pending',
  PROCES: 'pending',
  EXTPEND: 'pending',
  SPLITPEND: 'pending',
  TRACK: 'pending',
  REVIEW: 'pending',
  FVERIFY: 'pending',
  LOCKED: 'pending',
  // Failed on the chain, and not yet settled.
  FAIL: 'pending',
  CANCEL: 'canceled',
  INVALID: 'failed',
  REJECT: 'failed',
  BLOCKED: 'failed',
  DONE: 'ok',
  DEP_CREDITED: 'ok',
  BCODE: 'ok',
};

/**
 * Keyed by the first letter of a transaction's id: "w123" is a withdrawal. Ids with "b" are not
 * looked up here, as the sign of their amount decides.
 */
const transactionTypes = { d: 'deposit', w: 'withdrawal' };

/**
 * Swaps and options share a prefix, so both read futures_maker_fee and futures_taker_fee, while
 * dated futures read delivery_maker_fee and delivery_taker_fee.
 */
const feePrefixes = { swap: 'futures_', future: 'delivery_', option: 'futures_' };

/** Deposits, withdrawals, transfers, loans and fees. Amounts are sent as they were given. */
export class GateFunds extends GatePositions {
  /**
   * Gives the addresses keyed by network code. Chains without a finished address are dropped
   * before parsing, because parseDepositAddress runs checkAddress on what it gets.
   */
  override async fetchDepositAddressesByNetwork(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const response = await this.privateWalletGetDepositAddress({ currency: currency.id, ...params });
    const received = this.safeCurrency(this.safeString(response, 'currency'), currency);
    // While an address is being made, its place is empty or holds a sentence.
    const chains = this.safeList(response, 'multichain_addresses', []).filter((chain) =>
      /^\S+$/.test(this.safeString(chain, 'address', '')),
    );
    // The currency has to be passed along: parseDepositAddress reads its code without a check, and
    // the network code depends on it too.
    const addresses = chains.map((chain) => this.parseDepositAddress(chain, received));
    // Two chains that map to the same network code would share a key, which leaves one of them.
    return this.indexBy(addresses, 'network');
  }

  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    return {
      info: raw,
      currency: currency!.code,
      network: this.networkIdToCode(this.safeString(raw, 'chain'), currency!.code),
      address: this.checkAddress(this.safeString(raw, 'address')),
      tag: this.safeString(raw, 'payment_id'),
    };
  }

  /**
   * Asks for the addresses on all networks and then chooses one here. The network is split off
   * from the params first, so the request goes out with the rest alone.
   */
  override async fetchDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const [network, rest] = this.handleNetworkCodeAndParams(params);
    const addresses = await this.fetchDepositAddressesByNetwork(code, rest);
    const currencyCode = this.currency(code).code;
    // The addresses are keyed by network code, so the caller's network is brought into that form
    // before the choice.
    const networkCode = this.knownNetworkCode(network, currencyCode);
    return addresses[this.selectNetworkCodeFromUnifiedNetworks(currencyCode, networkCode, addresses)]!;
  }

  /** The addresses by the exchange's own names of the chains. */
  async fetchNetworkDepositAddress(code: string, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    const currency = this.currency(code);
    const response = await this.privateWalletGetDepositAddress({ currency: currency.id, ...params });
    const receivedCode = this.safeCurrencyCode(this.safeString(response, 'currency'), currency);
    const chains: Dict[] = this.safeList(response, 'multichain_addresses', []);
    // A chain is left out when obtain_failed is a number other than zero; with 0, or without the
    // field, it stays. The addresses themselves are not tested here.
    const entries = chains
      .filter((chain) => !this.safeInteger(chain, 'obtain_failed'))
      .map((chain) => [
        chain.chain,
        {
          info: chain,
          code: receivedCode,
          currency: receivedCode,
          address: this.safeString(chain, 'address'),
          tag: this.safeString(chain, 'payment_id'),
        },
      ]);
    return Object.fromEntries(entries);
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchWalletHistory('fetchDeposits', code, since, limit, params);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchWalletHistory('fetchWithdrawals', code, since, limit, params);
  }

  /**
   * The method name does three jobs: it selects the option for paging, the endpoint, and the type
   * of transactions whose id does not tell it.
   */
  private async fetchWalletHistory(
    methodName: 'fetchDeposits' | 'fetchWithdrawals',
    code: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ): Promise<Transaction[]> {
    await this.loadMarkets();
    const [paginate, query] = this.handleOptionAndParams(params, methodName, 'paginate');
    if (paginate) {
      // Without an end in the params, upToNow sets one a minute after the exchange's present time,
      // so that the newest records fall inside the range.
      return this.fetchPaginatedCallDynamic(methodName, code, since, limit, this.upToNow(query));
    }
    const currency = code ? this.currency(code) : undefined;
    // The last argument asks for both ends. With a start of 1700000000 seconds and no end, the
    // request ends at 1702592000, which is 30 days later; a later end is cut to that. With an end
    // alone, the start is set 30 days before it. With neither, both stay out.
    const [range, rest] = this.prepareRange(since, limit, query, true);
    const request = { currency: currency?.id, ...range, ...rest };
    const response =
      methodName === 'fetchDeposits'
        ? await this.privateWalletGetDeposits(request)
        : await this.privateWalletGetWithdrawals(request);
    const usualType = methodName === 'fetchDeposits' ? 'deposit' : 'withdrawal';
    const transactions = this.parseTransactions(response, currency, since, limit);
    // Not every id begins with a letter that tells the type.
    return transactions.map((transaction) => ({ ...transaction, type: transaction.type ?? usualType }));
  }

  /**
   * Sends the withdrawal and parses the answer with the same method as the entries of the history,
   * so the amount in the result is likewise without the fee if the id marks a withdrawal.
   */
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
      { tag: true, network: true },
    );
    const networkCode = this.knownNetworkCode(network, currency.code);
    // For a known network code, the chain is the id listed under the currency's networks, or the
    // id from the preparation if there is none. Without a network code, soleNetworkId has to
    // supply the chain.
    const request = {
      currency: currency.id,
      address,
      amount: this.numberToString(amount),
      memo,
      chain: networkCode ? (currency.networks[networkCode]?.id ?? networkId) : this.soleNetworkId(currency),
    };
    const response = await this.privateWithdrawalsPostWithdrawals({ ...request, ...query });
    return this.requireWithdrawalId(this.parseTransaction(response, currency));
  }

  /**
   * Reads entries of both histories and the answer to a withdrawal. The type is settled before the
   * amount, since the fee is subtracted from withdrawals alone.
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const id = this.safeString(raw, 'id');
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency'));
    const signedAmount = this.safeString(raw, 'amount');
    const fee = this.safeString2(raw, 'fee', 'fee_amount');
    // Only gift codes, whose ids begin with "b", have an amount below zero.
    const typeOfCode = Precise.stringGt(signedAmount, '0') ? 'deposit' : 'withdrawal';
    // For an id with "b", an amount of "-5" makes a withdrawal of 5 and "5" a deposit of 5. Other
    // ids go by their first letter, and their amount keeps its sign.
    const type = id?.startsWith('b') ? typeOfCode : this.parseTransactionType(id?.[0]);
    const amount = id?.startsWith('b') ? Precise.stringAbs(signedAmount) : signedAmount;
    // The exchange's amount of a withdrawal includes the fee: "10" with a fee of "0.5" is reported
    // as 9.5, with the 0.5 under fee. Deposits keep the full amount.
    return this.withDatetimes({
      info: raw,
      id,
      txid: this.safeString(raw, 'txid'),
      timestamp: this.safeTimestamp(raw, 'timestamp'),
      network: this.networkIdToCode(this.safeStringUpper(raw, 'chain'), code),
      address: this.safeString(raw, 'address'),
      tag: this.safeString(raw, 'memo'),
      type,
      amount: this.parseNumber(type === 'withdrawal' ? Precise.stringSub(amount, fee) : amount),
      currency: code,
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      fee: { currency: code, cost: this.parseNumber(fee) },
    });
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  /**
   * A letter that is not in the table gives undefined, which lets fetchWalletHistory fill in the
   * type of the list it has asked for.
   */
  parseTransactionType(letter: Str): Str {
    return this.safeString(transactionTypes, letter ?? '');
  }

  /**
   * Either side may be an account name or the symbol of a spot pair, which stands for that pair's
   * isolated margin account. The pair is taken from the source, then from the target, then from
   * the params.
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
    // Both names of the pair are taken out here, so that the rest, which is spread last into the
    // request, cannot replace the pair that is worked out below.
    const { symbol, currency_pair = symbol, ...rest } = params;
    const from = this.readAccount(fromAccount);
    const to = this.readAccount(toAccount);
    const pair = from.pair ?? to.pair ?? (currency_pair && this.isolatedPair(symbol ?? currency_pair));
    const accounts = [from.account, to.account];
    if (accounts.includes('margin') && pair === undefined) {
      throw new ArgumentsRequired(
        `${this.id} transfer requires params["symbol"] for isolated margin transfers`,
      );
    }
    // Contract accounts are told apart by settlement currency, so the currency that is moved also
    // serves as settle when one side is such an account.
    const isOfContracts = accounts.includes('futures') || accounts.includes('delivery');
    // The pair is sent just for isolated margin. One given in the params of another transfer is
    // still looked up, and refused if it is no spot market, but it stays out of the request.
    const request = {
      currency: currency.id,
      amount: this.numberToString(amount),
      from: from.account,
      to: to.account,
      currency_pair: accounts.includes('margin') ? pair : undefined,
      settle: isOfContracts ? currency.id : undefined,
    };
    const response = await this.privateWalletPostTransfers({ ...request, ...rest });
    return this.requireTransferId(this.parseTransfer(response, currency));
  }

  /** An account by its name, or the isolated margin account of a pair by its symbol. */
  private readAccount(name: string): { account: string; pair?: string } {
    // Names are compared in lower case. Whatever the table does not hold is taken for a symbol, so
    // a misspelt account name ends up in the market lookup.
    const accounts = this.safeDict(this.options, 'accountsByType');
    const account = this.safeString(accounts, name.toLowerCase());
    return account === undefined ? { account: 'margin', pair: this.isolatedPair(name) } : { account };
  }

  /**
   * Gives the id of a spot market, such as BTC_USDT for BTC/USDT. Contracts are refused, since
   * isolated margin accounts belong to spot pairs.
   */
  private isolatedPair(symbol: string): string {
    const market = this.market(symbol);
    if (market.spot) return market.id;
    throw new BadRequest(`${this.id} transfer() supports isolated margin accounts of spot markets only`);
  }

  /**
   * The result carries the id and the currency that was passed in; amount, accounts and status are
   * not filled from the answer.
   */
  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    return { info: raw, id: this.safeString(raw, 'tx_id'), currency: currency?.code };
  }

  override async borrowCrossMargin(code: string, amount: number, params: Dict = {}) {
    return this.changeCrossLoan('borrow', code, amount, params);
  }

  override async repayCrossMargin(code: string, amount: number, params: Dict = {}) {
    return this.changeCrossLoan('repay', code, amount, params);
  }

  /** Cross margin is that of the unified account, whatever kind of account there is. */
  private async changeCrossLoan(type: string, code: string, amount: number, params: Dict) {
    await this.loadMarkets();
    // The endpoint is fixed, so unifiedAccount has nothing to choose here and is kept out of the
    // request.
    const request = { ...this.loanRequest(code, amount), type, ...this.omit(params, 'unifiedAccount') };
    return this.parseMarginLoan(await this.privateUnifiedPostLoans(request), this.currency(code));
  }

  override async borrowIsolatedMargin(symbol: string, code: string, amount: number, params: Dict = {}) {
    return this.changeIsolatedLoan('borrow', symbol, code, amount, params);
  }

  override async repayIsolatedMargin(symbol: string, code: string, amount: number, params: Dict = {}) {
    return this.changeIsolatedLoan('repay', symbol, code, amount, params);
  }

  /**
   * One endpoint serves both directions, and the type in the body tells borrowing from repaying.
   * Unlike a cross loan, the request names the pair.
   */
  private async changeIsolatedLoan(type: string, symbol: string, code: string, amount: number, params: Dict) {
    await this.loadMarkets();
    const request = { ...this.loanRequest(code, amount), currency_pair: this.marketId(symbol), type };
    const response = await this.privateMarginPostUniLoans({ ...request, ...params });
    return this.parseMarginLoan(response, this.currency(code));
  }

  /**
   * The part that cross and isolated loans have in common. It looks up the currency, so the
   * markets must be loaded before it is called.
   */
  private loanRequest(code: string, amount: number): Dict {
    return { currency: this.currency(code).id.toUpperCase(), amount: this.numberToString(amount) };
  }

  /**
   * Reads the answers of both kinds of loans. Without a currency_pair the symbol stays undefined.
   * The time may come in different units, which parseTime tells by length: 1700000000 counts as
   * seconds and becomes 1700000000000, while a value of 13 digits is taken as milliseconds.
   */
  parseMarginLoan(raw: Dict, currency?: Currency): MarginLoan {
    const pair = this.safeString(raw, 'currency_pair');
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'id'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'currency'), currency),
      amount: this.safeNumber(raw, 'amount'),
      symbol: pair && this.safeSymbol(pair, undefined, '_', 'spot'),
      timestamp: this.parseTime(this.safeString(raw, 'create_time')),
    });
  }

  override async fetchBorrowInterest(code?: Str, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const currency = code ? this.currency(code) : undefined;
    // Here a missing end of the range is not filled in, unlike in the wallet histories.
    const [range, ofRange] = this.prepareRange(since, limit, this.omit(params, 'unifiedAccount'));
    const [marginMode, rest] = this.handleMarginModeAndParams('fetchBorrowInterest', ofRange, 'cross');
    const request = { currency: currency?.id, ...range, ...rest };
    // The symbol narrows the request for isolated margin alone. Cross margin, which is assumed if
    // no mode is given, is asked for without a pair.
    const response =
      marginMode === 'isolated'
        ? await this.privateMarginGetUniInterestRecords({ currency_pair: market?.id, ...request })
        : await this.privateUnifiedGetInterestRecords(request);
    const interests = this.parseBorrowInterests(response, market);
    // The currency, start and limit are applied once more to the parsed records, whatever the
    // exchange has sent.
    return this.filterByCurrencySinceLimit(interests, currency?.code, since, limit);
  }

  /**
   * The margin mode is read from the record itself: one that names a pair is isolated, one without
   * is cross.
   */
  override parseBorrowInterest(raw: Dict, market?: Market): BorrowInterest {
    const pair = this.safeString(raw, 'currency_pair');
    return this.withDatetimes({
      info: raw,
      symbol: pair ? this.safeSymbol(pair, market, '_', 'spot') : undefined,
      currency: this.safeCurrencyCode(this.safeString(raw, 'currency')),
      interest: this.safeNumber(raw, 'interest'),
      interestRate: this.safeNumber(raw, 'actual_rate'),
      marginMode: pair ? 'isolated' : 'cross',
      timestamp: this.parseTime(this.safeString(raw, 'create_time')),
    });
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.privateWalletGetFee({ currency_pair: market.id, ...params });
    return this.parseTradingFee(response, market);
  }

  /**
   * Asks once, without a pair, and derives the fees of the markets from that single answer,
   * whereas fetchTradingFee names its market in the request.
   */
  override async fetchTradingFees(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseTradingFees(await this.privateWalletGetFee(params));
  }

  parseTradingFees(raw: Dict): TradingFees {
    return this.tradingFeesOfMarkets((market) => this.parseTradingFee(raw, market));
  }

  parseTradingFee(raw: Dict, market: Market): TradingFee {
    // The discount counts for spot markets alone, which then read gt_maker_fee and gt_taker_fee.
    // Contracts keep the rates of their product even when gt_discount is set.
    const hasDiscount = market.spot && this.safeBool(raw, 'gt_discount');
    const prefix = hasDiscount ? 'gt_' : this.safeString(feePrefixes, market.type, '');
    return {
      info: raw,
      symbol: market.symbol,
      maker: this.safeNumber(raw, `${prefix}maker_fee`),
      taker: this.safeNumber(raw, `${prefix}taker_fee`),
    };
  }

  override async fetchTransactionFees(codes?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateWalletGetWithdrawStatus(params);
    const fees: Dict = {};
    for (const raw of this.recordsOf(response)) {
      const code = this.safeCurrencyCode(this.safeString(raw, 'currency'));
      // Without a list of codes, all currencies are kept. Records whose currency yields no code
      // are passed over, as they would have no key in the result.
      if (!code || (codes && !codes.includes(code))) continue;
      // Fees by network take precedence over the single withdraw_fix. An empty table of chains
      // counts as present too and gives an empty object; the single fee steps in when the table is
      // missing.
      const byNetwork = this.withdrawalFeesByNetwork(raw, code);
      fees[code] = {
        info: raw,
        withdraw: byNetwork ?? this.safeNumber(raw, 'withdraw_fix'),
        deposit: undefined,
      };
    }
    return fees;
  }

  private withdrawalFeesByNetwork(raw: Dict, code: string): Dict | undefined {
    const byChain = this.safeDict(raw, 'withdraw_fix_on_chains');
    if (byChain === undefined) return undefined;
    // If two chains map to the same network code, the fee of the later one remains.
    const entries = Object.keys(byChain).map((chain) => [
      this.networkIdToCode(chain, code),
      this.safeNumber(byChain, chain),
    ]);
    return Object.fromEntries(entries);
  }

  override async fetchDepositWithdrawFees(codes?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    return this.parseDepositWithdrawFees(
      await this.privateWalletGetWithdrawStatus(params),
      codes,
      'currency',
    );
  }

  override parseDepositWithdrawFee(raw: Dict, currency?: Currency): DepositWithdrawFee {
    const fixed = this.safeDict(raw, 'withdraw_fix_on_chains', {});
    const percents = this.safeDict(raw, 'withdraw_percent_on_chains', {});
    // The two tables are merged for their keys alone, so a chain found in just one of them is
    // looked at too. A chain without a fixed fee is kept if its fee turns out to be a percentage,
    // and dropped otherwise.
    const chains = Object.keys({ ...fixed, ...percents }).flatMap((chain) => {
      const fee = this.withdrawalFee(this.safeNumber(fixed, chain), this.safeString(percents, chain));
      const network = this.networkIdToCode(chain, currency!.code);
      return chain in fixed || fee.percentage ? { network, ...fee } : [];
    });
    // The order matters: withdraw and deposit come from the fields for the currency as a whole and
    // replace anything feesOfChains gives under these names.
    return {
      ...this.feesOfChains(raw, chains),
      withdraw: this.withdrawalFee(
        this.safeNumber(raw, 'withdraw_fix'),
        this.safeString(raw, 'withdraw_percent'),
      ),
      deposit: { fee: this.safeNumber(raw, 'deposit'), percentage: false },
    };
  }

  /** A share is written as "0.5%". */
  private withdrawalFee(fixed: Num, percent: Str): { fee: Num; percentage: boolean } {
    // The share becomes a fraction: "0.5%" loses its sign and is divided by 100, which gives
    // 0.005. The division works on text, which avoids the rounding of binary fractions before the
    // final conversion.
    return this.feeOrShare(fixed, this.parseNumber(Precise.stringDiv(percent?.replace('%', ''), '100')));
  }
}
