import type { Dict, Int, Market, OHLCV, Trade } from '../../base/records.ts';
import { rowsOf } from '../../protocols/rowsAndAlgoOrders.ts';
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
    const market = this.market(symbol);
    const terms = {
      symbol: market.id,
      type: this.translate(this.timeframes, timeframe),
      limit: limit && Math.min(limit, 1000),
      after: since && since - 1,
    };
    const [request, query] = this.handleUntilOption('before', terms, params);
    const response = await this.v3PublicGetKlineHistory({ ...request, ...query });
    return this.parseOHLCVs(rowsOf(response), market, timeframe, since, limit);
  }

  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    return [
      this.safeInteger(raw, 'startTimestamp'),
      this.safeNumber(raw, 'open'),
      this.safeNumber(raw, 'high'),
      this.safeNumber(raw, 'low'),
      this.safeNumber(raw, 'close'),
      this.safeNumber(raw, 'volume'),
    ];
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.v3PublicGetMarketTrades({ symbol: market.id, limit, ...params });
    return this.parseTrades(rowsOf(response), market, since, limit);
  }

  /** The first version writes its names in snake case, the third in camel case. */
  override parseTrade(raw: Dict, market?: Market): Trade {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    // Only the user's own trades have an id.
    const id = this.safeString(raw, 'id');
    const isInSeconds = this.safeString(raw, 'executed_timestamp')?.includes('.');
    return this.safeTrade(
      {
        id,
        order: this.safeString2(raw, 'order_id', 'orderId'),
        timestamp: this.timeOf(raw, isInSeconds ? 'executed_timestamp' : 'executedTimestamp'),
        symbol: own.symbol,
        side: this.safeStringLower(raw, 'side'),
        takerOrMaker: id && (this.safeString2(raw, 'is_maker', 'isMaker') === '1' ? 'maker' : 'taker'),
        price: this.safeString2(raw, 'executed_price', 'executedPrice'),
        amount: this.safeString2(raw, 'executed_quantity', 'executedQuantity'),
        fee: this.parseTokenAndFeeTemp(raw, ['fee_asset', 'feeAsset'], ['fee']),
        info: raw,
      },
      own,
    );
  }
}
