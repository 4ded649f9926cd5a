import { PhemexDerivatives } from './derivatives.ts';

/** Phemex: spot markets and swaps; all but the swaps in USDT and USDC count in scaled integers. */
export class phemex extends PhemexDerivatives {}
