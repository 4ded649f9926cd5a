import { redact } from '../../marlix/base/redact.ts';
import type { ConnectionRecord } from './records.ts';

export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));

const webPage = /:?\s*<(!doctype|html)\b.*/is;
const shownLength = 300;

/** The text as it fits on the screen. Networks in between answer with whole web pages, which say nothing there. */
export function shortened(text: string): string {
  const message = text.replace(webPage, '');
  return message.length > shownLength ? `${message.slice(0, shownLength)}…` : message;
}

/** The text as it may be shown and kept: without the connection's credentials and the request's signature. */
export function withoutSecrets(text: string, connection: ConnectionRecord, signature?: string): string {
  const { apiKey, apiSecret, passphrase } = connection;
  return redact(text, [apiKey, apiSecret, passphrase, signature]);
}
