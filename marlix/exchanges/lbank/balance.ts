import { BadResponse } from '../../base/errors.ts';
import type { Balance, Dict, Market, Str, TradingFee, TradingFees } from '../../base/records.ts';
import { LbankMarketData } from './marketData.ts';

const balanceSources = [
  'spotPrivatePostSupplementUserInfo',
  'spotPrivatePostSupplementUserInfoAccount',
  'spotPrivatePostUserInfo',
] as const;

/** What the spot account holds, and what trading costs. */
export class LbankBalance extends LbankMarketData {
  override async fetchBalance(params: Dict = {}) {
    await this.loadMarkets();
    const [method] = this.handleMethodAndParams(params, 'fetchBalance', balanceSources, {
      otherwise: balanceSources[0],
    });
    return this.parseBalance(await this[method]());
  }

  override parseBalance(response: Dict): Balance {
    const balance = { info: response, timestamp: this.safeInteger(response, 'ts') };
    for (const [id, free, used] of this.holdingsOf(response.data)) {
      this.addBalanceEntry(balance, this.safeCurrencyCode(id), { free, used });
    }
    return this.safeBalance(balance);
  }

  /** Each of the three sources answers in a form of its own. */
  private holdingsOf(data: any): [currencyId: Str, free: unknown, used: unknown][] {
    if (this.safeValue(data, 'toBtc') !== undefined) {
      return this.entriesOf(data.free).map(([id, free]) => [id, free, this.safeString(data.freeze, id)]);
    }
    if (this.safeList(data, 'balances'))
      return this.recordsOf(data.balances).map((raw) => [
        this.safeString(raw, 'asset'),
        raw.free,
        raw.locked,
      ]);
    if (Array.isArray(data))
      return this.recordsOf(data).map((raw) => [this.safeString(raw, 'coin'), raw.usableAmt, raw.freezeAmt]);
    throw new BadResponse(`${this.id} fetchBalance() got an answer that is no balance`);
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}): Promise<TradingFee> {
    await this.loadMarkets();
    const market = this.market(symbol);
    return super.fetchTradingFee(market.symbol, { ...params, category: market.id });
  }

  override async fetchTradingFees(params: Dict = {}): Promise<TradingFees> {
    await this.loadMarkets();
    const response = await this.spotPrivatePostSupplementCustomerTradeFee(params);
    const fees = this.safeRecords(response, 'data').map((raw) => this.parseTradingFee(raw));
    return this.indexBy(fees, 'symbol');
  }

  parseTradingFee(raw: Dict, market?: Market): TradingFee {
    return {
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      maker: this.safeNumber(raw, 'makerCommission'),
      taker: this.safeNumber(raw, 'takerCommission'),
      percentage: undefined,
      tierBased: undefined,
      info: raw,
    };
  }
}
