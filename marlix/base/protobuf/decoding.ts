import type { Dict } from '../records.ts';
import type { Field } from './fields.ts';
import { DELIMITED, malformed, type Reader } from './reader.ts';

/** What decoding needs of a message type. */
interface Layout {
  fieldsByNumber: (Field<Layout> | undefined)[];
  shownFields: Field<Layout>[];
  create(): Dict;
}

/**
 * Reads fields up to the position `end`: into a message, or with `isPlain` straight into the record that `toJSON`
 * would make of it. `held` is what an earlier occurrence gave; the new fields are merged into it.
 */
export function readFields(
  type: Layout,
  reader: Reader,
  end: number,
  isPlain: boolean,
  held?: Dict,
  endKey?: number,
): Dict {
  const message = held ?? (isPlain ? {} : type.create());
  let mayHoldMember = held !== undefined;
  let isInOrder = held === undefined;
  let lastPlace = 0;
  while (reader.position < end) {
    const key = reader.uint32();
    if (key === endKey) return message;
    const field = type.fieldsByNumber[key >>> 3];
    const wireType = key & 7;
    const isPacked = wireType === DELIMITED && field?.isPacked === true;
    if (field === undefined || (wireType !== field.wireType && !isPacked)) {
      reader.skip(wireType);
      continue;
    }
    if (field.place < lastPlace) isInOrder = false;
    lastPlace = field.place;
    if (field.rivals !== undefined) {
      if (mayHoldMember) for (const rival of field.rivals) delete message[rival];
      mayHoldMember = true;
    }
    if (isPacked) {
      const listEnd = reader.endAfter(reader.uint32());
      while (reader.position < listEnd) append(message, field, readValue(field, reader, isPlain));
      checkEnd(reader, listEnd);
    } else if (field.isRepeated) {
      append(message, field, readValue(field, reader, isPlain));
    } else {
      message[field.name] = readValue(field, reader, isPlain, field.type && message[field.name]);
    }
  }
  checkEnd(reader, end);
  return isInOrder || !isPlain ? message : inOrder(type, message);
}

function readValue({ scalar, type }: Field<Layout>, reader: Reader, isPlain: boolean, held?: Dict): unknown {
  if (type !== undefined) return readFields(type, reader, reader.endAfter(reader.uint32()), isPlain, held);
  return isPlain && scalar.readPlain ? scalar.readPlain(reader) : scalar.read(reader);
}

function append(message: Dict, { name }: Field<Layout>, element: unknown): void {
  const list = message[name];
  // The empty list of an absent field is shared by all messages of the type.
  if (list === undefined || list.length === 0) message[name] = [element];
  else list.push(element);
}

function checkEnd(reader: Reader, end: number): void {
  if (reader.position > end) throw malformed('a value runs past the length that holds it');
}

const inOrder = ({ shownFields }: Layout, record: Dict): Dict =>
  Object.fromEntries(
    shownFields.filter(({ name }) => name in record).map(({ name }) => [name, record[name]]),
  );
