import { HtxDerivatives } from './derivatives.ts';

/** HTX: spot and margin on one host; linear and inverse contracts on another. */
export class htx extends HtxDerivatives {}
