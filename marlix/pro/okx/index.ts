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
    if (message.op && message.id) this.handleReply(client, message);
    else if (this.handleErrorMessage(client, message)) this.dispatch(client, message);
  }

  /** A batch of cancels may have succeeded in part; a single order that is refused has not. */
  private handleReply(client: StreamClient, message: Dict) {
    const isRefused = (this.textOf(this.firstOf(message), 'sCode') ?? '0') !== '0';
    const isOne = message.op !== 'batch-cancel-orders';
    try {
      if (!message.op.includes('cancel')) this.refuseSilence(message, `${this.id} ${this.json(message)}`);
      const reply = isOne && isRefused ? { ...message, code: '1' } : message;
      this.checkResponse(reply, `${this.id} ${this.json(message)}`);
      this.answerRequest(client, message.id, message);
    } catch (error) {
      this.failRequest(client, message.id, error);
    }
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
