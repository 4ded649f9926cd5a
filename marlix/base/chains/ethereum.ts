import { paddedSignature, secp256k1, type EcdsaSignature } from '../crypto/ecdsa.ts';
import { hash, keccak256 } from '../crypto/hash.ts';
import { AuthenticationError, BadRequest } from '../errors.ts';
import { Exchange } from '../exchange.ts';
import type { Dict, Str } from '../records.ts';
import { abiWord, encodeTypedData, type EthereumDomain, type StructTypes } from './ethereumEncoding.ts';

export type { EthereumDomain, StructTypes };

/** An exchange whose users sign with an Ethereum wallet. Keys and hashes may come with or without "0x". */
export class EthereumExchange extends Exchange {
  /** The ABI encoding of values of static types; a value outside its type raises. */
  ethAbiEncode(types: readonly string[], values: readonly unknown[]): Uint8Array {
    if (types.length !== values.length) {
      throw new BadRequest(`${this.id} ethAbiEncode() requires one value for each type`);
    }
    return this.binaryConcatArray(types.map((type, index) => abiWord(type, values[index])));
  }

  /** The 66 bytes of EIP-712 typed data, whose Keccak-256 hash is what gets signed. */
  ethEncodeStructuredData(domain: EthereumDomain, messageTypes: StructTypes, messageData: Dict): Uint8Array {
    return encodeTypedData(domain, messageTypes, messageData);
  }

  /** In lower case, without a checksum. */
  ethGetAddressFromPrivateKey(privateKey: Str): string {
    const secretKey = this.base16ToBinary(this.remove0xPrefix(this.requirePrivateKey(privateKey)));
    const publicKey = secp256k1.getPublicKey(secretKey, false);
    return `0x${hash(publicKey.subarray(1), keccak256).slice(-40)}`;
  }

  /** "0x" and the Keccak-256 hash of the bytes. */
  ethHash(bytes: Uint8Array): string {
    return `0x${hash(bytes, keccak256)}`;
  }

  /** The hash under which a wallet signs a personal message (EIP-191). */
  ethHashPersonalMessage(message: string | Uint8Array): string {
    const bytes = typeof message === 'string' ? this.encode(message) : message;
    return this.ethHash(
      this.binaryConcat(this.encode(`\u0019Ethereum Signed Message:\n${bytes.length}`), bytes),
    );
  }

  /** `r` and `s` in 64 digits each, without "0x"; `v` is 27 or 28. */
  ethSignHashInParts(digest: string, privateKey: Str): EcdsaSignature {
    const { r, s, v } = paddedSignature(digest, this.requirePrivateKey(privateKey));
    return { r, s, v: 27 + v };
  }

  /** "0x" and the 130 digits of `r`, `s` and `v`. */
  ethSignHash(digest: string, privateKey: Str): string {
    const { r, s, v } = this.ethSignHashInParts(digest, privateKey);
    return `0x${r}${s}${v.toString(16)}`;
  }

  protected requirePrivateKey(privateKey: Str): string {
    if (!privateKey) throw new AuthenticationError(`${this.id} requires "privateKey" credential`);
    return privateKey;
  }
}
