import { CryptocomDerivatives } from './derivatives.ts';

/** Crypto.com: spot with cross margin, swaps, futures and options in one account. */
export class cryptocom extends CryptocomDerivatives {}
