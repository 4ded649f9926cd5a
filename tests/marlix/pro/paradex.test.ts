import { setImmediate as nextTurn } from 'node:timers/promises';
import { expect } from 'vitest';
import type { Dict } from '../../../marlix/base/records.ts';
import { paradex } from '../../../marlix/pro/paradex.ts';
import { failureOf, now, testStreams } from '../streamingHarness.ts';

const url = 'wss://ws.api.prod.paradex.trade/v1';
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
const logsIn = (id: number) => ({
  sends: { jsonrpc: '2.0', id, method: 'auth', params: { bearer: 'the-token' } },
});
const push = (channel: string, data: Dict) => ({ gets: { params: { channel, data } } });

const books = `order_book.${market}.snapshot@15@100ms`;
const book = (seq_no: number, ...levels: string[][]) =>
  push(books, { market, seq_no, inserts: levels.map(([side, price]) => ({ side, price, size: '1' })) });
const summaryOf = async (call: Promise<Dict>) =>
  call.then(({ bids, asks, nonce }) => `${bids.join(' ')} | ${asks.join(' ')} at ${nonce}`);
const idsOf = async (call: Promise<Dict[]>) => (await call).map(({ id }) => id).join();

testStreams(paradex, settings, markets, {
  'every frame is a whole book': {
    call: async (exchange) => [
      await summaryOf(exchange.watchOrderBook(btc)),
      await summaryOf(exchange.watchOrderBook(btc)),
    ],
    streams: {
      [url]: [
        subscribes(books),
        book(4, ['BUY', '99'], ['SELL', '101'], ['BUY', '100']),
        book(2, ['BUY', '98']),
      ],
    },
    returns: ['100,1 99,1 | 101,1 at 4', '98,1 |  at 2'],
  },
  'only its own reply settles the login, and its refusal leaves the other streams': {
    call: async (exchange) => {
      const ticker = exchange.watchTicker(btc);
      await exchange.client(url).connect();
      await nextTurn();
      return [await failureOf(exchange.watchOrders()), await exchange.watchOrders(btc), await ticker];
    },
    streams: {
      [url]: [
        subscribes('markets_summary'),
        logsIn(2),
        { gets: { result: { channel: 'markets_summary' } } },
        { gets: { result: {} } },
        { gets: { id: 2, error: { code: 40111, message: 'invalid bearer token' } } },
        logsIn(3),
        { gets: { id: 3, result: { node_id: 'n' } } },
        subscribes(`orders.${market}`),
        push(`orders.${market}`, { id: 'o1', market, status: 'OPEN', size: '2', remaining_size: '2' }),
        push('markets_summary', { symbol: 'ETH-USD-PERP', last_traded_price: '10' }),
        push('markets_summary', { symbol: market, last_traded_price: '100' }),
      ],
    },
    returns: [
      expect.stringMatching(/^BadRequest/),
      [{ id: 'o1', status: 'open' }],
      { symbol: btc, last: 100 },
    ],
  },
  'a refused subscription is tried again': {
    call: async (exchange) => [
      await failureOf(exchange.watchFundingRates()),
      await exchange.watchFundingRates(),
      await exchange.watchFundingRates([btc, eth]),
    ],
    streams: {
      [url]: [
        subscribes('funding_data'),
        { gets: { error: { message: 'busy' } } },
        subscribes('funding_data'),
        push('funding_data', { market, created_at: now, funding_rate: '0.0001', funding_period_hours: 8 }),
        subscribes(`funding_data.${market}`),
        subscribes('funding_data.ETH-USD-PERP'),
        push(`funding_data.${market}`, { market, funding_rate: '0.0002' }),
      ],
    },
    returns: [
      'ExchangeError: paradex {"message":"busy"}',
      { [btc]: { fundingRate: 0.0001, interval: '8h', timestamp: now } },
      { [btc]: { fundingRate: 0.0002 } },
    ],
  },
  'a trade that comes for all markets and for its own is kept once': {
    call: async (exchange) => [
      await idsOf(exchange.watchTrades()),
      await idsOf(exchange.watchTrades(btc)),
      await idsOf(exchange.watchTrades(btc)),
    ],
    streams: {
      [url]: [
        subscribes('trades.ALL'),
        push('trades.ALL', { id: 't1', market: 'ETH-USD-PERP' }),
        subscribes(`trades.${market}`),
        push('trades.ALL', { id: 't2', market }),
        push(`trades.${market}`, { id: 't2', market }),
        push(`trades.${market}`, { id: 't3', market }),
      ],
    },
    returns: ['t1', 't2', 't3'],
  },
});
