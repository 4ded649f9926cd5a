import { Capacitor } from '@capacitor/core';
import { isCardAddress } from '../engine/addressCheck.ts';
import { type CardBalance, readCardTokens } from '../engine/cardBalance.ts';
import { messageOf } from '../engine/failures.ts';
import type { CardAddresses, Outcome } from '../engine/records.ts';
import { waitsUntil } from './arrival.ts';
import { type Bookings, browserBookings } from './bookings.ts';
import { type CardStore, cardStore } from './cardStore.ts';
import { type CardRate, decideFromEuros } from './conversion.ts';
import type { DueTopUp } from './decision.ts';
import {
  endOfDay,
  type Payment,
  todayUtc,
  type TopUpHistory,
  updateTopUpHistory,
  withPayment,
} from './history.ts';
import type { TopUpCandidate } from './source.ts';
import {
  dryRunText,
  noAnswer,
  noDestination,
  noLongerWanted,
  noRate,
  otherWindow,
  outcomeText,
  unreadableCard,
  untakenAddress,
} from './topUpTexts.ts';
import { withdrawViaAdapter } from './withdrawal.ts';

/** A top-up as the screen or the automatic check wants it. */
export interface TopUpOrder {
  decision: DueTopUp;
  source: TopUpCandidate;
  rate: CardRate;
  /** Those whose balance led to the decision. */
  addresses: CardAddresses;
  /** The entered address is another one, whose balance nobody has seen yet. */
  isAddressNew?: boolean;
  /** Whether the page says by now that nothing is paid. */
  isPaused?: () => boolean;
  isDryRun: boolean;
  isAutomatic: boolean;
}

/** Everything around the procedure, so that a test can play many windows. */
export interface TopUpSurroundings {
  store: CardStore;
  bookings: Bookings;
  exclusively: (isDryRun: boolean, work: () => Promise<void>) => Promise<void>;
  readCard: (addresses: CardAddresses) => Promise<CardBalance>;
  withdraw: typeof withdrawViaAdapter;
  now: () => number;
}

/** From the first look at the card until the order leaves: far less than a cool-down. */
const longestPreparationMs = 2 * 60_000;

/**
 * The one place that sends money. A withdrawal cannot be called back, so it is booked before it is sent, and the
 * booking goes only when the exchange has surely sent nothing.
 */
export function createTopUp(surroundings: TopUpSurroundings) {
  const { store, bookings, exclusively, readCard, withdraw, now } = surroundings;

  function log(text: string, gut: boolean): Outcome {
    store.appendLogEntry(text, gut, now());
    return { text, isError: !gut };
  }

  async function recordDryRun({ decision, source, rate, addresses }: TopUpOrder): Promise<Outcome> {
    const destination = destinationOf(source, addresses);
    if (!destination) return log(noDestination, false);
    const history = await bookings.read().catch(() => store.getState().history);
    store.save({ history: updateTopUpHistory(history, decision.belastung, now(), todayUtc(now())) });
    return log(dryRunText(decision, source, rate, destination), true);
  }

  async function send(order: TopUpOrder): Promise<Outcome | undefined> {
    const { source, rate, addresses, isAutomatic, isAddressNew } = order;
    const { conn, route } = source;
    const destination = destinationOf(source, addresses);
    if (!destination || (route.chain !== 'solana' && !isCardAddress(destination))) {
      return log(isAddressNew ? untakenAddress : noDestination, false);
    }
    const before = await bookings.read();
    // Asked before the card is read: what another window sees arrive later may not be in this reading.
    const { arrived } = store.read();
    if (isAutomatic && waitsUntil({ history: before, arrived }, now())) {
      store.show({ history: before });
      return;
    }
    // Money that arrives while the card is read must still fall into the cool-down.
    const readingSince = now();
    const card = await readCard(addresses);
    if (card.fehler.length > 0) return log(unreadableCard(card.fehler), false);

    if (!isStillWanted(order)) return log(noLongerWanted, false);
    const { config } = store.getState();
    // The card may have been used since the user read what his click would send.
    const most = isAutomatic ? undefined : order.decision.ankommend;
    const decision = decideFromEuros(card, config, source, rate, before, readingSince, most);
    if (!decision.handeln) {
      store.show({ history: before });
      return { text: decision.grund, isError: true };
    }

    const { senden, belastung } = decision;
    const payment: Payment = { ts: now(), an: destination, mindest: config.mindest, kurs: rate.rate };
    const spent = updateTopUpHistory(before, belastung, payment.ts, todayUtc(payment.ts));
    const booked = withPayment(spent, payment);
    try {
      await bookings.write(booked);
    } catch (error) {
      await settle(before);
      return log(
        `Die Buchung ließ sich nicht speichern, deshalb wurde nichts gesendet: ${messageOf(error)}`,
        false,
      );
    }

    // The page may close before the answer comes.
    const logAnswer = store.appendProvisionalEntry({
      ts: booked.letzteAuszahlungTs,
      text: noAnswer,
      gut: false,
    });
    // It must leave on the day on which it is booked.
    const latest = Math.min(readingSince + longestPreparationMs, endOfDay(booked.tag));
    let isWanted = true;
    const check = () => {
      isWanted = isStillWanted(order);
      if (!isWanted) throw new Error(noLongerWanted);
    };
    const result = await withdraw(conn, route.asset, senden, destination, route.network, latest, check);
    const isRefused = !result.ok && !result.isUnclear;
    // With its new name, only readings from now on can show it: others may have seen an earlier payment arrive.
    await settle(isRefused ? before : withPayment(spent, { ...payment, ts: now() }));
    const text = isWanted ? outcomeText(result, decision, source, rate) : noLongerWanted;
    logAnswer({ ts: now(), text, gut: result.ok });
    return { text, isError: !result.ok };
  }

  /** Any window or device may have changed the settings and the card since. Raises when the store fails. */
  function isStillWanted({ source, addresses, isAutomatic, isPaused }: TopUpOrder): boolean {
    const stored = store.read();
    // An address that was never stored cannot have changed.
    const { evm = addresses.evm, solana = addresses.solana } = store.readAddresses();
    const isSameCard =
      destinationOf(source, { evm, solana }).toLowerCase() === destinationOf(source, addresses).toLowerCase();
    return isSameCard && !stored.isDryRun && (stored.isAutomatic || !isAutomatic) && !isPaused?.();
  }

  /** Where this fails, the booking stands as it was made: rather one top-up too few. */
  const settle = (history: TopUpHistory) => bookings.write(history).catch(() => {});

  /** Carries out a due top-up, or says in the log why not; gives what came of it. Never raises. */
  return async function topUp(order: TopUpOrder): Promise<Outcome | undefined> {
    const { isDryRun, rate } = order;
    if (store.getState().isBusy) return;
    if (!isDryRun && !rate.source) return log(noRate, false);
    store.show({ isBusy: true });
    try {
      let outcome: Outcome | undefined = { text: otherWindow, isError: true };
      await exclusively(isDryRun, async () => {
        outcome = await (isDryRun ? recordDryRun(order) : send(order));
      });
      return outcome;
    } catch (error) {
      return log(`Aufbuchen fehlgeschlagen — ${messageOf(error)}`, false);
    } finally {
      store.show({ isBusy: false });
    }
  };
}

function destinationOf({ route }: TopUpCandidate, { evm = '', solana = '' }: CardAddresses): string {
  return (route.chain === 'solana' ? solana : evm).trim();
}

/** Runs the work unless any window is doing some already. */
async function withoutOtherWindows(isDryRun: boolean, work: () => Promise<void>): Promise<void> {
  const { locks } = navigator;
  if (locks) {
    await locks.request('tallora_aufbuchen', { ifAvailable: true }, (lock) => (lock ? work() : undefined));
  } else if (isDryRun || Capacitor.isNativePlatform()) {
    await work();
  } else {
    // A second window could send at the same time.
    throw new Error('Echtes Geld sendet diese Seite nur über https oder auf diesem Rechner (localhost).');
  }
}

export const topUp = createTopUp({
  store: cardStore,
  bookings: browserBookings,
  exclusively: withoutOtherWindows,
  readCard: readCardTokens,
  withdraw: withdrawViaAdapter,
  now: Date.now,
});
