import { ed25519 as edwards25519 } from '@noble/curves/ed25519.js';
import { base16ToBinary, binaryToBase64, encode } from '../support/encoding.ts';
import { readPem } from './keyFile.ts';

/** A curve for EdDSA. Secret keys have 32 bytes. */
export interface EdwardsCurve {
  sign(message: Uint8Array, secretKey: Uint8Array): Uint8Array;
  verify(signature: Uint8Array, message: Uint8Array, publicKey: Uint8Array): boolean;
  getPublicKey(secretKey: Uint8Array): Uint8Array;
}

export const ed25519: EdwardsCurve = edwards25519;

/** What a PKCS#8 file of an Ed25519 key holds before the 32 bytes of the key. */
const PKCS8_HEAD_LENGTH = 16;

/** The Base64 signature of a message in hexadecimal digits or bytes, under a seed of 32 bytes or characters or a PEM key. */
export function eddsa(message: string | Uint8Array, secret: string | Uint8Array, curve = ed25519): string {
  const bytes = typeof message === 'string' ? base16ToBinary(message) : message;
  return binaryToBase64(curve.sign(bytes, typeof secret === 'string' ? readSeed(secret) : secret));
}

function readSeed(secret: string): Uint8Array {
  if (secret.length === 32) return encode(secret);
  return readPem(secret, 'PRIVATE KEY').der.subarray(PKCS8_HEAD_LENGTH);
}
