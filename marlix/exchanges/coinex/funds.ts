/*
 * Handles deposit addresses, withdrawals, deposits and transfers between the user's own accounts.
 * The methods turn currency, network and account names into the exchange's terms, send the
 * request, and hand the answer to a parser. Deposits and withdrawals share one parser, which tells
 * them apart by their id field. Transfers have another, which reads both the rows of the history
 * and the direct answer to a new transfer. The two status tables serve these parsers.
 */
import { ArgumentsRequired, BadRequest } from '../../base/errors.ts';
import type { Currency, DepositAddress, Dict, Int, Str, Transaction, Transfer } from '../../base/records.ts';
import { splitTaggedAddress } from '../../protocols/records/taggedAddress.ts';
import { CoinexOrders } from './orders.ts';

/**
 * Everything still under way counts as pending, "pass" and "audited" included, since an approval
 * is not yet a payment. A failed cancellation is pending too, and not failed, because it is the
 * cancelling that failed.
 */
const transactionStatuses = {
  created: 'pending',
  audit: 'pending',
  audited: 'pending',
  pass: 'pending',
  audit_required: 'pending',
  processing: 'pending',
  confirming: 'pending',
  cancellation_failed: 'pending',
  not_pass: 'failed',
  cancel: 'canceled',
  cancelled: 'canceled',
  finish: 'ok',
  finished: 'ok',
  fail: 'failed',
};

/**
 * The key "0" is the code of a successful answer to a new transfer, for parseTransfer reads `code`
 * before `status`. The other keys are words.
 */
const transferStatuses = {
  created: 'pending',
  deducted: 'pending',
  '0': 'ok',
  SUCCESS: 'ok',
  OK: 'ok',
  finished: 'ok',
  FINISHED: 'ok',
};

/** Money that comes, goes or changes accounts. */
export class CoinexFunds extends CoinexOrders {
  override async createDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    // Taking `chain` out of the parameters here lets the caller's value stand in for the network.
    // It is used as it is, since it is already the exchange's own id, and only a network code has
    // to be translated.
    const [network, { chain: givenChain, ...query }] = this.handleNetworkCodeAndParams(params);
    const chain = givenChain || this.networkCodeToId(network, currency.code);
    if (!chain) throw new ArgumentsRequired(`${this.id} createDepositAddress() requires a network parameter`);
    const response = await this.v2PrivatePostAssetsRenewalDepositAddress({
      ccy: currency.id,
      chain,
      ...query,
    });
    const address = this.parseDepositAddress(this.recordOf(response.data), currency);
    // The parser leaves the network undefined, so it is filled in here from what was asked for.
    return this.addressOnNetwork(address, this.networkOfAddress(network, givenChain, currency));
  }

  override async fetchDepositAddress(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const [network, query] = this.handleNetworkCodeAndParams(params);
    const chain = this.networkCodeToId(network, currency.code);
    if (!chain)
      throw new ArgumentsRequired(`${this.id} fetchDepositAddress() requires a "network" parameter`);
    // A `chain` from the caller is still in the query and, being spread last, replaces ours in the
    // request. The address is therefore labelled by `query.chain` below.
    const response = await this.v2PrivateGetAssetsDepositAddress({ ccy: currency.id, chain, ...query });
    const address = this.parseDepositAddress(this.recordOf(response.data), currency);
    return this.addressOnNetwork(address, this.networkOfAddress(network, query.chain, currency));
  }

  /** A caller's own `chain` takes the place of ours, and the address is then of that chain. */
  private networkOfAddress(network: Str, givenChain: Str, currency: Currency): Str {
    return givenChain ? this.networkIdToCode(givenChain, currency.code) : network;
  }

  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    // The tag may come joined to the address or in the field `memo`. If both are there, `memo`
    // wins.
    const [address, tag] = splitTaggedAddress(this.safeString(raw, 'address'));
    return {
      info: raw,
      currency: this.safeCurrencyCode(undefined, currency),
      network: undefined,
      address: address!,
      tag: this.safeText(raw, 'memo') ?? tag,
    };
  }

  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    // The tag may also be an object, so the raw arguments go through prepareWithdrawal first. From
    // there on use the `memo` and `query` it returns, not `tag` and `params`.
    const sends = { tag: true, network: true };
    const { currency, memo, networkId, query } = await this.prepareWithdrawal(
      code,
      address,
      tag,
      params,
      sends,
    );
    const response = await this.v2PrivatePostAssetsWithdraw({
      ccy: currency.id,
      to_address: address,
      amount: this.currencyToPrecision(code, amount),
      memo,
      chain: networkId,
      ...query,
    });
    // The answer is parsed like a row of the history, so the id is read from `withdraw_id`.
    return this.requireWithdrawalId(this.parseTransaction(this.recordOf(response.data), currency));
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // The start time is not part of the request; it is only applied to the rows that come back.
    // The caller's parameters are spread last and can replace the currency or the limit.
    const response = await this.v2PrivateGetAssetsDepositHistory({
      ccy: currency?.id,
      limit: this.pageLength(limit, params),
      ...params,
    });
    return this.parseTransactions(response.data, currency, since, limit);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // As with deposits, the start time only narrows down the rows received.
    const response = await this.v2PrivateGetAssetsWithdraw({
      ccy: currency?.id,
      limit: this.pageLength(limit, params),
      ...params,
    });
    return this.parseTransactions(response.data, currency, since, limit);
  }

  parseTransactionStatus(status: Str): Str {
    return this.translate(transactionStatuses, status);
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    // The presence of `withdraw_id` is what decides the type, and with it whether a fee is read.
    const isWithdrawal = raw.withdraw_id !== undefined;
    const code = this.safeCurrencyCode(this.safeString(raw, 'ccy'), currency);
    const address = this.safeString(raw, 'to_address');
    // The actual amount goes before the requested one: with `amount` 10 and `actual_amount` 9.9
    // the record says 9.9. A deposit gets a fee of 0, while a withdrawal gets the `tx_fee` of the
    // row. A transaction is internal only if its method is "local" in any case of letters.
    return this.withDatetimes({
      info: raw,
      id: this.safeString2(raw, 'withdraw_id', 'deposit_id'),
      txid: this.safeString(raw, 'tx_id'),
      timestamp: this.safeInteger(raw, 'created_at'),
      type: isWithdrawal ? 'withdrawal' : 'deposit',
      currency: code,
      network: this.networkIdToCode(this.safeString(raw, 'chain'), code),
      address,
      addressTo: address,
      tag: this.safeString(raw, 'memo'),
      comment: this.safeString(raw, 'remark'),
      amount: this.safeNumber2(raw, 'actual_amount', 'amount'),
      status: this.parseTransactionStatus(this.safeString(raw, 'status')),
      fee: {
        cost: isWithdrawal ? this.safeNumber(raw, 'tx_fee') : 0,
        currency: this.safeCurrencyCode(this.safeString(raw, 'fee_asset')),
      },
      internal: this.safeStringLower2(raw, 'withdraw_method', 'deposit_method') === 'local',
    });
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
    const accounts = [fromAccount, toAccount];
    const isMargin = accounts.includes('margin');
    // The symbol is taken out because the exchange expects a market id, which is sent as `market`
    // when a margin account is involved. For transfers between spot and swap a given symbol is
    // dropped.
    const { symbol, ...query } = params;
    if (isMargin && !symbol) {
      throw new ArgumentsRequired(
        `${this.id} transfer() the symbol parameter must be defined for a margin account`,
      );
    }
    // One side must be spot, so money going from margin to swap takes two transfers, by way of
    // spot. This check comes after the one for the symbol, so a margin transfer without a symbol
    // fails on that first.
    if (!accounts.includes('spot')) {
      throw new BadRequest(
        `${this.id} transfer() can only be between spot and swap, or spot and margin, either the fromAccount or toAccount must be spot`,
      );
    }
    // The amount is brought to the currency's precision once, and the same text is both sent and
    // reported, so the result shows what was really asked for.
    const sent = this.currencyToPrecision(code, amount);
    const response = await this.v2PrivatePostAssetsTransfer({
      ccy: currency.id,
      amount: sent,
      from_account_type: this.translate(this.options.accountsByType, fromAccount),
      to_account_type: this.translate(this.options.accountsByType, toAccount),
      market: isMargin ? this.marketId(symbol) : undefined,
      ...query,
    });
    this.requireProof('transfer', this.hasSuccessCode(response));
    // The whole answer is parsed, not its data, so that its code 0 becomes the status "ok". The
    // amount and both accounts are then set from the request, and must come after the spread to
    // replace the parsed values.
    return {
      ...this.parseTransfer(response, currency),
      amount: this.parseNumber(sent),
      fromAccount,
      toAccount,
    };
  }

  override async fetchTransfers(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    this.checkRequiredArgument('fetchTransfers', code, 'code');
    await this.loadMarkets();
    const currency = this.currency(code);
    const [marginMode, rest] = this.handleMarginModeAndParams('fetchTransfers', params);
    // One request covers one kind of transfer: those with margin accounts if a margin mode is set,
    // otherwise those with futures. To see both, call twice.
    const terms = { ccy: currency.id, transfer_type: marginMode ? 'MARGIN' : 'FUTURES' };
    const response = await this.v2PrivateGetAssetsTransferHistory(
      this.historyRequest(terms, since, limit, rest),
    );
    return this.parseTransfers(response.data, currency, since, limit);
  }

  parseTransferStatus(status: Str): Str {
    return this.translate(transferStatuses, status);
  }

  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    // Translates the exchange's account names back into the library's, the reverse of what
    // transfer does when it sends them.
    const accountOf = (key: string) => this.translate(this.options.accountsById, this.safeString(raw, key));
    // The id stays undefined for both kinds of input, so transfers cannot be told apart by it. The
    // status comes from `code` if there is one, as in the answer to a new transfer, and otherwise
    // from the `status` of a row.
    return this.withDatetimes({
      info: raw,
      id: undefined,
      timestamp: this.safeInteger(raw, 'created_at'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'ccy'), currency),
      amount: this.safeNumber(raw, 'amount'),
      fromAccount: accountOf('from_account_type'),
      toAccount: accountOf('to_account_type'),
      status: this.parseTransferStatus(this.safeString2(raw, 'code', 'status')),
    });
  }
}
