/*
 * Checks the htx streaming class against scripted conversations on its spot feed, its spot private
 * socket and the contract sockets. The helpers build frames in the dialect of each: contract
 * logins and subscriptions use `op`, the private spot ones use `action`, and public channels use
 * `sub` and `req` with an id. A case passes calls through the class while the frames under each
 * URL are played in order, so the position of a frame in its list is part of the test. Request ids
 * count up within a connection, which is why inserting a request shifts the numbers after it.
 */
import { createHmac } from 'node:crypto';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { htx } from '../../../marlix/pro/htx/index.ts';
import { failureOf, gzipped, testStreams } from '../streamingHarness.ts';

const pair = 'BTC/USDT';
const swap = 'BTC/USDT:USDT';
/**
 * The three styles of id stand for spot, linear and inverse markets, and the symbol decides which
 * socket a call goes to. `newusdt` is absent here, which one of the cases below relies on.
 */
const markets = [
  { id: 'btcusdt', symbol: pair },
  { id: 'ethusdt', symbol: 'ETH/USDT' },
  { id: 'BTC-USDT', symbol: swap },
  { id: 'ETH-USDT', symbol: 'ETH/USDT:USDT' },
  { id: 'BTC250328', symbol: 'BTC/USD:BTC-250328' },
];
const future = 'BTC/USD:BTC-250328';
const ts = 1735787045000;

const feed = 'wss://api.huobi.pro/feed';
const spotPrivate = 'wss://api.huobi.pro/ws/v2';
const linear = 'wss://api.hbdm.com/linear-swap-ws';
const linearPrivate = 'wss://api.hbdm.com/ws/v5/notification';
const futuresPrivate = 'wss://api.hbdm.com/notification';

/**
 * Feed and contract frames arrive gzipped, while those of the private spot socket are given as
 * plain objects by `spotPush` and `spotLoggedIn`.
 */
const gets = (frame: Dict) => ({ gets: gzipped(frame) });
const push = (ch: string, tick: Dict) => gets({ ch, ts, tick });
/**
 * Built from a sent frame, so that the confirmation repeats whatever id the request had.
 */
const confirmed = { gets: ({ id }: Dict) => gzipped({ id, status: 'ok' }) };
const pricesOf = async (call: Promise<Dict>) => (await call).bids.map(([price]: number[]) => price);

const spotBooks = 'market.btcusdt.mbp.150';
/**
 * An update says which sequence number it continues, so a chain is intact when `prevSeqNum` equals
 * the `seqNum` reached before. In the book cases, price 1 marks levels that must not show up in a
 * result.
 */
const spotUpdate = (prevSeqNum: number, seqNum: number, price: number) =>
  push(spotBooks, { prevSeqNum, seqNum, bids: [[price, 1]] });
const asks = (id: number) => ({ sends: { req: spotBooks, id: String(id) } });
const snapshot = (id: number, seqNum: number, price: number) =>
  gets({ id: String(id), status: 'ok', data: { seqNum, bids: [[price, 1]], asks: [] } });

const contractBooks = 'market.BTC-USDT.depth.size_20.high_freq';
/**
 * The verb is the key of the channel, so one helper serves for both `sub` and `unsub`.
 */
const contractBook = (verb: string, id: number) => ({
  sends: { [verb]: contractBooks, id: String(id), data_type: 'incremental' },
});
const contractUpdate = (event: string, version: number, price: number) =>
  push(contractBooks, { event, version, bids: [[price, 1]] });

/**
 * The same moment as `ts`, in UTC, written without milliseconds or zone. The logins must carry
 * exactly this text.
 */
const time = '2025-01-02T03:04:05';
/**
 * The signed text has four lines: method, host, path and query. The time is percent-encoded there
 * (`03%3A04%3A05`) but sent raw in the login frame. `query` must therefore end in `timestamp=`
 * with its names in the signed order. Taking the host from `url` makes a login for another host
 * yield another signature.
 */
function signatureAt(url: string, query: string) {
  const { host, pathname } = new URL(url);
  const payload = `GET\n${host}\n${pathname}\n${query}${encodeURIComponent(time)}`;
  return createHmac('sha256', 'secret').update(payload).digest('base64');
}
const spotLogin = (url: string) => ({
  sends: {
    action: 'req',
    ch: 'auth',
    params: {
      authType: 'api',
      accessKey: 'key',
      signatureMethod: 'HmacSHA256',
      signatureVersion: '2.1',
      timestamp: time,
      signature: signatureAt(url, 'accessKey=key&signatureMethod=HmacSHA256&signatureVersion=2.1&timestamp='),
    },
  },
});
const spotLoggedIn = (url: string) => [spotLogin(url), { gets: { action: 'req', ch: 'auth', code: 200 } }];
/**
 * Contract logins spell their fields with capitals and sign with version 2, unlike the spot login
 * with 2.1. Success is an `err-code` of 0 here and a `code` of 200 there.
 */
const contractLoggedIn = (url: string) => [
  {
    sends: {
      op: 'auth',
      type: 'api',
      AccessKeyId: 'key',
      SignatureMethod: 'HmacSHA256',
      SignatureVersion: '2',
      Timestamp: time,
      Signature: signatureAt(url, 'AccessKeyId=key&SignatureMethod=HmacSHA256&SignatureVersion=2&Timestamp='),
    },
  },
  gets({ op: 'auth', 'err-code': 0 }),
];
const spotSubscribes = (ch: string) => ({ sends: { action: 'sub', ch } });
const spotPush = (ch: string, data: Dict) => ({ gets: { action: 'push', ch, data } });
/**
 * Without a contract code the key is left out altogether, since spreading undefined adds nothing.
 */
const subscribes = (cid: number, topic: string, contract_code?: string) => ({
  sends: { op: 'sub', topic, cid: String(cid), ...(contract_code && { contract_code }) },
});
const notify = (topic: string, fields: Dict) => gets({ op: 'notify', topic, ts, ...fields });

const spotOrder = { symbol: 'btcusdt', orderId: 1, type: 'buy-limit', orderPrice: '100', orderSize: '3' };
/**
 * `execAmt` is the running total of the order and not the size of this fill: with an order size of
 * 3, the pairs 1 and 2, then 3 and 0, each add up to 3.
 */
const spotFill = (tradeId: number, execAmt: string, remainAmt: string) =>
  spotPush('orders#btcusdt', { ...spotOrder, eventType: 'trade', tradeId, execAmt, remainAmt });
/**
 * The balance of 99 deliberately disagrees with the other parts: available 7 plus frozen 1 plus
 * position 2 makes the expected total of 10, so a result of 99 would show that the wrong field was
 * read.
 */
const margins = (margin_available: number) => ({
  margin_available,
  margin_balance: 99,
  margin_frozen: 1,
  margin_position: 2,
});
const position = (direction: string, volume: number) => ({
  contract_code: 'BTC-USDT',
  position_mode: 'single_side',
  direction,
  volume,
});
const sizesOf = async (call: Promise<Dict[]>) =>
  (await call).map(({ side, contracts }) => `${side} ${contracts}`);

/**
 * The ids are strings here but arrive as the numbers 7 and 8 in balance frames, so the match must
 * not depend on the type.
 */
const accounts = [
  { id: '7', type: 'spot', info: {} },
  { id: '8', type: 'super-margin', info: {} },
];

testStreams(htx, { apiKey: 'key', secret: 'secret', accounts }, markets, {
  'a spot book takes the first snapshot that an update follows, and fails at a gap': {
    // Snapshot 5 comes before any update, so another is requested a second later. Snapshot 10
    // already contains the update 9 to 10 and is continued by 10 to 12, which adds 99. The update
    // 11 to 13 starts before 12 and is skipped although it ends later; 12 to 14 fits and adds 98.
    // The update from 15 leaves a gap after 14 and fails the book.
    call: async (exchange) => [
      await pricesOf(exchange.watchOrderBook(pair)),
      await pricesOf(exchange.watchOrderBook(pair)),
      await failureOf(exchange.watchOrderBook(pair)),
    ],
    streams: {
      [feed]: [
        { sends: { sub: spotBooks, id: '1' } },
        confirmed,
        asks(2),
        snapshot(2, 5, 1),
        { passes: 1000 },
        asks(3),
        spotUpdate(9, 10, 1),
        spotUpdate(10, 12, 99),
        snapshot(3, 10, 100),
        spotUpdate(11, 13, 1),
        spotUpdate(12, 14, 98),
        spotUpdate(15, 16, 1),
      ],
    },
    returns: [[100, 99], [100, 99, 98], expect.stringMatching(/^ChecksumError/)],
  },
  'snapshots that stay behind the updates end the book': {
    settings: { options: { watchOrderBook: { maxRetries: 1 } } },
    // Snapshots 7 and 8 both lie before 9, where the buffered update begins, so neither can be
    // joined to it. One retry means two requests in all, while the message counts just the retry.
    call: (exchange) => failureOf(exchange.watchOrderBook(pair)),
    streams: {
      [feed]: [
        { sends: { sub: spotBooks, id: '1' } },
        spotUpdate(9, 10, 1),
        asks(2),
        snapshot(2, 7, 1),
        { passes: 1000 },
        asks(3),
        snapshot(3, 8, 1),
      ],
    },
    returns:
      'InvalidNonce: htx failed to synchronize WebSocket feed with the snapshot for symbol BTC/USDT in 1 attempts',
  },
  'a contract book fails at a skipped version, starts afresh, and ends at its own depth': {
    // Version 5 repeats the snapshot's and is dropped, 6 is applied, and 8 fails because 7 is
    // missing. The next call subscribes anew under id 2, and the update that precedes its snapshot
    // is ignored. `unWatchOrderBook` gets no depth, yet must end the channel of size 20 that was
    // opened.
    call: async (exchange) => [
      await pricesOf(exchange.watchOrderBook(swap, 20)),
      await pricesOf(exchange.watchOrderBook(swap, 20)),
      await failureOf(exchange.watchOrderBook(swap, 20)),
      await pricesOf(exchange.watchOrderBook(swap, 20)),
      await exchange.unWatchOrderBook(swap),
    ],
    streams: {
      [linear]: [
        contractBook('sub', 1),
        contractUpdate('snapshot', 5, 100),
        contractUpdate('update', 5, 1),
        contractUpdate('update', 6, 99),
        contractUpdate('update', 8, 1),
        contractBook('sub', 2),
        contractUpdate('update', 9, 1),
        contractUpdate('snapshot', 9, 90),
        contractBook('unsub', 3),
        confirmed,
      ],
    },
    returns: [[100], [100, 99], expect.stringMatching(/^ChecksumError/), [90], true],
  },
  'a refusal fails only the channel that it names': {
    // Id 77 belongs to no request and must disturb neither call. Id 1 is the trades subscription,
    // so the ticker goes on waiting and is answered by the push.
    call: (exchange) => Promise.all([failureOf(exchange.watchTrades(swap)), exchange.watchTicker(swap)]),
    streams: {
      [linear]: [
        { sends: { sub: 'market.BTC-USDT.trade.detail', id: '1' } },
        { sends: { sub: 'market.BTC-USDT.detail', id: '2' } },
        gets({ id: '77', status: 'error', 'err-code': 'bad-request' }),
        gets({ id: '1', status: 'error', 'err-code': 'bad-request' }),
        push('market.BTC-USDT.detail', { close: 100, bid: [99, 2] }),
      ],
    },
    returns: [expect.stringMatching(/^BadRequest/), { symbol: swap, last: 100, bid: 99, timestamp: ts }],
  },
  'a refused login is tried again; a spot order stays open until its last fill': {
    // The second attempt logs in again on the same connection. The first list of orders is cloned
    // so that it keeps its state of that moment, whatever the next fill does to the stored order.
    // Fill 7 leaves 2 open; fill 8 leaves 0 and closes the order, which by then holds both trades.
    // Mode 1 selects the clearing topic ending in `#1`, where the cancellation is no trade and is
    // passed over.
    call: async (exchange) => [
      await failureOf(exchange.watchOrders()),
      structuredClone(await exchange.watchOrders()),
      await exchange.watchOrders(),
      await exchange.watchMyTrades(pair, undefined, undefined, { mode: '1' }),
    ],
    streams: {
      [spotPrivate]: [
        spotLogin(spotPrivate),
        { gets: { action: 'req', ch: 'auth', code: 2002, message: 'auth.fail' } },
        ...spotLoggedIn(spotPrivate),
        spotSubscribes('orders#*'),
        { gets: { action: 'ping', data: { ts } } },
        { sends: { action: 'pong', data: { ts } } },
        spotFill(7, '1', '2'),
        spotFill(8, '3', '0'),
        spotSubscribes('trade.clearing#btcusdt#1'),
        spotPush('trade.clearing#btcusdt#1', { eventType: 'cancellation', symbol: 'btcusdt', orderId: 2 }),
        spotPush('trade.clearing#btcusdt#1', {
          symbol: 'btcusdt',
          tradeId: 9,
          orderSide: 'sell',
          orderType: 'sell-limit',
          aggressor: false,
          transactFee: '0.1',
          feeCurrency: 'usdt',
        }),
      ],
    },
    returns: [
      expect.stringMatching(/^AuthenticationError/),
      [{ id: '1', symbol: pair, status: 'open', filled: 1, remaining: 2 }],
      [{ status: 'closed', filled: 3, trades: [{ id: '7', side: 'buy' }, { id: '8' }] }],
      [{ id: '9', type: 'limit', takerOrMaker: 'maker', fee: { cost: 0.1, currency: 'USDT' } }],
    ],
  },
  'a fill in a market that is newer than the list is told under the id of the exchange': {
    // The first frame has no `symbol` and yields no trade, so the call keeps waiting and returns
    // fill 9. The market cannot be looked up, hence the raw id in place of a unified symbol.
    call: (exchange) => exchange.watchMyTrades(),
    streams: {
      [spotPrivate]: [
        ...spotLoggedIn(spotPrivate),
        spotSubscribes('trade.clearing#*#0'),
        spotPush('trade.clearing#newusdt#0', { tradeId: 8, tradePrice: '7', tradeVolume: '2' }),
        spotPush('trade.clearing#newusdt#0', {
          symbol: 'newusdt',
          tradeId: 9,
          tradePrice: '7',
          tradeVolume: '2',
        }),
      ],
    },
    returns: [{ id: '9', symbol: 'newusdt', amount: 2 }],
  },
  'a spot market buy counts in quote money': {
    // The amounts of a market buy are in quote currency: 50 x 2 = 100 was spent out of 110. That
    // makes `execAmt` the cost and leaves the filled base amount undefined rather than 100. The
    // status decides that the order is closed, despite the remaining 10.
    call: async (exchange) =>
      (await exchange.watchOrders(pair)).map(({ status, cost, filled }) => [status, cost, filled]),
    streams: {
      [spotPrivate]: [
        ...spotLoggedIn(spotPrivate),
        spotSubscribes('orders#btcusdt'),
        spotPush('orders#btcusdt', {
          symbol: 'btcusdt',
          orderId: 1,
          type: 'buy-market',
          eventType: 'trade',
          orderStatus: 'filled',
          orderValue: '110',
          execAmt: '100',
          remainAmt: '10',
          tradeId: 7,
          tradePrice: '50',
          tradeVolume: '2',
        }),
      ],
    },
    returns: [['closed', 100, undefined]],
  },
  'the login signs the host that it connects to; a spot balance keeps what a frame leaves out, and no other account':
    {
      settings: { options: { api: 'api-aws', watchBalance: '1' } },
      // Option `api` changes the host, and with it the signature, while `watchBalance` picks the
      // topic's suffix. The loan frame and the one of account 8, which is the margin account, are
      // skipped. The last frame for account 7 has no balance, so the total of 5 stays and 5 - 3 =
      // 2 is in use.
      call: async (exchange) => [await exchange.watchBalance(), await exchange.watchBalance()],
      streams: {
        'wss://api-aws.huobi.pro/ws/v2': [
          ...spotLoggedIn('wss://api-aws.huobi.pro/ws/v2'),
          spotSubscribes('accounts.update#1'),
          spotPush('accounts.update#1', { currency: 'usdt', balance: '5', available: '5', changeTime: ts }),
          spotPush('accounts.update#1', {
            currency: 'usdt',
            accountType: 'loan',
            available: '-4',
            balance: '-4',
          }),
          spotPush('accounts.update#1', { currency: 'usdt', accountId: 8, balance: '99', available: '99' }),
          spotPush('accounts.update#1', { currency: 'usdt', accountId: 7, available: '3' }),
        ],
      },
      returns: [{ USDT: { free: 5, total: 5 }, timestamp: ts }, { USDT: { free: 3, used: 2, total: 5 } }],
    },
  'an inverse order brings its fills, and reaches the watchers of its market and those of all': {
    // Two subscriptions share one login, and the single notification on `orders.btc` must answer
    // both calls. The ping's time is a string but the pong sends a number. The order is dated by
    // `created_at`, its fees change sign, and the expected cost of 0.03 equals 3 / 100, not the
    // turnover of 300. The `optimal_20_ioc` price type counts as a market order.
    call: (exchange) =>
      Promise.all([
        exchange.watchOrders(future),
        exchange.watchMyTrades(undefined, undefined, undefined, { type: 'future', subType: 'inverse' }),
      ]),
    streams: {
      [futuresPrivate]: [
        ...contractLoggedIn(futuresPrivate),
        subscribes(2, 'orders.btc'),
        subscribes(3, 'orders.*'),
        gets({ op: 'ping', ts: String(ts) }),
        { sends: { op: 'pong', ts } },
        notify('orders.btc', {
          contract_code: 'BTC250328',
          symbol: 'BTC',
          order_id: 2,
          status: 4,
          direction: 'sell',
          order_price_type: 'optimal_20_ioc',
          created_at: ts - 5,
          volume: 5,
          trade_volume: 3,
          trade_turnover: 300,
          trade_avg_price: 100,
          fee: -0.3,
          fee_asset: 'BTC',
          trade: [{ id: '1-2-3', trade_volume: 1, trade_price: 100, trade_fee: -0.1, fee_asset: 'BTC' }],
        }),
      ],
    },
    returns: [
      [{ id: '2', timestamp: ts - 5, filled: 3, cost: 0.03, fee: { cost: 0.3 }, fees: [{ cost: 0.3 }] }],
      [{ id: '1-2-3', order: '2', symbol: future, side: 'sell', type: 'market', fee: { cost: 0.1 } }],
    ],
  },
  'linear contracts have topics of their own for orders, fills and the account': {
    // Orders are subscribed for all contracts with `*`, trades for the one contract asked for, and
    // the account without a contract code. The order is known by `order_id` 2, not by `id` 1. It
    // tells no volumes, so its state alone closes it.
    call: async (exchange) => [
      await exchange.watchOrders(undefined, undefined, undefined, { type: 'swap' }),
      await exchange.watchMyTrades(swap),
      await exchange.watchBalance({ type: 'swap' }),
    ],
    streams: {
      [linearPrivate]: [
        ...contractLoggedIn(linearPrivate),
        subscribes(2, 'orders', '*'),
        notify('orders', { data: { contract_code: 'BTC-USDT', id: 1, order_id: 2, state: 'filled' } }),
        subscribes(3, 'trade', 'BTC-USDT'),
        notify('trade', {
          data: [
            { contract_code: 'BTC-USDT', order_id: 2, trade_id: 3, direction: 'sell', trade_fee: '-0.1' },
          ],
        }),
        subscribes(4, 'account'),
        notify('account', { data: { details: [{ currency: 'USDT', equity: 5, available: 4 }] } }),
      ],
    },
    returns: [
      [{ id: '2', symbol: swap, status: 'closed' }],
      [{ id: '3', order: '2', symbol: swap, side: 'sell', fee: { cost: 0.1 } }],
      { USDT: { free: 4, used: 1, total: 5 }, timestamp: ts },
    ],
  },
  'a linear order that is told as filled with each of several others is open until the last': {
    // Here the volumes overrule the state: 2 of 6 are traded, so 4 remain and the order is open
    // even though it is told as filled.
    call: (exchange) => exchange.watchOrders(undefined, undefined, undefined, { type: 'swap' }),
    streams: {
      [linearPrivate]: [
        ...contractLoggedIn(linearPrivate),
        subscribes(2, 'orders', '*'),
        notify('orders', {
          data: { contract_code: 'BTC-USDT', order_id: 2, state: 'filled', volume: '6', trade_volume: '2' },
        }),
      ],
    },
    returns: [{ id: '2', status: 'open', filled: 2, remaining: 4 }],
  },
  'linear contracts are not streamed in isolated margin, nor for unified accounts': {
    // No stream is scripted, so each call has to be refused before it connects. The isolated
    // margin is recognised under `margin` as well as `marginMode`.
    call: (exchange) =>
      Promise.all([
        failureOf(exchange.watchOrders(swap, undefined, undefined, { margin: 'isolated' })),
        failureOf(exchange.watchMyTrades(swap, undefined, undefined, { marginMode: 'isolated' })),
        failureOf(exchange.watchPositions([swap], undefined, undefined, { marginMode: 'isolated' })),
        failureOf(exchange.watchBalance({ type: 'swap', unified: true })),
        failureOf(exchange.watchOrders(swap, undefined, undefined, { orderType: 'matchOrders' })),
      ]),
    streams: {},
    returns: Array.from({ length: 5 }, () => expect.stringMatching(/^NotSupported/)),
  },
  'the balance of inverse futures is that of a coin or the sum of all': {
    // The empty frame must not settle the first call. The topic is subscribed with `BTC` but
    // answered as `btc` or with no coin at all, and these have to match. The second result keeps
    // BTC at 10 from the earlier frame and adds ETH with 6 + 1 + 2 = 9.
    call: async (exchange) => [
      await exchange.watchBalance({ type: 'future', subType: 'inverse', currency: 'BTC' }),
      await exchange.watchBalance({ type: 'future', subType: 'inverse' }),
    ],
    streams: {
      [futuresPrivate]: [
        ...contractLoggedIn(futuresPrivate),
        subscribes(2, 'accounts.BTC'),
        notify('accounts', { data: [] }),
        notify('accounts.btc', { data: [{ symbol: 'BTC', ...margins(7) }] }),
        subscribes(3, 'accounts.*'),
        notify('accounts', { data: [{ symbol: 'ETH', ...margins(6) }] }),
      ],
    },
    returns: [
      { BTC: { free: 7, used: 3, total: 10 } },
      expect.objectContaining({ total: { BTC: 10, ETH: 9 } }),
    ],
  },
  'inverse positions have one topic': {
    // Even for a single market the subscription covers all positions, while the notification names
    // the coin.
    call: (exchange) => sizesOf(exchange.watchPositions([future])),
    streams: {
      [futuresPrivate]: [
        ...contractLoggedIn(futuresPrivate),
        subscribes(2, 'positions.*'),
        notify('positions.btc', { data: [{ ...position('buy', 3), contract_code: 'BTC250328' }] }),
      ],
    },
    returns: ['long 3'],
  },
  'a position that turns leaves no stale side, and an empty side does not close the open one': {
    // In the first frame the sell side with volume 0 must leave the long of 2 alone. The second
    // frame mentions just the sell side, and the long must still drop to 0, because a one-way
    // position cannot be held on both sides.
    call: async (exchange) => [
      await sizesOf(exchange.watchPositions([swap])),
      await sizesOf(exchange.watchPositions([swap])),
    ],
    streams: {
      [linearPrivate]: [
        ...contractLoggedIn(linearPrivate),
        subscribes(2, 'positions', '*'),
        notify('positions', { data: [position('buy', 2), position('sell', 0)] }),
        notify('positions', { data: [position('sell', 1)] }),
      ],
    },
    returns: [
      ['long 2', 'short 0'],
      ['long 0', 'short 1'],
    ],
  },
});
