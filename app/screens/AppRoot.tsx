import { type ComponentType, lazy, Suspense, useEffect, useSyncExternalStore } from 'react';
import { createPortfolio } from '../engine/portfolio.ts';
import type { BalanceSnapshot, ConnectionRecord } from '../engine/records.ts';
import { cardTab } from '../engine/settings.ts';
import { listenToOtherWindows, whileOpen } from '../engine/whileOpen.ts';
import { ConnectionsScreen } from './connections/ConnectionsScreen.tsx';
import { Dashboard } from './dashboard/Dashboard.tsx';
import { Header } from './Header.tsx';
import { useTab } from './useTab.ts';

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
  const [tab, selectTab] = useTab();

  useEffect(() => {
    // Then the card's tab opens also when the server has stopped, or has another version by now.
    const prepareCard = () => CardScreen && loadCard?.().catch(() => {});
    void portfolio.start().then(prepareCard);
    return listenToOtherWindows(() => void reloadConnections());
  }, []);

  useEffect(() => {
    if (connections?.length) return whileOpen(refreshEveryMs, () => void refreshBalances());
  }, [connections]);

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
