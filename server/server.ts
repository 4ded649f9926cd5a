import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { join } from 'node:path';
import { servePages } from './pages.ts';
import { createRelay } from './relay.ts';
import type { ServerSettings } from './settings.ts';
import { createSync } from './sync.ts';
import { createUpstreams } from './upstreams.ts';

/** The server behind the page: its files, the relay to the exchanges, and the sync service. */
export function createTalloraServer(settings: ServerSettings): Server {
  const pages = servePages(settings.pagesFolder);
  const relay = createRelay(createUpstreams(settings.upstreams), settings.relayTimeoutMs);
  const sync = createSync(join(settings.dataFolder, 'sync'), settings.syncAccessKey);

  async function handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    try {
      const path = request.url!.split('?', 1)[0]!;
      if (path.startsWith('/proxy/')) await relay(request, response);
      else if (path === '/functions/v1/tallora-sync') await sync(request, response);
      else pages(request, response);
    } catch (error) {
      if (!request.complete) return; // The page broke off while sending.
      console.error(`${request.method} failed:`, error);
      if (!response.headersSent) response.writeHead(500, { 'content-type': 'text/plain' });
      response.end('Internal error');
    }
  }

  return createServer((request, response) => void handle(request, response));
}
