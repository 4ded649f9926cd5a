/*
 * Fetches public market data and parses it into the unified records. Methods that take a symbol
 * load the markets first, choose the futures or the spot endpoint by the market's type, and hand
 * the market to the parser with the answer. As an id does not tell spot from swap, the parsers for
 * tickers and trades settle the type themselves before they look up the symbol. The caller's
 * parameters are spread after the default fields of a request, so they can override them.
 */
import type { Dict, Int, Market, OHLCV, Strings, Ticker, Trade } from '../../base/records.ts';
import { MOST_CANDLES } from './core.ts';
import { CoinexMarkets } from './markets.ts';

/**
 * The sizes a book is requested in. Keep them ascending, as a limit is matched to the next size
 * up.
 */
const bookDepths = [5, 10, 20, 50];

/** Time, tickers, books, trades and candles. A spot market and its swap share one id. */
export class CoinexMarketData extends CoinexMarkets {
  override async fetchTime(params: Dict = {}) {
    const response = await this.v2PublicGetTime(params);
    return this.safeInteger(response.data, 'timestamp');
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const endpoint = market.swap ? 'v2PublicGetFuturesTicker' : 'v2PublicGetSpotTicker';
    const response = await this[endpoint]({ market: market.id, ...params });
    return this.parseTicker(this.recordOf(response.data), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    // One of the two endpoints is asked, so a single call yields tickers of one market type. The
    // type has to be known before the request, and its parameter must not travel on in `query`.
    const [type, query] = this.handleMarketTypeAndParams(
      'fetchTickers',
      this.getMarketFromSymbols(wanted),
      params,
    );
    const response =
      await this[type === 'swap' ? 'v2PublicGetFuturesTicker' : 'v2PublicGetSpotTicker'](query);
    return this.parseTickers(this.safeList(response, 'data'), wanted);
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    // The presence of a mark price marks a swap. Just a missing field means spot; a null would
    // still give 'swap'. This matters most in `fetchTickers()`, where no market is handed over and
    // the id fits both.
    const type = raw.mark_price === undefined ? 'spot' : 'swap';
    const ticker = {
      symbol: this.safeSymbol(this.safeString(raw, 'market'), market, undefined, type),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      bidVolume: this.safeString(raw, 'volume_buy'),
      askVolume: this.safeString(raw, 'volume_sell'),
      open: this.safeString(raw, 'open'),
      close: this.safeString(raw, 'close'),
      last: this.safeString(raw, 'last'),
      baseVolume: this.safeString(raw, 'volume'),
      markPrice: this.safeString(raw, 'mark_price'),
      indexPrice: this.safeString(raw, 'index_price'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const endpoint = market.swap ? 'v2PublicGetFuturesDepth' : 'v2PublicGetSpotDepth';
    // A limit between two sizes is rounded up, so that enough levels arrive: 7 asks for 10.
    // Without a limit, 20 levels are requested.
    const response = await this[endpoint]({
      market: market.id,
      limit: this.findNearestCeiling(bookDepths, limit ?? 20),
      interval: '0',
      ...params,
    });
    const depth = this.safeDict(response.data, 'depth');
    const book = this.parseOrderBook(depth, market.symbol, this.safeInteger(depth, 'updated_at'));
    // Takes off the levels that the rounding up added: with a limit of 7, ten were requested and
    // seven are kept.
    return this.cutOrderBook(book, limit);
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const endpoint = market.swap ? 'v2PublicGetFuturesDeals' : 'v2PublicGetSpotDeals';
    const response = await this[endpoint]({
      market: market.id,
      limit,
      ...params,
    });
    return this.parseTrades(response.data, market, since, limit);
  }

  /**
   * Serves public trades and, through `fetchMyTrades()`, the user's own. Order id, role and fee
   * are read for the latter and stay undefined where a record lacks them.
   */
  override parseTrade(raw: Dict, market?: Market): Trade {
    // With no market at hand the default type from the options decides whether the id is read as
    // spot or as swap.
    const type = market?.type ?? this.options.defaultType;
    const own = this.safeMarket(this.safeString(raw, 'market'), market, undefined, type);
    const fee = this.safeString(raw, 'fee');
    // A missing fee stays undefined instead of becoming an object without a cost. A fee of '0' is
    // a non-empty string and is therefore kept.
    return this.safeTrade(
      {
        id: this.safeString(raw, 'deal_id'),
        order: this.safeString(raw, 'order_id'),
        timestamp: this.safeInteger(raw, 'created_at'),
        symbol: own.symbol,
        side: this.safeString(raw, 'side'),
        takerOrMaker: this.safeString(raw, 'role'),
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'amount'),
        cost: this.safeString(raw, 'deal_money'),
        fee: fee && { cost: fee, currency: this.safeCurrencyCode(this.safeString(raw, 'fee_ccy')) },
        info: raw,
      },
      own,
    );
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const { start, end, count, until, query } = this.candleWindow(timeframe, since, limit, params, {
      defaultLimit: MOST_CANDLES,
      cutsLongRange: true,
      endsInLastCandle: since !== undefined,
    });
    // Decides whether the computed window is used at all. A bare limit of 50 sends just that
    // limit, with no times; as soon as `since` or an end time is given, start, end and the
    // computed count go out together.
    const isBounded = since !== undefined || until !== undefined;
    const request = {
      market: market.id,
      period: this.translate(this.timeframes, timeframe),
      limit: isBounded ? count : limit,
      ...(isBounded && { start_time: start, end_time: end }),
      ...query,
    };
    const response = await this[market.swap ? 'v2PublicGetFuturesKline' : 'v2PublicGetSpotKline'](request);
    // `since` and `limit` are passed on once more because the window asked for need not match them
    // exactly.
    return this.parseOHLCVs(response.data, market, timeframe, since, limit);
  }

  /**
   * Positions carry the meaning here: time, open, high, low, close, volume. The exchange sends
   * named fields, so their order in the answer does not matter.
   */
  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    return [
      this.safeInteger(raw, 'created_at'),
      this.safeNumber(raw, 'open'),
      this.safeNumber(raw, 'high'),
      this.safeNumber(raw, 'low'),
      this.safeNumber(raw, 'close'),
      this.safeNumber(raw, 'volume'),
    ];
  }
}
