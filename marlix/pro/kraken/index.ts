import type { Dict } from '../../base/records.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { KrakenStreamOrders } from './orders.ts';

/** By a frame's channel, or by the method that it answers. */
const handlers = {
  balances: 'handleBalance',
  book: 'handleOrderBook',
  executions: 'handleExecutions',
  heartbeat: 'handleHeartbeat',
  ohlc: 'handleOHLCV',
  ticker: 'handleTicker',
  trade: 'handleTrades',
  add_order: 'handleAnswer',
  amend_order: 'handleAnswer',
  batch_cancel: 'handleAnswer',
  cancel_all: 'handleAnswer',
  cancel_order: 'handleAnswer',
  subscribe: 'handleAnswer',
} as const;

/** Kraken has a public and a private connection; in place of a login, each private message carries a token. */
export class kraken extends KrakenStreamOrders {
  override handleMessage(client: StreamClient, message: Dict) {
    if (!this.handleErrorMessage(client, message)) return;
    const handler = handlers[(message.channel ?? message.event ?? message.method) as keyof typeof handlers];
    if (handler) this[handler](client, message);
  }
}
