/*
 * Sends each Weex frame to its handler: errors first, then answers to requests, then data by event
 * name. The handlers themselves are inherited.
 */
import type { Dict } from '../../base/records.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { WeexStreamAccount } from './account.ts';

/**
 * Snapshots and updates share a handler.
 */
const handlers = {
  ping: 'handlePing',
  ticker: 'handleTicker',
  trade: 'handleTrade',
  tradeSnapshot: 'handleTrade',
  kline: 'handleOHLCV',
  klineSnapshot: 'handleOHLCV',
  depth: 'handleOrderBook',
  depthSnapshot: 'handleOrderBook',
  bookTicker: 'handleBidAsk',
  fill: 'handleMyTrades',
  orders: 'handleOrders',
  account: 'handleBalance',
  positions: 'handlePositions',
} as const;

/** Weex has a public and a private connection for its spot markets, and two more for its swaps. */
export class weex extends WeexStreamAccount {
  override handleMessage(client: StreamClient, message: Dict) {
    if (this.handleErrorMessage(client, message)) return;
    // An answer carries the id of its request. It is settled here and does not reach the table.
    if (this.valueIsDefined(message.id)) return this.handleSubscriptionStatus(client, message);
    // The event name is looked for under three keys; an unknown one is skipped.
    const handler = handlers[(message.e ?? message.event ?? message.type) as keyof typeof handlers];
    if (handler) this[handler](client, message);
  }
}
