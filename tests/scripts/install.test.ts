import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

const { platform, arch } = process;
const otherSystem = platform === 'win32' ? 'linux' : 'win32';

test.each([
  ['made for this machine', { os: [platform], cpu: [arch] }, true],
  ['made for any machine of this system', { os: [platform] }, true],
  ['made for another system', { os: [otherSystem], cpu: [arch] }, false],
  ['made for another processor', { os: [platform], cpu: ['wasm32'] }, false],
  ['made for another C library', { os: [platform], cpu: [arch], libc: ['other'] }, false],
  ['that another one brings along', {}, false],
])('a missing optional package %s: %o leads to an installation: %s', (_, description, isInstalled) => {
  const folder = mkdtempSync(join(tmpdir(), 'tallora-packages-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const writeLock = (file: string, packages: object) =>
    writeFileSync(join(folder, file), JSON.stringify({ packages }));
  mkdirSync(join(folder, 'node_modules'));
  writeLock('package-lock.json', { 'node_modules/a': { version: '1.0.0', optional: true, ...description } });
  writeLock('node_modules/.package-lock.json', {});
  // Stands in for npm, and prints what it is called with.
  const npm = join(folder, 'npm-cli.js');
  writeFileSync(npm, 'console.log(process.argv.slice(2).join(" "))');

  const printed = execFileSync(process.execPath, [resolve('scripts/prepare.mjs')], {
    cwd: folder,
    encoding: 'utf8',
    env: { ...process.env, npm_execpath: npm },
  });
  expect(printed !== '').toBe(isInstalled);
});
