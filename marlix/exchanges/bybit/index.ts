import { BybitDerivatives } from './derivatives.ts';

/** Bybit: spot, perpetual and dated contracts, options; classic and unified accounts. */
export class bybit extends BybitDerivatives {}
