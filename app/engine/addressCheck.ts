import { hash, keccak256 } from '../../marlix/base/crypto/hash.ts';

export const wrongAddress = 'Die Empfangsadresse stimmt nicht. Kopiere sie noch einmal aus der Bleap-App.';

/** Whether it can be an address on Base and Arbitrum. Where small and capital letters are mixed, they are a checksum. */
export function isCardAddress(address: string): boolean {
  const [, digits] = /^(?:0x)?([\da-f]{40})$/i.exec(address) ?? [];
  if (!digits) return false;
  const small = digits.toLowerCase();
  if (digits === small || digits === digits.toUpperCase()) return true;
  const checksum = hash(small, keccak256);
  const written = Array.from(small, (digit, index) => (checksum[index]! < '8' ? digit : digit.toUpperCase()));
  return digits === written.join('');
}
