// Plain Node, as a user of the build: starts the server and asks it for the page.
import { spawn } from 'node:child_process';
import { once } from 'node:events';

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
  console.log(`The server answers at ${address}`);
} finally {
  server.kill();
}
