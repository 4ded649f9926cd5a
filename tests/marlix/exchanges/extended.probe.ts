/*
 * Supplies the account, markets, currencies and call arguments that the extended adapter needs to
 * sign orders, transfers and withdrawals.
 */
import type { ProbeFixture } from '../probeFixture.ts';

/**
 * The two ids are the same as the `starkexId` values of BTC and USDC below; keep them in step.
 */
const l2Config = {
  syntheticId: '0x4254',
  collateralId: '0x1',
  syntheticResolution: 1e6,
  collateralResolution: 1e6,
};
/**
 * 64 hex digits, since a shorter Ethereum address is refused for withdrawals.
 */
const starknetAddress = `0x${'0123'.repeat(16)}`;

export const probeFixture: ProbeFixture = {
  settings: { options: { account: { accountId: '7', l2Vault: '100007', l2Key: '0x5ab1e' } } },
  markets: [{ symbol: 'BTC/USDC:USDC', info: { l2Config } }],
  currencies: {
    BTC: { info: { starkexId: '0x4254', starkexResolution: 1e6 } },
    USDC: { info: { starkexId: '0x1', starkexResolution: 1e6 } },
  },
  answers: {
    // An edit first asks for the order that it replaces.
    'GET user/orders/{id}': { data: { id: '1001', externalId: 'old', qty: '2', price: '100' } },
  },
  params: { transfer: { toVault: '100008', toL2Key: '0x7ab1e' } },
  withdrawal: { address: starknetAddress },
  arguments: { transfer: { fromAccount: '7', toAccount: '8' }, withdraw: { address: starknetAddress } },
};
