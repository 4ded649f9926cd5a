/*
 * Supplies the poloniex probe with ERC20 networks, withdrawal parameters and the field names
 * listed as its own.
 */
import type { ProbeFixture } from '../probeFixture.ts';

const networks = { ERC20: { id: 'ETH', limits: {}, info: {} } };

export const probeFixture: ProbeFixture = {
  currencies: { BTC: { networks }, USDT: { networks } },
  params: { withdraw: { network: 'ERC20' } },
  ownNames: ['timeInForce', 'reduceOnly', 'stopPrice'],
};
