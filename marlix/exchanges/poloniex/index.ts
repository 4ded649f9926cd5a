import { PoloniexPositions } from './positions.ts';

/** Poloniex: one family of endpoints for spot markets and one for contracts, each with its own field names. */
export class poloniex extends PoloniexPositions {}
