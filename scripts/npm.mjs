import { existsSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';

/**
 * The program that starts npm, and its first arguments. On Windows npm is a `.cmd` file, which Node starts only through
 * a shell. So Node runs npm's own script: the one that npm names to what it runs, else the one installed beside Node.
 * @returns {[program: string, ...firstArguments: string[]]}
 */
export function npmCommand() {
  const places = [
    process.env.npm_execpath ?? '',
    join(dirname(process.execPath), 'node_modules/npm/bin/npm-cli.js'),
  ];
  // Other package managers name themselves in the same variable.
  const script = places.find((path) => basename(path) === 'npm-cli.js' && existsSync(path));
  return script ? [process.execPath, script] : ['npm'];
}
