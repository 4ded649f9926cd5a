/*
 * Serves public market data for pairs and contracts. A watch method brings its symbols to one type
 * and subscribes a channel for them; the handlers read the type back from the frame's path, since
 * field names and nesting differ between the services. Tickers, best prices and funding rates
 * replace what was there, while trades and candles are added to a kept series. Contract tickers
 * feed two streams at once, so a change to their handling also touches best prices.
 */
import { ArgumentsRequired, NotSupported } from '../../base/errors.ts';
import type { Dict, FundingRate, Int, Market, OHLCV, Strings, Ticker, Trade } from '../../base/records.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { BitmartStreamCore, channelOf, typeOf } from './core.ts';

/**
 * The coarsest step to which `parseCandle` rounds a time.
 */
const DAY_MS = 86_400_000;

/** Tickers, best prices, trades, candles and funding rates. */
export class BitmartStreamMarketData extends BitmartStreamCore {
  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    // All symbols must be of one type, as one subscription goes to one address. The limit on the
    // number of symbols that trades have is not applied here.
    const [wanted, type, query] = this.symbolsOfOneType('watchTickers', symbols, params);
    return this.watchLatestForSymbols('ticker', wanted, (feeds) =>
      this.subscribeMultiple(feeds, 'ticker', type, query),
    );
  }

  override async unWatchTickers(symbols?: Strings, params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    // Asks under the name `watchTickers`, so the type is settled by the same options as when the
    // stream was started.
    const [wanted, , query] = this.symbolsOfOneType('watchTickers', symbols, params);
    return this.unsubscribe(this.feedsOf('ticker', wanted), query);
  }

  /** Those of contracts come with the tickers of all markets. */
  override async watchBidsAsks(symbols?: Strings, params: Dict = {}) {
    await this.loadMarkets();
    const [wanted, type] = this.symbolsOfOneType('watchBidsAsks', symbols, params);
    return this.watchLatestForSymbols('bidsasks', wanted, (feeds) => {
      if (type === 'spot') return this.subscribeMultiple(feeds, 'bookTicker', type, {});
      // This topic names no market, so all the feeds share one name. Its frames arrive at
      // `handleTicker`, which passes them on to `handleBidAsk`.
      const topics = feeds.map((feed) => ({ ...feed, name: 'futures/ticker' }));
      return this.subscribe(this.addressOf(type, 'public'), topics);
    });
  }

  handleTicker(client: StreamClient, message: Dict) {
    // Tickers carry the best bid and ask as well. Without this call, contract watchers of
    // `bidsasks` would get nothing, as they subscribe no channel of their own.
    this.handleBidAsk(client, message);
    const tickers = this.entriesOfFrame(message).map((raw) =>
      typeOf(message) === 'spot'
        ? this.parseTicker(raw, this.marketOfEntry(raw, 'spot'))
        : this.parseWsSwapTicker(raw),
    );
    this.keepLatest(client, 'ticker', tickers);
  }

  /**
   * Serves both the frames of "bookTicker" and, through `handleTicker`, those of "ticker".
   */
  handleBidAsk(client: StreamClient, message: Dict) {
    const prices = this.entriesOfFrame(message).map((raw) =>
      this.parseWsBidAsk(raw, this.marketOfEntry(raw, typeOf(message))),
    );
    this.keepLatest(client, 'bidsasks', prices);
  }

  parseWsBidAsk(raw: Dict, market?: Market): Ticker {
    // The type of the frame is not known here, so the caller finds the market first and passes it
    // in. The paired field names below cover both services.
    const own = this.marketOfEntry(raw, undefined, market);
    const ticker = {
      symbol: own.symbol,
      timestamp: this.safeInteger(raw, 'ms_t'),
      ask: this.safeString2(raw, 'ask_px', 'ask_price'),
      askVolume: this.safeString2(raw, 'ask_sz', 'ask_vol'),
      bid: this.safeString2(raw, 'bid_px', 'bid_price'),
      bidVolume: this.safeString2(raw, 'bid_sz', 'bid_vol'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  parseWsSwapTicker(raw: Dict, market?: Market): Ticker {
    const own = this.marketOfEntry(raw, 'swap', market);
    // The day's volume goes through `volumesOfContracts` together with the market, rather than
    // straight into the ticker. No timestamp is set.
    const ticker = {
      symbol: own.symbol,
      bid: this.safeString(raw, 'bid_price'),
      bidVolume: this.safeString(raw, 'bid_vol'),
      ask: this.safeString(raw, 'ask_price'),
      askVolume: this.safeString(raw, 'ask_vol'),
      last: this.safeString(raw, 'last_price'),
      ...this.volumesOfContracts(this.safeString(raw, 'volume_24'), undefined, own),
      markPrice: this.safeString(raw, 'mark_price'),
      indexPrice: this.safeString(raw, 'index_price'),
      info: raw,
    };
    return this.safeTicker(ticker, own);
  }

  override async watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params: Dict = {}) {
    await this.loadMarkets();
    // More than 20 symbols are refused here, before anything is subscribed.
    const [wanted, type, query] = this.getParamsForMultipleSub('watchTradesForSymbols', symbols, params);
    const trades = await this.watchRecords('trades', wanted, since, limit, (feeds) =>
      this.subscribeMultiple(feeds, 'trade', type, query),
    );
    // The option belongs to `watchTrades`, and governs this method too. Switched off, the trades
    // are returned just as `watchRecords` gave them.
    if (!this.handleOption('watchTrades', 'ignoreDuplicates', true)) return trades;
    // Repeats go first, then the rest is put in order of time: trades at 300, 100 and the same 100
    // again come out as 100, 300.
    return this.sortBy(this.removeRepeatedTradesFromArray(trades), 'timestamp');
  }

  override async unWatchTradesForSymbols(symbols: string[], params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    const [wanted, , query] = this.getParamsForMultipleSub('unWatchTradesForSymbols', symbols, params);
    return this.unsubscribe(this.feedsOf('trades', wanted), query);
  }

  /** Of a contract the newest trade stands first. */
  handleTrade(client: StreamClient, message: Dict) {
    const type = typeOf(message);
    const trades = this.entriesOfFrame(message).map((raw) =>
      this.parseWsTrade(raw, this.marketOfEntry(raw, type)),
    );
    // Records are kept oldest first, so a contract frame with trades 9, 8, 7 is added as 7, 8, 9.
    // `toReversed` makes a copy and leaves the parsed list alone.
    this.keepRecords(client, 'trades', type === 'spot' ? trades : trades.toReversed());
  }

  override parseWsTrade(raw: Dict, market?: Market): Trade {
    const own = this.marketOfEntry(raw, undefined, market);
    const isBuyerMaker = this.safeBool(raw, 'm');
    // If the buyer was the maker, the taker sold: `m` true gives "sell", false gives "buy".
    // Without `m` both this and `takerOrMaker` stay undefined. A `side` in the frame takes
    // precedence over the derived one.
    const takerSide = isBuyerMaker === undefined ? undefined : isBuyerMaker ? 'sell' : 'buy';
    const trade = {
      info: raw,
      id: this.safeString(raw, 'trade_id'),
      timestamp: this.safeInteger(raw, 'ms_t') ?? this.parse8601(raw.created_at),
      symbol: own.symbol,
      side: this.safeString(raw, 'side') ?? takerSide,
      takerOrMaker: takerSide && 'taker',
      price: this.safeString2(raw, 'price', 'deal_price'),
      amount: this.safeString2(raw, 'size', 'deal_vol'),
    };
    return this.safeTrade(trade, own);
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int, params: Dict = {}) {
    // Checked before `watchCandles`, so an unknown timeframe fails without a subscription.
    const interval = this.safeString(this.options.timeframes, timeframe);
    if (interval === undefined) {
      throw new NotSupported(`${this.id} watchOHLCV() does not support the timeframe ${timeframe}`);
    }
    return this.watchCandles('ohlcv', symbol, timeframe, since, limit, (feeds) => {
      const [type, query] = this.handleMarketTypeAndParams('watchOHLCV', feeds[0]!.market, params);
      // For "1h" the interval is "1H", which makes the channel "kline1H" for pairs and
      // "klineBin1H" for contracts. `handleOHLCV` undoes this, so the two must change together.
      return this.subscribeMultiple(
        feeds,
        `${type === 'spot' ? 'kline' : 'klineBin'}${interval}`,
        type,
        query,
      );
    });
  }

  override async unWatchOHLCV(symbol: string, timeframe = '1m', params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    const [, query] = this.handleMarketTypeAndParams('unWatchOHLCV', this.market(symbol), params);
    // Symbol and timeframe together tell which stream to end, just as they did when it was
    // started.
    return this.unsubscribe(this.candleFeedsOf('ohlcv', [[symbol, timeframe]]), query);
  }

  handleOHLCV(client: StreamClient, message: Dict) {
    // The path "futures/klineBin1H:BTCUSDT" gives the channel "klineBin1H", then "1H", and by the
    // table "1h". A frame whose interval is not in the table is dropped.
    const timeframe = this.findTimeframe(
      channelOf(message).replace(/kline(Bin)?/, ''),
      this.options.timeframes,
    );
    if (timeframe === undefined) return;
    const type = typeOf(message);
    for (const raw of this.entriesOfFrame(message)) {
      // The candle of a contract stands in the frame itself, or in a list.
      const ofContract = raw.items === undefined ? [raw] : this.safeRecords(raw, 'items');
      // A record for pairs holds exactly one candle, under `candle`.
      const items = type === 'spot' ? [raw.candle] : ofContract;
      const candles = items.map((item) => this.parseCandle(item, timeframe));
      this.keepCandles(client, 'ohlcv', this.marketOfEntry(raw, type).symbol, timeframe, candles);
    }
  }

  /** Its time may lie after the opening. Weeks and months lie off any even grid but that of days. */
  private parseCandle(raw: Dict, timeframe: string): OHLCV {
    const [time, ...values] = this.parseOHLCV(raw);
    // An hour's grid is 3,600,000 ms, so a time of 3,900,000 goes back by 300,000 to 3,600,000. A
    // week is held to the grid of days: counted from 1970, which began on a Thursday, a grid of
    // weeks would move a Monday's opening back to Thursday. A missing time stays missing.
    const gridMs = Math.min(this.parseTimeframe(timeframe) * 1000, DAY_MS);
    return [time && time - (time % gridMs), ...values];
  }

  override async watchFundingRates(symbols: string[], params: Dict = {}) {
    // An empty array passes this check; only a missing one is refused.
    if (!symbols) throw new ArgumentsRequired(`${this.id} watchFundingRates() requires an array of symbols`);
    await this.loadMarkets();
    const [wanted, type, query] = this.symbolsOfOneType('watchFundingRates', symbols, params);
    return this.watchLatestForSymbols<FundingRate>('fundingRate', wanted, (feeds) =>
      this.subscribeMultiple(feeds, 'fundingRate', type, query),
    );
  }

  handleFundingRate(client: StreamClient, message: Dict) {
    // The market is looked up as a contract whatever the path says, since pairs have no funding.
    const rates = this.entriesOfFrame(message).map((raw) =>
      this.parseFundingRate(raw, this.marketOfEntry(raw, 'swap')),
    );
    this.keepLatest(client, 'fundingRate', rates);
  }
}
