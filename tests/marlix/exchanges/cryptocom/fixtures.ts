/*
 * Holds the credentials, markets and answer builders that the cryptocom tests share. A checked
 * answer compares the whole signed body with the nonce below, so it fits only the first private
 * request of a test.
 */
import { expect } from 'vitest';
import type { Dict } from '../../../../marlix/base/records.ts';
import { reply } from '../../harness.ts';

export const credentials = { apiKey: 'key', secret: 'secret' };
export const markets = [
  { id: 'BTC_USD', symbol: 'BTC/USD' },
  { id: 'ETH_USDT', symbol: 'ETH/USDT' },
  { id: 'BTCUSD-PERP', symbol: 'BTC/USD:USD', contractSize: 1 },
];

export const nonce = '1735787045678';
/**
 * Leaving out sig accepts any string as the signature.
 */
const envelope = (method: string, params: Dict, sig: unknown = expect.any(String)) => ({
  id: Number(nonce),
  method,
  params,
  api_key: 'key',
  sig,
  nonce,
});
/**
 * Code 0 marks success.
 */
export const success = (result: unknown) => ({ id: 1, method: 'any', code: 0, result });
/** The answer to a request whose parameters are checked. */
export const answer = (method: string, params: Dict, result: unknown, sig?: string) =>
  reply({ expects: { body: envelope(method, params, sig) }, body: success(result) });
