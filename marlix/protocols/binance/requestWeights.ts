// What a request costs where it weighs more the more it asks for: binance, bitrue, kucoin and tokocrypto.
import type { Dict } from '../../base/records.ts';
import { safeList, safeNumber, safeValue } from '../../base/support/index.ts';

/** The keys of an endpoint's entry that name its cost while a parameter is missing. */
const costsWithout = Object.entries({ noCoin: 'coin', noSymbol: 'symbol', noPoolId: 'poolId' });

/**
 * The cost of a request that weighs more the more it asks for. `byLimit` lists pairs of highest limit and cost, in
 * rising order; beyond them, and in every other case, `cost` holds.
 */
export function weightOf(config: Dict, params: unknown): number {
  for (const [key, parameter] of costsWithout) {
    if (config[key] !== undefined && safeValue(params, parameter) === undefined) return config[key];
  }
  const limit = safeNumber(params, 'limit', Infinity);
  const step = safeList(config, 'byLimit')?.find(([highestLimit]) => limit <= highestLimit);
  return step?.[1] ?? config.cost ?? 1;
}
