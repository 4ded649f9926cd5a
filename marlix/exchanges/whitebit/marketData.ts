import { ROUND_UP } from '../../base/precision.ts';
import type { Dict, ExchangeStatus, Int, Market, OHLCV, Strings, Trade } from '../../base/records.ts';
import { DAY } from './core.ts';
import { WhitebitMarkets } from './markets.ts';

const tickerSources = ['v4PublicGetTicker', 'v4PublicGetFutures', 'v2PublicGetTicker'] as const;

const MOST_CANDLES = 1440;
/** By so much our clock may be ahead of the exchange's. */
const CLOCK_DIFFERENCE_MS = 10_000;
const WEEK = 7 * DAY;

type AskForCandles = (request: Dict, timeframe?: string) => Promise<OHLCV[]>;

/** Tickers, order books, trades and candles. */
export class WhitebitMarketData extends WhitebitMarkets {
  override async fetchTime(params: Dict = {}) {
    return this.safeTimestamp(await this.v4PublicGetTime(params), 'time');
  }

  override async fetchStatus(params: Dict = {}): Promise<ExchangeStatus> {
    const response = await this.v4PublicGetPing(params);
    return { status: this.translate({ pong: 'ok' }, this.safeString(response, 0)), info: response };
  }

  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.v1PublicGetTicker({ market: market.id, ...params });
    return this.parseTicker(this.recordOf(response.result), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const markets = this.marketsForSymbols(symbols) ?? [];
    const [type, others] = this.handleMarketTypeAndParams('fetchTickers', undefined, params);
    const areContracts = markets.length > 0 && markets.every(({ contract }) => contract);
    // The list of futures has none on shares.
    const hasShares = markets.some(({ info }) => this.safeString(info, 'type') === 'tradfiFutures');
    const isForSwaps = (type === 'swap' || areContracts) && !hasShares;
    const [method, query] = this.handleMethodAndParams(others, 'fetchTickers', tickerSources, {
      usual: isForSwaps ? 'v4PublicGetFutures' : 'v4PublicGetTicker',
      otherwise: 'v2PublicGetTicker',
    });
    const response = await this[method](query);
    return this.parseTickers(Object.hasOwn(response, 'result') ? response.result : response, symbols);
  }

  override parseTicker(raw: Dict, market?: Market) {
    const own = this.safeMarket(this.safeString2(raw, 'tradingPairs', 'ticker_id'), market);
    const ticker = {
      symbol: own.symbol,
      last: this.safeStringN(raw, ['last', 'last_price', 'lastPrice']),
      close: this.safeString(raw, 'close'),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      open: this.safeString(raw, 'open'),
      bid: this.safeString2(raw, 'bid', 'highestBid'),
      ask: this.safeString2(raw, 'ask', 'lowestAsk'),
      percentage: this.safeString(raw, 'change'),
      baseVolume: this.safeStringN(raw, ['base_volume', 'volume', 'baseVolume24h', 'stock_volume']),
      quoteVolume: this.safeStringN(raw, ['quote_volume', 'deal', 'quoteVolume24h', 'money_volume']),
      indexPrice: this.safeString(raw, 'index_price'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.v4PublicGetOrderbookMarket({ market: market.id, limit, ...params });
    return this.parseOrderBook(response, market.symbol, this.safeTimestamp(response, 'timestamp'));
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.v4PublicGetTradesMarket({ market: market.id, ...params });
    return this.parseTrades(response, market, since, limit);
  }

  override parseTrade(raw: Dict, market?: Market): Trade {
    const role = this.safeInteger(raw, 'role');
    const fee = this.safeText(raw, 'fee');
    return this.safeTrade(
      {
        id: this.safeString2(raw, 'id', 'tradeID'),
        order: this.safeString2(raw, 'dealOrderId', 'orderId'),
        timestamp: this.safeTimestamp2(raw, 'time', 'trade_timestamp'),
        symbol: market?.symbol,
        side: this.safeString2(raw, 'type', 'side'),
        takerOrMaker: role === undefined ? undefined : role === 1 ? 'maker' : 'taker',
        price: this.safeString(raw, 'price'),
        // Despite its name, `quote_volume` is the amount of a public trade.
        amount: this.safeString2(raw, 'amount', 'quote_volume'),
        cost: this.safeString(raw, 'deal'),
        fee: fee && { cost: fee, currency: this.safeCurrencyCode(this.safeString(raw, 'feeAsset')) },
        info: raw,
      },
      market,
    );
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    if (this.wantsPages('fetchOHLCV', params)) {
      return this.fetchPaginatedCallDeterministic('fetchOHLCV', symbol, since, limit, timeframe, params);
    }
    const market = this.market(symbol);
    const terms = { defaultLimit: MOST_CANDLES, endsInLastCandle: true, cutsLongRange: true };
    const { start, end, until, query } = this.candleWindow(timeframe, since, limit, params, terms);
    const ask: AskForCandles = async (request, interval = timeframe) => {
      const subject = { market: market.id, interval: this.translate(this.timeframes, interval) };
      const response = await this.v1PublicGetKline({ ...subject, ...request, ...query });
      return this.parseOHLCVs(response.result, market, interval);
    };
    const last = since === undefined ? until : end;
    if (last === undefined) return ask({ limit });

    // Also an end alone needs a start, for the exchange's own would lie a week ago, which may be later.
    const range = this.candleRange(timeframe, start, last);
    const isClosed = range.end !== undefined;
    const count = limit ?? MOST_CANDLES;
    // By a limit, the exchange counts back from the end. Before one of the caller's, the newest candle could be lost, for one
    // may open at either end of the range; before now, the oldest, for one more may have begun.
    const most = since === undefined ? undefined : count;
    const candles = await ask({ ...range, limit: isClosed ? most : Math.min(count + 1, MOST_CANDLES) });
    const isWhole = candles.length > 0 || !isClosed || until !== undefined || this.isOneOfPages(params);
    const found = isWhole ? candles : await this.firstCandles(timeframe, since!, ask);
    return this.filterBySinceLimit(found, since, most, 0);
  }

  /** The first candles from a start on that may lie before the market's first one. */
  private async firstCandles(timeframe: string, since: number, ask: AskForCandles): Promise<OHLCV[]> {
    const [week] = await ask({ limit: MOST_CANDLES }, '1w');
    const opening = week?.[0];
    if (opening === undefined || opening + WEEK <= since) return [];
    const [day = week!] = await ask(this.candleRange('1d', opening, opening + WEEK - 1), '1d');
    const length = this.parseTimeframe(timeframe) * 1000;
    // A candle that is longer than a day may open before the first one.
    const start = Math.max(since, day[0]! - (length > DAY ? length : 0));
    return ask(this.candleRange(timeframe, start, start + MOST_CANDLES * length - 1));
  }

  /**
   * The exchange refuses times that its clock has yet to reach. So an end is sent only if the last candle has closed: one
   * that still runs may have opened a moment ago.
   */
  private candleRange(timeframe: string, start: number, last: number): Dict {
    const now = this.exchangeMilliseconds();
    const hasClosed = this.roundTimeframe(timeframe, last, ROUND_UP) <= now;
    const end = Math.min(hasClosed ? last : now, now - CLOCK_DIFFERENCE_MS);
    return {
      start: this.inSeconds(Math.min(start, end - 1000)),
      end: hasClosed ? this.inSeconds(end) : undefined,
    };
  }

  /** The close comes before the high and the low. */
  override parseOHLCV(row: unknown[], market?: Market): OHLCV {
    const at = (index: number) => this.safeNumber(row, index);
    return [this.safeTimestamp(row, 0), at(1), at(3), at(4), at(2), at(5)];
  }
}
