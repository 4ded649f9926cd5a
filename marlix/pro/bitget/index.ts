/*
 * Brings each frame to the inherited method that reads it. Errors are taken out first; then
 * answers to requests are known by their `event`, and data by the channel in `arg`, with classic
 * and unified names in one table.
 */
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { BitgetStreamAccount } from './account.ts';
import { channelOf } from './core.ts';

const eventHandlers = {
  login: 'handleAuthenticate',
  subscribe: 'handleSubscriptionStatus',
  unsubscribe: 'handleUnSubscriptionStatus',
} as const;

const channelHandlers = {
  ticker: 'handleTicker',
  trade: 'handleTrades',
  publicTrade: 'handleTrades',
  kline: 'handleOHLCV',
  fill: 'handleMyTrades',
  order: 'handleOrder',
  orders: 'handleOrder',
  ordersAlgo: 'handleOrder',
  'orders-algo': 'handleOrder',
  'orders-crossed': 'handleOrder',
  'orders-isolated': 'handleOrder',
  account: 'handleBalance',
  'account-crossed': 'handleBalance',
  'account-isolated': 'handleBalance',
  position: 'handlePositions',
  positions: 'handlePositions',
} as const;

/** Bitget has a public and a private connection for the classic account, and with `uta` two for the unified one. */
export class bitget extends BitgetStreamAccount {
  override handleMessage(client: StreamClient, message: any) {
    if (this.handleErrorMessage(client, message)) return;
    const channel = channelOf(message.arg);
    // The event goes first because an answer repeats the argument: `{event: 'subscribe', arg:
    // {channel: 'ticker'}}` would otherwise be read as a ticker.
    const handler =
      eventHandlers[message.event as keyof typeof eventHandlers] ??
      channelHandlers[channel as keyof typeof channelHandlers];
    // Classic candle channels have the timeframe in their name, as in `candle1H`, so a part of the
    // name decides.
    if (handler) this[handler](client, message);
    else if (channel.includes('books')) this.handleOrderBook(client, message);
    else if (channel.includes('candle')) this.handleOHLCV(client, message);
  }
}
