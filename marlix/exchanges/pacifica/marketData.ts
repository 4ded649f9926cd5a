/*
 * Fetches public prices, books, trades and candles and turns the raw answers into unified records.
 * The markets are loaded before a symbol is resolved, because requests carry the market's id.
 * Parsers keep prices as strings, except in candles, where they become numbers. The trade parser
 * also serves the account's own fills, so it reads fields that a public trade may lack.
 */
import { ArgumentsRequired } from '../../base/errors.ts';
import type { Dict, Int, Market, OHLCV, Strings, Ticker, Trade } from '../../base/records.ts';
import { PacificaMarkets } from './markets.ts';
import { COIN, MOST_CANDLES } from './tables.ts';

/**
 * A raw side names both the position and what happens to it, so closing reverses the direction:
 * `close_long` is a sell and `close_short` is a buy.
 */
export const tradeSides = { open_long: 'buy', close_long: 'sell', open_short: 'sell', close_short: 'buy' };

/** Tickers, books, trades and candles. */
export class PacificaMarketData extends PacificaMarkets {
  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    return this.parseTickers(this.safeRecords(await this.publicGetInfoPrices(params), 'data'), symbols);
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    const own = this.safeMarket(this.safeString(raw, 'symbol'), market);
    const ticker = {
      symbol: own.symbol,
      timestamp: this.safeInteger(raw, 'timestamp'),
      previousClose: this.safeString(raw, 'yesterday_price'),
      close: this.safeString(raw, 'mid'),
      quoteVolume: this.safeString(raw, 'volume_24h'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  /** The parameter `aggLevel` joins so many ticks in one level; `limit` is not used. */
  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // `query` is spread last into the request, so a raw `agg_level` among the parameters wins over
    // this value.
    const [aggLevel, query] = this.handleOptionAndParams(params, 'fetchOrderBook', 'aggLevel', 1);
    const { data } = await this.publicGetBook({ symbol: market.id, agg_level: aggLevel, ...query });
    // The list `l` holds the two sides by place, bids at 0 and asks at 1; in a level, `p` is the
    // price and `a` the amount.
    return this.parseOrderBook(
      this.safeList(data, 'l'),
      market.symbol,
      this.safeInteger(data, 't'),
      0,
      1,
      'p',
      'a',
    );
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Neither `since` nor `limit` is sent. They only narrow what came back, so an early `since`
    // does not bring older trades.
    const response = await this.publicGetTrades({ symbol: market.id, ...params });
    return this.parseTrades(response.data, market, since, limit);
  }

  override parseTrade(raw: Dict, market?: Market): Trade {
    const own = this.safeNamedMarket(this.safeString(raw, 'symbol'), market);
    const order = this.safeText(raw, 'order_id');
    const event = this.safeText(raw, 'event_type');
    // The role needs both an order id and an event: with both, `fulfill_maker` gives `maker` and
    // any other event gives `taker`. If either is missing, no role is claimed.
    return this.safeTrade(
      {
        id: this.safeString(raw, 'history_id'),
        order,
        timestamp: this.safeInteger(raw, 'created_at'),
        symbol: own.symbol,
        side: this.translate(tradeSides, this.safeString(raw, 'side')),
        takerOrMaker: order && event && (event === 'fulfill_maker' ? 'maker' : 'taker'),
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'amount'),
        fee: { cost: this.safeString(raw, 'fee'), currency: COIN },
        info: raw,
      },
      own,
    );
  }

  /** `since` is required. */
  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    // Checked before the markets are loaded, so a bad call costs no request. If both are missing,
    // `since` is the one named.
    if (since === undefined || symbol === undefined) {
      const name = since === undefined ? 'since' : 'symbol';
      throw new ArgumentsRequired(`${this.id} fetchOHLCV() requires a "${name}" argument`);
    }
    await this.loadMarkets();
    const market = this.market(symbol);
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic(
        'fetchOHLCV',
        symbol,
        since,
        limit,
        timeframe,
        params,
        MOST_CANDLES,
      );
    }
    const { end, query } = this.candleWindow(timeframe, since, limit, params, {
      defaultLimit: MOST_CANDLES,
      endsInLastCandle: true,
      stopsAtNow: true,
    });
    // The window always starts at `since`; its end is reckoned from the timeframe and the limit,
    // with MOST_CANDLES standing in for a limit not given.
    const request = {
      symbol: market.id,
      interval: this.translate(this.timeframes, timeframe),
      start_time: since,
      end_time: end,
    };
    const response = await this.publicGetKline({ ...request, ...query });
    return this.parseOHLCVs(response.data, market, timeframe, since, limit);
  }

  /**
   * Candles are read by position: time, open, high, low, close, volume. Keep this order.
   */
  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    return [
      this.safeInteger(raw, 't'),
      this.safeNumber(raw, 'o'),
      this.safeNumber(raw, 'h'),
      this.safeNumber(raw, 'l'),
      this.safeNumber(raw, 'c'),
      this.safeNumber(raw, 'v'),
    ];
  }
}
