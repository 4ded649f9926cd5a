/*
 * Checks that the stored list of connections survives overlapping changes, damaged text and a
 * secure store that fails. In the first two tests a Browser object supplies the storage, and its
 * texts show what was written. The last test builds the phone's bridge instead, with a lock that
 * it switches on and off.
 */
import { Capacitor } from '@capacitor/core';
import { afterEach, expect, test, vi } from 'vitest';
import { connectionStore, newConnectionId } from '../../../app/engine/connectionStore.ts';
import { Browser, connection } from './localStorage.ts';

afterEach(() => vi.unstubAllGlobals());

test('changes that overlap all reach the stored list', async () => {
  new Browser().use();
  const ids = Array.from({ length: 5 }, newConnectionId);
  await Promise.all(ids.map((id) => connectionStore.add(connection(id, { lastTestStatus: 'ok' }))));
  // Both start from the same list. If either wrote back what it had read before the other
  // finished, one change would be undone.
  await Promise.all([
    connectionStore.remove(ids[0]!),
    connectionStore.update(ids[1]!, { lastTestStatus: undefined, lastTestMessage: 'Test läuft …' }),
  ]);
  const list = await connectionStore.load();
  expect(list.map(({ id }) => id)).toEqual(ids.slice(1));
  expect(list[0]).toEqual(connection(ids[1]!, { lastTestMessage: 'Test läuft …' }));
  expect(ids[0]).toMatch(/^c-[\da-z]{8}-[\da-z]{5}$/);
});

test('a damaged list is shown as empty, but kept aside when a new one is written', async () => {
  const browser = new Browser();
  browser.use();
  // The first text is cut off in the middle, the second is valid JSON but no list.
  for (const damaged of ['[{"id":"c-1","apiSecret":"only he', '{"id":"c-2"}']) {
    browser.texts.set('tallora_connections', damaged);
    expect(await connectionStore.load()).toEqual([]);
    await connectionStore.add(connection('new'));
    expect([...browser.texts.values()]).toContain(damaged);
  }
  // Setting the second text aside must not overwrite the copy of the first.
  expect([...browser.texts.values()]).toContain('[{"id":"c-1","apiSecret":"only he');

  // Of a list that is partly usable the whole entries stay in use, yet the original text is kept
  // too, as the secret in the last entry exists nowhere else.
  const partly = JSON.stringify([null, connection('whole'), { apiSecret: 'only here' }]);
  browser.texts.set('tallora_connections', partly);
  await connectionStore.add(connection('new'));
  expect(await connectionStore.load()).toEqual([connection('whole'), connection('new')]);
  expect([...browser.texts.values()]).toContain(partly);
});

test('on the phone a failing secure store is never overwritten nor believed', async () => {
  const texts = new Map<string, string>();
  let isLocked = false;
  const methods = {
    get: ({ key }: Record<string, string>) => {
      // Android's answer, whether the entry is missing or cannot be decrypted.
      if (isLocked || !texts.has(key!)) throw new Error('Item with given key does not exist');
      return { value: texts.get(key!) };
    },
    set: ({ key, value }: Record<string, string>) => {
      // While locked, the write is dropped but still reported as done, so the answer alone does
      // not tell whether anything was stored.
      if (!isLocked) texts.set(key!, value!);
      return { value: true };
    },
    // Works even when locked, so an entry that exists but cannot be read can be told from one that
    // was never written.
    keys: () => ({ value: [...texts.keys()] }),
  };
  vi.stubGlobal('androidBridge', {});
  Object.assign(Capacitor, {
    PluginHeaders: [
      {
        name: 'SecureStoragePlugin',
        methods: Object.keys(methods).map((name) => ({ name, rtype: 'promise' })),
      },
    ],
    nativePromise: async (_: string, method: keyof typeof methods, options: Record<string, string>) =>
      methods[method](options),
  });

  isLocked = true;
  await expect(connectionStore.add(connection('refused'))).rejects.toThrow('nicht angenommen');
  isLocked = false;
  await connectionStore.add(connection('first'));
  isLocked = true;
  expect(await connectionStore.load()).toEqual([]);
  // Starting a new list here would replace the one with "first", so adding is refused while
  // loading merely shows nothing.
  await expect(connectionStore.add(connection('second'))).rejects.toThrow('nicht lesbar');
  isLocked = false;
  expect(await connectionStore.load()).toEqual([connection('first')]);
});
