/*
 * Extends the REST class with what the Poloniex streams have in common: the declared abilities and
 * addresses, the login, the subscribing message, and the sorting of confirmations and errors.
 * Requests and their answers meet through shared keys. subscribe puts `channel` and `marketId` on
 * its topics, by which handleSubscription finds them again, and authenticate waits under
 * "authenticated" until handleAuthenticate settles it. Frames pass through handleErrorMessage
 * first, which ends some of them and lets others go on to the call that asked.
 */
import { lacks, supports } from '../../base/capabilities.ts';
import { AuthenticationError, type BaseError } from '../../base/errors.ts';
import type { Dict } from '../../base/records.ts';
import type { Feed } from '../../base/ws/feeds.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { poloniex as poloniexRest } from '../../exchanges/poloniex/index.ts';

/**
 * Read in both directions: watchOHLCV turns a timeframe into a channel, and timeframeOf turns a
 * channel back. The channel names must therefore stay distinct.
 */
const candleChannels = {
  '1m': 'candles_minute_1',
  '5m': 'candles_minute_5',
  '10m': 'candles_minute_10',
  '15m': 'candles_minute_15',
  '30m': 'candles_minute_30',
  '1h': 'candles_hour_1',
  '2h': 'candles_hour_2',
  '4h': 'candles_hour_4',
  '6h': 'candles_hour_6',
  '12h': 'candles_hour_12',
  '1d': 'candles_day_1',
  '3d': 'candles_day_3',
  '1w': 'candles_week_1',
  '1M': 'candles_month_1',
};

export const BOOK_CHANNEL = 'book_lv2';

/** First link: description, the login, the message that subscribes, and refusals. */
export class PoloniexStreamCore extends poloniexRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws cancelAllOrdersWs cancelOrdersWs cancelOrderWs createOrderWs watchBalance watchMyTrades
          watchOHLCV watchOrderBook watchOrders watchTicker watchTickers watchTrades watchTradesForSymbols`),
        ...lacks('editOrderWs fetchBalanceWs fetchOpenOrdersWs fetchOrderWs fetchTradesWs watchStatus'),
      },
      urls: {
        api: {
          ws: { public: 'wss://ws.poloniex.com/ws/public', private: 'wss://ws.poloniex.com/ws/private' },
        },
      },
      orderRules: { idParameters: { cancelOrders: ['clientOrderIds'] } },
      options: {
        tradesLimit: 1000,
        ordersLimit: 1000,
        OHLCVLimit: 1000,
        watchOrderBook: { name: BOOK_CHANNEL },
        timeframes: candleChannels,
      },
      streaming: { keepAlive: 15_000 },
    });
  }

  /** The sandbox has no streams. */
  protected urlOf(access: 'public' | 'private'): string {
    return this.urls.api.ws?.[access];
  }

  /**
   * A feed without a market gets the id "all". For `trades` and the market id BTC_USDT the topic
   * is named "trades BTC_USDT" and the message carries the symbols ["BTC_USDT"].
   */
  subscribe(access: 'public' | 'private', channel: string, feeds: Feed[], params: Dict) {
    const topics = feeds.map((feed) => {
      const marketId = feed.market?.id ?? 'all';
      return { ...feed, channel, marketId, name: `${channel} ${marketId}` };
    });
    // Balances belong to no market, so their message has no symbols. `params` comes last and can
    // replace a field of the message.
    return this.subscribeTopics(this.urlOf(access), topics, (added) => ({
      event: 'subscribe',
      channel: [channel],
      symbols: channel === 'balances' ? undefined : added.map(({ marketId }) => marketId),
      ...params,
    }));
  }

  /** A subscription that is known to run outlasts an error that names no request. */
  handleSubscription(client: StreamClient, { channel, symbols }: Dict) {
    // Ids are compared in lower case, so a confirmation may spell them differently. If it has no
    // symbols, as for balances, all topics of the channel count as confirmed.
    const named: string[] | undefined = symbols?.map((id: string) => id.toLowerCase());
    this.answerRequest(
      client,
      (topic) => topic.channel === channel && (named?.includes(topic.marketId.toLowerCase()) ?? true),
    );
  }

  authenticate(params: Dict = {}) {
    this.checkRequiredCredentials();
    // The message is built inside the callback, so the timestamp is taken when the login is made.
    // The signed text and the message must carry the same `signTimestamp`, or the signature does
    // not match.
    return this.loginOnce(this.urlOf('private'), () => {
      const signTimestamp = String(this.milliseconds());
      const text = `GET\n/ws\nsignTimestamp=${signTimestamp}`;
      const login = {
        key: this.apiKey,
        signTimestamp,
        signature: this.hmac(text, this.secret!, this.sha256, 'base64'),
        signatureMethod: 'HmacSHA256',
        signatureVersion: '2',
      };
      return { event: 'subscribe', channel: ['auth'], params: login, ...params };
    });
  }

  handleAuthenticate(client: StreamClient, message: Dict) {
    // The key "authenticated" must be the one that handleErrorMessage deletes from
    // `client.logins`.
    if (this.safeBool(message.data, 'success')) this.answerRequest(client, 'authenticated', message);
    else
      this.failRequest(client, 'authenticated', new AuthenticationError(`${this.id} ${this.json(message)}`));
  }

  /** Tells whether the frame is done with. The entries of a reply are judged by the call that has asked for them. */
  handleErrorMessage(client: StreamClient, message: Dict): boolean {
    const isErrorEvent = message.event === 'error';
    // Looks at the first entry alone. In a reply with several orders, a later refusal is found by
    // ordersOf.
    if (!isErrorEvent && !this.isRefusedEntry(message.data?.[0])) return false;
    const id = this.safeText(message, 'id');
    const error = this.errorOf(message);
    // The next call logs in again, while other orders on this connection still get their own answers.
    if (id !== undefined && error instanceof AuthenticationError) client.logins.delete('authenticated');
    // A refused entry with an id goes on to handleOrderRequest, so a cancel of several orders can
    // still report the ones that succeeded. An error event with an id fails that request here;
    // without an id, the failure names no request.
    if (id !== undefined && !isErrorEvent) return false;
    this.failRequest(client, id, error);
    return true;
  }

  /**
   * The exchange answers a refused order with the order id "0". soleOrderOf and ordersOf rely on
   * the same mark.
   */
  protected isRefusedEntry(raw: unknown): boolean {
    return this.safeString(raw, 'orderId') === '0';
  }

  /**
   * The `code` of the first entry picks the class of the error; an unknown code leaves the choice
   * to refusalError. The text holds the whole message, so details of further entries are not lost.
   */
  protected errorOf(message: Dict): BaseError {
    const [first] = this.safeRecords(message, 'data');
    const text = `${this.id} ${this.json(message)}`;
    const KnownError = this.safeValue(this.exceptions.exact, this.safeString(first, 'code', ''));
    return KnownError ? new KnownError(text) : this.refusalError(text);
  }

  /** Orders are told apart by it, so no two are the same. */
  override streamRequestId() {
    // The id comes back in the reply, where handleOrderRequest uses it to find the waiting call.
    return String(this.nextNonce());
  }

  override ping() {
    return { event: 'ping' };
  }

  /** The records of a frame that name their market. */
  protected marketRecordsOf(message: Dict): Dict[] {
    return this.safeRecords(message, 'data').filter(({ symbol }) => symbol);
  }
}
