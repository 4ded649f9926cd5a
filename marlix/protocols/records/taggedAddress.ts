// Addresses with their tag behind a colon: alpaca, blockchaincom, coinex and hollaex.
import type { Str } from '../../base/records.ts';

/** The addresses of these chains begin with a name and a colon of their own. */
const ownPrefix = /^(?:cfx|bitcoincash|ecash|kaspa|nexa):/i;

/** Reads "address:tag". */
export function splitTaggedAddress(text: Str): [address: Str, tag: Str] {
  if (!text) return [undefined, undefined];
  const colon = text.indexOf(':', ownPrefix.exec(text)?.[0].length);
  return colon < 0 ? [text, undefined] : [text.slice(0, colon), text.slice(colon + 1) || undefined];
}

/** Writes "address:tag", or the address alone. */
export const taggedAddress = (address: string, tag: Str): string => (tag ? `${address}:${tag}` : address);
