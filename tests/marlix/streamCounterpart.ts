/* oxlint-disable vitest/no-standalone-expect -- what is found here is thrown in the test */
import type http from 'node:http';
import { deflateRawSync, gzipSync } from 'node:zlib';
import { expect } from 'vitest';
import { WebSocketServer, type WebSocket } from 'ws';
import type { Dict } from '../../marlix/base/records.ts';
import { isMeant } from './counterpart.ts';

/** One step of a conversation on a socket, seen from the adapter. */
export type Step =
  /** The adapter opens the connection, with these headers and perhaps others. */
  | { opens: Dict }
  /** The adapter sends this frame: a text as it stands, anything else as JSON. */
  | { sends: unknown }
  /** The adapter gets this frame: a text or bytes as they stand, anything else as JSON. */
  | { gets: unknown }
  /** The exchange ends the connection; what follows happens on the next one. */
  | { closes: number };

/**
 * The steps by address: "wss://host/path?query", or "/path?query" where one host is in play. A "*" stands for any
 * text.
 */
export type Streams = { [url: string]: Step[] };

/** A frame as some exchanges compress it. */
export const gzipped = (frame: unknown) => gzipSync(JSON.stringify(frame));
export const deflated = (frame: unknown) => deflateRawSync(JSON.stringify(frame));

interface Conversation {
  url: string;
  steps: Step[];
  done: number;
}

/** Plays the sockets of an exchange, after the streams of one case at a time. */
export class StreamCounterpart {
  /** The first thing that went otherwise than the streams say. */
  failure: unknown;
  /** When something last happened, on the running clock. */
  lastActivity = 0;
  private conversations: Conversation[] = [];
  private readonly sockets = new WebSocketServer({ noServer: true });

  constructor(server: http.Server) {
    server.on('upgrade', (request, socket, head) =>
      this.sockets.handleUpgrade(request, socket, head, (opened) => this.accept(opened, request)),
    );
  }

  prepare(streams: Streams): void {
    this.failure = undefined;
    this.lastActivity = performance.now();
    this.conversations = Object.entries(streams).map(([url, steps]) => ({ url, steps, done: 0 }));
  }

  /** The steps that have not happened. */
  get stepsLeft(): { [url: string]: Step[] } {
    const left = this.conversations.filter(({ steps, done }) => done < steps.length);
    return Object.fromEntries(left.map(({ url, steps, done }) => [url, steps.slice(done)]));
  }

  private accept(socket: WebSocket, { url = '/', headers }: http.IncomingMessage): void {
    this.lastActivity = performance.now();
    const conversation = this.conversations.find((entry) =>
      isMeant(`GET ${withPath(entry.url)}`, `GET ${url}`, headers.host),
    );
    if (!conversation) {
      this.fail(socket, new Error(`No stream is prepared for ${headers.host}${url}`));
      return;
    }
    const { steps, done } = conversation;
    const step = steps[done];
    if (step && 'opens' in step) {
      conversation.done++;
      this.check(socket, () => expect(headers).toMatchObject(step.opens));
    }
    socket.on('message', (data: Buffer) => this.receive(socket, conversation, data.toString()));
    this.play(socket, conversation);
  }

  private receive(socket: WebSocket, conversation: Conversation, text: string): void {
    this.lastActivity = performance.now();
    const step = conversation.steps[conversation.done];
    const frame = /^[[{]/.test(text) ? JSON.parse(text) : text;
    const expected = step && 'sends' in step ? step.sends : 'nothing';
    this.check(socket, () => expect(typeof expected === 'string' ? text : frame).toEqual(expected));
    conversation.done++;
    this.play(socket, conversation);
  }

  /** Does what comes next on the side of the exchange. */
  private play(socket: WebSocket, conversation: Conversation): void {
    for (;;) {
      const step = conversation.steps[conversation.done];
      if (!step || 'sends' in step || 'opens' in step) return;
      conversation.done++;
      if ('closes' in step) {
        if (step.closes === 1006) socket.terminate();
        else socket.close(step.closes);
        return;
      }
      const isRaw = typeof step.gets === 'string' || step.gets instanceof Uint8Array;
      socket.send(isRaw ? (step.gets as string | Uint8Array) : JSON.stringify(step.gets));
    }
  }

  private check(socket: WebSocket, assert: () => void): void {
    try {
      assert();
    } catch (error) {
      this.fail(socket, error);
    }
  }

  private fail(socket: WebSocket, error: unknown): void {
    this.failure ??= error;
    socket.terminate();
  }
}

const withPath = (url: string) => (/^\w+:\/\/[^/]+$/.test(url) ? `${url}/` : url);
