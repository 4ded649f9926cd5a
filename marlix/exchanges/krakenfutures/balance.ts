import { ArgumentsRequired, BadRequest } from '../../base/errors.ts';
import type { Balance, Dict } from '../../base/records.ts';
import { KrakenfuturesMarketData } from './marketData.ts';

const accountNames = {
  main: 'cash',
  funding: 'cash',
  future: 'cash',
  futures: 'cash',
  cashAccount: 'cash',
  multiCollateralMarginAccount: 'flex',
  multiCollateral: 'flex',
  multiCollateralMargin: 'flex',
};

/** The cash account, the multi-collateral "flex" account, and the margin accounts of the markets outside it. */
export class KrakenfuturesBalance extends KrakenfuturesMarketData {
  /** The parameter `type` ("flex", "cash") or `symbol` chooses the account; without them it is "flex". */
  override async fetchBalance(params: Dict = {}): Promise<Balance> {
    await this.loadMarkets();
    const [type, { symbol, ...query }] = this.handleParamString2(params, 'type', 'account');
    const isOfMarket = type === 'marginAccount' || type === 'margin';
    if (isOfMarket && symbol === undefined) {
      throw new ArgumentsRequired(`${this.id} fetchBalance requires symbol argument for margin accounts`);
    }
    const wanted = isOfMarket ? symbol : (type ?? symbol ?? 'flex');
    const response = await this.privateGetAccounts(query);
    const account = this.safeDict(response.accounts, this.parseAccount(wanted));
    if (account === undefined) throw new BadRequest(`${this.id} fetchBalance has no account for ${wanted}`);
    return Object.assign(this.parseBalance(account), {
      info: response,
      timestamp: this.timeOf(response, 'serverTime'),
      datetime: this.safeText(response, 'serverTime'),
    });
  }

  override parseBalance(account: Dict): Balance {
    const balance = { info: account };
    for (const [id, entry] of this.entriesOf(this.safeDict2(account, 'balances', 'currencies'))) {
      const code = this.safeCurrencyCode(id);
      // Margin accounts list their contracts among the currencies.
      if (!id.includes('_')) this.addBalanceEntry(balance, code, this.balanceEntry(account, code, entry));
    }
    return this.safeBalance(balance);
  }

  private balanceEntry(account: Dict, code: string, entry: unknown): Dict {
    const kind = this.safeString2(account, 'accountType', 'type');
    if (kind === 'multiCollateralMarginAccount') {
      return { free: this.safeString(entry, 'available'), total: this.safeString(entry, 'quantity') };
    }
    if (kind === 'cashAccount') return { used: '0', total: entry };
    // A margin account tells its value as a whole, in its own currency.
    const ownCode = this.safeCurrencyCode(this.safeString(account, 'currency')) ?? code;
    if (code !== ownCode) return { total: entry };
    return {
      free: this.safeString(account.auxiliary, 'af'),
      total: this.safeString(account.auxiliary, 'pv'),
    };
  }

  /** The exchange's name of the account that a word or a market's symbol stands for. It makes no record. */
  override parseAccount(account: any): any {
    const market = this.safeDict(this.markets, account);
    if (market === undefined) return this.translate(accountNames, account);
    if (this.safeString(market.info, 'type') === 'flexible_futures') return 'flex';
    return `${market.inverse ? 'fi' : 'fv'}_${market.id.split('_')[1]}`.toLowerCase();
  }
}
