/*
 * Subscribes to tickers, mark prices and best prices, and keeps the latest of each symbol. The
 * watch methods meet in `watchMultiTickerHelper` and most of their endings in `unWatchChannel`;
 * both use `streamOf` and `typeOfChannel`, so an ending looks where the watch subscribed. An
 * arriving event is led back to its channel and through `streamOf` to the same stream, or its
 * waiting callers would not get it. `parseWsTicker` also reads the answers to single questions,
 * which is why it accepts two spellings of many fields.
 */
import { ArgumentsRequired, BadRequest, NotSupported } from '../../base/errors.ts';
import type { Dict, MarketType, Strings, Ticker, Tickers } from '../../base/records.ts';
import type { Feed, LatestKind, Stream } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { parseMarkPriceEvent, periodOfTicker } from '../../protocols/streams/letteredEvents.ts';
import { BinanceStreamBooks } from './books.ts';

/** Tickers, mark prices and best prices: of some markets or, without symbols, of all of one type. */
export class BinanceStreamTickers extends BinanceStreamBooks {
  /** `params.name` chooses the channel: "ticker", "miniTicker" or, on spot, "ticker_1h", "ticker_4h", "ticker_1d". */
  override async watchTicker(symbol: string, params: Dict = {}) {
    const tickers = await this.watchTickers([symbol], { ...params, callerMethodName: 'watchTicker' });
    // The result is keyed by unified symbol, so the argument is translated first in case it is the
    // exchange's id.
    return tickers[this.symbol(symbol)]!;
  }

  /** `params.name` as for `watchTicker`, but by default "miniTicker", which has no bid and ask. */
  override async watchTickers(symbols?: Strings, params: Dict = {}) {
    const [channel, query] = this.handleTickerChannel(params);
    return this.watchMultiTickerHelper('watchTickers', channel, symbols, query);
  }

  override async unWatchTicker(symbol: string, params: Dict = {}) {
    // The caller is given as "watchTicker", the name used when subscribing, so that settings made
    // for that method lead to the same channel.
    return this.unWatchTickers([symbol], { ...params, callerMethodName: 'watchTicker' });
  }

  override async unWatchTickers(symbols?: Strings, params: Dict = {}): Promise<unknown> {
    const [channel, query] = this.handleTickerChannel(params);
    // Whether `name` was given is read from the untouched `params`, since `handleTickerChannel`
    // takes it out.
    return this.unWatchChannel('unWatchTickers', channel, symbols, query, 'name' in params);
  }

  private handleTickerChannel(params: Dict): [channel: string, params: Dict] {
    const [channel, query] = this.handleOptionAndParams(params, 'watchTickers', 'name', 'miniTicker');
    // Best prices are kept in a stream of their own, "bidsasks", which the ticker methods do not
    // read.
    if (channel !== 'bookTicker') return [channel, query];
    throw new BadRequest(
      `${this.id} deprecation notice - to subscribe for bids-asks, use watch_bids_asks() method instead`,
    );
  }

  /** They come every second, or every three with `params.use1sFreq` false. */
  override async watchMarkPrices(symbols?: Strings, params: Dict = {}) {
    const [channel, query] = this.handleOptionAndParams(params, 'watchMarkPrices', 'name', 'markPrice');
    return this.watchMultiTickerHelper('watchMarkPrices', channel, symbols, query);
  }

  override async unWatchMarkPrices(symbols?: Strings, params: Dict = {}): Promise<unknown> {
    const [channel, query] = this.handleOptionAndParams(params, 'watchMarkPrices', 'name', 'markPrice');
    return this.unWatchChannel('unWatchMarkPrices', channel, symbols, query, true);
  }

  override async watchBidsAsks(symbols?: Strings, params: Dict = {}) {
    return this.watchMultiTickerHelper('watchBidsAsks', 'bookTicker', symbols, params);
  }

  watchMultiTickerHelper(
    methodName: string,
    channel: string,
    symbols: Strings,
    params: Dict,
  ): Promise<Tickers> {
    const pace = channel === 'markPrice' && this.safeBool(params, 'use1sFreq', true) ? '@1s' : '';
    const ofAll = channel === 'bookTicker' ? '!bookTicker' : `!${channel}@arr`;
    const subscribe = (feeds: Feed[]) => {
      const wanted = this.marketSymbols(symbols, undefined, true, false, true);
      const topics = feeds.map((feed) => ({
        ...feed,
        type: this.typeOfChannel(methodName, channel, feed, params),
        name: (feed.market ? `${this.lowercaseIdOf(feed.market)}@${channel}` : ofAll) + pace,
      }));
      // Callers with the same symbols in the same order share a hash, such as
      // "miniTicker::BTC/USDT,ETH/USDT"; without symbols the channel alone is the hash.
      const hash = wanted?.length ? `${channel}::${wanted.join(',')}` : channel;
      return this.watchStreams(topics, { channel, hash }, params);
    };
    return this.watchLatestForSymbols(streamOf(channel), symbols, subscribe, { orAll: true });
  }

  /** Without symbols it ends the stream of all markets of one type, and not those of single ones. */
  private async unWatchChannel(
    methodName: string,
    channel: string,
    symbols: Strings,
    params: Dict,
    isNamed: boolean,
  ) {
    await this.loadMarkets();
    const feeds = this.feedsOf(streamOf(channel), this.marketSymbols(symbols, undefined, true, false, true));
    const endings = isNamed ? feeds : feeds.map((feed) => this.usualOrAny(feed, 'ticker/*'));
    if (symbols?.length) return this.unWatchStreams(endings, params);
    const type = this.typeOfChannel(methodName, channel, feeds[0]!, params);
    // The feed of all markets does not say of which type, so the test on the topic spares the same
    // stream of another type as well as single symbols.
    return this.unWatchStreams(endings, params, (topic) => topic.symbol === undefined && topic.type === type);
  }

  private typeOfChannel(methodName: string, channel: string, { market }: Feed, params: Dict): string {
    // Mark prices exist for contracts only, so without a market their type defaults to "swap" and
    // not to a general default that may be spot.
    const type = this.streamTypeOf(methodName, market, params, channel === 'markPrice' ? 'swap' : undefined);
    if (type === 'spot' && channel === 'markPrice') {
      throw new NotSupported(`${this.id} ${methodName}() does not support ${type} markets yet`);
    }
    if (type === 'spot' && channel === 'bookTicker' && !market) {
      throw new ArgumentsRequired(
        `${this.id} ${methodName}() requires symbols for this channel for spot markets`,
      );
    }
    // Spot serves all markets at once for "miniTicker", but for "ticker" only where the option
    // says so.
    if (type === 'spot' && channel === 'ticker' && !market && !this.options.hasTickersOfAllSpot) {
      throw new NotSupported(
        `${this.id} ${methodName}() needs symbols for the name "ticker" on spot markets, or the name "miniTicker"`,
      );
    }
    return type;
  }

  /** Reads one record or a list of the same event. The best prices of spot name no event. */
  handleTickersAndBidsAsks(client: StreamClient, message: Dict | Dict[]) {
    const entries = this.listOf(message);
    // The first entry names the event for the whole list. Spot best prices have no "e" and fall
    // back to "bookTicker".
    const event = this.safeString(entries[0], 'e', 'bookTicker');
    // The event does not say whether an id means spot or a contract, so the connection it came
    // over has to.
    const kind = this.isSpotUrl(client) ? 'spot' : 'contract';
    const tickers = entries.map((raw) => this.parseWsTicker(raw, kind));
    this.keepLatest(client, streamOf(this.translate(this.options.tickerChannelsMap, event)), tickers);
  }

  /** Reads the events of all these channels, and the answers to `fetchTickerWs`, whose members have whole names. */
  parseWsTicker(raw: Dict, marketType: MarketType): Ticker {
    const market = this.safeMarket(this.safeString2(raw, 's', 'symbol'), undefined, undefined, marketType);
    if (raw.e === 'markPriceUpdate') return parseMarkPriceEvent(this, raw, market);
    // The time is the first that is present: "C", then "E", then "time" from a single answer.
    const ticker = {
      symbol: market.symbol,
      timestamp: this.safeIntegerN(raw, ['C', 'E', 'time']),
      ...periodOfTicker(this, raw),
      ...(market.inverse &&
        this.volumesOfContracts(this.safeText(raw, 'v'), this.safeText(raw, 'q'), market)),
      bid: this.safeString2(raw, 'b', 'bidPrice'),
      bidVolume: this.safeString2(raw, 'B', 'bidQty'),
      ask: this.safeString2(raw, 'a', 'askPrice'),
      askVolume: this.safeString2(raw, 'A', 'askQty'),
      previousClose: this.safeString(raw, 'x'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }
}

function streamOf(channel: string): Stream<LatestKind> {
  if (channel === 'bookTicker') return 'bidsasks';
  return channel === 'markPrice' ? channel : `ticker/${channel}`;
}
