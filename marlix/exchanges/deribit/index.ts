import { DeribitDerivatives } from './derivatives.ts';

/** Deribit: options, futures, swaps and some spot pairs. Every request is a GET, and most name one currency. */
export class deribit extends DeribitDerivatives {}
