import { exchangeCatalogue } from './exchangeCatalogue.ts';
import type { ConnectionRecord } from './records.ts';

/** Whether both connections open the same account with the same key. */
export function haveSameAccess(one: ConnectionRecord, other: ConnectionRecord): boolean {
  const hasNoSecret = exchangeCatalogue.some((option) => option.id === one.exchange && option.hasNoSecret);
  return (
    one.exchange === other.exchange &&
    one.apiKey === other.apiKey &&
    (hasNoSecret || one.apiSecret === other.apiSecret) &&
    (one.passphrase ?? '') === (other.passphrase ?? '')
  );
}

/**
 * The connections whose balances count: of those with the same access, the first. The others stay in the list, and on
 * the server: if each device took out another one, the key would be lost.
 */
export const withoutDoubles = (connections: ConnectionRecord[]): ConnectionRecord[] =>
  connections.filter(
    (record, index) => connections.findIndex((other) => haveSameAccess(record, other)) === index,
  );
