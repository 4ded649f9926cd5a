import { CoinexDerivatives } from './derivatives.ts';

/** CoinEx: spot markets, some with isolated margin, and linear and inverse swaps, each with an account of its own. */
export class coinex extends CoinexDerivatives {}
