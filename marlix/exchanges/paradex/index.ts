import { ParadexPositions } from './positions.ts';

/** Paradex: perpetual swaps and options. The wallet's key leads to a Stark account, which logs in and signs orders. */
export class paradex extends ParadexPositions {}
