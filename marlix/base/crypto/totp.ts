import { base32nopad } from '@scure/base';
import { hmac, sha1 } from './hash.ts';

const STEP_MS = 30_000;

/** The six digits that an authenticator app shows now for a Base32 secret. */
export function totp(secret: string): string {
  const key = base32nopad.decode(secret.replace(/[\s=]/g, '').toUpperCase());
  const step = new DataView(new ArrayBuffer(8));
  step.setBigUint64(0, BigInt(Math.floor(Date.now() / STEP_MS)));
  const code = hmac(new Uint8Array(step.buffer), key, sha1, 'binary');
  const offset = (code.at(-1) ?? 0) % 16;
  const number = new DataView(code.buffer, code.byteOffset).getUint32(offset) % 2 ** 31;
  return String(number % 1_000_000).padStart(6, '0');
}
