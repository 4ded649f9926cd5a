import { emulates, lacks, supports } from '../../base/capabilities.ts';
import { AuthenticationError, ExchangeError, NotSupported } from '../../base/errors.ts';
import type { Dict, Market, Str } from '../../base/records.ts';
import type { Ending, MarketFeed, Topic } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import type { HeldTopic } from '../../base/ws/topicTable.ts';
import { bitmart as bitmartRest } from '../../exchanges/bitmart/index.ts';

const addressesAt = (host: string) => ({
  public: `wss://${host}.{hostname}/api?protocol=1.1`,
  private: `wss://${host}.{hostname}/user?protocol=1.1`,
});

const timeframes = {
  '1m': '1m',
  '3m': '3m',
  '5m': '5m',
  '15m': '15m',
  '30m': '30m',
  '45m': '45m',
  '1h': '1H',
  '2h': '2H',
  '3h': '3H',
  '4h': '4H',
  '1d': '1D',
  '1w': '1W',
  '1M': '1M',
};

export const USUAL_DEPTH = 'depth/increase100';
const MOST_SYMBOLS = 20;

/** Comes in the form of an error, and is none. */
const HARMLESS_CODE = '90008';

/** First link: description, addresses, the login, the messages that subscribe, and the answers to them. */
export class BitmartStreamCore extends bitmartRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws unWatchOHLCV unWatchOrderBook unWatchOrderBookForSymbols unWatchOrders unWatchPositions unWatchTicker
          unWatchTickers unWatchTrades unWatchTradesForSymbols watchBalance watchBidsAsks watchFundingRate
          watchFundingRates watchOHLCV watchOrderBook watchOrderBookForSymbols watchOrders watchPositions
          watchTicker watchTickers watchTrades watchTradesForSymbols`),
        ...emulates('watchPosition'),
        ...lacks(`
          cancelAllOrdersWs cancelOrderWs cancelOrdersWs createOrderWs editOrderWs fetchOpenOrdersWs fetchOrderWs
          unWatchBidsAsks`),
      },
      urls: { api: { ws: { spot: addressesAt('ws-manager-compress'), swap: addressesAt('openapi-ws-v2') } } },
      streaming: { keepAlive: 15_000 },
      options: {
        defaultType: 'spot',
        watchBalance: { fetchBalanceSnapshot: true, awaitBalanceSnapshot: false },
        watchOrderBook: { depth: USUAL_DEPTH },
        watchOrderBookForSymbols: { depth: USUAL_DEPTH },
        watchTrades: { ignoreDuplicates: true },
        ws: { inflate: true },
        timeframes,
      },
    });
  }

  protected addressOf(type: string, access: 'public' | 'private'): string {
    const url = this.safeString(this.urls.api.ws[type], access);
    if (url === undefined) throw new NotSupported(`${this.id} has no streams of the type ${type}`);
    return this.implodeHostname(url);
  }

  /** The symbols, which must all be of the type that the call chooses, that type, and the parameters that are left. */
  protected symbolsOfOneType(
    methodName: string,
    symbols: string[] = [],
    params: Dict = {},
  ): [string[], string, Dict] {
    const [type, query] = this.handleMarketTypeAndParams(
      methodName,
      this.getMarketFromSymbols(symbols),
      params,
    );
    return [this.marketSymbols(symbols, type, false, true), type, query];
  }

  /** The same for trades and books, of which a message takes only so many. */
  getParamsForMultipleSub(
    methodName: string,
    symbols: string[],
    params: Dict = {},
  ): [string[], string, Dict] {
    if (this.marketSymbols(symbols, undefined, false, true).length > MOST_SYMBOLS) {
      throw new NotSupported(`${this.id} ${methodName}() accepts a maximum of 20 symbols in one request`);
    }
    return this.symbolsOfOneType(methodName, symbols, params);
  }

  /** Subscribes a public channel for the market of each feed. */
  subscribeMultiple(feeds: MarketFeed[], channel: string, type: string, params: Dict) {
    const path = `${type === 'spot' ? 'spot' : 'futures'}/${channel}`;
    const topics = feeds.map((feed) => ({ ...feed, name: `${path}:${feed.market.id}` }));
    return this.subscribe(this.addressOf(type, 'public'), topics, params);
  }

  subscribe(url: string, topics: Topic[], params: Dict = {}) {
    return this.subscribeTopics(url, topics, (added) => this.topicMessage('subscribe', added, params));
  }

  protected unsubscribe(feeds: Ending[], params: Dict, where?: (topic: HeldTopic) => boolean) {
    return this.unsubscribeTopics(feeds, (topics) => this.topicMessage('unsubscribe', topics, params), {
      where,
    });
  }

  /** Only a new subscription brings a snapshot. */
  override onBookDropped(client: StreamClient, topic: HeldTopic) {
    client.send(this.topicMessage('unsubscribe', [topic]));
  }

  /** The parameter `speed` is accepted, and never sent. */
  private topicMessage(verb: string, topics: Topic[], params: Dict = {}): Dict {
    const args = topics.map(({ name }) => name);
    return this.deepExtend(
      { [isOfSpot(args[0]!) ? 'op' : 'action']: verb, args },
      this.omit(params, 'speed'),
    );
  }

  authenticate(type: string, params: Dict = {}) {
    this.checkRequiredCredentials();
    return this.loginOnce(this.addressOf(type, 'private'), () => {
      const timestamp = String(this.nonce());
      const signature = this.hmac(`${timestamp}#${this.uid}#bitmart.WebSocket`, this.secret!, this.sha256);
      const args = [this.apiKey, timestamp, signature];
      const login = type === 'spot' ? { op: 'login', args } : { action: 'access', args: [...args, 'web'] };
      return { ...login, ...params };
    });
  }

  /** The service for pairs wants a text; that for contracts answers pings of the protocol. */
  override ping({ url }: StreamClient) {
    const ofSpot = [this.addressOf('spot', 'public'), this.addressOf('spot', 'private')];
    return ofSpot.includes(url) ? 'ping' : undefined;
  }

  handleAuthenticate(client: StreamClient, message: Dict) {
    this.answerRequest(client, 'authenticated');
  }

  handleSubscriptionStatus(client: StreamClient, message: Dict) {
    this.answerRequest(client, topicIn(message));
  }

  handleUnSubscription(client: StreamClient, message: Dict) {
    this.confirmUnsubscription(client, topicIn(message));
  }

  /** Tells whether the frame is a refusal. One that is about neither the login nor a topic concerns everybody. */
  handleErrorMessage(client: StreamClient, message: Dict): boolean {
    const code = this.safeText(message, 'errorCode');
    const text = this.safeText(message, 'error');
    if (code === HARMLESS_CODE || ((code ?? text) === undefined && message.success !== false)) return false;
    const keys = { exact: code, broad: this.safeText(message, 'message') ?? text };
    const isAccess = message.action === 'access';
    const error = this.matchedError(
      `${this.id} ${this.json(message)}`,
      keys,
      isAccess ? AuthenticationError : ExchangeError,
    );
    const subject = isAccess || message.event === 'login' ? 'authenticated' : topicIn(message);
    if (!this.failRequest(client, subject, error)) this.failRequest(client, undefined, error);
    return true;
  }

  /** Frames of pairs list their records, those of contracts have a single one as a rule. */
  protected entriesOfFrame({ data }: Dict): Dict[] {
    return this.recordsOf([data].flat());
  }

  protected marketOfEntry(raw: Dict, type?: 'spot' | 'swap', market?: Market): Market {
    return this.safeMarket(this.safeString(raw, 'symbol'), market, type === 'spot' ? '_' : undefined, type);
  }
}

/** Of a frame with records: "spot/ticker", "futures/depth50:BTCUSDT". */
export const pathOf = (message: Dict): string => message.table ?? message.group ?? '';

/** What stands between the service and the market. */
export const channelOf = (message: Dict): string => pathOf(message).replace(/^[^/]*\/|:.*$/g, '');

export const isOfSpot = (path: string) => path.startsWith('spot');

export const typeOf = (message: Dict) => (isOfSpot(pathOf(message)) ? 'spot' : 'swap');

const topicIn = (message: Dict): Str => message.topic || message.group || undefined;
