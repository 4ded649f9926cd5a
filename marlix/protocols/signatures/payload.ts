// Requests whose signed body also travels in a header: p2b and whitebit.
import { hmac, sha512 } from '../../base/crypto/index.ts';
import type { SignedRequest } from '../../base/exchange/transport/requests.ts';
import type { Dict } from '../../base/records.ts';
import { json, stringToBase64 } from '../../base/support/index.ts';

/**
 * A POST whose JSON body also travels in a header, as Base64, and is signed in that form. The fields must hold the path
 * as `request`, and a `nonce`.
 */
export function signedPayloadRequest(
  url: string,
  fields: Dict,
  apiKey: string,
  secret: string,
): SignedRequest {
  const body = json(fields);
  const payload = stringToBase64(body);
  return {
    url,
    method: 'POST',
    body,
    headers: {
      'Content-Type': 'application/json',
      'X-TXC-APIKEY': apiKey,
      'X-TXC-PAYLOAD': payload,
      'X-TXC-SIGNATURE': hmac(payload, secret, sha512),
    },
  };
}
