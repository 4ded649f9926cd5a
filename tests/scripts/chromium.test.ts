import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { chromiumPath } from '../../scripts/chromium.mjs';

test('a browser of Windows is found where it usually stands', () => {
  const folder = mkdtempSync(join(tmpdir(), 'Programme (ä) '));
  onTestFinished(() => {
    rmSync(folder, { recursive: true });
    vi.unstubAllEnvs();
  });
  const program = join(folder, 'Microsoft/Edge/Application/msedge.exe');
  mkdirSync(dirname(program), { recursive: true });
  writeFileSync(program, '');
  for (const variable of ['CHROMIUM', 'PATH', 'ProgramFiles', 'LOCALAPPDATA']) vi.stubEnv(variable, '');
  vi.stubEnv('ProgramFiles(x86)', folder);
  expect(chromiumPath()).toBe(program);
});
