import { createPrivateKey, sign } from 'node:crypto';
import { expect, test } from 'vitest';
import { eddsa } from '../../../../marlix/base/crypto/index.ts';

const PKCS8_HEAD = Buffer.from('302e020100300506032b657004220420', 'hex');

const keyOf = (seed: Buffer) =>
  createPrivateKey({ key: Buffer.concat([PKCS8_HEAD, seed]), format: 'der', type: 'pkcs8' });

test('signs under a seed of bytes or characters and under a PEM key', () => {
  // RFC 8032, 7.1, test 2.
  const seed = Buffer.from('4ccd089b28ff96da9db6c346ec114e0f5b8a319f35aba624da8cf6ed4fb8a6fb', 'hex');
  const signature = Buffer.from(
    '92a009a9f0d4cab8720e820b5f642540a2b27b5416503f8fb3762223ebdb69da' +
      '085ac1e43e15996e458f3613d0f11d8c387b2eaeb4302aeeb00d291612bb0c00',
    'hex',
  ).toString('base64');
  const pem = keyOf(seed).export({ type: 'pkcs8', format: 'pem' }).toString();
  expect(eddsa('72', seed)).toBe(signature);
  expect(eddsa('72', pem)).toBe(signature);
  expect(eddsa(Buffer.from('72', 'hex'), pem.replaceAll('\n', '\\n'))).toBe(signature);

  const characters = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ012345';
  const expected = sign(null, Buffer.from('72', 'hex'), keyOf(Buffer.from(characters))).toString('base64');
  expect(eddsa('72', characters)).toBe(expected);
});

test('refuses a secret of another kind', () => {
  expect(() => eddsa('72', 'short')).toThrow('Unsupported key format');
  expect(() => eddsa('72', new Uint8Array(31))).toThrow('32');
});
