/*
 * Sets the wallet, subaccount and `max_fee` for probed calls, with one market whose asset fields
 * an order can be built from.
 */
import { standInCredentials } from '../probe.ts';
import type { ProbeFixture } from '../probeFixture.ts';

const { walletAddress } = standInCredentials;

export const probeFixture: ProbeFixture = {
  settings: { options: { deriveWalletAddress: walletAddress, subaccount_id: 9, max_fee: 10 } },
  markets: [{ symbol: 'BTC/USD:USDC', info: { base_asset_address: walletAddress, base_asset_sub_id: '0' } }],
};
