import { lacks, supports } from '../../base/capabilities.ts';
import { AuthenticationError, BadResponse } from '../../base/errors.ts';
import type { Dict, Market, Str } from '../../base/records.ts';
import type { Ending, Feed, MarketFeed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import type { HeldTopic, RequestId } from '../../base/ws/topicTable.ts';
import { isSpotType } from '../../exchanges/kucoin/core.ts';
import { kucoin as kucoinRest } from '../../exchanges/kucoin/index.ts';

/** By the `connectId` of a classic connection, the request that tells its address. */
const bulletRequests = {
  public: 'publicPostBulletPublic',
  private: 'privatePostBulletPrivate',
  publicFutures: 'futuresPublicPostBulletPublic',
  privateFutures: 'futuresPrivatePostBulletPrivate',
} as const;

/** So many topics may stand in one message. */
const MOST_TOPICS = 100;

type ConnectId = keyof typeof bulletRequests;

/** A feed on a classic channel; `item` is what follows the colon in its topic. */
type ClassicFeed = Feed & { item?: string };

/** First link: description, connections and their tokens, the messages that subscribe, and the answers to them. */
export class KucoinStreamCore extends kucoinRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws unWatchOHLCV unWatchOrderBook unWatchOrderBookForSymbols unWatchTicker unWatchTrades
          unWatchTradesForSymbols watchBalance watchBidsAsks watchMyTrades watchOHLCV watchOrderBook
          watchOrderBookForSymbols watchOrders watchPosition watchPositions watchTicker watchTickers
          watchTrades watchTradesForSymbols`),
        ...lacks(`
          cancelAllOrdersWs cancelOrdersWs cancelOrderWs createOrderWs editOrderWs fetchOpenOrdersWs
          fetchOrderWs`),
      },
      urls: {
        api: {
          ws: {
            spot: 'wss://x-push-spot.kucoin.com',
            futures: 'wss://x-push-futures.kucoin.com',
            private: 'wss://wsapi-push.kucoin.com',
          },
        },
      },
      // A hundred messages in ten seconds are taken, with the pings.
      streaming: { window: { maxWeight: 90, windowSize: 10_000 } },
      options: {
        utaTokenRefreshInterval: 86_400_000,
        tradesLimit: 1000,
        watchTicker: { spotMethod: '/market/snapshot' },
        watchOrderBook: {
          snapshotDelay: 5,
          snapshotMaxRetries: 3,
          utaDepth: 'increment@10ms',
          spotMethod: '/market/level2',
          contractMethod: '/contractMarket/level2',
        },
        watchMyTrades: { spotMethod: '/spotMarket/tradeOrders' },
        watchBalance: { fetchBalanceSnapshot: true, awaitBalanceSnapshot: true },
        watchPosition: { fetchPositionSnapshot: true, awaitPositionSnapshot: true },
        watchPositions: { fetchPositionsSnapshot: true, awaitPositionsSnapshot: true },
      },
    });
  }

  override streamRequestId(): string {
    return String(this.nextRequestId());
  }

  /** The address of a classic connection. Its token lasts for a day, so each new connection gets another. */
  async negotiate(isPrivate: boolean, isContract = false, params: Dict = {}): Promise<string> {
    const connectId = `${isPrivate ? 'private' : 'public'}${isContract ? 'Futures' : ''}` as const;
    const token = await this.streamKey(connectId, {
      obtain: () => this.negotiateHelper(connectId, params),
      endsWithConnection: true,
      isPublic: !isPrivate,
    });
    const { endpoint, pingInterval } = this.options.urls[connectId];
    const url = `${endpoint}?${this.urlencode({ token, privateChannel: isPrivate, connectId })}`;
    const client = this.client(url);
    if (!client.startedConnecting) client.keepAlive = pingInterval;
    return url;
  }

  /** Gives a new token, and notes the server that takes it. */
  async negotiateHelper(connectId: ConnectId, params: Dict = {}) {
    const { data } = await this[bulletRequests[connectId]](params);
    const [server] = this.safeRecords(data, 'instanceServers');
    const endpoint = this.safeText(server, 'endpoint');
    if (endpoint === undefined) throw new BadResponse(`${this.id} named no server for its streams`);
    const pingInterval = this.safeInteger(server, 'pingInterval', 0);
    this.options.urls = { ...this.options.urls, [connectId]: { endpoint, pingInterval } };
    return this.safeString(data, 'token');
  }

  /** The next connection may go to another server; the `connectId` tells what it is for. */
  protected override streamLineOf(url: string): string {
    return super.streamLineOf(url).replace(/^\w+:\/\/[^/?#]*/, '');
  }

  /** Whether a call belongs on the classic connection of contracts. The other would never tell of its market. */
  protected isForContracts(type: string, market: Market | undefined): boolean {
    const isContract = !isSpotType(type);
    if (market && isContract !== market.contract) this.marketSymbols([market.symbol], type);
    return isContract;
  }

  /** The token of the unified private stream. */
  async authenticateUta(): Promise<string> {
    this.checkRequiredCredentials();
    const obtain = async () => {
      const { data } = await this.privatePostBulletPrivate({ version: 'v2' });
      const validForMs = this.safeInteger(this.options, 'utaTokenRefreshInterval', 86_400_000);
      return { key: this.safeString(data, 'token'), validForMs };
    };
    return this.streamKey('utaToken', { obtain });
  }

  async getUtaUrl(): Promise<string> {
    return `${this.urls.api.ws.private}?token=${await this.authenticateUta()}`;
  }

  /** Subscribes on a classic channel, with one message for as many feeds as it may name. */
  subscribe(url: string, channel: string, feeds: ClassicFeed[], params: Dict) {
    const topics = feeds.map((feed) => ({ ...feed, channel, name: topicName(channel, [feed]) }));
    const build = (added: typeof topics, id: RequestId) => classicMessage('subscribe', added, id, params);
    return this.subscribeTopics(url, topics, build, { perMessage: MOST_TOPICS });
  }

  /** The same market by market; all go to the connection of the first. */
  async subscribeMultiple(channel: string, feeds: (MarketFeed & ClassicFeed)[], params: Dict) {
    const url = await this.negotiate(false, feeds[0]!.market.contract);
    const ofMarkets = feeds.map((feed) => ({ item: feed.market.id, ...feed }));
    return this.subscribe(url, channel, ofMarkets, params);
  }

  /** `terms` is what the channel wants beside the market, such as an interval; frames are known by it. */
  subscribePublicUta(feed: MarketFeed, channel: string, params: Dict, terms: Dict = {}) {
    return this.subscribeTopics(
      this.publicUtaUrl(feed.market),
      [publicUtaTopic(feed, channel, terms)],
      ([topic], id) => ({ id, action: 'subscribe', ...topic!.fields, ...params, ...terms }),
    );
  }

  subscribePublicMultipleUta(feeds: MarketFeed[], channel: string, params: Dict) {
    const { market } = feeds[0]!;
    const topics = feeds.map((feed) => publicUtaTopic(feed, channel));
    const build = (added: typeof topics, id: RequestId) => {
      const symbols = added.map((topic) => topic.market.id);
      return { id, action: 'subscribe', channel, tradeType: tradeTypeOf(market), symbols, ...params };
    };
    return this.subscribeTopics(this.publicUtaUrl(market), topics, build, { perMessage: MOST_TOPICS });
  }

  /** `fields` names the channel and, where it has one, its market. */
  subscribePrivateUta(url: string, feeds: Feed[], fields: { channel: string } & Dict, params: Dict) {
    const name = utaTopicName(fields.channel, fields.symbol);
    const topics = feeds.map((feed) => ({ ...feed, name }));
    return this.subscribeTopics(url, topics, (_added, id) => ({
      id,
      action: 'subscribe',
      ...fields,
      ...params,
    }));
  }

  private publicUtaUrl({ contract }: Market): string {
    return this.urls.api.ws[contract ? 'futures' : 'spot'];
  }

  /**
   * Ends the feeds in the protocol that the call, or the options of its operation, name; else in whichever they run,
   * for the option `uta` may have changed since they began.
   */
  unSubscribe(methodName: string, feeds: Ending[], params: Dict, where?: (topic: HeldTopic) => boolean) {
    const isUta = this.safeBool(params, 'uta') ?? this.safeBool(this.options[methodName], 'uta');
    const rest = this.omit(params, 'uta');
    const build = (topics: HeldTopic[], id: RequestId) => {
      const { fields } = topics[0]!;
      return fields
        ? { id, action: 'unsubscribe', ...fields, ...rest }
        : classicMessage('unsubscribe', topics, id, rest);
    };
    return this.unsubscribeTopics(feeds, build, {
      where: (topic) => (isUta === undefined || isUta === 'fields' in topic) && (where?.(topic) ?? true),
      groupBy: ({ channel, name }) => channel ?? name,
      perMessage: MOST_TOPICS,
    });
  }

  handleSystemStatus(client: StreamClient, message: Dict) {
    client.keepAlive = this.safeInteger(message, 'pingInterval', client.keepAlive);
  }

  handleSubscriptionStatus(client: StreamClient, message: Dict) {
    this.answerRequest(client, this.safeString(message, 'id'));
  }

  /** An error that answers no request of ours concerns the whole connection. */
  handleErrorMessage(client: StreamClient, message: Dict) {
    const text = this.safeString2(message, 'data', 'reason', '');
    const exact = [this.safeString2(message, 'msg', 'data'), this.safeString(message, 'code')];
    const error = this.matchedError(`${this.id} ${text}`, { exact, broad: text });
    const isExpired = text === 'token is expired';
    const id = this.safeString(message, 'id');
    if (!isExpired && id !== undefined && this.failRequest(client, id, error)) return;
    if (isExpired || error instanceof AuthenticationError) {
      this.dropStreamKey(client);
      client.onError(error);
    } else {
      this.failRequest(client, undefined, error);
    }
  }

  override ping() {
    return { id: this.streamRequestId(), type: 'ping' };
  }
}

const tradeTypeOf = ({ contract }: Market) => (contract ? 'FUTURES' : 'SPOT');

export const utaTopicName = (...parts: Str[]) => parts.filter((part) => part !== undefined).join(':');

function publicUtaTopic(feed: MarketFeed, channel: string, terms: Dict = {}) {
  const { market } = feed;
  const fields = { channel, tradeType: tradeTypeOf(market), symbol: market.id, ...terms };
  return { ...feed, name: utaTopicName(channel, market.id, ...Object.values(terms)), fields };
}

function topicName(channel: string, feeds: Dict[]): string {
  return feeds[0]!.item === undefined ? channel : `${channel}:${feeds.map(({ item }) => item).join(',')}`;
}

function classicMessage(type: string, topics: Dict[], id: RequestId, params: Dict) {
  return { id, type, topic: topicName(topics[0]!.channel, topics), response: true, ...params };
}

/** The channel of a classic frame, and what follows the colon in its topic. */
export const partsOfTopic = ({ topic }: Dict) =>
  (typeof topic === 'string' ? topic : '').split(':') as [channel: string, item?: string];
