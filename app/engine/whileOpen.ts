import { Capacitor } from '@capacitor/core';
import { connectionsKey } from './connectionStore.ts';
import { passphraseKey } from './syncSettings.ts';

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

/** Calls back when another window has changed the connections or switched sync, until the returned function is called. */
export function listenToOtherWindows(callBack: () => void): () => void {
  const listener = ({ key }: StorageEvent) => {
    if (key === connectionsKey || key === passphraseKey) callBack();
  };
  window.addEventListener('storage', listener);
  return () => window.removeEventListener('storage', listener);
}

async function listenToPhone(signal: AbortSignal, callBack: () => void): Promise<void> {
  const { App } = await import('@capacitor/app');
  const listener = await App.addListener('appStateChange', ({ isActive }) => {
    if (isActive && !signal.aborted) callBack();
  });
  if (signal.aborted) await listener.remove();
  else signal.addEventListener('abort', () => void listener.remove());
}
