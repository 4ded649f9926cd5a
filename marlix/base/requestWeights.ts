import type { Dict } from './records.ts';
import { safeNumber, safeValue } from './support/index.ts';

/** The keys of an endpoint's entry that name its cost while a parameter is missing. */
const costsWithout = Object.entries({ noCoin: 'coin', noSymbol: 'symbol', noPoolId: 'poolId' });

/** The cost for so many records: of pairs of a highest number and a cost, in rising order, the first that holds it. */
const stepFor = (steps: [most: number, cost: number][] | undefined, count: number): number | undefined =>
  steps?.find(([most]) => count <= most)?.[1];

/**
 * The cost of a request that may weigh more the more it asks for. `byLimit` lists it for rising limits, `bySymbols` for
 * the number of markets that a JSON list names; beyond them, and in every other case, `cost` holds.
 */
export function weightOf(config: Dict, params: unknown): number {
  const symbols = config.bySymbols && safeValue(params, 'symbols');
  if (symbols) return stepFor(config.bySymbols, String(symbols).split(',').length) ?? config.noSymbol;
  for (const [key, parameter] of costsWithout) {
    if (config[key] !== undefined && safeValue(params, parameter) === undefined) return config[key];
  }
  return stepFor(config.byLimit, safeNumber(params, 'limit', Infinity)) ?? safeNumber(config, 'cost', 1);
}
