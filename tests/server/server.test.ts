import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { syncAccessKey, syncServiceUrl } from '../../app/engine/settings.ts';
import { createTalloraServer } from '../../server/server.ts';
import { readSettings } from '../../server/settings.ts';
import { listen, send } from './loopback.ts';

const login = { apikey: syncAccessKey, authorization: `Bearer ${syncAccessKey}` };

async function startServer(environment: Record<string, string> = {}): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'tallora-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  await writeFile(join(folder, 'index.html'), 'page');
  return listen(
    createTalloraServer(readSettings({ ...environment, PAGES_FOLDER: folder, DATA_FOLDER: folder })),
  );
}

test('a page and a server with default settings fit together', async () => {
  const origin = await startServer();
  const state = await send(origin, `${syncServiceUrl}?sync_id=${'a'.repeat(43)}`, { headers: login });
  expect(JSON.parse(state.text)).toEqual({ found: false });
  expect((await send(origin, '/proxy/nobody/')).text).toBe('Nothing stands behind /proxy/nobody.');
  expect((await send(origin, '/nothing')).status).toBe(404);
});

test('other web sites may link to the page, but use neither its services nor the server through a name of theirs', async () => {
  const origin = await startServer({ SERVER_NAMES: 'tallora.test, other.test' });
  const { host } = new URL(origin);
  // Headers of the sender; then the status of the page and of a relay path that nothing stands behind.
  const senders: [Record<string, string>, number, number][] = [
    [{ 'sec-fetch-site': 'same-origin', origin }, 200, 404],
    [{ 'sec-fetch-site': 'cross-site' }, 200, 403],
    [{ 'sec-fetch-site': 'same-site', origin: 'http://localhost:3000' }, 200, 403],
    [{ origin }, 200, 404],
    [{ origin: `http://evil-${host}` }, 200, 403],
    [{ origin: 'null' }, 200, 403],
    [{ origin: 'capacitor://localhost' }, 200, 404],
    [{ host: 'tallora.test', origin: 'https://tallora.test' }, 200, 404],
    [{ host: '[::1]:4500' }, 200, 404],
    [{ host: 'evil.test:4500', 'sec-fetch-site': 'same-origin' }, 403, 403],
    [{ host: 'localhost.evil.test' }, 403, 403],
  ];
  for (const [headers, ...expected] of senders) {
    const statuses = await Promise.all(
      ['/', '/proxy/nobody/'].map(async (path) => (await send(origin, path, { headers })).status),
    );
    expect([headers, ...statuses]).toEqual([headers, ...expected]);
  }
  const { text } = await send(origin, '/', { headers: { host: 'Tallora.home:8443' } });
  expect(text).toContain(' SERVER_NAMES=tallora.test,other.test,tallora.home into settings.env,');
});

test('the page may call its own server and the configured services, and nothing else', async () => {
  const origin = await startServer({
    VITE_SYNC_SERVICE_URL: 'https://sync.test/v1/states',
    VITE_MAKER_SERVICE_URL: '/api',
  });
  const policy = (await send(origin, '/')).headers['content-security-policy'];
  expect(policy).toContain("connect-src 'self' https://sync.test;");
});

test('a body that no page sends is refused before it fills the memory', async () => {
  const origin = await startServer();
  const tooLong = 'x'.repeat(1_000_001);
  for (const path of ['/proxy/bybit/v5', syncServiceUrl]) {
    const answer = await send(origin, path, { method: 'POST', headers: login }, tooLong);
    expect([path, answer.status]).toEqual([path, 413]);
  }
});
