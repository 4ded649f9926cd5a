/*
 * Encodes values into the 32-byte words of Ethereum's ABI and builds EIP-712 typed data from them.
 * `encodeTypedData` treats the domain as a struct like the message and passes both to
 * `memberWord`. That function calls itself for lists and structs, hashing what it gathers, and
 * leaves plain static values to `abiWord`. A value that does not fit its type raises instead of
 * being cut or padded to fit.
 */
import { keccak256 } from '../crypto/hash.ts';
import { BadRequest } from '../errors.ts';
import type { Dict } from '../records.ts';
import {
  base16ToBinary,
  binaryConcat,
  binaryConcatArray,
  encode,
  integerWithin,
  numberToBE,
} from '../support/encoding.ts';
import { hasProps, isDictionary } from '../support/types.ts';

/** The members of each struct of typed data, by the struct's name. */
export type StructTypes = { [struct: string]: readonly { name: string; type: string }[] };

export interface EthereumDomain {
  name?: string;
  version?: string;
  chainId?: string | number | bigint;
  verifyingContract?: string;
  salt?: string | Uint8Array;
}

const WORD = 32;

/**
 * The order is part of the hashed declaration. A domain with only a name and a chain id is
 * declared as `EIP712Domain(string name,uint256 chainId)`.
 */
const domainMembers = [
  { name: 'name', type: 'string' },
  { name: 'version', type: 'string' },
  { name: 'chainId', type: 'uint256' },
  { name: 'verifyingContract', type: 'address' },
  { name: 'salt', type: 'bytes32' },
] as const;

/** The 32 bytes of a value of a static ABI type. */
export function abiWord(type: string, value: unknown): Uint8Array {
  // For a type that does not match, such as `address` or `bool`, `kind` and `size` are undefined.
  const [, kind, size] = /^(u?int|bytes)(\d*)$/.exec(type) ?? [];
  if (kind === 'int' || kind === 'uint') {
    // A missing size means 256 bits. Negative numbers become two's complement: -1 as `int256`
    // gives 32 bytes of 0xff.
    return numberToBE(BigInt.asUintN(256, integerWithin(value, Number(size || 256), kind === 'int')), WORD);
  }
  if (type === 'bool' && typeof value === 'boolean') return numberToBE(Number(value), WORD);
  const bytes = bytesOf(value);
  // An address is padded with 12 zero bytes on the left, whereas fixed bytes are padded on the
  // right: `bytes4` gets 28 behind it.
  if (type === 'address' && bytes?.length === 20) return binaryConcat(new Uint8Array(WORD - 20), bytes);
  if (size && bytes?.length === Number(size)) return binaryConcat(bytes, new Uint8Array(WORD - bytes.length));
  throw misfit(type, value);
}

/** The 66 bytes of EIP-712: its prefix, the domain separator and the hash of the message. */
export function encodeTypedData(domain: EthereumDomain, types: StructTypes, message: Dict): Uint8Array {
  const EIP712Domain = domainMembers.filter(({ name }) => hasProps(domain[name]));
  return binaryConcat(
    Uint8Array.of(0x19, 0x01),
    memberWord({ EIP712Domain }, 'EIP712Domain', domain),
    memberWord(types, primaryType(types), message),
  );
}

/** The one struct that no other holds. */
function primaryType(types: StructTypes): string {
  // With `Order` holding `Leg[]`, `Leg` counts as held and `Order` is primary. An `EIP712Domain`
  // listed beside them would be a second candidate and raise.
  const held = Object.values(types).flatMap((members) => members.map(({ type }) => elementType(type)));
  const [primary, ...others] = Object.keys(types).filter((struct) => !held.includes(struct));
  if (primary === undefined || others.length > 0) throw new BadRequest('typed data needs one primary type');
  return primary;
}

/** Structs, lists, texts and bytes of any length stand as their hash. */
function memberWord(types: StructTypes, type: string, value: unknown): Uint8Array {
  // Takes off the last pair of brackets: `uint8[2][]` is a list of any length whose items are
  // `uint8[2]`.
  const [, itemType, length] = /^(.+)\[(\d*)\]$/.exec(type) ?? [];
  if (itemType !== undefined) {
    if (!Array.isArray(value) || (length && value.length !== Number(length))) throw misfit(type, value);
    return keccak256(binaryConcatArray(value.map((item) => memberWord(types, itemType, item))));
  }
  const members = types[type];
  if (members !== undefined) {
    if (!isDictionary(value)) throw misfit(type, value);
    // Goes by the declared order, not that of the value's keys; members of the value that are not
    // declared are ignored.
    const words = members.map((member) => {
      if (!hasProps(value[member.name])) throw new BadRequest(`${type} has no value for "${member.name}"`);
      return memberWord(types, member.type, value[member.name]);
    });
    return keccak256(binaryConcat(typeHash(types, type), ...words));
  }
  if (type === 'string' && typeof value === 'string') return keccak256(encode(value));
  const bytes = type === 'bytes' ? bytesOf(value) : undefined;
  // A misfit for `string` or `bytes` also ends up here, and `abiWord` raises for it.
  return bytes ? keccak256(bytes) : abiWord(type, value);
}

/** Over the struct's declaration, followed by those of all structs that it holds, in the order of their names. */
function typeHash(types: StructTypes, struct: string): Uint8Array {
  const reached = new Set([struct]);
  // The set grows during the loop, and added structs are visited too. Repeated names are not added
  // again, so structs that refer to each other do not loop forever.
  for (const holder of reached) {
    for (const { type } of types[holder]!) if (types[elementType(type)]) reached.add(elementType(type));
  }
  // The struct itself was inserted first, so `slice(1)` leaves the others to be sorted:
  // `Order(Leg[] legs)Leg(uint256 size)`.
  const declarations = [struct, ...[...reached].slice(1).toSorted()].map((each) => {
    const members = types[each]!.map(({ name, type }) => `${type} ${name}`);
    return `${each}(${members.join(',')})`;
  });
  return keccak256(encode(declarations.join('')));
}

function bytesOf(value: unknown): Uint8Array | undefined {
  if (value instanceof Uint8Array) return value;
  // An odd number of digits gives undefined; an empty text or a bare "0x" gives zero bytes.
  const digits = typeof value === 'string' ? /^(?:0x)?((?:[\da-f]{2})*)$/i.exec(value)?.[1] : undefined;
  return digits === undefined ? undefined : base16ToBinary(digits);
}

const elementType = (type: string) => type.replace(/\[.*/, '');
const misfit = (type: string, value: unknown) =>
  new BadRequest(`${String(value)} is no value of the type ${type}`);
