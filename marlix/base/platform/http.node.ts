/*
 * Sends a request through Node's own clients and follows redirects itself, one hop at a time. The
 * hops share one deadline for the heads of their answers, and each next hop is derived from the
 * last one's address, method, headers and body. The first answer that is no redirect is handed on
 * while its body is still being collected and decompressed. Failures of the connection or of
 * decoding surface as one of two error classes.
 */
import http from 'node:http';
import https from 'node:https';
import { promisify } from 'node:util';
import zlib from 'node:zlib';
import { HttpTimeout, HttpTransportFailure } from './httpErrors.ts';
import { bodyReaders, presentHeaders, startTimeout } from './httpMessages.ts';
import type { HttpAgent, HttpRequest, HttpResponse } from './httpMessages.ts';

export type { HttpAgent, HttpRequest, HttpResponse } from './httpMessages.ts';

const MAX_REDIRECTS = 20;
const REDIRECTS = new Set([301, 302, 303, 307, 308]);
/** What another host may see of a redirected request: everything else can be a credential. */
const HARMLESS_HEADERS = new Set(['accept', 'accept-encoding', 'accept-language', 'user-agent']);

interface Hop {
  url: URL;
  method: string;
  headers: Record<string, string>;
  body: Uint8Array | undefined;
}

/**
 * Sends one request and follows redirects as a browser does. Nothing is ever sent twice by itself: a request that
 * was lost on a closed connection may have been carried out.
 */
export async function httpRequest(url: string, request: HttpRequest): Promise<HttpResponse> {
  const { body, timeoutMs, agent } = request;
  const headers = withDefaults(presentHeaders(request.headers), typeof body === 'string');
  const bytes = typeof body === 'string' ? Buffer.from(body) : body;
  let hop: Hop = { url: new URL(url), method: (request.method ?? 'GET').toUpperCase(), headers, body: bytes };
  // With 10000 ms allowed and 4000 spent on the first hop, the second has 6000 left for its head.
  const deadline = Date.now() + timeoutMs;
  // The count starts at 0, so up to 21 requests go out: the first and 20 redirected ones.
  for (let redirects = 0; redirects <= MAX_REDIRECTS; redirects++) {
    const response = await sendOnce(hop, agent, Math.max(deadline - Date.now(), 0), timeoutMs);
    const location = response.headers.location;
    if (!REDIRECTS.has(response.statusCode ?? 0) || location === undefined)
      return answer(response, hop, timeoutMs);
    // Nobody reads the body of a redirect; it must be drained, or it would hold on to its
    // connection.
    response.resume();
    hop = redirected(hop, response.statusCode ?? 0, location);
  }
  throw new HttpTransportFailure('too many redirects');
}

/** An agent for "https:" addresses that reuses its connections. */
export function createKeepAliveAgent(): HttpAgent | undefined {
  // Idle connections are given up before most servers drop them, for a request lost on a dropped one is not repeated.
  return new https.Agent({ keepAlive: true, timeout: 30_000 });
}

/** An agent for unencrypted addresses. */
export function createPlainHttpAgent(): HttpAgent | undefined {
  return new http.Agent();
}

function withDefaults(headers: Record<string, string>, isText: boolean): Record<string, string> {
  // Names are compared in lower case, so that a caller's "user-agent" keeps the default
  // "User-Agent" from being sent as well.
  const given = new Set(Object.keys(headers).map((name) => name.toLowerCase()));
  const defaults = {
    Accept: '*/*',
    'Accept-Encoding': 'gzip, deflate, br',
    'User-Agent': 'node',
    ...(isText && { 'Content-Type': 'text/plain;charset=UTF-8' }),
  };
  const missing = Object.entries(defaults).filter(([name]) => !given.has(name.toLowerCase()));
  return { ...headers, ...Object.fromEntries(missing) };
}

function sendOnce(hop: Hop, agent: HttpAgent | undefined, leftMs: number, timeoutMs: number) {
  return new Promise<http.IncomingMessage>((resolve, reject) => {
    const { url, method, headers, body } = hop;
    const send = url.protocol === 'https:' ? https.request : http.request;
    // A header that Node refuses throws here at once, so the promise rejects with that very error
    // and not with a transport failure.
    const request = send(url, { method, headers, agent: agentFor(url, agent) });
    // Replaces any length the caller gave. An empty body is still an object and announces 0.
    if (body) request.setHeader('Content-Length', body.length);
    // Destroying the request raises its "error" event, which rejects the promise. The message
    // names the whole time allowed, not the rest that this hop had.
    const stopClock = startTimeout(leftMs, () =>
      request.destroy(new HttpTimeout(`timed out after ${timeoutMs} ms`)),
    );
    request.on('response', (response) => {
      stopClock();
      resolve(response);
    });
    request.on('error', (error) => {
      stopClock();
      reject(asFailure(error));
    });
    request.end(body);
  });
}

/** An agent made for one protocol is left out where the address or a redirect asks for the other. */
function agentFor(url: URL, agent: HttpAgent | undefined): http.Agent | false {
  // For Node, false means a fresh agent with default settings for this one request.
  if (!agent) return false;
  const isSecure = url.protocol === 'https:';
  if (agent instanceof https.Agent) return isSecure && agent;
  // Only a bare `http.Agent` is refused for "https:". A subclass, such as a proxy agent, has
  // another prototype and serves both protocols.
  return !(isSecure && Object.getPrototypeOf(agent) === http.Agent.prototype) && (agent as http.Agent);
}

function redirected(hop: Hop, status: number, location: string): Hop {
  // A relative location such as "/login" is resolved against the address of the current hop, not
  // of the first.
  const url = new URL(location, hop.url);
  if (url.protocol !== 'https:' && url.protocol !== 'http:') {
    throw new HttpTransportFailure(`redirected to an address of the kind "${url.protocol}"`);
  }
  // 303 turns everything but HEAD into GET, 301 and 302 only POST; 307 and 308 keep method and
  // body.
  const becomesGet = status === 303 ? hop.method !== 'HEAD' : status < 303 && hop.method === 'POST';
  const next = becomesGet ? { ...hop, url, method: 'GET', body: undefined } : { ...hop, url };
  const staysHome = url.origin === hop.url.origin;
  // A POST answered with 302 has become a GET by now and may leave; with 307 it still has its body
  // and fails here.
  if (!staysHome && next.body)
    throw new HttpTransportFailure('a request with a body was redirected to another host');
  // Within one origin, headers about content go only along with a body. A change of scheme or port
  // already counts as another host.
  const headers = Object.entries(hop.headers).filter(([name]) => {
    const isAboutBody = /^content-/i.test(name);
    return staysHome ? next.body || !isAboutBody : HARMLESS_HEADERS.has(name.toLowerCase());
  });
  return { ...next, headers: Object.fromEntries(headers) };
}

function answer(response: http.IncomingMessage, hop: Hop, timeoutMs: number): HttpResponse {
  // Values of a repeated header come as a list and are joined: two of "a" and "b" become "a, b".
  const headers = Object.entries(response.headersDistinct).map(([name, values]) => [
    name,
    values?.join(', ') ?? '',
  ]);
  return {
    status: response.statusCode ?? 0,
    statusText: response.statusMessage ?? '',
    headers: Object.fromEntries(headers),
    ...bodyReaders(readBody(response, timeoutMs)),
  };
}

async function readBody(response: http.IncomingMessage, timeoutMs: number): Promise<Uint8Array> {
  // Each piece restarts the clock, so a long body may take more than the limit in all, but no
  // single pause may. Destroying the response makes the loop below throw the timeout.
  const startClock = () => startTimeout(timeoutMs, (failure) => response.destroy(failure));
  let stopClock = startClock();
  try {
    const chunks: Uint8Array[] = [];
    for await (const chunk of response) {
      chunks.push(chunk);
      stopClock();
      stopClock = startClock();
    }
    // The `await` matters: without it a failed decompression would bypass the `catch` and keep its
    // raw error.
    return await decoded(Buffer.concat(chunks), response.headers['content-encoding']);
  } catch (error) {
    throw asFailure(error);
  } finally {
    stopClock();
  }
}

const gunzip = promisify<Uint8Array, Buffer>(zlib.gunzip);
const inflate = promisify<Uint8Array, Buffer>(zlib.inflate);
const inflateRaw = promisify<Uint8Array, Buffer>(zlib.inflateRaw);
const brotli = promisify<Uint8Array, Buffer>(zlib.brotliDecompress);

const decoders: Record<string, (body: Uint8Array) => Promise<Uint8Array>> = {
  gzip: gunzip,
  'x-gzip': gunzip,
  br: brotli,
  // Some servers leave out the zlib header, whose first byte always ends in 8.
  deflate: (body) => ((body[0] ?? 0) % 16 === 8 ? inflate(body) : inflateRaw(body)),
};

async function decoded(body: Uint8Array, encodings = ''): Promise<Uint8Array> {
  // An answer to HEAD can name an encoding without having a body, and decompressing nothing would
  // fail.
  if (body.length === 0) return body;
  let result = body;
  // Encodings are listed in the order they were applied and undone from the last: for "gzip, br"
  // first Brotli, then gzip. An unknown name is skipped and leaves the bytes as they are.
  for (const encoding of encodings.toLowerCase().split(',').toReversed()) {
    const decode = decoders[encoding.trim()];
    if (decode) result = await decode(result);
  }
  return result;
}

function asFailure(error: unknown): Error {
  // Timeouts pass unchanged, so that callers can tell them from a broken connection.
  if (error instanceof HttpTimeout) return error;
  // A host that refuses on all its addresses gives a code and no message.
  const { message, code } = error as { message?: string; code?: string };
  return new HttpTransportFailure(message || code || String(error), { cause: error });
}
