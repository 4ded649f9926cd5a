/*
 * Checks how a new reading is merged with the last one, so that a wallet or an account that can't
 * be read keeps its earlier rows, and what the notices, the list of connections and the card's
 * plan make of the result. Histories are folded through keepLast: each merged result is the "last"
 * of the next fetch, so the order of the snapshots matters. Small helpers turn short texts into
 * rows and rows back into texts, and times are hours of one local day.
 */
import { expect, test } from 'vitest';
import { createCardStore } from '../../../app/card/cardStore.ts';
import { estimatedRate } from '../../../app/card/conversion.ts';
import { planTopUp } from '../../../app/card/plan.ts';
import { latestTestOf } from '../../../app/engine/connectionChanges.ts';
import { keepLast } from '../../../app/engine/keptBalances.ts';
import { connectionNotices } from '../../../app/engine/notices.ts';
import type { AssetBalance, BalanceSnapshot, WalletType } from '../../../app/engine/records.ts';
import { connection } from './localStorage.ts';

/**
 * A local hour, so that getHours in `shown` and the clock times in the notices give the same
 * number back in any time zone.
 */
const at = (hour: number) => new Date(2026, 0, 3, hour).toISOString();

/** "USDT Futures USDT-M" is one dollar in that wallet; an older version has stored no wallet's name. */
function rowOf(text: string): AssetBalance {
  // "USDT Futures USDT-M" becomes asset USDT, type "futures" and wallet "Futures USDT-M". "BTC
  // Spot unnamed" keeps the type "spot", but the key `wallet` is left out altogether, since
  // spreading undefined adds nothing.
  const [asset = '', type = '', ...rest] = text.split(' ');
  const walletType = type.toLowerCase() as WalletType;
  const wallet = rest[0] === 'unnamed' ? undefined : [type, ...rest].join(' ');
  return { asset, free: 1, locked: 0, total: 1, walletType, ...(wallet && { wallet }) };
}

/**
 * `changes` is spread last and wins over the rest: it can move the snapshot to another connection
 * or exchange, or replace the rows built from `rows`.
 */
const snapshot = (hour: number, rows: string[], changes: Partial<BalanceSnapshot> = {}): BalanceSnapshot => ({
  connectionId: 'a',
  exchange: 'binance',
  fetchedAt: at(hour),
  balances: rows.map(rowOf),
  ...changes,
});

/**
 * A row kept from an earlier fetch carries `readAt` and ends in its hour: "ETH Earn 1" was read at
 * hour 1, while "BTC Spot" is fresh. The filter drops a missing wallet or time, and would drop
 * hour 0 as well, so the histories start at hour 1.
 */
const shown = ({ balances }: BalanceSnapshot) =>
  balances.map(({ asset, wallet, readAt }) =>
    [asset, wallet, readAt && new Date(readAt).getHours()].filter(Boolean).join(' '),
  );

const spot = 'BTC Spot';
const earn = 'ETH Earn';
const silent = (...silentWallets: string[]) => ({ silentWallets });
const unread = (reason: 'refused' | 'silent' | 'failed') => ({ unread: reason, errors: [`it ${reason}`] });

// Rows are matched by the wallet's name. An unnamed Earn row still comes back for a silent Earn,
// but an unnamed Futures row does not come back for a silent "Futures USDT-M". LDETH disappears
// once an ETH row of Earn is kept, as both would count the same coins; LDO stays, because no coin
// "O" earns. After hour 3, when the whole account was silent, the Earn row still bears hour 1.
test.each<[name: string, fetches: BalanceSnapshot[], rows: string[]]>([
  [
    'a silent wallet keeps its rows with the time of their reading, however long it is silent',
    [snapshot(1, [spot, earn]), snapshot(2, [spot], silent('Earn')), snapshot(3, [spot], silent('Earn'))],
    ['BTC Spot', 'ETH Earn 1'],
  ],
  [
    'a wallet that answers again, or was emptied, has no earlier rows',
    [snapshot(1, [spot, earn]), snapshot(2, [spot], silent('Earn', 'Futures')), snapshot(3, [spot])],
    ['BTC Spot'],
  ],
  [
    'two wallets of one type are kept apart',
    [
      snapshot(1, ['USDT Futures USDT-M', 'BTC Futures COIN-M']),
      snapshot(2, ['BTC Futures COIN-M'], silent('Futures USDT-M', 'Earn')),
    ],
    ['BTC Futures COIN-M', 'USDT Futures USDT-M 1'],
  ],
  [
    'rows of an older version are known by their type',
    [
      snapshot(1, ['BTC Spot unnamed', 'ETH Earn unnamed', 'USDT Futures unnamed']),
      snapshot(2, [spot], silent('Earn', 'Futures USDT-M')),
    ],
    ['BTC Spot', 'ETH 1'],
  ],
  [
    'an account that is kept whole keeps the older time of a wallet',
    [
      snapshot(1, [spot, earn]),
      snapshot(2, [spot], silent('Earn')),
      snapshot(3, [earn], unread('silent')),
      snapshot(4, [spot], silent('Earn')),
    ],
    ['BTC Spot', 'ETH Earn 1'],
  ],
  [
    'a spot coin that stands for earnings is no other coin, also beside earlier ones',
    [snapshot(1, [spot, earn]), snapshot(2, [spot, 'LDETH Spot', 'LDO Spot'], silent('Earn'))],
    ['BTC Spot', 'LDO Spot', 'ETH Earn 1'],
  ],
  [
    'where nothing is known of the earnings, it stays',
    [snapshot(1, [spot]), snapshot(2, ['LDETH Spot'], silent('Earn'))],
    ['LDETH Spot'],
  ],
])('%s', (_, fetches, rows) => {
  // The fold starts with an empty list, so the first fetch has nothing to fall back on. Later ones
  // see the merged result, not the raw fetch before them; that is how a row of hour 1 outlives two
  // silent fetches in a row.
  const balances = fetches.reduce<BalanceSnapshot[]>((last, newest) => keepLast([newest], last), []);
  expect(shown(balances[0]!)).toEqual(rows);
});

test('a silent wallet is named if no rows of it are shown: it may have been empty, and hold money now', () => {
  const fetches = [
    snapshot(1, [spot], silent('Earn')),
    snapshot(2, [], unread('silent')),
    snapshot(3, [spot], silent('Earn', 'Futures')),
    snapshot(4, [spot]),
  ];
  // Carried from one step to the next, because each notice depends on what the fetches before it
  // left behind.
  let balances: BalanceSnapshot[] = [];
  const texts = fetches.map((newest) => {
    balances = keepLast([newest], balances);
    return connectionNotices(balances, []).map(({ text }) => text);
  });
  const silence = 'binance: Earn nicht erreichbar.';
  // At hour 2 the account as a whole is silent, so the reading of hour 1 is shown. That reading
  // already lacked Earn, and the gap has to be told along with it.
  const ofAll = 'binance: nicht erreichbar — angezeigt wird der Stand vom 03.01.26, 01:00 Uhr, ohne Earn.';
  expect(texts).toEqual([[silence], [ofAll], ['binance: Earn, Futures nicht erreichbar.'], []]);
});

test('after a reading that failed as a whole, a silent wallet is named unless its rows are known', () => {
  // This reading failed as a whole, yet it holds an Earn row. When Earn is silent next, that row
  // can be shown with hour 1 and Earn leaves `silentWallets`. Nothing is known of Funding, so its
  // name stays.
  const first = snapshot(1, [earn], unread('failed'));
  const [balance] = keepLast([snapshot(2, [spot], silent('Earn', 'Funding'))], [first]);
  expect(shown(balance!)).toEqual(['BTC Spot', 'ETH Earn 1']);
  expect(balance!.silentWallets).toEqual(['Funding']);
});

const other = (rows: string[], changes = {}) => snapshot(2, rows, { connectionId: 'b', ...changes });

// The balance of a refused key gives way only if another account of the same exchange shows one
// itself, be it fresh or kept. An account without rows, one that was refused too, or one of
// another exchange leaves it in place.
test.each<[name: string, other: BalanceSnapshot | undefined, isKept: boolean]>([
  ['alone', undefined, true],
  ['beside another exchange', other([spot], { exchange: 'htx' }), true],
  ['beside an account that holds nothing', other([]), true],
  ['beside another refused one', other([spot], { unread: 'refused' }), true],
  ['beside one that shows a balance', other([spot]), false],
  ['beside one that shows an earlier balance', other([spot], { unread: 'kept' }), false],
])('a refused key %s: its balance stays? %s', (_, beside, isKept) => {
  const others = beside ? [beside] : [];
  const refused = keepLast([snapshot(2, [], unread('refused')), ...others], [snapshot(1, [spot])]);
  // A kept balance bears the time of its own reading, hour 1, and not that of the refused attempt
  // at hour 2.
  expect(refused[0]).toMatchObject(isKept ? { unread: 'kept', fetchedAt: at(1) } : { balances: [] });
  // Nobody knows whether a key that was refused works again: its silence must not bring the balance back.
  const unheard = keepLast([snapshot(3, [], unread('silent')), other([spot])], refused);
  // This holds for the cases where the balance had stayed, too: account b shows a balance by now,
  // and the silence at hour 3 does not make the refusal of hour 2 forgotten.
  expect(shown(unheard[0]!)).toEqual([]);
});

const advice = 'Schlüssel abgelehnt. Prüfe Key, Secret, Passphrase, Leserecht, IP, Ablauf und Uhrzeit.';

// The test ran at hour 3. A refusal at hour 1 is older and changes nothing; one at hour 4
// overrules the test's "ok". A successful reading after the test clears a failed one and its
// message. Silence proves neither, so the verdict before it stands, be it the test's, a refusal or
// a reading.
test.each<[name: string, status: 'ok' | 'error', fetches: BalanceSnapshot[], says: string]>([
  ['refused before the test', 'ok', [snapshot(1, [], unread('refused'))], 'ok: tested'],
  [
    'refused since',
    'ok',
    [snapshot(1, [spot]), snapshot(4, [], unread('refused'))],
    `error: ${advice} it refused`,
  ],
  [
    'refused since, and silent after that',
    'ok',
    [snapshot(4, [], unread('refused')), snapshot(5, [], unread('silent'))],
    `error: ${advice} it refused`,
  ],
  ['accepted again', 'ok', [snapshot(4, [], unread('refused')), snapshot(5, [spot])], 'ok: tested'],
  ['silent since', 'ok', [snapshot(1, [spot]), snapshot(4, [], unread('silent'))], 'ok: tested'],
  ['read since a failed test', 'error', [snapshot(4, [spot]), snapshot(5, [], unread('silent'))], 'ok: '],
  [
    'silent since a failed test',
    'error',
    [snapshot(1, [spot]), snapshot(4, [], unread('silent'))],
    'error: tested',
  ],
])('the list of connections tells what is true of a key %s', (_, lastTestStatus, fetches, says) => {
  const tested = connection('a', { lastTestStatus, lastTestMessage: 'tested', lastTestAt: at(3) });
  // This account shows a balance at the same exchange, so a refused "a" keeps no rows. The refusal
  // has to be remembered without them.
  const beside = other([spot]);
  const [shownNow] = fetches.reduce<BalanceSnapshot[]>(
    (last, newest) => keepLast([newest, beside], last),
    [],
  );
  const { lastTestStatus: status, lastTestMessage: message = '' } = latestTestOf(tested, shownNow);
  expect(`${status}: ${message}`).toBe(says);
});

test('the card never counts on earlier balances, not even on those of one wallet', () => {
  const { balances } = snapshot(1, ['USDC Spot', 'USDC Funding']);
  const connections = [connection('a', { exchange: 'binance' })];
  const records = createCardStore({ getItem: () => null, setItem: () => {} }).getState();
  const freeOf = (newest: BalanceSnapshot) => {
    // The earlier reading holds one USDC in each of the two wallets, so whatever `newest` lacks
    // can be filled up with kept rows.
    const kept = keepLast([newest], [{ ...newest, balances }]);
    return planTopUp({ balances: kept, connections }, records, undefined, estimatedRate, 0).source?.frei;
  };
  expect(freeOf(snapshot(2, ['USDC Spot', 'USDC Funding']))).toBe(2);
  // The kept Funding row is in the merged balances but must not be spent: 1 instead of 2. If the
  // whole account is kept, no source is left at all.
  expect(freeOf(snapshot(2, ['USDC Spot'], silent('Funding')))).toBe(1);
  expect(freeOf(snapshot(2, [], unread('silent')))).toBeUndefined();
});

// Request paths are cut from an error, but a path inside the exchange's own JSON stays, and of
// several errors the first is quoted. Mere silence is told without its error. If the quoted text
// ends in a full stop, the time of the reading starts a new sentence instead of following a dash.
// In the last case the rows are of hours 5 and 4 and the account is of hour 5, so only the older
// time is told separately.
test.each<[changes: Partial<BalanceSnapshot>, text: string]>([
  [{ unread: 'silent', errors: ['Spot: Failed to fetch'] }, 'nicht erreichbar.'],
  [
    { unread: 'kept', keptBecause: 'silent', errors: ['kraken GET /proxy/kraken/0 fetch failed'] },
    'nicht erreichbar — angezeigt wird der Stand vom 03.01.26, 05:00 Uhr.',
  ],
  [
    { unread: 'refused', errors: ['Spot: Binance /api/v3/account 401: {"code":-2015}', 'Earn: the same'] },
    'Schlüssel abgelehnt: Spot: Binance 401: {"code":-2015}.',
  ],
  [
    { unread: 'kept', keptBecause: 'refused', errors: ['htx {"err-msg":"GET /v1 was not signed."}'] },
    'Schlüssel abgelehnt: {"err-msg":"GET /v1 was not signed."} — angezeigt wird der Stand vom 03.01.26, 05:00 Uhr.',
  ],
  [
    { unread: 'kept', keptBecause: 'refused', errors: ['okx {"code":"50119"}. Siehe README.'] },
    'Schlüssel abgelehnt: {"code":"50119"}. Siehe README. Angezeigt wird der Stand vom 03.01.26, 05:00 Uhr.',
  ],
  [
    { unread: 'failed', errors: ['bybit {"retMsg":"check your server timestamp"}'] },
    'Die Uhr dieses Geräts geht wohl falsch. Synchronisiere sie in den Einstellungen für Datum und Uhrzeit. {"retMsg":"check your server timestamp"}.',
  ],
  [{ unread: 'failed', errors: ['kraken GET /proxy/kraken/0 404 Not Found'] }, '404 Not Found.'],
  [
    { errors: ['Futures: no right.'], balances: [{ ...rowOf(earn), readAt: at(4) }] },
    'Futures: no right. Earn nicht erreichbar — angezeigt wird der Stand vom 03.01.26, 04:00 Uhr.',
  ],
  [
    {
      unread: 'kept',
      keptBecause: 'silent',
      errors: [''],
      balances: [5, 4].map((hour) => ({ ...rowOf(earn), readAt: at(hour) })),
    },
    'nicht erreichbar — angezeigt wird der Stand vom 03.01.26, 05:00 Uhr, für Earn vom 03.01.26, 04:00 Uhr.',
  ],
])('%j is told in one line', (changes, text) => {
  // The second reading has nothing to tell, so exactly one notice may come out. It starts with the
  // connection's label; without a matching connection, as in the tests above, the exchange's name
  // takes that place.
  const notices = connectionNotices(
    [snapshot(5, [], changes), snapshot(5, [spot])],
    [connection('a', { label: 'Mein Konto' })],
  );
  expect(notices).toEqual([{ connectionId: 'a', text: `Mein Konto: ${text}` }]);
});
