import { Precise } from '../../base/precise.ts';
import type { Account, Dict } from '../../base/records.ts';
import { DeribitOrderQueries } from './orderQueries.ts';

/** What the fee schedule calls each type of market. */
const feeKinds: { [type: string]: string } = { swap: 'perpetual', future: 'future', option: 'option' };

/** The account: its balance, its fees and its sub-accounts. */
export class DeribitBalance extends DeribitOrderQueries {
  /** Of all currencies, or of the one in the parameter `code`. `used` is the maintenance margin. */
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [code, query] = this.handleParamString(params, 'code');
    const response =
      code === undefined
        ? await this.privateGetGetAccountSummaries(query)
        : await this.privateGetGetAccountSummary({ currency: this.currencyId(code), ...query });
    return this.parseBalance(this.recordOf(this.resultOf(response)));
  }

  /** Reads the summary of one currency, or a list of them. */
  override parseBalance(result: Dict) {
    const balance = { info: result };
    for (const raw of this.recordsOf(this.safeValue(result, 'summaries', [result]))) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(this.safeString(raw, 'currency')), {
        free: this.safeString(raw, 'available_funds'),
        used: this.safeString(raw, 'maintenance_margin'),
        total: this.safeString(raw, 'equity'),
      });
    }
    return this.safeBalance(balance);
  }

  override async fetchTradingFees(params: Dict = {}) {
    await this.loadMarkets();
    const [scope, query] = this.scopeAndParams('fetchTradingFees', undefined, params);
    const response = await this.privateGetGetAccountSummary({ ...scope, extended: true, ...query });
    const { fees } = this.recordOf(this.resultOf(response));
    return this.tradingFeesOfMarkets((market) => {
      const kind = feeKinds[market.type] ?? '';
      const raw = Array.isArray(fees)
        ? fees.findLast((entry) => entry?.instrument_type === kind)
        : fees?.[market.info?.price_index]?.[kind]?.default;
      // A relative rate is a part of the market's own.
      const rateOf = (name: 'maker' | 'taker') => {
        const units: Dict = { fixed: '1', relative: this.safeString(market, name) };
        const unit = units[this.safeString(raw, 'type', 'fixed')];
        const rate = Precise.stringMul(unit, this.safeString2(raw, name, `${name}_fee`));
        return this.parseNumber(rate) ?? market[name];
      };
      const rates = { maker: rateOf('maker'), taker: rateOf('taker') };
      return { info: raw ?? market, ...rates, percentage: true, tierBased: true };
    });
  }

  override async fetchAccounts(params: Dict = {}) {
    await this.loadMarkets();
    return this.parseAccounts(this.resultOf(await this.privateGetGetSubaccounts(params)));
  }

  override parseAccount(raw: Dict): Account {
    return { info: raw, id: this.safeString(raw, 'id'), type: this.safeString(raw, 'type'), code: undefined };
  }
}
