/*
 * Gives a probe one open position, and cancelAllOrders no symbol to refuse.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  answers: { 'GET v1/trade/positions': { data: [{ id: '1', symbol: 'BTC-USDT-PERP', status: 'OPEN' }] } },
  arguments: { cancelAllOrders: { symbol: undefined } },
};
