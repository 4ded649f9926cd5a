import { PaginationLink } from './pagination.ts';

/** Operations that are built on other operations. */
export class EmulationLink extends PaginationLink {}
