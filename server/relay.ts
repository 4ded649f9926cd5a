import { createHash } from 'node:crypto';
import http, { type IncomingHttpHeaders, type IncomingMessage, type ServerResponse } from 'node:http';
import https from 'node:https';
import { readBody } from './body.ts';
import type { FindUpstream } from './upstreams.ts';

/** What the app's exchanges ask of signed requests. */
const exchangeHeaders = {
  binance: 'x-mbx-apikey',
  bitget: 'access-key access-passphrase access-sign access-timestamp locale',
  bybit: 'x-bapi-api-key x-bapi-recv-window x-bapi-sign x-bapi-sign-type x-bapi-timestamp',
  coinbase: 'cb-access-key cb-access-sign cb-access-timestamp cb-version',
  gateio: 'key sign timestamp x-gate-channel-id x-gate-size-decimal',
  kraken: 'api-key api-sign',
  kucoin: `kc-api-key kc-api-key-version kc-api-passphrase kc-api-sign kc-api-timestamp
    kc-api-partner kc-api-partner-sign kc-api-partner-verify kc-broker-name`,
  mexc: 'apikey request-time signature source x-mexc-apikey',
  okx: `ok-access-key ok-access-passphrase ok-access-sign ok-access-timestamp
    exptime x-simulated-trading`,
};
const signingHeaders = new Set(Object.values(exchangeHeaders).flatMap((names) => names.split(/\s+/)));
/** What browsers say of themselves. */
const browserHeader = /^(accept.*|content-type|sec-.*|user-agent)$/;

/**
 * These would act on the page's own origin: "clear-site-data" would delete the user's stored connections, a browser
 * would follow "location" to another host with the keys in its headers, and "www-authenticate" opens a login window.
 */
const droppedFromAnswer = new Set([
  'alt-svc',
  'clear-site-data',
  'connection',
  'keep-alive',
  'location',
  'proxy-connection',
  'set-cookie',
  'strict-transport-security',
  'te',
  'trailer',
  'transfer-encoding',
  'upgrade',
  'www-authenticate',
]);

/** Browsers also repeat a request that is answered with 408 or 421, and hide a 407 from the page. */
const finalStatuses: Record<number, number> = { 407: 502, 408: 504, 421: 502 };

const idleMs = 4000;
const transports = {
  'http:': { request: http.request, agent: new http.Agent({ keepAlive: true, timeout: idleMs }) },
  'https:': { request: https.request, agent: new https.Agent({ keepAlive: true, timeout: idleMs }) },
};

/** Longer than any client goes on trying. */
const rememberedMs = 10 * 60_000;

interface Answer {
  head: IncomingMessage;
  content: Buffer;
}

/**
 * Forwards "/proxy/<prefix>/..." to the upstream of that prefix, exactly once. Whatever the upstream does, the page
 * gets an answer: a browser whose connection closes without one sends the request again by itself, and a withdrawal
 * would go out twice. So an answer is passed on only when it has arrived whole.
 */
export function createRelay(findUpstream: FindUpstream, timeoutMs: number) {
  const answerOnce = createMemory();
  return async (request: IncomingMessage, response: ServerResponse): Promise<void> => {
    const [, prefix = '', path = '', query = ''] = /^\/proxy\/([^/?]+)([^?]*)(.*)$/.exec(request.url!) ?? [];
    if (leavesItsFolder(path)) return refuse(response, 400, 'Paths with "." or ".." are not forwarded.');
    const upstream = await findUpstream(prefix, request.method!, path);
    if (!upstream) return refuse(response, 404, `Nothing stands behind /proxy/${prefix}.`);

    const body = await readBody(request);
    const url = `${upstream.pathname.replace(/\/$/, '')}${path || '/'}${query}`;
    const ask = async (): Promise<Answer> => {
      const head = await send(upstream, url, request, body, timeoutMs);
      return { head, content: await readBody(head, Infinity) };
    };
    try {
      const isWithdrawal = path.endsWith('/withdraw/create');
      const { head, content } = await (isWithdrawal ? answerOnce(request.url!, body, ask) : ask());
      response.statusCode = finalStatuses[head.statusCode!] ?? head.statusCode!;
      response.setHeaders(new Map(Object.entries(withoutDropped(head.headers))));
      // An exchange's HTML page must not run on the origin that stores the user's keys.
      response.setHeader('content-security-policy', 'sandbox');
      response.end(content);
    } catch (error) {
      refuse(response, 502, `No answer from the service behind /proxy/${prefix}: ${String(error)}`);
    }
  };
}

/**
 * When its network changes, a phone may send a request again by itself. A withdrawal names its time and an id of its own:
 * the same words are the same withdrawal, and get the first one's answer, not the refusal of a second.
 */
function createMemory() {
  const answers = new Map<string, Promise<Answer>>();
  return (path: string, body: Buffer, ask: () => Promise<Answer>): Promise<Answer> => {
    const words = createHash('sha256').update(path).update(body).digest('hex');
    const known = answers.get(words);
    if (known) return known;
    const answer = ask();
    answers.set(words, answer);
    setTimeout(() => answers.delete(words), rememberedMs).unref();
    return answer;
  };
}

function send(upstream: URL, path: string, request: IncomingMessage, body: Buffer, timeoutMs: number) {
  const transport = transports[upstream.protocol as keyof typeof transports];
  return new Promise<IncomingMessage>((resolve, reject) => {
    const outgoing = transport.request({
      host: upstream.hostname.replace(/^\[|\]$/g, ''),
      port: upstream.port,
      path,
      method: request.method,
      headers: {
        ...passedOn(request.headers),
        host: upstream.host,
        ...(body.length > 0 && { 'content-length': body.length }),
      },
      // A kept connection may be closing just now; only reads may meet that.
      agent: request.method === 'GET' ? transport.agent : false,
      signal: AbortSignal.timeout(timeoutMs),
    });
    outgoing.on('response', resolve);
    outgoing.on('error', reject);
    outgoing.end(body);
  });
}

/** Browsers never send a "#", but an upstream may take one for the end of the path. */
function leavesItsFolder(path: string): boolean {
  const segments = path.replaceAll(/%2e/gi, '.').split(/[/\\#]|%2f|%5c/i);
  return segments.some((segment) => segment === '.' || segment === '..');
}

/**
 * Who sits at the page, and how he has signed in to it, is nobody's business behind the relay. A login in front of this
 * server tells that in headers of any name, so only known ones go out.
 */
function passedOn(headers: IncomingHttpHeaders): IncomingHttpHeaders {
  const known = Object.entries(headers).filter(([name, value]) => {
    if (name === 'authorization') return !/^basic\b/i.test(String(value));
    return browserHeader.test(name) || signingHeaders.has(name);
  });
  return Object.fromEntries(known);
}

function withoutDropped(headers: IncomingHttpHeaders) {
  return Object.fromEntries(
    Object.entries(headers).flatMap(([name, value]) =>
      value === undefined || droppedFromAnswer.has(name) ? [] : [[name, value] as const],
    ),
  );
}

function refuse(response: ServerResponse, status: number, message: string): void {
  response.writeHead(status, { 'content-type': 'text/plain; charset=utf-8' }).end(message);
}
