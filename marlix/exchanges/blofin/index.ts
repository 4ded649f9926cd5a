import { BlofinPositions } from './positions.ts';

/** BloFin: perpetual swaps that settle in their quote currency. */
export class blofin extends BlofinPositions {}
