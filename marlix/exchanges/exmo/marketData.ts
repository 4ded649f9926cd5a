/*
 * Fetches public market data and turns it into unified records. For tickers, books and trades the
 * answer is a dictionary by pair id, from which the methods pick one market's entry or walk
 * through the entries. Candles come as a list for one market and a window of time that is computed
 * first. `parseTrade` also knows fields such as the fee and the maker flag, so it can read a
 * user's own trades as well as public ones.
 */
import { ExchangeError } from '../../base/errors.ts';
import type { Dict, Int, Market, OHLCV, OrderBooks, Strings, Ticker, Trade } from '../../base/records.ts';
import { MILLISECONDS_PER_NANOSECOND } from './core.ts';
import { ExmoMarkets } from './markets.ts';

/**
 * The upper bound on the candles of one request, and also the default when a start is given.
 */
const MOST_CANDLES = 3000;
/**
 * Compared with the length of the joined pair ids alone, not with that of the whole URL.
 */
const LONGEST_LIST_OF_PAIRS = 2048;

/** Tickers, books, trades and candles; all but candles come in dictionaries by pair. */
export class ExmoMarketData extends ExmoMarkets {
  override async fetchTicker(symbol: string, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // The request names no pair: the answer covers many, and this market's entry is taken from it.
    // A missing entry becomes an empty one, which gives a ticker without prices instead of an
    // error.
    const response = await this.publicGetTicker(params);
    return this.parseTicker(this.safeDict(response, market.id, {}), market);
  }

  override async fetchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const wanted = this.marketSymbols(symbols);
    // The underscore tells `safeMarket` how to split an id such as "BTC_USD" into base and quote
    // if the pair is not among the loaded markets.
    const tickers = this.entriesOf(await this.publicGetTicker(params)).map(([id, raw]) =>
      this.parseTicker(raw, this.safeMarket(id, undefined, '_')),
    );
    return this.filterByArrayTickers(tickers, 'symbol', wanted);
  }

  override parseTicker(raw: Dict, market?: Market): Ticker {
    // The names take the trader's side: `buy_price` is the best bid and `sell_price` the best ask.
    // Prices stay strings until `safeTicker`, so no precision is lost before it.
    const ticker = {
      timestamp: this.safeTimestamp(raw, 'updated'),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      bid: this.safeString(raw, 'buy_price'),
      ask: this.safeString(raw, 'sell_price'),
      last: this.safeString(raw, 'last_trade'),
      average: this.safeString(raw, 'avg'),
      baseVolume: this.safeString(raw, 'vol'),
      quoteVolume: this.safeString(raw, 'vol_curr'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  override async fetchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const response = await this.publicGetOrderBook({ pair: market.id, limit, ...params });
    // The sides are listed under `bid` and `ask`, which has to be said, and no time is passed on
    // for the book.
    return this.parseOrderBook(this.safeDict(response, market.id), market.symbol, undefined, 'bid', 'ask');
  }

  override async fetchOrderBooks(symbols?: Strings, limit?: Int, params: Dict = {}): Promise<OrderBooks> {
    await this.loadMarkets();
    const ids = this.marketIds(symbols) ?? this.ids!;
    const pair = ids.join(',');
    // Only the default list of every pair is measured; a list given by the caller is sent whatever
    // its length. With ids of 7 characters, 250 pairs join to 1999 characters and pass, while 300
    // join to 2399 and throw.
    if (!symbols && pair.length > LONGEST_LIST_OF_PAIRS) {
      throw new ExchangeError(
        `${this.id} fetchOrderBooks() has ${ids.length} symbols exceeding max URL length, you are required to specify a list of symbols in the first argument to fetchOrderBooks`,
      );
    }
    const response = await this.publicGetOrderBook({ pair, limit, ...params });
    const books = this.entriesOf(response).map(([id, raw]) =>
      this.parseOrderBook(raw, this.safeSymbol(id), undefined, 'bid', 'ask'),
    );
    return this.indexBy(books, 'symbol');
  }

  override async fetchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    // Neither `since` nor `limit` is sent. Both are applied to the trades that came back, so they
    // can narrow the answer but not reach further into the past.
    const response = await this.publicGetTrades({ pair: market.id, ...params });
    return this.parseTrades(this.safeList(response, market.id), market, since, limit);
  }

  override parseTrade(raw: Dict, market?: Market): Trade {
    // The trade's own `pair` decides the market, and the one passed in serves records that name
    // none.
    const own = this.safeMarket(this.safeString(raw, 'pair'), market, '_');
    const isMaker = this.safeBool(raw, 'is_maker');
    // Three outcomes: a record without the flag keeps an unknown role and is not taken for a
    // taker's.
    const role = isMaker === undefined ? undefined : isMaker ? 'maker' : 'taker';
    const feeCost = this.safeText(raw, 'commission_amount');
    // Two kinds of record meet here. The time is `date` in seconds, else `trade_dt` in
    // nanoseconds, and a role named in `exec_type` wins over the flag. A fee is added only if the
    // record names a commission, so public trades do not appear to be free of charge.
    return this.safeTrade(
      {
        id: this.safeString(raw, 'trade_id'),
        order: this.safeString(raw, 'order_id'),
        timestamp:
          this.safeTimestamp(raw, 'date') ??
          this.safeIntegerProduct(raw, 'trade_dt', MILLISECONDS_PER_NANOSECOND),
        symbol: own.symbol,
        side: this.safeString2(raw, 'type', 'trade_type'),
        takerOrMaker: this.safeText(raw, 'exec_type') ?? role,
        price: this.safeString(raw, 'price'),
        amount: this.safeString(raw, 'quantity'),
        cost: this.safeString(raw, 'amount'),
        fee: feeCost && {
          cost: feeCost,
          currency: this.safeCurrencyCode(this.safeString(raw, 'commission_currency')),
          rate: this.safeFraction(raw, 'commission_percent'),
        },
        info: raw,
      },
      own,
    );
  }

  override async fetchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    const market = this.market(symbol);
    const hasStart = this.valueIsDefined(since);
    // With a start the default reaches for the full 3000 candles, without one for 1000. The window
    // is in seconds, as the request needs it.
    const { start, end, count, until, query } = this.candleWindow(timeframe, since, limit, params, {
      defaultLimit: hasStart ? MOST_CANDLES : 1000,
      maxLimit: MOST_CANDLES,
      inSeconds: true,
    });
    // The end is capped at the present, as a window counted from a recent `since` may reach into
    // the future.
    const to = Math.min(end, this.seconds());
    // Without a start, the window is moved back by as much as the cap took off, so it keeps its
    // length. For a window from 10000 to 70000 and the time 69990, `to` is 69990 and `from` is
    // 69990 - 60000 - 1 = 9989.
    const request = {
      symbol: market.id,
      resolution: this.translate(this.timeframes, timeframe),
      from: hasStart ? start : to - (end - start) - 1,
      to,
    };
    const response = await this.publicGetCandlesHistory({ ...request, ...query });
    // With both `since` and `until` the window already bounds the list, so just the caller's own
    // limit cuts it, if there is one. Otherwise the computed count does.
    const most = hasStart && until !== undefined ? limit : count;
    return this.parseOHLCVs(this.safeList(response, 'candles'), market, timeframe, since, most);
  }

  override parseOHLCV(raw: Dict, market?: Market): OHLCV {
    // The time of a candle is taken over unscaled, unlike the bounds of the request, which are in
    // seconds.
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
