import { type ComponentType, lazy, Suspense, useEffect, useState, useSyncExternalStore } from 'react';
import { createPortfolio } from '../engine/portfolio.ts';
import type { BalanceSnapshot, ConnectionRecord } from '../engine/records.ts';
import { cardTab } from '../engine/settings.ts';
import { whileOpen } from '../engine/whileOpen.ts';
import { ConnectionsScreen } from './connections/ConnectionsScreen.tsx';
import { Dashboard } from './dashboard/Dashboard.tsx';
import { Header, type Tab } from './Header.tsx';

interface CardModule {
  CardScreen: ComponentType<{ balances: BalanceSnapshot[]; connections: ConnectionRecord[] }>;
}

// Empty as long as the card's module does not exist; then there is no tab for it.
const [loadCard] = Object.values(import.meta.glob<CardModule>('../card/index.tsx'));
const CardScreen =
  cardTab && loadCard ? lazy(async () => ({ default: (await loadCard()).CardScreen })) : undefined;

const refreshEveryMs = 5 * 60 * 1000;
const portfolio = createPortfolio();
const { refreshBalances, reloadConnections } = portfolio;

/** The whole app: the tabs, and the lists that all screens work from. */
export function AppRoot() {
  const state = useSyncExternalStore(portfolio.subscribe, portfolio.getState);
  const { connections, balances, isRefreshing, isSyncOn } = state;
  const [tab, setTab] = useState<Tab>('dashboard');

  useEffect(() => void portfolio.start(), []);

  useEffect(() => {
    if (connections?.length) return whileOpen(refreshEveryMs, () => void refreshBalances());
  }, [connections]);

  function selectTab(selected: Tab) {
    setTab(selected);
    window.scrollTo(0, 0);
  }

  return (
    <>
      <Header tab={tab} hasCard={Boolean(CardScreen)} onSelect={selectTab} />
      <main className="screen">
        {connections && tab === 'dashboard' && (
          <Dashboard
            connections={connections}
            balances={balances}
            loading={isRefreshing}
            isSyncOn={isSyncOn}
            onRefresh={refreshBalances}
            onRestored={reloadConnections}
          />
        )}
        {connections && tab === 'card' && CardScreen && (
          <Suspense>
            <CardScreen balances={balances} connections={connections} />
          </Suspense>
        )}
        {connections && tab === 'settings' && (
          <ConnectionsScreen connections={connections} isSyncOn={isSyncOn} onChange={reloadConnections} />
        )}
      </main>
    </>
  );
}
