// The guard of fields that are signed before parameters join them: hibachi, hyperliquid and pacifica.
import { BadRequest } from '../../base/errors.ts';
import type { Exchange } from '../../base/exchange.ts';
import type { Dict } from '../../base/records.ts';

/**
 * For requests that are signed before the caller's parameters join them: one with the name of a signed field would
 * either be lost, or be sent in place of what was signed.
 */
export function refuseSignedNames(exchange: Exchange, signed: Dict, params: Dict): void {
  const name = Object.keys(signed).find((field) => exchange.valueIsDefined(params[field]));
  if (name === undefined) return;
  throw new BadRequest(`${exchange.id} cannot take the parameter ${name}: it signs that field itself`);
}
