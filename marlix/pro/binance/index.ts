/*
 * Sends each arriving frame to the method that reads it. A frame is unwrapped, checked for an
 * error, and then its event name "e" is looked up among the market events before the account
 * events. Names in neither table fall through to expired listen keys, answers to subscriptions
 * and, last, best prices without a name. Whatever matches nothing is dropped silently.
 */
import type { Dict } from '../../base/records.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { endExpiredKey } from '../../protocols/streams/letteredEvents.ts';
import { BinanceStreamOrders } from './orders.ts';

const marketHandlers = new Map([
  ['depthUpdate', 'handleOrderBook'],
  ['trade', 'handleTrade'],
  ['aggTrade', 'handleTrade'],
  ['kline', 'handleOHLCV'],
  ['markPrice_kline', 'handleOHLCV'],
  ['indexPrice_kline', 'handleOHLCV'],
  ['1hTicker', 'handleTickersAndBidsAsks'],
  ['4hTicker', 'handleTickersAndBidsAsks'],
  ['1dTicker', 'handleTickersAndBidsAsks'],
  ['24hrTicker', 'handleTickersAndBidsAsks'],
  ['24hrMiniTicker', 'handleTickersAndBidsAsks'],
  ['markPriceUpdate', 'handleTickersAndBidsAsks'],
  ['bookTicker', 'handleTickersAndBidsAsks'],
  ['forceOrder', 'handleLiquidation'],
] as const);

/** These are also told whose event it is. */
const accountHandlers = new Map([
  ['outboundAccountPosition', 'handleBalance'],
  ['balanceUpdate', 'handleBalance'],
  ['externalLockUpdate', 'handleBalance'],
  ['ACCOUNT_UPDATE', 'handleAcountUpdate'],
  ['executionReport', 'handleOrderUpdate'],
  ['ORDER_TRADE_UPDATE', 'handleOrderUpdate'],
  ['ALGO_UPDATE', 'handleOrderUpdate'],
  ['CONDITIONAL_ORDER_TRADE_UPDATE', 'handleStrategyUpdate'],
  ['eventStreamTerminated', 'handleEventStreamTerminated'],
] as const);

/** Binance spreads its market streams over many connections; each type of market has a further one for requests. */
export class binance extends BinanceStreamOrders {
  override handleMessage(client: StreamClient, frame: any) {
    // On the connection for requests, events come wrapped.
    const message: Dict = this.isDictionary(frame.event) ? frame.event : frame;
    // Errors come first, because a failed answer can also carry an id and would pass below for a
    // confirmed subscription. A missing status counts as 200.
    if (message.error || String(message.status ?? 200) !== '200') return this.handleWsError(client, message);
    const event = Array.isArray(message) ? message[0]?.e : message.e;
    const ofMarket = marketHandlers.get(event);
    if (ofMarket) return this[ofMarket](client, message);
    const ofAccount = accountHandlers.get(event);
    if (ofAccount) {
      // The account is looked up with the whole frame, not with the event taken out of it. Without
      // an account the event is dropped.
      const account = this.getAccountTypeFromSubscriptions(client, frame);
      if (account !== undefined) this[ofAccount](client, message, account);
    } else if (event === 'listenKeyExpired') {
      endExpiredKey(this, client);
    } else if (message.id !== undefined) {
      this.handleSubscriptionStatus(client, message);
    } else if (event === undefined && message.a !== undefined && message.b !== undefined) {
      // The id is tested before this, so an answer that happens to have "a" and "b" is not read as
      // prices.
      this.handleTickersAndBidsAsks(client, message);
    }
  }
}
