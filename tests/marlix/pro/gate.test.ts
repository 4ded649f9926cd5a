/*
 * Drives the gate client over its spot, perpetual, delivery and options connections with scripted
 * frames, some scenarios adding REST answers through `dialogue`. Three kinds of traffic are
 * covered: public subscriptions, subscriptions signed one by one, and order requests that need a
 * login first. Requests are matched to replies by id, while pushed data is told apart by address,
 * channel and content. Expected signatures are computed here with the same secret and time the
 * client is given, so a change in what is signed or in its order makes the script fail.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import type { Dict, Position } from '../../../marlix/base/records.ts';
import { gate } from '../../../marlix/pro/gate/index.ts';
import { bidsAfterChange, bidsDown } from '../bookWindow.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const spotUrl = 'wss://api.gateio.ws/ws/v4/';
/**
 * The path holds the settlement currency, with `delivery/` before it for dated contracts, so one
 * client may have several contract connections open.
 */
const contractUrl = (path: string) => `wss://fx-ws.gateio.ws/v4/ws/${path}`;
const [spot, swap, inverse] = ['BTC/USDT', 'BTC/USDT:USDT', 'BTC/USD:BTC'];
/**
 * The symbol writes the year with two digits and the id with four.
 */
const [option, optionId] = ['BTC/USDT:USDT-250328-60000-C', 'BTC_USDT-20250328-60000-C'];
const precision = { amount: 1, price: 0.1 };
/**
 * The pair and the perpetual share the id BTC_USDT, so the id alone never settles which market a
 * frame belongs to. The contract size of 0.01 enters the liquidation amounts below.
 */
const markets = [
  { id: 'BTC_USDT', symbol: spot, precision },
  { id: 'BTC_USDT', symbol: swap, settleId: 'usdt', contractSize: 0.01, precision },
  { id: 'BTC_USD', symbol: inverse, settleId: 'btc', contractSize: 1, precision },
  { id: optionId, symbol: option, precision },
];

/**
 * Gate counts in whole seconds here, while `now` is in milliseconds.
 */
const time = Math.floor(now / 1000);
const hmac = (text: string) => createHmac('sha512', 'secret').update(text).digest('hex');
/**
 * The client picks the numbers of its subscriptions; replies copy them from the sent frame.
 */
const id = expect.any(Number);

const subscribes = (channel: string, ...payload: string[]) => ({
  sends: { id, time, channel, event: 'subscribe', payload },
});
/**
 * Channel, event and time are signed, but the payload is not. It can be left out altogether, as
 * for `spot.balances`.
 */
const subscribesSigned = (channel: string, payload?: string[]) => {
  const auth = {
    method: 'api_key',
    KEY: 'key',
    SIGN: hmac(`channel=${channel}&event=subscribe&time=${time}`),
  };
  return { sends: { id, time, channel, event: 'subscribe', auth, payload } };
};
/**
 * Pushed frames have no request id, so the client can route them only by channel and content.
 */
const push = (channel: string, result: unknown) => ({
  gets: { channel, event: 'update', error: null, result },
});

/**
 * Order requests sign four lines: the word api, the channel, the parameters as JSON and the time.
 * JSON keeps the order of keys, so `req_param` must be written here in the order the client builds
 * it, or the signature differs. What is passed as `more` is sent next to the parameters and is not
 * signed.
 */
const asks = (channel: string, req_param: Dict, more?: Dict, req_id = expect.any(String)) => {
  const signature = hmac(`api\n${channel}\n${JSON.stringify(req_param)}\n${time}`);
  // The time is text inside the payload but a number in the outer frame.
  const payload = { req_id, timestamp: String(time), api_key: 'key', signature, req_param, ...more };
  return { sends: { id: req_id, time, channel, event: 'api', payload } };
};
/**
 * The reply echoes the id of the request. With `ack` true it merely says that the request has
 * arrived, and the call must go on waiting.
 */
const answer = (data: Dict, ack = false) => ({ gets: (sent: Dict) => ({ request_id: sent.id, ack, data }) });
/**
 * A login uses a fixed id instead of a generated one, and its signature covers an empty object of
 * parameters.
 */
const login = (type: string) => asks(`${type}.login`, {}, {}, 'authenticated');
const loggedIn = (type: string) => [login(type), answer({ result: { uid: '7' } })];

const updates = 'futures.order_book_update';
/**
 * `U` and `u` are the first and last change a frame contains, so the next frame has to start at
 * `u` + 1. Sizes are numbers here, not text.
 */
const update = (U: number, u: number, p: string, s: number, more?: Dict) =>
  push(updates, { s: 'BTC_USDT', t: now, U, u, b: [{ p, s }], a: [], ...more });
const levels = (side: string[]) => side.map((level) => level.split(' '));
/**
 * `more` is spread last, so it can replace the channel name in `s` as well as add `full` or `U`.
 */
const obu = (u: number, b: string[][], more?: Dict) =>
  push('spot.obu', { s: 'ob.BTC_USDT.400', u, b, ...more });
/**
 * Writes each level as price and size, so a whole side can be compared as short strings.
 */
const bidsOf = async (call: Promise<Dict>) => (await call).bids.map((level: number[]) => level.join(' '));

/**
 * Always concerns the inverse contract. The sign of `size` gives the side only in single mode;
 * `dual_long` names it outright.
 */
const position = (mode: string, size: number) =>
  push('futures.positions', [{ contract: 'BTC_USD', mode, size }]);
const sidesOf = async (call: Promise<Position[]>) =>
  (await call).map((held) => `${held.side} ${held.contracts}`);

/**
 * An entry joins as currency, comma, amount, so 5 USDT and 3 BTC read as "USDT,5 BTC,3".
 */
const totalsOf = async (call: Promise<Dict>) => Object.entries((await call).total).join(' ');

/**
 * The uid is needed because private contract and options channels expect it as the first item of
 * their payload.
 */
const credentials = { apiKey: 'key', secret: 'secret', uid: '7' };

testStreams(gate, credentials, markets, {
  'a spot book begins with a full frame, and ends as it was subscribed': {
    // Frame 9 comes before any full frame and is dropped. The second frame numbered 10 is a repeat
    // and is skipped. Frame 11 is full but belongs to the channel with 50 levels, so it must not
    // replace this book. Frame 12 has no `U` that would show a gap and is applied. The unwatch
    // call names no depth, yet it has to end the 400 channel that was opened.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(spot, 400)),
      await bidsOf(exchange.watchOrderBook(spot, 400)),
      await exchange.unWatchOrderBook(spot),
    ],
    streams: {
      [spotUrl]: [
        subscribes('spot.obu', 'ob.BTC_USDT.400'),
        obu(9, [['1', '1']]),
        obu(10, [['99', '1']], { full: true }),
        obu(10, [['2', '1']]),
        obu(11, [['3', '1']], { s: 'ob.BTC_USDT.50', full: true }),
        obu(12, [['98', '2']]),
        { sends: { id, time, channel: 'spot.obu', event: 'unsubscribe', payload: ['ob.BTC_USDT.400'] } },
        { gets: (sent) => ({ id: sent.id, channel: 'spot.obu', event: 'unsubscribe' }) },
      ],
    },
    returns: [['99 1'], ['99 1', '98 2'], true],
  },
  'a spot book has as many levels as its channel says': {
    // Without a limit the channel of 50 levels is used. Bids run from 1000 to 951; 1001 enters,
    // 951 drops out, and 952 is the last of 50.
    call: (exchange) => bidsAfterChange(() => exchange.watchOrderBook(spot)),
    streams: {
      [spotUrl]: [
        subscribes('spot.obu', 'ob.BTC_USDT.50'),
        obu(10, levels(bidsDown(50)), { s: 'ob.BTC_USDT.50', full: true }),
        obu(11, [['1001', '1']], { s: 'ob.BTC_USDT.50' }),
      ],
    },
    returns: [50, 1001, 952],
  },
  'a spot book is given up at a gap, and only a new subscription brings the next': {
    // The book stands at 10 and the next frame starts at 12, so change 11 is missing. The waiting
    // call fails and the client unsubscribes, since only a fresh subscription brings another full
    // frame. Bid 98 from the broken frame must not appear later.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(spot, 400)),
      await failureOf(exchange.watchOrderBook(spot, 400)),
      await bidsOf(exchange.watchOrderBook(spot, 400)),
    ],
    streams: {
      [spotUrl]: [
        subscribes('spot.obu', 'ob.BTC_USDT.400'),
        obu(10, [['99', '1']], { full: true }),
        obu(14, [['98', '1']], { U: 12 }),
        { sends: { id, time, channel: 'spot.obu', event: 'unsubscribe', payload: ['ob.BTC_USDT.400'] } },
        subscribes('spot.obu', 'ob.BTC_USDT.400'),
        obu(20, [['97', '1']], { full: true }),
      ],
    },
    returns: [['99 1'], expect.stringMatching(/^ChecksumError/), ['97 1']],
  },
  'a contract book joins its parked updates to a snapshot, and is given up at a gap': {
    // A limit of 60 is raised to 100, both in the channel and in the REST request. Updates that
    // arrive before the snapshot are parked. With snapshot id 100, the frame 95 to 99 is too old,
    // while 100 to 104 contains change 101 and is joined. The frame starting at 107 leaves out 105
    // and 106, so the book is given up. The rebuilt one starts from the snapshot and sets 99 to 5,
    // with no trace of 98. Sizes stay in contracts.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(swap, 60)),
      await failureOf(exchange.watchOrderBook(swap, 60)),
      await bidsOf(exchange.watchOrderBook(swap)),
    ],
    dialogue: {
      'GET /api/v4/futures/usdt/order_book?contract=BTC_USDT&limit=100&with_id=true': {
        id: 100,
        bids: [{ p: '99', s: 1 }],
        asks: [],
      },
    },
    streams: {
      [contractUrl('usdt')]: [
        subscribes(updates, 'BTC_USDT', '100ms', '100'),
        update(95, 99, '1', 1),
        update(100, 104, '98', 2),
        { answers: 'GET /api/v4/futures/usdt/order_book?*' },
        update(107, 109, '97', 1),
        subscribes(updates, 'BTC_USDT', '100ms', '100'),
        update(101, 101, '99', 5),
      ],
    },
    returns: [['99 1', '98 2'], expect.stringMatching(/^ChecksumError/), ['99 5']],
  },
  'a whole book in the stream takes the place of the one before': {
    // The frame from 150 to 160 does not follow 101, but being full it is no gap. It replaces the
    // book, so 99 and 98 vanish instead of being merged. Counting then continues from its end, and
    // 161 is accepted.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(swap)),
      await bidsOf(exchange.watchOrderBook(swap)),
      await bidsOf(exchange.watchOrderBook(swap)),
    ],
    dialogue: {
      'GET /api/v4/futures/usdt/order_book?contract=BTC_USDT&limit=100&with_id=true': {
        id: 100,
        bids: [{ p: '99', s: 1 }],
        asks: [],
      },
    },
    streams: {
      [contractUrl('usdt')]: [
        subscribes(updates, 'BTC_USDT', '100ms', '100'),
        update(100, 101, '98', 2),
        { answers: 'GET /api/v4/futures/usdt/order_book?*' },
        update(150, 160, '97', 1, { full: true }),
        update(161, 161, '96', 3),
      ],
    },
    returns: [['99 1', '98 2'], ['97 1'], ['97 1', '96 3']],
  },
  'the channel tells a perpetual from its pair, and a week comes as "7d"': {
    // All three calls share one connection, and results carry the perpetual's symbol although the
    // pair has the same id. The candle's name joins timeframe and id with an underscore that also
    // occurs inside the id, so only the first one separates them. Times come in seconds: 60
    // becomes 60_000.
    call: (exchange) =>
      Promise.all([
        exchange.watchTicker(swap),
        exchange.watchBidsAsks([swap]),
        exchange.watchOHLCV(swap, '1w'),
      ]),
    streams: {
      [contractUrl('usdt')]: [
        subscribes('futures.tickers', 'BTC_USDT'),
        subscribes('futures.book_ticker', 'BTC_USDT'),
        subscribes('futures.candlesticks', '7d', 'BTC_USDT'),
        push('futures.tickers', [{ contract: 'BTC_USDT', last: '100' }]),
        push('futures.book_ticker', { s: 'BTC_USDT', b: '99', A: 3 }),
        push('futures.candlesticks', [{ n: '7d_BTC_USDT', t: 60, o: '1', h: '4', l: '1', c: '2', v: 5 }]),
      ],
    },
    returns: [{ symbol: swap, last: 100 }, { [swap]: { bid: 99, askVolume: 3 } }, [[60_000, 1, 4, 1, 2, 5]]],
  },
  'options have tickers and candles in channels of their own names': {
    // Options identify a ticker by `name` and its best bid by `bid1_price`, unlike the contract
    // channels.
    call: (exchange) => Promise.all([exchange.watchTicker(option), exchange.watchOHLCV(option)]),
    streams: {
      'wss://op-ws.gateio.live/v4/ws': [
        subscribes('options.contract_tickers', optionId),
        subscribes('options.contract_candlesticks', '1m', optionId),
        push('options.contract_tickers', { name: optionId, last_price: '100', bid1_price: '99' }),
        push('options.contract_candlesticks', [
          { n: `1m_${optionId}`, t: 60, o: '1', h: '4', l: '1', c: '2', v: 5 },
        ]),
      ],
    },
    returns: [{ symbol: option, last: 100, bid: 99 }, [[60_000, 1, 4, 1, 2, 5]]],
  },
  'all that options stream comes over one connection, in the sandbox, too': {
    // The balance uses the connection the ticker opened. The inverse subtype has no effect for
    // options, and since the frame names no currency, 60.5 is counted as USDT.
    call: async (exchange) => {
      // Has to come before the first watch call, because the mode decides which address is opened.
      exchange.setSandboxMode(true);
      return [
        await exchange.watchTicker(option),
        await totalsOf(exchange.watchBalance({ type: 'option', subType: 'inverse' })),
      ];
    },
    streams: {
      'wss://ws-testnet.gate.com/v4/ws/options': [
        subscribes('options.contract_tickers', optionId),
        push('options.contract_tickers', { name: optionId, last_price: '100' }),
        subscribesSigned('options.balances', ['7']),
        push('options.balances', [{ balance: 60.5, time_ms: now }]),
      ],
    },
    returns: [{ symbol: option, last: 100 }, 'USDT,60.5'],
  },
  'candles of a pair tell their volume in coins': {
    // Spot candles carry two volumes. The result takes 5 from `a`, not 10 from `v`, whereas
    // contract candles above take `v`. The time is text here and still has to become 60_000.
    call: (exchange) => exchange.watchOHLCV(spot),
    streams: {
      [spotUrl]: [
        subscribes('spot.candlesticks', '1m', 'BTC_USDT'),
        push('spot.candlesticks', {
          n: '1m_BTC_USDT',
          t: '60',
          o: '1',
          h: '4',
          l: '1',
          c: '2',
          v: '10',
          a: '5',
        }),
      ],
    },
    returns: [[60_000, 1, 4, 1, 2, 5]],
  },
  'a refused subscription fails its own call only': {
    // A reply function receives the sent frames with the newest first, so `orders`, sent before
    // trades, is the second argument. The refusal bears that id and must leave the trades call
    // waiting until its own data arrives. Cost is 2 × 9 = 18.
    call: (exchange) => Promise.all([failureOf(exchange.watchOrders(spot)), exchange.watchTrades(spot)]),
    streams: {
      [spotUrl]: [
        subscribesSigned('spot.orders', ['BTC_USDT']),
        subscribes('spot.trades', 'BTC_USDT'),
        { gets: (_trades, orders) => ({ id: orders.id, event: 'subscribe', error: { code: 4 } }) },
        push('spot.trades', { id: 5, currency_pair: 'BTC_USDT', side: 'sell', amount: '2', price: '9' }),
      ],
    },
    returns: [expect.stringMatching(/^AuthenticationError/), [{ id: '5', symbol: spot, cost: 18 }]],
  },
  'the event of an order tells its status': {
    // A finished order is closed when nothing is left and canceled when 3 of 3 remain; an update
    // keeps it open. The fourth order belongs to another contract and is left out of the result.
    call: async (exchange) => (await exchange.watchOrders(swap)).map(({ status }) => status),
    streams: {
      [contractUrl('usdt')]: [
        subscribesSigned('futures.orders', ['7', 'BTC_USDT']),
        push('futures.orders', [
          { id: 1, contract: 'BTC_USDT', size: 3, event: 'update', finish_as: '_update' },
          { id: 2, contract: 'BTC_USDT', size: 3, event: 'finish', left: '0' },
          { id: 3, contract: 'BTC_USDT', size: 3, event: 'finish', left: '3' },
          { id: 4, contract: 'ETH_USDT', size: 3, event: 'put' },
        ]),
      ],
    },
    returns: ['open', 'closed', 'canceled'],
  },
  'each address has a balance of its own, which comes with all changes of a frame': {
    // Where a spot entry has no total, it is 4 available + 1 frozen = 5. Contract frames name no
    // currency, so it follows from the address: `delivery/btc` gives BTC, `usdt` gives USDT. Both
    // spot currencies must be stored before the waiter is served, or the first result would lack
    // BTC.
    call: async (exchange) => [
      await totalsOf(exchange.watchBalance()),
      await totalsOf(exchange.watchBalance({ type: 'future', subType: 'inverse' })),
      await totalsOf(exchange.watchBalance({ type: 'swap' })),
    ],
    streams: {
      [spotUrl]: [
        subscribesSigned('spot.balances'),
        push('spot.balances', [
          { currency: 'USDT', available: '4', freeze: '1' },
          { currency: 'BTC', total: '3' },
        ]),
      ],
      [contractUrl('delivery/btc')]: [
        subscribesSigned('futures.balances', ['7']),
        push('futures.balances', [{ balance: 2 }]),
      ],
      [contractUrl('usdt')]: [
        subscribesSigned('futures.balances', ['7']),
        push('futures.balances', [{ balance: 30 }]),
      ],
    },
    returns: ['USDT,5 BTC,3', 'BTC,2', 'USDT,30'],
  },
  'positions begin with those of their currency; one side empties alone, and a single one turns': {
    // The REST answer gives long 3 and short 2, and the size of 0 is left out. In dual mode the
    // long empties without touching the short. A single position of 4 then replaces both sides, so
    // the old short is reported as 0 along with the new long. A final size of 0 has no sign, so
    // the side stays long.
    call: async (exchange) => {
      const next = () => sidesOf(exchange.watchPositions([inverse]));
      return [await next(), await next(), await next(), await next()];
    },
    dialogue: {
      'GET /api/v4/futures/btc/positions': [3, -2, 0].map((size) => ({ contract: 'BTC_USD', size })),
    },
    streams: {
      [contractUrl('btc')]: [
        subscribesSigned('futures.positions', ['7', '!all']),
        position('dual_long', 0),
        position('single', 4),
        position('single', 0),
      ],
    },
    returns: [['long 3', 'short 2'], ['long 0'], ['short 0', 'long 4'], ['long 0']],
  },
  'a waiter gets all its liquidations of a frame': {
    // Contracts are the part already liquidated: 30 - 10 = 20. In base that is 20 × 0.01 = 0.2,
    // and at a price of 100 it is 20 in quote. Both entries of the frame arrive in a single
    // result.
    call: (exchange) => exchange.watchMyLiquidations(swap),
    streams: {
      [contractUrl('usdt')]: [
        subscribesSigned('futures.liquidates', ['7', 'BTC_USDT']),
        push('futures.liquidates', [
          { contract: 'BTC_USDT', size: -30, left: -10, fill_price: 100, time_ms: now },
          { contract: 'BTC_USDT', size: 5, left: 0, fill_price: 100, time_ms: now },
        ]),
      ],
    },
    returns: [{ contracts: 20, baseValue: 0.2, quoteValue: 20 }, { contracts: 5 }],
  },
  'orders share a login; an acknowledgement is no answer, and a refusal has the class of its label': {
    // A sell of 2 is sent as size -2, and the client's id gets the prefix `t-`. The first reply is
    // only an acknowledgement; resolving on it would return an order without its id. The login
    // appears once, before the first request, and serves all three. With `unifiedAccount` set to
    // false, no REST request is needed to learn the kind of account.
    call: async (exchange) => [
      await exchange.createOrderWs(swap, 'limit', 'sell', 2, 100, { clientOrderId: 'a' }),
      await failureOf(exchange.cancelOrderWs('9', swap)),
      await exchange.fetchOpenOrdersWs(swap),
    ],
    settings: { options: { unifiedAccount: false } },
    streams: {
      [contractUrl('usdt')]: [
        ...loggedIn('futures'),
        asks(
          'futures.order_place',
          { contract: 'BTC_USDT', size: -2, price: '100', settle: 'usdt', text: 't-a' },
          { req_header: { 'X-Gate-Channel-Id': 'marlix' } },
        ),
        answer({ result: { req_id: '2' } }, true),
        answer({ result: { id: 9, contract: 'BTC_USDT', size: -2, status: 'open' } }),
        asks('futures.order_cancel', { contract: 'BTC_USDT', settle: 'usdt', order_id: '9' }),
        answer({ errs: { label: 'ORDER_NOT_FOUND' } }),
        asks('futures.order_list', { contract: 'BTC_USDT', status: 'open', limit: 1000 }),
        answer({ result: [{ id: 8, contract: 'BTC_USDT', size: 1 }] }),
      ],
    },
    returns: [{ id: '9', side: 'sell' }, 'OrderNotFound: {"label":"ORDER_NOT_FOUND"}', [{ id: '8' }]],
  },
  'after a refused login the next call logs in again, and names the kind of account': {
    // The second call sends a new login instead of reusing the failed one. Here the option is not
    // set, so the kind of account is read through REST, and `multi_currency` leads to `unified` in
    // the request.
    call: async (exchange) => [
      await failureOf(exchange.cancelAllOrdersWs(spot)),
      await exchange.cancelAllOrdersWs(spot),
    ],
    dialogue: {
      'GET /api/v4/account/detail': { key: { mode: 1 } },
      'GET /api/v4/unified/unified_mode': { mode: 'multi_currency' },
    },
    streams: {
      [spotUrl]: [
        login('spot'),
        answer({ errs: { label: 'INVALID_KEY' } }),
        ...loggedIn('spot'),
        asks('spot.order_cancel_cp', { account: 'unified', currency_pair: 'BTC_USDT' }),
        answer({ result: [] }),
      ],
    },
    returns: ['AuthenticationError: {"label":"INVALID_KEY"}', []],
  },
  'what would hit other orders, or has no address, is not sent': {
    // With no streams scripted, every call has to fail before a frame goes out. Dropping the
    // trigger flag instead would cancel or look up ordinary orders. `stop` is treated like
    // `trigger` and named so in the message.
    call: async (exchange) => {
      // Takes away the uid that the shared credentials set, so the swap balance has nothing to put
      // in its payload.
      exchange.uid = undefined;
      // Results follow the order of the calls, whichever fails first.
      return Promise.all(
        [
          exchange.cancelAllOrdersWs(swap, { trigger: true }),
          exchange.cancelOrderWs('9', spot, { stop: true }),
          exchange.createOrderWs(swap, 'market', 'sell', 1, undefined, { stopLossPrice: 90 }),
          exchange.fetchOrderWs('9'),
          exchange.watchBalance({ type: 'swap' }),
        ].map(failureOf),
      );
    },
    streams: {},
    returns: [
      'NotSupported: gate cancelAllOrdersWs() does not support trigger orders',
      'NotSupported: gate cancelOrderWs() does not support trigger orders',
      expect.stringMatching(/^NotSupported: gate createOrderWs\(\)/),
      'ArgumentsRequired: gate fetchOrderWs() requires a symbol argument',
      'ArgumentsRequired: gate requires uid to subscribe',
    ],
  },
});
