import type net from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { WebSocketServer, type WebSocket } from 'ws';
import { BaseError, ExchangeNotAvailable } from '../../../../marlix/base/errors.ts';
import { venue } from '../../venue.ts';

const DURATION_MS = 3000;
const symbols = ['BTC/EUR', 'ETH/EUR', 'LTC/EUR'];

let seed = 11;
const random = (below: number) => (seed = (seed * 48271) % 2147483647) % below;

/** Answers every subscription, but not always in time, not always in whole, and not always at all. */
function misbehave(socket: WebSocket, wire: net.Socket, text: string): void {
  const { sub, unsub, id, login } = JSON.parse(text);
  const [channel, market] = (sub ?? '').split(':');
  let sequence = 0;
  const frames: { [channel: string]: () => unknown } = {
    trades: () => ({ market, trades: [[`${sequence++}`, 1, Date.now()]] }),
    'candles-M1': () => ({ market, candle: [sequence++, 1, 1, 1, 1, 1] }),
    book: () => ({ market, book: { sequence: sequence++, bids: [['1', '1']] } }),
    orders: () => ({ order: { id: `${sequence++}`, symbol: symbols[0], timestamp: Date.now() } }),
  };
  const answer = () => {
    if (socket.readyState !== socket.OPEN) return;
    const mood = random(60);
    if (mood === 0) socket.terminate();
    else if (mood === 1) socket.close(1012);
    else if (mood === 2) socket.send('{"trades":[');
    else if (mood === 3) socket.send('{"trades":7,"market":"BTCEUR"}');
    else if (mood === 4) wire.write('no frame at all');
    else if (mood === 5) socket.send(JSON.stringify({ error: '401' }));
    else if (mood === 6) return;
    else if (login) socket.send('{"login":"ok"}');
    else if (unsub) socket.send(JSON.stringify({ unsubbed: id }));
    else socket.send(JSON.stringify(frames[channel]!()));
    if (sub) setTimeout(answer, random(20));
  };
  setTimeout(answer, random(30));
}

const openHandles = () =>
  process.getActiveResourcesInfo().filter((kind) => /Timeout|Immediate|TCP(Socket)?Wrap/.test(kind)).length;

test('whatever the server does, everybody gets a result or an error, and nothing is left', async () => {
  const before = openHandles();
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1' });
  server.on('connection', (socket, request) => {
    socket.on('error', () => {});
    socket.on('message', (text: Buffer) => misbehave(socket, request.socket, text.toString()));
  });
  await new Promise((resolve) => server.once('listening', resolve));
  const ws = `ws://127.0.0.1:${(server.address() as net.AddressInfo).port}`;

  const exchange = new venue({
    apiKey: 'key',
    secret: 'secret',
    urls: { api: { ws } },
    streaming: { keepAlive: 50 },
    options: { watchOrderBook: { snapshotRetryDelay: 5 } },
  });
  exchange.log = () => {};
  exchange.setMarkets(
    symbols.map((symbol) =>
      exchange.buildMarket({ id: symbol.replace('/', ''), baseId: symbol.slice(0, 3), quoteId: 'EUR' }),
    ),
  );
  exchange.fetchOrderBook = async (symbol) => {
    await sleep(random(20));
    if (random(3) === 0) throw new ExchangeNotAvailable('venue is busy');
    return { symbol, bids: [], asks: [], nonce: random(5), timestamp: undefined, datetime: undefined };
  };

  const calls = [
    (symbol: string) => exchange.watchTrades(symbol),
    (symbol: string) => exchange.watchOHLCV(symbol),
    (symbol: string) => exchange.watchOrderBook(symbol),
    () => exchange.watchOrders(),
    (symbol: string) => exchange.unWatchTrades(symbol),
  ];
  const end = Date.now() + DURATION_MS;
  const outcomes = { results: 0, errors: 0, strange: [] as unknown[] };
  const use = async (call: (symbol: string) => Promise<unknown>) => {
    while (Date.now() < end) {
      try {
        await call(symbols[random(symbols.length)]!);
        outcomes.results++;
      } catch (error) {
        outcomes.errors++;
        if (!(error instanceof BaseError || error instanceof TypeError)) outcomes.strange.push(error);
        await sleep(1);
      }
    }
  };
  const callers = Array.from({ length: 30 }, (_, index) => use(calls[index % calls.length]!));
  await sleep(DURATION_MS);
  await exchange.close();
  await Promise.all(callers);
  await exchange.close();
  for (const socket of server.clients) socket.terminate();
  await new Promise((resolve) => server.close(resolve));

  expect(outcomes).toMatchObject({ strange: [] });
  expect(Math.min(outcomes.results, outcomes.errors)).toBeGreaterThan(50);
  expect(exchange.clients).toEqual({});
  await expect.poll(openHandles, { timeout: 2000 }).toBeLessThanOrEqual(before);
});
