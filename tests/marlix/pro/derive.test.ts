/*
 * Plays conversations over the derive socket, where the name of a channel tells its depth, or the
 * subaccount whose orders and trades it carries. The helpers build requests, answers that repeat
 * the request's id, and channel pushes. Private channels follow a signed login, whose answer lists
 * subaccounts and is therefore part of the check. The cases cover separate books per depth,
 * repeated subscriptions and logins, and orders that arrive in pieces.
 */
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { derive } from '../../../marlix/pro/derive.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const url = 'wss://api.lyra.finance/ws';
const symbol = 'ETH/USD:USDC';
const instrument_name = 'ETH-PERP';
/**
 * Twenty repeated bytes give the 40 hex digits of an address. The login must send this wallet and
 * not `walletAddress`.
 */
const wallet = `0x${'b2'.repeat(20)}`;
const credentials = {
  privateKey: `0x${'0123456789abcdef'.repeat(4)}`,
  walletAddress: '0xFCAd0B19bB29D4674531d6f115237E16AfCE377c',
  options: { deriveWalletAddress: wallet, subaccount_id: 9 },
};

/** Made with ethers. */
const signature =
  '0x36ab4285541062934cfe34446cd674861af84256f3feb5a632d5fb77e56ec6143fa32f0c298b521db6f94db3d33b2a64e225c60f93912d644d2fd408914b0c551b';

const sends = (method: string, params: Dict) => ({ sends: { id: expect.any(Number), method, params } });
const subscribes = (channel: string) => sends('subscribe', { channels: [channel] });
/**
 * An answer reports either an `error` or a `result`, and a result can still refuse single channels
 * in its `status`.
 */
const answer = (frame: Dict) => ({ gets: ({ id }: Dict) => ({ id, ...frame }) });
const unsubscribed = (channel: string) => [
  sends('unsubscribe', { channels: [channel] }),
  answer({ result: { status: { [channel]: 'ok' } } }),
];
const push = (channel: string, data: unknown) => ({
  gets: { method: 'subscription', params: { channel, data } },
});
/**
 * The signature is a constant, so it has to be made again if the private key above changes.
 */
const login = sends('public/login', { wallet, timestamp: String(now), signature });
const depth = (levels: number) => `orderbook.ETH-PERP.1.${levels}`;
const book = (levels: number, ...prices: string[]) =>
  push(depth(levels), {
    instrument_name,
    timestamp: now,
    bids: prices.map((price) => [price, '1']),
    asks: [],
  });
/**
 * Lets a push carry only some fields of order 7, so that a case can see which earlier ones are
 * kept.
 */
const order = (more: Dict) => push('9.orders', [{ instrument_name, order_id: '7', ...more }]);
/**
 * The message names the symbol without a depth.
 */
const ended = `UnsubscribeError: derive orderbook ${symbol}`;

testStreams(derive, credentials, [{ id: instrument_name, symbol }], {
  'each depth has its own book, which every frame replaces': {
    // Without a limit the depth is 10. The third call sends no subscription and gets the next
    // frame of that depth, 97 and 96, untouched by the book of depth 1.
    call: async (exchange) => {
      const bids = async (limit?: number) => (await exchange.watchOrderBook(symbol, limit)).bids.join(' ');
      return [await bids(), await bids(1), await bids()];
    },
    streams: {
      [url]: [
        subscribes(depth(10)),
        book(10, '99', '98'),
        subscribes(depth(1)),
        book(1, '99'),
        book(10, '97', '96'),
      ],
    },
    returns: ['99,1 98,1', '99,1', '97,1 96,1'],
  },
  'an unsubscription ends the depth that was subscribed, also a second time': {
    // The limits 15 and 20 both lead to depth 20, so the second watch joins the first
    // subscription. It must already wait when the unsubscription starts, because that is what
    // fails it. `unWatchOrderBook` resolves with the same error, which `String` turns into its
    // text. The second round expects the same frames, so nothing of the first may remain.
    call: async (exchange) => {
      const watchAndEnd = async () => {
        await exchange.watchOrderBook(symbol, 15);
        return Promise.all([
          failureOf(exchange.watchOrderBook(symbol, 20)),
          exchange.unWatchOrderBook(symbol, { limit: 15 }).then(String),
        ]);
      };
      return [await watchAndEnd(), await watchAndEnd()];
    },
    streams: {
      [url]: [1, 2].flatMap(() => [subscribes(depth(20)), book(20, '99'), ...unsubscribed(depth(20))]),
    },
    returns: [
      [ended, ended],
      [ended, ended],
    ],
  },
  'a refused login is tried again; an order keeps its time, and its last known fee': {
    // Each result is copied, so a later change to the stored order cannot alter it. An empty list
    // of subaccounts counts as a refused login, and an error keeps its own kind; after either, the
    // next call logs in again. The order keeps its first time, 1000, when a frame says 2000. The
    // last frame has neither time nor fee, and 1000 and 0.5 remain.
    call: async (exchange) => {
      const next = async () => ({ ...(await exchange.watchOrders(symbol))[0] });
      return [await failureOf(next()), await failureOf(next()), await next(), await next(), await next()];
    },
    streams: {
      [url]: [
        login,
        answer({ result: [] }),
        login,
        answer({ error: { code: -32000 } }),
        login,
        answer({ result: [9] }),
        subscribes('9.orders'),
        order({ creation_timestamp: 1000, order_status: 'open', order_fee: '0' }),
        order({ creation_timestamp: 2000, order_fee: '0.5' }),
        order({ order_status: 'filled' }),
      ],
    },
    returns: [
      'AuthenticationError: {"id":1,"result":[]}',
      expect.stringMatching(/^RateLimitExceeded/),
      { timestamp: 1000, status: 'open' },
      { timestamp: 1000, fee: { cost: 0.5 } },
      { timestamp: 1000, fee: { cost: 0.5 }, status: 'closed' },
    ],
  },
  'who waits for a refused channel gets the reason, the others go on': {
    // The refusal comes inside a successful result, as a text other than 'ok' beside the channel's
    // name. It fails the ticker, and the trades can still subscribe.
    call: async (exchange) => [
      await failureOf(exchange.watchTicker(symbol)),
      await exchange.watchTrades(symbol),
    ],
    streams: {
      [url]: [
        subscribes('ticker.ETH-PERP.100'),
        answer({ result: { status: { 'ticker.ETH-PERP.100': 'Invalid channel' } } }),
        subscribes('trades.ETH-PERP'),
        answer({ result: { status: { 'trades.ETH-PERP': 'ok' } } }),
        push('trades.ETH-PERP', [{ trade_id: 'public' }]),
      ],
    },
    returns: ['ExchangeError: derive ticker.ETH-PERP.100 Invalid channel', [{ id: 'public' }]],
  },
  'own trades and public ones are told apart by their channel': {
    // The parameter 4 takes precedence over subaccount 9 of the options. Both trade frames have
    // the same form, so the channel alone separates them. The public trade names no instrument,
    // and its symbol has to come from the channel as well.
    call: async (exchange) => [
      await exchange.watchMyTrades(undefined, undefined, undefined, { subaccount_id: 4 }),
      await exchange.watchTrades(symbol),
      await exchange.watchTicker(symbol),
    ],
    streams: {
      [url]: [
        login,
        answer({ result: [4] }),
        subscribes('4.trades'),
        push('4.trades', [{ instrument_name, trade_id: 'own' }]),
        subscribes('trades.ETH-PERP'),
        push('trades.ETH-PERP', [{ trade_id: 'public' }]),
        subscribes('ticker.ETH-PERP.100'),
        push('ticker.ETH-PERP.100', { instrument_ticker: { instrument_name, mark_price: '100' } }),
      ],
    },
    returns: [[{ id: 'own' }], [{ id: 'public', symbol }], { symbol, markPrice: 100 }],
  },
});
