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
