// Requests whose query ends in its signature, with the API key in a header: binance, bitrue and tokocrypto.
import { AuthenticationError } from '../../base/errors.ts';
import type { Exchange } from '../../base/exchange.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict } from '../../base/records.ts';

const form = { 'Content-Type': 'application/x-www-form-urlencoded' };

/** The fields to sign: the time first, and last how long it is valid, unless the caller has placed either. */
export function withTimeWindow(exchange: Exchange, params: Dict): Dict {
  const fields: Dict = { timestamp: undefined, ...params };
  fields.timestamp ??= exchange.nonce();
  fields.recvWindow =
    exchange.safeInteger(params, 'recvWindow') ?? exchange.safeInteger(exchange.options, 'recvWindow');
  return fields;
}

/** The query goes into the address of a GET or DELETE, and is the body of any other request. */
export const carriesQueryInUrl = (method: string): boolean => method === 'GET' || method === 'DELETE';

/** The signature is the hexadecimal HMAC-SHA256 of the query, unless another is given. */
export function signedQueryRequest(
  exchange: Exchange,
  url: string,
  method: string,
  query: string,
  signature = exchange.hmac(query, exchange.secret!, exchange.sha256),
): SignedRequest {
  const signed = `${query}&signature=${encodeURIComponent(signature)}`;
  const headers = { 'X-MBX-APIKEY': exchange.apiKey };
  return carriesQueryInUrl(method)
    ? { url: `${url}?${signed}`, method, headers }
    : { url, method, headers: { ...headers, ...form }, body: signed };
}

/** For endpoints that want to know who asks, but no signature. */
export function keyHeader(exchange: Exchange, endpointName: string): Dict {
  if (exchange.apiKey) return { 'X-MBX-APIKEY': exchange.apiKey };
  throw new AuthenticationError(`${exchange.id} ${endpointName} endpoint requires \`apiKey\` credential`);
}

/** The request that opens, prolongs or closes a user's stream. It is not signed, and a GET has no fields. */
export function streamKeyRequest(
  exchange: Exchange,
  url: string,
  method: string,
  params: Dict,
): SignedRequest {
  const headers = { ...keyHeader(exchange, 'userDataStream'), ...form };
  return { url, method, headers, body: method === 'GET' ? undefined : exchange.urlencode(params) };
}
