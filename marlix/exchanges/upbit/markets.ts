/*
 * Turns the exchange's raw market, currency and fee records into the unified structures. The
 * market list carries the usual fees by quote currency, while the calls for one market or one
 * currency ask private endpoints for the limits and the user's own fees. Methods that take a
 * symbol or a code load the markets first, because they translate it to the exchange's id; the
 * ById variants take that id directly and skip the load. Endpoint parameters given by the caller
 * are spread last in the private requests and so win over the id set here.
 */
import { Precise } from '../../base/precise.ts';
import type {
  Currency,
  Dict,
  Market,
  MarketType,
  Num,
  Str,
  TradingFee,
  TradingFees,
} from '../../base/records.ts';
import { UpbitCore } from './core.ts';

/**
 * Shared by the list and the single market. Both spread it into a new object, so a change to one
 * market's precision does not reach the others.
 */
const precision = { amount: 1e-8, price: 1e-8 };

/** Markets, currencies and trading fees. Their limits and the user's own fees are told only one by one. */
export class UpbitMarkets extends UpbitCore {
  override async fetchMarkets(params: Dict = {}) {
    return this.parseMarkets(await this.publicGetMarketAll(params));
  }

  override parseMarket(raw: Dict): Market {
    const id = this.safeString(raw, 'market');
    // 'KRW-BTC' gives quoteId 'KRW' and baseId 'BTC'. Without an id both stay undefined instead of
    // the split throwing.
    const [quoteId, baseId] = id?.split('-') ?? [];
    // The fee depends on the quote currency alone. Where the option has no entry for it, the
    // general trading fees apply; the `??` below lets a fee of 0 stand.
    const fee = this.safeNumber(this.options.tradingFeesByQuoteCurrency, this.safeCurrencyCode(quoteId));
    return this.buildMarket({
      id,
      baseId,
      quoteId,
      active: true,
      taker: fee ?? this.fees.trading.taker,
      maker: fee ?? this.fees.trading.maker,
      precision: { ...precision },
      info: raw,
    });
  }

  /** An id has the quote currency first, also that of a market that is no longer listed. */
  override safeMarket(marketId?: Str, market?: Market, delimiter?: Str, marketType?: MarketType): Market {
    // Only an id that comes with a delimiter and is absent from the loaded markets is taken apart
    // here; the rest goes to the base method unchanged.
    const isUnknown = marketId && delimiter && !this.safeList(this.markets_by_id, marketId);
    if (!isUnknown) return super.safeMarket(marketId, market, delimiter, marketType);
    // `more` catches surplus pieces: 'A-B-C' leaves ['C'] there, and 'A' leaves baseId undefined.
    // Both then fall to the base method with the id alone, without the market hint.
    const [quoteId, baseId, ...more] = marketId.split(delimiter);
    if (!baseId || !quoteId || more.length > 0) return super.safeMarket(marketId);
    // Just the ids are known for such a market, so it carries no fees, precision or limits of its
    // own.
    return this.buildMarket({ id: marketId, baseId, quoteId });
  }

  /** The market with its limits and the user's fees. Needs credentials. */
  async fetchMarket(symbol: string, params: Dict = {}): Promise<Market> {
    // Must come before marketId(), which looks the symbol up among the loaded markets.
    await this.loadMarkets();
    return this.fetchMarketById(this.marketId(symbol), params);
  }

  async fetchMarketById(marketId: string, params: Dict = {}): Promise<Market> {
    this.checkRequiredArgument('fetchMarketById', marketId, 'marketId');
    const response = await this.privateGetOrdersChance({ market: marketId, ...params });
    // The empty default keeps the reads of `raw.ask` and `raw.bid` below from throwing when the
    // answer has no market.
    const raw = this.safeDict(response, 'market', {});
    // One number serves as both maker and taker below: the larger of `bid_fee` and `ask_fee`.
    const fee = this.largerFee(response, '');
    return this.buildMarket({
      id: this.safeString(raw, 'id'),
      baseId: this.safeString(raw.ask, 'currency'),
      quoteId: this.safeString(raw.bid, 'currency'),
      active: this.safeString(raw, 'state') === 'active',
      taker: fee,
      maker: fee,
      precision: { ...precision },
      limits: {
        leverage: {},
        amount: {},
        price: {},
        cost: { min: this.safeNumber(raw.bid, 'min_total'), max: this.safeNumber(raw, 'max_total') },
      },
      info: response,
    });
  }

  /** The currency with the fee and the limits of the user's withdrawals. Needs credentials. */
  async fetchCurrency(code: string, params: Dict = {}): Promise<Currency> {
    await this.loadMarkets();
    return this.fetchCurrencyById(this.currency(code).id, params);
  }

  async fetchCurrencyById(currencyId: string, params: Dict = {}): Promise<Currency> {
    this.checkRequiredArgument('fetchCurrencyById', currencyId, 'currencyId');
    const response = await this.privateGetWithdrawsChance({ currency: currencyId, ...params });
    const { member_level: member, currency: raw, withdraw_limit: limit } = response;
    const id = this.safeString(raw, 'code');
    const code = this.safeCurrencyCode(id);
    // Either lock makes the currency inactive, and so does a wallet in a state other than
    // 'working'. A missing `can_withdraw` counts as true.
    const isLocked = this.safeBool(member, 'wallet_locked') || this.safeBool(member, 'locked');
    const isWorking = this.safeString(raw, 'wallet_state') === 'working';
    const remaining = this.safeString(limit, 'remaining_daily');
    // A remaining amount of '2.5' becomes the maximum as it is. With '0' the daily limit is taken,
    // or else the limit for one withdrawal.
    const max = Precise.stringGt(remaining, '0') ? remaining : this.safeString2(limit, 'daily', 'onetime');
    return this.safeCurrencyStructure({
      id,
      code,
      name: code,
      active: this.safeBool(limit, 'can_withdraw', true) && isWorking && !isLocked,
      fee: this.safeNumber(raw, 'withdraw_fee'),
      limits: { withdraw: { min: this.safeNumber(limit, 'minimum'), max: this.parseNumber(max) } },
      info: response,
    });
  }

  override async fetchTradingFee(symbol: string, params: Dict = {}): Promise<TradingFee> {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The same endpoint as in fetchMarketById, but here the maker fee is read from fields of its
    // own.
    const response = await this.privateGetOrdersChance({ market: market.id, ...params });
    return {
      info: response,
      symbol: market.symbol,
      maker: this.largerFee(response, 'maker_'),
      taker: this.largerFee(response, ''),
      percentage: true,
      tierBased: false,
    };
  }

  /** The usual fees, not the user's own. `maker` and `taker` are fractions: 0.001 is 0.1 %. */
  override async fetchTradingFees(params: Dict = {}): Promise<TradingFees> {
    await this.loadMarkets();
    // Asks for the market list again instead of reading the loaded one, so `params` reach the
    // request and the fees come from parseMarket.
    const fees = (await this.fetchMarkets(params)).map((market) => ({
      info: market,
      symbol: market.symbol,
      maker: market.maker,
      taker: market.taker,
      percentage: true,
      tierBased: false,
    }));
    return this.indexBy(fees, 'symbol');
  }

  /** Purchases and sales have a fee each. */
  private largerFee(raw: Dict, prefix: '' | 'maker_'): Num {
    // The prefix 'maker_' reads `maker_bid_fee` and `maker_ask_fee`; the empty one reads `bid_fee`
    // and `ask_fee`.
    const [bid, ask] = ['bid_fee', 'ask_fee'].map((key) => this.safeText(raw, prefix + key));
    // Fees of '0.0005' and '0.001' give 0.001, so the result does not understate either side. The
    // fallbacks serve when no maximum comes out, and then take whichever fee is present.
    return this.parseNumber(Precise.stringMax(bid, ask) ?? bid ?? ask);
  }
}
