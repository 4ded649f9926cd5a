import { spawnSync } from 'node:child_process';
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { build } from 'vite';

const project = JSON.parse(readFileSync('package.json', 'utf8'));

rmSync('dist/server', { recursive: true, force: true });
rmSync('dist/marlix', { recursive: true, force: true });
const compiler = spawnSync('node_modules/.bin/tsc', ['-p', 'tsconfig.build.json'], { stdio: 'inherit' });
if (compiler.status !== 0) process.exit(1);
writePackage('dist/server', { private: true });
writePackage('dist/marlix', {
  name: 'marlix',
  version: project.version,
  license: project.license,
  engines: project.engines,
  // Bundlers leave out the exchanges that a page does not use.
  sideEffects: false,
  imports: { '#platform': builtPaths(project.imports['#platform']) },
  exports: {
    '.': './index.js',
    './errors': './base/errors.js',
    ...adapterExports('exchanges'),
    ...adapterExports('pro'),
  },
  dependencies: importedPackages('dist/marlix'),
});
await build({ logLevel: 'warn' });

/**
 * @param {string} folder
 * @param {object} description
 */
function writePackage(folder, description) {
  writeFileSync(`${folder}/package.json`, JSON.stringify({ ...description, type: 'module' }, null, 2));
}

/** @param {Record<string, string>} sources */
function builtPaths(sources) {
  return Object.fromEntries(
    Object.entries(sources).map(([condition, path]) => [
      condition,
      path.replace('./marlix/', './').replace(/\.ts$/, '.js'),
    ]),
  );
}

/**
 * One entry point per exchange, so that a program can load a single one.
 * @param {string} folder
 */
function adapterExports(folder) {
  const list = readFileSync(`dist/marlix/${folder}/index.js`, 'utf8');
  const entries = [...list.matchAll(/export \{ (.+) \} from '\.(.+)'/g)].flatMap(([, ids = '', path]) =>
    ids.split(', ').map((id) => [`./${folder}/${id}`, `./${folder}${path}`]),
  );
  return Object.fromEntries(entries);
}

/**
 * The packages that the built files import, in the versions of this project.
 * @param {string} folder
 */
function importedPackages(folder) {
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter((file) =>
    file.endsWith('.js'),
  );
  const sources = files.map((file) => readFileSync(`${folder}/${file}`, 'utf8')).join('\n');
  return Object.fromEntries(
    Object.entries(project.dependencies).filter(([name]) =>
      new RegExp(`(from|import) ?\\(?['"]${name}['"/]`).test(sources),
    ),
  );
}
