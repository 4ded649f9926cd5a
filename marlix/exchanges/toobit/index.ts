import { ToobitDerivatives } from './derivatives.ts';

/** Toobit: spot markets and perpetual swaps. A spot market buy needs the parameter `cost`. */
export class toobit extends ToobitDerivatives {}
