import { lacks, supports } from '../base/capabilities.ts';
import { NetworkError } from '../base/errors.ts';
import { Precise } from '../base/precise.ts';
import type { Dict, Int, Market, Trade } from '../base/records.ts';
import type { MarketFeed, Stream } from '../base/ws/feeds.ts';
import type { OrderBook } from '../base/ws/orderBook.ts';
import type { IndexedOrderBookSide } from '../base/ws/orderBookSide.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { luno as lunoRest } from '../exchanges/luno/index.ts';

/** Luno has a connection for each market, with its book order by order and its trades. Both need credentials. */
export class luno extends lunoRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports('ws watchOrderBook watchTrades'),
        ...lacks('watchMyTrades watchOHLCV watchTicker watchTickers watchTradesForSymbols'),
      },
      urls: { api: { ws: 'wss://ws.luno.com/api/1' } },
      options: { sequenceNumbers: {} },
    });
  }

  /** The exchange tells the amount and the cost of a trade, but neither its price nor its side. */
  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}) {
    this.checkRequiredCredentials();
    return this.watchRecords('trades', symbol, since, limit, ([feed]) => this.watchMarket(feed!, params));
  }

  /** Each level is one order: price, amount and id. */
  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    this.checkRequiredCredentials();
    return this.watchBooks('orderbook', symbol, limit, ([feed]) => this.watchMarket(feed!, params), params);
  }

  private watchMarket(feed: MarketFeed, params: Dict) {
    const name = `/stream/${feed.market.id}`;
    return this.subscribeTopics(this.urls.api.ws + name, [{ ...feed, name }], () =>
      this.deepExtend({ api_key_id: this.apiKey, api_key_secret: this.secret }, params),
    );
  }

  /** No frame names its market. The keep-alive is an empty text, with or without quotes. */
  override handleMessage(client: StreamClient, message: Dict) {
    const market = client.topics.all[0]?.market;
    if (!market || !this.isDictionary(message)) return;
    this.handleOrderBook(client, message, market);
    this.handleTrades(client, message, market);
  }

  /** The book is kept also while only trades are watched: its snapshot comes once, when the connection opens. */
  handleOrderBook(client: StreamClient, message: Dict, { symbol }: Market) {
    const { bids, asks } = message;
    const timestamp = this.safeInteger(message, 'timestamp');
    const sequence = this.safeInteger(message, 'sequence');
    if (asks) {
      const keys = ['price', 'volume', 'id'] as const;
      const snapshot = { kind: 'indexed', bids, asks, keys, timestamp, nonce: sequence } as const;
      this.replaceBook(client, 'orderbook', symbol, snapshot);
    } else {
      this.updateBook(client, 'orderbook', symbol, { changes: [message], timestamp, first: sequence });
    }
  }

  /** Trades come first, then the order that is created, then the one that is deleted. */
  override handleDelta(book: OrderBook, message: Dict) {
    const { create_update: created, delete_update: deleted } = message;
    const sides = { BID: book.bids, ASK: book.asks } as { [type: string]: IndexedOrderBookSide };
    for (const trade of this.safeRecords(message, 'trade_updates')) {
      for (const side of Object.values(sides)) this.takeOffMaker(side, trade);
    }
    if (created) {
      const { type, price, volume, order_id } = created;
      sides[type]?.storeArray([Number(price), Number(volume), order_id]);
    }
    if (deleted) for (const side of Object.values(sides)) side.storeArray([0, 0, deleted.order_id]);
  }

  private takeOffMaker(side: IndexedOrderBookSide, trade: Dict): void {
    const level = side.levelOf(trade.maker_order_id);
    if (!level) return;
    const [price, volume, id] = level;
    const rest = Precise.stringSub(this.numberToString(volume), this.safeString(trade, 'base', '0'));
    side.storeArray([price, Math.max(Number(rest), 0), id]);
  }

  /** Only a new connection brings a new snapshot, also for a book that nobody watches yet. */
  override dropBook(
    client: StreamClient,
    _stream: Stream,
    symbol: string,
    error = this.brokenBookError(symbol),
  ) {
    client.onError(error ?? new NetworkError(`${this.id} ${symbol} : the order book needs a new connection`));
  }

  handleTrades(client: StreamClient, message: Dict, market: Market) {
    const timestamp = this.safeInteger(message, 'timestamp');
    const trades = this.safeRecords(message, 'trade_updates').map((raw) =>
      this.parseWsTrade(raw, market, timestamp),
    );
    this.keepRecords(client, 'trades', trades);
  }

  override parseWsTrade(raw: Dict, market?: Market, timestamp?: Int): Trade {
    const trade = {
      id: undefined,
      timestamp,
      symbol: market?.symbol,
      amount: this.safeString(raw, 'base'),
      cost: this.safeString(raw, 'counter'),
      info: raw,
    };
    return this.safeTrade(trade, market);
  }
}
