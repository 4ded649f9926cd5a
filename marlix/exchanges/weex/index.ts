import { WeexDerivatives } from './derivatives.ts';

/** Weex: spot markets and swaps on two hosts. A swap has the same id as the spot market of its pair. */
export class weex extends WeexDerivatives {}
