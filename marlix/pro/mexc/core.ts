import { lacks, supports } from '../../base/capabilities.ts';
import type { Dict, Market } from '../../base/records.ts';
import type { Feed, MarketFeed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { mexc as mexcRest } from '../../exchanges/mexc/index.ts';
import { options as restOptions } from '../../exchanges/mexc/options.ts';
import { PushDataV3ApiWrapper } from '../../protobuf/mexc/index.ts';

/** First link: description, the messages that subscribe, and the answers to them. */
export class MexcStreamCore extends mexcRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws unWatchBidsAsks unWatchFundingRate unWatchOHLCV unWatchOrderBook unWatchTicker unWatchTickers
          unWatchTrades watchBalance watchBidsAsks watchFundingRate watchMyTrades watchOHLCV watchOrderBook
          watchOrders watchTicker watchTickers watchTrades`),
        ...lacks(`
          cancelAllOrdersWs cancelOrdersWs cancelOrderWs createOrderWs editOrderWs fetchBalanceWs
          fetchOpenOrdersWs fetchOrderWs fetchTradesWs watchFundingRates watchTradesForSymbols`),
      },
      urls: { api: { ws: { spot: 'wss://wbs-api.mexc.com/ws', swap: 'wss://contract.mexc.com/edge' } } },
      streaming: { keepAlive: 8000 },
      secretOptions: ['listenKey'],
      options: {
        listenKeyRefreshRate: 1_200_000,
        decompressBinary: false,
        // Both streams name their candles as the contract interface does.
        timeframes: restOptions.timeframes.swap,
        watchOrderBook: { snapshotDelay: 25, snapshotMaxRetries: 3 },
      },
    });
  }

  override loadExchangeSpecificFiles() {
    this.pushMessageDecoder = (bytes) => PushDataV3ApiWrapper.decodeToJSON(bytes);
  }

  watchSpotPublic(feeds: MarketFeed[], channelOf: (marketId: string) => string, params: Dict) {
    const topics = feeds.map((feed) => ({ ...feed, name: channelOf(feed.market.id) }));
    return this.subscribeSpot(this.urls.api.ws.spot, topics, params);
  }

  protected subscribeSpot(url: string, topics: (Feed & { name: string })[], params: Dict) {
    return this.subscribeTopics(url, topics, (added) => spotMessage('SUBSCRIPTION', added, params));
  }

  /** `terms` is what the message holds beside its method. */
  watchSwapPublic(feeds: Feed[], method: string, terms: Dict, params: Dict) {
    const name = `${method} ${this.json(terms)}`;
    const topics = feeds.map((feed) => ({ ...feed, name, ending: { method: `un${method}`, ...terms } }));
    return this.subscribeTopics(this.urls.api.ws.swap, topics, () => ({ method, ...terms, ...params }));
  }

  /** No answer is awaited: the exchange's do not tell an unsubscription from a subscription. */
  protected async unWatchFeeds(feeds: Feed[], params: Dict): Promise<void> {
    await this.unsubscribeTopics(
      feeds,
      (topics) => {
        const { ending } = topics[0]!;
        return ending ? { ...ending, ...params } : spotMessage('UNSUBSCRIPTION', topics, params);
      },
      { isConfirmed: false },
    );
  }

  /** The spot interface answers with a text: the channels that it has taken, or a sentence with those that it has not. */
  handleSubscriptionStatus(client: StreamClient, message: Dict) {
    const text = this.safeString(message, 'msg', '');
    const channels: string[] = text.match(/spot@[^\s,\]]*[^\s,\].]/g) ?? [];
    const isNamed = ({ name }: Dict) => channels.includes(name);
    if (!text.startsWith('Not Subscribed')) this.answerRequest(client, isNamed);
    else this.failRequest(client, channels.length > 0 ? isNamed : undefined, message);
  }

  /** An error of the contract interface does not tell what it answers, so it fails everybody who waits. */
  handleErrorMessage(_client: StreamClient, message: Dict) {
    throw this.refusalError(`${this.id} ${this.json(message)}`);
  }

  /** Each interface knows its own letters alone. */
  override ping({ url }: StreamClient) {
    return { method: url === this.urls.api.ws.swap ? 'ping' : 'PING' };
  }

  /** The market that a frame names, else that of its record. */
  protected marketOfFrame(message: Dict, raw?: Dict): Market {
    return this.safeMarket(this.safeString2(message, 's', 'symbol') ?? this.safeString(raw, 'symbol'));
  }
}

function spotMessage(method: string, topics: { name: string }[], params: Dict) {
  return { method, params: topics.map(({ name }) => name), ...params };
}
