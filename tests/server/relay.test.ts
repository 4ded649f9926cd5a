import http from 'node:http';
import net from 'node:net';
import { chromium } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { chromiumPath } from '../../scripts/chromium.mjs';
import type { Dict } from '../../marlix/base/records.ts';
import { exchangeAdapters } from '../../server/exchangeAdapters.ts';
import { createRelay } from '../../server/relay.ts';
import { createUpstreams } from '../../server/upstreams.ts';
import { listen, send } from './loopback.ts';

async function startRelay(upstream: string, timeoutMs = 5000) {
  const relay = createRelay(createUpstreams({ bybit: upstream }), timeoutMs);
  return listen(
    http.createServer((request, response) => {
      if (request.url === '/') response.setHeader('content-type', 'text/html').end('<p>page</p>');
      else void relay(request, response);
    }),
  );
}

test('a request and its answer pass unchanged, but nothing of the page goes out and nothing acts on it', async () => {
  const received: unknown[] = [];
  const ofThePage = {
    cookie: 'secret=1',
    origin: 'http://a.test',
    referer: 'http://a.test/',
    authorization: 'basic dXNlcjpwYXNzd29yZA==',
    forwarded: 'for=192.168.1.7',
    'x-forwarded-for': '192.168.1.7',
    'x-forwarded-host': 'tallora.home',
    'x-real-ip': '192.168.1.7',
    'remote-user': 'anna',
    'cf-access-jwt-assertion': 'e30.e30.c2ln',
  };
  const upstream = await listen(
    http.createServer((request, response) => {
      const { host, 'x-bapi-sign': sign, 'content-length': length } = request.headers;
      received.push({
        method: request.method,
        url: request.url,
        host,
        page: Object.keys(ofThePage).filter((name) => name in request.headers),
        sign,
        length,
      });
      response.writeHead(403, {
        'x-limit': '7',
        'set-cookie': 'a=b',
        'clear-site-data': '"*"',
        location: 'http://elsewhere.test/',
      });
      request.pipe(response);
    }),
  );
  const relay = await startRelay(`${upstream}/base/`);
  const answer = await send(
    relay,
    '/proxy/bybit/v5//order%20s/?b=%2F&a=1?',
    {
      method: 'DELETE',
      headers: { ...ofThePage, 'X-BAPI-SIGN': 'abc', 'transfer-encoding': 'chunked' },
    },
    '{"ö":1}',
  );
  expect(received).toEqual([
    {
      method: 'DELETE',
      url: '/base/v5//order%20s/?b=%2F&a=1?',
      host: new URL(upstream).host,
      page: [],
      sign: 'abc',
      length: '8',
    },
  ]);
  expect(answer).toMatchObject({ status: 403, text: '{"ö":1}', headers: { 'x-limit': '7' } });
  for (const name of ['set-cookie', 'clear-site-data', 'location'])
    expect(answer.headers).not.toHaveProperty(name);
});

test.each(Object.entries(exchangeAdapters))(
  '%s gets all headers that its adapter signs with',
  async (_, load) => {
    const Adapter = await load();
    const partner = { id: 'id', key: 'key', name: 'name' };
    const adapter = new Adapter({
      apiKey: 'key',
      secret: 'c2VjcmV0',
      password: 'word',
      options: { partner: { spot: partner } },
    });
    const signed: Dict = { ...adapter.headers };
    const endpoints: Dict = {
      sign(path: string, group: string, method: string) {
        const fields = [...path.matchAll(/\{(.+?)\}/g)].map(([, name]) => [name, 'usdt']);
        Object.assign(
          signed,
          adapter.sign(path, group, method, { ...Object.fromEntries(fields), expTime: '1' }).headers,
        );
      },
    };
    adapter.defineRestApi(adapter.api!, 'sign', [], endpoints);
    for (const name of Object.getOwnPropertyNames(endpoints)) if (name !== 'sign') endpoints[name]();
    delete signed.Referer; // A browser sends its own, or none.

    const upstream = http.createServer(
      (request, response) => void response.end(JSON.stringify(request.headers)),
    );
    const relay = await startRelay(await listen(upstream));
    const received = JSON.parse((await send(relay, '/proxy/bybit/', { headers: signed })).text);
    expect(Object.keys(received)).toEqual(
      expect.arrayContaining(Object.keys(signed).map((name) => name.toLowerCase())),
    );
  },
);

const brokenUpstreams: Record<string, (socket: net.Socket) => void> = {
  'closes without an answer': (socket) => void socket.end(),
  'breaks off': (socket) => void socket.resetAndDestroy(),
  'breaks off within its answer': (socket) =>
    void socket.end('HTTP/1.1 200 OK\r\ncontent-length: 9\r\n\r\n{"a"'),
  'stays silent': () => {},
  'stops within its answer': (socket) =>
    void socket.write('HTTP/1.1 200 OK\r\ncontent-length: 9\r\n\r\n{"a"'),
  'speaks no HTTP': (socket) => void socket.end('what?\r\n\r\n'),
};

test.each(Object.entries(brokenUpstreams))(
  'an upstream that %s gives 502 after one try',
  async (_, behave) => {
    let tries = 0;
    const upstream = net.createServer((socket) => {
      socket.on('error', () => {});
      socket.once('data', () => {
        tries += 1;
        behave(socket);
      });
    });
    const relay = await startRelay(await listen(upstream), 300);
    const answer = await send(relay, '/proxy/bybit/withdraw', { method: 'POST' }, '{}');
    expect([answer.status, tries]).toEqual([502, 1]);
  },
);

test('a withdrawal that a client sends again by itself goes out once, and both get its answer', async () => {
  let calls = 0;
  const upstream = http.createServer((_, response) => void response.end(`withdrawal ${(calls += 1)}`));
  const relay = await startRelay(await listen(upstream));
  const order = (id: string) =>
    send(relay, '/proxy/bybit/v5/asset/withdraw/create', { method: 'POST' }, `{"requestId":"${id}"}`);
  const answers = [...(await Promise.all([order('a'), order('a')])), await order('a'), await order('b')];
  expect(answers.map(({ text }) => text)).toEqual([
    'withdrawal 1',
    'withdrawal 1',
    'withdrawal 1',
    'withdrawal 2',
  ]);
});

test('a path cannot leave its upstream, and only whole names find one', async () => {
  let calls = 0;
  const upstream = await listen(http.createServer((_, response) => void response.end(String((calls += 1)))));
  const relay = await startRelay(`${upstream}/base`);
  const paths = {
    '/proxy/bybit/../admin': 400,
    '/proxy/bybit/a/%2E./%2e%2E/admin': 400,
    '/proxy/bybit/a%2f..%5c..': 400,
    '/proxy/bybit/..#/x': 400,
    '/proxy/bybit/%2e%2e#': 400,
    '/proxy/bybitx/a': 404,
    '/proxy/__proto__/a': 404,
    '/proxy/%62ybit/a': 404,
    '/proxy/': 404,
  };
  for (const [path, status] of Object.entries(paths)) {
    expect([path, (await send(relay, path)).status]).toEqual([path, status]);
  }
  expect(calls).toBe(0);
  expect((await send(relay, '/proxy/bybit//elsewhere.test/..a')).text).toBe('1');
});

test('one fetch of a browser is one withdrawal, whatever the exchange does', async () => {
  const withdrawals: string[] = [];
  const upstream = http.createServer((request, response) => {
    if (request.method === 'GET') return void response.end('ready');
    withdrawals.push(request.url!);
    const status = Number(request.url!.slice(1));
    if (status) response.writeHead(status, { 'www-authenticate': 'Basic' }).end();
    else request.socket.destroy();
  });
  const relay = await startRelay(await listen(upstream), 1000);
  const browser = await chromium.launch({ executablePath: chromiumPath()!, args: ['--no-sandbox'] });
  onTestFinished(() => browser.close());
  const page = await browser.newPage();
  await page.goto(relay);
  const statuses = await page.evaluate(async () => {
    const seen: number[] = [];
    for (const path of ['close', '401', '407', '408', '421']) {
      // The first call leaves an open connection, which the browser takes for the second.
      await (await fetch('/proxy/bybit/time')).text();
      seen.push((await fetch(`/proxy/bybit/${path}`, { method: 'POST', body: '{}' })).status);
    }
    return seen;
  });
  expect(withdrawals).toEqual(['/close', '/401', '/407', '/408', '/421']);
  expect(statuses).toEqual([502, 401, 502, 504, 502]);
});
