import { readdirSync, readFileSync, writeFileSync } from 'node:fs';

/** Where the base declares the unified operations. */
const baseFiles = [
  'unified',
  'exchange/markets/operations',
  'exchange/calls/emulation',
  'exchange/calls/orderWrappers',
];

const commentedMethod = /^ {4}\/\*\*((?:(?!\*\/)[^])*)\*\/\n {4}(\w+)\(/gm;

/**
 * Editors show the base's comment on an adapter's operation only while that has none of its own. So in the built
 * declarations, an adapter's remark gets the base's comment put before it.
 * @param {string} folder
 */
export function inheritComments(folder) {
  const ofBase = new Map(
    baseFiles
      .flatMap((file) => [...readFileSync(`${folder}/base/${file}.d.ts`, 'utf8').matchAll(commentedMethod)])
      .map(([, comment = '', name]) => [name, comment]),
  );
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' });
  for (const file of files.filter((path) => /^(exchanges|pro|protocols)\b.*\.d\.ts$/.test(path))) {
    const declarations = readFileSync(`${folder}/${file}`, 'utf8').replace(
      commentedMethod,
      (whole, own, name) => {
        const inherited = ofBase.get(name);
        if (inherited === undefined) return whole;
        const lines = [...linesOf(inherited), '', ...linesOf(own)].map((line) => `     * ${line}`.trimEnd());
        return ['    /**', ...lines, '     */', `    ${name}(`].join('\n');
      },
    );
    writeFileSync(`${folder}/${file}`, declarations);
  }
}

/** @param {string} comment */
function linesOf(comment) {
  return comment
    .trim()
    .split('\n')
    .map((line) => line.replace(/^ *\* ?/, ''));
}
