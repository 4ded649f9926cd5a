import { OperationsLink } from './operations.ts';

/** Cuts lists of records down to what the caller asked for. */
export class FiltersLink extends OperationsLink {}
