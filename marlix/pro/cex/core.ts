import { lacks, supports } from '../../base/capabilities.ts';
import { AuthenticationError, ExchangeError } from '../../base/errors.ts';
import type { Dict, Market, Str } from '../../base/records.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { cex as cexRest } from '../../exchanges/cex/index.ts';
import { replyToPing } from '../../protocols/streams/pingReply.ts';

/** First link: description, the login, requests and their answers. */
export class CexStreamCore extends cexRest {
  override describe(): Dict {
    return this.deepExtend(super.describe(), {
      has: {
        ...supports(`
          ws cancelOrdersWs cancelOrderWs createOrderWs editOrderWs fetchBalanceWs fetchOpenOrdersWs
          fetchOrderWs fetchTickerWs watchBalance watchMyTrades watchOHLCV watchOrderBook watchOrders
          watchTicker watchTickers watchTrades`),
        ...lacks('watchTradesForSymbols'),
      },
      urls: { api: { ws: 'wss://ws.cex.io/ws' } },
      options: { orderbook: {}, watchTrades: { symbol: undefined } },
    });
  }

  override streamRequestId(): string {
    return String(this.nextRequestId());
  }

  authenticate(params: Dict = {}) {
    this.checkRequiredCredentials();
    return this.loginOnce(this.urls.api.ws, () => {
      const timestamp = String(this.seconds());
      const signature = this.hmac(timestamp + this.apiKey, this.secret!, this.sha256).toUpperCase();
      return { e: 'auth', auth: { key: this.apiKey, signature, timestamp }, ...params };
    });
  }

  /** After a quiet while the exchange asks whether a client that has logged in is still there. */
  handlePing(client: StreamClient) {
    replyToPing(this, client, { e: 'pong' });
  }

  handleAuthenticationMessage(client: StreamClient) {
    this.answerRequest(client, 'authenticated');
  }

  /** Sends the message with a new id, and gives what the handler of its answer makes of that. */
  protected askFor<Answer = any>(message: Dict) {
    return this.ask<Answer>(this.urls.api.ws, (oid) => ({ ...message, oid }));
  }

  resolveData(client: StreamClient, { oid, data }: Dict) {
    this.answerRequest(client, oid, data ?? {});
  }

  /** An error that names no message of ours concerns everybody; a late one for a request concerns nobody. */
  handleErrorMessage(client: StreamClient, { e = '', oid, data }: Dict) {
    const text = this.safeString(data, 'error');
    const isLogin = e === 'auth';
    const error = this.matchedError(
      `${this.id} ${e} ${text}`,
      { exact: text, broad: text },
      isLogin ? AuthenticationError : ExchangeError,
    );
    const subject = isLogin ? 'authenticated' : oid;
    if (!this.failRequest(client, subject, error) && !/^\d+$/.test(subject)) throw error;
  }

  /** Frames name a pair as "BTC:USD". */
  pairToSymbol(pair: Str = ''): string {
    const [baseId, quoteId] = pair.split(':');
    return this.symbolOf(baseId, quoteId)!;
  }

  protected symbolOf(baseId: Str, quoteId: Str): Str {
    if (!baseId || !quoteId) return undefined;
    return `${this.safeCurrencyCode(baseId)}/${this.safeCurrencyCode(quoteId)}`;
  }
}

/** A market as requests name it. */
export const pairOf = ({ baseId, quoteId }: Market) => [baseId, quoteId];
