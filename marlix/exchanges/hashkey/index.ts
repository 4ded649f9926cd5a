import { HashkeyDerivatives } from './derivatives.ts';

/** HashKey Global: spot markets and linear swaps, each with an account and endpoints of its own. */
export class hashkey extends HashkeyDerivatives {}
