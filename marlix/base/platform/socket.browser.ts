/*
 * Wraps the browser's WebSocket as a `Socket`: its events go straight to the caller's handlers,
 * and `_options` is ignored.
 */
import type { Socket, SocketEvents, SocketOptions } from './socketEvents.ts';

export type { Socket, SocketEvents, SocketOptions } from './socketEvents.ts';

export function openSocket(
  url: string,
  protocols: string | string[] | undefined,
  _options: SocketOptions,
  events: SocketEvents,
): Socket {
  const socket = new WebSocket(url, protocols);
  // By default binary frames come as Blobs, from which `new Uint8Array` would make an empty array.
  socket.binaryType = 'arraybuffer';
  socket.addEventListener('open', () => events.onOpen());
  socket.addEventListener('message', ({ data }) =>
    events.onMessage(typeof data === 'string' ? data : new Uint8Array(data)),
  );
  // The browser's error event carries no cause, hence the fixed text; a close event follows it.
  socket.addEventListener('error', () => events.onError(new Error('the connection failed')));
  socket.addEventListener('close', (event) => events.onClose(event));
  const isOpen = () => socket.readyState === WebSocket.OPEN;
  const close = () => socket.close();
  return {
    isOpen,
    // A page's socket drops what it cannot send without a word.
    send: (text, done) => {
      if (!isOpen()) return done(new Error('the connection is not open'));
      socket.send(text);
      // The browser only queues the text and signals no completion, so this runs before the text
      // has necessarily left.
      done();
    },
    close,
    abort: close,
  };
}
