import type { Dict } from './records.ts';
import { omit } from './support/index.ts';

const isAbsent = (value: unknown): boolean => value === undefined || value === null || value === '';

/** The parameters that have a value. One without, laid over a request, would take away a field that this needs. */
export const givenParameters = (params: Dict | null | undefined): Dict =>
  omit(
    params ?? {},
    Object.keys(params ?? {}).filter((name) => isAbsent(params![name])),
  );
