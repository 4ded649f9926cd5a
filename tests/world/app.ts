/*
 * Runs the app's server on the loopback address with its upstreams pointed at the world. An outer
 * server takes the requests: those under `/api/tallora/` go to the world directly, the others are
 * handed to the app's server, which does not listen here itself.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createTalloraServer } from '../../server/server.ts';
import { readSettings } from '../../server/settings.ts';
import { services } from './services/index.ts';
import type { World } from './world.ts';

export interface App {
  url: string;
  close(): void;
}

interface Options {
  port?: number;
  pagesFolder?: string;
  /** Keeps the sync service's states; without one they go when the app closes. */
  dataFolder?: string;
}

/** The app's own server, with the world in place of all services. */
export async function startApp(
  world: World,
  { port = 0, pagesFolder, dataFolder }: Options = {},
): Promise<App> {
  const ownFolder = dataFolder ? undefined : mkdtempSync(join(tmpdir(), 'tallora-world-'));
  // A service named `a-b` gives `UPSTREAM_A_B`, set to the world's address followed by `/a-b`.
  const upstreams = Object.keys(services).map((name) => [
    `UPSTREAM_${name.toUpperCase().replaceAll('-', '_')}`,
    `${world.url}/${name}`,
  ]);
  const settings = readSettings({
    ...Object.fromEntries(upstreams),
    UPSTREAM_BINANCE_FAPI: `${world.url}/binance`,
    DATA_FOLDER: dataFolder ?? ownFolder,
    PAGES_FOLDER: pagesFolder,
  });
  const tallora = createTalloraServer(settings);

  const server = createServer((request, response) => {
    // The page looks for the maker's service on its own origin.
    if (!request.url!.startsWith('/api/tallora/')) return void tallora.emit('request', request, response);
    request.url = `/maker${request.url}`;
    world.handle(request, response);
  });
  await new Promise<void>((resolve, reject) => {
    // A port that is taken rejects the start through the `error` event. Port 0 lets the system
    // choose, so the address is read only after listening has begun.
    server.once('error', reject).listen(port, '127.0.0.1', resolve);
  });
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close() {
      server.close();
      // `close` alone would leave connections that are still in use open.
      server.closeAllConnections();
      if (ownFolder) rmSync(ownFolder, { recursive: true, force: true });
    },
  };
}
