import { HttpTimeout, HttpTransportFailure } from './httpErrors.ts';
import { bodyReaders, presentHeaders, startTimeout } from './httpMessages.ts';
import type { HttpAgent, HttpRequest, HttpResponse } from './httpMessages.ts';

export type { HttpAgent, HttpRequest, HttpResponse } from './httpMessages.ts';

/** Sends one request with the browser's own client, without cookies. */
export async function httpRequest(url: string, request: HttpRequest): Promise<HttpResponse> {
  const { method = 'GET', body, timeoutMs } = request;
  const controller = new AbortController();
  const content = typeof body === 'string' ? body : body && new Uint8Array(body);
  // Built first, so that a header or an address that is not allowed does not pass for a broken connection.
  const prepared = new Request(url, {
    method: method.toUpperCase(),
    headers: presentHeaders(request.headers),
    body: content || null,
    credentials: 'omit',
    signal: controller.signal,
  });
  const response = await timed(() => fetch(prepared), controller, timeoutMs);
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

async function timed<T>(step: () => Promise<T>, controller: AbortController, timeoutMs: number): Promise<T> {
  let timeout: HttpTimeout | undefined;
  const stopClock = startTimeout(timeoutMs, (failure) => {
    timeout = failure;
    controller.abort();
  });
  try {
    return await step();
  } catch (error) {
    throw timeout ?? new HttpTransportFailure(String(error), { cause: error });
  } finally {
    stopClock();
  }
}
