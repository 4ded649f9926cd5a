/*
 * Sorts incoming frames by kind and hands each to the method that reads it. Plain text, binary and
 * JSON frames are told apart first, then the channel name picks a handler from one of two tables.
 * The tables hold method names, looked up on the instance, so the handlers themselves come from
 * the classes that this one extends. A channel that stands in neither table is passed over without
 * an error.
 */
import { AuthenticationError } from '../../base/errors.ts';
import type { Dict } from '../../base/records.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { MexcStreamAccount } from './account.ts';

const binaryHandlers = {
  'public.kline.v3.api.pb': 'handleOHLCV',
  'public.aggre.deals.v3.api.pb': 'handleTrades',
  'public.aggre.bookTicker.v3.api.pb': 'handleTicker',
  'public.aggre.depth.v3.api.pb': 'handleOrderBook',
  'private.account.v3.api.pb': 'handleBalance',
  'private.deals.v3.api.pb': 'handleMyTrade',
  'private.orders.v3.api.pb': 'handleOrder',
} as const;

/** The older channels of pairs, and those of contracts. */
const textHandlers = {
  'public.deals.v3.api': 'handleTrades',
  'public.kline.v3.api': 'handleOHLCV',
  'public.bookTicker.v3.api': 'handleTicker',
  'public.miniTicker.v3.api': 'handleTicker',
  'public.miniTickers.v3.api': 'handleTickers',
  'public.increase.depth.v3.api': 'handleOrderBook',
  'private.orders.v3.api': 'handleOrder',
  'private.account.v3.api': 'handleBalance',
  'private.deals.v3.api': 'handleMyTrade',
  'push.deal': 'handleTrades',
  'push.kline': 'handleOHLCV',
  'push.ticker': 'handleTicker',
  'push.tickers': 'handleTickers',
  'push.depth': 'handleOrderBook',
  'push.funding.rate': 'handleFundingRate',
  'push.personal.order': 'handleOrder',
  'push.personal.asset': 'handleBalance',
  'push.personal.order.deal': 'handleMyTrade',
  'rs.login': 'handleAuthenticate',
  'rs.error': 'handleErrorMessage',
} as const;

/** MEXC streams its pairs as protobuf messages and its contracts as JSON, each from an address of its own. */
export class mexc extends MexcStreamAccount {
  override handleMessage(client: StreamClient, message: any) {
    if (message === 'Invalid listen key') {
      return client.onError(new AuthenticationError(`${this.id} invalid listen key`));
    }
    // Decoded here, a malformed frame costs no book: one that has missed an update sees that by its versions.
    if (this.isBinaryMessage(message))
      return this.handleProtobufMessage(client, this.decodeProtoMsg(message));
    // Other plain texts end here, which also keeps the "in" test below from throwing on a string.
    if (!this.isDictionary(message)) return;
    if ('msg' in message) return this.handleSubscriptionStatus(client, message);
    const channel = this.safeString(message, 'c')?.split('@')[1] ?? message.channel;
    const handler = textHandlers[channel as keyof typeof textHandlers];
    if (handler) this[handler](client, message);
  }

  handleProtobufMessage(client: StreamClient, message: Dict) {
    // A decoded message without a channel finds no handler and is dropped.
    const handler = binaryHandlers[message.channel?.split('@')[1] as keyof typeof binaryHandlers];
    if (handler) this[handler](client, message);
  }
}
