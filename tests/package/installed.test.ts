// The library as a user gets it: dist/marlix is packed and installed into an empty folder, beside the programs of user/.
import { execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { closeSync, cpSync, mkdtempSync, openSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join, posix, resolve } from 'node:path';
import { promisify } from 'node:util';
import { chromium } from 'playwright-core';
import { publint } from 'publint';
import { build, type Rolldown } from 'vite';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import webpack from 'webpack';
import { WebSocketServer } from 'ws';
import { exchanges, pro } from '../../marlix/index.ts';
import { exchangeClassesById } from '../../marlix/registry.ts';
import { chromiumPath } from '../../scripts/chromium.mjs';
import { npmCommand } from '../../scripts/npm.mjs';
import { kraken } from '../world/services/kraken.ts';
import { startWorld } from '../world/world.ts';

/**
 * Made while the module loads and shared by all tests; it is also the working directory of the
 * programs that `start` runs.
 */
const folder = mkdtempSync(join(tmpdir(), 'marlix-user-'));
/**
 * An id in both lists gives two adapters, which is why results are told apart by entry point.
 */
const adapters = [
  ...exchanges.map((id) => ({ id, entryPoint: `exchanges/${id}` })),
  ...pro.exchanges.map((id) => ({ id, entryPoint: `pro/${id}` })),
];
const entryPoints = adapters.map(({ entryPoint }) => entryPoint);
/**
 * What the programs in Node and in the page must report. The price is the `last_price` that
 * `serveExchanges` sends over its socket, as a number.
 */
const conversation = { ids: exchanges, streamingIds: pro.exchanges, bitcoins: 0.3, price: 110 };
let archive: string;

beforeAll(async () => {
  // The library's sources, loaded above, have set it, and the user's programs would inherit it.
  delete process.env.WS_NO_BUFFER_UTIL;
  cpSync('tests/package/user', folder, { recursive: true });
  // The type `module` makes Node read the copied .js programs as ES modules.
  writeFileSync(join(folder, 'package.json'), JSON.stringify({ private: true, type: 'module' }));
  // npm runs in the user's folder, so the path to the package must be absolute. The tarball lands
  // in that folder, and its printed name loses the line end.
  archive = (await start(...npmCommand(), 'pack', '--silent', resolve('dist/marlix'))).trim();
  await start(...npmCommand(), 'install', '--prefer-offline', '--no-audit', '--no-fund', `./${archive}`);
});
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test('every entry point gives the class of the registry, on one base and with one tree of errors', async () => {
  const found = JSON.parse(await run('everyEntryPoint.js', ...entryPoints));
  const sound = { isRegistered: true, isExchange: true, raisesOwnErrors: true };
  expect(found).toEqual(
    Object.fromEntries(adapters.map(({ id, entryPoint }) => [entryPoint, { name: id, id, ...sound }])),
  );
});

test('one exchange loads no other, and nothing for sockets, proxies or chains', async () => {
  const loaded = (await run('oneExchange.js')).split('\n');
  // A URL that does not match adds nothing, and the set folds the many files of one exchange into
  // one name.
  const namesOf = (pattern: RegExp) => [...new Set(loaded.flatMap((url) => pattern.exec(url)?.[1] ?? []))];
  expect(namesOf(/\/marlix\/.*(?:exchanges|pro|chains)[/-](\w+)/)).toEqual(['kraken']);
  expect(namesOf(/\/node_modules\/(ws|fflate|[\w-]+-agent|@scure\/(?!base)\w+)\//)).toEqual([]);
});

test('a bundled page carries only the exchange that it uses', async () => {
  const { moduleIds } = await bundleForBrowser('smallPage.js');
  // Both kinds of slash are allowed because module ids are file paths. Repeats are kept here, so a
  // second matching module of kraken would fail the test as well.
  const carried = moduleIds.flatMap(
    (id) => /[\\/]marlix[\\/].*(?:exchanges|pro|chains)[\\/-](\w+)/.exec(id)?.[1] ?? [],
  );
  expect(carried).toEqual(['kraken']);
});

test('plain Node builds every class, signs a call and reads a stream', async () => {
  const printed = await run('inNode.js', await serveExchanges(), JSON.stringify(kraken.credentials));
  expect(JSON.parse(printed)).toEqual(conversation);
});

test('so does a program for a server that webpack has bundled', async () => {
  // The ending .cjs matters: in a folder of type `module`, Node would read a .js bundle as an ES
  // module.
  await bundleForServer('inNode.js', 'server.cjs');
  const printed = await run('server.cjs', await serveExchanges(), JSON.stringify(kraken.credentials));
  expect(JSON.parse(printed)).toEqual(conversation);
});

test('a bundled page in Chromium does the same', async () => {
  const { code } = await bundleForBrowser('inPage.js');
  const origin = await serveExchanges();
  const browser = await chromium.launch({ executablePath: chromiumPath() });
  onTestFinished(() => browser.close());
  const page = await browser.newPage();
  const errors: Error[] = [];
  // Listens before the script is added, so that an error while the bundle starts is caught. The
  // page comes from the origin it talks to, so its requests there are not cross-origin.
  page.on('pageerror', (error) => errors.push(error));
  await page.goto(origin);
  await page.addScriptTag({ content: code });
  expect(errors).toEqual([]);
  expect(await page.evaluate(`converse('${origin}', ${JSON.stringify(kraken.credentials)})`)).toEqual(
    conversation,
  );
});

test.each([
  { user: 'Node', module: 'nodenext', moduleResolution: 'nodenext', customConditions: [] },
  { user: 'a page', module: 'esnext', moduleResolution: 'bundler', customConditions: ['browser'] },
])(
  'a program for $user type-checks, and so do the declarations and the examples of the README',
  async ({ user: _user, ...options }) => {
    // The index keeps the exported names apart where `exchanges/` and `pro/` offer a class of the
    // same name.
    const imports = adapters.map(
      ({ id, entryPoint }, index) => `export { ${id} as class${index} } from 'marlix/${entryPoint}';`,
    );
    writeFileSync(join(folder, 'entryPoints.ts'), imports.join('\n'));
    const examples = [...installed('README.md').matchAll(/^```ts\n([^]*?)^```$/gm)];
    // Without this, a README in which the pattern finds no example would pass unnoticed.
    expect(examples).not.toEqual([]);
    for (const [index, [, code]] of examples.entries())
      writeFileSync(join(folder, `example${index}.ts`), code!);
    // `skipLibCheck: false` has the compiler check the declarations of the library too, and the
    // empty `types` keeps out ambient packages that a user may not have.
    const compilerOptions = {
      ...options,
      target: 'es2022',
      strict: true,
      noEmit: true,
      skipLibCheck: false,
      types: [],
    };
    writeFileSync(join(folder, 'tsconfig.json'), JSON.stringify({ compilerOptions, include: ['*.ts'] }));
    // The compiler finds tsconfig.json in its working directory. It prints nothing on success; on
    // errors it exits with a failure, and `start` rejects with the printed text.
    expect(await run(resolve('node_modules/typescript/bin/tsc'))).toBe('');
  },
);

test('the declarations of an exchange load no other exchange than its parents', () => {
  const imports = new Map<string, string[]>();
  const importsOf = (file: string): string[] => {
    // Finds relative paths in both `from '…'` and `import('…')`. In types/pro/x.d.ts,
    // `../base/y.ts` leads to types/base/y.d.ts.
    const found = [...installed(file).matchAll(/(?:from |import\()['"](\..+?)\.ts['"]/g)];
    return found.map(([, path]) => `${posix.join(posix.dirname(file), path!)}.d.ts`);
  };
  const { exports } = JSON.parse(installed('package.json'));
  for (const { id, entryPoint } of adapters) {
    const files = new Set([posix.normalize(exports[`./${entryPoint}`].types)]);
    // A set also visits what is added during the loop, so this follows imports to the end; files
    // already in it are not added again, so circles do no harm.
    for (const file of files) {
      if (!imports.has(file)) imports.set(file, importsOf(file));
      for (const imported of imports.get(file)!) files.add(imported);
    }
    const loaded = [...files].flatMap((file) => /^types\/(?:exchanges|pro)\/(\w+)/.exec(file)?.[1] ?? []);
    // Guards the pattern: if it matched nothing, the list of strangers would be empty for the
    // wrong reason.
    expect(loaded).toContain(id);
    expect({ entryPoint, strangers: loaded.filter((name) => !lineageOf(id).includes(name)) }).toEqual({
      entryPoint,
      strangers: [],
    });
  }
});

test("an adapter's remark on an operation does not hide what the base says of it", () => {
  // The inner lookahead cannot step over the end of a comment, so the match is the comment
  // directly before `withdraw(`.
  const comment = /\/\*\*((?:(?!\*\/)[^])*)\*\/\s+withdraw\(/.exec(
    installed('types/exchanges/kraken/funds.d.ts'),
  )?.[1];
  expect(comment).toMatch(/`amount` is in the currency[^]+the parameter `key`/);
});

test('publint finds nothing', async () => {
  // The copy gives a buffer that holds the tarball and nothing else; a Node Buffer may be a view
  // into a larger one.
  const tarball = new Uint8Array(readFileSync(join(folder, archive))).buffer;
  const { messages } = await publint({ pack: { tarball } });
  expect(messages).toEqual([]);
});

test('the types are right for Node from ESM and for bundlers', async () => {
  // The tool takes seconds for each entry point. The first reaches every declaration, and those of adapters are alike.
  const examined = ['.', './errors', `./exchanges/${exchanges[0]}`, `./pro/${pro.exchanges[0]}`];
  const tool = resolve('node_modules/@arethetypeswrong/cli/dist/index.js');
  // Into a file: it ends before a pipe has taken a long report.
  const file = join(folder, 'types.json');
  const report = openSync(file, 'w');
  const toolArguments = [tool, archive, '--format', 'json', '--entrypoints', ...examined];
  // The exit code is not looked at, since the report decides. Waiting for `close` ensures that it
  // is complete when read.
  await once(
    spawn(process.execPath, toolArguments, { cwd: folder, stdio: ['ignore', report, 'inherit'] }),
    'close',
  );
  closeSync(report);
  const { analysis } = JSON.parse(readFileSync(file, 'utf8'));
  expect(Object.keys(analysis.entrypoints)).toEqual(examined);
  // Leaves out the old node10 resolution and `require` from CommonJS, which the title does not
  // promise. A problem that names no resolution is kept.
  const problems = (analysis.problems as { resolutionKind?: string; resolutionOption?: string }[]).filter(
    (problem) => !['node10', 'node16-cjs'].includes(problem.resolutionKind ?? problem.resolutionOption ?? ''),
  );
  expect(problems).toEqual([]);
});

const installed = (file: string) => readFileSync(join(folder, 'node_modules/marlix', file), 'utf8');
/** The names of the class and of those that it extends. */
function lineageOf(id: string): string[] {
  const names: string[] = [];
  let current: Function = exchangeClassesById[id as keyof typeof exchangeClassesById];
  // The prototype of a class is its parent class. The walk ends at Function.prototype, whose name
  // is empty.
  for (; current.name; current = Object.getPrototypeOf(current)) names.push(current.name);
  return names;
}

const run = (script: string, ...scriptArguments: string[]) =>
  start(process.execPath, script, ...scriptArguments);

/** What a program prints in the user's folder. */
function start(command: string, ...commandArguments: string[]): Promise<string> {
  return new Promise((done, fail) => {
    // The output goes into the error because some tools, such as the TypeScript compiler, print
    // their complaints there.
    execFile(command, commandArguments, { cwd: folder }, (error, printed) =>
      error ? fail(new Error(`${error.message}\n${printed}`)) : done(printed),
    );
  });
}

async function bundleForBrowser(script: string): Promise<Rolldown.OutputChunk> {
  // The bundle stays in memory, no config file is read, and `iife` yields a plain script that a
  // page can take as a tag.
  const { output } = (await build({
    configFile: false,
    root: folder,
    logLevel: 'error',
    build: { write: false, rolldownOptions: { input: join(folder, script), output: { format: 'iife' } } },
  })) as Rolldown.RolldownOutput;
  return output[0];
}

async function bundleForServer(script: string, filename: string): Promise<void> {
  const compiler = webpack({
    mode: 'production',
    target: 'node',
    context: folder,
    entry: `./${script}`,
    output: { path: folder, filename },
    // As Next.js has it: an empty module in the place of an optional package of "ws".
    resolve: { alias: { bufferutil: false } },
    optimization: { minimize: false }, // That alone would take a quarter of a minute.
  });
  // `run` does not fail on errors in the bundled modules, so they are read from the stats below.
  // `bind` keeps `this`, which `promisify` would lose.
  const stats = await promisify(compiler.run.bind(compiler))();
  await promisify(compiler.close.bind(compiler))();
  expect(stats?.toJson({ all: false, errors: true }).errors).toEqual([]);
}

/** One origin for a blank page, the stand-in world, and a socket that answers with a price. */
async function serveExchanges(): Promise<string> {
  const world = await startWorld();
  const server = createServer((request, response) => {
    if (request.url === '/') response.end('<!doctype html><title>blank</title>');
    else world.handle(request, response);
  });
  const tick = {
    type: 'MARKET_TICKER_UPDATES',
    ticker_updates: [{ instrument: 'BTC_EUR', last_price: '110' }],
  };
  // Any message gets the same tick, whatever it asks for.
  new WebSocketServer({ server }).on('connection', (socket) =>
    socket.on('message', () => socket.send(JSON.stringify(tick))),
  );
  // `close` stops new connections but lets active ones go on; the last call ends those that are
  // still open.
  onTestFinished(() => {
    world.close();
    server.close();
    server.closeAllConnections();
  });
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}
