/*
 * Turns the exchange's contract and option data, from funding rates to deleveraging ranks, into
 * unified records. A public fetch method loads the markets, works out which service answers, picks
 * that service's endpoint by name and calls it through `this[endpoint]`. The raw answer then goes
 * to a parser, and the overrides here fill in one record at a time. The caller's remaining params
 * are spread last into a request, so they win over the values built here. Helpers that read an
 * option out of the params also return the params to go on with, and later steps must use those.
 */
import { BadRequest, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  ADLRank,
  Currency,
  Dict,
  FundingRate,
  FundingRateHistoryEntry,
  Greeks,
  Int,
  Liquidation,
  LongShortRatio,
  Market,
  OpenInterest,
  Option,
  Settlement,
  Str,
  Strings,
} from '../../base/records.ts';
import { BinanceLeverage } from './leverage.ts';
import { premiumIndexes } from './marketData.ts';
import type { FuturesAccount, Routes } from './routing.ts';

/**
 * Indexed by the account that `contractRoute` returns. The margin account has no entry, because
 * `fetchMyLiquidations` picks its endpoint separately.
 */
const liquidations: Routes<FuturesAccount> = {
  linear: 'fapiPrivateGetForceOrders',
  inverse: 'dapiPrivateGetForceOrders',
  portfolioLinear: 'papiGetUmForceOrders',
  portfolioInverse: 'papiGetCmForceOrders',
};

/**
 * Private endpoints about the account's own positions, used by `fetchPositionsADLRank`. The public
 * risk of a single symbol comes from another endpoint, in `fetchADLRank`.
 */
const quantiles: Routes<FuturesAccount> = {
  linear: 'fapiPrivateGetAdlQuantile',
  inverse: 'dapiPrivateGetAdlQuantile',
  portfolioLinear: 'papiGetUmAdlQuantile',
  portfolioInverse: 'papiGetCmAdlQuantile',
};

/** Funding, settlements, open interest, liquidations, options and deleveraging. */
export class BinanceDerivatives extends BinanceLeverage {
  override async fetchFundingRate(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The side is the key into the endpoint table, so it has to be settled before the call can be
    // named.
    const endpoint = premiumIndexes[this.requireSide('fetchFundingRate', market)];
    return this.parseFundingRate(
      this.recordOf(await this[endpoint]({ symbol: market.id, ...params })),
      market,
    );
  }

  override async fetchFundingRates(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // One market stands for the whole list when the side is chosen, and one endpoint is called.
    // Symbols passed together should therefore belong to the same side.
    const [side, query] = this.contractSide('fetchFundingRates', this.getMarketFromSymbols(symbols), params);
    const response = await this[premiumIndexes[side]](query);
    return this.parseFundingRates(this.listOf(response), this.marketSymbols(symbols));
  }

  override async fetchFundingIntervals(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const refusal = 'fetchFundingIntervals() supports linear and inverse swap contracts only';
    const market = this.getMarketFromSymbols(symbols);
    const [side, query] = this.contractSide('fetchFundingIntervals', market, params, refusal);
    // Whatever is not `linear` goes to the dapi service. This relies on `contractSide` having
    // settled on one of the two sides, with `refusal` as its text for other markets.
    const response =
      await this[side === 'linear' ? 'fapiPublicGetFundingInfo' : 'dapiPublicGetFundingInfo'](query);
    return this.parseFundingRates(response, this.marketSymbols(symbols));
  }

  /**
   * Reads premium index fields and the funding interval alike, so one record shape serves both
   * kinds of answer. The interval is built from a number of hours: '4' becomes '4h', and without
   * hours no suffix is put on, which avoids a text like 'undefinedh'.
   */
  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    const hours = this.safeText(raw, 'fundingIntervalHours');
    return this.withDatetimes({
      info: raw,
      symbol: this.contractSymbol(raw, market),
      markPrice: this.safeNumber(raw, 'markPrice'),
      indexPrice: this.safeNumber(raw, 'indexPrice'),
      interestRate: this.safeNumber(raw, 'interestRate'),
      estimatedSettlePrice: this.safeNumber(raw, 'estimatedSettlePrice'),
      timestamp: this.safeInteger(raw, 'time'),
      fundingRate: this.safeNumber(raw, 'lastFundingRate'),
      fundingTimestamp: this.safeInteger(raw, 'nextFundingTime'),
      interval: hours && `${hours}h`,
    });
  }

  /**
   * Resolves the id as that of a contract, since the exchange uses ids such as BTCUSDT for a spot
   * market and a contract at once.
   */
  private contractSymbol(raw: Dict, market?: Market): string {
    return this.safeSymbol(this.safeString(raw, 'symbol'), market, undefined, 'contract');
  }

  override async fetchFundingRateHistory(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<FundingRateHistoryEntry[]> {
    await this.loadMarkets();
    const operation = 'fetchFundingRateHistory';
    // Paging is decided before the request is built. Funding has no timeframe argument, so '8h' is
    // passed where `fetchOpenInterestHistory` passes its own timeframe.
    if (this.wantsPages(operation, params)) {
      return this.fetchPaginatedCallDeterministic(operation, symbol, since, limit, '8h', params);
    }
    const market = this.marketOrNull(symbol);
    // The type goes into the refusal text, while the side comes from `contractSide`. That call
    // must get `afterType` rather than `params`, so that it works on what `handleType` left over.
    const [type, afterType] = this.handleType(operation, params, 'future');
    const refusal = `${operation}() is not supported for ${type} markets`;
    const [side, others] = this.contractSide(operation, market, afterType, refusal);
    // The end may be given as `endTime` or `until`; both are sent as `endTime`. Without a symbol
    // the request names no market, and the parser gets none either.
    const [endTime, query] = this.handleParamInteger2(others, 'endTime', 'until');
    const endpoint = side === 'linear' ? 'fapiPublicGetFundingRate' : 'dapiPublicGetFundingRate';
    const response = await this[endpoint]({ symbol: market?.id, startTime: since, endTime, limit, ...query });
    return this.parseFundingRateHistories(response, market, since, limit);
  }

  /**
   * The market argument is left unused on purpose of the lookup: each entry is named by its own
   * id, resolved as a swap, so a history fetched without a symbol still gets the right symbols.
   */
  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.withDatetimes({
      info: raw,
      symbol: this.marketOf(raw, undefined, 'swap').symbol,
      fundingRate: this.safeNumber(raw, 'fundingRate'),
      timestamp: this.safeInteger(raw, 'fundingTime'),
    });
  }

  override async fetchSettlementHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [market, others] = await this.optionsOnly('fetchSettlementHistory', symbol, params);
    // The public history is asked for by underlying, not by option: base and quote ids are joined,
    // so BTC and USDT give BTCUSDT. Without a symbol, `market &&` leaves the underlying undefined.
    const terms = { underlying: market && market.baseId + market.quoteId, startTime: since, limit };
    const [request, query] = this.handleUntilOption('endTime', terms, others);
    const response = await this.eapiPublicGetExerciseHistory({ ...request, ...query });
    return this.parseSettlements(response, market, since, limit);
  }

  /**
   * Unlike the public history, the account's own exercises are asked for by the id of the option
   * itself, through a private endpoint. Both methods share `optionsOnly` and `parseSettlements`.
   */
  override async fetchMySettlementHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const [market, others] = await this.optionsOnly('fetchMySettlementHistory', symbol, params);
    const terms = { symbol: market?.id, startTime: since, limit };
    const [request, query] = this.handleUntilOption('endTime', terms, others);
    const response = await this.eapiPrivateGetExerciseRecord({ ...request, ...query });
    return this.parseSettlements(response, market, since, limit);
  }

  /**
   * Shared entry of both settlement methods: it loads the markets, which the lookup by symbol
   * needs, and throws before a request is sent if the type is not `option`. Without a symbol the
   * returned market is undefined, and the type must then come out as `option` from the params or
   * the defaults. Callers go on with the returned params, not with their own.
   */
  private async optionsOnly(
    operation: string,
    symbol: Str,
    params: Dict,
  ): Promise<[Market | undefined, Dict]> {
    await this.loadMarkets();
    const market = this.marketOrNull(symbol);
    const [type, query] = this.handleMarketTypeAndParams(operation, market, params);
    if (type !== 'option') throw new NotSupported(`${this.id} ${operation}() supports option markets only`);
    return [market, query];
  }

  /** The public history is that of all options on the underlying: only an entry without an id is of the given market. */
  override parseSettlement(raw: Dict, market?: Market): Settlement {
    // Public settlements and the account's own exercise records both pass through here, which is
    // why price and time are each looked up under two field names.
    return this.withDatetimes({
      info: raw,
      symbol: this.safeNamedMarket(this.safeText(raw, 'symbol'), market).symbol,
      price: this.safeNumber2(raw, 'realStrikePrice', 'exercisePrice'),
      timestamp: this.safeInteger2(raw, 'expiryDate', 'createDate'),
    });
  }

  /** From `since` on 30 periods are asked for, unless a limit or `params.until` says otherwise. */
  override async fetchOpenInterestHistory(
    symbol: string,
    timeframe = '5m',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<OpenInterest[]> {
    const operation = 'fetchOpenInterestHistory';
    // Refused before the markets are loaded, so an unusable timeframe costs no request.
    if (timeframe === '1m') throw new BadRequest(`${this.id} ${operation} cannot use the 1m timeframe`);
    await this.loadMarkets();
    if (this.wantsPages(operation, params)) {
      return this.fetchPaginatedCallDeterministic(operation, symbol, since, limit, timeframe, params, 500);
    }
    const market = this.market(symbol);
    // Both names of the end are taken out of the params here. Left in `query`, which is spread
    // last, an `endTime` would replace the one computed below.
    const [until, query] = this.handleParamInteger2(params, 'endTime', 'until');
    // Without an end, one is derived from the start. With `since` 1700000000000, timeframe '5m'
    // and no limit, count is 30, and 300 seconds * 30 * 1000 adds 9000000, so the end is
    // 1700009000000, two and a half hours later. If `since` is missing or an end is given, count
    // is just the limit and may be undefined, but then the end is not computed from it; that is
    // what makes `count!` valid.
    const count = since && !until ? (limit ?? 30) : limit;
    // Sends the caller's `limit`, not `count`: the default of 30 shapes the time window and the
    // parsed result, but is not sent as a limit. Inverse markets are asked for by pair and
    // contract type from the raw market info, others by market id.
    const request = {
      period: this.safeString(this.timeframes, timeframe, timeframe),
      limit,
      ...(market.inverse
        ? {
            pair: this.safeString(market.info, 'pair'),
            contractType: this.safeString(market.info, 'contractType'),
          }
        : { symbol: market.id }),
      startTime: since,
      endTime: until || (since ? since + this.parseTimeframe(timeframe) * count! * 1000 : undefined),
    };
    // The test is on `inverse` alone, the same one that shaped the request, so the endpoint and
    // its way of naming a market stay matched.
    const endpoint = market.inverse ? 'dapiDataGetOpenInterestHist' : 'fapiDataGetOpenInterestHist';
    return this.parseOpenInterestsHistory(
      await this[endpoint]({ ...request, ...query }),
      market,
      since,
      count,
    );
  }

  override async fetchOpenInterest(symbol: string, params: Dict = {}): Promise<OpenInterest> {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Options take another path: linear and inverse contracts are asked for by id and give one
    // record, options by underlying and expiry.
    if (!market.option) {
      const endpoint = market.inverse ? 'dapiPublicGetOpenInterest' : 'fapiPublicGetOpenInterest';
      return this.parseOpenInterest(
        this.recordOf(await this[endpoint]({ symbol: market.id, ...params })),
        market,
      );
    }
    // The expiry is part of the option request, so a market without one cannot be asked for.
    if (market.expiry === undefined)
      throw new NotSupported(`${this.id} fetchOpenInterest does not support ${symbol}`);
    const request = { underlyingAsset: market.baseId, expiration: this.yymmdd(market.expiry) };
    const ofExpiry = await this.eapiPublicGetOpenInterest({ ...request, ...params });
    // The request named an underlying and an expiry, not the option, so the market goes along to
    // the parser and the first parsed entry is the result.
    return this.parseOpenInterestsHistory(ofExpiry, market)[0]!;
  }

  override parseOpenInterest(raw: Dict, market?: Market): OpenInterest {
    // The record's own market decides below whether the amount is also a base volume. For a linear
    // market an amount of '120' fills both `baseVolume` and `openInterestAmount`; for an inverse
    // one it fills just the latter.
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market, undefined, 'contract');
    // Current figures and history entries name their fields differently, hence the pairs of names
    // here and for the time. Amounts stay strings and are handed on to `safeOpenInterest`.
    const amount = this.safeString2(raw, 'sumOpenInterest', 'openInterest');
    const value = this.safeString2(raw, 'sumOpenInterestValue', 'sumOpenInterestUsd');
    const interest = {
      symbol: own.symbol,
      // Inverse markets count contracts, not coins.
      baseVolume: own.inverse ? undefined : amount,
      quoteVolume: value,
      openInterestAmount: amount,
      openInterestValue: value,
      timestamp: this.safeInteger2(raw, 'timestamp', 'time'),
      info: raw,
    };
    return this.safeOpenInterest(interest, own);
  }

  /** The type "spot" means the margin account. */
  override async fetchMyLiquidations(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<Liquidation[]> {
    await this.loadMarkets();
    const operation = 'fetchMyLiquidations';
    if (this.wantsPages(operation, params)) {
      return this.fetchPaginatedCallIncremental(operation, symbol, since, limit, params, 'current', 100);
    }
    const market = this.marketOrNull(symbol);
    const [type, others] = this.handleMarketTypeAndParams(operation, market, params);
    const isSpot = type === 'spot';
    // Names the type of the given market if there is one, otherwise the type found from params and
    // defaults.
    const refusal = `${operation}() does not support ${market?.type ?? type} markets`;
    // Called for the margin account too, since `isPortfolio` decides between its two endpoints.
    // `route.query` holds the params to go on with.
    const { account, isPortfolio, ...route } = this.contractRoute(operation, market, others, refusal);
    // Margin and futures name the same things differently. With limit 50, a spot market gives
    // `isolatedSymbol` and `size: 50`; a contract gives `symbol`, `limit: 50` and `autoCloseType:
    // 'LIQUIDATION'`. A portfolio account is sent no symbol at all, so narrowing to the market is
    // left to `cutToMarket` at the end.
    const terms = {
      autoCloseType: isSpot ? undefined : 'LIQUIDATION',
      [market?.spot ? 'isolatedSymbol' : 'symbol']: isPortfolio ? undefined : market?.id,
      startTime: since,
      [isSpot ? 'size' : 'limit']: limit,
    };
    const [request, query] = this.handleUntilOption('endTime', terms, route.query);
    const ofMargin = isPortfolio ? 'papiGetMarginForceOrders' : 'sapiGetMarginForceLiquidationRec';
    const response = await this[isSpot ? ofMargin : liquidations[account]]({ ...request, ...query });
    // Takes the list under `rows` if there is one, otherwise the answer itself. A record with a
    // symbol is resolved by that symbol and not by the requested market; otherwise foreign records
    // would be labelled with the requested market and could not be told apart afterwards.
    const records = this.recordsOf(this.safeList(response, 'rows') ?? response).map((raw) =>
      this.parseLiquidation(
        raw,
        this.marketOf(raw, raw.symbol ? undefined : market, isSpot ? 'spot' : 'contract'),
      ),
    );
    // Needed above all for portfolio accounts, whose request carried no symbol and may bring back
    // records of other markets.
    return this.cutToMarket(records, market, since, limit);
  }

  /**
   * Works out the kind of market from the record itself. Quantities and prices are passed on as
   * strings, and a zero value is dropped so that `safeLiquidation` does not take it for a real
   * total.
   */
  override parseLiquidation(raw: Dict, market?: Market): Liquidation {
    // Only the margin account calls its time so.
    const own = this.marketOf(raw, market, raw.updatedTime === undefined ? 'contract' : 'spot');
    const liquidation = {
      info: raw,
      symbol: own.symbol,
      contracts: this.safeString(raw, 'executedQty'),
      contractSize: own.contractSize,
      price: this.safeString(raw, 'avgPrice'),
      side: this.safeStringLower(raw, 'side'),
      // Each side of the futures tells one of them, and 0 for the other.
      baseValue: this.omitZero(this.safeString(raw, 'cumBase')),
      quoteValue: this.omitZero(this.safeString(raw, 'cumQuote')),
      timestamp: this.safeInteger2(raw, 'updatedTime', 'updateTime'),
    };
    return this.safeLiquidation(liquidation, own);
  }

  override async fetchGreeks(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    return this.parseGreeks(
      this.recordOf(await this.eapiPublicGetMark({ symbol: market.id, ...params })),
      market,
    );
  }

  override async fetchAllGreeks(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.firstOfAlike(symbols);
    // The request is narrowed for exactly one symbol. With none or several, no id is set and the
    // symbols go to `parseAllGreeks` with the full answer.
    const response = await this.eapiPublicGetMark({
      symbol: symbols?.length === 1 ? market?.id : undefined,
      ...params,
    });
    return this.parseAllGreeks(this.listOf(response), symbols);
  }

  override parseGreeks(raw: Dict, market?: Market): Greeks {
    return this.withDatetimes({
      symbol: this.marketOf(raw, market, 'option').symbol,
      timestamp: undefined,
      delta: this.safeNumber(raw, 'delta'),
      gamma: this.safeNumber(raw, 'gamma'),
      theta: this.safeNumber(raw, 'theta'),
      vega: this.safeNumber(raw, 'vega'),
      bidImpliedVolatility: this.safeNumber(raw, 'bidIV'),
      askImpliedVolatility: this.safeNumber(raw, 'askIV'),
      markImpliedVolatility: this.safeNumber(raw, 'markIV'),
      markPrice: this.safeNumber(raw, 'markPrice'),
      info: raw,
    });
  }

  override async fetchOption(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.eapiPublicGetTicker({ symbol: market.id, ...params });
    // The middle argument is the currency, which is not known here; the market has to stay third.
    return this.parseOption(this.recordOf(response), undefined, market);
  }

  override parseOption(raw: Dict, currency?: Currency, market?: Market): Option {
    // The change arrives as a fraction and is reported in percent: '0.05' times '100' gives 5.
    // `Precise` multiplies the decimal strings, which avoids floating point noise.
    return this.withDatetimes({
      info: raw,
      symbol: this.marketOf(raw, market, 'option').symbol,
      timestamp: undefined,
      bidPrice: this.safeNumber(raw, 'bidPrice'),
      askPrice: this.safeNumber(raw, 'askPrice'),
      lastPrice: this.safeNumber(raw, 'lastPrice'),
      underlyingPrice: this.safeNumber(raw, 'exercisePrice'),
      change: this.safeNumber(raw, 'priceChange'),
      percentage: this.parseNumber(Precise.stringMul(this.safeString(raw, 'priceChangePercent'), '100')),
      baseVolume: this.safeNumber(raw, 'volume'),
    });
  }

  override async fetchLongShortRatioHistory(
    symbol?: Str,
    timeframe?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const refusal = 'fetchLongShortRatioHistory() supports linear and inverse subTypes only';
    const [side, others] = this.requireSubType('fetchLongShortRatioHistory', market, params, refusal);
    // The period is sent as the caller wrote it, or '1d' if left out. Linear markets are asked for
    // by id, inverse ones by pair.
    const terms = {
      period: timeframe ?? '1d',
      startTime: since,
      limit,
      ...(side === 'linear' ? { symbol: market.id } : { pair: this.safeString(market.info, 'pair') }),
    };
    const [request, query] = this.handleUntilOption('endTime', terms, others);
    const endpoint =
      side === 'linear' ? 'fapiDataGetGlobalLongShortAccountRatio' : 'dapiDataGetGlobalLongShortAccountRatio';
    return this.parseLongShortRatioHistory(await this[endpoint]({ ...request, ...query }), market);
  }

  /**
   * The timeframe stays undefined because the parser sees the record and the market, not the
   * requested period. A zero timestamp counts as none.
   */
  override parseLongShortRatio(raw: Dict, market?: Market): LongShortRatio {
    return this.withDatetimes({
      info: raw,
      symbol: this.contractSymbol(raw, market),
      timestamp: this.safeIntegerOmitZero(raw, 'timestamp'),
      timeframe: undefined,
      longShortRatio: this.safeNumber(raw, 'longShortRatio'),
    });
  }

  override async fetchADLRank(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [subType, query] = this.handleSubTypeAndParams('fetchADLRank', market, params);
    // An undefined subtype is refused as well, not just `inverse`, and this happens before the
    // request is sent.
    if (subType !== 'linear') throw new BadRequest(`${this.id} fetchADLRank() supports linear subTypes only`);
    const response = await this.fapiPublicGetSymbolAdlRisk({ symbol: market.id, ...query });
    return this.parseADLRank(this.recordOf(response), market);
  }

  override async fetchPositionsADLRank(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const operation = 'fetchPositionsADLRank';
    const refusal = `${operation}() supports linear and inverse subTypes only`;
    const [side, others] = this.requireSubType(operation, this.firstOfAlike(symbols), params, refusal);
    // The side alone does not name the endpoint: `futuresRoute` turns it into an account, which
    // may be a portfolio one, and that is the key into `quantiles`. No symbol is added to the
    // request; the symbols go to the parser instead.
    const { account, query } = this.futuresRoute(operation, side, others);
    return this.parseADLRanks(this.listOf(await this[quantiles[account]](query)), symbols);
  }

  /** In hedge mode the side that is nearer to being deleveraged counts. */
  override parseADLRank(raw: Dict, market?: Market): ADLRank {
    // The names are in the order in which they are unpacked. A `BOTH` value wins outright; without
    // it the higher quantile counts, so LONG '1' and SHORT '3' give rank 3.
    const [both, long, short] = ['BOTH', 'LONG', 'SHORT'].map((side) => this.safeText(raw.adlQuantile, side));
    return this.withDatetimes({
      info: raw,
      symbol: this.contractSymbol(raw, market),
      rank: this.parseNumber(both ?? Precise.stringMax(long, short)),
      rating: this.safeStringLower(raw, 'adlRisk'),
      percentage: undefined,
      timestamp: this.safeInteger2(raw, 'timestamp', 'updateTime'),
    });
  }
}
