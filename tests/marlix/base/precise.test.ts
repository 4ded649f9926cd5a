/*
 * Checks exact decimal arithmetic on strings. The first test compares Precise with decimal.js on
 * thousands of generated operand pairs; the others pin down what random numbers would rarely hit:
 * ties between doubles, the number of places in a quotient, unreadable operands and changes to
 * `decimals` by hand.
 */
import { Decimal } from 'decimal.js';
import { expect, test } from 'vitest';
import { ExchangeError } from '../../../marlix/base/errors.ts';
import { Precise } from '../../../marlix/base/precise.ts';

/**
 * Writes a zero of either sign as '0' and avoids exponents, to match the form in which Precise
 * gives its results.
 */
const text = (value: Decimal) => (value.isZero() ? '0' : value.toFixed());

test('every operation agrees with decimal.js on short, long, tiny and huge operands', () => {
  // 120 digits hold the sums and products of these operands in full. Rounding down cuts a quotient
  // toward zero, and the modulo mode gives a remainder the sign of the dividend.
  const Exact = Decimal.clone({ precision: 120, rounding: Decimal.ROUND_DOWN, modulo: Decimal.ROUND_DOWN });
  let seed = 20240229;
  // A fixed seed gives the same operands in each run, so a failure can be repeated. The product
  // stays below 2^53 and is therefore exact. The result lies from 0 to `below` - 1.
  const random = (below: number) => (seed = (seed * 48271) % 2147483647) % below;
  // Zeros are made more frequent, and the point may stand before the first digit, so forms like
  // '.05' and '007' occur. One in four is negative, one in eight has an exponent from -15 to 14.
  const operand = () => {
    const digits = Array.from({ length: 1 + random(20) }, () => (random(3) ? random(10) : 0)).join('');
    const point = random(digits.length + 1);
    const fraction = point < digits.length ? `.${digits.slice(point)}` : '';
    const exponent = random(8) ? '' : `e${random(30) - 15}`;
    return `${random(4) ? '' : '-'}${digits.slice(0, point)}${fraction}${exponent}`;
  };

  for (let round = 0; round < 5000; round++) {
    const a = operand();
    // neighbours in the last digit decide comparisons and cancel out in sums
    const b = random(5) ? operand() : new Exact(a).plus(`${random(3) - 1}e-${random(12)}`).toFixed();
    const [x, y] = [new Exact(a), new Exact(b)];
    const actual = {
      add: Precise.stringAdd(a, b),
      sub: Precise.stringSub(a, b),
      mul: Precise.stringMul(a, b),
      div: Precise.stringDiv(a, b),
      mod: Precise.stringMod(a, b),
      min: Precise.stringMin(a, b),
      max: Precise.stringMax(a, b),
      neg: Precise.stringNeg(a),
      abs: Precise.stringAbs(a),
      order: [Precise.stringGt(a, b), Precise.stringGe(a, b), Precise.stringLt(a, b), Precise.stringLe(a, b)],
      equal: Precise.stringEq(a, b),
      number: new Precise(a).toNumber(),
    };
    // Division and modulo by zero give undefined. Adding 0 to the expected number turns -0 into 0,
    // which toEqual tells apart.
    expect(actual, `${a} and ${b}`).toEqual({
      add: text(x.plus(y)),
      sub: text(x.minus(y)),
      mul: text(x.times(y)),
      div: y.isZero() ? undefined : text(x.div(y).toDecimalPlaces(18)),
      mod: y.isZero() ? undefined : text(x.mod(y)),
      min: text(Exact.min(x, y)),
      max: text(Exact.max(x, y)),
      neg: text(x.neg()),
      abs: text(x.abs()),
      order: [x.gt(y), x.gte(y), x.lt(y), x.lte(y)],
      equal: x.eq(y),
      number: Number(a) + 0,
    });
  }
});

// 9007199254740993 lies halfway between two doubles and goes to the even one, ...992; the smallest
// excess tips it to ...994. The last two rows lie just below and just above the middle between -1
// and its neighbour.
test.each([
  ['9007199254740993', 9007199254740992],
  ['9007199254740993.000000000000000001', 9007199254740994],
  ['1'.padEnd(241, '0'), 1e240],
  ['-1.00000000000000011102230246251', -1],
  ['-1.00000000000000011102230246252', -1.0000000000000002],
])('%s becomes the nearest double, %d', (decimal, number) => {
  expect(new Precise(decimal).toNumber()).toBe(number);
});

test('a quotient is cut to the asked number of places, also in front of the point', () => {
  expect(Precise.stringDiv('2', '3', 4)).toBe('0.6666');
  expect(Precise.stringDiv('10', '4', 0)).toBe('2');
  // Places of -2 cut at the hundreds, and toward zero: -12345.678 becomes -12300 and not -12400.
  expect(Precise.stringDiv('-12345.678', '1', -2)).toBe('-12300');
});

// The last one is well formed but far too large, and is refused like the rest. The static methods
// answer with undefined or false, even for a bad operand compared with itself; the constructor
// throws.
test.each([undefined, '', ' ', '-', '.', '1.2.3', '0x10', '1e', 'NaN', 'Infinity', '1e99999999'])(
  'the operand %j gives no value and compares as false',
  (bad) => {
    const values = [
      Precise.stringAdd(bad, '1'),
      Precise.stringMul('1', bad),
      Precise.stringDiv('1', bad),
      Precise.stringMax(bad, '1'),
      Precise.stringNeg(bad),
    ];
    expect(values).toEqual(values.map(() => undefined));
    expect([
      Precise.stringGe(bad, '0'),
      Precise.stringLe('0', bad),
      Precise.stringEq(bad, bad),
    ]).not.toContain(true);
    expect(() => new Precise(bad as string)).toThrow(ExchangeError);
  },
);

test('adapters shift a value by its decimals', () => {
  const price = new Precise('123');
  price.decimals = 2;
  price.reduce();
  expect(String(price)).toBe('1.23');
  // Takes `decimals` from 2 to -3, so the integer 123 is multiplied by 1000.
  price.decimals -= 5;
  expect(String(price)).toBe('123000');
  expect(new Precise('1200')).toMatchObject({ integer: 1200n, decimals: 0 });
  expect(String(new Precise(-5n, 3).or(new Precise(2n, 0)))).toBe('-0.005');
});
