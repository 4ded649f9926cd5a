// Plain Node, as a user of the build: starts the server and asks it for the page.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync } from 'node:fs';

const server = spawn(process.execPath, ['dist/server/index.js'], {
  env: { ...process.env, PORT: '0', HOST: '127.0.0.1' },
  stdio: ['ignore', 'pipe', 'inherit'],
});
try {
  const [line] = await once(server.stdout, 'data', { signal: AbortSignal.timeout(10_000) });
  const address = /http:\S+/.exec(String(line))?.[0] ?? '';
  const page = await fetch(address);
  const text = await page.text();
  const script = /src="([^"]+\.js)"/.exec(text)?.[1] ?? '';
  const { status } = await fetch(new URL(script, address));
  if (!page.ok || !script || status !== 200) throw new Error(`The built page does not load: ${text}`);
  // The next build would take the others away from a server that still runs.
  const files = readdirSync('dist/server').filter((name) => name.endsWith('.js'));
  if (files.length !== 1) throw new Error(`The server is in ${files.length} files in place of one.`);
  console.log(`The server answers at ${address}`);
} finally {
  server.kill();
}
