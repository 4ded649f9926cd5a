import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import type { Account, Currency, Dict, Str, Transaction, Transfer } from '../../base/records.ts';
import { AftermathOrders } from './orders.ts';

/** The wallet's accounts at the venue, and the collateral that goes into and out of them. */
export class AftermathFunds extends AftermathOrders {
  override async fetchAccounts(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseAccounts(await this.privatePostAccounts({ address: this.walletAddress, ...params }));
  }

  override parseAccount(raw: Dict): Account {
    return { ...this.readFields(raw, 'id type code', 'safeText'), info: raw };
  }

  /** A new account for the currency that settles the market. */
  async createAccount(symbol: string, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    return this.transact('CreateAccount', { settleId: this.market(symbol).settleId });
  }

  /** Needs the parameter or option `account`. */
  override async fetchBalance(params: Dict = {}) {
    const [account, query] = this.requireAccount('fetchBalance', params, 'account', 'account');
    return this.parseBalance(await this.privatePostBalance({ account, ...query }));
  }

  override parseBalance(response: Dict) {
    const balance = { info: response, timestamp: this.safeInteger(response, 'timestamp') };
    for (const [code, raw] of this.entriesOf(response.balances)) {
      this.addBalanceEntry(balance, code, this.readFields(raw, 'free used total', 'safeText'));
    }
    return this.safeBalance(balance);
  }

  /** Always from the wallet into the account `toAccount`, in the currency of that account. */
  override async transfer(
    code: string,
    amount: number,
    fromAccount: string,
    toAccount: string,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const currency = this.currency(code);
    this.checkCollateral('transfer', currency);
    const response = await this.transact('Deposit', { accountId: toAccount, amount });
    const transfer = this.requireTransferId(this.parseTransfer(response, currency));
    return { ...transfer, fromAccount: this.walletAddress, toAccount, amount };
  }

  override parseTransfer(raw: Dict, currency?: Currency): Transfer {
    return {
      id: this.safeText(raw, 'id'),
      currency: this.safeCurrencyCode(this.safeString(raw, 'code'), currency),
      info: raw,
    };
  }

  /** Always into the own wallet, from the account that the parameter or option `account` names, in its currency. */
  override async withdraw(
    code: string,
    amount: number,
    address: string,
    tag?: Str | Dict,
    params: Dict = {},
  ) {
    this.checkRequiredCredentials();
    this.checkOwnAddress(address, this.walletAddress);
    const { currency, query } = await this.prepareWithdrawal(code, address, tag, params, { address: false });
    this.checkCollateral('withdraw', currency);
    const [accountId] = this.handleAccountIdAndParams('withdraw', query);
    if (accountId === undefined) {
      throw new ArgumentsRequired(`${this.id} withdraw() requires a account parameter in params`);
    }
    const response = await this.transact('Withdraw', { accountId, amount });
    const withdrawal = this.requireWithdrawalId(this.parseTransaction(response, currency));
    return { ...withdrawal, addressFrom: String(accountId), amount };
  }

  /** A request names no currency: the amount of one that no account can hold would move in the account's own. */
  private checkCollateral(methodName: string, { code }: Currency): void {
    if (this.recordsOf(this.markets).some(({ settle }) => settle === code)) return;
    throw new NotSupported(`${this.id} ${methodName}() cannot move ${code}: no market settles in it`);
  }

  override parseTransaction(raw: Dict, currency?: Currency): Transaction {
    return {
      id: this.safeText(raw, 'id'),
      txid: this.safeText(raw, 'tx_id'),
      currency: this.safeText(raw, 'code'),
      info: raw,
    };
  }
}
