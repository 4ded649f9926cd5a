import { CurrenciesLink } from './currencies.ts';

/** Markets: loading, indexing and looking them up. */
export class MarketsLink extends CurrenciesLink {}
