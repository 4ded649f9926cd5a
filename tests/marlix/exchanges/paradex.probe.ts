import { standInSecrets } from '../probe.ts';
import type { ProbeFixture } from '../probeFixture.ts';

export const probeFixture: ProbeFixture = {
  // Logged in already: deriving the account for each of the many runs would take long.
  settings: {
    options: {
      systemConfig: { starknet_chain_id: 'PRIVATE_SN_TEST' },
      paradexAccount: { address: '0xacc0', publicKey: '0x5ab1e', privateKey: standInSecrets.privateKey },
      authToken: 'stand-in-jwt',
      expires: 4_000_000_000,
    },
  },
  markets: [{ symbol: 'BTC/USD:USDC' }],
};
