import http from 'node:http';
import net from 'node:net';

export interface Reply {
  status?: number;
  headers?: { [name: string]: string };
  /** A text or bytes go out as they stand, anything else as JSON. */
  body?: unknown;
  /** What the request must carry. */
  expects?: Expected;
}

export interface Expected {
  /** A text or pattern is compared as it stands, a dictionary or list with the JSON or form that was sent. */
  body?: unknown;
  /** These and perhaps others, by lower-case name. */
  headers?: { [name: string]: unknown };
}

/**
 * From "GET /path?query", or "GET https://host/path?query" where several hosts are in play, to the answer. Every
 * request must stand here and every entry must be asked for, in any order. A "*" stands for any text.
 */
export type Dialogue = { [request: string]: unknown };

class Answers {
  constructor(readonly replies: Reply[]) {}
}

/** An answer with a status, headers or a body of its own, or to a request that is checked. */
export const reply = (details: Reply) => new Answers([details]);

/** Different answers to the same request, one after the other. */
export const inTurn = (...answers: unknown[]) => new Answers(answers.flatMap(repliesOf));

const repliesOf = (answer: unknown): Reply[] =>
  answer instanceof Answers ? answer.replies : [{ body: answer }];

interface Received {
  headers: http.IncomingHttpHeaders;
  body: string;
  expects: Expected | undefined;
}

/** Leads every connection to one local port, whatever host the address names. */
class Diversion extends http.Agent {
  constructor(private readonly port: number) {
    super();
    // Without a protocol of its own the agent also serves "https:" addresses.
    Object.assign(this, { protocol: undefined });
  }

  override createConnection() {
    return net.connect(this.port, '127.0.0.1');
  }
}

/** Plays the exchange on loopback, after the dialogue of one case at a time. */
export class Counterpart {
  readonly received: Received[] = [];
  readonly unknownRequests: string[] = [];
  readonly server = http.createServer((request, response) => void this.answer(request, response));
  private entries: { key: string; replies: Reply[]; asked: number }[] = [];

  start(): Promise<void> {
    return new Promise((resolve) => this.server.listen(0, '127.0.0.1', resolve));
  }

  stop(): void {
    this.server.closeAllConnections();
    this.server.close();
  }

  prepare(dialogue: Dialogue): void {
    this.received.length = 0;
    this.unknownRequests.length = 0;
    this.entries = Object.entries(dialogue).map(([key, answer]) => ({
      key,
      replies: repliesOf(answer),
      asked: 0,
    }));
  }

  get entriesLeft(): string[] {
    return this.entries.filter(({ asked, replies }) => asked < replies.length).map(({ key }) => key);
  }

  createAgent(): http.Agent {
    const { port } = this.server.address() as net.AddressInfo;
    return new Diversion(port);
  }

  private async answer(request: http.IncomingMessage, response: http.ServerResponse): Promise<void> {
    const chunks: Uint8Array[] = [];
    for await (const chunk of request) chunks.push(chunk);
    const { method, url, headers } = request;
    const entry = this.entries.find(({ key }) => isMeant(key, `${method} ${url}`, headers.host));
    if (!entry) this.unknownRequests.push(`${method} https://${headers.host}${url}`);
    const { replies, asked } = entry ?? { replies: [{ status: 404 }], asked: 0 };
    if (entry) entry.asked++;
    const { status = 200, body = '', headers: sent, expects } = replies[Math.min(asked, replies.length - 1)]!;
    this.received.push({ headers, body: Buffer.concat(chunks).toString(), expects });
    const isRaw = typeof body === 'string' || body instanceof Uint8Array;
    response.writeHead(status, sent).end(isRaw ? body : JSON.stringify(body));
  }
}

export function isMeant(key: string, request: string, host = ''): boolean {
  const [, method, wantedHost, path = ''] = /^(\w+) (?:\w+:\/\/([^/]+))?(.*)$/s.exec(key) ?? [];
  if (wantedHost !== undefined && wantedHost !== host) return false;
  const pattern = `${method} ${path}`.split('*').map((text) => text.replace(/[\\^$.|?+()[\]{}]/g, '\\$&'));
  return new RegExp(`^${pattern.join('.*')}$`).test(request);
}
