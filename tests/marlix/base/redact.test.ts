/*
 * Checks that credentials turn into *** wherever they could be shown: in texts and objects given
 * to `redact`, in an instance's `inspect` and JSON output, and in its log lines. The table passes
 * an empty list of secrets, so there the names of keys and the address decide. The later tests
 * give an instance its own keys and search the output for them.
 */
import { inspect } from 'node:util';
import { expect, test } from 'vitest';
import { Exchange } from '../../../marlix/base/exchange.ts';
import { redact } from '../../../marlix/base/redact.ts';

// `code` is the delicate name: `Code=123456` behind Authenticate2FA is masked, while `code=BTC` in
// the same query and the error codes in JSON stay. An object or a list under a secret name goes as
// a whole, and null stays null.
test.each([
  ['{"listenKey":"a\\"b","SessionToken": "c","n":1}', '{"listenKey":"***","SessionToken": "***","n":1}'],
  ['{"otp":123456,"TFaCode":"123456"}', '{"otp":"***","TFaCode":"***"}'],
  ['{"signature":{"r":"0x1","s":"0x2"},"sig":["1","2"]}', '{"signature":"***","sig":"***"}'],
  [String.raw`{"msg":"{\"token\":\"a\",\"code\":5}"}`, String.raw`{"msg":"{\"token\":\"***\",\"code\":5}"}`],
  ['cut off: {"access_token":"abc', 'cut off: {"access_token":"***"'],
  ['/Authenticate2FA?Code=123456&tfa=654321&code=BTC', '/Authenticate2FA?Code=***&tfa=***&code=BTC'],
  ['{"code":"131003","retCode":131001,"token":null}', '{"code":"131003","retCode":131001,"token":null}'],
  [
    { signature: { r: '1' }, otp: 123456, code: 5 },
    { signature: '***', otp: '***', code: 5 },
  ],
])('%j is shown as %j', (value, shown) => {
  expect(redact(value, [])).toEqual(shown);
});

test('an instance masks its keys without their prefix, its secret options and what a login has brought', async () => {
  const exchange = new Exchange({
    privateKey: '0xabcdef0123',
    secret: 'ed25519:5Hue9CGU8',
    secretOptions: ['accounts'],
  });
  // The name `derived` says nothing, so the string counts as a secret because `secretOptions`
  // lists `accounts`, two levels above it.
  exchange.options.accounts = { 7: { derived: 'made-of-the-key' } };
  await exchange.setUpOnce('login', async () => exchange.keepSecret('from-the-login'));
  const text = 'abcdef0123 5Hue9CGU8 made-of-the-key /ws/from-the-login';
  expect(exchange.redact(text)).toBe('*** *** *** /ws/***');
  expect(inspect(exchange, { depth: null })).not.toMatch(/made-of-the-key|from-the-login/);
});

test('JSON shows an instance without its keys, also while it streams', () => {
  // JSON.stringify throws on a bigint, so 7n also checks that the instance turns it into text
  // first.
  const exchange = new Exchange({ apiKey: 'long-api-key', secret: 'long-secret', options: { note: 7n } });
  exchange.client('wss://venue.test/ws?listenKey=pushed-key-1');
  const text = JSON.stringify({ exchange });
  expect(text).not.toMatch(/long-api-key|long-secret|pushed-key-1/);
  expect(JSON.parse(text).exchange).toMatchObject({ apiKey: '***', timeout: 10000, options: { note: '7' } });
});

test('the log hides a key that is the whole result of its request', async () => {
  const lines: unknown[] = [];
  const exchange = new Exchange({
    verbose: true,
    log: (...values: unknown[]) => lines.push(...values),
    fetchImplementation: async () => ({ status: 200, headers: {}, text: async () => '{"data":"abc"}' }),
  });
  await exchange.fetch('https://venue.test/subscribe/get_key');
  await exchange.fetch('https://venue.test/time?key=1');
  // Both requests get the same body, so the address makes the difference: the path that ends in
  // get_key has its data masked, the query `key=1` does not.
  expect(lines.filter((line) => String(line).includes('data'))).toEqual(['{"data":"***"}', '{"data":"abc"}']);
});
