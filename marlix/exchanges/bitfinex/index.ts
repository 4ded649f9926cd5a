import { BitfinexDerivatives } from './derivatives.ts';

/** Bitfinex: spot, margin and linear swaps. Every answer is a list, in which the place of a value tells what it is. */
export class bitfinex extends BitfinexDerivatives {}
