import { connectionStore } from './connectionStore.ts';
import { deviceSync, isSyncEnabled } from './deviceSync.ts';
import { snapshotOf, withoutDoubles } from './doubleConnections.ts';
import { keepLast } from './keptBalances.ts';
import type { BalanceSnapshot, ConnectionRecord } from './records.ts';
import { createRunOrder } from './runOrder.ts';
import { fetchConnectionSnapshot } from './snapshots.ts';
import { recallBalances, rememberBalances } from './viewMemory.ts';

/** What all screens show. */
export interface PortfolioState {
  /** Absent until the stored list has been read. */
  connections?: ConnectionRecord[];
  /** One per connection, in their order; where a key was entered twice, one for both. */
  balances: BalanceSnapshot[];
  isRefreshing: boolean;
  isSyncOn: boolean;
}

/** Holds the connections and their balances. Every load of the list fetches the balances anew. */
export function createPortfolio() {
  let state: PortfolioState = { balances: recallBalances(), isRefreshing: false, isSyncOn: false };
  const listeners = new Set<() => void>();
  const loads = createRunOrder();
  const refreshes = createRunOrder();

  function change(changes: Partial<PortfolioState>): void {
    state = { ...state, ...changes };
    for (const listener of listeners) listener();
  }

  /**
   * The snapshots of connections that still exist and count. Where a key was entered twice and one of the two is gone,
   * the other one takes its snapshot over: `former` is the list for which the balances were read.
   */
  function existing(
    balances: BalanceSnapshot[],
    former: ConnectionRecord[] = [],
    connections = state.connections ?? [],
  ): BalanceSnapshot[] {
    const counted = withoutDoubles(connections);
    const ids = new Set(counted.map(({ id }) => id));
    if (balances.every(({ connectionId }) => ids.has(connectionId))) return balances;
    return counted.flatMap((connection) => {
      const { id: connectionId } = connection;
      const snapshot = snapshotOf(connection, balances, former);
      if (!snapshot) return [];
      return snapshot.connectionId === connectionId ? snapshot : { ...snapshot, connectionId };
    });
  }

  async function refreshBalances(): Promise<void> {
    const { connections = [] } = state;
    const run = refreshes.start();
    change({ isRefreshing: connections.length > 0 });
    try {
      const balances = await Promise.all(withoutDoubles(connections).map(fetchConnectionSnapshot));
      if (!refreshes.deliver(run)) return;
      change({ balances: keepLast(existing(balances, connections), state.balances) });
      rememberBalances(state.balances);
    } finally {
      if (refreshes.isLatest(run)) change({ isRefreshing: false });
    }
  }

  async function reloadConnections(): Promise<void> {
    const run = loads.start();
    const [connections, isSyncOn] = await Promise.all([connectionStore.load(), isSyncEnabled()]);
    if (!loads.deliver(run)) return;
    const balances = existing(state.balances, state.connections, connections);
    // The page may close before the next answer comes.
    if (balances !== state.balances) rememberBalances(balances);
    change({ connections, isSyncOn, balances });
    void refreshBalances();
  }

  return {
    getState: () => state,
    subscribe: (listener: () => void) => {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    refreshBalances,
    reloadConnections,
    /** Shows what is stored here, then what other devices have changed. */
    async start(): Promise<void> {
      await reloadConnections();
      await deviceSync.syncNow();
      await reloadConnections();
    },
  };
}
