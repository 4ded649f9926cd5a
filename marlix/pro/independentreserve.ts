/*
 * Streams public trades and order books for Independent Reserve on top of its REST adapter. A
 * watch call turns its market into an address, and the feed is registered as a topic on the
 * connection of that address. Frames enter at handleMessage, which chooses a branch by the event
 * name: trades are parsed and kept as records, while book frames look up their topic by depth and
 * pair. The state of a book lives with its topic, and it needs a snapshot followed by a change
 * before a first book exists.
 */
import { lacks, supports } from '../base/capabilities.ts';
import { crc32 } from '../base/crypto/index.ts';
import { NotSupported } from '../base/errors.ts';
import type { Dict, Int, Market, Trade } from '../base/records.ts';
import type { BookUpdate } from '../base/ws/bookUpdates.ts';
import type { MarketFeed } from '../base/ws/feeds.ts';
import type { OrderBook } from '../base/ws/orderBook.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { independentreserve as independentreserveRest } from '../exchanges/independentreserve.ts';

/**
 * Levels of each side that enter the checksum; a shorter side gives all it has.
 */
const CHECKED_LEVELS = 10;

/**
 * Events dropped without effect. A name that is neither here nor among the branches of
 * handleMessage ends in client.onError.
 */
const quietEvents = ['Subscriptions', 'Heartbeat'];

/** Each stream of Independent Reserve is a connection whose address says what is wanted; nothing is ever sent. */
export class independentreserve extends independentreserveRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports('ws watchOrderBook watchTrades'),
        ...lacks(`
          watchBalance watchMyTrades watchOHLCV watchOrders watchTicker watchTickers watchTradesForSymbols`),
      },
      urls: { api: { ws: 'wss://websockets.independentreserve.com' } },
      options: { watchOrderBook: { checksum: true } },
    });
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, _params: Dict = {}) {
    // The channel is named by the coin alone, so markets that differ only in their currency share
    // an address: a baseId of Xbt gives ?subscribe=ticker-xbt for each of them.
    const subscribe = ([feed]: MarketFeed[]) =>
      this.connectTo(`?subscribe=ticker-${feed!.market.baseId.toLowerCase()}`, feed!);
    return this.watchRecords('trades', symbol, since, limit, subscribe);
  }

  /** Each `limit` has a connection and a book of its own. */
  override watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    // The depth goes into both the address and the stream name, which is orderbook/100 when no
    // limit is given. handleOrderBook rebuilds that name from the channel of a frame, so both must
    // stay spelled alike or no topic is found.
    const depth = limit ?? 100;
    const subscribe = ([feed]: MarketFeed[]) => {
      const { base, quote } = feed!.market;
      return this.connectTo(`/orderbook/${depth}?subscribe=${base}-${quote}`, { ...feed!, depth });
    };
    return this.watchBooks(`orderbook/${depth}`, symbol, limit, subscribe, params);
  }

  private connectTo(address: string, feed: MarketFeed & { depth?: number }) {
    // No message builder is passed along, as the address already does the subscribing.
    return this.subscribeTopics(this.urls.api.ws + address, [{ ...feed, name: feed.hash }]);
  }

  /** An event that is not known may be a refusal, after which only a new connection tries again. */
  override handleMessage(client: StreamClient, message: Dict) {
    const event = this.safeString(message, 'Event');
    // A frame without an event name is dropped as well.
    if (event === undefined || quietEvents.includes(event)) return;
    if (event === 'Trade') this.handleTrades(client, message);
    else if (event === 'OrderBookSnapshot' || event === 'OrderBookChange')
      this.handleOrderBook(client, message);
    else
      client.onError(new NotSupported(`${this.id} received an unsupported message: ${this.json(message)}`));
  }

  /** A trade that names no pair stands for all markets of its coin, with a price in each currency. */
  handleTrades(client: StreamClient, message: Dict) {
    const raw = this.safeDict(message, 'Data', {});
    const [, coin] = this.safeString(message, 'Channel', '').split('-');
    const prices = Object.entries(this.safeDict(raw, 'Price', {}));
    // With a channel of ticker-xbt and a Price of { aud: 100, usd: 65 }, one trade becomes two,
    // for xbt-aud at 100 and xbt-usd at 65. Both keep the same TradeGuid and Volume.
    const ofPairs = prices.map(([quoteId, Price]) => ({ ...raw, Pair: `${coin}-${quoteId}`, Price }));
    const trades = (raw.Pair ? [raw] : ofPairs).map((trade) => this.parseWsTrade(trade));
    this.keepRecords(client, 'trades', trades);
  }

  /**
   * Price must be a single value by now, which is why handleTrades first puts one currency's price
   * in place of the table.
   */
  override parseWsTrade(raw: Dict, market?: Market): Trade {
    const datetime = this.safeString(raw, 'TradeDate');
    const trade = {
      id: this.safeString(raw, 'TradeGuid'),
      order: this.safeString(raw, 'orderNo'),
      timestamp: this.parse8601(datetime),
      datetime,
      symbol: this.safeSymbol(this.safeString(raw, 'Pair'), market, '-'),
      side: this.safeStringLower(raw, 'Side'),
      price: this.safeString(raw, 'Price'),
      amount: this.safeString(raw, 'Volume'),
      info: raw,
    };
    return this.safeTrade(trade, market);
  }

  /** The first snapshot is not checked: it is held back until the checksum of the first change vouches for both. */
  handleOrderBook(client: StreamClient, message: Dict) {
    // A channel such as orderbook/100/xbt/aud gives the depth 100 and the ids xbt and aud; the
    // part before the first slash is skipped.
    const [, depth, baseId, quoteId] = this.safeString(message, 'Channel', '').split('/');
    const stream = `orderbook/${depth}` as const;
    const symbol = `${this.safeCurrencyCode(baseId)}/${this.safeCurrencyCode(quoteId)}`;
    const topic = this.topicOf(client, stream, symbol);
    if (!topic || !this.isDictionary(message.Data)) return;
    const update = this.parseBookUpdate(message);
    const isSnapshot = message.Event === 'OrderBookSnapshot';
    // Once there is a book, a new snapshot replaces it at once and a change is merged into it.
    if (this.bookOf(client, stream, symbol)) {
      this[isSnapshot ? 'replaceBook' : 'updateBook'](client, stream, symbol, update);
    } else if (isSnapshot) {
      // Another snapshot that comes before the first change overwrites the one held. A change that
      // comes before any snapshot has nothing to build on and is dropped.
      topic.receivedSnapshot = update;
    } else if (topic.receivedSnapshot) {
      // The levels of the snapshot come first and those of the change after them, so the newer
      // entry for a price is the later one: 100 held bids and 2 changed ones give a list of 102.
      // Time and checksum are those of the change.
      const [bids, asks] = (['bids', 'asks'] as const).map((side) =>
        topic.receivedSnapshot[side].concat(update[side]),
      );
      this.replaceBook(client, stream, symbol, { ...update, bids, asks });
    }
  }

  private parseBookUpdate(message: Dict): BookUpdate {
    const { Data } = message;
    // It may be missing, and then the book counts as intact. A negative one is made unsigned
    // before it is compared: -1 becomes 4294967295.
    const checksum = this.safeInteger(Data, 'Crc32');
    // As 32 bits, whatever the sign.
    const isIntact = (book: OrderBook) => checksum === undefined || this.checksumOf(book) === checksum >>> 0;
    return {
      bids: Data.Bids ?? [],
      asks: Data.Offers ?? [],
      keys: ['Price', 'Volume'],
      timestamp: this.safeInteger(message, 'Time'),
      isIntact: this.handleOption('watchOrderBook', 'checksum', true) ? isIntact : undefined,
    };
  }

  private checksumOf({ bids, asks }: OrderBook): number {
    // The order is part of the checksum: bids before asks, and within a level the price before the
    // amount. Two full sides give 40 values.
    const values = [bids, asks].flatMap((side) => side.slice(0, CHECKED_LEVELS).flat());
    return crc32(values.map((value) => this.valueToChecksum(value)).join(''));
  }

  /** 0.5 gives "50000000". */
  valueToChecksum(value: number): string {
    // Fixing eight decimals keeps each digit in its place, and Number then drops the zeros in
    // front: 0.001 becomes "0.00100000", then "000100000", then 100000.
    return this.numberToString(Number(value.toFixed(8).replace('.', '')));
  }
}
