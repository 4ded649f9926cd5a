import { AsterDerivatives } from './derivatives.ts';

/** Aster: one service for spot and one for perpetuals; the key of an Ethereum wallet signs each private request. */
export class aster extends AsterDerivatives {}
