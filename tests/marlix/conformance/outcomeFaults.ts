import { BaseError } from '../../../marlix/base/errors.ts';
import { isObject, omit } from '../../../marlix/base/support/index.ts';
import { isProxy as isAnswer } from 'node:util/types';
import type { Outcome } from '../harness.ts';
import { standInSecrets, type ProbeRequest } from '../probe.ts';

/** What a template makes of a value that is not there. */
const garbled = /undefined|NaN|\[object Object\]/;
const garbledAddress = /undefined|NaN|\[object Object\]|\/null(?=[/?]|$)|\{[\w-]+\}/;

/** What is wrong with a call that has ended so, in one line; nothing if all is well. */
export function faultOf(
  { result, error }: Outcome,
  requests: ProbeRequest[] = [],
  secretHeader = '',
): string | undefined {
  if (error && !(error instanceof BaseError)) return `${String(error)}, at ${sourceOf(error)}`;
  for (const request of requests) {
    const fault = faultOfRequest({ ...request, headers: omit(request.headers, secretHeader) });
    if (fault) return fault;
  }
  const field = oddField(result, 'result');
  return field && `returns ${field}`;
}

function faultOfRequest({ endpoint, url, headers, body }: ProbeRequest): string | undefined {
  const address = decodeURIComponent(url);
  if (garbledAddress.test(address)) return `asks ${address}`;
  const text = typeof body === 'string' ? body : '';
  if (garbled.test(text)) return `sends ${text} to ${endpoint}`;
  const sent = `${url} ${text} ${JSON.stringify(headers)}`;
  const leak = Object.entries(standInSecrets).find(([, secret]) => sent.includes(secret.replace('0x', '')));
  return leak && `sends the ${leak[0]} to ${endpoint}`;
}

/**
 * The first place in a result that holds an empty text, a garbled value or one of the base's own marks. `info` is the
 * exchange's own.
 */
function oddField(value: unknown, path: string): string | undefined {
  const [mark] = isObject(value) && !isAnswer(value) ? Object.getOwnPropertySymbols(value) : [];
  if (mark) return `${path}[${String(mark)}]`;
  if (path.endsWith('.info')) return undefined;
  if (value === '' || Number.isNaN(value) || (typeof value === 'string' && garbled.test(value))) {
    return `${path} = ${value === '' ? '""' : String(value)}`;
  }
  if (!isObject(value) || isAnswer(value)) return undefined;
  for (const [key, member] of Object.entries(value)) {
    if (key === '' || garbled.test(key)) return `${path}["${key}"]`;
    const field = oddField(member, `${path}.${key}`);
    if (field) return field;
  }
  return undefined;
}

/** The line of the adapter, and before it the line of the base where the error arose, if it did there. */
export function sourceOf(error: Error): string {
  const lines = Array.from(
    error.stack?.matchAll(/(?<!tests)\/(marlix\/(?:base|exchanges|protocols)\/[^\s:]+:\d+)/g) ?? [],
    ([, line]) => line!,
  );
  const own = lines.find((line) => !line.startsWith('marlix/base/'));
  return [...new Set([lines[0], own])].filter(Boolean).join(' from ');
}
