import { quoteLongIntegers } from './longIntegers.ts';
import { QuotingReader } from './quotingReader.ts';

/** Takes every text as a whole, for what looks like a member inside of one is none. */
const textAndNumber = /("[^"\\]*(?:\\.[^"\\]*)*"?)(?::([+\-.0-9eE]+)(?=[,}]))?/g;

/** Puts the numbers that stand directly after a key into quotes, and long integers anywhere: parsing keeps all digits. */
export const quoteNumbers = (text: string): string =>
  quoteLongIntegers(
    text.replace(textAndNumber, (whole, key, number) => (number ? `${key}:"${number}"` : whole)),
  );

/** The same as parsing the text after `quoteNumbers`, many times faster for long answers. */
export function parseQuotingNumbers(text: string): any {
  if (text.length > 1000) {
    try {
      return new QuotingReader(text).read();
    } catch {
      // not for that reader, or no JSON at all
    }
  }
  return JSON.parse(quoteNumbers(text));
}

/** Whether the text begins like a JSON dictionary or list. */
export const isJsonEncodedObject = (text: unknown): text is string =>
  typeof text === 'string' && /^\s*[[{]/.test(text);

export const json = (value: unknown): string => JSON.stringify(value);

/** The dictionary or list in the text; nothing when there is none or it is broken. */
export function parseJson(text: unknown, quoteJsonNumbers = true): any {
  if (!isJsonEncodedObject(text)) return undefined;
  try {
    return quoteJsonNumbers ? parseQuotingNumbers(text) : JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** Writes absent members as null instead of leaving them out. */
export const jsonStringifyWithNull = (value: unknown): string =>
  JSON.stringify(value, (_key, member) => member ?? null);

/** Turns dictionaries that were embedded as text back into dictionaries. */
export const fixStringifiedJsonMembers = (text: string): string =>
  text.replaceAll('\\', '').replaceAll('"{', '{').replaceAll('}"', '}');

export function exceptionMessage(error: any, includeStack = true): string {
  const text = (includeStack ? error?.stack : undefined) ?? error?.message ?? String(error);
  return `[${error?.name ?? typeof error}] ${text}`.slice(0, 100_000);
}
