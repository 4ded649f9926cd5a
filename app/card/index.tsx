/*
 * Draws the card's page from two sources: a tab object that lives while the screen is mounted, and
 * the shared card store that outlives it. Effects hand the tab the newest portfolio, open it and
 * run its timers. A change in either source renders again and works out the plan anew.
 */
import { useEffect, useState, useSyncExternalStore } from 'react';
import { whileOpen } from '../engine/whileOpen.ts';
import { AddressCard } from './AddressCard.tsx';
import { BalanceCard } from './BalanceCard.tsx';
import { cardStore, withoutEntry } from './cardStore.ts';
import { createCardTab } from './cardTab.ts';
import { GetCardGuide } from './GetCardGuide.tsx';
import { LogCard } from './LogCard.tsx';
import type { Portfolio } from './plan.ts';
import { ExchangeSetupGuide } from './SetupGuide.tsx';
import { TopUpCard } from './TopUpCard.tsx';
import { useMinutesPassed } from './useMinutesPassed.ts';

/**
 * Stays below the 15 minutes after which the tab's automatic check fetches the rate itself.
 */
const checkEveryMs = 10 * 60_000;

/** The payment card: its balance, and how it is kept filled. */
export function CardScreen(portfolio: Portfolio) {
  const [tab] = useState(() => createCardTab());
  const state = useSyncExternalStore(tab.subscribe, tab.getState);
  const records = useSyncExternalStore(cardStore.subscribe, cardStore.getState);
  const { isAutomatic } = records;
  // The texts name ages and waiting times.
  useMinutesPassed();

  // Runs after every render and, on mounting, before the tab opens. It notifies no listeners, so
  // it causes no render loop.
  useEffect(() => tab.setPortfolio(portfolio));
  useEffect(() => tab.open(), [tab]);
  useEffect(
    () => whileOpen(isAutomatic ? checkEveryMs : undefined, () => void tab.runAutoCheck()),
    [tab, isAutomatic],
  );
  useEffect(() => {
    const timer = setInterval(tab.refreshRate, checkEveryMs);
    // Browsers send this event only for writes by other windows.
    window.addEventListener('storage', cardStore.refresh);
    return () => {
      clearInterval(timer);
      window.removeEventListener('storage', cardStore.refresh);
    };
  }, [tab]);

  // Passes the portfolio itself, as the tab receives it only after this render.
  const plan = tab.plan(portfolio);
  const { source } = plan;
  return (
    <div className="card-screen">
      <BalanceCard state={state} />
      <GetCardGuide isHidden={records.isGuideHidden} isOpen={records.isGuideOpen} />
      <TopUpCard
        tab={tab}
        state={state}
        records={records}
        plan={plan}
        hasConnections={portfolio.connections.length > 0}
      />
      {source && <ExchangeSetupGuide exchange={source.conn.exchange} evm={state.address.trim()} />}
      <AddressCard tab={tab} state={state} />
      <LogCard log={withoutEntry(records.log, records.provisional)} />
    </div>
  );
}
