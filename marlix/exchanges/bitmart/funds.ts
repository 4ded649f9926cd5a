/*
 * Handles fees, deposit and withdrawal addresses, withdrawals, transfers between accounts and the
 * contract ledger. Calls that concern one coin on one network fold both into a single currency id,
 * and the parsers split that id again. The lookup tables at the top turn the exchange's statuses
 * and types into the common words. Methods that move money check the accounts or the network
 * before they send anything, and afterwards demand an id or a success mark from the answer.
 * Markets have to be loaded before a currency or market is looked up, so public methods do that
 * first or call one that does.
 */
import { ArgumentsRequired, BadRequest } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Currency,
  DepositAddress,
  DepositWithdrawFee,
  Dict,
  Int,
  LedgerEntry,
  Str,
  Transaction,
  Transfer,
} from '../../base/records.ts';
import { BitmartOrders } from './orders.ts';

/**
 * Number keys become strings in JavaScript, so the status that parseTransactionStatus gets as a
 * string still finds its entry: "3" gives "ok", and "0" to "2" all give "pending".
 */
const transactionStatuses = { 0: 'pending', 1: 'pending', 2: 'pending', 3: 'ok', 4: 'canceled', 5: 'failed' };
/**
 * Holds two vocabularies: the code or message of a response to transfer(), such as 1000 or OK, and
 * the `state` of a listed transfer, such as FINISHED or PROCESSING.
 */
const transferStatuses = { 1000: 'ok', OK: 'ok', FINISHED: 'ok', PROCESSING: 'pending', FAILED: 'failed' };
/**
 * This table and the next one must mirror each other, because both ends of a transfer are derived
 * from the same `type`: contract_to_spot gives "swap" as source and "spot" as target.
 */
const transferSources = { contract_to_spot: 'swap', spot_to_contract: 'spot' };
const transferTargets = { contract_to_spot: 'spot', spot_to_contract: 'swap' };

const ledgerTypes = {
  'Commission Fee': 'fee',
  'Funding Fee': 'fee',
  'Realized PNL': 'trade',
  Transfer: 'transfer',
  'Liquidation Clearance': 'settlement',
};

/**
 * Zero is sent explicitly as `flow_type`, so fetchLedger gets every kind of entry while
 * fetchFundingHistory narrows the same endpoint to one.
 */
const ALL_FLOWS = 0;

/** Money that comes, goes or changes accounts. */
export class BitmartFunds extends BitmartOrders {
  override async fetchTransactionFee(code: string, params: Dict = {}): Promise<Dict> {
    const response = await this.fetchWithdrawCharge(code, params);
    // The result is keyed by the code the caller passed, and `deposit` stays empty because only a
    // withdrawal fee is read here.
    return {
      info: response,
      withdraw: { [code]: this.safeNumber(response.data, 'withdraw_fee') },
      deposit: {},
    };
  }

  override async fetchDepositWithdrawFee(code: string, params: Dict = {}) {
    const response = await this.fetchWithdrawCharge(code, params);
    return this.parseDepositWithdrawFee(this.recordOf(response.data));
  }

  /**
   * Serves both fee methods. The network is taken out of the parameters and goes into the currency
   * id, so it is not sent as a field of its own; what remains in `query` is spread last and can
   * replace `currency`.
   */
  private async fetchWithdrawCharge(code: string, params: Dict): Promise<Dict> {
    await this.loadMarkets();
    const [network, query] = this.handleNetworkCodeAndParams(params);
    const currency = this.getCurrencyIdFromCodeAndNetwork(code, network);
    return this.privateGetAccountV1WithdrawCharge({ currency, ...query });
  }

  override parseDepositWithdrawFee(raw: Dict, currency?: Currency): DepositWithdrawFee {
    // This replaces the `withdraw` part of the general fee structure, and `percentage` stays
    // undefined because nothing in the record tells how the fee is counted.
    const withdraw = { fee: this.safeNumber(raw, 'withdraw_fee'), percentage: undefined };
    return { ...this.depositWithdrawFee(raw), withdraw };
  }

  override async fetchDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const [network, query] = this.handleNetworkCodeAndParams(params);
    const request = { currency: this.getCurrencyIdFromCodeAndNetwork(code, network) };
    const response = await this.privateGetAccountV1DepositAddress({ ...request, ...query });
    // The requested network is compared with the one in the parsed answer before the address is
    // handed out, since a deposit sent over the wrong network may be lost.
    return this.checkDepositNetwork(
      this.parseDepositAddress(this.recordOf(response.data), this.currency(code)),
      network,
    );
  }

  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    const entry = this.parseAddress(raw, currency);
    // A single address that fails the check makes the whole call fail, unlike in
    // fetchWithdrawAddresses, which uses parseAddress directly and drops entries without an
    // address.
    this.checkAddress(entry.address);
    return entry;
  }

  /**
   * The network part of the currency id wins over the `chain` or `network` field. The exclamation
   * mark on `address` only quiets the type checker: the value can still be missing, so each caller
   * has to deal with that itself.
   */
  private parseAddress(raw: Dict, currency?: Currency): DepositAddress {
    const [currencyId, networkId] = this.splitCurrencyId(this.safeString(raw, 'currency'));
    const code = this.safeCurrencyCode(currencyId, currency);
    return {
      info: raw,
      currency: code,
      network: this.networkIdToCode(networkId ?? this.safeString2(raw, 'chain', 'network'), code),
      address: this.safeText(raw, 'address')!,
      tag: this.safeString2(raw, 'address_memo', 'memo'),
    };
  }

  /** The addresses that the user has saved; `note` is the remark that one was saved with. */
  override async fetchWithdrawAddresses(
    code: Str,
    note?: Str,
    networkCode?: Str,
    params: Dict = {},
  ): Promise<Dict[]> {
    await this.loadMarkets();
    const wanted = this.currencyOrNull(code)?.code;
    // Only `params` go to the exchange; note, currency and network are filtered here afterwards.
    // The note is matched on the raw record, because the parsed address no longer has it outside
    // `info`.
    const response = await this.privateGetAccountV1WithdrawAddressList(params);
    return this.safeRecords(response.data, 'list')
      .filter((raw) => note === undefined || this.safeString2(raw, 'remark', 'note') === note)
      .map((raw) => this.parseAddress(raw))
      .filter(({ address, currency }) => address && (wanted === undefined || currency === wanted))
      .filter(({ network, currency }) => !networkCode || this.isSameNetwork(network, networkCode, currency));
  }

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
    // The network may be left out only when the choice is clear: there is a default, at most one
    // network is listed, or one of them bears the currency's own code. A coin XYZ listed on AAA
    // and BBB is refused, while one listed on AAA and XYZ goes through. Refusing before the
    // request matters, because a withdrawal cannot be called back once it is on the chain.
    const listed = this.keys(currency.networks);
    if (
      !network &&
      !this.defaultNetworkCode(currency.code) &&
      listed.length > 1 &&
      !listed.includes(currency.code)
    ) {
      throw new ArgumentsRequired(
        `${this.id} withdraw() requires a network parameter for ${currency.code}, one of (${listed.join(', ')})`,
      );
    }
    const response = await this.privatePostAccountV1WithdrawApply({
      currency: this.getCurrencyIdFromCodeAndNetwork(code, network),
      amount,
      destination: 'To Digital Address',
      address,
      address_memo: memo,
      ...query,
    });
    // An answer without a withdrawal id must not pass for a withdrawal that was made, hence the
    // check before anything is returned.
    const withdrawal = this.requireWithdrawalId(
      this.parseTransaction(this.recordOf(response.data), currency),
    );
    // The caller's address and the prepared memo overwrite the parsed fields, so the result shows
    // them whether or not the answer repeats them.
    return { ...withdrawal, code, address, tag: memo };
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionsByType('deposit', code, since, limit, params);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    return this.fetchTransactionsByType('withdraw', code, since, limit, params);
  }

  /**
   * Deposits and withdrawals share one endpoint and differ only in `operation_type`. The default
   * of 1000 also applies when a caller passes undefined on, so `N` is then 1000 rather than
   * missing. An `until` option becomes `endTime`.
   */
  async fetchTransactionsByType(
    type: 'deposit' | 'withdraw',
    code?: Str,
    since?: Int,
    limit = 1000,
    params: Dict = {},
  ): Promise<Transaction[]> {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    const terms = { operation_type: type, N: limit, currency: currency?.id, startTime: since };
    const [request, query] = this.handleUntilOption('endTime', terms, params);
    const response = await this.privateGetAccountV2DepositWithdrawHistory({ ...request, ...query });
    return this.parseTransactions(this.safeRecords(response.data, 'records'), currency, since, limit);
  }

  override async fetchDeposit(id: string, code?: Str, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.privateGetAccountV1DepositWithdrawDetail({ id, ...params });
    // The empty default keeps the parser working when the answer has no record; the result then
    // has undefined fields instead of raising an error.
    return this.parseTransaction(this.safeDict(response.data, 'record', {}));
  }

  override async fetchWithdrawal(id: string, code?: Str, params: Dict = {}) {
    // The same detail endpoint answers for both kinds, and parseTransaction tells them apart by
    // the id field that is filled.
    return this.fetchDeposit(id, code, params);
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  /**
   * The direction is not given by the record but derived from its ids: a non-empty `withdraw_id`
   * means a withdrawal, any other id a deposit, and with no id the type stays undefined. The
   * amount is the one that arrived.
   */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const [currencyId, networkId] = this.splitCurrencyId(this.safeString(raw, 'currency'));
    const code = this.safeCurrencyCode(currencyId, currency);
    const id = this.safeString2(raw, 'withdraw_id', 'deposit_id');
    // The fee is compared with undefined further down, not tested for truth, so a fee of 0 is kept
    // as a cost of 0 in the transaction's currency.
    const fee = this.safeNumber(raw, 'fee');
    return this.withDatetimes({
      info: raw,
      id,
      type: id && (this.safeText(raw, 'withdraw_id') ? 'withdrawal' : 'deposit'),
      txid: this.safeString(raw, 'tx_id'),
      timestamp: this.safeIntegerOmitZero(raw, 'apply_time'),
      currency: code,
      network: this.networkIdToCode(networkId, code),
      amount: this.safeNumber(raw, 'arrival_amount'),
      address: this.safeString(raw, 'address'),
      tag: this.safeString(raw, 'address_memo'),
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      fee: fee === undefined ? undefined : { cost: fee, currency: code },
    });
  }

  /** Between "spot" and "swap" or "margin"; the latter needs the parameter `symbol`, its isolated market. */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [from, to] = [this.convertTypeToAccount(fromAccount), this.convertTypeToAccount(toAccount)];
    // One end must be spot, so a move from swap to margin takes two transfers. Spot to spot passes
    // this test and is refused later in sendTransfer.
    if (from !== 'spot' && to !== 'spot') {
      throw new ArgumentsRequired(
        `${this.id} transfer() requires either fromAccount or toAccount to be spot`,
      );
    }
    const request = { amount: this.currencyToPrecision(code, amount), currency: currency.id };
    const response = await this.sendTransfer(request, from, to, params);
    const transfer = this.parseTransfer(this.recordOf(response.data), currency);
    // The transfer id is the first proof; only if it is missing does the success of the response
    // as a whole count instead.
    this.requireProof('transfer', transfer.id ?? this.isSuccess(response));
    // The status comes from the envelope of the response, not from its data, so a code of 1000
    // gives "ok" and replaces whatever parseTransfer found in `state`.
    return { ...transfer, status: this.parseTransferStatus(this.safeString2(response, 'code', 'message')) };
  }

  /**
   * Picks the endpoint by the account that is not spot. `symbol` is split off from the other
   * parameters, so it is not forwarded for a swap transfer and is required for a margin one.
   */
  private sendTransfer(request: Dict, from: string, to: string, { symbol, ...query }: Dict): Promise<Dict> {
    if (from === 'swap' || to === 'swap') {
      // Since transfer() has made sure that one end is spot, looking at the target is enough: spot
      // to swap gives spot_to_contract, swap to spot gives contract_to_spot.
      const type = to === 'swap' ? 'spot_to_contract' : 'contract_to_spot';
      return this.privatePostAccountV1TransferContract({ ...request, type, ...query });
    }
    if (from !== 'margin' && to !== 'margin') {
      throw new BadRequest(`${this.id} transfer() cannot move money from ${from} to ${to}`);
    }
    if (!symbol) throw new ArgumentsRequired(`${this.id} transfer() requires a symbol parameter for margin`);
    // The side is seen from the margin account, so spot to margin is "in" and margin to spot is
    // "out".
    const pair = { side: to === 'margin' ? 'in' : 'out', symbol: this.convertTypeToAccount(symbol) };
    return this.privatePostSpotV1MarginIsolatedTransfer({ ...request, ...pair, ...query });
  }

  override async fetchTransfers(code?: Str, since?: Int, limit = 10, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // At least 10 entries are requested even for a smaller limit, and the original limit is
    // applied while parsing: with a limit of 3, 10 are asked for and at most 3 returned. Only the
    // first page is read unless the parameters name another.
    const terms = { page: 1, limit: Math.max(limit, 10), currency: currency?.id, time_start: since };
    const [request, query] = this.handleUntilOption('time_end', terms, params);
    const response = await this.privatePostAccountV1TransferContractList({ ...request, ...query });
    return this.parseTransfers(this.safeRecords(response.data, 'records'), currency, since, limit);
  }

  parseTransferStatus(status: Str): Str {
    return this.translate(transferStatuses, status);
  }

  parseTransferFromAccount(type: Str): Str {
    return this.translate(transferSources, type);
  }

  parseTransferToAccount(type: Str): Str {
    return this.translate(transferTargets, type);
  }

  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    return this.withDatetimes({
      info: raw,
      id: this.safeString(raw, 'transfer_id'),
      timestamp: this.safeInteger(raw, 'timestamp'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'currency'), currency),
      amount: this.safeNumber(raw, 'amount'),
      fromAccount: this.parseTransferFromAccount(this.safeString(raw, 'type')),
      toAccount: this.parseTransferToAccount(this.safeString(raw, 'type')),
      status: this.parseTransferStatus(this.safeString(raw, 'state')),
    });
  }

  /** The ledger of the contract account. */
  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // No symbol is passed, so the ledger covers the whole contract account and not one market.
    const request = this.fetchTransactionsRequest(ALL_FLOWS, undefined, since, limit, params);
    const response = await this.privateGetContractPrivateTransactionHistory(request);
    return this.parseLedger(response.data, currency, since, limit);
  }

  /**
   * Builds the query for both the ledger and the funding history. A missing symbol leaves the
   * field undefined, and an `until` option becomes `end_time`. It does not load the markets, so
   * the caller must have done that.
   */
  fetchTransactionsRequest(flowType?: Int, symbol?: Str, since?: Int, limit?: Int, params: Dict = {}): Dict {
    const terms = {
      flow_type: flowType,
      symbol: this.marketOrNull(symbol)?.id,
      start_time: since,
      page_size: limit,
    };
    const [request, query] = this.handleUntilOption('end_time', terms, params);
    return { ...request, ...query };
  }

  parseLedgerEntryType(type: Str): Str {
    return this.translate(ledgerTypes, type);
  }

  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    // The sign carries the direction and is then removed: "-0.5" becomes "out" with an amount of
    // "0.5". Keeping the value a string avoids floating point rounding.
    const amount = this.safeString(raw, 'amount');
    return this.safeLedgerEntry(
      {
        info: raw,
        id: this.safeString(raw, 'tran_id'),
        direction: Precise.stringLe(amount, '0') ? 'out' : 'in',
        referenceId: this.safeString(raw, 'tradeId'),
        type: this.parseLedgerEntryType(this.safeString(raw, 'type')),
        amount: Precise.stringAbs(amount),
        timestamp: this.safeInteger(raw, 'time'),
      },
      this.safeCurrency(this.safeString(raw, 'asset'), currency),
    );
  }
}
