/*
 * Runs the real top-up, Bybit adapter and card reader against a simulated world of services, with
 * a fresh world for each case. A case may break a service, change stored settings midway or let
 * the clock lag. The runner then checks the single log entry, the history and the number of
 * payments that the exchange carried out. The rule behind the history checks: a payment that
 * surely did not happen leaves the history as it was, while one whose outcome is unknown stays
 * booked, so that it is not sent again.
 */
import { expect, onTestFinished, test } from 'vitest';
import { createBookings } from '../../../app/card/bookings.ts';
import { createCardStore } from '../../../app/card/cardStore.ts';
import { emptyHistory, todayUtc, type TopUpHistory } from '../../../app/card/history.ts';
import { topUpRoutes } from '../../../app/card/routes.ts';
import { createTopUp } from '../../../app/card/topUp.ts';
import { withdrawViaAdapter } from '../../../app/card/withdrawal.ts';
import { readCardTokens } from '../../../app/engine/cardBalance.ts';
import { connectionOf, startWorldForEngine } from '../../world/engine.ts';
import { unclearAnswers } from '../../world/services/bybit.ts';
import type { Fault } from '../../world/state.ts';

const route = topUpRoutes.bybit!.find(({ network }) => network === 'BASE')!;
/**
 * Fits a card with 80 € and a target of 300 €: 220 € × 1.16 = 255.2 USDC, plus the fee of 0.5 that
 * is debited on top.
 */
const decision = { handeln: true, senden: 255.2, ankommend: 255.2, fee: 0.5, belastung: 255.7 } as const;
/**
 * A last payment at 1 ms after the epoch leaves no cool-down running. 100 USDC count as spent
 * today, and a booked payment makes that 355.7.
 */
const before: TopUpHistory = { letzteAuszahlungTs: 1, tag: todayUtc(), summeHeute: 100, unterwegs: [] };

const sent =
  '255,20 USDC unterwegs von Bybit über Base (gesendet 255,20, Gebühr 0,50). Gerechnet mit Kurs 1,16 USDC/€ (Binance) — entspricht 220,00 €.';
const dryRun =
  'TROCKENLAUF — hätte 255,20 USDC von Bybit über Base an 0x52908400… gesendet (Gebühr 0,50, Konto −255,70). Kurs 1,16 USDC/€ (Binance). Nichts bewegt.';
const noAddress = 'Keine Zieladresse für diese Kette hinterlegt — nichts gesendet.';
const answer = (retCode: number, retMsg: string): Fault => ({
  instead: { retCode, retMsg, result: {} },
  path: 'withdraw',
});

interface Case {
  fault?: Fault;
  /**
   * The service that gets the fault; Bybit if left out.
   */
  service?: string;
  /**
   * An empty source marks the rate as an estimate, which a dry run may use and real money may not.
   */
  rateSource?: string;
  address?: string;
  /** On the card by now. */
  euros?: number;
  isDryRun?: boolean;
  exchange?: string;
  isAutomatic?: boolean;
  /** What any window stores after the order, before the card is read or once the payment is booked. */
  changes?: { when: 'reading' | 'booked'; key: string; text: string };
  /** How long ago the card was looked at: the page may have slept since. */
  sleptMs?: number;
  /** The text, or a matcher for it. */
  logs: string;
  /** Whether the debit stays in the history, and how often money left. */
  isBooked?: boolean;
  /**
   * Counts what the exchange carried out, so it can be 0 for a booked payment (a dry run, a
   * duplicate request) and 1 for one whose answer got lost.
   */
  withdrawals?: number;
}

/**
 * After these answers nobody can tell whether the payment went out. Here the exchange does carry
 * it out and still reports the error; treating that as a failure would free the way for a second
 * payment.
 */
const unclear = Object.entries(unclearAnswers).map(([code, text]): [string, Case] => [
  `a payment that is called "${text}" (${code})`,
  {
    fault: { ...answer(Number(code), text), isCarriedOut: true },
    logs: expect.stringMatching(
      new RegExp(
        `^Aufbuchen unklar — bybit .*${text}.*\\. Sieh im Auszahlungsverlauf der Börse nach; bis dahin zählt der Betrag als gesendet, höchstens einen Tag lang\\.$`,
      ),
    ),
    isBooked: true,
    withdrawals: 1,
  },
]);

const otherCard = '0x8617E340B3D01FA5F11F306F4090FD50E238070D';
/**
 * In the cases marked `booked`, the payment is already in the history when the change comes, so
 * the booking has to be taken back as well.
 */
const noLongerWanted = 'Trockenlauf, Automatik oder Adresse sind umgestellt, deshalb wurde nichts gesendet.';

/**
 * What counts is how sure it is that no money left. A refusal with a known reason, or a failure
 * before the withdrawal request, leaves nothing booked; an unreadable, cut or lost answer to that
 * request keeps the booking, even if the exchange did nothing. So `cut` is a plain failure on
 * `query-info` but unclear on `withdraw`. In the mistyped address the last two characters are
 * swapped, which the checksum in its capitals reveals. With 5 € on the card 295 € are missing, yet
 * the amount stays at the 255.2 USDC that were decided.
 */
const cases: Record<string, Case> = {
  'an accepted one is booked': { logs: sent, isBooked: true, withdrawals: 1 },
  'a dry run is booked, too': { isDryRun: true, logs: dryRun, isBooked: true },
  'a dry run may estimate the rate': {
    isDryRun: true,
    rateSource: '',
    logs: expect.stringMatching(/Kurs 1,16 USDC\/€ \(GESCHÄTZT\)\. Nichts bewegt\.$/),
    isBooked: true,
  },
  'real money needs a rate': {
    rateSource: '',
    logs: expect.stringMatching(/^Nicht aufgebucht: der Wechselkurs EUR\/USDT war nicht/),
  },
  'a missing address': { address: '', logs: noAddress },
  'an incomplete address': { address: '0x5290840009852788', logs: noAddress },
  'a mistyped address': { address: '0x5aAeb6053F3E94C9b9A09f33669435E7Ef1BeAde', logs: noAddress },
  'an address with capital letters in the right places': {
    address: '0x5aAeb6053F3E94C9b9A09f33669435E7Ef1BeAed',
    euros: 0,
    logs: sent,
    isBooked: true,
    withdrawals: 1,
  },
  'a card that was used since gets no more than was shown': {
    euros: 5,
    logs: sent,
    isBooked: true,
    withdrawals: 1,
  },
  'an unreadable card': {
    service: 'base-rpc',
    fault: { instead: 500 },
    logs: expect.stringMatching(/^Kartenstand konnte nicht gelesen werden: base: /),
  },
  'an exchange without an adapter': {
    exchange: 'binance',
    logs: 'Aufbuchen fehlgeschlagen — binance wird nicht unterstützt.',
  },
  'a failure before the request': {
    fault: { instead: 500, path: 'instruments' },
    logs: expect.stringMatching(/^Aufbuchen fehlgeschlagen — /),
  },
  'a page that slept before the request': {
    sleptMs: 119_500,
    logs: 'Aufbuchen fehlgeschlagen — Die Vorbereitung hat zu lange gedauert, deshalb wurde nichts gesendet.',
  },
  'a payment that is prepared while the dry run is switched on': {
    changes: { when: 'booked', key: 'bleap_trocken', text: '1' },
    logs: noLongerWanted,
  },
  'one of the automation, which is stopped': {
    isAutomatic: true,
    changes: { when: 'booked', key: 'bleap_auto', text: '0' },
    logs: noLongerWanted,
  },
  'one by hand, while the automation is stopped': {
    changes: { when: 'booked', key: 'bleap_auto', text: '0' },
    logs: sent,
    isBooked: true,
    withdrawals: 1,
  },
  'one to a card that gives way to another': {
    changes: { when: 'booked', key: 'bleap_evm', text: otherCard },
    logs: noLongerWanted,
  },
  'one to a card whose address comes in small letters': {
    changes: { when: 'booked', key: 'bleap_evm', text: '0x52908400098527886e0f7030069857d2e4169ee7' },
    logs: sent,
    isBooked: true,
    withdrawals: 1,
  },
  'a change while the card is read': {
    changes: { when: 'reading', key: 'bleap_evm', text: otherCard },
    logs: noLongerWanted,
  },
  'a refusal': {
    fault: answer(131001, 'amount less than min'),
    logs: expect.stringMatching(
      /^Aufbuchen fehlgeschlagen — Der Betrag liegt unter dem Mindestbetrag .* 0,5 USDC über Base\. {2}⟨Original: bybit .*131001.*⟩$/,
    ),
  },
  'money that Bybit still holds back': {
    fault: answer(131001, 'Withdraw amount is greater than your availabe balance'),
    logs: expect.stringMatching(/^Aufbuchen fehlgeschlagen — Zu wenig auszahlbares Guthaben\. Bybit hält /),
  },
  'an IP that the key is not bound to': {
    fault: answer(10010, "Unmatched IP, please check your API key's bound IP addresses."),
    logs: expect.stringMatching(
      /^Aufbuchen fehlgeschlagen — Die anfragende IP ist bei Bybit nicht freigegeben/,
    ),
  },
  'a demand for data about the receiver': {
    fault: answer(131068, 'Travel rule information is insufficient, please provide additional details.'),
    logs: expect.stringMatching(/^Aufbuchen fehlgeschlagen — Bybit verlangt Angaben zum Empfänger, /),
  },
  'a duplicate request': {
    fault: answer(10014, 'Invalid duplicate request.'),
    logs: expect.stringMatching(/^Aufbuchen unklar — /),
    isBooked: true,
  },
  'a page of a gateway': {
    fault: { instead: 'html', path: 'withdraw' },
    logs: expect.stringMatching(/^Aufbuchen unklar — bybit.*: keine lesbare Antwort der Börse\. Sieh/),
    isBooked: true,
  },
  'an answer that breaks off': {
    fault: { instead: 'cut', path: 'withdraw' },
    logs: expect.stringMatching(/^Aufbuchen unklar — bybit.* 200: keine lesbare Antwort der Börse\. Sieh/),
    isBooked: true,
    withdrawals: 1,
  },
  'a list of coins that breaks off before the request': {
    fault: { instead: 'cut', path: 'query-info' },
    logs: expect.stringMatching(/^Aufbuchen fehlgeschlagen — bybit.* 200: keine lesbare Antwort der Börse$/),
  },
  'a request that arrives twice': {
    fault: { instead: 'repeat', path: 'withdraw' },
    logs: expect.stringMatching(/^Aufbuchen unklar — .*131082/),
    isBooked: true,
    withdrawals: 1,
  },
  'an answer that got lost': {
    fault: { instead: 'lose', path: 'withdraw' },
    logs: expect.stringMatching(/^Aufbuchen unklar — .{1,220}\. Sieh/),
    isBooked: true,
    withdrawals: 1,
  },
};

test.each([...Object.entries(cases), ...unclear])(
  'top-up: %s',
  async (_name, { logs, isBooked = false, withdrawals = 0, ...given }) => {
    const world = await startWorldForEngine();
    onTestFinished(() => world.close());
    const { state } = world;
    // Defaults replace undefined alone, so the empty address and the empty rate source of a case
    // reach the top-up as they are.
    const { address = state.card.evm, isDryRun = false, rateSource = 'Binance', exchange = 'bybit' } = given;
    const { isAutomatic = false, changes } = given;
    // The top-up's clock lags behind the real one by `sleptMs`, so a deadline set by it is that
    // much closer in real time.
    const now = () => Date.now() - (given.sleptMs ?? 0);
    state.card.tokens.arbitrum.EURE = given.euros ?? 80;
    state.faults[given.service ?? 'bybit'] = given.fault;

    // Plays the browser's storage. `change` writes here without telling the store, as another
    // window would, so the top-up can notice a switch only by reading the store again.
    const texts = new Map([
      ['bleap_trocken', String(Number(isDryRun))],
      ['bleap_verlauf', JSON.stringify(before)],
      ['bleap_auto', '1'],
      ['bleap_evm', address],
    ]);
    const store = createCardStore({
      getItem: (key) => texts.get(key) ?? null,
      setItem: (key, text) => void texts.set(key, text),
    });
    let onDisk = emptyHistory;
    const disk = {
      read: async () => onDisk,
      write: async (history: TopUpHistory) => void (onDisk = history),
    };
    const change = (when: string) => {
      if (changes?.when === when) texts.set(changes.key, changes.text);
    };
    const topUp = createTopUp({
      store,
      bookings: createBookings(store, disk),
      // Runs the work without a lock, as two top-ups at once are not part of these cases.
      exclusively: (_isDryRun, work) => work(),
      readCard: (owners) => {
        change('reading');
        return readCardTokens(owners);
      },
      // Called once the payment is booked, so a change made here falls between the booking and the
      // request to the exchange.
      withdraw: (...payment) => {
        change('booked');
        return withdrawViaAdapter(...payment);
      },
      now,
    });
    await topUp({
      decision,
      source: { conn: { ...connectionOf(state.accounts.bybit!), exchange }, route, frei: 600 },
      rate: { rate: 1.16, source: rateSource },
      addresses: { evm: address },
      isDryRun,
      isAutomatic,
    });

    const { log, history } = store.read();
    // Exactly one entry is expected. It is marked as good if money is under way or a dry run went
    // through; an unclear payment is not, although it is booked.
    expect(log).toEqual([
      { ts: expect.any(Number), text: logs, gut: /unterwegs|Nichts bewegt/.test(log[0]!.text) },
    ]);
    expect(state.withdrawals).toHaveLength(withdrawals);
    const ts = history.letzteAuszahlungTs;
    // A dry run counts towards the day's sum and starts the cool-down, but leaves nothing under
    // way that a later reading of the card could wait for.
    const unterwegs = isDryRun ? [] : [{ ts, an: address, mindest: 100, kurs: 1.16 }];
    const booked = { letzteAuszahlungTs: ts, tag: before.tag, summeHeute: 355.7, unterwegs };
    // Without a booking the former history must be back exactly, including the time of the last
    // payment, so that no cool-down starts.
    expect(history).toEqual(isBooked ? booked : before);
    // The cool-down begins with the answer.
    expect(log[0]!.ts - history.letzteAuszahlungTs < 100).toBe(isBooked);
  },
);
