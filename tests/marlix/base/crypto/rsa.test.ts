import { generateKeyPairSync, verify } from 'node:crypto';
import { expect, test } from 'vitest';
import { md5, rsa, sha1, sha256, sha384, sha512 } from '../../../../marlix/base/crypto/index.ts';
import type { HashFunction } from '../../../../marlix/base/crypto/index.ts';
import { readPem } from '../../../../marlix/base/crypto/keyFile.ts';
import * as browser from '../../../../marlix/base/platform/rsa.browser.ts';

const message = 'timestamp=1&symbol=é';
const signInBrowser = (der: Uint8Array, type: 'pkcs1' | 'pkcs8', hashFunction: HashFunction = sha256) =>
  Buffer.from(browser.signRsa(Buffer.from(message), { der, type }, hashFunction));

test.each([
  ['pkcs1', 1031],
  ['pkcs8', 2048],
] as const)('both runtimes sign alike under a %s key of %d bits', (type, modulusLength) => {
  const { privateKey, publicKey } = generateKeyPairSync('rsa', { modulusLength });
  const pem = privateKey.export({ type, format: 'pem' }).toString();
  const { der } = readPem(pem, 'PRIVATE KEY', 'RSA PRIVATE KEY');
  for (const [name, hashFunction] of Object.entries({ md5, sha1, sha256, sha384, sha512 })) {
    const signature = Buffer.from(rsa(message, pem, hashFunction), 'base64');
    expect(verify(name, Buffer.from(message), publicKey, signature)).toBe(true);
    expect(signInBrowser(der, type, hashFunction)).toEqual(signature);
  }
});

test('an unreadable key and a key of another kind raise', () => {
  const { privateKey: curveKey } = generateKeyPairSync('ec', { namedCurve: 'prime256v1' });
  const foreign = curveKey.export({ type: 'pkcs8', format: 'pem' }).toString();
  expect(() => rsa(message, 'secret', sha256)).toThrow('Unsupported key format');
  expect(() => rsa(message, foreign, sha256)).toThrow('no RSA key');
  const { der } = readPem(foreign, 'PRIVATE KEY');
  expect(() => signInBrowser(der, 'pkcs8')).toThrow('no RSA key');
  // A damaged last number gives wrong signatures, from which anybody could work the key out.
  const damaged = generateKeyPairSync('rsa', { modulusLength: 1024 }).privateKey.export({
    type: 'pkcs1',
    format: 'der',
  });
  damaged[damaged.length - 1]! ^= 1;
  expect(() => signInBrowser(damaged, 'pkcs1')).toThrow('damaged');
});
