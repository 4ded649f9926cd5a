/*
 * Runs thirty concurrent callers for three seconds against a local WebSocket server that drops
 * frames, refuses requests, sends garbage and cuts connections. Each call must end in a result or
 * a BaseError; anything else, a failed expectation inside a caller included, is collected as
 * strange and fails the test at the end. The server numbers its connections and writes that number
 * into the bids, so a book can be traced to the connection that fed it. Afterwards the exchange
 * and the server are closed, and the timers and sockets of the process are counted against the
 * number at the start.
 */
import type net from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { WebSocketServer, type WebSocket } from 'ws';
import { BaseError } from '../../../../marlix/base/errors.ts';
import { venue } from '../../venue.ts';

const DURATION_MS = 3000;
const symbols = ['BTC/EUR', 'ETH/EUR', 'LTC/EUR'];

/**
 * The sequence of numbers is fixed, but server and callers draw from it in the order in which
 * their timers and frames happen to come, so two runs can still differ.
 */
let seed = 11;
const random = (below: number) => (seed = (seed * 48271) % 2147483647) % below;

/** The one bid of a book tells its connection and its last update, so that a level from another one shows. */
const bidOf = (connection: number, last: number) => [connection * 1_000_000 + last, 1];

/** Answers every message, but not always in time, not always in whole, and not always at all. */
function misbehave(socket: WebSocket, wire: net.Socket, connection: number): (text: string) => void {
  const running = new Map<string, number>();
  const send = (frame: unknown) => socket.send(JSON.stringify(frame));
  // The keys must equal the part of a topic before its colon, because the beat looks them up
  // without a check. "orders" has no colon, so its market is undefined and JSON.stringify leaves
  // it out.
  const frames: { [channel: string]: (count: number) => object } = {
    trades: (count) => ({ trades: [{ id: `${count}` }] }),
    candles: (count) => ({ candle: [count, 1, 1, 1, 1, 1] }),
    orders: (count) => ({ orders: [{ id: `${count}`, symbol: symbols[0] }] }),
    // Each change removes the bid before it and adds its own: on connection 2, the update 7
    // deletes 2000006 and stores 2000007. A book that follows without a gap therefore has exactly
    // one bid.
    book: (last) =>
      last === 0
        ? { book: { last, bids: [bidOf(connection, last)] } }
        : {
            change: {
              first: last,
              last,
              bids: [[bidOf(connection, last - 1)[0], 0], bidOf(connection, last)],
            },
          },
  };
  const mishaps = [
    () => socket.terminate(),
    () => socket.close(1012),
    () => socket.send('{"trades":['),
    () => socket.send('{"trades":7,"market":"BTCEUR"}'),
    () => wire.write('no frame at all'),
    () => send({ error: '401' }),
  ];
  const beat = setInterval(() => {
    for (const [name, count] of running) {
      const [channel = '', market] = name.split(':');
      // The count goes up even if the frame is then withheld, which is what makes a gap in the
      // numbers of a book.
      running.set(name, count + 1);
      // Only the first frame always comes: without its snapshot a book would rightly wait.
      if (count === 0 || random(30) > 0) send({ market, ...frames[channel]!(count) });
    }
    // Six of 150 numbers hit a mishap, so about one beat in 25 brings one; the others index past
    // the end and do nothing.
    mishaps[random(150)]?.();
  }, 3);
  socket.on('close', () => clearInterval(beat));
  return (text) => {
    const { sub, unsub, id } = JSON.parse(text);
    // One request in eight is refused and changes nothing, and one is carried out without an
    // answer; the other six are carried out and confirmed.
    const mood = random(8);
    if (mood === 0) return send({ id, error: '404' });
    if (sub) running.set(sub, 0);
    if (unsub) running.delete(unsub);
    if (mood > 1) send({ id });
  };
}

const openHandles = () =>
  process.getActiveResourcesInfo().filter((kind) => /Timeout|Immediate|TCP(Socket)?Wrap/.test(kind)).length;

test('whatever the server does, everybody gets a result or an error, and nothing is left', async () => {
  const before = openHandles();
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1' });
  let connections = 0;
  server.on('connection', (socket, request) => {
    const answer = misbehave(socket, request.socket, ++connections);
    socket.on('error', () => {});
    socket.on('message', (text: Buffer) => answer(text.toString()));
  });
  await new Promise((resolve) => server.once('listening', resolve));
  const ws = `ws://127.0.0.1:${(server.address() as net.AddressInfo).port}`;

  const exchange = new venue({
    apiKey: 'key',
    secret: 'secret',
    urls: { api: { ws } },
    timeout: 100,
    streaming: { keepAlive: 200 },
  });
  exchange.log = () => {};
  exchange.setMarkets(
    symbols.map((symbol) =>
      exchange.buildMarket({ id: symbol.replace('/', ''), baseId: symbol.slice(0, 3), quoteId: 'EUR' }),
    ),
  );

  const connectionsOfBooks = new Set<number>();
  const watchBook = async (symbol: string) => {
    const { bids, nonce } = await exchange.watchOrderBook(symbol);
    // The nonce is the number of the last update, so this fails if a level of an earlier
    // connection or update is left in the book.
    expect([...bids]).toEqual([bidOf(connections, nonce!)]);
    connectionsOfBooks.add(connections);
  };
  const calls = [
    (symbol: string) => exchange.watchTrades(symbol),
    (symbol: string) => exchange.watchOHLCV(symbol),
    watchBook,
    () => exchange.watchOrders(),
    (symbol: string) => sleep(20).then(() => exchange.unWatchTrades(symbol)),
  ];
  const end = Date.now() + DURATION_MS;
  const outcomes = { results: 0, errors: new Set<string>(), strange: [] as unknown[] };
  const use = async (call: (symbol: string) => Promise<unknown>) => {
    while (Date.now() < end) {
      try {
        await call(symbols[random(symbols.length)]!);
        outcomes.results++;
      } catch (error) {
        if (error instanceof BaseError) outcomes.errors.add(error.name);
        else outcomes.strange.push(error);
        // A call that fails at once would otherwise repeat without letting timers and sockets have
        // their turn.
        await sleep(1);
      }
    }
  };
  const callers = Array.from({ length: 30 }, (_, index) => use(calls[index % calls.length]!));
  // Nobody is helped by `close`: a caller that hangs keeps the test from ending.
  await Promise.all(callers);
  await exchange.close();
  // Closing the server does not end the connections that are still open, and its callback waits
  // for them.
  for (const socket of server.clients) socket.terminate();
  await new Promise((resolve) => server.close(resolve));

  expect(outcomes).toMatchObject({ strange: [] });
  expect(outcomes.results).toBeGreaterThan(50);
  expect([...outcomes.errors]).toEqual(
    expect.arrayContaining(['BadSymbol', 'ChecksumError', 'NetworkError']),
  );
  expect(connectionsOfBooks.size).toBeGreaterThan(1);
  expect(exchange.clients).toEqual({});
  await expect.poll(openHandles, { timeout: 2000 }).toBeLessThanOrEqual(before);
});
