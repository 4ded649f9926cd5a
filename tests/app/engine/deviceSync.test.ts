/*
 * Tests sync and backup against the project's sync service on a loopback port. One test process
 * plays several devices, either by switching between Browser objects or by rewriting the service's
 * envelope file as another device would. The envelopes are opened and made here with node:crypto,
 * which checks the app's format with a second implementation. The tests share one password and
 * therefore one envelope file, so that file is deleted and a new Browser put in place before each
 * of them.
 */
import { createCipheriv, createDecipheriv, pbkdf2Sync } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { exportBackup, importBackup } from '../../../app/engine/backup.ts';
import { connectionStore } from '../../../app/engine/connectionStore.ts';
import { deviceSync } from '../../../app/engine/deviceSync.ts';
import { syncAccessKey } from '../../../app/engine/settings.ts';
import { mergeAddresses } from '../../../app/engine/syncMerge.ts';
import { checkSyncPassword } from '../../../app/engine/syncPassword.ts';
import { createSync } from '../../../server/sync.ts';
import { Browser, connection } from './localStorage.ts';

const password = 'Mulde-Fichtena-Dienstag-4';
const folder = mkdtempSync(join(tmpdir(), 'tallora-sync-'));
const service = createSync(folder, syncAccessKey);
const server = createServer((request, response) => void service(request, response));

/**
 * Serves two purposes: with a fixed salt it gives the name of the envelope file, and with the
 * envelope's own salt the key that encrypts it.
 */
const deriveBytes = (salt: string | Buffer) => pbkdf2Sync(password, salt, 210_000, 32, 'sha256');
const envelopeFile = join(folder, `${deriveBytes('ramble-pod-nest-q4').toString('base64url')}.json`);

/** Opens an envelope with another tool than the app's. */
function decrypt({ salt, iv, ciphertext }: Record<string, string>) {
  const bytes = Buffer.from(ciphertext!, 'base64');
  const decipher = createDecipheriv(
    'aes-256-gcm',
    deriveBytes(Buffer.from(salt!, 'base64')),
    Buffer.from(iv!, 'base64'),
  );
  // The last 16 bytes are the authentication tag, which Web Crypto appends to the ciphertext but
  // Node wants separately. With a wrong key or changed bytes, final() throws.
  decipher.setAuthTag(bytes.subarray(-16));
  return JSON.parse(Buffer.concat([decipher.update(bytes.subarray(0, -16)), decipher.final()]).toString());
}

function encrypt(payload: object) {
  // Constant values will do, since whoever opens the envelope reads both from it.
  const [salt, iv] = [Buffer.alloc(16, 7), Buffer.alloc(12, 9)];
  const cipher = createCipheriv('aes-256-gcm', deriveBytes(salt), iv);
  const ciphertext = Buffer.concat([
    cipher.update(JSON.stringify(payload)),
    cipher.final(),
    cipher.getAuthTag(),
  ]);
  return {
    salt: salt.toString('base64'),
    iv: iv.toString('base64'),
    ciphertext: ciphertext.toString('base64'),
  };
}

const readServer = () => decrypt(JSON.parse(readFileSync(envelopeFile, 'utf8')));
const writeServer = (payload: object) => writeFileSync(envelopeFile, JSON.stringify(encrypt(payload)));
const listedIds = async () => (await connectionStore.load()).map(({ id }) => id);

/**
 * Tries to switch sync on, checks that it stayed off and returns the reason. If it succeeded there
 * is no message and false comes back, which no expected text matches.
 */
async function refusalOf(input: string) {
  const result = await deviceSync.enable(input);
  expect(await deviceSync.isEnabled()).toBe(false);
  return result.status === 'error' && result.message;
}

beforeAll(async () => {
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  // Taken before the stub is set; otherwise the stub would call itself. The app asks for paths
  // without a host, which Node's fetch does not accept, so the origin is put in front.
  const realFetch = fetch;
  vi.stubGlobal('fetch', (path: string, init: RequestInit) => realFetch(origin + path, init));
});

beforeEach(() => {
  rmSync(envelopeFile, { force: true });
  new Browser().use();
});

afterAll(() => {
  server.close();
  rmSync(folder, { recursive: true });
});

test('two browsers keep one list, and what is removed in one goes in the other', async () => {
  const [desktop, phone] = [new Browser(), new Browser()];
  desktop.use();
  localStorage.setItem('bleap_evm', '0xCard');
  await connectionStore.add(connection('desktop', { label: 'Börse' }));
  // The spaces around the password do not count: the phone joins below without them and finds the
  // same state.
  expect(await deviceSync.enable(` ${password} `)).toMatchObject({ status: 'pushed' });
  expect(readServer()).toMatchObject({ connections: [{ label: 'Börse' }], bleap: { evm: '0xCard' } });

  phone.use();
  // A second id for the credentials of "desktop". The merge keeps the entry that was already
  // shared and drops this one, which leaves two ids.
  await connectionStore.add(
    connection('double', { apiKey: 'key of desktop', apiSecret: 'secret of desktop' }),
  );
  await connectionStore.add(connection('phone'));
  expect(await deviceSync.enable(password)).toMatchObject({ status: 'adopted' });
  expect(await listedIds()).toEqual(['desktop', 'phone']);
  expect(localStorage.getItem('bleap_evm')).toBe('0xCard');

  desktop.use();
  // The desktop has to take over "phone" first; it could not remove an entry that it does not
  // have.
  expect(await deviceSync.syncNow()).toMatchObject({ status: 'adopted' });
  await connectionStore.remove('phone');
  expect(await deviceSync.pushLocal()).toMatchObject({ status: 'pushed' });

  phone.use();
  // Both devices knew "phone" from the shared state, so its absence there now counts as a removal
  // and not as something new on this device.
  await deviceSync.syncNow();
  expect(await listedIds()).toEqual(['desktop']);
});

test('who uploads a moment after another device merges again, and nothing is lost', async () => {
  await connectionStore.add(connection('mine'));
  await deviceSync.enable(password);
  await connectionStore.add(connection('new'));
  // This is the stub from beforeAll. It is set again afterwards rather than unstubbed, as later
  // tests need the origin that it puts in front.
  const send = fetch;
  onTestFinished(() => void vi.stubGlobal('fetch', send));
  const uploads: number[] = [];
  vi.stubGlobal('fetch', async (path: string, init: RequestInit) => {
    if (init.method !== 'POST') return send(path, init);
    // Slips in another device's upload after this one has read the state and just before its first
    // upload arrives. The second attempt goes through undisturbed.
    if (uploads.length === 0) {
      const { connections, ...state } = readServer();
      writeServer({ ...state, connections: [...connections, connection('theirs')] });
    }
    const response = await send(path, init);
    uploads.push(response.status);
    return response;
  });
  await deviceSync.pushLocal();
  // The first upload is refused with 409 because the stored envelope has changed; the device reads
  // again, merges and succeeds.
  expect(uploads).toEqual([409, 200]);
  expect(await listedIds()).toEqual(['mine', 'theirs', 'new']);
  expect(readServer().connections).toHaveLength(3);
});

test('a state that the service has restored from an old copy takes nothing away', async () => {
  await connectionStore.add(connection('new'));
  await deviceSync.enable(password);
  const { anfang, revision } = readServer();
  // Older than the revision this device has already seen, and without "new". Taken as the latest
  // state, it would look as if another device had removed that entry.
  writeServer({ connections: [connection('old')], revision: '2020-01-01T00:00:00.000Z', anfang });
  await deviceSync.syncNow();
  expect(await listedIds()).toEqual(['old', 'new']);
  // Both entries are uploaded again, under the revision that had been reached before the old copy
  // came back.
  expect(readServer()).toMatchObject({ connections: [{ id: 'old' }, { id: 'new' }], revision });
});

test('signing out and in again keeps what another device removed meanwhile', async () => {
  await connectionStore.add(connection('mine'));
  await deviceSync.enable(password);
  await deviceSync.disable();
  expect(await deviceSync.pushLocal()).toEqual({ status: 'idle' });
  // Another device empties the list while this one is signed out.
  writeServer({ ...readServer(), connections: [], revision: '2099-01-01T00:00:00.000Z' });
  await deviceSync.enable(password);
  expect(await listedIds()).toEqual(['mine']);
  // One millisecond after the revision found on the server. A revision from this device's clock
  // would be earlier than the one it replaces.
  expect(readServer().revision).toBe('2099-01-01T00:00:00.001Z');
});

test('sync that cannot start says why and stores nothing', async () => {
  // Five characters remain once the spaces are gone, one short of the minimum.
  expect(await refusalOf(' 12345 ')).toBe('Sync-Passwort muss mindestens 6 Zeichen haben.');
  expect(await refusalOf(password)).toContain('lokal ist nichts vorhanden');
  await connectionStore.add(connection('mine'));
  // A password under which nothing is stored yet has to meet the stricter rule for new ones: 10
  // characters here, 12 needed.
  expect(await refusalOf('ten-signs-')).toContain('Noch 2 Zeichen.');
  const envelope = encrypt({ connections: [], revision: '' });
  // The file is found under the right name, but the replaced salt leads to another key, so it
  // looks just like a wrong password.
  writeFileSync(envelopeFile, JSON.stringify({ ...envelope, salt: envelope.iv }));
  expect(await refusalOf(password)).toBe('Falsches Sync-Passwort — Entschlüsselung fehlgeschlagen.');
});

test('a backup brings back what was removed since, and changes nothing else', async () => {
  await connectionStore.add(connection('kept'));
  await connectionStore.add(connection('removed'));
  localStorage.setItem('bleap_sol', 'Card');
  localStorage.setItem('bleap_evm', '0xOld');
  const file = await exportBackup(` ${password}`);
  expect(JSON.parse(file)).toMatchObject({ magic: 'tallora-backup-v1', count: 2 });
  // The file holds the card addresses, the connections and a revision, but not the "anfang" that
  // the shared state carries.
  expect(Object.keys(decrypt(JSON.parse(file)))).toEqual(['bleap', 'connections', 'revision']);
  await connectionStore.update('kept', { label: 'renamed' });
  await connectionStore.add(connection('newer'));
  await connectionStore.add(connection('gone'));
  localStorage.setItem('bleap_evm', '0xNew');
  // From here on this device knows a shared state with all four connections, so what the other
  // device leaves out next counts as removed.
  await deviceSync.enable(password);
  // Another device removes two of them.
  const { connections, ...state } = readServer();
  const left = connections.filter(({ id }: { id: string }) => !['removed', 'gone'].includes(id));
  writeServer({ ...state, connections: left, revision: '2099-01-01T00:00:00.000Z' });

  localStorage.setItem('bleap_sol', '');
  // The count is that of the file, not of the entries that were brought back. The other card is
  // reported because the file has 0xOld where this browser has 0xNew.
  expect(await importBackup(file, `${password} `)).toEqual({ count: 2, isOtherCard: true });
  expect(localStorage.getItem('bleap_sol')).toBe('Card');
  expect(localStorage.getItem('bleap_evm')).toBe('0xOld');
  await deviceSync.syncNow();
  // The shared state is later than the file.
  expect(localStorage.getItem('bleap_evm')).toBe('0xNew');
  // "removed" is back because the file contains it. "gone" was added after the export, so nothing
  // holds it against the other device's removal.
  expect(await listedIds()).toEqual(['kept', 'newer', 'removed']);
  // "kept" has its new label: for a connection that still exists, the file does not undo later
  // changes.
  expect(readServer().connections).toMatchObject([{ label: 'renamed' }, { id: 'newer' }, { id: 'removed' }]);
});

test('sync is on only when the server holds the state', async () => {
  await connectionStore.add(connection('mine'));
  const send = fetch;
  onTestFinished(() => void vi.stubGlobal('fetch', send));
  // The upload does reach the service, but the device is told that it failed, as when an answer is
  // lost on the way back.
  vi.stubGlobal('fetch', async (path: string, init: RequestInit) => {
    const response = await send(path, init);
    return init.method === 'POST' ? new Response('', { status: 500 }) : response;
  });
  expect(await refusalOf(password)).toBe('Sync-Hochladen fehlgeschlagen (HTTP 500).');
  // It has arrived after all.
  expect(readServer().connections).toHaveLength(1);
  vi.stubGlobal('fetch', send);
  // The next attempt finds the device's own state on the server and adopts it without doubling the
  // entry.
  expect(await deviceSync.enable(password)).toMatchObject({ status: 'adopted' });
  expect(await listedIds()).toEqual(['mine']);
});

test('a login page in place of the service is called that, and has stored nothing', async () => {
  await connectionStore.add(connection('mine'));
  const send = fetch;
  onTestFinished(() => void vi.stubGlobal('fetch', send));
  const answerWith = (method: string, text: string) =>
    vi.stubGlobal('fetch', async (path: string, init: RequestInit) =>
      init.method === method ? new Response(text) : send(path, init),
    );
  const otherPage =
    'Statt des Sync-Dienstes antwortet eine andere Seite. Lade die App neu und melde dich an.';
  for (const method of ['GET', 'POST']) {
    // The line break before the doctype matters: the page has to be recognised even if its text
    // does not start with the tag.
    answerWith(method, '\n<!doctype html><p>Login</p>');
    expect(await refusalOf(password)).toBe(otherPage);
  }
  // An answer that is merely cut off must not be taken for a login page; the parser's own message
  // is shown.
  answerWith('GET', '{"found":tr');
  expect(await refusalOf(password)).toMatch(/JSON/);
});

test('a file that is no backup is refused before anything changes', async () => {
  await connectionStore.add(connection('mine'));
  const magic = 'tallora-backup-v1';
  // In order: no JSON, JSON without an object, a marker in the wrong case, connections that are no
  // list, and a changed salt that leads to another key. The fourth can be decrypted, so its
  // contents are checked as well.
  const cases: [text: string, message: string][] = [
    ['{', 'Das ist keine gültige Sicherungsdatei.'],
    ['null', 'Das ist keine Tallora-Sicherung.'],
    [
      JSON.stringify({ ...encrypt({ connections: [] }), magic: magic.toUpperCase() }),
      'Das ist keine Tallora-Sicherung.',
    ],
    [JSON.stringify({ ...encrypt({ connections: {} }), magic }), 'Das ist keine Tallora-Sicherung.'],
    [
      JSON.stringify({ ...encrypt({ connections: [] }), magic, salt: 'AAAA' }),
      'Falsches Passwort — die Datei ließ sich nicht entschlüsseln.',
    ],
  ];
  for (const [text, message] of cases) await expect(importBackup(text, password)).rejects.toThrow(message);
  expect(await listedIds()).toEqual(['mine']);
  await expect(exportBackup(' 12345 ')).rejects.toThrow('Passwort muss mindestens 6 Zeichen haben.');
});

test('a page that came without HTTPS says what sync and backup need', async () => {
  await connectionStore.add(connection('mine'));
  // Made while the full crypto object is still there, so that the import below fails for want of
  // HTTPS and not because of the file.
  const file = await exportBackup(password);
  const { crypto } = globalThis;
  onTestFinished(() => void vi.stubGlobal('crypto', crypto));
  // Browsers offer crypto.subtle only to pages from a secure context, while getRandomValues is
  // there regardless.
  vi.stubGlobal('crypto', { getRandomValues: (bytes: Uint8Array) => bytes });
  const message = expect.stringContaining('brauchen HTTPS');
  expect(await deviceSync.enable(password)).toEqual({ status: 'error', message });
  await expect(exportBackup(password)).rejects.toMatchObject({ message });
  await expect(importBackup(file, password)).rejects.toMatchObject({ message });
});

// Length is counted without the outer spaces: "elf-zeichen " has 11 of 12 characters. The others
// are long enough and fail for what they consist of.
test.each([
  ['   ', 'Nimm vier Wörter, die'],
  ['elf-zeichen ', 'Noch 1 Zeichen.'],
  ['mein-PassWort-1', 'Dieses Passwort steht'],
  ['aaaaaaaaaaaa', 'Immer dasselbe Zeichen'],
  ['314159265358', 'Nur Ziffern'],
  [password, 'Gut'],
])('the sync password "%s" gets the hint "%s"', (input, hint) => {
  const { ok, hinweis } = checkSyncPassword(input);
  expect(hinweis).toContain(hint);
  expect(ok).toBe(hint === 'Gut');
});

// Known is the address both sides last agreed on, and the side that differs from it has changed.
// If both have, the local one wins although the remote state is later: B against C gives B. An
// empty text means emptied on purpose, whereas undefined here means that the browser lost it, so A
// comes back. An address emptied elsewhere leaves the shared state but is still uploaded as A.
test.each([
  { case: 'changed here', local: 'B', known: 'A', remote: 'C', shared: 'B' },
  { case: 'changed elsewhere', local: 'A', known: 'A', remote: 'C', shared: 'C' },
  { case: 'emptied here', local: '', known: 'A', remote: 'A', shared: undefined },
  { case: 'emptied elsewhere', local: 'A', known: 'A', remote: undefined, shared: undefined, uploaded: 'A' },
  { case: 'lost by this browser', local: undefined, known: 'A', remote: 'A', shared: 'A' },
])('a card address $case', ({ local, known, remote, shared, uploaded = shared }) => {
  const merged = mergeAddresses({
    local: { evm: local },
    known: { evm: known },
    remote: { evm: remote },
    isRemoteLater: true,
  });
  expect(merged.shared.evm).toBe(shared);
  expect(merged.uploaded.evm).toBe(uploaded);
});
