import { DeltaDerivatives } from './derivatives.ts';

/** Delta Exchange: swaps, futures, options and spot. It names products and assets by numbers, times in microseconds. */
export class delta extends DeltaDerivatives {}
