/*
 * Reads the balance, the fee rates and the balance history, and sends withdrawals and transfers.
 * The reads build their query with accountRequest and use public endpoints, so they need an
 * address but no signature. The two methods that move money check the coin first, build a signed
 * request, compare its account with the address that the caller named, and only then post it.
 * Neither returns normally unless the answer says `success: true`.
 */
import { BadRequest, NotSupported } from '../../base/errors.ts';
import type {
  Currency,
  Dict,
  Int,
  LedgerEntry,
  Market,
  Str,
  TradingFee,
  Transaction,
  Transfer,
} from '../../base/records.ts';
import { PacificaOrderQueries } from './orderQueries.ts';
import { COIN } from './tables.ts';

/** The other events ("trade", "funding", "fee", "rebate", "cashback", "referral", "airdrop", "payout") keep their names. */
const ledgerTypes = {
  subaccount_transfer: 'transfer',
  deposit: 'transaction',
  deposit_release: 'transaction',
  withdraw: 'transaction',
  market_liquidation: 'trade',
  backstop_liquidation: 'trade',
  adl_liquidation: 'trade',
};

const base58Address = /^[1-9A-HJ-NP-Za-km-z]{32,44}$/;

/** The balance and its history, fee rates, and money that leaves the account. */
export class PacificaFunds extends PacificaOrderQueries {
  override async fetchBalance(params: Dict = {}) {
    const response = await this.publicGetAccount(this.accountRequest('fetchBalance', params));
    // Accepts the account record under `data` or at the top level of the answer.
    const data = this.recordOf(response.data ?? response);
    return this.safeBalance({
      info: data,
      timestamp: this.safeInteger(data, 'updated_at'),
      [COIN]: {
        free: this.safeString(data, 'available_to_spend'),
        used: this.safeString(data, 'total_margin_used'),
        total: this.safeString(data, 'account_equity'),
      },
    });
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The same endpoint as for the balance: the fee rates belong to the account, and the market
    // only labels the result.
    const response = await this.publicGetAccount(this.accountRequest('fetchTradingFee', params));
    return this.parseTradingFee(this.recordOf(response.data), market);
  }

  parseTradingFee(raw: Dict, market?: Market): TradingFee {
    return {
      info: raw,
      symbol: this.safeSymbol(undefined, market),
      maker: this.safeNumber(raw, 'maker_fee'),
      taker: this.safeNumber(raw, 'taker_fee'),
      percentage: undefined,
      tierBased: undefined,
    };
  }

  override async fetchLedger(code?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // fetchLedger has a currency code as its first argument, so `code` goes where the other
    // histories pass a symbol.
    if (this.wantsPages('fetchLedger', params))
      return this.fetchPagesByCursor('fetchLedger', code, since, limit, params);
    const response = await this.publicGetAccountBalanceHistory(
      this.accountRequest('fetchLedger', params, { limit }),
    );
    return this.parseLedger(this.addPaginationCursorToResult(response), undefined, since, limit);
  }

  override parseLedgerEntry(raw: Dict, currency?: Currency): LedgerEntry {
    const entry = {
      info: raw,
      type: this.parseLedgerEntryType(this.safeString(raw, 'event_type')),
      amount: this.safeString(raw, 'amount'),
      after: this.safeString(raw, 'balance'),
      timestamp: this.safeInteger(raw, 'created_at'),
    };
    return this.safeLedgerEntry(entry, currency);
  }

  parseLedgerEntryType(type: Str): Str {
    // For example 'adl_liquidation' becomes 'trade', while 'funding' has no entry and stays
    // 'funding'.
    return this.translate(ledgerTypes, type);
  }

  /** USDC only, and only to the account's own wallet. General retry settings never repeat it. */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ): Promise<Transaction> {
    this.checkCoin('withdraw', code);
    const { query } = await this.prepareWithdrawal(code, address, tag, params, { address: false });
    const request = this.actionRequest('withdraw', { amount: this.numberToString(amount) }, query);
    // The address is not among the fields that are sent, so the exchange would pay out to the
    // account's own wallet whatever the caller wrote. The check needs the account of the finished
    // request and must stay ahead of the post.
    this.checkOwnAddress(address, request.account);
    const response = await this.privatePostAccountWithdraw(request);
    // Only the boolean true counts as proof. This runs after the post, so a failure here does not
    // show that no money has left.
    this.requireProof('withdraw', response.success === true);
    return { info: response };
  }

  /**
   * USDC only, from the own account (or the parameter `account`) to the address `toAccount`. General retry settings
   * never repeat it.
   */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    this.checkCoin('transfer', code);
    this.checkRequiredArgument('transfer', toAccount, 'toAccount');
    const fields = { to_account: toAccount, amount: this.numberToString(amount) };
    const request = this.actionRequest('transfer_funds', fields, params);
    // Only a `fromAccount` that looks like an address is compared. A label such as 'main' passes,
    // and the money comes from the account of the request in either case.
    if (base58Address.test(fromAccount) && fromAccount !== request.account) {
      throw new BadRequest(
        `${this.id} transfer() would take the money from ${request.account}, not from ${fromAccount}`,
      );
    }
    // A second attempt follows only a refused signature. After another error, such as a timeout,
    // the first transfer may have gone through, and repeating it could pay twice. The type is part
    // of what is signed, so the request is built anew with the same fields. If the second attempt
    // fails, its error reaches the caller.
    const response = await this.privatePostAccountSubaccountTransfer(request).catch((error) => {
      if (!String(error).includes('Verification failed')) throw error;
      // The exchange lists this type too. Nothing has moved under a signature that it refuses.
      return this.privatePostAccountSubaccountTransfer(
        this.actionRequest('subaccount_transfer', fields, params),
      );
    });
    this.requireProof('transfer', response.success === true);
    return this.parseTransfer(this.recordOf(response.data));
  }

  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    // The status is fixed because transfer gets here only after the success check. A direct call
    // gets 'ok' for whatever record it passes.
    return { info: raw, status: 'ok' };
  }

  /**
   * Both callers run this before they build a request. The comparison is exact, so 'usdc' in lower
   * case is refused like a different coin.
   */
  private checkCoin(methodName: string, code: Str): void {
    this.checkRequiredArgument(methodName, code, 'code');
    if (code !== COIN) throw new NotSupported(`${this.id} ${methodName}() supports ${COIN} only`);
  }
}
