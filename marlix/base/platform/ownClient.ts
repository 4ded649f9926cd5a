import { presentHeaders, timed } from './httpMessages.ts';
import type { HttpRequest, HttpResponse } from './httpMessages.ts';

/** A client that the caller brings: the platform's `fetch`, or a stand-in for the exchange. */
export type OwnClient = (url: string, request: any) => Promise<any>;

/** Sends one request with it. It gets a signal, and is given up when the time is over even if it does not heed that. */
export async function requestWith(
  client: OwnClient,
  url: string,
  { timeoutMs, ...request }: HttpRequest,
): Promise<HttpResponse> {
  const controller = new AbortController();
  const { signal } = controller;
  const headers = presentHeaders(request.headers);
  const response = await timed(
    () => client(url, { ...request, headers, timeoutMs, signal }),
    controller,
    timeoutMs,
  );
  const readBytes = async (): Promise<Uint8Array> => {
    if (response.bytes) return response.bytes();
    // A stand-in may know its answer only as a text.
    if (!response.arrayBuffer) return new TextEncoder().encode(await response.text());
    return new Uint8Array(await response.arrayBuffer());
  };
  const read = <Body>(step: () => Promise<Body>) => timed(step, controller, timeoutMs);
  return {
    status: response.status,
    statusText: response.statusText,
    headers:
      typeof response.headers?.entries === 'function'
        ? Object.fromEntries(response.headers)
        : response.headers,
    text: () => read(() => response.text()),
    bytes: () => read(readBytes),
  };
}
