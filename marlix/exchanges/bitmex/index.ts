import { BitmexDerivatives } from './derivatives.ts';

/** BitMEX: spot, swaps and futures, the contracts linear, inverse or quanto; money is counted in smallest units. */
export class bitmex extends BitmexDerivatives {}
