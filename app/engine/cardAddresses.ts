import type { CardAddresses } from './records.ts';

const keys = { evm: 'bleap_evm', solana: 'bleap_sol' } as const;

/** The stored addresses, or nothing when there are none. */
export function readCardAddresses(): CardAddresses | undefined {
  const { evm, solana } = readAddressFields();
  if (!evm && !solana) return undefined;
  return { ...(evm && { evm }), ...(solana && { solana }) };
}

/** Like `readCardAddresses`, but an address that the user emptied is empty text, one never entered is absent. */
export function readAddressFields(): CardAddresses {
  try {
    return {
      evm: localStorage.getItem(keys.evm) ?? undefined,
      solana: localStorage.getItem(keys.solana) ?? undefined,
    };
  } catch {
    return {};
  }
}

/** Stores what the user entered for Base and Arbitrum, emptied or not; gives whether the store took it. */
export function storeEnteredAddress(evm: string): boolean {
  try {
    localStorage.setItem(keys.evm, evm);
    return true;
  } catch {
    return false;
  }
}

/** Stores the addresses that are given; never removes one. */
export function storeCardAddresses(addresses: CardAddresses | undefined): void {
  try {
    if (addresses?.evm) localStorage.setItem(keys.evm, addresses.evm);
    if (addresses?.solana) localStorage.setItem(keys.solana, addresses.solana);
  } catch {
    // The next sync brings them again.
  }
}
