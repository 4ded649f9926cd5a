import { exchangeCatalogue } from './exchangeCatalogue.ts';
import type { BalanceSnapshot, ConnectionRecord } from './records.ts';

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

/** The snapshot of the account that a connection opens. It may bear the name of another one with the same access. */
export function snapshotOf(
  connection: ConnectionRecord,
  snapshots: BalanceSnapshot[],
  connections: ConnectionRecord[],
): BalanceSnapshot | undefined {
  const doubles = connections.filter((other) => haveSameAccess(connection, other));
  return [connection, ...doubles]
    .map(({ id }) => snapshots.find(({ connectionId }) => connectionId === id))
    .find((snapshot) => snapshot !== undefined);
}
