/*
 * Answers what a withdrawal costs by coin and network, and what maker and taker trades cost by
 * market. The withdrawal methods read the same capital configuration and differ in the shape they
 * return. The trading methods first settle whether spot or one side of the futures is meant, since
 * that decides the endpoint and where the rates come from. Spot rates come from the answer itself,
 * while fetchTradingFees looks futures rates up in a local table by account tier.
 */
import type { Currency, Dict, Market, Strings, TradingFee, TradingFees } from '../../base/records.ts';
import type { EndpointName } from './core.ts';
import { BinanceFunds } from './funds.ts';
import type { FuturesAccount, Routes } from './routing.ts';

/**
 * Keyed by the account that futuresRoute returns, so a new futures account needs an entry here
 * before fetchTradingFee can serve it.
 */
const commissions: Routes<FuturesAccount> = {
  linear: 'fapiPrivateGetCommissionRate',
  inverse: 'dapiPrivateGetCommissionRate',
  portfolioLinear: 'papiGetUmCommissionRate',
  portfolioInverse: 'papiGetCmCommissionRate',
};

/** What withdrawals and trades cost. */
export class BinanceFees extends BinanceFunds {
  /** Of every currency, whatever the codes are. */
  override async fetchTransactionFees(codes?: Strings, params: Dict = {}): Promise<Dict> {
    await this.loadMarkets();
    const response = await this.sapiGetCapitalConfigGetall(params);
    // Records whose key yields no code are dropped, and of two records with the same code the
    // later one wins.
    const byCode = (records: Dict[], key: string, valueOf: (raw: Dict) => unknown) =>
      Object.fromEntries(
        records.flatMap((raw) => {
          const code = this.safeCurrencyCode(this.safeString(raw, key));
          return code ? [[code, valueOf(raw)]] : [];
        }),
      );
    // The outer call groups by coin and the inner one by network: a coin X whose network N has a
    // withdrawFee of 0.5 becomes withdraw.X.N = 0.5. Network names pass through safeCurrencyCode
    // here, not through networkIdToCode as in parseDepositWithdrawFee.
    const withdraw = byCode(this.recordsOf(response), 'coin', (coin) =>
      byCode(this.safeRecords(coin, 'networkList'), 'network', (chain) =>
        this.safeNumber(chain, 'withdrawFee'),
      ),
    );
    return { withdraw, deposit: {}, info: response };
  }

  override async fetchDepositWithdrawFees(codes?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    return this.parseDepositWithdrawFees(await this.sapiGetCapitalConfigGetall(params), codes, 'coin');
  }

  override parseDepositWithdrawFee(raw: Dict, currency?: Currency) {
    const chains = this.safeRecords(raw, 'networkList').map((chain) => ({
      network: this.networkIdToCode(this.safeString(chain, 'network'), currency?.code),
      fee: this.safeNumber(chain, 'withdrawFee'),
      percentage: undefined,
      isDefault: chain.isDefault === true,
    }));
    return this.feesOfChains(raw, chains);
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [side, others] = this.handleSide('fetchTradingFee', market, market.type, params);
    // Without a side, 'linear' only lets the route be worked out: the account is then ignored and
    // just the query is used.
    const { account, query } = this.futuresRoute('fetchTradingFee', side ?? 'linear', others);
    const endpoint: EndpointName = side ? commissions[account] : this.options.spotFeesEndpoint;
    const response = await this[endpoint]({ symbol: market.id, ...query });
    return this.parseTradingFee(this.recordOf(response), this.marketOnLine(side ?? 'spot', market));
  }

  /** Futures accounts tell only their fee tier; the rates are those of the description. */
  override async fetchTradingFees(params: Dict = {}): Promise<TradingFees> {
    await this.loadMarkets();
    const [type, others] = this.handleMarketTypeAndParams('fetchTradingFees', undefined, params);
    const [subType, query] = this.handleSubTypeAndParams('fetchTradingFees', undefined, others, 'linear');
    if (type === 'spot' || type === 'margin') {
      const response = await this[this.options.spotFeesEndpoint as EndpointName](query);
      return this.indexBy(
        this.recordsOf(response).map((raw) => this.parseTradingFee(raw)),
        'symbol',
      );
    }
    const side = this.sideOf(type, subType);
    // Types that are neither spot, margin nor futures get an empty result without a request.
    if (side === undefined) return {};
    const account =
      await this[side === 'linear' ? 'fapiPrivateGetAccountConfig' : 'dapiPrivateGetAccount'](query);
    const feeTier = this.safeInteger(account, 'feeTier');
    const { tiers } = this.fees[side].trading;
    // A tier is the index of a row, and the rate is the second item of that row: tier 2 reads
    // rows[2][1].
    const [maker, taker] = [tiers.maker, tiers.taker].map((rows) => this.safeNumber(rows[feeTier!], 1));
    return this.tradingFeesOfMarkets((market) =>
      market[side] ? { info: { feeTier }, maker, taker } : undefined,
    );
  }

  /**
   * Takes either pair of field names, so one parser serves the spot and the futures answers.
   */
  parseTradingFee(raw: Dict, market?: Market): TradingFee {
    return {
      info: raw,
      symbol: this.marketOf(raw, market, 'spot').symbol,
      maker: this.safeNumber2(raw, 'makerCommission', 'makerCommissionRate'),
      taker: this.safeNumber2(raw, 'takerCommission', 'takerCommissionRate'),
      percentage: undefined,
      tierBased: undefined,
    };
  }
}
