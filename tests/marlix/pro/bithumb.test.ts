/*
 * Runs the streaming calls of bithumb against scripted connections, and for books against a
 * scripted REST answer too. Public messages carry rows for pairs such as BTC_KRW, while the
 * private ones write KRW-BTC and need a signed token when the connection opens, not a login
 * message afterwards. The builders make these messages from short texts or from the few fields
 * that matter to a test. Calls on one exchange share its state, so books, balances and orders
 * build up from one message to the next.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { bithumb } from '../../../marlix/pro/bithumb.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const open = 'wss://pubwss.bithumb.com/pub/ws';
const account = 'wss://ws-api.bithumb.com/websocket/v2/private';
const BTC = 'BTC/KRW';
/**
 * The second pair has a symbol that differs from its id, so a request built from the symbol would
 * ask for the wrong pair.
 */
const markets = [
  { id: 'BTC', symbol: BTC },
  { id: 'ALT', baseId: 'ALT', symbol: 'ArchLoot/KRW' },
];

/**
 * A row such as 'bid 100 0' gives side, price and quantity. The datetime counts microseconds, so
 * 1700000000123456 is returned as 1700000000123 milliseconds.
 */
const changes = (...rows: string[]) => {
  const list = rows
    .map((row) => row.split(' '))
    .map(([orderType, price, quantity]) => ({ symbol: 'BTC_KRW', orderType, price, quantity }));
  return { gets: { type: 'orderbookdepth', content: { list, datetime: '1700000000123456' } } };
};
const levelsOf = async (call: Promise<Dict>) => {
  const { bids, asks, timestamp } = await call;
  return `${bids.join(' ')} / ${asks.join(' ')} at ${timestamp}`;
};

const base64 = (value: Dict) => Buffer.from(JSON.stringify(value)).toString('base64url');
function bearer(nonce: string) {
  // The signature covers the encoded text, so even the order of the fields in the token must
  // match.
  const text = `${base64({ alg: 'HS256', typ: 'JWT' })}.${base64({ access_key: 'key', nonce, timestamp: now })}`;
  return {
    authorization: `Bearer ${text}.${createHmac('sha256', 'secret').update(text).digest('base64url')}`,
  };
}
/**
 * A private request is a list: the ticket comes first, then what is asked for.
 */
const asks = (request: Dict) => ({ sends: [{ ticket: 'marlix' }, request] });
const assets = (currency: string) => ({
  gets: { type: 'myAsset', assets: [{ currency, balance: '1', locked: '2' }] },
});

const order = (state: Dict) => ({
  gets: { type: 'myOrder', code: 'KRW-BTC', uuid: 'o1', ask_bid: 'BID', order_type: 'limit', ...state },
});

/**
 * Unlike order above, this message names its fields order_id and side, and gives the price and
 * quantity of a trade beside the terms of the order.
 */
const ownOrder = (order_type: string, state: string, terms: Dict) => ({
  gets: {
    type: 'myOrder',
    code: 'KRW-BTC',
    order_id: `o-${order_type}`,
    side: 'sell',
    order_type,
    state,
    trade_price: 151,
    trade_quantity: 3,
    executed_quantity: 3,
    executed_amount: 453,
    ...terms,
  },
});

testStreams(bithumb, { apiKey: 'key', secret: 'secret' }, markets, {
  'a book begins with that of the REST interface, under the changes that came meanwhile': {
    // The first two changes come before the REST answer and must be kept until then. Laid over it,
    // they remove the bid at 100 and raise the ask at 101 from 3 to 4.
    call: async (exchange) => [
      await levelsOf(exchange.watchOrderBook(BTC)),
      await levelsOf(exchange.watchOrderBook(BTC)),
    ],
    dialogue: {
      'GET /public/orderbook/BTC_KRW': {
        status: '0000',
        data: {
          bids: [
            { price: '100', quantity: '1' },
            { price: '99', quantity: '2' },
          ],
          asks: [{ price: '101', quantity: '3' }],
        },
      },
    },
    streams: {
      [open]: [
        { sends: { type: 'orderbookdepth', symbols: ['BTC_KRW'] } },
        { gets: { status: '0000', resmsg: 'Filter Registered Successfully' } },
        changes('bid 100 0'),
        changes('ask 101 4'),
        { answers: 'GET /public/orderbook/BTC_KRW' },
        changes('ask 102 5'),
      ],
    },
    returns: ['99,2 / 101,4 at 1700000000123', '99,2 / 101,4 102,5 at 1700000000123'],
  },
  'a refused subscription is tried again; pairs have the ids of the exchange, and times are Korean': {
    // The refusal names no stream, yet it must fail the waiting call and leave the next one free
    // to subscribe. Korean time is nine hours ahead of UTC: 09:30 becomes 00:30.
    call: async (exchange) => [
      await failureOf(exchange.watchTicker('ArchLoot/KRW', { tickTypes: '2H' })),
      await exchange.watchTicker('ArchLoot/KRW'),
      await exchange.watchTrades(BTC),
    ],
    streams: {
      [open]: [
        { sends: { type: 'ticker', symbols: ['ALT_KRW'], tickTypes: ['2H'] } },
        { gets: { status: '5100', resmsg: 'Invalid Filter Syntax' } },
        { sends: { type: 'ticker', symbols: ['ALT_KRW'], tickTypes: ['24H'] } },
        {
          gets: {
            type: 'ticker',
            content: { symbol: 'ALT_KRW', date: '20240105', time: '093000', closePrice: '7' },
          },
        },
        { sends: { type: 'transaction', symbols: ['BTC_KRW'] } },
        {
          gets: {
            type: 'transaction',
            content: {
              list: [
                { symbol: 'BTC_KRW', buySellGb: '1', contDtm: '2024-01-05 09:00:00.123456', contQty: '2' },
              ],
            },
          },
        },
      ],
    },
    returns: [
      'ExchangeError: bithumb Invalid Filter Syntax',
      { symbol: 'ArchLoot/KRW', close: 7, datetime: '2024-01-05T00:30:00.000Z' },
      [{ side: 'sell', amount: 2, datetime: '2024-01-05T00:00:00.123Z' }],
    ],
  },
  'an order keeps its terms beside those of a fill, and 0 stands for none': {
    // The limit order keeps its price of 150 although it traded at 151, and its cost is 3 * 151 =
    // 453. The type price is a market order, whose 151 is returned as the average.
    call: async (exchange) => [await exchange.watchOrders(BTC), await exchange.watchOrders(BTC)],
    streams: {
      [account]: [
        asks({ type: 'myOrder', codes: [] }),
        ownOrder('limit', 'trade', { order_price: 150, order_quantity: 5, remaining_quantity: 2 }),
        ownOrder('price', 'done', { order_price: 0, order_quantity: 0 }),
      ],
    },
    returns: [
      [{ id: 'o-limit', side: 'sell', status: 'open', price: 150, amount: 5, filled: 3, cost: 453 }],
      [{ id: 'o-price', type: 'market', status: 'closed', filled: 3, average: 151 }],
    ],
  },
  'each private connection opens with a new token, and no other carries one': {
    call: async (exchange) => {
      // There is one nonce for each of the two connection attempts; the refused one uses up the
      // first.
      const nonces = ['first', 'second'];
      exchange.uuid = () => nonces.shift()!;
      const refusal = await failureOf(exchange.watchBalance());
      await exchange.watchBalance();
      // The earlier balance call took the KRW message, so this one waits for BTC and shows that
      // KRW is kept. Of the orders the second state is returned: its volume of 1 and price of 149
      // belong to the fill, so the amount is 2 left + 3 filled = 5, and the price stays 150.
      const records = [
        await exchange.watchBalance(),
        await exchange.watchOrders(BTC).then(() => exchange.watchOrders(BTC)),
      ];
      // Asks the public connection for its handshake directly, to show that no authorization
      // header is added there.
      const { options, buildHandshake } = exchange.client(open);
      return [
        refusal,
        ...records,
        JSON.stringify({ ...options.headers, ...(await buildHandshake!()).headers }),
      ];
    },
    streams: {
      [account]: [
        { refuses: 503 },
        { opens: bearer('second') },
        asks({ type: 'myAsset' }),
        assets('KRW'),
        assets('BTC'),
        asks({ type: 'myOrder', codes: [] }),
        order({ state: 'wait', price: 150, volume: 5, remaining_volume: 5, executed_volume: 0 }),
        order({
          state: 'trade',
          price: 149,
          volume: 1,
          remaining_volume: 2,
          executed_volume: 3,
          paid_fee: 5,
        }),
      ],
    },
    returns: [
      expect.stringMatching(/^NetworkError/),
      { total: { KRW: 3, BTC: 3 } },
      [
        {
          id: 'o1',
          side: 'buy',
          status: 'open',
          price: 150,
          amount: 5,
          filled: 3,
          fee: { cost: 5, currency: 'KRW' },
        },
      ],
      '{}',
    ],
  },
});
