import { modetrade as modetradeRest } from '../exchanges/modetrade.ts';
import { withOrderlyStreams } from '../protocols/orderly/streams.ts';

/** The streams of Mode Trade are those of the Orderly network. */
export class modetrade extends withOrderlyStreams(modetradeRest) {}
