import { BullishFunds } from './funds.ts';

/** Bullish: a signed login brings a token, and most private calls act on one of several trading accounts. */
export class bullish extends BullishFunds {}
