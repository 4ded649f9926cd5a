import { GateHistory } from './history.ts';

/** Gate: spot and margin, perpetual and dated contracts, options. */
export class gate extends GateHistory {}
