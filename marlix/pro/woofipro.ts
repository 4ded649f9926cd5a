import { woofipro as woofiproRest } from '../exchanges/woofipro.ts';
import { withOrderlyStreams } from '../protocols/orderly/streams.ts';

/** The streams of WOOFI PRO are those of the Orderly network. */
export class woofipro extends withOrderlyStreams(woofiproRest) {}
