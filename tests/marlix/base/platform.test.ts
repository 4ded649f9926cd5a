/*
 * Tests the platform layer for Node and for browsers against real servers on the loopback address.
 * `serve` starts a server with the answers a test needs and notes what arrives, so a test can
 * check what was really sent as well as what came back. Most HTTP cases run once for each of the
 * two clients; redirects, slow bodies and proxies are tested with Node's alone, and a fetch that
 * cannot be aborted with the browser's. Started servers are collected in one list and shut down
 * after the test that made them.
 */
import http from 'node:http';
import zlib from 'node:zlib';
import { afterEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import * as browser from '../../../marlix/base/platform.browser.ts';
import * as node from '../../../marlix/base/platform.node.ts';
import { HttpTimeout, HttpTransportFailure } from '../../../marlix/base/platform/httpErrors.ts';

const servers: http.Server[] = [];

// splice(0) empties the shared list while handing over its servers. Connections are cut first,
// since close() alone waits for requests still open, such as those a test leaves unanswered on
// purpose.
afterEach(() => {
  for (const server of servers.splice(0)) {
    server.closeAllConnections();
    server.close();
  }
});

/** Starts a loopback server that notes "METHOD path" of what it receives. */
async function serve(answer: (request: http.IncomingMessage, response: http.ServerResponse) => void) {
  const received: string[] = [];
  const server = http.createServer((request, response) => {
    // Noted before the answer is made, so a request whose connection is then destroyed is still on
    // the list.
    received.push(`${request.method} ${request.url}`);
    answer(request, response);
  });
  servers.push(server);
  await new Promise<void>((resolve) => {
    // Port 0 lets the system choose a free port, which has to be read from the address afterwards.
    server.listen(0, '127.0.0.1', resolve);
  });
  const address = server.address();
  if (!address || typeof address === 'string') throw new Error('the server has no port');
  return { server, received, url: `http://127.0.0.1:${address.port}` };
}

test('both runtimes offer the same names with the same types', () => {
  // The assignment makes the type checker compare the two modules; the line after it compares
  // their names at run time.
  const twin: typeof node = browser;
  expect(Object.keys(twin).toSorted()).toEqual(Object.keys(node).toSorted());
});

describe.each([
  ['node', node.httpRequest],
  ['browser', browser.httpRequest],
])('the HTTP client for %s', (_runtime, httpRequest) => {
  test('gives status, headers and the decoded body', async () => {
    // The accented letter takes two bytes in UTF-8, so the text comes out right only if it is both
    // unpacked and decoded.
    const text = '{"é":1}';
    const encoded = {
      gzip: zlib.gzipSync(text),
      deflate: zlib.deflateSync(text),
      br: zlib.brotliCompressSync(text),
    };
    for (const [encoding, body] of Object.entries(encoded)) {
      const { url } = await serve((_request, response) => {
        // 418 is an error status, yet the client has to hand it over as a normal response. The
        // header is sent in mixed case and read in lower case.
        response.writeHead(418, { 'Content-Encoding': encoding, 'X-Limit': '7' }).end(body);
      });
      const response = await httpRequest(url, { timeoutMs: 5000 });
      expect([response.status, response.headers['x-limit'], await response.text()]).toEqual([418, '7', text]);
    }
  });

  test('tells a late head and a late body as a timeout, with a fresh clock for the body', async () => {
    const { url } = await serve((request, response) => {
      if (request.url === '/head') return;
      // The first write also sends the head, so at 400 ms the head and one letter arrive. /body
      // then never ends, while /slow ends at 800 ms. That is more than 700 ms in all but just 400
      // ms after the head, so it succeeds only if the clock starts anew for the body.
      setTimeout(() => response.write('a'), 400);
      if (request.url === '/slow') setTimeout(() => response.end('b'), 800);
    });
    await Promise.all([
      expect(httpRequest(`${url}/head`, { timeoutMs: 50 })).rejects.toThrow(HttpTimeout),
      expect(httpRequest(`${url}/body`, { timeoutMs: 700 }).then((late) => late.text())).rejects.toThrow(
        HttpTimeout,
      ),
      expect(httpRequest(`${url}/slow`, { timeoutMs: 700 }).then((slow) => slow.text())).resolves.toBe('ab'),
    ]);
  });

  test('tells a refused or broken connection as a transport failure', async () => {
    const { url, server } = await serve((_request, response) => {
      // The head promises 100 bytes, but the connection breaks after four. The request itself
      // therefore succeeds, and the failure shows when the body is read.
      response.writeHead(200, { 'Content-Length': 100 }).write('half');
      setTimeout(() => response.destroy(), 20);
    });
    const response = await httpRequest(url, { timeoutMs: 5000 });
    await expect(response.bytes()).rejects.toThrow(HttpTransportFailure);
    // Waits until the server has really closed, so that the next request finds nobody listening on
    // the port.
    await new Promise((resolve) => {
      server.close(resolve);
    });
    await expect(httpRequest(url, { timeoutMs: 5000 })).rejects.toThrow(HttpTransportFailure);
  });

  test('never sends a lost POST again, not even after a reused connection was closed', async () => {
    const { url, received } = await serve((request, response) => {
      // /lost is dropped without an answer. For other paths the body must be drained with
      // resume(), because 'end' does not come before it is read.
      if (request.url === '/lost') request.socket.destroy();
      else request.resume().on('end', () => response.end('ok'));
    });
    const agent = new http.Agent({ keepAlive: true });
    const post = { method: 'POST', body: 'order', timeoutMs: 5000, agent };
    // The body is read to its end, which lets the agent keep the connection for the next POST. A
    // repeat after that connection breaks would show as a second 'POST /lost'.
    await (await httpRequest(`${url}/first`, post)).text();
    await expect(httpRequest(`${url}/lost`, post)).rejects.toThrow(HttpTransportFailure);
    expect(received).toEqual(['POST /first', 'POST /lost']);
    agent.destroy();
  });

  test('a header that HTTP forbids is no transport failure, and nothing is sent', async () => {
    const { url, received } = await serve((_request, response) => response.end());
    // Header values cannot hold these letters. The error is caught as a value so that its class
    // can be checked: a TypeError, not the failure of a connection.
    const failure = await httpRequest(url, { headers: { key: 'ключ' }, timeoutMs: 5000 }).catch(
      (error) => error,
    );
    expect(failure).toBeInstanceOf(TypeError);
    expect(received).toEqual([]);
  });
});

test('the phone, whose own client cannot be aborted, gives up waiting all the same', async () => {
  // This fetch never settles and ignores any abort signal, so the timeout has to come from the
  // client's own clock.
  vi.stubGlobal('fetch', () => new Promise(() => {}));
  // Runs even if the test fails; otherwise the stub would stay in place for the tests that follow.
  onTestFinished(() => {
    vi.unstubAllGlobals();
  });
  const request = { method: 'POST', timeoutMs: 20 };
  await expect(browser.httpRequest('http://exchange.invalid/', request)).rejects.toThrow(HttpTimeout);
});

test('a redirect is followed, and carries neither headers nor a body to another host', async () => {
  const seen: unknown[] = [];
  const other = await serve((request, response) => {
    seen.push(request.headers['x-api-key']);
    response.end('moved');
  });
  // Sends / to /near on the same server, and /near on to the other one. Both share an address and
  // differ in port, which is enough to count as another host: the key arrives at /near and is
  // missing at /far.
  const home = await serve((request, response) => {
    const isNear = request.url === '/near';
    if (isNear) seen.push(request.headers['x-api-key']);
    response.writeHead(307, { Location: isNear ? `${other.url}/far` : '/near' }).end();
  });
  const request = { headers: { 'X-API-KEY': 'k' }, timeoutMs: 5000 };
  expect(await (await node.httpRequest(home.url, request)).text()).toBe('moved');
  expect(seen).toEqual(['k', undefined]);
  // A 307 keeps the method and the body, so following it would hand the body to the other server.
  // The request fails instead, and the other server has still seen just the earlier GET.
  const post = node.httpRequest(home.url, { ...request, method: 'POST', body: 'secret' });
  await expect(post).rejects.toThrow(HttpTransportFailure);
  expect(other.received).toEqual(['GET /far']);
});

test('in Node a body may take its time as long as it flows', async () => {
  const { url } = await serve((_request, response) => {
    // Letters come every 150 ms and the body takes 600 ms after its head, more than the timeout of
    // 400. It passes because the clock measures the silence between pieces and not the whole body.
    for (const place of [1, 2, 3, 4]) setTimeout(() => response.write(String(place)), place * 150);
    setTimeout(() => response.end(), 750);
  });
  const response = await node.httpRequest(url, { timeoutMs: 400 });
  expect(await response.text()).toBe('1234');
});

test('an HTTP proxy sees plain requests whole and tunnels encrypted ones', async () => {
  const proxy = await serve((_request, response) => response.end('by proxy'));
  // Node reports CONNECT by an event of its own and not to the request handler, so it has to be
  // noted here. The 503 refuses the tunnel: the https request fails, and what counts is the line
  // the proxy received.
  proxy.server.on('connect', (request, socket) => {
    proxy.received.push(`CONNECT ${request.url}`);
    socket.end('HTTP/1.1 503 Busy\r\n\r\n');
  });
  await node.loadProxyAgents();
  const agent = node.createProxyAgent('http', proxy.url);
  const plain = await node.httpRequest('http://exchange.invalid/time', { timeoutMs: 5000, agent });
  expect(await plain.text()).toBe('by proxy');
  await node.httpRequest('https://exchange.invalid/time', { timeoutMs: 5000, agent }).catch(() => {});
  expect(proxy.received).toEqual(['GET http://exchange.invalid/time', 'CONNECT exchange.invalid:443']);
});
