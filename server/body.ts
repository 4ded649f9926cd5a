import type { IncomingMessage } from 'node:http';

/** Many times what the page ever sends. */
const longestRequest = 1_000_000;

export class BodyTooLong extends Error {}

/** The whole body of a request or an answer; raises when it is too long or the sender breaks off. */
export async function readBody(message: IncomingMessage, mostBytes = longestRequest): Promise<Buffer> {
  const chunks: Buffer[] = [];
  let length = 0;
  // The connection stays open, for an answer that says what was wrong.
  for await (const chunk of message.iterator({ destroyOnReturn: false })) {
    length += chunk.length;
    if (length > mostBytes) throw new BodyTooLong(`More than ${mostBytes} bytes are not accepted.`);
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}
