// Plain Node without packages: on a fresh clone this runs before anything is installed.
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { chromiumPath } from './chromium.mjs';
import { npmCommand } from './npm.mjs';

/**
 * All packages and npm's own reasons, whatever the user's settings leave out: this runs inside an `npm run --silent`,
 * which hands its silence on.
 */
const installation = ['ci', '--include=dev', '--include=optional', '--loglevel=warn'];

if (!packagesAreCurrent()) run('npm', installation, npmCommand());
if (process.argv.includes('--browser') && !chromiumPath()) installChromium();

/** Compares versions, not file times: a reinstall pulls the packages away from whatever is running. */
function packagesAreCurrent() {
  const installedFile = 'node_modules/.package-lock.json';
  if (!existsSync(installedFile)) return false;
  const installed = JSON.parse(readFileSync(installedFile, 'utf8')).packages;
  const wanted = JSON.parse(readFileSync('package-lock.json', 'utf8')).packages;
  return Object.keys(wanted).every(
    (path) =>
      path === '' ||
      installed[path]?.version === wanted[path].version ||
      (wanted[path].optional && !installed[path] && !isForThisMachine(wanted[path])),
  );
}

/**
 * Whether an optional package is made for machines like this one. One that names none may only serve another package.
 * @param {{ os?: string[], cpu?: string[], libc?: string[] }} description
 */
function isForThisMachine({ os, cpu, libc }) {
  if (!os && !cpu) return false;
  return (
    (os?.includes(process.platform) ?? true) &&
    (cpu?.includes(process.arch) ?? true) &&
    (libc?.includes(libcOfNode()) ?? true)
  );
}

/** Linux has two C libraries, and only this report tells which one Node runs on. */
function libcOfNode() {
  const { header } = /** @type {{ header: object }} */ (process.report.getReport());
  return 'glibcVersionRuntime' in header ? 'glibc' : 'musl';
}

function installChromium() {
  const isRoot = process.getuid?.() === 0;
  if (!isRoot || spawnSync('apt-get', ['--version']).status !== 0) {
    console.error(
      'The tests need Chrome, Edge or Chromium. Install one (Debian: apt-get install chromium-headless-shell),\n' +
        'or name the program of an installed one in the environment variable CHROMIUM.',
    );
    process.exit(1);
  }
  run('apt-get', ['update', '-qq']);
  // Opens pages several times faster than the whole browser.
  const packages = ['chromium-headless-shell', 'fonts-liberation'];
  run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', ...packages]);
}

/**
 * @param {string} command
 * @param {string[]} commandArguments
 * @param {[program: string, ...firstArguments: string[]]} start what starts the command
 */
function run(command, commandArguments, [program, ...firstArguments] = [command]) {
  console.log(`> ${command} ${commandArguments.join(' ')}`);
  const { status } = spawnSync(program, [...firstArguments, ...commandArguments], {
    stdio: ['ignore', 'inherit', 'inherit'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  });
  if (status !== 0) {
    console.error(`${command} failed.`);
    process.exit(1);
  }
}
