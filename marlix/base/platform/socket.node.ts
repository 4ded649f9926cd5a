import type { WebSocket } from 'ws';
import type { Socket, SocketEvents, SocketOptions } from './socketEvents.ts';

export type { Socket, SocketEvents, SocketOptions } from './socketEvents.ts';

/** How long a server may take to confirm the end of a connection. */
const CLOSE_TIMEOUT_MS = 3000;
const ABNORMAL_CLOSURE = 1006;

/**
 * Bundlers put an empty module in the place of the optional "bufferutil", which "ws" would take for the real one. It
 * looks here when it is loaded, and that is at the start where a bundler writes a single file.
 */
process.env.WS_NO_BUFFER_UTIL ??= 'true';

let sockets: Promise<typeof import('ws')> | undefined;

/** The package behind it is loaded with the first socket: most programs open none, and would start slower for it. */
export function openSocket(
  url: string,
  protocols: string | string[] | undefined,
  options: SocketOptions,
  events: SocketEvents,
): Socket {
  const settings = { ...options, closeTimeout: CLOSE_TIMEOUT_MS };
  let socket: WebSocket | undefined;
  let isWanted = true;
  (sockets ??= import('ws'))
    .then(({ WebSocket }) => {
      if (!isWanted) return events.onClose({ code: ABNORMAL_CLOSURE, reason: '' });
      socket = new WebSocket(url, protocols, settings);
      report(socket, events);
    })
    .catch((error) => events.onError(error));
  const end = (how: 'close' | 'terminate') => {
    isWanted = false;
    socket?.[how]();
  };
  return {
    isOpen: () => socket !== undefined && socket.readyState === socket.OPEN,
    send: (text, done) => (socket ? socket.send(text, done) : done(new Error('the connection is not open'))),
    ping: () => socket?.ping(),
    close: () => end('close'),
    abort: () => end('terminate'),
  };
}

function report(socket: WebSocket, events: SocketEvents): void {
  const inTurn = createTurns();
  socket.on('message', (data: Buffer, isBinary) =>
    inTurn(() => events.onMessage(isBinary ? data : data.toString())),
  );
  socket.on('open', () => inTurn(() => events.onOpen()));
  socket.on('error', (error) => inTurn(() => events.onError(error)));
  socket.on('close', (code, reason) => inTurn(() => events.onClose({ code, reason: reason.toString() })));
  socket.on('ping', () => inTurn(() => events.onPing?.()));
  socket.on('pong', () => inTurn(() => events.onPong?.()));
  socket.on('upgrade', () => inTurn(() => events.onUpgrade?.()));
}

/**
 * Many frames can arrive in one piece. When one has given somebody a result, the next is handled only after all that
 * this has set off: who then asks for the next frame must get the next and not the last. The socket's own way of doing
 * this costs two thirds of the speed.
 */
function createTurns(): (handle: () => boolean | void) => void {
  let waiting: (() => boolean | void)[] = [];
  let next = 0;
  let isPausing = false;
  const now = Promise.resolve();
  // A tick set from a microtask waits until no microtask is left.
  const goOnLater = () => process.nextTick(goOn);
  const pause = () => {
    isPausing = true;
    void now.then(goOnLater);
  };
  const goOn = () => {
    isPausing = false;
    while (next < waiting.length) if (!take(waiting[next++]!)) return;
    waiting = [];
    next = 0;
  };
  const take = (handle: () => boolean | void) => {
    const mayGoOn = handle() === false;
    if (!mayGoOn) pause();
    return mayGoOn;
  };
  return (handle) => {
    if (isPausing) waiting.push(handle);
    else take(handle);
  };
}
