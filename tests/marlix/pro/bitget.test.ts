/*
 * Runs the streaming calls of bitget against scripted connections, for the classic accounts and
 * the unified one. A subscription is named by its argument object, which the exchange repeats in
 * its pushes, refusals and confirmations, so the builders first make an argument and then wrap it
 * into the steps of a script. Public and private data have connections of their own, and a private
 * one must be logged in before it subscribes. The second suite runs on a long list of made-up
 * markets, to see how subscriptions are split into messages.
 */
import { createHmac } from 'node:crypto';
import { crc32 } from 'node:zlib';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { bitget } from '../../../marlix/pro/bitget/index.ts';
import { credentials, markets, spot, swap, unified } from '../exchanges/bitget/fixtures.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const open = 'wss://ws.bitget.com/v2/ws/public';
const account = 'wss://ws.bitget.com/v2/ws/private';
const utaAccount = 'wss://ws.bitget.com/v3/ws/private';

/**
 * The defaults name the spot pair BTCUSDT; contracts share that id and differ by instType alone.
 */
const classic = (channel: string, instType = 'SPOT', instId = 'BTCUSDT') => ({ instType, channel, instId });
/**
 * Fields in more stand beside op and args in the message, as uta does for the unified form.
 */
const subscribes = (arg: Dict, more: Dict = {}) => ({ sends: { op: 'subscribe', args: [arg], ...more } });
const ends = (arg: Dict, more: Dict = {}) => [
  { sends: { op: 'unsubscribe', args: [arg], ...more } },
  { gets: { event: 'unsubscribe', arg } },
];
const push = (arg: Dict, data: unknown[], action = 'snapshot') => ({ gets: { action, arg, data } });

const books = classic('books');
/**
 * Prices and sizes stay text, because the checksum is taken over them as sent: 2.50 must not
 * become 2.5.
 */
const levels = (side: string[]) => side.map((level) => level.split(' '));
/**
 * With a checked text the message is an update that carries the checksum of that text; without one
 * it is a snapshot. As | 0 makes the number signed, a checksum may be negative.
 */
const book = (arg: Dict, bids: string[], asks: string[], checked?: string) =>
  push(
    arg,
    [{ bids: levels(bids), asks: levels(asks), checksum: crc32(checked ?? '') | 0 }],
    checked ? 'update' : 'snapshot',
  );
const bidsOf = async (call: Promise<Dict>) => (await call).bids.join(' ');
/** Bids with the numbers of the update before them and of their own, which no double holds. */
const numbered = (action: string, ...updates: [bid: string, before: number, own: number][]) => {
  // The numbers are written into the text by hand, since a double near them can hold only
  // multiples of 256: those ending in 704 to 710 would all be read as the one ending in 704. pseq
  // is a text and seq a bare number, so both forms must be read exactly.
  const data = updates.map(
    ([bid, before, own]) =>
      `{"bids":[["${bid}","1"]],"asks":[],"pseq":"1304314508780744${before}","seq":1304314508780744${own},"ts":"1"}`,
  );
  // The message is given as finished text, because building it from an object would round seq.
  return { gets: `{"action":"${action}","arg":${JSON.stringify(books)},"data":[${data.join()}]}` };
};

/**
 * It looks like a refusal but has no arg, and must fail neither a login nor a subscription.
 */
const upgrade = { gets: { event: 'error', code: 30033, msg: 'Service upgrade in progress.' } };

/**
 * The login counts in seconds, while now is in milliseconds.
 */
const timestamp = String(Math.floor(now / 1000));
/**
 * The signed text is the timestamp followed directly by the method and path, and the result is
 * base64, not hex.
 */
const sign = createHmac('sha256', 'secret').update(`${timestamp}GET/user/verify`).digest('base64');
/**
 * The address is part of the expected message, so the logins of the classic and the unified
 * account differ in it.
 */
const login = (url: string) => ({
  sends: { op: 'login', args: [{ apiKey: 'key', passphrase: 'phrase', timestamp, sign }], url },
});
const loggedIn = (url: string) => [login(url), { gets: { event: 'login', code: 0 } }];

const wallet = (instType: string, channel: string) => ({ instType, channel, coin: 'default' });
/**
 * With default as its id, one subscription covers the contracts of this type; the pushed items
 * name their own.
 */
const ofSwaps = (channel: string) => classic(channel, 'USDT-FUTURES', 'default');
const crossOrders = classic('orders-crossed', 'MARGIN', 'default');
const position = (holdSide: string, total: string) => ({
  instId: 'BTCUSDT',
  holdSide,
  total,
  posMode: 'hedge_mode',
});
const sizesOf = async (call: Promise<Dict[]>) =>
  (await call).map(({ side, contracts }) => `${side} ${contracts}`);
/**
 * The unified form names its streams by topic and symbol where the classic one has channel and
 * instId.
 */
const kline = (interval: string) => ({ instType: 'spot', topic: 'kline', symbol: 'BTCUSDT', interval });

testStreams(bitget, credentials, markets, {
  'a book is checked by its texts, replaced by a snapshot, and given up at a wrong checksum, but not at 0': {
    // The limit of 2 cuts the result but still subscribes to the whole book. The update removes
    // 100 and rewrites 99, and its checksum text takes bids and asks in turn, ending with
    // 98:7:102:4. An update with checksum 0 is applied unchecked. After the wrong one the channel
    // is ended and opened again, and an update that comes before the new snapshot is dropped even
    // though its checksum fits: 93 is missing from the last result.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(spot, 2)),
      await bidsOf(exchange.watchOrderBook(spot)),
      await bidsOf(exchange.watchOrderBook(spot)),
      await bidsOf(exchange.watchOrderBook(spot)),
      await failureOf(exchange.watchOrderBook(spot)),
      await bidsOf(exchange.watchOrderBook(spot)),
    ],
    streams: {
      [open]: [
        subscribes(books),
        book(books, ['100 1', '99 2', '98 7'], ['101 3', '102 4']),
        book(books, ['100 0', '99.0 2.50'], [], '99.0:2.50:101:3:98:7:102:4'),
        book(books, ['95 1'], []),
        push(books, [{ bids: levels(['96 1']), asks: [], checksum: 0 }], 'update'),
        book(books, ['94 1'], [], 'wrong'),
        ...ends(books),
        subscribes(books),
        book(books, ['93 1'], [], '93:1'),
        book(books, ['90 1'], []),
      ],
    },
    returns: [
      '100,1 99,2',
      '99,2.5 98,7',
      '95,1',
      '96,1 95,1',
      expect.stringMatching(/^ChecksumError/),
      '90,1',
    ],
  },
  'a book is given up when an update before the last one was lost, and begins anew': {
    // The first update follows 704 although the snapshot has 705; it is taken because its own
    // number, 706, is newer. The next message holds two updates that link 706 to 707 to 708. Then
    // 709 is named as the one before, which does not follow 708, so the fourth call fails. In the
    // new book a pseq of 0 is accepted after 300, and the count goes on from its seq of 2.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(spot)),
      await bidsOf(exchange.watchOrderBook(spot)),
      await bidsOf(exchange.watchOrderBook(spot)),
      await failureOf(exchange.watchOrderBook(spot)),
      await bidsOf(exchange.watchOrderBook(spot)),
      await bidsOf(exchange.watchOrderBook(spot)),
      await bidsOf(exchange.watchOrderBook(spot)),
    ],
    streams: {
      [open]: [
        subscribes(books),
        numbered('snapshot', ['9', 100, 705]),
        numbered('update', ['8', 704, 706]),
        numbered('update', ['7', 706, 707], ['6', 707, 708]),
        numbered('update', ['5', 709, 710]),
        ...ends(books),
        subscribes(books),
        numbered('snapshot', ['4', 100, 300]),
        push(books, [{ bids: levels(['3 1']), asks: [], pseq: 0, seq: 2 }], 'update'),
        push(books, [{ bids: levels(['2 1']), asks: [], pseq: 2, seq: 3 }], 'update'),
      ],
    },
    returns: [
      '9,1',
      '9,1 8,1',
      '9,1 8,1 7,1 6,1',
      expect.stringMatching(/^ChecksumError/),
      '4,1',
      '4,1 3,1',
      '4,1 3,1 2,1',
    ],
  },
  'readers of 15 and of 50 levels share the whole book, and each gets his own depth': {
    call: async (exchange) => {
      // Both calls start before any data comes, and the script has a single subscription for them.
      const calls = [15, 50].map((limit) => exchange.watchOrderBook(spot, limit));
      const depths = (await Promise.all(calls)).map(({ bids }) => bids.length);
      // The limit of 15 must lead to the same books channel that the call with this limit
      // subscribed to.
      return [...depths, await exchange.unWatchOrderBook(spot, { limit: 15 })];
    },
    streams: {
      [open]: [
        subscribes(books),
        book(
          books,
          Array.from({ length: 60 }, (_, place) => `${100 - place} 1`),
          [],
        ),
        ...ends(books),
      ],
    },
    returns: [15, 50, true],
  },
  'the notice of an upgrade fails no call, but the end of the connection does': {
    // The notice comes before the login is confirmed, between subscription and data, and while a
    // call waits; the data after it must still arrive. Only closing the connection, with code
    // 1001, gives the waiting ticker call a NetworkError.
    call: async (exchange) => [
      await exchange.watchMyTrades(swap),
      await exchange.watchTicker(spot),
      await failureOf(exchange.watchTicker(spot)),
    ],
    streams: {
      [open]: [
        subscribes(classic('ticker')),
        upgrade,
        push(classic('ticker'), [{ lastPr: '101' }]),
        upgrade,
        { closes: 1001 },
      ],
      [account]: [
        login(account),
        upgrade,
        { gets: { event: 'login', code: 0 } },
        subscribes(ofSwaps('fill')),
        upgrade,
        push(ofSwaps('fill'), [{ symbol: 'BTCUSDT', tradeId: 't1', posMode: 'hedge_mode' }]),
      ],
    },
    returns: [[{ id: 't1' }], { last: 101 }, expect.stringMatching(/^NetworkError/)],
  },
  'an unsubscription names the depth that runs, and leaves the channel of the best prices': {
    // The limit of 5 has a channel of its own, books5, and unWatchOrderBook must find it without
    // being told the limit. Ticker and best prices come from one subscription. As watchBidsAsks
    // still uses it, unWatchTicker returns true without a message. The change of 0.01 is a
    // fraction and becomes 1 percent.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(swap, 5)),
      await exchange.unWatchOrderBook(swap),
      ...(await Promise.all([exchange.watchTicker(spot), exchange.watchBidsAsks([spot])])),
      await exchange.unWatchTicker(spot),
    ],
    streams: {
      [open]: [
        subscribes(classic('books5', 'USDT-FUTURES')),
        book(classic('books5', 'USDT-FUTURES'), ['100 1'], []),
        ...ends(classic('books5', 'USDT-FUTURES')),
        subscribes(classic('ticker')),
        push(classic('ticker'), [
          { instId: 'BTCUSDT', lastPr: '101', change24h: '0.01', bidPr: '100', ts: '5' },
        ]),
      ],
    },
    returns: [
      '100,1',
      true,
      { symbol: spot, last: 101, percentage: 1 },
      { [spot]: { bid: 100, timestamp: 5 } },
      true,
    ],
  },
  'the candles of an inverse contract count coins': {
    // Each row has two volumes, 0.057 and 1539, and the first is the one returned. The default
    // timeframe is one minute.
    call: (exchange) => exchange.watchOHLCV('BTC/USD:BTC'),
    streams: {
      [open]: [
        subscribes(classic('candle1m', 'COIN-FUTURES', 'BTCUSD')),
        push(classic('candle1m', 'COIN-FUTURES', 'BTCUSD'), [['0', '1', '4', '1', '2', '0.057', '1539']]),
      ],
    },
    returns: [[0, 1, 4, 1, 2, 0.057]],
  },
  'a refusal reaches the stream whose argument it repeats, and pings are answered in plain text': {
    // Both streams are named trade, so only instType tells whose call fails. The spot call
    // survives two minutes without data, with a ping every 30 seconds. Trade 2 is pushed twice but
    // returned once, after trade 1.
    call: (exchange) => Promise.all([failureOf(exchange.watchTrades(swap)), exchange.watchTrades(spot)]),
    streams: {
      [open]: [
        subscribes(classic('trade', 'USDT-FUTURES')),
        subscribes(classic('trade')),
        { gets: { event: 'error', code: 30001, arg: classic('trade', 'USDT-FUTURES') } },
        ...[1, 2, 3, 4].flatMap(() => [{ passes: 30_000 }, { sends: 'ping' }, { gets: 'pong' }]),
        push(
          classic('trade'),
          ['2', '2', '1'].map((tradeId) => ({ tradeId, ts: '5', price: '100', size: '2' })),
        ),
      ],
    },
    returns: [expect.stringMatching(/^BadRequest/), [{ id: '1', symbol: spot, cost: 200 }, { id: '2' }]],
  },
  'in the unified form each timeframe has its own subscription, in the sandbox on the demo host': {
    settings: { options: { uta: true, sandboxMode: true } },
    // The hourly candle is pushed first and must not resolve the call for minutes. Ending 1H
    // leaves 1m running, and 2h fails without any message being sent.
    call: async (exchange) => [
      ...(await Promise.all([exchange.watchOHLCV(spot), exchange.watchOHLCV(spot, '1h')])),
      await exchange.unWatchOHLCV(spot, '1h'),
      await failureOf(exchange.watchOHLCV(spot, '2h')),
    ],
    streams: {
      'wss://wspap.bitget.com/v3/ws/public': [
        subscribes(kline('1m'), { uta: true }),
        subscribes(kline('1H'), { uta: true }),
        push(kline('1H'), [{ start: '0', open: '1', high: '4', low: '1', close: '2', volume: '60' }]),
        push(kline('1m'), [{ start: '0', open: '1', high: '1', low: '1', close: '1', volume: '1' }]),
        ...ends(kline('1H'), { uta: true }),
      ],
    },
    returns: [[[0, 1, 1, 1, 1, 1]], [[0, 1, 4, 1, 2, 60]], true, expect.stringMatching(/^NotSupported/)],
  },
  'a refused login is tried again; orders of contracts and on margin each come on their own channel': {
    settings: { options: { defaultMarginMode: 'cross' } },
    // An order in hedge mode that reduces a position has its side turned: buy with reduceOnly
    // becomes sell. accBaseVolume is the total filled, so 5 - 3 leaves 2, while baseVolume counts
    // where no total is given. The margin push names BTCUSDT although default was subscribed to,
    // and must still reach its call. The trigger order is closed, but its push tells nothing of
    // fills, so filled and remaining stay undefined. Fees of 0.1 and -0.1 both become a cost of
    // 0.1.
    call: async (exchange) => [
      await failureOf(exchange.watchOrders(swap)),
      await exchange.watchOrders(swap),
      (await exchange.watchOrders(undefined, undefined, undefined, { type: 'margin' })).at(-1),
      await exchange.watchOrders(undefined, undefined, undefined, {
        trigger: true,
        productType: 'USDT-FUTURES',
      }),
      await exchange.watchMyTrades(swap),
    ],
    streams: {
      [account]: [
        login(account),
        { gets: { event: 'error', code: 30005, msg: 'Login failed' } },
        ...loggedIn(account),
        subscribes(ofSwaps('orders')),
        push(ofSwaps('orders'), [
          {
            instId: 'BTCUSDT',
            orderId: 'o1',
            posMode: 'hedge_mode',
            side: 'buy',
            reduceOnly: 'yes',
            force: 'post_only',
            size: '5',
            baseVolume: '1',
            accBaseVolume: '3',
            status: 'partially_filled',
          },
        ]),
        subscribes(crossOrders),
        push({ ...crossOrders, instId: 'BTCUSDT' }, [
          {
            orderId: 'o2',
            loanType: 'normal',
            baseSize: '2',
            baseVolume: '0.5',
            feeDetail: [{ feeCoin: 'USDT', totalFee: '0.1' }],
          },
        ]),
        subscribes(ofSwaps('orders-algo')),
        push(ofSwaps('orders-algo'), [
          {
            instId: 'BTCUSDT',
            orderId: 'o3',
            posMode: 'hedge_mode',
            triggerPrice: '90',
            size: '2',
            status: 'executed',
          },
        ]),
        subscribes(ofSwaps('fill')),
        push(ofSwaps('fill'), [
          {
            symbol: 'BTCUSDT',
            tradeId: 't1',
            posMode: 'hedge_mode',
            feeDetail: [{ feeCoin: 'USDT', totalFee: '-0.1' }],
          },
        ]),
      ],
    },
    returns: [
      expect.stringMatching(/^AuthenticationError/),
      [
        {
          id: 'o1',
          symbol: swap,
          status: 'open',
          side: 'sell',
          amount: 5,
          filled: 3,
          remaining: 2,
          reduceOnly: true,
          postOnly: true,
          timeInForce: 'PO',
        },
      ],
      { id: 'o2', symbol: spot, filled: 0.5, remaining: 1.5, fee: { cost: 0.1, currency: 'USDT' } },
      [{ id: 'o3', triggerPrice: 90, amount: 2, status: 'closed', filled: undefined, remaining: undefined }],
      [{ id: 't1', symbol: swap, fee: { cost: 0.1, currency: 'USDT' } }],
    ],
  },
  'the unified account tells pairs from contracts by their category, and has no stream of trigger orders': {
    settings: unified,
    // All three orders share the id BTCUSDT, so the category decides the symbol. For the spot
    // purchase at the market the quantity of 2 is not taken as the amount, which is the executed 1
    // instead; the sale and the contract keep 2. The request for trigger orders fails without a
    // message. Debt is the sum of borrow and debts, 0.1 + 0.2.
    call: async (exchange) => [
      await exchange.watchOrders(),
      await failureOf(exchange.watchOrders(swap, undefined, undefined, { trigger: true })),
      await exchange.watchBalance(),
    ],
    streams: {
      [utaAccount]: [
        ...loggedIn(utaAccount),
        subscribes({ instType: 'UTA', topic: 'order' }, { uta: true }),
        push(
          { instType: 'UTA', topic: 'order' },
          [
            ['spot', 'sell'],
            ['spot', 'buy'],
            ['usdt-futures', 'buy'],
          ].map(([category, side], orderId) => ({
            category,
            side,
            orderId,
            symbol: 'BTCUSDT',
            orderType: 'market',
            qty: '2',
            cumExecQty: '1',
            cumExecValue: '100',
          })),
        ),
        subscribes({ instType: 'UTA', topic: 'account' }, { uta: true }),
        push({ instType: 'UTA', topic: 'account' }, [
          { coin: [{ coin: 'BTC', available: '1', locked: '2', balance: '1', borrow: '0.1', debts: '0.2' }] },
        ]),
      ],
    },
    returns: [
      [
        { symbol: spot, amount: 2, filled: 1 },
        { symbol: spot, amount: 1, cost: 100 },
        { symbol: swap, amount: 2, cost: 100 },
      ],
      expect.stringMatching(/^NotSupported/),
      { BTC: { free: 1, used: 2, total: 3, debt: 0.3 } },
    ],
  },
  'each account keeps its own balance, and the pairs of isolated margin add up': {
    // Three subscriptions follow a single login. The contract account has 8 free, from
    // maxTransferOut and not from the 9 available, and its total is the equity. The cross debt
    // adds interest to the loan, 2 + 1. An isolated push tells of one pair, so the second must be
    // added to the first, 4 + 3, and not replace it.
    call: async (exchange) => [
      ...(await Promise.all(
        [{ type: 'swap' }, { marginMode: 'cross' }, { marginMode: 'isolated' }].map((params) =>
          exchange.watchBalance(params),
        ),
      )),
      await exchange.watchBalance({ marginMode: 'isolated' }),
    ],
    streams: {
      [account]: [
        ...loggedIn(account),
        subscribes(wallet('USDT-FUTURES', 'account')),
        subscribes(wallet('MARGIN', 'account-crossed')),
        subscribes(wallet('MARGIN', 'account-isolated')),
        push(wallet('USDT-FUTURES', 'account'), [
          { marginCoin: 'USDT', available: '9', maxTransferOut: '8', equity: '10' },
        ]),
        push(wallet('MARGIN', 'account-crossed'), [
          { coin: 'USDT', available: '1', frozen: '1', borrow: '2', interest: '1' },
        ]),
        push(wallet('MARGIN', 'account-isolated'), [
          { symbol: 'BTCUSDT', coin: 'USDT', available: '4', frozen: '0' },
        ]),
        push(wallet('MARGIN', 'account-isolated'), [
          { symbol: 'ETHUSDT', coin: 'USDT', available: '3', frozen: '0' },
        ]),
      ],
    },
    returns: [
      { USDT: { free: 8, total: 10 } },
      { USDT: { total: 2, debt: 3 } },
      { USDT: { total: 4 } },
      { USDT: { total: 7 } },
    ],
  },
  'a purchase at the market has cost what was spent so far, and days begin at 00:00 UTC': {
    // The size of 500 is not returned as the amount, since 0.0003 was filled. The cost is 0.0003 *
    // 26256 = 7.8768, from the total filled and not from the 0.0001 of the last fill.
    call: async (exchange) => [await exchange.watchOrders(spot), await exchange.watchOHLCV(spot, '1d')],
    streams: {
      [account]: [
        ...loggedIn(account),
        subscribes(classic('orders')),
        push(classic('orders'), [
          {
            instId: 'BTCUSDT',
            orderId: '1',
            orderType: 'market',
            side: 'buy',
            size: '500',
            newSize: '500',
            baseVolume: '0.0001',
            accBaseVolume: '0.0003',
            priceAvg: '26256',
            status: 'partially_filled',
          },
        ]),
      ],
      [open]: [
        subscribes(classic('candle1Dutc')),
        push(classic('candle1Dutc'), [['0', '1', '4', '1', '2', '60']]),
      ],
    },
    returns: [[{ amount: 0.0003, filled: 0.0003, cost: 7.8768 }], [[0, 1, 4, 1, 2, 60]]],
  },
  'a contract that is newer than the markets is not the pair of the same id': {
    // An id such as BTCUSDT can mean a pair or a contract, so the result must carry the settlement
    // currency: DEGEN/USDT:USDT, not DEGEN/USDT.
    call: (exchange) => exchange.watchPositions(),
    streams: {
      [account]: [
        ...loggedIn(account),
        subscribes(ofSwaps('positions')),
        push(ofSwaps('positions'), [{ ...position('long', '2'), instId: 'DEGENUSDT' }]),
      ],
    },
    returns: [{ symbol: 'DEGEN/USDT:USDT' }],
  },
  'a position that a snapshot no longer lists is closed': {
    // The second snapshot has no short position. It is still returned, with 0 contracts, so that
    // the caller learns of its end.
    call: async (exchange) => [
      await sizesOf(exchange.watchPositions()),
      await sizesOf(exchange.watchPositions([swap])),
    ],
    streams: {
      [account]: [
        ...loggedIn(account),
        subscribes(ofSwaps('positions')),
        push(ofSwaps('positions'), [position('long', '2'), position('short', '1')]),
        push(ofSwaps('positions'), [position('long', '3')]),
      ],
    },
    returns: [
      ['long 2', 'short 1'],
      ['long 3', 'short 0'],
    ],
  },
});

/**
 * 46 markets are one more than the 45 that go into a message here.
 */
const many = Array.from({ length: 46 }, (_, place) => ({ id: `C${place}USDT`, symbol: `C${place}/USDT` }));
const tickerOf = ({ id }: Dict) => classic('ticker', 'SPOT', id);

testStreams(bitget, credentials, many, {
  'a long list goes out in messages that the exchange takes': {
    // The 46th subscription goes out in a second message. One ticker is enough to resolve the
    // call, and the result holds that ticker alone.
    call: (exchange) => exchange.watchTickers(many.map(({ symbol }) => symbol)),
    streams: {
      [open]: [
        { sends: { op: 'subscribe', args: many.slice(0, 45).map(tickerOf) } },
        subscribes(tickerOf(many[45]!)),
        push(tickerOf(many[45]!), [{ lastPr: '1' }]),
      ],
    },
    returns: { 'C45/USDT': { last: 1 } },
  },
});
