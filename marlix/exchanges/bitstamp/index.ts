import { BitstampFunds } from './funds.ts';

/** Bitstamp: its records name amounts by the ids of their currencies, and each coin has endpoints of its own. */
export class bitstamp extends BitstampFunds {}
