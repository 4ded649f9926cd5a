/*
 * Supplies the probe's fixture: an own name, parameters for two methods and a canned listen key.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  ownNames: ['timeInForce'],
  params: {
    withdraw: { network: 'ERC20' },
    fetchTradingFees: { type: 'swap', symbol: 'BTC/USDT:USDT' },
  },
  streaming: { answers: { 'POST api/v1/userDataStream': { listenKey: 'listen-key' } } },
};
