/*
 * Builds the stream names for trades, candles and liquidations, subscribes to them and stores what
 * their frames bring. A watch call turns symbols into feeds, gives each a connection type and a
 * name such as "btcusdt@trade", and hands them to `watchStreams`. The handlers go the other way,
 * from the fields of a frame to the market or the feeds it belongs to. For candles both directions
 * must spell the name alike, because `handleOHLCV` finds its feeds by that name. Channel and time
 * zone are part of a candle's stream, so the variants are stored apart.
 */
import { BadRequest } from '../../base/errors.ts';
import type { Dict, Int, Liquidation, Market, OHLCV, Strings, Trade } from '../../base/records.ts';
import { hashOf, type CandleFeed, type Stream } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import type { HeldTopic } from '../../base/ws/topicTable.ts';
import { parseCandleEvent, parseTradeEvent } from '../../protocols/streams/letteredEvents.ts';
import { BinanceStreamTickers } from './tickers.ts';

const HOUR = 3_600_000;

/** Besides UTC, the one time zone in which spot has candles. */
const ZONE = '+08:00';
/**
 * Must agree with `ZONE`: 8 × 3,600,000 = 28,800,000 ms.
 */
const ZONE_OFFSET_MS = 8 * HOUR;

/**
 * Leads from the event name in a frame to the channel name in a subscription. "kline" is left out
 * since both are the same there, and `handleOHLCV` takes a missing entry to mean candles made from
 * trades.
 */
const candleChannels: Dict = { markPrice_kline: 'markPriceKline', indexPrice_kline: 'indexPriceKline' };

/** Trades, candles and liquidations. */
export class BinanceStreamMarketData extends BinanceStreamTickers {
  override watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchTradesForSymbols([symbol], since, limit, { ...params, callerMethodName: 'watchTrades' });
  }

  /** `params.name` is "trade" or "aggTrade". Both tell the same trades: a symbol keeps the one that it began with. */
  override async watchTradesForSymbols(symbols: string[], since?: Int, limit?: Int, params: Dict = {}) {
    const operation = 'watchTradesForSymbols';
    const [channel, query] = this.handleOptionAndParams(params, operation, 'name', 'trade');
    return this.watchRecords('trades', symbols, since, limit, (feeds) => {
      const hash = `multipleTrades::${this.symbolsOfBundle(operation, symbols).join(',')}`;
      // The first market decides the connection type for the whole bundle.
      const type = this.streamTypeOf(operation, feeds[0]!.market);
      const topics = feeds.map((feed) => ({
        ...feed,
        type,
        name: `${this.lowercaseIdOf(feed.market)}@${channel}`,
      }));
      return this.watchStreams(topics, { channel, hash, weight: topics.length }, query);
    });
  }

  override async unWatchTradesForSymbols(symbols: string[], params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    const feeds = this.feedsOf('trades', this.symbolsOfBundle('watchTradesForSymbols', symbols));
    // The name is dropped because both channels fill the same "trades" feed: the feed alone says
    // what to end.
    return this.unWatchStreams(feeds, this.omit(params, 'name'));
  }

  handleTrade(client: StreamClient, message: Dict) {
    this.keepRecords(client, 'trades', [this.parseWsTrade(message, this.marketOn(client, message.s))]);
  }

  /** Reads a public trade, or the fill in an order's event. */
  override parseWsTrade(raw: Dict, market?: Market): Trade {
    // In an order's event "x" is "TRADE" when the event reports a fill. Such an event finds its
    // market by itself, and the `market` argument is then ignored.
    return raw.x === 'TRADE'
      ? parseTradeEvent(this, raw, this.marketOfOrder(raw))
      : this.parseTrade(raw, market);
  }

  /** Only the orders of contracts name the side of their position. */
  protected marketOfOrder(raw: Dict): Market {
    // The same id, such as "BTCUSDT", can name a spot market and a contract, so the presence of
    // "ps" has to settle which is meant.
    return this.safeMarket(
      this.safeString(raw, 's'),
      undefined,
      undefined,
      'ps' in raw ? 'contract' : 'spot',
    );
  }

  /**
   * `params.channel` is "kline", "markPriceKline" or "indexPriceKline". With `params.timezone` "+08:00" the days of
   * spot candles begin in that zone.
   */
  override async watchOHLCVForSymbols(pairs: string[][], since?: Int, limit?: Int, params: Dict = {}) {
    const { channel, isZoned, stream, query } = this.handleCandleKind(params);
    return this.watchCandlesForSymbols(stream, pairs, since, limit, (feeds) => {
      this.checkPairs(pairs);
      // Unlike trades, each candle feed gets the type of its own market. The zone is added to the
      // names of spot markets only, though it is part of the stream for contracts too.
      const topics = feeds.map((feed) => ({
        ...feed,
        type: this.streamTypeOf('watchOHLCVForSymbols', feed.market),
        name: this.candleName(feed, channel) + (isZoned && feed.market.spot ? `@${ZONE}` : ''),
      }));
      return this.watchStreams(topics, { channel, hash: 'multipleOHLCV' }, query);
    });
  }

  override async unWatchOHLCVForSymbols(pairs: string[][], params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    this.checkPairs(pairs);
    const { stream, query } = this.handleCandleKind(params);
    const feeds = this.candleFeedsOf(stream, pairs);
    const isNamed = ['channel', 'name', 'timezone'].some((key) => key in params);
    return this.unWatchStreams(
      isNamed ? feeds : feeds.map((feed) => this.usualOrAny(feed, 'ohlcv/*')),
      query,
    );
  }

  /**
   * Called for the errors that `marketSymbols` throws; its result is dropped. The markets must be
   * loaded before.
   */
  private checkPairs(pairs: string[][] = []): void {
    const symbols = pairs.map(([symbol]) => symbol!);
    this.marketSymbols(symbols, undefined, false, false, true);
  }

  /**
   * Splits the parameters into channel, zone and the rest; the time zone is taken out and so is
   * not sent on. Plain "kline" gives the stream "ohlcv", while "kline" with the zone gives
   * "ohlcv/kline+08:00".
   */
  private handleCandleKind({ timezone, ...params }: Dict) {
    const [channel, query] = this.handleParamString2(params, 'channel', 'name', 'kline');
    // `Number('+08:00')` is NaN, so that spelling is compared as text; 8, "8" and "+8" pass the
    // second test.
    const isZoned = timezone === ZONE || Number(timezone) === 8;
    const variant = isZoned ? `${channel}${ZONE}` : channel;
    const stream: Stream<'ohlcv'> = variant === 'kline' ? 'ohlcv' : `ohlcv/${variant}`;
    return { channel, isZoned, stream, query };
  }

  /** An index belongs to a pair, and so to all its contracts. */
  private candleName({ market, timeframe }: CandleFeed, channel: string): string {
    const id = this.lowercaseIdOf(market);
    const interval = this.translate(this.timeframes, timeframe);
    // For an index the part of the id after "_" is cut off: "btcusd_perp" at one minute becomes
    // "btcusd@indexPriceKline_1m".
    return `${channel === 'indexPriceKline' ? id.split('_')[0] : id}@${channel}_${interval}`;
  }

  /**
   * Rebuilds from the frame the name that `candleName` made. A minute candle of BTCUSDT gives
   * "btcusdt@kline_1m", and the feeds under that name and under the same name with "@+08:00" are
   * both looked up. Index events carry their pair in the outer "ps", the others their id inside
   * "k".
   */
  handleOHLCV(client: StreamClient, { e, k, ps }: Dict) {
    const channel = candleChannels[e] ?? e;
    const isOfTrades = candleChannels[e] === undefined;
    const id = channel === 'indexPriceKline' ? ps : this.safeString2(k, 's', 'ps');
    const name = `${id?.toLowerCase()}@${channel}_${k?.i}`;
    const [inUtc, inZone] = [name, `${name}@${ZONE}`].map((each) => topicsNamed(client, each));
    // Only when feeds of both zones are held is it unclear whose candle this is. With one of them
    // held, the opening time needs no test.
    const isOfBoth = inUtc!.length > 0 && inZone!.length > 0;
    for (const { stream, symbol, timeframe, name: own } of [...inUtc!, ...inZone!]) {
      // Inverse contracts count their "v" in contracts.
      const isInCoins = isOfTrades && this.market(symbol).inverse;
      // The copy with "q" in place of "v" is made per feed and leaves the frame as it was. Mark
      // and index candles keep their "v" even for inverse contracts.
      const candle = parseCandleEvent(this, isInCoins ? { ...k, v: k.q } : k);
      if (isOfBoth && !this.opensInZone(candle, timeframe!, own === name ? 0 : ZONE_OFFSET_MS)) continue;
      this.keepCandles(client, stream as Stream<'ohlcv'>, symbol!, timeframe, [candle]);
    }
  }

  /** A frame does not name its time zone: where the zones' candles differ, so do the times at which they open. */
  private opensInZone([time]: OHLCV, timeframe: string, offsetMs: number): boolean {
    // A day candle that opens at 16:00 UTC fits the zone: 57,600,000 + 28,800,000 = 86,400,000,
    // which leaves 0, while without the offset 57,600,000 is left. An hour candle fits both zones
    // and goes to both. The cap of one day is needed for weeks and months, which open at midnight
    // but not at multiples of their length since 1970.
    return (time! + offsetMs) % Math.min(this.parseTimeframe(timeframe) * 1000, 24 * HOUR) === 0;
  }

  override watchLiquidations(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    // An empty symbol becomes an empty list, which means all markets and not a market without a
    // name.
    return this.watchLiquidationsForSymbols(symbol ? [symbol] : [], since, limit, params);
  }

  /** Without symbols, those of all linear contracts or, with `params.subType` "inverse", of all inverse ones. */
  override async watchLiquidationsForSymbols(symbols: Strings, since?: Int, limit?: Int, params: Dict = {}) {
    const operation = 'watchLiquidationsForSymbols';
    return this.watchRecords<Liquidation>('liquidations', symbols, since, limit, (feeds) => {
      const wanted = this.marketSymbols(symbols, undefined, true, true);
      const topics = feeds.map((feed) => ({
        ...feed,
        type: this.streamTypeOf(operation, feed.market, params),
        name: feed.market ? `${this.lowercaseIdOf(feed.market)}@forceOrder` : '!forceOrder@arr',
      }));
      // The type is known only once the topics are built, so spot is refused here, before anything
      // is subscribed.
      if (topics[0]!.type === 'spot')
        throw new BadRequest(`${this.id} ${operation} is not supported for spot symbols`);
      const hash = wanted?.length ? `liquidations::${wanted.join(',')}` : 'liquidations';
      return this.watchStreams(topics, { channel: 'forceOrder', hash, weight: topics.length }, params);
    });
  }

  handleLiquidation(client: StreamClient, { o }: Dict) {
    if (!this.isDictionary(o)) return;
    const liquidation = this.parseWsLiquidation(o);
    const { symbol, timestamp, contracts, price } = liquidation;
    // Events are compared by four fields that together stand in for an id: time, symbol, size and
    // price. All four must match for an event to count as already held.
    const isSame = (held: Liquidation) =>
      held.timestamp === timestamp &&
      held.symbol === symbol &&
      held.contracts === contracts &&
      held.price === price;
    // Before the first liquidation there is no list; `?.` then yields undefined and the event is
    // stored. A repeated one is not stored again, which keeps the list free of doubles, but
    // callers waiting on either hash are still woken.
    if (!this.liquidations?.some(isSame)) return this.keepRecords(client, 'liquidations', [liquidation]);
    // The stream of its market and that of all have both brought it.
    for (const hash of [hashOf('liquidations', symbol), 'liquidations'])
      client.resolve(this.liquidations, hash);
  }

  parseWsLiquidation(raw: Dict, market?: Market): Liquidation {
    const own = this.safeMarket(this.safeString(raw, 's'), market, undefined, 'contract');
    // The type "contract" is fixed, because `watchLiquidationsForSymbols` refuses spot and a bare
    // id could otherwise lead to the spot market.
    const liquidation = {
      info: raw,
      symbol: own.symbol,
      contracts: this.safeString(raw, 'l'),
      price: this.safeString(raw, 'ap'),
      side: this.safeStringLower(raw, 'S'),
      timestamp: this.safeInteger(raw, 'T'),
    };
    return this.safeLiquidation(liquidation, own);
  }
}

/** The topics of all the feeds that one of the exchange's streams serves. */
function topicsNamed({ topics }: StreamClient, name: string): HeldTopic[] {
  // A name nobody subscribed to gives an empty list. The `!` relies on the topic table holding a
  // feed for each hash it lists under a name.
  return [...(topics.byName.get(name)?.hashes ?? [])].map((hash) => topics.feeds.get(hash)!);
}
