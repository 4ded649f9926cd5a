import { BitruePositions } from './positions.ts';

/** Bitrue: spot requests carry a signed query; those of linear and inverse perpetuals are signed in headers. */
export class bitrue extends BitruePositions {}
