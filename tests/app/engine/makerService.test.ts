/*
 * Checks the calls that send an exchange suggestion and that load or save the reminder, against
 * played routes and a played local store. The store is shared and emptied before each test, and
 * `use` is called again whenever new routes are set up.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { loadReminderWatch, saveReminderWatch, suggestExchange } from '../../../app/engine/makerService.ts';
import { Browser } from './localStorage.ts';
import { playServices } from './services.ts';

const watch = '/api/tallora/wacht';
const browser = new Browser();

beforeEach(() => {
  browser.texts.clear();
});

test('suggestions and the reminder carry one token per device', async () => {
  const requests = playServices({
    'POST /api/tallora/request-exchange': {},
    [`GET ${watch}`]: { aktiv: true },
    [`POST ${watch}`]: { aktiv: true },
  });
  browser.use();
  expect(await suggestExchange('Luna Bank')).toBe(true);
  expect(await loadReminderWatch()).toEqual({ aktiv: true });
  expect(await saveReminderWatch(true, '0x1', '', 100)).toBe(true);
  // The played service answers `aktiv: true` both times, yet the call that asks for false returns
  // false.
  expect(await saveReminderWatch(false, '0x1', '', 100)).toBe(false);

  // Nothing put a token there: the first call has to create it, and the later ones must send the
  // stored one.
  const token = browser.texts.get('tl_token');
  expect(token).toMatch(/^tl_[\da-z]{25,35}$/);
  expect(requests.map(({ url, body }) => body ?? url)).toEqual([
    { token, exchange: 'Luna Bank' },
    `${watch}?token=${token}`,
    { token, aktiv: true, evm: '0x1', sol: '', schwelle: 100 },
    { token, aktiv: false, evm: '0x1', sol: '', schwelle: 100 },
  ]);
});

const outcomes = () =>
  Promise.all([suggestExchange('X'), loadReminderWatch(), saveReminderWatch(false, '', '', 1)]);

test('no failure raises or looks like success', async () => {
  // Loading reports a failure as undefined, the other two as false.
  const failed = [false, undefined, false];

  playServices({});
  browser.use();
  expect(await outcomes()).toEqual(failed);

  const refusal = Response.json({ error: 'down' }, { status: 500 });
  playServices({
    'POST /api/tallora/request-exchange': refusal,
    [`GET ${watch}`]: refusal,
    [`POST ${watch}`]: refusal,
  });
  browser.use();
  expect(await outcomes()).toEqual(failed);

  // Reading from an undefined store throws, and that has to end in the same values as a failed
  // request.
  vi.stubGlobal('localStorage', undefined);
  expect(await outcomes()).toEqual(failed);
});
