import { useEffect, useState } from 'react';
import type { Tab } from './Header.tsx';

const firstTab: Tab = 'dashboard';

/** The tab that is shown. The browser's back button leads to the one before, not out of the app. */
export function useTab(): [Tab, (selected: Tab) => void] {
  const [tab, setTab] = useState(firstTab);

  useEffect(() => {
    // A reload starts anew.
    history.replaceState(null, '');
    const follow = ({ state }: PopStateEvent) => setTab(state?.tab ?? firstTab);
    window.addEventListener('popstate', follow);
    return () => window.removeEventListener('popstate', follow);
  }, []);

  function selectTab(selected: Tab): void {
    if (selected !== tab) history.pushState({ tab: selected }, '');
    setTab(selected);
    window.scrollTo(0, 0);
  }

  return [tab, selectTab];
}
