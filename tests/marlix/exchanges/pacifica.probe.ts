/*
 * Supplies the pacifica probe with a secret for account and sub-account, one BTC market, success
 * answers for the builder approval and placed orders, and arguments such as USDC for transfers and
 * withdrawals.
 */
import { standInSecrets } from '../probe.ts';
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  // The stand-in secret also reads as Base58.
  settings: { privateKey: standInSecrets.secret },
  markets: [{ symbol: 'BTC/USDC:USDC', id: 'BTC' }],
  answers: { 'POST account/builder_codes/approve': { success: true } },
  orderPlacedAnswer: { success: true },
  params: { createSubAccount: { subAccountAddress: 'sub', subAccountPrivateKey: standInSecrets.secret } },
  arguments: {
    fetchOHLCV: { since: 0 },
    transfer: { code: 'USDC' },
    withdraw: { code: 'USDC', address: '' },
  },
};
