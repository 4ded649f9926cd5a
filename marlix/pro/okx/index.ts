import type { Dict } from '../../base/records.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { OkxStreamOrders } from './orders.ts';

const eventHandlers = {
  login: 'handleAuthenticate',
  subscribe: 'handleSubscriptionStatus',
  unsubscribe: 'handleUnsubscription',
  'channel-conn-count-error': 'handleConnectionCount',
} as const;

const channelHandlers = {
  'bbo-tbt': 'handleOrderBook',
  books: 'handleOrderBook',
  books5: 'handleOrderBook',
  'books50-l2-tbt': 'handleOrderBook',
  'books-l2-tbt': 'handleOrderBook',
  tickers: 'handleTicker',
  'mark-price': 'handleTicker',
  'index-tickers': 'handleTicker',
  'sprd-tickers': 'handleTicker',
  'block-tickers': 'handleTicker',
  trades: 'handleTrades',
  'trades-all': 'handleTrades',
  'funding-rate': 'handleFundingRate',
  'liquidation-orders': 'handleLiquidation',
  balance_and_position: 'handleBalanceAndPosition',
  account: 'handleBalance',
  positions: 'handlePositions',
  orders: 'handleOrders',
  'orders-algo': 'handleOrders',
} as const;

/** OKX has a public, a private and a "business" connection, and each logs in on its own. */
export class okx extends OkxStreamOrders {
  override handleMessage(client: StreamClient, message: any) {
    // Announces that the connection will be closed; its code is not that of a refusal.
    if (message.event === 'notice') return;
    // The call that has asked judges the reply, for a batch may have succeeded in part.
    if (message.op && message.id) this.answerRequest(client, message.id, message);
    else if (this.handleErrorMessage(client, message)) this.dispatch(client, message);
  }

  private dispatch(client: StreamClient, message: Dict) {
    const channel = this.safeString(message.arg, 'channel', '');
    const handler = message.event
      ? eventHandlers[message.event as keyof typeof eventHandlers]
      : channel.startsWith('candle')
        ? 'handleOHLCV'
        : channelHandlers[channel as keyof typeof channelHandlers];
    if (handler) this[handler](client, message);
  }
}
