/*
 * Checks the coinbaseexchange streaming client against scripted frames of its websocket feed. The
 * builders make subscriptions, pushes and matches for BTC-USD, and the scenarios follow the
 * results from a book and public trades to orders. Most of the weight lies on orders, whose state
 * is pieced together from received, match, change, open and done messages, so the sequence numbers
 * and sizes in the scripts matter.
 */
import { createHmac } from 'node:crypto';
import type { Dict } from '../../../marlix/base/records.ts';
import { coinbaseexchange } from '../../../marlix/pro/coinbaseexchange.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const url = 'wss://ws-feed.exchange.coinbase.com';
/**
 * The secret is given in base64, while the expected signature is keyed with the decoded text
 * 'secret'. The client therefore has to decode it before signing.
 */
const credentials = { apiKey: 'key', secret: btoa('secret'), password: 'phrase' };

const timestamp = Math.floor(now / 1000);
/**
 * The signed text is that of a REST request to /users/self/verify, whichever channel is
 * subscribed, with the time in whole seconds in front.
 */
const signature = createHmac('sha256', 'secret').update(`${timestamp}GET/users/self/verify`).digest('base64');
const signed = { timestamp, key: 'key', signature, passphrase: 'phrase' };

const subscribes = (channel: string, fields: Dict = {}) => ({
  sends: { type: 'subscribe', product_ids: ['BTC-USD'], channels: [channel], ...fields },
});
/**
 * Members come last, so they can replace the product_id, as the trade of NEW-USD does.
 */
const push = (type: string, members: Dict) => ({ gets: { type, product_id: 'BTC-USD', ...members } });
/**
 * The side is that of the maker: 'sell' here means that the taker bought. The sequence serves as
 * trade id too, so a repeated sequence is also a repeated trade.
 */
const match = (sequence: number, price: string, members: Dict) =>
  push('match', {
    sequence,
    trade_id: sequence,
    price,
    size: '1',
    side: 'sell',
    maker_order_id: 'maker',
    taker_order_id: 'taker',
    ...members,
  });
const bidsOf = async (call: Promise<Dict>) => (await call).bids.map((level: number[]) => level.join(' '));

/**
 * Counts orders and not calls, since one call may bring several. Each is cloned at once, because
 * later messages may change the same order object and would otherwise rewrite the states already
 * collected.
 */
async function ordersAfter(exchange: coinbaseexchange, updates: number) {
  const seen = [];
  while (seen.length < updates) seen.push(...structuredClone(await exchange.watchOrders('BTC/USD')));
  return seen;
}

testStreams(coinbaseexchange, credentials, [{ id: 'BTC-USD', symbol: 'BTC/USD' }], {
  'a refused signature is sent again, and a limit costs the book no level': {
    // The refusal fails the first call, and the next one must send the signed subscription again.
    // The l2update before the snapshot is dropped, or bid 200 would lead. The limit of 1 hides bid
    // 99 without discarding it: it surfaces when bid 100 goes to 0.
    call: async (exchange) => [
      await failureOf(exchange.watchOrderBook('BTC/USD')),
      await bidsOf(exchange.watchOrderBook('BTC/USD', 1)),
      await bidsOf(exchange.watchOrderBook('BTC/USD', 1)),
    ],
    streams: {
      [url]: [
        subscribes('level2', signed),
        { gets: { type: 'error', message: 'Authentication Failed', reason: 'Invalid Passphrase' } },
        subscribes('level2', signed),
        push('l2update', { changes: [['buy', '200', '1']] }),
        push('snapshot', { bids: ['100 1', '99 2'].map((level) => level.split(' ')), asks: [] }),
        push('l2update', { changes: [['buy', '100', '0']] }),
      ],
    },
    returns: ['AuthenticationError: Authentication failed: Invalid Passphrase', ['100 1'], ['99 2']],
  },

  'a public trade has the side of its taker': {
    // These subscriptions carry no signature. The match of NEW-USD, which is not among the
    // markets, is passed over. The maker's side is sell, so the trade is shown as a buy by the
    // taker.
    call: async (exchange) => [await exchange.watchTrades('BTC/USD'), await exchange.watchTicker('BTC/USD')],
    streams: {
      [url]: [
        subscribes('matches'),
        match(1, '100', { product_id: 'NEW-USD' }),
        match(2, '100', {}),
        subscribes('ticker'),
        push('ticker', { price: '100', best_bid: '99', volume_24h: '7' }),
      ],
    },
    returns: [
      [{ id: '2', side: 'buy', takerOrMaker: 'taker', order: 'taker', cost: 100 }],
      { symbol: 'BTC/USD', last: 100, bid: 99, baseVolume: 7 },
    ],
  },

  'an order counts each fill once, and keeps what they cost when it is done': {
    settings: { options: { myTradesLimit: 1 } },
    // The first done has the sequence of the received message and is ignored, and the second match
    // 6 is a repeat, so neither changes the order. Fills of 1 at 100 and 1 at 110 cost 210, on
    // average 105, with fees of 1 + 1.1 = 2.1. The trade cache holds one trade only, yet the
    // finished order still has both, so its totals must not be worked out from that cache.
    call: async (exchange) => [await ordersAfter(exchange, 4), [...exchange.myTrades!]],
    streams: {
      [url]: [
        subscribes('user', signed),
        push('received', { sequence: 5, order_id: 'taker', side: 'buy', price: '120', size: '3' }),
        push('done', { sequence: 5, order_id: 'taker', reason: 'canceled' }),
        match(6, '100', { taker_fee_rate: '0.01' }),
        match(6, '100', { taker_fee_rate: '0.01' }),
        match(7, '110', { taker_fee_rate: '0.01' }),
        push('open', { sequence: 8, order_id: 'taker', remaining_size: '1' }),
        push('done', { sequence: 9, order_id: 'taker', reason: 'canceled', remaining_size: '1' }),
      ],
    },
    returns: [
      [
        { id: 'taker', status: 'open', filled: 0, remaining: 3 },
        { filled: 1, remaining: 2, cost: 100, fee: { cost: 1, currency: 'USD' } },
        { filled: 2, remaining: 1, cost: 210, average: 105 },
        { status: 'canceled', filled: 2, cost: 210, average: 105, fee: { cost: 2.1 }, trades: [{}, {}] },
      ],
      [{ id: '7', side: 'buy', fee: { rate: 0.01, cost: 1.1, currency: 'USD' } }],
    ],
  },

  'an order that was made smaller has not been filled by that': {
    // After one fill 9 of 10 remain. The change from 9 to 4 takes 5 off the amount, giving 5, and
    // leaves filled at 1; working out filled as 10 - 4 would claim 6. A change to an order not
    // seen before still gives an update, with just the new price.
    call: (exchange) => ordersAfter(exchange, 5),
    streams: {
      [url]: [
        subscribes('user', signed),
        push('received', { sequence: 1, order_id: 'taker', side: 'buy', price: '100', size: '10' }),
        match(2, '100', { taker_fee_rate: '0' }),
        push('change', {
          sequence: 3,
          order_id: 'taker',
          old_size: '9',
          new_size: '4',
          old_price: '100',
          new_price: '90',
        }),
        push('done', { sequence: 4, order_id: 'taker', reason: 'canceled', remaining_size: '4' }),
        push('change', { sequence: 5, order_id: 'older', old_price: '80', new_price: '70' }),
      ],
    },
    returns: [
      { amount: 10, filled: 0 },
      { amount: 10, filled: 1, remaining: 9 },
      { amount: 5, filled: 1, remaining: 4, price: 90 },
      { status: 'canceled', amount: 5, filled: 1, remaining: 4, price: 90, cost: 100 },
      { id: 'older', price: 70 },
    ],
  },

  'neither the size of a match nor the funds are the amount of an order': {
    // The first news of the maker's order is a match, whose size is that of the fill, so the
    // amount stays undefined even when 4 are later reported as remaining. The funds of 500 on a
    // market order are money and don't become an amount either.
    call: (exchange) => ordersAfter(exchange, 3),
    streams: {
      [url]: [
        subscribes('user', signed),
        match(1, '100', { maker_fee_rate: '0' }),
        push('done', { sequence: 2, order_id: 'maker', reason: 'canceled', remaining_size: '4' }),
        push('received', { sequence: 3, order_id: 'o2', order_type: 'market', funds: '500' }),
      ],
    },
    returns: [
      { id: 'maker', side: 'sell', amount: undefined, filled: 1, trades: [{ takerOrMaker: 'maker' }] },
      { id: 'maker', status: 'canceled', amount: undefined, filled: 1, remaining: 4, cost: 100 },
      { id: 'o2', amount: undefined, filled: 0 },
    ],
  },
});
