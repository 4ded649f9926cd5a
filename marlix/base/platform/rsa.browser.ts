import forge from 'node-forge/lib/forge.js';
// oxlint-disable-next-line import/no-unassigned-import -- adds `pki` to the object above
import 'node-forge/lib/rsa.js';
import { hashName } from '../crypto/hash.ts';
import type { HashFunction } from '../crypto/hash.ts';
import type { RsaKey } from './rsa.node.ts';

export type { RsaKey } from './rsa.node.ts';

const { raw } = forge.util.binary;

/** The signature (PKCS#1 v1.5) of a message. The browser's own cryptography answers later, too late for signing. */
export function signRsa(message: Uint8Array, { der }: RsaKey, hashFunction: HashFunction): Uint8Array {
  const key = forge.pki.privateKeyFromAsn1(forge.asn1.fromDer(raw.encode(der)));
  const digest = raw.encode(hashFunction(message));
  const signature = key.sign({
    algorithm: hashName(hashFunction),
    digest: () => forge.util.createBuffer(digest),
  });
  return raw.decode(signature);
}
