import { BydfiFunds } from './funds.ts';

/** BYDFi: perpetual swaps, traded in one of several futures wallets, the setting `wallet`. */
export class bydfi extends BydfiFunds {}
