/*
 * Runs the paradex adapter through scripted conversations on two urls: market data comes as binary
 * frames on the public one, orders as JSON behind a login on the other. Most helpers here write
 * those binary frames byte by byte, so that the adapter's decoder is tested against known numbers.
 * The cases then cover whole books, missing values, refused logins and subscriptions, and trades
 * that arrive twice.
 */
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { paradex } from '../../../marlix/pro/paradex.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const url = 'wss://ws.api.prod.paradex.trade/v1';
const publicUrl = `${url}?sbeSchemaId=1&sbeSchemaVersion=1`;
const settings = { options: { authToken: 'the-token', expires: 4_000_000_000 } };
const [btc, eth] = ['BTC/USD:USDC', 'ETH/USD:USDC'];
const market = 'BTC-USD-PERP';
const markets = [
  { symbol: btc, id: market },
  { symbol: eth, id: 'ETH-USD-PERP' },
];

const subscribes = (channel: string) => ({
  sends: { jsonrpc: '2.0', method: 'subscribe', params: { channel } },
});
/**
 * Logins carry an id that counts up with each attempt, so that a reply can be told from others;
 * the subscriptions above have none.
 */
const logsIn = (id: number) => ({
  sends: { jsonrpc: '2.0', id, method: 'auth', params: { bearer: 'the-token' } },
});
const push = (channel: string, data: Dict) => ({ gets: { params: { channel, data } } });

/**
 * The lowest signed 64-bit number marks a value the exchange does not know. The ticker's `bid` is
 * expected as undefined for it.
 */
const none = -(2n ** 63n);
/**
 * Microseconds; the adapter has to return `now` in milliseconds.
 */
const time = BigInt(now) * 1000n;
/**
 * Fixed-point numbers with eight decimals: 0.25 becomes 25,000,000n. Rounding removes
 * floating-point residue, on which BigInt would throw.
 */
const units = (value: number) => BigInt(Math.round(value * 1e8));
/**
 * Two bytes, the lower one first: 300 gives [44, 1].
 */
const short = (value: number) => [value % 256, Math.floor(value / 256)];
/** A bigint fills eight bytes, a number one. */
const bytesOf = (fields: (bigint | number)[]) =>
  fields.flatMap((field) =>
    typeof field === 'bigint' ? [...new Uint8Array(BigInt64Array.of(field).buffer)] : [field],
  );
/** A frame of schema 1: behind the fixed fields stand lists of levels, and texts. */
const frame = (template: number, fields: (bigint | number)[], ...rest: (string | number[][])[]) => {
  // Built first because the header has to state its length.
  const block = bytesOf(fields);
  // A text has one byte for its length. A list has the size of a level, 16 bytes for price and
  // amount, and then the number of levels.
  const behind = rest.flatMap((part) =>
    typeof part === 'string'
      ? [part.length, ...Buffer.from(part)]
      : [...short(16), ...short(part.length), ...bytesOf(part.flat().map(units))],
  );
  // Four shorts make the header: length of the fixed block, template, schema and version.
  return {
    gets: Uint8Array.from([block.length, template, 1, 1].flatMap(short).concat(block, behind)),
  };
};

/**
 * The texts are the market and then the trade's id, which may be left out. The amount of 1n is the
 * smallest there is, 0.00000001.
 */
const trade = (...texts: string[]) => frame(1, [time, 7n, -5n, 2, units(42_000.5), 1n, time, 1], ...texts);
const book = (seq: bigint, bids: number[][], asks: number[][]) =>
  frame(3, [time, seq, 0, ...Array(9).fill(none)], bids, asks, market);
/**
 * The long figure is the volume. It is beyond what a double holds exactly, so the ticker's `info`
 * has to give it as the text '12345678901.12345678'.
 */
const summary = (id: string, last: bigint) =>
  frame(4, [time, 7n, units(99), none, last, 1_234_567_890_112_345_678n, ...Array(24).fill(none)], id);
/**
 * The last short is the interval in hours, returned as '8h'.
 */
const funding = (rate: number) =>
  frame(5, [time, 7n, units(rate), 0n, time, 0n, units(rate), ...short(8)], market);

const books = `order_book.${market}.snapshot@15@100ms`;
const summaryOf = async (call: Promise<Dict>) =>
  call.then(({ bids, asks, nonce }) => `${bids.join(' ')} | ${asks.join(' ')} at ${nonce}`);
const idsOf = async (call: Promise<Dict[]>) => (await call).map(({ id }) => id).join();

testStreams(paradex, settings, markets, {
  'every frame is a whole book, and unknown ones are skipped': {
    // The frame of template 2 must not settle the call. Bids come in as 99, 100 and are returned
    // with the best first. The second book replaces the first although its number falls from 4 to
    // 2, and its empty side leaves a blank.
    call: async (exchange) => [
      await summaryOf(exchange.watchOrderBook(btc)),
      await summaryOf(exchange.watchOrderBook(btc)),
    ],
    streams: {
      [publicUrl]: [
        subscribes(books),
        frame(2, [time], market),
        book(
          4n,
          [
            [99, 1],
            [100, 0.25],
          ],
          [[101, 1]],
        ),
        book(2n, [[98, 1]], []),
      ],
    },
    returns: ['100,0.25 99,1 | 101,1 at 4', '98,1 |  at 2'],
  },
  'a ticker keeps its decimals, and lacks what the exchange does not know': {
    // The summary of ETH comes first and must not settle the call for BTC.
    call: (exchange) => exchange.watchTicker(btc),
    streams: {
      [publicUrl]: [subscribes('markets_summary'), summary('ETH-USD-PERP', units(10)), summary(market, 1n)],
    },
    returns: {
      symbol: btc,
      timestamp: now,
      last: 0.00000001,
      markPrice: 99,
      bid: undefined,
      info: { volume_24h: '12345678901.12345678' },
    },
  },
  'only its own reply settles the login, and a refused one is tried again': {
    // The result without an id belongs to no login, so the call goes on waiting until id 1 is
    // refused. The second call logs in anew as 2, and only after that does it subscribe.
    call: async (exchange) => [await failureOf(exchange.watchOrders()), await exchange.watchOrders(btc)],
    streams: {
      [url]: [
        logsIn(1),
        { gets: { result: {} } },
        { gets: { id: 1, error: { code: 40111, message: 'invalid bearer token' } } },
        logsIn(2),
        { gets: { id: 2, result: { node_id: 'n' } } },
        subscribes(`orders.${market}`),
        push(`orders.${market}`, { id: 'o1', market, status: 'OPEN', size: '2', remaining_size: '2' }),
      ],
    },
    returns: [expect.stringMatching(/^BadRequest/), [{ id: 'o1', status: 'open' }]],
  },
  'a refused subscription is tried again': {
    // After the refusal the same channel has to be requested again rather than be taken as
    // subscribed. Two symbols mean two channels, but one frame for BTC is enough to settle the
    // call.
    call: async (exchange) => [
      await failureOf(exchange.watchFundingRates()),
      await exchange.watchFundingRates(),
      await exchange.watchFundingRates([btc, eth]),
    ],
    streams: {
      [publicUrl]: [
        subscribes('funding_data'),
        { gets: { error: { message: 'busy' } } },
        subscribes('funding_data'),
        funding(0.0001),
        subscribes(`funding_data.${market}`),
        subscribes('funding_data.ETH-USD-PERP'),
        funding(-0.0002),
      ],
    },
    returns: [
      'ExchangeError: paradex {"message":"busy"}',
      { [btc]: { fundingRate: 0.0001, interval: '8h', timestamp: now } },
      { [btc]: { fundingRate: -0.0002 } },
    ],
  },
  'a trade that comes for all markets and for its own is kept once; some have no id': {
    // The repeated 't2' does not settle the third call, which waits for 't3'. The last trade has
    // no id to compare and has to be kept.
    call: async (exchange) => [
      await idsOf(exchange.watchTrades()),
      await idsOf(exchange.watchTrades(btc)),
      await idsOf(exchange.watchTrades(btc)),
      await exchange.watchTrades(btc),
    ],
    streams: {
      [publicUrl]: [
        subscribes('trades.ALL'),
        trade('ETH-USD-PERP', 't1'),
        subscribes(`trades.${market}`),
        trade(market, 't2'),
        trade(market, 't2'),
        trade(market, 't3'),
        trade(market),
      ],
    },
    returns: [
      't1',
      't2',
      't3',
      [{ id: undefined, side: 'sell', price: 42_000.5, amount: 0.00000001, timestamp: now }],
    ],
  },
});
