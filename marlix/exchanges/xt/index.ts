import { XtDerivatives } from './derivatives.ts';

/** XT: spot, linear and inverse contracts, each with a host of its own. Spot and contracts share their market ids. */
export class xt extends XtDerivatives {}
