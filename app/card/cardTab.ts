import { isCardAddress, wrongAddress } from '../engine/addressCheck.ts';
import { readAddressFields, storeEnteredAddress } from '../engine/cardAddresses.ts';
import { type CardBalance, readCardTokens } from '../engine/cardBalance.ts';
import { fetchEurUsdtRate } from '../engine/exchangeRates.ts';
import { loadReminderWatch, saveReminderWatch } from '../engine/makerService.ts';
import type { CardAddresses, Outcome } from '../engine/records.ts';
import { formatCardAmount } from './amounts.ts';
import { waitsUntil } from './arrival.ts';
import { browserBookings } from './bookings.ts';
import { readAndNoteArrivals, type ReadingSurroundings } from './cardReading.ts';
import { cardStore } from './cardStore.ts';
import { type CardRate, estimatedRate } from './conversion.ts';
import { planTopUp, type Portfolio, type TopUpPlan } from './plan.ts';
import { topUp, type TopUpOrder } from './topUp.ts';
import { noAddress, unreadableCard, untakenAddress } from './topUpTexts.ts';

/** What was read, and where. */
interface CardReading extends CardBalance {
  addresses: CardAddresses;
}

export interface CardTabState {
  /** The text of the address field; it serves Base and Arbitrum. */
  address: string;
  /** It is another one than the stored one: typed, and not taken over yet. */
  isAddressEdited: boolean;
  /** No field shows it; device sync and the backup file bring it. */
  solana: string;
  /** The last one that worked. */
  reading?: CardReading;
  isReading: boolean;
  readErrors: string[];
  rate: CardRate;
  /** The service that reminds has answered. */
  hasReminder: boolean;
  isReminderOn: boolean;
  isReminderBusy: boolean;
}

/** Everything around the tab, so that a test can play many of them. */
export interface CardTabSurroundings extends ReadingSurroundings {
  topUp: (order: TopUpOrder) => Promise<Outcome | undefined>;
  fetchRate: typeof fetchEurUsdtRate;
  addresses: { read: () => CardAddresses; store: (evm: string) => boolean };
}

const usualSurroundings: CardTabSurroundings = {
  store: cardStore,
  bookings: browserBookings,
  topUp,
  readCard: readCardTokens,
  fetchRate: fetchEurUsdtRate,
  addresses: { read: readAddressFields, store: storeEnteredAddress },
  now: Date.now,
};

/** The tab's timer keeps the rate younger, but it stands still while the device sleeps. */
const longestRateAgeMs = 15 * 60_000;

/** What the card tab knows and does while it is open. */
export function createCardTab(surroundings = usualSurroundings) {
  const { store, fetchRate, addresses, now } = surroundings;
  const listeners = new Set<() => void>();
  let portfolio: Portfolio = { balances: [], connections: [] };
  let state: CardTabState = {
    address: addresses.read().evm ?? '',
    isAddressEdited: false,
    solana: addresses.read().solana ?? '',
    isReading: false,
    readErrors: [],
    rate: estimatedRate,
    hasReminder: false,
    isReminderOn: false,
    isReminderBusy: false,
  };
  let isOpen = true;
  let running: { of: string; result: Promise<CardReading | undefined> } | undefined;
  let rateFetch: Promise<void> | undefined;
  let rateAskedAt = 0;
  let awaitingBalances: (() => void)[] = [];

  function change(changes: Partial<CardTabState>): void {
    state = { ...state, ...changes };
    for (const listener of listeners) listener();
  }

  const storedAddress = () => (addresses.read().evm ?? '').trim();

  /** Device sync and other windows bring other addresses: nobody is to arm payments beside the old one. */
  function showOtherAddress(): void {
    const isOther = state.address.trim() !== storedAddress();
    if (isOther === state.isAddressEdited) return;
    change({ isAddressEdited: false });
    void readCardBalance();
  }

  /** Stores the typed address. Only this makes it the card's: nothing that is only typed may be paid. */
  async function takeAddressOver(): Promise<CardReading | undefined> {
    const evm = state.address.trim();
    if (evm && !isCardAddress(evm)) {
      change({ readErrors: [wrongAddress] });
      return undefined;
    }
    if (state.isAddressEdited) change({ isAddressEdited: !addresses.store(evm) });
    return readCardBalance(evm);
  }

  /** Reads the balance of the card. Gives nothing when there is no address or the euros are not readable. */
  async function readCardBalance(evm = storedAddress()): Promise<CardReading | undefined> {
    if (!state.isAddressEdited) change({ address: evm });
    const solana = (addresses.read().solana ?? '').trim();
    if (evm && !isCardAddress(evm)) {
      change({ readErrors: [wrongAddress] });
      return undefined;
    }
    if (!evm && !solana) {
      running = undefined;
      change({ reading: undefined, readErrors: [], isReading: false });
      return undefined;
    }
    const of = `${evm} ${solana}`;
    if (running?.of !== of) running = { of, result: startReading(of, { evm, solana }) };
    return running.result;
  }

  async function startReading(of: string, owners: CardAddresses): Promise<CardReading | undefined> {
    const { reading: last } = state;
    const isSameCard = last?.addresses.evm === owners.evm && last?.addresses.solana === owners.solana;
    change({ isReading: true, solana: owners.solana ?? '', ...(!isSameCard && { reading: undefined }) });
    const reading = { ...(await readAndNoteArrivals(surroundings, owners)), addresses: owners };
    if (running?.of !== of) return undefined;
    running = undefined;
    change({ isReading: false, readErrors: reading.fehler, ...(reading.areEurosKnown && { reading }) });
    return reading.areEurosKnown ? reading : undefined;
  }

  function refreshRate(): void {
    rateAskedAt = now();
    rateFetch = fetchRate().then((found) => change({ rate: found ?? { ...state.rate, source: '' } }));
  }

  function setPortfolio(newest: Portfolio): void {
    // The next refresh may have begun before this one ended. A connection that goes only shortens the list.
    const isDelivered = newest.balances.some((snapshot) => !portfolio.balances.includes(snapshot));
    portfolio = newest;
    if (newest.isRefreshing && !isDelivered) return;
    for (const goOn of awaitingBalances) goOn();
    awaitingBalances = [];
  }

  /** Waits for the balances that are under way. */
  const balancesRead = () =>
    new Promise<void>((goOn) => {
      if (portfolio.isRefreshing) awaitingBalances.push(goOn);
      else goOn();
    });

  const plan = (lists = portfolio) => planTopUp(lists, store.getState(), state.reading, state.rate, now());

  async function carryOut(
    { source, decision }: TopUpPlan,
    isAutomatic: boolean,
  ): Promise<Outcome | undefined> {
    if (!source || !decision?.handeln) return;
    const { isDryRun } = store.getState();
    const evm = state.address.trim();
    // Money goes only where the balance was read.
    const isRead = evm === state.reading?.addresses.evm;
    const destination = { evm: isDryRun || isRead ? evm : '', solana: state.solana };
    return surroundings.topUp({
      decision,
      source,
      rate: state.rate,
      addresses: destination,
      isAddressNew: evm !== '' && !isRead,
      isPaused: () => isAutomatic && state.isAddressEdited,
      isDryRun,
      isAutomatic,
    });
  }

  /** Tops up by itself where that is due and wanted. */
  async function runAutoCheck(): Promise<void> {
    const reading = await readCardBalance();
    await balancesRead();
    if (Math.abs(now() - rateAskedAt) > longestRateAgeMs) refreshRate();
    await rateFetch;
    if (!isOpen || !reading || reading.fehler.length > 0) return;
    // Whoever types another address has a reason not to pay to the stored one.
    if (state.isAddressEdited) return;
    const records = store.getState();
    if (records.isAutomatic && !waitsUntil(records, now())) await carryOut(plan(), true);
  }

  /** What the user hears of a reading that he has asked for. */
  function outcomeOf(reading: CardReading | undefined): Outcome | undefined {
    if (state.readErrors.length > 0) return { text: unreadableCard(state.readErrors), isError: true };
    if (!hasAddress(state)) return { text: noAddress, isError: true };
    if (reading) return { text: `Kartenstand gelesen: ${formatCardAmount(reading.eure)} €.`, isError: false };
    return state.isAddressEdited ? { text: untakenAddress, isError: true } : undefined;
  }

  return {
    getState: () => state,
    subscribe: (listener: () => void) => {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    setPortfolio,
    editAddress(address: string): void {
      change({ address, isAddressEdited: address.trim() !== storedAddress() });
    },
    plan,
    refreshRate,
    runAutoCheck,
    takeAddressOver: async () => outcomeOf(await takeAddressOver()),
    readNow: async () => outcomeOf(await readCardBalance()),
    async topUpNow(shown: TopUpPlan): Promise<Outcome | undefined> {
      const outcome = await carryOut(shown, false);
      // Before sending, the procedure may have found more on the card than the screen shows.
      if (isOpen && !store.getState().isDryRun) void readCardBalance();
      return outcome;
    },
    switchReminder: async (): Promise<Outcome | undefined> => {
      const { isReminderOn, solana } = state;
      const evm = state.address.trim();
      change({ isReminderBusy: true });
      const { mindest } = store.getState().config;
      // Nobody can watch an incomplete address.
      const canSwitch = isReminderOn || !evm || isCardAddress(evm);
      const isSaved = canSwitch && (await saveReminderWatch(!isReminderOn, evm, solana.trim(), mindest));
      change({ isReminderBusy: false, isReminderOn: isSaved ? !isReminderOn : isReminderOn });
      if (isSaved) return undefined;
      const text = 'Erinnerung konnte nicht umgestellt werden.';
      store.appendLogEntry(text, false);
      return { text, isError: true };
    },
    /** Gives the function that closes the tab; what still runs then changes nothing any more but a started top-up. */
    open(): () => void {
      isOpen = true;
      store.refresh();
      store.storeMissingSettings();
      // The browser may have been killed during a payment.
      surroundings.bookings.recover().catch(() => {});
      refreshRate();
      void loadReminderWatch().then((watch) =>
        change({ hasReminder: watch !== undefined, isReminderOn: watch?.aktiv === true }),
      );
      void runAutoCheck();
      const stopListening = store.subscribe(showOtherAddress);
      return () => {
        isOpen = false;
        stopListening();
      };
    },
  };
}

export type CardTab = ReturnType<typeof createCardTab>;

/** Whether any address of the card is entered. */
export const hasAddress = ({ address, solana }: CardTabState): boolean =>
  Boolean(address.trim() || solana.trim());
