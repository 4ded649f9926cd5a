/*
 * Asks the indexer for its time, markets, trades, order books, candles and funding rates, and maps
 * the answers to the common records. Methods that take a symbol resolve it to a market first,
 * since requests carry the exchange's own id and not the symbol. The caller's remaining parameters
 * are spread last into each request, so they override the computed fields. Candles and funding
 * rates share `candleWindow`, which works out the end and the count that a list with a start
 * needs.
 */
import type { Dict, FundingRateHistoryEntry, Int, Market, OHLCV, Str, Trade } from '../../base/records.ts';
import { DydxCore } from './core.ts';
import { COIN } from './tables.ts';

/** Lists begin with the newest records, so one since a time needs an end, too. */
const candleTerms = { defaultLimit: 1000, cutsLongRange: true };
/**
 * The default of 100 equals the `page` of `fetchFundingRateHistory` in `listRules`; change them
 * together.
 */
const fundingTerms = { defaultLimit: 100, cutsLongRange: true, endsInLastCandle: true };

/** Markets, and what the indexer tells about them. */
export class DydxMarketData extends DydxCore {
  override async fetchTime(params: Dict = {}) {
    return this.safeTimestamp(await this.indexerGetTime(params), 'epoch');
  }

  override async fetchMarkets(params: Dict = {}) {
    const response = await this.indexerGetPerpetualMarkets(params);
    return this.parseMarkets(response.markets);
  }

  override parseMarket(raw: Dict): Market {
    const id = this.safeText(raw, 'ticker');
    // The base is what stands before the first hyphen: "BTC-USD" gives "BTC". It also serves as
    // `baseId` when the record has none of its own.
    const baseName = id?.split('-')[0];
    // Quote and settlement are USDC for every market, whatever follows the hyphen in the ticker. A
    // contract size of 1 means that amounts are counted in the base currency. Any status other
    // than "ACTIVE", a missing one included, makes the market inactive.
    return this.buildMarket({
      id,
      baseName,
      baseId: this.safeText(raw, 'baseId') ?? baseName,
      quoteId: COIN,
      settleId: COIN,
      margin: undefined,
      contractSize: 1,
      active: this.safeString(raw, 'status') === 'ACTIVE',
      precision: { amount: this.safeNumber(raw, 'stepSize'), price: this.safeNumber(raw, 'tickSize') },
      info: raw,
    });
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const [until, query] = this.handleParamInteger2(params, 'until', 'till');
    // The request has no field for a start, so `since` goes only to `parseTrades`, which sees no
    // more than the records this one request returned.
    const request = { market: market.id, limit, createdBeforeOrAt: this.iso8601(until) };
    const response = await this.indexerGetTradesPerpetualMarketMarket({ ...request, ...query });
    return this.parseTrades(response.trades, market, since, limit);
  }

  /**
   * The symbol comes from the `market` argument alone; without it the trade has none.
   */
  override parseTrade(raw: Dict, market?: Market): Trade {
    return this.safeTrade(
      {
        id: this.safeString(raw, 'id'),
        timestamp: this.parse8601(this.safeString(raw, 'createdAt')),
        symbol: market?.symbol,
        side: this.safeStringLower(raw, 'side'),
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'size'),
        info: raw,
      },
      market,
    );
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.indexerGetOrderbooksPerpetualMarketMarket({ market: market.id, ...params });
    // The last two arguments name the fields of a level, as the indexer gives levels as objects
    // with `price` and `size`. No timestamp is passed, so undefined stands in its place.
    return this.parseOrderBook(response, market.symbol, undefined, 'bids', 'asks', 'price', 'size');
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // Paging has to be decided on the untouched `params`, before `candleWindow` takes its own
    // parameters out of them.
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic('fetchOHLCV', symbol, since, limit, timeframe, params);
    }
    const market = this.market(symbol);
    const { end, count, until, query } = this.candleWindow(timeframe, since, limit, params, candleTerms);
    // With a start, the computed `count` and `end` bound the request, so that the newest-first
    // list reaches back to `since`. Without one, the caller's `limit` and `until` go out as they
    // are, and the newest candles are what is wanted.
    const request = {
      market: market.id,
      resolution: this.translate(this.timeframes, timeframe),
      limit: since === undefined ? limit : count,
      fromISO: this.iso8601(since),
      toISO: this.iso8601(since === undefined ? until : end),
    };
    const response = await this.indexerGetCandlesPerpetualMarketsMarket({ ...request, ...query });
    return this.parseOHLCVs(response.candles, market, timeframe, since, limit);
  }

  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    // The position gives each number its meaning: start time, open, high, low, close, volume. The
    // volume is the one in the base token.
    return [
      this.parse8601(this.safeString(raw, 'startedAt')),
      this.safeNumber(raw, 'open'),
      this.safeNumber(raw, 'high'),
      this.safeNumber(raw, 'low'),
      this.safeNumber(raw, 'close'),
      this.safeNumber(raw, 'baseTokenVolume'),
    ];
  }

  override async fetchFundingRateHistory(symbol?: Str, since?: Int, limit?: Int, params: Dict = {}) {
    const market = await this.requiredMarket('fetchFundingRateHistory', symbol);
    // Funding is treated as if it came in hourly candles, so the window from `since` is counted in
    // hours, one rate to each.
    const { end, count, until, query } = this.candleWindow('1h', since, limit, params, fundingTerms);
    // Only an end can be sent here, not a start as for candles. Records before `since` are left to
    // `parseFundingRateHistories`, which gets it below.
    const request = {
      market: market.id,
      limit: since === undefined ? limit : count,
      effectiveBeforeOrAt: this.iso8601(since === undefined ? until : end),
    };
    const response = await this.indexerGetHistoricalFundingMarket({ ...request, ...query });
    return this.parseFundingRateHistories(response.historicalFunding, market, since, limit);
  }

  override parseFundingRateHistory(raw: Dict, market?: Market): FundingRateHistoryEntry {
    return this.withDatetimes({
      symbol: this.safeSymbol(this.safeString(raw, 'ticker'), market),
      fundingRate: this.safeNumber(raw, 'rate'),
      timestamp: this.parse8601(this.safeString(raw, 'effectiveAt')),
      info: raw,
    });
  }
}
