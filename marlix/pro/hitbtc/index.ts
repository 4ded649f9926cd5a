import type { Dict } from '../../base/records.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { HitbtcStreamOrders } from './orders.ts';

/** By the beginning of a frame's channel, or by its method. */
const handlers = {
  candles: 'handleOHLCV',
  ticker: 'handleTicker',
  trades: 'handleTrades',
  orderbook: 'handleOrderBook',
  'orderbook/top': 'handleBidAsk',
  spot_order: 'handleOrder',
  spot_orders: 'handleOrder',
  margin_order: 'handleOrder',
  margin_orders: 'handleOrder',
  futures_order: 'handleOrder',
  futures_orders: 'handleOrder',
  spot_balance: 'handleBalance',
  futures_balance: 'handleBalance',
} as const;

/** HitBTC has one connection for market data, and one with a login for the accounts and their orders. */
export class hitbtc extends HitbtcStreamOrders {
  override handleMessage(client: StreamClient, message: Dict) {
    if (this.handleError(client, message)) return;
    const channel = this.safeString2(message, 'ch', 'method');
    if (channel === undefined) return this.handleReply(client, message);
    const [kind, variant] = channel.split('/');
    const key = kind === 'orderbook' && variant === 'top' ? 'orderbook/top' : kind;
    const handler = handlers[key as keyof typeof handlers];
    if (handler) this[handler](client, message);
  }
}
