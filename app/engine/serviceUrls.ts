import { Capacitor } from '@capacitor/core';
import { phone } from './settings.ts';

/** The page's own server relays; the phone app has none and uses the one that it was built for. */
export const relayUrl = (path: string): string =>
  `${Capacitor.isNativePlatform() ? phone.relayOrigin : ''}/proxy/${path}`;

const relayPaths = {
  binance: 'binance',
  binanceFutures: 'binance-fapi',
  bitget: 'bitget',
  baseNode: 'base-rpc/',
  arbitrumNode: 'arbitrum-rpc/rpc',
  solanaNode: 'solana/',
};

/** A service that the phone app calls directly, and the page through its relay. */
export const serviceUrl = (service: keyof typeof relayPaths): string =>
  Capacitor.isNativePlatform() ? phone[service] : relayUrl(relayPaths[service]);
