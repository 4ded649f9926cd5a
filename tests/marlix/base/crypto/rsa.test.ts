import { generateKeyPairSync, verify } from 'node:crypto';
import { expect, test } from 'vitest';
import { md5, rsa, sha1, sha256, sha384, sha512 } from '../../../../marlix/base/crypto/index.ts';
import { readPem } from '../../../../marlix/base/crypto/keyFile.ts';
import * as browser from '../../../../marlix/base/platform/rsa.browser.ts';

const { privateKey, publicKey } = generateKeyPairSync('rsa', { modulusLength: 1024 });
const message = 'timestamp=1&symbol=é';

test.each(['pkcs1', 'pkcs8'] as const)('both runtimes sign alike under a %s key', (type) => {
  const pem = privateKey.export({ type, format: 'pem' }).toString();
  const { der } = readPem(pem, 'PRIVATE KEY', 'RSA PRIVATE KEY');
  for (const [name, hashFunction] of Object.entries({ md5, sha1, sha256, sha384, sha512 })) {
    const signature = Buffer.from(rsa(message, pem, hashFunction), 'base64');
    expect(verify(name, Buffer.from(message), publicKey, signature)).toBe(true);
    expect(Buffer.from(browser.signRsa(Buffer.from(message), { der, type }, hashFunction))).toEqual(
      signature,
    );
  }
});

test('an unreadable key and a key of another kind raise', () => {
  const { privateKey: curveKey } = generateKeyPairSync('ec', { namedCurve: 'prime256v1' });
  const foreign = curveKey.export({ type: 'pkcs8', format: 'pem' }).toString();
  expect(() => rsa(message, 'secret', sha256)).toThrow('Unsupported key format');
  expect(() => rsa(message, foreign, sha256)).toThrow('no RSA key');
  const { der } = readPem(foreign, 'PRIVATE KEY');
  expect(() => browser.signRsa(Buffer.from(message), { der, type: 'pkcs8' }, sha256)).toThrow(
    'Cannot read private key',
  );
});
