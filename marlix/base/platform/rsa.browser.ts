import { invert, mod, pow } from '@noble/curves/abstract/modular.js';
import { bytesToNumberBE, numberToBytesBE, randomBytes } from '@noble/curves/utils.js';
import { hashName } from '../crypto/hash.ts';
import type { HashFunction } from '../crypto/hash.ts';
import { readDer } from '../crypto/keyFile.ts';
import { base16ToBinary, binaryConcat, binaryToBase16 } from '../support/encoding.ts';
import type { RsaKey } from './rsa.node.ts';

export type { RsaKey } from './rsa.node.ts';

const RSA_IDENTIFIER = '2a864886f70d010101';

/** What stands before a digest to name its function, from RFC 8017, 9.2. */
const digestHeads: { [hashName: string]: string } = {
  md5: '3020300c06082a864886f70d020505000410',
  sha1: '3021300906052b0e03021a05000414',
  sha256: '3031300d060960864801650304020105000420',
  sha384: '3041300d060960864801650304020205000430',
  sha512: '3051300d060960864801650304020305000440',
};

/** The signature (PKCS#1 v1.5) of a message. The browser's own cryptography answers later, too late for signing. */
export function signRsa(message: Uint8Array, key: RsaKey, hashFunction: HashFunction): Uint8Array {
  const [, modulus = 0n, exponent = 0n, , p = 0n, q = 0n, dp = 0n, dq = 0n, coefficient = 0n] =
    readNumbers(key);
  const length = Math.ceil(modulus.toString(16).length / 2);
  const padded = bytesToNumberBE(pad(message, length, hashFunction));
  // Times tell something about a secret exponent only to those who know the number that it is applied to.
  const blind = mod(bytesToNumberBE(randomBytes(length)), modulus);
  const blinded = mod(padded * pow(blind, exponent, modulus), modulus);
  const ofP = pow(mod(blinded, p), dp, p);
  const ofQ = pow(mod(blinded, q), dq, q);
  const signed = ofQ + q * mod(coefficient * (ofP - ofQ), p);
  const signature = mod(signed * invert(blind, modulus), modulus);
  // A wrong one, from a damaged key or a fault, would give the key's factors away.
  if (pow(signature, exponent, modulus) !== padded) throw new Error('The RSA key is damaged');
  return numberToBytesBE(signature, length);
}

function pad(message: Uint8Array, length: number, hashFunction: HashFunction): Uint8Array {
  const head = base16ToBinary(digestHeads[hashName(hashFunction)]!);
  const digest = hashFunction(message);
  const fillLength = length - head.length - digest.length - 3;
  if (fillLength < 8) throw new Error('The RSA key is too short for this hash function');
  const fill = new Uint8Array(fillLength).fill(0xff);
  return binaryConcat(Uint8Array.of(0, 1), fill, Uint8Array.of(0), head, digest);
}

/** Version, modulus, public and secret exponent, both primes, their exponents, and the coefficient. */
function readNumbers({ der, type }: RsaKey): bigint[] {
  let [content = new Uint8Array()] = readDer(der);
  if (type === 'pkcs8') {
    const [, algorithm = new Uint8Array(), wrapped = new Uint8Array()] = readDer(content);
    const [identifier = new Uint8Array()] = readDer(algorithm);
    if (binaryToBase16(identifier) !== RSA_IDENTIFIER) throw new Error('The private key is no RSA key');
    [content = new Uint8Array()] = readDer(wrapped);
  }
  return readDer(content).map(bytesToNumberBE);
}
