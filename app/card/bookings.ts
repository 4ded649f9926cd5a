import { type CardStore, cardStore } from './cardStore.ts';
import { estimatedRate } from './conversion.ts';
import type { TopUpHistory } from './history.ts';
import { noAnswer } from './topUpTexts.ts';

/** Earlier versions noted only when the last payment was made. */
type StoredHistory = Omit<TopUpHistory, 'unterwegs'> & Partial<TopUpHistory>;

/** Keeps one history, and has it on the disk when a write has ended. */
export interface Disk {
  read(): Promise<StoredHistory | undefined>;
  write(history: TopUpHistory): Promise<void>;
}

/**
 * The history of top-ups as sending relies on it. Browsers bring the local store to the disk only after a while: one
 * that is killed would forget a payment and make it again. So the history is kept twice, and the later copy counts.
 * Every payment is on the disk before it is made, so the list there is the whole one.
 */
export function createBookings(store: CardStore, disk: Disk) {
  async function read(): Promise<TopUpHistory> {
    const onDisk = await disk.read();
    const { history, config } = store.read();
    if (!onDisk) return history;
    const { letzteAuszahlungTs: ts } = onDisk;
    const { unterwegs = [{ ts, mindest: config.mindest, kurs: estimatedRate.rate }] } = onDisk;
    return { ...(ts > history.letzteAuszahlungTs ? onDisk : history), unterwegs };
  }

  return {
    read,
    /** Raises unless both copies are stored. */
    async write(history: TopUpHistory): Promise<void> {
      await disk.write(history);
      if (!store.write('history', history)) throw new Error('Der Speicher des Browsers ist voll.');
      store.show({ history });
    },
    /** Brings back what only the disk has kept, with a line for a booking that the log has lost. */
    async recover(): Promise<void> {
      const whole = await read();
      const { history, log } = store.read();
      const { letzteAuszahlungTs, tag, summeHeute, unterwegs } = whole;
      const known = history.unterwegs.map(({ ts }) => ts);
      const areKnown = unterwegs.every(({ ts }) => known.includes(ts));
      if (areKnown && letzteAuszahlungTs <= history.letzteAuszahlungTs) return;
      // The answer changes only the time of a booking.
      const isKnown = tag === history.tag && summeHeute === history.summeHeute;
      const isLogged = isKnown || log.some(({ ts }) => ts >= letzteAuszahlungTs);
      if (!isLogged) store.appendLogEntry(noAnswer, false, letzteAuszahlungTs);
      store.save({ history: whole });
    },
  };
}

export type Bookings = ReturnType<typeof createBookings>;

const [databaseName, table, entry] = ['tallora_karte', 'verlauf', 'letzte Aufbuchung'];

const browserDisk: Disk = {
  read: () => withTable('readonly', (records) => records.get(entry)),
  write: (history) => withTable('readwrite', (records) => records.put(history, entry)).then(() => {}),
};

export const browserBookings = createBookings(cardStore, browserDisk);

function withTable<Result>(
  mode: IDBTransactionMode,
  access: (records: IDBObjectStore) => IDBRequest<Result>,
): Promise<Result> {
  return new Promise((resolve, reject) => {
    const opening = indexedDB.open(databaseName);
    opening.addEventListener('upgradeneeded', () => opening.result.createObjectStore(table));
    opening.addEventListener('error', () => reject(opening.error!));
    opening.addEventListener('success', () => {
      const database = opening.result;
      const transaction = database.transaction(table, mode, { durability: 'strict' });
      const request = access(transaction.objectStore(table));
      transaction.addEventListener('complete', () => resolve(request.result));
      transaction.addEventListener('abort', () => reject(transaction.error!));
      database.close(); // Waits for the transaction.
    });
  });
}
