/*
 * Gives the probe what it needs to run transactions that are built remotely and then signed:
 * account settings, arguments, and one shared answer for each kind of build request.
 */
import { standInCredentials } from '../probe.ts';
import type { ProbeFixture } from '../probeFixture.ts';

const kinds = 'allocate cancelOrders createOrders deallocate deposit setLeverage withdraw'.split(' ');
const built = { transactionBytes: 'AAEC', signingDigest: 'AwQF' };

export const probeFixture: ProbeFixture = {
  settings: { options: { publicKey: 'ab'.repeat(32), account: '0xacc', accountNumber: 1 } },
  answers: Object.fromEntries(kinds.map((kind) => [`POST build/${kind}`, built])),
  withdrawal: { address: standInCredentials.walletAddress },
  arguments: { transfer: { code: 'USDT' }, withdraw: { code: 'USDT' } },
  ownNames: ['reduceOnly'],
};
