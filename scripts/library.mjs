import { execFileSync } from 'node:child_process';
import { copyFileSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { build } from 'rolldown';
import { inheritComments } from './inheritedComments.mjs';

const project = JSON.parse(readFileSync('package.json', 'utf8'));
const folder = 'dist/marlix';

/**
 * Writes the library as a package. It is bundled, because loading a thousand single files takes twice as long. What
 * several entry points use is a piece of its own and never a copy: `instanceof` holds across them, and each loads only
 * the pieces and packages that it needs.
 */
export async function buildLibrary() {
  const entryPoints = {
    index: 'index.ts',
    errors: 'base/errors.ts',
    ...registered('exchanges'),
    ...registered('pro'),
  };
  const platforms = {
    'platform.browser': 'base/platform.browser.ts',
    'platform.node': 'base/platform.node.ts',
  };
  const examples = readdirSync('marlix/examples').map((file) => `examples/${file}`);
  const sources = [
    ...Object.entries({ ...entryPoints, ...platforms }),
    ...examples.map((source) => [source.replace(/\.ts$/, ''), source]),
  ];

  rmSync(folder, { recursive: true, force: true });
  await build({
    input: Object.fromEntries(sources.map(([name, source]) => [name, `./marlix/${source}`])),
    // Like the packages, #platform is left to the user's runtime or bundler: else a browser would get Node's.
    external: (specifier, _importer, isResolved) => !isResolved && !specifier.startsWith('.'),
    platform: 'neutral',
    preserveEntrySignatures: 'strict',
    output: { dir: folder, chunkFileNames: pieceName, minifyInternalExports: false, keepNames: true },
  });
  // The compiler names a type by the shortest path in its project. The root would be that, and it loads every exchange:
  // so it has a project of its own.
  const compiler = ['node_modules/typescript/bin/tsc', '--build', '--force', 'tsconfig.build.root.json'];
  execFileSync(process.execPath, compiler, { stdio: 'inherit' });
  inheritComments(`${folder}/types`);
  copyFileSync('docs/library.md', `${folder}/README.md`);
  for (const file of ['exchanges.md', 'venues.md']) copyFileSync(`docs/${file}`, `${folder}/${file}`);

  const description = {
    name: 'marlix',
    version: project.version,
    license: project.license,
    type: 'module',
    // More versions than the project: they lack only what builds it.
    engines: { node: '>=20.19' },
    // Bundlers leave out the exchanges that a page does not use.
    sideEffects: false,
    imports: {
      '#platform': {
        browser: builtFiles('platform.browser', platforms['platform.browser']),
        default: builtFiles('platform.node', platforms['platform.node']),
      },
    },
    exports: Object.fromEntries(
      Object.entries(entryPoints).map(([name, source]) => [
        name === 'index' ? '.' : `./${name}`,
        builtFiles(name, source),
      ]),
    ),
    dependencies: importedPackages(),
  };
  writeFileSync(`${folder}/package.json`, JSON.stringify(description, null, 2));
}

/**
 * One entry point per line of a registry, so that a program can load a single exchange.
 * @param {'exchanges' | 'pro'} registry
 * @returns {Record<string, string>}
 */
function registered(registry) {
  const list = readFileSync(`marlix/${registry}/index.ts`, 'utf8');
  const lines = [...list.matchAll(/^export \{ (\w+) \} from '\.\/(.+)';$/gm)];
  return Object.fromEntries(lines.map(([, id, source]) => [`${registry}/${id}`, `${registry}/${source}`]));
}

/**
 * @param {string} name
 * @param {string} source
 */
function builtFiles(name, source) {
  return { types: `./types/${source.replace(/\.ts$/, '.d.ts')}`, default: `./${name}.js` };
}

/**
 * Stack traces show these names: a piece is called after its last source file, which stands on the others.
 * @param {Pick<import('rolldown').PreRenderedChunk, 'moduleIds'>} piece
 */
export function pieceName({ moduleIds }) {
  const sources = moduleIds
    .map((id) => /.*\/marlix\/(.+?)(\/index)?\.ts$/.exec(id.replaceAll('\\', '/'))?.[1])
    .filter(Boolean);
  const name = sources.includes('base/exchange') ? 'base' : (sources.at(-1) ?? '[name]');
  return `pieces/${name.replaceAll('/', '-')}.js`;
}

/** The packages that the built files import, in the versions of this project. */
function importedPackages() {
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter((file) =>
    /\.[jt]s$/.test(file),
  );
  const texts = files.map((file) => readFileSync(`${folder}/${file}`, 'utf8')).join('\n');
  return Object.fromEntries(
    Object.entries(project.dependencies).filter(([name]) =>
      new RegExp(`(from|import) ?\\(?['"]${name}['"/]`).test(texts),
    ),
  );
}
