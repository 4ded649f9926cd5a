/*
 * Serves the played services over HTTP from one state kept in memory. A request is split into
 * service name, path and query, then meets the fault set for that service if its path fits. Unless
 * the fault answers in its place, the control handler or a route of the service does the work. An
 * answer and a thrown Refusal both become JSON responses, while other errors of a complete request
 * end as status 500.
 */
import { createServer, type IncomingMessage, type ServerResponse, STATUS_CODES } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';
import { readBody } from '../../server/body.ts';
import { control } from './control.ts';
import { Refusal, type Routes, type ServiceRequest } from './service.ts';
import { exchanges, services } from './services/index.ts';
import { createAccount, createState, type WorldState } from './state.ts';

export interface World {
  /** Behind it stand the services by name: http://127.0.0.1:1234/binance/api/v3/account. */
  url: string;
  state: WorldState;
  handle(request: IncomingMessage, response: ServerResponse): void;
  close(): void;
}

/** Plays every outside service of the app on loopback. */
export async function startWorld({ port = 0 } = {}): Promise<World> {
  const state = createState();
  for (const [exchange, { credentials }] of Object.entries(exchanges)) {
    state.accounts[exchange] = createAccount(exchange, credentials);
  }
  const handle = (request: IncomingMessage, response: ServerResponse) => {
    serve(state, request, response).catch((error) => {
      if (!request.complete) return; // The sender broke off.
      console.error('The world failed:', error);
      response.writeHead(500).end(String(error));
    });
  };
  const server = createServer(handle);
  // Port 0 lets the system pick a free port, so the url can be built only once listening has
  // begun. A port already in use rejects the promise through the error listener.
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject).listen(port, '127.0.0.1', resolve);
  });
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    state,
    handle,
    close() {
      server.close();
      // Ends connections that are still busy, such as those waiting out a delay, which close alone
      // would leave open.
      server.closeAllConnections();
    },
  };
}

const blockPage = '<!DOCTYPE html><html><body><h1>403 ERROR</h1>Request blocked.</body></html>';

async function serve(state: WorldState, message: IncomingMessage, response: ServerResponse): Promise<void> {
  // For /binance/api/v3/account?a=1 this gives binance, /api/v3/account and a=1.
  const [, name = '', path = '', query = ''] = /^\/([^/?]*)([^?]*)\??(.*)$/.exec(message.url!) ?? [];
  const body = (await readBody(message)).toString();
  const request: ServiceRequest = {
    method: message.method!,
    path,
    query,
    headers: message.headers as ServiceRequest['headers'],
    body,
    params: Object.fromEntries(new URLSearchParams(query)),
    fields: /^\s*[[{]/.test(body) ? JSON.parse(body) : Object.fromEntries(new URLSearchParams(body)),
  };

  const fault = state.faults[name];
  // A fault without a path fits every request to its service, since any string includes the empty
  // one.
  const { delayMs, instead, isCarriedOut } = fault && path.includes(fault.path ?? '') ? fault : {};
  if (delayMs) await sleep(delayMs, undefined, { ref: false });

  const work = () => (name === 'control' ? control(state, request) : carryOut(state, name, request));
  // Does the work before a fault hides its result. With repeat, none of the early returns below
  // applies, so the work runs a second time.
  if (isCarriedOut || instead === 'repeat') outcomeOf(work);
  if (instead === 'drop') return void response.destroy();
  if (instead === 'html') return void response.writeHead(403, { 'content-type': 'text/html' }).end(blockPage);
  if (typeof instead === 'number') return void response.writeHead(instead).end(STATUS_CODES[instead]);
  if (typeof instead === 'object') return void response.end(JSON.stringify(instead));

  const { status, answer } = outcomeOf(work);
  // Unlike with drop, the work is already done here, and the sender can't tell.
  if (instead === 'lose') return void response.destroy();
  const text = JSON.stringify(answer);
  response
    .writeHead(status, { 'content-type': 'application/json' })
    .end(instead === 'cut' ? text.slice(0, -1) : text);
}

/**
 * The work must be synchronous: nothing awaits it, so a promise would be sent as an empty object
 * and its Refusal would escape the catch.
 */
function outcomeOf(work: () => unknown): { status: number; answer: unknown } {
  try {
    return { status: 200, answer: work() };
  } catch (error) {
    if (error instanceof Refusal) return error;
    throw error;
  }
}

function carryOut(state: WorldState, name: string, request: ServiceRequest): unknown {
  const service = services[name];
  if (!service) throw new Refusal(404, { error: `The world has no service "${name}".` });
  const answerPublic = findRoute(service.public, request);
  if (answerPublic) return answerPublic({ state, request });
  const answerPrivate = 'private' in service && findRoute(service.private, request);
  if (!answerPrivate) {
    throw new Refusal(404, { error: `The world's ${name} does not know ${request.method} ${request.path}.` });
  }
  const account = Object.values(state.accounts).find(
    (candidate) => candidate.exchange === name && service.isSignedBy(candidate, request),
  );
  if (!account) throw service.refusal;
  return answerPrivate({ state, request, account });
}

/**
 * A star stands for exactly one segment, and the first fitting route wins, so a specific route
 * must be listed before a star that also fits.
 */
function findRoute<Call>(routes: Routes<Call>, { method, path }: ServiceRequest) {
  const segments = `${method} ${path || '/'}`.split('/');
  const isMeant = (route: string) => {
    const expected = route.split('/');
    return (
      expected.length === segments.length &&
      expected.every((segment, index) => segment === '*' || segment === segments[index])
    );
  };
  return Object.entries(routes).find(([route]) => isMeant(route))?.[1];
}
