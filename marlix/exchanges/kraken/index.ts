import { KrakenFunds } from './funds.ts';

/** Kraken: spot and margin. */
export class kraken extends KrakenFunds {}
