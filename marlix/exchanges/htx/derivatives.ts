/*
 * Reads public contract data and brings it into the common records. Each fetch method loads the
 * markets, picks an endpoint by the kind of contract and passes the raw list to a parse method
 * here or in the base. Linear contracts, inverse futures and inverse swaps differ in endpoint and
 * often in parameter names, so the same three-way choice recurs. It tests linear before future,
 * because a linear future also counts as a future.
 */
import { BadRequest, NotSupported } from '../../base/errors.ts';
import { Precise } from '../../base/precise.ts';
import type {
  Dict,
  Int,
  LeverageTier,
  Liquidation,
  Market,
  OpenInterest,
  Settlement,
  Str,
  Strings,
} from '../../base/records.ts';
import { HtxMargin } from './margin.ts';

/**
 * The keys are also the full set of accepted timeframes: fetchOpenInterestHistory rejects whatever
 * has no entry here.
 */
const openInterestPeriods = { '1h': '60min', '4h': '4hour', '12h': '12hour', '1d': '1day' };

/** Public data about contracts: leverage tiers, open interest, settlements and liquidations. */
export class HtxDerivatives extends HtxMargin {
  /**
   * One request brings the tiers of all contracts in the answer; symbols are not sent, but passed
   * to the parser. The last argument names the field that identifies the contract of each raw
   * entry.
   */
  override async fetchLeverageTiers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const response = await this.contractPublicGetLinearSwapApiV1SwapAdjustfactor(params);
    return this.parseLeverageTiers(this.safeList(response, 'data', []), symbols, 'contract_code');
  }

  /**
   * Flattens two levels, leverages and the ladders under each, into one list. The tiers follow the
   * order of the leverages, so the same tier number can occur once for each of them.
   */
  override parseMarketLeverageTiers(raw: Dict, market?: Market): LeverageTier[] {
    const symbol = this.safeSymbol(this.safeString(raw, 'contract_code'), market, undefined, 'swap');
    const currency = this.safeCurrencyCode(this.safeString(raw, 'trade_partition'));
    return this.safeList(raw, 'list', []).flatMap((ofLeverage: Dict) => {
      const leverage = this.safeString(ofLeverage, 'lever_rate');
      // The maintenance rate is the adjustment factor divided by the leverage: a factor of 0.5 at
      // leverage 10 gives 0.05. The division works on decimal strings, which avoids binary
      // rounding before the result becomes a number.
      return this.safeList(ofLeverage, 'ladders', []).map((ladder: Dict) => ({
        tier: this.safeInteger(ladder, 'ladder'),
        symbol,
        currency,
        minNotional: this.safeNumber(ladder, 'min_size'),
        maxNotional: this.safeNumber(ladder, 'max_size'),
        maintenanceMarginRate: this.parseNumber(
          Precise.stringDiv(this.safeString(ladder, 'adjust_factor'), leverage),
        ),
        maxLeverage: this.parseNumber(leverage),
        info: ladder,
      }));
    });
  }

  /**
   * The start time is not part of the request; since serves only when the answer is parsed,
   * whereas limit is sent as size.
   */
  override async fetchOpenInterestHistory(
    symbol: string,
    timeframe = '1h',
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ) {
    const period = this.safeString(openInterestPeriods, timeframe);
    // Checked before the markets are loaded, so an unsupported timeframe fails without any
    // request.
    if (period === undefined) {
      throw new BadRequest(
        `${this.id} fetchOpenInterestHistory cannot only use the 1h, 4h, 12h and 1d timeframe`,
      );
    }
    await this.loadMarkets();
    const market = this.market(symbol);
    // Params come last and override the values above them, also in the calls below, where the
    // contract's own fields are spread first.
    const request = {
      period,
      amount_type: this.safeInteger2(params, 'amount_type', 'amountType', 2),
      size: limit,
      ...params,
    };
    // Markets whose raw data has no contract_type are asked for as 'swap'. Only the first two
    // branches send the term.
    const term = this.safeString(market.info, 'contract_type', 'swap');
    let response: Dict;
    if (market.linear) {
      const contract = { contract_type: term, contract_code: market.id };
      response = await this.contractPublicGetLinearSwapApiV1SwapHisOpenInterest({ ...contract, ...request });
    } else if (market.future) {
      // Inverse futures are addressed by coin and term instead of by contract code.
      const contract = { contract_type: term, symbol: market.baseId };
      response = await this.contractPublicGetApiV1ContractHisOpenInterest({ ...contract, ...request });
    } else {
      const contract = { contract_code: market.id };
      response = await this.contractPublicGetSwapApiV1SwapHisOpenInterest({ ...contract, ...request });
    }
    const interests = this.safeList(this.safeDict(response, 'data'), 'tick', []);
    return this.parseOpenInterestsHistory(interests, market, since, limit);
  }

  override async fetchOpenInterests(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // The symbols do not reach the exchange: they help to choose the endpoint through a market and
    // narrow the list at the end.
    const known = this.marketSymbols(symbols);
    const market = this.getMarketFromSymbols(known);
    const [subType, afterSubType] = this.handleSubTypeAndParams(
      'fetchOpenInterests',
      market,
      params,
      'linear',
    );
    const [type, query] = this.handleMarketTypeAndParams('fetchOpenInterests', market, afterSubType);
    let response: Dict;
    // Without a market, the type 'future' alone leads here, whatever the subType. With one, a
    // linear future is kept out and falls through to the error below.
    if (type === 'future' && !market?.linear) {
      response = await this.contractPublicGetApiV1ContractOpenInterest(query);
    } else if (subType === 'inverse') {
      response = await this.contractPublicGetSwapApiV1SwapOpenInterest(query);
    } else {
      throw new NotSupported(`${this.id} fetchOpenInterests() does not currently support linear markets`);
    }
    return this.parseOpenInterests(this.safeList(response, 'data', []), known);
  }

  override async fetchOpenInterest(symbol: string, params: Dict = {}): Promise<OpenInterest> {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Both checks stand before the request, since the last branch would otherwise treat spot
    // markets and options as inverse swaps.
    if (!market.contract) {
      throw new BadRequest(`${this.id} fetchOpenInterest() supports contract markets only`);
    }
    if (market.option) {
      throw new NotSupported(`${this.id} fetchOpenInterest() does not currently support option markets`);
    }
    const request = { contract_code: market.id, ...params };
    let response: Dict;
    if (market.linear) {
      response = await this.contractPublicGetV5MarketOpenInterest(request);
    } else if (market.future) {
      const term = { contract_type: this.safeString(market.info, 'contract_type'), symbol: market.baseId };
      response = await this.contractPublicGetApiV1ContractOpenInterest({ ...term, ...request });
    } else {
      response = await this.contractPublicGetSwapApiV1SwapOpenInterest(request);
    }
    const { data } = response;
    // Data may be a list or a single record; of a list the first entry is taken. An empty list or
    // absent data gives an empty record, so the caller gets undefined figures rather than a
    // failure.
    const interest = this.parseOpenInterest((Array.isArray(data) ? data[0] : data) ?? {}, market);
    const timestamp = this.safeInteger(response, 'ts');
    // The time of the whole answer replaces the one parseOpenInterest read from the record, and
    // datetime is derived again so that the two agree.
    return { ...interest, timestamp, datetime: this.iso8601(timestamp) };
  }

  /**
   * The raw volume fills both baseVolume and openInterestAmount, and the raw value both
   * quoteVolume and openInterestValue, so each pair is equal on input.
   */
  override parseOpenInterest(raw: Dict, market?: Market): OpenInterest {
    const amount = this.safeNumber(raw, 'volume');
    const value = this.safeNumber(raw, 'value');
    return this.safeOpenInterest(
      {
        symbol: this.safeSymbol(this.safeString(raw, 'contract_code'), market),
        baseVolume: amount,
        quoteVolume: value,
        openInterestAmount: amount,
        openInterestValue: value,
        timestamp: this.safeInteger(raw, 'ts'),
        info: raw,
      },
      market,
    );
  }

  override async fetchSettlementHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchSettlementHistory', symbol);
    // Start and end are gathered once for all three branches. What remains in query is spread last
    // and can override them.
    const [range, query] = this.handleUntilOption('end_time', { start_time: since }, params);
    let response: Dict;
    if (market.linear) {
      const request = { contract_code: market.id, limit, ...range, ...query };
      response = await this.contractPublicGetV5MarketSettlementHistory(request);
    } else if (market.future) {
      // The request names the coin, not the contract, so a record can hold several contracts;
      // parseSettlements takes them apart. Inverse endpoints call the count page_size, the linear
      // one limit.
      const request = { symbol: market.baseId, page_size: limit, ...range, ...query };
      response = await this.contractPublicGetApiV1ContractSettlementRecords(request);
    } else {
      const request = { contract_code: market.id, page_size: limit, ...range, ...query };
      response = await this.contractPublicGetSwapApiV1SwapSettlementRecords(request);
    }
    const settlements = this.parseSettlements(this.listIn(response, 'settlement_record'), market);
    return this.sortBy(settlements, 'timestamp');
  }

  /** A record of inverse futures holds all contracts of the coin that were settled at one time. */
  override parseSettlements(rawSettlements: Dict[], market?: Market): Settlement[] {
    return rawSettlements.flatMap((raw) => {
      // A record without a list is itself one settlement, and linear records are taken that way
      // without looking. A list that is present but empty adds no settlements.
      const contracts: Dict[] | undefined = market?.linear ? undefined : this.safeList(raw, 'list');
      if (contracts === undefined) return this.parseSettlement(raw, market);
      const timestamp = this.safeInteger(raw, 'settlement_time');
      // The market is not passed on, as each contract must get its symbol from its own code. The
      // time stands only on the outer record: one record with three contracts gives three
      // settlements with the same timestamp.
      return contracts.map((contract) => ({
        ...this.parseSettlement(contract),
        timestamp,
        datetime: this.iso8601(timestamp),
      }));
    });
  }

  override parseSettlement(raw: Dict, market?: Market): Settlement {
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(this.safeString(raw, 'contract_code'), market),
      price: this.safeNumber(raw, 'settlement_price'),
      timestamp: this.safeInteger(raw, 'settlement_time'),
    });
  }

  /**
   * The trade type is taken out of params under either spelling, with 0 as default, and goes only
   * to the inverse endpoints. Linear requests send limit instead.
   */
  override async fetchLiquidations(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [tradeType, afterType] = this.handleParamInteger2(params, 'trade_type', 'tradeType', 0);
    const [range, query] = this.handleUntilOption('end_time', { start_time: since }, afterType);
    const ofInverse = { trade_type: tradeType, ...range, ...query };
    let response: Dict;
    if (market.linear) {
      const request = { contract_code: market.id, limit, ...range, ...query };
      response = await this.contractPublicGetV5MarketLiquidationOrders(request);
    } else if (market.swap) {
      const request = { contract: market.id, ...ofInverse };
      response = await this.contractPublicGetSwapApiV3SwapLiquidationOrders(request);
    } else if (market.future) {
      const request = { symbol: market.id, ...ofInverse };
      response = await this.contractPublicGetApiV3ContractLiquidationOrders(request);
    } else {
      throw new NotSupported(`${this.id} fetchLiquidations() does not support ${market.type} orders`);
    }
    // While pages are being turned, the limit is not applied to the single page: with a limit of
    // 20, a page of 50 reaches the caller of this method uncut by count. Otherwise the parser gets
    // the limit.
    const count = this.turnsPages(query) ? undefined : limit;
    return this.parseLiquidations(this.safeList(response, 'data', []), market, since, count);
  }

  /**
   * Endpoints name some fields differently, so price, side and time are each looked up under two
   * names, the first one present winning. The contract size is not in the record and comes from
   * the market, if one is given.
   */
  override parseLiquidation(raw: Dict, market?: Market): Liquidation {
    return this.safeLiquidation(
      {
        info: raw,
        symbol: this.safeSymbol(this.safeString(raw, 'contract_code'), market),
        contracts: this.safeString(raw, 'volume'),
        contractSize: market?.contractSize,
        price: this.safeString2(raw, 'price', 'bankrupt_price'),
        side: this.safeStringLower2(raw, 'direction', 'side'),
        baseValue: this.safeString(raw, 'amount'),
        quoteValue: this.safeString(raw, 'trade_turnover'),
        timestamp: this.safeInteger2(raw, 'created_at', 'liquidation_time'),
      },
      market,
    );
  }
}
