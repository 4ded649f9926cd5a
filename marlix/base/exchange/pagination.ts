import { DerivativesLink } from './derivatives.ts';

/** Fetches long histories page by page. */
export class PaginationLink extends DerivativesLink {}
