export const VARINT = 0;
export const FIXED64 = 1;
export const DELIMITED = 2;
export const GROUP_START = 3;
export const GROUP_END = 4;
export const FIXED32 = 5;

const LONGEST_VARINT = 10;
/** Up to here, putting a text together by hand is faster than a call of the decoder. */
const SHORT_TEXT = 24;
const decoder = new TextDecoder('utf-8', { ignoreBOM: true });
const { fromCharCode } = String;

export const malformed = (fault: string) => new RangeError(`malformed protobuf message: ${fault}`);

/** Reads the values of the protobuf wire format, one after the other. */
export class Reader {
  readonly bytes: Uint8Array;
  position = 0;

  constructor(bytes: Uint8Array) {
    this.bytes = bytes;
  }

  /** The low 32 bits of a varint. */
  uint32(): number {
    let byte = this.byte();
    if (byte < 0x80) return byte;
    let value = byte & 0x7f;
    for (let count = 1; count < LONGEST_VARINT; count++) {
      byte = this.byte();
      if (count < 5) value |= (byte & 0x7f) << (7 * count);
      if (byte < 0x80) return value >>> 0;
    }
    throw malformed('a number is too long');
  }

  /** A whole varint: a number while that is certain to be exact, as times are, and a bigint beyond. */
  uint64(): number | bigint {
    let value = 0;
    for (let scale = 1; scale < 2 ** 49; scale *= 0x80) {
      const byte = this.byte();
      value += (byte & 0x7f) * scale;
      if (byte < 0x80) return value;
    }
    let wide = BigInt(value);
    for (let shift = 49n; shift < 7 * LONGEST_VARINT; shift += 7n) {
      const byte = this.byte();
      wide |= BigInt(byte & 0x7f) << shift;
      if (byte < 0x80) return BigInt.asUintN(64, wide);
    }
    throw malformed('a number is too long');
  }

  fixed32(): number {
    return (this.byte() | (this.byte() << 8) | (this.byte() << 16) | (this.byte() << 24)) >>> 0;
  }

  /** A copy of the bytes behind a length. */
  delimited(): Uint8Array {
    const end = this.endAfter(this.uint32());
    const copy = Uint8Array.from(this.bytes.subarray(this.position, end));
    this.position = end;
    return copy;
  }

  string(): string {
    const end = this.endAfter(this.uint32());
    const { bytes, position } = this;
    this.position = end;
    return shortAscii(bytes, position, end) ?? decoder.decode(bytes.subarray(position, end));
  }

  /** The position behind so many further bytes. */
  endAfter(length: number): number {
    const end = this.position + length;
    if (end > this.bytes.length) throw malformed('a length runs past the end');
    return end;
  }

  /** Passes over the value that follows a key of this wire type; a group with all that it holds. */
  skip(wireType: number): void {
    for (let depth = 0; ; wireType = this.uint32() & 7) {
      if (wireType === VARINT) this.uint32();
      else if (wireType === FIXED64) this.position = this.endAfter(8);
      else if (wireType === DELIMITED) this.position = this.endAfter(this.uint32());
      else if (wireType === FIXED32) this.position = this.endAfter(4);
      else if (wireType === GROUP_START) depth++;
      else if (wireType === GROUP_END && depth > 0) depth--;
      else throw malformed(`unexpected wire type ${wireType}`);
      if (depth === 0) return;
    }
  }

  private byte(): number {
    if (this.position >= this.bytes.length) throw malformed('it ends inside a field');
    return this.bytes[this.position++]!;
  }
}

function shortAscii(bytes: Uint8Array, start: number, end: number): string | undefined {
  if (end - start > SHORT_TEXT) return undefined;
  for (let at = start; at < end; at++) if (bytes[at]! >= 0x80) return undefined;
  let text = '';
  let at = start;
  for (; at + 4 <= end; at += 4)
    text += fromCharCode(bytes[at]!, bytes[at + 1]!, bytes[at + 2]!, bytes[at + 3]!);
  for (; at < end; at++) text += fromCharCode(bytes[at]!);
  return text;
}
