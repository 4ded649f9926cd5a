/*
 * Names the header that carries the secret, and has all orders cancelled without a symbol.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  secretHeader: 'APCA-API-SECRET-KEY',
  loginCarriesSecret: true,
  arguments: { cancelAllOrders: { symbol: undefined } },
};
