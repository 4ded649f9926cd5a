import { HttpTimeout, HttpTransportFailure } from './httpErrors.ts';

/** An agent of Node, which programs for browsers have no types for. */
export type HttpAgent = object;

export interface HttpRequest {
  method?: string | undefined;
  /** Absent values are not sent. */
  headers?: Record<string, string | number | undefined> | undefined;
  body?: string | Uint8Array | undefined;
  /** Allowed for the head of the answer, and afresh for its body; in Node for each piece of that. */
  timeoutMs: number;
  agent?: HttpAgent | undefined;
}

export interface HttpResponse {
  status: number;
  statusText: string;
  /** By lower-case name. */
  headers: Record<string, string>;
  text(): Promise<string>;
  bytes(): Promise<Uint8Array>;
}

const LONGEST_TIMER_MS = 2 ** 31 - 1;

/** Calls `abort` with the failure when the time is over; returns the function that stops the clock. */
export function startTimeout(timeoutMs: number, abort: (failure: HttpTimeout) => void): () => void {
  const timer = setTimeout(
    () => abort(new HttpTimeout(`timed out after ${timeoutMs} ms`)),
    Math.min(timeoutMs, LONGEST_TIMER_MS),
  );
  return () => clearTimeout(timer);
}

export function presentHeaders(headers: HttpRequest['headers'] = {}): Record<string, string> {
  const present = Object.entries(headers).filter(([, value]) => value !== undefined && value !== null);
  return Object.fromEntries(present.map(([name, value]) => [name, String(value)]));
}

/** The two ways to read a body that is already on its way. */
export function bodyReaders(body: Promise<Uint8Array>): Pick<HttpResponse, 'text' | 'bytes'> {
  // A body that nobody reads may fail unnoticed.
  body.catch(() => {});
  return { bytes: () => body, text: async () => new TextDecoder().decode(await body) };
}

/** Takes a step of a request, and aborts that when the time is over. */
export async function timed<T>(
  step: () => Promise<T>,
  controller: AbortController,
  timeoutMs: number,
): Promise<T> {
  const { signal } = controller;
  // The phone's `fetch` cannot be aborted: there the request is left behind.
  const silence = new Promise<never>((_, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason));
  });
  const stopClock = startTimeout(timeoutMs, (failure) => controller.abort(failure));
  try {
    return await Promise.race([step(), silence]);
  } catch (error) {
    throw error instanceof HttpTimeout ? error : new HttpTransportFailure(String(error), { cause: error });
  } finally {
    stopClock();
  }
}
