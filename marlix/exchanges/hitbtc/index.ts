import { HitbtcDerivatives } from './derivatives.ts';

/** HitBTC: spot, margin and swaps, each with orders of its own, and a wallet beside them. */
export class hitbtc extends HitbtcDerivatives {}
