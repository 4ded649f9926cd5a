import { emulates, supports } from '../../base/capabilities.ts';
import { NotSupported } from '../../base/errors.ts';
import type { Dict, Str } from '../../base/records.ts';
import type { Ending, Feed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { okx as okxRest } from '../../exchanges/okx/index.ts';

/** The live and the demo address of a region, whose hosts begin alike. */
export const streamUrls = (host: string) => ({
  api: { ws: `wss://${host}.okx.com/ws/v5` },
  test: { ws: `wss://${host}pap.okx.com/ws/v5` },
});

/** The name of a topic, made of the entry that subscribes it; frames repeat that entry as their `arg`. */
export const nameOf = ({ channel, instId = '', instType = '' }: Dict) => `${channel} ${instId} ${instType}`;

const ECHO = 'Illegal request: ';

/** First link: description, addresses, the login, the messages that subscribe, and the answers to them. */
export class OkxStreamCore extends okxRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws cancelAllOrdersWs cancelOrdersWs cancelOrderWs createOrderWs editOrderWs unWatchOHLCV
          unWatchOHLCVForSymbols unWatchOrderBook unWatchOrderBookForSymbols unWatchTicker unWatchTickers
          unWatchTrades unWatchTradesForSymbols watchBalance watchBidsAsks watchFundingRate
          watchFundingRates watchLiquidationsForSymbols watchMarkPrice watchMarkPrices
          watchMyLiquidationsForSymbols watchMyTrades watchOHLCV watchOHLCVForSymbols watchOrderBook
          watchOrderBookForSymbols watchOrders watchPositions watchTicker watchTickers watchTrades
          watchTradesForSymbols`),
        ...emulates('watchLiquidations', 'watchMyLiquidations'),
      },
      urls: streamUrls('ws'),
      streaming: { keepAlive: 18_000 },
      options: {
        watchOrderBook: { depth: 'books' },
        watchTicker: { channel: 'tickers' },
        watchTickers: { channel: 'tickers' },
        watchOrders: { type: 'ANY' },
        watchMyTrades: { type: 'ANY' },
        createOrderWs: { op: 'batch-orders' },
        editOrderWs: { op: 'amend-order' },
        ws: {},
      },
    });
  }

  /** Candles and algo orders are on the "business" address, whatever access is asked for. */
  getUrl(channel: string, access = 'public'): string {
    const isBusiness = access === 'business' || channel.includes('candle') || channel === 'orders-algo';
    const path = isBusiness ? 'business' : access === 'public' ? 'public' : 'private';
    return `${this.urls.api.ws}/${path}${this.options.sandboxMode ? '?brokerId=9999' : ''}`;
  }

  /** The time and a count. */
  override streamRequestId(): string {
    return `${this.milliseconds()}${this.nextRequestId() % 10_000}`;
  }

  /** Subscribes one entry for each feed; the `params` stand beside the entries. */
  subscribe<Own extends Feed>(access: string, feeds: Own[], entryOf: (feed: Own) => Dict, params: Dict = {}) {
    const topics = feeds.map((feed) => {
      const entry = entryOf(feed);
      return { ...feed, entry, name: nameOf(entry) };
    });
    return this.subscribeTopics(this.getUrl(topics[0]!.entry.channel, access), topics, (added) =>
      this.deepExtend({ op: 'subscribe', args: added.map(({ entry }) => entry) }, params),
    );
  }

  /** Subscribes a channel market by market; the `selectors` go into each entry. */
  subscribeMultiple(access: string, channel: string, feeds: Feed[], selectors: Dict = {}) {
    return this.subscribe(access, feeds, ({ market }) => ({ channel, instId: market?.id, ...selectors }));
  }

  protected unsubscribe(feeds: Ending[]) {
    return this.unsubscribeTopics(feeds, (topics) => ({
      op: 'unsubscribe',
      args: topics.map(({ entry: { channel, instId } }) => ({ channel, instId })),
    }));
  }

  handleSubscriptionStatus(client: StreamClient, { arg }: Dict) {
    if (arg) this.answerRequest(client, nameOf(arg));
  }

  handleUnsubscription(client: StreamClient, { arg }: Dict) {
    this.confirmUnsubscription(
      client,
      ({ entry }) => entry.channel === arg?.channel && entry.instId === arg.instId,
    );
  }

  /** More connections have subscribed the channel than an account may have: this one no longer gets its frames. */
  handleConnectionCount(client: StreamClient, message: Dict) {
    this.failRequest(client, ({ entry }) => entry.channel === message.channel, message);
  }

  /** The frames of another channel would never reach the caller. */
  protected checkChannel(methodName: string, channel: string, offered: readonly string[]): void {
    if (offered.includes(channel)) return;
    throw new NotSupported(`${this.id} ${methodName}() supports only the channels ${offered.join(', ')}`);
  }

  /** Logs in on the address that the parameter `access` names. */
  authenticate({ access = 'private' }: Dict = {}) {
    this.checkRequiredCredentials();
    return this.loginOnce(this.getUrl('users', access), () => {
      const timestamp = String(this.seconds());
      const sign = this.hmac(`${timestamp}GET/users/self/verify`, this.secret!, this.sha256, 'base64');
      return { op: 'login', args: [{ apiKey: this.apiKey, passphrase: this.password, timestamp, sign }] };
    });
  }

  handleAuthenticate(client: StreamClient) {
    this.answerRequest(client, 'authenticated');
  }

  /** Tells whether the frame is free of errors. Refusals of subscriptions name nobody, and so fail everybody. */
  handleErrorMessage(client: StreamClient, message: Dict): boolean {
    const code = String(message.code || 0);
    if (code === '0') return true;
    const entries = message.msg === undefined ? this.safeRecords(message, 'data') : [];
    const error = this.matchedError(`${this.id} ${this.json(message)}`, {
      exact: [code === '1' ? undefined : code, ...entries.map(({ sCode }) => sCode)],
    });
    this.failRequest(client, message.event === 'login' ? 'authenticated' : this.refusedIdOf(message), error);
    return false;
  }

  /** A request that the exchange cannot read comes back in the text of the error. */
  private refusedIdOf(message: Dict): Str {
    const text = this.safeString(message, 'msg', '');
    const request = text.startsWith(ECHO) ? this.parseJson(text.slice(ECHO.length)) : undefined;
    return this.textOf(message, 'id') ?? this.textOf(request, 'id');
  }

  override ping() {
    return 'ping';
  }

  protected marketOfFrame({ arg }: Dict) {
    return this.safeMarket(arg.instId, undefined, '-');
  }
}
