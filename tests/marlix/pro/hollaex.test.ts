/*
 * Plays scripted socket conversations against the hollaex streaming class and compares what the
 * awaited calls return. Each case lists, under the URL of a connection, the frames to be sent and
 * received in order. A private URL carries its own signature, so using it as a key also checks the
 * signing, and moving the clock between calls shows which connection is in use.
 */
import { createHmac } from 'node:crypto';
import { expect, vi } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { hollaex } from '../../../marlix/pro/hollaex.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const stream = 'wss://api.hollaex.com/stream';
const symbol = 'BTC/USDT';
const markets = [
  { id: 'btc-usdt', symbol },
  { id: 'eth-usdt', symbol: 'ETH/USDT' },
];

/**
 * The expiry is ten seconds after `time`, in whole seconds: 1735787045999 gives 1735787055. The
 * signed text and the query must carry the same number.
 */
function signedAt(time: number): string {
  const expires = Math.floor(time / 1000) + 10;
  const signature = createHmac('sha256', 'secret').update(`CONNECT/stream${expires}`).digest('hex');
  return `${stream}?api-key=key&api-signature=${signature}&api-expires=${expires}`;
}

const subscribes = (topic: string) => ({ sends: { op: 'subscribe', args: [topic] } });
const push = (topic: string, data: unknown) => ({ gets: { topic, symbol: 'btc-usdt', data, time: 7 } });
const fill = (id: string): Dict => ({ symbol: id, side: 'buy', price: 100, size: 1, order_id: 'o1' });

testStreams(hollaex, { apiKey: 'key', secret: 'secret' }, markets, {
  'each frame is the whole book, and an error is known by its text': {
    // The refused subscription has to be sent again by the second call. The later book frame
    // replaces the earlier one, so bids 100 and 99 and the ask 101 are gone, not merged.
    call: async (exchange) => [
      await failureOf(exchange.watchTrades(symbol)),
      await exchange.watchTrades(symbol),
      (await exchange.watchOrderBook(symbol, 1)).bids.length,
      await exchange.watchOrderBook(symbol),
    ],
    streams: {
      [stream]: [
        subscribes('trade:btc-usdt'),
        { gets: { error: 'Error: wrong input' } },
        subscribes('trade:btc-usdt'),
        { passes: 30_000 },
        { sends: { op: 'ping' } },
        { gets: { message: 'pong' } },
        push('trade', [{ price: 100, size: 2, side: 'sell', timestamp: '1970-01-01T00:00:04.000Z' }]),
        subscribes('orderbook:btc-usdt'),
        push('orderbook', {
          bids: [
            [100, 1],
            [99, 1],
          ],
          asks: [[101, 1]],
        }),
        push('orderbook', { bids: [[98, 2]], asks: [], timestamp: '1970-01-01T00:00:05.000Z' }),
      ],
    },
    returns: [
      expect.stringMatching(/^BadRequest: hollaex/),
      [{ symbol, cost: 200, timestamp: 4000 }],
      1,
      { bids: [[98, 2]], asks: [], timestamp: 5000 },
    ],
  },

  'the private connection outlives the public one, and own trades without an id are not folded': {
    // With the clock moved on, a new private connection would have another signature and so
    // another URL. The own trades arriving under the first URL prove that it was reused. Both BTC
    // fills are equal and lack a trade id, yet both stay; the ETH one is filtered out.
    call: async (exchange) => {
      const orders = await exchange.watchOrders();
      vi.setSystemTime(now + 5000);
      return [orders, await failureOf(exchange.watchTrades(symbol)), await exchange.watchMyTrades(symbol)];
    },
    streams: {
      [signedAt(now)]: [
        subscribes('order'),
        push('order', { id: 'o1', symbol: 'btc-usdt', status: 'pfilled', size: 3, filled: 1 }),
        subscribes('usertrade:btc-usdt'),
        push('usertrade', [fill('btc-usdt'), fill('eth-usdt'), fill('btc-usdt')]),
      ],
      [stream]: [subscribes('trade:btc-usdt'), { closes: 1000 }],
    },
    returns: [
      [{ id: 'o1', status: 'open', remaining: 2 }],
      expect.stringMatching(/^NetworkError/),
      [{ symbol }, { symbol }],
    ],
  },

  'a refused signature is made anew, and what is used follows each frame of the wallet': {
    // Used is total minus available: 5 - 4 = 1, then 5 - 2 = 3, then 5 - 1 = 4 with the total kept
    // from before. The timestamp is the frame's `time` of 7 seconds, not `updated_at`, which must
    // not turn into a currency either.
    call: async (exchange) => {
      const refusal = await failureOf(exchange.watchBalance());
      vi.setSystemTime(now + 5000);
      const balances = [
        await exchange.watchBalance(),
        await exchange.watchBalance(),
        await exchange.watchBalance(),
      ];
      return [refusal, ...balances, Object.keys(balances[2]!.total).join()];
    },
    streams: {
      [signedAt(now)]: [subscribes('wallet'), { gets: { error: 'Bearer or HMAC authentication required' } }],
      [signedAt(now + 5000)]: [
        subscribes('wallet'),
        push('wallet', {
          btc_balance: 5,
          btc_available: 4,
          usdt_balance: 9,
          usdt_available: 9,
          updated_at: '2025-01-01T00:00:00Z',
        }),
        push('wallet', { btc_balance: 5, btc_available: 2 }),
        push('wallet', { btc_available: 1 }),
      ],
    },
    returns: [
      expect.stringMatching(/^AuthenticationError/),
      { used: { BTC: 1, USDT: 0 }, timestamp: 7000 },
      { used: { BTC: 3, USDT: 0 } },
      { BTC: { free: 1, used: 4, total: 5 } },
      'BTC,USDT',
    ],
  },
});
