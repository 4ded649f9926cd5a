import { createPublicKey, type KeyObject, verify } from 'node:crypto';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import { ArgumentsRequired, AuthenticationError } from '../../../../marlix/base/errors.ts';
import { coinbase } from '../../../../marlix/exchanges/coinbase/index.ts';
import { now } from '../../harness.ts';

const apiKey = 'organizations/o1/apiKeys/k1';
// Both were made with openssl for these tests.
const keyFile = `-----BEGIN EC PRIVATE KEY-----
MHcCAQEEIPF4BYDy0QZLakXtZxIjMSXDXPOiE4NDxmhVq1HnTVevoAoGCCqGSM49
AwEHoUQDQgAEv66GPIerQ4WQxn0QfaOT8WM0B1oU0Xollf+0aiYKaxDnYkNqfScM
Rd2XMnYVFGnBSqDpfWNL6oeO5HcqaCOnMg==
-----END EC PRIVATE KEY-----
`;
const eddsaSecret =
  '7u/DjGPvfe3L2pb6m2T+cvJ7LcUzjY4mXWpA+x0bjGNMjQNh1onKru0NCOyrf42k4NLpehfZZX7Btfbz0zo0Ow==';

const keyFilePublic = createPublicKey(keyFile);
const eddsaPublic = createPublicKey({
  key: {
    kty: 'OKP',
    crv: 'Ed25519',
    x: Buffer.from(eddsaSecret, 'base64').subarray(32).toString('base64url'),
  },
  format: 'jwk',
});

beforeAll(() => void vi.useFakeTimers({ toFake: ['Date'], now }));
afterAll(() => void vi.useRealTimers());

const read = (part: string) => JSON.parse(Buffer.from(part, 'base64url').toString());

function readToken(authorization: string) {
  const [scheme, token = ''] = authorization.split(' ');
  const [header = '', claims = '', signature = ''] = token.split('.');
  const isSignedWith = (key: KeyObject) =>
    verify(
      key.asymmetricKeyType === 'ec' ? 'sha256' : null,
      Buffer.from(`${header}.${claims}`),
      { key, dsaEncoding: 'ieee-p1363' },
      Buffer.from(signature, 'base64url'),
    );
  return { scheme, header: read(header), claims: read(claims), isSignedWith };
}

const seconds = 1735787045;
const lifetime = { nbf: seconds, exp: seconds + 120, sub: apiKey, iat: seconds };
const line = 'GET api.coinbase.com/v2/accounts';

describe('a token that an independent check accepts', () => {
  test.each([
    ['of a key file', keyFile, 'https://api.coinbase.com'],
    ['of a key file with its line breaks written out', keyFile.replaceAll('\n', '\\n'), '/proxy/coinbase'],
    ['of a key file in one line', keyFile.replaceAll('\n', ''), 'https://relay.example/proxy/coinbase'],
  ])('%s names the request as the exchange receives it', (_name, secret, rest) => {
    const exchange = new coinbase({ apiKey, secret, urls: { api: { rest } } });
    const request = exchange.sign('accounts', ['v2', 'private'], 'GET', { limit: 250 });
    expect(request.url).toBe(`${rest}/v2/accounts?limit=250`);
    const { scheme, header, claims, isSignedWith } = readToken(request.headers!.Authorization);
    expect([scheme, isSignedWith(keyFilePublic)]).toEqual(['Bearer', true]);
    expect(header).toEqual({
      alg: 'ES256',
      typ: 'JWT',
      kid: apiKey,
      nonce: expect.stringMatching(/^[\da-f]{32}$/),
    });
    expect(claims).toEqual({
      aud: ['retail_rest_api_proxy'],
      iss: 'coinbase-cloud',
      ...lifetime,
      uri: line,
    });
  });

  test('of an Ed25519 key, also for a subscription', () => {
    const exchange = new coinbase({ apiKey, secret: eddsaSecret });
    const request = exchange.sign('accounts', ['v2', 'private'], 'GET', {});
    const { header, claims, isSignedWith } = readToken(request.headers!.Authorization);
    expect([header.alg, isSignedWith(eddsaPublic)]).toEqual(['EdDSA', true]);
    expect(claims).toEqual({ aud: ['cdp_service'], iss: 'cdp', ...lifetime, uris: [line] });

    const subscription = readToken(`Bearer ${exchange.createAuthToken(seconds)}`);
    expect(subscription.isSignedWith(eddsaPublic)).toBe(true);
    expect(subscription.claims).toEqual({ aud: ['cdp_service'], iss: 'cdp', ...lifetime });
  });
});

// The expected signatures come from openssl.
test.each([
  [
    'accounts',
    'v2',
    'GET',
    { limit: 250 },
    undefined,
    '5f87cc04e5da456517dc5d22ce8646f6996eed7ef1d309113b65b13d33e40ee1',
  ],
  [
    'brokerage/accounts',
    'v3',
    'GET',
    { limit: 250 },
    undefined,
    '9460b9c996f9420e083b1f715f1dccb16d9f8868945745d7ea027a1cc533202b',
  ],
  [
    'brokerage/orders/batch_cancel',
    'v3',
    'POST',
    { order_ids: ['o1', 'o2'] },
    '{"order_ids":["o1","o2"]}',
    '9c552a93b9b21e0b9c28ece881602f09a6177ab9c100bf0a23a28ad441df9b70',
  ],
])('an old key signs %s of %s by HMAC', (path, version, method, params, body, signature) => {
  const exchange = new coinbase({ apiKey: 'key', secret: 'secret' });
  const request = exchange.sign(path, [version, 'private'], method, params);
  expect(request.body).toBe(body);
  expect(request.headers).toEqual({
    'CB-ACCESS-KEY': 'key',
    'CB-ACCESS-SIGN': signature,
    'CB-ACCESS-TIMESTAMP': String(seconds),
    'Content-Type': 'application/json',
  });
});

test.each([
  ['an unreadable key file', { apiKey, secret: '-----BEGIN EC PRIVATE KEY-----' }, AuthenticationError],
  ['a secret cut short', { apiKey, secret: 'c2hvcnQ=' }, AuthenticationError],
  ['no secret', { apiKey }, AuthenticationError],
  ['a public key in place of the name', { apiKey: '-----BEGIN', secret: keyFile }, ArgumentsRequired],
])('%s is refused before anything is sent', (_name, credentials, ErrorClass) => {
  const exchange = new coinbase(credentials);
  expect(() => exchange.sign('accounts', ['v2', 'private'])).toThrow(ErrorClass);
});
