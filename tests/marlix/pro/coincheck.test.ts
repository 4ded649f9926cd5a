/*
 * Tests the coincheck streaming client on its public order books and trades. Frames here are bare
 * lists without a channel name, so the client has to tell a book from trades by their shape. The
 * book scenario also needs a REST answer, whose place among the frames is part of the script.
 */
import { coincheck } from '../../../marlix/pro/coincheck.ts';
import { testStreams } from '../streamingHarness.ts';

const url = 'wss://ws-api.coincheck.com/';
const subscribes = (channel: string) => ({ sends: { type: 'subscribe', channel } });
const changes = (id: string, ...bids: string[][]) => ({
  gets: [id, { bids, asks: [], last_update_at: '1700000000' }],
});
/**
 * The fields go by position: time in seconds, id, pair, price, size and side. At 100 for 0.5 the
 * cost is 50.
 */
const trade = (id: string) => ['1700000000', id, 'btc_jpy', '100', '0.5', 'sell'];

testStreams(coincheck, {}, undefined, {
  'a book begins with that of the REST interface, and the frames change it': {
    // The first change arrives before the REST book and must be held back and applied to it: it
    // removes bid 99, which leaves '98,2'. The price is written 99.0 in the frame and 99 in the
    // book, so they have to match as numbers. The frame for new_jpy is ignored, and the next adds
    // bid 97.
    call: async (exchange) => [
      (await exchange.watchOrderBook('BTC/JPY')).bids.join(' '),
      await exchange.watchOrderBook('BTC/JPY'),
    ],
    dialogue: {
      'GET /api/order_books?pair=btc_jpy': {
        bids: [
          ['99', '1'],
          ['98', '2'],
        ],
        asks: [['101', '3']],
      },
    },
    streams: {
      [url]: [
        subscribes('btc_jpy-orderbook'),
        changes('btc_jpy', ['99.0', '0']),
        { answers: 'GET /api/order_books?pair=btc_jpy' },
        changes('new_jpy', ['1', '1']),
        changes('btc_jpy', ['97', '5']),
      ],
    },
    returns: [
      '98,2',
      {
        symbol: 'BTC/JPY',
        bids: [
          [98, 2],
          [97, 5],
        ],
        asks: [[101, 3]],
        timestamp: 1700000000000,
      },
    ],
  },
  'a list of lists is trades, and a call gets the new ones': {
    // Trades 1 and 2 come in one frame. The second call returns trade 3 alone, although its limit
    // of 5 has room for the earlier ones.
    call: async (exchange) => [
      await exchange.watchTrades('BTC/JPY'),
      await exchange.watchTrades('BTC/JPY', undefined, 5),
    ],
    streams: {
      [url]: [subscribes('btc_jpy-trades'), { gets: [trade('1'), trade('2')] }, { gets: [trade('3')] }],
    },
    returns: [[{ id: '1', timestamp: 1700000000000, side: 'sell', cost: 50 }, { id: '2' }], [{ id: '3' }]],
  },
});
