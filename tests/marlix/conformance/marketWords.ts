import type { Dict } from '../../../marlix/base/records.ts';
import type { Probe } from '../probe.ts';
import { attemptOf, type Attempt } from './attempts.ts';
import { signatures, type RestOperation } from './operationCalls.ts';
import { argumentsOf } from './operationFaults.ts';

const operations = (Object.keys(signatures) as RestOperation[]).filter((name) =>
  /^(create|edit|close|fetch\w*(Order|OHLCV|Trades))/.test(name),
);

/** Where the kind of market in `params.type`, with which a program asks all exchanges, replaces a request's own type. */
export async function replacedTypes(probe: Probe): Promise<string[]> {
  const faults: string[] = [];
  for (const operation of operations.filter((name) => probe.exchange.offers(name))) {
    for (const market of probe.markets) {
      const values = argumentsOf(probe, operation, market);
      const typesWith = async (params: Dict) => {
        const query = probe.paramsOf(operation, params);
        return typesIn(await attemptOf(probe, (exchange: Dict) => exchange[operation](...values, query)));
      };
      const typed = await typesWith({ type: market.type });
      for (const [place, word] of await typesWith({})) {
        if (typed.get(place) === word) continue;
        faults.push(`${operation} ${market.symbol}: ${String(typed.get(place))} in place of ${String(word)}`);
      }
    }
  }
  return faults;
}

/** What each field for a type says, by its place in the requests. */
function typesIn({ fields }: Attempt): Map<string, unknown> {
  const types = new Map<string, unknown>();
  const read = (place: string, value: any): void => {
    // Some batches travel as text.
    const content = typeof value === 'string' && /^[[{]/.test(value) ? JSON.parse(value) : value;
    if (typeof content === 'object' && content !== null)
      for (const [name, inner] of Object.entries(content)) read(`${place}/${name}`, inner);
    else if (/type$/i.test(place)) types.set(place, value);
  };
  read('', fields);
  return types;
}
