import { EmulationLink } from './emulation.ts';

/** Orders of special kinds, expressed as a plain order with more parameters. */
export class OrderWrappersLink extends EmulationLink {}
