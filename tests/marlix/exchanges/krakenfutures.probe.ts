/*
 * Gives the probe a linear and an inverse market, plus the accounts of a transfer.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  markets: [
    { symbol: 'BTC/USD:USD', id: 'PF_XBTUSD' },
    { symbol: 'BTC/USD:BTC', id: 'PI_XBTUSD' },
  ],
  ownNames: ['reduceOnly'],
  arguments: { transfer: { fromAccount: 'cash', toAccount: 'flex' } },
};
