/*
 * Builds a token by joining the encoded header and claims with a dot, signing that text and
 * appending the signature. The first two letters of the algorithm choose an entry of `signers`,
 * and each entry brings its signature into the URL form of Base64.
 */
import type { Dict } from '../records.ts';
import { base64ToBase64Url, base16ToBinary, decode, encode, urlencodeBase64 } from '../support/encoding.ts';
import { ecdsa, p256 } from './ecdsa.ts';
import { eddsa } from './eddsa.ts';
import { hmac } from './hash.ts';
import type { HashFunction } from './hash.ts';
import { rsa } from './rsa.ts';

/**
 * A signed JSON Web Token. The algorithm is HMAC or, with `isRsa`, RSA, unless `header` names one in `alg`; an `iat` in
 * `header` becomes a claim.
 */
export function jwt(
  claims: Dict,
  secret: string | Uint8Array,
  hashFunction: HashFunction,
  isRsa = false,
  header: Dict = {},
): string {
  // With `sha256`, 32 bytes times 8 gives 'HS256' or 'RS256'. Capitals serve the lookup alone:
  // 'EdDSA' finds `ED`, yet the token's header keeps the spelling given.
  const algorithm = String(header.alg ?? `${isRsa ? 'RS' : 'HS'}${hashFunction.outputLen * 8}`).toUpperCase();
  const { iat, ...fields } = { alg: algorithm, typ: 'JWT', ...header } as Dict;
  const payload = iat === undefined ? claims : { ...claims, iat };
  const signingInput = [fields, payload].map((part) => urlencodeBase64(JSON.stringify(part))).join('.');
  // `isRsa` outranks an `alg` in the header when the signer is chosen.
  const family = isRsa ? 'RS' : algorithm.slice(0, 2);
  const sign = signers[family];
  if (!sign) throw new Error(`Unsupported algorithm ${algorithm}`);
  return `${signingInput}.${sign(signingInput, secret, hashFunction)}`;
}

type Signer = (signingInput: string, secret: string | Uint8Array, hashFunction: HashFunction) => string;

const signers: { [family: string]: Signer } = {
  HS: (signingInput, secret, hashFunction) =>
    urlencodeBase64(hmac(signingInput, secret, hashFunction, 'binary')),
  RS: (signingInput, secret, hashFunction) =>
    base64ToBase64Url(rsa(signingInput, keyText(secret), hashFunction)),
  ES: (signingInput, secret, hashFunction) => {
    // `ecdsa` drops leading zeros, but the token needs exactly 32 bytes for each number, so both
    // are padded before they are joined.
    const { r, s } = ecdsa(encode(signingInput), keyText(secret), p256, hashFunction);
    return urlencodeBase64(base16ToBinary(r.padStart(64, '0') + s.padStart(64, '0')));
  },
  ED: (signingInput, secret) => base64ToBase64Url(eddsa(encode(signingInput), secret)),
};

const keyText = (secret: string | Uint8Array) => (typeof secret === 'string' ? secret : decode(secret));
