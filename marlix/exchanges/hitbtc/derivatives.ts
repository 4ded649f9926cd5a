/*
 * Reads funding rates and open interest of swaps and turns them into unified records. Calls for
 * one symbol share fetchSwapInfo, which yields a raw record with its market; calls for several
 * share fetchInfos, which walks an answer keyed by market id. Both routes end in the same two
 * parsers. The funding history goes its own way: it can be fetched in pages, and its answer holds
 * a list under each market id. Markets are loaded before a symbol is turned into an id.
 */
import { NotSupported } from '../../base/errors.ts';
import type {
  Dict,
  FundingRate,
  FundingRateHistoryEntry,
  Int,
  Market,
  OpenInterest,
  Str,
  Strings,
} from '../../base/records.ts';
import { MOST_RECORDS } from './core.ts';
import { HitbtcPositions } from './positions.ts';

/** Funding rates and open interest, which one record of each contract tells together. */
export class HitbtcDerivatives extends HitbtcPositions {
  /**
   * The pair from fetchSwapInfo is spread into the parser, so its order, raw record and then
   * market, must stay that of the parser's parameters.
   */
  override async fetchFundingRate(symbol: string, params: Dict = {}) {
    return this.parseFundingRate(...(await this.fetchSwapInfo('fetchFundingRate', symbol, params)));
  }

  override async fetchOpenInterest(symbol: string, params: Dict = {}) {
    return this.parseOpenInterest(...(await this.fetchSwapInfo('fetchOpenInterest', symbol, params)));
  }

  private async fetchSwapInfo(methodName: string, symbol: string, params: Dict): Promise<[Dict, Market]> {
    await this.loadMarkets();
    const market = this.swapMarket(methodName, symbol);
    // A `symbol` among the params would replace the market's id in the request, while the returned
    // market stays that of the argument.
    return [await this.publicGetPublicFuturesInfoSymbol({ symbol: market.id, ...params }), market];
  }

  /** Without symbols it needs the parameter `type: 'swap'`. */
  override async fetchFundingRates(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const [type, query] = this.handleMarketTypeAndParams(
      'fetchFundingRates',
      this.getMarketFromSymbols(symbols),
      params,
    );
    if (type !== 'swap')
      throw new NotSupported(`${this.id} fetchFundingRates() does not support ${type} markets`);
    return this.fetchInfos(symbols, query, (raw, market) => this.parseFundingRate(raw, market));
  }

  /**
   * No market type is settled here, so unlike fetchFundingRates it needs no `type` when symbols
   * are left out.
   */
  override async fetchOpenInterests(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    return this.fetchInfos(symbols, params, (raw, market) => this.parseOpenInterest(raw, market));
  }

  private async fetchInfos<Entry>(
    symbols: Strings,
    params: Dict,
    parse: (raw: Dict, market: Market) => Entry,
  ) {
    const response = await this.publicGetPublicFuturesInfo({ symbols: this.joinedIds(symbols), ...params });
    // The key is the only source of the market: the parsers do not look for a symbol inside the
    // raw record.
    const records = this.entriesOf(response).map(([id, raw]) => parse(raw, this.safeMarket(id)));
    return this.filterByArray(records, 'symbol', this.marketSymbols(symbols));
  }

  override parseFundingRate(raw: Dict, market?: Market): FundingRate {
    const datetime = this.safeString(raw, 'timestamp');
    const fundingDatetime = this.safeString(raw, 'next_funding_time');
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(undefined, market),
      markPrice: this.safeNumber(raw, 'mark_price'),
      indexPrice: this.safeNumber(raw, 'index_price'),
      interestRate: this.safeNumber(raw, 'interest_rate'),
      fundingRate: this.safeNumber(raw, 'funding_rate'),
      nextFundingRate: this.safeNumber(raw, 'indicative_funding_rate'),
      timestamp: this.parse8601(datetime),
      datetime,
      fundingTimestamp: this.parse8601(fundingDatetime),
      fundingDatetime,
    });
  }

  override parseOpenInterest(raw: Dict, market?: Market): OpenInterest {
    const datetime = this.safeString(raw, 'timestamp');
    return this.safeOpenInterest(
      {
        openInterestValue: this.safeString(raw, 'open_interest'),
        timestamp: this.parse8601(datetime),
        datetime,
        info: raw,
      },
      market,
    );
  }

  override async fetchFundingRateHistory(
    symbol?: Str,
    since?: Int,
    limit?: Int,
    params: Dict = {},
  ): Promise<FundingRateHistoryEntry[]> {
    await this.loadMarkets();
    if (this.wantsPages('fetchFundingRateHistory', params)) {
      // The step between entries is taken as 8 hours, so a full page of 1000 entries spans 8000
      // hours, about 333 days.
      return this.fetchPaginatedCallDeterministic(
        'fetchFundingRateHistory',
        symbol,
        since,
        limit,
        '8h',
        params,
        MOST_RECORDS,
      );
    }
    const market = this.marketOrNull(symbol);
    const [request, query] = this.handleUntilOption(
      'till',
      { symbols: market?.id, from: since, limit },
      params,
    );
    const response = await this.publicGetPublicFuturesHistoryFunding({ ...request, ...query });
    // Each id holds a list of its own. Flattening joins them, so 3 entries of one market and 2 of
    // another become one list of 5, still grouped by market when cutToMarket gets it.
    const rates = this.entriesOf(response).flatMap(([id, list]) =>
      this.parseFundingRateHistories(list, this.safeMarket(id)),
    );
    return this.cutToMarket(rates, market, since, limit);
  }

  /**
   * The symbol comes from the market alone, so a caller must pass the one found by the answer's
   * key.
   */
  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    const datetime = this.safeString(raw, 'timestamp');
    return this.withDatetimes({
      info: raw,
      symbol: this.safeSymbol(undefined, market),
      fundingRate: this.safeNumber(raw, 'funding_rate'),
      timestamp: this.parse8601(datetime),
      datetime,
    });
  }
}
