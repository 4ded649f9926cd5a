import { DeepcoinDerivatives } from './derivatives.ts';

/** DeepCoin: spot and perpetual swaps, whose long and short positions are always kept apart. */
export class deepcoin extends DeepcoinDerivatives {}
