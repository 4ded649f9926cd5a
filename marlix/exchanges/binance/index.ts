import { BinanceHistories } from './histories.ts';

/** Binance: spot and margin, USDⓈ-M and COIN-M futures, options and portfolio margin, each with its own account. */
export class binance extends BinanceHistories {}
