/*
 * Checks the extended client against scripted streams in which each kind of data has an address of
 * its own. No subscribe frames appear: opening the address is the subscription, so a fault can
 * only be cured by opening a new connection, written as `opens`. Many frames carry a sequence
 * number, which decides whether a frame is used, skipped as a repeat or treated as a gap. The
 * account address is the exception to one kind per address, as balances, orders and positions all
 * arrive there.
 */
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { extended } from '../../../marlix/pro/extended.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const base = 'wss://api.starknet.extended.exchange/stream.extended.exchange/v1';
const symbol = 'BTC/USDC:USDC';
const m = 'BTC-USD';

/**
 * Trades, candles and funding rates come without a `type`, so there the address alone tells what
 * the data is. The frame's own time is always `now`.
 */
const push = (type: string | undefined, data: unknown, seq?: number) => ({
  gets: { type, data, ts: now, seq },
});
/**
 * Takes the bids as objects and leaves the asks empty, so results depend on one side only.
 */
const book = (type: string, seq: number, ...b: Dict[]) => push(type, { m, b, a: [] }, seq);
/**
 * The frame's number and the trade's id are separate arguments: `seq` finds repeated frames, `i`
 * becomes the id in the result.
 */
const trade = (seq: number, i: number) => push(undefined, [{ m, S: 'BUY', i, p: '100', q: '1' }], seq);
/**
 * Only the total and the free amount are sent; the client must work out what is used by
 * subtraction.
 */
const balance = (total: string, free: string) =>
  push('BALANCE', { balance: { collateralName: 'USDC', balance: total, availableForWithdrawal: free } });

testStreams(extended, { apiKey: 'key', privateKey: '0x1234' }, [{ id: m, symbol }], {
  'a limit costs the book no levels, and after a gap a new connection brings a snapshot': {
    // Delta 9 precedes the snapshot and is ignored. Although each call asks for one level, 99 must
    // be there once 100 goes, so the limit may cut only the result and not the kept book. In delta
    // 11 `q` is a change, 2 - 2 = 0, which removes the level. Number 13 follows 11, so 12 is
    // missing and the call fails. The new connection counts from 1 again, which must not look like
    // a step back.
    call: async (exchange) => {
      const bids = async () => (await exchange.watchOrderBook(symbol, 1)).bids.join(' ');
      return [await bids(), await bids(), await failureOf(bids()), await bids()];
    },
    streams: {
      [`${base}/orderbooks/${m}`]: [
        book('DELTA', 9, { p: '1', q: '1' }),
        book('SNAPSHOT', 10, { p: '100', q: '2' }, { p: '99', q: '3' }),
        book('DELTA', 11, { p: '100', q: '-2', c: '0' }),
        book('DELTA', 13, { p: '98', q: '1' }),
        { opens: {} },
        book('SNAPSHOT', 1, { p: '90', q: '1' }),
      ],
    },
    returns: ['100,2', '99,3', 'InvalidNonce: extended watchOrderBook received invalid nonce', '90,1'],
  },
  'a frame of trades that comes twice counts once, and an error ends its connection': {
    // Code 1600 and code 1 lead to different error classes, and after each the next call opens a
    // new connection. The frame with number 1 is delivered twice. The repeat is neither a gap nor
    // a new result, so the fourth call waits for trade 2.
    call: async (exchange) => [
      await failureOf(exchange.watchTrades(symbol)),
      await failureOf(exchange.watchTrades(symbol)),
      await exchange.watchTrades(symbol),
      await exchange.watchTrades(symbol),
    ],
    streams: {
      [`${base}/publicTrades/${m}`]: [
        { gets: { error: { code: 1600, message: 'no' } } },
        { opens: {} },
        { gets: { error: { code: 1, message: 'Internal error' } } },
        { opens: {} },
        trade(1, 1),
        trade(1, 1),
        trade(2, 2),
      ],
    },
    returns: [
      expect.stringMatching(/^BadRequest/),
      expect.stringMatching(/^ExchangeNotAvailable/),
      [{ id: '1', side: 'buy' }],
      [{ id: '2' }],
    ],
  },
  'index candles, mark prices and funding rates each have their address': {
    // Index candles are kept under `1h:index-prices`, so they cannot mix with other candles of the
    // same timeframe. The mark price carries a `ts` of 0 in its data, but the result takes the
    // time of the frame. A candle type of `..` would alter the path, so it is rejected and no
    // address is opened for it.
    call: async (exchange) => [
      await exchange.watchOHLCV(symbol, '1h', undefined, undefined, { price: 'index' }),
      Object.keys(exchange.ohlcvs[symbol]),
      await exchange.watchMarkPrice(symbol),
      await exchange.watchFundingRate(symbol),
      await failureOf(exchange.watchOHLCV(symbol, '1h', undefined, undefined, { candleType: '..' })),
    ],
    streams: {
      [`${base}/candles/${m}/index-prices?interval=PT1H`]: [
        push(undefined, [{ T: 60, o: 1, h: 4, l: 1, c: 2, v: 9 }], 1),
      ],
      [`${base}/prices/mark/${m}`]: [push('MP', { m, p: '100', ts: 0 })],
      [`${base}/funding/${m}`]: [push(undefined, { m, f: '0.001', T: 60 })],
    },
    returns: [
      [[60, 1, 4, 1, 2, 9]],
      ['1h:index-prices'],
      { symbol, markPrice: 100, timestamp: now },
      { symbol, fundingRate: 0.001, fundingTimestamp: 60, timestamp: now },
      expect.stringMatching(/^BadRequest/),
    ],
  },
  'the account opens with the key; what is used follows each balance, and a turned position leaves no old side':
    {
      // The key travels in the headers of the account connection, and the last expected
      // `undefined` shows that it is not left in the shared options, where other connections would
      // pick it up. Used follows each balance: 100 - 60 = 40, then 100 - 90 = 10. The closed long
      // still reports size 2 but must come out as 0 beside the new short.
      call: async (exchange) => {
        const sizes = async () =>
          (await exchange.watchPositions([symbol])).map((p) => `${p.side} ${p.contracts}`);
        // The elements are evaluated in order, so the headers are read after the account
        // connection has been opened.
        return [
          await exchange.watchBalance(),
          await exchange.watchBalance(),
          await exchange.watchOrders(symbol),
          await sizes(),
          await sizes(),
          exchange.options.ws.options.headers['X-Api-Key'],
        ];
      },
      streams: {
        [`${base}/account`]: [
          { opens: { 'x-api-key': 'key', 'user-agent': expect.stringContaining('Chrome') } },
          balance('100', '60'),
          balance('100', '90'),
          push('ORDER', { orders: [{ id: 7, market: m, status: 'NEW' }] }),
          push('POSITION', { positions: [{ market: m, side: 'LONG', size: '2' }] }),
          push('POSITION', {
            positions: [
              { market: m, side: 'SHORT', size: '1' },
              { market: m, side: 'LONG', size: '2', status: 'CLOSED' },
            ],
          }),
        ],
      },
      returns: [
        { USDC: { used: 40 } },
        { USDC: { used: 10 } },
        [{ id: '7', status: 'open' }],
        ['long 2'],
        ['long 0', 'short 1'],
        undefined,
      ],
    },
});
