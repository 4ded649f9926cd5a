import { OkxDerivatives } from './derivatives.ts';

/** OKX: one account for spot, margin, futures, swaps and options, and one for funding. */
export class okx extends OkxDerivatives {}
