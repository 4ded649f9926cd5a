import { expect, test } from 'vitest';
import { pieceName } from '../../scripts/library.mjs';

test.each([
  ['/home/me/marlix/marlix/', '/'],
  ['C:\\Users\\Jörg Groß\\marlix\\marlix\\', '\\'],
])('built pieces have the same names in %s', (folder, separator) => {
  const nameOf = (...sources: string[]) =>
    pieceName({ moduleIds: sources.map((source) => folder + source.replaceAll('/', separator)) });
  expect(nameOf('base/errors.ts', 'exchanges/okx/index.ts')).toBe('pieces/exchanges-okx.js');
  expect(nameOf('base/exchange.ts', 'base/precise.ts')).toBe('pieces/base.js');
});
