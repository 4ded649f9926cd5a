import { once } from 'node:events';
import http from 'node:http';
import type { AddressInfo, Server } from 'node:net';
import { onTestFinished } from 'vitest';
import { readBody } from '../../server/body.ts';

/** Starts a server for the running test; gives its address. */
export async function listen(server: Server): Promise<string> {
  await new Promise<void>((resolve) => {
    server.listen(0, '127.0.0.1', resolve);
  });
  onTestFinished(() => {
    if (server instanceof http.Server) server.closeAllConnections();
    server.close();
  });
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

export interface Answer {
  status: number;
  headers: http.IncomingHttpHeaders;
  text: string;
}

/** Sends a request whose path and headers reach the server exactly as written, unlike those of `fetch`. */
export async function send(
  origin: string,
  path: string,
  options: http.RequestOptions = {},
  body = '',
): Promise<Answer> {
  const request = http.request(origin, { ...options, path, agent: false }).end(body);
  const [response]: http.IncomingMessage[] = await once(request, 'response');
  const text = (await readBody(response!)).toString();
  return { status: response!.statusCode!, headers: response!.headers, text };
}
