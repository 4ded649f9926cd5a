/*
 * Builds the chain messages that move USDC, and turns the indexer's records of past movements into
 * transfers, transactions and ledger entries. On the way out, an amount is scaled to an integer
 * string, placed in a message and sent by `broadcastWithFee`, which has acceptance checked before
 * it returns the response. On the way in, every list goes through `fetchMovements`, which picks
 * the wanted kinds from one common request; `since` and `limit` are handed to the parsers only
 * afterwards. The parsers share `parseMovement` and add just the fields in which their results
 * differ.
 */
import type { CosmosMessage } from '../../base/chains/cosmos.ts';
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import type { Currency, Dict, Int, LedgerEntry, Str, Transaction, Transfer } from '../../base/records.ts';
import { subaccountKeys } from './core.ts';
import { DydxOrderQueries } from './orderQueries.ts';
import { COIN } from './tables.ts';

const COIN_ASSET_ID = 0;
/**
 * Amounts travel as whole millionths of a USDC: 1.5 USDC becomes the quantums "1500000".
 */
const COIN_DECIMALS = 6;

/**
 * The keys are the indexer's movement types. `directions` below has the same keys, and a new type
 * needs an entry in both, or its ledger entries lack a type or a direction.
 */
const ledgerTypes = {
  TRANSFER_IN: 'transfer',
  TRANSFER_OUT: 'transfer',
  DEPOSIT: 'deposit',
  WITHDRAWAL: 'withdrawal',
};
const directions = { TRANSFER_IN: 'in', DEPOSIT: 'in', TRANSFER_OUT: 'out', WITHDRAWAL: 'out' };

/** Moves USDC into, between and out of subaccounts, and lists what has moved. */
export class DydxFunds extends DydxOrderQueries {
  /**
   * From "main", the wallet itself, into its subaccount `toSubaccountId`; or between the subaccounts `fromSubaccountId`
   * and `toSubaccountId` of two chain addresses.
   */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    // Every message here carries the asset id of USDC whatever `code` says, so another currency
    // must be refused before an amount is scaled; otherwise it would be sent as that many USDC.
    if (code !== COIN) throw new NotSupported(`${this.id} transfer() only support USDC`);
    await this.loadMarkets();
    const quantums = this.scaledInteger(amount, COIN_DECIMALS);
    // Only the exact text "main" selects a deposit from the wallet. Anything else is taken as the
    // chain address that owns the sending subaccount.
    const message =
      fromAccount === 'main'
        ? this.depositMessage(quantums, toAccount, params)
        : this.transferMessage(quantums, fromAccount, toAccount, params);
    const response = await this.broadcastWithFee('transfer', message);
    const transfer = this.parseTransfer(response);
    // An id beside the result numbers the call to the node.
    return { ...transfer, id: this.safeText(response.result, 'hash') ?? transfer.id };
  }

  private depositMessage(quantums: string, toAccount: Str, params: Dict): CosmosMessage {
    const number = this.safeUint32(params, ['toSubaccountId']);
    // Compared with undefined because 0 is a valid subaccount number, which a test for truthiness
    // would refuse.
    if (number === undefined) throw new ArgumentsRequired(`${this.id} transfer() requeire toSubaccoutnId.`);
    const owner = this.getWalletAddress();
    // The recipient below is the wallet's own address in any case, so a different chain address in
    // `toAccount` has to raise: the deposit would otherwise silently land in the caller's own
    // subaccount. Text that doesn't begin with "dydx1" passes and has no effect on the recipient.
    if (String(toAccount).startsWith('dydx1') && toAccount !== owner) {
      throw new NotSupported(`${this.id} transfer() from main reaches only the wallet's own subaccounts`);
    }
    return {
      typeUrl: '/dydxprotocol.sending.MsgDepositToSubaccount',
      value: { sender: owner, recipient: { owner, number }, assetId: COIN_ASSET_ID, quantums },
    };
  }

  private transferMessage(amount: string, fromAccount: Str, toAccount: Str, params: Dict): CosmosMessage {
    if (!fromAccount) {
      throw new NotSupported(
        `${this.id} transfer only support main > subaccount and subaccount <> subaccount.`,
      );
    }
    // The sender's owner is the caller's `fromAccount`, not the wallet address that the deposit
    // and the withdrawal use.
    const sender = { owner: fromAccount, number: this.safeUint32(params, ['fromSubaccountId']) };
    const recipient = { owner: toAccount, number: this.safeUint32(params, ['toSubaccountId']) };
    if (sender.number === undefined || recipient.number === undefined) {
      throw new ArgumentsRequired(`${this.id} transfer requires fromSubaccountId and toSubaccountId.`);
    }
    // An empty `toAccount` is turned into undefined so that it counts as missing.
    this.checkRequiredArgument('transfer', toAccount || undefined, 'toAccount');
    // This message calls the scaled number `amount` and nests it under `transfer`, whereas
    // deposits and withdrawals call it `quantums` at the top level.
    return {
      typeUrl: '/dydxprotocol.sending.MsgCreateTransfer',
      value: { transfer: { sender, recipient, assetId: COIN_ASSET_ID, amount } },
    };
  }

  /** From the subaccount that the parameter `subaccountId` names to an address on the chain; `tag` is the memo. */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    if (code !== COIN) throw new NotSupported(`${this.id} withdraw() only support USDC`);
    // `tag` may itself be a dictionary of parameters, so from here on the subaccount is read from
    // `query`, and not from `params`.
    const { currency, memo, query } = await this.prepareWithdrawal(code, address, tag, params, { tag: true });
    const number = this.safeUint32(query, subaccountKeys);
    if (number === undefined) throw new ArgumentsRequired(`${this.id} withdraw requires subaccountId.`);
    const message = {
      typeUrl: '/dydxprotocol.sending.MsgWithdrawFromSubaccount',
      value: {
        sender: { owner: this.getWalletAddress(), number },
        recipient: address,
        assetId: COIN_ASSET_ID,
        quantums: this.scaledInteger(amount, COIN_DECIMALS),
      },
    };
    const { result } = await this.broadcastWithFee('withdraw', message, memo);
    const withdrawal = this.parseTransaction(result, currency);
    // Here the `result` itself was parsed, not the whole response as in `transfer`, so an id found
    // in it is not the number of the call and may come before the hash.
    return { ...withdrawal, id: withdrawal.id ?? this.safeText(result, 'hash') };
  }

  /** Unlike orders, these transactions pay for their gas. */
  private async broadcastWithFee(methodName: string, message: CosmosMessage, memo?: Str): Promise<Dict> {
    // The order matters: the estimate needs the signer's account, and the broadcast needs the fee.
    // The memo goes into both, because it is part of the transaction whose gas is estimated.
    const signer = await this.loadSigner();
    const fee = await this.estimateTxFee(message, memo, signer.account);
    const response = await this.broadcast(signer, message, memo, fee);
    this.requireProof(methodName, this.isAccepted(response));
    return response;
  }

  /** All that has moved, as the indexer lists it. The parameter `methodName` says whose options count. */
  async fetchTransactionsHelper(code?: Str, since?: Int, limit?: Int, params: Dict = {}): Promise<Dict[]> {
    // `methodName` is taken out here so that it steers the options without being sent to the
    // indexer as a query field.
    const { methodName = 'fetchTransactionsHelper', ...others } = params;
    const [address, rest] = this.handlePublicAddress(methodName, others);
    const [subaccountNumber, afterSubaccount] = this.handleSubaccountAndParams(methodName, rest);
    const [until, query] = this.handleParamInteger2(afterSubaccount, 'until', 'till');
    // The request has only an upper time bound. Whatever is left in `query` is spread after it and
    // so overrides these fields.
    const request = { address, subaccountNumber, createdBeforeOrAt: this.iso8601(until) };
    return this.safeRecords(await this.indexerGetTransfers({ ...request, ...query }), 'transfers');
  }

  private async fetchMovements(methodName: string, code: Str, params: Dict, types?: string[]) {
    await this.loadMarkets();
    const currency = this.currencyOrNull(code);
    // `since` and `limit` are withheld on purpose. With a limit of 1 applied this early, a newest
    // record of type TRANSFER_IN would leave `fetchDeposits` with nothing, though older deposits
    // exist. `methodName` comes after the spread, so the caller's parameters can't replace it.
    const all = await this.fetchTransactionsHelper(code, undefined, undefined, { ...params, methodName });
    return [this.filterByArray(all, 'type', types, false), currency] as const;
  }

  override async fetchTransfers(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const types = ['TRANSFER_IN', 'TRANSFER_OUT'];
    const [entries, currency] = await this.fetchMovements('fetchTransfers', code, params, types);
    return this.parseTransfers(entries, currency, since, limit);
  }

  override async fetchDepositsWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const types = ['WITHDRAWAL', 'DEPOSIT'];
    const [entries, currency] = await this.fetchMovements('fetchDepositsWithdrawals', code, params, types);
    return this.parseTransactions(entries, currency, since, limit);
  }

  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [entries, currency] = await this.fetchMovements('fetchWithdrawals', code, params, ['WITHDRAWAL']);
    return this.parseTransactions(entries, currency, since, limit);
  }

  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [entries, currency] = await this.fetchMovements('fetchDeposits', code, params, ['DEPOSIT']);
    return this.parseTransactions(entries, currency, since, limit);
  }

  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    // Without a list of types the ledger asks for all kinds of movement, transfers as well as
    // deposits and withdrawals.
    const [entries, currency] = await this.fetchMovements('fetchLedger', code, params);
    return this.parseLedger(entries, currency, since, limit);
  }

  /** What transfers, transactions and ledger entries read alike. */
  private parseMovement(raw: Dict, currency?: Currency) {
    return {
      id: this.safeString(raw, 'id'),
      timestamp: this.parse8601(this.safeString(raw, 'createdAt')),
      currency: this.safeCurrencyCode(this.safeString(raw, 'symbol'), currency),
      amount: this.safeNumber(raw, 'size'),
      info: raw,
    };
  }

  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    return this.withDatetimes({
      ...this.parseMovement(raw, currency),
      fromAccount: this.safeString(raw.sender, 'address'),
      toAccount: this.safeString(raw.recipient, 'address'),
    });
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    // One recipient fills both `address` and `addressTo`, for deposits as for withdrawals.
    const address = this.safeString(raw.recipient, 'address');
    return this.withDatetimes({
      ...this.parseMovement(raw, currency),
      txid: this.safeString(raw, 'transactionHash'),
      type: this.safeStringLower(raw, 'type'),
      address,
      addressTo: address,
      addressFrom: this.safeString(raw.sender, 'address'),
    });
  }

  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    // Upper case matches the keys of both tables, and the default keeps the lookups from getting
    // undefined. TRANSFER_OUT, for example, gives the type "transfer" and the direction "out".
    const type = this.safeStringUpper(raw, 'type', '');
    return this.safeLedgerEntry({
      ...this.parseMovement(raw, currency),
      type: this.parseLedgerEntryType(type),
      direction: this.safeString(directions, type),
      account: this.safeString(raw.sender, 'address'),
      referenceAccount: this.safeString(raw.recipient, 'address'),
      referenceId: this.safeString(raw, 'transactionHash'),
    });
  }

  parseLedgerEntryType(type: Str): Str {
    return this.translate(ledgerTypes, type);
  }
}
