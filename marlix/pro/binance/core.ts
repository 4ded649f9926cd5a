import { BadRequest, BaseError, ExchangeError, NotSupported } from '../../base/errors.ts';
import type { Dict, Market, Str } from '../../base/records.ts';
import { Deferred } from '../../base/ws/deferred.ts';
import type { Ending, Topic } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import type { HeldTopic, RequestId } from '../../base/ws/topicTable.ts';
import { binance as binanceRest } from '../../exchanges/binance/index.ts';
import { streamDescription } from './description.ts';

/** What the streams call the two sides of the futures. */
const typesOfSides = { linear: 'future', inverse: 'delivery' } as const;

/** And what the REST interface calls their types. */
export const lines = { spot: 'spot', future: 'linear', delivery: 'inverse' } as const;

/** The futures send these channels, which are the busiest, from an address of their own. */
const publicChannels = new Set(['depth', 'rpiDepth', 'bookTicker', 'trade']);

const MOST_SYMBOLS = 200;

export interface MarketTopic extends Topic {
  /** "spot", "future" or "delivery". */
  type: string;
}

/** The streams of one call, which go to one of the connections together. */
interface Bundle {
  channel: string;
  /** Calls with the same hash get the same connection. */
  hash: string;
  /** How much they count toward its limit. */
  weight?: number;
}

/** First link: addresses, the spreading of streams over connections, signed requests, and refusals. */
export class BinanceStreamCore extends binanceRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), this.describeData());
  }

  describeData(): Dict {
    return streamDescription;
  }

  requestId(url: string): number {
    return this.nextRequestId(url);
  }

  override streamRequestId(url: string): RequestId {
    return this.requestId(url);
  }

  /** The number of a subscription's connection: they are handed out in turn, and for good. */
  stream(type: string, subscriptionHash: string, numberOfStreams = 1): string {
    const { options } = this;
    const known = this.safeString(options.streamBySubscriptionsHash, subscriptionHash);
    if (known !== undefined) return known;
    options.streamIndex = this.safeInteger(options, 'streamIndex', -1) + 1;
    const shard = String(options.streamIndex % this.safeInteger(options.streamLimits, type, 1));
    options.streamBySubscriptionsHash[subscriptionHash] = shard;
    const count = this.safeInteger(options.numSubscriptionsByStream, shard, 0) + numberOfStreams;
    if (count > this.safeInteger(options.subscriptionLimitByStream, type, 200)) {
      throw new BadRequest(
        `${this.id} reached the limit of subscriptions by stream. Increase the number of streams, or increase the stream limit or subscription limit by stream if the exchange allows.`,
      );
    }
    options.numSubscriptionsByStream[shard] = count;
    return shard;
  }

  getWsUrl(type: string, category: string): string {
    const url = this.streamAddress(type);
    // Behind a proxy's own address it stays as it was set.
    const isPlain = type === 'future' && url.split('://').length === 2;
    return isPlain ? url.replace(/\/ws$/, `/${category}/ws`) : url;
  }

  getFutureWsCategory(channel: string): string {
    return publicChannels.has(channel) ? 'public' : 'market';
  }

  getPrivateWsUrl(type: string, listenKey: string): string {
    return `${this.getWsUrl(type, 'private')}${type === 'future' ? '?listenKey=' : '/'}${listenKey}`;
  }

  /** Where requests go, and where spot and margin accounts tell their events. */
  protected getApiWsUrl(type: string): string {
    return this.streamAddress(type, this.urls.api.ws?.['ws-api'] ?? {});
  }

  protected streamAddress(type: string, addresses: Dict = this.urls.api.ws): string {
    const url = this.safeString(addresses, type);
    if (url !== undefined) return url;
    throw new NotSupported(`${this.id} has no address for ${type} streams in its urls`);
  }

  isSpotUrl({ url }: StreamClient): boolean {
    return url.includes('/stream') || url.includes('demo-stream');
  }

  /** A spot market and a contract may have the same id: the connection tells which is meant. */
  protected marketOn(client: StreamClient, id: Str): Market {
    return this.safeMarket(id, undefined, undefined, this.isSpotUrl(client) ? 'spot' : 'contract');
  }

  /** "future" for linear contracts, "delivery" for inverse ones; any other type stays. */
  getMarketType(methodName: string, market: Market | undefined, params: Dict = {}, usual?: string): string {
    const [type] = this.handleMarketTypeAndParams(methodName, market, params, usual);
    // Options are linear too, but the futures know nothing of them.
    if (market?.option) return 'option';
    const [side] = this.handleSide(methodName, market, type, params);
    return side ? typesOfSides[side] : type;
  }

  /** Under another type, the same id would be that of another market. */
  protected checkTypeOfMarket(methodName: string, market: Market, type: string): void {
    if (type === this.getMarketType(methodName, market)) return;
    throw new BadRequest(`${this.id} ${methodName} cannot take ${market.symbol} for a ${type} market`);
  }

  /** Which market streams tell of this market; without one, the parameters and options choose. */
  protected streamTypeOf(methodName: string, market: Market | undefined, params: Dict = {}, usual?: string) {
    const type = this.getMarketType(methodName, market, market ? {} : params, usual);
    if (type === 'spot' || type === 'future' || type === 'delivery') return type;
    throw new NotSupported(`${this.id} ${methodName}() does not support options markets`);
  }

  /** Without those that only choose an address or an option. */
  protected withoutRouting(params: Dict): Dict {
    return this.omit(params, 'type', 'defaultType', 'subType', 'defaultSubType', 'callerMethodName');
  }

  /** The symbols of a list whose markets must be of one kind, and fit on one connection. */
  protected symbolsOfBundle(methodName: string, symbols: string[]): string[] {
    const unified = this.marketSymbols(symbols, undefined, false, true, true);
    if (unified.length <= MOST_SYMBOLS) return unified;
    throw new BadRequest(
      `${this.id} ${methodName}() accepts ${MOST_SYMBOLS} symbols at most. To watch more symbols call ${methodName}() multiple times`,
    );
  }

  protected lowercaseIdOf(market: Market): string {
    return market.lowercaseId ?? market.id.toLowerCase();
  }

  /** The next result of any of the topics. One that runs already is joined where it is: twice, it would come twice. */
  protected watchStreams(
    topics: MarketTopic[],
    { channel, hash, weight = 1 }: Bundle,
    params: Dict,
  ): Deferred {
    const category = this.getFutureWsCategory(channel);
    const missing = new Map<string, Topic[]>();
    const results = topics.map((topic) => {
      const { type } = topic;
      const home = this.streamAddress(type);
      const running = this.clientOfFeed(topic.hash, home);
      if (running) return running.future(topic.hash);
      const url = `${this.getWsUrl(type, category)}/${this.stream(type, hash, weight)}`;
      missing.set(url, [...(missing.get(url) ?? []), { ...topic, home } as Topic]);
      return this.client(url).future(topic.hash);
    });
    for (const [url, added] of missing) {
      void this.subscribeTopics(url, added, (named, id) =>
        this.streamMessage('SUBSCRIBE', named, id, params),
      );
    }
    return results.length === 1 ? results[0]! : Deferred.race(results);
  }

  protected unWatchStreams(feeds: Ending[], params: Dict, where?: (topic: HeldTopic) => boolean) {
    return this.unsubscribeTopics(
      feeds,
      (named, id) => this.streamMessage('UNSUBSCRIBE', named, id, params),
      {
        where,
      },
    );
  }

  /** Of a call that names no channel: the feed of the usual one if that runs, else that of whichever does. */
  protected usualOrAny(feed: Ending, any: NonNullable<Ending['stream']>): Ending {
    return this.clientOfFeed(feed.hash) ? feed : { ...feed, stream: any };
  }

  private clientOfFeed(hash: string, home?: string): StreamClient | undefined {
    return Object.values(this.clients).find(({ topics }) => {
      const held: HeldTopic | undefined = topics.feeds.get(hash);
      return held !== undefined && held.home === (home ?? held.home);
    });
  }

  private streamMessage(method: string, topics: Topic[], id: RequestId, params: Dict): Dict {
    return { method, params: topics.map(({ name }) => name), ...this.withoutRouting(params), id };
  }

  /** Adds time, key and signature. What is signed are the members in the order of their names, not encoded. */
  signParams(params: Dict = {}): Dict {
    this.checkRequiredCredentials();
    const recvWindow = this.safeInteger(params, 'recvWindow') ?? this.safeInteger(this.options, 'recvWindow');
    const given = Object.fromEntries(this.entriesOf({ ...params, recvWindow }));
    const fields = this.keysort({ timestamp: this.nonce(), apiKey: this.apiKey, ...given });
    return { ...fields, signature: this.signQuery(this.rawencode(fields)) };
  }

  /** A refusal goes to those whom its id concerns; a failure of the server ends the connection too. */
  handleWsError(client: StreamClient, message: Dict) {
    if (this.hasNewOrder(message.error)) {
      return this.answerRequest(client, message.id, { ...message, result: message.error.data });
    }
    const error = this.errorOfFrame(client, message);
    this.failRequest(client, message.id, error);
    if (this.safeString(message.error, 'code')?.startsWith('5')) client.onError(error);
  }

  /** A request is refused by the same codes as over REST. */
  override getExceptionsByUrl(url: string, kind: 'exact' | 'broad'): Dict {
    const addresses = this.entriesOf(this.urls.api.ws?.['ws-api']);
    const [type = ''] = addresses.find(([, address]) => address === url) ?? [];
    const line = this.safeString(lines, type);
    return line ? this.safeDict(this.exceptions[line], kind, {}) : super.getExceptionsByUrl(url, kind);
  }

  private errorOfFrame(client: StreamClient, message: Dict): BaseError {
    const refusal = this.safeDict(message, 'error', {});
    const code = this.safeInteger(refusal, 'code', 0);
    try {
      this.handleErrors(
        code,
        this.safeString(refusal, 'msg', ''),
        client.url,
        '',
        {},
        this.json(refusal),
        refusal,
      );
    } catch (error) {
      if (error instanceof BaseError) return error;
      throw error;
    }
    return new ExchangeError(`${this.id} ${this.json(message)}`);
  }
}
