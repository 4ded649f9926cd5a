/*
 * Measures streaming in three ways: updates of an order book side against a list sorted anew,
 * frames through whole adapters against a bare socket, and the growth of the heap in a process of
 * its own. For the frames, a server in another process sends the same kind to a bare WebSocket and
 * then to an adapter, seven times over. All but the heap ratio are yardstick over own time, so
 * higher is better and their limits are lower bounds.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { WebSocket } from 'ws';
import { Exchange } from '../marlix/base/exchange.ts';
import { BidSide } from '../marlix/base/ws/orderBookSide.ts';
import type { StreamClient } from '../marlix/base/ws/streamClient.ts';
import { bybit } from '../marlix/pro/bybit/index.ts';
import { kraken } from '../marlix/pro/kraken/index.ts';
import { startFrameServer, type FrameServer, type Kind } from './support/frameServer.ts';
import { processorTime } from './support/processorTime.ts';

const FRAMES = 200_000;
const LEVELS = 1000;

/** Keeps trades as an adapter does, and tells when it has them all. */
class TradeFeed extends Exchange {
  /**
   * Counts the frames of this instance; each run makes a new one and so starts at zero.
   */
  private received = 0;

  override handleMessage(client: StreamClient, { symbol, id, price, amount, side, timestamp }: any) {
    this.keepRecords(client, 'trades', [
      { symbol, id, price: Number(price), amount: Number(amount), side, timestamp },
    ]);
    // Settles the watch on 'complete' that receiveWithMarlix awaits, once the last trade has been
    // handed over.
    if (++this.received === FRAMES) client.resolve(true, 'complete');
  }
}

/**
 * The keys also name the kinds of frames that the server sends.
 */
const adapters = { plainTrades: TradeFeed, bybitBook: bybit, krakenBook: kraken };

async function receiveWithMarlix(server: FrameServer, kind: keyof typeof adapters): Promise<number> {
  const url = `${server.url}/spot`;
  const exchange: Exchange = new adapters[kind]({
    enableRateLimit: false,
    streaming: { keepAlive: 0 },
    urls: { api: { ws: { public: { spot: url }, publicV2: url } } },
    options: { watchOrderBook: { checksum: true } },
  });
  const info = { pair_decimals: 1, lot_decimals: 8 };
  exchange.setMarkets([exchange.buildMarket({ id: 'BTCUSDT', baseId: 'BTC', quoteId: 'USDT', info })]);
  // Connected before the time starts, so that the handshake is not counted.
  await exchange.client(url).connect();
  const started = processorTime();
  server.send(kind, FRAMES);
  // The books are awaited once per frame, as a caller would do it. This needs as many results as
  // frames, or the loop would still wait after the last one.
  if (kind === 'plainTrades') await exchange.watch(url, 'complete');
  else for (let frames = 0; frames < FRAMES; frames++) await exchange.watchOrderBook('BTC/USDT');
  const elapsed = processorTime() - started;
  await exchange.close();
  return elapsed;
}

async function receiveWithSocketAlone(server: FrameServer, kind: Kind): Promise<number> {
  const socket = new WebSocket(server.url);
  await once(socket, 'open');
  const started = processorTime();
  server.send(kind, FRAMES);
  let received = 0;
  // Nothing is awaited between the send and this listener, so no frame can arrive before it is
  // attached.
  await new Promise<void>((resolve) =>
    socket.on('message', (data: Buffer) => {
      JSON.parse(data.toString());
      if (++received === FRAMES) resolve();
    }),
  );
  const elapsed = processorTime() - started;
  socket.close();
  return elapsed;
}

async function frameRatio(kind: keyof typeof adapters): Promise<number> {
  const server = await startFrameServer();
  const ratios = [];
  for (let turn = 0; turn < 7; turn++) {
    // One after the other, because the server writes to its newest connection. A new connection
    // also starts its frames from the first, the snapshot.
    const alone = await receiveWithSocketAlone(server, kind);
    ratios.push(alone / (await receiveWithMarlix(server, kind)));
  }
  server.stop();
  return median(ratios);
}

function heapRatio(): Promise<number> {
  // The child needs the flag for its call of gc; the flags of this process are passed on with it.
  const execArgv = [...process.execArgv, '--expose-gc'];
  const measuring = fork(`${import.meta.dirname}/support/streamHeap.ts`, { execArgv });
  return new Promise((resolve, reject) => {
    measuring.once('message', resolve);
    // Rejects if the child ends without a report. After a report the promise is settled, and the
    // exit changes nothing.
    measuring.once('exit', () => reject(new Error('the heap was not measured')));
  });
}

/** Six of ten updates change a level; the others remove one or put it back. */
function bookUpdates(): [price: number, size: number][] {
  // A fixed seed gives the same updates in every run. The products stay below 2 ** 53, so the
  // arithmetic is exact.
  let seed = 7;
  const random = (below: number) => (seed = (seed * 48271) % 2147483647) % below;
  const removed: number[] = [];
  return Array.from({ length: 20_000 }, (_, turn) => {
    const kind = turn % 10;
    if (kind < 6) return [removed.length ? 1 + random(LEVELS) : 1, 1 + random(99)];
    // Kinds 7 and 9 put back, with size 5, the price that the turn before took out. So the book
    // has 999 or 1,000 levels throughout.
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
    // The rows are copied too, since sizes are written into them; shared rows would carry one
    // round's changes into the next.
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
        // Best bid first. Sorting after each update is the cost that the book side is measured
        // against.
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
      ratio: await frameRatio('plainTrades'),
      limit: 0.5,
      atMost: false,
    },
    {
      name: "bybit's book updates from socket to caller, of what the socket alone reaches",
      ratio: await frameRatio('bybitBook'),
      limit: 0.4,
      atMost: false,
    },
    {
      name: "kraken's book updates with their checksum, of what the socket alone reaches",
      ratio: await frameRatio('krakenBook'),
      limit: 0.15,
      atMost: false,
    },
    {
      name: 'heap after a million frames of six streams, times that after 100,000',
      ratio: await heapRatio(),
      limit: 1.1,
      atMost: true,
    },
  ];
}
