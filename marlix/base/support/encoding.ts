import { encode as packMessage } from '@msgpack/msgpack';
import { bytesToHex, hexToBytes } from '@noble/hashes/utils.js';
import { base58 } from '@scure/base';
import { BadRequest } from '../errors.ts';

const encoder = new TextEncoder();
const decoder = new TextDecoder();

export const encode = (text: string): Uint8Array<ArrayBuffer> => encoder.encode(text);
export const decode = (bytes: Uint8Array): string => decoder.decode(bytes);
export const stringToBinary = encode;
export const binaryToString = decode;

export function binaryToBase64(bytes: Uint8Array): string {
  let characters = '';
  for (const byte of bytes) characters += String.fromCharCode(byte);
  return btoa(characters);
}

/** Reads both alphabets, with and without padding, since secrets come in either. */
export function base64ToBinary(text: string): Uint8Array<ArrayBuffer> {
  const characters = atob(
    text
      .replaceAll('-', '+')
      .replaceAll('_', '/')
      .replace(/=+\s*$/, ''),
  );
  return Uint8Array.from(characters, (character) => character.charCodeAt(0));
}

export const stringToBase64 = (text: string): string => binaryToBase64(encode(text));
export const base64ToString = (text: string): string => decode(base64ToBinary(text));

export const base64ToBase64Url = (text: string): string =>
  text.replaceAll('+', '-').replaceAll('/', '_').replace(/=+$/, '');

/** Base64 in the URL-safe alphabet, without padding. */
export const urlencodeBase64 = (data: Uint8Array | string): string =>
  base64ToBase64Url(binaryToBase64(typeof data === 'string' ? encode(data) : data));

export const binaryToBase16 = (bytes: Uint8Array): string => bytesToHex(bytes);
export const base16ToBinary = (text: string): Uint8Array<ArrayBuffer> => Uint8Array.from(hexToBytes(text));
export const binaryToBase58 = (bytes: Uint8Array): string => base58.encode(bytes);
export const base58ToBinary = (text: string): Uint8Array<ArrayBuffer> => Uint8Array.from(base58.decode(text));

export function binaryConcatArray(parts: readonly Uint8Array[]): Uint8Array<ArrayBuffer> {
  const result = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let offset = 0;
  for (const part of parts) {
    result.set(part, offset);
    offset += part.length;
  }
  return result;
}

export const binaryConcat = (...parts: Uint8Array[]): Uint8Array<ArrayBuffer> => binaryConcatArray(parts);
export const binaryLength = (bytes: Uint8Array): number => bytes.length;

/** The integer of a decimal or "0x" text. */
export function convertToBigInt(text: string | number | bigint): bigint {
  try {
    if (String(text).trim()) return BigInt(text);
  } catch {
    // fractions and other text: refused below
  }
  throw new BadRequest(`"${text}" is not an integer`);
}

/** Lower-case hexadecimal digits of an integer, without prefix. */
export const intToBase16 = (integer: string | number | bigint): string =>
  convertToBigInt(integer).toString(16);
export const stringToBase16 = (text: string): string => `0x${binaryToBase16(encode(text))}`;
export const remove0xPrefix = (text: string): string => (text.startsWith('0x') ? text.slice(2) : text);

/** The integer, if so many bits hold it. A number beyond 2^53 is refused too: it may have lost digits. */
export function integerWithin(value: unknown, bits: number, isSigned = false): bigint {
  if (typeof value === 'string' || typeof value === 'bigint' || Number.isSafeInteger(value)) {
    const integer = convertToBigInt(value as string | number | bigint);
    if (integer === (isSigned ? BigInt.asIntN(bits, integer) : BigInt.asUintN(bits, integer))) return integer;
  }
  throw new BadRequest(
    `${String(value)} is not ${isSigned ? 'a signed' : 'an unsigned'} integer of ${bits} bits`,
  );
}

/** An unsigned integer as so many bytes, the highest first; one that outgrows them raises. */
export const numberToBE = (integer: string | number | bigint, length: number): Uint8Array<ArrayBuffer> =>
  base16ToBinary(intToBase16(integerWithin(integer, length * 8)).padStart(length * 2, '0'));
export const numberToLE = (integer: string | number | bigint, length: number): Uint8Array<ArrayBuffer> =>
  numberToBE(integer, length).toReversed();

/** MessagePack with dictionary members in their order, absent ones left out. */
export const packb = (value: unknown): Uint8Array<ArrayBuffer> =>
  packMessage(value, { ignoreUndefined: true });
