import type { Dict } from '../../base/records.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';
import { GateStreamOrders } from './orders.ts';

/** By what follows the point in the name of the channel. */
const handlers = {
  obu: 'handleNewSpotOrderBook',
  order_book_update: 'handleOrderBook',
  tickers: 'handleTicker',
  contract_tickers: 'handleTicker',
  book_ticker: 'handleBidAsk',
  trades: 'handleTrades',
  candlesticks: 'handleOHLCV',
  contract_candlesticks: 'handleOHLCV',
  orders: 'handleOrder',
  usertrades: 'handleMyTrades',
  balances: 'handleBalance',
  positions: 'handlePositions',
  liquidates: 'handleLiquidation',
} as const;

/** Gate has an address for spot, one for options, and one for each other kind of contract and currency of settlement. */
export class gate extends GateStreamOrders {
  override handleMessage(client: StreamClient, message: Dict) {
    if (this.handleErrorMessage(client, message)) return;
    const { event, request_id } = message;
    if (event === 'subscribe' || event === 'unsubscribe') {
      this.answerRequest(client, message.id);
    } else if (request_id !== undefined) {
      // An order is first acknowledged, and then answered.
      if (request_id === 'authenticated' || message.ack !== true)
        this.answerRequest(client, request_id, message);
    } else {
      const word = this.safeString(message, 'channel', '').split('.')[1];
      const handler = handlers[word as keyof typeof handlers];
      if (handler) this[handler](client, message);
    }
  }
}
