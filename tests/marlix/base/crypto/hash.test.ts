import { createHash, createHmac } from 'node:crypto';
import { expect, test } from 'vitest';
import * as crypto from '../../../../marlix/base/crypto/index.ts';

test('digests and HMACs of text and bytes, in every form', () => {
  const { hash, hmac, keccak256, ...functions } = crypto;
  for (const name of ['md5', 'sha1', 'sha256', 'sha384', 'sha512'] as const) {
    const digest = createHash(name).update('é').digest();
    expect(hash('é', functions[name])).toBe(digest.toString('hex'));
    expect(hash(Buffer.from('é'), functions[name], 'base64')).toBe(digest.toString('base64'));
    const code = createHmac(name, 'ключ').update('é').digest();
    expect(Buffer.from(hmac('é', Buffer.from('ключ'), functions[name], 'binary'))).toEqual(code);
  }
  // Ethereum's padding, not that of SHA-3.
  expect(hash('', keccak256)).toBe('c5d2460186f7233c927e7db2dcc703c0e500b653ca82273b7bfad8045d85a470');
});

test('checksums of order books', () => {
  const { crc32, charCodesToHex } = crypto;
  expect([crc32('abc'), crc32('a'), crc32('a', true), crc32('')]).toEqual([
    891568578, 3904355907, -390611389, 0,
  ]);
  expect(crc32('\u0161')).toBe(crc32('a'));
  expect(charCodesToHex('a\nÿ')).toBe('61aff');
});
