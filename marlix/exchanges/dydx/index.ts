import { DydxFunds } from './funds.ts';

/**
 * dYdX: perpetuals in USDC on a chain of their own. `walletAddress` is the account's address there ("dydx…"), and is
 * enough for reading; changes are signed with the option `mnemonic`, or with keys derived from `privateKey`.
 */
export class dydx extends DydxFunds {}
