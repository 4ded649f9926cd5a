/*
 * Exercises the blockchaincom client on its single WebSocket address, where public channels,
 * account channels and even the login are all subscriptions. A channel sends a snapshot or
 * updates, and several cases check how an update is merged into what came before. Refusals arrive
 * as an event on the channel concerned, so they must stay within that channel.
 */
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { blockchaincom } from '../../../marlix/pro/blockchaincom.ts';
import { failureOf, testStreams } from '../streamingHarness.ts';

const url = 'wss://ws.blockchain.info/mercury-gateway/v1/ws';
const symbol = 'BTC-USD';

/**
 * Channels of the whole account pass {} to leave the symbol out.
 */
const subscribes = (channel: string, terms: Dict = { symbol }) => ({
  sends: { action: 'subscribe', channel, ...terms },
});
const push = (channel: string, event: string, members: Dict = {}) => ({
  gets: { channel, event, ...members },
});
/**
 * num is the third member of a level, the number of orders at that price, and shows up third in
 * bidsOf.
 */
const book = (channel: string, event: string, ...levels: number[][]) =>
  push(channel, event, { symbol, bids: levels.map(([px, qty, num]) => ({ px, qty, num })) });
const bidsOf = async (call: Promise<Dict>) => (await call).bids.map((level: number[]) => level.join(' '));
const login = subscribes('auth', { token: 'api-token' });

testStreams(blockchaincom, { secret: 'api-token' }, [{ id: symbol, symbol: 'BTC/USD' }], {
  'each level of detail has its own book, the one of prices, the other of single orders': {
    // The update before the snapshot is dropped, so price 1 never appears. In l3 two orders share
    // price 50 and stay apart by id. The last l2 frame removes 100 because its qty is 0, and 98
    // because its num is 0 although its qty is 1. It also shows that l3 left the l2 book as it
    // was.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook('BTC/USD')),
      await bidsOf(exchange.watchOrderBook('BTC/USD', undefined, { type: 'l3' })),
      await bidsOf(exchange.watchOrderBook('BTC/USD')),
    ],
    streams: {
      [url]: [
        { opens: { origin: 'https://exchange.blockchain.com' } },
        subscribes('l2'),
        book('l2', 'updated', [1, 1, 1]),
        book('l2', 'snapshot', [100, 1, 1], [99, 2, 3], [98, 1, 1]),
        subscribes('l3'),
        push('l3', 'snapshot', {
          symbol,
          bids: ['11', '12'].map((id) => ({ id, px: 50, qty: 1 })),
        }),
        book('l2', 'updated', [100, 0, 1], [98, 1, 0]),
      ],
    },
    returns: [['100 1 1', '99 2 3', '98 1 1'], ['50 1 11', '50 1 12'], ['99 2 3']],
  },

  'a refusal or an unknown channel leaves the other streams alone, and a symbol has one timeframe': {
    // The timeframe 5m is sent as a granularity of 300 seconds. The heartbeat was never subscribed
    // and is the one frame counted in oddFrames; it must not disturb the candles. Asking for 1h
    // while 5m runs is refused without a frame.
    call: async (exchange) => [
      ...(await Promise.all([
        failureOf(exchange.watchTicker('BTC/USD')),
        exchange.watchOHLCV('BTC/USD', '5m'),
      ])),
      await failureOf(exchange.watchOHLCV('BTC/USD', '1h')),
    ],
    streams: {
      [url]: [
        subscribes('ticker'),
        subscribes('prices', { symbol, granularity: 300 }),
        push('ticker', 'rejected'),
        push('heartbeat', 'updated'),
        push('prices', 'updated', { symbol, price: [1_735_787_040, 1, 4, 1, 2, 9] }),
      ],
    },
    oddFrames: 1,
    returns: [
      'ExchangeError: blockchaincom {"channel":"ticker","event":"rejected"}',
      [[1_735_787_040_000, 1, 4, 1, 2, 9]],
      expect.stringMatching(/^NotSupported/),
    ],
  },

  'a ticker keeps what an update leaves out, and a call gives the new trades alone': {
    // The update holds mark_price alone: 101 becomes last, the earlier trade price 100 appears as
    // previousClose, and open and volume are kept.
    call: async (exchange) => {
      await exchange.watchTicker('BTC/USD');
      const ticker = await exchange.watchTicker('BTC/USD');
      // This result is dropped on purpose: the next call must return trade 2 without repeating
      // trade 1.
      await exchange.watchTrades('BTC/USD');
      return [ticker, await exchange.watchTrades('BTC/USD')];
    },
    streams: {
      [url]: [
        subscribes('ticker'),
        push('ticker', 'snapshot', { symbol, last_trade_price: 100, price_24h: 90, volume_24h: 7 }),
        push('ticker', 'updated', { symbol, mark_price: 101 }),
        subscribes('trades'),
        push('trades', 'updated', { symbol, trade_id: '1', price: 100, qty: 2, side: 'sell' }),
        push('trades', 'updated', { symbol, trade_id: '2' }),
      ],
    },
    returns: [{ last: 101, previousClose: 100, open: 90, baseVolume: 7 }, [{ id: '2' }]],
  },

  'a refused login is tried again; then balances and orders come': {
    // The clone fixes the first state of o1, which later frames go on to change. The update gives
    // remaining 2 - 0.5 = 1.5 and cost 0.5 * 100 = 50, and keeps the amount it does not mention. A
    // tradeId of 0 adds no trade. For the rejected order the id -1 becomes undefined, and filled
    // is 0 despite a cumQty of 3.
    call: async (exchange) => [
      await failureOf(exchange.watchBalance()),
      await exchange.watchBalance(),
      structuredClone(await exchange.watchOrders()),
      await exchange.watchOrders('BTC/USD'),
      await exchange.watchOrders(),
    ],
    streams: {
      [url]: [
        login,
        push('auth', 'rejected'),
        login,
        push('auth', 'subscribed'),
        subscribes('balances', {}),
        push('balances', 'snapshot', { balances: [{ currency: 'BTC', balance: 3, available: 2 }] }),
        subscribes('trading', {}),
        push('trading', 'snapshot', {
          orders: [{ orderID: 'o1', symbol, ordStatus: 'open', orderQty: 2, tradeId: '0', execInst: 'ALO' }],
        }),
        push('trading', 'updated', {
          orderID: 'o1',
          symbol,
          ordStatus: 'partial',
          cumQty: 0.5,
          avgPx: 100,
          tradeId: 't1',
          fee: 0.1,
        }),
        push('trading', 'updated', {
          orderID: '-1',
          clOrdID: 'c2',
          symbol,
          ordStatus: 'rejected',
          orderQty: 3,
          cumQty: 3,
          leavesQty: 0,
        }),
      ],
    },
    returns: [
      expect.stringMatching(/^AuthenticationError: blockchaincom received an authentication error/),
      { BTC: { free: 2, used: 1, total: 3 } },
      [{ id: 'o1', status: 'open', postOnly: true, trades: [] }],
      [{ amount: 2, remaining: 1.5, cost: 50, trades: [{ id: 't1' }], fee: { cost: 0.1, currency: 'USD' } }],
      expect.arrayContaining([
        expect.objectContaining({ id: undefined, clientOrderId: 'c2', amount: 3, filled: 0 }),
      ]),
    ],
  },
});
