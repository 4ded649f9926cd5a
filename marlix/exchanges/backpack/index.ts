import { BackpackFunds } from './funds.ts';

/** Backpack: spot with margin, and perpetual swaps. The secret is an Ed25519 key, which signs named instructions. */
export class backpack extends BackpackFunds {}
