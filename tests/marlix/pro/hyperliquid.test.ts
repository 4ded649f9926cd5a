/*
 * Runs the hyperliquid streaming class through scripted conversations on its one socket URL,
 * covering public channels, account channels and signed actions. Subscriptions are matched by
 * their whole description, so the coin, user and DEX in them are checked too. Several calls may
 * share one channel, and the scripts show this by what is not sent: a second subscribe or an early
 * unsubscribe would not fit the list. Actions are matched to their answers by id instead.
 */
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { hyperliquid } from '../../../marlix/pro/hyperliquid.ts';
import { failureOf, inTurn, now, testStreams } from '../streamingHarness.ts';

const url = 'wss://api.hyperliquid.xyz/ws';
const user = '0xFCAd0B19bB29D4674531d6f115237E16AfCE377c';
const other = `0x${'ab12'.repeat(10)}`;
/**
 * With the unified margin option set to false, balance calls for this wallet need no request about
 * the kind of account. One case below clears the options to test the opposite.
 */
const settings = {
  walletAddress: user,
  privateKey: `0x${'0123456789abcdef'.repeat(4)}`,
  options: { enableUnifiedMargin: false },
};

const [eth, tesla, purr] = ['ETH/USDC:USDC', 'XYZ-TSLA/USDC:USDC', 'PURR/USDC'];
const markets = [
  { symbol: eth, id: '3', base: 'ETH', baseId: '3', baseName: 'ETH', precision: { amount: 0.001 } },
  { symbol: tesla, id: '110000', base: 'XYZ-TSLA', baseName: 'xyz:TSLA', info: { dex: 'xyz' } },
  { symbol: purr, id: '@7', base: 'PURR', baseId: '10007', baseName: 'PURR' },
];

const subscribes = (subscription: Dict) => ({ sends: { method: 'subscribe', subscription } });
const unsubscribes = (subscription: Dict, more: Dict = {}) => ({
  sends: { method: 'unsubscribe', subscription, ...more },
});
const push = (channel: string, data: unknown) => ({ gets: { channel, data } });
/**
 * Echoes the method and subscription of a sent frame, so it can confirm a subscribe as well as an
 * unsubscribe.
 */
const confirmed = {
  gets: ({ method, subscription }: Dict) => ({
    channel: 'subscriptionResponse',
    data: { method, subscription },
  }),
};

const ethBook = { type: 'l2Book', coin: 'ETH' };
const book = (coin: string, px: string) =>
  push('l2Book', { coin, time: now, levels: [[{ px, sz: '2' }], []] });
const bidsOf = async (call: Promise<Dict>) => (await call).bids.join(' ');

/**
 * Lists the open positions by coin and signed size: -2 is a short of 2. Called without arguments
 * it reports no positions at all, which the class has to read as closed. The account part is the
 * same each time: 6 free and 4 used out of 10.
 */
const state = (...sizes: [coin: string, szi: string][]) =>
  push('clearinghouseState', {
    clearinghouseState: {
      time: now,
      withdrawable: '6',
      marginSummary: { accountValue: '10', totalMarginUsed: '4' },
      assetPositions: sizes.map(([coin, szi]) => ({ position: { coin, szi } })),
    },
  });
const sizesOf = async (call: Promise<Dict[]>) =>
  (await call).map(({ side, contracts }) => `${side} ${contracts}`);

/**
 * The nonce and signature vary, so they are matched loosely, while the id and the action must be
 * exact.
 */
const posts = (id: number, action: Dict) => ({
  sends: {
    method: 'post',
    id,
    request: { type: 'action', payload: { action, nonce: expect.any(Number), signature: expect.anything() } },
  },
});
const answered = (id: number, payload: Dict) => push('post', { id, response: { type: 'action', payload } });
/**
 * An `ok` answer may still hold errors, since each order of the action has a status of its own.
 */
const results = (id: number, ...statuses: unknown[]) =>
  answered(id, { status: 'ok', response: { data: { statuses } } });
const purchase = { a: 3, b: true, p: '100', s: '1', r: false, t: { limit: { tif: 'Gtc' } } };
const placing = { type: 'order', orders: [purchase], grouping: 'na' };
const cancels = (...ids: number[]) => ({ type: 'cancel', cancels: ids.map((o) => ({ a: 3, o })) });

testStreams(hyperliquid, settings, markets, {
  'every frame is a whole book, one of an unknown coin harms nobody, and an ended book can begin again': {
    // The book of `NEW` belongs to no known market and must be skipped without failing the waiting
    // call. Ending the book waits for the confirmation, after which a new call has to subscribe
    // again.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(eth)),
      await bidsOf(exchange.watchOrderBook(eth)),
      await exchange.unWatchOrderBook(eth),
      await bidsOf(exchange.watchOrderBook(eth)),
    ],
    streams: {
      [url]: [
        subscribes(ethBook),
        book('NEW', '1'),
        book('ETH', '100'),
        book('ETH', '99'),
        unsubscribes(ethBook, { id: String(Math.floor(now / 1000)) }),
        confirmed,
        subscribes(ethBook),
        book('ETH', '98'),
      ],
    },
    returns: ['100,2', '99,2', true, '98,2'],
  },
  'an error frame fails who waits, but only what was never confirmed is subscribed again': {
    // The error frame names no channel, so both waiting calls fail. The orders subscription was
    // confirmed and stays valid, so the second round sends just the candle one again.
    call: async (exchange) => {
      const watchBoth = () => [exchange.watchOrders(), exchange.watchOHLCV(purr, '1h')];
      return [await Promise.all(watchBoth().map(failureOf)), await Promise.all(watchBoth())];
    },
    streams: {
      [url]: [
        subscribes({ type: 'orderUpdates', user }),
        confirmed,
        subscribes({ type: 'candle', coin: '@7', interval: '1h' }),
        push('error', 'Too many subscriptions'),
        subscribes({ type: 'candle', coin: '@7', interval: '1h' }),
        push('candle', { s: '@7', i: '1h', t: now, o: '1', h: '4', l: '1', c: '2', v: '9' }),
        push('orderUpdates', [
          { order: { coin: 'ETH', oid: 5, side: 'A', origSz: '2', sz: '0' }, status: 'filled' },
        ]),
      ],
    },
    returns: [
      Array(2).fill('ExchangeError: hyperliquid Too many subscriptions'),
      [[{ id: '5', symbol: eth, side: 'sell', status: 'closed' }], [[now, 1, 4, 1, 2, 9]]],
    ],
  },
  'a ticker waits for its own symbol, and that of a DEX comes and ends as its mids': {
    // The first frame holds spot prices alone and must not settle the ETH ticker. In the second,
    // contexts are paired with the universe by position. ETH is not on the `xyz` DEX, so the
    // parameter does not change its channel. After the end of the mids the TSLA ticker is gone
    // from the cache, while the other two remain.
    call: async (exchange) => [
      await exchange.watchTicker(eth, { dex: 'xyz' }),
      await exchange.watchTicker(tesla),
      await exchange.unWatchTickers([tesla]),
      Object.keys(exchange.tickers),
    ],
    streams: {
      [url]: [
        subscribes({ type: 'webData2', user: `0x${'0'.repeat(40)}` }),
        push('webData2', { spotAssetCtxs: [{ coin: '@7', midPx: '0.2' }] }),
        push('webData2', { meta: { universe: [{ name: 'ETH' }] }, assetCtxs: [{ midPx: '100' }] }),
        subscribes({ type: 'allMids', user: `0x${'0'.repeat(40)}`, dex: 'xyz' }),
        push('allMids', { dex: 'xyz', mids: { 'xyz:TSLA': '400' } }),
        unsubscribes({ type: 'allMids', user: `0x${'0'.repeat(40)}`, dex: 'xyz' }),
        confirmed,
      ],
    },
    returns: [{ symbol: eth, last: 100 }, { symbol: tesla, last: 400 }, true, [purr, eth]],
  },
  'a fill pays in its token, and a second address is refused': {
    // The first fill costs 2 x 3 = 6 and names its fee token; the second names none and falls back
    // to USDC. The call for the other address is refused without a frame being sent, as fills of
    // the first are already streamed.
    call: async (exchange) => [
      await exchange.watchMyTrades(),
      await failureOf(exchange.watchMyTrades(undefined, undefined, undefined, { user: other })),
    ],
    streams: {
      [url]: [
        subscribes({ type: 'userFills', user }),
        push('userFills', {
          fills: [
            { coin: '@7', tid: 1, oid: 9, side: 'B', px: '2', sz: '3', fee: '0.1', feeToken: 'PURR' },
            { coin: 'ETH', tid: 2, side: 'A', fee: '0.2', crossed: false },
          ],
        }),
      ],
    },
    returns: [
      [
        { symbol: purr, order: '9', side: 'buy', cost: 6, fee: { cost: 0.1, currency: 'PURR' } },
        { symbol: eth, side: 'sell', takerOrMaker: 'maker', fee: { cost: 0.2, currency: 'USDC' } },
      ],
      expect.stringMatching(/^NotSupported/),
    ],
  },
  'balance and positions share a channel of one DEX, where a missing position was closed': {
    // The order of calls matters. Once positions have opened the `xyz` channel, a balance without
    // that DEX is refused, and one with it reuses the channel. `unWatchBalance` sends nothing
    // because positions still need the channel; the unsubscribe follows when they end too. The
    // empty state in between turns the short of 2 into 0.
    call: async (exchange) => [
      await failureOf(exchange.watchPositions([eth, tesla])),
      await sizesOf(exchange.watchPositions([tesla])),
      await failureOf(exchange.watchBalance()),
      await exchange.watchBalance({ dex: 'xyz' }),
      await exchange.unWatchBalance(),
      await sizesOf(exchange.watchPositions([tesla])),
      await exchange.unWatchPositions(),
    ],
    streams: {
      [url]: [
        subscribes({ type: 'clearinghouseState', user, dex: 'xyz' }),
        state(['xyz:TSLA', '-2']),
        state(['xyz:TSLA', '-2']),
        state(),
        unsubscribes({ type: 'clearinghouseState', user, dex: 'xyz' }),
        confirmed,
      ],
    },
    returns: [
      expect.stringMatching(/^NotSupported.*one DEX at a time/),
      ['short 2'],
      expect.stringMatching(/^NotSupported/),
      { USDC: { free: 6, used: 4, total: 10 }, timestamp: now },
      true,
      ['short 0'],
      true,
    ],
  },
  'the state of one DEX closes no position of another': {
    // The stored short survives the closed connection. The new state comes from the main DEX and
    // lacks TSLA, which must not be taken as closing it.
    call: async (exchange) => [
      await sizesOf(exchange.watchPositions([tesla])),
      await failureOf(exchange.watchPositions([tesla])),
      await sizesOf(exchange.watchPositions()),
    ],
    streams: {
      [url]: [
        subscribes({ type: 'clearinghouseState', user, dex: 'xyz' }),
        state(['xyz:TSLA', '-2']),
        { closes: 1000 },
        subscribes({ type: 'clearinghouseState', user }),
        state(['ETH', '1']),
      ],
    },
    returns: [['short 2'], expect.stringMatching(/^NetworkError/), ['short 2', 'long 1']],
  },
  'the balance of a further DEX does not depend on the kind of the account': {
    settings: { options: {} },
    // No REST answer is scripted, so asking for the kind of account would fail this case.
    call: (exchange) => exchange.watchBalance({ dex: 'xyz' }),
    streams: { [url]: [{ sends: expect.objectContaining({ method: 'subscribe' }) }, state()] },
    returns: { USDC: { total: 10 } },
  },
  'the kind of another account is asked for once; a unified one has its tokens as its balance, named as over REST':
    {
      // One REST answer is scripted for two calls, so the kind must be remembered. `UBTC` is
      // renamed to `BTC`, with 5 - 1 = 4 free, and stays when the next frame lists just USDC.
      // Ending the stream also empties the stored balance.
      call: async (exchange) => [
        await exchange.watchBalance({ user: other }),
        await exchange.watchBalance({ user: other }),
        await exchange.unWatchBalance({ user: other }),
        Object.keys(exchange.balance),
      ],
      dialogue: { 'POST /info': inTurn('"unifiedAccount"') },
      streams: {
        [url]: [
          subscribes({ type: 'spotState', user: other, isPortfolioMargin: true }),
          push('spotState', { spotState: { balances: [{ coin: 'UBTC', total: '5', hold: '1' }] } }),
          push('spotState', { spotState: { balances: [{ coin: 'USDC', total: '2', hold: '0' }] } }),
          unsubscribes({ type: 'spotState', user: other }),
          confirmed,
        ],
      },
      returns: [{ BTC: { free: 4 } }, { total: { BTC: 5, USDC: 2 } }, true, []],
    },
  'each action gets its own answer, which is read as over REST': {
    // Two equal orders are under way at once, so the failure of id 1 must not touch id 2. An
    // answer without statuses gives no order to return and fails the edit. In a cancellation the
    // statuses follow the order of the ids, and an error there marks order 8 as rejected instead
    // of failing the call. The `twap` cancellation is refused before anything is sent.
    call: async (exchange) => {
      const buy = () => exchange.createOrderWs(eth, 'limit', 'buy', 1, 100);
      return [
        ...(await Promise.all([failureOf(buy()), buy()])),
        await failureOf(buy()),
        await failureOf(exchange.editOrderWs('7', eth, 'limit', 'buy', 1, 100)),
        await exchange.cancelOrdersWs(['7', '8'], eth),
        await failureOf(exchange.cancelOrderWs('7', eth, { twap: true })),
      ];
    },
    streams: {
      [url]: [
        posts(1, placing),
        posts(2, placing),
        answered(1, { status: 'err', response: 'Something is wrong' }),
        results(2, { resting: { oid: 7 } }),
        posts(3, placing),
        results(3, { error: 'Insufficient margin to place order. asset=3' }),
        posts(4, { type: 'batchModify', modifies: [{ oid: 7, order: purchase }] }),
        results(4),
        posts(5, cancels(7, 8)),
        results(5, 'success', { error: 'Order was never placed, already canceled, or filled.' }),
      ],
    },
    returns: [
      'ExchangeError: hyperliquid {"status":"err","response":"Something is wrong"}',
      { id: '7', symbol: eth, status: 'open' },
      expect.stringMatching(/^InsufficientFunds/),
      expect.stringMatching(/^BadResponse/),
      [
        { id: '7', symbol: eth, status: 'canceled' },
        { id: '8', status: 'rejected' },
      ],
      expect.stringMatching(/^NotSupported/),
    ],
  },
});
