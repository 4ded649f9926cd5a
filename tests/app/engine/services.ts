import { onTestFinished, vi } from 'vitest';
import type { ConnectionRecord } from '../../../app/engine/records.ts';

export interface SentRequest {
  method: string;
  url: string;
  headers: Headers;
  body: any;
}

/**
 * Answers `fetch` from a table of "METHOD url", with or without the query: JSON, or a whole `Response`. What stands
 * there as undefined, or not at all, breaks the connection. Gives the requests made.
 */
export function playServices(answers: Record<string, unknown>): SentRequest[] {
  const requests: SentRequest[] = [];
  vi.stubGlobal('fetch', async (url: string, { method = 'GET', headers, body }: RequestInit = {}) => {
    requests.push({ method, url, headers: new Headers(headers), body: body && JSON.parse(body as string) });
    const answer = answers[`${method} ${url}`] ?? answers[`${method} ${url.split('?')[0]}`];
    if (answer === undefined) throw new TypeError('Failed to fetch');
    return answer instanceof Response ? answer.clone() : Response.json(answer);
  });
  onTestFinished(() => {
    vi.unstubAllGlobals();
  });
  return requests;
}

export const connectionTo = (exchange: string): ConnectionRecord => ({
  id: 'c-1',
  exchange,
  label: exchange,
  apiKey: 'the-api-key',
  apiSecret: 'the-api-secret',
  passphrase: 'the-passphrase',
  createdAt: '2025-01-01T00:00:00.000Z',
});
