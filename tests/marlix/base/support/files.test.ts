/*
 * Writes, reads and refuses files by their path; a failed write gives false, while a forbidden
 * path throws.
 */
import { rmSync } from 'node:fs';
import { expect, test } from 'vitest';
import { existsFile, getTempDir, readFile, writeFile } from '../../../../marlix/base/support/index.ts';

test('only the files of the library are read and written', () => {
  // The process id keeps parallel runs apart.
  const path = `${getTempDir()}${process.pid}.marlixfile`;
  expect(readFile(path)).toBeUndefined();
  expect(writeFile(path, 'é')).toBe(true);
  // With null the bytes come back, two for 'é'.
  expect([existsFile(path), readFile(path), readFile(path, null)?.length]).toEqual([true, 'é', 2]);
  rmSync(path);
  expect(writeFile(`${getTempDir()}none/x.marlixfile`, '')).toBe(false);
  for (const other of ['/etc/passwd', '/tmp/../etc/x.marlixfile', 'x.marlixfile/../y']) {
    expect(() => readFile(other)).toThrow(`invalid file path: ${other}`);
  }
});
