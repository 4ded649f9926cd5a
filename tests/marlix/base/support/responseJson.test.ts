import { expect, test } from 'vitest';
import { parseJson, parseQuotingNumbers, quoteNumbers } from '../../../../marlix/base/support/index.ts';
import { QuotingReader } from '../../../../marlix/base/support/quotingReader.ts';

test('a number stays text directly after its key, and a long integer anywhere', () => {
  const text =
    '{"a":1.50,"b":[1,0.12345678901234568,9007199254740993],"c": 3,"d":-2e-8,"e": -12345678901234567 }';
  const expected = {
    a: '1.50',
    b: [1, 0.12345678901234568, '9007199254740993'],
    c: 3,
    d: '-2e-8',
    e: '-12345678901234567',
  };
  expect(parseJson(text)).toEqual(expected);
  expect(parseQuotingNumbers(`[${Array(100).fill(text).join()}]`)).toEqual(
    Array.from({ length: 100 }, () => expected),
  );
  expect(parseJson(text, false)).toMatchObject({ a: 1.5, c: 3, d: -2e-8 });
  expect(['5', '<html>', '{"a":', '', undefined].map((other) => parseJson(other))).toEqual(
    Array(5).fill(undefined),
  );
});

test.each([1, 100])('JSON inside a text stays as it is, in a list of %d', (length) => {
  const record = {
    inner: JSON.stringify({ id: 5, deeper: '{"a":1}' }),
    odd: ':5, 12345678901234567 ',
    'key\\': 7,
  };
  const records = Array.from({ length }, () => record);
  expect(parseJson(JSON.stringify(records))).toEqual(records.map(() => ({ ...record, 'key\\': '7' })));
});

// Spellings on which a hand-written reader and the plain quoting could part ways.
const split = (list: string) => list.split(' ');
const numbers = split('0 -0 1.50 -2e-8 007 +5 1. .5 - 1-2 -0.1 12345678901234567890 --1 true nul');
const moreNumbers = split('0.1234567890123456889 123456789012345 1234567890.12345 1e400 null');
const texts = ['"a\tb"', ...split(String.raw`"" "a" ":5," "x:1," "\":5," "a\/b" "\u00e9" "é中" "\\" "\x"`)];
const commonKeys = split('"a" "b" "c" "10" "2"');
const oddKeys = split(String.raw`"é" "ü" "a\n" ":1," "__proto__"`);

const attempt = (read: () => unknown) => {
  try {
    // the text shows the order of the keys as well
    return JSON.stringify(read(), (_key, value) => (Object.is(value, -0) ? 'minus zero' : value));
  } catch {
    return 'refused';
  }
};

test('the fast reader gives what parsing the quoted text gives, or refuses', () => {
  let seed = 5;
  const random = () => (seed = (seed * 48271) % 2147483647) / 2147483647;
  const pick = (list: string[]) => list[Math.floor(random() * list.length)]!;
  const gap = () => (random() < 0.03 ? pick([' ', '\n', '\u00a0']) : '');
  const write = (depth: number): string => {
    const kind = random();
    if (depth === 0 || kind < 0.3) return pick([numbers, moreNumbers, texts][Math.floor(random() * 3)]!);
    const items = Array.from({ length: Math.floor(random() * 5) }, () => {
      const item = gap() + write(depth - 1) + gap();
      return kind < 0.7 ? `${pick(random() < 0.95 ? commonKeys : oddKeys)}${gap()}:${item}` : item;
    });
    return kind < 0.7 ? `{${items.join()}}` : `[${items.join()}]`;
  };
  let read = 0;
  for (let i = 0; i < 30_000; i++) {
    const text = write(4);
    const own = attempt(() => new QuotingReader(text).read());
    if (own === 'refused') continue;
    read++;
    expect([text, own]).toEqual([text, attempt(() => JSON.parse(quoteNumbers(text)))]);
  }
  expect(read).toBeGreaterThan(5000);
});
