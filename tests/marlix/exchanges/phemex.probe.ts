/*
 * Supplies the phemex probe with four markets, two currencies and call parameters; the linear swap
 * alone is given without scales.
 */
import type { ProbeFixture } from '../probeFixture.ts';

/**
 * A scale of 8 turns 1 into 100000000.
 */
const scales = { priceScale: 8, valueScale: 8, ratioScale: 8 };

export const probeFixture: ProbeFixture = {
  markets: [
    { symbol: 'BTC/USDT', id: 'sBTCUSDT', ...scales },
    { symbol: 'BTC/USDT:USDT', id: 'BTCUSDT' },
    { symbol: 'BTC/USD:BTC', id: 'BTCUSD', ...scales },
    { symbol: 'BTC/USD:USD', id: 'uBTCUSD', ...scales },
  ],
  currencies: { BTC: { valueScale: 8 }, USDT: { valueScale: 8 } },
  params: { withdraw: { network: 'ERC20' } },
  ownNames: ['reduceOnly'],
};
