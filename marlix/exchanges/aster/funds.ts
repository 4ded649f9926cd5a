/*
 * Reads balances and the income ledger, withdraws to a chain address and moves money between the
 * spot and perpetuals wallets. Balances come from either service, the ledger from the perpetuals
 * one, and withdrawals and transfers go through the spot one. Methods that move money check their
 * arguments before they post, then read the answer with a parser and require an id in it. A
 * withdrawal carries an extra signature of its own, made over the finished request.
 */
import { ArgumentsRequired, BadRequest, InvalidAddress } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type { Currency, Dict, Int, LedgerEntry, Str, Transaction, Transfer } from '../../base/records.ts';
import { AsterOrders } from './orders.ts';

/**
 * Different words of the exchange may share one type here, as both cashback entries do; the
 * original word remains in the entry's `info`.
 */
const ledgerTypes = {
  TRANSFER: 'transfer',
  WELCOME_BONUS: 'cashback',
  REALIZED_PNL: 'trade',
  FUNDING_FEE: 'fee',
  COMMISSION: 'commission',
  INSURANCE_CLEAR: 'settlement',
  MARKET_MERCHANT_RETURN_REWARD: 'cashback',
};

/**
 * Accepts either case and an optional 0x prefix. It tests the form only and compares no checksum.
 */
const walletAddress = /^(0x)?[\da-f]{40}$/i;

/** Balances, and money that leaves or changes wallets. */
export class AsterFunds extends AsterOrders {
  /** `params.type` is "spot" or "swap". */
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarketsAndSignIn();
    const [type, query] = this.handleKnownType('fetchBalance', undefined, params);
    // The perpetuals service answers with the list itself, while the spot service nests it under
    // `balances`.
    if (type === 'swap') return this.parseBalance(await this.fapiPrivateGetV3Balance(query));
    const account = this.recordOf(await this.sapiPrivateGetV3Account(query));
    return this.parseBalance(this.safeList(account, 'balances', []));
  }

  /**
   * The two services give different pairs of figures: spot has `free` and `locked`, perpetuals
   * have `balance` and `availableBalance`. With a balance of 10 and 7 available, total is 10, free
   * is 7 and used stays undefined when safeBalance() gets the entry.
   */
  override parseBalance(entries: Dict[]) {
    const balance = { info: entries };
    for (const raw of this.recordsOf(entries)) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'asset')), {
        free: this.safeString2(raw, 'free', 'availableBalance'),
        used: this.safeString(raw, 'locked'),
        total: this.safeString(raw, 'balance'),
      });
    }
    return this.safeBalance(balance);
  }

  /** Requires `params.fee`, in the currency `code`, and `network` ("ERC20", "BEP20", "ARBONE") or `chainId`. */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    const { currency, network, query } = await this.prepareWithdrawal(code, address, tag, params, {
      network: true,
    });
    if (!walletAddress.test(address)) {
      throw new InvalidAddress(`${this.id} withdraw() requires an address of 40 hexadecimal digits`);
    }
    // The chain and the fee are settled before signing in, so a wrong argument fails without a
    // withdrawal request.
    const [chainName, chainId] = this.chainOf(network, this.safeInteger(query, 'chainId'));
    const fee = this.safeText(query, 'fee');
    if (fee === undefined) throw new ArgumentsRequired(`${this.id} withdraw require fee parameter`);
    await this.signIn();
    // `chainId` and `fee` are left out of the spread because their resolved forms stand above it
    // and would be overwritten. Other parameters of the caller do replace the fields set here.
    const request = {
      asset: currency.id,
      receiver: address,
      userNonce: this.newNonce(),
      chainId,
      fee,
      amount: this.currencyToPrecision(currency.code, amount, chainName),
      ...this.omit(query, 'chainId', 'fee'),
    };
    // Signs the same object that is sent, so a field added or changed after this step would not be
    // covered by the signature.
    const userSignature = this.signWithdrawPayload(request, chainName);
    const response = await this.sapiPrivatePostV3AsterUserWithdraw({ ...request, userSignature });
    return this.requireWithdrawalId(this.parseTransaction(this.recordOf(response), currency));
  }

  /** Name and id of the chain are both signed: of a known chain either tells the other, and they must agree. */
  private chainOf(network: Str, givenId: Int): [name: string, id: number] {
    // Examples: "erc20" becomes ETH with the id 1, and the id 42161 alone gives Arbitrum. Names
    // are compared in upper case because the table spells that last one in mixed case.
    const named = this.translate(this.options.networks, network?.toUpperCase());
    const known = this.entriesOf(this.options.networksToChainId);
    const byName = known.find(([name]) => name.toUpperCase() === named?.toUpperCase());
    const byId = known.find(([, id]) => Number(id) === givenId);
    // A given id goes before the one in the table; a conflict between the two is caught further
    // down.
    const chainId = givenId ?? byName?.[1];
    if (chainId === undefined) {
      throw new ArgumentsRequired(`${this.id} withdraw require chainId or network parameter`);
    }
    const chainName = byName?.[0] ?? named ?? byId?.[0];
    if (chainName === undefined) {
      throw new BadRequest(`${this.id} withdraw() requires a network parameter for the chainId ${chainId}`);
    }
    // BEP20 with the id 1 is refused, since BSC has 56. A name missing from the table is refused
    // too if the id belongs to a known chain. If neither is known, both pass as given, because
    // there is nothing to compare them with.
    if (byName ? Number(byName[1]) !== Number(chainId) : byId && named) {
      throw new BadRequest(
        `${this.id} withdraw() got the chainId ${chainId}, which is not that of ${network}`,
      );
    }
    return [chainName, chainId];
  }

  /** Reads the answer to a withdrawal, which tells nothing but its ids. */
  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    return this.withDatetimes({
      id: this.safeString(raw, 'withdrawId'),
      txid: this.safeString(raw, 'hash'),
      type: 'withdrawal',
      timestamp: undefined,
      info: raw,
    });
  }

  /** Between "spot" and "swap". */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    await this.loadMarketsAndSignIn();
    const currency = this.currency(code);
    // From "spot" to "swap" this gives SPOT_FUTURE. The same wallet twice gives SPOT_SPOT, and a
    // missing account leaves a gap beside the underscore, so the check below refuses both.
    const kindType = [fromAccount, toAccount]
      .map((account) => account && this.convertTypeToAccount(account).toUpperCase())
      .join('_');
    if (kindType !== 'SPOT_FUTURE' && kindType !== 'FUTURE_SPOT') {
      throw new ArgumentsRequired(
        `${this.id} transfer() requires fromAccount and toAccount parameters to be either SPOT or FUTURE`,
      );
    }
    // Taken out of the rest so that an explicit undefined cannot overwrite the default made from
    // the clock.
    const { clientTranId, ...rest } = params;
    const response = await this.sapiPrivatePostV3AssetWalletTransfer({
      asset: currency.id,
      amount: this.currencyToPrecision(currency.code, amount),
      kindType,
      clientTranId: clientTranId ?? String(this.milliseconds()),
      ...rest,
    });
    return this.requireTransferId(this.parseTransfer(this.recordOf(response), currency));
  }

  /**
   * A status other than SUCCESS is passed on in the exchange's own words.
   */
  parseTransferStatus(status: Str): Str {
    return status === 'SUCCESS' ? 'ok' : status;
  }

  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    const code = this.safeString(raw, 'code');
    return this.withDatetimes({
      id: this.safeString(raw, 'tranId'),
      timestamp: undefined,
      // The same member may hold the word of success.
      currency: this.safeCurrencyCode(code === '200' ? undefined : code, currency),
      status: this.parseTransferStatus(this.safeString(raw, 'status')),
      info: raw,
    });
  }

  /** Of the wallet for perpetuals. The exchange counts `limit` over all currencies. */
  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarketsAndSignIn();
    const currency = this.currencyOrNull(code);
    // The currency is not part of the request and is applied only when the answer is parsed. If
    // 100 entries are asked for and 30 of them are in that currency, no more than 30 can remain.
    const response = await this.fapiPrivateGetV3Income(this.rangeQuery(since, limit, params));
    return this.parseLedger(response, currency, since, limit);
  }

  parseLedgerEntryType(type: Str): Str {
    return this.translate(ledgerTypes, type);
  }

  /**
   * An income of -0.5 becomes the direction "out" with the amount 0.5. Zero counts as "out" as
   * well, and without an income the direction is undefined.
   */
  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    const income = this.safeText(raw, 'income');
    const entry = {
      id: this.safeString(raw, 'tranId'),
      referenceId: this.safeString(raw, 'tradeId'),
      timestamp: this.safeInteger(raw, 'time'),
      type: this.parseLedgerEntryType(this.safeString(raw, 'incomeType')),
      direction: income && (Precise.stringGt(income, '0') ? 'in' : 'out'),
      amount: Precise.stringAbs(income),
      info: raw,
    };
    return this.safeLedgerEntry(entry, this.safeCurrency(this.safeString(raw, 'asset'), currency));
  }
}
