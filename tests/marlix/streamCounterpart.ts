/* oxlint-disable vitest/no-standalone-expect -- what is found here is thrown in the test */
import { EventEmitter, once } from 'node:events';
import type http from 'node:http';
import type { Duplex } from 'node:stream';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { deflateRawSync, gzipSync } from 'node:zlib';
import { expect } from 'vitest';
import { WebSocketServer, type WebSocket } from 'ws';
import type { Dict } from '../../marlix/base/records.ts';
import { isMeant } from './counterpart.ts';
import type { TimerWatch } from './timerWatch.ts';

/** One step of a conversation on a socket, seen from the adapter. */
export type Step =
  /** The adapter opens a new connection, with these headers and perhaps others. */
  | { opens: Dict }
  /** The exchange answers the next handshake with this HTTP status. */
  | { refuses: number }
  /** The adapter sends this frame: a text as it stands, anything else as JSON. */
  | { sends: unknown }
  /**
   * The adapter gets this frame: a text or bytes as they stand, anything else as JSON. A function makes it of the frames
   * that were sent, the last one first.
   */
  | { gets: ((...sent: any[]) => unknown) | {} | null }
  /** The exchange ends the connection; what follows happens on the next one. */
  | { closes: number }
  /** What follows waits until the adapter has the answer to this REST request: "GET /depth". */
  | { after: string }
  /** The same, and that answer is held back until now. */
  | { answers: string }
  /** So many milliseconds pass at once, for pings, renewals and timeouts. */
  | { passes: number };

/**
 * The steps by address: "wss://host/path?query", or "/path?query" where one host is in play. A "*" stands for any
 * text.
 */
export type Streams = { [url: string]: Step[] };

/** A frame as some exchanges compress it. */
export const gzipped = (frame: unknown) => gzipSync(JSON.stringify(frame));
export const deflated = (frame: unknown) => deflateRawSync(JSON.stringify(frame));

interface Connection {
  socket: WebSocket;
  headers: http.IncomingHttpHeaders;
}

interface Conversation {
  url: string;
  steps: Step[];
  done: number;
  connection?: Connection | undefined;
  /** Opened, but not yet met by a step. */
  newcomers: Connection[];
  inbox: (Connection & { text: string })[];
  sent: unknown[];
}

interface RestCall {
  url: URL;
  method: string;
  isHeld: boolean;
  isAnswered: boolean;
}

/** Plays the sockets of an exchange, after the streams of one case. */
export class StreamCounterpart {
  /** The first thing that went otherwise than the streams say. */
  failure: unknown;
  /** When something last happened, on the running clock. */
  lastActivity = performance.now();
  private readonly conversations: Conversation[];
  private readonly restCalls = new Set<RestCall>();
  private readonly sockets = new WebSocketServer({ noServer: true });
  private readonly changes = new EventEmitter().setMaxListeners(0);

  constructor(
    private readonly server: http.Server,
    private readonly timers: TimerWatch,
    streams: Streams,
  ) {
    server.on('upgrade', this.upgrade);
    this.conversations = Object.entries(streams).map(([url, steps]) => ({
      url,
      steps,
      done: 0,
      newcomers: [],
      inbox: [],
      sent: [],
    }));
    for (const conversation of this.conversations) this.play(conversation).catch((error) => this.fail(error));
  }

  stop(): void {
    this.server.off('upgrade', this.upgrade);
    for (const socket of this.sockets.clients) socket.terminate();
  }

  /** The steps that have not happened. */
  get stepsLeft(): { [url: string]: Step[] } {
    const left = this.conversations.filter(({ steps, done }) => done < steps.length);
    return Object.fromEntries(left.map(({ url, steps, done }) => [url, steps.slice(done)]));
  }

  /** Stands between the adapter and the answer to one of its REST requests. */
  async relay<Answer>(method: string, url: string, answer: Promise<Answer>): Promise<Answer> {
    const call = { url: new URL(url), method, isHeld: false, isAnswered: false };
    const steps = Object.values(this.stepsLeft).flat();
    call.isHeld = steps.some((step) => 'answers' in step && isCall(step.answers, call));
    this.restCalls.add(call);
    await Promise.allSettled([answer]);
    this.changed();
    await this.until(() => !call.isHeld);
    call.isAnswered = true;
    this.changed();
    return answer;
  }

  private readonly upgrade = (request: http.IncomingMessage, wire: Duplex, head: Buffer) => {
    const { url = '/', headers } = request;
    const conversation = this.conversations.find((entry) =>
      isMeant(`GET ${withPath(entry.url)}`, `GET ${url}`, headers.host),
    );
    const step = conversation?.steps[conversation.done];
    if (!conversation) {
      wire.destroy();
      this.fail(new Error(`No stream is prepared for ${headers.host}${url}`));
    } else if (step && 'refuses' in step) {
      wire.end(`HTTP/1.1 ${step.refuses} Refused\r\nConnection: close\r\n\r\n`);
      conversation.done++;
      this.changed();
    } else {
      this.sockets.handleUpgrade(request, wire, head, (socket) =>
        this.accept(conversation, { socket, headers }),
      );
    }
  };

  private accept(conversation: Conversation, connection: Connection): void {
    conversation.newcomers.push(connection);
    connection.socket.on('message', (data: Buffer) => {
      conversation.inbox.push({ ...connection, text: data.toString() });
      this.changed();
    });
    this.changed();
  }

  private async play(conversation: Conversation): Promise<void> {
    const { steps, inbox } = conversation;
    for (const [place, step] of steps.entries()) {
      await this.take(conversation, step, place);
      conversation.done = place + 1;
      this.lastActivity = performance.now();
    }
    const { text } = await this.until(() => inbox[0]);
    throw new Error(`The adapter sends ${text} after the last step`);
  }

  private async take(conversation: Conversation, step: Step, place: number): Promise<void> {
    const { inbox, sent } = conversation;
    if ('refuses' in step) {
      await this.until(() => conversation.done > place);
    } else if ('opens' in step) {
      conversation.connection = await this.until(() => conversation.newcomers.shift());
      expect(conversation.connection.headers).toMatchObject(step.opens);
    } else if ('sends' in step) {
      const { text, ...connection } = await this.until(() => inbox.shift());
      conversation.connection = connection;
      conversation.newcomers = conversation.newcomers.filter(({ socket }) => socket !== connection.socket);
      sent.unshift(/^[[{]/.test(text) ? JSON.parse(text) : text);
      expect(typeof step.sends === 'string' ? text : sent[0]).toEqual(step.sends);
    } else if ('gets' in step) {
      const frame = typeof step.gets === 'function' ? step.gets(...sent) : step.gets;
      const isRaw = typeof frame === 'string' || frame instanceof Uint8Array;
      (await this.socketOf(conversation)).send(isRaw ? frame : JSON.stringify(frame));
    } else if ('closes' in step) {
      const socket = await this.socketOf(conversation);
      if (step.closes === 1006) socket.terminate();
      else socket.close(step.closes);
      conversation.connection = undefined;
    } else if ('passes' in step) {
      await this.socketOf(conversation);
      await this.catchUp();
      await this.timers.pass(step.passes, () => this.catchUp());
    } else {
      await this.awaitAnswer('after' in step ? step.after : step.answers);
    }
  }

  private async awaitAnswer(key: string): Promise<void> {
    const call = await this.until(() => [...this.restCalls].find((entry) => isCall(key, entry)));
    this.restCalls.delete(call);
    await this.catchUp();
    call.isHeld = false;
    this.changed();
    await this.until(() => call.isAnswered);
    await nextTurn();
  }

  private async socketOf(conversation: Conversation): Promise<WebSocket> {
    conversation.connection ??= await this.until(() => conversation.newcomers.shift());
    return conversation.connection.socket;
  }

  /** Returns once the adapter has seen all that was sent to it, and its own frames are here. */
  private async catchUp(): Promise<void> {
    await nextTurn();
    await Promise.all([...this.sockets.clients].map(roundTrip));
    await nextTurn();
  }

  private async until<Found>(find: () => Found): Promise<NonNullable<Found>> {
    for (;;) {
      const found = find();
      if (found) return found;
      await once(this.changes, 'change');
    }
  }

  private changed(): void {
    this.lastActivity = performance.now();
    this.changes.emit('change');
  }

  private fail(error: unknown): void {
    this.failure ??= error;
    for (const socket of this.sockets.clients) socket.terminate();
  }
}

/** A ping is answered after all frames before it. */
export function roundTrip(socket: WebSocket): Promise<void> {
  return new Promise((resolve) => {
    if (socket.readyState !== socket.OPEN) return resolve();
    const done = () => {
      socket.off('pong', done).off('close', done);
      resolve();
    };
    socket.on('pong', done).on('close', done).ping();
  });
}

const isCall = (key: string, { method, url }: RestCall) =>
  isMeant(key, `${method} ${url.pathname}${url.search}`, url.host);

const withPath = (url: string) => (/^\w+:\/\/[^/]+$/.test(url) ? `${url}/` : url);
