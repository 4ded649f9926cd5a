import { ExtendedPositions } from './positions.ts';

/** Extended: perpetual swaps that settle on Starknet. The API key logs in; the Stark key signs what moves value. */
export class extended extends ExtendedPositions {}
