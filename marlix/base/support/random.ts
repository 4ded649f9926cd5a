import { bytesToHex } from '@noble/hashes/utils.js';

const secureBytes = (count: number) => crypto.getRandomValues(new Uint8Array(count));

/** So many random bytes as lower-case hexadecimal text. */
export const randomBytes = (count: number): string => bytesToHex(secureBytes(count));

/** The number read from so many random decimal digits. */
export function randNumber(digits: number): number {
  let text = '';
  while (text.length < digits) {
    // 250 and above would favour the low digits
    for (const byte of secureBytes(digits)) if (byte < 250 && text.length < digits) text += byte % 10;
  }
  return Number(text);
}

export const uuid16 = (): string => randomBytes(8);
export const uuid22 = (): string => randomBytes(11);

/** A random UUID in five groups. */
export function uuid(): string {
  const bytes = secureBytes(16);
  bytes[6] = (bytes[6]! & 0x0f) | 0x40;
  bytes[8] = (bytes[8]! & 0x3f) | 0x80;
  return bytesToHex(bytes).replace(/^(.{8})(.{4})(.{4})(.{4})/, '$1-$2-$3-$4-');
}
