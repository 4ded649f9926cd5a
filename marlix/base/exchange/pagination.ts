import { RecordsLink } from './records.ts';

/** Fetches long histories page by page. */
export class PaginationLink extends RecordsLink {}
