import { KrakenfuturesDerivatives } from './derivatives.ts';

/** Kraken Futures: swaps and futures, linear and inverse. A refused order comes inside a successful answer. */
export class krakenfutures extends KrakenfuturesDerivatives {}
