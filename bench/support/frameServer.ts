import { fork } from 'node:child_process';
import { once } from 'node:events';
import type net from 'node:net';
import { WebSocketServer } from 'ws';
import { bybitBook, bybitMix, krakenBook, plainTrades, TURNS, type Frames } from './frames.ts';

/** What this file is started with where it plays the exchange. */
const SERVER = 'serve-frames';

const kinds = { plainTrades, bybitBook, krakenBook, bybitMix };

export type Kind = keyof typeof kinds;

/** Plays the exchange in a process of its own, which a measurement of this one does not count. */
export async function startFrameServer() {
  const server = fork(import.meta.filename, [SERVER]);
  const [port] = await once(server, 'message');
  return {
    url: `ws://127.0.0.1:${port}`,
    /** The next frames of that kind go to the newest connection, as fast as they are taken. */
    send: (kind: Kind, count: number) => server.send({ kind, count }),
    stop: () => server.kill(),
  };
}

export type FrameServer = Awaited<ReturnType<typeof startFrameServer>>;

function framed(text: string): Buffer {
  const payload = Buffer.from(text);
  const { length } = payload;
  return Buffer.concat([
    Buffer.from(length < 126 ? [0x81, length] : [0x81, 126, length >> 8, length & 255]),
    payload,
  ]);
}

const pieceOf = (frames: Frames, start: number) =>
  Buffer.concat(Array.from({ length: TURNS }, (_, turn) => framed(frames(start + turn))));

function serve(): void {
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1', perMessageDeflate: false });
  const repeated: { [kind: string]: Buffer } = {};
  let wire: net.Socket;
  let sent = 0;
  server.on('listening', () => process.send!((server.address() as net.AddressInfo).port));
  server.on('connection', (client, { socket }) => {
    wire = socket;
    sent = 0;
    client.on(
      'message',
      (text: Buffer) => text.includes('"auth"') && client.send('{"op":"auth","success":true}'),
    );
  });
  const send = async (kind: Kind, count: number) => {
    for (const end = sent + count; sent < end; sent += TURNS) {
      const piece =
        kind === 'bybitMix' ? pieceOf(bybitMix, sent) : (repeated[kind] ??= pieceOf(kinds[kind], 0));
      if (!wire.write(piece)) await once(wire, 'drain');
    }
  };
  let sending = Promise.resolve();
  process.on('message', ({ kind, count }) => {
    sending = sending.then(() => send(kind, count));
  });
  process.on('disconnect', () => process.exit());
}

if (process.argv[2] === SERVER) serve();
