import type { Dict } from '../../base/records.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { CexStreamOrders } from './orders.ts';

/** By a frame's event. Others, such as "connected" and "ohlcv24", tell nothing that is kept. */
const handlers = {
  ping: 'handlePing',
  auth: 'handleAuthenticationMessage',
  tick: 'handleTicker',
  ticker: 'handleTicker',
  history: 'handleTrade',
  'history-update': 'handleTrade',
  'init-ohlcv-data': 'handleOHLCV',
  ohlcv: 'handleOHLCV',
  ohlcv1m: 'handleOHLCV1m',
  'order-book-subscribe': 'handleOrderBookSnapshot',
  md_update: 'handleOrderBookUpdate',
  'get-balance': 'handleBalance',
  order: 'handleOrderUpdate',
  tx: 'handleTransaction',
  'open-orders': 'handleOpenOrders',
  'place-order': 'resolveData',
  'cancel-replace-order': 'resolveData',
  'cancel-order': 'resolveData',
  'mass-cancel-place-orders': 'resolveData',
  'get-order': 'resolveData',
} as const;

/** CEX.IO has one connection for streams and requests; an answer repeats the `oid` of its request. */
export class cex extends CexStreamOrders {
  override handleMessage(client: StreamClient, message: Dict) {
    const handler =
      message.ok === 'error' ? 'handleErrorMessage' : handlers[message.e as keyof typeof handlers];
    if (handler) this[handler](client, message);
  }
}
