import type { Exchange } from '../../marlix/base/exchange.ts';
import { Deferred } from '../../marlix/base/ws/deferred.ts';
import type { StreamClient } from '../../marlix/base/ws/streamClient.ts';
import type { ProbeFixture, ProbeRequest } from './probeFixture.ts';

const over = new Error('the run is over');
const sent = new Deferred<void>();
sent.resolve();

/**
 * Takes the place of the sockets in a probe's run: frames join its requests, logins are confirmed, and any other frame
 * gets the answer. With a test's agent the sockets are real, and get what does not just prepare. Returns how to end them.
 */
export function playSockets(
  exchange: Exchange,
  fixture: ProbeFixture,
  requests: ProbeRequest[],
  answerTo: (request: ProbeRequest) => unknown,
): () => void {
  const clients = new Set<StreamClient>();
  // Any REST request leaves an `agent` too, which leads to the outside.
  const isReal = () => exchange.agent !== undefined && exchange.agent === exchange.httpAgent;
  const note = (endpoint: string, { url }: StreamClient, body?: string) => {
    const params = body && /^[[{]/.test(body) ? JSON.parse(body) : body;
    requests.push({ endpoint, params, method: 'SEND', url, headers: {}, body, isPreparatory: true });
    return requests.at(-1)!;
  };

  const take = (client: StreamClient, text: string): boolean => {
    const request = note('a frame', client, text);
    const prepared = fixture.frames?.(request.params);
    const logins = [...client.logins].filter(([, login]) => !login.isSettled);
    if (prepared !== undefined) {
      setImmediate(() =>
        client.onMessage(typeof prepared === 'string' ? prepared : JSON.stringify(prepared)),
      );
      return true;
    }
    for (const [hash] of logins) exchange.answerRequest(client, hash);
    request.isPreparatory = logins.length > 0;
    if (request.isPreparatory || isReal()) return request.isPreparatory;
    const answer = answerTo(request);
    const id = [...client.requests].findLast(([, hash]) => hash in client.futures)?.[0];
    if (answer instanceof Error || id === undefined) client.onError(answer instanceof Error ? answer : over);
    else exchange.answerRequest(client, id, structuredClone(answer));
    return true;
  };

  const clientOf = exchange.client.bind(exchange);
  exchange.client = (url) => {
    const client = clientOf(url);
    if (clients.has(client)) return client;
    clients.add(client);
    note('a connection', client);
    const send = client.send.bind(client);
    client.send = (message) => {
      const isTaken = take(client, typeof message === 'string' ? message : JSON.stringify(message));
      return isTaken ? sent : send(message);
    };
    if (isReal()) return client;
    client.keepAlive = 0;
    client.connect = () => {
      if (!client.isConnected) client.onOpen();
      return client.connected;
    };
    return client;
  };
  return () => {
    for (const client of clients) client.onError(over);
    if (clients.size > 0) void exchange.close();
  };
}
