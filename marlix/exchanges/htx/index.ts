import { HtxStatistics } from './statistics.ts';

/** HTX: spot and margin on one host; linear and inverse contracts on another. */
export class htx extends HtxStatistics {}
