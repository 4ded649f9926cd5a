import { BitgetDerivatives } from './derivatives.ts';

/** Bitget: spot, margin, swaps and futures, on the classic account or, with `uta`, on the unified one. */
export class bitget extends BitgetDerivatives {}
