import { readFileSync } from 'node:fs';
import { parseEnv } from 'node:util';
import { expect, test } from 'vitest';
import { readSettings } from '../../server/settings.ts';

test('the documented settings are the defaults, and a variable may replace an upstream', () => {
  const documented = parseEnv(readFileSync('settings.env.example', 'utf8'));
  expect(readSettings(documented)).toEqual(readSettings({}));
  const { upstreams } = readSettings({ UPSTREAM_BINANCE_FAPI: 'http://a.test', UPSTREAM_OKX: '' });
  expect(upstreams).toEqual({ 'binance-fapi': 'http://a.test' });
});

test.each([
  { PORT: 'abc' },
  { PORT: '65536' },
  { RELAY_TIMEOUT_SECONDS: 'abc' },
  { RELAY_TIMEOUT_SECONDS: '0' },
  { UPSTREAM_OKX: 'eea.okx.com' },
  { UPSTREAM_OKX: 'localhost:8080' },
])('a wrong setting is named: %o', (environment) => {
  expect(() => readSettings(environment)).toThrow(`The setting ${Object.keys(environment)[0]} is wrong.`);
});

test('the relay may wait for any fraction of a second', () => {
  // 1004.9999999999999 ms, which no timer takes.
  expect(readSettings({ RELAY_TIMEOUT_SECONDS: '1.005' }).relayTimeoutMs).toBe(1005);
});
