import { mkdtemp, readdir, rm } from 'node:fs/promises';
import http from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createSync } from '../../server/sync.ts';
import { listen, send } from './loopback.ts';

const windows = vi.hoisted(() => ({ readers: 0 }));
/** As on Windows, no file is replaced while somebody reads it. */
vi.mock('node:fs/promises', async (importOriginal) => {
  const files = await importOriginal<typeof import('node:fs/promises')>();
  const readFile = async (path: string) => {
    windows.readers++;
    return files.readFile(path, 'utf8').finally(() => windows.readers--);
  };
  const rename = async (from: string, to: string) => {
    if (windows.readers) throw Object.assign(new Error('The file is in use.'), { code: 'EPERM' });
    return files.rename(from, to);
  };
  return { ...files, readFile, rename };
});

const syncId = 'Ab3_-'.padEnd(43, 'x');
const login = { apikey: 'key', authorization: 'Bearer key' };

async function startSync() {
  const folder = await mkdtemp(join(tmpdir(), 'sync-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const start = () => {
    const sync = createSync(join(folder, 'states'), 'key');
    return listen(
      http.createServer((request, response) => {
        sync(request, response).catch(() => response.writeHead(500).end());
      }),
    );
  };
  return { folder, start, origin: await start() };
}

async function pull(origin: string, id = syncId) {
  const answer = await send(origin, `/?sync_id=${id}`, { headers: login });
  return { status: answer.status, ...JSON.parse(answer.text) };
}

async function push(origin: string, iv: string, more: object = {}) {
  const body = { sync_id: syncId, salt: 's', iv, ciphertext: `c${iv}`, ...more };
  return (await send(origin, '/', { method: 'POST', headers: login }, JSON.stringify(body))).status;
}

test('the last envelope of a sync id is kept, also over a restart', async () => {
  const { origin, start } = await startSync();
  expect(await pull(origin)).toEqual({ status: 200, found: false });
  expect([await push(origin, '1'), await push(origin, '2')]).toEqual([200, 200]);
  const last = { status: 200, found: true, salt: 's', iv: '2', ciphertext: 'c2' };
  expect(await pull(await start())).toEqual(last);
  expect(await pull(origin, syncId.replace('A', 'B'))).toEqual({ status: 200, found: false });
});

test('of several uploads merged with the same state, one wins and the others learn of it', async () => {
  const { origin } = await startSync();
  expect([await push(origin, '1', { vorher: 'x' }), await push(origin, '1', { vorher: '' })]).toEqual([
    409, 200,
  ]);
  const statuses = await Promise.all(['2', '3', '4'].map((iv) => push(origin, iv, { vorher: '1' })));
  expect(statuses.filter((status) => status === 409)).toHaveLength(2);
  expect((await pull(origin)).iv).toBe(['2', '3', '4'][statuses.indexOf(200)]);
});

test('devices that read all the time hold up no upload', async () => {
  const { origin } = await startSync();
  await push(origin, '0');
  const readers = Array.from({ length: 20 }, async () => {
    let state = await pull(origin);
    while (state.iv !== '20') state = await pull(origin);
  });
  for (let iv = 1; iv <= 20; iv++) expect(await push(origin, String(iv))).toBe(200);
  await Promise.all(readers);
});

test('another program may read the file for a moment; after a second the old state stays, and nothing else', async () => {
  const { origin, folder } = await startSync();
  await push(origin, '1');
  windows.readers++;
  setTimeout(() => windows.readers--, 300);
  expect(await push(origin, '2')).toBe(200);
  windows.readers++;
  expect(await push(origin, '3')).toBe(500);
  windows.readers--;
  expect((await pull(origin)).iv).toBe('2');
  expect(await readdir(join(folder, 'states'))).toEqual([`${syncId}.json`]);
});

test('requests without the key, and ids that are no id, touch no file', async () => {
  const { origin, folder } = await startSync();
  const headers = [
    {},
    { apikey: 'key' },
    { ...login, apikey: 'other' },
    { ...login, authorization: 'Bearer x' },
  ];
  for (const wrong of headers) {
    expect((await send(origin, `/?sync_id=${syncId}`, { headers: wrong })).status).toBe(401);
  }
  const badId = '../'.padEnd(43, 'x');
  expect((await pull(origin, badId)).status).toBe(400);
  expect(await push(origin, '1', { sync_id: badId })).toBe(400);
  expect(await push(origin, '1', { ciphertext: 5 })).toBe(400);
  expect(await readdir(folder)).toEqual([]);
});
