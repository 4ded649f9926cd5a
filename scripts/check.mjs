import { spawn } from 'node:child_process';

const checks = [
  ['oxfmt', '--check', '.'],
  ['oxlint', '--type-aware', '--deny-warnings'],
  ['tsc', '--noEmit'],
  ['tsx', 'scripts/exchangeTable.ts', '--check'],
];

const results = await Promise.all(checks.map(runCheck));
process.exitCode = results.every((passed) => passed) ? 0 : 1;

/**
 * Prints a check's output in one piece when it ends, so that parallel checks do not mix.
 * @param {string[]} check
 * @returns {Promise<boolean>}
 */
function runCheck([command = '', ...commandArguments]) {
  return new Promise((resolve, reject) => {
    const child = spawn(`node_modules/.bin/${command}`, commandArguments);
    /** @type {Buffer[]} */
    const output = [];
    child.stdout.on('data', (chunk) => output.push(chunk));
    child.stderr.on('data', (chunk) => output.push(chunk));
    child.on('error', reject);
    child.on('close', (code) => {
      console.log(`${code === 0 ? 'ok' : 'FAILED'}: ${command}`);
      if (code !== 0) console.log(Buffer.concat(output).toString());
      resolve(code === 0);
    });
  });
}
