/*
 * Runs the pacifica adapter through scripted conversations on one url, for public streams, account
 * streams and signed order actions. The helpers come in pairs: `subscribes` and `unsubscribes`
 * with `confirmed`, and `posts` with `replies`, where the answers are built from the message they
 * answer. The cases depend on the order of their calls, as a later call goes on with the stream
 * that an earlier one subscribed.
 */
import { base58 } from '@scure/base';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { pacifica } from '../../../marlix/pro/pacifica.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const url = 'wss://ws.pacifica.fi/ws';
const account = base58.encode(Buffer.alloc(32, 1));
const credentials = { walletAddress: account, privateKey: base58.encode(Buffer.alloc(32, 7)) };
const [btc, eth] = ['BTC/USDC:USDC', 'ETH/USDC:USDC'];
const markets = [
  { symbol: btc, id: 'BTC' },
  { symbol: eth, id: 'ETH' },
];

const subscribes = (params: Dict) => ({ sends: { method: 'subscribe', params } });
const unsubscribes = (params: Dict) => ({ sends: { method: 'unsubscribe', params } });
/**
 * Repeats the request, with its method as the channel and its params as the data.
 */
const confirmed = { gets: ({ method, params }: Dict) => ({ channel: method, data: { data: params } }) };
const push = (channel: string, data: unknown) => ({ gets: { channel, data } });

const btcBook = { source: 'book', symbol: 'BTC', agg_level: 10 };
/**
 * One bid of 2 at `p` and one ask of 1 at 200; bids come first in `l`.
 */
const book = (li: number, p: string) =>
  push('book', { s: 'BTC', t: now, li, l: [[{ p, a: '2' }], [{ p: '200', a: '1' }]] });
/**
 * `li` becomes the nonce, so `book(5, '100')` reads '100,2 200,1 5'. With 0 the nonce is
 * undefined.
 */
const summaryOf = async (call: Promise<Dict>) =>
  call.then(({ bids, asks, nonce }) => `${bids} ${asks} ${nonce}`);

/**
 * The signature only has to be a string, and fields that are not named here may be present, so
 * these cases do not prove that it is correct.
 */
const signed = (fields: Dict) =>
  expect.objectContaining({ account, signature: expect.any(String), ...fields });
/**
 * The id is made up by the adapter, so a string is all that can be expected; `replies` hands the
 * same one back.
 */
const posts = (type: string, action: unknown) => ({
  sends: { id: expect.any(String), params: { [type]: action } },
});
/**
 * The type of the reply is the one key that `posts` expects in the params, such as 'create_order'.
 */
const replies = (reply: Dict) => ({
  gets: ({ id, params }: Dict) => ({ id, type: Object.keys(params)[0], ...reply }),
});
const cancel = (fields: Dict) => ({ type: 'Cancel', data: signed(fields) });

testStreams(pacifica, credentials, markets, {
  'every frame is a whole book, which ends as it was subscribed': {
    // The second call gives no level, yet no other subscription goes out: it takes the next frame
    // of the stream with `agg_level` 10. The unsubscription has to name that 10 as well, although
    // the call does not mention it.
    call: async (exchange) => [
      await summaryOf(exchange.watchOrderBook(btc, undefined, { aggLevel: 10 })),
      await summaryOf(exchange.watchOrderBook(btc)),
      await exchange.unWatchOrderBook(btc),
    ],
    streams: {
      [url]: [subscribes(btcBook), book(5, '100'), book(0, '99'), unsubscribes(btcBook), confirmed],
    },
    returns: ['100,2 200,1 5', '99,2 200,1 undefined', true],
  },
  'the API key opens the connection whichever call comes first; a ticker waits for its own symbol': {
    settings: { options: { apiKey: 'rate-key' } },
    // The candle call needs no key itself, but the connection it opens also serves the ticker, so
    // the header must be there from the start. The push for BTC leaves the ETH ticker waiting.
    call: async (exchange) => [await exchange.watchOHLCV(btc, '1h'), await exchange.watchTicker(eth)],
    streams: {
      [url]: [
        { opens: { 'pf-api-key': 'rate-key' } },
        subscribes({ source: 'candle', symbol: 'BTC', interval: '1h' }),
        push('candle', { s: 'BTC', i: '1h', t: now, o: '1', h: '4', l: '1', c: '2', v: '9' }),
        subscribes({ source: 'prices' }),
        push('prices', [{ symbol: 'BTC', mid: '100' }]),
        push('prices', [{ symbol: 'ETH', mid: '10' }]),
      ],
    },
    returns: [[[now, 1, 4, 1, 2, 9]], { symbol: eth, last: 10 }],
  },
  'an account has its records by symbol, and a second one neither joins nor ends its stream': {
    // For 'other', watching fails and unwatching returns true, both without a message, and the
    // first account's stream goes on until the last call ends it. Of the pushed orders only ETH is
    // returned: the price is `ip` 11 rather than `lp` 10, and 3 - 1 = 2 remain. A 'close_short'
    // counts as a buy.
    call: async (exchange) => [
      await exchange.watchOrders(eth),
      await failureOf(exchange.watchOrders(eth, undefined, undefined, { account: 'other' })),
      await exchange.unWatchOrders(undefined, { account: 'other' }),
      await exchange.watchMyTrades(),
      await exchange.unWatchOrders(),
    ],
    streams: {
      [url]: [
        subscribes({ source: 'account_order_updates', account }),
        push('account_order_updates', [
          { s: 'BTC', i: 1 },
          { s: 'ETH', i: 2, d: 'bid', ip: '11', lp: '10', a: '3', f: '1', os: 'partially_filled' },
        ]),
        subscribes({ source: 'account_trades', account }),
        push('account_trades', [
          { s: 'ETH', h: 8, i: 2, ts: 'close_short', te: 'fulfill_maker', p: '10', a: '1', f: '0.1' },
        ]),
        unsubscribes({ source: 'account_order_updates', account }),
        confirmed,
      ],
    },
    returns: [
      [{ id: '2', status: 'open', price: 11, remaining: 2 }],
      expect.stringMatching(/^NotSupported/),
      true,
      [{ id: '8', order: '2', side: 'buy', takerOrMaker: 'maker', fee: { cost: 0.1, currency: 'USDC' } }],
      true,
    ],
  },
  'an action is done only with the code 200, and a refused cancel of a batch is rejected': {
    // The code 400 gives BadRequest, while a reply without a code gives BadResponse even though it
    // has data. The batch does not throw over one failure: its results belong to the cancels by
    // position, first the ids and then the client ids, so '7' is canceled and 'c2' rejected. Order
    // ids are passed as text but sent as numbers.
    call: async (exchange) => [
      await exchange.createOrderWs(btc, 'limit', 'buy', 1, 100),
      await failureOf(exchange.editOrderWs('7', btc, 'limit', 'buy', 1, 99)),
      await failureOf(exchange.cancelOrderWs('7', btc)),
      await exchange.cancelOrdersWs(['7'], btc, { clientOrderIds: ['c2'] }),
    ],
    streams: {
      [url]: [
        posts('create_order', signed({ symbol: 'BTC', side: 'bid', price: '100', amount: '1' })),
        replies({ code: 200, data: { i: 7, I: 'c1' } }),
        posts('edit_order', signed({ order_id: 7, price: '99' })),
        replies({ code: 400, error: 'Bad tick' }),
        posts('cancel_order', signed({ order_id: 7 })),
        replies({ data: {} }),
        posts('batch_orders', { actions: [cancel({ order_id: 7 }), cancel({ client_order_id: 'c2' })] }),
        replies({ code: 200, data: { results: [{ success: true }, { success: false, error: 'gone' }] } }),
      ],
    },
    returns: [
      { id: '7', clientOrderId: 'c1', symbol: btc, status: 'open' },
      expect.stringMatching(/^BadRequest.*Bad tick/),
      expect.stringMatching(/^BadResponse/),
      [
        { id: '7', symbol: btc, status: 'canceled' },
        { clientOrderId: 'c2', status: 'rejected' },
      ],
    ],
  },
  'stop orders are neither placed nor cancelled here': {
    // `triggerPrice`, `trigger` and `stop` each lead to the refusal. The empty `streams` leave no
    // message to be sent before it.
    call: (exchange) =>
      Promise.all(
        [
          exchange.createOrderWs(btc, 'limit', 'buy', 1, 100, { triggerPrice: 90 }),
          exchange.cancelOrderWs('7', btc, { trigger: true }),
          exchange.cancelOrdersWs(['7'], btc, { stop: true }),
          exchange.cancelAllOrdersWs(btc, { trigger: true }),
        ].map(failureOf),
      ),
    streams: {},
    returns: Array(4).fill(expect.stringMatching(/^NotSupported/)),
  },
});
