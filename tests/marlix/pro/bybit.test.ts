/*
 * Checks the streaming calls of bybit and bybiteu against scripted connections. Under each stream
 * address a case lists its frames in order: `sends` is what the exchange object must send, `gets`
 * what it receives, and `returns` or `throws` is the outcome; a `dialogue` scripts REST requests
 * in the same way. Request ids come from one count per exchange object, shared by its connections
 * and also spent on logins and pings, so an added or moved request shifts the ids of those behind
 * it. Expected objects name just the members that matter to their case.
 */
import { createHmac, generateKeyPairSync, sign } from 'node:crypto';
import { expect } from 'vitest';
import { NotSupported } from '../../../marlix/base/errors.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { bybit } from '../../../marlix/pro/bybit/index.ts';
import { bybiteu } from '../../../marlix/pro/bybiteu.ts';
import { classic, credentials, listed, markets, unified } from '../exchanges/bybit/fixtures.ts';
import { bidsAfterChange, bidsDown } from '../bookWindow.ts';
import { failureOf, inTurn, now, reply, testStreams } from '../streamingHarness.ts';

/**
 * Spot and linear markets both use the id BTCUSDT, so the address of a stream is what tells
 * BTC/USDT from BTC/USDT:USDT. A frame listed under the wrong address would concern another
 * market.
 */
const spot = 'wss://stream.bybit.com/v5/public/spot';
const linear = 'wss://stream.bybit.com/v5/public/linear';
const inverse = 'wss://stream.bybit.com/v5/public/inverse';
/**
 * Orders, executions, positions and wallets arrive here once a login has succeeded. Order requests
 * go to the next address, which needs a login of its own.
 */
const account = 'wss://stream.bybit.com/v5/private';
const trade = 'wss://stream.bybit.com/v5/trade';
const swap = 'BTC/USDT:USDT';
/**
 * Stamped on each frame that `push` builds, so a result with `timestamp: ts` has taken its time
 * from the frame and not from the clock.
 */
const ts = 1735787045000;

const subscribes = (req_id: number, ...args: string[]) => ({ sends: { op: 'subscribe', req_id, args } });
const unsubscribes = (req_id: number, ...args: string[]) => ({ sends: { op: 'unsubscribe', req_id, args } });
/**
 * Builds the answer from the request it replies to, so one constant serves for any id. The id goes
 * out as a number and comes back as a string (3 becomes '3'), and the two must still be matched.
 */
const confirmed = { gets: ({ op, req_id }: Dict) => ({ success: true, op, req_id: String(req_id) }) };
/**
 * This kind of answer carries no request id. What succeeded or failed can be told only from the
 * topic names in `data`.
 */
const answersByTopic = (data: Dict) => ({ gets: { success: true, type: 'COMMAND_RESP', data } });
const push = (topic: string, data: unknown, type = 'snapshot') => ({ gets: { topic, type, ts, data } });
/**
 * Turns '100 1' into ['100', '1']: price and size stay strings, as the stream delivers them, while
 * the expected books hold numbers.
 */
const levels = (side: string[]) => side.map((level) => level.split(' '));
/**
 * The depth is part of the topic, so books of 1, 50 and 200 levels for one market are separate
 * streams. A size of 0 in a delta removes the price.
 */
const book = (depth: number, type: string, b: string[], a: string[] = []) =>
  push(`orderbook.${depth}.BTCUSDT`, { s: 'BTCUSDT', b: levels(b), a: levels(a) }, type);
/**
 * Joining the levels into strings fixes what the book held at that moment. Later deltas can't
 * alter a result that a case has already collected.
 */
const bidsOf = async (call: Promise<Dict>) => (await call).bids.map((level: number[]) => level.join(' '));

const [callId, putId] = ['BTC-27JUN25-60000-C', 'BTC-27JUN25-60000-P'];
const put = 'BTC/USDC:USDC-250627-60000-P';
/**
 * Eleven coins, one more than fits into a single spot subscription, so that the list has to be
 * split.
 */
const coins = 'ABCDEFGHIJK'.split('');
const moreMarkets = [
  ...markets,
  { id: putId, symbol: put },
  ...coins.map((coin) => ({ id: `${coin}USDT`, symbol: `${coin}/USDT` })),
];

/**
 * Kept as a string because the same text is both signed and sent. The comparison holds only while
 * the exchange object reads `now` as the current time.
 */
const expires = String(now + 10_000);
const signature = createHmac('sha256', credentials.secret).update(`GET/realtime${expires}`).digest('hex');
const login = { sends: { op: 'auth', args: ['key', expires, signature] } };
/**
 * Success is spelled `success: true` on this stream, while the trade stream may answer with
 * `retCode: 0`. Cases for both forms are below, and either must count as logged in.
 */
const loggedIn = [login, { gets: { op: 'auth', success: true, ret_msg: '' } }];

/**
 * The key pair is new in each run, so the expected signature has to be computed here and can't be
 * a fixed text.
 */
const { privateKey } = generateKeyPairSync('rsa', { modulusLength: 1024 });
const pem = privateKey.export({ type: 'pkcs8', format: 'pem' });
/**
 * Node signs with PKCS#1 v1.5 padding by default for RSA keys, which is deterministic: the same
 * key and text give the same bytes, so the frame can be compared exactly. The result is base64,
 * where the HMAC above is hex.
 */
const signatureWithKey = sign('sha256', Buffer.from(`GET/realtime${expires}`), privateKey).toString('base64');

const position = (symbol: string, side: string, size: string) => ({ symbol, side, size, positionIdx: 0 });
/**
 * Reduces each position to one line such as 'BTC/USDT:USDT long 2'. A position that has ended
 * still shows, with 0 contracts.
 */
const sizesOf = async (call: Promise<Dict[]>) =>
  (await call).map(({ symbol, side, contracts }) => `${symbol} ${side} ${contracts}`);

const header = { 'X-BAPI-TIMESTAMP': String(now), 'X-BAPI-RECV-WINDOW': '5000' };
/**
 * Order requests carry their id as the string `reqId`, not as the number `req_id` of
 * subscriptions, yet both draw on the same count: after a login has taken 1, the first order is
 * '2'.
 */
const orders = (op: string, reqId: string, request: Dict) => ({
  sends: { op, reqId, header, args: [{ symbol: 'BTCUSDT', category: 'spot', ...request }] },
});
const purchase = (qty: string) => ({ side: 'Buy', orderType: 'Limit', qty, price: '100' });

// Credentials and unified account options apply to each case, and `settings` of a case are laid
// over them: the private key case replaces only `secret`, and its login still sends 'key'.
testStreams(bybit, { ...credentials, ...unified }, moreMarkets, {
  'the best prices leave a deeper book alone, which ends at the depth that it has': {
    // The delta that comes before any snapshot is ignored, so the first result has no bid at 1.
    // The snapshot of depth 1 leaves the deeper book alone; the next delta removes 100 and adds
    // 98, which gives '99 2' and '98 4'. Both calls to end the book return true, but just one
    // frame goes out, and it names depth 200 although the calls ask for 50 or for no depth.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(swap, 200)),
      await exchange.watchBidsAsks([swap]),
      await bidsOf(exchange.watchOrderBook(swap, 200)),
      await exchange.unWatchOrderBook(swap, { limit: 50 }),
      await exchange.unWatchOrderBook(swap),
    ],
    streams: {
      [linear]: [
        subscribes(1, 'orderbook.200.BTCUSDT'),
        book(200, 'delta', ['1 1']),
        book(200, 'snapshot', ['100 1', '99 2'], ['101 3']),
        subscribes(2, 'orderbook.1.BTCUSDT'),
        book(1, 'snapshot', ['100 1'], ['101 3']),
        book(200, 'delta', ['100 0', '98 4']),
        unsubscribes(3, 'orderbook.200.BTCUSDT'),
        confirmed,
      ],
    },
    returns: [
      ['100 1', '99 2'],
      { [swap]: { bid: 100, bidVolume: 1, ask: 101, askVolume: 3, timestamp: ts } },
      ['99 2', '98 4'],
      true,
      true,
    ],
  },
  'a book of one level joins the best prices without a subscription of its own': {
    call: async (exchange) => {
      // This call must come first: it opens the topic of depth 1 that the book below then shares.
      await exchange.watchBidsAsks(['BTC/USDT']);
      // No second subscription may go out here. The bid has size 2 from the delta, while the ask
      // is still the one of the snapshot.
      return exchange.watchOrderBook('BTC/USDT', 1);
    },
    streams: {
      [spot]: [
        subscribes(1, 'orderbook.1.BTCUSDT'),
        book(1, 'snapshot', ['100 1'], ['101 3']),
        book(1, 'delta', ['100 2']),
      ],
    },
    returns: { symbol: 'BTC/USDT', bids: [[100, 2]], asks: [[101, 3]] },
  },
  'a book keeps as many levels as were subscribed': {
    // Without a limit the depth is 50. The new bid at 1001 would make 51 levels, so the lowest is
    // dropped: 50 remain, from 1001 down to 952.
    call: (exchange) => bidsAfterChange(() => exchange.watchOrderBook(swap)),
    streams: {
      [linear]: [
        subscribes(1, 'orderbook.50.BTCUSDT'),
        book(50, 'snapshot', bidsDown(50)),
        book(50, 'delta', ['1001 1']),
      ],
    },
    returns: [50, 1001, 952],
  },
  'a book that has missed a frame is unsubscribed, so that the next call gets a snapshot': {
    // The cut-off JSON could have been a change to the book, so the book can no longer be relied
    // on. The waiting call fails, the topic is unsubscribed without being asked for, and the third
    // call subscribes afresh. Its result is '90 1' alone, with nothing left of the old bid at 100.
    // `oddFrames` accounts for the one unreadable frame.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(swap)),
      await failureOf(exchange.watchOrderBook(swap)),
      await bidsOf(exchange.watchOrderBook(swap)),
    ],
    streams: {
      [linear]: [
        subscribes(1, 'orderbook.50.BTCUSDT'),
        book(50, 'snapshot', ['100 1']),
        { gets: '{"topic":"orderbook.50.BT' },
        unsubscribes(2, 'orderbook.50.BTCUSDT'),
        confirmed,
        subscribes(3, 'orderbook.50.BTCUSDT'),
        book(50, 'snapshot', ['90 1']),
      ],
    },
    oddFrames: 1,
    returns: [['100 1'], expect.stringMatching(/^BadResponse/), ['90 1']],
  },
  'a running book does not stand in for another address, or for a depth that the category lacks': {
    call: async (exchange) => {
      // The result doesn't matter; the call only leaves a book running at the live address.
      await exchange.watchOrderBook(swap);
      // Has to follow the first call, because it changes the address that later calls use. The
      // same topic is then subscribed again on the test network, with id 2 since the count goes
      // on.
      exchange.setSandboxMode(true);
      // The limit of 500 is refused before anything is sent, although a book of 50 levels is
      // running for this market.
      return [
        await bidsOf(exchange.watchOrderBook(swap)),
        await failureOf(exchange.watchOrderBook(swap, 500)),
      ];
    },
    streams: {
      [linear]: [subscribes(1, 'orderbook.50.BTCUSDT'), book(50, 'snapshot', ['100 1'])],
      [linear.replace('stream', 'stream-testnet')]: [
        subscribes(2, 'orderbook.50.BTCUSDT'),
        book(50, 'snapshot', ['90 1']),
      ],
    },
    returns: [
      ['90 1'],
      'BadRequest: bybit watchOrderBookForSymbols(): for swap markets limit can be one of: [1,50,200,1000]',
    ],
  },
  'a refused subscription is tried again, and a ticker keeps what a change leaves out': {
    // The refusal must not leave the topic marked as subscribed, or the second call would wait
    // without sending anything. The delta brings just the last price of 101, so the high of 120 in
    // the third result comes from the snapshot before it.
    call: async (exchange) => [
      await failureOf(exchange.watchTicker(swap)),
      await exchange.watchTicker(swap),
      await exchange.watchTicker(swap),
    ],
    streams: {
      [linear]: [
        subscribes(1, 'tickers.BTCUSDT'),
        { gets: { success: false, ret_msg: 'error:handler not found', req_id: '1', op: 'subscribe' } },
        subscribes(2, 'tickers.BTCUSDT'),
        push('tickers.BTCUSDT', { symbol: 'BTCUSDT', lastPrice: '100', highPrice24h: '120' }),
        push('tickers.BTCUSDT', { symbol: 'BTCUSDT', lastPrice: '101' }, 'delta'),
      ],
    },
    returns: [
      'ExchangeError: bybit error:handler not found',
      { symbol: swap, last: 100 },
      { symbol: swap, last: 101, high: 120, timestamp: ts },
    ],
  },
  'trades, candles and liquidations come from the address of their category': {
    // One hour is asked for as 60, in minutes. The candle of the inverse market takes its volume
    // from `turnover` (5), not from `volume` (9). A liquidation with 'Buy' is reported as a sell,
    // whereas the side of a trade is kept. The ids 1 to 3 run on across the three connections.
    call: async (exchange) => [
      await exchange.watchTrades('BTC/USDT', undefined, undefined, { type: 'spot' }),
      await exchange.watchOHLCV('BTC/USD:BTC', '1h'),
      await exchange.watchLiquidations(swap),
    ],
    streams: {
      [spot]: [
        subscribes(1, 'publicTrade.BTCUSDT'),
        push('publicTrade.BTCUSDT', [{ i: 't1', T: ts, s: 'BTCUSDT', S: 'Sell', p: '100', v: '2' }]),
      ],
      [inverse]: [
        subscribes(2, 'kline.60.BTCUSD'),
        push('kline.60.BTCUSD', [{ start: ts, open: 1, high: 4, low: 1, close: 2, volume: 9, turnover: 5 }]),
      ],
      [linear]: [
        subscribes(3, 'allLiquidation.BTCUSDT'),
        push(
          'allLiquidation.BTCUSDT',
          ['1', '2'].map((v) => ({ T: ts, s: 'BTCUSDT', S: 'Buy', v, p: '100' })),
        ),
      ],
    },
    returns: [
      [{ id: 't1', symbol: 'BTC/USDT', side: 'sell', cost: 200, timestamp: ts }],
      [[ts, 1, 4, 1, 2, 5]],
      [{ symbol: swap, side: 'sell', contracts: 1 }, { contracts: 2 }],
    ],
  },
  'the options of one coin share a topic of trades, and a failed topic concerns those who wait for it': {
    call: async (exchange) => {
      // `map` gives an array of unknown length; the cast tells the type checker that there are
      // exactly two symbols.
      const [first, second] = ['C', 'P'].map((kind) => `BTC/USDC:USDC-250627-60000-${kind}`) as [
        string,
        string,
      ];
      // Both trade calls rest on the single topic publicTrade.BTC, and each gets only the trades
      // of its own option. Ending the first sends nothing, since the second still uses the topic;
      // the unsubscription goes out with the last one. In between, the refused order book fails
      // its own waiter, while the call for trades goes on waiting and receives t3.
      return [
        ...(await Promise.all([exchange.watchTrades(first), exchange.watchTrades(second)])),
        await exchange.unWatchTrades(first),
        ...(await Promise.all([exchange.watchTrades(second), failureOf(exchange.watchOrderBook(second))])),
        await exchange.unWatchTrades(second),
      ];
    },
    streams: {
      [linear.replace('linear', 'option')]: [
        subscribes(1, 'publicTrade.BTC'),
        push(
          'publicTrade.BTC',
          [callId, putId].map((s) => ({ s, i: s })),
        ),
        subscribes(2, `orderbook.100.${putId}`),
        answersByTopic({ failTopics: [`orderbook.100.${putId}`], successTopics: [] }),
        push('publicTrade.BTC', [{ s: putId, i: 't3' }]),
        unsubscribes(3, 'publicTrade.BTC'),
        answersByTopic({ failTopics: [], successTopics: ['publicTrade.BTC'] }),
      ],
    },
    returns: [
      [{ id: callId }],
      [{ id: putId }],
      true,
      [{ id: 't3' }],
      expect.stringMatching(/^ExchangeError/),
      true,
    ],
  },
  'a ticker of an option has its best prices, too': {
    // The topic names the full option, unlike the one for trades. Bid and ask are read from the
    // ticker frame itself, so no order book is subscribed for them.
    call: (exchange) => exchange.watchTicker(put),
    streams: {
      [linear.replace('linear', 'option')]: [
        subscribes(1, `tickers.${putId}`),
        push(`tickers.${putId}`, {
          symbol: putId,
          bidPrice: '5',
          bidSize: '2',
          askPrice: '10',
          askSize: '3',
        }),
      ],
    },
    returns: { symbol: put, bid: 5, bidVolume: 2, ask: 10, askVolume: 3 },
  },
  'a spot subscription names ten topics at most': {
    // The topics for A to J fill the first frame and K goes into a second one. The call returns
    // with the first ticker that arrives, so K is the only one in the result.
    call: (exchange) => exchange.watchTickers(coins.map((coin) => `${coin}/USDT`)),
    streams: {
      [spot]: [
        subscribes(1, ...coins.slice(0, 10).map((coin) => `tickers.${coin}USDT`)),
        subscribes(2, 'tickers.KUSDT'),
        push('tickers.KUSDT', { symbol: 'KUSDT', lastPrice: '100' }),
      ],
    },
    returns: { 'K/USDT': { last: 100 } },
  },
  'a refused login is tried again; then orders and trades come, but no payments of funding': {
    // The two logins take the ids 1 and 2, so the first subscription has 3. Both pushed orders
    // have the symbol BTCUSDT, and only `category` shows that o1 is spot and must be left out for
    // the swap. Execution e1 is dropped because its type is Funding, not a trade.
    call: async (exchange) => [
      await failureOf(exchange.watchOrders()),
      await exchange.watchOrders(swap),
      await exchange.watchMyTrades(),
    ],
    streams: {
      [account]: [
        login,
        { gets: { op: 'auth', retCode: 10004, retMsg: 'Invalid sign' } },
        ...loggedIn,
        subscribes(3, 'order'),
        push('order', [
          { category: 'spot', symbol: 'BTCUSDT', orderId: 'o1' },
          { category: 'linear', symbol: 'BTCUSDT', orderId: 'o2', orderStatus: 'New', qty: '2' },
        ]),
        subscribes(4, 'execution'),
        push('execution', [
          { category: 'linear', symbol: 'BTCUSDT', execId: 'e1', execType: 'Funding' },
          { category: 'linear', symbol: 'BTCUSDT', execId: 'e2', execType: 'Trade', execQty: '1' },
        ]),
      ],
    },
    returns: [
      expect.stringMatching(/^AuthenticationError/),
      [{ id: 'o2', status: 'open', amount: 2 }],
      [{ id: 'e2', symbol: swap, amount: 1 }],
    ],
  },
  'a private key signs the login too': {
    settings: { secret: pem },
    // A secret in PEM form switches the login from HMAC to an RSA signature; key, expiry and
    // signed text stay the same. With no symbol given, the spot order is returned as well.
    call: (exchange) => exchange.watchOrders(),
    streams: {
      [account]: [
        { sends: { op: 'auth', args: ['key', expires, signatureWithKey] } },
        { gets: { op: 'auth', success: true } },
        subscribes(2, 'order'),
        push('order', [{ category: 'spot', symbol: 'BTCUSDT', orderId: 'o1' }]),
      ],
    },
    returns: [{ id: 'o1' }],
  },
  'each wallet keeps its own coins, and an early unified account has its inverse contracts apart': {
    settings: { options: { enableUnifiedMargin: true, enableUnifiedAccount: true, unifiedMarginStatus: 3 } },
    // A single subscription serves both calls, and each takes its wallet from the same frame:
    // UNIFIED for the first, CONTRACT for the inverse one. In the unified wallet 1 is locked and 1
    // is held as order margin, so 2 of 5 are used and 3 are free. Adding up the coins of both
    // wallets would be wrong for either caller.
    call: (exchange) => Promise.all([exchange.watchBalance(), exchange.watchBalance({ subType: 'inverse' })]),
    streams: {
      [account]: [
        ...loggedIn,
        subscribes(2, 'wallet'),
        push('wallet', [
          {
            accountType: 'UNIFIED',
            coin: [
              { coin: 'BTC', walletBalance: '5', availableToWithdraw: '', locked: '1', totalOrderIM: '1' },
            ],
          },
          { accountType: 'CONTRACT', coin: [{ coin: 'BTC', walletBalance: '1', availableToWithdraw: '1' }] },
        ]),
      ],
    },
    returns: [{ BTC: { free: 3, used: 2, total: 5 }, timestamp: ts }, { BTC: { free: 1, total: 1 } }],
  },
  'neither the USDC account of a classic user nor the funding account has a balance to watch': {
    settings: classic,
    // All three must fail before a connection is opened, which is why `streams` is empty.
    call: (exchange) =>
      Promise.all(
        [{ settle: 'USDC' }, { type: 'funding' }, { type: 'FUND' }].map((params) =>
          failureOf(exchange.watchBalance(params)),
        ),
      ),
    streams: {},
    returns: Array(3).fill(expect.stringMatching(/^NotSupported/)),
  },
  'an outage of the list of options is told only to who names one': {
    // Positions begin with three REST lists. When the one for options fails, a call for everything
    // still returns what the other lists hold, but a call that names an option gets the error,
    // because otherwise it would look as if no such position existed.
    call: async (exchange) => [
      await sizesOf(exchange.watchPositions()),
      await failureOf(exchange.watchPositions([put])),
    ],
    dialogue: {
      'GET /v5/position/list?settleCoin=USDT&limit=200&category=linear': listed(
        position('BTCUSDT', 'Buy', '2'),
      ),
      'GET /v5/position/list?limit=200&category=inverse': listed(),
      'GET /v5/position/list?limit=200&category=option': reply({ status: 503 }),
    },
    streams: { [account]: loggedIn },
    returns: [[`${swap} long 2`], expect.stringMatching(/^ExchangeNotAvailable/)],
  },
  'after a new connection the snapshot closes only positions that it would have listed': {
    // The push flips the swap from long 2 to short 1, so the long is reported with 0. After the
    // first reconnection the empty linear list closes the swap, but not the BTC/USDC:USDC position
    // of 3: that list is read with settleCoin=USDT and would not contain it. The option stays at 4
    // until its list can be read again and is empty. Results after a reconnection are sorted, so
    // their order is not checked.
    call: async (exchange) => [
      await sizesOf(exchange.watchPositions()),
      await sizesOf(exchange.watchPositions()),
      await failureOf(exchange.watchPositions()),
      (await sizesOf(exchange.watchPositions())).toSorted(),
      await failureOf(exchange.watchPositions()),
      (await sizesOf(exchange.watchPositions())).toSorted(),
    ],
    dialogue: {
      'GET /v5/position/list?settleCoin=USDT&limit=200&category=linear': inTurn(
        listed(position('BTCUSDT', 'Buy', '2')),
        listed(),
      ),
      'GET /v5/position/list?limit=200&category=inverse': listed(),
      'GET /v5/position/list?limit=200&category=option': inTurn(
        listed(position(putId, 'Buy', '4')),
        { retCode: 10005, retMsg: 'Permission denied' },
        listed(),
      ),
    },
    streams: {
      [account]: [
        ...loggedIn,
        subscribes(2, 'position'),
        push('position', [position('BTCUSDT', 'Sell', '1'), position('BTCPERP', 'Buy', '3')]),
        { closes: 1000 },
        ...loggedIn,
        subscribes(4, 'position'),
        { closes: 1000 },
        ...loggedIn,
      ],
    },
    returns: [
      [`${swap} long 2`, `${put} long 4`],
      [`${swap} long 0`, `${swap} short 1`, 'BTC/USDC:USDC long 3'],
      expect.stringMatching(/^NetworkError/),
      // The list of options was refused, so none of them has ended.
      ['BTC/USDC:USDC long 3', `${put} long 4`, `${swap} long 0`, `${swap} short 0`],
      expect.stringMatching(/^NetworkError/),
      ['BTC/USDC:USDC long 3', `${put} long 0`, `${swap} long 0`, `${swap} short 0`],
    ],
  },
  'each order gets its own answer, and a refusal for lack of a right leaves the login': {
    // The answers arrive in reverse, '3' before '2', so they must be matched by id and not by
    // order. No login follows the refusal with 10005: the edit goes straight out as '4', with only
    // the price, since no amount was given. The three cancellations then show an answer without an
    // order id, a restarting service and too many sessions, each with its own kind of error.
    call: async (exchange) => [
      ...(await Promise.all([
        failureOf(exchange.createOrderWs('BTC/USDT', 'limit', 'buy', 1, 100)),
        exchange.createOrderWs('BTC/USDT', 'limit', 'buy', 2, 100),
      ])),
      await exchange.editOrderWs('o2', 'BTC/USDT', 'limit', 'buy', undefined, 99),
      await failureOf(exchange.cancelOrderWs('o2', 'BTC/USDT')),
      await failureOf(exchange.cancelOrderWs('o2', 'BTC/USDT')),
      await failureOf(exchange.cancelOrderWs('o2', 'BTC/USDT')),
    ],
    streams: {
      [trade]: [
        login,
        { gets: { op: 'auth', retCode: 0, retMsg: 'OK' } },
        orders('order.create', '2', purchase('1')),
        orders('order.create', '3', purchase('2')),
        { gets: { op: 'order.create', reqId: '3', retCode: 0, data: { orderId: 'o2' } } },
        { gets: { op: 'order.create', reqId: '2', retCode: 10005, retMsg: 'Permission denied' } },
        orders('order.amend', '4', { orderId: 'o2', price: '99' }),
        { gets: { op: 'order.amend', reqId: '4', retCode: 0, data: { orderId: 'o2' } } },
        orders('order.cancel', '5', { orderId: 'o2' }),
        { gets: { op: 'order.cancel', reqId: '5', retCode: 0, data: {} } },
        orders('order.cancel', '6', { orderId: 'o2' }),
        { gets: { op: 'order.cancel', reqId: '6', retCode: 10016, retMsg: 'Service is restarting' } },
        orders('order.cancel', '7', { orderId: 'o2' }),
        { gets: { op: 'order.cancel', reqId: '7', retCode: 10003, retMsg: 'Too many sessions' } },
      ],
    },
    returns: [
      expect.stringMatching(/^PermissionDenied/),
      { id: 'o2', symbol: 'BTC/USDT' },
      { id: 'o2' },
      expect.stringMatching(/^BadResponse/),
      expect.stringMatching(/^ExchangeNotAvailable/),
      expect.stringMatching(/^RateLimitExceeded/),
    ],
  },
  'the exits of a position are no order': {
    // The request is rejected before anything is sent, so no stream is scripted.
    call: (exchange) => exchange.createOrderWs(swap, 'market', 'sell', 1, undefined, { trailingAmount: 5 }),
    streams: {},
    throws: new NotSupported(),
  },
  'answered pings keep the connection': {
    // Four rounds of 18 seconds make 72 seconds without a trade. Each round needs a ping with the
    // next id, and the pong names no id. The trade at the end arrives on the first connection,
    // since no second subscription is listed.
    call: (exchange) => exchange.watchTrades('BTC/USDT'),
    streams: {
      [spot]: [
        subscribes(1, 'publicTrade.BTCUSDT'),
        ...[2, 3, 4, 5].flatMap((req_id) => [
          { passes: 18_000 },
          { sends: { req_id, op: 'ping' } },
          { gets: { success: true, ret_msg: 'pong', op: 'ping' } },
        ]),
        push('publicTrade.BTCUSDT', [{ i: 't1', s: 'BTCUSDT' }]),
      ],
    },
    returns: [{ id: 't1' }],
  },
});

// Runs with the plain credentials and the shared markets, without the unified options.
testStreams(bybiteu, credentials, markets, {
  'demo trading has public streams on the live host and orders on its own': {
    call: async (exchange) => {
      // Must come before the first call, as it decides which hosts are used: the trades still come
      // from the live one, the order goes to stream-demo.
      exchange.enableDemoTrading(true);
      // The calls are awaited one after the other, which fixes the ids: 1 for the subscription, 2
      // for the login on the other connection and '3' for the cancellation.
      return [await exchange.watchTrades('BTC/USDT'), await exchange.cancelOrderWs('o1', 'BTC/USDT')];
    },
    streams: {
      'wss://stream.bybit.eu/v5/public/spot': [
        subscribes(1, 'publicTrade.BTCUSDT'),
        push('publicTrade.BTCUSDT', [{ i: 't1', s: 'BTCUSDT' }]),
      ],
      'wss://stream-demo.bybit.eu/v5/trade': [
        ...loggedIn,
        orders('order.cancel', '3', { orderId: 'o1' }),
        { gets: { op: 'order.cancel', reqId: '3', retCode: 0, data: { orderId: 'o1' } } },
      ],
    },
    returns: [[{ id: 't1' }], { id: 'o1' }],
  },
});
