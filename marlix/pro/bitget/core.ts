import { lacks, supports } from '../../base/capabilities.ts';
import { errorTable } from '../../base/errorTable.ts';
import { ExchangeError } from '../../base/errors.ts';
import type { Dict, Market, Str } from '../../base/records.ts';
import type { Feed, MarketFeed, Topic } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import type { HeldTopic } from '../../base/ws/topicTable.ts';
import { bitget as bitgetRest } from '../../exchanges/bitget/index.ts';

/** A topic with the argument that subscribes it: the classic form has a `channel`, the unified one a `topic`. */
type ArgumentTopic = Topic & { arg: Dict };

const addressesAt = (host: string) => ({
  public: `wss://${host}/v2/ws/public`,
  private: `wss://${host}/v2/ws/private`,
  utaPublic: `wss://${host}/v3/ws/public`,
  utaPrivate: `wss://${host}/v3/ws/private`,
});

const timeframes = {
  '1m': '1m',
  '3m': '3m',
  '5m': '5m',
  '15m': '15m',
  '30m': '30m',
  '1h': '1H',
  '4h': '4H',
  '6h': '6H',
  '12h': '12H',
  '1d': '1D',
  '1w': '1W',
};

const errorCodes = errorTable({
  BadRequest: '30001 30003 30014 30016',
  AuthenticationError: '30002 30004 30005 30011 30012 30013 30015',
  RateLimitExceeded: '30006 30007',
});

/** Comes up to a minute before the exchange ends the connection for an upgrade. */
const UPGRADE_NOTICE = '30033';

/** The products of the demo coins are streamed by the live host. */
const demoCoinProducts = new Set(['SCOIN-FUTURES', 'SUSDT-FUTURES', 'SUSDC-FUTURES']);

/** A message may have 4,096 bytes, and each argument takes some 80 of them. */
const MOST_ARGUMENTS = 45;

/** First link: description, addresses, the login, the messages that subscribe, and the answers to them. */
export class BitgetStreamCore extends bitgetRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws unWatchOHLCV unWatchOrderBook unWatchTicker unWatchTrades watchBalance watchBidsAsks watchMyTrades
          watchOHLCV watchOrderBook watchOrderBookForSymbols watchOrders watchPositions watchTicker watchTickers
          watchTrades watchTradesForSymbols`),
        ...lacks(`
          cancelAllOrdersWs cancelOrderWs cancelOrdersWs createOrderWs editOrderWs fetchOpenOrdersWs fetchOrderWs
          watchOHLCVForSymbols`),
      },
      urls: { api: { ws: addressesAt('ws.bitget.com'), demo: addressesAt('wspap.bitget.com') } },
      // Ten messages a second are taken, with the pings.
      streaming: { window: { maxWeight: 9, windowSize: 1400 } },
      options: {
        tradesLimit: 1000,
        OHLCVLimit: 1000,
        watchTrades: { ignoreDuplicates: true },
        uta: false,
        timeframes,
      },
      exceptions: { ws: { exact: errorCodes, broad: {} } },
    });
  }

  protected handleUtaAndParams(methodName: string, params: Dict): [isUta: boolean, params: Dict] {
    return this.handleOptionAndParams(params, methodName, 'uta', false);
  }

  /** "SPOT" or the product type, unless the setting `instType` names another; in the unified form in lower case. */
  getInstType(
    methodName: string,
    market?: Market,
    uta = false,
    params: Dict = {},
  ): [instType: string, params: Dict] {
    const isProduct = market === undefined || market.swap || market.future;
    const [usual, rest] = isProduct ? this.handleProductTypeAndParams(market, params) : ['SPOT', params];
    const [instType, query] = this.handleOptionAndParams(rest, methodName, 'instType', usual);
    return [uta ? instType.toLowerCase() : instType, query];
  }

  /** Subscribes a channel for the market of each feed. `interval` is that of candles in the unified form. */
  watchPublic(
    methodName: string,
    uta: boolean,
    feeds: MarketFeed[],
    channel: string,
    params: Dict,
    interval?: Str,
  ) {
    const topics = feeds.map((feed) => {
      const { id } = feed.market;
      const [instType] = this.getInstType(methodName, feed.market, uta, params);
      return withArgument(
        feed,
        uta ? { instType, topic: channel, symbol: id, interval } : { instType, channel, instId: id },
      );
    });
    const [, query] = this.getInstType(methodName, feeds[0]!.market, uta, params);
    return this.subscribe(this.addressOf(uta ? 'utaPublic' : 'public', topics[0]!.arg), topics, query);
  }

  /** Ends the feeds as they were subscribed; with the parameter `uta` only those of that form. */
  unWatchChannel(methodName: string, feeds: MarketFeed[], params: Dict) {
    const named = this.safeBool2(params, 'uta', 'defaultUta');
    const [uta, rest] = this.handleUtaAndParams(methodName, params);
    const [, query] = this.getInstType(methodName, feeds[0]!.market, uta, rest);
    return this.unsubscribeTopics(feeds, ([topic]) => unsubscription(topic!.arg, query), {
      perMessage: 1,
      where: ({ arg }) => named === undefined || named === isUnified(arg),
    });
  }

  /** Only a new subscription brings a snapshot. */
  override onBookDropped(client: StreamClient, { arg }: HeldTopic) {
    this.sendInTurn(client, () => unsubscription(arg)).catch((error) => client.onError(error));
  }

  async watchPrivate(feeds: Feed[], arg: Dict, params: Dict) {
    const uta = isUnified(arg);
    const url = this.addressOf(uta ? 'utaPrivate' : 'private', arg);
    await this.authenticate({ url });
    const topics = feeds.map((feed) => withArgument(feed, arg));
    return this.subscribe(url, topics, uta ? { ...params, uta } : params);
  }

  private subscribe(url: string, topics: ArgumentTopic[], params: Dict) {
    const build = (added: ArgumentTopic[]) => ({
      op: 'subscribe',
      args: added.map(({ arg }) => arg),
      ...params,
    });
    return this.subscribeTopics(url, topics, build, { perMessage: MOST_ARGUMENTS });
  }

  private addressOf(socket: keyof ReturnType<typeof addressesAt>, { instType }: Dict): string {
    const isSandbox = this.options.sandboxMode === true || this.options.sandbox === true;
    return this.urls.api[isSandbox && !demoCoinProducts.has(instType) ? 'demo' : 'ws'][socket];
  }

  /** Logs in on the connection that the parameter `url` names. */
  authenticate(params: Dict = {}) {
    this.checkRequiredCredentials();
    return this.loginOnce(params.url, () => {
      const timestamp = String(Math.floor(this.nonce() / 1000));
      const sign = this.hmac(`${timestamp}GET/user/verify`, this.secret!, this.sha256, 'base64');
      return {
        op: 'login',
        args: [{ apiKey: this.apiKey, passphrase: this.password, timestamp, sign }],
        ...params,
      };
    });
  }

  handleAuthenticate(client: StreamClient, message: Dict) {
    this.answerRequest(client, 'authenticated');
  }

  handleSubscriptionStatus(client: StreamClient, message: Dict) {
    for (const name of this.topicNamesIn(message)) this.answerRequest(client, name);
  }

  handleUnSubscriptionStatus(client: StreamClient, message: Dict) {
    for (const name of this.topicNamesIn(message)) this.confirmUnsubscription(client, name);
  }

  /** Tells whether the frame is an error. One that repeats no argument of ours concerns everybody. */
  handleErrorMessage(client: StreamClient, message: Dict): boolean {
    if (message.event !== 'error') return false;
    const code = this.safeString(message, 'code');
    // Until then everything goes on.
    if (code === UPGRADE_NOTICE) return true;
    const keys = { exact: code, broad: this.safeString(message, 'msg', '') };
    const error = this.matchedError(
      `${this.id} ${this.json(message)}`,
      keys,
      ExchangeError,
      this.exceptions.ws,
    );
    const names = this.topicNamesIn(message);
    if (!this.failRequest(client, ({ name }) => names.includes(name), error)) {
      this.failRequest(client, undefined, error);
    }
    return true;
  }

  private topicNamesIn(message: Dict): string[] {
    return this.recordsOf(this.safeList(message, 'args') ?? [message.arg]).map(topicNameOf);
  }

  override ping() {
    return 'ping';
  }

  /** A pair and its perpetual have the same id: the instrument type tells which is meant. */
  protected marketOfFrame({ arg }: Dict, id: Str = arg?.instId ?? arg?.symbol, market?: Market): Market {
    const type = this.safeStringLower(arg, 'instType') === 'spot' ? 'spot' : 'contract';
    return this.safeMarket(id, market, undefined, type);
  }
}

export const channelOf = (arg: Dict | undefined): string => arg?.channel ?? arg?.topic ?? '';

const isUnified = (arg: Dict) => arg.topic !== undefined;

/** The same for an argument and for its echo, in which an interval may stand that means nothing. */
function topicNameOf(arg: Dict): string {
  const channel = arg.topic === 'kline' ? `kline${arg.interval}` : channelOf(arg);
  return `${String(arg.instType).toLowerCase()} ${channel} ${arg.instId ?? arg.symbol ?? 'default'}`;
}

const withArgument = (feed: Feed, arg: Dict): ArgumentTopic => ({ ...feed, arg, name: topicNameOf(arg) });

function unsubscription(arg: Dict, params: Dict = {}): Dict {
  if (!isUnified(arg)) return { op: 'unsubscribe', args: [arg], ...params };
  const { interval = '1m', ...query } = params;
  return { op: 'unsubscribe', args: [{ ...arg, interval: arg.interval ?? interval }], ...query, uta: true };
}
