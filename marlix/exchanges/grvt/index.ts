import { GrvtPositions } from './positions.ts';

/** GRVT: linear perpetuals. The wallet logs in for a cookie, and signs each order, transfer and withdrawal. */
export class grvt extends GrvtPositions {}
