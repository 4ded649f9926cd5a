import type { Dict } from '../../base/records.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { BybitStreamOrders } from './orders.ts';

/** By a frame's topic or operation: the entry that is equal to it, else the first that it contains. */
const handlers = {
  kline: 'handleOHLCV',
  order: 'handleOrder',
  stopOrder: 'handleOrder',
  ticker: 'handleTicker',
  trade: 'handleTrades',
  publicTrade: 'handleTrades',
  wallet: 'handleBalance',
  outboundAccountInfo: 'handleBalance',
  execution: 'handleMyTrades',
  ticketInfo: 'handleMyTrades',
  'user.openapi.perp.trade': 'handleMyTrades',
  position: 'handlePositions',
  liquidation: 'handleLiquidation',
  allLiquidation: 'handleLiquidation',
  auth: 'handleAuthenticate',
  subscribe: 'handleAnswer',
  unsubscribe: 'handleAnswer',
  'order.create': 'handleAnswer',
  'order.amend': 'handleAnswer',
  'order.cancel': 'handleAnswer',
} as const;

const keys = Object.keys(handlers) as (keyof typeof handlers)[];

/** Bybit has a connection for each category of markets, one for the account and one for orders. */
export class bybit extends BybitStreamOrders {
  override handleMessage(client: StreamClient, message: Dict) {
    if (this.handleErrorMessage(client, message)) return;
    const subject: string = message.topic ?? message.op ?? '';
    // Most frames are of this kind, and it would pass for "order".
    if (subject.startsWith('orderbook')) return this.handleOrderBook(client, message);
    const key = keys.find((each) => each === subject) ?? keys.find((each) => subject.includes(each));
    if (key) this[handlers[key]](client, message);
    else if (message.type === 'AUTH_RESP') this.handleAuthenticate(client, message);
  }
}
