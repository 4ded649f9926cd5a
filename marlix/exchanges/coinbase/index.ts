import { CoinbasePositions } from './positions.ts';

/** Coinbase: spot trading, futures, and the wallets behind them. */
export class coinbase extends CoinbasePositions {}
