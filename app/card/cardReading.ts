import type { CardBalance } from '../engine/cardBalance.ts';
import type { CardAddresses } from '../engine/records.ts';
import { awaitedPayments, endsWait } from './arrival.ts';
import type { Bookings } from './bookings.ts';
import type { CardStore } from './cardStore.ts';
import { isRecent } from './history.ts';

/** Everything around a reading, so that a test can play many windows. */
export interface ReadingSurroundings {
  store: CardStore;
  bookings: Bookings;
  readCard: (addresses: CardAddresses) => Promise<CardBalance>;
  now: () => number;
}

/**
 * Reads the card, and ends the automation's wait for payments that were known before the reading began. It asks what is
 * stored, not what the card's tab shows: that may not have been open yet.
 */
export async function readAndNoteArrivals(
  { store, bookings, readCard, now }: ReadingSurroundings,
  owners: CardAddresses,
): Promise<CardBalance> {
  const history = await bookings.read().catch(() => store.getState().history);
  const awaited = awaitedPayments({ history, arrived: store.newest().arrived }, now());
  const card = await readCard(owners);
  if (!awaited.some((payment) => endsWait(card, owners, payment))) return card;
  // What is converted during a reading counts twice in it. So a second one has to agree.
  const again = await readCard(owners);
  const shown = awaited.filter((payment) => [card, again].every((one) => endsWait(one, owners, payment)));
  const known = store.newest().arrived.filter((ts) => isRecent(ts, now()));
  const arrived = [...known, ...shown.map(({ ts }) => ts)];
  if (store.write('arrived', arrived)) store.show({ arrived });
  return card;
}
