/*
 * Exports a sample market, a withdrawal fee answer and USDT as the currency for probing hibachi's
 * methods.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  markets: [
    { symbol: 'BTC/USDT:USDT', numericId: 2, info: { underlyingDecimals: 10, settlementDecimals: 6 } },
  ],
  answers: { 'GET market/exchange-info': { feeConfig: { withdrawalFees: '1' } } },
  withdrawal: { code: 'USDT' },
  arguments: { fetchDepositAddress: { code: 'USDT' } },
};
