import { BingxDerivatives } from './derivatives.ts';

/** BingX: spot, linear and inverse swaps and standard contracts, each in an account of its own. */
export class bingx extends BingxDerivatives {}
