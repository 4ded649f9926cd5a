/*
 * Holds one portfolio for the whole window and draws the selected tab from its state. On mount it
 * starts the portfolio and listens to other windows, whose news reloads the connections; while
 * there are connections, it also has the balances refreshed. The screens get the lists as props
 * and report back through refreshBalances and reloadConnections, so the state flows down from one
 * place. Until connections is set, the header stands alone.
 */
import { lazy, Suspense, useEffect, useState, useSyncExternalStore } from 'react';
import { createPortfolio } from '../engine/portfolio.ts';
import { cardTab } from '../engine/settings.ts';
import { listenToOtherWindows, whileOpen } from '../engine/whileOpen.ts';
import { ConnectionsScreen } from './connections/ConnectionsScreen.tsx';
import { Dashboard } from './dashboard/Dashboard.tsx';
import { Header, type Tab } from './Header.tsx';

const loadCard = () => import('../card/index.tsx');
/**
 * lazy wants a module with a default export, so the named CardScreen is wrapped as one.
 */
const CardScreen = lazy(async () => ({ default: (await loadCard()).CardScreen }));

const refreshEveryMs = 5 * 60 * 1000;
/**
 * Created outside the component, so that subscribe and getState stay the same functions on each
 * render and React need not subscribe again.
 */
const portfolio = createPortfolio();
const { refreshBalances, reloadConnections } = portfolio;

/** The whole app: the tabs, and the lists that all screens work from. */
export function AppRoot() {
  const state = useSyncExternalStore(portfolio.subscribe, portfolio.getState);
  const { connections, balances, isRefreshing, isSyncOn } = state;
  const [tab, setTab] = useState<Tab>('dashboard');

  useEffect(() => {
    // Then the card's tab opens also when the server has stopped, or has another version by now.
    void portfolio.start().then(() => {
      if (cardTab) loadCard().catch(() => {});
    });
    return listenToOtherWindows(() => void reloadConnections());
  }, []);

  useEffect(() => {
    // No list yet, or an empty one, starts nothing. A new connections array first runs the cleanup
    // that whileOpen returned, so two refresh cycles never overlap.
    if (connections?.length) return whileOpen(refreshEveryMs, () => void refreshBalances());
  }, [connections]);

  function selectTab(selected: Tab) {
    setTab(selected);
    window.scrollTo(0, 0);
  }

  return (
    <>
      <Header tab={tab} hasCard={cardTab} onSelect={selectTab} />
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
        {connections && tab === 'card' && (
          <Suspense>
            <CardScreen balances={balances} connections={connections} isRefreshing={isRefreshing} />
          </Suspense>
        )}
        {connections && tab === 'settings' && (
          <ConnectionsScreen
            connections={connections}
            balances={balances}
            isSyncOn={isSyncOn}
            onChange={reloadConnections}
          />
        )}
      </main>
    </>
  );
}
