import { fork } from 'node:child_process';
import type net from 'node:net';
import { WebSocket, WebSocketServer } from 'ws';
import { Exchange } from '../marlix/base/exchange.ts';
import type { StreamClient } from '../marlix/base/ws/streamClient.ts';
import { BidSide } from '../marlix/base/ws/orderBookSide.ts';

/** What this file is started with where it plays the exchange. */
const SERVER = 'serve-frames';
const FRAMES = 200_000;
const LEVELS = 1000;

type Kind = 'trades' | 'book';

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

const bookFrame = (type: string, turn: number, depth: number) => {
  const side = (best: number, step: number) =>
    Array.from({ length: depth }, (_, level) => {
      const place = type === 'snapshot' ? level : (turn * 7 + level * 13) % 50;
      return [
        (best + step * place).toFixed(2),
        type === 'delta' && (turn + level) % 5 === 0 ? '0' : `0.${turn + 101}`,
      ];
    });
  const data = { s: 'BTCUSDT', b: side(60123, -0.1), a: side(60124, 0.1), u: 177400507, seq: 66544703342 };
  return { topic: 'orderbook.50.BTCUSDT', type, ts: 1735787045678 + turn * 20, data, cts: 1735787045670 };
};

function framed(message: unknown): Buffer {
  const payload = Buffer.from(JSON.stringify(message));
  return Buffer.concat([Buffer.from([0x81, 126, payload.length >> 8, payload.length & 255]), payload]);
}

const pieceOf = (make: (turn: number) => unknown) =>
  Buffer.concat(Array.from({ length: 500 }, (_, turn) => framed(make(turn))));

/** Sends the frames of the kind that it is asked for as fast as they are taken, many in one piece. */
function serveFrames(): void {
  const pieces = {
    trades: [pieceOf(() => trade)],
    book: [
      pieceOf((turn) => bookFrame('delta', turn, 3)),
      pieceOf((turn) => (turn === 0 ? bookFrame('snapshot', turn, 50) : bookFrame('delta', turn, 3))),
    ],
  };
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1', perMessageDeflate: false });
  server.on('listening', () => process.send!((server.address() as net.AddressInfo).port));
  server.on('connection', (client, { socket }) =>
    client.on('message', (kind: Buffer) => {
      const [usual, first = usual] = pieces[kind.toString() as Kind];
      let sent = 0;
      const send = () => {
        while (sent < FRAMES) {
          sent += 500;
          if (!socket.write(sent === 500 ? first! : usual!)) return socket.once('drain', send);
        }
      };
      send();
    }),
  );
}

/** Streams as an adapter does. */
class Feed extends Exchange {
  private received = 0;

  override watchOrderBook(symbol: string) {
    return this.watchBooks('orderbook', symbol, undefined, (feeds) => {
      const topics = feeds.map((feed) => ({ ...feed, name: `orderbook.50.${feed.market.id}` }));
      return this.subscribeTopics(this.urls.api.ws, topics, () => 'book');
    });
  }

  override handleMessage(client: StreamClient, message: any) {
    if (message.topic) {
      const { s, b: bids, a: asks } = message.data;
      const step = message.type === 'snapshot' ? 'replaceBook' : 'updateBook';
      this[step](client, 'orderbook', this.safeSymbol(s), { bids, asks, timestamp: message.ts });
      return;
    }
    const { symbol, id, price, amount, side, timestamp } = message;
    this.keepRecords(client, 'trades', [
      { symbol, id, price: Number(price), amount: Number(amount), side, timestamp },
    ]);
    if (++this.received === FRAMES) client.resolve(true, 'complete');
  }
}

async function receiveWithMarlix(url: string, kind: Kind): Promise<number> {
  const exchange = new Feed({ enableRateLimit: false, urls: { api: { ws: url } } });
  exchange.setMarkets([exchange.buildMarket({ id: 'BTCUSDT', baseId: 'BTC', quoteId: 'USDT' })]);
  await exchange.client(url).connect();
  const started = performance.now();
  if (kind === 'trades') await exchange.watch(url, 'complete', kind);
  else for (let frames = 0; frames < FRAMES; frames++) await exchange.watchOrderBook('BTC/USDT');
  const elapsed = performance.now() - started;
  await exchange.close();
  return elapsed;
}

function receiveWithSocketAlone(url: string, kind: Kind): Promise<number> {
  return new Promise((resolve) => {
    const socket = new WebSocket(url);
    let started = 0;
    let received = 0;
    socket.on('open', () => {
      started = performance.now();
      socket.send(kind);
    });
    socket.on('message', (data: Buffer) => {
      JSON.parse(data.toString());
      if (++received < FRAMES) return;
      resolve(performance.now() - started);
      socket.close();
    });
  });
}

async function frameRatio(kind: Kind): Promise<number> {
  const server = fork(import.meta.filename, [SERVER]);
  const port = await new Promise<number>((resolve) => server.once('message', resolve));
  const url = `ws://127.0.0.1:${port}`;
  const ratios = [];
  for (let turn = 0; turn < 7; turn++) {
    const alone = await receiveWithSocketAlone(url, kind);
    ratios.push(alone / (await receiveWithMarlix(url, kind)));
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
      ratio: await frameRatio('trades'),
      limit: 0.5,
      atMost: false,
    },
    {
      name: 'book updates from socket to caller, of what the socket alone reaches',
      ratio: await frameRatio('book'),
      limit: 0.33,
      atMost: false,
    },
  ];
}

if (process.argv[2] === SERVER) serveFrames();
