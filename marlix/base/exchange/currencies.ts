import { FiltersLink } from './filters.ts';

/** Currencies and the networks over which they travel. */
export class CurrenciesLink extends FiltersLink {}
