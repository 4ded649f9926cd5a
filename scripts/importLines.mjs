// A lint rule: who may import what inside the library. It goes by folders and by what classes extend, so it knows
// every exchange without a list.
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative, resolve, sep } from 'node:path';

const library = resolve(import.meta.dirname, '../marlix');

/** What each layer stands on, beside itself. */
const layersBelow = new Map([
  ['base', []],
  ['base/chains', ['base']],
  ['protobuf', ['base']],
  ['protocols', ['base', 'base/chains']],
  ['exchanges', ['base', 'base/chains', 'protocols', 'protobuf']],
  ['pro', ['base', 'base/chains', 'protocols', 'protobuf', 'exchanges']],
]);
const layersByExchange = new Set(['exchanges', 'pro', 'protobuf']);

/**
 * Why one file must not import the other, if so.
 * @param {string} importer below marlix/, like "exchanges/okx/core.ts"
 * @param {string} imported the same
 */
export function objectionTo(importer, imported) {
  const from = placeOf(importer);
  const to = placeOf(imported);
  const below = layersBelow.get(from.layer);
  if (!below) return undefined;
  if (to.layer !== from.layer && !below.includes(to.layer)) {
    return `marlix/${from.layer} must not import marlix/${to.layer}.`;
  }
  if (to.id === undefined || to.id === from.id || (from.id && to.id === parentOf(from.id))) return undefined;
  return `${from.id} must not reach into ${to.id}: what exchanges share belongs in marlix/protocols or marlix/base.`;
}

/**
 * The layer of a file, and the exchange that it belongs to. A registry lies above all layers.
 * @param {string} path
 */
function placeOf(path) {
  const [folder = '', name = ''] = path.split('/');
  if (folder === 'base' && name === 'chains') return { layer: 'base/chains' };
  if (!layersByExchange.has(folder)) return { layer: folder };
  return name === 'index.ts' ? { layer: path } : { layer: folder, id: name.replace(/\.ts$/, '') };
}

/**
 * The exchange whose REST adapter that of this id extends.
 * @param {string} id
 */
function parentOf(id) {
  const folder = join(library, 'exchanges', id);
  const files = existsSync(folder) ? readdirSync(folder).map((file) => join(folder, file)) : [`${folder}.ts`];
  const sources = files.filter((file) => file.endsWith('.ts') && existsSync(file));
  const text = sources.map((file) => readFileSync(file, 'utf8')).join('\n');
  // Only the finished class of an exchange has a name in lower case.
  return /^export class \w+ extends ([a-z][a-z\d]*) \{/m.exec(text)?.[1];
}

/** @typedef {{ source?: { value?: unknown } | null }} Import */

const importLines = {
  /** @param {{ filename: string, report(problem: { node: Import, message: string }): void }} context */
  create(context) {
    /** @param {Import} node */
    const check = (node) => {
      const specifier = node.source?.value;
      if (typeof specifier !== 'string' || !specifier.startsWith('.')) return;
      const imported = resolve(dirname(context.filename), specifier);
      const message = objectionTo(inLibrary(context.filename), inLibrary(imported));
      if (message) context.report({ node, message });
    };
    return {
      ImportDeclaration: check,
      ImportExpression: check,
      TSImportType: check,
      ExportAllDeclaration: check,
      ExportNamedDeclaration: check,
    };
  },
};

/** @param {string} file */
const inLibrary = (file) => relative(library, file).replaceAll(sep, '/');

export default { meta: { name: 'marlix' }, rules: { 'import-lines': importLines } };
