import { LighterPositions } from './positions.ts';

/**
 * Lighter: perpetual swaps. Every change is a transaction that the exchange's own signing module signs with an API
 * key; that module is not shipped (options `libraryPath` and `wasmExecPath`) and runs in Node only. Balances and
 * positions are read without it.
 */
export class lighter extends LighterPositions {}
