const QUOTE = 34;
const COMMA = 44;
const MINUS = 45;
const POINT = 46;
const ZERO = 48;
const COLON = 58;
const OPEN_LIST = 91;
const BACKSLASH = 92;
const CLOSE_LIST = 93;
const LETTER_F = 102;
const LETTER_N = 110;
const LETTER_T = 116;
const OPEN = 123;
const CLOSE = 125;

/** Stands for every character beyond ASCII: only the text itself tells them apart. */
const OTHER = 127;

const numberCharacters = new Uint8Array(128);
for (const character of '+-.0123456789eE') numberCharacters[character.charCodeAt(0)] = 1;

const powersOfTen = Array.from({ length: 16 }, (_, exponent) => 10 ** exponent);
const unreadable = new SyntaxError('left to the plain way');
const encoder = new TextEncoder();

/** The character codes, which an array gives faster than a text does. */
function codesOf(text: string): Uint8Array {
  const bytes = encoder.encode(text);
  if (bytes.length === text.length) return bytes;
  const codes = new Uint8Array(text.length);
  for (let i = 0; i < codes.length; i++) codes[i] = Math.min(text.charCodeAt(i), OTHER);
  return codes;
}

/** One key after those of its parents: a path through these is the key order of a record met before. */
class Shape {
  readonly rank: number;
  first: Shape | undefined;
  keys: string[] | undefined;
  /** One object with these keys, kept while reading: see `record`. */
  sample: object | undefined;

  constructor(
    readonly parent: Shape | undefined,
    readonly sibling: Shape | undefined,
    readonly start: number,
    readonly length: number,
  ) {
    this.rank = sibling === undefined ? 0 : sibling.rank + 1;
  }
}

/**
 * Reads JSON and keeps numbers as text where they stand directly between a key's colon and a comma or brace, and whole
 * ones beyond 2^53 anywhere. Exchanges answer with thousands of records of the same keys, so keys are compared instead
 * of read again. Whatever this reader is not sure to read as JSON.parse does after the quoting, it refuses.
 */
export class QuotingReader {
  private readonly codes: Uint8Array;
  private readonly root = new Shape(undefined, undefined, 0, 0);
  private readonly members: unknown[] = [];
  private memberCount = 0;
  private at = 0;

  constructor(private readonly text: string) {
    this.codes = codesOf(text);
  }

  read(): unknown {
    const value = this.value();
    if (this.at < this.text.length) this.skipBlanks();
    if (this.at !== this.text.length) throw unreadable;
    return value;
  }

  private skipBlanks(): number {
    for (;;) {
      const code = this.codes[this.at]!;
      if (code !== 32 && code !== 10 && code !== 13 && code !== 9) return code;
      this.at++;
    }
  }

  private value(): unknown {
    const code = this.skipBlanks();
    if (code === QUOTE) return this.string();
    if (code === OPEN) return this.dictionary();
    if (code === OPEN_LIST) return this.list();
    if (code === LETTER_T) return this.word('true', true);
    if (code === LETTER_F) return this.word('false', false);
    if (code === LETTER_N) return this.word('null', null);
    return this.number();
  }

  private word<Value>(word: string, value: Value): Value {
    if (!this.text.startsWith(word, this.at)) throw unreadable;
    this.at += word.length;
    return value;
  }

  /** Reads on while there are digits and gives what they add to the number. */
  private digits(number: number): number {
    const { codes } = this;
    let result = number;
    let digit = codes[this.at]! - ZERO;
    while (digit >= 0 && digit <= 9) {
      result = result * 10 + digit;
      digit = codes[++this.at]! - ZERO;
    }
    return result;
  }

  private number(): number | string {
    const { codes } = this;
    const start = this.at;
    if (codes[start] === MINUS) this.at++;
    const first = this.at;
    const whole = this.digits(0);
    const point = this.at;
    if (codes[point] !== POINT) {
      if (this.isPlainNumber(first, point, point - first)) return codes[start] === MINUS ? -whole : whole;
    } else {
      this.at++;
      const digits = this.digits(whole);
      const places = this.at - point - 1;
      if (places > 0 && this.isPlainNumber(first, point, point - first + places)) {
        const size = digits / powersOfTen[places]!;
        return codes[start] === MINUS ? -size : size;
      }
    }
    while (numberCharacters[codes[this.at]!] === 1) this.at++;
    const text = this.text.slice(start, this.at);
    const number = JSON.parse(text);
    const isWhole = this.at === point;
    return isWhole && !Number.isSafeInteger(number) ? text : number;
  }

  /** So few digits make an exact integer, and its quotient by a power of ten is the nearest double. */
  private isPlainNumber(first: number, point: number, digitCount: number): boolean {
    const hasLeadingZero = point - first > 1 && this.codes[first] === ZERO;
    return (
      point > first && digitCount <= 15 && !hasLeadingZero && numberCharacters[this.codes[this.at]!] !== 1
    );
  }

  /** The place after the closing quote. */
  private endOfString(start: number): number {
    const { codes } = this;
    let end = start;
    let code = codes[end]!;
    while (code !== QUOTE && code !== BACKSLASH && code >= 32) code = codes[++end]!;
    return code === QUOTE ? end + 1 : -1;
  }

  private string(): string {
    const start = this.at + 1;
    const end = this.endOfString(start);
    if (end < 0) return this.escapedString(start);
    this.at = end;
    return this.text.slice(start, end - 1);
  }

  private escapedString(start: number): string {
    const { codes } = this;
    let end = start;
    while (codes[end] !== QUOTE) {
      end += codes[end] === BACKSLASH ? 2 : 1;
      if (end >= codes.length) throw unreadable;
    }
    this.at = end + 1;
    return JSON.parse(this.text.slice(start - 1, this.at));
  }

  private list(): unknown[] {
    const items: unknown[] = [];
    this.at++;
    if (this.skipBlanks() === CLOSE_LIST) {
      this.at++;
      return items;
    }
    for (;;) {
      items.push(this.value());
      const code = this.skipBlanks();
      this.at++;
      if (code === CLOSE_LIST) return items;
      if (code !== COMMA) throw unreadable;
    }
  }

  private dictionary(): object {
    this.at++;
    if (this.skipBlanks() === CLOSE) {
      this.at++;
      return {};
    }
    const firstMember = this.memberCount;
    let shape = this.root;
    for (;;) {
      if (this.skipBlanks() !== QUOTE) throw unreadable;
      shape = this.key(shape);
      const code = this.member();
      if (code === CLOSE) return this.record(shape, firstMember);
      if (code !== COMMA) throw unreadable;
    }
  }

  private key(previous: Shape): Shape {
    const { codes } = this;
    const start = this.at + 1;
    for (let shape = previous.first; shape !== undefined; shape = shape.sibling) {
      let same = 0;
      while (same < shape.length && codes[shape.start + same] === codes[start + same]) same++;
      if (same < shape.length) continue;
      this.at = start + same;
      return shape;
    }
    const end = this.endOfString(start);
    if (end < 0 || codes.subarray(start, end).includes(OTHER)) throw unreadable;
    this.at = end;
    const { first } = previous;
    // where every record has a key of its own, there is no use in remembering them all
    const sibling = first && first.rank < 16 ? first : undefined;
    previous.first = new Shape(previous, sibling, start, end - start);
    return previous.first;
  }

  /** Keeps the value after a key and gives the code that follows it. */
  private member(): number {
    const { codes } = this;
    if (codes[this.at] === COLON) {
      const start = ++this.at;
      let end = start;
      while (numberCharacters[codes[end]!] === 1) end++;
      const code = codes[end]!;
      if (end > start && (code === COMMA || code === CLOSE)) {
        this.members[this.memberCount++] = this.text.slice(start, end);
        this.at = end + 1;
        return code;
      }
    } else {
      if (this.skipBlanks() !== COLON) throw unreadable;
      this.at++;
    }
    const value = this.value();
    this.members[this.memberCount++] = value;
    const code = this.skipBlanks();
    this.at++;
    return code;
  }

  private keysOf(last: Shape): string[] {
    const keys: string[] = [];
    for (let shape = last; shape.parent !== undefined; shape = shape.parent) {
      keys.push(this.text.slice(shape.start, shape.start + shape.length - 1));
    }
    if (keys.includes('__proto__')) throw unreadable;
    return keys.toReversed();
  }

  private record(shape: Shape, firstMember: number): object {
    const { members } = this;
    if (shape.keys === undefined) shape.keys = this.keysOf(shape);
    // The engine turns objects that get more than 16 keys by assignment into slow hash tables, unless it has met one
    // with the same keys that was made at once. Beyond 100 keys it is a dictionary of names, which hardly comes twice.
    else if (shape.sample === undefined && shape.keys.length <= 100) {
      shape.sample = Object.fromEntries(shape.keys.map((key) => [key, '']));
    }
    const { keys } = shape;
    const record: { [key: string]: unknown } = {};
    for (let i = 0; i < keys.length; i++) record[keys[i]!] = members[firstMember + i];
    this.memberCount = firstMember;
    return record;
  }
}
