import type { ECDSA } from '@noble/curves/abstract/weierstrass.js';
import { p256 as nistP256 } from '@noble/curves/nist.js';
import { secp256k1 as koblitz256 } from '@noble/curves/secp256k1.js';
import { base16ToBinary, binaryToBase16 } from '../support/encoding.ts';
import { hash } from './hash.ts';
import type { HashFunction } from './hash.ts';
import { readDer, readPem } from './keyFile.ts';

/** A curve for ECDSA. Secret keys have 32 bytes. */
export interface EcdsaCurve {
  getPublicKey(secretKey: Uint8Array, isCompressed?: boolean): Uint8Array;
}

export const p256: EcdsaCurve = nistP256;
export const secp256k1: EcdsaCurve = koblitz256;

/** `r` and `s` in hexadecimal digits, `v` the recovery id. */
export interface EcdsaSignature {
  r: string;
  s: string;
  v: number;
}

/** By the hexadecimal content of their object identifiers. */
const curves: { [identifier: string]: EcdsaCurve } = {
  '2b8104000a': secp256k1,
  '2a8648ce3d030107': p256,
};

/**
 * Signs a message, in hexadecimal digits or bytes, that is a digest already unless `prehash` is given. `r` and `s` have no
 * leading zeros; with `fixedLength` the signing is repeated until both fill 32 bytes. A PEM key brings its own curve.
 */
export function ecdsa(
  message: string | Uint8Array,
  secret: string | Uint8Array,
  curve: EcdsaCurve,
  prehash?: HashFunction,
  fixedLength = false,
): EcdsaSignature {
  const digest = prehash ? hash(message, prehash, 'binary') : toBytes(message);
  const key = typeof secret === 'string' && secret.length > 64 ? readEcKey(secret) : { secret, curve };
  const secretKey = toBytes(key.secret);
  const signer = key.curve as ECDSA;
  const sign = (extraEntropy?: Uint8Array) => {
    const options = {
      prehash: false,
      lowS: true,
      format: 'recovered',
      ...(extraEntropy && { extraEntropy }),
    } as const;
    return signer.Signature.fromBytes(signer.sign(digest, secretKey, options), 'recovered');
  };
  const half = signer.Point.Fn.ORDER / 2n;
  const shortest = 1n << 248n;
  const isRefused = ({ r, s }: { r: bigint; s: bigint }) =>
    fixedLength && (r > half || r < shortest || s < shortest);
  let signature = sign();
  for (let counter = 0; isRefused(signature); counter++) {
    signature = sign(base16ToBinary(counter.toString(16).padStart(64, '0')));
  }
  return { r: signature.r.toString(16), s: signature.s.toString(16), v: signature.recovery ?? 0 };
}

/** Signs a digest on secp256k1, `r` and `s` with 64 digits each; "0x" before the digest or the key does no harm. */
export function paddedSignature(digest: string, privateKey: string): EcdsaSignature {
  const { r, s, v } = ecdsa(digest.slice(-64), privateKey.slice(-64), secp256k1);
  return { r: r.padStart(64, '0'), s: s.padStart(64, '0'), v };
}

function readEcKey(pem: string): { secret: string; curve: EcdsaCurve } {
  const [sequence = new Uint8Array()] = readDer(readPem(pem, 'EC PRIVATE KEY').der);
  const [, secret, parameters, publicKey, ...rest] = readDer(sequence);
  if (!secret || !parameters || !publicKey || rest.length) throw new Error('Unsupported key format');
  const [identifier = new Uint8Array()] = readDer(parameters);
  const curve = curves[binaryToBase16(identifier)];
  if (!curve) throw new Error('Unsupported curve');
  return { secret: binaryToBase16(secret).padStart(64, '0'), curve };
}

const toBytes = (data: string | Uint8Array) => (typeof data === 'string' ? base16ToBinary(data) : data);
