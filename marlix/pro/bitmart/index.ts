import type { StreamClient } from '../../base/ws/streamClient.ts';
import { BitmartStreamAccount } from './account.ts';
import { pathOf } from './core.ts';

/** For frames with records: the first entry that their path contains. */
const channelHandlers = [
  ['fundingRate', 'handleFundingRate'],
  ['bookTicker', 'handleBidAsk'],
  ['depth', 'handleOrderBook'],
  ['ticker', 'handleTicker'],
  ['trade', 'handleTrade'],
  ['kline', 'handleOHLCV'],
  ['order', 'handleOrders'],
  ['position', 'handlePositions'],
  ['balance', 'handleBalance'],
  ['asset', 'handleBalance'],
] as const;

const eventHandlers = {
  login: 'handleAuthenticate',
  access: 'handleAuthenticate',
  subscribe: 'handleSubscriptionStatus',
  unsubscribe: 'handleUnSubscription',
} as const;

/** BitMart has one service for pairs, which compresses its frames, and one for contracts; each names things its own way. */
export class bitmart extends BitmartStreamAccount {
  override handleMessage(client: StreamClient, message: any) {
    if (this.handleErrorMessage(client, message)) return;
    const path = pathOf(message);
    const handler =
      message.data === undefined
        ? eventHandlers[(message.event ?? message.action) as keyof typeof eventHandlers]
        : channelHandlers.find(([name]) => path.includes(name))?.[1];
    if (handler) this[handler](client, message);
  }
}
