import { coincheck } from '../../../marlix/pro/coincheck.ts';
import { testStreams } from '../streamingHarness.ts';

const url = 'wss://ws-api.coincheck.com/';
const subscribes = (channel: string) => ({ sends: { type: 'subscribe', channel } });
const book = (id: string, ...prices: string[]) => ({
  gets: [id, { bids: prices.map((price) => [price, '1']), asks: [], last_update_at: '1700000000' }],
});
const trade = (id: string) => ['1700000000', id, 'btc_jpy', '100', '0.5', 'sell'];

testStreams(coincheck, {}, undefined, {
  'every frame replaces the book, and one of an unknown market is passed over': {
    call: async (exchange) => [
      (await exchange.watchOrderBook('BTC/JPY')).bids.length,
      await exchange.watchOrderBook('BTC/JPY'),
    ],
    streams: {
      [url]: [
        subscribes('btc_jpy-orderbook'),
        book('btc_jpy', '98', '99'),
        book('new_jpy', '1'),
        book('btc_jpy', '97'),
      ],
    },
    returns: [2, { symbol: 'BTC/JPY', bids: [[97, 1]], timestamp: 1700000000000 }],
  },
  'a list of lists is trades, and a call gets the new ones': {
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
