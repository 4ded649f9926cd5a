/*
 * Fetches public market data from the exchange and turns it into the unified records. Each method
 * first loads the markets, since `market()` looks the symbol up among them, then sends the
 * exchange's own market id and hands the answer to a parser of the base. The caller's remaining
 * parameters are spread last into each request, so they win over the fields set here.
 */
import type { Dict, Int } from '../../base/records.ts';
import { rowsOf } from '../../protocols/woo/rowsAndAlgoOrders.ts';
import { WooMarkets } from './markets.ts';

/** Order books, candles and trades. */
export class WooMarketData extends WooMarkets {
  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.v3PublicGetOrderbook({ symbol: market.id, maxLevel: limit, ...params });
    const timestamp = this.safeInteger(response, 'timestamp');
    return this.parseOrderBook(response.data, market.symbol, timestamp, 'bids', 'asks', 'price', 'quantity');
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic('fetchOHLCV', symbol, since, limit, timeframe, params);
    }
    const market = this.market(symbol);
    // `after` lies one below `since`: 1000 becomes 999, while 0 or undefined passes through
    // unchanged.
    const terms = {
      symbol: market.id,
      type: this.translate(this.timeframes, timeframe),
      limit,
      after: since && since - 1,
    };
    // Beside an end, the exchange would forget the start.
    const [request, query] = this.valueIsDefined(since)
      ? [terms, params]
      : this.handleUntilOption('before', terms, params);
    // With a `since`, the end of the range is not turned into `before`, so `query` is still the
    // caller's whole parameters.
    const response = await this.v3PublicGetKlineHistory({ ...request, ...this.withoutMarketType(query) });
    return this.parseOHLCVs(rowsOf(response), market, timeframe, since, limit);
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Only those of the history have ids to go on by.
    const { isOfHistory, ...query } = params;
    // `isOfHistory` has been taken out by now. It picks the endpoint and must not reach the
    // exchange as a field.
    const request = { symbol: market.id, limit, ...query };
    const response = isOfHistory
      ? await this.v3PublicGetMarketTradesHistory(request)
      : await this.v3PublicGetMarketTrades(request);
    return this.parseTrades(rowsOf(response), market, since, limit);
  }
}
