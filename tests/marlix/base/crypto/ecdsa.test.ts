import { createPrivateKey, createPublicKey, generateKeyPairSync, verify } from 'node:crypto';
import { describe, expect, test } from 'vitest';
import { ecdsa, p256, paddedSignature, secp256k1, sha256 } from '../../../../marlix/base/crypto/index.ts';

const order = 0xffffffff00000000ffffffffffffffffbce6faada7179e84f3b9cac2fc632551n;

// The key of RFC 6979, A.2.5.
const secret = 'c9afa9d845ba75166b5c215767b1d6934e50c3db36e89b127b8a622b120f6721';
const privateKey = createPrivateKey({
  format: 'jwk',
  key: {
    kty: 'EC',
    crv: 'P-256',
    d: Buffer.from(secret, 'hex').toString('base64url'),
    x: Buffer.from('60fed4ba255a9d31c961eb74c6356d68c049b8923b61fa6ce669622e60f29fb6', 'hex').toString(
      'base64url',
    ),
    y: Buffer.from('7903fe1008b8bc99a41ae9e95628bc64f2f1b20c2d7e9f5177a3c294d4462299', 'hex').toString(
      'base64url',
    ),
  },
});
const pem = privateKey.export({ type: 'sec1', format: 'pem' }).toString();
const sample = {
  r: 'efd48b2aacb6a8fd1140dd9cd45e81d69d2c877b56aaf991c34d0ea84eaf3716',
  // The low twin of the published value.
  s: (order - 0xf7cb1c942d657c41d436c7a1b6e29f65f3e900dbb9aff4064dc4ab2f843acda8n).toString(16),
};

test('signs deterministically, with low s and the recovery id', () => {
  expect(ecdsa('sample', secret, p256, sha256)).toMatchObject(sample);
  // From the documentation of a widely used Ethereum library.
  const digest = '0x1da44b586eb0729ff70a73c326926f6ed5a25f5b056e7f47fbc6e58d86871655';
  const key = '0x4c0883a69102937d6231471b5dbb6204fe5129617082792ae468d01a3f362318';
  expect(paddedSignature(digest, key)).toEqual({
    r: 'b91467e570a6466aa9e9876cbcd013baba02900b8979d43fe208a4a4f339f5fd',
    s: '6007e74cd82e037b800186422fc2da167c747ef045e5d18a5f5d4300f8e1a029',
    v: 1,
  });
});

test('a fixed length gives a valid signature with low r and no leading zero bytes', () => {
  for (let number = 0; number < 12; number++) {
    const message = Buffer.from(`message ${number}`);
    const { r, s } = ecdsa(message, secret, p256, sha256, true);
    expect([r.length, s.length, BigInt(`0x${r}`) <= order / 2n]).toEqual([
      expect.toSatisfy((n) => n > 62),
      expect.toSatisfy((n) => n > 62),
      true,
    ]);
    const signature = Buffer.from(r.padStart(64, '0') + s.padStart(64, '0'), 'hex');
    const key = createPublicKey(privateKey);
    expect(verify('sha256', message, { key, dsaEncoding: 'ieee-p1363' }, signature)).toBe(true);
  }
});

describe('PEM keys', () => {
  const parameters = '-----BEGIN EC PARAMETERS-----\nBggqhkjOPQMBBw==\n-----END EC PARAMETERS-----\n';
  test.each([
    ['as openssl writes them', pem],
    ['behind the curve parameters', parameters + pem],
    ['without line breaks', pem.replaceAll('\n', '')],
    ['with line breaks written as "\\n"', pem.replaceAll('\n', '\\n')],
  ])('are read %s and bring their curve', (_form, key) => {
    expect(ecdsa('sample', key, secp256k1, sha256)).toMatchObject(sample);
  });

  const p384 = generateKeyPairSync('ec', { namedCurve: 'secp384r1' }).privateKey;
  const withoutPublicKey = `-----BEGIN EC PRIVATE KEY-----
MDECAQEEIP0peHeGjAI+/eJzDHclWv9ObOZOIcTiGrRyz6RwQ7CYoAoGCCqGSM49AwEH
-----END EC PRIVATE KEY-----`;
  test.each([
    ['another curve', p384.export({ type: 'sec1', format: 'pem' }).toString(), 'Unsupported curve'],
    [
      'another container',
      privateKey.export({ type: 'pkcs8', format: 'pem' }).toString(),
      'Unsupported key format',
    ],
    ['no public key', withoutPublicKey, 'Unsupported key format'],
    ['a cut body', pem.replace(/.{24}\n---/, '\n---'), 'Unsupported key format'],
    ['no PEM text', 'a'.repeat(66), 'Unsupported key format'],
  ])('are refused with %s', (_fault, key, message) => {
    expect(() => ecdsa('00', key, p256)).toThrow(message);
  });
});
