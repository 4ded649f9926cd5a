import { generateKeyPairSync, verify } from 'node:crypto';
import { expect, test } from 'vitest';
import { jwt, sha256, sha512 } from '../../../../marlix/base/crypto/index.ts';

const read = (part: string) => JSON.parse(Buffer.from(part, 'base64url').toString());

const partsOf = (token: string) => {
  const [header = '', claims = '', signature = ''] = token.split('.');
  return {
    header: read(header),
    claims: read(claims),
    signed: Buffer.from(`${header}.${claims}`),
    signature: Buffer.from(signature, 'base64url'),
  };
};

test('an HMAC token matches the well-known example, its "iat" moved from the header to the claims', () => {
  const claims = { sub: '1234567890', name: 'John Doe' };
  expect(jwt(claims, 'your-256-bit-secret', sha256, false, { iat: 1516239022 })).toBe(
    'eyJhbGciOiJIUzI1NiIsInR5cCI6IkpXVCJ9.eyJzdWIiOiIxMjM0NTY3ODkwIiwibmFtZSI6IkpvaG4gRG9lIiwiaWF0IjoxNTE2MjM5MDIyfQ' +
      '.SflKxwRJSMeKKF2QT4fwpMeJf36POk6yJV_adQssw5c',
  );
});

test('RSA and Ed25519 tokens can be verified', () => {
  const rsaKeys = generateKeyPairSync('rsa', { modulusLength: 2048 });
  const rsaPem = rsaKeys.privateKey.export({ type: 'pkcs1', format: 'pem' }).toString();
  const rsaToken = partsOf(jwt({ sub: 'a' }, Buffer.from(rsaPem), sha512, true));
  expect(rsaToken.header).toEqual({ alg: 'RS512', typ: 'JWT' });
  expect(verify('sha512', rsaToken.signed, rsaKeys.publicKey, rsaToken.signature)).toBe(true);

  const edKeys = generateKeyPairSync('ed25519');
  const edPem = edKeys.privateKey.export({ type: 'pkcs8', format: 'pem' }).toString();
  const edToken = partsOf(jwt({ sub: 'a' }, edPem, sha256, false, { alg: 'EdDSA', kid: 'k' }));
  expect(edToken.header).toEqual({ alg: 'EdDSA', typ: 'JWT', kid: 'k' });
  expect(verify(null, edToken.signed, edKeys.publicKey, edToken.signature)).toBe(true);
});

test('an ES256 token carries 64 signature bytes even where r or s is short', () => {
  const { privateKey, publicKey: key } = generateKeyPairSync('ec', { namedCurve: 'prime256v1' });
  const pem = Buffer.from(privateKey.export({ type: 'sec1', format: 'pem' }));
  let token;
  for (let nonce = 0; !token || (token.signature[0] !== 0 && token.signature[32] !== 0); nonce++) {
    token = partsOf(jwt({ nonce }, pem, sha256, false, { alg: 'ES256' }));
    expect(token.signature).toHaveLength(64);
  }
  expect(verify('sha256', token.signed, { key, dsaEncoding: 'ieee-p1363' }, token.signature)).toBe(true);
});
