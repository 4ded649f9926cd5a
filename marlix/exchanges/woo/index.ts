import { WooDerivatives } from './derivatives.ts';

/** WOO X: spot, spot margin and linear swaps in one account. It has no tickers. */
export class woo extends WooDerivatives {}
