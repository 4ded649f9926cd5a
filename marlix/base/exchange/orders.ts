import { PrecisionLink } from './precision.ts';

/** Completes orders, trades and fees. */
export class OrdersLink extends PrecisionLink {}
