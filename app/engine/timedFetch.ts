import { NoConnection } from './failures.ts';

/** `fetch` that gives up. The phone's own one cannot be stopped, so there the request is left behind. */
export async function timedFetch(
  url: string,
  options: RequestInit = {},
  timeoutMs = 45_000,
): Promise<Response> {
  const signal = AbortSignal.timeout(timeoutMs);
  const silence = new Promise<never>((_, reject) => {
    const failure = new Error(`Keine Antwort nach ${timeoutMs / 1000} Sekunden.`);
    signal.addEventListener('abort', () => reject(failure));
  });
  try {
    return await Promise.race([fetch(url, { ...options, signal }), silence]);
  } catch (error) {
    throw error instanceof TypeError ? new NoConnection(error.message, { cause: error }) : error;
  }
}
