/*
 * Signs at once, without a promise, using Node's own cryptography and a DER key in either of two
 * wrappings.
 */
import { createPrivateKey, sign } from 'node:crypto';
import { hashName } from '../crypto/hash.ts';
import type { HashFunction } from '../crypto/hash.ts';

export interface RsaKey {
  der: Uint8Array;
  type: 'pkcs1' | 'pkcs8';
}

/** The signature (PKCS#1 v1.5) of a message. */
export function signRsa(message: Uint8Array, { der, type }: RsaKey, hashFunction: HashFunction): Uint8Array {
  const key = createPrivateKey({ key: Buffer.from(der), format: 'der', type });
  // A "pkcs8" wrapping can also hold other kinds, such as elliptic curve keys.
  if (key.asymmetricKeyType !== 'rsa') throw new Error('The private key is no RSA key');
  return sign(hashName(hashFunction), message, key);
}
