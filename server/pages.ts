import { createHash } from 'node:crypto';
import { readdirSync, readFileSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { extname, join, sep } from 'node:path';
import { brotliCompressSync, constants, gzipSync } from 'node:zlib';

interface Page {
  content: Buffer;
  type: string;
  etag: string;
  /** Compressed forms by encoding, made on first use. */
  encoded: Map<string, Buffer>;
}

const contentTypes: Record<string, string> = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.txt': 'text/plain; charset=utf-8',
  '.webmanifest': 'application/manifest+json',
  '.woff2': 'font/woff2',
};
const compressed = /^(text\/|application\/|image\/svg)/;

const encoders: Record<string, (content: Buffer) => Buffer> = {
  // Higher qualities save 2 % and hold up the first visitor for seconds.
  br: (content) => brotliCompressSync(content, { params: { [constants.BROTLI_PARAM_QUALITY]: 5 } }),
  gzip: (content) => gzipSync(content),
};

/**
 * Serves the files of a folder as they were at start. A request only ever names a key of this list, never a path.
 * `services` are the other origins that the page may call.
 */
export function servePages(folder: string, services: string[] = []) {
  const pages = readPages(folder);
  const policy = pagePolicy(services);

  return (request: IncomingMessage, response: ServerResponse): void => {
    const path = request.url!.split('?', 1)[0]!;
    const page = pages.get(path);
    if (!page) return void response.writeHead(404, { 'content-type': 'text/plain' }).end('Not found');
    if (request.method !== 'GET' && request.method !== 'HEAD') {
      return void response.writeHead(405, { allow: 'GET, HEAD' }).end();
    }
    const headers = {
      'content-type': page.type,
      // The build puts a hash into the names under /assets/, so their content never changes.
      'cache-control': path.startsWith('/assets/') ? 'public, max-age=31536000, immutable' : 'no-cache',
      etag: page.etag,
      vary: 'accept-encoding',
      'content-security-policy': policy,
    };
    if (request.headers['if-none-match'] === page.etag) return void response.writeHead(304, headers).end();
    const encoding = chooseEncoding(page, request.headers['accept-encoding']);
    const content = encoding ? encode(page, encoding) : page.content;
    response.writeHead(200, {
      ...headers,
      ...(encoding && { 'content-encoding': encoding }),
      'content-length': content.length,
    });
    response.end(request.method === 'HEAD' ? undefined : content);
  };
}

/**
 * The page stores the keys of exchanges and can move money: no foreign script may run in it, nothing may leave it for
 * another host, and no other site may show it in a frame and borrow the user's clicks.
 */
function pagePolicy(services: string[]): string {
  return [
    "default-src 'none'",
    "script-src 'self'",
    "style-src 'self'",
    "img-src 'self' data:",
    ["connect-src 'self'", ...services].join(' '),
    "base-uri 'none'",
    "form-action 'none'",
    "frame-ancestors 'none'",
  ].join('; ');
}

function readPages(folder: string): Map<string, Page> {
  const pages = new Map<string, Page>();
  for (const entry of readdirSync(folder, { recursive: true, withFileTypes: true })) {
    if (!entry.isFile()) continue;
    const file = join(entry.parentPath, entry.name);
    const content = readFileSync(file);
    const path = file.slice(join(folder, sep).length).replaceAll(sep, '/');
    const page: Page = {
      content,
      type: contentTypes[extname(file)] ?? 'application/octet-stream',
      etag: `"${createHash('sha256').update(content).digest('base64url')}"`,
      encoded: new Map(),
    };
    pages.set(`/${path}`, page);
    if (path === 'index.html') pages.set('/', page);
  }
  return pages;
}

function chooseEncoding(page: Page, accepted = ''): string | undefined {
  if (!compressed.test(page.type)) return undefined;
  const names = accepted.split(',').map((name) => name.trim());
  return Object.keys(encoders).find((encoding) => names.includes(encoding));
}

function encode(page: Page, encoding: string): Buffer {
  const ready = page.encoded.get(encoding) ?? encoders[encoding]!(page.content);
  page.encoded.set(encoding, ready);
  return ready;
}
