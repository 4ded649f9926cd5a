/*
 * Handles the account side of the exchange: balances, trading fees, withdrawals, deposit addresses
 * and the history of transfers. It sits at the end of a class chain that adds orders on top of
 * market data, and takes its market and currency lookups from there. A fetching method loads the
 * markets first, because ids and codes are resolved against them, then calls a private endpoint
 * and hands the raw answer to a parser. Deposits and withdrawals share one request path and one
 * parser, which cannot tell them apart, so the caller supplies the type.
 */
import { BadRequest, InvalidAddress } from '../../base/errors.ts';
import type {
  Currency,
  DepositAddress,
  Dict,
  Int,
  Market,
  Str,
  TradingFee,
  TradingFees,
  Transaction,
} from '../../base/records.ts';
import { CoinsphOrders } from './orders.ts';

/**
 * Codes 0 and 3 both count as pending. The numeric keys are strings at run time, so a status read
 * as the text "1" finds "ok".
 */
const transactionStatuses = { 0: 'pending', 1: 'ok', 2: 'failed', 3: 'pending' };

/** Coins.ph: Philippine spot markets. Withdrawals and deposit addresses need the parameter `network`. */
export class coinsph extends CoinsphOrders {
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseBalance(await this.privateGetOpenapiV1Account(params));
  }

  override parseBalance(response: Dict) {
    const balance = { info: response };
    for (const raw of this.safeRecords(response, 'balances')) {
      // The exchange's `locked` is the used part. No total is given here, and the amounts stay
      // strings so that no digits are lost to floating point.
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'asset')), {
        free: this.safeString(raw, 'free'),
        used: this.safeString(raw, 'locked'),
      });
    }
    return this.safeBalance(balance);
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The caller's parameters are spread last, so a `symbol` among them replaces the market's id.
    const response = await this.privateGetOpenapiV1AssetTradeFee({ symbol: market.id, ...params });
    return this.parseTradingFee(this.recordOf(response), market);
  }

  override async fetchTradingFees(params: Dict = {}): Promise<TradingFees> {
    await this.loadMarkets();
    const response = await this.privateGetOpenapiV1AssetTradeFee(params);
    // No market is passed along, so each record's own `symbol` has to name its market, which then
    // becomes the key of the result.
    const fees = this.parseEach(response, (raw) => this.parseTradingFee(raw));
    return this.indexBy(fees, 'symbol');
  }

  parseTradingFee(raw: Dict, market?: Market): TradingFee {
    return {
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      maker: this.safeNumber(raw, 'makerCommission'),
      taker: this.safeNumber(raw, 'takerCommission'),
      percentage: undefined,
      tierBased: undefined,
      info: raw,
    };
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    // The option counts as true when it is unset, so a withdrawal stops here, before any request,
    // until the user sets it to false.
    if (this.safeBool(this.options.withdraw, 'warning', true)) {
      throw new InvalidAddress(
        `${this.id} withdraw() makes a withdrawals only to coins_ph account, add .options['withdraw']['warning'] = false to make a withdrawal to your coins_ph account`,
      );
    }
    const sends = { tag: true, network: true };
    const { currency, memo, networkId, query } = await this.prepareWithdrawal(
      code,
      address,
      tag,
      params,
      sends,
    );
    // This check has to follow the preparation, which yields the network's id, and precede the
    // request, which moves funds.
    if (networkId === undefined) throw new BadRequest(`${this.id} withdraw() require network parameter`);
    // The memo travels as `addressTag`. Remaining parameters come last and replace a field of the
    // same name.
    const response = await this.privatePostOpenapiWalletV1WithdrawApply({
      coin: currency.id,
      amount: this.numberToString(amount),
      network: networkId,
      address,
      addressTag: memo,
      ...query,
    });
    // The parser sets no type, so it is added here, after the check that the answer carries an id.
    const withdrawal = this.parseTransaction(response, currency);
    return { ...this.requireWithdrawalId(withdrawal), type: 'withdrawal' };
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionsOfKind('Deposit', code, since, limit, params);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionsOfKind('Withdraw', code, since, limit, params);
  }

  /**
   * The kind is spliced into the endpoint's name: "Deposit" calls
   * privateGetOpenapiWalletV1DepositHistory and "Withdraw" calls
   * privateGetOpenapiWalletV1WithdrawHistory. Changing these two words therefore breaks the call,
   * although the records returned to callers say "deposit" or "withdrawal".
   */
  private async fetchTransactionsOfKind(
    kind: 'Deposit' | 'Withdraw',
    code: Str,
    since: Int,
    limit: Int,
    params: Dict,
  ) {
    await this.loadMarkets();
    // Without a code there is no currency; `coin` is then undefined and each record's own coin
    // decides its currency.
    const currency = this.currencyOrNull(code);
    const terms = { coin: currency?.id, startTime: since, limit };
    const [request, query] = this.handleUntilOption('endTime', terms, params);
    const response = await this[`privateGetOpenapiWalletV1${kind}History`]({ ...request, ...query });
    const type = kind === 'Deposit' ? 'deposit' : 'withdrawal';
    // The type is passed as an extra field because parseTransaction reads none from the record.
    return this.parseTransactions(response, currency, since, limit, { type });
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString(raw, 'coin'), currency);
    const address = this.safeString(raw, 'address');
    const tag = this.safeString(raw, 'addressTag');
    const network = this.safeString(raw, 'network');
    const fee = this.safeNumber(raw, 'transactionFee');
    // The time is tried as an integer from `insertTime` or `applyTime` first, then `applyTime` is
    // read as an ISO 8601 date. A fee of 0 is kept as a cost of 0, since only a missing one gives
    // undefined. The network stays the exchange's own id, and the id "Internal" marks a transfer
    // as internal.
    return this.withDatetimes({
      id: this.safeString(raw, 'id'),
      txid: this.safeString(raw, 'txId'),
      timestamp: this.safeInteger2(raw, 'insertTime', 'applyTime') ?? this.parse8601(raw.applyTime),
      currency: code,
      network,
      amount: this.safeNumber(raw, 'amount'),
      address,
      addressTo: address,
      tag,
      tagTo: tag,
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      internal: network === 'Internal',
      fee: fee === undefined ? undefined : { currency: code, cost: fee },
      info: raw,
    });
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  override async fetchDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const [network, query] = this.handleNetworkCodeAndParams(params);
    // Refused before the request, so a caller who names no network gets a clear error and no
    // address for a chain they did not choose.
    if (!network) throw new BadRequest(`${this.id} fetchDepositAddress() require network parameter`);
    const currency = this.currency(code);
    // The exchange wants its own network id, while the unified code is kept in `network` for the
    // result.
    const request = { coin: currency.id, network: this.networkCodeToId(network, currency.code) };
    const response = await this.privateGetOpenapiWalletV1DepositAddress({ ...request, ...query });
    return this.addressOnNetwork(this.parseDepositAddress(response, currency), network);
  }

  /**
   * The network is left undefined here; fetchDepositAddress puts on the one that was asked for. A
   * caller that uses this parser alone has to do the same.
   */
  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    return {
      currency: this.safeCurrencyCode(this.safeString(raw, 'coin'), currency),
      network: undefined,
      address: this.checkAddress(this.safeString(raw, 'address')),
      tag: this.safeText(raw, 'addressTag'),
      info: raw,
    };
  }
}
