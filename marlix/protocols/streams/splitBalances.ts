// Streamed balances of which a currency has several, such as one in each isolated pair: bitfinex and bitget.
import type { Exchange } from '../../base/exchange.ts';
import type { Dict } from '../../base/records.ts';
import type { StreamClient } from '../../base/ws/streamClient.ts';

/** What one of the places holds in which an account keeps a currency, such as one pair of isolated margin. */
interface BalancePart {
  account: string;
  code: string;
  place: string | undefined;
  entry: Dict;
}

/** By account and currency, and there by place. */
const partsByClient = new WeakMap<StreamClient, Map<string, Map<unknown, Dict>>>();

/** A frame tells of one place only. This gives the currency's entry over all of which the connection has told. */
export function sumWithOtherPlaces(
  exchange: Exchange,
  client: StreamClient,
  { account, code, place, entry }: BalancePart,
): Dict {
  const parts = partsByClient.get(client) ?? new Map<string, Map<unknown, Dict>>();
  const key = `${account} ${code}`;
  const places = (parts.get(key) ?? new Map<unknown, Dict>()).set(place, entry);
  partsByClient.set(client, parts.set(key, places));
  const sums: Dict = {};
  for (const held of places.values()) exchange.addBalanceEntry(sums, code, held);
  return sums[code];
}
