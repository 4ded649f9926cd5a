/*
 * Reads the balance, ledger, deposits and withdrawals of one account, and sends withdrawals. The
 * requests start from loadAccountAndParams, which loads the markets and picks the account, and
 * their answers go to the parser for that kind of record. A withdrawal takes several calls: the
 * exchange first supplies a form, which is filled in and sent back inside the ticket.
 * parseTransaction reads deposits and withdrawals alike, including the answer to a new withdrawal,
 * and tells them apart by the id they carry.
 */
import { AuthenticationError, ExchangeError, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Currency,
  DepositAddress,
  Dict,
  Int,
  LedgerEntry,
  Str,
  Transaction,
} from '../../base/records.ts';
import { parseJson } from '../../base/support/index.ts';
import { NdaxOrders } from './orders.ts';

/**
 * A hold is filed under what it is held for: `OrderHold` is a trade, `WithdrawHold` a transaction.
 */
const ledgerTypes = {
  Trade: 'trade',
  OrderHold: 'trade',
  MarginHold: 'trade',
  ManualHold: 'trade',
  ManualEntry: 'trade',
  MarginAcquisition: 'trade',
  MarginRelinquish: 'trade',
  MarginQuoteHold: 'trade',
  Deposit: 'transaction',
  Withdraw: 'transaction',
  WithdrawHold: 'transaction',
  DepositHold: 'transaction',
  Transfer: 'transfer',
};

/**
 * The order of the entries is part of the data, since withNumbers derives each number from its
 * position: New is 0, Rejected 3, FullyProcessed 5. An entry inserted or moved here shifts the
 * numbers after it in both tables.
 */
const firstStatuses = {
  New: 'pending',
  AdminProcessing: 'pending',
  Accepted: 'pending',
  Rejected: 'failed',
  SystemProcessing: 'pending',
  FullyProcessed: 'ok',
  Failed: 'failed',
  Pending: 'pending',
};

/**
 * These keep their order but not their numbers: AmlProcessing is 9 for a deposit and 13 for a
 * withdrawal, because different entries come before it.
 */
const checkStatuses = {
  AmlProcessing: 'pending',
  AmlAccepted: 'pending',
  AmlRejected: 'failed',
  AmlFailed: 'failed',
  LimitsAccepted: 'pending',
  LimitsRejected: 'failed',
};

/** A status is known by its name and by its number, which is its place here. */
const withNumbers = (statuses: Dict): Dict => ({
  ...statuses,
  ...Object.fromEntries(Object.values(statuses).entries()),
});

/**
 * Position gives the number, so the place of each spread matters. For deposits Confirmed is 8 and
 * LimitsRejected 14; for withdrawals Pending2Fa is 8, LimitsRejected 18 and Confirmed2Fa 22.
 */
const ticketStatuses = {
  deposit: withNumbers({ ...firstStatuses, Confirmed: 'pending', ...checkStatuses }),
  withdrawal: withNumbers({
    ...firstStatuses,
    Pending2Fa: 'pending',
    AutoAccepted: 'pending',
    Delayed: 'pending',
    UserCanceled: 'canceled',
    AdminCanceled: 'canceled',
    ...checkStatuses,
    Submitted: 'pending',
    Confirmed: 'pending',
    ManuallyConfirmed: 'pending',
    Confirmed2Fa: 'pending',
  }),
};

/** Balance, ledger, deposits and withdrawals. The parameter `accountId` chooses among the user's accounts. */
export class NdaxFunds extends NdaxOrders {
  override async fetchBalance(params: Dict = {}) {
    const [account, query] = await this.loadAccountAndParams(params);
    return this.parseBalance(await this.privateGetGetAccountPositions({ ...account, ...query }));
  }

  override parseBalance(response: Dict[]) {
    const balance = { info: response };
    for (const raw of this.recordsOf(response)) {
      // A product that is not listed has only its number, and is left out.
      const currency = this.safeDict(this.currencies_by_id, this.safeString(raw, 'ProductId', ''));
      // `Amount` is entered as the total, so it is taken to include the part in `Hold`.
      this.addBalanceEntry(balance, currency?.code, {
        total: this.safeString(raw, 'Amount'),
        used: this.safeString(raw, 'Hold'),
      });
    }
    return this.safeBalance(balance);
  }

  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [account, query] = await this.loadAccountAndParams(params);
    const currency = this.currencyOrNull(code);
    // The limit is sent as `Depth`, which a parameter of that name overrides. `since` is not sent;
    // it is applied when the answer is parsed.
    const response = await this.privateGetGetAccountTransactions({ ...account, Depth: limit, ...query });
    return this.parseLedger(response, currency, since, this.limitOfAnswer('fetchLedger', params, limit));
  }

  parseLedgerEntryType(type: Str): Str {
    return this.translate(ledgerTypes, type);
  }

  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    // A row has a credit and a debit column. An amount that is not above zero becomes undefined,
    // so that `credit ?? debit` finds the side that moved.
    const [credit, debit] = ['CR', 'DR'].map((key) => {
      const amount = this.safeString(raw, key);
      return Precise.stringGt(amount, '0') ? amount : undefined;
    });
    const after = this.safeString(raw, 'Balance');
    // `Balance` is the state after the entry. With CR 4, DR 0 and Balance 10, the direction is
    // `in`, the amount 4 and `before` 6. The maximum keeps `before` from going below zero: CR 4
    // with Balance 3 gives 0. For a debit `before` is left undefined.
    return this.safeLedgerEntry(
      {
        info: raw,
        id: this.safeString(raw, 'TransactionId'),
        timestamp: this.safeInteger(raw, 'TimeStamp'),
        account: this.safeString(raw, 'AccountId'),
        referenceId: this.safeString(raw, 'ReferenceId'),
        referenceAccount: this.safeString(raw, 'Counterparty'),
        type: this.parseLedgerEntryType(this.safeString(raw, 'ReferenceType')),
        direction: credit ? 'in' : debit && 'out',
        amount: credit ?? debit,
        before: credit && Precise.stringMax('0', Precise.stringSub(after, credit)),
        after,
        status: 'ok',
      },
      this.safeCurrency(this.safeString(raw, 'ProductId'), currency),
    );
  }

  override async fetchDepositAddress(code: string, params: Dict = {}) {
    const [account, rest] = await this.loadAccountAndParams(params);
    const currency = this.currency(code);
    const query = this.withoutNetwork('fetchDepositAddress', currency, rest);
    // The remaining parameters are spread over this request, which is how createDepositAddress
    // turns `GenerateNewKey` to true.
    const request = { ...account, ProductId: currency.id, GenerateNewKey: false };
    return this.parseDepositAddress(await this.privateGetGetDepositInfo({ ...request, ...query }), currency);
  }

  /**
   * Asks the same endpoint as fetchDepositAddress, with the request for a new key passed along as
   * an ordinary parameter.
   */
  override async createDepositAddress(code: string, params: Dict = {}) {
    return this.fetchDepositAddress(code, { GenerateNewKey: true, ...params });
  }

  /**
   * `DepositInfo` is a JSON list inside a string, and its last entry is used. An entry such as
   * 'abc?memo=123' splits into address 'abc' and tag '123'; without the memo part the tag is
   * undefined. If there is no text entry, checkAddress is given undefined.
   */
  override parseDepositAddress(raw: Dict, currency?: Currency): DepositAddress {
    const newest = this.itemsOf(this.parseJson(raw.DepositInfo)).at(-1);
    const [address, tag] = this.isString(newest) ? newest.split('?memo=') : [];
    return {
      info: raw,
      currency: this.safeCurrencyCode(undefined, currency),
      network: undefined,
      address: this.checkAddress(address),
      tag: tag || undefined,
    };
  }

  /**
   * An answer in text form is parsed twice: brackets around it make a list with one string, and
   * that string is then parsed as the list of tickets. `since` and `limit` are not sent but
   * applied by parseTransactions.
   */
  override async fetchDeposits(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [account, query] = await this.loadAccountAndParams(params);
    const currency = this.currencyOrNull(code);
    const response = await this.privateGetGetDeposits({ ...account, ...query });
    // The list may come inside a JSON string, which the base hands on as it stands.
    const tickets = this.isString(response) ? this.parseJson(this.parseJson(`[${response}]`)?.[0]) : response;
    return this.parseTransactions(tickets, currency, since, limit);
  }

  /**
   * As with deposits, the request names only the account and the caller's parameters; currency,
   * `since` and `limit` are applied to the answer.
   */
  override async fetchWithdrawals(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [account, query] = await this.loadAccountAndParams(params);
    const currency = this.currencyOrNull(code);
    return this.parseTransactions(
      await this.privateGetGetWithdraws({ ...account, ...query }),
      currency,
      since,
      limit,
    );
  }

  /**
   * `amount` is in the currency `code`. Needs a session (`signIn`) and the credential `twofa`. A network cannot be
   * chosen. General retry settings never repeat it.
   */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    // The session and the second factor are checked before any request is made, so a withdrawal
    // that cannot succeed stops early.
    if (!this.options.sessionToken) {
      throw new AuthenticationError(`${this.id} call signIn() method to obtain a session token`);
    }
    if (!this.twofa)
      throw new AuthenticationError(`${this.id} withdraw() requires exchange.twofa credentials`);
    const { currency, memo, query } = await this.prepareWithdrawal(code, address, tag, params, { tag: true });
    const [account, rest] = await this.loadAccountAndParams(query);
    const product = { ...account, ProductId: currency.id };
    // Has to come before the form is filled in, since the exchange decides which fields the form
    // has.
    const [templateType, template] = await this.fetchWithdrawalTemplate(product, code);
    // A form without a `Memo` field has no place for the tag. Refusing is better than sending the
    // funds without it, as the receiver may need it to credit them.
    if (memo !== undefined && !('Memo' in template)) {
      throw new NotSupported(`${this.id} withdraw() cannot send a tag with ${code}`);
    }
    // The exchange's own fields are kept and only the address and memo are replaced. Without a
    // tag, the memo that came with the form stays.
    const form = { ...template, ExternalAddress: address, Memo: memo ?? template.Memo };
    // JSON is nested twice: the form is a string inside the payload, and the payload is a string
    // inside the request.
    const payload = { ...product, Amount: amount, TemplateForm: this.json(form), TemplateType: templateType };
    // The one-time code is made here, after the template calls, because such codes are valid only
    // for a short time.
    const request = { TfaType: 'Google', TFaCode: this.oath(), Payload: this.json(payload) };
    const response = await this.privatePostCreateWithdrawTicket({ ...request, ...rest });
    const withdrawal = this.parseTransaction(response, currency);
    // A new ticket may be confirmed before it has a number.
    this.requireProof('withdraw', withdrawal.id ?? response.result === true);
    return withdrawal;
  }

  /** The first form that the exchange offers for a withdrawal of the product, with the name of its type. */
  private async fetchWithdrawalTemplate(product: Dict, code: string): Promise<[type: Str, template: Dict]> {
    // Only the first template type is used. An empty list leaves `kind` undefined, which is
    // reported as an error naming the currency.
    const [kind] = this.safeRecords(await this.privateGetGetWithdrawTemplateTypes(product), 'TemplateTypes');
    if (kind === undefined) {
      throw new ExchangeError(`${this.id} withdraw() could not find a withdraw template type for ${code}`);
    }
    const type = this.safeString(kind, 'TemplateName');
    const request = {
      ...product,
      TemplateType: type,
      AccountProviderId: this.safeString(kind, 'AccountProviderId'),
    };
    const response = await this.privateGetGetWithdrawTemplate(request);
    // Its numbers stay numbers: the form goes back as it came.
    const template = parseJson(response.Template, false);
    // Only an object is accepted, because withdraw looks for `Memo` in it and spreads its fields
    // into the form.
    if (this.isDictionary(template)) return [type, template];
    throw new ExchangeError(`${this.id} withdraw() could not find a withdraw template for ${code}`);
  }

  /**
   * The type is needed because the same number means different things: 11 is failed for a deposit
   * but canceled for a withdrawal.
   */
  parseTransactionStatusByType(status: Str, type?: Str): Str {
    return this.translate(this.safeDict(ticketStatuses, type ?? ''), status);
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    const code = this.safeCurrencyCode(this.safeString2(raw, 'ProductId', 'AssetId'), currency);
    const depositId = this.safeText(raw, 'DepositId');
    const withdrawalId = this.safeText(raw, 'WithdrawId');
    // A deposit id is looked for first. A record with neither id gets no type, and so no status
    // table of its own.
    const type = depositId ? 'deposit' : withdrawalId && 'withdrawal';
    // Details come as JSON text in different fields, depending on the kind of record. They are
    // merged into one object, where the template or deposit fields win over the withdrawal
    // details.
    const form = {
      ...this.parseJson(raw.WithdrawTransactionDetails),
      ...this.parseJson(this.safeString2(raw, 'TemplateForm', 'DepositInfo')),
    };
    const address = this.safeString2(form, 'ExternalAddress', 'ToAddress');
    const fee = this.safeNumber(raw, 'FeeAmount');
    // The update time comes from the details if they have one, else from the record itself. A fee
    // of 0 is still reported, since only an undefined one is left out, and it is counted in the
    // currency of the transaction.
    return this.withDatetimes({
      info: raw,
      id: depositId ?? withdrawalId,
      txid: this.safeString2(form, 'TxId', 'TXId'),
      type,
      timestamp: this.safeInteger(form, 'TimeSubmitted'),
      updated: this.safeInteger(form, 'LastUpdated') ?? this.safeInteger(raw, 'LastUpdateTimeStamp'),
      currency: code,
      address,
      addressTo: address,
      addressFrom: this.safeString(form, 'FromAddress'),
      amount: this.safeNumber(raw, 'Amount'),
      status: this.parseTransactionStatusByType(this.safeString(raw, 'TicketStatus'), type),
      fee: fee === undefined ? undefined : { currency: code, cost: fee },
    });
  }
}
