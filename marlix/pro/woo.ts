import { lacks, supports } from '../base/capabilities.ts';
import { AuthenticationError, ExchangeError, NotSupported } from '../base/errors.ts';
import type { Dict, FundingRate, Int, OrderBook, Position, Strings } from '../base/records.ts';
import { kindOf, type Ending, type Stream } from '../base/ws/feeds.ts';
import type { StreamClient } from '../base/ws/streamClient.ts';
import { woo as wooRest } from '../exchanges/woo/index.ts';
import { withTopicStreams, type Dialect } from '../protocols/woo/streams.ts';

const dialect: Dialect = {
  algoReports: 'algoexecutionreportv2',
  bestPrices: 'bidsasks',
  TimeframeError: ExchangeError,
  handlers: {
    unsubscribe: 'handleUnSubscription',
    orderbookupdate: 'handleOrderBookMessage',
    estfundingrate: 'handleFundingRate',
  },
};

/** The `msgType` of a report that an edit or a cancel was refused: it is about no order. */
const refusals = [1, 2, 3];

const addressesAt = (host: string) => ({
  ws: { public: `wss://${host}/ws/stream`, private: `wss://${host}/v2/ws/private/stream` },
});

/** The addresses of WOO X end in the application id, which is the credential `uid`. */
export class woo extends withTopicStreams(wooRest, dialect) {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          unWatchBidsAsks unWatchOHLCV unWatchOrderBook unWatchTicker unWatchTickers unWatchTrades
          watchFundingRate`),
        ...lacks('watchFundingRates'),
      },
      urls: { api: addressesAt('wss.woox.io'), test: addressesAt('wss.staging.woox.io') },
      requiredCredentials: { apiKey: true, secret: true, uid: true },
      streaming: { keepAlive: 9000 },
    });
  }

  /** Every frame is a whole book; with the parameter `method: 'orderbookupdate'`, frames change one from REST. */
  override async watchOrderBook(symbol: string, limit?: Int, params: Dict = {}) {
    const [method, rest] = this.handleOptionAndParams(params, 'watchOrderBook', 'method', 'orderbook');
    const depth = this.safeInteger(this.options, 'watchOrderBookLimit', 1000);
    return this.watchBooks('orderbook', symbol, limit, ([feed]) => {
      const load = (query: Dict) => this.fetchOrderBookSnapshot(feed!.symbol, depth, query);
      const snapshot = method === 'orderbookupdate' ? { load, params: rest } : 'always';
      return this.watchPublic([{ ...feed!, depth, snapshot }], `${feed!.market.id}@${method}`, rest);
    });
  }

  /** Updates have no numbers: their times put them in order. */
  private async fetchOrderBookSnapshot(symbol: string, depth: number, params: Dict): Promise<OrderBook> {
    const book = (await this.fetchRestOrderBookSafe(symbol, depth, params))!;
    return { ...book, nonce: book.timestamp };
  }

  override async watchFundingRate(symbol: string, params: Dict = {}) {
    return this.watchLatest<FundingRate>('fundingRate', symbol, (feeds) =>
      this.watchPublic(feeds, `${feeds[0]!.market.id}@estfundingrate`, params),
    );
  }

  /** Ends the book as it was subscribed, whichever its method. */
  override async unWatchOrderBook(symbol: string, params: Dict = {}): Promise<unknown> {
    return this.unWatchMarket('orderbook', symbol, this.omit(params, 'method'));
  }

  override async unWatchTicker(symbol: string, params: Dict = {}): Promise<unknown> {
    return this.unWatchMarket('ticker', symbol, this.omit(params, 'method'));
  }

  override async unWatchTrades(symbol: string, params: Dict = {}): Promise<unknown> {
    return this.unWatchMarket('trades', symbol, params);
  }

  override async unWatchOHLCV(symbol: string, timeframe = '1m', params: Dict = {}): Promise<unknown> {
    await this.loadMarkets();
    return this.unwatchPublic(this.candleFeedsOf('ohlcv', [[symbol, timeframe]]), params);
  }

  override async unWatchTickers(symbols?: Strings, params: Dict = {}): Promise<unknown> {
    if (symbols?.length) throw this.endsOnlyAll('unWatchTickers', 'tickers');
    return this.unWatchAll('ticker/all', params);
  }

  override async unWatchBidsAsks(symbols?: Strings, params: Dict = {}): Promise<unknown> {
    if (symbols?.length) throw this.endsOnlyAll('unWatchBidsAsks', 'bidsAsks');
    return this.unWatchAll('bidsasks', params);
  }

  private endsOnlyAll(methodName: string, records: string): NotSupported {
    return new NotSupported(
      `${this.id} ${methodName}() does not support a symbols argument. Only unwatch all ${records} at once`,
    );
  }

  private async unWatchMarket(stream: Stream, symbol: string, params: Dict) {
    await this.loadMarkets();
    return this.unwatchPublic(this.marketFeedsOf(stream, symbol), params);
  }

  /** Its frames have brought all markets, also those that nobody asked for. */
  private async unWatchAll(stream: Stream, params: Dict) {
    await this.loadMarkets();
    await this.unwatchPublic(this.feedsOf(stream), params);
    this.cleanCache({ topic: kindOf(stream) });
    return true;
  }

  unwatchPublic(feeds: Ending[], params: Dict) {
    return this.unsubscribeTopics(
      feeds,
      ([topic], id) => ({ id, event: 'unsubscribe', topic: topic!.name, ...params }),
      { perMessage: 1 },
    );
  }

  checkRequiredUid(error = true): boolean {
    if (this.uid || !error) return Boolean(this.uid);
    throw new AuthenticationError(
      `${this.id} requires \`uid\` credential (woox calls it \`application_id\`)`,
    );
  }

  protected override streamUrl(access: 'public' | 'private'): string {
    const endpoint = this.urls.api.ws[access];
    return this.uid ? `${endpoint}/${this.uid}` : endpoint;
  }

  protected override loginTerms(timestamp: string): Dict {
    return { apikey: this.apiKey, sign: this.hmac(`|${timestamp}`, this.secret!, this.sha256) };
  }

  protected override ownTermsOfReport(raw: Dict): Dict {
    return {
      average: this.safeString(raw, 'avgPrice'),
      filled: this.safeString2(raw, 'totalExecutedQuantity', 'executed'),
      reduceOnly: this.safeBool(raw, 'reduceOnly'),
    };
  }

  /** Its `data` is the topic that has ended. */
  handleUnSubscription(client: StreamClient, { id, data }: Dict) {
    const subject = typeof data === 'string' ? data : id;
    if (subject !== undefined) this.confirmUnsubscription(client, subject);
  }

  /** An update of the snapshot's own millisecond may be missing in it; one of a running book's is in that already. */
  handleOrderBookMessage(client: StreamClient, message: Dict) {
    const { topic, data } = message;
    const symbol = this.safeSymbol(data.symbol);
    const timestamp = this.safeInteger(message, 'ts');
    if (timestamp === undefined || this.topicOf(client, 'orderbook', symbol)?.name !== topic) return;
    const isEarly = this.bookOf(client, 'orderbook', symbol) === undefined;
    this.updateBook(client, 'orderbook', symbol, {
      bids: data.bids,
      asks: data.asks,
      keys: Array.isArray(data.bids?.[0] ?? data.asks?.[0]) ? [0, 1] : ['price', 'quantity'],
      timestamp,
      nonce: timestamp,
      follows: (time) => (timestamp > time || (isEarly && timestamp === time) ? 'next' : 'stale'),
    });
  }

  handleFundingRate(client: StreamClient, { data }: Dict) {
    this.keepLatest(client, 'fundingRate', [this.parseFundingRate(data)]);
  }

  override handleOrderUpdate(client: StreamClient, message: Dict) {
    const reports = this.recordsOf([message.data].flat());
    const data = reports.filter(({ msgType }) => !refusals.includes(Number(msgType)));
    super.handleOrderUpdate(client, { ...message, data });
  }

  override handlePositions(client: StreamClient, { data }: Dict) {
    const entries = Object.entries(this.safeDict(data, 'positions', {}));
    const positions = entries.map(([id, raw]) => this.parseWsPosition(raw, id));
    this.keepPositions(client, 'positions', positions, { isOneWay: !positions.some(({ hedged }) => hedged) });
  }

  /** Only a position that names its side has another beside it; once it is closed, its size no longer tells which. */
  private parseWsPosition(raw: Dict, marketId: string): Position {
    const position = this.parsePosition(raw, this.safeMarket(marketId));
    const side = this.safeStringLower(raw, 'positionSide');
    if (side === 'long' || side === 'short') return { ...position, side };
    return { ...position, hedged: side === undefined ? undefined : false };
  }
}
