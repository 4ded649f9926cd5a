import { DerivePositions } from './positions.ts';

/**
 * Derive: spot, perpetuals and options. `privateKey` and its `walletAddress` sign for the wallet in the option
 * `deriveWalletAddress`; most calls also need one of its subaccounts, `subaccount_id`.
 */
export class derive extends DerivePositions {}
