/*
 * Reads the private account endpoints and turns their answers into account, balance and fee
 * records. Each fetch method sends its request, unwraps the answer and leaves the mapping to a
 * parse method or a shared reader. Balances and fees load the markets first, because their rows
 * name tokens and symbols that must be resolved to codes; accounts need no such lookup.
 */
import type { Account, Dict, Market, TradingFee } from '../../base/records.ts';
import { readAccountFees, rowsOf } from '../../protocols/woo/rowsAndAlgoOrders.ts';
import { WooMarketData } from './marketData.ts';

/** The accounts, what they hold and what they pay for trading. */
export class WooBalance extends WooMarketData {
  override async fetchAccounts(params: Dict = {}) {
    // Both requests get the same params and run at once. If either fails, the whole call fails and
    // no partial list comes back.
    const [main, others] = await Promise.all([
      this.v3PrivateGetAccountInfo(params),
      this.v3PrivateGetAccountSubAccountsAll(params),
    ]);
    // The main account is put first, ahead of the sub-accounts.
    return this.parseAccounts([main.data, ...rowsOf(others)], params);
  }

  override parseAccount(raw: Dict): Account & { name: string | undefined } {
    return {
      info: raw,
      id: this.safeString(raw, 'applicationId'),
      name: this.safeStringN(raw, ['name', 'account', 'alias']),
      code: undefined,
      type: this.safeStringLower(raw, 'accountType') || 'subaccount',
    };
  }

  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.v3PrivateGetAssetBalances(params);
    // An answer without a data field is parsed as a whole.
    return this.parseBalance(response.data ?? response);
  }

  override parseBalance(data: Dict) {
    const balance = { info: data };
    // The name 'holding' occurs twice: here for the list of rows, and inside each row for the
    // total held.
    for (const raw of this.safeRecords(data, 'holding')) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'token')), {
        total: this.safeString(raw, 'holding'),
        free: this.safeString(raw, 'availableBalance'),
      });
    }
    return this.safeBalance(balance);
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.v3PrivateGetTradeTradingFee({ symbol: market.id, ...params });
    return this.parseTradingFee(this.recordOf(response.data), market);
  }

  parseTradingFee(raw: Dict, market?: Market): TradingFee {
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      maker: this.safeFraction(raw, 'makerFee'),
      taker: this.safeFraction(raw, 'takerFee'),
      percentage: undefined,
      tierBased: undefined,
    };
  }

  override async fetchTradingFees(params: Dict = {}) {
    await this.loadMarkets();
    // These rates belong to the account, so one request serves for the markets together.
    return readAccountFees(this, await this.v3PrivateGetAccountInfo(params), 'makerFeeRate', 'takerFeeRate');
  }
}
