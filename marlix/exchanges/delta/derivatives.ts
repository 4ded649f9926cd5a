/*
 * Serves funding rates, open interest, greeks and option quotes, mostly out of the same ticker
 * answer, and settlements out of the list of expired products. The methods for one symbol load the
 * markets, call fetchRawTicker() and hand the record to a parser that picks its own fields. Greeks
 * and options share a common set of quote fields through optionQuoteOf(). A parser can also run on
 * records of a list, where the symbol in the record tells the market.
 */
import { BadRequest } from '../../base/errors.ts';
import type {
  Currency,
  Dict,
  FundingRate,
  Greeks,
  Int,
  Market,
  Option,
  Settlement,
  Str,
  Strings,
} from '../../base/records.ts';
import { DeltaPositions } from './positions.ts';

/** Funding rates, open interest, settlements and options. */
export class DeltaDerivatives extends DeltaPositions {
  override async fetchFundingRate(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    // swapMarket() stands in place of market() because the funding rate is asked for swaps only.
    const market = this.swapMarket('fetchFundingRate', symbol);
    return this.parseFundingRate(await this.fetchRawTicker(market, params), market);
  }

  override async fetchFundingRates(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    // One request brings the tickers of the perpetual contracts, and `wanted` then narrows the
    // parsed rates. A `contract_types` among the caller's params would replace the one given here.
    const response = await this.publicGetTickers({ contract_types: 'perpetual_futures', ...params });
    return this.parseFundingRates(this.resultsOf(response), wanted);
  }

  /**
   * Works on a plain ticker record, so both fetchFundingRate() and fetchFundingRates() can use it.
   * The `spot_price` field serves as the index price, as it does in parseTicker().
   */
  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      timestamp: this.timeOf(raw),
      fundingRate: this.safeFraction(raw, 'funding_rate'),
      markPrice: this.safeNumber(raw, 'mark_price'),
      indexPrice: this.safeNumber(raw, 'spot_price'),
    });
  }

  override async fetchOpenInterest(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // A spot market is refused before the ticker is requested, but only after loading the markets,
    // which tell the kind.
    if (!market.contract)
      throw new BadRequest(`${this.id} fetchOpenInterest() supports contract markets only`);
    return this.parseOpenInterest(await this.fetchRawTicker(market, params), market);
  }

  /**
   * `oi_value_usd` fills both the quote volume and the value, while the amount comes from the
   * count in `oi_contracts`. The figures stay strings here.
   */
  override parseOpenInterest(raw: Dict, market?: Market) {
    return this.safeOpenInterest({
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      baseVolume: this.safeString(raw, 'oi_value'),
      quoteVolume: this.safeString(raw, 'oi_value_usd'),
      openInterestAmount: this.safeString(raw, 'oi_contracts'),
      openInterestValue: this.safeString(raw, 'oi_value_usd'),
      timestamp: this.timeOf(raw),
      info: raw,
    });
  }

  override async fetchSettlementHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    // The request names neither market nor start, so parseSettlements() applies both to the
    // answer. An undefined `symbol` leaves `market` empty, and then no single market is singled
    // out.
    const response = await this.publicGetProducts({ states: 'expired', page_size: limit, ...params });
    return this.parseSettlements(this.resultsOf(response), market, since, limit);
  }

  /** The answer lists the expired products of all markets, so the one that was asked for is no fallback. */
  override parseSettlement(raw: Dict, market?: Market): Settlement {
    // Both times come from `settlement_time`: the timestamp is parsed from the ISO text, and the
    // datetime keeps that text as written.
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol')),
      price: this.safeNumber(raw, 'settlement_price'),
      timestamp: this.parse8601(raw.settlement_time),
      datetime: this.safeString(raw, 'settlement_time'),
    });
  }

  override async fetchGreeks(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    return this.parseGreeks(await this.fetchRawTicker(market, params), market);
  }

  /**
   * The sensitivities sit in the nested `greeks` record, but sizes and implied volatilities in
   * `quotes`. The shared fields are spread first, and withDatetimes() wraps the whole, so it sees
   * the timestamp that optionQuoteOf() supplies.
   */
  override parseGreeks(raw: Dict, market?: Market): Greeks {
    return this.withDatetimes({
      ...this.optionQuoteOf(raw, market),
      delta: this.safeNumber(raw.greeks, 'delta'),
      gamma: this.safeNumber(raw.greeks, 'gamma'),
      theta: this.safeNumber(raw.greeks, 'theta'),
      vega: this.safeNumber(raw.greeks, 'vega'),
      rho: this.safeNumber(raw.greeks, 'rho'),
      bidSize: this.safeNumber(raw.quotes, 'bid_size'),
      askSize: this.safeNumber(raw.quotes, 'ask_size'),
      bidImpliedVolatility: this.safeNumber(raw.quotes, 'bid_iv'),
      askImpliedVolatility: this.safeNumber(raw.quotes, 'ask_iv'),
      markImpliedVolatility: this.safeNumber(raw.quotes, 'mark_iv'),
    });
  }

  override async fetchOption(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The currency is the second argument of parseOption() and is not known here, so undefined
    // holds its place and the market stays third.
    return this.parseOption(await this.fetchRawTicker(market, params), undefined, market);
  }

  /**
   * `impliedVolatility` is the mark volatility, the same `mark_iv` that parseGreeks() returns as
   * `markImpliedVolatility`.
   */
  override parseOption(raw: Dict, currency?: Currency, market?: Market): Option {
    return this.withDatetimes({
      ...this.optionQuoteOf(raw, market),
      currency: this.safeString(raw, 'currency'),
      impliedVolatility: this.safeNumber(raw.quotes, 'mark_iv'),
      midPrice: this.safeNumber(raw.quotes, 'impact_mid_price'),
      openInterest: this.safeNumber(raw, 'oi'),
      change: this.safeNumber(raw, 'change'),
      percentage: this.safeNumber(raw, 'percentage'),
      baseVolume: this.safeNumber(raw, 'volume'),
      quoteVolume: this.safeNumber(raw, 'quote_volume'),
    });
  }

  /**
   * Returns only a timestamp, without a datetime, so each caller has to pass the result through
   * withDatetimes(). Best bid and ask come from the nested `quotes`, the other prices from the
   * ticker itself. Unlike parseTicker(), it gives numbers rather than strings.
   */
  private optionQuoteOf(raw: Dict, market?: Market) {
    return {
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'symbol'), market),
      timestamp: this.timeOf(raw),
      bidPrice: this.safeNumber(raw.quotes, 'best_bid'),
      askPrice: this.safeNumber(raw.quotes, 'best_ask'),
      markPrice: this.safeNumber(raw, 'mark_price'),
      lastPrice: this.safeNumber(raw, 'last_price'),
      underlyingPrice: this.safeNumber(raw, 'spot_price'),
    };
  }
}
