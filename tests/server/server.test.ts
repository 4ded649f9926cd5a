import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { syncAccessKey, syncServiceUrl } from '../../app/engine/settings.ts';
import { createTalloraServer } from '../../server/server.ts';
import { readSettings } from '../../server/settings.ts';
import { listen, send } from './loopback.ts';

test('a page and a server with default settings fit together', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'tallora-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const settings = readSettings({ PAGES_FOLDER: folder, DATA_FOLDER: folder });
  const origin = await listen(createTalloraServer(settings));
  const headers = { apikey: syncAccessKey, authorization: `Bearer ${syncAccessKey}` };
  const state = await send(origin, `${syncServiceUrl}?sync_id=${'a'.repeat(43)}`, { headers });
  expect(JSON.parse(state.text)).toEqual({ found: false });
  expect((await send(origin, '/proxy/nobody/')).text).toBe('Nothing stands behind /proxy/nobody.');
  expect((await send(origin, '/nothing')).status).toBe(404);
});
