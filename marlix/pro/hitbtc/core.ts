import { lacks, supports } from '../../base/capabilities.ts';
import { AuthenticationError } from '../../base/errors.ts';
import type { Dict } from '../../base/records.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { hitbtc as hitbtcRest } from '../../exchanges/hitbtc/index.ts';

/** The stream addresses of an exchange that runs this interface. */
export const streamUrlsAt = (host: string) => ({
  ws: { public: `wss://${host}/api/3/ws/public`, private: `wss://${host}/api/3/ws/trading` },
});

/** First link: description, the login, and the answers to requests. */
export class HitbtcStreamCore extends hitbtcRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), this.describeData());
  }

  describeData(): Dict {
    return {
      has: {
        ...supports(`
          ws cancelAllOrdersWs cancelOrderWs createOrderWs fetchOpenOrdersWs watchBalance watchBidsAsks
          watchOHLCV watchOrderBook watchOrders watchTicker watchTickers watchTrades`),
        ...lacks('watchMyTrades', 'watchTradesForSymbols'),
      },
      urls: { api: streamUrlsAt('api.hitbtc.com'), test: streamUrlsAt('api.demo.hitbtc.com') },
      streaming: { keepAlive: 4000 },
      options: {
        tradesLimit: 1000,
        watchTicker: { method: 'ticker/{speed}' },
        watchTickers: { method: 'ticker/{speed}' },
        watchBidsAsks: { method: 'orderbook/top/{speed}' },
        watchOrderBook: { method: 'orderbook/full' },
      },
    };
  }

  /** The time in milliseconds, but never twice the same. */
  override streamRequestId(): number {
    return this.nextNonce();
  }

  authenticate() {
    this.checkRequiredCredentials();
    return this.loginOnce(this.urls.api.ws.private, () => {
      const timestamp = this.milliseconds();
      const signature = this.hmac(String(timestamp), this.secret!, this.sha256);
      return { method: 'login', params: { type: 'HS256', api_key: this.apiKey, timestamp, signature } };
    });
  }

  /** The login is the only request without an id, and is known by that. */
  handleReply(client: StreamClient, message: Dict) {
    if (this.valueIsDefined(message.id)) this.answerRequest(client, message.id, message);
    else if (typeof message.result === 'boolean') this.handleAuthenticate(client, message);
  }

  handleAuthenticate(client: StreamClient, message: Dict) {
    if (message.result) this.answerRequest(client, 'authenticated');
    else
      this.failRequest(client, 'authenticated', new AuthenticationError(`${this.id} ${this.json(message)}`));
  }

  /** Tells whether the frame is a refusal. One without an id fails the login, or else everybody who waits. */
  handleError(client: StreamClient, { id, error }: Dict): boolean {
    if (!error) return false;
    const text = this.safeString2(error, 'description', 'message') ?? this.json(error);
    const keys = { exact: this.safeString(error, 'code'), broad: this.safeString(error, 'message') };
    const refusal = this.matchedError(`${this.id} ${text}`, keys);
    this.failRequest(client, id, refusal);
    if (refusal instanceof AuthenticationError) this.forgetLogins(client);
    return true;
  }
}
