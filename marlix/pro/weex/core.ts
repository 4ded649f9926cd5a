import { supports } from '../../base/capabilities.ts';
import type { Dict, Market } from '../../base/records.ts';
import type { Ending, Topic } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import type { HeldTopic, RequestId } from '../../base/ws/topicTable.ts';
import { weex as weexRest } from '../../exchanges/weex/index.ts';

export type Kind = 'spot' | 'swap';

/** First link: description, addresses, the messages that subscribe, and the answers to them. */
export class WeexStreamCore extends weexRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: supports(`
        ws unWatchBidsAsks unWatchMyTrades unWatchOHLCV unWatchOHLCVForSymbols unWatchOrderBook
        unWatchOrderBookForSymbols unWatchOrders unWatchPositions unWatchTicker unWatchTickers unWatchTrades
        unWatchTradesForSymbols watchBalance watchBidsAsks watchMyTrades watchOHLCV watchOHLCVForSymbols
        watchOrderBook watchOrderBookForSymbols watchOrders watchPositions watchTicker watchTickers
        watchTrades watchTradesForSymbols`),
      urls: {
        api: { ws: { spot: 'wss://ws-spot.weex.com/v3/ws', contract: 'wss://ws-contract.weex.com/v3/ws' } },
      },
      options: {
        ws: { options: { headers: { 'User-Agent': 'marlix' } } },
        watchOHLCV: { priceType: 'LAST_PRICE' },
        watchOHLCVForSymbols: { priceType: 'LAST_PRICE' },
        watchOrderBook: { depth: '200' },
        watchOrderBookForSymbols: { depth: '200' },
        watchBalance: { fetchBalanceSnapshot: true, awaitBalanceSnapshot: true },
        watchPositions: { fetchPositionsSnapshot: true, awaitPositionsSnapshot: true },
      },
    });
  }

  /** Every type but "spot" is served by the contract streams. */
  protected urlOf(type: string, access: 'public' | 'private'): string {
    return `${this.urls.api.ws[type === 'spot' ? 'spot' : 'contract']}/${access}`;
  }

  protected kindOn({ url }: StreamClient): Kind {
    return url === this.urlOf('swap', 'public') || url === this.urlOf('swap', 'private') ? 'swap' : 'spot';
  }

  /** A spot market and a swap may have the same id: the connection tells which is meant. */
  getMarketFromClientAndMessage(client: StreamClient, message: Dict): Market {
    return this.marketIn(this.kindOn(client), { symbol: message.s });
  }

  protected watchTopics(url: string, topics: Topic[], params: Dict) {
    return this.subscribeTopics(url, topics, (added, id) =>
      this.topicMessage('SUBSCRIBE', added, id, params),
    );
  }

  protected unWatchTopics(feeds: Ending[], params: Dict, where?: (topic: HeldTopic) => boolean) {
    const build = (topics: Topic[], id: RequestId) => this.topicMessage('UNSUBSCRIBE', topics, id, params);
    return this.unsubscribeTopics(feeds, build, { where });
  }

  /** The price type of candles, of which a connection can have only one, ends their topic. */
  private topicMessage(method: string, topics: Topic[], id: RequestId, params: Dict = {}) {
    const names = topics.map(({ name, only }) => (only === undefined ? name : `${name}_${only}`));
    return this.deepExtend({ id, method, params: names }, this.omit(params, 'callerMethodName'));
  }

  /** Only a new subscription brings a snapshot, and that needs the end of the old one. */
  override onBookDropped(client: StreamClient, topic: HeldTopic) {
    client.send(this.topicMessage('UNSUBSCRIBE', [topic], this.streamRequestId()));
  }

  override streamRequestId() {
    return String(this.nextRequestId());
  }

  handleSubscriptionStatus(client: StreamClient, message: Dict) {
    this.answerRequest(client, message.id);
  }

  /** Tells whether the frame is an error. That goes to the request that it names; without one, to everybody. */
  handleErrorMessage(client: StreamClient, message: Dict): boolean {
    if (message.result !== false) return false;
    const reason = this.safeString(message, 'msg', '');
    const error = this.matchedError(`${this.id} ${this.json(message)}`, { exact: reason, broad: reason });
    if (!this.failRequest(client, message.id, error)) this.failRequest(client, undefined, error);
    return true;
  }

  handlePing(client: StreamClient) {
    client.send({ id: this.streamRequestId(), method: 'PONG' });
  }
}
