import { BitmartDerivatives } from './derivatives.ts';

/** BitMart: spot with isolated margin on one host, USDT contracts on another; `uid` is the memo of the API key. */
export class bitmart extends BitmartDerivatives {}
