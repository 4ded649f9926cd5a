import { bodyReaders, presentHeaders, timed } from './httpMessages.ts';
import type { HttpAgent, HttpRequest, HttpResponse } from './httpMessages.ts';

export type { HttpAgent, HttpRequest, HttpResponse } from './httpMessages.ts';

/** Sends one request with the browser's own client. Only the page's own server gets cookies: a login may stand there. */
export async function httpRequest(url: string, request: HttpRequest): Promise<HttpResponse> {
  const { method = 'GET', body, timeoutMs } = request;
  const controller = new AbortController();
  const content = typeof body === 'string' ? body : body && new Uint8Array(body);
  const options: RequestInit = {
    method: method.toUpperCase(),
    headers: presentHeaders(request.headers),
    body: content || null,
    credentials: 'same-origin',
    signal: controller.signal,
  };
  // Built first, so that a header or an address that is not allowed does not pass for a broken connection. It is not
  // what is sent: the phone's `fetch` writes the JSON of a ready `Request` anew, and its signature would be wrong.
  const { url: address } = new Request(url, options);
  const response = await timed(() => fetch(address, options), controller, timeoutMs);
  return {
    status: response.status,
    statusText: response.statusText,
    headers: Object.fromEntries(response.headers.entries()),
    ...bodyReaders(timed(async () => new Uint8Array(await response.arrayBuffer()), controller, timeoutMs)),
  };
}

/** A browser keeps its connections itself. */
export function createKeepAliveAgent(): HttpAgent | undefined {
  return undefined;
}

export function createPlainHttpAgent(): HttpAgent | undefined {
  return undefined;
}
