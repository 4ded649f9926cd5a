// Requests over which the caller's parameters are laid: bybit, okx.
import type { Dict } from '../../base/records.ts';
import { omit } from '../../base/support/index.ts';

const isAbsent = (value: unknown): boolean => value === undefined || value === null || value === '';

/** The parameters that have a value. One without would take away the field that an order needs. */
export const givenParameters = (params: Dict): Dict =>
  omit(
    params,
    Object.keys(params).filter((name) => isAbsent(params[name])),
  );
