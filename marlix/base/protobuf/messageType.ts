import type { Dict } from '../records.ts';
import { binaryToBase64 } from '../support/encoding.ts';
import { hasProps, isDictionary } from '../support/types.ts';
import { readFields } from './decoding.ts';
import { fieldOf, type Field, type FieldRow } from './fields.ts';
import { DELIMITED, Reader } from './reader.ts';
import type { LongForm } from './scalars.ts';
import { Writer } from './writer.ts';

export interface ConversionOptions {
  longs?: LongForm;
  /** Bytes as Base64. */
  base64?: boolean;
  /** Shows absent singular scalars with their defaults, and absent lists as empty. */
  defaults?: boolean;
  /** Shows absent lists as empty. */
  arrays?: boolean;
  /** Names the present member of each one-of. */
  oneofs?: boolean;
}

const NO_ELEMENTS = Object.freeze([]);

/**
 * A proto3 message type, driven by its table. A message's own properties are its present fields, whatever their
 * values; an absent field reports its default, which the message inherits. 64-bit integers are bigints.
 */
export class MessageType {
  readonly name: string;
  /** In the order of the table. */
  readonly fields: Field<MessageType>[];
  /** In the order of a plain record: lists first, then by number. */
  readonly shownFields: Field<MessageType>[];
  readonly fieldsByNumber: (Field<MessageType> | undefined)[] = [];
  private readonly absentFields: Dict = {};

  constructor(name: string, table: readonly FieldRow<MessageType>[]) {
    this.name = name;
    this.fields = table.map((row) => fieldOf(row, table));
    this.shownFields = this.fields.toSorted((a, b) => +b.isRepeated - +a.isRepeated || a.number - b.number);
    for (const [place, field] of this.shownFields.entries()) {
      field.place = place;
      this.fieldsByNumber[field.number] = field;
      const value = field.isRepeated ? NO_ELEMENTS : field.oneof ? undefined : field.scalar?.defaultValue;
      Object.defineProperty(this.absentFields, field.name, { value, writable: true });
    }
    for (const oneof of new Set(this.fields.filter(({ rivals }) => rivals).map((field) => field.oneof!))) {
      const members = this.fields.filter((field) => field.oneof === oneof).map((field) => field.name);
      defineOneof(this.absentFields, oneof, members);
    }
  }

  create(values: Dict = {}): Dict {
    const message = Object.create(this.absentFields);
    for (const [name, value] of Object.entries(values)) if (hasProps(value)) message[name] = value;
    return message;
  }

  /** Writes every present field, also one that holds its default; `finish()` of the result gives the bytes. */
  encode(message: Dict, writer = new Writer()): Writer {
    for (const field of this.fields.toSorted((a, b) => a.number - b.number)) {
      if (!isPresent(message, field.name)) continue;
      const values: unknown[] = field.isRepeated ? message[field.name] : [message[field.name]];
      if (!field.isPacked) {
        for (const value of values)
          writeValue(field, value, writer.varint(field.number * 8 + field.wireType));
      } else if (values.length > 0) {
        const packed = new Writer();
        for (const value of values) writeValue(field, value, packed);
        writer.varint(field.number * 8 + DELIMITED).delimited(packed.finish());
      }
    }
    return writer;
  }

  encodeDelimited(message: Dict, writer = new Writer()): Writer {
    return writer.delimited(this.encode(message).finish());
  }

  /** Skips unknown fields and those of another wire type; malformed input raises a `RangeError`. */
  decode(input: Reader | Uint8Array, length?: number, endKey?: number): Dict {
    const reader = readerOf(input);
    const end = length === undefined ? reader.bytes.length : reader.endAfter(length);
    return readFields(this, reader, end, false, undefined, endKey);
  }

  decodeDelimited(input: Reader | Uint8Array): Dict {
    const reader = readerOf(input);
    return this.decode(reader, reader.uint32());
  }

  /** What `toJSON` makes of the decoded message, in one pass: for the frames of a stream. */
  decodeToJSON(bytes: Uint8Array): Dict {
    return readFields(this, new Reader(bytes), bytes.length, true);
  }

  /** The first fault of the record, if it has one. */
  verify(record: unknown): string | undefined {
    if (!isDictionary(record)) return 'object expected';
    const chosen = new Set<string>();
    for (const { name, scalar, type, oneof, isRepeated } of this.fields) {
      if (!isPresent(record, name)) continue;
      if (oneof !== undefined && chosen.has(oneof)) return `${oneof}: multiple values`;
      if (oneof !== undefined) chosen.add(oneof);
      if (isRepeated && !Array.isArray(record[name])) return `${name}: array expected`;
      for (const value of isRepeated ? record[name] : [record[name]]) {
        if (scalar && !scalar.fits(value)) return `${name}: ${scalar.expected} expected`;
        const fault = type?.verify(value);
        if (fault !== undefined) return `${name}.${fault}`;
      }
    }
    return undefined;
  }

  /** A message of the record's fields, each converted to its type. */
  fromObject(record: Dict): Dict {
    if (Object.getPrototypeOf(record) === this.absentFields) return record;
    const message = this.create();
    for (const { name, scalar, type, isRepeated } of this.fields) {
      if (!isPresent(record, name)) continue;
      const convert = (value: unknown) => {
        if (type === undefined) return scalar.convert(value);
        if (isDictionary(value)) return type.fromObject(value);
        throw new TypeError(`.${this.name}.${name}: object expected`);
      };
      const given = record[name];
      if (isRepeated && !Array.isArray(given)) throw new TypeError(`.${this.name}.${name}: array expected`);
      message[name] = isRepeated ? given.map(convert) : convert(given);
    }
    return message;
  }

  toObject(message: Dict, options: ConversionOptions = {}): Dict {
    const record: Dict = {};
    for (const { name, scalar, type, oneof, isRepeated } of this.shownFields) {
      const show = (value: any) =>
        type ? type.toObject(value, options) : inForm(scalar.convert(value), options);
      if (isRepeated) {
        const list: unknown[] = message[name] ?? [];
        if (list.length > 0 || options.arrays || options.defaults) record[name] = list.map(show);
      } else if (isPresent(message, name)) {
        record[name] = show(message[name]);
        if (options.oneofs && oneof !== undefined) record[oneof] = name;
      } else if (options.defaults && scalar && oneof === undefined) {
        record[name] = show(scalar.defaultValue);
      }
    }
    return record;
  }

  /** The present fields in a form that JSON carries without loss. */
  toJSON(message: Dict): Dict {
    return this.toObject(message, { longs: 'text', base64: true });
  }

  getTypeUrl(prefix = 'type.googleapis.com'): string {
    return `${prefix}/${this.name}`;
  }
}

/** A one-of reads as the name of its present member; a name that is assigned to it removes the others. */
function defineOneof(prototype: Dict, oneof: string, members: string[]): void {
  Object.defineProperty(prototype, oneof, {
    get(this: Dict) {
      return members.find((member) => isPresent(this, member));
    },
    set(this: Dict, kept: string) {
      for (const member of members) if (member !== kept) delete this[member];
    },
  });
}

function writeValue({ scalar, type }: Field<MessageType>, value: any, writer: Writer): void {
  if (type) type.encodeDelimited(value, writer);
  else scalar.write(writer, scalar.convert(value));
}

function inForm(value: unknown, { longs, base64 }: ConversionOptions): unknown {
  if (typeof value === 'bigint' && longs !== undefined)
    return longs === 'text' ? String(value) : Number(value);
  return value instanceof Uint8Array && base64 ? binaryToBase64(value) : value;
}

const isPresent = (message: Dict, name: string) => Object.hasOwn(message, name) && hasProps(message[name]);
const readerOf = (input: Reader | Uint8Array) => (input instanceof Reader ? input : new Reader(input));
