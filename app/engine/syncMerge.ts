import { haveSameAccess } from './doubleConnections.ts';
import type { CardAddresses, ConnectionRecord } from './records.ts';

interface ListMerge {
  local: ConnectionRecord[];
  remote: ConnectionRecord[];
  /** Ids removed on this device, which the server may still hold. */
  removedHere: string[];
  /** Ids that the server held when this device last looked; those it lacks now were removed elsewhere. */
  heldBefore: string[];
  /** On signing in, a connection that the server holds under another id is not kept twice. */
  isSignIn: boolean;
}

/** The server's list without what was removed here, then the local connections that nobody removed elsewhere. */
export function mergeConnections({ local, remote, removedHere, heldBefore, isSignIn }: ListMerge) {
  const localById = new Map(local.map((record) => [record.id, record]));
  const remoteIds = new Set(remote.map(({ id }) => id));
  // A removal that failed halfway left its record in the local list: there it counts.
  const shared = remote
    .filter(({ id }) => localById.has(id) || !removedHere.includes(id))
    .map((record) => laterTested(record, localById.get(record.id)));
  const own = local.filter(
    (record) =>
      !remoteIds.has(record.id) &&
      !heldBefore.includes(record.id) &&
      !(isSignIn && remote.some((other) => haveSameAccess(record, other))),
  );
  return [...shared, ...own];
}

function laterTested(remote: ConnectionRecord, local = remote): ConnectionRecord {
  return (local.lastTestAt ?? '') > (remote.lastTestAt ?? '') ? local : remote;
}

interface AddressMerge {
  /** An emptied address is empty text, one never entered is absent. */
  local: CardAddresses;
  remote: CardAddresses | undefined;
  /** The addresses last taken or uploaded. Without them the later state decides. */
  known: CardAddresses | undefined;
  isRemoteLater: boolean;
}

/** An address changed here stays; otherwise the server's holds. */
export function mergeAddresses({ local, remote = {}, known, isRemoteLater }: AddressMerge) {
  /** What all devices share from now on. */
  const shared: CardAddresses = {};
  /** What this device knows before and after `shared` is uploaded. */
  const taken: CardAddresses = {};
  const uploaded: CardAddresses = {};
  for (const field of ['evm', 'solana'] as const) {
    const here = local[field];
    const isChangedHere = known
      ? here !== undefined && here !== (known[field] ?? '')
      : Boolean(here) && !(isRemoteLater && remote[field]);
    // A device never loses its address because the server lacks one, so it goes on knowing it.
    const kept = isChangedHere ? known?.[field] : remote[field] || known?.[field];
    assign(shared, field, isChangedHere ? here : remote[field]);
    assign(taken, field, kept);
    assign(uploaded, field, isChangedHere ? here : kept);
  }
  return { shared, taken, uploaded };
}

function assign(addresses: CardAddresses, field: keyof CardAddresses, address: string | undefined): void {
  if (address) addresses[field] = address;
}
