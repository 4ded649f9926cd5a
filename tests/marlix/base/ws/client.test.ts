/*
 * Tests the WebSocket client against servers on the loopback address, and the parts that need no
 * connection: the decoding of frames and the futures that carry results to waiting callers. serve
 * starts a server on a free port, and connect opens a client that collects its errors, so a test
 * sees both the rejected promise and the callback. Whatever is opened registers its own cleanup in
 * `endings`, which runs after each test.
 */
import http from 'node:http';
import net from 'node:net';
import { deflateRawSync, gzipSync } from 'node:zlib';
import { afterEach, describe, expect, test, vi } from 'vitest';
import { WebSocket, WebSocketServer, type ServerOptions } from 'ws';
import { InvalidProxySettings, NetworkError, RequestTimeout } from '../../../../marlix/base/errors.ts';
import * as inBrowser from '../../../../marlix/base/platform/compression.browser.ts';
import { openSocket } from '../../../../marlix/base/platform/socket.browser.ts';
import type { Dict } from '../../../../marlix/base/records.ts';
import { Deferred } from '../../../../marlix/base/ws/deferred.ts';
import { decodeFrame } from '../../../../marlix/base/ws/frames.ts';
import { WebSocketClient } from '../../../../marlix/base/ws/webSocketClient.ts';
import { venue } from '../../venue.ts';

const endings: (() => void)[] = [];
// splice empties the list as it hands it over, so no cleanup runs a second time after a later
// test.
afterEach(() => endings.splice(0).forEach((end) => end()));

async function serve(options: ServerOptions = {}) {
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1', ...options });
  endings.push(() => {
    // Closing a ws server does not disconnect its clients, so they are terminated first.
    for (const socket of server.clients) socket.terminate();
    server.close();
  });
  await new Promise((resolve) => server.once('listening', resolve));
  return { server, url: `ws://127.0.0.1:${(server.address() as net.AddressInfo).port}` };
}

function connect(url: string, settings: Dict = {}) {
  const errors: Error[] = [];
  const client = new WebSocketClient(
    url,
    () => {},
    (_client, error) => errors.push(error),
    () => {},
    () => {},
    settings,
  );
  endings.push(() => client.onError(new Error('over')));
  return { client, errors, connected: client.connect() };
}

// 2^53 is 9007199254740992. The 16-digit integer lies below it and could be a number without loss;
// it turns into text where a comma follows, and stays a number before a bracket or brace. The
// 20-digit one would be rounded, so it is text in either place.
test.each<[name: string, frame: string | Uint8Array, expected: unknown, format?: Dict]>([
  ['long integers stay text', '{"a":1234567890123456,"b":123}', { a: '1234567890123456', b: 123 }],
  [
    'those beyond 2^53 do anywhere',
    '{"a":[12345678901234567890, 1234567890123456],"b": 12345678901234567890}',
    { a: ['12345678901234567890', 1234567890123456], b: '12345678901234567890' },
  ],
  ['the last member is a number otherwise', '{"a":1234567890123456}', { a: 1234567890123456 }],
  [
    'texts are left alone',
    String.raw`{"a":"{\"b\":12345678901234567,\"c\":1}"}`,
    { a: '{"b":12345678901234567,"c":1}' },
  ],
  ['what is no JSON comes as text', '{"a":', '{"a":'],
  ['gzip', gzipSync('{"a":1}'), { a: 1 }, { gunzip: true }],
  ['raw DEFLATE', deflateRawSync('{"a":1}'), { a: 1 }, { inflate: true }],
  ['binary text', Buffer.from('pong'), 'pong'],
  ['bytes', Buffer.from('pong'), Buffer.from('pong'), { decompressBinary: false }],
])('frames: %s', (_name, frame, expected, format = {}) => {
  const onBrokenJson = vi.fn<(error: unknown) => void>();
  const plain = { gunzip: false, inflate: false, decompressBinary: true, onBrokenJson };
  expect(decodeFrame(frame, { ...plain, ...format })).toEqual(expected);
  // Only the truncated object is reported as broken JSON. "pong" is no JSON either, but passes as
  // plain text without a report.
  expect(onBrokenJson).toHaveBeenCalledTimes(expected === '{"a":' ? 1 : 0);
});

test('a page unpacks frames too', () => {
  // Node packs and the browser module unpacks, which shows that both mean the same formats.
  const unpacked = [inBrowser.gunzipSync(gzipSync('a')), inBrowser.inflateRawSync(deflateRawSync('b'))];
  expect(Buffer.concat(unpacked).toString()).toBe('ab');
});

test('a client that is closed at once never reaches the server', async () => {
  const { server, url } = await serve();
  const { client, connected } = connect(url);
  await client.close();
  await expect(connected).rejects.toThrow(NetworkError);
  // A second client that has connected shows that the server was reachable all along. Had the
  // first one arrived too, there would be two.
  await connect(url).connected;
  expect(server.clients.size).toBe(1);
});

describe('results', () => {
  test('an error that nobody waited for fails the next who does, once', async () => {
    // connect is never called here, so the address is not dialled.
    const client = new WebSocketClient(
      'ws://x',
      () => {},
      () => {},
      () => {},
      () => {},
    );
    client.reject(new Error('early'), 'a');
    await expect(client.future('a')).rejects.toThrow('early');
    // The stored error was used up by the first waiter. If it stayed, this future would fail as
    // well instead of getting 7.
    const next = client.future('a');
    client.resolve(7, 'a');
    expect(await next).toBe(7);
  });

  test('a failure of all leaves those that have their result', async () => {
    const client = new WebSocketClient(
      'ws://x',
      () => {},
      () => {},
      () => {},
      () => {},
    );
    const pending = client.future('pending');
    // This future is settled before the failure, so it keeps its value and its place in `futures`,
    // while the pending one is rejected and removed.
    client.future('authenticated').resolve(true);
    client.reject(new Error('all'));
    await expect(pending).rejects.toThrow('all');
    expect([Object.keys(client.futures), await client.futures.authenticated]).toEqual([
      ['authenticated'],
      true,
    ]);
  });

  test('the first to settle wins the race, and the others keep nothing of it', async () => {
    const [slow, fast] = [new Deferred<number>(), new Deferred<number>()];
    // Three races wait on the same pair, and a fourth begins below when the winner is already
    // settled.
    const races = Array.from({ length: 3 }, () => Deferred.race([slow, fast]));
    fast.resolve(1);
    expect(await Promise.all([...races, Deferred.race([slow, fast])])).toEqual([1, 1, 1, 1]);
    // The slow one never settles. Races that stayed registered with it would pile up for as long
    // as it lives.
    expect((slow as Dict).races.size).toBe(0);
  });
});

describe('a connection', () => {
  test('that does not open in time fails, without its secrets', async () => {
    // The server accepts the TCP connection but never answers the handshake, so only the 30 ms
    // timeout can end the attempt.
    const silent = net.createServer(() => {}).listen(0, '127.0.0.1');
    endings.push(() => silent.close());
    await new Promise((resolve) => silent.once('listening', resolve));
    const url = `ws://127.0.0.1:${(silent.address() as net.AddressInfo).port}/ws`;
    const { errors, connected } = connect(`${url}/${'k'.repeat(64)}?token=abc`, { connectionTimeout: 30 });
    await expect(connected).rejects.toThrow(RequestTimeout);
    // The long path segment and the value of the query are masked, while host, port and /ws remain
    // readable.
    expect(errors[0]!.message).toBe(`Connection to ${url}/***?token=*** failed due to a connection timeout`);
  });

  test('that is refused fails with a reason', async () => {
    const { connected } = connect('ws://localhost:1');
    await expect(connected).rejects.toThrow(NetworkError);
    // localhost can stand for two addresses, and when both refuse, Node may raise an
    // AggregateError with an empty message. The pattern demands at least one character.
    await expect(connected).rejects.toThrow(/./);
  });

  test('lives while pings are answered or frames come, and is dropped in silence', async () => {
    // The first server answers pings. The other two do not, but the busy one sends a frame every 5
    // ms, well within the keepAlive of 100.
    const [polite, silent] = [await serve(), await serve({ autoPong: false })];
    const busy = await serve({ autoPong: false });
    busy.server.on('connection', (socket) => {
      const talk = setInterval(() => socket.send('{}'), 5);
      endings.push(() => clearInterval(talk));
    });
    // Long enough for a machine that runs other tests at the same time.
    const settings = { keepAlive: 100 };
    const [alive, dead] = [connect(polite.url, settings), connect(silent.url, settings)];
    const served = connect(busy.url, settings);
    const waiting = dead.client.future('x');
    await expect(waiting).rejects.toThrow(
      /^Connection to .* timed out due to a ping-pong keepalive missing on time$/,
    );
    // When the silent connection has failed, the other two have been open for about as long, so no
    // further wait is needed to see that they survived.
    expect([alive, served, dead].map(({ client, errors }) => [client.isOpen(), errors.length])).toEqual([
      [true, 0],
      [true, 0],
      [false, 1],
    ]);
    // Whoever asks the dead client later gets the same failure instead of waiting for a frame that
    // cannot come.
    await expect(dead.client.future('later')).rejects.toThrow('keepalive');
  });

  test('goes through a tunnel of the proxy that is set; two proxies are refused', async () => {
    const { server, url } = await serve();
    server.on('connection', (socket) => socket.send('{"orders":[{}]}'));
    const tunnels: string[] = [];
    const proxy = http.createServer().listen(0, '127.0.0.1');
    endings.push(() => proxy.close());
    // A proxy gets the CONNECT request with host:port as its target, dials that port and confirms
    // with 200 before it joins the two sockets. The client starts its own handshake only after
    // that line.
    proxy.on('connect', ({ url: target = '' }, socket) => {
      tunnels.push(target);
      const upstream = net.connect(Number(target.split(':')[1]), '127.0.0.1', () => {
        socket.write('HTTP/1.1 200 OK\r\n\r\n');
        upstream.pipe(socket).pipe(upstream);
      });
      // An error on one side destroys the other; without these handlers an error event would end
      // the test process.
      upstream.on('error', () => socket.destroy());
      socket.on('error', () => upstream.destroy());
    });
    await new Promise((resolve) => proxy.once('listening', resolve));
    const wsProxy = `http://127.0.0.1:${(proxy.address() as net.AddressInfo).port}`;
    const exchange = new venue({ wsProxy });
    // The server sends its orders on connecting, so this resolves only if frames come back through
    // the tunnel.
    await exchange.watch(url, 'orders');
    await exchange.close();
    expect(tunnels).toEqual([url.slice('ws://'.length)]);
    expect(() => new venue({ wsProxy, wss_proxy: wsProxy }).client(url)).toThrow(InvalidProxySettings);
  });
});

test("a page's socket gives texts and bytes, and tells what it could not send", async () => {
  // The browser module uses the global WebSocket, so the class of the ws package takes its place
  // for this test.
  vi.stubGlobal('WebSocket', WebSocket);
  const { server, url } = await serve();
  server.on('connection', (socket) => {
    socket.send('text');
    socket.send(Buffer.from([1, 2]));
    socket.close(4000);
  });
  const events: unknown[] = [];
  await new Promise<void>((resolve) => {
    const socket = openSocket(
      url,
      undefined,
      {},
      {
        onOpen: () => events.push('open'),
        // push returns the new length, so the handler answers true for each frame.
        onMessage: (frame) => events.push(frame) > 0,
        onError: (error) => events.push(error),
        onClose: ({ code }) => {
          events.push(code);
          // The connection is already closed here, so the failure must reach the callback instead
          // of being thrown.
          socket.send('late', (error) => events.push(error?.message));
          resolve();
        },
      },
    );
  });
  vi.unstubAllGlobals();
  expect(events).toEqual(['open', 'text', new Uint8Array([1, 2]), 4000, 'the connection is not open']);
});
