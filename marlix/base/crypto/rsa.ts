import { signRsa } from '#platform';
import { binaryToBase64, encode } from '../support/encoding.ts';
import type { HashFunction } from './hash.ts';
import { readPem } from './keyFile.ts';

/** The Base64 signature (PKCS#1 v1.5) under a PEM key; raises when the key is unreadable. */
export function rsa(message: string | Uint8Array, privateKey: string, hashFunction: HashFunction): string {
  const { der, label } = readPem(privateKey, 'PRIVATE KEY', 'RSA PRIVATE KEY');
  const bytes = typeof message === 'string' ? encode(message) : message;
  return binaryToBase64(
    signRsa(bytes, { der, type: label === 'PRIVATE KEY' ? 'pkcs8' : 'pkcs1' }, hashFunction),
  );
}
