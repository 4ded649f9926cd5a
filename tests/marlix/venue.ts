import { AuthenticationError, ExchangeError } from '../../marlix/base/errors.ts';
import { Exchange } from '../../marlix/base/exchange.ts';
import type { Dict, Int, OHLCV, Order, Trade } from '../../marlix/base/records.ts';
import { SymbolSideCache } from '../../marlix/base/ws/cache.ts';
import type { StreamClient } from '../../marlix/base/ws/streamClient.ts';

/** An exchange that exists only here, streamed as most are: what a streaming adapter needs, and no more. */
export class venue extends Exchange {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      id: 'venue',
      rateLimit: 1,
      urls: { api: { rest: 'https://venue.test', ws: 'wss://venue.test/stream' } },
      api: { rest: { get: ['depth', 'positions'] } },
      timeframes: { '1m': 'M1' },
      exceptions: { exact: { '401': AuthenticationError } },
    });
  }

  override sign(path: string, _api: string, method: string) {
    return { url: `${this.urls.api.rest}/${path}`, method };
  }

  override async watchTrades(symbol: string, since?: Int, limit?: Int, params: Dict = {}): Promise<Trade[]> {
    const trades = await this.subscribe('trades', symbol, params);
    return this.newEntries(trades, symbol, since, limit);
  }

  override async watchOHLCV(symbol: string, timeframe = '1m', since?: Int, limit?: Int): Promise<OHLCV[]> {
    const candles = await this.subscribe(`candles-${this.timeframes[timeframe]}`, symbol);
    return this.newEntries(candles, symbol, since, limit, 0);
  }

  override async watchOrderBook(symbol: string, _limit?: Int, params: Dict = {}) {
    const book = await this.subscribe('book', symbol, params);
    return book.limit();
  }

  override async watchOrders(symbol?: string, since?: Int, limit?: Int): Promise<Order[]> {
    await this.authenticate();
    const orders = await this.watch(this.urls.api.ws, 'orders', { sub: 'orders' }, 'orders');
    return this.newEntries(orders, symbol, since, limit);
  }

  override async watchPositions(symbols: string[] = []) {
    const url = this.urls.api.ws;
    await this.snapshotOnce(this.client(url), 'fetchPositionsSnapshot', async () => {
      this.positions = new SymbolSideCache();
      for (const position of await (this as Dict).restGetPositions()) this.positions.append(position);
    });
    const hash = ['positions', symbols.join(',')].filter(Boolean).join('::');
    return this.watch(url, hash, { sub: 'positions' }, 'positions');
  }

  override async unWatchTrades(symbol: string) {
    const id = this.nextRequestId();
    const hash = `unsubscribe:trades:${symbol}`;
    const record = { id, topic: 'trades', symbols: [symbol], messageHashes: [hash] };
    return this.watch(this.urls.api.ws, hash, { id, unsub: `trades:${this.marketId(symbol)}` }, hash, record);
  }

  authenticate() {
    return this.loginOnce(this.urls.api.ws, () => {
      this.checkRequiredCredentials();
      return { id: this.nextRequestId(), login: this.apiKey, time: this.milliseconds() };
    });
  }

  override async fetchOrderBook(symbol: string) {
    const { sequence, ...book } = await (this as Dict).restGetDepth();
    return { ...this.parseOrderBook(book, symbol), nonce: Number(sequence) };
  }

  override getCacheIndex(snapshot: Dict, deltas: Dict[]) {
    return deltas.findIndex(({ sequence }) => sequence === snapshot.nonce + 1);
  }

  override handleDelta(book: any, delta: Dict) {
    this.handleDeltasWithKeys(book.bids, delta.bids ?? []);
    this.handleDeltasWithKeys(book.asks, delta.asks ?? []);
    book.nonce = delta.sequence;
  }

  override handleMessage(client: StreamClient, message: Dict) {
    if (message.error) this.handleErrorMessage(client, message);
    else if (message.login) client.resolve(true, 'authenticated');
    else if (message.unsubbed) this.handleUnsubscription(client, message);
    else if (message.trades) this.handleTrades(client, message);
    else if (message.candle) this.handleCandle(client, message);
    else if (message.book) this.handleOrderBook(client, message);
    else if (message.order) this.handleOrder(client, message);
    else if (message.positions) this.handlePositions(client, message);
  }

  private async subscribe(channel: string, symbol: string, params: Dict = {}) {
    const hash = `${channel}:${symbol}`;
    const message = { sub: `${channel}:${this.marketId(symbol)}`, ...params };
    return this.watch(this.urls.api.ws, hash, message, hash);
  }

  private handleErrorMessage(client: StreamClient, { error, hash }: Dict) {
    const ErrorClass = this.exceptions.exact[error] ?? ExchangeError;
    this.failStream(client, new ErrorClass(`${this.id} ${error}`), hash);
  }

  private handleUnsubscription(client: StreamClient, { unsubbed }: Dict) {
    const record = Object.values(client.subscriptions).find(({ id }) => id === unsubbed);
    if (record) this.finishUnsubscription(client, record);
  }

  private handleTrades(client: StreamClient, { market, trades }: Dict) {
    const symbol = this.safeSymbol(market);
    const cache = this.tradesCache(symbol);
    for (const [id, price, timestamp] of trades) cache.append({ id, symbol, price, timestamp });
    client.resolve(cache, `trades:${symbol}`);
  }

  private handleCandle(client: StreamClient, { market, candle }: Dict) {
    const symbol = this.safeSymbol(market);
    const cache = this.candlesCache(symbol, '1m');
    cache.append(candle);
    client.resolve(cache, `candles-M1:${symbol}`);
  }

  private handleOrderBook(client: StreamClient, { market, book: delta }: Dict) {
    const symbol = this.safeSymbol(market);
    const book = (this.orderbooks[symbol] ??= this.orderBook());
    if (book.nonce === undefined) {
      this.parkDelta(client, `book:${symbol}`, symbol, delta, 1);
    } else {
      this.handleDelta(book, delta);
      client.resolve(book, `book:${symbol}`);
    }
  }

  private handleOrder(client: StreamClient, { order }: Dict) {
    this.ordersCache().append(order);
    client.resolve(this.orders, 'orders');
  }

  private handlePositions(client: StreamClient, { positions }: Dict) {
    for (const position of positions) this.positions.append(position);
    this.resolveForSymbols(client, 'positions::', positions);
    client.resolve(positions, 'positions');
  }
}
