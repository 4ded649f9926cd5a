import { AuthenticationError } from '../../marlix/base/errors.ts';
import { redact } from '../../marlix/base/redact.ts';
import type { ConnectionRecord } from './records.ts';

export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error));

/** Networks in between answer with whole web pages, which say nothing in a message. */
const webPage = /:?\s*<(!doctype|html)\b.*/is;

export const withoutWebPage = (text: string): string =>
  text.replace(webPage, ': keine lesbare Antwort der Börse');

/** Whether the exchange itself turned the key away. */
export const isKeyRefused = (error: unknown): boolean =>
  error instanceof AuthenticationError && !webPage.test(error.message);

/** The text as it may be shown and kept: without the connection's credentials and the request's signature. */
export function withoutSecrets(text: string, connection: ConnectionRecord, signature?: string): string {
  const { apiKey, apiSecret, passphrase } = connection;
  return redact(text, [apiKey, apiSecret, passphrase, signature]);
}
