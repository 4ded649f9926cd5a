/*
 * Streams order books, tickers and trades from public channels. Each watch method subscribes a
 * single market through `watchChannel`, and `handleMessage` passes data frames to the handler for
 * their channel. Frames name a market by its currencies, so `symbolOf` must produce the very
 * symbol that the watch methods wait on.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { ExchangeError } from '../base/errors.ts';
import type { Dict, Int, Market, Ticker, Trade } from '../base/records.ts';
import type { MarketFeed } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { coinone as coinoneRest } from '../exchanges/coinone/index.ts';

/** The first entry that a frame's channel contains. */
const handlers = { ORDERBOOK: 'handleOrderBook', TICKER: 'handleTicker', TRADE: 'handleTrades' } as const;

type Channel = keyof typeof handlers;

/**
 * Keeps the order of `handlers`, which is the order in which `handleMessage` tries the names.
 */
const channels = Object.keys(handlers) as Channel[];

/** CoinOne streams public data only, and names a market by its two currencies. */
export class coinone extends coinoneRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports('ws watchOrderBook watchTicker watchTrades'),
        ...lacks('watchOHLCV watchOrders watchTickers watchTradesForSymbols'),
      },
      urls: { api: { ws: 'wss://stream.coinone.co.kr' } },
      streaming: { keepAlive: 20_000 },
      options: { tradesLimit: 1000 },
    });
  }

  override watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    const subscribe = (feeds: MarketFeed[]) => this.watchChannel('ORDERBOOK', feeds, params);
    return this.watchBooks('orderbook', symbol, limit, subscribe, params);
  }

  override async watchTicker(symbol: string, params: Dict = {}) {
    return this.watchLatest('ticker', symbol, (feeds) => this.watchChannel('TICKER', feeds, params));
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    return this.watchRecords('trades', symbol, since, limit, (feeds) =>
      this.watchChannel('TRADE', feeds, params),
    );
  }

  /**
   * Takes the first feed only, as each request can name one market.
   */
  private watchChannel(channel: Channel, [feed]: MarketFeed[], params: Dict) {
    const { symbol, base, quote } = feed!.market;
    // The topic is named by symbol, the request by currencies: BTC/KRW asks for the target BTC and
    // the quote KRW.
    return this.subscribeTopics(this.urls.api.ws, [{ ...feed!, name: `${channel} ${symbol}` }], () => ({
      request_type: 'SUBSCRIBE',
      channel,
      topic: { quote_currency: quote, target_currency: base },
      ...params,
    }));
  }

  override handleMessage(client: StreamClient, message: Dict) {
    const type = this.safeString(message, 'response_type');
    // Tested before the data check, because an error frame need not be of type DATA and would
    // otherwise be dropped in silence.
    if (type === 'ERROR') return this.handleErrorMessage(client, message);
    if (type !== 'DATA' || !this.isDictionary(message.data)) return;
    // The name only has to occur in the channel, so a longer channel name still finds its handler.
    // A frame without a channel finds none.
    const channel = channels.find((name) => message.channel?.includes(name));
    if (channel) this[handlers[channel]](client, message);
  }

  /** An error does not tell what it answers, so it fails everybody who waits. */
  handleErrorMessage(_client: StreamClient, message: Dict) {
    throw new ExchangeError(`${this.id} ${this.json(message)}`);
  }

  /**
   * The ping is an ordinary message in the exchange's own format. Its answer is not of type DATA,
   * so `handleMessage` ignores it.
   */
  override ping() {
    return { request_type: 'PING' };
  }

  /** Every frame holds the whole book. */
  handleOrderBook(client: StreamClient, { data }: Dict) {
    // Levels are objects, not pairs, so `keys` names the members to read: { price: "100", qty: "2"
    // } is 2 at a price of 100. As the whole book is replaced, levels missing from the frame
    // disappear.
    this.replaceBook(client, 'orderbook', this.symbolOf(data), {
      bids: data.bids,
      asks: data.asks,
      keys: ['price', 'qty'],
      timestamp: this.safeInteger(data, 'timestamp'),
    });
  }

  handleTicker(client: StreamClient, { data }: Dict) {
    this.keepLatest(client, 'ticker', [this.parseWsTicker(data)]);
  }

  parseWsTicker(raw: Dict, market?: Market): Ticker {
    // The symbol comes from the currencies in the record, even if a market is passed. `first` is
    // the opening price, and the target currency is the base.
    const ticker = {
      symbol: this.symbolOf(raw),
      timestamp: this.safeInteger(raw, 'timestamp'),
      high: this.safeString(raw, 'high'),
      low: this.safeString(raw, 'low'),
      bid: this.safeString(raw, 'bid_best_price'),
      bidVolume: this.safeString(raw, 'bid_best_qty'),
      ask: this.safeString(raw, 'ask_best_price'),
      askVolume: this.safeString(raw, 'ask_best_qty'),
      open: this.safeString(raw, 'first'),
      last: this.safeString(raw, 'last'),
      baseVolume: this.safeString(raw, 'target_volume'),
      quoteVolume: this.safeString(raw, 'quote_volume'),
      info: raw,
    };
    return this.safeTicker(ticker, market);
  }

  handleTrades(client: StreamClient, { data }: Dict) {
    this.keepRecords(client, 'trades', [this.parseWsTrade(data)]);
  }

  override parseWsTrade(raw: Dict, market?: Market): Trade {
    // The inherited parser does the work, but the symbol is set after the spread so that the one
    // from the frame wins.
    return { ...this.parseTrade(raw, market), symbol: this.symbolOf(raw) };
  }

  private symbolOf(raw: Dict): string {
    // Codes are put in upper case before the lookup, so "btc" and "krw" give "BTC/KRW". No market
    // is looked up, only the two currencies.
    const codeOf = (key: string) => this.safeCurrencyCode(this.safeStringUpper(raw, key));
    return `${codeOf('target_currency')}/${codeOf('quote_currency')}`;
  }
}
