import type { Dict } from '../../base/records.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { PoloniexStreamOrders } from './orders.ts';

/** By channel; those of the candles stand in the option `timeframes`. */
const handlers = {
  book_lv2: 'handleOrderBook',
  ticker: 'handleTicker',
  trades: 'handleTrade',
  orders: 'handleOrder',
  balances: 'handleBalance',
} as const;

/** A reply has one of these channels, or none. */
const replyChannels = new Set([undefined, 'createOrder', 'cancelOrder', 'cancelAllOrders']);

/** Poloniex streams its spot markets over a public connection and a private one, which also takes orders. */
export class poloniex extends PoloniexStreamOrders {
  override handleMessage(client: StreamClient, message: Dict) {
    if (this.handleErrorMessage(client, message)) return;
    const { event, channel } = message;
    if (channel === 'auth') return this.handleAuthenticate(client, message);
    if (event === 'subscribe') return this.handleSubscription(client, message);
    if (replyChannels.has(channel)) return this.handleOrderRequest(client, message);
    if (!this.safeList(message, 'data')?.length) return;
    const handler = handlers[channel as keyof typeof handlers];
    if (handler) this[handler](client, message);
    else if (this.timeframeOf(channel)) this.handleOHLCV(client, message);
  }
}
