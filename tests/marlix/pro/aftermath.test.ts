/*
 * Runs scripted conversations against the aftermath stream adapter and compares what its watch
 * calls hand out. The helpers build server frames and shrink results to short texts, so a case
 * reads as a list of calls, a script per socket address and the expected values. Calls in a case
 * share one exchange, so a later call builds on the book, subscription or positions that an
 * earlier one left.
 */
import { expect } from 'vitest';
import { ArgumentsRequired } from '../../../marlix/base/errors.ts';
import type { Dict } from '../../../marlix/base/records.ts';
import { aftermath } from '../../../marlix/pro/aftermath.ts';
import { failureOf, inTurn, testStreams } from '../streamingHarness.ts';

const url = 'wss://aftermath.finance/iperps-api/marlix/stream';
const credentials = { privateKey: 'ab'.repeat(32), walletAddress: '0xabc1' };
const [btc, eth] = ['BTC/USD:USDC', 'ETH/USD:USDC'];
/**
 * Subscriptions send the id as `chId`, book and trade frames name the symbol, and the streamed
 * position names the id '0xe'. As the two differ, a mix-up would show.
 */
const markets = [
  { id: '0xb', symbol: btc },
  { id: '0xe', symbol: eth },
];

const change = (nonce: number, ...bids: unknown[]) => ({ gets: { symbol: btc, nonce, asks: [], bids } });
/**
 * The text is made as soon as the call resolves, so a later change to the same book cannot alter
 * an earlier result.
 */
const bidsOf = async (call: Promise<Dict>) => (await call).bids.map((level: number[]) => level.join(' '));
const position = (symbol: string, side: string, contracts: number) => ({
  symbol,
  side,
  contracts,
  notional: 1,
});
const sizesOf = async (call: Promise<Dict[]>) =>
  (await call).map(({ symbol, side, contracts }) => `${symbol} ${side} ${contracts}`);

testStreams(aftermath, credentials, markets, {
  'changes that came during the snapshot are replayed, and a gap starts the book afresh': {
    // The snapshot stands at nonce 10, so of the changes that came before it 5 is dropped and 11
    // adds 101; `limit: 1` shows only that level. The repeated 11 is dropped, 12 removes 100 by
    // its zero size, and 14 fails because 13 is missing. The last call subscribes anew, without
    // the limit, and change 20 adds nothing to a snapshot that is already at 20.
    call: async (exchange) => [
      await bidsOf(exchange.watchOrderBook(btc, undefined, { limit: 1 })),
      await bidsOf(exchange.watchOrderBook(btc)),
      await failureOf(exchange.watchOrderBook(btc)),
      await bidsOf(exchange.watchOrderBook(btc)),
    ],
    dialogue: {
      'POST /api/marlix/orderbook': inTurn(
        {
          nonce: 10,
          asks: [],
          bids: [
            [100, 1],
            [99, 2],
          ],
        },
        { nonce: 20, asks: [], bids: [[90, 1]] },
      ),
    },
    streams: {
      [`${url}/orderbook`]: [
        { sends: { chId: '0xb', limit: 1 } },
        change(5, [105, 1]),
        change(11, { price: 101, quantity: 3 }),
        { answers: 'POST /api/marlix/orderbook' },
        change(11, [111, 1]),
        change(12, [100, 0]),
        change(14, [114, 1]),
        { sends: { chId: '0xb' } },
        change(20, [120, 1]),
      ],
    },
    returns: [['101 3'], ['101 3', '99 2'], expect.stringMatching(/^ChecksumError/), ['90 1']],
  },

  'a text with the word error fails the call, and the next one subscribes again': {
    call: async (exchange) => [await failureOf(exchange.watchTrades(btc)), await exchange.watchTrades(btc)],
    streams: {
      [`${url}/trades`]: [
        { sends: { chId: '0xb' } },
        { gets: 'an error occurred' },
        { sends: { chId: '0xb' } },
        { gets: { symbol: 'NEW/USD:USDC', price: 1, amount: 1 } },
        { gets: { symbol: btc, timestamp: 5, side: 'buy', price: 100, amount: 2 } },
      ],
    },
    returns: ['ExchangeError: an error occurred', [{ symbol: btc, timestamp: 5, cost: 200 }]],
  },

  'the account of the options is loaded for all markets and then subscribed; a second one is refused': {
    settings: { options: { accountNumber: 7 } },
    // The first call asks for btc alone, yet the long of eth from the same answer must be kept:
    // when the short of 3 arrives, the second call reports that long with 0 beside it. `failureOf`
    // wraps both calls for account 8, so a refusal by either one satisfies the case.
    call: async (exchange) => [
      await sizesOf(exchange.watchPositions([btc])),
      await sizesOf(exchange.watchPositions([eth])),
      await failureOf(
        exchange
          .watchPositions(undefined, undefined, undefined, { accountNumber: 8 })
          .then(() => exchange.watchPositions(undefined, undefined, undefined, { accountNumber: 8 })),
      ),
    ],
    dialogue: {
      'POST /api/marlix/positions': inTurn([position(btc, 'long', 1), position(eth, 'long', 2)], []),
    },
    streams: {
      [`${url}/positions`]: [{ sends: { accountNumber: 7 } }, { gets: position('0xe', 'short', 3) }],
    },
    returns: [[`${btc} long 1`], [`${eth} long 0`, `${eth} short 3`], expect.stringMatching(/^NotSupported/)],
  },

  'requests and streams go to the addresses that were set': {
    settings: {
      options: { accountNumber: 7 },
      urls: { api: { rest: 'https://own.example/v2', ws: { swap: 'wss://own.example/stream' } } },
    },
    // Only the last part of each address, `/positions` or `/trades`, comes from the adapter; what
    // stands before it must come from the settings.
    call: async (exchange) => [await sizesOf(exchange.fetchPositions()), await exchange.watchTrades(btc)],
    dialogue: { 'POST /v2/positions': [position(btc, 'long', 1)] },
    streams: {
      'wss://own.example/stream/trades': [{ sends: { chId: '0xb' } }, { gets: { symbol: btc, price: 1 } }],
    },
    returns: [[`${btc} long 1`], [{ symbol: btc, price: 1 }]],
  },

  'positions need an account': {
    call: (exchange) => exchange.watchPositions(),
    streams: {},
    throws: new ArgumentsRequired('aftermath fetchPositions() requires an accountNumber parameter in params'),
  },
});
