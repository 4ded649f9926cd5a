import type { CardAddresses } from './records.ts';

const keys = { evm: 'bleap_evm', solana: 'bleap_sol' } as const;

/** "0" stands there while top-ups send real money. */
export const dryRunKey = 'bleap_trocken';

let onOtherCard = (_wasArmed: boolean) => {};

/** Sets what is to happen when another card's address has come, which ends the sending of real money. */
export function whenCardChanges(callBack: (wasArmed: boolean) => void): void {
  onOtherCard = callBack;
}

/** The stored addresses, or nothing when there are none. */
export function readCardAddresses(): CardAddresses | undefined {
  const { evm, solana } = readAddressFields();
  if (!evm && !solana) return undefined;
  return { ...(evm && { evm }), ...(solana && { solana }) };
}

/** Like `readCardAddresses`, but an address that the user emptied is empty text, one never entered is absent. */
export function readAddressFields(): CardAddresses {
  try {
    return readAddressesFrom(localStorage);
  } catch {
    return {};
  }
}

/** The same; raises when the store fails. */
export const readAddressesFrom = (texts: Pick<Storage, 'getItem'>): CardAddresses => ({
  evm: texts.getItem(keys.evm) ?? undefined,
  solana: texts.getItem(keys.solana) ?? undefined,
});

/** Stores what the user entered for Base and Arbitrum, emptied or not; gives whether the store took it. */
export function storeEnteredAddress(evm: string): boolean {
  try {
    localStorage.setItem(keys.evm, evm);
    return true;
  } catch {
    return false;
  }
}

/**
 * Stores the addresses that sync or a backup brings; never removes one. The automation would pay to another one without
 * a click, so that ends the sending of real money first.
 */
export function storeCardAddresses(addresses: CardAddresses | undefined): void {
  let isSameCard = true;
  let wasArmed = false;
  try {
    const here = localStorage.getItem(keys.evm) ?? '';
    isSameCard = !addresses?.evm || addresses.evm.trim().toLowerCase() === here.trim().toLowerCase();
    wasArmed = !isSameCard && localStorage.getItem(dryRunKey) === '0';
    if (wasArmed) localStorage.setItem(dryRunKey, '1');
    if (addresses?.evm) localStorage.setItem(keys.evm, addresses.evm);
    if (addresses?.solana) localStorage.setItem(keys.solana, addresses.solana);
  } catch {
    // The next sync brings them again.
  }
  if (!isSameCard) onOtherCard(wasArmed);
}
