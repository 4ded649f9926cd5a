// Frames in Simple Binary Encoding: paradex.
import { Precise } from '../../base/precise.ts';
import type { Dict } from '../../base/records.ts';

// A frame is a header, a block of fields at fixed places, lists of entries, and texts. All integers are little-endian.

/** Reads a field of the block, or of the entry, that begins there. */
type Field = (view: DataView, start: number) => unknown;
type Fields = { [name: string]: Field };

/** What the frames of one template hold. */
export interface BinaryLayout {
  /** The channel whose records they are. */
  channel: string;
  block: Fields;
  /** The lists, in their order; those under one name become one. */
  lists?: { [name: string]: Fields[] };
  /** The texts, in their order. The last ones may be missing. */
  texts: string[];
}

/** Block length, template, schema and version, in two bytes each. */
const HEADER = 8;
const NONE = -(2n ** 63n);
const decoder = new TextDecoder();

const longAt =
  (place: number, read: (value: bigint) => unknown): Field =>
  (view, start) => {
    const value = view.getBigInt64(start + place, true);
    return value === NONE ? undefined : read(value);
  };

export const integerAt = (place: number): Field => longAt(place, Number);

/** A number with eight decimals, as text. */
export const decimalAt = (place: number): Field => longAt(place, (value) => new Precise(value, 8).toString());

/** Microseconds, as milliseconds. */
export const timeAt = (place: number): Field => longAt(place, (value) => Number(value / 1000n));

export const shortAt =
  (place: number): Field =>
  (view, start) =>
    view.getInt16(start + place, true);

/** One of the words, by its number. */
export const wordAt =
  (place: number, words: { [number: number]: string }): Field =>
  (view, start) =>
    words[view.getUint8(start + place)];

/** The frame's record and its channel; nothing where no layout tells how to read it. */
export function readBinaryFrame(
  bytes: Uint8Array,
  layouts: { [template: number]: BinaryLayout },
): { channel: string; data: Dict } | undefined {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const layout = layouts[view.getUint16(2, true)];
  if (!layout) return undefined;
  const data = readFields(layout.block, view, HEADER);
  // Later versions append fields to a block or an entry: its length tells where the next one begins.
  let place = HEADER + view.getUint16(0, true);
  for (const [name, lists] of Object.entries(layout.lists ?? {})) {
    data[name] = lists.flatMap((fields) => {
      const [length, count] = [view.getUint16(place, true), view.getUint16(place + 2, true)];
      const first = place + 4;
      place = first + length * count;
      return Array.from({ length: count }, (_, entry) => readFields(fields, view, first + entry * length));
    });
  }
  for (const name of layout.texts) {
    if (place >= bytes.length) break;
    const start = place + 1;
    place = start + bytes[place]!;
    data[name] = decoder.decode(bytes.subarray(start, place));
  }
  return { channel: layout.channel, data };
}

const readFields = (fields: Fields, view: DataView, start: number): Dict =>
  Object.fromEntries(Object.entries(fields).map(([name, read]) => [name, read(view, start)]));
