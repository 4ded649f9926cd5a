import { LbankFunds } from './funds.ts';

/** LBank: spot trading, and the market data of its swaps. The secret is one for HMAC, or an RSA key. */
export class lbank extends LbankFunds {}
