// Signatures that name the time at which they expire: bitmex, hollaex and poloniex.
import { hmac, sha256 } from '../../base/crypto/index.ts';
import type { Dict, Str } from '../../base/records.ts';
import { json } from '../../base/support/index.ts';

interface ExpiringRequest {
  method: string;
  /** The path with its query. */
  address: string;
  /** The time from which the exchange refuses the request. */
  expires: number;
  body?: Str;
}

/** Signs a request, or the login of a stream, for as long as it has not expired. */
export const expiringSignature = (secret: string, { method, address, expires, body }: ExpiringRequest) =>
  hmac(`${method}${address}${expires}${body ?? ''}`, secret, sha256);

/** The headers that carry key, expiry and signature. */
export const expiringHeaders = (apiKey: string, secret: string, request: ExpiringRequest) => ({
  'api-key': apiKey,
  'api-expires': String(request.expires),
  'api-signature': expiringSignature(secret, request),
});

/** Such a request has no body when it has no fields. */
export function bodyOf(fields: Dict): Str {
  const body = json(fields);
  return body === '{}' ? undefined : body;
}
