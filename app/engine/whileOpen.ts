import { Capacitor } from '@capacitor/core';

/** Calls back at every interval, if any, and whenever the user returns to the app, until the returned function is called. */
export function whileOpen(intervalMs: number | undefined, callBack: () => void): () => void {
  const end = new AbortController();
  const { signal } = end;
  const timer = intervalMs && setInterval(callBack, intervalMs);
  signal.addEventListener('abort', () => clearInterval(timer));
  window.addEventListener('focus', callBack, { signal });
  const onVisibility = () => document.visibilityState === 'visible' && callBack();
  document.addEventListener('visibilitychange', onVisibility, { signal });
  if (Capacitor.isNativePlatform()) void listenToPhone(signal, callBack);
  return () => end.abort();
}

async function listenToPhone(signal: AbortSignal, callBack: () => void): Promise<void> {
  const { App } = await import('@capacitor/app');
  const listener = await App.addListener('appStateChange', ({ isActive }) => {
    if (isActive && !signal.aborted) callBack();
  });
  if (signal.aborted) await listener.remove();
  else signal.addEventListener('abort', () => void listener.remove());
}
