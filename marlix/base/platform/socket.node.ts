import { WebSocket } from 'ws';
import type { Socket, SocketEvents, SocketOptions } from './socketEvents.ts';

export type { Socket, SocketEvents, SocketOptions } from './socketEvents.ts';

/** How long a server may take to confirm the end of a connection. */
const CLOSE_TIMEOUT_MS = 3000;

export function openSocket(
  url: string,
  protocols: string | string[] | undefined,
  options: SocketOptions,
  events: SocketEvents,
): Socket {
  const settings = { ...options, closeTimeout: CLOSE_TIMEOUT_MS };
  const socket = new WebSocket(url, protocols, settings);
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
  return {
    isOpen: () => socket.readyState === WebSocket.OPEN,
    send: (text, done) => socket.send(text, done),
    ping: () => socket.ping(),
    close: () => socket.close(),
    abort: () => socket.terminate(),
  };
}

/**
 * Many frames can arrive in one piece. When one has given somebody a result, the next is handled only after all that
 * this has set off: who then asks for the next frame must get the next and not the last. The socket's own way of doing
 * this costs two thirds of the speed.
 */
function createTurns(): (handle: () => boolean | void) => void {
  const waiting: (() => boolean | void)[] = [];
  let isPausing = false;
  const pause = () => {
    isPausing = true;
    // A tick set from a microtask waits until no microtask is left.
    queueMicrotask(() => process.nextTick(goOn));
  };
  const goOn = () => {
    isPausing = false;
    while (waiting.length > 0) if (!take(waiting.shift()!)) return;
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
