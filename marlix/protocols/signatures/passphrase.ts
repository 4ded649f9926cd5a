// Logins of key, passphrase and a secret that is written in Base64: coinbaseexchange and coinbaseinternational.
import { hmac, sha256 } from '../../base/crypto/index.ts';
import { AuthenticationError } from '../../base/errors.ts';
import type { Exchange } from '../../base/exchange.ts';
import type { Dict, Str } from '../../base/records.ts';
import { base64ToBinary, json } from '../../base/support/index.ts';

/** Signs a request, or the login of a stream. */
export function signWithBase64Secret({ id, secret }: Exchange, text: string): string {
  let key: Uint8Array;
  try {
    key = base64ToBinary(secret!);
  } catch {
    throw new AuthenticationError(`${id} sign() invalid base64 secret`);
  }
  return hmac(text, key, sha256, 'base64');
}

/** Body and headers of a private request. `signedPath` holds the query where the exchange signs that too. */
export function passphraseRequest(
  exchange: Exchange,
  method: string,
  signedPath: string,
  fields: Dict,
): { body: Str; headers: Dict } {
  exchange.checkRequiredCredentials();
  const text = json(fields);
  const body = method === 'GET' || text === '{}' ? undefined : text;
  const timestamp = String(exchange.nonce());
  const headers = {
    'CB-ACCESS-KEY': exchange.apiKey,
    'CB-ACCESS-SIGN': signWithBase64Secret(exchange, timestamp + method + signedPath + (body ?? '')),
    'CB-ACCESS-TIMESTAMP': timestamp,
    'CB-ACCESS-PASSPHRASE': exchange.password,
  };
  return { body, headers };
}
