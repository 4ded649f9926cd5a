import type { Dict } from './records.ts';
import { randomBytes } from './support/index.ts';

/** Writes the body as a form in parts where the headers ask for exactly that, and names the boundary in them. */
export function encodeForm(headers: Dict, body: any): { headers: Dict; body: any } {
  const name = Object.keys(headers).find(
    (key) => key.toLowerCase() === 'content-type' && headers[key] === 'multipart/form-data',
  );
  if (name === undefined) return { headers, body };
  const boundary = `${'-'.repeat(26)}${randomBytes(12)}`;
  const parts = Object.entries((body ?? {}) as Dict).map(
    ([key, value]) =>
      `--${boundary}\r\nContent-Disposition: form-data; name="${key}"\r\n\r\n${String(value)}\r\n`,
  );
  return {
    headers: { ...headers, [name]: `multipart/form-data; boundary=${boundary}` },
    body: `${parts.join('')}--${boundary}--\r\n`,
  };
}
