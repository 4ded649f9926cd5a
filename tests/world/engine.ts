import { Capacitor } from '@capacitor/core';
import { vi } from 'vitest';
import type { ConnectionRecord } from '../../app/engine/records.ts';
import { phone } from '../../app/engine/settings.ts';
import { startApp } from './app.ts';
import type { Account } from './state.ts';
import { startWorld, type World } from './world.ts';

/**
 * A world that the app's engine reaches through the app's server, until it is closed. Without a page the engine runs as
 * on the phone, where addresses have an origin.
 */
export async function startWorldForEngine(): Promise<World> {
  const world = await startWorld();
  const app = await startApp(world, { pagesFolder: 'app' });
  const usual = { ...phone };
  Object.assign(phone, {
    relayOrigin: app.url,
    binance: `${app.url}/proxy/binance`,
    binanceFutures: `${app.url}/proxy/binance-fapi`,
    bitget: `${app.url}/proxy/bitget`,
    baseNode: `${app.url}/proxy/base-rpc/`,
    arbitrumNode: `${app.url}/proxy/arbitrum-rpc/rpc`,
    solanaNode: `${app.url}/proxy/solana/`,
  });
  const platform = vi.spyOn(Capacitor, 'isNativePlatform').mockReturnValue(true);
  return {
    ...world,
    close() {
      platform.mockRestore();
      Object.assign(phone, usual);
      app.close();
      world.close();
    },
  };
}

export const connectionOf = (account: Account): ConnectionRecord => ({
  id: `connection to ${account.exchange}`,
  exchange: account.exchange,
  label: account.exchange,
  apiKey: account.key,
  apiSecret: account.secret,
  passphrase: account.passphrase,
  createdAt: '2025-01-01T00:00:00.000Z',
});
