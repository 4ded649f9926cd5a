import { spawn } from 'node:child_process';

// Scripts of the packages, and not the commands in .bin: those of Windows start only through a shell.
const checks = [
  ['oxfmt/bin/oxfmt', '--check', '.'],
  ['oxlint/bin/oxlint', '--type-aware', '--deny-warnings'],
  ['typescript/bin/tsc', '--noEmit'],
  ['tsx/dist/cli.mjs', 'scripts/exchangeTable.ts', '--check'],
];

const results = await Promise.all(checks.map(runCheck));
process.exitCode = results.every((passed) => passed) ? 0 : 1;

/**
 * Prints a check's output in one piece when it ends, so that parallel checks do not mix.
 * @param {string[]} check
 * @returns {Promise<boolean>}
 */
function runCheck([script = '', ...scriptArguments]) {
  return new Promise((resolve, reject) => {
    const child = spawn(process.execPath, [`node_modules/${script}`, ...scriptArguments]);
    /** @type {Buffer[]} */
    const output = [];
    child.stdout.on('data', (chunk) => output.push(chunk));
    child.stderr.on('data', (chunk) => output.push(chunk));
    child.on('error', reject);
    child.on('close', (code) => {
      console.log(`${code === 0 ? 'ok' : 'FAILED'}: ${script.split('/')[0]}`);
      if (code !== 0) console.log(Buffer.concat(output).toString());
      resolve(code === 0);
    });
  });
}
