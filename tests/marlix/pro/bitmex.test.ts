/*
 * Runs the `bitmex` class against scripted sessions at a single address, which carries public and
 * private topics alike. The helpers build table frames with an action: `partial` gives the
 * starting state, and `insert`, `update` and `delete` change it. Since an update names just the
 * fields that changed, most scenarios check what is kept from earlier rows and what must be
 * forgotten. Private topics come after a signed login on the same connection.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { bitmex } from '../../../marlix/pro/bitmex.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const url = 'wss://ws.bitmex.com/realtime';
const swap = 'BTC/USD:BTC';
const spot = 'BTC/USDT';
const markets = [
  { id: 'XBTUSD', symbol: swap },
  { id: 'XBT_USDT', symbol: spot },
];
const credentials = { apiKey: 'key', secret: 'secret' };

/** Money is counted in the smallest units of its currency. */
function withUnits(exchange: bitmex) {
  // Amounts are multiplied by these precisions, so 5e7 becomes 0.5 BTC and 5e6 becomes 5 USDT.
  // They must be set before the first frame is read, which is why the first call of a scenario
  // goes through this function.
  exchange.currencies.BTC!.precision = 1e-8;
  exchange.currencies.USDT!.precision = 1e-6;
  return exchange;
}

const subscribes = (...args: string[]) => ({ sends: { op: 'subscribe', args } });
/**
 * The answer is built from the request it refuses and echoes it, so the class can tell which call
 * failed. For a login, the echo includes the signature.
 */
const refuses = (error: string) => ({ gets: (request: Dict) => ({ status: 400, error, request }) });
const rows = (table: string, action: string, data: Dict[], symbol = 'XBTUSD') => ({
  gets: { table, action, filter: { symbol }, data: data.map((row) => ({ symbol, ...row })) },
});
const bids = (action: string, ...levels: Dict[]) =>
  rows(
    'orderBookL2_25',
    action,
    levels.map((level) => ({ side: 'Buy', ...level })),
  );
/**
 * Fills the 25 places of the topic exactly: ids 0 to 24 at prices 100 down to 76.
 */
const full = Array.from({ length: 25 }, (_, id) => ({ id, price: 100 - id, size: 1 }));
/**
 * Count and both ends are enough to show a lost or surplus level; a level prints as price, size
 * and id.
 */
const endsOf = async (call: Promise<Dict>) => {
  const book = await call;
  return `${book.bids.length}: ${book.bids[0]} to ${book.bids.at(-1)}`;
};

/**
 * The time is joined to the path without a separator, and the login must send the same number that
 * was signed.
 */
const signature = createHmac('sha256', 'secret').update(`GET/realtime${now}`).digest('hex');
const login = { sends: { op: 'authKeyExpires', args: ['key', now, signature] } };
const loggedIn = [login, { gets: (request: Dict) => ({ success: true, request }) }];
const sizesOf = async (call: Promise<Dict[]>) =>
  (await call).map(({ side, contracts, markPrice }) => `${side} ${contracts} ${markPrice ?? '-'}`);

testStreams(bitmex, credentials, markets, {
  'levels are known by their ids, and one that comes before its room is made is not lost': {
    // The insert before the partial is ignored. The update has no price, so id 0 must lead back to
    // 100. The insert of id 25 makes 26 levels, of which 25 are shown, so the third result looks
    // unchanged. The level must still be kept: once id 0 is deleted, 75 moves up to the last
    // place.
    call: async (exchange) => {
      const seen = [];
      for (let turn = 0; turn < 4; turn++) seen.push(await endsOf(exchange.watchOrderBook(swap, 25)));
      return seen;
    },
    streams: {
      [url]: [
        subscribes('orderBookL2_25:XBTUSD'),
        bids('insert', { id: 99, price: 1, size: 1 }),
        bids('partial', ...full),
        bids('update', { id: 0, size: 7 }),
        bids('insert', { id: 25, price: 75, size: 2 }),
        bids('delete', { id: 0, size: 7 }),
      ],
    },
    returns: [
      '25: 100,1,0 to 76,1,24',
      '25: 100,7,0 to 76,1,24',
      '25: 100,7,0 to 76,1,24',
      '25: 99,1,1 to 75,2,25',
    ],
  },
  'the quantities of a pair are scaled in books and candles, which open before their stamp': {
    // The limit picks the topic: none gives `orderBookL2`, whose levels carry an id, and 10 gives
    // `orderBook10`, where an update is already a whole book. The candle is stamped 00:02 at its
    // end, so a one-minute candle opens at 60,000 ms.
    call: async (exchange) => [
      await withUnits(exchange).watchOrderBook(spot),
      await exchange.watchOrderBook(spot, 10),
      await exchange.watchOHLCV(spot),
    ],
    streams: {
      [url]: [
        subscribes('orderBookL2:XBT_USDT'),
        rows('orderBookL2', 'partial', [{ id: 1, side: 'Sell', price: 101, size: 5e7 }], 'XBT_USDT'),
        subscribes('orderBook10:XBT_USDT'),
        rows('orderBook10', 'update', [{ bids: [[100, 2e8]], asks: [] }], 'XBT_USDT'),
        subscribes('tradeBin1m:XBT_USDT'),
        rows(
          'tradeBin1m',
          'insert',
          [{ timestamp: '1970-01-01T00:02:00.000Z', open: 1, high: 4, low: 1, close: 2, volume: 3e8 }],
          'XBT_USDT',
        ),
      ],
    },
    returns: [{ asks: [[101, 0.5, '1']] }, { bids: [[100, 2]] }, [[60_000, 1, 4, 1, 2, 3]]],
  },
  'a refusal spares the topics that run, and a ticker keeps what a change leaves out': {
    // The refusal of the joint request rejects `watchTickers` alone; the ticker already running
    // goes on, and its update to 101 keeps the high of 120. On the second try, being told that a
    // topic is already subscribed is no failure, and the call waits for the next ticker, here that
    // of the pair.
    call: async (exchange) => [
      await exchange.watchTicker(swap),
      ...(await Promise.all([failureOf(exchange.watchTickers([swap, spot])), exchange.watchTicker(swap)])),
      await exchange.watchTickers([swap, spot]),
    ],
    streams: {
      [url]: [
        subscribes('instrument:XBTUSD'),
        rows('instrument', 'partial', [{ lastPrice: 100, highPrice: 120 }]),
        subscribes('instrument:XBTUSD', 'instrument:XBT_USDT'),
        refuses('Rate limit exceeded, retry in 1 seconds.'),
        rows('instrument', 'update', [{ lastPrice: 101 }]),
        subscribes('instrument:XBTUSD', 'instrument:XBT_USDT'),
        refuses('You are already subscribed to this topic: instrument:XBTUSD'),
        rows('instrument', 'partial', [{ lastPrice: 99 }], 'XBT_USDT'),
      ],
    },
    returns: [
      { last: 100 },
      'RateLimitExceeded: Rate limit exceeded, retry in 1 seconds.',
      { last: 101, high: 120 },
      { [spot]: { last: 99 } },
    ],
  },
  'liquidations have no time, and come whatever `since` says': {
    // Rows without a time cannot be compared with `since`, so a filter by time would wrongly drop
    // them.
    call: (exchange) => exchange.watchLiquidations(swap, now),
    streams: {
      [url]: [
        subscribes('liquidation:XBTUSD'),
        rows('liquidation', 'insert', [{ side: 'Buy', price: 100 }, { price: 101 }]),
      ],
    },
    returns: [{ symbol: swap, side: 'buy', price: 100 }, { price: 101 }],
  },
  'a refused login shows no signature and is tried again; an order keeps its fields, and only fills are trades':
    {
      call: async (exchange) => {
        // The refusal echoes the whole login request, so the error text must be checked for the
        // signature.
        const refusal = await failureOf(exchange.watchOrders());
        // Takes the insert out of the way, so that the next call sees the update. That row has
        // neither symbol nor side nor price; they are found again through `orderID`.
        await exchange.watchOrders(swap);
        return [
          refusal,
          refusal.includes(signature),
          await exchange.watchOrders(swap),
          await exchange.watchMyTrades(),
        ];
      },
      streams: {
        [url]: [
          login,
          refuses('Signature not valid.'),
          ...loggedIn,
          subscribes('order'),
          rows('order', 'insert', [
            { orderID: 'o1', side: 'Buy', price: 100, orderQty: 5, cumQty: 0, leavesQty: 5 },
          ]),
          { gets: { table: 'order', action: 'update', data: [{ orderID: 'o1', cumQty: 2, leavesQty: 3 }] } },
          subscribes('execution'),
          rows('execution', 'insert', [{ execType: 'Funding', trdMatchID: 'f1' }]),
          rows('execution', 'insert', [{ execType: 'Trade', trdMatchID: 't1', lastQty: 2 }]),
        ],
      },
      returns: [
        expect.stringMatching(/^AuthenticationError.*Signature not valid/),
        false,
        [{ id: 'o1', symbol: swap, side: 'buy', price: 100, filled: 2, remaining: 3 }],
        [{ id: 't1', amount: 2 }],
      ],
    },
  'a change of the margin keeps the other amount and the other currencies': {
    // The update raises the free BTC from 1 to 2 and leaves out the margin balance. The total of 3
    // must be kept, and used is worked out anew as 3 - 2 = 1.
    call: async (exchange) => {
      await withUnits(exchange).watchBalance();
      return exchange.watchBalance();
    },
    streams: {
      [url]: [
        ...loggedIn,
        subscribes('margin'),
        rows('margin', 'partial', [
          { currency: 'XBt', availableMargin: 1e8, marginBalance: 3e8 },
          { currency: 'USDt', availableMargin: 5e6, marginBalance: 5e6 },
        ]),
        rows('margin', 'update', [{ currency: 'XBt', availableMargin: 2e8 }]),
      ],
    },
    returns: { free: { BTC: 2, USDT: 5 }, used: { BTC: 1 }, total: { BTC: 3, USDT: 5 } },
  },
  'a position keeps what a change leaves out, and leaves nothing behind when it turns or closes': {
    // The update before the partial is passed over. When the quantity goes from 5 to -2, the long
    // side is reported once with 0 and no mark price, next to a short of 2 that keeps the mark of
    // 101. The final 0 closes the short alone; the long side must not come back.
    call: async (exchange) => {
      const seen = [];
      for (let turn = 0; turn < 4; turn++) seen.push(await sizesOf(exchange.watchPositions([swap])));
      return seen;
    },
    streams: {
      [url]: [
        ...loggedIn,
        subscribes('position'),
        rows('position', 'update', [{ markPrice: 99 }]),
        rows('position', 'partial', [{ currentQty: 5, homeNotional: 0.05, markPrice: 100 }]),
        rows('position', 'update', [{ markPrice: 101 }]),
        rows('position', 'update', [{ currentQty: -2 }]),
        rows('position', 'update', [{ currentQty: 0, homeNotional: 0 }]),
      ],
    },
    returns: [['long 5 100'], ['long 5 101'], ['long 0 -', 'short 2 101'], ['short 0 101']],
  },
});
