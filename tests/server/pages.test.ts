import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import http from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { servePages } from '../../server/pages.ts';
import { listen, send } from './loopback.ts';

test('the built files are served with type, compression and caching, and nothing beside them', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'pages-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  await mkdir(join(folder, 'app/assets'), { recursive: true });
  await writeFile(join(folder, 'secret.txt'), 'secret');
  await writeFile(join(folder, 'app/index.html'), '<p>ä</p>');
  const script = 'let a = 1;\n'.repeat(500);
  await writeFile(join(folder, 'app/assets/main-x1.js'), script);
  const pages = servePages(join(folder, 'app'));
  const origin = await listen(http.createServer((request, response) => pages(request, response)));

  const start = await send(origin, '/?from=mail');
  expect(start).toMatchObject({
    status: 200,
    text: '<p>ä</p>',
    headers: { 'content-type': 'text/html; charset=utf-8', 'cache-control': 'no-cache' },
  });
  const known = { headers: { 'if-none-match': start.headers.etag } };
  expect(await send(origin, '/index.html', known)).toMatchObject({ status: 304, text: '' });

  const compressed = await fetch(`${origin}/assets/main-x1.js`, {
    headers: { 'accept-encoding': 'gzip, br' },
  });
  expect(Object.fromEntries(compressed.headers)).toMatchObject({
    'content-type': 'text/javascript; charset=utf-8',
    'content-encoding': 'br',
    'cache-control': 'public, max-age=31536000, immutable',
  });
  expect(Number(compressed.headers.get('content-length'))).toBeLessThan(100);
  expect(await compressed.text()).toBe(script);

  for (const path of [
    '/../secret.txt',
    '/%2e%2e/secret.txt',
    '/assets/..%2f../secret.txt',
    '/assets',
    '//',
  ]) {
    expect([path, (await send(origin, path)).status]).toEqual([path, 404]);
  }
});
