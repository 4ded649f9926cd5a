/*
 * Sends withdrawals and reads deposit addresses, payments in and out, the ledger, accounts and
 * fees. Rows of an answer pass through parsers, which translate codes with the tables below. The
 * two payment histories share transactionsRequest() on the way out and parseTransaction() on the
 * way back. The latter knows a withdrawal only by the presence of client_wid, so withdrawals must
 * go through asWithdrawal() first. Trading fees pass through rateIn(), which turns the exchange's
 * numbers into fractions.
 */
import { ExchangeError } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Account,
  Currency,
  DepositAddress,
  DepositWithdrawFee,
  Dict,
  Int,
  LedgerEntry,
  Market,
  Num,
  Str,
  Strings,
  TradingFee,
  TradingFees,
  Transaction,
} from '../../base/records.ts';
import { CryptocomOrders } from './orders.ts';

/**
 * The keys are written as numbers, but JavaScript keeps them as text, so a status read with
 * safeString() can match them.
 */
const depositStatuses = { 0: 'pending', 1: 'ok', 2: 'failed', 3: 'pending' };
/**
 * The same number means something else than for a deposit: 1 is pending here and ok there, and
 * only 5 is a finished payment. The kind must therefore be known before a status is translated.
 */
const withdrawalStatuses = {
  0: 'pending',
  1: 'pending',
  2: 'failed',
  3: 'pending',
  4: 'failed',
  5: 'ok',
  6: 'canceled',
};

/** The status of a deposit address that is no longer used. */
const INACTIVE = '0';

/**
 * Several kinds of entry share one unified type: REALIZED_PNL, SOCIALIZED_LOSS and UNCOVERED_LOSS
 * count as trade, while FUNDING counts as fee.
 */
const ledgerEntryTypes = {
  TRADING: 'trade',
  TRADE_FEE: 'fee',
  WITHDRAW_FEE: 'fee',
  WITHDRAW: 'withdrawal',
  DEPOSIT: 'deposit',
  ONCHAIN_WITHDRAWAL: 'withdrawal',
  ONCHAIN_DEPOSIT: 'deposit',
  ROLLBACK_WITHDRAW: 'rollback',
  ROLLBACK_DEPOSIT: 'rollback',
  FUNDING: 'fee',
  REALIZED_PNL: 'trade',
  INSURANCE_FUND: 'insurance',
  SOCIALIZED_LOSS: 'trade',
  LIQUIDATION_FEE: 'fee',
  SESSION_RESET: 'reset',
  ADJUSTMENT: 'adjustment',
  SESSION_SETTLE: 'settlement',
  UNCOVERED_LOSS: 'trade',
  ADMIN_ADJUSTMENT: 'adjustment',
  DELIST: 'delist',
  SETTLEMENT_FEE: 'fee',
  AUTO_CONVERSION: 'conversion',
  MANUAL_CONVERSION: 'conversion',
};

/** Deposits, withdrawals, the ledger, sub-accounts and all kinds of fees. */
export class CryptocomFunds extends CryptocomOrders {
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const { currency, memo, networkId, query } = await this.prepareWithdrawal(code, address, tag, params, {
      tag: true,
      network: true,
    });
    // The amount goes out as text. A memo or network that is not known stays undefined and so is
    // left out of the signature; values in query, spread later, replace those given here.
    const request = {
      currency: currency.id,
      amount: this.numberToString(amount),
      address,
      address_tag: memo,
      network_id: networkId,
    };
    // The path holds create-, so handleErrors() raises BadResponse when an answer with a good
    // status has no code, and the caller learns that the payment may be under way.
    const { result } = await this.v1PrivatePostPrivateCreateWithdrawal({ ...request, ...query });
    // Without asWithdrawal(), an answer lacking client_wid would be taken for a deposit, and a
    // status of 1 would read ok though the payment is pending.
    return this.requireWithdrawalId(this.parseTransaction(asWithdrawal(result), currency));
  }

  override async fetchDepositAddressesByNetwork(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const request = { currency: currency.id, ...params };
    const { result } = await this.v1PrivatePostPrivateGetDepositAddress(request);
    // Must come before the rows are indexed: one address is kept per network, and a retired one
    // could take the place of the current one.
    const addresses = this.safeRecords(result, 'deposit_address_list').filter(
      (raw) => this.safeString(raw, 'status') !== INACTIVE,
    );
    // Also reached when every listed address is inactive; the caller gets an exception rather than
    // an empty result.
    if (addresses.length === 0) {
      throw new ExchangeError(`${this.id} fetchDepositAddressesByNetwork() generating address...`);
    }
    return this.indexBy(
      addresses.map((raw) => this.parseDepositAddress(raw, currency)),
      'network',
    );
  }

  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    // The tag is cut off first, so checkAddress() sees the bare address.
    const [address, tag] = this.parseAddress(this.safeString(raw, 'address'));
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency'), currency);
    return {
      info: raw,
      currency: code,
      network: this.networkIdToCode(this.safeString(raw, 'network'), code),
      address: this.checkAddress(address),
      tag,
    };
  }

  /** The exchange writes a tag behind the address, like a query or bare: "rAddress?dt=123", "rAddress?123". */
  parseAddress(text: Str): [address: Str, tag: Str] {
    // Covers a missing text, one without a question mark (-1) and one that starts with it (0),
    // where no address would be left.
    if (text === undefined || text.indexOf('?') < 1) return [text, undefined];
    const [address, query] = text.split('?');
    // From 'dt=123' the tag is 123. A bare '123' has no second part, so the default makes the name
    // the tag. With nothing behind the question mark or the equals sign, the tag ends up
    // undefined.
    const [name, tag = name] = query!.split('=');
    return [address, tag || undefined];
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const request = this.transactionsRequest(currency, since, limit, params);
    const { result } = await this.v1PrivatePostPrivateGetDepositHistory(request);
    return this.parseTransactions(this.safeList(result, 'deposit_list', []), currency, since, limit);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const request = this.transactionsRequest(currency, since, limit, params);
    const { result } = await this.v1PrivatePostPrivateGetWithdrawalHistory(request);
    // Marks the rows before they are parsed; a client_wid already in a row is kept, as the row is
    // spread over the mark.
    const withdrawals = this.safeList(result, 'withdrawal_list', []).map(asWithdrawal);
    return this.parseTransactions(withdrawals, currency, since, limit);
  }

  /**
   * Serves both histories. A currency, since or limit that was not given stays undefined, which
   * paramsToString() skips. Further parameters are spread last and win.
   */
  private transactionsRequest(currency: Currency | undefined, since: Int, limit: Int, params: Dict): Dict {
    const range = { currency: currency?.id, start_ts: since, page_size: limit };
    const [request, query] = this.handleUntilOption('end_ts', range, params);
    return { ...request, ...query };
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    // Asks whether the key is there, not whether it has a value; asWithdrawal() may add it as
    // undefined, and that is enough.
    const isWithdrawal = 'client_wid' in raw;
    const status = this.safeString(raw, 'status');
    const code = this.safeCurrencyCode(this.safeString(raw, 'currency'), currency);
    const [address, tag] = this.parseAddress(this.safeString(raw, 'address'));
    // A fee of 0 is kept as a cost of 0; only a missing one leaves fee undefined.
    const fee = this.safeNumber(raw, 'fee');
    return this.withDatetimes({
      id: this.safeString(raw, 'id'),
      txid: this.safeString(raw, 'txid'),
      type: isWithdrawal ? 'withdrawal' : 'deposit',
      status: isWithdrawal ? this.parseWithdrawalStatus(status) : this.parseDepositStatus(status),
      timestamp: this.safeInteger(raw, 'create_time'),
      address,
      addressTo: address,
      tag,
      tagTo: tag,
      amount: this.safeNumber(raw, 'amount'),
      currency: code,
      updated: this.safeInteger(raw, 'update_time'),
      comment: this.safeString(raw, 'client_wid'),
      fee: fee === undefined ? undefined : { currency: code, cost: fee },
      info: raw,
    });
  }

  parseDepositStatus(status: Str): Str {
    return this.translate(depositStatuses, status);
  }

  parseWithdrawalStatus(status: Str): Str {
    return this.translate(withdrawalStatuses, status);
  }

  /** The exchange lists all currencies; those that were not asked for are sorted out here. */
  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const request = this.historyRequest(undefined, since, limit, params);
    const { result } = await this.v1PrivatePostPrivateGetTransactions(request);
    return this.parseLedger(this.safeList(result, 'data', []), this.currencyOrNull(code), since, limit);
  }

  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    // Kept as text for its sign: '-0.25' gives direction out and amount 0.25, while zero counts as
    // in. The id below is that of the order, so entries of one order share it.
    const quantity = this.safeString(raw, 'transaction_qty');
    return this.safeLedgerEntry(
      {
        id: this.safeString(raw, 'order_id'),
        direction: Precise.stringLt(quantity, '0') ? 'out' : 'in',
        account: this.safeString(raw, 'account_id'),
        referenceId: this.safeString(raw, 'trade_id'),
        referenceAccount: this.safeString(raw, 'trade_match_id'),
        type: this.parseLedgerEntryType(this.safeString(raw, 'journal_type')),
        amount: Precise.stringAbs(quantity),
        timestamp: this.safeInteger(raw, 'event_timestamp_ms'),
        fee: { currency: undefined, cost: undefined },
        info: raw,
      },
      this.safeCurrency(this.safeString(raw, 'instrument_name'), currency),
    );
  }

  parseLedgerEntryType(type: Str): Str {
    return this.translate(ledgerEntryTypes, type);
  }

  /** The sub-accounts, and the master account at the end. */
  override async fetchAccounts(params: Dict = {}) {
    await this.loadMarkets();
    const { result } = await this.v1PrivatePostPrivateGetAccounts(params);
    const subAccounts: Dict[] = this.safeList(result, 'sub_account_list', []);
    // A missing master account becomes {}, so the list handed on ends with an entry for it in any
    // case.
    return this.parseAccounts([...subAccounts, this.safeDict(result, 'master_account', {})]);
  }

  override parseAccount(raw: Dict): Account {
    return {
      id: this.safeString(raw, 'uuid'),
      type: this.safeString(raw, 'label'),
      code: undefined,
      info: raw,
    };
  }

  override async fetchDepositWithdrawFees(codes?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The fees are read from the currencies, whose network_list gives parseDepositWithdrawFee()
    // one withdrawal fee per chain.
    return this.parseDepositWithdrawFees(await this.fetchCurrencyMap(params), codes);
  }

  override parseDepositWithdrawFee(raw: Dict, currency?: Currency): DepositWithdrawFee {
    const chains = this.safeList(raw, 'network_list', []).map((chain) => ({
      network: this.networkIdToCode(this.safeString(chain, 'network_id'), currency?.code),
      fee: this.safeNumber(chain, 'withdrawal_fee'),
    }));
    return this.feesOfChains(raw, chains);
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const request = { instrument_name: market.id, ...params };
    const { result } = await this.v1PrivatePostPrivateGetInstrumentFeeRate(request);
    return this.parseTradingFee(result, market);
  }

  parseTradingFee(raw: Dict, market?: Market): TradingFee {
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'instrument_name'), market),
      maker: this.rateIn(raw, 'effective_maker_rate_bps'),
      taker: this.rateIn(raw, 'effective_taker_rate_bps'),
      percentage: undefined,
      tierBased: undefined,
    };
  }

  override async fetchTradingFees(params: Dict = {}): Promise<TradingFees> {
    await this.loadMarkets();
    const { result } = await this.v1PrivatePostPrivateGetFeeRate(params);
    // One answer serves all markets: swaps take the deriv rates, the others the spot rates, and
    // nothing is asked per market.
    const fees = this.tradingFeesOfMarkets((market) => {
      const group = market.swap ? 'deriv' : 'spot';
      return {
        info: result,
        maker: this.rateIn(result, `effective_${group}_maker_rate_bps`),
        taker: this.rateIn(result, `effective_${group}_taker_rate_bps`),
        percentage: undefined,
        tierBased: undefined,
      };
    });
    return { ...fees, info: result };
  }

  /** The exchange counts its fees in basis points. */
  private rateIn(raw: Dict, key: string): Num {
    // Divided as text to keep the decimals exact: '7.5' becomes 0.00075.
    return this.parseNumber(Precise.stringDiv(this.safeString(raw, key), '10000'));
  }
}

/** Only the member for the caller's own id, which may be left out, tells a withdrawal from a deposit. */
const asWithdrawal = (raw: Dict): Dict => ({ client_wid: undefined, ...raw });
