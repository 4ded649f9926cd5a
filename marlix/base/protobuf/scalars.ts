import { base64ToBinary, binaryToBase64, encode, integerWithin } from '../support/encoding.ts';
import { DELIMITED, FIXED32, VARINT, type Reader } from './reader.ts';
import type { Writer } from './writer.ts';

/** How a plain record shows 64-bit integers; without it they stay bigints. */
export type LongForm = 'text' | 'number';

/** All that the codec knows about one scalar type. */
export interface Scalar {
  wireType: number;
  defaultValue: unknown;
  /** The word for it in the texts of `verify`. */
  expected: string;
  fits(value: any): boolean;
  /** The value as a message holds it. */
  convert(value: any): unknown;
  write(writer: Writer, value: any): void;
  read(reader: Reader): unknown;
  /** Reads straight into the form that JSON can carry, where that is another one. */
  readPlain?(reader: Reader): unknown;
}

const hasHalves = (value: any) => Number.isInteger(value?.low) && Number.isInteger(value?.high);
const fromHalves = ({ low, high }: { low: number; high: number }) =>
  (BigInt(high) << 32n) | BigInt(low >>> 0);

const integer = {
  wireType: VARINT,
  defaultValue: 0,
  expected: 'integer',
  fits: Number.isInteger,
  write: (writer: Writer, value: number | bigint) => writer.varint(value),
};
const long = {
  ...integer,
  defaultValue: 0n,
  expected: 'integer or 64-bit integer',
  fits: (value: any) => typeof value === 'bigint' || Number.isInteger(value) || hasHalves(value),
};
const int32 = {
  ...integer,
  convert: (value: any) => Number(value) | 0,
  read: (reader: Reader) => reader.uint32() | 0,
};
// The unsigned types carry ids and amounts of transactions: a value that does not fit is refused, never cut.
const uint32 = {
  ...integer,
  convert: (value: any) => Number(integerWithin(value, 32)),
  read: (reader: Reader) => reader.uint32(),
};

export const scalars = {
  int32,
  uint32,
  enum: { ...int32, convert: (value) => Number(integerWithin(value, 32, true)) },
  fixed32: {
    ...uint32,
    wireType: FIXED32,
    write: (writer, value) => writer.fixed32(value),
    read: (reader) => reader.fixed32(),
  },
  int64: {
    ...long,
    convert(value) {
      const whole = typeof value === 'number' ? Math.trunc(value) : value;
      return BigInt.asIntN(64, hasHalves(value) ? fromHalves(value) : BigInt(whole));
    },
    read: (reader) => BigInt.asIntN(64, BigInt(reader.uint64())),
    readPlain(reader) {
      const value = reader.uint64();
      return String(typeof value === 'number' ? value : BigInt.asIntN(64, value));
    },
  },
  uint64: {
    ...long,
    convert: (value) => (hasHalves(value) ? BigInt.asUintN(64, fromHalves(value)) : integerWithin(value, 64)),
    read: (reader) => BigInt(reader.uint64()),
    readPlain: (reader) => String(reader.uint64()),
  },
  bool: {
    wireType: VARINT,
    defaultValue: false,
    expected: 'boolean',
    fits: (value) => typeof value === 'boolean',
    convert: Boolean,
    write: (writer, value) => writer.varint(value ? 1 : 0),
    read: (reader) => reader.uint64() > 0,
  },
  string: {
    wireType: DELIMITED,
    defaultValue: '',
    expected: 'string',
    fits: (value) => typeof value === 'string',
    convert: String,
    write: (writer, value) => writer.delimited(encode(value)),
    read: (reader) => reader.string(),
  },
  bytes: {
    wireType: DELIMITED,
    defaultValue: new Uint8Array(),
    expected: 'bytes',
    fits: (value) => value instanceof Uint8Array || typeof value === 'string',
    convert: (value) => (typeof value === 'string' ? base64ToBinary(value) : Uint8Array.from(value)),
    write: (writer, value) => writer.delimited(value),
    read: (reader) => reader.delimited(),
    readPlain: (reader) => binaryToBase64(reader.delimited()),
  },
} satisfies { [type: string]: Scalar };
