import { redact } from '../redact.ts';

/** A listen key or token; no name of a host, path or market is that long. */
const longToken = /[\w.~%-]{32,}/g;

/** What stands behind this sign tells connections to one address apart, and is not sent. */
const MARK = '#';

/** The name of a connection of its own, for what cannot share one. */
export const urlApart = (url: string, mark: string): string => `${url}${MARK}${mark}`;

/** The address as the exchange knows it. */
export const urlToOpen = (url: string): string => url.split(MARK, 1)[0]!;

/** The address without the credentials that some exchanges want in it. */
export function readableUrl(url: string): string {
  const [, origin = '', rest = ''] = /^(\w+:\/\/[^/?#]*)?(.*)$/s.exec(redact(urlToOpen(url), [])) ?? [];
  return origin + rest.replace(longToken, '***');
}

/** What may be a key, token or signature in a text, whatever it is called there. */
export const secretsIn = (text: string): string[] =>
  (text.match(/[\w+/=.~-]{24,}/g) ?? []).filter((word) => /\d/.test(word));

/** The keys and tokens that an address carries. */
export const secretsInUrl = (url: string): string[] =>
  url.replace(/^\w+:\/\/[^/?#]*/, '').match(longToken) ?? [];
