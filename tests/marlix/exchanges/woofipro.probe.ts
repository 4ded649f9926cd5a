/*
 * Supplies the data with which a shared probe calls one exchange; chain id 10 ties the network of
 * USDC to the params of the withdrawal.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  settings: { secret: 'US517G5965aydkZ46HS38QLi7UQiSojurfbQfKCELFx' },
  markets: [{ symbol: 'BTC/USDC:USDC', id: 'PERP_BTC_USDC' }],
  currencies: { USDC: { networks: { 10: { id: '10', network: '10', limits: {}, info: {} } } } },
  answers: { 'GET withdraw_nonce': { success: true, data: { withdraw_nonce: 1 } } },
  params: { withdraw: { chainId: 10 } },
  withdrawal: { code: 'USDC' },
};
