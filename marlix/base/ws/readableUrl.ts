import { redact } from '../redact.ts';

/** A listen key or token; no name of a host, path or market is that long. */
const longToken = /[\w.~%-]{32,}/g;

/** The address without the credentials that some exchanges want in it. */
export function readableUrl(url: string): string {
  const [, origin = '', rest = ''] = /^(\w+:\/\/[^/?#]*)?(.*)$/s.exec(redact(url, [])) ?? [];
  return origin + rest.replace(longToken, '***');
}
