import { fork } from 'node:child_process';
import type net from 'node:net';
import { WebSocket, WebSocketServer } from 'ws';
import { Exchange } from '../marlix/base/exchange.ts';
import { RecordCache } from '../marlix/base/ws/cache.ts';
import type { StreamClient } from '../marlix/base/ws/streamClient.ts';
import { BidSide } from '../marlix/base/ws/orderBookSide.ts';

/** What this file is started with where it plays the exchange. */
const SERVER = 'serve-trades';
const FRAMES = 200_000;
const LEVELS = 1000;

const trade = {
  stream: 'trades',
  symbol: 'BTC/USDT',
  id: '3456789012',
  price: '60123.45000000',
  amount: '0.00123000',
  side: 'buy',
  buyer: '88765432101',
  seller: '88765432102',
  timestamp: 1735787045678,
  received: 1735787045679,
};

/** Sends the frames as fast as they are taken, many in one piece. */
function serveTrades(): void {
  const payload = Buffer.from(JSON.stringify(trade));
  const frame = Buffer.concat([Buffer.from([0x81, 126, payload.length >> 8, payload.length & 255]), payload]);
  const piece = Buffer.concat(Array(500).fill(frame));
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1', perMessageDeflate: false });
  server.on('listening', () => process.send!((server.address() as net.AddressInfo).port));
  server.on('connection', (client, { socket }) => {
    let sent = 0;
    const send = () => {
      while (sent < FRAMES) {
        sent += 500;
        if (!socket.write(piece)) return socket.once('drain', send);
      }
    };
    client.on('message', send);
  });
}

/** Keeps trades as an adapter does, and tells when it has them all. */
class Feed extends Exchange {
  private received = 0;

  override handleMessage(client: StreamClient, { symbol, id, price, amount, side, timestamp }: any) {
    const trades = (this.trades[symbol] ??= new RecordCache(1000));
    trades.append({ symbol, id, price: Number(price), amount: Number(amount), side, timestamp });
    client.resolve(trades, `trades:${symbol}`);
    if (++this.received === FRAMES) client.resolve(true, 'complete');
  }
}

async function receiveWithMarlix(url: string): Promise<number> {
  const exchange = new Feed({ enableRateLimit: false });
  await exchange.client(url).connect();
  const started = performance.now();
  await exchange.watch(url, 'complete', 'start');
  const elapsed = performance.now() - started;
  await exchange.close();
  return elapsed;
}

function receiveWithSocketAlone(url: string): Promise<number> {
  return new Promise((resolve) => {
    const socket = new WebSocket(url);
    let started = 0;
    let received = 0;
    socket.on('open', () => {
      started = performance.now();
      socket.send('start');
    });
    socket.on('message', (data: Buffer) => {
      JSON.parse(data.toString());
      if (++received < FRAMES) return;
      resolve(performance.now() - started);
      socket.close();
    });
  });
}

async function frameRatio(): Promise<number> {
  const server = fork(import.meta.filename, [SERVER]);
  const port = await new Promise<number>((resolve) => server.once('message', resolve));
  const url = `ws://127.0.0.1:${port}`;
  const ratios = [];
  for (let turn = 0; turn < 7; turn++) {
    const alone = await receiveWithSocketAlone(url);
    ratios.push(alone / (await receiveWithMarlix(url)));
  }
  server.kill();
  return median(ratios);
}

/** Six of ten updates change a level; the others remove one or put it back. */
function bookUpdates(): [price: number, size: number][] {
  let seed = 7;
  const random = (below: number) => (seed = (seed * 48271) % 2147483647) % below;
  const removed: number[] = [];
  return Array.from({ length: 20_000 }, (_, turn) => {
    const kind = turn % 10;
    if (kind < 6) return [removed.length ? 1 + random(LEVELS) : 1, 1 + random(99)];
    if (kind % 2) return [removed.pop() ?? 1, 5];
    removed.push(1 + random(LEVELS));
    return [removed.at(-1)!, 0];
  });
}

function bookRatio(): number {
  const updates = bookUpdates();
  const levels = Array.from({ length: LEVELS }, (_, index) => [index + 1, 1]);
  const ratios = Array.from({ length: 7 }, () => {
    const side = new BidSide(levels);
    const plain = levels.map((level) => [...level]);
    const own = time(() => {
      for (const [price, size] of updates) side.store(price, size);
    });
    const sorting = time(() => {
      for (const [price, size] of updates) {
        const position = plain.findIndex((level) => level[0] === price);
        if (position < 0) plain.push([price, size]);
        else if (size) plain[position]![1] = size;
        else plain.splice(position, 1);
        plain.sort((a, b) => b[0]! - a[0]!);
      }
    });
    return sorting / own;
  });
  return median(ratios);
}

function time(work: () => void): number {
  const started = performance.now();
  work();
  return performance.now() - started;
}

const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]!;

export async function run() {
  return [
    {
      name: 'updates of a book of 1,000 levels, times those of a list sorted anew',
      ratio: bookRatio(),
      limit: 20,
      atMost: false,
    },
    {
      name: 'trade frames from socket to cache, of what the socket alone reaches',
      ratio: await frameRatio(),
      limit: 0.5,
      atMost: false,
    },
  ];
}

if (process.argv[2] === SERVER) serveTrades();
