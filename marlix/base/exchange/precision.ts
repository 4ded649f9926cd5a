import { MarketsLink } from './markets.ts';

/** Brings prices and amounts to the precision of their market. */
export class PrecisionLink extends MarketsLink {}
