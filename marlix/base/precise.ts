import { ExchangeError } from './errors.ts';

type Text = string | undefined;

const DECIMAL_POINT = 46;
const MINUS = 45;
const ZERO = 48;
/** The powers of ten that a double holds exactly. */
const POWERS_OF_TEN = Array.from({ length: 23 }, (_, exponent) => Number(`1e${exponent}`));
/** Looking one up is many times faster than working it out. */
const BIG_POWERS_OF_TEN = Array.from({ length: 64 }, (_, exponent) => 10n ** BigInt(exponent));
/** Decimals of up to 15 digits survive the way into a double and back. */
const SHORT_LIMIT = 1e15;
/** What quotients look like: they are read without the groups of the general form. */
const PLAIN_FRACTION = /^-?\d+\.\d+$/;
/** Longer exponents belong to no amount, and their digits would fill the memory. */
const DECIMAL_TEXT = /^\s*([+-]?)(?=\.?\d)(\d*)(?:\.(\d*))?(?:e([+-]?0*\d{1,4}))?\s*$/i;

/**
 * An exact decimal number: `integer` x 10 to the power of minus `decimals`.
 *
 * The static operations take and give decimal text. An operand that is missing or no number gives no value, and
 * false in comparisons; the types promise text for text, which holds for operands that are numbers.
 */
export class Precise {
  integer: bigint;
  decimals: number;

  constructor(text: string);
  constructor(integer: bigint, decimals: number);
  constructor(value: string | bigint, decimals = 0) {
    const parts = typeof value === 'bigint' ? { integer: value, decimals } : read(value);
    if (!parts) throw new ExchangeError(`"${value}" is no decimal number`);
    this.integer = parts.integer;
    this.decimals = parts.decimals;
  }

  /** The number in the text; nothing where there is none. */
  static parse(text: Text): Precise | undefined {
    const parts = read(text);
    return parts && new Precise(parts.integer, parts.decimals);
  }

  mul(other: Precise): Precise {
    return new Precise(this.integer * other.integer, this.decimals + other.decimals);
  }

  /** The quotient with exactly `precision` decimals, cut toward zero. */
  div(other: Precise, precision = 18): Precise {
    const shift = precision - this.decimals + other.decimals;
    const numerator = shift < 0 ? this.integer / powerOfTen(-shift) : this.integer * powerOfTen(shift);
    return new Precise(numerator / other.integer, precision);
  }

  add(other: Precise): Precise {
    const decimals = Math.max(this.decimals, other.decimals);
    return new Precise(scaled(this, decimals) + scaled(other, decimals), decimals);
  }

  sub(other: Precise): Precise {
    const decimals = Math.max(this.decimals, other.decimals);
    return new Precise(scaled(this, decimals) - scaled(other, decimals), decimals);
  }

  /** The remainder, with the sign of this value. */
  mod(other: Precise): Precise {
    const decimals = Math.max(this.decimals, other.decimals);
    return new Precise(scaled(this, decimals) % scaled(other, decimals), decimals);
  }

  abs(): Precise {
    return this.integer < 0n ? this.neg() : new Precise(this.integer, this.decimals);
  }

  neg(): Precise {
    return new Precise(-this.integer, this.decimals);
  }

  /** The bitwise OR of the two integers at this value's decimals. */
  or(other: Precise): Precise {
    return new Precise(this.integer | other.integer, this.decimals);
  }

  min(other: Precise): Precise {
    return this.lt(other) ? this : other;
  }

  max(other: Precise): Precise {
    return this.gt(other) ? this : other;
  }

  gt(other: Precise): boolean {
    return this.sub(other).integer > 0n;
  }

  ge(other: Precise): boolean {
    return this.sub(other).integer >= 0n;
  }

  lt(other: Precise): boolean {
    return other.gt(this);
  }

  le(other: Precise): boolean {
    return other.ge(this);
  }

  /** Strips trailing zeros from `integer`, in place; `decimals` may fall below zero. */
  reduce(): void {
    if (this.integer === 0n) {
      this.decimals = 0;
    } else if (this.integer % 10n === 0n) {
      const digits = String(this.integer);
      let end = digits.length;
      while (digits.charCodeAt(end - 1) === ZERO) end--;
      this.integer = BigInt(digits.slice(0, end));
      this.decimals -= digits.length - end;
    }
  }

  equals(other: Precise): boolean {
    this.reduce();
    other.reduce();
    return this.decimals === other.decimals && this.integer === other.integer;
  }

  /** The nearest double. */
  toNumber(): number {
    const { integer, decimals } = this;
    if (decimals >= 0 && decimals <= 30) {
      // With so many binary places, what the division cuts off cannot decide the rounding.
      const number = Number((integer << 256n) / powerOfTen(decimals)) * 2 ** -256;
      if (Number.isFinite(number)) return number;
    }
    return Number(`${integer}e${-decimals}`);
  }

  /** Plain decimal text: no exponent, no trailing fractional zeros. */
  toString(): string {
    this.reduce();
    return write(this);
  }

  static stringMul(a: string, b: string): string;
  static stringMul(a: Text, b: Text): Text;
  static stringMul(a: Text, b: Text): Text {
    const x = readShort(a);
    const decimals = shortDecimals;
    const y = readShort(b);
    return writeShort(x * y, decimals + shortDecimals) ?? calculate(a, b, (left, right) => left.mul(right));
  }

  static stringAdd(a: string, b: string): string;
  static stringAdd(a: Text, b: Text): Text;
  static stringAdd(a: Text, b: Text): Text {
    return addShort(a, b, 1) ?? calculate(a, b, (left, right) => left.add(right));
  }

  static stringSub(a: string, b: string): string;
  static stringSub(a: Text, b: Text): Text;
  static stringSub(a: Text, b: Text): Text {
    return addShort(a, b, -1) ?? calculate(a, b, (left, right) => left.sub(right));
  }

  /** Gives no value for a zero divisor. */
  static stringDiv(a: Text, b: Text, precision = 18): Text {
    return calculate(a, b, (left, right) => (right.integer === 0n ? undefined : left.div(right, precision)));
  }

  /** Gives no value for a zero divisor. */
  static stringMod(a: Text, b: Text): Text {
    return calculate(a, b, (left, right) => (right.integer === 0n ? undefined : left.mod(right)));
  }

  static stringOr(a: string, b: string): string;
  static stringOr(a: Text, b: Text): Text;
  static stringOr(a: Text, b: Text): Text {
    return calculate(a, b, (left, right) => left.or(right));
  }

  static stringMin(a: string, b: string): string;
  static stringMin(a: Text, b: Text): Text;
  static stringMin(a: Text, b: Text): Text {
    return calculate(a, b, (left, right) => left.min(right));
  }

  static stringMax(a: string, b: string): string;
  static stringMax(a: Text, b: Text): Text;
  static stringMax(a: Text, b: Text): Text {
    return calculate(a, b, (left, right) => left.max(right));
  }

  static stringAbs(a: string): string;
  static stringAbs(a: Text): Text;
  static stringAbs(a: Text): Text {
    return Precise.parse(a)?.abs().toString();
  }

  static stringNeg(a: string): string;
  static stringNeg(a: Text): Text;
  static stringNeg(a: Text): Text {
    return Precise.parse(a)?.neg().toString();
  }

  static stringEquals(a: Text, b: Text): boolean {
    return compare(a, b) === 0;
  }

  static stringEq(a: Text, b: Text): boolean {
    return compare(a, b) === 0;
  }

  static stringGt(a: Text, b: Text): boolean {
    return compare(a, b) > 0;
  }

  static stringGe(a: Text, b: Text): boolean {
    return compare(a, b) >= 0;
  }

  static stringLt(a: Text, b: Text): boolean {
    return compare(a, b) < 0;
  }

  static stringLe(a: Text, b: Text): boolean {
    return compare(a, b) <= 0;
  }
}

function powerOfTen(exponent: number): bigint {
  return BIG_POWERS_OF_TEN[exponent] ?? 10n ** BigInt(exponent);
}

function scaled(value: Precise, decimals: number): bigint {
  return value.decimals === decimals ? value.integer : value.integer * powerOfTen(decimals - value.decimals);
}

function read(text: Text): { integer: bigint; decimals: number } | undefined {
  const short = readShort(text);
  if (!Number.isNaN(short)) return { integer: BigInt(short), decimals: shortDecimals };
  if (text === undefined) return undefined;
  if (typeof text === 'string' && PLAIN_FRACTION.test(text)) {
    const point = text.indexOf('.');
    return {
      integer: BigInt(text.slice(0, point) + text.slice(point + 1)),
      decimals: text.length - point - 1,
    };
  }
  const match = DECIMAL_TEXT.exec(text);
  if (!match) return undefined;
  const [, sign, whole, fraction = '', exponent = '0'] = match;
  return { integer: BigInt(`${sign}${whole}${fraction}`), decimals: fraction.length - Number(exponent) };
}

function calculate(a: Text, b: Text, operation: (a: Precise, b: Precise) => Precise | undefined): Text {
  const left = Precise.parse(a);
  const right = Precise.parse(b);
  const result = left && right && operation(left, right);
  return result && write(result);
}

function write({ integer, decimals }: Precise): string {
  if (integer === 0n) return '0';
  if (decimals <= 0) return `${integer}${'0'.repeat(-decimals)}`;
  const digits = String(integer < 0n ? -integer : integer).padStart(decimals + 1, '0');
  const point = digits.length - decimals;
  let end = digits.length;
  while (end > point && digits.charCodeAt(end - 1) === ZERO) end--;
  const whole = (integer < 0n ? '-' : '') + digits.slice(0, point);
  return end > point ? `${whole}.${digits.slice(point, end)}` : whole;
}

/** Negative, zero or positive as a is less than, equal to or greater than b; NaN when one is missing. */
function compare(a: Text, b: Text): number {
  const x = readShort(a) / POWERS_OF_TEN[shortDecimals]!;
  const difference = x - readShort(b) / POWERS_OF_TEN[shortDecimals]!;
  if (!Number.isNaN(difference)) return difference;
  const left = Precise.parse(a);
  const right = Precise.parse(b);
  return left && right ? Number(left.sub(right).integer) : NaN;
}

/** The decimals of the text that `readShort` read last: a second result without an object. */
let shortDecimals = 0;

/** The digits of a short plain decimal as an integer, or NaN for all other text. */
function readShort(text: Text): number {
  if (typeof text !== 'string' || text.length > 16) return NaN;
  const start = text.charCodeAt(0) === MINUS ? 1 : 0;
  if (text.length === start) return NaN;
  let integer = 0;
  let point = 0;
  for (let index = start; index < text.length; index++) {
    const code = text.charCodeAt(index);
    const digit = code - ZERO;
    if (digit >= 0 && digit <= 9) integer = integer * 10 + digit;
    else if (code === DECIMAL_POINT && !point && index > start) point = index;
    else return NaN;
  }
  if (integer >= SHORT_LIMIT) return NaN;
  shortDecimals = point && text.length - point - 1;
  return start ? -integer : integer;
}

/** The text of integer x 10 to the power of minus decimals, or nothing where a double would not write it exactly. */
function writeShort(integer: number, decimals: number): Text {
  if (!(Math.abs(integer) < SHORT_LIMIT)) return undefined;
  const value = integer / POWERS_OF_TEN[decimals]!;
  // Below this, a double writes itself with an exponent.
  return Math.abs(value) >= 1e-6 || value === 0 ? String(value) : undefined;
}

/** An operand that grows out of the exact range here can no longer bring the sum back into the short one. */
function addShort(a: Text, b: Text, sign: 1 | -1): Text {
  const x = readShort(a);
  const xDecimals = shortDecimals;
  const y = readShort(b) * sign;
  const decimals = Math.max(xDecimals, shortDecimals);
  const sum = x * POWERS_OF_TEN[decimals - xDecimals]! + y * POWERS_OF_TEN[decimals - shortDecimals]!;
  return writeShort(sum, decimals);
}
