/*
 * Builds one HTTP server and sends each request to one of three handlers by its path. The handlers
 * are made once, at creation, so what they hold, such as page contents or the sync queue, is
 * shared between requests. objectTo speaks first, then the chosen handler runs, and what it throws
 * is turned into an answer in one place.
 */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { join } from 'node:path';
import { objectTo } from './access.ts';
import { BodyTooLong } from './body.ts';
import { servePages } from './pages.ts';
import { createRelay } from './relay.ts';
import type { ServerSettings } from './settings.ts';
import { createSync } from './sync.ts';
import { createUpstreams } from './upstreams.ts';

/** The server behind the page: its files, the relay to the exchanges, and the sync service. */
export function createTalloraServer(settings: ServerSettings): Server {
  const pages = servePages(settings.pagesFolder, settings.pageServices);
  const relay = createRelay(createUpstreams(settings.upstreams), settings.relayTimeoutMs);
  const sync = createSync(join(settings.dataFolder, 'sync'), settings.syncAccessKey);
  const ownNames = [settings.host, ...settings.serverNames];

  async function handle(request: IncomingMessage, response: ServerResponse): Promise<void> {
    try {
      // The query is cut off first, or the sync_id in it would keep the path from matching.
      const path = request.url!.split('?', 1)[0]!;
      const isSync = path === '/functions/v1/tallora-sync';
      const service = path.startsWith('/proxy/') ? relay : isSync ? sync : undefined;
      const objection = objectTo(request, ownNames, service !== undefined);
      if (objection) answer(response, 403, objection);
      else if (service) await service(request, response);
      else pages(request, response);
    } catch (error) {
      if (error instanceof BodyTooLong) return answer(response, 413, error.message);
      if (!request.complete) return; // The page broke off while sending.
      console.error(`${request.method} failed:`, error);
      answer(response, 500, 'Internal error');
    }
  }

  return createServer((request, response) => void handle(request, response));
}

/** Closes the connection, on which the rest of a refused request may still be under way. */
function answer(response: ServerResponse, status: number, text: string): void {
  // Once the head has gone out, a second writeHead would throw, so the status then stays as it
  // was.
  if (!response.headersSent) {
    response.writeHead(status, { 'content-type': 'text/plain; charset=utf-8', connection: 'close' });
  }
  response.end(text);
}
