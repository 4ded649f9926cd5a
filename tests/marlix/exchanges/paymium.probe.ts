/*
 * Supplies one market and, for transfers, an e-mail address as recipient.
 */
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  markets: [{ symbol: 'BTC/EUR', id: 'eur' }],
  arguments: { transfer: { code: 'EUR', toAccount: 'friend@example.org' } },
};
