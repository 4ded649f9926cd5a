/*
 * Builds the currencies and markets that symbols and codes are resolved against, and reads
 * trading, deposit and withdrawal fees. Spot and contract markets come from two endpoints asked at
 * the same time; both pass through one helper for their common fields before each adds its own.
 * The fee methods call `loadMarkets()` before they resolve a symbol, code or id, while those that
 * fetch currencies and markets do not. The chains of a currency are read for two purposes: as its
 * networks and as its withdrawal fees.
 */
import type {
  Currency,
  DepositWithdrawFees,
  Dict,
  Market,
  Network,
  Strings,
  TradingFee,
} from '../../base/records.ts';
import { CoinexCore } from './core.ts';

/** Currencies, markets and their fees. */
export class CoinexMarkets extends CoinexCore {
  override async fetchCurrencies(params: Dict = {}) {
    const response = await this.v2PublicGetAssetsAllDepositWithdrawConfig(params);
    return this.parseCurrencies(response.data);
  }

  override parseCurrency(raw: Dict): Currency | undefined {
    const id = this.safeText(raw.asset, 'ccy');
    // A record without an id gives undefined instead of a currency without a name.
    if (id === undefined) return undefined;
    const code = this.safeCurrencyCode(id);
    const chains = this.safeRecords(raw, 'chains');
    const deposit = this.safeBool(raw.asset, 'deposit_enabled');
    const withdraw = this.safeBool(raw.asset, 'withdraw_enabled');
    const networks = chains.map((chain) => this.parseChain(chain, code));
    // A currency is active when deposits and withdrawals are both enabled: with deposits open and
    // withdrawals closed it is inactive. These flags are those of the asset; each network keeps
    // its own. The currency's precision is that of the first chain, so the order of the chains
    // matters.
    return this.safeCurrencyStructure({
      id,
      code,
      type: 'crypto',
      active: deposit && withdraw,
      deposit,
      withdraw,
      precision: this.safeTickSize(chains[0], 'withdrawal_precision'),
      networks: this.indexBy(networks, 'network'),
      info: raw,
    });
  }

  /**
   * The currency's code is needed beside the chain's id, because the lookup of the network's name
   * takes both.
   */
  private parseChain(raw: Dict, code: string): Network {
    const id = this.safeString(raw, 'chain');
    return this.safeNetwork({
      id,
      network: this.networkIdToCode(id, code),
      deposit: raw.deposit_enabled,
      withdraw: raw.withdraw_enabled,
      fee: raw.withdrawal_fee,
      precision: this.safeTickSize(raw, 'withdrawal_precision'),
      limits: { deposit: { min: raw.min_deposit_amount }, withdraw: { min: raw.min_withdraw_amount } },
      info: raw,
    });
  }

  override async fetchMarkets(params: Dict = {}) {
    // Both requests run at once, with the same parameters. If either fails, the whole call fails,
    // so nobody gets half a list. Spot markets come first in the result.
    const lists = await Promise.all([this.fetchSpotMarkets(params), this.fetchContractMarkets(params)]);
    return lists.flat();
  }

  async fetchSpotMarkets(params: Dict = {}): Promise<Market[]> {
    const response = await this.v2PublicGetSpotMarket(params);
    return this.parseMarkets(response.data, (raw) =>
      this.buildMarket({
        ...this.termsOfMarket(raw),
        margin: this.safeBool(raw, 'is_margin_available'),
      }),
    );
  }

  async fetchContractMarkets(params: Dict = {}): Promise<Market[]> {
    const response = await this.v2PublicGetFuturesMarket(params);
    return this.parseMarkets(response.data, (raw) => {
      const terms = this.termsOfMarket(raw);
      // A linear contract settles in its quote currency and any other in its base: with base BTC
      // and quote USDT, linear settles in USDT, inverse in BTC.
      const linear = raw.contract_type === 'linear';
      const leverages = this.safeList(raw, 'leverage', []);
      // The first and last entries are taken as the bounds, which relies on an ascending list: [3,
      // 5, 10, 50] gives 3 to 50. An empty list leaves no value to parse for either bound.
      const leverage = { min: this.parseNumber(leverages[0]), max: this.parseNumber(leverages.at(-1)) };
      // Fields after the spread replace those of the shared terms. `precision` and `limits` are
      // rebuilt from their old content, since a bare new object would drop the amount's precision
      // and minimum. The price step is `tick_size`, with the quote currency's precision as the
      // fallback.
      return this.buildMarket({
        ...terms,
        type: 'swap',
        settleId: linear ? terms.quoteId : terms.baseId,
        linear,
        inverse: raw.contract_type === 'inverse',
        contractSize: 1,
        precision: {
          ...terms.precision,
          price: this.safeNumber(raw, 'tick_size', terms.precision.price),
        },
        limits: { ...terms.limits, leverage },
      });
    });
  }

  /** What spot and contract markets tell alike. */
  private termsOfMarket(raw: Dict) {
    return {
      id: this.safeString(raw, 'market'),
      baseId: this.safeString(raw, 'base_ccy'),
      quoteId: this.safeString(raw, 'quote_ccy'),
      active: this.safeBool(raw, 'is_api_trading_available'),
      taker: this.safeNumber(raw, 'taker_fee_rate'),
      maker: this.safeNumber(raw, 'maker_fee_rate'),
      precision: {
        amount: this.safeTickSize(raw, 'base_ccy_precision'),
        price: this.safeTickSize(raw, 'quote_ccy_precision'),
      },
      limits: { amount: { min: this.safeNumber(raw, 'min_amount') } },
      info: raw,
    };
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const endpoint = market.spot ? 'v2PublicGetSpotMarket' : 'v2PublicGetFuturesMarket';
    const response = await this[endpoint]({ market: market.id, ...params });
    // The market is passed on so that the symbol comes out right even though spot and swap share
    // the id.
    return this.parseTradingFee(this.recordOf(response.data), market);
  }

  override async fetchTradingFees(params: Dict = {}) {
    await this.loadMarkets();
    const [type, query] = this.handleMarketTypeAndParams('fetchTradingFees', undefined, params);
    const isSwap = type === 'swap';
    const response = await this[isSwap ? 'v2PublicGetFuturesMarket' : 'v2PublicGetSpotMarket'](query);
    const fees = this.safeRecords(response, 'data').map((raw) => {
      const id = this.safeString(raw, 'market');
      // The type must be given along with the id. Without it the fee of a swap could end up under
      // the symbol of the spot market with the same id, and the index below is keyed by symbol.
      return this.parseTradingFee(raw, this.safeMarket(id, undefined, undefined, isSwap ? 'swap' : 'spot'));
    });
    return this.indexBy(fees, 'symbol');
  }

  /**
   * The rates are shares of a trade's value: at 0.002, a trade worth 1000 USDT costs 2 USDT.
   */
  parseTradingFee(raw: Dict, market?: Market): TradingFee {
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'market'), market),
      maker: this.safeNumber(raw, 'maker_fee_rate'),
      taker: this.safeNumber(raw, 'taker_fee_rate'),
      percentage: true,
      tierBased: true,
    };
  }

  override async fetchDepositWithdrawFee(code: string, params: Dict = {}) {
    await this.loadMarkets();
    const currency = this.currency(code);
    const response = await this.v2PublicGetAssetsDepositWithdrawConfig({ ccy: currency.id, ...params });
    return this.parseDepositWithdrawFee(this.recordOf(response.data), currency);
  }

  override async fetchDepositWithdrawFees(codes?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // All currencies come in one answer, and `codes` is applied afterwards instead of being sent.
    const response = await this.v2PublicGetAssetsAllDepositWithdrawConfig(params);
    const fees: DepositWithdrawFees = {};
    for (const raw of this.safeRecords(response, 'data')) {
      const code = this.safeCurrencyCode(this.safeString(raw.asset, 'ccy'));
      // Without `codes` every currency that has a code is kept, but an empty list keeps none. If
      // two records lead to the same code, the later one replaces the earlier.
      if (code && (!codes || codes.includes(code))) fees[code] = this.parseDepositWithdrawFee(raw);
    }
    return fees;
  }

  /** The currency's own fee is that of the last chain that is open for withdrawals. */
  override parseDepositWithdrawFee(raw: Dict, currency?: Currency) {
    const code = this.safeCurrencyCode(this.safeString(raw.asset, 'ccy'), currency);
    // The flag must be exactly true: a chain where it is missing counts as closed. Closed chains
    // are left out of the result altogether, so a currency with no open chain is passed on with an
    // empty list.
    const chains = this.safeRecords(raw, 'chains')
      .filter((chain) => chain.withdraw_enabled === true)
      .map((chain) => ({
        network: this.networkIdToCode(this.safeString(chain, 'chain'), code),
        fee: this.safeNumber(chain, 'withdrawal_fee'),
        isDefault: true,
      }));
    return this.feesOfChains(raw, chains);
  }
}
