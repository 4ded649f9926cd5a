/*
 * Computes digests and HMACs over text or bytes and gives them as hexadecimal, Base64 or raw
 * bytes. `hash` and `hmac` both turn their input into bytes, run the function passed to them and
 * leave the output form to `inForm`. The functions are plain values, so callers choose an
 * algorithm by passing one along.
 */
import { hmac as authenticate } from '@noble/hashes/hmac.js';
import * as legacy from '@noble/hashes/legacy.js';
import * as sha2 from '@noble/hashes/sha2.js';
import * as sha3 from '@noble/hashes/sha3.js';
import type { CHash } from '@noble/hashes/utils.js';
import { binaryToBase16, binaryToBase64, encode } from '../support/encoding.ts';

/** One of the digest functions of this file, passed by value. */
export interface HashFunction {
  (message: Uint8Array): Uint8Array;
  /** In bytes. */
  readonly outputLen: number;
  /**
   * The length in bytes to which HMAC pads or hashes down its key.
   */
  readonly blockLen: number;
}

export const md5: HashFunction = legacy.md5;
export const sha1: HashFunction = legacy.sha1;
export const sha256: HashFunction = sha2.sha256;
export const sha384: HashFunction = sha2.sha384;
export const sha512: HashFunction = sha2.sha512;
/**
 * Keccak with its original padding, so its digests differ from those of SHA3-256.
 */
export const keccak256: HashFunction = sha3.keccak_256;

/** Text counts as its UTF-8 bytes. */
type Text = string | Uint8Array;
export type DigestForm = 'hex' | 'base64' | 'binary';

/**
 * Looked up by identity: a wrapper around `sha256` would not be found. `keccak256` has no entry,
 * so `hashName` raises for it.
 */
const names = new Map<HashFunction, string>([
  [md5, 'md5'],
  [sha1, 'sha1'],
  [sha256, 'sha256'],
  [sha384, 'sha384'],
  [sha512, 'sha512'],
]);

/** The name under which an RSA signature states its digest function. */
export function hashName(hashFunction: HashFunction): string {
  const name = names.get(hashFunction);
  if (name === undefined) throw new Error('RSA does not know this hash function');
  return name;
}

export function hash(message: Text, hashFunction: HashFunction, form?: 'hex' | 'base64'): string;
export function hash(message: Text, hashFunction: HashFunction, form: 'binary'): Uint8Array;
export function hash(message: Text, hashFunction: HashFunction, form: DigestForm = 'hex') {
  return inForm(hashFunction(toBytes(message)), form);
}

export function hmac(
  message: Text,
  secret: Text,
  hashFunction: HashFunction,
  form?: 'hex' | 'base64',
): string;
export function hmac(message: Text, secret: Text, hashFunction: HashFunction, form: 'binary'): Uint8Array;
export function hmac(message: Text, secret: Text, hashFunction: HashFunction, form: DigestForm = 'hex') {
  // The library takes the key before the message, the reverse of this function's own order.
  return inForm(authenticate(hashFunction as CHash, toBytes(secret), toBytes(message)), form);
}

const toBytes = (data: Text) => (typeof data === 'string' ? encode(data) : data);

function inForm(digest: Uint8Array, form: DigestForm): string | Uint8Array {
  if (form === 'binary') return digest;
  return form === 'base64' ? binaryToBase64(digest) : binaryToBase16(digest);
}
